/*
 * Checks loading and validating of XML texts and files, the cache of schemas behind it, and the
 * document that reports a communication error. Tests write small schemas into a temporary folder,
 * let the loader collect them, and then see whether a document passes. Failures show up in three
 * places that are checked against each other: the exception or result, the last error text kept by
 * the loader, and the captured log. One test runs loads and cache releases on several threads at
 * once.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "foundation/CommunicationError.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"
#include "tests/support/TemporaryFolder.h"

namespace {

// Allows an element E without content, and the closed model without attributes, so a='1' is what
// makes a document invalid. The file name a test chooses becomes the namespace: Own.xml is known
// as x-schema:Own.xml.
constexpr const char* schema =
    "<Schema xmlns='urn:schemas-microsoft-com:xml-data'><ElementType name='E' content='empty' "
    "model='closed'/>"
    "</Schema>";

class XMLLoaderTest : public testing::Test {
protected:
    XMLDocumentPtr Load(const _bstr_t& xml, bool validate = false) {
        return loader.LoadFromString(xml, validate, g_nullNamespaceManager);
    }

    std::ptrdiff_t CountRecords(std::string_view part) const {
        return std::ranges::count_if(
            log.Records(), [&](const std::string& record) { return record.find(part) != record.npos; });
    }

    TemporaryFolder folder;
    CXMLLoaderImpl loader;
    CapturedLog log;
};

TEST_F(XMLLoaderTest, TellsWhereATextIsWrong) {
    // An empty text fails as well, and since it comes from no file its report has no document URL.
    EXPECT_THROW(Load({}), CBaseException);
    const std::string empty = loader.GetLastErrorText().ToUtf8();
    EXPECT_TRUE(empty.starts_with("Error #: ")) << empty;
    EXPECT_EQ(empty.find("Document URL"), empty.npos);

    // The wrong end tag stands in the second line, which is the line number expected in the
    // report.
    const _bstr_t path = folder.Write("bad.xml", "<R>\n  <A></B></R>");
    EXPECT_THROW(loader.LoadFromFile(path, false, g_nullNamespaceManager), CBaseException);
    const std::string text = loader.GetLastErrorText().ToUtf8();
    EXPECT_NE(text.find("\n Line #: 2\n LinePos #: "), text.npos) << text;
    EXPECT_NE(text.find("\n Reason in File #: "), text.npos) << text;
    EXPECT_NE(text.find("\n Source Text #: "), text.npos) << text;
    EXPECT_NE(text.find("\n Document URL #: "), text.npos) << text;
    EXPECT_ERROR(loader.LoadFromFile(path, false, g_nullNamespaceManager), ERROR_INVALID_XML_FORMAT,
                 loader.GetLastErrorText());
}

TEST_F(XMLLoaderTest, ValidatesOnceThereAreSchemas) {
    const _bstr_t invalid = u"<E xmlns='x-schema:Own.xml' a='1'/>";
    // Without a cache, a request to validate does not fail. The invalid document loads and the log
    // gets one record about it.
    EXPECT_TRUE(Load(invalid, true));
    EXPECT_EQ(CountRecords("Schema cache is not available yet!"), 1);

    folder.Write("Own.xml", schema);
    // Naming the same schema twice is accepted.
    EXPECT_TRUE(loader.CreateSchemaCache(folder.DrivePath(), {u"Own.xml", u"Own.xml"}));
    // With validation off the document loads even though its schema is now known.
    EXPECT_TRUE(Load(invalid));
    EXPECT_TRUE(loader.IsValid(u"place", u"<E xmlns='x-schema:Own.xml'/>", true));
    EXPECT_FALSE(loader.IsValid(u"place", invalid, true));
    // IsValid answers false and logs the place, while Validate throws the same message followed by
    // the loader's error text.
    EXPECT_EQ(CountRecords("XML validation at -->place<-- failed!"), 1);
    EXPECT_ERROR(loader.Validate(u"place", invalid, true), ERROR_INVALID_XML_FORMAT,
                 u"XML validation at -->place<-- failed!\n" + loader.GetLastErrorText());

    loader.ReleaseSchemaCache();
    EXPECT_EQ(loader.GetLastErrorText(), u"");
    EXPECT_FALSE(loader.GetSchemaCache());
}

TEST_F(XMLLoaderTest, CollectsTheSchemasOfAFolder) {
    std::filesystem::create_directory(folder.Path() / "sub");
    // The extension is matched without regard to case, while other extensions and names with a
    // leading dot are passed over. Only the file name enters the namespace, so sub/a.xml has the
    // same one as a.xml.
    for (const char* name : {"a.xml", "B.XML", "c.xsd", ".hidden.xml", "sub/d.xml", "sub/a.xml"})
        folder.Write(name, schema);
    // A damaged schema costs one log record and does not keep the others from being collected.
    folder.Write("0damaged.xml", "<Schema");
    const auto known = [&] {
        std::string names;
        for (const char* name : {"a.xml", "B.XML", "c.xsd", ".hidden.xml", "d.xml", "0damaged.xml"}) {
            if (loader.GetSchemaCache()->contains(_bstr_t::FromUtf8(std::string("x-schema:") + name)))
                names += std::string(name) + " ";
        }
        return names;
    };
    EXPECT_TRUE(loader.CreateSchemaCacheFromFolder(folder.DrivePath(), false));
    EXPECT_EQ(known(), "a.xml B.XML ");
    EXPECT_EQ(CountRecords("Level: 1"), 1);
    EXPECT_EQ(CountRecords("0damaged.xml cannot be used"), 1);
    // The folder brings nothing new a second time, so the result is false. With subfolders
    // included d.xml is added and the result is true.
    EXPECT_FALSE(loader.CreateSchemaCacheFromFolder(folder.DrivePath(), false));
    EXPECT_TRUE(loader.CreateSchemaCacheFromFolder(folder.DrivePath(), true));
    EXPECT_EQ(known(), "a.xml B.XML d.xml ");
    EXPECT_FALSE(loader.CreateSchemaCacheFromFolder(folder.DrivePath("missing"), true));
}

TEST_F(XMLLoaderTest, EntersAFolderOnce) {
    std::filesystem::create_directory(folder.Path() / "sub");
    // One link leads back to the folder that contains it and the other to itself. A walk that
    // followed them blindly would not come to an end.
    std::filesystem::create_directory_symlink(folder.Path(), folder.Path() / "sub" / "back");
    std::filesystem::create_symlink("itself", folder.Path() / "itself");
    folder.Write("sub/own.xml", schema);
    EXPECT_TRUE(loader.CreateSchemaCacheFromFolder(folder.DrivePath(), true));
    EXPECT_TRUE(loader.GetSchemaCache()->contains(u"x-schema:own.xml"));
}

TEST_F(XMLLoaderTest, ReadsASchemaLaterThatCouldNotBeRead) {
    folder.Write("Own.xml", "");
    // The empty file is no usable schema, so nothing is collected and validation fails. Once the
    // file has content, the next validation succeeds without the cache being created again.
    EXPECT_FALSE(loader.CreateSchemaCacheFromFolder(folder.DrivePath(), true));
    EXPECT_FALSE(loader.IsValid({}, u"<E xmlns='x-schema:Own.xml'/>", true));
    folder.Write("Own.xml", schema);
    EXPECT_TRUE(loader.IsValid({}, u"<E xmlns='x-schema:Own.xml'/>", true));
    EXPECT_FALSE(loader.IsValid({}, u"<E xmlns='x-schema:Own.xml' a='1'/>", true));
}

TEST_F(XMLLoaderTest, NamesNamespacesForSelections) {
    const _bstr_t xml = u"<f:R xmlns:f='x-schema:FDTDataTypesSchema.xml'/>";
    EXPECT_FALSE(Load(xml)->selectSingleNode(u"//fdt:R"));
    // The manager now binds f to another URI than the document does. The selection still finds the
    // root, because fdt is matched by its URI and not by the prefix the document uses.
    g_fdtCommonNamespaceManager.AddNamespace(u"f", u"urn:other");
    const XMLDocumentPtr document = loader.LoadFromString(xml, false, g_fdtCommonNamespaceManager);
    EXPECT_TRUE(document->selectSingleNode(u"//fdt:R"));
    loader.CheckNamespace(document, u"x-schema:FDTDataTypesSchema.xml");
    EXPECT_ERROR(loader.CheckNamespace(document, u"urn:none"), ERROR_INVALID_XML_FORMAT, u"urn:none");
    EXPECT_THROW(loader.CheckNamespace(nullptr, u"urn:none"), _com_error);
}

TEST_F(XMLLoaderTest, TextsNeverReadFiles) {
    folder.Write("secret.txt", "secret");
    const _bstr_t xml = _bstr_t::FromUtf8("<!DOCTYPE R [<!ENTITY e SYSTEM '" +
                                          (folder.Path() / "secret.txt").string() + "'>]><R>&e;</R>");
    // Even with externals switched on, a document given as text must not pull in the file its
    // entity names. Refusing it is fine too; if it loads, its text has to be empty.
    loader.SetResolveExternals(true);
    for (const bool validate : {false, true}) {
        if (loader.IsValid({}, xml, validate)) {
            EXPECT_EQ(Load(xml, validate)->text(), u"");
        }
    }
}

TEST(XMLLoaderThreadsTest, SchemasMayGoWhileOthersLoad) {
    const TemporaryFolder folder;
    folder.Write("Own.xml", schema);
    CXMLLoaderImpl loader;
    CapturedLog log;
    // Declared last, so the threads are joined before the log, the loader and the folder they use
    // are destroyed.
    std::vector<std::jthread> threads;
    for (int number = 0; number < 3; ++number) {
        threads.emplace_back([&] {
            // Has to hold even just after a release, so a missing schema must be found again
            // during the check.
            for (int round = 0; round < 100; ++round)
                EXPECT_TRUE(loader.IsValid({}, u"<E xmlns='x-schema:Own.xml'/>", true));
        });
    }
    for (int round = 0; round < 50; ++round) {
        loader.ReleaseSchemaCache();
        loader.CreateSchemaCacheFromFolder(folder.DrivePath(), true);
    }
}

TEST(CommunicationErrorTest, WritesAndRecognisesTheDocument) {
    // Empty arguments leave out their attributes, and the tag is escaped.
    const _bstr_t xml = CreateCommunicationErrorXML(2, u"P<101>", {}, {}, {});
    EXPECT_EQ(GetXMLLoader().LoadFromString(xml, false, g_nullNamespaceManager)->documentElement()->xml(),
              u"<FDT><CommunicationError xmlns=\"x-schema:FDTDataTypesSchema.xml\" "
              u"communicationError=\"noConnection\" tag=\"P&lt;101&gt;\"/></FDT>");
    EXPECT_TRUE(ContainsCommunicationError(xml));
    // The element name alone is not enough: without the namespace the document is not recognised.
    EXPECT_FALSE(ContainsCommunicationError(u"<FDT><CommunicationError/></FDT>"));

    const _bstr_t full = CreateCommunicationErrorXML(1, u"T", u"5", u"why", u"x-schema:Own.xml");
    EXPECT_NE(full.str().find(u"<FDT xmlns=\"x-schema:Own.xml\">"), _bstr_t::npos);
    EXPECT_NE(full.str().find(u"tag=\"T\" errorCode=\"5\" descriptor=\"why\""), _bstr_t::npos);
}

}  // namespace
