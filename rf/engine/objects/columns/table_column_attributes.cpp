/*
 * Describes the attributes of a column object whose values lie in the table's column definition
 * and not in the object. The entries pair a name with a codec, whose first function reads a value
 * from a request and whose second answers with it. Both are handed the column object as owner and
 * go through definitionOf to the entry of the table, so objects that show the same column share
 * these values. Simple members borrow the general codecs through kInTable; the others have codecs
 * of their own, because they check, invert or derive something.
 */
#include "rf/engine/objects/columns/column_attributes.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/code_table.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>

using rfattribute::ownerAs;

namespace {

// The owner must be a column object, as the pointer is untyped. The reference points into the
// table's vector and must not be kept while columns are added.
RFColumnDef& definitionOf(RFInstance& instance, const void* owner) {
    return instance.columns->columns[size_t(ownerAs<RFColumnGob>(owner)->column)];
}

// The value lies in the table column.
template <auto Member, const RFAttributeCodec& Codec>
constexpr RFAttributeCodec kInTable = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* owner) {
        // The inner codec gets the member's address in place of the owner. So a codec that knows
        // nothing of tables can be used unchanged, as long as its type fits the member.
        return Codec.parse(context, attribute, &(definitionOf(context.instance, owner).*Member));
    },
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* owner) {
        Codec.describe(context, attribute, &(definitionOf(context.instance, owner).*Member));
    },
    nullptr,
};

template <auto Member>
constexpr RFAttribute tableText(std::u16string_view name, std::u16string_view otherwise = u"?") {
    return custom(name, kInTable<Member, rfattribute::kText>).notInStatement().otherwise(otherwise);
}

// One codec serves all these flags: it gets the whole flag word, and the bit in the entry says
// which flag is meant. The word is taken as uint16_t, so the type of the flags and this codec must
// change together.
constexpr RFAttribute tableFlag(std::u16string_view name, RFColumnFlag flag) {
    RFAttribute row =
        custom(name, kInTable<&RFColumnDef::flags, rfattribute::NumberCodecs<uint16_t>::yesNoFlag>).notInStatement();
    row.bit = uint32_t(flag);
    return row;
}

// A column of the table must have a database name, so an empty text is refused.
constexpr RFAttributeCodec kDatabaseName = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        // An unreadable text and an empty one are both refused before anything is stored, so the
        // old name stays.
        const auto name = context.readText();
        if (!name || name->empty())
            return false;
        definitionOf(context.instance, owner).databaseName = *name;
        return true;
    },
    kInTable<&RFColumnDef::databaseName, rfattribute::kText>.describe,
    nullptr,
};

constexpr RFAttributeCodec kValues = {
    kInTable<&RFColumnDef::values, rfattribute::kText>.parse,
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        // The definition keeps the text as it was given, and only the answer is written in full.
        // What is read back can therefore differ from what was set.
        const std::u16string values = rfCodeTableInFull(definitionOf(context.instance, owner).values);
        context.answerText(values.empty() ? u"?" : values);
    },
    nullptr,
};

// An empty text takes the rule away; anything else must be a condition.
constexpr RFAttributeCodec kValidation = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto text = context.readText();
        // Three results must be kept apart. No value at all means that the text could not be read
        // or compiled, a null pointer inside means that there is no rule, and otherwise the kind
        // must be boolean. The kind is tested only after the compiling, since any is asked for. A
        // refused text leaves the old rule in place.
        auto rule = text ? context.compileProperty(*text, RFExprKind::any) : std::nullopt;
        if (!rule || (*rule && (*rule)->kind != RFExprKind::boolean))
            return false;
        definitionOf(context.instance, owner).validation = std::move(*rule);
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        context.answerProperty(definitionOf(context.instance, owner).validation.get());
    },
    nullptr,
};

constexpr RFAttributeCodec kValidationMessage = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* owner) {
        // The kind comes from the entry in the table below, which sets it by withKind; without
        // that, the message would be read as another kind of expression.
        auto message = context.readProperty(attribute.kind);
        if (!message)
            return false;
        // A missing property and one with an empty source are stored alike, as null, so later code
        // has one case to test for no message.
        bool isEmpty = !*message || (*message)->source.empty();
        definitionOf(context.instance, owner).validationMessage = isEmpty ? nullptr : std::move(*message);
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        context.answerProperty(definitionOf(context.instance, owner).validationMessage.get());
    },
    nullptr,
};

// "yes" for a column that takes part in the WHERE clause of updates.
constexpr RFAttributeCodec kWhereClause = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto isUsed = context.readBoolean();
        // The flag says the opposite of the attribute: "yes" clears notInWhere and "no" sets it. A
        // column without the flag takes part, and the answer below turns it round again.
        if (isUsed)
            definitionOf(context.instance, owner).flags.set(RFColumnFlag::notInWhere, !*isUsed);
        return isUsed.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        context.answerYesNo(!definitionOf(context.instance, owner).flags.has(RFColumnFlag::notInWhere));
    },
    nullptr,
};

// The table remembers whether any column has the flag.
constexpr RFAttributeCodec kCriteriaDialog = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto isAsked = context.readBoolean();
        if (!isAsked)
            return false;
        definitionOf(context.instance, owner).flags.set(RFColumnFlag::criteriaDialog, *isAsked);
        auto& columns = context.instance.columns->columns;
        // Clearing the flag of one column does not tell whether another still has it, so all are
        // looked at again. With two flagged columns and one cleared, the first entry keeps its
        // flag. The search skips that entry, or its old flag would keep itself alive for ever.
        // Code that changes the flag elsewhere must renew it, too.
        bool isAnyAsked = std::any_of(columns.begin() + 1, columns.end(), [](const RFColumnDef& column) {
            return column.flags.has(RFColumnFlag::criteriaDialog);
        });
        columns.front().flags.set(RFColumnFlag::criteriaDialog, isAnyAsked);
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        context.answerYesNo(definitionOf(context.instance, owner).flags.has(RFColumnFlag::criteriaDialog));
    },
    nullptr,
};

std::u16string typeName(const RFColumnDef& column) {
    switch (column.type) {
    case RFValueType::string:
        // The stored length is one more than the length that is answered: 21 gives "char(20)". A
        // length of 0 is caught first and gives "char(0)" instead of "char(-1)".
        return u"char(" + ShrIntegerText(column.length == 0 ? 0 : int64_t(column.length) - 1) + u")";
    case RFValueType::number:
        return u"number";
    case RFValueType::datetime:
        return u"datetime";
    case RFValueType::date:
        return u"date";
    case RFValueType::time:
        return u"time";
    case RFValueType::timestamp:
        return u"timestamp";
    case RFValueType::blob:
        return u"blob";
    case RFValueType::decimal:
        return u"decimal(" + ShrIntegerText(column.scale) + u")";
    case RFValueType::real:
        return u"real";
    case RFValueType::longInteger:
        return u"long";
    case RFValueType::unsignedLong:
        return u"ulong";
    default:
        return u"?";
    }
}

// The type is put together from type, length and scale, and there is no function to read one. The
// entry must therefore stay one that only answers.
constexpr RFAttributeCodec kType = {
    nullptr,
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        context.answerText(typeName(definitionOf(context.instance, owner)));
    },
    nullptr,
};

// Works on a copy, so it can wrap an entry inside the constant table and be followed by further
// settings.
constexpr RFAttribute withKind(RFAttribute row, RFExprKind kind) {
    row.kind = kind;
    return row;
}

// Where a codec is shared, what sets the entries apart is the member, the flag or the kind given
// here.
constexpr RFAttribute kTableColumn[] = {
    custom(u"coltype", kType).answersOnly(),
    custom(u"compute", kInTable<&RFColumnDef::compute, rfattribute::kProperty>).answersOnly(),
    custom(u"dbname", kDatabaseName).notInStatement().otherwise(u"?"),
    tableText<&RFColumnDef::databaseAlias>(u"dbalias"),
    tableText<&RFColumnDef::initial>(u"initial", u"null"),
    custom(u"values", kValues).notInStatement(),
    custom(u"validation", kValidation).notInStatement(),
    withKind(custom(u"validationmsg", kValidationMessage), RFExprKind::text).notInStatement(),
    custom(u"updatewhereclause", kWhereClause).notInStatement(),
    tableFlag(u"key", RFColumnFlag::key),
    tableFlag(u"update", RFColumnFlag::updatable),
    tableFlag(u"identity", RFColumnFlag::identity),
    custom(u"criteria.dialog", kCriteriaDialog).notInStatement(),
    tableFlag(u"binaryhex", RFColumnFlag::binaryHex).notModifiable(),
};

} // namespace

// The span refers to a constant that lives as long as the program, so callers may keep it.
std::span<const RFAttribute> rfTableColumnAttributes() {
    return kTableColumn;
}
