#include "rf/engine/objects/columns/item_codes.h"

#include "rf/engine/common/query/query_mode.h"
#include "rf/engine/common/store/column_table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"

namespace {

bool usesCodeTable(const RFInstance& instance, const RFColumnGob& column) {
    if (const auto* edit = column.editAs<RFEditSettings>())
        return edit->options.has(RFEditOption::codeTable) || rfHasImpliedList(instance, column);
    return column.editAs<RFDropDownListSettings>() || column.editAs<RFDropDownSettings>();
}

} // namespace

bool rfHasImpliedList(const RFInstance& instance, const RFColumnGob& column) {
    return !column.namesEditStyle && !column.codeTable(instance).entries.empty();
}

bool rfMustBeListed(const RFColumnGob& column) {
    const auto validates = []<typename Option>(RFFlags<Option> options) {
        return options.has(Option::allowEdit) && options.has(Option::validation);
    };
    if (const auto* list = column.editAs<RFDropDownListSettings>())
        return validates(list->options);
    const auto* report = column.editAs<RFDropDownSettings>();
    return report && validates(report->options);
}

std::optional<std::u16string> rfWordForCode(RFInstance& instance, const RFColumnGob& column, std::u16string_view code) {
    if (rfInstanceUsesQueryPlainEdit(instance, column, instance.columns->currentRow))
        return std::nullopt;
    if (RFDropDownReport* report = RFDropDownReport::of(instance, column))
        if (const int entry = report->findData(code); entry >= 0)
            return report->entries()[size_t(entry)].display;
    const int entry = usesCodeTable(instance, column) ? column.codeTable(instance).findValue(code) : -1;
    return entry < 0 ? std::nullopt : std::optional(column.codeTable(instance).entries[size_t(entry)].display);
}

std::optional<std::u16string> rfCodeForWord(RFInstance& instance, const RFColumnGob& column, std::u16string_view word) {
    if (rfInstanceUsesQueryPlainEdit(instance, column, instance.columns->currentRow))
        return std::nullopt;
    if (RFDropDownReport* report = RFDropDownReport::of(instance, column))
        if (const int entry = report->findDisplay(word); entry >= 0)
            return report->entries()[size_t(entry)].code();
    const int entry = usesCodeTable(instance, column) ? column.codeTable(instance).findDisplay(word) : -1;
    return entry < 0 ? std::nullopt : std::optional(column.codeTable(instance).entries[size_t(entry)].value);
}
