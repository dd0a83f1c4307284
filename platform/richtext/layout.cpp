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

constexpr double kFarthest = 1 << 28;

int whole(double pixels) {
    return int(std::lround(std::clamp(pixels, -kFarthest, kFarthest)));
}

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
    draw(CVBorderSide::bottom, {rect.left, rect.bottom - 1}, {rect.right, rect.bottom - 1});
    draw(CVBorderSide::right, {rect.right - 1, rect.top}, {rect.right - 1, rect.bottom});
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

CVRichLayout::CVRichLayout(CVRichText text, const CVRichLook& look)
    : m_text(std::move(text)), m_look(withHabits(look, m_text.habits)) {
    layOut();
    if (m_text.part == CVRichPart::footer && !m_hanging.empty()) // its height tells where it begins on the sheet
        layOut();
}

void CVRichLayout::layOut() {
    CVHangingRoom room(m_text, m_look, m_pages, m_height);
    m_lines.clear();
    m_height = 0;
    for (std::span<const CVRichBlock> blocks = m_text.blocks; !blocks.empty();) {
        const CVNewspaperColumns columns = blocks[0].columns;
        const size_t count =
            size_t(std::ranges::find_if(blocks, [&](const CVRichBlock& block) { return block.columns != columns; }) -
                   blocks.begin());
        if (columns.count > 1)
            addColumns(blocks.first(count), columns, room);
        else
            m_height = cvSetBlocks(blocks.first(count), m_look, {0, double(m_look.width)}, m_height, m_lines, room);
        blocks = blocks.subspan(count);
    }
    if (!m_text.blocks.empty() && !m_text.blocks.back().cells.empty())
        ++m_height; // for the border
    m_hanging = room.pictures();
    if (m_text.part == CVRichPart::body)
        m_height = std::max(m_height, endOf(m_hanging));
    cvRememberPlaces(m_lines);
    m_heightInOnePiece = m_height;
}

// Each page has as much of them as it has room for.
void CVRichLayout::addColumns(std::span<const CVRichBlock> blocks, const CVNewspaperColumns& columns,
                              const CVHangingRoom& room) {
    const double gap = columns.gap * m_look.pixelsPerInch / kTwipsPerInch;
    CVRichLook look = m_look;
    look.width = std::max(int((m_look.width - gap * (columns.count - 1)) / columns.count), 1);
    const double step = look.width + gap;
    const auto roomBelow = [&](double top) { return this->roomBelow(top); };
    // Where the columns begin depends on what hangs in them.
    constexpr int kMostTries = 5;
    std::vector<CVHangingRoom::Column> places;
    CVSetColumns set;
    for (int i = 0; i < kMostTries; ++i) {
        CVHangingRoom own(look, room, places);
        std::vector<Line> lines;
        cvSetBlocks(blocks, look, {0, double(look.width)}, 0, lines, own);
        cvRememberPlaces(lines);
        set = cvInColumns(std::move(lines), columns, step, m_height, roomBelow, places);
        if (room.isFree() || set.places == std::exchange(places, set.places))
            break;
    }
    std::ranges::move(set.pages, std::back_inserter(m_lines));
    m_height = set.end;
}

// To the end of the page, or all of the next one where hardly anything is left.
double CVRichLayout::roomBelow(double top) const {
    if (m_pageHeight == 0)
        return HUGE_VAL;
    const auto next = std::ranges::upper_bound(m_pages, top + 0.5);
    const double begin = next == m_pages.begin() ? 0 : *std::prev(next);
    const double used = std::fmod(top - begin, m_pageHeight), least = m_look.pixelsPerInch / 4;
    return m_pageHeight - used < least ? m_pageHeight : m_pageHeight - used;
}

int CVRichLayout::height() const {
    return whole(std::ceil(m_height));
}

void CVRichLayout::breakOverPages(int roomOnFirst, int pageHeight) {
    breakInto(roomOnFirst, pageHeight);
    const bool hasColumns =
        std::ranges::any_of(m_text.blocks, [](const CVRichBlock& block) { return block.columns.count > 1; });
    if (m_hanging.empty() && !hasColumns)
        return;
    if (hasColumns) {
        m_pageHeight = pageHeight;
        m_pages = {double(roomOnFirst - pageHeight)};
        layOut();
        breakInto(roomOnFirst, pageHeight);
    }
    // What hangs on a page, and columns that end with it, can move the lines with which the next ones begin.
    constexpr int kMostTries = 30;
    for (int i = 0; i < kMostTries && m_begins != m_pages; ++i) {
        m_pages = m_begins;
        layOut();
        breakInto(roomOnFirst, pageHeight);
    }
}

void CVRichLayout::breakInto(int roomOnFirst, int pageHeight) {
    cvRestorePlaces(m_lines);
    CVPagesOfLines pages =
        cvBreakLines(m_lines, {double(roomOnFirst), double(pageHeight), m_look.spareHeight}, m_pages);
    m_begins = std::move(pages.begins);
    // The space behind the last paragraph begins no page.
    const double end = m_lines.empty() ? 0 : m_lines.back().top + m_lines.back().height;
    m_height = end <= pages.pageEnd ? std::min(m_heightInOnePiece + pages.shift, pages.pageEnd)
                                    : m_heightInOnePiece + pages.shift;
    m_isBroken = true;
}

void CVRichLayout::joinPages() {
    cvRestorePlaces(m_lines);
    m_height = m_heightInOnePiece;
    m_isBroken = false;
}

void CVRichLayout::draw(CVDevice& device, CVPoint corner, int top, int bottom, std::optional<CVColor> color) const {
    const auto forEachPiece = [&](const auto& visit) {
        int paragraph = -1;
        const auto isBetween = [&](const Line& line, double y) { return y + line.height > top + 1 && y < bottom; };
        for (auto block = m_lines.begin(); block != m_lines.end(); ++block) {
            // Whatever hangs is on the page of its paragraph. Where there are no pages, it may be seen without that.
            const auto anchor = std::find_if_not(block, m_lines.end(), std::mem_fn(&Line::isFrame));
            const bool isFrame = m_isBroken && block->isFrame && anchor != m_lines.end();
            const bool isFrameSeen = isFrame && isBetween(*anchor, corner.y + anchor->top);
            forEachLine({&*block, 1}, 0, [&](const Line& line, double lineTop) {
                const double y = corner.y + lineTop;
                paragraph += line.startsParagraph;
                const bool isSeen = isFrame ? isFrameSeen : isBetween(line, y);
                for (const CVRichPiece& piece : line.pieces)
                    if (isSeen || (piece.kind == Kind::hanging && !m_isBroken))
                        visit(piece, rectOf(piece, lineTop).moved(corner.x, corner.y), y, paragraph, isFrame);
            });
        }
    };
    const auto drawHanging = [&](bool behindText) {
        forEachPiece([&](const CVRichPiece& piece, const CVRect& rect, double, int, bool) {
            if (piece.kind != Kind::hanging)
                return;
            const CVRichPicture& picture = *piece.run->picture;
            if ((picture.place->isBehindText || m_text.part != CVRichPart::body) == behindText)
                device.drawPicture(picture.picture, rect);
        });
    };
    // The end of a page cuts what is higher than it, but nothing that hangs there. A last row has its line below it.
    const auto cut = [&](std::optional<CVSavedState>& saved, const CVRect& rect, bool isInFrame) {
        if (!m_isBroken || isInFrame || (rect.top >= top - 1 && rect.bottom <= bottom + 1))
            return;
        const CVRect bounds = device.clipBounds();
        saved.emplace(device);
        device.clip(CVRect{bounds.left, top - 1, bounds.right, bottom + 1});
    };
    drawHanging(true);
    // Neighbours share a border, which the ground of neither may cover.
    forEachPiece([&](const CVRichPiece& piece, const CVRect& rect, double, int, bool isInFrame) {
        if (piece.kind != Kind::ground || color)
            return;
        std::optional<CVSavedState> saved;
        cut(saved, rect, isInFrame);
        device.fillRect(rect, piece.style.color);
    });
    int begun = -1;
    forEachPiece([&](const CVRichPiece& piece, const CVRect& rect, double y, int paragraph, bool isInFrame) {
        if (std::exchange(begun, paragraph) != paragraph)
            device.beginParagraph(paragraph);
        if (piece.kind == Kind::hanging || piece.kind == Kind::ground)
            return;
        std::optional<CVSavedState> saved;
        cut(saved, rect, isInFrame);
        CVLineStyle style = piece.style;
        style.color = color.value_or(style.color);
        if (piece.kind == Kind::picture)
            device.drawPicture(piece.run->picture->picture, rect);
        else if (piece.kind == Kind::frame)
            drawFrame(device, rect, piece.sides, CVPen::solid(style.color));
        else if (!piece.text.empty() &&
                 (piece.kind == Kind::mark || isInFrame || (rect.bottom > top && rect.top < bottom)))
            device.drawTextLine(piece.text, corner.x + piece.x, std::round(y + piece.baseline), piece.font, style);
    });
    drawHanging(false);
}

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
        for (const CVRichPiece& piece : line.pieces)
            if (!first && piece.kind == CVRichPiece::Kind::ground && piece.style.color == color)
                first = rectOf(piece, lineTop);
    });
    return first;
}

std::optional<char32_t> CVRichLayout::missingCharacter() const {
    std::optional<char32_t> missing;
    forEachLine(m_lines, 0, [&](const Line& line, double) {
        for (const CVRichPiece& piece : line.pieces)
            if (piece.kind == Kind::text && !missing)
                missing = piece.font.missingCharacter(piece.text);
    });
    return missing;
}
