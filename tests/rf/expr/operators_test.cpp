/*
 * Checks the operators of expressions: arithmetic, access to items, comparisons, logic and text
 * patterns. Each case goes through the fixture's evaluate, so a true relation reads 1 and a false
 * one 0. Null gives null in arithmetic but counts as false in a comparison. The tests that change
 * cells or table settings do so after their first checks or before all of them, and the cases that
 * follow rely on it.
 */
#include "tests/rf/expr/fixture.h"

// Powers group from the left, so 2 ^ 3 ^ 2 is 8 ^ 2 = 64, and the sign binds tighter still: -2 ^ 2
// is 4. (-8) ^ (1/3) must give the real root -2, while (-4) ^ 0.5 has none and gives null, as does
// division by zero.
TEST_F(ExprTest, Arithmetic) {
    check({
        {u"1 + 2 * 3", "7"},      {u"(1 + 2) * 3", "9"},      {u"2 ^ 3 ^ 2", "64"},       {u"-2 ^ 2", "4"},
        {u"7 - 2 - 1", "4"},      {u"1 / 0", "null"},         {u"8 / 4 / 2", "1"},        {u"(-8) ^ (1/3)", "-2"},
        {u"(-4) ^ 0.5", "null"},  {u"amount + 1", "13.5"},    {u"amount + 1", "null", 2}, {u"-amount", "-12.5"},
        {u"1.10d + 2.2m", "3.3"}, {u"price * 2d", "19.98"},   {u"price * 2", "19.98"},    {u"1d / 0d", "null"},
        {u"-price", "-9.99"},     {u"big + 1", "4294967296"}, {u"ratio * 2", "1"},
    });
}

// The bracket holds a distance from the evaluated row, not a row number: id[-1] in row 2 reads row
// 1 and gives 2. A distance that leaves the table gives null.
TEST_F(ExprTest, ReadsItems) {
    check({
        {u"id", "1"},
        {u"#1", "1"},
        {u"ID[1]", "2"},
        {u"id[-1]", "2", 2},
        {u"id[-1]", "null"},
        {u"id[3]", "null"},
        {u"id[0] + #1[1]", "3"},
        {u"ordered", "2024-01-31"},
        {u"at", "10:20:30"},
        {u"stamp", "2024-01-31 10:20:30"},
        {u"name", "null", 2},
        {u"note", "", 2},
    });
    // The cell now holds 99 beside its original 12.5. A row distance goes behind .original.
    table->primary.SetItemKeepOriginal(0, 3, RFValueView::ofNumber(99));
    check({
        {u"amount", "99"},
        {u"amount.original", "12.5"},
        {u"#3.original", "12.5"},
        {u"amount.original[1]", "-3"},
    });
}

// 9007199254740993 is 2^53 + 1, and a double rounds it to 9007199254740992. If both sides went
// through doubles, the two would be equal, so =, in, between, if and case must all compare them
// exactly.
TEST_F(ExprTest, WholeNumbersOf64BitsHaveNoTwins) {
    check({
        {u"9007199254740993d = 9007199254740992", "0"},
        {u"1234567890123456789d = 1234567890123456789", "1"},
        {u"1234567890123456789d = 1234567890123456788", "0"},
        {u"18446744073709551614d < 18446744073709551615", "1"},
        {u"-9223372036854775808 < -9223372036854775807", "1"},
        {u"9007199254740993d in (5, 9007199254740992)", "0"},
        {u"9007199254740993d between 5 and 9007199254740992", "0"},
        {u"if(9007199254740993d = 9007199254740992, 1, 2)", "2"},
        {u"case(9007199254740993d when 9007199254740992 then 1 else 2)", "2"},
        {u"9007199254740993 / 9007199254740993", "1"},
        {u"amount < 9007199254740993", "1"},
    });
}

// Even <> is false against null, as amount in row 2 shows. Trailing spaces do not matter to = but
// do to in. The upper end of between takes in a sum: 0 and 0 + 1 ends at 1.
TEST_F(ExprTest, Comparisons) {
    check({
        {u"amount <> 1", "0", 2},
        {u"name = 'Anna'", "1"},
        {u"'Anna' = name", "1"},
        {u"name = 'anna'", "0"},
        {u"'abc  ' = 'abc'", "1"},
        {u"'abc' in ('abc  ')", "0"},
        {u"'a' < 'B'", "1"},
        {u"ordered = 2024-01-31 00:00:00", "1"},
        {u"stamp > ordered", "1"},
        {u"at < 10:20:31", "1"},
        {u"1.5d >= 1.50d", "1"},
        {u"1.5d = 1.5", "1"},
        {u"price > 9", "1"},
        {u"id in (3, 2, 1)", "1"},
        {u"id not in (3, 2, 1)", "0"},
        {u"price in (9.99d, 1)", "1"},
        {u"id between 0 and 1 and amount > 3", "1"},
        {u"id between 0 and 0 + 1", "1"},
        {u"id not between 0 and 1", "0"},
        {u"id not >= 3", "1"},
        {u"ordered between 2024-01-01 and 2024-12-31", "1"},
        {u"ordered between '2024-01-01' and '2024-12-31'", "1"}, // as in SQL
        {u"'2024-01-01 10:20:30' > ordered or ordered in ('2023-01-01', '2023-01-02')", "0"},
        {u"at in (10:20:30)", "1"},
    });
    // Compared by character code, 'B' (66) comes before 'a' (97), which turns the earlier result
    // around.
    table->comparesTextBinary = true;
    check({{u"'a' < 'B'", "0"}, {u"'B' < 'a'", "1"}});
}

// One order answers all relations.
TEST_F(ExprTest, RelationsAgree) {
    // Column 8 is ratio. As a float 0.1 is about 0.1000000015, and it must still equal the literal
    // 0.1 in the pairs below.
    table->primary.SetItem(0, 8, RFValueView::ofReal(0.1F));
    const struct {
        const char16_t *left, *right;
        // Below 0 the left side is smaller, above 0 it is larger, and 0 means equal.
        int order;
    } pairs[] = {
        {u"0.1 + 0.2", u"0.3", 0},
        {u"3 * 1.10", u"3.30", 0},
        {u"id * 3 * price / 3", u"price", 0},
        {u"price / 7 * 7", u"price", 0}, // nobody sees where 1.427142857... was cut off
        {u"1 / 3 + 1 / 3", u"2 / 3", 0},
        {u"amount * 1.1", u"13.75", 0}, // amount is a double
        {u"amount * 1.1 - 13.75", u"0", 0},
        {u"sqrt(2) ^ 2", u"2", 0},
        {u"ratio", u"0.1", 0},
        {u"number('0.1') * 3", u"0.3", 0},
        {u"if(isnull(price), 0, price) * 100", u"999", 0},
        {u"price * 1.19", u"11.8881", 0},
        {u"price * 1.19", u"11.88", 1},
        {u"1.1 ^ 2", u"1.21", 0},
        {u"0.10 + 0.20 - 0.30", u"0", 0},
        {u"1000000.10 + 0.20 - 1000000.30", u"0", 0},
        {u"9007199254740991", u"9007199254740990", 1},
        {u"big * big * big * big", u"1", 1}, // more than a decimal holds
        {u"amount", u"12.500000001", -1},
        {u"ordered", u"2024-01-31 00:00:00", 0},
        {u"stamp[1]", u"2024-02-29", 0},
        {u"stamp", u"2024-01-31", 1},
        {u"at", u"10:20:30", 0},
    };
    for (const auto& [left, right, order] : pairs) {
        // The brackets make the left side one operand, whatever operators it contains.
        const std::u16string a = u"(" + std::u16string(left) + u")", b = std::u16string(right);
        // With order 1 only <>, >=, > and the case with is >= may hold; the other six must give 0.
        // A comparison that allowed for inexact values in some relations but not in others would
        // fail here.
        const std::pair<std::u16string, bool> relations[] = {
            {a + u" < " + b, order < 0},
            {a + u" <= " + b, order <= 0},
            {a + u" = " + b, order == 0},
            {a + u" <> " + b, order != 0},
            {a + u" >= " + b, order >= 0},
            {a + u" > " + b, order > 0},
            {a + u" in (" + b + u")", order == 0},
            {a + u" between " + b + u" and " + b, order == 0},
            {u"case(" + a + u" when " + b + u" then 1 else 0) = 1", order == 0},
            {u"case(" + a + u" when is >= " + b + u" then 1 else 0) = 1", order >= 0},
        };
        for (const auto& [relation, holds] : relations)
            EXPECT_EQ(evaluate(relation), holds ? "1" : "0") << ShrToUtf8(relation);
    }
}

// not takes in all that follows: not id = 1 and amount = 2 negates the whole, which is false in
// row 0, and gives 1. With brackets round the not, the same parts give 0.
TEST_F(ExprTest, Logic) {
    check({
        {u"1 = 1 or 1 = 1 and 1 = 2", "0"}, // from the left, both bind the same
        {u"not id = 1 and amount = 2", "1"},
        {u"(not id = 1) and amount = 2", "0"},
        {u"not (id = 2)", "1"},
        {u"isnull(amount) or amount > 12", "1"},
        {u"isnull(amount) or amount > 12", "1", 2},
    });
}

// The pattern must cover the whole text, so '%b' fails on 'abc', and '%ab' has to go past the
// first ab of 'abab'. A doubled % is not two wildcards: 'a%%c' does not fit 'abc'. An escape sign
// with nothing behind it matches nothing.
TEST_F(ExprTest, Like) {
    check({
        {u"'abc' like 'a%'", "1"},
        {u"'abc' like '%c'", "1"},
        {u"'abc' like '%b'", "0"},
        {u"'abc' like '_b_'", "1"},
        {u"'abc' like 'a%%c'", "0"},
        {u"'abc' like '%a%b%c%'", "1"},
        {u"'abab' like '%ab'", "1"},
        {u"'ab' like '%_'", "1"},
        {u"'aXbXc' like '%X_'", "1"},
        {u"'a%c' like 'a!%c' escape '!'", "1"},
        {u"'abc' like 'a!%c' escape '!'", "0"},
        {u"'abc' like 'abc!' escape '!'", "0"},
        {u"'' like '%'", "1"},
        {u"'' like ''", "1"},
        {u"'ab' like ''", "0"},
        {u"'ABC' like 'a%'", "0"},
        {u"name like 'A' + '%'", "1"},
        {u"name not like 'A%'", "0"},
        {u"name like 'A%'", "0", 2},
    });
}

// Without ^ or $ the pattern may fit anywhere in the text. A broken one such as '[a-' or a lone
// '*' gives 0, not an error. Seven a* over 30000 letters can be split in far too many ways to try
// in turn, so the matcher has to follow them together.
TEST_F(ExprTest, Match) {
    check({
        {u"match('abc', 'b')", "1"},
        {u"match('abc', '^b')", "0"},
        {u"match('abc', '^a.c$')", "1"},
        {u"match('abcd', 'c$')", "0"},
        {u"match('A-17', '^[A-Z]-[0-9]+$')", "1"},
        {u"match('A-', '^[A-Z]-[0-9]+$')", "0"},
        {u"match('ac', '^ab?c$')", "1"},
        {u"match('abbbc', '^ab*c$')", "1"},
        {u"match('a.c', 'a\\.c')", "1"},
        {u"match(fill('a', 2000), fill('a?', 4000) + 'b$')", "0"}, // would take minutes, one way after the other
        {u"match('abc', 'a\\.c')", "0"},
        {u"match('a1', '[^a-z]')", "1"},
        {u"match('', '')", "1"},
        {u"match('abc', '[a-')", "0"},
        {u"match('abc', '*')", "0"},
        {u"match(fill('a', 30000), '^a*a*a*a*a*a*a*b$')", "0"},
        {u"match(name, upper('a'))", "1"},
    });
}
