// One data set, without a working copy, that records its notices.
#pragma once

#include <gtest/gtest.h>

#include "foundation/LanguageSupport.h"
#include "tests/support/TestDeviceModel.h"

class ParameterTest : public testing::Test {
protected:
    ParameterTest() {
        memory.SetNotificationSink(&notices);
        memory.AddUserInterfaceName(u"Page");
    }

    // The stored bytes of all parameters, in hexadecimal.
    _bstr_t GetValues() { return memory.GetBuffer(VALUE_BUFFER)->ToHexText(); }
    std::vector<std::string> TakeNotices() { return notices.Take(); }

    CCommonServices services;
    RecordingUserInterfaces notices;
    CVirtualMemory memory{services, u"OnlineParameters", true};
};

// Expects the text to be taken, or to be refused with the text of a key.
inline void EnterText(CPrimitiveParameter& parameter, const _bstr_t& text, const OLECHAR* refusalKey) {
    const _bstr_t before = parameter.GetEngineeringValue();
    _bstr_t error;
    EXPECT_EQ(parameter.SetFromEngineeringValue(text, error), refusalKey == nullptr) << text;
    EXPECT_EQ(error, refusalKey != nullptr ? Translate(refusalKey) : _bstr_t()) << text;
    if (refusalKey == nullptr)
        return;
    EXPECT_EQ(parameter.GetEngineeringValue(), before) << text;
}
