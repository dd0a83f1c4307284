/*
 * Reads, checks, writes and stores the crosstab object of a report. The attribute tables tie the
 * words of the syntax to its fields, `finishStatement` points out settings that have no effect,
 * and `WriteSyntax` produces the statement again. Other code finds the object through the
 * foreground band and can ask for its source names as a list. `rfImageCrosstab` places the same
 * fields in a record at fixed offsets.
 */
#include "rf/crosstab/crosstab_object.h"

#include "rf/engine/definition/doubts.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <unordered_set>

namespace {

// Stores the band in the object itself. The attribute fails when no band can be read.
constexpr RFAttributeCodec kBand = {[](RFCompileContext& context, const RFAttribute&, void* owner) {
                                        RFBand*& band = rfattribute::ownerAs<RFCrosstabGob>(owner)->band;
                                        return (band = rfSyntaxParseBandRef(context)) != nullptr;
                                    },
                                    nullptr, nullptr};

constexpr RFAttribute kLists[] = {
    text<&RFCrosstabTexts::columns>(u"columns").otherwise(u"?").notModifiable(),
    text<&RFCrosstabTexts::rows>(u"rows").otherwise(u"?").notModifiable(),
    text<&RFCrosstabTexts::values>(u"values").otherwise(u"?").notModifiable(),
};

constexpr RFAttribute kRest[] = {
    text<&RFCrosstabGob::sourceNames>(u"sourcenames").statementOnly(),
    text<&RFCrosstabGob::filter>(u"filter").statementOnly(),
    text<&RFCrosstabGob::columnOrder>(u"columnorder").statementOnly(),
    yesNo<&RFCrosstabGob::isOnly>(u"crosstabonly").statementOnly(),
    custom(u"band", kBand).statementOnly(),
};

// A name starts with a letter and goes on with letters, digits, "_" or "$". The reserved words are
// compared in lower case, so "Column" is refused as well.
bool isSourceName(std::u16string_view name) {
    constexpr size_t kLongest = 391;
    constexpr std::u16string_view kReserved[] = {u"column", u"rowframe", u"data"};
    const auto mayFollow = [](char16_t c) {
        return ShrIsAlphabetic(c) || (c >= u'0' && c <= u'9') || c == u'_' || c == u'$';
    };
    return !name.empty() && name.size() <= kLongest && ShrIsAlphabetic(name[0]) &&
           std::ranges::all_of(name, mayFollow) && std::ranges::count(kReserved, ShrLower(name)) == 0;
}

// Passes the text to the record as a list expression that has only its source and is marked as
// deferred. An empty text goes as an empty property.
void listPlace(RFImageRecord record, size_t offset, std::u16string& text) {
    RFProperty list;
    if (!text.empty()) {
        auto uncompiled = std::make_shared<RFPropertyExpr>(RFExprKind::list);
        uncompiled->source = text;
        uncompiled->deferred = true;
        list = std::move(uncompiled);
    }
    record.expression(offset, list, RFExprKind::list);
    // The text is taken back from the expression after the call, so the object holds what `list`
    // then contains.
    text = list ? list->source : u"";
}

} // namespace

const RFAttributeTable& RFCrosstabGob::attributes() const {
    // Built at the first call and then shared by all crosstab objects, so it must not depend on
    // any one of them.
    static const RFAttributeTable table({group<&RFCrosstabGob::lists>(kLists), own(kRest),
                                         group<&RFCrosstabGob::accessibility>(rfAccessibilityAttributes())});
    return table;
}

// Tells at most one doubt, the most basic first, and still accepts the statement: a crosstab
// object without effect is no error here.
bool RFCrosstabGob::finishStatement(RFCompileContext& context) {
    const bool isCrosstab = context.instance.presentation == RFPresentation::crosstab;
    if (!isCrosstab)
        rfTellDoubt(context.instance, u"crosstab: This is no crosstab without rowframe(processing=4).");
    else if (band->kind != RFBandKind::foreground)
        rfTellDoubt(context.instance, u"crosstab: Only band=foreground makes a crosstab.");
    else if (!isOnly && !lists.values.empty())
        rfTellDoubt(context.instance, u"crosstab: The select fills the table itself, and rows=, columns= and values= "
                                      u"mean nothing. Write crosstabonly=yes.");
    return true;
}

void RFCrosstabGob::WriteSyntax(RFSyntaxWriter& writer) const {
    // Leaves out empty texts. The name and the quoted text are joined with nothing between, so
    // `start` must bring its own "=".
    const auto given = [&](std::u16string_view start, const std::u16string& text) {
        if (!text.empty())
            writer.raw(std::u16string(start) + u'"' + rfSyntaxEscapeText(text) + u"\" ");
    };
    writer.raw(u"crosstab(");
    given(u"columns=", lists.columns);
    given(u"rows=", lists.rows);
    given(u"values=", lists.values);
    given(u"sourcenames = ", sourceNames);
    given(u"filter=", filter);
    given(u"columnorder=", columnOrder);
    // Written for both values, so the statement doesn't depend on a default.
    writer.raw(isOnly ? u"crosstabonly=yes " : u"crosstabonly=no ");
    writer.raw(u" band=foreground ");
    writer.property(u"accessibledescription", accessibility.description.get());
    writer.property(u"accessiblename", accessibility.name.get());
    // Role 0 counts as not given.
    if (accessibility.role != 0)
        writer.integer(u"accessiblerole", accessibility.role);
    writer.raw(u")\r\n");
}

// Gives the first crosstab object in the foreground, or null if there is no such band or object.
// Objects in other bands are not looked at. The kind is tested before the cast, which checks
// nothing itself.
RFCrosstabGob* rfFindCrosstabObject(const RFInstance& instance) {
    if (const RFBand* band = instance.report->foreground.get())
        for (const auto& object : band->objects)
            if (object->kind == RFObjectKind::crosstab)
                return static_cast<RFCrosstabGob*>(object.get());
    return nullptr;
}

// All or nothing: one name that is not allowed, or that comes twice, makes the whole list empty.
// Case doesn't distinguish names, so "Orders,orders" gives no names, but those returned keep their
// spelling.
std::vector<std::u16string> rfInstanceGetCrosstabDef(const RFInstance& instance) {
    const RFCrosstabGob* object = rfFindCrosstabObject(instance);
    std::vector<std::u16string> names;
    std::unordered_set<std::u16string> seen;
    for (std::u16string_view rest = object ? object->sourceNames : std::u16string_view(); !rest.empty();) {
        const std::u16string_view name = rest.substr(0, rest.find(u','));
        if (!isSourceName(name) || !seen.insert(ShrLower(name)).second)
            return {};
        names.emplace_back(name);
        // Skips the comma and the blanks behind it. In "orders, items" the search starts at 7 and
        // finds "items" at 8. At the end nothing is found, and `min` limits the step to what is
        // left. A blank before a comma stays part of the name, which is then refused.
        rest.remove_prefix(std::min(rest.find_first_not_of(u' ', name.size() + 1), rest.size()));
    }
    return names;
}

// The three lists may be changed by this call, because `listPlace` writes their texts back. The
// other fields are only passed on.
void rfImageCrosstab(RFImageRecord record, RFCrosstabGob& object) {
    listPlace(record, 0, object.lists.columns);
    listPlace(record, 4, object.lists.rows);
    listPlace(record, 8, object.lists.values);
    record.text(12, object.sourceNames);
    record.int8(24, object.isOnly);
    // Comes from the report's settings and not from the object.
    record.derived(25, uint8_t(record.instance().report->settings.hasDynamicCrosstab));
    record.expressions(28, {u"accessiblename", u"accessibledescription"});
    record.int32(36, object.accessibility.role);
    // These two texts go behind the fixed part, at `kCrosstabSize`.
    record.texts(kCrosstabSize, object.filter, object.columnOrder);
}
