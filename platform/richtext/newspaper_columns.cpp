#include "platform/richtext/newspaper_columns.h"

#include <algorithm>
#include <iterator>

namespace {

using Line = CVRichLayout::Line;

void moveAcross(std::vector<Line>& lines, double distance) {
    for (Line& line : lines) {
        for (CVRichPiece& piece : line.pieces)
            piece.x += distance;
        for (std::vector<Line>& cell : line.cells)
            moveAcross(cell, distance);
    }
}

// Where each column ends when none is higher than this. A column has a line, however high that is.
std::vector<size_t> endsOf(const std::vector<Line>& lines, int count, double height) {
    std::vector<size_t> ends;
    for (size_t at = 0; int(ends.size()) < count; ends.push_back(at)) {
        const double top = at < lines.size() ? lines[at].top : 0;
        const size_t first = at;
        while (at < lines.size() && (at == first || lines[at].top + lines[at].height <= top + height + 0.5))
            ++at;
    }
    return ends;
}

// The lowest height at which the columns hold all lines, or the whole room.
double balancedHeight(const std::vector<Line>& lines, int count, double room) {
    double low = 0, high = room;
    while (high - low > 1) {
        const double middle = (low + high) / 2;
        (endsOf(lines, count, middle).back() == lines.size() ? high : low) = middle;
    }
    return high;
}

} // namespace

CVColumnsOfPage cvInColumns(std::vector<Line> lines, const CVNewspaperColumns& columns, double step, double room) {
    const double whole = lines.back().top + lines.back().height - lines.front().top;
    room = std::min(room, whole);
    const double height = columns.isBalanced ? balancedHeight(lines, columns.count, room) : room;
    CVColumnsOfPage result;
    auto begin = lines.begin();
    for (const size_t end : endsOf(lines, columns.count, height)) {
        const auto next = lines.begin() + std::ptrdiff_t(end);
        std::vector<Line>& column =
            result.line.cells.emplace_back(std::make_move_iterator(begin), std::make_move_iterator(next));
        moveAcross(column, step * double(result.line.cells.size() - 1));
        const double top = column.empty() ? 0 : column.front().top;
        for (Line& line : column) {
            line.top -= top;
            result.line.height = std::max(result.line.height, line.top + line.height);
        }
        begin = next;
    }
    result.rest.assign(std::make_move_iterator(begin), std::make_move_iterator(lines.end()));
    return result;
}
