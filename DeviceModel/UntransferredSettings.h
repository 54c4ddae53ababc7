// The device's settings that no transfer carries, although the pages of the offline data set offer them.
// Users set them on the connected device.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

class CTransferService;
class IDTMNotification;
class IMenuBuilder;
class IParameters;

class CUntransferredSettings {
public:
    // While the offline data set holds the values of a new project, and the lists are complete.
    CUntransferredSettings(IParameters& parameters, IMenuBuilder& menus, const CTransferService& upload,
                           const CTransferService& download);

    // Whether it is such a setting with the value of a new project, which says nothing about any device.
    bool IsUntouched(std::uint32_t id) const;
    // After a download, on the worker: names the others to the user, each value once. What the device is
    // known to hold is no difference.
    void ReportDifferences(IDTMNotification& frame);

private:
    using Value = std::vector<std::uint8_t>;

    IParameters& m_parameters;
    std::map<std::uint32_t, Value> m_initialValues;  // of all such settings
    std::set<std::pair<std::uint32_t, Value>> m_reported;
};
