/*
 * Works out how the columns of a select appear on a page: their role, format, sample texts for the
 * width, and total. rfPageColumns combines the database's description with what the parsed select
 * says about a column. RFMeasuredRows::add then gathers facts from the rows in one RFSeenValues
 * per column, and describe turns those facts into formats, texts and totals. rfFindUnknownTypes
 * corrects types and formats in run.columns, and rfPageColumns moves the formats out of there, so
 * the correction has to come first. Formats may have two parts, a fixed format and, after a tab,
 * an expression evaluated for the row.
 */
#include "rf/gen/pages/columns.h"

#include "rf/data/patience.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/gen/fields.h"
#include "rf/gen/pages/values/select_values.h"
#include "rf/gen/pages/values/words.h"
#include "rf/gen/select_source.h"
#include "runtime/database/describe/describe.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/format/common_format.h"
#include "runtime/format/display_format.h"
#include "runtime/log.h"
#include "runtime/text/folding.h"
#include "runtime/text/rough_width.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace {

// What each column of the select means, from the text of the select and the database's catalogue.
class Meanings {
public:
    Meanings(CVTransaction& transaction, std::u16string_view sql)
        : m_catalogue(transaction), m_values(m_catalogue, sql) {}

    // Columns are found by their place, or by name when the parsed select has another number of columns than the
    // database describes.
    const RFSelectValue& of(size_t place, const CVColumnDesc& described, size_t count) {
        // Static, because a reference to it is returned.
        static const RFSelectValue kUnknown{.doubt = u"nobody can tell what it is made of"};
        const RFRelation& result = m_values.result();
        // "orders.amount" gives "amount". Without a dot, rfind returns npos, and npos + 1 wraps to
        // 0, which keeps the whole name.
        const std::u16string_view name = std::u16string_view(described.name).substr(described.name.rfind(u'.') + 1);
        // With equal counts the place is reliable even where names are missing or occur twice.
        if (result.columns().size() == count)
            return result.columns()[place].value;
        const std::optional<size_t> named = result.find(name);
        return named ? result.columns()[*named].value : kUnknown;
    }

private:
    // Must stay declared before m_values, which is constructed from it.
    RFCatalogue m_catalogue;
    RFSelectValues m_values;
};

// A sum or an amount wins over the name, so a sum that is called like a key remains an amount. The
// last comparison depends on the order of the enumerators in RFAddend: those from "repeated" on
// become figures, the remaining ones measures.
RFColumnRole roleOf(RFAddend addend, std::u16string_view name) {
    if (addend == RFAddend::sum || addend == RFAddend::amount)
        return RFColumnRole::amount;
    if (addend == RFAddend::key || rfIsCalledKey(name))
        return RFColumnRole::key;
    return addend >= RFAddend::repeated ? RFColumnRole::figure : RFColumnRole::measure;
}

} // namespace

// The expression measures the value as hexadecimal text: "0x" and two digits per byte. Up to 22
// characters, which are 10 bytes, are shown as they are. A text of 34 characters becomes (34 - 2)
// / 2 = "16 bytes", in double quotes so that the format takes it literally.
std::u16string rfByteFormat(const std::u16string& name) {
    return u"[general]\tif(len(" + name + u") > 22, '\"' + string((len(" + name +
           u") - 2) / 2, '#,##0') + ' bytes\"', '@')";
}

// Facts about the values of one column, gathered value by value. The "are" flags start true and
// fall with the first counterexample, so they are also true when nothing was seen. Whoever reads
// them has to consider isEmpty as well.
struct RFSeenValues {
    void add(const RFValueView& value) {
        // Texts decide about isEmpty themselves, because a blank text does not count as a value.
        // Any number or moment does.
        if (rfIsText(value.type))
            return addText(value.text);
        isEmpty = false;
        if (rfIsDateTime(value.type)) {
            areMidnights = areMidnights && ShrDbIsMidnight(value.dateTime);
            addDay(value.dateTime);
            addFraction(value.dateTime.microseconds);
        } else {
            addNumber(value.asNumber());
        }
    }

    void addText(std::u16string_view text) {
        // The cheap test of the shape "2000-12-28" comes before parsing. It includes areDates, so
        // after the first text that is no date, an empty one included, no further text is parsed
        // as a date.
        const bool mayBeDate = areDates && text.size() == 10 && text[4] == u'-';
        const std::optional<RFValue> date = mayBeDate ? RFValue::parse(text, RFValueType::date) : std::nullopt;
        areDates = date.has_value();
        if (date)
            addDay(date->view().dateTime);
        // Empty texts do not speak against numbers, although they do speak against dates.
        areNumbers = areNumbers && (text.empty() || RFValue::parse(text, RFValueType::number));
        constexpr size_t kKept = 4, kLongest = 200; // several, because only the font tells which is the widest
        isEmpty = isEmpty && ShrTrim(text).empty();
        // Only a text without any characters clears this; one of spaces does not, although it
        // leaves isEmpty alone.
        areFilled = areFilled && !text.empty();
        // Cut before measuring, so a huge text costs little time and memory here.
        text = text.substr(0, kLongest);
        const int width = ShrRoughWidth(text);
        // The set is ordered by width, so its first entry is the narrowest. When it is full, a
        // text that is no wider than that cannot get in, and is not copied.
        if (widestTexts.size() == kKept && width <= widestTexts.begin()->first)
            return;
        widestTexts.emplace(width, text);
        // With widths 3, 5, 8 and 9 kept, a text of width 6 goes in and the one of width 3 goes
        // out.
        if (widestTexts.size() > kKept)
            widestTexts.erase(widestTexts.begin());
    }

    // Also called for texts that hold dates, so that areFirsts and hasSeveralDays work for them
    // too.
    void addDay(const RFDateTime& day) {
        // A time without a date says nothing about days.
        if (!day.hasDate())
            return;
        areFirsts = areFirsts && day.day == 1;
        // firstDay is overwritten by each call, so this compares a day with the one before it.
        // That is enough: if not all days are equal, two neighbours differ somewhere.
        hasSeveralDays = hasSeveralDays || (firstDay && *firstDay != day.dayNumber());
        firstDay = day.dayNumber();
    }

    // Raises the number of digits until the fraction fits, and never lowers it, so the most exact
    // value decides for the column. 250'000 microseconds are no multiple of 1'000'000 or 100'000
    // but are one of 10'000, which gives 2 digits. The bound of the loop stops at 3.
    void addFraction(int microseconds) {
        constexpr int kParts[] = {1'000'000, 100'000, 10'000, 1'000}; // more says nothing to people
        while (partsOfSeconds < std::size(kParts) - 1 && microseconds % kParts[partsOfSeconds] != 0)
            ++partsOfSeconds;
    }

    void addNumber(double number) {
        constexpr int kFirstYear = 1800, kLastYear = 2099;
        areYears = areYears && number >= kFirstYear && number <= kLastYear;
        numbers.add(number);
        widest = std::max(widest, std::abs(number));
        least = std::min(least, number);
        most = std::max(most, number);
        total += number;
    }

    bool isEmpty = true, areFilled = true, areMidnights = true, areYears = true, areDates = true;
    bool areNumbers = true, areFirsts = true, hasSeveralDays = false;
    std::optional<int64_t> firstDay;
    std::set<std::pair<int, std::u16string>> widestTexts; // each once
    ShrCommonFormat numbers;
    size_t partsOfSeconds = 0; // digits
    // Starting at 0 means that least is never above 0 and most never below it. For the values 5 to
    // 9, least is still 0.
    double least = 0, most = 0, total = 0;
    double widest = 0; // absolute value
};

namespace {

// Where the database does not limit the decimals, later rows may have more of them than today's rows.
std::u16string numberFormat(const RFPageColumn& column, const RFSeenValues& seen) {
    constexpr double kLong = 10'000;
    constexpr int kUsualDecimals = 2, kMostDecimals = ShrCommonFormat::kMostDecimals;
    // Decimals that the database limits are shown as declared, whatever the rows hold.
    if (!column.hasOpenDecimals && column.format.find(u'.') != column.format.npos)
        return column.format; // as declared
    // Separators would spoil keys and years, and a fixed number of decimals could hide some in
    // later rows.
    if (column.hasOpenDecimals && (column.role == RFColumnRole::key || column.holdsYears))
        return u"[general]";
    // The part before the tab suits the rows seen so far. The expression after it looks at all
    // rows again when the page is shown, so it can follow later values.
    if (column.hasOpenDecimals && column.isComputed) {
        const std::u16string asked = column.isCalculated ? u"\troundedformat(" : u"\tnumberformat(";
        return seen.numbers.text(column.isCalculated) + asked + column.name + u" for all)";
    }
    // Amounts have separators. Four digits of anything else need none; they may be a year.
    int decimals = seen.numbers.decimals();
    const bool mayBeYear = column.role != RFColumnRole::amount && !column.isCount;
    // The widest value decides for the whole column: up to 9999 it is written plainly, but a
    // single 12500 gives all rows separators.
    const bool isShort = mayBeYear && decimals == 0 && seen.widest < kLong;
    const bool isPlain = column.role == RFColumnRole::key || column.holdsYears || isShort;
    std::u16string format = isPlain ? u"0" : u"#,##0";
    // One decimal becomes two, so 2.5 appears as 2.50. Whole numbers stay without decimals.
    if (decimals > 0 && column.type != RFValueType::real) // nobody keeps money in single precision
        decimals = std::max(decimals, kUsualDecimals);
    // Each "#" shows a digit only where there is one, so later rows can have up to kMostDecimals
    // decimals without today's rows getting more zeros.
    const int further = column.hasOpenDecimals ? std::max(kMostDecimals - decimals, 0) : 0;
    return decimals + further == 0
               ? format
               : format + u"." + std::u16string(size_t(decimals), u'0') + std::u16string(size_t(further), u'#');
}

// The order of the tests is the order of precedence: a wished format beats everything, and a
// column's own format or its list of words beats whatever the rows suggest.
std::u16string formatOf(const RFPageColumn& column, const RFSeenValues& seen) {
    if (!column.wishedFormat.empty())
        return column.wishedFormat;
    if (column.hasOwnFormat || !column.words.empty())
        return column.format;
    if (column.isBytes)
        return rfByteFormat(column.name);
    // The date is put in double quotes so that the format takes it literally. shown() gives the
    // date expression here, because columns with words have already returned above.
    if (column.holdsDates)
        return u"@\tif(len(" + column.name + u") = 10 and isdate(" + column.name + u"), '\"' + " + column.shown() +
               u" + '\"', '@')"; // later rows may hold other texts
    if (column.isNumber())
        return numberFormat(column, seen);
    if (column.holdsMonths)
        return std::u16string(column.formatOfDays());
    if (column.type == RFValueType::datetime)
        return u"[general]"; // this format omits the time at midnight
    const bool isExact = column.type == RFValueType::time && seen.partsOfSeconds > 0; // of a race, for example
    if (isExact)
        return u"hh:mm:ss." + std::u16string(seen.partsOfSeconds, u'f');
    // Without a format, shown() falls back to the usual one for the type.
    return {};
}

// Samples that the width of the column has to accommodate. The column's format must be settled
// before, since numbers and moments are written with it.
std::vector<std::u16string> widestTexts(const RFPageColumn& column, const RFSeenValues& seen) {
    std::vector<std::u16string> texts;
    if (!column.words.empty()) { // "Yes<tab>1/No<tab>0/"
        // Takes what precedes the tab in each entry, here "Yes" and "No". The last entry may lack
        // its slash, and an entry without a tab is taken whole.
        for (size_t start = 0, end; start < column.words.size(); start = end + 1) {
            end = std::min(column.words.find(u'/', start), column.words.size());
            texts.push_back(column.words.substr(start, std::min(column.words.find(u'\t', start), end) - start));
        }
    } else if (seen.isEmpty && rfIsText(column.type)) {
        return {};
    } else if (column.isBytes) {
        // 22 characters, the longest value that rfByteFormat still shows in full.
        texts = {u"0x0123456789ABCDEF0123"};
    } else if (rfIsText(column.type) && !column.holdsDates) {
        for (const auto& [width, text] : seen.widestTexts)
            texts.push_back(text);
    } else if (column.holdsDates || rfIsDateTime(column.type)) {
        // A wished format may ask for the time, even if all moments so far are at midnight.
        const bool areDays = column.holdsDates || (column.holdsDays && column.wishedFormat.empty());
        const RFValueType type = areDays ? RFValueType::date : column.type;
        for (const std::u16string_view moment :
             {u"2000-12-28 22:58:58", u"2000-12-28 10:58:58", u"2000-09-27 22:58:58"}) // the last has the longest names
            texts.push_back(rfFormatted(areDays ? column.formatOfDays() : column.format,
                                        *RFValue::parse(moment, RFValueType::datetime)->convertedTo(type)));
    } else {
        // The longest number is at one of the two ends, where a minus sign counts as well.
        texts = {rfFormatted(column.format, RFValueView::ofNumber(seen.least)),
                 rfFormatted(column.format, RFValueView::ofNumber(seen.most))};
        if (seen.isEmpty || (seen.least == 0 && seen.most == 0)) // no values yet: room for a usual number
            texts = {column.usualNumber()};
    }
    return texts;
}

} // namespace

// Uses just the part before the tab, as expressions cannot be evaluated here. A format that cannot
// be prepared gives way to "[general]", which has to suit every type because its result is used at
// once.
std::u16string rfFormatted(std::u16string_view text, const RFValueView& value) {
    std::u16string shown;
    auto format = ShrDisplayFormat::prepare(text.substr(0, text.find(u'\t')), value.type);
    if (!format)
        format = ShrDisplayFormat::prepare(u"[general]", value.type);
    format->format(value, shown);
    return shown;
}

// The tilde is the escape character in these expressions, so it needs escaping itself: it's
// becomes 'it~'s'.
std::u16string rfTextLiteral(std::u16string_view text) {
    std::u16string escaped = u"'";
    for (const char16_t c : text)
        escaped.append(c == u'\'' || c == u'~', u'~').push_back(c);
    return escaped + u"'";
}

// Builds an expression that gives the value as the text people see, for use inside other
// expressions.
std::u16string RFPageColumn::shown() const {
    if (!words.empty())
        return u"lookupdisplay(" + name + u")";
    if (holdsDates)
        return u"string(date(" + name + u"), '" + std::u16string(formatOfDays()) + u"')";
    if (rfIsText(type))
        return name;
    const std::u16string usual = type == RFValueType::time   ? u"[time]"
                                 : type == RFValueType::date ? u"[shortdate]"
                                                             : u"[general]";
    // What follows a tab is already an expression and goes in unquoted. A plain format has to
    // become a literal.
    const size_t tab = format.find(u'\t');
    const std::u16string shownAs =
        tab < format.npos ? format.substr(tab + 1) : rfTextLiteral(format.empty() ? usual : format);
    return u"string(" + name + u", " + shownAs + u")";
}

std::u16string RFPageColumn::usualNumber() const {
    const bool mayHaveDecimals = hasOpenDecimals && role != RFColumnRole::key;
    return rfFormatted(mayHaveDecimals ? u"#,##0.00" : format, RFValueView::ofNumber(1'234'567.89));
}

// Adds a dash for null. Formats of numbers have the sections positive, negative, zero and null, so
// "0" becomes "0;-0;0;–"; others have just the value and null. A format that already has sections
// or an expression stays, unless it is a number's expression that asks the rows: "[general]"
// replaces that.
std::u16string RFPageColumn::formatWithNull() const {
    const bool asksRows = isNumber() && todaysFormat() != format;
    if (!words.empty() || (format.find_first_of(u";\t") != format.npos && !asksRows))
        return format;
    const std::u16string usual = format.empty() || asksRows ? u"[general]" : format;
    return isNumber() ? usual + u";-" + usual + u";" + usual + u";–" : usual + u";–";
}

// Returns the number of the column, counted from 1, or 0 after reporting the failure. The first
// column that matches by any of its names or by its number wins. A function's name alone, such as
// "sum", counts only if no column matched and exactly one uses that function.
int rfFindPageColumn(RFSyntaxGenContext& run, std::u16string_view wanted, std::u16string_view option) {
    const std::u16string plain = ShrSqlWithoutQuotes(wanted);
    const auto is = [&](std::u16string_view name) { return shrIsSameText(name, plain); };
    std::u16string names;
    std::vector<int> ofFunction; // "sum(amount)" for "sum"
    for (int number = 1; number <= int(run.columns.size()); ++number) {
        const CVColumnDesc& column = run.columns[size_t(number) - 1];
        const std::u16string name = rfSyntaxGenNameOf(run, number);
        if (is(name) || is(column.name) || is(rfSyntaxGenHeading(run, column)) || is(rfBaseName(column)) ||
            is(column.tableName + u"." + column.baseName) || is(ShrIntegerText(number)))
            return number;
        if (is(ShrSqlFunctionOf(column.name)))
            ofFunction.push_back(number);
        names += (names.empty() ? u"" : u", ") + name;
    }
    if (ofFunction.size() == 1)
        return ofFunction[0];
    run.fail(std::u16string(option) + u" " + std::u16string(wanted) + u": the select has " +
             (ofFunction.empty() ? u"no such column, only " : u"several such columns: ") + names);
    return 0;
}

// Corrects run.columns in place, using what the select's expressions hold.
void rfFindUnknownTypes(RFSyntaxGenContext& run) {
    // SQLite describes the columns of a "union" by its first select, although others may give dates with a time.
    const bool takesAll = run.transaction->connection->writer().dialect().columnsTakeAll;
    const auto mayHaveTimes = [&](const CVColumnDesc& column) {
        return (column.isComputed || takesAll) && column.type == CVColumnType::date;
    };
    // Spares the work on the select's text and the catalogue when no column is in doubt.
    if (std::ranges::none_of(run.columns, [&](const auto& column) { return column.isUnknown || mayHaveTimes(column); }))
        return;
    Meanings meanings(*run.transaction, run.request.sql.value_or(u""));
    for (CVColumnDesc& column : run.columns) {
        const size_t place = size_t(&column - run.columns.data());
        const ShrDbHeld held = meanings.of(place, column, run.columns.size()).held;
        if (mayHaveTimes(column) && held == ShrDbHeld::moments) {
            column.type = CVColumnType::datetime;
            column.format = u"[general]"; // without a time at midnight
        }
        // Columns whose contents remain unclear, or are neither numbers nor flags, keep their
        // description.
        if (!column.isUnknown || (!ShrDbAreNumbers(held) && held != ShrDbHeld::flags))
            continue;
        column.type = CVColumnType::number;
        column.length = 0;
        // Nothing declared a limit for the decimals, so numberFormat must allow for more in later
        // rows.
        column.hasOpenDecimals = true;
        column.justification = column.headingJustification = CVJustification::right;
    }
}

// The result is parallel to run.columns. Fields that depend on rows, such as type and holdsYears,
// are left to RFMeasuredRows::describe.
std::vector<RFPageColumn> rfPageColumns(RFSyntaxGenContext& run) {
    Meanings meanings(*run.transaction, run.request.sql.value_or(u""));
    std::vector<RFPageColumn> columns;
    for (CVColumnDesc& described : run.columns) {
        RFPageColumn& column = columns.emplace_back();
        // The new column is already in the vector, so its size is the number counted from 1, and
        // one less is the place.
        column.number = int(columns.size());
        column.name = run.columnNames[columns.size() - 1];
        column.heading = rfSyntaxGenHeading(run, described);
        column.label = rfSyntaxGenLabel(run, described);
        column.hasOwnFormat = described.hasOwnFormat;
        // Leaves the description without a format, so the editing text written further down is
        // made without one.
        column.format = std::exchange(described.format, {});
        column.isComputed = described.isComputed;
        // A format that ends in "#", such as "0.##", has optional decimals, which makes them open
        // too.
        column.hasOpenDecimals = described.hasOpenDecimals || column.format.ends_with(u'#');
        column.isBytes = described.type == CVColumnType::binary;
        column.isEdited = run.isUpdatable && !described.isIdentity && !described.isComputed &&
                          described.type != CVColumnType::rowVersion;
        column.alignment = described.isFlag ? 0 : rfAlignmentOf(described.justification, 0);
        const RFSelectValue& value = meanings.of(columns.size() - 1, described, run.columns.size());
        column.doubt = value.doubt;
        column.isCalculated = value.isCalculated;
        column.isCount = value.isCount;
        column.isFlag = described.isFlag;
        column.role =
            !described.isNumeric() || described.isFlag ? RFColumnRole::label : roleOf(value.addend, described.name);
        if (const CVEditStyle* const style = ShrDbGetEditStyle(*run.transaction, described.editStyleName))
            column.words = style->text(u"values");
        // Converts to points, 72 to the inch: a width equal to units.screenX becomes 72.
        if (described.displayWidth > 0)
            column.ownWidth = double(rfSyntaxGenColumnWidth(run, described)) * 72 / run.style.units.screenX;

        // Borrows run.text as a buffer: the editing text is appended, copied from where it began,
        // and cut off again. The copy has to be taken before the resize.
        const size_t start = run.text.size();
        rfSyntaxGenWriteEditing(run, described, RFDefaultEdits::limitAndCase);
        column.editing = run.text.substr(start);
        run.text.resize(start);
    }
    return columns;
}

// Logs one warning that names the measures nobody could classify, with the option that would add
// them up.
void rfTellOfUnsure(std::span<const RFPageColumn> columns, std::u16string_view whatItDoes) {
    constexpr size_t kMost = 5;
    std::u16string unsure, totals;
    size_t count = 0;
    for (const RFPageColumn& column : columns) {
        // The count is raised last, so it grows just for unsure columns. With seven of them it
        // reaches 7, but five are named and the message adds "and others".
        const bool isUnsure = column.role == RFColumnRole::measure && column.doubt.empty() && !column.holdsYears &&
                              column.groupLevel == 0 && ++count <= kMost;
        if (isUnsure)
            unsure += (unsure.empty() ? u"" : u", ") + column.name;
        // Columns that already have a total are listed as well, so that the suggested option keeps
        // them.
        if (isUnsure || column.hasTotal())
            totals += (totals.empty() ? u"" : u", ") + column.name;
    }
    if (count > 0)
        ShrLog(ShrLogSeverity::warning, std::u16string(whatItDoes) + unsure + (count > kMost ? u" and others" : u"") +
                                            u". To add " + (count > 1 ? u"them" : u"it") + u" up" +
                                            (totals == unsure ? u"" : u", too") + u": --total \"" + totals + u"\"");
}

// Defined where RFSeenValues is complete, which m_values needs for its destruction.
RFMeasuredRows::RFMeasuredRows() = default;
RFMeasuredRows::~RFMeasuredRows() = default;

// May be called repeatedly: the resize keeps what earlier rows have given. Nulls are skipped, so a
// column of nulls looks as empty as one without rows.
void RFMeasuredRows::add(const std::vector<RFPageColumn>& columns, const RFColumnTable& rows) {
    constexpr int kRowsAtOnce = 1 << 16;
    const int count = rows.primary.rowCount();
    m_values.resize(columns.size());
    // Patience is asked once per block of 65'536 rows. If it ends, the remaining rows are left out
    // for all columns alike, and formats and totals rest on the rows read so far.
    for (int begin = 0; begin < count && RFPatience::goesOn(begin); begin += kRowsAtOnce)
        for (size_t i = 0; i < columns.size(); ++i)
            for (int row = begin; row < std::min(count, begin + kRowsAtOnce); ++row)
                if (const RFValueView value = rows.primary.item(row, columns[i].number); !value.isNull())
                    m_values[i].add(value);
}

// Expects the columns in the order that add() saw. In the loop, the type comes first, then what
// the column holds, then the format, and last the texts and the total written with that format.
void RFMeasuredRows::describe(std::vector<RFPageColumn>& columns, const RFColumnTable& rows, bool showsTotals) const {
    for (size_t i = 0; i < columns.size(); ++i) {
        RFPageColumn& column = columns[i];
        // A copy, because the total may widen it below. Columns that were never measured get the
        // facts of an empty one.
        RFSeenValues seen = i < m_values.size() ? m_values[i] : RFSeenValues();
        column.type = rows.columns[size_t(column.number)].type;
        const bool isWhole =
            column.isNumber() && seen.numbers.decimals() == 0 && column.format.find(u'.') == column.format.npos;
        // Amounts and counts between 1800 and 2099 are a coincidence, not years.
        const bool mayBeYears = isWhole && column.role != RFColumnRole::amount && !column.isCount;
        column.holdsYears = mayBeYears && !seen.isEmpty && seen.areYears;
        column.holdsDays = column.type == RFValueType::datetime && !seen.isEmpty && seen.areMidnights;
        column.holdsDates = rfIsText(column.type) && column.isComputed && !seen.isEmpty && seen.areDates;
        const bool areDays = column.holdsDates || column.holdsDays || column.type == RFValueType::date;
        // A single date on the first of a month proves nothing, so there must be different days,
        // such as 2000-01-01 and 2000-02-01.
        column.holdsMonths = column.isComputed && areDays && seen.areFirsts && seen.hasSeveralDays;
        column.holdsNumbers = rfIsText(column.type) && !seen.isEmpty && seen.areNumbers;
        column.isRequired = column.isRequired && seen.areFilled; // else people may leave such a text empty
        const bool showsTotal = showsTotals && column.hasTotal();
        // The total shares the column's format. Twelve values of 900 are short, but their total of
        // 10800 needs separators, so the whole column gets them.
        if (showsTotal)
            seen.widest = std::max(std::abs(seen.total), seen.widest);
        column.format = formatOf(column, seen);
        column.widestTexts = widestTexts(column, seen);
        column.isFromRight = std::ranges::any_of(column.widestTexts, rfHasLettersFromRight);
        column.total = showsTotal ? rfFormatted(column.format, RFValueView::ofNumber(seen.total)) : u"";
    }
    // Years are keys when there are other columns with amounts or measures. Otherwise they are measures.
    const bool hasOthers = std::ranges::any_of(columns, [](const RFPageColumn& column) {
        return column.isNumber() && column.role != RFColumnRole::key && !column.holdsYears;
    });
    // Waits for the loop above, since hasOthers needs the types and years of all columns. The
    // formats stay valid, because numberFormat treats years and keys alike.
    for (RFPageColumn& column : columns)
        if (column.holdsYears && column.role == RFColumnRole::measure)
            column.role = hasOthers ? RFColumnRole::key : RFColumnRole::measure;
}
