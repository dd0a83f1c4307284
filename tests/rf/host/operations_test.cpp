// What hosts do with columns, the current row, events and messages.
#include "include/rowframe/files.h"
#include "include/rowframe/interfaces.h"
#include "include/rowframe/paths.h"
#include "include/rowframe/storage.h"
#include "include/rowframe/transaction.h"
#include "runtime/log.h"
#include "runtime/settings.h"
#include "tests/rf/host/hosted_report.h"

#include <gmock/gmock.h>

#include <bit>
#include <string>
#include <thread>
#include <vector>

namespace {

// Checks what a host gets back from the calls, messages and function tables of the report engine:
// results, texts, the reasons for failures and the events raised on the way. The tests build small
// reports from definitions written in place, mostly this one, and many of them reuse one report
// from step to step, so the order of calls inside a test matters. Numeric results tell kinds of
// failure apart, while rfGetFailure gives the words for the latest one. The Events tests install
// hear as the listener, which records into the global host and answers as host was told. The last
// tests cover numbered messages, the log, numbers out of range and handles that name no report.
constexpr char16_t kPeople[] = uR"(release 25;
table(column=(type=char(10) name=region dbname="region") column=(type=long name=people dbname="people" values="few	100/many	900/")
  column=(type=decimal(2) name=area dbname="area") retrieve="select region, people, area from cities")
group(level=1 header.height=40 trailer.height=0 by=("region"))
header(height=60) detail(height=80)
text(band=header name=title text="Cities" x="0" y="0" width="300" height="60" font.face="Arial" font.height="-10")
column(band=detail id=1 x="0" y="0" width="300" height="70" tabsequence=10 format="[general]" font.face="Arial" font.height="-10")
column(band=detail id=2 x="310" y="0" width="300" height="70" tabsequence=20 format="#,##0" font.face="Arial" font.height="-10")
compute(band=detail name=twice x="620" y="0" width="300" height="70" expression="people * 2" format="0.0" font.face="Arial" font.height="-10")
data("east", 100, 1.25, "east", 900, 2.5, "west", null, null))";

// The expected numbers below rest on kPeople: columns 1 to 3 are region, people and area, the
// computed field twice is 1001, and the rows are east with 100, east with 900 and west with nulls.
// Area is shown by no object, and several tests need that.
struct Report : HostedReport {
    explicit Report(const char16_t* definition = kPeople) : HostedReport(definition) {}
};

TEST(Operations, ComputedFieldsReadLikeColumns) {
    Report report;
    const RFWindow window = report.window;
    // The name is found without regard to case, and what follows a tab does not count. Computed
    // fields are numbered from 1001, beyond the table's own columns.
    const int16_t twice = rfGetColumnNumber(window, u"Twice\tignored");
    ASSERT_EQ(twice, 1001);
    double value = 0;
    EXPECT_EQ(rfGetItemDouble(window, 2, twice, &value, RF_PRIMARY, 0), 0);
    EXPECT_EQ(value, 1800);
    char16_t text[20] = {};
    // As text the field comes in its own format: 100 * 2 in "0.0" is "200.0", while the double
    // above is the bare number.
    EXPECT_EQ(rfGetItemString(window, 1, twice, text, 20, RF_PRIMARY, 0), 0);
    EXPECT_EQ(std::u16string(text), u"200.0");

    // People is null in row 3, and so is its double. That is told apart from a row that does not
    // exist, a number behind the last computed field and a buffer that does not exist.
    EXPECT_EQ(rfGetItemDouble(window, 3, twice, &value, RF_PRIMARY, 0), RF_NULL);
    EXPECT_EQ(rfGetItemDouble(window, 4, twice, &value, RF_PRIMARY, 0), RF_FAILED);
    EXPECT_EQ(rfGetItemDouble(window, 1, 1002, &value, RF_PRIMARY, 0), RF_NO_COLUMN);
    EXPECT_EQ(rfGetItemDouble(window, 1, twice, &value, 9, 0), RF_UNKNOWN);
    EXPECT_EQ(rfGetColumnType(window, 1002), RF_NO_COLUMN);
}

TEST(Operations, EveryFailureHasAReason) {
    Report report;
    const RFWindow window = report.window;
    // The call is made as the argument, so it has finished before the body reads its reason. Only
    // calls with a negative result for failure fit here; those that answer 0 or a pointer are
    // checked by hand.
    const auto reason = [](int64_t result) {
        EXPECT_LT(result, 0);
        return ShrToUtf8(rfGetFailure());
    };
    const std::string unknown = "Expression is not valid. Nothing is called \"peple\"; did you mean \"people\"?";
    EXPECT_EQ(reason(rfFind(window, u"people >", 1, 3)), "Expression is not valid. Something is missing at its end.");
    EXPECT_EQ(reason(rfFind(window, u"peple = 3", 1, 3)), unknown);
    EXPECT_EQ(reason(rfSetFilter(window, u"peple = 3")), unknown);
    // No vendor or database is set yet, so the retrieval cannot start. Only the first 33
    // characters are compared, the stable start of the message.
    EXPECT_EQ(reason(rfRetrieve(window, nullptr, 0)).substr(0, 33), "Database transaction information ");
    rfSetDBvendor(window, u"SQLite");
    rfSetDBdatabase(window, u"/nowhere/at.all");
    EXPECT_EQ(reason(rfRetrieve(window, nullptr, 0)),
              "Cannot connect!\r\n\r\n/nowhere/at.all: unable to open database file");
    // These saves fail because the directory /nowhere does not exist; the test relies on its
    // absence.
    EXPECT_EQ(reason(rfSavePdf(window, u"/nowhere/at.pdf")),
              "The file /nowhere/at.pdf cannot be written: No such file or directory.");
    EXPECT_EQ(reason(rfSetItemString(window, 1, 9, u"")), "There is no such column.");
    rfModify(window, u"title.width=20"); // so that there is a warning, too
    EXPECT_EQ(reason(rfSavePictures(window, u"picture", 72)).substr(0, 30), "No picture can be written: the");
    EXPECT_EQ(reason(rfSaveAsAscii(window, u"/nowhere/at.txt", u"", u"", u"", 0)),
              "/nowhere/at.txt: No such file or directory");
    EXPECT_EQ(reason(rfSavePdf(12345, u"at.pdf")), "There is no such report, or no longer.");
    EXPECT_EQ(reason(rfSaveAsAscii(window, nullptr, u"", u"", u"", 0)), "No file is named.");
    EXPECT_EQ(reason(rfSaveData(u"/nowhere/at.kvr", window)), "/nowhere/at.kvr: there is no such file");
    // An unknown name gives 0, not a negative number, so the lambda above would fail on it. The
    // reason is set all the same.
    EXPECT_EQ(rfGetColumnNumber(window, u"peple"), 0);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "There is no column \"peple\".") << "a 0 that is no number";
    EXPECT_EQ(reason(rfRowCount(window, 9)), "Rows are primary, deleted or filtered: there is no other buffer.");
    EXPECT_EQ(reason(rfGetItemDouble(window, 3, 2, nullptr, RF_PRIMARY, 0)), "There is no place for the answer.");
    double value = 0;
    // A null item counts as a failure with a reason, although its row and column exist.
    EXPECT_EQ(reason(rfGetItemDouble(window, 3, 2, &value, RF_PRIMARY, 0)), "The item has no value.");
    EXPECT_EQ(reason(rfTransactionCommit(nullptr)), "There is no such transaction, or no longer.");
    EXPECT_EQ(reason(rfExprValidate(window, u"left(1, 2)")),
              "Expecting STRING expression. It is called like this: left(text, number).");
    EXPECT_EQ(reason(rfSetFilter(window, nullptr)), "Nobody gave a filter.");
    // Column 1 has no list at all, whereas column 2 has two entries, so 9 misses. The two cases
    // have different words.
    EXPECT_EQ(reason(rfGetColumnValueLength(window, 1, 1)), "The column has no list of values.");
    EXPECT_EQ(reason(rfGetColumnValueLength(window, 2, 9)), "The column's list of values has no such entry.");
    EXPECT_EQ(reason(rfGetColumnFormatLength(window, 3)), "Nothing shows the column.");
    EXPECT_EQ(reason(rfGetKvrDataVersion(u"/nowhere")), "The report file cannot be used.");
    EXPECT_EQ(reason(rfDBCancel(window)), "Nothing runs that could be ended.");
    EXPECT_EQ(reason(rfSaveAs(window, u"", RF_SAVE_ASK, RF_UTF8)), "No file was chosen.");
    EXPECT_EQ(reason(rfSendMessage(window, RFM_DELETEROW, 0, 99)), "There is no such row.");
    // The request holds only pointers to these arrays and travels as a number made from its own
    // address, so arrays and request must live until the message has been answered.
    char16_t file[300] = u"/nowhere/at.csv", other[300] = u"/nowhere/at.doc";
    // The ending chooses the reader: .csv is known, so the missing file is the reason, while .doc
    // is turned down for its ending.
    RFImportRequest request = {file, RF_IMPORT_BY_ENDING, 1, 0, 1, 0, 1};
    const auto import = [&] { return rfSendMessage(window, RFM_IMPORTFILE, 0, std::bit_cast<int64_t>(&request)); };
    EXPECT_EQ(reason(import()), "There is nothing to import, or it cannot be read.");
    request = {other, RF_IMPORT_BY_ENDING, 1, 0, 1, 0, 1};
    EXPECT_EQ(reason(import()), "Files with this ending cannot be imported.");
    // A vendor that is not known fails at connecting. The import that follows leaves a newer
    // reason, which the next check needs.
    rfSetDBvendor(window, u"Sqlit");
    EXPECT_EQ(reason(rfRetrieve(window, nullptr, 0)).substr(0, 15), "Cannot connect!");
    import();
    // The negative number here is the database's error code, an answer and not a refusal, so the
    // reason of the import stays.
    EXPECT_LT(rfGetDBError(window, nullptr, 0), 0);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "Files with this ending cannot be imported.") << "an answer is no failure";
    // A call that succeeds clears the reason.
    EXPECT_EQ(rfRowCount(window, RF_PRIMARY), 3);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "");
    // A thread that has made no call yet finds an empty reason.
    std::thread([] { EXPECT_EQ(ShrToUtf8(rfGetFailure()), ""); }).join();
}

// Hosts that show refusals in their own way have the words while they are asked. What they call then has reasons of its
// own, and changes nothing of what the first call says in the end.
TEST(Operations, TheHostIsToldWhyATextIsRefused) {
    Report report;
    std::vector<std::string> told;
    // Runs while RFM_ACCEPTTEXT is still being handled. Other events are passed over, so told
    // holds only what was heard at the refusal.
    report.during = [&](int event, const int64_t*) {
        if (event != RF_ITEM_REFUSED)
            return;
        told = {report.message(), ShrToUtf8(rfGetFailure())};
        // Fails on purpose, as there is no column 9. Its reason replaces the outer one for now,
        // and the check after the message shows that the outer words are back.
        EXPECT_LT(rfSetItemString(report.window, 1, 9, u""), 0);
        EXPECT_EQ(ShrToUtf8(rfGetFailure()), "There is no such column.");
    };
    // The rule looks at the typed text and not at the stored item, so 5000 is refused before it
    // reaches the column.
    rfSetColumnValidation(report.window, 2, u"number(gettext()) < 1000");
    // Whichever of the two answers the host gives, the text stays refused and the words are the
    // same.
    for (const int answer : {0, 1}) {
        report.answers[RF_ITEM_REFUSED] = answer;
        ASSERT_EQ(rfSetCurrentRowCol(report.window, 1, 2), 0);
        // Only puts the text into the edit field; the rule is applied when the message accepts it.
        rfSetCurrentText(report.window, u"5000");
        EXPECT_LT(report.send(RFM_ACCEPTTEXT), 0);
        const std::string words = "Item '5000' does not pass the validation test.";
        EXPECT_EQ(ShrToUtf8(rfGetFailure()), words);
        EXPECT_EQ(report.message(), words);
        EXPECT_EQ(told, std::vector<std::string>(2, words));
    }
}

// The exported functions give them as they are shown.
TEST(Operations, ScriptsReadComputedFieldsPlain) {
    // The delimiter rf is needed because the definition contains a parenthesis followed by a
    // quote, as in "paint(12)", which would end a plain raw string there.
    Report report(uR"rf(release 25; table(column=(type=long name=n dbname="n"))
compute(band=detail name=half x="0" y="0" width="9" height="9" expression="n / 2" format="#,##0.0;(#,##0.0)")
compute(band=detail name=isLow x="0" y="0" width="9" height="9" expression="n < 0" format="0")
compute(band=detail name=painted x="0" y="0" width="9" height="9" expression="paint(12)")
data(-6003, null))rf");
    ICV_RF_SemanticFunctions* const methods = CreateSemanticFunctions();
    ICV_RF_ExternalFunctions* const functions = CreateExternalFunctions();
    // Each value comes without its format: -6003 / 2 gives "-3001.5" and not "(3,001.5)", and the
    // comparison gives "true" although its format is "0".
    const std::pair<int16_t, const char*> cases[] = {{1001, "-3001.5"}, {1002, "true"}, {1003, "12"}, {1, "-6003"}};
    for (const auto& [column, wanted] : cases) {
        char16_t text[20] = {};
        // Starts at 1 so that the 0 expected below must have been written by the call.
        int32_t result = 1, length = 0;
        methods->slots->GetItemString(methods, report.instance, 1, column, text, 20, RF_PRIMARY, 0, &result);
        EXPECT_EQ(ShrToUtf8(text), wanted);
        EXPECT_EQ(result, 0);
        // The length leaves out the terminator: 7 for "-3001.5".
        functions->slots->GetItemTextLengthEx(functions, report.instance, 1, column, RF_PRIMARY, 0, &length);
        EXPECT_EQ(length, int32_t(std::string(wanted).size()));
    }
    // The same field read as it is shown, with the negative part of the format and its thousands
    // separator.
    EXPECT_EQ(report.item(1, 1001), "(3,001.5)");
    int32_t result = 0;
    // Without a buffer the call reports RF_UNKNOWN through its last argument, which is where this
    // table's functions put their result.
    methods->slots->GetItemString(methods, report.instance, 2, 1001, nullptr, 0, RF_PRIMARY, 0, &result);
    EXPECT_EQ(result, RF_UNKNOWN);
}

// Also of those that answer nothing but a report, a window or a text.
TEST(Operations, WhatIsNotMadeHasAReason) {
    // Takes no result, since these calls answer with a null pointer or 0 and the expected value
    // differs from call to call.
    const auto reason = [] { return ShrToUtf8(rfGetFailure()); };
    char16_t error[256] = {};
    EXPECT_EQ(rfCompile(u"release 25; tabel()", error, nullptr), nullptr);
    // The caller's buffer gets the first part of the message; the reason repeats it and adds the
    // sentence with the likely name. For an empty definition both are the same.
    EXPECT_EQ(reason(), ShrToUtf8(error) + " There is no statement \"tabel\"; did you mean \"table\"?");
    EXPECT_EQ(rfCompile(u"", error, nullptr), nullptr);
    EXPECT_EQ(reason(), "The definition is empty.");
    EXPECT_EQ(ShrToUtf8(error), "The definition is empty.");
    const char16_t* const library = u"/nowhere";
    EXPECT_EQ(rfLoadLibrary(&library, 1, u"at all", nullptr), nullptr);
    EXPECT_EQ(reason(), "There is no report \"at all\" in /nowhere.");

    Report report(u"release 25; table(column=(type=long name=a dbname=\"a\") retrieve=\"select a from t where a = :a\" "
                  u"arguments=((\"a\", number)))");
    // HostedReport has already made a window for this instance, and an instance takes only one.
    // The result is the handle 0.
    EXPECT_EQ(rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, report.instance), 0u);
    EXPECT_EQ(reason(), "The report has a window already.");
    char16_t* const answer = rfModify(report.window, u"nothing.color='1'");
    EXPECT_EQ(reason(), ShrToUtf8(answer) + " There is no object \"nothing\".");
    // The text from rfModify belongs to the caller and goes back through rfStgFree, after it has
    // been used in the comparison.
    rfStgFree(report.window, answer);
    // The select asks for :a and none is given. No database is set yet either, so the arguments
    // are looked at first.
    EXPECT_EQ(rfRetrieve(report.window, nullptr, 0), RF_FAILED);
    EXPECT_EQ(reason(), "The select needs arguments.");

    // For these two saves 0 means failure, unlike the many calls for which it means success.
    // Nothing can be created below /proc, even by root, so the paths fail for any user.
    EXPECT_EQ(rfSaveLibrary(report.instance, u"/proc/no/a.cvl", u"a"), 0);
    EXPECT_EQ(reason(), "/proc/no/a.cvl: there is no such library");
    EXPECT_EQ(rfSaveRfoFile(report.instance, u"/proc/no/a.rfo", u"a", 0), 0);
    EXPECT_EQ(reason(), "/proc/no/a.rfo: No such file or directory");
    rfSetDBvendor(report.window, u"SQLite");
    rfSetDBdatabase(report.window, u"/proc/no/a.db");
    // With the argument in place the retrieval gets as far as connecting, and the failure is then
    // of the kind that means there is no connection.
    const char16_t* const argument = u"1";
    EXPECT_EQ(rfRetrieve(report.window, &argument, 1), RF_FAILED);
    EXPECT_NE(reason().find("/proc/no/a.db: unable to open database file"), std::string::npos) << reason();
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_DISCONNECTED);
}

TEST(Operations, TextsGoInAsTheyComeOutInAnyRegion) {
    // Comma and point change places and dates start with the day. The texts below must still go in
    // and come out with a decimal point and with dates from year to day.
    const ShrSettingsOverride settings(u"[intl]\nsDecimal=,\nsThousand=.\nsShortDate=dd.mm.yyyy\n");
    const Report report(
        uR"(release 25; table(column=(type=number name=a dbname="a") column=(type=decimal(2) name=b dbname="b")
        column=(type=real name=c dbname="c") column=(type=date name=d dbname="d") column=(type=datetime name=e dbname="e")
        column=(type=time name=f dbname="f") column=(type=char(20) name=g dbname="g"))
        compute(band=detail name=h expression="a * 2" format="0.00" x="0" y="0" width="9" height="9") data(null, null, null, null, null, null, null))");
    // A null pointer stands for a null item but also for a failed call, and both come out as
    // "null" here. The text is copied first, because it is released before the lambda returns.
    const auto read = [&](int16_t column) {
        char16_t* const text = rfGetItemText(report.window, 1, column, RF_PRIMARY, 0);
        const std::string copy = text ? ShrToUtf8(text) : "null";
        rfStgFree(report.window, text);
        return copy;
    };
    // One text for each column, in the order of the table. The last is plain text for a char
    // column, so its blanks and comma must survive untouched.
    constexpr const char16_t* kTexts[] = {u"1234.567", u"-1999.9", u"0.1", u"2026-02-01", u"2026-02-01 08:30:00.000250",
                                          u"08:30:15", u" 1,5 "};
    // Each column starts out null, takes its text and must give back the very same characters.
    for (int16_t column = 1; column <= 7; ++column) {
        const char16_t* const text = kTexts[column - 1];
        EXPECT_EQ(read(column), "null");
        EXPECT_EQ(rfSetItemText(report.window, 1, column, text), 0) << column;
        EXPECT_EQ(read(column), ShrToUtf8(text));
    }
    // 1234.567 * 2, with neither the two places of the format "0.00" nor the region's comma.
    EXPECT_EQ(read(1001), "2469.134");
    EXPECT_EQ(rfSetItemText(report.window, 1, 1, u"much"), RF_WRONG_TYPE);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_RULE);
    // A date written in the region's order is understood as well: 1.2.2026 is the first of
    // February. It is read back in the fixed form, with midnight as the time the text did not
    // name.
    EXPECT_EQ(rfSetItemText(report.window, 1, 5, u"1.2.2026"), 0);
    EXPECT_EQ(read(5), "2026-02-01 00:00:00");
    // A null pointer sets the item to null.
    EXPECT_EQ(rfSetItemText(report.window, 1, 4, nullptr), 0);
    EXPECT_EQ(read(4), "null");
    // Null again, but this time the row is missing; the reason tells it from a null item.
    EXPECT_EQ(rfGetItemText(report.window, 2, 1, RF_PRIMARY, 0), nullptr);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "There is no such row.");
}

TEST(Operations, DecimalsTravelExactly) {
    Report report;
    RFDecimalValue area;
    // Takes 2.5 from row 2 and stores it over the 1.25 of row 1 without passing through text or a
    // double.
    EXPECT_EQ(rfGetItemDecimal(report.window, 2, 3, &area, RF_PRIMARY, 0), 0);
    EXPECT_EQ(rfSetItemDecimal(report.window, 1, 3, &area), 0);
    char16_t* text = nullptr;
    // The call allocates the text, and the test must release it. Comparing three characters leaves
    // open whether zeros follow, as in "2.50".
    EXPECT_EQ(rfGetItemStringEx(report.window, 1, 3, &text, 0, RF_PRIMARY, 0), 0);
    ASSERT_NE(text, nullptr);
    EXPECT_EQ(std::u16string(text).substr(0, 3), u"2.5");
    rfStgFree(report.window, text);
}

TEST(Operations, ItemsTellHowMuchRoomTheyNeed) {
    Report report;
    const auto length = [&](int row, int column) {
        return rfGetItemLengthLong(report.window, row, int16_t(column), RF_PRIMARY, 0);
    };
    // For a char column this is the length of the present text without a terminator; for numbers
    // it is the size of the value.
    EXPECT_EQ(length(1, 1), 4);
    EXPECT_EQ(length(1, 2), 4) << "the bytes of the number, not its digits";
    EXPECT_EQ(length(3, 3), 16) << "also when it is null";
    EXPECT_EQ(length(4, 1), RF_UNKNOWN);
    EXPECT_EQ(length(1, 9), RF_NO_COLUMN);
    EXPECT_EQ(length(1, 1002), RF_NO_COLUMN);
    // Region in row 1 is null from here on. The computed fields below still report their full
    // room, because theirs comes from the expression and not from the value in the row.
    rfSetItemString(report.window, 1, 1, nullptr);
    EXPECT_EQ(length(1, 1), 0);

    // The room is worked out from the parts of the expression. Region is char(10), so 11; joining
    // adds up, with 2 for the literal and 255 for a number turned into text. A constant length
    // limits left to 3, but one taken from a column leaves 255. Replace adds its new text, 11 + 3,
    // and if takes the longer branch, 4 for 'many'.
    const std::pair<const char16_t*, int> kFields[] = {
        {u"people * 2", 8},
        {u"area", 16},
        {u"people > 2", 6},
        {u"region", 11}, // with the terminator
        {u"upper(region) + ': ' + string(people)", 11 + 2 + 255},
        {u"left(region, 3)", 3},
        {u"left(region, people)", 255},
        {u"replace(region, 1, 2, 'abc')", 14},
        {u"if(people > 2, 'many', 'few')", 4},
        {u"fill(region, 30000)", 32000},
        {u"max(region for all)", 11},
        {u"dayname(today())", 10},
    };
    // Each round gives the same field a new expression, and an empty answer from modify shows that
    // it was accepted before the length is asked for.
    for (const auto& [expression, expected] : kFields) {
        EXPECT_EQ(report.modify((u"twice.expression=\"" + std::u16string(expression) + u"\"").c_str()), "");
        EXPECT_EQ(length(1, 1001), expected) << ShrToUtf8(expression);
    }
}

TEST(Operations, FieldsOfTextsWithoutLimitNeedTheUsualRoom) {
    const Report report(uR"(release 25; table(column=(type=char(1) name=mark dbname="mark")
        column=(type=char(0) name=note dbname="note")) detail(height=10)
        compute(band=detail name=a x="0" y="0" width="9" height="9" expression="mark")
        compute(band=detail name=b x="9" y="0" width="9" height="9" expression="note") data("x", "long"))");
    // One character and the terminator. The char(0) column has no limit to go by and falls back to
    // 255.
    EXPECT_EQ(rfGetItemLengthLong(report.window, 1, 1001, RF_PRIMARY, 0), 2);
    EXPECT_EQ(rfGetItemLengthLong(report.window, 1, 1002, RF_PRIMARY, 0), 255);
}

TEST(Operations, FormatsAndRulesThatDoNotCompileChangeNothing) {
    Report report;
    const RFWindow window = report.window;
    char16_t text[40] = {};
    // The quotes and the tilde come back exactly as given, and the length counts these 10
    // characters without a terminator.
    EXPECT_EQ(rfSetColumnFormat(window, 2, u"0.00 \"~'x\""), 0);
    EXPECT_EQ(rfGetColumnFormat(window, 2, text, 40), 0);
    EXPECT_EQ(std::u16string(text), u"0.00 \"~'x\"");
    EXPECT_EQ(rfGetColumnFormatLength(window, 2), 10);

    EXPECT_EQ(rfSetColumnValidation(window, 2, u"people > 5"), 0);
    // The half expression is refused and the rule before it stays, as its length of 10 for "people
    // > 5" shows. An empty text, in contrast, removes the rule.
    EXPECT_EQ(rfSetColumnValidation(window, 2, u"people >"), RF_NO_EXPRESSION);
    EXPECT_EQ(rfGetColumnValidationLength(window, 2), 10);
    EXPECT_EQ(rfSetColumnValidation(window, 2, u""), 0);
    EXPECT_EQ(rfGetColumnValidationLength(window, 2), 0);

    // Three kinds of refusal: the column does not exist, it exists but no object carries a format
    // for it, or the buffer is missing or has a negative size.
    EXPECT_EQ(rfGetColumnFormat(window, 99, text, 40), RF_NO_COLUMN);
    EXPECT_EQ(rfGetColumnFormat(window, 3, text, 40), RF_WRONG_TYPE) << "nothing shows this column";
    EXPECT_EQ(rfGetColumnFormat(window, 2, nullptr, 40), RF_UNKNOWN);
    EXPECT_EQ(rfGetColumnFormat(window, 2, text, -3), RF_UNKNOWN);
}

TEST(Operations, ListsOfValues) {
    Report report;
    const RFWindow window = report.window;
    char16_t text[40] = {};
    // An entry is the shown text, a tab and the stored value. Entries count from 1, and a position
    // far beyond the end appends, so with two entries in the definition this becomes number 3.
    EXPECT_EQ(rfSetColumnValue(window, 2, u"n/a\t-1", 1000), 0) << "is added behind the last";
    EXPECT_EQ(rfGetColumnValue(window, 2, text, 40, 3), 0);
    EXPECT_EQ(std::u16string(text), u"n/a\t-1");
    EXPECT_EQ(rfGetColumnValueLength(window, 2, 3), 6);
    EXPECT_EQ(rfGetColumnValue(window, 2, text, 40, 4), RF_NO_CODE);
    // Position 0 is before the first entry and is refused; only positions behind the end append.
    EXPECT_EQ(rfSetColumnValue(window, 2, u"x", 0), RF_NO_CODE);

    EXPECT_EQ(rfResetColumnValues(window, 2), 0);
    // With the list gone the column is of the wrong kind for the question, which is a different
    // result from a missing entry. The buffer is emptied even though the call fails.
    EXPECT_EQ(rfGetColumnValue(window, 2, text, 40, 1), RF_WRONG_TYPE);
    EXPECT_EQ(std::u16string(text), u"");
    EXPECT_EQ(rfResetColumnValues(window, 2), RF_WRONG_TYPE);
}

TEST(Operations, GroupChanges) {
    Report report;
    EXPECT_EQ(rfGroupCalc(report.window), 0);
    // Region changes from east to west at row 3. A start before the first row finds row 1, and one
    // behind the last row finds nothing, which is 0.
    EXPECT_EQ(rfFindGroupChange(report.window, 2, 1), 3);
    EXPECT_EQ(rfFindGroupChange(report.window, -8, 0), 1);
    EXPECT_EQ(rfFindGroupChange(report.window, 90000, 1), 0);
}

TEST(Operations, ObjectsMoveBetweenBands) {
    Report report;
    // The first element names std::pair because a loop over a braced list needs one typed element
    // to deduce the others from. Object and band names are taken in any case, and the band is
    // described in small letters.
    for (const auto& [given, band] :
         {std::pair{u"FOOTER", "footer"}, {u"Trailer.1", "trailer.1"}, {u"foreground", "foreground"}}) {
        EXPECT_EQ(rfPosition(report.window, u"TITLE", given, 1), 0);
        EXPECT_EQ(report.describe(u"title.band"), band);
    }
    // A band that is not known still gives 0, while an unknown object or a null name gives
    // RF_UNKNOWN.
    EXPECT_EQ(rfPosition(report.window, u"title", u"nowhere", 1), 0);
    EXPECT_EQ(rfPosition(report.window, u"nothing", u"detail", 0), RF_UNKNOWN);
    EXPECT_EQ(rfPosition(report.window, nullptr, nullptr, 0), RF_UNKNOWN);
}

TEST(Operations, OnlyReportsWithADatabaseTakeALogin) {
    Report report;
    // Just large enough: the six letters of the vendor and the terminator.
    char16_t text[7] = {};
    EXPECT_EQ(rfSetDBvendor(report.window, u"SQLite"), 0);
    EXPECT_EQ(rfGetDBvendor(report.window, text, 7), 0);
    EXPECT_EQ(text, std::u16string(u"SQLite"));
    // This definition has no select, so there is nothing to log in for, and setting or asking for
    // a vendor is refused.
    Report plain(u"release 25; table(column=(type=long name=a dbname=\"a\"))");
    EXPECT_EQ(rfSetDBvendor(plain.window, u"SQLite"), RF_UNKNOWN);
    EXPECT_EQ(rfGetDBvendorLength(plain.window), RF_UNKNOWN);
}

// Keeps what events brought and answers as it was told.
struct Host {
    std::vector<std::pair<int, int64_t>> events; // with the first argument
    // The number of the event that hear answers with 1, which stops the action. The tests set it
    // to 0 to let everything pass.
    int refused = 0;
    // Works once: hear clears it before it starts the inner move.
    bool nests = false;
    // A copy of the statement, so that it can be examined after the preview is over.
    std::u16string statement;
};
// Global because hear is a plain function and can capture nothing. The tests share it, and the
// constructor of Events resets it.
Host host;

int64_t hear(RFWindow window, uint32_t message, uint32_t event, RFWindow, void*, RFInstance* instance) {
    EXPECT_EQ(message, 273u);
    EXPECT_EQ(rfGetProgram(window), instance);
    // The upper 16 bits hold the number of the event.
    const int number = int(event >> 16);
    const int64_t* arguments = rfGetNotifyArgs(window, nullptr);
    host.events.emplace_back(number, arguments[0]);
    // The answer goes in through rfSetRC; the value returned at the end has no effect.
    if (number == host.refused)
        rfSetRC(window, 1, nullptr);
    if (host.nests && number == RF_ROW_FOCUS_CHANGING) {
        // Must be cleared before the move below. That move raises RF_ROW_FOCUS_CHANGING again, and
        // hear would otherwise call itself without end.
        host.nests = false;
        rfSetCurrentRowCol(window, 3, 0); // raises events of its own
        // The outer event asked for row 2. Its arguments must still say so after the inner events
        // had arguments of their own.
        EXPECT_EQ(arguments[1], 2);
    }
    if (number == RF_SQL_PREVIEW) {
        // Arguments are 64-bit numbers, and this one is the address of the statement.
        host.statement = std::bit_cast<const char16_t*>(arguments[2]);
        EXPECT_EQ(std::u16string(rfSQLGetSyntax(window)), host.statement);
        // Takes effect during the preview only: the retrieval then runs this text in place of the
        // report's select.
        EXPECT_EQ(rfSQLSetSyntax(window, u"select 'north', 7, 1.5"), 0);
        // This preview belongs to a retrieval, so there is no row being updated to ask for.
        EXPECT_EQ(rfUpdateSQLGetRow(window), RF_UNKNOWN);
    }
    return 77; // does not count as the answer
}

struct Events : testing::Test {
    // The report is already built when this body runs, although it is declared last. The move to
    // row 1 gives a known starting point, and the events it raises are cleared afterwards so that
    // tests see only their own.
    Events() {
        host = {};
        rfSetEventFlags(report.window, ~0u, ~0u, nullptr);
        DS_SetNotifyFunc(report.instance, hear);
        rfSetCurrentRowCol(report.window, 1, 0);
        host.events.clear();
    }
    int row() {
        int32_t row = 0;
        int16_t column = 0;
        rfGetCurrentRowCol(report.window, &row, &column);
        return row;
    }
    Report report;
};

TEST_F(Events, TheHostMayKeepTheCurrentRow) {
    host.refused = RF_ROW_FOCUS_CHANGING;
    // A refused move is no failure: the call gives 0 and only the row shows that nothing happened.
    // A host must therefore ask for the row afterwards.
    EXPECT_EQ(rfSetCurrentRowCol(report.window, 2, 0), 0);
    EXPECT_EQ(row(), 1);
    host.refused = 0;
    EXPECT_EQ(rfSetCurrentRowCol(report.window, 2, 2), 0);
    EXPECT_EQ(row(), 2);
    EXPECT_EQ(rfGetCurrentCol(report.window, 0), 2);
    // The first argument is the row being left for the changing event and the new row for the
    // changed one. The first entry is from the refused attempt, which raised nothing further.
    const std::vector<std::pair<int, int64_t>> expected = {
        {RF_ROW_FOCUS_CHANGING, 1}, {RF_ROW_FOCUS_CHANGING, 1}, {RF_ROW_FOCUS_CHANGED, 2}, {RF_ITEM_FOCUS_CHANGED, 2}};
    EXPECT_EQ(host.events, expected);
    EXPECT_EQ(rfSetCurrentRowCol(report.window, 9, 0), RF_FAILED);
    EXPECT_EQ(rfSetCurrentRowCol(report.window, 1, 77), RF_NO_COLUMN);
    EXPECT_EQ(rfSetCurrentRowCol(report.window, 1, 3), RF_WRONG_TYPE) << "nothing to go to";
}

TEST_F(Events, WhatTheHostStopsIsCancelled) {
    // No database is set, yet the result is the refusal, so the host is asked before any login is
    // tried.
    host.refused = RF_RETRIEVE_START;
    EXPECT_EQ(rfRetrieve(report.window, nullptr, 0), RF_REFUSED);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_CANCELLED);
    // Null from rfModify means success. The definition names no table to update, so one is given
    // before the update is tried.
    EXPECT_EQ(rfModify(report.window, u"rowframe.table.updatetable='cities'"), nullptr);
    host.refused = RF_UPDATE_START;
    EXPECT_EQ(rfUpdate(report.window), RF_REFUSED);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_CANCELLED);
}

TEST_F(Events, AnEventInsideAnotherLeavesItsArgumentsAndAnswer) {
    host.nests = true;
    host.refused = 0;
    // From row 1 towards 2, the host moves to 3 in between; the outer move then still ends in row
    // 2.
    rfSetCurrentRowCol(report.window, 2, 0);
    EXPECT_EQ(row(), 2);
    // Once no event is running, the arguments of the report read as zeros.
    const int64_t* arguments = rfGetNotifyArgs(0, report.instance);
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ(arguments[i], 0);
}

TEST_F(Events, TheHostReplacesAStatement) {
    rfSetDBvendor(report.window, u"SQLite");
    // A new database in memory is empty, so the report's own select from cities could not work
    // there. The one row must come from the statement hear puts in, with one value for each of the
    // three columns.
    rfSetDBdatabase(report.window, u":memory:");
    EXPECT_EQ(rfRetrieve(report.window, nullptr, 0), 1);
    EXPECT_EQ(host.statement.substr(0, 6), u"select");
    EXPECT_EQ(rfFind(report.window, u"region = 'north'", 1, 1), 1);
    // After the retrieval there is no statement to read or replace; both calls work only during
    // the preview.
    EXPECT_EQ(rfSQLGetSyntax(report.window), nullptr);
    EXPECT_EQ(rfSQLSetSyntax(report.window, u"select 1"), RF_UNKNOWN);
}

TEST(Messages, DriveAReport) {
    Report report;
    const auto send = [&](uint32_t message, int64_t first = 0, int64_t second = 0) {
        return rfSendMessage(report.window, message, first, second);
    };
    // Names without a number count on from the one before: setFilter is 1311, insertRow 1312,
    // getRow 1313 and nextRow 1316. Inserting a name in between would shift those that follow.
    enum { deleteRow = 1307, filter = 1310, setFilter, insertRow, getRow, goToRow = 1315, nextRow, rowCount = 1320 };
    enum { modified = 1323, select = 1333, nextSelected = 1334, isSelected = 1337, border = 1343, setBorder };
    EXPECT_EQ(send(rowCount), 3);
    // The answer is the first row in view and not the row gone to, which getRow gives further
    // down.
    EXPECT_EQ(send(goToRow, 0, 2), 1) << "the first row in view";
    EXPECT_EQ(send(nextRow), 1);
    EXPECT_EQ(send(nextRow), 1) << "stays in the last row";
    EXPECT_EQ(send(getRow), 3);
    EXPECT_EQ(send(select, 1, 2), 0);
    // The search starts behind the given row, so 0 finds row 2, and starting from 2 finds no other
    // and gives 0.
    EXPECT_EQ(send(nextSelected), 2);
    EXPECT_EQ(send(nextSelected, 0, 2), 0);
    EXPECT_EQ(send(isSelected, 0, 99), -1);
    EXPECT_EQ(send(select, 1, 99), -1);
    EXPECT_EQ(send(setBorder, 2, 5), 0);
    EXPECT_EQ(send(border, 2), 5);
    EXPECT_EQ(send(setBorder, 2, 7), RF_UNKNOWN);
    EXPECT_EQ(send(setBorder, INT64_MAX, 1), RF_NO_COLUMN);
    const char16_t* condition = u"people > 500";
    // Setting the filter only stores it; the next message applies it. Of 100, 900 and null only
    // 900 passes, which leaves one row.
    EXPECT_EQ(send(setFilter, 0, std::bit_cast<int64_t>(condition)), 0);
    send(filter);
    EXPECT_EQ(send(rowCount), 1);
    EXPECT_EQ(send(modified), 0);
    // A message that is not known and a window that does not exist are both answered with 0.
    EXPECT_EQ(send(4711), 0);
    EXPECT_EQ(rfSendMessage(999999, rowCount, 0, 0), 0);
}

TEST(Log, ReachesTheHost) {
    // Static so that the lambda can use it without capturing, since only a lambda without captures
    // converts to a plain function pointer. It also outlives the test, after which the function
    // stays installed.
    static std::vector<std::pair<int32_t, std::u16string>> lines;
    rfInitLog(nullptr);
    rfInitLog([](int32_t severity, const char16_t* text) { lines.emplace_back(severity, text); });
    ShrLog(ShrLogSeverity::error, u"The disk is full.");
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0], std::pair(2, std::u16string(u"The disk is full.")));

    // Among the lines of many reports and databases
    const RFLogin login = {u"SQLite", u"/proc/no/a.db"};
    RFTransaction* const transaction = rfCreateTransaction(&login);
    EXPECT_EQ(rfTransactionConnect(transaction), RF_FAILED);
    // The log line starts with the database to tell many apart; the reason for the host leaves
    // that prefix out.
    EXPECT_EQ(ShrToUtf8(lines.back().second),
              "/proc/no/a.db: The login failed: /proc/no/a.db: unable to open database file");
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "/proc/no/a.db: unable to open database file");
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_DISCONNECTED);
    const Report report(u"release 25; table(column=(type=long name=a dbname=\"a\") retrieve=\"select a from t\" "
                        u"update=\"orders\")");
    rfSetTrans(report.window, transaction);
    EXPECT_EQ(rfRetrieve(report.window, nullptr, 0), RF_FAILED);
    // For a report the line begins with the table it updates, then the database.
    EXPECT_THAT(ShrToUtf8(lines.back().second), testing::StartsWith("orders, /proc/no/a.db: "));
    rfFreeTransaction(transaction);
}

// Such a number would be another one in the database.
TEST(Operations, NumbersThatDoNotFitAreRefused) {
    const Report report(u"release 25; table(column=(type=long name=a dbname=\"a\") column=(type=ulong name=b "
                        u"dbname=\"b\")) data(1, 2)");
    const int32_t minus = -1;
    // Fits an unsigned 32-bit number but not a signed one, which ends at 2147483647.
    const uint32_t large = 3000000000;
    const double negative = -1;
    EXPECT_EQ(rfSetItemLong(report.window, 1, 2, &minus), RF_WRONG_TYPE);
    EXPECT_EQ(rfSetItemDouble(report.window, 1, 2, &negative), RF_WRONG_TYPE);
    EXPECT_EQ(rfSetItemText(report.window, 1, 2, u"-1"), RF_WRONG_TYPE);
    // The point is a decimal point, and a long has no room for a fraction.
    EXPECT_EQ(rfSetItemText(report.window, 1, 1, u"1.005"), RF_WRONG_TYPE) << "and no thousand and five";
    EXPECT_EQ(rfSetItemULong(report.window, 1, 1, &large), RF_WRONG_TYPE);
    RFHostValue first = {.long_integer = 1, .form = RF_FORM_LONG, .type = RF_TYPE_LONG};
    // Points at first itself, not at the copy in path, so first must live until the call has
    // ended.
    RFHostArray rows = {.items = &first, .count = 1, .first = 1, .dimensions = 1};
    RFHostValue path[] = {{.pointer = rfCreateObjectStorage(report.window, nullptr, nullptr), .type = RF_TYPE_OBJECT},
                          {.text = u"b", .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT},
                          first,
                          {.array = &rows, .form = RF_FORM_ARRAY, .type = RF_TYPE_ANY},
                          {.long_integer = -1, .form = RF_FORM_LONG, .type = RF_TYPE_LONG}};
    RFCall call = {.arguments = path, .count = 5};
    // The call itself gives 0; what went wrong is in call.error, so checking the result alone
    // would miss the refusal.
    EXPECT_EQ(rfSetPropertyItem(&call), 0);
    EXPECT_EQ(call.error, RF_ERROR_TYPE);
    // The storage made for the first argument is released through the same call, before the call
    // is ended.
    rfDestroyObjectStorage(&call);
    rfEndCall(&call);
    // Both items joined as text: still 1 and 2, so none of the refused calls stored anything.
    EXPECT_EQ(report.item(1, 1) + report.item(1, 2), "12");
    // The same two numbers are accepted where the type has room for them.
    EXPECT_EQ(rfSetItemULong(report.window, 1, 2, &large), 0);
    EXPECT_EQ(rfSetItemLong(report.window, 1, 1, &minus), 0);
    EXPECT_EQ(report.item(1, 1), "-1");
}

TEST(Operations, HandlesThatNameNoReportChangeNothing) {
    int32_t row = 5;
    int16_t column = 6;
    int32_t point[2] = {1, 2};
    // 0 is no window at all, and the other is a handle that was never given out. The row and
    // column from above must keep their 5 and 6.
    for (RFWindow window : {0u, 4000000000u}) {
        EXPECT_EQ(rfGetCurrentRowCol(window, &row, &column), RF_UNKNOWN);
        EXPECT_EQ(rfClientToObject(window, u"title", point, 1), RF_UNKNOWN);
        EXPECT_EQ(rfGetRowColUnderPoint(window, 1, 1, &row, &column), 0);
        EXPECT_EQ(rfGetNotifyArgs(window, nullptr), nullptr);
        EXPECT_EQ(rfSetColumnFormat(window, 1, u"0"), RF_UNKNOWN);
        EXPECT_EQ(rfSetTrans(window, nullptr), RF_UNKNOWN);
        EXPECT_EQ(rfFindRequired(window, 0, &row, &column, nullptr, 0), RF_UNKNOWN);
    }
    EXPECT_EQ(row, 5);
    EXPECT_EQ(column, 6);
    Report report;
    // An object that is not found leaves the point as it was.
    EXPECT_EQ(rfClientToObject(report.window, u"nothing", point, 1), RF_NULL);
    EXPECT_EQ(point[0], 1);
    EXPECT_EQ(rfGetCurrentRowCol(report.window, nullptr, nullptr), RF_UNKNOWN);
    // Extreme widths and a missing text must neither overflow nor fail.
    EXPECT_EQ(rfFitColumn(report.window, 1, INT32_MAX, 0, nullptr), 0);
    EXPECT_EQ(rfFitColumn(report.window, 1, INT32_MIN, 0, u"wide"), 0);
    // Destroying the instance ends its window too, so the old handle no longer leads to an
    // instance.
    DS_Destroy(report.instance);
    EXPECT_EQ(rfGetProgram(report.window), nullptr);
}

} // namespace
