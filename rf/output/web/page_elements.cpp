#include "rf/output/web/page_elements.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/group_box.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/items/added_object.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/web/script/client_script.h"

#include <algorithm>

RFWebElements::RFWebElements(const RFWebGenArgs& args, const RFClientScript& script, const Rules& rules)
    : m_args(args), m_instance(*args.instance), m_script(script), m_rules(rules),
      m_filtersKeys(rfWebEngineSwitch(u"HTMLGenOnKeyPress", true)) {}

RFWebElement RFWebElements::elementOf(const RFGob& object, const RFWebItem& item, int row) const {
    using enum RFWebElement;
    const int meant = rfRowMeantBy(object, std::max(row, 0));
    switch (object.kind) {
    case RFObjectKind::text:
        return text;
    case RFObjectKind::compute:
        return ofCompute(static_cast<const RFComputeGob&>(object), meant);
    case RFObjectKind::column:
        return ofColumn(static_cast<const RFColumnGob&>(object), item, meant);
    case RFObjectKind::bitmap:
        return picture;
    case RFObjectKind::line:
        return item.style.height != 0 ? line : none;
    case RFObjectKind::rectangle:
        return rectangle;
    case RFObjectKind::groupBox:
        return groupBox;
    case RFObjectKind::graph:
        return m_args.renderGraph ? graph : none;
    case RFObjectKind::button: {
        const bool isShown = m_rules.isPrinted ? m_instance.report->settings.print.hasButtons
                                               : rfIsButtonOnPage(rfWebActionOf(m_instance, object, meant), m_args);
        return isShown ? button : none;
    }
    case RFObjectKind::report:
        return m_rules.hasNestedReports ? report : none;
    case RFObjectKind::ellipse:
    case RFObjectKind::roundRectangle:
    case RFObjectKind::tableBlob:
    case RFObjectKind::crosstab:
    case RFObjectKind::ole:
    case RFObjectKind::inkPicture:
    case RFObjectKind::custom:
        break;
    }
    return none;
}

bool RFWebElements::isPlain(const RFTextualGob& object, int row) const {
    return !rfWebIsMarkup(m_instance, object, row) &&
           rfInstanceEvalStringProperty(m_instance, row, object.htmlLink.link).empty();
}

// One that is a link, markup or rich text stays as the server wrote it.
RFWebElement RFWebElements::ofCompute(const RFComputeGob& field, int row) const {
    if (field.expression->kind == RFExprKind::bitmap && !m_rules.isTemplate &&
        !m_instance.report->settings.showsDefinition)
        return RFWebElement::picture;
    const bool isCalculated = m_args.inputForm && m_script.isDefined(field) && !rfShowsRichText(m_instance, field);
    return isCalculated && isPlain(field, row) ? RFWebElement::calculated : RFWebElement::text;
}

RFWebElement RFWebElements::ofColumn(const RFColumnGob& column, const RFWebItem& item, int row) const {
    using enum RFWebElement;
    if (m_instance.isQueryMode && m_args.inputForm && rfIsQuerySortRow(m_instance, item.row))
        return querySort;
    if (m_instance.isQueryMode && m_args.inputForm && rfInstanceUsesQueryPlainEdit(m_instance, column, item.row))
        return field;
    if (column.options.has(RFDataOption::isPicture))
        return picture;
    const size_t codes = column.codeTable(m_instance).entries.size();
    const bool isProtected = rfWebIsProtected(item.style);
    switch (column.edit.control().form) {
    case RFEditForm::checkBox:
        return checkBox;
    case RFEditForm::radioButtons:
        return codes >= m_rules.fewestButtons ? radioButtons : text;
    case RFEditForm::richText:
        return text;
    case RFEditForm::list:
    case RFEditForm::reportList:
        if (!m_args.inputForm || isProtected || (m_instance.report->settings.isReadOnly && !m_rules.isTemplate))
            return text;
        return codes == 0 && !column.edit.control().listsReport ? field : list;
    case RFEditForm::field:
    case RFEditForm::mask:
        break;
    }
    // A script may open a protected field later.
    const bool isField = m_args.inputForm && (!isProtected || (m_args.hasDocumentModel() && isPlain(column, row)));
    return isField ? field : text;
}

bool RFWebElements::isOpen(const RFWebStyle& style) const {
    return m_args.inputForm && !m_args.controlDisable && !m_instance.report->settings.isReadOnly &&
           !rfWebIsProtected(style);
}

bool RFWebElements::takesInput(const RFColumnGob& column, int row) const {
    using enum RFWebElement;
    const int firstRow = row - rfPlaceInLine(column);
    RFWebItem item{.row = row};
    rfSetProtection(item.style, m_instance, column, firstRow);
    const RFWebElement element = ofColumn(column, item, row);
    return isOpen(item.style) &&
           (element == field || element == checkBox || element == radioButtons || element == list);
}

RFWebField RFWebElements::fieldOf(const RFColumnGob& column, const RFWebItem& item) const {
    using enum RFWebOverflow;
    using enum RFEditOption;
    const RFColumnEdit& edit = column.edit;
    RFWebField field;
    field.letterCase = edit.has(upperCase) ? 1 : edit.has(lowerCase) ? 2 : -1;
    field.isPassword = edit.has(password);
    field.hasCalendar = edit.has(calendar) && !m_instance.isQueryMode;
    field.filtersKeys = m_filtersKeys;
    if (!edit.control().hasMask && !m_instance.isQueryMode) // a mask's number is the step of spinning
        field.limit = column.limit;
    if (edit.control().isPlainText || edit.control().isRichText) {
        const bool across = edit.has(hScrollBar), down = edit.has(vScrollBar);
        field.selectsAll = edit.has(autoSelect);
        // A field of one line would join several lines, and people could type none.
        const RFColumnDef& held = m_instance.columns->columns[size_t(column.column)];
        const bool isRemark = rfIsText(held.type) && held.length <= 1 && column.flags.has(RFObjectFlag::heightAutosize);
        const bool hasLines = item.style.isMultiLine || isRemark || item.text.find(u'\n') != item.text.npos;
        field.isOneLine = field.isPassword || !hasLines;
        field.wraps = !across && !edit.has(autoHScroll);
        field.overflow = across && down ? scroll : across ? scrollAcross : down ? scrollDown : hidden;
    }
    if (field.hasCalendar)
        field.events = u"InputEventsCalendar";
    else if (field.filtersKeys && field.letterCase > 0)
        field.events = u"InputEventsEdit";
    return field;
}

std::u16string_view RFWebElements::eventsOfChoice(bool isRadioButton, bool isReadOnly) {
    if (isReadOnly)
        return isRadioButton ? u"ReadOnlyRadioEvents" : u"ReadOnlyCheckboxEvents";
    return isRadioButton ? u"InputEventsRadio" : u"InputEventsCheckbox";
}

void RFWebPage::writeElement(RFWebElement element, const RFGob& object, RFWebItem& item) {
    switch (element) {
    case RFWebElement::none:
        return;
    case RFWebElement::text:
        item.text = item.seen.value_or(item.text);
        return WriteText(object, item);
    case RFWebElement::picture:
        return WritePicture(object, item);
    case RFWebElement::calculated:
        return writeCalculated(static_cast<const RFComputeGob&>(object), item);
    case RFWebElement::field:
        return WriteEditColumn(static_cast<const RFColumnGob&>(object), item);
    case RFWebElement::checkBox:
        return WriteCheckBoxColumn(static_cast<const RFColumnGob&>(object), item);
    case RFWebElement::radioButtons:
        return WriteRadioButtonsColumn(static_cast<const RFColumnGob&>(object), item);
    case RFWebElement::list:
        return writeListColumn(static_cast<const RFColumnGob&>(object), item);
    case RFWebElement::querySort:
        return WriteQuerySortColumn(static_cast<const RFColumnGob&>(object), item);
    case RFWebElement::line:
        return WriteLine(item.style);
    case RFWebElement::rectangle:
        return WriteRectangle(object, item);
    case RFWebElement::groupBox:
        return WriteGroupBox(static_cast<const RFGroupBoxGob&>(object), item);
    case RFWebElement::graph:
        return WriteGraph(static_cast<const RFAddedGob&>(object), item);
    case RFWebElement::button:
        return WriteButton(static_cast<const RFButtonGob&>(object), item);
    case RFWebElement::report:
        return WriteNestedReport(object, item);
    }
}

const RFHtmlLink& rfWebLinkOf(const RFGob& object) {
    return object.kind == RFObjectKind::bitmap ? static_cast<const RFBitmapGob&>(object).htmlLink
                                               : static_cast<const RFTextualGob&>(object).htmlLink;
}

const RFProperty& rfWebAppendedOf(const RFGob& object) {
    return object.kind == RFObjectKind::bitmap ? static_cast<const RFBitmapGob&>(object).appendedHtml
                                               : static_cast<const RFTextualGob&>(object).appendedHtml;
}

bool rfWebIsProtected(const RFWebStyle& style) {
    return style.isReadOnly || style.tabIndex == kNotInTabOrder;
}

bool rfWebIsMarkup(RFInstance& instance, const RFTextualGob& object, int row) {
    return object.valueIsHtml && rfInstanceEvalBooleanProperty(instance, row, object.valueIsHtml);
}

RFButtonAction rfWebActionOf(RFInstance& instance, const RFGob& button, int row) {
    return RFButtonAction(rfInstanceEvalInteger(instance, row, static_cast<const RFButtonGob&>(button).action));
}

RFWebButtonGrid::RFWebButtonGrid(const RFColumnGob& column, const RFWebStyle& item, int buttons)
    : across(std::max<int>(column.limit, 1)), lines((buttons + across - 1) / across), width(item.width / across),
      height(item.height / lines) {}
