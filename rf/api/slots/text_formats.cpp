// Slots: how the selection of the current rich-text editor looks.
#include "platform/rows_by.h"
#include "rf/api/slots/adapters.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/rowframe_ctrl.h"

namespace {

using enum CVTextStyle;
using Styles = RFFlags<CVTextStyle>;

constexpr int kNotTheSame = -2; // the selection has several values
// Handed out as the colour when the selection has more than one.
constexpr int32_t kNoColor = INT32_MIN;
// The position is the number a host passes to GetTextStyle, from 0 for bold to 5 for underlined,
// so the order must stay.
constexpr CVTextStyle kStylesByKind[] = {bold, italic, struckOut, subscript, superscript, underlined};

// Prefers the in-place editor when it holds an item and is a rich one, otherwise takes the editor
// of the hosted items. The answer may be null, and both `reads` and `writes` check for that.
CVEditor* rfInstanceActiveRichTextWindow(RFInstance& instance) {
    RFRowframeCtrl* control = rfWindowGetRowframeCtrl(rfControlOf(instance));
    if (!control || !control->window())
        return nullptr;
    RFInPlaceEditor& editor = control->editor();
    // Comes before hasItem(), so that the question is asked of the editor after any move that was
    // still due.
    editor.followIfDue();
    return editor.hasItem() && editor.field().look().kind == CVEditorLook::Kind::rich ? &editor.field()
                                                                                      : control->hosted().editor();
}

// The operation returns whether the whole selection has the same value.
template <typename Operation>
int32_t reads(RFInstance* instance, int32_t* status, Operation operation) {
    return rfSlotAnswers(instance, status, [&](RFRowframe& report) -> int {
        const CVEditor* editor = rfInstanceActiveRichTextWindow(report.instance);
        // Without an editor the operation does not run, so the host's out-parameters keep their
        // values and only the status tells of it.
        return !editor ? RF_FAILED : operation(editor->selectionFormat()) ? 0 : kNotTheSame;
    });
}

// `changed` names the styles that `format` decides. It is empty by default, so setting a size,
// font or alignment does not name any style as changed.
int32_t writes(RFInstance* instance, int32_t* status, const CVSelectionFormat& format, Styles changed = {}) {
    return rfSlotAnswers(instance, status, [&](RFRowframe& report) -> int {
        CVEditor* editor = rfInstanceActiveRichTextWindow(report.instance);
        return editor ? editor->formatSelection(format, changed), 0 : RF_FAILED;
    });
}

// Hosts number centred 1 and right 2.
constexpr int kAlignmentNumbers[] = {0, 2, 1, 3};
// The table is indexed by the enum's value, so a new alignment without a number here must not
// compile.
static_assert(std::size(kAlignmentNumbers) == cvValueCount<CVAlignment>());

} // namespace

namespace RFSemanticFunctions {

int32_t GetTextStyle(RFInstance* instance, int32_t kind, int32_t* flag, int32_t* status) {
    return reads(instance, status, [&](const CVSelectionFormat& format) {
        // A negative kind turns into a huge size_t and fails the same test as one that is too
        // large; both give 0.
        rfPut(flag, size_t(kind) < std::size(kStylesByKind) && format.characters.styles.has(kStylesByKind[kind]));
        // Mixed styles are not reported: this slot never answers kNotTheSame.
        return true;
    });
}

int32_t AddTextStyles(RFInstance* instance, int32_t isBold, int32_t isUnderlined, int32_t isSubscript,
                      int32_t isSuperscript, int32_t isItalic, int32_t isStruckOut, int32_t* status) {
    Styles styles;
    for (const auto& [style, isOn] : {std::pair(bold, isBold),
                                      {underlined, isUnderlined},
                                      {subscript, isSubscript},
                                      {superscript, isSuperscript},
                                      {italic, isItalic},
                                      {struckOut, isStruckOut}})
        styles.set(style, isOn != 0);
    // The same set serves as the values and as the mask, so a 0 leaves a style alone instead of
    // removing it. With only isBold set, bold is switched on and italic text stays italic.
    return writes(instance, status, {{.styles = styles}}, styles);
}

int32_t GetTextColor(RFInstance* instance, int32_t* color, int32_t* status) {
    return reads(instance, status, [&](const CVSelectionFormat& format) {
        rfPut(color, format.characters.color ? int32_t(*format.characters.color) : kNoColor);
        // For a mixed selection the host gets kNoColor and the status kNotTheSame.
        return format.characters.color.has_value();
    });
}

int32_t SetTextStyles(RFInstance* instance, int32_t styles, int32_t* status) {
    // Replaces where AddTextStyles adds: the mask covers all eight bits, so a style missing from
    // the word is switched off. Only the low byte counts; 0x105 acts like 0x05.
    return writes(instance, status, {{.styles = Styles::fromWord(uint8_t(styles))}}, Styles::fromWord(UINT8_MAX));
}

int32_t GetTextSize(RFInstance* instance, int32_t* points, int32_t* status) {
    return reads(instance, status, [&](const CVSelectionFormat& format) {
        // Half points are cut off: 23 of them are reported as 11 points. A stored 0 stands for
        // several sizes, and gives 0 with kNotTheSame.
        rfPut(points, format.characters.halfPoints / 2);
        return format.characters.halfPoints != 0;
    });
}

int32_t SetTextSize(RFInstance* instance, int32_t points, int32_t* status) {
    // Limiting comes before doubling, which therefore cannot overflow: 600 becomes 500 and then
    // 1000 half points, and -5 becomes 0.
    return writes(instance, status, {{.halfPoints = std::clamp(points, 0, 500) * 2}});
}

int32_t GetTextAlignment(RFInstance* instance, int32_t* alignment, int32_t* status) {
    return reads(instance, status, [&](const CVSelectionFormat& format) {
        // With several alignments the host's variable is left as it was, unlike the colour, which
        // gets a value of its own.
        if (format.alignment)
            rfPut(alignment, kAlignmentNumbers[size_t(*format.alignment)]);
        return format.alignment.has_value();
    });
}

int32_t SetTextAlignment(RFInstance* instance, int32_t alignment, int32_t* status) {
    // The same table serves both directions, because swapping 1 and 2 is its own inverse: the
    // host's 1 gives 2, and reading 2 gives 1 again. Numbers outside 0 to 3, negative ones too,
    // become 0.
    return writes(
        instance, status,
        {{}, CVAlignment(size_t(alignment) < std::size(kAlignmentNumbers) ? kAlignmentNumbers[alignment] : 0)});
}

int32_t GetTextFont(RFInstance* instance, char16_t** face, int32_t* status) {
    return reads(instance, status, [&](const CVSelectionFormat& format) {
        // Each call makes a new text for the host. Several faces in the selection give null and
        // kNotTheSame.
        if (face)
            *face = format.characters.face.empty() ? nullptr : rfNewHostText(format.characters.face);
        return !format.characters.face.empty();
    });
}

int32_t SetTextFont(RFInstance* instance, RFText face, int32_t* status) {
    return writes(instance, status, {{.face = std::u16string(rfHostText(face))}});
}

} // namespace RFSemanticFunctions
