// The widgets behind a CVEditor: one for a line, one for several. For the platform itself.
#pragma once

#include "platform/windows/editor.h"
#include "platform/windows/frame.h"

#include <QDeadlineTimer>
#include <QLineEdit>
#include <QTextEdit>
#include <QTimer>

class CVEditor::Fields : public QObject {
public:
    Fields(CVEditorOwner& owner, CVFrame& frame);
    void leave();       // the owner is gone
    void handMouseOn(); // to the window, once the field is hidden: what began here may go on there

    bool isRich() const { return look.kind == CVEditorLook::Kind::rich; }
    bool hasLines() const { return look.kind == CVEditorLook::Kind::lines || isRich(); }
    QWidget& shown() const { return hasLines() ? static_cast<QWidget&>(lines) : line; }
    void applyLook();
    void insert(const QString& typed); // in the look's case, as far as its limit allows
    void paste(QString copied);        // into the lines, whole
    static bool hasNothingToPaste();   // Qt would put that in the place of a selection
    bool pasteCopiedThen();            // false when the clipboard counts, which Qt knows
    void loadRichText(std::u16string_view text);
    std::u16string richText() const;

    CVFrame& frame;
    QLineEdit& line;
    QTextEdit& lines;
    CVEditorLook look;
    std::u16string givenRichText;
    bool endsLinesWithReturn = false;
    bool isComposing = false; // an input method shows what is no text yet
    bool isQuiet = false;     // the owner changes the text

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool takeKey(QWidget& receiver, QKeyEvent& event);
    bool noteComposed(const QInputMethodEvent& event); // true for a text that has come already
    bool takeStyleKey(const QKeyEvent& event);
    bool takeComposedText(QInputMethodEvent& event);
    bool takeMouse(QWidget& receiver, QEvent& event);
    bool takeWheel(QWheelEvent& event);
    void followRightButton(QWidget& receiver, const QMouseEvent& event, bool isTaken);
    bool openMenu(const QContextMenuEvent& event);
    void deselect();
    void letGo(QWidget& receiver);
    QString fitted(QString typed) const;
    void changed();

    CVEditorOwner* m_owner;
    QString m_composed; // with which a composition has just ended
    QDeadlineTimer m_echoDeadline;
    QTimer m_rest;
    bool m_isMenuDue = false;
    bool m_isPressed = false, m_isLettingGo = false; // the left button, as the field knows it
    bool m_isHeld = false;                           // in truth
};
