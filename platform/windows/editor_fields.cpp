#include "platform/windows/editor_fields.h"

#include "platform/desktop/clipboard.h"
#include "platform/desktop/kept_input.h"
#include "platform/draw/qt_shapes.h"
#include "platform/draw/text/glyphs.h"
#include "platform/richtext/qt_document.h"
#include "platform/richtext/rtf.h"
#include "platform/windows/qt_accessible.h"
#include "platform/windows/qt_input.h"

#include <QApplication>
#include <QMenu>
#include <QMimeData>
#include <QProxyStyle>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QValidator>

#include <climits>

namespace {

constexpr std::pair<QKeySequence::StandardKey, CVEditCommand> kCommandKeys[] = {
    {QKeySequence::Cut, CVEditCommand::cut},
    {QKeySequence::Paste, CVEditCommand::paste},
    {QKeySequence::Undo, CVEditCommand::undo},
};

void changeCase(QString& text, const CVEditorLook& look) {
    if (look.letterCase)
        text = QString::fromStdU16String(look.letterCase(text.toStdU16String()));
}

// For what is pasted or dropped into a line.
class CaseKeeper : public QValidator {
public:
    CaseKeeper(QObject* parent, const CVEditorLook& look, const bool& isOff)
        : QValidator(parent), m_look(look), m_isOff(isOff) {}
    State validate(QString& text, int&) const override {
        if (!m_isOff)
            changeCase(text, m_look);
        return Acceptable;
    }

private:
    const CVEditorLook& m_look;
    const bool& m_isOff;
};

class LinesEdit : public QTextEdit {
public:
    LinesEdit(QWidget& parent, const CVEditorLook& look, std::function<void(const QString&)> insert)
        : QTextEdit(&parent), m_look(look), m_insert(std::move(insert)) {}
    // Undo takes it back alone, without the words that were typed before.
    void insertFromMimeData(const QMimeData* source) override {
        QTextCursor step = textCursor();
        step.beginEditBlock();
        insertCopied(source);
        step.endEditBlock();
    }

private:
    // Fonts, input fields and what is kept as it is go along, from one editor of rich text to another.
    static constexpr QLatin1String kExcerpt{"application/x-rowframe-text"};
    QMimeData* createMimeDataFromSelection() const override {
        if (!isRich())
            return QTextEdit::createMimeDataFromSelection();
        const CVRichText excerpt = cvExcerptOf(textCursor(), m_look.pixelsPerInch);
        auto* data = new QMimeData; // Qt's own takes no further format
        data->setText(wordsOf(excerpt));
        data->setHtml(QString::fromStdU16String(excerpt.html()));
        data->setData(kExcerpt, QByteArray::fromStdString(cvWriteRtf(excerpt)));
        return data;
    }
    static QString wordsOf(const CVRichText& excerpt) {
        QString words;
        for (const CVRichBlock& block : excerpt.blocks) {
            words += &block == &excerpt.blocks.front() ? u"" : u"\n";
            for (const CVRichRun& run : block.paragraph.runs)
                words += QString::fromStdU16String(run.kept ? u"" : run.text.empty() ? run.field : run.text);
        }
        return words;
    }
    void insertCopied(const QMimeData* source) {
        if (!isRich() || !source->hasFormat(kExcerpt))
            return m_insert(source->text());
        QTextCursor cursor = textCursor();
        const std::u16string rtf = QString::fromUtf8(source->data(kExcerpt)).toStdU16String();
        cvInsertExcerpt(cursor, cvReadRtf(rtf, CVRtfPart::body, CVRtfUse::edit), m_look.pixelsPerInch,
                        m_look.namesFields ? CVShownFields::names : CVShownFields::texts);
        setTextCursor(cursor);
    }
    bool isRich() const { return m_look.kind == CVEditorLook::Kind::rich; }

    const CVEditorLook& m_look;
    std::function<void(const QString&)> m_insert;
};

// Shows a password as the picture below the field does.
class Starred : public QProxyStyle {
public:
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* more) const override {
        return hint == SH_LineEdit_PasswordCharacter ? u'*' : QProxyStyle::styleHint(hint, option, widget, more);
    }
};

// What a host's style sheet says of its own fields would cut, move or recolour what is typed here. The sheet of a
// widget itself counts before all others.
void keepOwnLook(QWidget& field, const QFont& font, const QPalette& palette) {
    if (!field.style()->inherits("QStyleSheetStyle"))
        return;
    field.setStyleSheet(
        QStringLiteral("QLineEdit, QTextEdit { margin: 0; border: none; border-radius: 0; padding: 0; min-width: 0; "
                       "min-height: 0; max-width: %1px; max-height: %1px; color: %2; background: %3; "
                       "font: %4 %5 %6px \"%7\" }")
            .arg(QWIDGETSIZE_MAX)
            .arg(palette.color(QPalette::Text).name(), palette.color(QPalette::Base).name(),
                 QLatin1String(font.italic() ? "italic" : "normal"))
            .arg(font.weight())
            .arg(font.pixelSize())
            .arg(font.families().join(QLatin1String("\", \""))));
}

Qt::ScrollBarPolicy policyOf(bool hasBar) {
    return hasBar ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff;
}

} // namespace

CVEditor::Fields::Fields(CVEditorOwner& owner, CVFrame& frame)
    : frame(frame), line(*new QLineEdit(&frame)),
      lines(*new LinesEdit(frame, look, [this](const QString& text) { paste(text); })), m_owner(&owner) {
    line.setMaxLength(INT_MAX / 2); // the look's limit is for keys: a text that is pasted comes whole
    // The text stands where the picture below shows it.
    line.setFrame(false);
    line.setTextMargins(-2, -1, -1, -1);
    line.setValidator(new CaseKeeper(this, look, isQuiet));
    lines.setFrameShape(QFrame::NoFrame);
    lines.document()->setDocumentMargin(0);
    lines.setAcceptRichText(false);
    for (QWidget* field : std::initializer_list<QWidget*>{&line, &lines}) {
        field->hide();
        field->setFocusPolicy(Qt::ClickFocus);
        field->installEventFilter(this);
    }
    lines.viewport()->installEventFilter(this);
    connect(&line, &QLineEdit::textChanged, this, [this] { changed(); });
    connect(&lines, &QTextEdit::textChanged, this, [this] { changed(); });
    const auto moved = [this] { m_owner ? m_owner->caretMoved() : void(); };
    connect(&line, &QLineEdit::cursorPositionChanged, this, moved);
    connect(&line, &QLineEdit::selectionChanged, this, moved);
    connect(&lines, &QTextEdit::cursorPositionChanged, this, moved);
    connect(&lines, &QTextEdit::selectionChanged, this, moved);
    connect(lines.verticalScrollBar(), &QScrollBar::valueChanged, this,
            [this] { m_owner && !isQuiet ? m_owner->scrolled() : void(); });
    constexpr std::chrono::milliseconds kMoment{400};
    m_rest.setSingleShot(true);
    m_rest.setInterval(kMoment);
    connect(&m_rest, &QTimer::timeout, this, [this] {
        const CVOwnerCall calling;
        if (m_owner)
            m_owner->rested();
    });
    applyLook();
}

void CVEditor::Fields::leave() {
    m_owner = nullptr;
    m_rest.stop();
    line.setValidator(nullptr);
    line.hide();
    lines.hide();
    for (QObject* object : std::initializer_list<QObject*>{&line, &lines, this})
        cvRetire(object);
}

void CVEditor::Fields::changed() {
    const CVOwnerCall calling;
    if (!m_owner || isQuiet)
        return;
    m_rest.start();
    m_owner->edited();
}

void CVEditor::Fields::applyLook() {
    using Kind = CVEditorLook::Kind;
    const QScopedValueRollback quiet(isQuiet, true);
    QWidget& field = shown();
    cvLetEditorSpeak(lines, isRich());
    QFont font = CVGlyphs::of(look.font).font();
    font.setKerning(false);
    font.setUnderline(look.font.spec().isUnderlined);
    font.setStrikeOut(look.font.spec().isStruckOut);
    field.setFont(font);
    QPalette palette = frame.palette();
    palette.setColor(QPalette::Text, cvToQt(look.text));
    palette.setColor(QPalette::Base, cvToQt(look.ground));
    field.setPalette(palette);
    keepOwnLook(field, font, palette);
    const Qt::LayoutDirection direction = look.isRightToLeft ? Qt::RightToLeft : Qt::LeftToRight;
    field.setLayoutDirection(direction);
    const Qt::Alignment side = look.alignment == 2   ? Qt::AlignHCenter
                               : look.alignment == 1 ? Qt::AlignRight | Qt::AlignAbsolute
                                                     : Qt::AlignLeft | Qt::AlignAbsolute;
    if (hasLines()) {
        QTextOption option(side);
        option.setTextDirection(isRich() ? direction : Qt::LayoutDirectionAuto); // a line of text finds its own
        option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        lines.document()->setDefaultTextOption(option);
        lines.setLineWrapMode(look.wraps ? QTextEdit::WidgetWidth : QTextEdit::NoWrap);
        lines.setHorizontalScrollBarPolicy(policyOf(look.hasHorizontalBar));
        lines.setVerticalScrollBarPolicy(policyOf(look.hasVerticalBar));
        lines.setContextMenuPolicy(look.hasMenu ? Qt::DefaultContextMenu : Qt::PreventContextMenu);
        lines.setReadOnly(look.isReadOnly);
        if (look.isReadOnly)
            lines.setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        return;
    }
    line.setAlignment(side | Qt::AlignTop);
    if (look.isPassword && !line.testAttribute(Qt::WA_SetStyle)) {
        auto* starred = new Starred;
        starred->setParent(&line);
        line.setStyle(starred);
    }
    line.setEchoMode(look.isPassword ? QLineEdit::Password : QLineEdit::Normal);
    line.setReadOnly(look.isReadOnly || look.kind == Kind::choice);
    line.setCursor(look.kind == Kind::choice ? Qt::ArrowCursor : Qt::IBeamCursor);
    line.setContextMenuPolicy(look.kind == Kind::line && look.hasMenu ? Qt::DefaultContextMenu
                                                                      : Qt::PreventContextMenu);
    line.setAcceptDrops(look.kind == Kind::line);
}

bool CVEditor::Fields::hasNothingToPaste() {
    return cvClipboardText().value_or(u"").empty();
}

bool CVEditor::Fields::pasteCopiedThen() {
    const QMimeData* const copied = CVCopiedThen::atWork();
    if (!copied)
        return false;
    if (look.isReadOnly || look.kind == CVEditorLook::Kind::choice)
        return true;
    hasLines() ? static_cast<LinesEdit&>(lines).insertFromMimeData(copied) : line.insert(copied->text());
    return true;
}

QString CVEditor::Fields::fitted(QString typed) const {
    changeCase(typed, look);
    if (look.limit <= 0)
        return typed;
    const QTextCursor cursor = lines.textCursor();
    const int ends = endsLinesWithReturn ? lines.document()->blockCount() - 1 : 0;
    const int kept = hasLines() ? lines.document()->characterCount() - 1 + ends - int(cursor.selectedText().size())
                                : int(line.text().size() - line.selectedText().size());
    typed.truncate(std::max(0, look.limit - kept));
    if (!typed.isEmpty() && typed.back().isHighSurrogate())
        typed.chop(1);
    return typed;
}

void CVEditor::Fields::insert(const QString& typed) {
    if (look.isReadOnly || look.kind == CVEditorLook::Kind::choice)
        return;
    if (!hasLines())
        return line.insert(fitted(typed));
    lines.insertPlainText(fitted(typed));
    lines.ensureCursorVisible();
}

void CVEditor::Fields::paste(QString copied) {
    changeCase(copied, look);
    // Whoever copies a cell of a spreadsheet gets a line break behind it, which nobody would see at the end of a text.
    if (lines.textCursor().selectionEnd() == lines.document()->characterCount() - 1 && copied.endsWith(u'\n'))
        copied.chop(copied.endsWith(QStringLiteral("\r\n")) ? 2 : 1);
    lines.insertPlainText(copied);
    lines.ensureCursorVisible();
}

bool CVEditor::Fields::takeKey(QWidget& receiver, QKeyEvent& event) {
    const QWidget* focus = QApplication::focusWidget();
    m_composed.clear();
    m_owner->prepareForInput();
    if (!m_owner || cvFollowFocus(receiver, focus, event))
        return true;
    if (cvPressKey(*m_owner, event) || !m_owner)
        return true;
    const std::optional<CVKeyStroke> stroke = cvKeyStroke(event);
    if (event.matches(QKeySequence::Paste) && hasNothingToPaste())
        return true;
    if (look.kind == CVEditorLook::Kind::guided)
        for (const auto& [keys, command] : kCommandKeys)
            if (event.matches(keys))
                return m_owner->commanded(command), true;
    if (isRich() && takeStyleKey(event))
        return true;
    if (stroke && stroke->held.alt && !stroke->text.empty()) // for the windows around: the field would type the letter
        return event.ignore(), true;
    if (event.matches(QKeySequence::Paste) && pasteCopiedThen())
        return true;
    const bool breaksLine = stroke && stroke->key == CVKey::enter && hasLines();
    if (!breaksLine && (!stroke || stroke->text.empty()))
        return false;
    insert(breaksLine ? QStringLiteral("\n") : event.text());
    return true;
}

// When a click ends a composition, Qt hands its text over at once, and some input methods do so again a moment later:
// by then the editor stands on another item.
bool CVEditor::Fields::noteComposed(const QInputMethodEvent& event) {
    constexpr std::chrono::seconds kLongestDelay{1};
    const bool wasComposing = std::exchange(isComposing, !event.preeditString().isEmpty());
    if (!isComposing && event.commitString().isEmpty())
        return false;
    const QString before = std::exchange(m_composed, wasComposing && !isComposing ? event.commitString() : QString());
    const bool isSoon = !std::exchange(m_echoDeadline, QDeadlineTimer(kLongestDelay)).hasExpired();
    return !wasComposing && !isComposing && isSoon && event.commitString() == before;
}

// Dead keys come this way, too.
bool CVEditor::Fields::takeComposedText(QInputMethodEvent& event) {
    if (!event.commitString().isEmpty() && CVKeptInput::putsBehindKeys(event))
        return true;
    if (noteComposed(event))
        return true;
    if (event.commitString().isEmpty())
        return false;
    m_owner->prepareForInput();
    const bool isTaken = !m_owner || m_owner->keyPressed({.text = event.commitString().toStdU16String()});
    if (look.isReadOnly) // Qt trusts input methods to leave such a field alone
        return true;
    event.setCommitString(isTaken ? QString() : fitted(event.commitString()), event.replacementStart(),
                          event.replacementLength());
    return false;
}

bool CVEditor::Fields::takeMouse(QWidget& receiver, QEvent& event) {
    const std::optional<CVMouseEvent> mouse =
        cvMouseEvent(event, receiver.mapFrom(&frame, frame.pictureRect().topLeft()));
    if (!mouse)
        return false;
    if (mouse->action == CVMouseAction::pressed)
        frame.takeFocus();
    m_isHeld = mouse->isLeftDown;
    const bool pastes = mouse->button == CVButton::middle && look.kind == CVEditorLook::Kind::guided;
    const bool isTaken = !m_owner || m_owner->mouseUsed(*mouse) || pastes || look.kind == CVEditorLook::Kind::choice;
    if (mouse->button == CVButton::right && m_owner)
        followRightButton(receiver, static_cast<QMouseEvent&>(event), isTaken);
    if (mouse->isLeftPress()) {
        m_isPressed = !isTaken;
        if (m_isPressed && hasLines() && !mouse->held.shift)
            deselect();
    } else if (isTaken && std::exchange(m_isPressed, false))
        letGo(receiver);
    // A field selects with every move of a held button, also when it never got the press.
    const bool isOthersDrag = mouse->action == CVMouseAction::moved && mouse->isLeftDown && !m_isPressed;
    m_isPressed &= mouse->action != CVMouseAction::released;
    return isTaken || isOthersDrag;
}

// Drops the selection before a press, which the field would take for the beginning of a drag with the selected text.
void CVEditor::Fields::deselect() {
    const int top = lines.verticalScrollBar()->value(); // the press means what is seen now, wherever the cursor is
    QTextCursor cursor = lines.textCursor();
    cursor.clearSelection();
    lines.setTextCursor(cursor);
    lines.verticalScrollBar()->setValue(top);
}

// At the end of the lines the wheel does not scroll the window: people would find themselves in another record.
bool CVEditor::Fields::takeWheel(QWheelEvent& event) {
    QScrollBar& bar = *lines.verticalScrollBar();
    const bool isZooming = event.modifiers().testFlag(Qt::ControlModifier);
    if (hasLines() && look.keepsWheel && bar.maximum() > 0 && !isZooming && !frame.isBeingTurned()) {
        QCoreApplication::sendEvent(&bar, &event);
        event.accept();
        return true;
    }
    if (hasLines() && look.hasVerticalBar)
        return false;
    frame.wheelEvent(&event);
    return true;
}

// Tells the field that the button is up, as the owner drags something else now. Otherwise it would go on selecting.
void CVEditor::Fields::letGo(QWidget& receiver) {
    const QScopedValueRollback passing(m_isLettingGo, true);
    const QPoint place = QCursor::pos();
    QMouseEvent release(QEvent::MouseButtonRelease, receiver.mapFromGlobal(place), place, Qt::LeftButton, Qt::NoButton,
                        QGuiApplication::keyboardModifiers());
    QCoreApplication::sendEvent(&receiver, &release);
}

// Qt tells nobody of a drag whose widget is hidden.
void CVEditor::Fields::handMouseOn() {
    if (!std::exchange(m_isHeld, false))
        return;
    if (std::exchange(m_isPressed, false))
        letGo(hasLines() ? *lines.viewport() : line);
    frame.grabMouse();
}

// The menu comes once the button is up, unless the owner took the press or the release for a menu of its own.
void CVEditor::Fields::followRightButton(QWidget& receiver, const QMouseEvent& event, bool isTaken) {
    const bool isUp = event.type() == QEvent::MouseButtonRelease;
    if (std::exchange(m_isMenuDue, !isUp && !isTaken) && isUp && !isTaken)
        QApplication::postEvent(&receiver, new QContextMenuEvent(QContextMenuEvent::Other, event.position().toPoint(),
                                                                 event.globalPosition().toPoint()));
}

// An entry does what the key does that stands beside it. The owner hears of that first: it pastes several cells, where
// the field would take them for one text.
bool CVEditor::Fields::openMenu(const QContextMenuEvent& event) {
    if (event.reason() == QContextMenuEvent::Mouse) // it has come too early
        return true;
    if (!look.menuPressesKeys || shown().contextMenuPolicy() == Qt::PreventContextMenu)
        return false;
    QMenu* const menu = hasLines() ? lines.createStandardContextMenu() : line.createStandardContextMenu();
    if (!menu)
        return false;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (QAction* entry : menu->actions()) {
        const QKeySequence keys(entry->text().section(u'\t', 1), QKeySequence::NativeText);
        if (keys.isEmpty())
            continue;
        disconnect(entry, SIGNAL(triggered()), nullptr, nullptr);
        connect(entry, &QAction::triggered, this, [this, key = keys[0]] {
            QKeyEvent press(QEvent::KeyPress, key.key(), key.keyboardModifiers());
            QCoreApplication::sendEvent(&shown(), &press);
        });
    }
    menu->popup(event.globalPos());
    return true;
}

bool CVEditor::Fields::eventFilter(QObject* watched, QEvent* event) {
    if (!m_owner || m_isLettingGo)
        return false;
    const CVOwnerCall calling;
    auto& receiver = static_cast<QWidget&>(*watched);
    const bool takesKeys = watched != lines.viewport();
    switch (event->type()) {
    case QEvent::ShortcutOverride: // comes before every key
        if (look.isPassword)
            cvKeepPasswordKeys();
        return false;
    case QEvent::KeyPress:
        CVKeptInput::keyHasCome();
        return takesKeys && takeKey(receiver, *static_cast<QKeyEvent*>(event));
    case QEvent::InputMethod:
        return takesKeys && takeComposedText(*static_cast<QInputMethodEvent*>(event));
    case QEvent::FocusIn:
    case QEvent::FocusOut:
        if (takesKeys)
            frame.noticeFocus(*static_cast<QFocusEvent*>(event));
        if (QFocusEvent leaving(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
            event->type() == QEvent::FocusOut && line.isVisible())
            return line.event(&leaving), true; // for any other reason it would drop its selection
        return false;
    case QEvent::ContextMenu:
        return openMenu(static_cast<QContextMenuEvent&>(*event));
    case QEvent::Wheel:
        return takeWheel(static_cast<QWheelEvent&>(*event));
    default:
        return watched != &lines && takeMouse(receiver, *event);
    }
}
