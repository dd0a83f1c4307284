/*
 * Answers a request made of questions that follow one another, each read by a tokenizer and adding
 * to one answer text. An item is told apart by its start: a column number, evaluate(...), or a
 * path whose first word is tried as the report, then as an object, then as a column. The context
 * also keeps the object and column asked about, which the caller gets beside the text. Where the
 * instance has a design copy, each item is first put to the copy or to the instance, as its kind
 * demands; if one of them fails, the whole request is answered again from the instance alone.
 */
#include "rf/engine/definition/requests/requests.h"

#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/asking_pages.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/above/printing.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

RFOutcome describeObject(RFDescribeContext& context, const RFGob& object, std::u16string_view attribute) {
    context.object = &object;
    // Only column objects carry a column number, so the cast depends on this check.
    if (object.kind == RFObjectKind::column)
        context.column = static_cast<const RFColumnGob&>(object).column;
    return object.Describe(context, attribute);
}

// Columns that no object shows can be asked as well.
RFOutcome describeColumn(RFDescribeContext& context, int number, std::u16string_view attribute) {
    context.object = context.instance.columns->columns[number].object;
    context.column = number;
    if (context.object)
        return context.object->Describe(context, attribute);
    // A temporary that knows just the column number answers for the missing object. It ends with
    // this call, so context.object stays null rather than pointing at it.
    RFColumnGob hidden;
    hidden.column = int16_t(number);
    return hidden.Describe(context, attribute);
}

// evaluate("expression", row)
bool describeEvaluation(RFDescribeContext& context) {
    ShrTokenizer& scanner = context.scanner;
    auto text = scanner.expect(ShrTokenClass::open) ? scanner.next(ShrTokenClass::quoted) : std::nullopt;
    if (!text)
        return false;
    RFProperty expression = rfInstanceCompileExpr(context.instance, *text, RFExprKind::any); // tells what is wrong
    auto row = scanner.accept(u',') ? scanner.next(ShrTokenClass::integer) : std::nullopt;
    if (!expression || !row)
        return false;
    int64_t number = 0;
    // Stops at INT32_MAX instead of overflowing: 99999999999 becomes 2147483647, which the clamp
    // below turns into the last row.
    for (char16_t digit : *row)
        number = std::min<int64_t>(number * 10 + (digit - u'0'), INT32_MAX);
    if (!scanner.expect(ShrTokenClass::close))
        return false;

    if (RFPreviewMode* preview = context.instance.shownPreview())
        preview->bringUpToDate(); // for the numbers of pages
    rfLayOutIfAskedForPages(context.instance, *expression);
    const RFColumnTable& table = *context.instance.columns;
    // Requests count rows from 1, the evaluation from 0. With five rows, 0 gives index 0 and 9
    // gives index 4. Without rows the upper bound is still 1, so index 0 is evaluated.
    int index = int(std::clamp<int64_t>(number, 1, std::max(table.primary.rowCount(), 1))) - 1;
    context.answerText(rfInstanceEvalExprAsText(context.instance, index, expression));
    return true;
}

bool describeNumberedColumn(RFDescribeContext& context) {
    auto digits = context.scanner.next(ShrTokenClass::columnNumber);
    // Zero, from missing digits or from the lookup, ends the chain below before the dot is read.
    int number = digits ? rfColumnNumberIn(*context.instance.columns, *digits) : 0;
    auto attribute =
        number && context.scanner.expect(ShrTokenClass::dot) ? context.scanner.next(ShrTokenClass::word) : std::nullopt;
    return attribute && describeColumn(context, number, ShrLower(*attribute)) == RFOutcome::done;
}

bool describeItem(RFDescribeContext& context) {
    auto word = context.scanner.next(ShrTokenClass::word);
    if (!word)
        return describeNumberedColumn(context);
    std::u16string path = ShrLower(*word);
    size_t dot = path.find(u'.');
    if (dot == path.npos)
        return path == u"evaluate" && describeEvaluation(context);

    std::u16string_view name = std::u16string_view(path).substr(0, dot);
    std::u16string_view attribute = std::u16string_view(path).substr(dot + 1);
    RFRowframe& report = *context.instance.report;
    if (name == u"rowframe")
        return report.Describe(context, attribute) == RFOutcome::done;
    if (const RFGob* object = report.FindObjectByName(name))
        return describeObject(context, *object, attribute) == RFOutcome::done;
    // Objects are looked up before columns, so an object answers for a name that a column has too.
    // Zero means that no column has the name.
    int column = context.instance.columns->numberOf(name);
    return column != 0 && describeColumn(context, column, attribute) == RFOutcome::done;
}

// In a crosstab, questions about objects and columns go to its design copy, which has their templates. Questions about
// the report as a whole and about its rows do not.
bool asksForTemplate(ShrTokenizer& scanner) {
    constexpr std::u16string_view kLists[] = {u"rowframe.objects", u"rowframe.visualobjects", u"rowframe.column.count",
                                              u"rowframe.table.columns"};
    const auto word = scanner.next(ShrTokenClass::word);
    if (!word)
        return true;
    const std::u16string path = ShrLower(*word);
    scanner.unget();
    // "rowframe.objects" is on the list and goes to the templates, "rowframe.color" and evaluate
    // stay with the instance, and a path such as "price.color" goes to the templates.
    return path != u"evaluate" && (!path.starts_with(u"rowframe.") || std::ranges::count(kLists, path) > 0);
}

// Nothing when an item fails: it may name a generated object, which the design copy does not have.
std::optional<RFDescribeResult> describeThroughDesignCopy(RFInstance& instance, std::u16string_view request) {
    RFDescribeResult result;
    // This tokenizer only finds where an item starts and of what kind it is. The context reads the
    // item with a scanner of its own, set to the same start, and hands back the position where it
    // ended.
    for (ShrTokenizer items(request); items.peek() != ShrTokenClass::end;) {
        const size_t start = items.position();
        RFInstance* const design = asksForTemplate(items) ? rfDesignCopyOf(instance) : nullptr;
        RFDescribeContext context(design ? *design : instance, request);
        context.outerInstance = design ? &instance : nullptr;
        context.scanner.moveTo(start);
        context.answer = std::move(result.text);
        if (!describeItem(context))
            return std::nullopt;
        result = {std::move(context.answer), context.object, context.column};
        items.moveTo(context.scanner.position());
    }
    return result;
}

} // namespace

RFDescribeResult rfInstanceDescribeEx(RFInstance& instance, std::u16string_view request) {
    // An empty result drops the partial answer with it, so the run below starts again at the first
    // item and nothing is answered twice.
    if (auto result = rfDesignCopyOf(instance) ? describeThroughDesignCopy(instance, request) : std::nullopt)
        return std::move(*result);
    RFDescribeContext context(instance, request);
    bool isAnswered = true;
    // Ends at the first item that fails. What was answered before it is kept, and the start of the
    // item goes into the reason.
    while (isAnswered && context.scanner.peek() != ShrTokenClass::end) {
        const size_t start = context.scanner.position();
        isAnswered = describeItem(context);
        if (!isAnswered)
            ShrNoteReason(rfMistakeInRequest(instance, request, start));
    }
    // rfInstanceDescribe passes on the text alone, so this mark is what tells its callers of a
    // failure.
    if (!isAnswered)
        context.answer += u'!';
    return {std::move(context.answer), context.object, context.column, isAnswered};
}

std::u16string rfInstanceDescribe(RFInstance& instance, std::u16string_view request) {
    return rfInstanceDescribeEx(instance, request).text;
}
