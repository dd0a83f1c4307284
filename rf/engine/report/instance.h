// One rowframe: what everybody who works on it shares. Its definition hangs off the report object, its rows off the
// column table.
#pragma once

#include "platform/process/own_address.h"
#include "rf/engine/expr/drawing_state.h"
#include "rf/engine/report/display_formats.h"
#include "rf/engine/report/host/events.h"
#include "rf/engine/report/measures/pages.h"
#include "rf/engine/report/measures/units.h"
#include "rf/engine/report/measures/view.h"
#include "rf/engine/report/presentation.h"
#include "rf/engine/report/room_states.h"
#include "runtime/value/value.h"
#include "vm/host.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class CVWorkplace;
class RFColumnTable;
class RFExprContext;
class RFDisplay;
class RFLayout;
class RFPreviewMode;
class RFRunningJob;
class RFRowframe;
class RFTotals;
struct RFExtensions;

struct RFInstance : CVOwnAddress {
    explicit RFInstance(const RFExtensions& extensions);
    ~RFInstance();
    RFInstance(const RFInstance&) = delete;

    // Its host can end a report in any event, and wherever else host code runs. It is gone for the host then, and
    // raises no more events; whoever works on it goes on with memory that is still there
    // (platform/process/library_call.h).
    void end();
    bool hasEnded() const { return m_hasEnded; }
    // Throws RFInvalidObjectException when the report has ended. To be called where work would go on for long, or count
    // as done.
    void stopIfEnded() const;
    const uint64_t born;
    const std::shared_ptr<CVWorkplace> workplace; // of one thread at a time

    const RFExtensions& extensions;
    RFRoomStates states; // they go first, while the report is still whole

    RFPresentation presentation = RFPresentation::simple;
    int rowsPerDetail = 1;

    // Declared so that the definition goes before the rows it shows.
    const std::unique_ptr<RFLayout> layout;
    const std::unique_ptr<RFDisplay> display;
    std::unique_ptr<RFColumnTable> columns;
    std::unique_ptr<RFExprContext> names; // what expressions may refer to
    std::unique_ptr<RFRowframe> report;
    std::unique_ptr<RFTotals> totals; // always there

    VmHost host; // the host's virtual machine; none for a plain host
    RFHostEvents events;
    std::vector<std::u16string> libraries; // where the host keeps the reports that this one names
    int64_t webLoadCallback = 0;

    // Measures
    RFUnits units;
    // Grows with every change of units, zoom or resolution: cached pixels are stale then.
    uint32_t metricsGeneration = 1;
    int contentWidth = 0; // right edge of the widest object, in report units
    RFPages pages;
    RFView view;
    std::unique_ptr<RFPreviewMode> preview; // from its first use on
    RFPreviewMode* shownPreview() const { return units.isPreview && !units.isPrinting ? preview.get() : nullptr; }

    // What is going on
    RFDrawingState drawing;
    const std::u16string* textBeingChecked = nullptr; // what the user typed, while its rules and events run
    RFDateTime printStart;                            // while printing: the moment at which it began
    RFRunningJob* printJob = nullptr;                 // the one that runs
    uint32_t changeCount = 0;                         // grows with every change of rows or definition
    bool isQuiet = false;                             // no message boxes
    bool isDataStore = false;
    bool selectsCurrentRow = false; // the selection follows the current row
    bool isQueryMode = false;
    bool isRetrieving = false;
    bool isRedrawOff = false;
    bool isNestedChild = false;
    bool isDropDownChild = false;
    bool hasNoMargins = false;          // on paper, whatever the definition says
    RFStaleLayout isLayoutStale = true; // rows changed since they were laid out
    bool hasRowProperties = false;      // some property depends on the row
    bool tracksPointer = false;         // some object has a pointer of its own, or may be moved or resized
    bool hasOwnRowHeights = false;      // rows keep individual heights

    RFDisplayFormats formats;
    std::u16string messageTitle;
    std::u16string lastMessage; // for users, whether they got to see it or not

private:
    bool m_hasEnded = false;
};

// Deleting a report ends it. Its memory stays until no call could still use it.
template <>
struct std::default_delete<RFInstance> {
    void operator()(RFInstance* instance) const;
};

// For pointers that come from outside or have been kept: false for a report that has ended, and for anything else. The
// calling thread has it from then on, until it leaves the library; false, too, when another one does not let go of it.
bool rfInstanceIsAlive(const RFInstance* instance);

// Remembers a report from one call to the next. Work within a call needs no such thing.
class RFInstanceRef {
public:
    RFInstanceRef() = default;
    explicit RFInstanceRef(RFInstance& instance) : m_instance(&instance), m_born(instance.born) {}
    RFInstance* get() const; // null when it has ended; else taken as by rfInstanceIsAlive
    bool hasEnded() const;   // waits for no other thread

private:
    RFInstance* m_instance = nullptr;
    uint64_t m_born = 0; // another one may have got the same address
};
