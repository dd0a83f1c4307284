/*
 * Sets blocks from top to bottom and passes the height on from one to the next. Neighbouring table
 * rows are set together, paragraphs one at a time. A frame leaves the height as it was: its
 * content is set at the origin to learn its size, then the room finds its place, and its lines are
 * moved there.
 */
#include "platform/richtext/block_setter.h"

#include "platform/richtext/paragraph_setter.h"
#include "platform/richtext/table_setter.h"

#include <algorithm>
#include <cmath>

namespace {

using Line = CVRichLayout::Line;

double pixels(int twips, const CVRichLook& look) {
    return twips * look.pixelsPerInch / kTwipsPerInch;
}

// Of a frame that is as wide as its text.
double widthOfText(const CVRichBlock& frame, CVRichLook look) {
    std::vector<Line> lines;
    CVHangingRoom room(look, CVHangingRoom::Of::cell);
    look.wraps = false;
    cvSetBlocks(frame.cells.front().blocks, look, {0, 1}, 0, lines, room);
    return cvWidthOf(lines) + 1;
}

// It is higher than it says when its text is.
void setFrame(const CVRichBlock& block, const CVRichLook& look, CVStrip edges, double top, std::vector<Line>& lines,
              CVHangingRoom& room) {
    CVHangingRoom inside(look, CVHangingRoom::Of::cell);
    std::vector<Line> set;
    double width = pixels(block.frame->width, look), height = 0;
    // A frame without a width of its own is as wide as its unwrapped text. Its line with a single
    // cell is then built here by hand, and so gets its height here too.
    if (width > 0) {
        height = cvSetRows({&block, 1}, look, {0, HUGE_VAL}, 0, set, inside);
    } else {
        width = widthOfText(block, look);
        height = cvSetBlocks(block.cells.front().blocks, look, {0, width}, 0, set.emplace_back().cells.emplace_back(),
                             inside);
        set.front().height = height;
    }
    // All was set from 0, so the pieces move across by the left edge, while only the line itself
    // gets a new top.
    const CVHangingPicture place = room.hang(block.frameLook, {width, height}, edges, top);
    cvMoveAcross(set, place.left);
    lines.push_back(std::move(set.front()));
    lines.back().top = place.top;
    lines.back().isFrame = true;
}

} // namespace

double cvWidthOf(std::span<const Line> lines) {
    double width = 0;
    for (const Line& line : lines) {
        for (const CVRichPiece& piece : line.pieces)
            width = std::max(width, piece.x + piece.width);
        for (const std::vector<Line>& cell : line.cells)
            width = std::max(width, cvWidthOf(cell));
    }
    return width;
}

void cvMoveAcross(std::span<Line> lines, double distance) {
    for (Line& line : lines) {
        for (CVRichPiece& piece : line.pieces)
            piece.x += distance;
        for (std::vector<Line>& cell : line.cells)
            cvMoveAcross(cell, distance);
    }
}

double cvSetBlocks(std::span<const CVRichBlock> blocks, const CVRichLook& look, CVStrip edges, double top,
                   std::vector<Line>& lines, CVHangingRoom& room) {
    // A frame has cells too, and would pass for a table row without the second test.
    const auto isRow = [](const CVRichBlock& block) { return !block.cells.empty() && !block.frame; };
    int spaceAbove = 0; // that the last paragraph has left
    while (!blocks.empty()) {
        const size_t rows = size_t(std::ranges::find_if_not(blocks, isRow) - blocks.begin());
        if (rows > 0) {
            top = cvSetRows(blocks.first(rows), look, edges, top, lines, room);
            spaceAbove = 0;
        } else if (blocks[0].frame) {
            setFrame(blocks[0], look, edges, top, lines, room);
        } else {
            const CVParagraph& paragraph = blocks[0].paragraph;
            // Of two spaces that meet, the larger remains: after 200 twips below and with 120
            // above, the top goes back by 120, which leaves 200 and not 320. A table between them
            // ends this, a frame does not.
            if (look.habits.joinsSpaces)
                top -= pixels(std::min(spaceAbove, paragraph.format.seenBefore()), look);
            top = cvSetParagraph(paragraph, look, edges.begin, edges.end, top, lines, room);
            spaceAbove = paragraph.format.seenAfter();
        }
        // Without rows exactly one block was set, so at least one is dropped and the loop ends.
        blocks = blocks.subspan(std::max<size_t>(rows, 1));
    }
    return top;
}
