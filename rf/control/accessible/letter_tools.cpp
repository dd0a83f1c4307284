/*
 * Presents the buttons of a letter's toolbar as the last children of the control's accessible
 * root. An object keeps only its index and looks the tool up again at each call, so `isAlive` has
 * to be true before the others are called.
 */
#include "rf/control/accessible/letter_tools.h"

#include "rf/control/accessible/element.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/report/messages.h"

bool RFAccessibleLetterTool::isAlive() {
    const std::shared_ptr<CVAccessible> root = m_root.lock();
    return root && root->isAlive() && m_index < rfLetterTools(m_control.instance()).size();
}

CVAccessibleFacts RFAccessibleLetterTool::facts() {
    const RFLetterToolPlace tool = rfLetterTools(m_control.instance())[m_index];
    const CVPoint corner = m_control.window()->toScreen({});
    return {.role = CVRole::pushButton,
            .name = rfAccessibleNameFromText(tool.label),
            .shortcut = rfAccessibleShortcutFromText(tool.label),
            .action = rfLoadMessage(RFMessage::pressAction),
            .rect = tool.rect.moved(corner.x, corner.y)};
}

// With 10 children and 3 tools, the first tool is at 10 - (3 - 0) = 7.
int RFAccessibleLetterTool::indexInParent() {
    return m_root.lock()->childCount() - int(rfLetterTools(m_control.instance()).size() - m_index);
}

void RFAccessibleLetterTool::act() {
    m_control.hosted().useLetterTool(rfLetterTools(m_control.instance())[m_index].tool);
}
