/*
 * Checks how textual objects turn values into text and how much room that text takes. Each test
 * compiles one object over the same three rows and asks it for the text, height or width of a row.
 * Expected sizes are mostly set against other measurements, not fixed numbers, because they depend
 * on the fonts of the machine. Where a test changes zoom, printing or an attribute, it measures
 * before and after on the same report.
 */
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/object_font.h"
#include "tests/rf/objects/object_test.h"

namespace {

// Row 0 has a text too long for one line, row 1 blanks and nulls, and row 2 a single letter with a
// large number.
constexpr std::u16string_view kRows =
    uR"( data("one two three four", 2, null, "   ", null, null, "x", 1234567, 2024-01-31 10:20:30))";

// One object over three rows, 60 units wide and 20 high.
struct MeasuringTest : ObjectTest {
    // The statement comes without its closing parenthesis; place, font and parenthesis are added
    // here, followed by the rows.
    explicit MeasuringTest(std::u16string_view statement)
        : ObjectTest(std::u16string(statement) + uR"( x="1" y="2" width="60" height="20" font.height="-10"))" +
                         std::u16string(kRows),
                     u"units=1") {}

    const RFTextualGob& field() const { return static_cast<const RFTextualGob&>(object()); }
    std::string textIn(int row) const {
        // The text is copied into a string of its own while the buffer still lives.
        RFShownText buffer;
        return ShrToUtf8(field().GetText(*instance, row, buffer));
    }
};

// The middle row has a null amount. It prints as nothing by default, as "?" when the fourth part
// of the format says so, and as false when compared.
TEST(Measuring, TextsAreFormatted) {
    struct {
        std::u16string_view given;
        std::string texts[3];
    } cases[] = {
        {uR"(text(band=detail text="a~tname")", {"one two three four", "   ", "x"}},
        {uR"(column(id=1)", {"one two three four", "   ", "x"}},
        {uR"(column(id=2 format="#,##0")", {"2", "", "1,234,567"}},
        {uR"(compute(band=detail expression="amount * 2" format="0.0;;;?")", {"4.0", "?", "2469134.0"}},
        {uR"(compute(band=detail expression="amount > 5")", {"false", "false", "true"}},
    };
    for (const auto& test : cases) {
        MeasuringTest report(test.given);
        ASSERT_TRUE(report) << ShrToUtf8(test.given) << ShrToUtf8(report.error);
        for (int row = 0; row < 3; ++row)
            EXPECT_EQ(report.textIn(row), test.texts[row]) << ShrToUtf8(test.given);
    }
}

TEST(Measuring, TheUsualFontIsAsLargeOnEveryScreenAndPaper) {
    MeasuringTest report(uR"(text(band=detail text="x")");
    ASSERT_TRUE(report) << ShrToUtf8(report.error);
    RFInstance& instance = *report.instance;
    auto height = [&] { return rfDescribeFont(instance, 0, {}).height; };
    const int usual = height();
    // A font described without a height of its own must be as high as the library's default font.
    EXPECT_EQ(CVFont(CVFontSpec{.height = usual}).metrics().height, CVFont(CVFontSpec()).metrics().height);
    instance.units.zoom = 200;
    EXPECT_EQ(height(), 2 * usual);
    instance.units.isPrinting = true;
    instance.units.printerY = 600;
    // The zoom of 200 still holds, and the printer has 600 dots to the inch where the screen has
    // 96, so the height grows by 2 * 6.25.
    EXPECT_EQ(height(), usual * 2 * 600 / 96);
}

TEST(Measuring, HeightsFollowTheWrappedText) {
    MeasuringTest report(uR"(text(band=detail text="~tname" name=it)");
    ASSERT_TRUE(report) << ShrToUtf8(report.error);
    RFInstance& instance = *report.instance;
    int32_t oneLine = report.field().GetAutoHeight(instance, 2);
    EXPECT_GT(oneLine, 10);
    // How many lines it takes depends on the fonts of the machine.
    EXPECT_GE(report.field().GetAutoHeight(instance, 0), 2 * oneLine);
    // The wrapped text takes a whole number of lines, each as high as the single letter of row 2.
    EXPECT_EQ(report.field().GetAutoHeight(instance, 0) % oneLine, 0);
    EXPECT_EQ(report.field().GetAutoHeight(instance, 1), 0); // blanks take no room

    report.modify(u"it.height.hasminheight=yes it.height=25");
    // The least height holds even for a row of blanks, which measured 0 before. A line in the
    // larger font then outgrows it.
    EXPECT_EQ(report.field().GetAutoHeight(instance, 1), 25);
    report.modify(u"it.font.height='-20'");
    EXPECT_GT(report.field().GetAutoHeight(instance, 2), 25);

    // A zoomed report is larger all over.
    int32_t height = report.field().GetAutoHeight(instance, 0);
    instance.units.zoom = 200;
    // The zoom is written straight into the instance, so the generation is raised by hand to have
    // the heights measured afresh. Rounding of the fonts explains the tolerance of 8.
    ++instance.metricsGeneration;
    EXPECT_NEAR(report.field().GetAutoHeight(instance, 0), 2 * height, 8);
}

TEST(Measuring, TabsAreAsWideAsTheyAreDrawn) {
    MeasuringTest report(uR"(column(id=1 name=it)");
    ASSERT_TRUE(report) << ShrToUtf8(report.error);
    RFInstance& instance = *report.instance;
    const auto heightOf = [&](std::u16string_view text) {
        instance.columns->primary.SetItem(0, 1, RFValueView::ofText(text));
        return report.field().GetAutoHeight(instance, 0);
    };
    // Seven tabs against seven runs of four blanks: the heights differ until tabs are replaced by
    // spaces, and then they are equal.
    const std::u16string_view tabs = u"x\tx\tx\tx\tx\tx\tx\tx", blanks = u"x    x    x    x    x    x    x    x";
    const int32_t wanted = heightOf(blanks);
    EXPECT_NE(heightOf(tabs), wanted);
    report.modify(u"rowframe.replacetabwithspace=yes");
    EXPECT_EQ(heightOf(tabs), wanted);
}

TEST(Measuring, WidthsFollowTheAlignment) {
    MeasuringTest left(uR"(text(band=detail text="~tname")");
    MeasuringTest right(uR"(text(band=detail text="~tname" alignment="1")");
    // Text aligned left needs its own width, here that of one letter. Aligned to the other side it
    // ends at the far edge, so the row needs all 60.
    EXPECT_LT(left.field().GetRowWidth(*left.instance, 2), 20);
    EXPECT_EQ(right.field().GetRowWidth(*right.instance, 2), 60);

    MeasuringTest mnemonic(uR"(text(band=detail text="&Go")");
    MeasuringTest plain(uR"(text(band=detail text="Go")");
    // The & marks a key and is not drawn, so it adds no width.
    EXPECT_EQ(mnemonic.field().GetRowWidth(*mnemonic.instance, 0), plain.field().GetRowWidth(*plain.instance, 0));
}

TEST(Measuring, WidestTextOfSomeRows) {
    MeasuringTest report(uR"(column(id=1)");
    const auto& column = static_cast<const RFDataGob&>(report.field());
    RFInstance& instance = *report.instance;
    // Both ends of the range count, so 2 to 1 is empty and gives 0, while 2 to 2 is a single row.
    EXPECT_EQ(rfMeasureWidestText(instance, column, 2, 1), 0);
    EXPECT_EQ(rfMeasureWidestText(instance, column, 2, 2), column.GetRowWidth(instance, 2));
    EXPECT_EQ(rfMeasureWidestText(instance, column, 0, 2), column.GetRowWidth(instance, 0));

    MeasuringTest box(uR"(column(id=1 checkbox.text="x" checkbox.on="1" checkbox.off="0" checkbox.scale=no)");
    // The text of row 2 is an x, the same as the label of the check box, so its width serves as
    // that of the label. The box adds 13 * 3 / 2, which is 19 in whole numbers.
    int32_t text = column.GetRowWidth(instance, 2);
    EXPECT_EQ(rfMeasureWidestText(*box.instance, static_cast<const RFDataGob&>(box.field()), 0, 2), text + 13 * 3 / 2);
}

} // namespace
