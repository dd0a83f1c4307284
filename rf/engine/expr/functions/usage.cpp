/*
 * Puts into words what an operation takes and what a type is called. Operations with a syntax of
 * their own get a fixed phrase; for the others rfExprOperandsOf goes through the operand letters
 * and lets wordFor name each. The views returned are of literals, so they stay valid.
 */
#include "rf/engine/expr/functions/usage.h"

namespace {

// Decimals are called numbers as well: only results tell them apart.
std::u16string_view wordFor(char letter) {
    switch (letter) {
    case 's':
        return u"text";
    case 'b':
        return u"condition";
    case 'd':
        return u"date";
    case 't':
        return u"time";
    case 'T':
        return u"time or date";
    case 'x':
        return u"value";
    // Takes in n, N and m of the function tables.
    default:
        return u"number";
    }
}

} // namespace

std::u16string rfExprOperandsOf(const RFExprOperation& operation) {
    switch (operation.syntax) {
    case RFExprSyntax::choice:
        return u"condition, value, other value";
    case RFExprSyntax::caseOf:
        return u"value when … then … else …";
    case RFExprSyntax::column:
        return u"column";
    case RFExprSyntax::aggregate:
        // These two name an order and a place as well; the other aggregates share the phrase
        // below.
        if (operation.name == u"LARGE" || operation.name == u"SMALL")
            return u"value, order, place for range";
        [[fallthrough]];
    case RFExprSyntax::share:
    case RFExprSyntax::runningShare:
        return u"value for range";
    case RFExprSyntax::crosstab:
        return operation.operands.empty() ? u"value" : u"value, level, text";
    default:
        break;
    }
    std::u16string operands;
    bool isOptional = false;
    for (const char letter : operation.operands) {
        // Once | has come, all further operands are optional: "sn|n" gives "text, number,
        // [number]".
        isOptional |= letter == '|';
        if (letter == '|')
            continue;
        operands += operands.empty() ? u"" : u", ";
        operands += isOptional ? u"[" + std::u16string(wordFor(letter)) + u"]" : std::u16string(wordFor(letter));
    }
    return operands;
}

std::u16string_view rfExprWordFor(RFExprType type) {
    switch (type) {
    case RFExprType::text:
        return u"a text";
    case RFExprType::number:
    case RFExprType::decimal:
        return u"a number";
    case RFExprType::boolean:
        return u"a condition";
    case RFExprType::time:
        return u"a time";
    case RFExprType::date:
        return u"a date";
    default:
        return u"a picture";
    }
}
