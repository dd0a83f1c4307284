// Values of expressions for a row. Evaluation never fails: what cannot be had is null. Only host code that destroys the
// report from inside a function ends it, with RFInvalidObjectException.
#pragma once

#include "rf/engine/common/data_buffer.h"
#include "rf/engine/expr/node.h"

struct RFEvalContext {
    RFInstance& instance;
    const RFColumnTable& table;
    int row = 0; // counted from 0
    RFBufferKind buffer = RFBufferKind::primary;
    // Evaluate for this row, wherever it stands. References to other rows are null then.
    const RFRow* only = nullptr;
};

// Evaluates row after row without allocating. Texts it gives lie in the rows, in the expression, or in the evaluator's
// own memory: they are valid until the next value is asked for.
class RFExprEvaluator {
public:
    explicit RFExprEvaluator(const RFEvalContext& context);
    ~RFExprEvaluator();

    void moveTo(int row);
    void moveTo(const RFRow& row); // see RFEvalContext::only

    RFValueView value(const RFExprNode& tree);
    double number(const RFExprNode& tree); // kNullNumber for null
    // 1 true, 0 false, -1 unknown. Callers that keep or find rows take exactly 1 as true.
    int boolean(const RFExprNode& tree);

    RFEvalContext context;
};

// For one row. The property's default counts when its expression gives null.
RFValue rfExprEvaluate(const RFPropertyExpr& expression, const RFEvalContext& context);
int rfExprEvalBoolean(const RFPropertyExpr& expression, const RFEvalContext& context);

// The value of a bound total for the context's row, in the total's own type; totals that are stale are computed first.
RFValueView rfAggregateValue(const RFEvalContext& context, const RFAggregate& aggregate);

// Properties for the instance's evaluation row. A missing property gives 0, an empty text, or what the caller names.
int32_t rfInstanceEvalCoordinate(RFInstance& instance, const RFProperty& property); // in pixels along its axis
int32_t rfInstanceEvalInteger(RFInstance& instance, const RFProperty& property, int32_t otherwise = 0);
double rfInstanceEvalNumberProperty(RFInstance& instance, const RFProperty& property);
bool rfInstanceEvalBooleanProperty(RFInstance& instance, const RFProperty& property);
// Valid until the property is evaluated again.
std::u16string_view rfInstanceEvalStringProperty(RFInstance& instance, const RFProperty& property);
// The constant part in pixels, nothing evaluated.
int32_t rfCoordinateConstantToPixels(const RFInstance& instance, const RFProperty& property);
