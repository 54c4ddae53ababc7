// One run through the tables of the bus-management document.
#pragma once

#include "FF/BusInfoBuilder.h"
#include "FF/ManagementTables.h"

class CBusInfoWriter {
public:
    // Changes the document. Fixed elements that it lacks are left out.
    CBusInfoWriter(const XMLDocumentPtr& document, const CBusInfoSources& sources);

    void WriteCapabilities();
    // Throws when the device refuses an object or does not answer; the document is then of no use.
    void WriteDeviceValues();

private:
    using Bytes = std::vector<std::uint8_t>;

    Bytes ReadObject(const CManagementObject& object);
    void WriteFields(const XMLNodePtr& section, std::span<const CManagementField> fields, const Bytes& bytes);
    // The entries of the device in place of those that the document has.
    void WriteList(const CManagementList& list, std::span<const std::uint16_t> indexes);
    void WriteVfdList();
    void WriteVcrLists();
    void WriteSchedules();
    void WriteWireStatistics();
    XMLNodePtr FindSection(const _bstr_t& path, bool create);
    void SignalProgress(std::int32_t percentage);

    const XMLDocumentPtr m_document;
    const XMLNodePtr m_vfd;
    const CBusInfoSources& m_sources;
};
