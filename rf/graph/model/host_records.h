// Between the settings of a chart and the packed records of hosts.
#pragma once

#include "include/rowframe/graph_records.h"
#include "rf/graph/model/graph.h"

RFGraphFont zivFontRecordOf(const QMCPPDISPLAYDEF&);

// The texts in a record are those of the chart.
RFGraphText zivSaveSettings(const QMCPPDISPLAYDEF&);
RFGraphAxisSettings zivSaveSettings(const BGRAXIS&);
void zivApplySettings(QMCPPDISPLAYDEF&, const RFGraphText&);
void zivApplySettings(BGRGRAPH&, BGRAXIS&, const RFGraphAxisSettings&);
std::shared_ptr<BGRGRAPH> zivMakeGraph(const BGRHome&, const BGRGRAPHSETTINGS&);

// Null for a null value. Nothing when the record holds no value that a chart can take.
std::optional<RFValue> zivValueFromVmValue(const RFGraphValue&);
