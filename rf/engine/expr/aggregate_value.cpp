/*
 * Gives an empty value view for each aggregate, whatever the context.
 */
#include "rf/engine/expr/evaluate.h"

RFValueView rfAggregateValue(const RFEvalContext&, const RFAggregate&) {
    return {};
}
