// An ODBC driver for a database that rowframe does not know. It lets everybody in, and runs nothing.
#include <sql.h>
#include <sqlext.h>
#include <sqlucode.h>

#include <algorithm>
#include <string_view>

extern "C" {

// Every handle is the address of the same static variable: it is not null, which is enough, as no
// function here looks behind it.
SQLRETURN SQLAllocHandle(SQLSMALLINT, SQLHANDLE, SQLHANDLE* made) {
    static int any;
    *made = &any;
    return SQL_SUCCESS;
}
SQLRETURN SQLFreeHandle(SQLSMALLINT, SQLHANDLE) {
    return SQL_SUCCESS;
}
SQLRETURN SQLSetEnvAttr(SQLHENV, SQLINTEGER, SQLPOINTER, SQLINTEGER) {
    return SQL_SUCCESS;
}
SQLRETURN SQLSetConnectAttrW(SQLHDBC, SQLINTEGER, SQLPOINTER, SQLINTEGER) {
    return SQL_SUCCESS;
}
// Connects whatever the connection string says, and leaves the completed string and its length
// unwritten.
SQLRETURN SQLDriverConnectW(SQLHDBC, SQLHWND, SQLWCHAR*, SQLSMALLINT, SQLWCHAR*, SQLSMALLINT, SQLSMALLINT*,
                            SQLUSMALLINT) {
    return SQL_SUCCESS;
}
SQLRETURN SQLDisconnect(SQLHDBC) {
    return SQL_SUCCESS;
}
// Each statement fails, and SQLGetDiagRecW has no record that says why, so a caller must cope with
// an error without a message.
SQLRETURN SQLExecDirectW(SQLHSTMT, SQLWCHAR*, SQLINTEGER) {
    return SQL_ERROR;
}
SQLRETURN SQLGetDiagRecW(SQLSMALLINT, SQLHANDLE, SQLSMALLINT, SQLWCHAR*, SQLINTEGER*, SQLWCHAR*, SQLSMALLINT,
                         SQLSMALLINT*) {
    return SQL_NO_DATA;
}

// Just the name of the database and its quote are known; other questions end in SQL_ERROR, so a
// caller needs defaults for them.
SQLRETURN SQLGetInfoW(SQLHDBC, SQLUSMALLINT what, SQLPOINTER answer, SQLSMALLINT, SQLSMALLINT* bytes) {
    constexpr std::u16string_view kName = u"Strange", kQuote = u"|";
    const std::u16string_view text = what == SQL_DBMS_NAME               ? kName
                                     : what == SQL_IDENTIFIER_QUOTE_CHAR ? kQuote
                                                                         : std::u16string_view();
    if (text.empty())
        return SQL_ERROR;
    *std::ranges::copy(text, static_cast<SQLWCHAR*>(answer)).out = 0;
    *bytes = SQLSMALLINT(text.size() * sizeof(char16_t));
    // The length was given in bytes and without the closing zero: Strange counts 14.
    return SQL_SUCCESS;
}

} // extern "C"
