/*
 * Finds out why a page looks wrong and logs it, keeping in the instance's Warned state what has
 * been told. Some functions receive a finding from the painting code, such as a cut text, and only
 * word and record it. Others walk the report's objects and compare their designed places with
 * band, label, column or paper. Sets remember single objects or bands, and flags remember matters
 * of the whole report. Several functions share the set of texts, so an object named by one of them
 * is not named again by another.
 */
#include "rf/engine/render/paint/marks/warnings.h"

#include "platform/draw/text/font.h"
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/faulty_expressions.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/render/layout/nested_width.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <map>
#include <set>

namespace {
// Addresses serve as keys only and are not followed. The set ofTexts also takes objects cut at a
// margin, a label or a low band, so one object does not collect several warnings about being cut.
struct Warned {
    std::set<const RFGob*> ofCharacters, ofPictures, ofNumbers, ofTexts, ofReports, ofCharts, ofDates;
    std::set<const RFBand*> ofBands;
    bool ofDefinition = false, ofSheetsAcross = false, ofLabels = false, ofColumns = false, ofColors = false,
         ofLetter = false;
};

void warn(const RFInstance& instance, const RFGob& object, const std::u16string& text) {
    ShrLog(ShrLogSeverity::warning, rfNameForAuthors(instance, object) + u": " + text);
}

// A band left out on purpose, or one that grows with its content, may have height 0. Background
// and foreground are exempt because they belong to the page, not to the run of bands.
bool lacksHeight(const RFBand& band) {
    const RFBandsLeftOut* const leftOut = band.instance.states.find<RFBandsLeftOut>();
    return band.height <= 0 && !(leftOut && leftOut->bands.contains(&band)) && !band.heightAutosize &&
           band.kind != RFBandKind::background && band.kind != RFBandKind::foreground;
}

// Of an object that shows something, which nobody sees then. Empty for others: a line may have no height.
std::u16string_view missingExtent(const RFGob& object) {
    using enum RFObjectKind;
    const bool showsSomething =
        object.kind == text || object.kind == column || object.kind == compute || object.kind == bitmap;
    if (!showsSomething || rfIsHiddenByDesign(object))
        return {};
    const auto& box = static_cast<const RFBoxGob&>(object);
    // Only a fixed 0 counts. An expression or a deferred value may still give the object an extent
    // when it is evaluated.
    const auto isNone = [](const RFProperty& extent) {
        return extent && extent->isConstant() && !extent->deferred && rfDesignedValue(extent) == 0;
    };
    // Height is looked at first, so an object with neither height nor width is told about its
    // height. A height that adjusts itself may start from 0.
    const bool isLow = isNone(box.height) && !object.flags.has(RFObjectFlag::heightAutosize);
    return isLow ? u"height" : isNone(box.width) ? u"width" : u"";
}

// True the first time.
bool isNew(const RFInstance& instance, std::set<const RFGob*>& told, const RFGob& object) {
    // Both the object and its first copy are recorded. If A is repeated as A2 and A3, A2 enters
    // itself and A and gives true; A3 enters itself, finds A there and gives false.
    if (!told.insert(&object).second)
        return false;
    const RFGob& first = rfFirstCopyOf(instance, object);
    return &first == &object || told.insert(&first).second;
}

// Searches every property that has an expression tree. The comparison is with capitals, and takes
// any function whose name ends in ACROSS.
bool countsSheetsAcross(RFRowframe& report) {
    bool counts = false;
    report.forEachProperty([&](RFProperty& property, const RFAttribute&) {
        if (property && property->tree)
            for (const std::u16string_view function : rfExprCollectReferences(*property->tree).functions)
                counts |= function.ends_with(u"ACROSS");
    });
    return counts;
}
} // namespace

void rfWarnOfMissingCharacter(RFInstance& instance, const RFGob& object, std::optional<char32_t> missing) {
    // Without a missing character the insertion is not reached, so a later real finding can still
    // be told.
    if (missing && instance.states.of<Warned>().ofCharacters.insert(&object).second)
        warn(instance, object,
             u"No installed font can show the character " + cvCharacterName(*missing) + u"; it is a box.");
}

void rfWarnOfMissingCharacterInLetter(RFInstance& instance, std::optional<char32_t> missing) {
    // The flag is set only when a character is missing, because && stops before the exchange
    // otherwise.
    if (missing && !std::exchange(instance.states.of<Warned>().ofLetter, true))
        ShrLog(ShrLogSeverity::warning, u"The letter has the character " + cvCharacterName(*missing) +
                                            u", which no installed font can show; it is a box.");
}

void rfWarnOfMissingPicture(RFInstance& instance, const RFGob& object, std::u16string_view file) {
    if (!instance.states.of<Warned>().ofPictures.insert(&object).second)
        return;
    // A name without a dot gives npos, which min turns into the length, so the ending is empty and
    // substr does not throw. "logo.SVG" gives ".svg" and counts as a drawing.
    const std::u16string ending = ShrLower(file.substr(std::min(file.rfind(u'.'), file.size())));
    const bool isDrawing = ending == u".svg" || ending == u".emf" || ending == u".wmf";
    warn(instance, object,
         u"The picture " + std::u16string(file) +
             (isDrawing ? u" is a drawing, which is not shown: save it as PNG." : u" is missing or cannot be read."));
}

void rfWarnOfUnprintedColor(RFInstance& instance, int row, const RFBand& band, const RFReportGob* hidingObject) {
    // Nothing is lost on the screen, nor in print when backgrounds are printed, unless an
    // enclosing object hides them.
    if (!instance.units.isPrinting || (!hidingObject && instance.report->settings.print.hasBackground))
        return;
    const CVBackground ground = rfReadBackground(instance, row, band.background);
    // White or no colour looks the same unprinted. The exchange stands last so that such a band
    // does not use up the one warning for the report.
    if (ground.hasNoColor || ground.color == kWhite || std::exchange(instance.states.of<Warned>().ofColors, true))
        return;
    ShrLog(ShrLogSeverity::warning,
           hidingObject
               ? hidingObject->dataObject + u": Inside another report its bands have no colours. They have them with "
                                            u"showbackground=yes of the object there and print.background=yes here."
               : u"The colours of the bands are on the screen only; print.background=yes prints them.");
}

void rfWarnOfCutReport(RFInstance& instance, const RFGob& object, std::u16string_view why) {
    if (instance.states.of<Warned>().ofReports.insert(&object).second)
        warn(instance, object, u"The nested report is cut: " + std::u16string(why));
}

void rfWarnOfCutChart(RFInstance& instance, const RFGob& object, std::u16string_view range) {
    if (instance.states.of<Warned>().ofCharts.insert(&object).second)
        warn(instance, object,
             u"An axis goes from " + std::u16string(range) + u", and what lies outside of that is cut off.");
}

void rfWarnOfDisorderedDates(RFInstance& instance, const RFGob& object) {
    if (instance.states.of<Warned>().ofDates.insert(&object).second)
        warn(instance, object, u"Its dates stand in no order, so lines lead back in time; category.sort=1 sorts them.");
}

void rfWarnOfNarrowField(RFInstance& instance, const RFGob& object, std::u16string_view number, bool isReadable) {
    // The warning names the first copy, so the author is led to the object that was defined and
    // not to one of its repetitions.
    if (isNew(instance, instance.states.of<Warned>().ofNumbers, object))
        warn(instance, rfFirstCopyOf(instance, object),
             u"It is too narrow for " + std::u16string(ShrTrim(number)) +
                 (isReadable ? u", which has smaller letters." : u"; ### stands in its place."));
}

void rfWarnOfCutText(RFInstance& instance, const RFGob& object, std::u16string_view text, std::u16string_view why) {
    // Once for all labels, whose copies have no names.
    const RFGob& defined = object.labelOriginal ? *object.labelOriginal : object;
    if (!isNew(instance, instance.states.of<Warned>().ofTexts, defined))
        return;
    constexpr size_t kMostShown = 60;
    // At most 60 code units of the text are quoted, enough to recognise it without filling the
    // log.
    std::u16string shown(ShrTrim(text).substr(0, kMostShown));
    // Blank characters of other kinds become plain spaces, which keeps the quotation even.
    std::ranges::replace_if(shown, ShrIsBlank, u' ');
    shown += text.size() > kMostShown ? u"..." : u"";
    warn(instance, defined, std::u16string(why) + u" for \"" + shown + u"\", which is cut.");
}

void rfWarnOfLowBand(RFInstance& instance, const RFGob& object, std::u16string_view text) {
    const RFBandKind band = object.band->kind;
    const bool isPage = band == RFBandKind::background || band == RFBandKind::foreground;
    // A band that is lower than its objects is told once.
    const auto* const box = dynamic_cast<const RFBoxGob*>(&object);
    // Applies to objects that are too low by design: y 80 plus height 30 is 110, more than a band
    // height of 100. The first such object records the band and goes on to warn; the next one in
    // that band returns. The insertion comes last, so an object that fits by design does not mark
    // its band. The sum is made in 64 bits so that large values cannot overflow.
    if (box && !isPage && !object.labelOriginal && !object.band->heightAutosize &&
        int64_t(rfDesignedValue(box->y)) + rfDesignedValue(box->height) > object.band->height &&
        !instance.states.of<Warned>().ofBands.insert(object.band).second)
        return;
    const std::u16string_view why = object.labelOriginal ? u"The label is too low"
                                    : isPage             ? u"The paper is too low"
                                                         : u"Its band is too low";
    // With a text the other function does the recording and quotes the text; without one the same
    // set is used here directly.
    if (!text.empty())
        rfWarnOfCutText(instance, object, text, why);
    else if (instance.states.of<Warned>().ofTexts.insert(&object).second)
        warn(instance, object, std::u16string(why) + u", so it is cut.");
}

void rfWarnOfDefinition(RFInstance& instance) {
    // The flag is set before the checks, so the whole walk happens once for an instance, whether
    // or not it finds anything.
    if (std::exchange(instance.states.of<Warned>().ofDefinition, true))
        return;
    for (const RFFaultyExpression& fault : rfFaultyExpressions(instance))
        ShrLog(ShrLogSeverity::warning, fault.text);
    // Nested reports and drop-down lists often do without headings.
    const bool isPart = instance.isNestedChild || instance.isDropDownChild;
    // Rich text has its letter to show, so having no objects does not make it empty.
    bool isEmpty = instance.presentation != RFPresentation::richText;
    // Objects are gathered by band first, so that a band without height gives one warning instead
    // of one for each object.
    std::map<const RFBand*, std::vector<const RFGob*>> lost;
    instance.report->forEachObject([&](RFGob& object) {
        isEmpty = false;
        const bool isCopy = object.flags.has(RFObjectFlag::labelCopy);
        const RFGob* const defined = object.labelOriginal;
        // A label copy that is hidden while its original is visible is reported under the
        // original. All copies share that entry, so many labels give one warning. Labels without
        // width are left to the check further down.
        if (defined && rfIsHiddenByDesign(object) && !rfIsHiddenByDesign(*defined) &&
            instance.report->settings.label.width > 0 && instance.states.of<Warned>().ofTexts.insert(defined).second)
            warn(instance, *defined, u"It lies beyond the edge of its label, and is not shown.");
        const bool isInLetter = instance.presentation == RFPresentation::richText; // whose text shows it
        // Copies are skipped because their original has the same extent and speaks for them.
        if (const std::u16string_view extent = isCopy || isInLetter ? u"" : missingExtent(object); !extent.empty())
            warn(instance, object, u"Its " + std::u16string(extent) + u" is 0, so it is not shown.");
        if (lacksHeight(*object.band) && !rfIsHiddenByDesign(object) && !isCopy && !isPart)
            lost[object.band].push_back(&object);
    });
    instance.report->forEachBand([&](const RFBand& band) {
        // Going through the bands, not the map, keeps the warnings in the order of that walk, as
        // the map is sorted by address. The lookup adds an empty list for a band with nothing
        // lost, which is passed over. With 3 objects the first is named and the text says that
        // none of the 3 is shown.
        if (const std::vector<const RFGob*>& objects = lost[&band]; !objects.empty())
            warn(instance, *objects.front(),
                 objects.size() == 1 ? u"Its band has no height, so it is not shown."
                                     : u"Its band has no height, so none of the " +
                                           ShrIntegerText(int64_t(objects.size())) + u" objects there is shown.");
    });
    if (instance.presentation == RFPresentation::label && instance.report->settings.label.width <= 0)
        ShrLog(ShrLogSeverity::warning, u"The labels have no width, so nothing is shown: rowframe(label.width=...).");
    if (isEmpty)
        ShrLog(ShrLogSeverity::warning, u"There is no object in any band, so nothing is shown.");
}

bool rfIsWiderThanMeant(RFInstance& instance) {
    // An expression that counts sheets across shows that the author of the report expects several,
    // so the width is then intended.
    return instance.layout->sheetsAcross() > 1 && !countsSheetsAcross(*instance.report);
}

void rfWarnOfSheetsAcross(RFInstance& instance) {
    // The width is tested before the flag is set, so a report that fits now can still be warned of
    // later.
    if (!rfIsWiderThanMeant(instance) || std::exchange(instance.states.of<Warned>().ofSheetsAcross, true))
        return;
    const RFGob* furthest = nullptr;
    // During the walk contentWidth serves as the running maximum, so it starts from 0 and the last
    // object to raise it is the furthest. The real value has to be put back before sheetsAcross()
    // is asked again for the message.
    const int width = std::exchange(instance.contentWidth, 0);
    instance.report->forEachObject([&](RFGob& object) {
        if (object.widenContent(instance, object.designedBorder()))
            furthest = &object;
        const RFReportGob* nested = rfAsNestedReport(&object);
        // A nested report can reach further right than its own object. For other objects the 0
        // cannot exceed the maximum.
        const int32_t right = nested ? rfNestedRightmost(instance, *nested) : 0;
        if (right > instance.contentWidth) {
            instance.contentWidth = right;
            furthest = &object;
        }
    });
    instance.contentWidth = width;
    if (furthest)
        warn(instance, *furthest,
             u"It reaches beyond the paper, so every page takes " + ShrIntegerText(instance.layout->sheetsAcross()) +
                 u" sheets across.");
}

// Only the page's background and foreground are looked at. A negative designed x or y places the
// start of an object in the margin.
void rfWarnOfMargins(RFInstance& instance) {
    instance.report->forEachObject([&](const RFGob& object) {
        const RFBandKind band = object.band->kind;
        const auto* const box = dynamic_cast<const RFBoxGob*>(&object);
        if (box && (band == RFBandKind::background || band == RFBandKind::foreground) && !rfIsHiddenByDesign(object) &&
            (rfDesignedValue(box->x) < 0 || rfDesignedValue(box->y) < 0) &&
            instance.states.of<Warned>().ofTexts.insert(&object).second)
            warn(instance, object,
                 u"It begins in the margin of the page, and is cut there. With print.margin.left=0 and "
                 u"print.margin.top=0 it is whole.");
    });
}

void rfWarnOfCutColumns(RFInstance& instance, int32_t width) {
    const RFGob* furthest = nullptr;
    instance.report->forEachObject([&](const RFGob& object) {
        const RFBandKind band = object.band->kind;
        // Headers and footers of the page are left out, since they do not stand in the columns
        // beside each other.
        const bool isInRows = band == RFBandKind::detail || band == RFBandKind::groupHeader ||
                              band == RFBandKind::groupTrailer || band == RFBandKind::summary;
        // Only the furthest object is named; of several with the same right edge the first is
        // kept.
        if (isInRows && !rfIsHiddenByDesign(object) &&
            (!furthest || object.designedRight() > furthest->designedRight()))
            furthest = &object;
    });
    // The tolerance allows for rounding to printer pixels: with a width of 500 and a tolerance of
    // 2, an edge at 502 passes and one at 503 is warned of.
    const int32_t limit = width + rfRoundingOnPaper(instance.units.printerX);
    if (furthest && instance.units.toPixelsX(furthest->designedRight()) > limit &&
        !std::exchange(instance.states.of<Warned>().ofColumns, true))
        warn(instance, *furthest, u"It reaches beyond its column of the page, and is cut there.");
}

void rfWarnOfCutLabels(RFInstance& instance) {
    if (instance.presentation != RFPresentation::label || instance.states.of<Warned>().ofLabels)
        return;
    const int32_t width = instance.report->settings.label.width;
    // Finds objects that start at or past the end of the label, so nothing of them is seen: with a
    // width of 300, x = 300 is told and x = 299 is not. The height counts only if the detail band
    // does not adjust it.
    for (const auto& object : instance.report->detail->objects)
        if (const auto* box = dynamic_cast<const RFBoxGob*>(object.get());
            box && !box->flags.has(RFObjectFlag::labelCopy) && !rfIsHiddenByDesign(*box) &&
            ((width > 0 && rfDesignedValue(box->x) >= width) ||
             (!box->band->heightAutosize && rfDesignedValue(box->y) >= box->band->height)) &&
            instance.states.of<Warned>().ofTexts.insert(box).second)
            warn(instance, *box, u"It stands beyond its label, and is not shown.");
    // The last label stands for all: with 24 labels for each detail its index is 23, and if its
    // right and lower edges fit, the sheet is taken to be wide and high enough.
    const CVRect last = rfLabelRect(*instance.report, instance.rowsPerDetail - 1);
    const int32_t rounding = rfRoundingOnPaper(instance.units.printerY);
    if ((last.right - rounding > instance.view.width - instance.view.marginLeft ||
         last.bottom - rounding > instance.pages.pageHeight) &&
        !std::exchange(instance.states.of<Warned>().ofLabels, true))
        ShrLog(ShrLogSeverity::warning, u"The labels reach beyond the paper, and are cut there.");
}
