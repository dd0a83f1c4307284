// Rows go to the component server through the six functions that the host has installed.
#include "rf/api/result_sets/result_sets.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/host_function.h"
#include "runtime/text/text.h"

#include <cstring>
#include <mutex>

// Sends the rows of one report buffer to the component server. The entry point takes a copy of the
// installed functions, checks them and runs a Sending, which begins the results, describes and
// binds the columns, sends row after row and ends the results. Each column has a Binding whose
// memory the server is told about once; for every row new values are loaded into that same memory.
// Decimals and datetimes travel as raw bytes of their structs, so the sizes asserted here must
// hold.
static_assert(sizeof(RFServerDecimal) == 35 && sizeof(RFServerDateTime) == 8);

namespace {

std::mutex serverMutex;
std::optional<RFComponentServer> theServer;

// Hands out a copy, so a running sending keeps the functions it began with, and the lock is not
// held while host code runs.
std::optional<RFComponentServer> installedServer() {
    const std::lock_guard lock(serverMutex);
    return theServer;
}

RFServerDateTime rfComponentServerDateTime(const RFDateTime& value) {
    // Days are counted from 1 January 1900 and are negative before it. A value without a date
    // counts as day 0.
    const int64_t days = value.hasDate() ? value.dayNumber() - RFDateTime::date(1900, 1, 1).dayNumber() : 0;
    const int milliseconds = ((value.hour * 60 + value.minute) * 60 + value.second) * 1000 + value.microseconds / 1000;
    // The time becomes ticks of 1/300 second, rounded: 10 ms gives 35 / 10 = 3 ticks, and one
    // second gives 3005 / 10 = 300.
    return {int32_t(days), value.hasTime() ? (3 * milliseconds + 5) / 10 : 0};
}

// Sends the value without its point, as one large whole number with the highest byte first. The
// sign travels in its own field, so digits holds only the magnitude.
RFServerDecimal rfComponentServerDecimal(const RFDecimal& value, int scale, int precision) {
    RFServerDecimal sent = {uint8_t(precision), uint8_t(scale), value.isNegative(), {}};
    std::u16string digits = value.rounded(scale).toText();
    const size_t point = digits.find(u'.');
    // Pads the fraction to exactly scale digits, because the server places the point by the scale
    // alone. With scale 2, "1.5" gets one zero and "12" gets two, which gives the digits 150 and
    // 1200.
    digits.append(size_t(scale) - (point == digits.npos ? 0 : digits.size() - point - 1), u'0');
    for (const char16_t digit : digits) {
        if (digit < u'0') // the sign and the point
            continue;
        // Multiplies the number so far by ten and adds the digit, starting at the last byte. For
        // 2.56 the last byte holds 25 when the 6 arrives: 6 + 250 = 256 leaves 0 there and carries
        // 1 into the byte before it.
        unsigned carry = digit - u'0';
        for (uint8_t& byte : sent.digits | std::views::reverse) {
            carry += byte * 10u;
            byte = uint8_t(carry);
            carry >>= 8;
        }
    }
    return sent;
}

// Copies the memory of the record as it is, in the byte order of the machine.
template <typename Record>
std::string bytesOf(const Record& record) {
    return {reinterpret_cast<const char*>(&record), sizeof(record)};
}

// A column as the server knows it, and the place where the server finds its value.
struct Binding {
    std::u16string name;
    int32_t type = RF_SERVER_TEXT, longest = 0, precision = 0, scale = 0;
    std::vector<char> buffer;
    // Size in bytes of the current value, rewritten by load for each row.
    int32_t length = 0;
    int16_t indicator = 0;

    // No bytes stand for null. Types without a fixed form, such as date and time, are sent as
    // UTF-8 text.
    std::string encoded(const RFValueView& value) const {
        if (value.isNull())
            return {};
        switch (type) {
        case RF_SERVER_NUMBER:
            return bytesOf(value.asNumber());
        case RF_SERVER_REAL:
            return bytesOf(float(value.asNumber()));
        case RF_SERVER_LONG:
            // The detour through a signed 64-bit integer makes negative values wrap, so -1 is sent
            // as 0xFFFFFFFF. Converting a negative floating-point number straight to unsigned
            // would be undefined.
            return bytesOf(uint32_t(int64_t(value.asNumber())));
        case RF_SERVER_DATETIME:
            return bytesOf(rfComponentServerDateTime(value.dateTime));
        case RF_SERVER_DECIMAL:
            return bytesOf(rfComponentServerDecimal(value.asDecimal(), scale, precision));
        default:
            return ShrToUtf8(value.asText());
        }
    }

    // False for a text that is longer than the buffer, because it has grown since the column was described.
    bool load(const RFValueView& value) {
        const std::string bytes = encoded(value);
        if (bytes.size() > buffer.size())
            return false;
        // The buffer is filled in place and never resized here, because the server has been given
        // its address.
        std::ranges::copy(bytes, buffer.begin());
        length = int32_t(bytes.size());
        // An empty text has no bytes either, so it is marked in the same way as a null.
        indicator = bytes.empty() ? -1 : 0;
        return true;
    }
};

struct FixedType {
    RFValueType of;
    int32_t type, size;
};
constexpr FixedType kFixedTypes[] = {
    {RFValueType::number, RF_SERVER_NUMBER, 8},    {RFValueType::datetime, RF_SERVER_DATETIME, 8},
    {RFValueType::decimal, RF_SERVER_DECIMAL, 35}, {RFValueType::real, RF_SERVER_REAL, 4},
    {RFValueType::longInteger, RF_SERVER_LONG, 4}, {RFValueType::unsignedLong, RF_SERVER_LONG, 4},
};

Binding bindingFor(const RFColumnDef& column, int number, const RFDataBuffer* rows) {
    constexpr int32_t kLongText = 256;
    Binding binding = {column.name};
    if (const auto fixed = std::ranges::find(kFixedTypes, column.type, &FixedType::of);
        fixed != std::end(kFixedTypes)) {
        binding.type = fixed->type;
        binding.longest = binding.length = fixed->size;
        if (column.type == RFValueType::decimal)
            binding.precision = int32_t(column.length), binding.scale = column.scale;
    } else {
        // The declared length counts characters and not bytes, and texts may be longer.
        binding.longest = std::max(int32_t(column.length) - 1, 0);
        // Encodes every row once to find the longest text. A declared length of 11 starts at 10; a
        // row that needs 14 bytes raises this to 14, and the buffer then gets 15. Without rows the
        // declared length decides.
        for (int row = 0; rows && row < rows->rowCount(); ++row)
            binding.longest = std::max(binding.longest, int32_t(binding.encoded(rows->item(row, number)).size()));
        binding.length = binding.longest + 1;
        // Reached when the longest text has 255 bytes or more. Dates and times remain ordinary
        // text.
        if (column.type == RFValueType::string && binding.length >= kLongText)
            binding.type = RF_SERVER_LONG_TEXT;
    }
    binding.buffer.resize(size_t(binding.length));
    return binding;
}

class Sending {
public:
    // The members are initialised in the order of their declaration, so m_data and m_pass exist
    // before the rows are looked up and measured.
    Sending(const RFComponentServer& server, RFInstance& instance, int buffer)
        : m_server(server), m_instance(instance), m_data(instance), m_pass(*instance.columns),
          m_rows(instance.columns->buffer(buffer)) {
        for (int number = 1; number < instance.columns->count(); ++number)
            m_bindings.push_back(bindingFor(instance.columns->columns[size_t(number)], number, m_rows));
    }

    int run() {
        if (ShrHostFunction(m_server.TolBeginResults)(int16_t(m_bindings.size())) != RF_SERVER_DONE)
            return RF_SERVER_REFUSED;
        // A missing buffer is reported only after the columns have been described.
        const int result = !describe() ? RF_SERVER_REFUSED : !m_rows ? RF_UNKNOWN : sendRows();
        // Once the results have begun they are ended on every path, with the number of rows that
        // were accepted. A failure to end them replaces the result only if everything before it
        // succeeded.
        const bool isEnded = ShrHostFunction(m_server.TolEndResults)(m_sent) == RF_SERVER_DONE;
        return result == 0 && !isEnded ? RF_SERVER_REFUSED : result;
    }

private:
    bool describe() {
        int32_t number = 0;
        // The columns are visited in order up to the first refusal. The number is raised in the
        // describing call, and the binding call after && uses the same one.
        return std::ranges::all_of(m_bindings, [&](Binding& to) {
            return ShrHostFunction(m_server.TolDescribeCol)(++number, 0, to.name.c_str(), to.type, to.longest,
                                                            to.precision, to.scale, 1) == RF_SERVER_DONE &&
                   ShrHostFunction(m_server.TolBindCol)(number, 0, to.type, to.buffer.data(), int32_t(to.buffer.size()),
                                                        &to.length, &to.indicator) == RF_SERVER_DONE;
        });
    }

    int sendRows() {
        // Host code runs between the rows and may end the report, so this is asked before each
        // one. Rows count from 0 here and columns from 1. The count rises only after a row was
        // accepted, which keeps it right for TolEndResults.
        for (; !m_instance.hasEnded() && m_sent < m_rows->rowCount(); ++m_sent) {
            int number = 0;
            if (!std::ranges::all_of(m_bindings,
                                     [&](Binding& to) { return to.load(m_rows->item(m_sent, ++number)); }) ||
                ShrHostFunction(m_server.TolSendData)() != RF_SERVER_DONE)
                return RF_SERVER_REFUSED;
        }
        return !m_instance.hasEnded() ? 0 : RF_FAILED;
    }

    const RFComponentServer m_server;
    const RFInstance& m_instance;
    const RFDataRows m_data;
    const RFRowPass m_pass;
    const RFDataBuffer* const m_rows;
    // Must not grow or move once describe has run, because the server holds addresses inside the
    // elements.
    std::vector<Binding> m_bindings;
    int m_sent = 0;
};

} // namespace

void rfSetComponentServer(const RFComponentServer* server) {
    const RFExportedCall call;
    const std::lock_guard lock(serverMutex);
    // Keeps a copy, so the host's struct need not outlive the call. Null removes the server.
    theServer = server ? std::optional(*server) : std::nullopt;
}

int rfSendRowsToComponentServer(RFRowframe& report, int buffer) {
    const std::optional<RFComponentServer> server = installedServer();
    if (!server)
        return RF_NO_SERVER;
    // All six functions are checked before the first is called, so a sending cannot stop halfway
    // for want of one.
    if (!server->TolInTolvane || !server->TolBeginResults || !server->TolDescribeCol || !server->TolBindCol ||
        !server->TolSendData || !server->TolEndResults)
        return RF_NO_SERVER_FUNCTION;
    if (!ShrHostFunction(server->TolInTolvane)())
        return RF_NO_SERVER;
    // Asked after TolInTolvane, since that call into the host may have ended the report.
    report.instance.stopIfEnded();
    return Sending(*server, report.rowOwner().instance, buffer).run();
}
