#include "rf/control/dialogs/criteria_grid.h"

#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/gen/generate.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

namespace {

constexpr int kLeastWidth = 1000, kMarkerWidth = 160; // thousandths of an inch
constexpr int kMarkerPoints = 8;
constexpr int32_t kButtonFace = 0x4000000, kWindow = 0x40000000, kWindowText = 0x2000000;

// Requests about one column of the grid, in which "@" stands for its number.
class ColumnRequests {
public:
    ColumnRequests(RFInstance& grid, int number) : m_grid(grid), m_number(ShrIntegerText(number)) {}

    void apply(std::u16string pattern, std::initializer_list<RFMessageArgument> arguments = {}) const {
        for (size_t at; (at = pattern.find(u'@')) != pattern.npos;)
            pattern.replace(at, 1, m_number);
        rfInstanceModify(m_grid, rfFormatMessage(pattern, arguments));
    }
    int measure(std::u16string_view attribute) const {
        return rfReadLeadingInteger(rfInstanceDescribe(m_grid, u'#' + m_number + u'.' + std::u16string(attribute)));
    }
    int grownWithFont(int length) const {
        constexpr int kUsualPoints = 9;
        return std::max(length, length * -measure(u"font.height") / kUsualPoints);
    }

private:
    RFInstance& m_grid;
    const std::u16string m_number;
};

std::u16string_view yesNo(bool isOn) {
    return isOn ? u"yes" : u"no";
}

void dropDownReport(const ColumnRequests& column, const RFColumnEdit& edit) {
    using enum RFEditOption;
    const RFDropDownSettings& settings = *edit.as<RFDropDownSettings>();
    column.apply(
        u"#@.ddrf.limit=0 #@.ddrf.allowedit=yes #@.ddrf.case=any #@.ddrf.autohscroll=yes #@.ddrf.useasborder=no "
        u"#@.ddrf.autoretrieve=yes #@.ddrf.hscrollbar=%s #@.ddrf.hsplitscroll=%s #@.ddrf.vscrollbar=%s "
        u"#@.ddrf.percentwidth=%d #@.ddrf.datacolumn=\"%s\" #@.ddrf.displaycolumn=\"%s\" #@.ddrf.name=\"%s\"",
        {yesNo(edit.has(hScrollBar)), yesNo(edit.has(hSplitScroll)), yesNo(edit.has(vScrollBar)), settings.percentWidth,
         rfSyntaxEscapeText(settings.dataColumn), rfSyntaxEscapeText(settings.displayColumn),
         rfSyntaxEscapeText(settings.name)});
}

// A check box lists its values alone.
std::u16string listedValues(const RFInstance& instance, const RFColumnGob& object) {
    const RFCodeTable& codes = object.codeTable(instance);
    if (!object.editAs<RFCheckBoxSettings>())
        return codes.text;
    std::u16string values;
    for (const RFCodeTableEntry& entry : std::span(codes.entries).first(std::min<size_t>(codes.entries.size(), 3)))
        values += ShrDoubled(entry.value, u"/") + u'/';
    return values;
}

// Gives a column of the grid the list of the report's column. False when it has none and is a plain edit field.
bool takeList(const ColumnRequests& column, const RFInstance& instance, const RFColumnGob& object) {
    if (object.options.has(RFDataOption::criteriaOverridesEdit))
        return false;
    if (object.edit.control().listsReport)
        return dropDownReport(column, object.edit), true;
    const bool isList = object.edit.control().isList;
    const bool hasCodes = object.editAs<RFEditSettings>() && !object.codeTable(instance).entries.empty();
    if (!isList && !hasCodes && !object.edit.control().isChoice)
        return false;
    column.apply(
        u"#@.ddlb.limit=0 #@.ddlb.allowedit=yes #@.ddlb.case=any #@.ddlb.autohscroll=yes #@.ddlb.useasborder=no "
        u"#@.ddlb.sorted=%s #@.ddlb.vscrollbar=%s #@.values=\"%s\"",
        {yesNo(object.edit.has(RFEditOption::sorted)), yesNo(isList && object.edit.has(RFEditOption::vScrollBar)),
         rfSyntaxEscapeText(listedValues(instance, object))});
    return true;
}

// Dates are typed in the order in which the report shows them.
void takeFormat(const ColumnRequests& column, RFInstance& instance, const RFColumnGob& object) {
    const RFRowPass pass(*instance.columns); // the format may call the host, which could destroy the column
    if (const RFProperty format = rfFormatOfCriteria(object))
        column.apply(u"#@.edit.format=\"%s\"",
                     {rfSyntaxEscapeText(rfInstanceEvalStringProperty(instance, kFirstRow, format))});
}

// True when it has a list.
bool setUpColumn(const ColumnRequests& column, RFInstance& instance, const RFColumnGob* object) {
    column.apply(u"#@.alignment=0 column_@_t.alignment=0");
    if (const int least = column.grownWithFont(kLeastWidth); column.measure(u"width") < least)
        column.apply(u"#@.width=%d", {least});
    if (object && object->options.has(RFDataOption::criteriaRequired))
        column.apply(u"#@.criteria.required=yes column_@_t.font.underline=1");
    const bool hasList = object && takeList(column, instance, *object);
    if (!hasList)
        column.apply(u"#@.criteria.override_edit=yes");
    if (object && !hasList)
        takeFormat(column, instance, *object);
    return hasList;
}

} // namespace

std::optional<std::u16string> rfCriteriaGridSyntax(const RFInstance& instance, const RFCriteriaQuestion& question,
                                                   const RFCriteriaGridFont& font) {
    RFResultDescription description;
    for (int number = 1; number < instance.columns->count(); ++number) {
        const RFColumnDef& column = instance.columns->columns[size_t(number)];
        description.columns.push_back({.name = u"column_" + ShrIntegerText(number),
                                       .type = column.isFetched() ? column.type : RFValueType::string,
                                       .length = int32_t(std::clamp<uint32_t>(column.length, 1, 20)),
                                       .decimals = column.scale,
                                       .label = column.name.empty() ? column.databaseName : column.name});
    }
    const std::u16string letters =
        rfFormatMessage(u"font.height=%d font.weight=400 font.italic=%d font.underline=%d font.charset=%d "
                        u"font.pitch=%d font.family=%d font.face=\"%s\" color=%ld",
                        {font.height, font.italic, font.underline, font.charset, font.pitch, font.family,
                         rfSyntaxEscapeText(font.face), kWindowText});
    const std::u16string style = rfFormatMessage(
        u"rowframe(color= %ld units=2) text(%s) column(%s Background.Color=%ld Background.Mode=2)  style(type=grid)",
        {kButtonFace, letters, letters, kWindow});
    return rfSyntaxFromDesc(description, {question.select, question.arguments, style}).syntax;
}

void rfCriteriaGridSetup(RFInstance& instance, RFInstance& grid, const RFCriteriaQuestion& question) {
    grid.libraries = instance.libraries;
    std::vector<int> asked, withList;
    for (int number = 1; number < std::min(instance.columns->count(), grid.columns->count()); ++number) {
        const RFColumnDef& own = instance.columns->columns[size_t(number)];
        const ColumnRequests column(grid, number);
        grid.columns->columns[size_t(number)].databaseName = own.databaseName;
        grid.columns->columns[size_t(number)].flags.set(RFColumnFlag::notFetched, !own.isFetched());
        if (!own.isFetched() ||
            (!question.names && (!own.flags.has(RFColumnFlag::criteriaDialog) || own.databaseName.empty()))) {
            column.apply(u"#@.visible=0 #@.tabsequence=0");
            continue;
        }
        asked.push_back(number);
        column.apply(u"#@.tabsequence=%d #@.accessiblename=\"%s\"",
                     {10 * number, rfSyntaxEscapeText(own.name.empty() ? own.databaseName : own.name)});
        if (setUpColumn(column, instance, own.object))
            withList.push_back(number);
    }
    for (const int number : withList) {
        const ColumnRequests column(grid, number);
        const int width = column.grownWithFont(kMarkerWidth);
        column.apply(
            u"create text(band=header name=dd_indicator_@_t text='▾' alignment='1' color='%ld' background.mode='1' "
            u"font.height='%d' x='%ld' y='20' width='%d' height='%d')",
            {kWindowText, -column.grownWithFont(kMarkerPoints),
             column.measure(u"x") + column.measure(u"width") - width - 20, width, width});
    }
    const std::u16string saved = RFQueryMode::of(instance).savedCriteria;
    const RFTableConnection& connection = instance.report->table->connection;
    grid.report->table->connection.login = connection.login;
    grid.report->SetTransaction(question.transaction ? question.transaction : connection.transaction);
    RFQueryMode& query = RFQueryMode::of(grid);
    query.knownNames = question.names;
    if (!grid.isQueryMode && !query.Toggle())
        return;
    query.loadCriteriaText(saved);
    if (!asked.empty())
        rfSetCurrentItem(*grid.report, 1, asked.front());
    instance.stopIfEnded();
}

void rfCriteriaGridSaveData(RFInstance& instance, RFInstance& grid) {
    RFQueryMode::of(instance).savedCriteria = RFQueryMode::of(grid).criteriaText();
}
