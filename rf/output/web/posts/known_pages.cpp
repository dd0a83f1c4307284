/*
 * Remembers for each page generation where its new rows stood, together with the life number that
 * the rows had. When that number changes, no page is known until followRetrieve() takes the new
 * one over; if add() comes first, it forgets them all.
 */
#include "rf/output/web/posts/known_pages.h"

#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"

RFKnownPages& RFKnownPages::of(RFInstance& instance) {
    return instance.states.of<RFKnownPages>(instance);
}

static uint64_t lifeOfRows(const RFInstance& instance) {
    const RFDataRows dataRows(instance);
    return instance.columns->rows().life();
}

void RFKnownPages::add(int32_t generation) {
    if (!areOfTheseRows())
        m_pages = {};
    followRetrieve();
    const RFDataRows dataRows(m_instance);
    const RFDataBuffer& rows = m_instance.columns->primary;
    Page& page = m_pages.open(generation) = {m_life};
    for (int row = 0; row < rows.rowCount(); ++row)
        if (rows.row(row).isNew())
            page.newRows[row] = {rows.row(row).id, row};
}

// Nothing means an unknown page, whose changes may be made; an empty map means a known page of an
// earlier life.
std::optional<RFKnownPages::NewRows> RFKnownPages::newRowsOf(int32_t generation) {
    const Page* const page = areOfTheseRows() ? m_pages.find(generation) : nullptr;
    if (!page)
        return std::nullopt;
    return page->life == m_life ? page->newRows : NewRows(); // other rows have been saved or dropped since
}

bool RFKnownPages::areOfTheseRows() const {
    return m_life == lifeOfRows(m_instance);
}

void RFKnownPages::followRetrieve() {
    m_life = lifeOfRows(m_instance);
}
