/*
 * Passes the rows of a report through two interfaces and checks values, bad arguments and a report
 * that vanishes midway. Result sets read from the report that made them and answer with errors
 * once it is gone. The component server is a table of functions that records its calls: columns
 * are bound once, then each row is read from the bound places. The report and the recording meet
 * in a few globals that the start of a transfer clears.
 */
#include "tests/rf/service/service.h"

#include <cstring>

namespace {

// The first row takes values at the edges of the types, such as a decimal longer than a double can
// hold and a moment before 1900; the second has none.
const std::u16string kEveryType = ShrFromUtf8(
    "release 25; rowframe() table(" +
    columnsOf("char(2) t, number n, decimal(3) d, real r, long l, ulong u, datetime at, date day, time clock") + R"()
    data("éé", 0.5, -123456789012345678901234.5, 1.5, -7, 4294967295, 1899-12-31 12:00:00, 2024-02-29, 01:02:03,
         "", null, null, null, null, null, null, null, null))");

ICV_RF_SemanticFunctions* const methods = CreateSemanticFunctions();

ICV_ResultSet* setOf(RFInstance* instance, int buffer = RF_PRIMARY) {
    ICV_ResultSet* set = nullptr;
    methods->slots->CreateResultSet(methods, instance, buffer, &set, nullptr);
    return set;
}

TEST(ResultSet, RefillsTheWindowThatItCameFrom) {
    for (const uint32_t style : {uint32_t(RF_DATA_STORE), uint32_t(RF_VISIBLE)}) {
        HostedReport host(kEveryType, style);
        const std::string before = host.describe(u"rowframe.data");
        ICV_ResultSet* set = setOf(host.instance);
        // It starts at 1 so that a call which leaves it alone fails the test.
        int32_t result = 1, count = 0;
        // The set reads from the report that this call replaces in the same window, so the rows
        // must be taken before the old report goes. The call also puts the new report into
        // host.instance.
        methods->slots->CreateFromResultSet(methods, host.window, nullptr, set, &host.instance, &result);
        EXPECT_EQ(result, 0);
        EXPECT_EQ(rfGetProgram(host.window), host.instance);
        EXPECT_EQ(host.describe(u"rowframe.data"), before);

        // Its report is gone.
        IRF_String* text = nullptr;
        EXPECT_EQ(set->slots->GetRowCount(set, &count), RF_E_FAIL);
        EXPECT_EQ(set->slots->GetString(set, 1, 1, &text), RF_E_INVALIDARG);
        // The set outlives its report and still has to be released; 0 means that this was the last
        // reference.
        EXPECT_EQ(set->slots->Release(set), 0);
    }
}

TEST(ResultSet, TakesNonsense) {
    const HostedReport host(kEveryType);
    // A set is made even for a buffer that does not exist, and just its row count fails. Calls
    // whose results are not compared merely have to return.
    for (const int number : {INT32_MIN, -1, 0, 1, 3, 10, INT32_MAX}) {
        ICV_ResultSet* set = setOf(host.instance, number);
        const ICV_ResultSetSlots& slots = *set->slots;
        EXPECT_EQ(slots.GetRowCount(set, nullptr), number == 0 || number == 1 ? RF_S_OK : RF_E_FAIL);
        slots.QueryInterface(set, nullptr, nullptr);
        slots.GetColumnMetaData(set, number, nullptr, nullptr, nullptr, nullptr, nullptr);
        EXPECT_EQ(slots.GetString(set, number, number, nullptr), RF_E_INVALIDARG);
        EXPECT_EQ(slots.GetDouble(set, number, 2, nullptr, nullptr), RF_E_INVALIDARG);
        slots.Release(set);
    }
}

// The server's side: it reads each row from where it was bound.
struct Bound {
    int32_t type;
    const void* buffer;
    const int32_t* length;
    const int16_t* indicator;

    template <typename Value>
    Value as() const {
        // Copying the bytes avoids any demand on the alignment of the buffer.
        Value value;
        std::memcpy(&value, buffer, sizeof(value));
        return value;
    }
    std::string decoded() const {
        if (*indicator < 0)
            return "null";
        if (type == RF_SERVER_DECIMAL) {
            const auto value = as<RFServerDecimal>();
            unsigned __int128 number = 0;
            // The digits are one number in base 256, highest byte first. The point goes in scale
            // places from the end, so at least that many digits are needed: 1234500 with scale 3
            // reads 1234.500.
            for (const uint8_t byte : value.digits)
                number = number * 256 + byte;
            std::string digits;
            for (; number > 0; number /= 10)
                digits.insert(0, 1, char('0' + number % 10));
            return (value.is_negative ? "-" : "") + digits.insert(digits.size() - value.scale, ".");
        }
        // The buffer is read as a moment just for that type, as others may have bound fewer bytes.
        // Text is taken by its length, not up to a terminator.
        const auto moment = type == RF_SERVER_DATETIME ? as<RFServerDateTime>() : RFServerDateTime();
        return type == RF_SERVER_NUMBER     ? std::to_string(as<double>())
               : type == RF_SERVER_REAL     ? std::to_string(as<float>())
               : type == RF_SERVER_LONG     ? std::to_string(as<int32_t>())
               : type == RF_SERVER_DATETIME ? std::to_string(moment.days) + "+" + std::to_string(moment.ticks)
                                            : std::string(static_cast<const char*>(buffer), size_t(*length));
    }
};
// The functions of the server capture nothing, so what they share lies here. The bound places are
// kept as pointers and read anew for each row.
std::vector<Bound> bound;
std::string received;
std::function<int32_t()> answerToRow;

const RFComponentServer kServer = {
    [] { return 1; },
    [](int16_t) -> int32_t { return bound.clear(), received.clear(), RF_SERVER_DONE; },
    [](int32_t, int32_t, const char16_t*, int32_t, int32_t, int32_t, int32_t, int32_t) -> int32_t {
        return RF_SERVER_DONE;
    },
    [](int32_t, int32_t, int32_t type, void* buffer, int32_t, int32_t* length, int16_t* indicator) -> int32_t {
        return bound.push_back({type, buffer, length, indicator}), RF_SERVER_DONE;
    },
    [] {
        for (const Bound& column : bound)
            received += column.decoded() + " ";
        return answerToRow();
    },
    [](int32_t rows) -> int32_t { return received += "end " + std::to_string(rows), RF_SERVER_DONE; },
};

TEST(ComponentServer, GetsEveryTypeOrTheReason) {
    const HostedReport host(kEveryType);
    const auto send = [&](const RFComponentServer* server, int buffer = RF_PRIMARY) {
        int32_t result = 1;
        rfSetComponentServer(server);
        methods->slots->SendResultSetToServer(methods, host.instance, buffer, &result);
        return result;
    };
    answerToRow = [] { return RF_SERVER_DONE; };
    EXPECT_EQ(send(&kServer), 0);
    // The largest ulong arrives as a signed long, hence -1. Noon on the last day of 1899 is day -1
    // from 1900 plus 43200 seconds of 300 ticks each, which is 12960000. Dates and times arrive as
    // text.
    EXPECT_EQ(received, "éé 0.500000 -123456789012345678901234.500 1.500000 -7 -1 -1+12960000 2024-02-29 01:02:03 "
                        "null null null null null null null null null end 2");
    // Even for an unknown buffer the transfer is closed, with 0 rows.
    EXPECT_EQ(send(&kServer, 3), RF_UNKNOWN);
    EXPECT_EQ(received, "end 0");

    RFComponentServer other = kServer;
    other.TolInTolvane = [] { return 0; };
    EXPECT_EQ(send(&other), RF_NO_SERVER);
    // The server still answers 0 as well, so a missing function is noticed before that answer
    // counts.
    other.TolSendData = nullptr;
    EXPECT_EQ(send(&other), RF_NO_SERVER_FUNCTION);
    answerToRow = [] { return 0; };
    EXPECT_EQ(send(&kServer), RF_SERVER_REFUSED);
    // The report goes away while its first row is being sent. The sender must notice this after
    // the call, read no further row and still close the transfer with the one row sent.
    answerToRow = [&] { return rfFree(host.instance), RF_SERVER_DONE; };
    EXPECT_EQ(send(&kServer), RF_FAILED);
    EXPECT_TRUE(received.ends_with("end 1"));
    // The server is a setting for the whole process, so later tests must not find this one.
    rfSetComponentServer(nullptr);
}

} // namespace
