// A frame as the root of its owner's tree, and the editors in it.
#include "platform/desktop/timer.h"
#include "platform/windows/frame.h"
#include "platform/windows/qt_accessible.h"

#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <QApplication>
#include <QCalendarWidget>
#include <QKeyEvent>
#include <QLineEdit>
#include <QSet>
#include <QTextEdit>

namespace {

constexpr char kSpeaks[] = "speaksItself";

bool isEditorOfFrame(const QObject* object) {
    return (qobject_cast<const QLineEdit*>(object) || qobject_cast<const QTextEdit*>(object)) &&
           dynamic_cast<const CVFrame*>(object->parent());
}

// The calendar of a field tells its days itself.
bool isCalendarOfFrame(const QObject* object) {
    const QObject* sheet = qobject_cast<const QAbstractItemView*>(object) ? object->parent() : nullptr;
    return qobject_cast<const QCalendarWidget*>(sheet) && dynamic_cast<const CVFrame*>(sheet->parent());
}

// The tree of a frame's owner hangs below it as one child: readers go through all children of a window at each step.
class FrameInterface final : public QAccessibleWidget {
public:
    using QAccessibleWidget::QAccessibleWidget;

    QAccessible::Role role() const override {
        return widget()->windowType() == Qt::Window   ? QAccessible::Window
               : widget()->accessibleName().isEmpty() ? QAccessible::Client
                                                      : QAccessible::Grouping; // whose name is told on entering it
    }

    // What a Qt host has given the widget comes first.
    QString text(QAccessible::Text which) const override {
        const QString own = QAccessibleWidget::text(which);
        const bool isLabel = own == widget()->windowTitle() && own.contains(u'&');
        return which != QAccessible::Name || (!own.isEmpty() && !isLabel) || !root() ? own : root()->text(which);
    }

    int childCount() const override { return (root() ? 1 : 0) + (speakingEditor() ? 1 : 0); }

    QAccessibleInterface* child(int index) const override {
        return index == 0 && root() ? root() : index == childCount() - 1 ? speakingEditor() : nullptr;
    }

    int indexOfChild(const QAccessibleInterface* child) const override {
        return !child ? -1 : child == root() ? 0 : child == speakingEditor() ? childCount() - 1 : -1;
    }

    QAccessibleInterface* childAt(int x, int y) const override {
        QAccessibleInterface* editor = speakingEditor();
        return editor && editor->rect().contains(x, y) ? editor : rect().contains(x, y) ? root() : nullptr;
    }

    QAccessibleInterface* focusChild() const override {
        if (QAccessibleInterface* editor = speakingEditor())
            return editor;
        return root() ? root()->focusChild() : nullptr;
    }

private:
    QAccessibleInterface* root() const {
        const auto* frame = dynamic_cast<const CVFrame*>(object());
        return frame ? cvInterfaceOf(frame->accessibleRoot.lock().get()) : nullptr;
    }

    QAccessibleInterface* speakingEditor() const {
        for (QObject* child : object()->children())
            if (child->property(kSpeaks).toBool() && static_cast<QWidget*>(child)->isVisible())
                return QAccessible::queryAccessibleInterface(child);
        return nullptr;
    }
};

// Qt drops the news of an interface that is not valid.
class SilentInterface final : public QAccessibleWidget {
public:
    using QAccessibleWidget::QAccessibleWidget;
    bool isValid() const override { return false; }
};

QAccessibleInterface* makeInterface(const QString&, QObject* object) {
    if (auto* frame = dynamic_cast<CVFrame*>(object))
        return new FrameInterface(frame);
    if ((isEditorOfFrame(object) && !object->property(kSpeaks).toBool()) || isCalendarOfFrame(object))
        return new SilentInterface(static_cast<QWidget*>(object));
    return nullptr;
}

// The bus is shown only keys that come from the desktop: a copy passes it by.
class PasswordKeys final : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override {
        if ((event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) || !event->spontaneous())
            return false;
        const auto* line = qobject_cast<const QLineEdit*>(QApplication::focusWidget());
        const bool isSecret = isEditorOfFrame(line) && line->echoMode() != QLineEdit::Normal;
        const quint32 key = static_cast<QKeyEvent*>(event)->nativeScanCode();
        const bool wasSecret = m_held.remove(key);
        if (!QAccessible::isActive() || (!isSecret && (!wasSecret || event->type() == QEvent::KeyPress)))
            return false;
        if (event->type() == QEvent::KeyPress)
            m_held.insert(key);
        const std::unique_ptr<QEvent> copy(event->clone());
        QCoreApplication::sendEvent(watched, copy.get());
        return true;
    }

private:
    QSet<quint32> m_held; // they may be let go when the focus has gone on
};

} // namespace

void cvInstallAccessibility() {
    QAccessible::installFactory(makeInterface); // once, however often it is asked
}

void cvTellFocusAgain(const std::weak_ptr<CVAccessible>& root) {
    cvPost([root] {
        cvAsk(root, [](CVAccessible& alive) {
            CVAccessible* focus = CVAccessible::isAnybodyListening() ? alive.focusedChild() : nullptr;
            return focus && (focus->tell(CVNews::focused), true);
        });
    });
}

void cvLetEditorSpeak(QWidget& field, bool speaks) {
    if (field.property(kSpeaks).toBool() == speaks)
        return;
    QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(QAccessible::queryAccessibleInterface(&field)));
    field.setProperty(kSpeaks, speaks);
}

void cvKeepPasswordKeys() {
    static PasswordKeys* const filter = new PasswordKeys(qApp);
    qApp->installEventFilter(filter); // the last one comes first
}
