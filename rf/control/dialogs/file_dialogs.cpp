/*
 * Asks the user for a file to save rows to or to import from, and whether to go on after a
 * problem. For saving, the caller's choice selects the formats, which become a list of entries
 * with a signed type each, and the user's answer is turned back into a type and an encoding. Each
 * function first makes sure that a user may be asked, and otherwise answers as if the user had
 * declined. The caller's save information is replaced only after an answer.
 */
#include "rf/control/dialogs/file_dialogs.h"

#include "include/rowframe/files.h"
#include "platform/dialogs/file_box.h"
#include "platform/dialogs/user.h"
#include "rf/engine/definition/help.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/saveas/facade.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cerrno>

namespace {

// What users choose from, and the type of each entry: below 0 with headings.
struct TypeList {
    // Both vectors grow together in add, so an index into one is valid in the other. The dialog
    // answers with such an index.
    std::vector<CVFileType> entries;
    std::vector<int> types;

    void add(const RFSaveAsType& type, bool hasHeadings) {
        // An ending ".csv" becomes the pattern "*.csv", from which entryForEnding later takes the
        // ending again by dropping the star.
        entries.push_back({std::u16string(type.name) + (hasHeadings ? u" with headers" : u""),
                           u"*" + std::u16string(type.ending), type.rules.has(RFSaveAsRule::asksEncoding)});
        types.push_back(hasHeadings ? -type.format : type.format);
    }
};

// The file types of the list. Without a short list, all that have a name.
std::vector<int> typesFor(const RFInstance& instance, RFSaveAsChoice choice) {
    switch (choice) {
    case RFSaveAsChoice::common:
        return {RF_SAVE_CSV,    RF_SAVE_EMF, RF_SAVE_BIFF8, RF_SAVE_HTML_TABLE, RF_SAVE_PDF,
                RF_SAVE_REPORT, RF_SAVE_SQL, RF_SAVE_TEXT,  RF_SAVE_XML};
    case RFSaveAsChoice::data:
        return {RF_SAVE_TEXT, RF_SAVE_CSV, RF_SAVE_BIFF8, RF_SAVE_XLSX,
                RF_SAVE_XLSB, RF_SAVE_PDF, RF_SAVE_SQL,   RF_SAVE_XML};
    case RFSaveAsChoice::withHeadings:
        return {RF_SAVE_CSV, RF_SAVE_BIFF2, RF_SAVE_BIFF5, RF_SAVE_BIFF8, RF_SAVE_TEXT, RF_SAVE_XLSX, RF_SAVE_XLSB};
    case RFSaveAsChoice::all:
        break;
    }
    std::vector<int> types;
    // Formats without a name cannot be shown to the user and are left out.
    for (const RFSaveAsType& type : instance.extensions.saveAsTypes)
        if (!type.name.empty())
            types.push_back(type.format);
    return types;
}

TypeList listFor(const RFInstance& instance, RFSaveAsChoice choice) {
    TypeList list;
    for (const int format : typesFor(instance, choice)) {
        // The formats named in typesFor must be known to the instance, as the result is used
        // directly.
        const RFSaveAsType& type = *rfSaveAsType(instance, format);
        // A list of types with headings has only those entries, so a format that cannot have
        // headings drops out. In the other lists the plain entry comes first and the one with
        // headers follows.
        if (choice != RFSaveAsChoice::withHeadings)
            list.add(type, false);
        if (type.rules.has(RFSaveAsRule::hasHeadings))
            list.add(type, true);
    }
    return list;
}

int startOf(const TypeList& list, int type) {
    // If the type itself is not listed, its counterpart with or without headings is tried, then
    // text with headings. If none is there, the list starts at its first entry.
    for (int wanted : {type, -type, -RF_SAVE_TEXT})
        if (const auto found = std::ranges::find(list.types, wanted); found != list.types.end())
            return int(found - list.types.begin());
    return 0;
}

struct Encoding {
    std::u16string_view name;
    ShrEncoding encoding;
};
// The position in this table is also the position in the dialog's choice, and the two constants
// below point into it: 1 is Unicode LE and 3 is UTF8. A new row in between would shift them.
constexpr Encoding kEncodings[] = {{u"ANSI/DBCS", ShrEncoding::codePage},
                                   {u"Unicode LE", ShrEncoding::utf16LowFirst},
                                   {u"Unicode BE", ShrEncoding::utf16HighFirst},
                                   {u"UTF8", ShrEncoding::utf8}};
constexpr int kUsualEncoding = 1, kEncodingForEverybody = 3;

// The entry for the ending of a typed file name, if that is not the ending of the chosen type. It keeps the choice
// about headings if possible. Of several formats with the same ending it is the newest, which stands last.
int entryForEnding(const TypeList& list, const CVFileAnswer& answer) {
    const auto isNamed = [&](int entry) {
        const std::u16string_view file = answer.file,
                                  ending = std::u16string_view(list.entries[size_t(entry)].pattern).substr(1);
        const auto hasEnding = [file](std::u16string_view wanted) {
            return file.size() > wanted.size() &&
                   ShrEqualsIgnoringCase(file.substr(file.size() - wanted.size()), wanted);
        };
        // The pattern names only ".htm", but a typed ".html" means the same type.
        return hasEnding(ending) || (ending == u".htm" && hasEnding(u".html"));
    };
    const auto hasHeadings = [&](int entry) { return list.types.at(size_t(entry)) < 0; };
    // The chosen type wins if the ending fits it, even if a later entry has the same ending.
    if (isNamed(answer.type))
        return answer.type;
    // The first round accepts only entries that agree with the chosen type about headings, the
    // second takes any with the ending. With "CSV with headers" chosen, "a.xlsx" finds the XLSX
    // entry with headers if it is listed. An unknown ending leaves the choice as it is.
    for (const bool mustMatch : {true, false})
        for (int entry = int(list.entries.size()) - 1; entry >= 0; --entry)
            if (isNamed(entry) && (!mustMatch || hasHeadings(entry) == hasHeadings(answer.type)))
                return entry;
    return answer.type;
}

std::function<void()> helpOn(RFInstance& instance, std::u16string RFHelpSettings::*topic) {
    // Without a help file the function stays empty, so there is nothing to call for help.
    if (instance.report->settings.help.file.empty())
        return {};
    return [&instance, topic] {
        // The report can end while the dialog is open, and its settings must not be read after
        // that.
        if (!instance.hasEnded())
            rfShowHelpTopic(*instance.report, instance.report->settings.help.*topic);
    };
}

} // namespace

bool rfSaveRowsAsDialog(RFInstance& instance, RFSaveAsInfo& info) {
    if (!rfMayAskUser(instance))
        return false;
    const TypeList list = listFor(instance, info.choice);
    CVFileQuestion question{.isSaving = true,
                            .types = list.entries,
                            .start = {info.file, startOf(list, info.type()), kUsualEncoding},
                            .choiceLabel = u"&Encoding:",
                            .help = helpOn(instance, &RFHelpSettings::saveAs)};
    for (const auto& [name, encoding] : kEncodings) {
        // The size before the entry is added is its index. An encoding that is not in the table
        // leaves the start at the usual one.
        if (encoding == info.encoding)
            question.start.choice = int(question.choices.size());
        question.choices.emplace_back(name);
    }
    // This must come after the loop, since it overrides the encoding that the caller's information
    // asked for.
    if (rfFormHabits(instance).filesAreForOthers()) // an encoding that other programs recognise
        question.start.choice = kEncodingForEverybody;

    const std::optional<CVFileAnswer> answer = cvAskForFile(question);
    if (!answer)
        return false;
    // A type that the user has chosen counts, whatever the ending of the file.
    const int entry = answer->type == question.start.type ? entryForEnding(list, *answer) : answer->type;
    const int type = list.types.at(size_t(entry));
    // Below 0 the dialog has given no choice of encoding, so the one it started with counts.
    const int choice = answer->choice < 0 ? question.start.choice : answer->choice;
    // Types that do not ask for an encoding get none, whatever the dialog's choice says.
    const ShrEncoding encoding =
        list.entries[size_t(entry)].hasChoice ? kEncodings[choice].encoding : ShrEncoding::none;
    // The type keeps its sign here, so the wish for headings travels on with the format.
    info = RFSaveAsInfo::of(answer->file, type, int(encoding));
    return true;
}

std::optional<std::u16string> rfImportDialog(RFInstance& instance) {
    if (!rfMayAskUser(instance))
        return std::nullopt;
    // The name of the running program, compared without regard to case, decides which file types
    // are offered. The message holds them separated by tabs.
    const bool isShell = ShrEqualsIgnoringCase(ShrFromUtf8(program_invocation_short_name), u"cvshell.exe");
    const std::optional<CVFileAnswer> answer = cvAskForFile(
        {.title = rfLoadMessage(RFMessage::importTitle),
         .types = cvFileTypes(rfLoadMessage(isShell ? RFMessage::importTypesOfShell : RFMessage::importTypes), u'\t'),
         .help = helpOn(instance, &RFHelpSettings::importFile)});
    return answer ? std::optional(answer->file) : std::nullopt;
}

bool rfAskToGoOn(RFInstance& instance, std::u16string_view question) {
    // If no user may be asked, the answer is no. An instance without a title of its own uses the
    // general error title.
    return rfMayAskUser(instance) &&
           cvAskYesOrNo(instance.messageTitle.empty() ? rfLoadMessage(RFMessage::errorTitle) : instance.messageTitle,
                        question);
}
