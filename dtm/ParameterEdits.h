// Edits of the offline data set: they are applied and stored, or discarded. For the frame's thread.
#pragma once

#include <span>

#include "fdt/IContainerServices.h"
#include "fdt/IDTMStatus.h"

class CPersistenceManager;
class IDeviceModel;
class IVirtualMemory;

class CParameterEdits {
public:
    CParameterEdits(IDeviceModel& model, CPersistenceManager& dataSet, IDTMStatus& status,
                    IContainerServices& container)
        : m_model(model), m_dataSet(dataSet), m_status(status), m_container(container) {}

    // Throws, and leaves the edits as they are, when the data set cannot be changed now. Also throws when
    // some are no valid values; only these stay edits.
    void ApplyOfflineEdits();
    // Sets one value and applies it, with what follows from it, but no other edit. Empty, or why it is
    // refused. It stays an edit when the data set cannot be changed now.
    _bstr_t ApplyOfflineValue(std::uint32_t parameterId, const _bstr_t& value);
    void DiscardEdits(std::int32_t dataSetKind);
    // For a page that closes. Without an answer of the user the edits stay.
    void AskApplyOfflineChanges();

private:
    IVirtualMemory& GetOfflineDataSet();
    // Empty, or what is wrong with a value that was not applied.
    _bstr_t Apply(std::span<const std::uint32_t> parameterIds);

    IDeviceModel& m_model;
    CPersistenceManager& m_dataSet;
    IDTMStatus& m_status;
    IContainerServices& m_container;
};
