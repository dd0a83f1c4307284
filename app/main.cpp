// The program: a host like any other. It uses the exported functions and adds nothing to them.
#include "app/consent.h"
#include "app/events.h"
#include "app/failures.h"
#include "app/file_types.h"
#include "app/files.h"
#include "app/named_files.h"
#include "app/options.h"
#include "app/piped_files.h"
#include "app/progress.h"
#include "app/report.h"
#include "app/rows/generate.h"
#include "app/rows/import.h"
#include "app/rows/json.h"
#include "app/rows/nested_changes.h"
#include "app/rows/passing.h"
#include "app/rows/row_source.h"
#include "app/rows/rows_text.h"
#include "app/signals.h"
#include "app/text.h"
#include "app/web_page.h"
#include "app/window/letter.h"
#include "app/window/row_buttons.h"
#include "app/window/shown_window.h"
#include "app/window/window_input.h"

#include <rowframe/dialogs.h>
#include <rowframe/files.h>
#include <rowframe/storage.h>

#include <algorithm>
#include <clocale>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <iostream>
#include <map>
#include <stdexcept>
#include <unistd.h>
#include <utility>

namespace {

constexpr char kBuild[] =
#include "build_name.inc"
    ;

// Whoever takes a later failure for one of the save would save the rows again.
bool areRowsSaved = false;

void saveRows(Report& report, const std::string& hint = {}) {
    const bool hasChanges = report.changeCount() > 0;
    report.update(hint);
    areRowsSaved |= hasChanges;
    if (hasChanges && isEndedBySignal())
        throw std::runtime_error("ended by a signal");
}

// Whoever reads a definition wants to see all that it would run. Gives a remark, if there were some.
std::string saveNamedDefinitions(const Report& report, const std::string& definition) {
    constexpr std::string_view kTitle = "The reports that the definition names\n";
    const std::string others = report.namedDefinitions();
    if (others.empty())
        return "";
    const std::string file = std::filesystem::path(definition).replace_extension(".reports.txt").string();
    if (std::filesystem::exists(file) && !readFile(file).starts_with(kTitle))
        throw std::runtime_error("could not write " + file + ": there is another file of that name");
    writeFile(file, std::string(kTitle) + others);
    return ", and the reports that it names into " + file;
}

// Nested reports can fail until the last page is written. The file that was there before then comes back.
class EarlierFile {
public:
    explicit EarlierFile(const std::string& file) {
        std::error_code isMissing;
        const std::filesystem::path path = std::filesystem::canonical(file, isMissing);
        if (isMissing || !std::filesystem::is_regular_file(path))
            return;
        const std::filesystem::path kept = path.string() + ".before";
        std::filesystem::create_hard_link(path, kept, isMissing); // fails beside a file of that name
        if (!isMissing)
            m_file = path, m_kept = kept;
    }
    ~EarlierFile() {
        std::error_code ignored;
        if (!m_kept.empty())
            std::filesystem::rename(m_kept, m_file, ignored);
        giveUp(); // nothing has taken its place, and then it still has both names
    }
    EarlierFile(const EarlierFile&) = delete;
    void giveUp() {
        std::error_code ignored;
        if (!m_kept.empty())
            std::filesystem::remove(std::exchange(m_kept, {}), ignored);
    }

private:
    std::filesystem::path m_file, m_kept;
};

std::filesystem::file_time_type timeOf(const std::string& file) {
    std::error_code isMissing;
    return std::filesystem::last_write_time(file, isMissing);
}

// Where the rows of a report file of -o are, and when this program saw it last.
struct RowsFile {
    std::string name;
    std::filesystem::file_time_type time;
};
std::map<std::string, RowsFile>& rowsFiles() {
    static std::map<std::string, RowsFile> files;
    return files;
}

// The file may have been open in two windows. What the other one has written stays, and this one takes a name beside.
std::string nameForRows(const std::string& file) {
    const auto known = rowsFiles().find(file);
    if (known == rowsFiles().end() || known->second.time == timeOf(known->second.name))
        return known == rowsFiles().end() ? file : known->second.name;
    const std::filesystem::path path = file;
    std::string beside;
    for (int number = 2; beside.empty() || std::filesystem::exists(beside); ++number)
        beside = path.parent_path() / (path.stem().string() + "-" + std::to_string(number) + path.extension().string());
    Progress::say("rowframe: warning: " + file + " was changed meanwhile, so these rows are in " + beside);
    return beside;
}

// Rows go out whole, into all but pages and workbooks. People hide a column, and mail the file.
void tellOfHiddenColumns(const Report& report, const Output& output) {
    constexpr int kAsSeen[] = {RF_SAVE_PDF, RF_SAVE_XLSX, RF_SAVE_XLSB, RF_SAVE_WMF, RF_SAVE_EMF, RF_SAVE_XSLFO};
    const bool hasRows = output.kind == Output::Kind::json ||
                         (output.kind == Output::Kind::saved && std::ranges::count(kAsSeen, output.saveAsType) == 0);
    if (const std::string hidden = hasRows ? report.hiddenColumns() : ""; !hidden.empty())
        Progress::say("rowframe: warning: " + output.file + " has " + hidden +
                      ", too, which the page hides: the select can leave it out.");
}

void save(Report& report, const Output& wanted, const Options& options) {
    const Output output{nameForRows(wanted.file), wanted.kind, wanted.saveAsType};
    const Progress progress("Writing " + output.file);
    std::optional<EarlierFile> earlier;
    if (report.hasNestedReports())
        earlier.emplace(output.file);
    std::string remark;
    switch (output.kind) {
    case Output::Kind::saved:
        report.saveAs(output.file, options.omitsHeadings ? output.saveAsType : -output.saveAsType);
        break;
    case Output::Kind::pictures:
        if (const int pages = report.savePictures(output.file); pages > 1)
            remark = " (" + std::to_string(pages) + " pages, a file each)";
        break;
    case Output::Kind::webPage:
        saveWebPage(report, output.file, std::filesystem::path(options.report).parent_path());
        break;
    case Output::Kind::json:
        saveJson(report, output.file);
        break;
    case Output::Kind::definition:
        writeFile(output.file, report.definition());
        remark = saveNamedDefinitions(report, output.file);
        break;
    }
    report.requireWhole();
    if (earlier)
        earlier->giveUp();
    if (isReportFile(output.file))
        rowsFiles()[wanted.file] = {output.file, timeOf(output.file)};
    sayWaitingErrors();
    tellOfHiddenColumns(report, output);
    Progress::sayDone("Wrote " + output.file + remark);
}

// In report files, while somebody still works: first the definition, as it is without what belongs to the window, then
// only the rows. If that fails, the last save will tell why.
enum class Kept { all, rows };
void keepWork(Report& report, const Options& options, Kept kept) {
    for (const Output& output : options.outputs)
        if (isReportFile(output.file)) {
            try { // the library calls this, and knows no exceptions of ours
                const std::string name = nameForRows(output.file);
                if (kept == Kept::all)
                    report.saveAs(name, -output.saveAsType);
                else
                    rfSaveData(toUtf16(name).c_str(), report.window());
                rowsFiles()[output.file] = {name, timeOf(name)};
            } catch (const std::exception&) {
            }
        }
}

// What the user names in the window, by the endings of -o, too.
void saveChosen(Report& report, const ChosenFile& chosen, const Options& options) {
    if (const auto output = outputBeyondDialog(chosen.name))
        save(report, *output, options);
    else
        report.saveAs(chosen.name, chosen.type, chosen.encoding);
}

Definition readDefinition(const std::string& file) {
    constexpr std::string_view kMark = "\ufeff"; // some editors begin every file with one
    std::string text = isReportFile(file) ? "" : inUtf8(readFile(file));
    if (text.starts_with("SQLite format 3"))
        throw std::runtime_error(file + " is a database: name it with --db, and a definition or a --select");
    if (toUtf8(toUtf16(text)) != text)
        Progress::say("rowframe: warning: " + file + " is not in UTF-8, so some of its letters are lost.");
    return {file, text.substr(text.starts_with(kMark) ? kMark.size() : 0)};
}

// What the call names: a definition, a file with its rows, or one that is made for a select. It is connected to the
// database, if there is one.
Report openReport(const Options& options, const Login& login) {
    if (options.select.empty()) {
        Report report(readDefinition(options.report), options.shows ? Report::Seen::inWindow : Report::Seen::never);
        if (!options.database.empty())
            report.connect(login);
        return report;
    }
    if (wantsRowsAlone(options))
        return rowsOfSelect(options, login);
    // A page is measured before it is made, and what comes first decides whether there is a display.
    if (options.shows)
        Report({"--show", "release 25; table(column=(type=long name=n dbname='n'))"}, Report::Seen::inWindow);
    return reportOfSelect(options, login);
}

void saveAll(Report& report, const Options& options) {
    // Web pages come last: they change settings that other files would keep.
    for (const bool isWebPage : {false, true})
        for (const Output& output : options.outputs)
            if ((output.kind == Output::Kind::webPage) == isWebPage)
                save(report, output, options);
}

// What is edited in the window belongs to the files, above all when the database did not take it.
void showBeforeSaving(Report& report, const Options& options, const std::string& warning, const std::string& sums) {
    const bool areKept = options.database.empty() && !options.outputs.empty();
    const bool keepsRows = areKept && std::ranges::any_of(options.outputs, isReportFile, &Output::file);
    if (keepsRows)
        keepWork(report, options, Kept::all);
    std::optional<RowButtons> buttons;
    if (!options.select.empty() || options.updates || keepsRows)
        buttons.emplace(report, !options.database.empty(), options.updates || keepsRows);
    Letter letter(report, options);
    windowInput().takeLetter = [&] { return letter.saveOrGiveUp(); };
    windowInput().saveLetter = [&] { return letter.save(); };
    windowInput().isLetterWithRows = [&] { return letter.isWithRows(); };
    windowInput().hasDatabase = !options.database.empty() || report.hasService();
    windowInput().mayUpdate = options.updates;
    windowInput().save = [&](const ChosenFile& chosen) {
        const RowButtons::Away away(buttons);
        saveChosen(report, chosen, options);
    };
    const auto asksNobody = [&] { return report.answerTo("rowframe.nouserprompt"); };
    if (keepsRows)
        events().keepWork = [&, usual = asksNobody()] {
            if (asksNobody() != usual) // a pasted block goes from row to row: its last step keeps all of it
                return false;
            keepWork(report, options, Kept::rows);
            return true;
        };
    if (keepsRows)
        windowInput().saveFile = [&] {
            const RowButtons::Away away(buttons);
            for (const Output& output : options.outputs)
                if (isReportFile(output.file))
                    save(report, output, options);
        };
    if (!warning.empty() || !sums.empty()) {
        // Without a title of the report's own, a message is an error.
        const bool isGoodNews = warning.empty() && report.answerTo("rowframe.message.title") == "?";
        if (isGoodNews)
            report.modify("rowframe.message.title='Imported Rows'");
        rfAskUser(report.window(), toUtf16(warning + (warning.empty() ? "" : "\n\n") + sums).c_str(), nullptr);
        if (isGoodNews)
            report.modify("rowframe.message.title=''");
    }
    try {
        showWindow(report, options.updates ? AtClosing::save : areKept ? AtClosing::keep : AtClosing::ask);
    } catch (const std::exception&) {
        buttons.reset();
        saveAll(report, options);
        throw;
    }
}

// A retrieve would throw away what a report file brings and nobody has saved. Gives what the database has refused.
std::string saveWorkOfFile(Report& report, const Options& options) {
    const int64_t changes = report.changeCount() + nestedChangeCount(report);
    if (changes == 0)
        return "";
    if (!options.updates)
        throw std::runtime_error(options.report + " has " + countedRows(changes, " changed") +
                                 " that nobody has saved: add --update to save them, or leave out --db to go on "
                                 "without it");
    requireWritable(options.report);
    const std::string refusal = report.saveChangesOf(options.report, options.kept);
    if (!refusal.empty() && !options.shows)
        throw std::runtime_error(refusal);
    areRowsSaved = !options.shows && options.imports.empty(); // or else there is more to save
    return refusal;
}

// A report file that newer rows are to replace may have the work of somebody who was away.
void requireNoWorkInOutputs(const Options& options) {
    for (const Output& output : options.outputs) {
        std::error_code error;
        if (!isReportFile(output.file) || !std::filesystem::exists(output.file, error) ||
            std::filesystem::equivalent(output.file, options.report, error))
            continue;
        int64_t changes = 0;
        try {
            const Report report({output.file, ""}, options.shows ? Report::Seen::inWindow : Report::Seen::never);
            changes = report.changeCount() + nestedChangeCount(report);
        } catch (const std::exception&) { // no report file
        }
        if (changes != 0)
            throw std::runtime_error(output.file + " has " + countedRows(changes, " changed") +
                                     " that nobody has saved: save them first by rowframe " + output.file +
                                     " --db ... --update, or write another file");
    }
}

void run(const Options& options) {
    nameWork({options.report});
    if (const char* const settings = std::getenv("ROWFRAME_SETTINGS"); settings && *settings)
        readFile(settings); // a job that names some is not to go on without them
    for (const std::string& file : options.settings)
        readFile(file);
    for (const Output& output : options.outputs)
        requireWritable(output.file);
    Login login = options.database.empty() ? Login() : readLogin(options.database);
    if (!options.updates)
        login.onlyRead();
    nameWork({options.report, login.databaseName()});
    agreeAsTold(options);
    Report report = openReport(options, login);
    if (options.shows || !options.imports.empty())
        refuseStrangeFiles(report);
    if (!options.database.empty() || isReportFile(options.report))
        requireNoWorkInOutputs(options);
    // The work belongs to the definition that is in the file, without the changes that follow.
    const bool mayBringWork =
        isReportFile(options.report) &&
        (mustRetrieve(report, options) || (report.isComposite() && !options.database.empty() && options.updates));
    std::string warning = mayBringWork ? saveWorkOfFile(report, options) : "";
    for (const Output& output : options.outputs)
        if (isReportFile(output.file))
            rowsFiles()[output.file] = {output.file, timeOf(output.file)};
    // Before the rows come: a change may be to the select.
    for (const std::string& change : options.changes)
        report.modify(change);
    if (options.updates && !options.select.empty() && (options.shows || !options.imports.empty()) &&
        report.answerTo("rowframe.table.updatetable") == "?") {
        const std::string why = "rows of this select cannot be saved. It must read one table, with its whole primary "
                                "key and without --group-by";
        if (!options.imports.empty())
            throw std::runtime_error("--update: " + why);
        Progress::say("rowframe: warning: " + why); // functions in it may still need --update
    }

    const bool mustCome =
        mustRetrieve(report, options) && warning.empty(); // else the file's rows are shown, to be mended
    PassedRows passed;
    const bool arePassedOn = mustCome && wantsRowsAlone(options) && passed.areTakenFrom(report, options);
    if (options.importsAlone())
        report.wantColumnsAlone(true);
    if (mustCome)
        report.retrieve(options.arguments, options.shows);
    report.requireWhole();
    if (arePassedOn) {
        passed.finish();
        sayWaitingErrors();
        return options.outputs.empty() ? void() : Progress::sayDone("Wrote " + options.outputs[0].file);
    }
    if (!options.shows && std::ranges::any_of(options.outputs, showsFields)) // who looks at it sees what is missing
        report.requireFields();
    std::string doubts, sums;
    const bool savesUnseen = options.updates && !options.imports.empty() && !options.shows;
    for (const std::string& file : options.imports) {
        nameWork({options.report, login.databaseName(), file});
        const ImportedRows rows = importRows(report, file, !options.omitsHeadings, savesUnseen || options.shows);
        if (!rows.known.empty() && savesUnseen)
            throw std::runtime_error("nothing is saved, for " + rows.known);
        for (const std::string& doubt : {rows.doubts, rows.known})
            doubts += doubt.empty() ? "" : "\n\n" + doubt;
        sums += rows.sums.empty() ? "" : "Sums of " + file + ":\n" + rows.sums + "\n";
    }
    nameWork({options.report, login.databaseName()});
    if (!sums.empty())
        Progress::sayDone(sums.substr(0, sums.size() - 1));
    if (savesUnseen) { // in a window, all can be seen and mended
        if (!doubts.empty())
            throw std::runtime_error(
                "nothing is saved, for some values may mean something else: the warnings say which, "
                "and what decides. With --show you see the rows before they are saved");
        saveRows(report, " docs/importing.md shows how to add the others."); // the output shows what the database has
    }
    if (!doubts.empty())
        warning += std::string(warning.empty() ? "" : "\n\n") +
                   "Some values may mean something else. Look at the rows before you save." + doubts;
    if (!options.sort.empty())
        report.sort(options.sort);
    if (const std::string own = report.answerTo("rowframe.table.filter"); !options.filter.empty())
        windowInput().filterBefore = own == "?" ? "" : own;
    if (!options.filter.empty() && report.filter(options.filter) && report.rowCount() == 0) // in their order
        Progress::say("rowframe: warning: no row fits --filter " + options.filter);

    if (options.shows)
        showBeforeSaving(report, options, warning, sums);

    for (const std::string& question : options.questions)
        std::cout << report.describe(question) << '\n';
    saveAll(report, options);
    if (options.printsRows()) {
        report.requireRows(options.report);
        std::cout << (isatty(STDOUT_FILENO) ? rowsInColumns : rowsWithTabs)(report.window(), !options.omitsHeadings);
    }
    const bool hasPlaceForRows = report.changeCount() > 0 || report.answerTo("rowframe.table.updatetable") != "?";
    if (options.updates && !options.shows && options.imports.empty() && !mayBringWork && hasPlaceForRows)
        saveRows(report);
}

} // namespace

int main(int count, char** words) {
    std::setlocale(LC_CTYPE, "C.UTF-8"); // tells how wide characters are on a terminal
    listenToLibrary();
    try {
        Options options = readOptions(count, words);
        const PipedFiles piped(options);
        if (options.wantsHelp)
            printHelp();
        else if (options.wantsVersion)
            std::cout << "rowframe " ROWFRAME_VERSION << kBuild << '\n';
        else
            run(options);
        piped.pass();
        sayWaitingErrors();
        requirePrinted();
        endBySignal();
        return 0;
    } catch (const std::exception& error) {
        constexpr int kSavedAllTheSame = 2;
        const bool isUncertain = rfGetFailureKind() == RF_FAILURE_UNCERTAIN;
        if (!areRowsSaved && !isUncertain)
            endBySignal();
        const std::string failure = sayFailure(error.what());
        if (areRowsSaved)
            Progress::say("rowframe: the rows are saved all the same: do not save them again");
        endBySignal();
        adviseOnServices();
        if (std::find(words, words + count, std::string_view("--show")) != words + count)
            tellWithoutTerminal(failure);
        return areRowsSaved ? kSavedAllTheSame : 1;
    }
}
