/*
 * Writes the order and the criteria that came from pages as entries of the context, and takes
 * posted criteria into query mode. rfAcceptPostedCriteria() marks the request of the instance, and
 * without that mark rfPostedCriteriaText() gives nothing. rfAppendPageRequest() compares its text
 * with the one that the rows were retrieved by.
 */
#include "rf/output/web/posts/page_request.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

RFPageRequest& RFPageRequest::of(RFInstance& instance) {
    return instance.states.of<RFPageRequest>();
}

std::u16string rfPostedCriteriaText(RFInstance& instance) {
    const RFQueryMode* query = RFQueryMode::find(instance);
    RFMarkup entries, items;
    for (int row = 0; query && RFPageRequest::of(instance).hasCriteria && row < query->rowCount(); ++row) {
        items.clear();
        for (int column = 1; column < instance.columns->count(); ++column)
            if (const auto text = query->text(row, column); text && query->isShown(column))
                rfAppendContextItem(items, column, RFValueView::ofText(*text));
        // The sort row is written even when it is empty, because its entry is what turns that row
        // on again. Criteria rows without items are left out, but the others keep their numbers.
        const bool isSort = row < query->firstCriteriaRow();
        if (isSort || !items.empty())
            entries << std::u16string_view(isSort ? u"(QuerySort " : u"(Query ") << row << u" () (" << items << u"))";
    }
    return entries.release();
}

void rfAppendPageRequest(RFMarkup& out, RFInstance& instance) {
    const RFPageRequest& request = RFPageRequest::of(instance);
    const RFTable* table = instance.report->rowOwner().table.get();
    if (request.hasSort && table)
        out << u"(SortString '" << RFContextText{table->sort} << u"')";
    if (!request.retrievedBy.empty())
        out << request.retrievedBy << u"(Retrieve)";
    // The order of entries matters: the rows are first retrieved by the old criteria, and then
    // those typed since replace them without a retrieve. Equal texts add nothing, and criteria
    // that were emptied leave "(QueryClear)" alone.
    if (const std::u16string now = rfPostedCriteriaText(instance); now != request.retrievedBy)
        out << u"(QueryClear)" << now;
}

bool rfAcceptPostedCriteria(RFInstance& instance, const RFActionChange& change) {
    RFQueryMode& query = RFQueryMode::of(instance);
    const bool isSort = change.kind == RFWebKeyword::querySort;
    if ((!instance.isQueryMode && !query.Toggle()) || (isSort && !query.hasSortRow() && !query.ToggleSortRow()))
        return false;
    RFPageRequest::of(instance).hasCriteria = query.findsParts = true;
    const RFColumnTable& table = *instance.columns;
    // A sort entry goes to row 0, whatever number it carries.
    const int row = isSort ? 0 : change.row;
    for (const RFActionChange::Item& item : change.values) {
        if (!table.isColumn(item.column) || !table.primary.isRow(row) || !query.isShown(item.column))
            return false;
        // An item without text empties the criterion. Text that is there already is not entered
        // again, so it cannot be refused.
        const std::u16string text = item.text.value_or(u"");
        if (query.text(row, item.column).value_or(u"") != text && !query.AcceptCriteriaText(text, item.column, row))
            return false;
    }
    return true;
}
