// The page "Text": the looks, expression and format of one text of the chart after the other, with a sample.
#include "platform/dialogs/user.h"
#include "platform/draw/text/faces.h"
#include "platform/draw/text/text.h"
#include "platform/process/module.h"
#include "resources/dialogs/graph_pages.h"
#include "rf/engine/report/messages.h"
#include "rf/graph/dialogs/page.h"
#include "rf/graph/model/anchor.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>

namespace {

using namespace textpage;

constexpr int kHelpContext = 312;
constexpr int kPixelsPerInch = 96, kLargestPoints = 999;
constexpr std::string_view kFormatModule = "cvrfp";
// Bits of a style's code: 0 is regular and 3 is bold italic. styleOf and takeLook both depend on
// them, and so must the codes of the style list.
constexpr int kItalic = 1, kBold = 2;

// The sign of a height does not matter here: -16 pixels give 16 * 72 / 96 = 12 points. Fractions
// are rounded, so 13 pixels, or 9.75 points, show as 10.
int pointsOf(int height) {
    return int(std::lround(std::abs(height * 72. / kPixelsPerInch)));
}

int styleOf(const CVFontSpec& font) {
    // A weight other than 0 and 400 counts as bold, even a light one such as 300. Picking a style
    // later writes plain 400 or 700.
    return (font.weight != 400 && font.weight != 0 ? kBold : 0) | (font.isItalic ? kItalic : 0);
}

// The sample stands at the side that its alignment names, and turns about that point.
void drawSample(CVDevice& device, CVSize size, const QMCPPDISPLAYDEF& look, BGRAlignment alignment,
                const BGRShownText& text) {
    constexpr int kMargin = 5, kFar = 10'000;
    constexpr uint32_t kRgb = 0xFFFFFF;
    device.fillRect({0, 0, size.width, size.height},
                    look.colors.background & kTransparentColor ? 0xC0C0C0 : look.colors.background & kRgb);
    const int angle = zivNearestRotation(look.font.escapement);
    // Angles are in tenths of a degree, so quarter and half turns are centred whatever the
    // alignment says.
    if (angle % 900 == 0 && angle != 0)
        alignment = BGRAlignment::centre;
    const int side = alignment == BGRAlignment::left ? -1 : alignment == BGRAlignment::right ? 1 : 0;
    // At 45 degrees up the text starts low on the left or ends high on the right; at 315 it is the
    // reverse. In a sample of 200 by 100, a left-aligned text at 450 turns about x = 100 - 95 = 5
    // and y = 50 + 40 = 90.
    const int rise = angle == 450 ? -1 : angle == 3150 ? 1 : 0;
    const CVPoint about = {size.width / 2 + side * (size.width / 2 - kMargin),
                           size.height / 2 + side * rise * (size.height / 2 - 2 * kMargin)};
    CVTextFlags flags = {CVTextBit::singleLine, CVTextBit::noPrefix, CVTextBit::noClip, CVTextBit::verticalCenter};
    flags.set(CVTextBit::center, side == 0);
    flags.set(CVTextBit::right, side > 0);
    CVFontSpec font = look.font;
    // A height in points can be far larger than the sample, so it is held to twice the sample's
    // height in either sign.
    font.height = std::clamp(font.height, -2 * size.height, 2 * size.height);
    // The rectangle reaches far beyond the sample so that it does not decide the place: its left
    // edge, right edge or middle lies on the point, according to the side, and its vertical middle
    // lies there too. A colour from the format goes before the colour of the look, but black,
    // being 0, counts as none.
    ShrDrawEscapedText(
        device, text.text,
        {about.x - (side < 0 ? 0 : kFar), about.y - kFar, about.x + (side > 0 ? 0 : kFar), about.y + kFar},
        CVFont(font), flags, (text.formatColor & kRgb ? text.formatColor : look.colors.color) & kRgb, about);
}

// Every change goes into the copy at once.
class TextPage final : public BGRPage {
public:
    // Only the lists that are the same for every text are filled here; showText fills the others.
    // The heights are plain entries without codes, so takeLook reads the height from the text of
    // the control instead of using chosen.
    TextPage(BGRText text, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder holder)
        : BGRPage(kTemplate, kHelpContext, copy, holder), m_text(text) {
        offer(kStyle, zivFontStyleChoices(), 0);
        offer(kRotation, zivRotationChoices(), 0);
        std::vector<CVListEntry> heights;
        for (const int points : {6, 8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72})
            heights.push_back({ShrIntegerText(points)});
        dialog.setEntries(kHeight, heights);
    }

    void refresh() override {
        // Which texts are offered depends on whether the chart is a pie, and another page may have
        // changed that. If the current text is no longer among them, the page goes back to the
        // title.
        offer(kObjects, zivTextChoices(m_graph->baseType() == BGRBaseType::pie), int(m_text));
        if (!chosen(kObjects))
            choose(kObjects, int(m_text = BGRText::title));
        showText();
    }

    // Writes all the texts and not just the one shown, since the user may have gone through
    // several.
    void writeBack(BGRGRAPH& target) override {
        for (const BGRText text : kGraphTexts) {
            QMCPPDISPLAYDEF& look = *target.GetDisplayDef(text);
            // Read before the assignment below, which replaces the whole look together with its
            // type. The new format is then kept under the type that the target had.
            const RFValueType type = look.dataType();
            look = *m_graph->GetDisplayDef(text);
            look.keepDisplayFormat(look.displayFormat(), type);
        }
        // A report that the target built itself still holds the old expressions. Without it, the
        // next use builds one from the new ones.
        target.anchor().DestroyExpressionAnchor();
        target.markChanged();
    }

private:
    QMCPPDISPLAYDEF& look() const { return *m_graph->GetDisplayDef(m_text); }
    // Depends on the order of BGRText: the series labels and everything after them are placed by
    // the chart.
    bool isAlignedByChart() const { return m_text >= BGRText::seriesLabels; }

    // Fills the controls from the copy for the current text. The formats come last because their
    // kind depends on the type of the expression, which is known once the report is there.
    void showText() {
        const QMCPPDISPLAYDEF& shown = look();
        showFaces();
        choose(kStyle, styleOf(shown.font));
        dialog.setValue(kUnderline, shown.font.isUnderlined);
        dialog.setValue(kAutoSize, shown.isAutoSized);
        showHeight();
        offer(kTextColor, zivColorChoices(shown.colors.color, false), int32_t(shown.colors.color));
        offer(kBackground, zivColorChoices(shown.colors.background, true), int32_t(shown.colors.background));
        offer(kAlignment, zivAlignmentChoices(isAlignedByChart()),
              int(isAlignedByChart() ? BGRAlignment::centre : shown.alignment));
        dialog.setEnabled(kAlignment, !isAlignedByChart());
        choose(kRotation, zivNearestRotation(shown.font.escapement));
        dialog.setEnabled(kRotation, m_text != BGRText::title && m_text != BGRText::legend);
        dialog.setText(kExpression, shown.expression);
        // The edit now holds the stored expression again, so an earlier refusal no longer applies.
        m_isRefused = false;

        BGRAnchor& anchor = m_graph->anchor();
        // Builds the report with the columns that suit this text, then loads the first category
        // and the first point as data for the sample. The results are not looked at: a chart
        // without data still shows its text, with whatever could be loaded.
        anchor.BuildExpressionAnchor(m_text);
        anchor.LoadAnchorGraph();
        anchor.LoadAnchorCategory(1);
        anchor.LoadAnchorDataPoint(1, 1);
        // A stored format is kept even if the list does not offer it.
        showFormats(anchor.GetExpressionComputeColumnType(m_text), true);
        dialog.repaint(kSample);
    }

    // A face that is not installed here may be so where the chart is shown.
    void showFaces() {
        std::vector<std::u16string> faces = cvFontFaces();
        const std::u16string& face = look().font.face;
        auto place = std::ranges::find_if(faces, [&](const auto& other) { return ShrEqualsIgnoringCase(other, face); });
        // The missing face goes before the first name that sorts after it: Courier between Arial
        // and Times gets place 1. The codes are the places in this list, so they must be given
        // after the insertion.
        if (place == faces.end())
            place = faces.insert(
                std::ranges::find_if(faces, [&](const auto& other) { return ShrCompareIgnoringCase(other, face) > 0; }),
                face);
        BGRChoices choices;
        for (const std::u16string& each : faces)
            choices.push_back({int32_t(choices.size()), {each}});
        offer(kFace, choices, int32_t(place - faces.begin()));
    }

    void showHeight() {
        showNumber(kHeight, pointsOf(look().font.height));
        dialog.setEnabled(kHeight, !look().isAutoSized);
        dialog.setEnabled(kHeightLabel, !look().isAutoSized);
    }

    // m_type must be set first, as offeredFormats reads it. With keepsAny false, a format that is
    // not offered for the new type is emptied, so a number format does not stay on a text.
    void showFormats(RFValueType type, bool keepsAny) {
        m_type = type;
        const std::vector<std::u16string> formats = offeredFormats();
        std::vector<CVListEntry> entries;
        for (const std::u16string& format : formats)
            entries.push_back({format});
        dialog.setEntries(kFormat, entries);
        const bool stays = keepsAny || std::ranges::count(formats, look().displayFormat()) > 0;
        look().keepDisplayFormat(stays ? look().displayFormat() : u"", type);
        dialog.setText(kFormat, look().displayFormat());
    }

    // Indexed by RFValueType, so the letters must follow the order of that enum, and a new value
    // there needs a letter here.
    int32_t kindOfFormats() const { return "PPQTRS"[size_t(m_type)]; }

    // The formats of the host's module, or else ours.
    std::vector<std::u16string> offeredFormats() const {
        using Load = void(uint32_t page, void* host, void* heap, void* pool, const char16_t* caller, uint32_t list,
                          int32_t kind);
        Load* load = CVModule(kFormatModule).entry<Load>("shFormatLoad");
        // Both the function of the module and a holder that can lend a list are needed; if either
        // is missing, our own formats are offered.
        if (!load || !m_holder.lendList)
            return zivFormatChoices(m_type);
        return m_holder.lendList([&](uint32_t list) {
            load(m_holder.window, m_holder.hostContext, nullptr, nullptr, u"Graph", list, kindOfFormats());
        });
    }

    void heard(int id, CVNotice notice) override {
        // Moving through an open list is not yet a choice and changes nothing.
        if (notice == CVNotice::picked)
            return;
        if (id == kObjects) {
            // While the typed expression is refused, the user may not go on to another text.
            // m_text still names the old one, so the list is set back to it.
            if (const int wrong = check())
                return choose(kObjects, int(m_text)), complainOf(wrong);
            m_text = chosen<BGRText>(kObjects).value_or(m_text);
            return showText();
        }
        // A dialog that was given up leaves the copy and the sheet's changed state as they were.
        if ((id == kMore && !askForExpression()) || (id == kFormats && !askForFormat()))
            return;
        // The two buttons have put their result into the edit by now, so from here on it is
        // handled as if it had been typed.
        if (id == kExpression || id == kMore)
            takeExpression();
        else if (id == kFormat || id == kFormats)
            look().SetDisplayFormat(dialog.text(kFormat), m_type);
        else
            takeLook(id);
        m_graph->markChanged();
        dialog.repaint(kSample);
        m_holder.changed();
    }

    void takeLook(int id) {
        QMCPPDISPLAYDEF& text = look();
        const int32_t code = chosen(id).value_or(0);
        switch (id) {
        case kFace:
            text.font.face = dialog.text(kFace);
            break;
        case kStyle:
            text.font.weight = code & kBold ? 700 : 400;
            text.font.isItalic = code & kItalic;
            break;
        case kHeight:
            // An empty, zero or unreadable height leaves the font as it is, so the text does not
            // vanish while the user is typing. 1200 is taken as 999.
            if (const int points = wholeNumber(kHeight).value_or(0); points > 0)
                text.font.height = cvFontHeightFromPoints(std::min(points, kLargestPoints), kPixelsPerInch);
            break;
        case kUnderline:
            text.font.isUnderlined = dialog.value(id);
            break;
        case kAutoSize:
            text.isAutoSized = dialog.value(id);
            showHeight();
            break;
        case kAlignment:
            text.alignment = BGRAlignment(code);
            break;
        case kRotation:
            text.font.escapement = text.fontOrientation = code;
            break;
        // Whatever has no case above and is not the text colour is taken for the background, so a
        // new control needs its own case.
        default:
            (id == kTextColor ? text.colors.color : text.colors.background) = uint32_t(code);
        }
    }

    // What is no expression is kept as a text. The format follows the type of the result.
    void takeExpression() {
        // The report tries the text first. A refusal leaves the stored expression alone and sets
        // the flag that check looks at. Result 1 means that the text did not compile but was
        // accepted as a literal, so it is stored in quotes: Sales (net becomes "Sales (net". An
        // empty entry stays empty, without quotes.
        const std::u16string typed = dialog.text(kExpression);
        const int result = m_graph->anchor().SetDisplayExpression(m_text, typed);
        if ((m_isRefused = result < 0))
            return;
        const bool isLiteral = result == 1 && !typed.empty();
        look().expression = isLiteral ? u"\"" + rfSyntaxEscapeText(typed) + u"\"" : typed;
        const RFValueType type = m_graph->anchor().GetExpressionComputeColumnType(m_text);
        // The list is rebuilt only when the type changes, since that may drop the format.
        if (type != m_type)
            showFormats(type, false);
    }

    // A holder without an editor has the same effect as a user who gave up.
    bool askForExpression() {
        const auto edited = m_holder.editExpression
                                ? m_holder.editExpression(m_graph->anchor(), dialog.text(kExpression))
                                : std::nullopt;
        if (edited)
            dialog.setText(kExpression, *edited);
        return edited.has_value();
    }

    // The module owns the text that it returns.
    bool askForFormat() {
        using Ask = const char16_t*(uint32_t owner, void* host, void* heap, void* pool, const char16_t* caller,
                                    const char16_t* format, int32_t kind);
        // Has to live until setText below has taken the returned text, which belongs to the
        // module.
        const CVModule module(kFormatModule);
        Ask* ask = module.entry<Ask>("shFormatDlg");
        if (!ask)
            return cvShowMessageBox(rfLoadMessage(RFMessage::libraryErrorTitle),
                                    rfLoadMessage(RFMessage::libraryNotLoaded) + u"cvrfp.so"),
                   false;
        const char16_t* format = ask(m_holder.window, m_holder.hostContext, nullptr, nullptr, u"Graph",
                                     dialog.text(kFormat).c_str(), kindOfFormats());
        // Null means that no format was chosen: the edit stays as it is and heard stops there.
        if (format)
            dialog.setText(kFormat, format);
        return format != nullptr;
    }

    // Nothing is left to take here, as heard has put every change into the copy already.
    bool takeEntry(int) override { return true; }

    // Shows the refused expression as it still stands in the edit and names that control, which
    // keeps takeEntries from succeeding until the expression is mended.
    int check() override {
        m_graph->EnsureDefaultExpressions();
        if (m_isRefused)
            cvShowMessageBox(rfLoadMessage(RFMessage::chartTitle),
                             rfLoadMessage(RFMessage::chartExpressionNotValid) + dialog.text(kExpression),
                             dialog.asParent());
        return m_isRefused ? kExpression : 0;
    }

    // Evaluates with the row that showText loaded. The alignment comes from the list and not from
    // the look, because texts placed by the chart show as centred there.
    void paint(int, CVDevice& device, CVSize size) override {
        drawSample(device, size, look(), chosen<BGRAlignment>(kAlignment).value_or(BGRAlignment::centre),
                   m_graph->anchor().Text(m_text));
    }

    BGRText m_text;
    // Compared in takeExpression to notice a change of type, so it must be set through showFormats
    // together with the list.
    RFValueType m_type = RFValueType::none; // of its expression
    bool m_isRefused = false;               // the expression that was typed
};

} // namespace

std::unique_ptr<BGRPage> zivMakeTextPage(BGRText text, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder holder) {
    return std::make_unique<TextPage>(text, copy, holder);
}
