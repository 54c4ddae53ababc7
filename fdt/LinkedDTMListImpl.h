// The child DTMs that the frame links below this one.
#pragma once

#include <memory>
#include <vector>

#include "fdt/BusInformation.h"
#include "fdt/IContainerServices.h"

class CLinkedDTMImpl {
public:
    CLinkedDTMImpl(IContainerServices& container, const _bstr_t& systemTag,
                   std::unique_ptr<CBusInformation> busInformation);

    // False, and logged, when the child cannot be read.
    bool ReadChildData();
    // Gives the child another bus information; throws when it is not accepted.
    void SetBusInformation(const _bstr_t& text);
    _bstr_t GetBusInformation() const { return m_busInformation->GetXML(); }
    const _bstr_t& GetTag() const { return m_tag; }
    const _bstr_t& GetDeviceTypeName() const { return m_deviceTypeName; }

private:
    IContainerServices& m_container;
    _bstr_t m_systemTag;
    std::unique_ptr<CBusInformation> m_busInformation;
    _bstr_t m_tag;
    _bstr_t m_deviceTypeName;
};

class CLinkedDTMListImpl {
public:
    explicit CLinkedDTMListImpl(IContainerServices& container) : m_container(container) {}

    std::int32_t Size() const { return static_cast<std::int32_t>(m_entries.size()); }
    CLinkedDTMImpl& GetAt(std::int32_t index);
    void Clear() { m_entries.clear(); }
    // Reads all children anew; those that cannot be read are left out.
    void Refresh(const _bstr_t& systemTag, const _bstr_t& channelPath, const _bstr_t& busCategory);

private:
    IContainerServices& m_container;
    std::vector<std::unique_ptr<CLinkedDTMImpl>> m_entries;
};
