/*
 * Lays out table rows in passes, because a row's height is known only after its cells are set, and
 * a merged cell may need several rows. First each row becomes a line whose cells hold their own
 * lines, measured from the row's top, while the needed heights are collected. Then the row heights
 * are settled and the rows are placed one below the other. Last, the text in each cell moves down
 * to its place, and what exceeds an exact height is dropped.
 */
#include "platform/richtext/table_setter.h"

#include "platform/richtext/block_setter.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

using Kind = CVRichPiece::Kind;
using Line = CVRichLayout::Line;
using Merged = CVTableCell::Merged;
using Rows = std::span<const CVRichBlock>;

// A table may stand in the margins of a sheet. One that is still wider is made as wide as its text, so that nothing of
// it is cut off.
struct RowPlaces {
    double left, share = 1;

    RowPlaces(const CVRichBlock& row, const CVRichLook& look, CVStrip edges, CVStrip widest) {
        const auto pixels = [&](int twips) { return twips * look.pixelsPerInch / kTwipsPerInch; };
        constexpr int kLine = 2; // for the last one, which viewers hide at the edge of a page
        // A row needs at least one cell, as the last one gives its width.
        const double width = pixels(row.cells.back().right - row.left);
        const CVAlignment side =
            row.isRightToLeft && row.alignment == CVAlignment::left ? CVAlignment::right : row.alignment;
        // Negative for a table wider than the text: between edges 100 and 500, a width of 438
        // leaves -40, so a centred table starts at 80 and hangs out on both sides.
        const double free = edges.end - kLine - edges.begin - width;
        left = edges.begin + (side == CVAlignment::right    ? free
                              : side == CVAlignment::center ? free / 2
                                                            : pixels(row.left));
        if (look.wraps && width > widest.end - kLine - widest.begin) {
            // Between edges 100 and 500, a width of 796 gives a share of 398 / 796 = 0.5. The
            // lower bound of 1 keeps the share positive where the strip has no room.
            share = std::max(edges.end - kLine - edges.begin, 1.) / width;
            left = edges.begin;
        } else if (look.wraps) {
            // The table fits into the widest strip here, so it is only pushed back from the right
            // end.
            left = std::min(left, widest.end - kLine - width);
        }
        // Comes last, so that the left edge wins when a table that must not wrap is too wide for
        // both.
        left = std::max(left, widest.begin);
    }
};

// The cell below another one that goes on with it; null when there is none.
const CVTableCell* continuationOf(Rows rows, size_t row, const CVTableCell& cell) {
    // A cell that itself goes on from above passes this test too, so callers can follow a chain
    // row by row.
    if (cell.merged == Merged::no || row + 1 >= rows.size())
        return nullptr;
    const std::vector<CVTableCell>& below = rows[row + 1].cells;
    // Cells belong together by an equal right edge, not by their index, since rows may be divided
    // differently.
    const auto found = std::ranges::find(below, cell.right, &CVTableCell::right);
    return found != below.end() && found->merged == Merged::withAbove ? &*found : nullptr;
}

// Serves for one call of set(): the collected contents are never cleared. It keeps references to
// the look and the room, which must outlive it.
class TableSetter {
public:
    TableSetter(Rows rows, const CVRichLook& look, CVStrip edges, CVHangingRoom& room)
        : m_rows(rows), m_look(look), m_edges(edges), m_room(room), m_heights(rows.size()) {}

    double set(double top, std::vector<Line>& lines) {
        const size_t first = lines.size();
        for (size_t row = 0; row < m_rows.size(); ++row)
            lines.push_back(setRow(row));
        findHeights();
        // Taken only after all rows are added, since a growing vector would leave the span
        // dangling. Lines that were there before are skipped.
        const std::span<Line> set = std::span(lines).subspan(first);
        // The height from the current row to the table's end: rows of 20, 30 and 50 give 100, 80
        // and 50.
        double rest = std::accumulate(m_heights.begin(), m_heights.end(), 0.);
        for (size_t row = 0; row < m_rows.size(); rest -= m_heights[row++]) {
            const RowPlaces places = placesOf(m_rows[row]);
            top = m_room.topOfRows({places.left, places.left + widthOf(m_rows[row]) * places.share}, top,
                                   m_heights[row], rest);
            set[row].top = top;
            cvSetRowHeight(set[row], m_heights[row]);
            top += m_heights[row];
        }
        for (const Content& content : m_contents) {
            // A text of 30 in merged rows of 20 and 40 has 30 to spare, so it moves down by 15 for
            // the middle. Text that is too high stays at the top.
            const double free = std::max(0., heightOf(content) - content.height);
            const CVCellPlace place = m_rows[content.row].cells[content.cell].place;
            for (Line& line : set[content.row].cells[content.cell])
                line.top += place == CVCellPlace::middle ? free / 2 : place == CVCellPlace::bottom ? free : 0;
            // A cell that goes on below ties its first row to the next one.
            set[content.row].staysWithNext |= content.lastRow > content.row;
            // A negative height is exact. The last row decides, as it is the one that would have
            // grown for this cell.
            if (m_rows[content.lastRow].height < 0)
                set[content.row].hidesText |= hideEnd(set[content.row].cells[content.cell], heightOf(content));
        }
        return top;
    }

private:
    // What stands in a cell, which may go on in the rows below.
    struct Content {
        size_t row, cell, lastRow;
        double height;
    };

    // Of a text that needs more than the exact height of its rows. A line may stand a little over their edge.
    static bool hideEnd(std::vector<Line>& lines, double height) {
        constexpr double kMostOver = 0.3;
        const auto isOver = [&](const Line& line) { return line.top + line.height * (1 - kMostOver) > height; };
        const auto first = std::find_if(lines.begin() + (lines.empty() ? 0 : 1), lines.end(), isOver);
        // Dropped lines without pieces or cells don't count as hidden text. This must be asked
        // before they are erased.
        const bool hidesText = std::any_of(
            first, lines.end(), [](const Line& line) { return !line.pieces.empty() || !line.cells.empty(); });
        lines.erase(first, lines.end());
        return hidesText;
    }

    double pixels(int twips) const { return twips * m_look.pixelsPerInch / kTwipsPerInch; }
    double widthOf(const CVRichBlock& row) const { return pixels(row.cells.back().right - row.left); }
    RowPlaces placesOf(const CVRichBlock& row) const { return {row, m_look, m_edges, m_room.reachOf(m_edges)}; }

    double heightOf(const Content& content) const {
        double height = 0;
        for (size_t row = content.row; row <= content.lastRow; ++row)
            height += m_heights[row];
        return height;
    }

    void findHeights() {
        // The given height is the least one, or the exact one when negative; its sign is looked at
        // again below.
        for (size_t row = 0; row < m_rows.size(); ++row)
            m_heights[row] = pixels(std::abs(m_rows[row].height));
        std::ranges::stable_sort(m_contents, {}, &Content::lastRow); // what is above a last row is known then
        // Only the last row of a cell grows, by what is still lacking: a cell of 70 over two rows
        // of 20 makes the second one 50.
        for (const Content& content : m_contents)
            if (m_rows[content.lastRow].height >= 0)
                m_heights[content.lastRow] += std::max(0., content.height - heightOf(content));
    }

    Line setRow(size_t number) {
        const CVRichBlock& block = m_rows[number];
        const RowPlaces places = placesOf(block);
        const double end = places.left + widthOf(block) * places.share;
        // A row of exact height is never divided, whatever the block says.
        Line row{.isRow = true, .staysWhole = block.staysWhole || block.height < 0};
        double begun = 0; // by the cells so far
        for (const CVTableCell& cell : block.cells) {
            // Measured from the row's left edge to the cell's right one, less what is used up, so
            // rounding doesn't add up from cell to cell.
            const double width = pixels(cell.right - block.left) * places.share - begun;
            // From right to left, the first cell stands at the right end: with an end at 300 and a
            // width of 100, at 200.
            const double left = block.isRightToLeft ? end - begun - width : places.left + begun;
            // Must come first: the content goes into the last entry, and its index is noted for
            // set().
            row.cells.emplace_back();
            addContent(row, number, cell, left, width);
            addLook(row, number, cell, left, width);
            begun += width;
        }
        return row;
    }

    // Its lines are as long as the row is high, or as they like where that is open.
    double addTurned(Line& row, const CVRichBlock& block, const CVTableCell& cell, CVRichLook look, double left,
                     double width) const {
        CVHangingRoom room(m_look, CVHangingRoom::Of::cell);
        const double above = pixels(std::max(cell.paddingTop.value_or(0), cell.paddingLeft.value_or(block.cellGap)));
        const double below =
            pixels(std::max(cell.paddingBottom.value_or(0), cell.paddingRight.value_or(block.cellGap)));
        double length = pixels(std::abs(block.height)) - above - below;
        std::vector<Line> lines;
        // Without a height, or when the padding uses it up, the text is set once without wrapping
        // to measure it, and then again in that length. The trial lines are cleared because
        // setting adds to them.
        if (length <= 0) {
            const bool wraps = std::exchange(look.wraps, false);
            cvSetBlocks(cell.blocks, look, {0, 1}, 0, lines, room);
            look.wraps = wraps;
            length = cvWidthOf(lines) + 1;
            lines.clear();
        }
        const double thickness = cvSetBlocks(cell.blocks, look, {0, length}, 0, lines, room);
        const double free = std::max(width - thickness, 0.);
        // The lines pile up across the cell, so the vertical place moves them sideways: with a
        // width of 50 and a thickness of 20, the middle is 15.
        const double shift = cell.place == CVCellPlace::top ? 0 : cell.place == CVCellPlace::middle ? free / 2 : free;
        row.cells.back().push_back(turned(lines, cell.turn, {left, above, left + width, above + length}, shift));
        return above + length + below;
    }

    // Upwards, the first line is at the left; downwards, at the right.
    struct Edges {
        double left, top, right, bottom;
    };
    // Joins all lines into one that reaches from the row's top to the end of the text. Sideways
    // the edges are those of the page, vertically they count from the row's top.
    static Line turned(std::span<Line> lines, CVTextTurn turn, const Edges& edges, double shift) {
        Line result{.height = edges.bottom, .startsParagraph = true};
        const bool isUpwards = turn == CVTextTurn::upwards;
        for (Line& line : lines)
            for (CVRichPiece& piece : line.pieces) {
                // The old top, x, width and height are all needed to find the new ones, so this
                // stands before the top changes, and the swap comes after both.
                const double across = shift + line.top + piece.top;
                // From here on the baseline counts from the piece's own top.
                piece.baseline -= piece.top;
                // A piece at x 10, 30 wide, gets the top 104 - 10 - 30 = 64 upwards with a bottom
                // of 104, and 4 + 10 = 14 downwards with a top of 4.
                piece.top = isUpwards ? edges.bottom - piece.x - piece.width : edges.top + piece.x;
                piece.x = isUpwards ? edges.left + across : edges.right - across - piece.height;
                std::swap(piece.width, piece.height);
                piece.turn = turn;
                result.pieces.push_back(std::move(piece));
            }
        return result;
    }

    void addContent(Line& row, size_t number, const CVTableCell& cell, double left, double width) {
        const CVRichBlock& block = m_rows[number];
        const auto padding = [&](std::optional<int> own) { return pixels(own.value_or(block.cellGap)); };
        // Holds the changed copy of the look for as long as the reference below needs it.
        std::optional<CVRichLook> coloured;
        if (cell.ground)
            (coloured = m_look)->ground = cell.ground;
        const CVRichLook& look = coloured ? *coloured : m_look;
        const double paddingLeft = padding(cell.paddingLeft), inner = width - paddingLeft - padding(cell.paddingRight);
        if (cell.turn != CVTextTurn::none) {
            const double height = addTurned(row, block, cell, look, left + paddingLeft, inner);
            // Turned text counts for its own row alone, even in a merged cell.
            return m_contents.push_back({number, row.cells.size() - 1, number, height});
        }
        CVHangingRoom room(m_look, CVHangingRoom::Of::cell);
        double y = cvSetBlocks(cell.blocks, look, {left + paddingLeft, left + paddingLeft + inner},
                               pixels(cell.paddingTop.value_or(0) + cell.borderWidth), row.cells.back(), room);
        // A hanging picture may end below the text, and the cell must hold it too.
        for (const CVHangingPicture& picture : room.pictures())
            y = std::max(y, picture.bottom);
        size_t lastRow = number;
        // Follows the merged cells down: one in row 2 that goes on in rows 3 and 4 ends with 4 as
        // its last row.
        for (const CVTableCell* next = &cell; (next = continuationOf(m_rows, lastRow, *next));)
            ++lastRow;
        y += pixels(cell.paddingBottom.value_or(0));
        // An empty cell that continues another one needs no height, or its empty paragraphs would
        // make the row grow. If it has text, that counts.
        const bool isOnlyMerged =
            cell.merged == Merged::withAbove && std::ranges::all_of(cell.blocks, &CVRichBlock::isEmpty);
        m_contents.push_back({number, row.cells.size() - 1, lastRow, isOnlyMerged ? 0 : y});
    }

    // Leaves the heights open; cvSetRowHeight() fills them in once they are known.
    void addLook(Line& row, size_t number, const CVTableCell& cell, double left, double width) const {
        if (cell.ground)
            row.pieces.push_back({.kind = Kind::ground, .x = left, .width = width, .style = {*cell.ground}});
        // Borders between the parts of a merged cell are left out, so that it looks like one.
        CVBorderSides sides = cell.borders;
        if (cell.merged == Merged::withAbove)
            sides.set(CVBorderSide::top, false);
        if (continuationOf(m_rows, number, cell))
            sides.set(CVBorderSide::bottom, false);
        if (sides != CVBorderSides())
            row.pieces.push_back({.kind = Kind::frame,
                                  .x = left,
                                  .width = width + 1,
                                  .style = {cell.borderColor.value_or(kBlack)},
                                  .sides = sides});
    }

    const Rows m_rows;
    const CVRichLook& m_look;
    const CVStrip m_edges;
    CVHangingRoom& m_room;
    std::vector<double> m_heights; // of the rows
    // One for each cell, first in the order of the rows, then sorted by last row; so set() finds
    // the lines by the stored indexes.
    std::vector<Content> m_contents;
};

} // namespace

double cvSetRows(Rows rows, const CVRichLook& look, CVStrip edges, double top, std::vector<Line>& lines,
                 CVHangingRoom& room) {
    return TableSetter(rows, look, edges, room).set(top, lines);
}

// The pieces of a row are the grounds and frames of its cells.
void cvSetRowHeight(Line& row, double height) {
    row.height = height;
    // A frame is one pixel higher than its row, so that its bottom border falls on the top one of
    // the next row: for 20, the ground gets 20 and the frame 21.
    for (CVRichPiece& piece : row.pieces)
        piece.height = height + (piece.kind == Kind::frame ? 1 : 0);
}
