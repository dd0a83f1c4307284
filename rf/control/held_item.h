// The value of the current item before the user began to choose from its list or radio buttons. Esc restores it until
// the choice is confirmed, another item becomes current, or the item is saved: from then on the row itself has the
// value to come back to.
#pragma once

#include "rf/engine/rows/current/user_changes.h"

#include <optional>

class RFHeldItem {
public:
    void hold(RFInstance&); // as it is now
    void holdUntilLeft(RFInstance& instance) {
        if (!isUnsaved(instance))
            hold(instance);
    }
    void forget() { m_before.reset(); }
    void forgetIfLeft(const RFInstance&);

    bool isHeld() const { return m_before.has_value(); }
    // Restores the value, also an empty one that could not be typed. False when the item has not changed.
    bool putBack(RFInstance&) const;

private:
    bool isUnsaved(const RFInstance&) const; // what was chosen since then

    std::optional<RFItemChange> m_before;
    size_t m_changes = 0; // the number of the user's changes at that time
};
