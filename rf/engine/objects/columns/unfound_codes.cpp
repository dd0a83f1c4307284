#include "rf/engine/objects/columns/unfound_codes.h"

#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "runtime/text/guess.h"

#include <algorithm>

namespace {

struct Codes {
    bool hasFound = false, hasMissed = false;
};

Codes codesOf(const RFDataBuffer& rows, int column, RFDropDownReport& list) {
    constexpr int kEnough = 1000; // rows that say what the others are like
    Codes codes;
    for (int row = 0; row < std::min(rows.rowCount(), kEnough); ++row)
        if (const RFValueView code = rows.item(row, column); !code.isNull())
            (list.findData(code) < 0 ? codes.hasMissed : codes.hasFound) = true;
    return codes;
}

} // namespace

void rfTellUnfoundCodes(RFInstance& instance) {
    for (int number = 1; number < instance.columns->count(); ++number) {
        const RFColumnDef& column = instance.columns->columns[size_t(number)];
        RFDropDownReport* const list = column.object && column.object->edit.has(RFEditOption::autoRetrieve)
                                           ? RFDropDownReport::of(instance, *column.object)
                                           : nullptr;
        if (!list || list->entries().empty())
            continue;
        const Codes codes = codesOf(instance.columns->primary, number, *list);
        const RFDropDownSettings& settings = *column.object->editAs<RFDropDownSettings>();
        const RFColumnTable& table = *list->child().columns;
        const int data = table.numberOf(settings.dataColumn);
        const bool isOtherKind = data != 0 && rfIsText(table.columns[size_t(data)].type) != rfIsText(column.type);
        if (codes.hasMissed && (!codes.hasFound || isOtherKind))
            rfTellDoubt(rfNestedOwner(instance),
                        rfNameForAuthors(instance, *column.object) + u": The list " + settings.name + u" has " +
                            (codes.hasFound ? u"not all" : u"none") + u" of its values, which are shown as they are. " +
                            u"ddrf.datacolumn=" + ShrNamed(settings.dataColumn) +
                            (isOtherKind ? u" has another type." : u" must hold what this column holds."));
    }
}
