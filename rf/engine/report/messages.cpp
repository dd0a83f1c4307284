/*
 * Finds numbered texts in a table, fills in their markers and brings messages to the user.
 * rfLoadMessageWith searches the table and leaves the markers to rfFormatMessage. rfShowMessage
 * notes the text in the report and, unless that is quiet, passes it to show(), which picks the
 * handler, the message box or the log. There is one handler for all reports, guarded by a mutex.
 */
#include "rf/engine/report/messages.h"

#include "platform/dialogs/user.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/report_name.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/transaction.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <iterator>
#include <mutex>

namespace {

struct Message {
    int number;
    std::u16string_view text;
};

constexpr Message kMessages[] = {
#define RF_MESSAGE(number, name, text) {number, text},
#define RF_MESSAGE_TEXT(number, text) {number, text},
#include "resources/messages.inc"
};
// With less_equal two equal neighbours count as unsorted, so a number that stands twice stops the
// build. The binary search in rfLoadMessageWith relies on this order.
static_assert(std::ranges::is_sorted(kMessages, std::ranges::less_equal(), &Message::number),
              "every number stands once, in order");

constexpr int kNoMessage = 1;

std::mutex handlerMutex;
RFMessageHandler theHandler;

RFMessageHandler currentHandler() {
    // Held just while the handler is copied. It is called without the lock, so it may set another
    // handler itself.
    std::lock_guard lock(handlerMutex);
    return theHandler;
}

} // namespace

std::u16string rfFormatMessage(std::u16string_view pattern, std::initializer_list<RFMessageArgument> arguments) {
    std::u16string text;
    auto argument = arguments.begin();
    // When the arguments run out, "%s" gives nothing and "%d" gives 0; arguments left over are
    // ignored.
    auto next = [&] { return argument == arguments.end() ? RFMessageArgument(u"") : *argument++; };
    while (!pattern.empty()) {
        size_t length = 1;
        if (pattern.starts_with(u"%s")) {
            length = 2;
            text += next().text;
        } else if (pattern.starts_with(u"%d") || pattern.starts_with(u"%ld")) {
            length = pattern[1] == u'd' ? 2 : 3;
            text += ShrIntegerText(int32_t(next().number));
        } else {
            // Any other sequence stays as it is; its second character begins no marker.
            length = pattern[0] == u'%' ? std::min<size_t>(2, pattern.size()) : 1;
            // "%%d" comes out unchanged: the two percent signs go together, then the "d" alone. A
            // percent sign at the very end goes by itself.
            text += pattern.substr(0, length);
        }
        pattern.remove_prefix(length);
    }
    return text;
}

// "orders, shop at db.example: ". A log has the words of many reports and databases.
static std::u16string originOf(const RFInstance& instance) {
    const auto* const named = instance.states.find<RFReportName>();
    const RFTable* const table = instance.report ? instance.report->table.get() : nullptr;
    // The report's own name comes first, then the table it updates; without either the name stays
    // empty.
    const std::u16string name = named ? named->text : table ? table->updateTable : u"";
    const RFTableConnection* const connection = table ? &table->connection : nullptr;
    const std::u16string place = !connection               ? u""
                                 : connection->transaction ? connection->transaction->login.place()
                                                           : connection->login.place();
    const std::u16string origin = name + (name.empty() || place.empty() ? u"" : u", ") + place;
    return origin.empty() ? origin : origin + u": ";
}

static void show(const RFInstance& instance, std::u16string_view text, std::u16string_view otherTitle) {
    std::u16string title = instance.messageTitle.empty() ? rfLoadMessage(RFMessage::errorTitle) : instance.messageTitle;
    if (!otherTitle.empty())
        title = otherTitle;
    // A data store passes by the handler and the message box and goes to the log, as does a text
    // for which the box returns false.
    if (RFMessageHandler handler = currentHandler(); handler && !instance.isDataStore)
        handler(instance, title, text);
    else if (instance.isDataStore || !cvShowMessageBox(title, text))
        ShrLog(ShrLogSeverity::error,
               originOf(instance) + title + (title.ends_with(u':') ? u" " : u": ") + std::u16string(text));
}

std::u16string rfLoadMessageWith(RFMessage message, std::initializer_list<RFMessageArgument> arguments) {
    const int number = int(message);
    if (number == kNoMessage)
        return {};
    const Message* found = std::ranges::lower_bound(kMessages, number, {}, &Message::number);
    // The search stops at the first number that is not smaller: looking for 5 among 3 and 7 finds
    // 7, so the number must be compared again.
    if (found == std::end(kMessages) || found->number != number)
        return u"Message " + ShrIntegerText(number) + u" not in resource file.";
    return rfFormatMessage(found->text, arguments);
}

void rfShowMessage(RFInstance& instance, std::u16string_view text, std::u16string_view otherTitle) {
    instance.lastMessage = text;
    // Copied before show() runs host code, which can end the report and with it the characters
    // that the view may point to. For the same reason the instance is not touched after show().
    const std::u16string reason(text);
    if (!instance.isQuiet && !text.empty())
        show(instance, text, otherTitle);
    ShrNoteReason(reason);
}

bool rfMayAskUser(const RFInstance& instance) {
    return !instance.isQuiet && !instance.isDataStore && cvIsUserPresent();
}

RFMessageHandler rfSetMessageHandler(RFMessageHandler handler) {
    std::lock_guard lock(handlerMutex);
    // The former handler goes back to the caller, who can put it in place again later.
    return std::exchange(theHandler, std::move(handler));
}
