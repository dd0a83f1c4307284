// The lines between the rows and columns of grids.
#include "rf/engine/common/colors.h"
#include "rf/engine/common/store/column_table.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/evaluation_row.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/tree_geometry.h"

#include <algorithm>
#include <ranges>

namespace {

struct GridColumn {
    const RFGob* object;
    int left, right;
};

// Of the detail band, as they stand side by side on the surface.
std::vector<GridColumn> gridColumns(RFInstance& instance, int left) {
    const RFEvaluationRow evaluation(instance, std::max(0, instance.view.firstRow));
    std::vector<GridColumn> columns;
    for (const auto& object : instance.rowframe->detail->objects) {
        const bool isData = object->kind == RFObjectKind::column || object->kind == RFObjectKind::compute;
        if (!isData || !rfIsVisible(instance, *object))
            continue;
        const int width = object->GetWidth(instance);
        const int x = left + rfMirroredX(instance, object->GetX(instance) + rfShiftOnPaper(instance, *object), width);
        if (width > 0)
            columns.push_back({object.get(), x, x + width});
    }
    std::ranges::sort(columns, {}, &GridColumn::left);
    return columns;
}

// The keys in an upper header of a crosstab: each has one cell over all its columns.
std::vector<GridColumn> spanningHeaders(RFInstance& instance, size_t level, int left) {
    const auto& headers = instance.rowframe->headers;
    std::vector<GridColumn> spans;
    if (instance.presentation != RFPresentation::crosstab || level == 0 || level >= headers.size())
        return spans;
    for (const auto& object : headers[level]->objects) {
        const int x = left + object->GetUnitX(instance) + rfShiftOnPaper(instance, *object);
        if (object->kind == RFObjectKind::text)
            spans.push_back({object.get(), x, x + object->GetUnitWidth(instance)});
    }
    return spans;
}

bool isInside(std::span<const GridColumn> spans, int edge) {
    constexpr int kRounding = 8; // pixels, of a printer too
    return std::ranges::any_of(
        spans, [&](const GridColumn& span) { return span.left < edge && edge + kRounding < span.right; });
}

CVColor lineColor(RFInstance& instance) {
    if (instance.units.isOnPaper())
        return kBlack;
    const int32_t own = instance.rowframe->settings.grid.lineColor;
    if (!(uint32_t(own) & kNoColor))
        return rfResolveColor(uint32_t(own));
    const CVColor face = GetSysColor(CVSystemColor::buttonFace);
    return rfDetailBandColor(instance) == face ? GetSysColor(CVSystemColor::buttonShadow) : face;
}

} // namespace

void RFPaintService::paintGridLines() {
    if (!rfGridLinesVisible(m_instance))
        return;
    const int origin = rfInstanceReportToClientX(m_instance, 0, m_isSecondPane);
    int left = origin;
    std::vector<GridColumn> columns = gridColumns(m_instance, left);
    if (m_instance.units.isOnPaper()) { // every sheet has lines around its own columns only
        left = std::max(left, m_places.rows.left);
        std::erase_if(columns, [&](const GridColumn& column) {
            return column.right <= m_places.rows.left || column.left >= m_places.rows.right;
        });
    }
    if (columns.empty())
        return;
    if (rfIsMirrored(m_instance)) { // the first column reaches to the right edge, with the buttons of the tree
        columns.back().right = rfInstanceReportToClientX(m_instance, rfMirroredX(m_instance, 0, 0), m_isSecondPane);
        left = columns.front().left - rfBevelLineWidth(m_instance);
        for (size_t i = 0; i + 1 < columns.size(); ++i)
            columns[i].right = columns[i + 1].left;
    }
    const RFGridStyle style = m_style.grid.value_or(RFGridStyle());
    const CVColor color = style.lines ? *style.lines : lineColor(m_instance);
    // Those of a theme run through the whole view.
    const int right = m_style.grid ? m_places.rows.right : std::min(columns.back().right, m_places.rows.right);
    const int width = rfBevelLineWidth(m_instance);
    const auto horizontal = [&](int bottom, int from, int to) {
        if (style.showsHorizontalLines)
            m_device.fillRect({from, bottom - width, to, bottom}, color);
    };
    const auto vertical = [&](int edge, int from, int to) {
        if (style.showsVerticalLines)
            m_device.fillRect({edge - width, from, edge, to}, color);
    };
    // Values that go on below are not cut off from them.
    const auto belowRow = [&](int row, int bottom) {
        m_repeated.moveTo(m_instance.columns->primary.isRow(row + 1) ? row + 1 : 0);
        int from = left;
        for (const GridColumn& column : columns) {
            if (!m_repeated.hides(*column.object))
                horizontal(bottom, from, &column == &columns.back() ? right : column.right);
            from = column.right;
        }
    };

    // Runs of bands without a gap between them, as pages on the screen have one.
    std::vector<std::pair<int, int>> blocks;
    const auto belowBand = [&](const RFStripBand& band) {
        const RFBandKind kind = band.band->kind;
        const int top = rfStripToClientY(m_instance, m_places, band.top);
        const int bottom = rfStripToClientY(m_instance, m_places, band.bottom);
        if (kind != RFBandKind::summary) {
            if (blocks.empty() || blocks.back().second != top)
                blocks.emplace_back(top, bottom);
            blocks.back().second = bottom;
        }
        const bool isSubtotal = kind == RFBandKind::groupTrailer && m_instance.presentation == RFPresentation::crosstab;
        if ((kind == RFBandKind::detail || (isSubtotal && bottom - top > 1)) && m_repeated.isUsed())
            belowRow(band.row, bottom);
        else if (bottom - top > 1 && (kind != RFBandKind::groupHeader || band.band->index == 0))
            horizontal(bottom, left, right);
    };
    {
        CVSavedState saved(m_device);
        m_device.clip(m_places.rows);
        const CVRect seen = m_places.rows.intersected(m_updateBounds);
        rfForEachStripBand(m_instance, rfClientToStripY(m_instance, m_places, seen.top),
                           rfClientToStripY(m_instance, m_places, seen.bottom), belowBand);
        for (const GridColumn& column : columns)
            for (const auto& [top, bottom] : blocks)
                vertical(column.right, top, bottom);
    }

    const int top = m_places.headers.front().top;
    for (size_t level = 0; level < m_places.headers.size(); ++level) {
        const bool isLast = level + 1 == m_places.headers.size();
        const std::vector<GridColumn> spans =
            isLast ? std::vector<GridColumn>() : spanningHeaders(m_instance, level, origin);
        for (const GridColumn& column : columns)
            if (&column == &columns.back() || !isInside(spans, column.right))
                vertical(column.right, m_places.headers[level].top,
                         isLast ? m_places.rows.top : m_places.headers[level + 1].top);
    }
    for (size_t level = 1; level < m_places.headers.size(); ++level) {
        const int y = m_places.headers[level].top;
        if (level == 1 || m_instance.presentation != RFPresentation::crosstab) {
            horizontal(y, left, right);
            continue;
        }
        int from = left; // the heading of a total reaches down to the rows
        for (const GridColumn& column : columns) {
            if (column.object->kind == RFObjectKind::column)
                horizontal(y, from, column.right);
            from = column.right;
        }
    }
    horizontal(m_places.rows.top, left, right);
    if (isOnPaper() || m_instance.isNestedChild || m_places.headers.size() > 1)
        horizontal(top + width, left, right);
    if (isOnPaper() || m_instance.isNestedChild || rfIsMirrored(m_instance))
        vertical(left + width, top,
                 blocks.empty() ? m_places.rows.top : std::min(blocks.back().second, m_places.rows.bottom));
}
