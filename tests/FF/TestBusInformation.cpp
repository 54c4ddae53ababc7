// The bus-management document, built over the installed capabilities file.
#include "FF/BusInfoBuilder.h"

#include <thread>

#include "FF/CffExtractor.h"
#include "FF/FFCommunicationService.h"
#include "FF/FFMIBCache.h"
#include "foundation/XMLUtilities.h"
#include "platform/Apartment.h"
#include "tests/support/DtmWithChannel.h"
#include "tests/support/SchemaTest.h"
#include "tests/support/SimulatedManagement.h"
#include "tests/support/TestDeviceModel.h"

namespace {

class BusInformation : public SchemaTest {
protected:
    // A constructor cannot use ASSERT_TRUE, which returns from the function, so a missing file is
    // noted here and the tests go on to fail by themselves.
    BusInformation() { EXPECT_TRUE(m_capabilities.Read(GetModuleDirectory() + u"CFF\\ValveActuator.cff")); }

    // Without the cache the builder has the capabilities file as its one source.
    bool Build(bool withDevice) {
        return m_builder.Build(
            {m_capabilities, withDevice ? &m_cache : nullptr, m_model.notification, m_model.userInterfaces});
    }
    // The value at a path below the device, such as "SMIB/SmAgent/T1/@t1".
    std::string Get(const _bstr_t& path) {
        // The text is parsed anew for each question, so the tests see what a reader of the
        // document would get. A path that leads nowhere gives an empty string.
        const XMLDocumentPtr document =
            GetXMLLoader().LoadFromString(m_builder.GetXML(), false, g_nullNamespaceManager);
        return CXMLUtilities::GetNodeValue(document, u"//H1NmaVfd/" + path).ToUtf8();
    }
    // The builder delivers a fragment, which the schema accepts only inside a complete parameter
    // document, hence the envelope. An empty result means that the document is valid.
    std::string CheckDocument() {
        return Check(
            u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
            u"fdt:storageState='transient' fdt:dataSetState='default'>"
            u"<fdt:DtmDeviceType/><DtmDevice fdt:tag='V'>" +
            m_builder.GetXML() + u"</DtmDevice></FDT>");
    }

    CCffExtractor m_capabilities;
    TestDeviceModel m_model;
    SimulatedManagement m_device;
    // Refers to the model and the simulated device, so both have to be declared before it.
    CFFMIBCache m_cache{m_model.services, m_model.parameters, m_device};
    CFFBusInfoBuilder m_builder;
};

TEST_F(BusInformation, ShowsWhatTheDeviceSays) {
    // Clears the flag so that IsModified further down speaks of this build and not of the set-up.
    m_builder.ResetModified();
    ASSERT_TRUE(Build(true));
    EXPECT_EQ(CheckDocument(), "");
    EXPECT_EQ(m_model.notification.TakeProgress(),
              (std::vector<std::int32_t>{1, 10, 20, 30, 50, 60, 80, 100}));
    // Samples from each part of the document, with numbers, texts, bit strings and list counts
    // among them, because each of these is converted in its own way.
    for (const auto& [path, value] : std::initializer_list<std::pair<const OLECHAR*, const char*>>{
             {u"SMIB/SmAgent/T1/@t1", "300000"},
             {u"SMIB/AddressAssignment/fftypes:PdTag/@fdt:tag", "V-101"},
             {u"SMIB/AddressAssignment/fftypes:OperationalPowerup/@operationalPowerup", "1"},
             {u"SMIB/VfdList/@fftypes:listCount", "2"},
             {u"SMIB/FbSchedule/Version/@fftypes:versionNumber", "0001"},
             {u"SMIB/FbSchedule/ListOfFbStartEntries/@fftypes:listCount", "3"},
             {u"SMIB/FbSchedule/ListOfFbStartEntries/FbStartEntry/FbObjectIndex/@fdt:index", "662"},
             {u"NMIB/StackMgmt/StackCapabilities/VersionOfNmSpecSupported/@fftypes:versionNumber", "0103"},
             {u"NMIB/StackMgmt/StackCapabilities/FmsFeaturesSupported/@fftypes:fmsFeaturesSupported",
              "0000000080309400"},
             {u"NMIB/VcrList/ListCharacteristics/Version/@fftypes:versionNumber", "00000001"},
             {u"NMIB/VcrList/ListCharacteristics/MaxEntries/@maxEntries", "16"},
             {u"NMIB/VcrList/ListOfVcrStaticEntries/@fftypes:listCount", "2"},
             {u"NMIB/VcrList/ListOfVcrStaticEntries/VcrStaticEntry/FasDllLocalAddr/@fasDllLocalAddr", "248"},
             {u"NMIB/VcrList/ListOfVcrStaticEntries/VcrStaticEntry/FmsFeaturesSupported/"
              u"@fftypes:fmsFeaturesSupported",
              "0000000000300000"},
             {u"NMIB/VcrList/ListOfVcrDynamicEntries/VcrDynamicEntry/FmsState/@fmsState", "2"},
             {u"NMIB/DlmeBasic/DlmeBasicInfo/ThisNode/@thisNode", "20"},
             {u"NMIB/DlmeBasic/DlmeBasicStatistics/NumOfDlpduTransmitted/@numOfDlpduTransmitted", "77132"},
             {u"NMIB/DlmeLinkMaster/DlmeCurrentLinkSettings/DlmeLinkSettings/ThisLink/@thisLink", "0"},
             {u"NMIB/DlmeLinkMaster/LastValues/AddressSubfieldsNminus3/@addressSubfieldsNminus3",
              "0000000000000010"},
             {u"NMIB/LinkScheduleList/ListOfScheduleDescriptors/ScheduleDescriptor[1]/Version/"
              u"@fftypes:versionNumber",
              "0011"},
             {u"NMIB/LinkScheduleList/ListOfScheduleDomains/ScheduleDomain/@fftypes:domain",
              "0010000102030405"},
             {u"NMIB/PlmeBasic/ChannelStates/@channelStates", "0100000000000000"},
             {u"NMIB/ListOfMmeWireStatistics/MmeWireStatistics/TotalGoodMsgsSent/@totalGoodMsgsSent",
              "77132"},
         })
        EXPECT_EQ(Get(path), value) << _bstr_t(path);
    // The table is read in eight parts, each giving 128 hex digits or 64 bytes, which makes 1024
    // digits in all.
    EXPECT_EQ(Get(u"NMIB/DlmeLinkMaster/MaxTokenHoldTime/@maxTokenHoldTime").size(), 8 * 128);

    EXPECT_TRUE(m_builder.IsModified());
    // Lists are replaced, not added to.
    const _bstr_t first = m_builder.GetXML();
    // The second build reads the same data, so the text must be identical and the document must
    // not count as modified. Entries added twice would show up in both checks.
    m_builder.ResetModified();
    EXPECT_TRUE(Build(true));
    EXPECT_EQ(m_builder.GetXML(), first);
    EXPECT_FALSE(m_builder.IsModified());
    // Without the device nothing that it said is lost.
    EXPECT_TRUE(Build(false));
    EXPECT_EQ(m_builder.GetXML(), first);
}

// Whatever one object is worth, the others are shown.
TEST_F(BusInformation, LeavesOutOnlyWhatTheDeviceDoesNotTell) {
    // Each case replaces one management object by a damaged, short or empty one and names the
    // value that the document should then show. Depending on the object, that is a default such as
    // 0 or an entry that is left out.
    const struct {
        std::uint16_t index;
        // Hex text, with blanks between the fields of a record. A record cut short keeps the
        // fields that did come: 0009 alone still gives a slot time of 9. In the first row for 301
        // the device allows 0010, which is 16 connections, but claims 0011, which is 17, so the
        // static list stays empty.
        const char* object;
        const OLECHAR* path;
        // Numbers are taken by value and not by length: 0E11 and 000000000E11 are both 3601.
        // 0100000E11 needs more than 32 bits and becomes 0. As a signed number FFFFFFFF is -1,
        // whereas 00FFFFFFFF is too large for the signed range and becomes 0.
        const char* value;
    } cases[] = {
        {382, "", u"NMIB/PlmeBasic/PlmeBasicInfo/InterfaceMode/@interfaceMode", "0"},
        {375, "", u"NMIB/LinkScheduleList/ListOfScheduleDomains/ScheduleDomain[1]/@fftypes:domain", ""},
        {359, "0102 0304", u"NMIB/DlmeLinkMaster/MaxTokenHoldTime/@maxTokenHoldTime", "00"},
        {276, "00000007 0296", u"SMIB/FbSchedule/ListOfFbStartEntries/FbStartEntry/fftypes:VfdRef/@vfdRef",
         ""},
        {351, "0009", u"NMIB/DlmeBasic/DlmeBasicInfo/SlotTime/@slotTime", "9"},
        {352, "00000009", u"NMIB/DlmeBasic/DlmeBasicStatistics/NumOfFcsFailures/@numOfFcsFailures", ""},
        // More connections than the device can have, or none of which it tells the number.
        {301, "00000001 0010 0001 0011 0130 FF 00 0000",
         u"NMIB/VcrList/ListOfVcrStaticEntries/@fftypes:listCount", "0"},
        {301, "00000001 0010 0001", u"NMIB/VcrList/ListOfVcrStaticEntries/@fftypes:listCount", "0"},
        {257, "0001", u"NMIB/ListOfMmeWireStatistics", ""},
        {0, "", u"NMIB/ListOfMmeWireStatistics", ""},
        // Values of any length.
        {260, "0E11", u"SMIB/SmAgent/T2/@t2", "3601"},
        {260, "000000000E11", u"SMIB/SmAgent/T2/@t2", "3601"},
        {260, "0100000E11", u"SMIB/SmAgent/T2/@t2", "0"},
        {263, "FFFFFFFF", u"SMIB/SyncAndScheduling/LocalTimeDiff/@localTimeDiff", "-1"},
        {263, "00FFFFFFFF", u"SMIB/SyncAndScheduling/LocalTimeDiff/@localTimeDiff", "0"},
    };
    const _bstr_t untouched = m_builder.GetXML();
    for (const auto& test : cases) {
        SCOPED_TRACE(std::to_string(test.index) + " " + test.object);
        const std::string former = m_device.objects.Get("MIB", test.index);
        m_device.objects.Set("MIB", test.index, test.object);
        // A build keeps what the document already holds, so each case has to start from the
        // untouched text. Otherwise values of the case before could pass for results of this one.
        m_builder.Parse(untouched);
        EXPECT_TRUE(Build(true));
        EXPECT_EQ(Get(test.path), test.value);
        // Two objects that no case touches, to show that the damage stays where it is.
        EXPECT_EQ(Get(u"SMIB/SmAgent/T1/@t1"), "300000");
        EXPECT_EQ(Get(u"NMIB/LinkScheduleList/ListOfScheduleDescriptors/@fftypes:listCount"), "2");
        EXPECT_EQ(CheckDocument(), "");
        // Puts the object back, because the next case damages another one and expects the rest
        // intact.
        m_device.objects.Set("MIB", test.index, former);
    }
}

TEST_F(BusInformation, HoldsTheEntriesOfEveryDeviceBeforeItAnswers) {
    int reads = 0;
    m_device.onRead = [&] {
        // The first twenty reads succeed and the next one fails, so the build breaks off with part
        // of the data already fetched.
        if (++reads > 20)
            throw CBaseException(CLocation("Test"), ERROR_DEVICE_MODEL);
    };
    m_builder.ResetModified();
    EXPECT_FALSE(Build(true));
    // A build that failed must not make the document look changed, and the progress still has to
    // end at 100 so that no display is left hanging.
    EXPECT_FALSE(m_builder.IsModified());
    EXPECT_EQ(m_model.notification.TakeProgress().back(), 100);
    // The device would have said 300000 and was partly read by then, but its values go into the
    // document together or not at all.
    EXPECT_EQ(Get(u"SMIB/SmAgent/T1/@t1"), "0") << "no mixture";
    EXPECT_EQ(Get(u"SMIB/VfdList/@fftypes:listCount"), "2");
    EXPECT_EQ(Get(u"SMIB/FbSchedule/ListOfFbStartEntries/@fftypes:listCount"), "3");
    // The count comes from the capabilities here; a complete build shows two descriptors.
    EXPECT_EQ(Get(u"NMIB/LinkScheduleList/ListOfScheduleDescriptors/@fftypes:listCount"), "1");
    EXPECT_EQ(Get(u"NMIB/LinkScheduleList/ListOfScheduleDomains/@fftypes:listCount"), "1");
    EXPECT_EQ(CheckDocument(), "");
}

// The next connection goes to the address of the document.
TEST_F(BusInformation, KeepsTheAddressWhateverTheDeviceClaims) {
    // The simulated device reports node 20, so 33 can come from nowhere but the document.
    m_builder.SetNodeAddress(33);
    EXPECT_TRUE(Build(true));
    EXPECT_EQ(m_builder.GetThisNode(), 33);
    EXPECT_EQ(m_builder.GetNodeId(), 33);
}

TEST_F(BusInformation, GivesWayToChangesDuringABuild) {
    // The hook changes the address in the middle of the build, at every read. The build notices
    // that the document is no longer the one it began with and gives up, rather than writing its
    // result over the change.
    m_device.onRead = [&] { m_builder.SetNodeAddress(33); };
    EXPECT_FALSE(Build(true));
    EXPECT_EQ(m_builder.GetThisNode(), 33);
    EXPECT_EQ(m_builder.GetNodeId(), 33);
    EXPECT_EQ(Get(u"SMIB/SmAgent/T1/@t1"), "0");
}

TEST_F(BusInformation, TakesOverOnlyDocumentsWithAPlaceOnThisBus) {
    m_builder.SetNodeAddress(20);
    // The angle brackets must be escaped in the text, or the document could not be parsed by the
    // second builder below.
    m_builder.SetPdTag(u"V<1>");
    const _bstr_t text = m_builder.GetXML();
    m_builder.ResetModified();
    // Well-formed documents without a usable address are ignored, while text that is not
    // well-formed throws. In all three cases the document and its modified flag stay as they were.
    m_builder.Parse(u"<FDT/>");
    m_builder.Parse(u"<FDT><BusInformation><SlaveAddress/></BusInformation></FDT>");
    EXPECT_THROW(m_builder.Parse(u"<FDT>"), CBaseException);
    EXPECT_EQ(m_builder.GetXML(), text);
    EXPECT_FALSE(m_builder.IsModified());
    // 0x10014 would become the valid address 20 if it were cut to 16 bits, so the range has to be
    // checked before any narrowing. 0 is accepted, as the end of this test shows.
    for (const std::uint32_t address : {1u, 15u, 256u, 0x10014u})
        EXPECT_THROW(m_builder.SetNodeAddress(address), CBaseException);

    CFFBusInfoBuilder other;
    EXPECT_FALSE(other.IsEqual(m_builder));
    // The bus information is found below a foreign root element, and taking it over counts as a
    // change.
    other.Parse(u"<FDT>" + text + u"</FDT>");
    EXPECT_TRUE(other.IsEqual(m_builder));
    EXPECT_TRUE(other.IsModified());
    // A clone has a document of its own.
    const std::unique_ptr<CBusInformation> clone = m_builder.Clone();
    m_builder.SetNodeAddress(0);
    // The original has moved to address 0 by now, so the clone could not be equal if it shared the
    // document.
    EXPECT_TRUE(clone->IsEqual(other));
    EXPECT_EQ(m_builder.GetThisNode(), 0);
}

using BusInformationThreads = BusInformation;

// The alias gives the threaded tests a suite name of their own while they use the same fixture.
TEST_F(BusInformationThreads, CanBeReadAndChangedWhileItIsBuilt) {
    // The results of these builds are not checked, since an address set in the meantime rightly
    // makes a build return false.
    std::thread worker([&] {
        for (int i = 0; i < 5; ++i)
            Build(true);
    });
    for (std::uint32_t address = 16; address < 36; ++address) {
        m_builder.SetNodeAddress(address);
        // Must hold at once, even if a build is about to finish: it may not put back an older
        // address.
        EXPECT_EQ(m_builder.GetNodeId(), address);
    }
    worker.join();
    // With the other thread gone nothing interferes any more, so this build has to succeed and
    // leave a valid document.
    EXPECT_TRUE(Build(true));
    EXPECT_EQ(CheckDocument(), "");
}

// Over the bus it is the same.
TEST_F(BusInformationThreads, ComesThroughTheChannelOfTheDtm) {
    // The build over the simulated cache gives the text that the way through the channel must
    // reproduce exactly.
    ASSERT_TRUE(Build(true));
    const _bstr_t expected = m_builder.GetXML();

    // COM has to be ready before the DTM and its channel are created, and must be left after they
    // are gone, so the scope comes first.
    const ComScope com;
    DtmWithChannel dtm;
    CCommunicationProvider provider(dtm, dtm);
    provider.Initialize();
    CFFH1AccessSynchron access(provider);
    access.SetDeviceNodeId(20);
    access.RegisterVfdConnectKind(MANAGEMENT_VFD, FmsConnectKind::NmaAccess);
    CFFCommunicationService service(m_model.services, m_model.parameters, m_model.notification,
                                    m_model.userInterfaces, dtm, access);
    // A second model keeps the records of the first build out of this one, so equal texts cannot
    // come from values left behind.
    TestDeviceModel model;
    CFFMIBCache cache(model.services, model.parameters, service);
    CFFBusInfoBuilder builder;
    EXPECT_TRUE(builder.Build({m_capabilities, &cache, model.notification, model.userInterfaces}));
    EXPECT_EQ(builder.GetXML(), expected);

    dtm.TakeChannelAway();
    // With the channel gone the build fails, but the document keeps what it learned from the build
    // before.
    EXPECT_FALSE(builder.Build({m_capabilities, &cache, model.notification, model.userInterfaces}));
    EXPECT_EQ(builder.GetXML(), expected);
}

// Loaded records are kept as ordinary parameters of a data set. Entries of one table share the
// same ids, so each load replaces the entry loaded before.
TEST_F(BusInformation, KeepsManagementRecordsAsADataSet) {
    IVirtualMemory& records = m_model.parameters.GetVirtualMemory(DATA_SET_MANAGEMENT);
    const auto read = [&](std::uint32_t id) {
        return records.GetPrimitiveParameter(id).GetEngineeringValue();
    };

    m_cache.Load(ManagementTables::VCR_STATIC_ENTRY, 302);
    // 85 to 95 are not used.
    EXPECT_EQ(records.GetParameterCount(), 191 - 11);
    EXPECT_EQ(read(136), u"248");
    m_cache.Load(ManagementTables::VCR_STATIC_ENTRY, 303);
    EXPECT_EQ(read(136), u"32");
    EXPECT_EQ(read(142), u"true");
    // What does not come is not left over from another entry.
    m_device.objects.Set("MIB", 302, "32 000000F8");
    // The object now ends after two fields. Load returns just these, the second being F8 or 248.
    EXPECT_EQ(m_cache.Load(ManagementTables::VCR_STATIC_ENTRY, 302), (std::vector<_bstr_t>{u"32", u"248"}));
    // 142 was true in entry 303. The shorter entry does not contain it, so it has to fall back
    // instead of keeping the old value.
    EXPECT_EQ(read(142), u"false");

    m_device.reads.clear();
    m_cache.Load(ManagementTables::MAX_TOKEN_HOLD_TIME, 359);
    // One load of this table takes eight reads, and the last pair shows that the subindex has run
    // up to 8.
    ASSERT_EQ(m_device.reads.size(), 8);
    EXPECT_EQ(m_device.reads.back(), std::pair(std::uint16_t{359}, std::uint8_t{8}));
}

}  // namespace
