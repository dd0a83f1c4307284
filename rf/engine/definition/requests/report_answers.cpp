/*
 * Holds the table of questions that can be put to a report as a whole. A row joins a name either
 * to a function that makes a text of the report, or to an empty codec if the name is known here
 * but answered elsewhere. The functions read the report and change nothing; they give counts,
 * names, syntax and figures of memory. rfReportAnswers hands the table out.
 */
#include "rf/engine/definition/requests/report_answers.h"

#include "rf/engine/definition/short_writer.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

namespace {

// Listed here, and answered by a room above (RFExtensions::reportAnswers) or not at all.
constexpr RFAttributeCodec kUnanswered = {nullptr, nullptr, nullptr};
constexpr RFAttribute unanswered(std::u16string_view name) {
    return custom(name, kUnanswered).answersOnly();
}

std::u16string kindName(const RFRowframe&) {
    return u"rowframe";
}

std::u16string columnCount(const RFRowframe& report) {
    int count = 0;
    // Place 0 is no column, so the count starts at 1, and numbers without a column add nothing.
    // With count() at 5 and no column at number 3, places 1 to 4 are looked at and the answer is
    // 3.
    for (int column = 1; column < report.instance.columns->count(); ++column)
        count += report.instance.columns->isColumn(column);
    return ShrIntegerText(count);
}

// What the rows take, and about what the definition does.
struct Memory {
    int64_t bytes = 0, pieces = 0;
};

Memory memoryOf(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    int64_t objects = 0;
    // The cast is needed because forEachObject takes a report that is not const; this callback
    // only counts.
    const_cast<RFRowframe&>(report).forEachObject([&](RFGob&) { ++objects; });
    // A rough figure: each object counts with the size of an RFColumnGob, whatever its kind, and
    // what objects hold outside themselves is left out.
    const size_t definition =
        sizeof(RFInstance) + sizeof report + table.columns.size() * sizeof(RFColumnDef) + objects * sizeof(RFColumnGob);
    // The pieces are places for columns, objects, and rows of all three buffers. With 4 places, 6
    // objects and 100 primary, 20 filtered and 5 deleted rows there are 135.
    return {int64_t(definition + table.shownRows()->bytesUsed()),
            table.count() + objects + table.primary.rowCount() + table.filtered.rowCount() + table.deleted.rowCount()};
}

std::u16string storage(const RFRowframe& report) {
    return ShrIntegerText(memoryOf(report).bytes);
}

std::u16string storageInFull(const RFRowframe& report) {
    const Memory memory = memoryOf(report);
    const std::u16string bytes = ShrIntegerText(memory.bytes);
    // One figure serves as both total and allocated, and free is a fixed 0, as in
    // "Total:2048,Count:135,Alloc:2048,Free:0".
    return u"Total:" + bytes + u",Count:" + ShrIntegerText(memory.pieces) + u",Alloc:" + bytes + u",Free:0";
}

std::u16string objectNames(const RFRowframe& report) {
    return rfDescribeObjectNames(report, false);
}

std::u16string visualObjectNames(const RFRowframe& report) {
    return rfDescribeObjectNames(report, true);
}

// RFRowframe::Describe asks the room's reportAnswers before the report's own attributes, so a
// question answered there does not get as far as these.
constexpr RFAttribute kAnswers[] = {
    answer<kindName>(u"name"),
    answer<kindName>(u"type"),
    answer<columnCount>(u"column.count"),
    answer<visualObjectNames>(u"visualobjects"),
    answer<rfSyntaxDataOf>(u"syntax.data"),
    answer<rfSyntaxOf>(u"syntax"),
    answer<rfShortSyntaxOf>(u"syntax.short").unlisted(),
    answer<objectNames>(u"objects"),
    answer<rfDescribeDataText>(u"data"),
    answer<rfDescribeBandNames>(u"bands"),
    unanswered(u"attributes"), // RFRowframe::Describe answers it, with the names of the report's parts as well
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
    unanswered(u"firstrowonpage"),
    unanswered(u"lastrowonpage"),
    unanswered(u"header"),
    unanswered(u"import.doubts").unlisted(),
    unanswered(u"import.earlier").unlisted(),
    unanswered(u"import.sums").unlisted(),
    unanswered(u"horizontalscrollmaximum"),
    unanswered(u"horizontalscrollmaximum2"),
    unanswered(u"horizontalscrollposition"),
    unanswered(u"horizontalscrollposition2"),
    unanswered(u"horizontalscrollsplit"),
    unanswered(u"selected"),
    unanswered(u"selected.data"),
    answer<storage>(u"storage"),
    answer<storageInFull>(u"storagefull"),
    unanswered(u"trailer"),
    unanswered(u"verticalscrollmaximum"),
    unanswered(u"verticalscrollposition"),
};

} // namespace

// The span points at a constant table that lives as long as the program, so callers may keep it.
std::span<const RFAttribute> rfReportAnswers() {
    return kAnswers;
}
