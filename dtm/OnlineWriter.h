// Writes edits of the online data set to the device. On the worker, with the expected device connected.
#pragma once

#include "fdt/IDTMStatus.h"
#include "fdt/IModelServices.h"

class CPrimitiveParameter;
class IDeviceModel;

// An edit becomes the value only when the device has taken it; one that is refused stays an edit.
class COnlineWriter {
public:
    COnlineWriter(IDeviceModel& model, IDTMStatus& status, IUINotification& pages)
        : m_model(model), m_status(status), m_pages(pages) {}

    // Throws when the value is no valid one, or when the device refuses it or does not answer.
    void WriteParameter(std::uint32_t id);
    // All edits, one after the other; open pages see the progress. False when one failed.
    bool WriteModifiedParameters();

private:
    void Write(CPrimitiveParameter& parameter, bool readRelated);

    IDeviceModel& m_model;
    IDTMStatus& m_status;
    IUINotification& m_pages;
};
