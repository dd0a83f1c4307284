// How objects show that they have the focus, lie under the pointer or are selected.
#include "platform/draw/look.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/store/column_table.h"

// Null outside of a window and during printing, so callers have to test it before reading marks.
const RFMarks* RFPaintService::marks() const {
    const RFRenderingEngine& renderer = rfRendererOf(m_instance);
    return renderer.isInWindow() && !m_instance.units.isPrinting ? &renderer.marks : nullptr;
}

bool RFPaintService::isHot(const RFGob& object) const {
    // Objects repeated within a line share the row of m_place; the added place in the line tells
    // them apart.
    return marks() && !isOnPaper() && marks()->hot.is(&object, m_place.row + rfPlaceInLine(object));
}

bool RFPaintService::hasFocus(const RFGob& object) const {
    if (!m_instance.view.hasFocus || isOnPaper())
        return false;
    const RFColumnTable& table = *m_instance.columns;
    const bool isInDetail = object.band->kind == RFBandKind::detail;
    const int row = m_place.row + rfPlaceInLine(object);
    // With a current column, the focus belongs to one cell. Row and column number are not enough,
    // because several objects may show the same column, so the object must be the current one too.
    // Columns outside the tab order and reports that are read-only show no focus.
    if (object.kind == RFObjectKind::column && table.currentColumn != 0) {
        const auto& column = static_cast<const RFColumnGob&>(object);
        return isInDetail && table.currentRow == row && table.currentColumn == column.column &&
               rfCurrentObject(*m_instance.report) == &object && column.tabSequence != kNotInTabOrder &&
               !m_instance.report->settings.isReadOnly;
    }
    // Objects other than columns get the focus through the marks, and only while there is no
    // current column.
    if (!marks() || table.currentColumn != 0 || marks()->focus.object.get() != &object)
        return false;
    // Objects in the detail follow the current row, whatever row the marks hold. A negative
    // current row counts as 0.
    return isInDetail ? m_instance.layout->lineOf(std::max(0, table.currentRow)) == row
                      : marks()->focus.is(&object, row);
}

// Wraps the painting of one object: selection colour beneath, then the object itself, then the
// focus on top.
void RFPaintService::paintMarkedObject(RFGob& object) {
    const bool isInRange =
        marks() && !isOnPaper() && object.band->kind == RFBandKind::detail && marks()->isSelected(object, m_place.row);
    const bool isText = object.isField() || object.kind == RFObjectKind::text;
    // In a selected node only fields and texts are highlighted; a selected range of cells is not
    // limited to these kinds.
    const bool isSelected = isInRange || (m_place.isSelectedNode && isText);
    const bool isFocused = hasFocus(object);
    // The place is looked up only for marked objects. If there is none, the object is visited as
    // usual and makes its own tests.
    const std::optional<CVRect> place = isSelected || isFocused ? findPlace(object, RFBorderStyle::box) : std::nullopt;
    if (!place) {
        object.Accept(*this);
        return;
    }
    // Filled before the cut below is made, because the marked cell need not lie within the
    // object's place.
    if (isInRange && rfFormHabits(m_instance).cellsAreMarkedAsText())
        m_device.fillRect(rfMarkedCell(m_instance, *place), selectionColor());
    const Cut cut(*this, place->grown(1, 1));
    const Place before = m_place;
    // This makes textColor choose the window colour instead of that of highlighted text.
    m_place.isInCellRange = isInRange && !rfFormHabits(m_instance).cellsAreMarkedAsText();
    // Keeps a highlight that was already set for the place.
    m_place.isHighlighted |= isSelected;
    // Must precede the visit, or the fill would cover the object. The highlight set above stops
    // paintGround from covering it in turn.
    if (isSelected)
        m_device.fillRect(*place, selectionColor());
    object.Accept(*this);
    // The place is shared with the objects painted next, so the flags set for this one must not
    // remain.
    m_place = before;
    // While a range of cells is selected, its colour alone marks it and no focus is drawn.
    if (isFocused && marks() && marks()->cells.empty())
        paintFocus(object, *place);
}

// Check boxes and radio buttons mark their label; the flat frame of a field changes its colour.
void RFPaintService::paintFocus(const RFGob& object, const CVRect& place) {
    if (object.kind == RFObjectKind::column) {
        const auto& column = static_cast<const RFColumnGob&>(object);
        const int row = rowOf(object), border = object.GetBorderStyle(m_instance, row);
        // A themed field with a lowered border, or an open one without border, shows the focus by
        // its own frame and needs no second one.
        const bool isFramed = m_style.controls && (border == RFBorderStyle::lowered ||
                                                   (border == RFBorderStyle::none && isOpenField(column, row)));
        // The frame is only noted here, not drawn. It may reach one pixel below the clip, so that
        // its lower edge is not lost in the last line.
        if (column.edit.has(RFEditOption::focusRectangle) && !isFramed)
            m_focusFrame = place.grown(1, 1).intersected(
                {m_place.clip.left, m_place.clip.top, m_place.clip.right, m_place.clip.bottom + 1});
    } else if (object.kind == RFObjectKind::button) {
        m_device.drawFocusRect(place.grown(-3, -3));
    } else if (object.flags.has(RFObjectFlag::focusRectangle)) {
        m_device.drawFocusRect(place.grown(-1, -1));
    }
}

// Where people work in a form, the current cell has the frame of a field.
void RFPaintService::paintFocusFrame(const CVRect& frame) {
    // Fills bands one pixel wide in the accent colour in place of the dotted rectangle.
    if (m_style.controls && rfFormHabits(m_instance).openFieldsHaveFrames())
        rfFillFrameBands(m_device, frame, 1, GetSysColor(CVLook::kAccent));
    else
        m_device.drawFocusRect(frame);
}

void RFPaintService::paintChoiceFocus(const RFColumnGob& column, const RFChoice& choice) {
    // Measures the label itself, so that the frame hugs the letters and not the whole room beside
    // the box.
    const CVSize size = cvMeasureText(choice.label, 0, column.fontAt(m_instance, rowOf(column)), CVTextBit::singleLine);
    const CVRect& room = choice.labelRect;
    const int left = column.flags.has(RFObjectFlag::rightToLeft) ? room.right - size.width : room.left;
    // Centred in height: a label 14 high in a room from 10 to 30 begins at 13.
    const CVRect label = CVRect::at(left, room.top + (room.height() - size.height) / 2, size.width, size.height);
    // A choice without a label has its box framed instead. A label too long for its room is cut to
    // it before the frame grows by one pixel at each side.
    m_device.drawFocusRect(choice.label.empty() ? choice.box.grown(1, 1) : label.intersected(room).grown(1, 0));
}
