/*
 * Keeps the DTM's data set as one complete memory stream and moves it to and from the frame's
 * streams. Store writes the current values into a new stream, which then replaces the kept one;
 * Save copies the kept stream out without gathering newer values; Load reads a stream, starts the
 * device if needed and takes the content over. Counters of changes tell whether the kept data set
 * is newer than the saved one. m_storing covers writing and taking over, m_contentLock the kept
 * stream and its counters; where both are needed, m_storing is locked first.
 */
#include "fdt/PersistenceManager.h"

#include <algorithm>

#include "fdt/DeviceType.h"
#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Logger.h"

namespace {

// Must not change: Read tells data sets with a header from older ones by this text.
constexpr const OLECHAR* headerMarker = u"786733B6-1A38-4008-8279-35199C31106C";

DataSetState ToDataSetState(std::uint32_t stored) {
    return stored <= static_cast<std::uint32_t>(DataSetState::AllDataLoaded) ? DataSetState(stored)
                                                                             : DataSetState::Default;
}

}  // namespace

void CStorageHeader::Write(CStreamWrapper& stream, std::uint32_t objectCount) {
    m_version = CURRENT_VERSION;
    m_objectCount = objectCount;
    stream.WriteString(headerMarker);
    stream.WriteDWORD(m_version);
    stream.WriteDWORD(m_objectCount);
}

void CStorageHeader::Read(CStreamWrapper& stream) {
    stream.StoreSeekPointer();
    _bstr_t marker;
    // The oldest data sets begin with something else, which need not even be a text.
    CatchFailure("CStorageHeader::Read", [&] { marker = stream.ReadString(); });
    if (marker != headerMarker) {
        // Without a header, the bytes just tried are the beginning of the device type, which
        // HandleReadStream reads next.
        stream.RestoreSeekPointer();
        // Version 0 makes ReadContent skip the state, the device flag and the repository items.
        m_version = 0;
        m_objectCount = 0;
        return;
    }
    m_version = stream.ReadDWORD();
    m_objectCount = stream.ReadDWORD();
}

CPersistenceManager::CPersistenceManager(IDTMStatus& status, IDTMNotification& notification,
                                         IContainerServices& container, IDTMBaseCallback& callback,
                                         IInternalPersistenceAdapter& adapter, CAwaitedThreads& threads)
    : m_status(status),
      m_notification(notification),
      m_callback(callback),
      m_adapter(adapter),
      m_frameLock(container, notification, threads) {}

void CPersistenceManager::RegisterPersistenceObject(IPersistence& object) {
    const std::scoped_lock guard(m_storing);
    // The data set holds the texts of the objects by position, not by name. Another order of
    // registration would give objects each other's texts.
    m_objects.push_back(&object);
}

void CPersistenceManager::StartDevice(CDeviceType& deviceType) {
    const _bstr_t name = deviceType.GetVerInfo_Name();
    if (m_startedDevice) {
        if (name != m_startedDevice)
            throw CBaseException(CLocation("CPersistenceManager::StartDevice"),
                                 ERROR_DEVICE_TYPE_NOT_SUPPORTED, name);
        return;
    }
    m_objects.clear();  // those of a try that failed
    // The name is kept only after the callback has returned, so an exception lets the next call
    // try again. Once it is kept, further calls merely check that the device type is the same.
    m_callback.Callback_Initialize(deviceType);
    m_startedDevice = name;
}

LockAnswer CPersistenceManager::LockDataSet(HANDLE abandoned) {
    // Nobody would give it back for a DTM that has left the frame.
    const bool hasLeft = m_status.GetState() == DTMState::Zombie;
    const LockAnswer answer = hasLeft ? LockAnswer::Refused : m_frameLock.Take(abandoned);
    if (answer == LockAnswer::Granted)
        m_foreignChanges.OnOwnLock();
    else
        GetLogger().Log(LOG_LEVEL_WARNING, {}, CLocation("CPersistenceManager::LockDataSet"),
                        u"Could not lock dataset", {});
    return answer;
}

void CPersistenceManager::UnlockDataSet() {
    if (!m_frameLock.GiveUp())
        return;
    // With unsaved data the lock stays until the frame has saved, and WriteToStream returns it.
    // After changes by others no save is requested, as RequireLatest would refuse it, and the lock
    // goes back at once.
    if (IsDirty() && !m_foreignChanges.AreThere())
        m_notification.SignalSaveRequest();
    else
        m_frameLock.Return();
}

void CPersistenceManager::OnExternalLock(bool locked) {
    if (!m_frameLock.SetLockedExternally(locked))
        return;
    if (locked)
        m_foreignChanges.OnLock();
    else
        m_foreignChanges.OnUnlock();
}

void CPersistenceManager::RequireLatest(const CLocation& here) {
    if (m_foreignChanges.AreThere())
        throw CBaseException(here, Translate(u"DATASET_CHANGED_ELSEWHERE"), {});
}

void CPersistenceManager::Store(bool isOnlyTold) {
    m_foreignChanges.OnOwnChange();
    const std::scoped_lock guard(m_storing);
    // Evaluated before the call, because WriteDataSet changes the flags it rests on. Store(true)
    // without changes by users makes the data set dirty, but does not by itself make LacksChanges
    // true.
    WriteDataSet(!isOnlyTold || IsModifiedByUsers());
}

void CPersistenceManager::RequestSave() {
    if (IsDirty())
        m_notification.SignalSaveRequest();
}

bool CPersistenceManager::IsModified() {
    const std::scoped_lock guard(m_storing);
    // Looks for values that Store has not written yet, whereas IsDirty compares the written data
    // set with the saved one.
    return IsModifiedByUsers() || std::ranges::any_of(m_objects, &IPersistence::IsModified);
}

// Their changes of the objects are stored at once.
bool CPersistenceManager::IsModifiedByUsers() {
    return m_mustRewrite || m_adapter.IsModified() || m_repository.IsDirty();
}

// The last data set stays in force until the new one is complete. Everything counts as stored before it is
// written, so that a change made meanwhile is not lost.
void CPersistenceManager::WriteDataSet(bool isMissed) {
    // Stays set when a step below throws. Some modified flags are already cleared by then and
    // could no longer show that the data must be written again.
    m_mustRewrite = true;
    const ComPtr<IStream> dataSet = CStreamWrapper::CreateMemoryStream();
    CStreamWrapper writer(dataSet);
    // The count must match the object texts written below, and the order of all fields must match
    // what HandleReadStream and ReadContent read.
    CStorageHeader().Write(writer, static_cast<std::uint32_t>(m_objects.size()));

    m_adapter.ResetModified();
    writer.WriteString(m_adapter.GetDeviceTypeXML());
    writer.WriteDWORD(static_cast<DWORD>(m_adapter.GetDataSetState()));
    writer.WriteDWORD(m_adapter.IsModifiedInDevice());
    m_repository.ClearDirty();
    m_repository.Save(writer);
    for (IPersistence* const object : m_objects) {
        object->ResetModified();
        writer.WriteString(object->WriteToXML());
    }
    KeepDataSet(dataSet, isMissed);
    m_mustRewrite = false;
}

// The stream stands at the end of the data set.
void CPersistenceManager::KeepDataSet(const ComPtr<IStream>& dataSet, bool isMissed) {
    const std::scoped_lock guard(m_contentLock);
    m_savedSize = CStreamWrapper::GetDataSizeInBytes(dataSet);
    m_dataSet = dataSet;
    ++m_lastChange;
    if (isMissed)
        m_lastMissedChange = m_lastChange;
}

bool CPersistenceManager::IsDirty() {
    const std::scoped_lock guard(m_contentLock);
    return m_lastChange != m_savedChange;
}

bool CPersistenceManager::LacksChanges() {
    const std::scoped_lock storing(m_storing);
    if (IsModifiedByUsers())
        return true;
    const std::scoped_lock guard(m_contentLock);
    // With a last change of 7, a last missed change of 6 and a saved change of 6, the data set is
    // dirty but lacks nothing; a saved change of 5 would give true.
    return m_lastMissedChange > m_savedChange;
}

std::uint32_t CPersistenceManager::GetSizeMax() {
    const std::scoped_lock guard(m_contentLock);
    return m_savedSize;
}

void CPersistenceManager::Save(const ComPtr<IStream>& stream, bool clearDirty) {
    if (clearDirty)  // else it is a copy, which replaces nothing
        RequireLatest("CPersistenceManager::Save");
    Notify(LibraryNotification::ExportBegins);
    // The error is held back so that ExportEnded follows ExportBegins in any case.
    const CBaseException error =
        CatchFailure("CPersistenceManager::WriteToStream", [&] { WriteToStream(stream, clearDirty); });
    Notify(LibraryNotification::ExportEnded);
    if (error.IsSet())
        throw error;
}

void CPersistenceManager::WriteToStream(const ComPtr<IStream>& stream, bool clearDirty) {
    const bool wasDirty = IsDirty();
    // The number belongs to the copied content. If change 6 is stored while change 5 is being
    // copied, 5 counts as saved and the data set stays dirty.
    const std::uint32_t savedChange = CopyDataSet(stream);
    const auto countAsSaved = [&] {
        const std::scoped_lock guard(m_contentLock);
        m_savedChange = savedChange;
    };
    if (clearDirty)
        countAsSaved();
    if (clearDirty && wasDirty) {
        // Whoever has the lock meanwhile may be changing the data as well.
        if (!m_frameLock.IsLockedExternally())
            m_foreignChanges.OnOwnChange();
        m_notification.SignalParameterChanged();
        countAsSaved();  // the frame may have saved something newer meanwhile, which this stream replaces
    }

    // If something newer was stored during the save, the lock is kept for the next one.
    const bool hasChangedSince = clearDirty && IsDirty();
    if (!hasChangedSince)
        m_frameLock.Return();
}

// The frame's stream is written without a lock: it may be as slow as a disk, and lives in the frame. Answers
// the last change that the copied data set may hold.
std::uint32_t CPersistenceManager::CopyDataSet(const ComPtr<IStream>& stream) {
    const ComPtr<IStream> copy = CStreamWrapper::CreateMemoryStream();
    std::uint32_t size = 0;
    std::uint32_t lastChange = 0;
    {
        const std::scoped_lock guard(m_contentLock);
        lastChange = m_lastChange;
        size = m_savedSize;
        if (size != 0) {
            // Reading moves the position of the shared stream, which may stand at its end, so it
            // is rewound under the lock before each copy.
            CStreamWrapper(m_dataSet).ResetSeekPointer();
            CopyStream(m_dataSet, copy, size);
        }
    }
    CStreamWrapper(copy).ResetSeekPointer();
    CopyStream(copy, stream, size);
    return lastChange;
}

void CPersistenceManager::Load(const ComPtr<IStream>& stream) {
    const CBaseException error =
        CatchFailure("CPersistenceManager::ReadFromStream", [&] { HandleReadStream(stream); });
    // Also sent when reading failed before ImportBegins, so a receiver must cope with an end that
    // had no beginning.
    Notify(LibraryNotification::ImportEnded);
    if (error.IsSet())
        throw error;
}

// Nothing of the content takes effect before all of it has been read.
void CPersistenceManager::HandleReadStream(const ComPtr<IStream>& stream) {
    CStreamWrapper reader(stream);
    reader.FindInitialReadPosition();
    const DWORD start = reader.StoreSeekPointer();
    CStorageHeader header;
    header.Read(reader);
    CDeviceType deviceType(reader.ReadString(), &m_status);
    // Must come before ReadContent, which takes the number of texts to read from the registered
    // objects.
    PrepareDevice(deviceType);
    Notify(LibraryNotification::ImportBegins);

    const StoredContent content = ReadContent(reader, header);
    const DWORD size = reader.GetOwnDataSizeInBytes() - start;
    // header.Read stored the same position again, so this leads back to the start of the data set
    // and the copy includes the header.
    reader.RestoreSeekPointer();
    const ComPtr<IStream> dataSet = CStreamWrapper::CreateMemoryStream();
    CopyStream(stream, dataSet, size);
    TakeOver(deviceType, content);
    // Asked before KeepDataSet, which sets the size. The first data set counts as saved, while one
    // loaded over an existing one stays dirty until the next save.
    const bool isFirst = GetSizeMax() == 0;
    KeepDataSet(dataSet, true);
    m_foreignChanges.OnLoad();
    const std::scoped_lock guard(m_contentLock);
    if (isFirst)
        m_savedChange = m_lastChange;
}

// A new DTM gets its device model now, and with it the objects that read the rest.
void CPersistenceManager::PrepareDevice(CDeviceType& deviceType) {
    const CLocation here("CPersistenceManager::HandleReadStream");
    if (!m_callback.Callback_IsDeviceTypeSupported(deviceType))
        throw CBaseException(here, ERROR_DEVICE_TYPE_NOT_SUPPORTED);
    if (!m_startedDevice && m_status.GetState() == DTMState::Zombie)
        throw CBaseException(here, ERROR_REJECTED_BY_STATE_MACHINE, u"Reload in state Zombie not allowed!");
    StartDevice(deviceType);
}

CPersistenceManager::StoredContent CPersistenceManager::ReadContent(CStreamWrapper& reader,
                                                                    const CStorageHeader& header) const {
    StoredContent content;
    // Fields that the version lacks stay unset, and TakeOver leaves those values alone. Version 2,
    // for example, brings the state but neither the device flag nor repository items.
    if (header.GetVersion() >= 2)
        content.dataSetState = ToDataSetState(reader.ReadDWORD());
    if (header.GetVersion() >= 3)
        content.isModifiedInDevice = reader.ReadDWORD() != 0;
    if (header.GetVersion() >= 4)
        content.items = CRepository::ReadItems(reader);
    std::size_t count = m_objects.size();
    // With 5 registered objects and 3 stored texts, 3 are read and the last two objects keep their
    // values; with 3 objects and 5 texts, the last two texts are not read.
    if (header.GetVersion() != 0)
        count = std::min<std::size_t>(count, header.GetObjectCount());
    while (content.objects.size() < count)
        content.objects.push_back(reader.ReadString());
    return content;
}

void CPersistenceManager::TakeOver(const CDeviceType& deviceType, const StoredContent& content) {
    const std::scoped_lock guard(m_storing);
    m_adapter.SetDeviceType(deviceType);
    if (content.dataSetState)
        m_adapter.SetDataSetState(*content.dataSetState);
    if (content.isModifiedInDevice)
        m_adapter.SetIsModifiedInDevice(*content.isModifiedInDevice);
    if (content.items)
        m_repository.AddStoredItems(*content.items);
    // Comes after the setters, so that taking over loaded values does not count as a change.
    m_adapter.ResetModified();
    for (std::size_t index = 0; index < content.objects.size(); ++index) {
        // ReadContent gives at most one text for each registered object, so the index stays in
        // range.
        m_objects[index]->ReadFromXML(content.objects[index]);
        m_objects[index]->ResetModified();
    }
}

void CPersistenceManager::Notify(LibraryNotification notification) {
    // A failing callback is only logged, so it can neither stop a save or load nor hide its error.
    LogFailure("CPersistenceManager::Notify", m_status.GetTag(),
               [&] { m_callback.Callback_StateChanged(notification); });
}
