/*
 * Moves lines that were set in one piece onto pages, and notes where in that piece each page
 * begins. Breaker goes through the lines once: place decides whether a line stays, begins a page
 * or is a row to be split, and breakCells breaks the cells of a row in the same way. m_shift is
 * how far the pages have moved the lines so far, and it carries over to those that follow.
 * cvBreakLines expects lines at the places that cvRememberPlaces has stored; cvRestorePlaces
 * brings them back there for another try.
 */
#include "platform/richtext/pages.h"

#include "platform/richtext/table_setter.h"

#include <algorithm>
#include <cmath>

namespace {

using Line = CVRichLayout::Line;

constexpr double kRounding = 0.5;

// The height of a line and of those that must stay on its page. If no page can hold them, that of the line alone.
double heightOfGroup(std::span<const Line> lines, double pageHeight) {
    const double alone = lines.front().height - lines.front().spacing;
    double height = alone;
    for (size_t i = 0; i + 1 < lines.size() && lines[i].staysWithNext && !lines[i + 1].startsPage; ++i) {
        const Line& next = lines[i + 1];
        // Measured in one piece, since the lines behind the first have not been moved yet. The
        // spacing of the last one does not count: two lines of 20 with a spacing of 4 need 36.
        height = next.topInOnePiece + next.height - next.spacing - lines.front().topInOnePiece;
        if (height > pageHeight)
            return alone;
    }
    return height;
}

// Good for one run, as its state is not set back. m_begins starts with the place where the first
// page would begin if it were a whole one: a room of 300 on pages of 800 gives -500.
class Breaker {
public:
    Breaker(std::span<Line> lines, const CVPageSizes& pages, std::span<const double> knownBegins)
        : m_lines(lines), m_pages(pages), m_knownBegins(knownBegins), m_rims(pages.onFirst),
          m_end(pages.roomOnFirst), m_begins{pages.roomOnFirst - pages.height} {}

    CVPagesOfLines run() {
        size_t frames = 0; // before the next line, with which they go
        for (size_t i = 0; i < m_lines.size(); ++i) {
            Line& line = m_lines[i];
            if (line.isFrame) {
                ++frames;
                continue;
            }
            const bool isSplit = place(i);
            // The frames had to wait until their line had its place, and now move as far as it
            // did.
            for (; frames > 0; --frames)
                m_lines[i - frames].top += line.top - line.topInOnePiece;
            if (isSplit || (line.height > room() && mayBreakCells(line)))
                breakCells(line);
            m_bottom = line.topInOnePiece + line.heightInOnePiece;
            m_isFirst = false;
            // A split row or a line higher than a page can pass several ends. Each adds a page,
            // whose begin is at most the bottom of the line in one piece.
            for (; line.top + line.height > m_end + kRounding && (isSplit || line.height > room());
                 m_end += m_pages.height)
                m_begins.push_back(std::min(m_end - m_shift, m_bottom));
        }
        return {m_shift, m_end, std::move(m_begins)};
    }

private:
    double room() const { return m_pages.height - m_rims.above - m_rims.below; } // of a page

    bool mayBreakCells(const Line& line) const {
        return !line.cells.empty() && m_pages.rows == CVPageSizes::Rows::areBroken;
    }

    // Whether each text of a row has a part above the end of the page, and one of them another part below it.
    bool isSplitWell(const Line& row) const {
        // Counted from the top of the row, like the tops in its cells.
        const double room = m_end + m_pages.spare - row.top;
        if (!row.isRow || row.staysWhole || !mayBreakCells(row))
            return false;
        const auto isOver = [&](const std::vector<Line>& cell) {
            return !cell.empty() && cell.back().top + cell.back().height - cell.back().spacing > room;
        };
        return std::ranges::any_of(row.cells, isOver) && std::ranges::all_of(row.cells, [&](const auto& cell) {
                   return cell.empty() || cell.front().top + heightOfGroup(cell, this->room()) <= room;
               });
    }

    // True for a row that goes on over the next page.
    bool place(size_t index) {
        Line& line = m_lines[index];
        line.top += m_shift;
        const double height = heightOfGroup(m_lines.subspan(index), room());
        // A group higher than a page is not cut in this sense, as moving it would not help. Nor is
        // a line of which only the spacing passes the end: with a height of 20, a spacing of 4 and
        // 17 left, it stays and is shortened to 17.
        const bool isCut = line.top + height > m_end + m_pages.spare && height <= room();
        // A line at the top stays even if it is cut, or the page would be left empty.
        const bool isAtTop = line.top <= m_end - room() + kRounding;
        const bool isBehind = line.top >= m_end - kRounding; // only the space above it is on the last page
        if (isBehind || (line.startsPage && !m_isFirst))
            beginPage(index);
        else if (isCut && !line.staysWithNext && isSplitWell(line))
            return true;
        else if (isCut && !isAtTop)
            beginPage(index);
        else if (line.cells.empty() && line.top + line.height > m_end && line.height <= room())
            line.height = m_end - line.top; // or it would be seen on the next page, too
        return false;
    }

    // No space is seen above the first line, unless somebody sent it there.
    void beginPage(size_t index) {
        Line& line = m_lines[index];
        double begin = line.topInOnePiece - (line.startsPage ? line.spaceAbove : 0);
        // A begin that is known already is kept if it lies between the bottom of the last line and
        // the top of this one. Otherwise the lines have changed too much for it.
        if (const size_t number = m_begins.size(); number < m_knownBegins.size())
            if (const double known = m_knownBegins[number];
                known >= m_bottom - kRounding && known <= line.topInOnePiece + kRounding)
                begin = known;
        m_begins.push_back(begin);
        // Needs the rims of the old page, so it comes before they change. With pages of 800, rims
        // of 50 above and 30 below, and an end at 770, the sheet ends at 800, a line without space
        // goes to 850 and the new end is 1570.
        const double sheet = m_end + m_rims.below;
        m_rims = m_pages.rimsOf ? m_pages.rimsOf(index) : m_rims;
        const double top = sheet + m_rims.above + line.topInOnePiece - begin;
        m_shift += top - std::exchange(line.top, top);
        m_end = sheet + m_pages.height - m_rims.below;
    }

    void breakCells(Line& row) {
        double growth = 0;
        // Each cell is broken like a text of its own that begins at the top of the row. The one
        // that is moved furthest decides how much the row grows, and the lines below follow by
        // m_shift.
        for (std::vector<Line>& cell : row.cells)
            growth = std::max(growth, cvBreakLines(cell,
                                                   {.roomOnFirst = m_end - row.top,
                                                    .height = m_pages.height,
                                                    .spare = m_pages.spare,
                                                    .onFirst = m_rims},
                                                   {})
                                          .shift);
        cvSetRowHeight(row, row.height + growth);
        m_shift += growth;
    }

    const std::span<Line> m_lines;
    const CVPageSizes& m_pages;
    const std::span<const double> m_knownBegins;
    CVPageSizes::Rims m_rims;
    double m_end; // of the text on the present page
    double m_shift = 0, m_bottom = 0;
    bool m_isFirst = true;
    std::vector<double> m_begins;
};

} // namespace

void cvRememberPlaces(std::span<Line> lines) {
    for (Line& line : lines) {
        line.topInOnePiece = line.top;
        line.heightInOnePiece = line.height;
        std::ranges::for_each(line.cells, cvRememberPlaces);
    }
}

void cvRestorePlaces(std::span<Line> lines) {
    for (Line& line : lines) {
        line.top = line.topInOnePiece;
        if (line.cells.empty())
            line.height = line.heightInOnePiece;
        else
            cvSetRowHeight(line, line.heightInOnePiece);
        // The cells come after the height of their row, so that their stored places are what
        // stands in the end.
        std::ranges::for_each(line.cells, cvRestorePlaces);
    }
}

CVPagesOfLines cvBreakLines(std::span<Line> lines, const CVPageSizes& pages, std::span<const double> knownBegins) {
    return Breaker(lines, pages, knownBegins).run();
}
