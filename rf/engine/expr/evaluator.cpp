/*
 * Computes the value of an expression tree for one row at a time. The evaluator's value(),
 * number(), numeric() and boolean() first call begin(), which drops the texts and known fields of
 * the value before, and then go on to the rfExprEval functions. Code that evaluates operands
 * within a value has to call those functions too: another begin() would give away the memory of
 * texts still in use. RFExprTexts keeps its blocks from one value to the next, so that later
 * values can reuse them.
 */
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <cstring>

// A text never spans two blocks; the rest of a block that is too short stays unused. With nothing
// used yet, 600 characters do not fit the 500 of m_first, so a block of max(600, 1000) = 1000 is
// made. A further 500 do not fit its remaining 400 and get a block of 2000. Texts given before
// stay where they are.
char16_t* RFExprTexts::allocate(size_t characters) {
    constexpr size_t kMost = size_t(1) << 26;
    size_t size = m_block == 0 ? std::size(m_first) : m_blocks[m_block - 1].size;
    if (size - m_used < characters) {
        // Blocks are rounded up by doubling, so m_total can pass kMost; without the min() the
        // subtraction would wrap and let huge requests through.
        if (characters > kMost - std::min(m_total, kMost))
            return nullptr;
        m_used = 0;
        if (m_block == m_blocks.size() || m_blocks[m_block].size < characters) {
            // Blocks that are too small go: the next value will need the larger one as well.
            m_blocks.resize(m_block);
            size = std::max(characters, 2 * size);
            m_blocks.push_back({std::make_unique_for_overwrite<char16_t[]>(size), size});
        }
        m_total += m_blocks[m_block++].size;
    }
    char16_t* begin = m_block == 0 ? m_first : m_blocks[m_block - 1].characters.get();
    return begin + std::exchange(m_used, m_used + characters);
}

std::u16string_view RFExprTexts::join(std::span<const std::u16string_view> parts) {
    size_t length = 0;
    for (std::u16string_view part : parts) {
        if (rfIsNull(part))
            return kNullText;
        length += part.size();
    }
    char16_t* text = allocate(length);
    if (!text)
        return kNullText;
    char16_t* end = text;
    for (std::u16string_view part : parts)
        end = std::copy(part.begin(), part.end(), end);
    return {text, length};
}

void RFExprEvaluator::findRow() {
    knownFields.clear();
    if (context.only) {
        m_row = context.only;
        return;
    }
    const RFRowStore::Rows& rows = context.table.rows().rows(context.buffer);
    // A negative row becomes a huge size_t, so this one comparison rejects rows on both sides.
    m_row = size_t(context.row) < rows.size() ? rows[size_t(context.row)] : nullptr;
}

const RFRow* RFExprEvaluator::otherRow(int offset) const {
    // Added in 64 bits, so that a large offset cannot overflow and land on a real row.
    int64_t row = int64_t(context.row) + offset;
    const RFRowStore::Rows& rows = context.table.rows().rows(context.buffer);
    return !context.only && row >= 0 && row < int64_t(rows.size()) ? rows[size_t(row)] : nullptr;
}

void RFExprEvaluator::begin(const RFExprNode& tree) {
    texts.clear();
    knownFields.clear();
    copiesItems = tree.mayRunHost;
}

double RFExprEvaluator::number(const RFExprNode& tree) {
    begin(tree);
    return rfExprEvalNumber(tree, *this);
}

RFNumeric RFExprEvaluator::numeric(const RFExprNode& tree) {
    begin(tree);
    return rfExprEvalNumeric(tree, *this);
}

int RFExprEvaluator::boolean(const RFExprNode& tree) {
    begin(tree);
    return rfExprEvalBoolean(tree, *this);
}

RFValueView RFExprEvaluator::value(const RFExprNode& tree) {
    begin(tree);
    return rfExprEvalValue(tree, *this);
}

RFValueView rfExprEvalValue(const RFExprNode& node, RFExprEvaluator& e) {
    const RFExprCode& code = node.operation->code;
    switch (code.form) {
    case RFExprCode::Form::number:
        return RFValueView::ofNumber(code.number(node, e));
    case RFExprCode::Form::text: {
        std::u16string_view text = code.text(node, e);
        return rfIsNull(text) ? RFValueView(RFValueType::string) : RFValueView::ofText(text);
    }
    case RFExprCode::Form::boolean: {
        int value = code.boolean(node, e);
        return value < 0 ? RFValueView(RFValueType::longInteger) : RFValueView::ofLong(value);
    }
    case RFExprCode::Form::dateTime: {
        RFDateTime value = code.dateTime(node, e);
        if (node.type == RFExprType::time)
            return RFValueView::ofDateTime(value, RFValueType::time);
        // A date without a time part comes out as a date, whatever the node's type; where
        // rfIsToday() holds, the time part does not count either.
        return RFValueView::ofDateTime(value,
                                       value.hasTime() && !rfIsToday(node) ? RFValueType::datetime : RFValueType::date);
    }
    case RFExprCode::Form::numeric: {
        const RFNumeric value = code.numeric(node, e);
        return node.type == RFExprType::decimal ? RFValueView::ofDecimal(value.toDecimal())
                                                : RFValueView::ofNumber(value.toDouble());
    }
    case RFExprCode::Form::none:
        break;
    }
    return {};
}

double rfExprConvertToNumber(const RFExprNode& node, RFExprEvaluator& e) {
    const RFExprCode& code = node.operation->code;
    if (code.form == RFExprCode::Form::numeric)
        return code.numeric(node, e).toDouble();
    // Only numeric and boolean forms are converted. Texts and dates give null, and an unknown
    // boolean (-1) must not pass for a number.
    if (code.form != RFExprCode::Form::boolean)
        return kNullNumber;
    int value = code.boolean(node, e);
    return value < 0 ? kNullNumber : value;
}

RFNumeric rfExprConvertToNumeric(const RFExprNode& node, RFExprEvaluator& e) {
    // Goes by way of a double, so the result is no more exact than that.
    return RFNumeric::of(rfExprEvalNumber(node, e));
}
