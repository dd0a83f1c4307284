/*
 * Puts one editor in front of two Qt fields, a single line and a text of many lines; the look
 * decides which is in use, and nearly every method chooses between them by hasLines(). Positions
 * going in and out count characters of the owner's text, where a line may end in two, while a
 * QTextDocument counts one, so inText() and inDocument() convert between them. Which ending holds
 * is settled by setText() and kept in endsLinesWithReturn. Changes that the code makes on its own
 * behalf raise isQuiet for as long as they last.
 */
#include "platform/windows/editor.h"

#include "platform/draw/qt_shapes.h"
#include "platform/windows/editor_fields.h"
#include "platform/windows/qt_input.h"

#include <QAbstractTextDocumentLayout>
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTextBlock>

#include <cmath>
#include <utility>

namespace {

// A document counts the end of a line as one character, the text may have two for it.
size_t inText(const QTextDocument& document, int position, bool hasReturns) {
    // Each line before the position adds one. In "ab\r\ncd" the c is at 3 in the document, in
    // block 1, and so at 4 in the text.
    return size_t(position + (hasReturns ? document.findBlock(position).blockNumber() : 0));
}

int inDocument(std::u16string_view text, size_t position, bool hasReturns) {
    // substr cuts a position beyond the end to the end. For "ab\r\ncd", 4 gives 4 - 1 = 3, and 3,
    // between the two characters of the line end, gives 2, the end of the first line.
    const std::u16string_view before = text.substr(0, position);
    return int(before.size()) - (hasReturns ? int(std::ranges::count(before, u'\r')) : 0);
}

// Gives the lines as they are wrapped on the screen, in order, each from its first character to
// behind its last, without the line end.
std::vector<CVSelection> wrappedLines(const QTextDocument& document, bool hasReturns) {
    std::vector<CVSelection> all;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        document.documentLayout()->blockBoundingRect(block); // lays it out
        const size_t start = inText(document, block.position(), hasReturns);
        // A block without laid out lines still counts as one. Its length includes the separator,
        // which is left out.
        if (block.layout()->lineCount() == 0)
            all.push_back({start, start + size_t(block.length() - 1)});
        for (int i = 0; i < block.layout()->lineCount(); ++i) {
            const QTextLine line = block.layout()->lineAt(i);
            // Within a block both ways of counting agree, so offsets in it can be added to its
            // converted start.
            all.push_back({start + size_t(line.textStart()), start + size_t(line.textStart() + line.textLength())});
        }
    }
    return all;
}

} // namespace

CVEditor::CVEditor(CVEditorOwner& owner, CVWindow& window) : m_fields(new Fields(owner, window.frame())) {}

CVEditor::~CVEditor() {
    m_fields->leave();
}

const CVEditorLook& CVEditor::look() const {
    return m_fields->look;
}

void CVEditor::setLook(const CVEditorLook& look) {
    if (look == m_fields->look)
        return;
    using Kind = CVEditorLook::Kind;
    const auto hasLines = [](Kind kind) { return kind == Kind::lines || kind == Kind::rich; };
    // Text has to be carried over when the kind changes to or from one with lines, and loaded
    // again when rich text changes its scale. A change between two kinds without lines leaves the
    // field and its text alone.
    const bool changesField = (look.kind != m_fields->look.kind && (hasLines(look.kind) || m_fields->hasLines())) ||
                              (look.kind == Kind::rich && look.pixelsPerInch != m_fields->look.pixelsPerInch);
    // Text and focus must be dealt with before the new look is stored, because text() and hide()
    // work on the field that the stored look names.
    const std::u16string kept = changesField ? text() : std::u16string();
    if (changesField)
        hide();
    m_fields->look = look;
    m_fields->applyLook();
    if (changesField)
        setText(kept);
}

void CVEditor::show(const CVRect& place, bool isFramed) {
    QWidget& field = m_fields->shown();
    const QRect& picture = m_fields->frame.pictureRect();
    m_fields->lines.setFrameShape(isFramed ? QFrame::Box : QFrame::NoFrame);
    // Read after the shape is set, since the width depends on it. The field grows by this much so
    // that the frame lies around the given place and not within it.
    const int rim = isFramed ? m_fields->lines.frameWidth() : 0;
    // The place is given in the picture, the geometry in the frame. What would stick out of the
    // picture is cut off.
    field.setGeometry(cvToQt(place.grown(rim, rim)).translated(picture.topLeft()) & picture);
    field.show();
    if (m_fields->frame.holdsFocus() && field.window()->focusWidget() != &field)
        field.setFocus();
}

void CVEditor::hide() {
    QWidget& field = m_fields->shown();
    // Hiding a widget that has the focus makes Qt move it to some other widget, so the frame takes
    // it first.
    if (field.window()->focusWidget() == &field)
        m_fields->frame.setFocus();
    field.hide();
    m_fields->handMouseOn();
}

bool CVEditor::isShown() const {
    // Asks whether the field itself was hidden, so it counts as shown even while its window is not
    // visible.
    return !m_fields->shown().isHidden();
}

std::u16string CVEditor::text() const {
    return m_fields->isRich() ? m_fields->richText() : plainText();
}

std::u16string CVEditor::plainText() const {
    if (!m_fields->hasLines())
        return m_fields->line.text().toStdU16String();
    // toPlainText() would turn no-break spaces into ordinary ones. The raw text keeps them, but
    // also Qt's own separators, which are replaced below.
    QString text = m_fields->lines.document()->toRawText();
    if (m_fields->isRich()) // the last two begin and end the cells of a table
        for (const char16_t end : {u'\u2028', u'\uFDD0', u'\uFDD1'})
            text.replace(QChar(end), QChar::ParagraphSeparator);
    return text.replace(QChar::ParagraphSeparator, QLatin1String(m_fields->endsLinesWithReturn ? "\r\n" : "\n"))
        .toStdU16String();
}

void CVEditor::setText(std::u16string_view text) {
    const QScopedValueRollback quiet(m_fields->isQuiet, true);
    const QString shown = QStringView(text).toString();
    // A single \r\n makes all line ends come back as \r\n from plainText(), even those that were a
    // lone \n.
    m_fields->endsLinesWithReturn = text.find(u"\r\n") != text.npos && !m_fields->isRich();
    if (m_fields->isRich())
        return m_fields->loadRichText(text);
    if (m_fields->hasLines()) {
        m_fields->lines.setCurrentCharFormat({}); // rich text may have left its own
        return m_fields->lines.setPlainText(shown);
    }
    m_fields->line.setText(shown);
}

CVSelection CVEditor::selection() const {
    if (m_fields->hasLines()) {
        const QTextCursor cursor = m_fields->lines.textCursor();
        return {inText(*cursor.document(), cursor.anchor(), m_fields->endsLinesWithReturn),
                inText(*cursor.document(), cursor.position(), m_fields->endsLinesWithReturn)};
    }
    const QLineEdit& line = m_fields->line;
    const int caret = line.cursorPosition();
    // The line edit does not tell its anchor, but the caret is at one end of the selection, so the
    // sum of both ends less the caret is the other: for 2 to 5 with the caret at 2, 2 + 5 - 2 = 5.
    const int anchor = !line.hasSelectedText() ? caret : line.selectionStart() + line.selectionEnd() - caret;
    return {size_t(anchor), size_t(caret)};
}

void CVEditor::select(CVSelection selection) {
    // Positions count in the plain text, even where text() would give rich text.
    const std::u16string whole = plainText();
    const bool hasReturns = m_fields->hasLines() && m_fields->endsLinesWithReturn;
    const int anchor = inDocument(whole, selection.anchor, hasReturns);
    const int caret = inDocument(whole, selection.caret, hasReturns);
    if (m_fields->hasLines()) {
        QTextCursor cursor(m_fields->lines.document());
        // The count includes the separator that ends the last block: an empty document has 1
        // character, and 0 is its only position.
        const int last = cursor.document()->characterCount() - 1;
        cursor.setPosition(std::min(anchor, last));
        cursor.setPosition(std::min(caret, last), QTextCursor::KeepAnchor);
        m_fields->lines.setTextCursor(cursor);
    } else if (anchor == caret) {
        m_fields->line.setCursorPosition(caret);
    } else {
        // A negative length puts the caret before the anchor: from 5 back to 2 is a start of 5 and
        // a length of -3.
        m_fields->line.setSelection(anchor, caret - anchor);
    }
}

void CVEditor::placeCaret(CVPoint inPicture) {
    const QPoint point =
        QPoint(inPicture.x, inPicture.y) + m_fields->frame.pictureRect().topLeft() - m_fields->shown().pos();
    if (m_fields->hasLines())
        m_fields->lines.setTextCursor(m_fields->lines.cursorForPosition(point));
    else
        m_fields->line.setCursorPosition(m_fields->line.cursorPositionAt(point));
}

void CVEditor::finishComposing() {
    if (m_fields->shown().hasFocus())
        QGuiApplication::inputMethod()->commit();
}

void CVEditor::dropComposing() {
    // The flag is cleared before anything is sent, so whatever that sets off already finds
    // composing to be over.
    if (!std::exchange(m_fields->isComposing, false))
        return;
    if (m_fields->shown().hasFocus())
        QGuiApplication::inputMethod()->reset();
    const QScopedValueRollback quiet(m_fields->isQuiet, true);
    // An event without any text removes the unfinished text from the field; the reset above
    // reaches only the input method, and only when the field has the focus.
    QInputMethodEvent nothing;
    QCoreApplication::sendEvent(&m_fields->shown(), &nothing);
}

void CVEditor::type(std::u16string_view text) {
    const CVOwnerCall calling;
    m_fields->insert(QStringView(text).toString());
}

void CVEditor::press(CVKey key, CVHeldKeys held) {
    if (key == CVKey::enter)
        return m_fields->hasLines() ? type(u"\n") : void();
    const CVOwnerCall calling;
    QKeyEvent event(QEvent::KeyPress, cvToQt(key), cvToQt(held));
    // Called directly, event() skips the event filters that sendEvent() would run. It is public in
    // QObject but protected in the widgets, hence the cast.
    static_cast<QObject&>(m_fields->shown()).event(&event); // past the owner, who has seen it
}

void CVEditor::run(CVEditCommand command) {
    if (command == CVEditCommand::clear)
        return type({});
    if ((look().isReadOnly && command != CVEditCommand::copy) ||
        (command == CVEditCommand::paste && m_fields->hasNothingToPaste()))
        return;
    const CVOwnerCall calling;
    if (command == CVEditCommand::paste && m_fields->pasteCopiedThen())
        return;
    // Both fields have these methods but share no base class that declares them, so the lambda is
    // generic. The last branch takes whatever is not named, so a new command needs a branch of its
    // own.
    const auto runIn = [command](auto& field) {
        if (command == CVEditCommand::cut)
            field.cut();
        else if (command == CVEditCommand::copy)
            field.copy();
        else if (command == CVEditCommand::paste)
            field.paste();
        else if (command == CVEditCommand::undo)
            field.undo();
        else
            field.redo();
    };
    m_fields->hasLines() ? runIn(m_fields->lines) : runIn(m_fields->line);
}

bool CVEditor::canUndo() const {
    return m_fields->hasLines() ? m_fields->lines.document()->isUndoAvailable() : m_fields->line.isUndoAvailable();
}

bool CVEditor::canRedo() const {
    return m_fields->hasLines() ? m_fields->lines.document()->isRedoAvailable() : m_fields->line.isRedoAvailable();
}

void CVEditor::forgetUndo() {
    if (!canUndo())
        return;
    if (m_fields->hasLines())
        return m_fields->lines.document()->clearUndoRedoStacks();
    // The line edit cannot drop its history by itself, but setting its text does so. That loses
    // the selection, which is put back.
    const CVSelection selected = selection();
    setText(text());
    select(selected);
}

int CVEditor::lineCount() const {
    return m_fields->hasLines() ? int(wrappedLines(*m_fields->lines.document(), false).size()) : 1;
}

int CVEditor::lineOf(size_t position) const {
    if (!m_fields->hasLines())
        return 0;
    const auto lines = wrappedLines(*m_fields->lines.document(), m_fields->endsLinesWithReturn);
    // Finds the first line that starts behind the position and steps back one. With lines starting
    // at 0, 10 and 20, position 10 finds index 2 and gives 1, so a place where a line wraps
    // belongs to the lower line.
    return int(std::ranges::upper_bound(lines, position, {}, &CVSelection::anchor) - lines.begin()) - 1;
}

CVSelection CVEditor::line(int index) const {
    if (!m_fields->hasLines())
        return {0, index == 0 ? text().size() : 0};
    const auto lines = wrappedLines(*m_fields->lines.document(), m_fields->endsLinesWithReturn);
    // A negative index turns into a huge one and so gives an empty selection, like one past the
    // end.
    return size_t(index) < lines.size() ? lines[size_t(index)] : CVSelection();
}

int CVEditor::firstShownLine() const {
    if (!m_fields->hasLines())
        return 0;
    // Looks half a line below the top of the view: a line of 16 pixels with only its last 3
    // showing is passed over for the next.
    const QTextCursor first = m_fields->lines.cursorForPosition({0, m_fields->lines.fontMetrics().height() / 2});
    return lineOf(inText(*first.document(), first.position(), m_fields->endsLinesWithReturn));
}

int CVEditor::scrolledTo() const {
    return m_fields->lines.verticalScrollBar()->value();
}

int CVEditor::textHeight() const {
    return int(std::ceil(m_fields->lines.document()->size().height()));
}

void CVEditor::showCaret() {
    const QScopedValueRollback quiet(m_fields->isQuiet, true);
    m_fields->lines.ensureCursorVisible();
}

void CVEditor::scrollTo(int top) {
    const QScopedValueRollback quiet(m_fields->isQuiet, true);
    // The bar cuts the value to its maximum, which is right only once the whole document has been
    // laid out.
    m_fields->lines.document()->size(); // lays it out
    m_fields->lines.verticalScrollBar()->setValue(top);
}

void CVEditor::scrollLines(int count) {
    QScrollBar& bar = *m_fields->lines.verticalScrollBar();
    // Counted in 64 bits, so a huge count cannot overflow before it is cut to the bar's range.
    // Unlike scrollTo(), this does not raise isQuiet.
    const int64_t distance = int64_t(count) * m_fields->lines.fontMetrics().lineSpacing();
    bar.setValue(int(std::clamp<int64_t>(bar.value() + distance, 0, bar.maximum())));
}
