// One instance of a hosted control. The control's code may destroy the report, and then the call throws
// RFInvalidObjectException.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/report/instance.h"
#include "rf/hosted/controls/registry.h"
#include "runtime/host_function.h"
#include "runtime/live.h"

class RFControlContainer : public std::enable_shared_from_this<RFControlContainer> {
public:
    struct Options {
        std::u16string clientName = {};
        int32_t displayType = 1, contentsAllowed = 2, linkUpdateOptions = 0;
    };
    // Null when the class is unknown, or does not create or load the control. Without bytes the control is new and
    // empty.
    static std::shared_ptr<RFControlContainer> open(RFInstance&, const RFStoredObject&, const Options&);
    RFControlContainer(RFInstance&, std::shared_ptr<const RFControlClass>, const Options&);
    ~RFControlContainer();

    // Calls a function of the control's table. Returns 0 when the table does not have it.
    template <typename Result, typename... Parameters, typename... Arguments>
    Result call(Result (*RFHostedControl::*function)(void*, Parameters...), Arguments... arguments) {
        const ShrHostFunction run(controlClass->table.*function);
        if (!m_control || !run)
            return Result();
        const Call running(*this);
        if constexpr (std::is_void_v<Result>) {
            run(m_control, arguments...);
            instance.stopIfEnded();
        } else {
            const Result result = run(m_control, arguments...);
            instance.stopIfEnded();
            return result;
        }
    }

    void* control() const { return m_control; }
    void VmOleDraw(CVDevice&, const CVRect& place);
    std::optional<std::string> VmOleGetData(); // as a stored object
    void VmOleSetDocumentName(std::u16string name);
    // Gives up this pointer to the control. The control is destroyed when nothing else holds it, such as a running
    // call.
    static void VmOleRelease(std::shared_ptr<RFControlContainer>&);

    RFInstance& instance;
    const std::shared_ptr<const RFControlClass> controlClass;
    std::function<void(const std::string& stored)> takeData; // called when the control notifies that its data changed
    const void* object = nullptr;                            // the report object, as passed to hosts
    CVRect rect;                                             // where it was last drawn in the window
    bool fillsView = false, isBlob = false;
    bool isBusy = false; // while it is drawn or gets data: its change notices are ignored

private:
    struct Call {
        explicit Call(RFControlContainer& container) : kept(container.shared_from_this()) {}
        std::shared_ptr<RFControlContainer> kept;
    };

    std::u16string m_clientName, m_ownerName;
    RFControlSite m_site;
    void* m_control = nullptr;
    ShrLive<RFControlContainer> m_live{this};
};

// Holds RFControlContainer::isBusy.
class RFBusyControl {
public:
    explicit RFBusyControl(RFControlContainer& control)
        : m_control(control.shared_from_this()), m_wasBusy(std::exchange(control.isBusy, true)) {}
    ~RFBusyControl() { m_control->isBusy = m_wasBusy; }
    RFBusyControl(const RFBusyControl&) = delete;

private:
    std::shared_ptr<RFControlContainer> m_control;
    bool m_wasBusy;
};

// The functions with which a control draws. Its coordinates begin at the device's current origin.
RFControlCanvas rfControlCanvas(RFInstance&, CVDevice&, CVSize);
// A frame with a label, for content that cannot be shown.
void rfDrawLabelledFrame(RFInstance&, CVDevice&, const CVRect& place, std::u16string_view label);
void rfDrawLabelledFrame(CVDevice&, int dotsPerInch, const CVRect& place, std::u16string_view label);
// Draws with a temporary control, or a labelled frame when the control cannot be created.
void rfDrawStoredObject(RFInstance&, CVDevice&, const CVRect& place, const RFStoredObject&,
                        const RFControlContainer::Options&);
