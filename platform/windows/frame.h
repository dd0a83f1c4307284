// The widget behind a CVWindow. For the platform itself.
#pragma once

#include "platform/windows/owner_call.h"
#include "platform/windows/scroll_bars.h"
#include "platform/windows/window.h"

#include <QImage>
#include <QPointer>
#include <QTimer>
#include <QWidget>

#include <chrono>

class CVAccessible;
class QEventLoop;

class CVFrame : public QWidget {
public:
    CVFrame(CVWindowOwner& owner, CVSize size, const CVWindowPlace& place);
    void leave(); // its owner hears no more of it, and nobody sees it

    CVScrollBars& bars() { return m_bars; }
    QTimer& timer() { return m_timer; }
    const QRect& pictureRect() const { return m_picture; }
    void setSize(CVSize size);
    void setCorner(CVPoint corner);
    void arrange(); // gives the picture the room that the scroll bars leave

    void invalidate(const QRegion& area);
    void refresh(); // brings the picture up to date
    void draw(const std::function<void(CVDevice&)>& draw);
    void setOverlay(std::vector<CVRect> bars);
    void showUntilClosed(bool staysThen);
    std::weak_ptr<CVAccessible> accessibleRoot; // describes it to screen readers

    // Input (frame_input.cpp)
    void takeFocus();
    void passFocus(bool isForward);             // to the host's next field, if there is one
    bool hasNeighbours() const;                 // there is such a field
    bool holdsFocus() const;                    // itself or in an editor; also while another window is the active one
    void noticeFocus(const QFocusEvent& event); // its own, or that of an editor
    void wheelEvent(QWheelEvent* event) override;
    bool isBeingTurned() const; // by the wheel: an editor that comes to lie below it meanwhile does not stop it

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void moveEvent(QMoveEvent*) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void clickBehind(const QMouseEvent& press);
    template <typename Call>
    void tell(Call call) {
        const CVOwnerCall calling;
        if (m_owner)
            call(*m_owner);
    }
    template <typename Call>
    void forEachNotch(int& sum, int angle, Call call);
    void enter(const CVWindowPlace& place);
    static const CVParent& lastFocus(); // while the focus arrives, still the widget that it comes from
    void watchTopWindow();
    void askForKeys();
    void makeImage();
    bool takeKey(QKeyEvent& event);

    CVWindowOwner* m_owner;
    CVScrollBars m_bars;
    QPoint m_turned;
    std::chrono::steady_clock::time_point m_turnedAt;
    QSize m_knownSize; // to the owner, like the next two
    QPoint m_knownCorner;
    bool m_hasFocus = false;
    std::optional<double> m_penPressure; // while a pen is down
    bool m_isEraserEnd = false;
    QRect m_picture;
    QImage m_image; // as dense as the screen
    QRegion m_invalid;
    std::vector<CVRect> m_overlay;
    QTimer m_timer;
    QEventLoop* m_loop = nullptr;
    bool m_staysWhenClosed = false;
    QPointer<QWidget> m_topWindow;
    QWindow* m_foreignParent = nullptr;
    std::uintptr_t m_focusBefore = 0; // the window of the host that the keys came from
    bool m_wantsFocusBack = false;    // from a dialog
    bool m_isPainting = false;
    bool m_isDrawing = false; // a painter holds the picture
    bool m_isArrangeDue = false;
};
