// The attributes of the report statement and of requests about the report as a whole.
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/definition/settings/grid_lines.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

namespace {

using enum RFModifyEffect;
using rfattribute::at;
using rfattribute::ownerAs;
using PrintEffects = RFFlags<RFModifyEffect>;

// Upper bound for numbers that have a lower limit but no upper one of their own.
constexpr int32_t kAny = INT32_MAX;
constexpr int32_t kMostPaperSizes = 32000;

// An interval of 0 set by a request is the longest one.
constexpr int32_t kLongestInterval = 60000;
// The report statement keeps a 0 as it is, and only a request turns it into 60000. When no number
// can be read, the member stays untouched and the codec reports failure.
constexpr RFAttributeCodec kTimerInterval = {[](RFCompileContext& context, const RFAttribute&, void* member) {
                                                 auto interval = context.readInteger();
                                                 if (interval)
                                                     at<int32_t>(member) = *interval == 0 && context.isModifying()
                                                                               ? kLongestInterval
                                                                               : *interval;
                                                 return interval.has_value();
                                             },
                                             [](RFDescribeContext& context, const RFAttribute&, const void* member) {
                                                 context.answerInteger(at<int32_t>(member));
                                             },
                                             [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&,
                                                const void* member) { writer.integer(name, at<int32_t>(member)); }};

// Without a name the report may go to the default printer.
constexpr RFAttributeCodec kPrinterName = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // The attribute is registered without a member pointer, so the codec gets the whole print
        // settings. It needs them because a printer name can also change whether the default
        // printer may be used.
        auto& print = at<RFPrintSettings>(member);
        auto name = context.readText();
        // Has to come before the name is moved away below. A statement with an empty name leaves
        // the permission alone; a request with an empty or unreadable one grants it.
        if (context.isModifying() && (!name || name->empty()))
            print.mayUseDefaultPrinter = true;
        if (name)
            print.printerName = std::move(*name);
        // Succeeds even when no text could be read; the stored name then stays as it was.
        return true;
    },
    nullptr, // RFExtensions::reportAnswers answers with the printer that is used
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        // An empty name is left out of the written statement altogether.
        if (!at<RFPrintSettings>(member).printerName.empty())
            writer.quoted(name, at<RFPrintSettings>(member).printerName);
    }};

constexpr RFAttributeCodec kMayUseDefaultPrinter = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        auto& print = at<RFPrintSettings>(member);
        auto allowed = context.readBoolean();
        // A request cannot change the permission while there is no printer name, yet it still
        // succeeds. After "print.printername='' print.canusedefaultprinter=no" the first part has
        // set the permission and emptied the name, so the "no" is skipped and the answer remains
        // yes. In the report statement the value is taken as it stands.
        if (allowed && !(context.isModifying() && print.printerName.empty()))
            print.mayUseDefaultPrinter = *allowed;
        return allowed.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerYesNo(at<RFPrintSettings>(member).mayUseDefaultPrinter);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        // Written only when the default printer is allowed; a "no" leaves no trace in the
        // statement.
        if (at<RFPrintSettings>(member).mayUseDefaultPrinter)
            writer.word(name, u"yes");
    }};

constexpr RFAttributeCodec kSelectsByMouse = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // The setting is an optional: until a value is stored here, the presentation decides. A
        // value that cannot be read must not be stored, as it would be empty and bring that
        // default back.
        auto selects = context.readBoolean();
        if (selects)
            ownerAs<RFRowframe>(member)->settings.selectsByMouse = selects;
        return selects.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        // Answers with what is in effect, not with the stored setting, so there is an answer even
        // if nothing was ever set.
        context.answerYesNo(ownerAs<RFRowframe>(member)->selectsByMouse());
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        // Also writes the value in effect. A default that came from the presentation thus stands
        // as an explicit value in the written statement.
        writer.word(name, ownerAs<RFRowframe>(member)->selectsByMouse() ? u"yes" : u"no");
    }};

// "crosstab.ignorenew" is the opposite of "crosstab.dynamic".
constexpr RFAttributeCodec kIgnoresNew = {[](RFCompileContext& context, const RFAttribute&, void* member) {
                                              // Stores the negation in the field that
                                              // "crosstab.dynamic" uses: "crosstab.ignorenew=yes"
                                              // sets hasDynamicCrosstab to false. If both are
                                              // read, the later one wins.
                                              auto ignores = context.readBoolean();
                                              if (ignores)
                                                  at<RFReportSettings>(member).hasDynamicCrosstab = !*ignores;
                                              return ignores.has_value();
                                          },
                                          nullptr, nullptr};

// The file is read when the window is made: a request comes too late, but does no harm.
constexpr RFAttributeCodec kInitialFile = {[](RFCompileContext& context, const RFAttribute&, void* member) {
                                               // Returns before the value is read, so the file
                                               // named by the statement stays stored.
                                               if (context.isModifying())
                                                   return true;
                                               auto file = context.readText();
                                               if (file)
                                                   at<std::u16string>(member) = std::move(*file);
                                               return file.has_value();
                                           },
                                           nullptr, nullptr};

// Settings that only requests know.
constexpr RFAttribute request(RFAttribute attribute) {
    // The result is an attribute again, so ranges and effects can be given inside the call or
    // chained behind it. Both forms occur below.
    return attribute.notInStatement().unwritten();
}

// The units are fixed by the statement; a request may ask for them but not change them.
constexpr RFAttribute kUnits[] = {integer<&RFUnits::kind>(u"units").between(0, 3).alwaysWritten().notModifiable()};

constexpr RFAttribute kGeneral[] = {
    integer<&RFReportSettings::exportFormat>(u"data.export.format").alwaysWritten(),
    custom<&RFReportSettings::timerInterval>(u"timer_interval", kTimerInterval).refreshes(RFModifyEffect::repaint),
};

// The presentation also decides which of the sections further down are written, such as those for
// grids, labels, crosstabs and rich text. A change here therefore changes more of the written
// statement than this one entry.
constexpr RFAttribute kPresentation[] = {
    integer<&RFInstance::presentation>(u"processing")
        .between(0, 9)
        .alwaysWritten()
        .ignoresBadValues()
        .refreshes(repaint),
};

using Background = RFReportBackground;
// Options shared by most numbers of the background. The colour and the transparency are spelled
// out instead, because they differ in one point: they are not marked as possibly quoted.
constexpr RFAttribute backgroundNumber(RFAttribute attribute) {
    return attribute.alwaysWritten().mayBeQuoted().refreshes(repaint);
}
// Every entry asks for a repaint and none for a new layout, since the background does not move
// objects.
constexpr RFAttribute kBackground[] = {
    integer<&Background::color>(u"color").alwaysWritten().refreshes(repaint),
    backgroundNumber(integer<&Background::brushMode>(u"brushmode")),
    integer<&Background::transparency>(u"transparency").alwaysWritten().refreshes(repaint),
    backgroundNumber(integer<&Background::gradientColor>(u"gradient.color")),
    backgroundNumber(integer<&Background::gradientTransparency>(u"gradient.transparency")),
    backgroundNumber(integer<&Background::gradientAngle>(u"gradient.angle")),
    backgroundNumber(integer<&Background::gradientRepetitionMode>(u"gradient.repetition.mode")),
    backgroundNumber(integer<&Background::gradientRepetitionCount>(u"gradient.repetition.count")),
    backgroundNumber(integer<&Background::gradientRepetitionLength>(u"gradient.repetition.length")),
    backgroundNumber(integer<&Background::gradientFocus>(u"gradient.focus")),
    backgroundNumber(integer<&Background::gradientScale>(u"gradient.scale")),
    backgroundNumber(integer<&Background::gradientSpread>(u"gradient.spread")),
    text<&Background::pictureFile>(u"picture.file").otherwise(u"?").refreshes(repaint),
    backgroundNumber(integer<&Background::pictureMode>(u"picture.mode")),
    backgroundNumber(integer<&Background::pictureScaleX>(u"picture.scale.x")),
    backgroundNumber(integer<&Background::pictureScaleY>(u"picture.scale.y")),
    backgroundNumber(integer<&Background::pictureClipLeft>(u"picture.clip.left")),
    backgroundNumber(integer<&Background::pictureClipRight>(u"picture.clip.right")),
    backgroundNumber(integer<&Background::pictureClipTop>(u"picture.clip.top")),
    backgroundNumber(integer<&Background::pictureClipBottom>(u"picture.clip.bottom")),
    backgroundNumber(integer<&Background::pictureBlur>(u"picture.blur")),
    backgroundNumber(integer<&Background::pictureTransparency>(u"picture.transparency")),
};

// A new pointer needs neither a layout nor a repaint, just the cursor effect.
constexpr RFAttribute kPointer[] = {
    property<&RFReportSettings::pointer>(u"pointer", RFExprKind::pointer).refreshes(cursor),
};

using Print = RFPrintSettings;
// For the left and right margins: they change the width that is left on the page, so the grid is
// rebuilt along with the layout. The top and bottom margins ask for the layout alone.
constexpr PrintEffects kNewWidth = {relayout, gridRebuild};
// Member pointers in this list start at the print settings, so it must stay in a section whose
// part returns exactly those. Ranges given with between hold for the statement and for requests,
// those with modifiedBetween for requests: "print.page.rangeinclude" is limited to 0 to 2 only
// there. Where a default is given with otherwise, it has to match the initial value of the field,
// or a written statement would not read back the same.
constexpr RFAttribute kPrint[] = {
    custom(u"print.printername", kPrinterName).refreshes(repaint),
    text<&Print::documentName>(u"print.documentname").answersEscaped().otherwise(u"?"),
    text<&Print::fileName>(u"print.filename").answersEscaped(),
    integer<&Print::orientation>(u"print.orientation").between(0, 3).alwaysWritten().refreshes(relayout),
    integer<&Print::marginLeft>(u"print.margin.left").alwaysWritten().refreshes(kNewWidth),
    integer<&Print::marginRight>(u"print.margin.right").alwaysWritten().refreshes(kNewWidth),
    integer<&Print::marginTop>(u"print.margin.top").alwaysWritten().refreshes(relayout),
    integer<&Print::marginBottom>(u"print.margin.bottom").alwaysWritten().refreshes(relayout),
    integer<&Print::paperSize>(u"print.paper.size")
        .between(0, kMostPaperSizes)
        .ignoresBadValues()
        .alwaysWritten()
        .refreshes(relayout),
    integer<&Print::paperSource>(u"print.paper.source")
        .between(0, kMostPaperSizes)
        .ignoresBadValues()
        .alwaysWritten()
        .refreshes(relayout),
    custom(u"print.canusedefaultprinter", kMayUseDefaultPrinter),
    yesNo<&Print::asksFirst>(u"print.prompt"),
    yesNo<&Print::hasButtons>(u"print.buttons"),
    yesNo<&Print::previewHasButtons>(u"print.preview.buttons").refreshes(relayout),
    yesNo<&Print::previewHasOutline>(u"print.preview.outline").otherwise(1).refreshes(relayout),
    yesNo<&Print::hasBackground>(u"print.background").refreshes(relayout),
    yesNo<&Print::previewHasBackground>(u"print.preview.background").refreshes(relayout),
    yesNo<&Print::clipsText>(u"print.cliptext"),
    yesNo<&Print::overridesPrintJob>(u"print.overrideprintjob"),
    yesNo<&Print::isCollated>(u"print.collate").otherwise(1),
    integer<&Print::color>(u"print.color").between(0, 2).ignoresBadValues().refreshes(relayout),
    integer<&Print::copies>(u"print.copies").between(0, kAny).otherwise(1).ignoresBadValues(),
    integer<&Print::duplex>(u"print.duplex").between(0, 3).ignoresBadValues(),
    integer<&Print::quality>(u"print.quality").between(0, 4).ignoresBadValues(),
    integer<&Print::scale>(u"print.scale").between(0, kAny).ignoresBadValues().refreshes(relayout),
    integer<&Print::customPageWidth>(u"print.custompage.width").between(1, kAny).refreshes(relayout),
    integer<&Print::customPageLength>(u"print.custompage.length").between(1, kAny).refreshes(relayout),
    text<&Print::pageRange>(u"print.page.range").answersEscaped(),
    integer<&Print::pageRangeInclude>(u"print.page.rangeinclude").modifiedBetween(0, 2),
};

// Kept apart from the other print attributes because this section is written only for more than
// one column; the width is then left out together with the count. Limits differ by source: a count
// of 40000 is in range in the statement but not in a request, while a width of 0 is in range only
// in a request.
constexpr RFAttribute kPrintColumns[] = {
    integer<&Print::columns>(u"print.columns")
        .between(1, kAny)
        .modifiedBetween(1, 32000)
        .ignoresBadValues()
        .alwaysWritten()
        .refreshes(relayout),
    integer<&Print::columnsWidth>(u"print.columns.width")
        .between(1, kAny)
        .modifiedBetween(0, kAny)
        .ignoresBadValues()
        .refreshes(relayout),
};

// "printer" is a second name for "print.printername" with the same codec, and is unwritten so that
// the name appears once in the statement. The preview zoom has an upper limit of 32000 but in
// effect no lower one, as INT32_MIN is the smallest value the number can have.
constexpr RFAttribute kPrintRequests[] = {
    custom(u"printer", kPrinterName).unwritten().refreshes(repaint),
    request(yesNo<&Print::previewHasRulers>(u"print.preview.rulers")).refreshes(repaint),
    request(integer<&Print::previewZoom>(u"print.preview.zoom"))
        .modifiedBetween(INT32_MIN, 32000)
        .ignoresBadValues()
        .refreshes(repaint),
};

// These fields belong to the units of the instance, not to the report settings. Both change the
// scale or the mode of drawing, so the compiled drawing has to be renewed as well as the layout.
// The zoom is held within 16 bits, from -32768 to 32767.
constexpr RFAttribute kMeasures[] = {
    yesNo<&RFUnits::isPreview>(u"print.preview").unwritten().refreshes({relayout, recompileDrawing}),
    request(integer<&RFUnits::zoom>(u"zoom"))
        .between(INT16_MIN, INT16_MAX)
        .ignoresBadValues()
        .refreshes({relayout, recompileDrawing}),
};

// Written only where writesGrid agrees. The number in "grid.lines" is the one that function
// compares with RFGridLines::open, so changing it can make this section appear or vanish in a
// report that is no grid.
constexpr RFAttribute kGrid[] = {
    integer<&RFGridSettings::lines>(u"grid.lines").alwaysWritten().refreshes({cursor, repaint}),
    yesNo<&RFGridSettings::movesColumns>(u"grid.columnmove").otherwise(1),
};

// Separate from the list above because these two are not tied to a grid presentation: their
// section has no condition. For "row.resize" the statement starts at 1, while a request may also
// set 0.
constexpr RFAttribute kAnyGrid[] = {
    integer<&RFGridSettings::lineColor>(u"grid.color").otherwise(-1).notDescribable().unlisted().refreshes(repaint),
    integer<&RFGridSettings::rowResize>(u"row.resize")
        .between(1, kAny)
        .modifiedBetween(0, kAny)
        .ignoresBadValues()
        .refreshes(repaint),
};

// No member pointer here: the codec works on the report itself, since its answer depends on the
// presentation as well as on the setting.
constexpr RFAttribute kSelection[] = {custom(u"selected.mouse", kSelectsByMouse)};

using Settings = RFReportSettings;
// "crosstab.ignorenew" is read but not written, because the same field is written as
// "crosstab.dynamic" by the next list.
constexpr RFAttribute kSwitches[] = {
    yesNo<&Settings::hidesGrayLine>(u"hidegrayline").alwaysWritten(),
    yesNo<&Settings::showsBackColorOnXP>(u"showbackcoloronxp").alwaysWritten(),
    yesNo<&Settings::isHtml>(u"htmlrf"),
    integer<&Settings::fontBias>(u"font.bias").refreshes({repaint, recompileDrawing}),
    text<&Settings::oleClientClass>(u"ole.client.class").answersEscaped().otherwise(u"?"),
    text<&Settings::oleClientName>(u"ole.client.name").answersEscaped().otherwise(u"?"),
    custom(u"crosstab.ignorenew", kIgnoresNew).unlisted().statementOnly().unwritten(),
};

// A list of its own, since the condition for writing it belongs to the whole section and must not
// affect the other switches.
constexpr RFAttribute kDynamicCrosstab[] = {
    yesNo<&Settings::hasDynamicCrosstab>(u"crosstab.dynamic").unlisted().statementOnly(),
};

// Both values are held by the instance and are unwritten, so they do not travel with the text of
// the definition.
constexpr RFAttribute kMessages[] = {
    yesNo<&RFInstance::isQuiet>(u"nouserprompt").unwritten(),
    text<&RFInstance::messageTitle>(u"message.title").answersEscaped().otherwise(u"?").ignoresBadValues().unwritten(),
};

// "oval" and "ellipse" share the number 3, so once read they cannot be told apart.
constexpr RFKeyword kShapes[] = {{u"rectangle", 5}, {u"roundrectangle", 6}, {u"oval", 3}, {u"ellipse", 3}};

using Label = RFLabelSettings;
// The range holds for requests only: "label.width=40000" is outside it there, but the statement
// has no limit here. Every change asks for the labels effect, as each of these numbers has a part
// in arranging them.
constexpr RFAttribute labelNumber(RFAttribute attribute) {
    return attribute.modifiedBetween(0, 32000).ignoresBadValues().alwaysWritten().refreshes(labels);
}
// Written only for the label presentation. Name, direction, sheet and shape are spelled out
// because they are no plain numbers, but they ask for the same labels effect.
constexpr RFAttribute kLabel[] = {
    text<&Label::name>(u"label.name")
        .alwaysWritten()
        .answersEscaped()
        .otherwise(u"?")
        .ignoresBadValues()
        .refreshes(labels),
    labelNumber(integer<&Label::width>(u"label.width")),
    labelNumber(integer<&Label::height>(u"label.height")),
    labelNumber(integer<&Label::rows>(u"label.rows")),
    labelNumber(integer<&Label::rowsSpacing>(u"label.rows.spacing")),
    labelNumber(integer<&Label::columns>(u"label.columns")),
    labelNumber(integer<&Label::columnsSpacing>(u"label.columns.spacing")),
    yesNo<&Label::isTopDown>(u"label.topdown").alwaysWritten().refreshes(labels),
    yesNo<&Label::isSheet>(u"label.sheet").alwaysWritten().refreshes(labels),
    choice<&Label::shape>(u"label.shape", kShapes).ignoresBadValues().alwaysWritten().refreshes(labels),
    labelNumber(integer<&Label::ellipseHeight>(u"label.ellipse_height")),
    labelNumber(integer<&Label::ellipseWidth>(u"label.ellipse_width")),
};

// Left out of the written statement in a label report, whatever its value.
constexpr RFAttribute kRowsPerDetail[] = {
    integer<&RFInstance::rowsPerDetail>(u"rows_per_detail").between(1, kAny).otherwise(1).notModifiable(),
};

using Rich = RFRichTextSettings;
// "richtext.displayonly" and "richtext.readonly" set the same field. Only the first is written, so
// the statement does not hold the value twice. The header and footer switch and the initial file
// cannot be changed by a request, though a request for the file is accepted.
constexpr RFAttribute kRichText[] = {
    integer<&Rich::inputFieldBackColor>(u"richtext.inputfieldbackcolor")
        .alwaysWritten()
        .ignoresBadValues()
        .refreshes(relayout),
    integer<&Rich::backColor>(u"richtext.backcolor").alwaysWritten().ignoresBadValues().refreshes(relayout),
    yesNo<&Rich::hasHeaderFooter>(u"richtext.headerfooter").otherwise(1).notModifiable(),
    yesNo<&Rich::hasPopMenu>(u"richtext.popmenu").otherwise(1).refreshes(relayout),
    yesNo<&Rich::wrapsWords>(u"richtext.wordwrap").otherwise(1).refreshes(relayout),
    yesNo<&Rich::showsInputFieldNames>(u"richtext.inputfieldnamesvisible").refreshes(relayout),
    yesNo<&Rich::showsInputFields>(u"richtext.inputfieldsvisible").refreshes(relayout),
    yesNo<&Rich::showsPictureFrames>(u"richtext.pictureframe").refreshes(relayout),
    yesNo<&Rich::showsTabs>(u"richtext.tabsvisible").refreshes(relayout),
    yesNo<&Rich::showsReturns>(u"richtext.returnsvisible").refreshes(relayout),
    yesNo<&Rich::showsSpaces>(u"richtext.spacesvisible").refreshes(relayout),
    yesNo<&Rich::hasTabBar>(u"richtext.tabbar").refreshes(relayout),
    yesNo<&Rich::hasRulerBar>(u"richtext.rulerbar").refreshes(relayout),
    yesNo<&Rich::hasToolBar>(u"richtext.toolbar").refreshes(relayout),
    yesNo<&Rich::isDisplayOnly>(u"richtext.displayonly").refreshes(relayout),
    yesNo<&Rich::isDisplayOnly>(u"richtext.readonly").unwritten().refreshes(relayout),
    yesNo<&Rich::showsControlCharacters>(u"richtext.controlcharsvisible").refreshes(relayout),
    yesNo<&Rich::hasStatusBar>(u"richtext.statusbar").refreshes(relayout),
    custom<&Rich::initialFile>(u"richtext.initialfile", kInitialFile),
};

using Help = RFHelpSettings;
// None of these asks for a refresh: the values are stored and described, but nothing drawn follows
// from them here.
constexpr RFAttribute kHelp[] = {
    request(integer<&Help::command>(u"help.command")),
    request(text<&Help::file>(u"help.file")),
    request(text<&Help::typeId>(u"help.typeid")),
    request(text<&Help::importFile>(u"help.typeid.importfile")),
    request(text<&Help::retrieveArgument>(u"help.typeid.retrieve.argument")),
    request(text<&Help::retrieveCriteria>(u"help.typeid.retrieve.criteria")),
    request(text<&Help::saveAs>(u"help.typeid.saveas")),
    request(text<&Help::setCrosstab>(u"help.typeid.setcrosstab")),
    request(text<&Help::setFilter>(u"help.typeid.setfilter")),
    request(text<&Help::setSort>(u"help.typeid.setsort")),
    request(text<&Help::setSortExpression>(u"help.typeid.setsortexpr")),
};

// The field holds the number, not the word: "storagepagesize=medium" stores 32767.
constexpr RFKeyword kPageSizes[] = {{u"default", 8192}, {u"medium", 32767}, {u"large", 65535}};

// Settings of the running report that stay out of the written definition. The height and width of
// the view and the switch for cut controls are neither described nor listed, so they can be set
// but not asked for. A height or width below 0 is out of range and ignored.
constexpr RFAttribute kSettingRequests[] = {
    request(choice<&Settings::storagePageSize>(u"storagepagesize", kPageSizes)),
    request(yesNo<&Settings::isReadOnly>(u"readonly").refreshes(repaint)),
    request(
        yesNo<&Settings::replacesTabWithSpace>(u"replacetabwithspace").refreshes({repaint, RFModifyEffect::relayout})),
    request(yesNo<&Settings::scrollsByPage>(u"scrollbypage")),
    request(yesNo<&Settings::showsDefinition>(u"showdefinition").refreshes(repaint)),
    request(yesNo<&Settings::isModified>(u"syntax.modified")),
    request(yesNo<&Settings::pushesCutControlToNextPage>(u"pushcutcontroltonextpage").unlisted().notDescribable()),
    request(text<&Settings::sparse>(u"sparse").ignoresBadValues().refreshes({repaint, RFModifyEffect::relayout})),
    request(integer<&Settings::viewHeight>(u"datastoreheight"))
        .modifiedBetween(0, kAny)
        .ignoresBadValues()
        .notDescribable()
        .unlisted()
        .refreshes(relayout),
    request(integer<&Settings::viewWidth>(u"datastorewidth"))
        .modifiedBetween(0, kAny)
        .ignoresBadValues()
        .notDescribable()
        .unlisted()
        .refreshes(relayout),
};

// The member belongs to the table, so this list goes with the section that returns the table and
// not the settings.
constexpr RFAttribute kTableRequests[] = {request(yesNo<&RFTable::retrievesAsNeeded>(u"retrieve.asneeded"))};

// Only an answer exists. The codecs for reading and writing are null, which is why the attribute
// has to be marked answersOnly.
constexpr RFAttributeCodec kHasNestedReports = {nullptr,
                                                [](RFDescribeContext& context, const RFAttribute&, const void*) {
                                                    // The answer comes from the instance in the context;
                                                    // the member is not used, so it does not matter what
                                                    // the section returns.
                                                    context.answerYesNo(
                                                        !context.instance.report->nestedReports.empty());
                                                },
                                                nullptr};

constexpr RFAttribute kState[] = {
    custom(u"nested", kHasNestedReports).answersOnly(),
};

// The cast is unchecked. It relies on these sections being used with the kind of object that hands
// them out, an RFRowframe.
const RFRowframe& reportOf(const RFObject& object) {
    return static_cast<const RFRowframe&>(object);
}

// Finds the struct within the settings that the member pointers of the rows start from. For
// "print.copies", part returns the address of settings.print, and the row adds the field copies.
// The address travels as void*, so the compiler does not notice rows of Print in a section for the
// grid. Part is a template argument so that the lambda needs no capture.
template <auto Part>
RFAttributeSection settingsOf(std::span<const RFAttribute> rows, bool (*isWritten)(const RFObject&) = nullptr) {
    return {.rows = rows,
            .part = [](RFObject& report) -> void* { return &(static_cast<RFRowframe&>(report).settings.*Part); },
            .isWritten = isWritten};
}

// For rows whose member pointers start at RFReportSettings itself. Without a condition, isWritten
// stays null.
RFAttributeSection settings(std::span<const RFAttribute> rows, bool (*isWritten)(const RFObject&) = nullptr) {
    return {.rows = rows,
            .part = [](RFObject& report) -> void* { return &static_cast<RFRowframe&>(report).settings; },
            .isWritten = isWritten};
}

// For rows with members of RFInstance, which the report refers to but does not own.
RFAttributeSection instance(std::span<const RFAttribute> rows, bool (*isWritten)(const RFObject&) = nullptr) {
    return {.rows = rows,
            .part = [](RFObject& report) -> void* { return &static_cast<RFRowframe&>(report).instance; },
            .isWritten = isWritten};
}

// The units lie within the instance, so their rows need a section of their own.
RFAttributeSection units(std::span<const RFAttribute> rows) {
    return {rows, [](RFObject& report) -> void* { return &static_cast<RFRowframe&>(report).instance.units; }};
}

RFAttributeSection table(std::span<const RFAttribute> rows) {
    // The cast to RFObject comes before the one to void*, because a void pointer can only be
    // turned back into the type it was made from. Without a table the result is null.
    return {rows, [](RFObject& report) -> void* {
                return static_cast<RFObject*>(static_cast<RFRowframe&>(report).table.get());
            }};
}

// The wanted presentation is a template argument, since isWritten is a plain function pointer and
// can carry no value along.
template <RFPresentation Wanted>
bool isPresentedAs(const RFObject& report) {
    return reportOf(report).instance.presentation == Wanted;
}

bool writesGrid(const RFObject& object) {
    const RFRowframe& report = reportOf(object);
    // Open lines count in every presentation. A report that is no grid writes the section with
    // "grid.lines=4", but not with 2.
    return rfIsGrid(report.instance.presentation) || RFGridLines(report.settings.grid.lines) == RFGridLines::open;
}

// In static mode the generated columns are written, and they are no templates.
bool writesDynamicCrosstab(const RFObject& report) {
    // There may be no derivation; such a crosstab counts as not static, and the attribute is
    // written.
    const RFDerivation* derivation = rfDerivationOf(reportOf(report).instance);
    return isPresentedAs<RFPresentation::crosstab>(report) && !(derivation && derivation->isInStaticMode());
}

} // namespace

bool RFRowframe::selectsByMouse() const {
    // Worked out at each call, so until a value is set the result follows a change of the
    // presentation.
    return settings.selectsByMouse.value_or(rfIsGrid(instance.presentation));
}

// The table is built at the first call and shared by all reports, so it must hold nothing that
// belongs to a single one. Sections get the report as an argument and find their struct from
// there. The rows are only referred to, which works because the lists are constants that live as
// long as the program.
const RFAttributeTable& RFRowframe::attributes() const {
    // The leading :: is needed: inside this method the members settings and instance, and the
    // variable table, hide the functions of the same names. A new list takes effect only once it
    // has a section here, and that section must return the struct its member pointers belong to.
    static const RFAttributeTable table({
        units(kUnits),
        ::settings(kGeneral),
        ::instance(kPresentation),
        settingsOf<&RFReportSettings::background>(kBackground),
        ::settings(kPointer),
        settingsOf<&RFReportSettings::print>(kPrint),
        settingsOf<&RFReportSettings::print>(
            kPrintColumns, [](const RFObject& report) { return reportOf(report).settings.print.columns > 1; }),
        settingsOf<&RFReportSettings::print>(kPrintRequests),
        units(kMeasures),
        settingsOf<&RFReportSettings::grid>(kGrid, writesGrid),
        settingsOf<&RFReportSettings::grid>(kAnyGrid),
        own<RFRowframe>(kSelection),
        ::settings(kSwitches),
        ::settings(kDynamicCrosstab, writesDynamicCrosstab),
        ::instance(kMessages),
        settingsOf<&RFReportSettings::label>(kLabel, isPresentedAs<RFPresentation::label>),
        ::instance(kRowsPerDetail,
                   [](const RFObject& report) { return !isPresentedAs<RFPresentation::label>(report); }),
        settingsOf<&RFReportSettings::richText>(kRichText, isPresentedAs<RFPresentation::richText>),
        settingsOf<&RFReportSettings::help>(kHelp),
        ::settings(kSettingRequests),
        ::table(kTableRequests),
        ::instance(kState),
        ::instance(rfQueryAttributes()),
        own<RFRowframe>(rfReportAnswers()),
    });
    return table;
}
