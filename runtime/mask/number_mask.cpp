// Masks of numbers. Digits before the point push the others aside, those behind it write over them; signs, separators
// and the texts of the mask arrange themselves around the digits. A mask tells how a number looks, not how large it may
// be.
#include "runtime/format/number_format.h"
#include "runtime/mask/kinds.h"
#include "runtime/text/characters.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Guides the typing of a number by reading its digits out of the shown text, changing them and
// writing the text anew. The text and caret in m_now are the only state: parse() turns them into a
// Number with the help of rolesOfText(), put() and clear() change that Number, and write() lays it
// out again with sign, gaps and fixed texts. So write() and rolesOfText() must agree on where each
// gap and fixed text stands, or digits get lost on the next key. show() and read() convert between
// this form and the value.
constexpr int kMostDigits = 28;

class NumberMask final : public ShrEditMask {
public:
    NumberMask(const ShrMaskSettings& settings, const ShrRegion& region, ShrNumberFormat::Section form)
        : ShrEditMask(settings, region), m_form(std::move(form)) {
        // A general format has no places of its own, so it gets room for 28 digits on either side
        // and shows at least one whole digit.
        if (m_form.isGeneral) {
            m_form.wholePlaces = m_form.maxFraction = kMostDigits;
            m_form.wholeDigits = 1;
        }
    }

private:
    // What the text stands for. The caret is counted in digits from the point.
    struct Number {
        bool isNegative = false, hasPoint = false;
        std::u16string whole, fraction;
        bool isInFraction = false;
        // Before the point this counts the whole digits to the right of the caret, behind the
        // point the fraction digits to its left: 2 for "12|34" and 2 for "1.23|". Separators do
        // not count, so the caret survives their rearrangement.
        size_t caret = 0;

        bool isEmpty() const { return whole.empty() && fraction.empty(); }
    };

    Line show(const RFValueView& value) const override {
        // Under a percent mask the digits are those of the hundredfold: 0.05 is edited as 5, and
        // read() divides again.
        const RFDecimal exact = value.asDecimal() * scale();
        if (value.isNull() || exact.isNull())
            return {};
        const std::u16string digits = exact.rounded(m_form.maxFraction).toText();
        const size_t first = digits.starts_with(u'-'), point = std::min(digits.find(u'.'), digits.size());
        Number number{.isNegative = first == 1, .whole = digits.substr(first, point - first)};
        number.fraction = digits.substr(std::min(point + 1, digits.size()));
        return write(number);
    }

    std::u16string read() const override {
        const Number number = parse();
        // With 12 as the original, a text of "-" reads as -12; an original of -12 stays as it is.
        if (number.isEmpty() && number.isNegative && !m_original.isNull()) // a sign alone keeps the number
            return plainText(RFValueView::ofDecimal(negative(m_original.view().asDecimal())));
        if (number.isEmpty())
            return {};
        // The added zeros give both sides of the point a digit: an empty whole part with the
        // fraction "5" becomes "0.50".
        const std::u16string digits = (number.isNegative ? u"-0" : u"0") + number.whole + u'.' + number.fraction + u'0';
        return plainText(RFValueView::ofDecimal(RFDecimal::fromText(digits) / scale()));
    }

    bool put(char16_t character) override {
        Number number = parse();
        if (standsBetweenDigits(character))
            return false;
        if (character == u'-' || character == u'+') {
            if (m_settings.type == RFValueType::unsignedLong || (character == u'+' && number.isEmpty()))
                return false;
            // A second "-" takes the sign away again, and "+" removes it.
            number.isNegative = character == u'-' && !number.isNegative;
        } else if (shrIsDecimalPoint(character, m_region)) {
            // A point typed inside the whole part only moves the caret, so "12|34" becomes
            // "1234.|". Right behind the point it is accepted without effect; after fraction
            // digits it is refused.
            if (number.isInFraction && number.caret > 0)
                return false;
            number.hasPoint = number.isInFraction = true;
            number.caret = 0;
        } else if (!ShrIsDigit(character) || !putDigit(number, character)) {
            return false;
        }
        // All changes went to a copy, so a refusal above leaves text and caret untouched.
        m_now = write(number);
        return true;
    }

    // Signs that mean something in a number of another form, such as "(1,234)", "5%" or "1e3".
    bool counts(std::u16string_view typed, char16_t character) const override {
        if (standsBetweenDigits(character) || (character == u'%' && m_form.isPercent))
            return false;
        if (character == u'e' || character == u'E')
            return !typed.empty() && ShrIsDigit(typed.back());
        if (ShrIsDigit(character) || std::u16string_view(u"-(%.,'").find(character) != std::u16string_view::npos ||
            shrIsDecimalPoint(character, m_region) || shrSeparatesThousands(character, m_region))
            return true;
        // "3*4" is not 34. What stands around the number is part of none.
        const bool isAround = shrIsCurrencySign(character) || m_form.before.find(character) != std::u16string::npos ||
                              m_form.after.find(character) != std::u16string::npos;
        return !isAround && (!typed.empty() || ShrIsAlphabetic(character)); // "l0" is not 0 either
    }
    // The mask writes it itself, as the second "-" of "###-###-####".
    bool standsBetweenDigits(char16_t character) const {
        // Digits are exempt, since an inset may contain some and they could not be typed
        // otherwise.
        return !ShrIsDigit(character) && std::ranges::any_of(m_form.insets, [&](const auto& inset) {
            return inset.text.find(character) != std::u16string::npos;
        });
    }
    bool isAsTyped(std::u16string_view typed, bool fits) const override {
        if (shrNumbersMeant(typed, m_region, digitsKept()).size() > 1)
            return false;
        const size_t sign = typed.find_last_of(u"+-");
        if (sign == typed.npos || sign == 0)
            return fits;
        const bool isLast = sign + 1 == typed.size(),
                   isForCents = shrIsDecimalPoint(typed[sign - 1], m_region); // "19,-"
        // A sign at the end, as in "12-", still works on the whole number, but with a digit behind
        // it, as in "12-3", the text no longer means one number.
        return fits && (isLast ? !isForCents : !ShrIsDigit(typed[sign - 1]));
    }

    std::optional<std::u16string> typedSoFar() const override {
        const Number number = parse();
        const std::u16string sign(number.isNegative, u'-');
        const size_t isTyped = number.isInFraction ? number.caret : 0;
        if (number.isInFraction ? isTyped > number.fraction.size() : number.caret > 0)
            return std::nullopt;
        // Zeros behind the caret are taken for filling, so "12.5|0" yields "12.5"; another digit
        // there was not typed just now, and there is no answer.
        if (number.fraction.find_first_not_of(u'0', isTyped) != number.fraction.npos)
            return std::nullopt;
        std::u16string typed =
            sign + number.whole.substr(std::min(number.whole.find_first_not_of(u'0'), number.whole.size()));
        return number.isInFraction ? typed + m_region.decimalPoint + number.fraction.substr(0, isTyped) : typed;
    }

    bool enterWhole(std::u16string_view typed) override {
        // A unit such as "kg" counts for nothing until a digit follows.
        while (!typed.empty() && (ShrIsAlphabetic(typed.back()) || ShrIsBlank(typed.back())))
            typed.remove_suffix(1);
        const std::optional<std::u16string> number = ShrNumberTextStrip(typed, m_region, digitsKept());
        if (!number)
            return false;
        // The digits go through put() one by one from an empty text. If one is refused, m_now
        // keeps those placed so far, not the earlier text.
        m_now = {};
        const bool hasExponent = number->find_first_of(u"eE") != number->npos;
        // put() takes no exponent, so "1e3" is written out as "1000" first.
        const std::u16string digits = hasExponent ? RFDecimal::fromText(*number).toText() : *number;
        return std::ranges::all_of(digits, [&](char16_t c) { return put(c == u'.' ? m_region.decimalPoint : c); });
    }

    static RFDecimal negative(const RFDecimal& number) {
        const RFDecimal zero = RFDecimal::fromInteger(0);
        return RFDecimal::compare(number, zero) > 0 ? zero - number : number;
    }

    bool putDigit(Number& number, char16_t digit) const {
        // A mask without whole places sends the first digit straight behind the point.
        if (m_form.wholePlaces == 0 && !number.isInFraction) {
            number.isInFraction = true;
            number.caret = 0;
        }
        if (number.isInFraction) {
            if (!takesFraction() || number.caret >= size_t(m_form.maxFraction))
                return false;
            // Overwrites the digit at the caret, or appends one when the caret is at the end of
            // the fraction.
            number.fraction.replace(number.caret++, 1, 1, digit);
            return true;
        }
        if (number.whole.find_first_not_of(u'0') == number.whole.npos)
            number.caret = 0; // zeros that only fill the mask are no digits to type in front of
        // The caret counts from the right, so it needs no change to end up behind the new digit: 5
        // typed at "12|34" gives "125|34".
        number.whole.insert(number.whole.size() - number.caret, 1, digit);
        // Only 28 digits without leading zeros are the limit; the places of the mask are none
        // here.
        return number.whole.size() - std::min(number.whole.find_first_not_of(u'0'), number.whole.size()) <=
               size_t(kMostDigits);
    }

    void clear(size_t start, size_t end) override {
        const std::u16string roles = rolesOfText();
        // When no digit lies outside the range, the sign and the texts of the mask go as well.
        if (roles.find_first_of(u"wf") >= start && roles.find_first_of(u"wf", end) == roles.npos &&
            (end - start > 1 || roles[start] != u'-')) {
            m_now = {};
            return;
        }
        std::u16string left = roles;
        // parse() skips blanked digits. The point keeps its role, so clearing it alone leaves
        // "1.25" as it is instead of making 125.
        for (size_t at = start; at < end; ++at)
            left[at] = left[at] == u'.' ? u'.' : u' ';
        Number number = parse(left, start);
        // A point without a fraction stays while the caret is right behind it: clearing the 5 of
        // "1.5" leaves "1.", and clearing that point leaves "1", unless the mask demands fraction
        // digits.
        number.hasPoint = !number.fraction.empty() || (number.isInFraction && number.caret == 0);
        // The last digit takes the zeros along that stood around it.
        const bool isUsedUp = number.whole.empty() && number.fraction.find_first_not_of(u'0') == number.fraction.npos;
        m_now = isUsedUp ? Line() : write(number);
    }

    bool isPlace(size_t position) const override {
        return std::u16string_view(u"wf-").find(rolesOfText()[position]) != std::u16string_view::npos;
    }

    bool step(int steps) override {
        const auto now = value();
        RFDecimal number = now && !now->isNull() ? now->view().asDecimal() : RFDecimal();
        // The increment is in shown units: 1 under a percent mask changes the value by 0.01.
        number = number + RFDecimal::fromInteger(int64_t(steps) * spinIncrement()) / scale();
        if (number.isNull())
            return false;
        const RFValue next = withinSpinRange(RFValueView::ofDecimal(number));
        // The text must be set first, because significantDigits() counts in it. When the result is
        // false, the new text already stands in m_now.
        m_now = show(next);
        return next.convertedTo(m_settings.type) && significantDigits() <= size_t(m_form.wholePlaces);
    }

    bool isAtEnd() const override {
        const Number number = parse();
        if (takesFraction())
            return number.isInFraction && number.caret == size_t(m_form.maxFraction);
        // With three whole places "123|" is at the end, but "012|" is not, as leading zeros do not
        // count.
        return !number.isInFraction && number.caret == 0 && significantDigits() >= size_t(m_form.wholePlaces);
    }

    RFDecimal scale() const { return RFDecimal::fromInteger(m_form.isPercent ? 100 : 1); }
    bool takesFraction() const {
        // Whole-number types take no fraction digits, even if the mask shows some.
        return m_form.maxFraction > 0 && m_settings.type != RFValueType::longInteger &&
               m_settings.type != RFValueType::unsignedLong;
    }
    int digitsKept() const { return takesFraction() ? m_form.maxFraction : 0; }
    size_t significantDigits() const {
        const std::u16string whole = parse().whole;
        return whole.size() - std::min(whole.find_first_not_of(u'0'), whole.size());
    }

    std::u16string gapBefore(size_t digitsBehind) const {
        // The place is the number of whole digits to the right of the gap, 3 for the comma in
        // "1,234". An inset takes precedence over a thousands separator.
        for (const auto& inset : m_form.insets)
            if (size_t(inset.place) == digitsBehind)
                return inset.text;
        return m_form.isGrouped && shrGroupsAt(int(digitsBehind), m_region.farGroupDigits)
                   ? std::u16string(1, m_region.thousandsSeparator)
                   : u"";
    }

    Line write(Number number) const {
        const bool showsPoint = number.hasPoint || !number.fraction.empty() || m_form.minFraction > 0;
        if (number.isEmpty() && !number.hasPoint)
            return number.isNegative ? Line{u"-", 1, 1} : Line();
        std::u16string& whole = number.whole;
        // Leading zeros are dropped and then refilled to what the mask demands: "007" becomes "7"
        // if one digit is enough, and an empty whole part becomes "0" if the mask has whole
        // places.
        whole.erase(0, whole.find_first_not_of(u'0'));
        const size_t least = size_t(std::max(m_form.wholeDigits, m_form.wholePlaces > 0 ? 1 : 0));
        whole.insert(0, std::max(least, whole.size()) - whole.size(), u'0');
        number.fraction.resize(std::max(number.fraction.size(), size_t(m_form.minFraction)), u'0');

        Line line{(number.isNegative ? u"-" : u"") + m_form.before};
        line.moveTo(line.text.size());
        for (size_t behind = whole.size(); behind-- > 0;) {
            line.text += whole[whole.size() - 1 - behind];
            // The caret follows until as many digits remain as it counts, and is set before the
            // gap is added: a count of 3 gives "1|,234". With fewer digits than that it stays in
            // front of them.
            if (behind >= number.caret)
                line.moveTo(line.text.size());
            if (behind > 0)
                line.text += gapBefore(behind);
        }
        if (!number.isInFraction && number.caret == 0)
            line.moveTo(line.text.size());
        if (showsPoint)
            line.text += m_region.decimalPoint;
        if (number.isInFraction)
            line.moveTo(line.text.size() + std::min(number.caret, number.fraction.size()));
        line.text += number.fraction + m_form.after;
        return line;
    }

    // For each character: "w" a whole digit, "f" one of the fraction, "." and "-" themselves, a blank anything else.
    std::u16string rolesOfText() const {
        const std::u16string& text = m_now.text;
        std::u16string roles(text.size(), u' ');
        const size_t sign = text.size() > m_form.before.size() && text.starts_with(u'-' + m_form.before);
        if (sign || text == u"-")
            roles[0] = u'-';
        if (text.size() < sign + m_form.before.size() + m_form.after.size())
            return roles;
        const size_t first = sign + m_form.before.size();
        size_t at = text.size() - m_form.after.size();
        // Read from the right, as the gaps are counted: they may hold points and digits themselves.
        size_t point = at;
        while (point > first && ShrIsDigit(text[point - 1]))
            --point;
        // Without a fraction, a point counts as one only at the very end, as in "12."; in "12.34"
        // it belongs to a gap.
        const bool mayHaveFraction = m_form.maxFraction > 0 || point == at;
        if (mayHaveFraction && point > first && text[point - 1] == m_region.decimalPoint) {
            roles.replace(point, at - point, at - point, u'f');
            roles[at = point - 1] = u'.';
        }
        // Goes left digit by digit and jumps each gap by its length: in "1,234" the third digit
        // from the right is followed by the comma, then comes the 1. It must mirror the loop in
        // write().
        for (size_t digits = 1; at > first; ++digits) {
            roles[--at] = u'w';
            at -= std::min(gapBefore(digits).size(), at - first);
        }
        return roles;
    }

    Number parse() const { return parse(rolesOfText(), m_now.caret); }
    // The roles must be as long as the text. clear() passes its own, with blanks for digits that
    // still stand in m_now.
    Number parse(std::u16string_view roles, size_t caret) const {
        Number number{.isNegative = roles.starts_with(u'-'), .hasPoint = roles.find(u'.') != roles.npos};
        number.isInFraction = caret > roles.find(u'.');
        for (size_t at = 0; at < roles.size(); ++at) {
            if (roles[at] == u'w' || roles[at] == u'f')
                (roles[at] == u'w' ? number.whole : number.fraction) += m_now.text[at];
            number.caret += number.isInFraction ? roles[at] == u'f' && at < caret : roles[at] == u'w' && at >= caret;
        }
        return number;
    }

    ShrNumberFormat::Section m_form;
};

} // namespace

std::unique_ptr<ShrEditMask> shrMakeNumberMask(const ShrMaskSettings& settings, const ShrRegion& region) {
    const auto format = ShrNumberFormat::prepare(settings.mask.empty() ? u"[general]" : settings.mask, region);
    if (!format)
        return nullptr;
    const ShrNumberFormat::Section& form = format->positiveSection();
    // Masks that show no digits, or show an exponent, cannot be edited here.
    if ((!form.hasDigits && !form.isGeneral) || form.exponentDigits > 0)
        return nullptr;
    return std::make_unique<NumberMask>(settings, region, form);
}
