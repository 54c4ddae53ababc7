// The bus-management document of the device: its place on the bus, as the frame needs it to set up the link.
#pragma once

#include <memory>
#include <mutex>
#include <optional>

#include "fdt/BusInformation.h"

class CCffExtractor;
class CFFMIBCache;
class IDTMNotification;
class IUINotification;

struct CBusInfoSources {
    const CCffExtractor& capabilities;
    CFFMIBCache* device;  // null while there is no connection
    IDTMNotification& notification;
    IUINotification& userInterfaces;
};

// Stands in for the device's tag while there is no connection.
inline constexpr const OLECHAR* UNKNOWN_PD_TAG = u"Unknown PD Tag";

// Safe on every thread.
class CFFBusInfoBuilder : public CBusInformation {
public:
    // Starts with the template that is installed beside the library; without it the document is empty.
    CFFBusInfoBuilder();

    // A text that does not parse throws. After that, as with one without bus information, nothing has
    // changed.
    void Parse(const _bstr_t& text) override;
    _bstr_t GetXML() override;
    bool IsEqual(CBusInformation& other) override;
    void ResetModified() override;
    std::unique_ptr<CBusInformation> Clone() const override;

    // The node address stands in two places, and a frame may change either. Both throw when it is no number
    // up to 255.
    std::uint8_t GetThisNode() const;
    std::uint8_t GetNodeId() const;
    void SetNodeAddress(std::uint32_t address);  // in both; 0 is none yet, other addresses begin at 16
    _bstr_t GetPdTag() const;
    void SetPdTag(const _bstr_t& tag);

    // Brings the document up to date; true when all that was asked for came in. When the device does not
    // answer, only what the capabilities file says is taken over. Values of the device that are in the
    // document stay until the device has been read again. News count as modified.
    bool Build(const CBusInfoSources& sources);
    // Whether the text, which somebody has written, says anything that must be stored. What passes by itself,
    // such as the time and statistics, does not; it is stored together with other changes.
    bool IsNews(const _bstr_t& text);

private:
    CFFBusInfoBuilder(const _bstr_t& text);

    _bstr_t GetValue(const _bstr_t& element, const _bstr_t& attribute) const;
    struct Place {
        _bstr_t element;
        _bstr_t attribute;
    };
    // Elements that the document lacks are left out.
    void SetValues(std::initializer_list<Place> places, const _bstr_t& value);
    bool TakeOver(const XMLDocumentPtr& document, std::uint32_t revision, bool isFromDevice);
    // These three with the lock held. The first one reads the template when that was not possible before.
    const _bstr_t& Content() const;
    bool IsNews(const XMLNodePtr& information, bool isFromDevice);
    void Replace(const XMLNodePtr& information);

    mutable std::mutex m_lock;
    mutable _bstr_t m_text;                             // of the element BusInformation
    mutable std::shared_ptr<const _bstr_t> m_template;  // kept for the next device
    std::optional<_bstr_t> m_knownPdTag;                // the last one
    _bstr_t m_storedPdTag;
    std::uint32_t m_revision = 0;  // a build does not overwrite what changed meanwhile
};
