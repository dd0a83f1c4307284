/*
 * Compiles whole definitions from text and checks the tables, rows and error messages that come
 * out. rfCompile either returns an instance or fills the error string, and most checks rest on
 * that pair. The remaining tests load the compiler with a long chain of fields that depend on each
 * other, and with very long runs of a single character.
 */
#include "rf/api/assembly.h"

#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

namespace {

// Also checks the contract for each text it is given: there is no instance exactly when there is
// an error or the text is empty. An empty text yields neither.
std::string errorOf(std::u16string_view text) {
    std::u16string error;
    auto instance = rfCompile(text, error);
    EXPECT_EQ(instance == nullptr, !error.empty() || text.empty());
    return ShrToUtf8(error);
}

TEST(Compiler, ReadsTableAndStoredRows) {
    std::u16string error;
    auto instance = rfCompile(uR"(release 25;
table(column=(type=char(10) name=Name dbname="t.name") column=(type=long name=n dbname="t.n")
      column=(type=decimal(2) name=price dbname="price") column=(type=date name=day dbname="day"))
data("a", 1, 2.505, 2024-01-31, "b ~"q~"" null -3 null))",
                              error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    const RFColumnTable& table = *instance->columns;
    // Index 0 is no declared column, so four columns count as five and their numbers start at 1,
    // while rows start at 0. The eight values of data fill two rows of four, and 2.505 is rounded
    // to 2.51 in a decimal(2) column.
    ASSERT_EQ(table.count(), 5);
    EXPECT_EQ(table.columns[1].name, u"name");
    EXPECT_EQ(table.columns[1].length, 11u);
    EXPECT_EQ(table.numberOf(u"DAY"), 4);
    ASSERT_EQ(table.primary.rowCount(), 2);
    EXPECT_EQ(table.primary.item(0, 3).asText(), u"2.51");
    EXPECT_EQ(table.primary.item(0, 4).asText(), u"2024-01-31");
    EXPECT_EQ(table.primary.item(1, 1).asText(), u"b \"q\"");
    EXPECT_TRUE(table.primary.item(1, 2).isNull());
}

TEST(Compiler, SaysWhereAnErrorIs) {
    constexpr const char* kRelease = "Rowframe syntax has incorrect release number.";
    // The column in a message is where the scanner stopped, behind the word it could not use. In
    // "table(colour=1)" the word colour takes columns 7 to 12, so the error is at 13. Where the
    // table is missing altogether, the position is one past the end: 28 characters give column 29.
    struct {
        std::u16string_view text;
        std::string error;
    } cases[] = {
        {u"", ""},
        {u"table()", kRelease},
        {u"release 12.6; table()", ""},
        {u"release 17.00005; table()", ""},
        {u"release 15.00005; table()", kRelease},
        {u"release 14; table()", kRelease},
        {u"release 25 table()", kRelease},
        {u"$CVExportHeader\r\n$CVExportComments\r\nrelease 25; table()", ""},
        {u"$CVExportHeader\r\n$CVExportComments", kRelease},
        {u"release 25; combine() table()", ""},
        {u"release 25;\ntable(colour=1)", "Line 2  Column 13: incorrect syntax."},
        {u"release 25;\ntable(column=(type=long name=a))", "Line 2  Column 32: incorrect syntax."},
        {u"release 25;\ntable();", "Line 2  Column 8: incorrect syntax."},
        {u"release 25; detail[1](height=1) table()", "Line 1  Column 22: incorrect syntax."},
        {u"release 25; detail(height=1)", "Line 1  Column 29: incorrect syntax."},
        {u"release 25; rowframe(print.copies=32767) table()", ""},
        {u"release 25; rowframe(print.copies=70000) table()", "Line 1  Column 40: incorrect syntax."},
    };
    for (const auto& test : cases)
        EXPECT_EQ(errorOf(test.text), test.error) << ShrToUtf8(test.text);
}

// Each field names the next one, which is not known yet.
TEST(Compiler, ResolvesLongChainsOfFields) {
    constexpr int kFields = 500;
    std::u16string text = u"release 25; table(column=(type=long name=a dbname=\"a\")) data(5)\n";
    // The last field is a + 1, which is 6 for the stored 5, and each field before it adds one
    // more. f490 is ten steps before f500, so it gives 16.
    for (int i = 1; i <= kFields; ++i)
        text += u"compute(band=detail x=\"0\" y=\"0\" width=\"1\" height=\"1\" name=f" + ShrIntegerText(i) +
                u" expression=\"" + (i == kFields ? u"a" : u"f" + ShrIntegerText(i + 1)) + u" + 1\")\n";
    std::u16string error;
    auto instance = rfCompile(text, error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*instance, u"evaluate('f490', 1)")), "16");
}

// Whatever the text, there is a report or an error, and soon.
TEST(Compiler, SurvivesLongAndDeepTexts) {
    const std::u16string kStart = u"release 25; table(column=(type=long name=a dbname=\"a\")) ";
    const std::u16string kObject = u"compute(band=detail x=\"0\" y=\"0\" width=\"1\" height=\"1\" expression=\"";
    constexpr size_t kMany = 300'000;
    auto expectAnswer = [](const std::u16string& text) {
        std::u16string error;
        auto instance = rfCompile(text, error);
        // Passes only if exactly one of the two is there, an instance or an error.
        EXPECT_NE(instance == nullptr, error.empty());
    };
    // Each character is repeated in plain text, in an open statement, in a quoted value and in an
    // expression, so runs of parentheses or minus signs also reach the expression parser as deep
    // nesting.
    for (char16_t c : {u'(', u')', u'"', u'~', u'-', u'a', u'.', u'#', u'1', u' ', u'\0'}) {
        std::u16string many(kMany, c);
        expectAnswer(kStart + many);
        expectAnswer(kStart + u"text(" + many);
        expectAnswer(kStart + u"text(text=\"" + many + u"\")");
        expectAnswer(kStart + kObject + many + u"\")");
        expectAnswer(u"release 25; table(" + many);
        expectAnswer(u"release 25; table(column=" + many);
    }
}

} // namespace
