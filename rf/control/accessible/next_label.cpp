#include "rf/control/accessible/next_label.h"

#include "runtime/settings.h"

#include <algorithm>

constexpr std::chrono::seconds kPatience(5); // with a reader that does not ask

bool RFNextLabel::isWanted() {
    const auto level = [](std::u16string_view key) {
        return ShrProfileGetString(u"Application", key, u"0").substr(0, 1);
    };
    return (level(u"ACCESSIBILITY") == u"1" || level(u"ACCESSIBILITY") == u"2") && level(u"RFACCESSIBILITY") == u"1";
}

void RFNextLabel::leadTo(const std::shared_ptr<CVAccessible>& item, std::u16string text,
                         std::function<bool()> stillHasIt) {
    m_text = std::move(text);
    m_rect = item ? item->facts().rect : CVRect(); // where a magnifier shall stay meanwhile
    const auto letters = std::ranges::count_if(m_text, [](char16_t c) { return c != u' '; });
    m_length = std::chrono::milliseconds(std::max<int64_t>(500, letters / 4 * 400));
    m_latest = std::chrono::steady_clock::now() + kPatience;
    m_isTold = false;
    m_pause = std::make_unique<CVTimer>([item, stillHasIt] {
        if (stillHasIt())
            item->tell(CVNews::focused);
    });
    m_pause->startOnce(kPatience);
    tell(CVNews::focused);
    m_isTold = true;
}

// A busy reader skips a focus that has moved on by the time it looks. So the time to speak begins when it asks.
void RFNextLabel::nameWasRead() {
    if (m_isTold && m_pause && m_pause->isRunning() && std::chrono::steady_clock::now() < m_latest)
        m_pause->startOnce(m_length);
}

CVAccessibleFacts RFNextLabel::facts() {
    CVAccessibleFacts facts{.role = CVRole::staticText, .name = m_text, .rect = m_rect};
    facts.states.set(CVState::focusable);
    facts.states.set(CVState::focused, isLeading());
    return facts;
}
