// An element is first stripped of all that its row gave it, and left with marks where that stood. What remains is its
// shape; only the first of each shape becomes a template.
#include "rf/output/xhtml/xslt_writer.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/common/store/column_table.h"
#include "rf/output/web/markup.h"
#include "rf/output/xhtml/elements.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <set>

namespace {

using Text = std::u16string_view;

constexpr int kTabIndexes = 32768;
// Marks. No attribute of XML has such a name.
constexpr Text kValueHere = u"<value", kMarkupHere = u"<markup", kRowAttributes = u"<attributes", kTest = u"<test",
               kTabIndex = u"<tabindex", kUnlisted = u"<unlisted";

// The attributes that travel in the data under their own names, and the elements that they are on.
struct Carried {
    Text element, select;
};
constexpr Carried kCarried[] = {{u"a", u"@href|@target"}, {u"img", u"@src"}};
constexpr Text kCarriedByOutermost = u"@style|@readonly|@disabled";

bool isCarried(const ShrXmlNode& element, Text attribute, bool isOutermost) {
    return (isOutermost && (attribute == u"style" || attribute == u"readonly" || attribute == u"disabled")) ||
           (element.name == u"a" && (attribute == u"href" || attribute == u"target")) ||
           (element.name == u"img" && attribute == u"src");
}

// XPath has no escapes.
std::u16string literalOf(Text text) {
    if (text.find(u'\'') == text.npos)
        return rfJoined(u'\'', text, u'\'');
    if (text.find(u'"') == text.npos)
        return rfJoined(u'"', text, u'"');
    std::u16string pieces = u"concat('";
    for (const char16_t c : text)
        c == u'\'' ? pieces += u"',\"'\",'" : pieces += c;
    return pieces + u"')";
}

std::u16string testFor(Text value) {
    return u"not(@notinoption) and " + (value.empty() ? u"not(node())" : u"text()=" + literalOf(value));
}

bool isRowPlaceholder(Text value) {
    for (const Text start : {Text(u"{@row+"), Text(u"{../@row+")})
        if (value.starts_with(start) && value.size() > start.size() + 1 && value.ends_with(u'}'))
            return value.find_first_not_of(u"0123456789", start.size()) == value.size() - 1;
    return false;
}

// Only what this writer puts between braces is an expression.
std::u16string ProtectBraces(const ShrXmlAttribute& attribute) {
    if (attribute.name == u"rowno" && isRowPlaceholder(attribute.value))
        return attribute.value;
    const bool isName = attribute.name == u"name" || attribute.name == u"id" || attribute.name == u"class";
    std::u16string text;
    for (Text rest = attribute.value; !rest.empty(); rest.remove_prefix(1)) {
        const size_t end = rest.front() == kRowMark && isName ? rest.find_first_not_of(u"0123456789", 1) : rest.npos;
        if (end != rest.npos && end > 1 && rest[end] == kRowMark) {
            const Text offset = rest.substr(1, end - 1);
            text += offset == u"0" ? u"{$pagerow}" : rfJoined(u"{$pagerow+", offset, u'}');
            rest.remove_prefix(end);
        } else {
            text.append(rest.front() == u'{' || rest.front() == u'}' ? 2 : 1, rest.front());
        }
    }
    return text;
}

void appendShape(std::u16string& shape, const ShrXmlNode& node) {
    const auto add = [&](Text text) { (shape += char16_t(text.size())) += text; };
    add(node.name);
    add(node.isElement() ? Text() : node.value);
    shape += char16_t(node.attributes.size());
    for (const ShrXmlAttribute& attribute : node.attributes)
        add(attribute.name), add(attribute.value);
    shape += char16_t(node.children.size());
    for (const ShrXmlNode& child : node.children)
        appendShape(shape, child);
}

// Writes instructions of XSLT; each call of open() wants its close().
class Instructions {
public:
    explicit Instructions(ShrXmlWriter& out) : m_out(out) {}

    Instructions& open(Text name, std::initializer_list<std::pair<Text, Text>> attributes = {}) {
        m_out.startElement(rfJoined(u"xsl:", name));
        for (const auto& [attribute, value] : attributes)
            m_out.attribute(attribute, value);
        return *this;
    }
    Instructions& close() { return m_out.endElement(), *this; }
    Instructions& select(Text name, Text expression) { return open(name, {{u"select", expression}}).close(); }
    Instructions& variable(Text kind, Text name, Text value) {
        return open(kind, {{u"name", name}, {u"select", value}}).close();
    }
    void applyTemplates(Text nodes, bool withPageRow = false) {
        open(u"apply-templates", {{u"select", nodes}});
        if (withPageRow)
            variable(u"with-param", u"pagerow", u"$pagerow");
        close();
    }

    void startElement(const ShrXmlNode& element, bool isOutermost, int columns) {
        m_out.startElement(element.name);
        for (const ShrXmlAttribute& attribute : element.attributes) {
            if (attribute.name == kTabIndex)
                m_out.attribute(u"tabindex", rfJoined(u"{(", attribute.value, u"+($firstRow+$pagerow)*", columns,
                                                      u") mod ", kTabIndexes, u'}'));
            else if (!attribute.name.starts_with(u'<') && attribute.name != kWhen)
                m_out.attribute(attribute.name, ProtectBraces(attribute));
        }
        if (isOutermost)
            select(u"copy-of", kCarriedByOutermost);
        for (const Carried& carried : kCarried)
            if (carried.element == element.name)
                select(u"copy-of", carried.select);
        if (element.attribute(kRowAttributes)) {
            open(u"for-each", {{u"select", rfJoined(u"@*[starts-with(name(),'", kOfRow, u"')]")}});
            open(u"attribute", {{u"name", u"{substring-after(name(),'.')}"}}).select(u"value-of", u".").close().close();
        }
    }

    void node(const ShrXmlNode& node, bool isOutermost, int columns) {
        if (!node.isElement()) {
            node.name == kValueText ? void(select(u"value-of", u"text()")) : text(node.value);
            return;
        }
        startElement(node, isOutermost, columns);
        if (node.attribute(kValueHere))
            open(u"attribute", {{u"name", u"value"}}).select(u"value-of", u"text()").close();
        if (const auto test = node.attribute(kTest)) {
            const Text state = node.name == u"option" ? Text(u"selected") : Text(u"checked");
            open(u"if", {{u"test", *test}}).open(u"attribute", {{u"name", state}}).text(state);
            close().close();
        }
        if (node.attribute(kMarkupHere))
            select(u"copy-of", u"node()");
        for (const ShrXmlNode& child : node.children)
            this->node(child, false, columns);
        if (node.attribute(kUnlisted))
            AddUnlistedValueOption();
        close();
    }

private:
    void text(Text content) {
        open(u"text");
        m_out.text(content);
        close();
    }
    void AddUnlistedValueOption() {
        open(u"if", {{u"test", u"@notinoption"}});
        m_out.startElement(u"option");
        m_out.attribute(u"value", u"{text()}");
        m_out.attribute(u"selected", u"selected");
        select(u"value-of", u"text()").close().close();
    }

    ShrXmlWriter& m_out;
};

} // namespace

RFXSLTWriter::RFXSLTWriter(const RFXHTMLGenArgs& args) : m_args(args) {}

void RFXSLTWriter::takeAttributes(ShrXmlNode& element, bool isOutermost) {
    bool hasOwn = false;
    for (const Text mark : {u"__cvband", u"row", u"colsrc", u"visexp"})
        element.removeAttribute(mark);
    for (ShrXmlAttribute& attribute : element.attributes)
        if (attribute.name == u"src" && (attribute.value == kPlusIcon || attribute.value == kMinusIcon))
            attribute.value = attribute.value == kPlusIcon ? m_args.treeViewPlusIconUrl : m_args.treeViewMinusIconUrl;
    std::erase_if(element.attributes, [&](ShrXmlAttribute& attribute) {
        const bool isOfRow = attribute.name.starts_with(kOfRow);
        if (!isOfRow && !isCarried(element, attribute.name, isOutermost))
            return false;
        hasOwn |= isOfRow;
        if (std::ranges::count(m_attributes, attribute.name, &ShrXmlAttribute::name) == 0)
            m_attributes.push_back(std::move(attribute));
        return true;
    });
    if (hasOwn)
        element.setAttribute(kRowAttributes, {});

    // The tab index grows with the row, by the count of columns.
    const auto index = std::ranges::find(element.attributes, Text(u"tabindex"), &ShrXmlAttribute::name);
    if (index == element.attributes.end() || index->value.starts_with(u'-') || m_row < 0)
        return;
    const int64_t first = rfReadLeadingInteger(index->value) - int64_t(m_row) * m_args.instance->columns->count();
    *index = {std::u16string(kTabIndex), ShrIntegerText((first % kTabIndexes + kTabIndexes) % kTabIndexes)};
}

void RFXSLTWriter::takeChoice(ShrXmlNode& input) {
    const bool isChecked = input.attribute(u"checked").has_value();
    input.removeAttribute(u"checked");
    if (input.attribute(u"type") == u"checkbox") {
        if (isChecked)
            m_attributes.push_back({u"checked", u"checked"});
        input.setAttribute(kTest, u"@checked");
        return;
    }
    const std::u16string value(input.attribute(u"value").value_or(u""));
    input.setAttribute(kTest, testFor(value));
    m_hasRadioButtons = true;
    if (isChecked)
        m_value = value, m_hasChosen = true;
}

void RFXSLTWriter::takeList(ShrXmlNode& list) {
    list.setAttribute(kUnlisted, {});
    std::set<std::u16string> values;
    list.children.remove_if([&](ShrXmlNode& option) {
        const std::u16string value(option.attribute(u"value").value_or(u""));
        if (option.attribute(u"selected"))
            m_value = value;
        if (option.attribute(u"notinoption"))
            return m_attributes.push_back({u"notinoption", u"true"}), true;
        option.removeAttribute(u"selected");
        if (values.insert(value).second)
            option.setAttribute(kTest, testFor(value));
        return false;
    });
}

void RFXSLTWriter::takeData(ShrXmlNode& element, bool isOutermost) {
    takeAttributes(element, isOutermost);
    if (element.name == u"select")
        return takeList(element);
    if (element.attribute(kMarkup)) {
        element.removeAttribute(kMarkup);
        element.setAttribute(kMarkupHere, {});
        return m_markup.splice(m_markup.end(), element.children);
    }
    if (element.name == u"input") {
        const Text type = element.attribute(u"type").value_or(u"");
        const bool isRadioButton = type == u"radio";
        if (isRadioButton || type == u"checkbox")
            takeChoice(element);
        if (!isRadioButton) {
            m_value = element.attribute(u"value").value_or(u"");
            element.removeAttribute(u"value");
            element.setAttribute(kValueHere, {});
        }
    }
    for (ShrXmlNode& child : element.children) {
        if (child.isElement())
            takeData(child, false);
        else if (child.name == kValueText)
            m_value = std::exchange(child.value, {});
    }
}

int RFXSLTWriter::variantOf(const std::u16string& name, const ShrXmlNode& element, bool isBand) {
    m_shape.clear();
    appendShape(m_shape, element);
    auto& variants = m_variants[name];
    const auto [variant, isNew] = variants.try_emplace(m_shape, int(variants.size()));
    if (!isNew)
        return variant->second;

    const int columns = m_args.instance->columns->count();
    const std::u16string match = variant->second ? rfJoined(name, u"[@variant=", variant->second, u']') : name;
    Instructions xsl(m_templates);
    xsl.open(u"template", {{u"match", match}});
    if (isBand) {
        xsl.variable(u"variable", u"pagerow", u"sum(@at)-$firstRow");
        const auto id = element.attribute(u"id");
        ShrXmlNode copy(ShrXmlNode::Kind::element, element.name);
        copy.attributes = element.attributes;
        copy.removeAttribute(u"id");
        xsl.startElement(copy, true, columns);
        if (id) {
            xsl.open(u"attribute", {{u"name", u"id"}});
            xsl.select(u"value-of", id->ends_with(u'_') ? rfJoined(u"concat('", *id, u"',@row)") : literalOf(*id));
            xsl.close();
        }
        xsl.applyTemplates(u"*[not(@row)]", true);
        xsl.close();
        if (m_args.treeView) {
            xsl.open(u"if", {{u"test", u"contains($expanded,concat(' ',@node,' '))"}}).applyTemplates(u"*[@row]");
            xsl.close();
        }
    } else if (xsl.open(u"param", {{u"name", u"pagerow"}}).close(); const auto when = element.attribute(kWhen)) {
        const Text isOpen = u"contains($expanded,concat(' ',../@node,' '))";
        xsl.open(u"if", {{u"test", when == u"open" ? rfJoined(isOpen) : rfJoined(u"not(", isOpen, u')')}});
        xsl.node(element, true, columns);
        xsl.close();
    } else {
        xsl.node(element, true, columns);
    }
    xsl.close();
    m_templates.markup(u"\n");
    return variant->second;
}

void RFXSLTWriter::translateField(ShrXmlNode& element) {
    m_attributes.clear();
    m_value.clear();
    m_markup.clear();
    m_hasRadioButtons = m_hasChosen = false;
    takeData(element, true);
    if (m_hasRadioButtons && !m_hasChosen)
        m_attributes.push_back({u"notinoption", u"true"});
    if (const int variant = variantOf(element.value, element, false))
        m_attributes.push_back({u"variant", ShrIntegerText(variant)});
}

void RFXSLTWriter::TranslateNode(ShrXmlNode& band, const RFXSLTBand& about) {
    std::list<ShrXmlNode> fields;
    fields.splice(fields.end(), band.children);
    const auto name = std::ranges::find(band.attributes, Text(u"class"), &ShrXmlAttribute::name);
    if (name != band.attributes.end() && name->value.find(kRowMark) == name->value.npos)
        name->name = std::u16string(kOfRow) + u"class";
    if (const auto id = band.attribute(u"id"); id && band.value == u"numbered")
        band.setAttribute(u"id", std::u16string(id->substr(0, id->rfind(u'_') + 1)));
    m_row = -1;
    m_attributes.clear();
    takeAttributes(band, true);
    const int variant = variantOf(about.name, band, true);
    const auto writeAttributes = [&] {
        for (const auto& [name, value] : m_attributes)
            m_data.attribute(name, value);
    };

    if (about.hasData) {
        for (; m_openNodes > about.depth.value_or(0); --m_openNodes)
            m_data.endElement();
        m_data.startElement(about.name);
        m_data.attribute(u"row", ShrIntegerText(about.isSpare ? -1 : about.row));
        if (about.at)
            m_data.attribute(u"at", ShrIntegerText(about.isSpare ? -1 : *about.at));
        if (about.node)
            m_data.attribute(u"node", ShrIntegerText(*about.node));
        if (variant)
            m_data.attribute(u"variant", ShrIntegerText(variant));
        writeAttributes();
    }
    m_row = about.at.value_or(-1);
    m_details += about.name == u"detail";
    for (ShrXmlNode& field : fields) {
        translateField(field);
        if (!about.hasData)
            continue;
        m_data.startElement(field.value);
        writeAttributes();
        if (!m_value.empty())
            m_data.text(m_value);
        for (const ShrXmlNode& node : m_markup)
            m_data.node(node);
        m_data.endElement();
    }
    if (about.node)
        ++m_openNodes;
    else if (about.hasData)
        m_data.endElement();
}

void RFXSLTWriter::FillDataRows() {
    constexpr int kMostLines = 1000;
    const bool isPadded = m_args.rows.first > 0 && !m_args.treeView && m_details > 0;
    const int lines = isPadded ? std::min(m_args.pageRows / m_args.rows.step, kMostLines) : 0;
    for (; m_details < lines; ++m_details) {
        m_data.startElement(u"detail");
        m_data.attribute(u"row", ShrIntegerText(m_args.rows.end - 1));
        m_data.endElement();
    }
}

std::string RFXSLTWriter::stylesheetText(ShrXmlNode& frame, ShrXmlNode& holder) const {
    ShrXmlWriter out;
    Instructions xsl(out);
    out.declaration({.encoding = u"UTF-8"});
    const Text dialect =
        m_args.xslFlavourOld ? Text(u"http://www.w3.org/TR/WD-xsl") : Text(u"http://www.w3.org/1999/XSL/Transform");
    xsl.open(u"stylesheet", {{u"version", u"1.0"}, {u"xmlns:xsl", dialect}});
    xsl.open(u"output", {{u"method", u"html"}, {u"encoding", u"UTF-8"}, {u"indent", u"no"}}).close();
    xsl.variable(u"variable", u"firstRow", u"number(/*/@firstRow)");
    if (m_args.treeView)
        xsl.variable(u"variable", u"expanded", u"string(/*/@expanded)");

    xsl.open(u"template", {{u"match", u"/*"}});
    xsl.startElement(frame, true, 0);
    for (const ShrXmlNode& child : frame.children) {
        if (&child != &holder) {
            xsl.node(child, false, 0);
            continue;
        }
        xsl.startElement(holder, false, 0);
        xsl.applyTemplates(m_args.pagesInBrowser() ? rfJoined(u"*[not(@at) or (@at >= $firstRow and @at < $firstRow+",
                                                              m_args.pageRows, u")]")
                                                   : u"*");
        xsl.close();
    }
    xsl.close().close();
    out.markup(u"\n");
    return out.utf8() + m_templates.utf8() + "</xsl:stylesheet>\n";
}

std::string RFXSLTWriter::dataText(Text stylesheetAddress, Text frameStyle, const std::vector<int32_t>& openNodes,
                                   Text script) {
    for (; m_openNodes > 0; --m_openNodes)
        m_data.endElement();
    ShrXmlWriter head, tail;
    head.declaration({.encoding = u"UTF-8"});
    head.instruction(u"xml-stylesheet",
                     rfJoined(u"type=\"text/xsl\" href=\"", RFAttributeText{stylesheetAddress}, u'"'));
    head.startElement(m_args.objectName);
    head.attribute(u"firstRow", ShrIntegerText(m_args.rows.first));
    head.attribute(u"style", frameStyle);
    if (m_args.treeView) {
        RFMarkup nodes;
        for (const int32_t node : openNodes)
            nodes << u' ' << node;
        head.attribute(u"expanded", (nodes << u' ').view());
    }
    head.markup(u"\n");
    if (!script.empty())
        tail.cdata(script);
    return head.utf8() + m_data.utf8() + tail.utf8() + "</" + ShrToUtf8(m_args.objectName) + ">";
}
