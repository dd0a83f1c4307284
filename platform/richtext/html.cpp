/*
 * Turns rich text into one piece of HTML with its styles written inline. The text is walked from
 * blocks down to paragraphs, runs and pictures, and each step returns its part as UTF-8 bytes for
 * the caller to join. Cells hold blocks again, so tables nest by recursion. Style declarations
 * begin with a semicolon, and the first of these is dropped when the attribute is written.
 */
#include "platform/draw/qt_shapes.h"
#include "platform/richtext/rich_text.h"
#include "platform/rows_by.h"

namespace {

constexpr CVRowsBy<CVAlignment, const char*> kAlignments({"", " align=\"right\"", " align=\"center\"",
                                                          " align=\"justify\""});
constexpr CVRowsBy<CVFontFamily, const char*> kFamilies({"", ",serif", ",sans-serif", ",monospace", ",cursive",
                                                         ",fantasy"});
constexpr std::pair<CVTextStyle, const char*> kElements[] = {
    {CVTextStyle::bold, "b"},      {CVTextStyle::italic, "i"},      {CVTextStyle::underlined, "u"},
    {CVTextStyle::struckOut, "s"}, {CVTextStyle::subscript, "sub"}, {CVTextStyle::superscript, "sup"},
};

// Twips are twentieths of a point, so 240 give 12pt. Zero gives no declaration at all.
QByteArray points(const char* property, int twips) {
    return twips == 0 ? QByteArray() : ';' + (property + (':' + QByteArray::number(twips / 20.) + "pt"));
}

QByteArray colored(const char* property, std::optional<CVColor> color) {
    return color ? ';' + (property + (':' + cvToQt(*color).name().toLatin1())) : QByteArray();
}

QByteArray styleAttribute(const QByteArray& declarations) {
    return declarations.isEmpty() ? QByteArray() : " style=\"" + declarations.mid(1) + '"';
}

QByteArray escaped(std::u16string_view text) {
    // Escaping must come first, or the tags and entities put in below would be escaped themselves.
    QByteArray html = QStringView(text).toString().toHtmlEscaped().toUtf8();
    // HTML folds neighbouring spaces into one, so the second of a pair becomes a no-break space.
    return html.replace("\n", "<br/>").replace("\t", "&#8195;").replace("  ", " &#160;");
}

QByteArray htmlOf(const CVRichPicture& picture) {
    return "<img alt=\"\"" +
           styleAttribute(points("width", picture.size.width) + points("height", picture.size.height)) +
           " src=\"data:image/" + (picture.file.starts_with("\x89") ? "png" : "jpeg") + ";base64," +
           QByteArray::fromStdString(picture.file).toBase64() + "\"/>";
}

QByteArray htmlOf(const CVRichRun& run) {
    if (run.picture)
        return htmlOf(*run.picture);
    const CVRichFormat& format = run.format;
    QByteArray html = escaped(run.text), style;
    for (const auto& [bit, element] : kElements)
        if (format.styles.has(bit))
            html = '<' + QByteArray(element) + '>' + html + "</" + element + '>';
    std::u16string face = format.face;
    // Only letters, digits, spaces and hyphens stay, so that no quote in a font name can end the
    // quoted name or the attribute.
    std::erase_if(face, [](char16_t c) { return !QChar::isLetterOrNumber(c) && c != u' ' && c != u'-'; });
    if (!face.empty())
        style = ";font-family:'" + escaped(face) + '\'' + kFamilies[format.family];
    // Ten twips are half a point: 24 half points become 240 twips and then 12pt.
    style += points("font-size", format.halfPoints * 10) + colored("color", format.color) +
             colored("background-color", format.ground);
    return style.isEmpty() ? html : "<span" + styleAttribute(style) + '>' + html + "</span>";
}

QByteArray htmlOf(const CVParagraph& paragraph) {
    const CVParagraphFormat& format = paragraph.format;
    QByteArray content = paragraph.marker.empty() ? QByteArray() : escaped(paragraph.marker + u'\t');
    for (const CVRichRun& run : paragraph.runs)
        content += htmlOf(run);
    // The margin is spelled out, as a browser would otherwise add its own space around a
    // paragraph.
    const QByteArray style = ";margin:0pt" + points("padding-left", format.leftIndent) +
                             points("padding-right", format.rightIndent) + points("text-indent", format.firstIndent) +
                             points("padding-top", format.seenBefore()) + points("padding-bottom", format.seenAfter());
    // An empty paragraph gets a line break, as it would otherwise have no line of text to give it
    // height.
    return "<p" + QByteArray(kAlignments[format.alignment]) + (format.isRightToLeft ? " dir=\"rtl\"" : "") +
           styleAttribute(style) + '>' + (content.isEmpty() ? QByteArray("<br/>") : content) + "</p>";
}

QByteArray bordersOf(CVBorderSides sides) {
    if (sides == kAllBorderSides)
        return ";border:1px solid";
    QByteArray style;
    for (const auto& [side, name] :
         {std::pair(CVBorderSide::top, "top"), std::pair(CVBorderSide::left, "left"),
          std::pair(CVBorderSide::bottom, "bottom"), std::pair(CVBorderSide::right, "right")})
        if (sides.has(side))
            style += ";border-" + QByteArray(name) + ":1px solid";
    return style;
}

QByteArray htmlOf(const std::vector<CVRichBlock>& blocks);

QByteArray htmlOfRow(const CVRichBlock& row) {
    QByteArray html = "<tr>";
    int left = row.left;
    for (const CVTableCell& cell : row.cells) {
        // A cell stores only its right edge, so its width is the distance from the edge before.
        // With a left of 0 and edges at 1440 and 4320, the widths are 72pt and 144pt.
        html += "<td" +
                styleAttribute(";vertical-align:top" + points("width", cell.right - left) + bordersOf(cell.borders) +
                               colored("border-color", cell.borderColor) + colored("background-color", cell.ground)) +
                '>';
        html += htmlOf(cell.blocks) + "</td>";
        left = cell.right;
    }
    return html + "</tr>";
}

QByteArray htmlOf(const std::vector<CVRichBlock>& blocks) {
    QByteArray html;
    bool isInTable = false;
    for (const CVRichBlock& block : blocks) {
        // A table is opened or closed where the kind of block changes, so neighbouring rows share
        // one table. A frame counts as no row: it ends an open table, and the blocks of its first
        // cell are written in its place.
        if (const bool isRow = !block.cells.empty() && !block.frame; std::exchange(isInTable, isRow) != isRow)
            html += isRow ? "<table style=\"border-collapse:collapse\">" : "</table>";
        html += block.frame ? htmlOf(block.cells.front().blocks)
                : isInTable ? htmlOfRow(block)
                            : htmlOf(block.paragraph);
    }
    return html + (isInTable ? "</table>" : "");
}

} // namespace

std::u16string CVRichText::html() const {
    return QString::fromUtf8("<div >" + htmlOf(blocks) + "</div>").toStdU16String();
}
