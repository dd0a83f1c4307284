/*
 * Judges from the text of a select item whether its results can be added up. kindOf takes the item
 * apart at its weakest operator, asks itself about the parts, and lets sumOf, productOf and
 * kindOfCall join the answers. Plain columns are put to the caller's isAmount. Whatever is not
 * recognised becomes unsure, which ends as "no", so that doubt never leads to a total.
 */
#include "rf/gen/pages/additive.h"

#include "runtime/database/sql_text.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using IsAmount = std::function<bool(std::u16string_view)>;

// The order counts: productOf takes the greater of ofRow and amount.
enum class Kind : uint8_t {
    unsure, // an average, a rank, a share, or something that nobody knows here
    constant,
    ofRow,    // a column such as a price
    amount,   // of a row: it adds up
    sumOfRows // adds up, but only with its like
};

bool isAnyOf(std::u16string_view word, std::initializer_list<std::u16string_view> words) {
    return std::ranges::any_of(words, [&](std::u16string_view each) { return ShrEqualsIgnoringCase(word, each); });
}

// True for an empty text too, which kindOf has sorted out before.
bool isNumber(std::u16string_view text) {
    return std::ranges::all_of(text, [](char16_t c) { return ShrIsDigit(c) || c == u'.'; });
}

bool isName(std::u16string_view text) {
    constexpr std::u16string_view kSigns = u"_.\"`[]$";
    return std::ranges::all_of(
        text, [&](char16_t c) { return ShrIsAlphabetic(c) || ShrIsDigit(c) || kSigns.find(c) != kSigns.npos; });
}

// The last of the signs that stands outside of brackets and quotes, with something in front of it.
size_t lastOf(std::u16string_view text, std::u16string_view signs) {
    size_t last = text.npos;
    int depth = 0;
    char16_t quote = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const char16_t c = text[i];
        // Inside quotes nothing counts until the same sign comes again, so brackets in a text do
        // not disturb the depth.
        if (quote != 0 || c == u'\'' || c == u'"' || c == u'`') {
            quote = quote == 0 ? c : c == quote ? 0 : quote;
            continue;
        }
        depth += (c == u'(') - (c == u')');
        // A sign at the very start is no operator between two operands. Taking the last one keeps
        // the order of calculation: "a - b - c" is parted into "a - b" and "c".
        if (depth == 0 && i > 0 && signs.find(c) != signs.npos)
            last = i;
    }
    return last;
}

// An amount plus a constant is unsure: 10 + 1 and 20 + 1 add up to 32, but the total of 30 plus 1
// is 31.
Kind sumOf(Kind a, Kind b) {
    return a == b ? a : Kind::unsure;
}

// A constant factor changes nothing. A price times a quantity is an amount as soon as one of them
// is, but the product of two sums is not the sum of products.
Kind productOf(Kind a, Kind b) {
    if (a == Kind::constant || b == Kind::constant)
        return a == Kind::constant ? b : a;
    const auto isOfRow = [](Kind kind) { return kind == Kind::ofRow || kind == Kind::amount; };
    return isOfRow(a) && isOfRow(b) ? std::max(a, b) : Kind::unsure;
}

Kind kindOf(std::u16string_view item, const IsAmount& isAmount);

Kind kindOfCall(std::u16string_view function, std::u16string_view operands, const IsAmount& isAmount) {
    const std::vector<std::u16string_view> list = ShrSqlSplitList(operands);
    const std::u16string_view first = list.empty() ? u"" : list[0];
    // A distinct value may occur in several groups and would be counted in each of them.
    if (isAnyOf(function, {u"sum", u"total", u"count"}))
        return ShrLower(first).starts_with(u"distinct") ? Kind::unsure : Kind::sumOfRows;
    // Just the first operand is judged, not the substitute or the number of digits.
    if (isAnyOf(function, {u"coalesce", u"ifnull", u"nvl", u"round"}))
        return kindOf(first, isAmount);
    // The last " as " belongs to this cast; an earlier one may be part of a cast inside.
    const size_t type = ShrLower(first).rfind(u" as ");
    return isAnyOf(function, {u"cast"}) && type != first.npos ? kindOf(first.substr(0, type), isAmount) : Kind::unsure;
}

Kind kindOf(std::u16string_view item, const IsAmount& isAmount) {
    item = ShrTrim(item);
    if (item.empty())
        return Kind::unsure;
    // Plus and minus bind weakest, so they are looked for before the other operators.
    if (const size_t sign = lastOf(item, u"+-"); sign != item.npos)
        return sumOf(kindOf(item.substr(0, sign), isAmount), kindOf(item.substr(sign + 1), isAmount));
    if (const size_t sign = lastOf(item, u"*/%"); sign != item.npos) {
        const Kind left = kindOf(item.substr(0, sign), isAmount), right = kindOf(item.substr(sign + 1), isAmount);
        // Dividing by a constant keeps the kind. Any other divisor makes a share.
        return item[sign] == u'*'                              ? productOf(left, right)
               : item[sign] == u'/' && right == Kind::constant ? left
                                                               : Kind::unsure;
    }
    if (item[0] == u'-' || item[0] == u'+')
        return kindOf(item.substr(1), isAmount);
    // A cast like "price::numeric". The comparison makes sure that the colons stand outside of
    // brackets, and that no second cast follows.
    if (const size_t type = item.find(u"::"); type != item.npos && type == lastOf(item, u":") - 1)
        return kindOf(item.substr(0, type), isAmount);
    if (isNumber(item))
        return Kind::constant;
    if (isName(item))
        return isAmount(item) ? Kind::amount : Kind::ofRow;
    // What follows a call makes another thing of it, like "over (...)".
    const size_t open = item.find(u'(');
    // Without its last bracket a plain call has no blank at depth 0. "sum(a) over (order by b)"
    // has some, and is refused.
    const bool isCall = open != item.npos && item.back() == u')' && isName(item.substr(0, open)) &&
                        lastOf(item.substr(0, item.size() - 1), u" ") == item.npos;
    if (!isCall)
        return Kind::unsure;
    const std::u16string_view inside = item.substr(open + 1, item.size() - open - 2);
    // With nothing in front of the bracket the item is merely enclosed in brackets.
    return open == 0 ? kindOf(inside, isAmount) : kindOfCall(item.substr(0, open), inside, isAmount);
}

} // namespace

RFAddingUp rfAddingUp(std::u16string_view item, const IsAmount& isAmount) {
    const Kind kind = kindOf(item, isAmount);
    return kind == Kind::amount ? RFAddingUp::asColumn : kind == Kind::sumOfRows ? RFAddingUp::asSum : RFAddingUp::no;
}
