// The templates of objects: a copy of the first element, in which the data of any row takes the place of the first's.
#include "rf/output/xhtml/xslt_writer.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/web/markup.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"

#include <algorithm>
#include <set>

namespace {

using Text = std::u16string_view;

// Must equal the constant of the same name in xslt_fields.cpp. The index of the first line is
// reduced there by the modulus with which it is counted up here.
constexpr int kTabIndexes = 32768;

// Returns what follows the plus sign, closing brace included: "{@row+12}" gives "12}". Without
// digits, or with anything after the brace, the value is ordinary text and gives nothing.
std::optional<Text> rowPlaceholder(Text value) {
    for (const Text start : {Text(u"{@row+"), Text(u"{../@row+")}) {
        if (!value.starts_with(start))
            continue;
        const Text rest = value.substr(start.size());
        if (rest.size() > 1 && rest.find_first_not_of(u"0123456789") == rest.size() - 1 && rest.ends_with(u'}'))
            return rest;
    }
    return std::nullopt;
}

// A style sheet loses blanks that stand alone.
void addLiteral(ShrXmlNode& to, Text text) {
    if (!text.empty())
        (ShrIsXmlBlank(text) ? rfAddXsl(to, u"text") : to).addText(text);
}

void addAttribute(ShrXmlNode& to, Text name, Text select) {
    rfAddXsl(rfAddXsl(to, u"attribute", {{u"name", name}}), u"value-of", {{u"select", select}});
}

void addState(ShrXmlNode& to, Text state, Text test) {
    rfAddXsl(rfAddXsl(to, u"if", {{u"test", test}}), u"attribute", {{u"name", state}}).addText(state);
}

// An empty value is written to the data as no text at all, and comparing a missing text node with
// '' is false in XPath. Hence the test for a node without content, which looks at the context node
// and not at the subject.
std::u16string testFor(Text subject, Text value) {
    return value.empty() ? u"not(node())" : rfJoined(subject, u'=', rfXPathLiteral(value));
}

void AddWithParam(ShrXmlNode& call, Text name, Text select) {
    rfAddXsl(call, u"with-param", {{u"name", name}, {u"select", select}});
}

void AddRowTest(ShrXmlNode& to, Text variable, int row, Text text) {
    rfAddXsl(to, u"if", {{u"test", rfJoined(variable, u'=', row)}}).addText(text);
}

// The option for a value that is not in the list.
void AddUnlistedValueOption(ShrXmlNode& to, Text isUnlisted, Text value) {
    ShrXmlNode& option = rfAddXsl(to, u"if", {{u"test", rfJoined(isUnlisted, u"='true'")}}).addElement(u"option");
    option.setAttribute(u"value", rfJoined(u'{', value, u'}')).setAttribute(u"selected", u"selected");
    rfAddXsl(option, u"value-of", {{u"select", value}});
}

} // namespace

std::u16string rfXPathLiteral(Text text) {
    if (text.find(u'\'') == text.npos)
        return rfJoined(u'\'', text, u'\'');
    if (text.find(u'"') == text.npos)
        return rfJoined(u'"', text, u'"');
    // XPath 1.0 has no escape for quotes inside a literal. With both sorts in it, a'b"c becomes
    // concat('a',"'",'b"c').
    std::u16string pieces = u"concat('";
    for (const char16_t c : text)
        c == u'\'' ? pieces += u"',\"'\",'" : pieces += c;
    return pieces + u"')";
}

ShrXmlNode& rfAddXsl(ShrXmlNode& to, Text instruction, std::initializer_list<std::pair<Text, Text>> attributes) {
    ShrXmlNode& added = to.addElement(rfJoined(u"xsl:", instruction));
    for (const auto& [name, value] : attributes)
        added.setAttribute(name, value);
    return added;
}

// Only what this writer puts between braces is an expression.
std::u16string RFXSLTWriter::ProtectBraces(const ShrXmlAttribute& attribute, const Field& field) const {
    // The context node decides the path to the row. A fixed element is written in the template of
    // the band, which has @row itself; a field's template runs on a child of the band's element.
    if (const auto offset = attribute.name == u"rowno" ? rowPlaceholder(attribute.value) : std::nullopt)
        return rfJoined(field.kind == Field::Kind::fixed ? u"{@row+" : u"{../@row+", *offset);
    const bool isName = attribute.name == u"name" || attribute.name == u"id" || attribute.name == u"class";
    // The rows of a tree share their names. But radio buttons are grouped by name, and events of a button need the row.
    const bool isNumbered = !m_args.treeView || field.mayDiffer ||
                            (field.kind == Field::Kind::radioButtons && attribute.name == u"name") ||
                            (field.kind == Field::Kind::button && attribute.name != u"class");
    std::u16string text;
    for (Text rest = attribute.value; !rest.empty(); rest.remove_prefix(1)) {
        const size_t end = rest.front() == kRowMark && isName ? rest.find_first_not_of(u"0123456789", 1) : rest.npos;
        // Without digits and a closing mark this is plain text. Braces are doubled, because a
        // single one would start an expression in an attribute of the style sheet.
        if (end == rest.npos || end == 1 || rest[end] != kRowMark) {
            text.append(rest.front() == u'{' || rest.front() == u'}' ? 2 : 1, rest.front());
            continue;
        }
        const Text place = rest.substr(1, end - 1);
        // A name that ends in "_" and the marked place 1 becomes "_{$pagerow+1}". If rows share
        // names, the place is dropped together with the underscore before it.
        if (isNumbered)
            text += place == u"0" ? u"{$pagerow}" : rfJoined(u"{$pagerow+", place, u'}');
        else if (text.ends_with(u'_'))
            text.pop_back();
        // Stops at the closing mark, which the loop's own step then removes.
        rest.remove_prefix(end);
    }
    return text;
}

ShrXmlNode& RFXSLTWriter::copyElement(ShrXmlNode& to, const ShrXmlNode& element, const Field& field) const {
    ShrXmlNode& copy = to.addElement(element.name);
    for (const ShrXmlAttribute& attribute : element.attributes) {
        const Text name = attribute.name;
        // Names that start with '<' are marks for the builders and must not reach the style sheet,
        // where they would not be well-formed.
        if (!name.starts_with(u'<') && name != u"colsrc" && name != u"visexp")
            copy.setAttribute(name.substr(name.starts_with(kOfRow) ? kOfRow.size() : 0),
                              ProtectBraces(attribute, field));
    }
    if (const auto prefix = element.attribute(kRowAttributes)) {
        // Puts the row's own attributes back at run time: "x1.style" in the data becomes "style"
        // here. It has to come before any child of the copy, since XSLT 1.0 adds no attribute to
        // an element that already has content.
        ShrXmlNode& each =
            rfAddXsl(copy, u"for-each", {{u"select", rfJoined(u"@*[starts-with(name(),'", *prefix, u"')]")}});
        addAttribute(each, u"{substring-after(name(),'.')}", u".");
    }
    return copy;
}

// Copies a node into a template and puts an instruction wherever the field's value belongs. Fixed
// content is copied literally. Select and input elements are handed to their builders, which
// finish them, so their children are not visited here.
void RFXSLTWriter::copyNode(ShrXmlNode& to, const ShrXmlNode& node, const Field& field) {
    using enum Field::Kind;
    if (!node.isElement()) {
        if (node.name == kValueText && field.kind != fixed)
            rfAddXsl(to, u"value-of", {{u"select", u"text()"}});
        else
            addLiteral(to, node.value);
        return;
    }
    ShrXmlNode& copy = copyElement(to, node, field);
    if (field.kind != fixed) {
        if (node.name == u"select")
            return BuildDropDownTemplate(copy, node, field);
        if (node.name == u"input")
            return field.kind == radioButtons ? BuildRadioButtonTemplate(copy, node, field)
                   : field.kind == checkBox   ? BuildCheckBoxTemplate(copy, node, field)
                                              : BuildTextInputTemplate(copy, node, field);
        // Adds an attribute, so it has to stay ahead of the content that follows.
        addTabIndex(copy, node, field);
        if (node.name == u"a")
            BuildAnchorTemplate(copy, node, field);
        if (node.name == u"img" && field.kind == button)
            rfAddXsl(copy, u"copy-of", {{u"select", u"@src"}});
        // The children of such an element were moved to the data when the field was made, so the
        // loop below finds none and the copied nodes are its only content.
        if (node.attribute(kMarkupHere))
            rfAddXsl(copy, u"copy-of", {{u"select", u"node()"}});
    }
    for (const ShrXmlNode& child : node.children)
        copyNode(copy, child, field);
}

void RFXSLTWriter::BuildTextInputTemplate(ShrXmlNode& input, const ShrXmlNode& source, const Field& field) {
    addAttribute(input, u"value", u"text()");
    addTabIndex(input, source, field);
}

void RFXSLTWriter::BuildCheckBoxTemplate(ShrXmlNode& input, const ShrXmlNode& source, const Field& field) {
    BuildTextInputTemplate(input, source, field);
    // With "Y" as the value to test for, the box is checked by text()='Y'. With "N" as the value
    // of an unchecked box it is text()!='N', which is false for a row without text, so an empty
    // box stays unchecked.
    addState(input, u"checked",
             field.testsForIt ? testFor(u"text()", field.testedValue)
                              : u"text()!=" + rfXPathLiteral(field.testedValue));
}

void RFXSLTWriter::BuildRadioButtonTemplate(ShrXmlNode& input, const ShrXmlNode& source, const Field& field) {
    addTabIndex(input, source, field);
    // Each button compares the row's value with its own; the field holds just one value for the
    // whole group.
    if (!source.attribute(kUntested))
        addState(input, u"checked", testFor(u"text()", source.attribute(u"value").value_or(u"")));
}

// The rows share one list of options.
void RFXSLTWriter::BuildDropDownTemplate(ShrXmlNode& list, const ShrXmlNode& source, const Field& field) {
    addTabIndex(list, source, field);
    ShrXmlNode* holder = &list;
    Text value = u"text()", isUnlisted = u"@notinoption";
    if (field.isOfRow) {
        // The variant is part of the name because another look of the object may have other
        // options. FindTemplate sets m_variant before it copies the element.
        std::u16string name = field.name + u"_option";
        if (m_variant)
            name += rfJoined(u'_', m_variant);
        ShrXmlNode& call = rfAddXsl(list, u"call-template", {{u"name", name}});
        // A call does not change the context node, so the test for an empty value still works
        // inside the named template. The two expressions are passed as parameters.
        AddWithParam(call, u"elect", value);
        AddWithParam(call, u"notinoption", isUnlisted);
        // If the template is known, its options are complete and the call alone is enough.
        const auto [options, isNew] = addNamedTemplate(name);
        if (!isNew)
            return;
        holder = options;
        // Parameters have to be the first children of a template.
        rfAddXsl(*holder, u"param", {{u"name", u"elect"}});
        rfAddXsl(*holder, u"param", {{u"name", u"notinoption"}});
        value = u"$elect";
        isUnlisted = u"$notinoption";
    }

    std::set<Text> values;
    const auto AddOptionWithSelectedTest = [&](ShrXmlNode& option, Text data) {
        // The set holds views into the source's attributes, which outlive it. Only the first
        // option with a given value gets the test.
        if (values.insert(data).second) // the browser would choose the last of several
            addState(option, u"selected", testFor(value, data));
    };
    for (const ShrXmlNode& option : source.children) {
        ShrXmlNode& copy = copyElement(*holder, option, field);
        AddOptionWithSelectedTest(copy, option.attribute(u"value").value_or(u""));
        for (const ShrXmlNode& word : option.children)
            addLiteral(copy, word.value);
    }
    AddUnlistedValueOption(*holder, isUnlisted, value);
    // For an empty value the browser would otherwise show the first option as if it were chosen.
    if (!values.contains(u""))
        AddOptionWithSelectedTest(holder->addElement(u"option").setAttribute(u"value", u""), u"");
}

// The address of a link that stands there once may hold its text, which other pages change.
void RFXSLTWriter::BuildAnchorTemplate(ShrXmlNode& anchor, const ShrXmlNode& source, const Field& field) const {
    if (m_line.isRepeated) {
        // Both attributes were taken to the data when the field was made, so each row brings its
        // own.
        rfAddXsl(anchor, u"copy-of", {{u"select", u"@href|@target"}});
        return;
    }
    const Text address = source.attribute(u"href").value_or(u"");
    // Looks for the value right behind an equals sign. In "p?id=42&x=1" with the value 42, the
    // parts are "p?id=", the row's text and "&x=1". Without a match the address stays literal.
    const size_t at = field.value.empty() ? address.npos : address.find(u'=' + field.value);
    if (at == address.npos || at == 0)
        return;
    // The literal attribute gives way to an instruction. Its parts come from the source and not
    // from the copy, since braces have no meaning in the content of xsl:attribute and must not be
    // doubled.
    anchor.removeAttribute(u"href");
    ShrXmlNode& target = rfAddXsl(anchor, u"attribute", {{u"name", u"href"}});
    addLiteral(target, address.substr(0, at + 1));
    rfAddXsl(target, u"value-of", {{u"select", u"text()"}});
    addLiteral(target, address.substr(at + 1 + field.value.size()));
}

// Radio buttons share theirs.
void RFXSLTWriter::addTabIndex(ShrXmlNode& control, const ShrXmlNode& source, const Field& field) {
    if (!source.attribute(kTabIndexHere) || m_args.treeView || !field.tabIndex)
        return;
    ShrXmlNode& attribute = rfAddXsl(control, u"attribute", {{u"name", u"tabindex"}});
    // The content is filled in by addRowTests when the style sheet is written, because the number
    // of lines may not be known before.
    if (field.kind != Field::Kind::radioButtons)
        return m_tabStops.push_back({&attribute, *field.tabIndex, u"$pagerow"});
    // A named template does not see the caller's $pagerow, so the row is passed as $tabrow. The
    // first button makes the template; the others just call it.
    const std::u16string name = field.name + (field.place ? rfJoined(u"_tabindex_", field.place) : u"_tabindex");
    AddWithParam(rfAddXsl(attribute, u"call-template", {{u"name", name}}), u"tabrow", u"$pagerow");
    if (const auto [shared, isNew] = addNamedTemplate(name); isNew) {
        rfAddXsl(*shared, u"param", {{u"name", u"tabrow"}});
        m_tabStops.push_back({shared, *field.tabIndex, u"$tabrow"});
    }
}

// A case for each line of a full page. Where a page has very many, browsers would compare each line with all others.
void RFXSLTWriter::addRowTests(const TabStop& stop) const {
    constexpr int kMostCases = 100;
    const int step = std::max(m_args.rows.step, 1), columns = m_args.instance->columns->count();
    // Without a page size, the lines written so far stand for the page. That is why this must run
    // after the last band.
    const int rows = m_args.pageRows > 0 ? m_args.pageRows : m_details * step;
    if (rows > kMostCases * step) {
        // One expression replaces the cases, such as (3+$pagerow*4) mod 32768.
        rfAddXsl(*stop.holder, u"value-of",
                 {{u"select", rfJoined(u'(', stop.first, u'+', stop.row, u'*', columns, u") mod ", kTabIndexes)}});
        return;
    }
    // The steps match the values that $pagerow takes. With a step of 2, 4 columns and a first
    // index of 3, the cases are 0 for 3, 2 for 11, 4 for 19. The product is taken in 64 bits so
    // that it cannot overflow.
    for (int row = 0; row < rows; row += step)
        AddRowTest(*stop.holder, stop.row, row, ShrIntegerText((stop.first + int64_t(row) * columns) % kTabIndexes));
}

// Named templates stand before the template that wants them first.
std::pair<ShrXmlNode*, bool> RFXSLTWriter::addNamedTemplate(const std::u16string& name) {
    // The map keeps pointers into the list of templates, which stay valid while others are added.
    const auto [known, isNew] = m_named.try_emplace(name);
    if (isNew) {
        auto& templates = m_stylesheet.children;
        // Inserts before the last template, so at least one must already be there. Callers reach
        // this only after bandFor or FindTemplate has added theirs.
        known->second = &*templates.emplace(std::prev(templates.end()), ShrXmlNode::Kind::element, u"xsl:template");
        known->second->setAttribute(u"name", name);
    }
    return {known->second, isNew};
}
