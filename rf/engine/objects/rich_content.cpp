/*
 * Finds the rich text that an object shows at a row, parses it and breaks it to the object's
 * width. rfLayOutRichText first gathers a description of the source and compares it with that of
 * the object's last layout, so it parses again only when the source or the look has changed.
 * Heights come from that same layout. The kept layouts and the names already warned about live in
 * the states of the instance. Everything but rfShowsRichText takes for granted that the object
 * shows rich text.
 */
#include "rf/engine/objects/rich_content.h"

#include "platform/richtext/rtf.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/blob_source.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/picture_files.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/log.h"

#include <cmath>
#include <set>

namespace {

// What an object shows, before it is read.
struct Content {
    std::u16string text;
    bool isFileName = false;
    std::string blob = {}; // a copy: its temporary file must not outlive the row
    bool operator==(const Content&) const = default;
};

// One entry per object, not per row: going to a row with other content replaces it.
struct LastLayouts {
    struct Entry {
        Content content;
        CVRichLook look;
        std::shared_ptr<CVRichLayout> layout;
    };
    std::unordered_map<const RFGob*, Entry> byObject;
};

struct MissingFiles {
    std::set<std::u16string> names; // files whose absence was reported already
};

bool isSwitchedOff(const RFInstance& instance) {
    const RFHostSettings* settings = instance.states.find<RFHostSettings>();
    return settings && !settings->hasRichTextEditors;
}

// The cast is unchecked, so the object must be a computed field. Without an expression the kind is
// any, which matches neither of the rich text kinds.
RFExprKind kindOfField(const RFGob& object) {
    const RFProperty& expression = static_cast<const RFComputeGob&>(object).expression;
    return expression ? expression->kind : RFExprKind::any;
}

Content contentOf(RFInstance& instance, const RFGob& object, int row) {
    if (const RFBlobSource* source = rfBlobSourceOf(object)) {
        // A missing cell or a failed read leaves the blob empty, and read() then ends up with
        // empty text.
        const RFBlobCell* cell = rfBlobCellOf(instance, *source, rfRowOfBlob(object, row));
        return {.blob = cell ? cell->content.read().value_or("") : ""};
    }
    if (object.kind == RFObjectKind::column) {
        const auto& column = static_cast<const RFColumnGob&>(object);
        // The row is the first of its line: with row 4 and rowInDetail 1 the item comes from row
        // 5.
        const RFValueView item = instance.columns->primary.item(row + column.rowInDetail, column.column);
        return {item.isNull() ? u"" : item.asText()};
    }
    // Whatever gets here is cast to a computed field. The text may lie in the local buffer, so it
    // is copied before the buffer goes.
    RFShownText buffer;
    const bool isFileName = kindOfField(object) == RFExprKind::richTextFile;
    return {std::u16string(static_cast<const RFComputeGob&>(object).GetText(instance, row, buffer)), isFileName};
}

CVRichText read(RFInstance& instance, const Content& content) {
    if (!content.blob.empty())
        return cvReadRtfFile(content.blob);
    // An empty file name counts as empty text, so it causes neither a search nor a warning.
    if (!content.isFileName || content.text.empty())
        return cvReadRtf(content.text);
    const std::optional<std::u16string> file =
        cvFindFile(rfPictureFile(instance, instance.report->ResolveResourceName(content.text)));
    const std::optional<std::string> bytes = file ? cvReadNamedFile(*file) : std::nullopt;
    const bool isReadable = bytes && cvIsRtfFile(*bytes);
    // The name is inserted only when the file is unreadable, and second is true just the first
    // time, so later reads do not repeat the warning.
    if (!isReadable && instance.states.of<MissingFiles>().names.insert(content.text).second)
        ShrLog(ShrLogSeverity::warning, u"The rich text file \"" + content.text +
                                            (bytes ? u"\" is no RTF: save it as such." : u"\" cannot be read."));
    return cvReadRtfFile(isReadable ? *bytes : "");
}

} // namespace

bool rfShowsRichText(const RFInstance& instance, const RFGob& object) {
    if (object.kind == RFObjectKind::column)
        return static_cast<const RFColumnGob&>(object).edit.control().isRichText && !instance.isQueryMode;
    if (object.kind == RFObjectKind::compute)
        return kindOfField(object) == RFExprKind::richText || kindOfField(object) == RFExprKind::richTextFile;
    return object.kind == RFObjectKind::tableBlob && rfBlobSourceOf(object)->fileType == RFBlobFileType::rtf;
}

CVRichText rfRichTextOf(RFInstance& instance, const RFGob& object, int row) {
    return read(instance, contentOf(instance, object, row));
}

std::shared_ptr<CVRichLayout> rfLayOutRichText(RFInstance& instance, const RFGob& object, int row) {
    Content content = contentOf(instance, object, row);
    CVRichLook look = rfRichLook(instance, object, row);
    LastLayouts::Entry& last = instance.states.of<LastLayouts>().byObject[&object];
    if (!last.layout || last.content != content || last.look.width != look.width || last.look.format != look.format ||
        last.look.pixelsPerInch != look.pixelsPerInch) {
        auto layout = std::make_shared<CVRichLayout>(read(instance, content), look);
        last = {std::move(content), std::move(look), std::move(layout)};
    }
    // Shared ownership keeps a caller's layout alive when a later row replaces the entry.
    return last.layout;
}

int32_t rfRichTextHeight(RFInstance& instance, const RFGob& object, int row) {
    int32_t height = isSwitchedOff(instance) ? 0 : rfLayOutRichText(instance, object, row)->heightInOnePiece();
    if (height == 0 && !instance.units.isOnPaper()) // somebody may want to write in it
        height = CVRichLayout(CVRichText::ofPlainText(u" "), rfRichLook(instance, object, row)).height();
    return object.flags.has(RFObjectFlag::keepsMinimumHeight) ? std::max(height, object.GetHeight(instance, row))
                                                              : height;
}

CVRichLook rfRichLook(const RFInstance& instance) {
    const RFUnits& units = instance.units;
    CVRichLook look;
    // 96 pixels per inch at zoom 150 give 144; a zoom of 0 or less counts as full size. The floor
    // of 1 matters because halfPoints is divided by this.
    look.pixelsPerInch =
        std::max(1., (units.isOnPaper() ? units.printerY : units.screenY) * (units.zoom > 0 ? units.zoom / 100. : 1));
    return look;
}

CVRichLook rfRichLook(RFInstance& instance, const RFGob& object, int row) {
    CVRichLook look = rfRichLook(instance);
    look.width = object.GetWidth(instance, row);
    if (const auto* lettered = dynamic_cast<const RFLetteredGob*>(&object)) {
        const CVFont font = lettered->fontAt(instance, row);
        const CVFontSpec& spec = font.spec();
        // A negative height is that of the letters alone; otherwise the measured height of the
        // font is taken without its internal leading.
        const double size = spec.exactSize > 0 ? spec.exactSize
                            : spec.height < 0  ? -spec.height
                                               : font.metrics().height - font.metrics().internalLeading;
        // 144 half points make an inch: a size of 16 at 96 pixels per inch gives 24, which is 12
        // points.
        look.format = {
            .face = spec.face,
            .family = spec.family,
            .halfPoints = int(std::lround(size * 144 / look.pixelsPerInch)),
            .color = rfResolveColor(uint32_t(rfInstanceEvalInteger(instance, row, lettered->color, kWindowTextColor)))};
    }
    return look;
}

std::u16string rfReportRichTextPlainText(RFInstance& instance, std::u16string_view richText) {
    return isSwitchedOff(instance) ? std::u16string() : cvReadRtf(richText).plainText();
}
