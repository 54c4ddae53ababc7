// One data set: parameters by identifier, the buffer with their values and the working copy for edits.
#pragma once

#include <functional>
#include <memory>

#include "DeviceModel/BinaryBuffer.h"
#include "DeviceModel/ParameterTypes.h"
#include "fdt/IModelServices.h"
#include "foundation/Threading.h"

class CParameterBase;
class CPrimitiveParameter;
class IMenuBuilder;
class IParameters;

// A buffer together with the lock of the parameter model. Keep it for one access or one step only, and call
// nobody meanwhile.
class CLockedBuffer {
public:
    CLockedBuffer(CRITICAL_SECTION& lock, CBinaryBuffer& buffer) : m_lock(&lock), m_buffer(buffer) {}
    CBinaryBuffer* operator->() const { return &m_buffer; }
    CBinaryBuffer& operator*() const { return m_buffer; }

private:
    CAutoLock m_lock;
    CBinaryBuffer& m_buffer;
};

enum BufferKind {
    VALUE_BUFFER = 0,
    WORKING_COPY = 1,  // the value buffer while there is no working copy
};

class IParameterBufferAdministration {
public:
    virtual ~IParameterBufferAdministration() = default;
    // A fresh copy of the value buffer. From now on typed setters change only the working copy.
    virtual void CreateWorkingCopy() = 0;
    // All three answer false without a working copy.
    virtual bool DiscardWorkingCopy() = 0;
    virtual bool ApplyWorkingCopy() = 0;  // true when it changed values; the data set then counts as modified
    virtual bool HasUnappliedChanges() = 0;
    // The same for some parameters only; other edits stay edits.
    virtual bool ApplyParameters(std::span<const std::uint32_t> ids) = 0;
    // Both throw for a buffer whose length is not that of this data set, and run no updaters. The first one
    // goes into the working copy when there is one.
    virtual void CopyValuesFrom(const CBinaryBuffer& values) = 0;
    // The working copy, or the values while there is none.
    virtual CBinaryBuffer& CopyValuesTo(CBinaryBuffer& target) = 0;
    virtual void ReplaceBuffers(const CBinaryBuffer& values, const CBinaryBuffer& workingCopy) = 0;
    virtual bool IsModified() const = 0;
    virtual void ResetModified() = 0;
};

enum UpdaterPass { UPDATERS_ON_CHANGE, UPDATERS_ON_RECEIVE };

using NotificationFilter = std::function<bool(std::uint32_t id, const _bstr_t& userInterface)>;

inline constexpr std::uint32_t DEFAULT_VALUE_AGE_LIMIT = 10;  // seconds

class IVirtualMemory {
public:
    virtual ~IVirtualMemory() = default;

    // Under the parameter's own identifier. One that is taken is logged; the new parameter then takes its
    // place.
    virtual void AddParameter(std::unique_ptr<CParameterBase> parameter) = 0;
    virtual bool ContainsParameter(std::uint32_t id) const = 0;
    virtual CParameterBase* GetParameter(std::uint32_t id) = 0;         // logs an unknown identifier
    virtual CParameterBase* FindParameter(std::uint32_t id) const = 0;  // does not
    // Both log and throw when there is no such parameter.
    virtual CPrimitiveParameter& GetPrimitiveParameter(std::uint32_t id) = 0;
    virtual CPrimitiveParameter& GetNumericParameter(std::uint32_t id) = 0;  // enumerations included
    virtual std::uint32_t GetParameterCount() const = 0;
    virtual std::vector<std::uint32_t> GetParameterIds() const = 0;  // in the order of adding

    virtual CLockedBuffer GetBuffer(BufferKind which) = 0;
    virtual void SetBuffer(const CBinaryBuffer& values) = 0;  // throws for another length
    virtual IParameterBufferAdministration& GetBufferAdministration() = 0;
    // The one lock of the parameter model; recursive.
    virtual CRITICAL_SECTION& GetLock() = 0;
    virtual void SetOwner(IParameters* owner) = 0;

    // Called after a typed setter changed the working copy: runs the parameter's hooks.
    virtual void ValueChanged(std::uint32_t id) = 0;
    // Called after a text, the handling or the picture of a parameter changed. Told to user controls only
    // once there is a working copy: before that the data set is still being filled.
    virtual void AttributeChanged(std::uint32_t id) = 0;
    // The entry for values that the device has sent or accepted. An edit stays in the working copy.
    virtual void StoreRawValue(std::uint32_t id, std::span<const std::uint8_t> bytes) = 0;

    // Counts the connections to devices, from 1 on: a value is known as long as its parameter carries the
    // present number. Whoever ends a connection, or has reason to expect another device, forgets all values.
    virtual std::uint32_t GetConnection() const = 0;
    virtual void ForgetValues() = 0;
    // How many seconds a value of the device is good for on pages.
    virtual std::uint32_t GetValueAgeLimit() const = 0;
    virtual void SetValueAgeLimit(std::uint32_t seconds) = 0;

    // These go through the primitive parameters in ascending order of their identifiers.
    virtual std::vector<std::uint32_t> GetDifferingParameters(IVirtualMemory& other) = 0;
    virtual std::vector<std::uint32_t> GetModifiedParameters() = 0;  // edited, but not applied
    virtual std::vector<std::uint32_t> GetReadableParameters() = 0;
    virtual std::vector<std::uint32_t> GetUpdatedParameters() = 0;  // those with updaters, by update order
    virtual void SetUpdaterContext(IMenuBuilder* context) = 0;
    virtual void RunAllUpdaters(UpdaterPass pass) = 0;

    virtual void SetNotificationSink(IUINotification* sink) = 0;
    virtual IUINotification* GetNotificationSink() const = 0;
    virtual void AddUserInterfaceName(const _bstr_t& progId) = 0;
    virtual const std::vector<_bstr_t>& GetUserInterfaceNames() const = 0;
    virtual void SetNotificationFilter(NotificationFilter filter) = 0;
    virtual void NotifyParameterChanged(std::int32_t code, std::uint32_t id) = 0;
    virtual void NotifyParameterChanged(std::int32_t code, const _bstr_t& id) = 0;  // in decimal

    virtual const _bstr_t& GetName() const = 0;
    virtual bool IsOnline() const = 0;
    virtual void SetDataSetKind(std::int32_t kind) = 0;
    virtual std::int32_t GetDataSetKind() const = 0;
};

// For callers that cannot go on without the parameter.
CParameterBase& RequireParameter(IVirtualMemory& memory, std::uint32_t id);
