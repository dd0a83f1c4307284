#include "rf/control/accessible/next_label.h"

#include "runtime/settings.h"

#include <algorithm>

bool RFNextLabel::isWanted() {
    const auto level = [](std::u16string_view key) {
        return ShrProfileGetString(u"Application", key, u"0").substr(0, 1);
    };
    return (level(u"ACCESSIBILITY") == u"1" || level(u"ACCESSIBILITY") == u"2") && level(u"RFACCESSIBILITY") == u"1";
}

void RFNextLabel::leadTo(const std::shared_ptr<CVAccessible>& item, std::u16string text,
                         std::function<bool()> stillHasIt) {
    m_text = std::move(text);
    const auto letters = std::ranges::count_if(m_text, [](char16_t c) { return c != u' '; });
    const std::chrono::milliseconds pause(letters > 4 ? letters / 4 * 400 : 500);
    m_pause = std::make_unique<CVTimer>([item, stillHasIt] {
        if (stillHasIt())
            item->tell(CVNews::focused);
    });
    m_pause->startOnce(pause);
    tell(CVNews::focused);
}

CVAccessibleFacts RFNextLabel::facts() {
    CVAccessibleFacts facts{.role = CVRole::staticText, .name = m_text};
    facts.states.set(CVState::focusable);
    facts.states.set(CVState::focused, m_pause && m_pause->isRunning());
    return facts;
}
