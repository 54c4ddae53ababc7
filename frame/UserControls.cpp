/*
 * Registers the tool's pages as controls by writing a class ID under each page's ProgID, so that a
 * name can be resolved to a class.
 */
#include "frame/UserControls.h"

#include "fdt/PageProgIds.h"
#include "platform/Registry.h"

namespace {

struct UserControl {
    const OLECHAR* progId;
    const OLECHAR* classId;
};

constexpr UserControl userControls[] = {
    {OFFLINE_PAGE, u"{5C0B2A51-3E7D-4D0B-8C52-1B7E0A6F4D01}"},
    {ONLINE_PAGE, u"{5C0B2A51-3E7D-4D0B-8C52-1B7E0A6F4D02}"},
    {ABOUT_PAGE, u"{5C0B2A51-3E7D-4D0B-8C52-1B7E0A6F4D03}"},
    {OBSERVE_PAGE, u"{5C0B2A51-3E7D-4D0B-8C52-1B7E0A6F4D04}"},
    {EXPLORER_PAGE, u"{5C0B2A51-3E7D-4D0B-8C52-1B7E0A6F4D05}"},
};

}  // namespace

HRESULT RegisterUserControls() {
    return ChangeRegistry([](RegistryKeys& keys) {
        // COM looks for the class ID in the default value of the ProgID's CLSID key, hence no
        // value name.
        for (const UserControl& control : userControls)
            keys.SetValue(_bstr_t(control.progId) + u"\\CLSID", {}, control.classId);
        return S_OK;
    });
}
