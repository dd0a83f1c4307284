// Expressions as statements of the client script: for rules, computed fields and formats that a live page evaluates
// itself. What each operation becomes stands in its row (RFExprScript).
#pragma once

#include "rf/engine/expr/node.h"
#include "rf/engine/expr/property.h"
#include "rf/output/web/markup.h"

#include <optional>

// The sections of the template that the statements call, in the order met.
using RFScriptSectionList = std::vector<std::u16string_view>;

class RFExprScriptWriter {
public:
    explicit RFExprScriptWriter(uint8_t lacking) : m_lacking(lacking) {} // what RFExprScript may need

    // Statements that leave the value in the target. Nothing when a part of the expression has no form in the script.
    std::optional<std::u16string> Translate(const RFPropertyExpr&, std::u16string_view target);
    static void WriteSourceComment(RFMarkup&, const RFPropertyExpr&);

    RFScriptSectionList sections;

private:
    // The script is never asked to carry null along: every value comes with the tests that say when it is null.
    struct Value {
        std::u16string text = {};
        std::vector<std::u16string> nullWhen = {};
        bool isVariable = false; // that is null just when the tests say so

        bool isAlwaysNull() const;
        std::u16string condition() const;
    };
    Value valueOf(const RFExprNode&);
    Value ofOperands(const RFExprNode&);
    Value ofLiteral(const RFExprNode&);
    Value ofField(const RFExprNode&);
    Value ofColumn(const RFExprNode&);
    Value ofChoice(const RFExprNode&);
    Value ofString(const RFExprNode&);
    Value ofNullTest(const RFExprNode&);
    Value asText(const RFExprNode&, Value, std::u16string_view format);
    Value variable(std::u16string_view value);
    std::u16string guarded(const Value&, std::u16string_view whenNull, std::u16string target = {});
    std::u16string NextTempName(std::u16string_view prefix);
    RFMarkup& line(int deeper = 0);
    void requireFunctionsOf(std::u16string_view script);
    Value fail();

    const uint8_t m_lacking;
    RFMarkup m_statements;
    bool m_hasFailed = false;
    unsigned m_temporaries = 0;
    int m_indent = 1;
};

// A value as the script writes it; "null" for null and for blobs.
struct RFScriptValue {
    RFValueView value;
    void writeTo(RFMarkup&) const;
};
// A number with all its digits and a point, whatever the region.
void rfWriteExactNumber(RFMarkup&, const RFValueView&);
