/*
 * Sets rich text into lines, breaks these over pages or joins them again, and draws the part of
 * them that a strip of the device shows. The constructor lays the text out in one piece; breaking
 * starts from those places and moves the lines down, and it lays the text out anew where hanging
 * pictures or newspaper columns depend on where pages begin. All steps share the one list of
 * lines. Whenever their tops change, the reaches must be found again, because drawing searches
 * these to pick its lines.
 */
#include "platform/richtext/layout.h"

#include "platform/richtext/block_setter.h"
#include "platform/richtext/newspaper_columns.h"
#include "platform/richtext/pages.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>

namespace {

using Kind = CVRichPiece::Kind;
using Line = CVRichLayout::Line;

// Small enough that a clamped value, and even the sum of two, fits an int. It also stands for
// infinity when reaches are gathered.
constexpr double kFarthest = 1 << 28;

int whole(double pixels) {
    return int(std::lround(std::clamp(pixels, -kFarthest, kFarthest)));
}

// Both edges are rounded, not the size, so pieces that touch still touch in whole pixels. A piece
// from 10.4 with a width of 5.3 ends at 16, and one that begins at 15.7 begins at 16.
CVRect rectOf(const CVRichPiece& piece, double lineTop) {
    const double top = lineTop + piece.top;
    return {whole(piece.x), whole(top), whole(piece.x + piece.width), whole(top + piece.height)};
}

void drawFrame(CVDevice& device, const CVRect& rect, CVBorderSides sides, const CVPen& pen) {
    if (sides == kAllBorderSides)
        return device.drawShape(CVShape::rectangle(rect), pen, CVBrush::none());
    const auto draw = [&](CVBorderSide side, CVPoint from, CVPoint to) {
        if (sides.has(side))
            device.drawLine(from, to, pen);
    };
    draw(CVBorderSide::top, {rect.left, rect.top}, {rect.right, rect.top});
    draw(CVBorderSide::left, {rect.left, rect.top}, {rect.left, rect.bottom});
    // One pixel is taken off, so that the lower and right lines lie within the rectangle and not
    // beside it.
    draw(CVBorderSide::bottom, {rect.left, rect.bottom - 1}, {rect.right, rect.bottom - 1});
    draw(CVBorderSide::right, {rect.right - 1, rect.top}, {rect.right - 1, rect.bottom});
}

// A line is a picture of one colour.
void drawHanging(CVDevice& device, const CVPicture& picture, const CVRect& rect) {
    if (picture.size() == CVSize{1, 1})
        device.fillRect(rect, picture.pixel({0, 0}));
    else
        device.drawPicture(picture, rect);
}

void drawText(CVDevice& device, const CVRichPiece& piece, const CVLineStyle& style, const CVRect& rect, double x,
              double baseline) {
    if (piece.turn == CVTextTurn::none)
        return device.drawTextLine(piece.text, x, baseline, piece.font, style);
    // Turned text begins at the lower edge when it runs upwards and at the upper edge otherwise.
    // The device is rotated about that point, so the text is drawn as if level, and the saved
    // state takes the rotation back.
    const bool isUpwards = piece.turn == CVTextTurn::upwards;
    const CVPoint begin = isUpwards ? CVPoint{rect.left + whole(piece.baseline), rect.bottom}
                                    : CVPoint{rect.right - whole(piece.baseline), rect.top};
    const CVSavedState saved(device);
    device.rotate(isUpwards ? -90 : 90, begin);
    device.drawTextLine(piece.text, begin.x, begin.y, piece.font, style);
}

double endOf(std::span<const CVHangingPicture> pictures) {
    double end = 0;
    for (const CVHangingPicture& picture : pictures)
        end = std::max(end, picture.bottom);
    return end;
}

// With the top of each in the whole text; a row comes before the lines of its cells.
void forEachLine(std::span<const Line> lines, double origin, const auto& visit) {
    for (const Line& line : lines) {
        visit(line, origin + line.top);
        for (const std::vector<Line>& cell : line.cells)
            forEachLine(cell, origin + line.top, visit);
    }
}

CVRichLook withHabits(CVRichLook look, const CVTextHabits& habits) {
    look.habits = habits;
    return look;
}

} // namespace

// The habits are read from m_text, since the argument has been moved from by then. For that,
// m_text must stay declared before m_look.
CVRichLayout::CVRichLayout(CVRichText text, const CVRichLook& look)
    : m_text(std::move(text)), m_look(withHabits(look, m_text.habits)) {
    layOut();
    if (m_text.part == CVRichPart::footer && !m_hanging.empty()) // its height tells where it begins on the sheet
        layOut();
}

// Builds all lines from scratch in one piece, section by section, each below the one before. Page
// breaks are lost by this, so a text that is broken must go through breakInto() again. One room
// serves all sections, and what it knows of pages comes from the pass before.
void CVRichLayout::layOut() {
    // Must be made before the height is reset: it takes the height of the last pass, which is 0 in
    // the first.
    CVHangingRoom room(m_text, m_look, m_pages, m_letterPages, m_height);
    m_lines.clear();
    m_sections.clear();
    m_height = 0;
    for (std::span<const CVRichBlock> blocks = m_text.blocks; !blocks.empty();) {
        const CVTextSection section = blocks[0].section;
        // The first block always matches, so the count is at least one and the loop moves on.
        const size_t count =
            size_t(std::ranges::find_if(blocks, [&](const CVRichBlock& block) { return block.section != section; }) -
                   blocks.begin());
        m_sections.push_back({m_lines.size(), section});
        if (section.columns.count > 1)
            addColumns(blocks.first(count), section, room);
        else
            m_height = cvSetBlocks(blocks.first(count), m_look, edgesOf(section), m_height, m_lines, room);
        blocks = blocks.subspan(count);
    }
    if (!m_text.blocks.empty() && !m_text.blocks.back().cells.empty())
        ++m_height; // for the border
    m_hanging = room.pictures();
    // Pictures that hang below the last line make a body higher, but not a header or footer.
    if (m_text.part == CVRichPart::body)
        m_height = std::max(m_height, endOf(m_hanging));
    // Breaking and joining go back to these places, so they must be kept while the lines are in
    // one piece.
    cvRememberPlaces(m_lines);
    m_heightInOnePiece = m_height;
    // Lines point to their cells here. A deque keeps those addresses valid while it grows at its
    // end, which a vector would not.
    m_cells.clear();
    m_tables = m_rows = 0;
    // One below zero, so that the first paragraph becomes number 0.
    int paragraph = -1;
    findStructure(m_lines, nullptr, paragraph);
    findReaches();
}

// Neighbouring rows are one table.
void CVRichLayout::findStructure(std::vector<Line>& lines, const CVTextCell* around, int& paragraph) {
    int table = 0;
    for (Line& line : lines) {
        // Further lines of a paragraph keep its number, and so does a row that starts none.
        line.paragraph = paragraph += line.startsParagraph;
        line.cell = around;
        const bool isRow = line.isRow && !line.isFrame;
        // Anything but a row sets the number to 0, so that the next row begins a new table. The
        // number is local while the counter is shared: if a cell of table 1 holds table 2, the
        // next outer row still belongs to table 1.
        table = !isRow ? 0 : table > 0 ? table : ++m_tables;
        const int row = isRow ? ++m_rows : 0, columns = int(line.cells.size());
        for (int column = 0; column < columns; ++column)
            findStructure(line.cells[size_t(column)],
                          isRow ? &m_cells.emplace_back(CVTextCell{around, table, row, column, columns}) : around,
                          paragraph);
    }
}

// A long letter is drawn page by page.
void CVRichLayout::findReaches() {
    // Tops and ends need not rise from line to line, as text stands beside frames. The lowest end
    // so far and the highest top from here on do, which allows a binary search. A frame from 0 to
    // 100 before lines that end at 20 and 40 gives 100 for all three.
    m_reaches.resize(m_lines.size());
    double end = -kFarthest, begin = kFarthest;
    for (size_t i = 0; i < m_lines.size(); ++i)
        m_reaches[i].lowestSoFar = end = std::max(end, m_lines[i].top + m_lines[i].height);
    for (size_t i = m_lines.size(); i-- > 0;)
        m_reaches[i].highestFromHere = begin = std::min(begin, m_lines[i].top);
}

// With the frames that hang on the first of them. Pictures may hang anywhere where there are no pages.
std::span<const Line> CVRichLayout::linesBetween(double top, double bottom) const {
    if (!m_isBroken && !m_hanging.empty())
        return m_lines;
    // From here on, no line begins above the bottom.
    const auto end =
        std::ranges::partition_point(m_reaches, [&](const Reach& one) { return one.highestFromHere < bottom; });
    // All lines before this one end at or above the top. Frames right before it are taken in too,
    // since draw() judges a frame by the line it hangs on.
    auto first = std::ranges::partition_point(m_reaches, [&](const Reach& one) { return one.lowestSoFar <= top; });
    while (first != m_reaches.begin() && m_lines[size_t(first - m_reaches.begin()) - 1].isFrame)
        --first;
    // The count is held at zero because draw() adds a pixel to the top, which can put it below the
    // bottom of a thin strip.
    return std::span(m_lines).subspan(size_t(first - m_reaches.begin()),
                                      size_t(std::max(end - first, std::ptrdiff_t(0))));
}

// Only paper has room in the margins of the first section.
CVStrip CVRichLayout::edgesOf(const CVTextSection& section) const {
    const auto side = [&](int twips) {
        // A negative indent counts on paper only: at 96 pixels per inch, -144 twips are -9.6
        // pixels there and 0 elsewhere.
        return std::max(twips, m_look.isOnPaper ? twips : 0) * m_look.pixelsPerInch / kTwipsPerInch;
    };
    const double left = side(section.left);
    // At least one pixel stays between the edges, however large the indents are.
    return {left, std::max(left + 1, m_look.width - side(section.right))};
}

// Also a header that is higher than the margin takes room.
double CVRichLayout::rimAbove(const CVTextSection& section) const {
    const int top = m_text.page.top.value_or(kTwipsPerInch);
    // Where the text of the first page really begins on the sheet. With a top of 1440 twips, a
    // section top of 720 and 96 pixels per inch, the section wants to begin at 144. That is 48
    // below the usual 96, only 24 if a header has pushed the text to 120, and nothing from 144 on.
    const double first = m_look.topOnSheet.value_or(top * m_look.pixelsPerInch / kTwipsPerInch);
    return section.top > 0 ? std::max(0., (top + section.top) * m_look.pixelsPerInch / kTwipsPerInch - first) : 0;
}

const CVTextSection& CVRichLayout::sectionOf(size_t line) const {
    return std::prev(std::ranges::upper_bound(m_sections, line, {}, &Section::firstLine))->look;
}

// Each page has as much of them as it has room for.
void CVRichLayout::addColumns(std::span<const CVRichBlock> blocks, const CVTextSection& section,
                              const CVHangingRoom& room) {
    const CVNewspaperColumns& columns = section.columns;
    const double gap = columns.gap * m_look.pixelsPerInch / kTwipsPerInch;
    const auto [left, right] = edgesOf(section);
    CVRichLook look = m_look;
    // The gaps are taken off first: 600 pixels with two columns and a gap of 30 leave 285 for
    // each, and the next column begins 315 further on.
    look.width = std::max(int((right - left - gap * (columns.count - 1)) / columns.count), 1);
    const double step = look.width + gap;
    const auto roomBelow = [&](double top) { return this->roomBelow(top); };
    // Where the columns begin depends on what hangs in them.
    constexpr int kMostTries = 5;
    std::vector<CVHangingRoom::Column> places;
    CVSetColumns set;
    // Each try sets the blocks as one long column, with room left for what hangs at the places
    // found last, and then cuts it into columns. It is done when the places come out as assumed,
    // or at once when nothing hangs. After the last try its result is used as it is.
    for (int i = 0; i < kMostTries; ++i) {
        CVHangingRoom own(look, room, places);
        std::vector<Line> lines;
        cvSetBlocks(blocks, look, {0, double(look.width)}, 0, lines, own);
        cvRememberPlaces(lines);
        set = cvInColumns(std::move(lines), columns, {left, step}, m_height, roomBelow, places);
        if (room.isFree() || set.places == std::exchange(places, set.places))
            break;
    }
    std::ranges::move(set.pages, std::back_inserter(m_lines));
    m_height = set.end;
}

// To the end of the page, or all of the next one where hardly anything is left.
double CVRichLayout::roomBelow(double top) const {
    // Until pages are asked for, columns have no end to reach.
    if (m_pageHeight == 0)
        return HUGE_VAL;
    // Half a pixel of tolerance lets a top just above the beginning of a page count as on it.
    const auto next = std::ranges::upper_bound(m_pages, top + 0.5);
    const double begin = next == m_pages.begin() ? 0 : *std::prev(next);
    // The remainder also serves tops that lie beyond the last known page. With a page of 900 from
    // 900 on and 96 pixels per inch, a top of 1700 has used 800 and leaves 100. A top of 1780
    // leaves 20, less than a quarter of an inch, so the whole 900 of the next page is offered.
    const double used = std::fmod(top - begin, m_pageHeight), least = m_look.pixelsPerInch / 4;
    const double rounded = std::max(1 - m_look.spareHeight, 0.); // off the margins
    return (m_pageHeight - used < least ? m_pageHeight : m_pageHeight - used) - rounded;
}

int CVRichLayout::height() const {
    // Rounded up, so that a last part of a pixel still counts: 100.2 becomes 101.
    return whole(std::ceil(m_height));
}

int CVRichLayout::heightInOnePiece() const {
    return whole(std::ceil(m_heightInOnePiece));
}

// Breaks the lines as they are first, which is enough for plain text. Otherwise the places of page
// beginnings and the layout depend on each other, so both are repeated until they agree.
void CVRichLayout::breakOverPages(int roomOnFirst, int pageHeight) {
    if (m_isBroken && m_brokenInto == std::pair(roomOnFirst, pageHeight))
        return;
    m_brokenInto = {roomOnFirst, pageHeight};
    breakInto(roomOnFirst, pageHeight);
    const bool hasColumns =
        std::ranges::any_of(m_text.blocks, [](const CVRichBlock& block) { return block.section.columns.count > 1; });
    if (m_hanging.empty() && !hasColumns)
        return;
    if (hasColumns) {
        m_pageHeight = pageHeight;
        // The first page is treated as a full one that began earlier. With room for 500 and pages
        // of 900 it begins at -400, so a top of 100 has used 500 and leaves 400.
        m_pages = {double(roomOnFirst - pageHeight)};
        layOut();
        breakInto(roomOnFirst, pageHeight);
    }
    // What hangs on a page, and columns that end with it, can move the lines with which the next ones begin.
    constexpr int kMostTries = 30;
    std::vector<CVLetterPage> before;
    // Runs at least once, as the list before is empty at first and the list of pages never is. The
    // limit ends it where two layouts keep causing each other.
    for (int i = 0; i < kMostTries && (m_begins != m_pages || before != m_letterPages); ++i) {
        m_pages = m_begins;
        before = m_letterPages;
        layOut();
        breakInto(roomOnFirst, pageHeight);
    }
}

void CVRichLayout::breakInto(int roomOnFirst, int pageHeight) {
    // Lines that are already broken must go back first, or the new shifts would be added to the
    // old ones.
    cvRestorePlaces(m_lines);
    const auto rimsOf = [&](size_t line) {
        const CVTextSection& section = sectionOf(line);
        return CVPageSizes::Rims{rimAbove(section), std::max(section.bottom, 0) * m_look.pixelsPerInch / kTwipsPerInch};
    };
    const CVPageSizes sizes{.roomOnFirst = double(roomOnFirst),
                            .height = double(pageHeight),
                            .spare = m_look.spareHeight,
                            .rimsOf = rimsOf};
    CVPagesOfLines pages = cvBreakLines(m_lines, sizes, m_pages);
    m_begins = std::move(pages.begins);
    // The space behind the last paragraph begins no page.
    const double end = m_lines.empty() ? 0 : m_lines.back().top + m_lines.back().height;
    // If the last line ends at 880 on a page that ends at 900, a text of 915 with its trailing
    // space counts as 900. Where the line itself passes the end of the page, the full height
    // stays.
    m_height = end <= pages.pageEnd ? std::min(m_heightInOnePiece + pages.shift, pages.pageEnd)
                                    : m_heightInOnePiece + pages.shift;
    m_isBroken = true;
    // Both read the tops as the break has left them, so they must come after it.
    findSections(roomOnFirst, pageHeight);
    findReaches();
}

// A page has the header of the section that its first line is in.
void CVRichLayout::findSections(int roomOnFirst, int pageHeight) {
    m_letterPages = {{0, true}};
    for (size_t i = 0; i < m_lines.size() && m_sections.size() > 1; ++i) {
        const CVTextSection& section = sectionOf(i);
        // Half a pixel allows for rounding. With room for 500 on the first page and 900 on the
        // others, a top of 300 is on page 0, 499.8 on page 1 and 1400 on page 2.
        const double onOthers = m_lines[i].top - roomOnFirst + 0.5;
        const auto page = onOthers < 0 ? size_t(0) : size_t(onOthers / std::max(pageHeight, 1)) + 1;
        // Only the first line that reaches a page adds it, and pages passed over get the same
        // section. Frames are left out, as the line they hang on decides.
        while (!m_lines[i].isFrame && m_letterPages.size() <= page)
            m_letterPages.push_back(
                {section.number, section.number != m_letterPages.back().section, rimAbove(section)});
    }
}

void CVRichLayout::joinPages() {
    if (!m_isBroken)
        return;
    cvRestorePlaces(m_lines);
    m_height = m_heightInOnePiece;
    // This also makes the next breakOverPages() work anew, even for the same sizes.
    m_isBroken = false;
    findReaches();
}

// Goes over the lines four times, so that layers come out in order: pictures behind the text,
// grounds, then text with its frames, and pictures before the text. The top and bottom are heights
// of the device, while lines count from the corner.
void CVRichLayout::draw(CVDevice& device, CVPoint corner, int top, int bottom, std::optional<CVColor> color) const {
    const auto forEachPiece = [&](const auto& visit) {
        const auto isBetween = [&](const Line& line, double y) {
            // A line that reaches into the strip by a mere rounding is not drawn, or it would show
            // on two pages. With a bottom of 900, one that begins at 899.6 is left to the next
            // page.
            return y + line.height > top + 1 && y < bottom - 0.5;
        };
        for (const Line& block : linesBetween(top + 1 - corner.y, bottom - corner.y)) {
            // Whatever hangs is on the page of its paragraph. Where there are no pages, it may be seen without that.
            const auto anchor = std::find_if_not(&block, m_lines.data() + m_lines.size(), std::mem_fn(&Line::isFrame));
            const bool isFrame = m_isBroken && block.isFrame && anchor != m_lines.data() + m_lines.size();
            const bool isFrameSeen = isFrame && isBetween(*anchor, corner.y + anchor->top);
            forEachLine({&block, 1}, 0, [&](const Line& line, double lineTop) {
                const double y = corner.y + lineTop;
                const bool isSeen = isFrame ? isFrameSeen : isBetween(line, y);
                for (const CVRichPiece& piece : line.pieces)
                    if (isSeen || (piece.kind == Kind::hanging && !m_isBroken))
                        visit(piece, rectOf(piece, lineTop).moved(corner.x, corner.y), y, line, isFrame);
            });
        }
    };
    const auto drawAllHanging = [&](bool behindText) {
        forEachPiece([&](const CVRichPiece& piece, const CVRect& rect, double, const Line&, bool) {
            if (piece.kind != Kind::hanging)
                return;
            const CVRichPicture& picture = *piece.run->picture;
            // What hangs in a header or footer goes behind the text, whatever its place says.
            if ((picture.place->isBehindText || m_text.part != CVRichPart::body) == behindText)
                drawHanging(device, picture.picture, rect);
        });
    };
    // The end of a page cuts what is higher than it, but nothing that hangs there. A last row has its line below it.
    const auto cut = [&](std::optional<CVSavedState>& saved, const CVRect& rect, bool isInFrame) {
        if (!m_isBroken || isInFrame || (rect.top >= top - 1 && rect.bottom <= bottom + 1))
            return;
        const CVRect bounds = device.clipBounds();
        saved.emplace(device);
        // Only the height is cut, the sides stay as the device had them. That saved is set also
        // tells the caller that a frame needs closing.
        device.clip(CVRect{bounds.left, top - 1, bounds.right, bottom + 1});
    };
    drawAllHanging(true);
    // Neighbours share a border, which the ground of neither may cover.
    forEachPiece([&](const CVRichPiece& piece, const CVRect& rect, double, const Line&, bool isInFrame) {
        // Grounds are left out when one colour replaces all, as text of the same colour would
        // vanish on them.
        if (piece.kind != Kind::ground || color)
            return;
        std::optional<CVSavedState> saved;
        cut(saved, rect, isInFrame);
        device.fillRect(rect, piece.style.color);
    });
    int begun = -1;
    forEachPiece([&](const CVRichPiece& piece, const CVRect& rect, double y, const Line& line, bool isInFrame) {
        // Comes before pieces are skipped, so that a paragraph is announced even if its first
        // piece is a ground or a hanging picture.
        if (std::exchange(begun, line.paragraph) != line.paragraph)
            device.beginParagraph(line.paragraph, line.cell);
        if (piece.kind == Kind::hanging || piece.kind == Kind::ground)
            return;
        std::optional<CVSavedState> saved;
        cut(saved, rect, isInFrame);
        CVLineStyle style = piece.style;
        style.color = color.value_or(style.color);
        if (piece.kind == Kind::picture)
            device.drawPicture(piece.run->picture->picture, rect);
        else if (piece.kind == Kind::frame) // it is closed where a page ends
            drawFrame(device,
                      saved ? CVRect{rect.left, std::max(rect.top, top), rect.right, std::min(rect.bottom, bottom)}
                            : rect,
                      piece.sides, CVPen::solid(style.color));
        else if (!piece.text.empty() &&
                 (piece.kind == Kind::mark || isInFrame || (rect.bottom > top && rect.top < bottom)))
            drawText(device, piece, style, rect, corner.x + piece.x, std::round(y + piece.baseline));
    });
    drawAllHanging(false);
}

// The places follow the lines as they stand now, so they must be asked for again after pages are
// broken or joined.
std::vector<CVRichLayout::FieldPlace> CVRichLayout::fieldPlaces() const {
    std::vector<FieldPlace> places;
    forEachLine(m_lines, 0, [&](const Line& line, double lineTop) {
        for (const CVRichPiece& piece : line.pieces)
            if (piece.run && !piece.run->field.empty())
                places.push_back({piece.run->field, rectOf(piece, lineTop), piece.font, piece.run});
    });
    return places;
}

std::optional<CVRect> CVRichLayout::firstOnGround(CVColor color) const {
    std::optional<CVRect> first;
    forEachLine(m_lines, 0, [&](const Line& line, double lineTop) {
        // The walk cannot stop early, so the test for an earlier find keeps the first one.
        for (const CVRichPiece& piece : line.pieces)
            if (!first && piece.kind == CVRichPiece::Kind::ground && piece.style.color == color)
                first = rectOf(piece, lineTop);
    });
    return first;
}

bool CVRichLayout::hidesText() const {
    bool hides = false;
    forEachLine(m_lines, 0, [&](const Line& line, double) { hides |= line.hidesText; });
    return hides;
}

std::optional<char32_t> CVRichLayout::missingCharacter() const {
    // The outer optional tells whether the search was done, the inner one what it found. A text
    // without missing characters is thus searched only once, and the answer outlasts new layouts
    // because the text never changes.
    if (m_missing)
        return *m_missing;
    m_missing.emplace();
    forEachLine(m_lines, 0, [&](const Line& line, double) {
        for (const CVRichPiece& piece : line.pieces)
            if (piece.kind == Kind::text && !*m_missing)
                *m_missing = piece.font.missingCharacter(piece.text);
    });
    return *m_missing;
}
