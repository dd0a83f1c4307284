// Page numbers. Pages are those of the layout; while printing they are the sheets, which may hold several newspaper
// columns side by side. On the screen a report without groups has as many pages as it fills views, and one that was
// never laid out is one page.
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/expr/page_marks.h"
#include "rf/engine/expr/web_paging.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

#include <ranges>

using namespace rfexpr;

namespace {

int columnsPerSheet(const RFInstance& instance) {
    bool hasColumns = instance.report && instance.units.isOnPaper();
    return hasColumns ? std::max<int>(1, instance.report->settings.print.columns) : 1;
}

int sheetsFor(int pages, const RFInstance& instance) {
    int columns = columnsPerSheet(instance);
    return std::max(1, (pages + columns - 1) / columns);
}

const RFRowLayout* layoutOfRow(const RFExprEvaluator& e) {
    const RFDataBuffer& rows = e.context.table.primary;
    return e.context.buffer == RFBufferKind::primary && rows.isRow(e.context.row) ? &rows.layout(e.context.row)
                                                                                  : nullptr;
}

// Groups may restart the count: these pages stand before the first one that counts.
int pagesBeforeRestart(const RFRowLayout* layout) {
    return layout ? std::max(0, layout->page - layout->groupPage) : 0;
}

int countOfPages(const RFExprEvaluator& e) {
    const RFInstance& instance = e.context.instance;
    const RFDataBuffer& rows = e.context.table.primary;
    if (!instance.pages.isPaginated)
        return rows.rowCount() > 0 ? rows.layout(rows.rowCount() - 1).groupPage : 1;
    int before = pagesBeforeRestart(layoutOfRow(e));
    auto behind = std::views::iota(std::clamp(e.context.row, 0, rows.rowCount()), rows.rowCount());
    auto next =
        std::ranges::partition_point(behind, [&](int row) { return pagesBeforeRestart(&rows.layout(row)) == before; });
    bool isLastRun = next == behind.end();
    int last = isLastRun ? instance.pages.count() : pagesBeforeRestart(&rows.layout(*next));
    return sheetsFor(last - before, instance);
}

// From 1, over the whole report.
int numberOfPage(const RFExprEvaluator& e) {
    const RFInstance& instance = e.context.instance;
    int32_t sheetHeight = instance.pages.pageHeight * columnsPerSheet(instance);
    if (instance.view.pageNumber > 0 && sheetHeight > 0 && !instance.pages.isOpen)
        return instance.view.scrollY / sheetHeight + 1;
    const RFRowLayout* layout = layoutOfRow(e);
    if (!layout)
        return 1;
    return instance.pages.isPaginated ? sheetsFor(layout->page, instance) : layout->groupPage;
}

double pageOnWeb(const RFWebPaging& web, const RFExprEvaluator& e, int row) {
    if (RFPageMarks* marks = e.context.instance.states.find<RFPageMarks>())
        marks->areMissed = true;
    return web.pageOf(row);
}

double page(RFExprEvaluator& e) {
    if (const RFWebPaging* web = RFWebPaging::of(e.context.instance))
        return pageOnWeb(*web, e, e.context.row);
    int before = pagesBeforeRestart(layoutOfRow(e)) / columnsPerSheet(e.context.instance);
    const int number = std::max(numberOfPage(e) - before, 1);
    return e.context.instance.pages.isOpen ? number : std::min(number, countOfPages(e));
}

// A nested report counts its own pages; these are the sheets of its owner.
double absolutePage(RFExprEvaluator& e) {
    if (RFWebPaging::of(e.context.instance))
        return page(e);
    if (const RFInstance& owner = rfNestedOwner(e.context.instance); &owner != &e.context.instance)
        return sheetsFor(owner.pages.pageAt(owner.view.scrollY), owner);
    return numberOfPage(e);
}
double pageCount(RFExprEvaluator& e) {
    if (const RFWebPaging* web = RFWebPaging::of(e.context.instance))
        return pageOnWeb(*web, e, e.context.table.primary.rowCount() - 1);
    return e.context.instance.layout->isExact() ? countOfPages(e) : kNullNumber;
}

// Reports wider than a sheet go on to the right.

double pageAcross(RFExprEvaluator& e) {
    if (RFWebPaging::of(e.context.instance))
        return 1;
    return rfNestedOwner(e.context.instance).view.sheetAcross + 1;
}

double pageCountAcross(RFExprEvaluator& e) {
    if (RFWebPaging::of(e.context.instance))
        return 1;
    const RFInstance& instance = rfNestedOwner(e.context.instance);
    return instance.units.isOnPaper() ? instance.layout->sheetsAcross() : 1;
}

constexpr RFExprOperation kPageFunctions[] = {
    {u"PAGE", kPage, "", kNumber, call<page>, kByServer, u"page()"},
    {u"PAGEABS", kPageAbsolute, "", kNumber, call<absolutePage>, kByServer, u"pageabs()"},
    {u"PAGEACROSS", 243, "", kNumber, call<pageAcross>, u"1", u"pageAcross()"},
    {u"PAGECOUNT", kPageCount, "", kNumber, call<pageCount>, kByServer, u"pageCount()"},
    {u"PAGECOUNTACROSS", 244, "", kNumber, call<pageCountAcross>, u"1", u"pageCountAcross()"},
};

} // namespace

std::span<const RFExprOperation> rfPageFunctions() {
    return kPageFunctions;
}
