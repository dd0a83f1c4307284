/*
 * Finds folded search words in every paragraph of a text and colours the ground of the runs that
 * hold them. It searches the joined text of the runs, so that a word split between two formats is
 * found as well, and then cuts the runs at its ends.
 */
#include "rf/engine/render/layout/letter_words.h"

#include "runtime/text/folding.h"

#include <algorithm>

namespace {

void markRuns(CVParagraph& paragraph, size_t begin, size_t end) {
    std::vector<CVRichRun> runs;
    size_t at = 0;
    for (const CVRichRun& run : paragraph.runs) {
        const size_t length = run.text.size(), from = std::clamp(begin, at, at + length) - at,
                     to = std::clamp(end, at, at + length) - at;
        at += length;
        const bool isOnePiece = from == to || !run.field.empty() || run.picture || run.kept;
        // With the run "the city" and the range 4 to 8, the places are 0, 4, 8 and 8: "the ", the
        // marked "city" and an empty piece that is skipped.
        const size_t places[] = {0, isOnePiece ? 0 : from, isOnePiece ? length : to, length};
        for (size_t piece = 0; piece < 3; ++piece) {
            if (places[piece] == places[piece + 1] && !(piece == 1 && isOnePiece))
                continue;
            runs.push_back(run);
            runs.back().text = run.text.substr(places[piece], places[piece + 1] - places[piece]);
            if (piece == 1 && from < to)
                runs.back().format.ground = kFoundWords;
        }
    }
    paragraph.runs = std::move(runs);
}

bool markIn(CVParagraph& paragraph, std::u16string_view folded) {
    std::u16string text;
    for (const CVRichRun& run : paragraph.runs)
        text += run.text;
    const std::u16string words = shrFolded(text);
    bool isFound = false;
    for (size_t at = 0; (at = words.find(folded, at)) != words.npos; at += folded.size()) {
        isFound = true;
        // Cutting runs leaves the paragraph's text as it is, so the places in text and words still
        // hold for the next find.
        markRuns(paragraph, shrLengthBeforeFolding(text, at), shrLengthBeforeFolding(text, at + folded.size()));
    }
    return isFound;
}

} // namespace

bool rfMarkWords(CVRichText& text, std::u16string_view folded) {
    bool isFound = false;
    cvForEachParagraph(text.blocks, [&](CVParagraph& paragraph) { isFound |= markIn(paragraph, folded); });
    return isFound;
}
