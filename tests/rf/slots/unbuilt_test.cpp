// The slots whose features this build does not have. Whoever builds one takes its name out.
#include "tests/rf/slots/slots.h"

#include <sstream>

namespace {

constexpr char kUnbuilt[] = R"(
    SaveAsAscii SaveAsAsciiForward
)";

TEST(UnbuiltSlots, NeverClaimSuccess) {
    const HostedReport report(u"release 25; rowframe() table(column=(type=long name=n dbname=\"n\")) data(1)");
    std::istringstream names(kUnbuilt);
    for (std::string name; names >> name;) {
        int found = 0;
        for (const Slot& slot : adapterSlots()) {
            if (slot.name != name && !(name.ends_with('_') && slot.name.starts_with(name)))
                continue;
            ++found;
            int32_t result[64] = {};
            const int64_t isDone = slot.call({report.report, report.window, 1, u"n", result});
            EXPECT_TRUE(!isDone || result[0] < 0) << slot.name;
        }
        EXPECT_GT(found, 0) << name;
    }
}

} // namespace
