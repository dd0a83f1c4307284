/*
 * Builds, ends and frees reports, and keeps a registry of the living ones, which threads share
 * under one mutex. A report enters it at the end of its constructor and leaves it early in end(),
 * before its parts shut down. The deleter ends a report at once but hands its memory to
 * CVLibraryCall, so the destructor runs later. Kept pointers are checked against the registry by
 * address and moment of birth.
 */
#include "rf/engine/report/instance.h"

#include "platform/process/library_call.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/above/printing.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"

#include <mutex>
#include <unordered_map>

namespace {

// When each living instance was born. Reports of several threads may come and go at the same time.
struct Registry {
    std::mutex mutex;
    std::unordered_map<const RFInstance*, uint64_t> births;
};

Registry& registry() {
    static Registry theRegistry;
    return theRegistry;
}

// The living report at an address. `born` tells it from another one that was there before; 0 takes any.
const RFInstance* find(const RFInstance* instance, uint64_t born = 0) {
    // Takes no lock itself, so callers must hold the registry's mutex. It compares addresses
    // without following them, so a pointer to freed memory can be asked about.
    const auto found = registry().births.find(instance);
    return found != registry().births.end() && (born == 0 || found->second == born) ? instance : nullptr;
}

} // namespace

RFInstance::RFInstance(const RFExtensions& extensions)
    : born(CVLibraryCall::moment()), workplace(std::make_shared<CVWorkplace>()), extensions(extensions),
      layout(extensions.makeLayout(*this)), display(extensions.makeDisplay(*this)),
      totals(std::make_unique<RFTotals>(*this)) {
    // Throws before the report is registered: no destructor runs for a constructor that throws, so
    // an entry would stay behind.
    if (CVForks::isForkedInWork())
        throw CVForkedInWork();
    std::lock_guard lock(registry().mutex);
    registry().births[this] = born;
}

RFInstance::~RFInstance() {
    end();
    states.clear();
}

void RFInstance::end() {
    // The flag is set before anything else, so a second call, even one from within the steps
    // below, returns at once.
    if (std::exchange(m_hasEnded, true))
        return;
    workplace->keepUntilLeft();
    {
        // The lock covers the erasing alone, as a thread must not lock a std::mutex again that it
        // already holds.
        std::lock_guard lock(registry().mutex);
        registry().births.erase(this);
    }
    states.end();
    if (report)
        report->forEachObject([](RFGob& object) { object.reportEnded(); });
    if (columns)
        columns->leaveOthers();
}

void std::default_delete<RFInstance>::operator()(RFInstance* instance) const {
    const uint64_t born = instance->born;
    instance->end();
    CVLibraryCall::hold(std::shared_ptr<void>(instance, [](RFInstance* ended) { delete ended; }), born);
}

void RFInstance::stopIfEnded() const {
    if (m_hasEnded)
        throw RFInvalidObjectException(-1);
}

bool rfInstanceIsAlive(const RFInstance* instance) {
    return CVWorkplace::enter(registry().mutex, [&] { return find(instance); }) != nullptr;
}

RFInstance* RFInstanceRef::get() const {
    const bool isThere =
        m_instance && CVWorkplace::enter(registry().mutex, [&] { return find(m_instance, m_born); }) != nullptr;
    return isThere ? m_instance : nullptr;
}

bool RFInstanceRef::hasEnded() const {
    const std::lock_guard lock(registry().mutex);
    return !m_instance || !find(m_instance, m_born);
}
