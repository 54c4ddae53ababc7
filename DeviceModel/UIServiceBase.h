// Everything that user interfaces ask for except layouts.
#pragma once

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/IUIService.h"
#include "DeviceModel/ViewBuilder.h"

class CUIServiceBase : public IUIService {
public:
    CUIServiceBase(IParameters& parameters, ICommonServices& services, IOperations* operations);

    _bstr_t GetViewData(std::int32_t dataSet, const _bstr_t& controlList) override;
    _bstr_t GetViewDataEx(const CUserInfo* user, const _bstr_t& progId, std::int32_t dataSet,
                          std::int32_t viewId) override;
    _bstr_t GetParameterDescription(std::int32_t dataSet, std::uint32_t parameterId,
                                    std::int32_t& parameterType) override;
    _bstr_t GetParameterDescription(std::int32_t dataSet, std::uint32_t parameterId) override;
    _bstr_t SetEngineeringValue(std::int32_t dataSet, std::uint32_t parameterId,
                                const _bstr_t& value) override;
    void ExecutePreEditActions(std::int32_t dataSet, const _bstr_t& layout, std::int32_t viewId) override;
    void ExecutePreEditActions(std::int32_t dataSet, const _bstr_t& controlList) override;
    void ExecutePostEditAction(std::int32_t dataSet, std::uint32_t parameterId) override;
    void SetParameterDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder) override;
    void SetBrandingManager(CBrandingManager* brandingManager) override {
        m_brandingManager = brandingManager;
    }

protected:
    // After this, views and descriptions are answered empty.
    void ReleaseBuilders();

    IParameters& m_parameters;
    ICommonServices& m_services;
    IOperations* m_operations;
    CBrandingManager* m_brandingManager = nullptr;
    // Guards the builders and the menus of derived services. Taken before the lock of the parameter model;
    // never held while the frame, the device or a device method is called.
    CRITICAL_SECTION m_lock;

private:
    void LogError(const _bstr_t& message, const _bstr_t& details = {});
    void LogMissingBuilder(const OLECHAR* operation, const OLECHAR* builder);
    _bstr_t EnterValue(std::int32_t dataSet, std::uint32_t parameterId, const _bstr_t& value);

    std::unique_ptr<CViewBuilder> m_viewBuilder;
    std::unique_ptr<IParameterDescriptionBuilder> m_descriptionBuilder;
};
