#include "rf/output/web/page_context.h"

#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/row_identity.h"
#include "rf/output/web/posts/history_seal.h"
#include "rf/output/web/posts/page_request.h"
#include "rf/output/web/posts/seen_rows.h"
#include "rf/output/web/script/expr_script.h"

#include <cstdio>

namespace {

void appendDateTime(RFMarkup& out, const RFValueView& value) {
    const RFDateTime at = value.dateTime.withMidnight();
    char text[48];
    int length = 0;
    if (value.type != RFValueType::time)
        length = std::snprintf(text, sizeof text, "%4.4d-%2.2d-%2.2d ", at.year(), at.month + 1, at.day);
    if (value.type == RFValueType::date)
        --length;
    else
        length += std::snprintf(text + length, sizeof text - size_t(length), "%2.2d:%2.2d:%2.2d:%6.6d", at.hour,
                                at.minute, at.second, at.microseconds);
    out.ascii({text, size_t(length)});
}

// A new row has all its values, another one those that changed.
void appendValues(RFMarkup& out, const RFColumnTable& table, const RFRow& row) {
    out << u" (";
    for (int column = 1; column < table.count(); ++column) {
        const RFColumnDef& definition = table.columns[size_t(column)];
        const bool isValue = !definition.isDeleted() && !definition.isBlob() && !definition.compute;
        if (isValue && (row.isNew() || !row.originals || row.hasOriginal(column)))
            rfAppendContextItem(out, column, row.item(column).view(definition.type));
    }
    out << u"))";
}

bool hasValue(const RFColumnTable& table, const RFRow& row) {
    for (int column = 1; column < table.count(); ++column)
        if (!row.item(column).isNull())
            return true;
    return false;
}

void appendChangesOf(RFMarkup& out, const RFColumnTable& table, const RFDataBuffer& rows) {
    const bool isShown = rows.GetKind() == RFBufferKind::primary;
    for (int index = 0; index < rows.rowCount(); ++index) {
        const RFRow& row = rows.row(index);
        if (row.isNew()) {
            appendValues(out << u"(InsertRow " << (isShown ? index : 0), table, row);
            if (!row.isModified() && hasValue(table, row))
                out << u"(UnModifyRow " << (isShown ? index : 0) << u" )";
        } else if (row.isModified()) {
            out << std::u16string_view(isShown ? u"(ModifyRow " : u"(ModifyRowF ") << index << u' ';
            rfAppendRowKey(out, table, row);
            appendValues(out, table, row);
        }
    }
}

} // namespace

void RFContextText::writeTo(RFMarkup& out) const {
    for (const char16_t c : text) {
        if (c == u'\n' || c == u'\r')
            out << u'~' << (c == u'\n' ? u'n' : u'r');
        else if (c == u'<')
            out << u"~060";
        else if (c == u'\'' || c == u'"' || c == u'~')
            out << u'~' << c;
        else
            out << c;
    }
}

void rfAppendContextItem(RFMarkup& out, int column, const RFValueView& value) {
    out << u'(' << column;
    if (value.isNull()) {
        out << u" 1 )";
        return;
    }
    out << u" 0 '";
    if (rfIsNumeric(value.type))
        rfWriteExactNumber(out, value);
    else if (rfIsDateTime(value.type))
        appendDateTime(out, value);
    else
        out << RFContextText{value.text};
    out << u"')";
}

void rfAppendRowKey(RFMarkup& out, const RFColumnTable& table, const RFRow& row) {
    const std::vector<RFColumnDef>& columns = table.owner().columns;
    const bool isKnown = !row.isNew() && !table.instance.isQueryMode;
    out << u'(';
    for (int column = 1; column < int(columns.size()); ++column)
        if (const RFColumnDef& key = columns[size_t(column)]; rfIsKey(key))
            rfAppendContextItem(out, column, isKnown ? row.original(column).view(key.type) : RFValueView());
    out << u')';
}

void rfAppendRowChanges(RFMarkup& out, const RFWebGenArgs& args) {
    out << RFWebGenState::of(*args.instance).generation << u' ';
    if (!args.disableDataContext)
        rfAppendPageRequest(out, *args.instance);
    const RFDataRows dataRows(*args.instance);
    const RFColumnTable& table = *args.instance->columns;
    if (!args.disableDataContext) {
        RFMarkup changes;
        for (int index = 0; index < table.deleted.rowCount(); ++index) {
            if (table.deleted.row(index).isNew())
                continue;
            rfAppendRowKey(changes << u"(DeleteRow ", table, table.deleted.row(index));
            changes << u')';
        }
        appendChangesOf(changes, table, table.filtered);
        appendChangesOf(changes, table, table.primary);
        rfAppendSeenRows(changes, *args.instance);
        out << changes << rfHistorySeal(*args.instance, changes.view());
    }
    for (int index = 0; !args.disableRowSelectedState && index < table.primary.rowCount(); ++index) {
        const RFRow& row = table.primary.row(index);
        if (!table.primary.isSelected(index))
            continue;
        rfAppendRowKey(out << u"(SelectRow ", table, row);
        out << u' ' << index << u' ' << row.id << u" 1)";
    }
}

void rfAppendPageContext(RFMarkup& out, const RFWebGenArgs& args) {
    out << u'(' << args.objectName << u' ' << RFWebGenState::of(*args.instance).firstRow << u")(";
    rfAppendRowChanges(out, args);
    out << u')';
}
