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

// A text without formats, as clients want it: Qt's own fields name a range for each letter, and readers then leave out
// the last one.
class CVTextInterface : public QAccessibleTextInterface {
public:
    QString text(int start, int end) const override { return wholeText().left(end).mid(std::max(0, start)); }
    int characterCount() const override { return int(wholeText().size()); }
    int cursorPosition() const override { return int(selected().caret); }
    void setCursorPosition(int position) override { setSelection(0, position, position); }
    int selectionCount() const override { return selected().anchor != selected().caret; }
    void selection(int index, int* start, int* end) const override;
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void removeSelection(int) override { setCursorPosition(cursorPosition()); }
    QRect characterRect(int) const override { return place(); }
    int offsetAtPoint(const QPoint& point) const override { return place().contains(point) ? 0 : -1; }
    void scrollToSubstring(int, int) override {}
    QString attributes(int offset, int* start, int* end) const override;

private:
    virtual QString wholeText() const = 0;
    virtual CVSelection selected() const = 0;
    virtual QRect place() const = 0;
};

// Clients may hold it for longer than its element lives.
class CVElementInterface final : public QAccessibleInterface,
                                 public QAccessibleActionInterface,
                                 public CVTextInterface,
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
    using CVTextInterface::text;
    void setSelection(int index, int start, int end) override;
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
    QString wholeText() const override { return text(QAccessible::Value); }
    CVSelection selected() const override { return facts().selection; }
    QRect place() const override { return rect(); }
    CVAccessibleFacts facts() const;
    void later(std::function<void(CVAccessible&)> work) const;

    const std::weak_ptr<CVAccessible> m_element;
};
