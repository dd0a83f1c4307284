// Script functions: the data of a chart.
#include "rf/api/exports/graph/script_call.h"
#include "rf/graph/dialogs/file_dialogs.h"

using namespace graphscript;

namespace {

// With takesReports off, no chart name is read after a report, so these functions reach only the
// chart of a graph control.
constexpr Signature kOfControl = {.takesReports = false};
constexpr Signature kLongOfControl = {.takesReports = false, .result = RF_TYPE_LONG};

// Repaints the chart after an insertion or import, and returns the number.
int32_t shownNumber(const Script& script, int32_t result) {
    // Zero does not repaint here, while redrawn repaints from 0 up. The number goes back
    // unchanged, not as a verdict.
    if (result > 0)
        script.redraw();
    return result;
}

int32_t insertCategory(Script& script, Value category, Integer position) {
    // A failure code below -1 reaches the script as -1, so -3 becomes -1.
    return std::max(shownNumber(script, ZIV_InsertCategoryObData(script, position, &category)), -1);
}

template <auto Store>
int32_t storePoint(const Script& script, int series, int position, Value first, std::optional<Value> second) {
    // A single value fills both slots, so the swap below makes no difference to it. With two, a
    // chart that does not take x first turns (10, 20) into {20, 10}, and the count passed on is 2.
    Value values[] = {first, second.value_or(first)};
    if (!script.takesXFirst())
        std::swap(values[0], values[1]);
    return Store(script, series, position, values, second ? 2 : 1);
}

using Row = std::optional<Long>;
using Column = std::optional<Integer>;

RFImportRequest importOf(uint16_t source, FileType type, Text text, Row first, Row last, Column column) {
    constexpr uint16_t kNoReader = 0x80;
    const bool isFile = source == RF_IMPORT_FILE;
    // A missing type means tabs for the clipboard and for strings. For a file the flags below go
    // by the ending instead.
    const Long number = type.number.value_or(1);
    const int kind = number == 1                              ? RF_IMPORT_TABS
                     : number == 2                            ? RF_IMPORT_CSV
                     : number == 15                           ? RF_IMPORT_XML
                     : isFile && (number == 7 || number == 8) ? RF_IMPORT_DBASE
                                                              : 0;
    // Only a file without a type is judged by its ending. Otherwise a known kind is joined to the
    // source, and an unknown one gives kNoReader: type 7 means dBASE for a file but yields 0x80
    // for a string.
    const int flags = isFile && !type.number ? RF_IMPORT_BY_ENDING : kind ? source | kind : kNoReader;
    // Rows left out run from 1 to -1, and a column left out is -1. The request holds only a
    // pointer to the text, which must therefore outlive the import.
    return {
        const_cast<char16_t*>(text), int16_t(flags), first.value_or(1), last.value_or(-1), column.value_or(-1), -1, -1};
}

int32_t import(const Script& script, RFImportRequest request) {
    return shownNumber(script, ZIV_Import(script, &request));
}

constexpr HostFormat kFormats[] = {{0, 1},  {2, 3},   {3, 4},   {4, 5},   {5, 6},   {6, 7},   {7, 8},   {8, 9},
                                   {9, 10}, {10, 15}, {14, 11}, {15, 12}, {17, 14}, {18, 13}, {24, 16}, {25, 17}};

int32_t encodingOf(Long host) {
    // 0, which fngrSaveAs passes when the script gives no encoding, ends at the code page like the
    // other unlisted numbers.
    return host == 1 ? RF_UTF16LE : host == 2 ? RF_UTF8 : host == 3 ? RF_UTF16BE : RF_CODE_PAGE;
}

// Nothing when the point holds no value of the type.
std::optional<RFValueView> valueAs(uint16_t type, RFGraph graph, int series, int point, int what) {
    if (type == RF_TYPE_DOUBLE)
        return RFValueView::ofNumber(ZIV_GetItemNumber(graph, series, point, what));
    // A null text falls through to the end, where found is still null, and so yields nothing.
    if (const Text text = type == RF_TYPE_TEXT ? ZIV_GetItemString(graph, series, point, what) : nullptr)
        return RFValueView::ofText(text);
    const RFDateTimeValue* found = nullptr;
    // Relies on the types from RF_TYPE_DATE to RF_TYPE_DATETIME being consecutive. A type outside
    // them leaves found null.
    if (type >= RF_TYPE_DATE && type <= RF_TYPE_DATETIME)
        ZIV_GetItemDateTime(graph, series, point, what, &found);
    return found ? std::optional(VmViewOf(*found)) : std::nullopt;
}

} // namespace

int32_t fngrAddCategory(RFCall* call) {
    // Adding passes position 0, as fngrAddSeries and fngrAddData do too; the insert functions pass
    // the script's own position.
    return run(
        call, [](Script& script, Value category) { return insertCategory(script, category, 0); }, kOfControl);
}

int32_t fngrInsertCategory(RFCall* call) {
    return run(
        call, [](Script& script, Value category, Integer at) { return insertCategory(script, category, at); },
        kOfControl);
}

int32_t fngrDeleteCategory(RFCall* call) {
    // redrawn returns a verdict, so the script does not get the number that the deletion returned.
    auto body = [](Script& script, Value category) {
        return script.redrawn(ZIV_DeleteCategoryObData(script, &category));
    };
    return run(call, body, kOfControl);
}

int32_t fngrAddSeries(RFCall* call) {
    auto body = [](Script& script, Text name) { return shownNumber(script, ZIV_CreateSeries(script, name, 0)); };
    return run(call, body, kOfControl);
}

int32_t fngrInsertSeries(RFCall* call) {
    auto body = [](Script& script, Text name, Integer at) {
        return shownNumber(script, ZIV_CreateSeries(script, name, at));
    };
    return run(call, body, kOfControl);
}

int32_t fngrDeleteSeries(RFCall* call) {
    auto body = [](Script& script, Text name) {
        return script.redrawn(ZIV_DestroySeries(script, script.series(name)));
    };
    return run(call, body, kOfControl);
}

int32_t fngrAddData(RFCall* call) {
    // The second value may be left out, but a null one stops the call: take marks it in m_hadNull,
    // and the body does not run.
    auto body = [](Script& script, Integer series, Value first, std::optional<Value> second) {
        return shownNumber(script, storePoint<ZIV_InsertItemObData>(script, series, 0, first, second));
    };
    return run(call, body, kLongOfControl);
}

int32_t fngrInsertData(RFCall* call) {
    auto body = [](Script& script, Integer series, Integer at, Value first, std::optional<Value> second) {
        return shownNumber(script, storePoint<ZIV_InsertItemObData>(script, series, at, first, second));
    };
    return run(call, body, kLongOfControl);
}

int32_t fngrModifyData(RFCall* call) {
    auto body = [](Script& script, Integer series, Integer point, Value first, std::optional<Value> second) {
        return script.redrawn(storePoint<ZIV_SetItemObData>(script, series, point, first, second));
    };
    return run(call, body, kOfControl);
}

int32_t fngrDeleteData(RFCall* call) {
    auto body = [](Script& script, Integer series, Integer point) {
        return script.redrawn(ZIV_DeleteItem(script, series, point));
    };
    return run(call, body, kOfControl);
}

int32_t fngrReset(RFCall* call) {
    auto body = [](Script& script, Long what) { return script.redrawn(ZIV_Reset(script, what)); };
    return run(call, body, kOfControl);
}

int32_t fngrImportClipboard(RFCall* call) {
    // Without a file type the first number counts as the first row: a chart followed by the plain
    // numbers 2 and 5 imports rows 2 to 5 as tabs.
    auto body = [](Script& script, FileType type, Row first, Row last, Column column, Column) {
        return import(script, importOf(RF_IMPORT_CLIPBOARD, type, nullptr, first, last, column));
    };
    return run(call, body, kLongOfControl);
}

int32_t fngrImportString(RFCall* call) {
    auto body = [](Script& script, FileType type, Text text, Row first, Row last, Column column, Column) {
        return import(script, importOf(RF_IMPORT_STRING, type, text, first, last, column));
    };
    return run(call, body, kLongOfControl);
}

int32_t fngrImportFile(RFCall* call) {
    // Nullable lets a null file name reach the body, where it opens the dialog just as an empty
    // one does.
    auto body = [](Script& script, FileType type, Nullable<Text> file, Row first, Row last, Column column, Column) {
        if (file.value && **file.value)
            return import(script, importOf(RF_IMPORT_FILE, type, *file.value, first, last, column));
        const std::u16string chosen = zivAskImportFile();
        // An empty choice gives -3. A chosen file is judged by its ending, and the fixed rows 1
        // and 0 and column 1 replace what the script passed. The request points into chosen, which
        // lives until the import has returned.
        return chosen.empty() ? -3 : import(script, importOf(RF_IMPORT_FILE, {}, chosen.c_str(), 1, 0, Integer(1)));
    };
    // When files are forbidden the function returns 0 before an argument is read, with the error
    // already set on the call.
    return mayUseFiles(call, u"ImportFile") && run(call, body, kLongOfControl);
}

int32_t fngrSeriesCount(RFCall* call) {
    return run(call, [](Script& script) { return ZIV_GetSeriesCount(script); });
}

int32_t fngrCategoryCount(RFCall* call) {
    return run(call, [](Script& script) { return ZIV_GetCategoryCount(script); });
}

int32_t fngrDataCount(RFCall* call) {
    auto body = [](Script& script, Text name) { return ZIV_GetItemCount(script, script.series(name)); };
    return run(call, body, {.result = RF_TYPE_LONG});
}

int32_t fngrSeriesName(RFCall* call) {
    return run(call, [](Script& script, Integer series) { return ZIV_GetSeriesName(script, series); });
}

int32_t fngrCategoryName(RFCall* call) {
    return run(call, [](Script& script, Integer category) { return ZIV_GetCategoryLabel(script, category); });
}

int32_t fngrFindSeries(RFCall* call) {
    return run(call, [](Script& script, Text name) { return script.series(name); });
}

int32_t fngrFindCategory(RFCall* call) {
    return run(call,
               [](Script& script, Value category) { return std::max(ZIV_FindCategoryObData(script, &category), -1); });
}

int32_t fngrGetData(RFCall* call) {
    return run(call, [](Script& script, Integer series, Integer point, std::optional<Long> what) {
        return ZIV_GetItemNumber(script, series, point, what.value_or(ZIV_OF_VALUE));
    });
}

int32_t fngrGetDataValue(RFCall* call) {
    return run(call, [](Script& script, Integer series, Integer point, Reference variable, std::optional<Long> what) {
        // The type the variable already has decides what is read. A type that valueAs does not
        // serve gives -1 and leaves the variable as it was.
        const std::optional<RFValueView> value =
            valueAs(variable->type, script, series, point, what.value_or(ZIV_OF_VALUE));
        if (value)
            *variable = script.call.make(VmType(variable->type), *value);
        return value ? 1 : -1;
    });
}

int32_t fngrObjectAtPointer(RFCall* call) {
    auto body = [](Script& script, Reference series, Reference point) {
        int32_t found[2] = {};
        const std::optional<int32_t> kind = script.objectAtPointer(&found[0], &found[1]);
        // Both variables stay untouched when no place could be determined, and the result is 0,
        // the same as the failure value.
        if (kind) {
            *series = script.number(RF_TYPE_INTEGER, found[0]);
            *point = script.number(RF_TYPE_INTEGER, found[1]);
        }
        return kind.value_or(0);
    };
    return run(call, body, {.result = RF_TYPE_OBJECT_TYPE, .failure = 0});
}

int32_t fngrClipboard(RFCall* call) {
    return run(call, [](Script& script) { return verdict(ZIV_Clipboard(script)); });
}

int32_t fngrSaveAs(RFCall* call) {
    using Number = std::optional<Long>;
    auto body = [](Script& script, std::optional<Text> file, Number type, Number headings, Number encoding) {
        // Arguments are read in order, so a present type proves that file is present and may be
        // dereferenced. A file name without a type is not passed on; saveAs then gets null.
        return script.saveAs(type ? *file : nullptr, graphFormatOf(kFormats, type.value_or(1)),
                             headings.value_or(1) != 0, encodingOf(encoding.value_or(0)));
    };
    return mayUseFiles(call, u"SaveAs") && run(call, body);
}
