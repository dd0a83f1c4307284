/*
 * Works out the texts of a chart with the help of a small report of one row. The chart's texts are
 * computed fields of that report, and its titles, totals and values are written into the columns
 * of the row. BuildExpressionAnchor makes or reuses the report, the Load methods fill the row for
 * the chart, a series, a category or a point, and Text evaluates a field and formats the result.
 * The row has to be loaded before a text is asked for, because evaluation reads whatever stands
 * there.
 */
#include "rf/graph/model/anchor.h"

#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/graph/model/graph.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Column = BGRAnchorColumn;

// The head of the definition is spread over this many consecutive messages.
constexpr int kHeadTexts = 10;
// Indexed by RFValueType, so the order must follow that enum.
constexpr RFMessage kTypeTexts[] = {
    RFMessage::none,          RFMessage::chartTextType, RFMessage::chartNumberType, RFMessage::chartDateTimeType,
    RFMessage::chartDateType, RFMessage::chartTimeType};

constexpr int kFirstComputedField = 1001;

// Columns count from 1 and their messages from 0. The names serve both to write the definition and
// to find the columns again, so both must come from here.
std::u16string columnName(int column) {
    return rfLoadMessage(RFMessage::chartColumnNames + (column - 1));
}

std::u16string fieldName(BGRText text) {
    return ShrLower(rfLoadMessage(RFMessage::chartFieldNames + (int(text) - 1)));
}

// Depends on the order of the columns: those up to series are texts, the later ones numbers.
// Category and value are the exceptions and follow the data type of their axis.
RFValueType typeOf(const BGRGRAPH& graph, Column column) {
    if (column == Column::category || column == Column::value)
        return (column == Column::value ? graph.valueAxis : graph.categoryAxis).dataType();
    return column <= Column::series ? RFValueType::string : RFValueType::number;
}

// As the statement counts
int statementNumberOf(BGRGraphType type) {
    // The 3D pie is taken out of the sequence and gets 17. The types before it move up by one, so
    // 0 becomes 1, and those after it keep their number.
    return type == BGRGraphType::pie3D ? 17 : type < BGRGraphType::pie3D ? int(type) + 1 : int(type);
}

std::u16string asLiteral(std::u16string_view text) {
    return u"\"" + rfSyntaxEscapeText(text) + u"\"";
}

// The modification gives something back only when it fails, hence the negation. The value is
// quoted and escaped here, so a literal expression arrives quoted twice.
bool modifyField(RFInstance& instance, BGRText text, std::u16string_view attribute, std::u16string_view value) {
    return !rfInstanceModify(instance, fieldName(text) + u"." + std::u16string(attribute) + u"=" + asLiteral(value));
}

VmContext* hostOf(const BGRHome& home) {
    // A host that the chart's home names goes first; the report of the window is looked up only
    // without one.
    const RFInstance* instance = !home.host && home.reportOfWindow ? home.reportOfWindow(home.window) : nullptr;
    if (instance)
        return instance->host;
    return home.host;
}

// Null when there is no report, no such field, or a field of another kind; the callers have to
// test for it.
RFProperty expressionOf(const RFInstance* instance, BGRText text) {
    const RFGob* field = instance ? instance->report->FindObjectByName(fieldName(text)) : nullptr;
    return field && field->kind == RFObjectKind::compute ? static_cast<const RFComputeGob*>(field)->expression
                                                         : nullptr;
}

bool zivAnchorColumnIncluded(const BGRGRAPH& graph, BGRText text, BGRAnchorColumn column) {
    using enum BGRAnchorColumn;
    auto isAmong = [&](std::initializer_list<Column> columns) { return std::ranges::count(columns, column) > 0; };
    // A legend lists categories in a pie and series in other charts, so it gets the columns of
    // those labels.
    if (text == BGRText::legend)
        text = graph.baseType() == BGRBaseType::pie ? BGRText::categoryLabels : BGRText::seriesLabels;
    if (text == BGRAnchor::kAllColumns || text == BGRText::valueLabels || text == BGRText::pieLabels)
        return true;
    // The titles and the figures of the whole chart suit any text. Series labels get the series
    // columns besides, and category labels those of the category, because a title has no single
    // series or category to speak of.
    return column <= valuesAxisLabel || isAmong({sumForGraph, seriesCount, categoryCount, graphType}) ||
           (text == BGRText::seriesLabels && isAmong({series, sumForSeries, seriesPercentOfGraph, seriesNumber})) ||
           (text == BGRText::categoryLabels &&
            isAmong({category, sumForCategory, categoryPercentOfGraph, categoryNumber}));
}

} // namespace

// A report that this object does not own is left alone here.
BGRAnchor::~BGRAnchor() {
    DestroyExpressionAnchor();
}

void BGRAnchor::discard() {
    // m_instance is emptied before the report goes. With destroyReport set, the ownership passes
    // to that function; otherwise the pointer deletes the report at the end of this method.
    std::unique_ptr<RFInstance> old(std::exchange(m_instance, {}).get());
    if (old && destroyReport)
        destroyReport(*old.release());
    // The function belonged to the report that is gone, and must not be used for the next one.
    destroyReport = nullptr;
}

int BGRAnchor::DestroyExpressionAnchor() {
    if (!isOwned)
        return kGraphUnchanged;
    discard();
    return kGraphDone;
}

// The fields get their expressions one by one afterwards, so that a wrong one does not spoil the others.
std::u16string BGRAnchor::definition(BGRText columnsFor) const {
    std::u16string text;
    for (int part = 0; part < kHeadTexts; part++)
        text += rfLoadMessage(RFMessage::chartDefinitionHead + part);
    // Columns that do not suit the text are left out, so an expression that names one of them does
    // not compile.
    for (int column = int(Column::title); column <= int(Column::categoryNumber); column++) {
        if (!zivAnchorColumnIncluded(m_graph, columnsFor, Column(column)))
            continue;
        const std::u16string name = columnName(column);
        text += rfLoadMessage(RFMessage::chartColumnType) +
                rfLoadMessage(kTypeTexts[size_t(typeOf(m_graph, Column(column)))]) +
                rfLoadMessage(RFMessage::chartColumnName) + name + rfLoadMessage(RFMessage::chartColumnDatabaseName) +
                name + rfLoadMessage(RFMessage::chartColumnEnd);
    }
    text += rfLoadMessage(RFMessage::chartTableEnd);
    // The fields start with an empty expression but with the format of their look, whose text must
    // be escaped to stand within the definition.
    for (const BGRText field : kGraphTexts)
        text += rfLoadMessage(RFMessage::chartField) + rfLoadMessage(RFMessage::chartFieldFormat) +
                rfSyntaxEscapeText(m_graph.GetDisplayDef(field)->displayFormat()) +
                rfLoadMessage(RFMessage::chartFieldExpression) + u"''" + rfLoadMessage(RFMessage::chartFieldName) +
                fieldName(field) + u" " + rfLoadMessage(RFMessage::chartFieldFont) +
                rfLoadMessage(RFMessage::chartFieldEnd);
    return text;
}

bool BGRAnchor::BuildExpressionAnchor(BGRText columnsFor) {
    const std::u16string text = definition(columnsFor);
    // The definition does not contain the expressions, so they are added to the key; otherwise a
    // changed expression would go unnoticed and the old report would be kept.
    std::u16string madeFrom = text;
    for (const BGRText field : kGraphTexts)
        madeFrom += asLiteral(m_graph.GetDisplayDef(field)->expression);
    VmContext* host = hostOf(m_graph.home);
    // A report is kept only if the definition, the expressions and the host are the same and
    // nobody else has to destroy it. Its row is cleared, so that no value of an earlier point is
    // left for columns that are not loaded again.
    if (RFInstance* kept = instance(); kept && madeFrom == m_madeFrom && kept->host == host && !destroyReport) {
        for (int column = 1; column < kept->columns->count(); column++)
            kept->columns->primary.SetItem(0, column, {});
        return true;
    }

    discard();
    isOwned = true;
    std::u16string error;
    // Without extensions there is nothing to compile with. The old report is already gone by then,
    // so false means that there is none.
    RFInstance* const made =
        m_graph.home.extensions ? rfCompileOwn(*m_graph.home.extensions, text, error, host).release() : nullptr;
    if (!made)
        return false;
    // Must be set before the expressions are: SetDisplayExpression asks for the report, and would
    // start to build another one if it found none.
    m_instance = RFInstanceRef(*made);
    made->isQuiet = true;
    made->report->InitRuntime();
    // The single row that the Load methods write to and the evaluation reads.
    made->report->InsertRow(0);
    // Columns that the definition left out are looked up as well; WriteAnchorValue tests the
    // number before it writes.
    for (size_t column = 1; column < m_columns.size(); column++)
        m_columns[column] = made->columns->numberOf(columnName(int(column)));
    // A refused expression is passed over, and the other fields still get theirs.
    for (const BGRText field : kGraphTexts)
        SetDisplayExpression(field, m_graph.GetDisplayDef(field)->expression);
    // Has to come after the loop, because SetDisplayExpression clears the key.
    m_madeFrom = std::move(madeFrom);
    return true;
}

// The columns count only when a report has to be built. An existing one is returned even if it was
// made for another text; call BuildExpressionAnchor to be sure of the columns.
RFInstance* BGRAnchor::GetExpressionAnchor(BGRText columnsFor) {
    RFInstance* known = instance();
    return known ? known : BuildExpressionAnchor(columnsFor) ? instance() : nullptr;
}

// Tries the text as an expression, then as a literal: 1 tells the caller that the literal was
// taken, a refusal that neither worked. Blank text goes straight to the literal. The look of the
// chart is not touched, so the caller must store the expression there.
int BGRAnchor::SetDisplayExpression(BGRText text, std::u16string_view expression) {
    RFInstance* anchor = GetExpressionAnchor();
    // The report may soon differ from what its key says, so the key is dropped and the next build
    // starts afresh.
    m_madeFrom.clear();
    if (anchor && !ShrTrim(expression).empty() && modifyField(*anchor, text, u"expression", expression))
        return kGraphDone;
    return anchor && modifyField(*anchor, text, u"expression", asLiteral(expression))
               ? 1
               : zivRefuse(u"The expression does not compile.");
}

void BGRAnchor::WriteAnchorValue(BGRAnchorColumn column, const RFValueView& value) {
    RFInstance* anchor = GetExpressionAnchor();
    const int number = m_columns[size_t(column)];
    // Values for a column that this report lacks are dropped without an error, so the Load methods
    // can write their columns without asking which are there.
    if (anchor && anchor->columns->isColumn(number) && anchor->columns->primary.isRow(0))
        anchor->columns->primary.SetItem(0, number, value);
}

void BGRAnchor::write(BGRAnchorColumn column, double number) {
    WriteAnchorValue(column, RFValueView::ofNumber(number));
}

// Gives a fraction and not a percentage: 25 of 200 is 0.125. A whole of 0 gives 0, and an unknown
// share is written as an empty value.
void BGRAnchor::writeShare(BGRAnchorColumn column, double part, double whole, bool isKnown) {
    WriteAnchorValue(column, isKnown ? RFValueView::ofNumber(whole == 0 ? 0 : part / whole) : RFValueView());
}

void BGRAnchor::addUp() {
    // The sums are kept until the version of the chart changes, so whoever alters its data must
    // mark it as changed.
    if (m_totalsVersion == m_graph.version())
        return;
    m_totalsVersion = m_graph.version();
    m_total = 0;
    // Series and categories count from 1, so place 0 is filled up. In m_wholes it holds the whole
    // of all series.
    m_seriesTotals.assign(1, 0);
    m_wholes.assign(1, 0);
    m_categorySums.assign(size_t(m_graph.GetPointCount()) + 1, 0);
    for (const auto& series : m_graph.allSeries()) {
        m_total += m_seriesTotals.emplace_back(series->GetTotal());
        const bool isRing = m_graph.baseType() == BGRBaseType::pie; // values below 0 take nothing of it
        // The right side of += is evaluated first, so m_wholes has already grown when its place 0
        // is looked up.
        m_wholes[0] += m_wholes.emplace_back(isRing ? zivSeriesPositiveSum(*series) : m_seriesTotals.back());
        for (int point = 1; point <= series->GetItemCount(); point++)
            m_categorySums[size_t(point)] += series->termAt(point);
    }
}

double BGRAnchor::categorySum(int category) const {
    // A negative number becomes a huge size_t and so gives 0 as well.
    return size_t(category) < m_categorySums.size() ? m_categorySums[size_t(category)] : 0;
}

void BGRAnchor::refreshTitles() {
    // Without this test the writes below would build a report just to refresh its titles.
    if (!instance())
        return;
    WriteAnchorValue(Column::title, RFValueView::ofText(m_graph.title));
    WriteAnchorValue(Column::seriesAxisLabel, RFValueView::ofText(m_graph.seriesAxis.title));
    WriteAnchorValue(Column::categoryAxisLabel, RFValueView::ofText(m_graph.categoryAxis.title));
    WriteAnchorValue(Column::valuesAxisLabel, RFValueView::ofText(m_graph.valueAxis.title));
}

int BGRAnchor::LoadAnchorGraph() {
    if (!GetExpressionAnchor())
        return zivRefuse(u"The chart has no report that could work out its expressions.");
    addUp();
    refreshTitles();
    write(Column::sumForGraph, m_total);
    write(Column::seriesCount, m_graph.GetSeriesCount());
    write(Column::categoryCount, m_graph.categories.GetCount());
    write(Column::graphType, statementNumberOf(m_graph.graphType()));
    return kGraphDone;
}

int BGRAnchor::LoadAnchorSeries(int number) {
    if (!GetExpressionAnchor())
        return zivRefuse(u"The chart has no report that could work out its expressions.");
    // Also makes the index into m_seriesTotals below valid. The columns of an earlier series keep
    // their values in this case.
    if (!m_graph.GetSeries(number))
        return -2;
    addUp();
    const double total = m_seriesTotals[size_t(number)];
    WriteAnchorValue(Column::series, RFValueView::ofText(m_graph.GetSeries(number)->label));
    write(Column::seriesNumber, number);
    write(Column::sumForSeries, total);
    writeShare(Column::seriesPercentOfGraph, total, m_total, m_total != 0);
    return kGraphDone;
}

// Gives 1 when the chart has no categories, and writes nothing then. A number without a category
// gets an empty value, while its number and sum are still written.
int BGRAnchor::LoadAnchorCategory(int number) {
    if (!GetExpressionAnchor())
        return zivRefuse(u"The chart has no report that could work out its expressions.");
    if (m_graph.categories.GetCount() == 0)
        return 1;
    addUp();
    const RFValue* category = m_graph.categories.GetAt(number);
    WriteAnchorValue(Column::category, category ? category->view() : RFValueView());
    write(Column::categoryNumber, number);
    write(Column::sumForCategory, categorySum(number));
    // The share is known only for a total above 0, whereas a series also gets one for a negative
    // total.
    writeShare(Column::categoryPercentOfGraph, categorySum(number), m_total, m_total > 0);
    return kGraphDone;
}

// Loads the series, the category and the value, so one call fills the row for a point. A missing
// series gives -3 here instead of -2; a refusal is passed on as it is.
int BGRAnchor::LoadAnchorDataPoint(int series, int position) {
    if (const int result = LoadAnchorSeries(series); result < 0)
        return result == kGraphRefused ? result : -3;
    const BGRITEM* point = m_graph.GetSeries(series)->GetItem(position);
    const RFValueView value = point ? point->y.view() : RFValueView();
    WriteAnchorValue(Column::value, value);
    const bool isScatter = m_graph.baseType() == BGRBaseType::scatter;
    // A scatter chart has no common categories, so the x of the point takes that column and the
    // share of the category stays empty.
    if (isScatter)
        WriteAnchorValue(Column::category, point && point->x ? point->x->view() : RFValueView());
    const double sum = !isScatter && LoadAnchorCategory(position) == kGraphDone ? categorySum(position) : 0;
    const double number = value.type == RFValueType::number ? value.number : 0;
    // For a value of 30 in a series of 120 and a category that sums to 60, the shares are 0.25 and
    // 0.5. A value that is not a number counts as 0.
    writeShare(Column::percentOfGraph, number, m_wholes[0], true);
    writeShare(Column::percentOfSeries, number, m_wholes[size_t(series)], true);
    writeShare(Column::percentOfCategory, number, sum, sum > 0);
    return kGraphDone;
}

RFValue BGRAnchor::evaluate(BGRText text) {
    RFInstance* anchor = GetExpressionAnchor();
    const RFProperty expression = expressionOf(anchor, text);
    if (!expression)
        return {};
    try {
        // A true or false result is returned as the text that the engine makes of it.
        if (expression->tree && expression->tree->type == RFExprType::boolean)
            return RFValueView::ofText(rfInstanceEvalExprAsText(*anchor, kFirstRow, expression));
        RFValue value = rfExprEvaluate(*expression, {*anchor, *anchor->columns, kFirstRow});
        // A title, and other texts before the series labels, can evaluate to the mark for no
        // title; that gives an empty value, so the mark itself is not shown.
        const bool isNoTitle = text < BGRText::seriesLabels && value.view().asText() == zivNoTitle();
        return isNoTitle ? RFValue() : value;
    } catch (const RFInvalidObjectException&) {
        return {}; // a function of the host made the anchor go
    }
}

BGRShownText BGRAnchor::Text(BGRText text) {
    const RFValue value = evaluate(text);
    return m_graph.GetDisplayDef(text)->Format(value);
}

// Does not build a report, and gives 0 while there is none. Otherwise the title is 1001 and the
// other texts follow in the order of BGRText.
int BGRAnchor::GetExpressionComputeColumnNumber(BGRText text) const {
    if (text < BGRText::title || text > BGRText::pieLabels)
        return zivRefuse(u"Charts have no such text.");
    return instance() ? kFirstComputedField + int(text) - int(BGRText::title) : 0;
}

RFValueType BGRAnchor::GetExpressionComputeColumnType(BGRText text) {
    const RFProperty expression = expressionOf(GetExpressionAnchor(), text);
    // An expression without a tree counts as a string; none means that the field could not be
    // found at all.
    if (!expression || !expression->tree)
        return expression ? RFValueType::string : RFValueType::none;
    const RFExprType type = expression->tree->type;
    return rfIsNumeric(type)          ? RFValueType::number
           : type == RFExprType::date ? RFValueType::datetime
           : type == RFExprType::time ? RFValueType::time
                                      : RFValueType::string;
}
