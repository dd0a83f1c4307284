/*
 * Takes a snapshot of the rows in view, the current item and the sideways scroll positions, and
 * later compares it with the report as it stands then. The three callbacks share one immutable
 * snapshot through a shared pointer, so it lives as long as any of them. The one for keys asks
 * whether the same item is still current. The one for clicks answers with the distance to move the
 * click: zero to leave it, empty when its row cannot be matched or shown.
 */
#include "rf/control/scroll/seen_rows.h"

#include "platform/process/library_call.h"
#include "platform/windows/window.h"
#include "rf/control/control_window.h"
#include "rf/control/handles.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/hit_test.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/known_record.h"

#include <algorithm>
#include <vector>

namespace {

// Rows are remembered as records with their rectangles, not by number, because rows may be
// inserted, removed or sorted in between.
class SeenRows {
public:
    explicit SeenRows(RFInstance& instance)
        : m_instance(instance), m_current(*instance.columns, instance.columns->currentRow),
          m_hasCurrent(instance.columns->currentRow >= 0), m_column(instance.columns->currentColumn),
          m_rowChanges(instance.columns->rowChanges), m_scrollX(instance.view.scrollX),
          m_secondScrollX(instance.view.secondScrollX) {
        const RFDataBuffer& rows = instance.columns->primary;
        // Only rows that have a rectangle are kept, so a click elsewhere finds no entry here.
        for (int row = instance.view.firstRow; row <= instance.view.lastRow && rows.isRow(row); ++row)
            if (const std::optional<CVRect> place = rfInstanceGetRowRect(instance, row))
                m_rows.push_back({{*instance.columns, row}, *place});
    }

    // Who types ahead of the first rows means the place where they begin.
    bool hasSameItem() const {
        const RFColumnTable* const table = window() ? m_instance.get()->columns.get() : nullptr;
        // The record is looked up again: if it was row 4 and a row was inserted above it, it
        // matches when row 5 is now current.
        return !table || !m_hasCurrent ||
               (table->currentColumn == m_column && m_current.find(*table) == table->currentRow);
    }

    std::optional<CVPoint> find(CVPoint onScreen) const {
        const CVWindow* const shown = window();
        const CVPoint corner = shown ? shown->toScreen({}) : CVPoint{};
        const CVPoint point{onScreen.x - corner.x, onScreen.y - corner.y};
        const CVSize size = shown ? shown->pictureSize() : CVSize{};
        // Without a window the size stays zero, so no point lies inside and the instance is not
        // touched.
        if (!CVRect::at(0, 0, size.width, size.height).contains(point) || m_instance.get()->units.isPreview)
            return CVPoint{}; // it has nothing to do with the rows
        const RFView& view = m_instance.get()->view;
        // The remembered rectangles hold only for the old sideways positions, so these are put
        // back before rows are compared.
        if (view.scrollX != m_scrollX)
            control()->setViewPosition(RFViewPosition::across, m_scrollX);
        if (view.secondScrollX != m_secondScrollX)
            control()->setViewPosition(RFViewPosition::secondAcross, m_secondScrollX);
        return findRow(*m_instance.get(), point);
    }

    void tellLoss() const {
        if (RFInstance* const instance = m_instance.get())
            rfShowMessage(
                *instance,
                u"Not all that you typed meanwhile could be put where it was meant. Please type the rest again.");
    }

private:
    struct Row {
        RFKnownRecord record;
        CVRect place;
    };

    // Looked up afresh on each call, since the report may have ended since the snapshot.
    RFRowframeCtrl* control() const {
        RFInstance* const instance = m_instance.get();
        return instance ? rfWindowGetRowframeCtrl(rfControlOf(*instance)) : nullptr;
    }
    CVWindow* window() const { return control() ? control()->window() : nullptr; } // none for a data store

    std::optional<CVPoint> findRow(RFInstance& instance, CVPoint point) const {
        const CVRect rows = rfBandPlaces(instance).rows;
        const bool isAmongRows = point.y >= rows.top && point.y < rows.bottom;
        const auto isThere = [&](const Row& row) { return isAmongRows && row.place.contains(point); };
        const auto seen = std::ranges::find_if(m_rows, isThere);
        // Nothing was seen here as a row. The click stays if that is still so, but is refused if a
        // row has moved under it.
        if (seen == m_rows.end()) // a heading, a button, or an empty place
            return rfInstanceFindObjectAtPoint(instance, point).row < 0 ? std::optional(CVPoint{}) : std::nullopt;
        const RFColumnTable& table = *instance.columns;
        const int row = seen->record.find(table);
        const bool isOneOfSeveral = std::ranges::count_if(m_rows, isThere) > 1; // side by side, as labels are
        // Labels in one line can all contain the point, so the first match is trusted only while
        // the rows are unchanged.
        if (row < 0 || (isOneOfSeveral && table.rowChanges != m_rowChanges))
            return std::nullopt;
        // Keeps the offset inside the row: a click at 110 in a row from 100 moves by 60 when the
        // row now begins at 160. If the row is now only 8 high, the offset is cut to 7 and the
        // distance is 57.
        const auto moved = [&] {
            const std::optional<CVRect> place = rfInstanceGetRowRect(instance, row);
            const int y = place ? place->top + std::min(point.y - seen->place.top, place->height() - 1) : rows.bottom;
            return y >= rows.top && y < rows.bottom ? std::optional(CVPoint{0, y - point.y}) : std::nullopt;
        };
        if (const std::optional<CVPoint> distance = moved())
            return distance;
        // The row exists but is out of view, so it is scrolled to the top and measured once more.
        control()->scrolling().beginViewWith(row);
        return moved();
    }

    const RFInstanceRef m_instance;
    const RFKnownRecord m_current;
    const bool m_hasCurrent;
    const int m_column;
    const uint32_t m_rowChanges;
    const int32_t m_scrollX, m_secondScrollX;
    std::vector<Row> m_rows;
};

} // namespace

CVStillMeant rfWhatIsSeen(RFInstance& instance) {
    const auto seen = std::make_shared<const SeenRows>(instance);
    return {.keys =
                [seen] {
                    const CVLibraryCall call;
                    return seen->hasSameItem();
                },
            .click =
                [seen](CVPoint onScreen) {
                    const CVLibraryCall call;
                    std::optional<CVPoint> moved;
                    // An exception leaves the result empty, as for a row that is gone.
                    rfWithoutExceptions([&] { moved = seen->find(onScreen); });
                    return moved;
                },
            .tellLoss =
                [seen] {
                    const CVLibraryCall call;
                    rfWithoutExceptions([&] { seen->tellLoss(); });
                }};
}
