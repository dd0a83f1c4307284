/* Customers, and the orders of the one that you find. docs/hosts.md builds this program step by step.
 *
 *     shop examples/shop out/sales.db
 */
#include "../utf16.h"

#include <rowframe.h>
#include <rowframe/storage.h>
#include <rowframe/transaction.h>

#include <locale.h>

/* Runs a command loop over two data stores, customers and the orders of the current customer, on
   one shared transaction. Moving to another customer raises events in hear, which refuses the move
   while orders are unsaved and otherwise loads that customer's orders. The commands act on the
   current rows, and save writes both reports and commits once. The transaction must exist before
   the reports, and orders before customers is retrieved, because hear uses it. */
static RFTransaction* transaction;
static RFWindow customers, orders;

/* The window takes the report over: destroying the window later ends both. */
static RFWindow open_report(const char16_t* folder, const char16_t* name, RFNotify events) {
    RFInstance* report = rfLoadLibrary(&folder, 1, name, NULL);
    DS_SetNotifyFunc(report, events);
    RFWindow window = rfCreateWindow(NULL, NULL, RF_DATA_STORE, 0, 0, 0, 0, 0, NULL, NULL, report);
    rfSetTrans(window, transaction);
    return window;
}

static void tell_failure(void) {
    print16(rfGetFailure());
    puts("");
}

static int32_t retrieve(RFWindow window, const char16_t* const* arguments, int32_t count) {
    int32_t rows = rfRetrieve(window, arguments, count);
    /* A server that was started again has forgotten us. */
    if (rows < 0 && rfTransactionConnect(transaction) == 0)
        rows = rfRetrieve(window, arguments, count);
    /* After a failed reconnect this tells why the connection failed, as the reason is that of the
       last call. */
    if (rows < 0)
        tell_failure();
    return rows;
}

static void show(RFWindow window, int32_t row, const char16_t* column) {
    char16_t text[100];
    rfGetItemString(window, row, rfGetColumnNumber(window, column), text, 100, RF_PRIMARY, 0);
    print16(text);
}

static void show_order(int32_t row) {
    printf("  ");
    show(orders, row, u"pieces");
    printf(" x ");
    show(orders, row, u"product");
    puts("");
}

static void show_orders(int32_t customer) {
    char16_t id[20];
    const char16_t* const arguments[] = {id};
    rfGetItemString(customers, customer, rfGetColumnNumber(customers, u"id"), id, 20, RF_PRIMARY, 0);
    if (retrieve(orders, arguments, 1) < 0)
        return;
    show(customers, customer, u"name");
    puts("");
    for (int32_t row = 1; row <= rfRowCount(orders, RF_PRIMARY); ++row)
        show_order(row);
}

static int64_t hear(RFWindow window, uint32_t message, uint32_t event, RFWindow same, void* host, RFInstance* report) {
    (void)message, (void)same, (void)host;
    /* The answer 1 keeps the current customer, so a find goes nowhere until the orders are saved. */
    if (event >> 16 == RF_ROW_FOCUS_CHANGING && rfWinProc(orders, RFM_MODIFIEDCOUNT, 0, 0) > 0) {
        puts("These orders are not saved yet.");
        rfSetRC(window, 1, report);
    }
    if (event >> 16 == RF_ROW_FOCUS_CHANGED) {
        const int32_t customer = (int32_t)rfGetNotifyArgs(window, report)[0];
        /* A retrieve that fails before its first row leaves the old rows standing, so without this
           reset the former customer's orders would stay under the new one. */
        rfWinProc(orders, RFM_RESET, 0, 0); /* these were another customer's */
        if (customer > 0)                   /* the last one may have gone */
            show_orders(customer);
    }
    return 0;
}

static int32_t current(RFWindow window) {
    return (int32_t)rfWinProc(window, RFM_GETROW, 0, 0);
}

/* In an expression a text stands between quotes, and ~ before each quote or ~ in it. */
static void quote(char* quoted, const char* text) {
    *quoted++ = '\'';
    /* O'Brien becomes 'O~'Brien': the body puts ~ before the sign, then the loop's own step copies
       the sign itself. */
    for (; *text; *quoted++ = *text++)
        if (*text == '\'' || *text == '~')
            *quoted++ = '~';
    strcpy(quoted, "'");
}

static void find(const char* typed) {
    /* A line has at most 199 characters, so 194 remain behind "find ". With each one escaped and
       two quotes that makes 390, and the condition adds 30. */
    char quoted[500], condition[600];
    quote(quoted, typed);
    sprintf(condition, "pos(lower(name), lower(%s)) > 0", quoted);
    char16_t* wanted = utf16(condition);
    int32_t row = rfFind(customers, wanted, 1, rfRowCount(customers, RF_PRIMARY));
    free(wanted);
    if (row > 0)
        rfWinProc(customers, RFM_SCROLLTOROW, 0, row);
    else if (row == 0)
        puts("There is no such customer.");
    else
        tell_failure();
}

static void change_pieces(const char* typed) {
    char16_t* text = utf16(typed);
    rfSetCurrentRowCol(orders, current(orders), rfGetColumnNumber(orders, u"pieces"));
    /* The two calls succeed with different answers: 0 for taking the text, 1 for accepting it into
       the row. */
    if (rfSetCurrentText(orders, text) == 0 && rfWinProc(orders, RFM_ACCEPTTEXT, 0, 0) == 1) {
        show_order(current(orders));
    } else {
        tell_failure();
        /* A refused text would stay in the item and make later saves fail, so it is dropped once
           the reason is printed. */
        rfWinProc(orders, RFM_RESETEDITTEXT, 0, 0);
    }
    free(text);
}

static void add(const char* product) {
    char16_t* text = utf16(product);
    double customer = 0;
    rfGetItemDouble(customers, current(customers), rfGetColumnNumber(customers, u"id"), &customer, RF_PRIMARY, 0);
    int32_t row = rfInsertRow(orders, 0);
    rfSetItemDouble(orders, row, rfGetColumnNumber(orders, u"customer"), &customer);
    rfSetItemString(orders, row, rfGetColumnNumber(orders, u"product"), text);
    free(text);
    /* The new row becomes current, so a following pieces command changes this order; column 0
       keeps the column. */
    rfSetCurrentRowCol(orders, row, 0);
    show_order(row);
}

static void save(void) {
    /* Rows stay marked as changed until the commit has succeeded. If a step fails, the rollback
       undoes what both reports wrote, and the next save sends the same rows again. */
    const int64_t keeps_status = 1;
    if (rfWinProc(customers, RFM_UPDATE, 0, keeps_status) == 0 && rfWinProc(orders, RFM_UPDATE, 0, keeps_status) == 0 &&
        rfTransactionCommit(transaction) == 0) {
        rfClearOriginalValues(customers);
        rfClearOriginalValues(orders);
        puts("Saved.");
    } else {
        tell_failure();
        rfTransactionRollback(transaction);
    }
}

int main(int count, char** words) {
    setlocale(LC_CTYPE, "C.UTF-8");
    if (count != 3)
        return puts("shop FOLDER DATABASE"), 1;
    char16_t *folder = utf16(words[1]), *database = utf16(words[2]);
    /* A connection string leads to a server. */
    const RFLogin file = {.vendor = u"SQLite", .database = database},
                  server = {.vendor = u"ODBC", .parameters = database};
    transaction = rfCreateTransaction(strchr(words[2], '=') ? &server : &file);
    customers = open_report(folder, u"customers", hear);
    orders = open_report(folder, u"orders", NULL);
    if (rfTransactionConnect(transaction) != 0)
        tell_failure();
    retrieve(customers, NULL, 0);

    char line[200];
    while (printf("> "), fflush(stdout), fgets(line, sizeof line, stdin)) {
        line[strcspn(line, "\n")] = '\0';
        /* For "add red pen" line becomes "add" and rest "red pen". Without a blank, rest is the
           empty text at the line's end. */
        char* rest = line + strcspn(line, " ");
        if (*rest)
            *rest++ = '\0';
        if (strcmp(line, "find") == 0)
            find(rest);
        else if (strcmp(line, "add") == 0)
            add(rest);
        else if (strcmp(line, "pieces") == 0)
            change_pieces(rest);
        else if (strcmp(line, "save") == 0)
            save();
        else if (strcmp(line, "reload") == 0)
            show_orders(current(customers));
        else
            puts("find NAME, add PRODUCT, pieces NUMBER, save, reload");
    }
    puts("");
    /* The reports go before the transaction that they work on. */
    rfDestroyWindow(orders);
    rfDestroyWindow(customers);
    rfFreeTransaction(transaction);
    free(folder), free(database);
    return 0;
}
