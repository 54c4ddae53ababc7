/*
 * Rewrites the DTM's XML documents for a frame of FDT 1.2 by removing or converting what that
 * version does not know. Each public document filter parses its text, works on the DOM and writes
 * the text back, all inside Filter. Tables of Removal entries drive the plain deletions through
 * Remove and Select; code handles what depends on values, such as standard functions,
 * classifications and icons. Every single change goes through Change, which logs it and keeps a
 * failure from stopping the rest.
 */
#include "fdt/XMLTagFilter.h"

#include <algorithm>
#include <span>

#include "foundation/Logger.h"
#include "foundation/XMLUtilities.h"

namespace {

// ---- What a frame of FDT 1.2 does not know ----------------------------------------------------------------

enum class Which { First, All, AllButFirst };

// One row of the tables below: what the path finds, seen from the node given to Remove, and how
// many of the matches go. With an attribute, the element stays and loses just that attribute. The
// level is that of the log entry.
struct Removal {
    const OLECHAR* path;
    Which which = Which::All;
    const OLECHAR* attribute = nullptr;  // without: the element itself
    std::int32_t level = LOG_LEVEL_INFO;
};

// AllButFirst counts over the whole document, so one BusInformation under a DtmDevice is left, not
// one for each DtmDevice.
constexpr Removal ofParameters[] = {
    {u"//fdt:ChannelInformation"},
    {.path = u"//DtmDevice/BusInformation", .which = Which::AllButFirst, .level = LOG_LEVEL_WARNING},
};
// Applied to one BusInformation at a time, hence the relative paths. The last row treats the three
// kinds of address as one list in document order: a SlaveAddress followed by a MasterSlaveBus
// leaves just the SlaveAddress.
constexpr Removal ofBusInformation[] = {
    {u".", Which::First, u"fdt:busCategory"},
    {u"fdt:BusRedundancy", Which::First},
    {.path = u"(SlaveAddress|MasterSlaveBus|UserDefinedBus)",
     .which = Which::AllButFirst,
     .level = LOG_LEVEL_WARNING},
};
constexpr Removal ofChannels[] = {
    {u"//fdt:SemanticInformation"},
    {u"(//fdt:LowerRawValue|//fdt:UpperRawValue)"},
    {u"(//fdt:LowerRange/fdt:StringData|//fdt:LowerRange/fdt:TimeData|//fdt:UpperRange/fdt:StringData"
     u"|//fdt:UpperRange/fdt:TimeData)"},
};
constexpr Removal ofInformation[] = {
    {u"//DtmSchemaPaths", Which::First},
    {u"//FDTVersion", Which::First, u"release"},
    {u"//FDTVersion", Which::First, u"build"},
};
constexpr Removal ofFunctions[] = {
    {u"//FDT", Which::First, u"defaultFunctionId"},
    {u"(//Functions|//StandardFunctions)", Which::All, u"moduleId"},
};
constexpr Removal ofDeviceType[] = {
    {u".", Which::First, u"dtmDevTypeID"},
    {u".", Which::First, u"dtmDevTypeIDVersion"},
    {u".//fdt:BusCategories/fdt:BusCategory/fdt:PhysicalLayer"},
};
// The paths need their leading dot: "//" alone would search from the document's root and hit other
// device types. In the last row, First is enough when the variants are nested, since the outer
// element comes first in document order and takes its content along.
constexpr Removal ofDeviceTypeAfterIcons[] = {
    {u".//fdt:DtmDocuments", Which::First},
    {u".//fdt:DeviceBitmap"},
    {u".//fdt:ClassificationIds", Which::First},
    {u".//fdt:DataSetFormats", Which::First},
    {u"(.//fdt:DeviceTypeVariants|.//fdt:DeviceTypeVariant)", Which::First},
};

// A function for one of these applications loses its standard form in ConvertStandardFunctions; an
// ApplicationId of an ordinary Function that names one is removed.
constexpr std::u16string_view newApplications[] = {u"fdtIdentify", u"fdtCalibration", u"fdtMainOperation",
                                                   u"fdtNetworkManagement"};

// FilterDtmDeviceType drops a classificationId with one of these values and keeps any other.
constexpr std::u16string_view newClassifications[] = {
    u"universal",
    u"analyser",
    u"remoteIO",
    u"analogCombinedIO",
    u"digitalCombinedIO",
    u"recorder",
    u"controller",
    u"angle",
    u"limitSwitch",
    u"converter",
    u"motor",
    u"switchboard",
    u"circuitBreaker",
    u"powerMonitoring",
    u"distributionPanel",
    u"contactor",
    u"protectionStarter",
    u"softStarter",
    u"drive",
    u"axisControl",
    u"motorControlCenter",
    u"controlValve",
    u"electrical",
    u"density",
    u"quality",
    u"speedOrRotaryFrequency",
    u"radiation",
    u"weightMass",
    u"distanceOrPositionPresence",
    u"pushButton",
    u"joystick",
    u"keypad",
    u"pilotLight",
    u"stackLight",
    u"display",
    u"combinedButtonsAndLights",
    u"operatorStation",
    u"generalInput",
    u"generalOutput",
    u"combinedInputOutput",
    u"relay",
    u"timer",
    u"scanner",
    u"programmableController",
};

// Compares whole words and respects case, as XML values do.
bool IsOneOf(std::span<const std::u16string_view> words, const _bstr_t& word) {
    return std::ranges::find(words, std::u16string_view(word)) != words.end();
}

// These four names only appear in log messages; no search uses them.
constexpr const OLECHAR* parameterDocument = u"ParameterDocument";
constexpr const OLECHAR* informationDocument = u"InformationDocument";
constexpr const OLECHAR* functionsDocument = u"FunctionsDocument";
constexpr const OLECHAR* deviceTypeElement = u"fdt:DtmDeviceType";

_bstr_t Quote(const _bstr_t& name) {
    return u"\"" + name + u"\"";
}

}  // namespace

// ---- Changes ----------------------------------------------------------------------------------------------

template <class Work>
void CXMLTagFilterBase::Change(const CLocation& here, std::int32_t level, Work&& work) {
    const _bstr_t tag = m_status.GetTag();
    // The work runs while the arguments of Log are put together, so the change is made whatever
    // the level and before its entry is written. If it throws, the failure is logged instead and
    // the caller goes on with the next change.
    LogFailure(here, tag, [&] { GetLogger().Log(level, tag, here, work(), {}); });
}

void CXMLTagFilterBase::RemoveXMLAttribute(const XMLNodePtr& element, const _bstr_t& attribute,
                                           const _bstr_t& documentName, std::int32_t level) {
    Change("CXMLTagFilterBase::RemoveXMLAttribute", level, [&] {
        CXMLUtilities::RemoveXMLAttribute(element, attribute);
        return u"Removed attribute " + Quote(attribute) + u" from node " + Quote(element->nodeName()) +
               u" in " + documentName;
    });
}

void CXMLTagFilterBase::RemoveXMLElement(const XMLNodePtr& element, const _bstr_t& documentName,
                                         std::int32_t level) {
    Change("CXMLTagFilterBase::RemoveXMLElement", level, [&] {
        CXMLUtilities::RemoveXMLElement(element);
        // The pointer keeps the element alive after it has left the tree, so its name can still be
        // read.
        return u"Removed element " + Quote(element->nodeName()) + u" from " + documentName;
    });
}

void CXMLTagFilterBase::ReplaceXMLElement(const XMLNodePtr& element, const XMLNodePtr& replacement,
                                          const _bstr_t& documentName, std::int32_t level) {
    Change("CXMLTagFilterBase::ReplaceXMLElement", level, [&] {
        CXMLUtilities::ReplaceXMLElement(element, replacement);
        return u"Replaced element " + Quote(element->nodeName()) + u" with " +
               Quote(replacement->nodeName()) + u" from " + documentName;
    });
}

// ---- FDT 1.2 ----------------------------------------------------------------------------------------------

namespace {

// Answers the matches that Remove has to take away. For three matches, First gives the first one,
// All gives three and AllButFirst gives the second and the third.
std::vector<XMLNodePtr> Select(const XMLNodePtr& node, const Removal& removal) {
    if (removal.which == Which::First) {
        const XMLNodePtr first = node->selectSingleNode(removal.path);
        // An attribute of an element that is missing is a fault of the document.
        return first || removal.attribute != nullptr ? std::vector{first} : std::vector<XMLNodePtr>();
    }
    std::vector<XMLNodePtr> nodes;
    // The matches are collected before Remove changes anything, so that a removal cannot disturb
    // the walk through the node list.
    for (const XMLNodePtr found : node->selectNodes(removal.path))
        nodes.push_back(found);
    // Erasing from an empty vector is undefined, so no match must be ruled out first. A single
    // match leaves nothing to remove.
    if (removal.which == Which::AllButFirst && !nodes.empty())
        nodes.erase(nodes.begin());
    return nodes;
}

}  // namespace

template <class Removals>
void CXMLTagFilter_1_2::Remove(const XMLNodePtr& node, const Removals& removals,
                               const _bstr_t& documentName) {
    for (const Removal& removal : removals) {
        for (const XMLNodePtr& found : Select(node, removal)) {
            if (removal.attribute != nullptr)
                RemoveXMLAttribute(found, removal.attribute, documentName, removal.level);
            else
                RemoveXMLElement(found, documentName, removal.level);
        }
    }
}

template <class Work>
void CXMLTagFilter_1_2::Filter(const CLocation& here, _bstr_t& text, Work&& work) {
    LogFailure(here, m_status.GetTag(), [&] {
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
        work(document);
        // Reached only if the work has not thrown; otherwise the text stays as it came. Failures
        // that Change has caught do not count here: the document is then written back with the
        // changes that did succeed.
        text = document->xml();
    });
}

void CXMLTagFilter_1_2::FilterParameterDocument(_bstr_t& text) {
    Filter("CXMLTagFilter_1_2::FilterParameterDocument", text, [&](const XMLDocumentPtr& document) {
        RemoveXMLAttribute(document->selectSingleNode(u"//FDT"), u"fdt:modifiedInDevice", parameterDocument,
                           LOG_LEVEL_INFO);
        FilterDtmDeviceType(document->selectSingleNode(u"//FDT/fdt:DtmDeviceType"));
        Remove(document, ofParameters, parameterDocument);
        // Runs after ofParameters has removed the surplus BusInformation elements, so that only
        // the remaining ones are worked on.
        for (const XMLNodePtr busInformation : document->selectNodes(u"//BusInformation"))
            Remove(busInformation, ofBusInformation, parameterDocument);
        Remove(document, ofChannels, parameterDocument);
    });
}

void CXMLTagFilter_1_2::FilterInformationDocument(_bstr_t& text) {
    Filter("CXMLTagFilter_1_2::FilterInformationDocument", text, [&](const XMLDocumentPtr& document) {
        Remove(document, ofInformation, informationDocument);
        for (const XMLNodePtr deviceType : document->selectNodes(u"//DtmDeviceTypes/fdt:DtmDeviceType"))
            FilterDtmDeviceType(deviceType);
    });
}

void CXMLTagFilter_1_2::FilterFunctionsDocument(_bstr_t& text) {
    Filter("CXMLTagFilter_1_2::FilterFunctionsDocument", text, [&](const XMLDocumentPtr& document) {
        Remove(document, ofFunctions, functionsDocument);
        // The outer elements come first: their copies still hold the StandardFunction elements,
        // which the next line then finds in their new place.
        ConvertStandardFunctions(document, u"//StandardFunctions", u"Functions");
        ConvertStandardFunctions(document, u"//StandardFunction", u"Function");
        // Comes after the conversion, so that the search also covers the Function elements it has
        // just made.
        for (const XMLNodePtr application :
             document->selectNodes(u"//Function/appId:FDTApplicationIds/appId:ApplicationId")) {
            if (IsOneOf(newApplications, CXMLUtilities::GetAttributeValue(application, {}, u"applicationId")))
                RemoveXMLElement(application, functionsDocument, LOG_LEVEL_WARNING);
        }
    });
}

// Turns standard elements for a new application into ordinary ones. A StandardFunction whose
// ApplicationId is fdtCalibration becomes a Function with the label "fdtCalibration", without that
// ApplicationId. The other content is cloned.
void CXMLTagFilter_1_2::ConvertStandardFunctions(const XMLDocumentPtr& document, const OLECHAR* path,
                                                 const OLECHAR* newName) {
    const OLECHAR* const applicationPath = u"./appId:ApplicationId";
    const XMLNodeListPtr elements = document->selectNodes(path);
    // From the last to the first: an element's copy then holds what its inner elements have become.
    for (LONG index = elements->length(); index-- > 0;) {
        const XMLNodePtr element = elements->item(index);
        const _bstr_t application =
            CXMLUtilities::GetAttributeValue(element, applicationPath, u"applicationId");
        // Standard elements for applications that the old version knows stay as they are.
        if (!IsOneOf(newApplications, application))
            continue;
        const XMLElementPtr copy = CXMLUtilities::CloneNode(element, newName);
        CXMLUtilities::SetAttributeValue(copy, u".", u"label", application);
        RemoveXMLElement(copy->selectSingleNode(applicationPath), functionsDocument, LOG_LEVEL_WARNING);
        RenameAttribute(copy, u"printableStandardFunction", u"printable");
        RenameAttribute(copy, u"resizableStandardFunction", u"resizable");
        ReplaceXMLElement(element, copy, functionsDocument, LOG_LEVEL_WARNING);
    }
}

// Sets the value under the new name before the old attribute goes. An absent attribute is left
// absent, and a value already under the new name is overwritten.
void CXMLTagFilter_1_2::RenameAttribute(const XMLElementPtr& element, const _bstr_t& name,
                                        const _bstr_t& newName) {
    const XMLNodePtr attribute = element->getAttributeNode(name);
    if (!attribute)
        return;
    element->setAttribute(newName, attribute->text());
    RemoveXMLAttribute(element, name, functionsDocument, LOG_LEVEL_WARNING);
}

// Accepts null, because a parameter document may have no device type. It catches its own failures,
// so that the information document's loop still reaches the next device type.
void CXMLTagFilter_1_2::FilterDtmDeviceType(const XMLNodePtr& deviceType) {
    if (!deviceType)
        return;
    LogFailure("CXMLTagFilter_1_2::FilterDtmDeviceType", m_status.GetTag(), [&] {
        const auto removeAttribute = [&](const XMLNodePtr& element, const OLECHAR* name) {
            RemoveXMLAttribute(element, name, deviceTypeElement, LOG_LEVEL_INFO);
        };
        removeAttribute(deviceType, u"deviceTypeInformationPath");
        if (IsOneOf(newClassifications,
                    CXMLUtilities::GetAttributeValue(deviceType, u".", u"classificationId")))
            removeAttribute(deviceType, u"classificationId");
        Remove(deviceType, ofDeviceType, deviceTypeElement);

        // One icon stays, if possible the one that shows the device in no special state.
        XMLNodePtr icon = deviceType->selectSingleNode(u".//fdt:DeviceIcon[not(@deviceGraphicState)]");
        // When every icon has a state, the first one is kept and made neutral by losing its state.
        // Of two icons with different states, the first stays without the attribute and the second
        // goes.
        if (!icon) {
            icon = deviceType->selectSingleNode(u".//fdt:DeviceIcon");
            if (icon)
                removeAttribute(icon, u"deviceGraphicState");
        }
        for (const XMLNodePtr other : deviceType->selectNodes(u".//fdt:DeviceIcon")) {
            if (!(other == icon))
                RemoveXMLElement(other, deviceTypeElement, LOG_LEVEL_INFO);
        }
        Remove(deviceType, ofDeviceTypeAfterIcons, deviceTypeElement);
    });
}
