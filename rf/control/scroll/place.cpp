// The place: the one record and item where the keys work. In a window with the habits of forms it is seen before
// anything changes there, wherever the wheel and the bars have gone meanwhile.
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

// As much of the item as people need to read what they type.
bool RFScrollService::isPlaceSeen() const {
    constexpr int kLine = 12, kWord = 30;
    const int row = rfCurrentRow(*m_instance.report) - 1;
    if (row < 0 || !scrolls() || m_instance.units.isOnPaper() || rfShows3DView(m_instance) ||
        rfTreeHasMarkedBranch(m_instance)) // only arrows work there, and they show it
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
    item->bottom = std::max(item->bottom, item->top + 1); // nothing has no height
    const CVRect seen =
        item->intersected(rfBandPlaces(m_instance).rows).intersected(rfPaneRect(m_instance, isInSecondPane()));
    return !seen.isEmpty() && seen.height() >= std::min(item->height(), kLine) &&
           seen.width() >= std::min(item->width(), kWord);
}

bool RFScrollService::bringPlaceBack() {
    UpdateScrollBars();
    if (!rfFormHabits(m_instance).keysBringPlaceBack())
        return false;
    if (m_instance.units.isPreview) // its pages are only looked at
        return true;
    if (isPlaceSeen())
        return false;
    RFRowframe& report = *m_instance.report;
    rfSetCurrentItem(report, rfCurrentRow(report), rfCurrentColumn(report)); // one that is hidden now hands on
    m_instance.stopIfEnded();
    showCurrentItem(RFNavigation::stay);
    m_instance.display->editorChanged();
    return isPlaceSeen(); // a window that has no room for it hides nothing that could be shown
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
    if (rfCurrentRow(*m_instance.report) != shown + 1) // its text is refused, or the host keeps it
        showCurrentItem(RFNavigation::stay);
}
