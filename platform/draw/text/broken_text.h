// A text with its lines. Those of a long text are found once, not again for every page that shows a part of it.
#pragma once

#include "platform/draw/text/lines.h"

#include <optional>

class CVBrokenText {
public:
    // The text must stay as long as this does.
    CVBrokenText(std::u16string_view text, int width, const CVFont& font, CVTextFlags flags,
                 const CVLineBreaks* breaks);

    const CVPreparedText prepared;
    const std::vector<CVTextLine> lines;
    double widestLine(const CVLineBreaker& breaker) const;
    std::optional<char32_t> missingCharacter(const CVFont& font) const;

private:
    mutable std::optional<double> m_widest;
    mutable std::optional<std::optional<char32_t>> m_missing;
};

// Of the present thread. To be used before the text goes.
std::shared_ptr<const CVBrokenText> cvBreakText(std::u16string_view text, int width, const CVFont& font,
                                                CVTextFlags flags, const CVLineBreaks* breaks);
