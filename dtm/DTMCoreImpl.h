// The DTM of the valve actuator.
#pragma once

#include "DeviceModel/BrandingManager.h"
#include "dtm/DTMBase.h"
#include "dtm/DTMSettings.h"
#include "foundation/Persistence.h"
#include "observe/IObserveUIAccess.h"

inline constexpr CLSID CLSID_DTMCore = "7E5F98D0-6E2C-4090-9739-BDB3552AE239"_guid;

#define DTM_UNNAMED_PARAMETER(type, name) type
#define DTM_WITHOUT_DEVICE(method, ...)                               \
    HRESULT _##method(COM_LIST(DTM_UNNAMED_PARAMETER, __VA_ARGS__)) { \
        return E_NOTIMPL;                                             \
    }

class CDTMCoreImpl : public CDTMBase {
public:
    bool Initialize(HMODULE module, const ComPtr<IDtm>& self) override;

    void Callback_SetLanguage(const _bstr_t& languageId) override;
    bool Callback_IsDeviceTypeSupported(CDeviceType& deviceType) override;
    void Callback_FillInformationDocument(CDTMInformationDocumentImpl& document) override;
    CLSID Callback_GetClassId() override { return CLSID_DTMCore; }
    void Callback_GetLoggingConfiguration() override { m_settings.ConfigureLogger(m_moduleFolder); }
    void Callback_Initialize(CDeviceType& deviceType) override;
    _bstr_t Callback_GetTag() override { return m_tag.WriteToXML(); }
    bool Callback_SetParameterDocument(CDTMParameterDocumentImpl& document) override;
    void Callback_StateChanged(LibraryNotification notification) override;
    _bstr_t Callback_GetDeviceIdentificationInformation(CDeviceType& deviceType,
                                                        const _bstr_t& protocolId) override;

    // What needs a device model is refused.
    IDtmOnlineParameter_METHODS(DTM_WITHOUT_DEVICE);
    IDtmDocumentation_METHODS(DTM_WITHOUT_DEVICE);
    IParameterAccess_METHODS(DTM_WITHOUT_DEVICE);
    IMethodInteraction_METHODS(DTM_WITHOUT_DEVICE);
    IObserveUIAccess_METHODS(DTM_WITHOUT_DEVICE);

    // IUserInteraction
    HRESULT _ShowMessage(std::int32_t messageType, BSTR title, BSTR text);
    HRESULT _AskQuestion(std::int32_t messageType, BSTR title, BSTR text, std::int32_t buttons,
                         std::int32_t defaultButton, std::int32_t* pressedButton);

private:
    bool ChangeLanguage(const _bstr_t& languageId);
    void RegisterUserInterfaces();

    CStringObject m_tag;
    _bstr_t m_moduleFolder;
    CDTMSettings m_settings;
    CBrandingManager m_brandingManager;
    bool m_isFirstLanguage = true;
};

#undef DTM_WITHOUT_DEVICE
#undef DTM_UNNAMED_PARAMETER
