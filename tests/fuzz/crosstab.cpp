// Whatever the keys are, a dynamic crosstab and its static copy total every row right; whatever the stored keys are, a
// static one survives. Lines of the input are keys; the first three also serve as stored texts.
#include "rf/api/assembly.h"
#include "rf/crosstab/crosstab_report.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"
#include "tests/fuzz/text.h"

#include <cstdlib>

namespace {

// Compiles a definition of the target's own, so a failure here ends the run instead of being
// passed over. Runtime is started before the instance is handed out, ready for fill.
std::unique_ptr<RFInstance> started(std::u16string_view definition) {
    std::u16string error;
    auto instance = rfCompile(rfExtensions(), definition, error);
    if (!instance)
        std::abort();
    instance->isQuiet = true;
    instance->report->InitRuntime();
    return instance;
}

// Gives each key a row and rebuilds the crosstab from them. The second column takes the next key,
// and the last row wraps round to the first: x, y, z give (x, y), (y, z), (z, x). The list must
// not be empty, as its size is the divisor.
void fill(RFInstance& instance, const std::vector<std::u16string>& keys) {
    RFCrosstabRF& crosstab = *RFCrosstabRF::of(instance);
    const RFColumnDef text{.type = RFValueType::string};
    // Columns are counted from 1, so the first entry is an empty placeholder.
    RFDataBuffer& rows = crosstab.startSource({{}, text, text}).columns->primary;
    for (size_t row = 0; row < keys.size(); ++row) {
        rows.PutItem(int(row), 1, RFValueView::ofText(keys[row]));
        rows.PutItem(int(row), 2, RFValueView::ofText(keys[(row + 1) % keys.size()]));
    }
    crosstab.RebuildDerivedData(crosstab.keptSource());
}

// Each source row is counted in one cell, so the cells summed over all rows must give the number
// of rows, and so must the grand total. Three keys have to give 3 both ways.
void requireTotals(RFInstance& instance, size_t rowCount) {
    // Starting with 0 keeps the expression valid however many count columns follow.
    std::u16string subtotals = u"0";
    for (const auto& object : instance.report->detail->objects)
        if (object->name.starts_with(u"count_a"))
            subtotals += u" + " + object->name;
    for (const std::u16string& total : {subtotals, std::u16string(u"grand_count_a")})
        if (rfInstanceDescribe(instance, u"evaluate('sum(" + total + u" for all)', 1)") !=
            ShrIntegerText(int64_t(rowCount)))
            std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Starts with one empty key, so there is a row even for empty input.
    std::vector<std::u16string> keys(1);
    for (const char16_t c : fuzzText(data, std::min<size_t>(size, 200))) {
        // A line break opens a new key up to the eighth; later ones become part of that key. Zero
        // characters are dropped.
        if (c == u'\n' && keys.size() < 8)
            keys.emplace_back();
        else if (c != u'\0')
            keys.back() += c;
    }
    const auto dynamic = started(uR"x(release 25; rowframe(processing=4) header(height=20) detail(height=20)
        table(column=(type=long name=n dbname="n")) crosstab(band=foreground crosstabonly=yes sourcenames="a, b"))x");
    fill(*dynamic, keys);
    if (!RFCrosstabRF::of(*dynamic)->redefine({u"a, b", u"b", u"count(a for crosstab)"}))
        std::abort();
    requireTotals(*dynamic, keys.size());

    // Set before the syntax is written, so that the copy compiled from it is a static crosstab.
    rfInstanceModify(*dynamic, u"rowframe.crosstab.staticmode=yes");
    const auto frozen = started(rfSyntaxOf(*dynamic->report));
    fill(*frozen, keys);
    requireTotals(*frozen, keys.size());
    // Replaces the stored texts with the first three keys, or the first two if the input size is
    // odd, and fewer if there are not as many. Five keys and a size of 7 give two.
    frozen->report->table->crosstabData.assign(keys.begin(),
                                               keys.begin() + std::min<ptrdiff_t>(std::ssize(keys), 3 - size % 2));
    // No totals are asked for here, since the stored texts may no longer fit the columns; the
    // rebuild only has to survive.
    fill(*frozen, keys);
    return 0;
}
