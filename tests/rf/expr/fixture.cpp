/*
 * Builds the small table that the expression tests read, and turns an expression into a compiled
 * property, an error message or a value as text. The constructor fills columns and rows anew for
 * each test. The three helpers then compile against the same names, so what a test changes there
 * shows in its later expressions.
 */
#include "tests/rf/expr/fixture.h"

#include <iterator>

ExprTest::ExprTest() {
    instance.columns = std::make_unique<RFColumnTable>(instance);
    instance.names = std::make_unique<TestNames>(instance);
    table = instance.columns.get();
    names = static_cast<TestNames*>(instance.names.get());

    using Type = RFValueType;
    constexpr std::pair<const char16_t*, Type> kColumns[] = {
        {u"id", Type::longInteger},   {u"name", Type::string},  {u"amount", Type::number},  {u"price", Type::decimal},
        {u"ordered", Type::date},     {u"at", Type::time},      {u"stamp", Type::datetime}, {u"ratio", Type::real},
        {u"big", Type::unsignedLong}, {u"picture", Type::blob}, {u"note", Type::string},
    };
    // Index 0 is a placeholder, so columns count from 1 as in #1: id is column 1 and note column
    // 11.
    table->columns.resize(1);
    for (auto [name, type] : kColumns) {
        RFColumnDef column;
        column.name = name;
        column.type = type;
        column.length = type == Type::string ? 41 : 0;
        column.scale = 2;
        table->columns.push_back(column);
    }
    table->columnsChanged();

    constexpr const char16_t* kRows[][std::size(kColumns)] = {
        {u"1", u"Anna  ", u"12.5", u"9.99", u"2024-01-31", u"10:20:30", u"2024-01-31 10:20:30", u"0.5", u"4294967295",
         nullptr, nullptr},
        {u"2", u"Bert", u"-3", u"0.10", u"2024-02-29", u"23:59:30", u"2024-02-29 00:00:00", u"1.5", u"7", nullptr,
         u"x"},
        {u"3", nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, u""},
    };
    for (int row = 0; row < int(std::size(kRows)); ++row) {
        table->primary.NewRow();
        // A nullptr skips the cell, which then reads as null, while an empty text is stored. So
        // note is null in row 0 but empty in row 2.
        for (int column = 1; column < table->count(); ++column)
            if (const char16_t* text = kRows[row][column - 1])
                table->primary.SetItem(row, column, *RFValue::parse(text, table->columns[size_t(column)].type));
    }
}

std::shared_ptr<RFPropertyExpr> ExprTest::compile(std::u16string_view expression, RFExprKind kind, RFExprForm form) {
    std::u16string message;
    return rfExprCompile(*names, expression, kind, form, message);
}

std::string ExprTest::compileError(std::u16string_view expression, RFExprKind kind, RFExprForm form) {
    std::u16string message;
    rfExprCompile(*names, expression, kind, form, message);
    return ShrToUtf8(message);
}

std::string ExprTest::evaluate(std::u16string_view expression, int row) {
    std::u16string message;
    auto property = rfExprCompile(*names, expression, RFExprKind::any, RFExprForm::whole, message);
    if (!property)
        return "error: " + ShrToUtf8(message);
    // The view becomes text while property and evaluator still live, as it may refer to memory
    // that they hold.
    RFExprEvaluator evaluator({instance, *table, row});
    RFValueView value = evaluator.value(*property->tree);
    return value.isNull() ? "null" : ShrToUtf8(value.asText());
}
