#pragma once

#include "rf/engine/report/instance.h"

// Raises a flag while work goes on that may run host code. The flag is gone when that has ended the report.
class RFRaisedFlag {
public:
    RFRaisedFlag(const RFInstance& instance, bool& flag) : m_guard(instance), m_flag(flag) { flag = true; }
    ~RFRaisedFlag() {
        if (m_guard.isAlive())
            m_flag = false;
    }

private:
    const RFInstanceGuard m_guard;
    bool& m_flag;
};
