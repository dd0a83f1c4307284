// Whatever comes as JSON: every import takes it or refuses it, counts right, and what it took can be imported again.
#include "include/rowframe/engine.h"
#include "rf/api/assembly.h"
#include "rf/engine/rows/store/column_table.h"
#include "tests/fuzz/text.h"

#include <cstdlib>

namespace {

// A report with its JSON interface. The order of the members matters: rfCompile writes to error,
// and json is made from instance. The interface is given back in the destructor, while the
// instance still exists.
struct Report {
    ~Report() { json->slots->DeleteThis(json); }

    // Filtered and deleted rows count too, since an import may put rows there.
    int rowCount() const {
        const RFColumnTable& table = *instance->columns;
        return table.primary.rowCount() + table.filtered.rowCount() + table.deleted.rowCount();
    }

    std::u16string error;
    std::unique_ptr<RFInstance> instance = rfCompile(uR"(release 25; table(
        column=(type=long name=id dbname="id") column=(type=char(8) name=name dbname="name")
        column=(type=blob name=photo dbname="photo") column=(type=decimal(2) name=price dbname="price")
        column=(type=date name=day dbname="day") column=(type=time name=hour dbname="hour")
        column=(type=real name=share dbname="share") column=(type=ulong name=size dbname="size")))",
                                                     error);
    IRowframeEx* json = static_cast<IRowframeEx*>(CreateRowframeInterface(instance.get(), RF_EXTENDED_INTERFACE));
};

void require(bool isSo) {
    if (!isSo)
        std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::u16string text = fuzzText(data, size);
    // Both are new for each input, so added can be compared with the whole count and copy starts
    // empty.
    const Report report, copy;
    const IRowframeExSlots& slots = *report.json->slots;
    const char16_t* errors = nullptr;
    // From -1 to 2, to cover a negative number, zero and small positions: a length of 7 gives 2.
    const int some = int(size % 4) - 1;
    // A refusal is negative and counts as 0. ImportJsonRows4 adds 1 when it succeeds, whatever
    // positive number it returns.
    const int added = std::max(slots.ImportJson13(report.json, text.c_str(), &errors), 0) +
                      std::max(slots.ImportJson7(report.json, text.c_str(), int16_t(some), some, 3, some, 5, 2), 0) +
                      std::max(slots.ImportJsonChecked7(report.json, text.c_str(), &errors), 0) +
                      (slots.ImportJsonRows4(report.json, text.c_str(), some) > 0);
    const bool isMerged = text.find(u"sender") != text.npos; // the same rows are there once, however often they come
    require(isMerged || report.rowCount() == added);
    require(slots.ImportJson13(copy.json, slots.ExportJson14(report.json, 0, 1), &errors) >= 0 && !errors);
    // The copy may have fewer rows than the report, but not more.
    require(copy.rowCount() <= report.rowCount());
    return 0;
}
