/*
 * Lays out the letters of a rich text report, one for a row, from the RTF texts of header, detail
 * and footer. A text is read once per band and kept with the instance, and a copy of it gets the
 * values of the row before it becomes a layout. On paper, the detail is also broken into pages,
 * around what hangs in from header and footer. Those pages later tell which header or footer a
 * page has, so the detail of a row must be laid out first. Paper and margins can come from the
 * document, and doubts about a text are gathered until somebody takes them.
 */
#include "rf/engine/render/layout/letters.h"

#include "platform/files.h"
#include "platform/printing/printers.h"
#include "platform/richtext/merge_rule.h"
#include "platform/richtext/rtf.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/layout/field_switches.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/letter_fields.h"
#include "rf/engine/render/layout/letter_words.h"
#include "rf/engine/render/layout/live_fields.h"
#include "rf/engine/render/paint/marks/letter_bars.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/picture_files.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/log.h"
#include "runtime/text/number_input.h"
#include "runtime/text/padding.h"
#include "runtime/text/text.h"
#include "runtime/text/written_language.h"

#include <map>
#include <set>

namespace {

constexpr double kUsualLineInches = 6.5;

// The RTF texts of the bands are read once and kept here.
struct ReadTexts {
    // The map leaves its entries in place when others are added, so a reference to an entry, and
    // the pointers in its fields, hold until that band's text is read anew.
    struct Entry {
        // A new entry has 0, so a band whose number is 0 gets the empty text without any reading.
        int64_t number = 0; // of the band's text
        CVRichText text;
        std::vector<const CVRichRun*> fields = {};  // in the text
        std::optional<CVRichText> onFirstPage = {}; // if the first page has another text
        bool isChecked = false;                     // for what the letters will not say
    };
    std::unordered_map<const RFBand*, Entry> byBand;
    // These stay for as long as the instance has its states, even after untold was emptied, so
    // that no doubt is logged or told twice.
    std::set<std::u16string> doubts;    // that were logged
    std::vector<std::u16string> untold; // of these, to whoever looks at the letters or prints them
};

void noteDoubt(RFInstance& instance, const std::u16string& doubt) {
    auto& texts = instance.states.of<ReadTexts>();
    if (!texts.doubts.insert(doubt).second)
        return;
    ShrLog(ShrLogSeverity::warning, doubt);
    texts.untold.push_back(doubt);
}

// Some word processors save only the name of a merge field, as in "<city>", when the field is inside a frame.
void warnOfBareNames(RFInstance& instance, std::u16string_view text) {
    for (size_t begin; (begin = text.find(u'<')) != text.npos;) {
        text.remove_prefix(begin + 1);
        // The name ends at the next bracket of either kind. In "a < b <city>", the first try gives
        // " b ", which ends at "<" and is passed over, and the second gives "city".
        const std::u16string_view name = text.substr(0, text.find_first_of(u"<>"));
        if (text.substr(name.size()).starts_with(u'>') && instance.columns->numberOf(name))
            noteDoubt(instance, u"The letter has <" + std::u16string(name) +
                                    u"> as a plain text, which every letter shows. Put the field there anew, outside "
                                    u"of any frame.");
    }
}

ReadTexts::Entry& readTextOf(RFInstance& instance, const RFBand& band) {
    ReadTexts::Entry& entry = instance.states.of<ReadTexts>().byBand[&band];
    if (entry.number == band.textNumber())
        return entry;
    const CVRtfUse use = band.kind == RFBandKind::header   ? CVRtfUse::showAsHeader
                         : band.kind == RFBandKind::footer ? CVRtfUse::showAsFooter
                                                           : CVRtfUse::show;
    // Replacing the whole entry also drops the old fields, the text of the first page and
    // isChecked, so a changed text is checked again. The pointers can be gathered only now that
    // the text is in its final place.
    entry = {.number = band.textNumber(), .text = cvReadRtf(band.text(), CVRtfPart::body, use)};
    cvForEachParagraph(std::as_const(entry.text.blocks), [&](const CVParagraph& paragraph) {
        for (const CVRichRun& run : paragraph.runs)
            if (!run.field.empty())
                entry.fields.push_back(&run);
    });
    // A detail never gets a text of its own for the first page.
    if (entry.text.page.isFirstOther && band.kind != RFBandKind::detail)
        entry.onFirstPage =
            cvReadRtf(band.text(), band.kind == RFBandKind::header ? CVRtfPart::firstHeader : CVRtfPart::firstFooter);
    return entry;
}

const CVRichText& textOf(RFInstance& instance, const RFBand& band) {
    return readTextOf(instance, band).text;
}

void warnOfUnknownFields(RFInstance& instance, CVRichText text) {
    // Here fillFields only serves to visit the fields. It changes the text, which is why this is a
    // copy and the answers are empty.
    text.fillFields([&](const CVRichRun& run) {
        const bool isLive = run.field.starts_with(kCVLiveField);
        const auto rule = isLive ? CVMergeRule::read(std::u16string_view(run.field).substr(1)) : std::nullopt;
        // A live field that reads as a merge rule is asked for the names within that rule, any
        // other live field for none, and an ordinary field for its own name.
        for (const std::u16string& name : rule     ? rule->fieldNames()
                                          : isLive ? std::vector<std::u16string>()
                                                   : std::vector{run.field})
            if (!rfLetterFieldNamed(instance, name) && instance.columns->numberOf(name) == 0)
                noteDoubt(instance, u"The letter has a field \"" + name +
                                        u"\", but the report has no column or object of that name.");
        return CVRichText::FieldValue();
    });
}

void noteDoubts(RFInstance& instance, const CVRichText& text) {
    if (text.lacksPictures)
        noteDoubt(instance, u"The letter has a picture or drawing that cannot be shown. It stays in the text.");
    for (const std::u16string& name : text.notDrawn)
        noteDoubt(instance, u"The letter has " + name +
                                u", which is not drawn. It stays in the text. A picture can take its place.");
    for (const std::u16string& sign : text.unknownSigns)
        noteDoubt(instance,
                  u"The letter has the sign " + sign +
                      u", which cannot be shown. It stays in the text. Another sign or a picture can take its "
                      u"place.");
    for (const std::u16string& rule : text.storedAnswers)
        noteDoubt(instance, u"The letter has a field " + rule +
                                u", which is not carried out: every letter says what is stored in the text. A computed "
                                u"field can take its place.");
    CVRichText ownWords = text; // word processors put the name into the field as well
    // Without this, a field that holds "<city>" as its present words would be taken for a bare
    // name.
    ownWords.fillFields([](const CVRichRun&) { return CVRichText::FieldValue(); });
    warnOfBareNames(instance, ownWords.plainText());
    warnOfUnknownFields(instance, text);
}

// Once somebody wants to see it, since objects may still be added before.
const ReadTexts::Entry& checkedTextOf(RFInstance& instance, const RFBand& band) {
    ReadTexts::Entry& entry = readTextOf(instance, band);
    // The flag is set before the check, which thus runs once for each reading of the text.
    if (std::exchange(entry.isChecked, true))
        return entry;
    noteDoubts(instance, entry.text);
    if (entry.onFirstPage)
        noteDoubts(instance, *entry.onFirstPage);
    for (const auto& part : entry.text.sectionParts)
        noteDoubts(instance, part->text);
    return entry;
}

// The margins of a letter are whole units of the report. Lines and pages are as long as in the document all the same,
// or else they would break elsewhere.
double exactLength(std::optional<int> sheet, std::optional<int> margin, std::optional<int> otherMargin, int32_t length,
                   double pixelsPerInch) {
    // A sheet without a size gives a negative length, which is far from that of the report, so the
    // latter is used.
    const int twips = sheet.value_or(0) - margin.value_or(kTwipsPerInch) - otherMargin.value_or(kTwipsPerInch);
    const double exact = twips * pixelsPerInch / kTwipsPerInch;
    // At 96 pixels per inch, a sheet of 12240 twips with margins of 1440 has lines of 624 pixels.
    // A report with 623 is within the 3 pixels of tolerance and gets 624, but one with 600 has
    // margins of its own and keeps them.
    return std::abs(exact - length) < pixelsPerInch / 32 ? exact : length;
}

// Control characters, frames and input fields are marked in windows only, not on paper.
CVRichLook lookOf(RFInstance& instance, int row) {
    const RFRichTextSettings& settings = instance.report->settings.richText;
    const RFView& view = instance.view;
    CVRichLook look = rfRichLook(instance);
    // The function holds a reference to the instance, which must outlive the look and whatever
    // keeps it.
    look.roomOf = [&instance, row](std::u16string_view name) { return rfLetterFieldRoom(instance, name, row); };
    look.width = view.width - (instance.units.isOnPaper() ? view.marginLeft : 2 * kLetterRim);
    // A view without a usable width gets the usual one. The rims are taken off again here, since
    // rfUsualLetterWidth includes them.
    if (look.width < 1)
        look.width = rfUsualLetterWidth(instance) - 2 * kLetterRim;
    if (instance.units.isOnPaper()) {
        // Header and footer, too, go by the page setup in the text of the detail.
        const CVPageSetup& page = textOf(instance, *instance.report->detail).page;
        look.width = int(std::lround(exactLength(page.width, page.left, page.right, look.width, look.pixelsPerInch)));
        look.isOnPaper = true;
        return look;
    }
    // A letter that is shown as a whole wraps its words whatever the settings say.
    look.wraps = settings.wrapsWords || view.isWhole;
    look.showsSpaces = settings.showsSpaces || settings.showsControlCharacters;
    look.showsTabs = settings.showsTabs || settings.showsControlCharacters;
    look.showsReturns = settings.showsReturns || settings.showsControlCharacters;
    look.framesPictures = settings.showsPictureFrames;
    if (settings.showsInputFields && !view.isWhole) // a report that is shown as a picture cannot be edited
        look.fieldGround = rfResolveColor(uint32_t(settings.inputFieldBackColor));
    return look;
}

// The whole file is kept as the text of the report, also what is not shown, so that editing the letter loses nothing.
bool loadInitialFile(RFRowframe& report) {
    const std::u16string name = report.settings.richText.initialFile;
    const std::optional<std::string> file =
        cvReadNamedFile(rfPictureFile(report.instance, report.ResolveResourceName(name)));
    // A file that cannot be read and one that is no RTF both leave the text empty. The message
    // below tells them apart by asking for the file first.
    const std::u16string text = file && cvIsRtfFile(*file) ? cvRtfWithoutSecondPictures(cvRtfOfFile(*file)) : u"";
    const CVRtfEnd end = cvEndOfRtf(text);
    if (end == CVRtfEnd::cutOff) {
        ShrLog(ShrLogSeverity::error, u"The initial file \"" + name +
                                          (!file          ? u"\" cannot be read."
                                           : text.empty() ? u"\" is no RTF: save it as such."
                                                          : u"\" was cut off, and its end is missing. Save or copy it "
                                                            u"there again."));
        // No band has been changed yet. The detail stays without a text, so rfLacksLetterText
        // still holds and a later call tries the file again.
        return false;
    }
    if (end == CVRtfEnd::beforeAnother)
        noteDoubt(report.instance, u"The file \"" + name +
                                       u"\" has another document behind the letter. It stays there, and no letter "
                                       u"shows it.");
    report.detail->setText(text);
    // Header and footer come from the same file, but a text that the report itself has for them
    // wins.
    for (const auto& [band, part] : {std::pair(report.headers.front().get(), CVRtfPart::header),
                                     std::pair(report.footer.get(), CVRtfPart::footer)})
        if (band->text().empty())
            band->setText(cvRtfOfPart(text, part));
    return true;
}

// For header and footer only: any band that is not a header counts as a footer here.
bool isPartOf(const RFBand& band, const CVSectionPart& part) {
    return part.text.part == (band.kind == RFBandKind::header ? CVRichPart::header : CVRichPart::footer);
}

// In these units a pixel is a twip, so that fromPixelsX and fromPixelsY turn the measures of a
// document into those of the report. They are a copy, and the instance keeps its own.
RFUnits unitsOfTwips(const RFInstance& instance) {
    RFUnits units = instance.units;
    units.isPrinting = true;
    units.zoom = 0;
    units.printerX = units.printerY = kTwipsPerInch;
    return units;
}

// A report that names no paper takes that of its RTF document.
void takePaper(RFRowframe& report) {
    constexpr int kLandscape = 1, kInReportUnits = 255;
    RFPrintSettings& print = report.settings.print;
    const CVPageSetup& page = textOf(report.instance, *report.detail).page;
    const int width = page.width.value_or(0), height = page.height.value_or(0);
    // Either setting is enough to keep the paper of the report. This also makes a second call
    // harmless once the first has set one of them.
    if (print.paperSize != 0 || print.orientation != 0)
        return;
    // The code is 0 when the size is not that of a known paper, and then the size itself is used
    // below.
    print.paperSize = int16_t(cvPaperCode({width, height}, kTwipsPerInch));
    print.orientation = page.isLandscape || width > height ? kLandscape : 0;
    if (print.paperSize != 0 || width == 0 || height == 0)
        return;
    const RFUnits units = unitsOfTwips(report.instance);
    print.paperSize = kInReportUnits;
    // Width and length are given as they are in the document, so a sheet of 10080 by 7200 twips
    // already lies on its side and must not be turned once more.
    print.orientation = 0;
    print.customPageWidth = units.fromPixelsX(width);
    print.customPageLength = units.fromPixelsY(height);
}

// A report without margins takes those of its RTF document. In a document, the header has a distance of its own from
// the edge of the sheet, and the text begins at the margin, or below a header that is taller than that.
void takeMargins(RFRowframe& report, bool isFile) {
    constexpr int kUsual = kTwipsPerInch; // what word processors take for a side that a document leaves open
    RFPrintSettings& print = report.settings.print;
    const CVRichText& text = textOf(report.instance, *report.detail);
    const CVPageSetup& page = text.page;
    // A file counts even if it names no margins, and its open sides become an inch each. A text
    // from elsewhere must name some. One margin that the report has set keeps all four as they
    // are.
    if (!(isFile || page.hasMargins()) || print.marginLeft != 0 || print.marginRight != 0 || print.marginTop != 0 ||
        print.marginBottom != 0)
        return;
    const RFUnits units = unitsOfTwips(report.instance);
    const auto marginWith = [&](RFBand& band, int margin, int edge) {
        // A band without a text of its own may still get one from a section of the document, and
        // then it needs its place.
        const bool isEmpty = band.text().empty() && std::ranges::none_of(text.sectionParts, [&](const auto& part) {
                                 return isPartOf(band, *part);
                             });
        // An empty band leaves the whole margin to the page. A header that begins at or below the
        // margin moves the page margin to where it begins.
        if (isEmpty || edge >= margin)
            return units.fromPixelsY(isEmpty ? margin : edge);
        // With a top margin of 1440 twips and a header at 720, the page margin becomes half an
        // inch and the band at least half an inch high. The text then begins at one inch, or lower
        // if the header grows.
        band.height = std::max(band.height, units.fromPixelsY(margin - edge));
        return units.fromPixelsY(edge);
    };
    print.marginLeft = units.fromPixelsX(page.left.value_or(kUsual));
    print.marginRight = units.fromPixelsX(page.right.value_or(kUsual));
    print.marginTop = marginWith(*report.headers.front(), page.top.value_or(kUsual), page.headerTop);
    print.marginBottom = marginWith(*report.footer, page.bottom.value_or(kUsual), page.footerBottom);
}

void fillFor(RFInstance& instance, CVRichText& text, int row) {
    text.fillFields([&](const CVRichRun& field) { return rfLetterFieldValue(instance, field, row); });
}

// The text is taken by value, since filling and marking change it and the one in ReadTexts must
// stay as it was read.
std::shared_ptr<CVRichLayout> filled(RFInstance& instance, CVRichText text, int row) {
    fillFor(instance, text, row);
    // Marking comes after filling, so that words are also found in the values of the row. Paper
    // never shows the marks.
    if (const RFMarks& marks = rfRendererOf(instance).marks; marks.rowOfWords == row && !instance.units.isOnPaper())
        rfMarkWords(text, marks.words);
    return std::make_shared<CVRichLayout>(std::move(text), lookOf(instance, row));
}

// What a header or footer lets hang into the pages, from the top of their text.
std::vector<CVHangingPicture> hangingInto(const CVRichLayout& text, int32_t top) {
    std::vector<CVHangingPicture> pictures = text.hanging();
    // A picture's place counts from the top of its own text, and top is where that text begins as
    // seen from the text of the page.
    for (CVHangingPicture& picture : pictures) {
        picture.top += top;
        picture.bottom += top;
    }
    return pictures;
}

void append(std::vector<CVHangingPicture>& pictures, const std::vector<CVHangingPicture>& others) {
    pictures.insert(pictures.end(), others.begin(), others.end());
}

// Where sections have headers and footers of their own.
struct PagesOfLetters {
    // Written by onPages when it lays out a detail, and read by pageNow for the header and footer
    // of the same row.
    std::unordered_map<int, std::vector<CVLetterPage>> byRow;
};

CVLetterPage pageNow(const RFInstance& instance, int row) {
    const auto number = size_t(rfPageOfLetter(instance, row)) - 1;
    const auto* known = instance.states.find<PagesOfLetters>();
    const auto pages = known ? known->byRow.find(row) : decltype(known->byRow.end())();
    // As long as the pages of the row are not known, the page counts as one of section 0, and as
    // its first if it is page 1. The empty iterator above is never compared, since known is asked
    // first.
    return known && pages != known->byRow.end() && number < pages->second.size() ? pages->second[number]
                                                                                 : CVLetterPage{0, number == 0};
}

// What a page has of a header or footer: that of its section, or of one before it.
const CVRichText& textOn(RFInstance& instance, const RFBand& band, const CVLetterPage& page) {
    const auto& parts = textOf(instance, *instance.report->detail).sectionParts;
    // The search runs from the back and takes the last part that fits. If sections 0 and 2 have a
    // header, a page of section 1 gets that of section 0. A text for a first page is not handed
    // on: it must belong to the very section.
    const auto last = [&](bool isOfFirstPage) {
        return std::find_if(parts.rbegin(), parts.rend(), [&](const auto& part) {
            return isPartOf(band, *part) && part->isOfFirstPage == isOfFirstPage &&
                   (isOfFirstPage ? part->section == page.section : part->section <= page.section);
        });
    };
    // A first page without such a text goes on to the ordinary one of its section or an earlier
    // section.
    if (const auto first = last(true); page.isFirst && first != parts.rend())
        return (*first)->text;
    if (const auto other = last(false); other != parts.rend())
        return (*other)->text;
    // No section has a part for this page, so the band's own text is shown, with its other first
    // page only at the start of the letter.
    const ReadTexts::Entry& own = readTextOf(instance, band);
    return page.isFirst && page.section == 0 && own.onFirstPage ? *own.onFirstPage : own.text;
}

// All pages have room for the highest header of a section.
int heightOnPages(RFInstance& instance, const RFBand& band, int row) {
    // The values are filled in before measuring, because a long one can take more lines. The
    // band's other text for the first page is left out here: onPages makes room for it in the
    // detail.
    int height = filled(instance, textOf(instance, band), row)->height();
    for (const auto& part : textOf(instance, *instance.report->detail).sectionParts)
        if (isPartOf(band, *part))
            height = std::max(height, filled(instance, part->text, row)->height());
    return height;
}

// Each page of a letter shows a part of the same lines.
struct LastLetter {
    struct Field {
        CVRichText::FieldValue value;
        CVRichLook::FieldRoom room;

        bool operator==(const Field&) const = default;
    };
    // All that the lines are compared by before they are used again. Whatever else comes to change
    // the layout must be added here, or a page would show old lines.
    struct Reason {
        int row = -1;
        int64_t text = 0;
        std::vector<Field> fields = {};
        int width = 0, roomOnFirst = 0, pageHeight = 0;
        double pixelsPerInch = 0, topOnSheet = 0;
        std::vector<CVHangingPicture> onFirstPage = {}, onSecondPage = {};

        bool operator==(const Reason&) const = default;
    } reason;
    // Only one letter is kept, so going back to another row lays that one out again.
    std::shared_ptr<CVRichLayout> text;
};

std::shared_ptr<CVRichLayout> lettersLines(RFInstance& instance, const CVRichLook& look, LastLetter::Reason reason) {
    const ReadTexts::Entry& read = readTextOf(instance, *instance.report->detail);
    reason.text = read.number;
    // The values are fetched even if the lines can be used again, since a changed value is noticed
    // only by comparing it.
    for (const CVRichRun* field : read.fields)
        reason.fields.push_back(
            {rfLetterFieldValue(instance, *field, reason.row), rfLetterFieldRoom(instance, field->field, reason.row)});
    auto& last = instance.states.of<LastLetter>();
    if (last.text && last.reason == reason)
        return last.text;
    CVRichText text = read.text;
    // The values are handed out by count, so fillFields must visit the fields in the order in
    // which readTextOf gathered them.
    text.fillFields([&, next = size_t(0)](const CVRichRun&) mutable { return reason.fields[next++].value; });
    auto lines = std::make_shared<CVRichLayout>(std::move(text), look);
    // The first page has its own room, because a taller header can push the letter down there.
    if (reason.pageHeight > 0)
        lines->breakOverPages(reason.roomOnFirst, reason.pageHeight);
    if (lines->hidesText())
        noteDoubt(instance,
                  u"The letter has a row of a table that is too low for its text, whose end is not seen. Make "
                  u"it higher.");
    // The reason is moved away only now, after the filling above has read its values.
    last = {std::move(reason), lines};
    return lines;
}

// A detail on paper. Its lines go around what hangs there from header and footer. On its first page, the letter begins
// lower when that page has a taller header than the others.
RFLetter onPages(RFInstance& instance, int row) {
    const RFRowframe& report = *instance.report;
    const RFBand &header = *report.headers.front(), &footer = *report.footer;
    const int32_t headerHeight = rfBandHeightInPixels(instance, header), pageHeight = instance.pages.pageHeight;
    RFLetter letter;
    CVRichLook look = lookOf(instance, row);
    if (report.settings.richText.hasHeaderFooter) {
        if (const ReadTexts::Entry& headers = readTextOf(instance, header); headers.onFirstPage) {
            letter.headerOfFirstPage = filled(instance, *headers.onFirstPage, row);
            // If the first page has a header of 120 pixels and the band is 80 high, the letter
            // begins 40 pixels lower, and its first page has 40 pixels less room.
            letter.corner.y = std::max(0, letter.headerOfFirstPage->height() - headerHeight);
        }
        // The lower edge of the footer, counted from the top of the page's text.
        const int32_t end = pageHeight + rfBandHeightInPixels(instance, footer);
        std::map<std::pair<int, bool>, std::vector<CVHangingPicture>> known;
        // Numbers are captured by value and the bands by reference to the report's own, so the
        // function does not need the locals of onPages. It is mutable because it remembers its
        // answers in known. Section and first page are enough as a key, as textOn asks for nothing
        // else.
        look.hangingOn = [=, &instance, &header, &footer](const CVLetterPage& page) mutable {
            const auto [place, isNew] = known.try_emplace({page.section, page.isFirst});
            if (!isNew)
                return place->second;
            const bool isFirst = page == CVLetterPage{0, true};
            const auto above = filled(instance, textOn(instance, header, page), row);
            const auto below = filled(instance, textOn(instance, footer, page), row);
            // The header lies above the text, hence the minus. With a band of 80 pixels, a picture
            // from 60 to 110 in the header of a later page reaches from -20 to 30 and takes 30
            // pixels from the lines.
            place->second = hangingInto(*above, -(isFirst ? std::max(headerHeight, above->height()) : headerHeight));
            // The footer's text stands at the bottom of its band. With a page of 900 pixels, a
            // band of 60 and a text of 50, it begins at 910.
            append(place->second, hangingInto(*below, end - below->height()));
            return place->second;
        };
    }
    look.topOnSheet = instance.view.marginTop + headerHeight;
    const CVRichText& text = textOf(instance, *report.detail);
    const CVPageSetup& page = text.page;
    // What rounding to units of the report took from the page. It is 0 if the report has a page
    // length of its own.
    look.spareHeight = exactLength(page.height, page.top, page.bottom, pageHeight, look.pixelsPerInch) - pageHeight;
    // Without header and footer, hangingOn is an empty function, and calling it would throw.
    const auto hangingOn = [&](const CVLetterPage& one) {
        return look.hangingOn ? look.hangingOn(one) : std::vector<CVHangingPicture>();
    };
    // The pictures of the first two pages of section 0 stand for those of header and footer when
    // the lines are compared.
    letter.text = lettersLines(instance, look,
                               {.row = row,
                                .width = look.width,
                                .roomOnFirst = std::max(pageHeight - letter.corner.y, 1),
                                .pageHeight = pageHeight,
                                .pixelsPerInch = look.pixelsPerInch,
                                .topOnSheet = *look.topOnSheet,
                                .onFirstPage = hangingOn({0, true}),
                                .onSecondPage = hangingOn({0, false})});
    // Only sections make pages differ in more than being the first, so other letters need no list.
    if (!text.sectionParts.empty())
        instance.states.of<PagesOfLetters>().byRow[row] = letter.text->pages();
    return letter;
}

bool dependsOnColumns(RFInstance& instance, const RFBand& band) {
    bool isSo = false;
    CVRichText(textOf(instance, band)).fillFields([&](const CVRichRun& run) {
        const std::u16string& name = run.field;
        const RFDataGob* field = rfLetterFieldNamed(instance, name);
        // An object counts if it is a column or can change its height. A name without an object
        // counts unless it is a live field that is no merge rule: such a field does not make the
        // rows differ.
        isSo |= field ? field->kind == RFObjectKind::column ||
                            field->options.hasAny({RFDataOption::multiline, RFDataOption::lineRemove})
                      : !name.starts_with(kCVLiveField) || CVMergeRule::read(name.substr(1)).has_value();
        return CVRichText::FieldValue();
    });
    return isSo;
}

} // namespace

// Reading the file gives the detail a text, which makes this false, so a file is read once.
bool rfLacksLetterText(const RFRowframe& report) {
    return report.instance.presentation == RFPresentation::richText && report.detail->text().empty() &&
           !report.settings.richText.initialFile.empty();
}

bool rfReadInitialFile(RFRowframe& report) {
    if (!rfLacksLetterText(report))
        return true;
    const bool isRead = loadInitialFile(report);
    // Paper and margins are settled even if the file could not be read.
    takePaper(report);
    takeMargins(report, true);
    return isRead;
}

void rfPrepareLetters(RFRowframe& report) {
    // The file comes first, because paper and margins are taken from the text that it brings. If
    // it was read just now, the two calls below find the settings made and leave them.
    rfReadInitialFile(report);
    takePaper(report);
    takeMargins(report, false);
    // The bands grow with their letters from here on, and the layout is marked as stale so that
    // the new heights are used.
    for (RFBand* band : {report.headers.front().get(), report.detail.get(), report.footer.get()})
        band->heightAutosize = true;
    report.instance.isLayoutStale = true;
}

bool rfHasLetterDoubts(RFInstance& instance) {
    if (instance.presentation != RFPresentation::richText)
        return false;
    const RFRowframe& report = *instance.report;
    // Checking a text puts its doubts into untold, so the answer is right only after all the bands
    // that are shown were checked.
    checkedTextOf(instance, *report.detail);
    if (report.settings.richText.hasHeaderFooter)
        for (const RFBand* band : {report.headers.front().get(), report.footer.get()})
            checkedTextOf(instance, *band);
    return !instance.states.of<ReadTexts>().untold.empty();
}

std::u16string rfTakeLetterDoubts(RFInstance& instance) {
    std::u16string doubts;
    if (!rfHasLetterDoubts(instance))
        return doubts;
    // The list is emptied as it is taken. As noteDoubt still knows these doubts, they do not come
    // back with the next look.
    for (const std::u16string& doubt : std::exchange(instance.states.of<ReadTexts>().untold, {}))
        doubts += (doubts.empty() ? u"" : u"\n\n") + doubt;
    return doubts;
}

RFLetter rfLayOutLetter(RFInstance& instance, const RFBand& band, int row) {
    const RFRowPass pass(*instance.columns);
    const bool isDetail = band.kind == RFBandKind::detail;
    // Without header and footer, these bands get an empty layout, so callers can use the text
    // without asking for null.
    if (!isDetail && !instance.report->settings.richText.hasHeaderFooter)
        return {std::make_shared<CVRichLayout>(CVRichText(), lookOf(instance, row)), {}};
    const ReadTexts::Entry& read = checkedTextOf(instance, band);
    // On paper, a header or footer goes by the page that is being printed, and the detail by all
    // pages of its row.
    if (instance.units.isOnPaper())
        return isDetail ? onPages(instance, row)
                        : RFLetter{filled(instance, textOn(instance, band, pageNow(instance, row)), row)};
    const auto* written = instance.states.find<RFLetterInHand>();
    // The other text of the first page is shown on page 1, unless the letter in hand is set to the
    // further pages of this very band.
    const bool isOther =
        read.onFirstPage && rfPageOfLetter(instance, row) == 1 && (!written || written->furtherPages != &band);
    RFLetter letter{filled(instance, isOther ? *read.onFirstPage : read.text, row)};
    // The bars of a header are above its text, so the text moves down by their height. A text
    // without height gets no rim, which lets an empty band vanish.
    letter.corner = {kLetterRim, (band.kind == RFBandKind::header ? rfLetterBarsHeight(band) : 0) +
                                     (letter.text->height() > 0 ? kLetterRim : 0)};
    return letter;
}

int32_t rfLetterBandHeight(RFInstance& instance, const RFBand& band, int row) {
    const bool hasHeaderFooter = instance.report->settings.richText.hasHeaderFooter;
    const bool isHeaderOnPaper = band.kind == RFBandKind::header && instance.units.isOnPaper();
    const auto bottomIn = [&](int shown) {
        // a taller header of the first page takes its additional height from the detail
        if (isHeaderOnPaper && hasHeaderFooter)
            return heightOnPages(instance, band, shown);
        const RFLetter letter = rfLayOutLetter(instance, band, shown);
        int height = letter.text->height();
        // In a window, a band grows until its pictures fit. One that the text runs through does
        // not count, and may reach beyond the band.
        if (!instance.units.isOnPaper()) // where nothing hangs into the next band
            for (const CVHangingPicture& picture : letter.text->hanging())
                height = std::max(height, picture.wrap == CVWrap::through ? 0 : int(picture.bottom));
        return letter.corner.y + height;
    };
    int32_t height = bottomIn(row);
    // On paper or as a whole, a detail is as high as its letter, but at least one pixel. In a
    // window it fills the page even if the letter is short.
    if (band.kind == RFBandKind::detail) // a window shows one letter at a time
        return std::max(height, instance.units.isOnPaper() || instance.view.isWhole ? 1 : instance.pages.pageHeight);
    // Header and footer are as high on all pages.
    const int rows = dependsOnColumns(instance, band) ? instance.columns->primary.rowCount() : 0;
    // Every row is laid out here, which takes long in a large report, so it is done only if the
    // values of the rows can change the height.
    for (int other = 0; other < rows; ++other)
        height = std::max(height, bottomIn(other));
    // The height of the band is a lower limit. takeMargins relies on it to keep the distance
    // between header and text.
    height = std::max(height, hasHeaderFooter ? instance.units.toPixelsY(band.height) : 0);
    // The bars of a footer are added here, since those of a header are already in the corner of
    // its letter.
    return height + (band.kind == RFBandKind::footer ? rfLetterBarsHeight(band) : 0);
}

bool rfShowsFirstPageText(RFInstance& instance, const RFBand& band) {
    return readTextOf(instance, band).onFirstPage.has_value();
}

// At 96 pixels per inch, this is 624 pixels and the two rims.
int32_t rfUsualLetterWidth(RFInstance& instance) {
    return int32_t(kUsualLineInches * rfRichLook(instance).pixelsPerInch) + 2 * kLetterRim;
}

bool rfLetterHasWords(RFInstance& instance, int row, std::u16string_view folded) {
    const RFRowPass pass(*instance.columns);
    const RFRowframe& report = *instance.report;
    return std::ranges::any_of(std::array{report.headers.front().get(), report.detail.get(), report.footer.get()},
                               [&](const RFBand* band) {
                                   const ReadTexts::Entry& read = readTextOf(instance, *band);
                                   // The marks go into a copy and are dropped, as only the answer
                                   // is needed. If the band has another text for the first page,
                                   // that one is searched.
                                   CVRichText text = read.onFirstPage ? *read.onFirstPage : read.text;
                                   fillFor(instance, text, row);
                                   return rfMarkWords(text, folded);
                               });
}

std::optional<RFFieldPlace> rfInputFieldPlace(RFInstance& instance, const RFGob& field, int row) {
    const RFLetter letter = rfLayOutLetter(instance, *field.band, row);
    std::optional<RFFieldPlace> found;
    const CVRichRun* run = nullptr;
    for (const CVRichLayout::FieldPlace& place : letter.text->fieldPlaces()) {
        // A field that runs over several lines has several places with the same run. The first
        // place that belongs to the field settles the run, and the same field further on in the
        // letter is passed over.
        if (run ? place.run != run : rfLetterFieldNamed(instance, place.name) != &field)
            continue;
        CVRect rect = place.rect.moved(letter.corner.x, letter.corner.y);
        rect.right = std::max(rect.right, rect.left + rect.height()); // an empty field must have a width to be clicked
        // The rectangle spans all lines of the field, while the font is that of its last place.
        found = {found ? found->rect.united(rect) : rect, place.font};
        run = place.run;
    }
    return found;
}
