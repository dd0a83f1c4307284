#include "tests/rf/expr/fixture.h"

TEST_F(ExprTest, MessagesOfBadExpressions) {
    constexpr auto kNotValid = "Expression is not valid.";
    constexpr auto kNumber = "Expecting NUMBER expression.";
    constexpr auto kText = "Expecting STRING expression.";
    constexpr auto kBoolean = "Expecting TRUE/FALSE expression.";
    const std::pair<std::u16string_view, const char*> kCases[] = {
        {u"1 +", kNotValid},
        {u"1 2", kNotValid},
        {u"(1", "Missing closing parenthesis."},
        {u"nosuch", kNotValid},
        {u"nosuch(1)", kNotValid},
        {u"picture", "Column number is not valid."},
        {u"#12", "Column number is not valid."},
        {u"#0", "Column number is not valid."},
        {u"#1.other", "Column number is not valid."},
        {u"id[x]", "Column number is not valid."},
        {u"day", "'(' expected after function name."},
        {u"today(1)", "')' expected to close expression after function."},
        {u"left('abc'", "Comma missing."},
        {u"left('abc' 1)", "Comma missing."},
        {u"left('abc', 1", "')' expected to close expression after function."},
        {u"left('abc', 1d)", kNumber},
        {u"left(1, 1)", kText},
        {u"abs('a')", kNumber},
        {u"hour('a')", "Expecting TIME expression."},
        {u"day(at)", "Expecting DATETIME expression."},
        {u"previous(1)", "Invalid argument to function."},
        {u"cumulativecount(id)", "Invalid argument to function."},
        {u"if(1, 2, 3)", kBoolean},
        {u"if(1 = 1, 2, 'a')", "Second and third arguments of IF must be same type."},
        {u"'a' * 2", kNumber},
        {u"1 = 'a'", "Expression types must match."},
        {u"(1 = 1) = (2 = 2)", kNumber},
        {u"1 and 2", kBoolean},
        {u"not 1", kBoolean},
        {u"-'a'", kNumber},
        {u"1 - -", kNumber},
        {u"name like 'x%' and id = 1", kText},
        {u"1 like 'a'", kText},
        {u"id in ('a')", kNotValid},
        {u"id in 1", kNotValid},
        {u"id in ()", kNotValid},
        {u"id between 1", kNotValid},
        {u"id between 1 and 'a'", kNotValid},
        {u"id not + 1", kNotValid},
        {u"sum(id for group 3)", "Group level specified is not valid."},
        {u"sum(id for 0)", "Group level specified is not valid."},
        {u"sum(id for nothing)", kNotValid},
        {u"sum(id distinct)", kNotValid},
        {u"sum(id for all distinct 1 = 1)", "Invalid argument to function."},
        {u"sum(name)", kNumber},
        {u"sum(sum(id))", "Aggregate functions cannot be nested with an aggregate function."},
        {u"percent(id for crosstab)", "Crosstab is not allowed with the percent function."},
        {u"case(id when 'a' then 1)", kNotValid},
        {u"case(id)", "Invalid argument to function."},
        {u"case(id when 1 then 1 when 2 then 'b')", "Invalid argument to function."},
    };
    for (auto [expression, message] : kCases)
        EXPECT_EQ(compileError(expression), message) << ShrToUtf8(expression);
}

TEST_F(ExprTest, KindsAcceptTheirTypes) {
    EXPECT_EQ(compileError(u"id", RFExprKind::boolean), "Expecting TRUE/FALSE expression.");
    EXPECT_EQ(compileError(u"name", RFExprKind::longInteger), "Expecting NUMBER expression.");
    EXPECT_EQ(compileError(u"id", RFExprKind::text), "Expecting STRING expression.");
    EXPECT_EQ(compileError(u"id", RFExprKind::time), "Expecting TIME expression.");
    EXPECT_EQ(compileError(u"id", RFExprKind::datetime), "Expecting DATETIME expression.");
    EXPECT_EQ(compileError(u"name", RFExprKind::bitmap), "Expecting BITMAP expression.");
    EXPECT_EQ(compileError(u"price", RFExprKind::number), "");
    EXPECT_EQ(compile(u"name")->kind, RFExprKind::text);
    EXPECT_EQ(compile(u"price")->kind, RFExprKind::decimal);
    EXPECT_EQ(compile(u"bitmap(name)")->kind, RFExprKind::bitmap);
}

TEST_F(ExprTest, DefaultsStandBeforeATab) {
    constexpr auto kForm = RFExprForm::defaultAndExpression;
    auto constant = compile(u"255", RFExprKind::longInteger, kForm);
    ASSERT_TRUE(constant);
    EXPECT_TRUE(constant->isConstant());
    EXPECT_EQ(constant->fallback.view().longInteger, 255);

    auto varying = compile(u"255\tif(id = 1, 0, amount)", RFExprKind::longInteger, kForm);
    ASSERT_TRUE(varying && varying->tree);
    EXPECT_EQ(rfInstanceEvalInteger(instance, 0, varying), 0);
    EXPECT_EQ(rfInstanceEvalInteger(instance, 1, varying), -3);
    EXPECT_EQ(rfInstanceEvalInteger(instance, 2, varying), 255);

    EXPECT_EQ(compileError(u"red", RFExprKind::longInteger, kForm), "Expecting NUMBER expression.");
    EXPECT_EQ(compileError(u"1\t1 +", RFExprKind::longInteger, kForm), "Expression is not valid.");
    EXPECT_TRUE(compile(u"", RFExprKind::text, kForm));
    EXPECT_FALSE(compile(u"", RFExprKind::longInteger, kForm));
    EXPECT_FALSE(compile(u""));
    EXPECT_EQ(compileError(u""), "");
    EXPECT_TRUE(rfInstanceEvalBooleanProperty(instance, 0, compile(u"yes", RFExprKind::boolean, kForm)));
}

TEST_F(ExprTest, PositionsFollowTheMetrics) {
    auto constant = std::make_shared<RFPropertyExpr>(RFExprKind::longInteger, RFAxis::horizontal);
    constant->fallback = RFValueView::ofLong(1000);
    instance.units.kind = RFUnitKind::thousandthsInch;
    EXPECT_EQ(rfInstanceEvalCoordinate(instance, 0, constant), 96);
    instance.units.zoom = 200;
    instance.metricsGeneration++;
    EXPECT_EQ(rfInstanceEvalCoordinate(instance, 0, constant), 192);
}

TEST_F(ExprTest, DeepNestingIsRefusedAndLongChainsAreNot) {
    auto repeated = [](int times, std::u16string_view text) {
        std::u16string result;
        for (int i = 0; i < times; ++i)
            result += text;
        return result;
    };
#if defined(__SANITIZE_ADDRESS__)
    constexpr int kLevels = 240; // the sanitizer fills the stack with guards
#else
    constexpr int kLevels = 990;
#endif
    EXPECT_EQ(evaluate(repeated(kLevels, u"(") + u"1" + repeated(kLevels, u")")), "1");
    for (std::u16string_view opening : {u"(", u"not ", u"- ", u"abs(", u"if(1 = 1, 1, ", u"1 in (", u"'a' like "})
        EXPECT_NE(compileError(repeated(100'000, opening)), "") << ShrToUtf8(opening);
    EXPECT_EQ(compileError(repeated(5000, u"2 ^ ") + u"1"), "Expression is not valid.");

    EXPECT_EQ(evaluate(repeated(20'000, u"id = 5 or ") + u"id = 1"), "1");
    EXPECT_EQ(evaluate(repeated(20'000, u"1 + ") + u"1"), "20001");
    EXPECT_EQ(evaluate(u"len(" + repeated(20'000, u"'a' + ") + u"'b')"), "20001");
}

TEST_F(ExprTest, SortLists) {
    std::u16string message;
    auto keys = rfExprParseSortList(*names, u"upper(name) d, #1, amount Descending, price ds id", false, message);
    ASSERT_EQ(keys.size(), 5u);
    EXPECT_EQ(keys[0].key->source, u"upper(name)");
    EXPECT_EQ(keys[0].key->kind, RFExprKind::text);
    EXPECT_TRUE(keys[0].isDescending && keys[2].isDescending && keys[3].isDescending && keys[3].isBinary);
    EXPECT_FALSE(keys[1].isDescending || keys[4].isDescending || keys[0].isBinary);
    EXPECT_EQ(rfExprPlainColumn(*keys[1].key->tree), 1);
    EXPECT_EQ(keys[3].key->source, u"price");

    EXPECT_TRUE(rfExprParseSortList(*names, u"id, nosuch a", false, message).empty());
    EXPECT_EQ(message, u"Expression is not valid.");
    EXPECT_EQ(rfExprParseSortList(*names, u"id, nosuch a", true, message).size(), 1u);
    EXPECT_TRUE(rfExprParseSortList(*names, u"", false, message).empty());
    EXPECT_EQ(message, u"");
}

TEST_F(ExprTest, ValueLists) {
    auto list = compile(u"id , upper('a,b'), price", RFExprKind::list);
    ASSERT_TRUE(list);
    ASSERT_EQ(list->elements.size(), 3u);
    EXPECT_EQ(list->elements[0]->source, u"id");
    EXPECT_EQ(list->elements[1]->source, u"upper('a,b')");
    EXPECT_EQ(list->elements[2]->kind, RFExprKind::decimal);
    EXPECT_EQ(compileError(u"id, bitmap('a')", RFExprKind::list), "Expecting BITMAP expression.");
    EXPECT_FALSE(compile(u"", RFExprKind::list));
}
