// Expressions in an image: every root and every node is an entry that begins with its token and its flags.
#include "rf/engine/expr/compiler/parser.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/rows/totals/aggregate_kinds.h"
#include "rf/storage/image/entries.h"
#include "rf/storage/stored_value.h"
#include "runtime/storage/bytes.h"

#include <array>
#include <sstream>

namespace {

// Tokens below this number are looked up in the table built from kFamilies; 360 and above take
// kYounger.
constexpr int kAgreedTokens = 360;
// The first stands in the place of the token for a root of kind `any`, which is stored without a
// tree. The flag goes into the word at offset 2 of a root.
constexpr uint16_t kUncompiledRoot = 247, kDeferredFlag = 0x8000;

// One entry while it is filled.
struct Node {
    // The entry is added, full of zeros, before its operands are, so a parent has a lower number
    // than the children it adds. A field that is never written stays 0, which a reader takes as
    // none.
    Node(RFImageWriter& writer, size_t size, int token) : writer(writer), entry(writer.add(size)) { word(0, token); }

    // Keeps the low 16 bits: a row offset of -1 is stored as 0xFFFF.
    void word(size_t offset, int64_t value) const { writer.putNumber(entry, offset, uint16_t(value)); }
    void reference(size_t offset, uint32_t target) const { writer.putNumber(entry, offset, target); }
    void text(size_t offset, std::u16string_view text) const { reference(offset, writer.addText(text)); }
    // A null node gives reference 0, so optional operands need no test by the caller.
    void operand(size_t offset, const RFExprNode* node) const { reference(offset, writer.addNode(node)); }
    // Writes references of four bytes in a row and stops at the shorter of the operand list and
    // `most`. With one operand and a limit of two, the second reference stays 0.
    void operands(size_t offset, const RFExprNode& node, size_t most = SIZE_MAX) const {
        for (size_t index = 0; index < std::min(node.operands.size(), most); ++index)
            operand(offset + 4 * index, node.operands[index].get());
    }
    // A null value leaves its bytes zero. The entry must have room for the stored bytes of the
    // value's type, which is why literals differ in size in kFamilies.
    void value(size_t offset, const RFValueView& value) const {
        if (!value.isNull())
            writer.put(entry, offset, rfStoredBytes(value));
    }

    RFImageWriter& writer;
    // The number and not a pointer: fields are still filled after children have been added to the
    // writer.
    uint32_t entry;
};

using Source = const RFExprNode&;
using Target = const Node&;

// Operands begin at offset 4, behind the token and the flags. A Count of 0 leaves the token alone
// in the entry, and SIZE_MAX takes the operands as they come.
template <size_t Count>
void writeOperands(Target stored, Source node) {
    stored.operands(4, node, Count);
}

void writeColumn(Target stored, Source node) {
    stored.word(4, node.number);
    stored.word(6, node.original);
    stored.word(8, node.rowOffset);
}

// The literal is turned into a number first, whatever its own type, because the entry has a fixed
// size; writeLiteral keeps the type.
void writeNumberLiteral(Target stored, Source node) {
    stored.value(4, RFValueView::ofNumber(node.literal.asNumber()));
}

void writeLiteral(Target stored, Source node) {
    stored.value(4, node.literal);
}

// The record has the number of its users and then the text.
void writeTextLiteral(Target stored, Source node) {
    std::string record;
    ShrAppend(record, int32_t(1));
    ShrAppendField(record, node.text, node.text.size() + 1);
    // The text goes through addBytes and not addText, since the count stands in front of it in the
    // same entry.
    stored.reference(4, stored.writer.addBytes(record));
}

void writeCrosstabValue(Target stored, Source node) {
    stored.word(4, node.number);
    stored.word(6, node.rowOffset);
}

void writeCrosstabCategory(Target stored, Source node) {
    stored.word(4, node.number);
    stored.word(6, node.level);
    stored.text(8, node.text);
    stored.word(12, node.rowOffset);
}

// The size comes from kWordEach: three operands make 12 + 4 * 3 = 24 bytes, with references at 12,
// 16 and 20.
void writeCall(Target stored, Source node) {
    stored.text(4, node.text);
    stored.word(8, int64_t(node.operands.size()));
    stored.operands(12, node);
}

void writeList(Target stored, Source node) {
    stored.word(4, int64_t(node.operands.size()));
    stored.word(6, int(node.type));
    stored.operands(8, node);
}

// The operands are the tested value, pairs of values and result, and perhaps the result for all others.
void writeCase(Target stored, Source node) {
    // Needs at least one operand, as the subtraction is unsigned. Five operands are the tested
    // value and (5 - 1) / 2 = 2 pairs; six give 2 pairs as well, and the sixth is the result for
    // all others.
    const size_t pairs = (node.operands.size() - 1) / 2;
    stored.operand(4, node.operands.front().get());
    // An even number of operands means that one is left over after the tested value and the pairs.
    // Otherwise the reference is 0.
    stored.operand(8, node.operands.size() % 2 == 0 ? node.operands.back().get() : nullptr);
    stored.word(12, int64_t(pairs));
    stored.word(14, int(node.operands.front()->type));
    // Two pairs fill offsets 16, 20, 24 and 28, the 8 * 2 bytes that the growth in kFamilies adds
    // to the 16.
    for (size_t index = 0; index < 2 * pairs; ++index)
        stored.operand(16 + 4 * index, node.operands[index + 1].get());
}

// The token of the function's first form whose types fit.
int tokenOf(const RFAggregate& total) {
    int token = 0;
    for (const RFExprOperation& form : rfAggregates()) {
        if (form.total != total.kind)
            continue;
        // Set before the types are compared, so when no form fits, or the total has no argument,
        // the last form of this kind is the answer. Without any form it stays 0.
        token = form.token;
        if (form.type == total.type && total.argument && rfExprAccepts(form.operands[0], total.argument->type))
            break;
    }
    return token;
}

// A total that has a slot is not written out here; its range and slot are enough to find it. The
// entry is new at each call, even for the same total.
uint32_t addTotalReference(RFImageWriter& writer, const RFAggregate& total) {
    const bool isDecimal = total.type == RFExprType::decimal;
    const int token = total.kind->isRunning ? (isDecimal ? 323 : 170) : (isDecimal ? 336 : 91);
    const Node stored(writer, 8, token);
    stored.word(4, total.range);
    stored.word(6, total.slot);
    return stored.entry;
}

// How the entries of a group of tokens are laid out. An entry takes `size` bytes plus what
// `growth` gives for its number of operands, and `write` must stay within that.
struct Family {
    const char* tokens;
    size_t size;
    void (*write)(Target, Source);
    size_t (*growth)(size_t operands) = [](size_t) { return size_t(0); };
};

constexpr auto kWordEach = [](size_t operands) { return 4 * operands; };

// The first row is for all tokens that the others do not list.
constexpr Family kFamilies[] = {
    {"", 8, writeOperands<1>},
    {"0-23 44 45 48-51 94-96 103 115 118 123 126 129 135 137 139-141 146 159 179 180 249 251-253 262 271 278-280 "
     "286-291 293-296 324 332 333 338",
     12, writeOperands<2>},
    {"100 101 143-145 177 202 203 248 254-257 269 272 281 282 318 334", 16, writeOperands<3>},
    {"102 157 158 283", 20, writeOperands<4>},
    {"130 134 147 168 169 190 208 243 244 270 276 341-347 351-355", 4, writeOperands<0>},
    {"52 60-70 79-82 175 219-227 304 305 322 339", 44, writeOperands<0>},
    {"24-28 167 285", 18, writeColumn},
    {"29", 12, writeNumberLiteral},
    {"30", 8, writeTextLiteral},
    {"31-33", 16, writeLiteral},
    {"335", 20, writeLiteral},
    {"148", 6, [](Target stored, Source node) { stored.word(4, node.rowOffset); }},
    {"239-242 331", 6, [](Target stored, Source node) { stored.word(4, node.number); }},
    {"204-207 301", 12, [](Target stored, Source node) { stored.text(4, node.text); }},
    {"191-201 311-314", 8, writeCrosstabValue},
    {"228-238 327-330", 16, writeCrosstabCategory},
    {"183-187 337", 12, writeCall, kWordEach},
    {"250", 8, writeList, kWordEach},
    {"258-261 317", 16, writeCase, [](size_t operands) { return 8 * ((operands - 1) / 2); }},
};

// Of functions with a higher number: each new one is stored with all its operands.
constexpr Family kYounger = {"", 4, writeOperands<SIZE_MAX>, kWordEach};

// The table is built at the first call and then kept. Later rows of kFamilies overwrite earlier
// ones.
const Family& familyOf(int token) {
    static const auto byToken = [] {
        std::array<const Family*, kAgreedTokens> families;
        // Gives each slot a family before the lists are read, so that no lookup below
        // kAgreedTokens can meet an unset pointer.
        families.fill(&kFamilies[0]);
        for (const Family& family : kFamilies) {
            std::istringstream tokens(family.tokens);
            for (int first = 0, last = 0; tokens >> first;) {
                last = first;
                // In "0-23 44" the number 0 is followed by a dash, so 23 is read as the end and
                // slots 0 to 23 are filled. After 44 there is no dash, and `last` stays 44.
                if (tokens.peek() == '-')
                    tokens.ignore() >> last;
                std::fill(families.begin() + first, families.begin() + last + 1, &family);
            }
        }
        return families;
    }();
    return token < kAgreedTokens ? *byToken[size_t(token)] : kYounger;
}

struct RootLayout {
    RFExprKind kind;
    size_t size;
    size_t fallback; // the offset of the default; 0: there is none
    bool hasEvaluateFlag;
};

// The last row is for all kinds of text.
constexpr RootLayout kRoots[] = {
    {RFExprKind::boolean, 20, 16, true},       {RFExprKind::number, 28, 20, false},
    {RFExprKind::longInteger, 28, 20, true},   {RFExprKind::date, 36, 24, false},
    {RFExprKind::time, 36, 24, false},         {RFExprKind::datetime, 36, 24, false},
    {RFExprKind::decimal, 44, 28, false},      {RFExprKind::bitmap, 16, 0, false},
    {RFExprKind::displayFormat, 28, 20, true}, {RFExprKind::text, 24, 20, true},
};

// The default is stored by its own type, not by the kind of the root: text becomes a reference, a
// boolean root takes one word, and other values stand in the record itself. A null default leaves
// zeros.
void writeFallback(Target stored, const RFPropertyExpr& root, size_t offset) {
    const RFValueView fallback = root.fallback;
    if (fallback.isNull() || offset == 0)
        return;
    if (rfIsText(fallback.type))
        stored.text(offset, fallback.text);
    else if (root.kind == RFExprKind::boolean)
        stored.word(offset, fallback.longInteger);
    else
        stored.value(offset, fallback);
}

} // namespace

uint32_t RFImageWriter::addNode(const RFExprNode* node) {
    if (!node)
        return 0;
    // Must come before the operation is looked at: a total is stored by its aggregate. One without
    // a slot (negative) is written out in place, with its argument.
    if (node->aggregate)
        return node->aggregate->slot >= 0 ? addTotalReference(*this, *node->aggregate) : addTotal(*node->aggregate);
    const int token = node->operation->token;
    const Family& family = familyOf(token);
    // A list with three operands takes 8 + 4 * 3 = 20 bytes.
    const Node stored(*this, family.size + family.growth(node->operands.size()), token);
    family.write(stored, *node);
    return stored.entry;
}

// Operands are added through addNode, so an argument may itself contain totals. Ranked kinds need
// 8 more bytes for the order and the position.
uint32_t RFImageWriter::addTotal(const RFAggregate& total) {
    const Node stored(*this, total.kind->isRanked ? 24 : 16, tokenOf(total));
    stored.operand(4, total.argument.get());
    if (total.isDistinct) {
        // This entry has no token; its first word is the number of expressions. Each takes eight
        // bytes, of which the first four are the reference: two expressions make 20 bytes, with
        // references at 4 and 12.
        const Node list(*this, 4 + 8 * total.distinctBy.size(), int(total.distinctBy.size()));
        for (size_t index = 0; index < total.distinctBy.size(); ++index)
            list.operand(4 + 8 * index, total.distinctBy[index].get());
        stored.reference(8, list.entry);
    }
    stored.word(12, total.range);
    if (total.kind->isRanked) {
        stored.operand(16, total.order.get());
        stored.operand(20, total.position.get());
    }
    return stored.entry;
}

uint32_t RFImageWriter::addExpression(const RFPropertyExpr* root) {
    if (!root)
        return 0;
    // Constants are found by source, kind and axis, other roots by their address. The reference
    // into the map stays valid while addRoot comes back here for the elements of a list, since
    // neither kind of map moves its values when it grows.
    uint32_t& entry = root->isConstant() ? m_constants[{root->source, root->kind, root->axis}] : m_expressions[root];
    // 0 means that the map has just made this place, as entries count from 1.
    if (entry == 0)
        entry = addRoot(*root);
    return entry;
}

uint32_t RFImageWriter::addRoot(const RFPropertyExpr& root) {
    if (root.kind == RFExprKind::any || root.kind == RFExprKind::list) {
        const bool isList = root.kind == RFExprKind::list;
        // Neither kind stores a tree. A list of three elements takes 12 + 4 * 3 = 24 bytes, and
        // its elements are roots of their own.
        const Node stored(*this, isList ? 12 + 4 * root.elements.size() : 8, isList ? int(root.kind) : kUncompiledRoot);
        stored.word(2, root.deferred ? kDeferredFlag : 0);
        stored.text(4, root.source);
        if (isList)
            stored.word(8, int64_t(root.elements.size()));
        for (size_t index = 0; index < root.elements.size(); ++index)
            stored.reference(12 + 4 * index, addExpression(root.elements[index].get()));
        return stored.entry;
    }
    // The search ends before the last row. When no kind matches, it returns that very end, which
    // is the row for text.
    const RootLayout& layout = *std::find_if(std::begin(kRoots), std::end(kRoots) - 1,
                                             [&](const RootLayout& known) { return known.kind == root.kind; });
    const Node stored(*this, layout.size, int(root.kind));
    stored.word(2, root.deferred ? kDeferredFlag : 0);
    stored.text(4, root.source);
    stored.operand(8, root.tree.get());
    if (layout.hasEvaluateFlag)
        stored.word(12, 1); // the value must be evaluated
    writeFallback(stored, root, layout.fallback);
    // The default of this kind ends before offset 24, which leaves the last four of the 28 bytes
    // for the axis.
    if (root.kind == RFExprKind::longInteger)
        stored.word(24, int(root.axis));
    return stored.entry;
}
