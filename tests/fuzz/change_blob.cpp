// Whatever comes in place of another copy's changes: it is merged or refused, and the report can still be used.
#include "tests/rf/rows/report.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    TestReport report({{u"id", RFValueType::longInteger, {RFColumnFlag::updatable, RFColumnFlag::key}},
                       {u"name", RFValueType::string},
                       {u"weight", RFValueType::number},
                       {u"price", RFValueType::decimal},
                       {u"day", RFValueType::date}});
    report.add({u"1", u"one", u"1", u"1.00", u"2024-01-01"});
    report.add({u"2", u"two", u"2", u"2.00", u"2024-01-02"});
    report.add({u"3", u"three"});
    report.report().SetSort(u"name A, price D");
    report.report().SetChangeBlob(std::as_bytes(std::span(data, size)));

    // What was merged can be sent on.
    int rows = 0;
    std::vector<std::byte> changes = report.report().GetChangeBlob(rows);
    TestReport other({{u"id", RFValueType::longInteger},
                      {u"name", RFValueType::string},
                      {u"weight", RFValueType::number},
                      {u"price", RFValueType::decimal},
                      {u"day", RFValueType::date}});
    if (rows > 0 && other.report().SetChangeBlob(changes) != 0)
        std::abort();
    return 0;
}
