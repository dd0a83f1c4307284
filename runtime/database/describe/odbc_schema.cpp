// What an ODBC driver knows of tables and their columns.
#include "runtime/database/odbc.h"

#include <algorithm>

namespace {

CVColumnType exactTypeOf(const ShrDbColumn& column, SQLLEN type) {
    switch (column.type) {
    case ShrDbType::number:
        if (type == SQL_DECIMAL || type == SQL_NUMERIC || type == SQL_BIGINT)
            return CVColumnType::decimal;
        if (type == SQL_FLOAT || type == SQL_DOUBLE)
            return CVColumnType::number;
        if (type == SQL_REAL)
            return CVColumnType::real;
        return column.isUnsigned && type == SQL_INTEGER ? CVColumnType::unsignedInteger : CVColumnType::integer;
    case ShrDbType::longText:
        return CVColumnType::longText;
    case ShrDbType::binary:
        return CVColumnType::binary;
    case ShrDbType::date:
        return CVColumnType::date;
    case ShrDbType::time:
        return CVColumnType::time;
    case ShrDbType::datetime:
        return CVColumnType::datetime;
    case ShrDbType::other:
        return CVColumnType::other;
    default:
        return CVColumnType::text;
    }
}

constexpr SQLSMALLINT kNameBytes = 1024;

// One column of the answer to a catalog function.
std::vector<std::u16string> namesIn(SQLHANDLE answer, SQLUSMALLINT column) {
    std::vector<std::u16string> names;
    while (SQL_SUCCEEDED(SQLFetch(answer))) {
        std::u16string name(kNameBytes, u'\0');
        SQLLEN length = 0;
        if (SQL_SUCCEEDED(SQLGetData(answer, column, SQL_C_WCHAR, name.data(), kNameBytes, &length)))
            names.emplace_back(name.c_str());
    }
    return names;
}

// Databases without schemas have their tables in catalogs.
std::vector<std::u16string> askOfTable(SQLHANDLE connection, bool hasSchemas, std::u16string owner,
                                       std::u16string table, SQLUSMALLINT column, auto ask) {
    const OdbcHandle<SQL_HANDLE_STMT> answer(connection);
    const auto ownerIf = [&](bool isIt) { return isIt && !owner.empty() ? odbcText(owner) : nullptr; };
    constexpr SQLSMALLINT kEnded = SQL_NTS;
    if (!SQL_SUCCEEDED(
            ask(SQLHANDLE(answer), ownerIf(!hasSchemas), kEnded, ownerIf(hasSchemas), kEnded, odbcText(table), kEnded)))
        return {};
    return namesIn(answer, column);
}

} // namespace

std::vector<ShrDbColumn> OdbcStatement::describeFully() {
    std::vector<ShrDbColumn> columns = describe();
    for (size_t i = 0; i < columns.size(); ++i) {
        ShrDbColumn& column = columns[i];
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
        column.isUnsigned = type != SQL_BIT && number(SQL_DESC_UNSIGNED) == SQL_TRUE;
        column.exactType = exactTypeOf(column, type);
        column.isIdentity = number(SQL_DESC_AUTO_UNIQUE_VALUE) == SQL_TRUE;
        column.allowsNulls = number(SQL_DESC_NULLABLE) != SQL_NO_NULLS;
        // Drivers make up a size for what has none. Bytes are held as hexadecimal digits behind "0x".
        const bool isUnlimited = type == SQL_LONGVARCHAR || type == SQL_WLONGVARCHAR || type == SQL_LONGVARBINARY;
        column.length = isUnlimited ? 0 : column.type == ShrDbType::binary ? 2 * column.length + 2 : column.length;
    }
    return columns;
}

std::vector<std::u16string> OdbcConnection::primaryKey(std::u16string_view owner, std::u16string_view table) {
    constexpr SQLUSMALLINT kColumnName = 4;
    return askOfTable(m_handle, !info(SQL_SCHEMA_TERM).empty(), std::u16string(owner), std::u16string(table),
                      kColumnName, SQLPrimaryKeysW);
}

std::vector<std::u16string> OdbcConnection::uniqueColumns(std::u16string_view owner, std::u16string_view table) {
    constexpr SQLUSMALLINT kColumnName = 9;
    auto names =
        askOfTable(m_handle, !info(SQL_SCHEMA_TERM).empty(), std::u16string(owner), std::u16string(table), kColumnName,
                   [](auto... where) { return SQLStatisticsW(where..., SQL_INDEX_UNIQUE, SQL_QUICK); });
    std::erase(names, u""); // a row about the table itself
    return names;
}

bool OdbcConnection::hasTable(std::u16string_view name) {
    constexpr SQLUSMALLINT kTableName = 3;
    std::u16string table = writer().storedName({std::u16string(name)});
    const OdbcHandle<SQL_HANDLE_STMT> answer(m_handle);
    if (!SQL_SUCCEEDED(SQLTablesW(answer, nullptr, 0, nullptr, 0, odbcText(table), SQL_NTS, nullptr, 0)))
        return false;
    const std::vector<std::u16string> names = namesIn(answer, kTableName); // "_" stood for any character
    return std::ranges::find(names, table) != names.end();
}
