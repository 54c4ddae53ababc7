// Carries out the commands of the device model as reads and writes of the device's objects. A failure is
// logged, told to the frame and to open user controls, and thrown.
#pragma once

#include <functional>

#include "DeviceModel/CommunicationService.h"
#include "FF/FFH1AccessSynchron.h"
#include "FF/IFFCommunication.h"
#include "fdt/UIEvents.h"

class IDTMStatus;

class CFFCommunicationService : public CCommunicationService, public IFFCommunication {
public:
    CFFCommunicationService(ICommonServices& services, IParameters& parameters,
                            IDTMNotification& notification, IUINotification& userInterfaces,
                            IDTMStatus& status, CFFH1AccessSynchron& access);

    void ExecuteReadCommand(const CCommandIdentifier& identifier) override;
    void ExecuteWriteCommand(const CCommandIdentifier& identifier) override;

    void ExecuteCommand(const CCommandIdentifier& identifier) override;
    void WriteArrayElement(const CCommandIdentifier& identifier, std::uint16_t element, const _bstr_t& bytes,
                           const std::function<void()>& store) override;
    std::vector<std::uint8_t> FMSReadFromMIB(std::uint16_t index, std::uint8_t subindex = 0) override;
    CFmsGetOdResponse FMSGetOd(const CFmsGetOdRequest& request) override;
    // The device may refuse these as well; they only throw when it does not answer.
    CSmAnswer<CSmIdentifyResponse> SMIdentify();
    CSmAnswer<CSmReplyPhysicalDevice> SMFindTag(const CSmQueryPhysicalDevice& query);
    CSmAnswer<CSmReplyVFD> SMFindTag(const CSmQueryVFD& query);
    CSmAnswer<CSmReplyFB> SMFindTag(const CSmQueryFB& query);
    CFmsAnswer<CFmsStatusResponse> FMSStatus(const _bstr_t& vfdTag);
    CFmsAnswer<CFmsIdentifyResponse> FMSIdentify(const _bstr_t& vfdTag);

    void SMIdentifyRaw() override;
    void SMFindTagRaw(const CSmQuery& query) override;
    void FMSStatusRaw(const _bstr_t& vfdTag) override;
    void FMSIdentifyRaw(const _bstr_t& vfdTag) override;
    void FMSGetOdRaw(const CFmsGetOdRequest& request) override;

private:
    class CCommunicating;

    // Throws for a number that is no command of this kind.
    const CFFCommand& RequireCommand(const CCommandIdentifier& identifier, CommandKind kind);
    [[noreturn]] void ReportBadCommand(const CLocation& here, const _bstr_t& details);
    // The request is only made when it is this thread's turn.
    using WriteRequest = std::function<CFmsAnswer<CFmsWriteResponse>(const CFmsObject& object)>;
    void Write(const CCommandIdentifier& identifier, const CFFCommand& command, std::uint8_t subindex,
               const WriteRequest& request);
    void ReportRefusal(const CErrorInfo& error, const CCommandIdentifier& identifier,
                       const CFFCommand& command, const CFmsObject& object);
    _bstr_t GetLabels(const CTransaction& transaction);
    // Those that nobody answers. After two in a row the connection is given up; the next request opens
    // another one.
    void CountFailedRead();
    // An answer that does not come is reported and thrown.
    template <class Request>
    std::invoke_result_t<Request> AskManagement(const CLocation& here, Request request);
    void ShowResponse(UIEvent event, const _bstr_t& response);

    IDTMStatus& m_status;
    CFFH1AccessSynchron& m_access;
    std::atomic<int> m_failedReads = 0;
};
