#include "rf/engine/objects/columns/edit_rules.h"

#include "rf/engine/rows/store/code_table.h"

#include <algorithm>

namespace {

constexpr std::u16string_view kNullText = u"null!";

bool isRequired(const RFCheckBoxSettings& box, std::u16string_view) {
    return box.on != kNullText && box.off != kNullText && box.other != kNullText;
}

bool isRequired(const RFRadioButtonsSettings&, std::u16string_view codeTable) {
    std::vector<RFCodeTableEntry> entries = rfReadCodeTable(codeTable);
    return std::none_of(entries.begin(), entries.end(), [](const auto& entry) { return entry.value == kNullText; });
}

bool isRequired(const RFRichEditSettings&, std::u16string_view) {
    return false;
}

template <typename Settings>
bool isRequired(const Settings& settings, std::u16string_view) {
    return settings.options.has(decltype(settings.options)::BitType::required);
}

} // namespace

bool rfEmptyTextIsNull(const RFColumnGob& column) {
    return std::visit(
        [](const auto& settings) {
            using Option = typename decltype(settings.options)::BitType;
            if constexpr (requires { Option::nilIsNull; })
                return settings.options.has(Option::nilIsNull);
            else
                return false;
        },
        column.edit);
}

bool rfColumnIsRequired(const RFColumnGob& column, std::u16string_view codeTable) {
    return std::visit([&](const auto& settings) { return isRequired(settings, codeTable); }, column.edit);
}

bool rfRefusesNull(const RFColumnGob& column, std::u16string_view codeTable) {
    const auto* rich = column.editAs<RFRichEditSettings>();
    return rich ? rich->options.hasAny({RFRichEditOption::required, RFRichEditOption::requiredToo})
                : rfColumnIsRequired(column, codeTable);
}

bool rfIsDisplayOnly(const RFColumnGob& column) {
    if (const auto* mask = column.editAs<RFEditMaskSettings>())
        return mask->options.has(RFEditMaskOption::readOnly) && !mask->options.has(RFEditMaskOption::spin);
    return std::visit(
        []<typename Settings>(const Settings& edit) {
            using Option = typename decltype(edit.options)::BitType;
            if constexpr (requires { Option::displayOnly; })
                return edit.options.has(Option::displayOnly);
            else
                return false;
        },
        column.edit);
}
