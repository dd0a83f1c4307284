// Asks for patience while an operation takes long, when there is a window in which somebody waits for it.
#pragma once

#include "platform/wait_cursor.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/render/rendering_engine.h"

#include <optional>

class RFCursor {
public:
    explicit RFCursor(const RFInstance& instance) {
        if (instance.renderer->view())
            m_shown.emplace();
    }

private:
    std::optional<CVWaitCursor> m_shown;
};
