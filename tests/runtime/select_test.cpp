// What the reader of selects understands, and what it says that it does not.
#include "runtime/database/select/select.h"
#include "runtime/text/text.h"

#include <ctime>
#include <gtest/gtest.h>

namespace {

using Kind = ShrSqlNode::Kind;

std::string shown(const ShrSqlTree& tree, int number);

std::string all(const ShrSqlTree& tree, const std::vector<int>& nodes) {
    std::string text;
    for (const int node : nodes)
        text += (text.empty() ? "" : " ") + shown(tree, node);
    return text;
}

std::string shown(const ShrSqlTree& tree, int number) {
    if (number < 0)
        return "-";
    const ShrSqlNode& node = tree.nodes[size_t(number)];
    const std::string name = ShrToUtf8(node.name);
    switch (node.kind) {
    case Kind::unknown:
        return "?";
    case Kind::null:
        return "null";
    case Kind::operation:
    case Kind::call:
        return "(" + name + (node.isDistinct ? "!" : "") + (node.isWindow ? "~" : "") +
               (node.operands.empty() ? "" : " ") + all(tree, node.operands) + ")";
    case Kind::cast:
        return "(as:" + name + " " + all(tree, node.operands) + ")";
    case Kind::choice:
        return "{" + all(tree, node.operands) + "}";
    case Kind::list:
        return "[" + all(tree, node.operands) + "]";
    case Kind::query:
        return "select";
    default:
        return name;
    }
}

// The first of its expressions, or its condition.
std::string expression(std::u16string_view text) {
    const std::u16string sql = u"select " + std::u16string(text);
    const ShrSqlTree tree = ShrSqlRead(sql);
    const ShrSqlSelect& top = tree.selects[size_t(tree.top)];
    return shown(tree, top.columns.at(0).value) + (top.isUnderstood ? "" : " (not all)");
}

std::string tables(std::u16string_view sql) {
    const ShrSqlTree tree = ShrSqlRead(sql);
    const ShrSqlSelect& top = tree.selects[size_t(tree.top)];
    std::string text;
    for (const ShrSqlTable& table : top.tables)
        text += ShrToUtf8(table.name) + (table.query >= 0 ? "()" : "") + ":" + ShrToUtf8(table.alias) + " ";
    for (const ShrSqlJoin& join : top.joins)
        text += std::to_string(join.left) + "-" + std::to_string(join.right) + "-" + std::to_string(join.end) +
                "/lrA"[int(join.keeps)] + shown(tree, join.condition) + (join.isNatural ? "natural" : "") +
                (join.sharing.empty() ? "" : ShrToUtf8(join.sharing[0])) + " ";
    return text + "| " + shown(tree, top.where) + (top.isUnderstood ? "" : " (not all)");
}

} // namespace

TEST(ReadSelect, ExpressionsAreWhatTheyMean) {
    const std::pair<std::u16string_view, std::string> cases[] = {
        {u"quantity*price*(1-discount) as total", "(* (* quantity price) (- 1 discount))"},
        {u"a+b*-c - d", "(- (+ a (* b (- c))) d)"},
        {u"a or b and not c = 1 and d", "(or a (and (and b (not (= c 1))) d))"},
        {u"a between 1 and 2 and b not between :x and :y + 1", "(and (between a 1 2) (between b :x (+ :y 1)))"},
        {u"a not in (1, :x) or b in (select 1) or c in (:y)", "(or (or (in a [1 :x]) (in b select)) (in c :y))"},
        {u"case when a > 1 then b when c then d else 0 end + 1", "(+ {b d 0} 1)"},
        {u"case a when 1 then b end", "{b}"},
        {u"sum(distinct a), 1", "(sum! a)"},
        {u"sum(a) filter (where b = :x) over (partition by c)", "(sum~ a)"},
        {u"count(*)", "(count *)"},
        {u"now()", "(now)"},
        {u"cast(a as decimal(10, 2)) + b::double precision", "(+ (as:decimal a) (as:double b))"},
        {u"extract(year from sold)", "(extract year sold)"},
        {u"substring(a from 1 for 2)", "(substring a 1 2)"},
        {u"group_concat(distinct a, 'x' order by b, c separator ', ')", "(group_concat! a 'x')"},
        {u"date_add(sold, interval 1 day) > date '2024-01-31'", "(> (date_add sold (interval 1)) '2024-01-31')"},
        {u"s.\"a \"\"b\"\".c\" || 'it''s' /* :x */ -- 'y\n || `t`.*", "(|| (|| s.\"a \"\"b\"\".c\" 'it''s') `t`.*)"},
        {u"a is not null and b is not distinct from :x", "(and (is a null) (is b :x))"},
        {u"a like '%' || :x || '%' escape '!'", "(like a (escape (|| (|| '%' :x) '%') '!'))"},
        {u"(strftime('%Y', sold)) = :y", "(= (strftime '%Y' sold) :y)"},
        {u"1.5e-3 * .5", "(* 1.5e-3 .5)"},
        {u"a collate nocase = :ids::int[]", "(= (collate a) (as:int[] :ids))"},
        {u"$$it's :x$$ || $n$a $$ b$n$", "(|| $$it's :x$$ $n$a $$ b$n$)"},
        {u"a[1] at time zone 'UTC'", "(at time zone a 'UTC')"},
        {u"a, ", "a"},
        {u"(a", "?"},
        {u"f(a, ", "?"},
        {u"a b c d", "a (not all)"},
        {u"", "?"},
    };
    for (const auto& [sql, tree] : cases)
        EXPECT_EQ(expression(sql), tree) << ShrToUtf8(sql);
}

TEST(ReadSelect, TablesAreJoinedWhereverItStands) {
    const std::pair<std::u16string_view, std::string> cases[] = {
        {u"select a from o join p on o.id = p.o where p.x = 1;", "o: p: 0-1-2/(= o.id p.o) | (= p.x 1)"},
        {u"select a from (o as x left join p y on x.id = y.o), q", "o:x p:y q: 0-1-2l(= x.id y.o) | -"},
        {u"select a from r, o right outer join (p join q using (id)) on o.id = q.o",
         "r: o: p: q: 1-2-4r(= o.id q.o) 2-3-4/-id | -"},
        {u"select a from ((select 1) s natural join main.\"my t\" t)", "():s main.\"my t\":t 0-1-2/-natural | -"},
        {u"with s (b) as (select 1) select a from s, (select 2 union select 3) as u (c), f(1) g", "():s ():u :g | -"},
        {u"with s as (select 1 a), \"t\" as (select 2) select a from `S`, t, main.s", "():`S` ():t main.s: | -"},
        {u"(select a from o) union all select b from p order by 1 limit :n", "o: | -"},
        {u"create view if not exists v (x, y) as select a from o", "o: | -"},
        {u"select a from o where b = 1 group by rollup(a) having c > 2 window w as (order by a)", "o: | (= b 1)"},
        {u"select a from o tablesample system (1) join p as x use index for join (i, j) on o.id = x.o lock in share "
         u"mode",
         "o: p:x 0-1-2/(= o.id x.o) | -"},
        {u"select a from f(1) with ordinality as t (a, n), o x indexed by i, p not indexed for update",
         ":t o:x p: | -"},
        {u"select a from o cross apply f(o.id)", "o: | - (not all)"},
        {u"update o set a = 1", "| - (not all)"},
        {u"", "| - (not all)"},
    };
    for (const auto& [sql, tree] : cases)
        EXPECT_EQ(tables(sql), tree) << ShrToUtf8(sql);
}

// A report from somebody else can hold any text.
TEST(ReadSelect, NoTextEndsTheProgramOrTakesItsTime) {
    constexpr size_t kMany = 100'000;
    std::vector<std::u16string> texts = {u"select '" + std::u16string(kMany, u'a') + u"'"};
    for (const std::u16string_view piece : {u"(",
                                            u"(select ",
                                            u"select * from (",
                                            u"f(",
                                            u"case when ",
                                            u"not ",
                                            u"- ",
                                            u"a.",
                                            u"a,",
                                            u"a join ",
                                            u"with a as (",
                                            u"a between ",
                                            u"a and ",
                                            u"'",
                                            u"\"",
                                            u"/*",
                                            u"[",
                                            u")",
                                            u"union select 1 ",
                                            u"1 in ",
                                            u"(a join b on ",
                                            u"::",
                                            u":a ",
                                            u"from ",
                                            u"end ",
                                            u"exists (select ",
                                            u"from (from ",
                                            u"interval ",
                                            u"$$ ",
                                            u"order by "})
        for (const std::u16string_view beginning : {u"select ", u"select a from "}) {
            std::u16string text(beginning);
            while (text.size() < kMany)
                text += piece;
            texts.push_back(text + std::u16string(kMany / piece.size(), u')'));
        }
    for (const std::u16string& text : texts) {
        const std::clock_t begin = std::clock();
        const ShrSqlTree tree = ShrSqlRead(text);
        EXPECT_GE(tree.top, 0);
        EXPECT_LT(std::clock() - begin, 2 * CLOCKS_PER_SEC) << ShrToUtf8(text.substr(0, 60));
    }
}
