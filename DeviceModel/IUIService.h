// What user interfaces ask of the device model. Data sets are named by their kinds; an unknown one throws.
#pragma once

#include <memory>

#include "DeviceModel/IParameterDescriptionBuilder.h"

class CBrandingManager;
class CUserInfo;

class IUIService {
public:
    virtual ~IUIService() = default;

    // "ViewData" for the controls of a "ListOfControls".
    virtual _bstr_t GetViewData(std::int32_t dataSet, const _bstr_t& controlList) = 0;
    virtual _bstr_t GetViewDataEx(const CUserInfo* user, const _bstr_t& progId, std::int32_t dataSet,
                                  std::int32_t viewId) = 0;
    // "UILayoutDescription": the navigation, or the view of one menu item.
    virtual _bstr_t GetLayoutDescription(const CUserInfo* user, const _bstr_t& progId,
                                         std::int32_t dataSet) = 0;
    virtual _bstr_t GetLayoutDescriptionEx(const CUserInfo* user, const _bstr_t& progId, std::int32_t dataSet,
                                           std::int32_t viewId) = 0;
    // "ControlData" of one parameter.
    virtual _bstr_t GetParameterDescription(std::int32_t dataSet, std::uint32_t parameterId,
                                            std::int32_t& parameterType) = 0;
    virtual _bstr_t GetParameterDescription(std::int32_t dataSet, std::uint32_t parameterId) = 0;
    // Empty when the value was taken, else the reason.
    virtual _bstr_t SetEngineeringValue(std::int32_t dataSet, std::uint32_t parameterId,
                                        const _bstr_t& value) = 0;

    // For the parameters of a view in a layout, or of a "ListOfControls". Neither throws.
    virtual void ExecutePreEditActions(std::int32_t dataSet, const _bstr_t& layout, std::int32_t viewId) = 0;
    virtual void ExecutePreEditActions(std::int32_t dataSet, const _bstr_t& controlList) = 0;
    virtual void ExecutePostEditAction(std::int32_t dataSet, std::uint32_t parameterId) = 0;

    virtual void SetParameterDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder) = 0;
    virtual void SetBrandingManager(CBrandingManager* brandingManager) = 0;
};
