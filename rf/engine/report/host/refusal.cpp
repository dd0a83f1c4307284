/*
 * Makes a refusal's words the last message before the host's event runs, and puts the earlier
 * message back if the answer settles the matter.
 */
#include "rf/engine/report/host/refusal.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/reason.h"

#include <utility>

int32_t rfAskAboutRefusal(RFRowframe& report, const std::u16string& words,
                          std::initializer_list<RFEventArgument> arguments) {
    constexpr int32_t kTakeAnyway = 2, kDropText = 3;
    const std::u16string before = std::exchange(report.instance.lastMessage, words);
    ShrNoteFailure(words, ShrFailureKind::rule);
    const int32_t answer = report.FireEvent(RFEventCode::itemRefused, arguments);
    // If the event has set another message meanwhile, that one stays.
    if ((answer == kTakeAnyway || answer == kDropText) && report.instance.lastMessage == words)
        report.instance.lastMessage = before;
    return answer;
}
