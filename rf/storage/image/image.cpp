// The report's own record, which is entry 1, with its bands, groups and tree.
#include "rf/storage/image/image.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/storage/image/places.h"
#include "runtime/storage/bytes.h"

namespace {

// Sizes in bytes, which must cover the highest offset used below: the report ends with a 32-bit
// number at 356, a band with a 16-bit one at 114. A group is followed by four bytes for each
// break.
constexpr size_t kReportSize = 360, kBandSize = 116, kGroupSize = 40;
// Offsets in the report's record that saving and loading must agree on; restoreOrder finds the
// table again through the first.
constexpr size_t kTable = 60, kGroups = 88;

// One description serves both directions: the same calls write the band when saving and fill it
// when loading. An offset changed here therefore changes in both, and images saved before would be
// read wrongly.
void band(RFImageRecord record, RFBand& band) {
    const bool isOfGroup = band.kind == RFBandKind::groupHeader || band.kind == RFBandKind::groupTrailer;
    record = record.of(band);
    record.int32(8, band.height);
    // The index is taken from the image for headers alone. For other bands it is passed as a
    // derived value, a temporary, so the image cannot change it.
    if (band.kind == RFBandKind::header)
        record.int16(108, band.index);
    else
        record.derived(108, int16_t(band.index));
    record.derived(110, int16_t(band.kind == RFBandKind::detail || band.kind == RFBandKind::summary));
    record.derived(112, int16_t(!isOfGroup));
    record.int16(114, band.heightAutosize);
    record.derived(100, rfImageObjects(record.at(96), band));
    record.expression(104, u"pointer");
    rfImageBandBackground(record.at(12));
    // Runs after the expressions, because it looks at the pointer just read. A negative height
    // becomes 0. The flag is only ever switched on, so a band without a pointer does not undo what
    // an earlier one set.
    if (record.isLoading()) {
        band.height = std::max(band.height, 0);
        band.instance.tracksPointer |= band.pointer != nullptr;
    }
}

// Size 0 tells that there is no band to save. When loading, the band is made inside the callback,
// just before it is filled, so a report without this band keeps a null pointer.
void singleBand(RFImageRecord holder, std::unique_ptr<RFBand>& kept, RFBandKind kind) {
    holder.part(0, kept ? kBandSize : 0, [&](RFImageRecord record) {
        if (!kept)
            kept = std::make_unique<RFBand>(record.instance(), kind);
        band(record, *kept);
    });
}

void bands(RFImageRecord record, RFRowframe& report) {
    singleBand(record.at(80), report.background, RFBandKind::background);
    singleBand(record.at(84), report.foreground, RFBandKind::foreground);
    auto& headers = report.headers;
    // Headers that the report already has are filled first; a new one is added when the index
    // reaches the end of the list.
    record.chain(64, {headers.size(), [](size_t) { return kBandSize; }}, [&](RFImageRecord header, size_t index) {
        if (index == headers.size())
            headers.push_back(std::make_unique<RFBand>(report.instance, RFBandKind::header));
        band(header, *headers[index]);
        // Headers must come in the order of their indexes, starting at 0 or above. Equal ones are
        // accepted: 0, 1, 1 passes and 1, 0 does not.
        header.require(headers[index]->index >= (index == 0 ? 0 : headers[index - 1]->index));
    });
    singleBand(record.at(68), report.footer, RFBandKind::footer);
    singleBand(record.at(72), report.detail, RFBandKind::detail);
    singleBand(record.at(76), report.summary, RFBandKind::summary);
}

// Reading sort keys adds their totals to the report's lists. These are restored, because saving must not change the
// report.
std::vector<RFSortKey> sortKeysOf(const RFGroup& group, RFInstance& instance) {
    // A full copy, since the lists are put back as a whole and not by taking out what was added.
    const RFAggregateLists before = instance.columns->aggregates;
    // Receives the error text of the reader, which is dropped: the caller goes on with the keys
    // returned.
    std::u16string ignored;
    std::vector<RFSortKey> keys = rfReadSortKeys(instance, group.sort, false, ignored);
    instance.columns->aggregates = before;
    return keys;
}

// Header and trailer are members of the group, so their parts have a fixed size and need no test
// for null as in singleBand.
void group(RFImageRecord record, RFGroup& group) {
    record.derived(28, int16_t(group.level));
    // Comes before the loop over the breaks, which relies on the list having its final length. The
    // arguments say that the references start after the fixed 40 bytes and take four each.
    record.count(30, group.breaks, kGroupSize, 4);
    record.int8(36, group.startsPage);
    record.int8(37, group.restartsPageCount);
    record.int8(38, group.suppressesHeader);
    record.part(8, kBandSize, [&](RFImageRecord header) { band(header, group.header); });
    record.part(12, kBandSize, [&](RFImageRecord trailer) { band(trailer, group.trailer); });
    rfImageSortList(record.at(16), group.sort,
                    group.sort.empty() ? std::vector<RFSortKey>() : sortKeysOf(group, record.instance()));
    // The third break, with index 2, stands at 40 + 4 * 2 = 48.
    for (size_t index = 0; index < group.breaks.size(); ++index)
        record.expression(kGroupSize + 4 * index, group.breaks[index], RFExprKind::any);
    rfImageTotals(record.at(20), group.level, false);
    // A group must have at least one break and no null among them. The test stands after the loop,
    // since the breaks are filled there.
    record.require(!group.breaks.empty() && std::ranges::count(group.breaks, nullptr) == 0);
}

void groups(RFImageRecord record, RFRowframe& report) {
    auto& groups = report.groups;
    // A group with three breaks takes 40 + 4 * 3 = 52 bytes.
    const auto size = [&](size_t index) { return kGroupSize + 4 * groups[index]->breaks.size(); };
    // Unlike the headers, a group is added for each record when loading, so the list must be empty
    // at the start, or `index` would point to an older group.
    record.chain(kGroups, {groups.size(), size}, [&](RFImageRecord stored, size_t index) {
        if (stored.isLoading())
            groups.push_back(std::make_unique<RFGroup>(report.instance));
        group(stored, *groups[index]);
    });
}

void tree(RFImageRecord record, RFTree& tree) {
    // The image holds one less than the tree does: 3 is stored as 2.
    int32_t expandedLevels = tree.expandedLevels - 1;
    record.derived(0, int32_t(tree.levels.size()));
    record.int32s(4, tree.showsLines, tree.showsLeafLines, tree.indent, tree.showsIcons);
    record.int32(28, tree.type);
    record.int32(36, expandedLevels);
    // Limits what was read before adding 1 again: -5 gives 1, and the largest 32-bit number is
    // first cut by one, so that the sum cannot overflow. When saving, a value of 1 or more comes
    // back unchanged.
    tree.expandedLevels = std::clamp(expandedLevels, 0, INT32_MAX - 1) + 1;
    record.int16(40, tree.buttonAlignment);
    const RFImageRecord::Chain levels = {tree.levels.size(), [](size_t) { return size_t(32); }, 16, 20};
    // The chain is the argument, so the levels are handled first and its result is then stored at
    // 24.
    record.derived(24, record.chain(20, levels, [&](RFImageRecord level, size_t index) {
        if (level.isLoading())
            tree.levels.push_back(std::make_unique<RFTreeLevel>());
        level.of(*tree.levels[index])
            .expressions(0, {u"expandedtreenodeiconname", u"collapsedtreenodeiconname",
                             u"expandedtreenodeicontranscolor", u"collapsedtreenodeicontranscolor"});
    }));
    // The part is written if an option is on or if the tree is already marked as having one. The
    // callback sets that mark, so a tree loaded with this part keeps it when saved, even with both
    // options off.
    const bool hasOptions = tree.hasOptions || tree.selectsNodeByMouse || tree.isRightToLeft;
    record.part(32, hasOptions ? 32 : 0, [&](RFImageRecord more) {
        tree.hasOptions = true;
        more.int32s(0, tree.selectsNodeByMouse, tree.isRightToLeft);
    });
}

void viewport(RFImageRecord record, RFViewport3D& view) {
    // Set when loading too, because rest() saves this part only for a view that is given.
    view.isGiven = true;
    // Twelve numbers of four bytes fill offsets 0 to 47, and the twelve expressions below fill 48
    // to 95, together the 96 bytes that rest() asks for.
    record.int32s(0, view.cameraDistance, view.cameraElevation, view.cameraRotation, view.animationDuration,
                  view.animationTransitions, view.turnsToClickedPage, view.pagesWidth, view.pagesHeight,
                  view.perspective, view.quality, view.isOrthogonal, view.refreshesOnMouseOver);
    record.of(view).expressions(48, {u"pages.total.visible", u"pages.focal.position", u"reflection", u"rotation.x",
                                     u"rotation.y", u"rotation.z", u"scaling.width", u"scaling.height",
                                     u"translation.x", u"translation.y", u"translation.z", u"transparency"});
}

// Needs the detail band, the footer and at least one header, so it has to run after bands().
void richText(RFImageRecord record, RFRowframe& report) {
    RFRichTextSettings& rich = report.settings.richText;
    RFBand* const bands[] = {report.detail.get(), report.headers.front().get(), report.footer.get()};
    for (size_t part = 0; part < std::size(bands); ++part) {
        // The text is copied out, written or replaced, and then set again. When saving, the band
        // gets back the text it had.
        std::u16string text = bands[part]->text();
        record.text(4 * part, text);
        bands[part]->setText(std::move(text));
    }
    record.int32s(20, rich.backColor, rich.inputFieldBackColor);
    // Computed from the units on each save and passed as a temporary, so a number in the image
    // does not override it.
    record.derived(28, int16_t(int(report.instance.units.kind) == 2 ? 1000 : 2540)); // units for an inch
    record.bits32(32, {{0x80000000, &rich.hasHeaderFooter},
                       {0x40000000, &rich.wrapsWords},
                       {0x20000000, &rich.hasPopMenu},
                       {0x10000000, &rich.showsPictureFrames},
                       {0x08000000, &rich.showsInputFieldNames},
                       {0x04000000, &rich.showsInputFields},
                       {0x02000000, &rich.showsTabs},
                       {0x01000000, &rich.showsSpaces},
                       {0x00800000, &rich.showsReturns},
                       {0x00400000, &rich.hasTabBar},
                       {0x00200000, &rich.hasRulerBar},
                       {0x00100000, &rich.hasToolBar},
                       {0x00080000, &rich.isDisplayOnly}});
    record.bits32(36, {{0x80000000, &rich.hasStatusBar}, {0x40000000, &rich.showsControlCharacters}});
}

// Works on the report's own record, not on a part: the offsets run from 4 to 57, and 20 is left
// for the picture file, which rest() handles.
void background(RFImageRecord record, RFReportBackground& back) {
    record.int32s(4, back.color, back.gradientColor, back.gradientRepetitionCount, back.gradientRepetitionLength);
    record.int16s(24, back.brushMode, back.transparency, back.gradientTransparency, back.gradientAngle,
                  back.gradientRepetitionMode, back.gradientFocus, back.gradientScale, back.gradientSpread,
                  back.pictureMode, back.pictureScaleX, back.pictureScaleY, back.pictureClipLeft, back.pictureClipRight,
                  back.pictureClipTop, back.pictureClipBottom, back.pictureBlur, back.pictureTransparency);
}

void paper(RFImageRecord record, RFPrintSettings& print, RFLabelSettings& label) {
    record.int32s(168, print.marginLeft, print.marginRight, print.marginTop, print.marginBottom, print.columnsWidth);
    record.int16s(188, print.orientation, print.paperSize, print.paperSource, print.copies, print.quality, print.color,
                  print.duplex, print.scale, print.columns, print.pageRangeInclude);
    record.bits32(216, {{0x08000000, &print.mayUseDefaultPrinter},
                        {0x20000000, &print.overridesPrintJob},
                        {0x40000000, &print.clipsText}});
    record.int16s(224, label.width, label.height, label.rows, label.rowsSpacing, label.columns, label.columnsSpacing,
                  label.isTopDown, label.isSheet, label.shape, label.ellipseHeight, label.ellipseWidth);
    record.int32s(264, print.customPageWidth, print.customPageLength);
    // At least one column, even if the image says 0 or less; this is corrected quietly, while the
    // values below make the image invalid.
    if (record.isLoading())
        print.columns = std::max<int16_t>(print.columns, 1);
    // Rejects an orientation outside 0 to 3 and negative widths or lengths.
    record.require(print.orientation >= 0 && print.orientation <= 3 && print.columnsWidth >= 0 &&
                   print.customPageWidth >= 0 && print.customPageLength >= 0);
}

void switches(RFImageRecord record, RFRowframe& report) {
    RFReportSettings& settings = report.settings;
    RFPrintSettings& print = settings.print;
    // A local copy, because the report answers this through a method and has no field whose
    // address could be given to bits32.
    bool selectsByMouse = report.selectsByMouse();
    record.bits32(252, {{0x4, &print.previewHasRulers},
                        {0x10, &settings.isReadOnly},
                        {0x20, &settings.showsDefinition},
                        {0x100, &selectsByMouse},
                        {0x1000, &report.instance.units.isPreview}});
    // The setting is touched only when the bit differs from the report's own answer. Nothing
    // differs when saving, so the setting stays as it was.
    if (selectsByMouse != report.selectsByMouse())
        settings.selectsByMouse = selectsByMouse;
    record.bits32(256, {{0x80, &report.instance.isQuiet},
                        {0x20000, &settings.grid.movesColumns},
                        {0x80000, &print.isCollated},
                        {0x10000000, &print.asksFirst}});
    record.bits32(260, {{0x2, &settings.pushesCutControlToNextPage},
                        {0x8, &print.previewHasBackground},
                        {0x10, &print.hasBackground},
                        {0x40, &settings.showsBackColorOnXP},
                        {0x800, &print.previewHasOutline},
                        {0x4000, &settings.scrollsByPage},
                        {0x40000, &settings.replacesTabWithSpace},
                        {0x200000, &settings.hidesGrayLine},
                        {0x4000000, &settings.isHtml},
                        {0x40000000, &print.previewHasButtons},
                        {0x80000000, &print.hasButtons}});
    // These have no bit in the words above, and stand in the first spare one.
    record.bits32(336, {{0x1, &settings.hasDynamicCrosstab}, {0x2, &report.output->xmlImport->traces}});
}

// Comes first in both directions. When loading, the presentation read here decides later whether
// there is a rich text part.
void numbers(RFImageRecord record, RFRowframe& report) {
    RFInstance& instance = report.instance;
    RFReportSettings& settings = report.settings;
    background(record, settings.background);
    record.int32(128, settings.timerInterval);
    record.derived(136, int32_t(instance.contentWidth));
    // The groups are read after this when loading, so the count is derived from the list and not
    // taken from the image.
    record.derived(140, int16_t(report.groups.size())); // the level of the leaves, if it is a tree
    record.int16(142, instance.units.kind);
    record.int32(144, settings.grid.lineColor);
    record.int16s(148, settings.grid.lines, instance.presentation, settings.fontBias, settings.grid.rowResize);
    paper(record, settings.print, settings.label);
    record.int32(248, instance.rowsPerDetail);
    record.derived(332, int32_t(1000));
    record.int32(356, settings.exportFormat);
    // The units and the presentation are tested as the raw 16-bit numbers of the record, at the
    // offsets used above: 142 for the units, and 150 for the presentation, the second of the
    // numbers from 148.
    if (record.isLoading())
        record.require(RFRange{0, 3}.contains(record.read<int16_t>(142)) &&
                       RFRange{0, 9}.contains(record.read<int16_t>(150)) && instance.rowsPerDetail >= 1);
    switches(record, report);
}

// Parts that are loaded last, because no other record depends on them.
void rest(RFImageRecord record, RFRowframe& report) {
    RFReportSettings& settings = report.settings;
    record.part(328, report.viewport3D.isGiven ? 96 : 0,
                [&](RFImageRecord view) { viewport(view, report.viewport3D); });
    rfImageWebSettings(record, report);
    record.part(324, report.tree ? 44 : 0, [&](RFImageRecord stored) {
        // The tree is created only when its part is present in the image, so a report of another
        // kind keeps a null tree.
        if (!report.tree)
            report.tree = std::make_unique<RFTree>(report);
        tree(stored, *report.tree);
    });
    rfImageExportSettings(record, report);
    record.expression(272, settings.pointer, RFExprKind::pointer);
    rfImageTotals(record.at(100), kOverObject);
    rfImageTotals(record.at(92), kOverPage);
    record.text(124, settings.sparse);
    record.texts(156, settings.print.documentName, settings.print.printerName, settings.print.fileName);
    record.text(208, settings.print.pageRange);
    record.text(20, settings.background.pictureFile);
    record.text(220, settings.label.name);
    record.text(276, report.instance.messageTitle);
}

// Depends on numbers() for the presentation and on bands() for the bands whose texts it exchanges.
void richTextPart(RFImageRecord record, RFRowframe& report) {
    if (report.instance.presentation == RFPresentation::richText)
        record.part(280, 36, [&](RFImageRecord stored) { richText(stored, report); });
}

// Restores numbers that depend on the order of statements in a text; an image stores them.
void restoreOrder(RFImageRecord record, RFRowframe& report) {
    constexpr int kFirstField = 1001;
    auto& fields = report.computedFields;
    // Subtracting 1 as an unsigned 16-bit number moves 0 to 65535, so fields without a number go
    // last; the stable sort keeps their order. Numbers 1003, 0, 1001 are sorted as 1001, 1003, 0.
    std::ranges::stable_sort(fields, {}, [](const RFComputeGob* field) { return uint16_t(field->number - 1); });
    // The sorted fields are then numbered without gaps: the three above become 1001, 1002 and
    // 1003. Numbers end at 32000, at place 30999; fields after that get 0.
    for (size_t place = 0; place < fields.size(); ++place)
        fields[place]->number = kFirstField + place <= 32000 ? int16_t(kFirstField + place) : 0;

    RFColumnTable& table = *report.instance.columns;
    // Opened as shared, because loading the table has opened this record before, and a plain
    // record cannot be opened twice.
    const RFImageRecord columns(*record.reader, record.read<uint32_t>(kTable), RFImageReader::Use::shared);
    // Starts at 1, so the column at place 0 is left alone.
    for (int number = 1; number < table.count(); ++number) {
        // For column 1 the reference is read at 132 + 60 + 8 = 200. An entry that belongs to no
        // loaded object gives null here.
        RFGob* object = record.reader->objects[columns.read<uint32_t>(132 + 60 * size_t(number) + 8)];
        // The kind is tested before the cast, since the reference may lead to an object of another
        // kind.
        auto* column = object && object->kind == RFObjectKind::column ? static_cast<RFColumnGob*>(object) : nullptr;
        // The object must itself name this column. If the two disagree, the table keeps what it
        // had.
        if (column && column->column == number)
            table.columns[size_t(number)].object = column;
    }
}

// Whether the running report differs from its definition: a dynamic crosstab adds columns and objects, and a composite
// report changes its objects.
bool hasOutgrownDefinition(const RFInstance& instance) {
    return rfDesignCopyOf(instance) ||
           (instance.presentation == RFPresentation::composite && instance.report->isStarted());
}

} // namespace

std::optional<std::string> rfImageSaveReport(RFInstance& instance, int version) {
    // Saves a copy made from the definition in its place and leaves the running report as it is.
    // The copy goes through the same tests again. Without a copy there is no image.
    if (hasOutgrownDefinition(instance)) {
        const auto definition = rfCopyDefinition(instance);
        return definition ? rfImageSaveReport(*definition, version) : std::nullopt;
    }
    // The text of the file has to be in the image, so it is read into a copy first. If the copy or
    // the reading fails, nothing is saved.
    if (rfLacksLetterText(*instance.report)) { // an image names no file
        const auto definition = rfCopyDefinition(instance);
        if (!definition)
            return std::nullopt;
        // A definition as text does not name the file either, which lies beside the libraries.
        definition->report->settings.richText.initialFile = instance.report->settings.richText.initialFile;
        // Needed before the file is read, since it is looked for beside the libraries.
        definition->libraries = instance.libraries;
        return rfReadInitialFile(*definition->report) ? rfImageSaveReport(*definition, version) : std::nullopt;
    }
    RFRowframe& report = *instance.report;
    RFImageWriter writer(instance);
    // Must be the first entry added: the report's record has to be entry 1, where
    // rfImageLoadReport opens it.
    const RFImageRecord record(writer, writer.add(kReportSize));
    numbers(record, report);
    bands(record, report);
    groups(record, report);
    richTextPart(record, report);
    rfImageTable(record.at(kTable), report);
    rest(record, report);
    // Stands after the calls above because the map of objects grows while they write.
    record.derived(120, int32_t(writer.objects.size()));
    // Gives nothing if the definition did not fit; the steps before do not stop at such an error.
    return writer.container(version);
}

// Expressions are compiled while they are read, so columns and objects that they may name must be read first.
std::unique_ptr<RFInstance> rfImageLoadReport(const RFExtensions& extensions, std::string_view image, VmContext* host) {
    std::unique_ptr<RFInstance> instance = rfNewInstance(extensions, host);
    RFRowframe& report = *instance->report;
    RFImageReader reader(*instance, image);
    const RFImageRecord record(reader, 1, RFImageReader::Use::record);
    // Checked before a field is read, as the offsets below reach up to the last of the 360 bytes.
    // A longer record is accepted.
    if (!record.require(record.loadedSize() >= kReportSize))
        return nullptr;
    numbers(record, report);
    report.settleSettings();
    ++instance->metricsGeneration;
    rfImageTable(record.at(kTable), report);
    // The table may fail to load, and the steps after this use the columns without testing for
    // null.
    if (!record.require(instance->columns != nullptr))
        return nullptr;
    // Groups are read before bands, though they are saved after them. This works because records
    // refer to each other by number, so their order in the image does not matter.
    groups(record, report);
    bands(record, report);
    richTextPart(record, report);
    rest(record, report);
    // One test is enough for the steps above: after an error the reader gives zeros and empty
    // text, so they run on without harm until here.
    if (!reader.isSound)
        return nullptr;
    // Adds to what the bands may have switched on while they were read.
    instance->tracksPointer |= report.settings.pointer != nullptr;
    // Needs the objects of all bands, so it cannot run before they are loaded.
    restoreOrder(record, report);
    // Completes the expressions gathered in the context. It can still set an error, so the text is
    // tested after it and not together with `isSound`.
    rfCompileFinish(reader.context);
    return reader.context.error.empty() ? std::move(instance) : nullptr;
}

// Finds the size of an image for which only the start is known, by walking from entry to entry.
// The pointer must lead to a whole image, because the lengths in it are the only limit. The result
// is a view into the same memory, which must live as long as it is used.
std::string_view rfImageInMemory(const void* image) {
    const char* bytes = static_cast<const char*>(image);
    const auto numberAt = [&](size_t offset) {
        // Byte 7 of the header decides the byte order for the count and for each length alike.
        return ShrByteReader({bytes + offset, sizeof(uint32_t)}).read<uint32_t>(bytes[7] != '\0');
    };
    size_t size = kImageHeaderSize;
    // The count stands at offset 8, and each entry is its length followed by its bytes. Two
    // entries of 10 and 6 bytes give 12 + 14 + 10 = 36; with a count of 0 the header alone is
    // returned.
    for (uint32_t count = numberAt(8); count > 0; --count)
        size += sizeof(uint32_t) + numberAt(size);
    return {bytes, size};
}
