/*
 * Checks what becomes of a select on its way into a report: the names generated for its columns,
 * the clauses merged into its text and the table built from its result set. The merges go from
 * text to text, so their tests compare whole strings, spaces included. Naming asks its caller
 * which names are taken, and the last test shows names kept apart within one table.
 */
#include "rf/api/assembly.h"
#include "rf/engine/definition/generated_names.h"
#include "rf/engine/query/merge_clauses.h"
#include "rf/engine/query/result_table.h"
#include "rf/engine/report/instance.h"

#include <gtest/gtest.h>

#include <set>

TEST(GeneratedNames, FromColumnsOfASelect) {
    struct Case {
        RFNameSource source;
        std::u16string_view expected;
    };
    // A table's name in front is dropped unless the source is qualified: then Sales.id becomes
    // sales_id. A leading digit becomes a letter counted from a, so 2nd gives cnd, and a keyword
    // such as COLUMN gets a suffix. The row of a heading counts from 0, so row 2 of 3 ends in
    // _t_3. Computed and nameless columns take their number, padded to four digits.
    const Case cases[] = {
        {{.name = u"Sales.Order Date", .table = u"Sales"}, u"order_date"},
        {{.name = u"Sales.id", .table = u"Sales", .isQualified = true}, u"sales_id"},
        {{.name = u"price", .isHeading = true, .row = 2, .rowCount = 3}, u"price_t_3"},
        {{.name = u"2nd-name"}, u"cnd_name"},
        {{.name = u"COLUMN"}, u"column_c"},
        {{.name = u"sum(x)", .number = 7, .isComputed = true}, u"compute_0007"},
        {{.number = 12}, u"column_0012"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(rfGenTableName(c.source), c.expected);
}

TEST(GeneratedNames, UniqueNamesGiveWayToTheirNumber) {
    std::set<std::u16string, std::less<>> taken = {u"a_1", u"a_2"};
    auto isTaken = [&](std::u16string_view name) { return taken.contains(name); };
    // The number is added even though plain a is free: a_1 and a_2 are taken, so a_3 is the first
    // that fits. With true, _t follows the number, and a_1_t is free although a_1 is not.
    EXPECT_EQ(rfGenUniqueName(u"A", false, isTaken), u"a_3");
    EXPECT_EQ(rfGenUniqueName(u"A", true, isTaken), u"a_1_t");
    EXPECT_EQ(rfGenUniqueName(std::u16string(500, u'x'), false, isTaken).size(), 390u);
}

TEST(MergeClauses, Conditions) {
    struct Case {
        std::u16string_view select, expected;
    };
    // An or outside brackets and quotes puts the old condition in brackets; without them, and
    // would bind tighter and b > 2 alone would let a row through. The new condition goes before
    // the next clause and adds its own space, hence the double ones.
    const Case cases[] = {
        {u"select a from t", u"select a from t where x = 1"},
        {u"select a from t order by a", u"select a from t  where x = 1 order by a"},
        {u"select a from t where b > 2 group by a", u"select a from t where b > 2  and x = 1 group by a"},
        {u"select a from t where b > 2 or c = 'x' order by a",
         u"select a from t where (b > 2 or c = 'x') and x = 1 order by a"},
        {u"select a from t where (b > 2 or c = 3) and d = ' or '",
         u"select a from t where (b > 2 or c = 3) and d = ' or ' and x = 1 "},
        {u"select id, offset from t", u"select id, offset from t where x = 1"}, // some databases take such a column
        {u"select a from t where t.limit > 2 and window = 3 limit 9",
         u"select a from t where t.limit > 2 and window = 3  and x = 1 limit 9"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(rfMergeWhereClause(c.select, u"x = 1"), c.expected);
    EXPECT_EQ(rfMergeWhereClause(u"select a from t where b", u""), u"select a from t where b");
}

TEST(MergeClauses, Order) {
    EXPECT_EQ(rfMergeOrderBy(u"select a from t", u"b desc"), u"select a from t order by b desc");
    // The new order replaces the old one and what follows it, so the limit goes too.
    EXPECT_EQ(rfMergeOrderBy(u"select a from t order by a limit 3", u"b"), u"select a from t order by b");
    EXPECT_EQ(rfMergeOrderBy(u"select offset from t", u"1 asc"), u"select offset from t order by 1 asc");
    EXPECT_EQ(rfMergeOrderBy(u"CVSELECT(TABLE(NAME=\"t\")) ORDER(NAME=\"a\" ASC=yes)", u"ORDER(NAME=\"b\")"),
              u"CVSELECT(TABLE(NAME=\"t\")) ORDER(NAME=\"b\")");
}

TEST(MergeClauses, StoredSelects) {
    constexpr std::u16string_view kNew = u"WHERE(EXP1 =\"x\" OP =\"=\" EXP2 =\"1\")";
    // This piece and the next leave their last bracket open, so that a case can close it where it
    // needs. In the first case one bracket closes WHERE and the other CVSELECT.
    const std::u16string columns = u"CVSELECT(VERSION(400) TABLE(NAME=\"t\") COLUMN(NAME=\"t.a\")";
    const std::u16string where = u" WHERE(EXP1 =\"b\" OP =\"=\" EXP2 =\"2\"";
    const std::u16string merged = columns + where + u" LOGIC = \" and \") " + std::u16string(kNew);
    EXPECT_EQ(rfMergeWhereClause(columns + where + u"))", kNew), merged + u")");
    EXPECT_EQ(rfMergeWhereClause(columns + where + u")) ORDER(NAME=\"a\")", kNew), merged + u") ORDER(NAME=\"a\")");
    EXPECT_EQ(rfMergeWhereClause(columns + where + u")GROUP(NAME=\"a\"))", kNew), merged + u" GROUP(NAME=\"a\"))");
    EXPECT_EQ(rfMergeWhereClause(columns + u")", kNew), columns + u" " + std::u16string(kNew) + u" )");
    EXPECT_EQ(rfMergeWhereClause(columns + u") ARG(NAME=\"n\")", kNew),
              columns + u" " + std::u16string(kNew) + u" ) ARG(NAME=\"n\")");
}

TEST(ResultTable, NamesNoTwoColumnsAlike) {
    RFInstance instance{rfExtensions()};
    const ShrDbColumn columns[] = {{.name = u"a", .type = ShrDbType::text, .length = 10},
                                   {.name = u"A", .type = ShrDbType::number, .scale = 2},
                                   {.name = u"a", .type = ShrDbType::datetime},
                                   {.name = u"a_2", .type = ShrDbType::binary}};
    auto table = rfInstanceCreateTableFromResultSet(instance, columns, 1);
    std::u16string names;
    for (const RFColumnDef& column : table->columns)
        names += column.name + u" ";
    // Column 0 has no name, hence the leading space. A clash is settled without regard to case by
    // the place in the select, counted from 0: A at 1 becomes a_1, and a_2 at 3 becomes a_2_3.
    EXPECT_EQ(names, u" a a_1 a_2 a_2_3 ");
    EXPECT_EQ(table->columns[1].length, 11u);
    EXPECT_EQ(table->columns[2].type, RFValueType::decimal);
    EXPECT_EQ(table->columns[4].type, RFValueType::blob);
}
