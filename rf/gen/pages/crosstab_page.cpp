// The crosstab of a select. The last column of the select is the value, the one before it makes the columns, and all
// others name the rows. The column of the value is a template, which the report copies for each key together with
// everything above and below it (docs/crosstabs.md).
#include "platform/rows_by.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/rows/store/code_table.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/gen/pages/layouts.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <limits>
#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>

namespace {

// The crosstab places its columns itself, like a grid, and draws the lines below headings and rows.
constexpr double kPadding = CVLook::kRowPadding, kGap = CVLook::kCellGap;
// Measuring uses this gap, but placeColumns() moves on by kGap alone. The placed columns therefore
// end a little before the measured width and do not run over the edge of the sheet.
constexpr double kBetween = kGap + 0.5; // half a point for rounding
constexpr std::u16string_view kGrows = u" height.autosize=yes", kNull = u"–";

// While measuring, the width is that of letters of kUsualPoints and x is still 0. The last part of
// placeColumns() scales the width to m_points and sets x, so nothing may be written before that.
struct Column {
    double x = 0, width = 0;
};

// cellsOf() picks the kind once, from the role of the value. It decides the expressions of cells
// and totals, the format, and how many value columns the table has: three for averages and one for
// the others.
enum class Cells : uint8_t {
    sums,
    averages,
    counts,
    single, // the value of the only row for each cell; there are no totals
};

// Expressions for the sum of a total and for the number of its values.
struct Total {
    // Both are pieces of expressions for the report, not numbers. They stay apart so that
    // writeTotals() can sum each of them over the lines first and shown() can join them last.
    std::u16string sum, count;
};

std::u16string keyOf(const RFPageColumn&);

// Used for a single write(). First turn() settles which column lies across and fills m_keys, then
// levelsWithTotals() and lookAtCells() read the rows, and placeColumns() turns their findings into
// places and a letter size. The writing methods only read these members, so none of them may run
// before placeColumns().
class CrosstabPage {
public:
    CrosstabPage(RFPageWriter& writer, const RFPageMaterial& request);

    void write();

private:
    // The roles follow from the position in m_columns, counted from the end. The select needs at
    // least three columns: the value, the one across, and one that names the rows, because headers
    // and footer use m_rows[0].
    const RFPageColumn& across() const { return m_columns.end()[-2]; }
    const RFPageColumn& value() const { return m_columns.back(); }
    std::span<const RFPageColumn> names() const { return std::span(m_columns).first(m_columns.size() - 2); }
    bool hasTotals() const { return m_cells != Cells::single; }
    std::u16string valueFormat() const;
    std::u16string what() const; // "Sum of Amount"
    std::u16string newName(std::u16string name) const;
    std::set<std::u16string> keysOf(const RFPageColumn&) const; // as they are shown
    size_t roomForKeys() const;
    size_t levelsWithTotals() const;

    void turn();
    bool hasOneRowInEach() const;
    void lookAtCells();
    void placeColumns();
    double measure(double widestName, double room);
    void measureValues(double share);
    void countHeadingLines();
    void spreadOverSheets();
    RFLettering letters(bool isBold) const { return m_writer.letters(m_points, isBold); }
    double line() const { return letters(false).lineHeight(); }
    RFPageLook look(bool isBold, RFSide side = RFSide::begin) const { return {double(m_points), isBold, side}; }
    // The height comes from line() and so from m_points, which is final only after placeColumns().
    RFPlace placeOf(const Column& column, double y, int lines = 1) const {
        return {column.x, y, column.width, lines * line()};
    }

    Total totalOfColumn(std::u16string_view range) const;
    Total totalOfRow() const;
    std::u16string shown(const Total&) const;
    void ruleAbove(std::u16string_view totals);
    void writeTotals(std::u16string_view band, std::u16string_view label, const Column& first,
                     std::u16string_view range);
    void writeHeaders();
    void writeRows();
    void writeFooter();
    void writeCrosstab();
    std::u16string table() const;

    // Takes the number of a column in the select, as the keys of its order have it, and not an
    // index into m_columns.
    bool isName(int column) const { return std::ranges::count(names(), column, &RFPageColumn::number) > 0; }
    std::vector<std::u16string> orderOfRows(const RFPageColumn& key) const;
    // A month becomes a text such as 2024-03. writeHeaders() appends -01 to it to get a date
    // again, so both must change together.
    std::u16string keyOfColumns() const { // headings are read back, which days are not everywhere
        return across().holdsMonths ? u"string(date(" + across().name + u"), 'yyyy-mm')" : keyOf(across());
    }
    std::u16string orderOfColumns() const;
    std::u16string orderOfLines(const RFPageColumn&) const;

    RFPageWriter& m_writer;
    const RFPageMaterial& m_request;
    // A copy, in which turn() may swap two columns. Each keeps its number from the select, so rows
    // are still read by column.number, while m_request.columns stays in the order of the select.
    std::vector<RFPageColumn> m_columns; // those that name the rows, the one that makes the columns, and the value
    const Cells m_cells;
    const std::u16string m_sum, m_count; // further columns that averages need for their totals
    // The headings as texts, filled by turn(). Values that look the same when shown count once.
    std::set<std::u16string> m_keys;
    std::u16string m_widestCell, m_widestTotal;
    bool m_hasNulls = false, m_hasSeveralSheets = false;
    // Runs parallel to names(): m_rows[i] is the place of m_columns[i].
    std::vector<Column> m_rows;
    size_t m_totalLevels = 0; // how many columns that name the rows have totals, from the first
    Column m_value, m_total;
    int m_points = kUsualPoints, m_keyLines = 1;
};

// An expression for the key of a row or column. It has the words of the code table instead of codes, also in exported
// files.
std::u16string keyOf(const RFPageColumn& column) {
    if (column.words.empty()) // without a time at midnight
        return column.holdsDays ? u"date(" + column.name + u")" : column.name;
    // The values of a code table are texts, so a number is compared as text, too. For the code A
    // with the word Open, the key is in outline case(string(state) when 'A' then 'Open' else
    // string(state)). A code that the table lacks is shown as it is.
    const std::u16string code = u"string(" + column.name + u")";
    std::u16string key = u"case(" + code;
    for (const RFCodeTableEntry& word : rfReadCodeTable(column.words))
        key += u" when " + rfTextLiteral(word.value) + u" then " + rfTextLiteral(word.display);
    return key + u" else " + code + u")";
}

// The column as the crosstab has it.
RFPageColumn asKey(RFPageColumn column) {
    // Must make the same distinctions as keyOf(), because it describes what that expression
    // returns: words are texts already and need no code table or format any more, and days have
    // lost their time.
    if (!column.words.empty()) {
        column.type = RFValueType::string;
        column.words = column.editing = column.format = {};
    } else if (column.holdsDays) {
        column.type = RFValueType::date;
    }
    return column;
}

// A label or a key can be neither added nor averaged, so its values are counted.
Cells cellsOf(const RFPageColumn& value) {
    return value.role == RFColumnRole::amount    ? Cells::sums
           : value.role == RFColumnRole::measure ? Cells::averages
           : value.role == RFColumnRole::figure  ? Cells::single
                                                 : Cells::counts;
}

// The heading on one line: it may have the table's name on a line above.
std::u16string onOneLine(const RFPageColumn& column) {
    std::u16string heading = column.heading;
    // A line break of two characters becomes one space and not two: the first is removed, the
    // second replaced.
    std::erase(heading, u'\r');
    std::ranges::replace(heading, u'\n', u' ');
    return heading;
}

// Of answers, the yes are counted.
std::vector<RFPageColumn> columnsOf(const RFPageMaterial& request) {
    std::vector<RFPageColumn> columns = request.columns;
    // The role must change before the constructor calls cellsOf(), which then chooses sums. isFlag
    // stays set, so what() still speaks of a count. A wished format is kept and goes before the
    // one set here.
    if (RFPageColumn& value = columns.back(); value.isFlag) {
        value.role = RFColumnRole::amount;
        value.words = value.editing = {};
        value.format = u"#,##0";
    }
    return columns;
}

// The initializers rely on the order in which the members are declared: cellsOf() reads the value
// from m_columns, and newName() compares with the names in it.
CrosstabPage::CrosstabPage(RFPageWriter& writer, const RFPageMaterial& request)
    : m_writer(writer), m_request(request), m_columns(columnsOf(request)), m_cells(cellsOf(value())),
      m_sum(newName(value().name + u"_sum")), m_count(newName(value().name + u"_count")) {}

// If the select already has a price_sum, the further column is called price_sum_, and so on until
// the name is free.
std::u16string CrosstabPage::newName(std::u16string name) const {
    while (std::ranges::count(m_columns, name, &RFPageColumn::name) > 0)
        name += u'_';
    return name;
}

std::u16string CrosstabPage::valueFormat() const {
    if (!value().wishedFormat.empty())
        return value().wishedFormat;
    if (m_cells == Cells::counts)
        return u"#,##0";
    const std::u16string format = value().todaysFormat();
    const size_t point = format.find(u'.');
    // An average of whole numbers gets two decimals, or 3 and 4 would average to a rounded number.
    // Years are exempt, since decimals make no sense for them.
    if (m_cells == Cells::averages && point == format.npos && !value().holdsYears)
        return u"#,##0.00";
    // Optional decimals at the end are cut off: #,##0.00## becomes #,##0.00. Otherwise an average
    // such as 10 / 3 would fill all of them.
    if (m_cells == Cells::averages) // most have endless fractions
        return format.substr(0, format.find_last_not_of(u'#') + 1);
    // A format without a second part after a tab is fixed and stays as it is. Otherwise only the
    // part for today's rows was taken, and sums get room for more optional decimals: #,##0.00
    // becomes #,##0.00#### and #,##0 becomes #,##0.######.
    if (m_cells != Cells::sums || format == value().format || value().isCalculated)
        return format;                                             // calculated values are rounded as in tables
    return format + (point == format.npos ? u".######" : u"####"); // later sums may need more decimals
}

std::u16string CrosstabPage::what() const {
    const ShrPageWords& words = m_writer.words;
    // Flags are summed but named as a count. The empty text belongs to single values, whose
    // heading stands without a prefix.
    const CVRowsBy<Cells, std::u16string_view> kinds({words.sumOf, words.averageOf, words.countOf, u""});
    return std::u16string(kinds[value().isFlag ? Cells::counts : m_cells]) + onOneLine(value());
}

std::set<std::u16string> CrosstabPage::keysOf(const RFPageColumn& column) const {
    const RFDataBuffer& rows = m_request.rows.primary;
    const RFCodeTable words(column.words);
    const std::u16string format = column.isNumber() ? u"[general]" : column.format;
    std::set<std::u16string> keys;
    std::unordered_set<std::u16string> seen; // formats each value only once
    for (int row = 0; row < rows.rowCount(); ++row) {
        const RFValueView key = rows.item(row, column.number);
        // Nulls skip this test and are not entered in the list of seen values. They all become the
        // same dash, which the set keeps once.
        if (!key.isNull() && !seen.insert(std::u16string(key.asText())).second)
            continue;
        // A word of the code table goes before the format. A null is not looked up, and a value
        // without a word is formatted like any other.
        const int word = key.isNull() ? -1 : words.findValue(key.asText());
        keys.insert(key.isNull() ? std::u16string(kNull)
                    : word >= 0  ? words.entries[size_t(word)].display
                                 : rfFormatted(format, key));
    }
    return keys;
}

size_t CrosstabPage::roomForKeys() const {
    // An average brings its sum and count along as further columns, so each key takes three. If a
    // crosstab could have 100 columns, four names would leave room for 96 sums but for 32
    // averages. The minimum below keeps the unsigned difference from wrapping around.
    const size_t valueCount = m_cells == Cells::averages ? 3 : 1;
    return (kMostCrosstabColumns - std::min<size_t>(names().size(), kMostCrosstabColumns)) / valueCount;
}

// If a column has more keys than a crosstab can have columns, it changes places with the last column with few enough
// keys.
void CrosstabPage::turn() {
    m_keys = keysOf(across());
    const size_t room = roomForKeys(), count = m_keys.size();
    if (count <= room)
        return;
    const std::u16string tooMany = across().name + u" has " + ShrIntegerText(int64_t(count)) +
                                   u" different values, and a crosstab has room for " + ShrIntegerText(int64_t(room));
    // Goes from the innermost name outwards and takes the first that fits. The room stays the
    // same, since a swap does not change the number of names. If no column fits, everything stays
    // in place and m_keys keeps all its keys.
    for (size_t i = names().size(); i-- > 0;) {
        std::set<std::u16string> keys = keysOf(m_columns[i]);
        if (keys.size() > room)
            continue;
        ShrLog(ShrLogSeverity::warning,
               tooMany + u" columns. They name rows now, and " + m_columns[i].name + u" makes the columns.");
        std::swap(m_columns[i], m_columns.end()[-2]);
        m_keys = std::move(keys);
        return;
    }
}

// Totals are left out from the level on where most groups have a single line, which the total would repeat.
size_t CrosstabPage::levelsWithTotals() const {
    // Take the lines Europe/France, Europe/Spain and Asia/Japan. On the first level, one group of
    // two has a single line, which is not more than half, so it gets totals. On the second level
    // all three have one line, so the result is 1.
    struct Level {
        std::map<std::pair<size_t, std::u16string>, size_t> groups; // by the group around it and its key
        std::vector<int> lines;                                     // the number of lines of each group
    };
    std::vector<Level> levels(names().size());
    std::vector<size_t> path(levels.size());
    const RFDataBuffer& rows = m_request.rows.primary;
    for (int row = 0; levels.size() > 1 && row < rows.rowCount(); ++row) {
        bool isNewLine = false;
        for (size_t i = 0; i < levels.size(); ++i) {
            // The number of the outer group is part of the key, so a North in one country and a
            // North in another are different groups.
            const std::pair key(i == 0 ? 0 : path[i - 1], std::u16string(rows.item(row, m_columns[i].number).asText()));
            const auto [group, isNew] = levels[i].groups.try_emplace(key, levels[i].lines.size());
            if (isNew)
                levels[i].lines.push_back(0);
            path[i] = group->second;
            // The innermost level is visited last and decides. A line of the crosstab comes from
            // several rows, one for each of its columns, and must be counted once in all groups
            // around it.
            isNewLine = isNew;
        }
        for (size_t i = 0; isNewLine && i < levels.size(); ++i)
            ++levels[i].lines[path[i]];
    }
    // The innermost groups are the lines themselves, so with rows the search stops there at the
    // latest. Without rows no level matches, and the minimum takes the innermost one out of the
    // count. A single naming column gives 0 in both cases.
    const auto without = std::ranges::find_if(
        levels, [](const Level& level) { return size_t(std::ranges::count(level.lines, 1)) * 2 > level.lines.size(); });
    return std::min(size_t(without - levels.begin()), levels.size() - 1);
}

bool CrosstabPage::hasOneRowInEach() const {
    const RFDataBuffer& rows = m_request.rows.primary;
    std::set<std::vector<std::u16string>> cells;
    for (int row = 0; row < rows.rowCount(); ++row) {
        std::vector<std::u16string> cell;
        // A cell is identified by all columns but the value. A second row with the same texts
        // would have to share its cell.
        for (const RFPageColumn& column : std::span(m_columns).first(m_columns.size() - 1))
            cell.emplace_back(rows.item(row, column.number).asText());
        if (!cells.insert(std::move(cell)).second)
            return false;
    }
    return true;
}

// Finds the largest values and sums, which decide the width of the columns.
void CrosstabPage::lookAtCells() {
    std::unordered_map<std::u16string, double> sums;
    const RFDataBuffer& rows = m_request.rows.primary;
    double total = 0, widest = 0;
    // The sum of a whole column also stands in its totals, so it decides the width there and not a
    // single cell. Averages and single values do not add up, and their largest number is taken
    // instead.
    const auto add = [&](double& sum, double number) {
        sum = m_cells == Cells::averages || m_cells == Cells::single ? std::max(sum, number) : sum + number;
    };
    for (int row = 0; row < rows.rowCount(); ++row) {
        const RFValueView cell = rows.item(row, value().number);
        m_hasNulls |= cell.isNull();
        // A null adds nothing, neither to sums nor to counts. m_hasNulls remembers it, because
        // writeCrosstab() then needs a longer expression for sums.
        const double number = cell.isNull() ? 0 : m_cells == Cells::counts ? 1 : cell.asNumber();
        const RFValueView key = rows.item(row, across().number);
        add(sums[key.isNull() ? u"" : std::u16string(key.asText())], number);
        add(total, number);
    }
    for (const auto& [key, sum] : sums)
        widest = std::max(widest, std::abs(sum));
    if (m_cells == Cells::single && !hasOneRowInEach())
        ShrLog(ShrLogSeverity::warning, u"Where several values of " + value().name +
                                            u" meet, the crosstab stays empty: --total " + value().name +
                                            u" adds them up.");
    // The largest amount is formatted as negative, which leaves room for the sign: for 1234 the
    // width is that of -1,234.
    m_widestCell = rfFormatted(valueFormat(), RFValueView::ofNumber(-widest));
    m_widestTotal = rfFormatted(valueFormat(), RFValueView::ofNumber(total));
}

// Headings are wrapped on more lines until the column fits its share of the width.
void CrosstabPage::measureValues(double share) {
    constexpr int kMostLines = 6;
    const RFLettering bold = m_writer.letters(kUsualPoints, true);
    const double cells = std::max(m_writer.letters(kUsualPoints).widthOf(m_widestCell), 20.0);
    // Finds the narrowest width, in steps of a point, at which all keys fit on so many lines. It
    // starts from the widest word, because a word is not to be broken. A key with more line breaks
    // of its own than that is granted its own number of lines, or the loop would not end.
    const auto widthFor = [&](int lines) {
        double width = cells;
        for (const std::u16string& key : m_keys) {
            width = std::max(width, lines == 1 ? bold.widthOf(key) : bold.widestWordOf(key));
            const int own = bold.linesOf(key, std::numeric_limits<double>::max()); // a key may contain line breaks
            while (bold.linesOf(key, width) > std::max(lines, own))
                ++width;
        }
        return width;
    };
    int lines = 1;
    // More lines cannot make the column narrower than its cells, so the search stops there, too.
    // This also covers a share that is negative because the names take up the whole sheet.
    while (lines < kMostLines && widthFor(lines) > std::max(share, cells))
        ++lines;
    m_value.width = widthFor(lines);
}

void CrosstabPage::countHeadingLines() {
    const RFLettering bold = m_writer.letters(kUsualPoints, true);
    for (const std::u16string& key : m_keys)
        m_keyLines = std::max(m_keyLines, bold.linesOf(key, m_value.width));
    for (size_t i = 0; i < m_rows.size(); ++i)
        m_keyLines = std::max(m_keyLines, bold.linesOf(m_columns[i].heading, m_rows[i].width));
}

// Returns the width of all columns together.
double CrosstabPage::measure(double widestName, double room) {
    const RFLettering bold = m_writer.letters(kUsualPoints, true), plain = m_writer.letters(kUsualPoints);
    // placeColumns() may measure up to three times, so the results of the previous attempt are
    // dropped.
    m_rows.clear();
    m_total.width = hasTotals() ? std::max({bold.widthOf(m_widestTotal), bold.widthOf(m_writer.words.grandTotal),
                                            m_writer.widthOfPageNumber()}) // which stands below
                                : 0;
    double others = m_total.width + kBetween;
    for (const RFPageColumn& column : names()) {
        // m_rows grows with the loop, so its size is the index of the current column. On levels
        // with totals the wider text is the bold label of the total, not the plain name.
        const bool hasOwnTotals = m_rows.size() < m_totalLevels;
        double width = bold.widthOf(column.heading);
        for (const std::u16string& text : column.widestTexts)
            width = std::max(width, hasOwnTotals ? bold.widthOf(m_writer.totalOf(text)) : plain.widthOf(text));
        // The first column also bears the heading of the whole crosstab and the label of the last
        // total.
        if (m_rows.empty())
            width = std::max({width, bold.widthOf(what()), bold.widthOf(m_writer.words.grandTotal)});
        m_rows.push_back({0, std::min(width, widestName)});
        others += m_rows.back().width + kBetween;
    }
    // Without rows there are no keys, but the template still needs a place, and the share must not
    // be divided by zero.
    const auto count = double(std::max<size_t>(m_keys.size(), 1));
    measureValues((room - others) / count - kBetween);
    return others + count * (m_value.width + kBetween);
}

// Distributes the columns evenly over the sheets, so that the last sheet does not show the total alone. Columns are as
// wide as the sheet allows without room for one more.
void CrosstabPage::spreadOverSheets() {
    double room = m_writer.room();
    for (const Column& name : m_rows)
        room -= name.width + kBetween;
    // The total counts as one of the columns to distribute. The first sheet size tried is as many
    // values as fit beside a total, plus that total.
    const double total = m_total.width + kBetween, width = std::max(m_value.width + kBetween, total / 2 + 1);
    const int count = int(m_keys.size()) + 1, most = std::max(int((room - total) / width), 0) + 1;
    const int sheets = (count + most - 1) / most;
    int onEach = (count + sheets - 1) / sheets;
    // Nine keys and the total are ten columns. If three fit on a sheet, four sheets would leave
    // one column for the last, so onEach goes down to 2. It goes no lower, even if a single column
    // remains.
    while (onEach > 2 && count % onEach == 1)
        --onEach;
    // The sheet with the total has one value less beside it, and both kinds of sheets must have
    // room for their columns. The width that the cells need still wins over this limit.
    const double widest = onEach > 1 ? std::min(room / onEach, (room - total) / (onEach - 1)) : room;
    m_value.width = std::max(widest, width) - kBetween;
    m_total.width = std::max(m_total.width, m_value.width);
    m_hasSeveralSheets = true;
    m_writer.hasSheetsAcross = true;
}

void CrosstabPage::placeColumns() {
    constexpr int kFewestPoints = 7;
    constexpr double kWideName = 300, kNarrowName = 150;
    // Tries the mildest remedy first: the page as it is, then turned, then narrower names, then
    // smaller letters, and finally several sheets.
    double width = measure(kWideName, m_writer.room(false));
    if (width > m_writer.room(false)) {
        m_writer.turn(true);
        width = measure(kWideName, m_writer.room());
    }
    if (width > m_writer.room())
        width = measure(kNarrowName, m_writer.room());
    const double gaps = double(m_rows.size() + m_keys.size() + 1) * kBetween; // they stay when letters get smaller
    // Only letters shrink, so the gaps are taken off both sides. If the usual size were 10, with a
    // room of 700, a width of 900 and gaps of 100, it would be 10 * 600 / 800 = 7.5, cut to 7.
    // Rounding up would be too wide.
    const int fitting = int(kUsualPoints * (m_writer.room() - gaps) / (width - gaps));
    if (fitting >= kFewestPoints)
        m_points = std::min(fitting, kUsualPoints);
    else
        spreadOverSheets();
    // Must come after spreadOverSheets(), which widens the values, and before the widths are
    // scaled below. Letters and widths are still both of the usual size here, so the lines stay
    // the same when they shrink together.
    countHeadingLines();

    const double scale = double(m_points) / kUsualPoints;
    if (hasTotals() && !m_hasSeveralSheets) { // the page number below does not get smaller
        const double spare = std::max(m_writer.room() - gaps - (width - gaps) * scale, 0.0);
        // The missing width is known in final points, but place() will multiply by the scale, so
        // it is divided by it first. It takes no more than the sheet has to spare.
        m_total.width += std::clamp(m_writer.widthOfPageNumber() - m_total.width * scale, 0.0, spare) / scale;
    }
    double x = 0;
    const auto place = [&](Column& column) {
        column = {x, column.width * scale};
        x += column.width + kGap;
    };
    std::ranges::for_each(m_rows, place);
    // The value has one place, though it appears for each key. The total is placed right behind
    // this template.
    place(m_value);
    if (hasTotals())
        place(m_total);
    m_writer.mirroredWidth = x - kGap;
}

// Sum and count are separate, because a sum without values must be empty and not 0, and an average is not the average
// of averages.
Total CrosstabPage::totalOfColumn(std::u16string_view range) const {
    const auto of = [&](std::u16string_view function, const std::u16string& name) {
        return std::u16string(function) + u"(" + name + u" for " + std::u16string(range) + u")";
    };
    // For averages these are the further columns of the table, for example sum(price_sum for group
    // 1) and sum(price_count for group 1). The other kinds have no such columns and count the
    // values themselves.
    return m_cells == Cells::averages ? Total{of(u"sum", m_sum), of(u"sum", m_count)}
                                      : Total{of(u"sum", value().name), of(u"count", value().name)};
}

Total CrosstabPage::totalOfRow() const {
    // The numbers are positions in the list of values that writeCrosstab() writes: average, sum,
    // count. A change of that order must be repeated here.
    return m_cells == Cells::averages ? Total{u"crosstabsum(2)", u"crosstabsum(3)"}
                                      : Total{u"crosstabsum(1)", u"crosstabcount(1)"};
}

std::u16string CrosstabPage::shown(const Total& total) const {
    // 0 / 0 leaves the field empty where nothing was counted. An average needs no test, because
    // its own division by a count of 0 does the same.
    return m_cells == Cells::averages ? total.sum + u" / " + total.count
                                      : u"if(" + total.count + u" = 0, 0 / 0, " + total.sum + u")";
}

// In pieces that move with their columns, each with the gap before it: a sheet may end behind any of them. They lie
// just below the line of the last row.
void CrosstabPage::ruleAbove(std::u16string_view totals) {
    constexpr double kOverlap = 1; // else pixels are left out between them
    const auto rule = [&](const Column& column) {
        // The first column is recognized by its address, so the columns must be passed by
        // reference. It has no gap before it, and the others reach back over theirs.
        const double begin = &column == &m_rows.front() ? column.x : column.x - kGap - kOverlap;
        m_writer.rule(totals, begin, column.x + column.width, CVLook::kTotalRule, CVLook::kTotalRule);
    };
    std::ranges::for_each(m_rows, rule);
    rule(m_value);
    if (hasTotals())
        rule(m_total);
}

void CrosstabPage::writeTotals(std::u16string_view band, std::u16string_view label, const Column& first,
                               std::u16string_view range) {
    const std::u16string more = rfFormatAttribute(value().formatOfTotal()) + std::u16string(kGrows);
    const auto ofRows = [&](const std::u16string& total) {
        // Adds up the totals of the lines, such as sum(crosstabsum(1) for group 1). For averages,
        // sums and counts are added separately and divided afterwards, so a line with many values
        // weighs more.
        return u"sum(" + total + u" for " + std::u16string(range) + u")";
    };
    const Total row = totalOfRow();
    ruleAbove(band);
    m_writer.compute(band, label, placeOf(first, kPadding), look(true), kGrows);
    m_writer.compute(band, shown(totalOfColumn(range)), placeOf(m_value, kPadding), look(true, RFSide::right), more);
    m_writer.compute(band, shown({ofRows(row.sum), ofRows(row.count)}), placeOf(m_total, kPadding),
                     look(true, RFSide::right), more);
}

void CrosstabPage::writeHeaders() {
    const double top = std::max(m_writer.title(u"header[1]", m_request.wishes.title), RFPageWriter::kEdge);
    m_writer.text(u"header[1]", what(), placeOf(m_rows[0], top), look(true));
    RFPlace heading = placeOf(m_value, top);
    // The heading of the columns stands above the first of them and may be longer than one is
    // wide.
    heading.width = std::max(heading.width, letters(true).widthOf(onOneLine(across())));
    m_writer.text(u"header[1]", onOneLine(across()), heading, look(true));
    m_writer.band(u"header[1]", top + line() + kPadding);

    const double bottom = m_keyLines * line();
    for (size_t i = 0; i < m_rows.size(); ++i)
        m_writer.text(u"header[2]", m_columns[i].heading, placeOf(m_rows[i], 0, m_keyLines), look(true),
                      u" name=" + m_columns[i].name + u"_t");
    // The name after the @ is replaced by the key of each copy. A null arrives there as an empty
    // text and gets the dash that keysOf() has measured. Months were sent as 2024-03 and become a
    // date again before they are formatted.
    const std::u16string key = u"@" + across().name;
    const std::u16string words =
        across().holdsMonths ? u"string(date('" + key + u"' + '-01'), 'mmm yyyy')" : u"'" + key + u"'";
    m_writer.text(u"header[2]", key + u"\tif('" + key + u"' = '', '" + std::u16string(kNull) + u"', " + words + u")",
                  placeOf(m_value, 0, m_keyLines), look(true, RFSide::right), u" name=" + value().name + u"_t");
    if (hasTotals())
        m_writer.text(u"header[2]", m_writer.words.grandTotal, placeOf(m_total, 0, m_keyLines),
                      look(true, RFSide::right));
    m_writer.band(u"header[2]", bottom + kPadding + 1 + CVLook::kBelowRule);
}

void CrosstabPage::writeRows() {
    for (size_t i = 0; i < m_rows.size(); ++i) {
        RFPageColumn column = asKey(m_columns[i]);
        // The report reads the new table here and not the select, so columns are numbered as
        // table() lists them: the names first, then the value.
        column.number = int(i) + 1;
        column.format = column.formatWithNull();
        m_writer.column(u"detail", column, placeOf(m_rows[i], kPadding), look(false),
                        u" name=" + column.name + std::u16string(kGrows));
    }
    RFPageColumn cell = value();
    cell.number = int(m_rows.size()) + 1;
    cell.format = valueFormat();
    cell.editing.clear(); // the code table of the value does not apply to counts and sums
    // This field is the template that is repeated for each key.
    m_writer.column(u"detail", cell, placeOf(m_value, kPadding), look(false, RFSide::right),
                    u" crosstab.repeat=yes name=" + cell.name + std::u16string(kGrows));
    if (hasTotals())
        m_writer.compute(u"detail", shown(totalOfRow()), placeOf(m_total, kPadding), look(true, RFSide::right),
                         u" name=" + newName(u"grand_total") + rfFormatAttribute(value().formatOfTotal()) +
                             std::u16string(kGrows));
    m_writer.band(u"detail", line() + 2 * kPadding, kGrows);
}

void CrosstabPage::writeFooter() {
    const double height = m_writer.letters(kFooterPoints).lineHeight();
    RFPlace place{0, height, m_rows[0].width, height};
    m_writer.day(place);
    // placeColumns() made the total just wide enough by a division and a multiplication, so the
    // comparison allows for a small rounding error. Without totals the width is 0, and the page
    // number goes on a line below the day.
    const bool hasRoom = m_writer.widthOfPageNumber() <= m_total.width + 0.01; // which was calculated
    if (hasRoom && !m_hasSeveralSheets) // the last column stands on the last sheet alone
        m_writer.pageNumber({m_total.x, height, m_total.width, height}, RFSide::right);
    else
        place.y += height, m_writer.pageNumber(place, RFSide::begin);
    m_writer.band(u"footer", place.y + height + 1);
}

void CrosstabPage::writeCrosstab() {
    std::u16string rows, source;
    for (const RFPageColumn& column : names())
        rows += (rows.empty() ? u"" : u", ") + keyOf(column);
    // The names of the source are listed in the order of the select, even if turn() has swapped
    // columns. The rows above follow the swapped order.
    for (const RFPageColumn& column : m_request.columns)
        source += (source.empty() ? u"" : u", ") + column.name;
    const auto of = [&](std::u16string_view function, std::u16string_view more = {}) {
        return std::u16string(function) + u"(" + value().name + std::u16string(more) + u" for crosstab)";
    };
    // Multiplied by 1.0 because the average of decimals would have thirty digits.
    const std::u16string_view number = value().type == RFValueType::decimal ? u" * 1.0" : u"";
    // A single value is shown only where exactly one was counted, and other cells stay empty. Sums
    // need the test for an empty cell only if the rows have nulls; otherwise the plain sum is
    // enough.
    const std::u16string values =
        m_cells == Cells::averages ? of(u"avg", number) + u", " + of(u"sum") + u", " + of(u"count")
        : m_cells == Cells::counts ? of(u"count")
        : m_cells == Cells::single ? u"if(" + of(u"count") + u" = 1, " + of(u"sum") + u", 0 / 0)"
        : m_hasNulls               ? shown({of(u"sum"), of(u"count")})
                                   : of(u"sum");
    const std::u16string order = orderOfColumns();
    m_writer.statement(u"crosstab(band=foreground crosstabonly=yes" + rfQuotedAttribute(u"sourcenames", source) +
                       rfQuotedAttribute(u"rows", rows) + rfQuotedAttribute(u"columns", keyOfColumns()) +
                       rfQuotedAttribute(u"values", values) +
                       (order.empty() ? u"" : rfQuotedAttribute(u"columnorder", order)) + u")");
}

// The order that the rows have, if the select asks for one and all lines agree on it: of the sizes S, M and L, one may
// lack the S.
std::vector<std::u16string> CrosstabPage::orderOfRows(const RFPageColumn& key) const {
    constexpr size_t kMostListed = 100;
    if (!rfIsText(key.type) || !key.words.empty())
        return {};
    const RFDataBuffer& rows = m_request.rows.primary;
    std::vector<RFKeyInLine> keys;
    for (int row = 0; row < rows.rowCount(); ++row) {
        std::u16string line;
        // A key among the names is compared within the names before it and the column across,
        // because the names after it only divide its lines further. For the column across, a line
        // is made of all names.
        for (const RFPageColumn& other : std::span(m_columns).first(m_columns.size() - 1))
            if (&other != &key && (&other < &key || &key == &across() || &other == &across()))
                line.append(rows.item(row, other.number).asText()).append(1, u'\0');
        keys.push_back({std::move(line), std::u16string(rows.item(row, key.number).asText())});
    }
    std::vector<std::u16string> order = rfAgreedOrder(keys);
    return order.size() > kMostListed ? std::vector<std::u16string>() : order;
}

std::u16string CrosstabPage::orderOfColumns() const {
    const RFPageColumn& column = across();
    const std::u16string key = keyOf(column);
    // Looks for the first key of the select's order that can concern the columns: their own, or
    // one that the crosstab does not show. Keys of names and of the value say nothing about them.
    const auto asked = std::ranges::find_if(
        m_request.asked, [&](const RFAskedKey& by) { return by.column != value().number && !isName(by.column); });
    const bool isAsked = asked != m_request.asked.end();
    const bool isOwn = isAsked && asked->column == column.number && !asked->isCalculated;
    if (isAsked && (!isOwn || asked->isDescending)) {
        if (const std::vector<std::u16string> order = orderOfRows(column); !order.empty())
            return rfKeyInOrder(key, order);
        if (isOwn && column.isNumber())
            return u"0 - " + key;
        if (isOwn && rfIsDateTime(column.type) && column.type != RFValueType::time)
            return u"daysafter(" + key + u", date(2000, 1, 1))";
    }
    return rfIsText(column.type) ? rfNaturalKey(key, m_keys) : u"";
}

std::u16string CrosstabPage::orderOfLines(const RFPageColumn& column) const {
    const auto asked = std::ranges::find_if(m_request.asked, [&](const RFAskedKey& by) {
        return by.column == column.number || (by.column != across().number && !isName(by.column));
    });
    const bool isAsked = asked != m_request.asked.end();
    const bool isOwn = isAsked && asked->column == column.number && !asked->isCalculated;
    // A select ordered by its amounts orders the lines by their totals, for example crosstabsum(1)
    // D, customer A. With several names this would tear their groups apart, so they keep the order
    // of their keys.
    if (isAsked && asked->column == value().number && names().size() == 1 && m_cells == Cells::sums)
        return totalOfRow().sum + (asked->isDescending ? u" D, " : u" A, ") + column.name + u" A";
    const std::vector<std::u16string> order = isAsked && !isOwn ? orderOfRows(column) : std::vector<std::u16string>();
    const std::u16string key = !order.empty()          ? rfKeyInOrder(column.name, order)
                               : rfIsText(column.type) ? rfNaturalKey(column.name, keysOf(column))
                                                       : u"";
    const std::u16string_view direction = isOwn && asked->isDescending ? u" D" : u" A";
    // The column itself always follows as the last key, so values with equal keys still have a
    // fixed order and stay together.
    return (key.empty() ? u"" : key + std::u16string(direction) + u", ") + column.name + std::u16string(direction);
}

// The table statement of the crosstab, with a column for each that names the rows and for each value.
std::u16string CrosstabPage::table() const {
    constexpr int64_t kWord = 41; // the longest word of a code table and its final zero
    std::u16string text = u"\r\ntable(", sort;
    const auto add = [&](const std::u16string& name, RFValueType type, const RFPageColumn& column) {
        const RFColumnDef& source = m_request.rows.columns[size_t(column.number)];
        // The length counts the final zero, which the type does not. A text of length 21 gets 40
        // characters because a word of a code table may be longer than its code, and one of length
        // 101 gets 100.
        const std::u16string size = type == RFValueType::string
                                        ? u"(" + ShrIntegerText(std::max<int64_t>(source.length, kWord) - 1) + u")"
                                    : type == RFValueType::decimal ? u"(" + ShrIntegerText(source.scale) + u")"
                                                                   : u"";
        text += u"\r\n\tcolumn=(type=" + std::u16string(rfColumnTypeWord(type)) + size + u" name=" + name +
                u" dbname=\"" + name + u"\"" +
                (source.databaseAlias.empty() ? u"" : rfQuotedAttribute(u"dbalias", source.databaseAlias)) + u")";
    };
    for (const RFPageColumn& column : names()) {
        add(column.name, asKey(column).type, column);
        sort += (sort.empty() ? u"" : u", ") + orderOfLines(column);
    }
    // Sums and single values of decimals stay exact. Averages and counts are numbers, whatever the
    // type of the value was.
    const bool isExact = value().type == RFValueType::decimal && (m_cells == Cells::sums || m_cells == Cells::single);
    add(value().name, isExact ? RFValueType::decimal : RFValueType::number, value());
    // The further columns follow the value as sum and count, in the order in which writeCrosstab()
    // lists their expressions.
    if (m_cells == Cells::averages)
        for (const std::u16string& name : {m_sum, m_count})
            add(name, RFValueType::number, value());
    return text + std::u16string(m_request.source) + u" sort=\"" + sort + u"\")";
}

void CrosstabPage::write() {
    turn();
    // Must follow turn(), because a swap changes the groups, and come before placeColumns(), which
    // measures the labels of these totals.
    m_totalLevels = hasTotals() ? levelsWithTotals() : 0;
    lookAtCells();
    placeColumns();
    m_writer.edge = CVLook::kCellGap;
    m_writer.say(u"crosstab.dynamic=yes grid.lines=4");
    if (m_request.wishes.title.empty()) // the sheet of a workbook bears it, and has no corner that says so
        m_writer.say(rfQuotedAttribute(u"print.documentname", what()));
    writeHeaders();
    // Names repeated from the line above are left out, except in the last of these columns, which
    // tells the lines apart.
    std::u16string sparse;
    for (size_t i = 0; i + 1 < m_rows.size(); ++i)
        sparse += (i == 0 ? u"" : u"~t") + m_columns[i].name;
    for (size_t i = 0; i < m_totalLevels; ++i) {
        // The label is made from the key as the new table has it: a code is already replaced by
        // its word and must not be looked up again.
        const RFPageColumn column = asKey(m_columns[i]);
        const std::u16string number = ShrIntegerText(int64_t(i) + 1);
        writeTotals(u"trailer." + number, m_writer.totalOf(column.name, column.shown()), m_rows[i], u"group " + number);
        m_writer.group(int(i) + 1, column.name, 0, line() * 1.5 + kPadding);
    }
    writeRows();
    if (hasTotals()) {
        writeTotals(u"summary", rfTextLiteral(m_writer.words.grandTotal), m_rows[0], u"all");
        m_writer.band(u"summary", line() + 2 * kPadding);
    }
    writeFooter();
    if (!sparse.empty())
        m_writer.statement(u"sparse(names=\"" + sparse + u"\")");
    writeCrosstab();
    m_writer.table = table();
}

} // namespace

void rfWriteCrosstabPage(RFPageWriter& writer, const RFPageMaterial& request) {
    CrosstabPage(writer, request).write();
}
