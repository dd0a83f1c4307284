/*
 * Cuts a decimal to the scale of its column and logs a warning when that loses real digits,
 * remembering in the instance which column names were already reported.
 */
#include "rf/engine/rows/store/rounding.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/log.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <cmath>
#include <set>

namespace {

struct Told {
    std::set<std::u16string> columns;
};

// Sums of floating point numbers end in digits that nobody stored.
bool isNoise(const RFDecimal& value, const RFDecimal& rounded) {
    // The limit is relative: 0.30000000000000004 becoming 0.30 is noise, while 2.345 becoming 2.35
    // differs by far more than 2.345e-12.
    constexpr double kNoise = 1e-12;
    const double number = value.toDouble();
    return std::fabs(rounded.toDouble() - number) <= std::fabs(number) * kNoise;
}

} // namespace

RFDecimal rfRoundedForColumn(RFInstance& instance, const RFColumnDef& column, const RFDecimal& value) {
    if (value.isNull() || value.scale() <= column.scale)
        return value;
    const RFDecimal rounded = value.rounded(column.scale);
    // Noise is tested first, so that it does not use up the column's only warning.
    if (!isNoise(value, rounded) && instance.states.of<Told>().columns.insert(column.name).second)
        ShrLog(ShrLogSeverity::warning,
               ShrNamed(column.name) + u" is a decimal(" + ShrIntegerText(column.scale) + u"): " + value.toText() +
                   u" becomes " + rounded.toText() +
                   u" there before anything is calculated with it. A decimal(30) takes each value as it comes.");
    return rounded;
}
