// A page of the DTM's user interface: the tool plays the user control itself, over the interfaces that the
// DTM offers its controls.
#pragma once

#include <span>

#include "fdt/CompanionInterfaces.h"
#include "platform/ComObject.h"

class CPageControl;

// What a page shows of one parameter.
struct PageField {
    _bstr_t label;
    _bstr_t text;  // with the unit
    bool isEdited = false;
    bool isKnown = true;
    bool isRefreshing = false;  // pages keep reading it
};

class CPage {
public:
    enum class Kind { Offline, Online };

    CPage(const ComPtr<IUnknown>& dtm, Kind kind);
    ~CPage();
    CPage(const CPage&) = delete;
    CPage& operator=(const CPage&) = delete;

    PageField Get(std::uint32_t parameterId) const;
    // Empty, or why the DTM refuses the value.
    _bstr_t Enter(std::uint32_t parameterId, const _bstr_t& value) const;
    // What the user has entered; online it goes to the device. False when not all of it was taken.
    bool Apply();
    void Discard();
    // Reads the parameters from the device. False when no expected device answers.
    bool Read(std::span<const std::uint32_t> parameterIds);

private:
    bool Identify();
    bool Request(std::int32_t kind, const _bstr_t& text = {}) const;

    const Kind m_kind;
    const std::int32_t m_dataSource;
    const _bstr_t m_id;
    ComPtr<IDTMBaseServices> m_services;
    ComPtr<IParameterAccess> m_parameters;
    ComPtr<ComObject<CPageControl>> m_control;
};
