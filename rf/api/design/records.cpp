/*
 * Fills design records from the attributes of report objects, driven by one list of fields that is
 * included three times with different macros. The first pass checks the layout of the records, the
 * second builds a table of fields for each record, and the third instantiates rfFillRecord. At run
 * time, fill walks such a table, looks up each named attribute through Value and writes the result
 * at the field's offset. Texts behind pointers are copied into the memory of the RFInfoState, so a
 * filled record must not outlive it.
 */
#include "rf/api/design/records.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/html_link.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cstddef>

namespace {

// clang-format off
#define RF_RECORD(record, size) namespace record##Layout { using Record = record; static_assert(sizeof(Record) == size);
#define RF_END(record) }
// Hosts read the records by offset, so a field that moves stops the build here.
#define RF_AT(offset, name) static_assert(offsetof(Record, name) == offset);
#define RF_TEXT(offset, name, ...) RF_AT(offset, name)
#define RF_CHARACTERS(offset, name, ...) RF_AT(offset, name)
#define RF_NUMBER(offset, type, name, ...) RF_AT(offset, name)
#define RF_FLAG(offset, name, ...) RF_AT(offset, name)
#define RF_VALUE_TYPE(offset, name, ...) RF_AT(offset, name)
#define RF_BLOCK(offset, record, name, ...) RF_AT(offset, name)
#define RF_OWN(offset, type, name) RF_AT(offset, name)
#define RF_GAP(offset, size) RF_AT(offset, gap_##offset)
#include "include/rowframe/design_records.inc"
static_assert(sizeof(RFInfoContext) == 58 && sizeof(RFDependentGroups) == 28);
// clang-format on

struct Field {
    enum class Form { end, text, characters, number, flag, valueType, block };
    // An entry made with empty braces gets this form and so ends a table.
    Form form = Form::end;
    // The size is in bytes, except for the characters form, where it counts UTF-16 units including
    // the terminator.
    size_t offset = 0, size = 0;
    std::u16string_view name = {}; // of the attribute, or the prefix of a block
    uint16_t bit = 0;
    // For a block, the table of the record nested in it.
    const Field* fields = nullptr;
};
using enum Field::Form;

template <typename Record>
constexpr const Field* kFieldsOf = nullptr;

// clang-format off
#define RF_RECORD(record, size) constexpr Field k##record[] = {
// Adds the end entry that fill stops at, and makes the table reachable by the record's type.
#define RF_END(record) {}}; template <> [[maybe_unused]] constexpr const Field* kFieldsOf<record> = k##record;
#define RF_TEXT(offset, name, attribute) {Field::Form::text, offset, sizeof(void*), u##attribute},
#define RF_CHARACTERS(offset, name, count, attribute) {characters, offset, count, u##attribute},
#define RF_NUMBER(offset, type, name, attribute) {number, offset, sizeof(type), u##attribute},
// A flag has no attribute name; fill tests its bit in the object's flags instead.
#define RF_FLAG(offset, name, bit) {Field::Form::flag, offset, sizeof(int32_t), {}, bit},
#define RF_VALUE_TYPE(offset, name, attribute) {valueType, offset, sizeof(uint16_t), u##attribute},
// Refers to the nested record's table, so that record must come earlier in the list.
#define RF_BLOCK(offset, record, name, prefix) {block, offset, sizeof(record), u##prefix, 0, k##record},
#define RF_OWN(offset, type, name)
#define RF_GAP(offset, size)
#include "include/rowframe/design_records.inc"
// clang-format on

// Splits a name into the part of the report that it begins with, such as "viewport3d.", and the rest. Null for parts
// that the report's style does not have.
std::pair<RFObject*, std::u16string_view> partOf(RFRowframe& report, std::u16string_view name) {
    const RFPresentation style = report.instance.presentation;
    if ((name.starts_with(u"label.") && style != RFPresentation::label) ||
        (name.starts_with(u"richtext.") && style != RFPresentation::richText))
        return {};
    // Without a matching prefix, the report itself is asked with the whole name. With one,
    // "viewport3d.x" becomes the 3D viewport and "x".
    std::pair<RFObject*, std::u16string_view> found{&report, name};
    const auto tryPart = [&](RFObject& part, std::u16string_view keyword) {
        if (name.starts_with(ShrLower(keyword) + u"."))
            found = {&part, name.substr(keyword.size() + 1)};
    };
    tryPart(report.viewport3D, u"viewport3d");
    report.output->forEach([&](RFOutputSetting& setting) { tryPart(setting, setting.keyword); });
    return found;
}

// The value of one attribute, when there is one.
struct Value {
    // Only a report has named parts; other objects are asked directly. When partOf gives null,
    // member stays null, which the methods below take as no value.
    Value(RFObject& object, std::u16string_view name) {
        RFObject* owner = &object;
        if (auto* report = dynamic_cast<RFRowframe*>(owner))
            std::tie(owner, name) = partOf(*report, name);
        if (owner)
            std::tie(attribute, member) = owner->attributes().memberOf(*owner, name);
    }

    bool holdsProperties() const { return member && attribute->codec->forEachProperty; }
    std::vector<RFProperty> properties() const {
        std::vector<RFProperty> found;
        if (holdsProperties())
            attribute->codec->forEachProperty(*attribute, member, [&](RFProperty& property, const RFAttribute&) {
                if (property)
                    found.push_back(property);
            });
        return found;
    }

    std::u16string answer(RFInstance& instance) const {
        RFDescribeContext context(instance, {});
        if (member && attribute->codec->describe)
            attribute->codec->describe(context, *attribute, member);
        return context.answer;
    }

    std::optional<std::u16string> text(RFInstance& instance) const {
        if (!member)
            return std::nullopt;
        // Some attributes have several properties that are parts of one text. The whole text is returned.
        if (holdsProperties() && attribute->codec != &rfHtmlLinkArguments) {
            const std::vector<RFProperty> all = properties();
            return all.empty() ? std::nullopt : std::optional(all.front()->source);
        }
        // Plain texts are read straight from the member, so a stored "?" is kept. From a described
        // attribute, "?" counts as no value.
        const bool isPlain = attribute->codec == &rfattribute::kText || attribute->codec == &rfattribute::kWord;
        const std::u16string held = isPlain ? *static_cast<const std::u16string*>(member) : answer(instance);
        return held.empty() || (!isPlain && held == u"?") ? std::nullopt : std::optional(held);
    }

    // Keywords of the attribute come first, then "yes" as 1, then a decimal number. Other words,
    // such as "no", and an empty answer give 0; "12" gives 12.
    int64_t number(RFInstance& instance) const {
        const std::u16string word = answer(instance);
        for (const RFKeyword& keyword : member ? attribute->words : std::span<const RFKeyword>())
            if (ShrEqualsIgnoringCase(keyword.word, word))
                return keyword.value;
        return word == u"yes" ? 1 : std::strtoll(ShrToUtf8(word).c_str(), nullptr, 10);
    }

    const RFAttribute* attribute = nullptr;
    void* member = nullptr;
};

uint16_t valueTypeOf(const RFPropertyExpr& property) {
    // When a property consists of several elements, the first one decides the type.
    const RFPropertyExpr& first = property.elements.empty() ? property : *property.elements.front();
    const RFValueType constant = first.fallback.type();
    // Without an expression tree, the type of the constant decides, and only between number and
    // string: a constant date is reported as a string, while a date expression becomes datetime.
    switch (first.tree ? first.tree->type : rfIsNumeric(constant) ? RFExprType::number : RFExprType::text) {
    case RFExprType::number:
        return uint16_t(RFValueType::number);
    case RFExprType::time:
        return uint16_t(RFValueType::time);
    case RFExprType::date:
        return uint16_t(RFValueType::datetime);
    case RFExprType::decimal:
        return uint16_t(RFValueType::decimal);
    default:
        return uint16_t(RFValueType::string);
    }
}

// Numbers are stored with the lowest byte first, so the first bytes fit a smaller field.
void put(std::byte* place, const Field& field, int64_t number) {
    // Zero is not written, so a field keeps what it held before. For a two-byte field, 258 is
    // stored as the bytes 2 and 1.
    if (number != 0)
        std::memcpy(place, &number, field.size);
}

// A block calls this again with its own table, place and prefix. A block at offset 16 with a field
// at 4 writes to byte 20 of the outer record. No separator is added between prefix and name, so a
// prefix must bring its own dot.
void fill(RFInfoState& state, RFObject& object, const Field* field, std::byte* record, const std::u16string& prefix) {
    for (; field->form != end; ++field) {
        std::byte* place = record + field->offset;
        const std::u16string name = prefix + std::u16string(field->name);
        const Value value(object, name);
        switch (field->form) {
        case Field::Form::text:
            // The field holds a pointer to the copy. The cast compiles only where pointers have 64
            // bits.
            if (const auto held = value.text(state.instance))
                put(place, *field, std::bit_cast<int64_t>(state.keepAlways(*held)));
            break;
        case characters:
            // Cuts long texts: a field of 40 units takes at most 39. No terminator is written, so
            // the record must be zeroed beforehand.
            if (const auto held = value.text(state.instance))
                std::memcpy(place, held->data(), std::min(held->size(), field->size - 1) * sizeof(char16_t));
            break;
        case number:
            put(place, *field, value.number(state.instance));
            break;
        case Field::Form::flag:
            // The cast is unchecked, so a record with flags may only be filled from an RFGob.
            put(place, *field, static_cast<RFGob&>(object).flags.has(RFObjectFlag(field->bit)));
            break;
        case valueType:
            if (const std::vector<RFProperty> all = value.properties(); !all.empty())
                put(place, *field, valueTypeOf(*all.front()));
            break;
        default:
            // Only blocks get here, as the end form stops the loop.
            fill(state, object, field->fields, place, name);
        }
    }
}

} // namespace

int32_t rfAttributeNumber(RFInstance& instance, RFObject& object, std::u16string_view name) {
    return int32_t(Value(object, name).number(instance));
}

std::vector<RFProperty> rfAttributeProperties(RFObject& object, std::u16string_view name) {
    return Value(object, name).properties();
}

template <typename Record>
void rfFillRecord(RFInfoState& state, RFObject& object, Record& record) {
    fill(state, object, kFieldsOf<Record>, static_cast<std::byte*>(static_cast<void*>(&record)), {});
}

// The template's body is visible only in this file, so each record in the list needs an explicit
// instantiation for other files to link to. The field macros expand to nothing in this pass.
#define RF_RECORD(record, size) template void rfFillRecord(RFInfoState&, RFObject&, record&);
#define RF_END(...)
#define RF_TEXT(...)
#define RF_CHARACTERS(...)
#define RF_NUMBER(...)
#define RF_FLAG(...)
#define RF_VALUE_TYPE(...)
#define RF_BLOCK(...)
#define RF_OWN(...)
#define RF_GAP(...)
#include "include/rowframe/design_records.inc"
