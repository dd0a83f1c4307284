// What an editor of rich text does beyond the others.
#include "platform/richtext/qt_document.h"
#include "platform/richtext/rtf.h"
#include "platform/windows/editor_fields.h"

#include <QTextBlock>

// The source text is kept beside the document because richText() hands it back unchanged for as
// long as the document does not count as modified.
void CVEditor::Fields::loadRichText(std::u16string_view text) {
    givenRichText = text;
    lines.clear(); // also the format in which it types
    cvFillDocument(*lines.document(), cvReadRtf(text, CVRtfPart::body, CVRtfUse::edit), look.pixelsPerInch,
                   look.namesFields ? CVShownFields::names : CVShownFields::texts);
    lines.moveCursor(QTextCursor::Start);
}

// What nobody edited stays as it came.
std::u16string CVEditor::Fields::richText() const {
    const QTextDocument& document = *lines.document();
    if (!document.isModified())
        return givenRichText;
    // An edited document with nothing left in it gives an empty string, not the RTF of an empty
    // text.
    if (document.isEmpty())
        return {};
    const std::string rtf = cvWriteRtf(cvTextOfDocument(document, look.pixelsPerInch));
    // Each char becomes one char16_t without any decoding, so this relies on cvWriteRtf giving
    // plain ASCII.
    return {rtf.begin(), rtf.end()};
}

// Returns true only when the key has switched a style. In a read-only field no key matches, so the
// caller gets false and the key is still to be dealt with.
bool CVEditor::Fields::takeStyleKey(const QKeyEvent& event) {
    constexpr std::pair<QKeySequence::StandardKey, CVTextStyle> kKeys[] = {
        {QKeySequence::Bold, CVTextStyle::bold},
        {QKeySequence::Italic, CVTextStyle::italic},
        {QKeySequence::Underline, CVTextStyle::underlined}};
    for (const auto& [keys, style] : kKeys) {
        if (!event.matches(keys) || look.isReadOnly)
            continue;
        CVRichFormat format;
        // The state at the cursor decides for a whole selection: if it is bold there, bold is set
        // to false, else to true. The merge then changes the selection or, without one, what is
        // typed next.
        format.styles.set(style, !cvFormatOf(lines.currentCharFormat()).styles.has(style));
        lines.mergeCurrentCharFormat(cvToQt(format, look.pixelsPerInch, style));
        return true;
    }
    return false;
}

CVSelectionFormat CVEditor::selectionFormat() const {
    const QTextCursor cursor = m_fields->lines.textCursor();
    // Fills in what a format leaves open, so that text with the usual font and text that names the
    // same font compare as equal. The size is rounded to whole points before it is doubled: 16
    // pixels at 96 per inch are 12 points, hence 24 half points.
    const auto filled = [&](CVRichFormat format) {
        const QFont usual = m_fields->lines.font();
        format.face = format.face.empty() ? look().font.spec().face : format.face;
        format.halfPoints =
            format.halfPoints ? format.halfPoints : int(usual.pixelSize() * 72 / look().pixelsPerInch + 0.5) * 2;
        format.color = format.color.value_or(look().text);
        return format;
    };
    // Without a selection the format at the cursor is the answer, and the loop below does not run.
    std::optional<CVRichFormat> common =
        cursor.hasSelection() ? std::nullopt : std::optional(filled(cvFormatOf(cursor.charFormat())));
    std::optional<CVAlignment> alignment = cvAlignmentOf(cursor.blockFormat());
    QTextBlock block = cursor.document()->findBlock(cursor.selectionStart());
    for (; cursor.hasSelection() && block.isValid() && block.position() < cursor.selectionEnd(); block = block.next()) {
        if (cvAlignmentOf(block.blockFormat()) != alignment)
            alignment.reset();
        for (QTextBlock::iterator at = block.begin(); !at.atEnd(); ++at) {
            const QTextFragment part = at.fragment();
            // Parts that only touch the selection do not count: for a selection from 5 to 9, a
            // part at 3 with length 2 ends at 5 and is skipped.
            if (part.position() >= cursor.selectionEnd() || part.position() + part.length() <= cursor.selectionStart())
                continue;
            const CVRichFormat own = filled(cvFormatOf(part.charFormat()));
            // The first part is compared with itself and so sets the start. A size or colour that
            // differs later becomes 0 or nullopt, and stays so, because filled() gives each part a
            // value.
            const CVRichFormat other = common.value_or(own);
            common = {.face = own.face == other.face ? own.face : u"",
                      .halfPoints = own.halfPoints == other.halfPoints ? own.halfPoints : 0,
                      .styles = RFFlags<CVTextStyle>::fromWord(own.styles.word() & other.styles.word()),
                      .color = own.color == other.color ? own.color : std::nullopt};
        }
    }
    // A selection of nothing but empty paragraphs has no parts, which leaves the default format.
    return {common.value_or(CVRichFormat()), alignment};
}

// An alignment goes alone: when one is given, the characters' format is ignored, so changing both
// takes two calls.
void CVEditor::formatSelection(const CVSelectionFormat& format, RFFlags<CVTextStyle> changedStyles) {
    if (look().isReadOnly)
        return;
    const CVOwnerCall calling;
    QTextEdit& lines = m_fields->lines;
    if (format.alignment)
        lines.setAlignment(cvToQt(*format.alignment));
    else
        lines.mergeCurrentCharFormat(cvToQt(format.characters, look().pixelsPerInch, changedStyles));
}
