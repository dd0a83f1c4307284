// Rows of a REST service. This build has no REST client, so that retrieves and updates for such a service fail. They
// must not go to the database instead.
#pragma once

#include "rf/engine/report/above/data_source.h"

#include <atomic>
#include <string_view>

inline constexpr std::u16string_view kNoRestClient = u"This build has no REST client.";

// Settings of the whole process.
struct RFRestSettings {
    std::atomic<int32_t> isOn = 0;
};
RFRestSettings& rfRestSettings();

// Takes every update while the switch is on.
std::unique_ptr<RFUpdateBase> rfMakeRestUpdate(RFRowframe&);
inline constexpr RFDataSource kRestSource = {[](RFRowframe&, bool) { return std::shared_ptr<RFRetrieveBase>(); },
                                             rfMakeRestUpdate};

// Reports the database error. Throws when the host ended the report.
void rfRestRetrieveWithModel(RFRowframe&);
