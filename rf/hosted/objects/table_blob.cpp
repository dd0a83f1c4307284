#include "rf/hosted/objects/table_blob.h"

#include "platform/rows_by.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/paint/items/rich_texts.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/hosted/controls/open_control.h"
#include "runtime/text/text.h"

namespace {

using Blob = RFTableBlobGob;

constexpr std::u16string_view kFileTypes[] = {u"ole", u"rtf", u"img", u"xps"};
static_assert(std::size(kFileTypes) == cvValueCount<RFBlobFileType>());
constexpr uint32_t kDrawModeBits = 0xF;

std::u16string_view fileTypeName(const void* member) {
    return kFileTypes[size_t(*static_cast<const RFBlobFileType*>(member))];
}

constexpr RFAttributeCodec kFileType = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        const bool isWord = context.isModifying() && context.scanner.peek() == ShrTokenClass::word;
        const std::u16string name = ShrLower((isWord ? context.readWord() : context.readText()).value_or(u""));
        const auto found = std::ranges::find(kFileTypes, name);
        if (found != std::end(kFileTypes))
            *static_cast<RFBlobFileType*>(member) = RFBlobFileType(found - kFileTypes);
        return found != std::end(kFileTypes);
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerText(u'"' + std::u16string(fileTypeName(member)) + u'"');
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        if (fileTypeName(member) != kFileTypes[0])
            writer.quoted(name, fileTypeName(member));
    }};

constexpr RFAttribute kObject[] = {
    property<&Blob::templateFile>(u"template", RFExprKind::text),
    property<&Blob::oleClass>(u"oleclass", RFExprKind::text),
    property<&Blob::clientName>(u"clientname", RFExprKind::text),
};
constexpr RFAttribute kType[] = {custom<&RFBlobSource::fileType>(u"filetype", kFileType)
                                     .refreshes({RFModifyEffect::contentHeight, RFModifyEffect::repaint})};
constexpr RFAttribute kEditing[] = {
    yesNoFlag<&Blob::editOptions>(u"richedit.autoselect", RFBlobEditOption::autoSelect),
    yesNoFlag<&Blob::editOptions>(u"richedit.displayonly", RFBlobEditOption::displayOnly),
    yesNoFlag<&Blob::editOptions>(u"richedit.vscrollbar", RFBlobEditOption::vScrollBar),
    integer<&Blob::drawMode>(u"drawmode").unlisted(),
};

} // namespace

const RFAttributeTable& RFTableBlobGob::attributes() const {
    static const RFAttributeTable table = rfObjectAttributes(
        RFObjectFlag::heightAutosize,
        {group<&Blob::tooltip>(rfTooltipAttributes()), rfBlobColumnSection(), own(rfBoxAttributes()), rfBorderSection(),
         rfBlobPlaceSection(), own(kObject), group<&Blob::accessibility>(rfAccessibilityAttributes()).listedAt(0),
         ofBlobSource(kType), rfFocusSection(), own(kEditing)});
    return table;
}

bool RFTableBlobGob::finishStatement(RFCompileContext& context) {
    drawMode &= kDrawModeBits;
    const bool hasWhatItNeeds = fileType != RFBlobFileType::ole || (clientName && (oleClass || templateFile));
    return size_t(fileType) < std::size(kFileTypes) && hasWhatItNeeds && RFBlobGob::finishStatement(context);
}

void RFTableBlobGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    drawMode &= kDrawModeBits;
    RFBlobGob::afterChange(context, attribute);
}

// Only the height of rich text depends on its content.
int32_t RFTableBlobGob::GetAutoHeight(RFInstance& instance, int row) const {
    return fileType == RFBlobFileType::rtf ? rfRichTextHeight(instance, *this, row) : GetHeight(instance, row);
}

// If the bytes do not name their class, it is the one of the definition.
RFStoredObject RFTableBlobGob::storedObject(RFInstance& instance, int row, std::string_view bytes) const {
    if (fileType == RFBlobFileType::xps)
        return {std::u16string(kXpsClass), bytes};
    RFStoredObject object = RFStoredObject::of(bytes);
    if (object.className.empty())
        object.className = rfInstanceEvalStringProperty(instance, row, oleClass);
    return object;
}

RFControlContainer::Options RFTableBlobGob::controlOptions(RFInstance& instance, int row) const {
    const std::u16string name(rfInstanceEvalStringProperty(instance, row, clientName));
    return {name.empty() ? u"No Name" : name};
}

void RFTableBlobGob::Paint(RFInstance& instance, int firstRow, CVDevice& device, const CVRect& place) {
    if (fileType == RFBlobFileType::rtf)
        return rfPaintRichText(instance, device, *this, firstRow, place);
    const int row = rfRowOfBlob(*this, firstRow);
    if (const auto control = RFOpenControl::of(instance);
        control && control->object == this && instance.states.of<RFOpenControl>().row == row)
        return control->VmOleDraw(device, place);
    const std::optional<std::string> bytes = bytesOf(instance, row);
    if (bytes && bytes->empty())
        return;
    if (bytes && fileType != RFBlobFileType::img) {
        const int shift = fileType == RFBlobFileType::xps ? 1 : 0;
        return rfDrawStoredObject(instance, device, place.moved(shift, shift), storedObject(instance, firstRow, *bytes),
                                  controlOptions(instance, firstRow));
    }
    if (const CVPicture picture = bytes ? CVPicture::load(std::as_bytes(std::span(*bytes))) : CVPicture())
        device.drawPicture(picture, rfFittedRect(picture.size(), place));
    else
        rfDrawLabelledFrame(instance, device, place, bytes ? u"Picture" : u"Unreadable");
}

bool RFTableBlobGob::ShowControl(RFInstance& instance, int row, int verb, const CVRect& place) const {
    std::shared_ptr<RFControlContainer> control;
    {
        const RFRowPass pass(*instance.columns);
        std::optional<std::string> bytes = bytesOf(instance, row);
        if (!bytes || fileType == RFBlobFileType::img || (bytes->empty() && fileType != RFBlobFileType::ole))
            return false;
        if (const std::u16string file(rfInstanceEvalStringProperty(instance, row, templateFile));
            bytes->empty() && !file.empty())
            bytes = cvReadNamedFile(instance.report->ResolveResourceName(file));
        if (!bytes || !(control = RFControlContainer::open(instance, storedObject(instance, row, *bytes),
                                                           controlOptions(instance, row))))
            return false;
        control->object = this;
        control->isBlob = true;
        control->rect = place;
        RFOpenControl& open = instance.states.of<RFOpenControl>();
        open.begin(control);
        open.column = column;
        open.row = row;
        open.rowChanges = instance.columns->rowChanges;
    }
    if (fileType == RFBlobFileType::ole)
        control->takeData = [&instance, row, column = column, container = control.get()](const std::string& stored) {
            const RFGob* object = rfBlobObjectOf(*instance.report, column);
            if (object && RFOpenControl::of(instance).get() == container)
                static_cast<const RFBlobGob*>(object)->change(instance, row, stored);
        };
    const bool isOpen = control->call(&RFHostedControl::activate, RF_CONTROL_OPEN, verb) == 1;
    RFControlContainer::VmOleRelease(control);
    if (!isOpen)
        instance.states.of<RFOpenControl>().forget();
    return isOpen;
}

void rfImageTableBlob(RFImageRecord record, RFTableBlobGob& object) {
    rfImageBox(record);
    record.texts(16, object.table, object.keyClause);
    record.expressions(24, {u"template", u"oleclass", u"clientname", u"border"});
    record.int16s(40, object.column, object.reserved);
    rfImageAccessibility(record.at(44), object.accessibility);
    record.int32(56, object.fileType);
    rfImageTabSequence(record.at(60), object.tabSequence);
    record.expression(62, u"enabled");
    record.int32s(66, object.editOptions, object.drawMode);
}
