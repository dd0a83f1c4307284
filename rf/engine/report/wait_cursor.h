// Asks for patience while an operation takes long, when there is a window in which somebody waits for it.
#pragma once

#include "platform/desktop/wait_cursor.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/instance.h"

#include <optional>

class RFCursor {
public:
    explicit RFCursor(const RFInstance& instance) {
        if (instance.display->isInWindow())
            m_shown.emplace();
    }

private:
    std::optional<CVWaitCursor> m_shown;
};
