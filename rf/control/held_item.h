// What the current item had before somebody began to choose there, in a list or among buttons: it can come back until
// they confirm the choice, go on to another item or save.
#pragma once

#include "rf/engine/rows/current/user_changes.h"

#include <optional>

class RFHeldItem {
public:
    void hold(RFInstance&); // as it is now
    void holdUntilLeft(RFInstance& instance) {
        if (!m_before)
            hold(instance);
    }
    void forget() { m_before.reset(); }
    void forgetIfLeft(const RFInstance&);

    bool isHeld() const { return m_before.has_value(); }
    // Also an empty one, which nobody could type there. False when the item has not changed.
    bool putBack(RFInstance&) const;

private:
    std::optional<RFItemChange> m_before;
    size_t m_changes = 0; // of users, until then
};
