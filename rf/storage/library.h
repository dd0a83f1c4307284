// Reports by name. A library is a platform-independent storage with one stream for each entry, or, for reading, a
// folder: NAME.srf is its entry then. Names of entries ignore case.
#pragma once

#include "rf/engine/common/instance.h"

#include <memory>
#include <span>
#include <string>

// From the first library that holds the name. Null when none does, or when that entry is damaged.
std::unique_ptr<RFInstance> rfLibraryLoadReport(const RFExtensions&, std::span<const std::u16string> libraries,
                                                std::u16string_view entry, VmContext* host);

// A report that another one names: out of that one's report file, else from its libraries, which it inherits.
std::unique_ptr<RFInstance> rfLoadNamedReport(const RFInstance& parent, std::u16string_view name);
