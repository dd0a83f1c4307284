// Every line is an expression: it is refused, or it has a value in each row and compiles again to the same tree.
#include "rf/api/assembly.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "tests/fuzz/text.h"

#include <cstdlib>

namespace {

// One report that serves every input: six columns a to f of different types, a filled row, a row
// left as NewRow made it, and a text argument arg. Tests must leave it as they found it.
struct Report {
    RFInstance instance{rfExtensions()};

    Report() {
        instance.columns = std::make_unique<RFColumnTable>(instance);
        instance.names = std::make_unique<RFExprContext>(instance);
        RFColumnTable& table = *instance.columns;
        constexpr RFValueType kTypes[] = {RFValueType::longInteger, RFValueType::string,   RFValueType::number,
                                          RFValueType::decimal,     RFValueType::datetime, RFValueType::time};
        // Columns count from 1, so place 0 is a filler. With it the count is 1 when the first
        // column comes, which gives the name a, and 6 when the last comes, which gives f.
        table.columns.resize(1);
        for (RFValueType type : kTypes)
            table.columns.push_back({.name = std::u16string(1, char16_t(u'a' + table.count() - 1)), .type = type});
        table.columnsChanged();
        table.primary.NewRow();
        // Columns 1 to 4 read 12 as their own type. Columns 5 and 6 both get a full date and time,
        // though the sixth is of type time.
        for (int column = 1; column < table.count(); ++column)
            table.primary.SetItem(
                0, column,
                *RFValue::parse(column < 5 ? u"12" : u"2024-01-31 10:20:30",
                                column < 5 ? table.columns[size_t(column)].type : RFValueType::datetime));
        table.primary.NewRow();
        table.arguments = {{u"arg", RFValueType::string, false, {RFValue(RFValueView::ofText(u"x"))}}};
    }
};

// The text is also tried as a sort list, whose result does not matter. If it compiles as an
// expression, its aggregates are bound before the rows are evaluated.
void tryExpression(Report& report, std::u16string_view text) {
    std::u16string message;
    auto property = rfExprCompile(*report.instance.names, text, RFExprKind::any, RFExprForm::whole, message);
    rfExprParseSortList(*report.instance.names, text, true, message);
    if (!property)
        return;
    rfInstanceBindExprAggregates(report.instance.columns->aggregates, *property->tree);
    for (int row = 0; row < 2; ++row)
        rfExprEvaluate(*property, {report.instance, *report.instance.columns, row});
    auto again = rfExprCompile(*report.instance.names, text, RFExprKind::any, RFExprForm::whole, message);
    if (!again || !rfExprTreesEqual(property->tree.get(), again->tree.get()))
        std::abort();
    // The report outlives this tree, so the aggregates bound for it must not stay for the next
    // line.
    report.instance.columns->aggregates = {};
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static Report report;
    std::u16string lines = fuzzText(data, size);
    for (size_t begin = 0; begin < lines.size();) {
        // The last line may have no line end: find then gives npos, and the size takes its place.
        size_t end = std::min(lines.find(u'\n', begin), lines.size());
        tryExpression(report, std::u16string_view(lines).substr(begin, end - begin));
        begin = end + 1;
    }
    return 0;
}
