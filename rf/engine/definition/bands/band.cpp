/*
 * Describes the attributes of bands, reads band statements into the report, writes them back and
 * finds the band that a name refers to. Each statement function picks its band and leaves the
 * reading to parseBand, which chooses the attribute table by presentation style and band kind. A
 * band owns its objects, and adding or unlinking one also notifies the layout. The display may
 * still have text to write into a band, so the text accessors let it finish first.
 */
#include "rf/engine/definition/bands/band.h"
#include "platform/rows_by.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <atomic>

namespace {

bool isRichText(const RFInstance& instance) {
    return instance.presentation == RFPresentation::richText;
}

// The text of a band in the rich-text style. Other styles have none, but let requests mention it.
constexpr RFAttributeCodec kBandText = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        auto text = context.readText();
        // The value is read before the style is checked, so that the scanner is past it either
        // way. In other styles a request then succeeds without effect, while a definition fails.
        if (!isRichText(context.instance))
            return context.isModifying();
        if (text)
            rfattribute::ownerAs<RFBand>(member)->setText(std::move(*text));
        return text || context.isModifying();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        const auto& text = rfattribute::ownerAs<RFBand>(member)->text();
        // Escaped here because answerText adds its text unchanged; the writer below passes the
        // plain text, since quoted() escapes it.
        if (!text.empty())
            context.answerText(rfSyntaxEscapeText(text));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        const auto& text = rfattribute::ownerAs<RFBand>(member)->text();
        if (!text.empty())
            writer.quoted(name, text);
    }};

// The order counts: the tables below take height as the first entry and height.autosize as the
// last, and kGroupHeight picks them by number.
constexpr RFAttribute kHeight[] = {
    integer<&RFBand::height>(u"height")
        .modifiedBetween(0, INT32_MAX)
        .ignoresBadValues()
        .alwaysWritten()
        .refreshes(RFModifyEffect::bandHeight),
    yesNo<&RFBand::heightAutosize>(u"height.autosize").refreshes(RFModifyEffect::autosize),
};
// Requests may set the height of a group band to anything.
constexpr RFAttribute kGroupHeight[] = {kHeight[0].modifiedBetween(INT32_MIN, INT32_MAX), kHeight[1]};

constexpr RFAttribute kPointer[] = {
    property<&RFBand::pointer>(u"pointer", RFExprKind::pointer).refreshes(RFModifyEffect::cursor),
};
constexpr RFAttribute kText[] = {custom(u"text", kBandText).refreshes(RFModifyEffect::relayout)};

struct KindInfo {
    std::u16string_view keyword;
    // Null for the kinds that visitors are not called for.
    int (IRFVisitor::*visit)(RFBand&);
};

// Rows stand in the order of RFBandKind, from 0 for background to 7 for summary; a row out of
// place would give a band another's keyword and visit. Group headers and page headers share the
// keyword "header".
constexpr CVRowsBy<RFBandKind, KindInfo> kKinds({
    {u"background", &IRFVisitor::VisitBackgroundBand},
    {u"detail", &IRFVisitor::VisitDetailBand},
    {u"footer", &IRFVisitor::VisitFooterBand},
    {u"foreground", &IRFVisitor::VisitForegroundBand},
    {u"header", nullptr},
    {u"trailer", nullptr},
    {u"header", &IRFVisitor::VisitHeaderBand},
    {u"summary", &IRFVisitor::VisitSummaryBand},
});

bool parseBand(RFCompileContext& context, RFBand& band) {
    // The rich-text style paints its bands itself and lets their text decide the height.
    static const RFAttributeTable richText({own<RFBand>(std::span(kHeight).first(1)), own<RFBand>(kText)});
    static const RFAttributeTable richTextSummary({own<RFBand>(std::span(kHeight).first(1)), own<RFBand>(kPointer)});

    // In the rich-text style a summary takes height and pointer, and every other band height and
    // text. Anything else is not in these tables.
    const RFAttributeTable& table = !isRichText(context.instance)      ? band.attributes()
                                    : band.kind == RFBandKind::summary ? richTextSummary
                                                                       : richText;
    if (!table.parse(context, band))
        return false;
    // The flag is only ever raised here, because a band without a pointer must not undo what
    // another band has set.
    context.instance.tracksPointer |= band.pointer != nullptr;
    return true;
}

RFBand& headerBand(RFRowframe& report, int number) {
    // Statements count from 1 and the index from 0. A number of 0 or less means the first header,
    // which must already exist.
    int index = std::max(number, 1) - 1;
    if (index == 0)
        return *report.headers.front();
    // Inserting before the first higher index keeps the headers sorted even when statements come
    // out of order: with indexes 0 and 2 present, number 2 gets index 1 and lands between them.
    auto place = std::find_if(report.headers.begin(), report.headers.end(),
                              [&](const auto& header) { return header->index >= index; });
    RFBand& band = **report.headers.insert(place, std::make_unique<RFBand>(report.instance, RFBandKind::header));
    band.index = index;
    return band;
}

RFBand& madeOnDemand(std::unique_ptr<RFBand>& band, RFInstance& instance, RFBandKind kind) {
    if (!band)
        band = std::make_unique<RFBand>(instance, kind);
    return *band;
}

// "header.2" and "trailer.2" name bands of the second group. While a definition is read, its groups still have the
// levels of their statements.
RFBand* groupBand(RFCompileContext& context, std::u16string_view name) {
    size_t dot = name.find(u'.');
    std::u16string_view kind = name.substr(0, dot);
    // Without a dot the kind is the whole name, so both conditions are needed to turn away a plain
    // "header".
    if (dot == name.npos || (kind != u"header" && kind != u"trailer"))
        return nullptr;
    auto number = RFValue::parse(name.substr(dot + 1), RFValueType::longInteger);
    if (!number)
        return nullptr;
    // "header.2" looks for level 2 in a definition but for level 1 in a request. The type of the
    // context decides, not isModifying(), so a request that creates a whole statement still counts
    // from 0.
    int level = int(number->view().longInteger) - (dynamic_cast<RFModifyContext*>(&context) ? 1 : 0);
    for (const auto& group : context.instance.report->groups)
        if (group->level == level)
            return kind == u"header" ? &group->header : &group->trailer;
    return nullptr;
}

} // namespace

std::span<const RFAttribute> rfGroupBandHeightAttributes() {
    return kGroupHeight;
}

std::span<const RFAttribute> rfBandPointerAttributes() {
    return kPointer;
}

const RFAttributeTable& RFBand::attributes() const {
    // kHeight is split so that background and pointer come between height and height.autosize.
    static const std::vector<RFAttributeSection> common = {
        own<RFBand>(std::span(kHeight).first(1)), group<&RFBand::background>(rfBandBackgroundAttributes()),
        own<RFBand>(kPointer), own<RFBand>(std::span(kHeight).last(1))};
    static const RFAttributeTable withoutText(common);
    static const RFAttributeTable withText = [] {
        auto sections = common;
        RFAttributeSection text = own<RFBand>(kText);
        // The table serves all styles, so that requests can name the text in each of them, but
        // only the rich-text style writes it.
        text.isWritten = [](const RFObject& band) { return isRichText(static_cast<const RFBand&>(band).instance); };
        sections.push_back(text);
        return RFAttributeTable(std::move(sections));
    }();
    bool hasText = kind == RFBandKind::header || kind == RFBandKind::detail || kind == RFBandKind::footer;
    return hasText ? withText : withoutText;
}

void RFBand::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    // Requests can bring most bands no lower than 0, but group bands may go below, hence the
    // comparison with <=.
    if (attribute.name == u"height" && height <= 0)
        instance.states.of<RFBandsLeftOut>().bands.insert(this);
    instance.tracksPointer |= pointer != nullptr;
    context.effects.set(RFModifyEffect::repaint);
}

void RFBand::WriteSyntax(RFSyntaxWriter& writer) const {
    writer.raw(kKinds[kind].keyword);
    // A lone header is written without a number. With several, each gets its index plus one, so
    // index 1 becomes header[2], which headerBand turns back into 1.
    if (kind == RFBandKind::header && instance.report->headers.size() > 1)
        writer.raw(u"[" + ShrIntegerText(index + 1) + u"]");
    writer.raw(u"(");
    attributes().write(writer, *this);
    writer.raw(u")\r\n");
}

int RFBand::Accept(IRFVisitor& visitor) {
    auto visit = kKinds[kind].visit;
    // The two group kinds have no visit in the table and answer 1 without calling the visitor.
    return visit ? (visitor.*visit)(*this) : 1;
}

const std::u16string& RFBand::text() const {
    // What the display still has to write may change m_text, so it must be done before the text is
    // read. The caller gets a reference, and a later setText changes what it sees.
    instance.display->finishWriting();
    return m_text;
}

void RFBand::setText(std::u16string text) {
    // One counter serves all bands, so no two calls give the same number, even for equal texts or
    // from different threads. A changed number therefore shows that a text was set without
    // comparing the texts.
    static std::atomic<int64_t> texts = 0;
    instance.display->finishWriting(); // or it would replace the new text later
    m_text = std::move(text);
    m_textNumber = ++texts;
}

int64_t RFBand::textNumber() const {
    // Finishing first makes the number belong to the same text that text() would return.
    instance.display->finishWriting();
    return m_textNumber;
}

void RFBand::AppendGob(std::unique_ptr<RFGob> gob) {
    instance.layout->objectsChanged();
    // Set before the move, which leaves the pointer empty. At the end of the list the object is
    // painted last, over the others.
    gob->band = this;
    objects.push_back(std::move(gob));
}

void RFBand::PrependGob(std::unique_ptr<RFGob> gob) {
    instance.layout->objectsChanged();
    gob->band = this;
    // At the front the object is painted first, beneath the others.
    objects.insert(objects.begin(), std::move(gob));
}

std::unique_ptr<RFGob> RFBand::UnlinkGob(RFGob& gob) {
    auto found = std::find_if(objects.begin(), objects.end(), [&](const auto& object) { return object.get() == &gob; });
    // An object that stands in another band gives null, and the layout is not disturbed.
    if (found == objects.end())
        return nullptr;
    instance.layout->objectsChanged();
    // Taken out before the erase, which would otherwise destroy the object. From here on the
    // caller owns it.
    auto owned = std::move(*found);
    objects.erase(found);
    owned->band = nullptr;
    return owned;
}

int RFBand::CountGobsOfKind(RFObjectKind wanted) const {
    return int(std::count_if(objects.begin(), objects.end(), [&](const auto& gob) { return gob->kind == wanted; }));
}

bool rfSyntaxParseHeader(RFCompileContext& context, int number) {
    RFBand& band = headerBand(*context.instance.report, number);
    // The first header exists before its statement is read, so old values are cleared and an
    // attribute left out counts as unset. Detail, footer and summary are not reset and keep what
    // the statement doesn't mention.
    band.height = 0;
    band.heightAutosize = false;
    band.background = {};
    band.pointer = nullptr;
    return parseBand(context, band);
}

bool rfSyntaxParseDetail(RFCompileContext& context) {
    return parseBand(context, *context.instance.report->detail);
}

bool rfSyntaxParseFooter(RFCompileContext& context) {
    return parseBand(context, *context.instance.report->footer);
}

bool rfSyntaxParseSummary(RFCompileContext& context) {
    return parseBand(context, *context.instance.report->summary);
}

// As in header[2].
static RFBand* numberedHeader(RFCompileContext& context, int number) {
    const auto& headers = context.instance.report->headers;
    // Only looks, unlike headerBand, which makes a missing header. Number 3 matches index 2.
    const auto found = std::ranges::find_if(headers, [&](const auto& band) { return band->index + 1 == number; });
    if (found != headers.end())
        return found->get();
    const std::u16string band = u"header[" + ShrIntegerText(number) + u"]";
    context.refuse(u"There is no band " + band + u": its statement, " + band + u"(height=...), must stand before.");
    return nullptr;
}

RFBand* rfSyntaxParseBandRef(RFCompileContext& context) {
    const auto name = context.readWord();
    if (!name)
        return nullptr;
    if (context.scanner.next(ShrTokenClass::punctuation) == u"[") {
        const auto number = context.readInteger();
        // Only headers can be numbered, so detail[1] names nothing. A number below 1 counts as 1,
        // as it does in a header's own statement.
        const bool isWhole = number && context.scanner.accept(u']') && *name == u"header";
        return isWhole ? numberedHeader(context, std::max(*number, 1)) : nullptr;
    }

    RFRowframe& report = *context.instance.report;
    if (*name == u"detail")
        return report.detail.get();
    // Without a number the first header is meant.
    if (*name == u"header")
        return report.headers.front().get();
    if (*name == u"footer")
        return report.footer.get();
    if (*name == u"summary")
        return report.summary.get();
    // Background and foreground may not exist yet: just naming one makes it, and the report owns
    // it from then on.
    if (*name == u"background")
        return &madeOnDemand(report.background, report.instance, RFBandKind::background);
    if (*name == u"foreground")
        return &madeOnDemand(report.foreground, report.instance, RFBandKind::foreground);
    // Left for last because only names with a dot, as in trailer.1, can succeed here. Whatever
    // remains gets a remark about the unknown band.
    RFBand* const band = groupBand(context, *name);
    if (!band)
        context.refuse(rfUnknownBand(*name));
    return band;
}
