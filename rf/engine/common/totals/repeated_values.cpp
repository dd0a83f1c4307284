/*
 * Decides, for a row about to be painted, which of the listed objects hide a value that repeats
 * the row above. The list is walked in its order, and the first object that differs makes itself
 * and all later ones show. At the beginning of a page or group nothing is hidden. The result is
 * left in the flags of the objects, so it holds for one row at a time.
 */
#include "rf/engine/common/totals/repeated_values.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/objects/column.h"

namespace {

std::vector<RFGob*> suppressingObjects(const RFRowframe& rowframe) {
    std::vector<RFGob*> objects;
    std::u16string_view names = rowframe.settings.sparse;
    while (!names.empty()) {
        // Names are separated by tabs; the last has none, so npos is limited to the length. For
        // "a\tb" the first round removes 2 characters and the second the remaining one. Names
        // without an object are passed over.
        size_t end = std::min(names.find(u'\t'), names.size());
        if (RFGob* object = rowframe.FindObjectByName(names.substr(0, end)))
            objects.push_back(object);
        names.remove_prefix(std::min(end + 1, names.size()));
    }
    return objects;
}

// A new page or group begins.
bool beginsRun(RFInstance& instance, int row) {
    const RFDataBuffer& rows = instance.columns->primary;
    // Row 0 has to be answered here, because the comparisons read the row before.
    if (row <= 0 || row == instance.columns->firstRowOnPage)
        return true;
    const RFRowLayout& layout = rows.layout(row);
    if (instance.presentation != RFPresentation::crosstab && layout.groupBreak &&
        layout.groupBreak->firstBeginning >= 0)
        return true;
    return !instance.rowframe->groups.empty() && layout.page != rows.layout(row - 1).page;
}

bool repeatsRowAbove(RFInstance& instance, const RFGob& object, int row) {
    if (object.kind == RFObjectKind::column) {
        int column = static_cast<const RFColumnGob&>(object).column;
        const RFDataBuffer& rows = instance.columns->primary;
        return rfCompareValues(rows.item(row, column), rows.item(row - 1, column)) == 0;
    }
    if (object.kind == RFObjectKind::compute) {
        const auto& field = static_cast<const RFDataGob&>(object);
        // Each row gets a buffer of its own, since both texts must exist at once for the
        // comparison.
        std::u16string buffer, bufferAbove;
        return field.GetText(instance, row, buffer) == field.GetText(instance, row - 1, bufferAbove);
    }
    // Objects of other kinds have no value by row and do not interrupt a run.
    return true;
}

} // namespace

void rfInstanceMarkSuppressedValues(RFInstance& instance, int row) {
    bool repeats = !beginsRun(instance, row);
    for (RFGob* object : suppressingObjects(*instance.rowframe)) {
        // Once false it stays false. With region and city listed, a new region shows the city too,
        // even if its text is the same as above.
        repeats = repeats && repeatsRowAbove(instance, *object, row);
        object->flags.set(RFObjectFlag::suppressed, repeats);
    }
}
