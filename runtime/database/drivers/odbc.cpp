// ODBC: every database server that there is a driver for.
#include "runtime/database/drivers/odbc.h"
#include "platform/trace.h"

#include "platform/process/kept_letters.h"
#include "runtime/database/transaction.h"
#include "runtime/database/waiting.h"
#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <unicode/ucal.h>

#include <algorithm>
#include <array>
#include <mutex>
#include <odbcinst.h>

namespace {

constexpr int kDefaultTimeout = 15;   // seconds that a server may take to let us in
constexpr int kCancelTimeout = 5;     // the same for a cancel, for which others wait
constexpr int kMostTries = 5;         // of a command that a cancel may end in the place of another one
constexpr size_t kShortestSecret = 4; // a shorter password would blank out half of a message
// Settings that are meant for this program and not for the driver. connectionText leaves them out,
// whatever their case.
constexpr std::u16string_view kOwnSettings[] = {
    u"DisableBind",        u"DisableBindWhenListInArgs", u"NoCheckNullBind", u"DelimitIdentifier",  u"Timeout",
    u"CommitOnDisconnect", u"UseContextObject",          u"TimeStamp",       u"OJSyntax",           u"DecimalSeparator",
    u"StaticBind",         u"IdentifierQuoteChar",       u"TrimSpaces",      u"GenerateEqualsNull", u"OnlyReads"};

SQLHANDLE environment() {
    // Made at the first call and shared by the connections of the process. ODBC wants its version
    // set before a connection is allocated, so the second static has to follow the first. Null
    // when the version is not accepted.
    static const OdbcHandle<SQL_HANDLE_ENV> handle(SQL_NULL_HANDLE);
    static const auto result = SQLSetEnvAttr(handle, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
    return SQL_SUCCEEDED(result) ? SQLHANDLE(handle) : SQL_NULL_HANDLE;
}

// Calls take(state, code, text) for everything that the driver has to say.
void forEachRemark(SQLSMALLINT kind, SQLHANDLE handle, auto take) {
    std::u16string state(SQL_SQLSTATE_SIZE + 1, u'\0');
    std::u16string text(2000, u'\0');
    SQLINTEGER code = 0;
    SQLSMALLINT length = 0;
    // Records count from 1, and the loop ends when there is none left. A remark that is longer
    // than the buffer arrives cut, which still counts as success.
    for (SQLSMALLINT record = 1; SQL_SUCCEEDED(SQLGetDiagRecW(kind, handle, record, odbcText(state), &code,
                                                              odbcText(text), SQLSMALLINT(text.size()), &length));
         ++record)
        take(std::u16string_view(state).substr(0, SQL_SQLSTATE_SIZE), code, std::u16string_view(text.c_str()));
}

std::u16string firstOf(const std::optional<std::u16string>& text, const std::optional<std::u16string>& otherwise) {
    // A text that is there but empty counts as missing, so the second one gets its turn.
    return text && !text->empty() ? *text : otherwise.value_or(u"");
}

// Otherwise the login's server is the name of a configured data source.
bool namesSource(const ShrDbParameters& parameters) {
    return parameters.text(u"DSN") || parameters.text(u"Driver") || parameters.text(u"FileDSN");
}

// With what a FileDSN holds: the driver manager reads such files for 8-bit texts alone.
ShrDbParameters withFile(ShrDbParameters parameters) {
    const auto file = parameters.text(u"FileDSN");
    std::string content(4096, '\0');
    // Without a file, or with one that cannot be read, the parameters go back as they came, and a
    // FileDSN among them stays.
    if (!file ||
        !SQLReadFileDSN(ShrToUtf8(*file).c_str(), "ODBC", nullptr, content.data(), WORD(content.size()), nullptr))
        return parameters;
    ShrDbParameters found(ShrFromUtf8(content.c_str()));
    for (ShrDbParameters::Entry& entry : found.entries) {
        // What the login says itself wins over the file. FileDSN is taken out afterwards, as its
        // content now stands among the entries.
        if (!parameters.text(entry.name))
            parameters.entries.push_back(std::move(entry));
    }
    std::erase_if(parameters.entries, [](const auto& entry) { return ShrEqualsIgnoringCase(entry.name, u"FileDSN"); });
    return parameters;
}

// What the configured data source has for a setting; empty when it, or the login, has none.
std::string sourceSetting(const ShrDbLogin& login, const ShrDbParameters& parameters, const char* name) {
    // The server is the name of a data source only when the parameters name neither DSN, Driver
    // nor FileDSN. Otherwise it is a real server, and just a DSN can lead to a section of
    // odbc.ini.
    const std::u16string server = namesSource(parameters) ? u"" : login.server.value_or(u"");
    const std::string source = ShrToUtf8(parameters.text(u"DSN").value_or(server));
    char configured[300] = "";
    if (!source.empty())
        SQLGetPrivateProfileString(source.c_str(), name, "", configured, sizeof configured, "odbc.ini");
    return configured;
}

// The options that the login or its data source asks for, and the dialect's own. Drivers with such an option have a
// word of their own for how long a login may take, and pass over the usual one.
std::u16string optionsOf(const ShrSqlDialect& dialect, const ShrDbLogin& login, const ShrDbParameters& parameters) {
    // An empty result tells open() that this dialect, as far as it is known, needs no option of
    // its own.
    if (dialect.foundRowsOption == 0)
        return {};
    // The option in the connection text stands in for the one of the data source, so the bits from
    // there are read and joined. With 8 configured and a dialect that needs 2, the driver gets 10.
    const int options = parameters.number(u"Option", std::atoi(sourceSetting(login, parameters, "Option").c_str()));
    const int seconds = parameters.number(u"CONN_TIMEOUT", parameters.number(u"Timeout", kDefaultTimeout));
    return u"Option=" + ShrIntegerText(options | dialect.foundRowsOption) + u";CONN_TIMEOUT=" +
           ShrIntegerText(seconds) + u";";
}

// What the login has for a setting, for which PostgreSQL's driver also knows a short name; else its data source.
std::string chosen(const ShrDbLogin& login, const ShrDbParameters& parameters, std::u16string_view name,
                   std::u16string_view shortName = {}) {
    // The long name goes before the short one, and the data source is asked by the long name
    // alone.
    const auto own = parameters.text(name) ? parameters.text(name) : parameters.text(shortName);
    return own ? ShrToUtf8(*own) : sourceSetting(login, parameters, ShrToUtf8(name).c_str());
}

// Builds the text for SQLDriverConnectW from the login and the parameters. Empty values are left
// out, so a login without a password sends no PWD.
std::u16string connectionText(const ShrDbLogin& login, const ShrDbParameters& parameters) {
    std::u16string text;
    const auto add = [&text](std::u16string_view name, std::u16string_view value) {
        if (value.empty())
            return;
        text.append(name).append(u"=");
        // Without braces a password like a;b would end at the semicolon, and the rest would be
        // read as another setting. A closing brace inside is doubled, so that it does not end the
        // value: a}b becomes {a}}b}.
        if (value.find_first_of(u"[]{}(),;?*=!@ +%") == value.npos) {
            text.append(value).append(u";");
            return;
        }
        text += u'{' + ShrDoubled(value, u"}") + u"};";
    };
    add(namesSource(parameters) ? u"Server" : u"DSN", login.server.value_or(u""));
    for (const ShrDbParameters::Entry& entry : parameters.entries) {
        const bool isOwn = std::any_of(std::begin(kOwnSettings), std::end(kOwnSettings), [&](std::u16string_view name) {
            return ShrEqualsIgnoringCase(name, entry.name);
        });
        if (!isOwn)
            add(entry.name, entry.value);
    }
    add(u"Database", login.database.value_or(u""));
    add(u"UID", firstOf(login.logId, login.userId));
    add(u"PWD", firstOf(login.logPassword, login.databasePassword));
    return text;
}

// Attributes of PostgreSQL's driver
constexpr SQLINTEGER kUsesCursors = 65539, kRowsOfPortion = 65541;

locale_t plainLanguage() {
    // Made once and kept for the life of the process. Plain C is the fallback for systems without
    // C.UTF-8.
    static const locale_t utf8 = newlocale(LC_ALL_MASK, "C.UTF-8", nullptr);
    static const locale_t plain = utf8 ? utf8 : newlocale(LC_ALL_MASK, "C", nullptr);
    return plain;
}

std::u16string filled(std::u16string_view statement, std::u16string_view value) {
    std::u16string text(statement);
    // The search starts from the front after each replacement. The value itself must therefore not
    // contain {}.
    for (size_t at = text.find(u"{}"); at != text.npos; at = text.find(u"{}"))
        text.replace(at, 2, value);
    return text;
}

using Calendar = std::unique_ptr<UCalendar, decltype(&ucal_close)>;

Calendar calendarOf(const std::u16string& zone, UErrorCode& status) {
    // The calendar closes itself. ICU functions do nothing once the status tells of a failure, so
    // callers can make several calls and check the status at the end.
    return {ucal_open(zone.data(), int32_t(zone.size()), "", UCAL_GREGORIAN, &status), ucal_close};
}

// False for "JST-9", which tells how clocks go and names no zone: it would be taken for that of Greenwich.
bool hasOurClocks(const std::u16string& zone) {
    UErrorCode status = U_ZERO_ERROR;
    const Calendar calendar = calendarOf(zone, status);
    // One moment in January and one in July: two zones that agree in winter may differ in summer.
    // For JST-9 the C library says 32400 seconds, or 32400000 milliseconds, while ICU falls back
    // to 0, so the zone is refused.
    constexpr time_t kWinter = 1767225600, kSummer = 1782864000;
    return std::ranges::all_of(std::array{kWinter, kSummer}, [&](time_t moment) {
        tm here = {};
        localtime_r(&moment, &here);
        ucal_setMillis(calendar.get(), UDate(moment) * 1000, &status);
        const int offset =
            ucal_get(calendar.get(), UCAL_ZONE_OFFSET, &status) + ucal_get(calendar.get(), UCAL_DST_OFFSET, &status);
        return U_SUCCESS(status) && offset == here.tm_gmtoff * 1000;
    });
}

// "Europe/Berlin". Empty when it has no name that others know.
std::u16string timeZone() {
    UErrorCode status = U_ZERO_ERROR;
    std::u16string name(64, u'\0');
    const int32_t length = ucal_getHostTimeZone(name.data(), int32_t(name.size()), &status);
    name.resize(U_SUCCESS(status) ? size_t(length) : 0);
    // TZ can say something that ICU misreads. When the clocks of the two differ, the text of TZ
    // itself is taken in place of ICU's name.
    if (const char* const told = getenv("TZ"); told && !hasOurClocks(name))
        name = ShrFromUtf8(told);
    // The name is put into a statement by filled(), so it may hold no quote, blank or semicolon.
    // Forms of TZ with a colon or a comma end up as empty here, and the server keeps its own zone.
    const bool isName = std::ranges::all_of(name, [](char16_t c) {
        return ShrIsLetter(c) || ShrIsDigit(c) || c == u'/' || c == u'_' || c == u'-' || c == u'+';
    });
    return isName && name != u"Etc/Unknown" ? name : u"";
}

// "+09:00". Empty where clocks have been put forward or back since 1970, or will be: then only its name says all.
std::u16string steadyOffset(const std::u16string& zone) {
    UErrorCode status = U_ZERO_ERROR;
    const Calendar calendar = calendarOf(zone, status);
    UDate change = 0;
    // Starts at the beginning of 1970 and looks for the next change of the clocks. A zone that has
    // none since then has one offset for all moments, which the calendar gives in milliseconds.
    ucal_setMillis(calendar.get(), 0, &status);
    const bool isSteady = !ucal_getTimeZoneTransitionDate(calendar.get(), UCAL_TZ_TRANSITION_NEXT, &change, &status);
    const int minutes = ucal_get(calendar.get(), UCAL_ZONE_OFFSET, &status) / 60'000;
    if (U_FAILURE(status) || !isSteady || !hasOurClocks(zone))
        return {};
    // Adding 100 keeps the leading zero: 5 gives 105 and then 05. With the sign written apart, 330
    // minutes become +05:30.
    const auto twoDigits = [](int number) { return ShrIntegerText(100 + number).substr(1); };
    return (minutes < 0 ? u"-" : u"+") + twoDigits(std::abs(minutes) / 60) + u":" + twoDigits(std::abs(minutes) % 60);
}

// The first row that fits counts. PostgreSQL tells all by its states, and MariaDB some by codes of its own.
struct Meaning {
    std::u16string_view state; // its beginning
    SQLINTEGER code;           // 0: any
    ShrFailureKind kind;
    ShrDbRule rule = ShrDbRule::any;
};
// Order matters, as the narrow rows have to stand before the wide ones. State 23000 with code 1062
// is a duplicate, but with a code that is not listed it falls through to the row 23 and is a
// broken rule. Rows without a state match by their code alone.
constexpr Meaning kMeanings[] = {
    {u"23505", 0, ShrFailureKind::duplicate},
    {u"23000", 1062, ShrFailureKind::duplicate},
    {u"23000", 1586, ShrFailureKind::duplicate},
    {u"23503", 0, ShrFailureKind::rule, ShrDbRule::foreignKey},
    {u"23000", 1451, ShrFailureKind::rule, ShrDbRule::foreignKey},
    {u"23000", 1452, ShrFailureKind::rule, ShrDbRule::foreignKey},
    {u"23502", 0, ShrFailureKind::rule, ShrDbRule::notNull},
    {u"23000", 1048, ShrFailureKind::rule, ShrDbRule::notNull},
    {u"23514", 0, ShrFailureKind::rule, ShrDbRule::check},
    {u"", 4025, ShrFailureKind::rule, ShrDbRule::check},
    {u"22", 0, ShrFailureKind::rule},
    {u"23", 0, ShrFailureKind::rule},
    {u"44", 0, ShrFailureKind::rule},
    {u"45", 0, ShrFailureKind::rule, ShrDbRule::raised},
    {u"P0001", 0, ShrFailureKind::rule, ShrDbRule::raised},
    {u"", 1265, ShrFailureKind::rule},
    {u"", 1364, ShrFailureKind::rule, ShrDbRule::notNull},
    {u"", 1366, ShrFailureKind::rule},
    {u"25P02", 0, ShrFailureKind::lost}, // the transaction has failed before
    {u"40", 0, ShrFailureKind::locked},
    {u"55P03", 0, ShrFailureKind::locked},
    {u"HYT00", 0, ShrFailureKind::locked},
    {u"", 1020, ShrFailureKind::locked},
    {u"", 1205, ShrFailureKind::locked},
    {u"", 1213, ShrFailureKind::locked},
    {u"", 1467, ShrFailureKind::locked},
    {u"57014", 0, ShrFailureKind::cancelled},
    {u"", 1317, ShrFailureKind::cancelled},
    {u"", 1969, ShrFailureKind::cancelled},
    {u"08", 0, ShrFailureKind::disconnected},
    {u"57P", 0, ShrFailureKind::disconnected},
    {u"HYT01", 0, ShrFailureKind::disconnected},
    {u"", 2006, ShrFailureKind::disconnected},
    {u"", 2013, ShrFailureKind::disconnected},
};

Meaning meaningOf(std::u16string_view state, SQLINTEGER code) {
    const auto found = std::ranges::find_if(kMeanings, [&](const Meaning& meaning) {
        return state.starts_with(meaning.state) && (meaning.code == 0 || meaning.code == code);
    });
    // No match gives the kind other, which odbcFail takes as a sign to look further.
    return found == std::end(kMeanings) ? Meaning{{}, 0, ShrFailureKind::other} : *found;
}

// Once: a report may log in for each retrieve.
void tellOfStranger(const std::u16string& product) {
    static std::once_flag isTold;
    std::call_once(isTold, [&] {
        ShrLog(ShrLogSeverity::warning,
               u"rowframe does not know the database \"" + product +
                   u"\", and speaks standard SQL to it. Look in the database at the first change that you save.");
    });
}

void hideSecret(std::u16string& text, std::u16string_view secret) {
    // This also turns away an empty secret, which would be found everywhere. A secret of at least
    // four characters is longer than its three stars, so the text shrinks with each replacement
    // and the loop ends.
    if (secret.size() < kShortestSecret)
        return;
    for (size_t at = text.find(secret); at != text.npos; at = text.find(secret, at))
        text.replace(at, secret.size(), u"***");
}

} // namespace

bool odbcFail(ShrDbOutcome& outcome, SQLHANDLE connection, SQLHANDLE statement, ShrFailureKind otherwise) {
    // Once the wait has been given up, the driver is not asked for its remarks, and the outcome
    // tells of that alone.
    if (ShrDbWaiting::isGivenUp())
        return outcome.fail(ShrDbOutcome::kGivenUp, std::u16string(ShrDbOutcome::kGivenUpText));
    std::u16string message;
    SQLINTEGER firstCode = 0;
    Meaning meaning = meaningOf({}, 0);
    // Joins the texts of all remarks into one message and keeps the code of the first. The meaning
    // comes from the first remark that has a known one, which may be a later remark than the one
    // with the code.
    const auto take = [&](std::u16string_view state, SQLINTEGER code, std::u16string_view text) {
        if (message.empty())
            firstCode = code;
        else
            message += u"\r\n";
        message += text;
        if (meaning.kind == ShrFailureKind::other)
            meaning = meaningOf(state, code);
    };
    statement ? forEachRemark(SQL_HANDLE_STMT, statement, take) : forEachRemark(SQL_HANDLE_DBC, connection, take);
    // Drivers tell the end of a connection in their own words, and mostly without a state that means it.
    SQLUINTEGER isDead = SQL_CD_FALSE;
    // Asked only when no remark had a known meaning. A dead connection then goes before the kind
    // that the caller suggests.
    if (meaning.kind == ShrFailureKind::other)
        SQLGetConnectAttrW(connection, SQL_ATTR_CONNECTION_DEAD, &isDead, 0, nullptr);
    if (isDead == SQL_CD_TRUE)
        meaning.kind = ShrFailureKind::disconnected;
    else if (meaning.kind == ShrFailureKind::other)
        meaning.kind = otherwise;
    outcome.fail(firstCode, message.empty() ? u"The database driver failed without a reason." : message, meaning.kind);
    // The result is false in every case, so that callers can write a call, || and odbcFail in one
    // return.
    return outcome.rule = meaning.rule, false;
}

bool odbcHasServerError(SQLHANDLE statement, std::u16string_view wanted) {
    bool isFound = false;
    forEachRemark(SQL_HANDLE_STMT, statement, [&](std::u16string_view state, SQLINTEGER code, std::u16string_view) {
        // A remark without a code of the server is passed over, even when its state fits.
        isFound |= code != 0 && state.starts_with(wanted);
    });
    return isFound;
}

std::u16string odbcWarning(SQLHANDLE statement) {
    std::u16string warning;
    forEachRemark(SQL_HANDLE_STMT, statement, [&](std::u16string_view state, SQLINTEGER, std::u16string_view text) {
        // Takes the general warnings and leaves out the more special states of class 01. Empty
        // when there are none.
        if (state == u"01000")
            warning.append(warning.empty() ? u"" : u"\r\n").append(text);
    });
    return warning;
}

// uselocale changes the calling thread alone, so other threads keep their language. m_before holds
// the locale that the thread had until now.
OdbcLanguage::OdbcLanguage() : m_before(uselocale(plainLanguage())) {}

OdbcConnection::OdbcConnection() : m_handle(environment()) {}

// Connects, finds out what kind of database answers, and sets the rules of this connection by it
// before the session is prepared. Errors end up in the transaction, because a connection that
// fails here is not handed out.
bool OdbcConnection::open(CVTransaction& transaction) {
    const OdbcLanguage language;
    const ShrDbParameters parameters = withFile(transaction.parameters);
    // The limit has to be set before connecting; afterwards it would come too late for this login.
    limitLogin(parameters.number(u"Timeout", kDefaultTimeout));
    const std::u16string text = connectionText(transaction.login, parameters);
    const std::u16string driver = ShrFromUtf8(chosen(transaction.login, parameters, u"Driver"));
    // The dialect is first guessed from the name of the driver, since its options belong into the
    // very text that opens the connection.
    const std::u16string options = optionsOf(ShrSqlDialectOfDriver(driver), transaction.login, parameters);
    bool isOpen = connect(text + options);
    // Where a data source leads to is known only now.
    if (isOpen && options.empty()) {
        const ShrSqlDialect& found = ShrSqlDialectOf(info(SQL_DBMS_NAME));
        // The database turned out to need an option that the driver's name did not suggest.
        // Options count only at login, so it connects once more, and connect() closes the first
        // connection.
        isOpen = found.foundRowsOption == 0 || connect(text + optionsOf(found, transaction.login, parameters));
    }
    if (!isOpen) {
        odbcFail(transaction, m_handle, SQL_NULL_HANDLE, ShrFailureKind::disconnected);
        // A driver may repeat parts of the connection text in its message. The password can come
        // from three places, and each is blanked out.
        hideSecret(transaction.errorText, transaction.login.logPassword.value_or(u""));
        hideSecret(transaction.errorText, transaction.login.databasePassword.value_or(u""));
        hideSecret(transaction.errorText, parameters.text(u"PWD").value_or(u""));
        return false;
    }

    const std::u16string product = info(SQL_DBMS_NAME);
    m_dialect = ShrSqlDialectOf(product);
    if (m_dialect.product.empty()) {
        tellOfStranger(product);
        m_quotes = info(SQL_IDENTIFIER_QUOTE_CHAR).substr(0, 1);
        // Doubles the character to get the opening and the closing quote. A driver that knows no
        // quotes answers with a blank, and then the dialect keeps the quotes it has.
        m_quotes += m_quotes;
        if (m_quotes.size() == 2 && m_quotes != u"  ")
            m_dialect.quotes = m_quotes;
    }
    m_onlyReads = parameters.isOn(u"OnlyReads");
    // Ending by command relies on isAlive() really asking the server, for which the dialect needs
    // an empty statement. Connections that only read or are not for saves end through the driver.
    m_endsByCommand = transaction.isForSaves && !m_onlyReads && !m_dialect.emptyStatement.empty();
    m_mayUseCursors =
        m_dialect.keepsWholeResults && chosen(transaction.login, parameters, u"UseDeclareFetch", u"B6") != "0";
    useCursors(false); // but for results with many rows
    // Without a setting this is 0, and usePortions() is free to choose.
    m_rowsOfPortion = std::atoi(chosen(transaction.login, parameters, u"Fetch", u"A7").c_str());
    // Both sides are in the form of version(), where 10.5 is 1005. An older server loses the
    // clause before a statement is built with it.
    if (m_dialect.returningSince > 0 && version() < m_dialect.returningSince)
        m_dialect.returning = ShrSqlDialect::Returning::none;
    constexpr SQLUINTEGER kFreeToAsk = SQL_GD_ANY_COLUMN | SQL_GD_BOUND;
    SQLUINTEGER asking = 0;
    SQLGetInfoW(m_handle, SQL_GETDATA_EXTENSIONS, &asking, sizeof asking, nullptr);
    // Both abilities are needed: to read columns out of turn, and to read those that are bound. If
    // the driver does not answer, asking stays 0 and nothing is bound.
    m_mayBind = (asking & kFreeToAsk) == kFreeToAsk;
    SQLUSMALLINT nameCase = SQL_IC_MIXED;
    SQLGetInfoW(m_handle, SQL_IDENTIFIER_CASE, &nameCase, sizeof nameCase, nullptr);
    // The writer keeps a reference to m_dialect, so it is made after the changes above and the
    // dialect has to stay where it is.
    m_writer.emplace(m_dialect,
                     nameCase == SQL_IC_LOWER   ? ShrSqlNameCase::lower
                     : nameCase == SQL_IC_UPPER ? ShrSqlNameCase::upper
                                                : ShrSqlNameCase::kept,
                     transaction.rules);
    return setUpSession(parameters.number(u"Timeout", 0)) || transaction.fail(*this);
}

// Sends what the session needs after login. The first statement and a lock timeout that was asked
// for must succeed; the time zone and the usual patience may fail without harm.
bool OdbcConnection::setUpSession(int lockTimeout) {
    if (!m_dialect.firstStatement.empty() && !command(m_dialect.firstStatement))
        return false;
    m_refusesWork = !m_dialect.endsWork.empty() && !m_endsByCommand;
    // A moment is read and shown by the user's own clocks, also where the server is in another zone. One that does not
    // know the zone keeps its own.
    std::u16string zone = m_dialect.timeZone.empty() ? u"" : timeZone();
    // A fixed offset takes the place of the name where the dialect accepts one and the clocks of
    // the zone do not change.
    if (const std::u16string offset = m_dialect.takesOffsets && !zone.empty() ? steadyOffset(zone) : u"";
        !offset.empty())
        zone = offset;
    if (!zone.empty())
        zone = filled(m_dialect.timeZone, zone);
    // A pooler hands the same server session to others, so neither this setting nor the usual lock
    // timeout is sent through one.
    const std::u16string_view endsWork = m_refusesWork && !isPooled() ? m_dialect.endsWork : std::u16string_view();
    const std::u16string_view patience =
        lockTimeout > 0 || isPooled() ? std::u16string_view() : m_dialect.usualLockTimeout;
    if (m_dialect.takesSeveral && !isPooled()) {
        // One trip to the server instead of up to four. The query for the cancel statement stands
        // first because answer() reads the first result. When nothing comes back, the block below
        // sends the statements one by one.
        std::u16string all(m_dialect.cancelQuery);
        for (const std::u16string_view next : {endsWork, std::u16string_view(zone), patience})
            if (!next.empty())
                all.append(u"; ").append(next);
        m_cancel = answer(all);
    }
    if (m_cancel.empty()) {
        // A server that does not take the statement is not relied on to refuse work, and
        // m_refusesWork becomes false.
        m_refusesWork = m_refusesWork && (endsWork.empty() || command(endsWork));
        if (!zone.empty())
            command(zone);
        if (!patience.empty())
            command(patience);
        m_cancel = isPooled() ? u"" : answer(m_dialect.cancelQuery); // a pooler shares its connections
    }
    // Where the dialect has such a statement, a connection for readers is not opened without it.
    if (m_onlyReads && !m_refusesWork && !m_dialect.endsWork.empty())
        return fail(*this);
    // Forgets the errors of the statements that were allowed to fail.
    clear();
    return lockTimeout <= 0 || m_dialect.lockTimeout.empty() ||
           command(filled(m_dialect.lockTimeout, ShrIntegerText(lockTimeout)));
}

void OdbcConnection::limitLogin(int seconds) {
    SQLSetConnectAttrW(m_handle, SQL_ATTR_LOGIN_TIMEOUT, SQLPOINTER(SQLULEN(seconds)), 0);
}

bool OdbcConnection::connect(std::u16string text) {
    // Kept for cancel(), which has to log in a second time with the same text.
    m_login = text;
    return SQL_SUCCEEDED(finish([&] {
        const CVKeptLetters kept; // PostgreSQL's driver asks for the user's locale
        // Needed for the second login in open(). On a handle that is not connected yet it fails,
        // and nobody looks at the result.
        SQLDisconnect(m_handle);
        return SQLDriverConnectW(m_handle, nullptr, odbcText(text), SQL_NTS, nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT);
    }));
}

// There are two ways to stop a statement. The driver does it when it can, or when there is no
// statement for it; otherwise, or when the first try did not help, a second connection logs in and
// sends m_cancel. That one closes when this method returns.
bool OdbcConnection::cancel(SQLHANDLE statement, bool isAgain) {
    if (m_cancel.empty() || (m_dialect.driverCancels && !isAgain))
        return SQL_SUCCEEDED(SQLCancel(statement));
    OdbcConnection other;
    other.limitLogin(kCancelTimeout);
    return other.connect(m_login) && other.command(m_cancel);
}

// The driver of PostgreSQL sets savepoints of its own around every statement. It spares ours only when they are not
// prepared.
bool OdbcConnection::command(std::u16string_view sql) {
    clear();
    cvTrace(CVTraced::statements, [&] { return sql; });
    // The handle is freed on return, after odbcFail has read its remarks. A copy of the text is
    // made because ODBC takes it as one that may be written to.
    const OdbcHandle<SQL_HANDLE_STMT> statement(m_handle);
    std::u16string text(sql);
    return SQL_SUCCEEDED(finish([&] { return SQLExecDirectW(statement, odbcText(text), SQL_NTS); })) ||
           odbcFail(*this, m_handle, statement);
}

// The statement that cancels its work has the number.
std::u16string OdbcConnection::session() const {
    std::u16string number;
    // If the statement were kill query 42, this would give 42. All digits are collected, so it
    // works as long as the number is the only one in there.
    std::ranges::copy_if(m_cancel, std::back_inserter(number), ShrIsDigit);
    return number;
}

bool OdbcConnection::hasSession(std::u16string_view session) {
    // Without a number there is nothing to look for, and the server is not asked.
    return !session.empty() && answer(filled(m_dialect.sessionQuery, session)) == u"1";
}

std::u16string OdbcConnection::info(SQLUSMALLINT what) {
    std::u16string text(256, u'\0');
    SQLSMALLINT bytes = 0;
    if (!SQL_SUCCEEDED(
            SQLGetInfoW(m_handle, what, odbcText(text), SQLSMALLINT(text.size() * sizeof(char16_t)), &bytes)))
        return {};
    // ODBC counts this length in bytes, and a unit of UTF-16 has two. A failed call gives an empty
    // text.
    return text.substr(0, size_t(bytes) / sizeof(char16_t));
}

// The first column of the first row as a text of at most 99 units. No query, no row, a null and an
// error all give an empty text, and the error is not kept.
std::u16string OdbcConnection::answer(std::u16string_view query) {
    if (query.empty())
        return {};
    const OdbcHandle<SQL_HANDLE_STMT> statement(m_handle);
    std::u16string text(query), answer(100, u'\0');
    SQLLEN bytes = 0;
    const bool isAnswered = finish([&] {
        return SQL_SUCCEEDED(SQLExecDirectW(statement, odbcText(text), SQL_NTS)) &&
               SQL_SUCCEEDED(SQLFetch(statement)) &&
               SQL_SUCCEEDED(SQLGetData(statement, 1, SQL_C_WCHAR, answer.data(),
                                        SQLLEN(answer.size() * sizeof(char16_t)), &bytes));
    });
    return isAnswered ? answer.c_str() : u"";
}

bool OdbcConnection::isForReaders(std::u16string_view sql) {
    // Passes when the connection may write, when the statement is of the host, or when its text is
    // one for readers. Otherwise the error is set and the result is false.
    return !onlyReads() || isOfHost || ShrSqlIsForReaders(sql) || fail(-1, std::u16string(kOnlyReadsText));
}

bool OdbcConnection::mustUndo(std::u16string_view sql) const {
    // Reading statements may still change data through the functions they call, where the database
    // lets these write. This tells the caller to roll back afterwards.
    return onlyReads() && m_dialect.letsFunctionsWrite && ShrSqlCallsStrangers(sql);
}

// Opens and closes the time in which changes may be made. On the way in the server is told first
// and autocommit goes off second; on the way out it is the other way round. So both statements run
// outside of the work that they frame.
bool OdbcConnection::allowWork(bool isAllowed) {
    clear();
    if (isAllowed && m_onlyReads && m_refusesWork)
        return fail(-1, std::u16string(kOnlyReadsText));
    if (isToldOfWork() && isAllowed && !tell(m_dialect.beginsWork))
        return false;
    const SQLULEN mode = isAllowed ? SQL_AUTOCOMMIT_OFF : SQL_AUTOCOMMIT_ON;
    // Where the statement itself begins the transaction, autocommit is left alone.
    if (!(isToldOfWork() && m_dialect.beginsByCommand) &&
        !SQL_SUCCEEDED(finish([&] { return SQLSetConnectAttrW(m_handle, SQL_ATTR_AUTOCOMMIT, SQLPOINTER(mode), 0); })))
        return odbcFail(*this, m_handle);
    return !isToldOfWork() || isAllowed || tell(m_dialect.endsWork);
}

// Sends a command again when a cancel has ended it: that was meant for work before it, and may come more than once.
bool OdbcConnection::tell(std::u16string_view sql) {
    for (int tries = 0; tries < kMostTries; ++tries) {
        if (command(sql))
            return true;
        // A copy, so that the reason is still at hand after the question whether the connection
        // lives. On a dead one it makes no sense to try again. When the tries are used up, the
        // last error stays set.
        const ShrDbOutcome why = *this;
        if (!isAlive())
            return fail(why);
    }
    return false;
}

bool OdbcConnection::begin() {
    clear();
    // May be called again while work is going on, and does nothing then. The flag is set only when
    // the work was allowed.
    return m_isWorking || (m_isWorking = allowWork(true));
}

bool OdbcConnection::isWorkOpen() {
    std::u16string told;
    // An empty answer may come from a cancel that was late, so it is asked again while the
    // connection lives. If it stays empty, the work counts as not open.
    for (int tries = 0; tries < kMostTries && told.empty() && isAlive(); ++tries)
        told = answer(m_dialect.workQuery);
    return told == u"1";
}

void OdbcConnection::lookForLoss(bool isOver) {
    // Once the loss is noted it stays until the work is ended. Work in which nothing was done
    // cannot be lost this way, unless the caller says that it is over.
    if (m_isWorking && !m_hasLostWork)
        m_hasLostWork = isOver || (m_hasWork && !(m_dialect.workQuery.empty() ? isAlive() : isWorkOpen()));
}

// Some statements commit by themselves, as those that change tables do in MariaDB. When the server
// has no open work any more, the connection goes back to its state between two works.
void OdbcConnection::lookForCommit() {
    if (!m_isWorking || m_dialect.workQuery.empty() || isWorkOpen())
        return;
    allowWork(false);
    m_isWorking = m_hasWork = false;
}

int OdbcConnection::version() {
    int major = 0, minor = 0;
    // 10.05.0001 gives 10 and 5, and so 1005. An unreadable version gives 0, which counts as older
    // than any other.
    std::sscanf(ShrToUtf8(info(SQL_DBMS_VER)).c_str(), "%3d.%2d", &major, &minor);
    return major * 100 + minor;
}

constexpr std::u16string_view kUnheardCommit =
    u"The connection to the database was lost during the commit. Nobody knows whether the changes are saved: retrieve "
    u"again before you save them once more.";

// A driver that is told to end the work may say that all is well when there is no server any more. To a statement it
// gives the server's answer, and nobody has to ask before and after.
bool OdbcConnection::endByCommand(SQLSMALLINT how) {
    if (!m_isWorking)
        return true;
    const bool isDone = command(how == SQL_COMMIT ? u"commit" : u"rollback");
    // The checks below may clear or replace the outcome, so it is copied before them. The flags
    // are reset whether the command succeeded or not.
    const ShrDbOutcome ended = *this;
    m_isWorking = m_hasWork = m_hasLostWork = false;
    // A commit without an answer may have arrived before the connection broke. It gets a code of
    // its own, as it is neither saved for certain nor failed for certain.
    if (!isDone && how == SQL_COMMIT && !isAlive())
        return fail(kUncertain, std::u16string(kUnheardCommit));
    if (isDone)
        allowWork(false);
    clear();
    return isDone || fail(ended);
}

bool OdbcConnection::end(SQLSMALLINT how) {
    std::optional<ShrDbSettling> settling;
    if (how == SQL_COMMIT)
        settling.emplace();
    clear();
    if (m_endsByCommand)
        return endByCommand(how);
    // Rolls back first and then reports the attempt as an error, so that nobody takes the changes
    // for saved.
    if (how == SQL_COMMIT && m_onlyReads && m_isWorking) // of a server that knows no sessions for readers
        return end(SQL_ROLLBACK) && fail(-1, std::u16string(kOnlyReadsText));
    // Drivers take the end of a connection for the end of the work, and say that all is well.
    if (!isAlive())
        return fail(-1, u"The connection to the database was lost.", ShrFailureKind::disconnected);
    if (!m_isWorking)
        return true;
    if (!SQL_SUCCEEDED(finish([&] { return SQLEndTran(SQL_HANDLE_DBC, m_handle, how); })))
        odbcFail(*this, m_handle);
    const ShrDbOutcome ended = *this;
    const bool isBack = succeeded() && allowWork(false);
    // When the server has just answered to allowWork(false), it was there after the commit, and
    // that is proof enough. Otherwise it is asked once more, as the driver's word alone does not
    // count.
    if (how == SQL_COMMIT && !(isBack && isToldOfWork()) && !isAlive()) {
        m_isWorking = m_hasWork = false;
        return fail(kUncertain, std::u16string(kUnheardCommit));
    }
    // The connection lives but the end was refused. The work stays marked as open, so a rollback
    // can still follow.
    if (!ended.succeeded())
        return fail(ended);
    clear();
    m_isWorking = m_hasWork = m_hasLostWork = false;
    return true;
}

void OdbcConnection::useCursors(bool isOn) {
    if (m_mayUseCursors)
        SQLSetConnectAttrW(m_handle, kUsesCursors, SQLPOINTER(SQLULEN(isOn)), 0);
}

// Returns the number of rows that counts from now on. A setting of the login wins over the wish of
// the caller, and the driver is told only where cursors may be used.
int64_t OdbcConnection::usePortions(int64_t rows) {
    if (m_rowsOfPortion > 0)
        return m_rowsOfPortion;
    if (m_mayUseCursors)
        SQLSetConnectAttrW(m_handle, kRowsOfPortion, SQLPOINTER(rows), 0);
    return rows;
}

// The driver's own flag is looked at first, as it costs no trip. It may not have noticed the loss
// yet, so an empty statement is sent as well, where the dialect has one.
bool OdbcConnection::isAlive() {
    const OdbcHandle<SQL_HANDLE_STMT> statement(m_handle);
    std::u16string text(m_dialect.emptyStatement);
    return finish([&] {
        SQLUINTEGER isDead = SQL_CD_FALSE;
        return SQL_SUCCEEDED(SQLGetConnectAttrW(m_handle, SQL_ATTR_CONNECTION_DEAD, &isDead, 0, nullptr)) &&
               isDead == SQL_CD_FALSE &&
               (text.empty() || SQL_SUCCEEDED(SQLExecDirectW(statement, odbcText(text), SQL_NTS)));
    });
}

std::unique_ptr<ShrDbStatement> OdbcConnection::start(std::u16string_view sql,
                                                      bool (OdbcStatement::*way)(std::u16string_view)) {
    clear();
    cvTrace(CVTraced::statements, [&] { return sql; });
    // The statement holds a share of the connection and keeps it open for as long as it lives.
    // This works only for a connection that is itself owned by a shared_ptr.
    auto statement = std::make_unique<OdbcStatement>(std::static_pointer_cast<OdbcConnection>(shared_from_this()));
    if (((*statement).*way)(sql))
        return statement;
    // The statement is about to go, so its error is copied to the connection, where the caller
    // looks for it.
    fail(*statement);
    return nullptr;
}

std::unique_ptr<ShrDbStatement> OdbcConnection::prepare(std::u16string_view sql) {
    return start(sql, &OdbcStatement::prepare);
}

std::unique_ptr<ShrDbStatement> OdbcConnection::ask(std::u16string_view sql) {
    return start(sql, &OdbcStatement::ask);
}

std::shared_ptr<ShrDbConnection> ShrDbOpenOdbc(CVTransaction& transaction) {
    // Has to be a shared_ptr from the start, because start() takes further shares from it. On
    // failure the connection goes at once, and the reason stays in the transaction.
    auto connection = std::make_shared<OdbcConnection>();
    return connection->open(transaction) ? connection : nullptr;
}
