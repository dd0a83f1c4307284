#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/data/patience.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "runtime/mask/edit_mask.h"
#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/null_code.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace {

// Spreadsheets paste TRUE and FALSE, which are 1 and 0 in a column of numbers. Nothing for other texts.
std::optional<std::u16string> answerIn(RFValueType type, std::u16string_view text) {
    const std::optional<RFValue> answer = ShrParseAnswer(text, type);
    return answer ? std::optional(answer->view().asText()) : std::nullopt;
}

// Whether the text has this whole number, also with a leading zero.
bool hasNumber(std::u16string_view text, int number) {
    const std::u16string digits = ShrIntegerText(number);
    const auto isDigit = [&](size_t at) { return at < text.size() && ShrIsDigit(text[at]); };
    for (size_t at = text.find(digits); at != text.npos; at = text.find(digits, at + 1)) {
        const bool begins = !isDigit(at - 1) || (text[at - 1] == u'0' && !isDigit(at - 2));
        if (begins && !isDigit(at + digits.size()))
            return true;
    }
    return false;
}

// The date that a spreadsheet stores as a number of days. It counts only if the shown text agrees, because the
// spreadsheet may count from another day, or the cell may hold a plain number.
std::optional<std::u16string> dayIn(RFValueType type, const RFPastedCell& cell) {
    constexpr double kBeyondDays = 3e6;
    if (!cell.value || !rfIsDateTime(type) || type == RFValueType::time || !(std::fabs(*cell.value) < kBeyondDays))
        return std::nullopt;
    constexpr int64_t kSecondsOfDay = 24 * 60 * 60;
    const int64_t seconds = std::llround(*cell.value * kSecondsOfDay), second = seconds % kSecondsOfDay;
    const RFDateTime day =
        RFDateTime::fromDayNumber(RFDateTime::date(1899, 12, 30).dayNumber() + seconds / kSecondsOfDay);
    if (seconds < 0 || !day.hasDate() || !hasNumber(cell.text, day.day) ||
        !(hasNumber(cell.text, day.year()) || hasNumber(cell.text, day.year() % 100)))
        return std::nullopt;
    const RFDateTime time = RFDateTime::time(int(second / 3600), int(second / 60 % 60), int(second % 60));
    return rfDateTimeText(type == RFValueType::date ? day : day.withTimeOf(time));
}

// The number of a cell whose text would be refused or mean another one here, such as "9.95 CHF", or "1.234" for little
// more than one. The spreadsheet tells its value, and the text how much of that people see.
std::optional<std::u16string> toldNumberIn(RFValueType type, const RFPastedCell& cell, const ShrRegion& own) {
    const auto isMeant = [&](const std::optional<std::u16string>& number) {
        if (!number)
            return false;
        const size_t end = std::min(number->find_first_of(u"eE"), number->size());
        const size_t point = std::min(number->find(u'.'), end - 1);
        const double unit = end < number->size() ? rfReadNumber(u"1" + number->substr(end)).value_or(1) : 1;
        const double difference = std::fabs(*rfReadNumber(*number) - *cell.value);
        return difference < 0.51 * unit * std::pow(10, -double(end - 1 - point));
    };
    if (!cell.value || !rfIsNumeric(type) || isMeant(ShrNumberTextStrip(cell.text, own)))
        return std::nullopt;
    std::u16string withoutUnit(cell.text);
    std::erase_if(withoutUnit, [](char16_t c) {
        constexpr std::u16string_view kSigns =
            u"0123456789.,%()+-:/"; // the last two belong to times, days and fractions
        return kSigns.find(c) == kSigns.npos;
    });
    ShrRegion other = own;
    other.decimalPoint = own.decimalPoint == u',' ? u'.' : u',';
    other.thousandsSeparator = own.decimalPoint == u',' ? u',' : u'.';
    for (const std::u16string_view text : {cell.text, std::u16string_view(withoutUnit)})
        for (const ShrRegion& region : {own, other})
            for (std::u16string& number : shrNumbersMeant(text, region)) {
                if (!isMeant(number))
                    continue;
                if (number.find(u'.') < number.npos && number.find_first_of(u"eE") == number.npos) {
                    number.resize(number.find_last_not_of(u'0') + 1); // "2,000" pieces would be doubtful
                    number.resize(number.find_last_not_of(u'.') + 1);
                }
                std::ranges::replace(number, u'.', own.decimalPoint);
                return std::move(number);
            }
    return std::nullopt;
}

// The value of a cell, if it can be found without parsing the text as typed input.
std::optional<std::u16string> plainValueIn(const RFInstance& instance, int column, const RFPastedCell& cell) {
    const RFValueType type = instance.columns->columns[size_t(column)].type;
    if (std::optional<std::u16string> day = dayIn(type, cell))
        return day;
    const std::optional<std::u16string> number = toldNumberIn(type, cell, instance.formats.region());
    return number ? number : answerIn(type, cell.text);
}

// The value of "(040) 123-4567" is its digits alone where a mask shows the other signs.
std::u16string withoutMask(RFInstance& instance, int row, const RFColumnGob& column, std::u16string_view text) {
    const bool isText = rfIsText(instance.columns->columns[size_t(column.column)].type);
    const auto mask = isText ? rfMaskOfItem(instance, row, column) : nullptr;
    if (!mask)
        return std::u16string(text);
    mask->select(0, mask->text().size());
    const bool isMasked = mask->paste(text) && ShrTrim(mask->text()) == ShrTrim(text);
    return isMasked ? mask->valueText() : std::u16string(text);
}

bool isBlock(RFInstance& instance, const RFCellBlock& block, RFPasteTarget target) {
    const int column = instance.columns->currentColumn;
    if (target == RFPasteTarget::cell || (block.isOneCell() && plainValueIn(instance, column, block.corner())))
        return true;
    const bool isText = rfIsText(instance.columns->columns[size_t(column)].type);
    // In a form, an edit field takes several lines, such as an address, as one text.
    return target == RFPasteTarget::line &&
           (block.width() > 1 || (block.height() > 1 && (!isText || rfIsList(instance))));
}

// Fills cells with a block, as often as it goes into them: all of them, or when a value is refused, none.
class Pasting {
public:
    enum class Work { pasting, erasing };
    Pasting(RFRowframeCtrl& control, const RFCellBlock& block, Work work = Work::pasting)
        : m_control(control), m_report(*control.instance().report), m_instance(control.instance()),
          m_table(*m_instance.columns), m_block(block), m_work(work),
          m_patience(m_instance, work == Work::pasting ? u"Pasting" : u"Erasing") {}

    // Adds rows until an area has `leastHeight` rows. False when a value is refused, which is told to the user, or when
    // the user has cancelled.
    bool run(const std::vector<RFSeenCells>& areas, size_t leastHeight, std::u16string_view refusal) {
        const RFCurrentItem start = rfCurrentItem(m_report);
        // One message at the end replaces those for single items.
        const bool wasQuiet = std::exchange(m_instance.isQuiet, true);
        m_instance.lastMessage.clear();
        RFUserChanges& changes = m_instance.states.of<RFUserChanges>();
        changes.beginBlock();
        std::vector<std::vector<Row>> rows; // of all areas, before an accepted value moves them
        for (const RFSeenCells& area : areas)
            rows.push_back(rowsOf(area));
        bool isDone = true;
        for (size_t area = 0; isDone && area < areas.size(); ++area)
            isDone = fillArea(rows[area], areas[area].fields, leastHeight);
        const bool areClosed = isDone && !m_hasOpenItem && m_work == Work::pasting;
        isDone &= !areClosed; // new rows go again
        const std::u16string reason = m_instance.lastMessage;
        if (!isDone)
            rfForgetTypedText(m_report);
        if (changes.endBlock() && !isDone) {
            changes.takeBackLast(m_instance);
            changes.forgetTakenBack();
        }
        if (isDone && rfCurrentRow(m_report) == start.row)
            stepAside(rows, start);
        m_instance.isQuiet = wasQuiet; // hosts may tell by it that the step back ends the block
        rfGoToItem(m_report, start);
        m_instance.stopIfEnded();
        if (areClosed)
            rfShowMessage(m_instance, u"None of these cells can be changed.");
        else if (!isDone && !m_isEnded)
            rfShowMessage(m_instance,
                          (reason.empty() ? u"" : reason + u"\n\n") + rfFormatMessage(refusal, {m_line + 1}));
        else if (isDone && !m_guessedYear.empty())
            rfShowMessage(m_instance, m_guessedYear);
        if (isDone && m_hasOpenItem)
            announce(areas, leastHeight);
        return isDone;
    }

private:
    // A row by its id, because accepting a value may move it, with its former index to find it quickly.
    struct Row {
        int32_t id;
        int index;
    };

    // To another row of the block, if it has one: else there would be no step back.
    void stepAside(const std::vector<std::vector<Row>>& areas, const RFCurrentItem& start) {
        for (const std::vector<Row>& rows : areas)
            for (const Row& row : rows)
                if (const int index = m_table.primary.FindRowById(row.id, row.index);
                    index >= 0 && index + 1 != start.row)
                    return void(rfGoToItem(m_report, {index + 1, start.column, start.object}));
    }

    // Screen readers announce the current item by themselves, but none of the others.
    void announce(const std::vector<RFSeenCells>& areas, size_t leastHeight) const {
        for (const RFSeenCells& area : areas)
            if (const size_t down = std::max(area.rows.size(), leastHeight); down * area.fields.size() > 1)
                m_control.accessible().say(
                    rfWordsForCells(m_work == Work::pasting ? u"Pasted" : u"Erased", down, area.fields.size()));
    }

    std::vector<Row> rowsOf(const RFSeenCells& area) const {
        std::vector<Row> rows;
        for (const int index : area.rows)
            rows.push_back({m_table.primary.row(index).id, index});
        return rows;
    }

    bool fillArea(std::vector<Row>& rows, const std::vector<RFObjectRef>& fields, size_t leastHeight) {
        for (size_t line = 0; line < std::max(rows.size(), leastHeight); ++line) {
            m_line = int(line);
            m_isEnded = !RFPatience::goesOn(++m_rowsDone);
            if (m_isEnded || (line == rows.size() && !addRow(rows)))
                return false;
            for (size_t column = 0; column < fields.size(); ++column)
                if (const std::optional<RFPastedCell> cell = m_block.at(line, column);
                    cell && !fill(rows[line], fields[column], *cell))
                    return false;
        }
        return true;
    }

    // False when the host inserts no row.
    bool addRow(std::vector<Row>& rows) {
        const int row = m_report.InsertRow(0);
        m_instance.stopIfEnded();
        if (row <= 0)
            return false;
        rows.push_back({m_table.primary.row(row - 1).id, row - 1});
        m_instance.states.of<RFUserChanges>().noteNewRow(rows.back().id);
        return true;
    }

    // Computed and protected items stay as they are. False when the text is refused.
    bool fill(const Row& row, const RFObjectRef& field, const RFPastedCell& cell) {
        const int index = m_table.primary.FindRowById(row.id, row.index);
        if (index < 0 || !field || field.get()->kind != RFObjectKind::column)
            return true;
        const auto* column = static_cast<const RFColumnGob*>(field.get());
        const bool isOpen = rfIsOpenColumn(m_report, *column, index + 1);
        m_hasOpenItem |= isOpen;
        const bool isCopiedPassword = m_work == Work::pasting && column->edit.has(RFEditOption::password);
        if (!isOpen || (isCopiedPassword && cell.text.empty())) // see rfCopyCells
            return true;
        const RFCurrentItem item{index + 1, column->column, column};
        rfGoToItem(m_report, item);
        m_instance.stopIfEnded();
        if (rfCurrentItem(m_report) != item)
            return false; // the host keeps the row
        const int number = column->column;
        const std::optional<std::u16string> plain = plainValueIn(m_instance, number, cell);
        if (m_work == Work::erasing && column->edit.control().isChoice)
            rfTypeText(m_report, {}, std::u16string(kNullCode));
        else
            rfWriteText(m_report, plain ? *plain : withoutMask(m_instance, index, *column, cell.text));
        if (!rfAcceptText(m_report))
            return false;
        if (!plain)
            noteGuessedYear(row, number, cell.text);
        return true;
    }

    // Notes a date whose century was guessed, such as 12.05.45, if it lies far in the future. A user who types it sees
    // the result, but not in a pasted block, and it may be a date of birth.
    void noteGuessedYear(const Row& row, int column, std::u16string_view text) {
        const int index = m_table.primary.FindRowById(row.id, row.index);
        if (!m_guessedYear.empty() || index < 0 || !m_table.isColumn(column))
            return;
        const RFValueView value = m_table.primary.item(index, column);
        if (!rfIsDoubtfulYear(value, text))
            return;
        m_guessedYear = rfFormatMessage(u"\"%s\" in line %d is now %s: years of two digits are those from 1950 to "
                                        u"2049.\n\nCtrl+Z takes back what was pasted.",
                                        {text, m_line + 1, rfFormatIsoDate(value.dateTime)});
    }

    RFRowframeCtrl& m_control;
    RFRowframe& m_report;
    RFInstance& m_instance;
    RFColumnTable& m_table;
    const RFCellBlock& m_block;
    const Work m_work;
    const RFPatience m_patience;
    int m_line = 0, m_rowsDone = 0;
    bool m_isEnded = false, m_hasOpenItem = false;
    std::u16string m_guessedYear;
};

// The cells from the corner on, in the order of the columns, and in the rows below. In a form, fields above or below
// the corner's own line do not count.
RFSeenCells cellsFrom(RFInstance& instance, int row, const RFGob& corner, size_t most) {
    const std::vector<RFObjectRef> all = rfFieldsInOrder(instance, row);
    RFSeenCells cells;
    for (int below = row; below < instance.report->RowCount() && cells.rows.size() < most; ++below)
        if (rfTreeIsRowShown(instance, below))
            cells.rows.push_back(below);
    const RFRowPass pass(*instance.columns);
    const CVRect place = rfDefinedRect(instance, corner, row);
    const auto isBeside = [&](const RFObjectRef& field) {
        const CVRect other = rfDefinedRect(instance, *field.get(), row);
        return rfIsGrid(instance.presentation) || (other.top < place.bottom && place.top < other.bottom);
    };
    std::copy_if(std::ranges::find(all, &corner, &RFObjectRef::get), all.end(), std::back_inserter(cells.fields),
                 isBeside);
    return cells;
}

std::vector<RFSeenCells> markedCells(RFInstance& instance) {
    std::vector<RFSeenCells> areas;
    for (const RFCellRange& range : rfRendererOf(instance).marks.cells)
        areas.push_back(rfSeenCells(instance, range));
    std::erase_if(areas, [](const RFSeenCells& area) { return area.fields.empty() || area.rows.empty(); });
    return areas;
}

std::vector<int32_t> idsOf(const RFInstance& instance, const std::vector<RFSeenCells>& areas) {
    const RFDataBuffer& rows = instance.columns->primary;
    std::vector<int32_t> ids;
    for (const RFSeenCells& area : areas)
        for (const int row : area.rows)
            ids.push_back(rows.isRow(row) ? rows.row(row).id : 0);
    return ids;
}

// Marked cells can be pasted into and erased, even if the current item cannot be edited.
bool mayFillCells(RFRowframeCtrl& control) {
    const RFInstance& instance = control.instance();
    return (rfCellAtHand(control) || !control.marks().cells.empty()) && !instance.isQueryMode &&
           !instance.units.isPreview && !instance.report->settings.isReadOnly;
}

} // namespace

bool rfPasteCells(RFRowframeCtrl& control, const RFCellBlock& block, RFPasteTarget target) {
    RFInstance& instance = control.instance();
    RFRowframe& report = *instance.report;
    if (!mayFillCells(control) || !rfFormHabits(instance).cellsArePasted() || !isBlock(instance, block, target))
        return false;
    if (!rfAcceptText(report))
        return true;
    constexpr std::u16string_view kRefusal = u"Line %d of the copied cells is refused. Nothing was pasted.";
    const std::vector<RFSeenCells> marked = markedCells(instance);
    const bool fillsMarks = !marked.empty() && std::ranges::all_of(marked, [&](const RFSeenCells& area) {
        return area.rows.size() % block.height() == 0 && area.fields.size() % block.width() == 0;
    });
    const RFObjectRef corner =
        marked.empty() ? control.marks().watch(rfCellAtHand(control)) : marked.back().fields.front();
    const int row = marked.empty() ? instance.columns->currentRow : marked.back().rows.front();
    rfClearCellSelection(instance);
    if (fillsMarks)
        return Pasting(control, block).run(marked, 0, kRefusal), true;
    if (!corner)
        return true;
    RFSeenCells cells = cellsFrom(instance, row, *corner.get(), block.height());
    // Cards that fill the window take one line only, because the next card is not visible.
    const bool isCard = !rfIsList(instance) && instance.view.firstRow == instance.view.lastRow;
    const size_t down = isCard ? 1 : control.buttonFor(RFButtonAction::appendRow) ? block.height() : cells.rows.size();
    if (block.width() > cells.fields.size() || block.height() > down) {
        rfShowMessage(instance, rfFormatMessage(u"The copied cells, %d down and %d across, have no room from here on.",
                                                {int(block.height()), int(block.width())}));
        return true;
    }
    cells.fields.resize(block.width());
    Pasting(control, block).run({cells}, block.height(), kRefusal);
    return true;
}

bool rfEraseCells(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    const std::vector<RFSeenCells> marked = markedCells(instance);
    if (marked.empty() || !mayFillCells(control) || !rfFormHabits(instance).markedCellsAreErased())
        return false;
    if (!rfAcceptText(*instance.report))
        return true;
    const std::vector<RFCellRange> ranges = control.marks().cells;
    const std::vector<int32_t> rows = idsOf(instance, marked);
    Pasting(control, RFCellBlock::blank(), Pasting::Work::erasing)
        .run(marked, 0, u"Line %d of the marked cells cannot be empty. Nothing was erased.");
    const bool haveMoved = idsOf(instance, marked) != rows; // with their groups: others would be marked
    haveMoved ? rfClearCellSelection(instance) : rfSetCellSelection(instance, ranges);
    return true;
}
