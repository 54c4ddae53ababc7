/*
 * Loads the library by its path and calls its exports by name, while an object of a second server
 * shows what the registration is good for. Calls through the interface pointer work without it,
 * but GetIDsOfNames and Invoke need the registered type library. The tests therefore compare both
 * ways of calling before and after DllRegisterServer and DllUnregisterServer. The fixture enters
 * the second server in the registry first, because CoCreateInstance finds it there.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include "foundation/Paths.h"
#include "platform/Classes.h"
#include "platform/Registry.h"
#include "tests/server/TestServer.h"
#include "tests/support/TestRegistry.h"

namespace {

// The library and an object of another server, both only known through the registry.
class ObserveLibrary : public testing::Test {
protected:
    ObserveLibrary() {
        ChangeRegistry([](RegistryKeys& keys) {
            keys.SetValue(u"CLSID\\" + StringFromCLSID(CLSID_TestObserved) + u"\\InprocServer32", {},
                          GetModuleDirectory() + u"TestServer.dll");
            return S_OK;
        });
        m_library = LoadLibraryW(GetModuleDirectory() + u"Wexmoor.dll");
    }
    ~ObserveLibrary() override {
        // The test's own pointers are gone by now, so the object's server can be unloaded as well.
        FreeLibrary(m_library);
        CoFreeUnusedLibraries();
    }

    template <class... Parameters>
    HRESULT Call(const char* name, Parameters... parameters) {
        // The cast checks nothing, so the argument types of a call must match the export exactly.
        // A missing export gives E_NOTIMPL and fails the expectation instead of crashing.
        const auto function = reinterpret_cast<HRESULT (*)(Parameters...)>(GetProcAddress(m_library, name));
        return function != nullptr ? function(parameters...) : E_NOTIMPL;
    }

    static ComPtr<IObserveUIAccess> CreateObserved() {
        ComPtr<IObserveUIAccess> object;
        EXPECT_EQ(S_OK, CoCreateInstance(CLSID_TestObserved, object));
        return object;
    }
    static _bstr_t CallDirectly(const ComPtr<IObserveUIAccess>& object) {
        BSTR parameters = nullptr;
        EXPECT_EQ(S_OK, object->GetObserveParameters(&parameters));
        // The text belongs to the caller, and Adopt takes it over without another copy.
        return _bstr_t::Adopt(parameters);
    }
    static HRESULT CallByName(const ComPtr<IObserveUIAccess>& object, _variant_t& result) {
        // Spelled unlike the method, because names have to be found whatever their case.
        const OLECHAR* name = u"getOBSERVEparameters";
        DISPID id = 0;
        const HRESULT found = object->GetIDsOfNames(GUID_NULL, &name, 1, 0, &id);
        DISPPARAMS none;
        return FAILED(found)
                   ? found
                   : object->Invoke(id, GUID_NULL, 0, DISPATCH_METHOD, &none, &result, nullptr, nullptr);
    }

    const TestRegistry m_registry;
    HMODULE m_library = nullptr;
};

}  // namespace

TEST_F(ObserveLibrary, OnlyCallsByNameNeedItsRegistration) {
    const ComPtr<IObserveUIAccess> object = CreateObserved();
    _variant_t result;
    EXPECT_EQ(TYPE_E_LIBNOTREGISTERED, CallByName(object, result));
    // Starts as something other than null to show that the failing call clears it.
    ITypeInfo* info = reinterpret_cast<ITypeInfo*>(1);
    EXPECT_EQ(TYPE_E_LIBNOTREGISTERED, object->GetTypeInfo(0, 0, &info));
    EXPECT_EQ(nullptr, info);
    EXPECT_EQ(u"<ObserveUIParams/>", CallDirectly(object));
}

TEST_F(ObserveLibrary, RegistersAndUnregistersItself) {
    const ComPtr<IObserveUIAccess> object = CreateObserved();
    _variant_t result;
    EXPECT_EQ(TYPE_E_LIBNOTREGISTERED, CallByName(object, result));

    EXPECT_EQ(S_OK, Call("DllRegisterServer"));
    const std::string once = ReadRegistry().ToText();
    EXPECT_EQ(S_OK, Call("DllRegisterServer"));
    // Registering twice must leave the same registry as registering once.
    EXPECT_EQ(once, ReadRegistry().ToText());
    // The failure before was not kept.
    EXPECT_EQ(S_OK, CallByName(object, result));
    EXPECT_EQ(u"<ObserveUIParams/>", result.ToText());

    EXPECT_EQ(S_OK, Call("DllUnregisterServer"));
    EXPECT_TRUE(ReadRegistry().GetSubKeys(u"TypeLib").empty());
    EXPECT_TRUE(ReadRegistry().GetSubKeys(u"Interface").empty());
    EXPECT_EQ(S_OK, CallByName(object, result)) << "what was found is held";
    // Its own path may hold blanks.
    const std::string program = "/proc/" + std::to_string(getpid()) + "/exe";
    const std::string newProcess =
        program + " --gtest_filter=*.OnlyCallsByNameNeedItsRegistration >/dev/null";
    // A new process holds nothing found earlier, so there the call by name must fail again. The
    // status is 0 only when that test passes.
    EXPECT_EQ(0, std::system(newProcess.c_str()));
}

TEST_F(ObserveLibrary, DeclaresTheObserveAccess) {
    EXPECT_EQ(S_OK, Call("DllRegisterServer"));
    ComPtr<ITypeLib> library;
    ASSERT_EQ(S_OK, LoadRegTypeLib(LIBID_WexmoorLib, 1033, library.Out()));
    const std::vector<TypeDescription>& types = library->GetDescription().types;
    ASSERT_EQ(2u, types.size());
    EXPECT_EQ(u"Wexmoor_dummy", types[0].name);
    EXPECT_EQ(0x10, types[0].flags);
    EXPECT_EQ(u"IObserveUIAccess", types[1].name);
    EXPECT_EQ(0x11C0, types[1].flags);
    ASSERT_EQ(1u, types[1].methods.size());
    EXPECT_EQ(1, types[1].methods[0].id);
    ASSERT_EQ(1u, types[1].methods[0].parameters.size());
    EXPECT_EQ(VT_BYREF | VT_BSTR, types[1].methods[0].parameters[0].type);
}

TEST_F(ObserveLibrary, ServesNoClass) {
    const CLSID dummy = "DE4E80AC-FE83-4B5E-BF4E-E06B284AD1D0"_guid;
    void* factory = this;
    // The parameter types are spelled out because deduction would drop the references and pass the
    // identifiers by value.
    EXPECT_EQ(CLASS_E_CLASSNOTAVAILABLE,
              (Call<const CLSID&, const IID&, void**>("DllGetClassObject", dummy, IUnknown::iid, &factory)));
    EXPECT_EQ(nullptr, factory);
    EXPECT_EQ(S_OK, Call("DllCanUnloadNow"));
}
