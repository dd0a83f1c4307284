/*
 * Turns each value read from a file into what its column takes: a null, a refusal, or a text in
 * one settled form. put() notes the field, column, type and select answer at hand, and the methods
 * that read a value rely on these, so it has to come first. It sorts out nulls and moments, then
 * sends numbers through putNumber() and days through readDate(). Both end in putReading(), where
 * an obstacle becomes a refusal. Open readings are narrowed by what the whole file shows, then by
 * the region, and guess() tells of such a choice once for each kind.
 */
#include "rf/output/import/named/field_values.h"

#include "include/rowframe/files.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/folding.h"
#include "runtime/text/number_input.h"
#include "runtime/text/region_words.h"
#include "runtime/text/text.h"
#include "runtime/value/clocks.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>
#include <cmath>

using Kind = RFNamedValue::Kind;

// What a value was taken for: the first of each kind is told. Where there is no good reason for it, the user is asked.
struct RFGuess {
    // True adds the message to the doubts of the import; false writes it to the log as a warning.
    bool isAsked;
    // The message runs: the text, its meaning, behindMeaning, the other reading, behindOther. A
    // kind without another reading leaves the last one empty.
    std::u16string_view behindMeaning, behindOther = {};
};

namespace {

constexpr int64_t kSecondsOfDay = 24 * 60 * 60;
constexpr std::u16string_view kTextOrNothing =
    u"a text. Where it means no value, leave the field empty, and else put it in quotes";
// guess() knows these kinds by their address, not by their content. This one and the next share
// their words and still count as two, while a copy of a kind would be told anew.
constexpr RFGuess kWord = {true, kTextOrNothing};                                                 // NULL
constexpr RFGuess kWordOfPeople = {false, kTextOrNothing};                                        // None
constexpr RFGuess kMonth = {true, u", and may be a month with its year: write whole days there"}; // Jan-26
constexpr RFGuess kMonthOnly = {false, u": a month stands for its first day"};                    // Jan 2026
constexpr RFGuess kYearLeftOut = {false, u": days without a year are those of this year"};
constexpr RFGuess kCentury = {false, u": years of two digits are those from 1950 to 2049"};
constexpr RFGuess kYearOfOthers = { // 67 for 2567
    true, u", but years are also counted otherwise here. Write whole ones, or LC_ALL=en_GB.UTF-8 where this is right"};
constexpr RFGuess kYearOpen = {true, u", and may be "};                      // 12.03.38, or 24.12. in January
constexpr RFGuess kClocksOpen = {true, u" here, and may be "};               // 1780568430000
constexpr RFGuess kOrder = {false, u", as your region writes it, and not "}; // 03/02/2026
constexpr RFGuess kOfColumn = {false, u", as its column has it. Other columns have days or numbers in another way"};
constexpr RFGuess kOfHeading = {false, u", as its heading says"}; // Created (UTC)
constexpr RFGuess kClock = {false, u": the column keeps no time of day"};
constexpr RFGuess kNoDay = {false, u"no day yet, as beside it"};                            // Pending
constexpr RFGuess kZero = {false, u". Leave the field empty where there is no amount"};     // -
constexpr RFGuess kSideOfSome = {true, u", with the sign of those that have no such word"}; // 5.00CR below 7.00
constexpr RFGuess kCurrencyOfSome = {true, u" like those without a currency. If they are in the same one: "};
constexpr RFGuess kZerosLost = {false, u": a column of texts, such as VARCHAR, keeps its zeros"};
constexpr RFGuess kPercent = {false, u", and not "};                                                           // 19%
constexpr RFGuess kPercentShown = {true, u", for its column shows per cents, and not "};                       // 19
constexpr RFGuess kShortened = {true, u"a long number that a spreadsheet has shortened: save all its digits"}; // 4E+12
constexpr RFGuess kNumberOfNobody = {true, u", and not ",
                                     u". A region decides, as in LC_ALL=en_US.UTF-8 or LC_ALL=de_DE.UTF-8"};
constexpr RFGuess kTooFine = {true, u", as files with commas have it, and not ", // 1.250 as money
                              u". LC_ALL=en_US.UTF-8 says the first, and semicolons between the values the second"};
constexpr RFGuess kNumberOfCommas = {false, u", as files with commas have it, and not "};
constexpr RFGuess kNumberOfRegion = {false, u", as your region writes it, and not "};

// Whether the number can be read in one way only. Three digits behind a sign may be a fraction or thousands.
bool isPlain(std::u16string_view text, char16_t decimalPoint) {
    // With a point for fractions, "12.50" and "-1250" are plain. "1.250" is not, for its three
    // digits, nor is ".5", which has nothing before the point, nor "1,250", as the comma is no
    // digit.
    text.remove_prefix(text.starts_with(u'-'));
    const size_t point = std::min(text.find(decimalPoint), text.size());
    // Without a decimal sign, the position is the length of the text. The limit keeps substr from
    // starting behind the end, which would throw.
    const std::u16string_view behind = text.substr(std::min(point + 1, text.size()));
    return point > 0 && behind.size() != 3 && std::ranges::all_of(text.substr(0, point), ShrIsDigit) &&
           std::ranges::all_of(behind, ShrIsDigit);
}

// "4.1E+12" fits: E+ stands at 3, and 3 and 4 make its length of 7. "1E+05" does not, as its power
// begins with a zero. The length is compared before the digit of the power is read, which keeps
// that index inside the text.
bool isShortened(std::u16string_view text) {
    constexpr std::u16string_view kPower = u"E+12";
    const size_t power = text.find(u"E+");
    return power != text.npos && power > 0 && power + kPower.size() == text.size() && text[power + 2] != u'0' &&
           text.find_first_not_of(u"0123456789.,-") == power;
}

} // namespace

void RFFieldValues::guess(const RFGuess& kind, std::u16string_view text, const std::u16string& meaning,
                          const std::u16string& other) {
    // The insertion comes first, so a kind that was told before returns without building its
    // message. readDate() looks into the same set for kOrder.
    if (!m_told.insert(&kind).second)
        return;
    const std::u16string told = m_rows.place() + u": \"" + std::u16string(text) + u"\" in " + m_items.nameOf(m_column) +
                                u" is " + meaning + std::u16string(kind.behindMeaning) + other +
                                std::u16string(kind.behindOther);
    if (kind.isAsked)
        m_report.instance.states.of<RFImportDoubts>().add(told);
    else
        ShrLog(ShrLogSeverity::warning, told);
}

// Takes one value to its column. The members set here stay until the next call, and the methods
// below read them instead of taking parameters.
bool RFFieldValues::put(const RFImportTarget& target, const RFAmountSigns::Amount& amount, const RFNamedValue& value) {
    m_field = amount.field;
    m_column = target.column;
    m_type = m_items.typeOf(m_column);
    m_said = target.said;
    const std::u16string inZone = value.kind == Kind::text ? withZoneOfHeading(value.text) : u"";
    // This view points into inZone or into the value, so both have to outlive every use of it
    // below.
    const std::u16string_view text = inZone.empty() ? value.text : inZone;
    const bool isDateTime = rfIsDateTime(m_type), isCode = m_items.isCode(m_column, text);
    // "n/a" in a column of numbers or days becomes null here, before anything tries to read it. A
    // code is exempt, as it may look like such a word. For days, a word that another field of the
    // row has too counts as no value.
    if ((value.kind == Kind::text && rfMeansNothing(text, m_type) && !isCode) || (isDateTime && isSaidBeside()))
        return m_items.putNull(m_column);
    const bool isMoment = rfIsMoment(value, m_type);
    // A moment, or a text that names its zone, has to be converted to the clocks of the column.
    // Where these are others than the ones here, the value is refused before any conversion.
    if (isDateTime && (isMoment || shrNamesZone(text)) && rfHasOtherClocks(m_report, m_column))
        return m_items.refuse(m_column, text, kRFOtherClocks);
    // A count since 1970 may come as another kind of value. It is treated as a moment all the
    // same, while readMoment() still learns which kind it had.
    switch (isMoment ? Kind::moment : value.kind) {
    case Kind::missing: // it has the column's first value, or is the database's to fill
        return true;
    case Kind::empty:
        return m_items.putNull(m_column, RFNullKind::blank);
    case Kind::null:
        return m_items.putNull(m_column);
    // Leaving the switch keeps the word as a text. isWord() stands last in the condition because
    // it may tell the user of a guess, which makes no sense for a code or a column that takes no
    // such text.
    case Kind::nullOrWord:
        if (isCode || (m_items.takesAnyText(m_column) && isWord(text)))
            break;
        return m_items.putNull(m_column);
    case Kind::json:
        if (m_columns.json.has(m_report, m_column)) // the report knows them as texts
            break;
        // An empty list or record holds no value and becomes null. Any other one goes on to the
        // refusal below.
        if (text == u"[]" || text == u"{}")
            return m_items.putNull(m_column);
        [[fallthrough]];
    case Kind::several:
        // This throws, so control does not run on into the case of moments.
        refuseSeveral();
    case Kind::moment:
        // Outside columns of days, the count is no moment but a plain value, and takes the way of
        // numbers and texts below the switch.
        if (!isDateTime)
            break;
        return m_items.put(m_column, readMoment(text, value.kind == Kind::moment));
    case Kind::text:
        // in a column that refers to another table, an empty text is null
        if (!text.empty() || (m_items.takesAnyText(m_column) && !m_columns.naming.has(m_report, m_column)))
            break;
        return m_items.putNull(m_column, RFNullKind::blank);
    }
    // Here the column keeps texts, so "4E+12" would be stored as it stands, with its other digits
    // gone. It is stored even so, and the user is asked. In numeric columns it is simply a number.
    if (!m_rows.hasPlainNumbers && m_type != RFValueType::number && m_type != RFValueType::real && isShortened(text))
        guess(kShortened, text);
    if (target.isNumber && (rfIsNumeric(m_type) || std::ranges::any_of(text, ShrIsDigit))) // else "-" is a text
        return putNumber(target, amount.sign, text);
    constexpr size_t kPlainDay = 10; // "2026-01-31"
    // A day that RFValue::parse reads already needs no guess. The exception is a date column with
    // more than ten characters, as in "2026-01-31 10:00", where readDate() has to take off the
    // time.
    const bool isDay = m_type == RFValueType::date || m_type == RFValueType::datetime
                           ? !RFValue::parse(text, m_type) || (m_type == RFValueType::date && text.size() > kPlainDay)
                           : m_type == RFValueType::string && isDayAmongTexts(text);
    return isDay ? putReading(text, readDate(text)) : m_items.put(m_column, text);
}

// "Created (UTC)" tells it for all its moments, unless the table has them in UTC, too.
std::u16string RFFieldValues::withZoneOfHeading(std::u16string_view text) {
    const bool isMoment = m_type == RFValueType::datetime || m_type == RFValueType::date;
    // "2026-01-31 10:00" below "Created (UTC)" becomes "2026-01-31 10:00 UTC". Left alone are
    // texts without a colon, as they have no time of day, those that name a zone themselves, and
    // those whose select says that the clocks are its own.
    if (!isMoment || text.find(u':') == text.npos || !rfIsOfGreenwich(m_rows.names[m_field]) || shrNamesZone(text) ||
        rfIsOfGreenwich(ShrUpper(rfStoredName(m_items.table().columns[size_t(m_column)]))) ||
        (m_said && m_said->isOwnTime == true))
        return {};
    guess(kOfHeading, text, u"in UTC");
    // put() works on with the longer text, so its test for a zone finds this one too.
    return std::u16string(text) + u" UTC";
}

// Whether a word such as "NULL" is meant as a text: it may be somebody's name.
bool RFFieldValues::isWord(std::u16string_view text) {
    // The facts of the whole file come first: a word that stands for no value among numbers or
    // days is null among texts as well, without a question.
    if (m_facts.isNoValue(text))
        return false;
    constexpr std::u16string_view kWordsOfPeople[] = {u"NA", u"N/A", u"None"};
    // A word in this list only causes a warning. For others, such as NULL, the user is asked.
    guess(std::ranges::count(kWordsOfPeople, text) == 0 ? kWord : kWordOfPeople, text);
    return true;
}

// "Pending" is the state of a payment, and stands in the place of its day, too: it has none yet.
bool RFFieldValues::isSaidBeside() {
    // A word with a digit in it could be a day after all, so it is not compared. An empty one is
    // no word.
    const std::u16string_view word = m_rows.trimmed(m_field);
    if (word.empty() || std::ranges::any_of(word, ShrIsDigit))
        return false;
    // Looks through the same row for another field with exactly this word. One is enough, and
    // put() then stores null.
    for (size_t other = 0; other < m_rows.values.size(); ++other)
        if (other != m_field && m_rows.trimmed(other) == word) {
            guess(kNoDay, word);
            return true;
        }
    return false;
}

// The sign comes from outside the text: below 0 it makes the number negative, above 0 positive,
// and 0 leaves it as it reads.
bool RFFieldValues::putNumber(const RFImportTarget& target, int sign, std::u16string_view text) {
    if (text.find_first_not_of(u"*#") == text.npos)
        return m_items.refuse(m_column, text,
                              u"a number stands like this where it was too long for its field. Leave the field empty "
                              u"if there is none");
    // "007" counts as a code here, but neither "0" nor "0.7", as the second character has to be a
    // digit.
    const bool isCode = text.size() > 1 && text[0] == u'0' && ShrIsDigit(text[1]);
    if (isCode && m_columns.untyped.has(m_report, m_column))
        return m_items.refuse(m_column, text,
                              u"the database gives the column no type, such as TEXT, and it would lose its zeros");
    // Shows what will be left: "007" is told as "7". For "000" no other digit is found, and the
    // limit to the last position leaves "0" instead of nothing.
    if (isCode && std::ranges::all_of(text, ShrIsDigit) && !(m_said && m_said->isRight))
        guess(kZerosLost, text, std::u16string(text.substr(std::min(text.find_first_not_of(u'0'), text.size() - 1))));
    const bool isPlain = m_rows.hasPlainNumbers && RFValue::parse(text, RFValueType::number);
    // Codes and numbers in plain form are taken as they stand. For these, nothing the file shows
    // about points and commas may change them.
    Reading reading = isPlain || m_items.isCode(m_column, text) ? Reading{std::u16string(text)} : readNumber(text);
    if (!rfIsNumeric(m_type)) // the database would keep the text, and add up nothing
        std::ranges::replace(reading.plain, m_region.decimalPoint, u'.');
    // The sign is applied after reading, so that the reader sees the text as the file has it. With
    // a sign above 0, "-5" becomes "5".
    if (sign < 0)
        reading.plain = u'-' + reading.plain;
    else if (sign > 0 && reading.plain.starts_with(u'-'))
        reading.plain.erase(0, 1);
    // What is to be added, such as 1 to turn "5" into "6", needs a number. A refused reading, or a
    // text that is none, stays unchanged.
    if (target.added != 0 && reading.obstacle.empty())
        if (const RFDecimal number = RFDecimal::fromText(reading.plain, m_region.decimalPoint); !number.isNull())
            reading.plain = (number + RFDecimal::fromInteger(target.added)).toText();
    // This comes after the sign and the addition, as the message shows the number that is stored.
    // Plain numbers have no word behind them.
    if (!isPlain)
        askForSide(target, text, reading.plain);
    return putReading(text, reading);
}

// Of a credit card, what was paid in has CR, and what was bought has nothing. Both would have the same sign.
void RFFieldValues::askForSide(const RFImportTarget& target, std::u16string_view text, const std::u16string& number) {
    if (text.empty() || ShrIsDigit(text.back())) // as most are
        return;
    const RFSideBehind side = rfSideBehind(text);
    const auto isSaid = [](const RFImportTarget::Source& source) {
        return source.kind == RFImportTarget::Source::Kind::wordBehind;
    };
    // The question is needed only where the word gives no minus, other amounts of the field have
    // neither sign nor word, and no select has settled it. With 5.00CR below 7.00, both would be
    // positive.
    if (side.word.empty() || side.word == u"+" || side.isTaken || !side.isClear ||
        !m_facts.of(m_field).hasBareAmounts || (m_said && m_said->isRight) ||
        std::ranges::any_of(target.sources, isSaid))
        return;
    const std::u16string word(side.word);
    // Offers three selects: one for each side that the word may stand for, and one that accepts
    // the numbers as they are.
    guess(kSideOfSome, text, number,
          u". If the others went out: " + selectWith({{word, false}}) + u". If " + word + u" went out: " +
              selectWith({{word, true}}) + u". If it is right as it stands: " + selectWith({}));
}

// The name that answers, with one part more; or that says that all is right.
std::u16string RFFieldValues::selectWith(const std::optional<RFSelectAnswer::Part>& part) const {
    // Starts from the answer given so far, so that parts the user has chosen before stay in the
    // new name. Without a part, it says that the numbers are right.
    RFSelectAnswer answer = answerOfField();
    answer.isRight |= !part;
    if (part)
        answer.parts.push_back(*part);
    return selectAs(answer);
}

RFSelectAnswer RFFieldValues::answerOfField() const {
    const std::u16string& heading = m_rows.names[m_field];
    // Where no select was given, the answer names the heading. A blank heading cannot be named, so
    // the column's own name takes its place.
    return m_said.value_or(RFSelectAnswer{
        .field = ShrTrim(heading).empty() ? rfStoredName(m_items.table().columns[size_t(m_column)]) : heading});
}

std::u16string RFFieldValues::selectAs(const RFSelectAnswer& answer) const {
    return rfSelectAs(m_report, {{m_column, answer.name()}});
}

// SQLite keeps days as texts, and its functions read 2026-01-31 alone. 1/01/2026 may be an invoice, unless the
// column has days already.
bool RFFieldValues::isDayAmongTexts(std::u16string_view text) {
    constexpr size_t kYear = 4;
    // The year is taken to be the last four characters. For "1/01/2026" the sign before it is the
    // slash at position 4. Asking for more than four characters keeps that position from falling
    // before the start.
    const bool mayBeYear = text.size() > kYear && text[text.size() - kYear] != u'0'; // "01.02.0010" is a position
    const char16_t sign = mayBeYear ? text[text.size() - kYear - 1] : u' ';
    // Points and slashes are looked up in different sets of columns. A field with words, or with
    // values that are no dates, is left as text.
    return (sign == u'.' || sign == u'/') &&
           (sign == u'.' ? m_columns.dayTexts : m_columns.datedTexts).has(m_report, m_column) &&
           !m_facts.of(m_field).hasWords;
}

void RFFieldValues::refuseSeveral() const {
    const auto fields = m_rows.inTurn.find(m_column);
    // Without fields that were noted for the column, no select can be given as an example, so the
    // message offers leaving the column out. Else the last of its fields serves as the example.
    const std::u16string way = fields == m_rows.inTurn.end()
                                   ? u". A select without this column takes the rest"
                                   : u": " + rfListOfNames(fields->second) + u". A select decides, as in: " +
                                         rfSelectAs(m_report, {{m_column, fields->second.back()}});
    // Thrown, and not refused as a single value would be: the field as such has no one value for
    // the column.
    throw RFUnreadableFile(RF_IMPORT_REJECTED,
                           m_rows.place() + u" has several values for " + m_items.nameOf(m_column) + way);
}

bool RFFieldValues::putReading(std::u16string_view text, const Reading& reading) {
    // The one place where a reading is stored. An obstacle wins over any text beside it, and an
    // empty text without an obstacle means null.
    const auto& [plain, obstacle] = reading;
    if (!obstacle.empty())
        return m_items.refuse(m_column, text, obstacle);
    return plain.empty() ? m_items.putNull(m_column) : m_items.put(m_column, plain);
}

// The orders in which the date may be meant, the most likely one first: that of the file, or else that of the user's
// region. None when it stays open, as in a column with dates of both kinds.
std::vector<ShrDateOrder> RFFieldValues::ordersMeant(std::u16string_view text, const ShrDateReadings& readings) {
    const RFFileWays ofFile = m_facts.waysOf(m_field);
    // Starts with the orders that this text allows and keeps those that the field allows too. If
    // the text fits both orders but the field has a 25/02/2026, the day comes first.
    RFFileWays ways;
    ways.see(readings);
    ways.narrow(ofFile);
    std::vector<ShrDateOrder> orders = readings.orders();
    std::erase_if(orders, [&](ShrDateOrder order) { return !ways.orders[size_t(order)]; });
    // One order left needs no region. It is told only where the fields of the file differ, as the
    // user may then expect the way of another column.
    if (orders.size() == 1) {
        if (m_facts.ofAll().orders.none())
            guess(kOfColumn, text, readings.daysIn(orders));
        return orders;
    }
    // Who writes 5.1.2026 and 17:05 has not written 5/1/2026 5:05 PM.
    const bool isOfRegion = !m_facts.isOfOtherRegion() || text.find(u'/') == text.npos ||
                            m_region.shortDate.find(u'/') != std::u16string::npos;
    // The region is asked only if the field has not shown days of both kinds. Otherwise its usual
    // order would be a blind choice.
    const std::optional<ShrDateOrder> usual =
        ofFile.orders.any() && isOfRegion ? m_facts.orders.usual(text) : std::nullopt;
    const auto isUsual = [&](ShrDateOrder order) { return order == usual; };
    // An empty list tells readDate() to refuse the value.
    if (std::ranges::none_of(orders, isUsual))
        return {};
    // The usual order moves to the front, where readDate() takes it. The rest stay behind it for
    // the message about other readings.
    std::ranges::stable_partition(orders, isUsual);
    return orders;
}

RFFieldValues::Reading RFFieldValues::readDate(std::u16string_view text) {
    // Columns of texts count as days too, since only datetime keeps the time.
    const bool isForDay = m_type != RFValueType::datetime;
    const ShrDateReadings readings = m_facts.orders.read(text, isForDay);
    // No complete date was found. What remains is a month with its year, or a day without a year.
    if (readings.orders().empty()) {
        if (const std::optional<RFDateTime> first = m_facts.orders.firstDayOf(text)) {
            guess(kMonthOnly, text, rfDateTimeText(*first));
            return {rfDateTimeText(*first)};
        }
        const std::vector<RFDateTime> meant = shrMomentsMeant(text, ShrDateTimeKind::dateTime, m_region);
        if (meant.size() == 1) {
            // A text that begins with a letter or has a slash may name a month and a year. Where
            // the field has days such as "Jan 5", it is a day.
            const bool mayBeMonth = (ShrIsAlphabetic(text[0]) || text.find(u'/') != text.npos) &&
                                    !m_facts.of(m_field).hasShortDays; // "Jan-26", "01/26"
            // A day without a year was read as one of this year. If that lies ahead, last year's
            // is possible as well, so the step back is one year.
            if (!mayBeMonth && RFDateTime::compareDates(meant[0], RFDateTime::now()) > 0)
                return {rfDateTimeText(aheadOrPast(text, meant[0], 1))};
            guess(mayBeMonth ? kMonth : kYearLeftOut, text, rfDateTimeText(meant[0]));
        }
        return {std::u16string(text)};
    }
    // Where all orders give the same day, as for 05/05/2026, there is nothing to choose and
    // nothing to tell.
    const std::vector<ShrDateOrder> orders =
        readings.areSame() ? std::vector{readings.orders().front()} : ordersMeant(text, readings);
    // The reason depends on why it stayed open: a column with both kinds cannot be settled by a
    // region, while otherwise naming one helps.
    if (orders.empty())
        return {{},
                u"it may be " + readings.daysIn(readings.orders()) +
                    (m_facts.waysOf(m_field).orders.none()
                         ? u", as its column has both"
                         : u". LC_ALL=en_GB.UTF-8 says that the day comes first, and LC_ALL=en_US.UTF-8 the month")};
    // Asking m_told first saves building the lists of days for each further row.
    if (!m_told.contains(&kOrder) && orders.size() > 1 && !m_facts.orders.isToldBySigns(text))
        guess(kOrder, text, readings.daysIn({orders.front()}), readings.daysIn({orders.begin() + 1, orders.end()}));
    RFDateTime day = inCentury(text, *readings.in(orders.front()));
    // A date column loses the time. At midnight nothing is lost, so only another time, such as
    // 10:00, is told.
    if (isForDay && day.hasTime()) {
        if (RFDateTime::compareTimes(day, RFDateTime::time(0, 0, 0)) != 0)
            guess(kClock, text, rfDateTimeText(day.dateOnly()));
        day = day.dateOnly();
    }
    return {rfDateTimeText(day) + rfZoneText(day)};
}

// Who was born on 12.03.38 was so in 1938, and a loan ends in 2038. A day ahead is clear where it is near, and its
// column has none of long ago.
RFDateTime RFFieldValues::inCentury(std::u16string_view text, RFDateTime day) {
    constexpr int kNear = 10, kLongAgo = 50, kCenturyLong = 100;
    // A year written in full leaves no century open.
    if (shrHasWholeYear(text))
        return day;
    const RFDateTime today = RFDateTime::now();
    const bool isAhead = RFDateTime::compareDates(day, today) > 0, isSaid = m_said && m_said->isPast;
    // In 2026, a 35 stays 2035, as it is at most ten years ahead, if the field has no day of 1976
    // or before. 2038 is too far, and goes on to the choice between it and 1938. A select that has
    // decided takes that way for any day ahead.
    if (!isAhead ||
        (!isSaid && day.year() <= today.year() + kNear && m_facts.of(m_field).firstYear > today.year() - kLongAgo)) {
        guess(shrWordsOf(m_region).otherYear == 0 ? kCentury : kYearOfOthers, text, rfDateTimeText(day.dateOnly()));
        return day;
    }
    return aheadOrPast(text, day, kCenturyLong);
}

// In January, a bank's 24.12. was last year, and that of a calendar is yet to come.
RFDateTime RFFieldValues::aheadOrPast(std::u16string_view text, RFDateTime day, int years) {
    RFDateTime earlier = day;
    // Steps back at least once, and further while the day does not exist: 29.02.2028 in steps of
    // one year gives 2024. The months of the structure begin at 0, those of checkedDate at 1,
    // hence the addition.
    do
        earlier.yearSince1900 = int16_t(earlier.yearSince1900 - years);
    while (!RFDateTime::checkedDate(earlier.year(), earlier.month + 1, earlier.day)); // 29.02.
    if (m_said && m_said->isPast)
        return *m_said->isPast ? earlier : day;
    // Both answers start from the same one and differ in this setting alone. Until the user picks
    // one, the day ahead is used.
    RFSelectAnswer past = answerOfField(), ahead = past;
    past.isPast = true;
    ahead.isPast = false;
    guess(kYearOpen, text, rfDateTimeText(day.dateOnly()),
          rfDateTimeText(earlier.dateOnly()) + u". If no day lies ahead: " + selectAs(past) + u". If it does: " +
              selectAs(ahead));
    return day;
}

// A trial that stores and tells nothing, and reads none of the members that put() sets. Words for
// no value count as fitting, since they would become null.
bool RFFieldValues::mayBe(RFValueType type, std::u16string_view text) const {
    if (rfMeansNothing(text, type) || ShrParseAnswer(text, type))
        return true;
    const ShrNumberReadings number = rfReadNumberOfFile(text, false, m_region);
    // For days, one possible order is enough, even if it is still open which one is meant. A time
    // of day alone fits as well.
    return rfIsNumeric(type) ? number.withPoint || number.withComma
                             : !m_facts.orders.read(text, type == RFValueType::date).orders().empty() ||
                                   !shrMomentsMeant(text, ShrDateTimeKind::time, m_region).empty();
}

// 19% is 0.19. It is refused where other numbers of the column have no sign, as then a 7 may mean 7%.
RFFieldValues::Reading RFFieldValues::readNumber(std::u16string_view text) {
    Reading reading = readAmount(text);
    const size_t sign = text.find(u'%');
    // A number without the sign may still mean per cents if its column shows them. An obstacle
    // goes back unchanged, as there is no number to divide.
    if (sign == text.npos && reading.obstacle.empty() && countsPercents())
        return readPercent(reading.plain);
    if (sign == text.npos || reading.plain == text || !reading.obstacle.empty())
        return reading;
    // Read a second time without the sign, to have both readings: "19%" gives 0.19 first and 19
    // here. The second is needed for the refusal and for the warning.
    std::u16string number(text);
    number.erase(sign, 1);
    number = readAmount(number).plain;
    if (m_facts.of(m_field).hasLargeNumbers)
        return {{}, u"it may be " + reading.plain + u" or " + number + u", as others of its column have no %"};
    guess(kPercent, text, reading.plain, number);
    return reading;
}

// Nobody writes shares of all as 18. With "0.18" in the same column, 1.5 is 150%.
bool RFFieldValues::countsPercents() const {
    constexpr int kFirstRow = 0;
    const RFFieldFacts::Values& seen = m_facts.of(m_field);
    RFInstance& instance = m_report.instance;
    const RFColumnGob* object = instance.columns->columns[size_t(m_column)].object;
    // The column has to show per cents, and the field has to have numbers above 1 and none between
    // 0 and 1. The object may be missing, so it is tested before its format is looked at.
    return seen.hasLargeNumbers && !seen.hasShares && object && rfShowsPercents(instance, kFirstRow, *object);
}

RFFieldValues::Reading RFFieldValues::readPercent(const std::u16string& plain) {
    // Adding the sign lets the usual reader do the division: "19" becomes "19%" and then 0.19. If
    // it cannot read that, the number stays as it was.
    std::optional<std::u16string> share = ShrNumberTextStrip(plain + u'%', m_region);
    if (!share)
        return {plain};
    // The share comes with a point, but numbers are handed on with the region's sign, so it may
    // become "0,19".
    std::ranges::replace(*share, u'.', m_region.decimalPoint);
    guess(kPercentShown, plain, *share, plain);
    return {*share};
}

// The file tells which sign stands before the fraction, or else the user's region does. A number that fits neither
// stays as it is, and is refused.
RFFieldValues::Reading RFFieldValues::readAmount(std::u16string_view text) {
    // Most numbers end here, before the facts of the file are asked.
    if (isPlain(text, m_region.decimalPoint))
        return {std::u16string(text)};
    const int digitsKept = m_items.digitsKept(m_column);
    const ShrNumberReadings readings = rfReadNumberOfFile(text, digitsKept == 0, m_region);
    if (readings.withPoint && std::ranges::none_of(shrWithPlainSigns(text), ShrIsDigit))
        guess(kZero, text, u"0");
    if (!readings.currency.empty()) {
        // "zł" and "PLN" are one in Poland.
        const auto isIt = [&](std::u16string_view name) { return ShrEqualsIgnoringCase(name, readings.currency); };
        const bool isOwn = std::ranges::any_of(shrCurrencyNames(m_region), isIt);
        // All names of the region's own currency are turned into its symbol before they are
        // compared. Otherwise a column with both "zł" and "PLN" would be refused as mixed.
        if (const std::u16string other = otherUnit(isOwn ? m_region.currencySymbol : readings.currency); !other.empty())
            return {{}, u"the amounts above it are in " + other};
        if (!isOwn && m_facts.of(m_field).hasBareNumbers && !(m_said && m_said->isRight))
            guess(kCurrencyOfSome, text, readings.withPoint.value_or(readings.withComma.value_or(u"")), selectWith({}));
    }
    // readWithUnit() calls back with the part up to the last digit, and only if that has a
    // reading. So the two cannot call each other without end.
    if (!readings.withPoint && !readings.withComma)
        return readWithUnit(text);
    const auto inRegion = [this](std::u16string number) {
        std::ranges::replace(number, u'.', m_region.decimalPoint);
        return number;
    };
    // Where commas part the values, a comma inside a number is less likely the sign of its
    // fraction, so the reading with a point stays the usual one.
    const bool hasComma = m_usesCommas && m_rows.separator != u',';
    const auto& [usual, other] = hasComma ? std::pair(readings.withComma, readings.withPoint)
                                          : std::pair(readings.withPoint, readings.withComma);
    // Both readings agree, or just the usual one exists, so nothing has to be decided.
    if (usual == other || !other)
        return {usual ? inRegion(*usual) : std::u16string(text)};
    RFFileWays ways = m_facts.waysOf(m_field);
    // The text fits only the less usual way. It is accepted unless the field has shown both ways;
    // then it goes back as it stands.
    if (!usual) // "2.5", unless 2,5 stands there, too
        return {ways.points.any() ? inRegion(*other) : std::u16string(text)};
    const bool mayBeMoney = digitsKept >= 0 && digitsKept < 3, hasCommas = m_rows.separator == u',';
    // Holds the decimal sign that follows if the sign in the text parts thousands: for "1.250"
    // that is the comma, for "1,250" the point.
    const RFFileWays::Points thousands = text.find(u',') == text.npos ? RFFileWays::kComma : RFFileWays::kPoint;
    // Amounts in a column with at most two digits behind the point hardly have three, so "1.250 €"
    // is 1250.
    if (mayBeMoney && !readings.currency.empty()) // "1.250 €"
        ways.narrow({.points = thousands});
    // With semicolons between the values, "1,250" is read with the comma before its fraction, as
    // 1.25.
    if (m_rows.separator == u';' && thousands == RFFileWays::kPoint) // nobody puts them where "1,250" has thousands
        ways.narrow({.points = RFFileWays::kComma});
    // The file, the currency or the separator has left one decimal sign, and its reading is taken
    // without asking the region.
    if (ways.points.count() == 1) {
        const std::u16string meant =
            inRegion(ways.points == RFFileWays::kComma ? *readings.withComma : *readings.withPoint);
        if (m_facts.ofAll().points.none())
            guess(kOfColumn, text, meant);
        return {meant};
    }
    // Refused with both readings named if the field has both ways, or if the region itself allows
    // several and the column keeps fractions.
    if (ways.points.none() || (digitsKept != 0 && shrNumbersMeant(text, m_region, digitsKept).size() > 1))
        return {{}, u"it may be " + *usual + u" or " + *other};
    // Three digits are more than money has, so the choice of the point is put to the user. In a
    // column of whole numbers, "250.000" is cut at its point and stored as 250.
    const bool isTooFine = hasCommas && m_usesCommas && mayBeMoney; // "250.000"
    guess(isTooFine                ? kTooFine
          : hasCommas              ? kNumberOfCommas
          : rfHasCountry(m_region) ? kNumberOfRegion
                                   : kNumberOfNobody,
          text, inRegion(*usual), inRegion(*other));
    // no more than zeros
    return {inRegion(isTooFine && digitsKept == 0 ? usual->substr(0, usual->find(u'.')) : *usual)};
}

std::u16string RFFieldValues::otherUnit(const std::u16string& unit) {
    // The first unit of a field is kept for all its later values. Since try_emplace does not
    // replace it, the comparison is with that first one, and an empty result means that they
    // agree.
    const std::u16string& known = m_units.try_emplace(m_field, unit).first->second;
    return known == unit ? u"" : known;
}

// "8 K" may be 8, or thousands. The select says whether numbers are right as they stand. What a region has for its
// money is read where it would be typed, too: "12 reais".
RFFieldValues::Reading RFFieldValues::readWithUnit(std::u16string_view text) {
    // For "8 K" the number is "8" and the unit "K". Without any digit, the position wraps to 0 and
    // the number is empty.
    const size_t end = text.find_last_of(u"0123456789") + 1;
    const std::u16string number(text.substr(0, end)), unit(ShrTrim(text.substr(end)));
    const ShrNumberReadings readings = rfReadNumberOfFile(number, m_items.digitsKept(m_column) == 0, m_region);
    // Goes back as it stands if what is behind is not made of letters, if there is no number, or
    // if the region can read the whole text by itself.
    if (unit.empty() || !std::ranges::all_of(unit, ShrIsAlphabetic) || (!readings.withPoint && !readings.withComma) ||
        ShrParseValue(text, m_type, m_region))
        return {std::u16string(text)};
    // Refused until a select accepts the numbers as they stand. Even then all units of the field
    // have to be the same: "3 M" below "8 K" is refused.
    if (!m_said || !m_said->isRight)
        return {{}, u"a number with \"" + unit + u"\" behind it. If it is " + number + u": " + selectWith({})};
    const std::u16string other = otherUnit(unit);
    return other.empty() ? readAmount(number) : Reading{{}, u"the numbers above it are in " + other};
}

// Of seconds since 1970, or of milliseconds. Libraries for tables count as if the clocks here were those of Greenwich.
// They write whole seconds with three zeros, as some others do.
std::u16string RFFieldValues::readMoment(std::u16string_view count, bool isOfDocument) {
    constexpr double kBeyondTimes = 1e12;
    const std::optional<RFValue> number = RFValue::parse(count, RFValueType::number);
    const RFFieldFacts::Values& known = m_facts.of(m_field);
    const bool isFine = m_rows.hasMomentsOfTables || known.hasMilliseconds;
    // Counts of milliseconds and of seconds both end as seconds, rounded to three decimals:
    // 1780568430000 gives 1780568430. What is no number gets the limit itself, and is handed back
    // by the next test.
    const double seconds = number ? std::round(number->view().number * (isFine ? 1 : 1000)) / 1000 : kBeyondTimes;
    if (std::fabs(seconds) >= kBeyondTimes)
        return std::u16string(count);
    // Rounding down keeps the rest from being negative before 1970: -0.5 becomes -1 and a rest of
    // half a second.
    const auto whole = int64_t(std::floor(seconds));
    const auto textOf = [&](std::optional<RFDateTime> moment) {
        if (!moment)
            return std::u16string(count);
        // The rest is rounded to whole milliseconds and then counted in microseconds, so 0.25
        // gives 250000.
        moment->microseconds = int(std::lround((seconds - double(whole)) * 1000)) * 1000;
        return rfDateTimeText(*moment) + rfZoneText(*moment);
    };
    const std::u16string ofTable = textOf(shrTimeOfGreenwich(whole)), here = textOf(ShrLocalTimeOf(whole));
    // The user's answer comes before all guesses: true keeps the clocks of Greenwich as they
    // stand, false gives the time here.
    if (m_said && m_said->isOwnTime)
        return *m_said->isOwnTime ? ofTable : here;
    // A midnight of Greenwich most likely stands for a whole day. Converted to a zone west of it,
    // it would fall on the day before. For datetime one value is not enough: the whole field must
    // have no other times.
    const bool isDay = m_type == RFValueType::date ? whole % kSecondsOfDay == 0 : isFine && !known.hasTimes;
    if (m_rows.hasMomentsOfTables || isDay)
        return ofTable;
    // Asked only where the answer changes the result, so not where both clocks agree. The time
    // here is used until a select says otherwise.
    if (isOfDocument && isFine && !known.hasFractions && ofTable != here) {
        RFSelectAnswer own = answerOfField(), ofGreenwich = own;
        own.isOwnTime = true;
        ofGreenwich.isOwnTime = false;
        guess(kClocksOpen, count, here,
              ofTable + u". If it is counted as usual, in UTC: " + selectAs(ofGreenwich) +
                  u". If a library for tables has written it: " + selectAs(own));
    }
    return here;
}
