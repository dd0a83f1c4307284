/*
 * Reads a number pattern once into sections, then writes numbers with them. prepare() lets
 * shrWithCurrency() expand [currency], splits the result and has prepareSection() turn the parts
 * into texts, digit counts and flags. format() asks sectionOf() for the section that suits the
 * value and tries writeQuickly(), which works on one scaled integer. Where unitsOf() gives no such
 * integer, or the section is too special, write() works on ShrDigits instead. Both ways have to
 * agree, so a change to signs, grouping or optional digits belongs in both.
 */
#include "runtime/format/number_format.h"

#include "runtime/format/pattern.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// The values index m_sections, so their order is that of the sections in a pattern.
enum SectionNumber { kPositive, kNegative, kZero, kNull, kSectionCount };

// More digits than these are never exact in a double: 3 * 0.155 is 0.46499999999999997, and rounds as 0.465 does.
constexpr int kExactDigits = 15;
// In places before the point: a double of 1e20 has 21 and is written out, 1e21 has 22 and becomes
// 1E+21.
constexpr int kLongestWholeNumber = 21;
// Zeros between the point and the first digit: 0.0000001 has six and is written out, a double with
// seven becomes 1E-8.
constexpr int kMostLeadingZeros = 6;

// Indexed by the number of digits, so its length also limits how many decimals the quick way can
// handle.
constexpr double kPowers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9};
constexpr double kExactIntegers = 9007199254740992; // 2^53

} // namespace

std::u16string shrWithCurrency(std::u16string_view pattern, ShrRegion region) {
    constexpr std::u16string_view name = u"[currency";
    // In quotes, letters or points of the symbol are not read as signs of the pattern. The region
    // is a copy, so the caller's stays as it was.
    region.currencySymbol = u'"' + region.currencySymbol + u'"';
    std::u16string expanded;
    size_t lastPlace = 0;
    std::optional<std::u16string_view> behindLast;
    while (!pattern.empty()) {
        const size_t start = std::min(pattern.find(u'['), pattern.size());
        const bool isHere = ShrEqualsIgnoringCase(pattern.substr(start, name.size()), name);
        const size_t end = isHere ? pattern.find(u']', start) : start;
        if (!isHere || end == pattern.npos) {
            // Copies up to and including a bracket that opens another name, then searches on
            // behind it. A [currency without its closing bracket takes the whole rest along.
            const size_t count = end == pattern.npos ? end : std::min(start + 1, pattern.size());
            expanded += pattern.substr(0, count);
            pattern.remove_prefix(std::min(count, pattern.size()));
            continue;
        }
        lastPlace = expanded.append(pattern.substr(0, start)).size();
        expanded += region.currencyPattern(false);
        pattern.remove_prefix(end + 1);
        behindLast = pattern;
    }
    // A pattern with sections of its own decides itself how negative numbers look. Otherwise a
    // second section is added, the same but for the last [currency], which gets the region's
    // negative pattern.
    if (!behindLast || expanded.find(u';') != expanded.npos)
        return expanded;
    return expanded + u';' + expanded.substr(0, lastPlace) + region.currencyPattern(true) + std::u16string(*behindLast);
}

namespace {

// The number without its sign and its point, rounded to so many digits behind it, half away from zero. Nothing when it
// is too long, or a double lies so near to the middle that its last digits would decide.
std::optional<uint64_t> unitsOf(const RFValueView& number, int digits) {
    // Below 2^50 a double keeps three binary places behind the point, and the units have at most
    // 16 digits, which the buffer in writeQuickly() counts on.
    constexpr double kMost = kExactIntegers / 8;
    if (number.type == RFValueType::number) {
        const double scaled = std::fabs(number.number) * kPowers[digits];
        // Negated so that NaN, for which every comparison is false, is turned away as well.
        if (!(scaled < kMost))
            return std::nullopt;
        const auto units = uint64_t(scaled);
        const double rest = scaled - double(units), tie = std::fabs(rest - 0.5);
        // 1.005 * 100 gives 100.49999999999999, which would round to 1.00. It is closer to the
        // half than the error allowed for its size, so write() decides from the digits 1005 and
        // gets 1.01.
        return tie <= scaled * 0x1p-51 ? std::nullopt : std::optional(units + (rest > 0.5));
    }
    const bool isDecimal = number.type == RFValueType::decimal;
    if (!isDecimal && number.type != RFValueType::longInteger)
        return std::nullopt;
    const std::optional<int64_t> all = isDecimal ? number.decimal.units() : number.longInteger;
    // How many decimal places the stored units lack, or have too many if negative. Two digits of
    // 2.345 give -1, and (2345 + 5) / 10 is 235; two digits of the integer 7 give 700.
    const int further = digits - (isDecimal ? number.decimal.scale() : 0);
    if (!all || std::abs(further) >= int(std::size(kPowers)))
        return std::nullopt;
    const auto units = uint64_t(std::abs(*all)), power = uint64_t(kPowers[std::abs(further)]);
    if (double(units) * kPowers[std::max(further, 0)] >= kMost)
        return std::nullopt;
    return further >= 0 ? units * power : (units + power / 2) / power;
}

} // namespace

std::optional<ShrNumberFormat> ShrNumberFormat::prepare(std::u16string_view pattern, const ShrRegion& region) {
    // The split sections are views into this string, so it has to outlive the loop below.
    std::u16string expanded = shrWithCurrency(pattern, region);
    auto texts = shrSplitPattern(expanded, kSectionCount);
    if (!texts)
        return std::nullopt;
    ShrNumberFormat format;
    format.m_point = region.decimalPoint;
    format.m_separator = region.thousandsSeparator;
    format.m_farGroupDigits = region.farGroupDigits;
    for (std::u16string_view text : *texts) {
        auto section = prepareSection(text);
        if (!section)
            return std::nullopt;
        format.m_sections.push_back(std::move(*section));
    }
    // Letters without any digit are a format of some other kind of value.
    const Section& first = format.m_sections[kPositive];
    if (first.hasUnquotedWords && !first.hasDigits && !first.isGeneral)
        return std::nullopt;
    return format;
}

std::optional<ShrNumberFormat::Section> ShrNumberFormat::prepareSection(std::u16string_view pattern) {
    Section section;
    ShrPatternReader reader(pattern);
    bool isBehindPoint = false, isOver = false;
    // Texts wait here until it is clear whether digits follow.
    std::u16string waiting;
    auto takeDigit = [&](bool isRequired) {
        if (isOver)
            return false;
        section.hasDigits = true;
        if (isBehindPoint) {
            ++section.maxFraction;
            // The last 0 decides: "0.0##" shows one to three decimals, "0.0#0" three.
            if (isRequired)
                section.minFraction = section.maxFraction;
            // Texts between decimals are not supported, so "0.0-0" makes the whole pattern
            // invalid.
            return waiting.empty();
        }
        // Text ahead of the first place belongs in front of the number; text between later places
        // becomes an inset.
        if (section.wholePlaces == 0)
            section.before = std::exchange(waiting, {});
        else if (!waiting.empty())
            section.insets.push_back({section.wholePlaces, std::exchange(waiting, {})});
        ++section.wholePlaces;
        // From the first 0 on, places are required even where they are #: "#,##0" needs one digit,
        // "0##" three.
        section.wholeDigits += isRequired || section.wholeDigits > 0;
        return true;
    };

    for (ShrPatternItem item = reader.next(); item.kind != ShrPatternItem::end; item = reader.next()) {
        if (item.kind == ShrPatternItem::literal) {
            waiting += item.text;
            continue;
        }
        if (item.kind == ShrPatternItem::name) {
            if (ShrEqualsIgnoringCase(item.text, u"general")) {
                section.isGeneral = true;
                section.before = std::exchange(waiting, {});
            } else if (auto color = shrPatternColor(item.text)) {
                section.color = *color;
            } else {
                return std::nullopt;
            }
            continue;
        }
        char16_t c = item.character;
        // An e counts as an exponent only behind digits and directly before a plus or minus;
        // elsewhere it is ordinary text.
        bool beginsExponent = (c == u'e' || c == u'E') && section.hasDigits && section.exponentDigits == 0 &&
                              (reader.rest().starts_with(u'+') || reader.rest().starts_with(u'-'));
        if (ShrLower(c) == u'g' && reader.accept(u"eneral")) {
            section.isGeneral = true;
            section.before = std::exchange(waiting, {});
        } else if (c == u'#' || c == u'0') {
            if (!takeDigit(c == u'0'))
                return std::nullopt;
        } else if (c == u',' && section.hasDigits && !isBehindPoint) {
            section.isGrouped = true;
        } else if (c == u'.' && !isBehindPoint && !section.isGeneral) {
            isBehindPoint = true;
            if (section.wholePlaces == 0)
                section.before = std::exchange(waiting, {});
        } else if (beginsExponent) {
            section.exponentSign = c;
            section.showsPlus = reader.next().character == u'+';
            reader.takeRun(u'#');
            section.exponentDigits = int(std::max<size_t>(reader.takeRun(u'0'), 1));
            // Any further place for a digit now makes the pattern invalid.
            isOver = true;
        } else {
            // The percent sign is also kept as text, so it appears where the pattern has it.
            section.isPercent = section.isPercent || c == u'%';
            section.hasUnquotedWords = section.hasUnquotedWords || ShrIsLetter(c);
            waiting += c;
        }
    }
    section.after = std::move(waiting);
    // The places of insets were counted from the left, but are needed from the right.
    for (Inset& inset : section.insets)
        inset.place = section.wholePlaces - inset.place;
    return section;
}

// Nobody owes 0.00: a little less than nothing is no debt.
bool ShrNumberFormat::Section::showsZero(const RFValueView& number) const {
    // From 1 upwards a digit before the point always remains, so the costlier rounding below is
    // needed only for small numbers.
    if (!hasDigits || exponentDigits > 0 || std::fabs(number.asNumber()) >= 1)
        return false;
    ShrDigits digits(number);
    if (isPercent && !digits.isZero())
        digits.shift(2);
    digits.roundTo(maxFraction);
    return digits.isZero();
}

const ShrNumberFormat::Section* ShrNumberFormat::sectionOf(const RFValueView& number, bool& needsMinus) const {
    auto at = [&](size_t section) { return section < m_sections.size() ? &m_sections[section] : nullptr; };
    if (number.isNull())
        return at(kNull);
    // Only the sign of a decimal matters here, so it is reduced to -1, 0 or 1.
    double value = number.type == RFValueType::decimal ? (number.decimal.isZero()       ? 0
                                                          : number.decimal.isNegative() ? -1
                                                                                        : 1)
                                                       : number.asNumber();
    if (value == 0 && at(kZero))
        return at(kZero);
    // With "0.00;(0.00)", -0.001 would be (0.00). It goes to the positive section instead, where
    // the minus is dropped once the digits round to zero.
    if (value < 0 && at(kNegative) && !at(kNegative)->showsZero(number))
        return at(kNegative);
    // The negative section brings its own sign or brackets, so only the positive one asks for a
    // minus.
    needsMinus = value < 0;
    return at(kPositive);
}

uint32_t ShrNumberFormat::format(const RFValueView& number, std::u16string& text) const {
    text.clear();
    bool needsMinus = false;
    const Section* section = sectionOf(number, needsMinus);
    if (!section)
        return 0;
    bool isWritten = writeQuickly(*section, number, needsMinus, text);
    // Null has no digits to write, even if its section has places for them, so only the texts
    // around them remain.
    if (!isWritten && (number.isNull() || !(section->hasDigits || section->isGeneral)))
        text.append(section->before).append(section->after);
    else if (!isWritten)
        write(*section, ShrDigits(number), needsMinus, text);
    return section->color;
}

// Most numbers on a page: few digits behind the point. Leaves to write() what could round differently.
bool ShrNumberFormat::writeQuickly(const Section& section, const RFValueView& number, bool needsMinus,
                                   std::u16string& text) const {
    const bool isSimple = !number.isNull() && section.hasDigits && section.insets.empty() &&
                          section.exponentDigits == 0 && !section.isPercent &&
                          section.maxFraction < int(std::size(kPowers)) && section.wholeDigits <= 16;
    const std::optional<uint64_t> found = isSimple ? unitsOf(number, section.maxFraction) : std::nullopt;
    if (!found)
        return false;
    uint64_t units = *found;
    // Tested after rounding: -0.004 with two decimals is 0.00, not -0.00.
    if (units == 0)
        needsMinus = false;

    // From the last digit to the first.
    char16_t buffer[48];
    // At most 9 decimals, a point and 16 whole digits, each with a separator at worst, make 42
    // characters. Raising the limits above needs a larger buffer.
    char16_t* const end = std::end(buffer);
    char16_t* begin = end;
    bool hasFraction = false;
    for (int place = section.maxFraction; place > 0; --place, units /= 10) {
        auto digit = char16_t(u'0' + units % 10);
        // Zeros at the end are skipped until a required place or another digit is reached: 1.500
        // in "0.0##" leaves 1.5.
        hasFraction = hasFraction || place <= section.minFraction || digit != u'0';
        if (hasFraction)
            *--begin = digit;
    }
    if (hasFraction)
        *--begin = m_point;
    for (int place = 0; units != 0 || place < section.wholeDigits; ++place, units /= 10) {
        // The buffer fills backwards, so the separator goes in before the digit it stands behind;
        // writeWhole() does it the other way round.
        if (section.isGrouped && shrGroupsAt(place, m_farGroupDigits))
            *--begin = m_separator;
        *--begin = char16_t(u'0' + units % 10);
    }
    if (needsMinus)
        text += u'-';
    text.append(section.before).append(begin, size_t(end - begin)).append(section.after);
    return true;
}

void ShrNumberFormat::write(const Section& section, ShrDigits digits, bool needsMinus, std::u16string& text) const {
    // A zero must keep m_whole at 0, or writeWhole() would write two places for it, as in 00%.
    if (section.isPercent && !digits.isZero())
        digits.shift(2);
    int exponent = 0;
    if (section.exponentDigits > 0 && !digits.isZero()) {
        // The exponent is a multiple of the places before the point; rounding can make one place more.
        int places = std::max(section.wholePlaces, 1);
        // Needs floor, as integer division rounds towards zero: 0.00012 with three places gives -4
        // / 3, so the exponent is -6 and the number 120E-6.
        exponent = int(std::floor(double(digits.whole() - 1) / places)) * places;
        digits.shift(-exponent);
        digits.roundTo(section.maxFraction);
        // With "##0.0E+0", 999.96 rounds to 1000.0, which has four places, and so becomes 1.0E+3.
        if (digits.whole() > places) {
            digits.shift(-places);
            exponent += places;
        }
    } else if (!section.isGeneral) {
        // Rounding to 15 digits first removes the noise of a double, so that 0.46499999999999997
        // becomes 0.465 and then 0.47. Decimals are exact and skip this.
        if (const int places = kExactDigits - digits.whole(); places > section.maxFraction && !digits.isExact())
            digits.roundTo(places);
        digits.roundTo(section.maxFraction);
    }

    if (needsMinus && !digits.isZero())
        text += u'-';
    text += section.before;
    if (section.isGeneral) {
        writeGeneral(digits, text);
    } else {
        writeWhole(section, digits, text);
        writeFraction(digits, section.minFraction, section.maxFraction, text);
    }
    if (section.exponentDigits > 0) {
        text += section.exponentSign;
        // With E- in the pattern only negative exponents show a sign.
        if (exponent < 0 || section.showsPlus)
            text += exponent < 0 ? u'-' : u'+';
        std::u16string number = ShrIntegerText(std::abs(exponent));
        text.append(size_t(std::max(section.exponentDigits - int(number.size()), 0)), u'0').append(number);
    }
    text += section.after;
}

// All digits that people want to see: whole numbers in full, fractions as far as they are exact.
void ShrNumberFormat::writeGeneral(ShrDigits digits, std::u16string& text) const {
    bool hasFraction = digits.count() > digits.whole();
    // 0.30000000000000004 becomes 0.3. Whole numbers are not cut, however many digits they have.
    if (hasFraction && digits.count() > kExactDigits && !digits.isExact())
        digits.roundTo(kExactDigits - digits.whole());
    bool isWrittenOut = digits.whole() <= kLongestWholeNumber && digits.whole() >= -kMostLeadingZeros;
    if (isWrittenOut || digits.isExact()) {
        Section plain;
        // One required digit gives 0.5 its zero in front.
        plain.wholeDigits = 1;
        writeWhole(plain, digits, text);
        writeFraction(digits, 0, digits.count() - digits.whole(), text);
        return;
    }
    int exponent = digits.whole() - 1;
    // Leaves one digit before the point, and the other count() - 1 follow as decimals.
    digits.shift(-exponent);
    text += char16_t(digits.at(0));
    writeFraction(digits, 0, digits.count() - 1, text);
    text.append(exponent < 0 ? u"E-" : u"E+").append(ShrIntegerText(std::abs(exponent)));
}

void ShrNumberFormat::writeWhole(const Section& section, const ShrDigits& digits, std::u16string& text) const {
    auto inset = section.insets.begin();
    for (int place = std::max(digits.whole(), section.wholeDigits); place > 0; --place) {
        // Insets run from the largest place down. Those left of the number's first digit are still
        // written, all at once before it.
        for (; inset != section.insets.end() && inset->place >= place; ++inset)
            text += inset->text;
        text += char16_t(digits.at(place - 1));
        if (section.isGrouped && shrGroupsAt(place - 1, m_farGroupDigits))
            text += m_separator;
    }
    // Reached with insets left only when no whole digit was written, as for 0 in "##-##".
    for (; inset != section.insets.end(); ++inset)
        text += inset->text;
}

void ShrNumberFormat::writeFraction(const ShrDigits& digits, int minDigits, int maxDigits, std::u16string& text) const {
    // A number such as 1200 has fewer digits than whole places, so the difference can be negative.
    // The inner max keeps the upper bound from falling below the lower one, which std::clamp
    // requires.
    int count = std::clamp(digits.count() - digits.whole(), minDigits, std::max(minDigits, maxDigits));
    if (count > 0)
        text += m_point;
    for (int place = 1; place <= count; ++place)
        text += char16_t(digits.at(-place));
}
