// The main library as engineering tools use it, with the simulated actuator on the tool's bus.
#pragma once

#include "frame/SimulatedActuator.h"
#include "tests/support/InstalledDtm.h"
#include "tests/support/TestControl.h"

// The DTM is configured for the actuator's address and not connected yet.
class DtmWithActuator : public InstalledDtm {
protected:
    explicit DtmWithActuator(const _bstr_t& folder = GetModuleDirectory(),
                             ActuatorType type = ActuatorType::FieldDiagnostics)
        : InstalledDtm(folder),
          actuator(MakeComObject<CSimulatedActuator>(type)),
          dtm(CreateConfigured(type == ActuatorType::Basic ? 1 : 0)) {
        CountEnds();
        EXPECT_TRUE(SetAddress(u"20"));
    }
    // All that the test itself holds of the DTM must be gone.
    ~DtmWithActuator() override {
        // What the test's own answers refer to has gone with its body.
        frame.ForgetAnswers();
        frame.UseSchemas(u"Fdt1.2.1");
        CountEnds();
        Disconnect();
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
        dtm.Reset();
        EXPECT_TRUE(Await([&] { return !library.IsInUse(); }));
    }

    void CountEnds() {
        frame.On("IDtmEvents::OnPreparedToReleaseCommunication", [this](FrameCall&) { ++preparedReleases; });
        for (const char* method : {"IDtmEvents::OnUploadFinished", "IDtmEvents::OnDownloadFinished"})
            frame.On(method, [this](FrameCall&) { ++ended; });
    }

    bool SetAddress(const _bstr_t& address) {
        const XMLDocumentPtr parameters = GetParameters(dtm);
        FindAddress(parameters)->setNodeValue(address);
        return Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"),
                   parameters->xml())
            .value;
    }
    _bstr_t GetAddress() { return FindAddress(GetParameters(dtm))->text(); }

    bool Connect() {
        return Ask(*dtm, &IDtm::SetCommunication, ComPtr<IFdtCommunication>(actuator.Get())).value;
    }
    // As a frame does it: asks, waits for the notice, and takes the channel away. Without one nothing
    // happens.
    void Disconnect() {
        const int before = preparedReleases;
        if (!Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value)
            return;
        EXPECT_TRUE(Await([&] { return preparedReleases != before; }));
        EXPECT_TRUE(Ask(*dtm, &IDtm::ReleaseCommunication).value);
    }

    bool Request(HRESULT (IDtmOnlineParameter::*method)(BSTR, BSTR, VARIANT_BOOL*)) {
        return Ask(*dtm.Query<IDtmOnlineParameter>(), method, _bstr_t(u"id"), _bstr_t()).value;
    }
    // The end that the frame heard of.
    std::string AwaitEnd() {
        EXPECT_TRUE(Await([&] { return ended != 0; }));
        ended = 0;
        std::string end;
        for (const std::string& call : frame.TakeCalls()) {
            if (call.find("Finished") != call.npos || call.find("OnError") != call.npos)
                end += call + ";";
        }
        return end;
    }
    std::string Transfer(HRESULT (IDtmOnlineParameter::*method)(BSTR, BSTR, VARIANT_BOOL*)) {
        EXPECT_TRUE(Request(method));
        return AwaitEnd();
    }
    _bstr_t Document(const _bstr_t& functionId) {
        return Ask(*dtm.Query<IDtmDocumentation>(), &IDtmDocumentation::GetDocumentation,
                   u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' "
                   u"xmlns:func='x-schema:DTMFunctionsSchema.xml'><FDTFunctionCall func:functionId='" +
                       functionId + u"'/></FDT>")
            .value;
    }

    // What user controls look up. Empty when there is no such item.
    _bstr_t GetItem(const _bstr_t& name) {
        const _variant_t item = Ask(*dtm.Query<IDTMBaseServices>(), &IDTMBaseServices::GetItem, name).value;
        return item.vt == VT_EMPTY ? _bstr_t() : item.ToText();
    }
    bool SetItem(const _bstr_t& name, const _variant_t& value) {
        return Ask(*dtm.Query<IDTMBaseServices>(), &IDTMBaseServices::SetItem, name, value).value;
    }

    static XMLNodePtr FindAddress(const XMLDocumentPtr& parameters) {
        return parameters->selectSingleNode(u"//fdt:DtmVariable[@name='Vfd.0.Address']")
            ->selectSingleNode(u".//fdt:NumberData/@number");
    }

    int preparedReleases = 0;
    int ended = 0;  // transfers
    const ComPtr<ComObject<CSimulatedActuator>> actuator;
    ComPtr<IDtm> dtm;
};
