/* A host in C that calls every flat function of charts, and reads back what it set. */
#include <rowframe/graph.h>
#include <rowframe/graph_pages.h>

#include <stdio.h>
#include <string.h>

/* This works on arrays only; a pointer would give a wrong count without an error. */
#define COUNT(array) (sizeof(array) / sizeof *(array))
/* The condition is evaluated once, so calls that change the chart can stand inside it. It must not
   be removed for speed, since the tests do their work in it. */
#define CHECK(condition) check(condition, __LINE__, #condition)

static int failures;

/* A failed check is printed and counted, and the test goes on, so one run shows all failures.
   Later checks that build on the failed one may then fail as well. */
static void check(int isTrue, int line, const char* condition) {
    if (!isTrue)
        failures++, printf("line %d: %s\n", line, condition);
}

/* Null for a counts as different from any text, which lets a getter's result be passed in
   unchecked; b must not be null. The loop stops at the first difference or at the end of a, so
   "ab" and "abc" differ because b still has its c. */
static int same(const char16_t* a, const char16_t* b) {
    while (a && *a && *a == *b)
        a++, b++;
    return a && *a == *b;
}

/* Two series over a and b: 1 2, and 3 4. */
static RFGraph filled(void) {
    const RFGraph graph = ZIV_CreateGraph(NULL, NULL, 0, 400, 300);
    CHECK(ZIV_CreateSeries(graph, u"north", 0) == 1 && ZIV_CreateSeries(graph, u"south", 0) == 2);
    /* For i = 2 this puts 3 under a in series 2 and expects place 1; for i = 3 it puts 4 under b
       and expects place 2. Position 0 leaves the choice of place to the library. */
    for (int i = 0; i < 4; i++)
        CHECK(ZIV_InsertItem(graph, i / 2 + 1, 0, i + 1, i % 2 ? u"b" : u"a") == i % 2 + 1);
    return graph;
}

/* All are set before any is read, so that two that share a place are found. */
static void settings(RFGraph graph) {
    /* Each row holds a setter, its getter and the value to pass through them. To cover another
       plain setting, add a row with a value of its own, or a mix-up with a neighbour goes unseen. */
    const struct {
        int32_t (*set)(RFGraph, int32_t), (*get)(RFGraph), value;
    } numbers[] = {
        {ZIV_SetOverlap, ZIV_GetOverlap, 30},
        {ZIV_SetGraphType, ZIV_GetGraphType, ZIV_COLUMN_3D},
        {ZIV_Set3D, ZIV_Get3D, 0},
        {ZIV_Set3DObjects, ZIV_Get3DObjects, 2},
        {ZIV_SetStacked, ZIV_GetStacked, 3},
        {ZIV_SetBorder, ZIV_GetBorder, 5},
        {ZIV_SetXisString, ZIV_GetXisString, 6},
        {ZIV_SetNew3DRendering, ZIV_GetNew3DRendering, 8},
        {ZIV_SetNullDataPlotOption, ZIV_GetNullDataPlotOption, 9},
        {ZIV_SetLegend, ZIV_GetLegend, 1},
        {ZIV_SetGap, ZIV_GetGap, 31},
        {ZIV_SetDepth, ZIV_GetDepth, 32},
        {ZIV_SetElevation, ZIV_GetElevation, -33},
        {ZIV_SetRotation, ZIV_GetRotation, 34},
        {ZIV_SetPerspective, ZIV_GetPerspective, 35},
        {ZIV_SetFill, ZIV_GetFill, 4},
    };
    /* Setters may answer with more than 0 on success, so only a negative result counts as failure. */
    for (size_t i = 0; i < COUNT(numbers); i++)
        CHECK(numbers[i].set(graph, numbers[i].value) >= 0);
    for (size_t i = 0; i < COUNT(numbers); i++)
        CHECK(numbers[i].get(graph) == numbers[i].value);

    CHECK(ZIV_SetColor(graph, 1) == 0 && ZIV_SetBkColor(graph, 2) == 0 && ZIV_SetShadeColor(graph, 3) == 0);
    /* The background was 2 until this call replaces it with 4, while the shade colour 3 has to
       survive both calls. */
    CHECK(ZIV_SetAllColors(graph, 1) == 1 && ZIV_SetAllBkColors(graph, 4) == 0);
    CHECK(ZIV_GetColor(graph) == 1 && ZIV_GetBkColor(graph) == 4 && ZIV_GetShadeColor(graph) == 3);
    CHECK(ZIV_SetTitle(graph, u"Sales") == 0 && same(ZIV_GetTitle(graph), u"Sales"));

    int32_t found = 0;
    CHECK(ZIV_SetSeriesSort(graph, ZIV_DESCENDING) == 0 && ZIV_GetSeriesSort(graph, &found) == 0 && found == 2);
    CHECK(ZIV_SetCategorySort(graph, ZIV_UNSORTED) == 0 && ZIV_GetCategorySort(graph, &found) == 0 && found == 0);
    /* The series axis refuses dates. The line above left found at 0, so the 1 can only come from
       this getter. */
    CHECK(ZIV_SetSeriesDataType(graph, ZIV_DATES) == -1 && ZIV_GetSeriesDataType(graph, &found) == 0 && found == 1);
    CHECK(ZIV_SetCategoryDataType(graph, ZIV_TIMES) == 0 && ZIV_GetCategoryDataType(graph, &found) == 0 && found == 5);
    CHECK(ZIV_ValidItemDataType(graph, ZIV_VALUE_AXIS, ZIV_DATES) == 0); /* it is stacked */
    /* Once changes of type are forbidden, even the type that the axis already has is refused, as
       the next line shows. */
    CHECK(ZIV_SetAllowDataTypeChange(graph, 0) == 0 && ZIV_SetValueDataType(graph, ZIV_NUMBERS) == -1);
    CHECK(ZIV_GetValueDataType(graph, &found) == 0 && found == ZIV_NUMBERS);

    RFGraphText text = {.color = 7, .alignment = 2, .font = {.height = -9, .face = u"Serif"}, .expression = u"1"};
    /* The height is set after the whole record, so 21 replaces the -9 in it. */
    CHECK(ZIV_SetDisplayAttributes(graph, ZIV_LEGEND, &text) == 0 && ZIV_SetFontHeight(graph, ZIV_LEGEND, 21) == 0);
    /* Clearing the record makes sure that what is compared below comes from the library and not
       from the values written above. */
    memset(&text, 0, sizeof text);
    CHECK(ZIV_GetDisplayAttributes(graph, 0, &text) == 0 && ZIV_GetFontHeight(graph, ZIV_LEGEND) == 21);
    /* Index 4 is the last letter of Serif, so the face must have come back whole. */
    CHECK(text.color == 7 && text.alignment == 2 && text.font.face[4] == 'f' && same(text.expression, u"1"));
}

/* Series 2 and its first point get looks of their own, while its second point gets no colours.
   That shows both that a point overrides its series and that it falls back to it. */
static void looks(RFGraph graph) {
    const struct {
        int32_t (*set)(RFGraph, int32_t, uint32_t), (*get)(RFGraph, int32_t, uint32_t*);
        int32_t (*setOfPoint)(RFGraph, int32_t, int32_t, uint32_t), (*getOfPoint)(RFGraph, int32_t, int32_t, uint32_t*);
    } colors[] = {
        {ZIV_SetSeriesColor, ZIV_GetSeriesColor, ZIV_SetItemColor, ZIV_GetItemColor},
        {ZIV_SetSeriesBkColor, ZIV_GetSeriesBkColor, ZIV_SetItemBkColor, ZIV_GetItemBkColor},
        {ZIV_SetSeriesShadeColor, ZIV_GetSeriesShadeColor, ZIV_SetItemShadeColor, ZIV_GetItemShadeColor},
        {ZIV_SetSeriesLineColor, ZIV_GetSeriesLineColor, ZIV_SetItemLineColor, ZIV_GetItemLineColor},
    };
    uint32_t color = 0;
    /* All four kinds are set before any is read. For the shade colour, with i = 2, the series gets
       12 and the point 22, so a value that lands in another kind's place is noticed. */
    for (uint32_t i = 0; i < COUNT(colors); i++)
        CHECK(colors[i].set(graph, 2, 10 + i) == 0 && colors[i].setOfPoint(graph, 2, 1, 20 + i) == 0);
    for (uint32_t i = 0; i < COUNT(colors); i++) {
        CHECK(colors[i].get(graph, 2, &color) == 0 && color == 10 + i);
        CHECK(colors[i].getOfPoint(graph, 2, 1, &color) == 0 && color == 20 + i);
        /* Point 2 has no colour of its own and answers with that of the series. */
        CHECK(colors[i].getOfPoint(graph, 2, 2, &color) == 0 && color == 10 + i);
    }
    CHECK(ZIV_ResetItemColors(graph, 2, 1) == 0 && ZIV_GetItemColor(graph, 2, 1, &color) == 0 && color == 10);

    int32_t found = 0;
    /* Fills and the second part of a line type are returned through an int16_t pointer, so they
       cannot share found. */
    int16_t small = 0;
    CHECK(ZIV_SetSeriesOverlay(graph, 2, 1) == 0 && ZIV_GetSeriesOverlay(graph, 2, &found) == 0 && found == 1);
    CHECK(ZIV_SetSeriesFill(graph, 2, 3) == 0 && ZIV_GetSeriesFill(graph, 2, &small) == 0 && small == 3);
    CHECK(ZIV_SetItemFill(graph, 2, 1, 4) == 0 && ZIV_GetItemFill(graph, 2, 1, &small) == 0 && small == 4);
    CHECK(ZIV_SetSeriesBitmapEnum(graph, 2, 5) == 0 && ZIV_GetSeriesBitmapEnum(graph, 2, &found) == 0 && found == 5);
    CHECK(ZIV_SetItemBitmapEnum(graph, 2, 1, 6) == 0 && ZIV_GetItemBitmapEnum(graph, 2, 1, &found) == 0 && found == 6);
    /* The short form packs both parts into one number: 0x302 is 3 * 256 + 2, which the long form
       returns as ZIV_DOT and 3. */
    CHECK(ZIV_SetSeriesLineType(graph, 2, 0x302) == 0 && ZIV_GetSeriesLineTypeEx(graph, 2, &found, &small) == 0);
    CHECK(found == ZIV_DOT && small == 3);
    /* The other way round, the short getter gives the type 1 alone, without the 9 mixed in. */
    CHECK(ZIV_SetSeriesLineTypeEx(graph, 2, 1, 9) == 0 && ZIV_GetSeriesLineType(graph, 2, &found) == 0 && found == 1);
    CHECK(ZIV_SetItemLineTypeEx(graph, 2, 1, 4, 2) == 0 && ZIV_GetItemLineTypeEx(graph, 2, 1, &found, &small) == 0);
    CHECK(found == ZIV_DASH_DOT_DOT && small == 2);
    /* The point gives up its own line type and follows the series again, whose type has been 1
       since the check of the short getter above. */
    CHECK(ZIV_SetItemLineType(graph, 2, 1, ZIV_AS_SERIES) == 0 && ZIV_GetItemLineType(graph, 2, 1, &found) == 0);
    CHECK(found == ZIV_DASH);
    CHECK(ZIV_SetItemPieExplodePercent(graph, 2, 1, 40) == 0 && ZIV_SetItemTransparency(graph, 2, 1, 41) == 0);
    CHECK(ZIV_GetItemPieExplodePercent(graph, 2, 1, &found) == 0 && found == 40);
    CHECK(ZIV_GetItemTransparency(graph, 2, 1, &found) == 0 && found == 41);
}

/* The steps build on each other: each expects the series, categories and points as the lines
   before left them, so they cannot be reordered or removed singly. */
static void data(RFGraph graph) {
    /* Name and label differ only in case here, so the lookup and the getter below show that they
       use the name. */
    CHECK(ZIV_SetSeriesName(graph, 1, u"east") == 0 && ZIV_SetSeriesLabel(graph, 1, u"East") == 0);
    CHECK(ZIV_GetSeriesByName(graph, u"east") == 1 && same(ZIV_GetSeriesName(graph, 1), u"east"));
    /* The pointer is only compared. After series 1 is destroyed, south moves up to number 1 and
       must still be the same object. */
    const void* south = ZIV_GetSeriesBySequence(graph, 2);
    CHECK(ZIV_DestroySeries(graph, 1) == 0 && ZIV_GetSeriesCount(graph) == 1);
    CHECK(south && ZIV_GetSeriesBySequence(graph, 1) == south);

    const RFGraphValue aa = {.value.address = u"aa", .type = 6};
    /* The new category lands between a and b at place 2, not at the end, so b moves to 3. */
    CHECK(ZIV_InsertCategoryObData(graph, 0, &aa) == 2 && ZIV_FindCategoryObData(graph, &aa) == 2);
    /* Series 1 is the former south with 3 and 4. It has no value yet for the new category, and its
       4 has moved along with b. */
    CHECK(ZIV_ItemIsNull(graph, 1, 2) && ZIV_GetItemNumber(graph, 1, 3, ZIV_OF_VALUE) == 4);
    /* The categories are now a, b and c. Then c is relabelled d and a is deleted, which leaves b
       and d. */
    CHECK(ZIV_DeleteCategoryObData(graph, &aa) == 0 && ZIV_InsertCategory(graph, 0, u"c") == 3);
    CHECK(ZIV_SetCategoryLabel(graph, 3, u"d") == 3 && ZIV_FindCategory(graph, u"d") == 3);
    CHECK(ZIV_DeleteCategory(graph, u"a") == 0 && ZIV_GetCategoryCount(graph) == 2);
    CHECK(same(ZIV_GetCategoryLabel(graph, 1), u"b") && same(ZIV_GetItemString(graph, 1, 2, ZIV_OF_CATEGORY), u"d"));
    /* The point under d gets 8 and the one under b becomes null; a null point still counts until
       it is deleted on the next line. */
    CHECK(ZIV_SetItem(graph, 1, 2, 8, NULL) == 0 && ZIV_SetItemNull(graph, 1, 1) == 0 && ZIV_ItemIsNull(graph, 1, 1));
    CHECK(ZIV_DeleteItem(graph, 1, 1) == 0 && ZIV_GetItemCount(graph, 1) == 1);

    const RFDateTimeValue day = {.year_since_1900 = 124, .month = 1, .day = 29}, *found = NULL;
    /* The first value is the category and the second the number that belongs to it, each read
       according to its type. */
    const RFGraphValue point[] = {{.value.address = &day, .type = 12}, {.value.integer = -5, .type = 1}};
    const RFGraphValue other = {.value.real = 2.5f, .type = 3};
    CHECK(ZIV_InsertItemObData(graph, 1, 0, point, 2) == 1 && ZIV_GetItemNumber(graph, 1, 1, ZIV_OF_VALUE) == -5);
    /* With a count of 1 only the number is replaced, so the date is still there below. 2.5 has an
       exact binary form, which makes the comparison with == reliable. */
    CHECK(ZIV_SetItemObData(graph, 1, 1, &other, 1) == 0 && ZIV_GetItemNumber(graph, 1, 1, ZIV_OF_VALUE) == 2.5);
    CHECK(ZIV_GetItemDateTime(graph, 1, 1, ZIV_OF_CATEGORY, &found) == 0 && found->day == 29 && found->hour == 255);

    /* Reset with 2 drops the points but keeps series 1, since the next insertion goes into that
       series and gets place 1. */
    CHECK(ZIV_Reset(graph, 2) == 0 && ZIV_SetGraphType(graph, ZIV_SCATTER) == 0);
    CHECK(ZIV_InsertItemDouble(graph, 1, 0, (double[]){1, 2}, 2) == 1);
    /* A scatter point holds a pair, and the last argument 0 asks for its first number, 7. */
    CHECK(ZIV_SetItemDouble(graph, 1, 1, (double[]){7, 8}, 2) == 0 && ZIV_GetItemNumber(graph, 1, 1, 0) == 7);
    CHECK(ZIV_CreateSampleData(graph, 0) == 0 && same(ZIV_GetSeriesName(graph, 1), u"Series 1"));
    CHECK(ZIV_CreateTestData(graph) == 0 && ZIV_GetSeriesCount(graph) == 3);
}

static void axes(RFGraph graph) {
    const int32_t axis = ZIV_VALUE_AXIS;
    const struct {
        int32_t (*set)(RFGraph, int32_t, int32_t), (*get)(RFGraph, int32_t);
    } numbers[] = {
        {ZIV_SetAxisAutoScale, ZIV_GetAxisAutoScale},         {ZIV_SetAxisMajorDivs, ZIV_GetAxisMajorDivs},
        {ZIV_SetAxisMinorDivs, ZIV_GetAxisMinorDivs},         {ZIV_SetAxisValueType, ZIV_GetAxisValueType},
        {ZIV_SetAxisScaleType, ZIV_GetAxisScaleType},         {ZIV_SetAxisFrame, ZIV_GetAxisFrame},
        {ZIV_SetAxisPrimaryLine, ZIV_GetAxisPrimaryLine},     {ZIV_SetAxisSecondaryLine, ZIV_GetAxisSecondaryLine},
        {ZIV_SetAxisMajorGridLine, ZIV_GetAxisMajorGridLine}, {ZIV_SetAxisMinorGridLine, ZIV_GetAxisMinorGridLine},
        {ZIV_SetAxisDropLines, ZIV_GetAxisDropLines},         {ZIV_SetAxisOriginLine, ZIV_GetAxisOriginLine},
        {ZIV_SetAxisMajorTic, ZIV_GetAxisMajorTic},           {ZIV_SetAxisMinorTic, ZIV_GetAxisMinorTic},
        {ZIV_SetAxisShadeBackEdge, ZIV_GetAxisShadeBackEdge},
    };
    /* Each setting gets its row number as value, so no two are alike: the third row, minor
       divisions, holds 2, and the drop lines hold 10. */
    for (int32_t i = 0; i < (int32_t)COUNT(numbers); i++)
        CHECK(numbers[i].set(graph, axis, i) == 0);
    CHECK(ZIV_SetAxisLabel(graph, axis, u"Tons") == 0 && ZIV_SetAxisLabelEveryN(graph, axis, 15) == 0);
    CHECK(ZIV_SetAxisRoundTo(graph, axis, 0.5) == 0 && ZIV_SetAxisMinMaxValString(graph, axis, u"1", u"9") == 0);
    /* A minimum above the maximum is refused. The limits are then set singly to 2 and 8, which the
       copy has to show. */
    CHECK(ZIV_SetAxisMinMaxVal(graph, axis, &(double){9}, &(double){1}) == -1);
    CHECK(ZIV_SetAxisMinVal(graph, axis, &(double){2}) == 0 && ZIV_SetAxisMaxVal(graph, axis, &(double){8}) == 0);

    /* By way of the records into another chart */
    BGRGRAPHSETTINGS all = {.graph_type = ZIV_LINE, .width = 9, .height = 9, .title = u"Copy", .gap = 20};
    CHECK(ZIV_GetAxisValues(graph, axis, &all.value_axis) == 0);
    /* Reading back from the copy alone would miss two fields that are swapped both on the way out
       and on the way in, so some are also checked in the record itself. */
    CHECK(all.value_axis.minor_divisions == 2 && all.value_axis.drop_lines == 10 && all.value_axis.maximum == 8);
    const RFGraph copy = ZIV_ReCreateGraph(NULL, NULL, &all);
    for (int32_t i = 0; i < (int32_t)COUNT(numbers); i++)
        CHECK(numbers[i].get(copy, axis) == i);
    int16_t every = 0;
    /* There is room for eight characters and the terminator, and the getters are told the size. */
    char16_t text[9];
    CHECK(same(ZIV_GetTitle(copy), u"Copy") && ZIV_GetGap(copy) == 20 && same(ZIV_GetAxisLabel(copy, axis), u"Tons"));
    CHECK(ZIV_GetAxisLabelEveryN(copy, axis, &every) == 0 && every == 15 && ZIV_GetAxisRoundTo(copy, axis) == 0.5);
    CHECK(ZIV_GetAxisMinVal(copy, axis) == 2 && same(ZIV_GetAxisMinValString(copy, axis, text, 9), u"2"));
    CHECK(ZIV_GetAxisMaxVal(copy, axis) == 8 && same(ZIV_GetAxisMaxValString(copy, axis, text, 9), u"8"));

    all.value_axis.data_type = ZIV_DATES;
    RFDateTimeValue days[4], found;
    for (uint8_t i = 0; i < 4; i++)
        days[i] = (RFDateTimeValue){.year_since_1900 = 124, .day = (uint8_t)(i + 1), .hour = 255};
    int32_t unit = 0;
    CHECK(ZIV_SetAxisValues(copy, axis, &all.value_axis) == 0 && ZIV_SetAxisRoundToUnit(copy, axis, 4) == -1);
    CHECK(ZIV_SetAxisRoundToUnit(copy, axis, 2) == 0 && ZIV_GetAxisRoundToUnit(copy, axis, &unit) == 0 && unit == 2);
    /* The range starts as days 1 to 4, so that the single setters can narrow it to 2 and 3 without
       the limits crossing on the way. */
    CHECK(ZIV_SetAxisMinMaxValDateTime(copy, axis, &days[0], &days[3]) == 0);
    CHECK(ZIV_SetAxisMinValDateTime(copy, axis, &days[1]) == 0 && ZIV_SetAxisMaxValDateTime(copy, axis, &days[2]) == 0);
    CHECK(ZIV_GetAxisMinValDateTime(copy, axis, &found) == 0 && found.day == 2);
    CHECK(ZIV_GetAxisMaxValDateTime(copy, axis, &found) == 0 && found.day == 3);
    ZIV_DestroyGraph(copy);
}

static void showing(RFGraph graph) {
    /* It is static because 300 * 400 pixels of 4 bytes are 480000 bytes, which is much for a
       stack. */
    static uint32_t pixels[300][400];
    const RFCanvas canvas = {pixels[0], 400, 300, sizeof pixels[0]};
    /* This is x and then y, while the pixels are indexed by row first, hence place[1] before
       place[0]. */
    const int32_t place[] = {310, 170};
    int32_t kind = 0, series = 0, point = 0;
    /* Chart colours keep red in the lowest byte and the canvas keeps it below alpha, so 0x0000FF
       is found as 0xFFFF0000. */
    ZIV_SetItemColor(graph, 2, 2, 0x0000FF);
    CHECK(ZIV_UpdateGraph(graph, NULL) == 0 && ZIV_ShowGraph(graph, &canvas, 0, 0, 400, 300) == 0);
    CHECK(pixels[place[1]][place[0]] == 0xFFFF0000);
    CHECK(ZIV_GetClickedObject(graph, place, &kind, &series, &point) == 0 && series == 2 && point == 2);
    CHECK(same(ZIV_GetClickedObjectTypeName(kind), u"Item"));
    CHECK(ZIV_GetPainterObject(graph, (int32_t[]){200, 12}, &kind) == 0 && kind == 4);
    /* At a transparency of 100 the white behind the item shows. The direct drawing below still
       gives opaque red at the same place. */
    CHECK(ZIV_SetTransparency(graph, 100) == 1 && ZIV_ShowGraph(graph, &canvas, 0, 0, 400, 300) == 0);
    CHECK(pixels[place[1]][place[0]] == 0xFFFFFFFF);
    CHECK(ZIV_ShowGraphDirect(graph, NULL, &canvas, 0, 0, 400, 300) == 0 && pixels[place[1]][place[0]] == 0xFFFF0000);
    CHECK(ZIV_InvertPainterObject(graph, 0, 0, 0, 12) == 0 && ZIV_Clipboard(graph) == 0);
}

static void copies(RFGraph graph) {
    RFWindow window = 0, anchor = 0;
    CHECK(ZIV_SetHWND(graph, 77) == 0 && ZIV_DumpStorage(graph, 0) == 0);
    /* The second is a copy of the first copy, so the window number 77 has to survive two steps. */
    const RFGraph copy = ZIV_CopyGraph(graph), other = ZIV_CopyGraphAcrossStorage(copy, NULL, NULL);
    CHECK(ZIV_GetLastGraph() == other && ZIV_GetHWND(other, &window) == 0 && window == 77);
    RFImportRequest request = {.flags = RF_IMPORT_CLIPBOARD};
    /* The target is emptied before the import, so its contents can only come from the clipboard: 2
       series of 2 points make 4, and the first of series 2 is 3. */
    CHECK(ZIV_SaveAs(copy, NULL, ZIV_TO_CLIPBOARD, 0, 0) == 1 && ZIV_Reset(other, 0) == 0);
    CHECK(ZIV_Import(other, &request) == 4 && ZIV_GetItemNumber(other, 2, 1, ZIV_OF_VALUE) == 3);

    /* While the anchor is held, destroying it answers 1 and leaves it in place. After the release
       it answers 0, and the next anchor is a new one. */
    CHECK(ZIV_SetExpressionAnchorEx(copy, 0, &anchor, ZIV_TITLE) == 0 && ZIV_DestroyExpressionAnchor(copy) == 1);
    CHECK(ZIV_GetExpressionAnchor(copy, &window) == 0 && window == anchor);
    CHECK(ZIV_GetExpressionComputeColumnNumber(copy, ZIV_LEGEND) == 1008);
    CHECK(ZIV_ReleaseExpressionAnchor(copy) == 0 && ZIV_DestroyExpressionAnchor(copy) == 0);
    CHECK(ZIV_SetExpressionAnchor(copy, 0, &window) == 0 && window != anchor && ZIV_ReleaseExpressionAnchor(copy) == 0);
    /* A handle that is already destroyed is recognised and answered with -1. */
    CHECK(ZIV_DestroyGraph(copy) == 0 && ZIV_DestroyGraph(other) == 0 && ZIV_DestroyGraph(other) == -1);
}

/* Nobody is there, which counts as Cancel. */
static void pages(RFGraph graph) {
    const RFGraphDialogRecord record = {.graph = graph, .axis = 3, .text = ZIV_TITLE};
    CHECK(ZIV_GraphDefDlg(0, &record) == 0 && ZIV_Graph3DDlg(0, &record) == 0 && ZIV_GraphGalleryDlg(0, &record) == 0);
    CHECK(ZIV_GraphAXDlg(0, &record) == -1 && ZIV_GraphTextDlg(0, &record) == 0);
    GraphPropertyRequest request = {.graph = graph, .kind = 3, .object = ZIV_LEGEND};
    /* Counted from 0, page 4 is the last one and holds the text settings, which fits a request
       about the legend. */
    CHECK(ZIV_GetPropertyPages(&request) == 0 && request.page_count == 5 && request.start_page == 4);
    CHECK(same(request.pages[3].title, u"Value Axis") && request.pages[4].procedure == CVBGraphTextDlgProc);
    CHECK(ZIV_EnableChildWindowProc(0, 1) == 1 && ZIV_TextSampleWindowProc(0, RF_WM_PAINT, 0, 0) == 0);
    /* Freeing also clears working_copy, so the request must not be used for its pages afterwards. */
    CHECK(ZIV_FreePropertyPages(&request) == 0 && !request.working_copy);
}

int main(void) {
    void (*const tests[])(RFGraph) = {settings, looks, data, axes, showing, copies, pages};
    CHECK(ZIV_Init(NULL) == 1 && ZIV_ForceNoCoprocessor() == 0);
    ZIV_ResetDirectXInstaller();
    for (size_t i = 0; i < COUNT(tests); i++) {
        /* Each test gets a new chart, so what one changes or destroys does not reach the next. */
        const RFGraph graph = filled();
        tests[i](graph);
        ZIV_DestroyGraph(graph);
    }
    /* The count itself would not do as exit status: only its low 8 bits are passed on, so 256
       failures would look like success. */
    return failures > 0;
}
