// The operation table: every operator, function and other node of the expression language is one row. The compiler
// picks the row by name and operand types, and the row's function evaluates the node. Adding a function is writing it
// as a plain function of its values and adding its row:
//
//     double sign(double x) { return x < 0 ? -1 : x > 0; }
//     ...
//     {u"SIGN", 119, "N", kNumber, call<sign>, u"RF_Sign(%1)", u"sign( x )"},
#pragma once

#include "rf/engine/expr/evaluate.h"
#include "runtime/value/numeric.h"

#include <algorithm>
#include <optional>
#include <span>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

enum class VmType : uint16_t;

// How the compiler reads what stands behind a name. Most functions take a plain list of operands.
enum class RFExprSyntax : uint8_t {
    plain,
    internal, // the compiler makes the node itself
    choice,   // IF
    caseOf,
    aggregate,
    share,        // PERCENT: x / SUM(x)
    runningShare, // CUMULATIVEPERCENT: CUMULATIVESUM(x) / SUM(x)
    column,       // one column reference
    crosstab,     // numbers of a generated column, not expressions
    outside,      // plain, but may run code of the host
    paint,        // may call a function of the host that gives nothing
    refused,      // known by name only
};

// The function that evaluates a node, in one of five forms. Null is kNullNumber, a text without data, a date-time or
// numeric that is null, and -1 for a boolean. Functions that may calculate with money give a numeric, whatever type the
// node has; those that count or measure give doubles.
class RFExprCode {
public:
    template <typename Value>
    using Function = Value (*)(const RFExprNode&, RFExprEvaluator&);
    enum class Form : uint8_t { none, number, text, boolean, dateTime, numeric };

    constexpr RFExprCode() : form(Form::none), number(nullptr) {}
    constexpr RFExprCode(Function<double> f) : form(Form::number), number(f) {}
    constexpr RFExprCode(Function<std::u16string_view> f) : form(Form::text), text(f) {}
    constexpr RFExprCode(Function<int> f) : form(Form::boolean), boolean(f) {}
    constexpr RFExprCode(Function<RFDateTime> f) : form(Form::dateTime), dateTime(f) {}
    constexpr RFExprCode(Function<RFNumeric> f) : form(Form::numeric), numeric(f) {}

    Form form;
    union {
        Function<double> number;
        Function<std::u16string_view> text;
        Function<int> boolean;
        Function<RFDateTime> dateTime;
        Function<RFNumeric> numeric;
    };
};

// How the browser of a live page computes a node: with the same result as the engine, or not at all.
struct RFExprScript {
    enum Trait : uint8_t {
        plain = 0,
        mayGiveNull = 1, // for operands that are not null
        needsLevel4 = 2,
        needsTypedText = 4, // a page knows it only while it checks a typed text
        isChain = 8,        // of any number of operands, from the left
        isOfServer = 16,    // which then computes all of the expression
        isOfWriter = 32,    // it takes more than its operands: see RFExprScriptWriter
    };
    // "%1" is the first operand; "[...]" stands only when the operand in it does; "%*" is all but the first. Whatever
    // it calls comes from resources/client/.
    std::u16string_view text;
    uint8_t traits;

    constexpr RFExprScript(const char16_t* text, uint8_t traits = plain) : text(text), traits(traits) {}
};

struct RFExprOperation {
    std::u16string_view name; // of functions in upper case, of operators in lower case
    int16_t token;            // the number in stored definitions
    // One letter for each operand; those behind "|" may be left out.
    //   s text   n number   N number or decimal   m decimal   b boolean
    //   d date   t time     T time or date          p picture   x anything
    std::string_view operands;
    RFExprType type; // of the result
    RFExprCode code;
    RFExprScript script;
    // How the expression dialog offers it: "%s" is the range of a total. The first row of each name has it.
    std::u16string_view line = {};
    RFExprSyntax syntax = RFExprSyntax::plain;
    // Called once for a new node; gives nothing when it has no literal to work on.
    std::shared_ptr<const RFExprPrepared> (*prepare)(const RFExprNode&) = nullptr;
    const RFTotalKind* total = nullptr; // of an aggregate
};

// What an operation makes once of literal operands: a pattern, a display format.
struct RFExprPrepared {
    virtual ~RFExprPrepared() = default;
};

// All rows of a name, in the order in which they are tried. Empty: there is no such function or operator.
std::span<const RFExprOperation* const> rfExprFindFunction(std::u16string_view name); // in any case
std::vector<const RFExprOperation*> rfExprFunctions();                                // all, in no order
std::span<const RFExprOperation* const> rfExprFindOperator(std::u16string_view name); // in lower case
// The row of a node that the compiler makes itself. When a token has several rows, the first.
const RFExprOperation& rfExprOperation(int token);

namespace rfexpr {
// For the rows of the tables
inline constexpr RFExprType kText = RFExprType::text, kNumber = RFExprType::number, kBoolean = RFExprType::boolean,
                            kDate = RFExprType::date, kTime = RFExprType::time, kDecimal = RFExprType::decimal;
using enum RFExprScript::Trait;
inline constexpr RFExprScript kByServer = {u"", isOfServer}, kByWriter = {u"", isOfWriter};
constexpr RFExprScript orNull(const char16_t* text) {
    return {text, mayGiveNull};
}
constexpr RFExprScript ofLevel4(const char16_t* text) {
    return {text, needsLevel4};
}
constexpr RFExprScript chain(const char16_t* text) {
    return {text, isChain};
}
inline constexpr std::u16string_view kUnlisted = u"-"; // the line of a function that the dialog does not offer

// Tokens that code knows by name.
inline constexpr int kNumberColumn = 24, kTextColumn = 25, kDateColumn = 26, kTimeColumn = 27, kDateTimeColumn = 28,
                     kDecimalColumn = 285;
inline constexpr int kNumberLiteral = 29, kTextLiteral = 30, kDateLiteral = 31, kTimeLiteral = 32,
                     kDateTimeLiteral = 33, kDecimalLiteral = 335;
inline constexpr int kNumberField = 204, kTextField = 205, kDateField = 206, kTimeField = 207, kDecimalField = 301;
inline constexpr int kNumberArgument = 239, kTextArgument = 240, kDateArgument = 241, kTimeArgument = 242,
                     kDecimalArgument = 331;
inline constexpr int kNumberCall = 185, kTextCall = 183, kBooleanCall = 186, kDateCall = 184, kTimeCall = 187,
                     kDecimalCall = 337;
inline constexpr int kAnd = 44, kOr = 45, kNot = 46, kNegate = 47, kNegateDecimal = 292;
inline constexpr int kAdd = 49, kDivide = 51, kConcatenate = 94, kLike = 248, kTextColumnEqualsLiteral = 271;
inline constexpr int kValueList = 250, kRange = 262, kIsEqual = 263; // then >=, >, <=, <, <>
inline constexpr int kSum = 53, kDecimalSum = 300, kRunningSum = 59, kDecimalRunningSum = 303;
inline constexpr int kRowNumber = 148, kPage = 168, kPageCount = 169, kPageAbsolute = 276, kFormatOf = 362;
} // namespace rfexpr

inline constexpr std::u16string_view kNullText{};

// The value in its own type. Booleans are the numbers 0 and 1.
RFValueView rfExprEvalValue(const RFExprNode& node, RFExprEvaluator& evaluator);

// Values of operands, for the functions in the table. Booleans are numbers, too; a node that has no value of the form
// gives null.
double rfExprConvertToNumber(const RFExprNode& node, RFExprEvaluator& evaluator);
RFNumeric rfExprConvertToNumeric(const RFExprNode& node, RFExprEvaluator& evaluator);

inline double rfExprEvalNumber(const RFExprNode& node, RFExprEvaluator& evaluator) {
    const RFExprCode& code = node.operation->code;
    return code.form == RFExprCode::Form::number ? code.number(node, evaluator)
                                                 : rfExprConvertToNumber(node, evaluator);
}

inline RFNumeric rfExprEvalNumeric(const RFExprNode& node, RFExprEvaluator& evaluator) {
    const RFExprCode& code = node.operation->code;
    return code.form == RFExprCode::Form::numeric ? code.numeric(node, evaluator)
                                                  : rfExprConvertToNumeric(node, evaluator);
}

inline std::u16string_view rfExprEvalString(const RFExprNode& node, RFExprEvaluator& evaluator) {
    const RFExprCode& code = node.operation->code;
    return code.form == RFExprCode::Form::text ? code.text(node, evaluator) : std::u16string_view();
}

inline int rfExprEvalBoolean(const RFExprNode& node, RFExprEvaluator& evaluator) {
    const RFExprCode& code = node.operation->code;
    return code.form == RFExprCode::Form::boolean ? code.boolean(node, evaluator) : 0;
}

inline RFDateTime rfExprEvalDateTime(const RFExprNode& node, RFExprEvaluator& evaluator) {
    const RFExprCode& code = node.operation->code;
    return code.form == RFExprCode::Form::dateTime ? code.dateTime(node, evaluator) : RFDateTime();
}

constexpr bool rfIsNull(double value) {
    return value == kNullNumber;
}
constexpr bool rfIsNull(std::u16string_view value) {
    return value.data() == nullptr;
}
constexpr bool rfIsNull(int value) {
    return value < 0;
}
inline bool rfIsNull(const RFDateTime& value) {
    return value.isNull();
}
inline bool rfIsNull(const RFNumeric& value) {
    return value.isNull();
}

// Cut towards zero; the nearest number when it is too large, 0 when it is no number.
inline int32_t rfToInteger(double value) {
    return value != value ? 0 : int32_t(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}
inline std::u16string_view rfWithoutTrailingBlanks(std::u16string_view text) {
    return text.substr(0, text.find_last_not_of(u' ') + 1);
}

// Operands of functions that need the date or the time of their argument: without it the result is null.
struct RFWithDate {
    RFDateTime value;
    bool isToday = false;
};
struct RFWithTime {
    RFDateTime value;
};
inline bool rfIsNull(const RFWithDate& date) {
    return !date.value.hasDate();
}
inline bool rfIsNull(const RFWithTime& time) {
    return !time.value.hasTime();
}
template <typename Value>
bool rfIsNull(const std::optional<Value>& value) {
    return value && rfIsNull(*value);
}

namespace rfexpr {

template <typename Value>
struct Read;
template <>
struct Read<double> {
    static double from(const RFExprNode& node, RFExprEvaluator& e) { return rfExprEvalNumber(node, e); }
};
template <>
struct Read<std::u16string_view> {
    static std::u16string_view from(const RFExprNode& node, RFExprEvaluator& e) { return rfExprEvalString(node, e); }
};
template <>
struct Read<RFDateTime> {
    static RFDateTime from(const RFExprNode& node, RFExprEvaluator& e) { return rfExprEvalDateTime(node, e); }
};
template <>
struct Read<RFWithDate> {
    static RFWithDate from(const RFExprNode& node, RFExprEvaluator& e) {
        return {rfExprEvalDateTime(node, e), rfIsToday(node)};
    }
};
template <>
struct Read<RFWithTime> {
    static RFWithTime from(const RFExprNode& node, RFExprEvaluator& e) { return {rfExprEvalDateTime(node, e)}; }
};
template <>
struct Read<RFNumeric> {
    static RFNumeric from(const RFExprNode& node, RFExprEvaluator& e) { return rfExprEvalNumeric(node, e); }
};

template <typename Value>
Value operand(const RFExprNode& node, size_t index, RFExprEvaluator& e) {
    if constexpr (requires { typename Value::value_type; } && !std::is_same_v<Value, std::u16string_view>) {
        if (index >= node.operands.size())
            return std::nullopt;
        return Read<typename Value::value_type>::from(*node.operands[index], e);
    } else {
        return Read<Value>::from(*node.operands[index], e);
    }
}

template <typename Result>
Result nullOf() {
    if constexpr (std::is_same_v<Result, double>)
        return kNullNumber;
    else if constexpr (std::is_same_v<Result, bool>)
        return false;
    else
        return {};
}

// A boolean function answers false for null operands: a comparison with nothing does not hold.
template <typename Result>
using Answer = std::conditional_t<std::is_same_v<Result, bool>, int, Result>;

template <typename Result, typename... Values, size_t... Index>
Answer<Result> apply(const RFExprNode& node, RFExprEvaluator& e, std::index_sequence<Index...>, auto function) {
    std::tuple<Values...> values{operand<Values>(node, Index, e)...};
    if ((rfIsNull(std::get<Index>(values)) || ...))
        return nullOf<Result>();
    return function(std::get<Index>(values)...);
}

template <auto Function, typename Type = decltype(Function)>
struct Caller;
template <auto Function, typename Result, typename... Values>
struct Caller<Function, Result (*)(Values...)> {
    static Answer<Result> run(const RFExprNode& node, RFExprEvaluator& e) {
        return apply<Result, Values...>(node, e, std::index_sequence_for<Values...>(), Function);
    }
};
// Functions that make texts or read rows get the evaluator.
template <auto Function, typename Result, typename... Values>
struct Caller<Function, Result (*)(RFExprEvaluator&, Values...)> {
    static Answer<Result> run(const RFExprNode& node, RFExprEvaluator& e) {
        return apply<Result, Values...>(node, e, std::index_sequence_for<Values...>(),
                                        [&e](const Values&... values) { return Function(e, values...); });
    }
};

// Evaluates the operands, gives null when one of them is null, and calls the function otherwise.
template <auto Function>
inline constexpr RFExprCode call = &Caller<Function>::run;

} // namespace rfexpr

bool rfExprIsColumn(const RFExprNode& node);
bool rfExprIsField(const RFExprNode& node); // a computed field by its name
// The type under which a host's function gets a value.
VmType rfExprHostType(RFExprType type);

// As much of the text as is a number; 0 when it does not begin with one.
double rfReadNumberAtStart(std::u16string_view text);

// The sections of the table, each beside its functions.
std::span<const RFExprOperation> rfOperators();
std::span<const RFExprOperation> rfReferences();
std::span<const RFExprOperation> rfChoices();
std::span<const RFExprOperation> rfNumberFunctions();
std::span<const RFExprOperation> rfTextFunctions();
std::span<const RFExprOperation> rfDateFunctions();
std::span<const RFExprOperation> rfValueFunctions();
std::span<const RFExprOperation> rfRowFunctions();
std::span<const RFExprOperation> rfPageFunctions();
std::span<const RFExprOperation> rfCrosstabFunctions();
std::span<const RFExprOperation> rfAggregates();
std::span<const RFExprOperation> rfReportFunctions();
