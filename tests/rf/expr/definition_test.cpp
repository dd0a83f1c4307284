// Expressions where authors write them: in definitions, in any order, and changed by requests.
#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

namespace {

constexpr std::u16string_view kReport = uR"text(release 25;
rowframe(units=1)
header(height=20) summary(height=20) footer(height=0) detail(height=20)
table(column=(type=long name=id dbname="id") column=(type=number name=amount dbname="amount"))
data(1, 10, 2, 20.5, 3, null)
compute(band=detail alignment="0" expression="gross - amount" border="0" color="0" x="1" y="1" height="10" width="10" name=tax)
compute(band=detail alignment="0" expression="amount * 1.5" border="0" color="0	if(tax > 6, 255, 0)" x="1" y="1" height="10" width="10" name=gross)
)text";

class DefinitionExpressions : public testing::Test {
public:
    void SetUp() override {
        std::u16string error;
        instance = rfCompile(kReport, error);
        ASSERT_TRUE(instance) << ShrToUtf8(error);
    }
    const RFComputeGob& field(std::u16string_view name) {
        return *static_cast<const RFComputeGob*>(instance->report->FindObjectByName(name));
    }
    std::string value(std::u16string_view name, int row) {
        return ShrToUtf8(rfInstanceEvalExprAsText(*instance, row, field(name).expression));
    }

    std::unique_ptr<RFInstance> instance;
};

TEST_F(DefinitionExpressions, FieldsMayComeBeforeWhatTheyUse) {
    EXPECT_EQ(value(u"tax", 0), "5");
    EXPECT_EQ(value(u"tax", 1), "10.25");
    EXPECT_EQ(value(u"tax", 2), "");
    EXPECT_EQ(rfInstanceEvalInteger(*instance, 1, field(u"gross").color), 255);
}

TEST_F(DefinitionExpressions, RequestsMayMakeRings) {
    rfInstanceModify(*instance, uR"(gross.expression="tax + 1")");
    EXPECT_EQ(value(u"gross", 0), "");
    rfInstanceModify(*instance, uR"(gross.expression="amount * 3")");
    EXPECT_EQ(value(u"tax", 0), "20");
}

TEST(DefinitionExpressionsOfColumns, DisplayTextsComeFromTheCodeTable) {
    std::u16string error;
    auto instance = rfCompile(uR"text(release 25;
detail(height=20)
table(column=(type=long name=state dbname="state" values="open	1/closed	2/"))
data(2, 1)
column(band=detail id=1 alignment="0" border="0" color="0" x="1" y="1" height="10" width="10" format="[general]" name=state ddlb.limit=0)
compute(band=detail alignment="0" expression="lookupdisplay(state) + '!'" border="0" color="0" x="1" y="1" height="10" width="10" name=shown)
)text",
                              error);
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    const auto* field = static_cast<const RFComputeGob*>(instance->report->FindObjectByName(u"shown"));
    ASSERT_TRUE(field);
    EXPECT_EQ(rfInstanceEvalExprAsText(*instance, 0, field->expression), u"closed!");
}

} // namespace
