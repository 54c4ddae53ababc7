// The common course of uploads and downloads: a list of parameters that pass one by one.
#pragma once

#include <atomic>
#include <vector>

#include "DeviceModel/DataSetEdits.h"
#include "DeviceModel/UpDownLoadEnvironment.h"
#include "platform/BStr.h"

class IVirtualMemory;

enum TransferResult { TRANSFER_SUCCEEDED, TRANSFER_FAILED, TRANSFER_CANCELLED };

class CTransferService {
public:
    virtual ~CTransferService() = default;

    void AddParameter(std::uint32_t id) { m_parameterIds.push_back(id); }
    void RemoveParameter(std::uint32_t id);  // its first occurrence
    void RemoveAllParameters() { m_parameterIds.clear(); }
    bool ContainsParameter(std::uint32_t id) const;
    const std::vector<std::uint32_t>& GetParameterIds() const { return m_parameterIds; }

    // From any thread; the transfer ends before its next parameter.
    void Cancel() { m_isCancelRequested = true; }
    // A cancel request that came after the last transfer must not end the next one.
    void ClearStaleCancel();

    // What a transfer has changed is stored with the data set from Keep on. Whatever breaks it off leaves the
    // offline data set as it was; TakeBack does the same afterwards.
    void Keep();
    void TakeBack();
    // What the user must know of a transfer that has succeeded. Called while no lock is held.
    virtual void ExplainSuccess() {}

protected:
    struct Texts {
        const OLECHAR* progressKey;
        const OLECHAR* parameterError;  // the title of its log record
    };

    CTransferService(const CUpDownLoadEnvironment& environment, const Texts& texts)
        : m_environment(environment), m_texts(texts) {}

    // The whole transfer, with the offline data set selected. Throws only when it cannot get the device.
    TransferResult Perform();
    IVirtualMemory& GetOfflineDataSet() const;
    void ReportProgress(std::int32_t percentage);

    // The steps in which the two directions differ, in their order.
    virtual void BeforeTransfer() = 0;
    virtual void TransferParameter(std::uint32_t id) = 0;
    virtual _bstr_t FormatParameterError(std::uint32_t id) const = 0;
    virtual void AfterSuccess() {}
    virtual void AfterCancel() {}

    CUpDownLoadEnvironment m_environment;
    CDataSetEdits m_discardedEdits;  // by the last transfer

private:
    void ReportWrongDevice();
    TransferResult TransferDataSet(std::uint32_t connection);
    void RequireConnection(std::uint32_t connection);
    void TransferParameters(std::uint32_t connection);
    void TransferOrExplain(std::uint32_t id);

    const Texts m_texts;
    std::vector<std::uint32_t> m_parameterIds;
    std::atomic<bool> m_isCancelRequested = false;
    std::atomic<bool> m_isRunning = false;
};
