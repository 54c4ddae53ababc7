// The DTM's data set: the bytes that the frame keeps for it, and the lock on them.
#pragma once

#include <optional>

#include "fdt/IContainerServices.h"
#include "fdt/IDTMBaseCallback.h"
#include "fdt/IDTMNotification.h"
#include "fdt/IModelServices.h"
#include "fdt/InternalPersistenceAdapter.h"
#include "foundation/Persistence.h"
#include "foundation/Repository.h"
#include "foundation/Threading.h"

class CStorageHeader {
public:
    static constexpr std::uint32_t CURRENT_VERSION = 4;

    void Write(CStreamWrapper& stream, std::uint32_t objectCount);
    // Version 0 when the stream does not begin with a header; it then stands where it stood.
    void Read(CStreamWrapper& stream);
    std::uint32_t GetVersion() const { return m_version; }
    std::uint32_t GetObjectCount() const { return m_objectCount; }

private:
    std::uint32_t m_version = CURRENT_VERSION;
    std::uint32_t m_objectCount = 0;
};

// The data-set lock also orders publishing and loading. The frame may be called, and may call back, while it
// is held; whoever waits for it serves calls. Never wait for it with the lock of the parameter model held.
class CPersistenceManager : public IDataSetPublisher {
public:
    CPersistenceManager(IDTMStatus& status, IDTMNotification& notification, IContainerServices& container,
                        IDTMBaseCallback& callback, IInternalPersistenceAdapter& adapter);
    ~CPersistenceManager() override;
    CPersistenceManager(const CPersistenceManager&) = delete;
    CPersistenceManager& operator=(const CPersistenceManager&) = delete;

    // Objects are stored and loaded in the order in which they were registered. They must outlive this one.
    void RegisterPersistenceObject(IPersistence& object);
    CRepository& GetRepository() { return m_repository; }

    // Levels are counted; the frame is asked for the first one. The last one stays with the DTM until the
    // frame has saved what changed. CDataSetLock does both.
    bool LockDataSet();
    void UnlockDataSet();
    void SetLockedExternally(bool locked);
    // False also while somebody else has the data set locked: nothing is published then.
    bool HoldsLock();
    // Gives a lock that is still held back to the frame, saved or not: for a DTM that goes.
    void GiveBackLock();

    // Writes the data set anew when something changed, and asks the frame to save it.
    void Publish(bool requestSave, bool force) override;
    // Whether something has changed that was not published yet.
    bool IsModified();
    bool IsDirty();
    void SetDirty() override;
    std::uint32_t GetSizeMax();

    void Load(const ComPtr<IStream>& stream);
    void Save(const ComPtr<IStream>& stream, bool clearDirty);

private:
    // What follows the device type in a stored data set. An older version lacks some of it.
    struct StoredContent {
        std::optional<DataSetState> dataSetState;
        std::optional<bool> isModifiedInDevice;
        std::optional<CRepository::Items> items;
        std::vector<_bstr_t> objects;
    };

    bool GiveBackLevel();
    void WriteDataSet();
    void KeepDataSet(const ComPtr<IStream>& dataSet);
    void WriteToStream(const ComPtr<IStream>& stream, bool clearDirty);
    std::uint32_t CopyDataSet(const ComPtr<IStream>& stream);
    void HandleReadStream(const ComPtr<IStream>& stream);
    void PrepareDevice(CDeviceType& deviceType);
    StoredContent ReadContent(CStreamWrapper& reader, const CStorageHeader& header) const;
    void TakeOver(const CDeviceType& deviceType, const StoredContent& content);
    void Notify(LibraryNotification notification);

    IDTMStatus& m_status;
    IDTMNotification& m_notification;
    IContainerServices& m_container;
    IDTMBaseCallback& m_callback;
    IInternalPersistenceAdapter& m_adapter;

    Threading::CLogicalThreadLock m_dataSetLock;
    std::uint32_t m_lockCount = 0;
    bool m_isUnlockDeferred = false;  // only while the count is 1
    bool m_isLockedExternally = false;
    std::vector<IPersistence*> m_objects;
    CRepository m_repository;
    bool m_mustRewrite = false;  // a publication failed after objects had counted as stored

    std::mutex m_contentLock;  // taken last, and only for the following members
    // Dirty while these differ. A change that comes during a save must not count as saved.
    std::uint32_t m_lastChange = 1;
    std::uint32_t m_savedChange = 0;
    ComPtr<IStream> m_dataSet;  // as last published or loaded
    std::uint32_t m_savedSize = 0;
};

// One level of the data-set lock for one scope; false when the frame refused it.
class CDataSetLock {
public:
    explicit CDataSetLock(CPersistenceManager& manager)
        : m_manager(manager), m_isHeld(manager.LockDataSet()) {}
    ~CDataSetLock() {
        if (m_isHeld)
            m_manager.UnlockDataSet();
    }
    CDataSetLock(const CDataSetLock&) = delete;
    CDataSetLock& operator=(const CDataSetLock&) = delete;
    explicit operator bool() const { return m_isHeld; }

private:
    CPersistenceManager& m_manager;
    const bool m_isHeld;
};
