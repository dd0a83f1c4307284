/*
 * Formats values through RFDisplayFormats under a region: a format that does not suit the value's
 * type, or an empty one, gives way to the type's own.
 */
#include "rf/engine/report/display_formats.h"

#include <gtest/gtest.h>

TEST(DisplayFormats, FallBackToTheTypesOwnFormat) {
    RFDisplayFormats formats;
    formats.setRegion(std::make_shared<ShrRegion>());
    std::u16string text;
    RFDateTime moment = RFDateTime::dateTime(2024, 1, 2, 3, 4, 5);

    formats.format(u"dd.mm.yyyy", RFValueView::ofNumber(1234.5), text);
    EXPECT_EQ(text, u"1234.5");
    formats.format(u"", RFValueView::ofDateTime(moment), text);
    EXPECT_EQ(text, u"1/2/2024 03:04:05");
    formats.format(u"", RFValueView::ofText(u"as it is"), text);
    EXPECT_EQ(text, u"as it is");
    formats.forEditing(RFValueType::date).format(RFValueView::ofDateTime(moment, RFValueType::date), text);
    EXPECT_EQ(text, u"01/02/2024");

    // The pattern is written the same way for any region; the German one changes the separators in
    // the result.
    formats.setRegion(ShrRegion::named(u"de"));
    formats.format(u"#,##0.00", RFValueView::ofDecimal(RFDecimal::fromText("-1234.5")), text);
    EXPECT_EQ(text, u"-1.234,50");
}
