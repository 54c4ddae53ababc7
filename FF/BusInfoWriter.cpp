/*
 * Fills the single device entry of a bus-management document, first from the capabilities file and
 * then from the connected device. The constructor finds the node from which later paths start.
 * Tables drive both passes: single records go through WriteObject and lists through WriteList, and
 * both end in WriteFields, which puts the texts of a record into attributes. Start indexes in the
 * device come from the capabilities file, so a directory entry of 0 there leaves the matching part
 * of the document alone. Where both passes write the same attribute, the later call wins.
 */
#include "FF/BusInfoWriter.h"

#include <algorithm>
#include <bit>

#include "fdt/IDTMNotification.h"
#include "fdt/IModelServices.h"
#include "fdt/UIEvents.h"
#include "foundation/Conversions.h"
#include "foundation/Exception.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"

namespace {

using enum CffSection;

constexpr const OLECHAR* LIST_COUNT = u"fftypes:listCount";

void SetAttribute(const XMLNodePtr& element, const _bstr_t& name, const _bstr_t& value) {
    element->asElement()->setAttribute(name, value);
}

// Fills the digits from the right, four bits at a time, so short values get leading zeros and bits
// beyond the width are dropped: 0x1A with four digits becomes "001a".
_bstr_t ToHexText(std::uint32_t value, std::uint32_t digits) {
    std::u16string text(digits, u'0');
    for (auto digit = text.rbegin(); digit != text.rend(); ++digit, value >>= 4)
        *digit = u"0123456789abcdef"[value & 15];
    return text;
}

// The width of hexadecimal texts follows from the size of the key, four bits to a digit. For a
// pair of 8-bit numbers, 0x12 and 0x3 become "1203".
_bstr_t Format(const CCffExtractor& capabilities, const CCapabilityValue& value) {
    const std::uint32_t number = capabilities.GetNumber(value.field);
    const std::uint32_t digits = value.field.GetKey().bits / 4;
    switch (value.form) {
        case ManagementForm::Flag:
            return CConversions::to_string(number != 0);
        case ManagementForm::Hex:
            return ToHexText(number, digits);
        case ManagementForm::HexPair:
            return ToHexText(number, digits) + ToHexText(capabilities.GetSecondNumber(value.field), digits);
        case ManagementForm::Text:
            return capabilities.GetText(value.field);
        default:
            return CConversions::to_string(number);
    }
}

std::vector<std::uint32_t> GetIndexes(std::uint32_t first, std::uint32_t count) {
    std::vector<std::uint32_t> indexes(count);
    for (std::uint32_t& index : indexes)
        index = first++;
    return indexes;
}

}  // namespace

// The sources are kept by reference and must outlive the writer. The namespace is taken from the
// list so that entries added later belong to the same one.
CBusInfoWriter::CBusInfoWriter(const XMLDocumentPtr& document, const CBusInfoSources& sources)
    : m_document(document), m_sources(sources) {
    const XMLNodePtr list = document->selectSingleNode(u"//ListOfH1NmaVfds");
    m_vfd = list ? list->selectSingleNode(u"H1NmaVfd") : nullptr;
    if (!m_vfd)
        throw CBaseException(CLocation("CBusInfoWriter::CBusInfoWriter"), ERROR_INVALID_XML_FORMAT,
                             u"H1NmaVfd");
    m_namespace = list->namespaceURI();
    SetAttribute(list, LIST_COUNT, u"1");
}

void CBusInfoWriter::SignalProgress(const CBusInfoSources& sources, std::int32_t percentage) {
    sources.notification.SignalProgress(Translate(u"BUILD_USER_DEFINED_BUSINFO"), percentage,
                                        percentage < 100);
    sources.userInterfaces.NotifyAll(UI_EVENT_BUS_INFORMATION_PROGRESS, CConversions::to_string(percentage));
}

// ---- From the capabilities file ---------------------------------------------------------------------------

void CBusInfoWriter::WriteCapabilities(bool withDevice) {
    // Values that count only with a device are passed over without one, and so are values whose
    // element the document lacks, since nothing is created here.
    for (const CCapabilityValue& value : ManagementTables::CAPABILITIES) {
        if (value.onlyWithDevice && !withDevice)
            continue;
        if (const XMLNodePtr element = FindSection(value.section + _bstr_t(u"/") + value.element, false))
            SetAttribute(element, value.attribute, Format(m_sources.capabilities, value));
    }
    WriteVfdList();
    WriteEmptyEntries();
}

void CBusInfoWriter::WriteVfdList() {
    struct Vfd {
        std::uint32_t reference;
        _bstr_t tag;
    };
    // The entries are collected before the list is touched, because VFDs without a tag are left
    // out and the list must state the number that is really written. When none has a tag, the list
    // in the document stays as it is.
    std::vector<Vfd> vfds;
    const std::uint32_t count = GetNumber({SmOdDirectory, u"NumberOfVfdListObjects"});
    for (std::uint32_t number = 1; number <= count; ++number) {
        const _bstr_t tag = m_sources.capabilities.GetText({SmVfd, u"VFD_TAG"}, number);
        if (!tag.empty())
            vfds.push_back({m_sources.capabilities.GetNumber({SmVfd, u"VFD_REF"}, number), tag});
    }
    const XMLNodePtr list = vfds.empty() ? nullptr : EmptyList(u"SMIB/VfdList", vfds.size(), false);
    if (!list)
        return;
    for (const Vfd& vfd : vfds) {
        const XMLNodePtr entry = AddElement(list, u"VfdRefEntry");
        SetAttribute(AddElement(entry, u"fftypes:VfdRef"), u"vfdRef", CConversions::to_string(vfd.reference));
        SetAttribute(AddElement(entry, u"fftypes:VfdTag"), u"vfdTag", vfd.tag);
    }
}

// Frames expect the entries that every device has, also before it was read.
void CBusInfoWriter::WriteEmptyEntries() {
    // Without a device only the number of indexes matters, not their values, so they simply start
    // at 1. A list that already has children is skipped, which preserves entries from an earlier
    // reading of the device.
    const std::pair<const CManagementList&, std::uint32_t> lists[] = {
        {ManagementTables::BLOCK_STARTS, GetNumber(ManagementTables::BLOCK_START_COUNT)},
        {ManagementTables::SCHEDULES, 1},
        {ManagementTables::SCHEDULE_DOMAINS, 1},
    };
    for (const auto& [list, count] : lists) {
        const XMLNodePtr section = FindSection(list.section, false);
        if (section && !section->firstChild())
            WriteList(nullptr, list, GetIndexes(1, count));
    }
}

// ---- From the device --------------------------------------------------------------------------------------

void CBusInfoWriter::WriteDeviceValues(CFFMIBCache& device) {
    // Several objects may share a percentage, so progress is signalled only when it changes.
    std::int32_t progress = 1;
    for (const CManagementObject& object : ManagementTables::OBJECTS) {
        WriteObject(device, object);
        if (object.progress != progress)
            SignalProgress(m_sources, progress = object.progress);
    }
    WriteBlockSchedule(device);
    WriteVcrLists(device);
    WriteSchedules(device);
    WriteWireStatistics(device);
}

// An object is read only when the capabilities file gives its directory a start index and, for an
// optional one, when at least one of the condition bits is set. Only optional objects may have
// their section and elements created; fixed ones must already be in the document.
void CBusInfoWriter::WriteObject(CFFMIBCache& device, const CManagementObject& object) {
    const std::uint32_t start = GetNumber(object.start);
    const bool isOptional = object.condition.has_value();
    if (start == 0 || (isOptional && (GetNumber(*object.condition) & object.conditionBits) == 0))
        return;
    const std::vector<_bstr_t> texts = device.Load(object.record, start + object.offset);
    if (texts.empty())
        return;
    if (const XMLNodePtr section = FindSection(object.section, isOptional))
        WriteFields(section, object.record, texts, isOptional);
}

void CBusInfoWriter::WriteFields(const XMLNodePtr& section, CManagementRecord record,
                                 const std::vector<_bstr_t>& texts, bool create) {
    // Texts and fields correspond by position, so a field without an attribute is skipped but
    // still counts. A field without an element has its attribute on the section itself.
    for (std::size_t i = 0; i < record.size(); ++i) {
        const CManagementField& field = record[i];
        if (field.attribute == nullptr)
            continue;
        XMLNodePtr element = field.element == nullptr ? section : section->selectSingleNode(field.element);
        if (!element && create)
            element = AddElement(section, field.element);
        if (!element)
            continue;
        // When the device gave fewer texts than the record has fields, an attribute that is
        // already there keeps its value and a lacking one is added empty.
        if (i < texts.size())
            SetAttribute(element, field.attribute, texts[i]);
        else if (!element->asElement()->getAttributeNode(field.attribute))
            SetAttribute(element, field.attribute, {});
    }
}

// An index that yields no texts still gets an entry, with empty attributes, so the number of
// entries agrees with the count that EmptyList has written. A missing section is created only for
// an optional list that will have entries.
void CBusInfoWriter::WriteList(CFFMIBCache* device, const CManagementList& list, const Indexes& indexes) {
    const XMLNodePtr section = EmptyList(list.section, indexes.size(), list.isOptional && !indexes.empty());
    if (!section)
        return;
    for (const std::uint32_t index : indexes) {
        const XMLNodePtr entry = AddElement(section, list.entry);
        WriteFields(entry, list.record,
                    device != nullptr ? device->Load(list.record, index) : std::vector<_bstr_t>(), true);
    }
}

// The entries begin one place after the start: with a start of 300 and two entries, 301 and 302
// are read.
void CBusInfoWriter::WriteBlockSchedule(CFFMIBCache& device) {
    const std::uint32_t start = GetNumber(ManagementTables::SM_BLOCK_SCHEDULE);
    if (start != 0)
        WriteList(&device, ManagementTables::BLOCK_STARTS,
                  GetIndexes(start + 1, GetNumber(ManagementTables::BLOCK_START_COUNT)));
}

// Behind the characteristics lie the static entries, then the dynamic ones, if there are any, and the
// statistics.
void CBusInfoWriter::WriteVcrLists(CFFMIBCache& device) {
    const std::uint32_t start = GetNumber(ManagementTables::VCR_LIST);
    if (start == 0)
        return;
    const std::uint32_t count = device.GetNumber(ManagementTables::NUMBER_OF_VCRS);
    const std::uint32_t statisticsCount = device.GetNumber(ManagementTables::NUMBER_OF_VCR_STATISTICS);
    // A limit of 0, which is also what a missing value gives, is replaced by 255. With a count of
    // 0 or one above the limit, all three lists stay untouched.
    const std::uint32_t maxEntries = GetNumber({NmRestrictions, u"MaxEntries"});
    // Nobody knows then where anything lies.
    if (count == 0 || std::max(count, statisticsCount) > (maxEntries == 0 ? 255 : maxEntries))
        return;

    // With a start of 400 and ten VCRs, the static entries are 402 to 411, the dynamic ones 412 to
    // 421, and the statistics begin at 422; without dynamic entries they begin at 412.
    std::uint32_t next = start + 2;
    WriteList(&device, ManagementTables::STATIC_VCRS, GetIndexes(next, count));
    next += count;
    if (GetNumber({NmRestrictions, u"DynamicsSupportedFlag"}) != 0) {
        WriteList(&device, ManagementTables::DYNAMIC_VCRS, GetIndexes(next, count));
        next += count;
    }
    if (statisticsCount != 0)
        WriteList(&device, ManagementTables::STATISTICS_VCRS, GetIndexes(next, statisticsCount));
}

void CBusInfoWriter::WriteSchedules(CFFMIBCache& device) {
    const std::uint32_t start = GetNumber(ManagementTables::LINK_SCHEDULE);
    if (start == 0 || !device.IsKnown(ManagementTables::NUMBER_OF_SCHEDULES))
        return;
    // A device that has none yet still has the objects of the first one.
    const std::uint32_t count = std::max(device.GetNumber(ManagementTables::NUMBER_OF_SCHEDULES), 1u);
    const std::uint32_t objects = GetNumber({NmOdDirectory, u"NumberOfObjectsInDllLinkSchedule"});
    // The subtraction is unsigned and would wrap round for fewer than two objects, hence the test.
    // Eight objects make three pairs.
    const std::uint32_t pairs = objects > 2 ? (objects - 2) / 2 : 0;
    WriteList(&device, ManagementTables::SCHEDULES, GetIndexes(start + 2, count));
    WriteList(&device, ManagementTables::SCHEDULE_DOMAINS, GetIndexes(start + pairs + 1, count));
}

void CBusInfoWriter::WriteWireStatistics(CFFMIBCache& device) {
    const std::uint32_t supported = GetNumber({NmRestrictions, u"ChannelStatisticsSupported"});
    Indexes indexes;
    std::vector<std::uint32_t> channels;
    // The value is a mask with one bit per channel, and the highest set bit decides how many
    // places are asked for: 5, binary 101, asks for three. With no bit set, the device is not
    // asked and an existing list is emptied; if the device returns no places, the list stays.
    if (supported != 0) {
        const std::vector<std::uint16_t> places =
            device.LoadWireStatisticsIndexes(static_cast<std::uint8_t>(std::bit_width(supported)));
        if (places.empty())
            return;
        std::uint32_t channel = 0;
        for (const std::uint16_t index : places) {
            // Counted before anything is skipped, so that the number follows the position. With
            // the mask 5 and the places 700, 701 and 702, the indexes 700 and 702 remain, for the
            // channels 1 and 3.
            ++channel;
            if (index == 0 || (supported >> (channel - 1) & 1) == 0)
                continue;
            indexes.push_back(index);
            channels.push_back(channel);
        }
    }
    WriteList(&device, ManagementTables::WIRES, indexes);
    // Devices count their channels in their own way.
    auto channel = channels.begin();
    // This relies on WriteList having just replaced the entries, one for each index, so that nodes
    // and channels run in step. Further ChannelNumber nodes would take the iterator past the end.
    for (const XMLNodePtr number :
         m_vfd->selectNodes(u"NMIB/ListOfMmeWireStatistics/MmeWireStatistics/ChannelNumber"))
        SetAttribute(number, u"channelNumber", CConversions::to_string(*channel++));
}

// ---- The document -----------------------------------------------------------------------------------------

XMLNodePtr CBusInfoWriter::FindSection(const _bstr_t& path, bool create) {
    if (const XMLNodePtr section = m_vfd->selectSingleNode(path))
        return section;
    // Only the last step of a path can be created; its parent must exist, otherwise the result is
    // null. For "SMIB/VfdList" the parent is "SMIB".
    const std::size_t end = path.str().rfind(u'/');
    const XMLNodePtr parent = create ? m_vfd->selectSingleNode(path.str().substr(0, end)) : nullptr;
    return parent ? AddElement(parent, path.str().substr(end + 1)) : nullptr;
}

// A name without a prefix needs the namespace given explicitly, or the element would belong to
// none and differ from its neighbours in the list.
XMLNodePtr CBusInfoWriter::AddElement(const XMLNodePtr& parent, const _bstr_t& name) {
    const bool hasPrefix = CStringUtilities::Contains(name, u":");
    return parent->appendChild(hasPrefix ? m_document->createElement(name)
                                         : m_document->createNode(NODE_ELEMENT, name, m_namespace));
}

// The count is written before there are entries, so the caller must add exactly that many. A null
// result means that there is no such list and nothing was changed.
XMLNodePtr CBusInfoWriter::EmptyList(const _bstr_t& path, std::size_t count, bool create) {
    const XMLNodePtr list = FindSection(path, create);
    if (!list)
        return {};
    while (const XMLNodePtr child = list->firstChild())
        list->removeChild(child);
    SetAttribute(list, LIST_COUNT, CConversions::to_string(static_cast<std::uint32_t>(count)));
    return list;
}
