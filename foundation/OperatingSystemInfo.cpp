/*
 * Puts the version record that was taken at construction into words. GetName joins the product,
 * its edition, the processor architecture and the service pack; GetVersion formats the numbers.
 * The product is chosen by major and minor version first, then by whether the system is a
 * workstation, and in the 5.x line by further flags.
 */
#include "foundation/OperatingSystemInfo.h"

#include <iterator>

namespace {

constexpr const OLECHAR* unknownSystem =
    u"Microsoft OS other than Windows 2000, XP, 2003 Server, 2008 Server, Vista, 7";

// Indexed by the edition number from the version record, so the order is fixed and the repeated
// names must stay: both 6 and 16 give "Business Edition".
constexpr const OLECHAR* editions[] = {
    u"An unknown NAME_PRODUCT",
    u"Ultimate Edition",
    u"Home Basic Edition",
    u"Home Premium Edition",
    u"Enterprise Edition",
    u"Home Basic Edition",
    u"Business Edition",
    u"Server Standard Edition (full installation)",
    u"Server Datacenter Edition (full installation)",
    u"Small Business Server",
    u"Server Enterprise Edition (full installation)",
    u"Starter Edition",
    u"Server Datacenter Edition (core installation)",
    u"Server Standard Edition (core installation)",
    u"Server Enterprise Edition (core installation)",
    u"Server Enterprise Edition for Itanium-based Systems",
    u"Business Edition",
    u"Web Server Edition (full installation)",
    u"Cluster Server Edition",
    u"Home Server Edition",
    u"Storage Server Express Edition",
    u"Storage Server Standard Edition",
    u"Storage Server Workgroup Edition",
    u"Storage Server Enterprise Edition",
    u"Server for Small Business Edition",
    u"Small Business Server Premium Edition",
};

}  // namespace

_bstr_t COperatingSystemInfo::GetName() const {
    if (!m_version.isKnown)
        return {};
    const _bstr_t name = GetProductName();
    // The service pack follows a comma without a blank, as in "Microsoft Windows XP Professional,
    // 32-bit,Service Pack 3".
    return m_version.servicePack.empty() ? name : name + u"," + m_version.servicePack;
}

_bstr_t COperatingSystemInfo::GetVersion() const {
    if (!m_version.isKnown)
        return {};
    // The build number appears twice: 6, 1 and 7601 give "6.1.7601 build 7601".
    const std::string build = std::to_string(m_version.buildNumber);
    return _bstr_t::FromUtf8(std::to_string(m_version.majorVersion) + "." +
                             std::to_string(m_version.minorVersion) + "." + build + " build " + build);
}

_bstr_t COperatingSystemInfo::GetProductName() const {
    const DWORD major = m_version.majorVersion;
    const DWORD minor = m_version.minorVersion;
    // Domain controllers have a product type of their own and so count as servers here.
    const bool isWorkstation = m_version.productType == VER_NT_WORKSTATION;
    const _bstr_t maker = u"Microsoft ";
    if (m_version.platformId != VER_PLATFORM_WIN32_NT || major <= 4)
        return unknownSystem;
    if (major == 6) {
        const _bstr_t vista = isWorkstation ? u"Windows Vista" : u"Windows Server 2008";
        const _bstr_t name = minor == 0 ? maker + vista : minor == 1 ? maker + u"Windows 7" : unknownSystem;
        // Version 6.0 on a workstation with edition 3 and an AMD64 processor gives "Microsoft
        // Windows Vista Home Premium Edition, 64-bit".
        return name + GetEdition() + GetArchitecture();
    }
    if (major != 5 || minor > 2)
        return maker;
    // From here on the version is 5.0, 5.1 or 5.2.
    if (minor == 0)
        return maker + (isWorkstation ? u"Windows 2000 Professional" : u"Windows 2000 Server");
    const bool isHome = minor == 1 && (m_version.suiteMask & VER_SUITE_PERSONAL) != 0;
    if (isHome)
        return maker + u"Windows XP Home Edition" + GetArchitecture();
    // Version 5.2 is shared by the 64-bit XP Professional and Server 2003, so the product type
    // decides; only 5.2 systems that are no workstations get past this line.
    if (minor == 1 || isWorkstation)
        return maker + u"Windows XP Professional" + GetArchitecture();
    // Both releases report 5.2, so the version numbers cannot tell them apart.
    const OLECHAR* server = m_version.isServerR2 ? u"Windows Server 2003 R2" : u"Windows Server 2003";
    return maker + server + GetArchitecture();
}

_bstr_t COperatingSystemInfo::GetEdition() const {
    // A number beyond the table adds nothing. The blank belongs to the edition, so that a missing
    // one leaves no gap in the name.
    return m_version.edition < std::size(editions) ? _bstr_t(u" ") + editions[m_version.edition] : _bstr_t();
}

_bstr_t COperatingSystemInfo::GetArchitecture() const {
    switch (m_version.processorArchitecture) {
        case PROCESSOR_ARCHITECTURE_AMD64:
            return u", 64-bit";
        case PROCESSOR_ARCHITECTURE_INTEL:
            return u", 32-bit";
        default:
            return {};
    }
}
