/*
 * Reads the text of report objects, writes the objects back as text and compares that with the
 * exact expected form. Most tests list pairs of given and expected text and hand each to
 * expectWritten, which also reads the written text again and writes it a second time, so the
 * written form must reproduce itself. One test sets the edit style of a column in memory instead
 * and checks that the style survives writing and reading. The expected texts therefore fix the
 * order of attributes, the spelling of names and values, the defaults that are spelled out and the
 * attributes that are dropped.
 */
#include "rf/engine/objects/columns/column.h"
#include "tests/rf/objects/object_test.h"

namespace {

// What is given, and what is written. The written text must give the same object again.
struct WrittenCase {
    std::u16string_view given;
    // May be broken over several lines, since expectWritten passes it through onOneLine before
    // comparing. Order and quotes count: height="4" stands before width="3" even where the given
    // text has them the other way round.
    std::string written;
    // Used for both readings, so that a difference between them can come from the object's text
    // alone.
    std::u16string_view style = {};
};

// Must return void, because ASSERT_TRUE leaves by a plain return. That ends this function only, so
// a loop in the calling test goes on with its next case after a failure.
void expectWritten(const WrittenCase& test) {
    ObjectTest report(test.given, test.style);
    // Both streamed texts are needed to find the case: a failure is reported at this line, which
    // is the same for all cases, and the reader's error alone doesn't tell which object it was
    // about.
    ASSERT_TRUE(report) << ShrToUtf8(test.given) << ShrToUtf8(report.error);
    // This catches a lost attribute. If the writer dropped one, the second text would lack it as
    // well, and the comparison of the two written texts below would still pass.
    EXPECT_EQ(report.written(), onOneLine(test.written));
    // The written text is UTF-8 and the reader takes UTF-16, hence the conversion. The given text
    // plays no part from here on.
    ObjectTest again(ShrFromUtf8(report.written()), test.style);
    ASSERT_TRUE(again) << report.written() << ShrToUtf8(again.error);
    // Writing must have settled after one round. A default that was added, a value that was cut or
    // a name that was changed the first time has to come back unchanged the second time.
    EXPECT_EQ(again.written(), report.written());
}

// Checks that spellings are unified: oval is written as ellipse, the name L_1 as l_1 and
// DirectlyAbove as directlyabove. Quoted values keep their escapes, so tag="a~"b~~" comes back
// with the same tildes, and x="1~t1+amount" keeps both its fixed value and the expression after
// ~t. Attributes that weren't given, such as a pen or a tooltip, aren't added to these shapes.
TEST(WrittenText, OfShapes) {
    const WrittenCase cases[] = {
        {uR"(line(x1="10" y1="20" x2="5" y2="20" band=detail name=L_1 moveable=1 pen.width="2"))",
         R"(line(name=l_1 moveable=1 band=detail pen.width="2" x1="10" y1="20" x2="5" y2="20"))"},
        {uR"(oval(band=detail brush.color="1" pen.color="2" tooltip.tip="t" background.color="3" x="1" y="2"
            width="3" height="4" slideup=DirectlyAbove slideleft=yes hidesnaked=1 resizeable=1))",
         R"(ellipse(resizeable=1 slideleft=yes hidesnaked=1 slideup=directlyabove band=detail pen.color="2"
            brush.color="1" tooltip.tip="t" background.color="3" x="1" y="2" height="4" width="3"))"},
        {uR"(roundrectangle(band=detail x="1" y="2" width="3" height="4" ellipsewidth="5" ellipseheight="6"))",
         R"(roundrectangle(band=detail x="1" y="2" height="4" width="3" ellipseheight="6" ellipsewidth="5"))"},
        {uR"(rectangle(band=detail x="1~t1+amount" y="2" width="3" height="4" visible="0" tag="a~"b~~"))",
         R"(rectangle(visible="0" tag="a~"b~~" band=detail x="1~t1+amount" y="2" height="4" width="3"))"},
        {uR"(groupbox(band=detail x="1" y="2" width="3" height="4" text="Box" border="5" color="9" righttoleft=1
            accessiblerole=5 accessiblename="n" accessibledescription="d" transparency="10"))",
         R"(groupbox(righttoleft=1 band=detail transparency="10" color="9" border="5" x="1" y="2" height="4"
            width="3" text="Box" accessibledescription="d" accessiblename="n" accessiblerole=5))"},
    };
    for (const auto& test : cases)
        expectWritten(test);
}

// Covers what depends on the kind of object. An accent="2" of a text comes back as border="2",
// while the border of a button is dropped. A text loses html.linktarget when it has no html.link,
// but a bitmap keeps it. tabsequence=3 is written for a text, 32766 is not. A compute without a
// format gets one that follows from its expression: "[general]" for amount * 2, "[shortdate]
// [time]" for day. A button spells out defaultpicture, originalsize and suppresseventprocessing
// even as no, and writes enabled in quotes once it holds an expression.
TEST(WrittenText, OfTextsAndFields) {
    const WrittenCase cases[] = {
        {uR"(text(band=detail text="" x="1" y="2" width="3" height="4"))",
         R"(text(band=detail x="1" y="2" height="4" width="3" text=""))"},
        {uR"(text(band=header text="~tname" x="1" y="2" width="3" height="4" accent="2" alignment="1" color="255"
            font.face="Arial" font.height="-10" font.width="3" blur="1" height.autosize=yes
            height.hasminheight=yes focusrectangle=yes tabsequence=3 enabled="0" html.valueishtml="1"
            html.appendedhtml="<b>" html.link="a" html.linkargs="x=~"amount~" | y='name'"
            html.linktarget="t" pointer="hand.cur" background.mode="2" background.gradient.focus="3"))",
         R"(text(pointer="hand.cur" height.autosize=yes height.hasminheight=yes band=header font.face="Arial" font.height="-10"
            font.width="3" blur="1" background.mode="2" background.gradient.focus="3" color="255" alignment="1"
            border="2" x="1" y="2" height="4" width="3" text="~tname" html.link="a" html.linkArgs="x=~"amount~" | y='name'" html.linkTarget="t" html.valueishtml="1" html.appendedhtml="<b>"
            focusrectangle=yes tabsequence=3 enabled="0"))"},
        {uR"(text(band=detail text="a" x="1" y="2" width="3" height="4" html.linktarget="t" tabsequence=32766))",
         R"(text(band=detail x="1" y="2" height="4" width="3" text="a"))"},
        {uR"(compute(band=detail expression="amount * 2" x="1" y="2" width="3" height="4" name=twice
            crosstab.repeat=yes lineremove=yes multiline=yes width.autosize=yes alignment="2" border="1"))",
         R"(compute(name=twice band=detail x="1" y="2" height="4" width="3" format="[general]"
            expression="amount * 2" alignment="2" border="1" crosstab.repeat=yes multiline=yes lineremove=yes
            width.autosize=yes))"},
        {uR"(compute(band=detail expression="day" x="1" y="2" width="3" height="4"))",
         R"(compute(band=detail x="1" y="2" height="4" width="3" format="[shortdate] [time]" expression="day"
            crosstab.repeat=no))"},
        {uR"(bitmap(band=detail filename="a~~b.png" x="1" y="2" width="3" height="4" stretch="1" border="2"
            transparentcolor="5" invert="1" rotation="90" page="2" originalsize=yes html.linktarget="t"
            blur="1"))",
         R"(bitmap(band=detail blur="1" filename="a~~b.png" x="1" y="2" height="4" width="3" stretch="1"
            border="2" transparentcolor="5" invert="1" rotation="90" page="2" html.linkTarget="t" originalsize=yes))"},
        {uR"(button(band=detail text="Go" action="4" x="1" y="2" width="3" height="4" enabled=no border="2"
            vtextalign="1" htextalign="2" filename="f" color="7" defaultpicture=yes suppresseventprocessing=yes
            transparentcolor="1" rotation="1" page="1" tabsequence=9))",
         R"(button(band=detail filename="f" action="4" vtextalign="1" htextalign="2" x="1" y="2" height="4"
            width="3" color="7" text="Go" defaultpicture=yes originalsize=no suppresseventprocessing=yes
            enabled=no transparentcolor="1" rotation="1" page="1" tabsequence=9))"},
        {uR"(button(band=detail x="1" y="2" width="3" height="4" enabled="1~tamount"))",
         R"(button(band=detail x="1" y="2" height="4" width="3" defaultpicture=no originalsize=no
            suppresseventprocessing=no enabled="1~tamount"))"},
    };
    for (const auto& test : cases)
        expectWritten(test);
}

// A column gets its style from the attributes alone.
TEST(WrittenText, NamesEveryEditStyle) {
    // Takes the count from the variant, so a style added there is tested without a change here. It
    // relies on the flags of RFEditStyle being single bits without gaps, one for each alternative:
    // number 0 gives 1, number 3 gives 8.
    for (size_t number = 0; number < std::variant_size_v<RFEditStyleSettings>; ++number) {
        const ObjectTest report(uR"(column(band=detail id=2 x="1" y="2" width="3" height="4"))");
        // The cast is unchecked and holds because the text read above is a column. The reference
        // reaches into the object that the report owns, so a change to it shows in the next
        // report.written().
        RFColumnEdit& edit = static_cast<RFColumnGob&>(report.object()).edit;
        // Replaces the style that the reader chose for a column without any edit attributes. The
        // usual settings must still be written with at least one attribute that names their style,
        // or the second reading would fall back to that first choice.
        edit = RFColumnEdit::usual(RFEditStyle(1u << number));
        const ObjectTest again(ShrFromUtf8(report.written()));
        ASSERT_TRUE(again) << report.written();
        // Compares which style it is, not its settings. Those are covered by the test of columns
        // in every edit style.
        EXPECT_EQ(static_cast<RFColumnGob&>(again.object()).edit.number(), edit.number()) << report.written();
    }
}

// The shared beginning and end of all columns written here.
std::string column(std::string editing, std::string id = "2", std::string name = "amount") {
    // The text for editing goes between the format and the criteria, which is where the writer
    // puts it. The name, the band and the format aren't in the given texts of the test below: they
    // are what a column with id=2 gets when it leaves them out.
    return "column(name=" + name + " band=detail id=" + id +
           R"( x="1" y="2" height="4" width="3" format="[general]" )" + editing +
           R"( criteria.required=no criteria.override_edit=no crosstab.repeat=no tabsequence=0))";
}

// Each style writes its full set of switches, also those that are off, so giving one attribute
// yields a long text. Values may change on the way: edit.limit=40000 is cut to 32000,
// ink.transparency=300 becomes 44, which is 300 less 256, and ddlb.autocompletemode=yes becomes
// none. Old spellings are replaced, as checkbox.3d by checkbox.threed and ddlb.autofill by
// ddlb.autocompletemode. A ddrf.lines=40000 is left out altogether, while 7 is kept.
TEST(WrittenText, OfColumnsInEveryEditStyle) {
    // Left open at the end: the attributes of the case and the closing bracket are added in the
    // loop. Without any, as in the first case, the column gets the edit style.
    const std::u16string place = uR"(column(id=2 x="1" y="2" width="3" height="4" )";
    // Some attributes depend on others. edit.validatecode=yes brings edit.codetable=yes with it.
    // spinincr and spinrange are written only with editmask.spin=yes, and the ddcal colors only
    // with ddcalendar=yes. When attributes of two styles meet, as edit.limit=3 and
    // editmask.spinincr=5 in the last case, one style wins and nothing of the other is written:
    // here it is editmask, even though its spinincr is then dropped for want of spin.
    struct {
        std::u16string_view given;
        std::string written;
    } cases[] = {
        {u"", R"(edit.autohscroll=no edit.autoselect=yes edit.autovscroll=no edit.case=any edit.codetable=no
            edit.displayonly=no edit.hscrollbar=no edit.imemode=0 edit.limit=0 edit.password=no
            edit.vscrollbar=no edit.validatecode=no edit.nilisnull=no edit.required=no edit.useellipsis=no)"},
        {uR"(edit.validatecode=yes edit.format="0.0" edit.focusrectangle=no edit.autohscroll=yes
            edit.autoselect=no edit.autovscroll=yes edit.case=Upper edit.displayonly=yes edit.hscrollbar=yes
            edit.imemode=2 edit.limit=40000 edit.password=yes edit.vscrollbar=yes edit.nilisnull=yes
            edit.required=yes edit.useellipsis=yes)",
         R"(edit.format="0.0" edit.focusrectangle=no edit.autohscroll=yes edit.autoselect=no
            edit.autovscroll=yes edit.case=upper edit.codetable=yes edit.displayonly=yes edit.hscrollbar=yes
            edit.imemode=2 edit.limit=32000 edit.password=yes edit.vscrollbar=yes edit.validatecode=yes
            edit.nilisnull=yes edit.required=yes edit.useellipsis=yes)"},
        {uR"(ddlb.allowedit=yes ddlb.validation=yes ddlb.autofill=suggestappend ddlb.autohscroll=yes
            ddlb.imemode=1 ddlb.limit=5 ddlb.showlist=yes ddlb.sorted=yes ddlb.useasborder=yes
            ddlb.vscrollbar=yes ddlb.case=lower ddlb.nilisnull=yes ddlb.required=yes)",
         R"(ddlb.allowedit=yes ddlb.validation=yes ddlb.autocompletemode=suggestappend ddlb.autohscroll=yes
            ddlb.imemode=1 ddlb.limit=5 ddlb.showlist=yes ddlb.sorted=yes ddlb.useasborder=yes
            ddlb.vscrollbar=yes ddlb.case=lower ddlb.nilisnull=yes ddlb.required=yes)"},
        {u"ddlb.limit=0 ddlb.autocompletemode=yes",
         R"(ddlb.allowedit=no ddlb.validation=no ddlb.autocompletemode=none ddlb.autohscroll=no ddlb.imemode=0
            ddlb.limit=0 ddlb.showlist=no ddlb.sorted=no ddlb.useasborder=no ddlb.vscrollbar=no ddlb.case=any
            ddlb.nilisnull=no ddlb.required=no)"},
        {uR"(checkbox.text="a~~b" checkbox.on="1" checkbox.off="" checkbox.other="" checkbox.3d=yes
            checkbox.lefttext=yes checkbox.scale=no)",
         R"(checkbox.lefttext=yes checkbox.scale=no checkbox.threed=yes checkbox.text="a~~b" checkbox.on="1"
            checkbox.off="" checkbox.other="")"},
        {u"radiobuttons.columns=3 radiobuttons.lefttext=yes radiobuttons.scale=no radiobuttons.threed=yes",
         "radiobuttons.columns=3 radiobuttons.lefttext=yes radiobuttons.scale=no radiobuttons.threed=yes "},
        {u"radiobuttons.scale=yes",
         R"(radiobuttons.columns=1 radiobuttons.lefttext=no radiobuttons.scale=yes radiobuttons.threed=no)"},
        {uR"(ddrf.name=Child ddrf.displaycolumn="two words" ddrf.datacolumn=id ddrf.lines=40000)",
         R"(ddrf.allowedit=no ddrf.validation=no ddrf.autohscroll=no ddrf.autoretrieve=yes ddrf.useasborder=yes
            ddrf.autocompletemode=none ddrf.case=any ddrf.datacolumn=id ddrf.displaycolumn="two words"
            ddrf.hscrollbar=no ddrf.hsplitscroll=no ddrf.imemode=0 ddrf.limit=0 ddrf.name=child
            ddrf.nilisnull=no ddrf.percentwidth=100 ddrf.required=no ddrf.showlist=no ddrf.vscrollbar=no)"},
        {uR"(ddrf.name=c ddrf.displaycolumn=a ddrf.datacolumn=b ddrf.lines=7 ddrf.allowedit=yes
            ddrf.validation=yes ddrf.autohscroll=yes ddrf.autoretrieve=no ddrf.useasborder=no
            ddrf.autocompletemode=append ddrf.case=upper ddrf.hscrollbar=yes ddrf.hsplitscroll=yes
            ddrf.imemode=3 ddrf.limit=4 ddrf.nilisnull=yes ddrf.percentwidth=200 ddrf.required=yes
            ddrf.showlist=yes ddrf.vscrollbar=yes)",
         R"(ddrf.allowedit=yes ddrf.validation=yes ddrf.autohscroll=yes ddrf.autoretrieve=no ddrf.useasborder=no
            ddrf.autocompletemode=append ddrf.case=upper ddrf.datacolumn=b ddrf.displaycolumn=a
            ddrf.hscrollbar=yes ddrf.hsplitscroll=yes ddrf.imemode=3 ddrf.limit=4 ddrf.name=c ddrf.nilisnull=yes
            ddrf.percentwidth=200 ddrf.lines=7 ddrf.required=yes ddrf.showlist=yes ddrf.vscrollbar=yes)"},
        {uR"(editmask.mask="###" editmask.spinincr=5 editmask.spinrange="0~~9")",
         R"(editmask.focusrectangle=yes editmask.autoskip=no editmask.required=no editmask.readonly=no
            editmask.codetable=no editmask.ddcalendar=no editmask.spin=no editmask.useformat=no
            editmask.mask="###" editmask.imemode=0 editmask.useellipsis=no)"},
        {uR"(editmask.spin=yes editmask.spinincr=5 editmask.spinrange="0~~9" editmask.focusrectangle=no
            editmask.autoskip=yes editmask.required=yes editmask.readonly=yes editmask.codetable=yes
            editmask.useformat=yes editmask.imemode=1 editmask.useellipsis=yes)",
         R"(editmask.focusrectangle=no editmask.autoskip=yes editmask.required=yes editmask.readonly=yes
            editmask.codetable=yes editmask.ddcalendar=no editmask.spin=yes editmask.useformat=yes
            editmask.spinincr=5 editmask.spinrange="0~~9" editmask.imemode=1 editmask.useellipsis=yes)"},
        {uR"(editmask.ddcalendar=yes editmask.ddcal_alignright=yes editmask.ddcal_textcolor=1
            editmask.ddcal_backcolor=2 editmask.ddcal_titletextcolor=3 editmask.ddcal_titlebackcolor=4
            editmask.ddcal_trailingtextcolor=134217745)",
         R"(editmask.focusrectangle=yes editmask.autoskip=no editmask.required=no editmask.readonly=no
            editmask.codetable=no editmask.ddcalendar=yes editmask.ddcal_alignright=yes
            editmask.ddcal_textcolor=1 editmask.ddcal_backcolor=2 editmask.ddcal_titletextcolor=3
            editmask.ddcal_titlebackcolor=4 editmask.spin=no editmask.useformat=no editmask.imemode=0
            editmask.useellipsis=no)"},
        {uR"(inkedit.factoid="F~~" inkedit.insertastext=no inkedit.usemouseforinput=yes
            inkedit.recognitiontimer=7 inkedit.inkmode=2 inkedit.focusrectangle=no inkedit.limit=9
            inkedit.status=4 inkedit.autohscroll=yes ink.transparency=300 ink.antialiased=no ink.color=1
            ink.width=2 ink.height=3 ink.pentip=4 ink.fittocurve=yes)",
         R"(inkedit.focusrectangle=no inkedit.autoselect=yes inkedit.displayonly=no inkedit.hscrollbar=no
            inkedit.imemode=0 inkedit.limit=9 inkedit.vscrollbar=no inkedit.nilisnull=no inkedit.required=no
            inkedit.Factoid="F~~" inkedit.usemouseforinput=yes inkedit.insertastext=no
            inkedit.recognitiontimer=7 inkedit.inkmode=2 inkedit.autohscroll=yes inkedit.autovscroll=no inkedit.case=any inkedit.editbar=no
            inkedit.zoomfactor=1 ink.ignorepressure=no ink.fittocurve=yes
            ink.antialiased=no ink.color=1 ink.width=2 ink.height=3 ink.pentip=4 ink.transparency=44
            ink.rasteroperation=0)"},
        {u"richedit.required=yes richedit.focusrectangle=no richedit.autoselect=no richedit.limit=3",
         R"(richedit.focusrectangle=no richedit.autohscroll=no richedit.autoselect=no richedit.autovscroll=no
            richedit.displayonly=no richedit.hscrollbar=no richedit.limit=3 richedit.vscrollbar=no
            richedit.nilisnull=no richedit.required=yes)"},
        // Only some attributes of two styles go together.
        {u"edit.limit=3 editmask.spinincr=5",
         R"(editmask.focusrectangle=yes editmask.autoskip=no editmask.required=no editmask.readonly=no
            editmask.codetable=no editmask.ddcalendar=no editmask.spin=no editmask.useformat=no
            editmask.imemode=0 editmask.useellipsis=no)"},
    };
    for (const auto& test : cases) {
        // Needs a variable of its own, because WrittenCase holds only a view of the given text.
        // The string has to live until expectWritten returns.
        std::u16string given = place + std::u16string(test.given) + u")";
        expectWritten({given, column(test.written)});
    }
}

// Gives a column nearly everything outside its edit style, so column() can't build the expected
// text: its name, band, format and tab order are fixed. The given name=other wins over the name
// that would come from the id, and row_in_detail is read without an error but not written.
TEST(WrittenText, OfEverythingElseAboutColumns) {
    // The defaults of the edit style. The only edit attribute given is edit.name, which is written
    // in front of them.
    std::string edit =
        R"(edit.autohscroll=no edit.autoselect=yes edit.autovscroll=no edit.case=any edit.codetable=no
            edit.displayonly=no edit.hscrollbar=no edit.imemode=0 edit.limit=0 edit.password=no
            edit.vscrollbar=no edit.validatecode=no edit.nilisnull=no edit.required=no edit.useellipsis=no)";
    expectWritten(
        {uR"(column(band=footer id=1 name=other row_in_detail=2 x="1" y="2" width="3" height="4" color="5"
            border="6" alignment="2" format="@@" protect="1" tabsequence=20 bitmapname=yes accelerator="~""
            edit.name="e" criteria.required=yes criteria.override_edit=yes crosstab.repeat=yes multiline=yes
            righttoleft=1 height.autosize=yes html.link="l" font.weight="700" tooltip.tip="t" blur="3"
            background.color="1" accessiblename="n"))",
         R"(column(name=other righttoleft=1 height.autosize=yes band=footer id=1 x="1" y="2" height="4"
            width="3" color="5" border="6" alignment="2" format="@@" protect="1" bitmapname=yes accelerator="~""
            html.link="l" edit.name="e" )" +
             edit +
             R"( criteria.required=yes criteria.override_edit=yes crosstab.repeat=yes multiline=yes background.color="1" blur="3"
            tooltip.tip="t" font.weight="700" tabsequence=20 accessiblename="n"))"});
}

} // namespace
