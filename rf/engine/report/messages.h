// The numbered texts that users and hosts get to read, and the one way to show them. The texts themselves stand in
// resources/messages.inc.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

struct RFInstance;

enum class RFMessage : int {
    none = 0,
#define RF_MESSAGE(number, name, text) name = number,
#define RF_MESSAGE_TEXT(number, text)
#include "resources/messages.inc"
};

// One of several texts that are counted from a named one.
constexpr RFMessage operator+(RFMessage first, int places) {
    return RFMessage(int(first) + places);
}

// What takes the place of a marker: a number for "%d" and "%ld", a text for "%s".
struct RFMessageArgument {
    template <std::integral Number>
    RFMessageArgument(Number number) : number(int64_t(number)) {}
    template <std::convertible_to<std::u16string_view> Text>
    RFMessageArgument(const Text& text) : text(text) {}

    int64_t number = 0;
    std::u16string_view text;
};

std::u16string rfFormatMessage(std::u16string_view pattern, std::initializer_list<RFMessageArgument> arguments);
std::u16string rfLoadMessageWith(RFMessage message, std::initializer_list<RFMessageArgument> arguments);

// The text with its markers filled in order. Number 1 is no text; a number without a text gives one that names it.
// "%d" shows 16 bits of its number, "%ld" 32.
template <typename... Arguments>
std::u16string rfLoadMessage(RFMessage message, const Arguments&... arguments) {
    return rfLoadMessageWith(message, {RFMessageArgument(arguments)...});
}

// Shows a text to the user, titled with the report's message title. A quiet report only keeps it for the host to ask.
// For a data store and without a user the text is logged, so a run without a display never waits. May run host code:
// the report can be gone afterwards.
void rfShowMessage(RFInstance& instance, std::u16string_view text, std::u16string_view otherTitle = {});
// False for a quiet report, a data store, and when nobody is there: dialogs count as cancelled then.
bool rfMayAskUser(const RFInstance& instance);

// Takes the place of the message box.
using RFMessageHandler = std::function<void(const RFInstance&, std::u16string_view title, std::u16string_view text)>;
// Gives back the handler so far.
RFMessageHandler rfSetMessageHandler(RFMessageHandler handler);
