/*
 * Keeps the names of saved posts twice, in this process and in marks that the user's processes
 * share, so that either can answer.
 */
#include "rf/output/web/posts/post_names.h"

#include "platform/process/shared_marks.h"

namespace {

// Names are random, and so are these: no other mark is one of them.
constexpr uint64_t kNames = 0x5d1f3a8c96e7b240, kPlaces = 0xb83c64f02e915da7;

uint64_t markOf(int64_t name) {
    return kNames + uint64_t(name);
}

} // namespace

RFPostNames& RFPostNames::ofUser() {
    static RFPostNames names;
    return names;
}

bool RFPostNames::isSaved(int64_t name) const {
    const std::scoped_lock lock(m_mutex);
    return m_saved.find(name) || CVSharedMarks::ofUser().numberOf(markOf(name)) == name;
}

void RFPostNames::noteSaved(std::span<const int64_t> names) {
    const std::scoped_lock lock(m_mutex);
    CVSharedMarks& marks = CVSharedMarks::ofUser();
    for (const int64_t name : names) {
        // The name itself picks one of 256 places, and a later one takes it over: 1000 and 1256
        // both go to 232.
        const size_t place = size_t(name) % kMostTold;
        m_saved.open(name) = true;
        m_latest[place] = name;
        marks.set(markOf(name), RFReceipts::process(), name);
        marks.set(kPlaces + place, RFReceipts::process(), name);
    }
}

std::vector<int64_t> RFPostNames::latest() const {
    const std::scoped_lock lock(m_mutex);
    std::vector<int64_t> names;
    for (size_t place = 0; place < kMostTold; ++place) {
        // The shared mark goes first, as another process may have saved later. 0 is a place that
        // no name has taken.
        const int64_t name = CVSharedMarks::ofUser().numberOf(kPlaces + place).value_or(m_latest[place]);
        if (name != 0)
            names.push_back(name);
    }
    return names;
}
