/*
 * Keeps the rectangles that hanging pictures and frames take, and tells which parts of a line they
 * leave free. They come in through the constructors or through hang, and are kept by the page of
 * their anchor; questions about a line look only at the page on which its top lies. Heights are in
 * pixels and run on through all pages, whose beginnings m_pages holds in ascending order.
 */
#include "platform/richtext/hanging.h"

#include <algorithm>
#include <cmath>

namespace {

using From = CVHangingPlace::From;
using Strip = CVHangingRoom::Strip;

constexpr int kLeastRoom = 300; // for a word beside a picture
constexpr int kNarrow = 850;    // a text goes on behind such a picture, as if it had asked for both sides
constexpr int kUsualGap = 180;
constexpr int kRoundedOff = 10; // a picture in the middle has its text at the left

} // namespace

CVHangingRoom::CVHangingRoom(const CVRichLook& look, Of of)
    : m_of(of), m_pixelsPerTwip(look.pixelsPerInch / kTwipsPerInch), m_isOnPaper(look.isOnPaper) {}

CVHangingRoom::CVHangingRoom(const CVRichText& text, const CVRichLook& look, std::vector<double> pages,
                             std::span<const CVLetterPage> letterPages, double textHeight)
    : CVHangingRoom(look, Of::page) {
    const CVPageSetup& page = text.page;
    const auto margin = [&](std::optional<int> own) { return pixels(own.value_or(kTwipsPerInch)); };
    const double left = margin(page.left), marginTop = margin(page.top);
    const double height = pixels(page.height.value_or(CVPageSetup::kUsualHeight));
    const double top = text.part == CVRichPart::header   ? pixels(page.headerTop)
                       : text.part == CVRichPart::footer ? height - pixels(page.footerBottom) - textHeight
                                                         : look.topOnSheet.value_or(marginTop);
    // Places count from the left edge and the top of the text, so the sheet begins at negative
    // ones: with margins of 96 pixels, a body that starts at its margin has the sheet's corner at
    // -96, -96 and the margins' at 0, 0.
    m_sheet = {{{-left, look.width + margin(page.right)}, {0, double(look.width)}},
               {{-top, height - top}, {marginTop - top, height - margin(page.bottom) - top}}};
    // In a header or footer takesRoom is false for every picture, so lines run on as if there were
    // none.
    m_yields = text.part == CVRichPart::body;
    m_pages = std::move(pages);
    m_letterPages.assign(letterPages.begin(), letterPages.end());
    m_pictures.resize(m_pages.size());
    for (size_t page = 0; page < m_pages.size() && look.hangingOn; ++page) {
        const double begin =
            page == 0 ? 0 : sheetBegin(page); // what is higher there, the header of the first has taken
        for (CVHangingPicture picture :
             look.hangingOn(page < letterPages.size() ? letterPages[page] : CVLetterPage{0, page == 0})) {
            // These pictures count their heights from the beginning of their own page.
            picture.top += begin;
            picture.bottom += begin;
            add(picture, m_pages[page]);
        }
    }
}

CVHangingRoom::CVHangingRoom(const CVRichLook& look, const CVHangingRoom& around, std::span<const Column> columns)
    : CVHangingRoom(look, Of::column) {
    for (const Column& column : columns)
        for (CVHangingPicture picture : around.m_pictures[around.pageAt(column.top)]) {
            // Cut to the column first, then moved to where the column's text stands in this room.
            // With a column from 1000 that is 400 high and begins at 300 here, a picture from 1300
            // to 1500 is cut at 1400 and lands at 600 to 700.
            picture.top = std::max(picture.top, column.top);
            picture.bottom = std::min(picture.bottom, column.top + column.height);
            if (picture.left >= column.left + look.width || picture.right <= column.left ||
                picture.top >= picture.bottom)
                continue;
            picture.left -= column.left;
            picture.right -= column.left;
            picture.top += column.begin - column.top;
            picture.bottom += column.begin - column.top;
            m_pictures.front().push_back(picture);
        }
}

CVHangingPicture CVHangingRoom::hang(const CVHangingPlace& place, Size size, Strip paragraph, double top) {
    const auto [width, height] = size;
    const auto shift = [](CVHangingPlace::Side side, Strip room, double length) {
        // Negative when the room is shorter than the picture. The text's room downwards has no
        // height at all, so a picture at its end stands wholly above the top, and one in its
        // middle is centred on it.
        const double free = room.end - room.begin - length;
        return side == CVHangingPlace::Side::begin ? 0 : side == CVHangingPlace::Side::middle ? free / 2 : free;
    };
    const Sheet sheet = m_sheet ? sheetAt(top) : Sheet{};
    const auto room = [&](From from, Strip text, const Sheet::Axis& axis) {
        return !m_sheet || from == From::text ? text : from == From::margin ? axis.margins : axis.edges;
    };
    const Strip across = room(place.across, paragraph, sheet.across), down = room(place.down, {top, top}, sheet.down);
    double left = across.begin + pixels(place.corner.x) + shift(place.sideAcross, across, width);
    double y = down.begin + pixels(place.corner.y) + shift(place.sideDown, down, height);
    if (m_sheet) { // which nothing leaves
        // The beginning is applied last, so a picture larger than the sheet starts at its left or
        // upper edge and sticks out at the other.
        left = std::max(std::min(left, sheet.across.edges.end - width), sheet.across.edges.begin);
        y = std::max(std::min(y, sheet.down.edges.end - height), sheet.down.edges.begin);
    }
    // The caller gets the edges of the picture itself; the gaps count only in what lines have to
    // avoid.
    const CVHangingPicture edges{left, y, left + width, y + height};
    // In a cell, word processors always set the text below it.
    add({edges.left - pixels(place.gap.left), edges.top - pixels(place.gap.top), edges.right + pixels(place.gap.right),
         edges.bottom + pixels(place.gap.bottom), m_of == Of::cell ? CVWrap::below : place.wrap},
        top);
    return edges;
}

size_t CVHangingRoom::pageAt(double top) const {
    // Half a pixel forgives rounding: with pages at 0 and 1000, a top of 999.6 belongs to the
    // second. The first page has to begin at 0, or there would be none to step back to.
    return size_t(std::ranges::upper_bound(m_pages, std::max(top, 0.) + 0.5) - m_pages.begin()) - 1;
}

double CVHangingRoom::sheetBegin(size_t page) const {
    return m_pages[page] - (page < m_letterPages.size() ? m_letterPages[page].lower : 0);
}

// The sheet on which a paragraph begins.
CVHangingRoom::Sheet CVHangingRoom::sheetAt(double top) const {
    const double page = sheetBegin(pageAt(top));
    Sheet sheet = *m_sheet;
    // Only heights differ from page to page; what lies across stays.
    for (Strip* strip : {&sheet.down.edges, &sheet.down.margins})
        *strip = {strip->begin + page, strip->end + page};
    return sheet;
}

// Lines of other pages know nothing of it.
void CVHangingRoom::add(CVHangingPicture picture, double anchor) {
    // The anchor decides on the page, even if the picture reaches beyond it. What sticks out is
    // cut off for the lines, but on a page that begins at 0 it may still reach above that.
    const size_t page = pageAt(anchor);
    if (m_pages[page] > 0)
        picture.top = std::max(picture.top, m_pages[page]);
    if (page + 1 < m_pages.size())
        picture.bottom = std::min(picture.bottom, m_pages[page + 1]);
    m_pictures[page].push_back(picture);
}

std::vector<CVHangingPicture> CVHangingRoom::pictures() const {
    std::vector<CVHangingPicture> all;
    for (const std::vector<CVHangingPicture>& page : m_pictures)
        all.insert(all.end(), page.begin(), page.end());
    return all;
}

bool CVHangingRoom::isFree() const {
    return std::ranges::all_of(m_pictures, [](const auto& page) { return page.empty(); });
}

bool CVHangingRoom::takesRoom(const CVHangingPicture& picture, Strip line, double top, double height) const {
    // An overlap of up to half a pixel does not count: a picture that ends at 100.4 leaves a line
    // at 100 alone.
    return m_yields && picture.wrap != CVWrap::through && picture.bottom > top + 0.5 &&
           picture.top < top + height - 0.5 && picture.right > line.begin && picture.left < line.end;
}

std::vector<Strip> CVHangingRoom::stripsOf(Strip line, double top, double height) const {
    // Each picture cuts the strips that the ones before have left. In a line from 0 to 600, a
    // picture from 200 to 300 with text on both sides leaves 0 to 200 and 300 to 600. None left
    // means that no text fits at this height.
    std::vector<Strip> strips{line};
    const std::vector<CVHangingPicture>& pictures = m_pictures[pageAt(top)];
    for (const CVHangingPicture& picture : pictures) {
        if (!takesRoom(picture, line, top, height) || picture.wrap == CVWrap::below)
            continue;
        CVWrap wrap = picture.wrap;
        // Beside a wider picture the text takes the larger side, and the left one unless the right
        // is larger by more than the rounding.
        if (wrap == CVWrap::widest)
            wrap = picture.right - picture.left <= pixels(kNarrow)                              ? CVWrap::both
                   : line.end - picture.right > picture.left - line.begin + pixels(kRoundedOff) ? CVWrap::right
                                                                                                : CVWrap::left;
        std::vector<Strip> left;
        for (const Strip& strip : strips) {
            if (wrap == CVWrap::both || wrap == CVWrap::left)
                left.push_back({strip.begin, std::min(strip.end, picture.left)});
            if (wrap == CVWrap::both || wrap == CVWrap::right)
                left.push_back({std::max(strip.begin, picture.right), strip.end});
        }
        // This also drops strips that the cuts have turned round, whose end lies before their
        // beginning.
        std::erase_if(left, [&](const Strip& strip) { return strip.end - strip.begin < pixels(kLeastRoom); });
        strips = std::move(left);
    }
    // What has no text beside it leaves alone what ends before it, at another picture.
    for (const CVHangingPicture& picture : pictures)
        if (picture.wrap == CVWrap::below && takesRoom(picture, line, top, height))
            std::erase_if(strips,
                          [&](const Strip& strip) { return strip.begin < picture.right && strip.end > picture.left; });
    return strips;
}

double CVHangingRoom::nextEnd(Strip line, double top, double height) const {
    double end = HUGE_VAL;
    for (const CVHangingPicture& picture : m_pictures[pageAt(top)])
        if (takesRoom(picture, line, top, height))
            end = std::min(end, picture.bottom);
    // The unchanged top says that nothing is in the way, and freeTop stops at that. Any other
    // answer is more than half a pixel lower.
    return end < HUGE_VAL ? end : top;
}

double CVHangingRoom::freeTop(Strip row, double top, double height) const {
    const double gap = pixels(kUsualGap); // in which a table may stand
    // A picture that reaches only into this gap does not push the table down.
    const Strip inner{row.begin + gap, row.end - gap};
    // Goes below whichever picture ends first, then looks again: with two in the way that end at
    // 150 and 240, a top of 100 becomes 150 and then 240. Pictures are cut at the end of their
    // page, so the search can come to the top of the next one and meet its pictures there.
    for (double next; (next = nextEnd(inner, top, height)) > top;)
        top = next;
    return top;
}

double CVHangingRoom::topOfRows(Strip row, double top, double rowHeight, double tableHeight) const {
    // The table is kept clear of pictures as a whole if it then still ends within the margins of
    // the page on which it was to begin. Otherwise only the height of a row has to be free.
    // Without a sheet there is no such limit.
    const double whole = freeTop(row, top, tableHeight);
    const bool fits = !m_sheet || whole + tableHeight <= sheetAt(top).down.margins.end;
    return fits ? whole : freeTop(row, top, rowHeight);
}

// On paper it goes to the edges of the sheet, elsewhere no further than the text.
CVHangingRoom::Strip CVHangingRoom::reachOf(Strip text) const {
    return m_sheet && m_isOnPaper ? m_sheet->across.edges : text;
}
