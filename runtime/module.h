// A module that a feature cannot do without. When it is missing, the log names its file.
#pragma once

#include "platform/process/module.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

class ShrModule : public CVModule {
public:
    explicit ShrModule(std::string_view name) : CVModule(name) {
        if (!failure().empty())
            ShrLog(ShrLogSeverity::error, u"A module cannot be loaded: " + ShrFromUtf8(failure()));
    }
};
