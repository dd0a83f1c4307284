// Columns side by side: a table or a grid, with groups and their totals, or a tree.
#include "rf/engine/objects/alignment.h"
#include "rf/gen/pages/layouts.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kPadding = CVLook::kRowPadding, kGap = CVLook::kColumnGap, kWidestGap = CVLook::kWidestColumnGap;
constexpr double kLongestWords[] = {130, 80}; // width of words that are not broken; links may have no blank at all
constexpr std::u16string_view kGrows = u" height.autosize=yes";

// Orientation, font size and wrapping, tried in this order until all columns fit. The font never gets too small to
// read.
struct Fit {
    bool isLandscape;
    int points;
    // Width of a column of texts per square root of its full width: long texts are wrapped more than short ones.
    double room;
    double longestWord = kLongestWords[0];
    double widest = INT_MAX; // column of texts
};
constexpr double kAllRoom = 100;
constexpr double kLeastScale = 0.75; // of a grid on paper, whose letters shall be read
constexpr Fit kFits[] = {{false, 9, kAllRoom}, {false, 9, 12}, {true, 9, kAllRoom}, {true, 9, 9},
                         {true, 8, 8},         {true, 7, 7},   {true, 7, 5}};

struct Column : RFPageColumn {
    double values = 0, word = 0; // width of the widest value and word in the usual font size
    double x = 0, width = 0;
    double names = 0; // the part of `width` for the names of a tree's groups, beside which totals begin
};

class TablePage {
public:
    TablePage(RFPageWriter& writer, const RFPageMaterial& request);

    void write();

private:
    RFLettering letters(bool isBold = false) const { return m_writer.letters(m_fit.points, isBold); }
    double line() const { return letters().lineHeight(); }
    RFPageLook look(bool isBold = false, RFSide side = RFSide::begin) const {
        return {double(m_fit.points), isBold, side};
    }
    static RFSide sideOf(const Column& column) {
        return column.alignment == RFAlignment::right    ? RFSide::right
               : column.alignment == RFAlignment::center ? RFSide::centre
                                                         : RFSide::begin;
    }
    bool isInRows(const Column& column) const { return column.groupLevel == 0; }
    // Hidden, so that the others take its place. A grid sees to that itself.
    bool isGone(const Column& column) const { return column.isHidden && !m_isGrid; }

    double widthOfValues(const Column&) const;
    double gapOf(const Fit&) const;
    double widthOf(const Column&, const Fit&) const;
    double widthOfAll(const Fit&) const;
    double lackingForNames(const Fit&) const;
    double widthOfHeading(const Column&) const;
    double lackingForOthers(const Column&) const;
    void chooseFit();
    Fit fitOnScreen(double longestWord);
    int placeColumns(const Fit&);                                 // returns the number of sheets
    double indentOf(int level) const { return 12 * (level + 1); } // of a tree's level, behind its buttons

    void writeHeader();
    void writeRows();
    void writeGroup(const Column& column);
    void writeTotals(std::u16string_view band, std::u16string_view range, double y);
    void writeTotalsWithLabel(std::u16string_view band, std::u16string_view range, std::u16string_view label,
                              double left);
    void writeSummary();
    void writeFooterOfGrid();
    double firstTotal() const;
    // The first column in the rows. In a grid it also shows the names of groups and the labels of totals.
    const Column& firstColumn() const { return m_columns[std::min(size_t(m_levels), m_columns.size() - 1)]; }
    // In a grid, objects cannot be wider than their column. If the first column has a total, names of groups stand
    // above it.
    bool namesStandAbove() const { return m_isGrid && firstColumn().hasTotal(); }

    RFPageWriter& m_writer;
    const RFPageMaterial& m_request;
    const bool m_isGrid, m_isTree;
    std::vector<Column> m_columns;
    std::vector<Column> m_repeated; // copies of the first column, which begin each further sheet
    int m_levels = 0;               // of groups
    // The second: some totals of groups do not repeat the group's name.
    bool m_hasTotals = false, m_hasPlainTotals = false;
    Fit m_fit = kFits[0];
    double m_width = 0;
};

TablePage::TablePage(RFPageWriter& writer, const RFPageMaterial& request)
    : m_writer(writer), m_request(request),
      m_isGrid(request.presentation == RFPresentation::grid || request.presentation == RFPresentation::treeGrid),
      m_isTree(request.presentation == RFPresentation::tree || request.presentation == RFPresentation::treeGrid) {
    for (const RFPageColumn& known : request.columns) {
        Column& column = m_columns.emplace_back(known);
        m_hasTotals |= column.hasTotal();
        m_levels = std::max(m_levels, column.groupLevel);
    }
    // Columns of groups come first, in the order of their levels.
    std::ranges::stable_sort(m_columns, {},
                             [](const Column& column) { return column.groupLevel == 0 ? INT_MAX : column.groupLevel; });
    // A tree in a grid shows the names of groups in the first column, whose heading therefore names them all.
    for (size_t level = size_t(m_levels); m_isGrid && m_isTree && size_t(m_levels) < m_columns.size() && level-- > 0;)
        m_columns[size_t(m_levels)].heading.insert(0, m_columns[level].heading + u" / ");
    for (Column& column : m_columns) {
        column.values = widthOfValues(column);
        if (m_isGrid && &column == &firstColumn()) // which has the label of totals, and below them the number of rows
            column.values = std::max(
                {column.values, writer.letters(kFooterPoints).widthOf(rfWithNumbers(writer.words.rows, u"10000")),
                 m_hasTotals ? writer.letters(kUsualPoints, true).widthOf(writer.words.total) + 1 : 0});
        for (const std::u16string& text : column.widestTexts)
            column.word = std::max(column.word, writer.letters(kUsualPoints).widestWordOf(text));
    }
}

// Names of groups have a line of their own and need no width. But the label of the totals may have only the width of
// this column.
double TablePage::widthOfValues(const Column& column) const {
    const RFLettering plain = m_writer.letters(kUsualPoints), bold = m_writer.letters(kUsualPoints, true);
    const bool isLabelled = column.groupLevel == m_levels && m_hasTotals && size_t(m_levels) < m_columns.size() &&
                            m_columns[size_t(m_levels)].hasTotal();
    if (column.groupLevel > 0 && (!isLabelled || m_isTree))
        return 0;
    double widest = column.ownWidth;
    for (const std::u16string& text : column.widestTexts)
        widest = std::max(widest, column.groupLevel > 0 ? bold.widthOf(m_writer.totalOf(text)) : plain.widthOf(text));
    return std::max(widest, bold.widthOf(column.total));
}

double TablePage::gapOf(const Fit& fit) const {
    return m_isGrid ? CVLook::kCellGap : kGap * fit.points / kUsualPoints;
}

double TablePage::widthOf(const Column& column, const Fit& fit) const {
    if (isGone(column) || (!m_isGrid && column.wishedWidth > 0))
        return isGone(column) ? 0 : column.wishedWidth;
    const RFLettering bold = m_writer.letters(fit.points, true);
    const int mostLines = fit.points == kUsualPoints ? 2 : 3;
    const double values = column.values * fit.points / kUsualPoints;
    const bool mayWrap = rfIsText(column.type) && !column.isBytes;
    const double word = std::min(column.word, fit.longestWord) * fit.points / kUsualPoints;
    const double wrapped = std::min({values, fit.room * std::sqrt(values), fit.widest});
    double width = std::max(mayWrap ? std::max(wrapped, word) : values, bold.widestWordOf(column.heading) + 2);
    while (bold.linesOf(column.heading, width) > mostLines)
        width += 1;
    return width;
}

double TablePage::widthOfAll(const Fit& fit) const {
    double width = m_isTree ? indentOf(m_levels + 1) : 0;
    for (const Column& column : m_columns)
        width += (m_isTree && !isInRows(column)) || isGone(column) ? 0 : widthOf(column, fit) + gapOf(fit);
    return width - gapOf(fit);
}

// The width that the first column lacks for the names of a tree's groups, which stand on one line with the totals or,
// in a grid, in the first column.
double TablePage::lackingForNames(const Fit& fit) const {
    if (!m_isTree || !(m_hasTotals || m_isGrid))
        return 0;
    const RFLettering bold = m_writer.letters(fit.points, true);
    double names = bold.widthOf(m_writer.words.grandTotal), firstTotal = indentOf(m_levels + 1);
    for (const Column& column : m_columns)
        if (!isInRows(column))
            for (const std::u16string& text : column.widestTexts)
                names = std::max(names, indentOf(column.groupLevel) + bold.widthOf(text));
    const size_t last = m_isGrid ? std::min(size_t(m_levels) + 1, m_columns.size()) : m_columns.size();
    for (size_t i = size_t(m_levels); i < last && (m_isGrid || !m_columns[i].hasTotal()); ++i)
        firstTotal += widthOf(m_columns[i], fit) + gapOf(fit);
    return std::max(names + kGap - firstTotal, 0.0);
}

// In a grid with a tree, the heading of the first column begins at the edge, but its values begin behind the lines of
// the tree.
double TablePage::widthOfHeading(const Column& column) const {
    return column.width + (m_isGrid && m_isTree && &column == m_columns.data() + m_levels ? column.x : 0);
}

// The width that a column lacks for longer values than those of today: people may type them into a grid, and other
// arguments bring other rows.
double TablePage::lackingForOthers(const Column& column) const {
    constexpr size_t kUsualLetters = 16, kLongestCode = 4;
    const bool mayGrow = m_isGrid ? column.isEdited : m_request.hasArguments && isInRows(column);
    if (!mayGrow || column.isBytes || column.ownWidth + column.wishedWidth > 0 || isGone(column) ||
        !column.words.empty())
        return 0;
    // Including the final zero; 0: unlimited.
    const size_t length = m_request.rows.columns[size_t(column.number)].length;
    const size_t count = length > 1 ? std::min(length - 1, kUsualLetters) : kUsualLetters;
    if (rfIsText(column.type) && count <= kLongestCode) // codes such as EUR have capitals, and must not wrap
        return std::max(letters().widthOf(std::u16string(count, u'M')) - column.width, 0.0);
    const std::u16string text = rfIsText(column.type) ? std::u16string(count, u'n')
                                : column.isNumber()   ? column.usualNumber()
                                                      : u"";
    return std::max(letters().widthOf(text) - column.width, 0.0);
}

// Chooses the fit with the fewest sheets, and then as much width for texts as these sheets allow.
void TablePage::chooseFit() {
    int fewest = INT_MAX;
    Fit best = kFits[0];
    for (const double longestWord : kLongestWords)
        for (Fit fit : kFits) {
            if (m_isGrid && fit.points < kUsualPoints) // a window scrolls
                continue;
            fit.longestWord = longestWord;
            const int sheets = fewest > 1 ? placeColumns(fit) : INT_MAX;
            best = sheets < fewest ? fit : best;
            fewest = std::min(sheets, fewest);
        }
    const bool isWideGrid = m_isGrid && fewest > 1;
    if (isWideGrid)
        best = fitOnScreen(best.longestWord);
    for (Fit wider = best; wider.room < kAllRoom && placeColumns(wider) <= fewest; wider.room *= 1.03)
        best = wider;
    const int sheets = placeColumns(best);
    m_writer.sheetsAcross = m_isGrid ? 1 : sheets;
    if (const double scale = m_writer.room() / (m_width + gapOf(best)); isWideGrid && scale >= kLeastScale)
        m_writer.percentOnPaper = int(scale * 100);
}

// Only the longest texts are wrapped, so that most rows have one line.
Fit TablePage::fitOnScreen(double longestWord) {
    Fit fit{true, kUsualPoints, kAllRoom, longestWord, 60};
    for (Fit wider = fit; wider.widest < CVLook::kScreenWidth; wider.widest *= 1.03) {
        placeColumns(wider);
        if (m_width > CVLook::kScreenWidth)
            break;
        fit = wider;
    }
    return fit;
}

// Columns that do not fit are placed on further sheets, each of which begins with a copy of the first column.
int TablePage::placeColumns(const Fit& fit) {
    m_fit = fit;
    m_writer.turn(fit.isLandscape);
    m_repeated.clear();
    const double room = m_writer.room();
    const double free = std::max(room - widthOfAll(m_fit), 0.0), forNames = std::min(lackingForNames(m_fit), free);
    const double spare = (free - forNames) / double(m_columns.size());
    const double more = m_isGrid ? 0 : std::min(spare, kWidestGap - kGap), gap = gapOf(m_fit) + more;
    const double begin = m_isTree ? indentOf(m_levels + 1) : 0;
    double x = begin, end = room, wanted = 0;
    for (Column& column : m_columns) {
        column.width = widthOf(column, m_fit);
        wanted += lackingForOthers(column);
    }
    // Share of the wanted width that is free.
    const double forOthers = std::min(1.0, (free - forNames) / std::max(wanted, 1.0));
    int sheets = 1;
    for (Column& column : m_columns) {
        column.width += forOthers * lackingForOthers(column);
        if (m_isTree && !isInRows(column)) {
            column.x = indentOf(column.groupLevel);
            continue;
        }
        if (&column == m_columns.data() + m_levels) {
            column.width += forNames;
            column.names = column.hasTotal() && !m_isGrid ? forNames : 0;
        }
        if (x + column.width > end + 0.5) {
            x = m_isGrid ? x : m_writer.sheetWidth() * sheets; // in a grid, the columns always touch
            end = x + room;
            ++sheets;
            if (!m_isGrid) {
                m_repeated.push_back(m_columns[std::min(size_t(m_levels), m_columns.size() - 1)]);
                m_repeated.back().x = x;
                x += m_repeated.back().width + gap;
            }
        }
        column.x = x;
        if (isGone(column))
            continue;
        x += column.width + gap;
        m_width = x - gap;
        if (column.wishedWidth > 0)
            continue;
        if (column.alignment == RFAlignment::right && column.x > begin) { // room for more digits than there are today
            column.x -= more;
            column.width += more;
        }
        // A heading that is only a little too wide gets the missing width from the gap. Otherwise rounding would decide
        // whether it is wrapped.
        constexpr double kNearly = 3;
        const double lacking = letters(true).widthOf(column.heading) + 1 - column.width;
        if (lacking > 0 && lacking < kNearly) {
            column.width += lacking;
            if (m_isGrid) // whose columns stand side by side
                x += lacking, m_width += lacking;
            else if (column.alignment == RFAlignment::right)
                column.x -= lacking;
        }
    }
    return sheets;
}

void TablePage::writeHeader() {
    const RFLettering bold = letters(true);
    double top = RFPageWriter::kEdge;
    if (!m_request.wishes.title.empty()) // in the header of a grid, it would be no wider than a column
        top = m_writer.title(m_isGrid ? u"foreground" : u"header", m_request.wishes.title);
    int lines = 1;
    for (const Column& column : m_columns)
        lines = isGone(column) ? lines : std::max(lines, bold.linesOf(column.heading, widthOfHeading(column)));
    const double bottom = top + lines * bold.lineHeight();
    const auto writeHeading = [&](const Column& column, std::u16string_view name) {
        const double width = widthOfHeading(column);
        const int count = isGone(column) ? 1 : bold.linesOf(column.heading, width);
        const double height = bold.lineHeight() + (count - 1) * bold.pitch();
        if (!column.heading.empty())
            m_writer.text(u"header", column.heading,
                          {column.x + column.width - width, bottom - height, width, height + 1},
                          look(true, isInRows(column) ? sideOf(column) : RFSide::begin), name);
    };
    for (const Column& column : m_columns)
        if (!m_isTree || isInRows(column))
            writeHeading(column, u" name=" + column.name + (isGone(column) ? u"_t visible=\"0\"" : u"_t"));
    for (const Column& column : m_repeated)
        writeHeading(column, std::u16string(RFPageWriter::kOnFurtherSheets));
    if (!m_isGrid)
        m_writer.rule(u"header", 0, m_width, bottom + kPadding + 1, CVLook::kHeadingRule);
    m_writer.band(u"header", bottom + kPadding + 1 + CVLook::kBelowRule);
}

void TablePage::writeRows() {
    int stop = 0;
    for (const Column& column : m_columns) {
        if (!isInRows(column))
            continue;
        // All values can grow, so that their lines stay at the same height.
        std::u16string more = u" name=" + column.name + std::u16string(kGrows);
        if (column.isEdited)
            more += u" tabsequence=" + ShrIntegerText(stop += 10);
        m_writer.column(u"detail", column, {column.x, kPadding, column.width, line()}, look(false, sideOf(column)),
                        more);
    }
    for (const Column& column : m_repeated)
        m_writer.column(u"detail", column, {column.x, kPadding, column.width, line()}, look(false, sideOf(column)),
                        std::u16string(kGrows).append(RFPageWriter::kOnFurtherSheets));
    if (!m_isGrid && !m_isTree && size_t(m_levels) < m_columns.size())
        m_writer.rule(u"detail", m_columns[size_t(m_levels)].x, m_width, 0, CVLook::kRowRule, true);
    m_writer.band(u"detail", line() + 2 * kPadding, kGrows);
}

void TablePage::writeTotals(std::u16string_view band, std::u16string_view range, double y) {
    for (const Column& column : m_columns)
        if (column.hasTotal())
            m_writer.compute(band, u"sum(" + column.name + u" for " + std::u16string(range) + u")",
                             {column.x + column.names, y, column.width - column.names, line()},
                             look(true, RFSide::right),
                             rfFormatAttribute(column.formatOfTotal()) + std::u16string(kGrows) +
                                 (y > kPadding ? u" slideup=allabove" : u""));
}

double TablePage::firstTotal() const {
    double first = m_width;
    for (const Column& column : m_columns)
        if (column.hasTotal())
            first = std::min(first, column.x + column.names);
    return first;
}

void TablePage::writeTotalsWithLabel(std::u16string_view band, std::u16string_view range, std::u16string_view label,
                                     double left) {
    m_writer.rule(band, left, m_width, 0, 0.5);
    const double end = m_isGrid ? firstColumn().x + firstColumn().width : firstTotal() - 2;
    m_writer.compute(band, label, {left, kPadding, std::max(end - left, 40.0), line()}, look(true), kGrows);
    writeTotals(band, range, kPadding + (namesStandAbove() ? line() : 0));
}

// Isolates a value that is written from right to left, so that it keeps its own order between the words.
static std::u16string amongWords(const RFPageColumn& column) {
    const std::u16string value = u"lookupdisplay(" + column.name + u")";
    return column.isFromRight ? u"'\u2068' + " + value + u" + '\u2069'" : value;
}

void TablePage::writeGroup(const Column& column) {
    const std::u16string number = ShrIntegerText(column.groupLevel), header = u"header." + number;
    double widest = 0;
    for (const std::u16string& text : column.widestTexts)
        widest = std::max(widest, letters(true).widthOf(text));
    // In a tree, totals stand beside the group's name, or below it if there is no room.
    const bool hasRoom = m_isGrid ? !namesStandAbove() : column.x + widest < firstTotal();
    const bool hasTotalsBeside = m_isTree && m_hasTotals && hasRoom;
    const double right = m_isGrid          ? firstColumn().x + firstColumn().width
                         : hasTotalsBeside ? firstTotal() - 2
                                           : std::min(std::max(m_width, column.x + widest + 2), m_writer.room());
    Column heading = column;
    heading.format = column.formatWithNull();
    m_writer.column(header, heading, {column.x, kPadding, std::max(right - column.x, 40.0), line()}, look(true),
                    u" name=" + column.name + std::u16string(kGrows));
    double trailer = m_isTree ? 0 : line() / 2, below = 0; // air before the next group
    if (m_hasTotals && m_isTree) {
        below = hasTotalsBeside ? 0 : line();
        writeTotals(header, u"group " + number, kPadding + below);
    } else if (m_hasTotals) {
        // The label of the totals does not repeat a long name.
        const double room = firstTotal() - column.x - 2;
        const bool isLong = std::ranges::any_of(column.widestTexts, [&](const std::u16string& text) {
            return letters(true).linesOf(m_writer.totalOf(text), room) > 2;
        });
        m_hasPlainTotals |= isLong;
        writeTotalsWithLabel(
            u"trailer." + number, u"group " + number,
            isLong ? rfTextLiteral(m_writer.words.total) : m_writer.totalOf(column.name, amongWords(column)), column.x);
        trailer = kPadding + 2 * line();
    }
    m_writer.group(column.groupLevel, column.name, line() + below + 2 * kPadding, trailer,
                   rfOrderOfGroups(m_request, column));
}

void TablePage::writeSummary() {
    if (!m_hasTotals || (m_levels == 0 && m_request.wishes.totals.empty()))
        return;
    writeTotalsWithLabel(
        u"summary", u"all",
        rfTextLiteral(m_levels > 1 || m_hasPlainTotals ? m_writer.words.grandTotal : m_writer.words.total), 0);
    m_writer.band(u"summary", kPadding + (namesStandAbove() ? 3 : 2) * line());
}

// While people type what they look for, there are no rows to be counted.
static std::u16string countOfRows(const ShrPageWords& words) {
    const std::u16string number = u"string(rowcount())";
    const std::u16string count = words.language == u"en"
                                     ? number + u" + if(rowcount() = 1, ' row', ' rows')"
                                     : rfWithNumbers(rfTextLiteral(words.rows), u"' + " + number + u" + '");
    return u"if(describe('rowframe.querymode') = 'yes', '', " + count + u")";
}

// In a grid, a text is no wider than its column. The number of rows stands in the first that has room for it, and the
// page number in the last other one that has; a short one needs less. Without another column, it stands below.
void TablePage::writeFooterOfGrid() {
    const RFLettering small = m_writer.letters(kFooterPoints);
    const double height = small.lineHeight();
    const auto withRoom = [&](double width, const Column* other) {
        std::vector<const Column*> found;
        for (const Column& column : m_columns)
            if (isInRows(column) && !column.isHidden && &column != other && column.width >= width)
                found.push_back(&column);
        return found;
    };
    const std::vector<const Column*> forRows =
        withRoom(small.widthOf(rfWithNumbers(m_writer.words.rows, u"10000")), nullptr);
    const Column* const ofRows = forRows.empty() ? nullptr : forRows.front();
    std::vector<const Column*> forPages = withRoom(m_writer.widthOfPageNumber(), ofRows);
    if (forPages.empty())
        forPages = withRoom(small.widthOf(u"10/10"), ofRows);
    const Column* const ofPages =
        forPages.empty() ? &*std::ranges::max_element(m_columns, {}, &Column::width) : forPages.back();
    if (ofRows)
        m_writer.compute(u"footer", countOfRows(m_writer.words), {ofRows->x, height, ofRows->width, height},
                         {kFooterPoints, false, RFSide::begin, true});
    const double below = ofRows == ofPages ? 2 * height : height; // a window shows the number of rows alone
    m_writer.pageNumber({ofPages->x, below, ofPages->width, height}, RFSide::end);
    m_writer.band(u"footer", below + height + 1);
}

void TablePage::write() {
    if (m_isGrid) { // it places its columns itself
        m_writer.edge = CVLook::kCellGap;
        m_writer.say(u"grid.lines=4");
    } else {
        m_writer.say(u"grid.lines=1"); // nor frames around what can be edited
    }
    chooseFit();
    m_writer.mirroredWidth = m_isGrid ? m_width : std::max(m_width, m_writer.room());
    m_writer.isTurnedWhole = m_isTree && m_writer.isFromRight;
    if (m_isTree) // all levels expanded, because the page may be printed
        m_writer.statement(u"tree(type=1 showconnectlines=yes showleafnodeconnectlines=yes indent=423 "
                           u"defaultexpandtolevel=" +
                           ShrIntegerText(m_levels + 1) + (m_writer.isFromRight ? u" rtollayout=yes)" : u")"));
    writeHeader();
    for (const Column& column : m_columns)
        if (!isInRows(column))
            writeGroup(column);
    writeRows();
    writeSummary();
    if (!m_isGrid) {
        m_writer.band(u"footer", m_writer.footer(m_width));
        return;
    }
    writeFooterOfGrid();
}

} // namespace

void rfWriteTablePage(RFPageWriter& writer, const RFPageMaterial& request) {
    TablePage(writer, request).write();
}
