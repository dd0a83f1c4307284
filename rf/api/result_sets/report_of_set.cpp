// A host's result set becomes a report.
#include "rf/api/assembly.h"
#include "rf/api/items.h"
#include "rf/api/result_sets/result_sets.h"
#include "rf/engine/definition/generated_names.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/host_function.h"
#include "runtime/text/text.h"

#include <set>

namespace {

// Builds a new report from a host's result set and puts it in the place of an old one. The set's
// columns are read first and written out as a definition, which is compiled into an instance; then
// the rows are copied item by item into its primary buffer. Only after that is the old report
// looked up and replaced. Columns are matched by position alone: index 0 of the vector is column 1
// of both the set and the table.
struct SetColumn {
    std::u16string name;
    const RFResultSetType* type;
    int32_t length;
};

// Releases the text.
std::optional<std::u16string> taken(IRF_String* text) {
    // No text at all is kept apart from an empty one; for an item it means null.
    if (!text)
        return std::nullopt;
    // Copied before the release, which may free the characters.
    std::u16string copy(rfHostText(ShrHostFunction(text->slots->GetText)(text)));
    ShrHostFunction(text->slots->Release)(text);
    return copy;
}

std::optional<std::vector<SetColumn>> columnsOf(ICV_ResultSet& set) {
    int32_t count = 0;
    if (ShrHostFunction(set.slots->GetColumnCount)(&set, &count) < 0 || count > INT16_MAX)
        return std::nullopt;
    std::vector<SetColumn> columns;
    for (int32_t number = 1; number <= count; ++number) {
        IRF_String* name = nullptr;
        int64_t reserved = 0;
        int16_t code = 0;
        int32_t length = 0, moreReserved = 0;
        if (ShrHostFunction(set.slots->GetColumnMetaData)(&set, number, &name, &reserved, &code, &length,
                                                          &moreReserved) < 0)
            return std::nullopt;
        const auto type = std::ranges::find(kResultSetTypes, code, &RFResultSetType::code);
        // The name is taken before the type is checked, so it is released even when the code is
        // unknown. Until that check, type may point past the end of the table and must not be
        // read.
        columns.push_back({taken(name).value_or(u""), type, length});
        if (type == std::end(kResultSetTypes))
            return std::nullopt;
    }
    return columns;
}

std::u16string columnName(std::u16string_view given, int number, std::set<std::u16string, std::less<>>& names) {
    // Drops everything up to the first point, so "dept.id" becomes "id". Without a point find
    // returns npos, and npos + 1 is 0, so nothing is removed.
    given.remove_prefix(given.find(u'.') + 1);
    std::u16string name =
        given.empty() ? u"col" + ShrIntegerText(number) : rfGenTableName({.name = given, .isWhole = true});
    // Each result is entered in names, so two columns called "id" still get different names.
    if (names.contains(name))
        name = rfGenUniqueName(name, false, [&](std::u16string_view other) { return names.contains(other); });
    names.insert(name);
    return name;
}

std::u16string rfResultSetToSyntax(const std::vector<SetColumn>& columns) {
    std::u16string text = u"release 25;\nrowframe()\nheader()\nsummary()\nfooter()\ndetail()\ntable(\n";
    std::set<std::u16string, std::less<>> names;
    for (const SetColumn& column : columns) {
        text += u"column=(type=" + std::u16string(rfColumnTypeWord(column.type->type));
        // Only text and decimal types are written with a number in brackets: the length for text,
        // the scale for a decimal.
        if (column.type->code == RF_SET_CHAR || column.type->code == RF_SET_DECIMAL)
            text += u"(" + ShrIntegerText(column.length) + u")";
        // Every column adds exactly one name, so the size plus one is the number of this column:
        // two names are present when the third arrives.
        const std::u16string name = columnName(column.name, int(names.size()) + 1, names);
        // The full name from the set, prefix included, survives in dbname, while name holds the
        // shortened, unique one.
        text += u" updatewhereclause=yes name=" + name + u" dbname=\"" +
                rfSyntaxEscapeText(column.name.empty() ? name : column.name) + u"\")\n";
    }
    return text + u")\nhtmltable()\n";
}

int rfResultSetCopyItem(ICV_ResultSet& set, const RFResultSetType& type, RFColumnTable& table, int row, int column) {
    // This value stays for a null text, a null number and a blob, which is not read from the set.
    std::optional<RFValue> value = RFValueView(type.type);
    if (type.getText) {
        IRF_String* given = nullptr;
        // The entry for the type holds a pointer to the slot that reads it, so one call serves all
        // types that come as text.
        if (ShrHostFunction(set.slots->*type.getText)(&set, row, column, &given) < 0)
            return RF_UNKNOWN;
        if (const std::optional<std::u16string> text = taken(given))
            value = RFValue::parse(*text, type.type);
    } else if (type.code != RF_SET_BLOB) {
        double number = 0;
        int32_t isNull = 0;
        if (ShrHostFunction(set.slots->GetDouble)(&set, row, column, &number, &isNull) < 0)
            return RF_UNKNOWN;
        if (!isNull)
            value = RFValueView::ofNumber(number);
    }
    // Only a text that could not be parsed as the column's type leads here.
    if (!value)
        return RF_WRONG_TYPE;
    // Nulls are not written; the item stays as NewRow left it.
    return value->isNull() ? 0 : int(rfTableSetItemTyped(table, {RF_PRIMARY, row, column}, *value));
}

int rfResultSetCopyRows(ICV_ResultSet& set, const std::vector<SetColumn>& columns, RFColumnTable& table) {
    int32_t count = 0;
    if (ShrHostFunction(set.slots->GetRowCount)(&set, &count) < 0 || count > kMostMadeRows)
        return RF_UNKNOWN;
    for (int row = 1; row <= count; ++row) {
        table.primary.NewRow();
        // The status call counts rows from 0, while the set and the item positions count from 1.
        table.primary.setRowStatus(row - 1, RFRowStatus::newModified);
        for (size_t index = 0; index < columns.size(); ++index)
            if (const int result = rfResultSetCopyItem(set, *columns[index].type, table, row, int(index) + 1))
                return result;
    }
    return 0;
}

void takePlaceOf(RFInstance* old, RFWindow window, RFInstance& instance) {
    // Without a window the first test decides, so old may be null; with a window the caller
    // guarantees an old report.
    instance.isDataStore = !window || old->isDataStore;
    if (old) {
        instance.host = old->host;
        instance.isQuiet = old->isQuiet;
        instance.libraries = old->libraries;
        instance.events = {.mask1 = old->events.mask1,
                           .mask2 = old->events.mask2,
                           .handler = old->events.handler,
                           .controlNumber = old->events.controlNumber};
    }
    // The control carries out the exchange, so the destroying and the InitRuntime below are only
    // for reports without one.
    if (window)
        return rfControlReplaceReport(window, instance);
    // Comes after the settings above have been copied out of the old report.
    if (old)
        rfDestroyReport(*old);
    instance.report->InitRuntime();
}

} // namespace

int rfCreateFromResultSet(RFWindow window, RFInstance* old, ICV_ResultSet& set, RFInstance*& made) {
    const auto columns = columnsOf(set);
    std::u16string error;
    std::unique_ptr<RFInstance> instance = columns ? rfCompile(rfResultSetToSyntax(*columns), error) : nullptr;
    if (!instance)
        return RF_UNKNOWN;
    // Before the old report ends, because the set may read one of its buffers.
    const int result = rfResultSetCopyRows(set, *columns, *instance->columns);

    // Looked up only now, because the host's functions ran during the copying and may have
    // destroyed the report. With a window the old that was passed in is ignored; without one, a
    // dead old counts as none.
    old = window ? rfReportOfHandle(window) : rfInstanceIsAlive(old) ? old : nullptr;
    if (window && !old)
        return RF_UNKNOWN;
    // The caller gets the report even if the copying stopped early, so a nonzero result can come
    // with a report. On the returns before this, made is untouched and the new instance is freed.
    made = instance.release();
    // A handle that has no control behind it is passed on as 0, so its report is replaced directly
    // and the new one becomes a data store.
    takePlaceOf(old, window && rfControlReport(window) ? window : 0, *made);
    rfInstanceRowsChanged(*made, {RFRowsChange::replaced});
    return result;
}
