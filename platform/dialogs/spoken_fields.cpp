/*
 * Gives marked widgets accessible interfaces of their own in place of Qt's. Marking a widget drops
 * the interface that Qt has cached for it, so that the next query comes to the factory here, which
 * picks a class by the kind of widget. Line edits and lists then offer their whole content as
 * text, with a selection and a place; dialogs only get another role. A list also has to announce
 * each new choice itself, through a signal connected when it is marked.
 */
#include "platform/dialogs/spoken_fields.h"

#include "platform/windows/qt_accessible.h"

#include <QAccessibleWidget>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>

namespace {

// A dynamic property on the widget. The factory is asked about other objects of the program too,
// and this tells it which ones are meant.
constexpr char kIsSpoken[] = "spokenField";

class LineInterface final : public QAccessibleWidget, public CVTextInterface, public QAccessibleEditableTextInterface {
public:
    explicit LineInterface(QLineEdit& line) : QAccessibleWidget(&line, QAccessible::EditableText), m_line(line) {}

    // The result is a bare pointer, so each cast must name the exact base: with several bases,
    // these lie at different addresses within the object.
    void* interface_cast(QAccessible::InterfaceType type) override {
        return type == QAccessible::TextInterface           ? static_cast<QAccessibleTextInterface*>(this)
               : type == QAccessible::EditableTextInterface ? static_cast<QAccessibleEditableTextInterface*>(this)
                                                            : QAccessibleWidget::interface_cast(type);
    }
    using CVTextInterface::text;
    QString text(QAccessible::Text which) const override {
        return which == QAccessible::Value ? wholeText() : QAccessibleWidget::text(which);
    }
    void setText(QAccessible::Text which, const QString& text) override {
        which == QAccessible::Value ? m_line.setText(text) : QAccessibleWidget::setText(which, text);
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.readOnly = m_line.isReadOnly();
        state.editable = !m_line.isReadOnly();
        state.selectableText = true;
        return state;
    }
    // Readers give an end, Qt wants a length: 3 to 7 becomes 4 characters from 3. The first number
    // is that of the selection, and a line edit has only one.
    void setSelection(int, int start, int end) override { m_line.setSelection(start, end - start); }
    void deleteText(int start, int end) override { replaceText(start, end, {}); }
    void insertText(int offset, const QString& text) override { replaceText(offset, offset, text); }
    // Deleting and inserting come here as well, with an empty text or an empty range. Putting "X"
    // for 2 to 4 of "abcdef" gives "abXef".
    void replaceText(int start, int end, const QString& text) override {
        m_line.setText(m_line.text().replace(start, end - start, text));
    }

private:
    QString wholeText() const override { return m_line.text(); }
    CVSelection selected() const override {
        const auto caret = size_t(m_line.cursorPosition());
        // Without a selection Qt gives -1 as its start, which must not reach the unsigned numbers
        // below.
        if (!m_line.hasSelectedText())
            return {caret, caret};
        const auto start = size_t(m_line.selectionStart()), end = size_t(m_line.selectionEnd());
        // The fixed end comes first, the caret second. With 2 to 5 selected and the caret at 2
        // this gives {5, 2}; with the caret at 5, {2, 5}.
        return {caret == start ? end : start, caret};
    }
    QRect place() const override { return rect(); }

    QLineEdit& m_line;
};

class ListInterface final : public QAccessibleWidget, public CVTextInterface {
public:
    explicit ListInterface(QComboBox& list) : QAccessibleWidget(&list, QAccessible::ComboBox), m_list(list) {}

    void* interface_cast(QAccessible::InterfaceType type) override {
        return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*>(this)
                                                  : QAccessibleWidget::interface_cast(type);
    }
    using CVTextInterface::text;
    QString text(QAccessible::Text which) const override {
        return which == QAccessible::Value ? wholeText() : QAccessibleWidget::text(which);
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.hasPopup = state.expandable = true;
        return state;
    }
    // The whole choice counts as selected at all times, so there is nothing to set.
    void setSelection(int, int, int) override {}

private:
    QString wholeText() const override { return m_list.currentText(); }
    CVSelection selected() const override { return {0, size_t(characterCount())}; } // readers speak new text if it is
    QRect place() const override { return rect(); }

    QComboBox& m_list;
};

QAccessibleInterface* makeInterface(const QString&, QObject* object) {
    // Null leaves the object to the other factories and to Qt's own interfaces.
    if (!object->property(kIsSpoken).toBool())
        return nullptr;
    if (auto* list = qobject_cast<QComboBox*>(object))
        return new ListInterface(*list);
    if (auto* box = qobject_cast<QDialog*>(object))
        return new QAccessibleWidget(box, QAccessible::Notification);
    auto* line = qobject_cast<QLineEdit*>(object);
    return line ? new LineInterface(*line) : nullptr;
}

void speak(QWidget& field) {
    QAccessible::installFactory(makeInterface); // once, however often it is asked
    // Qt keeps the interface it has once made for a widget, and would go on using it without
    // asking the factory.
    QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(QAccessible::queryAccessibleInterface(&field)));
    field.setProperty(kIsSpoken, true);
}

} // namespace

void cvSpeakWholeText(QLineEdit& line) {
    // wholeText() gives the real text, not the dots that are shown for a password. Such fields
    // keep Qt's interface.
    if (line.echoMode() == QLineEdit::Normal)
        speak(line);
}

void cvSpeakOnceShown(QDialog& box) {
    speak(box);
}

void cvSpeakChoice(QComboBox& list) {
    // What is typed stands in the line edit within the list, so that one is marked instead.
    if (list.isEditable())
        return cvSpeakWholeText(*list.lineEdit());
    speak(list);
    QObject::connect(&list, &QComboBox::currentTextChanged, &list, [&list](const QString& choice) {
        QAccessibleTextInsertEvent news(&list, 0, choice);
        // A choice that changes while the user is elsewhere is not announced. The new one counts
        // as text inserted at 0, which fits the selection that covers all of it.
        if (list.hasFocus())
            QAccessible::updateAccessibility(&news);
    });
}
