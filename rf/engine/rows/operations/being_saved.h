// While an update writes rows, their items and statuses stay as they are: a change would count as saved without having
// been written.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"

class RFRowsBeingSaved {
public:
    explicit RFRowsBeingSaved(RFInstance& owner) : m_owner(owner) { owner.states.of<State>().isOn = true; }
    ~RFRowsBeingSaved() { m_owner.states.of<State>().isOn = false; }
    RFRowsBeingSaved(const RFRowsBeingSaved&) = delete;

    static bool includes(RFColumnTable& table) {
        return table.rows().isInPass() && table.owner().instance.states.of<State>().isOn;
    }

private:
    struct State {
        bool isOn = false;
    };
    RFInstance& m_owner;
};
