// How the pages of this device are described: one row for each menu.
#pragma once

#include <span>

#include "dtm/DtmSpecific/HelpTopics.h"
#include "platform/BStr.h"

enum class MenuElementKind {
    Caption,
    Parameter,
    ReadOnlyParameter,
    Bit,
    FloatBar,
    ConditionBits,  // every bit of a diagnostic parameter, in two columns
    NextColumn,
    NewRow,
    NoDivider,
};

struct MenuElement {
    MenuElementKind kind;
    std::uint32_t parameterId = 0;
    std::uint32_t bitMask = 0;
    const OLECHAR* textKey = u"";  // in braces
};

struct MenuRow {
    const OLECHAR* labelKey;  // in braces
    std::span<const MenuElement> elements;
    HelpTopic help;
    std::span<const MenuRow> children = {};
    std::int32_t id = 0;  // 0: the next free one
    const OLECHAR* name = u"";
};
