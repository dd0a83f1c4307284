/*
 * Spreads the runs of a paragraph into one character for each code unit or picture and has FriBidi
 * find their levels, so that an index means the same in both. Plain text from the left skips all
 * this. The result is also empty when there is no text or FriBidi fails.
 */
#include "platform/richtext/directions.h"

#include <QChar>

#include <fribidi/fribidi.h>

#include <algorithm>

namespace {

bool mayRunFromTheRight(const CVRichRun& run) {
    return std::ranges::any_of(run.text, [](char16_t c) {
        // No letter below U+0590 runs from the right. Half of a pair does not tell its direction,
        // so it counts as a perhaps.
        return c >= 0x0590 &&
               (QChar::isSurrogate(c) || QChar::direction(c) == QChar::DirR || QChar::direction(c) == QChar::DirAL);
    });
}

// Both halves of a pair stand for its character, so that places stay those of the text.
std::vector<FriBidiChar> charactersOf(const CVParagraph& paragraph) {
    std::vector<FriBidiChar> characters;
    for (const CVRichRun& run : paragraph.runs) {
        if (run.picture)
            characters.push_back(QChar::ObjectReplacementCharacter);
        for (const char16_t c : run.text) {
            // For D83D DE00 the entry of the first half becomes 1F600, and the same is added for
            // the second. This also works when the pair is split between two runs.
            if (QChar::isLowSurrogate(c) && !characters.empty() && QChar::isHighSurrogate(characters.back()))
                characters.push_back(characters.back() = QChar::surrogateToUcs4(char16_t(characters.back()), c));
            else
                characters.push_back(c == u'\n' ? u'\t' : c); // it ends a line, and not the paragraph
        }
    }
    return characters;
}

} // namespace

std::vector<std::int8_t> cvDirectionLevels(const CVParagraph& paragraph) {
    if (!paragraph.format.isRightToLeft && std::ranges::none_of(paragraph.runs, mayRunFromTheRight))
        return {};
    const std::vector<FriBidiChar> text = charactersOf(paragraph);
    const auto length = FriBidiStrIndex(text.size());
    if (length == 0)
        return {};
    std::vector<FriBidiCharType> types(text.size());
    std::vector<FriBidiBracketType> brackets(text.size());
    std::vector<std::int8_t> levels(text.size());
    FriBidiParType direction = paragraph.format.isRightToLeft ? FRIBIDI_PAR_RTL : FRIBIDI_PAR_LTR;
    // Each call needs what the one before has filled in.
    fribidi_get_bidi_types(text.data(), length, types.data());
    fribidi_get_bracket_types(text.data(), length, types.data(), brackets.data());
    if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), length, &direction, levels.data()))
        return {};
    return levels;
}
