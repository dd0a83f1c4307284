// Report files store the source rows of a crosstab. Loading rebuilds the crosstab from them.
#pragma once

#include "rf/storage/stored_parts.h"

RFColumnTable* rfCrosstabSourceToSave(RFInstance&);
RFColumnTable* rfCrosstabSourceToLoad(RFInstance&, const std::vector<RFColumnDef>& columns);
bool rfCrosstabSourceLoaded(const RFStoredRows&);

inline constexpr RFStoredPart kStoredCrosstabSource = {
    .loadRows = rfCrosstabSourceLoaded, .sourceToSave = rfCrosstabSourceToSave, .sourceToLoad = rfCrosstabSourceToLoad};
