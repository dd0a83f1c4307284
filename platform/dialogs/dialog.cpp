/*
 * Wraps a Qt dialog whose controls are built from a table and addressed by number. CVDialog's
 * methods reach a control through Frame::find or Frame::change, which do nothing when the number
 * or the widget's class does not fit. In the other direction, control signals, focus changes, keys
 * and wheel turns pass through Frame to the CVDialogOwner. Both directions share m_owner: while it
 * is null nothing is reported, and change() uses that to keep the program's own edits silent.
 * Owner and table are not copied, so both must outlive the dialog.
 */
#include "platform/dialogs/dialog.h"

#include "platform/dialogs/controls.h"
#include "platform/dialogs/modal.h"
#include "platform/process/library_call.h"
#include "platform/windows/qt_input.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPointer>
#include <QScrollBar>
#include <QSpinBox>

// Is either a window of its own or, after enter(), a child page of another widget. isWindow()
// tells the two apart wherever Enter and Escape are handled.
class CVDialog::Frame : public QDialog {
public:
    Frame(const CVDialogTemplate& table, CVDialogOwner& owner) : m_table(table.controls), m_owner(&owner) {
        setWindowTitle(cvQtText(table.title));
        m_widgets = cvMakeControls(*this, m_table,
                                   {[this](int id, CVNotice notice) { tell(id, notice); },
                                    [this](int id, CVDevice& device, CVSize size) {
                                        if (m_owner)
                                            m_owner->paint(id, device, size);
                                    }});
        for (const auto& [id, widget] : m_widgets)
            if (widget->focusPolicy() != Qt::NoFocus)
                widget->installEventFilter(this);
    }
    // The child widgets go only after this body, in the base class's destructor. Without an owner,
    // tell() drops what they still report on the way.
    ~Frame() override { m_owner = nullptr; }

    // The cast gives null for a widget of another class, so callers also use this to ask what kind
    // of control a number has.
    template <typename Widget = QWidget>
    Widget* find(int id) const {
        const auto found = m_widgets.find(id);
        return found == m_widgets.end() ? nullptr : qobject_cast<Widget*>(found->second);
    }

    // Changes a control of this kind, of which the owner does not hear.
    template <typename Widget, typename Change>
    void change(int id, Change apply) {
        // Qt calls the listeners of a signal while the setter is still running, so they find no
        // owner. A nested change() takes out null and puts null back, which keeps everything
        // silent until the outermost one ends.
        CVDialogOwner* owner = std::exchange(m_owner, nullptr);
        if (Widget* widget = find<Widget>(id))
            apply(*widget);
        m_owner = owner;
    }

    void settle() { cvSettlePlaces(m_table, m_widgets); }

    void enter(QWidget& parent) {
        // The flag makes the frame an embedded child, so isWindow() is false from here on. Qt
        // hides a widget that changes its parent, hence the setVisible in fill().
        setParent(&parent, Qt::Widget);
        // A parent would delete this widget behind the owner's back.
        connect(&parent, &QObject::destroyed, this, [this] { setParent(nullptr); });
        settle();
    }

    void fill(QWidget& parent) {
        enter(parent);
        // Each dimension only grows: a minimum of 200 by 300 and a hint of 250 by 180 give 250 by
        // 300.
        parent.setMinimumSize(parent.minimumSize().expandedTo(minimumSizeHint()));
        // The frame is not put into a layout here, so it follows the parent's size through
        // eventFilter.
        parent.installEventFilter(this);
        setGeometry(parent.rect());
        QWidget::setVisible(true);
    }

    // Qt comes here for Escape and for closing the window. The base method is not called, so the
    // dialog stays open until the owner calls end(). It works without a Cancel button in the
    // table, as tell() does not look the number up.
    void reject() override { tell(kCancelButton, CVNotice::clicked); }

private:
    void tell(int id, CVNotice notice) {
        const CVLibraryCall call;
        if (m_owner)
            m_owner->noticed(id, notice);
    }

    bool eventFilter(QObject* watched, QEvent* event) override {
        // The parent comes first, so that its own keys and focus are not taken for a control's. A
        // frame without a parent compares with null and never matches.
        if (watched == parent()) {
            if (event->type() == QEvent::Resize)
                setGeometry(parentWidget()->rect());
            return false;
        }
        if (event->type() == QEvent::KeyPress)
            return takeKey(*watched, *static_cast<QKeyEvent*>(event));
        if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) {
            const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
            // Opening a menu or a drop-down list moves the focus for a moment; the owner would
            // otherwise hear of a control being left that is still in use.
            if (reason != Qt::PopupFocusReason)
                tell(watched->objectName().toInt(),
                     event->type() == QEvent::FocusIn ? CVNotice::focusGot : CVNotice::focusLost);
        }
        return false;
    }

    // The control's number is read from its object name. The owner is asked first and can take any
    // stroke; the rules below apply to what it leaves. True keeps the key from the control.
    bool takeKey(QObject& control, QKeyEvent& event) {
        const int id = control.objectName().toInt();
        const auto stroke = cvKeyStroke(event);
        const CVLibraryCall call;
        if (!stroke || !m_owner)
            return false;
        if (m_owner->keyPressed(id, *stroke))
            return true;
        // Both halves are needed: true keeps the letter out of the control, and ignoring the event
        // lets Qt offer it to the parent widgets.
        if (stroke->held.alt && !stroke->text.empty()) // no control's shortcut: a field would type the letter
            return event.ignore(), true;
        if (const auto* list = find<QListWidget>(id); list && list->currentRow() >= 0 && stroke->key == CVKey::space)
            return tell(id, CVNotice::picked), true;
        // Shift and Enter begin a new line.
        if (find<QPlainTextEdit>(id) && stroke->key == CVKey::enter && !stroke->held.shift && isWindow())
            return tell(kOkButton, CVNotice::clicked), true;
        return false;
    }

    // A page passes on what its controls leave, so that Enter and Escape work in the window around
    // it; QDialog would handle them itself.
    void keyPressEvent(QKeyEvent* event) override { isWindow() ? QDialog::keyPressEvent(event) : event->ignore(); }

    void wheelEvent(QWheelEvent* event) override {
        const CVLibraryCall call;
        // Qt counts in eighths of a degree, so one notch of a common wheel is 120 or -120. A
        // purely sideways turn has y 0 and is not told.
        if (m_owner && event->angleDelta().y() != 0)
            m_owner->wheelTurned(event->angleDelta().y());
    }

    const std::span<const CVControl> m_table;
    CVDialogOwner* m_owner;
    std::map<int, QWidget*> m_widgets;
};

CVDialog::CVDialog(const CVDialogTemplate& table, CVDialogOwner& owner)
    : m_frame(std::make_unique<Frame>(table, owner)) {}

CVDialog::~CVDialog() = default;

void CVDialog::setTitle(std::u16string_view title) {
    m_frame->setWindowTitle(cvQtText(title));
}

int CVDialog::run(const CVParent& owner) {
    // Done here and not in the constructor, because windows may be put into places between the
    // two.
    m_frame->settle();
    return cvRunModal(*m_frame, owner);
}

void CVDialog::end(int result) {
    m_frame->done(result);
}

void CVDialog::showInside(const CVParent& parent) {
    if (QWidget* widget = parent.widget())
        m_frame->fill(*widget);
}

CVParent CVDialog::asParent() const {
    return CVParent::ofWidget(m_frame.get());
}

CVDialogFont CVDialog::font() const {
    // QFontInfo tells the font really in use, not the one asked for. At 96 pixels and 72 points to
    // the inch, 16 pixels are 12 points, and 13 pixels are 9.75, rounded to 10. The frame must
    // have a layout, whose spacing is part of the line height.
    const QFontInfo font = m_frame->fontInfo();
    return {font.family().toStdU16String(), qRound(font.pixelSize() * 72 / 96.0),
            m_frame->fontMetrics().height() + m_frame->layout()->spacing()};
}

bool CVDialog::isShown() const {
    return m_frame->isVisible();
}

std::u16string CVDialog::text(int id) const {
    const QWidget* widget = m_frame->find(id);
    if (const auto* list = m_frame->find<QListWidget>(id))
        return list->currentItem() ? list->currentItem()->text().toStdU16String() : u"";
    // An unknown property is invalid, so the first one the widget has decides: plainText for an
    // edit of several lines, currentText for a combo box, text for a line edit or button, title
    // for a group box.
    for (const char* property : {"plainText", "currentText", "text", "title"})
        if (widget && widget->property(property).isValid())
            return widget->property(property).toString().toStdU16String();
    return {};
}

void CVDialog::setText(int id, std::u16string_view text) {
    // Tries the properties in the same order as text(). A combo box that cannot be edited moves
    // only to an entry with this very text.
    m_frame->change<QWidget>(id, [&](QWidget& widget) {
        for (const char* property : {"plainText", "currentText", "text", "title"})
            if (widget.property(property).isValid())
                return void(widget.setProperty(property, cvQtText(text)));
    });
    // Setting the whole text puts the cursor at the start. Other kinds of control are left alone
    // by this call.
    m_frame->change<QPlainTextEdit>(id, [](QPlainTextEdit& lines) { lines.moveCursor(QTextCursor::End); });
}

void CVDialog::setSpokenName(int id, std::u16string_view name) {
    m_frame->change<QWidget>(id, [&](QWidget& widget) { widget.setAccessibleName(cvQtText(name)); });
}

void CVDialog::setShown(int id, bool isShown) {
    m_frame->change<QWidget>(id, [&](QWidget& widget) { widget.setVisible(isShown); });
}

void CVDialog::setEnabled(int id, bool isEnabled) {
    m_frame->change<QWidget>(id, [&](QWidget& widget) { widget.setEnabled(isEnabled); });
}

bool CVDialog::isEnabled(int id) const {
    return m_frame->find(id) && m_frame->find(id)->isEnabled();
}

void CVDialog::focus(int id) {
    // Called outside change(), so the owner can hear of the focus moving.
    if (QWidget* widget = m_frame->find(id))
        widget->setFocus();
    m_frame->change<QLineEdit>(id, [](QLineEdit& edit) { edit.selectAll(); });
}

int CVDialog::focused() const {
    // Qt remembers this widget even while the window is not the active one.
    return m_frame->focusWidget() ? m_frame->focusWidget()->objectName().toInt() : 0;
}

void CVDialog::click(int id) {
    // Not wrapped in change(), so the owner hears the click. isHidden() is true only for a button
    // that was itself hidden, so this also works before the dialog is shown. Qt's click() skips
    // disabled buttons.
    if (auto* button = m_frame->find<QAbstractButton>(id); button && !button->isHidden())
        button->click();
}

int CVDialog::value(int id) const {
    const QWidget* widget = m_frame->find(id);
    // Again the first property the widget has decides. A push button has "checked" too and answers
    // 0; a label has none of them and answers -1.
    for (const char* property : {"checked", "currentRow", "currentIndex", "value"})
        if (widget && widget->property(property).isValid())
            return widget->property(property).toInt();
    return -1;
}

void CVDialog::setValue(int id, int value) {
    m_frame->change<QWidget>(id, [&](QWidget& widget) {
        for (const char* property : {"checked", "currentRow", "currentIndex", "value"})
            if (widget.property(property).isValid())
                return void(widget.setProperty(property, value));
    });
}

void CVDialog::setRange(int id, int lowest, int highest, int step, int page) {
    // Qt moves a value outside the new range into it: 50 becomes 20 when the range is 1 to 20.
    // Through change(), the owner gets no notice of that.
    auto limit = [&](auto& widget) {
        widget.setRange(lowest, highest);
        widget.setSingleStep(step);
    };
    m_frame->change<QSpinBox>(id, limit);
    m_frame->change<QScrollBar>(id, [&](QScrollBar& bar) {
        limit(bar);
        bar.setPageStep(page);
    });
}

void CVDialog::setEntries(int id, const std::vector<CVListEntry>& entries) {
    // Shared by both kinds of list, which differ in how an entry is added. The icon size belongs
    // to the whole list, so the size of the last picture holds for all entries.
    auto fill = [&](auto& list, auto add) {
        list.clear();
        for (const CVListEntry& entry : entries) {
            if (entry.picture)
                list.setIconSize(entry.picture.qt().size());
            add(entry.picture ? QIcon(QPixmap::fromImage(entry.picture.qt())) : QIcon(), cvQtText(entry.text));
        }
    };
    m_frame->change<QListWidget>(id, [&](QListWidget& list) {
        fill(list, [&](const QIcon& icon, const QString& text) { list.addItem(new QListWidgetItem(icon, text)); });
    });
    m_frame->change<QComboBox>(id, [&](QComboBox& list) {
        fill(list, [&](const QIcon& icon, const QString& text) { list.addItem(icon, text); });
        // Qt selects the first entry added to an empty combo box; this takes it back.
        list.setCurrentIndex(-1);
    });
}

void CVDialog::setLimit(int id, int characters) {
    m_frame->change<QLineEdit>(id, [&](QLineEdit& edit) { edit.setMaxLength(characters); });
}

void CVDialog::insert(int id, std::u16string_view text, size_t selectedFrom, size_t selectedCount) {
    size_t start = 0;
    m_frame->change<QPlainTextEdit>(id, [&](QPlainTextEdit& lines) {
        // Must be read before inserting, which moves the cursor. With a selection starting at 10,
        // inserting "SUM(a)" with selectedFrom 4 and selectedCount 1 selects the "a" at 14.
        start = size_t(lines.textCursor().selectionStart());
        lines.insertPlainText(cvQtText(text));
    });
    if (selectedCount > 0)
        select(id, start + selectedFrom, selectedCount);
}

void CVDialog::select(int id, size_t from, size_t count) {
    m_frame->change<QPlainTextEdit>(id, [&](QPlainTextEdit& lines) {
        QTextCursor cursor = lines.textCursor();
        cursor.setPosition(int(from));
        cursor.setPosition(int(from + count), QTextCursor::KeepAnchor);
        lines.setTextCursor(cursor);
    });
}

void CVDialog::repaint(int id) {
    // update() only asks for a later paint, when the owner is back in place. Painting at once,
    // inside change(), would skip the owner's paint().
    m_frame->change<QWidget>(id, [](QWidget& widget) { widget.update(); });
}

CVParent CVDialog::place(int id) const {
    return CVParent::ofWidget(m_frame->find(id));
}
