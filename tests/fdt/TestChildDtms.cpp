// The DTMs below this one: reading them, changing their bus information, and lists of their devices.
#include <algorithm>

#include "fdt/DTMProxy.h"
#include "fdt/DtmDeviceList.h"
#include "fdt/LinkedDTMListImpl.h"
#include "foundation/XMLLoader.h"
#include "tests/support/ChildDtm.h"
#include "tests/support/ExpectError.h"
#include "tests/support/FrameFixture.h"

namespace {

constexpr const OLECHAR* hart = u"036D1498-387B-11D4-86E1-00E0987270B9";

// Has no namespace of its own. Inside the document of a child it takes on the default namespace of
// that document, while SetBusInformation gets it without one.
_bstr_t BusInformation(const _bstr_t& address) {
    return u"<BusInformation><SlaveAddress slaveAddress='" + address + u"'/></BusInformation>";
}

// The frame knows the children A and B, and lists a third one that it does not know.
class ChildDtms : public FrameFixture<> {
protected:
    ChildDtms() {
        frame.AnswerText("IFdtTopology::GetChildNodes",
                         u"<FDT><DtmSystemTag systemTag='A'/><DtmSystemTag systemTag='UNKNOWN'/>"
                         u"<DtmSystemTag systemTag='B'/></FDT>");
        // Looks the child up at the time of the call. For UNKNOWN the object stays empty, which is
        // how the frame shows that it does not know the tag.
        frame.On("IFdtTopology::GetDtmForSystemTag", [this](FrameCall& call) {
            if (const auto child = children.find(call.arguments[0]); child != children.end())
                call.object = child->second.Query<IUnknown>();
        });
    }

    static ComPtr<ComObject<ChildDtm>> MakeChild(const _bstr_t& tag, const _bstr_t& address) {
        return MakeComObject<ChildDtm>(
            u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
            u"<fdt:DtmDeviceType><fdt:VersionInformation name='Sensor'/></fdt:DtmDeviceType>"
            u"<DtmDevice fdt:tag='" +
            tag + u"'>" + BusInformation(address) + u"</DtmDevice></FDT>");
    }
    // Every child that was got must be given back, once.
    void ExpectAllGivenBack() {
        // Taking the calls also empties the record, so a second check in the same test would count
        // afresh. UNKNOWN is left out because nothing was handed out for it.
        const Texts calls = frame.TakeCalls();
        for (const char* child : {"(A)", "(B)"}) {
            const auto count = [&](const char* method) {
                return std::ranges::count(calls, std::string("IFdtTopology::") + method + child);
            };
            EXPECT_EQ(count("GetDtmForSystemTag"), count("ReleaseDtmForSystemTag")) << child;
        }
    }

    std::map<_bstr_t, ComPtr<ComObject<ChildDtm>>> children{{u"A", MakeChild(u"Tag A", u"3")},
                                                            {u"B", MakeChild(u"Tag B", u"4")}};
    CLinkedDTMListImpl list{dtm};
};

TEST_F(ChildDtms, AreListedAsFarAsTheyCanBeRead) {
    list.Refresh(u"SYS", u"PATH", hart);
    ASSERT_EQ(2, list.Size());
    EXPECT_EQ(u"Tag A", list.GetAt(0).GetTag());
    EXPECT_EQ(u"Sensor", list.GetAt(1).GetDeviceTypeName());
    EXPECT_NE(_bstr_t::npos, list.GetAt(1).GetBusInformation().str().find(u"4"));
    EXPECT_ERROR(list.GetAt(2), ERROR_INVALID_INDEX, u"");
    EXPECT_ERROR(list.GetAt(-1), ERROR_INVALID_INDEX, u"");
    ExpectAllGivenBack();

    // The list held two entries before. A failed Refresh must leave it empty, so that no entries
    // of the earlier bus remain.
    EXPECT_ERROR(list.Refresh(u"SYS", u"PATH", u"no bus"), ERROR_PROTOCOL_NOT_SUPPORTED, u"no bus");
    EXPECT_EQ(0, list.Size());
}

TEST_F(ChildDtms, GetAnotherBusInformationOnlyWhenTheyTakeItOver) {
    list.Refresh(u"SYS", u"PATH", hart);
    CLinkedDTMImpl& entry = list.GetAt(0);
    entry.SetBusInformation(BusInformation(u"7"));
    const _bstr_t accepted = entry.GetBusInformation();
    EXPECT_NE(_bstr_t::npos, accepted.str().find(u"7"));
    // The tag is still there, so the new bus information was put into the existing document of the
    // child and did not replace it.
    EXPECT_NE(_bstr_t::npos, children[u"A"]->document.str().find(u"Tag A"));

    // Here accepts is still true, yet the change is refused: the consent of the child is not
    // enough if it does not keep the document. After both refusals the entry must still show
    // address 7, and the child must have been given back on these paths too.
    children[u"A"]->stores = false;
    EXPECT_ERROR(entry.SetBusInformation(BusInformation(u"8")), ERROR_PARAMETER_DOCUMENT_NOT_ACCEPTED, u"");
    children[u"A"]->accepts = false;
    EXPECT_ERROR(entry.SetBusInformation(BusInformation(u"8")), ERROR_PARAMETER_DOCUMENT_NOT_ACCEPTED, u"");
    EXPECT_EQ(accepted, entry.GetBusInformation());
    ExpectAllGivenBack();
}

TEST_F(ChildDtms, AreAskedForOnlyOnce) {
    {
        CDTMProxy child(dtm, u"A");
        // Both calls must return the same object, and the frame must be asked once. The block ends
        // the life of the proxy, whose destructor gives the child back before the calls are
        // compared.
        EXPECT_EQ(child.LoadDTM(), child.LoadDTM());
    }
    EXPECT_EQ(frame.TakeCalls(),
              (Texts{"IFdtTopology::GetDtmForSystemTag(A)", "IFdtTopology::ReleaseDtmForSystemTag(A)"}));
    EXPECT_ERROR(CDTMProxy(dtm, u"UNKNOWN").LoadDTM(), ERROR_DTM_NOT_IN_TOPOLOGY, u"");
}

TEST(DeviceList, HoldsTheDevicesOfItsDocument) {
    CDtmDeviceList list;
    EXPECT_ERROR(list.GetXML(), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(list.AddDtmDevice({}), ERROR_INVALID_FUNCTION_ARGUMENT, u"");
    // The same document with a default namespace and with a prefix: the devices have to be found
    // by namespace, whatever prefix is used.
    for (const OLECHAR* text :
         {u"<FDT xmlns='x-schema:DTMDeviceListSchema.xml'><DeviceList><Device/><Device/></DeviceList></FDT>",
          u"<l:FDT xmlns:l='x-schema:DTMDeviceListSchema.xml'><l:DeviceList><l:Device/><l:Device/>"
          u"</l:DeviceList></l:FDT>"}) {
        list.SetXML(text);
        ASSERT_EQ(2u, list.GetDevices().size());
        // GetDevices gives the nodes of the document itself, so a change made through them appears
        // in GetXML.
        list.GetDevices()[1]->asElement()->setAttribute(u"address", u"17");
        EXPECT_NE(_bstr_t::npos, list.GetXML().str().find(u"address=\"17\""));
    }
    EXPECT_ERROR(list.SetXML(u"<FDT>"), ERROR_INVALID_XML_FORMAT, _bstr_t(GetXMLLoader().GetLastErrorText()));
    // The unclosed element cannot be loaded, and the two devices of the previous document must not
    // survive the failure.
    EXPECT_TRUE(list.GetDevices().empty());
}

}  // namespace
