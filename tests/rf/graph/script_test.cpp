// Charts through the script functions, with real call records, and through their interface.
#include "include/rowframe/graph_script.h"
#include "tests/rf/graph/hosted_graph.h"
#include "vm/call.h"

namespace {

using Function = int32_t (*)(RFCall*);

// One argument as a script passes it. The constructors convert implicitly, so the tables below can
// list plain numbers and texts. Nothing is added to the base, so copying an argument into an
// RFHostValue loses nothing.
struct Argument : RFHostValue {
    Argument(int number, uint16_t type = RF_TYPE_LONG)
        : RFHostValue{.long_integer = number, .form = RF_FORM_LONG, .type = type} {}
    // Only the pointer is kept, so the text has to outlive the call; the literals in the tables
    // do.
    Argument(const char16_t* text) : RFHostValue{.text = text, .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT} {}
    Argument(RFGraphControl& control)
        : RFHostValue{.pointer = &control, .form = RF_FORM_POINTER, .type = RF_TYPE_GRAPH_CONTROL} {}
    // A report is passed to the functions as the number of its window, a control as a pointer.
    Argument(const HostedReport& report) : Argument(int(report.window), RF_TYPE_UNSIGNED_LONG) {}
    // Explicit, so that a bare host value does not turn into an argument unnoticed.
    explicit Argument(const RFHostValue& value) : RFHostValue(value) {}
};

// A null serves two purposes: as input it makes many functions answer null, as a variable it
// receives a result. Its type matters in the second case, because fngrGetDataValue chooses by it
// what to write.
Argument null(uint16_t type = RF_TYPE_ANY) {
    return Argument({.form = RF_FORM_NULL, .type = type});
}
// A variable that has no value yet.
const Argument kOut = null(RF_TYPE_INTEGER);

std::string shown(const RFHostValue& value) {
    if (VmIsNull(value))
        return "null";
    // Enumerated values are shown with their type, as in 3#16410, so that a right number of the
    // wrong type fails the comparison.
    if (value.type >= RF_TYPE_ENUMERATED)
        return std::to_string(value.integer) + "#" + std::to_string(value.type);
    return textOf(*VmValueView(value));
}

// The result, and behind it the arguments that were written.
std::string call(Function function, const std::vector<Argument>& given, RFContext* context = nullptr) {
    // The function works on copies. Comparing them afterwards with the untouched originals tells
    // which variables it has filled.
    std::vector<RFHostValue> arguments(given.begin(), given.end());
    RFCall record = {.context = context, .arguments = arguments.data(), .count = int32_t(arguments.size())};
    // A function that returns 0 has failed, and then the error number stands in place of the
    // result.
    std::string text = function(&record) ? shown(record.result) : "error " + std::to_string(record.error);
    // Only arguments that were null and no longer are get added: "1 12" means the result 1 and a
    // 12 written to the variable.
    for (size_t i = 0; i < given.size(); i++)
        if (VmIsNull(given[i]) && !VmIsNull(arguments[i]))
            text += " " + shown(arguments[i]);
    // Ending the call comes last, after result and arguments have been turned into text.
    rfEndCall(&record);
    return text;
}

// One row of a table: the function, its arguments after those that name the chart, and the text
// that call() must return.
struct Step {
    Function function;
    std::vector<Argument> arguments;
    const char* expected;
};

// Puts the arguments that name the chart before those of each step. The steps share one chart and
// build on each other, so their order matters; a failure names its step, counted from 0.
void play(const std::vector<Argument>& chart, const std::vector<Step>& steps) {
    for (const Step& step : steps) {
        std::vector<Argument> arguments = chart;
        arguments.insert(arguments.end(), step.arguments.begin(), step.arguments.end());
        EXPECT_EQ(call(step.function, arguments), step.expected) << "step " << &step - steps.data();
    }
}

TEST(GraphScript, ChangesTheDataOfAControl) {
    const HostedGraph graph;
    int redrawn = 0;
    RFGraphControl control = {
        .graph = graph, .redraw = [](void* count) { ++*static_cast<int*>(count); }, .user = &redrawn};
    // Without sorting, series and categories stay at the positions that the insert functions give
    // them.
    ZIV_SetSeriesSort(graph, ZIV_UNSORTED);
    ZIV_SetCategorySort(graph, ZIV_UNSORTED);
    // Inserting "a" at 1 moves "b" to 2, so series 1 is "a" from then on. Its 5 goes to the new
    // category Jan, the second, and the 8 is later set at Feb, where it had no value. Series 2
    // gets 6, then 7 before it. A missing or null argument gives null, an unknown series or kind
    // of reset -1.
    play({control}, {
                        {fngrAddSeries, {u"b"}, "1"},
                        {fngrInsertSeries, {u"a", 1}, "1"},
                        {fngrAddSeries, {u"gone"}, "3"},
                        {fngrDeleteSeries, {u"gone"}, "1"},
                        {fngrDeleteSeries, {u"gone"}, "-1"},
                        {fngrAddSeries, {null()}, "null"},
                        {fngrAddCategory, {u"Feb"}, "1"},
                        {fngrInsertCategory, {u"Dec", 1}, "1"},
                        {fngrDeleteCategory, {u"Dec"}, "1"},
                        {fngrAddData, {1, 5, u"Jan"}, "2"},
                        {fngrAddData, {2, 6}, "1"},
                        {fngrInsertData, {2, 1, 7}, "1"},
                        {fngrModifyData, {1, 1, 8}, "1"},
                        {fngrAddData, {2, 9}, "3"},
                        {fngrDeleteData, {2, 3}, "1"},
                        {fngrAddData, {9, 1}, "-1"},
                        {fngrAddData, {1, 1, null()}, "null"},
                        {fngrAddData, {1}, "null"},
                        {fngrReset, {4}, "-1"},
                    });
    EXPECT_EQ(graph.table(), "Feb Jan | a: 8 5 | b: 7 6");
    // Thirteen of the nineteen steps succeed, and each of these redraws once; those that answer -1
    // or null must not redraw.
    EXPECT_EQ(redrawn, 13);
    // The same function now reads the category before the value.
    control.takes_x_first = 1;
    play({control}, {{fngrReset, {2}, "1"}, {fngrAddData, {1, u"Mar", 3}, "1"}, {fngrSaveAs, {u"x.pdf", 17, 1}, "-1"}});
    // Reset with 2 has removed categories and values but kept the two series, so "b" is still
    // there without a value.
    EXPECT_EQ(graph.table(), "Mar | a: 3 | b: -");
}

TEST(GraphScript, ReadsAndStylesTheGraphOfAReport) {
    const ChartedReport report; // pears apples | south: 4 3 | north: 12 1
    // The type of the first style argument, not its number, decides which style is set. These four
    // let one function set fill, colour, symbol and line.
    const Argument fill(3, RF_TYPE_FILL_PATTERN), shade(2, RF_TYPE_COLOR_TYPE), symbol(5, RF_TYPE_SYMBOL_TYPE),
        dots(2, RF_TYPE_LINE_STYLE);
    // The steps depend on each other. After the series is set to 40, point 2 has lost its own 50
    // and reads 40, while point 1 keeps its 20 until a null takes it away; then it follows the
    // series too. Labelling works alike: point 1 of north first has its own 0, and after the null
    // the 1 of its series. A variable typed as text or date receives nothing from a plain value,
    // but text does receive the category "pears".
    play({report, u"chart"}, {
                                 {fngrSeriesCount, {}, "2"},
                                 {fngrCategoryCount, {}, "2"},
                                 {fngrDataCount, {u"north"}, "2"},
                                 {fngrDataCount, {u"x"}, "-1"},
                                 {fngrSeriesName, {2}, "north"},
                                 {fngrSeriesName, {3}, ""},
                                 {fngrCategoryName, {2}, "apples"},
                                 {fngrFindSeries, {u"north"}, "2"},
                                 {fngrFindCategory, {u"apples"}, "2"},
                                 {fngrGetData, {2, 1}, "12"},
                                 {fngrGetData, {2, 1, ZIV_OF_SERIES}, "2"},
                                 {fngrGetData, {2, null()}, "null"},
                                 {fngrGetDataValue, {2, 1, null(RF_TYPE_DOUBLE)}, "1 12"},
                                 {fngrGetDataValue, {2, 1, null(RF_TYPE_TEXT)}, "-1"},
                                 {fngrGetDataValue, {2, 1, null(RF_TYPE_TEXT), ZIV_OF_CATEGORY}, "1 pears"},
                                 {fngrGetDataValue, {2, 1, null(RF_TYPE_DATE)}, "-1"},

                                 {fngrSetDataStyle, {1, 2, fill}, "1"},
                                 {fngrDataStyleFillPat, {1, 2, kOut}, "1 3#16410"},
                                 {fngrSetDataStyle, {1, 2, shade, 77}, "1"},
                                 {fngrDataStyleColor, {1, 2, shade, kOut}, "1 77"},
                                 {fngrSetDataStyle, {1, 2, shade, null()}, "null"},
                                 {fngrSetDataStyle, {1, 2, symbol}, "1"},
                                 {fngrDataStyleSymType, {1, 2, kOut}, "1 5#16427"},
                                 {fngrSetDataStyle, {1, 2, dots, 4}, "1"},
                                 {fngrDataStyleLine, {1, 2, kOut, kOut}, "1 2#16446 4"},
                                 {fngrDataStyleLine, {3, 2, kOut}, "-1"},
                                 {fngrResetDataColors, {1, 2}, "1"},
                                 {fngrDataStyleColor, {1, 2, shade, kOut}, "1 4025344"},
                                 {fngrSetDataPieExplode, {1, 1, 30}, "1"},
                                 {fngrGetDataPieExplode, {1, 1, kOut}, "1 30"},

                                 {fngrSetSeriesTransparency, {u"south", 20}, "1"},
                                 {fngrSetDataTransparency, {1, 1, 20}, "1"},
                                 {fngrSetDataTransparency, {1, 2, 50}, "1"},
                                 {fngrSetSeriesTransparency, {u"south", 40}, "1"},
                                 {fngrGetDataTransparency, {1, 1, kOut}, "1 20"},
                                 {fngrGetDataTransparency, {1, 2, kOut}, "1 40"},
                                 {fngrSetDataTransparency, {1, 1, null()}, "1"},
                                 {fngrGetDataTransparency, {1, 1, kOut}, "1 40"},
                                 {fngrGetSeriesTransparency, {u"south", kOut}, "1 40"},
                                 {fngrSetSeriesLabelling, {u"north", 1}, "1"},
                                 {fngrSetDataLabelling, {2, 1, 0}, "1"},
                                 {fngrGetDataLabelling, {2, 1, kOut}, "1 0"},
                                 {fngrSetDataLabelling, {2, 1, null()}, "1"},
                                 {fngrGetDataLabelling, {2, 1, kOut}, "1 1"},
                                 {fngrGetSeriesLabelling, {u"north", kOut}, "1 1"},

                                 // Before the chart was drawn these are set, but do not say so.
                                 {fngrSetSeriesStyle, {u"north", {1, RF_TYPE_BOOLEAN}}, "-1"},
                                 {fngrSeriesStyleBool, {u"north", kOut}, "1 1"},
                                 {fngrSetSeriesStyle, {u"north", fill}, "-1"},
                                 {fngrSeriesStyleFillPat, {u"north", kOut}, "1 3#16410"},
                             });
    // A plot size stands in for a drawing here. From now on the setters for series answer 1, where
    // the same calls gave -1 before.
    report.chart()->plotSize = 100;
    play({report, u"chart"}, {
                                 {fngrSetSeriesStyle, {u"north", shade, 9}, "1"},
                                 {fngrSeriesStyleColor, {u"north", shade, kOut}, "1 9"},
                                 {fngrSetSeriesStyle, {u"north", symbol}, "1"},
                                 {fngrSeriesStyleSymType, {u"north", kOut}, "1 5#16427"},
                                 {fngrSetSeriesStyle, {u"north", dots, 3}, "1"},
                                 {fngrSeriesStyleLine, {u"north", kOut, kOut}, "1 2#16446 3"},
                                 {fngrSetSeriesStyle, {u"east", dots}, "-1"},
                             });
    // Here each step names its own graph, so that a missing or null name can be tried as well. The
    // null for the name gives null, an unknown graph -1, or object type 0 with both variables left
    // unwritten.
    play({report}, {{fngrFindCategory, {u"nothing", u"pears"}, "-1"},
                    {fngrSeriesCount, {null()}, "null"},
                    {fngrAddSeries, {u"chart"}, "-1"},
                    {fngrObjectAtPointer, {u"nothing", kOut, kOut}, "0#16421"},
                    {fngrClipboard, {u"nothing"}, "-1"}});
    // With dates as categories a date variable is filled; in the report above, whose values are
    // numbers, it was refused.
    const ChartedReport dates("category='sold' values='amount'");
    play({dates, u"chart"}, {{fngrGetDataValue, {1, 1, null(RF_TYPE_DATE), ZIV_OF_CATEGORY}, "1 2024-03-01"}});
}

TEST(GraphScript, FilesFollowTheirTypeAndTheContext) {
    const HostedGraph graph;
    // No redraw function is set, so the imports must also work for a control without one.
    RFGraphControl control = {graph};
    // The first import takes only row 2, which is b, x, 2. The second has commas and starts at
    // column 2, so the leading 0 is skipped and b gets 4 at y. File type 7 is refused with -3, and
    // a file name without an ending with -8.
    play({control}, {{fngrImportString, {u"a\tx\t1\nb\tx\t2\nc\tx\t3", 2, 2}, "1"},
                     {fngrImportString, {{2, RF_TYPE_FILE_TYPE}, u"0,b,y,4", 1, 1, 2}, "1"},
                     {fngrImportString, {{7, RF_TYPE_FILE_TYPE}, u"b,y,4"}, "-3"},
                     {fngrImportClipboard, {null()}, "null"},
                     {fngrImportFile, {u"no ending"}, "-8"},
                     {fngrImportFile, {null()}, "-3"},
                     {fngrSaveAs, {}, "-1"}});
    EXPECT_EQ(graph.table(), "x y | b: 2 4");
    RFContext* context = rfCreateContext();
    // The ban belongs to the context, so it shows only in calls that carry this context. Saving
    // and importing then both end in an error instead of a result.
    rfContextForbidFiles(context, 1);
    EXPECT_EQ(call(fngrSaveAs, {control, u"x.txt", 1, 1}, context), "error 20569");
    EXPECT_EQ(call(fngrImportFile, {control, u"x.txt"}, context), "error 20569");
    rfFreeContext(context);
}

TEST(GraphScript, TheHostMayEndTheReportWhenItsChartIsBuilt) {
    ChartedReport report;
    // The report is freed from within the call that is building its chart. The function must
    // notice this afterwards and answer -1 instead of going on with a chart that has gone.
    report.during = [&](int, const int64_t*) { rfFree(report.instance); };
    EXPECT_EQ(call(fngrSetDataPieExplode, {report, u"chart", 1, 1, 30}), "-1");
}

// Fixture for the same functions as an interface, a table of slots that take the interface itself
// first. The helpers last() and found() put interface, report instance and graph name before the
// arguments of a test. They read these members at each call, so a test may change the name or the
// instance midway.
class GraphFunctions : public testing::Test {
protected:
    GraphFunctions() { rfCreateGraphFunctions(&functions); }
    // The interface was handed out by the constructor's call and is given back through its own
    // slot, not deleted.
    ~GraphFunctions() override { functions->slots->Release(functions); }

    // The last argument of a slot, which was 99 before.
    template <typename Last = int32_t, typename Slot, typename... Arguments>
    Last last(Slot slot, Arguments... arguments) {
        // The 99 makes silence visible: a slot that returns without writing leaves it there, which
        // differs from each answer that the tests expect.
        Last value = 99;
        (functions->slots->*slot)(functions, instance, name, arguments..., &value);
        return value;
    }

    // What a getter finds; its code when that is not 1.
    template <typename Found = int32_t, typename Slot, typename... Arguments>
    int64_t found(Slot slot, Arguments... arguments) {
        Found value = {};
        // Two outputs follow each other here, first the value that was looked for and then the
        // code that last() adds. A code other than 1 is returned in place of the value, so a test
        // can expect either.
        const int32_t code = last(slot, arguments..., &value);
        return code == 1 ? int64_t(value) : code;
    }

    using S = ICV_RF_GraphFunctionsSlots;
    ICV_RF_GraphFunctions* functions = nullptr;
    const ChartedReport report; // pears apples | south: 4 3 | north: 12 1
    // Read from the report, which therefore has to be declared first.
    RFInstance* instance = report.instance;
    const char16_t* name = u"chart";
};

TEST_F(GraphFunctions, ReadTheData) {
    // Callers find a slot by its place in the table, so an added or lost entry would move those
    // behind it; the size is checked when compiling.
    static_assert(sizeof(S) == 50 * sizeof(void*));
    EXPECT_EQ(last(&S::GetCategoryCount), 2);
    EXPECT_EQ(last(&S::GetSeriesCount), 2);
    EXPECT_EQ(last(&S::GetItemCount, u"east"), -1);
    EXPECT_EQ(last(&S::GetSeriesNumber, u"north"), 2);
    EXPECT_EQ(last(&S::FindCategoryValueB, u"apples"), 2);
    // The categories are texts at this point, so searching for a number finds none.
    EXPECT_EQ(last(&S::FindCategoryNumber, 1.), -1);
    EXPECT_EQ(last<double>(&S::GetItemValue, 2, 1), 12);
    EXPECT_EQ(last<double>(&S::GetItemValueAt, 2, 1, ZIV_OF_SERIES), 2);
    EXPECT_EQ(found<double>(&S::GetItemValueCode, 1, 2, ZIV_OF_VALUE), 3);
    const char16_t* text = nullptr;
    EXPECT_EQ(last(&S::GetItemString, 1, 2, ZIV_OF_CATEGORY, &text), 1);
    EXPECT_EQ(text, std::u16string_view(u"apples"));
    // Called directly, because the name is itself the last argument and no code follows it that
    // last() could fetch.
    functions->slots->GetSeriesName(functions, instance, name, 1, &text);
    EXPECT_EQ(text, std::u16string_view(u"south"));

    // The categories are dates from here on, which is what the date slots below need.
    report.modify(u"chart.category='sold'");
    const RFDateTimeValue* date = nullptr;
    EXPECT_EQ(last(&S::GetItemDateTime, 1, 2, ZIV_OF_CATEGORY, &date), 1);
    // The date that was just read is used for the search and has to lead back to category 2.
    EXPECT_EQ(last(&S::FindCategoryValueA, date), 2);
    // An unknown kind of reset writes no answer and must leave the data alone; the next one
    // empties the chart.
    EXPECT_EQ(last(&S::Reset, 7), 99);
    EXPECT_EQ(last(&S::Reset, 1), 1);
    EXPECT_EQ(last(&S::GetSeriesCount), 0);
}

TEST_F(GraphFunctions, StyleSeriesAndPoints) {
    // Fill and line style do take effect although the answers do not say so: the getters below
    // find the 2 of both calls.
    EXPECT_EQ(last(&S::SetSeriesFill, u"north", 2), 99); // not drawn yet
    EXPECT_EQ(last(&S::SetSeriesLineStyle, u"north", 1, 2), -1);
    report.chart()->plotSize = 100;
    // Two ways to be refused: a kind of colour that does not exist leaves the answer unwritten, an
    // unknown series gives -14.
    EXPECT_EQ(last(&S::SetSeriesColor, u"north", 4, 5u), 99);
    EXPECT_EQ(last(&S::SetSeriesColor, u"east", 0, 5u), -14);
    // The elements of a braced list are evaluated from left to right, and all of them before the
    // first comparison, so the styles are set in the order written.
    for (const int32_t code : {last(&S::SetSeriesColor, u"north", 3, 5u), last(&S::SetSeriesOverlay, u"south", 1),
                               last(&S::SetSeriesSymbol, u"north", 7), last(&S::SetSeriesTransparency, u"north", 10),
                               last(&S::SetSeriesLabelling, u"north", 1), last(&S::SetItemPieExplode, 2, 1, 25),
                               last(&S::SetItemColor, 2, 1, 1, 6u), last(&S::SetItemLineStyle, 2, 1, 3, 4),
                               last(&S::SetItemFill, 2, 1, 5), last(&S::SetItemSymbol, 2, 1, 8),
                               last(&S::SetItemTransparency, 2, 1, 60), last(&S::SetItemLabelling, 2, 1, 0)})
        EXPECT_EQ(code, 1);
    int32_t number = 0;
    EXPECT_EQ(found<uint32_t>(&S::GetSeriesColor, u"north", 3), 5);
    EXPECT_EQ(found<int16_t>(&S::GetSeriesLineStyle, u"north", &number), 2);
    EXPECT_EQ(found(&S::GetSeriesFill, u"north"), 2);
    EXPECT_EQ(found(&S::GetSeriesFill, u"east"), -1);
    EXPECT_EQ(found(&S::GetSeriesSymbol, u"north"), 7);
    EXPECT_EQ(found(&S::GetSeriesOverlay, u"south"), 1);
    EXPECT_EQ(found(&S::GetSeriesTransparency, u"north"), 10);
    EXPECT_EQ(found(&S::GetSeriesLabelling, u"north"), 1);
    // This getter reports success with 0, so found() would take its answer for a failure; the
    // value is read through number instead.
    EXPECT_EQ(last(&S::GetItemPieExplode, 2, 1, &number), 0);
    EXPECT_EQ(number, 25);
    EXPECT_EQ(found<uint32_t>(&S::GetItemColor, 2, 1, 1), 6);
    EXPECT_EQ(found<int16_t>(&S::GetItemLineStyle, 2, 1, &number), 4);
    EXPECT_EQ(found<int16_t>(&S::GetItemFill, 2, 1), 5);
    EXPECT_EQ(found(&S::GetItemSymbol, 2, 1), 8);
    EXPECT_EQ(found(&S::GetItemTransparency, 2, 1), 60);
    EXPECT_EQ(found(&S::GetItemLabelling, 2, 1), 0);
    // The sum is 3 if each of the three resets answers 1.
    EXPECT_EQ(last(&S::ResetItemTransparency, 2, 1) + last(&S::ResetItemLabelling, 2, 1) +
                  last(&S::ResetItemColors, 2, 1),
              3);
    // Without values of its own the point follows its series again: transparency goes from 60 back
    // to 10 and labelling from 0 to 1. Colour 1 was not set for the series, so it reads 0.
    EXPECT_EQ(found(&S::GetItemTransparency, 2, 1), 10);
    EXPECT_EQ(found(&S::GetItemLabelling, 2, 1), 1);
    EXPECT_EQ(found<uint32_t>(&S::GetItemColor, 2, 1, 1), 0);
}

TEST_F(GraphFunctions, TellWhatIsMissing) {
    int32_t number = 0;
    const char16_t* text = nullptr;
    EXPECT_EQ(last(&S::SaveAs, u"/no/such/folder/x.pdf", 19, 1, 0), -1);
    // The slots do not agree on how to report a missing graph: some answer -14, the count gives
    // -1, and the setter for a point writes nothing.
    name = u"nothing";
    EXPECT_EQ(last(&S::Clipboard), -14);
    EXPECT_EQ(last(&S::ObjectAtPointer, &number, &number), -14);
    EXPECT_EQ(last(&S::GetSeriesCount), -1);
    EXPECT_EQ(last(&S::SetItemLabelling, 1, 1, 1), 99);
    // The label slot even reports success, and it has to supply an empty text, since the
    // comparison below reads through the pointer.
    EXPECT_EQ(functions->slots->GetCategoryLabel(functions, instance, name, 1, &text), 1);
    EXPECT_EQ(text, std::u16string_view());
    // A missing report is told apart from a missing graph: the value slot answers -13, while the
    // count stays unwritten.
    instance = nullptr;
    EXPECT_EQ(last<double>(&S::GetItemValue, 1, 1), -13);
    EXPECT_EQ(last(&S::GetCategoryCount), 99);
}

} // namespace
