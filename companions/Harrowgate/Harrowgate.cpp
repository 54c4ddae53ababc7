// The companion library: it keeps the channels of a DTM, and declares how DTMs work with their user controls
// and how channels are set up.
#include <algorithm>

#include "fdt/ChannelCollection.h"
#include "fdt/CompanionInterfaces.h"
#include "platform/ComObject.h"
#include "platform/DispatchImpl.h"
#include "platform/ModuleResources.h"
#include "platform/Modules.h"
#include "platform/RegistryScript.h"

namespace {

// Keeps the channels in the order in which their ids first came, which is also what positions
// refer to. Both interfaces derive from IDispatch, so one has to answer for it: a client that asks
// for plain IDispatch gets the reading side, and must ask for the administration interface to add
// or clear.
class CChannelDictionary : public ComObjectRoot,
                           public DispatchImpl<IChannelCollection, LIBID_Harrowgate>,
                           public DispatchImpl<IChannelCollectionAdministration, LIBID_Harrowgate> {
public:
    using Interfaces = InterfaceMap<IChannelCollection, AnsweredBy<IDispatch, IChannelCollection>,
                                    IChannelCollectionAdministration>;

    HRESULT GetCount(std::int32_t* count) override {
        if (count == nullptr)
            return E_POINTER;
        *count = static_cast<std::int32_t>(m_entries.size());
        return S_OK;
    }

    // The key is an id or a position, see Find. The result is set to null before the search, so a
    // caller who gets E_INVALIDARG holds no stray pointer. On success the caller receives a
    // reference of its own and has to release it.
    HRESULT GetItem(VARIANT key, IFdtChannel** channel) override {
        if (channel == nullptr)
            return E_POINTER;
        *channel = nullptr;
        const auto found = Find(key);
        if (found == m_entries.end())
            return E_INVALIDARG;
        *channel = ComPtr<IFdtChannel>(found->channel).Detach();
        return S_OK;
    }

    // A channel takes the place of the one that had its id.
    HRESULT Add(BSTR channelId, IFdtChannel* channel) override {
        if (channel == nullptr)
            return E_POINTER;
        const _bstr_t id = _bstr_t::FromBSTR(channelId);
        // A replaced channel keeps its position: after adding A, B and A again the count is 2 and
        // position 1 gives the new A. Null channels were refused above, so every entry holds one.
        const auto found = std::ranges::find(m_entries, id, &Entry::id);
        if (found != m_entries.end())
            found->channel = channel;
        else
            m_entries.push_back({id, channel});
        return S_OK;
    }

    // Gives up only the references held here; a client that fetched a channel before keeps its
    // own.
    HRESULT Clear() override {
        m_entries.clear();
        return S_OK;
    }

private:
    struct Entry {
        _bstr_t id;
        ComPtr<IFdtChannel> channel;
    };

    // Returns end() for whatever is not found. Besides strings only VT_I4 is understood: a 16-bit
    // number or a variant passed by reference matches nothing.
    std::vector<Entry>::iterator Find(const VARIANT& key) {
        if (key.vt == VT_BSTR)
            return std::ranges::find(m_entries, _bstr_t::FromBSTR(key.bstrVal), &Entry::id);
        // Positions count from one. With three entries, 1 gives the first and 3 the last, while 0
        // and 4 give end(). Without the lower bound, 0 would pass the comparison with the size and
        // lead to a place before the first entry.
        const bool isPosition =
            key.vt == VT_I4 && key.lVal >= 1 && static_cast<std::size_t>(key.lVal) <= m_entries.size();
        return isPosition ? m_entries.begin() + (key.lVal - 1) : m_entries.end();
    }

    std::vector<Entry> m_entries;
};

ClassFactory<CChannelDictionary> factory;
const ServedClass servedClasses[] = {{CLSID_ChannelDictionary, factory}};

// The two interfaces that the class names by their ids are described further down in the same
// library, where a client can look them up.
TypeLibraryDescription DescribeTypeLibrary() {
    const TypeDescription dictionary{TKIND_COCLASS,
                                     u"ChannelDictionary",
                                     u"Channels of a DTM",
                                     CLSID_ChannelDictionary,
                                     TYPEFLAG_FCANCREATE,
                                     {},
                                     {IChannelCollection::iid, IChannelCollectionAdministration::iid}};
    return {
        LIBID_Harrowgate,
        0,
        u"HarrowgateLib",
        u"Harrowgate 1.0 Type Library",
        {dictionary, DescribeInterfaceType(DescriptionOf<IDTMBaseServices>(), u"Services for user controls"),
         DescribeInterfaceType(DescriptionOf<IUserControl>(), u"A user control"),
         DescribeInterfaceType(DescriptionOf<IUserControlNotification>(), u"Events for a user control"),
         DescribeInterfaceType(DescriptionOf<IChannelConfiguration>(), u"Setting up a channel"),
         DescribeInterfaceType(DescriptionOf<IChannelCollection>(), u"Reading the channels"),
         DescribeInterfaceType(DescriptionOf<IChannelCollectionAdministration>(), u"Keeping the channels")}};
}

const ModuleResources resources({{u"FileDescription", u"Harrowgate companion library"},
                                 {u"FileVersion", u"1.0.0.0"},
                                 {u"OriginalFilename", u"Harrowgate_01.dll"},
                                 {u"ProductVersion", u"1.0.0.0"}},
                                &DescribeTypeLibrary);

// A parent key stands before what lies below it. The names between percent signs are filled in by
// GetReplacements and must match its entries. Apartment makes COM deliver the calls on the thread
// the object belongs to; the dictionary relies on this, as it has no lock.
constexpr RegistryScriptLine registryScript[] = {
    {KeyRule::NoRemove, u"CLSID"},
    {KeyRule::ForceRemove, u"CLSID\\%CLSID%", u"", u"Channel dictionary"},
    {KeyRule::Normal, u"CLSID\\%CLSID%\\InprocServer32", u"", u"%MODULE%"},
    {KeyRule::Normal, u"CLSID\\%CLSID%\\InprocServer32", u"ThreadingModel", u"Apartment"},
};

// The address of the resources lies in this module, so the path found is that of this library and
// not of the program that loaded it. It is where the file lies at the moment of registering; after
// a move it has to be registered again.
Replacements GetReplacements() {
    return {{u"CLSID", StringFromCLSID(CLSID_ChannelDictionary)},
            {u"MODULE", GetModuleFileNameW(GetModuleOfAddress(&resources))}};
}

}  // namespace

#pragma GCC visibility push(default)
extern "C" {

HRESULT DllCanUnloadNow() {
    return CanUnloadModule();
}

HRESULT DllGetClassObject(const CLSID& clsid, const IID& iid, void** object) {
    return GetServedClassObject(servedClasses, clsid, iid, object);
}

// The type library follows only when the class keys were written; otherwise the failure of the
// script is the answer.
HRESULT DllRegisterServer() {
    const HRESULT result = RunRegistryScript(registryScript, GetReplacements());
    return SUCCEEDED(result) ? RegisterOwnTypeLib(&resources) : result;
}

// Uses the same script and replacements as registering, so a line added to the script is covered
// in both directions.
HRESULT DllUnregisterServer() {
    const HRESULT result = RevertRegistryScript(registryScript, GetReplacements());
    return SUCCEEDED(result) ? UnRegisterOwnTypeLib(&resources) : result;
}
}
#pragma GCC visibility pop
