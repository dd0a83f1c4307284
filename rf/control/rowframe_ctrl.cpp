/*
 * Runs the window of a report, or a data store that has none: it creates and ends the window,
 * applies styles, and reacts to size, focus and timer. The constructor builds the parts, and
 * OnCreate must follow once there is a handle, to prepare the report and show it. After that, the
 * engine's requests to repaint and the window's own events meet here and go on to the scrolling,
 * editor and mouse objects. Much of this depends on whether the report is busy, in which case work
 * is put off or dropped. Hosts are told by messages during which they may destroy the report, so
 * the code checks for that before it goes on.
 */
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/rows/unsaved_rows.h"

#include "include/rowframe.h"
#include "include/rowframe/editing.h"
#include "platform/desktop/timer.h"
#include "platform/draw/look.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/control_window.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/host_messages.h"
#include "rf/control/host_window.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/page_view_3d.h"
#include "rf/data/patience.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/shown_changes.h"
#include "rf/engine/rows/operations/arriving_rows.h"
#include "rf/graph/report/document_colors.h"

#include <algorithm>
#include <exception>

namespace {

constexpr CVSize kUsualSize{900, 600};
constexpr std::chrono::milliseconds kLongestTimer{60000};

// A width of 70000 becomes 32767, and a negative one 0.
CVSize possible(CVSize size) {
    return {std::clamp(size.width, 0, INT16_MAX), std::clamp(size.height, 0, INT16_MAX)};
}

// The size of a window for which the host gives none, limited to the screen.
CVSize usualSize() {
    const CVSize room = CVWindow::roomOnScreen();
    return {std::min(kUsualSize.width, room.width), std::min(kUsualSize.height, room.height)};
}

// A data store gets null, which the rest of the class tests before it uses the window. The host's
// size counts only if both sides are positive: 800 by 0 gives the usual size. The constructor sets
// m_hasUsualSize by the same rule.
std::unique_ptr<CVWindow> makeWindow(CVWindowOwner& owner, uint32_t style, CVSize size, uint32_t parent) {
    if (style & RF_DATA_STORE)
        return nullptr;
    const RFMessageTarget* around = rfFindWindow(parent);
    return std::make_unique<CVWindow>(
        owner, size.width > 0 && size.height > 0 ? possible(size) : usualSize(),
        CVWindowPlace{around ? around->asParent() : CVParent(), (style & RF_POP_UP) != 0, (style & RF_BORDER) != 0});
}

} // namespace

// m_scrolling receives the window's pointer, so m_window must stay declared before it. For a data
// store the constructor stops early, and editor, mouse, hosted items and accessible tree remain
// null.
RFRowframeCtrl::RFRowframeCtrl(RFInstance& instance, uint32_t style, std::u16string_view title, CVSize size,
                               uint32_t parent, uint32_t formerHandle)
    : RFMessageTarget(formerHandle, instance.workplace), m_instance(instance), m_style(style), m_parent(parent),
      m_title(title), m_hasUsualSize(size.width <= 0 || size.height <= 0),
      m_window(makeWindow(*this, style, size, parent)), m_scrolling(instance, m_window.get(), m_style) {
    if (!m_window)
        return;
    instance.workplace->stayHere();
    showInTitle({});
    const CVSize room = m_window->pictureSize();
    instance.report->SetViewSize(room.width, room.height);
    m_accessible = std::make_shared<RFRowframeAccessible>(*this);
    m_accessible->describe(*m_window);
    m_editor = std::make_unique<RFInPlaceEditor>(*this);
    m_mouse = std::make_unique<RFMouse>(*this);
    m_hosted = std::make_unique<RFHostedItems>(*this);
    // Comes last, because from here on the engine can call the view's methods, which use the parts
    // made above.
    rfRendererOf(instance).attachView(this);
}

// "Page 2" before a report called "Orders" gives "Page 2 – Orders". If either is empty, the other
// stands alone without a dash. Needs a window.
void RFRowframeCtrl::showInTitle(std::u16string_view text) {
    const std::u16string& own = m_title.empty() ? m_instance.report->settings.print.documentName : m_title;
    m_window->setTitle(text.empty() || own.empty() ? std::u16string(text) + own : std::u16string(text) + u" – " + own);
}

RFRowframeCtrl::~RFRowframeCtrl() {
    end();
    if (m_window)
        rfRendererOf(m_instance).attachView(nullptr);
}

// May be called more than once; the destructor calls it again. The flag is set before anything is
// taken down, so a nested call returns at once and canShow() already says no.
void RFRowframeCtrl::end() {
    if (std::exchange(m_isEnding, true))
        return;
    dropHandle();
    if (!m_window)
        return;
    m_accessible->end();
    m_editor->end();
    m_window->leave();
}

void RFRowframeCtrl::OnCreate(uint32_t extendedStyle, CVPoint corner, CVSize size) {
    RFRowframe& report = *m_instance.report;
    m_extendedStyle = extendedStyle;
    if (extendedStyle & RF_EX_FLAT_CONTROLS)
        m_instance.states.of<RFDocumentColors>().areCalm = true;
    if (m_window && (extendedStyle & RF_EX_FLAT_CONTROLS))
        rfRendererOf(m_instance).preferFlatControls();
    if (extendedStyle & RF_EX_FORM_HABITS) {
        m_instance.states.of<RFFormHabits>().turnOn(m_window != nullptr);
        rfBuildGridColumns(report);
    }
    // A drop-down report selects its current row, and that in turn switches off selecting by
    // mouse. The two tests must keep this order.
    if (m_style & RF_DROP_DOWN)
        m_style |= RF_SELECTS_CURRENT_ROW;
    if (m_style & (RF_SELECTS_CURRENT_ROW | RF_PASSIVE))
        report.settings.selectsByMouse = false;
    // Needs the extended style stored above, since that can put the scroll bar on the left.
    applyStyle();
    report.InitRuntime();
    if (m_window) {
        sendEventsToParent();
        m_scrolling.beginAtFirstStop();
        m_editor->noticeChange();
        startTimer();
        m_instance.states.of<RFShownChanges>().isProviderStale = false;
        // A corner of 0, 0 counts as none given and leaves the window where it was created.
        if (corner != CVPoint())
            m_window->move({std::clamp(corner.x, INT16_MIN, INT16_MAX), std::clamp(corner.y, INT16_MIN, INT16_MAX)});
    }
    // The size is set before the window is shown, so it does not appear at one size and then jump
    // to another.
    if (size.width > 0 && size.height > 0)
        OnSize(size, 0);
    if (m_window && (m_style & RF_VISIBLE))
        m_window->show();
}

// A report gets events of its own drop-down reports only. Others in its window belong to the host.
void RFRowframeCtrl::sendEventsToParent() {
    const RFMessageTarget* parent = rfFindWindow(m_parent);
    if (!parent)
        return;
    rfPostMessage(m_parent, RFM_CHILDNOTIFY, handle());
    // The function holds the two window numbers and no pointers, so it does not depend on this
    // controller or the parent still existing. A later setParent() does not change where the
    // events go.
    if (parent->hearsChildren() || (m_instance.isDropDownChild && rfWindowGetRowframeCtrl(m_parent)))
        m_instance.events.parent = [to = m_parent, from = handle()](RFInstance& instance, RFEventCode code) {
            rfSendToWindow(to, RF_WM_COMMAND, RF_PAIR(instance.events.controlNumber, int(code)), from);
        };
}

// The parent may destroy the report while it handles the message. The check then throws, so that
// the caller does not go on with a report that has ended.
void RFRowframeCtrl::tellParent(uint32_t message, int64_t first, int64_t second) const {
    rfSendToWindow(m_parent, message, first, second);
    m_instance.stopIfEnded();
}

int64_t RFRowframeCtrl::WindowProc(uint32_t message, int64_t first, int64_t second) {
    return hasReport() ? rfHandleMessage(*this, message, first, second) : 0;
}

// The controller is looked up by its handle when the work is due, so work for one that is gone by
// then is dropped.
void RFRowframeCtrl::post(std::function<void(RFRowframeCtrl&)> work) const {
    cvPost([window = handle(), work = std::move(work)] {
        if (RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window))
            rfWithoutExceptions([&] { work(*control); });
    });
}

void RFRowframeCtrl::applyStyle() {
    m_instance.selectsCurrentRow = (m_style & RF_SELECTS_CURRENT_ROW) != 0;
    const bool hasNoMargins = (m_style & RF_NO_MARGINS) != 0;
    // A layout that was stale before stays so; a change of the margins makes it stale as well.
    m_instance.isLayoutStale |= std::exchange(m_instance.hasNoMargins, hasNoMargins) != hasNoMargins;
    m_instance.isDropDownChild = (m_style & RF_DROP_DOWN) != 0;
    rfLayoutOf(m_instance).isWindowRightToLeft = (m_style & RF_RIGHT_TO_LEFT) != 0;
    if (!m_window)
        return;
    m_window->setTakesFocusByClick(!(m_style & (RF_DROP_DOWN | RF_PASSIVE)));
    m_window->setBarStyle({.isLive = (m_style & RF_LIVE_SCROLLING) || m_instance.units.isPreview,
                           .canSplit = (m_style & RF_SPLIT_PANES) != 0,
                           .isAtLeft = (m_style & RF_RIGHT_TO_LEFT) || (m_extendedStyle & RF_EX_LEFT_BAR)});
}

// The style cannot turn a window into a data store, or the other way round.
void RFRowframeCtrl::SetControlStyle(uint32_t style) {
    // The data store bit is taken from the old style whatever the caller passes, since the window
    // was made, or not made, in the constructor.
    m_style = (style & ~uint32_t(RF_DATA_STORE)) | (m_style & RF_DATA_STORE);
    applyStyle();
    if (!m_window)
        return;
    // Split panes need the horizontal bar too; without either of them the view goes back to one
    // pane.
    if (!(m_style & RF_SPLIT_PANES) || !(m_style & RF_HORIZONTAL_BAR))
        m_scrolling.SetSplitPosition(0);
    bringUpToDate();
    m_window->invalidateAll();
}

// The window is used untested here and in the next methods, because a controller without one is
// not attached to the renderer.
void RFRowframeCtrl::Invalidate(const CVRect& area, bool) {
    m_window->invalidate(area);
    m_window->invalidate(rfMarksOfUnsavedRows(m_instance)); // an item may be another one now
}

void RFRowframeCtrl::invalidateAll(bool) {
    m_window->invalidateAll();
}

void RFRowframeCtrl::Update() {
    m_window->update();
}

void RFRowframeCtrl::invalidateLater(const CVRect& area, std::chrono::milliseconds delay) {
    m_window->invalidateLater(area, delay);
}

void RFRowframeCtrl::scrollToCurrentItem() {
    if (!isBusy() && !m_instance.units.isPreview)
        m_scrolling.showCurrentItem(RFNavigation::stay);
    // After a message about the item, its text is selected, so that typing replaces it.
    if (m_window && rfFormHabits(m_instance).arrivalSelectsText())
        m_editor->beginAnew();
}

void RFRowframeCtrl::editorChanged() {
    m_offeredRow.followCursor();
    m_editor->noticeChange();
}

void RFRowframeCtrl::finishComposing() {
    if (m_window && !isBusy())
        m_editor->finishComposing();
}

void RFRowframeCtrl::finishWriting() {
    if (m_hosted)
        m_hosted->finishWriting();
}

// Ask for it each time: once made, the object is kept while the report is shown flat, but null is
// returned then.
RF3DPageView* RFRowframeCtrl::pageView() {
    if (!m_window || !rfShows3DView(m_instance))
        return nullptr;
    if (!m_pageView)
        m_pageView = std::make_unique<RF3DPageView>(*this);
    return m_pageView.get();
}

// Stricter than canShow(). During a retrieve whose rows may be shown, the view is brought up to
// date, yet input still waits.
bool RFRowframeCtrl::isBusy() const {
    return !canShow() || m_instance.isRetrieving;
}

bool RFRowframeCtrl::canShow() const {
    if (m_isEnding || m_instance.hasEnded() || m_instance.printJob || m_instance.units.isPrinting)
        return false;
    if (!m_instance.isRetrieving)
        return !RFPatience::isAskingAbout(m_instance);
    const auto* arriving = m_instance.states.find<RFArrivingRows>();
    return arriving && arriving->canBeShown;
}

void RFRowframeCtrl::bringUpToDate() {
    if (!canShow())
        return;
    // Rows may have moved anywhere.
    if (m_window && m_instance.isLayoutStale)
        m_window->invalidateAll();
    // The stale flag is tested above, before this call brings the layout up to date.
    m_scrolling.UpdateScrollBars();
}

void RFRowframeCtrl::setViewPosition(RFViewPosition which, int32_t pixels) {
    if (which == RFViewPosition::split)
        m_scrolling.SetSplitPosition(pixels);
    else if (which == RFViewPosition::down)
        m_scrolling.scrollToPixel(CVBar::vertical, pixels);
    else
        m_scrolling.HScroll(which == RFViewPosition::secondAcross, CVScrollStep::position, pixels);
}

// The size is that of the whole window, with its bars.
void RFRowframeCtrl::OnSize(CVSize size, int kind) {
    RFRowframe& report = *m_instance.report;
    size = possible(size);
    if (m_window)
        m_window->resize(size);
    if (!isBusy()) {
        if (m_window) {
            // Must come first, since the limit compared below depends on the new size. If all
            // fetched rows fit, that limit is 0 and more are asked for at once.
            bringUpToDate();
            // A view that has grown may need rows that are not fetched yet.
            if (!m_instance.units.isPreview && m_instance.view.scrollY >= m_instance.view.limits.bottom)
                report.RetrieveMore(false);
        } else {
            report.SetViewSize(size.width, size.height);
            m_instance.isLayoutStale = true;
        }
    }
    // The event reports the room inside the bars. A data store has no bars, so its size is passed
    // as it is.
    const CVSize room = m_window ? m_window->pictureSize() : size;
    if (m_window)
        tellParent(RFM_CHILDNOTIFY, handle());
    report.FireEvent(RFEventCode::resized, {kind, room.width, room.height});
}

void RFRowframeCtrl::widenToForm() {
    // The flag is cleared by the first call, so later calls leave the window alone, even if that
    // first one was for a preview.
    if (!std::exchange(m_hasUsualSize, false) || m_instance.units.isPreview)
        return;
    bringUpToDate();
    constexpr int32_t kPixelsPerInch = 96, kPointsPerInch = 72,
                      kEdge = int32_t(CVLook::kEdge * kPixelsPerInch / kPointsPerInch);
    // The limit of scrolling across is the width that the window lacks. If a window of 900 pixels
    // can scroll by 120, it becomes 1020 wide plus the edge, but no wider than the screen. The
    // height stays.
    const CVSize size = m_window->size();
    if (const int32_t lacking = m_instance.view.limits.x; lacking > 0)
        OnSize({std::min(size.width + lacking + kEdge, CVWindow::roomOnScreen().width), size.height}, 0);
}

void RFRowframeCtrl::OnMove() {
    m_editor->closeList();
    tellParent(RFM_CHILDNOTIFY, handle());
    m_instance.report->FireEvent(RFEventCode::moved);
}

void RFRowframeCtrl::onFocus(bool hasFocus) {
    // A repeated notice of the same state ends here, so the host does not get the event twice.
    if (std::exchange(m_instance.view.hasFocus, hasFocus) == hasFocus)
        return;
    if (!hasFocus) {
        m_editor->closeList();
        m_mouse->cancel();
    } else if (!isBusy()) {
        m_scrolling.findFocusObject();
        m_editor->forgetClicks();
    }
    ShowCurrentRow();
    if (isBusy())
        m_window->invalidateAll();
    else
        m_instance.display->refreshCurrentItem();
    m_editor->noticeChange();
    if (!hasFocus)
        m_editor->announceRichLeaving(true);
    // The steps above may have ended the report, hence the test. The event comes last, because the
    // host may end the report in it too.
    if (!m_instance.hasEnded())
        m_instance.report->FireEvent(hasFocus ? RFEventCode::focusGot : RFEventCode::focusLost);
}

void RFRowframeCtrl::onMouseActivate(const CVParent& hadFocus) const {
    if (const uint32_t host = asParent().depthOf(hadFocus) < 0 ? rfHostWindowAround(hadFocus) : 0)
        rfPostMessage(host, RFM_FOCUSLEAVING);
}

// Taking the focus can lead to events in which the host ends the report.
void RFRowframeCtrl::takeFocus() {
    m_window->takeFocus();
    m_instance.stopIfEnded();
}

// Only reports that show the time have a timer; it ticks at least once a minute.
void RFRowframeCtrl::startTimer() {
    // Without objects that show the time, the empty interval leaves the window without a timer. An
    // interval of 0 or less is replaced in the settings themselves, since OnTimer() reads it there
    // again.
    RFRowframe& report = *m_instance.report;
    if (report.dependencies.of(RFDependency::time).empty())
        return m_window->setTimer({});
    if (report.settings.timerInterval <= 0)
        report.settings.timerInterval = int32_t(kLongestTimer.count());
    m_window->setTimer(std::min(std::chrono::milliseconds(report.settings.timerInterval), kLongestTimer));
}

// Longer intervals are made up of several ticks. With 150000 ms the timer ticks every 60000, the
// sum reaches 60000, 120000 and 180000, and the objects are painted at the third tick. While the
// report is busy the sum is kept, so the first tick after that paints them.
void RFRowframeCtrl::OnTimer() {
    const std::chrono::milliseconds interval(m_instance.report->settings.timerInterval);
    m_waited += std::min(interval, kLongestTimer);
    if (m_waited < interval || isBusy())
        return;
    m_waited = {};
    bringUpToDate();
    rfInstanceRefreshDependentObjects(m_instance, RFDependency::time);
}
