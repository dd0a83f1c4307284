/* Charts for hosts with a script language: as functions that take a call, and as an interface.
 *
 * The first argument of a call is a graph control of the host, or a report (its window, or as a data store) followed by
 * the name of a graph object. The result is 1 or what was asked for, and -1 or an empty text after a failure; it is
 * null when an argument was. "&" marks arguments by reference. The functions themselves answer 1, or 0 after they have
 * set the call's error.
 */
#ifndef ROWFRAME_GRAPH_SCRIPT_H
#define ROWFRAME_GRAPH_SCRIPT_H

#include "call.h"
#include "graph.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Enumerated values have their number in `integer`. */
enum {
    RF_TYPE_FILL_PATTERN = 16410,
    RF_TYPE_COLOR_TYPE = 16417,  /* 0 foreground, 1 background, 2 shade, 3 line */
    RF_TYPE_OBJECT_TYPE = 16421, /* the kinds of ZIV_GetClickedObject */
    RF_TYPE_SYMBOL_TYPE = 16427,
    RF_TYPE_LINE_STYLE = 16446,
    RF_TYPE_FILE_TYPE = 16473,    /* to import: 1 text, 2 CSV, 7 and 8 dBASE, 15 XML */
    RF_TYPE_GRAPH_CONTROL = 16640 /* pointer: an RFGraphControl */
};

/* Something of the host's that shows a chart. */
typedef struct RFGraphControl {
    RFGraph graph;
    int32_t takes_x_first;      /* of two values for a point the category or x comes first, not last */
    int32_t pointer[2];         /* where the mouse is, counted from the corner of the chart */
    void (*redraw)(void* user); /* after a change; may be null */
    void* user;
} RFGraphControl;

/* Calls with this context may no longer import or save files, or may again. 0, or RF_UNKNOWN. */
enum { RF_ERROR_FORBIDDEN = 20569 };
RF_API int32_t rfContextForbidFiles(RFContext* context, int32_t forbids);

/* Changing the data: of graph controls only. A range is [first row [, last row [, first column]]]. */
RF_API int32_t fngrAddCategory(RFCall* call);     /* (category) */
RF_API int32_t fngrInsertCategory(RFCall* call);  /* (category, position) */
RF_API int32_t fngrDeleteCategory(RFCall* call);  /* (category) */
RF_API int32_t fngrAddSeries(RFCall* call);       /* (name) */
RF_API int32_t fngrInsertSeries(RFCall* call);    /* (name, position) */
RF_API int32_t fngrDeleteSeries(RFCall* call);    /* (name) */
RF_API int32_t fngrAddData(RFCall* call);         /* (series, value [, category]) */
RF_API int32_t fngrInsertData(RFCall* call);      /* (series, position, value [, category]) */
RF_API int32_t fngrModifyData(RFCall* call);      /* (series, point, value [, category]) */
RF_API int32_t fngrDeleteData(RFCall* call);      /* (series, point) */
RF_API int32_t fngrReset(RFCall* call);           /* (what) */
RF_API int32_t fngrImportClipboard(RFCall* call); /* ([file type,] range) */
RF_API int32_t fngrImportString(RFCall* call);    /* ([file type,] text, range) */
RF_API int32_t fngrImportFile(RFCall* call);      /* ([file type,] file, range) */

/* Reading the data */
RF_API int32_t fngrSeriesCount(RFCall* call);
RF_API int32_t fngrCategoryCount(RFCall* call);
RF_API int32_t fngrDataCount(RFCall* call);       /* (name) */
RF_API int32_t fngrSeriesName(RFCall* call);      /* (series) */
RF_API int32_t fngrCategoryName(RFCall* call);    /* (category) */
RF_API int32_t fngrFindSeries(RFCall* call);      /* (name) */
RF_API int32_t fngrFindCategory(RFCall* call);    /* (category) */
RF_API int32_t fngrGetData(RFCall* call);         /* (series, point [, what]) */
RF_API int32_t fngrGetDataValue(RFCall* call);    /* (series, point, &value [, what]) */
RF_API int32_t fngrObjectAtPointer(RFCall* call); /* (&series, &point) */
RF_API int32_t fngrClipboard(RFCall* call);
RF_API int32_t fngrSaveAs(RFCall* call); /* ([file, type, headings [, encoding]]) */

/* Reading styles */
RF_API int32_t fngrDataStyleColor(RFCall* call);        /* (series, point, color type, &color) */
RF_API int32_t fngrDataStyleFillPat(RFCall* call);      /* (series, point, &fill) */
RF_API int32_t fngrDataStyleSymType(RFCall* call);      /* (series, point, &symbol) */
RF_API int32_t fngrDataStyleLine(RFCall* call);         /* (series, point, &style [, &width]) */
RF_API int32_t fngrGetDataPieExplode(RFCall* call);     /* (series, point, &percent) */
RF_API int32_t fngrGetDataTransparency(RFCall* call);   /* (series, point, &percent) */
RF_API int32_t fngrGetDataLabelling(RFCall* call);      /* (series, point, &on) */
RF_API int32_t fngrSeriesStyleColor(RFCall* call);      /* (name, color type, &color) */
RF_API int32_t fngrSeriesStyleFillPat(RFCall* call);    /* (name, &fill) */
RF_API int32_t fngrSeriesStyleSymType(RFCall* call);    /* (name, &symbol) */
RF_API int32_t fngrSeriesStyleLine(RFCall* call);       /* (name, &style [, &width]) */
RF_API int32_t fngrSeriesStyleBool(RFCall* call);       /* (name, &is overlay) */
RF_API int32_t fngrGetSeriesTransparency(RFCall* call); /* (name, &percent) */
RF_API int32_t fngrGetSeriesLabelling(RFCall* call);    /* (name, &on) */

/* Setting styles. The type of a style says what it is. */
RF_API int32_t fngrSetDataStyle(RFCall* call);          /* (series, point, style [, color or width]) */
RF_API int32_t fngrSetSeriesStyle(RFCall* call);        /* (name, style or is overlay [, color or width]) */
RF_API int32_t fngrResetDataColors(RFCall* call);       /* (series, point) */
RF_API int32_t fngrSetDataPieExplode(RFCall* call);     /* (series, point, percent) */
RF_API int32_t fngrSetDataTransparency(RFCall* call);   /* (series, point, percent or null) */
RF_API int32_t fngrSetDataLabelling(RFCall* call);      /* (series, point, on or null) */
RF_API int32_t fngrSetSeriesTransparency(RFCall* call); /* (name, percent) */
RF_API int32_t fngrSetSeriesLabelling(RFCall* call);    /* (name, on) */

/* The same as an interface, for the graphs of reports. 1, or 0 without a place for it. */
typedef struct ICV_RF_GraphFunctions ICV_RF_GraphFunctions;
#define RF_INTERFACE ICV_RF_GraphFunctions
#define RF_SLOTS "slots/ICV_RF_GraphFunctions.inc"
#include "interface.inc"
RF_API int32_t rfCreateGraphFunctions(ICV_RF_GraphFunctions** functions);

#ifdef __cplusplus
}
#endif

#endif
