// The template of a report that has none: an element for each row, and one in it for each column.
#include "rf/output/xml/template.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/import.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"

#include <set>

namespace {

void addField(RFXMLItem& parent, std::u16string_view name, RFXMLValue value) {
    parent.children.push_back({.name = ShrXmlName(name), .children = {{RFXMLItem::Kind::text, {}, std::move(value)}}});
}

// bandStart is taken before the element is added, so the band begins with this element, and plain
// fields must be in the parent by then. The reference points into parent.children, so nothing more
// may be added to that parent while it is in use.
RFXMLItem& addBand(RFXMLItem& parent, std::u16string name) {
    parent.bandStart = parent.children.size();
    return parent.children.emplace_back(RFXMLItem{.name = std::move(name)});
}

// Gives the innermost element.
RFXMLItem& addGroups(RFInstance& instance, RFXMLItem& root, std::set<int>& groupColumns) {
    // With root "data" and two groups this nests data_row, data_group1 and data_group2. The fields
    // of the first group stand in data_row, those of the second in data_group1, and the caller
    // fills data_group2 with the remaining columns.
    RFXMLItem* open = &root.children.emplace_back(RFXMLItem{.name = root.name + u"_row"});
    int level = 0;
    for (const auto& group : instance.report->groups) {
        for (const RFProperty& item : group->breaks) {
            const std::optional<RFXMLValue> value = RFXMLValue::ofObject(instance, item->source);
            // A break that is more than a plain column gets no field, but its group still gets its
            // level below.
            if (!value || value->kind != RFXMLValue::Kind::column)
                continue;
            addField(*open, ShrTrim(item->source), *value);
            groupColumns.insert(value->column);
        }
        open = &addBand(*open, root.name + u"_group" + ShrIntegerText(++level));
    }
    return *open;
}

} // namespace

RFXMLItem rfXmlDefaultTemplate(const RFXMLExportContext& context) {
    RFInstance& instance = context.instance;
    RFXMLItem root{.name = context.templateName.empty() ? u"data" : ShrXmlName(context.templateName)};
    // A composite report gets no row element, just one field for each nested report in its detail
    // band.
    if (instance.presentation == RFPresentation::composite) {
        for (const auto& object : instance.report->detail->objects)
            if (const RFReportGob* nested = rfAsNestedReport(&*object))
                addField(root, nested->dataObject, {RFXMLValue::Kind::nested, nested->name});
        return root;
    }

    std::set<int> groupColumns;
    RFXMLItem& row =
        rfXmlHeadsGroups(context) ? addGroups(instance, root, groupColumns) : addBand(root, root.name + u"_row");
    const RFColumnTable& table = *instance.columns;
    // Column 0 is left out. The numbers are those that addGroups collected, so a column that heads
    // a group is not repeated in the rows.
    for (int number = 1; number < table.count(); ++number)
        if (const RFColumnDef& column = table.columns[size_t(number)];
            rfIsImportable(column) && !groupColumns.contains(number))
            addField(row, column.name, RFXMLValue::ofColumn(number));
    return root;
}
