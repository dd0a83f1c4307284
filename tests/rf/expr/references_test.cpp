/*
 * Checks what expressions reach beyond plain cells: computed fields, retrieval arguments,
 * functions of the host and totals. Names, arguments or host functions are set up first, then
 * expressions are compiled against them and evaluated. A host function runs in the middle of an
 * evaluation and may change the row, drop the property or destroy the report, so several tests fix
 * what must survive that. The others look at the compiled tree itself: the totals bound to lists,
 * its references, equality, row offsets and compiling again.
 */
#include "rf/engine/rows/totals/aggregate_kinds.h"
#include "tests/rf/expr/fixture.h"

#include "platform/process/library_call.h"
#include "rf/api/assembly.h"
#include "rf/engine/expr/shared_fields.h"
#include "rf/engine/report/exceptions.h"

TEST_F(ExprTest, ComputedFields) {
    names->add(u"total", u"amount * 2");
    names->add(u"label", u"'#' + id");
    names->add(u"late", u"ordered > 2024-02-01");
    names->add(u"net", u"price * 2d");
    check({
        {u"total + 1", "26"},
        {u"TOTAL + 1", "null", 2},
        {u"label + '!'", "#1!"},
        {u"late = 1", "1", 1},
        {u"net + 1d", "20.98"},
    });
}

TEST_F(ExprTest, RingsOfComputedFieldsAreNull) {
    names->add(u"a", u"1");
    names->add(u"b", u"a + 1");
    // Replaces a after b was compiled from it, which closes the ring. Fields are looked up by name
    // when they are evaluated: in row 0 the way goes from b to a and back to b, hence null. In row
    // 1 the if takes 5 without reading b, so b is 6.
    names->add(u"a", u"if(id = 1, b, 5)");
    check({{u"b", "null"}, {u"b", "6", 1}});

    // A chain without a ring, but too deep for any stack.
    names->add(u"f0", u"1");
    // Each field wraps the one before it in abs. 500 levels must still give 1, while 19999 must
    // end in null and not in a stack overflow.
    for (int i = 1; i < 20'000; ++i)
        names->add(u"f" + ShrIntegerText(i), u"abs(f" + ShrIntegerText(i - 1) + u")");
    check({{u"f500", "1"}, {u"f19999", "null"}});
}

TEST_F(ExprTest, ComputedFieldsAreSharedWithinARowAlone) {
    names->add(u"total", u"amount * 2");
    names->add(u"more", u"total + 1");
    names->add(u"label", u"'#' + id");
    const auto all = [&] {
        check({{u"more", "26"}, {u"total", "25"}, {u"label + '!'", "#1!"}, {u"label", "#1"}, {u"total", "null", 2}});
    };
    // While this object lives, values of computed fields in row 0 are shared. The second call of
    // all() may meet values left by the first, yet total in row 2 must stay null and not show the
    // 25 of row 0.
    const RFSharedFields fields(instance, 0);
    all();
    all();
    names->add(u"total", u"7");
    // Drops the shared values. Otherwise more could still answer 26 instead of 7 + 1 = 8.
    RFSharedFields::forget();
    check({{u"more", "8"}});
}

TEST_F(ExprTest, RetrievalArguments) {
    using Type = RFValueType;
    auto text = [](std::u16string_view value) { return RFValue(RFValueView::ofText(value)); };
    // Each entry has a name, a type, whether it holds a list, and its values. A null in a list
    // shows as an empty pair of quotes, and an empty list gives an empty text, not null.
    table->arguments = {
        {u"from", Type::date, false, {*RFValue::parse(u"2024-02-01", Type::date)}},
        {u"limit", Type::number, false, {RFValueView::ofNumber(3)}},
        {u"towns", Type::string, true, {text(u"a"), text(u"b"), RFValue()}},
        {u"none", Type::string, true, {}},
        {u"price_from", Type::decimal, false, {RFValue(RFValueView(Type::decimal))}},
    };
    check({
        {u"ordered > from", "1", 1},
        {u"limit * 2", "6"},
        {u"towns", "'a' 'b' ''"},
        {u"none", ""},
        {u"isnull(price_from)", "1"},
    });
    // A single argument without a value reads as null.
    table->arguments[1].values.clear();
    check({{u"limit * 2", "null"}});
}

TEST_F(ExprTest, HostFunctions) {
    VmFunctionTable host;
    int calls = 0;
    // A null argument still reaches the function, which has to answer it with a null of its own
    // type.
    host.add(u"twice", VmType::number, {VmType::number}, [&](std::span<const VmValue> arguments) {
        calls++;
        return arguments[0].isNull()
                   ? VmValue(VmType::number)
                   : VmValue(VmType::number, RFValueView::ofNumber(2 * arguments[0].value.view().asNumber()));
    });
    host.add(u"isnull_text", VmType::boolean, {VmType::text},
             [](std::span<const VmValue> arguments) { return VmValue::ofBoolean(arguments[0].isNull()); });
    host.add(u"nextday", VmType::date, {VmType::datetime}, [](std::span<const VmValue> arguments) {
        auto day = RFDateTime::fromDayNumber(arguments[0].value.view().dateTime.dayNumber() + 1);
        return VmValue(VmType::date, RFValueView::ofDateTime(day, RFValueType::date));
    });
    host.add(u"draw", VmType::none, {}, [](std::span<const VmValue>) { return VmValue(); });
    // Without a host the call is refused in general terms; with one, an unknown name gets a
    // message of its own.
    EXPECT_EQ(compileError(u"twice(1)"), "Expression is not valid.");

    instance.host = &host;
    // The date in ordered is accepted where nextday wants a datetime. draw returns nothing, so it
    // may stand directly in paint but not where a value is needed.
    check({
        {u"Twice(amount) + 1", "26"},
        {u"twice(amount)", "null", 2},
        {u"isnull_text(name)", "1", 2},
        {u"isnull_text(bitmap(name))", "1"},
        {u"nextday(ordered)", "2024-02-01"},
        {u"nosuch(1)", "error: User function was not found."},
        {u"twice('a')", "error: Invalid argument to function."},
        {u"draw()", "error: Invalid argument to function."},
        {u"paint(draw())", "null"},
        {u"paint(left(draw(), 1))", "error: Invalid argument to function."},
        {u"if(paint('a') = paint('b'), 1, draw())", "error: Expecting NUMBER expression."},
        {u"fontheight(paint('a')) + draw()", "error: Invalid argument to function."},
    });
    // Only the first two cases get as far as calling twice; twice('a') is refused when it is
    // compiled.
    EXPECT_EQ(calls, 2);

    // Compiled while the host is there and evaluated after it is gone, which must give null and
    // not call into the old table.
    auto property = compile(u"twice(amount)");
    instance.host = nullptr;
    EXPECT_TRUE(rfExprEvaluate(*property, {instance, *table}).isNull());
}

// The host may do anything: change what was read already, take the expression away, even end the report.
TEST_F(ExprTest, HostFunctionsMayChangeEverything) {
    RFProperty property;
    VmFunctionTable host;
    host.add(u"rename", VmType::text, {}, [&](std::span<const VmValue>) {
        table->primary.SetItem(0, 2, RFValueView::ofText(u"a much longer name than before"));
        // Takes away the test's own hold on the property while its tree is being evaluated, so the
        // evaluation needs a share of its own.
        property = nullptr;
        return VmValue(VmType::text, RFValueView::ofText(u"!"));
    });
    host.add(u"clear", VmType::text, {}, [&](std::span<const VmValue>) {
        // Row 0 is destroyed three times because the rows behind it move up; afterwards the table
        // is empty.
        table->primary.DestroyRow(0);
        table->primary.DestroyRow(0);
        table->primary.DestroyRow(0);
        return VmValue(VmType::text, RFValueView::ofText(u"!"));
    });
    instance.host = &host;
    property = compile(u"name + rename()");
    // name was read before rename() ran, so the old text must survive although its cell has been
    // overwritten.
    EXPECT_EQ(rfExprEvaluate(*property, {instance, *table}).view().text, u"Anna  !");
    property = compile(u"name + rename()", RFExprKind::text);
    // The cell already holds the long name from the run above, so that is what name reads this
    // time.
    EXPECT_EQ(rfInstanceEvalStringProperty(instance, 0, property), u"a much longer name than before!");
    EXPECT_EQ(evaluate(u"clear() + name"), "null");
}

TEST(ExprHost, DestroyingTheReportEndsTheEvaluation) {
    const CVLibraryCall call; // as every host comes in
    auto instance = std::make_unique<RFInstance>(rfExtensions());
    instance->columns = std::make_unique<RFColumnTable>(*instance);
    instance->names = std::make_unique<RFExprContext>(*instance);
    VmFunctionTable host;
    host.add(u"close", VmType::text, {}, [&](std::span<const VmValue>) {
        // Destroys the report, and with it the columns that the context below refers to, while
        // rowcount() is still to be evaluated. The evaluation must notice this and throw before it
        // touches them.
        instance = nullptr;
        return VmValue();
    });
    instance->host = &host;
    std::u16string message;
    RFProperty property =
        rfExprCompile(*instance->names, u"close() + rowcount()", RFExprKind::any, RFExprForm::whole, message);
    RFEvalContext context{*instance, *instance->columns};
    EXPECT_THROW(rfExprEvaluate(*property, context), RFInvalidObjectException);
}

TEST_F(ExprTest, TotalsAreSharedInTheListsOfTheirRange) {
    RFAggregateLists lists;
    // Compiles a text and enters the totals of its tree in the lists. The property is handed back
    // so that its tree can be looked at later.
    auto bind = [&](std::u16string_view text) {
        auto property = compile(text);
        rfInstanceBindExprAggregates(lists, *property->tree);
        return property;
    };
    auto first = bind(u"sum(amount) + sum(amount for page)");
    auto second = bind(u"amount / SUM( #3 for all)");
    bind(u"sum(amount for all distinct)");
    bind(u"cumulativepercent(amount for group 2) + count(name for 1)");
    bind(u"large(name, amount, 2)");
    // sum(amount), the distinct sum and large make three. SUM( #3 for all) adds none: column 3 is
    // amount, and a total without a range covers all rows.
    EXPECT_EQ(lists.report.size(), 3u);
    EXPECT_EQ(lists.page.size(), 1u);
    EXPECT_EQ(lists.groups.size(), 2u);
    EXPECT_EQ(lists.groups[1].size(), 2u);
    EXPECT_EQ(first->tree->operands[0]->aggregate, second->tree->operands[1]->aggregate);
    EXPECT_TRUE(lists.report[2]->kind->isRanked);
    // large ranks by amount but returns a name, so its type is text.
    EXPECT_EQ(lists.report[2]->type, RFExprType::text);
    EXPECT_EQ(lists.report[2]->slot, 2);
}

TEST_F(ExprTest, TotalsHaveValues) {
    // Nulls are skipped: sum(amount) is 12.5 - 3 = 9.5, and count(name) is 2 beside 3 ids.
    // cumulativesum runs up to the evaluated row, 1 + 2 + 3 = 6 in row 2.
    check({
        {u"sum(amount)", "9.5"},
        {u"amount / sum(amount for all) = percent(amount)", "1"},
        {u"count(name) + count(id)", "5"},
        {u"max(name) + '/' + min(name)", "Bert/Anna  "},
        {u"first(ordered)", "2024-01-31"},
        {u"min(note) + '|'", "|"}, // an empty text is not null
        {u"sum(price)", "10.09"},
        {u"cumulativesum(id)", "1"},
        {u"cumulativesum(id)", "6", 2},
        {u"large(name, amount, 1)", "Anna  "},
        {u"sum(if(id > 1, id, 0))", "5"},
    });

    names->add(u"a", u"1");
    names->add(u"all_a", u"sum(a)");
    names->add(u"a", u"all_a + 1"); // a ring through a total
    // No value is expected; it is enough that the evaluation comes to an end.
    evaluate(u"a");
}

TEST_F(ExprTest, TellsWhatATreeRefersTo) {
    names->add(u"total", u"id");
    auto tree = compile(u"if(id > 1 or #3[1] = 2, total, sum(price for all distinct name))")->tree;
    RFExprReferences found = rfExprCollectReferences(*tree);
    // Columns are listed once each, in the order in which they are met; the one behind distinct
    // counts too.
    EXPECT_EQ(found.columns, (std::vector<int>{1, 3, 4, 2}));
    EXPECT_EQ(found.computedFields, std::vector<std::u16string>{u"total"});
    EXPECT_TRUE(found.hasAggregate);
    EXPECT_FALSE(found.hasCrosstabFunction);

    auto equal = [&](std::u16string_view a, std::u16string_view b) {
        return rfExprTreesEqual(compile(a)->tree.get(), compile(b)->tree.get());
    };
    // Spelling does not matter: ID and #1 are the same column, 1 equals 1.0, and brackets leave no
    // trace. Row distance, range and operator do matter.
    EXPECT_TRUE(equal(u"ID + 1", u"(#1)+1.0"));
    EXPECT_FALSE(equal(u"id", u"id[1]"));
    EXPECT_FALSE(equal(u"'a'", u"'b'"));
    EXPECT_FALSE(equal(u"sum(id)", u"sum(id for page)"));
    EXPECT_FALSE(equal(u"id + 1", u"id - 1"));
}

TEST_F(ExprTest, PropertiesCanBeMovedToOtherRowsAndCompiledAgain) {
    // From the first row everything is read one row on: id 2, getrow() 2 and Bert. The empty text
    // in front makes + join them; otherwise 2 + 2 would be added.
    RFProperty next = rfExprWithRowOffset(compile(u"'' + id + getrow() + name"), 1);
    EXPECT_EQ(rfExprEvaluate(*next, {instance, *table}).view().text, u"22Bert");

    auto property = compile(u"note");
    // A column without a type makes note unusable. Compiling again then fails and leaves the
    // property deferred, and a deferred property evaluates to null.
    table->columns[11].type = RFValueType::none;
    table->columnsChanged();
    std::u16string message;
    EXPECT_FALSE(rfExprRecompile(*names, *property, RFExprForm::whole, message));
    EXPECT_TRUE(property->deferred);
    EXPECT_TRUE(rfExprEvaluate(*property, {instance, *table}).isNull());
    // With a type again, the same property compiles, and its kind follows the new type.
    table->columns[11].type = RFValueType::longInteger;
    table->columnsChanged();
    EXPECT_TRUE(rfExprRecompile(*names, *property, RFExprForm::whole, message));
    EXPECT_EQ(property->kind, RFExprKind::number);
}

TEST_F(ExprTest, ShowsValues) {
    // Unlike evaluate, this shows a relation as true and null as an empty text.
    auto text = [&](std::u16string_view expression, int row = 0) {
        return ShrToUtf8(rfInstanceEvalExprAsText(instance, row, compile(expression)));
    };
    EXPECT_EQ(text(u"id = 1"), "true");
    EXPECT_EQ(text(u"amount"), "12.5");
    EXPECT_EQ(text(u"name"), "Anna  ");
    EXPECT_EQ(text(u"10:20:30.250000"), "10:20:30:25");
    EXPECT_EQ(text(u"id", 99), "3") << "as for the last row";
    EXPECT_EQ(text(u"name", 99), "");

    std::u16string shown;
    // The tab separates the default format from the expression, whose result wins for id 1: 12.5
    // and not 12.50. The [red] in it comes back as the colour 255.
    auto format =
        compile(u"0.00\tif(id = 1, '[red]0.0', '0')", RFExprKind::displayFormat, RFExprForm::defaultAndExpression);
    EXPECT_EQ(rfInstanceEvalFormattedText(instance, 0, compile(u"amount"), format, shown), 255u);
    EXPECT_EQ(shown, u"12.5");
}
