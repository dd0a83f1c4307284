/*
 * Exchanges the region of the instance's formats in the constructor and puts the former one back
 * in the destructor. The instance must therefore outlive this object.
 */
#pragma once

#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"

#include <algorithm>

// While it lives, the report writes values as the host's output locale says, with the host's names of months and days.
class RFOutputLocale {
public:
    explicit RFOutputLocale(RFInstance& instance) : m_instance(instance) {
        const auto* host = instance.states.find<RFHostSettings>();
        // Without host settings, or with neither a locale nor names in them, nothing is exchanged.
        // m_before stays empty then, which tells the destructor to do nothing.
        if (!host)
            return;
        const RFDateNames& names = host->dateNames;
        const bool hasNames =
            !names.months.empty() || !names.shortMonths.empty() || !names.days.empty() || !names.shortDays.empty();
        if (!host->outputLocale && !hasNames)
            return;
        m_before = std::make_shared<ShrRegion>(instance.formats.region());
        ShrRegion region = host->outputLocale ? *ShrRegion::named(*host->outputLocale) : *m_before;
        // The names are copied over those of the region, so an empty list leaves the region's own
        // names in place.
        std::ranges::copy(names.months, region.months.begin());
        std::ranges::copy(names.shortMonths, region.shortMonths.begin());
        std::ranges::copy(names.days, region.days.begin());
        std::ranges::copy(names.shortDays, region.shortDays.begin());
        instance.formats.setRegion(std::make_shared<const ShrRegion>(std::move(region)));
    }
    ~RFOutputLocale() {
        if (m_before)
            m_instance.formats.setRegion(m_before);
    }
    // A copy would put the former region back a second time, perhaps too early.
    RFOutputLocale(const RFOutputLocale&) = delete;

private:
    RFInstance& m_instance;
    std::shared_ptr<const ShrRegion> m_before;
};
