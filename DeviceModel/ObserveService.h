// The parameters that an observing user interface shows.
#pragma once

#include "DeviceModel/IParameters.h"

class CObserveService {
public:
    CObserveService(IParameters& parameters, IUINotification& userInterfaces)
        : m_parameters(parameters), m_userInterfaces(userInterfaces) {}

    // User interfaces are told of every change of the list.
    void AddObserveParameter(std::uint32_t id);
    void RemoveObserveParameter(std::uint32_t id);
    // Empty when one of the parameters cannot be described.
    _bstr_t GetObserveParameters();

private:
    IParameters& m_parameters;
    IUINotification& m_userInterfaces;
    std::vector<std::uint32_t> m_parameterIds;
};
