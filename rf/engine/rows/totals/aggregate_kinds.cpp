/*
 * Computes the totals and ties their function names to the classes that do so. RFTotalsPass makes
 * the objects through rfMakeTotal, calls start(), passes rows to add() and endRow(), and takes the
 * outcome from result(). Classes with part() and addPart() can be put together from stretches,
 * while the others hold their state across the whole run. On the other side, the table gives
 * expressions a function that fetches the value of a total through rfAggregateValue.
 */
#include "rf/engine/rows/totals/aggregate_kinds.h"

#include "rf/engine/expr/functions/operations.h"
#include "runtime/format/common_format.h"
#include "runtime/sort.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

using namespace rfexpr;

namespace {

RFNumeric numberOf(const RFTotal& total, RFExprEvaluator& evaluator) {
    return RFNumeric::of(total.value(evaluator));
}

// Calculated numbers are decimals in one row and doubles in another.
int compareValues(const RFValueView& a, const RFValueView& b) {
    // Values of one type are compared as they stand, so texts and dates do not pass through
    // RFNumeric.
    return a.type == b.type ? rfCompareValues(a, b) : RFNumeric::compareAllDigits(RFNumeric::of(a), RFNumeric::of(b));
}

// Adds up the values that are not null. The sum starts at 0 rather than null, so a total of no
// values is 0 too, and the count is what tells the two apart: 5 and -5 leave a count of 2, nulls
// alone a count of 0.
class Sum : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override {
        m_sum = RFNumeric::ofInteger(0);
        m_count = 0;
    }
    bool add(RFExprEvaluator& evaluator) override {
        const RFNumeric value = numberOf(*this, evaluator);
        if (!value.isNull()) {
            m_sum = m_sum + value;
            m_count++;
        }
        return true;
    }
    RFValue result(RFExprEvaluator&) override { return m_sum.view(); }
    bool isOfNothing() const override { return m_count == 0; }
    std::optional<RFTotalPart> part() const override { return RFTotalPart{m_sum.view(), m_count}; }
    void addPart(const RFTotalPart& part) override {
        m_sum = m_sum + RFNumeric::of(part.value);
        // The count must travel with the sum, for isOfNothing() and the average depend on it after
        // parts are added up.
        m_count += part.count;
    }

protected:
    RFNumeric m_sum = RFNumeric::ofInteger(0);
    int m_count = 0;
};

// Notes the sum after each row it is told of. A null or repeated value gets an entry as well,
// which repeats the sum before it: 3, null, 4 give 3, 3, 7.
class RunningSum : public Sum {
public:
    using Sum::Sum;
    void start() override {
        Sum::start();
        m_sums.clear();
    }
    void endRow() override { m_sums.push_back(m_sum.view()); }
    std::vector<RFValueView> rowValues(size_t rows) override {
        // Places without a row of their own get the last sum: 3, 3, 7 become 3, 3, 7, 7, 7 for
        // five places.
        m_sums.resize(rows, m_sum.view());
        // Leaves the list empty, because a DISTINCT running sum goes on into the next stretch
        // without start() and would otherwise hand out these entries again.
        return std::exchange(m_sums, {});
    }

private:
    std::vector<RFValueView> m_sums;
};

// Takes its parts from Sum, so stretches are joined by sums and counts, not by their averages. A
// sum of 10 from 2 values and one of 20 from 3 give 30 / 5 = 6, whereas the mean of the two
// averages would be about 5.83.
class Average : public Sum {
public:
    using Sum::Sum;
    RFValue result(RFExprEvaluator&) override {
        return (m_sum / RFNumeric::ofInteger(m_count)).view();
    } // null when there are no values
};

class Count : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override { m_count = 0; }
    bool add(RFExprEvaluator& evaluator) override {
        // The comparison gives 0 or 1, so nulls add nothing.
        m_count += !value(evaluator).isNull();
        return true;
    }
    RFValue result(RFExprEvaluator&) override { return RFValueView::ofLong(m_count); }
    // The value stays empty, for addPart() reads the count alone.
    std::optional<RFTotalPart> part() const override { return RFTotalPart{{}, m_count}; }
    void addPart(const RFTotalPart& part) override { m_count += part.count; }

private:
    int m_count = 0;
};

enum class Spread { variance, deviation };
enum class Of { sample, all };

// Distances from a running mean stay exact where sums of squares of large, close values cancel out.
template <Spread spread, Of of>
class NumberSpread : public RFTotal {
public:
    using RFTotal::RFTotal;
    // There is no part() here, so in a long range the mean and the squares carry on from one
    // stretch to the next.
    void start() override { m_count = 0, m_mean = 0, m_squares = 0; }
    bool add(RFExprEvaluator& evaluator) override {
        const double value = numberOf(*this, evaluator).toDouble();
        // A null must be left out before the count goes up, or it would shift the mean.
        if (value == kNullNumber)
            return true;
        double distance = value - m_mean;
        m_mean += distance / ++m_count;
        // One factor is the distance from the old mean, the other from the new one; both are
        // needed for the sum of squares to come out right. 2, 4 and 6 add 0, 2 and 6, which makes
        // 8: a sample variance of 8 / 2 = 4, and 8 / 3 for all.
        m_squares += distance * (value - m_mean);
        return true;
    }
    RFValue result(RFExprEvaluator&) override {
        if (m_count == 0)
            return {};
        // A single value has a variance of 0 in both cases; the sample formula would divide by
        // zero.
        double variance = m_count == 1 ? 0 : m_squares / (of == Of::all ? m_count : m_count - 1);
        return RFValueView::ofNumber(spread == Spread::deviation ? std::sqrt(variance) : variance);
    }

private:
    int m_count = 0;
    double m_mean = 0, m_squares = 0;
};

// Works from the count, the sum and the sum of squares, and divides just once at the end. 2, 4 and
// 6 have the sum 12 and the squares 56, so the numerator is 3 * 56 - 12 * 12 = 24. Divided by 3 *
// 2 that is a sample variance of 4, and divided by 3 * 3 it is 8 / 3 for all.
template <Of of>
class DecimalVariance : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override { m_count = 0, m_sum = m_squares = RFDecimal(); }
    bool add(RFExprEvaluator& evaluator) override {
        const RFDecimal value = numberOf(*this, evaluator).toDecimal();
        if (value.isNull())
            return true;
        m_sum = m_sum + value;
        m_squares = m_squares + value * value;
        m_count++;
        return true;
    }
    RFValue result(RFExprEvaluator&) override {
        // No values give null and one value gives zero. For a sample of one the divisor below
        // would be 1 * 0.
        if (m_count < 2)
            return m_count ? RFValueView::ofDecimal(RFDecimal()) : RFValueView();
        const RFDecimal n = RFDecimal::fromInteger(m_count);
        const RFDecimal divisor = n * RFDecimal::fromInteger(of == Of::all ? m_count : m_count - 1);
        return RFValueView::ofDecimal((n * m_squares - m_sum * m_sum) / divisor);
    }

private:
    int m_count = 0;
    RFDecimal m_sum, m_squares;
};

enum class End { first, last };

// Keeps the first or the last value that is not null, in the order in which the rows arrive. The
// state has to last through all stretches, as there is no part().
template <End end>
class EndValue : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override { m_found = RFValue(); }
    bool add(RFExprEvaluator& evaluator) override {
        // The row that brings the value still returns true, and the one after it returns false.
        // The pass ends early only when no other total wants more rows.
        if (end == End::first && !m_found.isNull())
            return false;
        RFValueView candidate = value(evaluator);
        if (!candidate.isNull())
            m_found = candidate;
        return true;
    }
    // The value is moved out, so it can be taken once for each run.
    RFValue result(RFExprEvaluator&) override { return std::move(m_found); }

private:
    RFValue m_found;
};

// The largest value for direction 1, the smallest for -1. The sign turns the comparison round:
// with 5 as the best so far and 3 as the candidate, compare() is negative, and times -1 it is
// above zero, so 3 is taken.
template <int direction>
class Extreme : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override { m_best = RFValue(); }
    bool add(RFExprEvaluator& evaluator) override {
        take(value(evaluator));
        return true;
    }
    RFValue result(RFExprEvaluator&) override { return std::move(m_best); }
    // A copy, so that the part keeps its value when result() moves the best one out.
    std::optional<RFTotalPart> part() const override { return RFTotalPart{m_best}; }
    void addPart(const RFTotalPart& part) override { take(part.value); }

private:
    void take(const RFValueView& candidate) {
        // Equal values leave the earlier one in place. The null test also covers the part of a
        // stretch that had no values.
        if (!candidate.isNull() && (m_best.isNull() || compare(candidate, m_best) * direction > 0))
            m_best = candidate;
    }
    // Texts count by their code units here, not in the user's order.
    static int compare(const RFValueView& a, const RFValueView& b) {
        return rfIsText(a.type) ? a.text.compare(b.text) : compareValues(a, b);
    }
    RFValue m_best;
};

// Collects all values that are not null, since the middle is not known before the last row. It has
// no parts, as medians of stretches do not give the median of the whole.
class Median : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override { m_values.clear(); }
    bool add(RFExprEvaluator& evaluator) override {
        const RFNumeric value = numberOf(*this, evaluator);
        if (!value.isNull())
            m_values.push_back(value);
        return true;
    }
    RFValue result(RFExprEvaluator&) override {
        if (m_values.empty())
            return {};
        const auto isBefore = [](const RFNumeric& a, const RFNumeric& b) {
            return RFNumeric::compareAllDigits(a, b) < 0;
        };
        auto middle = m_values.begin() + m_values.size() / 2;
        // Puts the middle value in its place with nothing larger before it, which is cheaper than
        // a full sort.
        std::nth_element(m_values.begin(), middle, m_values.end(), isBefore);
        if (m_values.size() % 2 == 1)
            return middle->view();
        // For an even count the other middle value is the largest of the lower half. 7, 1, 5, 3
        // have 5 at the middle and 3 below it, which gives 4.
        const RFNumeric below = *std::max_element(m_values.begin(), middle, isBefore);
        return ((below + *middle) / RFNumeric::ofInteger(2)).view();
    }

private:
    std::vector<RFNumeric> m_values;
};

// Kinds that need all values in order.
class Ordered : public RFTotal {
public:
    using RFTotal::RFTotal;
    // Entries gather over the whole run and are sorted when the result is asked for.
    void start() override {
        m_entries.clear();
        m_firstRow = -1;
        m_rowCount = 0;
    }
    bool add(RFExprEvaluator& evaluator) override {
        // The first row counts even if its value is null, for Ranked needs some row on which to
        // evaluate the position.
        if (m_firstRow < 0)
            m_firstRow = evaluator.context.row;
        m_rowCount++;
        // The deciding expression, where there is one, replaces the argument here. A row is left
        // out when this value is null, whatever the argument holds.
        RFValueView value = total.order ? evaluator.value(*total.order) : this->value(evaluator);
        if (!value.isNull())
            m_entries.push_back({value, evaluator.context.row});
        return true;
    }

protected:
    struct Entry {
        RFValue value;
        // Lets Ranked go back to the row and read the argument there.
        int row;
    };
    // Sorts the entries themselves, smallest first. Ranked counts from either end, and Mode relies
    // on equal values lying side by side.
    const std::vector<Entry>& sorted() {
        ShrSortArray(std::span(m_entries),
                     [](const Entry& a, const Entry& b) { return compareValues(a.value, b.value); });
        return m_entries;
    }

    std::vector<Entry> m_entries;
    int m_firstRow = -1;
    int m_rowCount = 0;
};

// The value of the argument where the deciding expression has its n-th largest or smallest value.
template <End from>
class Ranked : public Ordered {
public:
    using Ordered::Ordered;
    RFValue result(RFExprEvaluator& evaluator) override {
        if (m_entries.empty())
            return {};
        // The position is an expression and is read once, on the first row, not row by row.
        evaluator.moveTo(m_firstRow);
        double position = evaluator.number(*total.position);
        // Checked as a double before the conversion, and phrased so that a position that is not a
        // number fails too. Fractions are cut off: with 3 entries, 3.9 is the third and 4 gives
        // null.
        if (!(position >= 1 && position < double(m_entries.size()) + 1))
            return {};
        size_t n = size_t(position);
        const std::vector<Entry>& entries = sorted();
        // Equal values take up a position each. Among 5 entries the second largest has the index 5
        // - 2 = 3, the second smallest 2 - 1 = 1. The evaluator is left standing on that row.
        evaluator.moveTo(entries[from == End::last ? entries.size() - n : n - 1].row);
        return value(evaluator);
    }
};

// Of values that are equally frequent, the smallest. None when no value comes twice.
class Mode : public Ordered {
public:
    using Ordered::Ordered;
    // Walks through runs of equal values in the sorted entries. As longest starts at 1, a run
    // needs two values to count, and as a later run must be longer to win, the smaller value
    // stays: 1, 2, 2, 3, 3 give 2.
    RFValue result(RFExprEvaluator&) override {
        const std::vector<Entry>& entries = sorted();
        size_t longest = 1, start = 0;
        RFValue best;
        // Goes one step past the end, so that the last run is closed and measured as well.
        for (size_t i = 1; i <= entries.size(); i++) {
            if (i < entries.size() && compareValues(entries[i].value, entries[start].value) == 0)
                continue;
            if (i - start > longest) {
                longest = i - start;
                best = entries[start].value;
            }
            start = i;
        }
        return best;
    }
};

// The display format for the numbers.
template <bool isRounded>
class Format : public RFTotal {
public:
    using RFTotal::RFTotal;
    // The format takes in the numbers of the whole run, as there is no part(). Rounding matters
    // only when the text is made in result().
    void start() override { m_format = {}; }
    bool add(RFExprEvaluator& evaluator) override {
        if (const RFValueView number = value(evaluator); !number.isNull())
            m_format.add(number.asNumber());
        return true;
    }
    RFValue result(RFExprEvaluator&) override {
        return m_format.isEmpty() ? RFValue() : RFValue(RFValueView::ofText(m_format.text(isRounded)));
    }

private:
    ShrCommonFormat m_format;
};

// Gives the makers in the tables below one common signature, whichever class they create.
template <typename Kind>
std::unique_ptr<RFTotal> make(const RFAggregate& total) {
    return std::make_unique<Kind>(total);
}

// For each kind the classes that compute totals of numbers and of decimals.
constexpr RFTotalKind kSum = {make<Sum>, make<Sum>};
constexpr RFTotalKind kAverage = {make<Average>, make<Average>};
constexpr RFTotalKind kCount = {make<Count>, make<Count>};
// Both makers are the same where a class keeps values in the type in which they come.
constexpr RFTotalKind kFirst = {make<EndValue<End::first>>, make<EndValue<End::first>>};
constexpr RFTotalKind kLast = {make<EndValue<End::last>>, make<EndValue<End::last>>};
constexpr RFTotalKind kMaximum = {make<Extreme<1>>, make<Extreme<1>>};
constexpr RFTotalKind kMinimum = {make<Extreme<-1>>, make<Extreme<-1>>};
// Entries are sorted upwards, so the largest are counted from the last one.
constexpr RFTotalKind kLarge = {make<Ranked<End::last>>, make<Ranked<End::last>>, true};
constexpr RFTotalKind kSmall = {make<Ranked<End::first>>, make<Ranked<End::first>>, true};
constexpr RFTotalKind kMedian = {make<Median>, make<Median>};
constexpr RFTotalKind kMode = {make<Mode>, make<Mode>};
// Deviations are computed in doubles by both makers, for the class takes the root with std::sqrt.
constexpr RFTotalKind kDeviation = {make<NumberSpread<Spread::deviation, Of::sample>>,
                                    make<NumberSpread<Spread::deviation, Of::sample>>};
constexpr RFTotalKind kDeviationOfAll = {make<NumberSpread<Spread::deviation, Of::all>>,
                                         make<NumberSpread<Spread::deviation, Of::all>>};
// The two makers differ here: doubles use the running mean, decimals the sums of values and
// squares.
constexpr RFTotalKind kVariance = {make<NumberSpread<Spread::variance, Of::sample>>, make<DecimalVariance<Of::sample>>};
constexpr RFTotalKind kVarianceOfAll = {make<NumberSpread<Spread::variance, Of::all>>, make<DecimalVariance<Of::all>>};
constexpr RFTotalKind kFormat = {make<Format<false>>, make<Format<false>>};
constexpr RFTotalKind kRoundedFormat = {make<Format<true>>, make<Format<true>>};
// The last flag makes RFTotalsPass watch for excluded rows and fill in the sum before each part.
constexpr RFTotalKind kRunningSum = {make<RunningSum>, make<RunningSum>, false, true};

// These functions give an expression the value of its total, which was entered in a list of totals when the expression
// was bound.
RFNumeric numberTotal(const RFExprNode& node, RFExprEvaluator& e) {
    return RFNumeric::of(rfAggregateValue(e.context, *node.aggregate));
}

std::u16string_view textTotal(const RFExprNode& node, RFExprEvaluator& e) {
    RFValueView value = rfAggregateValue(e.context, *node.aggregate);
    if (value.isNull() || !rfIsText(value.type))
        return kNullText;
    // The result is a view, so the characters are copied into the evaluator's texts. An empty text
    // needs no copy and comes back as empty, not as kNullText.
    return value.text.empty() ? u"" : e.texts.copy(value.text);
}

RFDateTime dateTotal(const RFExprNode& node, RFExprEvaluator& e) {
    RFValueView value = rfAggregateValue(e.context, *node.aggregate);
    // A null or a value of another type gives a default RFDateTime.
    return !value.isNull() && rfIsDateTime(value.type) ? value.dateTime : RFDateTime();
}

// A decimal total that was never computed is zero.
RFNumeric decimalTotal(const RFExprNode& node, RFExprEvaluator& e) {
    const RFValueView value = rfAggregateValue(e.context, *node.aggregate);
    return value.type == RFValueType::none ? RFNumeric::ofInteger(0) : RFNumeric::of(value);
}

// Builds a table entry at compile time. It keeps the address of the kind, which works because the
// kinds are constants of static storage.
consteval RFExprOperation total(std::u16string_view name, const RFTotalKind& kind, int16_t token,
                                std::string_view operand, RFExprType type, std::u16string_view line = {}) {
    // The result type picks the function that fetches the value. Dates and times share dateTotal,
    // which is also where a new type would end up unless it gets a case of its own.
    const RFExprCode code = type == kDecimal  ? RFExprCode(decimalTotal)
                            : type == kText   ? RFExprCode(textTotal)
                            : type == kNumber ? RFExprCode(numberTotal)
                                              : RFExprCode(dateTotal);
    return {name, token, operand, type, code, kByServer, line, RFExprSyntax::aggregate, {}, &kind};
}

// Entries with these are written out in full instead of through total(), as they have no
// RFTotalKind to point to.
constexpr auto kShare = RFExprSyntax::share, kRunningShare = RFExprSyntax::runningShare,
               kRefused = RFExprSyntax::refused;

// A name has an entry for each type of operand it takes, and where there are several, the first
// carries the line. Operand "m" goes with a decimal result throughout, which is what rfMakeTotal
// later decides by. Long and short names of one function, such as CUMSUM and CUMULATIVESUM, share
// their tokens, so a change to one belongs in the other.
constexpr RFExprOperation kAggregates[] = {
    total(u"SUM", kSum, 300, "m", kDecimal, u"sum( #x for %s )"),
    total(u"SUM", kSum, 53, "N", kNumber),
    total(u"AVG", kAverage, 302, "m", kDecimal, u"avg( #x for %s )"),
    total(u"AVG", kAverage, 54, "N", kNumber),
    total(u"CUMSUM", kRunningSum, 303, "m", kDecimal, kUnlisted),
    total(u"CUMSUM", kRunningSum, 59, "N", kNumber),
    total(u"CUMULATIVESUM", kRunningSum, 303, "m", kDecimal, u"cumulativeSum( #x for %s )"),
    total(u"CUMULATIVESUM", kRunningSum, 59, "N", kNumber),
    total(u"STDEV", kDeviation, 171, "N", kNumber, u"stdev( #x for %s )"),
    total(u"STDEVP", kDeviationOfAll, 172, "N", kNumber, u"stdevp( #x for %s )"),
    total(u"VAR", kVariance, 306, "m", kDecimal, u"var( #x for %s )"),
    total(u"VAR", kVariance, 173, "N", kNumber),
    total(u"VARP", kVarianceOfAll, 307, "m", kDecimal, u"varp( #x for %s )"),
    total(u"VARP", kVarianceOfAll, 174, "N", kNumber),
    total(u"MEDIAN", kMedian, 309, "m", kDecimal, u"median( #x for %s )"),
    total(u"MEDIAN", kMedian, 217, "N", kNumber),
    total(u"MODE", kMode, 308, "m", kDecimal, u"mode( #x for %s )"),
    total(u"MODE", kMode, 218, "N", kNumber),
    total(u"COUNT", kCount, 325, "m", kDecimal, u"count( #x for %s )"),
    total(u"COUNT", kCount, 56, "s", kNumber),
    total(u"COUNT", kCount, 57, "d", kNumber),
    total(u"COUNT", kCount, 58, "t", kNumber),
    total(u"COUNT", kCount, 55, "x", kNumber),
    total(u"FIRST", kFirst, 326, "m", kDecimal, u"first( #x for %s )"),
    total(u"FIRST", kFirst, 72, "s", kText),
    total(u"FIRST", kFirst, 73, "d", kDate),
    total(u"FIRST", kFirst, 74, "t", kTime),
    total(u"FIRST", kFirst, 71, "x", kNumber),
    total(u"LAST", kLast, 320, "m", kDecimal, u"last( #x for %s )"),
    total(u"LAST", kLast, 76, "s", kText),
    total(u"LAST", kLast, 77, "d", kDate),
    total(u"LAST", kLast, 78, "t", kTime),
    total(u"LAST", kLast, 75, "x", kNumber),
    total(u"MAX", kMaximum, 315, "m", kDecimal, u"max( #x for %s )"),
    total(u"MAX", kMaximum, 84, "s", kText),
    total(u"MAX", kMaximum, 85, "d", kDate),
    total(u"MAX", kMaximum, 86, "t", kTime),
    total(u"MAX", kMaximum, 83, "x", kNumber),
    total(u"MIN", kMinimum, 316, "m", kDecimal, u"min( #x for %s )"),
    total(u"MIN", kMinimum, 88, "s", kText),
    total(u"MIN", kMinimum, 89, "d", kDate),
    total(u"MIN", kMinimum, 90, "t", kTime),
    total(u"MIN", kMinimum, 87, "x", kNumber),
    total(u"LARGE", kLarge, 319, "m", kDecimal, u"large( #x, #x, n for %s )"),
    total(u"LARGE", kLarge, 210, "s", kText),
    total(u"LARGE", kLarge, 211, "d", kDate),
    total(u"LARGE", kLarge, 212, "t", kTime),
    total(u"LARGE", kLarge, 209, "x", kNumber),
    total(u"SMALL", kSmall, 321, "m", kDecimal, u"small( #x, #x, n for %s )"),
    total(u"SMALL", kSmall, 214, "s", kText),
    total(u"SMALL", kSmall, 215, "d", kDate),
    total(u"SMALL", kSmall, 216, "t", kTime),
    total(u"SMALL", kSmall, 213, "x", kNumber),
    total(u"NUMBERFORMAT", kFormat, 360, "N", kText, u"numberFormat( #x for all )"),
    total(u"ROUNDEDFORMAT", kRoundedFormat, 361, "N", kText, u"roundedFormat( #x for all )"),
    {u"PERCENT", 52, "N", kNumber, {}, kByServer, u"percent( #x for %s)", kShare},
    {u"CUMPCT", 62, "N", kNumber, {}, kByServer, kUnlisted, kRunningShare},
    {u"CUMULATIVEPERCENT", 62, "N", kNumber, {}, kByServer, u"cumulativePercent( #x for %s )", kRunningShare},
    {u"CUMAVG", 61, "", kNumber, {}, kByServer, {}, kRefused},
    {u"CUMCOUNT", 60, "", kNumber, {}, kByServer, {}, kRefused},
    {u"CUMMAX", 63, "", kNumber, {}, kByServer, {}, kRefused},
    {u"CUMMIN", 67, "", kNumber, {}, kByServer, {}, kRefused},
    {u"CUMULATIVEAVG", 61, "", kNumber, {}, kByServer, {}, kRefused},
    {u"CUMULATIVECOUNT", 60, "", kNumber, {}, kByServer, {}, kRefused},
    {u"CUMULATIVEMAX", 63, "", kNumber, {}, kByServer, {}, kRefused},
    {u"CUMULATIVEMIN", 67, "", kNumber, {}, kByServer, {}, kRefused},
    {u"PREVIOUS", 79, "", kNumber, {}, kByServer, {}, kRefused},
};

} // namespace

std::span<const RFExprOperation> rfAggregates() {
    return kAggregates;
}

// Holds on to the aggregate by reference, so that must outlive the total. The column is looked up
// once here to spare value() the evaluation of plain columns. A DISTINCT total gets its set of
// values, whose presence also keeps RFTotalsPass from asking for parts: a value may repeat in
// another stretch.
RFTotal::RFTotal(const RFAggregate& total) : total(total), m_column(rfExprPlainColumn(*total.argument)) {
    if (total.isDistinct)
        distinct.emplace(total);
}

std::unique_ptr<RFTotal> rfMakeTotal(const RFAggregate& total) {
    // ofNumbers also serves texts, dates and times, for only decimals are told apart.
    return total.type == RFExprType::decimal ? total.kind->ofDecimals(total) : total.kind->ofNumbers(total);
}
