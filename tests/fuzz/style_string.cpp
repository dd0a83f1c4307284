// No style string upsets the generator, whether it describes a select or is given the columns.
#include "rf/gen/generate.h"
#include "runtime/database/transaction.h"
#include "tests/fuzz/text.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::u16string style = fuzzText(data, size);
    RFResultDescription description{{{.name = u"a b", .length = 9},
                                     {.name = u"n", .type = RFValueType::number},
                                     {.name = u"c", .expression = u"1"}}};
    rfSyntaxFromDesc(description, {.style = style});

    CVTransaction transaction({});
    transaction.description = {
        {{.name = u"t.a", .length = 9}, {.name = u"n", .type = CVColumnType::decimal, .displayHeight = 99}}, true};
    rfSyntaxFromSQL(transaction, {u"select a, n from t", {}, style});
    return 0;
}
