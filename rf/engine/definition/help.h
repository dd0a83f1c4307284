// The host's help, as the report's settings name it.
#pragma once

#include "rf/engine/definition/settings/report_settings.h"

#include <optional>
#include <string>
#include <string_view>

class RFRowframe;

struct RFHelpPage {
    std::u16string file;
    std::u16string section; // of a web page
};
// Nothing without a help file, or when the file is neither a web page nor a help file: otherwise a definition could
// name any program, and the report would start it.
std::optional<RFHelpPage> rfHelpPage(const RFHelpSettings& settings, std::optional<std::u16string_view> topic);

// Without a topic, the report's own. False when no help could be shown.
bool rfShowHelpTopic(const RFRowframe& report, std::optional<std::u16string_view> topic = std::nullopt);
