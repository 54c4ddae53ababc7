// The objects that exist once a process. They stand in one file because their order matters: they are built
// from top to bottom when the library loads and destroyed from bottom to top when it is unloaded.
#include "foundation/DefaultLogger.h"
#include "foundation/ErrorTexts.h"
#include "foundation/GIT.h"
#include "foundation/LanguageSupportImpl.h"
#include "foundation/SharedObjects.h"
#include "foundation/XMLLoader.h"

namespace {

CSharedObjects sharedObjects;
CXMLLoaderImpl xmlLoader;
CLanguageSupportImpl languageSupport;

}  // namespace

CNullNamespaceManager g_nullNamespaceManager;
CFdtCommonNamespaceManager g_fdtCommonNamespaceManager;

namespace {

CDefaultLogger logger;
CDefaultErrorTextsImpl defaultErrorTexts;
CGIT globalInterfaceTable;

}  // namespace

CSharedObjects& GetSharedObjects() {
    return sharedObjects;
}

CXMLLoader& GetXMLLoader() {
    return xmlLoader;
}

CLanguageSupport& GetLanguageSupport() {
    return languageSupport;
}

CLogger& GetLogger() {
    return logger;
}

CDefaultErrorTexts& GetDefaultErrorTexts() {
    return defaultErrorTexts;
}

CGIT& GetGIT() {
    return globalInterfaceTable;
}
