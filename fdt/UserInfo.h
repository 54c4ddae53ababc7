// Who works with the DTM, as the frame tells it.
#pragma once

#include "platform/XmlDom.h"

enum UserLevel : std::int32_t {
    USER_LEVEL_OBSERVER,
    USER_LEVEL_OPERATOR,
    USER_LEVEL_MAINTENANCE,
    USER_LEVEL_PLANNING_ENGINEER,
};

class CUserInfo {
public:
    // A text that is refused changes nothing.
    void LoadFromXML(const _bstr_t& text);
    UserLevel GetUserLevel() const;  // an observer until the frame says more
    bool IsAdministrator() const;
    bool IsOEMService() const;

private:
    XMLDocumentPtr m_document;
};
