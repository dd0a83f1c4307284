/*
 * Checks the requests that read and change the attributes of a compiled report, and the statements
 * that must not compile. Most tests go through a table of cases and build a new report for each,
 * so no case sees the changes of another. A change is judged in two steps: modify returns an empty
 * text when it was done, and describe then has to give the new values. A refused change has to
 * return a message and leave the written syntax of the object as it was. The last test follows the
 * width of the content as one object grows, shrinks and hides.
 */
#include "tests/rf/objects/object_test.h"

#include "rf/engine/objects/columns/column.h"

namespace {

// Has to stand before kText, kCompute and kColumn, which use it through object() when the program
// starts: constants of one file are set up in the order they are written. Its x of 1 and width of
// 3 are what the last test counts from.
const std::u16string kPlace = uR"( band=detail name=it x="1" y="2" width="3" height="4" )";

// The place comes first and the attributes after it. With kind column and "id=2", the statement
// has band, name and place and then the id.
std::u16string object(std::u16string_view kind, std::u16string_view attributes = {}) {
    return std::u16string(kind) + u"(" + kPlace + std::u16string(attributes) + u")";
}

const std::u16string kText = object(u"text", uR"(text="a")");
const std::u16string kCompute = object(u"compute", uR"(expression="amount")");
// Column 2 is amount, a long, so the cases expect its type and database name.
const std::u16string kColumn = object(u"column", u"id=2");

TEST(Describe, AnswersAttributes) {
    struct {
        std::u16string given;
        // Several attributes may be asked at once, separated by blanks.
        std::u16string_view request;
        // One line for each attribute, in the order asked. "?" stands for a value that was not
        // given and "!" for an attribute that cannot be asked of this object, such as the coltype
        // of a text. A value with an expression comes in quotes, its default and the expression
        // parted by a tab. Of an attribute given twice the first counts: slideup=allabove wins
        // over the directlyabove behind it.
        std::string answer;
        // Settings of the report itself. width.autosize needs them: it answers "!" in a plain
        // report and its value under processing=1.
        std::u16string_view style = {};
    } cases[] = {
        {kText, u"it.type it.name it.band it.x it.tag it.pointer it.visible it.enabled",
         "text\nit\ndetail\n1\n?\n?\n1\n1"},
        {kText, u"it.accent it.border it.html.link it.html.linkargs it.accessiblerole it.tabsequence",
         "?\n?\n?\n?\n0\n0"},
        {kText, u"it.slideup it.slideleft it.moveable it.height.autosize it.height.hasminheight it.hidesnaked",
         "no\nno\n0\nno\nno\n0"},
        {kText, u"it.coltype", "!"},
        {object(u"text", uR"(text="a" slideup=allabove slideup=directlyabove)"), u"it.slideup", "allabove"},
        {object(u"text", uR"(text="a~tamount")"), u"it.text", "\"a\tamount\""},
        {object(u"text", uR"(text="a" tooltip.tip="t")"), u"it.tooltip.tip it.tooltip.enabled it.font.face", "t\n0\n?"},
        {object(u"oval"), u"it.type it.brush.color", "ellipse\n?"},
        {u"line(band=header name=it x1=\"1\" y1=\"2\" x2=\"3\" y2=\"4\")", u"it.attributes",
         "attributes\tband\tmoveable\tname\tpointer\tresizeable\tslideleft\tslideup\ttag\ttype\tvisible\tx1\tx2\ty1\ty2"
         "\t"
         "background.brushmode\tbackground.color\tbackground.gradient.angle\tbackground.gradient.color\t"
         "background.gradient.focus\tbackground.gradient.repetition.count\tbackground.gradient.repetition.length\t"
         "background.gradient.repetition.mode\tbackground.gradient.scale\tbackground.gradient.spread\t"
         "background.gradient.transparency\tbackground.mode\tbackground.transparency\ttooltip.backcolor\t"
         "tooltip.delay.initial\ttooltip.delay.visible\ttooltip.enabled\ttooltip.hasclosebutton\ttooltip.icon\t"
         "tooltip.isbubble\ttooltip.maxwidth\ttooltip.position\ttooltip.textcolor\ttooltip.tip\ttooltip.title\t"
         "tooltip.transparency\tpen.color\tpen.style\tpen.width"},
        {kCompute, u"it.expression it.format it.coltype", "amount\n[general]\nnumber"},
        {object(u"compute", uR"(expression="day")"), u"it.coltype it.format", "datetime\n[shortdate] [time]"},
        {object(u"compute", uR"(expression="name + 'x'")"), u"it.coltype", "char"},
        {object(u"compute", uR"(expression="amount > 1")"), u"it.coltype", "char"},
        {kCompute, u"it.crosstab.repeat", "!"},
        {kCompute, u"it.lineremove", "!"},
        {kCompute, u"it.width.autosize", "!"},
        {object(u"compute", uR"(expression="amount" width.autosize=3)"), u"it.width.autosize", "3", u"processing=1"},
        {object(u"bitmap", u"stretch=\"1\" originalsize=yes"), u"it.originalsize it.focusrectangle", "1\nno"},
        {object(u"bitmap", u"stretch=\"1\""), u"it.stretch", "!"},
        {object(u"button", u"enabled=no"), u"it.enabled it.defaultpicture it.action", "0\n0\n?"},
        {object(u"button", u"border=\"1\""), u"it.border", "!"},
        {object(u"groupbox", u"righttoleft=1"), u"it.righttoleft it.text", "1\n?"},
    };
    for (const auto& test : cases) {
        ObjectTest report(test.given, test.style);
        // A statement that does not compile leaves no instance to ask, so the test ends here and
        // shows the error.
        ASSERT_TRUE(report) << ShrToUtf8(test.given) << ShrToUtf8(report.error);
        EXPECT_EQ(report.describe(test.request), test.answer) << ShrToUtf8(test.given);
    }
}

TEST(Describe, AnswersColumns) {
    struct {
        std::u16string given;
        std::u16string_view request;
        // Styles that the column does not use still answer, with their defaults. Some share one
        // number: radiobuttons.columns=3 is also read as edit.limit 3. In it.values a slash within
        // a text is doubled, so "a/b" becomes "a//b" and is told apart from the slash before the
        // value. A column that no object shows can be asked by "#1" or by its name; it is then
        // invisible and has no place.
        std::string answer;
    } cases[] = {
        {kColumn, u"it.id it.coltype it.dbname it.initial it.values it.key it.updatewhereclause it.tabsequence",
         "2\nlong\nt.amount\nnull\n?\nno\nyes\n0"},
        {kColumn, u"it.protect it.visible it.format it.bitmapname it.accelerator it.edit.style it.edit.name",
         "0\n1\n[general]\nno\n?\nedit\n?"},
        {kColumn, u"it.checkbox.text it.ddlb.case it.ddrf.limit it.radiobuttons.columns it.ink.color", "?\n?\n0\n?\n?"},
        {kColumn, u"it.editmask.useformat it.inkedit.factoid it.inkedit.status it.editmask.ddcal_textcolor",
         "no\nDEFAULT\n0\n?"},
        {kColumn, u"it.row_in_detail", "!"},
        {kColumn, u"it.inkedit.format", "!"},
        {object(u"column", u"id=2 radiobuttons.columns=3"), u"it.edit.limit it.edit.style", "3\nradiobuttons"},
        {object(u"column", u"id=2 editmask.ddcalendar=yes"), u"it.editmask.ddcal_textcolor it.editmask.spinrange",
         "33554432\n?"},
        {object(u"column", u"id=2 richedit.required=yes"), u"it.richedit.required it.edit.style", "yes\nrichtext"},
        {object(u"column", uR"(id=2 checkbox.text="a/b" checkbox.on="1" checkbox.off="0")"), u"it.values",
         "a//b\t1/a//b\t0/"},
        // Columns that no object shows
        {kColumn, u"#1.coltype #1.name name.visible #1.x #1.moveable #1.type #1.accessiblerole #1.edit.limit",
         "char(10)\nname\n0\n?\n?\ncolumn\n0\n?"},
    };
    for (const auto& test : cases) {
        ObjectTest report(test.given);
        ASSERT_TRUE(report) << ShrToUtf8(test.given) << ShrToUtf8(report.error);
        EXPECT_EQ(report.describe(test.request), test.answer) << ShrToUtf8(test.given);
    }
}

// The cases also hold the rules for odd values. An edit limit of 40000 is cut to 32000, and of the
// accelerator 'xy' the x remains. An empty expression leaves the old one standing, while an empty
// tag, colour or validation removes what was there.
TEST(Modify, ChangesAttributes) {
    struct {
        std::u16string given;
        // Several changes in one request are made from left to right: tabsequence=5 followed by
        // tabsequence=0 leaves 0.
        std::u16string_view change;
        std::u16string_view request;
        std::string answer;
        // As in the first test, width.autosize can be set under processing=1.
        std::u16string_view style = {};
    } cases[] = {
        {kText, u"it.text='b' it.x=20 it.border='2' it.moveable=1 it.slideup=allabove",
         u"it.text it.x it.border it.slideup", "b\n20\n2\nallabove"},
        {object(u"text", uR"(text="a" slideup=allabove)"), u"it.slideup='directlyabove'", u"it.slideup",
         "directlyabove"},
        {kText, u"it.enabled=no", u"it.enabled", "0"},
        {object(u"text", uR"(text="a" enabled="0")"), u"it.enabled=yes", u"it.enabled", "1"},
        {kText, u"it.enabled='0~tamount'", u"it.enabled", "\"0\tamount\""},
        {kText, u"it.html.linktarget='t' it.font.weight='700' it.background.color=5 it.blur=2 it.tag=''",
         u"it.html.linktarget it.font.weight it.background.color it.blur it.tag", "t\n700\n5\n2\n"},
        {kCompute, u"it.expression='name'", u"it.expression it.coltype", "name\nchar"},
        {kCompute, u"it.expression=''", u"it.expression", "amount"},
        {kCompute, u"it.width.autosize=2", u"it.width.autosize", "2", u"processing=1"},
        {object(u"bitmap", uR"(transparentcolor="5")"), u"it.transparentcolor=''", u"it.transparentcolor", "?"},
        {object(u"button", uR"(enabled="amount")"), u"it.enabled=no", u"it.enabled", "0"},
        {kColumn,
         u"it.dbname='t.other' it.key=yes it.update=yes it.updatewhereclause=no it.initial='5' it.values='a~t1/'",
         u"it.dbname it.key it.update it.updatewhereclause it.initial it.values", "t.other\nyes\nyes\nno\n5\na\t1/"},
        {kColumn, u"it.validation='amount > 0' it.validationmsg='~'no~''", u"it.validation it.validationmsg",
         "amount > 0\n'no'"},
        {kColumn, u"it.validation='amount > 0' it.validation=''", u"it.validation", "?"},
        {kColumn, u"#1.dbname='t.x' name.initial='5'", u"#1.dbname #1.initial", "t.x\n5"},
        {kColumn, u"it.tabsequence=5 it.accelerator='xy' it.tabsequence=0", u"it.tabsequence it.accelerator", "0\nx"},
        // Attributes of another style change the style; everything else starts switched off.
        {object(u"column", u"id=2 ddlb.limit=7 ddlb.sorted=yes"), u"it.edit.required=yes",
         u"it.edit.style it.edit.required it.edit.autoselect it.edit.focusrectangle it.edit.limit",
         "edit\nyes\nno\nno\n7"},
        {kColumn, u"it.radiobuttons.columns=3", u"it.edit.style it.edit.limit", "edit\n3"},
        {kColumn, u"it.radiobuttons.scale=yes", u"it.edit.style it.radiobuttons.columns", "radiobuttons\n1"},
        {kColumn, u"it.editmask.ddcalendar=yes", u"it.editmask.ddcal_backcolor", "1073741824"},
        {object(u"column", u"id=2 editmask.spin=yes"), u"it.editmask.ddcalendar=no",
         u"it.editmask.spin it.editmask.ddcalendar", "no\nno"},
        {object(u"column", u"id=2 editmask.ddcalendar=yes"), u"it.editmask.codetable=yes",
         u"it.editmask.spin it.editmask.ddcalendar", "yes\nno"},
        {kColumn, u"it.edit.case='upper' it.edit.limit=40000", u"it.edit.case it.edit.limit", "upper\n32000"},
        {kColumn, u"it.edit.case='2'", u"it.edit.case", "lower"},
        {kColumn, u"it.ink.color=5", u"it.ink.color it.ink.antialiased", "5\nno"},
        {kColumn, u"it.checkbox.on='1' it.checkbox.off='0' it.checkbox.text='x'", u"it.values", "x\t1/x\t0/"},
        {kColumn, u"it.inkedit.status=3", u"it.edit.style", "edit"},
    };
    for (const auto& test : cases) {
        ObjectTest report(test.given, test.style);
        ASSERT_TRUE(report) << ShrToUtf8(test.given) << ShrToUtf8(report.error);
        // Checked before the answer, so a refused change is told apart from one that was accepted
        // but had no effect.
        EXPECT_EQ(report.modify(test.change), "") << ShrToUtf8(test.change);
        EXPECT_EQ(report.describe(test.request), test.answer) << ShrToUtf8(test.change);
    }
}

// The cases are attributes that are fixed once compiled, unknown names, attributes of another kind
// of object, and values of the wrong type. A validation must be a condition, so 'amount + 1' is
// refused where the test before accepts 'amount > 0'.
TEST(Modify, RefusesWhatCannotBeAndChangesNothing) {
    struct {
        std::u16string given;
        std::u16string_view change;
    } cases[] = {
        {kText, u"it.name=other"},
        {kText, u"it.band=header"},
        {kText, u"it.type='line'"},
        {kText, u"it.attributes=''"},
        {kText, u"it.nonsense=1"},
        {kText, u"it.x='abc'"},
        {kText, u"it.accessiblerole=abc"},
        {kText, u"it.moveable=maybe"},
        {kText, u"it.slideup=sideways"},
        {kCompute, u"it.crosstab.repeat=yes"},
        {kCompute, u"it.coltype='number'"},
        {kCompute, u"it.multiline=yes"},
        {kCompute, u"it.expression='no_such_thing'"},
        {object(u"button", u"border=\"1\""), u"it.border='2'"},
        {object(u"bitmap", uR"(transparentcolor="5")"), u"it.transparentcolor='abc'"},
        {object(u"custom", u"id=2"), u"it.enabled=yes"},
        {kColumn, u"it.id=1"},
        {kColumn, u"it.edit.style='ddlb'"},
        {kColumn, u"it.ddlb.sorted=perhaps"}, // and the column keeps its style
        {kColumn, u"it.ink.color=blue"},
        {kColumn, u"it.inkedit.imemode=1"},
        {kColumn, u"it.edit.case='middle'"},
        {kColumn, u"it.validation='amount + 1'"},
        {kColumn, u"#1.x=5"},
    };
    for (const auto& test : cases) {
        ObjectTest report(test.given);
        ASSERT_TRUE(report) << ShrToUtf8(test.given) << ShrToUtf8(report.error);
        // The whole statement is compared, not just the attribute of the request, so a side effect
        // shows too, such as a column that has already changed its style when its value turns out
        // wrong.
        std::string before = report.written();
        EXPECT_NE(report.modify(test.change), "") << ShrToUtf8(test.change);
        EXPECT_EQ(report.written(), before) << ShrToUtf8(test.change);
    }
}

// Most statements lack one required attribute or have one too many. The table has three columns,
// so the ids 0 and 4 are both just outside. The id has to come before the edit style, and
// attributes of two edit styles do not go together. An accelerator of two letters is refused here,
// although modify shortens it.
TEST(Compile, RefusesWrongStatements) {
    const std::u16string statements[] = {
        u"text(x=\"1\" y=\"1\" width=\"1\" height=\"1\" text=\"a\")", // no band
        u"text(band=detail x=\"1\" y=\"1\" width=\"1\" height=\"1\")",
        u"text(band=detail y=\"1\" width=\"1\" height=\"1\" text=\"a\")",
        u"line(band=detail x1=\"1\" y1=\"1\" x2=\"1\")",
        object(u"text", u"text=\"a\" type=text"),
        object(u"text", u"text=\"a\" slideup=1"),
        object(u"text", u"text=\"a\" brush.color=\"1\""),
        object(u"text", u"text=\"a\" html.linkargs=\"x\""),
        object(u"compute"),
        object(u"column", u"id=0"),
        object(u"column", u"id=4"),
        object(u"column"),
        object(u"column", u"id=1 row_in_detail=0"),
        object(u"column", u"id=1 accelerator=\"ab\""),
        object(u"column", u"id=1 dbname=\"a\""),
        object(u"column", u"edit.format=\"0\" id=1"),
        object(u"column", u"id=1 edit.limit=1 ddlb.limit=1"),
        object(u"column", u"id=1 edit.limit=1 richedit.limit=1"),
        object(u"column", u"id=1 radiobuttons.columns=2 edit.imemode=1"),
        object(u"column", u"id=1 checkbox.text=\"a\" checkbox.on=\"1\""),
        object(u"column", u"id=1 ddrf.name=a ddrf.datacolumn=b"),
        object(u"column", u"id=1 edit.case=middle"),
        object(u"column", u"id=1 ddlb.autofill=maybe"),
    };
    for (const std::u16string& statement : statements) {
        ObjectTest report(statement);
        EXPECT_FALSE(report) << ShrToUtf8(statement);
        // A failed compile must also say why, in the error that ObjectTest keeps.
        EXPECT_NE(report.error.find(u"incorrect syntax"), std::u16string::npos);
    }
    // The same bare column, without band or place, is accepted under processing=7.
    EXPECT_TRUE(ObjectTest(u"column(id=1)", u"processing=7"));
}

TEST(Objects, WidenTheReport) {
    ObjectTest report(object(u"text", uR"(text="a" border="5")"));
    // The border takes 2 pixels, turned into the units of the report because contentWidth is
    // counted in those.
    int32_t border = report.instance->units.fromPixelsX(2);
    // The right edge is x + width, 1 + 3 = 4, and the border comes on top.
    EXPECT_EQ(report.instance->contentWidth, 4 + border);
    report.modify(u"it.width=100");
    EXPECT_EQ(report.instance->contentWidth, 101 + border);
    report.modify(u"it.width=5 it.y=900");
    // The width does not shrink with the object: its edge is now at 6, but the 101 from before
    // remains. The new y plays no part in it.
    EXPECT_EQ(report.instance->contentWidth, 101 + border);
    report.modify(u"it.visible=0 it.width=300");
    // Hidden, the object could reach to 301 and still adds nothing.
    EXPECT_EQ(report.instance->contentWidth, 101 + border) << "what nobody sees is nothing to scroll to";
    report.modify(u"it.visible=1");
    // Showing it again has to count the width it was given while hidden: 1 + 300.
    EXPECT_EQ(report.instance->contentWidth, 301 + border);
}

} // namespace
