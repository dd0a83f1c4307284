#include "rf/output/import/named/named_import.h"

#include "rf/data/database/connection.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/output/import/import.h"
#include "rf/output/import/import_data.h"
#include "rf/output/import/item_import.h"
#include "rf/output/import/named/column_names.h"
#include "rf/output/import/named/file_evidence.h"
#include "rf/output/import/named/named_rows.h"
#include "runtime/database/sql_writer.h"
#include "runtime/database/table_columns.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>
#include <cmath>

namespace {

using Kind = RFNamedValue::Kind;

struct Format {
    std::u16string_view ending;
    RFFileFormat format;
    std::unique_ptr<RFNamedRows> (*open)(const RFNamedRequest&);
};
constexpr Format kFormats[] = {
    {u".csv", RFFileFormat::text, rfOpenCsvRows},    {u".txt", RFFileFormat::text, rfOpenTabbedRows},
    {u".dbf", RFFileFormat::dbase, rfOpenDbaseRows}, {u".xml", RFFileFormat::xml, rfOpenXmlRows},
    {u".json", RFFileFormat::json, rfOpenJsonRows},  {u".jsonl", RFFileFormat::json, rfOpenJsonRows},
};

void warnOf(std::span<const std::u16string> names, std::u16string_view why) {
    if (!names.empty())
        ShrLog(ShrLogSeverity::warning, std::u16string(why) + rfListOfNames(names));
}

constexpr int64_t kSecondsOfDay = 24 * 60 * 60;

RFDateTime universalTimeOf(int64_t seconds) {
    const int64_t day = (seconds - ((seconds % kSecondsOfDay) + kSecondsOfDay) % kSecondsOfDay) / kSecondsOfDay;
    const auto second = int(seconds - day * kSecondsOfDay);
    return RFDateTime::fromDayNumber(RFDateTime::date(1970, 1, 1).dayNumber() + day)
        .withTimeOf(RFDateTime::time(second / 3600, second / 60 % 60, second % 60));
}

class NamedImport {
public:
    using Opener = std::function<std::unique_ptr<RFNamedRows>()>;

    NamedImport(RFRowframe& report, RFNamedRows& rows, const ShrRegion& region, RFFileFormat format, Opener openAgain)
        : m_report(report), m_rows(rows), m_format(format), m_openAgain(std::move(openAgain)), m_dateOrders(region),
          m_items(report, region, RFItemImport::Misfit::refused, [&rows] { return rows.place(); }) {}

    int run() {
        if (m_rows.hasNames)
            mapByName();
        else
            mapByPlace();
        for (int column = 1; column < m_items.columnCount(); ++column)
            if (m_items.isFilled(column) && std::ranges::count(m_targets, column, &Target::column) == 0)
                m_absent.push_back(column);
        int count = 0, result = 0;
        std::u16string reason;
        const ShrReasonScope work;
        try {
            while (result == 0 && m_rows.next()) {
                result = importRow();
                if (result == 0 && !RFPatience::goesOn(++count))
                    break;
            }
            reason = work.reason(u"");
        } catch (const RFUnreadableFile& error) {
            reason = error.reason;
            result = error.result;
        }
        m_items.finish();
        for (const std::u16string& guess : m_guesses)
            if (!guess.empty())
                ShrLog(ShrLogSeverity::warning, guess);
        if (result == 0)
            return count;
        ShrNoteReason(reason); // showing the rows may have had a complaint of its own
        return result;
    }

private:
    struct Target {
        size_t field;
        int column;
    };

    RFNameMapping map(std::span<const std::u16string> names) const {
        return rfMapByName(names, rfNamesOfColumns(m_report, m_format, names));
    }

    void findNames(RFNamedRows& rows) const {
        rows.findNames([&](std::span<const std::u16string> names) { return map(names).columns; });
    }

    void mapByName() {
        findNames(m_rows);
        warnOf(m_rows.unread, u"These fields cannot be read, and are left out: ");
        if (m_rows.names.empty())
            return;
        const RFNameMapping mapping = map(m_rows.names);
        if (!mapping.obstacle.empty())
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, mapping.obstacle);
        warnOf(mapping.strangers, u"The report has no column for these fields, which are left out: ");
        for (size_t field = 0; field < mapping.columns.size(); ++field)
            if (mapping.columns[field] > 0)
                m_targets.push_back({field, mapping.columns[field]});
    }

    void mapByPlace() {
        size_t field = 0;
        for (int column = 1; column < m_items.columnCount() && field < m_rows.names.size(); ++column)
            if (m_items.isFilled(column))
                m_targets.push_back({field++, column});
        if (field < m_rows.names.size())
            ShrLog(ShrLogSeverity::warning, u"The report has " + ShrIntegerText(int64_t(field)) +
                                                u" columns to fill: what stands behind them is left out.");
    }

    int importRow() {
        m_items.beginRow();
        for (const int column : m_absent)
            m_items.leaveOut(column);
        for (const Target& target : m_targets) {
            const bool isThere = target.field < m_rows.values.size();
            if (!importItem(target, isThere ? m_rows.values[target.field] : RFNamedValue()))
                return RF_IMPORT_REJECTED;
        }
        return 0;
    }

    RFValueType typeOf(int column) const { return m_items.table().columns[size_t(column)].type; }
    const std::u16string& nameOf(int column) const { return m_items.table().columns[size_t(column)].name; }

    bool importItem(const Target& target, const RFNamedValue& value) {
        const int column = target.column;
        switch (value.kind) {
        case Kind::missing:
            m_items.leaveOut(column);
            return true;
        case Kind::empty:
            return m_items.putNull(column, RFNullKind::blank);
        case Kind::null:
            return m_items.putNull(column);
        case Kind::nullOrWord:
            if (!isWord(column, value.text))
                return m_items.putNull(column);
            break;
        case Kind::json:
            if (keepsJson(column))
                break;
            [[fallthrough]];
        case Kind::several:
            throw RFUnreadableFile(RF_IMPORT_REJECTED,
                                   m_rows.place() + u" has several values for " + nameOf(column) + freeColumns());
        case Kind::moment:
            if (rfIsDateTime(typeOf(column)))
                return m_items.put(column, momentOf(target, value.text));
            break;
        case Kind::text:
            if (!value.text.empty() || m_items.takesAnyText(column))
                break;
            return m_items.putNull(column, RFNullKind::blank);
        }
        const bool hasDay = typeOf(column) == RFValueType::date || typeOf(column) == RFValueType::datetime;
        return hasDay && !RFValue::parse(value.text, typeOf(column)) ? importDate(target, value.text)
                                                                     : m_items.put(column, value.text);
    }

    // Elements of one name may stand in several places of a row of XML.
    std::u16string freeColumns() const {
        if (m_format != RFFileFormat::xml)
            return {};
        std::vector<std::u16string> names;
        for (const int column : m_absent)
            names.push_back(nameOf(column));
        return names.empty() ? u"" : u". No field fits: " + rfListOfNames(names);
    }

    const RFFileEvidence& evidence() {
        if (!m_evidence) {
            std::map<size_t, RFValueType> types;
            for (const Target& target : m_targets)
                types[target.field] = typeOf(target.column);
            const std::unique_ptr<RFNamedRows> rows = m_openAgain();
            if (m_rows.hasNames)
                findNames(*rows);
            m_evidence.emplace(*rows, types, m_dateOrders);
        }
        return *m_evidence;
    }

    // "NULL" may be somebody's name.
    bool isWord(int column, std::u16string_view text) {
        if (m_items.isCode(column, text))
            return true;
        if (!m_items.takesAnyText(column) || evidence().isNoValue(text))
            return false;
        guess(Guess::word, u"\"" + std::u16string(text) + u"\" is a text in " + nameOf(column) +
                               u". Where it means no value, leave the field empty");
        return true;
    }

    // Its column tells the order of day and month, or else its signs and the user's region do.
    bool importDate(const Target& target, std::u16string_view text) {
        constexpr std::u16string_view kNoDateOfMariaDb = u"0000-00-00";
        if (text.starts_with(kNoDateOfMariaDb))
            return m_items.putNull(target.column);
        const RFDateReadings readings = m_dateOrders.read(text, typeOf(target.column) == RFValueType::date);
        if (readings.orders().empty())
            return m_items.put(target.column, text);
        std::vector<RFDateOrder> orders = readings.orders();
        const auto isForeign = [&](RFDateOrder order) { return !evidence().allows(target.field, order); };
        const bool isMixed = !readings.areSame() && std::ranges::all_of(orders, isForeign); // as the column is
        if (!readings.areSame() && !isMixed)
            std::erase_if(orders, isForeign);
        const std::optional<RFDateOrder> usual = m_dateOrders.usual(text);
        const bool isUsual = usual && !isMixed && std::ranges::count(orders, *usual) > 0;
        if (!readings.areSame() && !isUsual && orders.size() != 1)
            return m_items.refuse(target.column, text, u"it may be " + dayIn(readings, orders, u" or "));
        const RFDateOrder order = isUsual ? *usual : orders.front();
        const std::u16string day = dayIn(readings, {order});
        const std::u16string read = u"\"" + std::u16string(text) + u"\" in " + nameOf(target.column) + u" is " + day;
        if (!shrHasWholeYear(text))
            guess(Guess::year, read + u": years of two digits are those from 1950 to 2049");
        std::erase(orders, order);
        if (!readings.areSame() && !orders.empty() && !m_dateOrders.isToldBySigns(text))
            guess(Guess::order, read + u", as your region writes it, and not " + dayIn(readings, orders, u" or "));
        return m_items.put(target.column, rfDateTimeText(*readings.in(order)));
    }

    static std::u16string dayIn(const RFDateReadings& readings, const std::vector<RFDateOrder>& orders,
                                std::u16string_view between = {}) {
        std::u16string days;
        for (const RFDateOrder order : orders)
            days.append(days.empty() ? u"" : between).append(rfDateTimeText(readings.in(order)->dateOnly()));
        return days;
    }

    // What had to be guessed is told once.
    enum Guess : uint8_t { word, year, order, count };
    void guess(Guess kind, const std::u16string& what) {
        if (m_guesses[kind].empty())
            m_guesses[kind] = m_rows.place() + u": " + what;
    }

    // The report knows them as texts. Only the database can tell.
    bool keepsJson(int column) {
        const RFTable& table = *m_report.RowOwner().table;
        const bool isConnected = table.connection.transaction || table.connection.login.isComplete();
        if (!m_jsonColumns && isConnected && !table.updateTable.empty())
            if (const RFDbContext context = RFDbContext::open(m_report.RowOwner()))
                m_jsonColumns = ShrDbJsonColumns(*context, table.updateTable);
        if (!m_jsonColumns)
            m_jsonColumns.emplace();
        return std::ranges::any_of(*m_jsonColumns, [&](const std::u16string& name) {
            return ShrEqualsIgnoringCase(
                ShrSqlSplitName(m_items.table().columns[size_t(column)].databaseName).back().text, name);
        });
    }

    std::u16string momentOf(const Target& target, std::u16string_view count) {
        constexpr double kBeyondTimes = 1e12;
        const std::optional<RFValue> number = RFValue::parse(count, RFValueType::number);
        const bool isFine = m_rows.hasMomentsOfTables || evidence().hasMilliseconds(target.field);
        const double seconds = number ? number->view().number / (isFine ? 1000 : 1) : kBeyondTimes;
        if (std::fabs(seconds) >= kBeyondTimes)
            return std::u16string(count);
        const auto whole = int64_t(std::floor(seconds));
        const bool isDay = typeOf(target.column) == RFValueType::date && whole % kSecondsOfDay == 0;
        std::optional<RFDateTime> moment =
            m_rows.hasMomentsOfTables || isDay ? universalTimeOf(whole) : ShrLocalTimeOf(whole);
        if (!moment)
            return std::u16string(count);
        moment->microseconds = int(std::lround((seconds - double(whole)) * 1000)) * 1000;
        return rfDateTimeText(*moment);
    }

    RFRowframe& m_report;
    RFNamedRows& m_rows;
    const RFFileFormat m_format;
    const Opener m_openAgain;
    const RFDateOrders m_dateOrders;
    RFItemImport m_items;
    std::vector<Target> m_targets;
    std::vector<int> m_absent; // columns that the file does not have
    std::optional<RFFileEvidence> m_evidence;
    std::array<std::u16string, Guess::count> m_guesses;
    std::optional<std::vector<std::u16string>> m_jsonColumns; // of the database; asked for when it matters
};

// Its texts and attributes name the columns.
bool readsByTemplate(RFInstance& instance, const Format& format) {
    return format.format == RFFileFormat::xml &&
           !rfInstanceEvalStringProperty(instance, kFirstRow, instance.rowframe->output->xmlImport->useTemplate)
                .empty();
}

int importByTemplate(RFRowframe& report, std::u16string file) {
    RFImportRequest request = {.text = file.data(), .flags = RF_IMPORT_FILE | RF_IMPORT_XML};
    return rfImportFile(report, &request);
}

int importRows(RFRowframe& report, const std::u16string& file, bool hasNames) {
    RFInstance& instance = report.instance;
    const auto fail = [](int result, std::u16string_view reason) {
        ShrNoteReason(reason);
        return result;
    };
    if (instance.presentation == RFPresentation::crosstab)
        return fail(RF_IMPORT_CROSSTAB, u"a crosstab takes no rows");
    const auto* const format = std::ranges::find_if(kFormats, [&](const Format& known) {
        return file.size() > known.ending.size() &&
               ShrEqualsIgnoringCase(file.substr(file.size() - known.ending.size()), known.ending);
    });
    if (format == std::end(kFormats))
        return fail(RF_IMPORT_BAD_ENDING, u"files with this ending cannot be imported");
    if (readsByTemplate(instance, *format))
        return importByTemplate(report, file);

    const RFDataWork work(instance, RFDataWork::Kind::leavesSource);
    const RFPatience patience(instance, u"Importing");
    const RFDataRows dataRows(instance);
    if (instance.columns->rows().isInPass())
        return fail(RF_IMPORT_BAD_REQUEST, u"the rows are in use");
    try {
        ShrRegion region = instance.formats.region();
        const RFNamedRequest request{file, hasNames, region};
        const std::unique_ptr<RFNamedRows> rows = format->open(request);
        if (rows->hasPlainNumbers) {
            region.decimalPoint = u'.';
            region.thousandsSeparator = u',';
        }
        const auto openAgain = [&] { return format->open(request); };
        const int result = NamedImport(report, *rows, region, format->format, openAgain).run();
        return RFDataWork::settle(instance) ? result : RF_IMPORT_CANCELLED;
    } catch (const RFUnreadableFile& error) {
        return fail(error.result, error.reason);
    }
}

} // namespace

int rfImportByName(RFRowframe& report, const std::u16string& file, bool hasNames) {
    const ShrReasonScope call;
    const int result = importRows(report, file, hasNames);
    if (const std::u16string reason = result < 0 ? call.reason({}) : std::u16string(); !reason.empty())
        ShrNoteReason(file + u": " + reason);
    return result;
}
