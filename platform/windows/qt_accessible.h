// Our elements as Qt's accessibility layer wants them. For the platform itself.
#pragma once

#include "platform/windows/accessible.h"

#include <QAccessible>

#include <cfloat>

class QWidget;

// From now on frames are described by their owners, and their editors are silent: the element below speaks for them.
void cvInstallAccessibility();
// Once a menu or a calendar has closed: readers have followed the focus into it.
void cvTellFocusAgain(const std::weak_ptr<CVAccessible>& root);
// For an editor that no element stands for. It is the last child of its frame while it is shown.
void cvLetEditorSpeak(QWidget& field, bool speaks);
// Qt shows every key to the clients of the bus. Not those that go into the password field of a frame, when this is
// called before each: the bus may begin to watch at any time.
void cvKeepPasswordKeys();

inline QAccessibleInterface* cvInterfaceOf(CVAccessible* element) {
    return element ? static_cast<QAccessibleInterface*>(element->native()) : nullptr;
}

// The element's answer; the empty one when it is gone or fails.
template <typename Question>
auto cvAsk(const std::weak_ptr<CVAccessible>& element, Question question) {
    using Answer = decltype(question(*element.lock()));
    try {
        const std::shared_ptr<CVAccessible> held = element.lock();
        return held && held->isAlive() ? question(*held) : Answer();
    } catch (const std::exception&) {
        return Answer();
    }
}

// Clients may hold it for longer than its element lives.
class CVElementInterface final : public QAccessibleInterface,
                                 public QAccessibleActionInterface,
                                 public QAccessibleTextInterface,
                                 public QAccessibleEditableTextInterface,
                                 public QAccessibleValueInterface {
public:
    explicit CVElementInterface(CVAccessible& element) : m_element(element.weak_from_this()) {}
    int indexInParent() const;

    bool isValid() const override;
    QObject* object() const override { return nullptr; }
    QWindow* window() const override;
    QAccessibleInterface* parent() const override;
    int childCount() const override;
    QAccessibleInterface* child(int index) const override;
    QAccessibleInterface* childAt(int x, int y) const override;
    QAccessibleInterface* focusChild() const override;
    int indexOfChild(const QAccessibleInterface* child) const override;
    QString text(QAccessible::Text which) const override;
    void setText(QAccessible::Text which, const QString& text) override;
    QRect rect() const override;
    QAccessible::Role role() const override;
    QAccessible::State state() const override;
    void* interface_cast(QAccessible::InterfaceType type) override;

    // Actions
    QStringList actionNames() const override;
    void doAction(const QString& name) override;
    QStringList keyBindingsForAction(const QString& name) const override;

    // Text
    QString text(int start, int end) const override;
    int characterCount() const override { return int(text(QAccessible::Value).size()); }
    int cursorPosition() const override { return int(facts().selection.caret); }
    void setCursorPosition(int position) override { setSelection(0, position, position); }
    int selectionCount() const override;
    void selection(int index, int* start, int* end) const override;
    void setSelection(int index, int start, int end) override;
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void removeSelection(int) override { setCursorPosition(cursorPosition()); }
    QRect characterRect(int) const override { return rect(); }
    int offsetAtPoint(const QPoint& point) const override { return rect().contains(point) ? 0 : -1; }
    void scrollToSubstring(int, int) override {}
    QString attributes(int offset, int* start, int* end) const override;
    void deleteText(int start, int end) override { replaceText(start, end, {}); }
    void insertText(int offset, const QString& text) override { replaceText(offset, offset, text); }
    void replaceText(int start, int end, const QString& text) override;

    // Number
    QVariant currentValue() const override { return facts().number.value_or(0); }
    void setCurrentValue(const QVariant& value) override;
    QVariant minimumValue() const override { return -DBL_MAX; }
    QVariant maximumValue() const override { return DBL_MAX; }
    QVariant minimumStepSize() const override { return 1.0; } // Qt offers to go up and down by it

private:
    CVAccessibleFacts facts() const;
    void later(std::function<void(CVAccessible&)> work) const;

    const std::weak_ptr<CVAccessible> m_element;
};
