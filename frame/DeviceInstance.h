// One device of a project, with the DTM that serves it.
#pragma once

#include <iosfwd>

#include "frame/FrameContainer.h"
#include "frame/Project.h"
#include "platform/Stream.h"

// What the DTM refuses or fails at is raised as a COM error.
class CDeviceInstance {
public:
    // The DTM's messages to the user go to the output.
    CDeviceInstance(CProject& project, const _bstr_t& systemTag, const _bstr_t& schemaFolder,
                    std::ostream& output);
    ~CDeviceInstance();
    CDeviceInstance(const CDeviceInstance&) = delete;
    CDeviceInstance& operator=(const CDeviceInstance&) = delete;

    // A new device of the first type that the DTM serves.
    void Create(const CLSID& dtmClass);
    // The device as the project holds it.
    void Open(const CLSID& dtmClass);
    void SetTagAndAddress(const _bstr_t& tag, std::uint8_t address);
    // False when the data set did not reach the project.
    bool Save();
    // Returns when the DTM has said that it is prepared to go.
    void Close();

    // The way to the device. Disconnect returns when the DTM no longer needs it.
    void Connect(const ComPtr<IFdtCommunication>& communication);
    void Disconnect();
    // Both return when the DTM has ended the transfer, and answer whether it succeeded.
    bool Upload() { return Transfer(&IDtmOnlineParameter::UploadRequest, u"Upload"); }
    bool Download() { return Transfer(&IDtmOnlineParameter::DownloadRequest, u"Download"); }

    _bstr_t GetInformation() const;
    _bstr_t GetParameters() const;
    _bstr_t GetFunctions() const;
    _bstr_t GetDocumentation(const _bstr_t& functionId) const;

    // For the pages, which talk to the DTM themselves.
    const ComPtr<IDtm>& GetDtm() const { return m_dtm; }

private:
    using TransferRequest = HRESULT (IDtmOnlineParameter::*)(BSTR invokeId, BSTR parameterPath,
                                                             VARIANT_BOOL* result);

    template <class I>
    ComPtr<I> Get() const;
    bool Transfer(TransferRequest request, const _bstr_t& name);
    void ShowProgress(const std::vector<_bstr_t>& progress);
    void Start(const CLSID& dtmClass);
    void Configure();
    void OnCall(FrameCall& call);

    CProject& m_project;
    _bstr_t m_systemTag;
    _bstr_t m_schemaFolder;
    std::ostream& m_output;
    ComPtr<ComObject<CFrameContainer>> m_container;
    ComPtr<IDtm> m_dtm;
    bool m_isPreparedToRelease = false;
    bool m_isPreparedToDisconnect = false;
    bool m_isTransferring = false;
    bool m_isTransferred = false;
    std::int32_t m_shownQuarter = 0;  // of the transfer's progress
};
