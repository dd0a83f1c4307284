/*
 * Builds the definition of a report page as text. Bands, groups, objects and settings are
 * collected in strings of their own, and page() joins them in a fixed order, so calls of different
 * kinds may be mixed, while objects keep the order of their calls. Positions are mirrored, moved
 * by the edge and converted to the page's units at the moment an object is written. Changing the
 * margins, the orientation or the mirroring afterwards would therefore leave earlier objects where
 * they were.
 */
#include "rf/gen/pages/writer.h"

#include "platform/printing/printers.h"
#include "runtime/text/text.h"

#include <unicode/ulocdata.h>

#include <algorithm>
#include <cmath>

namespace {

constexpr int kLetter = 1, kA4 = 9;
constexpr int kFine = 7200; // pixels per inch: hundredths of a point

// The usual paper size in the user's country.
int userPaper() {
    // Found once and kept for the life of the program, so a later change of the default locale has
    // no effect.
    static const int paper = [] {
        // ICU gives sizes in millimetres. Letter is 279 high and A4 297, so the height alone tells
        // them apart.
        constexpr int kLetterHeight = 279;
        const std::string_view locale = uloc_getDefault();
        int32_t height = 0, width = 0;
        UErrorCode status = U_ZERO_ERROR;
        ulocdata_getPaperSize(locale.data(), &height, &width, &status);
        // ICU reports a system without a chosen language as "en_US_POSIX", which would otherwise
        // count as the United States and get Letter.
        const bool hasCountry = locale.find("POSIX") == locale.npos;
        return hasCountry && U_SUCCESS(status) && height == kLetterHeight ? kLetter : kA4;
    }();
    return paper;
}

std::u16string attribute(std::u16string_view name, int64_t number) {
    return u" " + std::u16string(name) + u"=\"" + ShrIntegerText(number) + u"\"";
}

// Colours of the desktop fit a dark theme, too.
std::u16string attribute(std::u16string_view name, CVSystemColor color) {
    constexpr int64_t kSystemColor = 0x08000000;
    return attribute(name, kSystemColor + int(color));
}

// By these names the program finds what its window does not show.
std::u16string nameOnSheet(std::u16string_view name, int sheet) {
    // The first sheet keeps the plain name; the next ones become "rowframe_page_1",
    // "rowframe_page_2".
    return u" name=" + std::u16string(name) + (sheet > 0 ? u"_" + ShrIntegerText(sheet) : u"");
}

// "'' + page()" and "pagecount() + ''"
std::u16string withoutEmptyTexts(std::u16string expression) {
    constexpr std::u16string_view kBegin = u"'' + ", kEnd = u" + ''";
    if (expression.starts_with(kBegin))
        expression.erase(0, kBegin.size());
    if (expression.ends_with(kEnd))
        expression.erase(expression.size() - kEnd.size());
    return expression;
}

} // namespace

std::u16string rfWithNumbers(std::u16string_view words, std::u16string_view first, std::u16string_view second) {
    std::u16string text(words);
    // The search goes on behind the number just inserted, so a "#" within it is not taken for the
    // second place. If the words have fewer places than numbers, the remaining numbers are
    // dropped.
    size_t place = 0;
    for (const std::u16string_view number : {first, second})
        if ((place = text.find(u'#', place)) != text.npos)
            text.replace(place, 1, number), place += number.size();
    return text;
}

std::u16string rfQuotedAttribute(std::u16string_view name, std::u16string_view value) {
    return u" " + std::u16string(name) + u"=\"" + rfSyntaxGenEscaped(value) + u"\"";
}

std::u16string rfFormatAttribute(std::u16string_view format) {
    std::u16string text = rfQuotedAttribute(u"format", format);
    // Only after the escaping, which therefore never sees this tilde. Only the first tab is
    // replaced.
    if (const size_t tab = text.find(u'\t'); tab != text.npos)
        text.replace(tab, 1, u"~t");
    return text;
}

int64_t RFPageWriter::length(double points) {
    // 72 points are an inch, or 2540 units: 36 points give 1270. The result is rounded, so
    // points() may not return exactly the same value.
    return std::lround(points * 2540 / 72);
}

// A code for which cvPaperSize knows no size, gives way to the user's usual paper. The page stands
// upright until turn() says otherwise, unless an orientation was wished.
RFPageWriter::RFPageWriter(std::u16string_view face, bool isFromRight, std::u16string table, const RFWishedPaper& paper)
    : face(face), isFromRight(isFromRight), table(std::move(table)), m_wished(paper),
      m_paper(cvPaperSize(paper.code, kFine, kFine) ? paper.code : userPaper()),
      m_isLandscape(paper.isLandscape.value_or(false)) {}

double RFPageWriter::room(bool isLandscape) const {
    const CVSize upright = cvPaperSize(m_paper, kFine, kFine).value_or(CVSize());
    const double width = m_wished.width.value_or((isLandscape ? upright.height : upright.width) / 100.0);
    // The edge counts as part of the usual left margin, but comes on top of a wished one, and each
    // newspaper column loses it once more below. With a width of 600, a margin of 40, an edge of
    // 10 and one column, 600 - 30 - 40 - 10 leaves 520.
    const double inside = width - m_wished.left.value_or(margin - edge) - m_wished.right.value_or(margin);
    return inside / m_wished.columns - edge;
}

void RFPageWriter::turn(bool isLandscape) {
    // A wished orientation wins over what the rows need. As room() depends on it, widths measured
    // before this call may no longer fit.
    m_isLandscape = m_wished.isLandscape.value_or(isLandscape);
}

void RFPageWriter::band(std::u16string_view name, double height, std::u16string_view more) {
    // `more` goes in before the bracket unchanged, so it has to bring its own leading blank.
    m_bands +=
        u"\r\n" + std::u16string(name) + u"(height=" + ShrIntegerText(length(height)) + std::u16string(more) + u")";
}

void RFPageWriter::group(int level, std::u16string_view by, double header, double trailer, std::u16string_view order) {
    m_groups += u"\r\ngroup(level=" + ShrIntegerText(level) + u" by=(\"" + std::u16string(by) + u"\")" +
                (order.empty() ? u"" : rfQuotedAttribute(u"sort", order)) + u" header.height=" +
                ShrIntegerText(length(header)) + u" header.height.autosize=yes trailer.height=" +
                ShrIntegerText(length(trailer)) + u" trailer.height.autosize=yes)";
}

double RFPageWriter::leftOf(double x, double width) const {
    // In a mirrored width of 500, an object at 20 that is 100 wide moves to 380, which leaves the
    // same 20 free at its right. A report that mirrors itself gets the unmirrored place, or it
    // would be turned twice.
    return !isFromRight || isTurnedWhole ? x : (mirroredWidth > 0 ? mirroredWidth : room()) - x - width;
}

void RFPageWriter::object(std::u16string_view kind, std::u16string_view band, const RFPlace& place,
                          const RFPageLook& look, std::u16string_view more) {
    // The beginning is at the left and the end at the right, and the reverse in languages from
    // right to left; `right` stays right in both. If the report mirrors itself, the opposite side
    // is written, so that its own turn brings the text back to the intended one.
    const bool isAtRight = look.side == RFSide::right || (look.side == RFSide::end) != isFromRight;
    const int alignment = look.side == RFSide::centre ? 2 : isAtRight != isTurnedWhole;
    m_objects += u"\r\n" + std::u16string(kind) + u"(band=" + std::u16string(band) + std::u16string(more) +
                 attribute(u"x", length(edge + leftOf(place.x, place.width))) + attribute(u"y", length(place.y)) +
                 attribute(u"width", length(place.width)) + attribute(u"height", length(place.height)) +
                 rfQuotedAttribute(u"font.face", face) + attribute(u"font.height", -std::lround(look.points)) +
                 attribute(u"font.weight", look.isBold ? 700 : 400) + attribute(u"alignment", alignment) +
                 (look.isPale ? attribute(u"color", CVLook::kPaleText) : u"") + u")";
}

void RFPageWriter::text(std::u16string_view band, std::u16string_view words, const RFPlace& place,
                        const RFPageLook& look, std::u16string_view more) {
    object(u"text", band, place, look, rfQuotedAttribute(u"text", words) + std::u16string(more));
}

void RFPageWriter::compute(std::u16string_view band, std::u16string_view expression, const RFPlace& place,
                           const RFPageLook& look, std::u16string_view more) {
    object(u"compute", band, place, look, rfQuotedAttribute(u"expression", expression) + std::u16string(more));
}

void RFPageWriter::column(std::u16string_view band, const RFPageColumn& column, const RFPlace& place,
                          const RFPageLook& look, std::u16string_view more) {
    const std::u16string format = column.format.empty() ? u"" : rfFormatAttribute(column.format);
    // `edit.required` follows the column's editing attributes directly, so these must end with a
    // blank unless they are empty.
    object(u"column", band, place, look,
           u" id=" + ShrIntegerText(column.number) + u" " + column.editing +
               (column.isRequired ? u"edit.required=yes" : u"") + format +
               (isFromRight && column.isFromRight ? u" righttoleft=1" : u"") + std::u16string(more));
}

void RFPageWriter::rule(std::u16string_view band, double left, double right, double y, double thickness, bool isPale,
                        std::u16string_view more) {
    // The line is mirrored as a whole, so x1 remains its left end: from 0 to 100 in a mirrored
    // width of 500 it starts at 400, plus the edge.
    const double width = right - left, start = edge + leftOf(left, width);
    m_objects += u"\r\nline(band=" + std::u16string(band) + attribute(u"x1", length(start)) +
                 attribute(u"x2", length(start + width)) + attribute(u"y1", length(y)) + attribute(u"y2", length(y)) +
                 attribute(u"pen.width", length(thickness)) +
                 (isPale ? attribute(u"pen.color", CVLook::kPaleLine) : u"") + std::u16string(more) + u")";
}

double RFPageWriter::title(std::u16string_view band, std::u16string_view words) {
    if (words.empty())
        return 0;
    // Shrinks the title a point at a time until it fits on one line. At the smallest size it may
    // wrap, and the height below allows for all its lines and half a line of space.
    int points = CVLook::kMostTitlePoints;
    while (points > CVLook::kFewestTitlePoints && letters(points, true).linesOf(words, room()) > 1)
        --points;
    const RFLettering lettering = letters(points, true);
    const double height = lettering.lineHeight() * (lettering.linesOf(words, room()) + 0.5);
    const double width = std::min(lettering.widthOf(words) + 2, room());
    for (int sheet = 0; sheet < sheetsAcross; ++sheet)
        text(band, rfSyntaxPlainText(ShrDoubled(words, u"&")),
             {sheet * sheetWidth(), kEdge, width, height}, // a single & underlines
             {double(points), true}, sheet > 0 ? kOnFurtherSheets : u"");
    return height + kEdge;
}

std::u16string RFPageWriter::totalOf(std::u16string_view name) const {
    const bool isBehind = !words.totalBehind.empty();
    return std::u16string(isBehind ? name : words.total).append(u" ").append(isBehind ? words.totalBehind : name);
}

std::u16string RFPageWriter::totalOf(std::u16string_view column, std::u16string_view shown) const {
    // The total of an empty name still has the blank between word and name, so the literal can be
    // joined to `shown` directly. Where the column is null, a dash takes the place of the name.
    const std::u16string word = rfTextLiteral(totalOf(u"")), name(shown);
    return u"if(isnull(" + std::u16string(column) + u"), " + rfTextLiteral(totalOf(u"–")) + u", " +
           (words.totalBehind.empty() ? word + u" + " + name : name + u" + " + word) + u")";
}

double RFPageWriter::widthOfPageNumber() const {
    // Measured with two numbers of two digits as a typical case; longer ones need the extra room
    // that footer() adds.
    return letters(kFooterPoints).widthOf(rfWithNumbers(words.page, u"10", u"10"));
}

// Each sheet has a number of its own, in the order in which they are printed.
void RFPageWriter::pageNumber(const RFPlace& place, RFSide side, int sheet) {
    const bool isAlone = sheetsAcross == 1 && !hasSheetsAcross;
    // With 3 sheets across, the second sheet of page 2 has the number (2 - 1) * 3 + 2 = 5, and the
    // count is three times the pages.
    const std::u16string_view number = isAlone ? u"page()" : u"((page() - 1) * pagecountacross() + pageacross())",
                              count = isAlone ? u"pagecount()" : u"(pagecount() * pagecountacross())";
    // The words become a literal first, so the inserted quotes close and reopen it: 'Page ' +
    // page() + ' of ' + pagecount() + ''. Where the words are too wide for the place, only the two
    // numbers remain, with a slash between them.
    const std::u16string expression =
        widthOfPageNumber() <= place.width
            ? rfWithNumbers(rfTextLiteral(words.page), u"' + " + std::u16string(number) + u" + '",
                            u"' + " + std::u16string(count) + u" + '")
            : std::u16string(number) + u" + '/' + " + std::u16string(count);
    compute(u"footer", withoutEmptyTexts(expression), place, {kFooterPoints, false, side, true},
            nameOnSheet(u"rowframe_page", sheet));
}

void RFPageWriter::day(const RFPlace& place, int sheet) {
    compute(u"footer", u"today()", place, {kFooterPoints, false, RFSide::begin, true},
            nameOnSheet(u"rowframe_day", sheet));
}

// The footer is as wide as the rows, not as the page, so that users can choose wider margins without a second sheet.
double RFPageWriter::footer(double widthOfRows) {
    constexpr double kUsualWidth = 120, kLongNumbers = 20;
    // Half the rows' width, but enough for the page number, and never above 120: rows of 200 give
    // 100, rows of 500 give 120.
    const double width = std::min(std::max(widthOfRows / 2, widthOfPageNumber() + kLongNumbers), kUsualWidth);
    const double line = letters(kFooterPoints).lineHeight();
    for (int sheet = 0; sheet < sheetsAcross; ++sheet) {
        const double left = sheet * sheetWidth();
        // The lower limit keeps the day and the page number side by side without overlapping, even
        // on a last sheet that holds only a narrow rest of the rows.
        const double right = left + std::clamp(widthOfRows - left, 2 * width, room() - 1);
        day({left, line, width, line}, sheet);
        pageNumber({right - width, line, width, line}, RFSide::end, sheet);
    }
    // An empty line, the line of text, and one point to spare.
    return 2 * line + 1;
}

std::u16string RFPageWriter::page(RFPresentation presentation, std::u16string_view title) const {
    std::u16string text = u"release 25;\r\nrowframe(units=3 processing=" + ShrIntegerText(int(presentation)) +
                          u" print.orientation=" + (m_isLandscape ? u"1" : u"2") + u" print.paper.size=" +
                          ShrIntegerText(m_paper);
    for (const std::u16string_view side : {u"left", u"right", u"top", u"bottom"}) {
        // Objects already keep this distance from the left and upper edges, so it is taken off the
        // margin; otherwise paper would show it twice.
        const double inside = side == u"left" ? edge : side == u"top" ? kEdge : 0;
        text += u" print.margin." + std::u16string(side) + u"=" + ShrIntegerText(length(margin - inside));
    }
    if (!title.empty())
        text += rfQuotedAttribute(u"print.documentname", title);
    if (percentOnPaper != 100)
        text += u" print.scale=" + ShrIntegerText(percentOnPaper);
    // The settings from say() must come before this bracket, which closes the one opened at the
    // start of the text.
    return text + m_settings + u")" + m_bands + table + m_groups + m_objects + u"\r\nexport.pdf(method=" +
           (percentOnPaper != 100 ? u"0" : u"2") + // only what is printed into a PDF has the scale
           u" nativepdf.useprintspec=yes)";
}
