// The styles in which a report presents its rows.
#pragma once

#include <cstdint>

enum class RFPresentation : int16_t {
    simple = 0,
    grid = 1,
    label = 2,
    graph = 3,
    crosstab = 4,
    composite = 5,
    ole = 6,
    richText = 7,
    tree = 8,
    treeGrid = 9,
};

// These show their columns side by side in a grid.
constexpr bool rfIsGrid(RFPresentation presentation) {
    return presentation == RFPresentation::grid || presentation == RFPresentation::crosstab ||
           presentation == RFPresentation::treeGrid;
}
