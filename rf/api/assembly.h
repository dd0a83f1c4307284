// Connects the parts of the library: the tables through which other rooms add functions, objects and answers to the
// engine.
#pragma once

#include "rf/engine/definition/compiler.h"

const RFExtensions& rfExtensions();

// A report that can do everything that the library can.
inline std::unique_ptr<RFInstance> rfCompile(std::u16string_view text, std::u16string& error,
                                             VmContext* host = nullptr) {
    return rfCompile(rfExtensions(), text, error, host);
}
