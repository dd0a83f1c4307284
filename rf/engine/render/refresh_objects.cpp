// Finds what must be painted again when one object changes.
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/dependencies.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/kinds/shapes.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <optional>

namespace {

struct Rows {
    int first, last;
};

// The rows for which an object must be painted again when `row` changes, or any row with kAllRows. Nothing for bands
// whose place is only found by painting.
std::optional<Rows> rowsShowing(const RFInstance& instance, const RFGob& object, int row) {
    const RFView& view = instance.view;
    switch (object.band->kind) {
    case RFBandKind::detail:
        // Below the last whole row, a part of the next one may be in view.
        return row == kAllRows ? Rows{view.firstRow, view.lastRow + 1} : Rows{row, row};
    case RFBandKind::header:
    case RFBandKind::background:
    case RFBandKind::foreground:
        return Rows{view.firstRow, view.firstRow};
    case RFBandKind::footer:
        return Rows{view.lastRow, view.lastRow};
    default:
        return std::nullopt;
    }
}

// A total in the detail band may have changed in every row.
bool showsTotal(const RFGob& object) {
    if (object.kind != RFObjectKind::compute || object.band->kind != RFBandKind::detail)
        return false;
    const RFProperty& expression = static_cast<const RFComputeGob&>(object).expression;
    return expression->tree && rfExprContainsAggregate(*expression->tree);
}

// The area of turned texts and pictures is known only when they are painted.
bool isTurned(const RFGob& object) {
    switch (object.kind) {
    case RFObjectKind::column:
    case RFObjectKind::compute:
    case RFObjectKind::text:
        return static_cast<const RFLetteredGob&>(object).font.escapement != nullptr;
    case RFObjectKind::bitmap:
        return static_cast<const RFBitmapGob&>(object).rotation != nullptr;
    default:
        return false;
    }
}

const RFPen* penOf(const RFGob& object) {
    switch (object.kind) {
    case RFObjectKind::line:
        return &static_cast<const RFLineGob&>(object).pen;
    case RFObjectKind::rectangle:
    case RFObjectKind::ellipse:
    case RFObjectKind::roundRectangle:
        return &static_cast<const RFShapeGob&>(object).pen;
    default:
        return nullptr;
    }
}

// The border that is painted around the object. Columns with a drop-down arrow have a frame at least.
int32_t paintedBorder(RFInstance& instance, const RFGob& object, int row) {
    if (object.kind == RFObjectKind::groupBox)
        return rfInstanceEvalInteger(instance, row, static_cast<const RFBoxGob&>(object).border);
    int32_t border = object.GetBorderStyle(instance, row);
    if (object.kind != RFObjectKind::column || !static_cast<const RFColumnGob&>(object).edit.control().isList)
        return border;
    if (border == RFBorderStyle::underline)
        return RFBorderStyle::shadowBox;
    return border >= RFBorderStyle::shadowBox && border <= RFBorderStyle::raised ? border : RFBorderStyle::box;
}

CVRect paintedRect(RFInstance& instance, const RFGob& object, int row, const CVRect& rect) {
    if (const RFPen* pen = penOf(object)) {
        int32_t width = rfInstanceEvalCoordinate(instance, row, pen->width) + 1;
        return rect.grown(width, width);
    }
    // A theme may add a frame to any object, and open fields have one.
    const bool mayHaveFrame = rfRendererOf(instance).theme() || rfFormHabits(instance).openFieldsHaveFrames();
    const int32_t added = mayHaveFrame ? RFBorderStyle::lowered : RFBorderStyle::none;
    const CVSize air = rfAirOfField(instance);
    return InflateByBorder(instance, rect, paintedBorder(instance, object, row))
        .united(InflateByBorder(instance, rect, added))
        .grown(air.width, air.height);
}

} // namespace

void RFRenderingEngine::refreshObject(const RFGob& object, int row) {
    refresh(object, row, 0);
}

void RFRenderingEngine::refresh(const RFGob& object, int row, int margin) {
    if (!m_view || m_instance.isRedrawOff)
        return;
    if (m_instance.presentation == RFPresentation::richText) { // the text around a field moves with it
        m_instance.isLayoutStale = true;
        return invalidateAll();
    }
    std::optional<Rows> rows = rowsShowing(m_instance, object, showsTotal(object) ? kAllRows : row);
    if (!rows || isTurned(object))
        return invalidateAll();

    const int rowCount = m_instance.columns->primary.rowCount();
    for (int shown = std::max(rows->first, 0); shown <= rows->last && shown < std::max(rowCount, 1); ++shown) {
        for (bool isSecondPane : {false, true}) {
            if (isSecondPane && m_instance.view.splitX == 0)
                continue;
            auto rect = rfInstanceGetObjectRect(m_instance, shown, object, isSecondPane);
            // The text may have been longer before, so the object is invalid down to the end of its row.
            const auto line =
                object.flags.has(RFObjectFlag::heightAutosize) ? rfInstanceGetRowRect(m_instance, shown) : std::nullopt;
            if (rect && line)
                rect->bottom = std::max(rect->bottom, line->bottom);
            if (rect)
                Invalidate(paintedRect(m_instance, object, shown, *rect).grown(margin, margin));
        }
    }
}

void RFRenderingEngine::refreshCurrentItem() {
    if (!m_view)
        return;
    m_view->editorChanged();
    const RFColumnTable& table = *m_instance.columns;
    const RFGob* object =
        table.isColumn(table.currentColumn) ? rfCurrentObject(*m_instance.report) : marks.focus.object.get();
    if (!object || !object->band || !table.primary.isRow(table.currentRow))
        return;
    if (m_instance.isLayoutStale || m_instance.rowsPerDetail > 1)
        invalidateAll();
    else
        // The focus frame is one pixel outside of the item, and marked cells of an open grid meet there.
        refresh(*object, table.currentRow, rfMarkedCell(m_instance, {}).bottom + 1);
}
