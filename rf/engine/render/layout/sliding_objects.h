// Objects that close the space above them or left of them when their neighbours are smaller in a row than defined.
#pragma once

#include "rf/engine/objects/gob.h"

#include <optional>
#include <unordered_map>
#include <vector>

class RFSlidingObjects {
public:
    explicit RFSlidingObjects(RFInstance& instance) : m_instance(instance) {}

    // In pixels of the band, for a row counted from 0: where an object slides to, and how high its content makes it.
    int32_t slideUpY(const RFGob& object, int row);
    int32_t slideLeftX(const RFGob& object, int row);
    int32_t autoHeight(const RFGob& object, int row);

    // These three results are kept while one row of one band is measured or painted.
    void beginRow() { ++m_pass; }
    // After objects came, went, moved or changed their size.
    void forgetNeighbours();

    // Most rows have items of one line only. The layout notes such a row when it also ends on its page, and painting
    // then measures none of its items again.
    void noteHeights(const RFBand& detail, int row);
    void noteLowItems(int row, bool areLow); // found without measuring
    void forgetHeights(int row) { noteLowItems(row, false); }
    bool isLowItem(const RFGob& object, int row);

private:
    using Neighbours = std::vector<const RFGob*>;
    struct Measures {
        uint64_t pass = 0;
        int row = 0;
        std::optional<int32_t> x = {}, y = {}, height = {};
    };
    struct State {
        std::optional<Neighbours> above, left;
        Measures measures;
    };

    // Measuring one object measures others and may run host code, so that references into a state become invalid.
    State& stateOf(const RFGob& object);
    void followMetrics();
    Measures& measuresOf(const RFGob& object, int row);
    Neighbours neighboursAbove(const RFGob& object, int row);
    Neighbours neighboursLeft(const RFGob& object, int row);
    int32_t pushToNextPage(const RFGob& object, int row, int32_t y);

    struct LowRow {
        uint64_t pass = 0;
        int row = 0;
        bool isLow = false;
    };

    RFInstance& m_instance;
    std::unordered_map<const RFGob*, State> m_states;
    uint64_t m_pass = 1;
    uint32_t m_metricsGeneration = 0; // RFInstance::metricsGeneration of the states
    uint32_t m_generation = 1;        // of the states, and of what rows remember
    LowRow m_lastRow;                 // the last result
};
