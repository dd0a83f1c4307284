// The host is asked about a text that the report refuses.
#pragma once

#include "rf/engine/report/host/events.h"

#include <initializer_list>
#include <string>

class RFRowframe;

// What users are told when the host refuses a value: it says so while it is asked.
struct RFHostsReason {
    std::u16string words;
};

// Raises the event, and has the words ready for a host that tells its users itself. They stay the report's last message
// unless the host takes the text, or drops it. Gives the host's answer.
int32_t rfAskAboutRefusal(RFRowframe&, const std::u16string& words, std::initializer_list<RFEventArgument> arguments);
