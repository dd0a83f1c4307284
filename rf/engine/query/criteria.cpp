// The cells of query mode: what they may hold, and how a text gets there.
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/host/refusal.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/mask/edit_mask.h"
#include "runtime/text/characters.h"
#include "runtime/text/pieces.h"
#include "runtime/text/text.h"
#include "runtime/value/null_code.h"

#include <algorithm>

namespace {

// How many characters of a refused text the message quotes; the rest is cut off.
constexpr size_t kLongestQuote = 80;

// A column without an object has no options to ask, so it is never required. FindRequired relies
// on this when it takes the object's name without a test.
bool isRequired(const RFColumnTable& table, int column) {
    const RFColumnGob* object = table.columns[size_t(column)].object;
    return object && object->options.has(RFDataOption::criteriaRequired);
}

// Whether the text is what the column stores for one of its choices, in a row counted from 0.
bool isChoice(RFInstance& instance, const RFColumnGob& column, int row, std::u16string_view text) {
    // A check box brings its texts in its settings, other columns in their code table. An empty
    // text counts as no choice in either case, so an empty cell is not taken for a value.
    if (const auto* box = column.editAs<RFCheckBoxSettings>())
        return !text.empty() && (text == box->on || text == box->off || text == box->other);
    return !text.empty() && rfWordForCode(instance, column, row, text);
}

// The operation keeps its letters as they were typed, "LIKE" for example, so it is lowered before
// the comparison. Looking at the ending covers "not like" too.
bool isPattern(const RFCriterion& criterion) {
    return ShrLower(criterion.operation).ends_with(u"like");
}

// A telephone number may be typed as it is shown. Its row has the digits alone.
std::u16string withoutMask(RFInstance& instance, const RFColumnGob& column, std::u16string text) {
    // This concerns text columns with an edit mask and no code table. Other texts come back
    // unchanged, and so does one that the mask does not take: it is then compared as it was typed.
    const auto* edit = column.editAs<RFEditMaskSettings>();
    const RFValueType type = instance.columns->columns[size_t(column.column)].type;
    if (!edit || !rfIsText(type) || column.edit.has(RFEditOption::codeTable))
        return text;
    const std::u16string pattern(rfInstanceEvalStringProperty(instance, kFirstRow, edit->mask));
    const auto mask = ShrEditMask::create({.mask = pattern, .type = type}, instance.formats.region());
    return mask && mask->paste(text) ? mask->valueText() : text;
}

} // namespace

// This is 0 also when there are no criteria rows at all, so loops over the rows need no test of
// their own.
int RFQueryMode::rowCount() const {
    RFRowStore* cells = m_instance.columns->criteriaRows();
    return cells ? int(cells->rows(RFBufferKind::primary).size()) : 0;
}

// Nothing comes back for a position outside the cells and for a cell that is null. The store can
// have fewer columns than the table, hence the second look at the column. The result is a view and
// does not own its characters.
std::optional<std::u16string_view> RFQueryMode::text(int row, int column) const {
    RFRowStore* cells = m_instance.columns->criteriaRows();
    if (row < 0 || row >= rowCount() || !m_instance.columns->isColumn(column) ||
        size_t(column) >= cells->columns().size())
        return {};
    const RFValueView cell =
        cells->rows(RFBufferKind::primary)[size_t(row)]->item(column).view(cells->columns()[size_t(column)]);
    return cell.isNull() ? std::nullopt : std::optional(cell.text);
}

// Rows above the first criteria row hold a sort order, which must not be parsed. The cell is read
// anew at each call, because it stores only the text.
std::optional<RFCriterion> RFQueryMode::criterion(int row, int column) const {
    const auto typed = row < firstCriteriaRow() ? std::nullopt : text(row, column);
    return typed ? read(*typed, column) : std::nullopt;
}

// What was chosen from a list is a value, also "Like new" or "In use".
std::optional<RFCriterion> RFQueryMode::read(std::u16string_view typed, int column) const {
    const RFColumnDef& definition = m_instance.columns->columns[size_t(column)];
    // Choices are tried before the grammar, which would read "Like new" as the operation "like"
    // with the value "new". Apart from the null code this is for text columns; a number from a
    // list still goes through the parser.
    const bool isNull = typed == kNullCode;
    if ((isNull || rfIsText(definition.type)) && definition.object &&
        isChoice(m_instance, *definition.object, firstCriteriaRow(), typed))
        return isNull ? RFCriterion{.meansNull = true} : RFCriterion{.values = {std::u16string(typed)}};
    // Numbers in a column with an object are read in the region of its editor, other cells in that
    // of the instance.
    const ShrRegion region = definition.object && rfIsNumeric(definition.type)
                                 ? rfRegionOfEditor(m_instance, kFirstRow, *definition.object, true)
                                 : m_instance.formats.region();
    std::optional<RFCriterion> criterion = rfParseCriterion(typed, definition.type, region, rfDigitsKept(definition));
    // A pattern such as "(55%" is a piece of a text and no complete masked value, so it stays as
    // typed.
    if (criterion && definition.object && !isPattern(*criterion))
        for (std::u16string& value : criterion->values)
            value = withoutMask(m_instance, *definition.object, std::move(value));
    return criterion;
}

// Decides whether a column takes part in criteria and sorting. The visible expression is evaluated
// for the first row, and 0 hides the column; without an expression it is shown, without an object
// it is not. Texts in a hidden column stay in their cells, but they neither count as criteria rows
// nor reach the SQL.
bool RFQueryMode::isShown(int column) const {
    const RFColumnGob* object =
        m_instance.columns->isColumn(column) ? m_instance.columns->columns[size_t(column)].object : nullptr;
    const RFRowPass pass(*m_instance.columns);
    return object && (!object->visible || rfInstanceEvalInteger(m_instance, kFirstRow, object->visible) != 0);
}

int RFQueryMode::CriteriaRowCount() const {
    // The search goes upwards and stops at the last row with a text in a shown column; empty rows
    // above it count as well. If the first criteria row is 1 and row 3 has a text, the result is
    // 4. If nothing stands below the first criteria row, the result is 2, whether or not that row
    // is empty.
    for (int row = rowCount() - 1; row > firstCriteriaRow(); --row)
        for (int column = 1; column < m_instance.columns->count(); ++column)
            if (text(row, column) && isShown(column))
                return row + 1;
    return rowCount() > 0 ? firstCriteriaRow() + 1 : 0;
}

// In query mode
void RFQueryMode::store(std::u16string_view typed, int column, int row) {
    // The text is not checked here and nobody is told of the change; both are up to the caller.
    // That lets loadCriteriaText fill many cells and report them once.
    if (m_instance.columns->isColumn(column))
        m_instance.columns->primary.SetItem(row, column, RFValueView::ofText(typed));
}

// Whether ":name" may stand for an argument or an item of the parent's row. In a column that holds no numbers it may
// also be a plain text.
bool RFQueryMode::mayName(std::u16string_view name, int column) const {
    const auto isIt = [&](std::u16string_view known) { return ShrEqualsIgnoringCase(known, name); };
    // A list of known names, once it is set, decides alone.
    if (knownNames)
        return std::ranges::any_of(*knownNames, isIt);
    const RFColumnTable& table = *m_instance.columns;
    // Without such a list a name passes when a parent can be asked for it or when the column holds
    // no numbers. A numeric column otherwise needs a retrieval argument of that name, since its
    // ":name" goes into the SQL without quotes.
    return parentItem || !rfIsNumeric(table.columns[size_t(column)].type) ||
           std::ranges::any_of(table.arguments, isIt, &RFRetrievalArgument::name);
}

// Reads a text in the region of the column's editor. The check of a cell and the writing of the
// SQL both come here, so a text means the same moment in both places.
std::optional<RFValue> RFQueryMode::momentOf(std::u16string_view text, int column) const {
    const RFColumnDef& definition = m_instance.columns->columns[size_t(column)];
    if (!rfIsDateTime(definition.type) || !definition.object)
        return std::nullopt;
    return rfParseForColumn(definition, text, rfRegionOfEditor(m_instance, kFirstRow, *definition.object, true));
}

// Refuses a mistyped date, which some databases would compare as a text. Words such as "today" may mean something to
// them. So may the beginning of a date, "2020-12", unless the criterion asks for equality.
bool RFQueryMode::hasSoundMoments(const RFCriterion& criterion, int column) const {
    const RFColumnDef& definition = m_instance.columns->columns[size_t(column)];
    if (!rfIsDateTime(definition.type) || !definition.object || isPattern(criterion) || criterion.reference())
        return true;
    // A list compares for equality with each of its values, so it is treated like "=".
    const bool wantsEqual = criterion.isList || criterion.operation == u"=" || criterion.operation == u"<>";
    // With ">=", "2020-12" passes because "2020-12-01" is a date, and "2020" because "2020-01-01"
    // is one. With "=" neither addition is tried. A text without a digit counts as a word and
    // passes in both cases.
    return std::ranges::all_of(criterion.values, [&](const std::u16string& text) {
        const bool isWord = std::ranges::none_of(text, ShrIsDigit);
        return isWord || momentOf(text, column) ||
               (!wantsEqual && (RFValue::parse(text + u"-01", RFValueType::date) ||
                                RFValue::parse(text + u"-01-01", RFValueType::date)));
    });
}

bool RFQueryMode::isAccepted(std::u16string_view typed, int column, int row) const {
    const RFColumnTable& table = *m_instance.columns;
    if (!m_instance.isQueryMode || !table.primary.isRow(row) || !table.isColumn(column))
        return false;
    // The sort row takes its text unread, for the grammar of criteria does not apply to it.
    if (row < firstCriteriaRow())
        return true;
    // A blank text gives no criterion and yet is fine, for it empties the cell. Other texts must
    // parse.
    const std::optional<RFCriterion> parsed = read(typed, column);
    if (!parsed && !ShrTrim(typed).empty())
        return false;
    // A cell that begins with "and" or "or" needs a criterion before it, in reading order. The
    // cells are numbered row by row: with a count of 4, row 2 and column 1 are cell 9, so cells 0
    // to 8 are looked at. Column 0 is no real column and yields nothing.
    const auto hasEarlier = [&] {
        for (int cell = 0; cell < row * table.count() + column; ++cell)
            if (criterion(cell / table.count(), cell % table.count()))
                return true;
        return false;
    };
    if (parsed && !parsed->connector.empty() && !hasEarlier())
        return false;
    if (const auto name = parsed ? parsed->reference() : std::nullopt; name && !mayName(*name, column))
        return false;
    if (parsed && !hasSoundMoments(*parsed, column))
        return false;
    // The new criterion is handed over in place of the stored one, since the text is not in the
    // cell yet. Emptying the cell with the only "=" of a required column is therefore refused.
    return !isRequired(table, column) || !CheckRequired(column, row, parsed);
}

// The criterion as a person would type it, for that is what cells hold: numbers are written as in the region.
std::u16string RFQueryMode::asTyped(std::u16string_view text, int column) const {
    const RFColumnTable& table = *m_instance.columns;
    // loadCriteriaText can come here with a column beyond the last one, when a line has more
    // pieces than the table has columns.
    if (!table.isColumn(column))
        return std::u16string(text);
    const RFColumnDef& definition = table.columns[size_t(column)];
    return rfTranslateCriterion(text, definition.type, rfDigitsKept(definition), rfRegionOfSql(),
                                m_instance.formats.region());
}

// A criterion outlives the order in which a column shows its days, the year, and perhaps the country.
std::u16string RFQueryMode::asKept(std::u16string_view typed, int column) const {
    const RFColumnDef& definition = m_instance.columns->columns[size_t(column)];
    if (!rfIsDateTime(definition.type))
        return rfTranslateCriterion(typed, definition.type, rfDigitsKept(definition), m_instance.formats.region(),
                                    rfRegionOfSql());
    // A null test, a pattern and a text that cannot be read hold no moment to rewrite, so they are
    // kept as typed.
    std::optional<RFCriterion> meant = read(typed, column);
    if (!meant || meant->meansNull || isPattern(*meant))
        return std::u16string(typed);
    // One value that is no moment keeps the whole text as typed, so a list is not left half
    // rewritten.
    for (std::u16string& value : meant->values) {
        const std::optional<RFValue> moment = momentOf(value, column);
        if (!moment || moment->isNull()) // a word that the database knows
            return std::u16string(typed);
        value = moment->view().asText();
    }
    return rfCriterionText(*meant);
}

bool RFQueryMode::SetCriteria(std::u16string_view text, int column, int row) {
    // The translation comes before the check, because the check reads a text in the same form in
    // which the cells hold it.
    const std::u16string typed = asTyped(text, column);
    if (!isAccepted(typed, column, row))
        return false;
    store(typed, column, row);
    rfInstanceRowsChanged(m_instance, {RFRowsChange::itemChanged, row, column});
    return true;
}

// Gives the row, from 0, that breaks the rule for a required column, or nothing when the rule is
// kept. The rule asks for at least one "=", and forbids other comparisons as soon as an "or" is
// among the column's criteria. At changedRow the criterion "instead" is taken for the stored one,
// also when it is empty.
std::optional<int> RFQueryMode::CheckRequired(int column, int changedRow,
                                              const std::optional<RFCriterion>& instead) const {
    bool hasEqual = false, hasOr = false, isFirst = true;
    std::optional<int> otherRow;
    for (int row = firstCriteriaRow(); row < rowCount(); ++row) {
        const std::optional<RFCriterion> cell = row == changedRow ? instead : criterion(row, column);
        if (!cell)
            continue;
        hasEqual |= cell->operation == u"=";
        if (cell->operation != u"=" && !otherRow)
            otherRow = row;
        // Rows are joined by "or" unless a cell says "and". So "=5" above ">3" sets hasOr and
        // gives the row of ">3", while "=5" above "and >3" passes.
        hasOr |= cell->isOr() || (!isFirst && cell->connector.empty());
        isFirst = false;
    }
    // A column without criteria has no other row to name, so the first criteria row is given.
    return hasEqual && !(otherRow && hasOr) ? std::nullopt : std::optional(otherRow.value_or(firstCriteriaRow()));
}

std::optional<RFRequiredItem> RFQueryMode::FindRequired(int fromRow, int fromColumn) const {
    const RFColumnTable& table = *m_instance.columns;
    // The search runs by columns, and column 0 is skipped. Rows are counted from 1 for the caller,
    // from 0 by CheckRequired. A column whose faulty row lies before fromRow is passed over.
    for (int column = std::max(fromColumn, 1); column < table.count(); ++column) {
        const std::optional<int> row = isRequired(table, column) ? CheckRequired(column) : std::nullopt;
        if (row && *row + 1 >= fromRow)
            return RFRequiredItem{*row + 1, column, table.columns[size_t(column)].object->name};
    }
    return {};
}

std::u16string RFQueryMode::criteriaText() const {
    std::u16string all;
    // Counting from 0 takes the sort row along as the first line, if there is one.
    for (int row = 0, count = CriteriaRowCount(); row < count; ++row) {
        all += row > 0 ? u"\r\n" : u"";
        for (int column = 1; column < m_instance.columns->count(); ++column) {
            std::u16string cell = asKept(text(row, column).value_or(u""), column);
            // Tabs and line breaks separate cells and rows in the result, so a cell must not bring
            // its own.
            std::ranges::replace_if(
                cell, [](char16_t c) { return c < u' '; }, u' ');
            all += (column > 1 ? u"\t" : u"") + cell;
        }
    }
    // Separators without a text between them count as no criteria and give an empty text.
    return all.find_first_not_of(u"\t\r\n") == all.npos ? u"" : all;
}

// Texts that are no valid criteria any more are left out.
void RFQueryMode::loadCriteriaText(std::u16string_view all) {
    for (int row = 0; row < rowCount() && !all.empty(); ++row) {
        // Cells are filled in reading order, because one that begins with "and" is accepted only
        // after an earlier criterion is stored. An empty piece leaves its cell as it was.
        std::u16string_view line = ShrTakePiece(all, u'\n');
        for (int column = 1; !line.empty(); ++column)
            if (const std::u16string cell = asTyped(ShrTrim(ShrTakePiece(line, u'\t')), column);
                !cell.empty() && isAccepted(cell, column, row))
                store(cell, column, row);
    }
    m_instance.report->rowsChanged({RFRowsChange::itemChanged});
}

// The heading of the column, or its name.
std::u16string RFQueryMode::titleOf(int column) const {
    const RFColumnDef& definition = m_instance.columns->columns[size_t(column)];
    const std::u16string& name = definition.object ? definition.object->name : definition.name;
    // The heading is the text object called like the column with "_t" behind it. "!" and "?" are
    // answers that stand for no usable text, so the name is taken instead.
    const std::u16string heading = rfInstanceDescribe(m_instance, name + u"_t.text");
    return heading.empty() || heading == u"!" || heading == u"?" ? name : heading;
}

bool RFQueryMode::AcceptCriteriaText(std::u16string text, int column, int row) {
    // The first three are answers to a refusal, the last two are answers of the itemChanging
    // event. The same number means different things in the two, so each result must be compared
    // with its own names.
    enum Answer { refuseQuietly = 1, takeAnyway = 2, dropText = 3, refuseValue = 1, dropValue = 2 };
    RFRowframe& report = *m_instance.report;
    if (!m_instance.isQueryMode || !m_instance.columns->primary.isRow(row) || !m_instance.columns->isColumn(column))
        return false;
    const RFHostObject object(m_instance.columns->columns[size_t(column)], column);
    // Scripts run between here and the storing, and they may change the rows. The count shows
    // whether the row number still means the same row.
    const uint32_t rowChanges = m_instance.columns->rowChanges;
    // The text is captured by reference, so the message quotes it as it stands at the time of the
    // refusal. An answer outside 1 to 3, such as 0, brings up the message.
    const auto refuse = [&] {
        std::u16string words = rfLoadMessage(RFMessage::criterionNotValid);
        if (rfFormHabits(m_instance).refusalsExplain())
            words += u"\n" + titleOf(column) + u": " + text.substr(0, kLongestQuote);
        const int answer = rfAskAboutRefusal(report, words, {row + 1, object.asArgument(), std::u16string_view(text)});
        if (answer < refuseQuietly || answer > dropText)
            rfShowMessage(m_instance, words);
        m_instance.stopIfEnded();
        return answer;
    };

    const std::optional<RFCriterion> meant = read(text, column);
    // A null code that is no choice of this column empties the cell.
    if (ShrEqualsIgnoringCase(text, kNullCode) && !(meant && meant->meansNull))
        text.clear();
    // Such a word alone would be an unfinished criterion; in quotes it becomes a value.
    for (const std::u16string_view word : {u"and", u"or", u"in", u"like"})
        if (ShrEqualsIgnoringCase(text, word))
            text = u'\'' + text + u'\'';
    const RFColumnGob* shown = m_instance.columns->columns[size_t(column)].object;
    const bool isHiddenCode = shown && rfIsUnknownWord(report) && rfWordForCode(m_instance, *shown, row, text);
    if (isHiddenCode || !isAccepted(text, column, row)) {
        const int answer = refuse();
        // Of the answers, takeAnyway goes on with the refused text and dropText with an empty one.
        // Both still pass the itemChanging event below.
        if (answer != takeAnyway && answer != dropText)
            return false;
        if (answer == dropText)
            text.clear();
    }
    // The event is not fired while it is already running, or a script that enters a criterion in
    // it would call itself again.
    const int answer = m_instance.events.isRunning(RFEventCode::itemChanging)
                           ? 0
                           : report.FireEvent(RFEventCode::itemChanging,
                                              {row + 1, object.asArgument(), std::u16string_view(text), column});
    if (answer == refuseValue)
        return refuse() == dropText;
    // With dropValue, or after the rows have changed, the cell keeps its old text, and the entry
    // still counts as done.
    if (answer != dropValue && m_instance.isQueryMode && rowChanges == m_instance.columns->rowChanges) {
        store(text, column, row);
        rfInstanceRowsChanged(m_instance, {RFRowsChange::itemChanged, row, column});
    }
    return true;
}

bool rfAcceptCriteriaText(RFRowframe& report, std::u16string_view text, int column, int row) {
    // Rows are counted from 1 outside and from 0 inside; 0 and less are refused.
    return row > 0 && RFQueryMode::of(report.instance).AcceptCriteriaText(std::u16string(text), column, row - 1);
}

bool rfIsQuerySortRow(const RFInstance& instance, int row) {
    // The mode must be asked first, for the result of find is used without a test.
    return instance.isQueryMode && row == 0 && RFQueryMode::find(instance)->hasSortRow();
}

// A mask would not let people type a comparison.
bool rfInstanceUsesQueryPlainEdit(const RFInstance& instance, const RFColumnGob& column, int row) {
    return instance.isQueryMode && (rfIsQuerySortRow(instance, row) || column.edit.control().hasMask ||
                                    column.options.has(RFDataOption::criteriaOverridesEdit));
}

const RFCodeTable& rfQuerySortChoices() {
    // Each word is its own code, so a sort cell holds the very word that the ORDER BY is later
    // compared with. The table is built once, at the first call.
    static const RFCodeTable choices = [] {
        std::u16string words;
        for (const RFMessage choice : {RFMessage::ascending, RFMessage::descending, RFMessage::notSorted})
            words += rfLoadMessage(choice) + u'\t' + rfLoadMessage(choice) + u'/';
        return RFCodeTable(words);
    }();
    return choices;
}
