// Exported functions: hosted controls, OLE objects and blobs.
#include "rf/api/entry.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/hosted/controls/open_control.h"
#include "rf/hosted/objects/ole_transfer.h"
#include "rf/hosted/objects/table_blob.h"
#include "runtime/text/text.h"

namespace {

// Sends a request to the control that is open in the report, and answers 0 if there is none.
// Without an argument the stored frame_mode is sent. The local shared_ptr keeps the container
// alive during the call, even if the control is closed by it.
int32_t tellOpenControl(RFWindow window, int32_t request, std::optional<int32_t> argument) {
    return rfWithWindow<int32_t>(window, 0, [&](RFRowframe& report) {
        const std::shared_ptr<RFControlContainer> open = RFOpenControl::of(report.instance);
        return open ? open->call(&RFHostedControl::activate, request,
                                 argument.value_or(report.instance.states.of<RFOpenControl>().info.frame_mode))
                    : 0;
    });
}

} // namespace

int32_t rfRegisterControl(const RFHostedControl* control) {
    if (!control || !control->create || rfHostText(control->class_name).empty())
        return rfRefuse(0, u"A control needs the name of its class, and a function that makes it.");
    // The comma yields 1 once the class is added, and the comparison turns any other result of
    // rfCaught into 0. The host therefore sees just 1 or 0; the other functions here that compare
    // with 1 work alike.
    return rfCaught<int32_t>([&] { return rfAddControlClass(*control), 1; }) == 1;
}

int32_t rfUnregisterControl(const char16_t* className) {
    return rfCaught<int32_t>([&] {
               // The refusal is evaluated only if nothing was removed. It yields false, so the
               // whole expression then gives 0.
               return rfRemoveControlClass(rfHostText(className)) ||
                      rfRefuse(false, u"No control \"" + std::u16string(rfHostText(className)) + u"\" is registered.");
           }) == 1;
}

int32_t rfGetPaintCanvas(int32_t number, RFControlCanvas* canvas) {
    const RFPaintDevice* painted = rfPaintDevice(number);
    // One test covers both faults, and the words depend on the canvas: if it is null, that is
    // reported even when the number is unknown too. The canvas is written only after this test.
    if (!painted || !canvas)
        return rfRefuse(0, canvas ? u"Nothing is being painted under this number." : kNoPlace);
    return rfCaught<int32_t>([&] {
               const RFDrawingState& field = painted->instance.drawing;
               *canvas = rfControlCanvas(painted->instance, painted->device, {field.paintWidth, field.paintHeight});
               return 1;
           }) == 1;
}

int16_t rfOleEmbed(RFWindow window, const char16_t* name, const char16_t* className, const void* bytes,
                   uint32_t length) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFGob* found = report.FindObjectByName(ShrLower(rfHostText(name)));
        // The test of the kind is what allows the static_cast below.
        if (!found || found->kind != RFObjectKind::ole)
            return rfRefuse(RF_FAILED, u"There is no OLE object \"" + std::u16string(rfHostText(name)) + u"\".");
        // Null bytes are accepted with a length of 0, so an object without data can be embedded.
        if (rfHostText(className).empty() || (!bytes && length > 0))
            return rfRefuse(RF_FAILED, u"What is embedded needs the name of its class, and its bytes.");
        auto& object = static_cast<RFOleGob&>(*found);
        object.setData(RFStoredObject{className, {static_cast<const char*>(bytes), length}}.stored());
        // The object needs a number of its own to be found again in a report file.
        const std::vector<RFOleGob*> all = rfOleObjects(report);
        // Takes the lowest free number. If others hold 1, 2 and 4, the index stays 0 for 1 and 2
        // and becomes 3, which ends the loop. The object is in the list itself but has 0 while it
        // searches, so it never blocks a number. An object that already has a number keeps it.
        for (int32_t number = 1; object.binaryIndex == 0; ++number)
            object.binaryIndex = std::ranges::count(all, number, &RFOleGob::binaryIndex) ? 0 : number;
        report.instance.display->invalidateAll();
        // Follows setData, so a control made for the earlier data is let go once the new data is
        // in place.
        object.releaseControl(report.instance);
        return 0;
    });
}

int16_t rfOleActivateItem(RFWindow window, int32_t row, int16_t column, int16_t verb) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        const RFColumnTable& table = *report.instance.columns;
        // Hosts count rows from 1, while the calls below take them from 0: row 1 is passed on as
        // 0.
        if (!table.primary.isRowNumber(row))
            return RF_FAILED;
        const RFGob* object = rfBlobObjectOf(report, column);
        // RF_UNKNOWN is for an existing column with no object at all, RF_NO_COLUMN for the other
        // cases. isColumn has to stay first, because it guards the index into the columns.
        if (!object || object->kind != RFObjectKind::tableBlob)
            return rfRefuse(table.isColumn(column) && !object && !table.columns[size_t(column)].object ? RF_UNKNOWN
                                                                                                       : RF_NO_COLUMN,
                            u"The column holds no embedded objects.");
        const auto& blob = static_cast<const RFTableBlobGob&>(*object);
        // With a window, the control shows the object. Without one, the blob opens by itself,
        // except for rtf or in a nested child; then nothing is shown and the answer is still 0.
        RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
        if (control && control->window())
            control->hosted().ShowBlobControl(blob, row - 1, verb);
        else if (blob.fileType != RFBlobFileType::rtf && !report.instance.isNestedChild)
            blob.ShowControl(report.instance, row - 1, verb, {});
        return 0;
    });
}

// Returns the live record and not a copy. Its frame_mode is what tellOpenControl sends by default,
// so a host's change to it has an effect on later requests. Null if the report has no such state.
RFOleControlInfo* rfOleGetControlInfo(RFWindow window) {
    return rfWithWindow<RFOleControlInfo*>(window, nullptr, [](RFRowframe& report) {
        RFOpenControl* open = report.instance.states.find<RFOpenControl>();
        return open ? &open->info : nullptr;
    });
}

// Needs a control and not just a report, so it looks the control up itself instead of using
// rfWithWindow.
int32_t rfOleDeactivate(RFWindow window, int32_t isRetry, RFWindow windowToClose) {
    RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
    if (!control)
        return rfNoteNoReport(), 0;
    return rfCaught<int32_t>([&] { return rfDeactivateControl(*control, isRetry != 0, windowToClose); }) == 1;
}

void rfOleIPactivate(RFWindow window, int32_t code) {
    tellOpenControl(window, RF_CONTROL_FRAME_ACTIVE, code);
}

int32_t rfOleIPResize(RFWindow window) {
    // No argument is given, so the control receives the frame_mode of its record.
    return tellOpenControl(window, RF_CONTROL_RESIZED, std::nullopt);
}

// Marks each OLE object as needing its rows again, and also releases the controls if asked to. The
// answer is 1 only for a report without OLE objects.
int32_t rfOleReset(RFWindow window, int32_t releases) {
    return rfWithWindow<int32_t>(window, 0, [&](RFRowframe& report) {
        const RFRowPass pass(*report.instance.columns);
        const std::vector<RFOleGob*> objects = rfOleObjects(report);
        for (RFOleGob* object : objects) {
            object->needsRows = true;
            if (releases)
                object->releaseControl(report.instance);
        }
        return objects.empty();
    });
}

int32_t rfOleSortCmp(const RFOleSortContext* context, int32_t row, int32_t otherRow) {
    return rfWithReport<int32_t>(context ? context->report : nullptr, 0, [&](RFRowframe& report) {
        const RFGob* object = report.FindObjectByName(ShrLower(rfHostText(context->object)));
        const RFRowPass pass(*report.instance.columns);
        // The object is tested for null before its kind is read, and both rows must exist before
        // they are compared. If anything is missing the answer is 0, which a sort reads as equal.
        const bool isSound = object && object->kind == RFObjectKind::ole &&
                             report.instance.columns->primary.isRow(row) &&
                             report.instance.columns->primary.isRow(otherRow);
        return isSound ? rfOleCompareRows(report.instance, static_cast<const RFOleGob&>(*object), row, otherRow) : 0;
    });
}
