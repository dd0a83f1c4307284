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
 * 0 when they did what was asked; where they answer 1 or a count instead, their comment says so. When they did not,
 * they answer one of the RF_... codes below 0, and rfGetFailure tells why. A window or an instance that is gone or
 * never was gives RF_UNKNOWN. A const char16_t* that a function gives stays the library's; a char16_t* is yours, for
 * rfStgFree.
 *
 * Threads may share a report. One at a time is at work with it, and with those that share its rows or stand in it; the
 * others wait, and are refused when the one at work is in an event of its host for more than a second, or when the
 * report has a window, which belongs to the thread that made it. Any thread may end what takes long (rfDBCancel), and a
 * transaction serves several threads (rowframe/transaction.h).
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
    RF_UNKNOWN = -5,       /* the handle names no report, an argument is missing, or rfFind has a faulty condition */
    RF_NULL = -6,          /* the value is null */
    RF_NO_EXPRESSION = -7, /* it does not compile */
    RF_NO_STORAGE = -8,    /* a report file cannot be opened */
    RF_REFUSED = -9,       /* by the host's answer to an event, or by a user */
    RF_NOT_AVAILABLE = -13,
    RF_NO_CODE = -15 /* the column's list of values has no such entry */
};

enum { RF_PRIMARY = 0, RF_DELETED = 1, RF_FILTERED = 2 };                            /* buffers of rows */
enum { RF_NOT_MODIFIED = 0, RF_DATA_MODIFIED = 1, RF_NEW = 2, RF_NEW_MODIFIED = 3 }; /* status of a row */
/* Styles of windows, to be added up. A data store is a window that nobody sees. */
enum {
    RF_SPLIT_PANES = 0x1,         /* users may split the view into two panes; brings the horizontal bar */
    RF_LIVE_SCROLLING = 0x2,      /* the report follows the thumb while it is dragged */
    RF_SELECTS_CURRENT_ROW = 0x4, /* the selection follows the current row */
    RF_DROP_DOWN = 0x10,          /* a list to choose from: selects the current row, and is never the active window */
    RF_STAYS_OPEN = 0x20,         /* such a list, after a click */
    RF_PASSIVE = 0x40,            /* does not scroll, and is never the active window */
    RF_NO_MARGINS = 0x100,        /* prints and previews without margins and rulers */
    RF_STAYS_ACROSS = 0x200,      /* does not scroll sideways to show the current column */
    RF_DATA_STORE = 0x400,
    RF_RIGHT_TO_LEFT = 0x800, /* begins at the right end, with the vertical bar at the left */
    RF_HORIZONTAL_BAR = 0x100000,
    RF_VERTICAL_BAR = 0x200000,
    RF_BORDER = 0x800000,
    RF_REPORT_BY_NAME = 0x80,     /* as without a report: the name is "library(report)", which is loaded from there */
    RF_REPORT_IN_RECORD = 0x1000, /* in the report's place stands a record, whose third pointer is the report */
    RF_VISIBLE = 0x10000000       /* shown at once, by a host that runs the windows' messages itself */
};
#define RF_POP_UP 0x80000000u /* over its parent, not in it: placed on the screen, and never has the keys */

/* A date and time. A date alone has the hour 255, a time alone the year -32767. */
typedef struct {
    int32_t microseconds;
    int16_t year_since_1900;
    uint8_t month; /* 0 to 11 */
    uint8_t day, hour, minute, second, spare;
} RFDateTimeValue;

/* An exact number, in the form in which rows keep it. Hosts that count with it read it as a text. */
typedef struct {
    uint8_t bytes[16];
} RFDecimalValue;

/* An object of a report, as events and rfDragObjectCreate name it. */
typedef struct {
    const char16_t* name; /* for rfDescribe and rfModify: "city", "#2" for a column without a name, "rowframe" */
    int16_t column;       /* 0 when it shows none */
    int16_t tab_sequence; /* 32766 when the tab key passes over it */
} RFObjectInfo;

/* ---- Reports ---- */

/* A report, which is yours until rfFree. Null when the definition does not compile; the error then holds up to 255
 * characters that say why. Without a place for it a message box says so. The host is a context (rowframe/call.h), or
 * any pointer that shall come back with events. */
RF_API RFInstance* rfCompile(const char16_t* definition, char16_t* error, void* host);
/* Gives the report its rows and puts it in order; the host hears all events from now on. Most functions take the
 * window. Class and module are ignored; the parent is 0 or comes from rfAdoptWindow (rowframe/editing.h); the menu is a
 * number that comes back with every event. 0 when there is none: the report has a window already, the parent is gone,
 * or this thread is not the one that runs the windows and the style is not that of a data store. */
RF_API RFWindow rfCreateWindow(const char16_t* window_class, const char16_t* name, uint32_t style, int32_t x, int32_t y,
                               int32_t width, int32_t height, RFWindow parent, void* menu, void* module,
                               RFInstance* instance);
/* Ends the report and its window. 1, or 0 when there is no such report any more. */
RF_API int32_t rfFree(RFInstance* instance);
RF_API void DS_Destroy(RFInstance* instance); /* the same without an answer */
/* Where the report looks for those that it names: libraries or folders (rowframe/storage.h), the first one first. The
 * texts are copied. */
RF_API int16_t rfSetLibrary(RFInstance* instance, const char16_t* const* libraries, int16_t count);
RF_API RFInstance* rfGetProgram(RFWindow window);                     /* its report; null for a window that has none */
RF_API int16_t RF_User_Prompts_Are_NOT_Allowed(RFInstance* instance); /* 1 when the report shows no message boxes */
/* What the report had to tell its users last, whether they saw it or not: why a filter does not compile, why a text was
 * refused, which RF_ITEM_REFUSED finds here already. Empty before the first time. The text stays the report's, until
 * its next message. */
RF_API const char16_t* rfGetMessageText(RFWindow window);
/* Why the last function that this thread has called failed, in the words that a user would read; empty when it did not.
 * So it also tells apart a 0 that is a value and one that stands for a failure. What tidies up after a failure or tells
 * of it leaves the reason alone, unless it fails itself: functions that free, destroy or roll back, the getters of
 * messages and errors, rfGetNotifyArgs and rfSetRC. In an event it is the reason why the event is raised, if there is
 * one. The text stays until the next question on this thread. */
RF_API const char16_t* rfGetFailure(void);
/* What kind of failure that was, for a program to go by: docs/updates.md tells what to do then. 0 when there was none.
 */
enum {
    RF_FAILURE_OTHER = 1,
    RF_FAILURE_CONFLICT = 2,     /* somebody else has changed or deleted the row */
    RF_FAILURE_DUPLICATE = 3,    /* another row has that key, or what else must be unique */
    RF_FAILURE_RULE = 4,         /* a value is missing or refused, by the report or by the database */
    RF_FAILURE_LOCKED = 5,       /* somebody else works there, or a deadlock was ended */
    RF_FAILURE_CANCELLED = 6,    /* by rfDBCancel, a user, or the answer to an event */
    RF_FAILURE_DISCONNECTED = 7, /* there is no connection, or it broke: nothing was saved */
    RF_FAILURE_UNCERTAIN = 8,    /* it broke during the commit: nobody knows whether the changes are saved */
    RF_FAILURE_LOST = 9          /* an earlier failure took all back since the last commit: roll back first */
};
RF_API int32_t rfGetFailureKind(void);
/* Logs how many rows the report holds and in how much memory, marked with a number of the host's choice. */
RF_API int16_t rfStorageDump(RFWindow window, int32_t mark);

/* Asks for properties ("rowframe.color name.width") and changes them ("name.color='255' name.x=9"). Describe answers a
 * line for each, ending in "!" at the first that it does not know; Modify answers null, or the place of the first
 * change that is wrong, and those before it stay made. rfGetFailure tells the mistake. Free both answers. */
RF_API char16_t* rfDescribe(RFWindow window, const char16_t* request);
RF_API char16_t* rfModify(RFWindow window, const char16_t* request);
/* Gives one property this very text ("title.text", "rowframe.htmlgen.selflink"), whatever stands in it: for all that
 * comes from somebody else, such as a name, an address or a header of a request. Modify takes quotes, "~" and what
 * stands behind a tab for its own. Tabs become blanks. RF_FAILED for a property that does not take it. */
RF_API int16_t rfSetPropertyText(RFInstance* instance, const char16_t* property, const char16_t* text);
/* Frees a text or a block that the library gave away. The window is not looked at, and null does no harm. */
RF_API void rfStgFree(RFWindow window, char16_t* text);
/* The same for a block of bytes, such as a change blob. 0, or -5 when there is no such window: then it stays. */
RF_API int16_t rfFreeBlob(RFWindow window, void* block);
/* Puts an object into another band ("detail", "footer", "header.1" of the first group), in front of the others or
 * behind them. A band that is not known leaves it where it is. */
RF_API int16_t rfPosition(RFWindow window, const char16_t* object, const char16_t* band, int16_t to_front);
/* Groups the rows anew and adds up their totals, after changes to the values that make the groups. */
RF_API int16_t rfGroupCalc(RFWindow window);

/* ---- Database ---- */

/* How a report with a select or a procedure logs in when it has no transaction; others give RF_UNKNOWN. The getters
 * give as much of the text as has room before its zero: `capacity` counts that, and the length does not. Passwords are
 * never given back. */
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

/* The report works on a transaction of the host instead (rowframe/transaction.h), who commits; null ends that. */
RF_API int16_t rfSetTrans(RFWindow window, void* transaction);
RF_API int16_t rfResetTrans(RFWindow window); /* ends it too, and a retrieve that has more rows to come */

/* Brings the rows of the database in the place of those that are there, whose unsaved changes are lost then: look at
 * RFM_MODIFIEDCOUNT before. The arguments of the select are texts, null for null; when they are missing the user is
 * asked. They mean the same in every country: 1.234 and 2026-12-31, or what can be read in one way alone, as 1.234,50
 * and 31.12.2026 can; 1,234 and 5/3/2026 are refused. Gives the number of rows that are shown; RF_FAILED, RF_REFUSED by
 * the host, or -2 while the report retrieves or saves. When it fails before the first row has come, the old ones stay.
 */
RF_API int32_t rfRetrieve(RFWindow window, const char16_t* const* arguments, int32_t count);
/* Ends a retrieve that runs or has more rows to come: 1, or -3 without one. From another thread it also ends an update,
 * an import, a print, a new order or filter, a search, and the writing of a file, a page or a text, of which nothing
 * stays. Who comes too late does no harm. What was ended fails; a retrieve may give the number of rows that had come.
 */
RF_API int16_t rfDBCancel(RFWindow window);
/* Accepts what was typed and writes all changes back in one piece. 0, or below 0 when the database is as it was and the
 * rows keep their changes. Otherwise they count as saved, even if the host then rolls back its own transaction: one
 * that may do so calls RFM_UPDATE with 1 as the second parameter and, after the commit, rfClearOriginalValues. A window
 * with RF_EX_FORM_HABITS and a login of its own leaves refused rows out and saves the others: 0, with RF_DB_ERROR and
 * rfGetFailure for the first that was refused. In the events of its statements, items and statuses cannot be set. */
RF_API int16_t rfUpdate(RFWindow window);
/* The text of the last error of the database, which stays until the next one: as much as has room before its zero.
 * Gives its code, 0 before the first. Programs go by rfGetFailureKind, which is the same on each database. */
RF_API int32_t rfGetDBError(RFWindow window, char16_t* buffer, int16_t capacity);
RF_API int16_t rfGetDBErrorLength(RFWindow window);
/* The statement that is about to run, during RF_SQL_PREVIEW, when the host may put another one in its place, or that
 * has failed, during RF_DB_ERROR; null at any other time. The row and its buffer are those that an update writes;
 * RF_UNKNOWN when the statement is for no row. */
RF_API const char16_t* rfSQLGetSyntax(RFWindow window);
RF_API int16_t rfSQLSetSyntax(RFWindow window, const char16_t* statement);
RF_API int32_t rfUpdateSQLGetRow(RFWindow window);
RF_API int16_t rfUpdateSQLGetQ(RFWindow window);

/* ---- Rows ---- */

RF_API int32_t rfRowCount(RFWindow window, int16_t buffer); /* how many rows a buffer has */
/* A row with the first values of its columns; 0: at the end. Gives its number. */
RF_API int32_t rfInsertRow(RFWindow window, int32_t before);
/* 0: the current row. Gives 1, or RF_FAILED for no such row. A row that the database knows waits among the deleted ones
 * for the next update. */
RF_API int32_t rfDeleteRow(RFWindow window, int32_t row);
/* The rows are gone, and no update hears of them: the database keeps its own. */
RF_API int16_t rfRowsDiscard(RFWindow window, int32_t first, int32_t last, int16_t buffer);
/* Within a report rows keep their status and original values. Copies, and rows that go to another report, are new and
 * modified; that report needs columns of the same types. No update takes them out of the table that they came from:
 * copy them for that, and delete the old ones. When the current row leaves, the one before it takes over. */
enum { RF_MOVE = 1, RF_COPY = 2 };
RF_API int16_t rfRowsMove(RFWindow window, int32_t first, int32_t last, int16_t buffer, RFWindow target, int32_t before,
                          int16_t target_buffer, int16_t mode);
/* Gives the next changed row behind one, 0 when there is none. */
RF_API int32_t rfGetNextModifiedRow(RFWindow window, int32_t after, int16_t buffer);
/* All changed rows count as saved, and no update writes them any more: for the host that has just committed an update
 * which kept their status. RF_FAILED while rows are being saved. */
RF_API int16_t rfClearOriginalValues(RFWindow window);

/* The report gives up its own rows and shows those of the owner, which needs columns of the same types. Whichever of
 * the two changes, filters, sorts, retrieves or updates them does it for both, by the definition of the owner. */
RF_API int16_t rfShareData(RFWindow window, RFWindow owner);
/* The report has no rows afterwards. Of an owner: it keeps them, and all others lose them, as they do when it ends. */
RF_API int16_t rfShareDataOff(RFWindow window);

/* Gives these rows a height of their own, in the report's units. RF_UNKNOWN when rows grow with their texts. */
RF_API int16_t rfSetDetailHeight(RFWindow window, int32_t first, int32_t last, int32_t height);

/* Both act at once and go back to the first row. An empty text ends the filter or the order. A text that does not
 * compile changes nothing and gives RF_FAILED. The filter gives the number of rows that it hides; the order gives 1, or
 * 0 when there is nothing to sort by. Null asks the user. Rows that a filter gives back are sorted in; without an order
 * they stand at the end, where those of a group make a second one. */
RF_API int32_t rfSetFilter(RFWindow window, const char16_t* condition);
RF_API int32_t rfSetSort(RFWindow window, const char16_t* keys); /* "region a, amount d" */
/* -1 when the first row comes first, 1 when the other one does, by the report's sort or by that of its groups; 0 when
 * neither does. */
RF_API int32_t rfTableSortCmp(RFInstance* instance, int32_t row, int32_t other_row);
RF_API int32_t rfTableGroupSortCmp(RFInstance* instance, int32_t row, int32_t other_row);
/* The same for two values of one kind, as the totals that need an order put them: null first. */
enum {
    RF_ORDER_TEXT = 0,
    RF_ORDER_NUMBER = 1,
    RF_ORDER_DATE = 4,
    RF_ORDER_TIME = 5,
    RF_ORDER_DATETIME = 6,
    RF_ORDER_DECIMAL = 9
};
typedef struct {
    int16_t is_descending, kind;
} RFValueOrder;
typedef struct {
    int32_t row;       /* that it comes from; not read */
    const void* value; /* const char16_t*, const double*, const RFDateTimeValue* or const RFDecimalValue* */
} RFRankedValue;
RF_API int32_t rfTableAggrSortCmp(const RFValueOrder* order, const RFRankedValue* value, const RFRankedValue* other);
/* Gives the first row from `start` to `end` for which the condition holds, backwards when `end` is smaller; 0 for none,
 * RF_UNKNOWN when it does not compile. Ask before you hand it on: rfDeleteRow takes 0 for the current row. In a text
 * that a user typed, write ~~ for ~ and ~' for ', and put it between quotes: name = 'O~'Brien'. So it is in all
 * conditions. */
RF_API int32_t rfFind(RFWindow window, const char16_t* condition, int32_t start, int32_t end);
/* Gives the first row from `start` on with which a group begins: one of this level (from 1) or an outer one. 0 for
 * none. */
RF_API int32_t rfFindGroupChange(RFWindow window, int32_t start, int16_t level);
/* The next empty item that must not be empty, from a row and column on. Row and column become 0 when there is none. The
 * name needs room for RF_NAME_LENGTH characters. */
enum { RF_NAME_LENGTH = 390 };
RF_API int16_t rfFindRequired(RFWindow window, int16_t buffer, int32_t* row, int16_t* column, char16_t* name,
                              int16_t only_changed);
/* 0, or RF_NO_EXPRESSION for a text that does not compile. */
RF_API int16_t rfExprValidate(RFWindow window, const char16_t* expression);

/* ---- Columns ---- */

/* Gives the number of a column by its name, or by that of an object that shows one or computes a value; 0 for none. */
RF_API int16_t rfGetColumnNumber(RFWindow window, const char16_t* name);
/* Gives 1 text, 2 double, 3 date and time, 4 date, 5 time, 10 decimal, 11 real, 12 long, 13 unsigned long */
RF_API int16_t rfGetColumnType(RFWindow window, int16_t column);
RF_API int16_t rfGetItemType(RFWindow window, int16_t column); /* also 6 timestamp, which is a text, and 7, 8 blobs */

/* How the column shows its values; RF_WRONG_TYPE when nothing shows it. No zero stands behind a text that fills the
 * buffer, here and below: ask for the length first. */
RF_API int16_t rfGetColumnFormat(RFWindow window, int16_t column, char16_t* buffer, int16_t capacity);
RF_API int16_t rfGetColumnFormatLength(RFWindow window, int16_t column);
RF_API int16_t rfSetColumnFormat(RFWindow window, int16_t column, const char16_t* format);
/* The condition that new values must meet. An empty text takes it away. */
RF_API int16_t rfGetColumnValidation(RFWindow window, int16_t column, char16_t* buffer, int16_t capacity);
RF_API int16_t rfGetColumnValidationLength(RFWindow window, int16_t column);
RF_API int16_t rfSetColumnValidation(RFWindow window, int16_t column, const char16_t* rule);
/* The column's list of values, from 1: what people see, a tab, what is stored. An entry behind the last is added.
 * RF_WRONG_TYPE when there is no list, RF_NO_CODE when it has no such entry. */
RF_API int16_t rfGetColumnValue(RFWindow window, int16_t column, char16_t* buffer, int16_t capacity, int16_t index);
RF_API int16_t rfGetColumnValueLength(RFWindow window, int16_t column, int16_t index);
RF_API int16_t rfSetColumnValue(RFWindow window, int16_t column, const char16_t* value, int16_t index);
RF_API int16_t rfResetColumnValues(RFWindow window, int16_t column); /* the column has no list any more */
/* Makes the column as wide as the widest of its first rows, in a grid also as its heading and totals, and wider by the
 * extra text if there is one. Texts are as wide on paper as on the screen. */
RF_API int16_t rfFitColumn(RFWindow window, int16_t column, int32_t rows, int16_t for_printer, const char16_t* extra);

/* ---- Items ---- */

/* These read an item: 0, or RF_FAILED, RF_NO_COLUMN and RF_WRONG_TYPE for no such row, no such column and another type.
 * `rows` is a buffer of rows; `original` not 0 reads the value that was retrieved.
 *
 * These two take any item, in a form that is the same in every country: 1234.5, 2026-12-31 08:30:00. What was read so
 * can be set so. The text is yours, for rfStgFree; null for a null item. RF_WRONG_TYPE for a text that is no value of
 * the column. */
RF_API char16_t* rfGetItemText(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original);
RF_API int16_t rfSetItemText(RFWindow window, int32_t row, int16_t column, const char16_t* value);
/* For people to read: a text as it is, a number or a date in the way of the report's country, a computed field in its
 * display format. Cut to the capacity, and always with a zero at its end. A null item gives RF_NULL and an empty text.
 */
RF_API int16_t rfGetItemString(RFWindow window, int32_t row, int16_t column, char16_t* buffer, int16_t capacity,
                               int16_t rows, int16_t original);
RF_API int16_t rfGetItemStringLong(RFWindow window, int32_t row, int16_t column, char16_t* buffer, int32_t capacity,
                                   int16_t rows, int16_t original);
/* With a capacity of 0, or with null in `*text`, the text comes in memory of its own for rfStgFree; null when there is
 * none. Otherwise `*text` is the host's buffer. */
RF_API int16_t rfGetItemStringEx(RFWindow window, int32_t row, int16_t column, char16_t** text, int32_t capacity,
                                 int16_t rows, int16_t original);
/* The characters of an item that is a text, 0 when it is null. For any other column the bytes of its value: 8 of a
 * double, 12 of dates and times, 16 of a decimal, 4 of the rest. For a computed field what its expression can give at
 * most, as far as that is known, else 255. rfGetItemLength answers 32767 for longer texts. */
RF_API int16_t rfGetItemLength(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original);
RF_API int32_t rfGetItemLengthLong(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original);
/* The value of an item, here of any column of numbers. For a null item they give RF_NULL, and the value stays as it
 * was. */
RF_API int16_t rfGetItemDouble(RFWindow window, int32_t row, int16_t column, double* value, int16_t rows,
                               int16_t original);
RF_API int16_t rfGetItemDecimal(RFWindow window, int32_t row, int16_t column, RFDecimalValue* value, int16_t rows,
                                int16_t original);
RF_API int16_t rfGetItemDateTime(RFWindow window, int32_t row, int16_t column, RFDateTimeValue* value, int16_t rows,
                                 int16_t original);
/* Gives of an item 1 when it was changed, else 0; with column 0 the status of the row. */
RF_API int16_t rfGetItemStatus(RFWindow window, int32_t row, int16_t column, int16_t rows);

/* For shown rows. A null pointer sets the item to null. Numbers go into any column of numbers that they fit into, texts
 * into those of texts alone (rfSetItemText into any), else RF_WRONG_TYPE. No rule is checked and no event raised: for
 * that there is rfSetCurrentText. */
RF_API int16_t rfSetItemString(RFWindow window, int32_t row, int16_t column, const char16_t* value);
RF_API int16_t rfSetItemDouble(RFWindow window, int32_t row, int16_t column, const double* value);
RF_API int16_t rfSetItemLong(RFWindow window, int32_t row, int16_t column, const int32_t* value);
RF_API int16_t rfSetItemULong(RFWindow window, int32_t row, int16_t column, const uint32_t* value);
RF_API int16_t rfSetItemReal(RFWindow window, int32_t row, int16_t column, const float* value);
RF_API int16_t rfSetItemDecimal(RFWindow window, int32_t row, int16_t column, const RFDecimalValue* value);
RF_API int16_t rfSetItemDateTime(RFWindow window, int32_t row, int16_t column, const RFDateTimeValue* value);
/* An item was changed (1) or not (0). Column 0 sets the status of the row, by which an update decides what to write. A
 * new row stays new with RF_NOT_MODIFIED, unless it was set to RF_DATA_MODIFIED before. */
RF_API int16_t rfSetItemStatus(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t status);

/* ---- What people look at ---- */

/* RF_NO_CURRENT without a current row; both are 0 then. */
RF_API int16_t rfGetCurrentRowCol(RFWindow window, int32_t* row, int16_t* column);
RF_API int64_t rfGetCurrentCol(RFWindow window, int16_t as_name); /* its number, or the address of its name */
/* Makes an item the current one, but does not scroll: RFM_SCROLLTOROW brings its row into sight. Column 0 keeps the
 * column. An item that is protected or hidden hands on to the next one of its row; RF_WRONG_TYPE for a column that the
 * tab key passes over, RF_FAILED when a typed text is refused. 0 also when the host's answer to an event kept the row.
 */
RF_API int16_t rfSetCurrentRowCol(RFWindow window, int32_t row, int16_t column);

/* The current item as a text to edit, or what was put in its place; RF_NULL for an empty one that stands for null. */
RF_API int16_t rfGetCurrentText(RFWindow window, char16_t* buffer, int16_t capacity);
RF_API int16_t rfGetCurrentTextLength(RFWindow window);
/* Types a text into the current item as a user would; "null!" is null. It reaches the row when it is accepted: by
 * RFM_ACCEPTTEXT, or before the current item changes and before rows are inserted, moved, filtered, sorted or saved. It
 * must then be a value of the column and meet its rules (else RF_ITEM_REFUSED), and the host may still turn it down
 * (RF_ITEM_CHANGING). A refused text stays, and all of these but inserting fail until it is mended. Until it is in its
 * row, RFM_MODIFIEDCOUNT counts it as unsaved; a retrieve drops it. */
RF_API int64_t rfSetCurrentText(RFWindow window, const char16_t* text);

/* Points count in pixels from the upper left corner of the window. The first gives 1 when a row is there, with its
 * column or 0; the second gives 1 when no item is there that users could edit. */
RF_API int16_t rfGetRowColUnderPoint(RFWindow window, int32_t x, int32_t y, int32_t* row, int16_t* column);
RF_API int16_t rfIsPointOutsideEditCol(RFWindow window, int32_t x, int32_t y);
/* Turns x and y into a place inside an object, as it stands in a row. */
RF_API int16_t rfClientToObject(RFWindow window, const char16_t* object, int32_t point[2], int32_t row);
/* What is under the pointer, a tab and the row: "detail\t3", "header.1\t3", "city\t3". Both give 1; the text of the
 * second is empty when no object with a name is there. The buffer needs room for RF_PLACE_LENGTH characters. */
enum { RF_PLACE_LENGTH = 1024 };
RF_API int16_t rfGetBandUnderMouse(RFWindow window, char16_t* buffer);
RF_API int16_t rfGetObjectUnderMouse(RFWindow window, char16_t* buffer);
/* The column at a point, or the report as a whole, and the row there or 0. The record lives until it is given back or
 * the report ends. */
RF_API int16_t rfDragObjectCreate(RFWindow window, int32_t x, int32_t y, const RFObjectInfo** object, int32_t* row);
RF_API int16_t rfDragObjectDestroy(RFWindow window, const RFObjectInfo* object);
/* Below 0 when the tab key reaches the left one first, above 0 when the right one. Null comes last. */
RF_API int16_t rfTabSortCmp(const RFObjectInfo* left, const RFObjectInfo* right);

/* ---- Windows ---- */

/* As rfCreateWindow, with styles of the window's frame, of which one counts. RF_SPLIT_PANES brings no bar by itself
 * here. */
enum { RF_EX_LEFT_BAR = 0x4000 };
RF_API RFWindow rfCreateWindowEx(uint32_t extended_style, const char16_t* window_class, const char16_t* name,
                                 uint32_t style, int32_t x, int32_t y, int32_t width, int32_t height, RFWindow parent,
                                 void* menu, void* module, RFInstance* instance);
/* The same for a report in the rich-text style, which the two others make as well; 0 for one in another style. */
RF_API RFWindow rfCreateRichTextWindow(uint32_t extended_style, int32_t uses_extended_style,
                                       const char16_t* window_class, const char16_t* name, uint32_t style, int32_t x,
                                       int32_t y, int32_t width, int32_t height, RFWindow parent, void* menu,
                                       void* module, RFInstance* instance);
/* With 0, data stores are made ready but get no window from then on: creating one answers 0. Gives the value before,
 * which is 1 at first. */
RF_API int32_t rfSetDataStoreHWndBehavior(int32_t gives_windows);
RF_API void WEP(void); /* for hosts that say goodbye to a library: does nothing */
/* Shows the window and returns when the user has closed it; it can be shown again. RF_NOT_AVAILABLE for a data store
 * and without a display. Make a window that is to be seen before anything is drawn or printed: a program that begins
 * with that runs without a display from then on. A Qt host makes its QApplication before it uses the library, and may
 * end it, go on, and make another one. */
RF_API int32_t rfShowWindow(RFWindow window);
/* Gives the window other styles; a data store stays one. */
RF_API int64_t rfStyleChange(RFWindow window, uint32_t style);
/* How much of the report's ground shines through what the window shows: from 0 to 100 percent. */
RF_API void rfSetTransparency(RFWindow window, int32_t percent);
/* Pixels of the host's own: 0xFFRRGGBB each, line after line from the top. */
typedef struct {
    uint32_t* pixels;
    int32_t width, height, bytes_per_line;
} RFCanvas;
/* Paints what the window shows, without its bars, for hosts that show it themselves. The area is left, top, right and
 * bottom, or null for all. A data store is as large as it was made, or as RF_WM_SIZE said. */
RF_API int64_t rfPaintDC(RFWindow window, const RFCanvas* canvas, const int32_t area[4]);
/* Accepted for hosts that call it: fonts and pictures are kept in any case. */
RF_API int16_t rfGDICacheControl(RFWindow window, int16_t keeps);
/* Ends the window, and the report with it. 1, or 0 when there is no such window any more. */
RF_API int32_t rfDestroyWindow(RFWindow window);

/* ---- Output ---- */

/* The pages as a PDF file, which appears only when it is complete. A name without an ending gets ".pdf"; without a name
 * it is "temp.pdf". Gives 1. */
RF_API int32_t rfSavePdf(RFWindow window, const char16_t* file);
/* One picture a page, in the format that the ending names: ".png", ".jpg". "sales.png" becomes "sales-1.png",
 * "sales-2.png" ... when there are several. Gives their number. */
RF_API int32_t rfSavePictures(RFWindow window, const char16_t* file, int32_t dots_per_inch);
/* The pages of a report with nothing on them but one graph, as a PDF file. 1, or RF_FAILED. */
RF_API int32_t rfGraphSaveAsPdf(RFInstance* instance, const char16_t* graph, const char16_t* file);

/* A print job of the host's own, which may take several reports. Every sheet is painted on the same pixels; end_sheet
 * takes it from there, and stops the job with an answer below 0. */
typedef struct RFHostPrinter {
    RFCanvas sheet;
    int32_t dots_per_inch;
    int32_t (*end_sheet)(void* context);
    void* context;
} RFHostPrinter;
/* Prints as the settings "rowframe.print...." say: on the report's printer, or on the host's when that is not null.
 * 0 when every page was printed; RF_FAILED without a printer, when the job was cancelled or failed, and while the
 * report is being printed already. With "rowframe.print.preview=yes" a window shows the same pages beforehand. */
RF_API int64_t rfPrintObject(RFInstance* instance, int32_t shows_progress, const RFHostPrinter* printer);
/* What the log warned of when headers and footer left no room on the sheets that were last printed or previewed, for
 * rfStgFree; null when they fit. */
RF_API char16_t* rfGetExceedPageMessage(RFWindow window, void* heap, void* pool);
/* What pages lack because an expression does not compile: computed fields, groups and charts, also in nested reports, a
 * line for each. Null when they lack nothing. Pages are made all the same: who sends them to people unseen asks first.
 */
RF_API char16_t* rfGetGapsOnPages(RFWindow window);
/* For handlers that take long during a print job. The first lets waiting messages through, and answers 0 when the
 * thread's job is to stop. The second serves a cancel dialog: message 273, a pressed button, cancels that job. */
RF_API int32_t rfPrtAbortProc(void* ignored, int32_t also_ignored);
RF_API int64_t rfPrtAbortDlg(RFWindow dialog, uint32_t message, int64_t first, int64_t second);

/* ---- Events ---- */

/* Events by number, with their arguments and what an answer other than 0 does. */
enum {
    RF_ITEM_CHANGING = 256,   /* row, RFObjectInfo*, text, column, 1 for a value that an undo or redo brings back; what
                                 you set meanwhile comes and goes with it; 1: refuse it (rfRefuseItem says why), 2: drop
                                 it */
    RF_ITEM_REFUSED = 512,    /* row, RFObjectInfo*, text, also after your own refusal; without an answer the user is
                                 told: 1: no message, 2: take it anyway, unless you refused it, 3: drop it */
    RF_RETRIEVE_START = 768,  /* 1: do not retrieve, 2: keep the rows that are there */
    RF_RETRIEVE_END = 769,    /* number of rows */
    RF_RETRIEVE_ROW = 770,    /* number of rows so far; 1 stops */
    RF_UPDATE_START = 1024,   /* 1: do not update */
    RF_UPDATE_END = 1025,     /* rows inserted, updated, deleted */
    RF_DOUBLE_CLICKED = 1280, /* x, y, row or 0, RFObjectInfo*, like all events of the mouse; 1: nothing follows */
    RF_CLICKED = 1281,        /* 1: the current item stays */
    RF_RIGHT_DOUBLE_CLICKED = 1282,
    RF_DB_ERROR = 1536,           /* code, text, statement, buffer, row; 1: no message box */
    RF_SETTINGS_READING = 1539,   /* a file that profilestring() or profileint() names; 1: as if it had no settings */
    RF_ITEM_FOCUS_CHANGED = 1792, /* row, RFObjectInfo*, column */
    RF_ROW_FOCUS_CHANGED = 2048,  /* row, 0 when the last one has gone; not for the same record in another place */
    RF_SELECTION_MOVED = 2049,    /* by a user, with RF_SELECTS_CURRENT_ROW */
    RF_ROW_FOCUS_CHANGING = 2050, /* row, new row, 0 before a filter or a user takes it away; 1 keeps the row */
    RF_TABBED_OUT = 2304,         /* Tab at the last stop */
    RF_TABBED_BACK_OUT = 2305,
    RF_MOVED_UP_OUT = 2306, /* Up in the first row */
    RF_MOVED_DOWN_OUT = 2307,
    RF_ENTER_PRESSED = 2308, /* 1: the key does nothing */
    RF_FOCUS_LOST = 2309,    /* a typed text may still wait: RFM_ACCEPTTEXT */
    RF_FOCUS_GOT = 2310,
    RF_MOUSE_MOVED = 2311,
    RF_MOUSE_RELEASED = 2313, /* 1: what was dragged stays as it was */
    RF_RIGHT_PRESSED = 2314,
    RF_RIGHT_RELEASED = 2315,
    RF_TEXT_EDITED = 2316,     /* row, RFObjectInfo*, the editor's text, column */
    RF_SQL_PREVIEW = 2319,     /* 1 retrieve 2 reselect 3 update; 1 select 2 insert 3 delete 4 update; statement,
                                  buffer, row; 1: stop, and a retrieve has no rows then; 2: leave this statement out,
                                  and its row counts as saved */
    RF_SCROLLED_ACROSS = 2317, /* position in the report's units, pane */
    RF_SCROLLED_DOWN = 2318,   /* position */
    RF_RESIZED = 2320,         /* how, width, height */
    RF_MOVED = 2321,
    RF_SYSTEM_CHARACTER = 2322,  /* with Alt; 1: it goes no further */
    RF_KEY_PRESSED = 2326,       /* key, 1 for Shift + 2 for Ctrl; 1: the window leaves the key alone */
    RF_DROP_DOWN_OPENING = 2327, /* 1: the list stays closed */
    RF_GRAPH_MADE = 2328,        /* its name; the chart is new, and takes what rowframe/graph.h offers */
    RF_MARGINS_CHANGED = 2329,   /* by dragging, in a print preview */
    RF_FRAME_HIT_TEST = 2336,    /* the window's frame, as the messages RF_WM_NC... tell; the answer is theirs */
    RF_FRAME_RIGHT_PRESSED = 2337,
    RF_FRAME_PRESSED = 2339,
    RF_FRAME_DOUBLE_CLICKED = 2340,
    RF_BUTTON_CLICKING = 2355, /* row, RFObjectInfo*; 1: its action is left out */
    RF_BUTTON_CLICKED = 2356,  /* row, the action's result, RFObjectInfo* */
    RF_OBJECT_DRAGGED = 2357,  /* an object or the column of a grid was moved or sized */
    RF_COLUMN_RESIZED = 2358,
    RF_PRINT_START = 2323,    /* number of pages */
    RF_PRINT_PAGE = 2324,     /* page, copy; 1 leaves the page out */
    RF_PRINT_END = 2325,      /* pages printed */
    RF_NO_TRANSACTION = 2341, /* the host may call rfSetTrans */
    RF_WEB_ACTION = 3072,     /* its name, before it is carried out; 1 refuses it */
    RF_NODE_EXPANDING = 3073, /* row, level, -1 for all, like all events of trees; 1: the node stays as it is */
    RF_NODE_COLLAPSING = 3074,
    RF_NODE_EXPANDED = 3075,
    RF_NODE_COLLAPSED = 3076,
    RF_NODE_SELECTING = 3077,
    RF_NODE_SELECTED = 3078,
    RF_RICH_TEXT_FULL = 3088,   /* row, RFObjectInfo*, text; 1: the change is undone, more: no message */
    RF_RICH_TEXT_EDITED = 3089, /* row, RFObjectInfo* */
    RF_RICH_TEXT_LEFT = 3090,   /* row, RFObjectInfo* of rich text or a blob, whose editor has closed */
    RF_DROP_DOWN_CLOSED = 3090  /* its former name: lists do not raise it */
};

/* Called when something happens in a report, and when it asks whether it may go on. The event's number stands in the
 * upper 16 bits of `event`, that of the window in the lower. The host answers with rfSetRC, and may do anything
 * meanwhile, even end the report: the function that raised the event gives RF_FAILED then. Only rows that are being
 * saved or read again stay as they are. What the function returns is not looked at. The message is always 273; `host`
 * is what rfCompile was given. */
typedef int64_t (*RFNotify)(RFWindow window, uint32_t message, uint32_t event, RFWindow same_window, void* host,
                            RFInstance* instance);
RF_API int32_t DS_SetNotifyFunc(RFInstance* instance, RFNotify callback);
/* Which events the host wants: a bit each, ~0 for all, as it is after rfCreateWindow. Events without a bit always come.
 *
 *     first mask    0 RETRIEVE_START   1 RETRIEVE_ROW   2 RETRIEVE_END   3 RESIZED   8 PRINT_START   9 PRINT_PAGE
 *                  11 PRINT_END   18 KEY_PRESSED   19 ITEM_REFUSED   20 ITEM_FOCUS_CHANGED   21 ITEM_CHANGING
 *                  22 SCROLLED_ACROSS   29 DB_ERROR
 *     second mask  14 WEB_SERVICE_ERROR   21 WEB_ACTION   22 ROW_FOCUS_CHANGING   23 SCROLLED_DOWN
 *                  24 UPDATE_START   25 UPDATE_END   29 SQL_PREVIEW   31 ROW_FOCUS_CHANGED
 *     mouse and keys, first mask: 4 RIGHT_RELEASED   5 RIGHT_PRESSED   6 RIGHT_DOUBLE_CLICKED   7 ENTER_PRESSED
 *                  10 MARGINS_CHANGED   12 MOUSE_MOVED   14 MOUSE_RELEASED   15 DOUBLE_CLICKED   16 CLICKED
 *                  24 DROP_DOWN_OPENING   30 TEXT_EDITED   31 TABBED_BACK_OUT
 *     second mask  26 MOVED_UP_OUT   27 TABBED_OUT   28 MOVED_DOWN_OUT   30 FOCUS_GOT
 *     others, first mask: 13 CROSSTAB_MESSAGE   23 GRAPH_MADE
 *     second mask  11 RICH_TEXT_LEFT   12 RICH_TEXT_EDITED   13 RICH_TEXT_FULL   15 NODE_SELECTED
 *                  16 NODE_SELECTING   17 NODE_COLLAPSED   18 NODE_EXPANDED   19 NODE_COLLAPSING   20 NODE_EXPANDING
 *
 * This function and the next two take a window and null, or 0 and a report. */
enum { RF_WANTS_DB_ERROR = 1 << 29 };    /* of the first mask */
enum { RF_WANTS_SQL_PREVIEW = 1 << 29 }; /* of the second; without it a window saves while people type on */
RF_API int16_t rfSetEventFlags(RFWindow window, uint32_t mask1, uint32_t mask2, RFInstance* instance);
/* Eight arguments of the event that is running: numbers, and addresses of texts that live as long as the event. */
RF_API const int64_t* rfGetNotifyArgs(RFWindow window, RFInstance* instance);
/* The answer to that event, as the list of events tells it. Nothing else answers one. */
RF_API int16_t rfSetRC(RFWindow window, int32_t answer, RFInstance* instance);
/* Answers RF_ITEM_CHANGING with 1 and the reason, which users are told once, in the place of the report's own words:
 * show nothing yourself. An rfSetRC with 0 does not take it back. RF_FAILED in any other event. */
RF_API int16_t rfRefuseItem(RFWindow window, const char16_t* why);

/* Takes what the library logs: 1 fatal, 2 error, 3 warning, 4 and more for those who look closer. Unlike an event it
 * comes in the midst of work, and from another thread while a window saves: it must not change or end reports. */
typedef void (*RFLog)(int32_t severity, const char16_t* text);
RF_API void rfInitLog(RFLog log);

/* ---- Messages ---- */

/* Hosts may also drive a report as they would any other control: by numbered messages with two parameters. Texts and
 * records are handed over as addresses. Gives the message's answer; 0 for a number that means nothing here and for a
 * window that is gone, RF_FAILED when the host ended the report meanwhile. The second function is for reports alone. */
RF_API int64_t rfSendMessage(RFWindow window, uint32_t message, int64_t first, int64_t second);
RF_API int64_t rfWinProc(RFWindow window, uint32_t message, int64_t first, int64_t second);

/* Two numbers in one parameter. */
#define RF_PAIR(low, high) ((int64_t)(high)*65536 + (uint16_t)(low))

/* Messages of all windows, as (first, second). A data store hears only RF_WM_DESTROY and RF_WM_SIZE. */
enum {
    RF_WM_DESTROY = 2,  /* as rfDestroyWindow */
    RF_WM_MOVE = 3,     /* (0, RF_PAIR(x, y)) */
    RF_WM_SIZE = 5,     /* (what RF_RESIZED shall tell, RF_PAIR(width, height)) */
    RF_WM_ACTIVATE = 6, /* 3 from a window that is never the active one */
    RF_WM_SETFOCUS = 7,
    RF_WM_KILLFOCUS = 8,
    RF_WM_ENABLE = 10,            /* (0) users cannot work in it, (1) they can */
    RF_WM_SETREDRAW = 11,         /* (0) holds the picture still during many changes, (1) lets it follow again */
    RF_WM_PAINT = 15,             /* paints at once what is due */
    RF_WM_CLOSE = 16,             /* only asks: 1 while the report is being printed */
    RF_WM_QUERYENDSESSION = 17,   /* 0 while the report is being printed, else 1 */
    RF_WM_ERASEBKGND = 20,        /* 1: painting does that itself */
    RF_WM_SHOWWINDOW = 24,        /* (1) shows, (0) hides */
    RF_WM_WININICHANGE = 26,      /* reads the user's settings again; reports keep their way of writing numbers */
    RF_WM_CANCELMODE = 31,        /* ends a drag without its result */
    RF_WM_SETCURSOR = 32,         /* (0, 1): the mouse gets the pointer for what is under it; 1 */
    RF_WM_MOUSEACTIVATE = 33,     /* 3 from a window that is never the active one, else 1 */
    RF_WM_GETMINMAXINFO = 36,     /* (0, five points): the last two become the least and the largest size */
    RF_WM_WINDOWPOSCHANGING = 70, /* the window is about to move: tells the parent, as moving it does */
    RF_WM_NCHITTEST = 132,        /* the host's answer to event 2336, else 1 */
    RF_WM_GETDLGCODE = 135,       /* 7: the window wants all keys */
    RF_WM_NCLBUTTONDOWN = 161,    /* the host's answer to event 2339 */
    RF_WM_NCLBUTTONDBLCLK = 163,  /* to 2340 */
    RF_WM_NCRBUTTONDOWN = 164,    /* to 2337 */
    RF_WM_KEYDOWN = 256,          /* (key); 1 when the host's answer to RF_KEY_PRESSED took it */
    RF_WM_CHAR = 258,             /* (character) */
    RF_WM_SYSCHAR = 262,          /* (character) with Alt: 1 for a mnemonic, else event 2322 */
    RF_WM_COMMAND = 273,          /* an event of a report, to its parent */
    RF_WM_TIMER = 275,            /* (1): the interval of the report's timer is over */
    RF_WM_HSCROLL = 276,          /* (RF_PAIR(RF_SCROLL_..., position), 2 for the second pane) */
    RF_WM_VSCROLL = 277,          /* (RF_PAIR(RF_SCROLL_..., position)) */
    RF_WM_MOUSEMOVE = 512,        /* (1 left button + 4 Shift + 8 Ctrl, RF_PAIR(x, y)), like the next six */
    RF_WM_LBUTTONDOWN = 513,
    RF_WM_LBUTTONUP = 514,
    RF_WM_LBUTTONDBLCLK = 515,
    RF_WM_RBUTTONDOWN = 516,
    RF_WM_RBUTTONUP = 517,
    RF_WM_RBUTTONDBLCLK = 518,
    RF_WM_MOUSEWHEEL = 522, /* (RF_PAIR(8 to zoom instead, angle)); 120 is a notch away from the user */
    RF_WM_MOUSELEAVE = 675,
    RF_WM_PRINTCLIENT = 792, /* (RFCanvas*) as rfPaintDC */
    RF_WM_THEMECHANGED = 794 /* reads the theme again and paints anew: see docs/themes.md */
};
enum {
    RF_SCROLL_LINE_BACK = 0,
    RF_SCROLL_LINE_FORWARD = 1,
    RF_SCROLL_PAGE_BACK = 2,
    RF_SCROLL_PAGE_FORWARD = 3,
    RF_SCROLL_THUMB_RELEASED = 4, /* on a bar that runs from 0 to 10000 */
    RF_SCROLL_THUMB_DRAGGED = 5,  /* the same, with RF_LIVE_SCROLLING only */
    RF_SCROLL_TOP = 6,
    RF_SCROLL_BOTTOM = 7,
    RF_SCROLL_TO_PIXEL = 1000
};

/* As rfRetrieve takes them. */
typedef struct {
    const char16_t* const* values;
    int32_t count;
} RFRetrieveArgs;

/* Messages of reports, as (first, second): the answer. Those that ask give what they ask for, all others 0 unless
 * something else is told. A slot of the same name in ICV_RF_SemanticFunctions does the same, and says more about it. */
enum {
    /* The database */
    RFM_RETRIEVE = 1306,    /* (1 raises RF_RETRIEVE_ROW, RFRetrieveArgs* or 0): the number of rows, as rfRetrieve */
    RFM_RESELECTROW = 1342, /* (0, row): 1 when it has been read again, and its changes are gone */
    /* (1 leaves out a typed text, 1 keeps the rows marked as changed, for a host that commits by itself): 0 */
    RFM_UPDATE = 1304,
    RFM_GETSQLSELECT = 1339,    /* (0, char16_t**): 0, and a text for rfStgFree */
    RFM_SETSQLSELECT = 1341,    /* (0, select): 1 */
    RFM_TRANSACTIONGONE = 1350, /* (0, transaction): the report no longer uses it */

    /* Rows */
    RFM_ROWCOUNT = 1320,
    RFM_DELETEDCOUNT = 1321,
    RFM_FILTEREDCOUNT = 1322,
    RFM_MODIFIEDCOUNT = 1323,  /* shown and filtered rows with unsaved changes, a typed text included */
    RFM_INSERTROW = 1312,      /* (0, before; 0 for the end): its number */
    RFM_DELETEROW = 1307,      /* (0, row; 0 for the current one): 1 */
    RFM_RESET = 1329,          /* all rows are gone, and their changes: 1 */
    RFM_SETFILTER = 1311,      /* (0, condition) for the next RFM_FILTER: 0 */
    RFM_FILTER = 1310,         /* how many rows are hidden then */
    RFM_QUICKFILTER = 1376,    /* (name of a column, text): only rows that contain it; without a text, all again */
    RFM_SETSORT = 1309,        /* (0, keys) for the next RFM_SORT: 1 */
    RFM_SORT = 1308,           /* 1; 0 when there is nothing to sort by */
    RFM_SELECTROW = 1333,      /* (1 or 0, row or 0 for all) */
    RFM_ISSELECTED = 1337,     /* (0, row): 1 or 0 */
    RFM_GETSELECTEDROW = 1334, /* (0, after): the next selected row, 0 for none */

    /* The current item */
    RFM_GETROW = 1313,
    RFM_GETCOLUMN = 1314, /* (1 for the address of its name) */
    /* What was typed is checked and reaches its row: 1, or RF_FAILED when it is refused and stays. */
    RFM_ACCEPTTEXT = 1338,
    RFM_RESETEDITTEXT = 1302,   /* forgets what was typed and not accepted */
    RFM_GETEDITORWINDOW = 1353, /* of the current item, for rowframe/editing.h; 0 for none */
    RFM_HIDEDROPDOWN = 1346,
    RFM_GETCHILDHWND = 1355,         /* (0, name): the window of the report that a column drops down; 0 for none */
    RFM_SETROWFOCUSINDICATOR = 1345, /* (0 none, 1 a frame, 2 a hand; RF_PAIR(x, y) from the row's corner): 1 */

    /* These move the current item, scroll until it is seen, and give the first row in view. */
    RFM_SCROLLTOROW = 1315, /* (0, row) */
    RFM_SCROLLNEXTROW = 1316,
    RFM_SCROLLPRIORROW = 1317,
    RFM_SCROLLNEXTPAGE = 1318,
    RFM_SCROLLPRIORPAGE = 1319,
    RFM_NAVIGATE1 = 1324, /* the first column of the first row */
    RFM_NAVIGATE2 = 1325, /* the first column of this row */
    RFM_NAVIGATE3 = 1326, /* the last column of the last row */
    RFM_NAVIGATE4 = 1327, /* the last column of this row */
    RFM_NAVIGATE = 1348,  /* (column) */

    /* What users did */
    RFM_GETCLICKEDROW = 1336, /* like the next two during an event of the mouse; else 0 */
    RFM_GETCLICKEDCOLUMN = 1335,
    RFM_ISCLICKEDCOLUMNFLAGGED = 1371, /* 1 when the column has criteria.required */
    RFM_GETLASTTEXT = 1364,            /* (capacity, buffer): the name of the button pushed last; gives its row */
    RFM_GETSYSKEY = 1347,              /* the character of RF_WM_SYSCHAR, during its event */
    RFM_MNEMONIC = 1349, /* (character): 1 when an object has that letter; the report takes the focus then */

    /* Columns and objects */
    RFM_GETCOLUMNCOUNT = 1357, /* of those that are shown */
    RFM_SETTABORDER = 1330,    /* (column, place; 0 for none): the place that it had */
    RFM_GETBORDERSTYLE = 1343, /* (column): 0 to 6 */
    RFM_SETBORDERSTYLE = 1344, /* (column, style) */
    RFM_GETGRAPH = 1354,       /* (0, name): the chart of a graph object, for rowframe/graph.h; 0 for none */
    RFM_REINITIALIZE = 1025,   /* lays the report out anew */

    /* Paper and files */
    RFM_PRINT = 1303,         /* (1 shows the progress + 16 asks the user how, RFHostPrinter* or 0) as rfPrintObject */
    RFM_PRINTDIALOG = 1366,   /* asks the user how, and prints; without a user nothing is printed */
    RFM_PRINTCANCEL = 1351,   /* 1, or RF_FAILED when the report is not being printed */
    RFM_SAVEAS = 1305,        /* (0, RFSaveAsRequest*), or (type, 0) to ask the user: see rowframe/files.h */
    RFM_IMPORTFILE = 1328,    /* (0, RFImportRequest*), or (0, 0) to ask the user: the number of rows */
    RFM_LOADTYPEDROWS = 1359, /* (0, RFTypedRows*) */
    RFM_SAVEROWSAS = 1362,    /* (kind) serves a request that stands in a file: see docs/searching.md */

    /* The host's data tables, its windows, and what is left */
    RFM_DATATABLERETRIEVELINKED = 1373, /* (0, table), like the next one: see rowframe/interfaces.h */
    RFM_DATATABLERETRIEVE = 1374,
    RFM_ISDROPDOWNSTYLE = 1365,       /* 1 for a window with RF_DROP_DOWN */
    RFM_MATCHDROPDOWN = 1356,         /* (0, name): 1 from a drop-down report of that name, or one inside it */
    RFM_PAINTPARENTBACKGROUND = 2060, /* these two go to the parent: see rowframe/editing.h */
    RFM_CHILDNOTIFY = 2061,
    RFM_PARENTBACKGROUNDCHANGED = 2062, /* what shines through the report must be painted again */
    RFM_SETFONTMETRICS = 1361,          /* accepted; reports measure with their own fonts */
    RFM_STORENESTEDROWS = 1340          /* answers -1: the rows of nested reports are always stored */
};

/* ---- Texts, web pages and embedded objects ---- */

/* Gives 0 and keeps what it is given, but nothing is loaded with it. */
RF_API int16_t rfSetWebLoadCallback(RFWindow window, int64_t callback);

/* What the report shows, as a text file in the code page, with "?" for what that lacks (docs/files.md). Gives 1. */
RF_API int64_t rfSaveAsAscii(RFWindow window, const char16_t* file, const char16_t* separator, const char16_t* quote,
                             const char16_t* line_end, int16_t keeps_line_breaks);

/* Some rows and columns as a form that the host evaluates itself (docs/web.md). `syntax` and `style` are each the
 * address of a char16_t*, whose text goes back with rfStgFree; the rules stand in the form, and `style` may be null.
 * `action` is the address that the form is posted to, a const char16_t*. Rows and columns count from 1, 0 is no limit,
 * and `rows` is not used. 0; -5 when there is nothing to write. */
RF_API int64_t rfGenerateHTMLForm(RFWindow window, void* syntax, void* style, void* action, int32_t first_row,
                                  int32_t last_row, int16_t first_column, int16_t last_column, int16_t rows);
/* What a browser posts back from a live page (docs/web.md has the results). */
RF_API int64_t rfSetHTMLAction(RFWindow window, const char16_t* action, const char16_t* context);
/* The XHTML of one row, for a designer to edit into an export template (docs/xhtml.md), and its rules as XML. Each
 * argument is the address of a char16_t*, whose text goes back with rfStgFree; the second may be null. 0; -5 for a
 * report without objects, and for a graph, composite, OLE or rich-text report. */
RF_API int64_t rfBuildXHTMLTemplate(RFWindow window, void* first, void* second);

/* Opens the blob of an item in its control (docs/hosted.md). */
RF_API int16_t rfOleActivateItem(RFWindow window, int32_t row, int16_t column, int16_t verb);

/* Users drag the source columns of a crosstab into its three lists. 1 when it was built anew, as a dynamic one. */
RF_API int64_t rfCrosstabDLG(RFWindow window);

#ifdef __cplusplus
}
#endif
#endif
