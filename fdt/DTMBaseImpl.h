// What a DTM object is built from, whatever its device: the frame's interfaces, the DTM's status, its data
// set, functions, user controls, channels and children. Its bodies stand in several files, one for each
// interface.
#pragma once

#include <array>
#include <deque>
#include <optional>

#include "fdt/DTMParameterDocumentImpl.h"
#include "fdt/DTMStateMachine.h"
#include "fdt/DeviceType.h"
#include "fdt/FdtVersionExtender.h"
#include "fdt/FunctionManagerImpl.h"
#include "fdt/IChannelAdministration.h"
#include "fdt/IDTMBaseCustomization.h"
#include "fdt/IFdtInterfaceAccess.h"
#include "fdt/LinkedDTMListImpl.h"
#include "fdt/OnlineStateObserver.h"
#include "fdt/PersistenceManager.h"
#include "fdt/UIManager.h"
#include "fdt/UserInfo.h"
#include "foundation/AwaitedThreads.h"
#include "foundation/Logger.h"
#include "platform/Messages.h"
#include "platform/Modules.h"

class CChannel;
template <class C>
class ComObject;

class CDTMBaseImpl : public IDTMNotification,
                     public IContainerServices,
                     public IFdtInterfaceAccess,
                     public IDTMStatus,
                     public IChannelAdministration {
public:
    // The callback is only kept. It must live until Terminate has returned.
    explicit CDTMBaseImpl(IDTMBaseCallback& callback);
    ~CDTMBaseImpl() override;
    CDTMBaseImpl(const CDTMBaseImpl&) = delete;
    CDTMBaseImpl& operator=(const CDTMBaseImpl&) = delete;

    void Initialize(IDTMBaseCustomization& customization, HMODULE module);
    // Accepts an object whose Initialize failed. Afterwards every call of the DTM is refused.
    void Terminate();
    bool IsTerminated() const { return m_isTerminated; }
    bool IsInitialized() const { return m_isCounted; }

    CPersistenceManager& GetPersistenceManager() { return m_persistenceManager; }
    CDeviceType& GetDeviceType() { return m_deviceType; }
    CDTMParameterDocumentImpl& GetParameterDocument() { return m_parameterDocument; }
    CFunctionManagerImpl& GetFunctionManager() { return m_functionManager; }
    CDTMStateMachine& GetStateMachine() { return m_stateMachine; }
    CUIManager& GetUIManager() { return m_uiManager; }
    CUserInfo& GetUserInfo() { return m_userInfo; }
    CFdtVersionExtenderBase& GetFdtVersionExtender() { return *m_versionExtender; }
    IDTMBaseCallback& GetCallback() { return m_callback; }
    // Every thread that works for this DTM and is not waited for holds one of these.
    CActivities& GetActivities() { return m_activities; }
    // Ask before waiting for any of the DTM's threads.
    CAwaitedThreads& GetAwaitedThreads() { return m_awaitedThreads; }
    // Runs decoupled requests on the frame's thread; null when there is none.
    void SetWindow(HWND window) { m_window = window; }

    // What the frame hands over.
    void SetSystemTag(const _bstr_t& systemTag);
    void SetContainer(const ComPtr<IFdtContainer>& container);
    void SetCommunication(const ComPtr<IFdtCommunication>& communication);
    _bstr_t GetXmlSchemaPath();
    void SetUserInfo(const _bstr_t& userInformation);
    void SetDeviceType(const CDeviceType& deviceType);

    // Only while no other thread uses the DTM.
    void SetFdtVersion(FdtVersion version);

    void RegisterLibraryNotification(LibraryNotification notification, bool wanted);
    bool IsLibraryNotificationRegistered(LibraryNotification notification) const;
    // Tells the device-specific DTM, if it wants to know. Answers whether it does.
    bool NotifyLibrary(LibraryNotification notification);
    // Carries out what CloseActiveXRequest has decoupled; on the frame's thread.
    void RunDecoupledCloseRequests();

    // IFdtInterfaceAccess; GetContainer also belongs to IContainerServices.
    ComPtr<IFdtCommunication> GetFdtCommunication() override;
    ComPtr<IFdtContainer> GetContainer() override;

    // IChannelAdministration
    void AddChannel(const _bstr_t& channelId, const ComPtr<IFdtChannel>& channel) override;
    ComPtr<IFdtChannel> CreateChannel(const ChannelProperties& properties) override;
    ComPtr<IChannelCollection> GetChannelCollection() override { return m_channels; }
    void ClearChannelCollection() override;
    ComPtr<IFdtChannel> FindChannelByName(const _bstr_t& name);
    // Empty when the companion library does not serve the class.
    static ComPtr<IChannelCollection> CreateChannelDictionary();

    // IDTMStatus
    void SetState(DTMState state, bool force = false, const _bstr_t& reason = {}) override;
    void RecordState(DTMState state, const _bstr_t& reason = {}) override;
    void TellStates() override;
    void SetDataSetState(DataSetState state) override;
    void SetIsCommunicating(bool communicating) override;
    DTMState GetState() override { return m_stateMachine.GetState(); }
    DataSetState GetDataSetState() override { return m_dataSetState; }
    void VerifyCondition(DTMCondition condition) override;
    void VerifyCondition(FdtFrameMethod method) override;
    bool IsBusy() override { return m_isBusy; }
    void SetBusy(bool busy) override { m_isBusy = busy; }
    _bstr_t GetTag() override;
    _bstr_t GetSystemTag() override;
    _bstr_t GetVersionInfo() override { return m_callback.Callback_GetVersionInfo(); }
    bool IsPrivateDialogEnabled() override { return m_isPrivateDialogEnabled; }
    void CanOpenPrivateDialog(bool enabled) override;
    FdtVersion GetFdtVersion() override { return m_versionExtender->GetVersion(); }
    _bstr_t GetAuxiliaryText() override;
    void SetAuxiliaryText(const _bstr_t& text) override;
    void SetIsModifiedInDevice(bool modified) override;
    bool IsModifiedInDevice() override { return m_isModifiedInDevice; }
    _bstr_t GetLanguage() override { return {}; }

    // IContainerServices
    bool OpenActiveXRequest(const _bstr_t& functionCall) override;
    bool CloseActiveXRequest(const _bstr_t& invokeId, bool decoupled) override;
    bool LockDataSet() override;
    bool UnlockDataSet() override;
    ComPtr<IUnknown> GetDTMForSystemTag(const _bstr_t& systemTag) override;
    bool ReleaseDTMForSystemTag(const _bstr_t& systemTag) override;
    _bstr_t UserDialog(const _bstr_t& message) override;
    bool IsProtocolRequired(const _bstr_t& childSystemTag, const _bstr_t& protocolId) override;
    std::vector<_bstr_t> GetLinkedDTMs(const _bstr_t& systemTag, const _bstr_t& channelPath) override;
    std::vector<_bstr_t> GetChildren(const _bstr_t& channelName) override;
    void DeleteChild(const _bstr_t& channelName, const _bstr_t& child) override;
    _bstr_t CreateChild(const _bstr_t& channelName, const _bstr_t& child) override;

    // IDTMNotification
    void SignalParameterChanged() override;
    bool SignalSaveRequest() override;
    void SignalFunctionChanged() override;
    void SignalFunctionFinished(const _bstr_t& invokeId, bool success) override;
    void SignalApplicationClosed(const _bstr_t& invokeId) override;
    void SignalPreparedToRelease() override;
    void SignalScanResponse(const _bstr_t& invokeId, const _bstr_t& response) override;
    void SignalError(const _bstr_t& text) override;
    void SignalOnlineStateChanged(bool online) override;
    void SignalPreparedToReleaseCommunication() override;
    void SignalProgress(const _bstr_t& title, std::int32_t percentage, bool show) override;
    void SignalUploadFinished(const _bstr_t& invokeId, bool success) override;
    void SignalDownloadFinished(const _bstr_t& invokeId, bool success) override;
    void SignalPrint(std::int32_t functionId, bool checkPrintable) override;
    bool SignalAuditTrailTransaction(bool start) override;
    void SignalAuditTrailEvent(const _bstr_t& document) override;
    void SignalExplorerNotice1(const _bstr_t& first, const _bstr_t& second) override;
    void SignalExplorerNotice4(const _bstr_t& first, const _bstr_t& second) override;
    void SignalExplorerNotice3(const _bstr_t& first, const _bstr_t& second) override;

private:
    // Tells the frame something. A frame that lacks the interface is not told; a failure is only logged.
    //
    //     NotifyFrame("CDTMBaseImpl::SignalFunctionChanged", u"OnFunctionChanged failed!",
    //                 &IDtmEvents::OnFunctionChanged, GetSystemTag());
    template <class I, class... Parameters, class... Arguments>
    void NotifyFrame(const CLocation& here, const OLECHAR* failure, HRESULT (I::*method)(Parameters...),
                     const Arguments&... arguments) {
        const auto tell = [&]() -> std::optional<HRESULT> {
            const ComPtr<I> frame = GetFrameInterface<I>();
            return frame ? Tell(*frame, method, arguments...) : S_OK;
        };
        std::optional<HRESULT> result = LogFailure(here, GetTag(), std::optional<HRESULT>(), tell);
        // There was no memory for the call. The frame may wait for it.
        if (!result)
            result = LogFailure(here, GetTag(), std::optional<HRESULT>(), tell);
        if (result && FAILED(*result))
            LogFailure(here, GetTag(), [&] { LogFrameFailure(LOG_LEVEL_ERROR, here, failure, *result); });
    }

    // Asks the frame for something that its FDT version and the DTM's state must allow; throws when they do
    // not. A frame that lacks the interface answers E_NOINTERFACE.
    //
    //     AskFrame(FdtFrameMethod::IFdtDialog, &IFdtDialog::UserDialog, GetSystemTag(), message).value
    template <class I, class... Parameters, class... Arguments>
    auto AskFrame(FdtFrameMethod permission, HRESULT (I::*method)(Parameters...),
                  const Arguments&... arguments) {
        VerifyCondition(permission);
        const ComPtr<I> frame = GetFrameInterface<I>();
        return frame ? Ask(*frame, method, arguments...) : decltype(Ask(*frame, method, arguments...)){};
    }

    // The result becomes the record's details.
    void LogFrameFailure(std::int32_t level, const CLocation& here, const OLECHAR* message, HRESULT result);
    bool PostCloseRequest(const _bstr_t& invokeId);
    bool ChangeDataSetLock(const CLocation& here, FdtFrameMethod permission,
                           HRESULT (IFdtContainer::*method)(BSTR, VARIANT_BOOL*), const OLECHAR* success,
                           const OLECHAR* failure);
    bool RequiresProtocol(const CLocation& here, const ComPtr<IUnknown>& child, const _bstr_t& protocolId);
    template <class Out>
    auto AskTopology(const CLocation& here, HRESULT (IFdtTopology::*method)(BSTR, BSTR, Out*),
                     const _bstr_t& subject, const _bstr_t& channelName);
    void NotifyExplorer(const CLocation& here, HRESULT (IExplorerViewEvents::*method)(BSTR, BSTR),
                        const _bstr_t& first, const _bstr_t& second);
    // Tells the open user controls one thing about the DTM.
    void AnnounceStatus(const _bstr_t& attribute, const _bstr_t& value);
    void SelfRegistration(HMODULE module);
    void LeaveProcess();

    // DTMs got by system tag and not given back yet, of all DTMs in the process.
    static inline std::atomic<int> s_systemTagDTMs = 0;

    CActivities m_activities;
    CAwaitedThreads m_awaitedThreads;
    IDTMBaseCallback& m_callback;
    std::atomic<bool> m_isTerminated = false;
    bool m_isCounted = false;  // among the DTMs of the process

    std::atomic<DWORD> m_containerCookie = 0;
    std::atomic<DWORD> m_communicationCookie = 0;
    std::atomic<HWND> m_window = nullptr;

    std::mutex m_textLock;
    _bstr_t m_systemTag;
    _bstr_t m_xmlSchemaPath;
    _bstr_t m_auxiliaryText;
    std::deque<_bstr_t> m_closeRequests;  // decoupled, with a message on its way to the window

    std::atomic<DataSetState> m_dataSetState = DataSetState::Default;
    std::atomic<bool> m_isModifiedInDevice = false;
    std::atomic<bool> m_isCommunicating = false;
    std::atomic<bool> m_isPrivateDialogEnabled = false;
    std::atomic<bool> m_isBusy = false;
    std::array<std::atomic<bool>, 7> m_libraryNotifications{};  // by LibraryNotification

    CDTMStateMachine m_stateMachine;
    std::unique_ptr<CFdtVersionExtenderBase> m_versionExtender;
    CDeviceType m_deviceType;
    CInternalPersistenceAdapter m_persistenceAdapter;
    CPersistenceManager m_persistenceManager;
    CDTMParameterDocumentImpl m_parameterDocument;
    CUIManager m_uiManager;
    CFunctionManagerImpl m_functionManager;
    CUserInfo m_userInfo;
    CLinkedDTMListImpl m_linkedDTMs;
    COnlineStateObserver m_onlineStateObserver;
    ComPtr<IChannelCollection> m_channels;
    std::vector<ComPtr<ComObject<CChannel>>> m_ownChannels;  // the frame may hold them longer than the DTM
};
