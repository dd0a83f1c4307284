#include "rf/engine/definition/requests/report_answers.h"

#include "rf/control/control_window.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/output/preview/preview.h"
#include "runtime/text/text.h"

namespace {

using rfattribute::ownerAs;

template <auto Answer>
constexpr RFAttributeCodec kAnswer = {nullptr,
                                      [](RFDescribeContext& context, const RFAttribute&, const void* member) {
                                          context.answerText(Answer(*ownerAs<RFRowframe>(member)));
                                      },
                                      nullptr};

template <auto Answer>
constexpr RFAttribute answer(std::u16string_view name) {
    return custom(name, kAnswer<Answer>).answersOnly();
}

constexpr RFAttributeCodec kUnanswered = {nullptr, nullptr, nullptr};
constexpr RFAttribute unanswered(std::u16string_view name) {
    return custom(name, kUnanswered).answersOnly();
}

std::u16string kindName(const RFRowframe&) {
    return u"rowframe";
}

std::u16string columnCount(const RFRowframe& report) {
    int count = 0;
    for (int column = 1; column < report.instance.columns->count(); ++column)
        count += report.instance.columns->isColumn(column);
    return ShrIntegerText(count);
}

// A window lays its rows out only when somebody looks; not for an expression, which may be part of that very work.
const RFView& viewOf(const RFRowframe& report) {
    if (report.instance.columns->rows().isInPass())
        return report.instance.view;
    if (RFRowframeCtrl* control = rfWindowGetRowframeCtrl(rfControlOf(report.instance)))
        control->BringUpToDate();
    else if (RFPreview* preview = rfPreviewOf(report.instance))
        preview->bringUpToDate();
    return report.instance.view;
}

// Counted from 1, as people do.
template <auto Row>
std::u16string rowOnPage(const RFRowframe& report) {
    return ShrIntegerText(std::min(viewOf(report).*Row + 1, report.instance.columns->primary.rowCount()));
}

template <auto Pixels>
std::u16string across(const RFRowframe& report) {
    const RFView& view = viewOf(report);
    if (const RFPreview* preview = rfPreviewOf(report.instance); preview && Pixels == &RFView::scrollX)
        return ShrIntegerText(preview->toUnits(preview->position()).x);
    return ShrIntegerText(report.instance.units.fromPixelsX(view.*Pixels));
}

template <auto Pixels>
std::u16string mostAcross(const RFRowframe& report) {
    const RFScrollLimits& limits = viewOf(report).limits;
    if (const RFPreview* preview = rfPreviewOf(report.instance); preview && Pixels == &RFScrollLimits::x)
        return ShrIntegerText(preview->toUnits(preview->lastPosition()).x);
    return ShrIntegerText(report.instance.units.fromPixelsX(limits.*Pixels));
}

std::u16string down(const RFRowframe& report) {
    const RFView& view = viewOf(report);
    return ShrIntegerText(report.instance.units.fromPixelsY(view.scrollY - view.limits.top));
}

std::u16string mostDown(const RFRowframe& report) {
    const RFScrollLimits& limits = viewOf(report).limits;
    if (const RFPreview* preview = rfPreviewOf(report.instance))
        return ShrIntegerText(preview->toUnits(preview->lastPosition()).y);
    return ShrIntegerText(report.instance.units.fromPixelsY(limits.bottom - limits.top));
}

template <RFViewPosition Which>
bool scrollWindow(RFCompileContext& context, const RFAttribute&, void*) {
    const std::optional<int32_t> position = context.readInteger();
    const RFUnits& units = context.instance.units;
    RFReportView* window = context.instance.renderer->view();
    if (!position || !window)
        return position.has_value();
    const RFPreview* preview = rfPreviewOf(context.instance);
    const CVPoint pixels = preview ? preview->fromUnits({*position, *position})
                                   : CVPoint{units.toPixelsX(*position), units.toPixelsY(*position)};
    window->SetViewPosition(Which, Which == RFViewPosition::down ? pixels.y : pixels.x);
    return true;
}

template <auto Answer, RFViewPosition Which>
constexpr RFAttributeCodec kPosition = {scrollWindow<Which>, kAnswer<Answer>.describe, nullptr};

template <auto Answer, RFViewPosition Which>
constexpr RFAttribute position(std::u16string_view name) {
    return custom(name, kPosition<Answer, Which>).notInStatement().unwritten();
}

std::u16string storage(const RFRowframe& report) {
    return ShrIntegerText(int64_t(report.instance.columns->rows().bytesUsed()));
}

std::u16string objectNames(const RFRowframe& report) {
    return rfDescribeObjectNames(report, false);
}

std::u16string visualObjectNames(const RFRowframe& report) {
    return rfDescribeObjectNames(report, true);
}

constexpr RFAttribute kAnswers[] = {
    answer<kindName>(u"name"),
    answer<kindName>(u"type"),
    answer<columnCount>(u"column.count"),
    answer<visualObjectNames>(u"visualobjects"),
    answer<rfSyntaxDataOf>(u"syntax.data"),
    answer<rfSyntaxOf>(u"syntax"),
    answer<objectNames>(u"objects"),
    answer<rfDescribeDataText>(u"data"),
    answer<rfDescribeBandNames>(u"bands"),
    unanswered(u"attributes"), // the object answers with the names of its parts as well
    unanswered(u"crosstab.columns"),
    unanswered(u"crosstab.rows"),
    unanswered(u"crosstab.sourcenames"),
    unanswered(u"crosstab.staticmode"),
    unanswered(u"crosstab.values"),
    unanswered(u"data.html"),
    unanswered(u"data.htmltable"),
    unanswered(u"data.xhtml"),
    unanswered(u"data.xml"),
    unanswered(u"data.xmldtd"),
    unanswered(u"data.xmlschema"),
    unanswered(u"data.xmlweb"),
    unanswered(u"data.xslfo"),
    answer<rowOnPage<&RFView::firstRow>>(u"firstrowonpage"),
    answer<rowOnPage<&RFView::lastRow>>(u"lastrowonpage"),
    unanswered(u"header"),
    answer<mostAcross<&RFScrollLimits::x>>(u"horizontalscrollmaximum"),
    answer<mostAcross<&RFScrollLimits::secondX>>(u"horizontalscrollmaximum2"),
    position<across<&RFView::scrollX>, RFViewPosition::across>(u"horizontalscrollposition"),
    position<across<&RFView::secondScrollX>, RFViewPosition::secondAcross>(u"horizontalscrollposition2"),
    position<across<&RFView::splitX>, RFViewPosition::split>(u"horizontalscrollsplit"),
    unanswered(u"queryclear").unlisted(),
    unanswered(u"querysort"),
    unanswered(u"selected"),
    unanswered(u"selected.data"),
    answer<storage>(u"storage"),
    unanswered(u"storagefull"),
    unanswered(u"trailer"),
    answer<mostDown>(u"verticalscrollmaximum"),
    position<down, RFViewPosition::down>(u"verticalscrollposition"),
};

} // namespace

std::span<const RFAttribute> rfReportAnswers() {
    return kAnswers;
}
