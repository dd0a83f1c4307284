// A report must not be read while it retrieves. `canBeShown` marks the moments at which the view may show the rows that
// have come so far.
#pragma once

#include "rf/engine/report/instance.h"

struct RFArrivingRows {
    bool canBeShown = false;

    // While it lives, the rows can be shown.
    class Shown {
    public:
        explicit Shown(RFInstance* instance) : m_instance(instance) { mark(true); }
        ~Shown() { mark(false); }
        Shown(const Shown&) = delete;

    private:
        void mark(bool isOn) const {
            if (m_instance && rfInstanceIsAlive(m_instance))
                m_instance->states.of<RFArrivingRows>().canBeShown = isOn;
        }
        RFInstance* const m_instance;
    };
};
