#include "rf/engine/expr/node.h"

RFAggregate::RFAggregate() = default;
RFAggregate::~RFAggregate() = default;

RFExprNode::~RFExprNode() = default;

RFAggregateLists::List& RFAggregateLists::of(int range) {
    switch (range) {
    case kOverAllRows:
        return report;
    case kOverPage:
        return page;
    case kOverObject:
        return object;
    }
    if (size_t(range) >= groups.size())
        groups.resize(size_t(range) + 1);
    return groups[size_t(range)];
}
