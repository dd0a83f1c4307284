/*
 * Turns a pattern for dates and times into a list of pieces once, then writes values by walking
 * that list. prepare() has prepareSection() read the first section, settles which m are minutes,
 * picks the form of the month names and keeps a second section as the text for nulls. format()
 * hands the pieces to write() one by one, which takes names from the region that the format holds.
 * editForm() derives a format with numbers in place of names and hours up to 23.
 */
#include "runtime/format/datetime_format.h"

#include "platform/locale.h"
#include "runtime/format/pattern.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Writes at least so many digits, and more if the number has them: 7 with two digits is 07, 2026
// with one is 2026. The number must not be negative.
void appendDigits(std::u16string& text, int number, int digits) {
    int weight = 1;
    for (int i = 1; i < digits || number / weight >= 10; ++i)
        weight *= 10;
    for (; weight > 0; weight /= 10)
        text += char16_t(u'0' + number / weight % 10);
}

// 0 is Sunday and 6 is Saturday, so the day names of the region have to begin with Sunday.
int dayOfWeek(const RFDateTime& value) {
    return int((value.dayNumber() + 1) % 7); // the first day of all was a Monday
}

// The pattern that a name in brackets stands for.
std::u16string namedPattern(std::u16string_view name, RFValueType type, const ShrRegion& region) {
    // For a datetime, general gives just the date; prepareSection() adds the time. An empty result
    // means that the name is no pattern, though it may still be a color.
    bool isGeneral = ShrEqualsIgnoringCase(name, u"general");
    if (ShrEqualsIgnoringCase(name, u"time") || (isGeneral && type == RFValueType::time))
        return region.timePattern();
    if (ShrEqualsIgnoringCase(name, u"longdate"))
        return region.longDate;
    if (ShrEqualsIgnoringCase(name, u"shortdate") || ShrEqualsIgnoringCase(name, u"date") || isGeneral)
        return region.shortDate;
    return {};
}

using Months = decltype(ShrRegion::months);

// Names that the user has chosen stay.
Months monthsAlone(const ShrRegion& region) {
    const CVLocaleSettings locale = cvLocaleSettings(ShrFromUtf8(region.language));
    Months months = region.months;
    for (size_t i = 0; i < months.size(); ++i) {
        const std::u16string number = ShrIntegerText(int64_t(i + 1));
        const auto usual = locale.find(u"sMonthName" + number), alone = locale.find(u"sMonthAloneName" + number);
        // A month changes only if the region has the very name that the locale gives for it:
        // "grudnia" becomes "grudzień", while a name of the user's own differs and is kept.
        if (usual != locale.end() && alone != locale.end() && usual->second == months[i])
            months[i] = alone->second;
    }
    return months;
}

// Some languages have another form for a month without its day: "grudzień 2026", but "31 grudnia 2026".
std::shared_ptr<const ShrRegion> withMonthsAlone(const ShrRegion& region) {
    // Holds the last result for this thread, so no lock is needed. The settings are read again
    // only when the language or the month names differ.
    thread_local struct {
        std::string language;
        Months usual, alone;
    } last; // formats may be prepared for each row
    if (last.language != region.language || last.usual != region.months)
        last = {region.language, region.months, monthsAlone(region)};
    // The region of the caller stays as it is; just the copy gets the other names.
    ShrRegion other = region;
    other.months = last.alone;
    return std::make_shared<const ShrRegion>(std::move(other));
}

} // namespace

std::optional<ShrDateTimeFormat> ShrDateTimeFormat::prepare(std::u16string_view pattern, RFValueType type,
                                                            const ShrRegion& region) {
    auto sections = shrSplitPattern(pattern, 2);
    if (!sections)
        return std::nullopt;
    ShrDateTimeFormat format;
    // Has to be set before prepareSection(), which looks up named patterns in it.
    format.m_region = std::make_shared<const ShrRegion>(region);
    if (!format.prepareSection((*sections)[0], type))
        return std::nullopt;
    // Signs of numbers without any part of a date are a format of some other kind of value.
    bool hasPart = std::ranges::any_of(format.m_pieces, [](const Piece& piece) { return piece.code != Code::literal; });
    if (!hasPart && (*sections)[0].find_first_of(u"#0@") != pattern.npos)
        return std::nullopt;
    // Done once for the finished list and not in prepareSection(), which calls itself for named
    // patterns: whether an m means minutes depends on the pieces on both sides.
    format.settleMinutes();
    const auto has = [&](Code code) { return std::ranges::count(format.m_pieces, code, &Piece::code) > 0; };
    // Concerns the full names only; mmm keeps the usual short ones.
    if (has(Code::monthName) && !has(Code::day) && !has(Code::day2))
        format.m_region = withMonthsAlone(region);
    if (sections->size() == 1)
        return format;

    ShrPatternReader nullSection((*sections)[1]);
    // The section for nulls is no date pattern: letters and other signs are taken as they stand,
    // so yyyy would show as yyyy. A name in brackets must be a color, or the whole pattern is
    // refused.
    for (ShrPatternItem item = nullSection.next(); item.kind != ShrPatternItem::end; item = nullSection.next()) {
        if (item.kind == ShrPatternItem::literal)
            format.m_nullText += item.text;
        else if (item.kind == ShrPatternItem::sign)
            format.m_nullText += item.character;
        else if (auto color = shrPatternColor(item.text))
            format.m_nullColor = *color;
        else
            return std::nullopt;
    }
    return format;
}

// Adds to m_pieces, also when it calls itself for a named pattern. After false the list is
// incomplete, and prepare() drops the format.
bool ShrDateTimeFormat::prepareSection(std::u16string_view pattern, RFValueType type) {
    ShrPatternReader reader(pattern);
    // Neighboring literals become one piece. The tests for a blank or a point below compare the
    // whole text of the last piece and so depend on this.
    auto addLiteral = [&](std::u16string_view text) {
        if (m_pieces.empty() || m_pieces.back().code != Code::literal)
            m_pieces.push_back({.code = Code::literal});
        m_pieces.back().text += text;
    };
    for (ShrPatternItem item = reader.next(); item.kind != ShrPatternItem::end; item = reader.next()) {
        if (item.kind == ShrPatternItem::literal) {
            addLiteral(item.text);
            continue;
        }
        if (item.kind == ShrPatternItem::name) {
            // A name must be a color or a pattern. [time] behind something else first gets a
            // timeGap, placed before a preceding piece that is a single blank (the comparison
            // counts as 1). format() stops there if the value has no time, so "[date] [time]" then
            // ends without a trailing blank.
            std::u16string named = namedPattern(item.text, type, *m_region);
            if (auto color = shrPatternColor(item.text))
                m_color = *color;
            else if (named.empty())
                return false;
            else if (ShrEqualsIgnoringCase(item.text, u"time") && !m_pieces.empty()) // with the blank before it
                m_pieces.insert(m_pieces.end() - (m_pieces.back().text == u" "), {.code = Code::timeGap});
            if (!named.empty() && !prepareSection(named, type))
                return false;
            // A datetime in its general form shows its time only when there is one.
            if (type == RFValueType::datetime && ShrEqualsIgnoringCase(item.text, u"general")) {
                // At midnight format() stops at this piece, which also leaves out whatever the
                // pattern has behind the general form.
                m_pieces.push_back({.code = Code::midnightGap});
                addLiteral(u" ");
                prepareSection(m_region->timePattern(), type);
            }
            continue;
        }
        char16_t letter = ShrLower(item.character);
        bool isLowerCase = letter == item.character;
        // The T in yyyy-mm-ddThh:mm is text. At the very start of a pattern it goes to add()
        // instead, which refuses it.
        bool isIsoGap = item.character == u'T' && !m_pieces.empty();
        // A 0 means part of a second only directly behind seconds and a literal that is just a
        // point, as in ss.000. Elsewhere it is text.
        bool isFraction = item.character == u'0' && m_pieces.size() >= 2 && m_pieces.back().text == u"." &&
                          (m_pieces.end()[-2].code == Code::second || m_pieces.end()[-2].code == Code::second2);
        // The a has been read already, so the rest of am/pm is tried first and then that of a/p.
        // An a with neither behind it goes to add() and makes the pattern fail.
        bool isHalfDay = letter == u'a' && reader.accept(u"m/pm");
        if (isHalfDay || (letter == u'a' && reader.accept(u"/p"))) {
            m_pieces.push_back({.code = isHalfDay ? Code::halfDay : Code::halfDayLetter, .isLowerCase = isLowerCase});
            m_hasTwelveHours = true;
        } else if (isFraction) {
            // The first 0 has been read, so .000 finds two more and gets three digits. Six is the
            // most that microseconds can fill.
            m_pieces.push_back(
                {.code = Code::fraction, .digits = uint8_t(1 + std::min<size_t>(reader.takeRun(u'0'), 5))});
        } else if (letter < u'a' || letter > u'z' || isIsoGap) {
            addLiteral({&item.character, 1});
        } else if (!add(letter, 1 + reader.takeRun(letter))) {
            return false;
        }
    }
    return true;
}

bool ShrDateTimeFormat::add(char16_t letter, size_t count) {
    // The length of the run picks the code: d is 5, dd is 05, ddd the short name and dddd the full
    // one. count is at least 1, as the caller adds the letter already read. Five of the same
    // letter are refused.
    constexpr struct {
        char16_t letter;
        Code codes[4];
    } kLetters[] = {
        {u'd', {Code::day, Code::day2, Code::shortDayName, Code::dayName}},
        {u'm', {Code::month, Code::month2, Code::shortMonthName, Code::monthName}},
        {u'y', {Code::year2, Code::year2, Code::year4, Code::year4}},
        {u'h', {Code::hour, Code::hour2, Code::hour2, Code::hour2}},
        {u's', {Code::second, Code::second2, Code::second2, Code::second2}},
    };
    if (letter == u'f' && count <= 6) {
        m_pieces.push_back({.code = Code::fraction, .digits = uint8_t(count)});
        return true;
    }
    for (auto& entry : kLetters) {
        if (entry.letter == letter && count <= 4) {
            m_pieces.push_back({.code = entry.codes[count - 1]});
            return true;
        }
    }
    return false;
}

// "m" behind an hour or before a second means minutes.
void ShrDateTimeFormat::settleMinutes() {
    auto isOneOf = [](Code code, Code a, Code b) { return code == a || code == b; };
    // In "dd/mm hh:mm" the first mm stands between a day and an hour and stays a month, while the
    // second follows an hour and becomes minutes. Literals between them are passed over. Month
    // names are not touched, even beside an hour.
    Code previous = Code::literal;
    for (size_t i = 0; i < m_pieces.size(); ++i) {
        Code& code = m_pieces[i].code;
        if (code == Code::literal)
            continue;
        auto following = std::find_if(m_pieces.begin() + i + 1, m_pieces.end(),
                                      [](const Piece& piece) { return piece.code != Code::literal; });
        bool isMinute = isOneOf(previous, Code::hour, Code::hour2) ||
                        (following != m_pieces.end() && isOneOf(following->code, Code::second, Code::second2));
        if (isMinute && isOneOf(code, Code::month, Code::month2))
            code = code == Code::month ? Code::minute : Code::minute2;
        previous = code;
    }
}

uint32_t ShrDateTimeFormat::format(const RFValueView& value, std::u16string& text) const {
    // The text is replaced, not added to, so a caller can use one string for many values. The
    // result is the color.
    text.clear();
    if (value.isNull()) {
        text += m_nullText;
        return m_nullColor;
    }
    bool isNameBefore = false;
    for (const Piece& piece : m_pieces) {
        bool isMidnight =
            !value.dateTime.hasTime() || RFDateTime::compareTimes(value.dateTime, RFDateTime::time(0, 0, 0)) == 0;
        // The two gaps differ at 00:00:00: a datetime in its general form ends after the date, but
        // an explicit [time] still shows midnight and is left out only when the value has no time
        // part.
        if ((piece.code == Code::midnightGap && isMidnight) ||
            (piece.code == Code::timeGap && !value.dateTime.hasTime()))
            break;
        // The flag is set after digits too, but those do not end in a point, so this concerns
        // names alone.
        if (isNameBefore && text.ends_with(u'.') && piece.text.starts_with(u'.'))
            text.pop_back(); // after "Jan." the pattern's own point is the same
        write(piece, value.dateTime, text);
        isNameBefore = piece.code != Code::literal;
    }
    return m_color;
}

void ShrDateTimeFormat::write(const Piece& piece, const RFDateTime& value, std::u16string& text) const {
    // Relies on the order of Code: the parts of a date have to stay together from day to year4.
    // Without a date they write nothing, but the literals between them remain.
    bool isDatePart = piece.code >= Code::day && piece.code <= Code::year4;
    if (isDatePart && !value.hasDate())
        return;
    int hour = value.hasTime() ? value.hour : 0;
    // 0 becomes 12, 12 stays 12 and 13 becomes 1. The flag belongs to the whole format, as the
    // sign for the half of the day usually stands behind the hour.
    int shownHour = m_hasTwelveHours ? (hour + 11) % 12 + 1 : hour;
    switch (piece.code) {
    case Code::literal:
        text += piece.text;
        return;
    case Code::day:
        return appendDigits(text, value.day, 1);
    case Code::day2:
        return appendDigits(text, value.day, 2);
    case Code::shortDayName:
        text += m_region->shortDays[size_t(dayOfWeek(value))];
        return;
    case Code::dayName:
        text += m_region->days[size_t(dayOfWeek(value))];
        return;
    case Code::month:
        return appendDigits(text, value.month + 1, 1);
    case Code::month2:
        return appendDigits(text, value.month + 1, 2);
    case Code::shortMonthName:
        // Months count from 0, and the remainder keeps the index between 0 and 11.
        text += m_region->shortMonths[value.month % 12];
        return;
    case Code::monthName:
        text += m_region->months[value.month % 12];
        return;
    case Code::year2:
        // 2005 gives 05.
        return appendDigits(text, value.year() % 100, 2);
    case Code::year4:
        return appendDigits(text, value.year(), 4);
    case Code::hour:
        return appendDigits(text, shownHour, 1);
    case Code::hour2:
        return appendDigits(text, shownHour, 2);
    case Code::minute:
        return appendDigits(text, value.minute, 1);
    case Code::minute2:
        return appendDigits(text, value.minute, 2);
    case Code::second:
        return appendDigits(text, value.second, 1);
    case Code::second2:
        return appendDigits(text, value.second, 2);
    case Code::fraction: {
        // Digits are cut off, not rounded: 987654 microseconds with three digits give 987. Zeros
        // in front are filled in, so 5000 give 005.
        int fraction = value.microseconds;
        for (int i = piece.digits; i < 6; ++i)
            fraction /= 10;
        return appendDigits(text, fraction, piece.digits);
    }
    case Code::halfDay:
    case Code::halfDayLetter: {
        // Decided by the hour of 24, not by the one shown. The letter form takes the first
        // character, or nothing if the region has no name for it. A pattern in capitals leaves the
        // name as the region spells it.
        const std::u16string& name = hour < 12 ? m_region->beforeNoon : m_region->afterNoon;
        size_t length = piece.code == Code::halfDayLetter ? std::min<size_t>(name.size(), 1) : name.size();
        for (size_t i = 0; i < length; ++i)
            text += piece.isLowerCase ? ShrLower(name[i]) : name[i];
        return;
    }
    // These write nothing; format() has already decided whether to go on behind them.
    case Code::midnightGap:
    case Code::timeGap:
        return;
    }
}

ShrDateTimeFormat ShrDateTimeFormat::editForm() const {
    // Like write(), this compares codes by their order, so names of days and months become two
    // digits. Literals, fractions and years of four digits stay as they are.
    auto editCode = [](Code code) {
        if (code >= Code::day && code <= Code::dayName)
            return Code::day2;
        if (code >= Code::month && code <= Code::monthName)
            return Code::month2;
        switch (code) {
        case Code::year2:
            return Code::year4;
        case Code::hour:
            return Code::hour2;
        case Code::minute:
            return Code::minute2;
        case Code::second:
            return Code::second2;
        default:
            return code;
        }
    };
    // The copy keeps the region, the colors and the text for nulls; just the pieces and the way of
    // counting hours are made anew.
    ShrDateTimeFormat form = *this;
    form.m_hasTwelveHours = false;
    form.m_pieces.clear();
    for (Piece piece : m_pieces) {
        piece.code = editCode(piece.code);
        bool isHalfDay = piece.code == Code::halfDay || piece.code == Code::halfDayLetter;
        // "h:mm AM/PM" becomes "hh:mm" without a blank at its end. A literal with more than blanks
        // in it stays.
        if (isHalfDay && !form.m_pieces.empty() && ShrTrim(form.m_pieces.back().text).empty() &&
            form.m_pieces.back().code == Code::literal)
            form.m_pieces.pop_back(); // the blank before it
        // Codes from midnightGap on are left out, so this form writes the time of a midnight in
        // full.
        if (!isHalfDay && piece.code < Code::midnightGap)
            form.m_pieces.push_back(std::move(piece));
    }
    return form;
}
