/*
 * Turns the text of a selection path into steps and filters and walks the node tree with them.
 * SelectXml parses the text into one or more paths, runs a Search for each and joins what they
 * found, sorting it where needed. Filters look below a node with the same functions that follow
 * the steps of a path. The results are plain pointers into the tree and parsed steps point into
 * the caller's prefix map, so tree and map must stay unchanged during the call.
 */
#include "platform/XmlSelection.h"

#include <algorithm>
#include <optional>
#include <span>
#include <unordered_set>

namespace {

struct Condition;

struct Step {
    bool isAttribute = false;
    bool takesAll = false;  // *
    std::u16string written;
    std::u16string base;
    const _bstr_t* namespaceURI = nullptr;  // of a prefix that is declared for selections
    std::vector<Condition> conditions;
    // Zero-based among the siblings whose name matches, so item[0] is the first item. ParseFilter
    // fills in either this or the conditions.
    std::optional<std::size_t> position;

    bool Matches(const XmlNode& node) const;
    // Counts those of one parent that have the name.
    bool Selects(XmlNode& node, std::size_t& count) const;
};
using Steps = std::span<const Step>;

struct Condition {
    std::vector<Step> steps;
    std::optional<std::u16string> value;
    bool isMissing = false;  // not(...)

    bool Holds(XmlNode& node) const;
};

struct Path {
    bool fromTop = false;
    bool anyDepth = false;
    std::size_t parents = 0;
    std::vector<Step> steps;  // none: the node itself
};

// Declared ahead because it and FollowSiblings call each other: one goes down a level, the other
// tries the step on a row of siblings. A true answer from the sink passes up through both and ends
// the walk.
template <class Sink>
bool Follow(XmlNode& node, Steps steps, const Sink& sink);

// Hands every node that the steps lead to, from these siblings on, to the sink until that answers true.
template <class Sink>
bool FollowSiblings(XmlNode* first, Steps steps, const Sink& sink) {
    const DOMNodeType type = steps.front().isAttribute ? NODE_ATTRIBUTE : NODE_ELEMENT;
    // Starts anew for each row of siblings, so a/b[0] gives the first b of each a.
    std::size_t count = 0;
    for (XmlNode* node = first; node != nullptr; node = node->Next()) {
        if (node->Type() == type && steps.front().Selects(*node, count) &&
            Follow(*node, steps.subspan(1), sink))
            return true;
    }
    return false;
}

template <class Sink>
bool Follow(XmlNode& node, Steps steps, const Sink& sink) {
    if (steps.empty())
        return sink(node);
    return FollowSiblings(steps.front().isAttribute ? node.FirstAttribute() : node.FirstChild(), steps, sink);
}

bool Step::Matches(const XmlNode& node) const {
    // An xmlns declaration is stored as an attribute, but @* passes over it.
    if (takesAll)
        return !node.IsDeclaration();
    const XmlName& name = node.Name();
    // A node that was created by its written name alone has no namespace of its own.
    if (namespaceURI == nullptr || name.NamespaceURI().empty())
        return name.Written().str() == written;
    return name.Base() == base && name.NamespaceURI() == *namespaceURI;
}

bool Step::Selects(XmlNode& node, std::size_t& count) const {
    if (!Matches(node))
        return false;
    if (position)
        return count++ == *position;
    return std::all_of(conditions.begin(), conditions.end(),
                       [&](const Condition& condition) { return condition.Holds(node); });
}

// Without a value, the first node at the end of the steps is enough. For not(@id), isMissing is
// true, so finding an id compares true with true and the condition fails.
bool Condition::Holds(XmlNode& node) const {
    const bool isFound =
        Follow(node, steps, [&](XmlNode& found) { return !value || found.Value().str() == *value; });
    return isFound != isMissing;
}

class PathParser {
public:
    PathParser(std::u16string_view text, const XmlPrefixes& prefixes)
        : m_text(text), m_rest(text), m_prefixes(prefixes) {}

    std::vector<Path> Parse();
    XmlPrefixes ParseDeclarations();

private:
    Path ParsePath();
    void ParseFilter(Step& step);
    Condition ParseCondition();
    Step ParseStep();
    std::size_t ParsePosition();
    std::u16string ParseLiteral();
    std::u16string_view TakeName();
    bool Take(std::u16string_view sign);
    void Expect(std::u16string_view sign);
    void SkipBlanks();
    [[noreturn]] void Refuse() const;

    const std::u16string_view m_text;
    std::u16string_view m_rest;
    const XmlPrefixes& m_prefixes;
};

void PathParser::Refuse() const {
    throw _com_error(E_INVALIDARG, u"This selection is not understood: " + _bstr_t(m_text.substr(0, 200)));
}

void PathParser::SkipBlanks() {
    m_rest.remove_prefix(std::min(m_rest.find_first_not_of(u" \t\r\n"), m_rest.size()));
}

// Where one sign begins another, the longer must be tried first, since / would also match the
// start of //.
bool PathParser::Take(std::u16string_view sign) {
    SkipBlanks();
    if (!m_rest.starts_with(sign))
        return false;
    m_rest.remove_prefix(sign.size());
    return true;
}

void PathParser::Expect(std::u16string_view sign) {
    if (!Take(sign))
        Refuse();
}

std::u16string_view PathParser::TakeName() {
    SkipBlanks();
    std::size_t length = 0;
    while (length < m_rest.size() && IsNameCharacter(m_rest[length]))
        ++length;
    const std::u16string_view name = m_rest.substr(0, length);
    if (name.empty() || name.front() == '.' || name.front() == '-' ||
        (name.front() >= '0' && name.front() <= '9'))
        Refuse();
    m_rest.remove_prefix(length);
    return name;
}

std::vector<Path> PathParser::Parse() {
    const bool isGrouped = Take(u"(");
    std::vector<Path> paths;
    do {
        paths.push_back(ParsePath());
    } while (Take(u"|"));
    if (isGrouped)
        Expect(u")");
    SkipBlanks();
    if (!m_rest.empty())
        Refuse();
    return paths;
}

XmlPrefixes PathParser::ParseDeclarations() {
    XmlPrefixes prefixes;
    for (SkipBlanks(); !m_rest.empty(); SkipBlanks()) {
        Expect(u"xmlns:");
        std::u16string prefix(TakeName());
        Expect(u"=");
        prefixes.insert_or_assign(std::move(prefix), ParseLiteral());
    }
    return prefixes;
}

// A path of . or .. alone returns without steps, which Follow takes as the start node itself. The
// other forms need at least one step, so Search may read steps.front() when fromTop or anyDepth is
// set.
Path PathParser::ParsePath() {
    Path path;
    if (Take(u"//")) {
        path.fromTop = path.anyDepth = true;
    } else if (Take(u"/")) {
        path.fromTop = true;
    } else if (Take(u".//")) {
        path.anyDepth = true;
    } else if (Take(u"..")) {
        path.parents = 1;
        while (Take(u"/.."))
            ++path.parents;
        if (!Take(u"/"))
            return path;
    } else if (Take(u".") && !Take(u"/")) {
        return path;
    }
    do {
        path.steps.push_back(ParseStep());
        if (!path.steps.back().isAttribute && Take(u"["))
            ParseFilter(path.steps.back());
    } while (!path.steps.back().isAttribute && Take(u"/"));
    return path;
}

Step PathParser::ParseStep() {
    Step step;
    step.isAttribute = Take(u"@");
    step.takesAll = Take(u"*");
    if (step.takesAll)
        return step;
    const std::u16string_view first = TakeName();
    step.written = first;
    if (!m_rest.starts_with(u':'))
        return step;
    m_rest.remove_prefix(1);
    step.base = TakeName();
    step.written += u':' + step.base;
    // An undeclared prefix is no error: the pointer stays null, and Matches compares the written
    // name, prefix included.
    const auto declared = m_prefixes.find(first);
    if (declared != m_prefixes.end())
        step.namespaceURI = &declared->second;
    return step;
}

void PathParser::ParseFilter(Step& step) {
    SkipBlanks();
    if (!m_rest.empty() && m_rest.front() >= '0' && m_rest.front() <= '9') {
        step.position = ParsePosition();
    } else {
        // The sign includes a blank after the word, so [@a and @b] gives two conditions while [@a
        // and@b] is refused.
        do {
            step.conditions.push_back(ParseCondition());
        } while (Take(u"and "));
    }
    Expect(u"]");
}

std::size_t PathParser::ParsePosition() {
    // More than any document has.
    constexpr std::size_t limit = 0xFFFFFFFF;
    std::size_t position = 0;
    for (; !m_rest.empty() && m_rest.front() >= '0' && m_rest.front() <= '9'; m_rest.remove_prefix(1))
        position = std::min(limit, position * 10 + (m_rest.front() - u'0'));
    return position;
}

// A comparison is read only after an attribute and outside not(...). [@a='1'] is accepted, while
// [b='1'] and [not(@a='1')] fail at the sign expected next.
Condition PathParser::ParseCondition() {
    Condition condition;
    condition.isMissing = Take(u"not(");
    do {
        condition.steps.push_back(ParseStep());
    } while (!condition.steps.back().isAttribute && Take(u"/"));
    if (condition.isMissing) {
        Expect(u")");
    } else if (condition.steps.back().isAttribute && Take(u"=")) {
        condition.value = ParseLiteral();
    }
    return condition;
}

std::u16string PathParser::ParseLiteral() {
    SkipBlanks();
    if (m_rest.empty() || (m_rest.front() != '\'' && m_rest.front() != '"'))
        Refuse();
    const OLECHAR quote = m_rest.front();
    std::u16string literal;
    // A doubled quote stands for one. With 'it''s' the first round adds it, finds a quote right
    // after the closing one and adds that; the second round adds s and returns it's.
    for (;;) {
        m_rest.remove_prefix(1);
        const std::size_t length = m_rest.find(quote);
        if (length == m_rest.npos)
            Refuse();
        literal += m_rest.substr(0, length);
        m_rest.remove_prefix(length + 1);
        if (m_rest.empty() || m_rest.front() != quote)
            return literal;
        literal += quote;
    }
}

// Finds what one path leads to.
class Search {
public:
    Search(const Path& path, bool firstOnly) : m_path(path), m_firstOnly(firstOnly) {}

    void Run(XmlNode& context);
    const std::vector<XmlNode*>& Found() const { return m_found; }
    // Matches within matches are found in another order than that of the document.
    bool IsOrdered() const { return m_isOrdered; }

private:
    bool Add(XmlNode& node);
    bool Descend(XmlNode* first);

    const Path& m_path;
    const bool m_firstOnly;
    std::vector<XmlNode*> m_found;
    bool m_isOrdered = true;
    std::size_t m_openMatches = 0;  // matches of the first step around the current place
};

bool Search::Add(XmlNode& node) {
    m_found.push_back(&node);
    return m_firstOnly;
}

void Search::Run(XmlNode& context) {
    XmlNode* start = m_path.fromTop ? &context.Top() : &context;
    // Climbing past the top leaves no start, and the path finds nothing.
    for (std::size_t i = 0; i < m_path.parents && start != nullptr; ++i)
        start = start->Parent();
    if (start == nullptr)
        return;
    const auto add = [this](XmlNode& node) { return Add(node); };
    // A tree outside its document is searched as if a document were around its top node.
    const bool isOutside = m_path.fromTop && start->Type() != NODE_DOCUMENT;
    XmlNode* first = isOutside ? start : start->FirstChild();
    // Descend sees the attributes of the elements it visits. For .//@id the start is not among
    // them, so its own attributes are tried first; a top node outside a document is visited by
    // Descend itself.
    if (!m_path.anyDepth) {
        isOutside ? FollowSiblings(first, m_path.steps, add) : Follow(*start, m_path.steps, add);
    } else if (!m_path.steps.front().isAttribute || isOutside || !Follow(*start, m_path.steps, add)) {
        Descend(first);
    }
}

// Applies the remaining steps at each match of the first. With //a/b, an outer a that holds an
// inner a with b1, followed by b2, gives b2 before b1, so a match inside a match marks the result
// as unordered.
bool Search::Descend(XmlNode* first) {
    const Steps steps = m_path.steps;
    // With a single step, or an attribute as the second, a match gives itself or its own
    // attributes, which come before whatever lies inside it.
    const bool keepsOrder = steps.size() == 1 || steps[1].isAttribute;
    const auto add = [this](XmlNode& node) { return Add(node); };
    std::size_t count = 0;
    for (XmlNode* node = first; node != nullptr; node = node->Next()) {
        if (!node->IsElement())
            continue;
        const bool isMatch = !steps.front().isAttribute && steps.front().Selects(*node, count);
        if (steps.front().isAttribute) {
            Follow(*node, steps, add);
        } else if (isMatch) {
            Follow(*node, steps.subspan(1), add);
            m_isOrdered = m_isOrdered && (keepsOrder || m_openMatches == 0);
        }
        // If order is kept, the first find is final. Otherwise the outermost match must be
        // finished, because a match nested in it may still add a node that stands earlier.
        if (m_firstOnly && keepsOrder && !m_found.empty())
            return true;
        m_openMatches += isMatch;
        const bool isDone = Descend(node->FirstChild());
        m_openMatches -= isMatch;
        if (isDone || (m_firstOnly && m_openMatches == 0 && !m_found.empty()))
            return true;
    }
    return false;
}

// Walks the whole tree once, so a node that several paths found comes out once. Attributes follow
// their element and precede its children.
void CollectInOrder(XmlNode& node, const std::unordered_set<XmlNode*>& found,
                    std::vector<XmlNode*>& ordered) {
    if (found.contains(&node))
        ordered.push_back(&node);
    for (XmlNode* attribute = node.FirstAttribute(); attribute != nullptr; attribute = attribute->Next()) {
        if (found.contains(attribute))
            ordered.push_back(attribute);
    }
    for (XmlNode* child = node.FirstChild(); child != nullptr; child = child->Next())
        CollectInOrder(*child, found, ordered);
}

}  // namespace

XmlPrefixes ParsePrefixes(std::u16string_view declarations) {
    return PathParser(declarations, {}).ParseDeclarations();
}

std::vector<XmlNode*> SelectXml(XmlNode& context, const _bstr_t& path, const XmlPrefixes& prefixes,
                                bool firstOnly) {
    std::vector<XmlNode*> found;
    bool isOrdered = true;
    // The paths outlive the parser: their steps own the names and point only to URIs in the prefix
    // map.
    for (const Path& part : PathParser(path, prefixes).Parse()) {
        Search search(part, firstOnly);
        search.Run(context);
        // Nodes of a later path may repeat or precede earlier ones, so finds from two paths get
        // sorted. Even with firstOnly the result can hold several candidates; the one wanted is at
        // the front.
        isOrdered = isOrdered && search.IsOrdered() && found.empty();
        found.insert(found.end(), search.Found().begin(), search.Found().end());
    }
    if (isOrdered || found.size() < 2)
        return found;
    std::vector<XmlNode*> ordered;
    CollectInOrder(context.Top(), {found.begin(), found.end()}, ordered);
    return ordered;
}
