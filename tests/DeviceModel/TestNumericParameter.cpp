#include <cmath>

#include "tests/support/ParameterTest.h"

namespace {

constexpr const OLECHAR* OUT_OF_RANGE = u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE";

class NumericParameter : public ParameterTest {
protected:
    NumericParameter() { GetLanguageSupport().SetText(OUT_OF_RANGE, u"%g to %g"); }

    CNumericParameter& Create(std::int32_t type) {
        return *m_factory.CreateNumericParameter(++m_id, {}, type);
    }

    CParameterFactory m_factory{memory, nullptr};
    std::uint32_t m_id = 0;
};

TEST_F(NumericParameter, EveryTypeTakesItsLimitsAndRefusesMore) {
    struct Case {
        DataType type;
        const OLECHAR* minimum;
        const OLECHAR* maximum;
        const OLECHAR* tooSmall;
        const OLECHAR* tooLarge;
        const OLECHAR* bytesOfMaximum;
    };
    for (const Case& test : {
             Case{TYPE_UINT8, u"0", u"255", u"-1", u"256", u"FF"},
             Case{TYPE_UINT16, u"0", u"65535", u"-1", u"65536", u"FFFF"},
             Case{TYPE_UINT24, u"0", u"16777215", u"-1", u"16777216", u"FFFFFF"},
             Case{TYPE_UINT32, u"0", u"4294967295", u"-1", u"4294967296", u"FFFFFFFF"},
             Case{TYPE_INT8, u"-128", u"127", u"-129", u"128", u"7F"},
             Case{TYPE_INT16, u"-32768", u"32767", u"-32769", u"32768", u"FF7F"},
             Case{TYPE_INT24, u"-8388608", u"8388607", u"-8388609", u"8388608", u"FFFF7F"},
             Case{TYPE_INT32, u"-2147483648", u"2147483647", u"-2147483649", u"2147483648", u"FFFFFF7F"},
         }) {
        CNumericParameter& parameter = Create(test.type);
        const CValueWrapper& value = parameter.GetValueWrapper();
        _bstr_t error;
        for (const OLECHAR* text : {test.minimum, test.maximum}) {
            EXPECT_TRUE(parameter.SetFromEngineeringValue(text, error));
            EXPECT_EQ(parameter.GetEngineeringValue(), text);
            EXPECT_EQ(value.GetValueAsText(), text);
        }
        for (const OLECHAR* text : {test.tooSmall, test.tooLarge, u"1e300"})
            EXPECT_FALSE(parameter.SetFromEngineeringValue(text, error)) << _bstr_t(text);
        EXPECT_TRUE(GetValues().str().ends_with(test.bytesOfMaximum)) << GetValues();
        EXPECT_EQ(parameter.GetMinimumText(), test.minimum);
        EXPECT_EQ(parameter.GetMaximumText(), test.maximum);
    }
    // One behind the other, in the order of creation.
    EXPECT_EQ(GetValues().length(), 2 * (1 + 2 + 3 + 4) * 2u);
}

TEST_F(NumericParameter, TextsGoThroughRangeScalingAndFormat) {
    struct Case {
        DataType type;
        const OLECHAR* format;
        CNumericRange range;
        double factor;
        double offset;
        _bstr_t text;
        const OLECHAR* shown;  // null when the text is refused
    };
    constexpr CNumericRange any{-NumericTypes::DOUBLE_LIMIT, NumericTypes::DOUBLE_LIMIT};
    for (const Case& test : {
             Case{TYPE_UINT8, u"%u", {0, 100}, 1, 0, u"100.000004", u"100"},
             Case{TYPE_UINT8, u"%u", {0, 100}, 1, 0, u"100.0001", nullptr},
             Case{TYPE_UINT16, u"%.1f", {0, 1000}, 0.1, 0, u"12.34", u"12.3"},
             Case{TYPE_UINT16, u"%.1f", {0, 1000}, 0.1, 0, u"100.1", nullptr},
             Case{TYPE_INT16, u"%d", any, 2, 50, u"-20", u"-20"},
             Case{TYPE_INT16, u"%d", any, 0, 0, u"1", nullptr},
             Case{TYPE_INT8, u"%d", any, 1, 0, u"-2.5", u"-3"},
             Case{TYPE_UINT16, u"0x%04X", any, 1, 0, u"43981", u"0xabcd"},
             Case{TYPE_UINT8, u"%u of 5", any, 1, 0, u"3", u"3 of 5"},
             Case{TYPE_UINT32, u"%d", any, 1, 0, u"4294967295", u"4294967295"},
             Case{TYPE_INT32, u"%d", any, 1000, 0, u"3000000000", u"3000000000"},
             Case{TYPE_FLOAT, u"%.2f", any, 1, 0, u"1234.5", u"1234.50"},
             Case{TYPE_FLOAT, u"", any, 1, 0, u"2e9", u"2E+09"},
             Case{TYPE_FLOAT, u"", any, 1, 0, u"-0.001", u"0.00"},
             Case{TYPE_FLOAT, u"%d", any, 1, 0, u"7.9", u"7"},
             Case{TYPE_FLOAT, u"%.2f", any, 1, 0, u"1e39", nullptr},
             Case{TYPE_DOUBLE, u"%.3f", {-1, 1}, 1, 0, u"0.1255", u"0.126"},
         }) {
        CNumericParameter& parameter = Create(test.type);
        parameter.SetDisplayFormat(test.format);
        parameter.AddRange(test.range);
        parameter.SetFactor(test.factor);
        parameter.SetOffset(test.offset);
        _bstr_t error;
        EXPECT_EQ(parameter.SetFromEngineeringValue(test.text, error), test.shown != nullptr) << test.text;
        if (test.shown != nullptr) {
            EXPECT_EQ(parameter.GetEngineeringValue(), test.shown) << test.text;
        } else {
            EXPECT_EQ(parameter.GetValueWrapper().GetDouble(), 0) << test.text;
        }
    }
}

TEST_F(NumericParameter, RefusalsSayWhy) {
    CNumericParameter& parameter = Create(TYPE_UINT16);
    parameter.AddRange(0, 10);
    parameter.AddRange(20, 30);
    parameter.SetFactor(0.5);
    EnterText(parameter, u"12.5", nullptr);
    _bstr_t error;
    EXPECT_FALSE(parameter.SetFromEngineeringValue(u"7.5", error));
    EXPECT_EQ(error, u"0 to 5");
    for (const OLECHAR* text : {u"", u"1x", u"nan", u"inf", u"1e999"})
        EnterText(parameter, text, u"EDMERROR_INVALID_NUMBER_FORMAT");
    EXPECT_EQ(parameter.GetBoundText(1, true), u"15");
}

TEST_F(NumericParameter, NumbersThatAreNoneAreShownAndFailTheCheck) {
    CNumericParameter& parameter = Create(TYPE_FLOAT);
    const auto check = [&](float value, const OLECHAR* shown, bool isValid) {
        parameter.GetValueWrapper().SetFloat(value);
        _bstr_t error;
        EXPECT_EQ(parameter.GetEngineeringValue(), shown);
        EXPECT_EQ(parameter.CheckValue(error), isValid);
        EXPECT_EQ(error.empty(), isValid);
    };
    check(NAN, u"-/-", false);
    check(INFINITY, u">>>", false);
    check(-INFINITY, u"<<<", false);
    check(3, u"3.00", true);
    parameter.AddRange(0, 2);
    check(3.5, u"3.50", false);
}

TEST_F(NumericParameter, DefaultsOutsideTheRangeAreNotApplied) {
    CNumericParameter& parameter = Create(TYPE_UINT8);
    parameter.SetMinimum(5);
    for (const double value : {7.0, 3.0}) {
        parameter.SetDefaultValue(value);
        parameter.ApplyDefaultValue();
        EXPECT_EQ(parameter.GetValueWrapper().GetUInt8(), 7);
    }
}

TEST_F(NumericParameter, OnlyTheExactLimitsOfTheTypeCountAsSuch) {
    CNumericParameter& parameter = Create(TYPE_INT24);
    parameter.AddRange(-8388608, 8388607);
    EXPECT_TRUE(parameter.HasTypeLimitsRange());
    parameter.AddRange(0, 1);
    EXPECT_FALSE(parameter.HasTypeLimitsRange());
    parameter.SetRange({-8388608, 8388606});
    EXPECT_FALSE(parameter.HasTypeLimitsRange());
    CNumericParameter& real = Create(TYPE_FLOAT);
    real.AddRange(-3.402823466e+38, 3.402823466e+38);
    EXPECT_TRUE(real.HasTypeLimitsRange()) << "rounded";
    real.SetRange({0, 3.402823466e+38});
    EXPECT_FALSE(real.HasTypeLimitsRange());
}

TEST_F(NumericParameter, MarkerDoesNotReplaceThePreviousValue) {
    auto& parameter = dynamic_cast<CUInt8Parameter&>(Create(TYPE_UINT8));
    for (const OLECHAR* text : {u"7", u"101"})
        EnterText(parameter, text, nullptr);
    EXPECT_EQ(parameter.GetValueWrapper().GetUInt8(), NO_LIMIT);
    EXPECT_EQ(parameter.GetPreviousValue(), 7);
}

// What setters do with numbers of another form than that of the type.
TEST_F(NumericParameter, SettersKeepIgnoreOrRefuse) {
    using Setter = void (*)(CValueWrapper&);
    struct Case {
        DataType type;
        Setter set;
        std::int64_t expected;  // from 1; REFUSED when the setter throws
    };
    constexpr std::int64_t REFUSED = std::numeric_limits<std::int64_t>::min();
    for (const Case& test : {
             Case{TYPE_UINT8, [](CValueWrapper& value) { value.SetUInt32(255); }, 255},
             Case{TYPE_UINT8, [](CValueWrapper& value) { value.SetUInt32(256); }, REFUSED},
             Case{TYPE_UINT8, [](CValueWrapper& value) { value.SetInt8(-1); }, 1},
             Case{TYPE_UINT32, [](CValueWrapper& value) { value.SetUInt16(5); }, 5},
             Case{TYPE_INT8, [](CValueWrapper& value) { value.SetInt32(200); }, 1},
             Case{TYPE_INT8, [](CValueWrapper& value) { value.SetInt32(-128); }, -128},
             Case{TYPE_INT16, [](CValueWrapper& value) { value.SetUInt32(32768); }, 1},
             Case{TYPE_INT24, [](CValueWrapper& value) { value.SetInt32(8388608); }, REFUSED},
             Case{TYPE_INT24, [](CValueWrapper& value) { value.SetUInt32(4294967295); }, -1},
             Case{TYPE_INT24, [](CValueWrapper& value) { value.SetInt16(-2); }, -2},
             Case{TYPE_INT32, [](CValueWrapper& value) { value.SetUInt32(2147483648); }, REFUSED},
             Case{TYPE_FLOAT, [](CValueWrapper& value) { value.SetInt16(-300); }, -300},
         }) {
        CValueWrapper& value = Create(test.type).GetValueWrapper();
        value.SetInt8(1);
        TakeNotices();
        if (test.expected == REFUSED) {
            EXPECT_THROW(test.set(value), std::range_error);
        } else {
            test.set(value);
        }
        EXPECT_EQ(value.GetDouble(), test.expected == REFUSED ? 1 : test.expected) << test.type;
    }
    EXPECT_THROW(Create(TYPE_UINT16).GetValueWrapper().GetFloat(), std::exception);
}

}  // namespace
