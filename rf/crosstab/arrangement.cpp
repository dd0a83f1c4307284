/*
 * Takes snapshots of a crosstab's column names and widths and carries the user's changes over to
 * newly made columns. Three states are compared: `earlier`, before the user's changes, this one,
 * after them, and a fresh one taken from the new columns. Columns are matched by name.
 */
#include "rf/crosstab/arrangement.h"

#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"

#include <algorithm>

RFCrosstabArrangement::RFCrosstabArrangement(const RFInstance& instance) {
    if (const RFGridColumns* grid = rfLayoutOf(instance).gridColumns.get()) {
        for (const RFGridColumn& column : grid->shown()) {
            m_names.push_back(column.object->name);
            m_widths.push_back(rfDesignedValue(column.object->width));
        }
    }
}

int RFCrosstabArrangement::placeOf(const std::u16string& name) const {
    return std::ranges::count(m_names, name) == 1 ? int(std::ranges::find(m_names, name) - m_names.begin()) : -1;
}

void RFCrosstabArrangement::repeatChangesTo(const RFCrosstabArrangement& earlier, RFInstance& instance) const {
    RFGridColumns* const grid = rfLayoutOf(instance).gridColumns.get();
    if (!grid || (m_names == earlier.m_names && m_widths == earlier.m_widths))
        return;
    const RFCrosstabArrangement fresh(instance);
    for (size_t place = 0; place < m_names.size(); ++place) {
        const int before = earlier.placeOf(m_names[place]), now = fresh.placeOf(m_names[place]);
        // If the user went from 100 to 140 and the new column has 100, it gets 140. If it has 120,
        // the templates changed it and 120 stays.
        if (before >= 0 && now >= 0 && m_widths[place] != earlier.m_widths[size_t(before)] &&
            fresh.m_widths[size_t(now)] == earlier.m_widths[size_t(before)])
            grid->resize(now, m_widths[place]);
    }
    if (fresh.m_names != earlier.m_names || m_names == earlier.m_names)
        return;
    for (size_t place = 0; place < m_names.size(); ++place)
        grid->move(RFCrosstabArrangement(instance).placeOf(m_names[place]), int(place));
}
