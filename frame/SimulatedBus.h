// The bus of the simulated actuator: its connections, and the actuator's objects.
#pragma once

#include <set>

#include "frame/ActuatorObjects.h"
#include "frame/AnswerThread.h"
#include "frame/SimulatedActuator.h"
#include "platform/XmlDom.h"

// What a test may change at any moment.
struct BusSettings {
    struct Answer {
        ActuatorAnswer answer;
        int times;
    };

    bool isAccepting = true;
    std::uint16_t nodeAddress = 20;
    std::map<std::string, Answer> answers;  // by the index, or by the name of the request
    std::function<void(std::uint16_t index)> hook;
    std::function<void()> requestHook;
    bool confirmsAborts = false;
    _bstr_t parentVersion =
        u"<FDT xmlns='x-schema:FDTConnectResponseSchema.xml' "
        u"xmlns:dtmInfo='x-schema:DTMInformationSchema.xml'>"
        u"<ParentVersion><dtmInfo:FDTVersion major='1' minor='2' release='1' build='0'/></ParentVersion>"
        u"</FDT>";
};

class CSimulatedBus {
public:
    CSimulatedBus(ActuatorType type, std::shared_ptr<CAnswerThread> answers)
        : objects(type), m_answers(std::move(answers)) {}
    ~CSimulatedBus();

    template <class Action>
    void Change(Action&& action) {
        const std::scoped_lock guard(m_lock);
        action(m_settings);
    }
    BusSettings GetSettings() {
        const std::scoped_lock guard(m_lock);
        return m_settings;
    }

    // Answers whether the component takes the request. The cookie is that of the callback.
    HRESULT Take(BSTR invokeId, BSTR text, VARIANT_BOOL* accepted, DWORD callbackCookie = 0);
    void Abort(BSTR text);
    bool Accept(const std::string& record);
    void BreakConnection(bool namesChannel);
    void Restart(bool withComponent);
    void Exchange(const std::shared_ptr<ActuatorObjects>& other);
    void DeliverLateAnswers();
    std::vector<std::string> TakeRequests();
    const std::shared_ptr<CAnswerThread>& GetAnswerThread() const { return m_answers; }

    ActuatorObjects objects;

private:
    struct Service;

    struct Request {
        // Empty when the request has no such attribute.
        _bstr_t Get(const _bstr_t& attribute) const;
        std::uint16_t GetNumber(const _bstr_t& attribute) const;
        std::uint16_t GetIndex() const { return GetNumber(u"fdt:index"); }
        std::uint8_t GetSubindex() const { return static_cast<std::uint8_t>(GetNumber(u"subIndex")); }
        _bstr_t GetReference() const { return Get(u"fftypes:communicationReference"); }
        std::string GetName() const;    // with what it is about
        std::string GetAccess() const;  // with the element of the object
        std::string GetRecord() const;

        XMLDocumentPtr document;
        const Service* service = nullptr;
        _bstr_t invokeId;
        DWORD callbackCookie = 0;
    };
    // Whose reference a request carries.
    enum class Reference { None, Channel, Connection };
    // What the request is called, and how the device or the component answers it.
    struct Service {
        const OLECHAR* element;
        const char* name;
        Reference reference;
        _bstr_t (CSimulatedBus::*answer)(const Request& request);
        _bstr_t (CSimulatedBus::*refuse)(const Request& request);
        HRESULT(IFdtCommunicationEvents::*respond)
        (BSTR invokeId, BSTR response) = &IFdtCommunicationEvents::OnTransactionResponse;
    };
    static const Service* FindService(const _bstr_t& element);
    struct Connection {
        _bstr_t channel;
        std::string vfdTag;
    };

    static Request Load(BSTR text);

    void Serve(const Request& request);
    ActuatorAnswer TakeAnswer(const Request& request);
    _bstr_t Respond(const Request& request, const BusSettings& settings, ActuatorAnswer answer);
    bool CanReach(const Request& request, const BusSettings& settings) const;
    // An empty version goes through the older of the event interfaces.
    static void Send(IFdtCommunicationEvents& callback, const Request& request, const _bstr_t& response,
                     const _bstr_t& parentVersion);
    void CloseChannel(const _bstr_t& reference);
    _bstr_t NewReference();
    const std::string& GetVfd(const Request& request) {
        return m_connections.at(request.GetReference()).vfdTag;
    }
    _bstr_t GetText(std::uint16_t index) const;  // of a management object

    _bstr_t Connect(const Request&);
    _bstr_t Disconnect(const Request& request);
    _bstr_t Identify(const Request& request);
    _bstr_t FindTag(const Request& request);
    _bstr_t Initiate(const Request& request);
    _bstr_t Close(const Request& request);
    _bstr_t GetStatus(const Request& request);
    _bstr_t GetNameplate(const Request& request);
    _bstr_t Describe(const Request& request);
    _bstr_t Read(const Request& request) { return ReadObject(request, 0); }
    _bstr_t ReadObject(const Request& request, int surplusBytes);
    _bstr_t Write(const Request& request);

    _bstr_t Fail(const Request&);
    _bstr_t RefuseManagement(const Request& request);
    _bstr_t RefuseInitiate(const Request& request);
    _bstr_t RefuseAccess(const Request& request);
    static _bstr_t RefuseAccess(const Request& request, const _bstr_t& code);

    const std::shared_ptr<CAnswerThread> m_answers;
    std::mutex m_lock;  // for the two below
    BusSettings m_settings;
    std::vector<std::string> m_records;

    // Only for the thread of the answers.
    ComPtr<IFdtCommunicationEvents> m_callback;  // while there is a channel
    std::set<_bstr_t> m_channels;
    std::map<_bstr_t, Connection> m_connections;
    std::uint32_t m_lastReference = 0;
    std::vector<std::function<void()>> m_lateAnswers;
};
