#include "rf/output/web/posts/page_offer.h"

#include "rf/engine/definition/bands/band.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/web/page_elements.h"
#include "rf/output/web/script/client_script.h"

#include <algorithm>

namespace {

bool changesRows(RFWebKeyword action) {
    using enum RFWebKeyword;
    return action == appendRow || action == insertRow || action == deleteRow || action == update;
}

bool isFor(RFWebKeyword action, const RFButtonGob& button, int row, const RFWebGenArgs& args) {
    const auto code = RFButtonAction(rfInstanceEvalInteger(*args.instance, row, button.action));
    return rfWebKeywordOf(rfWebActionName(code, args)) == action;
}

// Most buttons have one action, and then no row need be asked.
bool isNeverFor(RFWebKeyword action, const RFButtonGob& button, const RFWebGenArgs& args) {
    return (!button.action || button.action->isConstant()) && !isFor(action, button, 0, args);
}

bool isShownIn(int row, const RFButtonGob& button, RFWebKeyword action, const RFWebGenArgs& args) {
    RFInstance& instance = *args.instance;
    return isFor(action, button, row, args) && rfIsVisible(instance, button, row) && button.isEnabled(instance, row);
}

bool isField(const RFGob& object) {
    return object.kind == RFObjectKind::column && rfIsTabStop(object) &&
           !rfIsDisplayOnly(static_cast<const RFColumnGob&>(object)) &&
           rfWebHasField(static_cast<const RFColumnGob&>(object));
}

// A browser sends a code as it is written, without blanks that a database would add.
bool isPostedAs(const RFValueView& value, std::u16string_view code, const RFColumnGob& field) {
    const bool isText = rfIsText(value.type);
    if (code == u"null!" || (code.empty() && (!isText || rfEmptyTextIsNull(field))))
        return value.isNull();
    return !value.isNull() && (!isText || value.text == code);
}

// The buttons of a report in the page of another post that page.
RFWebGenArgs argsOfNested(RFInstance& child, const RFWebGenArgs& parent) {
    RFWebGenArgs args(child);
    static_cast<RFHtmlGenRuntimeOptions&>(args) = parent;
    args.inputForm = false;
    return args;
}

} // namespace

RFPageOffer::RFPageOffer(RFInstance& instance) : m_instance(instance), m_args(instance) {}

bool RFPageOffer::letsEdit() const {
    return !m_instance.report->settings.isReadOnly && !m_args.displayOnly;
}

bool RFPageOffer::hasField(int column, int row) const {
    return hasFieldThat(column, row, [](const RFColumnGob&) { return true; });
}

bool RFPageOffer::canGive(int column, int row, const RFValueView& value) const {
    return hasFieldThat(column, row, [&](const RFColumnGob& field) {
        const std::optional<std::u16string> code = rfOfferedCode(m_instance, field, value);
        return code && isPostedAs(value, *code, field) &&
               (!rfIsText(value.type) || (!rfRoomWhenTooLong(m_instance, row, field, value.text) &&
                                          !rfIsBeyondMask(m_instance, row, field, value.text)));
    });
}

bool RFPageOffer::hasFieldThat(int column, int row, const std::function<bool(const RFColumnGob&)>& is) const {
    if (m_args.clientScriptable)
        return true;
    bool isFound = false;
    m_instance.report->forEachObject([&](RFGob& object) {
        isFound |= isField(object) && static_cast<RFColumnGob&>(object).column == column &&
                   rfObjectTakesFocus(m_instance, object, row) && is(static_cast<RFColumnGob&>(object));
    });
    return isFound;
}

bool RFPageOffer::hasFields() const {
    bool isFound = false;
    m_instance.report->forEachObject([&](const RFGob& object) { isFound |= isField(object); });
    return isFound;
}

bool RFPageOffer::hasButton(RFWebKeyword action, int row) const {
    if (!changesRows(action))
        return true;
    return letsEdit() && (m_args.clientScriptable || (action == RFWebKeyword::update && hasFields()) ||
                          hasButtonIn(m_args, action, row));
}

int RFPageOffer::roomForNewRows() const {
    constexpr int kMostNewRows = 1000;
    const RFDataBuffer& rows = m_instance.columns->primary;
    int waiting = 0;
    for (int row = 0; row < rows.rowCount(); ++row)
        waiting += rows.row(row).isNew();
    return std::max(kMostNewRows - waiting, 0);
}

bool RFPageOffer::hasButtonIn(const RFWebGenArgs& args, RFWebKeyword action, int row) const {
    RFInstance& instance = *args.instance;
    const int rowCount = std::max(instance.columns->primary.rowCount(), 1); // a header needs none
    bool isFound = false;
    instance.report->forEachObject([&](RFGob& object) {
        if (isFound)
            return;
        if (object.kind == RFObjectKind::report) {
            RFInstance* const child = static_cast<RFReportGob&>(object).child();
            isFound = child && hasButtonIn(argsOfNested(*child, args), action, -1);
        }
        if (object.kind != RFObjectKind::button)
            return;
        const auto& button = static_cast<const RFButtonGob&>(object);
        if (isNeverFor(action, button, args))
            return;
        const bool isOfRow = row >= 0 && object.band->kind == RFBandKind::detail;
        for (int each = isOfRow ? row : 0; !isFound && each < (isOfRow ? row + 1 : rowCount); ++each)
            isFound = isShownIn(each, button, action, args);
    });
    return isFound;
}
