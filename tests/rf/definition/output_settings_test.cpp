/*
 * Checks the statements that configure a report's outputs: how they are read, written back,
 * changed by requests and described. In the request tests one report carries its state from each
 * entry to the next, so their order matters. Other tests compile what was written once more, so
 * that reading and writing agree. The PDF requests also follow whether the protection still counts
 * as sound after a value was refused.
 */
#include "tests/rf/definition/compiled_report.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"

TEST(OutputSettings, StatementsAreWrittenAsTheyWereMeant) {
    // Names are written in a fixed case and order, whatever was given. The first of two htmltable
    // statements is kept, whereas the later import.xml supplies its tracefile. export.pdf writes
    // its numbers even when none were given. The template with a colour and the paging of xmlgen
    // are not written, yet do not fail the compile. A backslash gets a ~ before it.
    struct {
        const char* given;
        const char* written;
    } cases[] = {
        {"htmltable(border=\"1\" generatecss=\"no\" stylesheet=\"td {}\") htmltable(border=\"2\")",
         "htmltable(border=\"1\" generateCSS=\"no\" styleSheet=\"td {}\" )\r\n"},
        {"cssgen(sessionspecific=\"0\" PUBLISHPATH=\"p\")", "cssgen(publishPath=\"p\" sessionSpecific=\"0\" )\r\n"},
        {"xmlgen(inline=\"0\" paging=1)", "xmlgen(inline=\"0\" )\r\n"},
        {"xhtmlgen()", "xhtmlgen() "},
        {"htmlgen(clientevents=\"1\" pagingmethod=2 selflink=\"a.htm\" selflinkargs=\"id='name'\" pagesize=\"0\")",
         "htmlgen(clientEvents=\"1\" pageSize=\"0\" pagingMethod=2 selfLink=\"a.htm\" selfLinkArgs=\"id='name'\" "
         ")\r\n"},
        {"export.pdf()", "export.pdf(method=0 nativepdf.customsize=0 nativepdf.customorientation=0 "
                         "nativepdf.pdfstandard=0 nativepdf.useprintspec=no nativepdf.imageformat=0 )\r\n"},
        {"export.pdf(method=2 nativepdf.customsize=7 nativepdf.author=\"A \\\" xslfop.print=\"0\")",
         "export.pdf(method=2 xslfop.print=\"0\" nativepdf.customsize=0 nativepdf.customorientation=0 "
         "nativepdf.pdfstandard=0 "
         "nativepdf.useprintspec=no nativepdf.imageformat=0 nativepdf.author=\"A ~\\\" )\r\n"},
        {"export.xml(usetemplate=\"t\" headgroups=\"1\" expandemptytags=\"yes\" metadatatype=1 "
         "template=(name=\"t\" xml=\"<a/>\" options=\"o\"))",
         "export.xml(useTemplate=\"t\" headGroups=\"1\" metadatatype=1 savemetadata=0  "
         "template=(name=\"t\" xml=\"<a/>\"options=\"o\" ))\r\n"},
        {"export.xml(template=(name=\"lost\" colour=\"5\") template=(name=\"t\"))",
         "export.xml(metadatatype=0 savemetadata=0  template=(name=\"t\" ))\r\n"},
        {"import.xml(trace=yes) import.xml(tracefile=\"a.log\")", "import.xml(tracefile=\"a.log\" )\r\n"},
        {"export.xhtml(template=(xhtml=\"<p/>\"))", "export.xhtml( template=(xhtml=\"<p/>\"))\r\n"},
    };
    for (const auto& c : cases) {
        CompiledReport report("", c.given);
        ASSERT_TRUE(report) << report.error << c.given;
        // The keyword is what stands before the first parenthesis, so a given text must begin with
        // the statement it is about.
        std::string keyword(c.given, std::string(c.given).find('('));
        report.report().output->forEach([&](const RFOutputSetting& setting) {
            if (ShrToUtf8(setting.keyword) == keyword) {
                EXPECT_EQ(report.written(setting), c.written);
            }
        });
        // The written text must be accepted as input too, the ~ before a backslash included.
        CompiledReport again("", c.written);
        EXPECT_TRUE(again) << c.written;
    }

    // These fail the compile instead of being dropped. Requests may know them all the same:
    // fourglweb=yes and a user password are accepted there, but not in a definition.
    for (const char* wrong : {"htmltable(colour=\"1\")", "htmlgen(displayonly=yes)", "htmlgen(fourglweb=yes)",
                              "htmlgen(selflinkargs=\"id\")", "export.pdf(nativepdf.userpassword=\"x\")",
                              "export.xhtml(templatecount=1)", "xhtmlgen(browser=)"})
        EXPECT_FALSE(CompiledReport("", wrong)) << wrong;
}

// Hosts fill it with what a visitor sends.
TEST(OutputSettings, ABrowserIsNoExpression) {
    // In other properties a tab, written ~t, parts a plain value from an expression. Here the tab
    // becomes a blank and upper stays text, so the result is "x upper('a')" and not "A".
    CompiledReport report("", R"x(htmlgen(browser="x~tupper('a')"))x");
    // The value goes through the evaluator of property expressions, so the test would notice if
    // upper were run.
    const auto browser = [&] {
        const auto& output = *report.report().output;
        return ShrToUtf8(rfInstanceEvalStringProperty(*report.instance, kFirstRow, output.htmlGen->browser));
    };
    EXPECT_EQ(browser(), "x upper('a')");
    report.modify("htmlgen.browser=\"~tupper('b')\"");
    EXPECT_EQ(browser(), " upper('b')");
}

TEST(OutputSettings, PdfRequests) {
    CompiledReport report("");
    EXPECT_EQ(report.describe("export.pdf.method"), "NativePDF!");
    EXPECT_EQ(report.describe("export.pdf.nativepdf.userpassword"), "");
    // An entry holds a request, whether it is accepted, a property, and the answer that property
    // then gives. After method 3 is refused, the NativePDF! set before still stands. A custom size
    // differs: a refused 9 leaves "!" as the answer until a valid one is set. Names count in any
    // case, and xslfop! is answered as Distill!.
    report.expectAnswers({
        {"export.pdf.method = xslfop!", true, "export.pdf.method", "Distill!"},
        {"export.pdf.method = NativePdf!", true, "export.pdf.method", "NativePDF!"},
        {"export.pdf.method = 3", false, "export.pdf.method", "NativePDF!"},
        {"export.pdf.method = paper!", false, "export.pdf.method", "NativePDF!"},
        {"export.pdf.nativepdf.customsize = 9", false, "export.pdf.nativepdf.customsize", "!"},
        {"export.pdf.nativepdf.customsize = \"a4 210 x 297 MM\"", true, "export.pdf.nativepdf.customsize", "4"},
        {"export.pdf.nativepdf.customorientation = Portrait!", true, "export.pdf.nativepdf.customorientation", "2"},
        {"export.pdf.nativepdf.useprintspec = 5", false, "export.pdf.nativepdf.useprintspec", "!"},
        {"export.pdf.nativepdf.subject = \"\"", true, "export.pdf.nativepdf.subject", ""},
        {"export.pdf.nativepdf.restrictions = \" NoPrint! , nocopy!\"", true, "export.pdf.nativepdf.restrictions",
         " NoPrint! , nocopy!"},
    });
    EXPECT_TRUE(report.report().output->pdfExport->isProtectionSound());
    // A refused list must not pass for a report without restrictions, so the answer turns to "!"
    // and the protection is no longer sound. Stray commas are enough for that.
    for (const char* wrong :
         {"export.pdf.nativepdf.restrictions = \"noprint!,,\"", "export.pdf.nativepdf.restrictions = \"\""}) {
        report.expectAnswers({{wrong, false, "export.pdf.nativepdf.restrictions", "!"}});
        EXPECT_FALSE(report.report().output->pdfExport->isProtectionSound());
    }
    // An assignment that ends at its sign clears the list and makes the protection sound again.
    // The six letters of the password are answered by eight dots, so not even its length shows.
    report.expectAnswers(
        {{"export.pdf.nativepdf.restrictions = ", true, "export.pdf.nativepdf.restrictions", ""},
         {"export.pdf.nativepdf.userpassword = \"secret\"", true, "export.pdf.nativepdf.userpassword", "••••••••"}});
    EXPECT_TRUE(report.report().output->pdfExport->isProtectionSound());
    // A password with an umlaut is refused, and as with the restrictions the protection then
    // counts as unsound.
    report.expectAnswers(
        {{"export.pdf.nativepdf.userpassword = \"geh\u00e4im\"", false, "export.pdf.nativepdf.userpassword", ""}});
    EXPECT_FALSE(report.report().output->pdfExport->isProtectionSound());
    EXPECT_EQ(report.written(*report.report().output->pdfExport).find("secret"), std::string::npos);
}

TEST(OutputSettings, PdfRestrictionsCombine) {
    // Neither case nor repetition matters, as the same bit is set twice.
    EXPECT_EQ(rfPdfParseRestrictions(u"noprint!, NOPRINT!")->word(), uint32_t(RFPdfRestriction::noPrint));
    // Two restrictions are joined as bits: 64 + 1 = 65.
    EXPECT_EQ(rfPdfParseRestrictions(u"noprint!,nocopy!")->word(), 65u);
    // A name needs its "!", a comma parts it from the next, and nothing may trail.
    for (std::u16string_view wrong : {u"", u"noprint", u"noprint!,", u"noprint!;nocopy!"})
        EXPECT_FALSE(rfPdfParseRestrictions(wrong)) << ShrToUtf8(wrong);
}

TEST(OutputSettings, TemplateRequests) {
    CompiledReport report("", "export.xml(template=(name=\"one\" xml=\"<a/>\"))");
    ASSERT_TRUE(report) << report.error;
    // Choosing a template that does not exist is accepted, but answered with "?". import.xml finds
    // the template defined under export.xml, while export.xhtml does not. The count cannot be set
    // and stays 1.
    report.expectAnswers({
        {"export.xml.usetemplate = \"two\"", true, "export.xml.usetemplate", "?"},
        {"export.xml.usetemplate = \"one\"", true, "export.xml.usetemplate", "one"},
        {"import.xml.usetemplate = \"one\"", true, "import.xml.usetemplate", "one"},
        {"export.xhtml.usetemplate = \"one\"", true, "export.xhtml.usetemplate", "?"},
        {"export.xml.headgroups = yes", true, "export.xml.headgroups", "1"},
        {"export.xml.metadatatype = XMLDTD!", true, "export.xml.metadatatype", "XMLDTD!"},
        {"export.xml.metadatatype = 3", false, "export.xml.metadatatype", "XMLDTD!"},
        {"export.xml.templatecount = 3", false, "export.xml.templatecount", "1"},
        {"import.xml.trace = yes", true, "import.xml.trace", "yes"},
    });
    // With a single template the indexes 0 and 1 are both answered, and 2 is not. An attribute
    // without a value is told apart from an unknown one, which gives "?!".
    EXPECT_EQ(report.describe("export.xml.template[0].xml"), "<a/>");
    EXPECT_EQ(report.describe("export.xml.template[1].comment"), "");
    EXPECT_EQ(report.describe("export.xml.template[2].xml"), "?!");
    EXPECT_EQ(report.describe("export.xml.template[1].colour"), "?!");
}

TEST(OutputSettings, HtmlRequests) {
    CompiledReport report("");
    // Accepted does not mean answered: rendergobsinzeroheightband can be set, yet gives "?!".
    // Arguments of the self link need a value, as in id='name', so a bare id is refused.
    report.expectAnswers({
        {"htmlgen.pagingmethod = XMLClientSide!", true, "htmlgen.pagingmethod", "XMLClientSide!"},
        {"htmlgen.pagingmethod = 3", false, "htmlgen.pagingmethod", "XMLClientSide!"},
        {"htmlgen.fourglweb = yes", true, "htmlgen.fourglweb", "yes"},
        {"htmlgen.displayonly = perhaps", false, "htmlgen.displayonly", "no"},
        {"htmlgen.rendergobsinzeroheightband = no", true, "htmlgen.rendergobsinzeroheightband", "?!"},
        {"htmlgen.masterobjectname = \"rf_1\"", true, "htmlgen.masterobjectname", "rf_1"},
        {"htmlgen.selflinkargs = \"id\"", false, "htmlgen.selflinkargs", "?"},
        {"htmltable.stylesheet = \"td {}\"", false, "htmltable.border", "?"},
    });
    // XMLClientSide! is written as 2. fourglweb and masterobjectname were accepted above, but do
    // not appear in the written statement.
    EXPECT_EQ(report.written(*report.report().output->htmlGen), "htmlgen(pagingMethod=2 )\r\n");
}

// The way definitions are written by hand and by tools: blanks around "=", any case, settings of all outputs at the
// end.
TEST(OutputSettings, EndADefinitionOfTheField) {
    CompiledReport report(
        "rowframe(units=1 timer_interval=0 color=1073741824 processing=1 HTMLRF=no print.printername=\"\" "
        "print.documentname=\"\" print.orientation = 0 print.margin.left = 110 print.paper.source = 0 "
        "print.canusedefaultprinter=yes print.prompt=no print.preview.outline=yes picture.file=\"\" grid.lines=0 ) "
        "header(height=76 color=\"536870912\" transparency=\"0\" gradient.color=\"8421504\" ) "
        "summary(height=0 color=\"536870912\" ) footer(height=0 ) detail(height=88 height.autosize=yes )",
        "htmltable(border=\"1\" ) "
        "htmlgen(clientevents=\"1\" clientvalidation=\"1\" clientcomputedfields=\"1\" clientformatting=\"0\" "
        "clientscriptable=\"0\" generatejavascript=\"1\" encodeselflinkargs=\"1\" netscapelayers=\"0\" pagingmethod=0 "
        "generateddrfframes=\"1\" ) "
        "xhtmlgen() cssgen(sessionspecific=\"0\" ) xmlgen(inline=\"0\" ) xsltgen() jsgen() "
        "export.xml(headgroups=\"1\" includewhitespace=\"0\" metadatatype=0 savemetadata=0 ) import.xml() "
        "export.pdf(method=0 distill.custompostscript=\"0\" xslfop.print=\"0\" ) export.xhtml()");
    ASSERT_TRUE(report) << report.error;
    EXPECT_EQ(report.describe("print.margin.left"), "110");
    EXPECT_EQ(report.describe("htmlgen.generatejavascript"), "1");
    // A quoted "1" or "0" from the definition evaluates to true or false.
    EXPECT_TRUE(
        rfInstanceEvalBooleanProperty(*report.instance, 0, report.report().output->htmlGen->generateJavaScript));
    EXPECT_FALSE(rfInstanceEvalBooleanProperty(*report.instance, 0, report.report().output->xmlGen->isInline));

    // The written text is compared with what its own compile writes, and not with the input, whose
    // case and blanks may change. A second round must change nothing more.
    std::u16string written = rfSyntaxOf(report.report()), error;
    auto again = rfCompile(written, error);
    ASSERT_TRUE(again) << ShrToUtf8(error);
    EXPECT_EQ(ShrToUtf8(rfSyntaxOf(*again->report)), ShrToUtf8(written));
}
