// The "place" is the current item, where keys work. In a window with the habits of forms, it is scrolled back into view
// before anything changes there, if the wheel or a scroll bar has moved it away.
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/scroll/scroll_service.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/tree/tree_nodes.h"

#include <algorithm>

// Whether enough of the current item is visible to read what is typed.
bool RFScrollService::isPlaceSeen() const {
    constexpr int kLine = 12, kWord = 30;
    const int row = rfCurrentRow(*m_instance.report) - 1;
    if (row < 0 || !scrolls() || m_instance.units.isOnPaper() || rfShows3DView(m_instance) ||
        rfTreeHasMarkedBranch(m_instance)) // only arrow keys work in a branch, and they scroll to it
        return true;
    const RFGob* object = currentObject();
    if (!object)
        return row >= m_instance.view.firstRow && row <= m_instance.view.lastRow;
    if (object->band->kind != RFBandKind::detail)
        return true;
    const RFRowPass pass(*m_instance.columns);
    std::optional<CVRect> item = rfInstancePlaceOfObject(m_instance, row, *object, isInSecondPane());
    if (!item)
        return false;
    item->bottom = std::max(item->bottom, item->top + 1); // an empty item may have no height
    const CVRect seen =
        item->intersected(rfBandPlaces(m_instance).rows).intersected(rfPaneRect(m_instance, isInSecondPane()));
    return !seen.isEmpty() && seen.height() >= std::min(item->height(), kLine) &&
           seen.width() >= std::min(item->width(), kWord);
}

bool RFScrollService::bringPlaceBack() {
    UpdateScrollBars();
    if (!rfFormHabits(m_instance).keysBringPlaceBack())
        return false;
    if (m_instance.units.isPreview) // a preview cannot be edited
        return true;
    if (isPlaceSeen())
        return false;
    RFRowframe& report = *m_instance.report;
    // If the item is hidden now, another one becomes current.
    rfSetCurrentItem(report, rfCurrentRow(report), rfCurrentColumn(report));
    m_instance.stopIfEnded();
    showCurrentItem(RFNavigation::stay);
    m_instance.display->editorChanged();
    return isPlaceSeen(); // false when the window is too small to show the item
}

bool RFScrollService::showsOneRecord() const {
    const RFRowframe& report = *m_instance.report;
    return scrolls() && rfFormHabits(m_instance).cardsFollowView() && !rfIsGrid(m_instance.presentation) &&
           !m_instance.units.isOnPaper() && report.detail &&
           (m_instance.presentation == RFPresentation::richText || // each begins a page
            2 * m_instance.units.toPixelsY(report.detail->height) > m_instance.pages.pageHeight);
}

bool RFScrollService::isCard() const {
    return showsOneRecord() || (scrolls() && rfFormHabits(m_instance).cardsKeepKeys() && !rfIsList(m_instance));
}

void RFScrollService::followView() {
    UpdateScrollBars();
    const RFView& view = m_instance.view;
    const int current = rfCurrentRow(*m_instance.report) - 1;
    if (current < 0 || !showsOneRecord() || isPlaceSeen())
        return;
    const int shown = rfInstanceRowAtY(m_instance, view.scrollY + m_instance.pages.pageHeight / 2);
    if (shown == current)
        return;
    Navigate(RFNavigation::clickedRow, shown + 1);
    if (rfCurrentRow(*m_instance.report) != shown + 1) // the typed text or the host has refused the change of row
        showCurrentItem(RFNavigation::stay);
}
