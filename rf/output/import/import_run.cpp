// The loop that makes rows of a reader's texts: converted, checked as typed texts are, and stored.
#include "rf/data/patience.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/validation_message.h"
#include "rf/engine/rows/operations/initial_values.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/code_table.h"
#include "rf/output/import/import.h"
#include "rf/output/import/import_data.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::u16string_view kNullText = u"null!";
constexpr size_t kLongestQuote = 80;
// As databases write it, and spreadsheets in the language of their user.
constexpr std::u16string_view kTrue[] = {u"true",       u"t",      u"wahr",   u"vrai",  u"verdadero", u"vero",
                                         u"verdadeiro", u"waar",   u"prawda", u"sant",  u"sand",      u"sann",
                                         u"tosi",       u"pravda", u"igaz",   u"doğru", u"истина"};
constexpr std::u16string_view kFalse[] = {u"false",   u"f",        u"falsch", u"faux",   u"falso",
                                          u"onwaar",  u"fałsz",    u"falskt", u"falsk",  u"usann",
                                          u"epätosi", u"nepravda", u"hamis",  u"yanlış", u"ложь"};
enum Message { kValueRequired = 34, kNotValid = 62, kContinueImport = 95, kNotInList = 146 };
enum RefusalAnswer { kRefuseQuietly = 1, kTakeAnyway = 2, kDropText = 3 };

using Text = std::optional<std::u16string_view>; // nothing: null

Text textOfCode(std::u16string_view code) {
    return ShrEqualsIgnoringCase(code, kNullText) ? Text() : Text(code);
}

// What the import must know of a column, found out once.
struct Target {
    explicit Target(const RFColumnDef& column)
        : isFilled(rfIsImportable(column)), isRequired(column.object && rfRefusesNull(*column.object, column.values)),
          mustBeListed(column.object && rfValidatesList(*column.object)) {
        if (column.values.empty())
            return;
        codes = std::make_unique<RFCodeTable>(column.values);
        const auto* edit = column.object ? column.object->editAs<RFEditSettings>() : nullptr;
        mustBeCode = edit && edit->options.has(RFEditOption::validateCode) && !codes->entries.empty();
    }

    Text valueFor(std::u16string_view text) const {
        if (!codes)
            return text;
        if (const int entry = codes->findDisplay(text); entry >= 0)
            return textOfCode(codes->entries[size_t(entry)].value);
        if (codes->findValue(text) >= 0)
            return text;
        const auto isWord = [&](const RFCodeTableEntry& entry) { return ShrEqualsIgnoringCase(entry.display, text); };
        const auto entry = std::ranges::find_if(codes->entries, isWord);
        return entry == codes->entries.end() ? text : textOfCode(entry->value);
    }

    bool isFilled, isRequired, mustBeListed;
    bool mustBeCode = false;
    std::unique_ptr<RFCodeTable> codes;
};

class Import {
public:
    Import(RFRowframe& report, RFImportData& reader)
        : m_report(report), m_instance(report.instance), m_guard(m_instance), m_reader(reader),
          m_region(*reader.settings.region) {
        if (reader.hasPlainNumbers()) {
            m_region.decimalPoint = u'.';
            m_region.thousandsSeparator = u',';
        }
        findTargets();
    }

    int run() {
        RFImportSettings& range = m_reader.settings;
        int room = 0;
        for (size_t column = size_t(range.firstTarget); column < m_targets.size(); ++column)
            room += m_targets[column].isFilled;
        range.endColumn = std::min(range.endColumn, range.startColumn + room - 1);
        if (const int result = m_reader.Open(); result != 0)
            return result;

        int count = 0, result = 0;
        while (result == 0 && (!m_takesCriteria || count < m_report.RowCount() - range.startRow)) {
            result = importRow(count);
            if (result == 0 && (++count > range.endRow - range.startRow || !RFPatience::goesOn(count)))
                break;
            if (result == 0)
                result = m_reader.NextRow();
        }
        if (!m_takesCriteria)
            refresh();
        showFirstGap();
        return result == 0 || result == RFImportData::kEndOfData ? count : result;
    }

private:
    RFColumnTable& table() const { return *m_table; }

    void findTargets() {
        m_table = &m_instance.columns->owner();
        m_targets = std::vector<Target>(table().columns.begin(), table().columns.end());
    }

    // 0 when the row has no room for another field.
    int nextTarget(int column) {
        do
            column = m_reader.NextColumn(column);
        while (column >= 1 && column < int(m_targets.size()) && !m_targets[size_t(column)].isFilled);
        return column >= 1 && column < int(m_targets.size()) ? column : 0;
    }

    // Criteria go into the rows that are there, each one below its number in the source: the first may be the sort row.
    int importRow(int count) {
        if (!m_takesCriteria)
            rfTableAppendInitialRow(table(), RFBufferKind::primary, RFEmptyInitial::isText)
                .flags.set(RFRowFlag::modified);
        m_sourceRow = m_reader.settings.startRow + count;
        m_row = m_takesCriteria ? m_reader.settings.startRow + count : table().primary.rowCount() - 1;
        if (const int result = m_reader.SkipLeadingColumns(); result != 0)
            return result;
        const RFImportSettings& range = m_reader.settings;
        for (int source = range.startColumn, column = 0; source <= range.endColumn; ++source) {
            if ((column = nextTarget(column)) == 0)
                break;
            const RFImportField field = m_reader.ReadField();
            if (field.result != 0)
                return field.result == RFImportField::kEndOfRow ? 0 : field.result;
            if (field.text.empty() && !field.isNull)
                continue;
            if (!importItem(column, field.isNull ? Text() : m_targets[size_t(column)].valueFor(field.text)))
                return RF_IMPORT_REJECTED;
        }
        return 0;
    }

    // "1,000" is 1 in some regions, and a thousand where the file may come from.
    bool mayMeanThousands(std::u16string_view text, RFValueType type) const {
        const bool isWhole = type == RFValueType::longInteger || type == RFValueType::unsignedLong;
        return isWhole && m_region.decimalPoint == u',' && text.size() > 4 && text[text.size() - 4] == u',';
    }

    // A column of numbers keeps true as 1 and false as 0.
    static std::optional<RFValue> parseAnswer(std::u16string_view text, RFValueType type) {
        const auto isText = [&](std::u16string_view word) { return ShrEqualsIgnoringCase(text, word); };
        if (rfIsNumeric(type) && std::ranges::any_of(kTrue, isText))
            return RFValue::parse(u"1", type);
        if (rfIsNumeric(type) && std::ranges::any_of(kFalse, isText))
            return RFValue::parse(u"0", type);
        return std::nullopt;
    }

    // Nothing when the text is no value of the column. A text stays where it is.
    std::optional<RFValueView> convert(int number, Text text) const {
        const RFColumnDef& column = table().columns[size_t(number)];
        if (!text || column.isBlob())
            return RFValueView(column.type);
        if (rfIsText(column.type)) {
            const bool fits = column.length <= 1 || text->size() < column.length;
            return fits ? std::optional(RFValueView::ofText(*text, column.type)) : std::nullopt;
        }
        if (mayMeanThousands(*text, column.type))
            return std::nullopt;
        // Most files are written by programs, whose plain forms are read much faster.
        std::optional<RFValue> value = RFValue::parse(*text, column.type, m_region.decimalPoint);
        if (!value)
            value = ShrParseValue(*text, column.type, m_region);
        if (!value)
            value = parseAnswer(*text, column.type);
        if (value && column.type == RFValueType::decimal)
            value = table().fitToColumn(number, *value);
        return value ? std::optional(value->view()) : std::nullopt;
    }

    bool meetsRules(int column, Text text) const {
        const Target& target = m_targets[size_t(column)];
        if (text ? target.mustBeCode && target.codes->findValue(*text) < 0 : target.isRequired)
            return false;
        if (!table().columns[size_t(column)].validation)
            return true;
        const RFProperty rule = table().columns[size_t(column)].validation;
        const RFRowPass pass(table());
        return whileChecking(text, [&] { return rfExprEvalBoolean(*rule, {table().instance, table(), m_row}) == 1; });
    }

    // Rules and their messages read the text, and may call the host.
    template <typename Work>
    std::invoke_result_t<Work> whileChecking(Text text, Work work) const {
        struct Scope {
            RFInstance& instance;
            const RFInstanceGuard guard;
            const std::u16string* outer;
            ~Scope() {
                if (guard.isAlive())
                    instance.textBeingChecked = outer;
            }
        };
        const std::u16string checked(text.value_or(u""));
        RFInstance& owner = table().instance;
        const Scope scope{owner, RFInstanceGuard(owner), std::exchange(owner.textBeingChecked, &checked)};
        auto result = work();
        m_guard.requireAlive();
        scope.guard.requireAlive();
        return result;
    }

    // A drop-down list knows its values and the words for them. One that has no rows yet cannot object.
    std::optional<std::u16string> listedValue(int column, std::u16string_view text) const {
        RFInstance& owner = table().instance;
        const RFColumnGob& object = *table().columns[size_t(column)].object;
        RFDropDownReport* list = RFDropDownReport::of(owner, object);
        const bool isEmpty = (!list || list->entries().empty()) && object.codeTable(owner).entries.empty();
        return isEmpty || rfWordForCode(owner, object, m_row, text) ? std::u16string(text)
                                                                    : rfCodeForWord(owner, object, m_row, text);
    }

    // False ends the import.
    bool importItem(int column, Text text) {
        if (m_takesCriteria) {
            rfAcceptCriteriaText(m_report, text.value_or(u""), column, m_row + 1);
            findTargets();
            return true;
        }
        const bool isChecked = text && m_targets[size_t(column)].mustBeListed;
        const std::optional<std::u16string> listed = isChecked ? listedValue(column, *text) : std::nullopt;
        if (listed)
            text = textOfCode(*listed);
        const std::optional<RFValueView> value = convert(column, text);
        if (const bool isUnlisted = isChecked && !listed; isUnlisted || !value || !meetsRules(column, text)) {
            const Message message = isUnlisted ? kNotInList : text ? kNotValid : kValueRequired;
            return reject(column, text ? std::optional<std::u16string>(*text) : std::nullopt, message);
        }
        table().primary.SetItem(m_row, column, *value);
        return true;
    }

    // The host is asked, then the user. Either may do anything to the report meanwhile.
    bool reject(int column, const std::optional<std::u16string>& text, Message message) {
        RFPatience::rest();
        const int32_t rowId = table().primary.row(m_row).id;
        const auto isStillThere = [&] {
            m_guard.requireAlive();
            findTargets();
            if (!table().primary.isRow(m_row) || table().primary.row(m_row).id != rowId)
                m_row = table().primary.FindRowById(rowId);
            return m_row >= 0 && table().isColumn(column) && !table().rows().isInPass();
        };
        rfInstanceRowsChanged(m_instance, {RFRowsChange::inserted});
        if (!isStillThere())
            return false;
        const std::u16string_view shown = text ? std::u16string_view(*text) : kNullText;
        const RFHostObject object(table().columns[size_t(column)], column);
        const int answer = m_report.FireEvent(RFEventCode::itemRefused, {m_row + 1, object.asArgument(), shown});
        if (!isStillThere())
            return false;
        if (answer == kDropText)
            return true;
        if (const std::optional<RFValueView> value = convert(column, text); value && answer == kTakeAnyway) {
            table().primary.SetItem(m_row, column, *value);
            return true;
        }
        if (answer != kRefuseQuietly && answer != kTakeAnyway)
            rfShowMessage(m_instance, complaint(column, text, message));
        m_guard.requireAlive();
        const std::u16string place =
            rfFormatMessage(u"Row %ld, column \"%s\": \"%s\"",
                            {m_sourceRow, table().columns[size_t(column)].name, shown.substr(0, kLongestQuote)});
        const bool goesOn =
            !m_instance.isQuiet &&
            m_instance.extensions.files.askToGoOn(m_instance, place + u"\r\n\r\n" + rfLoadMessage(kContinueImport));
        if (!isStillThere() || !goesOn)
            return false;
        // A gap is found again; a first value would pass for one of the file.
        table().primary.SetItem(m_row, column, RFValueView(table().columns[size_t(column)].type));
        if (m_firstGap.first == 0)
            m_firstGap = {rowId, column};
        return true;
    }

    void showFirstGap() const {
        const auto [rowId, column] = m_firstGap;
        if (const int row = rowId ? table().primary.FindRowById(rowId) : -1; row >= 0)
            rfSetCurrentItem(m_report, row + 1, column);
    }

    std::u16string complaint(int column, Text text, Message message) const {
        const RFProperty own = table().columns[size_t(column)].validationMessage;
        if (!own)
            return rfLoadMessage(message, text.value_or(kNullText).substr(0, kLongestQuote));
        return whileChecking(text, [&] { return rfValidationMessage(table().instance, own, m_row); });
    }

    // New rows of a report with groups go to their groups.
    void refresh() {
        rfInstanceRowsChanged(m_instance, {RFRowsChange::inserted});
        if (!m_report.groups.empty())
            m_report.Sort();
    }

    RFRowframe& m_report;
    RFInstance& m_instance;
    const RFInstanceGuard m_guard;
    RFImportData& m_reader;
    const bool m_takesCriteria = m_instance.isQueryMode;
    ShrRegion m_region;
    RFColumnTable* m_table = nullptr; // of the report that owns the rows
    std::vector<Target> m_targets;    // by column
    int m_row = 0, m_sourceRow = 0;
    std::pair<int32_t, int> m_firstGap; // id of the row, and column; where users went on without a value
};

} // namespace

bool rfIsImportable(const RFColumnDef& column) {
    return !column.isDeleted() && !column.compute && column.type != RFValueType::blob &&
           !column.flags.has(RFColumnFlag::notFetched);
}

int rfImportRun(RFRowframe& report, RFImportData& reader) {
    if (report.instance.columns->rows().isInPass())
        return RF_IMPORT_BAD_REQUEST;
    // A report in query mode takes criteria; one that shows its rows takes rows for it.
    std::optional<RFDataRows> dataRows;
    if (!report.instance.isQueryMode)
        dataRows.emplace(report.instance);
    return Import(report, reader).run();
}
