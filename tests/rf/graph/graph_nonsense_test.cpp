// Every flat function of charts with arguments that make no sense. Most faults show under the sanitizers only.
#include "include/rowframe/graph_pages.h"
#include "include/rowframe/graph_script.h"
#include "tests/rf/graph/hosted_graph.h"

#include <cmath>
#include <random>

namespace {

// A call passes here simply by returning, as tryOne drops what the functions give back. tryAll
// hands each function to tryOne, which reads the parameter types from the function pointer and
// lets some draw a value for each. All draws share m_random and all pointers share m_room.
class GraphNonsense : public testing::Test {
protected:
    // The fold over the comma runs from left to right, so the functions are tried in the order
    // they are listed. Adding or moving a name shifts the random numbers, and so the arguments, of
    // those behind it.
    template <typename... Functions>
    void tryAll(Functions... functions) {
        (tryOne(functions), ...);
    }

private:
    // Result and Arguments are deduced from the pointer, so a function needs no description of its
    // own here. One without parameters gives an empty pack and is simply called 150 times.
    template <typename Result, typename... Arguments>
    void tryOne(Result (*function)(Arguments...)) {
        // Each function gets a chart of its own, so what one did to its chart does not reach the
        // next. Within the 150 turns the changes do add up, and after a function such as
        // ZIV_DestroyGraph the later turns work with a handle that is already gone.
        const HostedGraph graph;
        // The generator is unsigned, so the remainder lies between 0 and 16 and the cast cannot
        // make it negative.
        ZIV_SetGraphType(graph, int(m_random() % 17));
        ZIV_CreateTestData(graph);
        for (int turn = 0; turn < 150; turn++) {
            // The functions may write through their pointers into the room. Without clearing it,
            // the next turn would read those leftovers as its input.
            std::fill(m_room.begin(), m_room.end(), 0);
            // A chart that was made from arguments is destroyed at once, or 150 turns would pile
            // them up. The result of a function without parameters is left alone. The branch has
            // to be decided at compile time, as other results cannot be passed to
            // ZIV_DestroyGraph. The compiler may evaluate the arguments of one call in any order,
            // so two compilers can draw different combinations from the same seed.
            if constexpr (std::is_same_v<Result, RFGraph> && sizeof...(Arguments) > 0)
                ZIV_DestroyGraph(function(some<Arguments>(graph)...));
            else
                function(some<Arguments>(graph)...);
        }
    }

    // A value that is listed twice is drawn twice as often. The list must not be empty, as the
    // remainder would then divide by zero.
    template <typename T>
    T oneOf(std::initializer_list<T> choices) {
        return choices.begin()[m_random() % choices.size()];
    }

    // The value is chosen by the type of the parameter alone. The last branch casts from void*,
    // which compiles for pointers to data only, so a function with another kind of parameter, such
    // as an enumeration, needs a branch of its own.
    template <typename T>
    T some(RFGraph live) {
        // Four of the six choices are the live chart, so about two calls in three work on a real
        // one. The others are null and the address of the room, which holds no chart. Integers
        // favour 1 and 2, and T(-1) is the largest value of an unsigned type. The last text holds
        // quotes, a tab, half of a surrogate pair and a format mark. The branch for void* must
        // stay before the last one, which would otherwise give it the room.
        if constexpr (std::is_same_v<T, RFGraph>)
            return oneOf<T>({live, live, live, live, nullptr, std::bit_cast<RFGraph>(m_room.data())});
        else if constexpr (std::is_integral_v<T>)
            return oneOf<T>(
                {1, 1, 2, 2, 0, 3, T(-1), 88, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()});
        else if constexpr (std::is_same_v<T, double>)
            return oneOf<T>({1, -1e308, NAN, INFINITY});
        else if constexpr (std::is_same_v<T, const char16_t*>)
            return oneOf<T>({u"A", u"Mac", u"12:30", nullptr, u"", u"\"'(\t~\xD800 %s"});
        else if constexpr (std::is_same_v<T, void*>)
            return nullptr;
        else
            return oneOf<T>({static_cast<T>(static_cast<void*>(m_room.data())), nullptr});
    }

    // Nothing seeds it, so it starts from the fixed default and every run draws the same numbers.
    // Each test has its own fixture and thus begins the sequence anew.
    std::mt19937 m_random;
    // These 8000 bytes, aligned for 64-bit values, stand in for whatever a pointer parameter
    // points to, so a structure that a function fills has to fit. Several pointers in one call may
    // all be this same address. Braces around the 1000 would make one element of that value
    // instead of 1000 zeros.
    std::vector<int64_t> m_room = std::vector<int64_t>(1000);
};

// The five calls after the first go on with the same generator, so a change in one list also
// changes the arguments in the lists below it.
TEST_F(GraphNonsense, FlatFunctions) {
    // The names are taken by value and turn into function pointers. An overloaded name could not
    // be deduced here and would have to be cast to one signature first.
    tryAll(ZIV_Init, ZIV_ForceNoCoprocessor, ZIV_CreateGraph, ZIV_ReCreateGraph, ZIV_CopyGraph,
           ZIV_CopyGraphAcrossStorage, ZIV_DestroyGraph, ZIV_GetLastGraph, ZIV_Reset, ZIV_GetHWND, ZIV_SetHWND,
           ZIV_CreateTestData, ZIV_CreateSampleData, ZIV_DumpStorage, ZIV_UpdateGraph, ZIV_ShowGraph,
           ZIV_ShowGraphDirect, ZIV_Clipboard, ZIV_ResetDirectXInstaller, ZIV_GetClickedObject, ZIV_GetPainterObject,
           ZIV_InvertPainterObject, ZIV_GetClickedObjectTypeName, ZIV_GetExpressionAnchor);
    tryAll(ZIV_SetExpressionAnchor, ZIV_SetExpressionAnchorEx, ZIV_ReleaseExpressionAnchor, ZIV_DestroyExpressionAnchor,
           ZIV_GetExpressionComputeColumnNumber, rfGraphSortCmp, ZIV_SetGraphType, ZIV_GetGraphType, ZIV_Set3D,
           ZIV_Get3D, ZIV_Set3DObjects, ZIV_Get3DObjects, ZIV_SetStacked, ZIV_GetStacked, ZIV_SetBorder, ZIV_GetBorder,
           ZIV_SetXisString, ZIV_GetXisString, ZIV_SetNew3DRendering, ZIV_SetNullDataPlotOption, ZIV_SetTransparency,
           ZIV_GetNew3DRendering, ZIV_GetNullDataPlotOption, ZIV_SetLegend);
    tryAll(ZIV_GetLegend, ZIV_SetTitle, ZIV_GetTitle, ZIV_SetOverlap, ZIV_GetOverlap, ZIV_SetGap, ZIV_GetGap,
           ZIV_SetDepth, ZIV_GetDepth, ZIV_SetElevation, ZIV_GetElevation, ZIV_SetRotation, ZIV_GetRotation,
           ZIV_SetPerspective, ZIV_GetPerspective, ZIV_SetColor, ZIV_SetAllColors, ZIV_SetBkColor, ZIV_SetAllBkColors,
           ZIV_SetShadeColor, ZIV_SetFill, ZIV_GetColor, ZIV_GetBkColor, ZIV_GetShadeColor);
    tryAll(ZIV_GetFill, ZIV_SetSeriesSort, ZIV_GetSeriesSort, ZIV_SetCategorySort, ZIV_GetCategorySort,
           ZIV_SetAllowDataTypeChange, ZIV_SetSeriesDataType, ZIV_GetSeriesDataType, ZIV_SetCategoryDataType,
           ZIV_GetCategoryDataType, ZIV_SetValueDataType, ZIV_GetValueDataType, ZIV_ValidItemDataType,
           ZIV_SetDisplayAttributes, ZIV_GetDisplayAttributes, ZIV_SetFontHeight, ZIV_GetFontHeight, ZIV_CreateSeries,
           ZIV_DestroySeries, ZIV_GetSeriesCount, ZIV_GetSeriesByName, ZIV_GetSeriesBySequence, ZIV_SetSeriesName,
           ZIV_GetSeriesName);
    tryAll(ZIV_SetSeriesLabel, ZIV_SetSeriesColor, ZIV_GetSeriesColor, ZIV_SetSeriesBkColor, ZIV_GetSeriesBkColor,
           ZIV_SetSeriesShadeColor, ZIV_GetSeriesShadeColor, ZIV_SetSeriesFill, ZIV_GetSeriesFill,
           ZIV_SetSeriesBitmapEnum, ZIV_GetSeriesBitmapEnum, ZIV_SetSeriesLineType, ZIV_SetSeriesLineTypeEx,
           ZIV_GetSeriesLineType, ZIV_GetSeriesLineTypeEx, ZIV_SetSeriesLineColor, ZIV_GetSeriesLineColor,
           ZIV_SetSeriesOverlay, ZIV_GetSeriesOverlay, ZIV_InsertCategory, ZIV_InsertCategoryObData, ZIV_DeleteCategory,
           ZIV_DeleteCategoryObData, ZIV_FindCategory);
    tryAll(ZIV_FindCategoryObData, ZIV_GetCategoryCount, ZIV_SetCategoryLabel, ZIV_GetCategoryLabel, ZIV_InsertItem,
           ZIV_SetItem, ZIV_InsertItemDouble, ZIV_SetItemDouble, ZIV_InsertItemObData, ZIV_SetItemObData,
           ZIV_SetItemNull, ZIV_DeleteItem, ZIV_GetItemCount, ZIV_ItemIsNull, ZIV_GetItemNumber, ZIV_GetItemDateTime,
           ZIV_GetItemString, ZIV_SetItemColor, ZIV_GetItemColor, ZIV_SetItemBkColor, ZIV_GetItemBkColor,
           ZIV_SetItemShadeColor, ZIV_GetItemShadeColor, ZIV_SetItemFill);
    tryAll(ZIV_GetItemFill, ZIV_ResetItemColors, ZIV_SetItemLineColor, ZIV_GetItemLineColor, ZIV_SetItemBitmapEnum,
           ZIV_GetItemBitmapEnum, ZIV_SetItemLineType, ZIV_SetItemLineTypeEx, ZIV_GetItemLineType,
           ZIV_GetItemLineTypeEx, ZIV_SetItemPieExplodePercent, ZIV_GetItemPieExplodePercent, ZIV_SetItemTransparency,
           ZIV_GetItemTransparency, ZIV_GetAxisValues, ZIV_SetAxisValues, ZIV_GetAxisLabel, ZIV_SetAxisLabel,
           ZIV_GetAxisAutoScale, ZIV_SetAxisAutoScale, ZIV_GetAxisMinVal, ZIV_SetAxisMinVal, ZIV_GetAxisMinValString,
           ZIV_GetAxisMinValDateTime);
    tryAll(ZIV_SetAxisMinValDateTime, ZIV_GetAxisMaxVal, ZIV_SetAxisMaxVal, ZIV_GetAxisMaxValString,
           ZIV_GetAxisMaxValDateTime, ZIV_SetAxisMaxValDateTime, ZIV_SetAxisMinMaxVal, ZIV_SetAxisMinMaxValString,
           ZIV_SetAxisMinMaxValDateTime, ZIV_GetAxisRoundTo, ZIV_SetAxisRoundTo, ZIV_GetAxisRoundToUnit,
           ZIV_SetAxisRoundToUnit, ZIV_GetAxisMajorDivs, ZIV_SetAxisMajorDivs, ZIV_GetAxisMinorDivs,
           ZIV_SetAxisMinorDivs, ZIV_GetAxisLabelEveryN, ZIV_SetAxisLabelEveryN, ZIV_GetAxisValueType,
           ZIV_SetAxisValueType, ZIV_GetAxisScaleType, ZIV_SetAxisScaleType, ZIV_GetAxisFrame);
    tryAll(ZIV_SetAxisFrame, ZIV_GetAxisPrimaryLine, ZIV_SetAxisPrimaryLine, ZIV_GetAxisSecondaryLine,
           ZIV_SetAxisSecondaryLine, ZIV_GetAxisMajorGridLine, ZIV_SetAxisMajorGridLine, ZIV_GetAxisMinorGridLine,
           ZIV_SetAxisMinorGridLine, ZIV_GetAxisOriginLine, ZIV_SetAxisOriginLine, ZIV_GetAxisDropLines,
           ZIV_SetAxisDropLines, ZIV_GetAxisMajorTic, ZIV_SetAxisMajorTic, ZIV_GetAxisMinorTic, ZIV_SetAxisMinorTic,
           ZIV_GetAxisShadeBackEdge, ZIV_SetAxisShadeBackEdge);
}

// File names come from the same short list of texts as any other text, and the window procedures
// get their integers, too, from the ten that some offers. They therefore meet a few odd messages
// rather than the whole range.
TEST_F(GraphNonsense, FilesPagesAndInterface) {
    tryAll(ZIV_SaveAs, ZIV_Import, rfContextForbidFiles, rfCreateGraphFunctions);
    tryAll(ZIV_GraphDefDlg, ZIV_Graph3DDlg, ZIV_GraphGalleryDlg, ZIV_GraphAXDlg, ZIV_GraphTextDlg, ZIV_GetPropertyPages,
           ZIV_FreePropertyPages, CVBGraphDefDlgProc, CVBGraphAXDlgProc, CVBGraphTextDlgProc, GraphWindowProc,
           ZIV_TextSampleWindowProc, ZIV_EnableChildWindowProc);
}

// Script functions all take an RFCall, so tryAll could vary nothing but that one pointer. The
// nonsense is put into the argument list instead, and here the return value is checked too.
TEST_F(GraphNonsense, ScriptFunctions) {
    const ChartedReport report;
    const HostedGraph graph;
    // The stock keeps the address of this control, so it has to live as long as the loop below.
    RFGraphControl control = {graph};
    // A double is handed over by address, so it needs a variable that outlives the stock. The
    // value is beyond the range of every integer type.
    const double huge = 1e300;
    // The first three entries have fixed places, as the loop picks the control by index 0, the
    // window by 1 and the name of the chart by 2. New entries belong behind them. Entries with
    // only a type or a form carry no value.
    const RFHostValue stock[] = {{.pointer = &control, .type = RF_TYPE_GRAPH_CONTROL},
                                 {.unsigned_long = report.window, .type = RF_TYPE_UNSIGNED_LONG},
                                 {.text = u"chart", .type = RF_TYPE_TEXT},
                                 {.text = u"north", .type = RF_TYPE_TEXT},
                                 {.type = RF_TYPE_TEXT},
                                 {.type = RF_TYPE_DATE},
                                 {.type = RF_TYPE_GRAPH_CONTROL},
                                 {.integer = 1, .type = RF_TYPE_INTEGER},
                                 {.integer = 2, .type = RF_TYPE_INTEGER},
                                 {.long_integer = INT32_MIN, .type = RF_TYPE_LONG},
                                 {.number = &huge, .type = RF_TYPE_DOUBLE},
                                 {.integer = -1, .type = RF_TYPE_COLOR_TYPE},
                                 {.form = RF_FORM_ARRAY, .type = RF_TYPE_TEXT},
                                 {.form = RF_FORM_NULL}};
    // The generator of the fixture is private and out of reach for the test body. This one also
    // starts from the default seed, so the runs repeat.
    std::mt19937 random;
    // The list compiles only while all the functions share one signature.
    for (const auto function : {fngrAddCategory,
                                fngrInsertCategory,
                                fngrDeleteCategory,
                                fngrAddSeries,
                                fngrInsertSeries,
                                fngrDeleteSeries,
                                fngrAddData,
                                fngrInsertData,
                                fngrModifyData,
                                fngrDeleteData,
                                fngrReset,
                                fngrImportClipboard,
                                fngrImportString,
                                fngrImportFile,
                                fngrSeriesCount,
                                fngrCategoryCount,
                                fngrDataCount,
                                fngrSeriesName,
                                fngrCategoryName,
                                fngrFindSeries,
                                fngrFindCategory,
                                fngrGetData,
                                fngrGetDataValue,
                                fngrObjectAtPointer,
                                fngrClipboard,
                                fngrSaveAs,
                                fngrDataStyleColor,
                                fngrDataStyleFillPat,
                                fngrDataStyleSymType,
                                fngrDataStyleLine,
                                fngrGetDataPieExplode,
                                fngrGetDataTransparency,
                                fngrGetDataLabelling,
                                fngrSeriesStyleColor,
                                fngrSeriesStyleFillPat,
                                fngrSeriesStyleSymType,
                                fngrSeriesStyleLine,
                                fngrSeriesStyleBool,
                                fngrGetSeriesTransparency,
                                fngrGetSeriesLabelling,
                                fngrSetDataStyle,
                                fngrSetSeriesStyle,
                                fngrResetDataColors,
                                fngrSetDataPieExplode,
                                fngrSetDataTransparency,
                                fngrSetDataLabelling,
                                fngrSetSeriesTransparency,
                                fngrSetSeriesLabelling}) {
        // Without a call there is nothing to answer into, and 0 tells this apart from the 1 that
        // is expected below.
        EXPECT_EQ(function(nullptr), 0);
        // All functions work on the same chart, so its data is made again for each, as the one
        // before may have deleted or reset it.
        ZIV_CreateTestData(graph);
        for (int turn = 0; turn < 200; turn++) {
            // The length runs from 0 to 7, so lists that are empty, too short or too long all
            // occur.
            std::vector<RFHostValue> arguments(random() % 8);
            // Every fourth turn starts with the window and the name, the two ways to name a chart
            // being that pair or the control. With turn 4 and three arguments the indexes are 1, 2
            // and a random one. Turns 2 and 3 of each four start with the control at index 0, and
            // turn 1 is random throughout.
            for (size_t i = 0; i < arguments.size(); i++)
                arguments[i] = stock[i < 2 && turn % 4 == 0    ? i + 1
                                     : i == 0 && turn % 4 != 1 ? 0
                                                               : random() % std::size(stock)];
            RFCall call = {.arguments = arguments.data(), .count = int32_t(arguments.size())};
            // The answer is 1 whatever the arguments are. What the call holds as its result is not
            // looked at.
            EXPECT_EQ(function(&call), 1);
            // The call points into the arguments of this turn, so it is ended before they go out
            // of scope.
            rfEndCall(&call);
        }
    }
}

// A handle has to be refused after its chart is destroyed, even when another chart was made since.
TEST_F(GraphNonsense, AChartThatIsGoneStaysGone) {
    // The temporary ends with this statement, so only the bare handle is left.
    const RFGraph gone = HostedGraph();
    // This chart is made after the other is gone and could take over its memory, in which case the
    // old handle must still not lead to it.
    const HostedGraph next;
    EXPECT_EQ(ZIV_SetTitle(gone, u"x"), -1);
    EXPECT_EQ(ZIV_GetTitle(gone), nullptr);
    EXPECT_EQ(ZIV_DestroyGraph(gone), -1);
    // A missing chart answers 1 here, so its items count as null, while the setters above answer
    // -1.
    EXPECT_EQ(ZIV_ItemIsNull(gone, 1, 1), 1);
    // The axes are numbered from 0 to 2, so 3 is refused on a chart that does exist.
    EXPECT_EQ(ZIV_SetAxisFrame(next, 3, 0), -1);
}

} // namespace
