#include "runtime/database/drivers/odbc.h"

#include "runtime/database/dialects/column_types.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr size_t kLargestBatch = 500;      // rows
constexpr size_t kMostBytes = 4'000'000;   // that travel together, unless a single row has more
constexpr size_t kLongestShortText = 4000; // in characters; what is longer travels as a long text
constexpr size_t kFirstRead = 256;
constexpr SQLULEN kDigitsOfNumber = 15;
constexpr size_t kOutputSize = 16000; // bytes that a procedure may answer in one argument

// What the standard calls a type whose name in the database says nothing.
constexpr std::pair<SQLSMALLINT, std::u16string_view> kStandardNames[] = {
    {SQL_CHAR, u"char"},
    {SQL_WCHAR, u"char"},
    {SQL_VARCHAR, u"varchar"},
    {SQL_WVARCHAR, u"varchar"},
    {SQL_LONGVARCHAR, u"long varchar"},
    {SQL_WLONGVARCHAR, u"long varchar"},
    {SQL_GUID, u"guid"},
    {SQL_DECIMAL, u"decimal"},
    {SQL_NUMERIC, u"decimal"},
    {SQL_BIT, u"bit"},
    {SQL_TINYINT, u"tinyint"},
    {SQL_SMALLINT, u"smallint"},
    {SQL_INTEGER, u"integer"},
    {SQL_BIGINT, u"bigint"},
    {SQL_REAL, u"real"},
    {SQL_FLOAT, u"float"},
    {SQL_DOUBLE, u"float"},
    {SQL_BINARY, u"binary"},
    {SQL_VARBINARY, u"binary"},
    {SQL_LONGVARBINARY, u"binary"},
    {SQL_TYPE_DATE, u"date"},
    {SQL_TYPE_TIME, u"time"},
    {SQL_TYPE_TIMESTAMP, u"timestamp"},
};
constexpr ShrDbColumnType kNoColumnType = {u"", ShrDbType::other, CVColumnType::other};

const ShrDbColumnType& standardType(SQLLEN type) {
    const auto standard = std::ranges::find(kStandardNames, type, [](const auto& entry) { return entry.first; });
    return standard == std::end(kStandardNames) ? kNoColumnType : *ShrDbFindColumnType(u"", standard->second);
}

// What a value is sent as when the driver cannot tell what the statement expects.
SQLSMALLINT sqlTypeOf(const ShrDbBind& bind) {
    switch (bind.value.type) {
    case RFValueType::number:
        return SQL_DOUBLE;
    case RFValueType::real:
        return SQL_REAL;
    case RFValueType::longInteger:
        return SQL_INTEGER;
    case RFValueType::unsignedLong:
        return SQL_BIGINT;
    case RFValueType::decimal:
        return SQL_DECIMAL;
    case RFValueType::datetime:
        return SQL_TYPE_TIMESTAMP;
    case RFValueType::date:
        return SQL_TYPE_DATE;
    case RFValueType::time:
        return SQL_TYPE_TIME;
    default:
        return bind.isHexadecimal ? SQL_VARBINARY : SQL_WVARCHAR;
    }
}

// The digits of an amount of money, which has 64 bits.
std::string digitsOf(const SQL_NUMERIC_STRUCT& amount) {
    uint64_t units = 0;
    std::memcpy(&units, amount.val, sizeof units);
    std::string digits = std::to_string(units);
    const auto scale = size_t(std::max<SQLSCHAR>(amount.scale, 0));
    digits.insert(0, scale - std::min(scale, digits.size()), '0');
    digits.insert(digits.size() - scale, scale > 0, '.');
    return (amount.sign ? "" : "-") + digits;
}

// What a message shows of a value that does not fit.
std::u16string textOf(SQLBIGINT value) {
    return ShrIntegerText(value);
}
std::u16string textOf(double value) {
    return rfNumberText(value);
}
std::u16string textOf(const SQL_NUMERIC_STRUCT& value) {
    return ShrFromUtf8(digitsOf(value));
}
std::u16string textOf(const SQL_TIMESTAMP_STRUCT& value) {
    return rfDateTimeText(RFDateTime::dateTime(value.year, value.month, value.day, value.hour, value.minute,
                                               value.second, int(value.fraction / 1000)));
}

} // namespace

// While it lives, statements get one.
class OdbcStatement::Cursors {
public:
    Cursors(OdbcConnection& connection, bool areWanted) : m_connection(areWanted ? &connection : nullptr) {
        if (m_connection)
            m_connection->useCursors(true);
    }
    ~Cursors() {
        if (m_connection)
            m_connection->useCursors(false);
    }
    Cursors(const Cursors&) = delete;

private:
    OdbcConnection* const m_connection;
};

std::string OdbcStatement::encoded(std::u16string_view text) const {
    if (m_dialect.needsUtf8)
        return ShrToUtf8(text);
    return std::string(static_cast<const char*>(static_cast<const void*>(text.data())), text.size() * sizeof(char16_t));
}

bool OdbcStatement::prepare(std::u16string_view sql) {
    const OdbcLanguage language;
    if (m_handle == SQL_NULL_HANDLE)
        return odbcFail(*this, m_connection->handle());
    if (ShrTrim(sql).empty())
        return fail(-1, u"There is no statement to run.");
    if (!m_connection->isForReaders(sql))
        return fail(*m_connection);
    m_isUndone = m_connection->mustUndo(sql);
    SQLSMALLINT count = 0;
    m_sql = sql;
    m_work = std::exchange(m_connection->refusedWork, {}) == sql ? ShrSqlWork::some : ShrSqlWorkOf(sql);
    if (!plan() || !check(m_connection->wait(m_handle, [&] { return SQLNumParams(m_handle, &count); })))
        return false;
    m_parameters.resize(size_t(count));
    return true;
}

bool OdbcStatement::ask(std::u16string_view sql) {
    m_sql = sql;
    m_work = ShrSqlWork::none;
    m_isQuestion = true;
    return execute({});
}

// Whether the call counts as work, so far as one can tell before the server has seen it. A host calls procedures for
// what they do, a report for what they give.
bool OdbcStatement::isWork() const {
    if (m_connection->onlyReads()) // then the server alone decides
        return false;
    return m_work == ShrSqlWork::some ||
           (m_work == ShrSqlWork::unknown && (m_connection->isOfHost || !m_connection->refusesWork()));
}

// Some servers refuse a statement that changes something as soon as it is prepared. The work only begins when it runs.
bool OdbcStatement::plan() {
    if (planOnce())
        return true;
    if (status != kIsWork)
        return false;
    if (!m_connection->allowWork(true))
        return fail(*m_connection);
    clear();
    const bool isPlanned = planOnce();
    return m_connection->allowWork(false) && isPlanned;
}

bool OdbcStatement::planOnce() {
    std::u16string text = m_sql;
    // A line end keeps out of the statement, and of a comment at its end, what is read behind it or added for a cursor.
    if (m_dialect.readsTooFar || m_connection->mayUseCursors())
        text += u'\n';
    return check(m_connection->wait(m_handle, [&] {
        return SQLPrepareW(m_handle, odbcText(text), m_dialect.needsUtf8 ? SQL_NTS : SQLINTEGER(text.size()));
    }));
}

const ShrDbColumnType& OdbcStatement::typeOf(SQLUSMALLINT column) const {
    SQLLEN type = SQL_VARCHAR, size = 0;
    std::u16string name(64, u'\0');
    SQLColAttributeW(m_handle, column, SQL_DESC_CONCISE_TYPE, nullptr, 0, nullptr, &type);
    SQLColAttributeW(m_handle, column, SQL_DESC_LENGTH, nullptr, 0, nullptr, &size);
    SQLColAttributeW(m_handle, column, SQL_DESC_TYPE_NAME, name.data(), SQLSMALLINT(name.size()), nullptr, nullptr);
    name.resize(name.find(u'\0'));
    if (name == u"bit" && type != SQL_BIT)
        name = u"bit field";
    const ShrDbColumnType* const known = ShrDbFindColumnType(m_dialect.product, name);
    return known ? *known : standardType(type);
}

// What is refused because no work is open yet is no failure: it runs again.
bool OdbcStatement::failAs(SQLHANDLE statement) {
    m_endsTransaction = odbcHasServerError(statement, u"40001");
    const bool isWork = !m_connection->isWorking() && m_connection->refusesWork() &&
                        odbcHasServerError(statement, u"25006") && !ShrDbWaiting::isGivenUp();
    if (!isWork)
        return odbcFail(*this, m_connection->handle(), statement);
    status = kIsWork;
    m_work = ShrSqlWork::some;
    m_connection->refusedWork = m_sql;
    return false;
}

// Who asks for the columns of a select before it runs will keep its rows, and there may be many. Nested reports send
// the same select for each row, and a cursor would take longer than the few rows that it gives.
std::vector<ShrDbColumn> OdbcStatement::describe() {
    const OdbcLanguage language;
    clear();
    m_hasCursor = m_hasCursor || (!m_hasRun && !m_isUndone && m_work == ShrSqlWork::none &&
                                  m_connection->mayUseCursors() && m_sql != m_connection->selectOfFewRows);
    const Cursors cursors(*m_connection, m_hasCursor);
    SQLSMALLINT count = 0;
    if (m_hasRun && m_isAtEnd && !m_described.empty()) // drivers forget the columns behind the last row
        return m_described;
    std::vector<ShrDbColumn> columns;
    const auto learn = [&] { // drivers ask the server again about the columns
        SQLRETURN result = SQLNumResultCols(m_handle, &count);
        if (!m_hasRun)
            m_areUnlimited.clear();
        for (SQLSMALLINT i = 0; i < count && SQL_SUCCEEDED(result); ++i)
            result = describe(size_t(i), columns.emplace_back());
        return result;
    };
    if (!check(m_connection->wait(m_handle, learn)))
        return {};
    m_described = columns;
    return columns;
}

SQLRETURN OdbcStatement::describe(size_t index, ShrDbColumn& column) {
    const auto number = SQLUSMALLINT(index + 1);
    std::u16string text(256, u'\0');
    SQLSMALLINT length = 0, type = 0, scale = 0, nullable = 0;
    SQLULEN size = 0;
    const SQLRETURN result = SQLDescribeColW(m_handle, number, odbcText(text), SQLSMALLINT(text.size()), &length, &type,
                                             &size, &scale, &nullable);
    column.name = text.c_str();
    text[0] = u'\0'; // a driver may have no answer, and call that a success
    if (SQL_SUCCEEDED(SQLColAttributeW(m_handle, number, SQL_DESC_BASE_TABLE_NAME, odbcText(text),
                                       SQLSMALLINT(text.size() * sizeof(char16_t)), &length, nullptr)))
        column.table = text.c_str();
    const ShrDbColumnType& known = typeOf(number);
    column.type = known.type;
    column.exactType = known.declaredAs;
    column.oddity = known.oddity;
    column.length = known.length ? known.length : uint32_t(std::min<SQLULEN>(size, UINT32_MAX));
    column.scale = scale;
    // So drivers describe a number that was declared without limits. Once there are rows, they may take these for its
    // limits.
    const bool isDecimal = known.declaredAs == CVColumnType::decimal && known.form == ShrDbForm::text;
    if (!m_hasRun)
        m_areUnlimited.push_back(size == 0 || scale < 0 || (size == 28 && scale == 6));
    column.isUnlimited = isDecimal && (index >= m_areUnlimited.size() || m_areUnlimited[index]);
    // Not every driver tells of fractions of a second.
    const bool hasFractions = known.type == ShrDbType::time && scale > 0;
    column.digits = column.isUnlimited ? ShrDbDigits::all : hasFractions ? ShrDbDigits::upToScale : known.digits;
    return result;
}

// Everything except bytes travels as text. What the text becomes, the database says itself: so a key finds its index,
// and no value has to pass through a type that is almost right.
bool OdbcStatement::addValues(std::span<const ShrDbBind> values) {
    if (m_waitingRows == 0) {
        m_waitingBytes = 0;
        for (Parameter& parameter : m_parameters) {
            parameter.values.clear();
            parameter.lengths.clear();
        }
    }
    if (!checkValues(values))
        return false;
    const bool hasMoney = !m_dialect.moneyQuery.empty();
    for (size_t i = 0; i < values.size(); ++i) {
        Parameter& parameter = m_parameters[i];
        const ShrDbBind& bind = values[i];
        if (parameter.type == SQL_UNKNOWN_TYPE) {
            const OdbcLanguage language;
            SQLSMALLINT scale = 0, nullable = 0;
            SQLULEN size = 0;
            const auto describe = [&] {
                return SQLDescribeParam(m_handle, SQLUSMALLINT(i + 1), &parameter.type, &size, &scale, &nullable);
            };
            if (!SQL_SUCCEEDED(m_connection->wait(m_handle, describe)))
                parameter.type = sqlTypeOf(bind);
            // The driver describes money as a number with fewer digits than any other.
            parameter.isMoney = hasMoney && parameter.type == SQL_FLOAT && size < kDigitsOfNumber;
            parameter.isBinary = bind.isHexadecimal;
            parameter.isOutput = bind.isOutput;
        }
        std::string& value = parameter.values.emplace_back();
        parameter.lengths.push_back(SQL_NULL_DATA);
        if (bind.value.isNull())
            continue;
        if (parameter.isBinary) {
            auto bytes = ShrBytesFromHex(bind.value.text);
            if (!bytes)
                return fail(-1, u"A binary value is not written in hexadecimal digits.");
            value = std::move(*bytes);
        } else if (rfIsText(bind.value.type)) {
            if (bind.value.text.find(u'\0') != bind.value.text.npos) // drivers take it for the end
                return fail(-1, u"A text holds a zero character.");
            value = encoded(bind.value.text);
        } else if (parameter.isMoney) {
            const auto money = moneyText(bind.value);
            if (!money)
                return false;
            value = encoded(*money);
        } else {
            value = encoded(ShrDbTextOf(bind));
        }
        parameter.lengths.back() = SQLLEN(value.size());
        m_waitingBytes += value.size();
    }
    ++m_waitingRows;
    return true;
}

std::optional<std::u16string> OdbcStatement::moneyText(const RFValueView& number) {
    const std::u16string digits = number.asText();
    const auto statement = m_connection->prepare(m_dialect.moneyQuery);
    if (!statement)
        return fail(*m_connection), std::nullopt;
    const ShrDbBind values[] = {{RFValueView::ofText(digits)}};
    const ShrDbWanted wanted[] = {{RFValueType::string}};
    statement->fetchAs(wanted);
    if (statement->execute(values) && statement->fetch())
        return std::u16string(statement->row()[0].text);
    if (statement->status == kNoRow)
        return fail(-1, u"Money has no room for all digits of " + digits + u"."), std::nullopt;
    return fail(*statement), std::nullopt;
}

bool OdbcStatement::bindParameter(SQLUSMALLINT number, Parameter& parameter, size_t first, size_t count) {
    const auto values = std::span(parameter.values).subspan(first, count);
    size_t slot = parameter.isOutput ? kOutputSize : sizeof(char16_t);
    for (const std::string& value : values)
        slot = std::max(slot, value.size());
    parameter.slots.assign(slot * count, '\0');
    for (size_t row = 0; row < count; ++row)
        values[row].copy(parameter.slots.data() + row * slot, slot);

    const SQLSMALLINT sentAs = parameter.isBinary ? SQL_C_BINARY : m_dialect.needsUtf8 ? SQL_C_CHAR : SQL_C_WCHAR;
    const size_t length = sentAs == SQL_C_WCHAR ? slot / sizeof(char16_t) : slot;
    const bool isLong = parameter.type == SQL_WVARCHAR && length > kLongestShortText;
    return check(SQLBindParameter(m_handle, number, parameter.isOutput ? SQL_PARAM_INPUT_OUTPUT : SQL_PARAM_INPUT,
                                  sentAs, isLong ? SQL_WLONGVARCHAR : parameter.type, length, 0, parameter.slots.data(),
                                  SQLLEN(slot), parameter.lengths.data() + first));
}

bool OdbcStatement::execute(std::span<const ShrDbBind> values) {
    closeCursor();
    return executeBatch() && addValues(values) && run(0, std::exchange(m_waitingRows, 0));
}

bool OdbcStatement::addToBatch(std::span<const ShrDbBind> values) {
    return addValues(values) && ((m_waitingRows < kLargestBatch && m_waitingBytes < kMostBytes) || runBatch());
}

bool OdbcStatement::executeBatch() {
    clear();
    return m_waitingRows == 0 || runBatch();
}

// How many rows of a batch may go together. Each parameter has the room of its longest value for all of them. With
// several rows a driver may write values into the statement, and money as another type of number.
size_t OdbcStatement::partFrom(size_t first, size_t end) const {
    if (std::ranges::any_of(m_parameters, &Parameter::isMoney))
        return 1;
    std::vector<size_t> longest(m_parameters.size());
    for (size_t row = first; row < end; ++row) {
        size_t room = 0;
        for (size_t i = 0; i < longest.size(); ++i)
            room += longest[i] = std::max(longest[i], m_parameters[i].values[row].size());
        if (row > first && room * (row + 1 - first) > kMostBytes)
            return row - first;
    }
    return end - first;
}

bool OdbcStatement::runBatch() {
    const size_t end = std::exchange(m_waitingRows, 0);
    if (end > 1 && m_dialect.batchesNewPlans) {
        closeCursor();
        if (!plan())
            return false;
    }
    for (size_t first = 0, count = 0; first < end; first += count) {
        count = partFrom(first, end);
        closeCursor();
        if (!run(first, count))
            return false;
        if (!hasWrittenEach(count))
            return fail(-1, u"The database did not store each row.");
    }
    return true;
}

// A driver counts either each row of a batch, or all of them together.
bool OdbcStatement::hasWrittenEach(size_t count) {
    SQLLEN rows = SQLLEN(affectedRows.value_or(0));
    size_t told = 1, written = rows == 1;
    for (; told < count && SQL_SUCCEEDED(SQLMoreResults(m_handle)) && SQL_SUCCEEDED(SQLRowCount(m_handle, &rows));
         ++told)
        written += rows == 1;
    return written == count || (told == 1 && size_t(rows) == count);
}

bool OdbcStatement::run(size_t first, size_t count) {
    const bool wasWorking = m_connection->isWorking();
    if (m_connection->hasLostWork())
        return failForLostWork();
    if (isWork() && !m_connection->begin())
        return fail(*m_connection);
    if (!runOnce(first, count) && status == kIsWork) {
        m_connection->refusedWork.clear();
        closeCursor();
        if (!m_connection->begin())
            return fail(*m_connection);
        runOnce(first, count);
    }
    if (!succeeded() && !wasWorking)
        m_connection->rollback(); // nothing was open before
    else if (!succeeded())
        m_connection->lookForLoss(m_endsTransaction);
    else if (m_work != ShrSqlWork::none)
        m_connection->noteWork();
    if (succeeded() && m_connection->isOfHost && affectedRows == 0 && !hasColumns())
        m_connection->lookForCommit();
    return succeeded();
}

bool OdbcStatement::runOnce(size_t first, size_t count) {
    const OdbcLanguage language;
    clear();
    m_endsTransaction = false;
    m_hasRun = true;
    // With a cursor the driver writes the values into the statement, and those of money as other numbers.
    const bool hasMoney = std::ranges::any_of(m_parameters, &Parameter::isMoney);
    if (m_hasCursor && (hasMoney || !m_connection->mayUseCursors())) {
        m_hasCursor = false;
        if (!plan())
            return false;
    }
    std::vector<SQLUSMALLINT> states(count, SQL_PARAM_SUCCESS);
    unbind();
    SQLFreeStmt(m_handle, SQL_RESET_PARAMS); // or a driver that ran one row reads several from its old buffers
    SQLSetStmtAttrW(m_handle, SQL_ATTR_PARAMSET_SIZE, SQLPOINTER(count), 0);
    SQLSetStmtAttrW(m_handle, SQL_ATTR_PARAM_STATUS_PTR, states.data(), 0);
    bool isBound = true;
    for (size_t i = m_parameters.size(); i > 0 && isBound; --i) // the last one first, which makes room for all
        isBound = bindParameter(SQLUSMALLINT(i), m_parameters[i - 1], first, count);

    // No data means that nothing was there to be changed. A warning may hide that some rows of a batch failed.
    const SQLRETURN result = isBound ? execute() : SQLRETURN(SQL_ERROR);
    const bool isDone =
        isBound && (result == SQL_NO_DATA || checkWork(result)) && (!m_hasCursor || isAwaited || keepCursor());
    if (isDone && std::count(states.begin(), states.end(), SQL_PARAM_ERROR) > 0)
        failAs(m_handle);
    else if (isDone && result == SQL_SUCCESS_WITH_INFO)
        errorText = odbcWarning(m_handle);
    SQLSetStmtAttrW(m_handle, SQL_ATTR_PARAM_STATUS_PTR, nullptr, 0);

    SQLLEN rows = -1;
    m_rowsFetched = 0;
    affectedRows.reset();
    if (succeeded() && SQL_SUCCEEDED(SQLRowCount(m_handle, &rows)) && rows >= 0)
        affectedRows = rows;
    m_fetchedTypes.clear();
    return succeeded();
}

// A pooler may give each transaction another connection, and this one to somebody else: what is set for a session would
// hold for strangers. So each select gets a transaction of its own there, and so does one whose functions might change
// what they must not. Only these are undone: another select may still be reading in the same transaction.
class OdbcStatement::OwnTransaction {
public:
    OwnTransaction(OdbcConnection& connection, bool isUndone)
        : m_connection(connection), m_isUndone(isUndone),
          m_hasBegun((isUndone || connection.isPooled()) && !connection.isWorking() &&
                     connection.command(isUndone ? u"begin read only; savepoint reader" : u"begin read only")) {}
    ~OwnTransaction() {
        if (m_hasBegun) // of a failure the server makes a rollback
            m_connection.command(m_isUndone ? u"rollback to savepoint reader; commit" : u"commit");
    }
    OwnTransaction(const OwnTransaction&) = delete;

    bool mayRun() const { return m_hasBegun || !m_isUndone; }

private:
    OdbcConnection& m_connection;
    const bool m_isUndone, m_hasBegun;
};

SQLRETURN OdbcStatement::execute() {
    const OwnTransaction own(*m_connection, m_isUndone);
    if (!own.mayRun())
        return SQL_ERROR;
    const Cursors cursors(*m_connection, m_hasCursor);
    m_portion = 1;
    if (m_hasCursor)
        m_leftOfPortion = m_connection->usePortions(isAwaited ? m_portion : OdbcConnection::kPortion);
    SQLRETURN told = SQL_ERROR;
    const SQLRETURN result = m_connection->wait(m_handle, [&] {
        return told = m_isQuestion ? SQLExecDirectW(m_handle, odbcText(m_sql), SQL_NTS) : SQLExecute(m_handle);
    });
    ranInVain = SQL_SUCCEEDED(told) && result == SQL_ERROR;
    return result;
}

// The driver has begun a transaction for it, and would commit that in silence with the next statement. The server
// works out all rows now, and says what is wrong with them. Where somebody waits for the rows, the transaction stays
// open instead until the last one is fetched.
bool OdbcStatement::keepCursor() {
    const OdbcHandle<SQL_HANDLE_STMT> commit(m_connection->handle());
    std::u16string text = u"commit";
    const SQLRETURN result =
        m_connection->wait(commit, [&] { return SQLExecDirectW(commit, odbcText(text), SQL_NTS); });
    return SQL_SUCCEEDED(result) || failAs(commit);
}

// A driver may call it a success with a warning when the server refuses a statement, if only the state of the error is
// one of warnings.
bool OdbcStatement::checkWork(SQLRETURN result) {
    const bool isRefused = result == SQL_SUCCESS_WITH_INFO && m_dialect.warnsOfErrors && odbcHasServerError(m_handle);
    return isRefused ? failAs(m_handle) : check(result);
}

// A procedure may think long before the next one.
SQLRETURN OdbcStatement::moreResults() {
    return m_connection->wait(m_handle, [&] { return SQLMoreResults(m_handle); });
}

bool OdbcStatement::hasColumns() {
    SQLSMALLINT count = 0;
    return SQL_SUCCEEDED(SQLNumResultCols(m_handle, &count)) && count > 0;
}

// The count of the changed rows comes with the first result that has no rows itself. Drivers fill in outputs when all
// results have been seen.
bool OdbcStatement::finish() {
    bool isCounted = !hasColumns();
    if (isCounted && m_dialect.endsWithCount)
        return true;
    for (SQLRETURN result = moreResults(); result != SQL_NO_DATA; result = moreResults()) {
        if (!checkWork(result)) {
            ranInVain = ShrDbWaiting::isGivenUp();
            m_connection->lookForLoss(m_endsTransaction);
            return false;
        }
        SQLLEN rows = -1;
        if (isCounted || hasColumns() || !SQL_SUCCEEDED(SQLRowCount(m_handle, &rows)) || rows < 0)
            continue;
        affectedRows = rows;
        isCounted = true;
    }
    return true;
}

std::optional<std::u16string> OdbcStatement::output(size_t number) {
    const Parameter& parameter = m_parameters[number];
    const SQLLEN length = parameter.lengths.empty() ? SQL_NULL_DATA : parameter.lengths[0];
    if (length < 0)
        return std::nullopt;
    const std::string_view bytes(parameter.slots.data(), std::min(size_t(length), parameter.slots.size()));
    if (parameter.isBinary)
        return ShrTextOfBytes(bytes);
    if (m_dialect.needsUtf8)
        return ShrFromUtf8(bytes);
    std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
    bytes.copy(static_cast<char*>(static_cast<void*>(text.data())), text.size() * sizeof(char16_t));
    return text;
}

bool OdbcStatement::nextResult() {
    clear();
    unbind();
    m_fetchedTypes.clear();
    m_areUnlimited.clear();
    const SQLRETURN result = moreResults();
    return result == SQL_NO_DATA ? fail(-1, u"The procedure does not give that many results.") : checkWork(result);
}

bool OdbcStatement::readKept() {
    const std::vector<std::optional<std::u16string>> kept = std::move(m_firstRows.front());
    m_firstRows.pop_front();
    for (size_t i = 0; i < m_row.count(); ++i) {
        if (m_row.wanted(i).type == RFValueType::none)
            continue;
        if (!(kept[i] ? m_row.putText(i, std::u16string_view(*kept[i])) : m_row.putNull(i)))
            return failValue(*kept[i], m_names[i]);
    }
    return true;
}

SQLRETURN OdbcStatement::fetchPortion() {
    using std::chrono::steady_clock, std::chrono::nanoseconds;
    m_leftOfPortion = m_connection->usePortions(isAwaited ? m_portion : OdbcConnection::kPortion);
    const auto begin = steady_clock::now();
    const SQLRETURN result = m_connection->wait(m_handle, [&] { return SQLFetch(m_handle); });
    const nanoseconds taken = std::max(nanoseconds(steady_clock::now() - begin), nanoseconds(1));
    const int64_t most = std::min(OdbcConnection::kPortion, 8 * m_portion);
    m_portion = std::clamp<int64_t>(m_portion * nanoseconds(kPortionTime) / taken, 1, most);
    return result;
}

bool OdbcStatement::fetch() {
    if (!m_firstRows.empty()) {
        ++m_rowsFetched;
        return readKept();
    }
    if (m_isAtEnd) {
        status = kNoRow;
        return false;
    }
    const OdbcLanguage language;
    const SQLRETURN result = needsServer() ? fetchPortion() : SQLFetch(m_handle);
    --m_leftOfPortion;
    if (result == SQL_NO_DATA) {
        if (m_work == ShrSqlWork::none)
            m_connection->selectOfFewRows = m_rowsFetched < OdbcConnection::kPortion ? m_sql : u"";
        if (finish()) {
            status = kNoRow;
            m_isAtEnd = m_work == ShrSqlWork::none;
        }
        return false;
    }
    if (!check(result))
        return false;
    ++m_rowsFetched;
    for (size_t i = 0; i < m_row.count(); ++i) {
        if (m_row.wanted(i).type != RFValueType::none && !read(i))
            return succeeded() && refuse(i);
    }
    return true;
}

bool OdbcStatement::refuse(size_t column) {
    char16_t name[128] = {};
    SQLColAttributeW(m_handle, SQLUSMALLINT(column + 1), SQL_DESC_NAME, name, sizeof name, nullptr, nullptr);
    return failValue(m_text, name);
}

const ShrDbColumnType& OdbcStatement::fetchedType(size_t column) {
    if (m_isQuestion) // a driver would ask the server about the column
        return standardType(SQL_VARCHAR);
    for (size_t i = m_fetchedTypes.size(); i < m_row.count(); ++i) {
        ShrDbColumnType type = typeOf(SQLUSMALLINT(i + 1));
        SQLLEN isUnsigned = SQL_FALSE;
        if (type.form == ShrDbForm::integer && type.declaredAs == CVColumnType::decimal)
            SQLColAttributeW(m_handle, SQLUSMALLINT(i + 1), SQL_DESC_UNSIGNED, nullptr, 0, nullptr, &isUnsigned);
        if (isUnsigned == SQL_TRUE) // beyond 63 bits a whole number comes through only as digits
            type.form = ShrDbForm::text;
        m_fetchedTypes.push_back(type);
    }
    return m_fetchedTypes[column];
}

template <typename Value, typename Put>
bool OdbcStatement::readAs(size_t column, SQLSMALLINT type, Put put) {
    Value value{};
    SQLLEN length = 0;
    if (const Bound* const known = bound(column, type)) {
        std::memcpy(&value, known->value.data(), sizeof value);
        length = known->length;
    } else if (!check(SQLGetData(m_handle, SQLUSMALLINT(column + 1), type, &value, sizeof value, &length))) {
        return false;
    }
    if (length == SQL_NULL_DATA)
        return m_row.putNull(column);
    return put(value) || (m_text = textOf(value), false);
}

bool OdbcStatement::read(size_t column) {
    const RFValueType wanted = m_row.wanted(column).type;
    const bool isKey = m_row.wanted(column).isKey, isTextWanted = rfIsText(wanted);
    const ShrDbColumnType& type = fetchedType(column);
    bool isNull = false;
    switch (type.form) {
    case ShrDbForm::integer:
        return readAs<SQLBIGINT>(column, SQL_C_SBIGINT,
                                 [&](SQLBIGINT value) { return m_row.putInteger(column, value); });
    case ShrDbForm::single: // as a text it may come with six digits only
        if (isTextWanted)
            break;
        return readAs<SQLREAL>(column, SQL_C_FLOAT,
                               [&](SQLREAL value) { return m_row.putNumber(column, rfWiden(value)); });
    case ShrDbForm::number: // decimals and keys are sure of their digits only as texts
        if (wanted != RFValueType::number || isKey)
            break;
        return readAs<SQLDOUBLE>(column, SQL_C_DOUBLE, [&](SQLDOUBLE value) { return m_row.putNumber(column, value); });
    case ShrDbForm::money: // its text has a currency sign, so the driver must convert it
        if (isTextWanted)
            break;
        return readAs<SQL_NUMERIC_STRUCT>(column, SQL_C_NUMERIC, [&](const SQL_NUMERIC_STRUCT& value) {
            return m_row.putText(column, digitsOf(value));
        });
    case ShrDbForm::date: // a driver may make today of a date that its record has no room for, such as infinity
        if (isTextWanted)
            break;
        return readLong(column, SQL_C_CHAR, m_bytes, isNull) &&
               (isNull ? m_row.putNull(column) : putText(column, std::string_view(m_bytes)));
    case ShrDbForm::moment: // a key may be the date of no day
        if (isTextWanted || (isKey && m_dialect.hidesNoDay))
            break;
        return readAs<SQL_TIMESTAMP_STRUCT>(column, SQL_C_TYPE_TIMESTAMP, [&](const SQL_TIMESTAMP_STRUCT& value) {
            return RFDateTime::checkedDate(value.year, value.month, value.day) &&
                   m_row.putDateTime(column,
                                     RFDateTime::dateTime(value.year, value.month, value.day, value.hour, value.minute,
                                                          value.second, int(value.fraction / 1000)));
        });
    case ShrDbForm::bytes:
        return readLong(column, SQL_C_BINARY, m_bytes, isNull) &&
               (isNull ? m_row.putNull(column) : m_row.putBytes(column, m_bytes));
    default:
        break;
    }
    return readText(column, type);
}

bool OdbcStatement::putText(size_t column, std::string_view utf8) {
    return m_row.putText(column, utf8) || (m_text = ShrFromUtf8(utf8), false);
}

bool OdbcStatement::readText(size_t column, const ShrDbColumnType& type) {
    // The blanks that fill a column of a fixed width do not count in comparisons: even a key can do without them.
    const bool losesPadding = m_row.reading.trimsTexts && m_row.wanted(column).type == RFValueType::string &&
                              type.oddity == ShrDbOddity::padded;
    bool isNull = false;
    const auto put = [&](auto text) {
        return isNull ? m_row.putNull(column)
                      : putText(column, losesPadding ? text.substr(0, text.find_last_not_of(' ') + 1) : text);
    };
    if (m_dialect.needsUtf8)
        return readLong(column, SQL_C_CHAR, m_bytes, isNull) && put(std::string_view(m_bytes));
    if (!readLong(column, SQL_C_WCHAR, m_text, isNull))
        return false;
    return type.form == ShrDbForm::capitals ? put(std::u16string_view(ShrLower(m_text)))
                                            : put(std::u16string_view(m_text));
}

// The value that came with the row. The first time there is none, and later when it is too long: then the driver must
// be asked, and keeps such a column to itself.
const OdbcStatement::Bound* OdbcStatement::bound(size_t column, SQLSMALLINT type) {
    if (!m_connection->mayBind())
        return nullptr;
    if (m_bound.size() <= column)
        m_bound.resize(column + 1);
    Bound& known = m_bound[column];
    const auto bind = [&](SQLPOINTER value) {
        SQLBindCol(m_handle, SQLUSMALLINT(column + 1), type, value, SQLLEN(known.value.size()), &known.length);
    };
    if (known.type != type) {
        known.type = type;
        known.length = Bound::kNoneYet;
        known.isTooShort = false;
        bind(known.value.data());
        return nullptr;
    }
    if (known.isTooShort || known.length == Bound::kNoneYet)
        return nullptr;
    known.isTooShort = known.length != SQL_NULL_DATA &&
                       (known.length < 0 || size_t(known.length) + sizeof(char16_t) > known.value.size());
    if (known.isTooShort)
        bind(nullptr);
    return known.isTooShort ? nullptr : &known;
}

void OdbcStatement::unbind() {
    if (!m_bound.empty())
        SQLFreeStmt(m_handle, SQL_UNBIND);
    m_bound.clear();
}

// The driver hands out what fits into the buffer, with a zero behind texts, and goes on from there the next time.
template <typename Text>
bool OdbcStatement::readLong(size_t column, SQLSMALLINT type, Text& text, bool& isNull) {
    constexpr size_t kUnit = sizeof(typename Text::value_type);
    if (const Bound* const known = bound(column, type)) {
        isNull = known->length == SQL_NULL_DATA;
        text.resize(isNull ? 0 : size_t(known->length) / kUnit);
        std::memcpy(text.data(), known->value.data(), text.size() * kUnit);
        return true;
    }
    const size_t terminator = type == SQL_C_BINARY ? 0 : 1;
    text.resize(std::max(text.capacity(), kFirstRead));
    size_t used = 0;
    while (true) {
        SQLLEN left = 0;
        const SQLRETURN result = SQLGetData(m_handle, SQLUSMALLINT(column + 1), type, text.data() + used,
                                            SQLLEN((text.size() - used) * kUnit), &left);
        if (result == SQL_NO_DATA)
            break;
        if (!check(result))
            return false;
        isNull = left == SQL_NULL_DATA;
        if (isNull)
            break;
        const size_t room = text.size() - used - terminator;
        const bool isTold = left >= 0;
        if (isTold && size_t(left) / kUnit <= room) {
            used += size_t(left) / kUnit;
            break;
        }
        used += room;
        text.resize(!isTold ? text.size() * 2 : used - room + size_t(left) / kUnit + terminator);
    }
    text.resize(used);
    return true;
}

void OdbcStatement::closeCursor() {
    m_firstRows.clear();
    m_isAtEnd = false;
    m_connection->finish([&] { return SQLFreeStmt(m_handle, SQL_CLOSE); });
}
