// The slots of ICV_RF_GraphFunctions.
#include "rf/api/exports/graph/scripted_chart.h"
#include "rf/api/slots/slot.h"

namespace {

// Lets a host read and change the charts of a report through a table of functions. Almost all of
// them go through answers, which finds the live report, looks up the graph by its name and runs a
// small operation on it. The return value then tells only whether there was a live report, while
// the outcome of the operation goes into a variable of the host. There kNoGraph marks a missing
// graph, unless a function chooses another value. Changes pass through redrawn or redrawnOnceShown
// before their result is reported. No data is kept here between calls.
constexpr int32_t kNoGraph = -14;
// Used in two ways: as the value for a missing graph it leaves the host's variable alone, and as
// the result of an operation it keeps a refusal from being written.
constexpr int32_t kUnwritten = INT32_MIN; // a result that is not written to the host's variable

// The two numbers of a pair agree up to 10 and part after that, as in 15 with 11. The second
// numbers do not rise steadily: 19 goes with 14, but 20 with 13. SaveAs looks up the host's type
// here.
constexpr HostFormat kFormats[] = {{1, 1},   {3, 3},   {4, 4},   {5, 5},   {6, 6},   {7, 7},   {8, 8},  {9, 9},
                                   {10, 10}, {15, 11}, {17, 12}, {19, 14}, {20, 13}, {22, 16}, {23, 17}};

// Runs the operation on the named graph and writes its result to the host. Without a live report
// the host gets RF_NOT_AVAILABLE and the function returns 0. With a report it returns 1, even if
// the graph is missing or the operation fails, so the host must look at the answer too. The caller
// can replace the value for a missing graph through the last parameter.
template <typename Answer, typename Operation>
int32_t answers(RFInstance* instance, const char16_t* name, Answer* answer, Operation operation,
                int32_t missing = kNoGraph) {
    RFRowframe* report = rfLiveReport(instance);
    Answer found = RF_NOT_AVAILABLE;
    if (report) {
        const ScriptedChart chart(report, name);
        found = chart.exists() ? Answer(operation(chart)) : Answer(missing);
    }
    // The marker counts only for whole numbers. A double is written whatever its value, since
    // INT32_MIN could be a real item value.
    if (std::is_floating_point_v<Answer> || found != kUnwritten)
        give(answer, found);
    return report != nullptr;
}

// The text counterpart of answers. A missing graph gives an empty text instead of a code, and
// without a live report the host's pointer is not touched.
template <typename Getter>
int32_t givesText(RFInstance* instance, const char16_t* name, const char16_t** text, Getter getter, int32_t number) {
    RFRowframe* report = rfLiveReport(instance);
    if (report) {
        const ScriptedChart chart(report, name);
        give(text, chart.exists() ? getter(chart, number) : u"");
    }
    return report != nullptr;
}

// Wraps a value of any supported type for one search function. RF_FORM_POINTER goes with an
// address, not a copy, so the value behind it must stay alive until the search returns.
int32_t findsCategory(RFInstance* instance, const char16_t* graph, uint16_t type, const void* address,
                      int32_t* category) {
    const RFGraphValue value = {.value = {.address = address}, .flags = RF_FORM_POINTER, .type = type};
    return answers(instance, graph, category,
                   [&](const ScriptedChart& chart) { return ZIV_FindCategoryObData(chart, &value); });
}

// Common path for changing a series by its name. A series number below 1 means that the name was
// not found, and the host then gets -14, the same code as for a missing graph. Otherwise the
// setter runs, and its result goes through redrawnOnceShown. Only a final 1 is reported as
// success; anything else becomes the value of refused, which may be kUnwritten to leave the host's
// variable as it was.
template <typename Setter>
int32_t setsSeries(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t* code, int32_t refused,
                   Setter setter) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        const int32_t number = chart.series(series);
        return number < 1 ? kNoGraph : chart.redrawnOnceShown(setter(chart, number)) == 1 ? 1 : refused;
    });
}

namespace RFGraphFunctions {

// The interface has no state: all hosts share one.
int32_t Release() {
    return 1;
}

// The check in front keeps answers from writing RF_NOT_AVAILABLE: without a live report the count
// stays as it is and the result is 0.
int32_t GetCategoryCount(RFInstance* instance, const char16_t* graph, int32_t* count) {
    return rfLiveReport(instance) &&
           answers(instance, graph, count, [&](const ScriptedChart& chart) { return ZIV_GetCategoryCount(chart); });
}

int32_t GetCategoryLabel(RFInstance* instance, const char16_t* graph, int32_t category, const char16_t** text) {
    return givesText(instance, graph, text, ZIV_GetCategoryLabel, category);
}

// The result of the chart library goes to the host unchanged here, without verdict.
int32_t Clipboard(RFInstance* instance, const char16_t* graph, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) { return ZIV_Clipboard(chart); });
}

// The host names the series, but the library counts them, so the name is first turned into a
// number.
int32_t GetItemCount(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t* count) {
    return answers(instance, graph, count,
                   [&](const ScriptedChart& chart) { return ZIV_GetItemCount(chart, chart.series(series)); });
}

int32_t FindCategoryValueA(RFInstance* instance, const char16_t* graph, const RFDateTimeValue* date,
                           int32_t* category) {
    return findsCategory(instance, graph, RF_TYPE_DATE, date, category);
}

int32_t FindCategoryValueB(RFInstance* instance, const char16_t* graph, const char16_t* text, int32_t* category) {
    return findsCategory(instance, graph, RF_TYPE_TEXT, text, category);
}

// The address of the parameter itself is passed on. That holds because the search is over before
// this function returns.
int32_t FindCategoryNumber(RFInstance* instance, const char16_t* graph, double number, int32_t* category) {
    return findsCategory(instance, graph, RF_TYPE_DOUBLE, &number, category);
}

int32_t GetSeriesNumber(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t* number) {
    return answers(instance, graph, number, [&](const ScriptedChart& chart) { return chart.series(series); });
}

// A single variable carries both the number and the failure: a missing graph gives -14.0.
// GetItemValueCode keeps the two apart.
int32_t GetItemValue(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, double* value) {
    return answers(instance, graph, value,
                   [&](const ScriptedChart& chart) { return ZIV_GetItemNumber(chart, series, item, ZIV_OF_VALUE); });
}

// Like GetItemValue, but the host chooses through what which number of the item it wants. The
// choice is narrowed to the 16 bits that the library takes.
int32_t GetItemValueAt(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t what,
                       double* value) {
    return answers(instance, graph, value,
                   [&](const ScriptedChart& chart) { return ZIV_GetItemNumber(chart, series, item, int16_t(what)); });
}

// Two results leave by different ways: percent is handed to the library as a pointer, and code
// receives what the library returns. Without a report or a graph, percent is not touched.
int32_t GetItemPieExplode(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t* percent,
                          int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return ZIV_GetItemPieExplodePercent(chart, series, item, percent);
    });
}

// The kind selects a set of colour functions, and the one for reading a point is taken from it.
// SetItemColor and the series functions choose from the same sets, so a kind means the same in all
// four.
int32_t GetItemColor(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t kind,
                     uint32_t* color, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return verdict(colorFunctions(int16_t(kind)).getOfPoint(chart, series, item, color));
    });
}

int32_t GetItemLineStyle(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t* style,
                         int16_t* width, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return verdict(ZIV_GetItemLineTypeEx(chart, series, item, style, width));
    });
}

int32_t GetItemFill(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int16_t* fill,
                    int32_t* code) {
    return answers(instance, graph, code,
                   [&](const ScriptedChart& chart) { return verdict(ZIV_GetItemFill(chart, series, item, fill)); });
}

int32_t GetItemSymbol(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t* symbol,
                      int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return verdict(ZIV_GetItemBitmapEnum(chart, series, item, symbol));
    });
}

int32_t GetItemDateTime(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t what,
                        const RFDateTimeValue** value, int32_t* code) {
    // Cleared before anything is looked up, so the host finds null rather than an old pointer even
    // when there is no live report or no such graph.
    give(value, nullptr);
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        // The library answers 0 for success here, which is turned into 1 for the host; any other
        // answer becomes -1.
        return ZIV_GetItemDateTime(chart, series, item, int16_t(what), value) == 0 ? 1 : -1;
    });
}

// A null text is the sign of failure: it is written to the host as it is, and the code becomes -1.
// If the graph is missing, the text variable is not touched at all.
int32_t GetItemString(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t what,
                      const char16_t** text, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        const char16_t* found = ZIV_GetItemString(chart, series, item, what);
        give(text, found);
        return found ? 1 : -1;
    });
}

// The value and the code have a variable each. The verdict is passed on what give returns, not on
// the number, so a negative item value is not taken for an error.
int32_t GetItemValueCode(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t what,
                         double* value, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return verdict(give(value, ZIV_GetItemNumber(chart, series, item, what)));
    });
}

int32_t GetSeriesColor(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t kind,
                       uint32_t* color, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return verdict(colorFunctions(int16_t(kind)).getOfSeries(chart, chart.series(series), color));
    });
}

int32_t GetSeriesLineStyle(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t* style,
                           int16_t* width, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return verdict(ZIV_GetSeriesLineTypeEx(chart, chart.series(series), style, width));
    });
}

// The library writes 16 bits but the host's variable has 32, so a local takes the value first and
// is then widened. After a negative answer the code is -1 and the host's fill stays as it was.
int32_t GetSeriesFill(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t* fill,
                      int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        int16_t found = 0;
        return ZIV_GetSeriesFill(chart, chart.series(series), &found) < 0 ? -1 : verdict(give(fill, found));
    });
}

int32_t GetSeriesSymbol(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t* symbol,
                        int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return verdict(ZIV_GetSeriesBitmapEnum(chart, chart.series(series), symbol));
    });
}

int32_t GetSeriesOverlay(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t* on,
                         int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return verdict(ZIV_GetSeriesOverlay(chart, chart.series(series), on));
    });
}

// Three things can end up in kind: what was found, -1 when objectAtPointer has no result, and -14
// when the graph is missing. Without a live report nothing is written.
int32_t ObjectAtPointer(RFInstance* instance, const char16_t* graph, int32_t* series, int32_t* item, int32_t* kind) {
    return rfLiveReport(instance) && answers(instance, graph, kind, [&](const ScriptedChart& chart) {
               return chart.objectAtPointer(series, item).value_or(-1);
           });
}

// Only success is reported, as 1. After any other outcome of the reset the host's code keeps its
// old value, so the host should set it beforehand to tell the two apart. A missing graph still
// gives -14.
int32_t Reset(RFInstance* instance, const char16_t* graph, int32_t what, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return chart.redrawn(ZIV_Reset(chart, what)) == 1 ? 1 : kUnwritten;
    });
}

// Unlike Reset, this passes on the result of redrawn whatever it is, failures included.
int32_t ResetItemColors(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t* code) {
    return answers(instance, graph, code,
                   [&](const ScriptedChart& chart) { return chart.redrawn(ZIV_ResetItemColors(chart, series, item)); });
}

// The host's type is translated through kFormats before saving, so a new file type needs a pair
// there. Any headings value other than 0 counts as yes.
int32_t SaveAs(RFInstance* instance, const char16_t* graph, const char16_t* file, int32_t type, int32_t headings,
               int32_t encoding, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return verdict(chart.saveAs(file, graphFormatOf(kFormats, type), headings != 0, encoding));
    });
}

// A missing graph gives -1 here instead of the usual -14.
int32_t GetSeriesCount(RFInstance* instance, const char16_t* graph, int32_t* count) {
    return answers(
        instance, graph, count, [&](const ScriptedChart& chart) { return ZIV_GetSeriesCount(chart); }, -1);
}

int32_t GetSeriesName(RFInstance* instance, const char16_t* graph, int32_t series, const char16_t** text) {
    return givesText(instance, graph, text, ZIV_GetSeriesName, series);
}

// The pattern of the item setters: the library makes the change, redrawn takes its result, and
// what redrawn returns becomes the host's code.
int32_t SetItemPieExplode(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t percent,
                          int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return chart.redrawn(ZIV_SetItemPieExplodePercent(chart, series, item, percent));
    });
}

int32_t SetItemColor(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t kind,
                     uint32_t color, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return chart.redrawn(colorFunctions(int16_t(kind)).setOfPoint(chart, series, item, color));
    });
}

// The style is narrowed to 16 bits on the way to the library, while the width is passed as it
// came.
int32_t SetItemLineStyle(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t style,
                         int32_t width, int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return chart.redrawn(ZIV_SetItemLineTypeEx(chart, series, item, int16_t(style), width));
    });
}

int32_t SetItemFill(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t fill,
                    int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return chart.redrawn(ZIV_SetItemFill(chart, series, item, fill));
    });
}

int32_t SetItemSymbol(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t symbol,
                      int32_t* code) {
    return answers(instance, graph, code, [&](const ScriptedChart& chart) {
        return chart.redrawn(ZIV_SetItemBitmapEnum(chart, series, item, symbol));
    });
}

int32_t SetSeriesColor(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t kind,
                       uint32_t color, int32_t* code) {
    return setsSeries(instance, graph, series, code, kUnwritten, [&](RFGraph chart, int32_t number) {
        // The cast to an unsigned type catches negative kinds with the same comparison: -1 becomes
        // 65535, which is above kLineColor. Such a kind ends as -1 before any colour functions are
        // chosen.
        return uint16_t(kind) > kLineColor ? -1 : colorFunctions(int16_t(kind)).setOfSeries(chart, number, color);
    });
}

// The one series setter of this group that reports a refusal, as -1. Those for colour, fill,
// symbol and overlay pass kUnwritten and leave the code alone.
int32_t SetSeriesLineStyle(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t style,
                           int32_t width, int32_t* code) {
    return setsSeries(instance, graph, series, code, -1, [&](RFGraph chart, int32_t number) {
        return ZIV_SetSeriesLineTypeEx(chart, number, int16_t(style), width);
    });
}

int32_t SetSeriesFill(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t fill,
                      int32_t* code) {
    return setsSeries(instance, graph, series, code, kUnwritten,
                      [&](RFGraph chart, int32_t number) { return ZIV_SetSeriesFill(chart, number, fill); });
}

int32_t SetSeriesSymbol(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t symbol,
                        int32_t* code) {
    return setsSeries(instance, graph, series, code, kUnwritten,
                      [&](RFGraph chart, int32_t number) { return ZIV_SetSeriesBitmapEnum(chart, number, symbol); });
}

int32_t SetSeriesOverlay(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t on,
                         int32_t* code) {
    return setsSeries(instance, graph, series, code, kUnwritten,
                      [&](RFGraph chart, int32_t number) { return ZIV_SetSeriesOverlay(chart, number, on); });
}

// From here on a missing graph leaves the host's code untouched, where the functions above write
// -14 or -1. A host that wants to notice it must set the code before the call.
int32_t GetItemTransparency(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t* percent,
                            int32_t* code) {
    return answers(
        instance, graph, code,
        [&](const ScriptedChart& chart) { return verdict(ZIV_GetItemTransparency(chart, series, item, percent)); },
        kUnwritten);
}

int32_t GetSeriesTransparency(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t* percent,
                              int32_t* code) {
    return answers(
        instance, graph, code,
        [&](const ScriptedChart& chart) {
            // The result is still written when the graph exists, whatever the verdict is;
            // kUnwritten below covers only the missing graph.
            return verdict(zivGetSeriesTransparency(chart, chart.series(series), percent));
        },
        kUnwritten);
}

int32_t SetItemTransparency(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t percent,
                            int32_t* code) {
    return answers(
        instance, graph, code,
        [&](const ScriptedChart& chart) {
            return chart.redrawn(ZIV_SetItemTransparency(chart, series, item, percent));
        },
        kUnwritten);
}

// Goes the way of SetItemTransparency with -1 in place of a percentage, so both share one path for
// redrawing and reporting.
int32_t ResetItemTransparency(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item,
                              int32_t* code) {
    return SetItemTransparency(instance, graph, series, item, -1, code);
}

// Does not use setsSeries: the change goes through redrawn instead of redrawnOnceShown, and its
// result reaches the host as it is, not reduced to 1 or a refusal.
int32_t SetSeriesTransparency(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t percent,
                              int32_t* code) {
    return answers(
        instance, graph, code,
        [&](const ScriptedChart& chart) {
            return chart.redrawn(zivSetSeriesTransparency(chart, chart.series(series), percent));
        },
        kUnwritten);
}

int32_t GetItemLabelling(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t* on,
                         int32_t* code) {
    return answers(
        instance, graph, code,
        [&](const ScriptedChart& chart) { return verdict(zivGetItemLabelling(chart, series, item, on)); }, kUnwritten);
}

int32_t GetSeriesLabelling(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t* on,
                           int32_t* code) {
    return answers(
        instance, graph, code,
        [&](const ScriptedChart& chart) { return verdict(zivGetSeriesLabelling(chart, chart.series(series), on)); },
        kUnwritten);
}

int32_t SetItemLabelling(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t on,
                         int32_t* code) {
    return answers(
        instance, graph, code,
        [&](const ScriptedChart& chart) { return chart.redrawn(zivSetItemLabelling(chart, series, item, on)); },
        kUnwritten);
}

int32_t ResetItemLabelling(RFInstance* instance, const char16_t* graph, int32_t series, int32_t item, int32_t* code) {
    return answers(
        instance, graph, code,
        [&](const ScriptedChart& chart) {
            // An empty value is neither on nor off. It must stay distinct from 0, which a host can
            // pass through SetItemLabelling as a setting.
            return chart.redrawn(zivSetItemLabelling(chart, series, item, std::nullopt));
        },
        kUnwritten);
}

int32_t SetSeriesLabelling(RFInstance* instance, const char16_t* graph, const char16_t* series, int32_t on,
                           int32_t* code) {
    return answers(
        instance, graph, code,
        [&](const ScriptedChart& chart) {
            // As with the transparency of a series, the result of redrawn is handed on directly,
            // without the steps of setsSeries.
            return chart.redrawn(zivSetSeriesLabelling(chart, chart.series(series), on));
        },
        kUnwritten);
}

} // namespace RFGraphFunctions

// Stands after the namespace because the table takes its functions from there, by the names in the
// slot list. A slot added to the list needs a body above.
constexpr ICV_RF_GraphFunctionsSlots kSlots = {
#define RF_SLOTS "include/rowframe/slots/ICV_RF_GraphFunctions.inc"
#define RF_BODIES RFGraphFunctions
#include "rf/api/slots/table.inc"
};

} // namespace

// All callers get the address of the same static object, so there is nothing for them to free.
// Without a place for the pointer the call is refused with 0; otherwise the result is 1.
int32_t rfCreateGraphFunctions(ICV_RF_GraphFunctions** functions) {
    const RFExportedCall call;
    static ICV_RF_GraphFunctions theFunctions = {&kSlots};
    return functions ? (*functions = &theFunctions, 1) : rfRefuse(0, kNoPlace);
}
