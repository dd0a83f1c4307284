// The exports of crosstabs, called with what no host should give them.
#include "tests/rf/crosstab/sales.h"

namespace {

// Hands the crosstab exports a null instance, memory that holds no instance, a report without a
// crosstab and one whose crosstab names an unknown column, and expects 0 or null back each time,
// while made stays null through all of it.
TEST_F(Crosstab, NonsenseMakesNothing) {
    const HostedReport plain(formOf({{"a"}}, "")), unread(sourceReport({})), wrong(sourceReport({"nothing"}));
    int rubbish = 0;
    RFInstance* made = nullptr;
    auto* const noModel = reinterpret_cast<RFCrosstabModel*>(&rubbish);
    for (RFInstance* instance :
         {static_cast<RFInstance*>(nullptr), reinterpret_cast<RFInstance*>(&rubbish), plain.instance, wrong.instance}) {
        EXPECT_EQ(rfCrosstabDef(instance, &made), 0u);
        EXPECT_EQ(rfCrosstabDefDynamic(instance, &made), 0u);
        EXPECT_EQ(rfCrosstabBuildModel(instance, nullptr, u"a", u"a", instance, instance), nullptr);
        EXPECT_EQ(rfCrosstabModifyDynamic(instance, &made, noModel, nullptr), 0u);
        EXPECT_EQ(rfCrosstabModifyStatic(instance, &made, nullptr, nullptr), 0u);
        const RFCrosstabSortContext context{instance, 1, -1, 1, 99};
        EXPECT_EQ(rfCrosstabSortCmp(&context, 0, INT32_MAX), 0);
        rfDeleteCrosstabSourceList(instance, nullptr);
    }
    // Its crosstab is well formed, but nothing was retrieved, so the lack of rows alone has to
    // make the call give 0.
    EXPECT_EQ(rfCrosstabDef(unread.instance, &made), 0u) << "no rows";
    EXPECT_EQ(rfCrosstabDefDynamic(unread.instance, nullptr), 0u);
    EXPECT_EQ(made, nullptr);
    EXPECT_EQ(rfCrosstabSortCmp(nullptr, 1, 2), 0);
    EXPECT_EQ(rfCrosstabDlgProc(0, RF_WM_COMMAND, 1, 0), 0);
    EXPECT_EQ(rfCrosstabDLG(plain.window), 0);
}

} // namespace
