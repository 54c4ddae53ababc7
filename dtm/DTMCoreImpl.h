// The DTM of the valve actuator. What the frame and the user controls ask for is decided here; the work with
// the device is done on the worker. The bodies stand in several files, one for each section.
#pragma once

#include <atomic>

#include "DeviceModel/BrandingManager.h"
#include "DeviceModel/SynchroniseService.h"
#include "dtm/DTMSettings.h"
#include "dtm/DeviceWorker.h"
#include "fdt/DTMBase.h"
#include "foundation/Persistence.h"
#include "observe/IObserveUIAccess.h"

inline constexpr CLSID CLSID_DTMCore = "7E5F98D0-6E2C-4090-9739-BDB3552AE239"_guid;

enum FunctionId : std::int32_t { FUNCTION_OFFLINE = 2, FUNCTION_ONLINE = 3, FUNCTION_ABOUT = 10 };

enum class TransferDirection;
class COnlineView;
struct CActuator;

#define DTM_ENTRY_POINT(method, ...) HRESULT _##method(COM_LIST(COM_PARAMETER, __VA_ARGS__));

class CDTMCoreImpl : public CDTMBase, public IStateObserver, public ISynchronizerCallback {
public:
    CDTMCoreImpl();
    ~CDTMCoreImpl() override;

    bool Initialize(HMODULE module, const ComPtr<IDtm>& self) override;

    // ---- DTMCoreImpl.cpp: texts, settings, device types ---------------------------------------------------
    void Callback_SetLanguage(const _bstr_t& languageId) override;
    bool Callback_IsDeviceTypeSupported(CDeviceType& deviceType) override;
    void Callback_FillInformationDocument(CDTMInformationDocumentImpl& document) override;
    CLSID Callback_GetClassId() override { return CLSID_DTMCore; }
    void Callback_GetLoggingConfiguration() override { m_settings.ConfigureLogger(m_moduleFolder); }
    _bstr_t Callback_GetTag() override { return m_tag.WriteToXML(); }
    void Callback_StateChanged(LibraryNotification notification) override;
    _bstr_t Callback_GetDeviceIdentificationInformation(CDeviceType& deviceType,
                                                        const _bstr_t& protocolId) override;

    // ---- DTMCoreImplStart.cpp -----------------------------------------------------------------------------
    void Callback_Initialize(CDeviceType& deviceType) override;

    // ---- DTMCoreImplItems.cpp: items of user controls, and the parameter document -------------------------
    void Callback_GetItem(const _bstr_t& name, _variant_t& value) override;
    bool Callback_SetItem(const _bstr_t& name, const _variant_t& value) override;
    void Callback_GetParameterDocument(CDTMParameterDocumentImpl& document) override;
    std::function<void()> Callback_SetParameterDocument(CDTMParameterDocumentImpl& document) override;

    // ---- DTMCoreImplConnection.cpp ------------------------------------------------------------------------
    bool Callback_SetCommunication() override;
    bool Callback_PrepareToReleaseCommunication(bool& signalsLater) override;
    bool Callback_ReleaseCommunication() override;
    bool Callback_PrepareToRelease() override;
    void OnStateChanged(DTMState previous, DTMState current, const _bstr_t& reason) override;

    // ---- DTMCoreImplTransfers.cpp -------------------------------------------------------------------------
    IDtmOnlineParameter_METHODS(DTM_ENTRY_POINT);
    IDtmDocumentation_METHODS(DTM_ENTRY_POINT);
    IObserveUIAccess_METHODS(DTM_ENTRY_POINT);
    void Synchronize(std::int32_t direction) override;

    // ---- DTMCoreImplParameterAccess.cpp, with ManageEditSession in DTMCoreImplEditSessions.cpp ------------
    IParameterAccess_METHODS(DTM_ENTRY_POINT);
    IMethodInteraction_METHODS(DTM_ENTRY_POINT);
    IUserInteraction_METHODS(DTM_ENTRY_POINT);

private:
    // DTMCoreImplStart.cpp
    void RegisterUserInterfaces();
    // Other threads see the device only once it is complete; until then whoever needs it is refused.
    class CStartedActuator {
    public:
        CStartedActuator() = default;
        ~CStartedActuator();
        CStartedActuator(const CStartedActuator&) = delete;
        CStartedActuator& operator=(const CStartedActuator&) = delete;

        void Set(std::unique_ptr<CActuator> actuator);
        CActuator* operator->() const { return Require(); }
        CActuator* Require() const;

    private:
        std::atomic<CActuator*> m_actuator = nullptr;
    };
    void ReadCapabilitiesFile(CActuator& actuator);
    void InitializeDeviceModel(CActuator& actuator);
    void RegisterForStateChanges();

    // DTMCoreImplItems.cpp
    struct ReadableItem;
    struct WritableItem;
    bool ShowHelp(const _variant_t& contextId);
    void UpdateBusInformation();
    // True when the device itself has answered. Only while nobody else works with the device, as on the
    // worker.
    bool BuildBusInformation(bool readFromDevice);

    // DTMCoreImplConnection.cpp
    struct Release;
    class CReleaseThread;
    void RequireWait(const CLocation& here);
    [[noreturn]] void RefuseAsBusy(const CLocation& here);
    void SetDeviceAddress();
    bool IsReleasing() const;
    void ReleaseCommunication(Release& release);
    void CloseWorker();
    void CloseDevice();
    void StopDeviceWork();

    // DTMCoreImplTransfers.cpp
    _bstr_t DocumentWithoutDevice(const _bstr_t& functionCall);
    bool RequestPrinting(const CommandRequest& request);
    void RequestPrinting(const _bstr_t& functionId);
    bool RequestTransfer(TransferDirection direction, const std::optional<_bstr_t>& invokeId);

    // DTMCoreImplParameterAccess.cpp
    enum class ReadAnswer { Queued, Waiting, Refused };  // waiting: for an earlier request
    template <class Describe>
    HRESULT AnswerDescription(const CLocation& here, BSTR* description, Describe describe);
    void SendNavigationLayout(std::int32_t dataSource);
    bool CanReachDevice(std::int32_t dataSource);
    ReadAnswer RequestRead(std::uint32_t id, std::int32_t dataSource, const _bstr_t& requestKey,
                           QueuePlace place);
    bool IsReadWaiting(std::uint32_t id);
    bool RequestWrite(std::uint32_t id, std::int32_t dataSource, const _bstr_t& requestKey, QueuePlace place);
    void CancelParameterRequests(EditSessionKind kind, const _bstr_t& requestKey, bool all);

    // DTMCoreImplEditSessions.cpp
    enum class DeviceNeed { Nothing, Connection, ExpectedDevice };  // the last with known online values
    // What a page can ask for.
    struct PageRequest {
        std::int32_t kind;  // one of EditSessionKind
        DeviceNeed needs;
        std::optional<QueuePlace> place;  // none: it is done at once
        // On the caller's thread. User controls know what is answered for each kind; a failure throws.
        bool (CDTMCoreImpl::*accept)(const CommandRequest& request);
        void (CDTMCoreImpl::*perform)(const CommandRequest& request) = nullptr;  // on the worker
        std::int32_t refusal = 0;  // the event that ends the page's wait when that fails
    };
    static const PageRequest& FindPageRequest(std::int32_t kind);
    bool ManageEditSession(CommandRequest request);
    bool Queue(const CommandRequest& request);
    bool ApplyEdits(const CommandRequest& request);
    bool DiscardEdits(const CommandRequest& request);
    bool RegisterUserDocumentation(const CommandRequest& request);
    bool AskAboutOpenEdits(const CommandRequest& request);
    bool ApplyOfflineValue(const CommandRequest& request);
    bool ShowNavigationLayout(const CommandRequest& request);
    bool AnnouncePreparation(const CommandRequest& request);
    bool CancelPreparation(const CommandRequest& request);
    bool QueueRead(const CommandRequest& request);
    bool QueueWrite(const CommandRequest& request);
    template <EditSessionKind kind>
    bool CancelRequests(const CommandRequest& request);
    bool StartPreEditAction(const CommandRequest& request);
    bool StartPostEditAction(const CommandRequest& request);
    bool StartEditAction(const CommandRequest& request);
    void ApplyOnlineEdits();
    void ApplyOfflineValue(const _bstr_t& text);
    void ReportNotApplied(const std::function<void()>& body);

    // DTMCoreImplWork.cpp: on the worker
    struct Command;
    void ExecuteCommand(CommandRequest& request);
    void ExecuteTransfer(CommandRequest& request);
    void ExecuteEditSession(CommandRequest& request);
    void ExecutePrint(CommandRequest& request);
    void ExecuteMethod(CommandRequest& request);
    void ExecuteApplyOnlineEdits(CommandRequest& request);
    bool HasWhatItNeeds(const PageRequest& page);
    bool PrepareDevice();
    bool IsForFormerDevice(const CommandRequest& request);
    void TellOfDiscardedEdits();
    void PrepareDevice(const CommandRequest& request);
    void ReadParameter(const CommandRequest& request);
    void WriteParameter(const CommandRequest& request);
    void WriteArrayElement(const CommandRequest& request);
    void ReadBusInformation(const CommandRequest& request);
    template <void (COnlineView::*handle)(const _bstr_t& text)>
    void AskDevice(const CommandRequest& request);
    void RunPreEditAction(const CommandRequest& request);
    void RunPostEditAction(const CommandRequest& request);
    template <class Action>
    void RunEditAction(const OLECHAR* refusal, Action action);
    // On every thread. The frame hears of the end when the caller destroys it.
    std::list<CDeviceWorker::Queue::Request> DropWorkForFormerDevice();

    CStringObject m_tag;
    _bstr_t m_moduleFolder;
    CDTMSettings m_settings;
    CBrandingManager m_brandingManager;
    _bstr_t m_deviceTypeName;
    std::uint32_t m_maxWaitingRequests = 100;
    bool m_isBusInformationBuilt = false;  // with what the device itself says
    std::shared_ptr<Release> m_release;    // the latest of the channel; for the frame's thread

    CStartedActuator m_actuator;
    CDeviceWorker m_worker{GetAwaitedThreads(), [this](CommandRequest& request) { ExecuteCommand(request); }};
    // From the moment when the channel or the whole DTM is to be released; until there is another channel.
    std::optional<CDeviceWorker::CClosure> m_closure;
};

#undef DTM_ENTRY_POINT
