// Each post has a name, which the browser has made. What was saved under a name is not saved again, whoever gets that
// post: after a reload, or when its answer got lost. And each page tells the names of what was saved lately, so that a
// browser knows what became of its own posts, also behind a redirect.
#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <span>
#include <vector>

#include "rf/engine/rows/changes/receipts.h"

class RFPostNames {
public:
    // Known to all processes of this user on the machine.
    static RFPostNames& ofUser();

    bool isSaved(int64_t name) const;
    void noteSaved(std::span<const int64_t> names);
    std::vector<int64_t> latest() const;

private:
    static constexpr size_t kMostKnown = 10'000, kMostTold = 256;

    mutable std::mutex m_mutex;
    RFNewest<int64_t, bool, kMostKnown> m_saved; // a machine may have no room for shared marks
    std::array<int64_t, kMostTold> m_latest{};   // each at the place that its name gives it
};
