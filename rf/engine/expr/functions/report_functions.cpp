// What expressions can ask the report and the user's files: properties, display texts, fonts, settings.
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/expr/web_paging.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"

#include "platform/files.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/nesting.h"
#include "rf/engine/expr/web_paging.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/log.h"
#include "runtime/settings.h"
#include "runtime/stack_room.h"

#include <utility>

using namespace rfexpr;

namespace {

// The answer of describe() may evaluate expressions that call describe() again, such as a balance that asks for the
// balance of the row before. An expression that has itself evaluated would never end, so such calls are limited.
struct Questions {
    // depth counts the calls that are running inside one another, count all calls since the
    // outermost began, including those that have returned.
    int depth = 0, count = 0; // of calls within the outermost one
    // Once the limit has been hit, describe() lowers this to 100, and it stays there as long as
    // this object is kept.
    int most = 10'000;

    // The number of calls is limited at any depth. The stack is measured only from the 16th level
    // on: beyond that, more than 1 << 18 = 262,144 must be left.
    bool mayAskAgain() const {
        constexpr int kAlwaysFitting = 16;
        constexpr size_t kLeastStackRoom = 1 << 18;
        return count < most && (depth < kAlwaysFitting || ShrStackRoom() > kLeastStackRoom);
    }
};

// Counts one call of describe() for as long as it lives. The destructor lowers the depth on every
// way out, also when an exception passes through.
class Question {
public:
    // An outermost call finds depth 0 and starts the count at 1 again. If it asks twice in turn,
    // count reaches 3 while depth never exceeds 2.
    explicit Question(Questions& all) : m_all(all) { m_all.count = m_all.depth++ == 0 ? 1 : m_all.count + 1; }
    ~Question() { --m_all.depth; }
    // A copy would lower the depth a second time.
    Question(const Question&) = delete;

private:
    Questions& m_all;
};

// Gives null without a report or when the limits above are reached; otherwise the answer of the
// instance, copied into e.texts because it is a local string.
std::u16string_view describe(RFExprEvaluator& e, std::u16string_view request) {
    if (!e.context.instance.report)
        return kNullText;
    Questions& questions = e.context.instance.states.of<Questions>();
    // The limits hold only for calls within another one, so an outermost call is answered even
    // after an earlier one ran into them.
    if (questions.depth > 0 && !questions.mayAskAgain()) {
        constexpr int kMostOfEndless = 100;
        // The exchange returns the former limit, so the warning is logged only the first time.
        // Later endless expressions then give up after 100 calls instead of 10,000.
        if (std::exchange(questions.most, kMostOfEndless) != kMostOfEndless)
            ShrLog(ShrLogSeverity::warning,
                   u"An answer of describe() asks again and again, and is null in the end: " + std::u16string(request));
        return kNullText;
    }
    // Has to come after the check, which looks at the calls already running and not at this one.
    const Question question(questions);
    const RFRowPass pass(*e.context.instance.columns);
    std::u16string answer = rfInstanceDescribe(e.context.instance, request);
    e.context.instance.stopIfEnded();
    // Answering may have run other expressions and host code, so the evaluator finds its row again
    // before the rest of the expression reads from it.
    e.findRow();
    return e.texts.copy(answer);
}

// The text that is about to become the value of an item, while it is being checked; else that of the current item.
std::u16string_view typedText(RFExprEvaluator& e) {
    const RFInstance& instance = e.context.instance;
    // This comes before the guard and the search for a current item, neither of which is needed
    // while a text is being checked.
    if (const std::u16string* text = instance.textBeingChecked)
        return e.texts.copy(*text);
    // The guard below wants an expression to watch, and gettext() has none of its own. This one
    // stands for it, the same object on each call.
    static const RFPropertyExpr kCurrentText(RFExprKind::text);
    const RFNestedEvaluation nested(kCurrentText, e.context); // the item's format may ask again
    if (!nested.isAllowed() || !instance.report || !rfCurrentObject(*instance.report))
        return kNullText;
    const std::optional<std::u16string> text = rfCurrentText(*instance.report);
    e.findRow(); // its format may have called the host
    return text ? e.texts.copy(*text) : kNullText;
}

// Tries three sources in turn: the word that stands for the value, the text that the object shows,
// and the value put into the column's format. The operand is a column, whose row may be moved by
// rowOffset.
std::u16string_view displayText(const RFExprNode& node, RFExprEvaluator& e) {
    const RFExprNode& item = *node.operands[0];
    if (!e.rowAt(item.rowOffset))
        return kNullText;
    RFInstance& instance = e.context.instance;
    const RFColumnDef& column = e.context.table.columns[size_t(item.number)];
    // Only then may the object itself be asked for its text; otherwise the value is formatted
    // here.
    const bool isShown = column.object && e.context.buffer == RFBufferKind::primary && !e.context.only;
    const RFValue value = rfExprEvalValue(item, e);
    // An object with a drop-down report puts the text from there into its own display format.
    if (!isShown || !column.object->edit.control().listsReport)
        if (const std::optional<std::u16string> word = rfWordForValue(instance, item.number, value))
            return e.texts.copy(*word);
    if (isShown) {
        RFShownText shown;
        // The object wants the row without its own place in the detail: row 10 with rowOffset -1
        // and rowInDetail 2 gives 7.
        const int row = e.context.row + item.rowOffset - column.object->rowInDetail;
        return e.texts.copy(column.object->GetText(instance, row, shown));
    }
    // The format is evaluated for the row of the item, in a copy so that the evaluator's own row
    // stays as it is.
    RFEvalContext itsRow = e.context;
    itsRow.row += item.rowOffset;
    const RFProperty format = column.object ? column.object->format : nullptr;
    const RFValue pattern = format ? rfExprEvaluate(*format, itsRow) : RFValue();
    // A missing format, or one that does not give a text, counts as an empty one. e.formatted is
    // used again by later calls, hence the copy below.
    instance.formats.format(rfIsText(pattern.type()) ? pattern.view().text : u"", value, e.formatted);
    return e.texts.copy(e.formatted);
}

// A total asks for the format of what it adds up.
std::u16string_view formatOf(const RFExprNode& node, RFExprEvaluator& e) {
    const RFColumnGob* const object = e.context.table.columns[size_t(node.operands[0]->number)].object;
    const RFProperty format = object ? object->format : nullptr;
    // A column without a format gives this word, but a format that gives no text, or may not be
    // evaluated now, gives null.
    if (!format)
        return u"[general]";
    const RFNestedEvaluation nested(*format, e.context); // which may ask for its own
    const RFValue pattern = nested.isAllowed() ? rfExprEvaluate(*format, e.context) : RFValue();
    e.findRow(); // it may have called the host
    return rfIsText(pattern.type()) ? e.texts.copy(pattern.view().text) : kNullText;
}

// A column node leads to the object of its column, which may be missing. Any other node is taken
// by its text as the name of an object, and only computes are accepted: the check of the kind is
// what makes the cast valid.
const RFLetteredGob* letteredObject(const RFExprNode& node, const RFExprEvaluator& e) {
    if (rfExprIsColumn(node))
        return e.context.table.columns[size_t(node.number)].object;
    const RFRowframe* report = e.context.instance.report.get();
    const RFGob* object = report && !node.text.empty() ? report->FindObjectByName(node.text) : nullptr;
    return object && object->kind == RFObjectKind::compute ? static_cast<const RFLetteredGob*>(object) : nullptr;
}

// In report units. A negative height is a size in points.
double fontHeight(const RFExprNode& node, RFExprEvaluator& e) {
    // Also the answer for a height that is not set and for reports paged for the web.
    constexpr int kWithoutFont = 60, kPointsPerInch = 72;
    const RFLetteredGob* object = letteredObject(*node.operands[0], e);
    if (!object || !object->font.height || RFWebPaging::of(e.context.instance))
        return kWithoutFont;
    RFInstance& instance = e.context.instance;
    int32_t height = rfInstanceEvalInteger(instance, e.context.row, object->font.height);
    // With screenY 96 a height of -12 is 12 * 96 / 72 = 16 pixels, which are then turned into
    // report units.
    return height >= 0 ? height : instance.units.fromPixelsY(-height * instance.units.screenY / kPointsPerInch);
}

// The host may know better than whoever wrote the report.
bool mayRead(RFExprEvaluator& e, const std::u16string& file) {
    // Any other answer lets the file be read.
    constexpr int32_t kRefuses = 1;
    RFInstance& instance = e.context.instance;
    if (!instance.report)
        return true;
    // The event goes to the report that the host knows, which need not be the one that is
    // evaluated. Its handler may end the instance or change the rows, hence the two calls that
    // follow.
    const int32_t answer =
        rfReportOfHost(instance).report->FireEvent(RFEventCode::settingsReading, {std::u16string_view(file)});
    instance.stopIfEnded();
    e.findRow();
    return answer != kRefuses;
}

// A file that is not found, refused by the host or not readable gives empty settings, so the
// callers fall back on their default.
ShrSettings settingsOf(RFExprEvaluator& e, std::u16string_view file) {
    // 16 << 20 is 16,777,216, the limit handed to the reading of the file.
    constexpr uint64_t kLargest = 16 << 20; // each call reads it
    const RFRowframe* report = e.context.instance.report.get();
    std::optional<std::u16string> found = cvFindFile(report ? report->ResolveResourceName(file) : std::u16string(file));
    // The host is asked about the name that was found, not the one that was written, and before
    // the file is read.
    return found && mayRead(e, *found) ? ShrSettings::parseFile(cvReadNamedFile(*found, kLargest).value_or(""))
                                       : ShrSettings();
}

// The default serves only for a missing key; a key with an empty value gives an empty text.
std::u16string_view profileText(RFExprEvaluator& e, std::u16string_view file, std::u16string_view section,
                                std::u16string_view key, std::u16string_view otherwise) {
    const RFRowPass pass(*e.context.instance.columns);
    ShrSettings settings = settingsOf(e, file);
    const std::u16string_view value = settings.find(section, key).value_or(otherwise);
    // The value may view the local settings, so it has to be copied before they go.
    return value.empty() ? u"" : e.texts.copy(value);
}

// A value in the file is read from its start, so 12px gives 12. The default is turned into an
// integer in the same way.
double profileInteger(RFExprEvaluator& e, std::u16string_view file, std::u16string_view section,
                      std::u16string_view key, double otherwise) {
    const RFRowPass pass(*e.context.instance.columns);
    ShrSettings settings = settingsOf(e, file);
    auto value = settings.find(section, key);
    return value ? rfToInteger(rfReadNumberAtStart(*value)) : rfToInteger(otherwise);
}

std::u16string_view withoutRichText(RFExprEvaluator& e, std::u16string_view text) {
    return e.texts.copy(rfReportRichTextPlainText(e.context.instance, text));
}

// Null and texts pass through unchanged; other values become text by an empty format.
std::u16string_view paint(const RFExprNode& node, RFExprEvaluator& e) {
    const RFValueView value = rfExprEvalValue(*node.operands[0], e);
    if (value.isNull() || rfIsText(value.type))
        return value.isNull() ? kNullText : value.text;
    e.context.instance.formats.format({}, value, e.formatted);
    return e.texts.copy(e.formatted);
}

// The letters of the parameters have to fit the function: sssn is three texts and a number, as
// profileInteger() takes them. LOOKUPDISPLAY and FORMATOF need the column syntax, because their
// functions use the operand's number as a column index without a check.
constexpr RFExprOperation kReportFunctions[] = {
    {u"DESCRIBE", 181, "s", kText, call<describe>, kByServer, u"describe( s )", RFExprSyntax::outside},
    {u"FONTHEIGHT", 348, "x", kNumber, fontHeight, kByServer, u"fontheight( s )"},
    {u"FORMATOF", kFormatOf, "x", kText, formatOf, kByServer, u"formatof( #x )", RFExprSyntax::column},
    {u"GETTEXT", 147, "", kText, call<typedText>, {u"exprCtx.currentText", needsTypedText}, u"gettext()"},
    {u"LOOKUPDISPLAY", 189, "x", kText, displayText, kByServer, u"lookupdisplay( #x )", RFExprSyntax::column},
    {u"PAINT", 349, "x", RFExprType::paint, paint, kByServer, u"paint(s)", RFExprSyntax::paint},
    {u"PROFILEINT", 158, "sssn", kNumber, call<profileInteger>, kByServer, u"profileint( s, s, s, x)"},
    {u"PROFILESTRING", 157, "ssss", kText, call<profileText>, kByServer, u"profilestring( s, s, s, s)"},
    {u"STRIPRTF", 340, "s", kText, call<withoutRichText>, kByServer, u"striprtf( s )"},
};

} // namespace

// True while a call of describe() on this instance is running. It only looks for the counters.
bool rfIsAskedByExpression(const RFInstance& instance) {
    const Questions* questions = instance.states.find<Questions>();
    return questions && questions->depth > 0;
}

std::span<const RFExprOperation> rfReportFunctions() {
    return kReportFunctions;
}
