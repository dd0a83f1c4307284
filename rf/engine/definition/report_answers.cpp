/*
 * Lists the read-only attributes of the report as a whole, such as its counts, scroll positions
 * and syntax, and computes each answer when it is asked for. An answer is a plain function from
 * the report to a text; the templates wrap it into a codec and a table row. Other names are listed
 * without a function, so that the table has them but gives no text. rfReportAnswers hands out the
 * finished table.
 */
#include "rf/engine/definition/report_answers.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/writer.h"
#include "runtime/text/text.h"

namespace {

using rfattribute::ownerAs;

// The function is a template argument, so each answer gets a codec of its own and the lambda needs
// no captured state. Such a function must take the report as const and return something answerText
// accepts.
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

// All three functions are null, so a row made with this can be neither read, answered nor written
// by its codec.
constexpr RFAttributeCodec kUnanswered = {nullptr, nullptr, nullptr};
constexpr RFAttribute unanswered(std::u16string_view name) {
    return custom(name, kUnanswered).answersOnly();
}

std::u16string kindName(const RFRowframe&) {
    return u"rowframe";
}

std::u16string columnCount(const RFRowframe& report) {
    // Starts at 1, so entry 0 is never counted, and entries that are no columns add nothing. With
    // a count() of 5 and columns at 1, 2 and 4 the answer is 3.
    int count = 0;
    for (int column = 1; column < report.instance.columns->count(); ++column)
        count += report.instance.columns->isColumn(column);
    return ShrIntegerText(count);
}

// Counted from 1, as people do.
template <auto Row>
std::u16string rowOnPage(const RFRowframe& report) {
    // The view counts rows from 0. In a report of 10 rows, row 0 gives 1 and row 9 gives 10.
    // Without rows the smaller value is the row count, so the answer is 0 and not 1.
    return ShrIntegerText(std::min(report.instance.view.*Row + 1, report.instance.columns->primary.rowCount()));
}

template <auto Pixels>
std::u16string across(const RFRowframe& report) {
    // The view keeps pixels, while the answer is in the units of the report. Across and down have
    // separate conversions, so a new answer must pick the one for its direction.
    return ShrIntegerText(report.instance.units.fromPixelsX(report.instance.view.*Pixels));
}

std::u16string scrolledDown(const RFRowframe& report) {
    return ShrIntegerText(report.instance.units.fromPixelsY(report.instance.view.scrollY));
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

// Both "name" and "type" give the fixed word of kindName.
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
    unanswered(u"horizontalscrollmaximum"),
    unanswered(u"horizontalscrollmaximum2"),
    answer<across<&RFView::scrollX>>(u"horizontalscrollposition"),
    answer<across<&RFView::secondScrollX>>(u"horizontalscrollposition2"),
    answer<across<&RFView::splitX>>(u"horizontalscrollsplit"),
    unanswered(u"queryclear").unlisted(),
    unanswered(u"querysort"),
    unanswered(u"selected"),
    unanswered(u"selected.data"),
    answer<storage>(u"storage"),
    unanswered(u"storagefull"),
    unanswered(u"trailer"),
    unanswered(u"verticalscrollmaximum"),
    answer<scrolledDown>(u"verticalscrollposition"),
};

} // namespace

// The span points into a constant table that lives as long as the program, so a caller may keep
// it.
std::span<const RFAttribute> rfReportAnswers() {
    return kAnswers;
}
