/*
 * Supplies the base class with what is particular to this product: settings, language, supported
 * device types with their icons and identification, and message boxes for user controls.
 * Initialize loads settings and branding first, because the callbacks that follow draw on them.
 * Device types come from the information document of the branding manager, loaded into a fresh
 * object for each question and walked by index until GetDeviceType returns false. The name in the
 * version information is the key that ties a device type to its icon and its identification.
 */
#include "dtm/DTMCoreImpl.h"

#include "fdt/DTMInformationDocumentImpl.h"
#include "fdt/UserDialog.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"

// The folder comes first, since the path of the settings is built from it, and the language file
// is later found through it as well. The base class comes last and its answer is the result.
bool CDTMCoreImpl::Initialize(HMODULE module, const ComPtr<IDtm>& self) {
    m_moduleFolder = GetModuleDirectory(module);
    m_settings.Load(CombinePath(m_moduleFolder, u"XML\\DTMSettings.xml"));
    m_brandingManager.Initialize(u"XML\\DTMInfo.xml");
    return CDTMBase::Initialize(module, self);
}

void CDTMCoreImpl::Callback_SetLanguage(const _bstr_t& languageId) {
    const CLocation here("CDTMCoreImpl::Callback_SetLanguage");
    const bool isChanged = WithReport(
        here, [&](const CBaseException& error) { LogException(error, GetTag()); },
        [&] {
            return GetLanguageSupport().SetClosestLanguage(CombinePath(m_moduleFolder, u"NLS\\Language.xml"),
                                                           languageId);
        });
    // Pages and frame are told only of a real change; choosing the language already in use stays
    // silent.
    if (!isChanged)
        return;
    GetUIManager().NotifyAll(UI_EVENT_STATUS, u"<DTMInfo languageChanged='1'/>");
    SignalFunctionChanged();
}

// Compares names exactly: a device type counts as supported when the information document has one
// of the same name.
bool CDTMCoreImpl::Callback_IsDeviceTypeSupported(CDeviceType& deviceType) {
    CDTMInformationDocumentImpl information;
    information.LoadTemplate(m_brandingManager.GetDTMInformation()->xml());
    const _bstr_t name = deviceType.GetVerInfo_Name();
    CDeviceType supported;
    for (std::int32_t i = 0; information.GetDeviceType(i, supported); ++i) {
        if (supported.GetVerInfo_Name() == name)
            return true;
    }
    return false;
}

void CDTMCoreImpl::Callback_FillInformationDocument(CDTMInformationDocumentImpl& document) {
    document.LoadTemplate(m_brandingManager.GetDTMInformation()->xml());
    CDeviceType deviceType;
    for (std::int32_t i = 0; document.GetDeviceType(i, deviceType); ++i) {
        // An empty path means that there is no icon for this device type, which then stays in the
        // document without one.
        const _bstr_t icon = m_brandingManager.GetDeviceIconPath(deviceType.GetVerInfo_Name());
        if (!icon.empty())
            deviceType.AddDeviceIcon(GRAPHIC_STATE_NONE, icon);
    }
}

_bstr_t CDTMCoreImpl::Callback_GetDeviceIdentificationInformation(CDeviceType& deviceType,
                                                                  const _bstr_t& protocolId) {
    return m_brandingManager.GetDeviceIdentInformation(deviceType.GetVerInfo_Name(), protocolId)->xml();
}

// A data set that was just read does not count as changed.
void CDTMCoreImpl::Callback_StateChanged(LibraryNotification notification) {
    if (notification == LibraryNotification::ImportEnded)
        GetPersistenceManager().GetRepository().ClearDirty();
}

// Nobody learns which button was pressed; a caller who needs that uses _AskQuestion.
HRESULT CDTMCoreImpl::_ShowMessage(std::int32_t messageType, BSTR title, BSTR text) {
    return Answer({.location = "CDTMCoreImpl::_ShowMessage"}, [&] {
        CUserDialog(*this).ShowDialog(messageType, _bstr_t::FromBSTR(title), _bstr_t::FromBSTR(text));
    });
}

HRESULT CDTMCoreImpl::_AskQuestion(std::int32_t messageType, BSTR title, BSTR text, std::int32_t buttons,
                                   std::int32_t defaultButton, std::int32_t* pressedButton) {
    // The pointer for the result goes through Answer, which gives the body a reference to write
    // to.
    return Answer({.location = "CDTMCoreImpl::_AskQuestion"}, pressedButton, [&](std::int32_t& pressed) {
        pressed = CUserDialog(*this).ShowDialog(messageType, _bstr_t::FromBSTR(title),
                                                _bstr_t::FromBSTR(text), buttons, defaultButton);
    });
}
