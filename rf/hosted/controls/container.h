// One living control. Every call into it may end the report: RFInvalidObjectException leaves the call then.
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
    // Null when there is no such class, or it refuses. Without bytes the control is a new, empty one.
    static std::shared_ptr<RFControlContainer> open(RFInstance&, const RFStoredObject&, const Options&);
    RFControlContainer(RFInstance&, std::shared_ptr<const RFControlClass>, const Options&);
    ~RFControlContainer();

    // A function of its table; 0 when it has none.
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
    // Ends the control now, unless a call into it is running or somebody else holds it.
    static void VmOleRelease(std::shared_ptr<RFControlContainer>&);

    RFInstance& instance;
    const std::shared_ptr<const RFControlClass> controlClass;
    std::function<void(const std::string& stored)> takeData; // when it says that its bytes changed
    const void* object = nullptr;                            // as hosts know it
    CVRect rect;                                             // where it was last drawn in the window
    bool fillsView = false, isBlob = false;
    bool isBusy = false; // it is drawn, loaded or fed: what it says meanwhile is no news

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

// What host code draws with, from the device's present corner on.
RFControlCanvas rfControlCanvas(RFInstance&, CVDevice&, CVSize);
// For what cannot be shown here.
void rfDrawLabelledFrame(RFInstance&, CVDevice&, const CVRect& place, std::u16string_view label);
void rfDrawLabelledFrame(CVDevice&, int dotsPerInch, const CVRect& place, std::u16string_view label);
// Through a control that lives just as long, or as a frame.
void rfDrawStoredObject(RFInstance&, CVDevice&, const CVRect& place, const RFStoredObject&,
                        const RFControlContainer::Options&);
