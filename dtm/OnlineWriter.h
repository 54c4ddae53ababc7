// Edits of the online data set, from the page to the device.
#pragma once

#include <atomic>
#include <functional>

#include "fdt/IDTMStatus.h"
#include "fdt/IModelServices.h"

class CPrimitiveParameter;
class IDeviceModel;

// An edit becomes the value only when the device has taken it; one that is refused stays an edit.
class COnlineWriter {
public:
    COnlineWriter(IDeviceModel& model, IDTMStatus& status, IUINotification& pages)
        : m_model(model), m_status(status), m_pages(pages) {}

    // Empty, or why the value is not taken: the device would never get it.
    _bstr_t Enter(std::uint32_t id, const _bstr_t& value);

    // For every thread: what was entered for one device is not for the one that has taken its place.
    void DiscardEditsForFormerDevice();
    // Whoever asked for a write at another number than the present one means a value that is gone.
    std::uint32_t GetDiscards() const { return m_discards; }
    // Calls `tell` once after edits were discarded: the user must hear of it. What he enters or asks for
    // until that has returned is for the former device as well, and goes, too.
    void TellOfDiscards(const std::function<void()>& tell);
    bool AreDiscardsTold() const { return m_notice == Notice::None; }

    // The others are for the worker, with the expected device connected.

    // Writes what is entered, or once more the value that the device is still known to hold. Throws when
    // there is neither or when it is not valid, and when the device refuses it or does not answer.
    void WriteParameter(std::uint32_t id);
    // All edits, one after the other; open pages see the progress. False when one failed.
    bool WriteModifiedParameters();

private:
    enum class Notice { None, Due, BeingGiven };

    void DiscardEdits();
    bool CanBeWritten(const CPrimitiveParameter& parameter);
    bool CanBeEntered(const CPrimitiveParameter& parameter);
    void Write(CPrimitiveParameter& parameter, bool readRelated);

    IDeviceModel& m_model;
    IDTMStatus& m_status;
    IUINotification& m_pages;
    std::atomic<const CPrimitiveParameter*> m_beingWritten = nullptr;
    std::atomic<std::uint32_t> m_discards = 0;
    std::atomic<Notice> m_notice = Notice::None;
};
