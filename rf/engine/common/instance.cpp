/*
 * Keeps a process-wide record of living instances, so that code which held on to a pointer can
 * find out whether the report still exists. Construction enters the address with a fresh number
 * and destruction removes it. A guard remembers both address and number and compares them later.
 * One mutex protects the map and the counter.
 */
#include "rf/engine/common/instance.h"

#include "rf/api/host_object.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/common/exceptions.h"
#include "rf/engine/common/rows/row_changes.h"
#include "rf/engine/common/totals/totals.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/output/preview/preview.h"

#include <mutex>
#include <unordered_map>

namespace {

// When each living instance was born. Reports of several threads may come and go at the same time.
struct Registry {
    std::mutex mutex;
    std::unordered_map<const RFInstance*, uint64_t> births;
    uint64_t lastBirth = 0;
};

Registry& registry() {
    // Built at first use, so an instance created during static initialisation finds it ready.
    static Registry theRegistry;
    return theRegistry;
}

uint64_t birthOf(const RFInstance* instance) {
    std::lock_guard lock(registry().mutex);
    auto found = registry().births.find(instance);
    // Births are counted from 1, which leaves 0 free to mean that no such instance lives.
    return found == registry().births.end() ? 0 : found->second;
}

} // namespace

RFInstance::RFInstance()
    : renderer(std::make_unique<RFRenderingEngine>(*this)), totals(std::make_unique<RFTotals>(*this)) {
    std::lock_guard lock(registry().mutex);
    registry().births[this] = ++registry().lastBirth;
}

RFInstance::~RFInstance() {
    {
        // The mutex is not recursive: the inner block gives it back before peers are dismissed, so
        // that code run from there may ask for births.
        std::lock_guard lock(registry().mutex);
        registry().births.erase(this);
    }
    if (columns && columns->ownsRows())
        rfTableDismissPeers(*columns);
}

bool rfInstanceIsAlive(const RFInstance* instance) {
    return birthOf(instance) != 0;
}

RFInstanceGuard::RFInstanceGuard(const RFInstance& instance) : m_instance(&instance), m_birth(birthOf(&instance)) {}

bool RFInstanceGuard::isAlive() const {
    // The address alone is not enough: a new instance may get the memory of a dead one, but its
    // number is higher.
    return m_birth != 0 && birthOf(m_instance) == m_birth;
}

void RFInstanceGuard::requireAlive() const {
    if (!isAlive())
        throw RFInvalidObjectException(-1);
}
