#include "tests/support/ParameterTest.h"

namespace {

class ParameterFactory : public ParameterTest {
protected:
    CParameterFactory m_factory{memory, &services};
};

// The stored values rely on the places in the buffer.
TEST_F(ParameterFactory, ForeignTypeCodesCreateAndReserveNothing) {
    EXPECT_EQ(m_factory.CreateNumericParameterWithDefault(1, u"A", TYPE_ENUM8, 0, 1, 1, 1), nullptr);
    EXPECT_EQ(m_factory.CreateEnumParameter(1, u"A", TYPE_UINT8), nullptr);
    EXPECT_EQ(m_factory.CreateEnumParameter(1, u"A", TYPE_INDEX8), nullptr);
    EXPECT_EQ(m_factory.CreateBitEnumParameter(1, u"A", TYPE_ENUM8), nullptr);
    EXPECT_EQ(m_factory.CreateStringParameter(1, u"A", TYPE_FF_VISIBLE_STRING, 4), nullptr);
    EXPECT_EQ(m_factory.CreateNumericParameter(1, u"A", TYPE_UINT64), nullptr);
    EXPECT_EQ(memory.GetParameterCount(), 0u);
    EXPECT_EQ(GetValues(), u"");
    EXPECT_FALSE(services.GetNameLookup().HasID(1));
}

TEST_F(ParameterFactory, DefaultsAndNamesAreInPlaceAtOnce) {
    const CNumericParameter* number =
        m_factory.CreateNumericParameterWithDefault(1, u"NUMBER", TYPE_UINT8_ALIAS, 0, 10, 0.5, 3.5);
    EXPECT_EQ(number->GetTypeCode(), TYPE_UINT8);
    EXPECT_EQ(GetValues(), u"07");

    m_factory.CreateStringParameter(2, u"OCTETS", TYPE_OCTET_STRING, 1);
    m_factory.CreateStringParameter(3, u"TEXT", TYPE_ASCII, 1);
    m_factory.CreateNumericParameter(4, u"", TYPE_UINT8);
    m_factory.CreateImageParameter(5, u"IMAGE", u"Picture.png");
    const CLookupService& names = services.GetNameLookup();
    EXPECT_EQ(names.GetIDForName(u"NUMBER"), 1u);
    EXPECT_FALSE(names.HasID(2));
    EXPECT_EQ(names.GetIDForName(u"TEXT"), 3u);
    EXPECT_FALSE(names.HasID(4));
    EXPECT_EQ(names.GetIDForName(u"IMAGE"), 5u);
}

}  // namespace
