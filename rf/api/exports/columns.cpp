// Exported functions: what columns are, and how they show, check and translate their values.
#include "platform/draw/text/text.h"
#include "rf/api/entry.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/store/code_table.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

namespace {

// Limits the shown text alone; the stored value after the tab is given in full.
constexpr size_t kLongestDisplay = 645;
constexpr std::u16string_view kNoListsInLetters = u"Letters in rich text have no lists of values.";

bool isRichText(const RFRowframe& report) {
    return report.instance.presentation == RFPresentation::richText;
}

// Calls the operation with the definition of a column that exists.
template <typename Operation>
int16_t withColumn(RFWindow window, int column, Operation operation) {
    // The operation's result passes through int and is then limited to 16 bits, so a text length
    // of 40000 reaches the host as 32767, not as a negative number.
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFColumnTable& table = *report.instance.columns;
        if (!table.isColumn(column))
            return RF_NO_COLUMN;
        const ShrReasonScope call;
        const int result = int(operation(report, table.columns[size_t(column)]));
        if (result == RF_WRONG_TYPE) // the general reason speaks of types, which does not apply here
            call.explain(u"Nothing shows the column.");
        return result;
    });
}

// A property that is not set counts as empty text, so the functions that read it give an empty
// text or a length of 0 instead of failing.
std::u16string_view sourceOf(const RFProperty& property) {
    return property ? std::u16string_view(property->source) : std::u16string_view();
}

// Shares its code with columns that nothing shows, so the reason is noted here, where the cause is
// still known.
int noList() {
    ShrNoteReason(u"The column has no list of values.");
    return RF_WRONG_TYPE;
}

// The entry as hosts read it: the shown text, a tab, the stored value.
int codeText(RFRowframe& report, const RFColumnDef& column, int index, std::u16string& text) {
    if (isRichText(report))
        return rfRefuse(RF_UNKNOWN, kNoListsInLetters);
    if (column.values.empty())
        return noList();
    const std::vector<RFCodeTableEntry> entries = rfReadCodeTable(column.values);
    // Hosts count entries from 1: with three entries, 1 to 3 are valid, while 0 and 4 give
    // `RF_NO_CODE`.
    if (index < 1 || size_t(index) > entries.size())
        return RF_NO_CODE;
    const RFCodeTableEntry& entry = entries[size_t(index) - 1];
    // An entry with both parts empty stays an empty text without the tab, so its length is 0 and
    // not 1.
    if (!entry.display.empty() || !entry.value.empty())
        text = entry.display.substr(0, kLongestDisplay) + u"\t" + entry.value;
    return 0;
}

// Writes the whole list back as one text in which a slash ends each entry: Yes with 1 and No with
// 0 become "Yes", tab, "1/No", tab, "0/". Slashes inside an entry go through `ShrDoubled` first,
// so that they are not taken for its end. No entries give an empty text, which the other functions
// treat as having no list.
void storeCodeTable(RFRowframe& report, RFColumnDef& column, const std::vector<RFCodeTableEntry>& entries) {
    std::u16string text;
    for (const RFCodeTableEntry& entry : entries)
        text += ShrDoubled(entry.display + u'\t' + entry.value, u"/") + u'/';
    column.values = std::move(text);
    report.rowsChanged({RFRowsChange::itemChanged}); // other texts may need another height or width
}

// The widest of the headings and totals that stand over or under a column of a grid, in pixels.
int widestInGridColumn(RFRowframe& report, const RFColumnGob& object) {
    // 0 stands for "nothing to consider", here and when the grid does not show the column. It has
    // no effect on the maximum that `rfFitColumn` takes.
    if (!rfLayoutOf(report.instance).gridColumns)
        return 0;
    const std::span<const RFGridColumn> columns = rfLayoutOf(report.instance).gridColumns->shown();
    const auto column = std::ranges::find(columns, &object, &RFGridColumn::object);
    if (column == columns.end())
        return 0;
    RFInstance& instance = report.instance;
    int widest = 0;
    // Other kinds of objects in the column do not count towards the width.
    for (const RFGob* other : column->objects) {
        if (other->kind == RFObjectKind::compute) {
            // Computed fields are measured for the first row only, unlike the column's own values,
            // for which `rfFitColumn` measures a range of rows.
            widest = std::max(widest, rfMeasureWidestText(instance, *static_cast<const RFComputeGob*>(other), 0, 0));
        } else if (other->kind == RFObjectKind::text) {
            const auto& heading = *static_cast<const RFTextualGob*>(other);
            RFShownText buffer;
            const std::u16string_view text = heading.GetText(instance, 0, buffer);
            widest = std::max(widest, cvMeasureText(text, 0, heading.fontAt(instance, kFirstRow), {}).width);
        }
    }
    return widest;
}

} // namespace

// Gives 0 for an unknown name and `RF_UNKNOWN` for a missing one. Since `rfAnswered` looks for
// reasons only when a result is negative, the 0 needs its reason noted here.
int16_t rfGetColumnNumber(RFWindow window, const char16_t* name) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        if (!name)
            return rfRefuse(RF_UNKNOWN, u"There is no name.");
        const int number = rfReportColumnNumber(report, name);
        return number != 0 ? number : rfRefuse(0, u"There is no column \"" + std::u16string(name) + u"\".");
    });
}

int16_t rfGetItemType(RFWindow window, int16_t column) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        // Computed fields are tried before the table of columns. One whose value type is none
        // answers like a column that does not exist.
        if (const RFComputeGob* field = rfReportComputedField(report, column))
            return field->valueType() == RFValueType::none ? RF_NO_COLUMN : int(field->valueType());
        const RFColumnTable& table = *report.instance.columns;
        return table.isColumn(column) ? int(table.columns[size_t(column)].type) : RF_NO_COLUMN;
    });
}

int16_t rfGetColumnType(RFWindow window, int16_t column) {
    // Spans the nested call of `rfGetItemType`: the count of running calls goes from 1 to 2 and
    // back to 1, so the application is not ended before the type has been translated.
    const RFExportedCall call;
    const int16_t number = rfGetItemType(window, column);
    // Failures of `rfGetItemType` must leave before the cast, which would treat their codes as
    // value types.
    if (number < 0)
        return number;
    const auto type = RFValueType(number);
    // All text types are reported as the one type string, whereas numbers, dates and times keep
    // their own code. What is left has no plain value and is refused.
    if (rfIsText(type))
        return int16_t(RFValueType::string);
    return rfIsNumeric(type) || rfIsDateTime(type) ? number
                                                   : rfRefuse(int16_t(RF_UNKNOWN), u"The column has no plain values.");
}

int16_t rfGetColumnFormat(RFWindow window, int16_t column, char16_t* buffer, int16_t capacity) {
    return withColumn(window, column, [&](RFRowframe&, const RFColumnDef& definition) {
        // The format belongs to the object that shows the column, not to the column. Without an
        // object the result is `RF_WRONG_TYPE`, for which `withColumn` supplies the reason.
        return definition.object ? rfGiveText(sourceOf(definition.object->format), buffer, capacity) : RF_WRONG_TYPE;
    });
}

int16_t rfGetColumnFormatLength(RFWindow window, int16_t column) {
    return withColumn(window, column, [&](RFRowframe&, const RFColumnDef& definition) {
        // Counts UTF-16 units without a closing zero.
        return definition.object ? int(sourceOf(definition.object->format).size()) : RF_WRONG_TYPE;
    });
}

int16_t rfSetColumnFormat(RFWindow window, int16_t column, const char16_t* format) {
    return withColumn(window, column, [&](RFRowframe& report, const RFColumnDef& definition) -> int {
        // Only a null format is refused here. An empty one goes on to `rfModifyColumn`, whose
        // result becomes the answer.
        if (!format)
            return rfRefuse(RF_UNKNOWN, u"There is no format.");
        return definition.object ? rfModifyColumn(report, column, u"format", format) : RF_WRONG_TYPE;
    });
}

int16_t rfGetColumnValidation(RFWindow window, int16_t column, char16_t* buffer, int16_t capacity) {
    return withColumn(window, column, [&](RFRowframe&, const RFColumnDef& definition) {
        // The rule is kept with the column itself, so it can be read even when no object shows the
        // column.
        return rfGiveText(sourceOf(definition.validation), buffer, capacity);
    });
}

int16_t rfGetColumnValidationLength(RFWindow window, int16_t column) {
    return withColumn(window, column, [&](RFRowframe&, const RFColumnDef& definition) {
        return sourceOf(definition.validation).size();
    });
}

int16_t rfSetColumnValidation(RFWindow window, int16_t column, const char16_t* rule) {
    return withColumn(window, column, [&](RFRowframe& report, const RFColumnDef&) -> int {
        if (report.instance.presentation == RFPresentation::crosstab)
            return RF_NO_COLUMN;
        return rfModifyColumn(report, column, u"validation", rfHostText(rule));
    });
}

int16_t rfGetColumnValue(RFWindow window, int16_t column, char16_t* buffer, int16_t capacity, int16_t index) {
    return withColumn(window, column, [&](RFRowframe& report, const RFColumnDef& definition) {
        std::u16string text;
        const int result = codeText(report, definition, index, text);
        // Runs even if `codeText` failed. The text is then still empty, and the failure takes
        // precedence over the number from copying.
        const int copied = rfGiveText(text, buffer, capacity);
        return result != 0 ? result : copied;
    });
}

int16_t rfGetColumnValueLength(RFWindow window, int16_t column, int16_t index) {
    return withColumn(window, column, [&](RFRowframe& report, const RFColumnDef& definition) {
        std::u16string text;
        const int result = codeText(report, definition, index, text);
        return result != 0 ? result : int(text.size());
    });
}

int16_t rfSetColumnValue(RFWindow window, int16_t column, const char16_t* value, int16_t index) {
    return withColumn(window, column, [&](RFRowframe& report, RFColumnDef& definition) -> int {
        if (isRichText(report) || !value)
            return rfRefuse(RF_UNKNOWN, value ? kNoListsInLetters : u"There is no entry for the list of values.");
        if (report.instance.presentation == RFPresentation::crosstab)
            return RF_NO_COLUMN;
        // Only indexes below 1 are refused, since one behind the end adds an entry.
        if (index < 1)
            return RF_NO_CODE;
        const std::u16string_view text = value;
        const size_t tab = text.find(u'\t');
        std::vector<RFCodeTableEntry> entries = rfReadCodeTable(definition.values);
        // With three entries, index 2 replaces the second one. Index 9 gives place 3, the list
        // grows to four, and the entry becomes the fourth, so no gap arises.
        const size_t place = std::min(size_t(index) - 1, entries.size());
        entries.resize(std::max(entries.size(), place + 1));
        // The shown text comes before the tab and the value after it. Without a tab the whole text
        // serves as both, so "Yes" is shown and stored as "Yes".
        entries[place] = {std::u16string(text.substr(0, tab)),
                          std::u16string(tab == text.npos ? text : text.substr(tab + 1))};
        storeCodeTable(report, definition, entries);
        return 0;
    });
}

int16_t rfResetColumnValues(RFWindow window, int16_t column) {
    return withColumn(window, column, [&](RFRowframe& report, RFColumnDef& definition) -> int {
        if (isRichText(report) || report.instance.presentation == RFPresentation::crosstab)
            return rfRefuse(RF_UNKNOWN, u"Letters in rich text and crosstabs have no lists of values.");
        if (definition.values.empty())
            return noList();
        storeCodeTable(report, definition, {});
        return 0;
    });
}

// Sets the width of a column to that of its widest text among the first `rows` rows and, in a
// grid, the headings and totals of that column. All measuring is in pixels; only the final width
// is converted to the report's units.
int16_t rfFitColumn(RFWindow window, int16_t column, int32_t rows, int16_t, const char16_t* extra) {
    return withColumn(window, column, [&](RFRowframe& report, const RFColumnDef& definition) -> int {
        RFInstance& instance = report.instance;
        if (!definition.object)
            return RF_NO_COLUMN;
        constexpr int kNarrowest = 4; // pixels
        // Asking for 50 rows of a report with 20 measures rows 0 to 19. With no rows, or a count
        // of 0 or less, values add nothing and the headings or the minimum decide.
        const int shown = std::min(rows, instance.columns->primary.rowCount());
        const int values = shown > 0 ? rfMeasureWidestText(instance, *definition.object, 0, shown - 1) : 0;
        int width = std::max({kNarrowest, values, widestInGridColumn(report, *definition.object)});
        // The extra text is never shown: its width in the column's font is added as room beside
        // the widest text.
        if (extra && *extra)
            width += definition.object->fontAt(instance, kFirstRow).textExtent(extra).width;
        return rfModifyColumn(report, column, u"width", ShrIntegerText(instance.units.coveringPixelsX(width)));
    });
}
