// The UI service of a device model whose layouts stand in a file.
#pragma once

#include <optional>

#include "DeviceModel/LayoutBuilder.h"
#include "DeviceModel/UIServiceBase.h"
#include "fdt/IDTMNotification.h"

class CUIService : public CUIServiceBase {
public:
    // A file that cannot be loaded is reported to the frame, and leaves a service that answers everything
    // empty.
    CUIService(IParameters& parameters, ICommonServices& services, IOperations* operations,
               IDTMNotification& notification, const _bstr_t& layoutFile);

    _bstr_t GetLayoutDescription(const CUserInfo* user, const _bstr_t& progId, std::int32_t dataSet) override;
    _bstr_t GetLayoutDescriptionEx(const CUserInfo*, const _bstr_t&, std::int32_t, std::int32_t) override {
        return u"<UILayoutDescription />";
    }

private:
    std::optional<CLayoutBuilder> m_layoutBuilder;
};
