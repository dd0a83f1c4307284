// Every attribute of a definition that may vary by row is a property: a constant, or an expression with a default.
#pragma once

#include "runtime/value/value.h"

#include <memory>
#include <string>
#include <vector>

struct RFExprNode;
struct RFInstance;

// What the text of a property must yield. Also the token of its root in compiled expressions.
enum class RFExprKind : int16_t {
    boolean = 34,
    number = 35,
    longInteger = 36, // positions, sizes, colours and most other settings
    text = 37,
    displayFormat = 38,
    date = 39,
    time = 40,
    datetime = 41,
    bitmap = 42,
    pointer = 43, // name of a mouse pointer
    any = 175,    // the whole text is one expression of whatever type
    list = 182,
    decimal = 299,
    paint = 350,
    richText = 357,
    richTextFile = 359,
};

// Of these kinds the whole text is one expression; all others may have a default before a tab.
constexpr bool rfHasNoDefault(RFExprKind kind) {
    return kind == RFExprKind::any || kind == RFExprKind::number || kind == RFExprKind::list;
}

// Which way a size or position runs, so that it can be turned into pixels.
enum class RFAxis : uint8_t { none, horizontal, vertical };

class RFPropertyExpr {
public:
    explicit RFPropertyExpr(RFExprKind kind, RFAxis axis = RFAxis::none);
    ~RFPropertyExpr();
    RFPropertyExpr(const RFPropertyExpr&) = delete;

    RFExprKind kind;
    RFExprKind expected; // what was asked for: `any` takes the kind of its expression
    RFAxis axis;
    // The text as written: a plain value, or default, tab, expression; for kind any the expression alone.
    std::u16string source;
    // The compiled expression. None for a constant. Whoever evaluates it holds it: host code may replace it meanwhile.
    std::shared_ptr<RFExprNode> tree;
    // The constant, or what counts when the expression gives null.
    RFValue fallback;
    // How many rows behind the requested one the value is taken from: labels stand side by side, and each shows another
    // row.
    int rowsFurther = 0;
    // Of a list: one property for each of its expressions.
    std::vector<std::shared_ptr<const RFPropertyExpr>> elements;
    // The text names something that is not known yet; it is compiled again when everything has been read.
    bool deferred = false;
    int line = 0; // of the definition, when it did not compile in the end; 0 where that has no lines

    bool isConstant() const { return !tree && elements.empty(); }

    // The last value, kept by the evaluators for constants and for readers of the current row.
    struct Cache {
        uint32_t generation = 0; // RFInstance::metricsGeneration it was made for; 0 is none
        int32_t pixels = 0;
        std::u16string text;
    };
    mutable Cache cache;
};

// Equal constants are shared between objects. Nobody changes a property in place: a new one takes its place.
using RFProperty = std::shared_ptr<const RFPropertyExpr>;
