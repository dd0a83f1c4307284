#include "rf/crosstab/generator.h"

#include "rf/crosstab/placing.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/generated_names.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/report/messages.h"
#include "rf/gen/generate.h"
#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr int kNumberLength = 15, kOtherLength = 20, kTotalLength = 30; // in characters

// Texts of a description are written into the definition unchanged, and must be escaped here.
std::u16string asWritten(const RFProperty& property, std::u16string_view otherwise = u"0") {
    return rfSyntaxEscapeText(property ? property->source : otherwise);
}

RFDescText textOf(const RFProperty& property) {
    return property ? RFDescText(property->source) : std::nullopt;
}

RFDescFont fontOf(const RFFont& font) {
    return {asWritten(font.height), asWritten(font.width),     asWritten(font.weight, u"400"),
            asWritten(font.italic), asWritten(font.underline), asWritten(font.charset),
            asWritten(font.pitch),  asWritten(font.family),    asWritten(font.face, u"")};
}

// Constant values only, because expressions were written for one object.
RFDescLook lookOf(const RFLetteredGob* object) {
    RFDescLook look;
    if (object && object->font.face)
        look.font = fontOf(object->font);
    if (object && object->color)
        look.color = ShrIntegerText(rfDesignedValue(object->color));
    if (object && object->background.mode && object->background.color)
        look.background = {ShrIntegerText(rfDesignedValue(object->background.mode)),
                           ShrIntegerText(rfDesignedValue(object->background.color))};
    return look;
}

RFDescAttributes attributesOf(const RFColumnGob& object, bool isTotal) {
    const auto designed = [](const RFProperty& property) { return ShrIntegerText(rfDesignedValue(property)); };
    const auto own = [&](const RFProperty& property) {
        return isTotal && property ? RFDescText(designed(property)) : textOf(property);
    };
    const RFBackground& ground = object.background;
    const bool onlyMarksValues = isTotal && ground.color && !ground.color->isConstant();
    return {.font = fontOf(object.font),
            .isBold = isTotal,
            .y = designed(object.y),
            .width = designed(object.width),
            .height = designed(object.height),
            .format = textOf(object.format),
            .alignment = own(object.alignment),
            .border = own(object.border),
            .color = own(object.color),
            .backgroundMode = ground.mode && !onlyMarksValues ? own(ground.mode) : u"1",
            .backgroundColor = own(ground.color)};
}

const RFLetteredGob* firstOf(const RFBand& band, RFObjectKind kind) {
    const auto found = std::ranges::find(band.objects, kind, [](const auto& object) { return object->kind; });
    return found == band.objects.end() ? nullptr : static_cast<const RFLetteredGob*>(found->get());
}

class Generator {
public:
    explicit Generator(const RFCrosstabDef& def)
        : m_def(def), m_lists(def.lists), m_looks(def.old ? *def.old : def.source),
          m_keys(def.keys ? *def.keys
                          : RFCrosstabKeys{rfCrosstabPlaceholderKey(rfCrosstabSplitList(m_lists.texts.columns))}),
          m_levels(int(m_lists.columns.size())), m_valueCount(int(m_lists.values.size())) {
        for (int value = 0; value < m_valueCount; ++value)
            if (!isOnlyForMeans(value))
                m_shownValues.push_back(value);
    }

    std::unique_ptr<RFInstance> run() {
        describeReport();
        describeColumns();
        const RFTable& table = *m_def.instance.report->table;
        const std::u16string style = styleText();
        RFSyntaxRequest request{.arguments = table.arguments, .style = style};
        if (table.kind == RFTableKind::select || table.kind == RFTableKind::procedure)
            request.sql = table.source;
        const RFGenerated generated = rfSyntaxFromDesc(m_description, request);
        std::u16string error;
        m_made = rfCompileOwn(m_def.instance.extensions, generated.syntax.value_or(u""), error, m_def.instance.host);
        if (!m_made || rfCrosstabHeads(*m_made->report).size() != m_entries.size())
            return nullptr;
        if (request.sql) // keeps the line ends of the select, which end its comments
            m_made->report->table->setSource(table.kind, table.source);
        finishTable();
        colorTotalsLabel();
        freeTotalsOfConditions();
        placeHeadings();
        return std::move(m_made);
    }

private:
    // Further data of a described column or total.
    struct Entry {
        const RFColumnDef* model = nullptr; // gives the look
        int group = -1;                     // of a value column
        bool isGrandTotal = false;
        std::u16string title = {}; // of a total, in the second header
    };

    void describeReport() {
        const RFRowframe& looks = *m_looks.report;
        if (looks.headers.front()->height > 0 && looks.detail->height > 0)
            m_description.sourceReport = &m_looks;
        m_description.takesHeaderLevels = m_def.old != nullptr;
        m_description.fields = lookOf(firstOf(*looks.detail, RFObjectKind::column));
        m_description.headings = lookOf(firstOf(*looks.headers.back(), RFObjectKind::text));
        if (const RFTable& table = *m_def.instance.report->table; table.kind == RFTableKind::webService)
            m_description.webService = table.webService;
    }

    // The column of the old crosstab or source with the same expression, or null.
    const RFColumnDef* modelOf(const RFPropertyExpr& expression, bool isValue) const {
        int number = m_def.old ? 0 : rfCrosstabMatchSourceColumn(m_def.source, expression);
        if (const RFCrosstabGob* object = m_def.old ? rfFindCrosstabObject(*m_def.old) : nullptr) {
            const auto rows = rfCrosstabSplitList(object->lists.rows);
            const auto list = isValue ? rfCrosstabSplitList(object->lists.values) : rows;
            if (const auto found = std::ranges::find(list, expression.source); found != list.end())
                number = int(found - list.begin()) + 1 + (isValue ? int(rows.size()) : 0);
        }
        return m_looks.columns->isColumn(number) ? &m_looks.columns->columns[size_t(number)] : nullptr;
    }

    // Empty when the column gets a new name.
    std::u16string keptName(const RFColumnDef* model) const {
        return model && m_def.old && !m_def.keys ? model->name : u"";
    }

    RFDescColumn& add(const RFPropertyExpr& shown, const std::u16string& name, Entry entry, bool isTotal) {
        RFDescColumn& column = m_description.columns.emplace_back();
        column.name = name;
        column.type = rfCrosstabTypeOf(m_def.source, shown);
        column.length = isTotal ? kTotalLength : rfIsNumeric(column.type) ? kNumberLength : kOtherLength;
        column.decimals = m_def.source.columns->columns[size_t(rfCrosstabMatchSourceColumn(m_def.source, shown))].scale;
        if (entry.model && entry.model->object)
            column.attributes = attributesOf(*entry.model->object, isTotal);
        m_entries.push_back(std::move(entry));
        return column;
    }

    std::u16string newName(std::u16string_view base) {
        return m_names.CopyName(rfGenTableName({.name = base, .isWhole = true}), 1);
    }

    void addColumn(const RFPropertyExpr& shown, std::u16string_view base, std::u16string_view label, int group) {
        const RFColumnDef* const model = modelOf(shown, group >= 0);
        const std::u16string kept = keptName(model);
        const bool keepsName = !kept.empty() && m_keptNames.insert(kept).second;
        add(shown, keepsName ? kept : newName(base), {model, group}, false).label = rfCrosstabHeadingText(label);
    }

    // The numbers of the values with sum and count of an average, if the crosstab has both.
    struct MeanParts {
        int sum, count;
    };

    std::optional<MeanParts> meanPartsOf(int value) const {
        const std::u16string_view mean = m_lists.values[size_t(value)]->source;
        const auto find = [&](std::u16string_view function) {
            const auto found = std::ranges::find_if(m_lists.values, [&](const RFProperty& other) {
                return rfCrosstabFunctionOf(other->source) == function &&
                       rfCrosstabArgumentOf(other->source) == rfCrosstabArgumentOf(mean);
            });
            return int(found - m_lists.values.begin());
        };
        const MeanParts parts{find(u"sum"), find(u"count")};
        if (rfCrosstabFunctionOf(mean) != u"avg" || std::max(parts.sum, parts.count) == m_valueCount)
            return std::nullopt;
        return parts;
    }

    // Whether a value is needed only for an average, and was hidden in the old crosstab.
    bool isOnlyForMeans(int value) const {
        const RFColumnDef* const model = m_def.old ? modelOf(*m_lists.values[size_t(value)], true) : nullptr;
        if (!model || model->object)
            return false;
        for (int other = 0; other < m_valueCount; ++other)
            if (const auto parts = meanPartsOf(other); parts && (parts->sum == value || parts->count == value))
                return true;
        return false;
    }

    std::u16string totalCall(std::u16string_view function, int value, int level, size_t group) const {
        std::u16string call = std::u16string(u"crosstab").append(function) + u'(' + ShrIntegerText(value + 1);
        if (level > 0)
            call += u", " + ShrIntegerText(level) + u", " + rfCrosstabTotalLiteral(m_keys, group, level);
        return rfSyntaxEscapeText(call + u')');
    }

    // Adds a total over all groups for level 0, or else over the groups with the same key at this level.
    void addTotal(int value, int level, size_t group) {
        const RFPropertyExpr& shown = *m_lists.values[size_t(value)];
        const std::u16string function(rfCrosstabFunctionOf(shown.source)), label = rfCrosstabValueLabel(shown.source);
        if (function.empty())
            return;
        const bool isGrandTotal = level == 0 && m_shownValues.size() == 1;
        const std::u16string title = level > 0      ? m_keys[group].texts[size_t(m_levels - level)] + u' ' + label
                                     : isGrandTotal ? u""
                                                    : u"Total " + label;
        const std::u16string name = (level ? u"" : u"grand_") + function + u'_' + rfCrosstabValueName(shown.source);
        RFDescColumn& column =
            add(shown, newName(name), {modelOf(shown, true), -1, level == 0, std::u16string(ShrTrim(title))}, true);
        column.expression = totalCall(function == u"count" ? u"sum" : function, value, level, group);
        if (const auto parts = meanPartsOf(value)) {
            column.mean = {totalCall(u"sum", parts->sum, level, group), totalCall(u"sum", parts->count, level, group)};
            column.expression = column.mean->sum + u" / " + column.mean->count;
        }
        column.label = isGrandTotal ? u"Grand Total " : u" ";
        column.value = value;
    }

    void describeColumns() {
        for (const RFProperty& row : m_lists.rows)
            m_names.reserve(keptName(modelOf(*row, false)));
        for (const RFProperty& value : m_lists.values)
            m_names.reserve(keptName(modelOf(*value, true)));
        for (const RFProperty& row : m_lists.rows) {
            const bool isPlain = rfCrosstabIsPlainName(row->source);
            addColumn(*row, isPlain ? row->source : u"row_column",
                      isPlain ? ShrNameNormalize(row->source) : row->source, -1);
        }
        for (int group = 0; group < int(m_keys.size()); ++group) {
            const RFCrosstabKey& key = m_keys[size_t(group)];
            addValues(group);
            for (int level = 2; level <= key.closedLevels + 1; ++level)
                for (const int value : m_shownValues)
                    addTotal(value, level, size_t(group));
        }
        for (const int value : m_shownValues)
            addTotal(value, 0, 0);
    }

    void addValues(int group) {
        const size_t first = m_description.columns.size();
        for (int value = 0; value < m_valueCount; ++value) {
            const RFPropertyExpr& shown = *m_lists.values[size_t(value)];
            addColumn(shown, rfCrosstabValueName(shown.source),
                      m_shownValues.size() == 1 ? m_keys[size_t(group)].texts.back()
                                                : rfCrosstabValueLabel(shown.source),
                      group);
            RFDescColumn& column = m_description.columns.back();
            column.value = value;
            column.isHidden = isOnlyForMeans(value);
            if (column.isHidden)
                m_entries.pop_back();
        }
        for (const int value : m_shownValues)
            if (const auto parts = meanPartsOf(value))
                m_description.columns[first + size_t(value)].mean = {
                    m_description.columns[first + size_t(parts->sum)].name,
                    m_description.columns[first + size_t(parts->count)].name};
    }

    // The style string of the crosstab, without its lists: `finishTable` sets these.
    std::u16string styleText() const {
        std::u16string functions;
        bool hasTotals = false;
        for (const RFProperty& value : m_lists.values) {
            const std::u16string function(rfCrosstabFunctionOf(value->source));
            functions += u'"' + (function.empty() ? u"none" : function) + u"\" ";
            hasTotals |= !function.empty();
        }
        return rfFormatMessage(u"style(type=crosstab headers = %ld) rowframe(crosstab.dynamic = %s units=%d) "
                               u"crosstab(crosstabonly = yes numrows = %ld numcolumns = %ld numvalues = %ld "
                               u"computations = %s)",
                               {m_levels + 1 + (m_shownValues.size() > 1), m_def.keys ? u"no" : u"yes",
                                int(m_looks.units.kind), m_lists.rows.size(), m_levels, m_valueCount,
                                hasTotals ? functions : u"\"\""});
    }

    void finishTable() {
        RFRowframe& report = *m_made->report;
        RFCrosstabGob& object = *rfFindCrosstabObject(*m_made);
        object.lists = m_lists.texts;
        for (const std::u16string& name : rfInstanceGetCrosstabDef(m_def.instance))
            object.sourceNames += (object.sourceNames.empty() ? u"" : u", ") + name;
        for (size_t row = 0; row < m_lists.rows.size(); ++row) {
            const std::u16string& name = m_description.columns[row].objectName;
            report.table->sort += (row ? u", " : u"") + name + u" A";
            if (row + 1 < m_lists.rows.size())
                report.settings.sparse += (row ? u"\t" : u"") + name;
        }
        rfTableApplyRowSettings(*m_made);
        if (m_def.keys)
            report.table->crosstabData = rfCrosstabWriteDataTexts(m_keys, m_valueCount);

        const std::vector<RFDataGob*> heads = rfCrosstabHeads(report);
        for (size_t index = 0; index < heads.size(); ++index) {
            heads[index]->options.set(RFDataOption::crosstabRepeat,
                                      index >= m_lists.rows.size() && !m_entries[index].isGrandTotal);
            if (const RFColumnDef* model = m_entries[index].model; model && heads[index]->kind == RFObjectKind::column)
                takeEditing(static_cast<RFColumnGob&>(*heads[index]), *model);
        }
    }

    // The generator gives the label of the totals the colour of headings. It gets that of the old label instead.
    void colorTotalsLabel() {
        const RFBand& before = *m_looks.report->summary;
        const RFLetteredGob* old = firstOf(before, RFObjectKind::text);
        old = old ? old : firstOf(before, RFObjectKind::compute);
        const auto& totals = m_made->report->summary->objects;
        if (m_def.old && old && old->color && old->color->isConstant() && !totals.empty())
            static_cast<RFLetteredGob&>(*totals.front()).color = old->color;
    }

    // Totals keep only the constant part of properties with expressions, because these were written for single values.
    void freeTotalsOfConditions() {
        RFModifyContext context(*m_made, u"");
        const auto free = [&](RFProperty& property, const RFAttribute&) {
            const size_t tab = property ? property->source.find(u'\t') : std::u16string::npos;
            if (tab == std::u16string::npos || property->isConstant())
                return;
            const std::u16string constant = property->source.substr(0, tab);
            if (const auto made = context.compileProperty(constant, property->expected, property->axis))
                property = *made;
        };
        m_made->report->forEachObject([&](RFGob& object) {
            if (object.kind != RFObjectKind::compute)
                return;
            RFBackground& ground = static_cast<RFLetteredGob&>(object).background;
            if (ground.mode && ground.color && !ground.color->isConstant()) // the background only marked some values
                ground.mode = context.compileProperty(u"1", ground.mode->expected, ground.mode->axis).value_or(nullptr);
            object.attributes().forEachProperty(object, free);
        });
    }

    void takeEditing(RFColumnGob& object, const RFColumnDef& model) {
        m_made->columns->columns[size_t(object.column)].values = model.values;
        if (!model.object)
            return;
        object.edit = model.object->edit;
        object.namesEditStyle = model.object->namesEditStyle;
        object.limit = model.object->limit;
    }

    // Adds a heading over `count` columns, as a copy of the first column's own heading.
    void PlaceHeaderText(RFCompileContext& context, size_t band, size_t first, size_t count,
                         std::u16string_view words) {
        if (first >= m_headings.size())
            return;
        const std::u16string statement = rfStatementTextOf(*m_made, *m_headings[first]);
        rfReadNext(context, statement);
        std::unique_ptr<RFGob> copy = rfSyntaxReadObject(context);
        if (!copy)
            return;
        auto& text = static_cast<RFTextGob&>(*copy);
        text.name.clear();
        text.band = m_made->report->headers[band].get();
        text.text = context.compileProperty(rfCrosstabHeadingText(words), RFExprKind::text).value_or(text.text);
        rfCrosstabSpanHeaderText(*m_made, text, std::span(m_heads).subspan(first, count));
        rfSyntaxAddObjectToBand(context, std::move(copy));
    }

    // The number of columns up to the next total or key.
    size_t spanAt(size_t first, int level) const {
        size_t end = first + 1;
        for (; end < m_entries.size() && m_entries[end].group >= 0; ++end)
            if (const int before = m_entries[end - 1].group;
                before != m_entries[end].group && !m_keys[size_t(before)].goesOnAt(level))
                break;
        return end - first;
    }

    void placeHeadings() {
        RFRowframe& report = *m_made->report;
        m_heads = rfCrosstabHeads(report);
        for (const auto& heading : report.headers.back()->objects)
            m_headings.push_back(static_cast<RFTextGob*>(heading.get()));
        RFModifyContext context(*m_made, u"");
        context.isCreating = true;
        if (m_shownValues.size() == 1)
            PlaceHeaderText(context, 0, 0, 1,
                            rfCrosstabValueLabel(m_lists.values[size_t(m_shownValues.front())]->source));
        for (size_t level = 0; level < size_t(m_levels); ++level) {
            const std::u16string& name = m_lists.columns[level]->source;
            PlaceHeaderText(context, 0, level + 1, 1,
                            rfCrosstabIsPlainName(name) ? ShrNameNormalize(name) : report.makeUniqueName());
        }
        for (size_t level = 0; level + 2 < report.headers.size(); ++level) {
            for (size_t index = 0, span = 1; index < m_entries.size(); index += span) {
                const int group = m_entries[index].group;
                span = group < 0 ? 1 : spanAt(index, int(level));
                if (group >= 0)
                    PlaceHeaderText(context, level + 1, index, span, m_keys[size_t(group)].texts[level]);
            }
        }
        for (size_t index = 0; index < m_entries.size(); ++index)
            if (!m_entries[index].title.empty())
                PlaceHeaderText(context, 1, index, 1, m_entries[index].title);
        for (RFTextGob* heading : m_headings)
            if (heading->text->source == u" ")
                rfModifyDestroyObject(context, *heading);
        rfCompileFinish(context);
    }

    const RFCrosstabDef& m_def;
    const RFCrosstabLists& m_lists;
    const RFInstance& m_looks;
    const RFCrosstabKeys m_keys;
    const int m_levels, m_valueCount;
    std::vector<int> m_shownValues;

    RFResultDescription m_description;
    std::vector<Entry> m_entries; // by shown column, like `m_heads` and `m_headings`
    RFCrosstabNames m_names;
    std::unordered_set<std::u16string> m_keptNames;
    std::unique_ptr<RFInstance> m_made;
    std::vector<RFDataGob*> m_heads;
    std::vector<RFTextGob*> m_headings;
};

} // namespace

std::unique_ptr<RFInstance> rfGenerateCrosstab(const RFCrosstabDef& def) {
    return def.keys && def.keys->empty() ? nullptr : Generator(def).run();
}
