// One call of a script-callable function, from the library's side: the arguments are taken in order, and whatever is
// handed back lies in memory of the call.
#pragma once

#include "include/rowframe/call.h"
#include "vm/value.h"

#include <functional>
#include <span>

bool VmIsNull(const RFHostValue&);
bool VmIsArray(const RFHostValue&);
bool VmIsStructure(const RFHostValue&);
// The elements of an array, or the fields of a structure. None of any other value.
std::span<const RFHostValue> VmValueItems(const RFHostValue&);
// A single value under the engine's type for it, valid as long as the host's. A boolean is a number, a character a
// text. Nothing for arrays, objects and blobs, and for bytes that are no date or decimal.
std::optional<RFValueView> VmValueView(const RFHostValue&);
// Records of hosts may hold any bytes. What is no value has no type, and so fits no column.
RFValueView VmViewOf(const RFDateTimeValue&);
RFValueView VmViewOf(const RFDecimalValue&);

class VmCall {
public:
    explicit VmCall(RFCall& record) : record(record) {}

    // An argument that is missing or of another type counts as null.
    const RFHostValue& VmPopValueArg();
    RFHostValue* VmPopRefArg(); // takes what make() gives; null when it is missing
    std::optional<int32_t> VmPopLongArg();
    std::optional<std::u16string_view> VmPopStringArg();
    void* VmPopObjectArg(uint16_t type);
    int remaining() const;
    bool hadNull() const { return m_hadNull; } // among the arguments taken so far

    // Copies in the memory of the call.
    RFHostValue make(const RFValueView& value) { return make(VmTypeOf(value.type), value); }
    RFHostValue make(VmType type, const RFValueView& value);
    RFHostValue make(const VmValue& value) { return make(value.type, value.value); }
    RFHostValue makeArray(size_t count); // of nulls
    RFHostValue makeBlob(std::span<const std::byte> bytes);
    RFHostValue copy(const RFHostValue& value);
    void* allocate(size_t size);

    // After a null argument the result is marked as null.
    void VmSetReturnValue(const VmValue& value);
    void VmThrowRuntimeError(int32_t number, std::u16string_view text);

    RFCall& record;

private:
    std::optional<RFValueView> popSingle(bool (*isWanted)(RFValueType));
    const char16_t* copy(std::u16string_view text);
    template <typename Record>
    const Record* keep(const Record& value) {
        return new (allocate(sizeof(Record))) Record(value);
    }

    int m_next = 0;
    bool m_hadNull = false;
};

void VmEndCall(RFCall&);
// The other way round: a call that the host answers. Nothing when `invoke` says that it did not.
std::optional<VmValue> VmCallHost(RFContext*, VmType result, std::span<const VmValue> arguments,
                                  const std::function<bool(RFCall*)>& invoke);
