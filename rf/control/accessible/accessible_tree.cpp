/*
 * Shows a report window to accessibility clients as one row of elements followed by the letter
 * tools, and announces what changes there. Children are made when asked for and kept in
 * m_children, so that a client meets the same object again. Questions about children first pass
 * bringUpToDate, which refuses while the report is gone or busy. In the other direction
 * noticeChange posts a single announcement, and announce compares the remembered focus, rows, page
 * and scroll position with the present ones and tells the differences. Words to be heard before an
 * item collect in m_said and reach the reader through a label that leads on to the item.
 */
#include "rf/control/accessible/accessible_tree.h"

#include "rf/control/accessible/child_accessible.h"
#include "rf/control/accessible/letter_tools.h"
#include "rf/control/accessible/next_label.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/raised_flag.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/shown_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/preview/preview.h"

#include <algorithm>

namespace {

// The most elements that are kept for clients. With more, those that were not used for longest become dead.
constexpr size_t kMostKept = 20000;

} // namespace

RFRowframeAccessible::RFRowframeAccessible(RFRowframeCtrl& control) : m_control(&control) {
    control.instance().states.of<RFShownChanges>();
}

// Clients may hold this object longer than the control lives. Without m_control, isAlive is false
// and the questions about children give nothing.
void RFRowframeAccessible::end() {
    m_control = nullptr;
    m_children.clear();
    m_letterTools.clear();
    m_next.reset();
}

bool RFRowframeAccessible::isAlive() {
    return m_control && m_control->hasReport();
}

bool RFRowframeAccessible::bringUpToDate() {
    if (!isAlive() || m_control->isBusy())
        return false;
    // From now on noticeChange announces changes even if nobody is listening.
    m_wasAsked = true;
    const RFInstance& instance = m_control->instance();
    // The layout is not refreshed during a pass over the rows, so questions are answered only if
    // it is still current.
    if (instance.columns->rows().isInPass())
        return !instance.isLayoutStale;
    m_control->editor().followIfDue();
    if (instance.isLayoutStale)
        m_control->bringUpToDate();
    return true;
}

void* RFRowframeAccessible::provider() {
    m_hasProvider = m_wasAsked = true;
    return native();
}

bool RFRowframeAccessible::takeProviderChange() {
    // The exchange comes first, so the mark is cleared even when the answer is true only because
    // no provider was handed out yet.
    return std::exchange(m_control->instance().states.of<RFShownChanges>().isProviderStale, false) || !m_hasProvider;
}

CVAccessibleFacts RFRowframeAccessible::facts() {
    const std::u16string& title = m_control->title();
    const std::u16string& document = m_control->instance().report->settings.print.documentName;
    // The name falls back from the title to the document name and then to a fixed word, so it is
    // not empty for lack of a title.
    CVAccessibleFacts facts{.name = !title.empty()      ? rfAccessibleNameFromText(title)
                                    : !document.empty() ? document
                                                        : u"Rowframe",
                            .description = u"RowframeContrl",
                            .shortcut = rfAccessibleShortcutFromText(title)};
    const CVWindow& window = *m_control->window();
    const CVPoint corner = window.toScreen({});
    facts.rect = CVRect::at(corner.x, corner.y, window.pictureSize().width, window.pictureSize().height);
    facts.states.set(CVState::invisible, !window.isShown());
    return facts;
}

int RFRowframeAccessible::childCount() {
    if (!bringUpToDate())
        return 0;
    const int count = RFElementOrder::of(m_control->instance()).count();
    // Remembers what the client was told. Otherwise announceRows would take its first look as the
    // starting point and miss a change made in between.
    if (!m_rows)
        m_rows = {m_control->instance().columns->rowChanges, count};
    return count + int(rfLetterTools(m_control->instance()).size());
}

CVAccessible* RFRowframeAccessible::child(int index) {
    if (!bringUpToDate())
        return nullptr;
    const int count = RFElementOrder::of(m_control->instance()).count();
    // With 40 elements and 2 letter tools, index 39 is the last element, 40 and 41 are the tools,
    // and 42 gives null.
    return index < count ? childFor(RFElementOrder::of(m_control->instance()).at(index)).get()
                         : letterTool(size_t(index - count));
}

CVAccessible* RFRowframeAccessible::letterTool(size_t index) {
    if (index >= rfLetterTools(m_control->instance()).size())
        return nullptr;
    // Fills the list up to the index and keeps what is there, so a tool remains the same object
    // for clients.
    while (m_letterTools.size() <= index)
        m_letterTools.push_back(std::make_shared<RFAccessibleLetterTool>(*this, *m_control, m_letterTools.size()));
    return m_letterTools[index].get();
}

CVAccessible* RFRowframeAccessible::childAt(CVPoint onScreen) {
    if (!bringUpToDate())
        return nullptr;
    const CVPoint corner = m_control->window()->toScreen({});
    // Offsets are taken with 64 bits and limited, so far away points do not overflow. A point left
    // of or above the window becomes -1, which stays outside: a corner at 100 and a point at 90
    // give -1, not -10.
    const auto within = [](int64_t offset) { return int(std::clamp<int64_t>(offset, -1, INT16_MAX)); };
    const CVPoint point{within(int64_t(onScreen.x) - corner.x), within(int64_t(onScreen.y) - corner.y)};
    if (const std::optional<RFLetterTool> tool = rfLetterToolAt(m_control->instance(), point))
        return letterTool(size_t(*tool));
    Child found = childFor(rfElementAt(*m_control, point));
    // Goes down through nested reports until none has an element at the point, so the innermost
    // one is the answer.
    while (const Child inner = found ? found->nestedAt(point) : nullptr)
        found = inner;
    return found.get();
}

CVAccessible* RFRowframeAccessible::focusedChild() {
    return bringUpToDate() ? focusedElement().get() : nullptr;
}

RFRowframeAccessible::Child RFRowframeAccessible::childFor(const std::optional<RFElement>& element) {
    return childIn(m_control->instance(), nullptr, element);
}

// For a nested report: `instance` must show the rows of the object `within`.
RFRowframeAccessible::Child RFRowframeAccessible::childIn(RFInstance& instance, const Child& within,
                                                          const std::optional<RFElement>& element) {
    if (!element || !RFElementOrder::of(instance).contains(element->cell()))
        return nullptr;
    // The key has the id of the row and not its number, so an element keeps its object when rows
    // before it come or go. Elements outside the rows use 0.
    const int32_t id = element->row < 0 ? 0 : instance.columns->primary.row(element->row).id;
    const Key key{within.get(), element->object, id, element->choice, element->entry};
    const auto known = m_children.find(key);
    Child child = known == m_children.end() ? nullptr : known->second;
    // A dead child may still be kept under this key; it is replaced and not revived.
    if (!child || !child->isAlive()) {
        if (m_children.size() >= kMostKept)
            forgetOldest();
        child = std::make_shared<RFChildAccessible>(*this, within, instance, *element);
        m_children[key] = child;
    }
    child->lastUse = ++m_uses;
    // The object around gets the later stamp, so it is not forgotten before the child that was
    // just used in it.
    if (within)
        within->lastUse = ++m_uses;
    return child;
}

void RFRowframeAccessible::forgetOldest() {
    std::vector<uint64_t> uses;
    for (const auto& [key, child] : m_children)
        uses.push_back(child->lastUse);
    // Takes the value a quarter of the way up: of 20000 children the 5000 with lower stamps go.
    // Dropping many at once spares a search for each new child.
    const auto oldest = uses.begin() + std::ssize(uses) / 4;
    std::ranges::nth_element(uses, oldest);
    const Child focus = m_focus.lock();
    // The focused child stays however old it is, because m_focus is only a weak pointer and would
    // lose it.
    std::erase_if(m_children, [&](const auto& kept) { return kept.second->lastUse < *oldest && kept.second != focus; });
}

void RFRowframeAccessible::noticeChange() {
    // The exchange stands last, so m_isDue is raised only if the other tests let the change
    // through. If it was already raised, an announcement is on its way and no second one is
    // posted.
    if (!isAlive() || m_isAnnouncing || (!m_wasAsked && !isAnybodyListening()) || std::exchange(m_isDue, true))
        return;
    m_control->post([](RFRowframeCtrl& control) { control.accessible().announceIfDue(); });
}

void RFRowframeAccessible::announceIfDue() {
    if (!m_isDue)
        return;
    // A client may let go of this object while it is being told news, so it is held until the end.
    const std::shared_ptr<CVAccessible> held = shared_from_this();
    m_isDue = false;
    if (!bringUpToDate()) // when the report is no longer busy, a change is noticed again
        return;
    // Bringing the report up to date may itself notice changes. The announcement below covers
    // them, so the mark is cleared once more.
    m_isDue = false;
    const RFRaisedFlag announcing(m_isAnnouncing); // questions to the report may look like changes
    announce();
}

void RFRowframeAccessible::announce() {
    const RFView& view = m_control->instance().view;
    // The rows come first, so that dead elements are gone before the focus is looked up and
    // compared.
    announceRows();
    const std::array scrolled{view.scrollX, view.secondScrollX, view.scrollY};
    // On the first call there is nothing to compare with, and value_or makes that count as not
    // scrolled.
    const bool hasScrolled = std::exchange(m_scrolled, scrolled).value_or(scrolled) != scrolled;
    if (hasScrolled)
        tell(CVNews::scrolled);
    // Must come before the words are gathered below, because the page is only noted in m_said and
    // would otherwise wait for another announcement.
    announcePage();

    const Child focus = focusedElement();
    // When the editor is hidden, the window gets the keyboard focus and announces itself. So the item must be announced
    // again.
    const bool isEditorShown = m_control->editor().field().isShown();
    const bool hasEditorGone = std::exchange(m_wasEditorShown, isEditorShown) && !isEditorShown;
    const bool isListOpen = m_control->editor().isListOpen();
    const bool hasListOpened = !std::exchange(m_wasListOpen, isListOpen) && isListOpen;
    const Child former = std::exchange(m_focus, focus).lock();
    const bool hasMoved = former != focus;
    if (focus && hasMoved)
        m_isRowNew = !focus->isOfSameRow(former.get());
    const bool isWithoutRows = !focus && view.hasFocus;
    const bool hasNoRows = isWithoutRows && m_control->instance().report->RowCount() == 0;
    // Said only when this state begins, not again at each announcement while it lasts.
    if (!std::exchange(m_hadNoRows, hasNoRows) && hasNoRows)
        say(u"No rows");
    // Only the first case that applies is announced. Words to be read beforehand win, then the
    // label for the next item of the editor, then the plain news of the focus, and last an opened
    // list.
    if (std::u16string words = focus           ? wordsBefore(focus, hasMoved)
                               : isWithoutRows ? withWordsSaid({})
                                               : u"";
        !words.empty())
        leadTo(focus, std::move(words));
    else if (focus && hasMoved && m_control->editor().hasItem() && !focus->isOfSameItem(former.get()) &&
             RFNextLabel::isWanted())
        announceNext(focus);
    else if (focus && (hasMoved || hasEditorGone))
        focus->tell(CVNews::focused);
    else if (focus && hasListOpened && !m_control->instance().columns->typed) // and no entry is chosen
        leadTo(focus, rfLoadMessage(RFMessage::openAction));
    if (focus && hasMoved)
        focus->arriveFrom(former.get());
    announceValues(focus, hasScrolled);
}

// Readers do not name an item that cannot be typed into, so its name is added.
void RFRowframeAccessible::announceNext(const Child& focus) {
    const bool isTypedInto = m_control->editor().field().look().kind != CVEditorLook::Kind::choice;
    leadTo(focus, isTypedInto ? u"Next" : u"Next " + focus->facts().name);
}

void RFRowframeAccessible::say(std::u16string_view words) {
    if (!CVAccessible::isAnybodyListening())
        return;
    // The same words are moved to the end instead of being read twice.
    std::erase(m_said, words);
    m_said.emplace_back(words);
    m_hasSaidMore = true;
    noticeChange();
}

void RFRowframeAccessible::sayWhatIs(RFBeyondRows side) {
    if (!CVAccessible::isAnybodyListening())
        return;
    if (const std::u16string words = rfWordsBeyondRows(*m_control, side); !words.empty())
        say(words);
}

bool RFRowframeAccessible::readLineInPreview(int direction) {
    const RFPreview* const preview = rfPreviewOf(m_control->instance());
    const std::optional<RFElement> line =
        preview && isAnybodyListening() ? rfFirstOfCurrentLine(*m_control) : std::nullopt;
    if (line && line->row != m_rowInPreview && m_next && m_next->isLeading()) { // only the page was heard so far
        m_rowInPreview = line->row;
        m_next->arrive();
        return true;
    }
    // Without a current line this is -1, which is no row, and the method gives false.
    const int next = line ? line->row + direction : -1;
    if (!m_control->instance().columns->primary.isRow(next))
        return false;
    // Scrolls line by line until the wanted line is in view. If a step does not move the preview,
    // its end is reached; without that test the loop would not finish.
    while (!rfLineInView(*m_control, next)) {
        const CVPoint before = preview->position();
        m_control->scrolling().VScroll(direction > 0 ? CVScrollStep::lineForward : CVScrollStep::lineBack);
        if (preview->position() == before)
            return false;
    }
    m_rowInPreview = next;
    noticeChange();
    return true;
}

// All notes since the user came to the item are read together, so that a new one does not cut off another.
std::u16string RFRowframeAccessible::wordsBefore(const Child& focus, bool hasMoved) {
    std::u16string words = hasMoved ? wordsOfGroups(focus) : std::u16string();
    // When the focus has not moved, m_box is compared with itself, so the box is not read again.
    // After a move a box counts as new until leadTo has stored it on arrival.
    if (const std::u16string box = hasMoved ? boxAround(focus) : m_box; box.empty())
        m_box.clear();
    else if (box != m_box)
        words += (words.empty() ? u"" : u". ") + box;
    // The user has moved on and nothing new was said, so the old notes are dropped.
    if (hasMoved && !m_hasSaidMore)
        m_said.clear();
    return withWordsSaid(std::move(words));
}

// With all that was not heard to its end, once something is added to that.
std::u16string RFRowframeAccessible::withWordsSaid(std::u16string words) {
    // Without a new note nothing is added, even if older ones are still kept. "Page 2" and "No
    // rows" become "Page 2. No rows".
    if (std::exchange(m_hasSaidMore, false))
        for (const std::u16string& each : m_said)
            words += (words.empty() ? u"" : words.ends_with(u'.') ? u" " : u". ") + each;
    return words;
}

// The headings of groups are repeated once if the user moves on before they were read to the end.
std::u16string RFRowframeAccessible::wordsOfGroups(const Child& focus) {
    const auto found = focus->find();
    if (!found || found->element.row < 0 || found->report->isNested())
        return {};
    const bool isHeading = found->element.object->band->kind != RFBandKind::detail; // a group heading is read anyway
    const int from = m_control->instance().columns->primary.FindRowById(m_rowInGroup);
    std::u16string words =
        isHeading ? u"" : rfWordsBetweenGroups(*m_control, from, found->element.row, !m_areGroupsBegun);
    // On the first unheard reading the starting row is kept, so the next move finds the same
    // headings again. On the second it advances, and they are not read a third time.
    if (words.empty() || m_areGroupsBegun)
        m_rowInGroup = focus->rowId();
    m_areGroupsBegun = !words.empty() && !m_areGroupsBegun;
    return words;
}

std::u16string RFRowframeAccessible::boxAround(const Child& focus) {
    const auto found = focus->find();
    return found && !found->report->isNested() ? rfWordsOfBoxAround(*m_control, found->element) : std::u16string();
}

void RFRowframeAccessible::leadTo(const Child& focus, std::u16string words) {
    // A new label each time, because readers keep the name of a known one.
    m_next = std::make_shared<RFNextLabel>(*this);
    // The function runs when the reader gets past the label. It gives false if the focus has moved
    // on meanwhile; otherwise the notes, groups and box count as heard. The item is held weakly so
    // that a waiting label does not keep it alive.
    m_next->leadTo(focus, std::move(words), [this, next = std::weak_ptr(focus)] {
        const Child item = next.lock();
        if (m_focus.lock() != item)
            return false;
        m_said.clear();
        if (!item) // there is no row
            return false;
        m_rowInGroup = item->rowId();
        m_areGroupsBegun = false;
        m_box = boxAround(item);
        return true;
    });
}

void RFRowframeAccessible::announcePage() {
    const RFPreview* const preview = rfPreviewOf(m_control->instance());
    // 0 stands for no preview, so sheets count from 1 here. Going from none to sheet 0 and then
    // sheet 1 says "Print preview, page 1" and then "Page 2".
    const int page = preview ? preview->sheet() + 1 : 0, before = std::exchange(m_page, page);
    if (page == before)
        return;
    say(page == 0     ? u"Preview closed"
        : before == 0 ? rfFormatMessage(u"Print preview, page %ld", {page})
                      : rfFormatMessage(u"Page %ld", {page}));
}

void RFRowframeAccessible::announceRows() {
    RFInstance& instance = m_control->instance();
    RFElementOrder& order = RFElementOrder::of(instance);
    const Rows now{instance.columns->rowChanges, order.count()};
    const Rows before = std::exchange(m_rows, now).value_or(now);
    // When there are more elements than before, the last one is announced as added. In other cases
    // the client is told to read the children again.
    if (before != now)
        announceElements(*this, now.elements > before.elements ? childFor(order.at(now.elements - 1)) : nullptr);
}

void RFRowframeAccessible::announceElements(CVAccessible& parent, const Child& added) {
    // Goes through a copy, because erasing changes m_children. The copy also keeps each child
    // alive while it is told.
    for (const auto& [key, child] : std::map(m_children)) {
        if (child->isAlive())
            continue;
        child->tell(CVNews::removed);
        m_children.erase(key);
    }
    if (added)
        added->tell(CVNews::added);
    else
        parent.tell(CVNews::childrenChanged);
}

// Announces changed values of the elements that are in view or just were.
void RFRowframeAccessible::announceValues(const Child& focus, bool hasScrolled) {
    const RFInstance& instance = m_control->instance();
    std::vector<Child> changed;
    if (focus)
        changed.push_back(focus);
    const std::pair now(instance.view.firstRow, instance.view.lastRow + 1), before = std::exchange(m_rowsInView, now);
    // The exchange stands before the test for scrolling, so the count is brought up to date in
    // either case. The focused child was added above and is checked even if neither applies.
    if (std::exchange(m_changeCount, instance.changeCount) != instance.changeCount || hasScrolled)
        for (const auto& [key, child] : m_children)
            if (child != focus && (child->wasSeenAt(now) || child->wasSeenAt(before)))
                changed.push_back(child);
    // The children were gathered first, because announcing may change m_children. One may also die
    // through the news of another, hence the test just before its turn.
    for (const Child& child : changed)
        if (child->isAlive())
            child->announceChanges();
}
