/*
 * Makes a keyed hash over the row changes of an action history, and later tells whether a history
 * still fits it. sealOf joins the changes, `seen`, the update table, the column names and the
 * rights of the report into one text. rfHistorySeal and rfIsSealed both go through it, so a change
 * to its parts or their order makes earlier seals fail.
 */
#include "rf/output/web/posts/history_seal.h"

#include "platform/keyed_hash.h"
#include "platform/process/shared_marks.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"

namespace {

std::string key() {
    // A seal fits only under the key it was made with; processes that do not get the same key from
    // CVSharedMarks need the setting.
    const std::u16string shared = ShrProfileGetString(u"DataStore Behavior", u"HTMLContextKey");
    return shared.empty() ? CVSharedMarks::ofUser().key() : ShrToUtf8(shared);
}

bool changesRow(const RFActionChange& change) {
    using enum RFWebKeyword;
    return change.kind == insertRow || change.kind == deleteRow || change.kind == modifyRow ||
           change.kind == modifyRowF || change.kind == unmodifyRow;
}

// The length stands before a text, so that no two histories make the same text for the seal.
void appendText(RFMarkup& out, std::u16string_view text) {
    // `ab` and `c` give `2:ab1:c`, while `a` and `bc` give `1:a2:bc`.
    out << int64_t(text.size()) << u':' << text;
}

void appendItems(RFMarkup& out, const RFActionChange::Items& items) {
    out << int64_t(items.size()) << u'(';
    for (const RFActionChange::Item& item : items) {
        // The sign tells a missing text from an empty one: column 3 gives `3-0:` or `3=0:`.
        out << item.column << (item.text ? u'=' : u'-');
        appendText(out, item.text.value_or(u""));
    }
}

// What one page lets its users change, another one of the same table may only show.
void appendRights(RFMarkup& out, const RFRowframe& report) {
    // Expressions enter by their source, not by the value they have in a row.
    const auto sourceOf = [](const RFProperty& property) {
        return property ? std::u16string_view(property->source) : std::u16string_view();
    };
    out << int(report.settings.isReadOnly);
    report.forEachObject([&](const RFGob& object) {
        if (object.kind == RFObjectKind::button)
            appendText(out, sourceOf(static_cast<const RFButtonGob&>(object).action));
        if (object.kind != RFObjectKind::column || !rfIsTabStop(object))
            return;
        const auto& field = static_cast<const RFColumnGob&>(object);
        out << u' ' << field.column << u' ' << int(rfIsDisplayOnly(field)) << u' ';
        appendText(out, sourceOf(field.protect));
    });
    for (const RFColumnDef& column : report.instance.columns->columns)
        appendText(out, sourceOf(column.validation));
}

// Empty when no row changed.
std::string sealOf(const RFInstance& instance, const RFActionContext& context) {
    RFMarkup text;
    for (const RFActionChange& change : context.history) {
        if (!changesRow(change))
            continue;
        text << int(change.kind) << u' ' << change.row << u' ';
        appendItems(text, change.keys);
        appendItems(text, change.values);
    }
    // This must come before the parts below, which add characters even when their texts are empty.
    if (text.empty())
        return {};
    appendText(text, context.seen.value_or(u""));
    const RFTable* table = instance.report->rowOwner().table.get();
    appendText(text, table ? table->updateTable : u"");
    for (const RFColumnDef& column : instance.columns->owner().columns)
        appendText(text, column.name);
    appendRights(text, instance.report->rowOwner());
    return cvKeyedHash(key(), ShrToUtf8(text.view()));
}

} // namespace

std::u16string rfHistorySeal(const RFInstance& instance, std::u16string_view entries) {
    // Entries that do not parse give no seal, just as those that change no row.
    const auto context = RFActionContext::Parse(rfJoined(u"(page 0)(0 ", entries, u')'));
    const std::string seal = context ? sealOf(instance, *context) : "";
    return seal.empty() ? u"" : rfJoined(u"(Seal '", ShrFromUtf8(seal), u"')");
}

// Without a seal this is false even for a history that changes no row.
bool rfIsSealed(const RFInstance& instance, const RFActionContext& context) {
    return context.seal && cvIsSameHash(ShrToUtf8(*context.seal), sealOf(instance, context));
}
