/* Charts. A report builds one for each of its graph objects (RFM_GETGRAPH gives it); a host may make its own:
 *
 *     RFGraph graph = ZIV_CreateGraph(NULL, NULL, 0, 400, 300);
 *     int32_t series = ZIV_CreateSeries(graph, u"North", 0);
 *     ZIV_InsertItem(graph, series, 0, 12.5, u"January");
 *     ZIV_ShowGraph(graph, &canvas, 0, 0, 400, 300);
 *     ZIV_DestroyGraph(graph);
 *
 * Series, categories and points count from 1, and point i of every series belongs to category i; the position 0 is the
 * end. Functions answer 0 when they did what was asked, 1 when there was nothing to change or the value was brought
 * into its range, and a code below 0 when they refused. A chart that is gone, as that of a report is after its rows
 * changed, gives -1, or 0 and null for what is no code. Texts that a chart gives stay its own until it changes them.
 * Colours are 0x00BBGGRR; 0x20000000 is transparent. Heaps may be null. docs/graphs.md tells more.
 */
#ifndef ROWFRAME_GRAPH_H
#define ROWFRAME_GRAPH_H

#include "files.h"
#include "graph_records.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    ZIV_AREA,
    ZIV_BAR,
    ZIV_BAR_3D,
    ZIV_SOLID_BAR,
    ZIV_STACKED_BAR,
    ZIV_SOLID_STACKED_BAR,
    ZIV_COLUMN,
    ZIV_COLUMN_3D,
    ZIV_SOLID_COLUMN,
    ZIV_STACKED_COLUMN,
    ZIV_SOLID_STACKED_COLUMN,
    ZIV_LINE,
    ZIV_PIE,
    ZIV_SCATTER,
    ZIV_PIE_3D,
    ZIV_AREA_3D,
    ZIV_LINE_3D
};
enum { ZIV_SERIES_AXIS, ZIV_CATEGORY_AXIS, ZIV_VALUE_AXIS };
enum { ZIV_TEXTS = 1, ZIV_NUMBERS, ZIV_DATE_TIMES, ZIV_DATES, ZIV_TIMES }; /* data types */
enum { ZIV_UNSORTED, ZIV_ASCENDING, ZIV_DESCENDING };
enum { ZIV_SOLID, ZIV_DASH, ZIV_DOT, ZIV_DASH_DOT, ZIV_DASH_DOT_DOT, ZIV_NO_LINE };
enum { ZIV_AS_SERIES = 88 }; /* the symbol or line of a point */
/* The texts of a chart. */
enum {
    ZIV_TITLE = 1,
    ZIV_SERIES_TITLE,
    ZIV_CATEGORY_TITLE,
    ZIV_VALUE_TITLE,
    ZIV_SERIES_LABELS,
    ZIV_CATEGORY_LABELS,
    ZIV_VALUE_LABELS,
    ZIV_LEGEND,
    ZIV_PIE_LABELS
};
enum { ZIV_OF_CATEGORY, ZIV_OF_VALUE, ZIV_OF_SERIES }; /* what is read of a point */

/* ---- Making and showing ---- */

RF_API int32_t ZIV_Init(void* module);       /* 1; nothing needs it */
RF_API int32_t ZIV_ForceNoCoprocessor(void); /* 0; likewise */
/* An empty column graph. Its labels may call the functions of the host, or else those of the window's report. */
RF_API RFGraph ZIV_CreateGraph(void* host, void* heap, RFWindow window, int32_t width, int32_t height);
RF_API RFGraph ZIV_ReCreateGraph(void* host, void* heap, const BGRGRAPHSETTINGS* settings);
RF_API RFGraph ZIV_CopyGraph(RFGraph graph);
RF_API RFGraph ZIV_CopyGraphAcrossStorage(RFGraph graph, void* host, void* heap);
RF_API int32_t ZIV_DestroyGraph(RFGraph graph);
RF_API RFGraph ZIV_GetLastGraph(void); /* that was made, even if it is gone */
/* 0 all, 1 the series, 2 categories and points, 3 the points. */
RF_API int32_t ZIV_Reset(RFGraph graph, int32_t what);
RF_API int32_t ZIV_GetHWND(RFGraph graph, RFWindow* window);
RF_API int32_t ZIV_SetHWND(RFGraph graph, RFWindow window);
/* Made-up data, which follow the settings until the chart is reset. */
RF_API int32_t ZIV_CreateTestData(RFGraph graph);
RF_API int32_t ZIV_CreateSampleData(RFGraph graph, int32_t three_series);
RF_API int32_t ZIV_DumpStorage(RFGraph graph, int32_t mark); /* logs its size */

RF_API int32_t ZIV_UpdateGraph(RFGraph graph, const RFCanvas* ignored); /* makes the picture that the next one copies */
/* Draw the chart onto the host's pixels: the first from that picture, the second anew. */
RF_API int32_t ZIV_ShowGraph(RFGraph graph, const RFCanvas* canvas, int32_t x, int32_t y, int32_t width,
                             int32_t height);
RF_API int32_t ZIV_ShowGraphDirect(RFGraph graph, const RFCanvas* ignored, const RFCanvas* canvas, int32_t x, int32_t y,
                                   int32_t width, int32_t height);
RF_API int32_t ZIV_Clipboard(RFGraph graph); /* copies its picture there */
RF_API void ZIV_ResetDirectXInstaller(void); /* a missing 3-D module is looked for again */

/* What was drawn at x and y, counted from the corner of the chart. Kinds: 0 nothing, 1 a series, 2 a point, 3 a
 * category, 4 the title, 5 to 7 the title of an axis, 8 the legend, 9 to 11 an axis. */
RF_API int32_t ZIV_GetClickedObject(RFGraph graph, const int32_t place[2], int32_t* kind, int32_t* series,
                                    int32_t* point);
RF_API int32_t ZIV_GetPainterObject(RFGraph graph, const int32_t place[2], int32_t* kind);
/* Inverts a part of the kinds 4 to 11 in a window, where the chart has its corner at x and y. Twice gives the old
 * picture. */
RF_API int32_t ZIV_InvertPainterObject(RFGraph graph, RFWindow window, int32_t x, int32_t y, int32_t kind);
RF_API const char16_t* ZIV_GetClickedObjectTypeName(int32_t kind); /* until the next call */

/* The anchor is the hidden report in which the texts of a chart are evaluated. One that was Set is the host's until it
 * is released, or ends with the parent; Ex gives it only the columns that mean something for one text. */
RF_API int32_t ZIV_GetExpressionAnchor(RFGraph graph, RFWindow* anchor);
RF_API int32_t ZIV_SetExpressionAnchor(RFGraph graph, RFWindow parent, RFWindow* anchor);
RF_API int32_t ZIV_SetExpressionAnchorEx(RFGraph graph, RFWindow parent, RFWindow* anchor, int32_t text);
RF_API int32_t ZIV_ReleaseExpressionAnchor(RFGraph graph);
RF_API int32_t ZIV_DestroyExpressionAnchor(RFGraph graph);
RF_API int32_t ZIV_GetExpressionComputeColumnNumber(RFGraph graph, int32_t text);

/* The order of two rows for a graph object, by one expression of its series list (from 0) and its category: 0 when they
 * make one point. Rows of a scatter graph never do, and give -1 both ways. */
typedef struct {
    RFInstance* report;
    const char16_t* graph;
    int32_t series_changed; /* written */
    int16_t series_index;
} RFGraphSortContext;
RF_API int32_t rfGraphSortCmp(RFGraphSortContext* context, int32_t row, int32_t other_row);

/* ---- Files: a row of series, category and value for each point ---- */

/* Formats: 1 to 10 as RF_SAVE_..., 11 and 13 the old workbooks, 12 XML, 16 xlsx, 17 xlsb. Without a name the user
 * chooses all. 1; or -1, and an older file is as it was. */
enum { ZIV_TO_CLIPBOARD = 15 };
enum { ZIV_WITH_HEADINGS = 0x8000 };
RF_API int32_t ZIV_SaveAs(RFGraph graph, const char16_t* file, int32_t format, int32_t options, int32_t encoding);
/* Reads three columns from the start column on, as values of the data types of the axes. Gives the number of rows; -2
 * for a field that is no such value, or RF_IMPORT_... The rows before a wrong one stay. */
RF_API int32_t ZIV_Import(RFGraph graph, RFImportRequest* request);

/* ---- The chart as a whole ---- */

/* One of ZIV_AREA to ZIV_LINE_3D. It decides anew about the 3-D view, solid bodies, and series that stand on each
 * other; the next functions change these afterwards. */
RF_API int32_t ZIV_SetGraphType(RFGraph graph, int32_t type);
RF_API int32_t ZIV_GetGraphType(RFGraph graph);
RF_API int32_t ZIV_Set3D(RFGraph graph, int32_t on); /* on only for the 3-D types */
RF_API int32_t ZIV_Get3D(RFGraph graph);
RF_API int32_t ZIV_Set3DObjects(RFGraph graph, int32_t on);
RF_API int32_t ZIV_Get3DObjects(RFGraph graph);
RF_API int32_t ZIV_SetStacked(RFGraph graph, int32_t on);
RF_API int32_t ZIV_GetStacked(RFGraph graph);
RF_API int32_t ZIV_SetBorder(RFGraph graph, int32_t on); /* around the chart */
RF_API int32_t ZIV_GetBorder(RFGraph graph);
RF_API int32_t ZIV_SetXisString(RFGraph graph, int32_t on); /* only kept */
RF_API int32_t ZIV_GetXisString(RFGraph graph);
/* These three setters always answer 1. */
RF_API int32_t ZIV_SetNew3DRendering(RFGraph graph, int32_t on);
RF_API int32_t ZIV_SetNullDataPlotOption(RFGraph graph, int32_t option);
RF_API int32_t ZIV_SetTransparency(RFGraph graph, int32_t percent);
RF_API int32_t ZIV_GetNew3DRendering(RFGraph graph);
RF_API int32_t ZIV_GetNullDataPlotOption(RFGraph graph);
RF_API int32_t ZIV_SetLegend(RFGraph graph, int32_t place); /* 0 none, 1 left, 2 right, 3 top, 4 bottom */
RF_API int32_t ZIV_GetLegend(RFGraph graph);
RF_API int32_t ZIV_SetTitle(RFGraph graph, const char16_t* title);
RF_API const char16_t* ZIV_GetTitle(RFGraph graph);

RF_API int32_t ZIV_SetOverlap(RFGraph graph, int32_t percent); /* 0 to 100; of plain bars and columns only */
RF_API int32_t ZIV_GetOverlap(RFGraph graph);
RF_API int32_t ZIV_SetGap(RFGraph graph, int32_t percent); /* 0 to 999 */
RF_API int32_t ZIV_GetGap(RFGraph graph);
RF_API int32_t ZIV_SetDepth(RFGraph graph, int32_t percent); /* 10 to 500 */
RF_API int32_t ZIV_GetDepth(RFGraph graph);
RF_API int32_t ZIV_SetElevation(RFGraph graph, int32_t degrees); /* -90 to 90 */
RF_API int32_t ZIV_GetElevation(RFGraph graph);
RF_API int32_t ZIV_SetRotation(RFGraph graph, int32_t degrees); /* -90 to 90 */
RF_API int32_t ZIV_GetRotation(RFGraph graph);
RF_API int32_t ZIV_SetPerspective(RFGraph graph, int32_t distance); /* 1 to 100 */
RF_API int32_t ZIV_GetPerspective(RFGraph graph);

/* Foreground, background, shade and fill of the chart. The two for all also make made-up data anew. */
RF_API int32_t ZIV_SetColor(RFGraph graph, uint32_t color);
RF_API int32_t ZIV_SetAllColors(RFGraph graph, uint32_t color);
RF_API int32_t ZIV_SetBkColor(RFGraph graph, uint32_t color);
RF_API int32_t ZIV_SetAllBkColors(RFGraph graph, uint32_t color);
RF_API int32_t ZIV_SetShadeColor(RFGraph graph, uint32_t color);
RF_API int32_t ZIV_SetFill(RFGraph graph, int32_t fill);
RF_API uint32_t ZIV_GetColor(RFGraph graph);
RF_API uint32_t ZIV_GetBkColor(RFGraph graph);
RF_API uint32_t ZIV_GetShadeColor(RFGraph graph);
RF_API int32_t ZIV_GetFill(RFGraph graph);

/* The order of series and categories: ZIV_UNSORTED, ZIV_ASCENDING or ZIV_DESCENDING. */
RF_API int32_t ZIV_SetSeriesSort(RFGraph graph, int32_t sort);
RF_API int32_t ZIV_GetSeriesSort(RFGraph graph, int32_t* sort);
RF_API int32_t ZIV_SetCategorySort(RFGraph graph, int32_t sort);
RF_API int32_t ZIV_GetCategorySort(RFGraph graph, int32_t* sort);
/* Another data type clears the data that it concerns. */
RF_API int32_t ZIV_SetAllowDataTypeChange(RFGraph graph, int32_t on);
RF_API int32_t ZIV_SetSeriesDataType(RFGraph graph, int32_t type);
RF_API int32_t ZIV_GetSeriesDataType(RFGraph graph, int32_t* type);
RF_API int32_t ZIV_SetCategoryDataType(RFGraph graph, int32_t type);
RF_API int32_t ZIV_GetCategoryDataType(RFGraph graph, int32_t* type);
RF_API int32_t ZIV_SetValueDataType(RFGraph graph, int32_t type);
RF_API int32_t ZIV_GetValueDataType(RFGraph graph, int32_t* type);
RF_API int32_t ZIV_ValidItemDataType(RFGraph graph, int32_t axis, int32_t type); /* 1: the axis has it now */

/* How one of the texts ZIV_TITLE to ZIV_PIE_LABELS looks. Records are copied. */
RF_API int32_t ZIV_SetDisplayAttributes(RFGraph graph, int32_t text, const RFGraphText* record);
RF_API int32_t ZIV_GetDisplayAttributes(RFGraph graph, int32_t text, RFGraphText* record);
RF_API int32_t ZIV_SetFontHeight(RFGraph graph, int32_t text, int32_t height);
RF_API int32_t ZIV_GetFontHeight(RFGraph graph, int32_t text); /* 16 bits, without a sign */

/* ---- Series ---- */

/* Gives its number, or that of its namesake. A name that begins with "@OVERLAY" and a tab makes a line over bars,
 * columns or areas. A series that comes before the end, or goes, gives all the colours of their new numbers. */
RF_API int32_t ZIV_CreateSeries(RFGraph graph, const char16_t* name, int32_t position);
RF_API int32_t ZIV_DestroySeries(RFGraph graph, int32_t series);
RF_API int32_t ZIV_GetSeriesCount(RFGraph graph);
RF_API int32_t ZIV_GetSeriesByName(RFGraph graph, const char16_t* name);
RF_API const void* ZIV_GetSeriesBySequence(RFGraph graph, int32_t series); /* tells series apart; null for none */
RF_API int32_t ZIV_SetSeriesName(RFGraph graph, int32_t series, const char16_t* name);
RF_API const char16_t* ZIV_GetSeriesName(RFGraph graph, int32_t series);
RF_API int32_t ZIV_SetSeriesLabel(RFGraph graph, int32_t series, const char16_t* label); /* what is shown for it */
RF_API int32_t ZIV_SetSeriesColor(RFGraph graph, int32_t series, uint32_t color);
RF_API int32_t ZIV_GetSeriesColor(RFGraph graph, int32_t series, uint32_t* color);
RF_API int32_t ZIV_SetSeriesBkColor(RFGraph graph, int32_t series, uint32_t color);
RF_API int32_t ZIV_GetSeriesBkColor(RFGraph graph, int32_t series, uint32_t* color);
RF_API int32_t ZIV_SetSeriesShadeColor(RFGraph graph, int32_t series, uint32_t color);
RF_API int32_t ZIV_GetSeriesShadeColor(RFGraph graph, int32_t series, uint32_t* color);
RF_API int32_t ZIV_SetSeriesFill(RFGraph graph, int32_t series, int32_t fill);
RF_API int32_t ZIV_GetSeriesFill(RFGraph graph, int32_t series, int16_t* fill);
/* The getters from here on answer -2 for a series that does not exist. Symbols are 1 to 13, or 0 for none. */
RF_API int32_t ZIV_SetSeriesBitmapEnum(RFGraph graph, int32_t series, int32_t symbol);
RF_API int32_t ZIV_GetSeriesBitmapEnum(RFGraph graph, int32_t series, int32_t* symbol);
RF_API int32_t ZIV_SetSeriesLineType(RFGraph graph, int32_t series, int32_t type); /* style + 256 * width */
RF_API int32_t ZIV_SetSeriesLineTypeEx(RFGraph graph, int32_t series, int32_t style, int32_t width);
RF_API int32_t ZIV_GetSeriesLineType(RFGraph graph, int32_t series, int32_t* style);
RF_API int32_t ZIV_GetSeriesLineTypeEx(RFGraph graph, int32_t series, int32_t* style, int16_t* width);
RF_API int32_t ZIV_SetSeriesLineColor(RFGraph graph, int32_t series, uint32_t color);
RF_API int32_t ZIV_GetSeriesLineColor(RFGraph graph, int32_t series, uint32_t* color);
RF_API int32_t ZIV_SetSeriesOverlay(RFGraph graph, int32_t series, int32_t on);
RF_API int32_t ZIV_GetSeriesOverlay(RFGraph graph, int32_t series, int32_t* on);

/* ---- Categories ---- */

/* A category exists once: inserting gives its number, old or new. In a sorted chart the order decides where it stands.
 * -2: the record holds no value. */
RF_API int32_t ZIV_InsertCategory(RFGraph graph, int32_t position, const char16_t* label);
RF_API int32_t ZIV_InsertCategoryObData(RFGraph graph, int32_t position, const RFGraphValue* value);
RF_API int32_t ZIV_DeleteCategory(RFGraph graph, const char16_t* label); /* with its points */
RF_API int32_t ZIV_DeleteCategoryObData(RFGraph graph, const RFGraphValue* value);
RF_API int32_t ZIV_FindCategory(RFGraph graph, const char16_t* label);
RF_API int32_t ZIV_FindCategoryObData(RFGraph graph, const RFGraphValue* value);
RF_API int32_t ZIV_GetCategoryCount(RFGraph graph);
RF_API int32_t ZIV_SetCategoryLabel(RFGraph graph, int32_t category, const char16_t* label); /* gives its number */
RF_API const char16_t* ZIV_GetCategoryLabel(RFGraph graph, int32_t category);

/* ---- Points ---- */

/* Inserting gives the number of the point. With a category the point goes there; without one the later points of this
 * series move on. Setting with a category that the chart lacks renames the one at that place. A value that is not
 * finite is null. */
RF_API int32_t ZIV_InsertItem(RFGraph graph, int32_t series, int32_t position, double value, const char16_t* category);
RF_API int32_t ZIV_SetItem(RFGraph graph, int32_t series, int32_t point, double value, const char16_t* category);
/* Two numbers: x and y. */
RF_API int32_t ZIV_InsertItemDouble(RFGraph graph, int32_t series, int32_t position, const double* numbers,
                                    int32_t count);
RF_API int32_t ZIV_SetItemDouble(RFGraph graph, int32_t series, int32_t point, const double* numbers, int32_t count);
/* One record, the value, or two: category or x, then the value. Values of another type than the axes hold start the
 * data anew; a null makes the point at the position null. */
RF_API int32_t ZIV_InsertItemObData(RFGraph graph, int32_t series, int32_t position, const RFGraphValue* values,
                                    int32_t count);
RF_API int32_t ZIV_SetItemObData(RFGraph graph, int32_t series, int32_t point, const RFGraphValue* values,
                                 int32_t count);
RF_API int32_t ZIV_SetItemNull(RFGraph graph, int32_t series, int32_t point);
RF_API int32_t ZIV_DeleteItem(RFGraph graph, int32_t series,
                              int32_t point); /* the later points of this series move up */

RF_API int32_t ZIV_GetItemCount(RFGraph graph, int32_t series);              /* how many points it has */
RF_API int32_t ZIV_ItemIsNull(RFGraph graph, int32_t series, int32_t point); /* 1 also when there is none */
/* What is no number reads as the number of its point. */
RF_API double ZIV_GetItemNumber(RFGraph graph, int32_t series, int32_t point, int32_t what);
RF_API int32_t ZIV_GetItemDateTime(RFGraph graph, int32_t series, int32_t point, int32_t what,
                                   const RFDateTimeValue** value);
RF_API const char16_t* ZIV_GetItemString(RFGraph graph, int32_t series, int32_t point, int32_t what);

/* A point looks like its series until it is told otherwise. */
RF_API int32_t ZIV_SetItemColor(RFGraph graph, int32_t series, int32_t point, uint32_t color);
RF_API int32_t ZIV_GetItemColor(RFGraph graph, int32_t series, int32_t point, uint32_t* color);
RF_API int32_t ZIV_SetItemBkColor(RFGraph graph, int32_t series, int32_t point, uint32_t color);
RF_API int32_t ZIV_GetItemBkColor(RFGraph graph, int32_t series, int32_t point, uint32_t* color);
RF_API int32_t ZIV_SetItemShadeColor(RFGraph graph, int32_t series, int32_t point, uint32_t color);
RF_API int32_t ZIV_GetItemShadeColor(RFGraph graph, int32_t series, int32_t point, uint32_t* color);
RF_API int32_t ZIV_SetItemFill(RFGraph graph, int32_t series, int32_t point, int32_t fill);
RF_API int32_t ZIV_GetItemFill(RFGraph graph, int32_t series, int32_t point, int16_t* fill);
RF_API int32_t ZIV_ResetItemColors(RFGraph graph, int32_t series, int32_t point); /* its fill stays */
RF_API int32_t ZIV_SetItemLineColor(RFGraph graph, int32_t series, int32_t point, uint32_t color);
RF_API int32_t ZIV_GetItemLineColor(RFGraph graph, int32_t series, int32_t point, uint32_t* color);
RF_API int32_t ZIV_SetItemBitmapEnum(RFGraph graph, int32_t series, int32_t point, int32_t symbol);
RF_API int32_t ZIV_GetItemBitmapEnum(RFGraph graph, int32_t series, int32_t point,
                                     int32_t* symbol); /* 99: no such point */
RF_API int32_t ZIV_SetItemLineType(RFGraph graph, int32_t series, int32_t point, int32_t type);
RF_API int32_t ZIV_SetItemLineTypeEx(RFGraph graph, int32_t series, int32_t point, int32_t style, int32_t width);
RF_API int32_t ZIV_GetItemLineType(RFGraph graph, int32_t series, int32_t point, int32_t* style);
RF_API int32_t ZIV_GetItemLineTypeEx(RFGraph graph, int32_t series, int32_t point, int32_t* style, int16_t* width);
RF_API int32_t ZIV_SetItemPieExplodePercent(RFGraph graph, int32_t series, int32_t point,
                                            int32_t percent); /* 0 to 500 */
RF_API int32_t ZIV_GetItemPieExplodePercent(RFGraph graph, int32_t series, int32_t point, int32_t* percent);
RF_API int32_t ZIV_SetItemTransparency(RFGraph graph, int32_t series, int32_t point,
                                       int32_t percent); /* -1: as the series */
RF_API int32_t ZIV_GetItemTransparency(RFGraph graph, int32_t series, int32_t point, int32_t* percent);

/* ---- Axes ---- */

/* All that is set for an axis as one record, which is copied, and its title. */
RF_API int32_t ZIV_GetAxisValues(RFGraph graph, int32_t axis, RFGraphAxisSettings* record);
RF_API int32_t ZIV_SetAxisValues(RFGraph graph, int32_t axis, const RFGraphAxisSettings* record);
RF_API const char16_t* ZIV_GetAxisLabel(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisLabel(RFGraph graph, int32_t axis, const char16_t* title);

/* The limits count while the scale is not automatic. The minimum stays below the maximum; the setters of numbers answer
 * 1 for an axis of another type. */
RF_API int32_t ZIV_GetAxisAutoScale(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisAutoScale(RFGraph graph, int32_t axis, int32_t on);
RF_API double ZIV_GetAxisMinVal(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisMinVal(RFGraph graph, int32_t axis, const double* minimum);
RF_API char16_t* ZIV_GetAxisMinValString(RFGraph graph, int32_t axis, char16_t* buffer, int32_t capacity);
RF_API int32_t ZIV_GetAxisMinValDateTime(RFGraph graph, int32_t axis, RFDateTimeValue* minimum);
RF_API int32_t ZIV_SetAxisMinValDateTime(RFGraph graph, int32_t axis, const RFDateTimeValue* minimum);
RF_API double ZIV_GetAxisMaxVal(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisMaxVal(RFGraph graph, int32_t axis, const double* maximum);
RF_API char16_t* ZIV_GetAxisMaxValString(RFGraph graph, int32_t axis, char16_t* buffer, int32_t capacity);
RF_API int32_t ZIV_GetAxisMaxValDateTime(RFGraph graph, int32_t axis, RFDateTimeValue* maximum);
RF_API int32_t ZIV_SetAxisMaxValDateTime(RFGraph graph, int32_t axis,
                                         const RFDateTimeValue* maximum); /* after a minimum */
RF_API int32_t ZIV_SetAxisMinMaxVal(RFGraph graph, int32_t axis, const double* minimum, const double* maximum);
RF_API int32_t ZIV_SetAxisMinMaxValString(RFGraph graph, int32_t axis, const char16_t* minimum,
                                          const char16_t* maximum);
RF_API int32_t ZIV_SetAxisMinMaxValDateTime(RFGraph graph, int32_t axis, const RFDateTimeValue* minimum,
                                            const RFDateTimeValue* maximum);
RF_API double ZIV_GetAxisRoundTo(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisRoundTo(RFGraph graph, int32_t axis, double amount);
/* 0 automatic, 1 years, 2 months, 3 days, 4 hours, 5 minutes, 6 seconds, 7 microseconds, 8 of numbers, 9 of texts. */
RF_API int32_t ZIV_GetAxisRoundToUnit(RFGraph graph, int32_t axis, int32_t* unit);
RF_API int32_t ZIV_SetAxisRoundToUnit(RFGraph graph, int32_t axis, int32_t unit);

/* Steps of an axis and what lies between two of them, and which labels are shown: every one, every second ... */
RF_API int32_t ZIV_GetAxisMajorDivs(RFGraph graph, int32_t axis); /* 0: automatic */
RF_API int32_t ZIV_SetAxisMajorDivs(RFGraph graph, int32_t axis, int32_t count);
RF_API int32_t ZIV_GetAxisMinorDivs(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisMinorDivs(RFGraph graph, int32_t axis, int32_t count);
RF_API int32_t ZIV_GetAxisLabelEveryN(RFGraph graph, int32_t axis, int16_t* count);
RF_API int32_t ZIV_SetAxisLabelEveryN(RFGraph graph, int32_t axis, int32_t count);
RF_API int32_t ZIV_GetAxisValueType(RFGraph graph, int32_t axis); /* 0 actual, 1 cumulative, 2 percentage, 3 both */
RF_API int32_t ZIV_SetAxisValueType(RFGraph graph, int32_t axis, int32_t type);
RF_API int32_t ZIV_GetAxisScaleType(RFGraph graph, int32_t axis); /* 0 linear, 1 log 10, 2 log e */
RF_API int32_t ZIV_SetAxisScaleType(RFGraph graph, int32_t axis, int32_t type);
/* Lines of an axis, in the styles ZIV_SOLID to ZIV_NO_LINE; then its marks, and the edge behind it. */
RF_API int32_t ZIV_GetAxisFrame(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisFrame(RFGraph graph, int32_t axis, int32_t style);
RF_API int32_t ZIV_GetAxisPrimaryLine(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisPrimaryLine(RFGraph graph, int32_t axis, int32_t style);
RF_API int32_t ZIV_GetAxisSecondaryLine(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisSecondaryLine(RFGraph graph, int32_t axis, int32_t style);
RF_API int32_t ZIV_GetAxisMajorGridLine(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisMajorGridLine(RFGraph graph, int32_t axis, int32_t style);
RF_API int32_t ZIV_GetAxisMinorGridLine(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisMinorGridLine(RFGraph graph, int32_t axis, int32_t style);
RF_API int32_t ZIV_GetAxisOriginLine(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisOriginLine(RFGraph graph, int32_t axis, int32_t style);
RF_API int32_t ZIV_GetAxisDropLines(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisDropLines(RFGraph graph, int32_t axis, int32_t style);
RF_API int32_t ZIV_GetAxisMajorTic(RFGraph graph, int32_t axis); /* 0 none, 1 inside, 2 outside, 3 both */
RF_API int32_t ZIV_SetAxisMajorTic(RFGraph graph, int32_t axis, int32_t tick);
RF_API int32_t ZIV_GetAxisMinorTic(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisMinorTic(RFGraph graph, int32_t axis, int32_t tick);
RF_API int32_t ZIV_GetAxisShadeBackEdge(RFGraph graph, int32_t axis);
RF_API int32_t ZIV_SetAxisShadeBackEdge(RFGraph graph, int32_t axis, int32_t on);

#ifdef __cplusplus
}
#endif

#endif
