/*
 * Works out the signed distance in pixels that brings a column's edge to an edge of the view. Each
 * call takes a fresh snapshot of the scroll position, the pane's width and the columns that have a
 * width, and one method per kind of scroll searches that list. The caller's usual distance steps
 * in where a column is too wide or too far off to jump to. The scroll position itself is only read
 * here.
 */
#include "rf/engine/render/grid/grid_scroll.h"

#include "rf/engine/render/band_places.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/instance.h"

#include <algorithm>
#include <vector>

namespace {

constexpr int kGap = 2; // pixels that stay in view to the left of a column

class GridScroll {
public:
    GridScroll(RFInstance& instance, bool isSecondPane, int32_t usual)
        : m_hasTreeAtLeft(instance.presentation == RFPresentation::treeGrid && !rfIsMirrored(instance)),
          m_position(isSecondPane ? instance.view.secondScrollX : instance.view.scrollX),
          m_width(rfPaneRect(instance, isSecondPane).width()), m_usual(usual) {
        const int row = std::max(0, instance.view.firstRow);
        for (const RFGridColumn& column : rfLayoutOf(instance).gridColumns->shown()) {
            const int32_t width = column.object->GetWidth(instance, row);
            if (width > 0)
                m_columns.push_back({rfMirroredX(instance, column.object->GetX(instance, row), width), width});
        }
        // Mirroring turns the order round. The searches below need x to ascend, so the list is
        // turned back.
        if (rfIsMirrored(instance))
            std::ranges::reverse(m_columns);
    }

    int32_t amount(RFSidewaysScroll scroll) const {
        // The methods below use back() and size() - 1, which need at least one column.
        if (m_columns.empty())
            return 0;
        switch (scroll) {
        case RFSidewaysScroll::lineLeft:
            return lineLeft();
        case RFSidewaysScroll::lineRight:
            return lineRight();
        case RFSidewaysScroll::pageLeft:
            return pageLeft();
        case RFSidewaysScroll::pageRight:
            return pageRight();
        case RFSidewaysScroll::leftEnd:
            return to(0);
        case RFSidewaysScroll::rightEnd:
            return m_columns.back().right() + kGap - viewRight();
        }
        return 0;
    }

private:
    struct Column {
        int32_t x, width;
        int32_t start() const { return x - kGap; }
        int32_t right() const { return x + width; }
    };

    const bool m_hasTreeAtLeft;
    const int32_t m_position, m_width, m_usual;
    std::vector<Column> m_columns; // columns without a width are left out

    int32_t viewRight() const { return m_position + m_width; }
    // The furthest that a line scroll jumps to reach a column: 200 pixels in a view of 800, 20 in
    // one narrower than 88.
    int32_t twoLines() const { return 2 * (m_width < 88 ? 10 : m_width / 8); }
    // Gives a distance, not a position. An index past the end means the last column, and a column
    // at x 0, whose start is -2, is reached at 0.
    int32_t to(size_t column) const {
        return std::max(0, m_columns[std::min(column, m_columns.size() - 1)].start()) - m_position;
    }

    int32_t lineLeft() const {
        if (m_position == 0)
            return 0;
        // A column that is already aligned has its x 2 pixels right of the position and is passed
        // over, so that repeated calls move on. At position 300 in a view of 800, a start of 100
        // is just near enough and gives -200; a start of 99 gives the usual distance.
        size_t column = m_columns.size() - 1;
        while (column > 0 && m_columns[column].x >= m_position)
            --column;
        return m_columns[column].start() < m_position - twoLines() ? m_usual : to(column);
    }

    int32_t lineRight() const {
        size_t column = 0;
        while (column < m_columns.size() && m_columns[column].start() <= m_position)
            ++column;
        // No column begins further right, so at most the rest of the last one is brought into
        // view.
        if (column >= m_columns.size()) {
            const int32_t right = m_columns.back().right();
            return right <= viewRight() ? 0 : std::min(m_usual, right + kGap - viewRight());
        }
        if (m_columns[column].start() > m_position + twoLines())
            return m_usual;
        return to(m_hasTreeAtLeft && column == 0 ? 1 : column);
    }

    int32_t pageLeft() const {
        if (m_position == 0)
            return 0;
        const int32_t target = std::max(0, m_position - m_width);
        // From position 1000 in a view of 800 the target is 200. A column from 150 to 250 would be
        // cut there, so the next one comes to the left edge.
        const auto found = std::ranges::find_if(m_columns, [&](const Column& c) { return c.right() > target; });
        if (found == m_columns.end() || found->right() + kGap >= m_position)
            return m_usual;
        const size_t column = size_t(found - m_columns.begin());
        return to(found->start() == target ? column : column + 1);
    }

    int32_t pageRight() const {
        size_t column = m_columns.size() - 1;
        while (column > 0 && m_columns[column].x >= viewRight())
            --column;
        const Column& last = m_columns[column]; // the last visible column
        const bool isWhole = last.right() <= viewRight();
        if (isWhole && column == m_columns.size() - 1)
            return 0;
        // In a view from 0 to 800, a column from 700 to 1000 is cut and moves to the left edge, a
        // distance of 698.
        if (isWhole || (last.start() > m_position && m_columns.front().start() <= m_position))
            return to(isWhole ? column + 1 : column);
        // A wide column is scrolled until its end shows, unless that is a whole view or more away.
        return last.right() + kGap >= viewRight() + m_width ? m_usual : last.right() + kGap - viewRight();
    }
};

} // namespace

int32_t rfGridScrollAmount(RFInstance& instance, RFSidewaysScroll scroll, bool isSecondPane, int32_t usual) {
    return rfLayoutOf(instance).gridColumns ? GridScroll(instance, isSecondPane, usual).amount(scroll) : 0;
}
