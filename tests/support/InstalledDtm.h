// The main library as engineering tools use it: found through its registration, and driven through COM alone.
#pragma once

#include <gtest/gtest.h>

#include "fdt/CompanionInterfaces.h"
#include "foundation/Paths.h"
#include "frame/ServerLibrary.h"
#include "platform/Apartment.h"
#include "platform/ComCall.h"
#include "platform/Messages.h"
#include "platform/Stream.h"
#include "platform/XmlDom.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/SimulatedFrame.h"
#include "tests/support/TestRegistry.h"

class InstalledDtm : public testing::Test {
protected:
    static constexpr CLSID dtmClass = "7E5F98D0-6E2C-4090-9739-BDB3552AE239"_guid;

    explicit InstalledDtm(const _bstr_t& folder = GetModuleDirectory())
        : library(CombinePath(folder, u"Torvalink.dll")) {
        setenv("XDG_DATA_HOME", userData.Path().c_str(), 1);  // for the log
        library.Register();
        frame.UseSchemas(u"Fdt1.2.1");
    }
    // Each test loads the library anew.
    ~InstalledDtm() override { CoFreeUnusedLibraries(); }

    static ComPtr<IDtm> Create() {
        ComPtr<IDtm> dtm;
        EXPECT_EQ(S_OK, CoCreateInstance(dtmClass, dtm));
        return dtm;
    }
    // A new DTM that knows its frame, but not its device type yet.
    ComPtr<IDtm> CreateInFrame() {
        ComPtr<IDtm> dtm = Create();
        EnterFrame(dtm);
        return dtm;
    }
    void EnterFrame(const ComPtr<IDtm>& dtm) {
        EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->InitNew());
        EXPECT_TRUE(Ask(*dtm, &IDtm::Environment, _bstr_t(u"SYS"), frame.GetContainer()).value);
    }
    // A new device in the hands of a user who may do everything.
    ComPtr<IDtm> CreateConfigured(LONG deviceType = 0) {
        ComPtr<IDtm> dtm = CreateInFrame();
        EXPECT_TRUE(Ask(*dtm, &IDtm::InitNew, GetDeviceType(dtm, deviceType)).value);
        EXPECT_TRUE(Configure(dtm, u"planningEngineer"));
        return dtm;
    }
    // The device as a project has stored it.
    static ComPtr<IDtm> Open(const std::string& dataSet, const SimulatedFrame& inFrame,
                             const _bstr_t& systemTag = u"SYS") {
        ComPtr<IDtm> dtm = Create();
        EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Load(CreateStreamWith(dataSet).Get()));
        EXPECT_TRUE(Ask(*dtm, &IDtm::Environment, systemTag, inFrame.GetContainer()).value);
        EXPECT_TRUE(Configure(dtm, u"planningEngineer"));
        return dtm;
    }
    static bool Configure(const ComPtr<IDtm>& dtm, const _bstr_t& userLevel) {
        return Ask(*dtm, &IDtm::Config,
                   u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation userLevel='" +
                       userLevel + u"'/></FDT>")
            .value;
    }
    // One of those that the DTM says it serves.
    static _bstr_t GetDeviceType(const ComPtr<IDtm>& dtm, LONG number = 0) {
        const _bstr_t information =
            Ask(*dtm.Query<IDtmInformation>(), &IDtmInformation::GetInformation).value;
        const XMLDocumentPtr document = CreateDOMDocument();
        EXPECT_TRUE(document->loadXML(information));
        return document->selectNodes(u"//fdt:DtmDeviceType")->item(number)->xml();
    }
    static XMLDocumentPtr GetParameters(const ComPtr<IDtm>& dtm) {
        const XMLDocumentPtr parameters = CreateDOMDocument();
        EXPECT_TRUE(parameters->loadXML(
            Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::GetParameters, _bstr_t(u"FDT")).value));
        return parameters;
    }
    static _bstr_t GetTag(const ComPtr<IDtm>& dtm) {
        return GetParameters(dtm)->selectSingleNode(u"//DtmDevice/@fdt:tag")->text();
    }
    static bool SetTag(const ComPtr<IDtm>& dtm, const _bstr_t& tag) {
        const XMLDocumentPtr parameters = GetParameters(dtm);
        parameters->selectSingleNode(u"//DtmDevice/@fdt:tag")->setNodeValue(tag);
        return Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"),
                   parameters->xml())
            .value;
    }

    // Lets the DTM go as a frame does; nothing of it is left afterwards.
    void Release(ComPtr<IDtm>& dtm) {
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
        dtm.Reset();
        DeliverMessages();
        EXPECT_FALSE(library.IsInUse());
    }
    static void DeliverMessages() {
        MSG message;
        while (PeekMessageW(message))
            DispatchMessageW(message);
    }

    const ComScope com;
    const TestRegistry registry;
    const TemporaryFolder userData;
    const ServerLibrary library;
    SimulatedFrame frame;
};
