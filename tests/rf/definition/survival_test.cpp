// Every attribute of every class, at a value that is not its default, must survive being written and read again. The
// attributes come from the tables themselves, so a new one is tested as soon as it exists.
#include "rf/api/assembly.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

namespace {

// This function and the five below share one signature, so that a Class entry can name the object
// whose attribute table is walked.
const RFObject& report(const RFInstance& instance) {
    return *instance.report;
}
const RFObject& detail(const RFInstance& instance) {
    return *instance.report->detail;
}
const RFObject& firstHeader(const RFInstance& instance) {
    return *instance.report->headers.front();
}
const RFObject& firstGroup(const RFInstance& instance) {
    return *instance.report->groups.front();
}
const RFObject& table(const RFInstance& instance) {
    return *instance.report->table;
}
// Needs an object in the detail band, which is why the statements for objects all place theirs
// there. A tried value such as band=header is only written out and never looked up through this.
const RFObject& firstObject(const RFInstance& instance) {
    return *instance.report->detail->objects.front();
}

// One kind of object under test: where to find it in a compiled report, and the statements in
// which its attributes are tried.
struct Class {
    const RFObject& (*object)(const RFInstance&);
    // "%" is where the attribute goes. Some attributes only count beside others: one statement where it survives will
    // do.
    std::vector<std::u16string> statements;
    // The comparison at the end is exact, so an attribute listed here that does get written fails
    // the test just like an unlisted one that is lost.
    std::set<std::string> unwritten = {}; // these stay out of the text on purpose
};

constexpr std::u16string_view kPlace = u"band=detail x=\"1\" y=\"2\" width=\"3\" height=\"4\" ";

// An object statement with each of these beginnings.
std::vector<std::u16string> objects(std::u16string_view start, std::vector<std::u16string> others = {u""}) {
    // The bare statement goes to the end of the list. It is the one that gets the grid in front
    // below, and the one used as a fallback when another statement does not compile.
    others.push_back(u"");
    // Builds, for example, text(text="t" band=detail x="1" y="2" width="3" height="4" %) from the
    // start text(text="t" and an empty addition.
    for (std::u16string& statement : others)
        statement = std::u16string(start).append(u" ").append(kPlace).append(statement).append(u" %)");
    others.back().insert(0, u"rowframe(processing=1 rows_per_detail=4) "); // some count only in a grid
    return others;
}

const std::vector<Class>& classes() {
    const std::u16string kLinked = u"html.link=\"l\" height.autosize=yes";
    // Built on the first call and shared afterwards, so references to the entries stay valid. The
    // last statement of an entry has to compile with nothing in place of "%", because the test
    // falls back on it for the attribute table.
    static const std::vector<Class> all = {
        {detail, {u"detail(%)", u"rowframe(processing=7) detail(%)"}},
        {firstHeader, {u"header(%)", u"rowframe(processing=7) header(%)"}},
        {firstGroup, {u"group(level=1 %)", u"group(level=1 by=(\"a\") %)"}, {"level"}}, // numbered anew
        {report,
         {u"rowframe(%)", u"rowframe(processing=1 %)", u"rowframe(processing=2 %)", u"rowframe(processing=4 %)",
          u"rowframe(processing=7 %)", u"rowframe(print.columns=2 %)"},
         {"message.title", "nouserprompt", "print.preview", "richtext.initialfile"}},
        {table,
         {u"%", u"delete.type=SP insert.type=SP update.type=SP %", u"delete.type=WS insert.type=WS update.type=WS %"},
         {"data"}},
        {firstObject, objects(u"text(text=\"t\"", {u"", kLinked})},
        {firstObject, objects(u"column(id=1", {u"", kLinked, u"edit.limit=3", u"editmask.mask=\"#\"",
                                               u"editmask.spin=yes editmask.mask=\"#\"", u"radiobuttons.columns=1",
                                               u"ddlb.limit=3", u"inkedit.limit=3", u"richedit.limit=3",
                                               u"checkbox.text=\"\" checkbox.on=\"1\" checkbox.off=\"0\"",
                                               u"ddrf.name=n ddrf.displaycolumn=d ddrf.datacolumn=d"})},
        {firstObject, objects(u"compute(expression=\"1\"", {u"", kLinked})},
        {firstObject, objects(u"bitmap(filename=\"f\"", {u"", u"html.link=\"l\""})},
        {firstObject, objects(u"button(text=\"t\""), {"border"}},
        {firstObject, objects(u"groupbox(text=\"t\"")},
        {firstObject, {u"line(band=detail x1=\"1\" y1=\"2\" x2=\"3\" y2=\"4\" %)"}},
        {firstObject, objects(u"rectangle(")},
        {firstObject, objects(u"roundrectangle(")},
        {firstObject, objects(u"ellipse(")},
    };
    return all;
}

std::u16string definition(const Class& tested, const std::u16string& statement, std::u16string_view attribute) {
    // Gives the statements two columns to refer to: a for id=1 and for the group key, and b beside
    // it.
    std::u16string text = u"release 25;\ntable(column=(type=char(9) name=a dbname=\"a\")"
                          u" column=(type=long name=b dbname=\"b\") ";
    // Attributes of the table belong inside its brackets, so there the statement comes before the
    // closing one. Other statements follow the finished table.
    text += tested.object == table ? statement + u")" : u")\n" + statement;
    // Each statement needs a "%", since replace throws when find has found nothing. Only the first
    // one is replaced.
    return text.replace(text.find(u'%'), 1, attribute);
}

std::u16string written(const std::u16string& text) {
    std::u16string error;
    auto instance = rfCompile(text, error);
    // Text that does not compile gives an empty string. Callers use this both to pass over refused
    // values and to notice written text that can no longer be read.
    return instance ? rfSyntaxOf(*instance->report) : std::u16string();
}

// For attributes that take no simple value.
const std::map<std::u16string, std::u16string> kSpecialValues = {
    {u"arguments", u"((\"x\", datelist))"},
    {u"band", u"header"},
    {u"by", u"(\"a\" \"b\")"},
    {u"column", u"(type=date name=c dbname=\"c\")"},
    {u"html.linkargs", u"\"n='a + 1'\""},
    {u"slideup", u"allabove"},
    {u"webservice", u"(wsdl=\"w\")"},
};

std::vector<std::u16string> valuesFor(std::u16string_view name, const RFAttribute& attribute) {
    // A broad choice of values, so that one of them is likely to be accepted and to differ from
    // the default. Those that an attribute refuses cost nothing, because they are skipped later.
    // The quoted one holds an escaped quote, an escaped tilde and a backslash, to try the escaping
    // in both directions.
    std::vector<std::u16string> values = {u"\"7\"",         u"7",   u"3", u"2", u"1", u"0", u"yes", u"no",
                                          u"\"x ~\"~~\\\"", u"word"};
    for (const RFKeyword& keyword : attribute.words)
        values.emplace_back(keyword.word);
    // A name with this ending also matches "arguments" in the special values, so both forms of the
    // list are tried.
    if (name.ends_with(u".arguments"))
        values.push_back(u"((\"p\", COLUMN=(\"a\", ORIG, OUT)))");
    if (name.ends_with(u".type"))
        values.push_back(u"SP");
    if (name == u"data.storage")
        values.push_back(u"disk");
    // Names are compared by their ending, so one entry serves an attribute with or without a
    // prefix. An entry that matches too much only adds a value that may be refused.
    for (const auto& [end, value] : kSpecialValues)
        if (name.ends_with(end))
            values.push_back(value);
    return values;
}

// How many different texts the attribute leaves behind, each of which must read back as the same.
int countSurvivors(const Class& tested, const std::u16string& statement, std::u16string_view name,
                   const RFAttribute& attribute, const std::u16string& base) {
    int survivors = 0;
    for (const std::u16string& value : valuesFor(name, attribute)) {
        std::u16string text = written(definition(tested, statement, std::u16string(name) + u"=" + value));
        // Empty means that the value was refused. The same text as without the attribute means
        // that it was the default or was not written. Neither says anything about survival.
        if (text.empty() || text == base)
            continue;
        ++survivors;
        // The text is compiled and written once more and must not change. If it cannot be read,
        // the result is empty and the comparison fails too.
        EXPECT_EQ(ShrToUtf8(written(text)), ShrToUtf8(text)) << ShrToUtf8(name);
    }
    return survivors;
}

TEST(Attributes, SurviveTheTripThroughText) {
    for (const Class& tested : classes()) {
        SCOPED_TRACE(ShrToUtf8(tested.statements.back()));
        std::set<std::string> lost, survived;
        for (const std::u16string& statement : tested.statements) {
            std::u16string error;
            // This instance only supplies the attribute table, so it may come from another
            // statement of the same class.
            auto instance = rfCompile(definition(tested, statement, u""), error);
            if (!instance) // requires one of the attributes
                instance = rfCompile(definition(tested, tested.statements.back(), u""), error);
            ASSERT_TRUE(instance);
            // Empty when the statement does not compile without the attribute. Any value that does
            // compile then differs from it.
            std::u16string base = written(definition(tested, statement, u""));
            tested.object(*instance).attributes().forEachAttribute(
                [&](std::u16string_view name, const RFAttribute& attribute) {
                    // Attributes that cannot stand in a statement are left out, and one that has
                    // survived in an earlier statement is not tried again.
                    if (!attribute.inStatement || survived.contains(ShrToUtf8(name)))
                        return;
                    bool isThere = countSurvivors(tested, statement, name, attribute, base) > 0;
                    (isThere ? survived : lost).insert(ShrToUtf8(name));
                });
        }
        // A name may be lost in one statement and survive in a later one, such as an attribute
        // that counts only in a grid. One survival is enough, so these are taken off the list.
        for (const std::string& name : survived)
            lost.erase(name);
        // Both sets are ordered, so equal sets print alike, and a failure shows the names.
        EXPECT_EQ(testing::PrintToString(lost), testing::PrintToString(tested.unwritten));
    }
}

TEST(Attributes, ThatAreRequiredAreWrittenWithoutAValueToo) {
    std::u16string error;
    const auto instance = rfCompile(u"release 25; table(column=(type=blob name=a dbname='a')) inkpic(band=detail id=1 "
                                    u"name=sign table='t' keyclause='k' backimage='' x='1' y='1' width='9' height='9')",
                                    error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    // False is the good result here: the optional holds an error text only when a statement was
    // refused.
    EXPECT_FALSE(rfInstanceModify(*instance, u"sign.table='' sign.keyclause=''"));
    const std::u16string text = rfSyntaxOf(*instance->report);
    // If the writer left out the emptied attributes and the reader insisted on them, written would
    // return an empty string, which cannot equal the text.
    EXPECT_EQ(ShrToUtf8(written(text)), ShrToUtf8(text));
}

} // namespace
