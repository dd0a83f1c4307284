/*
 * Spreads a change of rows to the reports that show the same store. RFRowsNews::add updates
 * totals, current row and layout marks in each of them, and tellHosts speaks to the hosts only
 * afterwards, since a host may destroy any report. RFRowframe::rowsChanged is what a report does
 * for itself: it marks its layout, passes the event on to whatever depends on the rows, and
 * paints. RFRowPass keeps the rows in place for code that loops over them.
 */
#include "rf/engine/rows/operations/row_changes.h"

#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/dependencies.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/above/row_digest.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/shown_changes.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/operations/joined_items.h"
#include "rf/engine/rows/totals/totals.h"

namespace {

bool isAsWideAsItsValues(const RFGob& object) {
    if (!object.isField())
        return false;
    const auto& field = static_cast<const RFDataGob&>(object);
    // The width follows the data if it is sized automatically or comes from an expression that is
    // not constant.
    return field.widthAutosizeMode != 0 || !field.width->isConstant();
}

// A new value may give rows another place, or columns another width.
bool placesRows(const RFRowframe& report, int changedRow) {
    const RFInstance& instance = report.instance;
    // These cases count as placing rows without a look at the bands. Groups matter only if the
    // totals say that the rows may now be grouped differently.
    const bool mayHaveOtherGroups = !report.groups.empty() && instance.totals->mayHaveOtherGroups();
    if (instance.isNestedChild || mayHaveOtherGroups || report.tree || !report.nestedReports.empty() ||
        instance.presentation == RFPresentation::crosstab || instance.presentation == RFPresentation::richText)
        return true;
    bool grows = false;
    report.forEachBand([&](const RFBand& band) {
        const bool isDetail = &band == report.detail.get();
        // An automatic height in the detail band does no harm if the layout keeps the height of
        // the changed row. In another band it counts at once.
        grows = grows || (band.heightAutosize && !(isDetail && instance.layout->keepsHeight(changedRow)));
    });
    return grows ||
           (rfIsGrid(instance.presentation) && std::ranges::any_of(report.detail->objects, [](const auto& object) {
                return isAsWideAsItsValues(*object);
            }));
}

} // namespace

void RFRowsNews::add(RFInstance& instance, const RFRowsEvent& event) {
    // Holding the store keeps it alive for the whole loop, even if a report lets go of it.
    const std::shared_ptr<RFRowStore> rows = instance.columns->sharedRows();
    // The size is read again in each round, so the index stays in range if the list changes on the
    // way.
    for (size_t i = 0; i < rows->reports().size(); i++) {
        RFColumnTable& table = *rows->reports()[i];
        RFInstance& shown = table.instance;
        if (&table.rows() != rows.get()) { // a report in query mode shows criteria instead
            RFQueryMode::of(shown).forgetParkedLayout();
            continue;
        }
        // Stands before the test for a report, so that the totals of a table without one are also
        // kept right.
        shown.totals->rowsChanged(event);
        if (!shown.report)
            continue;
        rfFollowRows(*shown.report, event);
        shown.report->rowsChanged(event);
        // A changed item leaves the same row current, so there is nothing to announce to the host.
        if (event.change != RFRowsChange::itemChanged)
            m_shown.push_back(&shown);
    }
}

// Each host may destroy any of the reports.
void RFRowsNews::tellHosts() const {
    // Without news no host is called, so the origin cannot have ended here and needs no check.
    if (m_shown.empty())
        return;
    for (const RFInstance* shown : m_shown) {
        try {
            if (!shown->hasEnded())
                rfAnnounceCurrentItem(*shown->report);
        } catch (const RFInvalidObjectException&) {
            // The others go on without it.
        }
    }
    // Comes after the loop, so that the other reports have been told before the end of the origin
    // throws.
    m_origin.stopIfEnded();
}

void rfInstanceRowsChanged(RFInstance& instance, const RFRowsEvent& event) {
    RFRowsNews news(instance);
    news.add(instance, event);
    news.tellHosts();
}

void rfForEachReport(const std::shared_ptr<RFRowStore>& shared, const std::function<void(RFRowframe&)>& visit) {
    const std::shared_ptr<RFRowStore> rows = shared; // the report whose member this is may end meanwhile
    // A copy of the list keeps the loop steady when a visit changes which reports share the rows.
    const std::vector<RFColumnTable*> reports = rows->reports();
    for (const RFColumnTable* table : reports) {
        try {
            // The end of a report is tested first, because its rows may not be looked at after
            // that. Different rows mean that it is in query mode or has stopped sharing.
            if (!table->instance.hasEnded() && &table->rows() == rows.get())
                visit(*table->instance.report);
        } catch (const RFInvalidObjectException&) {
            // The others go on without it.
        }
    }
}

void rfInstanceHiddenRowsChanged(RFInstance& instance) {
    const std::shared_ptr<RFRowStore> rows = instance.columns->sharedRows();
    for (size_t i = 0; i < rows->reports().size(); i++)
        if (RFInstance& shown = rows->reports()[i]->instance; shown.report)
            rfInstanceRefreshDependentObjects(shown, RFDependency::rows);
}

void rfDismissPeers(RFRowStore& rows) {
    // Goes from the back, so the first report in the list keeps the rows. The loop ends because a
    // report that is given rows of its own leaves this list.
    while (rows.reports().size() > 1) {
        RFColumnTable& peer = *rows.reports().back();
        peer.showRows(std::make_shared<RFShownRows>());
        rfInstanceRowsChanged(peer.instance, {RFRowsChange::replaced});
    }
}

// The layout is only marked as stale and made again when somebody needs it, so that a program can change a thousand
// rows quickly.
void RFRowframe::rowsChanged(const RFRowsEvent& event) {
    // Without a row and a column the event stands for a wider change, and the layout is then
    // treated as if rows had moved.
    const bool isOneItem = event.change == RFRowsChange::itemChanged && event.row >= 0 && event.column > 0;
    const bool staysInPlace = isOneItem && !placesRows(*this, event.row);
    // If rows move but the layout can keep the heights of the others, a lesser mark is enough. In
    // the other branch a change in place adds no mark, but it does not clear an earlier one
    // either.
    if (!staysInPlace && instance.layout->keepsOtherHeights(event))
        instance.isLayoutStale.addRowsAlone();
    else
        instance.isLayoutStale |= !staysInPlace;
    instance.layout->rowsChanged(event);
    ++instance.changeCount;
    if (auto* shown = instance.states.find<RFShownChanges>())
        shown->isProviderStale |= event.change != RFRowsChange::itemChanged;
    instance.display->editorChanged();
    rfDropDownChanged(instance);
    rfNestedChildChanged(instance);
    rfJoinedRowsChanged(instance, event);
    // Tree nodes and digests hear of the change only if they exist already; none are made for it.
    if (RFTreeNodes* nodes = instance.states.find<RFTreeNodes>())
        nodes->rowsChanged(instance, event);
    if (RFRowDigests* digests = instance.states.find<RFRowDigests>())
        digests->rowsChanged(event);
    // All marks are set by now, so a report that is out of sight or has redraw off skips only the
    // painting.
    if (!instance.display->isInWindow() || instance.isRedrawOff)
        return;
    // Where objects move or repeated values are hidden, other places have to be painted, too.
    if (staysInPlace && !instance.hasRowProperties && settings.sparse.empty())
        rfInstanceRefreshDependentObjects(instance, event.column, event.row);
    else
        instance.display->invalidateAll();
}

// Shares ownership of the shown rows, so that the store is still there for the destructor if the
// report goes during the pass.
RFRowPass::RFRowPass(RFColumnTable& table) : m_rows(table.shownRows()) {
    m_rows->store->beginPass();
}

// Runs when an expression throws, too, so the store does not stay locked in a pass.
RFRowPass::~RFRowPass() {
    m_rows->store->endPass();
}
