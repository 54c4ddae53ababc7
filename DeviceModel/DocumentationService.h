// The documentation of the DTM's functions, for the frame to show and print.
#pragma once

#include <map>
#include <mutex>
#include <optional>

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/CommonServices.h"
#include "DeviceModel/DocumentSections.h"
#include "DeviceModel/ICommunication.h"
#include "DeviceModel/IParameters.h"
#include "platform/XmlDom.h"

class CDocumentation;
class CUntransferredSettings;
class IUIService;

// Documentation is made by the DTM's worker, or by a caller that cannot wait for it. The sections are
// registered before that.
class CDocumentationService {
public:
    CDocumentationService(ICommonServices& services, IParameters& parameters, ICommunication& communication,
                          const CBaseLibraryInterfaces& interfaces)
        : m_services(services),
          m_parameters(parameters),
          m_communication(communication),
          m_interfaces(interfaces) {}

    void SetUIService(IUIService* uiService) { m_uiService = uiService; }
    void SetUntransferredSettings(const CUntransferredSettings* settings) {
        m_untransferredSettings = settings;
    }

    // The text of a function, from the first source that there is: a registered text, its user interface,
    // registered sections. Empty when there is none and after a failure. Online, shown parameters are read
    // from the device first.
    _bstr_t GetDocumentation(std::int32_t functionId, bool online);
    _bstr_t GetDocumentation(const _bstr_t& functionCall, bool online);
    void RequestPrinting(std::int32_t functionId);

    // For the next document of the function only: the values in the text grow old.
    void RegisterFunctionDocumentation(std::int32_t functionId, const _bstr_t& documentation);

    // All of these answer false when the id is taken, or when there is nothing of that id. Only
    // AddParameterToSection does not mind a section that is missing.
    bool RegisterUserInterfaceDocumentation(std::int32_t id, std::int32_t dataSetId, const _bstr_t& title,
                                            const _bstr_t& rootSectionName);
    bool RegisterDocumentation(std::int32_t id, const _bstr_t& title, const _bstr_t& rootSectionName);
    bool AddSection(std::int32_t sectionId, const _bstr_t& name, std::int32_t documentationId);
    bool RemoveSection(std::int32_t sectionId, std::int32_t documentationId);
    bool AddParameterToSection(std::uint32_t parameterId, std::int32_t documentationId,
                               std::int32_t sectionId);
    bool RemoveParameterFromSection(std::uint32_t parameterId, std::int32_t documentationId,
                                    std::int32_t sectionId);
    void SetRootSectionName(const _bstr_t& name, std::int32_t documentationId);

private:
    struct Registration {
        CDMDocumentation documentation;
        std::optional<std::int32_t> dataSetId;  // set for the documentation of a user interface
    };
    struct UserInterfaceRun;  // what the walk through one user interface shares

    static std::int32_t GetFunctionIdFromFunctionCall(const _bstr_t& functionCall);
    std::optional<_bstr_t> TakeText(std::int32_t functionId);
    Registration* FindRegistration(std::int32_t id);
    CDocumentSection* FindSection(std::int32_t documentationId, std::int32_t sectionId);
    _bstr_t BuildDocumentation(std::int32_t functionId, Registration& registration, bool online);
    bool DocumentSections(CDocumentation& document, CDMDocumentation& documentation);
    bool DocumentUserInterface(CDocumentation& document, std::int32_t functionId, std::int32_t dataSetId,
                               bool online);
    void DocumentNavigationEntry(UserInterfaceRun& run, const XMLNodePtr& entry);
    void UploadParametersForOnlinePrinting(UserInterfaceRun& run, std::span<const std::uint32_t> ids);
    bool IsKnown(const CPrimitiveParameter& parameter, const IVirtualMemory& dataSet) const;
    bool InsertDocumentVariable(CDocumentation& document, std::uint32_t parameterId, IVirtualMemory& dataSet);

    ICommonServices& m_services;
    IParameters& m_parameters;
    ICommunication& m_communication;
    const CBaseLibraryInterfaces& m_interfaces;
    IUIService* m_uiService = nullptr;
    const CUntransferredSettings* m_untransferredSettings = nullptr;
    std::mutex m_textLock;
    std::map<std::int32_t, _bstr_t> m_texts;
    std::map<std::int32_t, Registration> m_registrations;
};
