/*
 * Gives the writers values as text, names and texts that fit a format, and a memory of what was
 * lost on the way. Values other than texts are written into a small buffer by a function chosen by
 * type, and from there become the wide or narrow text that a writer asks for. Cutting, encoding
 * and checking numbers raise flags that stay up for the rest of the job. In the end tellLosses()
 * turns them into warnings.
 */
#include "runtime/export/job.h"

#include "runtime/log.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <set>

namespace {

// Fills the places from the right, so short numbers get zeros in front: 7 with two digits gives
// "07". Digits beyond the count are dropped.
char* writeDigits(char* out, int number, int digits) {
    for (int i = digits - 1; i >= 0; --i, number /= 10)
        out[i] = char('0' + number % 10);
    return out + digits;
}

char* writeParts(char* out, int first, int firstDigits, int second, int third, char between) {
    out = writeDigits(out, first, firstDigits);
    *out++ = between;
    out = writeDigits(out, second, 2);
    *out++ = between;
    return writeDigits(out, third, 2);
}

// The type decides along with the value: a time leaves out its date, and a date its time, even if
// the value has both.
char* writeDateTime(char* out, const RFDateTime& value, RFValueType type) {
    const bool hasDate = value.hasDate() && type != RFValueType::time;
    if (hasDate)
        out = writeParts(out, value.year(), 4, value.month + 1, value.day, '-');
    if (!value.hasTime() || type == RFValueType::date)
        return out;
    if (hasDate)
        *out++ = ' ';
    out = writeParts(out, value.hour, 2, value.minute, value.second, ':');
    // Six digits are written and the zeros at the end taken back: 250000 gives ".25". As the
    // number is above 0, the loop meets another digit before it reaches the point.
    if (value.microseconds > 0) {
        *out++ = '.';
        out = writeDigits(out, value.microseconds, 6);
        while (out[-1] == '0')
            --out;
    }
    return value.offset() ? std::ranges::copy(rfZoneText(value), out).out : out;
}

// Gives the end of what was written, without a closing zero. Types that have no case here write
// nothing and give back the start.
char* writePlain(char* out, const RFValueView& value) {
    switch (value.type) {
    case RFValueType::number:
        return out + rfWriteNumber(out, value.number);
    case RFValueType::decimal:
        return out + value.decimal.write(out);
    case RFValueType::longInteger:
        return std::to_chars(out, out + kShrValueTextSize, value.longInteger).ptr;
    case RFValueType::unsignedLong:
        return std::to_chars(out, out + kShrValueTextSize, value.unsignedLong).ptr;
    case RFValueType::real:
        return std::ranges::copy(rfNumberText(value.real), out).out;
    default:
        return rfIsDateTime(value.type) ? writeDateTime(out, value.dateTime, value.type) : out;
    }
}

// Steps back by one if the cut would fall between the halves of a surrogate pair, so the result
// can be one unit shorter than asked. A count beyond the end takes the whole text.
std::u16string_view wholeCharacters(std::u16string_view text, size_t count) {
    const bool splitsPair = count > 0 && count < text.size() && (text[count] & 0xFC00) == 0xDC00;
    return text.substr(0, count - splitsPair);
}

} // namespace

char* ShrWriteValueText(char* out, const RFValueView& value, char point) {
    char* const end = writePlain(out, value);
    if (point != '.')
        std::replace(out, end, '.', point);
    return end;
}

std::u16string ShrValueText(const RFValueView& value, char16_t point) {
    // Texts are taken directly: they may be longer than the buffer below, and writePlain() writes
    // nothing for them.
    if (value.isNull() || rfIsText(value.type))
        return value.isNull() ? std::u16string() : std::u16string(value.text);
    char plain[kShrValueTextSize];
    std::u16string text(plain, writePlain(plain, value));
    std::ranges::replace(text, u'.', point);
    return text;
}

int ShrExportJob::columnWidth(int index) const {
    constexpr int kWidest = 255, kNumber = 8, kDate = 12, kDateTime = 23, kEndlessText = 40;
    const ShrExportColumn& column = source.columns[size_t(index)];
    // The first case that fits wins, so the special types stand before the general tests. A
    // decimal of scale 2 gets 8 + 2 + 2 = 12.
    const int values = column.type == RFValueType::datetime  ? kDateTime
                       : rfIsDateTime(column.type)           ? kDate
                       : column.type == RFValueType::decimal ? kNumber + column.scale + 2
                       : rfIsNumeric(column.type)            ? kNumber
                       : column.length > 0                   ? column.length
                                                             : kEndlessText;
    // A long name widens the column beyond its values, up to the limit.
    return std::min(std::max(values, int(column.name.size())), kWidest);
}

// Earlier names keep their form and later ones get numbers from 2 on. Names are compared in lower
// case, but keep their own case in the result.
std::vector<std::u16string> ShrExportJob::madeUnique(std::vector<std::u16string> names, size_t longest) {
    std::set<std::u16string> taken;
    for (std::u16string& name : names) {
        const std::u16string wanted = name;
        name = wholeCharacters(wanted, longest);
        for (int number = 2; !taken.insert(ShrLower(name)).second; ++number) {
            const std::u16string suffix = u"_" + ShrIntegerText(number);
            // The number takes its room from the name. At a length of 10, a second "DESCRIPTION"
            // becomes "DESCRIPT_2" beside "DESCRIPTIO". Each try starts from the wanted name, so
            // numbers do not pile up. The length must not be less than that of the suffix.
            name = std::u16string(wholeCharacters(wanted, longest - suffix.size())) + suffix;
        }
    }
    return names;
}

std::u16string ShrExportJob::tableName() const {
    // Without a folder the search gives npos, and adding 1 makes that 0: the whole name is kept.
    const std::u16string name = options.file.substr(options.file.find_last_of(u"/\\") + 1);
    const size_t ending = name.rfind(u'.');
    // A point at the very start begins no ending, so ".data" stays as it is, while "a.b.csv"
    // becomes "a.b".
    return ending == 0 ? name : name.substr(0, ending);
}

std::vector<RFValueView> ShrExportJob::headings() const {
    std::vector<RFValueView> names;
    for (const ShrExportColumn& column : source.columns)
        names.push_back(RFValueView::ofText(column.name));
    return names;
}

std::u16string_view ShrExportJob::cut(std::u16string_view text, size_t characters) {
    m_hasCutTexts |= text.size() > characters;
    return wholeCharacters(text, characters);
}

std::string ShrExportJob::encoded(std::u16string_view text, int codePage, size_t mostBytes) {
    constexpr size_t kLongestCharacter = 4;
    // A first cut that spares converting much too long texts; the loop then deals with characters
    // of more than one byte.
    text = cut(text, mostBytes);
    std::string bytes = ShrWideToMultiByte(text, codePage);
    while (bytes.size() > mostBytes) {
        // Drops a quarter of the excess bytes, reckoning four to a character, so that it does not
        // take far too much at once: 46 bytes too many drop 11. At least one goes each time, or
        // the loop would not end.
        text = cut(text, text.size() - std::max<size_t>(1, (bytes.size() - mostBytes) / kLongestCharacter));
        bytes = ShrWideToMultiByte(text, codePage);
    }
    // Compares with the text after cutting, for its lost end may have held question marks of its
    // own.
    m_hasLostCharacters |= std::ranges::count(bytes, '?') > std::ranges::count(text, u'?');
    return bytes;
}

int ShrExportJob::codePage() const {
    return options.encoding == ShrEncoding::utf8 ? kUtf8CodePage : ShrUserCodePage();
}

bool ShrExportJob::refuse(std::u16string_view why) const {
    ShrLog(ShrLogSeverity::warning, options.file + u": " + std::u16string(why));
    return false;
}

// Notes when a cell cannot hold all digits that count. Only the first decimals of a quotient do, as of an average.
void ShrExportJob::noteNumber(const RFValueView& value) {
    // Below this there are at most nine whole digits; with six decimals they make 15, which a
    // double holds.
    constexpr double kSurelyHeld = 1e9;
    constexpr int kMostMeant = 6, kMeantOfQuotient = 2;
    if (value.type != RFValueType::decimal || value.isNull() || m_hasLostDigits)
        return;
    const double number = value.decimal.toDouble();
    // A scale of 4 is compared at four decimals, one of 10 at two.
    const int scale = value.decimal.scale(), meant = scale > kMostMeant ? kMeantOfQuotient : scale;
    m_hasLostDigits = std::fabs(number) >= kSurelyHeld &&
                      !(RFDecimal::fromDouble(number).rounded(meant) == value.decimal.rounded(meant));
}

// Each kind of loss gives one warning, however many values it befell.
void ShrExportJob::tellLosses() const {
    if (m_hasLostDigits)
        ShrLog(ShrLogSeverity::warning, options.file + u": numbers lost the digits behind the first 15 or 16");
    if (m_hasCutTexts)
        ShrLog(ShrLogSeverity::warning, options.file + u": texts were cut to the length that this type of file holds");
    if (m_hasLostCharacters)
        ShrLog(ShrLogSeverity::warning, options.file + u": characters that the code page lacks became \"?\"");
}
