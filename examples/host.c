/* A host in C: it compiles a definition, retrieves, changes an item, sends the change as JSON to a second report,
 * saves it from there, and prints.
 *
 *     host examples/sales.srf out/sales.db out/from-c.pdf
 */
#include "utf16.h"

#include <rowframe.h>
#include <rowframe/engine.h>

#include <locale.h>

static char16_t* readDefinition(const char* name) {
    FILE* file = fopen(name, "rb");
    static char text[1 << 20];
    if (!file)
        return NULL;
    text[fread(text, 1, sizeof text - 1, file)] = '\0';
    fclose(file);
    return utf16(text);
}

static int fail(const char* what) {
    fprintf(stderr, "%s\n", what);
    return 1;
}

static RFWindow connected(RFInstance* report, const char* file) {
    RFWindow window = rfCreateWindow(NULL, NULL, RF_DATA_STORE, 0, 0, 0, 0, 0, NULL, NULL, report);
    char16_t* database = utf16(file);
    rfSetDBvendor(window, u"SQLite");
    rfSetDBdatabase(window, database);
    free(database);
    return window;
}

/* The changed rows travel with their status and original values. The text could as well go to another machine. On the
 * way back it tells what was saved. */
static int sendChanges(RFInstance* from, RFInstance* to) {
    IRowframeEx* sender = CreateRowframeInterface(from, RF_EXTENDED_INTERFACE);
    IRowframeEx* receiver = CreateRowframeInterface(to, RF_EXTENDED_INTERFACE);
    const char16_t* json = sender->slots->ExportJson14(sender, /* only changed */ 1, /* with header */ 1);
    int rows = receiver->slots->ImportJson14(receiver, json);
    sender->slots->DeleteThis(sender);
    receiver->slots->DeleteThis(receiver);
    return rows;
}

int main(int count, char** words) {
    setlocale(LC_CTYPE, "C.UTF-8");
    if (count != 4)
        return fail("host REPORT.srf DATABASE OUTPUT.pdf");
    char16_t* definition = readDefinition(words[1]);
    char16_t error[256];
    RFInstance* report = definition ? rfCompile(definition, error, NULL) : NULL;
    RFInstance* copy = report ? rfCompile(definition, error, NULL) : NULL;
    free(definition);
    if (!copy)
        return fail("This is no report.");

    RFWindow window = connected(report, words[2]);
    int rows = rfRetrieve(window, NULL, 0);
    if (rows < 1)
        return fail("There are no rows.");

    int16_t quantity = rfGetColumnNumber(window, u"quantity");
    double before = 0;
    rfGetItemDouble(window, 1, quantity, &before, RF_PRIMARY, 0);
    int32_t after = (int32_t)before + 1;
    rfSetItemLong(window, 1, quantity, &after);
    RFWindow elsewhere = connected(copy, words[2]);
    if (sendChanges(report, copy) != 1)
        return fail("The change did not arrive.");
    if (rfUpdate(elsewhere) != 0)
        return fail("The change was not saved.");
    if (sendChanges(copy, report) != 1)
        return fail("The answer did not arrive.");

    char16_t* output = utf16(words[3]);
    int saved = rfSavePdf(window, output);
    free(output);
    if (saved != 1)
        return fail("The report was not written.");
    printf("%d rows, one changed from %g to %d, printed to %s\n", rows, before, after, words[3]);
    return rfFree(copy) == 1 && rfFree(report) == 1 ? 0 : 1;
}
