/*
 * Makes REST retrieves and updates fail with a database error instead of doing any work. While
 * isOn is set, rfMakeRestUpdate gives an RFUpdateRest, whose Prepare() reports the error and
 * returns false; otherwise it gives null.
 */
#include "rf/data/rest/rest_source.h"

#include "rf/data/database/connection.h"
#include "rf/engine/report/rowframe.h"

namespace {

void reportMissingClient(RFRowframe& report) {
    // A report without a table gets no message, though its update fails all the same.
    if (report.table)
        rfReportDbError(report, nullptr, {-1, std::u16string(kNoRestClient)});
}

class RFUpdateRest : public RFUpdateBase {
public:
    explicit RFUpdateRest(RFRowframe& report) : m_report(report) {}

    bool Prepare() override { return reportMissingClient(m_report), false; }
    bool Run() override { return false; }
    const RFUpdateCounts& counts() const override { return m_none; }
    bool hasChangedItems() const override { return false; }

private:
    RFRowframe& m_report;
    RFUpdateCounts m_none;
};

} // namespace

RFRestSettings& rfRestSettings() {
    static RFRestSettings settings;
    return settings;
}

std::unique_ptr<RFUpdateBase> rfMakeRestUpdate(RFRowframe& report) {
    return rfRestSettings().isOn ? std::make_unique<RFUpdateRest>(report) : nullptr;
}

void rfRestRetrieveWithModel(RFRowframe& report) {
    reportMissingClient(report);
}
