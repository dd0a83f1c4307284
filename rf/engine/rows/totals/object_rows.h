// The rows that the totals of a graph, a crosstab or an embedded object go over while this lives.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/totals.h"

class RFObjectRows {
public:
    explicit RFObjectRows(RFInstance& instance) : m_instance(instance) {}
    ~RFObjectRows() { moveTo({}); }
    RFObjectRows(const RFObjectRows&) = delete;

    // Wherever they stand. The list must last until the next one, or as long as this.
    void moveTo(std::span<const int> rows) { m_instance.totals->setObjectRows(rows); }

private:
    RFInstance& m_instance;
};
