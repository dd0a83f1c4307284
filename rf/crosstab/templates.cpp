/*
 * Builds the data columns and objects of a dynamic crosstab from those of its design copy. Copier
 * sorts the design's columns into templates by role, empties the report and then lays the copies
 * side by side: leading templates once, repeated ones group by group, trailing ones once. An
 * object is copied by reading its statement text again, with name, position and expressions
 * adapted to the group. Headings refer to columns by index into a shared list of heads, and are
 * spanned over them at the end. A separate function replaces headers, groups and sorting for a new
 * list.
 */
#include "rf/crosstab/templates.h"

#include "rf/crosstab/placing.h"
#include "rf/crosstab/reaiming.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Removes all objects but the crosstab object. Lists that refer to objects are cleared first, so that each object need
// not be removed from them.
void CleanupDynamic(RFInstance& instance) {
    RFRowframe& report = *instance.report;
    const auto goes = [](const auto& object) { return object->kind != RFObjectKind::crosstab; };
    report.dependencies = {};
    report.computedFields.clear();
    rfLayoutOf(instance).gridColumns.reset();
    // Names and resources go while the objects still exist; the bands drop them afterwards.
    report.forEachObject([&](RFGob& object) {
        report.forgetObjectName(object);
        object.Release(instance);
    });
    report.forEachBand([&](RFBand& band) { std::erase_if(band.objects, goes); });
    instance.layout->objectsChanged();
    instance.columns->aggregates = {};
    instance.columns->filtered.condition = nullptr; // compiled again if its columns are still there
    instance.contentWidth = 0;
}

// The highest level in the whole tree, so a total inside arithmetic counts: nodes at 0, 1 and 2
// give 2.
int crosstabLevelOf(const RFExprNode& node) {
    int level = node.level;
    for (const auto& operand : node.operands)
        level = std::max(level, crosstabLevelOf(*operand));
    return level;
}

// A column of the design copy: its object in the detail band (the head) and everything above and below it.
struct Template {
    // In the order of their copies
    enum class Role { leading, value, perGroup, subtotal, trailing };
    // `original` points into the design, which must outlive the copier. `statement` is its text
    // and is read anew for each copy.
    struct Object {
        RFGob* original;
        std::u16string statement;
    };

    RFDataGob* head;
    Role role = Role::leading;
    int level = 0;               // of a subtotal, from the innermost
    std::vector<Object> objects; // the head first
    // Copies finished so far. While it is 0, the copy being made keeps the original names.
    int copyCount = 0;

    bool isRepeated() const { return role != Role::leading && role != Role::trailing; }
};
using Role = Template::Role;

// Meant for a single `run()`. It holds references to both instances and the shape, so these must
// outlive it.
class Copier {
public:
    Copier(RFInstance& instance, const RFInstance& design, const RFCrosstabShape& shape)
        : m_instance(instance), m_design(design), m_shape(shape), m_context(instance, u""),
          m_openHeadings(design.report->headers.size()) {
        // With two row keys this is 1 + 2 = 3: columns 1 and 2 are keys, and values start at 3.
        m_aim.firstValue = shape.columnOf(0, 0);
        m_aim.valueCount = shape.valueCount();
    }

    // The order matters: mapping reserves the names that makeColumns must avoid, and the new
    // columns must exist before expressions are compiled against them.
    void run() {
        MapTemplateObjects();
        CleanupDynamic(m_instance);
        // Levels are numbered as while a definition is read, so that "trailer.1" is found.
        for (size_t place = 0; place < m_instance.report->groups.size(); ++place)
            m_instance.report->groups[place]->level = int(place) + 1;
        makeColumns();
        compileOwnExpressions();
        // From the right, copying starts at the far edge of all columns, and copyColumn subtracts
        // each width before it places the column.
        m_left += m_isFromRight ? widthOfAll() : 0;
        copyOnce(Role::leading);
        for (m_group = 0; m_group < int(m_shape.keys.size()); ++m_group)
            copyGroup();
        m_group = 0;
        // Trailing columns belong to no group, so renaming, column shift and keys are all cleared.
        // `firstValue` becomes 0 too, which does no harm as the shift is 0.
        m_aim = {};
        copyOnce(Role::trailing);
        // These were left out of the templates. A shift of 0 keeps them where the design has them.
        m_design.report->forEachObject([&](RFGob& object) {
            if (isOfAllColumns(object))
                copyObject({&object, rfStatementTextOf(m_design, object)}, object.name, 0, {});
        });
        if (m_shape.keyCount > int(m_shape.keys.size()))
            tellOfMissingKeys();
        rfCompileFinish(m_context);
        // Only now are the counts final, because later columns may still widen a heading.
        for (const Heading& heading : m_headings)
            rfCrosstabSpanHeaderText(m_instance, *heading.text,
                                     std::span(m_heads).subspan(heading.first, heading.count));
        for (RFTextGob* title : m_titles) // aligned right, a title may be wider than all columns
            if (m_isFromRight && rfDesignedValue(title->x) < 0)
                set(title->x, u"0");
    }

private:
    // A key in an upper header, and the heads under it.
    struct Heading {
        RFBoxGob* text;
        // `first` is an index into m_heads: with `first` 2 and `count` 3, the text spans heads 2
        // to 4.
        size_t first, count;
    };

    // Adds to the title how many keys are shown, because printed reports have no warning, and totals include only these
    // keys.
    void tellOfMissingKeys() {
        // A title above repeated columns is preferred. With 100 of 250 keys, "Sales" becomes
        // "Sales (the first 100 of 250)". A title that is computed is left alone.
        const std::vector<RFTextGob*>& titles = m_titlesOfKeys.empty() ? m_titles : m_titlesOfKeys;
        if (titles.empty() || !titles.front()->text->isConstant())
            return;
        RFTextGob& title = *titles.front();
        set(title.text, title.text->source + u" (the first " + ShrIntegerText(int64_t(m_shape.keys.size())) + u" of " +
                            ShrIntegerText(m_shape.keyCount) + u")");
        // The longer text gets the room of all columns.
        rfCrosstabSpanHeaderText(m_instance, title, m_heads);
    }

    // Whether the object's expression uses values, directly or through other computed fields.
    bool readsValues(const RFGob* object, std::unordered_set<const RFGob*>& seen) const {
        const auto* field =
            object && object->kind == RFObjectKind::compute ? static_cast<const RFComputeGob*>(object) : nullptr;
        // A field already in `seen` counts as reading nothing: it is either still being examined
        // further up or was found to read no values. This also ends the recursion when fields
        // refer to each other.
        if (!field || !field->expression->tree || !seen.insert(field).second)
            return false;
        const RFExprReferences found = rfExprCollectReferences(*field->expression->tree);
        return std::ranges::any_of(found.columns, [&](int column) { return column >= m_aim.firstValue; }) ||
               std::ranges::any_of(found.computedFields, [&](const std::u16string& name) {
                   return readsValues(m_design.report->FindObjectByName(name), seen);
               });
    }

    // Relies on a head being either a column or a computed field; whatever is no column is cast to
    // the latter.
    void classify(Template& column) const {
        if (column.head->kind == RFObjectKind::column) {
            column.role =
                static_cast<RFColumnGob*>(column.head)->column < m_aim.firstValue ? Role::leading : Role::value;
            return;
        }
        const RFProperty& expression = static_cast<RFComputeGob*>(column.head)->expression;
        const RFExprNode* const tree = expression->tree.get();
        std::unordered_set<const RFGob*> seen;
        // "@year" stands for each key. With keys of its own, as in "this year minus last year", a total is the same
        // behind all of them.
        const bool isOfEachKey = expression->source.find(u'@') != std::u16string::npos;
        column.level = tree && isOfEachKey ? crosstabLevelOf(*tree) : 0;
        // The first match decides, so a subtotal remains one even if it also reads values. A field
        // that matches nothing keeps the default role, leading.
        if (column.level > 0)
            column.role = Role::subtotal;
        else if (readsValues(column.head, seen))
            column.role = Role::perGroup;
        else if (tree && readsTotals(*tree))
            column.role = Role::trailing;
    }

    // A reference to another computed field is enough here, because classify has already sorted
    // out fields that reach values through others.
    bool readsTotals(const RFExprNode& tree) const {
        const RFExprReferences found = rfExprCollectReferences(tree);
        return found.hasCrosstabFunction || found.hasAggregate || !found.computedFields.empty();
    }

    // Columns from the second group on are no templates. With two row keys and two values,
    // columnOf(1, 0) is 1 + 2 + 2 = 5, so column 5 and above are passed over.
    bool showsNoTemplate(const RFGob& object) const {
        return object.kind == RFObjectKind::column &&
               static_cast<const RFColumnGob&>(object).column >= m_shape.columnOf(1, 0);
    }

    void MapTemplateObjects() {
        std::vector<RFDataGob*> heads = rfCrosstabHeads(*m_design.report);
        // Copies are then made from the right edge inwards, so the templates must come in that
        // order, too.
        if (m_isFromRight)
            std::ranges::reverse(heads);
        for (RFDataGob* head : heads) {
            if (showsNoTemplate(*head))
                continue;
            Template& column = m_templates.emplace_back(Template{.head = head, .objects = {}});
            classify(column);
            column.objects.push_back({head, rfStatementTextOf(m_design, *head)});
            for (RFGob* object : m_design.layout->objectsOfGridColumn(*head))
                if (object != head && !showsNoTemplate(*object) && !isOfAllColumns(*object))
                    column.objects.push_back({object, rfStatementTextOf(m_design, *object)});
        }
        // Role decides first, then level, so inner subtotals come before outer ones. The sort must
        // be stable to keep the design's order among equals.
        std::ranges::stable_sort(m_templates, {},
                                 [](const Template& column) { return std::pair(column.role, column.level); });
        m_design.report->forEachObject([&](RFGob& object) { m_names.reserve(object.name); });
        for (const RFColumnDef& column : m_design.columns->columns)
            m_names.reserve(column.name);
    }

    // For "amount" and 2, the name asked for is "amount_2".
    std::u16string numbered(const std::u16string& name, int ordinal) {
        return m_names.CopyName(name + u'_' + ShrIntegerText(ordinal), ordinal);
    }

    // Whether the detail band shows the value. Otherwise it is needed only for totals, and exported files omit it.
    bool isInRows(int column) const {
        const auto reads = [&](const std::unique_ptr<RFGob>& object) {
            const auto* const field =
                object->kind == RFObjectKind::compute ? static_cast<const RFComputeGob*>(object.get()) : nullptr;
            return field && field->expression->tree &&
                   std::ranges::count(rfExprCollectReferences(*field->expression->tree).columns, column) > 0;
        };
        // A column with an object of its own counts at once; otherwise a computed field in the
        // detail band must refer to it.
        return m_design.columns->columns[size_t(column)].object ||
               std::ranges::any_of(m_design.report->detail->objects, reads);
    }

    void makeColumns() {
        const std::vector<RFColumnDef>& templates = m_design.columns->columns;
        std::vector<RFColumnDef>& columns = m_instance.columns->columns;
        // Element 0 stays, so that new columns are numbered from 1, as columnOf expects.
        columns.resize(1);
        const auto add = [&](int number, RFCrosstabShape::Type cells, int group) {
            RFColumnDef& column = columns.emplace_back(templates[size_t(number)]);
            column.type = cells.type;
            // The larger scale wins: 2 in the design and 4 in the source give 4.
            column.scale = std::max(column.scale, cells.scale);
            column.object = nullptr;
            column.compute = column.validation = column.validationMessage = nullptr; // nothing is edited
            column.databasePosition = int(columns.size()) - 1;
            column.flags.set(RFColumnFlag::notFetched, number >= m_aim.firstValue && !isInRows(number));
            // The first group keeps the template's names, so "amount" is followed by "amount_1"
            // and "amount_2".
            if (group > 0)
                column.name = column.databaseName = numbered(column.name, group);
        };
        for (int row = 0; row < m_shape.rowColumnCount(); ++row)
            add(row + 1, m_shape.rowTypes[size_t(row)], 0);
        // Must add columns in the order that columnOf computes. With two row keys and two values,
        // group 2 gets columns 7 and 8.
        for (int group = 0; group < int(m_shape.keys.size()); ++group)
            for (int value = 0; value < m_shape.valueCount(); ++value)
                add(m_shape.columnOf(0, value), m_shape.valueTypes[size_t(value)], group);
        m_instance.columns->columnsChanged();
    }

    // Compiles the expressions of groups, bands and the report itself again, because their columns and totals were
    // replaced.
    void compileOwnExpressions() {
        // Plain constants refer to nothing and are skipped. The others are set to their own
        // source, which compiles them against the new columns.
        m_instance.report->forEachProperty([&](RFProperty& property, const RFAttribute&) {
            if (property && (!property->isConstant() || property->deferred))
                set(property, property->source);
        });
    }

    void copyOnce(Role role) {
        for (Template& column : m_templates)
            if (column.role == role)
                copyColumn(column);
    }

    // Valid only while m_group is the index of an existing key, as in the loop of `run()`.
    const RFCrosstabKey& key() const { return m_shape.keys[size_t(m_group)]; }

    // Names all copies of a group first, because their expressions may refer to each other.
    void copyGroup() {
        m_aim.keys = &m_shape.keys;
        m_aim.group = size_t(m_group);
        // In group 2 with three values the shift is 6, so template column 4 becomes column 10.
        m_aim.columnShift = m_group * m_shape.valueCount();
        // Overwrites the names of the previous group. The name of a subtotal that is not due stays
        // that of its latest copy.
        for (int value = 0; value < m_shape.valueCount(); ++value)
            m_aim.names[m_design.columns->columns[size_t(m_shape.columnOf(0, value))].name] =
                m_instance.columns->columns[size_t(m_shape.columnOf(m_group, value))].name;
        std::vector<Template*> due;
        // Values and fields per group have level 0 and are due in every group. A subtotal of level
        // 2 is due only where `closedLevels` is at least 1.
        for (Template& column : m_templates)
            if (column.isRepeated() && column.level <= key().closedLevels + 1)
                due.push_back(&column);
        for (const Template* column : due)
            for (const Template::Object& object : column->objects)
                nameCopy(*object.original, *column);
        for (Template* column : due)
            copyColumn(*column);
        // Where the key does not go on at a header's level, its headings are closed and the next
        // group gets its own. Header 0 holds titles and is left out.
        for (size_t band = 1; band < m_openHeadings.size(); ++band)
            if (!key().goesOnAt(int(band) - 1))
                m_openHeadings[band].clear();
    }

    void nameCopy(const RFGob& original, const Template& column) {
        // Such an object takes the name of its data column, which copyGroup has already entered.
        const bool sharesName =
            original.kind == RFObjectKind::column &&
            m_design.columns->columns[size_t(static_cast<const RFColumnGob&>(original).column)].name == original.name;
        if (original.name.empty() || sharesName || column.copyCount == 0)
            return;
        m_aim.names[original.name] = &original == column.head ? numbered(original.name, column.copyCount)
                                                              : m_names.CopyName(original.name, column.copyCount);
    }

    // The level of the keys that a heading shows, counted from the outermost. Negative for titles and outside the
    // headers. Beyond the last level for the headings of values.
    static int keyLevelOf(const RFGob& object) {
        // The first header gives -1, the second 0, the third 1. Adding 1 leads back to the
        // header's index in m_openHeadings.
        return object.kind == RFObjectKind::text && object.band->kind == RFBandKind::header ? placeOf(*object.band) - 1
                                                                                            : -2;
    }

    static int placeOf(const RFBand& header) {
        const auto& headers = header.instance.report->headers;
        return int(std::ranges::find(headers, &header, &std::unique_ptr<RFBand>::get) - headers.begin());
    }

    // Objects in the background or foreground, and charts above or below the rows, keep their place.
    static bool isOfAllColumns(const RFGob& object) {
        // A chart in the detail band is not among them and is copied with its column.
        const RFBandKind band = object.band->kind;
        return object.kind == RFObjectKind::graph
                   ? band != RFBandKind::detail
                   : (band == RFBandKind::background || band == RFBandKind::foreground) &&
                         object.kind != RFObjectKind::crosstab;
    }

    // Titles and the pictures beside them appear only once for all keys.
    bool isTitleOfAllKeys(const RFGob& object) const {
        // With a single header there are no titles apart from the headings, so each copy needs its
        // own text.
        const bool isTitle = object.kind == RFObjectKind::text || object.kind == RFObjectKind::bitmap;
        return isTitle && object.band->kind == RFBandKind::header && placeOf(*object.band) == 0 &&
               m_openHeadings.size() > 1;
    }

    RFCrosstabPlaceholders placeholdersOf(const RFGob& object, const Template& column) const {
        if (!column.isRepeated())
            return {};
        // A computed subtotal compares keys in its expression, so it takes the literal rather than
        // a heading text.
        if (object.kind == RFObjectKind::compute && column.role == Role::subtotal)
            return {.word = {}, .literal = key().nameAt(column.level)};
        // With two key levels, `last` is 1. A subtotal of level 1 shows key level 1, one of level
        // 2 shows level 0, and level 3 gives -1: no key is left, and the text stays as it is.
        const int last = key().levelCount() - 1, own = keyLevelOf(object);
        const int level = column.role == Role::subtotal ? last + 1 - column.level
                          : own < 0                     ? last
                                                        : std::min(own, last);
        if (object.kind != RFObjectKind::text || level < 0)
            return {};
        return {.word = rfCrosstabHeadingText(key().texts[size_t(level)]), .literal = {}};
    }

    // Whether a heading of a key spans several columns: the values and the fields computed from them, up to the next
    // subtotal.
    bool spans(const RFGob& object, const Template& column) const {
        // With three headers, texts in the second span (0 + 2 < 3), but those in the third do not
        // (1 + 2 = 3): they belong to single columns.
        const int level = keyLevelOf(object);
        return column.role == Role::value && level >= 0 && level + 2 < int(m_openHeadings.size());
    }

    bool isCovered(const RFGob& object) const {
        // Ask only after `spans` has agreed, since the index would be negative for objects outside
        // the headers. The last head is the current column, so a heading that starts there does
        // not cover it, and several texts above one column are all copied.
        const std::vector<size_t>& open = m_openHeadings[size_t(keyLevelOf(object) + 1)];
        return std::ranges::any_of(open,
                                   [&](size_t heading) { return m_headings[heading].first < m_heads.size() - 1; });
    }

    // In pixels. It must be the width that the grid uses, because lines and pictures do not move with the grid's
    // columns.
    int32_t widthOf(const Template& column) const {
        const RFUnits units = {.kind = m_instance.units.kind};
        return units.toPixelsX(std::max(rfDesignedValue(column.head->width), 0)) + rfGridGap(m_instance);
    }

    // Must count copies by the same rule as copyGroup, or columns laid from the right would miss
    // the left edge. The limit leaves room for adding the result to m_left.
    int32_t widthOfAll() const {
        int64_t width = 0;
        for (const Template& column : m_templates) {
            const auto isDue = [&](const RFCrosstabKey& key) { return column.level <= key.closedLevels + 1; };
            width += widthOf(column) * (column.isRepeated() ? std::ranges::count_if(m_shape.keys, isDue) : 1);
        }
        return int32_t(std::min<int64_t>(width, INT32_MAX / 2));
    }

    void copyColumn(Template& column) {
        const RFUnits units = {.kind = m_instance.units.kind};
        m_left -= m_isFromRight ? widthOf(column) : 0;
        // One shift serves the whole column, so its objects keep their distance from the head: if
        // the head moves from 120 to 300, a text at 125 goes to 305.
        const int64_t shift = int64_t(units.fromPixelsX(m_left)) - rfDesignedValue(column.head->x);
        // Comes before the objects, because a heading created with them already counts this
        // column.
        widenHeadings(column);
        // Reserves the slot first, since isCovered and new headings take the last index for the
        // current column.
        m_heads.push_back(nullptr);
        for (const Template::Object& object : column.objects)
            copyTo(column, object, shift);
        ++column.copyCount;
        if (!m_isFromRight)
            m_left = int32_t(std::min<int64_t>(int64_t(m_left) + widthOf(column), INT32_MAX));
    }

    // Those of the keys reach over this column, too; or they end before it.
    void widenHeadings(const Template& column) {
        // For any other role the lists are emptied, so a subtotal ends the headings before it. Two
        // values and one field per group under a key give a count of 3.
        const bool isUnderKeys = column.role == Role::value || column.role == Role::perGroup;
        for (std::vector<size_t>& open : m_openHeadings) {
            open.resize(isUnderKeys ? open.size() : 0);
            for (const size_t heading : open)
                ++m_headings[heading].count;
        }
    }

    // Nothing where a heading of an earlier column stands for this one.
    void copyTo(const Template& column, const Template::Object& object, int64_t shift) {
        const RFGob& original = *object.original;
        const bool isSpanning = spans(original, column);
        if ((column.copyCount > 0 && isTitleOfAllKeys(original)) || (isSpanning && isCovered(original)))
            return;
        const auto name = m_aim.names.find(original.name);
        RFGob* const copy =
            copyObject(object, name == m_aim.names.end() || column.copyCount == 0 ? original.name : name->second, shift,
                       placeholdersOf(original, column));
        // Fills the slot reserved by copyColumn.
        if (&original == column.head)
            m_heads.back() = static_cast<RFDataGob*>(copy);
        if (copy && copy->kind == RFObjectKind::text && isTitleOfAllKeys(original))
            (column.isRepeated() ? m_titlesOfKeys : m_titles).push_back(static_cast<RFTextGob*>(copy));
        if (copy && isSpanning) {
            // The size before the push is the index of the heading added next.
            m_openHeadings[size_t(keyLevelOf(original) + 1)].push_back(m_headings.size());
            m_headings.push_back({static_cast<RFBoxGob*>(copy), m_heads.size() - 1, 1});
        }
    }

    void set(RFProperty& property, std::u16string_view source) {
        // Kept, because its type and axis are still needed during the replacement, and it is the
        // fallback when the new source does not compile.
        const RFProperty old = property;
        if (old->isConstant() && !old->deferred)
            property = m_context.compileProperty(source, old->expected, old->axis).value_or(old);
        else // it may refer to a later copy
            property = m_context.deferProperty(source, old->expected, old->axis);
    }

    void move(RFProperty& position, int64_t shift) {
        // Only the number changes; the text from the first tab on is kept. Without a tab, `find`
        // returns npos and `min` turns it into the length, so nothing is appended.
        const std::u16string& source = position->source;
        const int64_t moved = std::clamp<int64_t>(rfDesignedValue(position) + shift, INT32_MIN, INT32_MAX);
        set(position, ShrIntegerText(moved) + source.substr(std::min(source.find(u'\t'), source.size())));
    }

    RFGob* copyObject(const Template::Object& object, const std::u16string& name, int64_t shift,
                      const RFCrosstabPlaceholders& keys) {
        rfReadNext(m_context, object.statement);
        std::unique_ptr<RFGob> copy = rfSyntaxReadObject(m_context);
        if (!copy)
            return nullptr;
        copy->name = name;
        // The number read from the statement is the template's; the shift leads to the same value
        // in the current group.
        if (auto* column = copy->kind == RFObjectKind::column ? static_cast<RFColumnGob*>(copy.get()) : nullptr;
            column && column->column >= m_aim.firstValue)
            column->column = int16_t(column->column + m_aim.columnShift);
        copy->attributes().forEachProperty(*copy, [&](RFProperty& property, const RFAttribute& attribute) {
            // A heading's text is usually constant and would be skipped, but it holds the
            // placeholder. So the attribute that takes the key is adapted even when constant.
            const bool takesKey = attribute.name == (keys.word ? u"text" : u"expression");
            if (!property || (property->isConstant() && !property->deferred && !takesKey))
                return;
            const std::u16string source = rfCrosstabReaim(*property, m_aim, takesKey ? keys : RFCrosstabPlaceholders());
            if (source != property->source)
                set(property, source);
        });
        // Lines have two ends to move; all other kinds are treated as boxes.
        if (copy->kind == RFObjectKind::line) {
            move(static_cast<RFLineGob&>(*copy).x1, shift);
            move(static_cast<RFLineGob&>(*copy).x2, shift);
        } else {
            move(static_cast<RFBoxGob&>(*copy).x, shift);
        }
        // Ownership passes on here; callers keep only the plain pointer.
        return rfSyntaxAddObjectToBand(m_context, std::move(copy));
    }

    RFInstance& m_instance;
    const RFInstance& m_design;
    const RFCrosstabShape& m_shape;
    // Shared by all copies and finished once in `run()`, so that deferred expressions can refer to
    // objects added after them.
    RFCompileContext m_context;

    std::vector<Template> m_templates;
    RFCrosstabNames m_names;
    RFCrosstabAim m_aim;
    int m_group = 0;
    const bool m_isFromRight = rfRunsFromRight(m_design);
    // Left edge of the next column in pixels; if the report runs from the right, of the last column.
    int32_t m_left = rfGridGap(m_instance);
    // In the order of copying, hence from right to left if m_isFromRight.
    std::vector<RFDataGob*> m_heads;
    // Entries are only appended, so the indices in m_openHeadings stay valid as the list grows.
    std::vector<Heading> m_headings;
    std::vector<RFTextGob*> m_titles, m_titlesOfKeys; // the second: titles above repeated columns
    std::vector<std::vector<size_t>> m_openHeadings;  // by header: the headings that will span the next value
};

} // namespace

void rfCrosstabCopyTemplates(RFInstance& instance, const RFInstance& design, const RFCrosstabShape& shape) {
    Copier(instance, design, shape).run();
}

// The report must have a header already, because the first one is kept and the last background is
// reused.
void rfCrosstabCopyBands(RFInstance& instance, const RFInstance& design) {
    RFRowframe& report = *instance.report;
    const RFRowframe& templates = *design.report;
    CleanupDynamic(instance);
    instance.columns->rows().reset();
    instance.columns->leaveCurrentItem();
    instance.columns->sortKeys.clear();
    report.groups.clear();
    std::vector<RFBackground> grounds; // kept, because the colours of headings fit them
    for (const auto& header : report.headers)
        grounds.push_back(header->background);
    report.headers.resize(1);
    report.summary->height = templates.summary->height;
    report.settings.sparse = templates.settings.sparse;
    report.table->sort = templates.table->sort;

    // Headers and groups are written out as statements of the design and compiled into the report
    // in one go.
    std::u16string statements;
    for (const auto& header : templates.headers)
        statements += rfStatementTextOf(design, *header);
    for (const auto& group : templates.groups)
        statements += rfStatementTextOf(design, *group);
    RFCompileContext context(instance, statements);
    rfCompileStatements(context);
    // Headers beyond the former number take the last background: two backgrounds and four headers
    // give 0, 1, 1, 1.
    for (size_t level = 0; level < report.headers.size(); ++level)
        report.headers[level]->background = grounds[std::min(level, grounds.size() - 1)];
}
