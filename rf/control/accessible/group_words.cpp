/*
 * Gathers what a reader hears besides the rows themselves: headings and totals where groups
 * change, what stands above and below the rows, and the title of a group box. For the first two,
 * the functions choose the bands and the row that each band is read for. `wordsOf` turns the
 * visible elements of a band into one text, and these texts are joined with full stops, where
 * empty ones leave no trace.
 */
#include "rf/control/accessible/group_words.h"

#include "rf/control/accessible/element_order.h"
#include "rf/control/accessible/element_report.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/totals/totals.h"
#include "rf/output/bands/reading.h"
#include "runtime/text/text.h"

#include <ranges>

namespace {

// Elements are joined with spaces until one has a heading, and with commas from that one on. The
// texts "Sum" and "of group" and the figure 12 with the heading "Price" give "Sum of group, Price
// 12". A heading without a value is read as "Price blank", while an element with neither is left
// out.
std::u16string wordsOf(const RFElementReport& report, const RFBand& band, int row) {
    const RFReadTable table(report.instance());
    std::u16string words;
    bool hasHeadings = false;
    for (RFElement element : rfElementsOfBand(report.instance(), &band)) {
        element.row = row;
        if (!report.place(element).isVisible)
            continue;
        const std::u16string heading = rfFigureHeading(report, element, table);
        std::u16string text = rfElementValue(report, element).value_or(u"");
        if (element.object->kind == RFObjectKind::graph) {
            const CVAccessibleFacts chart = rfElementFacts(report, element);
            text = chart.name + u". " + chart.description;
        }
        const std::u16string_view value = ShrTrim(text);
        hasHeadings |= !heading.empty();
        if (!value.empty() || !heading.empty())
            words.append(words.empty() ? u""
                         : hasHeadings ? u", "
                                       : u" ")
                .append(heading.empty() ? heading : heading + u' ')
                .append(value.empty() ? u"blank" : value);
    }
    return words;
}

// One name for each value that a line of a crosstab is read with. Its headers have fewer texts than that.
std::u16string namesOfColumns(const RFElementReport& report, int row) {
    RFInstance& instance = report.instance();
    std::u16string words;
    for (RFElement element : rfElementsOfBand(instance, instance.report->detail.get())) {
        element.row = row;
        if (const auto* field = dynamic_cast<const RFDataGob*>(element.object);
            field && report.place(element).isVisible)
            words += (words.empty() ? u"" : u", ") + rfNameInTable(instance, *field, row);
    }
    return words;
}

} // namespace

std::u16string rfWordsBetweenGroups(RFRowframeCtrl& control, int from, int to, bool withTotals) {
    RFInstance& instance = control.instance();
    const auto& groups = instance.report->groups;
    if (groups.empty() || instance.isQueryMode)
        return {};
    RFTotals& totals = *instance.totals;
    // Has to come before the lookups below, which read the groups from the same `totals`.
    totals.refreshGroups(RFTotals::GroupOrder::keep);
    const auto rowsAround = [&](int level, int row) { return totals.group(level, totals.groupOfRow(level, row)); };
    int outermost = 0; // the outermost level at which the two rows are in different groups
    // If two rows share the group of level 0 but not that of level 1, `outermost` becomes 1, and
    // level 0 is not read again. If they share all groups, it becomes the number of levels, and
    // neither loop below runs. With `from` -1 it stays 0, so every level counts as entered.
    while (from >= 0 && outermost < int(groups.size()) &&
           totals.groupOfRow(outermost, from) == totals.groupOfRow(outermost, to))
        ++outermost;

    const RFElementReport report(control);
    std::u16string words;
    const auto add = [&](const std::u16string& more) { words += (words.empty() || more.empty() ? u"" : u". ") + more; };
    // Totals go from the innermost group outwards, each read for the last row of the group that is
    // left; `end` is one behind that row. The headings then go from the outside inwards, each for
    // the first row of the group that is entered.
    for (int level = int(groups.size()) - 1; withTotals && from >= 0 && level >= outermost; --level)
        add(wordsOf(report, groups[size_t(level)]->trailer, rowsAround(level, from).end - 1));
    for (int level = outermost; level < int(groups.size()); ++level)
        add(wordsOf(report, groups[size_t(level)]->header, rowsAround(level, to).first));
    return words;
}

std::u16string rfWordsBeyondRows(RFRowframeCtrl& control, RFBeyondRows side) {
    const RFRowframe& report = *control.instance().report;
    const RFElementReport elements(control);
    std::u16string words;
    const auto addWords = [&](const std::u16string& more) {
        words += (words.empty() || more.empty() ? u"" : u". ") + more;
    };
    const auto add = [&](const RFBand& band, int row) { addWords(wordsOf(elements, band, row)); };
    if (side == RFBeyondRows::above) {
        if (report.foreground)
            add(*report.foreground, -1);
        // In a crosstab the names of the columns take the place of the header bands after the
        // first. Without rows there is no row to ask for these names, so all header bands are read
        // as in other reports.
        const bool isCrosstab = control.instance().presentation == RFPresentation::crosstab && report.RowCount() > 0;
        for (const auto& header : report.headers | std::views::take(isCrosstab ? 1 : report.headers.size()))
            add(*header, -1);
        if (isCrosstab)
            addWords(namesOfColumns(elements, control.instance().columns->currentRow));
        return words;
    }
    // The last row of the report is also the last one of a group at each level, so it serves for
    // all trailers. They are read from the innermost group outwards, before the totals of the
    // whole report.
    for (const auto& group : report.groups | std::views::reverse)
        add(group->trailer, report.RowCount() - 1);
    for (const RFBand* band : {report.summary.get(), report.footer.get()})
        if (band)
            add(*band, -1);
    return words;
}

std::u16string rfWordsOfBoxAround(RFRowframeCtrl& control, const RFElement& element) {
    RFInstance& instance = control.instance();
    const RFGroupBoxGob* const box =
        rfFormHabits(instance).readersHearLabels() ? rfGroupBoxAround(*element.object) : nullptr;
    if (!box)
        return {};
    const RFRowPass pass(*instance.columns);
    // Evaluated for the row of the element, as the title may be an expression that differs from
    // row to row.
    const std::u16string title =
        rfAccessibleNameFromText(rfInstanceEvalStringProperty(instance, element.row, box->text));
    const RFColumnGob* const column = element.column();
    return column && rfSpokenName(instance, *column, element.row) == title ? std::u16string() : title;
}
