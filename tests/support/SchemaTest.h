// A test with the schemas of a frame in force.
#pragma once

#include <gtest/gtest.h>

#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"

class SchemaTest : public testing::Test {
protected:
    explicit SchemaTest(const _bstr_t& folder = u"Fdt1.2.1") { UseSchemas(folder); }
    ~SchemaTest() override { GetXMLLoader().ReleaseSchemaCache(); }

    static void UseSchemas(const _bstr_t& folder) {
        GetXMLLoader().ReleaseSchemaCache();
        EXPECT_TRUE(
            GetXMLLoader().CreateSchemaCacheFromFolder(GetModuleDirectory() + u"schemas\\" + folder, true));
    }
    // The reason against the document; empty when it is valid.
    static std::string Check(const _bstr_t& document) {
        return GetXMLLoader().IsValid({}, document, true) ? "" : GetXMLLoader().GetLastErrorText().ToUtf8();
    }
};
