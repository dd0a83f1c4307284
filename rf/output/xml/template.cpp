/*
 * Reads an XML template, or takes the default one, into a tree of items that says what each node
 * writes and where rows repeat. The Reader first converts the parsed nodes, finds the bands and
 * reports doubtful spellings. The tree is then settled, which fixes band levels and prefixes and
 * reads the templates of nested reports, each through the same constructor. Schema types and the
 * header count come last, as they build on the bands.
 */
#include "rf/output/xml/template.h"

#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/xml/template_language.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"
#include "runtime/xml/parser.h"

#include <algorithm>

namespace {

using Kind = RFXMLItem::Kind;

class Reader {
public:
    explicit Reader(const RFXMLExportContext& context)
        : m_instance(context.instance), m_headsGroups(rfXmlHeadsGroups(context)) {}

    // isInBand tells whether this node or one around it already belongs to a band; it decides
    // which markers count and how CDATA is read.
    RFXMLItem item(const ShrXmlNode& node, bool isInBand) const {
        RFXMLItem made{node.kind, node.name, valueOf(node, isInBand)};
        const bool isRoot = node.parent->kind == Kind::document;
        // The root keeps all its attributes, band markers included.
        for (const ShrXmlAttribute& attribute : node.attributes)
            if (isRoot || !isDropped(attribute, isInBand))
                made.attributes.push_back({attribute.name, attributeValue(attribute)});
        for (const ShrXmlNode& child : node.children) {
            // The first child that begins a band opens it for all that follow: in a, b, c with the
            // marker on b, the band starts at 1 and c is in it too.
            if (made.bandStart == RFXMLItem::kNoBand && beginsBand(child, isInBand))
                made.bandStart = made.children.size();
            made.children.push_back(item(child, isInBand || made.bandStart != RFXMLItem::kNoBand));
        }
        return made;
    }

private:
    // Without groups, only the rows repeat.
    bool beginsBand(const ShrXmlNode& node, bool isInBand) const {
        // With groups, bands may nest and either marker opens one. Without them only "detail"
        // does, and only outside a band, so there is a single level.
        return m_headsGroups ? std::ranges::any_of(node.attributes, rfXmlIsBandMarker)
                             : !isInBand && node.attribute(kBandAttribute) == u"detail";
    }

    bool isDropped(const ShrXmlAttribute& attribute, bool isInBand) const {
        // Without groups, a "group" marker inside the band is not an instruction and is written
        // like other attributes; outside the band it is dropped.
        return rfXmlIsBandMarker(attribute) && (m_headsGroups || !isInBand || attribute.value == u"detail");
    }

    RFXMLValue marked(std::u16string_view text) const {
        const std::optional<std::u16string_view> expression = rfXmlExpressionIn(text);
        if (!expression)
            return RFXMLValue::ofLiteral(text);
        tellFault(*expression);
        return RFXMLValue::ofExpression(m_instance, *expression);
    }

    // Only tells the user; the caller goes on with the expression all the same.
    void tellFault(std::u16string_view expression) const {
        if (const std::u16string fault = rfExprRemark(m_instance, expression); !fault.empty())
            rfTellDoubt(m_instance, u"The XML template has the expression " + ShrNamed(expression) +
                                        u", which does not compile, and is written as it stands." + fault);
    }

    RFXMLValue attributeValue(const ShrXmlAttribute& attribute) const {
        const std::u16string_view text = attribute.value;
        // The name of an object goes before a marked expression, and text that is neither is
        // written literally. The two doubts after it concern such literal text: a band value that
        // is no marker, and a column name that no object shows.
        const std::optional<RFXMLValue> object = RFXMLValue::ofObject(m_instance, text);
        if (object)
            tellCapitals(text, u"~~t'" + std::u16string(ShrTrim(text)) + u"'");
        else if (attribute.name == kBandAttribute && !rfXmlIsBandMarker(attribute))
            rfTellDoubt(m_instance, u"The XML template has " + attribute.name + u"=" + ShrNamed(text) +
                                        u". It is \"detail\" for what stands once for each row, or \"group\".");
        else if (std::ranges::count(m_instance.columns->columns, text, &RFColumnDef::name) > 0)
            rfTellDoubt(m_instance, u"The XML template has " + attribute.name + u"=" + ShrNamed(text) +
                                        u", and no object shows that column, so the word itself is written. For the "
                                        u"value write ~~t" +
                                        std::u16string(text) + u".");
        return object ? *object : marked(text);
    }

    // "VAT" may be meant as a text where a column is called "vat".
    void tellCapitals(std::u16string_view written, const std::u16string& asText) const {
        const std::u16string_view text = ShrTrim(written);
        // Only text with a capital letter is in doubt. A parenthesis or quote means that an
        // expression was intended, so it is left alone.
        if (text != ShrLower(text) && text.find_first_of(u"('\"") == text.npos)
            rfTellDoubt(m_instance, u"The XML template has " + ShrNamed(text) + u", and gets the value of " +
                                        ShrNamed(ShrLower(text)) + u" there. For the text itself write " + asText +
                                        u", for the value small letters.");
    }

    void tellMisspelt(std::u16string_view text) const {
        if (text.ends_with(u')') && rfIsPlainName(text.substr(0, text.find(u'(')))) // such as strng(born, 'yyyy')
            return tellFault(text);
        // Very short words resemble too many names to be worth a guess.
        if (!rfIsPlainName(text) || text.size() < 3)
            return;
        ShrGuess guess(text);
        for (const RFColumnDef& column : m_instance.columns->columns)
            if (column.name.size() + 1 >= text.size() && column.name.size() <= text.size() + 1)
                guess.consider(column.name);
        if (!guess.word().empty())
            rfTellDoubt(m_instance, u"The XML template has the text " + ShrNamed(text) + guess.endOfSentence());
    }

    // CDATA outside the bands of a report with groups is always taken as an expression; elsewhere
    // it must be marked as one. Comments and instructions keep their text.
    RFXMLValue valueOf(const ShrXmlNode& node, bool isInBand) const {
        if (node.kind == Kind::cdata)
            return m_headsGroups && !isInBand ? RFXMLValue::ofExpression(m_instance, node.value) : marked(node.value);
        if (node.kind != Kind::text)
            return RFXMLValue::ofLiteral(node.value);
        const std::optional<RFXMLValue> object = RFXMLValue::ofObject(m_instance, node.value);
        // Plain text is tried as an object and then as an expression. If it still ends as a
        // literal, it may be a misspelt column, so that is checked; otherwise its capitals are.
        const RFXMLValue value = object ? *object : RFXMLValue::ofExpression(m_instance, node.value);
        if (value.kind != RFXMLValue::Kind::literal)
            tellCapitals(node.value, u"'" + std::u16string(ShrTrim(node.value)) + u"'");
        else
            tellMisspelt(ShrTrim(node.value));
        return value;
    }

    RFInstance& m_instance;
    const bool m_headsGroups;
};

// A nested report brings its own template, but stands under the schema of the document.
void readNested(const RFXMLExportContext& outer, RFXMLValue& value, bool isQualified) {
    // If the name is not that of a nested report, or the report has no child, the value is left as
    // it was.
    RFReportGob* object = rfAsNestedReport(outer.instance.report->FindObjectByName(value.text));
    RFInstance* child = object ? object->child() : nullptr;
    if (!child)
        return;
    value.childNumber = object->childNumber();
    // Captures values rather than the outer context, because a crosstab keeps this function in
    // readAgain, where it can be called after the outer context is gone.
    const auto read = [name = object->dataObject, metadata = outer.metadata, uri = outer.namespaceUri,
                       prefix = isQualified ? outer.prefix : u""](RFInstance& instance) {
        RFXMLExportContext context(instance);
        if (context.templateName.empty())
            context.templateName = name;
        // Must be set before the template is constructed: the constructor consults it for
        // prefixes, and the choice of types to know that it does not see all rows.
        context.isNested = true;
        context.metadata = metadata;
        context.namespaceUri = uri;
        context.prefix = prefix;
        return std::make_shared<const RFXMLReadTemplate>(context);
    };
    if (child->presentation == RFPresentation::crosstab)
        value.readAgain = read;
    value.nested = read(*child);
}

// Looks for values that are columns themselves, in the item, its attributes and everything below;
// computed fields and expressions do not count.
bool readsColumns(const RFXMLItem& item) {
    const auto isOfRow = [](const RFXMLValue& value) { return value.kind == RFXMLValue::Kind::column; };
    return isOfRow(item.value) || std::ranges::any_of(item.attributes, isOfRow, &RFXMLItem::Attribute::value) ||
           std::ranges::any_of(item.children, readsColumns);
}

// Without groups, the elements that stand once get no prefix.
void settle(const RFXMLExportContext& context, RFXMLItem& element, int bandsAround, bool isQualified) {
    // An element without a band has a bandStart beyond its children, and a subspan must not begin
    // past the end.
    const auto inBand = std::span(element.children).subspan(std::min(element.bandStart, element.children.size()));
    // A band with another inside is numbered by its depth, from 1 for the outermost; the innermost
    // goes with every row. So of two nested bands the outer gets level 1 and the inner kEveryRow,
    // which an element without a band gets as well.
    element.bandLevel = std::ranges::any_of(inBand, &RFXMLItem::holdsBand) ? bandsAround + 1 : RFXMLItem::kEveryRow;
    for (size_t i = 0; i < element.children.size(); ++i) {
        RFXMLItem& child = element.children[i];
        const int bands = bandsAround + (i >= element.bandStart);
        element.holdsText |= child.isText() && !child.isNested();
        if (child.isNested())
            readNested(context, child.value, isQualified);
        if (child.kind != Kind::element)
            continue;
        // With the prefix x and no groups, a title before the band stays "title", while a row in
        // it becomes "x:row". The answer is handed down, so a nested report in an unprefixed
        // element gets no prefix either.
        const bool qualifies = bands > 0 || context.isNested || rfXmlHeadsGroups(context);
        if (qualifies)
            child.name = context.qualified(child.name);
        settle(context, child, bands, qualifies);
    }
}

} // namespace

bool RFXMLItem::holdsBand() const {
    return bandStart != kNoBand || std::ranges::any_of(children, &RFXMLItem::holdsBand);
}

// Null as well for an element with several children, even if all are text, and for one that holds
// a nested report.
const RFXMLValue* RFXMLItem::onlyText() const {
    return children.size() == 1 && children[0].kind == Kind::text && !children[0].isNested() ? &children[0].value
                                                                                             : nullptr;
}

bool rfXmlHeadsGroups(const RFXMLExportContext& context) {
    return context.headGroups && !context.instance.report->groups.empty();
}

RFXMLReadTemplate::RFXMLReadTemplate(const RFXMLExportContext& context) {
    if (context.templateXml.empty()) {
        declaration = {u"1.0", std::u16string(kDefaultXmlEncoding), u"no"};
        root = rfXmlDefaultTemplate(context);
    } else {
        const ShrParsedXml parsed = ShrParseXml(context.templateXml);
        // A template that does not parse ends the export with the parser's message; nothing falls
        // back to the default.
        if (!parsed)
            throw RFXMLFailure{u"The XML template '" + context.templateName + u"': " + parsed.error->text()};
        declaration = parsed.document.declaration;
        type = parsed.document.type;
        const Reader reader(context);
        // The element at the top becomes the root, and what stands beside it, such as comments, is
        // kept as remarks in order.
        for (const ShrXmlNode& node : parsed.document.top->children)
            (node.isElement() ? root : remarks.emplace_back()) = reader.item(node, false);
        // Without a band nothing repeats, so this is told only if there are further rows and the
        // template reads a column.
        if (context.instance.columns->primary.rowCount() > 1 && !root.holdsBand() && readsColumns(root))
            rfTellDoubt(context.instance,
                        u"The XML template writes the first row alone. Write __cvband=\"detail\" into "
                        u"the element that shall stand once for each row.");
    }
    // The encoding of the context goes over the one that the template declares.
    if (context.hasTemplate)
        declaration.encoding = context.encoding;
    settle(context, root, 0, true);
    if (context.hasSchema())
        rfXmlChooseTypes(context, root);

    if (rfXmlHeadsGroups(context) && root.holdsBand()) {
        // With title, list and footer, where the list holds the band, the header is title and
        // list, so 2. If the root's own band starts at or before that child, or no child holds
        // one, all children count. The check above rules out a root without bands, so the count
        // never exceeds the children.
        const auto holder = size_t(std::ranges::find_if(root.children, &RFXMLItem::holdsBand) - root.children.begin());
        headerCount = holder < root.bandStart ? holder + 1 : root.children.size();
    }
}
