/*
 * Lets the holders in one tree of nested reports share a single place for a transaction, found
 * through the top report. That report has only a weak reference, so the place goes when its last
 * holder does.
 */
#include "rf/engine/objects/nested/kept_connection.h"

#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/rowframe.h"

namespace {
struct Kept {
    std::weak_ptr<std::shared_ptr<CVTransaction>> place;
};
} // namespace

RFKeptConnection::RFKeptConnection(const RFInstance& member) {
    RFInstance& owner = rfNestedOwner(member);
    if (owner.report->nestedReports.empty())
        return;
    Kept& kept = owner.states.of<Kept>();
    m_place = kept.place.lock();
    if (!m_place)
        kept.place = m_place = std::make_shared<std::shared_ptr<CVTransaction>>();
}

// Creates nothing. The pointer is valid only while an RFKeptConnection holds the place.
std::shared_ptr<CVTransaction>* RFKeptConnection::find(const RFInstance& member) {
    const Kept* kept = rfNestedOwner(member).states.find<Kept>();
    return kept ? kept->place.lock().get() : nullptr;
}
