/*
 * Answers numbered messages to a report as a word processor would: it gives and replaces the text
 * of the bands, switches display settings, counts pages, tells what lies under the mouse and edits
 * the current item. rfHandleLetterMessage turns away reports of other presentations, bundles
 * control, report and conversation in a Letter and lets rfDispatch pick the handler from
 * kMessages. The Letter lasts for one message; what later messages need, the chosen part and the
 * text pointed to, stays in the Conversation from the instance's states. A host chooses a part
 * first and then asks for its text or length.
 */
#include "rf/control/hosted/letter_messages.h"

#include "include/rowframe/rich_text.h"
#include "platform/richtext/rtf.h"
#include "rf/control/message_table.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/render/hit_test.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/output/preview/preview.h"
#include "runtime/text/text.h"

namespace {

using Answer = int64_t;
using Settings = RFRichTextSettings;

// Must differ from the indexes that band() knows, 0 to 2: chosenText tests for it before it looks
// up a band.
constexpr int kDocument = 3; // behind the parts

struct Conversation {
    int part = RF_RT_DETAIL;
    std::u16string answer; // the text that was pointed to last
};

struct Letter {
    RFRowframeCtrl& control;
    RFRowframe& report;
    Conversation& conversation;

    RFBand* band(int part) const {
        // The part number is the index, so the order here must match the RF_RT_ numbers of detail,
        // header and footer.
        RFBand* bands[] = {report.detail.get(), report.headers.front().get(), report.footer.get()};
        // As size_t a negative part becomes a huge number, so one comparison turns away both -1
        // and 3.
        return size_t(part) < std::size(bands) ? bands[part] : nullptr;
    }
    std::u16string chosenText() const {
        if (conversation.part != kDocument)
            return band(conversation.part)->text();
        return cvRtfWithPart(cvRtfWithPart(band(RF_RT_DETAIL)->text(), CVRtfPart::header, band(RF_RT_HEADER)->text()),
                             CVRtfPart::footer, band(RF_RT_FOOTER)->text());
    }
    // The host gets a bare address, so the text has to outlive the call. It is moved into the
    // conversation first, and the address holds until the next answer of this kind replaces it. An
    // empty text still gives an address other than 0.
    Answer point(std::u16string text) const {
        return std::bit_cast<Answer>((conversation.answer = std::move(text)).c_str());
    }
    RFHit underMouse() const {
        // Comes before the hit test, which would otherwise look at places from a stale layout.
        control.bringUpToDate();
        const CVWindow* window = control.window();
        return window
                   ? rfInstanceHitTest(report.instance, RFViewPoint(report.instance, window->pointerPosition()).point())
                   : RFHit();
    }
};

constexpr std::pair<int, bool Settings::*> kSwitches[] = {
    {RF_RT_WORD_WRAP, &Settings::wrapsWords},
    {RF_RT_RETURNS_VISIBLE, &Settings::showsReturns},
    {RF_RT_SPACES_VISIBLE, &Settings::showsSpaces},
    {RF_RT_TABS_VISIBLE, &Settings::showsTabs},
    {RF_RT_HEADER_FOOTER, &Settings::hasHeaderFooter},
    {RF_RT_INPUT_FIELDS_VISIBLE, &Settings::showsInputFields},
    {RF_RT_PICTURE_FRAME, &Settings::showsPictureFrames},
    {RF_RT_INPUT_FIELD_NAMES_VISIBLE, &Settings::showsInputFieldNames},
    {RF_RT_POP_MENU, &Settings::hasPopMenu},
    {RF_RT_TAB_BAR, &Settings::hasTabBar},
    {RF_RT_RULER_BAR, &Settings::hasRulerBar},
    {RF_RT_TOOL_BAR, &Settings::hasToolBar},
    {RF_RT_DISPLAY_ONLY, &Settings::isDisplayOnly},
    {RF_RT_STATUS_BAR, &Settings::hasStatusBar},
    {RF_RT_CONTROL_CHARS_VISIBLE, &Settings::showsControlCharacters},
    {RF_RT_SAVE_BUTTON, &Settings::hasSaveButton},
};
constexpr std::pair<int, int32_t Settings::*> kColors[] = {
    {RF_RT_BACK_COLOR, &Settings::backColor},
    {RF_RT_INPUT_FIELD_BACK_COLOR, &Settings::inputFieldBackColor},
};

// False when no setting has that code.
bool withSetting(Letter& letter, RFParameter code, auto use) {
    // Hands over the setting itself and not a copy, so that changeSetting can write through it.
    // Whether it is a bool or an int32_t depends on the table that has the code.
    const auto among = [&](const auto& table) {
        for (const auto& [number, member] : table)
            if (number == code.value)
                return use(letter.report.settings.richText.*member), true;
        return false;
    };
    return among(kSwitches) || among(kColors);
}

// The default parameters let other handlers call this after a change, while kMessages also lists
// it as a handler.
Answer refresh(Letter& letter, RFParameter = {}, RFParameter = {}) {
    letter.report.instance.isLayoutStale = true;
    letter.report.instance.display->editorChanged(); // a data store has no editor
    letter.report.instance.display->invalidateAll();
    return 1;
}

// An unknown code answers 0, just like a switch that is off.
Answer giveSetting(Letter& letter, RFParameter code, RFParameter) {
    Answer answer = 0;
    withSetting(letter, code, [&](auto setting) { answer = setting; });
    return answer;
}

Answer changeSetting(Letter& letter, RFParameter code, RFParameter value) {
    // For a switch, 2 is stored as true; a colour keeps the low 32 bits. An unknown code answers 0
    // and refreshes nothing.
    return withSetting(letter, code, [&]<typename Type>(Type& setting) { setting = Type(value.value); }) &&
           refresh(letter);
}

template <int Part>
Answer choosePart(Letter& letter, RFParameter, RFParameter) {
    letter.conversation.part = Part;
    return 1;
}

Answer giveTextLength(Letter& letter, RFParameter, RFParameter) {
    // Counts char16_t units without the terminator, so the buffer for giveText needs room for one
    // more.
    return Answer(letter.chosenText().size());
}

Answer giveText(Letter& letter, RFParameter, RFParameter buffer) {
    const std::u16string text = letter.chosenText();
    if (buffer)
        rfCopyEndedToHost(text, buffer.address<char16_t>(), text.size() + 1);
    return buffer ? Answer(text.size()) : 0;
}

Answer changeText(Letter& letter, RFParameter part, RFParameter text) {
    // The part comes from the message, not from the conversation. kDocument is no band, so the
    // whole document cannot be replaced this way and the answer is 0.
    RFBand* band = letter.band(part.number());
    if (!band)
        return 0;
    band->setText(std::u16string(text.text()));
    letter.report.settings.isModified = true;
    return refresh(letter);
}

Answer showPreview(Letter& letter, RFParameter isOn, RFParameter) {
    return !rfInstanceModify(letter.report.instance,
                             isOn ? u"rowframe.print.preview=yes" : u"rowframe.print.preview=no");
}

// As the letter's own fields would count.
Answer countPages(Letter& letter, std::u16string_view function) {
    letter.control.bringUpToDate();
    const std::u16string request =
        u"evaluate('" + std::u16string(function) + u"()', " + ShrIntegerText(rfCurrentRow(letter.report)) + u")";
    // For row 5 the request reads evaluate('pagecount()', 5). A result that does not parse, or is
    // below 1, counts as one page.
    const auto count = RFValue::parse(rfInstanceDescribe(letter.report.instance, request), RFValueType::longInteger);
    return count ? std::max(1, count->view().longInteger) : 1;
}

Answer giveObjectUnderMouse(Letter& letter, RFParameter, RFParameter) {
    const RFHit hit = letter.underMouse();
    return letter.point(hit.object ? hit.object->name : u"");
}

Answer givePartUnderMouse(Letter& letter, RFParameter, RFParameter) {
    // Without a window the hit is empty, and the answer falls through to detail.
    const RFBand* band = letter.underMouse().band;
    return band == letter.band(RF_RT_HEADER)   ? RF_RT_HEADER
           : band == letter.band(RF_RT_FOOTER) ? RF_RT_FOOTER
                                               : RF_RT_DETAIL;
}

bool hasItem(const Letter& letter) {
    return rfCurrentRow(letter.report) > 0 && rfCurrentObject(letter.report);
}

Answer giveItemText(Letter& letter, RFParameter, RFParameter) {
    return hasItem(letter) ? letter.point(rfCurrentText(letter.report).value_or(u"")) : 0;
}

Answer giveItemTextLength(Letter& letter, RFParameter, RFParameter) {
    // -1 tells a missing item from an empty text, whose length is 0.
    return hasItem(letter) ? Answer(rfCurrentText(letter.report).value_or(u"").size()) : -1;
}

Answer typeItemText(Letter& letter, RFParameter, RFParameter text) {
    constexpr Answer kNoItem = -3;
    if (!hasItem(letter))
        return kNoItem;
    rfTypeText(letter.report, text.text());
    return 0;
}

Answer goToItem(Letter& letter, RFParameter column, RFParameter row) {
    // The message has the column first, rfSetCurrentItem the row. A negative column becomes 0, and
    // a result of 0 turns into the answer 1.
    return rfSetCurrentItem(letter.report, row.number(), std::max(0, column.number())) == 0;
}

// rfDispatch searches from the top, so the rows need no order; of two rows with one number the
// first would win.
constexpr RFMessageRow<Letter> kMessages[] = {
    {RF_RT_SETITEMTEXT, typeItemText},
    {RF_RT_GETPAGECOUNT, [](Letter& letter, RFParameter, RFParameter) { return countPages(letter, u"pagecount"); }},
    {RF_RT_PREVIEW, showPreview},
    {RF_RT_GETTEXT, giveText},
    {RF_RT_GETTEXTLENGTH, giveTextLength},
    {RF_RT_SETPARTTEXT, changeText},
    {RF_RT_ROWSCHANGED, refresh},
    {RF_RT_GETPAGE, [](Letter& letter, RFParameter, RFParameter) { return countPages(letter, u"page"); }},
    {RF_RT_CHOOSEHEADER, choosePart<RF_RT_HEADER>},
    {RF_RT_CHOOSEFOOTER, choosePart<RF_RT_FOOTER>},
    {RF_RT_CHOOSEDETAIL, choosePart<RF_RT_DETAIL>},
    {RF_RT_CHOOSEDOCUMENT, choosePart<kDocument>},
    {RF_RT_SETSETTING, changeSetting},
    {RF_RT_GETSETTING, giveSetting},
    {RF_RT_GETROW, [](Letter& letter, RFParameter, RFParameter) -> Answer { return rfCurrentRow(letter.report); }},
    {RF_RT_GETOBJECTUNDERMOUSE, giveObjectUnderMouse},
    {RF_RT_GETITEMTEXT, giveItemText},
    {RF_RT_GETITEMTEXTLENGTH, giveItemTextLength},
    {RF_RT_READY, refresh},
    {RF_RT_ATTACHED, refresh},
    {RF_RT_GETPARTUNDERMOUSE, givePartUnderMouse},
    {RF_RT_GOTOITEM, goToItem},
};

} // namespace

int64_t rfHandleLetterMessage(RFRowframeCtrl& control, uint32_t message, int64_t first, int64_t second) {
    RFInstance& instance = control.instance();
    if (instance.presentation != RFPresentation::richText)
        return 0;
    Letter letter{control, *instance.report, instance.states.of<Conversation>()};
    return rfDispatch<Letter>(kMessages, letter, message, first, second);
}
