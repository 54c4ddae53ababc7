// What the device manages of its place on the bus, as it was read last. The entries of a list share one
// record.
#pragma once

#include <mutex>

#include "DeviceModel/IParameters.h"
#include "DeviceModel/VirtualMemory.h"
#include "FF/IFFCommunication.h"
#include "FF/ManagementTables.h"

inline constexpr std::int32_t DATA_SET_MANAGEMENT = 4;

// Safe on every thread.
class CFFMIBCache {
public:
    // Adds its data set to the others, which outlive it as the communication does.
    CFFMIBCache(ICommonServices& services, IParameters& parameters, IFFCommunication& communication);
    ~CFFMIBCache();
    CFFMIBCache(const CFFMIBCache&) = delete;
    CFFMIBCache& operator=(const CFFMIBCache&) = delete;

    // Reads an object into its record and answers how the document shows the fields. A device that refuses
    // or sends less leaves out the last ones, which are 0 then. Throws when it does not answer; the record
    // has its former values then.
    std::vector<_bstr_t> Load(CManagementRecord record, std::uint32_t index);
    // Where the statistics of the channels lie, as far as the device tells; 0: there are none.
    std::vector<std::uint16_t> LoadWireStatisticsIndexes(std::uint8_t channels);

    // Of a field that is a number; 0 when the device has not told it.
    std::uint32_t GetNumber(std::uint8_t id);
    bool IsKnown(std::uint8_t id);

private:
    using Bytes = std::vector<std::uint8_t>;

    // Of a field that a parameter keeps.
    CPrimitiveParameter& GetParameter(std::uint8_t id);
    void CreateParameters();
    void CreateParameter(const CManagementField& field);
    Bytes ReadObject(CManagementRecord record, std::uint16_t index);
    std::vector<_bstr_t> Store(CManagementRecord record, const Bytes& object);
    // Both in the order of the device.
    void StoreValue(const CManagementField& field, std::span<const std::uint8_t> bytes);
    Bytes GetValue(const CManagementField& field);

    IParameters& m_parameters;
    IFFCommunication& m_communication;
    CVirtualMemory m_memory;
    std::once_flag m_areParametersCreated;  // when they are first needed: most devices are never asked
};
