#include "rf/hosted/objects/ole.h"

#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/dependencies.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/above/row_digest.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/totals/totals.h"
#include "rf/hosted/controls/open_control.h"
#include "rf/hosted/objects/ole_transfer.h"
#include "rf/storage/library.h"
#include "runtime/storage/bytes.h"

namespace {

using Ole = RFOleGob;

constexpr RFAttribute kOle[] = {
    property<&Ole::groupBy>(u"groupby", RFExprKind::list),
    property<&Ole::target>(u"target", RFExprKind::list),
    text<&Ole::clientName>(u"clientname").otherwise(u"?"),
    integer<&Ole::range>(u"range").alwaysWritten(),
    integer<&Ole::displayType>(u"displaytype").alwaysWritten().modifiedBetween(0, 1),
    integer<&Ole::activation>(u"activation").alwaysWritten().modifiedBetween(0, 1).unlisted(),
    integer<&Ole::contentsAllowed>(u"contentsallowed").alwaysWritten().modifiedBetween(0, 2),
    integer<&Ole::linkUpdateOptions>(u"linkupdateoptions").alwaysWritten().modifiedBetween(0, 1),
    integer<&Ole::binaryIndex>(u"binaryindex").alwaysWritten().notModifiable(),
};
constexpr RFAttribute kSizeToDisplay[] = {
    flag<&RFGob::flags>(u"sizetodisplay", RFObjectFlag::sizeToDisplay).refreshes(RFModifyEffect::repaint)};
constexpr RFAttribute kTypeCode[] = {integer<&Ole::typeCode>(u"type")};

constexpr uint16_t kHasBinaryIndex = 0x4000;

} // namespace

struct RFOleGob::Watch : RFRowDigest {
    Watch(RFInstance& instance, RFOleGob& object) : instance(instance), object(object) {}

    void rowsChanged(const RFRowsEvent& event) override {
        if (event.change == RFRowsChange::itemChanged && event.column > 0 &&
            !std::ranges::count(instance.report->dependencies.ofColumn(event.column), &object,
                                &RFDependentObject::object))
            return;
        object.needsRows = true;
        instance.display->invalidateAll(); // the object may be in other rows than the changed one
    }

    RFInstance& instance;
    RFOleGob& object;
};

RFOleGob::~RFOleGob() {
    reportEnded();
}

void RFOleGob::reportEnded() {
    if (m_control)
        m_control->takeData = nullptr;
    m_control.reset();
}

const RFAttributeTable& RFOleGob::attributes() const {
    static const RFAttributeTable table =
        rfObjectAttributes({}, {own(kSizeToDisplay), group<&Ole::tooltip>(rfTooltipAttributes()),
                                own(rfBoxAttributes()), rfBorderSection(), own(kOle),
                                group<&Ole::accessibility>(rfAccessibilityAttributes()).listedAt(0), rfFocusSection()});
    return table;
}

// In the definition of this object "type" is an attribute. In Describe "type" means the kind of object.
bool RFOleGob::readAttributes(RFCompileContext& context) {
    static const RFAttributeTable typeCode({own(kTypeCode)});
    while (context.scanner.peek() == ShrTokenClass::word) {
        const RFOutcome outcome = typeCode.parseOne(context, *this);
        if (outcome == RFOutcome::failed ||
            (outcome == RFOutcome::notMine && attributes().parseOne(context, *this) != RFOutcome::done))
            return false;
    }
    return true;
}

void RFOleGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    needsRows |= attribute.kind == RFExprKind::list || attribute.name == u"range";
    if (m_control)
        m_control->VmOleSetDocumentName(clientName);
    RFHostedGob::afterChange(context, attribute);
}

// Destroys the control first, while the report is still complete: the control may call it or destroy it.
void RFOleGob::Release(RFInstance& instance) {
    {
        const RFRowPass pass(*instance.columns);
        m_hasAskedLibrary = true;
        dataBlock.clear(); // without data, painting in the meantime creates no new control
        releaseControl(instance);
    }
    RFHostedGob::Release(instance);
}

void RFOleGob::setData(std::string_view stored) {
    std::string block;
    ShrAppendAll(block, uint32_t(stored.size()), stored);
    dataBlock = std::move(block);
}

// The library's file has the data blocks of all objects in the order of `binaryIndex`.
void RFOleGob::takeDataOfLibrary(const RFInstance& instance) {
    if (std::exchange(m_hasAskedLibrary, true) || !dataBlock.empty() || binaryIndex <= 0)
        return;
    const std::string companion = rfLibraryReadCompanion(instance).value_or("");
    ShrByteReader blocks(companion);
    std::string_view stored;
    for (int32_t index = 0; index < binaryIndex && blocks.isSound(); ++index)
        stored = blocks.take(blocks.read<uint32_t>());
    if (blocks.isSound())
        setData(stored);
}

bool RFOleGob::keepsControl(const RFInstance& instance) const {
    return !target || (range == kAllRows && !instance.isNestedChild);
}

void RFOleGob::releaseControl(RFInstance& instance) {
    if (!m_control)
        return;
    m_control->takeData = nullptr;
    if (RFOpenControl::of(instance) == m_control)
        instance.states.of<RFOpenControl>().forget();
    RFControlContainer::VmOleRelease(m_control);
}

RFRowRange RFOleGob::rowsOfRange(RFInstance& instance, int row) const {
    const RFDataBuffer& rows = instance.columns->primary;
    if (range == kPage)
        return {std::max(0, instance.view.firstRow), std::min(instance.view.lastRow + 1, rows.rowCount())};
    if (range != kAllRows && !rows.isRow(row))
        return {};
    if (range == kCurrentRow)
        return {row, row + 1};
    const int level = std::min<int>(range, int(instance.report->groups.size())) - 1;
    if (level < 0)
        return {0, rows.rowCount()};
    instance.totals->refreshGroups(RFTotals::GroupOrder::keep);
    return instance.totals->group(level, instance.totals->groupOfRow(level, row));
}

std::shared_ptr<RFControlContainer> RFOleGob::ControlForRow(RFInstance& instance, int row) {
    if (m_control && m_control->isBusy)
        return m_control;
    takeDataOfLibrary(instance);
    const RFRowPass pass(*instance.columns);
    const RFRowRange rows = rowsOfRange(instance, row);
    if (dataBlock.empty() || (target && rows.first >= rows.end))
        return releaseControl(instance), nullptr;
    std::shared_ptr<RFControlContainer> control = m_control;
    if (!control) {
        const std::string stored(data());
        control = RFControlContainer::open(instance, RFStoredObject::of(stored),
                                           {clientName, displayType, contentsAllowed, linkUpdateOptions});
        if (!(m_control = control))
            return nullptr;
        control->object = this;
        control->takeData = [this](const std::string& changed) { setData(changed); };
        needsRows = true;
    }
    control->fillsView = flags.has(RFObjectFlag::sizeToDisplay);
    if (target && !m_watch)
        instance.states.of<RFRowDigests>().add(m_watch = std::make_shared<Watch>(instance, *this));
    needsRows |= !keepsControl(instance);
    if (std::exchange(needsRows, false) && target)
        rfOleTransferData(instance, *this, *control, rows);
    return control;
}

void RFOleGob::Paint(RFInstance& instance, int row, CVDevice& device, const CVRect& place) {
    if (std::shared_ptr<RFControlContainer> control = ControlForRow(instance, row)) {
        control->VmOleDraw(device, place);
        if (!keepsControl(instance))
            releaseControl(instance);
        return RFControlContainer::VmOleRelease(control);
    }
    const RFRowRange rows = rowsOfRange(instance, row);
    if (const std::u16string name = RFStoredObject::of(data()).className;
        !dataBlock.empty() && (!target || rows.first < rows.end))
        rfDrawLabelledFrame(instance, device, place, name.empty() ? u"Object" : name);
}

void RFOleGob::Activate(RFInstance& instance) {
    std::shared_ptr<RFControlContainer> control = m_control; // each of these calls may destroy this object
    if (!control)
        return;
    instance.report->FireEvent(RFEventCode(RF_EVENT_OLE_OPENING));
    if (control->call(&RFHostedControl::activate, RF_CONTROL_OPEN, 0) == 1 && control->takeData &&
        RFOpenControl::of(instance) != control) {
        RFControlNotice activated{.code = 18};
        rfControlNotifier.load()(&activated, control.get());
    }
    RFControlContainer::VmOleRelease(control);
    instance.display->invalidateAll();
}

std::vector<RFOleGob*> rfOleObjects(const RFRowframe& report) {
    std::vector<RFOleGob*> objects;
    report.forEachObject([&](RFGob& object) {
        if (object.kind == RFObjectKind::ole)
            objects.push_back(static_cast<RFOleGob*>(&object));
    });
    return objects;
}

void rfImageOle(RFImageRecord record, RFOleGob& object) {
    rfImageBox(record);
    record.expressions(16, {u"border", u"groupby", u"target"});
    record.int32s(40, object.activation, object.displayType, object.contentsAllowed, object.linkUpdateOptions,
                  object.binaryIndex, object.reserved[0], object.reserved[1]);
    record.int16(76, object.range);
    record.derived(78, uint16_t(object.binaryIndex != 0 ? kHasBinaryIndex : 0));
    record.text(80, object.clientName);
    record.int16(88, object.typeCode);
    rfImageTabSequence(record.at(90), object.tabSequence);
    rfImageAccessibility(record.at(92), object.accessibility);
    record.expression(104, u"enabled");
}
