// Any request is answered or refused, and leaves a report whose text compiles to the same report again.
#include "rf/engine/definition/requests/requests.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/rowframe.h"
#include "tests/fuzz/text.h"

#include <cstdio>
#include <cstdlib>

namespace {

// Small, but with a key, a group whose trailer sums a price, and a null among its two rows, so
// that requests find different kinds of objects to change.
constexpr std::u16string_view kReport = uR"rf(release 25;
rowframe(units=1 color=255) header(height=20) detail(height=30 color="255") summary(height=0)
table(column=(type=long name=id dbname="id" key=yes) column=(type=char(20) name=region dbname="region")
      column=(type=decimal(2) name=price dbname="price") retrieve="select id, region, price from sales"
      update="sales")
group(level=1 by=("region") header.height=10 trailer.height=10)
data(1, "north", 2.5 2, "south", null)
text(band=header name=t text="x" x="1" y="2" width="30" height="10")
line(band=detail name=l x1="1" y1="2" x2="30" y2="2")
column(band=detail id=2 name=region x="1" y="2" width="30" height="10")
compute(band=trailer.1 name=f expression="sum(price for group 1)" x="1" y="2" width="30" height="10"))rf";

// Prints the reason first, since abort leaves no message of its own.
void fail(std::u16string_view why) {
    std::fprintf(stderr, "%s\n", ShrToUtf8(why).c_str());
    std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::u16string error;
    auto instance = rfCompile(kReport, error);
    if (!instance)
        fail(error);
    std::u16string request = fuzzText(data, size);
    // The same text serves as a question and as a change. The second question meets the report as
    // the change left it, which may lack objects that the first one found.
    rfInstanceDescribe(*instance, request);
    rfInstanceModify(*instance, request);
    rfInstanceDescribe(*instance, request);
    std::u16string written = rfSyntaxOf(*instance->report);
    const auto again = rfCompile(written, error);
    if (!again)
        fail(error + u"\n" + written);
    // The two texts are compared, not the reports: what the writer leaves out is not noticed here.
    if (const std::u16string second = rfSyntaxOf(*again->report); second != written)
        fail(written + u"\nbecame\n" + second);
    return 0;
}
