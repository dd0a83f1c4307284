// The chart of a select. The first column gives the categories. The second gives the series if it names something;
// otherwise each column of numbers is a series. Amounts are added up. Only without any are other numbers averaged, and
// without numbers the rows are counted. The axis says which.
#include "rf/engine/rows/store/column_table.h"
#include "rf/gen/pages/layouts.h"
#include "runtime/log.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <set>

namespace {

using Column = RFPageColumn;
using Texts = std::vector<std::u16string>;

constexpr double kManyDigits = 1e7; // from this value on the axis shows millions

// The heading on one line and without its marks for underlined letters.
std::u16string wordsOf(const Column& column) {
    std::u16string words;
    for (size_t i = 0; i < column.heading.size(); ++i) {
        const char16_t c = column.heading[i];
        i += c == u'&' && column.heading.substr(i + 1, 1) == u"&";
        if (c != u'\r')
            words += c == u'\n' ? u' ' : c;
    }
    return words.empty() ? column.name : words;
}

std::u16string listOf(const Texts& parts) {
    std::u16string list;
    for (const std::u16string& part : parts)
        list += (list.empty() ? u"" : u", ") + part;
    return list;
}

bool isMeasure(const Column& column) {
    return column.role == RFColumnRole::measure || column.role == RFColumnRole::figure;
}

bool isKey(const Column& column) {
    return column.role == RFColumnRole::key;
}

bool isDrawn(const Column& column) {
    return column.isNumber() && !isKey(column);
}

class ChartPage {
public:
    explicit ChartPage(const RFPageMaterial& request)
        : m_request(request), m_rows(request.rows.primary), m_columns(request.columns) {
        if (m_columns.size() > 1 && !m_columns[1].isNumber() && isKeyOfRows(m_columns[0]))
            m_columns.erase(m_columns.begin()); // the texts beside a key make better categories
        findSeries();
        findPlaces();
        findNumbers();
        m_isMixed = std::ranges::any_of(m_numbers, isMeasure) && !std::ranges::all_of(m_numbers, isMeasure);
        measureValues();
        tellOfFigures();
    }

    std::u16string graph(const RFPageWriter&) const;
    std::u16string orderOfRows() const;

private:
    static bool isNameOfGroups(const Column& column) { return column.isGroupedBy && rfIsText(column.type); }
    bool goesWithCalendar() const;
    std::u16string textAt(int row, const Column& column) const { return m_rows.item(row, column.number).asText(); }
    std::set<std::u16string> valuesOf(const Column& column) const { return rfValuesOf(m_rows, column); }

    std::u16string naturalKey(const Column& column) const {
        return rfIsText(column.type) && column.words.empty() ? rfNaturalKey(column.name, valuesOf(column)) : u"";
    }

    bool isKeyOfRows(const Column&) const;
    void findSeries();
    void findNumbers();
    void findPlaces();
    void measureValues();
    double largestOf(const Column& number) const;
    bool areTextsInOrder(const Column&) const;
    bool areRowsInOrder() const; // by their category, from the lowest
    std::optional<std::u16string_view> endOfDates() const;
    size_t columnsInRow() const;
    bool isMostlyEmpty() const;
    bool hasLongNames(const RFPageWriter&) const;
    bool wantsStacks() const;
    std::u16string_view formatOfMonths() const;
    void tellOfFigures() const;
    std::u16string totalOf(const Column& number) const;
    std::u16string nameOfValues() const;

    const RFPageMaterial& m_request;
    const RFDataBuffer& m_rows;
    std::vector<Column> m_columns, m_numbers;
    const Column* m_series = nullptr;
    size_t m_seriesCount = 1;
    std::vector<size_t> m_placeOfRow; // rows with the same category and series become one value
    bool m_drawsRows = false;         // each row is one value
    bool m_isMixed = false;           // sums beside averages
    bool m_isInMillions = false;
};

bool ChartPage::isKeyOfRows(const Column& column) const {
    const auto isKey = [](const RFColumnDef& definition) { return definition.flags.has(RFColumnFlag::key); };
    const std::vector<RFColumnDef>& definitions = m_request.rows.columns;
    return isKey(definitions[size_t(column.number)]) && std::ranges::count_if(definitions, isKey) == 1;
}

void ChartPage::findSeries() {
    constexpr size_t kMost = 12; // more series could not be told apart
    const bool hasOthers =
        std::any_of(m_columns.begin() + std::min<size_t>(m_columns.size(), 2), m_columns.end(), isDrawn);
    if (m_columns.size() < 2 || (m_columns[1].isNumber() && !(isKey(m_columns[1]) && hasOthers)))
        return;
    const size_t count = valuesOf(m_columns[1]).size();
    if (count <= kMost) {
        m_series = &m_columns[1];
        m_seriesCount = count;
    } else if (!m_columns[1].isNumber()) {
        ShrLog(ShrLogSeverity::warning, wordsOf(m_columns[1]) + u" has " + ShrIntegerText(int64_t(count)) +
                                            u" values, too many for a series of each: the chart leaves it out.");
    }
}

// A column that looks like a key is drawn only when there is nothing else, and never added up.
void ChartPage::findNumbers() {
    std::copy_if(m_columns.begin() + 1, m_columns.end(), std::back_inserter(m_numbers), isDrawn);
    const bool isAsked = !m_request.wishes.totals.empty(); // `--total` names columns
    if (!isAsked && !m_drawsRows)
        rfTellOfUnsure(m_numbers, std::ranges::all_of(m_numbers, isMeasure) ? u"The chart shows averages of "
                                                                            : u"The chart leaves out ");
    if (!std::ranges::all_of(m_numbers, isMeasure))
        std::erase_if(m_numbers, [&](const Column& column) {
            return isAsked ? isMeasure(column) : !m_drawsRows && column.role == RFColumnRole::measure;
        });
    if (m_numbers.empty() && m_drawsRows && m_columns.size() > 1 && isKey(m_columns.back()))
        m_numbers.push_back(m_columns.back());
    if (!m_series) {
        m_seriesCount = std::max<size_t>(m_numbers.size(), 1);
    } else if (m_numbers.size() > 1) {
        ShrLog(ShrLogSeverity::warning, u"With a series for each " + wordsOf(*m_series) + u", the chart shows " +
                                            wordsOf(m_numbers.back()) + u" only.");
        m_numbers.erase(m_numbers.begin(), m_numbers.end() - 1);
    }
}

void ChartPage::findPlaces() {
    std::map<std::pair<std::u16string, std::u16string>, size_t> places;
    for (int row = 0; row < m_rows.rowCount(); ++row) {
        const std::pair place(textAt(row, m_columns[0]), m_series ? textAt(row, *m_series) : u"");
        m_placeOfRow.push_back(places.try_emplace(place, places.size()).first->second);
    }
    m_drawsRows = m_request.isScattered || places.size() == m_placeOfRow.size();
}

// Warns about figures such as averages: the average of several averages may be misleading.
void ChartPage::tellOfFigures() const {
    for (const Column& number : m_numbers)
        if (number.role == RFColumnRole::figure && !m_drawsRows)
            ShrLog(ShrLogSeverity::warning, wordsOf(number) +
                                                u" may not add up: the chart shows the average of its "
                                                u"lines, and --total " +
                                                number.name + u" their sum.");
}

void ChartPage::measureValues() {
    constexpr double kSeen = 1. / 150; // of the height
    std::vector<double> sizes;
    for (const Column& number : m_numbers)
        sizes.push_back(largestOf(number));
    const double largest = sizes.empty() ? 0 : std::ranges::max(sizes);
    m_isInMillions = largest >= kManyDigits;
    for (size_t i = 0; i < sizes.size(); ++i)
        if (sizes[i] > 0 && sizes[i] < largest * kSeen)
            ShrLog(ShrLogSeverity::warning, wordsOf(m_numbers[i]) +
                                                u" is too small to be seen beside the others: --total " +
                                                m_numbers[i].name + u" draws it alone.");
}

double ChartPage::largestOf(const Column& number) const {
    double largest = 0;
    std::vector<double> values(m_placeOfRow.size());
    for (int row = 0; row < m_rows.rowCount(); ++row) {
        const RFValueView item = m_rows.item(row, number.number);
        double& value = values[m_placeOfRow[size_t(row)]];
        value = (isMeasure(number) ? 0 : value) + (item.isNull() ? 0 : item.asNumber());
        largest = std::max(largest, std::abs(value));
    }
    return largest;
}

// Whether sorting the texts gives their natural order, as with "2025-03" and "07".
bool ChartPage::areTextsInOrder(const Column& column) const {
    const std::set<std::u16string> values = valuesOf(column);
    return column.words.empty() && !values.empty() && std::ranges::all_of(values, [&](const std::u16string& value) {
               return value.empty() ||
                      (value[0] >= u'0' && value[0] <= u'9' && value.size() == values.rbegin()->size());
           });
}

bool ChartPage::areRowsInOrder() const {
    for (int row = 1; row < m_rows.rowCount(); ++row) {
        const RFValueView before = m_rows.item(row - 1, m_columns[0].number),
                          item = m_rows.item(row, m_columns[0].number);
        if (m_columns[0].isNumber() ? item.asNumber() < before.asNumber() : item.asText() < before.asText())
            return false;
    }
    return true;
}

// What must be appended to the texts to make them dates: "-01" to "2026-03", nothing to "2026-03-01". No value when
// they are no days or months.
std::optional<std::u16string_view> ChartPage::endOfDates() const {
    constexpr size_t kDay = std::u16string_view(u"2026-03-01").size(), kMonth = std::u16string_view(u"2026-03").size();
    if (!rfIsText(m_columns[0].type))
        return std::nullopt;
    const std::set<std::u16string> values = valuesOf(m_columns[0]);
    const size_t size = values.empty() ? 0 : values.rbegin()->size();
    if (!areTextsInOrder(m_columns[0]) || (size != kDay && size != kMonth))
        return std::nullopt;
    const std::u16string_view end = size == kMonth ? u"-01" : u"";
    const auto isDate = [&](const std::u16string& value) {
        return value.empty() || rfReadDateTime(value + std::u16string(end)).has_value();
    };
    return std::ranges::all_of(values, isDate) ? std::optional(end) : std::nullopt;
}

// How many columns the axis needs room for. An axis of dates is true to scale, so that the shortest time between two
// dates limits the width of all columns.
size_t ChartPage::columnsInRow() const {
    const std::set<std::u16string> values = valuesOf(m_columns[0]);
    const std::u16string end(endOfDates().value_or(u""));
    std::set<int64_t> moments;
    for (const std::u16string& value : values)
        if (const auto moment = rfReadDateTime(value + end); moment && moment->hasDate())
            moments.insert(moment->dayNumber() * 86'400 +
                           (moment->hasTime() ? moment->hour * 3600 + moment->minute * 60 + moment->second : 0));
    int64_t shortest = std::numeric_limits<int64_t>::max();
    for (auto moment = moments.begin(); moment != moments.end() && std::next(moment) != moments.end(); ++moment)
        shortest = std::min(shortest, *std::next(moment) - *moment);
    constexpr int64_t kShortestMonth = 28 * 86'400, kLongestMonth = 31 * 86'400;
    if (shortest >= kShortestMonth && shortest < kLongestMonth)
        shortest = kLongestMonth;
    const size_t steps = moments.size() < 2 ? 0 : size_t((*moments.rbegin() - *moments.begin()) / shortest);
    return std::max(values.size(), steps + 1) * m_seriesCount;
}

// Whether most categories have no value in a series, for example when each series was measured on other days. Lines
// then connect the values across the gaps; otherwise the gaps remain.
bool ChartPage::isMostlyEmpty() const {
    if (!m_series)
        return false;
    const size_t places = valuesOf(m_columns[0]).size() * m_seriesCount;
    const std::set<size_t> filled(m_placeOfRow.begin(), m_placeOfRow.end());
    return filled.size() * 2 < places;
}

// Whether the names of the categories would have to lean below columns. Beside bars there is room for them.
bool ChartPage::hasLongNames(const RFPageWriter& writer) const {
    constexpr size_t kMostNames = 30, kMostBars = 120;
    constexpr double kPlot = 0.85; // of the width
    const std::set<std::u16string> values = valuesOf(m_columns[0]);
    const RFLettering letters = writer.letters(kUsualPoints + 1);
    const double room = kPlot * writer.room() / double(std::max<size_t>(values.size(), 1));
    return values.size() <= kMostNames && values.size() * m_seriesCount <= kMostBars &&
           std::ranges::any_of(m_columns[0].widestTexts, [&](const auto& name) {
               return letters.widestWordOf(name) > room || letters.linesOf(name, room) > 2;
           });
}

// Whether columns beside each other would be too thin to be told apart, and are parts of a whole.
bool ChartPage::wantsStacks() const {
    constexpr size_t kMostColumns = 150;
    return m_series && valuesOf(m_columns[0]).size() * m_seriesCount > kMostColumns &&
           std::ranges::none_of(m_numbers, isMeasure);
}

// "Jan 2026" says more than the first day of each month, and marks where it begins among the days of a long time. Empty
// for other dates.
std::u16string_view ChartPage::formatOfMonths() const {
    constexpr int64_t kFewestDays = 90, kMostDays = 12 * 366;
    const std::u16string end(endOfDates().value_or(u""));
    bool areMonths = rfIsDateTime(m_columns[0].type);
    int64_t first = std::numeric_limits<int64_t>::max(), last = 0;
    for (const std::u16string& value : valuesOf(m_columns[0])) {
        const std::optional<RFDateTime> date = value.empty() ? std::nullopt : rfReadDateTime(value + end);
        if (value.empty())
            continue;
        if (!date || !date->hasDate())
            return u"";
        areMonths = areMonths && date->day == 1 && (!date->hasTime() || date->hour + date->minute == 0);
        first = std::min(first, date->dayNumber());
        last = std::max(last, date->dayNumber());
    }
    const bool areManyDays = end.empty() && last - first >= kFewestDays && last - first <= kMostDays &&
                             valuesOf(m_columns[0]).size() > size_t(kFewestDays / 2);
    const bool isOneYear =
        last >= first && RFDateTime::fromDayNumber(first).year() == RFDateTime::fromDayNumber(last).year();
    return areManyDays && !areMonths && isOneYear ? u"mmm" : areMonths || areManyDays ? u"mmm yyyy" : u"";
}

// The sort key for the rows of the page, where the database cannot know the order: nobody has put them in one. Empty:
// as they come.
std::u16string ChartPage::orderOfRows() const {
    const bool areGroups = m_request.order == RFRowOrder::none;
    std::u16string key;
    if (areGroups || areRowsInOrder() || (m_request.order == RFRowOrder::stored && !goesWithCalendar()))
        key = naturalKey(m_columns[0]);
    if (key.empty() && areGroups && isNameOfGroups(m_columns[0]))
        key = m_columns[0].name;
    return key.empty() ? u"" : key + u" A";
}

// Whether the rows have the months in their order. A business year may begin with any of them, but a week may not.
bool ChartPage::goesWithCalendar() const {
    const std::vector<std::u16string> calendar = rfCalendarOf(valuesOf(m_columns[0]));
    constexpr size_t kMonths = 12;
    std::vector<std::u16string> seen;
    for (int row = 0; row < m_rows.rowCount(); ++row)
        if (std::u16string name(ShrLower(ShrTrim(textAt(row, m_columns[0]))));
            std::ranges::count(calendar, name) > 0 && std::ranges::count(seen, name) == 0)
            seen.push_back(std::move(name));
    const auto place = [&](const std::u16string& name) { return std::ranges::find(calendar, name); };
    size_t newYears = 0;
    for (size_t i = 0; i < seen.size(); ++i)
        newYears += place(seen[(i + 1) % seen.size()]) < place(seen[i]);
    return newYears <= 1 && (calendar.size() == kMonths || (!seen.empty() && seen[0] == calendar[0]));
}

std::u16string ChartPage::totalOf(const Column& number) const {
    return (isMeasure(number) ? u"avg(" : u"sum(") + number.name + u" for graph)" +
           (m_isInMillions ? u" / 1000000" : u"");
}

// The name of the column, and whether its values are averaged or added up.
std::u16string saidOf(const Column& number) {
    const ShrPageWords& words = shrPageWords();
    return std::u16string(isMeasure(number) ? words.averageOf : words.sumOf) + wordsOf(number);
}

// The label of the value axis. With several columns the legend shows their names, and whether each is averaged or added
// up if this differs.
std::u16string ChartPage::nameOfValues() const {
    if (m_numbers.empty())
        return std::u16string(shrPageWords().rowCount);
    const ShrPageWords& words = shrPageWords();
    std::u16string name;
    if (m_numbers.size() == 1)
        name = m_drawsRows ? wordsOf(m_numbers[0]) : saidOf(m_numbers[0]);
    else if (!m_drawsRows && !m_isMixed)
        name = isMeasure(m_numbers[0]) ? words.averages : words.sums;
    if (m_isInMillions)
        name += (name.empty() ? u"" : u", ") + std::u16string(words.inMillions);
    return name;
}

std::u16string ChartPage::graph(const RFPageWriter& writer) const {
    constexpr size_t kMostColumns = 60; // more values are drawn as a line
    const bool isInOrder = rfIsText(m_columns[0].type) ? areTextsInOrder(m_columns[0]) : m_columns[0].words.empty();
    const bool isLong = columnsInRow() > kMostColumns;
    std::u16string graph = u"graph(name=gr_1 band=background x=\"1\" y=\"1\" width=\"1\" height=\"1\" sizetodisplay=1 "
                           u"border=\"0\" backcolor=\"1073741824\" values.majorgridline=\"1\"";
    const auto set = [&](std::u16string_view name, std::u16string_view text) {
        graph += rfQuotedAttribute(name, text);
    };
    const auto setWords = [&](std::u16string_view name, std::u16string_view words) {
        set(name, ShrDoubled(words, u"~")); // the texts of a chart may hold escapes
    };
    set(u"legend", u"3"); // above
    constexpr std::u16string_view kBars = u"2", kColumns = u"7", kStacked = u"10", kLines = u"12";
    const bool hasBars = !isInOrder && hasLongNames(writer);
    set(u"graphtype", isInOrder && isLong ? kLines : hasBars ? kBars : wantsStacks() ? kStacked : kColumns);
    if (isMostlyEmpty())
        set(u"plotnulldata", u"1");
    const std::u16string title = rfSyntaxPlainText(m_request.wishes.title), valuesName = nameOfValues();
    setWords(u"title", title);
    const bool isInTitle = ShrUpper(title).find(ShrUpper(valuesName)) != title.npos;
    if (!isInTitle) // a pie has no axis, and shows the label below its title
        set(u"title.dispattr.displayexpression", u"if(graphtype = 13 or graphtype = 17, " +
                                                     std::u16string(title.empty() ? u"" : u"title + '~n' + ") +
                                                     u"valuesaxislabel, title)");
    const auto showDatesAs = [&](std::u16string_view format) {
        set(u"category.dispattr.format", format);
        if (!m_series || rfIsText(m_series->type)) // a pie has its categories in the legend; names need no format
            set(u"legend.dispattr.format", format);
    };
    if (const std::optional<std::u16string_view> end = endOfDates()) { // a date axis is true to scale
        set(u"category", u"date(" + m_columns[0].name + (end->empty() ? u"" : u" + " + rfTextLiteral(*end)) + u")");
        const std::u16string_view months = end->empty() ? formatOfMonths() : u"";
        showDatesAs(!months.empty() ? months : end->empty() ? u"yyyy-mm-dd" : u"yyyy-mm");
    } else {
        set(u"category", m_columns[0].words.empty() ? m_columns[0].name : m_columns[0].shown());
        if (const std::u16string_view format = formatOfMonths(); !format.empty())
            showDatesAs(format);
    }
    setWords(u"category.label", wordsOf(m_columns[0]));
    // Bars that lie are read from the top, also after a change of the type.
    const std::u16string kUnsorted = u"0", kAscending = u"1", kDescending = u"2", kLastFirst = u"3";
    const std::u16string usual = isInOrder ? kAscending : kUnsorted,
                         lying = isInOrder && !areRowsInOrder() ? kDescending : kLastFirst;
    set(u"category.sort", (hasBars ? lying : usual) + u"\tif(number(describe('gr_1.graphtype')) in (2, 3, 4, 5, 6), " +
                              lying + u", " + usual + u")");

    Texts names, values;
    for (const Column& number : m_numbers) {
        names.push_back(rfTextLiteral(m_isMixed && !m_drawsRows ? saidOf(number) : wordsOf(number)));
        values.push_back(totalOf(number));
    }
    set(u"values", m_numbers.empty() ? u"sum(1 for graph)" : listOf(values));
    setWords(u"values.label", valuesName);
    if (m_series)
        set(u"series", m_series->words.empty() ? m_series->name : m_series->shown());
    else if (m_numbers.size() > 1)
        set(u"series", listOf(names));
    const bool isNamed = m_series && m_request.order == RFRowOrder::none && isNameOfGroups(*m_series);
    if (isNamed || (m_series && !rfIsDateTime(m_series->type) && areTextsInOrder(*m_series))) // by name
        set(u"series.sort", u"1");
    return graph + u")";
}

} // namespace

void rfWriteChartPage(RFPageWriter& writer, const RFPageMaterial& request) {
    writer.turn(true);
    const ChartPage page(request);
    writer.statement(page.graph(writer));
    if (const std::u16string order = page.orderOfRows(); !order.empty())
        writer.table.insert(writer.table.rfind(u')'), rfQuotedAttribute(u"sort", order));
}
