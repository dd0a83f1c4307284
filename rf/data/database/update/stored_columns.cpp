/*
 * Writes the values of a report's columns into SQL for the table it updates, as literals or as "?"
 * with binds, in the form that suits the stored column. appendCondition() and appendValue() ask
 * bindFor() for that form, and append() puts it into the text. What they need to know of the table
 * is asked at the first use and kept in a Known, which later updates of the report may share for
 * five minutes. A failed question marks that Known as doubtful, and the caller finds the error in
 * interruption().
 */
#include "rf/data/database/update/stored_columns.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/text/padding.h"

#include <chrono>
#include <cmath>

namespace {

// What a report was told of a table.
struct Told { // among the states of a report
    // The update table, the six texts of the login and the column names with their sign. When one
    // of them differs, the answers may belong to another table and are asked again.
    std::vector<std::u16string> about;
    std::chrono::steady_clock::time_point until; // somebody may change the table
    std::shared_ptr<RFStoredColumns::Known> known;
};

std::shared_ptr<RFStoredColumns::Known> knownOf(const RFRowframe& report, const CVTransaction& transaction) {
    constexpr std::chrono::minutes kTablesStay(5);
    if (rfConnectedReport(*report.instance.report).table->connection.transaction) // a host may change a table itself
        return std::make_shared<RFStoredColumns::Known>();
    const ShrDbLogin& login = transaction.login;
    std::vector<std::u16string> about = {report.table->updateTable};
    for (const auto* text :
         {&login.dbms, &login.server, &login.database, &login.logId, &login.userId, &login.parameters})
        about.push_back(text->value_or(u""));
    // The sign belongs to it because operator[] asks only about columns that are updatable or
    // keys: one that becomes updatable has no target in the old answers.
    for (const RFColumnDef& column : report.instance.columns->columns)
        about.push_back(column.databaseName +
                        (column.flags.hasAny({RFColumnFlag::updatable, RFColumnFlag::key}) ? u"+" : u"-"));
    Told& told = report.instance.states.of<Told>();
    const auto now = std::chrono::steady_clock::now();
    // A new Known takes the place of the old one, which is not cleared, because an update that
    // still runs may hold the same pointer.
    if (!told.known || told.known->isDoubtful || now > told.until || told.about != about)
        told = {std::move(about), now + kTablesStay, std::make_shared<RFStoredColumns::Known>()};
    return told.known;
}

} // namespace

RFStoredColumns::RFStoredColumns(const RFRowframe& report, CVTransaction& transaction)
    : RFStoredColumns(report, transaction.connection->writer(), &transaction) {
    m_known = knownOf(report, transaction);
}

RFStoredColumns::RFStoredColumns(const RFRowframe& report, const ShrSqlWriter& writer, Known known)
    : RFStoredColumns(report, writer, nullptr) {
    // Once filled up to the number of columns, neither list is empty, and that is how operator[]
    // and known() tell that nothing is to be asked. They must not ask here, as m_transaction is
    // null.
    m_known = std::make_shared<Known>(std::move(known));
    m_known->targets.resize(m_names.size());
    m_known->fillings.resize(m_names.size());
}

RFStoredColumns::RFStoredColumns(const RFRowframe& report, const ShrSqlWriter& writer, CVTransaction* transaction)
    : writer(writer), table(writer.name(report.table->updateTable)), m_columns(*report.instance.columns),
      m_tableName(report.table->updateTable), m_transaction(transaction) {
    for (const RFColumnDef& column : m_columns.columns)
        m_names.push_back(writer.lastName(column.databaseName));
}

const ShrDbTarget& RFStoredColumns::operator[](int column) {
    if (!m_known->targets.empty())
        return m_known->targets[size_t(column)];
    // The two lists run in step: with columns 1, 2 and 4 wanted, targets[2] is the answer for
    // column 4. Columns that are not wanted keep a default target.
    std::vector<int> numbers;
    std::vector<std::u16string_view> names;
    for (int number = 1; number < m_columns.count(); ++number) {
        const RFColumnDef& definition = m_columns.columns[number];
        if (!definition.isFetched() || !definition.flags.hasAny({RFColumnFlag::updatable, RFColumnFlag::key}))
            continue;
        numbers.push_back(number);
        names.push_back(definition.databaseName);
    }
    const std::vector<ShrDbTarget> targets = ShrDbDescribeTargets(*m_transaction, m_tableName, names);
    // The targets are stored even after a failure, so that this update does not ask again. The
    // doubt noted here keeps the next one from taking them over.
    noteInterruption();
    m_known->targets.resize(m_names.size());
    for (size_t i = 0; i < numbers.size(); ++i)
        m_known->targets[size_t(numbers[i])] = targets[i];
    return m_known->targets[size_t(column)];
}

void RFStoredColumns::noteInterruption() {
    if (!m_transaction->isInterrupted())
        return;
    doubt();
    // The first error stays, since later ones may only follow from it.
    if (!m_interruption)
        m_interruption = *m_transaction;
}

// Asked once. A database that does not tell is taken to have triggers.
RFStoredColumns::Known& RFStoredColumns::known() {
    if (!m_known->fillings.empty())
        return *m_known;
    // Sized before the question, so that a failed one is not repeated: at the next call the list
    // is no longer empty.
    m_known->fillings.resize(m_names.size());
    const auto filled = ShrDbFilledColumns(*m_transaction, m_tableName);
    noteInterruption();
    m_known->hasTriggers = !filled;
    for (const auto& [name, filling] : filled.value_or(std::vector<ShrDbFilledColumn>())) {
        if (name.empty()) {
            m_known->hasTriggers = true;
            m_known->mayChangeKeys |= filling == Filling::evenKeys;
            continue;
        }
        if (filling == Filling::always)
            m_known->refreshed.push_back(name);
        // There is no stop at the first match: several columns of the report may show the same
        // stored one, and each needs its filling.
        for (int number = 1; number < m_columns.count(); ++number) {
            if (!m_columns.columns[number].isFetched() ||
                !writer.isNameOf(m_columns.columns[number].databaseName, name))
                continue;
            // Kept in a list of its own, so that it does not overwrite a filling which the same
            // column has from another entry.
            if (filling == Filling::respelled)
                m_known->respelled.push_back(number);
            else
                m_known->fillings[size_t(number)] = filling;
        }
    }
    return *m_known;
}

bool RFStoredColumns::isRefreshed(const std::u16string& storedName) {
    known();
    return std::ranges::count(m_known->refreshed, storedName) > 0;
}

bool RFStoredColumns::isSame(int column, const RFValueView& a, const RFValueView& b) {
    // Bytes may be typed in small letters, and without "0x".
    if (m_columns.columns[column].flags.has(RFColumnFlag::binaryHex) && !a.isNull() && !b.isNull()) {
        const auto bytes = ShrBytesFromHex(a.text);
        // Without the test of bytes, two different texts that are no hex digits would both give
        // nothing and count as equal.
        return a.text == b.text || (bytes && bytes == ShrBytesFromHex(b.text));
    }
    if (!rfIsText(a.type) || a.isNull() || b.isNull())
        return rfCompareValues(a, b) == 0;
    // Texts that differ only in their padding are the same just where the column pads. The column
    // is looked at last because that may ask the database.
    return a.text == b.text ||
           (ShrWithoutPadding(a.text) == ShrWithoutPadding(b.text) && (*this)[column].oddity == ShrDbOddity::padded);
}

bool RFStoredColumns::isApproximate(RFValueType type) {
    return !rfIsText(type) && type != RFValueType::longInteger && type != RFValueType::unsignedLong;
}

// Where days are texts, "2026-07-31 00:00:00" is not found among those like "2026-07-16". A column that keeps what
// comes would show 7 as 7.0.
RFValueView RFStoredColumns::spelledAsStored(int column, RFValueView value) {
    // Up to 2^53, or 9007199254740992, a double holds every whole number, so the way through
    // int64_t loses nothing. Larger ones stay as they are.
    constexpr double kLastExact = 1LL << 53;
    if (value.type == RFValueType::number && !value.isNull() && std::trunc(value.number) == value.number &&
        std::fabs(value.number) <= kLastExact && (*this)[column].type == ShrDbType::anything)
        return RFValueView::ofDecimal(RFDecimal::fromInteger(int64_t(value.number)));
    const bool hasDay = (value.type == RFValueType::datetime || value.type == RFValueType::date) && !value.isNull();
    if (!hasDay || !m_transaction || writer.dialect().plainDaysQuery.empty())
        return value;
    // Asked before the first value is written, so that those of this update do not count.
    const auto [known, isNew] = m_havePlainDays.try_emplace(column);
    if (isNew)
        known->second = ShrDbHasPlainDays(*m_transaction, m_tableName, m_columns.columns[column].databaseName);
    // The outer test is whether there is an answer, the inner one what it says. With plain days,
    // midnight of 2026-07-31 goes as a date, without them as a moment. A value with a time of day
    // keeps its type.
    if (known->second && ShrDbIsMidnight(value.dateTime))
        value.type = *known->second ? RFValueType::date : RFValueType::datetime;
    return value;
}

ShrDbBind RFStoredColumns::bindFor(int column, const RFValueView& value, bool isCompared, bool isLiteral) {
    using Flags = ShrSqlDialect::Flags;
    const RFColumnDef& definition = m_columns.columns[column];
    // The version of a row may be made of bytes.
    const bool isVersion =
        definition.type == RFValueType::timestamp && !value.isNull() && value.text.starts_with(u"0x");
    ShrDbBind bind = {spelledAsStored(column, value), definition.flags.has(RFColumnFlag::binaryHex) || isVersion};
    // Where the column stores moments, the time zone offset is sent with the value. It tells the two hours apart when
    // clocks are put back.
    bind.hasZone = value.type == RFValueType::datetime && !value.isNull() && value.dateTime.offset() &&
                   !writer.dialect().asZoned.first.empty() && (*this)[column].oddity == ShrDbOddity::followsClocks;
    bind.isText = ShrDbMayBeRounded(value) && ShrDbTakesAsText((*this)[column], value);

    const Flags flags = writer.dialect().flags;
    const bool mindsFlags = flags == Flags::bytes || (flags == Flags::texts && isLiteral);
    // From here on only 0, 1 and null matter, the values that a flag can have. A null is caught
    // before asNumber() is called.
    if (!mindsFlags || !rfIsNumeric(value.type) || !(value.isNull() || value.asNumber() == 0 || value.asNumber() == 1))
        return bind;
    const ShrDbTarget& stored = (*this)[column];
    // The second field of the bind says that the text stands for bytes, so 1 becomes the byte 01.
    // In a condition the value goes on below instead.
    if (stored.oddity == ShrDbOddity::bit && !isCompared)
        return {value.isNull() ? RFValueView(RFValueType::string)
                               : RFValueView::ofText(value.asNumber() == 1 ? u"01" : u"00"),
                true};
    // As a text, 0 is the year 2000 to MariaDB. Any other number may be written so, too.
    const bool mayBeYear = flags == Flags::bytes && !isLiteral && stored.oddity == ShrDbOddity::none;
    if (mayBeYear && stored.type == ShrDbType::number && !value.isNull() && value.asNumber() == 0)
        return {RFValueView::ofText(u"0000")};
    bind.isText |= stored.oddity == ShrDbOddity::flag;
    return bind;
}

bool RFStoredColumns::append(std::u16string& sql, int column, const ShrDbBind& bind, std::vector<ShrDbBind>* values) {
    // Looks at the targets without operator[], which might start a query. For a number that may be
    // rounded, bindFor() has looked the column up before, so the answer is there.
    const bool isMoney = !m_known->targets.empty() && m_known->targets[size_t(column)].oddity == ShrDbOddity::money &&
                         ShrDbMayBeRounded(bind.value);
    const auto [open, close] = isMoney        ? writer.dialect().asMoney
                               : bind.hasZone ? writer.dialect().asZoned
                                              : decltype(ShrSqlDialect::asMoney)();
    sql += open;
    const bool isWritten = values || writer.appendLiteral(sql, bind);
    if (values) {
        sql += u'?';
        values->push_back(bind);
    }
    sql += close;
    return isWritten;
}

bool RFStoredColumns::appendValue(std::u16string& sql, int column, const RFValueView& value,
                                  std::vector<ShrDbBind>* values) {
    return append(sql, column, bindFor(column, value, false, !values), values);
}

// The text before and after the column and the value that makes them comparable.
std::pair<std::u16string_view, std::u16string_view> RFStoredColumns::castFor(int column, const RFValueView& value,
                                                                             Match match) {
    const ShrSqlDialect& dialect = writer.dialect();
    if (m_columns.columns[column].flags.has(RFColumnFlag::binaryHex) && (*this)[column].oddity == ShrDbOddity::bitField)
        return {u"cast(", u" as binary)"};
    if (value.type == RFValueType::string && dialect.lacksEquality &&
        (*this)[column].oddity == ShrDbOddity::withoutEquality)
        return {u"cast(", u" as text)"};
    if (match == Match::exact || !isApproximate(value.type))
        return {};
    if (!dialect.asMoment.first.empty() && rfIsDateTime(value.type))
        return dialect.asMoment;
    const ShrDbTarget& stored = (*this)[column];
    // With both sides cast to a real, 0.1 finds the nearest value that a column of single
    // precision holds. Other columns are compared as they stand, which leaves them their index.
    if (stored.type == ShrDbType::looseText || stored.digits == ShrDbDigits::single)
        return {u"cast(", dialect.asReal};
    return {};
}

// Makes the comparison exact, so that a change by somebody else from "Zoe" to "Zoë" is found. Keys are compared by the
// column's own collation, because only that uses the index.
std::u16string_view RFStoredColumns::exactnessFor(int column, const RFValueView& value) {
    const RFColumnDef& definition = m_columns.columns[column];
    const ShrSqlDialect& dialect = writer.dialect();
    if (value.type != RFValueType::string || rfIsKey(definition) || definition.flags.has(RFColumnFlag::binaryHex) ||
        dialect.exactly.empty() || !(*this)[column].isLoose)
        return {};
    return (*this)[column].oddity == ShrDbOddity::padded ? dialect.exactlyPadded : dialect.exactly;
}

// A column of bytes may hold a text there, and that looks like bytes which somebody has typed without "0x".
bool RFStoredColumns::appendTextOrBytes(std::u16string& sql, int column, const RFValueView& value,
                                        std::vector<ShrDbBind>* values) {
    // For "4a6f" this gives (name = ? OR name = ?), with the value once as a text and once as
    // bytes; for "hello" only the first half. The brackets keep the OR apart from the AND that
    // appendKey() puts between conditions.
    sql.append(u"(").append(name(column)).append(u" = ");
    bool isWritten = append(sql, column, {value}, values);
    if (ShrBytesFromHex(value.text)) {
        sql.append(u" OR ").append(name(column)).append(u" = ");
        isWritten = append(sql, column, {value, true}, values) && isWritten;
    }
    sql += u')';
    return isWritten;
}

bool RFStoredColumns::appendCondition(std::u16string& sql, int column, const RFValueView& value, Match match,
                                      std::vector<ShrDbBind>* values) {
    // In SQL nothing equals null, not even null. No value is added, so the list may be shorter
    // than the number of conditions.
    if (value.isNull()) {
        sql.append(name(column)).append(u" IS NULL");
        return true;
    }
    const bool isBytes = m_columns.columns[column].flags.has(RFColumnFlag::binaryHex);
    if (isBytes && writer.dialect().columnsTakeAll && !value.text.starts_with(u"0x"))
        return appendTextOrBytes(sql, column, value, values);
    const auto [open, close] = castFor(column, value, match);
    // The cast goes round both sides, so that they have the same type, as in cast(name as text) =
    // cast(? as text).
    sql.append(open).append(name(column)).append(close).append(u" = ").append(open);
    const bool isWritten = append(sql, column, bindFor(column, value, true, !values), values);
    sql.append(close).append(exactnessFor(column, value));
    return isWritten;
}
