/*
 * Converts between plain and rich text, and puts values into input fields. Filling descends
 * through the cells of each block; in a paragraph it first asks the callback for the value of each
 * field, then splits runs at the characters that stand for pictures and formats, then applies
 * capitals, and at last decides whether the paragraph stays. Both splitting steps insert into the
 * vector that they walk, so they go by index and work on copies of the text.
 */
#include "platform/richtext/rich_text.h"

#include <QString>

#include <algorithm>

namespace {

void appendPlain(std::u16string& text, const CVParagraph& paragraph) {
    if (!paragraph.marker.empty())
        text += paragraph.marker + u'\t';
    for (const CVRichRun& run : paragraph.runs)
        for (const char16_t c : run.text)
            text += c == u'\n' ? u"\r\n" : std::u16string_view(&c, 1);
}

void appendPlain(std::u16string& text, const std::vector<CVRichBlock>& blocks, std::u16string_view between) {
    for (const CVRichBlock& block : blocks) {
        if (&block != blocks.data())
            text += between;
        appendPlain(text, block.paragraph);
        for (const CVTableCell& cell : block.cells) {
            if (&cell != block.cells.data())
                text += u'\t';
            // Blocks in a cell of a row are joined by a space, so that they do not divide the row
            // as paragraphs would; a frame passes on the separator that it was given.
            appendPlain(text, cell.blocks, block.frame ? between : u" ");
        }
    }
}

// Puts the pictures that a rule has chosen between the words of its answer, which have the look that they are written
// in.
void showLooks(std::vector<CVRichRun>& runs) {
    for (size_t at = 0; at < runs.size(); ++at) {
        const std::shared_ptr<const CVRuleLooks> looks = runs[at].looks;
        if (!looks)
            continue;
        const std::u16string text = runs[at].text;
        const auto isOneOf = [](char16_t c, char16_t first, const auto& all) {
            // The size of the list is the limit, so a character without an entry is not looked up
            // and stays in the text.
            return c >= first && size_t(c - first) < all.size();
        };
        const auto isPicture = [&](char16_t c) { return isOneOf(c, kCVFirstPicture, looks->pictures); };
        const auto isFormat = [&](char16_t c) { return isOneOf(c, kCVFirstLook, looks->formats); };
        const size_t place =
            size_t(std::ranges::find_if(text, [&](char16_t c) { return isPicture(c) || isFormat(c); }) - text.begin());
        if (place == text.size())
            continue;
        CVRichRun rest = runs[at];
        rest.text = text.substr(place + 1);
        runs[at].text.resize(place);
        const auto next = runs.begin() + std::ptrdiff_t(at) + 1;
        if (isPicture(text[place])) {
            // A picture character between "a" and "b" leaves three runs: "a", the picture and "b".
            // The extra step passes over the picture, so that "b" is searched next.
            runs.insert(next, {{{}, rest.format, {}, looks->pictures[size_t(text[place] - kCVFirstPicture)]}, rest});
            ++at;
            continue;
        }
        rest.format = looks->formats[size_t(text[place] - kCVFirstLook)];
        // The rest becomes a run of its own only if there are words on both sides. If the
        // character comes first, the rest replaces this run, and stepping back has it searched
        // again; at index 0 the unsigned value wraps, and the loop's increment brings it back to
        // 0. If the character comes last, it is just dropped.
        if (place > 0 && !rest.text.empty())
            runs.insert(next, std::move(rest));
        else if (place == 0)
            runs[at--] = std::move(rest);
    }
}

// Of the values that came into fields.
void showCapitals(std::vector<CVRichRun>& runs) {
    for (size_t at = 0; at < runs.size(); ++at) {
        const CVCapitals capitals = std::exchange(runs[at].format.capitals, CVCapitals::asWritten);
        if (capitals == CVCapitals::asWritten)
            continue;
        const std::u16string text = runs[at].text;
        runs[at].text = QStringView(text).toString().toUpper().toStdU16String();
        if (capitals == CVCapitals::all)
            continue;
        const auto isSmall = [](char16_t c) { return QChar::toUpper(c) != c; };
        const bool beginsSmall = !text.empty() && isSmall(text[0]);
        const auto end = std::ranges::find_if(text, [&](char16_t c) { return isSmall(c) != beginsSmall; });
        // Copied before the size is reduced, so that each later piece starts from the full size.
        // With small capitals at 24 half points, "Ab" becomes "A" at 24 and "B" at 19. Digits and
        // spaces have no capital form and keep the full size.
        CVRichRun rest = runs[at];
        rest.text = std::u16string(end, text.end());
        rest.format.capitals = capitals;
        runs[at].text = QStringView(text).first(end - text.begin()).toString().toUpper().toStdU16String();
        if (beginsSmall)
            runs[at].format.halfPoints = runs[at].format.smallCapitals();
        if (!rest.text.empty())
            runs.insert(runs.begin() + std::ptrdiff_t(at) + 1, std::move(rest));
    }
}

// False when the paragraph is to go.
bool fill(CVParagraph& paragraph, const CVRichText::ValueOfField& valueOf) {
    bool mayGo = false;
    for (CVRichRun& run : paragraph.runs) {
        if (run.field.empty())
            continue;
        CVRichText::FieldValue value = valueOf(run);
        run.text = std::move(value.text);
        if (value.color)
            run.format.color = value.color;
        mayGo |= value.takesItsLine;
    }
    // Looks go first, because a chosen format replaces the whole format of the words behind it,
    // including the capitals that the next step reads.
    showLooks(paragraph.runs);
    showCapitals(paragraph.runs);
    // One value that takes its line is enough to put the paragraph in question; a picture or
    // anything but spaces and tabs, in whichever run, keeps it. The marker of a list item does not
    // count.
    return !mayGo || std::ranges::any_of(paragraph.runs, [](const CVRichRun& run) {
        return run.picture || run.text.find_first_not_of(u" \t") != run.text.npos;
    });
}

// Like std::erase_if, for a test that changes what it looks at.
template <typename Item>
void keepIf(std::vector<Item>& items, auto stays) {
    std::vector<Item> kept;
    kept.reserve(items.size());
    for (Item& item : items)
        if (stays(item))
            kept.push_back(std::move(item));
    items = std::move(kept);
}

void fill(std::vector<CVRichBlock>& blocks, const CVRichText::ValueOfField& valueOf) {
    keepIf(blocks, [&](CVRichBlock& block) {
        for (CVTableCell& cell : block.cells)
            fill(cell.blocks, valueOf);
        // For a row, its own paragraph decides, not its cells: without a field in that paragraph
        // the row stays, even if its cells have lost all their paragraphs.
        return fill(block.paragraph, valueOf);
    });
}

} // namespace

CVRichText CVRichText::ofPlainText(std::u16string_view text) {
    CVRichText rich;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(u"\r\n"), text.size());
        // An empty line gets a run without text, so its block does not count as empty.
        rich.blocks.emplace_back().paragraph.runs.push_back({std::u16string(text.substr(0, end)), {}});
        // CR LF is one break, a lone CR or LF is one, too. The last line may have none, hence the
        // limit. "a" with a break behind it gives one paragraph, not two.
        text.remove_prefix(std::min(text.size(), end + (text.substr(end).starts_with(u"\r\n") ? 2 : 1)));
    }
    return rich;
}

std::u16string CVRichText::plainText() const {
    std::u16string text;
    appendPlain(text, blocks, u"\r\n");
    return text;
}

void CVRichText::fillFields(const ValueOfField& valueOf) {
    fill(blocks, valueOf);
}
