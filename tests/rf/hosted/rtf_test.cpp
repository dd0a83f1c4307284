/*
 * Checks how RTF is read into CVRichText, written back, shown in a QTextDocument and laid out in
 * pixels. Most tests feed a short RTF string to cvReadRtfFile or cvReadRtf and look at the blocks
 * and runs, or at the plain text. The editing tests read with CVRtfUse::edit, fill a
 * QTextDocument, change a word through a cursor and go back through cvTextOfDocument and
 * cvWriteRtf, so that what the editor doesn't show must survive the trip. The layout tests compare
 * field rectangles, heights or drawn pixels, at 96 pixels and 1440 twips to the inch, so 15 twips
 * are one pixel. The tests share helper functions but no state, and some of them run perl, unrtf
 * or xmllint.
 */
#define QT_NO_KEYWORDS // "slots" is a member of our interfaces
#include "platform/draw/painter_device.h"
#include "platform/draw/text/glyphs.h"
#include "platform/richtext/layout.h"
#include "platform/richtext/qt_document.h"
#include "platform/richtext/rtf.h"
#include "runtime/database/dialects/sql_writer.h"
#include "tests/rf/hosted/hosted.h"

#include <QFontInfo>
#include <QTextTable>

namespace {

// In the expected strings paragraphs and table rows are parted by \r\n and cells by a tab, and no
// break follows the last paragraph.
std::string plain(std::string_view rtf) {
    return ShrToUtf8(cvReadRtfFile(rtf).plainText());
}

// Numbers of lists and footnotes, signs of symbol fonts and the text of shapes count as words
// here, while hidden text, headers, document information and unknown destinations marked with \*
// do not.
TEST(Rtf, IsReadAsItsWords) {
    const std::pair<std::string, std::string> kCases[] = {
        {R"({\rtf1 a\par b\line c\tab d\par})", "a\r\nb\r\nc\td"},
        {R"({\rtf1 \{\\\}\~x})", "{\\}\u00A0x"},
        {R"({\rtf1\ansi caf\'e9 \'80})", "café €"},
        {R"({\rtf1\ansicpg1251 \'c4\'e0})", "Да"},
        {R"({\rtf1{\fonttbl{\f0 A;}{\f1\fcharset128 B;}}\f1\'93\'fa\'96\'7b\f0\'e9})", "日本é"},
        {R"({\rtf1\u937?{\uc2\u8364\'80\'80x}\u-10179?\u-8704?})", "Ω€x😀"},
        {R"({\rtf1{\info{\title T}}{\*\unknown u}{\header h\par}{\v hidden}seen})", "seen"},
        {R"({\rtf1{\field{\*\fldinst INCLUDETEXT "/etc/passwd"}{\fldrslt kept}}})", "kept"},
        {R"({\rtf1{\fonttbl{\f0 A;}{\f1\fcharset2 Wingdings;}{\f2\fcharset2 Symbol;}}{\f1\'a8 \u-3844 ?\'22}\'e9{\f2 a}b})",
         "☐ ✓✂éαb"},
        {R"({\rtf1{\fonttbl{\f0 A;}{\f1\fcharset2 Our Script;}}{\f1 With love \'e9}})", "With love é"},
        {R"({\rtf1{\field{\*\fldinst SYMBOL 168 \\f "Wingdings" \\s 12}{\fldrslt\fs24}} a})", "☐ a"},
        {R"({\rtf1{\field{\*\fldinst{FORMCHECKBOX }{\*\formfield{\fftype1\ffres25\ffdefres0}}}{\fldrslt }} a})", "☐ a"},
        {R"({\rtf1{\field{\*\fldinst{FORMCHECKBOX }{\*\formfield{\fftype1\ffres1\ffdefres0}}}{\fldrslt}} a})", "☒ a"},
        {R"({\rtf1\trowd\cellx900\cellx1800\intbl a\cell b\cell\row\pard c})", "a\tb\r\nc"},
        {R"({\rtf1{\*\pn\pnlvlbody}a\par b\par\pard{\listtext\'b7\tab}c\par})", "1.\ta\r\n2.\tb\r\n•\tc"},
        {R"({\rtf1{\*\x\bin2 }}}after})", "after"},
        {R"({\rtf1 cut {\b short)", "cut short"},
        {R"({\rtf1 pay {\deleted 900}{\revised 100}})", "pay 100"},
        {R"({\rtf1 Dear{\shp{\*\shpinst\shpwr2{\sp{\sn shapeType}{\sv 202}}{\shptxt\pard Ann\par Ayr}}{\shprslt old}} all\par})",
         "Ann\r\nAyr\r\nDear all"},
        {R"({\rtf1\trowd\cellx900\cellx1800\intbl a{\shp{\*\shpinst{\shptxt\pard x\par}}}\cell b\cell\row})", "x a\tb"},
        {R"({\rtf1 a{\super\chftn{\*\footnote\chftn\pard b}} c\par d{\*\footnote e}\par})", "a1 c\r\nd\r\n1 b\r\ne"},
        {R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc1\levelstartat4{\leveltext\'03(\'00);}}{\listlevel\levelnfc4)"
         R"({\leveltext\'03\'00.\'01;}}\listid7}}{\*\listoverridetable{\listoverride\listid7\ls2}}\ls2 a\par\ilvl1 b\par c\par)"
         R"(\ilvl0 d\par\ilvl1 e\par})",
         "(IV)\ta\r\nIV.a\tb\r\nIV.b\tc\r\n(V)\td\r\nV.a\te"},
        {R"({\rtf1{\fonttbl{\f0 A;}{\f1\fcharset2 Wingdings;}}{\*\listtable{\list{\listlevel\levelnfc23{\leveltext\'01\u-3928 ?;})"
         R"({\levelnumbers;}\f1}\listid7}}{\*\listoverridetable{\listoverride\listid7\ls2}}\ls2 a\par\pard{\pntext\f1\'a8\tab}b\par})",
         "☐\ta\r\n☐\tb"},
        {R"({\rtf1{\caps caf\'e9} b})", "CAFÉ b"},
        {R"({\rtf1 a\zwnj b})", "a\u200Cb"},
        {R"({\rtf1\ansi café \'e9})", "café é"},
        {"{\\rtf1\\ansicpg1251 \xC4\xE0}", "Да"},
        {R"({\rtf1\ansicpg1251{\fonttbl{\f0\fcharset0 A;}{\f1 B;}}\f0\'e9\f1\'e9})", "éй"},
        {R"({\rtf1{\field{\*\fldinst SYMBOL 168 \\f Wingdings}{\*\fldinst  \\h}}a})", "☐a"},
        {"no {\\b rtf}\nat all", "no {\\b rtf}\r\nat all"},
        {"{\\rtf1 a" + std::string(100000, '{') + "b", "a"},
    };
    // The message is cut to 90 bytes because the last case has 100000 open braces. That case also
    // shows that deep nesting ends the reading and keeps the words before it.
    for (const auto& [rtf, words] : kCases)
        EXPECT_EQ(plain(rtf), words) << rtf.substr(0, 90);
}

// A face that isn't installed is replaced by another one. The editor's document and the painter
// must come to the same replacement, or text would change its look when it is opened for editing.
TEST(Rtf, IsWrittenInTheFacesThatItIsShownIn) {
    for (const char16_t* face : {u"Calibri", u"Cambria", u"Consolas", u"Liberation Serif"}) {
        // QFontInfo tells the family that was really found, while QFont::family would give back
        // the name that was asked for and hide a difference.
        const QFont shown = CVGlyphs::of(CVFont({.face = face})).font(), written = cvToQt({.face = face}, 96).font();
        EXPECT_EQ(QFontInfo(written).family(), QFontInfo(shown).family());
    }
}

// A run can carry two looks, and the direction in force picks one: words after \rtlch such as \ab
// and \afs belong to text from the right, and those after \ltrch to text from the left.
TEST(Rtf, KeepsTheLooksOfBothDirectionsAndSectionsThatGoOn) {
    const CVRichText text =
        cvReadRtfFile(R"({\rtf1\rtlch\ab\afs40\ltrch\fs20 a{\rtlch b}\sect\sectd\sbknone c\sect d})");
    // The letter a stands under \ltrch, so the bold of \ab is not its own, and its size is 20 half
    // points from \fs20. The letter b stands under \rtlch and takes bold and the 40 of \afs40.
    EXPECT_FALSE(text.blocks[0].paragraph.runs[0].format.styles.has(CVTextStyle::bold));
    EXPECT_TRUE(text.blocks[0].paragraph.runs.back().format.styles.has(CVTextStyle::bold));
    EXPECT_EQ(text.blocks[0].paragraph.runs[0].format.halfPoints, 20);
    EXPECT_EQ(text.blocks[0].paragraph.runs.back().format.halfPoints, 40);
    // \sbknone lets the section go on upon the same page. The section of d names no such thing
    // behind its \sect, so its paragraph starts a page.
    EXPECT_FALSE(text.blocks[1].paragraph.format.startsPage);
    EXPECT_TRUE(text.blocks[2].paragraph.format.startsPage);
}

// The size and styles of a run under \rtlch come from \afs and \ab. When they are changed, the
// writer must put them where a reader of that direction looks, or the old look or a default one
// would come back.
TEST(Rtf, WordsFromTheRightTakeTheLookThatTheyAreGiven) {
    CVRichText text = cvReadRtf(uR"({\rtf1{\fonttbl{\f0 Arial;}}\pard{\ltrch\rtlch\afs40\ab b}\par})", CVRtfPart::body,
                                CVRtfUse::edit);
    CVParagraph& paragraph = text.blocks[0].paragraph;
    EXPECT_EQ(paragraph.runs[0].format.halfPoints, 40);
    paragraph.runs[0].format.halfPoints = 30;
    paragraph.runs[0].format.styles = CVTextStyle::italic;
    paragraph.place.end = 0; // it is written anew
    // The trip through the writer and reader must give exactly italic and 30 half points, so the
    // bold that was there before may not linger.
    const CVRichText read = cvReadRtfFile(cvWriteRtf(text));
    EXPECT_EQ(read.blocks[0].paragraph.runs[0].format.halfPoints, 30);
    EXPECT_EQ(read.blocks[0].paragraph.runs[0].format.styles, CVTextStyle::italic);
}

// In Shift JIS a letter may have two bytes, and the second can be in the range of plain ASCII.
// Some writers escape the first byte alone, so the reader must join \'83 with the plain letter
// behind it.
TEST(Rtf, JapaneseIsReadWhereOtherProgramsWriteHalfALetterPlain) {
    const std::string rtf = R"({\rtf1{\fonttbl{\f0\fcharset128 \'83S\'83V;}}\f0 \'83e\'83X\'83g\'83\\ a})";
    // Bytes and UTF-16 text come in by different functions, and both must join the pairs.
    for (const CVRichText& text : {cvReadRtfFile(rtf), cvReadRtf(ShrFromUtf8(rtf))}) {
        EXPECT_EQ(ShrToUtf8(text.plainText()), "テストソ a");
        EXPECT_EQ(ShrToUtf8(text.blocks[0].paragraph.runs[0].format.face), "ゴシ");
    }
}

// The digit 3 comes after both \super and \sub in the same group. The later word replaces the
// earlier one, so the styles equal subscript alone.
TEST(Rtf, LettersAreRaisedOrLoweredAndNeverBoth) {
    const CVRichText text = cvReadRtfFile(R"({\rtf1 x\super 2\sub 3})");
    EXPECT_EQ(text.blocks[0].paragraph.runs.back().format.styles, CVTextStyle::subscript);
}

// Style 20 says nothing of size or alignment, so \fs36 and \qc come down to the paragraph from
// style 0 through \sbasedon0.
TEST(Rtf, StylesHaveWhatThoseSayThatTheyAreBasedOn) {
    const CVRichText text =
        cvReadRtfFile(R"({\rtf1{\stylesheet{\s0\fs36\qc Normal;}{\s20\sbasedon0\b Head;}}\pard\plain\s20\i a})");
    const CVParagraph& paragraph = text.blocks[0].paragraph;
    EXPECT_EQ(paragraph.format.alignment, CVAlignment::center);
    EXPECT_EQ(paragraph.runs[0].format.halfPoints, 36);
    // The \b of style 20 isn't applied on top, since the paragraph names \i and no \b. Bold added
    // from the style would make text bold that its writer shows as plain.
    EXPECT_EQ(paragraph.runs[0].format.styles, CVTextStyle::italic); // a paragraph repeats what its own style says
}

// A field without a shown value still has a look, given by the words in its empty \fldrslt group.
// The value that is filled in later needs it.
TEST(Rtf, FieldsKeepTheLookOfTheirEmptyText) {
    const CVRichText text = cvReadRtfFile(R"({\rtf1{\fonttbl{\f0 Arial;}{\f1 Courier;}}\f0 a)"
                                          R"({\field{\*\fldinst MERGEFIELD n}{\fldrslt{\f1\fs60\b }}}b})");
    // The same must hold as read and after one trip through the writer.
    for (const CVRichText& read : {text, cvReadRtfFile(cvWriteRtf(text))}) {
        const std::vector<CVRichRun>& runs = read.blocks[0].paragraph.runs;
        // The runs are a, the field and b. The field's own run has to be there although its text
        // is empty.
        ASSERT_EQ(runs.size(), 3U);
        EXPECT_EQ(runs[1].format, (CVRichFormat{.face = u"Courier", .halfPoints = 60, .styles = CVTextStyle::bold}));
        // The look of the field ends with its group, so b looks like a again.
        EXPECT_EQ(runs[2].format, runs[0].format);
    }
}

TEST(Rtf, WordsThatRunAgainstTheirParagraphKeepTheirOrder) {
    // Every word is a field that is named by its place in the text; the answer has them from the left.
    const auto order = [](bool isRightToLeft, std::initializer_list<std::u16string> words) {
        // One block with an empty paragraph, to which the runs are added.
        CVRichText text{{{}}};
        CVParagraph& paragraph = text.blocks[0].paragraph;
        paragraph.format.isRightToLeft = isRightToLeft;
        for (char16_t name = u'1'; const std::u16string& word : words)
            paragraph.runs.insert(paragraph.runs.end(), {{word, {}, {name++}}, {u" ", {}}});
        // The width of 900 is meant to hold all the words in one line. In several lines, sorting
        // by the left edge alone would mix them.
        const CVRichLayout layout(text, {.width = 900});
        std::vector<CVRichLayout::FieldPlace> places = layout.fieldPlaces();
        // Sorting by the left edge turns the places into the order that the eye sees, whatever
        // order the layout returns them in.
        std::ranges::sort(places, {}, [](const auto& place) { return place.rect.left; });
        std::string names;
        for (const auto& place : places)
            names += ShrToUtf8(place.name);
        return names;
    };
    // Read from the right it is word 1, then the pair Ann Lee, which keeps its own order from the
    // left, then word 4. From the left that gives 4, 2, 3, 1.
    EXPECT_EQ(order(true, {u"שלום", u"Ann", u"Lee", u"עולם"}), "4231");
    // The two Hebrew words change places with each other, while the Latin words around them stay
    // where they are.
    EXPECT_EQ(order(false, {u"Dear", u"שרה", u"לוי", u"again"}), "1324");
    // A number between two Hebrew words belongs to their stretch, so 2, 3 and 4 are turned round
    // as a whole. The digits within the number still run from the left.
    EXPECT_EQ(order(false, {u"at", u"הרצל", u"12", u"חיפה", u"now"}), "14325");
}

// Needs perl with the module RTF::Writer. The script makes a heading, a paragraph of two looks and
// a row of a table, and its file is read through the output of cat.
TEST(Rtf, OfAnotherWriterIsRead) {
    const Folder folder;
    folder.write("write.pl", R"(use RTF::Writer; my $rtf = RTF::Writer->new_to_file("other.rtf");
        $rtf->prolog(title => "T", fonts => ["Times", "Courier New"], colors => [undef, [255, 0, 0]]);
        $rtf->number_pages; $rtf->paragraph(\'\qc\fs40\b', "Caf\x{e9} {1}");
        $rtf->paragraph("plain ", [\'\f1\cf1\i', "\x{3a9}mega"]);
        $rtf->row(RTF::Writer::TableRowDecl->new(widths => [1500, 1900]), "left", "right"); $rtf->close;)");
    const CVRichText text = cvReadRtfFile(outputOf(folder, "perl write.pl && cat other.rtf"));
    // Just the start is compared, so what the writer may add at the end doesn't matter.
    EXPECT_THAT(ShrToUtf8(text.plainText()), testing::StartsWith("Café {1}\r\nplain Ωmega\r\nleft\tright"));
    EXPECT_EQ(text.blocks[0].paragraph.format.alignment, CVAlignment::center);
    EXPECT_EQ(text.blocks[0].paragraph.runs[0].format.halfPoints, 40);
    // The last run of the second paragraph is the word in \f1\cf1\i: the second font and the
    // second colour of the lists that the script gives to prolog.
    const CVRichFormat omega = text.blocks[1].paragraph.runs.back().format;
    EXPECT_TRUE(omega.face == u"Courier New" && omega.color == cvRgb(255, 0, 0) && omega.styles == CVTextStyle::italic);
    // The second cell is 1900 wide. The difference of the two right edges is taken because the
    // edges themselves depend on where the writer lets the row begin.
    EXPECT_EQ(text.blocks[2].cells[1].right - text.blocks[2].cells[0].right, 1900);
}

// A document with many kinds of content at once: indents, spacing, a tab stop, styles, a field, a
// line break, a table whose two rows differ in gap and left edge, a page break, a picture and a
// numbered list. Whatever is added here is also tested by the trips through writer, editor, unrtf
// and HTML that use it.
std::string everything() {
    // A blue picture of 4 by 2 pixels, made anew so that no file is needed. In the document it is
    // to be shown at 600 by 300 twips, which is 40 by 20 pixels.
    const std::vector<std::byte> png = CVPictureDevice({4, 2}, 96, cvRgb(0, 0, 255)).picture().png();
    // The colour table begins with an empty entry, so \cf1 is the red after it. \sl360 with
    // \slmult1 is one and a half lines, as 240 stands for one.
    return R"({\rtf1{\fonttbl{\f0\froman Times;}}{\colortbl;\red255\green0\blue0;}\qj\li300\fi-100\sa120\sl360\slmult1\tqr\tx3000 )"
           R"(plain {\b bold}{\i\cf1\fs30 red}{\super 2}\tab{\field{\*\fldinst MERGEFIELD who}{\fldrslt x}}\line \'e9\par\pard)"
           R"(\trowd\trgaph60\clbrdrt\brdrs\clcbpat1\cellx900\cellx2000\intbl a\par a2\cell b\cell\row)"
           R"(\trowd\trgaph90\trleft200\cellx900\cellx2000\intbl c\cell d\cell\row\pard\pagebb)"
           R"({\pict\pngblip\picwgoal600\pichgoal300 )" +
           ShrToUtf8(ShrHexFromBytes({reinterpret_cast<const char*>(png.data()), png.size()})) +
           R"(}\par\pard{\*\pn\pnlvlbody}one\par two\par})";
}

TEST(Rtf, ThatWeWriteIsReadByAnother) {
    const Folder folder;
    // The sample is read first, so unrtf gets the words of our writer and not those of the sample.
    // Its option --nopict keeps it from storing the picture as a file.
    folder.write("ours.rtf", cvWriteRtf(cvReadRtfFile(everything())));
    EXPECT_THAT(
        outputOf(folder, "unrtf --html --nopict ours.rtf"),
        testing::AllOf(HasSubstr("<b>bold</b>"), HasSubstr("#ff0000"), HasSubstr("&eacute;"), HasSubstr("<table")));
}

// Compares written RTF instead of the structures, so a difference in anything that the writer puts
// out is found in one string.
TEST(Rtf, LosesNothingInTheEditorsDocument) {
    const CVRichText text = cvReadRtfFile(everything());
    // Writing, reading and writing again must change nothing, or a document would drift a little
    // with every time it is saved.
    EXPECT_EQ(cvWriteRtf(cvReadRtfFile(cvWriteRtf(text))), cvWriteRtf(text));
    QTextDocument document;
    cvFillDocument(document, text, 96);
    // The same text must also come out when it has been through a QTextDocument, at the same 96
    // dots per inch both ways.
    EXPECT_EQ(cvWriteRtf(cvTextOfDocument(document, 96)), cvWriteRtf(text));
}

// The table inside the cell must come back in the very words it was read from, though both
// paragraphs next to it have changed.
TEST(Rtf, TablesInCellsStayWhileTheTextAroundThemIsEdited) {
    const std::string inner =
        R"(\pard\plain\intbl\itap2 a\nestcell b\nestcell{\*\nesttableprops\trowd\cellx900\cellx1800\nestrow})";
    // The group {\nonesttables\par} is meant for readers that know no tables in cells. Ours must
    // skip it, or a break would show up behind the inner table.
    const std::string rtf = R"({\rtf1\trowd\cellx4000\pard\plain\intbl before\par )" + inner +
                            R"({\nonesttables\par}\pard\plain\intbl after\cell\row\pard\plain end\par})";
    QTextDocument document;
    cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
    // The outer table comes first in the text, and QTextDocument keeps a paragraph of its own in
    // front of such a table. So "New " becomes a paragraph before the table and doesn't join
    // "before".
    QTextCursor(&document).insertText(QStringLiteral("New "));
    QTextCursor at = document.find(QStringLiteral("after"));
    at.insertText(QStringLiteral("behind"));
    const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
    EXPECT_THAT(written, HasSubstr(inner));
    // The old word must be gone, which it wouldn't be if the cell's former RTF were written beside
    // the new text.
    EXPECT_EQ(written.find("after"), written.npos);
    // In plain text the paragraphs and the inner table of a cell are joined by spaces, so the
    // outer cell fills one line.
    EXPECT_EQ(plain(written), "New \r\nbefore a\tb behind\r\nend");
}

// A dashed line is read as a plain one, both below a paragraph and under words, since the model
// asked here knows just that there is a line. The exact kind must still be in the RTF after an
// edit.
TEST(Rtf, LinesOfDashesAreLines) {
    const std::string rtf = R"({\rtf1\pard\plain\brdrb\brdrdashsm\brdrw10 {\uldash sign} here\par})";
    const CVRichText text = cvReadRtfFile(rtf);
    const CVParagraph& paragraph = text.blocks.at(0).paragraph;
    EXPECT_TRUE(paragraph.format.onPaper.has(CVParagraphBit::lineBelow));
    EXPECT_TRUE(paragraph.runs.at(0).format.styles.has(CVTextStyle::underlined));
    EXPECT_FALSE(paragraph.runs.at(1).format.styles.has(CVTextStyle::underlined));
    QTextDocument document;
    cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
    document.find(QStringLiteral("here")).insertText(QStringLiteral("there"));
    EXPECT_THAT(cvWriteRtf(cvTextOfDocument(document, 96)),
                testing::AllOf(HasSubstr("\\brdrdashsm"), HasSubstr("\\uldash")));
}

TEST(Rtf, CellsThatAreMergedDownwardsAreOneToWhoeverWritesInThem) {
    // The lower half of the merged cell. It has no words, but its \qr would be lost if the row
    // were written from what the editor shows.
    const std::string lower = R"(\trowd\clvmrg\cellx900\cellx1800\pard\plain\intbl\qr \cell)";
    const std::string rtf = R"({\rtf1\trowd\clvmgf\cellx900\cellx1800\pard\plain\intbl both\cell one\cell\row)" +
                            lower + R"(\pard\plain\intbl two\cell\row\pard\plain last\par})";
    QTextDocument document;
    cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
    QTextCursor at = document.find(QStringLiteral("both"));
    const QTextTable* table = at.currentTable();
    ASSERT_NE(table, nullptr);
    // For a place that a merged cell covers, Qt returns the cell itself, whose row is its first.
    // So row 0 as the answer for row 1 shows that the two are one.
    EXPECT_EQ(table->cellAt(1, 0).row(), 0);
    at.insertText(QStringLiteral("all"));
    const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
    // Writing in the merged cell changes the upper row alone, and the lower one keeps its own
    // words.
    EXPECT_THAT(written, HasSubstr(lower));
    // The lower half is read as an empty cell, hence the tab at the start of the second line.
    EXPECT_EQ(plain(written), "all\tone\r\n\ttwo\r\nlast");
}

// What the reader leaves out of the picture is listed in notDrawn, so that users can be told. A
// kind that is drawn, such as a box with text, gives no name.
TEST(Rtf, NamesWhatIsNotDrawn) {
    const auto shape = [](const std::string& type, const std::string& more) {
        // The first pair of braces closes \sv and \sp, and the last one closes \shpinst and \shp.
        // What is passed as more therefore stands inside \shpinst, where \shptxt belongs.
        return R"({\shp{\*\shpinst{\sp{\sn shapeType}{\sv )" + type + "}}" + more + "}}";
    };
    const std::pair<std::string, std::set<std::u16string>> kCases[] = {
        {shape("3", "") + "a", {u"an ellipse"}},
        {shape("20", "") + "a", {}},
        {shape("202", R"({\shptxt a box\par})"), {}},
        {R"({\header )" + shape("1", "") + "}a", {}}, // that is told of the header
        {R"(\sectd\pgbrdrt\brdrs\pgbrdrb\brdrs\pard a)", {u"a border of its pages"}},
        {R"(\viewbksp1{\*\background)" + shape("1", "") + "}a", {u"a ground of its pages"}},
        {R"({\*\moMath x}a)", {u"a formula"}}};
    for (const auto& [rtf, names] : kCases)
        EXPECT_EQ(cvReadRtfFile("{\\rtf1" + rtf + "}").notDrawn, names) << rtf;
}

// What is only drawn, and not edited, goes back with a corrected paragraph.
TEST(Rtf, LooksStayWhereAWordIsCorrected) {
    // Shading, a box, small caps and wider spacing of letters. The correction touches one word,
    // and all of these have to come back with the paragraph.
    const std::string paragraph = R"(\pard\plain\cbpat2\box\brdrs\brsp170\scaps\expnd3\expndtw17 )";
    const std::string others = R"(\sect\sectd\cols2\colsx566\sbknone)";
    const std::string rtf =
        R"({\rtf1\deftab709{\colortbl;\red1;\blue1;}\pard\plain first\par)" + others + paragraph + "Anne Reed\\par}";
    QTextDocument document;
    cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
    document.find(QStringLiteral("Anne")).insertText(QStringLiteral("Ann"));
    const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
    // The section's words must stay together as they were. Those of the paragraph are looked for
    // one at a time, as a corrected paragraph may have other words between them.
    EXPECT_THAT(written, HasSubstr(others));
    for (const char* word : {"\\cbpat2", "\\box\\brdrs\\brsp170", "\\scaps", "\\expndtw17", "Ann Reed"})
        EXPECT_THAT(written, HasSubstr(word));
}

// Signs of a symbol font are bytes that mean something in that font alone. They must come back as
// those bytes with their font, also when the paragraph around them is written again.
TEST(Rtf, SignsStayWhileTheTextAroundThemIsEdited) {
    // The same kind of sign as a field: 34 is 0x22, which is ✂ in Wingdings. The result group
    // holds a font and no text, so the sign has to come from the instruction.
    const std::string field = R"({\field{\*\fldinst SYMBOL 34 \\f "Wingdings"}{\fldrslt\f1}})";
    const std::string rtf =
        R"({\rtf1{\fonttbl{\f0 A;}{\f1\fcharset2 Wingdings;}}\pard\plain\f0 {\f1\'a8}{\f1\'d1} with )" + field +
        R"( Ann\par})";
    QTextDocument document;
    cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
    document.find(QStringLiteral("Ann")).insertText(QStringLiteral("Bob"));
    const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
    EXPECT_THAT(written, testing::AllOf(HasSubstr(R"({\f1\'a8})"), HasSubstr(R"({\f1\'d1})"), HasSubstr(field)));
    // The sign at \'d1 adds nothing to the plain text, which makes the check of the RTF above the
    // one that shows it is kept.
    EXPECT_EQ(plain(written), "☐ with ✂ Bob");
}

// The box here is merely the present value of a field. Were it also kept as a sign of its own, it
// would stay beside the name once the field is filled.
TEST(Rtf, ASignThatAFieldShowsIsNoneBesideIt) {
    QTextDocument document;
    cvFillDocument(document,
                   cvReadRtf(uR"({\rtf1{\fonttbl{\f0 A;}{\f1\fcharset2 Wingdings;}}\pard\plain\f0 )"
                             uR"({\field{\*\fldinst MERGEFIELD name}{\fldrslt {\f1\'a8}}} here\par})",
                             CVRtfPart::body, CVRtfUse::edit),
                   96);
    document.find(QStringLiteral("here")).insertText(QStringLiteral("there"));
    CVRichText written = cvReadRtfFile(cvWriteRtf(cvTextOfDocument(document, 96)));
    // The answer doesn't look at the run, so any field would get "Anna". The box must give way to
    // it.
    written.fillFields([](const CVRichRun&) { return CVRichText::FieldValue{u"Anna"}; });
    EXPECT_EQ(ShrToUtf8(written.plainText()), "Anna there");
}

// Copies the whole text and adds it at the end, by way of RTF as a clipboard would carry it. The
// signs must be known again in the copy.
TEST(Rtf, SignsAreCopiedAsWhatTheyShow) {
    QTextDocument document;
    cvFillDocument(document,
                   cvReadRtf(uR"({\rtf1{\fonttbl{\f0 A;}{\f1\fcharset2 Wingdings;}}\pard\plain\f0 )"
                             uR"({\f1\'a8}{\f1\'d1} we come\par})",
                             CVRtfPart::body, CVRtfUse::edit),
                   96);
    QTextCursor all(&document);
    all.select(QTextCursor::Document);
    const std::string copied = cvWriteRtf(cvExcerptOf(all, 96));
    // Moving without KeepAnchor drops the selection. Otherwise the copy would replace the text
    // instead of following it.
    all.movePosition(QTextCursor::End);
    cvInsertExcerpt(all, cvReadRtf(ShrFromUtf8(copied), CVRtfPart::body, CVRtfUse::edit), 96, CVShownFields::texts);
    // The excerpt is one paragraph and joins the line in which it is put, so there is no break
    // between the two halves.
    EXPECT_EQ(plain(cvWriteRtf(cvTextOfDocument(document, 96))), "☐ we come☐ we come") << copied;
}

// The box is written back as {\f1\'a8}, which relies on number 1 still being Wingdings. If the
// pasted font were given that number, the box would turn into a letter of DejaVu Serif.
TEST(Rtf, NewFontsTakeNoNumberOfAFontOfSigns) {
    QTextDocument document;
    cvFillDocument(
        document,
        cvReadRtf(uR"({\rtf1{\fonttbl{\f0 Arial;}{\f1\fcharset2 Wingdings;}}\pard\plain\f0 old\par {\f1\'a8} box\par})",
                  CVRtfPart::body, CVRtfUse::edit),
        96);
    // find leaves the word selected, so the paste replaces "old". The pasted text has its own \f0,
    // which is not the \f0 of the document.
    QTextCursor at = document.find(QStringLiteral("old"));
    cvInsertExcerpt(at,
                    cvReadRtf(uR"({\rtf1{\fonttbl{\f0 DejaVu Serif;}}\f0 pasted})", CVRtfPart::body, CVRtfUse::edit),
                    96, CVShownFields::texts);
    const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
    EXPECT_EQ(plain(written), "pasted\r\n☐ box") << written;
}

// The end of a section can stand in the group of the last words, in a group of its own after an
// empty paragraph, or bare behind \par. Each of these is tried with an edit in the first
// paragraph, in the last one of the section and in the first one of the next.
TEST(Rtf, SectionsStayWhereverTheyEnd) {
    const std::string section = R"(\sectd\landscape)", next = R"(\pard\plain {Next\par }{\b more\par })";
    for (const std::string end :
         {R"({last\sect })", R"({last\par }\pard\plain\ql {\insrsid5 \sect })", R"(last\par\sect)"})
        for (const QString& edited : {QStringLiteral("first"), QStringLiteral("last"), QStringLiteral("Next")}) {
            const std::string rtf = R"({\rtf1\pard\plain first\par\pard\plain )" + end + section + next + "}";
            QTextDocument document;
            cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
            document.find(edited).insertText(QStringLiteral("new"));
            const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
            // Between \sect and the words of the new section there may be spaces and at most one
            // closing brace. Anything else in between would mean that the section's look had been
            // moved or written twice.
            EXPECT_THAT(written, testing::ContainsRegex(R"(\\sect *\}?\\sectd\\landscape)")) << rtf;
            // In the first two forms \sect stands before the closing brace of its group. A
            // paragraph that is kept or replaced without its share of the group would leave the
            // braces uneven.
            EXPECT_EQ(std::ranges::count(written, '{'), std::ranges::count(written, '}')) << written;
            EXPECT_THAT(plain(written), testing::EndsWith("more")) << written;
            // A new section starts a page in the model as well. This must not be written as a page
            // break on top of the section.
            EXPECT_THAT(written, Not(HasSubstr("pagebb")));
        }
}

// A break belongs to the paragraph behind it. Dividing that paragraph must not give the break to
// both parts, and erasing it must hand the break on to what follows.
TEST(Rtf, BreaksStayOneWhenTheParagraphBehindThemIsDividedOrErased) {
    // Puts the given break between "first" and "next", hands the edit a cursor with "next"
    // selected, and returns the RTF that is then written.
    const auto edited = [](const std::string& breaks, const auto& edit) {
        const std::string rtf =
            R"({\rtf1\pard\plain first\par)" + breaks + R"(\pard\plain next\par\pard\plain last\par})";
        QTextDocument document;
        cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
        QTextCursor at = document.find(QStringLiteral("next"));
        edit(at);
        return cvWriteRtf(cvTextOfDocument(document, 96));
    };
    const auto divide = [](QTextCursor& at) {
        // Setting the position drops the selection, and the block is divided after two letters,
        // into "ne" and "xt".
        at.setPosition(at.selectionStart() + 2);
        at.insertBlock();
    };
    const auto erase = [](QTextCursor& at) {
        // The selection is widened by the end of the paragraph. Without this an empty paragraph
        // would stay, and "last" would not come directly behind the break.
        at.movePosition(QTextCursor::NextCharacter, QTextCursor::KeepAnchor);
        at.removeSelectedText();
    };
    const std::string section = R"(\sect\sectd\landscape\pard\plain)";
    // The whole end is compared: nothing of "next" is left, and the section stands once, right
    // before "last".
    EXPECT_THAT(edited(section, erase), testing::EndsWith(R"(first\par )" + section + R"({last}\par })"));
    EXPECT_THAT(edited(section, divide), testing::AllOf(HasSubstr(section), Not(HasSubstr("pagebb"))));
    const std::string page = edited(R"(\pard\plain\pagebb)", divide);
    // The first and the last place of the word are the same, so the second half has no page break
    // of its own.
    EXPECT_EQ(page.find("pagebb"), page.rfind("pagebb")) << page;
}

TEST(Rtf, CellsStayWhereParagraphsArePastedIntoThem) {
    const std::string rtf =
        R"({\rtf1\pard\plain moved\par between\par\trowd\cellx900\cellx1800\pard\plain\intbl one\cell two\cell\row\pard\plain last\par})";
    QTextDocument document;
    cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
    QTextCursor moved = document.find(QStringLiteral("moved"));
    // Takes the end of the paragraph along, so the excerpt is "moved" with its break and what it
    // is pasted before starts a new paragraph.
    moved.movePosition(QTextCursor::NextCharacter, QTextCursor::KeepAnchor);
    for (const QString& cell : {QStringLiteral("one"), QStringLiteral("two")}) {
        QTextCursor at = document.find(cell);
        // Puts the cursor before the word with nothing selected, so the cell keeps its text.
        at.setPosition(at.selectionStart());
        cvInsertExcerpt(at, cvExcerptOf(moved, 96), 96, CVShownFields::texts);
    }
    const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
    // Both cells still stand in one row. The two paragraphs within a cell show as "moved one",
    // joined by a space in plain text.
    EXPECT_EQ(plain(written), "moved\r\nbetween\r\nmoved one\tmoved two\r\nlast") << written;
}

TEST(Rtf, TablesInCellsAreCopiedWithTheTextAroundThem) {
    // One row of the inner table with a day and a number. The properties of such a row come after
    // its cells, in \nesttableprops.
    const auto row = [](const std::string& day) {
        return R"(\pard\plain\intbl\itap2 )" + day +
               R"(\nestcell 9\nestcell{\*\nesttableprops\trowd\cellx900\cellx1800\nestrow}{\nonesttables\par})";
    };
    const std::string rtf = R"({\rtf1\trowd\cellx4000\pard\plain\intbl before\par )" + row("Mon") + row("Tue") +
                            R"(\pard\plain\intbl after\cell\row\pard\plain end\par})";
    QTextDocument document;
    cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
    QTextCursor cell = document.find(QStringLiteral("before"));
    cell.setPosition(cell.selectionStart());
    // Selects from before the first word to behind the last one, all within the outer cell, so
    // that the inner table is copied as part of the text and the outer one is not.
    cell.setPosition(document.find(QStringLiteral("after")).selectionEnd(), QTextCursor::KeepAnchor);
    const std::string copied = cvWriteRtf(cvExcerptOf(cell, 96));
    // The selection is still in place, so the copy is put over its own original. If nothing is
    // lost on the way, the document reads as it did before.
    cvInsertExcerpt(cell, cvReadRtf(ShrFromUtf8(copied), CVRtfPart::body, CVRtfUse::edit), 96, CVShownFields::texts);
    const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
    EXPECT_EQ(plain(written), plain(rtf)) << copied << "\n" << written;
}

// The switches behind a field's name tell a word processor how to show the date and the letters.
// The editor has no use for them, but they must be in the file after an edit in the same
// paragraph.
TEST(Rtf, FieldsTellWordProcessorsHowToShowTheirValuesAfterAnEdit) {
    const std::string rtf =
        R"({\rtf1\pard\plain Due {\field{\*\fldinst { MERGEFIELD due \\@ "d MMMM" \\* Upper }}{\fldrslt {x}}}\par})";
    QTextDocument document;
    cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
    QTextCursor(&document).insertText(QStringLiteral("Q"));
    const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
    // The field is written again in a tidy form, with its name in quotes and the switches after
    // it. The doubled backslash is how RTF writes one.
    EXPECT_THAT(written, HasSubstr(R"(MERGEFIELD "due" \\@ "d MMMM" \\* Upper})"));
    // The first run is the text with the new Q, so the field is the second. Its name is read
    // without quotes or switches.
    EXPECT_EQ(cvReadRtfFile(written).blocks[0].paragraph.runs[1].field, u"due");
}

TEST(Rtf, FieldsKeepTheirLanguageAfterAnEdit) {
    // The language may be set for the whole line, for both the instruction and the result, or for
    // the instruction alone. In the last case the result has no language of its own, and the one
    // of the instruction counts.
    for (const std::string paragraph :
         {R"(\lang1036 Due {\field{\*\fldinst MERGEFIELD due}{\fldrslt x}})",
          R"(Due {\field{\*\fldinst {\lang1036 MERGEFIELD due}}{\fldrslt {\lang1036 x}}})",
          R"(Due {\field{\*\fldinst {\lang1036 MERGEFIELD due}}{\fldrslt x}})"}) {
        QTextDocument document;
        // The document's default is another language, so a field that lost its own would not pass
        // by chance.
        const std::string rtf = R"({\rtf1\deflang1031\pard\plain )" + paragraph + R"(\par})";
        cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
        QTextCursor(&document).insertText(QStringLiteral("k"));
        const std::string written = cvWriteRtf(cvTextOfDocument(document, 96));
        // Nothing stands behind the field but the end of the paragraph, so the last run is the
        // field itself.
        const CVRichRun field = cvReadRtfFile(written).blocks.at(0).paragraph.runs.back();
        EXPECT_EQ(field.field, u"due") << written;
        EXPECT_EQ(field.language, 1036) << written;
    }
}

// The numbers are those that the file shows in \listtext, and they must not be counted anew: 3.
// goes on after 1) and 4. goes on after a paragraph without a number. Spaces in front of a number
// are dropped.
TEST(Rtf, ListsKeepTheirNumbersInTheEditorsDocument) {
    const CVRichText text = cvReadRtfFile(
        R"({\rtf1{\listtext  1.\tab}a\par{\listtext  2.\tab}b\par{\listtext 1)\tab}c\par{\listtext 3.\tab}d\par)"
        R"( between\par{\listtext 4.\tab}e\par{\listtext 4.1\tab}f\par{\listtext (i)\tab}g\par)"
        R"({\listtext 2147483648.\tab}h\par{\listtext 99999999999.\tab}i\par})");
    // 2147483648 is one more than a signed 32-bit number can hold, and 99999999999 is far beyond
    // it. Both must come out as they stand and neither wrapped nor cut.
    EXPECT_EQ(ShrToUtf8(text.plainText()),
              "1.\ta\r\n2.\tb\r\n1)\tc\r\n3.\td\r\nbetween\r\n4.\te\r\n4.1\tf\r\n(i)\tg\r\n"
              "2147483648.\th\r\n99999999999.\ti");
    // An item whose number isn't a simple count must not be written as one with a bullet.
    EXPECT_THAT(cvWriteRtf(text), Not(HasSubstr("pnlvlblt")));
    QTextDocument document;
    cvFillDocument(document, text, 96);
    EXPECT_EQ(cvTextOfDocument(document, 96).plainText(), text.plainText());
}

// Names of fonts go into an attribute and words between tags, so both could carry signs that end
// them. The quotes and angle brackets are dropped from the font's name and written as entities in
// the text.
TEST(Rtf, BecomesHtmlThatItCannotBreakOutOf) {
    EXPECT_EQ(
        ShrToUtf8(cvReadRtfFile(R"({\rtf1{\fonttbl{\f0 x'"><;}}\qc{\b <a>&}\par})").html()),
        R"(<div ><p align="center" style="margin:0pt"><span style="font-family:'x'"><b>&lt;a&gt;&amp;</b></span></p></div>)");
    const Folder folder;
    // The HTML is kept well formed as XML too, with one div around it all, so xmllint can check
    // the nesting of the tags for the large sample.
    folder.write("all.xml", ShrToUtf8(cvReadRtfFile(everything()).html()));
    outputOf(folder, "xmllint --noout all.xml");
}

TEST(RichLayout, CellsHaveTheBordersThatTheyName) {
    // The cell names a line below it in colour 2, the blue, and none on the right. The left line
    // is named for the row by \trbrdrl and not for the cell, so it isn't expected.
    const std::string row = R"({\rtf1{\colortbl;\red255\green255\blue255;\blue200;}\trowd\trbrdrl\brdrs)"
                            R"(\clbrdrb\brdrw15\brdrs\brdrcf2\clbrdrr\brdrnone\cellx1440\intbl\cell\row)";
    const CVRichLayout one(cvReadRtfFile(row + "}"), {.width = 200});
    // The second row has a white ground and no borders. It must not cover the blue line that the
    // row above has at its lower edge.
    const CVRichLayout two(cvReadRtfFile(row + R"(\trowd\clcbpat1\cellx1440\intbl\cell\row})"), {.width = 200});
    CVPictureDevice drawn({120, 70}), expected({120, 70});
    two.draw(drawn, {10, 10}, 0, 70);
    // The height of the row alone tells where its last line of pixels is, so the test doesn't
    // depend on the size of the font. The 10 is the offset at which the table is drawn.
    const int bottom = 10 + one.height() - 1;
    expected.drawLine({10, bottom}, {107, bottom}, CVPen::solid(cvRgb(0, 0, 200)));
    EXPECT_TRUE(drawn.picture().png() == expected.picture().png());
}

// Also when somebody has written in it.
TEST(RichLayout, ALineUnderAHeadingHasItsColour) {
    // \brdrw20 is one and a third pixels and is to be drawn as a single one.
    const CVRichText text =
        cvReadRtfFile(R"({\rtf1{\colortbl;\red200;}\pard\brdrb\brdrs\brdrw20\brdrcf1\brsp80 \par})");
    QTextDocument document;
    cvFillDocument(document, text, 96);
    // The second text has been through the editor's document, which must keep both the line and
    // its colour.
    for (const CVRichText& one : {text, cvTextOfDocument(document, 96)}) {
        CVPictureDevice drawn({120, 70});
        CVRichLayout(one, {.width = 100}).draw(drawn, {10, 10}, 0, 70);
        const CVPicture picture = drawn.picture();
        int red = 0;
        // Counts red pixels in one column through the middle of the line. A count of 1 means that
        // it is one pixel thick and not drawn twice.
        for (int y = 0; y < 70; ++y)
            red += picture.pixel({50, y}) == cvRgb(200, 0, 0);
        EXPECT_EQ(red, 1);
    }
}

TEST(RichLayout, APictureHangsWhereTheWordProcessorPutItAndLinesGoBesideIt) {
    const std::vector<std::byte> png = CVPictureDevice({4, 2}, 96, cvRgb(0, 0, 255)).picture().png();
    const std::string picture = R"({\pict\pngblip )" +
                                ShrToUtf8(ShrHexFromBytes({reinterpret_cast<const char*>(png.data()), png.size()})) +
                                "}";
    // Its ground has the picture once more.
    const std::string rtf =
        R"({\rtf1{\shp{\*\shpinst\shpleft3000\shptop0\shpright4500\shpbottom1500{\sp{\sn pib}{\sv )" + picture +
        R"(}}{\sp{\sn fillBlip}{\sv )" + picture + "}}}}";
    // Draws at the origin, so the pixels that are looked at are the shape's own measures divided
    // by 15.
    const auto draw = [](const std::string& text) {
        CVPictureDevice drawn({300, 200});
        CVRichLayout(cvReadRtfFile(text), {.width = 300}).draw(drawn, {0, 0}, 0, 200);
        return drawn.picture();
    };
    const CVPicture one = draw(rtf + "Ann}");
    // The shape reaches from 3000 to 4500 twips across and from 0 to 1500 down, which is 200 to
    // 300 and 0 to 100 pixels. The points lie just outside and just inside these edges, so the
    // small picture must be stretched to fill the shape.
    EXPECT_EQ(one.pixel({199, 50}), kWhite);
    EXPECT_EQ(one.pixel({201, 1}), cvRgb(0, 0, 255));
    EXPECT_EQ(one.pixel({299, 99}), cvRgb(0, 0, 255));
    EXPECT_EQ(one.pixel({250, 101}), kWhite);
    // After a trip through the writer the drawing must be the same to the pixel.
    EXPECT_TRUE(draw(cvWriteRtf(cvReadRtfFile(rtf + "Ann}"))).png() == one.png());

    const auto heightOf = [](const std::string& text, int width) {
        return CVRichLayout(cvReadRtfFile(text), {.width = width}).height();
    };
    std::string words;
    for (int i = 0; i < 40; ++i)
        words += "words ";
    // Sixty letters are ten of the forty words, few enough to stay shorter than the picture.
    const std::string few = words.substr(0, 60) + "}";
    EXPECT_EQ(heightOf(rtf + few, 300), 100) << "the picture is higher than its text";
    // Beside the picture there is less room for the lines, so the same words need more of them
    // than they do across the full 300 pixels.
    EXPECT_GT(heightOf(rtf + words + "}", 300), heightOf("{\\rtf1 " + words + "}", 300));
}

// Old programs give each paragraph of a frame the same words for its position. Mill and York
// follow each other with equal ones, so they become one block, while "again" has the same frame
// but another paragraph before it and stays apart.
TEST(RichLayout, NeighboursInOneFrameOfOldProgramsHangTogether) {
    const std::u16string frame = u"\\pard\\phpg\\posx2000\\pvpg\\posy2500\\absw4000\\absh-1700 ";
    const CVRichText text = cvReadRtf(u"{\\rtf1\\margl1000\\margt1500" + frame +
                                      u"Mill\\par York\\par\\pard Dear\\par" + frame + u"again\\par}");
    ASSERT_EQ(text.blocks.size(), 3u);
    // The minus in \absh-1700 marks an exact height, and the size itself is taken as 1700.
    EXPECT_EQ(text.blocks[0].frame, (CVSize{4000, 1700}));
    EXPECT_EQ(text.plainText(), u"Mill\r\nYork\r\nDear\r\nagain");
    EXPECT_EQ(text.blocks[2].frameLook, text.blocks[0].frameLook) << "from the sheet, wherever its paragraph is";
}

// The tops of the fields of a letter whose pages are 1000 pixels high, in their order.
std::vector<int> topsIn(const std::u16string& rtf) {
    // There are no margins, and the paper of 9000 by 15000 twips is 600 by 1000 pixels, so places
    // on the page and in the layout can be compared directly.
    CVRichLayout layout(cvReadRtf(u"{\\rtf1\\margt0\\margb0\\margl0\\margr0\\paperw9000\\paperh15000 " + rtf + u"}"),
                        {.width = 600, .isOnPaper = true});
    // Comes before the places are asked for, so that the tops are those of the broken pages.
    layout.breakOverPages(1000, 1000);
    std::vector<int> tops;
    for (const CVRichLayout::FieldPlace& place : layout.fieldPlaces())
        tops.push_back(place.rect.top);
    return tops;
}

// A table that is short moves below the hanging box as a whole. One that is too long for this
// begins above the box and goes on below it, with no row beside the box.
TEST(RichLayout, ATableGoesOnBelowWhatHangsInIt) {
    const auto box = [](int top, int bottom) { // in pixels
        return u"{\\shp{\\*\\shpinst\\shpleft0\\shptop" + ShrFromUtf8(std::to_string(top * 15)) +
               u"\\shpright4500\\shpbottom" + ShrFromUtf8(std::to_string(bottom * 15)) +
               u"\\shpbypara\\shpwr2{\\sp{\\sn shapeType}{\\sv 202}}{\\shptxt Ann\\par}}}";
    };
    // \trrh-600 is an exact height of 40 pixels. Each row has one field, so the tops of the fields
    // are those of the rows.
    const std::u16string row =
        u"\\trowd\\trrh-600\\cellx4000\\pard\\intbl{\\field{\\*\\fldinst MERGEFIELD a}}\\cell\\row ";
    const auto rows = [&](int count) {
        std::u16string rows;
        for (int i = 0; i < count; ++i)
            rows += row;
        return rows;
    };
    // One row would fit above the box at 60, but the three stay together: the first is at 200 or
    // lower and the third 80 further down.
    const std::vector<int> together = topsIn(box(60, 200) + rows(3));
    EXPECT_GE(together[0], 200);
    EXPECT_EQ(together[2], together[0] + 80);
    const std::vector<int> apart = topsIn(box(400, 700) + rows(30));
    EXPECT_LT(apart[0], 40);
    // A row of 40 pixels must end before the box begins at 400 or start after it ends at 700.
    for (const int top : apart)
        EXPECT_TRUE(top + 40 < 400 || top > 700) << top;
}

// The shape comes in the midst of a paragraph whose \sb720 and \li500 are already set. Its text
// starts from the defaults, and the paragraph has its own format back afterwards.
TEST(RichLayout, AFrameKeepsNothingOfTheParagraphThatItHangsOn) {
    const CVRichText text =
        cvReadRtf(u"{\\rtf1\\pard\\sb720\\li500{\\shp{\\*\\shpinst{\\shptxt Ann\\par Ayr}}}Dear\\par}");
    ASSERT_GE(text.blocks.size(), 2u);
    EXPECT_EQ(text.blocks[0].paragraph.format, CVParagraphFormat());
    EXPECT_NE(text.blocks.back().paragraph.format, CVParagraphFormat());
}

TEST(RichLayout, ParagraphsOfOneStyleJoinWhenTheyAskForIt) {
    const std::string item = R"(\pard\plain\s1\sb720\sa720\contextualspace item\par)",
                      other = R"(\pard\plain\s2 other\par)";
    const auto heightOf = [](const std::string& rtf) {
        return CVRichLayout(cvReadRtfFile("{\\rtf1" + rtf + "}"), {.width = 300}).height();
    };
    // Space of 720 twips is 48 pixels. Between the two items it falls away, so what is left is 48
    // above the first and 48 below the second: 96 more than three plain lines.
    EXPECT_EQ(heightOf(item + item + other), heightOf(other + other + other) + 96);
    const std::string rtf = "{\\rtf1" + item + item + "}";
    QTextDocument document;
    cvFillDocument(document, cvReadRtf(ShrFromUtf8(rtf), CVRtfPart::body, CVRtfUse::edit), 96);
    // The editor knows no such joining, so the margin is set to 0 where the next paragraph has the
    // same style.
    EXPECT_EQ(QTextCursor(&document).blockFormat().bottomMargin(), 0);
    QTextCursor(&document).insertText(QStringLiteral("Q"));
    // The margin of 0 is for show. The file must keep \sa720, or the space would be gone as soon
    // as another style follows.
    EXPECT_THAT(cvWriteRtf(cvTextOfDocument(document, 96)),
                testing::ContainsRegex("contextualspace.*sb720.*sa720.*Qitem"));
}

TEST(RichLayout, NumbersOfItemsRunInTheDirectionOfTheirText) {
    const auto pictureOf = [](const std::string& number) {
        const CVRichLayout layout(cvReadRtfFile("{\\rtf1\\rtlpar\\li720\\fi-720" + number + "\\u1513 ?\\u1500 ?}"),
                                  {.width = 200});
        CVPictureDevice drawn({200, 40});
        layout.draw(drawn, {0, 0}, 0, 40);
        return drawn.picture().png();
    };
    // A number from \listtext must look just like one typed as text with a tab behind it, which
    // the layout puts in order together with the words.
    EXPECT_TRUE(pictureOf("{\\listtext 1.\\tab}") == pictureOf(" 1.\\tab "));
    QTextDocument document;
    cvFillDocument(document, cvReadRtfFile("{\\rtf1\\rtlpar\\li720 a}"), 96);
    // In a paragraph from the right, \li is the indent on the side where its lines begin, so 720
    // twips become a right margin of 48 pixels. On the way back they must become \li again.
    EXPECT_EQ(QTextCursor(&document).blockFormat().rightMargin(), 48);
    EXPECT_THAT(cvWriteRtf(cvTextOfDocument(document, 96)), HasSubstr("\\li720"));
}

// Where people sign, and between a name and its page.
TEST(RichLayout, FillsTheRoomOfATabAsItsStopSays) {
    // Counts the columns in which there is at least one dark pixel. A line across the tab fills
    // them all, while dots and dashes leave some empty.
    const auto widthOfInk = [](const std::string& tab) {
        const CVRichLayout text(cvReadRtfFile("{\\rtf1\\pard\\plain " + tab + "\\par}"), {.width = 400});
        CVPictureDevice drawn({400, 30});
        drawn.fillRect({0, 0, 400, 30}, kWhite);
        text.draw(drawn, {}, 0, 30);
        const QImage image = drawn.picture().qt();
        int columns = 0;
        for (int x = 0; x < image.width(); ++x)
            for (int y = 0; y < image.height(); ++y)
                if (qGray(image.pixel(x, y)) < 128) {
                    // One dark pixel is enough, and the break keeps a column from being counted
                    // twice.
                    ++columns;
                    break;
                }
        return columns;
    };
    // The stop at 3000 twips is 200 pixels from the left. Without a leader the tab is mere room
    // and leaves no ink.
    EXPECT_EQ(widthOfInk("\\tx3000\\tab"), 0);
    for (const char* line :
         {"\\tlul\\tx3000\\tab", "\\tlth\\tx3000\\tab", "\\tx3000\\ul\\tab", "\\tqr\\tlul\\tx3000\\tab"})
        EXPECT_NEAR(widthOfInk(line), 200, 2) << line;
    // How dense the dots and strokes are depends on the font, so the test asks merely that there
    // are clearly some.
    for (const char* signs :
         {"\\tldot\\tx3000\\tab", "\\tlmdot\\tx3000\\tab", "\\tlhyph\\tx3000\\tab", "\\tleq\\tx3000\\tab"})
        EXPECT_GT(widthOfInk(signs), 30) << signs;
}

// The rectangle of a field shows where the text behind the given words comes to stand, so each
// rule can be checked without looking at pixels.
TEST(RichLayout, PlacesByAlignmentIndentsAndTabs) {
    const auto placeOf = [](const std::string& before) {
        const CVRichLayout layout(
            cvReadRtfFile("{\\rtf1" + before + R"({\field{\*\fldinst MERGEFIELD f}{\fldrslt word}}})"), {.width = 300});
        return layout.fieldPlaces().at(0).rect;
    };
    EXPECT_EQ(placeOf("\\qr").right, 300);
    // In a centred line the room on both sides is the same, so left and right add up to the width.
    // One pixel is allowed for rounding.
    EXPECT_NEAR(placeOf("\\qc").left + placeOf("\\qc").right, 300, 1);
    EXPECT_EQ(placeOf("\\li720\\fi720").left, 96);
    // Without stops of its own a line has one at each 720 twips, which is 48 pixels.
    EXPECT_EQ(placeOf("\\tab").left, 48);
    EXPECT_EQ(placeOf("\\tqr\\tx2880\\tab").right, 192);
    // The first tab goes to the stop at 220, where the bullet stands, and the second one to 720.
    // So the text of the item begins at its indent of 48.
    EXPECT_EQ(placeOf("\\li720\\fi-720\\tx220\\tx720{\\listtext\\tab\\bullet\\tab}").left, 48);
    EXPECT_EQ(placeOf("\\sb720").top, 48);
    EXPECT_EQ(placeOf("\\trowd\\cellx1440\\cellx2880\\intbl\\cell ").left, 96);
    // In a row from the right the first cell is the rightmost, so its left edge is one cell of 96
    // pixels before the row's right end.
    EXPECT_EQ(placeOf("\\trowd\\rtlrow\\cellx1440\\cellx2880\\intbl ").left, 298 - 96);
    // In files of word processors \clpadt and \clpadl have changed places: the 240 of \clpadt is
    // the 16 pixels on the left, and the 480 of \clpadl is the 32 at the top.
    EXPECT_EQ(placeOf("\\trowd\\clpadt240\\clpadl480\\cellx1440\\intbl ").left, 16);
    EXPECT_EQ(placeOf("\\trowd\\clpadt240\\clpadl480\\cellx1440\\intbl ").top, 32);
    EXPECT_LT(placeOf("\\trowd\\cellx2880\\cellx9000\\intbl\\cell\\qr ").right, 300); // narrower than it says
    // Ninety letters without a space are wider than the line. The word must be broken within
    // itself, which puts the field lines further down and still inside the width.
    const CVRect behindLongWord = placeOf(" " + std::string(90, 'm') + " ");
    EXPECT_GT(behindLongWord.top, 60);
    EXPECT_LE(behindLongWord.right, 300);
}

} // namespace
