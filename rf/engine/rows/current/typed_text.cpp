#include "rf/engine/rows/current/typed_text.h"

#include "platform/richtext/rtf.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/host/refusal.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/refusal_hint.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/current/validation_message.h"
#include "rf/engine/rows/operations/joined_items.h"
#include "rf/engine/rows/operations/required_item.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/engine/rows/store/items.h"
#include "rf/engine/rows/totals/group_order.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/null_code.h"

#include <algorithm>
#include <atomic>
#include <set>
#include <utility>
#include <vector>

namespace {

constexpr std::u16string_view kQuotedPassword = u"***";
constexpr size_t kLongestQuote = 80;
const std::u16string kSharedHint = u"\nSeveral entries are called so. Choose one in the list.";

// What a host may answer when an item is about to change, and when a text was refused.
enum ChangeAnswer { kRefuseValue = 1, kDropValue = 2 };
enum RefusalAnswer { kRefuseQuietly = 1, kTakeAnyway = 2, kDropText = 3 };

// Whether a rule reads what was typed as a date, or as something else.
bool readsTypedText(const RFExprNode& rule, bool asDate) {
    const bool isDate = rule.type == RFExprType::date || rule.type == RFExprType::time;
    return std::ranges::any_of(rule.operands, [&](const auto& operand) {
        return operand &&
               (operand->operation->name == u"GETTEXT" ? isDate == asDate : readsTypedText(*operand, asDate));
    });
}

// A rule like "date(gettext()) <= today()" is about dates alone. It is never true of an emptied item, but is not meant
// for one.
bool isAboutDates(const RFPropertyExpr& rule) {
    return rule.tree && readsTypedText(*rule.tree, true) && !readsTypedText(*rule.tree, false);
}

struct ToldYears {
    std::set<int> columns;
};

// The way of one text into its item. Every event on it may change the rows and the definition, so nothing of them is
// held across one.
class Acceptance {
public:
    Acceptance(RFRowframe& report, const RFColumnGob& object, RFAcceptance purpose)
        : m_report(report), m_instance(report.instance), m_table(*m_instance.columns), m_object(&object),
          m_typed(m_table.typed), m_row(rfCurrentRow(report)), m_column(object.column),
          m_rowChanges(m_table.rowChanges), m_purpose(purpose), m_isPassword(object.edit.has(RFEditOption::password)),
          m_isUnknownWord(rfIsUnknownWord(report)), m_text(rfCurrentText(report)),
          m_outerText(std::exchange(m_instance.textBeingChecked, &m_checkedText)) {
        m_isEmptied = m_typed && m_text && m_text->empty() && isEmptiedToNull(object);
        if (m_text && (ShrEqualsIgnoringCase(*m_text, kNullCode) || isNoneOfList(object) || m_isEmptied))
            m_text.reset();
        m_checkedText = m_text.value_or(u"");
        if (m_typed && (object.edit.control().hasMask || rfFormHabits(m_instance).refusalsExplain()))
            m_seenText = m_typed->text;
    }
    ~Acceptance() { m_instance.textBeingChecked = m_outerText; }

    bool run(const RFColumnGob& object) {
        if (!m_typed)
            return accept(object);
        const RFHeardChange heard(m_instance, m_row - 1, m_column);
        const bool isAccepted = accept(object);
        if (std::optional<RFItemChange> change = heard.outcome())
            note(std::move(*change));
        return isAccepted;
    }

private:
    bool accept(const RFColumnGob& object) {
        const bool isRequired = rfRefusesNull(object, definition().values);
        if (!m_table.typed)
            return !isRequired || mayBePassed(object) || refuse(RFMessage::valueRequired) >= kTakeAnyway;

        const bool isShared = rfFormHabits(m_instance).refusalsExplain() && !m_typed->code &&
                              rfIsSharedWord(m_instance, object, m_row - 1, m_typed->text);
        const std::optional<RFValue> value = isShared ? std::nullopt : convert();
        const bool isEmpty = value && (value->isNull() || (m_text && m_text->empty()));
        const bool isMissing = isRequired && isEmpty;
        if (isMissing && leavesItem(object))
            return drop();
        const RFMessage message = isMissing ? RFMessage::valueRequired
                                  : value   ? check(object, *value, isEmpty)
                                            : whyNoValue(object, isShared);
        if (message != RFMessage::none) {
            const bool isOffered = value && !isNoCode(object, *value) && !isUnknownWord(object, *value);
            const int answer = refuse(message, isShared ? kSharedHint : isOffered ? std::u16string() : hint(object));
            if (answer == kDropText)
                return drop();
            if (answer != kTakeAnyway || !value)
                return false;
            if (isMissing) // no answer makes null a value of such an item
                return drop();
        }
        if (isGone())
            return drop();
        m_isTypedAgain = isItem(*value);
        if (m_isTypedAgain)
            insist();
        return m_isTypedAgain ? drop() : change(*value);
    }

    // Somebody else has changed the item, too. Who types the same once more has seen that, and wants it to be saved.
    void insist() {
        const RFRow& row = m_table.primary.row(m_row - 1);
        if (row.isUnsaved() && m_table.rows().ledger.isRefused(row))
            m_table.primary.SetItemKeepOriginal(m_row - 1, m_column, RFValue(item()));
    }

    // In a window with the habits of forms: saving asks for it.
    bool missingValueMayWait() const {
        return m_purpose != RFAcceptance::saving && rfFormHabits(m_instance).missingValuesMayWait();
    }

    // Whether people may leave an item that needs a value without typing. They need not tick a check box.
    bool mayBePassed(const RFColumnGob& object) const {
        return object.edit.control().isChoice || !item().isNull() || missingValueMayWait();
    }

    // Whether an empty text changes nothing: somebody has typed and taken it away again, or has left the mask of a
    // decimal empty.
    bool leavesItem(const RFColumnGob& object) const {
        return (item().isNull() && missingValueMayWait()) ||
               (object.edit.control().hasMask && definition().type == RFValueType::decimal);
    }

    RFMessage whyNoValue(const RFColumnGob& object, bool isShared) const {
        const bool isOfList = object.edit.control().listsReport && !isShared;
        return isOfList && rfFormHabits(m_instance).refusalsExplain() ? RFMessage::notInList : RFMessage::itemNotValid;
    }

    const RFColumnDef& definition() const { return m_table.columns[size_t(m_column)]; }
    RFValueView item() const { return m_table.primary.item(m_row - 1, m_column); }
    // Whether the item is gone: rows may have come and gone in an event. As long as the text is still typed in its row,
    // that row is followed.
    bool isGone() {
        if (m_table.rowChanges != m_rowChanges && m_typed && m_table.typed == m_typed &&
            rfCurrentColumn(m_report) == m_column) {
            m_row = rfCurrentRow(m_report);
            m_rowChanges = m_table.rowChanges;
        }
        return m_table.rowChanges != m_rowChanges || !m_table.isColumn(m_column);
    }

    bool isItem(const RFValue& value) const {
        if (m_isEmptied && value.isNull())
            return item().isNull() || item().text.empty();
        if (value.isNull() || item().isNull())
            return value.isNull() && item().isNull();
        return rfIsText(value.type()) ? value.view().text == item().text : rfCompareValues(value, item()) == 0;
    }

    // An empty text and null look alike, but an empty text is a value to a unique index. So an emptied item becomes
    // null.
    bool isEmptiedToNull(const RFColumnGob& object) const {
        return rfFormHabits(m_instance).emptiedTextsAreNull() && definition().type == RFValueType::string &&
               (object.edit.control().isPlainText || object.edit.control().hasMask) &&
               rfFindCode(m_instance, object, u"") < 0;
    }

    // Where only the texts of a list count, an emptied item has none of them.
    bool isNoneOfList(const RFColumnGob& object) {
        const bool isChosen = rfMustBeListed(object) || object.edit.has(RFEditOption::validateCode);
        return m_text->empty() && isChosen && rfFindCode(m_instance, object, u"") < 0 &&
               !rfWordForCode(m_instance, object, m_row - 1, u"");
    }

    // What would pass in the place of a text that is no value of the column.
    std::u16string hint(const RFColumnGob& object) {
        const RFValueType type = definition().type;
        const bool isChosen = object.edit.control().isList || object.edit.control().isChoice;
        if (!rfFormHabits(m_instance).refusalsExplain())
            return {};
        const std::optional<int> room = rfRoomWhenTooLong(m_instance, m_row - 1, object, *m_text);
        if (!room && isChosen)
            return {};
        if (!rfIsText(type) || object.edit.control().hasMask)
            return rfRefusalHint(m_instance, m_row - 1, object, m_seenText.empty() ? *m_text : m_seenText);
        const std::u16string_view words = cvIsRtf(*m_text)
                                              ? u"\nWith its look it takes %d letters, and there is room for %d."
                                              : u"\nIt has %d letters, and there is room for %d.";
        return room ? rfFormatMessage(words, {int(m_text->size()), *room}) : std::u16string();
    }

    // Nothing when the text is no value of the column.
    std::optional<RFValue> convert() {
        if (!m_text)
            return RFValueView(definition().type);
        const RFColumnGob* object = definition().object;
        if ((object && rfRoomWhenTooLong(m_instance, m_row - 1, *object, *m_text)) || isBeyondMask())
            return std::nullopt;
        const std::optional<RFValue> value = read(*m_text);
        const std::optional<RFValue> fitting = value ? m_table.owner().fitToColumn(m_column, *value) : std::nullopt;
        const bool isRounded = fitting && fitting->type() == RFValueType::decimal && !fitting->isNull() &&
                               rfCompareValues(*fitting, *value) != 0;
        return rfFormHabits(m_instance).valuesAreNotRounded() && isRounded ? std::nullopt : fitting;
    }

    bool isBeyondMask() const {
        const RFColumnGob* object = definition().object;
        return object && m_typed && m_typed->code && rfIsBeyondMask(m_instance, m_row - 1, *object, *m_text);
    }

    std::optional<RFValue> read(const std::u16string& text) {
        const RFColumnGob* object = definition().object;
        if (!object)
            return rfParseForColumn(definition(), text, m_instance.formats.region());
        if (rfFindCode(m_instance, *object, text) >= 0)
            return rfValueOfCode(m_instance, *object, text);
        const std::optional<RFValue> value = rfReadTypedText(m_instance, m_row - 1, *object, text);
        if (value)
            m_checkedText = rfTextForRule(m_instance, text, *value);
        return value;
    }

    bool isUnlisted(const RFColumnGob& object, const RFValueView& value) const {
        return m_text && !rfOfferedCode(m_instance, object, value);
    }
    bool isNoCode(const RFColumnGob& object, const RFValueView& value) const {
        return object.edit.has(RFEditOption::validateCode) && isUnlisted(object, value);
    }

    // Whether a code was typed where people choose by words, or the text is no entry of a mask that has a code table.
    // The value that the item had at first is always accepted.
    bool isUnknownWord(const RFColumnGob& object, const RFValueView& value) const {
        if (!m_text || !m_typed)
            return false;
        const bool isMask = object.edit.control().hasMask && object.edit.has(RFEditOption::codeTable);
        const bool isCode = isMask ? rfFindCode(m_instance, object, *m_text) >= 0
                                   : rfWordForCode(m_instance, object, m_row - 1, *m_text).has_value();
        if (isMask ? !m_typed->code || isCode : !m_isUnknownWord)
            return false;
        if (isCode) // the text is a code, which people cannot see
            return true;
        const RFValueView before = m_table.primary.item(m_row - 1, m_column, true);
        return isUnlisted(object, value) && (before.isNull() || rfInstanceValueDataText(m_instance, before) != *m_text);
    }

    // What is wrong, if anything.
    RFMessage check(const RFColumnGob& object, const RFValueView& value, bool isEmpty) const {
        if (isUnknownWord(object, value))
            return object.edit.control().isPlainText ? RFMessage::itemNotValid : RFMessage::notInList;
        if (isNoCode(object, value))
            return RFMessage::itemNotValid;
        const bool isMissingInList = rfMustBeListed(object) && isUnlisted(object, value);
        const RFProperty rule = definition().validation;
        const bool isAsked =
            rule && !(isEmpty && rfFormHabits(m_instance).missingValuesMayWait() && isAboutDates(*rule));
        if (isAsked && rfExprEvalBoolean(*rule, {m_instance, m_table, m_row - 1}) != 1)
            return rfFormHabits(m_instance).refusalsExplain() && m_checkedText.empty() ? RFMessage::valueRequired
                                                                                       : RFMessage::itemNotValid;
        return isMissingInList ? RFMessage::notInList : RFMessage::none;
    }

    bool change(const RFValue& value) {
        const int answer =
            m_instance.events.isRunning(RFEventCode::itemChanging)
                ? 0
                : m_report.FireEvent(RFEventCode::itemChanging, {m_row, m_object.asArgument(), eventText(), m_column});
        m_hostsReason = std::exchange(m_instance.states.of<RFHostsReason>().words, {});
        if (answer == kRefuseValue) {
            if (!isGone() && definition().object) // the host hears what would have been stored
                m_text = value.isNull()
                             ? std::nullopt
                             : std::optional(rfInstanceFormatItem(m_instance, m_row - 1, value, *definition().object));
            return refuse(RFMessage::itemNotValid) == kDropText && drop();
        }
        if (answer == kDropValue || isGone())
            return drop();
        if (rfChangeItemWithJoined(m_instance, {0, m_row, m_column}, value) != RFItemResult::done)
            return false;
        if (m_isEmptied && !isGone() && item().isNull())
            m_table.primary.row(m_row - 1).item(m_column) = rfNullItem(RFNullKind::blank);
        drop();
        rfSortGroupsAgain(m_instance);
        tellDoubtfulYear(value);
        return true;
    }

    // Once for each column: whoever knows it writes whole years, or means the years ahead.
    void tellDoubtfulYear(const RFValue& value) {
        if (!rfFormHabits(m_instance).refusalsExplain() || m_instance.isQuiet || !m_text ||
            !rfIsDoubtfulYear(value, *m_text) || !m_instance.states.of<ToldYears>().columns.insert(m_column).second)
            return;
        rfShowMessage(m_instance, rfFormatMessage(u"\"%s\" is now %s: years of two digits are those from 1950 to 2049.",
                                                  {*m_text, rfFormatIsoDate(value.view().dateTime)}));
        m_instance.stopIfEnded();
    }

    void note(RFItemChange change) {
        const bool isChange = m_isTypedAgain || !change.along.empty() || !rfIsSameValue(change.before, change.after);
        if (!isChange || !m_table.isColumn(m_column))
            return;
        RFUserChanges& changes = m_instance.states.of<RFUserChanges>();
        if (changes.isChoosing() || rfFormHabits(m_instance).changesAreTakenBack())
            changes.note(std::move(change));
    }

    // Asks the host, and tells the user unless the host has an answer. Gives that answer.
    int refuse(RFMessage message, std::u16string_view hint = {}) {
        if (m_purpose == RFAcceptance::choosing)
            return 0;
        m_checkedText = m_text.value_or(u""); // messages quote what was typed
        const std::u16string text = complaint(message, hint);
        m_instance.stopIfEnded();
        const int answer = rfAskAboutRefusal(m_report, text, {m_row, m_object.asArgument(), eventText()});
        if (answer >= kRefuseQuietly && answer <= kDropText)
            return answer;
        m_instance.display->scrollToCurrentItem();
        m_instance.stopIfEnded();
        rfShowMessage(m_instance, text);
        m_instance.stopIfEnded();
        return 0;
    }

    std::u16string complaint(RFMessage message, std::u16string_view hint) {
        if (!m_hostsReason.empty())
            return m_hostsReason;
        // The column's own message is about its rule, which a text that is no value has not come to.
        if (const RFProperty own = isGone() || !hint.empty() ? nullptr : definition().validationMessage)
            return rfValidationMessage(m_instance, own, m_row - 1);
        const std::u16string_view typed = m_seenText.empty() ? eventText() : m_seenText;
        const std::u16string quoted = cvIsRtf(typed) ? cvReadRtf(typed).plainText() : std::u16string(typed);
        const std::u16string text = rfLoadMessage(
            message, m_isPassword ? kQuotedPassword : std::u16string_view(quoted).substr(0, kLongestQuote));
        if (message == RFMessage::valueRequired && !isGone())
            return text + rfRequiredItemHint(m_instance, definition());
        if (message == RFMessage::itemNotValid && hint.empty() && !isGone())
            return text + rfRefusedItemHint(m_instance, definition());
        return text + std::u16string(hint);
    }

    // The item shows its value again.
    bool drop() {
        rfForgetTypedText(m_report);
        return true;
    }

    std::u16string_view eventText() const {
        return m_text && (m_table.typed || !m_text->empty()) ? std::u16string_view(*m_text) : kNullCode;
    }

    RFRowframe& m_report;
    RFInstance& m_instance;
    RFColumnTable& m_table;
    const RFHostObject m_object;
    const std::optional<RFTypedText> m_typed;
    int m_row;
    const int m_column;
    uint32_t m_rowChanges;
    const RFAcceptance m_purpose;
    const bool m_isPassword, m_isUnknownWord;
    bool m_isEmptied = false, m_isTypedAgain = false;
    std::optional<std::u16string> m_text; // nothing: null
    std::u16string m_checkedText;         // what expressions read as the text being checked
    std::u16string m_seenText;            // as people have it in front of them
    std::u16string m_hostsReason;         // why the host refuses the value, when it says so
    const std::u16string* m_outerText;
};

bool acceptCriterion(RFRowframe& report, int column) {
    RFInstance& instance = report.instance;
    // The text stays typed while the host hears of it; asked again then, nothing is left to do.
    if (!instance.columns->typed || instance.events.isRunning(RFEventCode::itemChanging))
        return true;
    const int row = rfCurrentRow(report);
    RFItemChange change = rfItemBefore(instance.columns->primary, row - 1, column);
    if (!rfAcceptCriteriaText(report, rfCurrentText(report).value_or(u""), column, row))
        return false;
    RFUserChanges& changes = instance.states.of<RFUserChanges>();
    if (instance.isQueryMode && changes.isChoosing())
        changes.note(std::move(change));
    rfForgetTypedText(report);
    return true;
}

// When somebody typed here last, among all reports.
struct TypingTurn { // among the states of a report
    uint64_t number = 0;
    static uint64_t next() {
        static std::atomic<uint64_t> last = 0;
        return ++last;
    }
};

// Several reports may have a typed text for one item. The one that was typed last counts, whoever is asked first.
RFRowframe& reportTypedInLast(RFRowframe& report) {
    const RFColumnTable& own = *report.instance.columns;
    std::vector<RFInstance*> typists;
    for (const RFColumnTable* other : own.rows().reports())
        if (other->typed && other->typed->rowId == own.typed->rowId && other->currentColumn == own.currentColumn &&
            !other->instance.isQueryMode && rfCurrentObject(*other->instance.report)) // a host may have removed it
            typists.push_back(&other->instance);
    RFInstance& last =
        **std::ranges::max_element(typists, {}, [](RFInstance* each) { return each->states.of<TypingTurn>().number; });
    for (RFInstance* const each : typists)
        if (each != &last)
            rfForgetTypedText(*each->report);
    last.display->finishComposing();
    return *last.report;
}

// A data store cannot show that a value is missing: a window that stands on the same item does, if it requires one.
RFRowframe& reportThatAsks(RFRowframe& report, const RFColumnGob& object) {
    const RFColumnTable& own = *report.instance.columns;
    if (own.typed)
        return reportTypedInLast(report);
    if (!report.instance.isDataStore || !rfRefusesNull(object, own.columns[size_t(object.column)].values))
        return report;
    for (const RFColumnTable* other : report.instance.columns->rows().reports()) {
        RFRowframe& shown = *other->instance.report;
        const RFColumnGob* same = other->instance.isDataStore || other->typed || other->instance.textBeingChecked
                                      ? nullptr
                                      : rfCurrentObject(shown);
        if (same && same->column == object.column && other->currentRow == own.currentRow &&
            rfRefusesNull(*same, other->columns[size_t(same->column)].values))
            return shown;
    }
    return report;
}

} // namespace

std::optional<std::u16string> rfCurrentText(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    const RFColumnGob& object = *rfCurrentObject(report);
    const std::u16string text =
        table.typed ? table.typed->text : rfInstanceGetEditText(report.instance, table.currentRow, object);
    if (text.empty() && rfEmptyTextIsNull(object))
        return std::nullopt;
    if (table.typed && table.typed->code)
        return table.typed->code;
    // A host may give the value or the word for it.
    if (rfWordForCode(report.instance, object, table.currentRow, text))
        return text;
    return rfCodeForWord(report.instance, object, table.currentRow, text).value_or(text);
}

// What a list offers may be chosen, however long it is.
static bool isOffered(RFInstance& instance, const RFColumnGob& object, std::u16string_view text) {
    RFDropDownReport* const report = RFDropDownReport::of(instance, object);
    return report ? report->findData(text) >= 0 : object.codeTable(instance).findValue(text) >= 0;
}

// SQLite keeps longer texts than it declares, and a limit may have come later. They can be corrected, but do not grow.
std::optional<int> rfRoomWhenTooLong(RFInstance& instance, int row, const RFColumnGob& object,
                                     std::u16string_view text) {
    const RFColumnDef& definition = instance.columns->columns[size_t(object.column)];
    if (!rfIsText(definition.type))
        return std::nullopt;
    // To others the number means something else.
    const bool isCounted = object.editAs<RFEditSettings>() || object.editAs<RFInkEditSettings>() ||
                           (object.edit.control().isList && !isOffered(instance, object, text));
    const bool hasLimit = object.limit > 0 && isCounted;
    const size_t room = std::min(definition.length > 1 ? size_t(definition.length) - 1 : SIZE_MAX,
                                 hasLimit ? size_t(object.limit) : SIZE_MAX);
    const RFValueView item = instance.columns->primary.item(row, object.column);
    return text.size() > std::max(room, item.isNull() ? 0 : item.text.size()) ? std::optional(int(room)) : std::nullopt;
}

bool rfIsBeyondMask(RFInstance& instance, int row, const RFColumnGob& object, std::u16string_view text) {
    const RFValueView item = instance.columns->primary.item(row, object.column);
    if (!rfIsText(instance.columns->columns[size_t(object.column)].type) || text.empty() ||
        object.edit.has(RFEditOption::codeTable))
        return false;
    const auto mask = rfMaskOfItem(instance, row, object);
    const bool mayStay = mask && !mask->takes(item.text) && text.size() <= item.text.size();
    return mask && !mayStay && !mask->takes(text);
}

std::optional<int> rfRoomWhenTooLong(const RFRowframe& report, std::u16string_view text) {
    return rfRoomWhenTooLong(report.instance, report.instance.columns->currentRow, *rfCurrentObject(report), text);
}

std::u16string rfCurrentCode(const RFRowframe& report) {
    return rfCurrentText(report).value_or(std::u16string(report.instance.isQueryMode ? u"" : kNullCode));
}

std::u16string rfEditorText(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    const RFColumnGob& object = *rfCurrentObject(report);
    if (table.typed && table.typed->code)
        return table.typed->text;
    const std::u16string text =
        table.typed ? table.typed->text : rfInstanceGetEditText(report.instance, table.currentRow, object);
    return rfWordForCode(report.instance, object, table.currentRow, text).value_or(text);
}

void rfTypeText(RFRowframe& report, std::u16string_view text, std::optional<std::u16string> code) {
    RFColumnTable& table = *report.instance.columns;
    table.typed = RFTypedText{table.primary.row(table.currentRow).id, std::u16string(text), std::move(code)};
    report.instance.states.of<TypingTurn>().number = TypingTurn::next();
    if (!table.typed->code)
        report.instance.display->editorChanged();
}

void rfWriteText(RFRowframe& report, std::u16string_view text) {
    RFInstance& instance = report.instance;
    const RFColumnGob& object = *rfCurrentObject(report);
    const int row = instance.columns->currentRow;
    std::optional<std::u16string> code;
    if (!rfIsSharedWord(instance, object, row, text)) // else it is asked for
        code = rfCodeForWord(instance, object, row, text).value_or(std::u16string(text));
    rfTypeText(report, text, std::move(code));
}

bool rfIsUnknownWord(const RFRowframe& report) {
    RFInstance& instance = report.instance;
    const std::optional<RFTypedText>& typed = instance.columns->typed;
    if (!typed || typed->text.empty() || typed->code != typed->text || !rfFormHabits(instance).wordsAreNoCodes())
        return false;
    const RFColumnGob& object = *rfCurrentObject(report);
    const int row = instance.columns->currentRow;
    return rfIsChosenByWord(instance, object, row) && !rfCodeForWord(instance, object, row, typed->text);
}

void rfForgetTypedText(RFRowframe& report) {
    report.instance.columns->typed.reset();
    report.instance.display->editorChanged();
}

bool rfIsDoubtfulYear(const RFValueView& value, std::u16string_view text) {
    constexpr int kYearsAhead = 5; // for which people have plans
    return rfIsDateTime(value.type) && !value.isNull() && value.dateTime.hasDate() && !shrHasWholeYear(text) &&
           value.dateTime.year() > RFDateTime::now().year() + kYearsAhead;
}

int rfUnsavedRowCount(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    std::set<int> waiting;
    for (const RFColumnTable* each : table.rows().reports())
        if (each->typed && table.primary.isRow(each->currentRow) && !table.primary.row(each->currentRow).isModified())
            waiting.insert(each->currentRow);
    return rfTableModifiedCount(table) + int(waiting.size());
}

bool rfAcceptText(RFRowframe& report, RFAcceptance purpose) {
    const RFInstance& instance = report.instance;
    instance.display->finishComposing();
    const RFColumnGob* object = rfCurrentObject(report);
    if (!object) {
        instance.columns->typed.reset();
        return true;
    }
    // Asked from inside a rule or a refusal, the same question would come up for ever.
    if (instance.events.isRunning(RFEventCode::itemRefused) ||
        (instance.textBeingChecked && !instance.events.isRunning(RFEventCode::itemChanging)))
        return false;
    if (instance.isQueryMode)
        return acceptCriterion(report, object->column);
    RFRowframe& asking = reportThatAsks(report, *object);
    object = rfCurrentObject(asking);
    const bool isAccepted = Acceptance(asking, *object, purpose).run(*object);
    report.instance.stopIfEnded();
    return isAccepted;
}

bool rfAcceptTypedTexts(RFInstance& instance) {
    std::vector<RFInstanceRef> typists;
    for (const RFColumnTable* table : instance.columns->rows().reports())
        if (table->typed)
            typists.emplace_back(table->instance);
    for (const RFInstanceRef& typist : typists) {
        bool isAccepted = true;
        try {
            if (RFInstance* const live = typist.get(); live && live->columns->typed)
                isAccepted = rfAcceptText(*live->report);
        } catch (const RFInvalidObjectException&) {
            // That report is gone, and its text with it.
        }
        instance.stopIfEnded();
        if (!isAccepted)
            return false;
    }
    return true;
}

bool rfAcceptRequiredItems(RFRowframe& report) {
    int row = 1, column = 1;
    while (const std::optional<RFRequiredItem> missing = rfFindMissingItem(report, 0, row, column)) {
        const bool isOpen = rfSetCurrentItem(report, missing->row, missing->column) == 0;
        report.instance.stopIfEnded();
        if (isOpen && !rfAcceptText(report, RFAcceptance::saving))
            return false;
        row = missing->row;
        column = missing->column + 1;
    }
    return true;
}
