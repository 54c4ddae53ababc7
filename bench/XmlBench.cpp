// Reading, selecting in and writing one large document, beside libxml2 doing the same.
#include <benchmark/benchmark.h>
#include <libxml/parser.h>
#include <libxml/xpath.h>
#include <libxml/xpathInternals.h>

#include "platform/XmlDom.h"

namespace {

// Numbered 0 to 1499, so Parameter1400, which the selections below look for, exists; with a
// smaller count they would time empty results.
constexpr int variables = 1500;  // three elements each

// The line breaks and indents between elements belong to the measured text, so both parsers also
// have to deal with white space that carries no data.
std::string DocumentText() {
    std::string text =
        "<FDT xmlns='x-schema:Parameter.xml' xmlns:fdt='x-schema:DataTypes.xml'><ExportedVariables>\n";
    for (int i = 0; i < variables; ++i) {
        const std::string number = std::to_string(i);
        text += "  <fdt:DtmVariable name='Block.0.Parameter" + number +
                "' descriptor='Torque in the opening direction'>\n    <fdt:Value>\n"
                "      <fdt:NumberData number='" +
                number + "' writeAccess='1'/>\n    </fdt:Value>\n  </fdt:DtmVariable>\n";
    }
    return text + "</ExportedVariables></FDT>";
}

// Must stand before the next constant, which is converted from it: within one source file such
// objects are initialised in the order of their definition.
const std::string utf8Text = DocumentText();
const _bstr_t text = _bstr_t::FromUtf8(utf8Text);

struct Selection {
    const char* path;
    const char* xpath;
};
// The last pair differs because XPath counts positions from one: [1401] is Parameter1400, the
// element that the platform's path writes as [1400]. XPath 1.0 also takes a name without prefix as
// one without namespace, so the default namespace of the document needs the prefix p there.
constexpr Selection selections[] = {
    {"//fdt:NumberData/@number", "//fdt:NumberData/@number"},
    {"//fdt:DtmVariable[@name='Block.0.Parameter1400']", "//fdt:DtmVariable[@name='Block.0.Parameter1400']"},
    {"/FDT/ExportedVariables/fdt:DtmVariable[1400]", "/p:FDT/p:ExportedVariables/fdt:DtmVariable[1401]"},
};

void ReadPlatform(benchmark::State& state) {
    for (auto _ : state)
        CreateDOMDocument()->loadXML(text);
}
BENCHMARK(ReadPlatform);

// The caller owns the document and frees it with xmlFreeDoc. Blank text nodes are dropped, so the
// indentation does not end up in the tree.
xmlDocPtr ReadLibxml() {
    return xmlReadMemory(utf8Text.data(), static_cast<int>(utf8Text.size()), nullptr, nullptr,
                         XML_PARSE_NOBLANKS);
}

// Freeing is part of the measured time.
void ReadLibxml2(benchmark::State& state) {
    for (auto _ : state)
        xmlFreeDoc(ReadLibxml());
}
BENCHMARK(ReadLibxml2);

// Parsing and the conversion of the path happen before the loop, so that only the selection is
// timed. Asking for the length makes the result count as used.
void SelectPlatform(benchmark::State& state) {
    const Selection& selection = selections[state.range(0)];
    const XMLDocumentPtr document = CreateDOMDocument();
    document->loadXML(text);
    const _bstr_t path = _bstr_t::FromUtf8(selection.path);
    for (auto _ : state)
        benchmark::DoNotOptimize(document->selectNodes(path)->length());
    state.SetLabel(selection.path);
}
// DenseRange includes its upper end, hence the minus one: three selections give the arguments 0, 1
// and 2.
BENCHMARK(SelectPlatform)->DenseRange(0, std::size(selections) - 1);

void SelectLibxml2(benchmark::State& state) {
    const Selection& selection = selections[state.range(0)];
    // Document and context serve all iterations. The context refers to the document and is
    // therefore freed first.
    const xmlDocPtr document = ReadLibxml();
    const xmlXPathContextPtr context = xmlXPathNewContext(document);
    xmlXPathRegisterNs(context, BAD_CAST "p", BAD_CAST "x-schema:Parameter.xml");
    xmlXPathRegisterNs(context, BAD_CAST "fdt", BAD_CAST "x-schema:DataTypes.xml");
    for (auto _ : state)
        xmlXPathFreeObject(xmlXPathEvalExpression(BAD_CAST selection.xpath, context));
    xmlXPathFreeContext(context);
    xmlFreeDoc(document);
    state.SetLabel(selection.xpath);
}
BENCHMARK(SelectLibxml2)->DenseRange(0, std::size(selections) - 1);

void WritePlatform(benchmark::State& state) {
    const XMLDocumentPtr document = CreateDOMDocument();
    document->loadXML(text);
    for (auto _ : state)
        benchmark::DoNotOptimize(document->xml().length());
}
BENCHMARK(WritePlatform);

void WriteLibxml2(benchmark::State& state) {
    const xmlDocPtr document = ReadLibxml();
    // Each dump allocates a new buffer that belongs to the caller, so it is freed within the
    // iteration and its release is timed too.
    for (auto _ : state) {
        xmlChar* written = nullptr;
        int length = 0;
        xmlDocDumpMemory(document, &written, &length);
        xmlFree(written);
    }
    xmlFreeDoc(document);
}
BENCHMARK(WriteLibxml2);

}  // namespace
