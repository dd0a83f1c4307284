/*
 * Gives an owner its window by passing calls on to a Qt frame, which holds the widget, its bars
 * and its timer. Points are counted from the corner of the picture, so they are shifted by
 * pictureRect() on their way to and from the screen. Several calls that can lead back to the owner
 * hold a CVOwnerCall, because the owner may destroy this window in the middle of them. The frame
 * then lives on until the outermost such call has ended.
 */
#include "platform/windows/window.h"

#include "platform/desktop/application.h"
#include "platform/draw/qt_shapes.h"
#include "platform/windows/frame.h"
#include "platform/windows/qt_input.h"

#include <QApplication>
#include <QCursor>
#include <QScreen>
#include <QThread>

bool CVWindow::isPossible() {
    cvEnsureApplication(true);
    const auto* application = qobject_cast<QApplication*>(QCoreApplication::instance());
    // Widgets need a QApplication, not merely a QCoreApplication, and may be used only in its
    // thread. Another kind of application, or a call from elsewhere, gives false.
    return application && application->thread() == QThread::currentThread();
}

CVHeldKeys CVWindow::heldKeys() {
    return cvHeldKeys(QApplication::keyboardModifiers());
}

int CVWindow::linesPerWheelNotch() {
    return QApplication::wheelScrollLines();
}

CVWindow::CVWindow(CVWindowOwner& owner, CVSize size, const CVWindowPlace& place)
    : m_frame(new CVFrame(owner, size, place)) {}

CVWindow::~CVWindow() {
    // Must come before cvRetire(), which may delete the frame at once. During an owner call the
    // frame outlasts this window instead.
    m_frame->leave();
    cvRetire(m_frame);
}

void CVWindow::leave() {
    m_frame->leave();
}

void CVWindow::setTitle(std::u16string_view title) {
    // The length is passed because a view need not end in a null.
    m_frame->setWindowTitle(QString::fromUtf16(title.data(), qsizetype(title.size())));
}

void CVWindow::resize(CVSize size) {
    m_frame->setSize(size);
}

void CVWindow::move(CVPoint corner) {
    m_frame->setCorner(corner);
}

CVPoint CVWindow::corner() const {
    return {m_frame->x(), m_frame->y()};
}

CVPoint CVWindow::pointerPosition() const {
    // Negative when the pointer is to the left of the picture or above it.
    const QPoint position = m_frame->mapFromGlobal(QCursor::pos()) - m_frame->pictureRect().topLeft();
    return {position.x(), position.y()};
}

CVPoint CVWindow::toScreen(CVPoint point) const {
    const QPoint onScreen = m_frame->mapToGlobal(QPoint(point.x, point.y) + m_frame->pictureRect().topLeft());
    return {onScreen.x(), onScreen.y()};
}

CVSize CVWindow::roomOnScreen() {
    // Window managers tell how large their frame is only once the window is shown.
    constexpr int kTitle = 40, kBorders = 10;
    // Without a display there is no screen to ask, and the size is as good as unlimited.
    if (!cvHasDisplay())
        return {INT16_MAX, INT16_MAX};
    const QScreen* screen = QGuiApplication::screenAt(QCursor::pos());
    // If the pointer is on no screen, the primary one counts. An available size of 1920 by 1080
    // leaves 1910 by 1030.
    const QSize room = (screen ? screen : QGuiApplication::primaryScreen())->availableSize();
    return {room.width() - kBorders, room.height() - kBorders - kTitle};
}

CVRect CVWindow::screenAround(CVPoint point) const {
    const CVPoint onScreen = toScreen(point);
    const QScreen* screen = QGuiApplication::screenAt({onScreen.x, onScreen.y});
    // A point outside all screens falls back to the screen of the frame. The result is in screen
    // coordinates and leaves out what the desktop reserves, such as panels.
    const QRect room = (screen ? screen : m_frame->screen())->availableGeometry();
    return CVRect::at(room.x(), room.y(), room.width(), room.height());
}

CVParent CVWindow::asParent() const {
    return CVParent::ofWidget(m_frame);
}

CVSize CVWindow::size() const {
    // The whole inside of the frame, from which the bars take their share; pictureSize() is what
    // remains.
    return {m_frame->contentsRect().width(), m_frame->contentsRect().height()};
}

CVSize CVWindow::pictureSize() const {
    return {m_frame->pictureRect().width(), m_frame->pictureRect().height()};
}

void CVWindow::setBarStyle(const CVBarStyle& style) {
    m_frame->bars().setStyle(style);
    // Always needed here, since a style can move the vertical bar to the other side or bring in
    // the split box.
    m_frame->arrange();
}

void CVWindow::setScrollRange(CVBar bar, const CVScrollRange& range) {
    if (m_frame->bars().setRange(bar, range))
        m_frame->arrange();
}

CVScrollRange CVWindow::scrollRange(CVBar bar) const {
    return m_frame->bars().range(bar);
}

void CVWindow::setSplit(int x, int width) {
    if (m_frame->bars().setSplit(x, width))
        m_frame->arrange();
}

CVRect CVWindow::splitBox() const {
    const QRect box = m_frame->bars().splitBox();
    return CVRect::at(box.x(), box.y(), box.width(), box.height());
}

void CVWindow::setTakesFocusByClick(bool takes) {
    // A frame that takes no focus at all stays that way. For the others only the click is
    // switched: Tab reaches them in both cases.
    if (m_frame->focusPolicy() != Qt::NoFocus)
        m_frame->setFocusPolicy(takes ? Qt::StrongFocus : Qt::TabFocus);
}

void CVWindow::invalidate(const CVRect& area) {
    m_frame->invalidate(cvToQt(area));
}

void CVWindow::invalidateAll() {
    const CVSize size = pictureSize();
    m_frame->invalidate(QRect(0, 0, size.width, size.height));
}

void CVWindow::invalidateLater(const CVRect& area, std::chrono::milliseconds delay) {
    // The frame is captured instead of this window, which may be gone by then. It is also the
    // context of the timer, so Qt drops the call if the frame is deleted first.
    QTimer::singleShot(delay, m_frame, [frame = m_frame, area] { frame->invalidate(cvToQt(area)); });
}

void CVWindow::update() {
    // While this is held, cvRetire() only notes the frame for later. It is declared first and so
    // ends last, after the final use of the frame.
    const CVOwnerCall calling;
    CVFrame& frame = *m_frame; // outlives this window when the owner ends it meanwhile
    if (!frame.isVisible())
        return;
    frame.refresh(); // also when the desktop has not put the window on the screen yet
    frame.repaint();
}

void CVWindow::draw(const std::function<void(CVDevice&)>& draw) {
    m_frame->draw(draw);
}

void CVWindow::setOverlay(std::vector<CVRect> bars) {
    m_frame->setOverlay(std::move(bars));
}

void CVWindow::roundCorners(int radius) {
    QPainterPath outline;
    outline.addRoundedRect(m_frame->rect(), radius, radius);
    // The mask is cut from the frame's present size and does not grow with it.
    m_frame->setMask(outline.toFillPolygon().toPolygon());
}

void CVWindow::setPointer(CVPointerShape shape) {
    // Spares Qt a needless change. A pointer made from a picture has the shape BitmapCursor, so a
    // standard one replaces it.
    if (m_frame->cursor().shape() != cvToQt(shape))
        m_frame->setCursor(cvToQt(shape));
}

void CVWindow::setPointer(const CVPicture& picture) {
    // The hot spot is the upper left corner of the picture.
    m_frame->setCursor(QCursor(QPixmap::fromImage(picture.qt()), 0, 0));
}

void CVWindow::takeFocus() {
    const CVOwnerCall calling;
    m_frame->takeFocus();
}

void CVWindow::passFocus(bool isForward) {
    const CVOwnerCall calling;
    m_frame->passFocus(isForward);
}

bool CVWindow::hasNeighbours() const {
    return m_frame->hasNeighbours();
}

void CVWindow::setEnabled(bool isEnabled) {
    const CVOwnerCall calling;
    m_frame->setEnabled(isEnabled);
}

bool CVWindow::isShown() const {
    return m_frame->isVisible();
}

void CVWindow::setTimer(std::chrono::milliseconds interval) {
    QTimer& timer = m_frame->timer();
    // Zero or less stops the timer. One that already runs at this interval is left alone, as a
    // restart would put off its next tick: set to 100 ms again every 50 ms, it would never fire.
    if (interval.count() <= 0)
        timer.stop();
    else if (!timer.isActive() || timer.intervalAsDuration() != interval)
        timer.start(interval);
}

void CVWindow::show() {
    const CVOwnerCall calling;
    m_frame->show();
}

void CVWindow::close() {
    const CVOwnerCall calling;
    m_frame->close();
}

void CVWindow::showUntilClosed(bool staysThen) {
    m_frame->showUntilClosed(staysThen);
}

CVPicture CVWindow::picture() {
    m_frame->refresh();
    // grab() also draws the children of the frame, so visible bars are in the picture.
    return CVPicture(m_frame->grab().toImage());
}
