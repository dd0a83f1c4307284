/*
 * Carries out change statements one after another, until one fails or an effect asks to stop. A
 * statement sets an attribute of the report, of an object, of a column or of all named objects, or
 * begins with the verb create, destroy or table. What a change disturbs is noted in the context as
 * effects and changed objects, and rfModifyRefresh turns these into work at the end of the
 * request. With a design copy, statements that do not name the report run on the copy in an inner
 * context, refreshed after each statement, and the outer one is told to rebuild the crosstab.
 * Nothing here takes back the statements before a failure.
 */
#include "rf/engine/definition/requests/requests.h"

#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/sql_habits.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// The objects of a label are copied for every other label on the sheet: after a change they are copied again.
void noticeLabels(RFModifyContext& context) {
    if (context.instance.presentation == RFPresentation::label)
        context.effects.set(RFModifyEffect::labels);
}

bool modifyObject(RFModifyContext& context, RFGob& object, std::u16string_view attribute) {
    if (object.Modify(context, attribute) != RFOutcome::done)
        return false;
    rfTellDoubtfulTexts(context.instance, object, attribute);
    rfTellDoubtfulNames(context.instance, object, attribute);
    noticeLabels(context);
    // The current item may be on the object that was just hidden; rfModifyRefresh answers this
    // effect with rfLeaveHiddenItem.
    if (attribute == u"visible")
        context.effects.set(RFModifyEffect::currentItem);
    return true;
}

bool modifyColumn(RFModifyContext& context, int number, std::u16string_view attribute) {
    if (RFColumnGob* object = context.instance.columns->columns[number].object)
        return modifyObject(context, *object, attribute);
    // A column that no object shows is changed through a temporary that knows just its number and
    // ends with this call. The label effect is not set, because labels copy objects and there is
    // none here.
    RFColumnGob hidden;
    hidden.column = int16_t(number);
    if (hidden.Modify(context, attribute) != RFOutcome::done)
        return false;
    rfTellDoubtfulTexts(context.instance, hidden, attribute);
    return true;
}

bool modifyNumberedColumn(RFModifyContext& context) {
    auto digits = context.scanner.next(ShrTokenClass::columnNumber);
    int number = digits ? rfColumnNumberIn(*context.instance.columns, *digits) : 0;
    auto attribute =
        number && context.scanner.expect(ShrTokenClass::dot) ? context.scanner.next(ShrTokenClass::word) : std::nullopt;
    if (!attribute)
        return false;
    std::u16string path = ShrLower(*attribute);
    return context.acceptEquals() && modifyColumn(context, number, path);
}

// One value, or everything between parentheses.
void skipValue(ShrTokenizer& scanner) {
    scanner.accept(u'-');
    int depth = 0;
    // The body runs at least once, so a plain value ends the loop after one token at depth 0. In
    // "(1,(2))" the depth rises to 2 and is back at 0 behind the last parenthesis. An unclosed
    // parenthesis ends with the text.
    do {
        ShrTokenClass next = scanner.peek();
        if (next == ShrTokenClass::end)
            return;
        depth += next == ShrTokenClass::open ? 1 : next == ShrTokenClass::close ? -1 : 0;
        scanner.next(next);
    } while (depth > 0);
}

// "*.color=255" goes to every object that has a name. Those that do not take the value are left alone.
bool modifyAllObjects(RFModifyContext& context) {
    bool isStar = context.scanner.accept(u'*') && context.scanner.following() == u'.';
    auto word =
        isStar && context.scanner.expect(ShrTokenClass::dot) ? context.scanner.next(ShrTokenClass::word) : std::nullopt;
    if (!word)
        return false;
    std::u16string attribute = ShrLower(*word);
    if (!context.acceptEquals())
        return false;

    // Each object reads the same piece of text, so the scanner goes back to this position before
    // every attempt.
    size_t valueStart = context.scanner.position();
    size_t valueEnd = valueStart;
    context.instance.report->forEachBand([&](RFBand& band) {
        for (const auto& object : band.objects) {
            if (object->name.empty())
                continue;
            context.scanner.moveTo(valueStart);
            // Only an object that took the value tells where the value ends; a failed attempt may
            // have stopped anywhere in it. The furthest end is where the next statement begins.
            if (modifyObject(context, *object, attribute))
                valueEnd = std::max(valueEnd, context.scanner.position());
        }
    });
    context.scanner.moveTo(valueEnd);
    // No object took the value, or none has a name. The statement still counts as done, so the
    // value has to be stepped over for the next statement to be found.
    if (valueEnd == valueStart)
        skipValue(context.scanner);
    return true;
}

bool mayCreate(const RFInstance& instance, std::u16string_view keyword) {
    constexpr std::u16string_view kNotInCrosstabs[] = {u"column", u"inkpic", u"report", u"tableblob"};
    // "crosstab" and "ole" are refused in every report, the listed keywords only in a crosstab:
    // "column" passes in a label report and fails in a crosstab.
    return keyword != u"crosstab" && keyword != u"ole" &&
           (instance.presentation != RFPresentation::crosstab || std::ranges::count(kNotInCrosstabs, keyword) == 0);
}

// Objects of all kinds can be made in a running report; of the other statements only columns of the table.
bool create(RFModifyContext& context) {
    auto keyword = context.scanner.next(ShrTokenClass::word);
    const RFStatement* statement = keyword ? rfStatementOf(context.instance, *keyword) : nullptr;
    // An unknown word gets a reason of its own. A missing word leaves the statement null and fails
    // at the check further down.
    if (keyword && !statement)
        return context.refuse(rfUnknownStatement(context.instance, *keyword));
    if (statement && statement->keyword == u"tablecolumn")
        return !context.outerInstance && rfModifyCreateColumn(context); // the design copy of a crosstab gets no columns
    if (!statement || !statement->parseObject || !mayCreate(context.instance, statement->keyword) ||
        !context.scanner.expect(ShrTokenClass::open))
        return false;
    if (context.instance.columns->rows().isInPass()) // somebody walks over the objects of the bands
        return false;

    auto parsed = statement->parseObject(context);
    // Has to be asked before the object joins its band, or the search by name could find the new
    // object itself. Only computes with a name are asked about.
    const bool isNamesake = parsed && parsed->kind == RFObjectKind::compute && !parsed->name.empty() &&
                            (context.instance.report->FindObjectByName(ShrLower(parsed->name)) ||
                             context.instance.columns->numberOf(parsed->name) != 0);
    // Ownership passes on with the move, and the plain pointer that comes back is used from here
    // on. It is null after a failed parse or when the object was not added.
    RFGob* object = parsed ? rfSyntaxAddObjectToBand(context, std::move(parsed)) : nullptr;
    if (!object)
        return false;
    context.compileDeferred();
    object->Bind(context);
    rfTellDoubtfulTexts(context.instance, *object, {});
    rfTellDoubtfulNames(context.instance, *object, {});
    if (isNamesake)
        rfTellDoubtfulNames(context.instance);
    // A filled list makes rfModifyRefresh start the retrieval for drop-downs. If a later statement
    // of the request destroys the object, rfModifyDestroyObject takes the pointer out again.
    if (object->kind == RFObjectKind::column)
        context.changedObjects.push_back(object);
    context.effects.set(RFModifyEffect::gridRebuild);
    context.effects.set(RFModifyEffect::regroup);
    // A band that fits its height to its objects may change its height with the new one, which
    // moves rows; in a band of fixed height painting again is enough.
    context.effects.set(object->band->heightAutosize ? RFModifyEffect::relayout : RFModifyEffect::repaint);
    noticeLabels(context);
    // Without its closing parenthesis the statement fails, but the object stays.
    return context.scanner.expect(ShrTokenClass::close);
}

bool destroy(RFModifyContext& context) {
    auto word = context.scanner.next(ShrTokenClass::word);
    if (!word)
        return false;
    std::u16string name = ShrLower(*word);
    // This word leads to the columns of the table before any object is looked up, so an object
    // named "column" is not reached by destroy.
    if (name == u"column")
        return rfModifyDestroyColumn(context);
    RFGob* object = context.instance.report->FindObjectByName(name);
    if (!object)
        return context.refuse(rfUnknownObject(context.instance, name));
    // The object may be the one whose expression called the host.
    if (context.instance.columns->rows().isInPass())
        return false;
    rfModifyDestroyObject(context, *object);
    return true;
}

bool applyVerb(RFModifyContext& context, std::u16string_view verb) {
    if (verb == u"destroy")
        return destroy(context);
    // An outerInstance marks the context of a design copy. There the verb table fails, and create
    // is the only one to get past this line.
    if (verb != u"create" && (verb != u"table" || context.outerInstance))
        return false;
    // Set for these two verbs alone and cleared whether they succeed or not, so that later
    // assignments in the same request do not count as part of a creation.
    context.isCreating = true;
    bool isDone = verb == u"create" ? create(context) : rfModifyTable(context);
    context.isCreating = false;
    return isDone;
}

bool applyStatement(RFModifyContext& context) {
    if (context.scanner.peek() == ShrTokenClass::columnNumber)
        return modifyNumberedColumn(context);
    auto word = context.scanner.next(ShrTokenClass::word);
    // Neither a column number nor a word: only the star form is left, and it fails if there is no
    // star.
    if (!word)
        return modifyAllObjects(context);
    std::u16string path = ShrLower(*word);
    size_t dot = path.find(u'.');
    if (dot == path.npos)
        return applyVerb(context, path);

    // Only the first dot separates: "a.b.c" is the name "a" with the attribute "b.c". Both views
    // point into path, which has to outlive them.
    std::u16string_view name = std::u16string_view(path).substr(0, dot);
    std::u16string_view attribute = std::u16string_view(path).substr(dot + 1);
    RFRowframe& report = *context.instance.report;
    if (name == u"rowframe") { // takes the "=" itself: its paths may go on behind a bracket
        const bool isDone = report.Modify(context, attribute) == RFOutcome::done;
        // Both checks look at the settings as they are after the change, so they come after Modify
        // and only if it succeeded.
        if (isDone && attribute == u"sparse")
            rfTellSparseNames(context.instance);
        if (isDone && attribute == u"table.filter")
            rfTellOfSqlOrder(context.instance, report.table->filter);
        return isDone;
    }
    if (RFGob* object = report.FindObjectByName(name))
        return context.acceptEquals() && modifyObject(context, *object, attribute);
    int column = context.instance.columns->numberOf(name);
    return column != 0 && context.acceptEquals() && modifyColumn(context, column, attribute);
}

bool namesReport(ShrTokenizer& scanner) {
    const auto word = scanner.next(ShrTokenClass::word);
    // "rowframe.color" names the report; "price.color", the verbs and statements that begin
    // without a word do not. The word is put back, so that applyStatement reads the statement from
    // its start.
    const bool isReport = word && ShrLower(*word).starts_with(u"rowframe.");
    if (word)
        scanner.unget();
    return isReport;
}

// The objects of a dynamic crosstab are copies: their templates are changed, and copied again when the request ends.
bool applyToReportOrTemplates(RFModifyContext& context, std::u16string_view request) {
    const size_t start = context.scanner.position();
    RFInstance* const design = rfDesignCopyOf(context.instance);
    if (!design || namesReport(context.scanner))
        return applyStatement(context);
    // Both contexts read the same request text, so a position in one scanner is valid in the
    // other. That is how the inner one starts at this statement and the outer one goes on behind
    // it.
    RFModifyContext inner(*design, request);
    inner.outerInstance = &context.instance;
    inner.scanner.moveTo(start);
    const bool isDone = applyStatement(inner);
    context.remark = std::move(inner.remark);
    // With this list empty, the refresh of the design copy does not start rfDropDownAutoRetrieve.
    inner.changedObjects.clear();
    // Runs after a failed statement too, since it may have changed the copy already: a create
    // without its closing parenthesis leaves its object there.
    rfModifyRefresh(inner);
    context.scanner.moveTo(inner.scanner.position());
    context.error = std::move(inner.error);
    // The inner effects were dealt with on the design copy. The outer instance needs this one, so
    // that its objects are made again from the templates.
    context.effects.set(RFModifyEffect::crosstabRebuild);
    return isDone;
}

} // namespace

// The name and the entry in changedObjects are removed while the object can still be read.
// Everything needed later, the kind of its band and whether its column has other objects, is read
// before UnlinkGob, and the object must not be used after that.
void rfModifyDestroyObject(RFModifyContext& context, RFGob& object) {
    RFInstance& instance = context.instance;
    instance.report->forgetObjectName(object);
    std::erase(context.changedObjects, &object);
    object.Release(instance);
    bool isSummary = object.band->kind == RFBandKind::summary;
    bool wasOneOfSeveral = object.kind == RFObjectKind::column &&
                           instance.columns->columns[static_cast<RFColumnGob&>(object).column].hasSeveralObjects;
    object.band->UnlinkGob(object);
    // The column is still shown by other objects, but its link may have been to the one now gone,
    // so the links are searched anew.
    if (wasOneOfSeveral)
        rfModifyFindColumnObjects(*instance.report);
    context.effects.set(RFModifyEffect::contentWidth);
    context.effects.set(RFModifyEffect::gridRebuild);
    context.effects.set(RFModifyEffect::regroup); // totals of a field that is gone
    noticeLabels(context);
    if (isSummary && instance.report->summary->objects.empty())
        context.effects.set(RFModifyEffect::relayout);
}

std::optional<std::u16string> rfInstanceModify(RFInstance& instance, std::u16string_view request) {
    RFModifyContext context(instance, request);
    instance.report->settings.isModified = true; // first, so that a statement can take it back
    while (context.scanner.peek() != ShrTokenClass::end && !context.effects.has(RFModifyEffect::stop)) {
        const size_t start = context.scanner.position();
        // A remark belongs to one statement. One left over from an earlier statement would keep
        // the general reason below from being given.
        context.remark.clear();
        if (!applyToReportOrTemplates(context, request)) {
            context.fail(context.syntaxError());
            // The general reason, made from where the statement starts, is used only if the
            // statement left no remark of its own.
            if (context.remark.empty())
                context.refuse(rfMistakeInRequest(instance, request, start));
            break;
        }
    }
    // Also runs after a failure: the statements before it have taken effect, and what they noted
    // is still due.
    rfModifyRefresh(context);
    if (context.error.empty())
        return std::nullopt;
    ShrNoteReason(context.reason());
    return std::move(context.error);
}
