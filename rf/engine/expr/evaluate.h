// Values of properties and computed fields for a row. Evaluation never fails: what cannot be had is null, and a null
// property takes its default.
#pragma once

#include "rf/engine/common/data_buffer.h"
#include "rf/engine/expr/property.h"

struct RFEvalContext {
    RFInstance& instance;
    const RFColumnTable& table;
    int row = 0; // counted from 0
    RFBufferKind buffer = RFBufferKind::primary;
};

// The value of an expression in one row, in its own type.
RFValue rfExprEvaluate(const RFPropertyExpr& expression, const RFEvalContext& context);
// 1 true, 0 false, -1 unknown. Callers that keep or find rows take exactly 1 as true.
int rfExprEvalBoolean(const RFPropertyExpr& expression, const RFEvalContext& context);

// Properties for the instance's evaluation row. A missing property gives 0, an empty text, or what the caller names.
int32_t rfInstanceEvalCoordinate(RFInstance& instance, const RFProperty& property); // in pixels along its axis
int32_t rfInstanceEvalInteger(RFInstance& instance, const RFProperty& property, int32_t otherwise = 0);
double rfInstanceEvalNumberProperty(RFInstance& instance, const RFProperty& property);
bool rfInstanceEvalBooleanProperty(RFInstance& instance, const RFProperty& property);
// Valid until the property is evaluated again.
std::u16string_view rfInstanceEvalStringProperty(RFInstance& instance, const RFProperty& property);
// The constant part in pixels, nothing evaluated.
int32_t rfCoordinateConstantToPixels(const RFInstance& instance, const RFProperty& property);
