// The registry of the DTM's functions, and the Functions document in which the frame reads them.
#pragma once

#include <map>
#include <memory>

#include "fdt/Functions.h"
#include "fdt/IDTMBaseCallback.h"
#include "fdt/IModelServices.h"

class CFunctionManagerImpl : public IFunctionInformation {
public:
    CFunctionManagerImpl(IDTMStatus& status, IDTMNotification& notification, CUIManager& uiManager,
                         IDTMBaseCallback& callback);

    // Makes the empty Functions document.
    void Initialize();
    void LoadTemplate(const _bstr_t& text);
    void LoadTemplateFromFile(const _bstr_t& path);
    void Clear();

    // Each throws when the id is taken; nothing is added then.
    CFunctionBase& AddFunction(std::int32_t id, const _bstr_t& label, FunctionAvailability availability,
                               bool printable);
    CFunctionActiveX& AddActiveXFunction(std::int32_t id, const _bstr_t& label, const _bstr_t& progId,
                                         FunctionAvailability availability, bool printable);
    CFunctionActiveX& AddStandardFunction(std::int32_t id, std::int32_t applicationId, const _bstr_t& progId,
                                          FunctionAvailability availability, bool printable);
    void RegisterFunction(std::unique_ptr<IFunction> function);

    // The Functions document for the phase that an operation-phase document names.
    _bstr_t GetXML(const _bstr_t& operationPhase);
    static std::int32_t GetOperationPhase(const _bstr_t& document);
    void UpdateFunctions(std::int32_t operationPhase);

    // What the frame asks with a function-call document.
    _bstr_t FindActiveXClassId(const _bstr_t& functionCall);
    _bstr_t FindActiveXProgId(const _bstr_t& functionCall) override;
    void ExecuteFunction(const _bstr_t& invokeId, const _bstr_t& functionCall);
    static std::int32_t GetFunctionId(const _bstr_t& functionCall);

    // Throws unless the function is enabled or, for printing, printable.
    void CheckFunctionAvailable(std::int32_t id, bool forPrinting) override;
    _bstr_t BuildFunctionCall(std::int32_t id, bool check = false, std::int32_t operationPhase = 0,
                              std::int32_t applicationId = 0) override;
    _bstr_t BuildPrintFunctionCall(std::int32_t id, bool check, std::int32_t operationPhase = 0,
                                   std::int32_t applicationId = 0);

private:
    void TakeTemplate(const XMLDocumentPtr& document);
    template <class Function>
    Function& Add(const XMLElementPtr& element, std::unique_ptr<Function> function,
                  FunctionAvailability availability);
    IFunction* FindFunction(std::int32_t id);
    static _bstr_t CreateFunctionCall(std::int32_t id, std::int32_t operationPhase,
                                      std::int32_t applicationId);

    IDTMStatus& m_status;
    IDTMNotification& m_notification;
    CUIManager& m_uiManager;
    IDTMBaseCallback& m_callback;
    std::map<std::int32_t, std::unique_ptr<IFunction>> m_functions;
    XMLDocumentPtr m_template;
};
