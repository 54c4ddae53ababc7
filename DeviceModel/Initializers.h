// The bases of the generated code that fills a device model while it starts.
#pragma once

class CCommandAssembler;
class CCommandSelector;
class CDownloadService;
class CUploadService;
class ICommonServices;
class IMenuBuilder;
class IOperations;
class IVirtualMemory;
struct CMethodEnvironment;

class IInitializer {
public:
    virtual ~IInitializer() = default;
    virtual void Initialize() = 0;
};

class CParameterInitializerBase : public IInitializer {
public:
    // The common services are given for the first data set only: they enter the names of the parameters.
    CParameterInitializerBase(IVirtualMemory& memory, ICommonServices* services, IOperations* operations,
                              IMenuBuilder* menuBuilder)
        : m_memory(memory), m_services(services), m_operations(operations), m_menuBuilder(menuBuilder) {}

protected:
    IVirtualMemory& m_memory;
    ICommonServices* m_services;
    IOperations* m_operations;
    IMenuBuilder* m_menuBuilder;
};

class CMethodInitializerBase : public IInitializer {
public:
    explicit CMethodInitializerBase(CMethodEnvironment& environment) : m_environment(environment) {}

protected:
    CMethodEnvironment& m_environment;
};

class CCommandInitializerBase : public IInitializer {
public:
    CCommandInitializerBase(CCommandAssembler& assembler, CCommandSelector& selector)
        : m_assembler(assembler), m_selector(selector) {}

protected:
    CCommandAssembler& m_assembler;
    CCommandSelector& m_selector;
};

class CCommunicationServiceInitializerBase : public IInitializer {
public:
    CCommunicationServiceInitializerBase(CUploadService& upload, CDownloadService& download)
        : m_upload(upload), m_download(download) {}

protected:
    CUploadService& m_upload;
    CDownloadService& m_download;
};
