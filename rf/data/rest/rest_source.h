// Rows behind a REST service. There is no client, so this only sees to it that what is meant for such a service fails,
// rather than going to the database.
#pragma once

#include "rf/engine/report/above/data_source.h"

#include <atomic>
#include <string_view>

inline constexpr std::u16string_view kNoRestClient = u"This build has no REST client.";

// Of the process.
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
