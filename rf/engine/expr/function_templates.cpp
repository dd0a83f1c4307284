#include "rf/engine/expr/function_templates.h"

#include "rf/engine/expr/compiler/parser.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// "%s" is the range of a total. Hosts have lists that go by these, and count them: younger functions stand below.
// clang-format off
constexpr std::u16string_view kTemplates[] = {
    u"abs( x )", u"acos( x )", u"asc( s )", u"ascA( s )", u"asin( s )", u"atan( s )", u"avg( #x for %s )",
    u"bitmap ( s )", u"case( x when a then b when c then d... else e)", u"ceiling( x )", u"char( x )",
    u"charA( x )", u"cos( x )", u"count( #x for %s )", u"crosstabavg( 1 )", u"crosstabavgdec( 1 )",
    u"crosstabcount( 1 )", u"crosstabmax( 1 )", u"crosstabmaxdec( 1 )", u"crosstabmin( 1 )", u"crosstabmindec( 1 )",
    u"crosstabsum( 1 )", u"crosstabsumdec( 1 )", u"cumulativePercent( #x for %s )", u"cumulativeSum( #x for %s )",
    u"currentRow()", u"date( s )", u"datetime( s )", u"day( d )", u"dayname( d )", u"daynumber( d )",
    u"daysafter( d, d )", u"dec( s )", u"describe( s )", u"exp( x )", u"fact( x )", u"fill( s, x )",
    u"fillA( s, x )", u"first( #x for %s )", u"fontheight( s )", u"getrow()", u"getpaintdc()",
    u"getpaintrectheight()", u"getpaintrectwidth()", u"getpaintrectx()", u"getpaintrecty()", u"gettext()",
    u"hour( t )", u"if( b, t, f )", u"int( x )", u"integer( s )", u"isDate( s )", u"isExpanded( n,n )",
    u"isNull( x )", u"isNumber( s )", u"isRowModified()", u"isRowNew()", u"isSelected()", u"isTime( s )",
    u"large( #x, #x, n for %s )", u"last( #x for %s )", u"lastpos( s, s, x )", u"left( s, n )", u"leftA( s, n )",
    u"leftTrim( s )", u"len( s )", u"lenA( s )", u"log( x )", u"logten( x )", u"long( s )", u"lookupdisplay( #x )",
    u"lower( s )", u"match( s, s )", u"max( #x for %s )", u"median( #x for %s )", u"mid( s, start, len )",
    u"midA( s, start, len )", u"min( #x for %s )", u"minute( t )", u"mod( x, y )", u"mode( #x for %s )",
    u"month( d )", u"now()", u"number( s )", u"page()", u"pageabs()", u"pageAcross()", u"pageCount()",
    u"pageCountAcross()", u"paint(s)", u"percent( #x for %s)", u"pi( x )", u"pos( s, s, x )", u"posA( s, s, x )",
    u"profileint( s, s, s, x)", u"profilestring( s, s, s, s)", u"rand( x )", u"real( s )", u"relativedate( d, x )",
    u"relativetime( t, x )", u"replace( s, x, y, s )", u"replaceA( s, x, y, s )", u"rgb( r, g, b)", u"richtext(s)",
    u"richtextfile(s)", u"right( s, n )", u"rightA( s, n )", u"rightTrim( s )", u"round( x, x )", u"rowcount()",
    u"rowheight()", u"second( t )", u"secondsafter( t, t )", u"sign( x )", u"sin( x )",
    u"small( #x, #x, n for %s )", u"space( x )", u"sqrt( x )", u"stdev( #x for %s )", u"stdevp( #x for %s )",
    u"string( x, s )", u"striprtf( s )", u"sum( #x for %s )", u"tan( x )", u"time( s )", u"today()", u"trim( s )",
    u"truncate( x, y )", u"upper( s )", u"var( #x for %s )", u"varp( #x for %s )", u"wordcap( s )", u"year( d )",
};
// clang-format on
constexpr std::u16string_view kYoungerTemplates[] = {u"numberFormat( #x for all )", u"roundedFormat( #x for all )"};

} // namespace

std::vector<std::u16string> rfFunctionTemplates() {
    std::vector<std::u16string> templates = rfAgreedFunctionTemplates(0);
    templates.insert(templates.end(), std::begin(kYoungerTemplates), std::end(kYoungerTemplates));
    std::ranges::stable_sort(templates, [](const auto& a, const auto& b) { return ShrCompareIgnoringCase(a, b) < 0; });
    return templates;
}

std::vector<std::u16string> rfAgreedFunctionTemplates(int level) {
    constexpr int kPage = -2, kCrosstab = -3;
    const std::u16string range = level > 0            ? rfFormatMessage(u"group %d", {level})
                                 : level == kPage     ? u"page"
                                 : level == kCrosstab ? u"crosstab"
                                                      : u"all";
    std::vector<std::u16string> templates;
    for (const std::u16string_view pattern : kTemplates)
        templates.push_back(rfFormatMessage(pattern, {range}));
    return templates;
}

std::u16string rfFilterProblem(RFInstance& instance, std::u16string_view text) {
    std::u16string problem;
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
