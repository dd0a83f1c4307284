/*
 * Compiles the lists of a crosstab and derives types, names and labels from their expressions. The
 * functions for value texts first remove the test for missing values with `withoutGap`, so that
 * they see the plain total inside. Names and labels are then built from what
 * `rfCrosstabArgumentOf` finds between the parentheses. These functions work on the text alone,
 * whereas types and source columns are found through the compiled tree.
 */
#include "rf/crosstab/lists.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/gen/style.h"
#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"

#include <algorithm>

// The compiler's message is dropped: a list with an error comes out empty, and the caller gets
// nothing, just as for an empty text.
std::optional<RFCrosstabLists> RFCrosstabLists::compile(RFInstance& source, const RFCrosstabTexts& texts) {
    const auto elementsOf = [&](std::u16string_view text) {
        std::u16string message;
        const auto list = rfExprCompile(*source.names, text, RFExprKind::list, RFExprForm::whole, message);
        return list ? list->elements : std::vector<RFProperty>();
    };
    RFCrosstabLists lists{texts, elementsOf(texts.columns), elementsOf(texts.rows), elementsOf(texts.values)};
    if (lists.columns.empty() || lists.rows.empty() || lists.values.empty())
        return std::nullopt;
    return lists;
}

std::vector<std::u16string> rfCrosstabSplitList(std::u16string_view list) {
    std::vector<std::u16string> expressions;
    ShrTokenizer scanner(list);
    size_t start = 0;
    for (int depth = 0; scanner.peek() != ShrTokenClass::end;) {
        const size_t before = scanner.position();
        const ShrTokenClass next = scanner.peek();
        // Commas split only outside of parentheses, so "if(a, b, c), d" gives two expressions.
        depth += (next == ShrTokenClass::open) - (next == ShrTokenClass::close);
        if (depth == 0 && scanner.accept(u',')) {
            expressions.emplace_back(ShrTrim(list.substr(start, before - start)));
            start = scanner.position();
        } else {
            scanner.next(next);
        }
    }
    // An empty piece in front of a comma is kept, but an empty last one is not: "a,,b," gives "a",
    // "" and "b".
    if (const std::u16string_view last = ShrTrim(list.substr(start)); !last.empty())
        expressions.emplace_back(last);
    return expressions;
}

RFValueType rfCrosstabTypeOf(const RFInstance& source, const RFPropertyExpr& expression) {
    switch (expression.tree->type) {
    case RFExprType::number:
        return RFValueType::number;
    case RFExprType::decimal:
        return RFValueType::decimal;
    case RFExprType::time:
        return RFValueType::time;
    // The type of the expression does not tell whether there is a time of day, so the source
    // column decides.
    case RFExprType::date:
        return source.columns->columns[size_t(rfExprPlainColumn(*expression.tree))].type == RFValueType::date
                   ? RFValueType::date
                   : RFValueType::datetime;
    // Includes booleans, which the grid stores as texts.
    default:
        return RFValueType::string;
    }
}

int rfCrosstabMatchSourceColumn(const RFInstance& source, const RFPropertyExpr& expression) {
    const RFValueType type = rfCrosstabTypeOf(source, expression);
    // A count is a number, but not one that its column contains, so it matches none. Other numbers
    // match a numeric column of any type. Without a match the result is 0, which
    // `rfCrosstabSourceEntries` does not use as a column number.
    if (!expression.source.starts_with(u"count("))
        for (const int column : rfExprCollectReferences(*expression.tree).columns)
            if (const RFValueType own = source.columns->columns[size_t(column)].type;
                own == type || (type == RFValueType::number && rfIsNumeric(own)))
                return column;
    return 0;
}

// Blanks are allowed after the first letter, but quotes, parentheses and operators are not: "unit
// price" passes and "a+b" fails.
bool rfCrosstabIsPlainName(std::u16string_view expression) {
    constexpr size_t kLongest = 390;
    return !expression.empty() && expression.size() <= kLongest && ShrIsAlphabetic(expression[0]) &&
           expression.find_first_of(u"\"%'()*+-/:=") == expression.npos;
}

// "if(count(a for crosstab) = 0, 0 / 0, sum(a for crosstab))" is a sum that is empty, not 0, without any values.
// Returns the part with the sum.
static std::u16string_view withoutGap(std::u16string_view value) {
    constexpr std::u16string_view kCondition = u"if(", kGap = u", 0 / 0, ";
    const size_t gap = value.find(kGap);
    // Compares the exact text, including case and blanks. A value written in another way is
    // returned unchanged.
    if (!value.starts_with(kCondition) || gap == value.npos || !value.ends_with(u"))"))
        return value;
    value.remove_prefix(gap + kGap.size());
    return value.substr(0, value.size() - 1);
}

// The result is a view into `value`, so the text of the value must outlive it.
std::u16string_view rfCrosstabFunctionOf(std::u16string_view value) {
    value = withoutGap(value);
    const size_t open = value.find(u'(');
    const std::u16string_view function = value.substr(0, open);
    return open != value.npos && rfSyntaxGenHasTotals(function) ? function : u"";
}

std::optional<std::u16string_view> rfCrosstabArgumentOf(std::u16string_view value) {
    value = withoutGap(value);
    constexpr std::u16string_view kEnd = u" for crosstab)";
    constexpr std::u16string_view kAsNumber = u" * 1.0"; // keeps averages of decimals from having thirty digits
    const size_t open = value.find(u'(');
    // The ending is found in any case, while the argument is returned as written.
    if (open == value.npos || !ShrLower(value).ends_with(kEnd))
        return std::nullopt;
    // In "avg(price * 1.0 for crosstab)" the "(" is at 3 and the ending has 14 of the 29
    // characters. That leaves 29 - 14 - 3 - 1 = 11, "price * 1.0", of which "price" is returned.
    const std::u16string_view argument = ShrTrim(value.substr(open + 1, value.size() - kEnd.size() - open - 1));
    return argument.ends_with(kAsNumber) ? argument.substr(0, argument.size() - kAsNumber.size()) : argument;
}

std::u16string rfCrosstabValueName(std::u16string_view value) {
    // A value of another form stands for itself. Names end at the first blank, so "unit price"
    // gives "unit", and a calculation such as "a * b" gives "val". Different values can thus get
    // the same name.
    const std::u16string_view name = rfCrosstabArgumentOf(value).value_or(value);
    return std::u16string(rfCrosstabIsPlainName(name) ? name.substr(0, name.find(u' ')) : u"val");
}

std::u16string rfCrosstabValueLabel(std::u16string_view value) {
    value = withoutGap(value);
    const size_t open = value.find(u'(');
    // Without a function there is nothing to describe, and the label is a blank.
    if (open == value.npos)
        return u" ";
    const std::u16string_view argument = rfCrosstabArgumentOf(value).value_or(u"");
    return ShrNameNormalize(std::u16string(value.substr(0, open))
                                .append(u" of ")
                                .append(rfCrosstabIsPlainName(argument) ? argument : u"val"));
}

std::vector<std::u16string> rfCrosstabSourceEntries(const RFInstance& source) {
    std::vector<std::u16string> entries;
    // Starts at 1, so entry i belongs to column i + 1. A column whose name is empty or does not
    // begin with a letter is given by its number, such as "#3".
    for (int number = 1; number < source.columns->count(); ++number) {
        const std::u16string& name = source.columns->columns[size_t(number)].name;
        entries.push_back(!name.empty() && ShrIsAlphabetic(name[0]) ? name : u'#' + ShrIntegerText(number));
    }
    return entries;
}
