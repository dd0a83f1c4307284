/*
 * Lets the user edit a band's rich text in an editor window laid over the place where the letter
 * shows it. press and openNext prepare the report with makeReady, find the visible place with
 * placeOf and hand both to open. From then on m_band is set, and follow moves, hides or closes the
 * editor as the view, the current item or the text changes. Typed changes first live in the editor
 * alone, marked by m_isAhead, until store puts them into the band. close stores the rest and turns
 * the whole session into one undo step.
 */
#include "rf/control/hosted/letter_editor.h"

#include "platform/richtext/rtf.h"
#include "rf/control/actions.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/handles.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/hit_test.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/paint/marks/letter_bars.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/output/preview/preview.h"

namespace {

CVEditorLook lookOf(RFInstance& instance, const RFBand& band) {
    const RFRichTextSettings& settings = instance.report->settings.richText;
    const double pixelsPerInch = rfRichLook(instance).pixelsPerInch;
    return {.kind = CVEditorLook::Kind::rich,
            .font = CVFont({.height = cvFontHeightFromPoints(12, int(pixelsPerInch))}),
            .ground = rfResolveColor(uint32_t(settings.backColor)),
            .wraps = settings.wrapsWords,
            .hasVerticalBar = band.kind == RFBandKind::detail,
            .keepsWheel = true, // outside the editor, the wheel would go on to the next letter
            .pixelsPerInch = pixelsPerInch,
            .hasMenu = settings.hasPopMenu,
            .namesFields = true};
}

} // namespace

RFLetterEditor::RFLetterEditor(RFRowframeCtrl& control) : m_control(control), m_instance(control.instance()) {}

// Also asked by follow, so an editor that is already open closes when one of these conditions
// ceases to hold.
bool RFLetterEditor::mayWrite() const {
    const RFReportSettings& settings = m_instance.report->settings;
    return m_instance.presentation == RFPresentation::richText && !settings.isReadOnly &&
           !settings.richText.isDisplayOnly && !m_instance.units.isOnPaper() && !m_instance.isQueryMode &&
           !m_instance.isNestedChild && !m_instance.isDropDownChild && !rfShows3DView(m_instance) &&
           m_instance.states.of<RFHostSettings>().hasRichTextEditors;
}

// Gives the visible part of the band's text in client coordinates, or nothing if the row has no
// rectangle or no part is in view.
std::optional<RFLetterEditor::Place> RFLetterEditor::placeOf(const RFBand& band) const {
    const RFRowPass pass(*m_instance.columns);
    const int row = m_instance.columns->currentRow;
    const RFBandPlaces places = rfBandPlaces(m_instance);
    const bool isDetail = band.kind == RFBandKind::detail;
    CVRect seen = isDetail ? places.rows : band.kind == RFBandKind::header ? places.headers.front() : places.footer;
    const std::optional<CVRect> all = isDetail ? rfInstanceGetRowRect(m_instance, row) : seen;
    if (!all)
        return std::nullopt;
    const CVPoint corner = rfLayOutLetter(m_instance, band, row).corner;
    // The top of the text, which may lie above the visible area. With a row at -200 and a corner
    // of 30 it is -170; if the rows are seen from 0 on, the editor starts at 0 and hidden is 170.
    const int32_t top = all->top + corner.y;
    seen.left = rfInstanceReportToClientX(m_instance, 0) + corner.x;
    seen.right -= kLetterRim;
    seen.top = std::max(seen.top, top);
    seen.bottom = std::min(seen.bottom, all->bottom) - (band.kind == RFBandKind::footer ? rfLetterBarsHeight(band) : 0);
    return seen.isEmpty() ? std::nullopt : std::optional(Place{seen, seen.top - top});
}

bool RFLetterEditor::makeReady() {
    if (!mayWrite() || !m_instance.columns->primary.isRow(m_instance.columns->currentRow) ||
        !rfAcceptText(*m_instance.report))
        return false;
    // Comes after accepting the text, because that may change the layout which the hit test and
    // placeOf rely on.
    m_control.bringUpToDate();
    return true;
}

bool RFLetterEditor::press(CVPoint point) {
    if (!makeReady())
        return false;
    RFBand* band = rfInstanceHitTest(m_instance, RFViewPoint(m_instance, point).point()).band;
    const std::optional<Place> place = band && rfIsLetterBand(*band) ? placeOf(*band) : std::nullopt;
    if (!place || !place->seen.contains(point) || !open(*band, *place, rfShowsFirstPageText(m_instance, *band)))
        return false;
    const std::optional<Place> now = placeOf(*band); // a bar below it may have moved a footer
    // Shifts the click along with the text: if the top went from 500 to 470, a click at 510
    // becomes 480 and still meets the same line.
    m_editor->placeCaret({point.x, point.y + (now ? now->seen.top - place->seen.top : 0)});
    return true;
}

bool RFLetterEditor::openNext() {
    if (!makeReady())
        return false;
    const RFRowframe& report = *m_instance.report;
    std::vector<std::pair<RFBand*, bool>> texts; // and whether it is that of the first page
    for (RFBand* band : {report.detail.get(), report.headers.front().get(), report.footer.get()}) {
        if (!band || !rfIsLetterBand(*band))
            continue;
        if (rfShowsFirstPageText(m_instance, *band))
            texts.emplace_back(band, true);
        texts.emplace_back(band, false);
    }
    // Puts the texts after the current one first and the current one last. With detail, first
    // header, header and footer, editing the first header gives header, footer, detail, first
    // header. With no text open nothing is found, and the search starts at the detail band.
    if (const auto now = std::ranges::find(texts, std::pair(m_band, m_isOfFirstPage)); now != texts.end())
        std::ranges::rotate(texts, now + 1);
    // Stops at the first text that opens; those without a visible place are passed over.
    return std::ranges::any_of(texts, [&](const auto& text) {
        const std::optional<Place> place = placeOf(*text.first);
        return place && open(*text.first, *place, text.second);
    });
}

std::u16string RFLetterEditor::textIn(const std::u16string& ofBand) const {
    return cvRtfWithoutSecondPictures(
        m_isOfFirstPage
            ? cvRtfOfPart(ofBand, m_band->kind == RFBandKind::header ? CVRtfPart::firstHeader : CVRtfPart::firstFooter)
            : ofBand);
}

bool RFLetterEditor::open(RFBand& band, const Place& place, bool isOfFirstPage) {
    const int row = m_instance.columns->currentRow;
    // Items count rows from 1, so row 0 is item 1. Column 0 means that no column is current, which
    // follow requires for the editor to stay open.
    if (rfGoToItem(*m_instance.report, {row + 1, 0}) != 0)
        return false;
    m_control.editor().follow();
    // Must come before m_band and the texts are replaced, as it stores the previous text and notes
    // its undo step.
    close();
    if (!m_editor)
        m_editor = std::make_unique<CVEditor>(static_cast<CVEditorOwner&>(*this), *m_control.window());
    m_editor->setLook(lookOf(m_instance, band));
    m_band = &band;
    m_isOfFirstPage = isOfFirstPage;
    m_row = row;
    m_found = m_stored = band.text();
    m_editor->setText(textIn(m_stored));
    // The height to compare with in edited, so it is measured after the text is set.
    m_height = m_editor->textHeight();
    tellWriter(true);
    follow();
    // follow may have closed the editor again. Otherwise the text is scrolled by the part above
    // the visible area, so it stays where the user saw it.
    if (m_band)
        m_editor->scrollTo(place.hidden);
    return m_band;
}

void RFLetterEditor::follow() {
    if (!m_band)
        return;
    const RFColumnTable& columns = *m_instance.columns;
    const std::u16string& text = m_band->text(); // text() first stores what was written since, which also sets m_stored
    // A text that differs from m_stored was set by someone else, and the editor must not overwrite
    // it.
    if (!mayWrite() || columns.currentColumn != 0 || columns.currentRow != m_row || !cvIsSameRtf(text, m_stored))
        return close();
    const std::optional<Place> place = placeOf(*m_band);
    // Only hidden, not closed: m_band stays set, so editing goes on when the text is scrolled back
    // into view.
    if (!place)
        return m_editor->hide();
    m_editor->setLook(lookOf(m_instance, *m_band));
    m_editor->show(place->seen);
}

void RFLetterEditor::close() {
    if (!m_band)
        return;
    store();
    noteChange();
    // Cleared after store and noteChange, which need the band, and before hide, so that callbacks
    // from there find nothing open.
    m_band = nullptr;
    m_editor->hide();
    tellWriter(false);
}

void RFLetterEditor::tellWriter(bool isWriting) {
    auto& letter = m_instance.states.of<RFLetterInHand>();
    letter.isWritten = isWriting;
    // True while the text for further pages is edited although the current page would show that of
    // the first page. After closing, m_band is null, and isWriting being false keeps it from being
    // passed on.
    const bool isOfFurtherPages = isWriting && !m_isOfFirstPage && rfShowsFirstPageText(m_instance, *m_band);
    const RFBand* const furtherPages = isOfFurtherPages ? m_band : nullptr;
    m_instance.isLayoutStale |= std::exchange(letter.furtherPages, furtherPages) != furtherPages;
    // hasBar stays true once set, so this makes the layout stale at the first call only.
    m_instance.isLayoutStale |= !std::exchange(letter.hasBar, true);
    m_control.invalidateAll(true);
    if (isWriting)
        m_control.bringUpToDate();
}

void RFLetterEditor::noteChange() {
    // No undo step if the text ended as it began, or if the band now holds a text that did not
    // come from this editor.
    if (m_stored == m_found || m_band->text() != m_stored)
        return;
    // Keeps the kind of the band instead of a pointer and finds the band when the step runs, since
    // the report may have other band objects by then.
    const auto put = [&control = m_control, kind = m_band->kind](const std::u16string& text) {
        RFRowframe& report = *control.instance().report;
        RFBand& band = kind == RFBandKind::header   ? *report.headers.front()
                       : kind == RFBandKind::footer ? *report.footer
                                                    : *report.detail;
        band.setText(text);
        report.settings.isModified = true;
        control.instance().isLayoutStale = true;
        control.editorChanged();
        control.invalidateAll(true);
        return true;
    };
    // However often store ran meanwhile, one step leads from the text at opening to the last
    // stored one.
    m_instance.states.of<RFUserChanges>().note({.takeBack = [put, text = m_found] { return put(text); },
                                                .makeAgain = [put, text = m_stored] { return put(text); }});
}

// Whoever writes sees the names of the fields, and hears of them afterwards.
void RFLetterEditor::tellDoubts() const {
    if (m_band || !rfMayAskUser(m_instance) || !rfHasLetterDoubts(m_instance))
        return;
    // Posted, so the message appears after the current call has returned. The doubts are fetched
    // at that time, and nothing is shown if there are none left.
    m_control.post([](RFRowframeCtrl& control) {
        if (const std::u16string doubts = rfTakeLetterDoubts(control.instance()); !doubts.empty())
            rfShowMessage(control.instance(), doubts);
    });
}

bool RFLetterEditor::keyPressed(const CVKeyStroke& stroke) {
    if (m_control.isBusy())
        return true;
    if (stroke.held.alt && !stroke.text.empty())
        return m_control.pressShortcut(stroke);
    bool isTaken = false; // keys with Ctrl are offered to the host, which may use Ctrl+P
    if (stroke.held.control)
        rfWithoutExceptions([&] { isTaken = m_control.offerKeyToHost(stroke.key, stroke.held); });
    // The host's handler may have destroyed the report, so this is checked before anything else is
    // touched.
    if (isTaken || !m_control.hasReport())
        return true;
    // A plain Tab is typed into the text; with Shift or Ctrl it goes to rfActByKeyOfEditor like
    // other keys.
    if (stroke.key == CVKey::escape)
        close();
    else if (stroke.key == CVKey::tab && !stroke.held.shift && !stroke.held.control)
        m_editor->type(u"\t");
    else
        return rfActByKeyOfEditor(m_control, stroke);
    return true;
}

// The host gets an event for each click, and may refuse it.
bool RFLetterEditor::mouseUsed(const CVMouseEvent& event) {
    // Stays true if the control is busy or the handler throws, so the editor then leaves the event
    // alone.
    bool isTaken = true;
    if (!m_control.isBusy())
        rfWithoutExceptions([&] {
            const bool isRefused = m_control.mouse().take(event, true) != 0 && event.action != CVMouseAction::moved;
            // Also taken if the click closed the editor, which must not go on to handle it.
            isTaken = isRefused || !m_band;
        });
    return isTaken;
}

void RFLetterEditor::edited() {
    if (!m_band || !m_control.hasReport())
        return;
    m_isAhead = m_instance.report->settings.isModified = true;
    if (m_editor->textHeight() != m_height) // a header or footer grows with its lines
        store();
}

void RFLetterEditor::store() {
    // The mark is cleared first, so a nested call through the band's text() returns at once.
    if (!std::exchange(m_isAhead, false) || !m_band || !m_control.hasReport())
        return;
    m_height = m_editor->textHeight();
    std::u16string text = m_editor->text();
    // The editor holds just the part for the first page, so it is put back into the whole text of
    // the band.
    if (m_isOfFirstPage)
        text = cvRtfWithPart(
            m_stored, m_band->kind == RFBandKind::header ? CVRtfPart::firstHeader : CVRtfPart::firstFooter, text);
    if (cvIsSameRtf(text, m_stored))
        return;
    // Set before the band's text, so that a follow caused by the change finds both equal and keeps
    // the editor open.
    m_stored = std::move(text);
    m_band->setText(m_stored);
    m_instance.isLayoutStale = true;
    m_control.editorChanged();
    m_control.invalidateAll(true);
}
