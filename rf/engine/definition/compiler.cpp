/*
 * Compiles the text of a definition into an instance. rfCompileOwn checks the release, reads the
 * statements one after another into the instance, and then runs the steps that need the whole
 * definition. The context carries the scanner, the current level and the error between these
 * functions; once an error is set, the later stages are skipped and the caller gets null and the
 * message. rfCompile does the same and then reports doubtful places, which don't make it fail.
 */
#include "rf/engine/definition/compiler.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/names.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/reason.h"
#include "runtime/text/guess.h"
#include "vm/context.h"

#include <charconv>

namespace {

constexpr float kThisRelease = 25;
constexpr std::u16string_view kExportLine = u"$CVExport";

// Definitions of older releases are read as well. Some numbers must match exactly, others may differ a little: files
// with such numbers have always opened.
bool isKnownRelease(float release) {
    // These are whole or half numbers, which a float holds exactly, so == is reliable.
    for (float exact : {2.f, 3.f, 4.f, 5.f, 6.f, 7.f, 8.f, 9.f, 10.f, 10.5f, 11.f, 11.5f, 12.f, 12.5f, 15.f})
        if (release == exact)
            return true;
    // 12.6 has no exact float: the value read is off by less than a millionth, and == against the
    // double would fail. The tolerance also lets 12.60005 pass.
    for (double nearly : {12.6, 17., 18., 19., 21., 22., 25.})
        if (std::abs(double(release) - nearly) <= 0.0001)
            return true;
    return false;
}

// "release 25;" 0 when anything is missing.
float readRelease(ShrTokenizer& scanner) {
    if (!scanner.acceptWord(u"release"))
        return 0;
    // "25" is an integer token and "10.5" a real one, so both classes are tried.
    auto number = scanner.next(ShrTokenClass::integer);
    if (!number)
        number = scanner.next(ShrTokenClass::real);
    if (!number)
        return 0;
    std::string digits(number->begin(), number->end());
    float release = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), release);
    // Without the semicolon the number doesn't count. 0 is no known release, so the caller refuses
    // it.
    return scanner.accept(u';') ? release : 0;
}

// "[2]" behind the keyword. Any other punctuation in this place means nothing.
bool readLevel(RFCompileContext& context, const RFStatement& statement) {
    context.level = 0;
    auto punctuation = context.scanner.next(ShrTokenClass::punctuation);
    // Without any punctuation the optional is empty and also differs from "[", so the plain
    // "header(" leaves here.
    if (punctuation != u"[")
        return true;
    auto level = context.readInteger();
    context.level = level ? std::max(*level, 1) : 1;
    return context.scanner.accept(u']') && statement.takesLevel;
}

bool readBody(RFCompileContext& context, const RFStatement& statement) {
    if (!readLevel(context, statement))
        return false;
    if (!context.scanner.expect(ShrTokenClass::open))
        return context.refuse(u"A \"(\" must follow the name of a statement.");
    // A remark left by an earlier statement would otherwise explain a mistake in this one.
    context.remark.clear();
    // A statement either makes an object, which is then put into its band, or writes its settings
    // into the instance through the context. One that can do neither is refused.
    if (statement.parseObject) {
        auto object = statement.parseObject(context);
        if (!object || !rfSyntaxAddObjectToBand(context, std::move(object)))
            return false;
    } else if (!statement.parseSettings || !statement.parseSettings(context)) {
        return false;
    }
    return context.scanner.expect(ShrTokenClass::close) || context.refuse(rfMistakeInStatement(context));
}

// Reads one statement and returns false on failure. When the body fails or the name is unknown, it
// looks at what follows the name: a "=" shows that the word is an attribute left outside by an
// early ")", as color is in "header(height=10) color=5)".
bool readStatement(RFCompileContext& context) {
    auto keyword = context.scanner.next(ShrTokenClass::word);
    if (!keyword)
        return context.refuse(context.scanner.peek() == ShrTokenClass::close
                                  ? u"One \")\" too many stands here."
                                  : u"A statement begins with its name, and nothing stands between statements.");
    const std::u16string name(*keyword);
    const size_t behind = context.scanner.position();
    const RFStatement* statement = rfStatementOf(context.instance, name);
    if (statement && readBody(context, *statement))
        return true;
    // A copy looks ahead, so if no "=" follows, the scanner stays where the body failed and the
    // error keeps its place.
    ShrTokenizer next = context.scanner;
    next.moveTo(behind);
    // A known statement has failed in readBody, so only an unknown name gets a message here. The
    // result is false in both cases.
    if (!next.accept(u'='))
        return !statement && context.refuse(rfUnknownStatement(context.instance, name));
    // The statement before was closed too early, so this is one of its attributes.
    context.scanner.moveTo(behind);
    context.remark = u"One \")\" too many stands before " + ShrNamed(name) + u".";
    return false;
}

// Statements may number their groups as they like; from here on the outermost is 0.
void numberGroups(const RFRowframe& report) {
    for (size_t level = 0; level < report.groups.size(); ++level) {
        RFGroup& group = *report.groups[level];
        group.level = group.header.index = group.trailer.index = int(level);
    }
}

} // namespace

// The instance must exist first, because the names and the report are built with a reference to
// it. Without a host the instance isn't quiet.
std::unique_ptr<RFInstance> rfNewInstance(const RFExtensions& extensions, VmContext* host) {
    auto instance = std::make_unique<RFInstance>(extensions);
    instance->host = host;
    instance->isQuiet = instance->host && instance->host->isQuiet;
    instance->names = std::make_unique<RFReportNames>(*instance);
    instance->report = std::make_unique<RFRowframe>(*instance);
    return instance;
}

// Reads until the end of the text or the first error; nothing behind a failed statement is read.
void rfCompileStatements(RFCompileContext& context) {
    while (context.error.empty() && context.scanner.peek() != ShrTokenClass::end)
        if (!readStatement(context)) {
            rfBlameOpenText(context);
            context.fail();
        }
}

// Runs once, after the last statement, because a statement may refer to something that stands
// further down. The groups are numbered first, so the later steps see their final places, and
// objects are bound only after the deferred expressions are compiled.
void rfCompileFinish(RFCompileContext& context) {
    RFInstance& instance = context.instance;
    RFRowframe& report = *instance.report;
    numberGroups(report);
    rfConvertCalculatedColumns(instance);
    context.compileDeferred();
    rfTableApplyRowSettings(instance);
    report.forEachBand([&](RFBand& band) {
        for (const auto& object : band.objects)
            object->Bind(context);
    });
    report.useTableOrder();
    // Taken over last, since the steps above are still given the context. A flag already set in
    // the instance stays set.
    instance.hasRowProperties |= context.hasRowProperties;
    rfRunStyleStep(report, &RFStyle::finishDefinition);
}

std::unique_ptr<RFInstance> rfCompileOwn(const RFExtensions& extensions, std::u16string_view text,
                                         std::u16string& error, VmContext* host) {
    error.clear();
    // An empty text gives null with an empty error, so a caller can tell it from a definition that
    // failed.
    if (text.empty())
        return nullptr;
    // Leading export lines are dropped up to and including their line break. If the last one has
    // no line break, nothing is left and the release check refuses the text.
    while (text.starts_with(kExportLine)) {
        size_t lineEnd = text.find(u'\n');
        text.remove_prefix(lineEnd == text.npos ? text.size() : lineEnd + 1);
    }

    auto instance = rfNewInstance(extensions, host);
    RFCompileContext context(*instance, text);
    const float release = readRelease(context.scanner);
    context.isOfOlderRelease = release < kThisRelease;
    if (!isKnownRelease(release)) {
        error = rfLoadMessage(RFMessage::wrongRelease);
        ShrNoteReason(error + u" A definition begins with \"release 25;\".");
        return nullptr;
    }

    rfCompileStatements(context);
    // A definition may hold well-formed statements and still no table. The steps in
    // rfCompileFinish and the checks below work with the table, so it ends here.
    if (!instance->columns) {
        context.refuse(u"There is no table statement.");
        context.fail();
    }
    if (context.error.empty())
        rfCompileFinish(context);
    // Each source may refuse the finished table with a message of its own. The first message ends
    // the checks, and sources without a check are passed over.
    for (const RFDataSource& source : extensions.dataSources)
        if (context.error.empty() && source.check)
            context.error = source.check(*instance->report->table);
    if (context.error.empty())
        return instance;
    // The reason is taken from the context before the message is moved out of it.
    ShrNoteReason(context.reason());
    error = std::move(context.error);
    return nullptr;
}

std::unique_ptr<RFInstance> rfCompile(const RFExtensions& extensions, std::u16string_view text, std::u16string& error,
                                      VmContext* host) {
    auto instance = rfCompileOwn(extensions, text, error, host);
    if (instance) {
        // Only a definition that compiled is searched for doubts, and the instance is returned
        // whatever they find.
        rfTellDoubtfulTexts(*instance);
        rfTellDoubtfulNames(*instance);
        rfTellDoubtfulSaves(*instance);
    }
    return instance;
}
