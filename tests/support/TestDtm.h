// What a DTM offers to its device model, as far as tests ask for it.
#pragma once

#include <string>
#include <utility>

#include "fdt/IContainerServices.h"
#include "fdt/IDTMStatus.h"

// A status that puts nothing in the way of a transfer: it is online, is not busy and lets every
// condition pass. Most setters do nothing, so IsBusy stays false even after SetBusy(true), and
// IsModifiedInDevice behaves likewise.
class TestStatus : public IDTMStatus {
public:
    void SetState(DTMState, bool, const _bstr_t&) override {}
    void RecordState(DTMState, const _bstr_t&) override {}
    void TellStates() override {}
    // The one state that is kept, so a test can read afterwards what the code under test has set.
    void SetDataSetState(DataSetState state) override { m_dataSetState = state; }
    void SetIsCommunicating(bool) override {}
    DTMState GetState() override { return DTMState::Online; }
    DataSetState GetDataSetState() override { return m_dataSetState; }
    void VerifyCondition(DTMCondition) override {}
    void VerifyCondition(FdtFrameMethod) override {}
    bool IsBusy() override { return false; }
    void SetBusy(bool) override {}
    _bstr_t GetTag() override { return u"TAG"; }
    _bstr_t GetSystemTag() override { return u"SYSTEM_TAG"; }
    _bstr_t GetVersionInfo() override { return {}; }
    bool IsPrivateDialogEnabled() override { return true; }
    void CanOpenPrivateDialog(bool) override {}
    FdtVersion GetFdtVersion() override { return {}; }
    _bstr_t GetAuxiliaryText() override { return {}; }
    void SetAuxiliaryText(const _bstr_t&) override {}
    void SetIsModifiedInDevice(bool) override {}
    bool IsModifiedInDevice() override { return false; }
    _bstr_t GetLanguage() override { return {}; }

private:
    DataSetState m_dataSetState = DataSetState::Default;
};

// A frame whose user always presses the same button.
class TestContainer : public IContainerServices {
public:
    // The answer is not used up: two questions in a row get the same one, and both are recorded in
    // order.
    _bstr_t UserDialog(const _bstr_t& message) override {
        m_questions.push_back(message.ToUtf8());
        return m_answer;
    }
    // The button ok gives resultMessage='ok'. The name is inserted as it stands, so it must be
    // valid inside an XML attribute in single quotes.
    void SetPressedButton(const _bstr_t& button) {
        SetAnswer(u"<FDT><FDTUserMessageResponse resultMessage='" + button + u"'/></FDT>");
    }
    // Takes the whole reply, for tests that need one of another form than SetPressedButton builds.
    void SetAnswer(const _bstr_t& answer) { m_answer = answer; }
    std::vector<std::string> TakeQuestions() { return std::exchange(m_questions, {}); }

    bool OpenActiveXRequest(const _bstr_t&) override { return false; }
    bool CloseActiveXRequest(const _bstr_t&, bool) override { return false; }
    // Locking succeeds each time and keeps no count, so calls need not be paired here.
    bool LockDataSet() override { return true; }
    bool UnlockDataSet() override { return true; }
    ComPtr<IUnknown> GetDTMForSystemTag(const _bstr_t&) override { return {}; }
    bool ReleaseDTMForSystemTag(const _bstr_t&) override { return false; }
    bool IsProtocolRequired(const _bstr_t&, const _bstr_t&) override { return false; }
    std::vector<_bstr_t> GetLinkedDTMs(const _bstr_t&, const _bstr_t&) override { return {}; }
    ComPtr<IFdtContainer> GetContainer() override { return {}; }
    std::vector<_bstr_t> GetChildren(const _bstr_t&) override { return {}; }
    void DeleteChild(const _bstr_t&, const _bstr_t&) override {}
    _bstr_t CreateChild(const _bstr_t&, const _bstr_t&) override { return {}; }

private:
    // Holds until a test chooses a button, so a question asked before that still gets a
    // well-formed reply.
    _bstr_t m_answer = u"<FDT><FDTUserMessageResponse resultMessage='nobutton'/></FDT>";
    std::vector<std::string> m_questions;
};
