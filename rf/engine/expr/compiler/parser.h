// Reads one expression after the other from a text and makes checked trees of them.
#pragma once

#include "rf/engine/expr/context.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/report/messages.h"
#include "runtime/text/scanner.h"

class RFExprParser {
public:
    using Node = std::unique_ptr<RFExprNode>;

    RFExprParser(RFExprContext& context, std::u16string_view text) : scanner(text), m_text(text), m_context(context) {}

    // Null after an error, or when no expression begins here.
    Node parseExpression();

    // The first error counts.
    void fail(RFMessage error) { m_error = m_error == RFMessage::none ? error : m_error; }
    bool hasFailed() const { return m_error != RFMessage::none; }
    std::u16string message() const;
    std::u16string_view unknownName; // the last one that was met where a value may stand, as it was written
    std::u16string remark;           // how to mend the first error, where its message does not tell

    // In expressions "and" and "or" have the same precedence, from the left, and "not" applies to all that follows it.
    // SQL has other rules. This gives the text with parentheses where SQL would put them, or an empty text when both
    // read it alike.
    std::u16string asSqlReads() const;

    ShrTokenizer scanner;

private:
    struct Part { // of the text
        size_t begin, end;
    };
    struct Operator {
        std::u16string name; // lower case; empty: no operator follows
        int precedence = 0;
        bool isNegated = false;
    };

    // Operators (parser.cpp)
    Operator readOperator();
    Node parseOperators(int lowestPrecedence);
    Node parseOperand();
    Node parseLike(Node subject);
    Node makeMembership(std::u16string_view name, std::vector<Node> operands);
    Node parseIn(Node tested);
    Node parseBetween(Node tested);
    Node combine(const Operator& sign, Node left, Node right);
    Node makeNode(const RFExprOperation& operation, std::vector<Node> operands = {});
    Node require(Node node, RFMessage otherwise = RFMessage::operandMissing);
    void explainOperands(std::u16string_view sign, RFExprType left, RFExprType right);

    // Operands (parse_operands.cpp)
    Node parsePrimary();
    Node parseLiteral();
    Node parseNumberedColumn();
    Node parseName();
    int columnNamed(std::u16string_view name) const;
    Node makeItemReference(int column, bool original);
    std::optional<int16_t> parseRowOffset();
    Node parseComputedField(std::u16string_view name);
    Node parseArgument(std::u16string_view name);

    // Functions (parse_functions.cpp)
    using Rows = std::span<const RFExprOperation* const>;
    Node parseFunction(std::u16string_view name);
    Node parseBuiltIn(Rows rows);
    Node parsePlainFunction(Rows rows);
    Node parseNextOperand();
    Node parseChoice(Rows rows);
    Node parseCase(Rows rows);
    Node parseCaseValues(RFExprType tested);
    Node parseAggregate(Rows rows);
    Node parseShare(bool isRunning);
    Node makeAggregate(const RFExprOperation& operation, std::shared_ptr<RFAggregate> aggregate);
    std::u16string parseRange(RFAggregate& aggregate);
    void parseDistinct(RFAggregate& aggregate);
    Node parseColumnFunction(const RFExprOperation& operation);
    Node parseCrosstabFunction(Rows rows);
    Node parseUserFunction(std::u16string_view name, bool inPaint);

    // Operators of one chain, for asSqlReads()
    void noteAnd(size_t behindLastOr);

    const std::u16string_view m_text;
    RFExprContext& m_context;
    std::vector<Part> m_partsOfSql;                 // conditions that SQL would read as one group
    size_t m_firstJoin = std::u16string_view::npos; // "and" or "or" in the condition that was read last
    RFMessage m_error = RFMessage::none;
    int m_nesting = 0;
    bool m_inLikePattern = false;
    bool m_inPaint = false; // directly: a function of the host may give nothing here
};

// Whether an operand of the letter in the operation table takes a value of the type.
bool rfExprAccepts(char letter, RFExprType type);
// The complaint about an operand that has another type than the letter asks for.
RFMessage rfExprWants(char letter);
