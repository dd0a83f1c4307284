#include "rf/control/dialogs/file_dialogs.h"

#include "include/rowframe/files.h"
#include "platform/dialogs/file_box.h"
#include "platform/dialogs/user.h"
#include "rf/engine/definition/help.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/output/saveas/facade.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cerrno>

namespace {

// The names of a list's entries stand in messages; here are their types, below 0 with headings.
struct TypeList {
    std::vector<RFMessage> messages;
    std::vector<int> types;
};

TypeList listFor(RFSaveAsChoice choice) {
    switch (choice) {
    case RFSaveAsChoice::common:
        return {{RFMessage::commonSaveTypes}, {3, -3, 21, 20, -20, 14, 19, 12, 10, 2, -2, 17}};
    case RFSaveAsChoice::data:
        return {{RFMessage::dataSaveTypes}, {2, -2, 3, -3, 20, -20, 22, -22, 23, -23, 19, 10, 17}};
    case RFSaveAsChoice::withHeadings:
        return {{RFMessage::saveTypesWithHeadings}, {-3, -1, -15, -20, -2, -22, -23}};
    case RFSaveAsChoice::all:
        break;
    }
    return {{RFMessage::saveTypes1, RFMessage::saveTypes2, RFMessage::saveTypes3, RFMessage::saveTypes4,
             RFMessage::saveTypes5},
            {3, -3, 8, 9,  7, 21, 1, -1, 15, -15, 20, -20, 14,  19, 12, 10,
             4, -4, 2, -2, 5, -5, 6, -6, 13, 17,  18, 22,  -22, 23, -23}};
}

int startOf(const TypeList& list, int type) {
    for (int wanted : {type, -type, -RF_SAVE_TEXT})
        if (const auto found = std::ranges::find(list.types, wanted); found != list.types.end())
            return int(found - list.types.begin());
    return 0;
}

bool hasEncoding(const RFInstance& instance, int type) {
    return rfSaveAsType(instance, RFSaveAsFormat(std::abs(type)))->rules.has(RFSaveAsRule::asksEncoding);
}

struct Encoding {
    std::u16string_view name;
    ShrEncoding encoding;
};
constexpr Encoding kEncodings[] = {{u"ANSI/DBCS", ShrEncoding::codePage},
                                   {u"Unicode LE", ShrEncoding::utf16LowFirst},
                                   {u"Unicode BE", ShrEncoding::utf16HighFirst},
                                   {u"UTF8", ShrEncoding::utf8}};
constexpr int kUsualEncoding = 1, kEncodingForEverybody = 3;

// The entry for a typed ending that is not the chosen type's: if it can be, with headings or without them as that one.
// The newest of several forms stands last.
int entryForEnding(const TypeList& list, const std::vector<CVFileType>& entries, const CVFileAnswer& answer) {
    const auto isNamed = [&](int entry) {
        const std::u16string_view file = answer.file,
                                  ending = std::u16string_view(entries[size_t(entry)].pattern).substr(1);
        const auto hasEnding = [file](std::u16string_view wanted) {
            return file.size() > wanted.size() &&
                   ShrEqualsIgnoringCase(file.substr(file.size() - wanted.size()), wanted);
        };
        return hasEnding(ending) || (ending == u".htm" && hasEnding(u".html"));
    };
    const auto hasHeadings = [&](int entry) { return list.types.at(size_t(entry)) < 0; };
    if (isNamed(answer.type))
        return answer.type;
    for (const bool mustMatch : {true, false})
        for (int entry = int(entries.size()) - 1; entry >= 0; --entry)
            if (isNamed(entry) && (!mustMatch || hasHeadings(entry) == hasHeadings(answer.type)))
                return entry;
    return answer.type;
}

std::function<void()> helpOn(RFInstance& instance, std::u16string RFHelpSettings::*topic) {
    if (instance.rowframe->settings.help.file.empty())
        return {};
    return [&instance, topic] {
        if (!instance.hasEnded())
            rfShowHelpTopic(*instance.rowframe, instance.rowframe->settings.help.*topic);
    };
}

} // namespace

bool rfSaveRowsAsDialog(RFInstance& instance, RFSaveAsInfo& info) {
    if (!rfMayAskUser(instance))
        return false;
    const TypeList list = listFor(info.choice);
    std::u16string names;
    for (RFMessage message : list.messages)
        names += rfLoadMessage(message);
    CVFileQuestion question{.isSaving = true,
                            .types = cvFileTypes(names, u'|'),
                            .start = {info.file, startOf(list, info.type()), kUsualEncoding},
                            .choiceLabel = u"&Encoding:",
                            .help = helpOn(instance, &RFHelpSettings::saveAs)};
    for (size_t i = 0; i < question.types.size(); ++i)
        question.types[i].hasChoice = hasEncoding(instance, list.types.at(i));
    for (const auto& [name, encoding] : kEncodings) {
        if (encoding == info.encoding)
            question.start.choice = int(question.choices.size());
        question.choices.emplace_back(name);
    }
    if (instance.states.of<RFFormHabits>().areOn) // what other programs open right away
        question.start.choice = kEncodingForEverybody;

    const std::optional<CVFileAnswer> answer = cvAskForFile(question);
    if (!answer)
        return false;
    // Who chose a type wants that, whatever the file is called.
    const int entry =
        answer->type == question.start.type ? entryForEnding(list, question.types, *answer) : answer->type;
    const int type = list.types.at(size_t(entry));
    const int choice = answer->choice < 0 ? question.start.choice : answer->choice;
    const ShrEncoding encoding = hasEncoding(instance, type) ? kEncodings[choice].encoding : ShrEncoding::none;
    info = RFSaveAsInfo::of(answer->file, type, int(encoding));
    return true;
}

std::optional<std::u16string> rfImportDialog(RFInstance& instance) {
    if (!rfMayAskUser(instance))
        return std::nullopt;
    const bool isShell = ShrEqualsIgnoringCase(ShrFromUtf8(program_invocation_short_name), u"cvshell.exe");
    const std::optional<CVFileAnswer> answer = cvAskForFile(
        {.title = rfLoadMessage(RFMessage::importTitle),
         .types = cvFileTypes(rfLoadMessage(isShell ? RFMessage::importTypesOfShell : RFMessage::importTypes), u'\t'),
         .help = helpOn(instance, &RFHelpSettings::importFile)});
    return answer ? std::optional(answer->file) : std::nullopt;
}

bool rfAskToGoOn(RFInstance& instance, std::u16string_view question) {
    return rfMayAskUser(instance) &&
           cvAskYesOrNo(instance.messageTitle.empty() ? rfLoadMessage(RFMessage::errorTitle) : instance.messageTitle,
                        question);
}
