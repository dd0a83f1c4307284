/*
 * Decides from the definition whether a report is read from the right, and from the letters
 * whether a text is. For a report that is not mirrored, two things must come together: the detail
 * band begins at the right, and some object has a right-to-left script. The positions are checked
 * first, and the objects are searched only if these fit.
 */
#include "rf/engine/render/direction.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/rowframe.h"

#include <unicode/ubidi.h>

#include <algorithm>

namespace {

int32_t leftOf(const RFBoxGob& box) {
    return rfDesignedValue(box.x);
}

// First and last are meant by column number, not by place. If column 1 stands at 900 and column 5
// at 100, the band begins at the right. A band without columns does not.
bool beginsAtRight(const RFBand& rows) {
    const RFColumnGob *first = nullptr, *last = nullptr;
    for (const auto& object : rows.objects) {
        if (object->kind != RFObjectKind::column || object->isLeftOut)
            continue;
        const auto& column = static_cast<const RFColumnGob&>(*object);
        first = !first || column.column < first->column ? &column : first;
        last = !last || column.column > last->column ? &column : last;
    }
    if (!first || leftOf(*first) != leftOf(*last))
        return first && leftOf(*first) > leftOf(*last);
    // The columns stand one below the other. The report begins at the right when more labels stand to their right.
    int before = 0, behind = 0;
    // A label exactly above the column counts as behind it, and a tie means left.
    for (const auto& object : rows.objects)
        if (object->kind == RFObjectKind::text)
            ++(leftOf(static_cast<const RFTextGob&>(*object)) < leftOf(*first) ? before : behind);
    return behind > before;
}

bool hasScriptFromRight(const RFGob& object) {
    // What a column will show is not known from the definition, so its flag decides.
    if (object.kind == RFObjectKind::column)
        return object.flags.has(RFObjectFlag::rightToLeft);
    const RFProperty* const words =
        object.kind == RFObjectKind::text ? &static_cast<const RFTextGob&>(object).text : nullptr;
    return words && *words && rfHasLettersFromRight((*words)->source);
}

} // namespace

bool rfIsDefinedFromRight(const RFInstance& instance) {
    // rfRunsFromRight is true for each mirrored report, so these are excluded first.
    return !rfIsMirrored(instance) && rfRunsFromRight(instance);
}

bool rfHasLettersFromRight(std::u16string_view text) {
    constexpr char16_t kFirst = 0x590;
    return std::ranges::any_of(text, [](char16_t c) {
        const UCharDirection direction = c < kFirst ? U_LEFT_TO_RIGHT : u_charDirection(c);
        return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
    });
}

bool rfRunsFromRight(const RFInstance& instance) {
    if (!instance.report || rfIsMirrored(instance))
        return instance.report != nullptr;
    if (!instance.report->detail || !beginsAtRight(*instance.report->detail))
        return false;
    bool hasScript = false;
    instance.report->forEachObject([&](const RFGob& object) { hasScript = hasScript || hasScriptFromRight(object); });
    return hasScript;
}

bool rfReadsFromRight(std::u16string_view text) {
    text = text.substr(0, 1000); // the beginning is enough, and long texts are checked for every page
    // The base direction is that of the first strong letter: a text that begins with Latin letters
    // and goes on in Hebrew is not read from the right, nor is one of digits alone.
    return rfHasLettersFromRight(text) && ubidi_getBaseDirection(text.data(), int32_t(text.size())) == UBIDI_RTL;
}
