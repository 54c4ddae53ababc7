/*
 * Carries the offline data set to the device one parameter at a time. PrepareDownload first
 * settles unapplied edits with the user, so that they do not stay behind unnoticed. The base class
 * then drives the transfer through TransferParameter, which decides for each id whether it is
 * written and whether its related parameters may be read again.
 */
#include "DeviceModel/DownloadService.h"

#include <algorithm>

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/ICommunication.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "DeviceModel/UntransferredSettings.h"
#include "fdt/UserDialog.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"

bool CDownloadService::PrepareDownload() {
    IParameterBufferAdministration& buffers =
        m_environment.parameters.GetVirtualMemory(DATA_SET_OFFLINE).GetBufferAdministration();
    if (!buffers.HasUnappliedChanges())
        return true;
    CUserDialog dialog(m_environment.containerServices);
    const std::int32_t answer =
        dialog.ShowDialog(MESSAGE_QUESTION, Translate(u"DOWNLOAD_SERVICE_PROGRESS"),
                          Translate(u"DOWNLOAD_SERVICE_UNAPPLIED_DATA"), BUTTONS_OK_CANCEL, DEFAULT_CANCEL);
    // Any answer but OK keeps the edits and stops the download, and Cancel is the preselected one.
    if (answer != PRESSED_OK)
        return false;
    buffers.DiscardWorkingCopy();
    return true;
}

void CDownloadService::ExplainSuccess() {
    // The settings are optional; without them nothing is reported after a success.
    if (m_untransferredSettings != nullptr)
        m_untransferredSettings->ReportDifferences(m_environment.notification);
}

void CDownloadService::TransferParameter(std::uint32_t id) {
    if (!IsHiddenPassword(id))
        m_environment.communication.WriteParameter(id, !NamesUnitOfDownload(id));
}

// A device may answer with something else in place of its password. Written back, that would lock its users
// out.
bool CDownloadService::IsHiddenPassword(std::uint32_t id) const {
    // An id that is missing or not primitive gives null and counts as not hidden, so it is still
    // passed on for writing.
    auto* const parameter = dynamic_cast<CPrimitiveParameter*>(
        m_environment.parameters.GetVirtualMemory(DATA_SET_OFFLINE).FindParameter(id));
    _bstr_t ignored;
    return parameter != nullptr && parameter->IsUserPasswordParameter() && !parameter->Validate(ignored);
}

// Reading the related parameters again would replace values that are still to be written.
bool CDownloadService::NamesUnitOfDownload(std::uint32_t id) const {
    const auto parameter = dynamic_cast<const CPrimitiveParameter*>(
        m_environment.parameters.GetVirtualMemory(DATA_SET_OFFLINE).FindParameter(id));
    // One match is enough: if parameter 10 is related to 11 and 12 and only 12 is in the download,
    // 10 is written without the reading afterwards.
    return parameter != nullptr &&
           std::ranges::any_of(parameter->GetRelatedParameters(),
                               [this](const auto* related) { return ContainsParameter(related->GetId()); });
}

_bstr_t CDownloadService::FormatParameterError(std::uint32_t id) const {
    return FormatText(Translate(u"DOWNLOAD_SERVICE_ERROR_WRITING_PARAM"),
                      {m_environment.commonServices.GetNameLookup().GetName(id)});
}
