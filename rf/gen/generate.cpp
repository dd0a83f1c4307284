// A run from its style string to its last statement.
#include "platform/rows_by.h"
#include "rf/gen/context.h"

namespace {

// Zero columns or rows are written as 1. The casts keep the low 16 bits with their sign, so 65535
// would appear as -1. A missing name becomes a single blank.
void writeLabelSettings(RFSyntaxGenContext& run, const RFStyleLabels& labels) {
    run.write(
        u" label.columns={} label.columns.spacing={} label.ellipse_height={} label.ellipse_width={} label.height={}"
        u" label.rows={} label.rows.spacing={} label.shape={} label.sheet={} label.topdown={} label.width={}"
        u" label.name=\"{}\"",
        int16_t(labels.columns ? labels.columns : 1), int16_t(labels.columnSpacing), int16_t(labels.ellipseHeight),
        int16_t(labels.ellipseWidth), int16_t(labels.height), int16_t(labels.rows ? labels.rows : 1),
        int16_t(labels.rowSpacing), labels.shape, labels.isSheet, labels.isTopDown, int16_t(labels.width),
        rfSyntaxGenEscaped(labels.name.value_or(u" ")));
}

void writeRichTextSettings(RFSyntaxGenContext& run, const RFStyleRichText& text) {
    // The file name stands between quotes and is therefore escaped; without one the attribute is
    // still written, with an empty value.
    run.write(u" richtext.headerfooter={} richtext.wordwrap={} richtext.popmenu={} richtext.displayonly={}"
              u" richtext.rulerbar={} richtext.tabbar={} richtext.toolbar={} richtext.pictureframe={}"
              u" richtext.inputfieldnamesvisible={} richtext.inputfieldsvisible={} richtext.tabsvisible={}"
              u" richtext.returnsvisible={} richtext.spacesvisible={} richtext.inputfieldbackcolor={}"
              u" richtext.backcolor={} richtext.initialfile=\"{}\"",
              text.headerFooter, text.wordWrap, text.popMenu, text.displayOnly, text.rulerBar, text.tabBar,
              text.toolBar, text.pictureFrame, text.inputFieldNamesVisible, text.inputFieldsVisible, text.tabsVisible,
              text.returnsVisible, text.spacesVisible, text.inputFieldBackColor, text.backColor,
              rfSyntaxGenEscaped(text.initialFile.value_or(u"")));
}

void rfSyntaxGenWriteHeader(RFSyntaxGenContext& run) {
    const RFSyntaxGenStyle& style = run.style;
    // Opens the parenthesis that the last line of this function closes, so all writes in between
    // must be attributes of `rowframe`. Units and processing are written as the numbers of their
    // enumerators, which makes those numbers part of the format.
    run.write(u"release 25;\r\nrowframe(units={} timer_interval={} color={} processing={} print.margin.bottom={}"
              u" print.margin.left={} print.margin.right={} print.margin.top={} print.preview.buttons={} ",
              int(style.units.kind), style.timerInterval, style.color, int(style.processing), style.marginBottom,
              style.marginLeft, style.marginRight, style.marginTop, style.previewButtons);
    if (style.isTree())
        run.write(u" hidegrayline=yes ");
    // A title that is given but empty is written too; only a missing one is left out.
    if (style.messageTitle)
        run.write(u" message.title=\"{}\"", rfSyntaxGenEscaped(*style.messageTitle));
    if (style.rowResize > 0)
        run.write(u" row.resize={} ", style.rowResize);
    if (style.type == RFStyleType::graph || style.type == RFStyleType::ole)
        run.write(u" print.orientation=1 ");

    // These layouts cannot show rows side by side.
    const bool showsOneRow = style.type == RFStyleType::group || style.type == RFStyleType::nested;
    // At most one of these branches writes, and their order decides which. A dynamic crosstab
    // style, for example, ends the chain even when the processing is another one and nothing is
    // written.
    if (style.processing == RFPresentation::label)
        writeLabelSettings(run, style.labels);
    else if (style.crosstab.isDynamic)
        run.write(style.processing == RFPresentation::crosstab ? u" crosstab.dynamic= yes" : u"");
    else if (style.rowsPerDetail != 1 && !showsOneRow)
        run.write(u" rows_per_detail={}", style.rowsPerDetail);
    else if (style.processing == RFPresentation::richText)
        writeRichTextSettings(run, style.richText);
    run.write(u")");
}

void rfSyntaxGenWriteHtmlTable(RFSyntaxGenContext& run) {
    const RFSyntaxGenStyle& style = run.style;
    run.write(u"\r\nhtmltable(border=\"{}\" cellpadding=\"{}\" cellspacing=\"{}\" generatecss=\"{}\" nowrap=\"{}\")",
              style.htmlBorder, style.cellPadding, style.cellSpacing, style.generatesCss, style.noWrap);
}

// Trees have no row of their own in kLayouts. They share this one with groups and are told apart
// here.
void writeGroups(RFSyntaxGenContext& run) {
    run.style.isTree() ? rfSyntaxGenTree(run) : rfSyntaxGenGroup(run);
}

// The two ways to write one layout. generate takes the second when the run has a description, and
// the first otherwise.
struct Layout {
    void (*fromSelect)(RFSyntaxGenContext&);
    void (*fromDescription)(RFSyntaxGenContext&);
};

// The rows carry no key, so their order has to follow the enumerators of RFStyleType; a new type
// needs its row at the same position. A function that stands twice in a row serves both sources,
// and the empty lambda writes no objects for a description.
constexpr CVRowsBy<RFStyleType, Layout> kLayouts({
    {rfSyntaxGenTabular, rfSyntaxGenTabularFromDesc},
    {rfSyntaxGenFreeform, rfSyntaxGenFreeformFromDesc},
    {rfSyntaxGenColumnsOnly, rfSyntaxGenColumnsOnlyFromDesc},
    {rfSyntaxGenGraph, rfSyntaxGenGraph},
    {rfSyntaxGenTabular, rfSyntaxGenCrosstabFromDesc},
    {writeGroups, writeGroups},
    {rfSyntaxGenColumnsOnly, [](RFSyntaxGenContext&) {}},
    {rfSyntaxGenOle, rfSyntaxGenOle},
    {rfSyntaxGenRichText, rfSyntaxGenRichText},
});

bool readStyle(RFSyntaxGenContext& run) {
    // Null for a run from a select, which has no description.
    const RFInstance* const sourceReport = run.description ? run.description->sourceReport : nullptr;
    // The message is loaded only when reading fails, because `||` stops at the first success.
    return rfSyntaxGenReadStyleString(run.style, run.request.style, sourceReport) ||
           run.fail(rfLoadMessage(RFMessage::styleNotValid, run.request.style));
}

// The order matters: resolveFonts reads the run's columns, and the layouts then use the fonts that
// it sets. Each step appends to the same text.
RFGenerated generate(RFSyntaxGenContext& run) {
    rfSyntaxGenWriteHeader(run);
    // Without a table there is no result: the text written so far is dropped and only the error is
    // returned.
    if (!(run.description ? rfSyntaxGenWriteTableFromDesc(run) : rfSyntaxGenWriteTable(run)))
        return {std::nullopt, std::move(run.error)};
    const RFStyleType type = run.style.type;
    // In these three types the texts beside the fields are labels, so the heading font comes from
    // the table's label font.
    run.resolveFonts(type == RFStyleType::form || type == RFStyleType::label || type == RFStyleType::nested);
    const Layout& layout = kLayouts[type];
    (run.description ? layout.fromDescription : layout.fromSelect)(run);
    rfSyntaxGenWriteHtmlTable(run);
    // The error is passed on beside the text as well, so a caller can get both.
    return {std::move(run.text), std::move(run.error)};
}

} // namespace

RFGenerated rfSyntaxFromSQL(CVTransaction& transaction, const RFSyntaxRequest& request, RFColumnSource source) {
    // Only a select that is given and empty is refused here; a request without one goes on.
    if (request.sql && request.sql->empty())
        return {std::nullopt, rfLoadMessage(RFMessage::selectEmpty)};
    RFSyntaxGenContext run(request);
    run.transaction = &transaction;
    run.source = source;
    // The result is not tested: a style string that is not valid does not end the run here, and
    // its message comes back with what generate returns.
    readStyle(run);
    return generate(run);
}

RFGenerated rfSyntaxFromDesc(RFResultDescription& description, const RFSyntaxRequest& request) {
    RFSyntaxGenContext run(request);
    run.description = &description;
    // Here a style string that is not valid ends the run before anything is written.
    return readStyle(run) ? generate(run) : RFGenerated{std::nullopt, std::move(run.error)};
}
