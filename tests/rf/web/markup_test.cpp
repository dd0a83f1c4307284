// What a browser cannot tell: the markup for old ones, escapes, plain forms and files.
#include "include/rowframe/files.h"
#include "platform/files.h"
#include "rf/output/bands/render_driver.h"
#include "rf/output/web/page_file.h"
#include "rf/output/web/script/regional_formats.h"
#include "runtime/export/encoded_text.h"
#include "tests/rf/web/web_report.h"

#include <filesystem>

namespace {

using testing::HasSubstr;
using testing::Not;

// Each wrapper type escapes for one place where text can stand, and rfJoined writes its arguments
// one after another. A character that does nothing in one place can end the text in another, so a
// new wrapper needs its own cases here.
TEST(Markup, EscapesForEachPlace) {
    using Blanks = RFElementText::Blanks;
    // Element text keeps an entity that is already there, unless isValue marks the text as data,
    // and then its ampersand is escaped once more. An address keeps &copy=2 as a parameter, while
    // &lt_ and &#106; must not be read as entities. In script text the angle brackets become the
    // octal codes 074 and 076, so nothing in a literal can close the script around it. Lengths are
    // thousandths of an inch, so 12345 gives 12.345in, unless the second member is true and they
    // are pixels.
    const std::pair<std::u16string, std::u16string_view> cases[] = {
        {rfJoined(RFElementText{u"a & b &amp; <c>\r\ny\rz"}), u"a &amp; b &amp; &lt;c&gt;<BR>y<BR>z"},
        {rfJoined(RFElementText{u"a   b", Blanks::keepRuns}), u"a &nbsp; b"},
        {rfJoined(RFElementText{.text = u"a &amp;", .isValue = true}), u"a &amp;amp;"},
        {rfJoined(RFAttributeText{u"\"&amp;\r\n"}), u"&quot;&amp;amp;&#13;&#10;"},
        {rfJoined(RFAddressText{u"?a=1&copy=2&htmlrf_action=3&amp;&lt_&#106;\""}),
         u"?a=1&copy=2&htmlrf_action=3&amp;&amp;lt_&amp;#106;&quot;"},
        {rfJoined(RFUrlText{u"+49 b/c?d-_.\n"}), u"%2B49%20b%2Fc%3Fd-_.%0A"},
        {rfJoined(RFScriptText{u"</\"'\\]]>\u2028", u'\''}), u"'\\074/\\\"\\047\\\\]]\\076\\u2028'"},
        {rfJoined(0, u' ', 10, u' ', 99'999, u' ', 100'000, u' ', -1), u"0 10 99999 100000 -1"},
        {rfJoined(RFLengthText{12345, false}, RFLengthText{5, false}, RFLengthText{12, true}), u"12.345in0.005in12px"},
    };
    for (const auto& [written, expected] : cases)
        EXPECT_EQ(ShrToUtf8(written), ShrToUtf8(expected));
    // The second argument is the expression that gave the address. The scheme is accepted here
    // because the expression itself begins with it as a literal, so a row supplies no more than
    // what follows the bracket.
    EXPECT_TRUE(rfIsHarmlessAddress(u"javascript:go(1)", u"\t'javascript:go(' + id + ')'"));
    // Browsers skip control characters and blanks at the start of an address, drop line breaks
    // inside it and ignore case in the scheme. This one therefore still means data:text/html, and
    // here the whole of it comes from a column.
    EXPECT_FALSE(rfIsHarmlessAddress(u"\x01 DA\nTA:text/html,x", u"\tlink"));
}

TEST(Markup, FollowsTheBrowser) {
    // The request is added after the browser, so a case can also set properties for that browser.
    // The name with Opera 7.0 holds MSIE 5.0 too, and must get markup without classes. The object
    // name my-rf turns into my_rf, since a hyphen would be a minus sign in a script.
    const struct {
        const char *browser, *request, *has, *lacks;
    } cases[] = {
        {"Mozilla/4.0 (compatible; MSIE 6.0; Windows NT 5.1)", "", "position:absolute; left:100px", "<TABLE"},
        {"Mozilla/4.0 (compatible; MSIE 3.0)", "", "<TD CLASS=htmlrf", "STYLE=\""},
        {"Mozilla/4.0 (compatible; MSIE 2.0)", "", "<TD>Ann</TD>", "<SCRIPT"},
        {"Mozilla/4.0 (compatible; MSIE 5.0; Opera 7.0)", "", "<SCRIPT", "CLASS="},
        {"Mozilla/4.7 [en] (Win98)", "", "<TABLE CLASS", "<ILAYER"},
        {"Mozilla/4.7 [en] (Win98)", "rowframe.htmlgen.netscapelayers='1'", "</ILAYER>", "<DIV STYLE"},
        {"Mozilla/5.0 (X11)", "rowframe.htmlgen.fourglweb=yes", ";font-size:9pt", "<FORM"},
        {"Lynx", "rowframe.htmlgen.htmlversion='4.0' rowframe.htmlgen.objectname='my-rf'", "ID=\"my_rf_detail_2\"",
         "htmlrf"},
        {"", "rowframe.htmlgen.commonjsfile='c.js' rowframe.htmlgen.resourcebase='/js'", "SRC=\"/js/c.js\"",
         "function HTRF_"},
        {"", "rowframe.htmlrf=no rowframe.print.documentname='<A>'", "<title>&lt;A&gt;</title>", "<SCRIPT"},
    };
    for (const auto& each : cases) {
        WebReport report(kPeople, std::string("rowframe.htmlgen.browser='") + each.browser + "' " + each.request);
        // The definition is read before the page is made, since declarators run from left to
        // right. The last check of the loop compares it again: what is worked out for one browser
        // must not stay behind in the definition.
        const std::string definition = report.ask("rowframe.syntax"), page = report.page();
        EXPECT_NE(page.find(each.has), page.npos) << each.browser << each.request;
        EXPECT_EQ(page.find(each.lacks), page.npos) << each.browser << each.request;
        EXPECT_EQ(report.ask("rowframe.syntax"), definition);
    }
}

TEST(Markup, RulesBecomeFunctionsUnlessOnlyTheServerKnows) {
    // The rule for pay reads one item of its own row, which the browser has. The rule for name
    // sums pay over all rows, so the page gets a remark with the rule's text in place of a
    // function.
    WebReport report(kPeople, "pay.validation='id > 5' name.validation='sum(pay for all) > 0 and name <> ~\"*/~\"'");
    const std::string page = report.page();
    // The id is the first column, hence index 1 in the row. The test for null comes before the
    // comparison because a script would take null for 0 there, while in a rule a null makes the
    // result false.
    EXPECT_NE(page.find("function htmlrf_pay_validate(exprCtx) {\r\n    var result;\r\n    /* id > 5 */\r\n"
                        "    var temp0 = exprCtx.rf.rows[exprCtx.row][1];\r\n    var bool_temp1;\r\n"
                        "    if (temp0 == null)\r\n        bool_temp1 = false;\r\n    else\r\n"
                        "        bool_temp1 = (temp0 > 5);\r\n    result = bool_temp1;\r\n"),
              page.npos);
    EXPECT_NE(page.find("// could not generate validate expression function for name\r\n/* sum("), page.npos);
}

TEST(Markup, NamedMasksGetAPlaceForEveryDigit) {
    ShrRegion region;
    region.shortDate = u"d.M.yyyy";
    // One d and one M in the region's format still become two places each, as a day or a month can
    // have two digits.
    EXPECT_EQ(rfClientMask(u"[date]", RFValueType::date, region).mask, u"dd.mm.yyyy");
    EXPECT_EQ(rfClientMask(u"[currency]", RFValueType::decimal, region).mask, u"$##,###.00");
    region.positiveCurrency = 3;
    // The number in brackets is the count of digits, with the two decimals among them: 2 + 3 + 3 +
    // 2 = 10 here, against 2 + 3 + 2 = 7 without brackets. Currency form 3 puts the sign behind
    // the amount, after a blank.
    EXPECT_EQ(rfClientMask(u"[currency(10)]", RFValueType::number, region).mask, u"##,###,###.00 $");
    EXPECT_EQ(rfClientMask(u"[currency(0)]", RFValueType::number, region).kind, u"6CT $");
}

TEST(Markup, ATableTakesNoInputAndShowsNoPassword) {
    WebReport report(kPeople, "name.edit.password=yes");
    const std::string table = report.ask("rowframe.data.htmltable");
    EXPECT_THAT(table, testing::AllOf(HasSubstr(">***</TD>"), Not(HasSubstr("Ann")), Not(HasSubstr("<INPUT"))));
    EXPECT_EQ(report.ask("rowframe.htmltable.stylesheet"), table);
}

TEST(Markup, OnlyLivePagesHoldWhatNobodySees) {
    // The number in a field's name is the row counted from 0, so this is the name in the first
    // row.
    constexpr std::string_view kField = "NAME=\"name_0\"";
    // A hidden item keeps its field in a live page, which needs it for posting. The table leaves
    // the name out altogether, and the 20 of the second row shows that the other columns are still
    // written.
    WebReport table(kPeople, "name.visible='0'");
    EXPECT_THAT(table.page(), testing::AllOf(HasSubstr("visibility:hidden"), HasSubstr(kField)));
    EXPECT_THAT(table.ask("rowframe.data.htmltable"), testing::AllOf(HasSubstr(">20<"), Not(HasSubstr("Ann"))));

    WebReport places(kPeople, "rowframe.htmlgen.htmlversion='4.0' rowframe.detail.height=0");
    EXPECT_THAT(places.page(), HasSubstr(kField));
    places.modify("rowframe.htmlgen.rendergobsinzeroheightband=no");
    EXPECT_THAT(places.page(), Not(HasSubstr(kField)));
    // The property is on again, so the name is now missing for another reason: without htmlrf the
    // page is not live, and nothing in it needs the hidden band.
    places.modify("rowframe.htmlgen.rendergobsinzeroheightband=yes rowframe.htmlrf=no");
    EXPECT_THAT(places.page(), Not(HasSubstr("Ann")));
}

TEST(Markup, APageThatIsOnlyReadHasTheButtonsOfPaper) {
    WebReport report(kPeople, R"x(create button(band=header text="Reload" action="2" x="0" y="0" width="90" height="18")
                                  create button(band=header text="Save" action="13" x="99" y="0" width="90" height="18")
                                  rowframe.htmlrf=no rowframe.htmlgen.displayonly=yes)x");
    // Neither button shows while the page is only read. It then follows the setting for printing,
    // and print.buttons brings both back.
    EXPECT_THAT(report.page(), testing::AllOf(Not(HasSubstr("Reload")), Not(HasSubstr("Save"))));
    report.modify("rowframe.print.buttons=yes");
    EXPECT_THAT(report.page(), testing::AllOf(HasSubstr("Reload"), HasSubstr("Save")));
}

// Places that every row has stand in the style sheet. Where each row has its own, they would fill it.
TEST(Markup, APageThatIsOnlyReadRepeatsNoPlaces) {
    WebReport report(kPeople, "rowframe.htmlrf=no rowframe.htmlgen.displayonly=yes rowframe.htmlgen.htmlversion='4.0'");
    // Each id becomes the number of its row, from 0 to 2999. The widths further down are taken
    // from it, so every row gets a different one.
    for (int row = 0; row < 3000; ++row)
        report.instance->columns->primary.PutItem(row, 1, RFValueView::ofLong(row));
    const auto count = [](std::string_view page, std::string_view what) {
        int found = 0;
        for (size_t at = page.find(what); at != page.npos; at = page.find(what, at + 1))
            ++found;
        return found;
    };
    const std::string page = report.page();
    // The fields of one column share their left edge in all 3000 rows. Fewer than 20 mentions show
    // that it stands in the style sheet and is not written row by row.
    EXPECT_LT(count(page, "left:"), 20);
    EXPECT_EQ(count(page, "STYLE=top:"), 3001);
    report.modify("id.width='9~tid'");
    const std::string bars = report.page();
    // There are 3000 different widths but fewer than 1100 rules, so the sheet stops growing at
    // some point. The last row must have its width of 2999 nevertheless, wherever that is written.
    EXPECT_LT(count(bars, "\n.htmlrf"), 1100);
    EXPECT_THAT(bars, testing::AllOf(HasSubstr("; width:7px"), HasSubstr("; width:2999px")));
}

TEST(Markup, RoundingInATableJoinsNoLines) {
    // The first field ends at 900 + 480 = 1380 and the second begins at 1400. Only 20 units lie
    // between them, and rounding must not put both into one table row.
    WebReport report(R"x(release 25; rowframe(units=3) detail(height=0 height.autosize=yes)
        table(column=(type=char(9) name=a dbname="a") column=(type=char(9) name=b dbname="b"))
        column(band=detail id=1 x="450" y="900" width="2200" height="480")
        column(band=detail id=2 x="450" y="1400" width="5450" height="400") data("above", "below"))x");
    const std::string page = report.page();
    const size_t above = page.find(">above<"), below = page.find(">below<");
    ASSERT_TRUE(above < below && below != page.npos) << page;
    // A row tag between the two texts proves that they stand in different rows. Without one, find
    // gives npos, which is greater than any position, and the check fails.
    EXPECT_LT(page.find("<TR", above), below);
}

TEST(Markup, TheStepOfSpinningLimitsNoText) {
    WebReport report(R"x(release 25; rowframe(htmlrf=yes) detail(height=80)
        table(column=(type=char(9) name=a dbname="a") column=(type=long name=b dbname="b"))
        column(band=detail id=1 tabsequence=10 x="0" y="0" width="90" height="70" edit.limit=5)
        column(band=detail id=2 tabsequence=20 x="100" y="0" width="90" height="70" editmask.mask="###"
               editmask.spin=yes editmask.spinincr=1) data("Ann", 10))x");
    // The limit of 5 belongs to the first field and must reach the page. The spin step of 1
    // belongs to the second and is no length. The search would also find lengths such as 10 or 12.
    EXPECT_THAT(report.page(), testing::AllOf(HasSubstr("MAXLENGTH=5"), Not(HasSubstr("MAXLENGTH=1"))));
}

TEST(Markup, AGraphAloneHasItsPlace) {
    WebReport report(R"x(release 25; rowframe(units=1 processing=1) table(column=(type=long name=n dbname="n"))
        graph(band=foreground name=chart graphtype="7" category="n" values="sum(n for graph)" x="20" y="10" width="300"
              height="200") data(1, 2))x",
                     "rowframe.htmlgen.rendergraph=yes");
    EXPECT_THAT(report.page(), HasSubstr("position:absolute; left:20px; top:10px; width:300px"));
}

TEST(Markup, AFieldThatAsksForItselfEnds) {
    // Each expression makes the field ask for something that holds the field itself. The outer
    // left(..., 0) throws the text away, so what counts is that the page is finished and still
    // shows its rows.
    for (const std::string expression :
         {"describe('rowframe.data.html')", "describe('rowframe.data.xslfo')",
          "describe('evaluate(' + char(34) + describe('self.expression') + char(34) + ', 1)')"}) {
        WebReport report(kPeople, "create compute(band=header name=self x=\"0\" y=\"0\" width=\"9\" height=\"9\" "
                                  "expression=\"left(" +
                                      expression + ", 0)\")");
        EXPECT_THAT(report.page(), HasSubstr("Ann")) << expression;
        EXPECT_THAT(ShrToUtf8(rfInstanceDescribe(*report.instance, u"rowframe.data.xslfo")), HasSubstr("Ann"))
            << expression;
    }
}

TEST(Markup, PagesAreThoseThatTheBrowserTurns) {
    // Three rows at two to a page make two pages. Every rank is 1, so the sum for the page counts
    // its rows: 2 on the first page and 1 on the second.
    WebReport report(kPeople, R"x(rowframe.htmlgen.pagesize='2' rowframe.footer.height=20
        create compute(band=footer x="0" y="0" width="90" height="18"
                       expression="page() + '/' + pagecount() + ' ' + sum(rank for page)"))x");
    EXPECT_NE(report.page().find(">1/2 2<"), std::string::npos);
    report.post("PageNext", "(htmlrf 0)");
    EXPECT_NE(report.page().find(">2/2 1<"), std::string::npos);
}

TEST(Markup, GroupHeadersAreNumberedAsTheyAreWritten) {
    // The values 1, 1, 2, 3 make three groups, since the first two rows share one. There is one
    // level of groups.
    const WebReport report(
        R"x(release 25; table(column=(type=long name=n dbname="n")) group(level=1 header.height=9 by=("n"))
        column(band=header.1 id=1 x="0" y="0" width="9" height="9") data(1, 1, 2, 3))x");
    EXPECT_EQ(rfNumberOfGroupHeader(*report.instance, 0, 1, 0), 1);
    EXPECT_EQ(rfNumberOfGroupHeader(*report.instance, 1, 3, 0), 3);
    EXPECT_EQ(rfNumberOfGroupHeader(*report.instance, 0, 3, 1), std::nullopt);
}

TEST(PlainForm, HoldsTheRowsAndColumnsAskedFor) {
    WebReport report(kPeople);
    char16_t *form = nullptr, *style = nullptr, action[] = u"/go?a=\"";
    // Rows 2 to 99 and column 2 alone are asked for. The end may lie beyond the three rows. Names
    // in the form count rows from 0, so the third row gives name_2 and the first would give
    // name_0.
    ASSERT_EQ(rfGenerateHTMLForm(rfHandleOf(*report.instance), &form, &style, action, 2, 99, 2, 2, 0), 0);
    EXPECT_THAT(ShrToUtf8(form),
                testing::AllOf(HasSubstr("METHOD=\"POST\" ACTION=\"/go?a=&quot;\""), HasSubstr("name_2"),
                               Not(HasSubstr("name_0")), Not(HasSubstr("pay_2"))));
    // Both texts belong to the caller after a successful call and go back through rfStgFree.
    rfStgFree(0, form);
    rfStgFree(0, style);
}

TEST(HtmlFile, AppearsWholeOrNotAtAll) {
    const CVTempFile file(u".html");
    WebReport report(kPeople);
    // A successful save returns the number of rows written.
    EXPECT_EQ(rfSaveAs(rfHandleOf(*report.instance), file.name().c_str(), RF_SAVE_HTML_TABLE, RF_UTF8), 3);
    const std::string table = cvReadFile(file.name()).value();
    EXPECT_TRUE(table.starts_with("<TABLE")) << table;
    // On Linux this device can be opened, but every write to it fails for want of space. The next
    // path fails earlier, because it treats a file as a directory.
    EXPECT_EQ(rfSaveAs(rfHandleOf(*report.instance), u"/dev/full", RF_SAVE_HTML_PAGE, RF_UTF8), RF_FAILED);
    EXPECT_EQ(rfSaveAs(rfHandleOf(*report.instance), (file.name() + u"/x").c_str(), RF_SAVE_HTML_PAGE, RF_UTF8),
              RF_FAILED);
}

// Its rows wait on the disk until the rules at the top are known.
TEST(HtmlFile, OfManyRowsHoldsWhatThePageHas) {
    const CVTempFile file(u".html");
    WebReport report(kPeople, "rowframe.htmlrf=no");
    // The ë takes two bytes in UTF-8 and one unit in UTF-16, so a mistake in the encoding or at
    // the border of a piece would show in the bytes.
    for (int row = 3; row < 30'000; ++row)
        report.instance->columns->primary.PutItem(row, 2, RFValueView::ofText(u"Zoë " + ShrIntegerText(row)));
    for (const auto& [encoding, kind] : {std::pair(int(RF_UTF8), ShrEncoding::utf8), {8, ShrEncoding::utf16LowFirst}}) {
        ASSERT_EQ(rfSaveAs(rfHandleOf(*report.instance), file.name().c_str(), RF_SAVE_HTML_PAGE, encoding), 30'000);
        const std::u16string page = ShrFromUtf8(report.page());
        // Without this the test could pass on a page that fits into one piece, and would say
        // nothing about joining them.
        ASSERT_GT(page.size(), 3 * RFPageFile::kPiece);
        // The file names its character set in the markup for UTF-8 alone.
        const std::u16string start =
            encoding == RF_UTF8 ? u"<HTML>\n<BODY>\n<meta charset=\"utf-8\">\n" : u"<HTML>\n<BODY>\n";
        EXPECT_TRUE(cvReadFile(file.name()) == ShrEncodedText(start + page + u"\n</BODY>\n</HTML>\n", kind));
    }
}

} // namespace

TEST(Markup, ALongTextIsHandedOverWhole) {
    RFMarkup text;
    std::u16string expected;
    for (int piece = 0; piece < 20'000; ++piece) {
        // Room is asked for when 64 pieces are already written, so it must not disturb what is
        // there.
        if (piece == 64)
            text.reserve(30'000);
        text << u"<" << piece;
        expected += u'<' + ShrIntegerText(piece);
    }
    EXPECT_EQ(text.release(), expected);
    // After release the same object can be filled again, and starts empty.
    EXPECT_EQ((text << u"again").view(), u"again");
}
