/*
 * Plays the frame's part in changing device variables through a parameter document. The fixture
 * exports address 20 and tag V-101 into a document, a test overwrites single nodes in it, and
 * ApplyParameterDocument carries the differences back into the bus information and the tag. Its
 * result is a function that undoes the change, empty when the document brought nothing new, so the
 * tests use it both as a yes or no and as a way back.
 */
#include "dtm/DeviceVariables.h"

#include "FF/BusInfoBuilder.h"
#include "FF/FFH1AccessSynchron.h"
#include "dtm/OnlinePreparation.h"
#include "fdt/DTMParameterDocumentImpl.h"
#include "tests/support/DtmWithChannel.h"
#include "tests/support/TestServices.h"

namespace {

// Members are constructed in the order of their declaration and destroyed in reverse. The
// variables therefore come last, after the tag, bus information, access and preparation they are
// built from, and com outlives everything else.
class DeviceVariables : public testing::Test {
protected:
    DeviceVariables() {
        busInformation.SetNodeAddress(20);
        tag.SetValue(u"V-101");
    }
    // As the frame gets it.
    std::unique_ptr<CDTMParameterDocumentImpl> GetDocument() {
        // The document is filled from the present state, so without further changes it repeats
        // what is already known. A test that needs the latest values has to fetch a new one.
        auto document = CreateParameterDocument();
        document->Initialize();
        document->SetTag(tag.WriteToXML());
        document->SetBusInformation(busInformation);
        variables.UpdateExportedVariables(*document);
        return document;
    }
    // A failed ASSERT leaves only this function; the calling test goes on with a document that was
    // not changed.
    static void Set(CDTMParameterDocumentImpl& document, const _bstr_t& path, const OLECHAR* value) {
        const XMLNodePtr node = document.GetDocument()->selectSingleNode(path);
        ASSERT_TRUE(node) << path;
        node->setNodeValue(value);
    }

    const ComScope com;
    TestDeviceModel model;
    TestServices services{model};
    TestContainer container;
    DtmWithChannel dtm;
    CCommunicationProvider provider{dtm, dtm};
    CFFH1AccessSynchron access{provider};
    COnlinePreparation preparation{services, access, model.userInterfaces, container};
    CFFBusInfoBuilder busInformation;
    CStringObject tag;
    CDeviceVariables variables{tag, busInformation, access, preparation};
};

constexpr const OLECHAR* thisNode = u"//ThisNode/@thisNode";
constexpr const OLECHAR* nodeId = u"//H1NmaVfd/@fftypes:nodeId";
constexpr const OLECHAR* variable = u"//fdt:NumberData/@number";

}  // namespace

// A frame changes the address in one of three places.
TEST_F(DeviceVariables, TakeTheAddressFromWhereItWasChanged) {
    // The cases build on each other, as the bus information keeps the address of the case before.
    // In the first, the document holds 20 everywhere until thisNode becomes 21 and the variable
    // 30; 21 wins, so the variable decides only while the other two places are unchanged. The last
    // case changes nothing and stays at 30.
    const struct {
        std::vector<std::pair<const OLECHAR*, const OLECHAR*>> changes;
        std::uint8_t address;
    } cases[] = {
        {{{thisNode, u"21"}, {variable, u"30"}}, 21},
        {{{nodeId, u"22"}, {variable, u"30"}}, 22},
        {{{variable, u"30"}}, 30},
        {{}, 30},
    };
    std::uint8_t previous = 20;
    for (const auto& each : cases) {
        const auto document = GetDocument();
        for (const auto& [path, value] : each.changes)
            Set(*document, path, value);
        // An undo function is expected only where the address moves: 20 to 21, 21 to 22 and 22 to
        // 30, but not 30 to 30.
        EXPECT_EQ(static_cast<bool>(variables.ApplyParameterDocument(*document)), each.address != previous);
        EXPECT_EQ(busInformation.GetThisNode(), each.address);
        EXPECT_EQ(busInformation.GetNodeId(), each.address);
        previous = each.address;
    }
}

// A change that could not be stored is taken back; a document that only repeats what is known changes
// nothing.
TEST_F(DeviceVariables, TakeOverAllThatIsNewAndCanReturn) {
    const std::string before = busInformation.GetXML().ToUtf8();
    // Clears what the setup may have marked, so that the flag below speaks only of exporting and
    // applying.
    busInformation.ResetModified();
    EXPECT_FALSE(variables.ApplyParameterDocument(*GetDocument()));
    EXPECT_FALSE(busInformation.IsModified());

    const auto document = GetDocument();
    Set(*document, u"//@thisLink", u"7");
    Set(*document, u"//DtmDevice/@fdt:tag", u"V-102");
    Set(*document, thisNode, u"21");
    // One undo has to take back all three changes: link, tag and address.
    const std::function<void()> undo = variables.ApplyParameterDocument(*document);
    ASSERT_TRUE(undo);
    EXPECT_NE(busInformation.GetXML().ToUtf8().find("thisLink=\"7\""), std::string::npos);
    EXPECT_EQ(tag.WriteToXML(), u"V-102");
    undo();
    EXPECT_EQ(busInformation.GetXML().ToUtf8(), before);
    EXPECT_EQ(tag.WriteToXML(), u"V-101");
}

TEST_F(DeviceVariables, ARefusedDocumentChangesNothing) {
    // 300 does not fit into a byte, the empty text and x are no numbers, and 10 fits but is
    // refused all the same. The tag is changed as well, to show that it is not taken over before
    // the address has been found wrong.
    for (const OLECHAR* address : {u"10", u"300", u"", u"x"}) {
        const auto document = GetDocument();
        Set(*document, u"//DtmDevice/@fdt:tag", u"OTHER");
        Set(*document, variable, address);
        EXPECT_ANY_THROW(variables.ApplyParameterDocument(*document)) << _bstr_t(address);
        EXPECT_EQ(busInformation.GetThisNode(), 20);
        EXPECT_EQ(tag.WriteToXML(), u"V-101");
    }
}

TEST_F(DeviceVariables, WhatADocumentDoesNotSayStays) {
    // The device element has neither a tag nor an address. Missing nodes must not be taken for
    // empty values, which would clear the tag.
    CDTMParameterDocumentImpl document;
    document.LoadTemplate(u"<FDT xmlns='x-schema:DTMParameterSchema.xml'><DtmDevice/></FDT>");
    EXPECT_FALSE(variables.ApplyParameterDocument(document));
    EXPECT_EQ(busInformation.GetThisNode(), 20);
    EXPECT_EQ(tag.WriteToXML(), u"V-101");
}

// Storing can fail after everything has counted as stored.
TEST_F(DeviceVariables, ADocumentThatCouldNotBeStoredIsStillNews) {
    busInformation.ResetModified();
    const auto document = GetDocument();
    Set(*document, u"//fftypes:PdTag/@fdt:tag", u"V-102");
    const std::function<void()> undo = variables.ApplyParameterDocument(*document);
    ASSERT_TRUE(undo);
    // Stands for a store that clears the flag and then fails. Only if the undo really brings back
    // V-101 does V-102 in the same document count as a change again.
    busInformation.ResetModified();
    undo();
    EXPECT_TRUE(variables.ApplyParameterDocument(*document));
}
