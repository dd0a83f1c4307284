/*
 * Turns the bands of a report page into an XML data document and an XSLT style sheet that shows
 * it. TranslateNode takes one band at a time: bandFor finds or makes the band's template, then
 * translateField splits each object into a template and a piece of data. Elements that look alike
 * share a template; a different look gets a variant number, written both in the data and in the
 * match pattern. Bands have to come in page order, since open tree nodes and line counts carry
 * over. FillDataRows, stylesheetText and GetDataDocumentText belong after the last band.
 */
#include "rf/output/xhtml/xslt_writer.h"

#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/web/markup.h"
#include "rf/output/xhtml/elements.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"
#include "runtime/xml/characters.h"

#include <algorithm>

namespace {

using Text = std::u16string_view;

constexpr Text kDigits = u"0123456789";

// Compares whole trees, marks included, and the order of attributes counts. What differs by row
// must therefore be taken off before, or each row would get a template of its own.
bool looksAlike(const ShrXmlNode& one, const ShrXmlNode& other) {
    const auto isSame = [](const ShrXmlAttribute& a, const ShrXmlAttribute& b) {
        return a.value == b.value && a.name == b.name;
    };
    return one.kind == other.kind && one.name == other.name && one.value == other.value &&
           std::ranges::equal(one.attributes, other.attributes, isSame) &&
           std::ranges::equal(one.children, other.children, looksAlike);
}

// Place 0 and variant 0 add no condition, just as the data leaves those attributes out. The third
// look at place 1 gives "name[@place=1][@variant=2]". A pattern with a condition has a higher
// default priority in XSLT than the bare name.
std::u16string matchOf(Text name, int place, int variant) {
    std::u16string match(name);
    if (place)
        match += rfJoined(u"[@place=", place, u']');
    return variant ? match + rfJoined(u"[@variant=", variant, u']') : match;
}

// True when the icon is set by something other than a constant, so that its address has to travel
// with the data. A level beyond the tree's has no such icon.
bool isIconOfRow(const RFTree& tree, size_t level, bool isOpen) {
    if (level >= tree.levels.size())
        return false;
    const RFProperty& icon = isOpen ? tree.levels[level]->expandedIcon : tree.levels[level]->collapsedIcon;
    return icon && !icon->isConstant();
}

// Removes the marks from elements that are written as they are on this page.
void ResolveRowPlaceholders(ShrXmlNode& element, int row) {
    element.removeAttribute(kMarkup);
    element.removeAttribute(kBand);
    for (ShrXmlAttribute& attribute : element.attributes) {
        // The prefix goes first, so that the test for "rowno" sees the plain name.
        if (attribute.name.starts_with(kOfRow))
            attribute.name.erase(0, kOfRow.size());
        // For row 20, "{@row+2}" becomes "22". No style sheet works on this part, so the sum is
        // done here.
        if (const size_t offset = attribute.value.find(u"@row+"); attribute.name == u"rowno" && offset != Text::npos)
            attribute.value = ShrIntegerText(row + rfReadLeadingInteger(Text(attribute.value).substr(offset + 5)));
        std::erase(attribute.value, kRowMark);
    }
    for (ShrXmlNode& child : element.children)
        ResolveRowPlaceholders(child, row);
}

} // namespace

// m_stylesheet only collects the templates and these attributes; stylesheetText moves them to the
// root that is written.
RFXSLTWriter::RFXSLTWriter(const RFXHTMLGenArgs& args) : m_args(args) {
    m_stylesheet.setAttribute(u"version", u"1.0");
    m_stylesheet.setAttribute(u"xmlns:xsl", args.xslFlavourOld ? u"http://www.w3.org/TR/WD-xsl"
                                                               : u"http://www.w3.org/1999/XSL/Transform");
}

bool RFXSLTWriter::Look::isLike(const ShrXmlNode& element) const {
    return looksAlike(example.children.front(), element);
}

// Bands

RFXSLTWriter::Look& RFXSLTWriter::bandFor(const std::u16string& name, ShrXmlNode& band) {
    // The browser numbers the bands of rows.
    std::u16string id;
    if (m_line.isDetail) {
        id = band.attribute(u"id").value_or(u"");
        // Cuts the row number: "grid_detail_12" becomes "grid_detail_". An id without an
        // underscore becomes empty and is then left out.
        id.resize(id.rfind(u'_') + 1);
        band.removeAttribute(u"id");
    }
    Looks& known = m_bands[name];
    // The band has neither its objects nor its own id at this point, so rows differ here only in
    // what remains on the band element.
    const auto found = std::ranges::find_if(known, [&](const Look& look) { return look.isLike(band); });
    m_isNewBand = found == known.end();
    if (!m_isNewBand)
        return *found;

    Look& look = known.emplace_back(band, int(known.size()));
    ShrXmlNode& added = rfAddXsl(m_stylesheet, u"template", {{u"match", matchOf(name, 0, look.variant)}});
    if (m_line.isDetail) {
        const int step = std::max(m_args.rows.step, 1);
        // The place of a line on the page, from 0: with 3 rows to a line, the second line has 3.
        // Counting positions works while the rows are selected alone. With groups, row 23 on pages
        // of 10 gives 3.
        std::u16string line = step > 1 ? rfJoined(u"(position()-1)*", step) : u"position()-1";
        if (m_args.treeView)
            line = u"@row";
        else if (m_args.pagesInBrowser() && !m_args.instance->report->groups.empty())
            line = rfJoined(u"@row mod ", m_args.pageRows); // the bands of groups stand between the rows
        rfAddXsl(added, u"variable", {{u"name", u"pagerow"}, {u"select", line}});
    }
    ShrXmlNode empty(ShrXmlNode::Kind::element, u"div");
    // An empty div yields a fixed field, so copyElement treats the band's attributes as literal
    // text apart from the row marks.
    const Field plain(empty, m_args, m_line);
    look.copy = &copyElement(added, band, plain);
    // The expression is added after ProtectBraces, which would double its braces.
    if (!id.empty())
        look.copy->setAttribute(u"id", ProtectBraces({u"id", id}, plain) + u"{@row}");
    return look;
}

void RFXSLTWriter::TranslateNode(ShrXmlNode& band, const RFXSLTBand& about) {
    const bool isDetail = about.name == u"detail", isRepeated = isDetail || band.value == u"numbered";
    // The foreground uses up a number too, although it is not translated.
    const int number = isDetail ? 0 : m_bandNumber++;
    if (about.name == u"band_foreground")
        return CopyForeground(band, about.row);
    const std::u16string name = isRepeated && !isDetail ? rfJoined(u"band_", number) : about.name;
    // Set before bandFor and the fields, which read it. A row of -1 keeps tab indexes from being
    // taken.
    m_line = {about.at.value_or(-1), isDetail, isRepeated};
    m_hasShortNames = m_args.treeView && (isDetail || about.node);
    m_details += isDetail && !about.isSpare;

    // The objects leave the band before it is compared, so that their content does not make a new
    // look of it.
    std::list<ShrXmlNode> objects;
    objects.splice(objects.end(), band.children);
    band.removeAttribute(u"row");
    band.removeAttribute(kBand);
    band.value.clear();
    std::vector<ShrXmlAttribute> attributes;
    rfTakeRowAttributes(band, attributes, 0, m_args);
    m_band = &bandFor(name, band);

    if (about.hasData) {
        // Closes the nodes that do not contain this band. With three open and a depth of 1, two
        // are closed; a band without a depth closes all.
        for (; m_openNodes > about.depth.value_or(0); --m_openNodes)
            m_data.endElement();
        m_data.startElement(name);
        // A spare band has row -1, which the row range in addBandCalls leaves out, and it is not
        // counted in m_details.
        m_data.attribute(u"row", ShrIntegerText(about.isSpare ? -1 : about.row));
        if (about.node && *about.node != number)
            m_data.attribute(u"node", ShrIntegerText(*about.node));
        if (about.page) {
            m_data.attribute(u"from", ShrIntegerText(about.page->first));
            m_data.attribute(u"to", ShrIntegerText(about.page->second));
        }
        if (m_band->variant)
            m_data.attribute(u"variant", ShrIntegerText(m_band->variant));
        for (const auto& [attribute, value] : attributes)
            m_data.attribute(attribute, value);
    }
    for (ShrXmlNode& object : objects)
        translateField(object, about.hasData);
    // The element of a tree node stays open so that bands below it nest inside. A later band or
    // GetDataDocumentText closes it.
    if (about.node)
        ++m_openNodes;
    else if (about.hasData)
        m_data.endElement();
}

// What no row changes stands in the band's template.
void RFXSLTWriter::PlaceStaticElement(const ShrXmlNode& element, const Field& field) {
    // Later bands of the same look find these elements in the template already and add nothing.
    if (m_isNewBand)
        copyNode(*m_band->copy, element, field);
}

// The icons of a node that is closed, and those of an open one, have a template for each level. The style sheet shows
// all nodes closed; the script knows which are not. The leaves have theirs in their band.
bool RFXSLTWriter::BuildTreeToggleTemplate(ShrXmlNode& icon) {
    // The name ends in a word and a level: "grid_plusicon2" gives the word "plusicon2", the kind
    // "plusicon" and the level "2".
    const Text word = Text(icon.value).substr(icon.value.rfind(u'_') + 1);
    const bool isToggle = word.starts_with(u"plusicon") || word.starts_with(u"minusicon");
    const bool isOpen = word.starts_with(u"minusicon") || word.starts_with(u"expdicon");
    const bool isIcon = m_args.treeView && icon.attribute(rfJoined(kOfRow, u"id")); // else an object of such a name
    if (!isIcon || !(isToggle || isOpen || word.starts_with(u"clpsdicon")))
        return false;
    const Text kind = word.substr(0, word.find_first_of(kDigits)), level = word.substr(kind.size());
    const bool isOfRow = !isToggle && isIconOfRow(*m_args.instance->report->tree,
                                                  size_t(std::max(rfReadLeadingInteger(level) - 1, 0)), isOpen);
    // Returning false sends the icon on as an ordinary object. The band mark makes a button of it,
    // whose src is then taken into the data.
    if (m_line.isDetail && isOfRow) {
        icon.setAttribute(kBand, u"detail");
        return false;
    }

    ShrXmlNode* icons = m_isNewBand ? m_band->copy : nullptr;
    if (!m_line.isDetail) {
        const std::u16string name = rfJoined(isOpen ? u"minu" : u"plus", level);
        // Must happen before any child element is written, while the data still accepts attributes
        // for this band. The template reads the address back as an attribute named after the kind.
        if (isOfRow) // the icons come first, while the band's start is being written
            m_data.attribute(kind, icon.attribute(u"src").value_or(u""));
        // Only the closed icon is called from the band. The template for the open one is made as
        // well, but no band calls it.
        if (isToggle && !isOpen && m_isNewBand)
            rfAddXsl(*m_band->copy, u"call-template", {{u"name", name}});
        icons = addNamedTemplate(name).first;
        // The template of a level is shared by its bands, so an icon whose class is already there
        // is not added again.
        const auto hasIt = [&](const ShrXmlNode& child) {
            return child.attribute(u"class") == icon.attribute(u"class");
        };
        if (std::ranges::any_of(icons->children, hasIt))
            return true;
    }
    if (!icons)
        return true;
    std::erase_if(icon.attributes, [](const ShrXmlAttribute& attribute) {
        return attribute.name.starts_with(kOfRow) || attribute.name == u"id";
    });
    // The id and the src are set on the copy directly, since their braces are expressions and must
    // not be doubled.
    ShrXmlNode& copy = copyElement(*icons, icon, Field(icon, m_args, m_line));
    copy.setAttribute(u"id", rfJoined(m_args.objectName, u'_', word, u"_{@row}"));
    if (isOfRow)
        copy.setAttribute(u"src", rfJoined(u"{@", kind, u'}'));
    if (isToggle) {
        copy.setAttribute(u"rfnode", u"{@node}"); // the script numbers the nodes that it shows
        copy.setAttribute(u"src", isOpen ? u"{$minusicon}" : u"{$plusicon}");
    }
    return true;
}

// The foreground is written as plain XHTML and not through the style sheet. Marks and row
// expressions are therefore resolved first, with a missing row taken as 0.
void RFXSLTWriter::CopyForeground(ShrXmlNode& band, int row) {
    ResolveRowPlaceholders(band, std::max(row, 0));
    band.removeAttribute(u"row");
    m_fragment.attributes = std::move(band.attributes);
    m_fragment.children.splice(m_fragment.children.end(), band.children);
}

std::u16string RFXSLTWriter::GetFragmentText() const {
    RFMarkup text;
    if (!m_fragment.children.empty())
        rfAppendXhtml(text, m_fragment);
    return text.release();
}

void RFXSLTWriter::FillDataRows() {
    constexpr int kMostLines = 1000;
    const RFBand* summary = m_args.instance->report->summary.get();
    const bool isPadded =
        m_args.rows.first > 0 && !m_args.treeView && m_details > 0 && (!summary || summary->objects.empty());
    // With 10 rows to a page, one row to a line and 3 lines written, 7 empty lines follow. The
    // limit keeps a huge page size from filling the document.
    const int lines = isPadded ? std::min(m_args.pageRows / std::max(m_args.rows.step, 1), kMostLines) : 0;
    for (int line = m_details; line < lines; ++line) {
        m_data.startElement(u"detail");
        // Empty lines repeat the last row number. The sort by row keeps equal ones in document
        // order, so they stay behind the real rows and their positions go on counting.
        m_data.attribute(u"row", ShrIntegerText(m_args.rows.end - 1));
        m_data.endElement();
    }
}

// Objects

std::u16string RFXSLTWriter::GetShortName(const std::u16string& key) {
    // Names count up from "c1" in the order of first use, and the same key gives the same name
    // again.
    const auto [known, isNew] = m_shortNames.try_emplace(key);
    if (isNew)
        known->second = rfJoined(u'c', int(m_shortNames.size()));
    return known->second;
}

RFXSLTWriter::Look& RFXSLTWriter::FindTemplate(const Field& field, const ShrXmlNode& element,
                                               const std::u16string& name) {
    // A check box is tested for the value that the first row had, or for any other.
    const auto serves = [&](const Look& look) {
        if (!look.isLike(element))
            return false;
        // Would the look's test give this row's state? A look that tests for "Y" does not serve a
        // checked box that holds "1", so that row gets a new variant. An empty value counts as
        // unchecked where any other value checks.
        const bool holdsIt = field.value == look.testedValue;
        return field.kind != Field::Kind::checkBox ||
               field.isChosen == (look.testsForIt ? holdsIt : !holdsIt && !field.value.empty());
    };
    Looks& known = m_fields[field.place ? rfJoined(name, u' ', field.place) : name];
    if (const auto found = std::ranges::find_if(known, serves); found != known.end())
        return *found;

    Look& look = known.emplace_back(element, int(known.size()));
    look.testedValue = field.testedValue;
    look.testsForIt = field.testsForIt;
    // Set before the element is copied, because a drop-down list puts the variant into the name of
    // its options template.
    m_variant = look.variant;
    ShrXmlNode& added = rfAddXsl(m_stylesheet, u"template", {{u"match", matchOf(name, field.place, look.variant)}});
    // Receives the line from the band's call, and has to be the first child of the template.
    if (field.isOfRow)
        rfAddXsl(added, u"param", {{u"name", u"pagerow"}});
    copyNode(added, element, field);
    return look;
}

void RFXSLTWriter::translateField(ShrXmlNode& element, bool hasData) {
    using enum Field::Kind;
    // Comes before the field is made, since it may mark the icon as one that differs by row.
    if (BuildTreeToggleTemplate(element))
        return;
    // Takes the row's values out of the element. What is left is compared and copied below, so
    // this must come first.
    const Field field(element, m_args, m_line);
    if (field.kind == fixed)
        return PlaceStaticElement(element, field);

    const bool isText = field.kind == text || field.kind == textInput;
    const std::u16string name = m_hasShortNames && isText ? GetShortName(field.name) : field.name;
    // Runs for bands without data too, so that the style sheet has their templates.
    const Look& look = FindTemplate(field, element, name);
    m_band->hasFields = true;
    if (!hasData)
        return;
    m_data.startElement(name);
    if (field.place)
        m_data.attribute(u"place", ShrIntegerText(field.place));
    if (look.variant)
        m_data.attribute(u"variant", ShrIntegerText(look.variant));
    if (m_args.pagesInBrowser() && m_args.rows.step > 1 && isText &&
        (field.kind == text ? element.name != u"textarea" : element.attribute(u"readonly").has_value()))
        m_data.attribute(u"gob", u"text");
    for (const auto& [attribute, value] : field.attributes)
        m_data.attribute(attribute, value);
    // An empty value leaves no text node, and the templates test for just that with not(node()).
    if (!field.value.empty())
        m_data.text(field.value);
    for (const ShrXmlNode& node : field.markup)
        m_data.node(node);
    m_data.endElement();
}

// The documents

void RFXSLTWriter::addBandCalls(ShrXmlNode& holder) const {
    const auto call = [&](Text select) -> ShrXmlNode& {
        return rfAddXsl(holder, u"apply-templates", {{u"select", select}});
    };
    if (m_args.treeView) {
        rfAddXsl(holder, u"apply-templates");
        return;
    }
    // The script puts another row there when it turns the page.
    constexpr Text kOfPage = u"[not(@from) or (@from <= 0 and @to >= 0)]";
    // In the browser's pages, headers and background come first, then rows and the bands between
    // them in order of their row, then the footer. For a first row of 20 and pages of 10, rows 20
    // to 29 are chosen.
    std::u16string rows = u"detail";
    if (m_args.pagesInBrowser()) {
        constexpr Text kInFront = u"starts-with(name(),'band_header') or self::band_background";
        call(rfJoined(u"*[", kInFront, u']', kOfPage));
        rows = rfJoined(u"*[not(", kInFront, u" or self::band_footer)][@row >= ", m_args.rows.first, u" and @row <= ",
                        m_args.rows.first + m_args.pageRows - 1, u']');
    } else {
        call(u"*[not(self::detail)]");
    }
    // As text, row 10 would stand before row 9.
    rfAddXsl(call(rows), u"sort", {{u"select", u"@row"}, {u"data-type", u"number"}});
    if (m_args.pagesInBrowser())
        call(rfJoined(u"band_footer", kOfPage));
}

// Completes the templates and writes them, once, after the last band: it appends to the bands'
// templates and empties m_stylesheet. The tab indexes come first because they may depend on the
// final count of lines.
std::string RFXSLTWriter::stylesheetText(const ShrXmlNode& frame, const ShrXmlNode& holder) {
    for (const TabStop& stop : m_tabStops)
        addRowTests(stop);
    for (const auto& [name, looks] : m_bands)
        for (const Look& look : looks) {
            // A band without fields gets no call, which would otherwise copy stray text through
            // XSLT's built-in rules.
            if (!look.hasFields)
                continue;
            // Added last, so the fields follow the fixed elements of the band. A detail band also
            // hands on its line, because a variable is not visible in another template. In a tree,
            // bands nested in the data are kept out of their parent's element.
            ShrXmlNode& call = rfAddXsl(*look.copy, u"apply-templates");
            if (name == u"detail")
                rfAddXsl(call, u"with-param", {{u"name", u"pagerow"}, {u"select", u"$pagerow"}});
            else if (m_args.treeView)
                call.setAttribute(u"select", u"*[not(starts-with(name(),'band') or self::detail)]");
        }

    ShrXmlNode root(ShrXmlNode::Kind::element, u"xsl:stylesheet");
    root.attributes = m_stylesheet.attributes;
    // Global variables, which the toggle icons use as {$minusicon} and {$plusicon}.
    if (m_args.treeView)
        for (const auto& [name, address] : {std::pair(Text(u"minusicon"), m_args.treeViewMinusIconUrl),
                                            std::pair(Text(u"plusicon"), m_args.treeViewPlusIconUrl)})
            rfAddXsl(root, u"variable", {{u"name", name}, {u"select", rfXPathLiteral(address)}});
    ShrXmlNode empty(ShrXmlNode::Kind::element, u"div");
    const Field plain(empty, m_args, {-1, false, false});
    ShrXmlNode& top = rfAddXsl(root, u"template", {{u"match", ShrXmlName(m_args.objectName)}});
    ShrXmlNode& page = copyElement(top, frame, plain);
    // Compares addresses, so holder must be the very child of frame and not a copy. The band calls
    // take the place of its content.
    for (const ShrXmlNode& child : frame.children)
        &child == &holder ? addBandCalls(copyElement(page, holder, plain)) : copyNode(page, child, plain);
    // Moves the templates behind the one for the frame without copying them.
    root.children.splice(root.children.end(), m_stylesheet.children);

    ShrXmlWriter out({.indents = true});
    out.declaration({.encoding = u"UTF-8"});
    out.node(root);
    return out.utf8();
}

// Puts the document together from separately written parts. The root has the object's name, which
// the first template of the style sheet matches. Nodes of a tree that are still open are closed
// first, or the text would not be well-formed.
std::string RFXSLTWriter::GetDataDocumentText(Text stylesheetAddress, Text script) {
    for (; m_openNodes > 0; --m_openNodes)
        m_data.endElement();
    const std::u16string name = ShrXmlName(m_args.objectName);
    ShrXmlWriter head, tail;
    head.declaration({.encoding = u"UTF-8"});
    head.instruction(u"xml-stylesheet",
                     rfJoined(u"type=\"text/xsl\" href=\"", RFAttributeText{stylesheetAddress}, u'"'));
    // The script comes after the bands, inside the root element; an empty one leaves no trace.
    if (!script.empty())
        tail.cdata(script);
    return head.utf8() + ShrToUtf8(rfJoined(u'<', name, u'>')) + m_data.utf8() + tail.utf8() +
           ShrToUtf8(rfJoined(u"</", name, u'>'));
}
