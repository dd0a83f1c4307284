/*
 * Spreads lines that were set in one piece over the columns of one page after the other.
 * cvInColumns asks for the room at each place and has Filler make a page, until no lines are left.
 * Filler lets cvBreakLines treat the columns as small pages stacked on each other, then cuts that
 * stack into columns and puts them side by side. Its m_rest, m_begin and m_known move on together
 * with each page.
 */
#include "platform/richtext/newspaper_columns.h"

#include "platform/richtext/block_setter.h"
#include "platform/richtext/pages.h"

#include <algorithm>
#include <iterator>

namespace {

using Line = CVRichLayout::Line;

// Fills the columns of one page after the other. A column is to its lines what a page is to others.
class Filler {
public:
    Filler(std::vector<Line>& lines, const CVNewspaperColumns& columns, CVColumnSteps steps,
           std::span<const CVHangingRoom::Column> known)
        : m_rest(lines), m_columns(columns), m_steps(steps), m_known(known) {
        const auto first = std::ranges::find_if_not(lines, &Line::isFrame);
        m_begin = first == lines.end() ? 0 : first->spaceAbove; // that is the space above all columns
    }

    bool isDone() const { return m_rest.empty(); }
    double begin() const { return m_begin; }

    Line fillPage(double top, double room, std::vector<CVHangingRoom::Column>& places) {
        double bottom = m_begin;
        for (const Line& line : m_rest)
            bottom = std::max(bottom, line.topInOnePiece + line.heightInOnePiece);
        // The rest may need less than the room, and then its height in one piece is enough.
        room = std::min(room, bottom - m_begin);
        const double height = m_columns.isBalanced ? balancedHeight(room) : room;
        // Needed after balancing, too, because the height tried last there need not be the one
        // that was chosen.
        const std::vector<double> begins = breakAt(height);
        Line page{.top = top};
        for (int number = 0; number < m_columns.count; ++number) {
            std::vector<Line>& column =
                page.cells.emplace_back(takeColumn(m_begin + (number + 1) * height, number == 0));
            for (Line& line : column) {
                // In the stack a column lies its number times the height below m_begin. With a
                // begin of 10 and a height of 300, a line at 620 in the third column gets the top
                // 10.
                line.top -= m_begin + number * height;
                page.height = std::max(page.height, line.top + line.height);
            }
            const double left = m_steps.left + m_steps.step * number;
            cvMoveAcross(column, left);
            // A column that is left without lines begins where the text ends.
            places.push_back({size_t(number) < begins.size() ? begins[size_t(number)] : bottom, left, top, height});
        }
        if (size_t(m_columns.count) < begins.size())
            m_begin = begins[size_t(m_columns.count)];
        m_known = m_known.subspan(std::min(m_known.size(), size_t(m_columns.count)));
        return page;
    }

private:
    std::vector<double> breakAt(double height) {
        std::vector<double> known;
        for (const CVHangingRoom::Column& column : m_known)
            known.push_back(column.begin);
        // Each try moves the lines, so the next one must start from their places in one piece.
        cvRestorePlaces(m_rest);
        return cvBreakLines(m_rest, {m_begin + height, height, 0.5, CVPageSizes::Rows::stayWhole}, known).begins;
    }

    // The lowest height at which the columns hold all lines, or the whole room.
    double balancedHeight(double room) {
        double low = 0, high = room;
        // high is the whole room or a height that has worked, so it can be returned as soon as the
        // gap is small enough.
        while (high - low > 1) {
            const double middle = (low + high) / 2;
            (breakAt(middle).size() <= size_t(m_columns.count) ? high : low) = middle;
        }
        return high;
    }

    // A frame goes with the line behind it.
    std::vector<Line> takeColumn(double end, bool isFirst) {
        size_t count = 0;
        // A line right at the end belongs to the next column, and 0.25 allows for rounding. A
        // frame does not raise the count by itself, so it waits for its line, unless it is the
        // very last.
        for (size_t i = 0; i < m_rest.size() && (m_rest[i].isFrame || m_rest[i].top < end - 0.25); ++i)
            if (!m_rest[i].isFrame || i + 1 == m_rest.size())
                count = i + 1;
        if (isFirst && count == 0) // one at least, or there would be no end of pages
            count = std::min<size_t>(1, m_rest.size());
        const auto first = m_rest.begin();
        m_rest = m_rest.subspan(count);
        return {std::make_move_iterator(first), std::make_move_iterator(first + std::ptrdiff_t(count))};
    }

    std::span<Line> m_rest;
    const CVNewspaperColumns& m_columns;
    const CVColumnSteps m_steps;
    std::span<const CVHangingRoom::Column> m_known;
    double m_begin; // of the rest, in one piece
};

} // namespace

CVSetColumns cvInColumns(std::vector<Line> lines, const CVNewspaperColumns& columns, CVColumnSteps steps, double top,
                         const std::function<double(double top)>& roomBelow,
                         std::span<const CVHangingRoom::Column> known) {
    Filler filler(lines, columns, steps, known);
    CVSetColumns set{.end = top + filler.begin()};
    while (!filler.isDone()) {
        set.pages.push_back(filler.fillPage(set.end, roomBelow(set.end), set.places));
        // The next page follows the longest column, not the room that was offered.
        set.end += set.pages.back().height;
    }
    return set;
}
