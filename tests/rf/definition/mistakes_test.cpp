// What is told about mistakes, beyond the errors that hosts get.
#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

namespace {

// A definition without mistakes, from which the tests start. Its names and counts are part of the
// expected remarks: the two table columns give "but 2 of them", and region and amount are the
// names that get offered.
constexpr std::u16string_view kReport = uR"rf(release 25; header(height=90) detail(height=50)
table(column=(type=char(20) name=region dbname="region") column=(type=decimal(2) name=amount dbname="amount"))
text(name=title band=header text="Sales" x="0" y="0" width="90" height="90")
compute(name=total band=detail expression="sum(amount for all)" x="0" y="0" width="60" height="45")
column(name=region band=detail id=1 x="0" y="0" width="60" height="45"))rf";

// part is a piece of kReport, mistake is what takes its place, and remark is the whole text
// expected after withoutPlace, in UTF-8 as that function returns it.
struct Case {
    std::u16string_view part, mistake;
    std::string remark;
};

// Drops everything up to and including the first "incorrect syntax. ", so the tests do not depend
// on what is told before it. A reason without that phrase comes back whole, which is why the
// remark on the release number still begins with its error.
std::string withoutPlace(const std::u16string& reason) {
    const std::string text = ShrToUtf8(reason), known = "incorrect syntax. ";
    const size_t place = text.find(known);
    return place == text.npos ? text : text.substr(place + known.size());
}

TEST(Mistakes, OfDefinitionsTellTheMend) {
    // Some parts are long in order to hit the right place: height="45" alone would be found in the
    // compute first, so the case for the last field starts at id=1. A text without its closing
    // quote runs on to the next quote, as text="Sales x=" does, and the remark must still name the
    // attribute where it began.
    const Case cases[] = {
        {u"release 25;", u"",
         "Rowframe syntax has incorrect release number. A definition begins with \"release 25;\"."},
        {u"text(name", u"txet(name", "There is no statement \"txet\"; did you mean \"text\"?"},
        {u"text(name", u"label(name", "There is no statement \"label\"; did you mean \"text\"?"},
        {u"width=\"90\"", u"widht=\"90\"", "There is no attribute \"widht\" here; did you mean \"width\"?"},
        {u"name=amount", u"nmae=amount", "There is no attribute \"nmae\" here; did you mean \"name\"?"},
        {u" width=\"90\"", u"", "\"width\" is missing."},
        {u" band=header", u"", "\"band\" is missing."},
        {u" dbname=\"amount\"", u"", "\"dbname\" is missing."},
        {u" id=1", u"", "\"id\" is missing: the number of the table's column that is shown."},
        {u"id=1", u"id=9", "The table has no column 9, but 2 of them, counted from 1."},
        {u"band=header", u"band=haeder", "There is no band \"haeder\"; did you mean \"header\"?"},
        {u"band=header", u"band=header.1",
         "There is no band \"header.1\": the statement of its group must stand before this one."},
        {u"x=\"0\"", u"x=0", "\"x\" takes a value in quotes, not 0."},
        {u"height=90", u"height=\"90\"", "\"height\" takes a whole number without quotes, not \"90\"."},
        {u"\"Sales\"", u"\"Sales", "The text of \"text\" has no quote at its end."},
        {u"\"region\") column", u"\"region) column", "The text of \"dbname\" has no quote at its end."},
        {u"name=title", u"name=the-title", "A name with \"-\" stands in quotes."},
        {u"for all)\"", u"for all)", "The text of \"expression\" has no quote at its end."},
        {u"id=1 x=\"0\" y=\"0\" width=\"60\" height=\"45\"", u"id=1 x=\"0\" y=\"0\" width=\"60\" height=\"45",
         "The text of \"height\" has no quote at its end."},
        {u"height=\"45\")", u"height=\"45\"", "A \")\" is missing before \"column\"."},
        {u"y=\"0\" ", u"y=\"0\", ", "No comma stands between attributes."},
        {u"id=1 ", u"id=1, ", "No comma stands between attributes."},
        {u"dbname=\"region\")", u"dbname=\"region\"", "A \")\" is missing before \"column\"."},
        {u"\"Sales\"", u"\"Sales \"2026\"\"", "A quote within a text is written ~\"."},
        {u"\"Sales\"", u"\"Sales\",\"2026\"", "A quote within a text is written ~\"."},
        {u"dbname=\"region\")", u"dbname=\"region\"))", "One \")\" too many stands before \"column\"."},
        {u"header(height=90)", u"header(height=90))", "One \")\" too many stands here."},
        {u"id=1", u"id=1 values=\"A/B/\"",
         "\"values\" stands in the column of the table, column=(type=...), and not in the field."},
        {u"id=1", u"id=1 dbname=\"region\"",
         "\"dbname\" stands in the column of the table, column=(type=...), and not in the field."},
        {u"band=header", u"band=header[2]",
         "There is no band header[2]: its statement, header[2](height=...), must stand before."},
        {u"release 25;", u"release 25; rowframe(print.paper.size=A4)",
         "\"print.paper.size\" takes a whole number without quotes from 0 to 32000, not A4. 1 is letter, 9 A4."},
        {u"header(", u"// the title\nheader(",
         "A statement begins with its name, and nothing stands between statements."},
        {u"header(", u"group(level=1 by=(\"region\")) header(", "The table statement must stand before its groups."},
    };
    for (const auto& [part, mistake, remark] : cases) {
        std::u16string text(kReport), error;
        // The first occurrence is replaced, so band=header changes the title. A part that kReport
        // does not contain makes replace throw std::out_of_range, so an edit of the definition
        // must keep the parts intact.
        text.replace(text.find(part), part.size(), mistake);
        // The scope is opened before the call whose reason it gives, and anew for each case, so
        // that no remark is taken from the case before.
        const ShrReasonScope call;
        // error receives what hosts get and is not compared here; the advice is read from the
        // scope.
        EXPECT_FALSE(rfCompile(text, error)) << ShrToUtf8(mistake);
        EXPECT_EQ(withoutPlace(call.reason(u"")), remark);
    }
}

TEST(Mistakes, OfRequestsTellTheMend) {
    std::u16string error;
    // One instance takes all the requests, so a refused one must leave title and total in place
    // for those that follow.
    const auto instance = rfCompile(kReport, error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    // One wrong part is enough to refuse a request: title.x=9 is fine by itself, yet the remark is
    // about titel. The last two cases keep the first sentence of their error, as it lacks the
    // phrase that withoutPlace cuts at.
    const std::pair<std::u16string_view, std::string> changes[] = {
        {u"titel.text='x'", "There is no object \"titel\"; did you mean \"title\"?"},
        {u"title.x=9 titel.text='x'", "There is no object \"titel\"; did you mean \"title\"?"},
        {u"title.txet='x'", "\"title\" has no attribute \"txet\"; did you mean \"text\"?"},
        {u"title.text=Hello", "\"text\" takes a value in quotes, not Hello."},
        {u"title.band=detail", "\"band\" cannot be changed in a running report."},
        {u"header.height=9", "There is no object \"header\"; did you mean \"rowframe.header.height\"?"},
        {u"rowframe.unit=3", "\"rowframe\" has no attribute \"unit\"; did you mean \"units\"?"},
        {u"#9.color=3", "There is no column #9, but 2 of them, counted from 1."},
        {u"destroy titel", "There is no object \"titel\"; did you mean \"title\"?"},
        {u"create txet(name=a)", "There is no statement \"txet\"; did you mean \"text\"?"},
        {u"total.expression='sum(amuont for all)'",
         "Expecting NUMBER expression. Nothing is called \"amuont\"; did you mean \"amount\"?"},
        {u"total.expression='amount * 1,19'",
         "Expression is not valid. It cannot be read from \",19\" on; decimals stand behind a point."},
    };
    for (const auto& [change, remark] : changes) {
        const ShrReasonScope call;
        // The result holds an error on refusal and nothing on success, so true means here that the
        // change was refused.
        EXPECT_TRUE(rfInstanceModify(*instance, change));
        EXPECT_EQ(withoutPlace(call.reason(u"")), remark);
    }
    const ShrReasonScope call;
    // A describe that fails answers "!" and nothing more; why it failed is found in the scope.
    EXPECT_EQ(rfInstanceDescribe(*instance, u"title.txet"), u"!");
    EXPECT_EQ(ShrToUtf8(call.reason(u"")), "\"title\" has no attribute \"txet\"; did you mean \"text\"?");
}

TEST(Mistakes, OfExpressionsTellTheMend) {
    std::u16string error;
    const auto instance = rfCompile(kReport, error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    // Several expressions can be read up to a point, and the remark quotes the rest. In region =
    // 'O''Brien' the text ends after O, so the rest begins at 'Brien'. In amount == 3 the first
    // sign is already the comparison, so the rest begins at the second.
    const std::pair<std::u16string_view, std::string> cases[] = {
        {u"amuont * 2", "Nothing is called \"amuont\"; did you mean \"amount\"?"},
        {u"if(region = North, 1, 2)",
         "Nothing is called \"North\"; a text stands in quotes. There are region, amount."},
        {u"sume(amount for all)", "There is no function \"sume\"; did you mean \"sum\"?"},
        {u"round(amount)", "It is called like this: round(number, number)."},
        {u"amount > '3'", "A number stands before \">\", and a text behind it: only texts stand in quotes."},
        {u"today() > '1.3.2026'", "A date stands before \">\", and a text behind it: write a day as 2026-03-01."},
        {u"today() between 'a' and 'b'",
         "A date stands before \"between\", and a text behind it: write a day as 2026-03-01."},
        {u"region * 2", "A text stands before \"*\", and a number behind it."},
        {u"region like 'N%' and amount > 3",
         "Everything behind \"like\" is its pattern: put parentheses around the whole condition."},
        {u"amount = true", "Nothing is called \"true\"; it is the number 1."},
        {u"region = 'O''Brien'", "It cannot be read from \"'Brien'\" on; in a text, ~' is a quote."},
        {u"if(amount == 3, 1, 2)", "It cannot be read from \"= 3, 1, 2)\" on; a single \"=\" compares."},
        {u"if(amount = 3 && amount = 2, 1, 2)",
         "It cannot be read from \"&& amount = 2, 1, 2)\" on; \"and\" joins conditions."},
        {u"case(amount when > 3 then 1 else 2)", "A comparison begins with \"is\": when is > ..."},
        {u"region & ' '", "It cannot be read from \"& ' '\" on; \"+\" joins texts."},
        {u"'Page ' + page", "A function has parentheses: page()."},
        {u"region == 'North'", "It cannot be read from \"= 'North'\" on; a single \"=\" compares."},
    };
    for (const auto& [expression, remark] : cases) {
        const ShrReasonScope call;
        // The expression is set between double quotes, so the cases write their own texts in
        // single ones.
        EXPECT_EQ(rfInstanceDescribe(*instance, u"evaluate(\"" + std::u16string(expression) + u"\", 1)"), u"!");
        const std::string reason = ShrToUtf8(call.reason(u""));
        // The remark must follow an earlier sentence, hence the ". " before it. Other than in the
        // tests above, more text may come after it.
        EXPECT_NE(reason.find(". " + remark), reason.npos) << reason;
    }
}

} // namespace
