// Whatever is typed as criteria, the statement stays one that the database takes and that keeps its own condition.
#include "rf/api/assembly.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/transaction.h"
#include "tests/fuzz/text.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // A database in memory starts empty, so each input can create the table anew.
    CVTransaction transaction(ShrDbLogin{u"SQLite", u"", u"", u"", u":memory:", u"", u"", u""});
    std::u16string error;
    const auto instance = rfCompile(rfExtensions(), uR"x(release 25; detail(height=20)
        table(column=(type=long name=n dbname="n") column=(type=char(9) name=s dbname="s") column=(type=date name=d dbname="d")
              retrieve="select n, s, d from t where n = 0 or n = 2")
        column(band=detail id=1 x="0" y="0" width="9" height="9") column(band=detail id=2 x="9" y="0" width="9" height="9")
        column(band=detail id=3 x="18" y="0" width="9" height="9"))x",
                                    error);
    // The only row has n = 1, which the condition of the statement excludes. That condition
    // contains an or, so added criteria hold it intact only if both sides are kept together.
    if (!instance || !ShrDbConnect(transaction) ||
        !ShrDbExecuteImmediate(transaction, u"create table t as select 1 as n, 'A' as s, '2020-01-01' as d"))
        std::abort();
    RFRowframe& report = *instance->report;
    report.InitRuntime();
    report.SetTransaction(&transaction);
    RFQueryMode& query = RFQueryMode::of(*instance);
    query.knownNames.emplace();
    query.Toggle();
    // The criteria are loaded after the switch of mode and before Retrieve, which builds on them.
    // At most 2000 bytes are used, which bounds the work for one input.
    query.loadCriteriaText(fuzzText(data, std::min<size_t>(size, 2000)));
    // With the condition intact no row can come back, whatever the criteria say. Any other result
    // means that the row slipped through or the statement failed.
    if (report.Retrieve() != 0)
        std::abort();
    return 0;
}
