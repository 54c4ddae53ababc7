// The DTM's data set: the bytes that the frame keeps for it, and the lock on them.
#pragma once

#include <optional>

#include "fdt/ForeignChanges.h"
#include "fdt/FrameLock.h"
#include "fdt/IDTMBaseCallback.h"
#include "fdt/InternalPersistenceAdapter.h"
#include "foundation/Activities.h"
#include "foundation/CatchLadder.h"
#include "foundation/Persistence.h"
#include "foundation/Repository.h"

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

// Changes go through CDataSetChange.
class CPersistenceManager {
public:
    CPersistenceManager(IDTMStatus& status, IDTMNotification& notification, IContainerServices& container,
                        IDTMBaseCallback& callback, IInternalPersistenceAdapter& adapter,
                        CAwaitedThreads& threads);
    CPersistenceManager(const CPersistenceManager&) = delete;
    CPersistenceManager& operator=(const CPersistenceManager&) = delete;

    // Objects are stored and loaded in the order in which they were registered. They must outlive this one.
    void RegisterPersistenceObject(IPersistence& object);
    CRepository& GetRepository() { return m_repository; }

    // For the first start of the device, also when an earlier try has failed; later ones must be for the same
    // type and do nothing.
    void StartDevice(CDeviceType& deviceType);

    // One level of the frame's lock; CDataSetLock does both. The last one stays with the DTM until the frame
    // has saved what changed. The event ends the wait for an answer that somebody else has asked for.
    LockAnswer LockDataSet(HANDLE abandoned = nullptr);
    void UnlockDataSet();
    // What the frame tells of this device.
    void OnExternalLock(bool locked);
    void OnChangeTold() { m_foreignChanges.OnChange(); }
    // Throws when somebody else has changed the data since they were loaded: what this DTM stored now would
    // take his changes back. Nothing but loading anew ends that.
    void RequireLatest(const CLocation& here);
    // False also while somebody else has the data set locked.
    bool HoldsLock() { return m_frameLock.IsHeld(); }
    // Gives a lock that is still held back to the frame, saved or not: for a DTM that goes.
    void GiveBackLock() { m_frameLock.ReturnAllLevels(); }

    // A transfer is one from its acceptance to the end that the frame hears of.
    CActivities& GetTransfers() { return m_transfers; }

    // Writes the data set anew. What the frame saves is the last one that could be written. What the device
    // has only told in passing it will tell again.
    void Store(bool isOnlyTold = false);
    // Unless the frame has everything.
    void RequestSave();
    // Whether something has changed that was not stored yet.
    bool IsModified();
    // Whether something was stored that the frame has not saved yet.
    bool IsDirty();
    // Whether somebody would miss a change in the project if the DTM went now.
    bool LacksChanges();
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

    bool IsModifiedByUsers();
    void WriteDataSet(bool isMissed);
    void KeepDataSet(const ComPtr<IStream>& dataSet, bool isMissed);
    void WriteToStream(const ComPtr<IStream>& stream, bool clearDirty);
    std::uint32_t CopyDataSet(const ComPtr<IStream>& stream);
    void HandleReadStream(const ComPtr<IStream>& stream);
    void PrepareDevice(CDeviceType& deviceType);
    StoredContent ReadContent(CStreamWrapper& reader, const CStorageHeader& header) const;
    void TakeOver(const CDeviceType& deviceType, const StoredContent& content);
    void Notify(LibraryNotification notification);

    IDTMStatus& m_status;
    IDTMNotification& m_notification;
    IDTMBaseCallback& m_callback;
    IInternalPersistenceAdapter& m_adapter;

    CFrameLock m_frameLock;
    CForeignChanges m_foreignChanges;
    CActivities m_transfers;
    std::optional<_bstr_t> m_startedDevice;  // the name of its type
    std::mutex m_storing;  // also for loading. Nobody is called with it who may call back or wait.
    std::vector<IPersistence*> m_objects;
    CRepository m_repository;
    bool m_mustRewrite = false;  // storing failed after objects had counted as stored

    std::mutex m_contentLock;  // taken last, and only for the following members
    // Dirty while these differ. A change that comes during a save must not count as saved.
    std::uint32_t m_lastChange = 1;
    std::uint32_t m_lastMissedChange = 1;
    std::uint32_t m_savedChange = 0;
    ComPtr<IStream> m_dataSet;  // as last stored or loaded
    std::uint32_t m_savedSize = 0;
};

// One level of the data-set lock for one scope, when the frame has granted it.
class CDataSetLock {
public:
    explicit CDataSetLock(CPersistenceManager& manager, HANDLE abandoned = nullptr)
        : m_manager(manager), m_answer(manager.LockDataSet(abandoned)) {}
    ~CDataSetLock() {
        if (*this)
            GiveBack("CDataSetLock::~CDataSetLock", [this] { m_manager.UnlockDataSet(); });
    }
    CDataSetLock(const CDataSetLock&) = delete;
    CDataSetLock& operator=(const CDataSetLock&) = delete;
    explicit operator bool() const { return m_answer == LockAnswer::Granted; }
    LockAnswer GetAnswer() const { return m_answer; }

private:
    CPersistenceManager& m_manager;
    const LockAnswer m_answer;
};
