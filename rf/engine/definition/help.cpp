#include "rf/engine/definition/help.h"

#include "platform/desktop/desktop.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

namespace {

// What the help command asks for; anything else shows the file from its start.
constexpr int kByNumber = 1;
constexpr int kByKeyword = 2;

} // namespace

std::optional<RFHelpPage> rfHelpPage(const RFHelpSettings& settings, std::optional<std::u16string_view> topic) {
    // The name of a help window may follow.
    std::u16string_view file = ShrTrim(std::u16string_view(settings.file).substr(0, settings.file.find(u'>')));
    std::u16string lower = ShrLower(file);
    bool isWebPage = lower.ends_with(u".htm") || lower.ends_with(u".html");
    if (!isWebPage && !lower.ends_with(u".chm") && !lower.ends_with(u".hlp"))
        return std::nullopt;
    RFHelpPage page{.file = std::u16string(file), .section = {}};
    if (isWebPage && (settings.command == kByNumber || settings.command == kByKeyword))
        page.section = topic.value_or(settings.typeId);
    return page;
}

bool rfShowHelpTopic(const RFRowframe& report, std::optional<std::u16string_view> topic) {
    auto page = rfHelpPage(report.settings.help, topic);
    return page && cvOpenWithDesktop(page->file, page->section);
}
