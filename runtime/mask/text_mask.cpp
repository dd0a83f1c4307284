// Masks of texts: every character has its place, and typing writes over it.
#include "runtime/mask/kinds.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

namespace {

// Lays a text over a mask in which some characters are places and the others stay fixed. While the
// mask guides it, the text in m_now is as long as the mask, so one index serves both, and a blank
// marks an empty place. Every walk goes from place to place through placeFrom(); put() fills one
// and moves the caret on, and read() collects them without the fixed characters.
constexpr std::u16string_view kPlaces = u"#ax!^";

constexpr bool isSurrogate(char16_t character) {
    return character >= 0xD800 && character <= 0xDFFF;
}

class TextMask final : public ShrEditMask {
public:
    TextMask(const ShrMaskSettings& settings, const ShrRegion& region) : ShrEditMask(settings, region) {}

private:
    // A text that is longer than the mask stands without it.
    Line show(const RFValueView& value) const override {
        const std::u16string item = plainText(value);
        Line line{m_settings.mask};
        size_t next = 0;
        // All places are written, so none of the mask's own signs remains visible: "123" under
        // "##-##" becomes "12-3 ".
        for (size_t at = placeFrom(0); at < size(); at = placeFrom(at + 1))
            line.text[at] = next < item.size() ? inCase(at, item[next++]) : u' ';
        // Blanks that find no place are dropped silently; anything else left over would be lost,
        // so the text is shown without the mask.
        if (item.find_first_not_of(u' ', next) != item.npos)
            line = unread(item);
        line.moveTo(line.isUnread ? 0 : placeFrom(0));
        return line;
    }

    std::u16string read() const override {
        std::u16string item;
        for (size_t at = placeFrom(0); at < size(); at = placeFrom(at + 1))
            item += m_now.text[at];
        // Only blanks at the end go. Those between filled places are kept, or later characters
        // would move to other places when shown again.
        item.erase(item.find_last_not_of(u' ') + 1);
        return item;
    }

    bool put(char16_t character) override {
        const size_t at = placeFrom(m_now.caret);
        // The end must be ruled out first, as fits() reads the mask at this position.
        if (at == size() || !fits(at, character) || isFixedJustBefore(at, character))
            return false;
        m_now.text[at] = inCase(at, character);
        m_now.moveTo(placeFrom(at + 1));
        return true;
    }

    std::optional<Line> withUnplaced(char16_t character) const override {
        if (!mustTake(character))
            return std::nullopt;
        std::u16string before, behind;
        for (size_t at = placeFrom(0); at < size(); at = placeFrom(at + 1))
            (at < m_now.caret ? before : behind) += m_now.text[at];
        // Empty places before the caret stay as blanks, those at the end go: "x" typed behind the
        // 2 of "12-3 " gives "12x3" with the caret behind the x.
        behind.erase(behind.find_last_not_of(u' ') + 1);
        Line line = unread(before + character + behind);
        line.moveTo(before.size() + 1);
        return line;
    }
    bool counts(std::u16string_view, char16_t) const override { return true; }
    bool enterWhole(std::u16string_view typed) override {
        m_now = show({});
        return std::ranges::all_of(typed, [&](char16_t c) { return put(c) || !mustTake(c); });
    }
    std::optional<RFValue> readShort(std::u16string_view text) const override {
        return RFValue::parse(text, m_settings.type);
    }

    void clear(size_t start, size_t end) override {
        // Nothing moves up: clearing the first character of "12-34" leaves " 2-34".
        for (size_t at = placeFrom(start); at < end; at = placeFrom(at + 1))
            m_now.text[at] = u' ';
        m_now.moveTo(placeFrom(start));
    }

    bool isPlace(size_t position) const override { return kPlaces.find(m_settings.mask[position]) != kPlaces.npos; }
    bool isAtEnd() const override { return m_now.caret == size(); }
    size_t textEnd() const override {
        size_t end = placeFrom(0);
        // The end is the place after the last filled one, 4 for "12-3 ", and the first place if
        // all are empty.
        for (size_t at = end; at < size(); at = placeFrom(at + 1))
            if (m_now.text[at] != u' ')
                end = placeFrom(at + 1);
        return end;
    }

    size_t size() const { return m_settings.mask.size(); }
    size_t placeFrom(size_t position) const {
        // The position itself may be the result, hence the "at + 1" in the loops; size() means
        // that no place is left.
        return std::min(m_settings.mask.find_first_of(kPlaces, position), size());
    }

    bool fits(size_t at, char16_t character) const {
        switch (m_settings.mask[at]) {
        case u'#':
            return ShrIsDigit(character);
        case u'a':
            return ShrIsDigit(character) || ShrIsAlphabetic(character);
        default:
            return character >= u' ' && !isSurrogate(character); // half of a pair would be all that a place holds
        }
    }

    // People type the dash of "xx-xx" although it stands there already.
    bool isFixedJustBefore(size_t at, char16_t character) const {
        // A letter or digit is meant as input, even if the fixed text contains the same one.
        if (ShrIsDigit(character) || ShrIsAlphabetic(character))
            return false;
        // Checks all fixed characters back to the previous place: in "xx) xx" both ")" and the
        // blank are swallowed before the third place.
        for (; at > 0 && !isPlace(at - 1); --at)
            if (m_settings.mask[at - 1] == character)
                return true;
        return false;
    }

    char16_t inCase(size_t at, char16_t character) const {
        const char16_t place = m_settings.mask[at];
        return place == u'!' ? ShrUpperLocale(character) : place == u'^' ? ShrLowerLocale(character) : character;
    }
};

} // namespace

std::unique_ptr<ShrEditMask> shrMakeTextMask(const ShrMaskSettings& settings, const ShrRegion& region) {
    if (settings.mask.find_first_of(kPlaces) == settings.mask.npos)
        return nullptr;
    return std::make_unique<TextMask>(settings, region);
}
