/*
 * Uses the input as a display format and applies it to a fixed set of values of several types,
 * with very large, very small and contentless numbers among them. The results are not compared, so
 * only a crash or a sanitizer report counts as a failure.
 */
#include "runtime/format/display_format.h"
#include "tests/fuzz/text.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const RFValue values[] = {
        RFValueView::ofNumber(-1234.5678),
        RFValueView::ofNumber(0),
        RFValueView::ofNumber(1e300),
        RFValueView::ofDecimal(RFDecimal::fromText("99999999.995")),
        RFValueView::ofReal(1e-30f),
        RFValueView::ofText(u"some text"),
        RFValueView::ofDateTime(RFDateTime::dateTime(2024, 2, 29, 23, 59, 59, 999999)),
        RFValueView::ofDateTime(RFDateTime::date(1, 1, 1), RFValueType::date),
        RFValueView::ofDateTime(RFDateTime::time(0, 0, 0), RFValueType::time),
        RFValueView(RFValueType::number),
    };
    static const ShrRegion region;
    std::u16string pattern = fuzzText(data, size), text;
    for (const RFValue& value : values) {
        // Prepared anew for each value, because a pattern may suit one type and be refused for
        // another.
        auto format = ShrDisplayFormat::prepare(pattern, value.type(), region);
        if (!format)
            continue;
        format->format(value, text);
        // The form used for editing is derived from the same pattern and has to cope with the same
        // value.
        format->editForm().format(value, text);
    }
    return 0;
}
