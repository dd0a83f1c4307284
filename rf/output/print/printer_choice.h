// Which printer a report goes to, and how.
#pragma once

#include "platform/printers.h"

struct RFInstance;

// Nothing when the report's printer is not installed and no other one may take its place, or when there is none at all.
std::optional<CVPrinterSettings> rfPrinterSettings(const RFInstance& instance);
