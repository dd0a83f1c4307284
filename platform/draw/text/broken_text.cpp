/*
 * Breaks texts into lines and remembers the results for long ones, separately in each thread.
 * cvBreakText drops answers whose text may be gone, looks for one with the same question and text,
 * and only then breaks anew. A text with the kept flag is referred to in place, another is copied.
 * cvKeptTextGoes raises a shared counter, which a thread compares with its own at its next long
 * text.
 */
#include "platform/draw/text/broken_text.h"

#include <algorithm>
#include <atomic>
#include <list>

namespace {
constexpr std::size_t kMostTexts = 8; // as many long ones may stand beside each other

std::atomic<unsigned> keptTexts = 0; // how often some of them went

// What tells where lines end.
struct Question {
    int width;
    // Addresses are enough to compare, as equal descriptions share one face that is never freed.
    const CVFont::Face *face, *breakingFace;
    double breakScale;
    CVTextFlags flags;
    bool operator==(const Question&) const = default;
};

// Flags outside this list are dropped, so questions that differ only in those share an answer.
Question questionOf(int width, const CVFont& font, CVTextFlags flags, const CVLineBreaks* breaks) {
    CVTextFlags used;
    for (const CVTextBit bit : {CVTextBit::wordBreak, CVTextBit::singleLine, CVTextBit::noPrefix, CVTextBit::expandTabs,
                                CVTextBit::rightToLeft})
        used.set(bit, flags.has(bit));
    return {width, &font.face(), breaks ? &breaks->font.face() : nullptr, breaks ? breaks->scale : 1, used};
}

struct Answer {
    Question question;
    std::u16string copy; // of a text that is not kept
    std::u16string_view text;
    std::shared_ptr<const CVBrokenText> broken;

    bool isFor(std::u16string_view asked, bool isKept) const {
        const bool isSamePlace = asked.data() == text.data() && asked.size() == text.size();
        // Two kept texts match by address and length, without a look at their characters; other
        // pairs are compared by content.
        return isKept && copy.empty() ? isSamePlace : asked == text;
    }
};

struct Answers {
    unsigned keptTexts = 0;
    std::list<Answer> latestFirst;
};
} // namespace

void cvKeptTextGoes() {
    ++keptTexts;
}

CVBrokenText::CVBrokenText(std::u16string_view text, int width, const CVFont& font, CVTextFlags flags,
                           const CVLineBreaks* breaks)
    : prepared(text, flags), lines(CVLineBreaker(font, flags, breaks).breakLines(prepared.text(), width)) {}

double CVBrokenText::widestLine(const CVLineBreaker& breaker) const {
    // Measured with the breaker of the first call; later ones are not asked.
    if (!m_widest) {
        m_widest = 0;
        for (const CVTextLine& line : lines)
            m_widest = std::max(*m_widest, breaker.width(line.text));
    }
    return *m_widest;
}

std::optional<char32_t> CVBrokenText::missingCharacter(const CVFont& font) const {
    // The outer optional tells whether the font was asked, the inner one whether a character is
    // missing.
    if (!m_missing)
        m_missing = font.missingCharacter(prepared.text());
    return *m_missing;
}

std::shared_ptr<const CVBrokenText> cvBreakText(std::u16string_view text, int width, const CVFont& font,
                                                CVTextFlags flags, const CVLineBreaks* breaks) {
    if (text.size() < kCVLongText)
        return std::make_shared<const CVBrokenText>(text, width, font, flags, breaks);

    thread_local Answers answers;
    std::list<Answer>& known = answers.latestFirst;
    // Must come before the search, which may read the text of a kept answer after its owner let it
    // go.
    if (const unsigned now = keptTexts; answers.keptTexts != now) {
        answers.keptTexts = now;
        std::erase_if(known, [](const Answer& answer) { return answer.copy.empty(); });
    }
    const Question question = questionOf(width, font, flags, breaks);
    const bool isKept = flags.has(CVTextBit::kept);
    const auto found = std::ranges::find_if(
        known, [&](const Answer& answer) { return answer.question == question && answer.isFor(text, isKept); });
    if (found != known.end()) {
        known.splice(known.begin(), known, found);
        return known.front().broken;
    }
    Answer& answer = known.emplace_front(Answer{question, std::u16string(isKept ? std::u16string_view() : text)});
    // The view points into the copy inside the list node. Splicing moves no node, so it holds as
    // long as the answer.
    answer.text = isKept ? text : answer.copy;
    answer.broken = std::make_shared<const CVBrokenText>(answer.text, width, font, flags, breaks);
    if (known.size() > kMostTexts)
        known.pop_back();
    return known.front().broken;
}
