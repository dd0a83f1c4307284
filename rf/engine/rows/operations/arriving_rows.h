// A report is left alone while it retrieves. But the view may follow its rows at moments when they can be looked at.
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
