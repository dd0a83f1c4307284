// Generating, and what tests ask of the text.
#pragma once

#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/report/rowframe.h"
#include "rf/gen/generate.h"
#include "runtime/text/text.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

// Couples the text of a definition with the instance made from it, which is built at the first
// call of compiled().
struct Generated {
    Generated(const RFGenerated& result)
        : text(ShrToUtf8(result.syntax.value_or(u""))), error(ShrToUtf8(result.error)) {}

    // Compiles once and keeps the instance, so what a test changes in it stays for later calls.
    RFInstance& compiled() {
        std::u16string message;
        if (!instance)
            instance = rfCompile(ShrFromUtf8(text), message);
        if (!instance)
            throw std::runtime_error(error + ShrToUtf8(message) + "\n" + text);
        return *instance;
    }
    std::string answer(const std::string& request) {
        return ShrToUtf8(rfInstanceDescribe(compiled(), ShrFromUtf8(request)));
    }
    // The answer has to begin with a number: std::stoi throws for "?" or "!".
    int number(const std::string& request) { return std::stoi(answer(request)); }

    std::string text, error;
    std::unique_ptr<RFInstance> instance;
};
