/* Reports inside the host's own windows, and the editor that people type in. docs/editing.md tells how. */
#ifndef ROWFRAME_EDITING_H
#define ROWFRAME_EDITING_H

#include "../rowframe.h"
#ifdef __cplusplus
extern "C" {
#endif

/* ---- The host's windows ---- */

/* Hears the reports that stand in a window:
 *   RF_WM_COMMAND (the event's number * 65536 + that of the report's window, that window), in the place of RFNotify.
 * Pop-ups have no number of their own but 10
 *   RFM_CHILDNOTIFY (the report's window): it was made, moved, sized or painted
 *   RFM_PAINTPARENTBACKGROUND (RFCanvas*, the report's window): what is painted there shows through a transparent
 * report
 *   RFM_FOCUSLEAVING: a click into a report has taken the keys from this window, or from a control in it
 */
enum { RFM_FOCUSLEAVING = 1370 };
typedef int64_t (*RFWindowProcedure)(RFWindow window, uint32_t message, int64_t first, int64_t second);

/* To a report with a 3D view: from now on every place in it shows a blank page. */
enum { RFM_3DVIEWREFRESH = 1372 };

/* Gives how many rows the nested reports of a report have got so far. */
enum { RFM_GETTABLEVALUE = 1358 };

/* Extended styles. With flat controls, buttons and boxes light up under the mouse, and charts have softer colours,
 * unless the user has named a theme.
 * With the habits of forms, lists take the keys only while they are open: Enter takes an entry and stays at its item,
 * Up and Down go from row to row past a closed list. A date without edit.format is edited as its item shows it. Screen
 * readers call a column by its heading. An update on the report's own connection saves the good rows without those that
 * the database refuses: it gives 0, and RFM_MODIFIEDCOUNT and RFM_DELETEDCOUNT tell what is left. rfShowWindow leaves
 * the window in view when the user closes it, for what the host has to ask: RF_WM_SHOWWINDOW hides it.
 * RF_EX_SHEET_HABITS is for hosts that name it already. All windows have these habits now, and it changes nothing. */
enum { RF_EX_FLAT_CONTROLS = 0x1000000, RF_EX_FORM_HABITS = 0x4000000, RF_EX_SHEET_HABITS = 0x8000000 };

enum { RF_QT_WIDGET = 1, RF_X11_WINDOW = 2 };
/* Gives a QWidget*, or the id of an X11 window, a handle that can be the parent of reports. Without a procedure their
 * events go to their RFNotify. 0 when there is no such window, or when this thread is not the one that runs the
 * windows. rfDestroyWindow gives the handle back and ends the reports in it; so does the end of a widget. */
RF_API RFWindow rfAdoptWindow(int32_t kind, uintptr_t native, RFWindowProcedure procedure);
/* For hosts that run no Qt loop: lets reports take their keys and clicks, and paint. Call it some fifty times a second.
 * 0 when the application is to end, else 1. */
RF_API int32_t rfProcessMessages(void);

/* RFM_SETROWFOCUSINDICATOR also takes an RFCanvas* as the kind: a copy of that picture marks the current row.
 * RFM_ACCEPTTEXT (0, row) stores the value of that row of the item's drop-down report for the typed text. */

/* ---- The editor ---- */

/* RFM_GETEDITORWINDOW gives a handle for rfSendMessage that takes these, as (first, second), and those of keys and
 * the mouse, whose points count from the corner of the item. Positions and lines count from 0. */
enum {
    RF_WM_SETTEXT = 12, /* (0, text) as rfSetCurrentText */
    RF_WM_GETTEXT = 13, /* (capacity, buffer); gives the length of what it wrote before the zero */
    RF_WM_GETTEXTLENGTH = 14,
    RF_EM_GETSEL = 176,     /* (uint32_t* start, uint32_t* end), either may be 0; gives RF_PAIR(start, end) or -1 */
    RF_EM_SETSEL = 177,     /* (start, end); an end of -1 is that of the text, a start of -1 selects nothing */
    RF_EM_LINESCROLL = 182, /* (0, lines); gives 0 in an editor of one line */
    RF_EM_SCROLLCARET = 183,
    RF_EM_GETMODIFY = 184, /* 1 while a text waits to be accepted */
    RF_EM_SETMODIFY = 185, /* (1) makes it wait, (0) forgets it */
    RF_EM_GETLINECOUNT = 186,
    RF_EM_LINEINDEX = 187,  /* (line, or -1 for that of the selection): where it begins */
    RF_EM_LINELENGTH = 193, /* (position, or -1): of its line */
    RF_EM_REPLACESEL = 194, /* (0, text) */
    RF_EM_GETLINE = 196, /* (line, buffer whose first character tells its capacity); gives the length, writes no zero */
    RF_EM_CANUNDO = 198,
    RF_EM_UNDO = 199,
    RF_EM_LINEFROMCHAR = 201, /* (position, or -1) */
    RF_EM_GETFIRSTVISIBLELINE = 206,
    RF_WM_CUT = 768,
    RF_WM_COPY = 769,
    RF_WM_PASTE = 770,
    RF_WM_CLEAR = 771,
    RF_WM_UNDO = 772,
    RF_EM_QUIETKEY = 1280, /* (key) as RF_WM_KEYDOWN, but the host hears of no key */
    RF_EM_ISMULTILINE = 1281,
    RF_EM_GETLIST = 1282 /* the handle of its drop-down list while the item is current; 0 for none and for a report */
};

/* Messages of that list, which also takes those of the mouse, and RF_WM_VSCROLL with an entry as the position. Entries
 * count from 0 among those that its filter shows; -1 is none. */
enum { RF_LIST_TEXT_LENGTH = 512 };
enum {
    RFLBM_ADDSTRING = 1025,       /* (0, text) */
    RFLBM_FINDSTRINGEXACT = 1026, /* (from, or -2 for hidden entries too; text) */
    RFLBM_GETCOUNT = 1027,
    RFLBM_GETCURSEL = 1028,
    RFLBM_GETTEXT = 1029, /* (entry, else the chosen one; buffer of RF_LIST_TEXT_LENGTH); gives the length */
    RFLBM_RESETCONTENT = 1030,
    RFLBM_SETCURSEL = 1031, /* (entry) */
    RFLBM_SORT = 1032,
    RFLBM_FINDCHAR = 1033,     /* (letter): the next entry that begins with it */
    RFLBM_SELECTPREFIX = 1034, /* (from, text): the first that begins with it, chosen if that is all of it */
    RFLBM_SHOWINDEX = 1035,    /* (entry) */
    RFLBM_FINDPREFIX = 1036,   /* (0, text): the next entry that begins with it */
    RFLBM_SETFILTER = 1037     /* (text, or 0) */
};

/* As rfSendMessage, for an editor, for one that cannot be typed in, and for a list. 0 for other windows. */
RF_API int64_t rfWinProcEdit(RFWindow window, uint32_t message, int64_t first, int64_t second);
RF_API int64_t rfWinProcStatic(RFWindow window, uint32_t message, int64_t first, int64_t second);
RF_API int64_t rfWinProcListbox(RFWindow window, uint32_t message, int64_t first, int64_t second);
/* The order of a sorted list, that of the objects in a range of cells, and that of a grid's columns when it is made and
 * after they were moved: -1, 0 or 1. */
RF_API int32_t rfLBSortCmp(const char16_t* left, const char16_t* right);
RF_API int32_t rfSelectNormalizeComp(RFInstance* instance, const RFObjectInfo* left, const RFObjectInfo* right);
RF_API int32_t rfSpreadSheetInitSort(RFInstance* instance, const RFObjectInfo* left, const RFObjectInfo* right);
RF_API int32_t rfSpreadSheetModifyXSort(RFInstance* instance, const RFObjectInfo* left, const RFObjectInfo* right);

#ifdef __cplusplus
}
#endif
#endif
