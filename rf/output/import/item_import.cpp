/*
 * Puts the texts of an import into the items of a table: beginRow appends a row, put fills its
 * items, and finish announces and groups the rows at the end. A text goes from a code table's word
 * to its code, then through the drop-down list, the conversion to the column's type and the
 * column's rules; what fails ends in reject, which asks the host and the user. Misfit::refused
 * makes these steps strict about loss, while Misfit::adapted fits values to the column. They share
 * the current row and the targets, which are looked up again after foreign code has run.
 */
#include "rf/output/import/item_import.h"

#include "rf/data/database/told_columns.h"
#include "rf/data/patience.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/host/refusal.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/validation_message.h"
#include "rf/engine/rows/operations/initial_values.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/code_table.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/format/datetime_format.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/folding.h"
#include "runtime/text/number_input.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"
#include "runtime/value/null_code.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr size_t kLongestQuote = 80;
// Answers of the host to a refusal. With another answer, reject shows the message itself.
enum RefusalAnswer { kRefuseQuietly = 1, kTakeAnyway = 2, kDropText = 3 };

using Text = RFItemImport::Text;

// A table may have an entry that stands for null. Its code becomes no text at all, which the later
// steps treat as null and not as a word.
Text textOfCode(std::u16string_view code) {
    return ShrEqualsIgnoringCase(code, kNullCode) ? Text() : Text(code);
}

// Programs write a binary fraction with more digits than it has: 99999.990000000005237 for 99999.99, and 0.059999999
// for 0.06 where they count in half as many bits.
bool isSameFraction(const RFDecimal& written, const RFDecimal& kept) {
    // With more digits than these, different decimals can share one binary value, so that equal
    // values would prove nothing.
    constexpr int kDigitsOfFractions = 15, kDigitsOfShortOnes = 7;
    const auto digits = std::ranges::count_if(kept.toText(), ShrIsDigit);
    const double one = written.toDouble(), other = kept.toDouble();
    // The short form counts only for a text with more than 7 digits behind the point. Otherwise
    // 99999.991 would pass for 99999.99, because both have the same float.
    return (one == other && digits <= kDigitsOfFractions) ||
           (float(one) == float(other) && digits <= kDigitsOfShortOnes && written.scale() > kDigitsOfShortOnes);
}

// 2026-01-02 00:00:00 tells no more than its day, so a date column loses nothing by it.
bool isMidnight(const RFDateTime& moment) {
    return !moment.hasTime() || RFDateTime::compareTimes(moment, RFDateTime::time(0, 0, 0)) == 0;
}

} // namespace

// What the import must know of a column, found out once.
struct RFItemImport::Target {
    Target(const RFColumnDef& column, Misfit misfit)
        : isFilled(rfIsImportable(column)), isStrict(misfit == Misfit::refused) {
        if (!column.values.empty())
            codes = std::make_unique<RFCodeTable>(column.values);
        if (!column.object)
            return;
        const RFColumnEdit& edit = column.object->edit;
        // A strict import takes a control without typing as a limit: what nobody could choose
        // there is refused from a file too.
        const bool isChosen = isStrict && !edit.has(RFEditOption::allowEdit);
        isRequired = rfRefusesNull(*column.object, column.values);
        mustBeGiven = isStrict && edit.has(RFEditOption::required);
        mustBeListed = rfValidatesList(*column.object) || (isChosen && edit.control().isList);
        // True only with a table that has entries, so meetsRules can use the codes without asking
        // whether there are some.
        mustBeCode = (edit.has(RFEditOption::validateCode) || (isChosen && edit.control().isChoice)) && codes &&
                     !codes->entries.empty();
    }

    // Gives the code for a text, with exact readings before loose ones, so that a loose match
    // cannot hide an exact one. A word goes before a code: where the word 1 stands for code 2, the
    // text 1 becomes 2. An unknown text comes back as it is, for putCode to judge. The result may
    // point into the text or into the table, and both must last until it has been used.
    Text valueFor(std::u16string_view text) const {
        if (!codes)
            return text;
        if (const int entry = codes->findDisplay(text); entry >= 0)
            return textOfCode(codes->entries[size_t(entry)].value);
        if (codes->findValue(text) >= 0)
            return text;
        const auto isWord = [&](const RFCodeTableEntry& entry) { return shrIsSameText(entry.display, text); };
        if (const auto entry = std::ranges::find_if(codes->entries, isWord); entry != codes->entries.end())
            return textOfCode(entry->value);
        if (const Text code = isStrict ? rfCodeOfAnswer(*codes, text) : std::nullopt)
            return code;
        const auto isCode = [&](const RFCodeTableEntry& entry) { return shrIsSameText(entry.value, text); };
        // Two codes may be alike but for their writing, and to pick one of them would be a guess.
        // So exactly one must match.
        const bool isClear = isStrict && mustBeCode && std::ranges::count_if(codes->entries, isCode) == 1;
        return isClear ? textOfCode(std::ranges::find_if(codes->entries, isCode)->value) : text;
    }

    bool isFilled, isStrict;
    bool isRequired = false, mustBeGiven = false;  // refuses a word that stands for null, and refuses a gap
    bool mustBeListed = false, mustBeCode = false; // of a drop-down list, or of a box and its like
    std::unique_ptr<RFCodeTable> codes;
};

RFItemImport::RFItemImport(RFRowframe& report, ShrRegion region, Misfit misfit, std::function<std::u16string()> place)
    : m_report(report), m_instance(report.instance), m_region(std::move(region)), m_misfit(misfit),
      m_place(std::move(place)), m_takesCriteria(m_instance.isQueryMode) {
    findTargets();
}

RFItemImport::~RFItemImport() = default;

// Needed again whenever foreign code has run, since the report may then have another table or
// other columns. It destroys the code tables, so no view into them may be used afterwards.
void RFItemImport::findTargets() {
    m_table = &m_instance.columns->owner();
    m_targets.clear();
    for (const RFColumnDef& column : m_table->columns)
        m_targets.emplace_back(column, m_misfit);
}

// Column numbers index the targets directly, so the highest column is one less than this.
int RFItemImport::columnCount() const {
    return int(m_targets.size());
}

bool RFItemImport::isFilled(int column) const {
    return m_targets[size_t(column)].isFilled;
}

int RFItemImport::digitsKept(int column) const {
    return rfDigitsKept(table().columns[size_t(column)]);
}

bool RFItemImport::isCode(int column, std::u16string_view text) const {
    const std::unique_ptr<RFCodeTable>& codes = m_targets[size_t(column)].codes;
    return codes && (codes->findDisplay(text) >= 0 || codes->findValue(text) >= 0);
}

// Length and validation rules are not looked at here; isTooLong tells about the length.
bool RFItemImport::takesAnyText(int column) const {
    const Target& target = m_targets[size_t(column)];
    return rfIsText(table().columns[size_t(column)].type) && !target.codes && !target.mustBeListed;
}

// In a text column the conversion fails only because of the length, so a failure means too long.
// Blanks at the end do not count.
bool RFItemImport::isTooLong(int column, std::u16string_view text) const {
    return rfIsText(table().columns[size_t(column)].type) && !convert(column, text);
}

// The row counts as modified even if no field follows for it. m_row counts from 0, while the host
// is given m_row + 1.
void RFItemImport::beginRow() {
    rfTableAppendInitialRow(table(), RFBufferKind::primary, RFEmptyInitial::isText).flags.set(RFRowFlag::modified);
    m_row = table().primary.rowCount() - 1;
}

bool RFItemImport::put(int column, std::u16string_view text) {
    const Target& target = m_targets[size_t(column)];
    // A gap is refused only where a strict import must have a value. Elsewhere an empty text is
    // looked up like others, since a table may have a word or a code for it.
    return text.empty() && target.mustBeGiven ? putNull(column) : putCode(column, target.valueFor(text));
}

// Rules are for what is typed: they say nothing of a field that is left empty.
bool RFItemImport::putNull(int column, RFNullKind kind) {
    if (m_targets[size_t(column)].mustBeGiven)
        return reject(column, std::nullopt, RFMessage::valueRequired);
    // The null is written twice: through SetItem like other values, then in place with the kind
    // that the caller named, which SetItem is not told.
    table().primary.SetItem(m_row, column, RFValueView(table().columns[size_t(column)].type));
    table().primary.row(m_row).item(column) = rfNullItem(kind);
    return true;
}

// The text is copied, because it may lie in a code table that reject destroys when it finds the
// targets anew.
bool RFItemImport::refuse(int column, std::u16string_view text, std::u16string_view why) {
    return reject(column, std::u16string(text), RFMessage::itemNotValid, why);
}

bool RFItemImport::putCode(int column, Text text) {
    if (m_takesCriteria) {
        // Criteria are no values yet, so the checks below do not apply to them. The targets are
        // found again, as the table may have changed by this.
        rfAcceptCriteriaText(m_report, text.value_or(u""), column, m_row + 1);
        findTargets();
        return true;
    }
    const bool isChecked = text && m_targets[size_t(column)].mustBeListed;
    // Must outlive the text and the value, which may both be views into it.
    const std::optional<std::u16string> listed = isChecked ? listedValue(column, *text) : std::nullopt;
    if (listed)
        text = textOfCode(*listed);
    const std::optional<RFValueView> value = convert(column, text);
    // Refused although convert may have read it, so this has to come before the value is stored.
    if (text && rfIsDateTime(table().columns[size_t(column)].type) && shrNamesZone(*text) &&
        rfHasOtherClocks(m_report, column))
        return refuse(column, *text, kRFOtherClocks);
    // The order matters: a text outside the list needs no further look, and the rules run only
    // with a value that exists. The message follows from what failed first.
    if (const bool isUnlisted = isChecked && !listed; isUnlisted || !value || !meetsRules(column, text, *value)) {
        const RFMessage message = isUnlisted ? RFMessage::notInList
                                  : text     ? RFMessage::itemNotValid
                                             : RFMessage::valueRequired;
        return reject(column, text ? std::optional<std::u16string>(*text) : std::nullopt, message);
    }
    table().primary.SetItem(m_row, column, *value);
    return true;
}

// Most files are written by programs, whose plain forms are read much faster.
std::optional<RFValue> RFItemImport::parse(std::u16string_view text, RFValueType type, int digitsKept) const {
    // RFValue::parse is not told how many digits the column keeps. For a column without any, a
    // text with a decimal point therefore goes on to the readings below, where ShrParseValue is
    // told.
    const bool isPlain = digitsKept != 0 || text.find(m_region.decimalPoint) == text.npos;
    if (std::optional<RFValue> value = isPlain ? RFValue::parse(text, type, m_region.decimalPoint) : std::nullopt)
        return value;
    if (rfIsDateTime(type))
        if (const std::optional<RFDateTime> moment = ShrZonedTimeParse(text, m_region, type == RFValueType::date))
            return RFValue(RFValueView::ofDateTime(*moment, RFValueType::datetime)).convertedTo(type);
    if (std::optional<RFValue> value = ShrParseValue(text, type, m_region, digitsKept))
        return value;
    // Only a strict import reads a yes or no as 1 or 0 here, and only for whole numbers. It comes
    // after the readings as a number, so it cannot change what they accept.
    const bool takesAnswers = m_misfit == Misfit::refused && rfIsNumeric(type) && digitsKept == 0;
    if (const std::optional<bool> answer = takesAnswers ? shrReadYesOrNo(text) : std::nullopt)
        return RFValue::parse(*answer ? u"1" : u"0", type);
    return ShrParseAnswer(text, type);
}

// Nothing when the text is no value of the column. A text stays where it is.
std::optional<RFValueView> RFItemImport::convert(int number, Text text) const {
    const RFColumnDef& column = table().columns[size_t(number)];
    if (!text || column.isBlob())
        return RFValueView(column.type);
    if (rfIsText(column.type)) {
        // The length is one more than the characters that fit: length 4 takes "Ann", and also
        // "Ann" with blanks behind it, which are cut when the whole text is too long. A length of
        // up to 1 sets no limit. The value is a view, so the text must last as long.
        const auto fits = [&](std::u16string_view whole) { return column.length <= 1 || whole.size() < column.length; };
        const std::u16string_view filled = text->substr(0, text->find_last_not_of(u" \t") + 1); // "Ann       "
        return fits(*text)    ? std::optional(RFValueView::ofText(*text, column.type))
               : fits(filled) ? std::optional(RFValueView::ofText(filled, column.type))
                              : std::nullopt;
    }
    // A plain day is finished here. One with a time goes on, since a strict import must see
    // whether that time would be lost.
    if (const auto day = column.type == RFValueType::date ? shrPlainMoment(*text, m_region) : std::nullopt;
        day && !day->hasTime())
        return RFValueView::ofDateTime(*day, RFValueType::date);
    std::optional<RFValue> value = parse(*text, column.type, rfDigitsKept(column));
    // A text can be read as null, which is a value like others here; without a value the text
    // could not be read.
    if (!value || value->isNull())
        return value ? std::optional(value->view()) : std::nullopt;
    if (column.type == RFValueType::decimal) {
        const RFDecimal whole = value->view().decimal;
        if (whole.scale() <= column.scale)
            return value->view();
        value = table().fitToColumn(number, *value);
        // 12.345 has too many digits for scale 2: an adapted import keeps what fitToColumn makes
        // of it, and a strict one refuses it. Digits that only come from a binary fraction do not
        // count as a loss.
        if (value && m_misfit == Misfit::refused && !(value->view().decimal == whole) &&
            !isSameFraction(whole, value->view().decimal))
            return std::nullopt;
    } else if (m_misfit == Misfit::refused && (column.type == RFValueType::date || column.type == RFValueType::time) &&
               !ShrParseValue(*text, column.type, m_region)) { // which takes no text that tells more
        // Reads the text once more as date and time, to find what the column would drop. For a
        // date, 2026-01-02 17:30 is refused and midnight is not; a time is refused when it comes
        // with a date.
        const std::optional<RFValue> moment = parse(*text, RFValueType::datetime);
        const RFDateTime whole = moment ? moment->view().dateTime : RFDateTime();
        if (column.type == RFValueType::date ? !isMidnight(whole) : whole.hasDate())
            return std::nullopt;
    }
    return value ? std::optional(value->view()) : std::nullopt;
}

bool RFItemImport::meetsRules(int column, Text text, const RFValueView& value) const {
    const Target& target = m_targets[size_t(column)];
    // "true" is the 1 of a table that calls it Yes.
    const auto isCode = [&] {
        return target.codes->findValue(*text) >= 0 || target.codes->findValue(value.asText()) >= 0;
    };
    // A text has to be a code only where the table is binding, and a null is refused only where
    // the column requires a value.
    if (text ? target.mustBeCode && !isCode() : target.isRequired)
        return false;
    if (!table().columns[size_t(column)].validation)
        return true;
    const RFProperty rule = table().columns[size_t(column)].validation;
    const RFRowPass pass(table());
    const std::u16string checked = text ? rfTextForRule(table().instance, *text, value) : std::u16string();
    // The item is not set yet, so the rule gets the new text from textBeingChecked. Only a result
    // of 1 passes; another one refuses the value.
    return whileChecking(checked, [&] { return rfExprEvalBoolean(*rule, {table().instance, table(), m_row}) == 1; });
}

// Rules and their messages read the text, and may call the host.
template <typename Work>
std::invoke_result_t<Work> RFItemImport::whileChecking(Text text, Work work) const {
    struct Scope {
        RFInstance& instance;
        const std::u16string* outer;
        ~Scope() { instance.textBeingChecked = outer; }
    };
    // Declared before the scope, so that it is still alive when the scope takes back the pointer
    // to it. Checks can be nested, which is why the outer text is restored and not simply cleared.
    const std::u16string checked(text.value_or(u""));
    // Held for the whole call, because the work may give the report another table, and the pointer
    // must be taken back where it was set.
    RFInstance& owner = table().instance;
    const Scope scope{owner, std::exchange(owner.textBeingChecked, &checked)};
    auto result = work();
    m_instance.stopIfEnded();
    owner.stopIfEnded();
    return result;
}

// A drop-down list knows its values and the words for them. One that has no rows yet cannot object.
std::optional<std::u16string> RFItemImport::listedValue(int column, std::u16string_view text) const {
    RFInstance& owner = table().instance;
    // Called only where mustBeListed is set, and that needs a column with an object.
    const RFColumnGob& object = *table().columns[size_t(column)].object;
    RFDropDownReport* list = RFDropDownReport::of(owner, object);
    const bool isEmpty = (!list || list->entries().empty()) && object.codeTable(owner).entries.empty();
    // A text that is a code of the list already stays as it is. Only after that is it tried as a
    // word.
    if (isEmpty || rfWordForCode(owner, object, m_row, text))
        return std::u16string(text);
    const std::optional<std::u16string> code = rfCodeForWord(owner, object, m_row, text);
    return code || !list || m_misfit != Misfit::refused ? code : rfCodeInOtherLetters(owner, object, text);
}

// The host is asked, then the user. Either may do anything to the report meanwhile.
bool RFItemImport::reject(int column, const std::optional<std::u16string>& text, RFMessage message,
                          std::u16string_view why) {
    RFPatience::rest();
    // The whole function gives true when the import may go on and false when it must end. These
    // words are made first, while the row, the column and the table are still those of the
    // failure.
    const std::u16string told = m_place() + u": " + reason(column, text, message, why);
    const int32_t rowId = table().primary.row(m_row).id;
    // Needed after each call that lets others in. It finds a moved row by its id, and says no when
    // the row or the column is gone or a pass is running.
    const auto isStillThere = [&] {
        m_instance.stopIfEnded();
        findTargets();
        if (!table().primary.isRow(m_row) || table().primary.row(m_row).id != rowId)
            m_row = table().primary.FindRowById(rowId);
        return m_row >= 0 && table().isColumn(column) && !table().rows().isInPass();
    };
    // The host may look at the row while it is asked, so the new rows are announced before that.
    rfInstanceRowsChanged(m_instance, {RFRowsChange::inserted});
    if (!isStillThere())
        return false;
    const std::u16string_view shown = text ? std::u16string_view(*text) : kNullCode;
    const RFHostObject object(table().columns[size_t(column)], column);
    const std::u16string words = complaint(column, text, message);
    const int answer = rfAskAboutRefusal(m_report, words, {m_row + 1, object.asArgument(), shown});
    if (!isStillThere())
        return false;
    // The item keeps what it had before, and the user is not asked.
    if (answer == kDropText)
        return true;
    // The host can overrule a list or a rule, but not the type: a text that does not convert goes
    // on to the question below, even with this answer.
    if (const std::optional<RFValueView> value = convert(column, text); value && answer == kTakeAnyway) {
        table().primary.SetItem(m_row, column, *value);
        return true;
    }
    if (answer != kRefuseQuietly && answer != kTakeAnyway)
        rfShowMessage(m_instance, words);
    m_instance.stopIfEnded();
    std::u16string place =
        rfFormatMessage(u"%s, column \"%s\": \"%s\"",
                        {m_place(), table().columns[size_t(column)].name, shown.substr(0, kLongestQuote)});
    place[0] = ShrUpper(place[0]);
    // After a quiet refusal no message was shown, so the question gives the whole reason.
    // Otherwise it names only the row, the column and the text.
    const std::u16string question =
        (answer == kRefuseQuietly ? told : place) + u"\r\n\r\n" + rfLoadMessage(RFMessage::continueImport);
    // A quiet report asks nobody, so its import ends with the first refusal that gets this far.
    const bool goesOn = !m_instance.isQuiet && m_instance.extensions.files.askToGoOn(m_instance, question);
    ShrNoteReason(told);
    if (!isStillThere() || !goesOn)
        return false;
    // The item becomes null, so that people find the gap: the column's first value would look like one from the file.
    table().primary.SetItem(m_row, column, RFValueView(table().columns[size_t(column)].type));
    // Only the first gap is kept, and by its id, as finish may sort the rows before it looks for
    // it. An id of 0 means that there was none so far.
    if (m_firstGap.first == 0)
        m_firstGap = {rowId, column};
    return true;
}

std::u16string RFItemImport::complaint(int column, Text text, RFMessage message) const {
    const RFProperty own = table().columns[size_t(column)].validationMessage;
    if (!own)
        return rfLoadMessage(message, text.value_or(kNullCode).substr(0, kLongestQuote));
    return whileChecking(text, [&] { return rfValidationMessage(table().instance, own, m_row); });
}

// "x" is not valid for quantity: whole numbers are written like 1,234 here
std::u16string RFItemImport::reason(int column, Text text, RFMessage message, std::u16string_view given) const {
    const RFColumnDef& definition = table().columns[size_t(column)];
    const std::u16string quoted =
        text ? u"\"" + ShrOnOneLine(text->substr(0, kLongestQuote)) + (text->size() > kLongestQuote ? u"...\"" : u"\"")
             : u"null";
    const std::u16string refusal =
        quoted + u" is not valid for " + (names.contains(column) ? names.at(column) : definition.name);
    if (!given.empty())
        return refusal + u": " + std::u16string(given);
    std::u16string why;
    // The conversion is tried again, because the message does not tell a text of the wrong type
    // from one that broke a rule: both are itemNotValid.
    if (message == RFMessage::notInList)
        why = wordsOf(column);
    else if (text && (!convert(column, text) || m_targets[size_t(column)].mustBeCode))
        why = wanted(column, *text);
    else if (!text && m_targets[size_t(column)].isRequired)
        why = u"a value is required";
    else if (definition.validationMessage)
        why = complaint(column, text, message);
    else if (definition.validation)
        why = u"the rule is " + definition.validation->source;
    return refusal + (why.empty() ? u"" : u": ") + why;
}

// Boxes have one word for all their values, or none.
std::u16string RFItemImport::wordsOf(int column) const {
    std::vector<std::u16string> words;
    // The code table and the drop-down list can have the same word, which is then told once.
    const auto add = [&](const std::u16string& word) {
        if (!word.empty() && std::ranges::count(words, word) == 0)
            words.push_back(word);
    };
    const RFColumnGob* object = table().columns[size_t(column)].object;
    if (const std::unique_ptr<RFCodeTable>& codes = m_targets[size_t(column)].codes)
        for (const RFCodeTableEntry& entry : codes->entries)
            add(object && object->editAs<RFCheckBoxSettings>() ? entry.value : entry.display);
    if (RFDropDownReport* list = object ? RFDropDownReport::of(table().instance, *object) : nullptr)
        for (const RFDropDownReport::Entry& entry : list->choices())
            add(entry.display);
    return words.empty() ? u"it is not in the column's list" : u"it takes " + rfListOfNames(words);
}

// What the column takes instead, as it is written in the region.
std::u16string RFItemImport::wanted(int number, std::u16string_view text) const {
    const RFColumnDef& column = table().columns[size_t(number)];
    if (m_targets[size_t(number)].codes)
        return wordsOf(number);
    if (rfIsText(column.type))
        return u"it has " + ShrIntegerText(int64_t(text.size())) + u" characters, and the column takes " +
               ShrIntegerText(int64_t(column.length) - 1);
    if (rfIsDateTime(column.type)) {
        // The conversion has failed before this is asked. If the text can be read as the column's
        // type all the same, the part that would be lost is the reason.
        if (column.type != RFValueType::datetime && parse(text, column.type))
            return column.type == RFValueType::date ? u"the column keeps no time of day, as a TIMESTAMP does"
                                                    : u"the column keeps no date";
        if (column.type == RFValueType::time)
            return u"times are written like 17:30:00";
        std::u16string day;
        // 31 cannot be a month, so this day shows which of the two the region writes first.
        const RFValueView last = RFValueView::ofDateTime(RFDateTime::date(2026, 12, 31), RFValueType::date);
        if (const auto format = ShrDateTimeFormat::prepare(m_region.shortDate, RFValueType::date, m_region))
            format->format(last, day);
        return u"dates are written like " + day + u" or 2026-12-31 here";
    }
    const std::u16string thousand = std::u16string(u"1") + m_region.thousandsSeparator + u"234";
    if (column.type == RFValueType::decimal && column.scale > 0 && parse(text, column.type))
        return u"the column keeps " + ShrIntegerText(column.scale) + u" digits behind the point";
    // 3,000,000,000 is a well-written whole number but above 2,147,483,647, so its size is told
    // and not the form.
    if (const std::optional<RFValue> whole = isWhole(number) ? parse(text, RFValueType::number, 0) : std::nullopt;
        whole && std::fabs(whole->view().asNumber()) > INT32_MAX)
        return u"the column takes no number of that size";
    return isWhole(number) ? u"whole numbers are written like " + thousand + u" here"
                           : u"numbers are written like " + thousand + m_region.decimalPoint + u"5 here";
}

// New rows of a report with groups go to their groups.
void RFItemImport::finish() {
    // Announcing and sorting wait for the last row, since a sort in between could move the row
    // that m_row stands for.
    if (!m_takesCriteria) {
        rfInstanceRowsChanged(m_instance, {RFRowsChange::inserted});
        if (!m_report.groups.empty())
            m_report.Sort();
    }
    const auto [rowId, column] = m_firstGap;
    // Looked up after the sort, which may have moved the row. If it has been deleted since, the
    // current item stays where it is.
    if (const int row = rowId ? table().primary.FindRowById(rowId) : -1; row >= 0)
        rfSetCurrentItem(m_report, row + 1, column);
}
