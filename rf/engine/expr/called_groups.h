// Kept in instance.states when expressions call functions that the host keeps in groups.
#pragma once

#include <string>
#include <vector>

struct RFCalledGroups {
    static constexpr size_t kMost = 10'000; // filters and requests compile expressions as long as the report lives

    std::vector<std::u16string> names; // one for each call that was compiled
};
