/*
 * Finds free names for columns, and measures and sizes the headings above them. Positions are
 * compared by their designed values. `RFCrosstabNames` remembers the names it hands out, so one
 * object must serve all columns that need different names.
 */
#include "rf/crosstab/placing.h"

#include "rf/engine/render/direction.h"
#include "rf/engine/render/layout/geometry.h"
#include "runtime/text/text.h"

#include <algorithm>

std::u16string RFCrosstabNames::CopyName(const std::u16string& base, int ordinal) {
    constexpr size_t kLongest = 40, kKept = 34;
    // `insert` both tests and takes the name.
    if (base.size() <= kLongest && m_taken.insert(base).second)
        return base;
    // If "amount" is taken, ordinal 2 gives "amount_2", or "amount_3" if that is taken too. Long
    // names are cut to 34 characters, which leaves room for "_" and five digits within 40.
    for (;; ++ordinal)
        if (std::u16string name = base.substr(0, kKept) + u'_' + ShrIntegerText(ordinal); m_taken.insert(name).second)
            return name;
}

std::u16string rfCrosstabHeadingText(std::u16string_view key) {
    std::u16string text = rfSyntaxPlainText(ShrDoubled(key, u"&"));
    return text.empty() ? u" " : text;
}

std::vector<RFDataGob*> rfCrosstabHeads(const RFRowframe& report) {
    std::vector<RFDataGob*> heads;
    for (const auto& object : report.detail->objects)
        if (object->isField())
            heads.push_back(static_cast<RFDataGob*>(object.get()));
    // Stable, so columns at the same position keep their order in the band.
    std::ranges::stable_sort(heads, {}, [](const RFDataGob* head) { return rfDesignedValue(head->x); });
    return heads;
}

void rfCrosstabSpanHeaderText(RFInstance& instance, RFBoxGob& heading, std::span<RFDataGob* const> heads) {
    int32_t left = rfDesignedValue(heading.x), right = 0;
    for (const RFDataGob* head : heads) {
        if (!head || head->isLeftOut)
            continue;
        right = std::max(right, head->designedRight());
        left = std::min(left, rfDesignedValue(head->x));
    }
    // The left edge moves only in reports that run from the right.
    if (left < rfDesignedValue(heading.x) && rfRunsFromRight(instance))
        heading.x = rfConstantLength(instance, left, RFAxis::horizontal);
    // Calculated in 64 bits, because the difference may not fit into 32. Without a visible column
    // to the right of the heading's left edge, the width stays as it is.
    if (const int64_t width = int64_t(right) - rfDesignedValue(heading.x); width > 0 && width <= INT32_MAX)
        heading.width = rfConstantLength(instance, int32_t(width), RFAxis::horizontal);
}

std::u16string rfStatementTextOf(const RFInstance& instance, const RFObject& object) {
    RFSyntaxWriter writer(instance);
    object.WriteSyntax(writer);
    return std::move(writer.result);
}

void rfReadNext(RFCompileContext& context, std::u16string_view statement) {
    context.scanner = ShrTokenizer(statement);
}
