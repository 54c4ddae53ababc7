/*
 * Calls the entry points through which a frame or a control asks a DTM for information or changes
 * it: parameters, language, items, controls and device identification. AnsweringDtm supplies
 * simple answers, and the tests check the returned value and, where it matters, the result code,
 * the recorded frame calls or the problems. Many entry points need the state Configured, and some
 * also a device type, a user level or loaded schemas, which the helpers of the fixture set up.
 */
#include "foundation/XMLLoader.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/FrameFixture.h"

namespace {

// Two bus categories: the first carries the name of a schema file that exists in the schema
// folder, the second, X, has no such file. The last test depends on this difference.
const _bstr_t deviceType =
    u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:VersionInformation "
    u"name='Actuator'/>"
    u"<fdt:BusCategories><fdt:BusCategory busCategory='FDTDataTypesSchema.xml' busCategoryName='H1'/>"
    u"<fdt:BusCategory busCategory='X' busCategoryName='X'/></fdt:BusCategories></fdt:DtmDeviceType>";

// The tag goes unescaped into an attribute in single quotes, so it must not contain one.
_bstr_t ParameterDocument(const _bstr_t& tag) {
    return u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
           u"fdt:storageState='transient' fdt:dataSetState='default'><fdt:DtmDeviceType/><DtmDevice "
           u"fdt:tag='" +
           tag + u"'/></FDT>";
}

class AnsweringDtm : public BareDtm {
public:
    void Callback_SetLanguage(const _bstr_t& id) override { language = id; }
    bool Callback_IsDeviceTypeSupported(CDeviceType&) override { return isDeviceTypeSupported; }
    _bstr_t Callback_GetDeviceIdentificationInformation(CDeviceType&, const _bstr_t&) override {
        return u"identification";
    }
    _bstr_t Callback_GetInformation() override { return information; }
    // Takes over the tag and returns a function that brings the former one back. If the tag did
    // not change, the returned function is empty, which leaves nothing to undo.
    std::function<void()> Callback_SetParameterDocument(CDTMParameterDocumentImpl& document) override {
        const _bstr_t former = std::exchange(tag, document.GetTag());
        return former == tag ? std::function<void()>() : [this, former] { tag = former; };
    }
    // Three outcomes: "broken" throws, "known" sets a value, and other names leave the value
    // untouched.
    void Callback_GetItem(const _bstr_t& name, _variant_t& value) override {
        if (name == u"broken")
            throw CBaseException(u"Callback_GetItem", ERROR_ITEM_NOT_FOUND);
        if (name == u"known")
            value = u"value";
    }
    bool Callback_SetItem(const _bstr_t& name, const _variant_t&) override {
        if (name != u"known")
            throw CBaseException(u"Callback_SetItem", ERROR_ITEM_NOT_FOUND);
        return true;
    }

    _bstr_t language;
    bool isDeviceTypeSupported = true;
    _bstr_t information;
    _bstr_t tag = u"old";
};

class InformationEntryPoints : public FrameFixture<AnsweringDtm> {
protected:
    // The loader outlives the fixture, so its schemas are released here and do not reach the next
    // test.
    ~InformationEntryPoints() override { GetXMLLoader().ReleaseSchemaCache(); }

    // The order matters: the frame must name its folder and the DTM enter it before
    // GetXmlSchemaPath is asked. The old cache is dropped first, so that a test can change folders
    // halfway. A failed ASSERT leaves this helper but not the test that called it.
    void UseSchemas(const _bstr_t& folder) {
        frame.UseSchemas(folder);
        EnterFrame();
        GetXMLLoader().ReleaseSchemaCache();
        ASSERT_TRUE(GetXMLLoader().CreateSchemaCacheFromFolder(dtm.GetXmlSchemaPath(), true));
    }
    void SetUserLevel(const _bstr_t& level) {
        dtm.SetUserInfo(
            u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation userLevel='" + level +
            u"'/></FDT>");
    }
    bool SetParameters(const _bstr_t& document) {
        // A refusal shows in the value alone; the call itself still returns S_OK.
        const auto answer = Call(&CDTMBase::_SetParameters, _bstr_t(), document);
        EXPECT_EQ(answer.result, S_OK);
        return answer.value;
    }
};

TEST_F(InformationEntryPoints, TakeParametersOnlyFromThoseWhoMayChangeThem) {
    UseSchemas(u"Fdt1.2.1");
    dtm.SetState(DTMState::Configured, true);
    // No user level has been set yet. The refusal comes before the data set is locked, as the
    // frame sees two messages and no LockDataSet.
    EXPECT_FALSE(SetParameters(ParameterDocument(u"new")));
    EXPECT_EQ(frame.TakeCalls(),
              (Texts{"IDtmEvents::OnErrorMessage(SYS, Permission not granted due to user level)",
                     "IDtmEvents::OnErrorMessage(SYS, The parameter document was not accepted)"}));

    SetUserLevel(u"maintenance");
    dtm.SetDeviceType(CDeviceType(deviceType, &dtm));
    // The braces must survive: here they belong to the tag and do not mark a key to be replaced.
    EXPECT_TRUE(SetParameters(ParameterDocument(u"{new}")));
    EXPECT_EQ(dtm.tag, u"{new}");
    EXPECT_EQ(dtm.GetDataSetState(), DataSetState::ValidModified);
    // The lock waits for the frame to save, of which the frame is reminded.
    const std::string saveRequest = "IFdtContainer::SaveRequest(SYS)";
    // The lock comes first and is not given back here, since the changed parameters are still
    // unsaved.
    EXPECT_EQ(frame.TakeCalls(), (Texts{"IFdtContainer::LockDataSet(SYS)", saveRequest, saveRequest}));
}

TEST_F(InformationEntryPoints, GiveTheLockBackWhenParametersAreRefused) {
    UseSchemas(u"Fdt1.2.1");
    dtm.SetState(DTMState::Configured, true);
    SetUserLevel(u"operator");
    dtm.SetDeviceType(CDeviceType(deviceType, &dtm));
    const ComPtr<IStream> stream = CreateStreamWith("");
    ASSERT_EQ(dtm._Save(stream.Get(), true), S_OK);  // nothing waits to be saved
    // Drops what the preparations sent, so that the count below starts at zero.
    frame.TakeCalls();
    EXPECT_FALSE(SetParameters(u"<FDT><DtmDevice/></FDT>"));
    const Texts calls = frame.TakeCalls();
    // Two calls lie between locking and unlocking and are not looked at. With nothing left to
    // save, the refused document must not keep the lock.
    ASSERT_EQ(calls.size(), 4u);
    EXPECT_EQ(calls.front(), "IFdtContainer::LockDataSet(SYS)");
    EXPECT_EQ(calls.back(), "IFdtContainer::UnlockDataSet(SYS)");

    // Without the lock the document is not applied, and the single attempt to lock is all that the
    // frame sees.
    frame.Refuse("IFdtContainer::LockDataSet");
    EXPECT_FALSE(SetParameters(ParameterDocument(u"new")));
    EXPECT_EQ(frame.TakeCalls(), Texts{"IFdtContainer::LockDataSet(SYS)"});
    EXPECT_EQ(dtm.tag, u"old");
}

TEST_F(InformationEntryPoints, FilterDocumentsOnlyForSchemasThatRefuseThem) {
    dtm.SetState(DTMState::Configured, true);
    dtm.information =
        u"<FDT xmlns='x-schema:DTMInformationSchema.xml' "
        u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmInfo>"
        u"<fdt:VersionInformation name='DTM'/><FDTVersion major='1' minor='2' release='1'/><DtmDeviceTypes/>"
        u"</DtmInfo></FDT>";
    // The 1.2.1 schemas accept the release attribute, so the document comes back letter for
    // letter.
    UseSchemas(u"Fdt1.2.1");
    EXPECT_EQ(Call(&CDTMBase::_GetInformation).value, dtm.information);
    // The 1.2 schemas refuse it. That attribute is taken out while its neighbour, minor, stays.
    UseSchemas(u"Fdt1.2");
    const std::string filtered = Call(&CDTMBase::_GetInformation).value.ToUtf8();
    EXPECT_NE(filtered.find("minor=\"2\""), filtered.npos);
    EXPECT_EQ(filtered.find("release"), filtered.npos);
}

TEST_F(InformationEntryPoints, AnswerEmptyWhenTheyAreNotAllowed) {
    // The state has not been set to Configured, so these five requests are turned down, with one
    // problem reported for each.
    EXPECT_EQ(Call(&CDTMBase::_GetParameters, _bstr_t()).value, u"");
    EXPECT_EQ(Call(&CDTMBase::_GetFunctions, _bstr_t()).value, u"");
    EXPECT_FALSE(Call(&CDTMBase::_GetChannels).value);
    EXPECT_FALSE(Call(&CDTMBase::_SetLanguage, 1033).value);
    EXPECT_FALSE(Call(&CDTMBase::_InvokeFunctionRequest, _bstr_t(), _bstr_t()).value);
    EXPECT_EQ(TakeProblems().size(), 5u);
    // A missing place for the result is answered with E_POINTER instead of being written to.
    EXPECT_EQ(dtm._GetChannels(nullptr), E_POINTER);
    EXPECT_EQ(dtm._GetItem(nullptr, nullptr), E_POINTER);
}

TEST_F(InformationEntryPoints, PassOnTheLanguageAndThePermissionForDialogs) {
    dtm.SetState(DTMState::Configured, true);
    // The number reaches the DTM as decimal text, sign included.
    EXPECT_TRUE(Call(&CDTMBase::_SetLanguage, -1).value);
    EXPECT_EQ(dtm.language, u"-1");
    EXPECT_TRUE(Call(&CDTMBase::_PrivateDialogEnabled, true).value);
    EXPECT_TRUE(Call(&CDTMBase::_PrivateDialogEnabled, true).value);
    EXPECT_TRUE(dtm.IsPrivateDialogEnabled());
    const std::string changed = "IDtmEvents::OnFunctionChanged(SYS)";
    // Three accepted calls, two events: giving the same permission again is not a change.
    EXPECT_EQ(frame.TakeCalls(), (Texts{changed, changed}));
    VARIANT_BOOL result = VARIANT_FALSE;
    // VARIANT_TRUE is -1, so 1 does not count as yes and takes the permission away.
    dtm._PrivateDialogEnabled(1, &result);
    EXPECT_FALSE(dtm.IsPrivateDialogEnabled());
}

TEST_F(InformationEntryPoints, DescribeTheDtmToItsControls) {
    auto status = Call(&CDTMBase::_GetDTMInfo);
    // Error code and value come together: the caller still gets a well-formed, empty element.
    EXPECT_EQ(status.result, HRESULT(0x80040210));
    EXPECT_EQ(status.value, u"<DTMInfo/>");
    dtm.SetDeviceType(CDeviceType(deviceType, &dtm));
    dtm.SetState(DTMState::Configured, true);
    status = Call(&CDTMBase::_GetDTMInfo);
    EXPECT_EQ(status.result, S_OK);
    const std::string text = status.value.ToUtf8();
    // Compares the first element up to its end. The name comes from the device type's
    // VersionInformation, and "observer" is the level while no user information is set.
    EXPECT_EQ(
        text.substr(0, text.find("/>") + 2),
        "<DTMInfo state=\"Configured\" dataSetState=\"default\" tag=\"TAG\" deviceDescription=\"\" "
        "name=\"Actuator\" userLevel=\"observer\" isPrivateDialogEnabled=\"0\" modifiedInDevice=\"0\"/>");
}

TEST_F(InformationEntryPoints, ExchangeItems) {
    EXPECT_EQ(Call(&CDTMBase::_GetItem, _bstr_t(u"known")).value.ToText(), u"value");
    // An unknown item is no error when read and gives an empty value; writing one below fails.
    EXPECT_EQ(Call(&CDTMBase::_GetItem, _bstr_t(u"other")).value.vt, VT_EMPTY);
    _variant_t kept(5);
    EXPECT_EQ(dtm._GetItem(ComInput<BSTR>(u"broken"), &kept), HRESULT(0x8004020C));
    // The failed call leaves the caller's variable as it was.
    EXPECT_EQ(kept.lVal, 5);
    EXPECT_TRUE(Call(&CDTMBase::_SetItem, _bstr_t(u"known"), _variant_t(1)).value);
    EXPECT_EQ(Call(&CDTMBase::_SetItem, _bstr_t(u"other"), _variant_t(1)).result, HRESULT(0x8004020C));
}

TEST_F(InformationEntryPoints, RegisterControlsThatMayNeedTheLock) {
    // Calls the method directly, so that the raw value 1 can be passed besides VARIANT_TRUE.
    const auto registerControl = [&](const _bstr_t& id, VARIANT_BOOL lock) {
        VARIANT_BOOL result = VARIANT_FALSE;
        dtm._RegisterActiveXControl(ComInput<BSTR>(u"Some.Control"), ComInput<BSTR>(id), nullptr, lock,
                                    &result);
        return result == VARIANT_TRUE;
    };
    EXPECT_TRUE(registerControl(u"1", 1));  // not the value that asks for the lock
    EXPECT_EQ(frame.TakeCalls(), Texts{"IDtmEvents::OnFunctionChanged(SYS)"});
    frame.Refuse("IFdtContainer::LockDataSet");
    // Refused because the frame does not give the lock. The control still counts as open, which is
    // why HasOpenControls stays true until "2" is unregistered as well.
    EXPECT_FALSE(registerControl(u"2", VARIANT_TRUE));
    EXPECT_TRUE(Call(&CDTMBase::_UnregisterActiveXControl, _bstr_t(u"1"), false).value);
    EXPECT_TRUE(dtm.GetUIManager().HasOpenControls());
    EXPECT_TRUE(Call(&CDTMBase::_UnregisterActiveXControl, _bstr_t(u"2"), false).value);
    EXPECT_FALSE(dtm.GetUIManager().HasOpenControls());
}

TEST_F(InformationEntryPoints, TellTheFrameWhatADeviceTypeLacks) {
    UseSchemas(u"Fdt1.2.1");
    dtm.SetState(DTMState::Configured, true);
    struct Case {
        _bstr_t protocol;
        bool isSupported;
        _bstr_t answer;
        Texts calls;
    };
    // A missing schema for X is reported, yet the identification is still given. A device type
    // that is not supported, or a protocol outside its bus categories such as Y, gives a message
    // and an empty answer.
    const Case cases[] = {
        {u"FDTDataTypesSchema.xml", true, u"identification", {}},
        {u"X", true, u"identification", {"Protocol specific schema not found"}},
        {u"X", false, u"", {"Device type not supported"}},
        {u"Y", true, u"", {"Protocol is not supported"}},
    };
    for (const Case& test : cases) {
        dtm.isDeviceTypeSupported = test.isSupported;
        EXPECT_EQ(Call(&CDTMBase::_GetDeviceIdentificationInformation, deviceType, test.protocol).value,
                  test.answer);
        Texts expected;
        // The table holds the bare messages; the frame records them wrapped in the call that
        // carries them.
        for (const std::string& text : test.calls)
            expected.push_back("IDtmEvents::OnErrorMessage(SYS, " + text + ")");
        EXPECT_EQ(frame.TakeCalls(), expected);
    }
}

}  // namespace
