/* Asking the user, and searching by example (docs/searching.md). rfSetFilter and rfSetSort ask when their text is null,
 * and a retrieve does when it lacks its arguments. A report with nouserprompt=yes, a data store and a program without a
 * display never ask: the dialog counts as cancelled. */
#ifndef ROWFRAME_DIALOGS_H
#define ROWFRAME_DIALOGS_H

#include <rowframe.h>
#include <rowframe/arguments.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Asks whether to do what the button says: 1 when the user pushes it, 0 after Go Back, which Enter and Esc push, too.
 * Of several buttons, each in a line, it gives the number; Enter pushes the first of them then. Without any it tells
 * something, and gives 1.
 * RF_NOT_AVAILABLE when nobody can be asked. */
RF_API int32_t rfAskUser(RFWindow window, const char16_t* text, const char16_t* button);
/* Asks under which name to save a file. `types` are those that can be chosen, as "Text|*.txt|Web page|*.html"; a name
 * with none of their endings gets that of the chosen one. `suggested` may be null. The answer is for rfStgFree; null
 * when the user gives up, or nobody can be asked. */
RF_API char16_t* rfAskForFile(RFWindow window, const char16_t* types, const char16_t* suggested);
/* Goes to the next item that shows the text, in any case of its letters: behind the current one, and on from the first
 * row. Null asks the user for one. 1, or 0 when no item shows it, which is told, and after Cancel. */
RF_API int32_t rfFindText(RFWindow window, const char16_t* text);
/* Sorts by what a user has named, such as "amount d, customer", where rfSetSort takes a host's order as it is: groups
 * stay whole, each where the first of its rows stands, and a column goes by the words that it shows. The lines of a
 * crosstab go by their keys, or by their total of its value. Answers as rfSetSort does. */
RF_API int32_t rfSortForUser(RFWindow window, const char16_t* keys);
/* Retrieves with arguments that a user has written, as rfRetrieve does with those of a program: "ja" is 1, and the log
 * names a text such as "30.000" that may mean two things to people of the user's region. Where none are given and
 * nobody can be asked, those count with which the rows came that are there, be it from a report file. */
RF_API int32_t rfRetrieveForUser(RFWindow window, const char16_t* const* arguments, int32_t count);
/* Settles rows of a report file that could not be saved, since somebody else was faster: with 1 the next rfUpdate saves
 * what was typed there, with 0 they show what the database has. Save the file before, with rfSaveData, which takes that
 * over. Answers how many rows there were. */
RF_API int32_t rfSettleConflicts(RFWindow window, int32_t keeps_own);
/* Filters by what a user has typed, as rfSetFilter does. The log tells where the condition is read otherwise than in
 * SQL and gives other rows, and how to write it. Of a crosstab, it filters the rows that are summed up, not its lines;
 * and of what rfOpenSelect gave, those for which its page is then made. */
RF_API int32_t rfFilterForUser(RFWindow window, const char16_t* condition);
/* 1 when rowframe.querymode can be switched, else 0. The window counts when no report is given. */
RF_API int32_t rfCanChangeQryMode(RFWindow window, RFInstance* instance);

/* Let the user edit an expression, or a condition. 0 after OK: `out` has the new text then, for rfStgFree, or null for
 * an empty one where that is allowed. Else RF_REFUSED. */
RF_API int16_t rfExprDialog(RFWindow window, const char16_t* expression, void* ignored, char16_t** out,
                            int16_t may_be_empty);
RF_API int16_t rfValidationExprDialog(RFWindow window, const char16_t* rule, void* ignored, char16_t** out,
                                      int16_t may_be_empty);

/* Asks for criteria, and gives the select with them, for rfStgFree; null after Cancel. `select_arguments` are those
 * that the select names. With `names`, every column takes criteria, which may refer to these as ":name"; the dialog
 * then starts with `criteria` and gives the new ones in the select's place: tabs between the cells, a row a line,
 * numbers as SQL writes them. */
RF_API char16_t* rfQryDialog(RFWindow window, const char16_t* select, const RFArgumentInfo* names,
                             const char16_t* criteria, const RFArgumentInfo* select_arguments);

/* RF_WM_COMMAND, with the number of a button or check box as `first`, works that control of the open dialog of the
 * kind; RF_PAIR(control, notice) takes the chosen entry of a list (1), or is an event of the criteria grid. The
 * arguments dialog also takes RF_WM_VSCROLL and RF_WM_MOUSEWHEEL. They answer 1 when such a dialog is open. The
 * controls' numbers stand in docs/searching.md. */
RF_API int64_t rfFilterDlgProc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);
RF_API int64_t rfModifyExprDlgProc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);
RF_API int64_t RF_SortDlgProc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);
RF_API int64_t rfSelectArgDlgProc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);
RF_API int64_t rfQryDlgProc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);
RF_API int64_t rfMessageBoxDlgProc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);
/* RF_WM_KEYDOWN with a key that steers, for the value field of the arguments dialog that has the focus. */
RF_API int64_t RF_SubClassArgEditProc(RFWindow field, uint32_t message, int64_t first, int64_t second);
/* For a file box: RF_WM_INITDIALOG centres it, which is the adopted window or else the open modal one. Answers 0. */
RF_API int64_t RF_Print_Filename_Proc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);

/* The criteria grid as a page of the host's own sheet. The host adopts a widget (rfAdoptWindow) and hands that window's
 * messages to RF_QMXcritDlgProc:
 *   RF_WM_INITDIALOG (0, RFCriteriaPage*) builds the page; the record must last until RF_WM_DESTROY, which ends it.
 *   RF_WM_NOTIFY (0, RFPageNotice*)
 * The adopted window's procedure hears RF_PAGE_CHANGED and RF_PAGE_UNCHANGED, RF_WM_COMMAND 1 for Enter, and
 * RF_PAGE_FOCUS_WANTED (1 OK, 2 Cancel) when the tab key leaves the grid. */
enum { RF_PAGE_FOCUS_WANTED = 40 };
enum { RF_WM_NOTIFY = 78, RF_WM_INITDIALOG = 272, RF_PAGE_CHANGED = 1128, RF_PAGE_UNCHANGED = 1133 };
enum { RF_PAGE_ENTERED = -200, RF_PAGE_LEFT = -201, RF_PAGE_APPLY = -202, RF_PAGE_HELP = -205 };
enum { RF_PAGE_REBUILD = 0x20, RF_PAGE_BUILT = 0x40, RF_PAGE_HANDED_OVER = 0x80 };

typedef struct {
    int32_t code;       /* RF_PAGE_ENTERED ... */
    int32_t is_refused; /* set for RF_PAGE_LEFT and RF_PAGE_APPLY: 1 when the page must stay */
} RFPageNotice;

typedef struct RFCriteriaPage {
    RFWindow window; /* of the report */
    int64_t help;
    void *heap, *pool; /* not used */
    void (*apply)(struct RFCriteriaPage* page);
    const char16_t* select;
    char16_t** criteria; /* the host's text: null, or one that rfStgFree takes */
    const RFArgumentInfo *select_arguments, *names;
    void* reserved;
    uint8_t flags; /* RF_PAGE_REBUILD is the host's to set: the page is built again when it is entered next */
} RFCriteriaPage;

/* Takes the messages above, for the window that the host has adopted as the page. */
RF_API int64_t RF_QMXcritDlgProc(RFWindow page, uint32_t message, int64_t first, int64_t second);
/* Puts the criteria that were applied last in the place of the host's text. 0 when the record names no report. */
RF_API int32_t rfInvokeCriteriaUpdate(RFCriteriaPage* page);

/* Entries for dialog editors, for which a report has no settings: they answer 0, the procedure 1. */
RF_API int32_t rfControlFlags(void);
RF_API int32_t rfControlInfo(void);
RF_API int32_t rfControlStyle(void);
RF_API int64_t rfControlStyleDlgProc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);

#ifdef __cplusplus
}
#endif

#endif
