/*
 * Compiles small report definitions and checks how their table statement is read, written again,
 * queried and changed. compileTable puts bare attributes into a whole definition, compile turns
 * that into an instance, and describe puts requests to the instance and returns the answers as
 * UTF-8. Where a test changes an instance, its requests run in order on the same one, so an
 * accepted change is still there for the requests after it. Refused changes are judged by their
 * error and by the written syntax, which has to equal the one taken before.
 */
#include "rf/api/assembly.h"

#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

namespace {

// For text that has to compile: a failed expectation is recorded but does not end the test, and
// callers use the result at once. The error and the whole text go into the message, because the
// same line serves many definitions.
std::unique_ptr<RFInstance> compile(std::u16string_view text) {
    std::u16string error;
    auto instance = rfCompile(text, error);
    EXPECT_TRUE(instance) << ShrToUtf8(error) << "\n" << ShrToUtf8(text);
    return instance;
}

std::unique_ptr<RFInstance> compileTable(std::u16string_view attributes) {
    return compile(u"release 25; table(" + std::u16string(attributes) + u")");
}

std::string describe(RFInstance& instance, std::u16string_view request) {
    return ShrToUtf8(rfInstanceDescribe(instance, request));
}

// What people have in their tables must come back as it was, and look the same when written again.
TEST(Table, ComesBackAsWritten) {
    // The first entry is a table without attributes. Inside the quoted values a tilde keeps the
    // next quote or tilde from ending or changing the value, so "a~~b" stands for a~b.
    constexpr std::u16string_view kTables[] = {
        u"",
        uR"t(column=(type=long name=id dbname="t.id" key=yes update=yes identity=yes updatewhereclause=no)
            column=(type=char(10) name="My Name" dbname="~"My Table~".x" dbalias="a~~b" binaryhex=yes
                    criteria.dialog=yes initial="~"" values="A	1/B	2/"))t",
        uR"t(column=(type=decimal(40) name=d dbname="d") column=(type=timestamp name=s dbname="s")
            column=(type=ulong name=u dbname="u") column=(type=real name=r dbname="r")
            column=(type=blob name=b dbname="b") column=(type=time name=t dbname="t")
            column=(type=datetime name=dt dbname="dt") column=(type=number name=n dbname="n"))t",
        uR"t(column=(type=long name=id dbname="id")
            retrieve="select id from t where a = :from and b = ':no' /* :no */ and c in (:names)"
            arguments=(("from", date), ("names", stringlist, "a ~"hint~""))
            update="t" updatewhere=2 updatekeyinplace=yes sort="id D" filter="id > 3" sort.sequence="x"
            language="en" data.storage=DISK retrieve.asneeded=yes)t",
        uR"t(column=(type=long name=id dbname="id") procedure="execute p;1 @a = :a" arguments=(("a", decimal))
            insert.type=sp insert.method="p~"1" insert.arguments=(("id", COLUMN=("id", ORIG, INOUT))("x", UNUSED))
            update.type=SQL update.arguments=() delete.method="dropped")t",
        uR"t(unbound="anything" crosstabdata="zero" crosstabdata(2)="two" crosstabdata="two again")t",
        uR"t(column=(type=long name=id dbname="id")
            webservice=(method="m" wsdl="http://x/?a=~"1~"" resultsetparm=0)
            delete.type=WS delete.webservice=(assembly="a" classname="c"))t",
    };
    for (std::u16string_view table : kTables) {
        // The first writing is compared with the second and not with the source, since the writer
        // may choose its own order and spelling. What it wrote must then read back to exactly the
        // same text.
        std::u16string first = rfSyntaxOf(*compileTable(table)->report);
        std::u16string second = rfSyntaxOf(*compile(first)->report);
        EXPECT_EQ(ShrToUtf8(first), ShrToUtf8(second));
    }
}

TEST(Table, IsRefusedWhenSomethingIsWrong) {
    // Several entries lie just beyond what is accepted elsewhere in these tests: updatewhere=2
    // compiles and 3 does not, and crosstabdata takes the indexes 1 and 2 but neither -1 nor a
    // number too large for 32 bits. The select with :a is refused both without arguments and when
    // b is the one declared.
    constexpr std::u16string_view kWrong[] = {
        u"columns=1",
        u"select=\"select 1\"",
        u"column=(type=long)",
        u"column=(dbname=\"a\")",
        u"column=(type=char dbname=\"a\")",
        u"column=(type=char(-5) dbname=\"a\")",
        u"column=(type=decimal(-1) dbname=\"a\")",
        u"column=(type=text dbname=\"a\")",
        u"workcolumn=(type=long dbname=\"a\")",
        u"updatewhere=3",
        u"data.storage=tape",
        u"delete.type=ws",
        u"crosstabdata(-1)=\"x\"",
        u"crosstabdata(99999999999)=\"x\"",
        u"retrieve=\"select :a\"",
        u"retrieve=\"select :a\" arguments=((\"b\", number))",
        u"arguments=((\"b\", text))",
    };
    for (std::u16string_view table : kWrong) {
        std::u16string error;
        EXPECT_FALSE(rfCompile(u"release 25; table(" + std::u16string(table) + u")", error)) << ShrToUtf8(table);
        EXPECT_TRUE(error.starts_with(u"Line 1  Column ")) << ShrToUtf8(error);
    }
}

TEST(Table, AnswersAndChanges) {
    // The argument y is declared although the first select does not use it. That lets a later case
    // replace the select with one that names :y.
    auto instance = compileTable(uR"(column=(type=long name=a dbname="a") column=(type=long name=b dbname="b")
        retrieve="select a from t where a = :x" arguments=(("x", number), ("y", numberlist)) update="t")");
    // A change may be accepted and still not be kept as given: updatewhere=5 succeeds here and
    // reads back as 0, whereas a definition with updatewhere=3 does not compile.
    struct {
        std::u16string_view change; // must succeed
        // May hold several requests separated by blanks, whose answers come back in one string
        // with line breaks between them.
        std::u16string_view request;
        // An exclamation mark follows the earlier answers without a line break, so delete.type and
        // delete.method together give "SQL!". A question mark takes a line of its own like a
        // value, as in "x\n?", and is also what a sort or filter gives once it was set to an empty
        // string.
        std::string answer;
    } cases[] = {
        {u"", u"rowframe.table.select", "select a from t where a = :x"},
        {u"", u"rowframe.table.procedure", "!"},
        {u"", u"rowframe.table.retrieve", "!"},
        {u"", u"rowframe.table.arguments", "x\tnumber\ny\tnumberlist"},
        {u"", u"rowframe.table.columns", "a\tb"},
        {u"", u"rowframe.table.delete.type rowframe.table.delete.method", "SQL!"},
        {u"rowframe.table.updatewhere=5", u"rowframe.table.updatewhere", "0"},
        {u"rowframe.table.updatewhere=2", u"rowframe.table.updatewhere", "2"},
        {u"rowframe.table.select='select b from t where b in (:y)'", u"rowframe.table.select.attribute",
         "select b from t where b in (:y)"},
        {u"rowframe.table.crosstabdata(1)='x'", u"rowframe.table.crosstabdata(1) rowframe.table.crosstabdata(2)",
         "x\n?"},
        {u"rowframe.table.updatetable='\"My\" table'", u"rowframe.table.update", "~\"My~\" table"},
        {u"rowframe.table.data.storage=disk", u"rowframe.table.data.storage", "disk"},
        {u"rowframe.table.sort='b D, a'", u"rowframe.table.sort", "b D,a A"},
        {u"rowframe.table.sort='a + b DS 2A'", u"rowframe.table.sort", "a + b DS,2 A"},
        {u"rowframe.table.sort=''", u"rowframe.table.sort", "?"},
        {u"rowframe.table.filter='string(a) > ~\"1~\"'", u"rowframe.table.filter", "string(a) > ~\"1~\""},
        {u"rowframe.table.filter=''", u"rowframe.table.filter", "?"},
        {u"rowframe.table.updatekeyinplace=yes", u"rowframe.table.updatekeyinplace", "yes"},
    };
    for (const auto& test : cases) {
        auto error = rfInstanceModify(*instance, test.change);
        EXPECT_FALSE(error) << ShrToUtf8(test.change) << ": " << ShrToUtf8(error.value_or(u""));
        EXPECT_EQ(describe(*instance, test.request), test.answer);
    }
}

TEST(Table, RefusedChangesLeaveItAlone) {
    auto instance = compileTable(uR"(column=(type=long name=a dbname="a") retrieve="select a")");
    std::u16string before = rfSyntaxOf(*instance->report);
    // Some entries begin well and go wrong later, such as the table with a good column b followed
    // by an unknown attribute. They show that nothing read before the error is kept. Of the two
    // new columns, the first repeats the name a and the second has neither a dbname nor an
    // expression.
    constexpr std::u16string_view kRefused[] = {
        u"rowframe.table.select='select :x'",
        u"rowframe.table.delete.method='p'",
        u"rowframe.table.sort='nothing D'",
        u"rowframe.table.filter='a >'",
        u"rowframe.table.data.storage=tape",
        u"rowframe.table.updatekeyinplace=maybe",
        u"rowframe.table.retrieve='select b'",
        u"rowframe.table.columns='b'",
        u"rowframe.table.colour=1",
        u"table(column=(type=long name=b dbname=\"b\") colour=1)",
        u"table(column=(type=long name=b dbname=\"b\")",
        u"create tablecolumn(type=long name=a dbname=\"a2\")",
        u"create tablecolumn(type=long name=b)",
    };
    for (std::u16string_view request : kRefused) {
        auto error = rfInstanceModify(*instance, request);
        EXPECT_TRUE(error && error->starts_with(u"Line 1  Column ")) << ShrToUtf8(request);
        // Compared after each request and not once at the end, so a change that slipped through is
        // reported with the request that made it.
        EXPECT_EQ(ShrToUtf8(rfSyntaxOf(*instance->report)), ShrToUtf8(before)) << ShrToUtf8(request);
    }
}

TEST(Table, AnObjectAndACalculatedColumnAreKnownByTheirNames) {
    // The object pieces shows table column 1, so in an expression its name stands for jars. Row 1
    // holds 3 and 5, which makes worth 3 * 5 = 15 and the calculated column twice 3 * 2 = 6.
    const auto instance = compile(uR"(release 25; table(column=(type=long name=jars dbname="a")
        column=(type=long name=price dbname="b")) column(band=detail id=1 name=pieces x="0" y="0" width="9" height="9")
        compute(band=detail name=worth expression="pieces * price" x="9" y="0" width="9" height="9") data(3, 5,))");
    EXPECT_EQ(rfInstanceModify(*instance, u"create tablecolumn(compute=\"jars * 2\" name=twice)"), std::nullopt);
    EXPECT_EQ(describe(*instance, u"evaluate(\"worth\", 1) evaluate(\"pieces\", 1) evaluate(\"twice\", 1)"),
              "15\n3\n6");
}

TEST(Table, HasRoomForAThousandColumns) {
    std::u16string columns;
    // Makes 999 columns, c1 to c999, which leaves room for exactly one more. They share one
    // dbname, which is allowed as long as their names differ.
    for (int number = 1; number < 1000; ++number)
        columns += u"column=(type=long name=c" + ShrIntegerText(number) + u" dbname=\"c\") ";
    auto instance = compileTable(columns);
    const auto create = [&](const char16_t* name) {
        return !rfInstanceModify(*instance,
                                 u"create tablecolumn(type=long dbname=\"d\" name=" + std::u16string(name) + u")");
    };
    EXPECT_TRUE(create(u"last"));
    EXPECT_FALSE(create(u"more"));
    // Destroying a column gives its place back, so the name that was refused a moment ago is
    // accepted now.
    EXPECT_FALSE(rfInstanceModify(*instance, u"destroy column c5"));
    EXPECT_TRUE(create(u"more"));
    std::u16string error;
    EXPECT_TRUE(rfCompile(rfSyntaxOf(*instance->report), error)) << ShrToUtf8(error);
}

TEST(Table, KeepsRowsWhenColumnsComeAndGo) {
    auto instance =
        compile(uR"(release 25; table(column=(type=long name=a dbname="a") column=(type=long name=b dbname="b")
        column=(type=char(5) name=c dbname="c" key=yes)) data(1, 2, "x" 3, 4, "y"))");
    // Stays bound to the same column table through all the changes below, so each check reads the
    // current state.
    const RFColumnTable& table = *instance->columns;
    // Destroying a column that is already gone, or that never existed, is not an error. The
    // columns left keep their numbers: c is still number 3 and count() still 4, while the report
    // itself answers that it has 2 columns.
    EXPECT_FALSE(rfInstanceModify(*instance, u"destroy column b destroy column #2 destroy column nothing"));
    EXPECT_EQ(table.count(), 4);
    EXPECT_EQ(table.numberOf(u"c"), 3);
    EXPECT_EQ(describe(*instance, u"rowframe.syntax.data"), "data( 1,\"x\", 3,\"y\",) ");
    EXPECT_EQ(describe(*instance, u"rowframe.column.count"), "2");

    // The attributes may stand with or without inner parentheses. The number 2 that b left free
    // goes to d, and e gets the next new one, 4. Rows already there hold null in both, not the old
    // value of b, and are written in the order of the numbers: a, d, c, e.
    EXPECT_FALSE(rfInstanceModify(*instance, u"create tablecolumn(type=date name=d dbname=\"d\") "
                                             u"create tablecolumn((type=real name=e dbname=\"e\"))"));
    EXPECT_EQ(table.numberOf(u"d"), 2);
    EXPECT_EQ(table.numberOf(u"e"), 4);
    EXPECT_TRUE(table.primary.item(1, 2).isNull());
    EXPECT_EQ(describe(*instance, u"rowframe.syntax.data"), "data( 1,null \"x\",null  3,null \"y\",null ) ");
}

} // namespace
