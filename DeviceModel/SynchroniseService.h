// Asks the user whether differing data sets are to be synchronised.
#pragma once

#include "platform/BStr.h"

class CTransferService;
class IContainerServices;
class IParameters;

enum SynchronizeDirection : std::int32_t { SYNCHRONIZE_FROM_DEVICE = 0, SYNCHRONIZE_TO_DEVICE = 1 };

class ISynchronizerCallback {
public:
    virtual ~ISynchronizerCallback() = default;
    // Queues the work and returns.
    virtual void Synchronize(std::int32_t direction) = 0;
};

class CSynchroniseService {
public:
    CSynchroniseService(IParameters& parameters, IContainerServices& containerServices,
                        const CTransferService& download, const CTransferService& upload)
        : m_parameters(parameters),
          m_containerServices(containerServices),
          m_download(download),
          m_upload(upload) {}

    void SetSynchronizerCallback(ISynchronizerCallback* callback) { m_callback = callback; }
    // Each asks once at most, when a parameter that the download or the upload carries differs.
    void AskOfflineSynchronization();
    void AskOnlineSynchronization();

private:
    struct Question;

    void Ask(const Question& question);

    IParameters& m_parameters;
    IContainerServices& m_containerServices;
    const CTransferService& m_download;
    const CTransferService& m_upload;
    ISynchronizerCallback* m_callback = nullptr;
};
