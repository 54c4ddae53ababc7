/*
 * Drives a DTM through its life for one device, from start and environment to parameters,
 * transfers and release. Requests that the DTM may refuse go out through Ask, and Require turns a
 * failed or refusing answer into a COM error. What the DTM says back arrives at the container,
 * whose handler leads to OnCall; there it sets the flags for which Close, Disconnect and Transfer
 * wait. Create or Open has to come first, because the other requests use the pointer that Start
 * fills and Close empties.
 */
#include "frame/DeviceInstance.h"

#include <ostream>

#include "frame/Waiting.h"
#include "platform/ComCall.h"
#include "platform/Numbers.h"
#include "platform/XmlDom.h"

namespace {

constexpr const OLECHAR* user =
    u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'>"
    u"<FDTUserInformation userLevel='planningEngineer'/></FDT>";
constexpr const OLECHAR* operationPhase =
    u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml'><FDTOperationPhase "
    u"operationPhase='engineering'/></FDT>";

// A call can succeed and still answer false, so both the result and the value are checked. The
// work ends the sentence "The DTM refused ...".
void Require(const ComAnswer<bool>& answer, const OLECHAR* work) {
    ThrowIfFailed(answer.result);
    if (!answer.value)
        throw _com_error(E_FAIL, _bstr_t(u"The DTM refused ") + work);
}

_bstr_t Require(const ComAnswer<_bstr_t>& answer, const OLECHAR* document) {
    ThrowIfFailed(answer.result);
    if (answer.value.empty())
        throw _com_error(E_FAIL, _bstr_t(u"The DTM gave no ") + document);
    return answer.value;
}

XMLDocumentPtr Parse(const _bstr_t& text) {
    XMLDocumentPtr document = CreateDOMDocument();
    if (!document->loadXML(text))
        throw _com_error(E_FAIL, u"The DTM gave a document that cannot be read");
    return document;
}

_bstr_t GetFunctionCall(const _bstr_t& functionId) {
    const XMLDocumentPtr call = Parse(
        u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' xmlns:func='x-schema:DTMFunctionsSchema.xml'>"
        u"<FDTFunctionCall func:functionId=''/></FDT>");
    // Setting the id through the DOM escapes characters such as & and <, which would break the
    // document if the id were pasted into the text.
    call->selectSingleNode(u"//@func:functionId")->setNodeValue(functionId);
    return call->xml();
}

ComPtr<IStream> ToStream(const std::string& bytes) {
    ComPtr<IStream> stream;
    ThrowIfFailed(CreateStreamOnHGlobal(stream.Out()));
    WriteExactly(*stream, bytes.data(), static_cast<ULONG>(bytes.size()));
    // Writing leaves the position at the end, where a reader would find nothing.
    ThrowIfFailed(stream->Seek(0, STREAM_SEEK_SET, nullptr));
    return stream;
}

bool ReadAll(IStream& stream, std::string& bytes) {
    std::uint64_t size = 0;
    // The end position gives the size, and the second seek goes back so that reading starts at the
    // first byte.
    if (FAILED(stream.Seek(0, STREAM_SEEK_END, &size)) || FAILED(stream.Seek(0, STREAM_SEEK_SET, nullptr)))
        return false;
    bytes.resize(size);
    return ReadExactly(stream, bytes.data(), static_cast<ULONG>(size)) == S_OK;
}

}  // namespace

CDeviceInstance::CDeviceInstance(CProject& project, const _bstr_t& systemTag, const _bstr_t& schemaFolder,
                                 std::ostream& output)
    : m_project(project),
      m_systemTag(systemTag),
      m_schemaFolder(schemaFolder),
      m_output(output),
      m_container(MakeComObject<CFrameContainer>()) {
    m_container->SetHandler([this](FrameCall& call) { OnCall(call); });
}

CDeviceInstance::~CDeviceInstance() {
    // The handler holds a bare pointer to this object, so it must be gone before the object is.
    m_container->SetHandler({});
}

template <class I>
ComPtr<I> CDeviceInstance::Get() const {
    ComPtr<I> found;
    ThrowIfFailed(m_dtm->QueryInterface(I::iid, found.OutVoid()));
    return found;
}

void CDeviceInstance::Start(const CLSID& dtmClass) {
    // Still true from an earlier Close, it would let the next one return without waiting.
    m_isPreparedToRelease = false;
    ThrowIfFailed(CoCreateInstance(dtmClass, m_dtm));
}

void CDeviceInstance::Create(const CLSID& dtmClass) {
    Start(dtmClass);
    ThrowIfFailed(Get<IPersistStreamInit>()->InitNew());
    Require(Ask(*m_dtm, &IDtm::Environment, m_systemTag, ComPtr<IFdtContainer>(m_container)),
            u"its environment");
    const XMLNodePtr deviceType = Parse(GetInformation())->selectSingleNode(u"//fdt:DtmDeviceType");
    Require(Ask(*m_dtm, &IDtm::InitNew, deviceType->xml()), u"its own device type");
    Configure();
}

void CDeviceInstance::Open(const CLSID& dtmClass) {
    // Looked up before Start, so an unknown tag raises an error without a DTM being created.
    const std::optional<std::string> dataSet = m_project.GetDataSet(m_systemTag);
    if (!dataSet)
        throw _com_error(E_FAIL, u"The project has no device " + m_systemTag);
    Start(dtmClass);
    // Loading takes the place of both InitNew calls in Create: the device type comes with the
    // stored data. As there, it precedes the environment and the user.
    ThrowIfFailed(Get<IPersistStreamInit>()->Load(ToStream(*dataSet).Get()));
    Require(Ask(*m_dtm, &IDtm::Environment, m_systemTag, ComPtr<IFdtContainer>(m_container)),
            u"its environment");
    Configure();
}

void CDeviceInstance::Configure() {
    Require(Ask(*m_dtm, &IDtm::Config, _bstr_t(user)), u"its user");
}

void CDeviceInstance::SetTagAndAddress(const _bstr_t& tag, std::uint8_t address) {
    // The whole document is read, changed in two places and handed back, so all other parameters
    // return as the DTM gave them.
    const XMLDocumentPtr parameters = Parse(GetParameters());
    parameters->selectSingleNode(u"/FDT/DtmDevice/@fdt:tag")->setNodeValue(tag);
    const XMLNodePtr variable = parameters->selectSingleNode(u"//fdt:DtmVariable[@name='Vfd.0.Address']");
    if (!variable)
        throw _com_error(E_FAIL, u"The DTM does not name the address of its device");
    variable->selectSingleNode(u".//fdt:NumberData/@number")->setNodeValue(NumberText(address));
    Require(Ask(*Get<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"), parameters->xml()),
            u"its parameters");
}

bool CDeviceInstance::Save() {
    ComPtr<IStream> stream;
    const auto persistence = m_dtm.Query<IPersistStreamInit>();
    std::string bytes;
    // The chain stops at the first failure, and the project's data set is replaced only after
    // every byte has been read back. OnCall passes the outcome on as the answer to the DTM's own
    // SaveRequest.
    const bool isSaved = SUCCEEDED(CreateStreamOnHGlobal(stream.Out())) && persistence &&
                         SUCCEEDED(persistence->Save(stream.Get(), true)) && ReadAll(*stream, bytes);
    return isSaved && m_project.StoreDataSet(m_systemTag, bytes);
}

void CDeviceInstance::Close() {
    // The answer only accepts the request. The DTM is let go after its OnPreparedToRelease event
    // has set the flag.
    Require(Ask(*m_dtm, &IDtm::PrepareToRelease), u"to be released");
    Await([this] { return m_isPreparedToRelease; }, u"its work");
    m_dtm.Reset();
}

void CDeviceInstance::Connect(const ComPtr<IFdtCommunication>& communication) {
    Require(Ask(*m_dtm, &IDtm::SetCommunication, communication), u"the way to its device");
}

void CDeviceInstance::Disconnect() {
    // Cleared before the request, because the event may arrive while the call is still running;
    // clearing it afterwards could lose the event and leave the wait without an end.
    m_isPreparedToDisconnect = false;
    Require(Ask(*m_dtm, &IDtm::PrepareToReleaseCommunication), u"to leave its device");
    Await([this] { return m_isPreparedToDisconnect; }, u"its work with the device");
    Require(Ask(*m_dtm, &IDtm::ReleaseCommunication), u"to give back the way to its device");
}

bool CDeviceInstance::Transfer(TransferRequest request, const _bstr_t& name) {
    // Set before the request for the same reason: a finish reported during the call must not be
    // overwritten. It also lets OnCall show progress.
    m_isTransferring = true;
    m_shownQuarter = 0;
    Require(Ask(*Get<IDtmOnlineParameter>(), request, name, _bstr_t()), u"the transfer");
    Await([this] { return !m_isTransferring; }, u"the transfer");
    m_output << name << (m_isTransferred ? " finished" : " failed") << "\n";
    return m_isTransferred;
}

_bstr_t CDeviceInstance::GetInformation() const {
    return Require(Ask(*Get<IDtmInformation>(), &IDtmInformation::GetInformation), u"information");
}

_bstr_t CDeviceInstance::GetParameters() const {
    return Require(Ask(*Get<IDtmParameter>(), &IDtmParameter::GetParameters, _bstr_t(u"FDT")), u"parameters");
}

_bstr_t CDeviceInstance::GetFunctions() const {
    return Require(Ask(*m_dtm, &IDtm::GetFunctions, _bstr_t(operationPhase)), u"functions");
}

_bstr_t CDeviceInstance::GetDocumentation(const _bstr_t& functionId) const {
    return Require(
        Ask(*Get<IDtmDocumentation>(), &IDtmDocumentation::GetDocumentation, GetFunctionCall(functionId)),
        u"documentation");
}

// Everything that is not named here is simply agreed to.
void CDeviceInstance::OnCall(FrameCall& call) {
    // Accepted starts out true, so only the branches that call this can turn a request down.
    const auto agree = [&](bool isAgreed) { call.accepted = isAgreed ? VARIANT_TRUE : VARIANT_FALSE; };
    if (call.method == u"IFdtContainer::GetXMLSchemaPath")
        call.text = m_schemaFolder;
    else if (call.method == u"IFdtContainer::LockDataSet")
        agree(m_project.Lock(m_systemTag));
    else if (call.method == u"IFdtContainer::UnlockDataSet")
        agree(m_project.Unlock(m_systemTag));
    else if (call.method == u"IFdtContainer::SaveRequest")
        agree(Save());
    else if (call.method == u"IDtmEvents::OnErrorMessage")
        m_output << "The DTM of " << m_systemTag << " says: " << call.arguments[1] << "\n";
    else if (call.method == u"IDtmEvents::OnProgress" && m_isTransferring)
        ShowProgress(call.arguments);
    else if (call.method == u"IDtmEvents::OnUploadFinished" ||
             call.method == u"IDtmEvents::OnDownloadFinished") {
        m_isTransferring = false;
        // The container turns flags into "yes" or "no" before they get here, so success is
        // compared as text.
        m_isTransferred = call.arguments[1] == u"yes";
    } else if (call.method == u"IDtmEvents::OnPreparedToReleaseCommunication")
        m_isPreparedToDisconnect = true;
    else if (call.method == u"IDtmEvents::OnPreparedToRelease")
        m_isPreparedToRelease = true;
}

void CDeviceInstance::ShowProgress(const std::vector<_bstr_t>& progress) {
    std::int32_t percentage = 0;
    ReadNumber(progress[2], percentage);
    // Whole division gives 0 below 25, 1 from 25 and 2 from 50. Reports of 10, 30, 40 and 80 thus
    // print only 30 and 80.
    const std::int32_t quarter = percentage / 25;
    if (quarter > m_shownQuarter)
        m_output << "  " << progress[1] << " " << percentage << " %\n";
    // Stored even when it falls, so progress that starts again from a low value is shown anew.
    m_shownQuarter = quarter;
}
