/* The property sheet of a chart: five pages, which edit a copy until they are applied. */
#ifndef ROWFRAME_GRAPH_PAGES_H
#define ROWFRAME_GRAPH_PAGES_H

#include "graph.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- As a modal sheet ---- */

#pragma pack(push, 1)
typedef struct {
    uint8_t unused1[276];
    RFGraph graph;
    uint8_t unused2[8];
    int32_t axis;
    void* host_context; /* handed to the modules for help and display formats */
    uint8_t unused3[20];
    int32_t text;
} RFGraphDialogRecord;
#pragma pack(pop)

/* 1 after OK, 0 after Cancel or without a user, -1 for a chart, axis or text that does not exist. The first three begin
 * with the same page. */
RF_API int32_t ZIV_GraphDefDlg(RFWindow owner, const RFGraphDialogRecord* record);
RF_API int32_t ZIV_Graph3DDlg(RFWindow owner, const RFGraphDialogRecord* record);
RF_API int32_t ZIV_GraphGalleryDlg(RFWindow owner, const RFGraphDialogRecord* record);
RF_API int32_t ZIV_GraphAXDlg(RFWindow owner, const RFGraphDialogRecord* record);
RF_API int32_t ZIV_GraphTextDlg(RFWindow owner, const RFGraphDialogRecord* record);

/* ---- Among the host's own pages ----
 *
 * Adopt a window for each page that is shown (rfAdoptWindow), and call the page's procedure with it. */
enum {
    ZIV_PAGE_END = 2,
    ZIV_PAGE_NOTIFY = 78, /* (0, RFGraphPageNotice*) */
    ZIV_PAGE_BEGIN = 272  /* (0, RFGraphPage*): the page fills the window. 1, or -1 */
};
/* Leaving and applying answer 1 when an entry is wrong: keep the page then. */
enum { ZIV_PAGE_ENTERED = -200, ZIV_PAGE_LEFT = -201, ZIV_PAGE_APPLY = -202, ZIV_PAGE_HELP = -205 };
/* What the window hears in turn. The axis pages count from 5 here, or from 4 when data types may not change. */
enum {
    ZIV_PAGE_CHANGED = 1128, /* (window) */
    ZIV_PAGE_UNCHANGED = 1133,
    ZIV_PAGE_USABLE = 1224, /* (axis page) */
    ZIV_PAGE_UNUSABLE = 1225,
    ZIV_PAGES_FOLLOW = 1228 /* (0, window), before three of those */
};

typedef struct {
    uint64_t from, id;
    int32_t code;
} RFGraphPageNotice;

typedef struct {
    uint32_t size, flags;
    void* module;
    uint64_t template_number;
    void* icon;
    const char16_t* title;
    int16_t (*procedure)(RFWindow window, uint32_t message, int64_t first, int64_t second);
    void* parameter;
    void* unused[2];
} RFGraphPage;

#pragma pack(push, 1)
typedef struct {
    RFGraph graph;
    void* host_context;
    int32_t kind;   /* to begin with: 1 the graph, 2 an axis, 3 a text */
    int32_t object; /* which axis or text */
    /* Written by the library */
    int32_t page_count, start_page;
    RFGraphPage* pages;
    RFGraph working_copy;
    int32_t applied;
    void* private_block;
    /* Called after each page was applied; may be null. */
    void (*on_apply)(void* argument);
    void* argument;
} GraphPropertyRequest;
#pragma pack(pop)

/* The request must stay where it is until it is freed. 0; -1 for a text that does not exist, -2 without a chart. */
RF_API int16_t ZIV_GetPropertyPages(GraphPropertyRequest* request);
RF_API int16_t ZIV_FreePropertyPages(GraphPropertyRequest* request);

/* The procedures of these pages: for the graph, an axis and a text. */
RF_API int16_t CVBGraphDefDlgProc(RFWindow window, uint32_t message, int64_t first, int64_t second);
RF_API int16_t CVBGraphAXDlgProc(RFWindow window, uint32_t message, int64_t first, int64_t second);
RF_API int16_t CVBGraphTextDlgProc(RFWindow window, uint32_t message, int64_t first, int64_t second);
/* For the window of a page: RF_WM_PAINT draws its preview or its sample anew. */
RF_API int64_t GraphWindowProc(RFWindow window, uint32_t message, int64_t first, int64_t second);
RF_API int64_t ZIV_TextSampleWindowProc(RFWindow window, uint32_t message, int64_t first, int64_t second);
RF_API int32_t ZIV_EnableChildWindowProc(RFWindow window, int64_t enables); /* all its controls; always 1 */

/* ---- What the pages look for beside the library ----
 *
 * cvsys.so:  int32_t CV_HelpForDialogEx(void* host_context, int32_t topic);
 * cvrfp.so:  void shFormatLoad(RFWindow page, void* host_context, void* heap, void* pool, const char16_t* caller,
 *                              RFWindow list, int32_t kind);
 *            const char16_t* shFormatDlg(RFWindow owner, void* host_context, void* heap, void* pool,
 *                                        const char16_t* caller, const char16_t* format, int32_t kind);
 *
 * Kinds of formats: 'P' texts, 'Q' numbers, 'R' dates, 'S' times, 'T' both. The first sends its formats to the list;
 * the second gives the one that the user chose, which stays the module's, or null. */
enum { ZIV_LIST_ADD = 323 /* (0, text) */, ZIV_LIST_CLEAR = 331 };

#ifdef __cplusplus
}
#endif

#endif
