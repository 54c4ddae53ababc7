/*
 * Builds FDT user messages as XML, has the container show them and reads the pressed button out of
 * its answer. Both ShowDialog overloads get their request from BuildRequest, which validates it
 * first. A plain message lets failures through to its caller, while a question logs them and
 * answers PRESSED_NONE.
 */
#include "fdt/UserDialog.h"

#include "foundation/CatchLadder.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

// BuildRequest fills these empty attributes by path, so a new path there needs its attribute here.
constexpr const OLECHAR* emptyRequest =
    u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTUserMessageSchema.xml' "
    u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><FDTUserMessage messageType='' messageButtons='' "
    u"messageDefault='' title='' ><TextLine fdt:string=''/></FDTUserMessage></FDT>";

// The values go in through the DOM and not by joining strings, so that an ampersand in a title is
// escaped when the document is written out.
_bstr_t BuildRequest(std::int32_t messageType, const _bstr_t& title, const _bstr_t& text,
                     std::int32_t buttons, std::int32_t defaultButton) {
    const XMLDocumentPtr request = GetXMLLoader().LoadFromString(emptyRequest, false, g_nullNamespaceManager);
    const auto set = [&](const OLECHAR* path, const _bstr_t& value) {
        CXMLUtilities::SetNodeValue(request, path, value);
    };
    set(u"//TextLine/@fdt:string", text);
    set(u"//FDTUserMessage/@title", title);
    set(u"//FDTUserMessage/@messageType", FdtMessageTypeToString(messageType));
    set(u"//FDTUserMessage/@messageButtons", FdtMessageButtonsToString(buttons));
    set(u"//FDTUserMessage/@messageDefault", FdtButtonToString(defaultButton));
    const _bstr_t document = request->xml();
    // Throws before the container gets a request that the schema refuses.
    GetXMLLoader().Validate(CLocation("CUserDialog::ShowDialog"), document, true);
    return document;
}

}  // namespace

void CUserDialog::ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& text) {
    m_container.UserDialog(BuildRequest(messageType, title, text, BUTTONS_OK, DEFAULT_OK));
}

std::int32_t CUserDialog::ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& text,
                                     std::int32_t buttons, std::int32_t defaultButton) {
    // PRESSED_NONE is the result if anything in the work throws, from building the request to
    // reading the answer.
    return LogFailure("CUserDialog::ShowDialog", {}, std::int32_t{PRESSED_NONE}, [&] {
        const _bstr_t answer =
            m_container.UserDialog(BuildRequest(messageType, title, text, buttons, defaultButton));
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(answer, false, g_nullNamespaceManager);
        return FdtButtonFromString(CXMLUtilities::GetNodeValue(document, u"//@resultMessage", true));
    });
}
