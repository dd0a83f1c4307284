/*
 * Turns the rows of a report into the data of a chart, then puts that data into a graph. For each
 * expression in the series list, GroupReader first numbers the series and categories and assigns
 * rows to points, then evaluates the points. Points refer to names and categories by their index
 * within the group, so whatever reorders categories must renumber the points too. Categories are
 * sorted and reversed before Filler maps those indexes to positions in the graph and consumes the
 * data. Rows can also be compared by the same keys, series before category.
 */
#include "rf/graph/report/chart_rows.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/object_rows.h"
#include "rf/graph/model/graph.h"
#include "rf/graph/model/graph_values.h"
#include "rf/graph/report/chart_settings.h"
#include "rf/graph/report/graph_object.h"
#include "runtime/log.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

namespace {

// A list that is too short goes on with its last expression.
RFProperty elementOf(const RFProperty& list, int index) {
    if (!list || list->elements.empty())
        return nullptr;
    return list->elements[std::min(size_t(index), list->elements.size() - 1)];
}

// A boolean is shown as a word, while null stays null and does not become false.
RFValue chartValueOf(const RFValueView& value, const RFExprNode& tree) {
    if (tree.type != RFExprType::boolean || value.isNull())
        return zivValueOf(value);
    return RFValueView::ofText(value.asNumber() == 1 ? u"true" : u"false");
}

// The different values of an expression, numbered from 0 as they first occur.
class DistinctValues {
public:
    explicit DistinctValues(const RFProperty& expression)
        : m_tree(expression ? expression->tree : nullptr), m_column(m_tree ? rfExprPlainColumn(*m_tree) : 0) {}

    int numberOf(RFExprEvaluator& evaluator) {
        const RFEvalContext& at = evaluator.context;
        // A plain column is read straight from the table. Without an expression every row gives
        // null, so all share number 0.
        const RFValueView value = m_column ? at.table.primary.item(at.row, m_column)
                                  : m_tree ? evaluator.value(*m_tree)
                                           : RFValueView();
        if (m_isInOrder)
            if (const std::optional<int> number = numberInOrder(value))
                return *number;
        if (const auto found = m_numbers.find(value); found != m_numbers.end())
            return found->second;
        // Taken before the value is appended, so it is the index of the new value. The key has to
        // be the stored copy, as the view passed in may not last.
        const int number = int(m_values.size());
        return m_numbers[m_values.emplace_back(value)] = number;
    }

    std::deque<RFValue> take() {
        // The index goes first, since its keys look into the values that are handed over.
        m_numbers = {};
        return std::move(m_values);
    }

private:
    struct Hash {
        // Values that Equal takes for the same must have the same hash, or one value would get two
        // numbers.
        size_t operator()(const RFValueView& value) const { return zivHashValue(value); }
    };
    struct Equal {
        bool operator()(const RFValueView& a, const RFValueView& b) const {
            // Null equals null and nothing else. Two texts must match exactly, whatever
            // rfCompareValues says of them.
            if (a.isNull() || b.isNull())
                return a.isNull() == b.isNull();
            return rfIsText(a.type) && rfIsText(b.type) ? a.text == b.text : rfCompareValues(a, b) == 0;
        }
    };

    // Days and numbers often come in ascending order. As long as they do, each is compared with the last one alone, and
    // no index is needed.
    std::optional<int> numberInOrder(const RFValueView& value) {
        const auto orderOfLast = [&] {
            const RFValueView last = m_values.back();
            const bool isComparable =
                last.type == value.type && !rfIsText(value.type) && !last.isNull() && !value.isNull();
            // Texts, nulls and changes of type count as out of order, so they go to the index at
            // once.
            return isComparable ? rfCompareValues(last, value) : 1;
        };
        const int order = m_values.empty() ? -1 : orderOfLast();
        if (order < 0)
            m_values.emplace_back(value);
        if (order <= 0)
            return int(m_values.size()) - 1;
        m_isInOrder = false;
        // Everything seen so far must go in, because the value that broke the order may be an
        // earlier one come back.
        for (size_t i = 0; i < m_values.size(); i++)
            m_numbers[m_values[i]] = int(i);
        return std::nullopt;
    }

    const std::shared_ptr<RFExprNode> m_tree;
    const int m_column;
    std::deque<RFValue> m_values;
    bool m_isInOrder = true;
    std::unordered_map<RFValueView, int, Hash, Equal> m_numbers; // empty while they are in order
};

// Reads one group of series: which rows make a point, then the value of each.
class GroupReader {
public:
    // The expression of the values must exist, since its tree is read here; that of the categories
    // is needed in readKeys().
    GroupReader(RFInstance& instance, const RFGraphGob& object, BGRGraphType type, int index, RFRowRange rows)
        : m_instance(instance), m_rows(rows), m_series(elementOf(object.series, index)),
          m_category(elementOf(object.category, index)), m_value(elementOf(object.values, index)),
          m_isScatter(type == BGRGraphType::scatter), m_isTotal(rfExprContainsAggregate(*m_value->tree)),
          m_evaluator({instance, *instance.columns}) {}

    // Good for one call, as the group is moved out. The keys come first: readValues() needs the
    // point of each row.
    RFChartSeriesGroup read() && {
        readKeys();
        readValues();
        return std::move(m_group);
    }

private:
    void readKeys() {
        DistinctValues names(m_series), categories(m_category);
        RFReadAhead readAhead(m_instance.columns->primary);
        for (const RFProperty& key : {m_series, m_category})
            if (key)
                readAhead.add(*key->tree);
        // From the number of a distinct value to its series, so a name is evaluated once for each
        // value and not for each row.
        std::vector<int> seriesOfValue;
        m_pointOfRow.reserve(size_t(m_rows.end - m_rows.first));
        for (int row = m_rows.first; row < m_rows.end; row++) {
            readAhead.at(row);
            m_evaluator.moveTo(row);
            const size_t value = size_t(names.numberOf(m_evaluator));
            // Numbers are given without gaps, so a new one equals the size of the list.
            if (value == seriesOfValue.size())
                seriesOfValue.push_back(seriesAt(row));
            m_pointOfRow.push_back(pointOf(seriesOfValue[value], categories.numberOf(m_evaluator)));
        }
        m_group.categories = categories.take();
        // Converted once for each category after the rows are done, which keeps the numbers in the
        // points valid.
        for (RFValue& category : m_group.categories)
            category = chartValueOf(category, *m_category->tree);
    }

    // Values that read alike, such as null and the empty text, are one series.
    int seriesAt(int row) {
        std::u16string name(rfInstanceEvalExprAsText(m_instance, row, m_series));
        // The size of the list is the number that a new name will get; a known name keeps its old
        // one.
        const auto [known, isNew] = m_seriesByName.try_emplace(name, int(m_group.names.size()));
        if (isNew)
            m_group.names.push_back(std::move(name));
        return known->second;
    }

    // A total takes all rows of its place. Without one only neighbours in a series are one point, with the first's
    // value.
    int pointOf(int series, int category) {
        auto& points = m_group.points;
        const int next = int(points.size());
        if (!m_isScatter && m_isTotal) {
            // The series fills the upper 32 bits and the category the lower ones, so no two places
            // share a key.
            const auto [known, isNew] = m_pointsByPlace.try_emplace(uint64_t(series) << 32 | uint32_t(category), next);
            if (!isNew)
                return known->second;
        } else if (!m_isScatter && m_series && next > 0 && points.back().series == series &&
                   points.back().category == category) {
            return next - 1;
        }
        points.push_back({series, category});
        return next;
    }

    void readValues() {
        // Groups the rows by point without a list for each. For points 0, 1, 0 the counts 2, 1, 0
        // add up to the ends 2, 3, 3; filling from the back turns them into the starts 0, 2, 3 and
        // the rows into 0, 2, 1.
        std::vector<int> starts(m_group.points.size() + 1), rows(m_pointOfRow.size());
        for (const int point : m_pointOfRow)
            starts[size_t(point)]++;
        std::partial_sum(starts.begin(), starts.end(), starts.begin());
        // Going backwards keeps the rows of a point in ascending order, so that front() below is
        // its first row.
        for (size_t i = rows.size(); i-- > 0;)
            rows[size_t(--starts[size_t(m_pointOfRow[i])])] = m_rows.first + int(i);

        RFObjectRows totals(m_instance);
        for (size_t point = 0; point < m_group.points.size(); point++) {
            // Never empty, since a point is made by a row. The extra last start is the end of the
            // last point.
            const std::span<const int> own(rows.begin() + starts[point], rows.begin() + starts[point + 1]);
            totals.moveTo(own);
            // What is not an aggregate in the expression is read from the first row.
            m_evaluator.moveTo(own.front());
            m_group.points[point].value = chartValueOf(totals.value(m_evaluator, *m_value->tree), *m_value->tree);
            // A total takes its rows in, and a point of one row has no others, so neither can hide
            // any.
            m_group.hidesRows |= !m_isTotal && own.size() > 1 && hasOtherValue(own.back(), m_group.points[point].value);
        }
    }

    // Leaves the evaluator at this row; the loop moves it again for the next point. A null on
    // either side is no difference.
    bool hasOtherValue(int row, const RFValue& value) {
        m_evaluator.moveTo(row);
        const RFValue other = chartValueOf(m_evaluator.value(*m_value->tree), *m_value->tree);
        return !other.isNull() && !value.isNull() && rfCompareValues(other, value) != 0;
    }

    RFInstance& m_instance;
    const RFRowRange m_rows;
    const RFProperty m_series, m_category, m_value;
    const bool m_isScatter, m_isTotal;
    RFExprEvaluator m_evaluator;
    RFChartSeriesGroup m_group;
    std::vector<int> m_pointOfRow;
    std::unordered_map<std::u16string, int> m_seriesByName;
    std::unordered_map<uint64_t, int> m_pointsByPlace;
};

// The first expression decides for the whole list. Dates alone give a date axis; mixed with times
// of day, or with no values at all, they give a datetime axis, to which fit() can raise a date.
// Booleans end as text.
RFValueType typeOfList(const RFProperty& list, bool hasDates, bool hasDateTimes) {
    const RFProperty first = elementOf(list, 0);
    if (!first)
        return RFValueType::none;
    if (first->tree->type == RFExprType::date)
        return hasDates && !hasDateTimes ? RFValueType::date : RFValueType::datetime;
    return rfIsNumeric(first->tree->type)          ? RFValueType::number
           : first->tree->type == RFExprType::time ? RFValueType::time
                                                   : RFValueType::string;
}

void findTypes(RFChartData& data, const RFGraphGob& object) {
    auto hasCategories = [&](RFValueType type) {
        return std::ranges::any_of(data.groups, [&](const auto& group) {
            return std::ranges::count(group.categories, type, &RFValue::type) > 0;
        });
    };
    auto hasValues = [&](RFValueType type) {
        return std::ranges::any_of(data.groups, [&](const auto& group) {
            return std::ranges::any_of(group.points, [&](const auto& point) { return point.value.type() == type; });
        });
    };
    data.categoryType =
        typeOfList(object.category, hasCategories(RFValueType::date), hasCategories(RFValueType::datetime));
    data.valueType = typeOfList(object.values, hasValues(RFValueType::date), hasValues(RFValueType::datetime));
}

// By what a category has in all series together.
void sortByValues(RFChartSeriesGroup& group, bool isLargestFirst) {
    std::vector<double> sums(group.categories.size());
    for (const RFChartSeriesGroup::Point& point : group.points)
        sums[size_t(point.category)] += point.value.isNull() ? 0 : point.value.view().asNumber();
    std::vector<size_t> order(sums.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(
        order, [&](size_t a, size_t b) { return isLargestFirst ? sums[a] > sums[b] : sums[a] < sums[b]; });
    std::deque<RFValue> sorted;
    std::vector<int> places(order.size());
    for (const size_t category : order) {
        places[category] = int(sorted.size());
        sorted.push_back(std::move(group.categories[category]));
    }
    group.categories = std::move(sorted);
    for (RFChartSeriesGroup::Point& point : group.points)
        point.category = places[size_t(point.category)];
}

// Bars begin at the foot of a chart: for a list that reads downwards, its last category comes first.
void reverseCategories(RFChartData& data) {
    for (RFChartSeriesGroup& group : data.groups) {
        std::ranges::reverse(group.categories);
        // Of three categories, 0 becomes 2 and 1 stays.
        for (RFChartSeriesGroup::Point& point : group.points)
            point.category = int(group.categories.size()) - 1 - point.category;
    }
}

// Puts the groups into a chart. Categories in order are appended one by one. Others are put in unsorted and sorted at
// the end, which is faster than finding the place of each.
class Filler {
public:
    Filler(BGRGRAPH& graph, RFChartData& data) : m_graph(graph), m_data(data) {}

    // Tells what was left out; nothing when all is there.
    std::u16string_view fill() {
        // Kept to be restored at the end. By then the points are in, and the positions gathered
        // here are no longer used.
        const BGRSort sort = m_graph.categories.GetSort();
        if (!areCategoriesInOrder(sort))
            m_graph.categories.SetSort(BGRSort::unsorted);
        // Rows without a category have a place as well, behind all others: the sum of the chart is that of its rows.
        const bool hasNull = !isScatter() && std::ranges::any_of(m_data.groups, [](const RFChartSeriesGroup& group) {
            return std::ranges::any_of(group.categories, &RFValue::isNull);
        });
        const bool endsAtFoot = m_data.readsDown && m_graph.baseType() == BGRBaseType::bar;
        // The categories of such a chart are reversed, so being behind the others means coming
        // first.
        int ofNull = hasNull && endsAtFoot ? addNullCategory() : 0;
        std::vector<std::vector<int>> positions;
        for (RFChartSeriesGroup& group : m_data.groups)
            positions.push_back(addCategories(group));
        if (hasNull && !endsAtFoot)
            ofNull = addNullCategory();
        // The place of null is one for all groups and is known only now, so its mark is replaced
        // in each list.
        for (std::vector<int>& group : positions)
            std::ranges::replace(group, kOfNull, ofNull);
        m_graph.categories.forgetPositions();
        // Series are added group by group, after all categories are in, because their limit
        // depends on the number of categories.
        for (size_t i = 0; i < m_data.groups.size(); i++)
            addPoints(m_data.groups[i], addSeries(m_data.groups[i]), positions[i]);
        m_graph.categories.SetSort(sort);
        return m_problem;
    }

private:
    bool isScatter() const { return m_graph.baseType() == BGRBaseType::scatter; }

    // Equal neighbours count as out of order, and so do several groups, whose categories could
    // interleave.
    bool areCategoriesInOrder(BGRSort sort) const {
        const auto isOutOfOrder = [&](const RFValue& a, const RFValue& b) {
            return sort == BGRSort::ascending ? zivCompareValues(b, a) <= 0 : zivCompareValues(a, b) <= 0;
        };
        return (sort == BGRSort::ascending || sort == BGRSort::descending) && m_data.groups.size() == 1 &&
               std::ranges::adjacent_find(m_data.groups[0].categories, isOutOfOrder) ==
                   m_data.groups[0].categories.end();
    }

    // Nothing when it does not belong on the axis.
    std::optional<RFValue> fit(const RFValue& value, const BGRAXIS& axis) {
        if (value.isNull() || value.type() == axis.dataType())
            return value;
        if (value.type() == RFValueType::date && axis.dataType() == RFValueType::datetime)
            return RFValueView::ofDateTime(value.view().dateTime.withMidnight());
        // A later problem replaces an earlier one, so one message is told. It is a view of a
        // literal and outlives the Filler.
        m_problem = u"some of its categories or values are of a type that their axis cannot show";
        return std::nullopt;
    }

    // Below 1 for a category that has no place.
    std::vector<int> addCategories(RFChartSeriesGroup& group) {
        std::vector<int> positions;
        // Each category is released once it is placed, to keep memory low. A scatter chart keeps
        // its list, because addPoints() reads x from it.
        for (; !isScatter() && !group.categories.empty(); group.categories.pop_front()) {
            const RFValue& category = group.categories.front();
            const std::optional<RFValue> fitting = fit(category, m_graph.categoryAxis);
            positions.push_back(category.isNull() ? kOfNull : fitting ? m_graph.categories.Insert(*fitting, 0) : 0);
        }
        return positions;
    }

    int addNullCategory() { return m_graph.categories.SetAt(m_graph.categories.GetCount() + 1, {}); }

    // Null for a series too many: each takes room for every category.
    std::vector<BGRSERIES*> addSeries(const RFChartSeriesGroup& group) {
        constexpr int kMostSeries = 32'767, kMostPlaces = 1 << 25;
        // With 9,999 categories the limit is 33,554,432 / 10,000 = 3,355 series. With 1,023 or
        // fewer it is the fixed 32,767.
        const int most = std::clamp(kMostPlaces / (m_graph.categories.GetCount() + 1), 1, kMostSeries);
        std::vector<std::u16string_view> names(group.names.begin(), group.names.end());
        const BGRSort sort = m_graph.seriesSort();
        if (sort != BGRSort::unsorted)
            std::ranges::sort(names, [&](auto a, auto b) { return sort == BGRSort::ascending ? a < b : a > b; });
        // Asked once, before the loop. Names are unique within a group, so the first group can be
        // appended unchecked; a later one may bring names that are there already.
        const bool appends = m_graph.GetSeriesCount() == 0; // in their order already
        for (const std::u16string_view name : names) {
            if (m_graph.GetSeriesCount() >= most)
                m_problem = u"it has too many series";
            else
                appends ? m_graph.appendSeries(name) : m_graph.AddSeries(name);
        }
        std::vector<BGRSERIES*> series;
        // In the order of group.names and not of the sorted views, since the points index this
        // list.
        for (const std::u16string& name : group.names)
            series.push_back(m_graph.GetSeries(m_graph.FindSeries(name)));
        return series;
    }

    void addPoints(RFChartSeriesGroup& group, const std::vector<BGRSERIES*>& all, const std::vector<int>& positions) {
        constexpr std::u16string_view kHidesRows =
            u"one row counts where several belong to the same place. A total like sum(amount for graph) takes all";
        if (group.hidesRows)
            m_problem = kHidesRows;
        // Points are released as they are entered.
        for (; !group.points.empty(); group.points.pop_front()) {
            const RFChartSeriesGroup::Point& point = group.points.front();
            BGRSERIES* series = all[size_t(point.series)];
            const std::optional<RFValue> value = fit(point.value, m_graph.valueAxis);
            // Passed over when the series was one too many or the value does not fit its axis.
            if (!series || !value)
                continue;
            if (m_graph.baseType() == BGRBaseType::pie && value->view().asNumber() < 0)
                m_problem = u"a pie has no slice for a value below 0";
            if (m_graph.valueAxis.scale != BGRScale::linear && !value->isNull() && value->view().asNumber() <= 0)
                m_problem = u"a logarithmic axis has no place for 0 and what is below it";
            if (!isScatter()) {
                const int position = positions[size_t(point.category)];
                // Read before it is overwritten: the later of two points in one place wins, and a
                // different value is reported.
                const BGRITEM* const earlier = position > 0 ? series->GetItem(position) : nullptr;
                if (earlier && !earlier->isNull() && !value->isNull() && zivCompareValues(earlier->y, *value) != 0)
                    m_problem = kHidesRows;
                // Positions below 1 belong to categories that did not fit, and their points are
                // left out.
                if (position > 0)
                    series->SetItemValues(position, nullptr, *value);
            } else if (const auto x = fit(group.categories[size_t(point.category)], m_graph.categoryAxis)) {
                series->InsertItemValues(0, &*x, *value);
            }
        }
    }

    static constexpr int kOfNull = -1; // the place is not known yet

    BGRGRAPH& m_graph;
    RFChartData& m_data;
    std::u16string_view m_problem;
};

} // namespace

RFChartData rfGraphGobReadRows(RFInstance& instance, int row, const RFGraphGob& object, RFRowRange rows) {
    RFChartData data;
    // A chart without series expressions still has one group.
    const size_t count = object.series ? std::max<size_t>(object.series->elements.size(), 1) : 1;
    // Functions of the host may change the lists meanwhile.
    for (size_t index = 0; index < count && rows.first < rows.end; index++)
        if (elementOf(object.category, 0) && elementOf(object.values, 0))
            data.groups.push_back(
                GroupReader(instance, object, rfGraphTypeOf(instance, row, object), int(index), rows).read());
    const BGRGraphType type = rfGraphTypeOf(instance, row, object);
    const int sort = rfInstanceEvalInteger(instance, row, object.categorySort);
    // Relies on the bar types standing next to one another in the enumeration.
    const bool isByValue = sort == kSmallestFirst || sort == kLargestFirst,
               hasBars = type >= BGRGraphType::bar && type <= BGRGraphType::solidStackedBar;
    if (isByValue)
        for (RFChartSeriesGroup& group : data.groups)
            sortByValues(group, sort == kLargestFirst);
    // With bars, largest first is sorted that way and then reversed, so the largest comes last and
    // stands at the top. Other charts sorted by value keep the sorted order.
    data.readsDown = (sort == kLastFirst || (isByValue && hasBars)) && type != BGRGraphType::scatter;
    if (data.readsDown)
        reverseCategories(data);
    // Comes last because a list of dates takes its type from the values that were found.
    findTypes(data, object);
    return data;
}

// Takes the data by value, since filling the graph empties it.
std::u16string_view rfGraphGobAddData(RFChartData data, BGRGRAPH& graph) {
    return Filler(graph, data).fill();
}

// The flag in the result tells that the series made the difference. Rows with the same keys are
// equal, except in a scatter chart: there the first goes before the other, as each row is a point.
RFGraphRowOrder rfGraphCompareRows(RFInstance& instance, const RFGraphGob& object, int group, int row, int otherRow) {
    const RFRowPass pass(*instance.columns);
    auto compareBy = [&](const RFProperty& key) {
        if (!key)
            return 0;
        const RFValue first = rfExprEvaluate(*key, {instance, *instance.columns, row});
        return rfCompareValues(first, rfExprEvaluate(*key, {instance, *instance.columns, otherRow}));
    };
    if (const int order = compareBy(elementOf(object.series, group)))
        return {order, true};
    if (const int order = compareBy(elementOf(object.category, group)))
        return {order};
    return {rfGraphTypeOf(instance, kFirstRow, object) == BGRGraphType::scatter ? -1 : 0};
}
