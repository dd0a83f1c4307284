/*
 * Judges by the report's objects, its present rows and the page options whether a field, a button
 * or a deletion is on offer. Questions about fields go through hasFieldThat(), those about buttons
 * through hasButtonIn(), which also looks into nested reports. Both need to know which rows a band
 * outside the detail stands for. rowsOf() learns that from one rendering that writes nothing and
 * keeps the answer, so an object of this class fits the rows only as they were then.
 */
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
#include "runtime/value/null_code.h"

#include <algorithm>

namespace {

bool changesRows(RFWebKeyword action) {
    using enum RFWebKeyword;
    return action == appendRow || action == insertRow || action == deleteRow || action == update;
}

// The action can be an expression with another result in each row, so it is evaluated for the row
// and then compared by the keyword that its web name has.
bool isFor(RFWebKeyword action, const RFButtonGob& button, int row, const RFWebGenArgs& args) {
    const auto code = RFButtonAction(rfInstanceEvalInteger(*args.instance, row, button.action));
    return rfWebKeywordOf(rfWebActionName(code, args)) == action;
}

// Most buttons have one action, and then no row need be asked.
bool isNeverFor(RFWebKeyword action, const RFButtonGob& button, const RFWebGenArgs& args) {
    // Without an action, or with a constant one, row 0 answers for all rows. A computed action is
    // never ruled out here, since some row may still give the one that is asked for.
    return (!button.action || button.action->isConstant()) && !isFor(action, button, 0, args);
}

bool isShownIn(int row, const RFButtonGob& button, RFWebKeyword action, const RFWebGenArgs& args) {
    RFInstance& instance = *args.instance;
    return isFor(action, button, row, args) && rfIsVisible(instance, button, row) && button.isEnabled(instance, row);
}

// A browser sends a code as it is written, without blanks that a database would add.
bool isPostedAs(const RFValueView& value, std::u16string_view code, const RFColumnGob& field) {
    // An empty code means null in a column that is not text, and in a text column where empty text
    // is null; elsewhere it is a text of no characters. Only text is compared with the code, and
    // exactly: "AB " is not posted as "AB". Of other types it is enough here that the value is not
    // null.
    const bool isText = rfIsText(value.type);
    if (code == kNullCode || (code.empty() && (!isText || rfEmptyTextIsNull(field))))
        return value.isNull();
    return !value.isNull() && (!isText || value.text == code);
}

// The buttons of a report in the page of another post that page.
RFWebGenArgs argsOfNested(RFInstance& child, const RFWebGenArgs& parent) {
    RFWebGenArgs args(child);
    // Only the options are taken from the parent. The instance that the constructor has set stays
    // that of the child.
    static_cast<RFHtmlGenRuntimeOptions&>(args) = parent;
    args.inputForm = false;
    return args;
}

// Goes through a page without writing it: for which rows do its bands stand?
class BandRows final : public RFTextRenderer {
public:
    BandRows(const RFWebGenArgs& args, int firstRow) : m_args(args), m_firstRow(firstRow) {}

    void Begin(RFInstance&) override {}
    RFRenderedRows GetRowRange() override { return rfWebRowsFrom(*m_args.instance, m_firstRow); }
    void BeginDocument() override {}
    void BeginBlock(int, bool) override {}
    void EndDocument(std::u16string&) override {}
    bool WantsBackground() const override { return m_args.renderBackground; }
    bool WantsForeground() const override { return m_args.renderForeground; }
    std::unique_ptr<RFTextRegion> CreateRegion(const RFBand& band) override {
        // Each region keeps a reference to its band's set. That works because entries of a
        // std::map stay where they are while further bands add theirs.
        return std::make_unique<Region>(m_args.instance->columns->primary, band.kind, found[&band]);
    }

    std::map<const RFBand*, std::set<int32_t>> found;

private:
    struct Region final : RFTextRegion {
        Region(const RFDataBuffer& rows, RFBandKind kind, std::set<int32_t>& found)
            : m_rows(rows), m_kind(kind), m_found(found) {}
        void Render(int row, bool, int) override {
            // A band that is rendered without a row notes 0 in place of an id.
            if (m_kind != RFBandKind::detail) // that has all rows
                m_found.insert(m_rows.isRow(row) ? m_rows.row(row).id : 0);
        }
        const RFDataBuffer& m_rows;
        const RFBandKind m_kind;
        std::set<int32_t>& m_found;
    };

    const RFWebGenArgs& m_args;
    const int m_firstRow;
};

} // namespace

// The options are copied, so a caller may pass a temporary, as hasButtonIn() does. The script and
// the elements are built from that copy, which is why m_args has to be declared before them.
RFPageOffer::RFPageOffer(const RFWebGenArgs& args, int firstRow)
    : m_instance(*args.instance), m_args(args), m_script(m_args), m_elements(m_args, m_script, {}),
      m_firstRow(firstRow) {}

const std::set<int32_t>& RFPageOffer::rowsOf(const RFBand& band) const {
    if (!m_rows) {
        BandRows rows(m_args, m_firstRow);
        std::u16string page;
        RFRenderDriver(rows, m_instance).Render(page);
        m_rows = std::move(rows.found);
    }
    // A band that the page did not render gets an empty set here, and so offers nothing.
    return (*m_rows)[&band];
}

bool RFPageOffer::letsEdit() const {
    return !m_instance.report->settings.isReadOnly && !m_args.displayOnly;
}

bool RFPageOffer::mayLetType(int column) const {
    // Only a constant `protect` shuts a field for good, and row 0 can answer for it. One that
    // depends on the row counts as open, as some row may open it.
    const auto isShut = [&](const RFProperty& protect) {
        return protect && protect->isConstant() && rfInstanceEvalInteger(m_instance, 0, protect) != 0;
    };
    bool isFound = m_args.clientScriptable;
    m_instance.report->forEachObject([&](const RFGob& object) {
        if (object.kind != RFObjectKind::column || static_cast<const RFColumnGob&>(object).column != column)
            return;
        const auto& field = static_cast<const RFColumnGob&>(object);
        isFound |= rfIsTabStop(field) && !rfIsDisplayOnly(field) && !isShut(field.protect);
    });
    return isFound && letsEdit();
}

bool RFPageOffer::mayLetDelete() const {
    bool isFound = m_args.clientScriptable;
    // As with typing, a doubt counts as yes: a button whose action is computed might delete in
    // some row. hasButton() decides for the row itself.
    m_instance.report->forEachObject([&](const RFGob& object) {
        isFound |= object.kind == RFObjectKind::button &&
                   !isNeverFor(RFWebKeyword::deleteRow, static_cast<const RFButtonGob&>(object), m_args);
    });
    return isFound && letsEdit();
}

bool RFPageOffer::hasField(int column, int row) const {
    return hasFieldThat(column, row, [](const RFColumnGob&) { return true; });
}

bool RFPageOffer::canGive(int column, int row, const RFValueView& value) const {
    return hasFieldThat(column, row, [&](const RFColumnGob& field) {
        // The field must have a code for the value, and that code must mean this very value when
        // it is posted. Text must also fit the field's length and its mask, which are asked for
        // this row.
        const std::optional<std::u16string> code = rfOfferedCode(m_instance, field, value);
        return code && isPostedAs(value, *code, field) &&
               (!rfIsText(value.type) || (!rfRoomWhenTooLong(m_instance, row, field, value.text) &&
                                          !rfIsBeyondMask(m_instance, row, field, value.text)));
    });
}

bool RFPageOffer::hasFieldThat(int column, int row, const std::function<bool(const RFColumnGob&)>& is) const {
    if (m_args.clientScriptable)
        return true;
    const RFDataBuffer& rows = m_instance.columns->primary;
    bool isFound = false;
    m_instance.report->forEachObject([&](RFGob& object) {
        if (isFound || object.kind != RFObjectKind::column || static_cast<RFColumnGob&>(object).column != column)
            return;
        const auto& field = static_cast<const RFColumnGob&>(object);
        // A column can have several fields, and the first that passes is enough. A field in the
        // detail band stands in every row; in another band it counts only for the rows that the
        // band stands for. The rendering behind rowsOf() comes after the cheaper tests, so that
        // many questions never need it.
        isFound = rfObjectTakesFocus(m_instance, field, row) && m_elements.takesInput(field, row) &&
                  (field.band->kind == RFBandKind::detail ||
                   (rows.isRow(row) && rowsOf(*field.band).contains(rows.row(row).id))) &&
                  is(field);
    });
    return isFound;
}

bool RFPageOffer::hasFields() const {
    const std::vector<RFGob*> stops = rfTabStops(*m_instance.report);
    // Fields can be saved from only where the page has an input form, and a field that is for
    // display only does not count.
    return m_args.inputForm && std::ranges::any_of(stops, [&](const RFGob* stop) {
               return stop->kind == RFObjectKind::column && !rfIsDisplayOnly(static_cast<const RFColumnGob&>(*stop));
           });
}

bool RFPageOffer::hasButton(RFWebKeyword action, int row) const {
    if (!changesRows(action))
        return true;
    // This comes before all that follows, so a locked row is not deleted even where a button
    // offers it. Without a row (-1) nothing is locked, and the buttons decide.
    if (action == RFWebKeyword::deleteRow && isLocked(row))
        return false;
    return letsEdit() &&
           (m_args.clientScriptable || (action == RFWebKeyword::update && hasFields()) || hasButtonIn(action, row));
}

bool RFPageOffer::isLocked(int row) const {
    if (m_args.clientScriptable || !m_instance.columns->primary.isRow(row))
        return false;
    bool isShut = false, isOpen = false;
    m_instance.report->forEachObject([&](const RFGob& object) {
        if (object.kind != RFObjectKind::column || object.band->kind != RFBandKind::detail || !rfIsTabStop(object))
            return;
        const auto& field = static_cast<const RFColumnGob&>(object);
        // Only a `protect` that depends on the row can lock it. Any other field in the detail band
        // that may be typed into keeps the row open. With one field shut by its expression and a
        // second one by a constant, the row is locked; if the second has no `protect`, it is not.
        const bool isOfRow = field.protect && !field.protect->isConstant(); // else no row has it
        if (isOfRow && rfObjectRefusesFocus(m_instance, field, row))
            isShut = true;
        else
            isOpen |= mayLetType(field.column);
    });
    return isShut && !isOpen;
}

int RFPageOffer::roomForNewRows() const {
    constexpr int kMostNewRows = 1000;
    const RFDataBuffer& rows = m_instance.columns->primary;
    int waiting = 0;
    for (int row = 0; row < rows.rowCount(); ++row)
        waiting += rows.row(row).isNew();
    // Every new row that is not saved yet takes one place: with 990 waiting there is room for 10,
    // with 1200 for none.
    return std::max(kMostNewRows - waiting, 0);
}

bool RFPageOffer::hasButtonIn(RFWebKeyword action, int row) const {
    const RFDataBuffer& rows = m_instance.columns->primary;
    bool isFound = false;
    m_instance.report->forEachObject([&](RFGob& object) {
        if (isFound)
            return;
        if (object.kind == RFObjectKind::report) {
            // A row number of this report means nothing in the nested one, so there a button in
            // any row will do.
            RFInstance* const child = static_cast<RFReportGob&>(object).child();
            isFound = child && RFPageOffer(argsOfNested(*child, m_args), 0).hasButtonIn(action, -1);
        }
        if (object.kind != RFObjectKind::button)
            return;
        const auto& button = static_cast<const RFButtonGob&>(object);
        if (isNeverFor(action, button, m_args))
            return;
        const auto isThere = [&](int each) { return isShownIn(each, button, action, m_args); };
        // Outside the detail band the posted row does not matter: the button is asked for the rows
        // that its band stands for. An id that is not found, such as the 0 of a band without a
        // row, is asked as row 0.
        if (object.band->kind != RFBandKind::detail)
            isFound = std::ranges::any_of(rowsOf(*object.band),
                                          [&](int32_t id) { return isThere(std::max(rows.FindRowById(id, 0), 0)); });
        else if (row >= 0)
            isFound = isThere(row);
        else
            for (int each = 0; !isFound && each < rows.rowCount(); ++each)
                isFound = isThere(each);
    });
    return isFound;
}
