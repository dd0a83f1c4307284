/*
 * Keeps track of which objects have to be drawn again when something they read changes.
 * Registering an object follows its expressions, and those of the computed fields they name, and
 * enters it into a list for each column and each other source found, such as the time or the
 * current row. A change then looks up one list and passes its objects to the display, for the row
 * concerned or for all rows. The lists hold plain pointers, so an object must be unregistered
 * before it is destroyed, and also before it is registered anew, or it may stand in a list twice.
 */
#include "rf/engine/objects/dependencies.h"

#include "rf/engine/objects/column_viewer.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <unordered_set>

namespace {

struct FunctionSource {
    std::u16string_view function;
    RFDependency source;
};
// A function that depends on several sources has one row for each: GETROW enters the object for
// the rows and for the rows shown.
constexpr FunctionSource kFunctionSources[] = {
    {u"TODAY", RFDependency::time},
    {u"NOW", RFDependency::time},
    {u"GETROW", RFDependency::rows},
    {u"GETROW", RFDependency::shownRows},
    {u"PAGE", RFDependency::rows},
    {u"PAGE", RFDependency::shownRows},
    {u"PAGEABS", RFDependency::rows},
    {u"PAGEABS", RFDependency::shownRows},
    {u"DESCRIBE", RFDependency::rows},
    {u"DESCRIBE", RFDependency::shownRows},
    {u"PAGECOUNT", RFDependency::rows},
    {u"ROWCOUNT", RFDependency::rows},
    {u"CURRENTROW", RFDependency::currentRow},
};

// Registers one object for everything that its expressions read.
class Registration {
public:
    Registration(RFInstance& instance, RFGob& object)
        : m_instance(instance), m_object(object), m_dependencies(instance.report->dependencies) {}

    // The object must already have its band, which is read here and in enterColumn without a
    // check.
    void run() {
        m_object.attributes().forEachProperty(
            m_object, [&](RFProperty& property, const RFAttribute&) { follow(property.get()); });
        if (m_object.kind == RFObjectKind::column) {
            int column = static_cast<RFColumnGob&>(m_object).column;
            enterColumn(column, false);
            // The expression of a computed column belongs to the column table and not to the
            // object's attributes, so the walk above does not meet it.
            follow(m_instance.columns->columns[size_t(column)].compute.get());
        }
        const auto* viewer = dynamic_cast<const RFColumnViewer*>(&m_object);
        // A viewer may name no column, and its number must be checked before it is used to find a
        // list.
        if (viewer && m_instance.columns->isColumn(viewer->viewedColumn()))
            enterColumn(viewer->viewedColumn(), false);
        // What the fields name belongs to the object as well. They may refer to each other in long chains, or in a
        // circle.
        while (!m_fieldsToFollow.empty()) {
            // Following a field may add more fields to the vector, so the last one is taken off
            // first. A list of work instead of recursion keeps long chains from using up the
            // stack.
            const RFComputeGob* field = m_fieldsToFollow.back();
            m_fieldsToFollow.pop_back();
            follow(field->expression.get());
        }
        // Objects in the background are entered for the shown rows whatever their expressions
        // read.
        if (m_object.band->kind == RFBandKind::background)
            enter(m_dependencies.of(RFDependency::shownRows));
    }

private:
    void follow(const RFPropertyExpr* property) {
        if (!property)
            return;
        // A property may consist of elements without having a tree of its own, so these come
        // before the test for the tree.
        for (const RFProperty& element : property->elements)
            follow(element.get());
        if (!property->tree)
            return;
        RFExprReferences found = rfExprCollectReferences(*property->tree);
        // The expression is judged as a whole: if it reads other rows at all, every column in it
        // is marked so.
        for (int column : found.columns)
            enterColumn(column, found.readsOtherRows);
        // These functions depend on columns without naming them, so the object is entered for all
        // of them.
        bool readsAllColumns =
            found.hasCrosstabFunction || std::ranges::find(found.functions, u"ISROWMODIFIED") != found.functions.end();
        // Column numbers start at 1; 0 is no column.
        for (int column = 1; readsAllColumns && column < m_instance.columns->count(); ++column)
            enterColumn(column, false);

        for (const FunctionSource& source : kFunctionSources)
            if (std::ranges::find(found.functions, source.function) != found.functions.end())
                enter(m_dependencies.of(source.source));
        if (found.hasAggregate)
            enter(m_dependencies.of(RFDependency::rows));
        if (found.hasPageAggregate)
            enter(m_dependencies.of(RFDependency::shownRows));
        for (const std::u16string& name : found.computedFields)
            noteComputedField(name);
    }

    void noteComputedField(const std::u16string& name) {
        const RFGob* field = m_instance.report->FindObjectByName(name);
        // insert reports whether the field is new, so each is followed once: with A naming B and B
        // naming A, both are read and the loop ends. Names that belong to no computed field are
        // ignored.
        if (field && field->kind == RFObjectKind::compute && m_fields.insert(field).second)
            m_fieldsToFollow.push_back(static_cast<const RFComputeGob*>(field));
    }

    void enterColumn(int column, bool readsOtherRows) {
        enter(m_dependencies.ofColumn(column), readsOtherRows);
        // What stands once on a page shows the items of one row: another one when the page moves.
        if (m_object.band->kind == RFBandKind::header || m_object.band->kind == RFBandKind::footer)
            enter(m_dependencies.of(RFDependency::shownRows));
    }

    void enter(RFDependentObjects& list, bool readsOtherRows = false) {
        // One registration handles one object from start to end, so if the object is in the list
        // already, it is the last entry. This spares a search, but holds only while registrations
        // do not interleave.
        if (list.empty() || list.back().object != &m_object)
            list.push_back({&m_object, false});
        // The mark is only ever added: a column read first plainly and then across rows gives one
        // entry that refreshes all rows, and a later plain read does not undo it.
        list.back().readsOtherRows |= readsOtherRows;
    }

    RFInstance& m_instance;
    RFGob& m_object;
    RFDependencies& m_dependencies;
    std::unordered_set<const RFGob*> m_fields; // all computed fields met so far
    std::vector<const RFComputeGob*> m_fieldsToFollow;
};

void refreshAll(RFInstance& instance, const RFDependentObjects& objects, int row) {
    // Nothing is noted for later here, so changes made while redrawing is off need a repaint from
    // elsewhere.
    if (instance.isRedrawOff)
        return;
    for (const RFDependentObject& dependent : objects)
        rfInstanceRefreshObject(instance, *dependent.object, dependent.readsOtherRows ? kAllRows : row);
}

} // namespace

// Makes room on demand: asking for column 5 when there are 3 lists leaves 6, the new ones empty.
// Growing can move the lists, so a reference should not be kept while another column is asked for.
// The column must not be negative.
RFDependentObjects& RFDependencies::ofColumn(int column) {
    if (size_t(column) >= columns.size())
        columns.resize(size_t(column) + 1);
    return columns[size_t(column)];
}

void rfInstanceRegisterObjectDependencies(RFInstance& instance, RFGob& object) {
    Registration(instance, object).run();
}

// Goes through every list, because an object's expressions may have changed since it was
// registered and no longer tell where it was entered.
void rfInstanceUnregisterObjectDependencies(RFInstance& instance, const RFGob& object) {
    auto remove = [&](RFDependentObjects& list) {
        std::erase_if(list, [&](const RFDependentObject& dependent) { return dependent.object == &object; });
    };
    RFDependencies& dependencies = instance.report->dependencies;
    std::ranges::for_each(dependencies.columns, remove);
    std::ranges::for_each(dependencies.others, remove);
}

void rfInstanceRegisterAllDependencies(RFInstance& instance) {
    // Starting from empty lists keeps old entries from being doubled and drops pointers to objects
    // that are gone.
    instance.report->dependencies = {};
    instance.report->forEachObject([&](RFGob& object) { rfInstanceRegisterObjectDependencies(instance, object); });
}

// A column that nothing reads has an empty list, so nothing is drawn for it.
void rfInstanceRefreshDependentObjects(RFInstance& instance, int column, int row) {
    refreshAll(instance, instance.report->dependencies.ofColumn(column), row);
}

void rfInstanceRefreshDependentObjects(RFInstance& instance, RFDependency what, int row) {
    refreshAll(instance, instance.report->dependencies.of(what), row);
}

void rfInstanceRefreshObject(RFInstance& instance, const RFGob& object, int row) {
    instance.display->refreshObject(object, row);
}
