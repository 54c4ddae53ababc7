/*
 * Keeps the frame's user information as a parsed document and looks up each value when it is asked
 * for. Until LoadFromXML has succeeded once, the level is that of an observer, but both flags
 * throw.
 */
#include "fdt/UserInfo.h"

#include "foundation/CatchLadder.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

bool IsSet(const CLocation& here, const XMLDocumentPtr& document, const OLECHAR* path) {
    if (!document)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    // Only the exact text "1" counts as set; "true" does not.
    return CXMLUtilities::GetNodeValue(document, path) == u"1";
}

}  // namespace

void CUserInfo::LoadFromXML(const _bstr_t& text) {
    WithLocation("CUserInfo::LoadFromXML", [&] {
        const XMLDocumentPtr document =
            GetXMLLoader().LoadFromString(text, true, g_fdtCommonNamespaceManager);
        GetXMLLoader().CheckNamespace(document, u"x-schema:FDTUserInformationSchema.xml");
        // Assigned last: if parsing or the namespace check throws, the earlier document stays in
        // use.
        m_document = document;
    });
}

UserLevel CUserInfo::GetUserLevel() const {
    if (!m_document)
        return USER_LEVEL_OBSERVER;
    return static_cast<UserLevel>(
        FdtUserLevelFromString(CXMLUtilities::GetNodeValue(m_document, u"//@userLevel")));
}

bool CUserInfo::IsAdministrator() const {
    return IsSet("CUserInfo::IsAdministrator", m_document, u"//@administrator");
}

bool CUserInfo::IsOEMService() const {
    return IsSet("CUserInfo::IsOEMService", m_document, u"//@oemService");
}
