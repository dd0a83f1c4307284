// What the names in an expression mean, and the compiler that turns texts into properties.
#pragma once

#include "rf/engine/expr/node.h"

#include <memory>
#include <span>
#include <string>
#include <string_view>

struct RFRetrievalArgument;

// Columns, arguments and groups are those of the instance. Whoever compiles for something else, or knows computed
// fields, overrides what differs.
class RFExprContext {
public:
    explicit RFExprContext(RFInstance& instance) : instance(instance) {}
    virtual ~RFExprContext() = default;

    RFInstance& instance;

    // Names come in lower case. A column may also be named by the object that shows it. 0: no column.
    virtual int columnNumber(std::u16string_view name) const;
    // None when there is no such field, or it did not compile yet. Asked at every evaluation of a reference.
    virtual const RFPropertyExpr* computedField(std::u16string_view name) const;
    virtual std::span<const RFRetrievalArgument> arguments() const;
    virtual int groupCount() const;
    // Of a crosstab: the column was generated for this value (from 1), and for this text at a level of its dimension.
    virtual bool isGeneratedColumn(int column, int value) const;
    virtual bool isGeneratedColumn(int column, int value, int level, std::u16string_view text) const;
};

// How the text of a property is split: the whole text is the expression, or a default stands before a tab.
enum class RFExprForm { whole, defaultAndExpression };

// Null when the text does not compile; the message says why. An empty expression gives null without a message.
std::shared_ptr<RFPropertyExpr> rfExprCompile(RFExprContext& context, std::u16string_view text, RFExprKind expected,
                                              RFExprForm form, std::u16string& message);
// For texts that users and hosts give: shows them what is wrong.
std::shared_ptr<RFPropertyExpr> rfInstanceCompileExpr(RFInstance& instance, std::u16string_view text,
                                                      RFExprKind expected);
// Compiles a property's text again, after names have come or gone. When that fails the property keeps its text and
// gives its default.
bool rfExprRecompile(RFExprContext& context, RFPropertyExpr& property, RFExprForm form, std::u16string& message);
// A property that reads one column.
std::shared_ptr<RFPropertyExpr> rfExprMakeColumnReference(RFExprContext& context, int column);
// The same property for a row further on.
RFProperty rfExprWithRowOffset(const RFProperty& property, int rowOffset);

class ShrTokenizer;

struct RFSortKey {
    std::shared_ptr<RFPropertyExpr> key;
    bool isDescending = false;
    bool isBinary = false; // texts compare by code unit, not in the user's order
};
// "a", "desc" and so on, if that comes next.
RFSortKey rfExprAcceptDirection(ShrTokenizer&);
// Reads "expression [direction], ...". A key that does not compile ends the list: nothing is given then, unless the
// keys before it are to be kept.
std::vector<RFSortKey> rfExprParseSortList(RFExprContext& context, std::u16string_view text, bool keepsGoodKeys,
                                           std::u16string& message);
