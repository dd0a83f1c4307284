#include "rf/engine/objects/dependencies.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/expr/node.h"

#include <algorithm>

RFDependentObjects& RFDependencies::ofColumn(int column) {
    if (size_t(column) >= columns.size())
        columns.resize(size_t(column) + 1);
    return columns[size_t(column)];
}

void rfInstanceRegisterObjectDependencies(RFInstance&, RFGob&) {}

void rfInstanceUnregisterObjectDependencies(RFInstance&, const RFGob&) {}

void rfInstanceRefreshObject(RFInstance& instance, const RFGob& object, int row) {
    if (instance.rowframe && instance.rowframe->refresh)
        instance.rowframe->refresh(object, row);
}
