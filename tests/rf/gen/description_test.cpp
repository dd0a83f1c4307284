// Definitions from descriptions, and what style strings make of them.
#include "tests/rf/gen/generated.h"

namespace {

RFResultDescription staff() {
    return {{{.name = u"Dept Name", .length = 10},
             {.name = u"team", .length = 4, .isKey = true, .label = u"The\r\nteam"},
             {.name = u"pay", .type = RFValueType::decimal, .length = 8, .decimals = 2, .width = 90}}};
}

Generated generate(std::u16string style, RFResultDescription description = staff()) {
    return rfSyntaxFromDesc(description, {u" (select 1)", {}, style});
}

TEST(FromDescription, EveryStyleCompiles) {
    for (const char16_t* style :
         {u"", u"style(type=grid headers=3)", u"style(type=form vertical_size=1) rowframe(rows_per_detail=2)",
          u"style(type=label)", u"style(type=nested)", u"style(type=group) group(1) title('T')",
          u"style(type=tree) group(1)", u"style(type=gridtree) group(1 2)",
          u"style(type=crosstab) crosstab(numrows=9 numvalues=9 computations='sum')"})
        EXPECT_NO_THROW(generate(style).compiled()) << ShrToUtf8(style);
}

TEST(FromDescription, ManyFieldsSideBySideKeepTheirTabOrder) {
    RFResultDescription description;
    for (const char16_t* name : {u"a", u"b", u"c", u"d"})
        description.columns.push_back({.name = name, .type = RFValueType::longInteger});
    EXPECT_EQ(generate(u"style(type=form) rowframe(rows_per_detail=820)", description)
                  .answer("a_1.tabsequence d_820.tabsequence"),
              "10\n32765");
}

// Only what the table holds has a number there.
TEST(FromDescription, ComputedFieldsKeepTheirExpressionInEveryStyle) {
    RFResultDescription description = staff();
    description.columns.insert(description.columns.begin() + 1,
                               {.name = u"Twice", .type = RFValueType::number, .expression = u"pay * 2"});
    for (const char16_t* style :
         {u"style(type=grid)", u"style(type=form)", u"style(type=form) rowframe(rows_per_detail=2)",
          u"style(type=label)", u"style(type=group) group(1)", u"style(type=group) group(2)",
          u"style(type=tree) group(1)", u"style(type=gridtree) group(2 1)", u"style(type=richtext)"}) {
        SCOPED_TRACE(ShrToUtf8(style));
        Generated report = generate(style, description);
        const bool isRepeated = std::u16string_view(style).ends_with(u"=2)");
        EXPECT_EQ(
            report.answer(isRepeated ? "twice_1.expression twice_2.expression" : "twice.expression team.id pay.id"),
            isRepeated ? "pay * 2\npay * 2" : "pay * 2\n2\n3");
    }
}

TEST(FromDescription, StandsSideBySide) {
    RFResultDescription description = staff();
    description.columns.insert(description.columns.begin() + 1, {.name = u"double", .expression = u"pay * 2"});
    Generated report = generate(u"style(type=grid) rowframe(units=1)", description);
    EXPECT_THAT(
        report.text,
        HasSubstr(
            "\r\ntable(\r\n\tcolumn=(type=char(10) name=dept_name dbname=\"Dept Name\" dbalias=\"\")"
            "\r\n\tcolumn=(type=char(4) key=yes name=team dbname=\"team\" dbalias=\"\")"
            "\r\n\tcolumn=(type=decimal(2) name=pay dbname=\"pay\" dbalias=\"\")\r\n\tretrieve=\" (select 1)\")"));
    EXPECT_THAT(report.text, HasSubstr("id=1 x=\"3\" y=\"2\""));
    EXPECT_EQ(report.answer("dept_name.y pay.id pay.tabsequence pay.alignment pay.width double.expression"),
              "2\n3\n30\n1\n90\npay * 2");
    EXPECT_EQ(report.number("double.x"), report.number("double_t.x"));
    EXPECT_EQ(report.number("rowframe.header.height"), 2 * report.number("pay_t.height") + 4);
    EXPECT_THAT(report.text,
                HasSubstr("tooltip.delay.visible=\"32000\"  tooltip.isbubble=\"0\" alignment=\"2\"  name=pay_t)"));
}

TEST(FromDescription, GroupsHaveTotalsAndTreesIndents) {
    Generated report = generate(u"style(type=group) rowframe(units=1) group((1) resetpagecount)");
    EXPECT_THAT(report.text, HasSubstr(" sort=\"dept_name a \")"));
    EXPECT_THAT(report.text, HasSubstr("newpage=no resetpagecount=yes by=( \"dept_name\"))"));
    EXPECT_THAT(report.text, HasSubstr(")column(band=detail id=2 "));
    EXPECT_THAT(report.text, HasSubstr("expression=\"sum(pay for group 1)\" "));
    EXPECT_THAT(generate(u"style(type=group) group(3)").text, Not(HasSubstr("summary")));
    EXPECT_THAT(generate(u"style(type=group) group(7)").text,
                testing::AllOf(HasSubstr("sort=\"pay a \""), HasSubstr("by=( \"\"))")));

    report = generate(u"style(type=tree) rowframe(units=1) group(1)");
    EXPECT_THAT(
        report.text,
        HasSubstr("\r\ntree(type=1 showconnectlines=yes showleafnodeconnectLines=yes showtreenodeicon=no indent=32"
                  "  defaultexpandtolevel=1  StateIconAlignMode=0 )\r\n"));
    EXPECT_EQ(report.answer("dept_name.x team.x team_t.x"), "68\n100\n68");
    EXPECT_EQ(report.number("pay.x"), report.number("pay_t.x"));
}

TEST(FromDescription, CrosstabsTotalEachValueByItsFunction) {
    RFResultDescription description = staff();
    for (const char16_t* name : {u"heads", u"pay2", u"heads2"})
        description.columns.push_back({.name = name, .type = RFValueType::number});
    Generated report =
        generate(u"style(type=crosstab) crosstab(numrows=2 numvalues=2 computations='max' 'count')", description);
    for (const char* expected : {"group(level=1 header.height=1 trailer.height=", "\"dept_name + ~\" Total~\"\" ",
                                 "\"~\"Grand Total~\"\"font", "\"max(pay for group 1)\"", "\"sum(heads for group 1 )\"",
                                 "\"max(pay2 for all )\"", "\"sum(heads2 for all )\""})
        EXPECT_THAT(report.text, HasSubstr(expected));
    EXPECT_THAT(report.text, Not(HasSubstr("level=2")));
    report.compiled();
}

TEST(FromDescription, TakesTheLookOfAnotherReport) {
    Generated source = generate(u"style(type=grid header_top_margin=50) rowframe(units=2 color=255)");
    RFResultDescription description = staff();
    description.sourceReport = &source.compiled();
    const RFDescFont font{.height = u"-12",
                          .weight = u"400",
                          .italic = u"1",
                          .charset = u"0",
                          .pitch = u"2",
                          .family = u"2",
                          .face = u"Arial"};
    description.headings = {font, RFDescBackground{u"0", u"123"}, u"77"};
    description.columns[0].attributes = {
        .font = font,
        .y = u"5",
        .width = u"10",
        .height = u"200",
        .format = u"\"x\"@",
        .editStyle = {0x80000010, {{u"name", u"depts"}, {u"displaycolumn", u"a"}, {u"datacolumn", u"b"}}}};
    Generated report = generate(u"style(type=grid)", description);
    EXPECT_EQ(report.answer("rowframe.units rowframe.color rowframe.header.height"),
              "2\n255\n" + source.answer("rowframe.header.height"));
    EXPECT_THAT(
        report.text,
        HasSubstr("format=\"~\"x~\"@\" ddrf.name=depts ddrf.displaycolumn=a ddrf.datacolumn=b ddrf.percentwidth=0 "
                  "ddrf.limit=0 ddrf.allowedit=yes ddrf.useasborder=no ddrf.case=any ddrf.autoretrieve=no font.face"));
    EXPECT_EQ(report.answer("pay_t.font.italic pay_t.color pay_t.background.color dept_name.height"),
              "1\n77\n123\n200");
    EXPECT_GT(report.number("dept_name.width"), 1000); // room for the grand total
}

TEST(StyleStrings, SetWhatTheyName) {
    const std::pair<const char16_t*, const char*> cases[] = {
        {u"style(type=grid) rowframe(units=2)", "print.margin.bottom=250 print.margin.left=250 "},
        {u"style(type=grid) rowframe(units=3)", "id=1 x=\"79\" y=\"52\""},
        {u"style(type=grid)", "id=1 x=\"14\" y=\"8\""},
        {u"style(type=tabular) rowframe(units=1) column(border=5)", "id=1 x=\"4\" y=\"4\""},
        {u"style(type=tabular detail_top_margin=(-9)) rowframe(units=1) text(border=5)", "id=1 x=\"4\" y=\"-9\""},
        {u"style(type=group)", "processing=0 print"},
        {u"style(type=group type=tree) group(1)", "processing=0 print"},
        {u"style(type=tree)", "processing=8 print"},
        {u"COLUMN(FONT.FACE='A~\"b' font.height=-10)",
         "font.face=\"A~\"b\" font.height=\"-10\" font.weight=\"0\" font.charset=\"0\" font.pitch=\"0\""},
        {u"style(report=yes) column(edit.autovscroll=true)",
         "edit.autoselect=yes edit.autohscroll=no edit.autovscroll=yes"},
        {u"style(type=label) rowframe(units=2 label.shape=ellipse label.rows=3)",
         "label.rows=3 label.rows.spacing=0 label.shape=oval label.sheet=no label.topdown=no label.width=0 "
         "label.name=\" \")"},
        {u"style(type=richtext)", "richtext.headerfooter=yes richtext.wordwrap=yes"},
        {u"style(type=richtext) rowframe(richtext.readonly=yes)", "richtext.popmenu=no richtext.displayonly=yes"},
        {u"style(type=richtext)", "Pay: {\\field{\\*\\fldinst MERGEFIELD PAY}"},
        {u"style(type=crosstab) rowframe(crosstab.dynamic=yes message.title='a')",
         "=no  message.title=\"a\" crosstab.dynamic= yes)"},
        {u"crosstab(crosstabonly=yes rows='a~\"')",
         "\r\ncrosstab(crosstabonly = yes band = foreground columns = \"\" rows = \"a~\"\" values"},
        {u"style(type=ole)", "\r\ndetail(height=0)ole(band=background"},
        {u"style(type=graph)", "series.dispattr.autosize='1'  series.dispattr.font.charset='0'"},
        {u"htmltable(border=2 nowrap=yes) 17",
         "htmltable(border=\"2\" cellpadding=\"1\" cellspacing=\"1\" generatecss=\"no\" nowrap=\"yes\")"},
    };
    for (const auto& [style, expected] : cases)
        EXPECT_THAT(generate(style).text, HasSubstr(expected)) << ShrToUtf8(style);
    for (const char16_t* wrong :
         {u"style", u"style(type=grid", u"style(type grid)", u"style(type=list)", u"rowframe(units=4)", u"group(1 x)",
          u"text(edit.autoselect=no)", u"style(report=1)", u"column(color=)"})
        EXPECT_EQ(generate(wrong).text + generate(wrong).error,
                  "Style string '" + ShrToUtf8(wrong) + "' is not valid.");
}

} // namespace
