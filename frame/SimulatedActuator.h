// The communication component of a frame with one actuator at the end of its bus. It answers the documents of
// Foundation Fieldbus H1 as the real one would, on a thread of its own, from the bytes of the actuator's
// objects.
//
// The device stands at address 20, is called "V-101", and its blocks are in the VFD "VALVE_ACTUATOR".
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "fdt/FdtInterfaces.h"
#include "frame/ActuatorObjects.h"
#include "platform/ComObject.h"
#include "platform/DispatchImpl.h"

enum class ActuatorAnswer {
    Normal,
    Refused,             // the device says no
    Silent,              // nothing comes back
    Short,               // the last byte of the object is missing
    Long,                // a byte follows the object
    CommunicationError,  // the component cannot reach the device
    Twice,               // the answer comes again; that to a connect through both event interfaces
    Late,                // held back until DeliverLateAnswers
    // Refusals that belong to other services.
    ManagementRefusal,
    InitiateRefusal,
    AccessRefusal,
    Closed,  // it closes the connection, and confirms that
    Astray,  // the answer names somebody else's request
};

class CAnswerThread;
class CSimulatedBus;

class CSimulatedActuator : public ComObjectRoot, public DispatchImpl<IFdtCommunication, LIBID_Fdt100> {
public:
    using Interfaces = InterfaceMap<IFdtCommunication, AnsweredBy<IDispatch, IFdtCommunication>>;

    explicit CSimulatedActuator(ActuatorType type = ActuatorType::FieldDiagnostics);
    // Behind the component of another actuator, see GetComponent: all of them answer on one thread.
    CSimulatedActuator(ActuatorType type, std::shared_ptr<CAnswerThread> component);
    ~CSimulatedActuator();

    HRESULT Abort(BSTR document) override;
    HRESULT ConnectRequest(IFdtCommunicationEvents* callback, BSTR invokeId, BSTR protocolId, BSTR request,
                           VARIANT_BOOL* accepted) override;
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) override;
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) override;
    HRESULT GetSupportedProtocols(BSTR* protocols) override;
    HRESULT SequenceBegin(BSTR request, VARIANT_BOOL* accepted) override;
    HRESULT SequenceStart(BSTR request, VARIANT_BOOL* accepted) override;
    HRESULT SequenceEnd(BSTR request, VARIANT_BOOL* accepted) override;

    // What lies behind an index, as hexadecimal digits with a blank between the elements of a record. An
    // empty tag is the VFD of the blocks, "MIB" the one for management. Safe on every thread, like all below.
    void SetObject(const std::string& vfdTag, std::uint16_t index, const std::string& elements);
    std::string GetObject(const std::string& vfdTag, std::uint16_t index);

    void SetNodeAddress(std::uint16_t address);  // at others nobody answers
    // To the next requests for the object, or to all of them.
    void SetAnswer(std::uint16_t index, ActuatorAnswer answer, int times = ALWAYS);
    // To a request as TakeRequests names it, without bytes: "identify", "read 359.3".
    void SetAnswer(const std::string& request, ActuatorAnswer answer, int times = ALWAYS);
    static constexpr int ALWAYS = -1;
    void DeliverLateAnswers();
    // What the component says of its FDT version when it connects; empty: it is older than this question.
    void SetParentVersion(const _bstr_t& document);
    // The frame refuses every request from now on, or takes them again.
    void SetAccepting(bool accepting);
    // Runs on the thread of the answers, before the one to this object; index 0 for requests without one.
    void SetAccessHook(std::function<void(std::uint16_t index)> hook);
    // Runs inside the frame's method that takes a request to the device, once, for the next one.
    void SetRequestHook(std::function<void()> hook);
    const std::shared_ptr<CAnswerThread>& GetComponent() const;
    // Ends the connection from the side of the component. Some name a connection to a virtual field device
    // instead of the channel, and leave the channel open.
    void BreakConnection(bool namesChannel = true);
    // From now on the component confirms each abort with one of its own, held back until DeliverLateAnswers.
    void ConfirmAborts();
    // The device loses its connections, and nobody is told.
    void Restart();
    // The same, and another one answers afterwards.
    void Exchange(const std::shared_ptr<ActuatorObjects>& other);
    void PassTime(std::uint32_t seconds);
    // The component loses its channels, too, and gives their references again.
    void RestartComponent();
    // What came in since the last call: "connect", "disconnect", "abort", "identify", "find V-101",
    // "initiate MIB", "close", "status", "nameplate", "describe 0", "read 487", "write 487.2 00FF".
    std::vector<std::string> TakeRequests();

private:
    HRESULT AcceptSequence(const char* record, VARIANT_BOOL* accepted);

    const std::unique_ptr<CSimulatedBus> m_bus;
};
