// The lines between the rows and columns of grids.
#include "rf/engine/common/colors.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/evaluation_row.h"
#include "rf/engine/render/geometry.h"
#include "rf/engine/render/grid_columns.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/strip.h"

#include <algorithm>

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
        const int x = left + object->GetX(instance) + rfShiftOnPaper(instance, *object);
        const int width = object->GetWidth(instance);
        if (width > 0)
            columns.push_back({object.get(), x, x + width});
    }
    std::ranges::sort(columns, {}, &GridColumn::left);
    return columns;
}

bool showsGridLines(const RFInstance& instance, bool isOnPaper) {
    constexpr int kNever = 1, kOnScreen = 2, kOnPaper = 3;
    const int lines = instance.rowframe->settings.grid.lines;
    return rfIsGrid(instance.presentation) && lines != kNever && lines != (isOnPaper ? kOnScreen : kOnPaper);
}

CVColor lineColor(RFInstance& instance) {
    if (instance.units.isPrinting)
        return kBlack;
    const int32_t own = instance.rowframe->settings.grid.lineColor;
    if (!(uint32_t(own) & kNoColor))
        return rfResolveColor(uint32_t(own));
    const RFProperty& detail = instance.rowframe->detail->background.color;
    const CVColor face = GetSysColor(CVSystemColor::buttonFace);
    const bool isOnFace = rfResolveColor(uint32_t(rfInstanceEvalInteger(instance, detail, int32_t(kNoColor)))) == face;
    return isOnFace ? GetSysColor(CVSystemColor::buttonShadow) : face;
}

} // namespace

void RFPaintService::paintGridLines() {
    if (!showsGridLines(m_instance, isOnPaper()))
        return;
    int left = rfInstanceReportToClientX(m_instance, 0, m_isSecondPane);
    std::vector<GridColumn> columns = gridColumns(m_instance, left);
    if (m_instance.units.isPrinting) { // every sheet has lines around its own columns only
        left = std::max(left, m_places.rows.left);
        std::erase_if(columns, [&](const GridColumn& column) {
            return column.right <= m_places.rows.left || column.left >= m_places.rows.right;
        });
    }
    if (columns.empty())
        return;
    const CVColor color = lineColor(m_instance);
    const int right = std::min(columns.back().right, m_places.rows.right);
    const int gap = isOnPaper() ? 1 : 2; // between a column and the one before it
    const auto horizontal = [&](int y, int from, int to) { m_device.fillRect({from, y, to, y + 1}, color); };
    const auto vertical = [&](int x, int from, int to) { m_device.fillRect({x, from, x + 1, to}, color); };

    // Runs of bands without a gap between them, as pages on the screen have one.
    std::vector<std::pair<int, int>> blocks;
    {
        CVSavedState saved(m_device);
        m_device.clip(m_places.rows);
        const CVRect seen = m_places.rows.intersected(m_updateBounds);
        rfForEachStripBand(m_instance, rfClientToStripY(m_instance, m_places, seen.top),
                           rfClientToStripY(m_instance, m_places, seen.bottom), [&](const RFStripBand& band) {
                               const int top = rfStripToClientY(m_instance, m_places, band.top);
                               const int bottom = rfStripToClientY(m_instance, m_places, band.bottom);
                               const bool beginsBlock = blocks.empty() || blocks.back().second != top;
                               if (beginsBlock)
                                   blocks.emplace_back(top, bottom);
                               blocks.back().second = bottom;
                               const bool isInnerHeader =
                                   band.band->kind == RFBandKind::groupHeader && band.band->index > 0;
                               if (bottom - top <= 1 || isInnerHeader)
                                   return;
                               if (band.band->kind != RFBandKind::detail || !m_repeated.isUsed()) {
                                   horizontal(bottom - 1, left, right);
                                   return;
                               }
                               // Values that go on below are not cut off from them.
                               const int next = band.row + 1;
                               m_repeated.moveTo(m_instance.columns->primary.isRow(next) ? next : 0);
                               for (const GridColumn& column : columns)
                                   if (!m_repeated.hides(*column.object))
                                       horizontal(bottom - 1, std::max(left, column.left - gap), column.right);
                           });
        for (const GridColumn& column : columns)
            for (const auto& [top, bottom] : blocks)
                vertical(column.right - 1, top, bottom);
    }

    for (const CVRect& header : m_places.headers) {
        for (const GridColumn& column : columns)
            vertical(column.right - 1, header.top, header.bottom);
        if (header.top > m_places.headers.front().top)
            horizontal(header.top - 1, left, right);
    }
    horizontal(m_places.rows.top - 1, left, right);
    if (isOnPaper() || m_places.headers.size() > 1)
        horizontal(m_places.headers.front().top, left, right);
    if (isOnPaper() && !blocks.empty())
        vertical(left, m_places.headers.front().top, std::min(blocks.back().second, m_places.rows.bottom));
}
