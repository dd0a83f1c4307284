// One call of a script function of charts. Its body is a lambda, whose parameters say which arguments it takes:
//
//     return run(call, [](Script& script, Integer series, Reference out, std::optional<Long> what) { ... });
//
// The lambda runs only when there is a chart and no argument was null.
#pragma once

#include "rf/api/exports/graph/scripted_chart.h"
#include "vm/call.h"

#include <cstring>
#include <tuple>

namespace graphscript {

using Integer = int16_t;
using Long = int32_t;
using Text = const char16_t*;
using Value = RFGraphValue;
using Reference = RFHostValue*;

// An argument whose null has a meaning.
template <typename Argument>
struct Nullable {
    std::optional<Argument> value;
};
// A number together with the type that says what it is.
struct Typed {
    uint16_t type;
    Long number;
};
// Nothing when the next argument has another type.
struct FileType {
    std::optional<Long> number;
};

class Script : public ScriptedChart {
public:
    Script(RFCall& record, bool takesReports);

    template <typename Argument>
    Argument take() {
        return next(static_cast<Argument*>(nullptr));
    }
    bool hadNull() const { return m_hadNull; }

    // Stores the result of an exported getter, unless it has failed. Returns whether it succeeded.
    template <typename Found, typename Getter, typename... Arguments>
    int32_t fetch(Reference into, uint16_t type, Getter getter, Arguments... arguments) {
        Found found = {};
        if (getter(*this, arguments..., &found) < 0)
            return -1;
        *into = number(type, int32_t(found));
        return 1;
    }
    RFHostValue number(uint16_t type, int32_t value);

    VmCall call;

private:
    const RFHostValue* peek() const;
    Integer next(Integer*) { return Integer(take<Long>()); }
    Long next(Long*) { return take<Typed>().number; }
    Typed next(Typed*);
    Text next(Text*);
    Value next(Value*);
    Reference next(Reference*);
    FileType next(FileType*);

    template <typename Argument>
    std::optional<Argument> next(std::optional<Argument>*) {
        return peek() ? std::optional(take<Argument>()) : std::nullopt;
    }
    template <typename Argument>
    Nullable<Argument> next(Nullable<Argument>*) {
        if (peek() && !VmIsNull(*peek()))
            return {take<Argument>()};
        call.VmPopRefArg();
        return {};
    }

    bool m_hadNull = false;
};

struct Signature {
    bool takesReports = true;
    uint16_t result = RF_TYPE_INTEGER;
    int32_t failure = -1;
};

template <typename Body, typename Result, typename... Arguments>
void runBody(Script& script, const Signature& signature, Body& body, Result (Body::*)(Script&, Arguments...) const) {
    std::tuple<Script&, Arguments...> arguments{script, script.take<Arguments>()...};
    const bool runs = !script.hadNull() && script.exists();
    RFHostValue& result = script.call.record.result;
    if constexpr (std::is_same_v<Result, Text>)
        result = script.call.make(RFValueView::ofText(rfHostText(runs ? std::apply(body, arguments) : nullptr)));
    else if constexpr (std::is_same_v<Result, double>)
        result = script.call.make(RFValueView::ofNumber(runs ? std::apply(body, arguments) : signature.failure));
    else
        result = script.number(signature.result, runs ? std::apply(body, arguments) : signature.failure);
    if (script.hadNull())
        result.form |= RF_FORM_NULL;
}

template <typename Body>
int32_t run(RFCall* call, Body body, const Signature& signature = {}) noexcept {
    try {
        const RFExportedCall entered;
        if (!call)
            return rfRefuse(0, u"There is no call.");
        Script script(*call, signature.takesReports);
        runBody(script, signature, body, &Body::operator());
        return 1;
    } catch (...) {
        rfNoteException();
        return 0;
    }
}

// Sets the call's error when its context does not allow files.
bool mayUseFiles(RFCall*, std::u16string_view function);

} // namespace graphscript
