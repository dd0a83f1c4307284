#pragma once

#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"

// While it lives, the report writes values as the host's output locale says.
class RFOutputLocale {
public:
    explicit RFOutputLocale(RFInstance& instance) : m_instance(instance), m_guard(instance) {
        const auto* host = instance.states.find<RFHostSettings>();
        if (!host || !host->outputLocale)
            return;
        m_before = std::make_shared<ShrRegion>(instance.formats.region());
        instance.formats.setRegion(ShrRegion::named(*host->outputLocale));
    }
    ~RFOutputLocale() {
        if (m_before && m_guard.isAlive())
            m_instance.formats.setRegion(m_before);
    }
    RFOutputLocale(const RFOutputLocale&) = delete;

private:
    RFInstance& m_instance;
    const RFInstanceGuard m_guard;
    std::shared_ptr<const ShrRegion> m_before;
};
