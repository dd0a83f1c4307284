// Compiled expressions. Every node refers to one row of the operation table (functions/operations.h), which says what
// it is called, what operands it takes, what it yields and which function evaluates it; nothing else switches on
// operations.
#pragma once

#include "rf/engine/expr/property.h"

#include <memory>
#include <string>
#include <vector>

struct RFExprOperation;
struct RFExprPrepared;

enum class RFExprType : uint8_t {
    text = 0,
    number = 1,
    boolean = 3,
    time = 5,
    date = 6, // with or without time
    bitmap = 7,
    none = 8,
    decimal = 9,
    paint = 10,
    richText = 11,
    richTextFile = 12,
};

constexpr bool rfIsNumeric(RFExprType type) {
    return type == RFExprType::number || type == RFExprType::decimal;
}

struct RFTotalKind; // rf/engine/rows/totals/aggregate_kinds.h

// The rows that a total is taken over: a group's level from 0, or one of these.
enum RFAggregateRange : int16_t {
    kOverAllRows = -1,
    kOverPage = -2,
    kOverObject = -3, // the rows of one graph category, crosstab cell or data row of an embedded object
};

// A total inside an expression. Equal totals of a report are one: binding an expression makes it refer to the total in
// the report's list, and its values are read by range and slot.
struct RFAggregate {
    RFAggregate();
    ~RFAggregate();

    const RFTotalKind* kind = nullptr;
    RFExprType type = RFExprType::number; // of the total
    int16_t range = kOverAllRows;
    int slot = -1; // in the list of its range, once bound

    std::unique_ptr<RFExprNode> argument;
    std::unique_ptr<RFExprNode> order;    // of large and small: what decides
    std::unique_ptr<RFExprNode> position; // of large and small: which one, from 1
    // Only the first row with each combination of these values counts. Without any, the argument (order, if there is
    // one) itself.
    bool isDistinct = false;
    std::vector<std::unique_ptr<RFExprNode>> distinctBy;

    std::vector<RFExprNode*> expressions() const; // all of the above
};

struct RFAggregateLists {
    using List = std::vector<std::shared_ptr<RFAggregate>>;

    List report, page, object;
    std::vector<List> groups; // outermost first

    List& of(int range);
};

struct RFExprNode {
    explicit RFExprNode(const RFExprOperation& operation);
    ~RFExprNode();
    std::unique_ptr<RFExprNode> clone() const;

    const RFExprOperation* operation;
    RFExprType type;
    bool original = false;   // of a column: the value that was retrieved
    bool mayRunHost = false; // something below may run code of the host
    // Of a column, and of functions that read a row: how many rows further on.
    int16_t rowOffset = 0;
    int16_t depth = 1;
    // The column, argument or value of a crosstab that the node reads, and the level of the crosstab's dimension.
    int32_t number = 0;
    int32_t level = 0;
    std::vector<std::unique_ptr<RFExprNode>> operands;
    RFValueView literal;                            // all but texts
    std::u16string text;                            // of a literal; a name in lower case
    std::shared_ptr<RFAggregate> aggregate;         // of a total
    std::shared_ptr<const RFExprPrepared> prepared; // made once from a literal operand: a pattern, a display format
};

// TODAY brings the time of day, for formats that show it and for comparisons with other times. Where neither asks for
// it, TODAY is a date, and so is a day counted from it.
bool rfIsToday(const RFExprNode& node);

// What a tree refers to, for refreshing objects when items change and for recompiling when names go.
struct RFExprReferences {
    std::vector<int> columns;
    std::vector<std::u16string> computedFields;
    std::vector<std::u16string> userFunctions;
    std::vector<std::u16string_view> functions; // built-in ones, by their names in upper case
    bool hasAggregate = false;
    bool hasPageAggregate = false; // a total of the rows of a page
    bool readsOtherRows = false;   // items of rows further on
    bool hasCrosstabFunction = false;
};
RFExprReferences rfExprCollectReferences(const RFExprNode& tree);

// The number of a column when the tree is nothing but its current value in the current row; 0 otherwise.
int rfExprPlainColumn(const RFExprNode& tree);
bool rfExprContainsAggregate(const RFExprNode& tree);
bool rfExprTreesEqual(const RFExprNode* a, const RFExprNode* b);
// Enters the totals of a tree in the lists of their ranges, or finds them there.
void rfInstanceBindExprAggregates(RFAggregateLists& lists, RFExprNode& tree);
