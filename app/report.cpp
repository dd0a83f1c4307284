/*
 * Opens a report, compiled from a definition or loaded from a .kvr file, and runs it through the
 * rowframe library: it connects, retrieves, filters, sorts, saves changes and writes files.
 * Failures that the library tells by null or a negative number mostly become exceptions, whose
 * text draws on rfGetFailure() and on the database errors in events(). That object is shared
 * state, so retrieving and updating clear the errors or counts that they are going to read.
 * connect(), passRowsTo() and passRowsOn() only prepare, and have to come before retrieve().
 */
#include "app/report.h"

#include "app/codes.h"
#include "app/events.h"
#include "app/failures.h"
#include "app/file_types.h"
#include "app/files.h"
#include "app/progress.h"
#include "app/rows/nested_changes.h"
#include "app/signals.h"
#include "app/text.h"

#include <rowframe/dialogs.h>
#include <rowframe/editing.h>
#include <rowframe/files.h>
#include <rowframe/generate.h>
#include <rowframe/interfaces.h>
#include <rowframe/services.h>
#include <rowframe/storage.h>

#include <bit>
#include <cctype>
#include <filesystem>
#include <sstream>
#include <stdexcept>
#include <strings.h>
#include <sys/stat.h>

namespace {

constexpr int kPictureResolution = 144;
constexpr size_t kErrorLength = 256;

// A file that was saved is another one than before. 0 when there is none.
ino_t identityOf(const std::string& file) {
    struct stat status {};
    return stat(file.c_str(), &status) == 0 ? status.st_ino : 0;
}

// An error of the database has precedence. The library's own reason is added only when no database
// error is recorded or waiting and there is a text to add.
std::string withReason(const std::string& what) {
    const std::string reason = toUtf8(rfGetFailure());
    const bool isTold = !events().databaseError.empty() || hasWaitingErrors() || reason.empty();
    return isTold ? withDatabaseError(what) : what + ": " + reason;
}

RFInstance* compileDefinition(const Definition& definition) {
    // rfCompile() gets this buffer for its error. When it returns null and the first character is
    // still 0, the definition counts as empty, and the message says so instead of asking
    // rfGetFailure().
    std::u16string error(kErrorLength, u'\0');
    RFInstance* instance = rfCompile(toUtf16(definition.text).c_str(), error.data(), nullptr);
    if (!instance)
        throw std::runtime_error(markedError(definition.name, definition.text,
                                             error[0] ? toUtf8(rfGetFailure()) : "the definition is empty"));
    return instance;
}

RFInstance* loadReportFile(const std::string& file) {
    RFInstance* instance = rfLoadFile(toUtf16(file).c_str(), nullptr);
    if (!instance) {
        readFile(file); // tells why, when it cannot even be read
        throw std::runtime_error(file + ": this is no report file, or a damaged one");
    }
    return instance;
}

// "Added 2 rows, changed 1 row"
std::string whatWasSaved() {
    std::string text;
    const auto tell = [&](const std::string& what, int64_t rows) {
        if (rows > 0)
            text += (text.empty() ? "" : ", ") + what + " " + countedRows(rows);
    };
    tell("added", events().addedRows);
    tell("changed", events().changedRows);
    tell("deleted", events().deletedRows);
    if (text.empty())
        return "Nothing was changed";
    text.front() = char(std::toupper(text.front()));
    return text;
}

} // namespace

bool isReportFile(const std::string& file) {
    return strcasecmp(std::filesystem::path(file).extension().c_str(), ".kvr") == 0;
}

// The private constructor has finished by the time this body runs, so an exception thrown here
// runs the destructor and frees the instance. A .kvr file is read in two steps: loadReportFile()
// gets the report, and rfLoadUnsavedData() its rows, which needs the window.
Report::Report(const Definition& definition, Seen seen)
    : Report(isReportFile(definition.name) ? loadReportFile(definition.name) : compileDefinition(definition),
             definition.name, seen) {
    if (hasWaitingErrors()) // the library goes on without a filter or an order that it does not understand
        throw std::runtime_error(definition.name + ": the rows would not be those that it asks for");
    if (isReportFile(definition.name) && rfLoadUnsavedData(toUtf16(definition.name).c_str(), m_window) < 0)
        throw std::runtime_error(definition.name + ": the rows in this file are damaged");
}

// m_instance owns the instance from the start, so it is freed also when no window can be made. The
// name is made absolute because a bare file name has an empty parent path, and the library needs
// the folder of the report.
Report::Report(RFInstance* made, const std::string& name, Seen seen) : m_instance(made, rfFree) {
    const std::u16string folder = toUtf16(std::filesystem::absolute(name).parent_path().string());
    const char16_t* const libraries[] = {folder.c_str()};
    rfSetLibrary(m_instance.get(), libraries, 1);
    listenTo(m_instance.get());
    const uint32_t style =
        seen == Seen::never ? RF_DATA_STORE : RF_HORIZONTAL_BAR | RF_VERTICAL_BAR | RF_LIVE_SCROLLING | RF_SPLIT_PANES;
    m_window = rfCreateWindowEx(RF_EX_FLAT_CONTROLS | RF_EX_FORM_HABITS, nullptr, nullptr, style, 0, 0, 0, 0, 0,
                                nullptr, nullptr, m_instance.get());
    if (m_window == 0)
        throw std::runtime_error(name + ": this report cannot be opened");
    constexpr uint32_t kStatements = 1u << 29; // each row would have to show its own
    rfSetEventFlags(m_window, ~0u, ~kStatements, nullptr);
}

// A report that has a procedure in the place of a select counts as well. "!" is also what
// answerTo() gives when the library returns null.
bool Report::hasSelect() const {
    const std::string select = answerTo("rowframe.table.select.attribute");
    return (select != "!" && select != "?") || answerTo("rowframe.table.procedure") != "!";
}

bool Report::isComposite() const {
    return answerTo("rowframe.processing") == kCompositeStyle;
}

void Report::requireRows(const std::string& what) const {
    if (isComposite())
        throw std::runtime_error(what +
                                 ": this report has no rows of its own. Save its nested reports one by one, or all "
                                 "of it as .pdf, .png or .xml");
}

bool Report::hasNestedReports() const {
    return answerTo("rowframe.nested") == "yes";
}

// Waiting errors count here only where something is missing because of them: in nested reports, in
// letters without a text and in a crosstab without rows. In other reports they pass without an
// exception.
void Report::requireWhole() const {
    if ((hasWaitingErrors() || !events().databaseError.empty()) && hasNestedReports())
        throw std::runtime_error(withDatabaseError("a nested report is incomplete"));
    if (hasWaitingErrors() && answerTo("rowframe.processing") == kLetterStyle &&
        answerTo("rowframe.detail.text").empty())
        throw std::runtime_error("the letters have no text");
    if (hasWaitingErrors() && answerTo("rowframe.processing") == kCrosstabStyle && rowCount() == 0)
        throw std::runtime_error("the crosstab is empty");
}

void Report::requireFields() const {
    // The text comes from the library, so rfStgFree() has to free it, also when the exception
    // leaves; the message is a copy made before that. Null means that there are no gaps.
    const std::unique_ptr<char16_t, void (*)(char16_t*)> gaps(rfGetGapsOnPages(m_window),
                                                              [](char16_t* text) { rfStgFree(0, text); });
    if (gaps)
        throw std::runtime_error(toUtf8(gaps.get()));
}

bool Report::hasService() const {
    return answerTo("rowframe.table.webservice") != "!";
}

void Report::connect(const Login& login) {
    if (!hasSelect() && !hasNestedReports())
        throw std::runtime_error("this report has no select, so it has no use for --db");
    endWorkBySignals(m_window);
    rfSetDBvendor(m_window, toUtf16(login.vendor).c_str());
    rfSetDBserver(m_window, toUtf16(login.server).c_str());
    rfSetDBdatabase(m_window, toUtf16(login.database).c_str());
    rfSetDBlogid(m_window, toUtf16(login.user).c_str());
    rfSetDBlogpass(m_window, toUtf16(login.password).c_str());
    rfSetDBparm(m_window, toUtf16(login.parameters).c_str());
}

std::vector<Report::Argument> Report::declaredArguments() const {
    std::vector<Argument> declared;
    // A line is a name, a tab and a second field: "day\tdate" gives {"day", "date"}. Without a tab
    // both fields are the whole line, because npos + 1 is 0. A line "?" ends the list, so that
    // answer alone gives an empty one.
    std::istringstream lines(answerTo("rowframe.table.arguments"));
    for (std::string line; std::getline(lines, line) && line != "?";)
        declared.push_back({line.substr(0, line.find('\t')), line.substr(line.find('\t') + 1)});
    return declared;
}

// Most programs read only points in a CSV, whatever the country. The library writes the region's sign.
static void writeNumbersFor(RFInstance* instance, const char16_t* country) {
    ICV_RF_SemanticFunctions* const methods = CreateSemanticFunctions();
    methods->slots->SetOutputLocale(methods, instance, country);
    methods->slots->Release(methods);
}

static int fieldsIn(int saveAsType) {
    return saveAsType == RF_SAVE_XLSX || saveAsType == RF_SAVE_XLSB ? RF_WITH_FIELDS : 0;
}

bool Report::passRowsTo(const Output& output, bool hasHeadings) {
    const int type = output.kind == Output::Kind::json ? int(RF_ROWS_AS_JSON) : output.saveAsType;
    // A type below 0 asks for a line of headings, as in saveAs(); fieldsIn() compares it without
    // the sign.
    if (rfPassRowsTo(instance(), toUtf16(output.file).c_str(), hasHeadings ? -type : type, RF_UTF8 | fieldsIn(type)) <
        0)
        return false;
    // This is no PointInNumbers, which would end with this call: the rows are written later, while
    // they are retrieved.
    if (type == RF_SAVE_CSV)
        writeNumbersFor(instance(), u"en-US");
    m_fileOfRows = output.file;
    return true;
}

bool Report::passRowsOn(TakeRows take) {
    // The library takes a plain function and a pointer. The callable therefore lies on the heap,
    // owned by m_takeRows, so that the pointer stays valid after this call, until the rows come.
    m_takeRows = std::make_unique<TakeRows>(std::move(take));
    const auto call = [](void* function, RFWindow rows) -> int32_t {
        return (*static_cast<TakeRows*>(function))(rows);
    };
    return rfPassRowsOn(instance(), call, m_takeRows.get()) >= 0;
}

// Whoever is asked for the arguments may type again what the database refuses, such as a day that may be two.
static bool retrievesFor(RFWindow window, const std::vector<const char16_t*>& arguments, bool asks) {
    // Goes on as long as the database refuses and the user answers with 1. It ends without rows
    // when nobody may be asked, when there is no database error, as after a closed dialog, or when
    // rfAskUser() gives another number.
    while (true) {
        events().databaseError.clear();
        if (rfRetrieveForUser(window, arguments.data(), int32_t(arguments.size())) >= 0)
            return true;
        const std::string& error = events().databaseError;
        if (!asks || error.empty() || rfAskUser(window, toUtf16(withWaitingErrors(error)).c_str(), nullptr) != 1)
            return false;
    }
}

void Report::wantColumnsAlone(bool areDeclared) {
    constexpr int kRowsThatTellTypes = 1000; // some columns have no type but that of their values
    rfSetMostRows(instance(), areDeclared ? 0 : kRowsThatTellTypes);
}

void Report::retrieve(const std::vector<std::string>& arguments, bool mayAsk) {
    const std::vector<Argument> declared = declaredArguments();
    std::string wanted = declared.empty() ? "this report takes no --arg" : "this report takes";
    for (const Argument& argument : declared)
        wanted += " --arg <" + argument.name + ">";
    const bool asks = mayAsk && arguments.empty() && !declared.empty();
    const bool areLeftOut = arguments.empty() && !declared.empty(); // a report file brings those of its rows
    // With two arguments declared, a single --arg throws here, while none at all is let through:
    // then a dialog may ask for them, or the rows of a report file bring them.
    if (declared.size() != arguments.size() && !areLeftOut)
        throw std::runtime_error(wanted);
    std::vector<std::u16string> texts;
    for (const std::string& argument : arguments)
        texts.push_back(toUtf16(argument));
    // Filled in a second loop, since push_back() may move the strings in texts, and a short string
    // holds its characters within itself: pointers taken in the first loop could dangle.
    std::vector<const char16_t*> pointers;
    for (const std::u16string& text : texts)
        pointers.push_back(text.c_str());

    const Progress progress("Retrieving");
    if (!retrievesFor(m_window, pointers, asks)) {
        if (m_takeRows)
            requirePrinted(); // it was ended because nobody takes its rows
        if (areLeftOut && !asks && events().databaseError.empty())
            throw std::runtime_error(wanted);
        // When the user may be asked, a refusal by the database leaves its text in databaseError.
        // If that is empty after the failure, the dialog was closed, and the message names the
        // options that would replace it.
        const bool isDialogClosed = asks && events().databaseError.empty();
        events().areErrorsKnown = isDialogClosed || rfGetFailureKind() == RF_FAILURE_CANCELLED;
        throw std::runtime_error(isDialogClosed ? "no arguments were given, so nothing was retrieved; " + wanted +
                                                      " in the place of the dialog"
                                                : withReason(m_fileOfRows.empty() || !events().databaseError.empty()
                                                                 ? "the rows could not be retrieved"
                                                                 : "could not write " + m_fileOfRows));
    }
    // Retrieving can succeed and still have been cut short by a signal, and a part must not pass
    // for the whole.
    if (isEndedBySignal())
        throw std::runtime_error("only a part of the rows has come");
}

std::string Report::updateSettled(const std::string& file, const std::string& kept) {
    // tries goes from 5 down to 0, so conflicts are settled at most five times, and a sixth failed
    // update throws. Failures of another kind throw at once. Without changes the loop does not
    // run, and the result is empty.
    for (int tries = 5; changeCount() > 0; --tries) { // others go on meanwhile
        try {
            return update();
        } catch (const std::exception& failure) {
            // Kind and text are kept before rfSaveData() is called, since what follows has to
            // judge the failure of the update and not that of a later call.
            const int kind = rfGetFailureKind();
            const std::string reason = failure.what();
            // Whoever opens the file next has been told of these rows, and saves them by setting the items once more.
            if (kind == RF_FAILURE_CONFLICT || kind == RF_FAILURE_RULE)
                rfSaveData(toUtf16(file).c_str(), m_window);
            if (kind == RF_FAILURE_CONFLICT && kept.empty())
                throw std::runtime_error(reason + " To settle that, add --keep mine, or --keep theirs.");
            if (kind != RF_FAILURE_CONFLICT || tries == 0)
                throw;
            rfSettleConflicts(m_window, kept == "mine");
        }
    }
    return "";
}

std::string Report::saveChangesOf(const std::string& file, const std::string& kept) {
    std::string refusal = updateSettled(file, kept);
    if (nestedChangeCount(*this) > 0) {
        // update() has used these counters for the report's own rows. Without the reset, those
        // would be told once more as rows of nested reports.
        events().addedRows = events().changedRows = events().deletedRows = 0;
        const std::string nestedRefusal = saveNestedChanges(*this);
        events().databaseError.clear(); // the refusal tells it, and the rows are whole
        Progress::sayDone("In nested reports: " + whatWasSaved());
        refusal += (refusal.empty() || nestedRefusal.empty() ? "" : " ") + nestedRefusal;
    }
    const int64_t refused = changeCount() + nestedChangeCount(*this); // in the file, refused deletions come back
    // Comes after both rounds, so that the file holds what is left of the report's own changes and
    // of the nested ones. When it fails, the database has its rows already, and the message has to
    // say so.
    if (rfSaveData(toUtf16(file).c_str(), m_window) < 0)
        throw std::runtime_error(withReason("the changes are saved, but " + file + " still has them as unsaved"));
    if (refused == 0)
        return refusal.empty() ? "" : refusal + " What could not be deleted is there again, and all else is saved.";
    return "not saved: " + countedRows(refused, " changed") + (refusal.empty() ? "" : ": " + refusal);
}

std::string Report::update(const std::string& hint) {
    const Progress progress("Saving changes");
    const int64_t count = changeCount();
    events().addedRows = events().changedRows = events().deletedRows = 0;
    const int result = rfUpdate(m_window);
    if (result == RF_SERVICE_FAILED) { // it has taken them one by one
        // With 5 changes before and 3 still counted now, 2 are saved, and the message speaks of
        // the first 2 of 5.
        const int64_t saved = count - changeCount();
        throw std::runtime_error(withDatabaseError(saved == 0
                                                       ? "none of " + countedRows(count) + " could be saved"
                                                       : "only the first " + std::to_string(saved) + " of " +
                                                             countedRows(count) + " are saved: send the others alone"));
    }
    if (result < 0)
        throw std::runtime_error(toUtf8(rfGetFailure()) + (rfGetFailureKind() == RF_FAILURE_DUPLICATE ? hint : ""));
    // After a success this text is no error but tells what was left out. updateSettled() hands it
    // on, and saveChangesOf() puts it into its own result.
    const std::string leftOut = toUtf8(rfGetFailure());
    Progress::sayDone(whatWasSaved());
    return leftOut;
}

int64_t changeCountOf(RFWindow window) {
    return rfSendMessage(window, RFM_MODIFIEDCOUNT, 0, 0) + rfSendMessage(window, RFM_DELETEDCOUNT, 0, 0);
}

std::string answerTo(RFWindow window, const std::string& request) {
    char16_t* answer = rfDescribe(window, toUtf16(request).c_str());
    const std::string text = answer ? toUtf8(answer) : "!";
    rfStgFree(window, answer);
    return text;
}

std::string Report::describe(const std::string& request) const {
    // For a title "Sales!" the second question gives the title with the units behind it. That no
    // longer ends in "!", so the first answer stands.
    const std::string answer = answerTo(request);
    // A text may end in "!" as well; only behind a failure nothing more is answered.
    if (answer == "!" || (answer.ends_with('!') && answerTo(request + " rowframe.units").ends_with('!')))
        throw std::runtime_error("the report has no answer to " + request + ": " + toUtf8(rfGetFailure()));
    return answer;
}

void Report::modify(const std::string& request) {
    char16_t* error = rfModify(m_window, toUtf16(request).c_str());
    if (!error)
        return;
    // The message is taken and the library's text freed before the throw, as nothing would free it
    // afterwards.
    const std::string message = toUtf8(rfGetFailure());
    rfStgFree(m_window, error);
    throw std::runtime_error(withDatabaseError(markedError("--modify", request, message)));
}

bool Report::filter(const std::string& condition) {
    const Progress progress("Filtering");
    const int hidden = rfFilterForUser(m_window, toUtf16(condition).c_str());
    if (hidden < 0)
        throw std::runtime_error("this filter is no condition: " + condition);
    return hidden > 0;
}

void Report::sort(const std::string& keys) {
    const Progress progress("Sorting");
    if (rfSortForUser(m_window, toUtf16(keys).c_str()) < 0)
        throw std::runtime_error(withReason("cannot sort by " + keys));
}

std::string Report::hiddenColumns() const {
    std::string hidden;
    std::istringstream objects(answerTo("rowframe.objects"));
    for (std::string name; std::getline(objects, name, '\t');)
        if (answerTo(name + ".type") == "column" && answerTo(name + ".visible") == "0" &&
            answerTo(name + ".band") != "?") // else nobody has put it on the page
            hidden += (hidden.empty() ? "" : ", ") + name;
    return hidden;
}

std::string Report::namedDefinitions() const {
    return describe("rowframe.syntax.named");
}

std::string Report::definition() const {
    std::string text = describe("rowframe.syntax.short"), own;
    // The library leaves out what running reports set themselves.
    if (answerTo("rowframe.print.preview") == "yes" && answerTo("rowframe.processing") != kLabelStyle)
        own += "print.preview=yes ";
    if (const std::string title = answerTo("rowframe.message.title"); title != "?")
        own += "message.title=\"" + title + "\" ";
    // npos is greater than any position, so a text without "rowframe" gets the new line as well,
    // behind its first one. The insertion below then meets the parenthesis of that line: with
    // "print.preview=yes " in own it becomes "rowframe(print.preview=yes )".
    if (!own.empty() && text.find("rowframe") > text.find('(')) // all of it is as usual
        text.insert(text.find('\n') + 1, "rowframe()\n");
    text.insert(text.find('(') + 1, own);
    return text;
}

// The library prints what stands before a mistake in it, and half of what was meant is no success.
void Report::requirePageRange() const {
    const std::string range = answerTo("rowframe.print.page.range");
    // Checks the characters alone: "1-3;5" is refused for its semicolon. "?" and an empty range
    // pass.
    if (range != "?" && range.find_first_not_of("0123456789-, ") != range.npos)
        throw std::runtime_error("the page range \"" + range + "\" is no list like \"1-3,5\"");
}

// While it lives, numbers are written with a point, which is read in any region.
class PointInNumbers {
public:
    explicit PointInNumbers(RFInstance* instance) : m_instance(instance) { writeNumbersFor(instance, u"en-US"); }
    ~PointInNumbers() { writeNumbersFor(m_instance, nullptr); }
    PointInNumbers(const PointInNumbers&) = delete;

private:
    RFInstance* const m_instance;
};

[[noreturn]] static void failToWrite(const std::string& file) {
    events().areErrorsKnown = rfGetFailureKind() == RF_FAILURE_CANCELLED; // whoever did not want it needs no message
    throw std::runtime_error(withReason("could not write " + file));
}

void Report::saveAs(const std::string& file, int type, std::optional<int> encoding) const {
    const int format = std::abs(type); // below 0 it has a line of headings
    // Filled only for CSV, and destroyed on every way out, so that a failed save takes the setting
    // back, too.
    std::optional<PointInNumbers> numbers;
    if (format == RF_SAVE_CSV)
        numbers.emplace(instance());
    if (format == RF_SAVE_PDF)
        requirePageRange();
    if (!isOfWholeReport(format))
        requireRows(file);
    // Taken before saving, to tell the two meanings of 0 apart. A report file saved without rows
    // has another inode than before, while after a failure the old one is still there, or 0 where
    // there was no file.
    const ino_t before = identityOf(file);
    const int result =
        rfSaveAs(m_window, toUtf16(file).c_str(), type, encoding.value_or(usualEncoding(format)) | fieldsIn(format));
    // Of a report file, 0 is a failure or the number of its rows.
    if (result < 0 || (result == 0 && format == RF_SAVE_REPORT && identityOf(file) == before))
        failToWrite(file);
    const bool choosesEncoding = answerTo("rowframe.export.xml.templatecount") != "0"; // the report's template does
    // XML written with a template keeps the encoding chosen there; other XML and XSL-FO are turned
    // into UTF-8 once the file is written.
    if (format == RF_SAVE_XSLFO || (format == RF_SAVE_XML && !choosesEncoding))
        turnXmlIntoUtf8(file);
}

int Report::savePictures(const std::string& file) const {
    requirePageRange();
    // Gives the number of pages, and a failure only below 0.
    const int pages = rfSavePictures(m_window, toUtf16(file).c_str(), kPictureResolution);
    if (pages < 0)
        failToWrite(file);
    return pages;
}
