// Masks of dates and times: a row of fields, each a number with all its digits, that typing writes over.
#include "runtime/format/datetime_format.h"
#include "runtime/mask/kinds.h"
#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <array>
#include <cstdio>

namespace {

using Code = ShrDateTimeFormat::Code;

// Stands for a place with no digit yet. A field counts as untouched as long as its places hold
// this sign, and m_blank is made of these plus the separators.
constexpr char16_t kEmpty = u'_';

// The order matters: it runs from coarse to fine, so "<= day" means a part of the date and a
// greater unit means a finer one. The values also index Parts, kCounts in turn and the letters
// "ymd" in dateForm, so a new unit has to be added in all of these. halfDay stands behind the time
// units and is kept out of the comparisons for fineness.
enum Unit { year, month, day, hour, minute, second, fraction, halfDay, unitCount };
using Parts = std::array<int, unitCount>;

// The table in fieldOf gives everything but the start, which the constructor fills in. A width of
// 0 stands for "as wide as the region's signs for the half of the day", known only there.
struct Field {
    Unit unit;
    size_t width;
    int lowest, highest;
    bool isShortYear = false; // the mask writes two digits: shown are all four, and either may be typed
    size_t start = 0;

    size_t end() const { return start + width; }
};

// Callers pass 6 - width for fractions, an unsigned difference, so a fraction may have at most 6
// digits.
constexpr int powerOfTen(size_t exponent) {
    return exponent == 0 ? 1 : 10 * powerOfTen(exponent - 1);
}

// Inside this function the bare names are those of Code, which is why the units are written with
// Unit:: here. Each entry covers a range of codes and so depends on the order of Code. A month
// given by name becomes a number of two digits, and hours go up to 23 even in a mask of twelve
// hours, because finish turns 15 into 03 in the afternoon.
std::optional<Field> fieldOf(const ShrDateTimeFormat::Piece& piece) {
    using enum Code;
    constexpr struct {
        Code first, last;
        Field field;
    } kFields[] = {
        {day, day2, {Unit::day, 2, 1, 31}},
        {month, monthName, {Unit::month, 2, 1, 12}},
        {year2, year2, {Unit::year, 4, 1, 9999, true}},
        {year4, year4, {Unit::year, 4, 1, 9999}},
        {hour, hour2, {Unit::hour, 2, 0, 23}},
        {minute, minute2, {Unit::minute, 2, 0, 59}},
        {second, second2, {Unit::second, 2, 0, 59}},
        {halfDay, halfDay, {Unit::halfDay, 0, 0, 1}},
        {halfDayLetter, halfDayLetter, {Unit::halfDay, 1, 0, 1}},
    };
    // The only field whose width comes from the format: with 3 digits the highest number is 1000 -
    // 1 = 999.
    if (piece.code == fraction)
        return Field{Unit::fraction, piece.digits, 0, powerOfTen(piece.digits) - 1};
    for (const auto& entry : kFields)
        if (piece.code >= entry.first && piece.code <= entry.last)
            return entry.field;
    // What is no field, such as a separator or the name of a day, is left to the constructor.
    return {};
}

// A missing date becomes today and a missing time midnight, so every part has a number. RFDateTime
// keeps months from 0, while Parts counts them from 1 as they are shown. The half of the day stays
// 0 here because the hour is already counted to 24.
Parts partsOf(const RFDateTime& value) {
    const RFDateTime date = value.hasDate() ? value : RFDateTime::now();
    const RFDateTime time = value.hasTime() ? value : RFDateTime::time(0, 0, 0);
    return {date.year(), date.month + 1, date.day, time.hour, time.minute, time.second, time.microseconds, 0};
}

class DateTimeMask final : public ShrEditMask {
public:
    DateTimeMask(const ShrMaskSettings& settings, const ShrRegion& region, const ShrDateTimeFormat& format)
        : ShrEditMask(settings, region), m_halves{region.beforeNoon, region.afterNoon} {
        // When the mask shows one letter only, the two signs have to differ in that first letter;
        // otherwise any difference is enough.
        const bool hasLetter =
            std::ranges::count(format.pieces(), Code::halfDayLetter, &ShrDateTimeFormat::Piece::code);
        const size_t shown = hasLetter ? 1 : std::u16string::npos;
        if (m_halves[0].substr(0, shown) == m_halves[1].substr(0, shown)) // nothing would tell them apart
            m_halves = {u"AM", u"PM"};
        // Both signs are padded to one width, so that writing the other half never moves the
        // fields behind it and every stored start stays right.
        for (std::u16string& half : m_halves)
            half.resize(std::max(m_halves[0].size(), m_halves[1].size()), u' ');
        bool isLeftOut = false; // the name of a day, with what follows it
        for (const auto& piece : format.pieces()) {
            if (auto field = fieldOf(piece)) {
                // The start is a position in m_blank. It holds for m_now.text as well, because
                // each write to the fields keeps the length of the text.
                field->start = m_blank.size();
                if (field->width == 0)
                    field->width = m_halves[0].size();
                m_blank.append(field->width, kEmpty);
                m_fields.push_back(*field);
                m_hasTwelveHours |= field->unit == halfDay;
            } else if (!isLeftOut) {
                m_blank += piece.text;
            }
            // Set anew for each piece, so at most the one piece behind the name of a day is
            // dropped, and only if it is no field.
            isLeftOut = piece.code == Code::dayName || piece.code == Code::shortDayName;
        }
    }

    bool hasFields() const { return !m_fields.empty(); }

private:
    // The whole value goes behind the line, including what the mask has no field for; typedParts
    // takes those parts from there. A null value, or one of another type, gives the blank text.
    // The caret starts in the first field, so there has to be one, which shrMakeDateTimeMask sees
    // to.
    Line show(const RFValueView& value) const override {
        Line line{m_blank};
        line.moveTo(m_fields[0].start);
        line.behind = value;
        if (value.isNull() || !rfIsDateTime(value.type))
            return line;
        const Parts parts = partsOf(value.dateTime);
        for (const Field& field : m_fields)
            write(line.text, field, shownNumber(parts, field));
        return line;
    }

    // Turns a part into the number its field shows. With twelve hours, 0 gives (0 + 11) % 12 + 1 =
    // 12 and 13 gives 1. A fraction is cut, not rounded: 123456 microseconds in 3 digits are
    // 123456 / 1000 = 123.
    int shownNumber(const Parts& parts, const Field& field) const {
        if (field.unit == halfDay)
            return parts[hour] / 12;
        if (field.unit == hour && m_hasTwelveHours)
            return (parts[hour] + 11) % 12 + 1;
        return field.unit == fraction ? parts[fraction] / powerOfTen(6 - field.width) : parts[field.unit];
    }

    // Fills the field from its last digit backwards, so short numbers get leading zeros: 5 in two
    // places is "05". Digits that find no place at the front are lost, so the number has to fit.
    // For the half of the day the number is 0 or 1 and picks the sign.
    void write(std::u16string& text, const Field& field, int number) const {
        if (field.unit == halfDay) {
            text.replace(field.start, field.width, m_halves[size_t(number)], 0, field.width);
            return;
        }
        for (size_t at = field.end(); at-- > field.start; number /= 10)
            text[at] = char16_t(u'0' + number % 10);
    }

    // Empty places are skipped in whole numbers, so "5_" is 5. In a fraction the position counts,
    // so they are zeros and "5__" is 500. For the half of the day, anything that is not the
    // afternoon sign counts as morning, an empty field too.
    int numberIn(const Field& field) const {
        if (field.unit == halfDay)
            return m_now.text.compare(field.start, field.width, m_halves[1], 0, field.width) == 0;
        int number = 0;
        for (char16_t digit : m_now.text.substr(field.start, field.width))
            if (digit != kEmpty || field.unit == fraction)
                number = number * 10 + (digit == kEmpty ? 0 : digit - u'0');
        return number;
    }

    // Lays the numbers of the fields over the value behind the line, so parts without a field keep
    // what they had. Without such a value the day begins as 1: a mask of month and year then means
    // the first, and today's 31 cannot spoil a shorter month.
    Parts typedParts() const {
        Parts parts = partsOf(m_now.behind.isNull() ? RFDateTime() : m_now.behind.view().dateTime);
        if (m_now.behind.isNull())
            parts[day] = 1;
        // Kept unchanged for comparing. A fraction that still shows what it showed is not written
        // back: 123 shown for 123456 would otherwise become 123000.
        const Parts before = parts;
        for (const Field& field : m_fields) {
            const int number = numberIn(field);
            const size_t digits = digitsIn(field);
            // One or two digits go through ShrWholeYear, three or four are taken as they stand.
            if (field.unit == year && digits > 0 && digits <= 2) {
                parts[year] = ShrWholeYear(number);
            } else if (field.unit == year && digits == 0 && m_now.typed) { // "5.3."
                parts[year] = RFDateTime::now().year();
            } else if (field.unit != fraction || number != shownNumber(before, field)) {
                parts[field.unit] = field.unit == fraction ? number * powerOfTen(6 - field.width) : number;
            }
        }
        // Has to wait for the loop, since the hour and its half may stand in either order in the
        // mask. 12 in the morning gives 0, 12 in the afternoon 0 + 12 = 12.
        if (m_hasTwelveHours)
            parts[hour] = parts[hour] % 12 + 12 * parts[halfDay];
        return parts;
    }

    // Who types a minute does not mean the seconds that were there and that the mask does not show.
    void forgetFinerThan(Unit typed) {
        // True when the mask has no time field finer than the typed one. With hours and minutes
        // only, typing the minute turns 10:15:42 into 10:15:00 before the digit is read; with a
        // field for seconds they are left to that field.
        const bool isLast = std::ranges::none_of(
            m_fields, [&](const Field& field) { return field.unit > typed && field.unit < halfDay; });
        // Typing a part of the date leaves the time alone, and with no value behind there is
        // nothing to forget.
        if (typed < hour || !isLast || m_now.behind.isNull())
            return;
        RFDateTime time = m_now.behind.view().dateTime;
        time.minute = typed < minute ? 0 : time.minute;
        time.second = typed < second ? 0 : time.second;
        time.microseconds = typed < fraction ? 0 : time.microseconds;
        m_now.behind = RFValueView::ofDateTime(time, m_settings.type);
    }

    // The year comes first, so that a day that does not exist cannot be read as another one.
    std::u16string textOf(const Parts& parts) const {
        char date[48], time[64];
        std::snprintf(date, sizeof date, "%04d-%02d-%02d", parts[year], parts[month], parts[day]);
        // The fraction is written only when there is one. In the shorter form the last argument is
        // left over, which printf ignores.
        std::snprintf(time, sizeof time, parts[fraction] ? "%02d:%02d:%02d.%06d" : "%02d:%02d:%02d", parts[hour],
                      parts[minute], parts[second], parts[fraction]);
        if (m_settings.type == RFValueType::datetime)
            return ShrFromUtf8(date) + u' ' + ShrFromUtf8(time);
        return ShrFromUtf8(m_settings.type == RFValueType::date ? date : time);
    }

    // Gives the text that value() parses: empty for an untouched mask, otherwise year first,
    // whatever the order of the mask.
    std::u16string read() const override {
        if (m_now.text == m_blank)
            return {};
        // Three digits are neither a short year nor a whole one, so the text is handed out as it
        // stands, with its empty place, instead of being completed to some year.
        const bool isYearCut =
            std::ranges::any_of(m_fields, [&](const Field& f) { return f.unit == year && digitsIn(f) == 3; });
        if (isYearCut)
            return m_now.text;
        // In a mask of yyyy-mm-dd, the keys "261224" fill the fields as 2612-02-04, since neither
        // 2 as a month nor 4 as a day can take a second digit. The six digits read in pairs, 26,
        // 12 and 24, replace that date.
        const std::u16string text = textOf(typedParts());
        const auto sixDigits = m_now.typed ? dayOfSixDigits(*m_now.typed) : std::nullopt;
        if (!sixDigits)
            return text;
        // "261224" is no day of the year 2612. "201121" may be of 2011 or of 2020.
        const bool isUsual = m_now.text.starts_with(u"19") || m_now.text.starts_with(u"20");
        return isUsual && RFValue::parse(text, m_settings.type) ? m_now.text : plainText(*sixDigits);
    }

    // Reads six digits as a date, in masks where the year comes first: two digits for each part.
    std::optional<RFValue> dayOfSixDigits(std::u16string_view typed) const {
        // In masks that begin with a day or a month, six digits simply fill the fields.
        if (m_fields[0].unit != year || typed.size() != 6 || !std::ranges::all_of(typed, ShrIsDigit))
            return std::nullopt;
        const auto part = [&](size_t at) { return rfReadLeadingInteger(typed.substr(at, 2)); };
        // checkedDate counts months from 1, unlike the month member of RFDateTime, and gives
        // nothing for a day that does not exist.
        return asValue(RFDateTime::checkedDate(ShrWholeYear(part(0)), part(2), part(4)));
    }

    // Gives a value to text that stands unread. It has to mean exactly one moment; with several,
    // or with text that the usual parser already takes as complete, there is no value.
    std::optional<RFValue> readShort(std::u16string_view typed) const override {
        if (m_settings.type == RFValueType::time)
            return std::nullopt;
        if (const auto sixDigits = dayOfSixDigits(typed))
            return sixDigits;
        const std::vector<RFDateTime> meant = shrMomentsMeant(typed, ShrDateTimeKind::dateTime, m_region);
        const bool lacksYear = !ShrDateTimeParse(typed, ShrDateTimeKind::dateTime, m_region);
        return asValue(meant.size() == 1 && lacksYear ? std::optional(meant[0]) : std::nullopt);
    }

    // A day as a value of the mask, with the time that was there before.
    std::optional<RFValue> asValue(std::optional<RFDateTime> day) const {
        if (!day)
            return std::nullopt;
        // A time that came with the day wins over the old one.
        if (m_settings.type == RFValueType::datetime && !day->hasTime() && !m_original.isNull())
            day = day->withTimeOf(m_original.view().dateTime);
        return shrWholeMoment(*day, m_settings.type);
    }

    // Tells an empty field from one that holds zeros, which numberIn alone cannot.
    size_t digitsIn(const Field& field) const {
        return size_t(std::ranges::count_if(m_now.text.substr(field.start, field.width), ShrIsDigit));
    }

    // Two digits for a year of two. 19 and 20 may also begin one of four.
    bool hasWholeShortYear(const Field& field, size_t caret) const {
        // "26" is whole at once, while "20" waits, because it may become 2024.
        const int number = numberIn(field);
        return field.isShortYear && caret == field.start + 2 && digitsIn(field) == 2 && number != 19 && number != 20;
    }

    // The days of the mask as a pattern: "dd.mm.yyyy".
    std::u16string dateForm() const {
        std::u16string form;
        for (const Field& field : m_fields) {
            // Units finer than the day have no letter in "ymd", so this check also guards the
            // index below.
            if (field.unit > Unit::day)
                continue;
            form.append(field.unit == year && !field.isShortYear ? 4 : 2, u"ymd"[field.unit]);
            // Adds the separator up to the next field. Behind the last field find gives npos, and
            // the huge count then takes the rest of the text. Where a time follows the date, the
            // form ends with the separator between them.
            form += m_blank.substr(field.end(), m_blank.find(kEmpty, field.end()) - field.end());
        }
        return form;
    }

    // Reads a complete text, pasted or typed, with its days in the order of the mask and not of
    // the region. A time that is null counts as unread.
    std::optional<RFValue> readWhole(std::u16string_view text) const override {
        const RFValueType type = m_settings.type;
        if (type == RFValueType::time) {
            std::optional<RFValue> time = ShrParseValue(text, type, m_region);
            return time && !time->isNull() ? std::move(time) : std::nullopt;
        }
        const auto clock = ShrDateTimeParse(text, ShrDateTimeKind::time, m_region);
        auto date = ShrDateParseAs(dateForm(), text, m_region);
        if (!date)
            return std::nullopt;
        // The time comes from the text if it has one, else from the present value, and from the
        // original if the present text cannot be read. Only when all of these are missing is it
        // midnight.
        if (const RFValue now = value().value_or(m_original); clock || !now.isNull())
            date = date->withTimeOf(clock ? *clock : now.view().dateTime);
        return RFValueView::ofDateTime(date->withMidnight(), type);
    }

    // Recovers the typed keys from the text when they were not kept. This works only if everything
    // before the caret is filled and everything behind it is blank; otherwise the keys are unknown
    // and enter goes by the fields alone. During a correction there is no such history either.
    std::optional<std::u16string> typedSoFar() const override {
        const size_t caret = m_now.caret;
        if (!m_now.inPart.empty())
            return std::nullopt;
        if (caret <= m_fields[0].start)
            return u"";
        const std::u16string before = m_now.text.substr(0, caret);
        const bool isAll = m_now.text.compare(caret, m_now.text.npos, m_blank, caret, m_blank.npos) == 0;
        return isAll && before.find(kEmpty) == before.npos ? std::optional(before) : std::nullopt;
    }
    // A letter may begin the name of a month, or choose the half of the day.
    bool counts(std::u16string_view typed, char16_t character) const override {
        return ShrIsDigit(character) || (!typed.empty() && !(m_hasTwelveHours && ShrIsAlphabetic(character)));
    }
    // Each number that ends at a separator stands in a part of its own; digits alone fill the parts one after the
    // other.
    bool isAsTyped(std::u16string_view typed, bool fits) const override {
        // The caller has just added a character, so the text is not empty and back() may be used.
        // A separator that did not fit is no reason to read all again, but a digit or a letter is.
        if (shrDotsTurnOrder(typed, dateForm()) ||
            (!fits && (ShrIsDigit(typed.back()) || ShrIsAlphabetic(typed.back()))))
            return false;
        size_t at = 0;
        for (const Field& field : m_fields) {
            while (at < typed.size() && !ShrIsDigit(typed[at]))
                ++at;
            const size_t start = at;
            while (at < typed.size() && ShrIsDigit(typed[at]))
                ++at;
            const size_t digits = at - start;
            const bool isFirst = &field == &m_fields[0] && field.unit <= Unit::day, isEnded = at < typed.size();
            // "2024-" in a mask that begins with the day is no day, so the whole text is read
            // instead.
            if (isFirst && isEnded && !mayBegin(field, digits))
                return false;
            // A run longer than the field has spread over the next ones: "2412" fills day and
            // month. Numbers can no longer be matched to fields one by one.
            if (digits == 0 || digits > field.width)
                return true;
            const int number = rfReadLeadingInteger(typed.substr(start, digits)), shown = numberIn(field);
            const bool isShortYear = field.unit == year && digits <= 2;
            const bool isSame = number == (isShortYear ? shown % 100 : shown);
            // A number still being typed at the very beginning is not compared. The hour of a
            // twelve-hour mask is excused, since finish may have changed 15 to 03.
            if (!isSame && (isEnded || start > 0) && !(field.unit == hour && m_hasTwelveHours))
                return false;
        }
        return true;
    }
    // Four digits are a year. Two are one only where years come first.
    bool mayBegin(const Field& field, size_t digits) const {
        if (field.unit != year)
            return digits != 4;
        return digits == 4 || field.isShortYear || ShrLower(m_region.shortDate)[0] == u'y';
    }

    // A date is taken only once its year is whole; until then the caller keeps the text unread.
    // Nothing in the line changes on failure.
    bool enterWhole(std::u16string_view typed) override {
        const bool hasDay = m_settings.type != RFValueType::time;
        const auto value = hasDay && !shrHasWholeYear(typed) ? std::nullopt : readWhole(typed);
        if (!value)
            return false;
        m_now = show(*value);
        // The last number may get another digit.
        const bool isEnded = typed.size() > 1 && ShrIsDigit(typed.back()) && ShrIsDigit(typed[typed.size() - 2]);
        // show left the caret in the first field. Moving it to the end makes isAtEnd true, so
        // insert can report the mask as filled.
        if (isEnded && m_settings.type != RFValueType::datetime)
            m_now.moveTo(m_now.text.size());
        return true;
    }

    // Tries the sign for the half of the day first, wherever the caret is, then digits, then
    // separators. It may return false with the line already changed, so the caller has to restore
    // it, as enter does.
    bool put(char16_t character) override {
        const Field* field = fieldAtCaret();
        const char16_t letter = ShrLower(character);
        const auto half = std::ranges::find(m_fields, halfDay, &Field::unit);
        if (const int chosen = halfOf(character); half != m_fields.end() && chosen >= 0) {
            const auto hasLetter = [&](const std::u16string& sign) { return ShrLower(sign).find(letter) != sign.npos; };
            if (field != &*half && m_now.text[half->start] != kEmpty && std::ranges::all_of(m_halves, hasLetter))
                return false; // the rest of "π.μ." does not choose "μ.μ."
            // Typing "p" in the hour switches the half and leaves the caret where it is; only from
            // the sign itself does it move on.
            write(m_now.text, *half, chosen);
            if (field == &*half)
                leave(*field);
            return true;
        }
        if (!field || field->unit == halfDay)
            return false;
        // On a separator before a field, the caret counts as standing at the start of that field.
        const size_t at = std::max(m_now.caret, field->start);
        const bool isBehind = at == field->end();
        // A digit typed right behind a field, with no correction going on, begins that field anew.
        if (ShrIsDigit(character))
            return isAmongDigits(*field) ? correct(*field, character)
                                         : putDigit(*field, isBehind ? field->start : at, character);
        if (isBehind && !ShrIsAlphabetic(character))
            return leave(*field), true;
        // Any separator ends a field that has been begun.
        if (at == field->start || ShrIsAlphabetic(character) || (field->unit == year && digitsIn(*field) == 3))
            return false;
        // The separator ends the number at the caret: with the caret behind the 1 of "12", the 2
        // is dropped and finish makes it "01".
        std::fill(m_now.text.begin() + long(at), m_now.text.begin() + long(field->end()), kEmpty);
        finish(*field);
        // Checked after finish, because the number is complete only then. "0." as a day is
        // refused, and enter puts the old line back.
        return numberIn(*field) >= field->lowest;
    }

    // 0 and 1 for the halves of the day: "a" and "p", or the first letter that differs in the region's own signs.
    int halfOf(char16_t character) const {
        const char16_t letter = ShrLower(character);
        const size_t at = size_t(std::ranges::mismatch(m_halves[0], m_halves[1]).in1 - m_halves[0].begin());
        if (letter == u'a' || letter == ShrLower(m_halves[0][at]))
            return 0;
        return letter == u'p' || letter == ShrLower(m_halves[1][at]) ? 1 : -1;
    }

    // Shows all digits of the field that was typed, and goes on to the next one.
    void finish(const Field& field) {
        // The year goes through typedParts, which makes four digits of two before they are
        // written.
        int number = field.unit == year ? typedParts()[year] : numberIn(field);
        if (field.unit == hour && m_hasTwelveHours) {
            const auto half = std::ranges::find(m_fields, halfDay, &Field::unit);
            // 15 switches to the afternoon and becomes 03, 0 switches to the morning and becomes
            // 12. From 1 to 12 the half that stands there is kept.
            if (number == 0 || number > 12) // counted to 24
                write(m_now.text, *half, number > 12);
            number = (number + 11) % 12 + 1;
        }
        write(m_now.text, field, number);
        leave(field);
    }

    // The first digit begins a new number: nothing of the old one may stay behind it.
    bool putDigit(const Field& field, size_t at, char16_t digit) {
        forgetFinerThan(field.unit);
        const char16_t before = std::exchange(m_now.text[at], digit);
        const bool isLast = at + 1 == field.end();
        if (at == field.start)
            std::fill(m_now.text.begin() + long(at) + 1, m_now.text.begin() + long(field.end()), kEmpty);
        // A 4 as a day would need at least 40, more than 31, so it becomes "04" and the caret goes
        // on.
        if (field.width == 2 && !isLast && (digit - u'0') * 10 > field.highest) {
            write(m_now.text, field, digit - u'0'); // no second digit could follow
            leave(field);
            return true;
        }
        const bool fits = numberIn(field) >= field.lowest && numberIn(field) <= field.highest;
        if (isLast && !fits) {
            m_now.text[at] = before;
            return false;
        }
        // A short year that ends the mask is not finished after two digits, because two more may
        // follow; isAtEnd counts it as complete all the same.
        if (isLast || (hasWholeShortYear(field, at + 1) && fieldFrom(field.end())))
            finish(field);
        else
            m_now.moveTo(at + 1);
        return true;
    }

    // Tells whether a digit is a correction: one has been begun, or the caret stands inside the
    // field before a digit and not before an empty place.
    bool isAmongDigits(const Field& field) const {
        const size_t at = m_now.caret;
        return !m_now.inPart.empty() || (at > field.start && at < field.end() && m_now.text[at] != kEmpty);
    }

    // The digit replaces the one behind the caret. At the end of the field, the digits that were typed there become the
    // whole number: 13 between 0 and 3.
    bool correct(const Field& field, char16_t digit) {
        const std::u16string typed = m_now.inPart + digit;
        const size_t at = m_now.caret;
        if (at < field.end()) {
            const bool mayBeFollowed = field.width != 2 || (digit - u'0') * 10 <= field.highest;
            if (!putDigit(field, at, digit))
                return false;
            // putDigit has finished the field and moved on when this was its last place, clearing
            // inPart. So the caret and the digits are set only afterwards.
            if (mayBeFollowed) {
                m_now.moveTo(at + 1);
                m_now.inPart = typed;
            }
            return true;
        }
        const Line before = m_now;
        m_now.moveTo(field.start);
        if (std::ranges::all_of(typed, [&](char16_t c) { return putDigit(field, m_now.caret, c); }))
            return true;
        // The collected digits make no number for this field, so the field stays as it was and the
        // new digit goes to the next one. Behind the last field there is none, and put refuses.
        m_now = before;
        leave(field);
        return put(digit);
    }

    void clear(size_t start, size_t end) override {
        m_now.text.replace(start, end - start, m_blank, start, end - start);
        // A sign for the half of the day is emptied as a whole when any part of it is cleared,
        // since a remainder would mean nothing.
        for (const Field& field : m_fields)
            if (field.unit == halfDay && start < field.end() && end > field.start)
                m_now.text.replace(field.start, field.width, field.width, kEmpty);
        m_now.moveTo(start);
    }

    // The field under the caret goes round; the others stay, as far as the month has days.
    bool step(int steps) override {
        const size_t caret = m_now.caret;
        // The search stops before the last field, so a caret behind all fields gets the last one
        // instead of none. A caret at the end of a field still counts as in it.
        const auto field =
            std::find_if(m_fields.begin(), m_fields.end() - 1, [&](auto& f) { return caret <= f.end(); });
        // In an untouched mask the first step only shows the present moment; turning begins with
        // the next one.
        Parts parts = m_now.text == m_blank ? partsOf(RFDateTime::now()) : typedParts();
        if (m_now.text != m_blank)
            turn(parts, *field, steps * spinIncrement());
        // The year and the month have to be valid before the day is limited by them: from the 31st
        // of January, a step to February gives the 28th or 29th.
        parts[year] = std::max(parts[year], 1);
        parts[month] = std::clamp(parts[month], 1, 12);
        parts[day] = std::clamp(parts[day], 1, daysOfMonth(parts));
        const auto next = RFValue::parse(textOf(parts), m_settings.type);
        if (!next)
            return false;
        m_now = show(withinSpinRange(*next));
        m_now.moveTo(caret);
        return true;
    }

    // Stepping the half of the day moves the hour by 12, and a fraction of 3 digits moves by 1000
    // microseconds. The remainder is taken twice because it may be negative: January back by one
    // is (-1 % 12 + 12) % 12 + 1 = 12. The 0 in kCounts is not used, as days ask daysOfMonth.
    static void turn(Parts& parts, const Field& field, int by) {
        constexpr int kCounts[] = {9999, 12, 0, 24, 60, 60, 1000000};
        const Unit unit = field.unit == halfDay ? hour : field.unit;
        const int64_t size = field.unit == halfDay ? 12 : unit == fraction ? powerOfTen(6 - field.width) : 1;
        const int first = unit <= day, count = unit == day ? daysOfMonth(parts) : kCounts[unit];
        parts[unit] = int(((parts[unit] - first + by * size) % count + count) % count) + first;
    }

    // Tries downwards from 31 and stops at 28 without a check, so it ends even for a month that is
    // not valid.
    static int daysOfMonth(const Parts& parts) {
        int last = 31;
        while (last > 28 && !RFDateTime::checkedDate(parts[year], parts[month], last))
            --last;
        return last;
    }

    // Nothing is typed behind places that are still empty.
    size_t textEnd() const override {
        size_t end = m_now.text.size();
        for (auto field = m_fields.rbegin(); field != m_fields.rend(); ++field)
            for (size_t at = field->end(); at-- > field->start; end = at)
                if (m_now.text[at] != kEmpty)
                    return end;
        return end;
    }

    // Gives the first field that ends behind the position, be it inside the field or before it,
    // and null behind the last one. It relies on m_fields being in the order of the text.
    const Field* fieldFrom(size_t position) const {
        const auto found = std::ranges::find_if(m_fields, [&](const Field& field) { return position < field.end(); });
        return found == m_fields.end() ? nullptr : &*found;
    }
    // Right behind a field the caret belongs to it, not to the field after the separator.
    const Field* fieldAtCaret() const {
        const Field* next = fieldFrom(m_now.caret);
        const auto behind = std::ranges::find(m_fields, m_now.caret, &Field::end);
        // Where two fields touch without a separator, the caret between them belongs to the
        // second, unless a correction of the first is going on.
        const bool isMeant = !m_now.inPart.empty() || (next && next->start > m_now.caret);
        return behind != m_fields.end() && isMeant ? &*behind : next;
    }
    // Clearing inPart keeps the digits of one field out of the correction of another.
    void leave(const Field& field) {
        m_now.inPart.clear();
        const Field* next = fieldFrom(field.end());
        m_now.moveTo(next ? next->start : field.end());
    }
    // Separators are no places, so erasing passes over them.
    bool isPlace(size_t position) const override {
        return fieldFrom(position) && fieldFrom(position)->start <= position;
    }
    bool isAtEnd() const override {
        const Field* field = fieldFrom(m_now.caret);
        return !field || (field == &m_fields.back() && hasWholeShortYear(*field, m_now.caret));
    }

    // In the order of the text, with rising starts.
    std::vector<Field> m_fields;
    std::u16string m_blank;                 // the text of no value
    std::array<std::u16string, 2> m_halves; // the region's signs for morning and afternoon, equally long
    bool m_hasTwelveHours = false;
};

} // namespace

// Gives null when the mask cannot be prepared or has no field. The second check has to come before
// the mask is used, since show and others read m_fields[0].
std::unique_ptr<ShrEditMask> shrMakeDateTimeMask(const ShrMaskSettings& settings, const ShrRegion& region) {
    const auto format =
        ShrDateTimeFormat::prepare(settings.mask.empty() ? u"[general]" : settings.mask, settings.type, region);
    if (!format)
        return nullptr;
    auto mask = std::make_unique<DateTimeMask>(settings, region, *format);
    return mask->hasFields() ? std::move(mask) : nullptr;
}
