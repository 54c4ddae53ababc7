/*
 * Drives one CDocumentation through its whole life and compares the XML it yields. Calls made
 * before InitFromTemplate are refused; afterwards variables, units, ranges and nested lists go in
 * mixed order, and the text must satisfy the fixture's Check as well as match word for word.
 */
#include "fdt/Documentation.h"
#include "tests/support/ExpectError.h"
#include "tests/support/SchemaTest.h"

namespace {

using Documentation = SchemaTest;

TEST_F(Documentation, NestsListsAndKeepsThemBeforeTheVariables) {
    CDocumentation document;
    EXPECT_EQ(document.GetXML(), u"");
    EXPECT_ERROR(document.PushVariableList(u"A"), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(document.AddDocumentVariable(u"a", u"1"), ERROR_NOT_INITIALIZED, u"");

    document.InitFromTemplate(u"T", u"N", u"V", u"1.0", u"D", u"Top");
    // Added before lists A and B but expected after both: within a list, nested lists are written
    // ahead of variables, whatever the order of the calls.
    document.AddDocumentVariable(u"first", u"1", VARIABLE_ERROR);
    // One given bound is enough for a range; the missing upper one is written with number="". The
    // unit added next still comes out ahead of the range.
    document.AddRange(u"0", u"");
    document.AddUnit(u"Nm");
    document.AddUnit(u"");
    document.PushVariableList(u"A");
    // Opening a list ends work on the variable "first", so a unit has no target until A gets a
    // variable of its own.
    EXPECT_ERROR(document.AddUnit(u"Nm"), ERROR_NOT_INITIALIZED, u"");
    document.AddDocumentVariable(u"a", u"2");
    document.AddRange(u"", u"");
    document.PopVariableList();
    document.PushVariableList(u"B");
    document.PopVariableList();
    // One pop more than there were pushes. It leaves the top list open, as "last" still lands in
    // Top.
    document.PopVariableList();
    document.AddDocumentVariable(u"last", u"3");

    const _bstr_t text = document.GetXML();
    EXPECT_EQ(Check(text), "");
    const std::string content = text.ToUtf8();
    EXPECT_NE(content.find(" title=\"T\""), std::string::npos);
    EXPECT_NE(content.find("<fdt:VersionInformation name=\"N\" vendor=\"V\" version=\"1.0\" date=\"D\"/>"),
              std::string::npos);
    EXPECT_EQ(content.substr(content.find("<DocumentVariables")),
              "<DocumentVariables fdt:name=\"Top\">"
              "<DocumentVariables fdt:name=\"A\"><DocumentVariable fdt:name=\"a\" fdt:display=\"2\"/>"
              "</DocumentVariables><DocumentVariables fdt:name=\"B\"/>"
              "<DocumentVariable fdt:name=\"first\" fdt:display=\"1\" fdt:statusFlag=\"error\">"
              "<fdt:Unit><fdt:EnumeratorVariable><fdt:Variable><fdt:EnumeratorEntry index=\"1\" name=\"Nm\"/>"
              "</fdt:Variable></fdt:EnumeratorVariable></fdt:Unit>"
              "<fdt:Ranges><fdt:Range><fdt:LowerRange><fdt:NumberData number=\"0\"/></fdt:LowerRange>"
              "<fdt:UpperRange><fdt:NumberData number=\"\"/></fdt:UpperRange></fdt:Range></fdt:Ranges>"
              "</DocumentVariable><DocumentVariable fdt:name=\"last\" fdt:display=\"3\"/>"
              "</DocumentVariables></FDT>");
}

}  // namespace
