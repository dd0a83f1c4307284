// What a definition's author is told although it compiles: older definitions may rely on each of these.
#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/text.h"
#include "tests/support/logged.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

// The base report compiles without a doubt, and the tests below replace one part of it at a time.
// Its fields build on each other: gross feeds subtotal, subtotal feeds tax, and taxed adds the
// last two. That lets a case check that a group total is recognised through other fields, as in
// sum(taxed for all). Summing share or average for all rows is not doubted, although both use
// subtotal. The raw string needs the delimiter rf because expressions such as "sum(gross for group
// 1)" contain a parenthesis followed by a quote.
constexpr std::u16string_view kReport = uR"rf(release 25; detail(height=50) summary(height=50)
table(column=(type=char(20) name=region dbname="region" initial="none")
      column=(type=decimal(2) name=amount dbname="amount" validation="real(gettext()) > 0")
      column=(type=date name=sold dbname="sold" initial="today") arguments=(("since", date)))
group(level=1 by=("region") sort="sum(amount for group 1) d" trailer.height=50)
column(name=amount band=detail id=2 format="#,##0.00" x="0" y="0" width="60" height="45")
column(name=sold band=detail id=3 format="d mmm yyyy" x="60" y="0" width="60" height="45")
compute(name=gross band=detail expression="amount * 1.2" format="#,0;[red]-0" x="0" y="0" width="60" height="45")
compute(name=subtotal band=trailer.1 expression="sum(gross for group 1)" x="0" y="0" width="60" height="45")
compute(name=average band=detail expression="subtotal / count(gross for group 1)" x="0" y="0" width="60" height="45")
compute(name=tax band=trailer.1 expression="subtotal * 0.2" x="0" y="0" width="60" height="45")
compute(name=taxed band=trailer.1 expression="subtotal + tax" x="0" y="0" width="60" height="45")
compute(name=share band=detail expression="gross / subtotal" x="0" y="0" width="60" height="45")
compute(name=total band=summary expression="sum(gross for all) + sum(share for all) + sum(average for all)"
  x="0" y="0" width="60" height="45")
graph(name=chart band=summary category="region" values="sum(gross for graph)" x="0" y="0" width="60" height="45"
  values.dispattr.format="#,##0")
sparse(names="sold"))rf";

// Compiles the text and returns what was logged meanwhile. The compilation has to succeed even for
// a doubtful text, because a doubt is only told and must not turn into an error.
std::string toldOf(std::u16string text) {
    std::u16string error;
    // Drops what earlier code has logged, so that the result belongs to this compilation alone.
    takeLogged();
    EXPECT_TRUE(rfCompile(text, error)) << ShrToUtf8(error);
    return takeLogged();
}

TEST(Doubts, AreToldWithTheMend) {
    // Each case names a part of kReport, what replaces it, and a piece of the expected message. In
    // values, "~t" stands between a word and its code and "/" ends a choice, so "n/a~tN/" is read
    // as a choice "n" without a code. "North of the river and beyond" has 29 characters and cannot
    // fit into char(20). Where id=3 becomes id=1, the field named sold moves from the date column
    // to the char column.
    const struct {
        std::u16string_view part, doubtful;
        std::string told;
    } cases[] = {
        {u"#,##0.00", u"#.##0,00", "amount: format=\"#.##0,00\". A format has a point before the decimals"},
        {u"#,##0.00", u"0,00", "did you mean \"0.00\"?"},
        {u"#,##0.00", u"[rot]0.00", "no format for numbers"},
        {u"[red]-0", u"-0,00", "gross: format="},
        {u"#,##0.00", u"@", "\"@\" shows no number"},
        {u"#,##0.00", u"[red]", "\"[red]\" shows no number"},
        {u"[red]-0", u"[red]", "\"[red]\" shows no number"},
        {u"d mmm yyyy", u"tt.mm.jjjj", "no format for dates"},
        {u"sum(amount for group 1) d", u"sum(amuont for group 1) d", "did you mean \"amount\"?"},
        {u"names=\"sold\"", u"names=\"slod\"", "sparse: There is no object \"slod\"; did you mean \"sold\"?"},
        {u"names=\"sold\"", u"names=\"region\"", "no object \"region\", only a column of the table"},
        {u"\"today\"", u"\"todya\"", "\"sold\": initial=\"todya\" is no value"},
        {u"arguments=", u"filter=\"amount > 1 or amount < 0 and region = 'x'\" arguments=",
         "write: amount > 1 or (amount < 0 and region = 'x')"},
        {u"\"none\"", u"\":sicne\"", "names no argument"},
        {u"initial=\"none\"", u"values=\"A,B\"",
         "\"region\": values=\"A,B\" is a single choice. Did you mean \"A/B/\"?"},
        {u"id=3 format=\"d mmm yyyy\"", u"id=1 editmask.mask=\"(999) 999-9999\"", "Nothing can be typed into the mask"},
        {u"initial=\"none\"", u"values=\"Car~tB/Car with trailer~tB/\"",
         "\"Car\" and \"Car with trailer\" both store \"B\""},
        {u"initial=\"none\"", u"values=\"n/a~tN/Yes~tY/\"", "\"n\" has no code. Did you mean \"n//a\"?"},
        {u"id=3 format=\"d mmm yyyy\"", u"id=1 ddlb.useasborder=yes", "sold: Its list is empty"},
        {u"id=2 format=\"#,##0.00\"", u"id=2 editmask.mask=\"#,##0\"", "takes no decimals, and its column has some"},
        {u"id=3 format=\"d mmm yyyy\"", u"id=1 radiobuttons.columns=2", "sold: There are no buttons"},
        {u"id=3 format=\"d mmm yyyy\"", u"id=3 editmask.mask=\"tt.mm.jjjj\"", "Nothing can be typed into the mask"},
        {u"real(gettext()) > 0", u"amount > 0", "looks at the value before the change"},
        {u"sum(gross for all)", u"sum(subtotal for all)", "counts \"subtotal\" once for each row"},
        {u"sum(gross for all)", u"sum(round(subtotal, 2) * 2 for all)", "counts \"subtotal\" once for each row"},
        {u"sum(share for all)", u"sum(taxed for all)", "counts \"taxed\" once for each row"},
        {u"sum(gross for all)", u"0 * taxed", "gives the total of one group alone in band=summary. Write \"for all\""},
        {u"sum(gross for all)", u"sum(gross for crosstab)", "in the lists of a crosstab or chart alone"},
        {u"sum(gross for group 1)\"", u"sum(gross)\"",
         "is the same below each group: the total of all rows. Write \"for group 1\""},
        {u"arguments=", u"retrieve=\"select a, b, c from t where a = since\" arguments=",
         "Nothing asks for the argument \"since\""},
        {u"arguments=", u"retrieve=\"select a, b, c from t where c not in (:since)\" arguments=",
         "asks for several. Declare it as datelist"},
        {u"sparse(",
         u"button(name=save band=summary text=\"a\" action=\"31\" x=\"0\" y=\"0\" width=\"60\" height=\"45\") sparse(",
         "save: There is no action=\"31\""},
        {u"yyyy\" x=\"60\"", u"yyyy\" x=\"0\"", "sold: It stands in the same place as \"amount\""},
        {u"name=amount", u"name=region", "column 1 of the table in expressions, and not column 2"},
        {u"initial=\"none\"", u"values=\"North~tNorth of the river and beyond/\"",
         "There is no room in char(20) for \"North of the river and beyond\""},
        {u"release 25; ", u"release 25; rowframe(processing=1) ", "gets a column of its own beside it"},
        {u"sparse(", u"crosstab(band=foreground values=\"sum(amount for crosstab)\") sparse(",
         "rowframe(processing=4)"},
        {u"initial=\"none\"", u"initial=\"One\" values=\"One~t1/Two~t2/\"", "Write what is stored: \"1\""},
        {u"initial=\"none\"", u"values=\"One=1/Two=2/\"", "Between a word and its code stands \"~t\""},
        {u"release 25; ",
         u"release 25; rowframe(units=3) text(band=detail text=\"a\" x=\"0\" y=\"0\" width=\"60\" height=\"45\" "
         u"font.height=\"16\") ",
         "In points it is \"-16\""},
        {u"sum(gross for graph)", u"sum(gross)", "chart: values=\"sum(gross)\" is the same in every category"},
        {u"dispattr.format=\"#,##0", u"dispattr.format=\"0,00", "chart: format=\"0,00\""},
        {u"\"gross / subtotal", u"\"gross / subtotal + real(string(gross, '[rot]0'))", "string(..., '[rot]0')"},
        // A copied field that kept its name, and one that is called like a column.
        {u"name=average", u"name=gross",
         "in expressions, and not the field in band=detail (amount * 1.2), which has the same name"},
        {u"name=total band=summary expression=\"", u"name=amount band=summary expression=\"0 * ",
         "\"amount\" means column 2 of the table in expressions, and not the field in band=summary"},
    };
    // The unchanged report must tell nothing, or the messages found in the loop below could come
    // from the base text and not from the replaced part.
    EXPECT_EQ(toldOf(std::u16string(kReport)), "");
    std::u16string choices(kReport);
    // The count 14 is the length of initial="none", quotes included.
    choices.replace(choices.find(u"initial=\"none\""), 14, u"values=\"North~tNorth/South~tSouth/\"");
    EXPECT_EQ(toldOf(choices), "") << "a word may be its own code";
    for (const auto& [part, doubtful, told] : cases) {
        // A fresh copy for each case keeps the replacements from adding up.
        std::u16string text(kReport);
        // Only the first occurrence is replaced: "name=amount" changes column 2 of the table and
        // not the field further down. A part that does not occur makes replace throw, so a change
        // to kReport cannot silently empty a case.
        text.replace(text.find(part), part.size(), doubtful);
        EXPECT_THAT(toldOf(text), HasSubstr(told)) << ShrToUtf8(doubtful);
    }
}

// A form in which people can type into three fields. The select's results belong to the table's
// columns by position: id, c.name, c.town and chosen. The field city shows column 3, whose name is
// town, which is not doubted because no other column is called city. The column chosen is not
// saved either, and this goes untold because the select fills it with the constant 'N'; with
// c.rank in its place the message appears.
constexpr std::u16string_view kForm = uR"rf(release 25; detail(height=50)
table(column=(type=long name=id dbname="id" key=yes identity=yes)
      column=(type=char(40) name=name dbname="customers.name" update=yes)
      column=(type=char(40) name=town dbname="town" update=yes)
      column=(type=char(1) name=chosen dbname="chosen")
      retrieve="select id, c.name, c.town, 'N' as chosen from customers c" update="customers" updatewhere=1)
column(name=name band=detail id=2 tabsequence=10 x="0" y="0" width="60" height="45")
column(name=city band=detail id=3 tabsequence=20 x="60" y="0" width="60" height="45")
column(band=detail id=4 tabsequence=30 x="120" y="0" width="60" height="45"))rf";

TEST(Doubts, OfWhatPeopleTypeAndNothingSaves) {
    // A field is doubted when its column lacks update=yes, whichever way that comes about: the
    // property is removed, it is set to no, or the field is pointed at column 1 by id=1. In the
    // case with updatewhereclause=yes, that longer key must not be taken for update=yes.
    const struct {
        std::u16string_view part, doubtful;
        std::string told;
    } cases[] = {
        {u"dbname=\"town\" update=yes", u"dbname=\"town\"", "city: people can type here, and nothing saves it"},
        {u"'N' as chosen", u"c.rank", "chosen: people can type here, and nothing saves it"},
        {u"dbname=\"town\" update=yes", u"dbname=\"town\" update=no updatewhereclause=yes", "city: people can type"},
        {u"id=3 tabsequence=20", u"id=1 tabsequence=20", "city: people can type here"},
        {u"dbname=\"town\"", u"dbname=\"name\"",
         "\"town\" shows \"town\" of the select, and its changes are saved in \"name\""},
        {u"c.name, c.town", u"c.town, c.name", "\"name\" shows \"town\" of the select"},
        {u"from customers c", u"from customers, towns c",
         "\"name\" is a column of \"towns\", and its changes go to \"customers\""},
        {u"select id, c.name, c.town, 'N' as chosen from customers c",
         u"select t.id, c.name, c.town, 'N' as chosen from customers c join towns t on t.id = c.place",
         "The key \"id\" gets \"t.id\" of the select"},
        {u"select id", u"select c.rank", "The key \"id\" gets \"c.rank\" of the select"},
        {u" update=\"customers\"", u"", "does not say which table of the database"},
        {u"column(name=city", u"column(name=chosen",
         "This field shows column 3, \"town\", and is called like column 4"},
    };
    EXPECT_EQ(toldOf(std::u16string(kForm)), "");
    for (const auto& [part, doubtful, told] : cases) {
        std::u16string text(kForm);
        text.replace(text.find(part), part.size(), doubtful);
        EXPECT_THAT(toldOf(text), HasSubstr(told)) << ShrToUtf8(doubtful);
    }
    // A view may call its columns otherwise.
    std::u16string view(kForm);
    // The select now reads people while changes still go to customers, so "place" beside
    // dbname="town" is no contradiction.
    view.replace(view.find(u"c.town, 'N' as chosen from customers c"), 38, u"place, 'N' as chosen from people c");
    EXPECT_EQ(toldOf(view), "");
    // A join may give the key from the other table.
    std::u16string joined(kForm);
    // The join states that p.customer equals c.id, so the key has the right value though it comes
    // from the other table. In the case with towns above, t.id is joined to c.place, and the key
    // is doubted.
    joined.replace(joined.find(u"select id"), 9, u"select p.customer");
    // The search includes the closing quote to find the end of the select, and the count of 11
    // leaves that quote in place.
    joined.replace(joined.find(u"customers c\""), 11, u"customers c join people p on p.customer = c.id");
    EXPECT_EQ(toldOf(joined), "");
    std::u16string open(kForm);
    // With * the select names no columns to compare, so the clash has to be found from the dbnames
    // alone. "customers.name" and "name" count as the same column of the updated table.
    open.replace(open.find(u"id, c.name, c.town, 'N' as chosen"), 33, u"*");
    open.replace(open.find(u"dbname=\"town\""), 13, u"dbname=\"name\"");
    EXPECT_THAT(toldOf(open), HasSubstr("\"name\" and \"town\" are both saved in \"name\""));
    // The town column loses update=yes as in the first case, but each of these properties keeps
    // people from typing into the field, so nothing they enter could be lost.
    for (const std::u16string_view closed : {u"protect=\"1\"", u"visible=\"0\"", u"edit.displayonly=yes"}) {
        std::u16string text(kForm);
        text.replace(text.find(u"dbname=\"town\" update=yes"), 24, u"dbname=\"town\"");
        text.replace(text.find(u"tabsequence=20"), 14, u"tabsequence=20 " + std::u16string(closed));
        EXPECT_EQ(toldOf(text), "") << ShrToUtf8(closed);
    }
}

TEST(Doubts, OfRequestsAreToldOnce) {
    // All requests run in order on one instance, and their changes stay. An empty text means that
    // nothing may be logged. In '0%;%' only the second section is doubted, because it has a
    // percent sign and no digit.
    const struct {
        std::u16string_view request;
        std::string told;
    } cases[] = {
        {u"gross.color=255 gross.format='0.0'", ""},
        {u"gross.format='\"yes\";***;;[red]\"none\"'", ""},
        {u"gross.format='@ 0.00;[red][general];$ -'", ""},
        {u"gross.format='0,00'", "gross: format="},
        {u"gross.format='0%;%'", "\"%\" shows no number"},
        {u"amount.validation='amount > 1'", "looks at the value before the change"},
        {u"rowframe.sparse='slod'", "did you mean \"sold\"?"},
        {u"rowframe.table.filter='amount > 1 or amount < 0 and amount > -9'", "or (amount < 0 and amount > -9)"},
        {u"create compute(name=tax band=summary expression=\"2\" x=\"0\" y=\"0\" width=\"9\" height=\"9\")",
         "\"tax\" means the field in band="},
        {u"total.expression='sum(taxed for all)'", "counts \"taxed\" once for each row"},
        {u"create compute(name=late band=summary expression=\"taxed\" x=\"0\" y=\"0\" width=\"9\" height=\"9\")",
         "late: expression=\"taxed\" gives the total of one group alone"},
    };
    std::u16string error;
    const auto instance = rfCompile(std::u16string(kReport), error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    // Clears the log after compiling, so that the first request is judged by its own messages.
    takeLogged();
    for (const auto& [request, told] : cases) {
        EXPECT_EQ(rfInstanceModify(*instance, request), std::nullopt) << ShrToUtf8(request);
        const std::string logged = takeLogged();
        EXPECT_THAT(logged, HasSubstr(told)) << ShrToUtf8(request);
        // HasSubstr matches any text when the expected one is empty, so this line is what checks
        // that the accepted formats stay quiet.
        EXPECT_EQ(logged.empty(), told.empty()) << logged;
        // A repeated create would ask for a second object of the same name, so it is left out of
        // the check below.
        if (request.starts_with(u"create") || request.find(u"filter") != request.npos)
            continue;
        // The same request again leaves the definition as it is, and a doubt already told must not
        // be logged a second time.
        rfInstanceModify(*instance, request);
        EXPECT_EQ(takeLogged(), "") << ShrToUtf8(request);
    }
}

} // namespace
