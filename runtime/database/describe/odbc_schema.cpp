// What an ODBC driver knows of tables and their columns.
#include "runtime/database/drivers/odbc.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// This counts bytes, as ODBC wants the room for wide texts: at two bytes a character it is 512
// characters with the terminator. The strings below have this many characters, so a driver that
// keeps to the limit stays well within them.
constexpr SQLSMALLINT kNameBytes = 1024;

// One column of the answer to a catalog function.
std::vector<std::u16string> namesIn(SQLHANDLE answer, SQLUSMALLINT column) {
    std::vector<std::u16string> names;
    // A failed fetch ends the list just as the last row does, so the caller gets the names read
    // until then. A null leaves the zeroed buffer as it was and comes out as an empty name.
    while (SQL_SUCCEEDED(SQLFetch(answer))) {
        std::u16string name(kNameBytes, u'\0');
        SQLLEN length = 0;
        if (SQL_SUCCEEDED(SQLGetData(answer, column, SQL_C_WCHAR, name.data(), kNameBytes, &length)))
            names.emplace_back(name.c_str());
    }
    return names;
}

// Databases without schemas have their tables in catalogs.
std::vector<std::u16string> askOfTable(OdbcConnection& connection, bool hasSchemas, std::u16string owner,
                                       std::u16string table, SQLUSMALLINT column, auto ask) {
    const OdbcHandle<SQL_HANDLE_STMT> answer(connection.handle());
    // The owner goes in as schema or as catalog, not as both. The place left over gets null, which
    // narrows nothing, and an empty owner leaves both places null.
    const auto ownerIf = [&](bool isIt) { return isIt && !owner.empty() ? odbcText(owner) : nullptr; };
    constexpr SQLSMALLINT kEnded = SQL_NTS;
    // A refused question gives an empty list, which callers cannot tell from a table that has no
    // such columns.
    if (!SQL_SUCCEEDED(connection.finish([&] {
            return ask(SQLHANDLE(answer), ownerIf(!hasSchemas), kEnded, ownerIf(hasSchemas), kEnded, odbcText(table),
                       kEnded);
        })))
        return {};
    return namesIn(answer, column);
}

} // namespace

// Starts from what describe gives and asks the driver for the rest, one attribute at a time. ODBC
// numbers columns from 1, hence i + 1 in both helpers.
std::vector<ShrDbColumn> OdbcStatement::describeFully() {
    std::vector<ShrDbColumn> columns = describe();
    for (size_t i = 0; i < columns.size(); ++i) {
        ShrDbColumn& column = columns[i];
        // The return code is not looked at: an attribute that the driver does not answer stays 0,
        // and in the helper below an empty text.
        const auto number = [&](SQLUSMALLINT what) {
            SQLLEN answer = 0;
            SQLColAttributeW(m_handle, SQLUSMALLINT(i + 1), what, nullptr, 0, nullptr, &answer);
            return answer;
        };
        const auto text = [&](SQLUSMALLINT what) {
            std::u16string answer(kNameBytes, u'\0');
            SQLColAttributeW(m_handle, SQLUSMALLINT(i + 1), what, answer.data(), kNameBytes, nullptr, nullptr);
            return std::u16string(answer.c_str());
        };
        column.baseName = text(SQL_DESC_BASE_COLUMN_NAME);
        if (column.baseName.empty())
            column.baseName = column.name;
        column.owner = text(SQL_DESC_SCHEMA_NAME);
        if (column.owner.empty()) // a database without schemas has its tables in catalogs
            column.owner = text(SQL_DESC_CATALOG_NAME);
        const SQLLEN type = number(SQL_DESC_CONCISE_TYPE);
        // ODBC calls columns that are not numeric unsigned as well, so this flag tells something
        // only together with a numeric type.
        column.isUnsigned = type != SQL_BIT && number(SQL_DESC_UNSIGNED) == SQL_TRUE;
        if (column.isUnsigned && type == SQL_INTEGER)
            column.exactType = CVColumnType::unsignedInteger;
        column.isIdentity = number(SQL_DESC_AUTO_UNIQUE_VALUE) == SQL_TRUE;
        column.allowsNulls = number(SQL_DESC_NULLABLE) != SQL_NO_NULLS;
        // Drivers make up a size for what has none. Bytes are held as hexadecimal digits behind "0x".
        constexpr uint32_t kMadeUpLength = 255;
        // A size of 255 is doubted only where the column belongs to no table: a varchar(255) of a
        // table keeps its 255.
        const bool isUnlimited = type == SQL_LONGVARCHAR || type == SQL_WLONGVARCHAR || type == SQL_LONGVARBINARY ||
                                 (column.table.empty() && column.length == kMadeUpLength);
        // Here 0 means no limit. 16 bytes become 2 * 16 + 2 = 34 characters.
        column.length = isUnlimited ? 0 : column.type == ShrDbType::binary ? 2 * column.length + 2 : column.length;
    }
    return columns;
}

// Shows the first rows, if the server can keep the select from changing anything. It must be quick, as the select will
// run again in full.
int OdbcStatement::peek(int rows, const ShrDbValueVisitor& visit) {
    // Here the statement itself has run, and showRows keeps what it reads so that fetch can give
    // it again. Otherwise a second statement does the looking and its rows are dropped.
    if (keepsFirstRows) {
        const int seen = showRows(rows, visit);
        if (status != kIsWork)
            return seen;
        closeCursor(); // one of them was refused as it changes something, and now it may
        return run(0, 1) ? showRows(rows, visit) : 0;
    }
    const ShrSqlDialect& dialect = m_connection->writer().dialect();
    // A look needs a select without parameters, as there are no values for them yet, a dialect
    // that can limit the rows, and a connection that can refuse changes. Otherwise no row is seen.
    if (m_work != ShrSqlWork::none || !m_parameters.empty() || dialect.firstRows.empty() ||
        !m_connection->refusesWork())
        return 0;
    const bool isWorking = m_connection->isWorking(); // then a function could change something
    const auto command = [&](std::u16string_view sql) { return sql.empty() || m_connection->command(sql); };
    // The savepoint guards the work that is already open: whatever the look does or breaks is
    // rolled back to here, and the work goes on.
    if (isWorking && !command(u"savepoint rf_look"))
        return 0;
    const int seen = command(dialect.beginsShortWork) ? showFirst(rows, visit) : 0;
    // The short work is ended even if its beginning failed, and before the rollback, as it began
    // after the savepoint.
    command(dialect.endsShortWork);
    if (isWorking)
        command(u"rollback to savepoint rf_look");
    return seen;
}

// Runs the select inside another one that limits its rows, on a statement of its own, so that this
// one stays prepared as it is.
int OdbcStatement::showFirst(int rows, const ShrDbValueVisitor& visit) {
    constexpr SQLULEN kMostSeconds = 1;
    OdbcStatement first(m_connection);
    // Closing semicolons and blanks would break the brackets: "select 1 ; " becomes "select 1".
    // The line break before the closing bracket ends a "--" comment that the select may end with.
    const std::u16string_view select = std::u16string_view(m_sql).substr(0, m_sql.find_last_not_of(u"; \t\r\n") + 1);
    if (!first.prepare(u"select * from (" + std::u16string(select) + u"\n) as first_rows " +
                       std::u16string(m_connection->writer().dialect().firstRows) + ShrIntegerText(rows)))
        return 0;
    // The limit is set on the statement of the look alone, so the real run is not bound by it.
    SQLSetStmtAttrW(first.m_handle, SQL_ATTR_QUERY_TIMEOUT, SQLPOINTER(kMostSeconds), 0);
    return (m_connection->isWorking() ? first.execute({}) : first.m_work == ShrSqlWork::none && first.runOnce(0, 1))
               ? first.showRows(rows, visit)
               : 0;
}

// Kept as texts, as most values travel anyway.
int OdbcStatement::showRows(int rows, const ShrDbValueVisitor& visit) {
    constexpr size_t kMostCharacters = 8'000'000;
    // These lists run parallel to the columns, and so do the values of a row.
    std::vector<bool> areNumbers, areEndless, areShown;
    std::vector<ShrDbWanted> wanted;
    m_names.clear();
    for (const ShrDbColumn& column : describe()) {
        m_names.push_back(column.name);
        const bool isMoney = column.oddity == ShrDbOddity::money; // as a text it has a currency sign
        areShown.push_back(column.type != ShrDbType::binary && column.type != ShrDbType::other);
        areNumbers.push_back(column.type == ShrDbType::number || column.type == ShrDbType::flag);
        areEndless.push_back(column.isUnlimited);
        // Money is fetched as a number because of that sign. Bytes and odd types are not fetched
        // for a mere look, but rows that are kept must be whole, so then they are.
        wanted.push_back({isMoney                             ? RFValueType::number
                          : areShown.back() || keepsFirstRows ? RFValueType::string
                                                              : RFValueType::none});
    }
    fetchAs(wanted);
    std::deque<std::vector<std::optional<std::u16string>>> first; // not yet a part of what fetch gives
    size_t characters = 0;
    int seen = 0;
    // Nobody waits for a thousand rows of a slow select: those of a moment must do.
    const auto end = std::chrono::steady_clock::now() + kPortionTime;
    // At least one row is waited for, however long it takes.
    const auto isHeldUp = [&] { return seen > 0 && mayWait() && std::chrono::steady_clock::now() > end; };
    // The fetch comes last, so no row is taken from the cursor once another condition has ended
    // the loop.
    for (; seen < rows && characters < kMostCharacters && !isHeldUp() && fetch(); ++seen) {
        std::vector<std::optional<std::u16string>>& kept = first.emplace_back(wanted.size());
        for (size_t i = 0; i < wanted.size(); ++i) {
            const RFValueView& stored = row()[i];
            const bool isRead = areNumbers[i] && rfIsText(stored.type) && !stored.isNull();
            // Numbers that came as texts are read back, so that the visitor learns whether they
            // are whole. What cannot be read as a number is shown as the text it is.
            const RFDecimal number = !isRead         ? RFDecimal::null()
                                     : areEndless[i] ? RFDecimal::fromText(stored.text)
                                                     : ShrDbExactDecimal(stored.text);
            if (!number.isNull())
                visit(i, RFValueView::ofDecimal(number), number.scale() == 0);
            else if (areShown[i])
                visit(i, stored, false);
            // A null stays an empty optional. The characters count only for kept rows, so the
            // limit on them bounds what is held in memory.
            if (keepsFirstRows && !stored.isNull())
                characters += kept[i].emplace(stored.asText()).size();
        }
    }
    if (!keepsFirstRows)
        return seen;
    m_firstRows = std::move(first);
    // The kept rows are still to be given by fetch, so the count begins anew.
    m_rowsFetched = 0;
    m_isAtEnd = status == kNoRow;
    // More rows may follow, so the full number is returned even if time or room ran out first:
    // with 1000 wanted and 40 seen it is 1000, and the 40 do not pass for the whole result.
    if (!m_isAtEnd)
        return succeeded() ? rows : seen;
    clear(); // fetch tells of the end, once it is there
    return seen;
}

// The number is the place of the column's name in the answer that ODBC lays down. The answer is
// sorted by place in the key, so the names keep the key's order. An empty word for "schema" means
// that the database has none.
std::vector<std::u16string> OdbcConnection::primaryKey(std::u16string_view owner, std::u16string_view table) {
    constexpr SQLUSMALLINT kColumnName = 4;
    return askOfTable(*this, !info(SQL_SCHEMA_TERM).empty(), std::u16string(owner), std::u16string(table), kColumnName,
                      SQLPrimaryKeysW);
}

// The columns of all unique indexes come in one list, so a column that is in two of them is named
// twice.
std::vector<std::u16string> OdbcConnection::uniqueColumns(std::u16string_view owner, std::u16string_view table) {
    constexpr SQLUSMALLINT kColumnName = 9;
    auto names =
        askOfTable(*this, !info(SQL_SCHEMA_TERM).empty(), std::u16string(owner), std::u16string(table), kColumnName,
                   [](auto... where) { return SQLStatisticsW(where..., SQL_INDEX_UNIQUE, SQL_QUICK); });
    std::erase(names, u""); // a row about the table itself
    return names;
}

bool OdbcConnection::hasTable(std::u16string_view name) {
    constexpr SQLUSMALLINT kTableName = 3;
    // The name is first spelled as the database stores it, since the comparison at the end is
    // exact.
    std::u16string table = writer().storedName({std::u16string(name)});
    const OdbcHandle<SQL_HANDLE_STMT> answer(m_handle);
    const auto ask = [&] { return SQLTablesW(answer, nullptr, 0, nullptr, 0, odbcText(table), SQL_NTS, nullptr, 0); };
    if (!SQL_SUCCEEDED(finish(ask)))
        return false;
    // Asked for "order_line", a driver may also name "orderXline"; only the exact name counts. No
    // schema is given, so a table of any owner will do.
    const std::vector<std::u16string> names = namesIn(answer, kTableName); // "_" stood for any character
    return std::ranges::find(names, table) != names.end();
}
