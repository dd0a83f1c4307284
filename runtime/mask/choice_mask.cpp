// A mask with a code table: spinning goes round its entries, a letter to the next that begins with it.
#include "runtime/mask/kinds.h"
#include "runtime/text/folding.h"
#include "runtime/text/padding.h"
#include "runtime/text/text.h"
#include "runtime/value/null_code.h"

#include <algorithm>

namespace {

bool isNullChoice(const ShrMaskChoice& choice) {
    return ShrEqualsIgnoringCase(choice.value, kNullCode);
}

// Texts are compared without their padding, other types as parsed values rather than by spelling.
// An entry whose value does not parse matches nothing but null, and that only if it is the null
// code.
bool isOf(const ShrMaskChoice& choice, const RFValueView& value) {
    if (value.isNull())
        return isNullChoice(choice);
    if (rfIsText(value.type))
        return ShrWithoutPadding(choice.value) == ShrWithoutPadding(value.text);
    const auto its = RFValue::parse(choice.value, value.type);
    return its && rfCompareValues(*its, value) == 0;
}

// The chosen entry is not stored as an index: shownIndex finds it again from the text in m_now.
// Where two entries are shown alike, the first one counts.
class ChoiceMask final : public ShrEditMask {
public:
    ChoiceMask(const ShrMaskSettings& settings, const ShrRegion& region) : ShrEditMask(settings, region) {}

private:
    Line show(const RFValueView& value) const override {
        for (const ShrMaskChoice& choice : m_settings.choices) {
            if (isOf(choice, value))
                return {choice.shown};
        }
        // A value without an entry is still shown, as plain text.
        return {plainText(value)};
    }

    std::u16string read() const override {
        const int index = shownIndex();
        // Empty stands both for the null entry and for a text that is no entry.
        if (index < 0 || isNullChoice(at(index)))
            return {};
        const auto value = RFValue::parse(at(index).value, m_settings.type);
        return value ? plainText(*value) : at(index).value;
    }

    // Letters that follow each other make a word. The same letter again goes to the next entry that begins with it.
    bool put(char16_t character) override {
        // The longer word is tried first. Take Berlin, Bonn and Rome with Berlin shown: "B" moves
        // on to Bonn, and "BB" from there goes round to Berlin, as no entry begins with "BB". When
        // nothing is found, m_now stays as it was.
        const std::u16string typed = m_now.typed.value_or(u"") + character;
        if (enterWhole(typed))
            return true;
        const auto isSame = [&](char16_t letter) { return ShrLower(letter) == ShrLower(character); };
        const int next = std::ranges::all_of(typed, isSame) ? find(typed.substr(0, 1), shownIndex() + 1) : -1;
        if (next >= 0)
            m_now = {at(next).shown};
        return next >= 0;
    }
    std::optional<std::u16string> typedSoFar() const override { return u""; }
    bool counts(std::u16string_view, char16_t) const override { return true; }
    bool isAsTyped(std::u16string_view, bool fits) const override { return fits; }
    bool enterWhole(std::u16string_view typed) override {
        // A single letter is left to put, which moves on to the next entry. A longer word is
        // searched from the shown entry itself, so that "Bo" can stay on Bonn.
        const int found = typed.size() > 1 ? find(typed, std::max(shownIndex(), 0)) : -1;
        if (found >= 0)
            m_now = {at(found).shown};
        return found >= 0 || typed.empty();
    }
    // Goes round.
    int find(std::u16string_view word, int from) const {
        // Tries each entry once, beginning at from, which may lie one past the last.
        for (int index = from; index < from + count(); ++index)
            if (shrBeginsWith(at(index).shown, word))
                return index;
        return -1;
    }

    std::optional<RFValue> readWhole(std::u16string_view text) const override {
        const auto found = std::ranges::find(m_settings.choices, text, &ShrMaskChoice::shown);
        if (found == m_settings.choices.end())
            return std::nullopt;
        // The null entry gives a null that still has the mask's type.
        return isNullChoice(*found) ? RFValue(RFValueView(m_settings.type))
                                    : RFValue::parse(found->value, m_settings.type);
    }

    bool step(int steps) override {
        const int from = shownIndex();
        // Adding the count keeps the index from going negative: with three entries, one step back
        // from the first is 0 - 1 + 3 = 2, the last. With nothing shown, one step forward gives -1
        // + 1 + 3 = 3, the first; a step back starts from 0 instead of -1 and so reaches the last.
        m_now = {at((from < 0 && steps < 0 ? 0 : from) + steps % count() + count()).shown};
        return true;
    }

    // The range does not matter, since the entry goes as a whole.
    void clear(size_t, size_t) override { m_now = {}; }
    bool isPlace(size_t) const override { return true; }
    bool isAtEnd() const override { return false; }

    int count() const { return int(m_settings.choices.size()); }
    // An index past the end wraps, which find and step rely on; it must not be negative.
    const ShrMaskChoice& at(int index) const { return m_settings.choices[size_t(index % count())]; }
    int shownIndex() const {
        const auto found = std::ranges::find(m_settings.choices, m_now.text, &ShrMaskChoice::shown);
        return found == m_settings.choices.end() ? -1 : int(found - m_settings.choices.begin());
    }
};

} // namespace

std::unique_ptr<ShrEditMask> shrMakeChoiceMask(const ShrMaskSettings& settings, const ShrRegion& region) {
    return std::make_unique<ChoiceMask>(settings, region);
}
