#include "dtm/DTMSettings.h"

#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/Logger.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/OperatingSystem.h"

namespace {

struct Setting {
    const OLECHAR* entry;
    const OLECHAR* attribute;
    void (*store)(CDTMSettings& settings, const _bstr_t& text);
};

template <auto Member>
void StoreText(CDTMSettings& settings, const _bstr_t& text) {
    settings.*Member = text;
}
template <auto Member>
void StoreNumber(CDTMSettings& settings, const _bstr_t& text) {
    settings.*Member = CConversions::to_uint(text);
}
template <auto Member>
void StoreFlag(CDTMSettings& settings, const _bstr_t& text) {
    settings.*Member = CConversions::to_bool(text);
}

constexpr Setting settingsInOrder[] = {
    {u"Logger", u"LogLevel", StoreText<&CDTMSettings::logLevel>},
    {u"Logger", u"LogFilename", StoreText<&CDTMSettings::logFileName>},
    {u"Logger", u"Truncate", StoreText<&CDTMSettings::truncateLog>},
    {u"Logger", u"AppBaseRelativePath", StoreText<&CDTMSettings::logFolder>},
    {u"CyclicParameterReading", u"TimeInterval", StoreNumber<&CDTMSettings::cyclicTimeInterval>},
    {u"DispatchMessageOnWaitForResponse", u"TurnedOn", StoreFlag<&CDTMSettings::dispatchMessageOnWait>},
    {u"WaitingTimeAfterWritingParametersToDevice", u"TimeInterval",
     StoreNumber<&CDTMSettings::waitingTimeAfterWriting>},
    {u"DefaultEntryCode", u"Code", StoreText<&CDTMSettings::defaultEntryCode>},
};

}  // namespace

void CDTMSettings::Load(const _bstr_t& file) {
    CatchFailure("CDTMSettings::Load", [&] {
        const XMLDocumentPtr document = GetXMLLoader().LoadFromFile(file, false, g_nullNamespaceManager);
        for (const Setting& setting : settingsInOrder) {
            const _bstr_t path = u"//add[@key='" + _bstr_t(setting.entry) + u"']";
            if (CXMLUtilities::HasNode(document, path))
                setting.store(*this,
                              CXMLUtilities::GetAttributeValue(document, path, setting.attribute, true));
        }
    });
}

_bstr_t CDTMSettings::GetLogFile(const _bstr_t& moduleFolder) const {
    constexpr DWORD firstWithUserFolders = 6;
    if (GetOperatingSystemVersion().majorVersion < firstWithUserFolders)
        return CombinePath(moduleFolder, logFileName);
    const _bstr_t folder = CombinePath(GetAppDataFolder(), logFolder);
    CreateDirectoryTree(folder);
    const std::u16string& name = logFileName.str();
    return CombinePath(folder, name.substr(name.find(u'\\') + 1));
}

void CDTMSettings::ConfigureLogger(const _bstr_t& moduleFolder) const {
    CatchFailure("CDTMSettings::ConfigureLogger", [&] {
        const XMLDocumentPtr configuration =
            GetXMLLoader().LoadFromString(u"<Configuration/>", false, g_nullNamespaceManager);
        const XMLElementPtr element = configuration->documentElement();
        element->setAttribute(u"outFile", GetLogFile(moduleFolder));
        element->setAttribute(u"truncate", truncateLog);
        element->setAttribute(u"logLevel", logLevel);
        GetLogger().Initialize(configuration->xml());
    });
}
