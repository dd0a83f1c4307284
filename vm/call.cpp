/*
 * Carries values between the engine and the host's functions. For a function that the host calls,
 * VmCall takes the arguments in order and writes a result or an error into the record; VmCallHost
 * goes the other way and builds the record itself. Outgoing values pass through make or copy into
 * memory that hangs on the record, while VmValueView reads incoming ones in place. VmEndCall frees
 * that memory in one go, so results have to be read before it.
 */
#include "vm/call.h"

#include "runtime/reason.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <memory_resource>

namespace {

using Memory = std::pmr::monotonic_buffer_resource;

constexpr RFHostValue kNull{.form = RF_FORM_POINTER | RF_FORM_NULL, .type = RF_TYPE_ANY};

// Tells which member of a value holds its data. Types not named here go by pointer; decimals are
// among them, though make() gives a filled one a form of its own.
uint16_t formOf(VmType type) {
    switch (type) {
    case VmType::integer:
    case VmType::boolean:
    case VmType::unsignedInteger:
    case VmType::character:
    case VmType::byte:
        return RF_FORM_SHORT;
    case VmType::longInteger:
    case VmType::unsignedLong:
        return RF_FORM_LONG;
    case VmType::real:
        return RF_FORM_REAL;
    default:
        return RF_FORM_POINTER;
    }
}

// A longInteger passes unchanged; other numbers are cut towards zero and held between INT32_MIN
// and UINT32_MAX, which covers signed and unsigned 32-bit targets. NaN is sorted out first,
// because clamp lets it through and converting it to an integer is undefined.
int64_t wholeNumber(const RFValueView& value) {
    if (value.type == RFValueType::longInteger)
        return value.longInteger;
    const double number = value.asNumber();
    return std::isnan(number) ? 0 : int64_t(std::clamp<double>(number, INT32_MIN, UINT32_MAX));
}

std::optional<RFValueView> typed(const RFValueView& view) {
    return view.type == RFValueType::none ? std::nullopt : std::optional(view);
}

} // namespace

bool VmIsNull(const RFHostValue& value) {
    return (value.form & RF_FORM_NULL) != 0;
}

bool VmIsArray(const RFHostValue& value) {
    return (value.form & RF_FORM_ARRAY) == RF_FORM_ARRAY;
}

bool VmIsStructure(const RFHostValue& value) {
    return value.type >= RF_TYPE_STRUCTURE && !VmIsArray(value);
}

std::span<const RFHostValue> VmValueItems(const RFHostValue& value) {
    if (VmIsNull(value) || !(VmIsArray(value) || VmIsStructure(value)) || !value.array || !value.array->items)
        return {};
    return {value.array->items, size_t(std::max(value.array->count, 0))};
}

RFValueView VmViewOf(const RFDateTimeValue& record) {
    const RFDateTime value = std::bit_cast<RFDateTime>(record).withoutZone(); // hosts leave anything there
    // The month counts from 0, so the check adds 1. Only the halves that are present are checked.
    if ((value.hasDate() && !RFDateTime::checkedDate(value.year(), value.month + 1, value.day)) ||
        (value.hasTime() && !RFDateTime::checkedTime(value.hour, value.minute, value.second, value.microseconds)))
        return {};
    if (value.hasDate() == value.hasTime())
        return RFValueView::ofDateTime(value);
    return RFValueView::ofDateTime(value, value.hasDate() ? RFValueType::date : RFValueType::time);
}

RFValueView VmViewOf(const RFDecimalValue& record) {
    const auto value = std::bit_cast<RFDecimal>(record);
    return value.isWellFormed() ? RFValueView::ofDecimal(value) : RFValueView();
}

std::optional<RFValueView> VmValueView(const RFHostValue& value) {
    if (VmIsArray(value))
        return std::nullopt;
    const auto type = value.type == RF_TYPE_ENUMERATED ? VmType::longInteger : VmType(value.type);
    // A missing pointer counts as null too. This must come before the switch, whose cases read
    // through the pointers.
    if (VmIsNull(value) || (formOf(type) == RF_FORM_POINTER && !value.pointer))
        return RFValueView(VmEngineTypeOf(type));
    switch (type) {
    case VmType::integer:
    case VmType::boolean:
        return RFValueView::ofLong(value.integer);
    case VmType::unsignedInteger:
    case VmType::byte:
        return RFValueView::ofLong(value.unsigned_integer);
    case VmType::character:
        // The view points into value itself, so it must not outlive value.
        return RFValueView::ofText({std::bit_cast<const char16_t*>(&value.unsigned_integer), 1});
    case VmType::longInteger:
        return RFValueView::ofLong(value.long_integer);
    case VmType::unsignedLong:
        return RFValueView::ofUnsignedLong(value.unsigned_long);
    case VmType::real:
        return RFValueView::ofReal(value.real);
    case VmType::number:
        return RFValueView::ofNumber(*value.number);
    case VmType::decimal:
        return typed(VmViewOf(*value.decimal));
    case VmType::text:
        return RFValueView::ofText(value.text);
    case VmType::date:
    case VmType::time:
    case VmType::datetime:
        return typed(VmViewOf(*value.date_time));
    default:
        return std::nullopt;
    }
}

int VmCall::remaining() const {
    return record.arguments && record.count > m_next ? record.count - m_next : 0;
}

RFHostValue* VmCall::VmPopRefArg() {
    return remaining() > 0 ? &record.arguments[m_next++] : nullptr;
}

// A missing argument yields the static kNull, so the reference stays valid. m_hadNull is never
// cleared once set.
const RFHostValue& VmCall::VmPopValueArg() {
    const RFHostValue* argument = VmPopRefArg();
    m_hadNull |= !argument || VmIsNull(*argument);
    return argument ? *argument : kNull;
}

// An array, an object or a value of the wrong kind sets m_hadNull just as a null does, and so
// later marks the result as null.
std::optional<RFValueView> VmCall::popSingle(bool (*isWanted)(RFValueType)) {
    const std::optional<RFValueView> value = VmValueView(VmPopValueArg());
    if (value && !value->isNull() && isWanted(value->type))
        return value;
    m_hadNull = true;
    return std::nullopt;
}

std::optional<int32_t> VmCall::VmPopLongArg() {
    const auto value = popSingle(rfIsNumeric);
    // wholeNumber can return up to 4294967295, which wraps to -1 here.
    return value ? std::optional(int32_t(wholeNumber(*value))) : std::nullopt;
}

std::optional<std::u16string_view> VmCall::VmPopStringArg() {
    const auto value = popSingle(rfIsText);
    return value ? std::optional(value->text) : std::nullopt;
}

void* VmCall::VmPopObjectArg(uint16_t type) {
    const RFHostValue& value = VmPopValueArg();
    if (value.type == type && !VmIsNull(value) && !VmIsArray(value))
        return value.pointer;
    m_hadNull = true;
    return nullptr;
}

void* VmCall::allocate(size_t size) {
    // The first allocation creates the resource, which VmEndCall deletes with all its blocks. No
    // destructors run for what lies in them, so only plain records belong here.
    if (!record.memory)
        record.memory = new Memory;
    return static_cast<Memory*>(record.memory)->allocate(std::max<size_t>(size, 1), alignof(RFHostValue));
}

const char16_t* VmCall::copy(std::u16string_view text) {
    auto* characters = static_cast<char16_t*>(allocate((text.size() + 1) * sizeof(char16_t)));
    *std::ranges::copy(text, characters).out = 0;
    return characters;
}

RFHostValue VmCall::make(VmType type, const RFValueView& value) {
    RFHostValue made{.form = formOf(type), .type = uint16_t(type == VmType::none ? VmType::any : type)};
    const RFValueType kept = VmEngineTypeOf(type);
    // Values convert only within a family: numbers to numbers, texts to texts, dates and times to
    // each other. Anything else becomes a null of the wanted type, not an error.
    const bool fits = rfIsNumeric(kept) ? rfIsNumeric(value.type)
                      : rfIsText(kept)  ? rfIsText(value.type)
                                        : rfIsDateTime(kept) && rfIsDateTime(value.type);
    if (value.isNull() || !fits) {
        made.form |= RF_FORM_NULL;
    } else if (type == VmType::character) {
        made.unsigned_integer = value.text.empty() ? 0 : value.text[0];
    } else if (type == VmType::text) {
        made.text = copy(value.text);
    } else if (type == VmType::number) {
        made.number = keep(value.asNumber());
    } else if (type == VmType::decimal) {
        made.decimal = keep(std::bit_cast<RFDecimalValue>(value.asDecimal()));
        made.form = RF_FORM_DECIMAL;
    } else if (type == VmType::real) {
        made.real = float(value.asNumber());
    } else if (rfIsDateTime(kept)) {
        made.date_time = keep(std::bit_cast<RFDateTimeValue>(value.dateTime));
    } else if (made.form == RF_FORM_LONG) {
        made.unsigned_long = uint32_t(wholeNumber(value));
    } else {
        // Keeps the low 16 bits: 70000 is stored as 4464, and -1 as 65535.
        made.unsigned_integer = uint16_t(wholeNumber(value));
    }
    return made;
}

RFHostValue VmCall::makeArray(size_t count) {
    // Header and items share one block, with the items right behind the header. They start as
    // kNull, so the array can be read before it is filled.
    auto* array = static_cast<RFHostArray*>(allocate(sizeof(RFHostArray) + count * sizeof(RFHostValue)));
    auto* items = static_cast<RFHostValue*>(static_cast<void*>(array + 1));
    std::uninitialized_fill_n(items, count, kNull);
    return {.array = new (array) RFHostArray{items, int32_t(count), 1, 1}, .form = RF_FORM_ARRAY, .type = RF_TYPE_ANY};
}

RFHostValue VmCall::makeBlob(std::span<const std::byte> bytes) {
    const auto length = uint32_t(bytes.size());
    // The layout is a length of 4 bytes, then the content, so 3 bytes take 7. copy() relies on the
    // same layout.
    auto* block = static_cast<std::byte*>(allocate(sizeof(length) + length));
    std::memcpy(block, &length, sizeof(length));
    std::ranges::copy(bytes, block + sizeof(length));
    return {.pointer = block, .form = RF_FORM_POINTER, .type = RF_TYPE_BLOB};
}

RFHostValue VmCall::copy(const RFHostValue& value) {
    // Copies nested items as well. Form and type are kept, so a null array stays null although it
    // gets an empty block.
    if (VmIsArray(value) || VmIsStructure(value)) {
        const std::span<const RFHostValue> items = VmValueItems(value);
        RFHostArray* array = makeArray(items.size()).array;
        std::ranges::transform(items, array->items, [&](const RFHostValue& item) { return copy(item); });
        return {.array = array, .form = value.form, .type = value.type};
    }
    if (value.type == RF_TYPE_BLOB && !VmIsNull(value) && value.pointer) {
        const auto* block = static_cast<const std::byte*>(value.pointer);
        uint32_t length = 0;
        std::memcpy(&length, block, sizeof(length));
        return makeBlob({block + sizeof(length), length});
    }
    const std::optional<RFValueView> single = VmValueView(value);
    // Texts, numbers and dates get storage of their own; an object is returned as it is, and its
    // pointer still leads to the host's.
    return single && value.type < RF_TYPE_ENUMERATED ? make(VmType(value.type), *single) : value;
}

void VmCall::VmSetReturnValue(const VmValue& value) {
    record.result = make(value);
    // Arguments have to be taken before the result is set: a null that is popped later no longer
    // marks it.
    if (m_hadNull)
        record.result.form |= RF_FORM_NULL;
}

void VmCall::VmThrowRuntimeError(int32_t number, std::u16string_view text) {
    record.error = number;
    // The text is copied because the view may end before the host reads the record. ShrFail comes
    // last, when the record is complete.
    record.error_text = copy(text);
    record.result = kNull;
    ShrFail(text);
}

void VmEndCall(RFCall& call) {
    // Ends whatever the result and the error text point to in this memory. The new record has no
    // memory, so ending it twice deletes nothing.
    delete static_cast<Memory*>(call.memory);
    call = {.context = call.context, .arguments = call.arguments, .count = call.count};
}

std::optional<VmValue> VmCallHost(RFContext* context, VmType result, std::span<const VmValue> arguments,
                                  const std::function<bool(RFCall*)>& invoke) {
    RFCall record{.context = context, .count = int32_t(arguments.size())};
    // Frees the memory on every way out, also when invoke throws. It is declared after record and
    // therefore runs while record still exists.
    const std::unique_ptr<RFCall, void (*)(RFCall*)> ends(&record, [](RFCall* call) { VmEndCall(*call); });
    VmCall call(record);
    record.arguments = call.makeArray(arguments.size()).array->items;
    std::ranges::transform(arguments, record.arguments, [&](const VmValue& value) { return call.make(value); });
    // A host that sets no result thus returns a null of the expected type.
    record.result = call.make(result, {});
    if (!invoke(&record))
        return std::nullopt;
    // The VmValue is built before ends frees the memory that the view may point into. Arrays and
    // objects give an empty value.
    return VmValue(VmType(record.result.type), VmValueView(record.result).value_or(RFValueView()));
}
