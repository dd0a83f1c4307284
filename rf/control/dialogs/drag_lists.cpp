/*
 * Places small reports in a dialog as lists and turns mouse and key events into calls of one
 * listener. add ties the events of each report to hear, which keeps the entry being dragged in
 * m_dragged from the click to the release, while track finds the target and moves the marker.
 * takeKey makes the same listener calls from the keyboard. Dragging itself changes no entries: the
 * listener does that through insert, move and remove. A list must be added before any other method
 * names it, because the lookup throws for an unknown number.
 */
#include "rf/control/dialogs/drag_lists.h"

#include "resources/dialogs/tables.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/mouse/mouse.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/store/items.h"
#include "runtime/text/text.h"

namespace {
// In thousandths of an inch
constexpr int kMarkerEnd = 41, kMarkerRise = 52, kIndent = 40;
constexpr int kControlHeld = 2; // among the held keys that the event of a key tells
} // namespace

RFDragLists::RFDragLists(const RFExtensions& extensions, CVDialog& dialog, Listener listener)
    : m_extensions(extensions), m_dialog(dialog), m_listener(std::move(listener)),
      m_rowHeight(rfDialogLineHeight(dialog.font())) {}

void RFDragLists::add(int place, std::u16string_view definition, CVKey sendsHere) {
    std::u16string error;
    auto report =
        std::make_unique<RFPlacedReport>(rfCompile(m_extensions, cvListDefinition(definition), error), m_dialog, place,
                                         0, std::bind_front(&RFDragLists::hear, this, place));
    const CVDialogFont font = m_dialog.font();
    // A tenth of the row stays free above the entry: a row height of 200 puts it at 20 with a
    // height of 180. The font size goes in as a negative number, which means points, and the face
    // is escaped because it stands in quotes.
    report->modify(rfFormatMessage(
        u"rowframe.detail.height=%ld entry.y=%ld entry.height=%ld entry.font.height=%ld entry.font.face=\"%s\"",
        {m_rowHeight, m_rowHeight / 10, m_rowHeight - m_rowHeight / 10, -font.points, rfSyntaxEscapeText(font.face)}));
    report->instance().view.rowIndicator.kind = RFRowIndicator::Kind::frame;
    m_lists[place] = {std::move(report), sendsHere};
}

int RFDragLists::count(int list) const {
    return (*this)[list].report().RowCount();
}

std::u16string RFDragLists::text(Spot spot, int column) const {
    return rfTableGetItemString(*(*this)[spot.list].instance().columns, {0, spot.row, column}).value;
}

void RFDragLists::setText(Spot spot, std::u16string_view text, int column) {
    rfTableSetItemTyped(*(*this)[spot.list].instance().columns, {0, spot.row, column}, RFValueView::ofText(text));
}

// The row that InsertRow returns is used from here on, since before.row may be 0 for the end.
int RFDragLists::insert(Spot before, std::u16string_view text) {
    const int row = (*this)[before.list].report().InsertRow(before.row);
    setText({before.list, row}, text);
    return row;
}

void RFDragLists::move(Spot from, int beforeRow) {
    RFPlacedReport& list = (*this)[from.list];
    // Before itself or before its successor is where the entry already stands.
    if (beforeRow == from.row || beforeRow == from.row + 1)
        return;
    list.report().MoveRows(from.row, from.row, 0, list.instance(), beforeRow, 0);
    // The entry stays current. Taking it out shifts the rows behind it: row 2 moved before row 5
    // lands on 4, but row 5 moved before row 2 lands on 2.
    rfSetCurrentItem(list.report(), beforeRow - (beforeRow > from.row), 0);
}

void RFDragLists::remove(Spot spot) {
    (*this)[spot.list].report().DeleteRow(spot.row);
}

void RFDragLists::select(Spot spot) {
    // Row 0 stands for all rows, so this clears each list. An empty spot therefore leaves nothing
    // selected.
    for (const auto& [id, list] : m_lists)
        rfSelectRow(list.report->report(), 0, false);
    if (spot.row > 0)
        rfSelectRow((*this)[spot.list].report(), spot.row, true);
}

int RFDragLists::hear(int list, RFEventCode code) {
    // Events can come before add has put the list into the map, where the lookup below would
    // throw.
    if (!m_lists.contains(list))
        return 0;
    const RFPlacedReport& report = (*this)[list];
    const auto& arguments = report.instance().events.arguments;
    // A point only for mouse events. For a key the same arguments hold the key and the held keys.
    const CVPoint point{int(arguments[0].number), int(arguments[1].number)};
    const RFMouse::Clicked clicked = report.control().mouse().clicked();
    // Clicks below the last row or in a further column, such as a direction, start no drag.
    const bool isOnEntry = clicked.row > 0 && clicked.column <= 1;
    if (code == RFEventCode::resized) {
        fitToWidth(list);
    } else if (code == RFEventCode::enterPressed) {
        // Posted, because OK may close the dialog while this list is still handling its event.
        report.control().post([this](RFRowframeCtrl&) { m_dialog.click(kOkButton); });
        return 1;
    } else if (code == RFEventCode::keyPressed) {
        return takeKey(list, CVKey(arguments[0].number), arguments[1].number & kControlHeld);
    } else if (code == RFEventCode::clicked && isOnEntry) {
        select(m_dragged = {list, clicked.row});
        track(point);
        return 1;
    } else if (code == RFEventCode::doubleClicked && isOnEntry) {
        select({list, clicked.row});
        // The listener may throw when the report ends, and the exception must not pass through the
        // event.
        rfWithoutExceptions([&] { m_listener.doubleClicked({list, clicked.row}); });
        select({});
        return 1;
    } else if (code == RFEventCode::mouseMoved && m_dragged.list == list) {
        track(point);
    } else if (code == RFEventCode::mouseReleased && m_dragged.list == list) {
        // track needs m_dragged, so it runs first. The drag is then cleared before the listener is
        // called, which may open another dialog.
        const Spot target = track(point), from = std::exchange(m_dragged, {});
        select({});
        report.modify(u"rowframe.pointer=''");
        // Only the target can still show a marker, as track has hidden those of the other lists.
        if (target.list != 0)
            showMarker(target.list, {});
        rfWithoutExceptions([&] { m_listener.dropped(from, target); });
    }
    return 0;
}

// Keys that move or send the current entry, like a drag or a double click.
bool RFDragLists::takeKey(int list, CVKey key, bool isControlHeld) {
    const Spot from{list, rfCurrentRow((*this)[list].report())};
    const bool mayMove = m_lists.at(list).sendsHere != CVKey::none;
    std::optional<Spot> target;
    // With Control held the letters are left alone, so Ctrl+C does not send an entry to the
    // columns. The target is one past the last row, which means the end.
    if (!isControlHeld)
        for (const auto& [id, other] : m_lists)
            if (id != list && other.sendsHere == key)
                target = {id, count(id) + 1};
    // Like dropping the entry outside all lists.
    if (mayMove && key == CVKey::erase)
        target = Spot();
    // The target is the row to stand before, so down adds 2: row 3 goes before row 5. In a list of
    // 4, row 4 gives 6, cut to 5, which move treats as no change.
    if (mayMove && isControlHeld && (key == CVKey::up || key == CVKey::down))
        target = {list, std::clamp(from.row + (key == CVKey::up ? -1 : 2), 1, count(list) + 1)};
    if (from.row == 0 || (!target && key != CVKey::f2))
        return false;
    const auto entries = [&] {
        int all = 0;
        for (const auto& [id, each] : m_lists)
            all += count(id);
        return all;
    };
    const int before = entries(), ownBefore = count(list);
    rfWithoutExceptions([&] { target ? m_listener.dropped(from, *target) : m_listener.doubleClicked(from); });
    // The listener may have ended the report, and the list with it.
    if (!target || !(*this)[list].isThere())
        return true;
    const int more = entries() - before;
    // Tells screen readers what happened, or nothing if nothing did. A copy from a source raises
    // the total. Sending an entry to another list keeps the total but changes this list's count,
    // and a move within the list shows only in the current row.
    if (more != 0 || count(list) != ownBefore || rfCurrentRow((*this)[list].report()) != from.row)
        (*this)[list].control().accessible().say(more > 0 ? u"Added" : more < 0 ? u"Removed" : u"Moved");
    return true;
}

void RFDragLists::fitToWidth(int list) {
    const RFPlacedReport& report = (*this)[list];
    const int width = report.instance().units.fromPixelsX(report.control().window()->pictureSize().width);
    // A list with more than two columns has a direction beside each entry, three row heights wide.
    // With a width of 2000 and rows of 200 the entry gets 2000 - 600 - 80 = 1320.
    const int directionWidth = report.instance().columns->count() > 2 ? 3 * m_rowHeight : 0;
    report.modify(rfFormatMessage(u"entry.width=%ld r1.x2=%ld r3.x=%ld",
                                  {std::max(width - directionWidth - 2 * kIndent, 0), width, width - kMarkerEnd}));
    if (directionWidth > 0)
        report.modify(rfFormatMessage(u"direction.x=%ld direction.width=%ld direction.height=%ld",
                                      {width - directionWidth, directionWidth - kIndent, m_rowHeight}));
}

RFDragLists::Spot RFDragLists::track(CVPoint inDraggedList) {
    const RFPlacedReport& source = (*this)[m_dragged.list];
    // Each list is a window with its own origin, so the lists are compared in screen coordinates.
    const CVPoint onScreen = source.control().window()->toScreen(inDraggedList);
    Spot target;
    for (const auto& [id, list] : m_lists) {
        if (list.sendsHere == CVKey::none)
            continue;
        const CVWindow& window = *list.report->control().window();
        const CVPoint corner = window.toScreen({});
        std::optional<int> line;
        if (CVRect::at(corner.x, corner.y, window.pictureSize().width, window.pictureSize().height)
                .contains(onScreen)) {
            // The first visible row is read next, so pending changes must be worked in before.
            list.report->control().bringUpToDate();
            const RFInstance& instance = list.report->instance();
            const int first = std::max(instance.view.firstRow, 0),
                      pixels = std::max(instance.units.toPixelsY(m_rowHeight), 1);
            line = std::min((onScreen.y - corner.y + pixels / 2) / pixels, count(id) - first);
            target = {id, first + *line + 1};
        }
        showMarker(id, line);
    }
    source.modify(u"rowframe.pointer='Size!'");
    return target;
}

// Shows the marker above a visible line, or hides it.
void RFDragLists::showMarker(int list, std::optional<int> line) {
    const RFUnits& units = (*this)[list].instance().units;
    // Counted in whole pixels per row, as track does, so that the marker meets the gap that track
    // found. At the first line the upper end is kept from going above the list.
    const int y = units.fromPixelsY(line.value_or(0) * units.toPixelsY(m_rowHeight) + 1),
              top = std::max(y - kMarkerRise, 0);
    const int isShown = line.has_value();
    (*this)[list].modify(
        rfFormatMessage(u"r1.visible=%d r2.visible=%d r3.visible=%d r1.y1=%ld r1.y2=%ld r2.y=%ld r3.y=%ld",
                        {isShown, isShown, isShown, y, y, top, top}));
}
