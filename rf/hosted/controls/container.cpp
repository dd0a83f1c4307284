/*
 * Runs hosted controls for a report: creates one from its registered class, loads its bytes, lets
 * it draw and save, and destroys it. Control code is reached through a table of functions and is
 * given a site record and a canvas of plain function pointers, whose device pointer leads back to
 * the real CVDevice. After calls into a control the report is checked, because that code may have
 * ended it. Loading, drawing and saving hold isBusy.
 */
#include "rf/hosted/controls/container.h"

#include "platform/draw/painter_device.h"
#include "platform/draw/text/text.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/hosted/controls/open_control.h"

namespace {

constexpr size_t kLongestName = 127;
// Control coordinates are clamped to 16,777,216 either way, so that a width or height taken from
// them still fits in an int.
constexpr int kFarthest = 1 << 24, kLargestPicture = 16384;
constexpr int kSharpPrint = 300; // dots to the inch

CVDevice& deviceOf(const RFControlCanvas* canvas) {
    return *static_cast<CVDevice*>(canvas->device);
}

CVRect rectOf(const int32_t* area) {
    const auto edge = [&](int index) { return area ? std::clamp(area[index], -kFarthest, kFarthest) : 0; };
    return {edge(0), edge(1), edge(2), edge(3)};
}

void fill(const RFControlCanvas* canvas, const int32_t* area, uint32_t color) {
    deviceOf(canvas).fillRect(rectOf(area), color & kWhite);
}

void write(const RFControlCanvas* canvas, const int32_t* area, const char16_t* text, int32_t points, int32_t alignment,
           uint32_t color) {
    CVTextFlags flags = {CVTextBit::singleLine, CVTextBit::verticalCenter, CVTextBit::noPrefix};
    flags.set(CVTextBit::right, alignment == RFAlignment::right);
    flags.set(CVTextBit::center, alignment == RFAlignment::center);
    const CVFont font({.height = cvFontHeightFromPoints(std::clamp(points, 1, 500), canvas->dots_per_inch)});
    ShrDrawText(deviceOf(canvas), rfHostText(text), rectOf(area), font, flags, color & kWhite);
}

void drawPixels(const RFControlCanvas* canvas, const int32_t* area, const RFCanvas* pixels) {
    // Both sides are checked before the line length, so width * 4 is at most 65,536 and cannot
    // overflow.
    const auto isSide = [](int32_t side) { return side > 0 && side <= kLargestPicture; };
    if (!pixels || !pixels->pixels || !isSide(pixels->width) || !isSide(pixels->height) ||
        pixels->bytes_per_line < pixels->width * 4)
        return;
    const CVPictureDevice source(pixels->pixels, {pixels->width, pixels->height}, pixels->bytes_per_line);
    deviceOf(canvas).drawPicture(source.picture(), rectOf(area));
}

} // namespace

RFControlCanvas rfControlCanvas(RFInstance& instance, CVDevice& device, CVSize size) {
    const auto dots = int32_t(rfRichLook(instance).pixelsPerInch);
    // Whole steps only: at 96 dots printing gives 300 / 96 = 3, and above 300 dots the quotient 0
    // becomes 1.
    const int32_t sharpness = instance.units.isPrinting ? std::max(1, kSharpPrint / dots) : 1;
    return {size.width, size.height, dots, sharpness, fill, write, drawPixels, &device};
}

// m_site keeps `this` and pointers into the name strings, so a container must stay at its address.
// m_ownerName is declared before m_site and is therefore ready when its c_str() is taken.
RFControlContainer::RFControlContainer(RFInstance& instance, std::shared_ptr<const RFControlClass> controlClass,
                                       const Options& options)
    : instance(instance), controlClass(std::move(controlClass)),
      m_ownerName(instance.messageTitle.empty() ? u"Rowframe" : instance.messageTitle.substr(0, kLongestName)),
      m_site{rfControlNotifier,        this, nullptr, m_ownerName.c_str(), options.displayType, options.contentsAllowed,
             options.linkUpdateOptions} {
    VmOleSetDocumentName(options.clientName);
}

// Calls the table directly, since call() needs shared_from_this(), which no longer works here, and
// may throw.
RFControlContainer::~RFControlContainer() {
    if (m_control && controlClass->table.destroy)
        ShrHostFunction(controlClass->table.destroy)(m_control);
}

std::shared_ptr<RFControlContainer> RFControlContainer::open(RFInstance& instance, const RFStoredObject& object,
                                                             const Options& options) {
    const std::shared_ptr<const RFControlClass> found = rfFindControlClass(object.className);
    if (!found)
        return nullptr;
    instance.states.of<RFOpenControl>();
    auto container = std::make_shared<RFControlContainer>(instance, found, options);
    container->isBusy = true;
    container->m_control = ShrHostFunction(found->table.create)(found->table.user, &container->m_site);
    instance.stopIfEnded();
    // A new control skips load. With bytes, a table without load yields 0 and counts as a failure.
    // m_control needs its own test below, as isLoaded is also true for a failed create without
    // bytes.
    const bool isLoaded = object.bytes.empty() ||
                          container->call(&RFHostedControl::load, object.bytes.data(), uint32_t(object.bytes.size()));
    container->isBusy = false;
    if (!container->m_control || !isLoaded)
        VmOleRelease(container);
    return container;
}

void RFControlContainer::VmOleRelease(std::shared_ptr<RFControlContainer>& held) {
    std::shared_ptr<RFControlContainer> container = std::move(held);
    if (!container)
        return;
    const RFInstance& instance = container->instance;
    // The caller's pointer is already null when the control's destroy code runs here, so code that
    // comes back through it finds nothing.
    container.reset();
    instance.stopIfEnded();
}

void RFControlContainer::VmOleSetDocumentName(std::u16string name) {
    m_clientName = std::move(name).substr(0, kLongestName);
    // The assignment may move the text, so the site's pointer is renewed each time.
    m_site.client_name = m_clientName.c_str();
}

void RFControlContainer::VmOleDraw(CVDevice& device, const CVRect& place) {
    if (isBusy)
        return;
    if (!instance.units.isOnPaper())
        rect = place;
    const RFBusyControl busy(*this);
    const RFControlCanvas canvas = rfControlCanvas(instance, device, {place.width(), place.height()});
    const CVSavedState saved(device);
    // Clip first: place is in the coordinates that hold before the origin moves.
    device.clip(place);
    device.translate(place.left, place.top);
    call(&RFHostedControl::draw, &canvas);
}

std::optional<std::string> RFControlContainer::VmOleGetData() {
    const RFBusyControl busy(*this);
    uint32_t length = 0;
    const void* bytes = call(&RFHostedControl::save, &length);
    if (!bytes || length == 0)
        return std::nullopt;
    // stored() copies the bytes, which until then are only a view of what the control returned.
    return RFStoredObject{controlClass->name, {static_cast<const char*>(bytes), length}}.stored();
}

void rfDrawLabelledFrame(RFInstance& instance, CVDevice& device, const CVRect& place, std::u16string_view label) {
    rfDrawLabelledFrame(device, int(rfRichLook(instance).pixelsPerInch), place, label);
}

void rfDrawLabelledFrame(CVDevice& device, int dots, const CVRect& place, std::u16string_view label) {
    const CVColor gray = GetSysColor(CVSystemColor::grayText);
    device.drawShape(CVShape::rectangle(place), CVPen::solid(gray, std::max(1, dots / 96)), CVBrush::none());
    ShrDrawText(device, label, place.grown(-dots / 32, 0), CVFont({.height = cvFontHeightFromPoints(8, dots)}),
                {CVTextBit::center, CVTextBit::verticalCenter, CVTextBit::singleLine, CVTextBit::noPrefix,
                 CVTextBit::endEllipsis},
                gray);
}

void rfDrawStoredObject(RFInstance& instance, CVDevice& device, const CVRect& place, const RFStoredObject& object,
                        const RFControlContainer::Options& options) {
    std::shared_ptr<RFControlContainer> control = RFControlContainer::open(instance, object, options);
    if (!control)
        return rfDrawLabelledFrame(instance, device, place, object.className.empty() ? u"Object" : object.className);
    control->VmOleDraw(device, place);
    // Released by hand rather than by scope, so that a report ended by the control's destroy code
    // is noticed.
    RFControlContainer::VmOleRelease(control);
}
