// Values of expressions for a row. Evaluation never fails: what cannot be had is null. Only host code that destroys the
// report from inside a function ends it, with RFInvalidObjectException.
#pragma once

#include "rf/engine/expr/node.h"
#include "rf/engine/rows/store/data_buffer.h"
#include "runtime/value/numeric.h"

#include <initializer_list>
#include <memory>
#include <span>
#include <variant>
#include <vector>

class RFDisplayFormats;

struct RFEvalContext {
    RFInstance& instance;
    const RFColumnTable& table;
    int row = 0; // counted from 0
    RFBufferKind buffer = RFBufferKind::primary;
    // Evaluate for this row, wherever it stands. References to other rows are null then.
    const RFRow* only = nullptr;
};

// Memory for the texts that are made while one value is computed.
class RFExprTexts {
public:
    // Room for a text; null when a value would need absurdly much. Valid until the memory is cleared.
    char16_t* allocate(size_t characters);
    // Null when a part is null.
    std::u16string_view join(std::span<const std::u16string_view> parts);
    std::u16string_view join(std::initializer_list<std::u16string_view> parts) {
        return join(std::span(parts.begin(), parts.size()));
    }
    std::u16string_view copy(std::u16string_view text) { return join({text}); }
    void clear() { m_used = 0, m_block = 0, m_total = 0; }

private:
    struct Block {
        std::unique_ptr<char16_t[]> characters;
        size_t size;
    };
    char16_t m_first[500];
    std::vector<Block> m_blocks;
    size_t m_block = 0; // 0 is m_first
    size_t m_used = 0;  // of the current block
    size_t m_total = 0; // of all blocks in use
};

// Evaluates row after row without allocating. Texts it gives lie in the rows, in the expression or in the evaluator's
// own memory: they are valid until the next value is asked for. Whoever evaluates a tree keeps it alive meanwhile: a
// function of the host may replace the property that it came from.
class RFExprEvaluator {
public:
    explicit RFExprEvaluator(const RFEvalContext& context) : context(context) { findRow(); }

    void moveTo(int row) {
        context.row = row;
        context.only = nullptr;
        findRow();
    }
    void moveTo(const RFRow& row) { // see RFEvalContext::only
        context.only = &row;
        findRow();
    }

    RFValueView value(const RFExprNode& tree);
    double number(const RFExprNode& tree); // kNullNumber for null
    RFNumeric numeric(const RFExprNode& tree);
    // 1 true, 0 false, -1 unknown. Callers that keep or find rows take exactly 1 as true.
    int boolean(const RFExprNode& tree);

    RFEvalContext context;

    // For the functions that evaluate nodes
    // The row that is so many rows further on; none outside the rows.
    const RFRow* rowAt(int offset) const { return offset == 0 ? m_row : otherRow(offset); }
    // After host code ran, rows may be elsewhere.
    void findRow();
    RFExprTexts texts;
    std::u16string formatted; // what a display format wrote last
    bool copiesItems = false; // host code may change the items that were read before it
    // Computed fields that were evaluated for this value: however often they are named, once will do.
    struct KnownField {
        const RFPropertyExpr* field;
        std::variant<RFNumeric, std::u16string_view, RFDateTime> value;
    };
    std::vector<KnownField> knownFields;

private:
    const RFRow* otherRow(int offset) const;
    void begin(const RFExprNode& tree);

    const RFRow* m_row = nullptr;
};

// For one row. The property's default counts when its expression gives null.
RFValue rfExprEvaluate(const RFPropertyExpr& expression, const RFEvalContext& context);
int rfExprEvalBoolean(const RFPropertyExpr& expression, const RFEvalContext& context);

// The value of a bound total for the context's row, in the total's own type; totals that are stale are computed first.
RFValueView rfAggregateValue(const RFEvalContext& context, const RFAggregate& aggregate);

// What belongs to the report as a whole, such as the settings of its output, is evaluated for its first row.
inline constexpr int kFirstRow = 0;

// Properties for a row, counted from 0. A missing property gives 0, an empty text, or what the caller names.
int32_t rfInstanceEvalCoordinate(RFInstance& instance, int row, const RFProperty& property); // in pixels along its axis
int32_t rfInstanceEvalInteger(RFInstance& instance, int row, const RFProperty& property, int32_t otherwise = 0);
double rfInstanceEvalNumberProperty(RFInstance& instance, int row, const RFProperty& property);
RFDateTime rfInstanceEvalDateTimeProperty(RFInstance& instance, int row, const RFProperty& property);
bool rfInstanceEvalBooleanProperty(RFInstance& instance, int row, const RFProperty& property);
// Valid until the property is evaluated again.
std::u16string_view rfInstanceEvalStringProperty(RFInstance& instance, int row, const RFProperty& property);
// A pointer's name, or that of a picture file; see pointers.h for the pointers that there are.
std::u16string_view rfInstanceEvalPointer(RFInstance& instance, int row, const RFProperty& property);

// A value as people see it: in the form of its type, or in a display format. Rows behind the last count as the last.
std::u16string rfInstanceEvalExprAsText(RFInstance& instance, int row, const RFProperty& property);
// Replaces the text, gives the colour that the format names (0 for none). Exports bring formats of their own region.
uint32_t rfInstanceEvalFormattedText(RFInstance& instance, int row, const RFProperty& value, const RFProperty& format,
                                     std::u16string& text, RFDisplayFormats* formats = nullptr);
// The constant part in pixels, nothing evaluated.
int32_t rfCoordinateConstantToPixels(const RFInstance& instance, const RFProperty& property);
