/*
 * Decides which calls to the frame are allowed in the DTM's present state, by means of a table
 * with one row per method or whole interface. Both lookups take an FdtFrameMethod to its row: one
 * gives the name as text, the other compares the row's states with the state that the status
 * object reports at that moment. A value without a row gets a placeholder name and counts as not
 * supported.
 */
#include "fdt/FdtVersionExtender.h"

#include <iterator>

#include "fdt/StateSet.h"

namespace {

using namespace StateSets;

// A row does not hold its FdtFrameMethod, so only its position ties it to the enumeration.
struct FrameMethod {
    const OLECHAR* name;
    StateSet states;  // in which a frame of FDT 1.2.1 may be called
};

// The rows have to follow the order of FdtFrameMethod. A row without a method name, such as
// IFdtDialog, stands for the whole interface. Sets are joined with |, so OnErrorMessage is allowed
// in ExistingCreated besides the states of sinceEnabled, while OnDownloadFinished is allowed in
// Online alone.
constexpr FrameMethod frameMethods[] = {
    {u"IFdtContainer::GetXMLSchemaPath", sinceEnabled | Set(ExistingCreated)},
    {u"IFdtContainer::LockDataSet", sinceRunning},
    {u"IFdtContainer::SaveRequest", sinceRunning},
    {u"IFdtContainer::UnlockDataSet", sinceRunning},
    {u"IDtmEvents::OnApplicationClosed", sinceRunning},
    {u"IDtmEvents::OnDownloadFinished", Set(Online)},
    {u"IDtmEvents::OnErrorMessage", sinceEnabled | Set(ExistingCreated)},
    {u"IDtmEvents::OnFunctionChanged", sinceRunning},
    {u"IDtmEvents::OnChannelFunctionChanged", sinceRunning},
    {u"IDtmEvents::OnInvokedFunctionFinished", sinceRunning},
    {u"IDtmEvents::OnNavigation", sinceConfigured},
    {u"IDtmEvents::OnOnlineStateChanged", withCommunication},
    {u"IDtmEvents::OnParameterChanged", sinceRunning},
    {u"IDtmEvents::OnPreparedToRelease", Set(Zombie)},
    {u"IDtmEvents::OnPreparedToReleaseCommunication", withCommunication},
    {u"IDtmEvents::OnPrint", sinceRunning},
    {u"IDtmEvents::OnProgress", sinceConfigured},
    {u"IDtmEvents::OnScanResponse", Set(Online)},
    {u"IDtmEvents::OnUploadFinished", Set(Online)},
    {u"IDtmAuditTrailEvents", sinceConfigured},
    {u"IFdtActiveX", sinceRunning},
    {u"IFdtActiveX2", sinceRunning},
    {u"IFdtBulkData", sinceEnabled},
    {u"IFdtDialog", sinceRunning},
    {u"IFdtTopology", sinceConfigured},
    {u"IDtmSingleDeviceDataAccessEvents::OnItemListResponse", sinceConfigured},
    {u"IDtmSingleDeviceDataAccessEvents::OnDeviceItemListChanged", sinceConfigured},
    {u"IDtmSingleDeviceDataAccessEvents::OnReadResponse", notGoingOffline},
    {u"IDtmSingleDeviceDataAccessEvents::OnWriteResponse", notGoingOffline},
    {u"IDtmSingleInstanceDataAccessEvents", sinceConfigured},
};
// Catches a row that is missing or too many, as the last enumerator plus one has to equal the
// number of rows. Two rows in the wrong order still compile and would exchange their names and
// states.
static_assert(std::size(frameMethods) ==
              static_cast<std::size_t>(FdtFrameMethod::IDtmSingleInstanceDataAccessEvents) + 1);

}  // namespace

_bstr_t CFdtVersionExtenderBase::GetFrameMethodName(FdtFrameMethod method) {
    const FrameMethod* const row = Find(frameMethods, method);
    return row != nullptr ? row->name : u"? Unknown Condition ?";
}

// The state is read anew at each call, so an answer holds only until the state changes:
// OnPreparedToRelease is refused until the DTM is in Zombie.
bool CFdtVersionExtender_1_2_1::IsFrameMethodSupported(FdtFrameMethod method) const {
    const FrameMethod* const row = Find(frameMethods, method);
    return row != nullptr && Contains(row->states, m_status.GetState());
}
