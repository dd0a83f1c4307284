#pragma once

#include "rf/engine/definition/attributes/attributes.h"
#include "runtime/text/text.h"

#include <string>

// The numbers that a statement with these settings leaves out, each as its attribute table says that it counts then.
// Whoever writes or explains a definition goes by that.
inline std::string fallbacksBeside(const std::string& settings, const RFAttributeTable& table) {
    std::string fallbacks;
    table.forEachAttribute([&](std::u16string_view name, const RFAttribute& attribute) {
        const std::string setting = " " + ShrToUtf8(name) + "=";
        const bool isNumber = attribute.codec == &rfattribute::kProperty && attribute.kind == RFExprKind::longInteger;
        const bool isTold = attribute.fallbackText.empty() && attribute.fallback != INT32_MIN;
        if (isNumber && isTold && attribute.written && settings.find(setting) == std::string::npos)
            fallbacks += setting + "\"" + std::to_string(attribute.fallback) + "\"";
    });
    return fallbacks;
}
