#include "runtime/text/scanner.h"

#include <gtest/gtest.h>

using Class = ShrTokenClass;

TEST(Scanner, TokensAndTheirClasses) {
    struct {
        std::u16string_view text;
        Class tokenClass;
        std::u16string_view token;
    } const cases[] = {
        {u"export.pdf.method=", Class::word, u"export.pdf.method"},
        {u"größe_1$ x", Class::word, u"größe_1$"},
        {u"name. ", Class::word, u"name"},
        {u"42)", Class::integer, u"42"},
        {u"42.x", Class::integer, u"42"},
        {u".5", Class::real, u".5"},
        {u"1.5e-3,", Class::real, u"1.5e-3"},
        {u"2e", Class::integer, u"2"},
        {u"12.5d", Class::decimal, u"12.5d"},
        {u"12days", Class::integer, u"12"},
        {u"\"say ~\"hi~\"~t~~\" x", Class::quoted, u"say \"hi\"\t~"},
        {u"'it\"s'", Class::quoted, u"it\"s"},
        {u"\"open", Class::punctuation, u"\""},
        {u"\"open~", Class::punctuation, u"\""},
        {u"<= 3", Class::punctuation, u"<="},
        {u"<-3", Class::punctuation, u"<"},
        {u"[-1]", Class::punctuation, u"[-"},
        {u"#12.original", Class::columnNumber, u"12"},
        {u"# 12", Class::punctuation, u"#"},
        {u".original", Class::dot, u"."},
        {u":emp_id ", Class::colonName, u":emp_id"},
        {u"2024-01-31x", Class::date, u"2024-01-31"},
        {u"10:20:30", Class::time, u"10:20:30"},
        {u"9:20:30.25", Class::time, u"9:20:30.25"},
        {u"2024-01-31 10:20:30:000123 x", Class::datetime, u"2024-01-31 10:20:30:000123"},
        {u"2024-01-31 10", Class::date, u"2024-01-31"},
        {u" \r\n\t\ufeff", Class::end, u""},
    };
    for (auto& c : cases) {
        ShrTokenizer scanner(c.text);
        EXPECT_EQ(scanner.peek(), c.tokenClass) << "case " << &c - cases;
        EXPECT_EQ(scanner.next(c.tokenClass).value_or(u"?"), c.token) << "case " << &c - cases;
    }
}

TEST(Scanner, WrongRequestsLeaveTheToken) {
    ShrTokenizer scanner(u"\n 1.5 <= name (\"a~~b\")");
    EXPECT_FALSE(scanner.next(Class::quoted));
    EXPECT_FALSE(scanner.next(Class::integer));
    EXPECT_EQ(scanner.next(Class::real), u"1.5");
    scanner.unget();
    EXPECT_EQ(scanner.next(Class::real), u"1.5");
    EXPECT_FALSE(scanner.accept(u'<'));
    EXPECT_EQ(scanner.next(Class::punctuation), u"<=");
    EXPECT_FALSE(scanner.acceptWord(u"nam"));
    EXPECT_TRUE(scanner.acceptWord(u"NAME"));
    EXPECT_EQ(scanner.line(), 2);
    EXPECT_EQ(scanner.column(), 13);
    EXPECT_EQ(scanner.rest(), u" (\"a~~b\")");
    EXPECT_EQ(scanner.following(), u' ');

    size_t before = scanner.position();
    EXPECT_TRUE(scanner.expect(Class::open));
    EXPECT_EQ(scanner.next(Class::quoted), u"a~b");
    scanner.unget();
    EXPECT_EQ(scanner.next(Class::quoted), u"a~b");
    scanner.moveTo(before);
    EXPECT_TRUE(scanner.expect(Class::open));
}
