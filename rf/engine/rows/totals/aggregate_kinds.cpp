#include "rf/engine/rows/totals/aggregate_kinds.h"

#include "runtime/sort.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace {

using Numbers = RFNumberArithmetic;
using Decimals = RFDecimalArithmetic;

template <typename Arithmetic>
class Sum : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override {
        m_sum = Arithmetic::of(0);
        m_count = 0;
    }
    bool add(RFExprEvaluator& evaluator) override {
        auto value = Arithmetic::read(*this, evaluator);
        if (!Arithmetic::isNull(value)) {
            m_sum = m_sum + value;
            m_count++;
        }
        return true;
    }
    RFValue result(RFExprEvaluator&) override { return Arithmetic::result(m_sum); }
    std::optional<RFTotalPart> part() const override { return RFTotalPart{Arithmetic::result(m_sum), m_count}; }
    void addPart(const RFTotalPart& part) override {
        m_sum = m_sum + Arithmetic::of(part.value);
        m_count += part.count;
    }

protected:
    typename Arithmetic::Value m_sum = Arithmetic::of(0);
    int m_count = 0;
};

template <typename Arithmetic>
class RunningSum : public Sum<Arithmetic> {
public:
    using Sum<Arithmetic>::Sum;
    void start() override {
        Sum<Arithmetic>::start();
        m_sums.clear();
    }
    void endRow() override { m_sums.push_back(current()); }
    std::vector<RFItem> rowValues(size_t rows) override {
        m_sums.resize(rows, current());
        return std::exchange(m_sums, {});
    }

private:
    RFItem current() { return rfMakeItem(m_noTexts, Arithmetic::result(this->m_sum)); }

    std::vector<RFItem> m_sums;
    RFRowMemory m_noTexts;
};

template <typename Arithmetic>
class Average : public Sum<Arithmetic> {
public:
    using Sum<Arithmetic>::Sum;
    RFValue result(RFExprEvaluator&) override {
        return this->m_count ? Arithmetic::result(this->m_sum / Arithmetic::of(this->m_count)) : RFValue();
    }
};

template <typename Arithmetic>
class Count : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override { m_count = 0; }
    bool add(RFExprEvaluator& evaluator) override {
        m_count += !value(evaluator).isNull();
        return true;
    }
    RFValue result(RFExprEvaluator&) override { return Arithmetic::result(Arithmetic::of(m_count)); }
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
    void start() override { m_count = 0, m_mean = 0, m_squares = 0; }
    bool add(RFExprEvaluator& evaluator) override {
        double value = Numbers::read(*this, evaluator);
        if (Numbers::isNull(value))
            return true;
        double distance = value - m_mean;
        m_mean += distance / ++m_count;
        m_squares += distance * (value - m_mean);
        return true;
    }
    RFValue result(RFExprEvaluator&) override {
        if (m_count == 0)
            return {};
        double variance = m_count == 1 ? 0 : m_squares / (of == Of::all ? m_count : m_count - 1);
        return Numbers::result(spread == Spread::deviation ? std::sqrt(variance) : variance);
    }

private:
    int m_count = 0;
    double m_mean = 0, m_squares = 0;
};

template <Of of>
class DecimalVariance : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override { m_count = 0, m_sum = m_squares = RFDecimal(); }
    bool add(RFExprEvaluator& evaluator) override {
        RFDecimal value = Decimals::read(*this, evaluator);
        if (value.isNull())
            return true;
        m_sum = m_sum + value;
        m_squares = m_squares + value * value;
        m_count++;
        return true;
    }
    RFValue result(RFExprEvaluator&) override {
        if (m_count < 2)
            return m_count ? Decimals::result(RFDecimal()) : RFValue();
        RFDecimal n = Decimals::of(m_count);
        RFDecimal divisor = n * Decimals::of(of == Of::all ? m_count : m_count - 1);
        return Decimals::result((n * m_squares - m_sum * m_sum) / divisor);
    }

private:
    int m_count = 0;
    RFDecimal m_sum, m_squares;
};

enum class End { first, last };

template <End end>
class EndValue : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override { m_found = RFValue(); }
    bool add(RFExprEvaluator& evaluator) override {
        if (end == End::first && !m_found.isNull())
            return false;
        RFValueView candidate = value(evaluator);
        if (!candidate.isNull())
            m_found = candidate;
        return true;
    }
    RFValue result(RFExprEvaluator&) override { return std::move(m_found); }

private:
    RFValue m_found;
};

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
    std::optional<RFTotalPart> part() const override { return RFTotalPart{m_best}; }
    void addPart(const RFTotalPart& part) override { take(part.value); }

private:
    void take(const RFValueView& candidate) {
        if (!candidate.isNull() && (m_best.isNull() || compare(candidate, m_best) * direction > 0))
            m_best = candidate;
    }
    // Texts count by their code units here, not in the user's order.
    static int compare(const RFValueView& a, const RFValueView& b) {
        return rfIsText(a.type) ? a.text.compare(b.text) : rfCompareValues(a, b);
    }
    RFValue m_best;
};

template <typename Arithmetic>
class Median : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override { m_values.clear(); }
    bool add(RFExprEvaluator& evaluator) override {
        auto value = Arithmetic::read(*this, evaluator);
        if (!Arithmetic::isNull(value))
            m_values.push_back(value);
        return true;
    }
    RFValue result(RFExprEvaluator&) override {
        if (m_values.empty())
            return {};
        auto isBefore = [](const auto& a, const auto& b) {
            return rfCompareValues(Arithmetic::result(a), Arithmetic::result(b)) < 0;
        };
        auto middle = m_values.begin() + m_values.size() / 2;
        std::nth_element(m_values.begin(), middle, m_values.end(), isBefore);
        if (m_values.size() % 2 == 1)
            return Arithmetic::result(*middle);
        auto below = *std::max_element(m_values.begin(), middle, isBefore);
        return Arithmetic::result((below + *middle) / Arithmetic::of(2));
    }

private:
    std::vector<typename Arithmetic::Value> m_values;
};

// Kinds that need all values in order.
class Ordered : public RFTotal {
public:
    using RFTotal::RFTotal;
    void start() override {
        m_entries.clear();
        m_firstRow = -1;
        m_rowCount = 0;
    }
    bool add(RFExprEvaluator& evaluator) override {
        if (m_firstRow < 0)
            m_firstRow = evaluator.context.row;
        m_rowCount++;
        RFValueView value = total.order ? evaluator.value(*total.order) : this->value(evaluator);
        if (!value.isNull())
            m_entries.push_back({value, evaluator.context.row});
        return true;
    }

protected:
    struct Entry {
        RFValue value;
        int row;
    };
    const std::vector<Entry>& sorted() {
        ShrSortArray(std::span(m_entries),
                     [](const Entry& a, const Entry& b) { return rfCompareValues(a.value, b.value); });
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
        evaluator.moveTo(m_firstRow);
        double position = evaluator.number(*total.position);
        if (!(position >= 1 && position < double(m_entries.size()) + 1))
            return {};
        size_t n = size_t(position);
        const std::vector<Entry>& entries = sorted();
        evaluator.moveTo(entries[from == End::last ? entries.size() - n : n - 1].row);
        return evaluator.value(*total.argument);
    }
};

// Of values that are equally frequent, the smallest. None when no value comes twice.
class Mode : public Ordered {
public:
    using Ordered::Ordered;
    RFValue result(RFExprEvaluator&) override {
        const std::vector<Entry>& entries = sorted();
        size_t longest = 1, start = 0;
        RFValue best;
        for (size_t i = 1; i <= entries.size(); i++) {
            if (i < entries.size() && rfCompareValues(entries[i].value, entries[start].value) == 0)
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

template <typename Kind>
std::unique_ptr<RFTotal> make(const RFAggregate& total) {
    return std::make_unique<Kind>(total);
}

using Maker = std::unique_ptr<RFTotal> (*)(const RFAggregate&);
struct Kind {
    Maker ofNumbers, ofDecimals;
};

// In the order of RFAggregateKind.
constexpr Kind kKinds[] = {
    {make<Sum<Numbers>>, make<Sum<Decimals>>},
    {make<Average<Numbers>>, make<Average<Decimals>>},
    {make<Count<Numbers>>, make<Count<Decimals>>},
    {make<EndValue<End::first>>, make<EndValue<End::first>>},
    {make<EndValue<End::last>>, make<EndValue<End::last>>},
    {make<Extreme<1>>, make<Extreme<1>>},
    {make<Extreme<-1>>, make<Extreme<-1>>},
    {make<Ranked<End::last>>, make<Ranked<End::last>>},
    {make<Ranked<End::first>>, make<Ranked<End::first>>},
    {make<Median<Numbers>>, make<Median<Decimals>>},
    {make<Mode>, make<Mode>},
    {make<NumberSpread<Spread::deviation, Of::sample>>, make<NumberSpread<Spread::deviation, Of::sample>>},
    {make<NumberSpread<Spread::deviation, Of::all>>, make<NumberSpread<Spread::deviation, Of::all>>},
    {make<NumberSpread<Spread::variance, Of::sample>>, make<DecimalVariance<Of::sample>>},
    {make<NumberSpread<Spread::variance, Of::all>>, make<DecimalVariance<Of::all>>},
    {make<RunningSum<Numbers>>, make<RunningSum<Decimals>>},
};
static_assert(std::size(kKinds) == size_t(RFAggregateKind::runningSum) + 1);

} // namespace

RFTotal::RFTotal(const RFAggregate& total) : total(total), m_column(rfExprPlainColumn(*total.argument)) {
    if (total.isDistinct)
        distinct.emplace(total);
}

std::unique_ptr<RFTotal> rfMakeTotal(const RFAggregate& total) {
    const Kind& kind = kKinds[size_t(total.kind)];
    return total.type == RFExprType::decimal ? kind.ofDecimals(total) : kind.ofNumbers(total);
}
