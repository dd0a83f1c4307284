// Objects that close the space above them or left of them when their neighbours are smaller in a row than defined.
#pragma once

#include "rf/engine/objects/gob.h"

#include <unordered_map>
#include <vector>

class RFSlidingObjects {
public:
    explicit RFSlidingObjects(RFInstance& instance) : m_instance(instance) {}

    // Position in pixels of the band after sliding, for a row counted from 0.
    int32_t slideUpY(const RFGob& object, int row);
    int32_t slideLeftX(const RFGob& object, int row);

    // Positions are remembered while one row of one band is measured or painted.
    void beginRow() { ++m_pass; }
    // After objects came, went, moved or changed their size.
    void forgetNeighbours() { m_states.clear(); }

private:
    struct State {
        std::vector<const RFGob*> above, left;
        bool knowsAbove = false, knowsLeft = false;
        uint64_t xPass = 0, yPass = 0; // when x and y were found
        int32_t x = 0, y = 0;
    };
    const std::vector<const RFGob*>& neighboursAbove(const RFGob& object);
    const std::vector<const RFGob*>& neighboursLeft(const RFGob& object);
    int32_t pushToNextPage(const RFGob& object, int row, int32_t y) const;

    RFInstance& m_instance;
    std::unordered_map<const RFGob*, State> m_states;
    uint64_t m_pass = 1;
};
