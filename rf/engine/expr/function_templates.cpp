/*
 * Builds the lists of function templates and checks expressions that people type. The lists come
 * from the operations' own template lines, filtered by token, filled in with a range and sorted;
 * the agreed list is the same thing with a cut-off and one line moved. The checks compile or parse
 * the text against the names of the instance, and what they give back is the reason for a failure,
 * not the expression.
 */
#include "rf/engine/expr/function_templates.h"

#include "rf/engine/expr/compiler/parser.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Hosts rely on the length of their list, so functions that were added later, with higher numbers, are not in it.
constexpr int kLastAgreed = 359;

// The cut-off is inclusive. The range goes into each line as its format argument, and sorting
// comes after that, so the order is that of the finished texts.
std::vector<std::u16string> linesUpTo(int lastToken, std::u16string_view range) {
    std::vector<std::u16string> lines;
    for (const RFExprOperation* function : rfExprFunctions())
        if (function->token <= lastToken && !function->line.empty() && function->line != rfexpr::kUnlisted)
            lines.push_back(rfFormatMessage(function->line, {range}));
    std::ranges::sort(lines, [](const auto& a, const auto& b) { return ShrCompareIgnoringCase(a, b) < 0; });
    return lines;
}

} // namespace

std::vector<std::u16string> rfFunctionTemplates() {
    return linesUpTo(INT16_MAX, u"all");
}

std::vector<std::u16string> rfAgreedFunctionTemplates(int level) {
    constexpr int kPage = -2, kCrosstab = -3;
    // A level of 2 gives "group 2", while 0 and negative levels other than -2 and -3 give "all".
    std::vector<std::u16string> lines = linesUpTo(kLastAgreed, level > 0        ? rfFormatMessage(u"group %d", {level})
                                                               : level == kPage ? u"page"
                                                               : level == kCrosstab ? u"crosstab"
                                                                                    : u"all");
    // Hosts expect getrow() before getpaintdc(), although the alphabet puts it behind.
    const auto row = std::ranges::find(lines, u"getrow()");
    // With getpaintdc() at 5 and getrow() at 7, getrow() moves to 5 and the lines at 5 and 6 move
    // up by one. Both must be in the list, in that order, or the range is not valid.
    std::rotate(std::ranges::find(lines, u"getpaintdc()"), row, row + 1);
    return lines;
}

std::u16string rfFilterProblem(RFInstance& instance, std::u16string_view text) {
    std::u16string problem;
    // Any kind is let through here, so that an expression that is correct but no condition gets
    // its own message below.
    const RFProperty condition = rfExprCompile(*instance.names, text, RFExprKind::any, RFExprForm::whole, problem);
    if (!condition)
        return problem.empty() ? rfLoadMessage(RFMessage::expressionNotValid) : problem;
    if (condition->kind != RFExprKind::boolean)
        return rfLoadMessage(RFMessage::conditionExpected);
    return condition->tree && rfExprContainsAggregate(*condition->tree) ? rfLoadMessage(RFMessage::aggregateNotAllowed)
                                                                        : u"";
}

std::u16string_view rfUnknownName(RFInstance& instance, std::u16string_view text) {
    RFExprParser parser(*instance.names, text);
    return parser.parseExpression() ? std::u16string_view() : parser.unknownName;
}
