/*
 * Rewrites the text of a property so that it suits another column of a crosstab. The expression is
 * read token by token; only names, column numbers and quoted texts that need it are replaced, and
 * everything between them is copied as written. Placeholders beginning with "@" are filled in both
 * in constants and in quoted texts.
 */
#include "rf/crosstab/reaiming.h"

#include "runtime/text/scanner.h"
#include "runtime/text/text.h"

namespace {

// Digits that cannot be read give 0, which is not a valid level.
int numberOf(std::u16string_view digits) {
    const auto number = RFValue::parse(digits, RFValueType::longInteger);
    return number ? number->view().longInteger : 0;
}

std::u16string ExpandDerivedText(std::u16string_view text, const RFCrosstabPlaceholders& keys) {
    std::u16string expanded;
    // A word replaces "@" and what follows up to the next blank; a literal replaces the rest of
    // the text. With "May", "Sales @month total" becomes "Sales May total" or "Sales May". The
    // inserted key is not searched again, so it may contain "@" itself.
    for (size_t at; (keys.word || keys.literal) && (at = text.find(u'@')) != text.npos;) {
        expanded.append(text.substr(0, at)).append(keys.word ? *keys.word : *keys.literal);
        text.remove_prefix(keys.word ? std::min(text.find(u' ', at), text.size()) : text.size());
    }
    return expanded.append(text);
}

std::u16string reaimed(std::u16string_view expression, const RFCrosstabAim& aim, const RFCrosstabPlaceholders& keys) {
    std::u16string result;
    size_t copied = 0;
    int level = -1; // the last number in the call of a crosstab function; -1 outside
    ShrTokenizer scanner(expression);
    for (ShrTokenClass kind; (kind = scanner.peek()) != ShrTokenClass::end;) {
        const size_t before = scanner.position();
        const std::u16string token(scanner.next(kind).value_or(u""));
        const size_t end = scanner.position();
        // Adds the unchanged text since the last replacement, then the new text in place of the
        // current token. Replacements must therefore come from left to right.
        const auto replace = [&](size_t start, std::u16string_view text) {
            result.append(expression.substr(copied, start - copied)).append(text);
            copied = end;
        };
        // A word before "(" is a function and is not renamed, even if a column has the same name.
        if (kind == ShrTokenClass::word && scanner.peek() == ShrTokenClass::open) {
            level = ShrLower(token).starts_with(u"crosstab") ? 0 : -1;
        } else if (kind == ShrTokenClass::close) {
            level = -1;
        } else if (kind == ShrTokenClass::integer && level >= 0) {
            // The last integer counts: in a call with the arguments 1, 2, "@month", the text
            // belongs to level 2.
            level = numberOf(token);
        } else if (kind == ShrTokenClass::word) {
            if (const auto own = aim.names.find(ShrLower(token)); own != aim.names.end())
                replace(end - token.size(), own->second);
        } else if (kind == ShrTokenClass::columnNumber) {
            // With `firstValue` 4, `valueCount` 2 and `columnShift` 6, column 5 becomes 11, while
            // 6 stays.
            const int column = numberOf(token);
            if (column >= aim.firstValue && column < aim.firstValue + aim.valueCount)
                replace(end - token.size(), ShrIntegerText(column + aim.columnShift));
        } else if (kind == ShrTokenClass::quoted) {
            // The whole literal is replaced with its quotes, so the start is found by skipping the
            // blanks before it, not from the length of the token.
            const size_t start = expression.find_first_not_of(u' ', before);
            // Inside a crosstab function the text names a key, so it becomes the literal for this
            // group and level. `aim.keys`, if set, must not be empty.
            if (aim.keys && level >= 1 && level <= aim.keys->front().levelCount() && token.starts_with(u'@'))
                replace(start, rfCrosstabTotalLiteral(*aim.keys, aim.group, level));
            else if (const std::u16string text = ExpandDerivedText(token, keys); text != token)
                replace(start, u'"' + rfSyntaxEscapeText(text) + u'"');
        }
    }
    return result.append(expression.substr(copied));
}

} // namespace

std::u16string rfCrosstabReaim(const RFPropertyExpr& property, const RFCrosstabAim& aim,
                               const RFCrosstabPlaceholders& keys) {
    const std::u16string_view source = property.source;
    if (property.expected == RFExprKind::any || property.expected == RFExprKind::list)
        return reaimed(source, aim, keys);
    // Other properties hold a constant, and behind a tab possibly an expression. The constant only
    // gets its placeholders filled in, so words in it that look like column names stay.
    const size_t tab = source.find(u'\t');
    const std::u16string constant = ExpandDerivedText(source.substr(0, tab), keys);
    return tab == source.npos ? constant : constant + u'\t' + reaimed(source.substr(tab + 1), aim, keys);
}
