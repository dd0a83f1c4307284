/*
 * Checks the boxes and buttons that stand for a column's value: how they are shown, what a click
 * leaves in their place and where they stand beside their labels. reportWith builds a report with
 * one row around a given style; click lays out its choices, finds the one under a point and asks
 * which value would follow. Nothing is written back to the row, so several clicks on one report
 * start from the same value.
 */
#include "rf/engine/render/paint/items/choice_item.h"

#include "rf/engine/objects/columns/column.h"
#include "tests/rf/layout/painted_report.h"

namespace {

// The style goes inside the parentheses of the column, so it can hold nothing but attributes.
// Values has entries such as one~t1/, the label first and then what is stored; the item is the
// stored part.
PaintedReport reportWith(const std::string& style, const std::string& item, const std::string& values = {}) {
    return PaintedReport(
        "header(height=0) detail(height=60) footer(height=0) summary(height=0) "
        "column(band=detail id=1 name=name x=\"0\" y=\"0\" width=\"120\" height=\"60\" alignment=\"0\" "
        "border=\"0\" color=\"0\" tabsequence=10 " +
            style + ")",
        {{item}}, "units=1",
        "table(column=(type=char(40) name=name dbname=\"name\" values=\"" + values +
            "\") column=(type=char(9) name=city dbname=\"city\")) ");
}

struct Clicked {
    std::string shown, stored;
};

// What an item shows before a click and holds after it; "-" when the click changes nothing.
Clicked click(PaintedReport& report, CVPoint point) {
    RFInstance& instance = *report.instance;
    const RFColumnGob& column = *instance.columns->columns[1].object;
    const std::vector<RFChoice> choices = rfLayOutChoices(instance, column, 0, {0, 0, 120, 60});
    std::string shown;
    for (const RFChoice& choice : choices)
        shown += choice.state == RFChoiceState::chosen ? 'x' : choice.state == RFChoiceState::other ? '?' : 'o';
    // A point beside all choices is passed on as well and changes nothing, as {200, 5} shows in
    // the radio button test.
    const auto after = rfValueAfterChoice(instance, column, 0, rfChoiceAt(choices, point));
    return {shown, after ? ShrToUtf8(*after) : "-"};
}

TEST(Choices, CheckBoxesGoThroughTheirValues) {
    struct Case {
        const char* values;
        const char *item, *shown, *stored;
    };
    const std::string two = "checkbox.text=\"Paid\" checkbox.on=\"Y\" checkbox.off=\"N\"";
    const std::string three = two + " checkbox.other=\"?\"";
    // An item that is neither on nor off shows an empty box and becomes Y. With a third value the
    // click goes from N to ? and from ? to Y.
    const Case cases[] = {
        {two.c_str(), "Y", "x", "N"},   {two.c_str(), "N", "o", "Y"},
        {two.c_str(), "x", "o", "Y"},   {two.c_str(), "y", "o", "N"}, // a click does not mind the case
        {three.c_str(), "N", "o", "?"}, {three.c_str(), "?", "?", "Y"},
    };
    for (const Case& test : cases) {
        PaintedReport report = reportWith(test.values, test.item);
        const Clicked result = click(report, {5, 30});
        EXPECT_EQ(result.shown, test.shown) << test.item;
        EXPECT_EQ(result.stored, test.stored) << test.item;
    }
}

TEST(Choices, AValueIsTheSameHoweverItIsWritten) {
    PaintedReport report(
        "header(height=0) detail(height=60) footer(height=0) summary(height=0) column(band=detail id=1 name=name "
        "x=\"0\" "
        "y=\"0\" width=\"120\" height=\"60\" checkbox.text=\"Paid\" checkbox.on=\"1.0\" checkbox.off=\"0.0\")",
        {{}}, "units=1",
        "table(column=(type=decimal(2) name=name dbname=\"name\") column=(type=char(9) name=city dbname=\"city\")) ");
    // The number 1 has to match the text 1.0, so the box is chosen; what the click stores is
    // checkbox.off as written, 0.0.
    report.instance->columns->primary.SetItem(0, 1, RFValueView::ofNumber(1));
    const Clicked result = click(report, {5, 30});
    EXPECT_EQ(result.shown, "x");
    EXPECT_EQ(result.stored, "0.0");
}

// Whoever reads from the right gets the text at the right, and its box right of that.
TEST(Choices, EachBoxStandsBesideItsOwnLabel) {
    const std::string radio = "radiobuttons.columns=2",
                      check = "checkbox.text=\"Paid\" checkbox.on=\"1\" checkbox.off=\"0\"";
    for (const std::string& style : {radio, radio + " radiobuttons.lefttext=yes", check}) {
        PaintedReport report = reportWith(style + " righttoleft=1", "1", "one~t1/two~t2/");
        RFInstance& instance = *report.instance;
        for (const RFChoice& choice :
             rfLayOutChoices(instance, *instance.columns->columns[1].object, 0, {0, 0, 120, 60})) {
            EXPECT_TRUE(choice.cell.contains({choice.box.left, choice.box.top})) << style;
            // The gap between label and box is from nothing to one box width, with lefttext or
            // without.
            EXPECT_GE(choice.box.left, choice.labelRect.right) << style;
            EXPECT_LE(choice.box.left - choice.labelRect.right, choice.box.width()) << style;
        }
    }
}

TEST(Choices, RadioButtonsRunDownTheColumns) {
    const std::string values = "one~t1/two~t2/three~t3/four~t4/five~t5/";
    PaintedReport report = reportWith("radiobuttons.columns=2", "2", values);
    // Three buttons of 20 pixels below each other, then the other two.
    const std::pair<CVPoint, const char*> cases[] = {{{5, 5}, "1"},   {{5, 25}, "-"},  {{5, 45}, "3"}, {{65, 5}, "4"},
                                                     {{65, 25}, "5"}, {{65, 45}, "-"}, {{200, 5}, "-"}};
    for (const auto& [point, stored] : cases) {
        const Clicked result = click(report, point);
        EXPECT_EQ(result.shown, "oxooo");
        EXPECT_EQ(result.stored, stored) << point.x << "," << point.y;
    }
    PaintedReport single = reportWith("radiobuttons.columns=1", "1", "only~t1/");
    EXPECT_EQ(click(single, {5, 5}).shown, "") << "one button is no choice";
}

} // namespace
