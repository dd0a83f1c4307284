/* rowframe: a report and data-grid engine.
 *
 * A report is a text. Compile it, give it a window (which needs no display), name its database, and drive it:
 *
 *     RFInstance* report = rfCompile(definition, error, NULL);
 *     RFWindow window = rfCreateWindow(NULL, NULL, RF_DATA_STORE, 0, 0, 0, 0, 0, NULL, NULL, report);
 *     rfSetDBvendor(window, u"SQLite");
 *     rfSetDBdatabase(window, u"sales.db");
 *     rfRetrieve(window, NULL, 0);
 *     rfSavePdf(window, u"sales.pdf");
 *     rfFree(report);
 *
 * Texts are UTF-16 and end with a zero. Rows count from 1, columns from 1, computed fields from 1001. Functions answer
 * 0 or 1 or a count when they did what was asked, and one of the RF_... codes below 0 when they did not. A window or an
 * instance that is gone or never was gives RF_UNKNOWN. One report is used by one thread at a time.
 */
#ifndef ROWFRAME_H
#define ROWFRAME_H

#include <stdint.h>
#ifdef __cplusplus
extern "C" {
#else
#include <uchar.h>
#endif

#define RF_API __attribute__((visibility("default")))

typedef struct RFInstance RFInstance; /* one report */
typedef uint32_t RFWindow;            /* what shows or holds a report; 0 is none */

enum {
    RF_FAILED = -1, /* or: no such row */
    RF_NO_COLUMN = -2,
    RF_NO_CURRENT = -3, /* no current row or item */
    RF_WRONG_TYPE = -4,
    RF_UNKNOWN = -5, /* the handle names no report, or an argument is missing */
    RF_NULL = -6,    /* the value is null */
    RF_NO_EXPRESSION = -7,
    RF_REFUSED = -9, /* the host's answer to an event */
    RF_NOT_AVAILABLE = -13
};

enum { RF_PRIMARY = 0, RF_DELETED = 1, RF_FILTERED = 2 };                            /* buffers of rows */
enum { RF_NOT_MODIFIED = 0, RF_DATA_MODIFIED = 1, RF_NEW = 2, RF_NEW_MODIFIED = 3 }; /* status of a row */
/* Styles of windows, to be added up. A data store is a window that nobody sees. */
enum {
    RF_LIVE_SCROLLING = 0x2, /* the report follows the thumb while it is dragged */
    RF_DATA_STORE = 0x400,
    RF_HORIZONTAL_BAR = 0x100000,
    RF_VERTICAL_BAR = 0x200000,
    RF_VISIBLE = 0x10000000 /* shown at once, by a host that runs the windows' messages itself */
};

/* A date and time. A date alone has the hour 255, a time alone the year -32767. */
typedef struct {
    int32_t microseconds;
    int16_t year_since_1900;
    uint8_t month; /* 0 to 11 */
    uint8_t day, hour, minute, second, spare;
} RFDateTimeValue;

/* ---- Reports ---- */

/* Null when the definition does not compile; the error then holds up to 255 characters that say why. */
RF_API RFInstance* rfCompile(const char16_t* definition, char16_t* error, void* host);
/* Gives the report its rows and puts it in order. Most functions take the window. Class, parent, menu and module are
 * ignored. 0 when there is none: the report has a window already, or this thread is not the one that runs the windows
 * and the style is not that of a data store. */
RF_API RFWindow rfCreateWindow(const char16_t* window_class, const char16_t* name, uint32_t style, int32_t x, int32_t y,
                               int32_t width, int32_t height, RFWindow parent, void* menu, void* module,
                               RFInstance* report);
/* Shows the window and returns when the user has closed it; it can be shown again. RF_NOT_AVAILABLE for a data store
 * and without a display. Make a window that is to be seen before anything is drawn or printed: a program that begins
 * with that runs without a display from then on. */
RF_API int32_t rfShowWindow(RFWindow window);
/* Ends the report and its window. 1, or 0 when there is no such report any more. */
RF_API int32_t rfFree(RFInstance* report);
RF_API RFInstance* rfGetProgram(RFWindow window);

/* Asks for properties ("rowframe.color name.width") and changes them ("name.color='255'"). Describe answers a line for
 * each, ending in "!" at the first that it does not know; Modify answers null, or what was wrong. Free both answers. */
RF_API char16_t* rfDescribe(RFWindow window, const char16_t* request);
RF_API char16_t* rfModify(RFWindow window, const char16_t* request);
RF_API void rfStgFree(RFWindow window, char16_t* text);

/* ---- Database ---- */

/* How the report logs in when it has no transaction. The getters fill a buffer of `capacity` characters and put a zero
 * behind the text only when there is room: ask for the length first. Passwords are never given back. */
#define RF_LOGIN_TEXT(name)                                                                                            \
    RF_API int16_t rfSet##name(RFWindow window, const char16_t* text);                                                 \
    RF_API int16_t rfGet##name(RFWindow window, char16_t* buffer, int16_t capacity);                                   \
    RF_API int16_t rfGet##name##Length(RFWindow window);
RF_LOGIN_TEXT(DBvendor) /* "SQLite" or "ODBC" */
RF_LOGIN_TEXT(DBserver)
RF_LOGIN_TEXT(DBdatabase) /* the file of SQLite */
RF_LOGIN_TEXT(DBlogid)
RF_LOGIN_TEXT(DBlogpass)
RF_LOGIN_TEXT(DBuserid)
RF_LOGIN_TEXT(DBdatabasepass)
RF_LOGIN_TEXT(DBparm)
#undef RF_LOGIN_TEXT

/* The arguments of the select as texts, null for null. Gives the number of rows. */
RF_API int32_t rfRetrieve(RFWindow window, const char16_t* const* arguments, int32_t count);
RF_API int16_t rfDBCancel(RFWindow window);
/* Writes all changes back in one piece. 0, or below 0 when the database is as it was and the rows keep their changes.
 */
RF_API int16_t rfUpdate(RFWindow window);
RF_API int32_t rfGetDBError(RFWindow window, char16_t* buffer, int16_t capacity); /* gives the code */
RF_API int16_t rfGetDBErrorLength(RFWindow window);

/* ---- Rows ---- */

RF_API int32_t rfRowCount(RFWindow window, int16_t buffer);
RF_API int32_t rfInsertRow(RFWindow window, int32_t before); /* 0: at the end. Gives the new row. */
RF_API int32_t rfDeleteRow(RFWindow window, int32_t row);
RF_API int16_t rfRowsDiscard(RFWindow window, int32_t first, int32_t last, int16_t buffer);
RF_API int16_t rfRowsMove(RFWindow window, int32_t first, int32_t last, int16_t buffer, RFWindow target, int32_t before,
                          int16_t target_buffer, int16_t copies);
RF_API int32_t rfGetNextModifiedRow(RFWindow window, int32_t after, int16_t buffer);
RF_API int16_t rfClearOriginalValues(RFWindow window); /* as after an update */
RF_API int16_t rfShareData(RFWindow window, RFWindow owner);
RF_API int16_t rfShareDataOff(RFWindow window);

/* An empty text ends the filter or the order. A text that does not compile changes nothing. */
RF_API int32_t rfSetFilter(RFWindow window, const char16_t* condition);
RF_API int32_t rfSetSort(RFWindow window, const char16_t* keys); /* "region a, amount d" */
/* The first row from `start` to `end` for which the condition holds, backwards when `end` is smaller; 0 for none. */
RF_API int32_t rfFind(RFWindow window, const char16_t* condition, int32_t start, int32_t end);
RF_API int16_t rfExprValidate(RFWindow window, const char16_t* expression);

/* ---- Items ---- */

RF_API int16_t rfGetColumnNumber(RFWindow window, const char16_t* name); /* 0 when there is none */
RF_API int16_t rfGetColumnType(RFWindow window, int16_t column);
RF_API int16_t rfGetItemType(RFWindow window, int16_t column);

/* `original` not 0 reads the value that was retrieved. */
RF_API int16_t rfGetItemString(RFWindow window, int32_t row, int16_t column, char16_t* buffer, int16_t capacity,
                               int16_t rows, int16_t original);
RF_API int16_t rfGetItemStringLong(RFWindow window, int32_t row, int16_t column, char16_t* buffer, int32_t capacity,
                                   int16_t rows, int16_t original);
RF_API int32_t rfGetItemLengthLong(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original);
RF_API int16_t rfGetItemDouble(RFWindow window, int32_t row, int16_t column, double* value, int16_t rows,
                               int16_t original);
RF_API int16_t rfGetItemDateTime(RFWindow window, int32_t row, int16_t column, RFDateTimeValue* value, int16_t rows,
                                 int16_t original);
RF_API int16_t rfGetItemStatus(RFWindow window, int32_t row, int16_t column, int16_t rows);

/* A null pointer sets the item to null. */
RF_API int16_t rfSetItemString(RFWindow window, int32_t row, int16_t column, const char16_t* value);
RF_API int16_t rfSetItemDouble(RFWindow window, int32_t row, int16_t column, const double* value);
RF_API int16_t rfSetItemLong(RFWindow window, int32_t row, int16_t column, const int32_t* value);
RF_API int16_t rfSetItemULong(RFWindow window, int32_t row, int16_t column, const uint32_t* value);
RF_API int16_t rfSetItemReal(RFWindow window, int32_t row, int16_t column, const float* value);
RF_API int16_t rfSetItemDateTime(RFWindow window, int32_t row, int16_t column, const RFDateTimeValue* value);
/* Column 0 sets the status of the row. */
RF_API int16_t rfSetItemStatus(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t status);

/* ---- Output ---- */

/* The file appears only when it is complete. */
RF_API int32_t rfSavePdf(RFWindow window, const char16_t* file);
/* One PNG file a page: "sales.png" becomes "sales-1.png", "sales-2.png" ... when there are several. Gives their number.
 */
RF_API int32_t rfSavePictures(RFWindow window, const char16_t* file, int32_t dots_per_inch);
/* On the report's printer. */
RF_API int32_t rfPrint(RFWindow window);

/* ---- Events ---- */

/* Called when something happens in a report, and when it asks whether it may go on. The host answers with rfSetRC, and
 * may destroy the report. The numbers of events stand in the manual of the events. */
typedef int32_t (*RFNotify)(RFInstance* report, int32_t event);
RF_API int32_t DS_SetNotifyFunc(RFInstance* report, RFNotify callback);
RF_API int16_t rfSetEventFlags(RFWindow window, uint32_t mask1, uint32_t mask2, RFInstance* report);
RF_API int16_t rfSetRC(RFWindow window, int32_t answer, RFInstance* report);

#ifdef __cplusplus
}
#endif
#endif
