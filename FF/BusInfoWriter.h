// One run through the tables of the bus-management document.
#pragma once

#include "FF/BusInfoBuilder.h"
#include "FF/CffExtractor.h"
#include "FF/FFMIBCache.h"

class CBusInfoWriter {
public:
    // Changes the document. Fixed elements that it lacks are left out. Throws when it has no place for a
    // device at all.
    CBusInfoWriter(const XMLDocumentPtr& document, const CBusInfoSources& sources);

    void WriteCapabilities(bool withDevice);
    // What the device refuses stays as it is. Throws when it does not answer; the document is then of no use.
    void WriteDeviceValues(CFFMIBCache& device);

    // Tells the frame and the open user controls; 100 is the end.
    static void SignalProgress(const CBusInfoSources& sources, std::int32_t percentage);

private:
    using Indexes = std::vector<std::uint32_t>;

    void WriteVfdList();
    void WriteObject(CFFMIBCache& device, const CManagementObject& object);
    void WriteFields(const XMLNodePtr& section, CManagementRecord record, const std::vector<_bstr_t>& texts,
                     bool create);
    // The entries of the device in place of those that the document has. Without a device they are empty.
    void WriteList(CFFMIBCache* device, const CManagementList& list, const Indexes& indexes);
    void WriteEmptyEntries();
    void WriteBlockSchedule(CFFMIBCache& device);
    void WriteVcrLists(CFFMIBCache& device);
    void WriteSchedules(CFFMIBCache& device);
    void WriteWireStatistics(CFFMIBCache& device);

    std::uint32_t GetNumber(CCffField field) const { return m_sources.capabilities.GetNumber(field); }
    XMLNodePtr FindSection(const _bstr_t& path, bool create);
    XMLNodePtr AddElement(const XMLNodePtr& parent, const _bstr_t& name);
    XMLNodePtr EmptyList(const _bstr_t& path, std::size_t count, bool create);

    const XMLDocumentPtr m_document;
    const CBusInfoSources& m_sources;
    XMLNodePtr m_vfd;
    _bstr_t m_namespace;  // of the elements that are added
};
