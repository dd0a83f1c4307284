/*
 * Says which attribute names the statements for web output have and which members hold them;
 * reading and writing are left to the shared codecs. Each attributes() builds its table at the
 * first call and returns the same one from then on. The kinds of published files share the rows
 * for path and base, and those without rows of their own inherit the table of RFPublishedFile.
 */
#include "rf/engine/definition/output/web_files.h"

namespace {

constexpr int32_t kUsual = -1; // leaves it to the browser

// What was not set stands as -1 for border, padding and spacing, because 0 is a real value there
// and would remove them.
constexpr RFAttribute kHtmlTable[] = {
    property<&RFHTMLTable::border>(u"border").otherwise(kUsual),
    property<&RFHTMLTable::cellPadding>(u"cellpadding").otherwise(kUsual).spelled(u"cellPadding"),
    property<&RFHTMLTable::cellSpacing>(u"cellspacing").otherwise(kUsual).spelled(u"cellSpacing"),
    property<&RFHTMLTable::generatesCss>(u"generatecss", RFExprKind::boolean).spelled(u"generateCSS"),
    property<&RFHTMLTable::isNotWrapped>(u"nowrap", RFExprKind::boolean).spelled(u"noWrap"),
    property<&RFHTMLTable::width>(u"width"),
    // Requests ask for the generated page here, not for the text of the definition.
    text<&RFHTMLTable::styleSheet>(u"stylesheet").spelled(u"styleSheet").statementOnly(),
};

constexpr RFAttribute kPublishedFile[] = {
    property<&RFPublishedFile::publishPath>(u"publishpath", RFExprKind::text).spelled(u"publishPath"),
    property<&RFPublishedFile::resourceBase>(u"resourcebase", RFExprKind::text).spelled(u"resourceBase"),
};

constexpr RFAttribute kCssGen[] = {
    property<&RFCSSGen::isForSession>(u"sessionspecific", RFExprKind::boolean).spelled(u"sessionSpecific"),
};

// Reads a number and drops it, so the member is not touched. A value that is no integer still
// fails.
constexpr RFAttributeCodec kIgnoredInteger = {
    [](RFCompileContext& context, const RFAttribute&, void*) { return context.readInteger().has_value(); }, nullptr,
    nullptr};

constexpr RFAttribute kXmlGen[] = {
    property<&RFXMLGen::isInline>(u"inline", RFExprKind::boolean),
    custom(u"paging", kIgnoredInteger).unlisted().statementOnly(), // of old definitions
};

constexpr RFAttribute kXhtmlGen[] = {property<&RFXHTMLGen::browser>(u"browser", RFExprKind::text).takesNoExpression()};

} // namespace

const RFAttributeTable& RFHTMLTable::attributes() const {
    static const RFAttributeTable table({own<RFHTMLTable>(kHtmlTable)});
    return table;
}

const RFAttributeTable& RFPublishedFile::attributes() const {
    static const RFAttributeTable table({own<RFPublishedFile>(kPublishedFile)});
    return table;
}

const RFAttributeTable& RFCSSGen::attributes() const {
    // The override replaces the table of the base class and does not add to it. The shared rows
    // therefore have to be listed again, or this statement would lose its path and base.
    static const RFAttributeTable table({own<RFPublishedFile>(kPublishedFile), own<RFCSSGen>(kCssGen)});
    return table;
}

const RFAttributeTable& RFXMLGen::attributes() const {
    static const RFAttributeTable table({own<RFPublishedFile>(kPublishedFile), own<RFXMLGen>(kXmlGen)});
    return table;
}

const RFAttributeTable& RFXHTMLGen::attributes() const {
    static const RFAttributeTable table({own<RFXHTMLGen>(kXhtmlGen)});
    return table;
}
