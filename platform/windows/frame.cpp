/*
 * Keeps a window's picture in an image, shows it on the widget, and passes scrolling, moves, sizes
 * and closing on to the owner. invalidate() collects stale areas and asks Qt for a paint event;
 * paintEvent() calls refresh(), which lets the owner paint those areas into the image, and then
 * copies the image to the screen with the overlay on top. The owner is null during construction
 * and after leave(), so calls to it are guarded. While a painter holds the image, m_isDrawing
 * keeps arrange() from replacing it.
 */
#include "platform/windows/frame.h"

#include "platform/draw/desktop_colors.h"
#include "platform/draw/painter_device.h"
#include "platform/draw/qt_shapes.h"
#include "platform/windows/qt_accessible.h"

#include <QCloseEvent>
#include <QEventLoop>
#include <QPainter>
#include <QWindow>

#include <utility>

namespace {
constexpr std::chrono::milliseconds kAskAgain{50};
constexpr int kOverlayOpacity = 170;
} // namespace

// The owner is set last, so nothing that the steps before it set off can reach an owner that is
// not ready for it.
CVFrame::CVFrame(CVWindowOwner& owner, CVSize size, const CVWindowPlace& place)
    : m_owner(nullptr),
      m_bars(
          *this,
          [this](CVBar bar, CVScrollStep step, int position) {
              tell([&](CVWindowOwner& owner) { owner.scrolled(bar, step, position); });
          },
          [this](CVBar bar, bool isHeld) { tell([&](CVWindowOwner& owner) { owner.thumbHeld(bar, isHeld); }); }) {
    cvInstallAccessibility();
    setFocusPolicy(place.isPopUp ? Qt::NoFocus : Qt::StrongFocus);
    setMouseTracking(true);
    if (place.hasBorder)
        setContentsMargins(1, 1, 1, 1);
    connect(&m_timer, &QTimer::timeout, this, [this] { tell([](CVWindowOwner& owner) { owner.timerElapsed(); }); });
    lastFocus(); // is watched from now on
    setSize(size);
    enter(place);
    m_knownCorner = pos();
    m_owner = &owner;
}

// Four cases: a pop-up, a child of one of our widgets, a child of another program's X11 window, or
// else a plain window of its own, which needs nothing here.
void CVFrame::enter(const CVWindowPlace& place) {
    QWidget* parent = place.parent.widget();
    if (place.isPopUp) {
        setParent(parent, Qt::ToolTip | Qt::WindowDoesNotAcceptFocus |
                              (place.isGlass ? Qt::WindowTransparentForInput : Qt::WindowFlags()));
        setAttribute(Qt::WA_ShowWithoutActivating);
    } else if (parent) {
        setParent(parent);
        hide(); // or it would be shown together with its parent
    } else if (place.parent) {
        setWindowFlags(Qt::FramelessWindowHint);
        // Forces the native window into being; without it windowHandle() could be null two lines
        // below.
        winId();
        m_foreignParent = QWindow::fromWinId(place.parent.x11Window());
        windowHandle()->setParent(m_foreignParent);
        connect(this, &QObject::destroyed, m_foreignParent, &QObject::deleteLater);
        QWidget::move(0, 0);
    }
    // A parent would delete this widget behind the owner's back.
    if (parent)
        connect(parent, &QObject::destroyed, this, [this] {
            // A widget emits destroyed before it deletes its children, so letting go here is still
            // in time.
            setParent(nullptr);
            if (m_owner)
                m_owner->parentEnded(); // no event of this widget: it may go at once
        });
}

void CVFrame::leave() {
    // Comes first, since hide() sends a Hide event that would otherwise tell the owner.
    m_owner = nullptr;
    m_timer.stop();
    hide();
    for (QWidget* inner : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (inner->windowType() == Qt::ToolTip) // a pop-up stays when its parent is hidden
            inner->hide();
    if (m_loop)
        m_loop->quit();
}

void CVFrame::setSize(CVSize size) {
    // Noted before the resize, so that resizeEvent() finds no difference and does not report to
    // the owner its own change. With a border, 200 x 100 becomes 202 x 102.
    m_knownSize = QSize(size.width, size.height).grownBy(contentsMargins());
    QWidget::resize(m_knownSize);
    arrange(); // hidden windows hear of their size only when they are shown
}

void CVFrame::setCorner(CVPoint corner) {
    m_knownCorner = {corner.x, corner.y};
    QWidget::move(m_knownCorner);
}

void CVFrame::arrange() {
    // A new image now would pull the old one from under its painter. refresh() catches up once the
    // owner has painted.
    if (m_isDrawing) {
        m_isArrangeDue = true;
        return;
    }
    QRect place = m_bars.arrange();
    // An image without width or height would be null, and nothing could paint on it.
    place.setSize(place.size().expandedTo({1, 1}));
    const QRect before = std::exchange(m_picture, place);
    if (before.topLeft() != place.topLeft())
        QWidget::update();
    if (before.size() != place.size())
        makeImage();
}

void CVFrame::makeImage() {
    // At a ratio of 1.5, a picture of 100 x 50 gets 150 x 75 pixels. The old content is lost, so
    // all of it is invalidated below.
    m_image = QImage(m_picture.size() * devicePixelRatio(), QImage::Format_RGB32);
    m_image.setDevicePixelRatio(devicePixelRatio());
    m_image.fill(Qt::white);
    invalidate(QRect({}, m_picture.size()));
}

void CVFrame::invalidate(const QRegion& area) {
    constexpr int kMostParts = 32; // adding to a region takes as long as it has parts
    m_invalid += area;
    const bool isOne = m_invalid.rectCount() > kMostParts;
    // One box may repaint more than was asked for, but it keeps the region cheap to add to.
    if (isOne)
        m_invalid = m_invalid.boundingRect();
    QWidget::update((isOne ? m_invalid : area).translated(m_picture.topLeft()));
}

void CVFrame::refresh() {
    // The owner may cause another refresh while it prepares or paints; that one must not start
    // over.
    if (m_isPainting || m_isDrawing || !m_owner)
        return;
    if (m_image.devicePixelRatio() != devicePixelRatio()) // on another screen now
        makeImage();
    if (m_invalid.isEmpty())
        return;
    const CVOwnerCall calling;
    m_isPainting = true;
    const bool isReady = m_owner->prepareToPaint();
    if (isReady && m_owner) {
        // Emptied before the owner paints, so what it invalidates meanwhile is kept for the next
        // round.
        const QRegion area = std::exchange(m_invalid, {}) & QRect({}, m_picture.size());
        CVPictureDevice device(m_image, {m_picture.width(), m_picture.height()});
        m_isDrawing = true;
        m_owner->paint(device, CVRegion(area));
        m_isDrawing = false;
    } else if (m_owner) {
        // The stale area is still in m_invalid, so the next paint event asks the owner again.
        QTimer::singleShot(kAskAgain, this, [this] { QWidget::update(); });
    }
    m_isPainting = false;
    // Only after m_isDrawing is false again, or arrange() would just put itself off once more.
    if (std::exchange(m_isArrangeDue, false))
        arrange();
}

void CVFrame::draw(const std::function<void(CVDevice&)>& draw) {
    const CVOwnerCall calling;
    // Pending areas are painted first, or the owner's painting would later cover what is drawn
    // here.
    refresh();
    if (std::exchange(m_isDrawing, true))
        return;
    {
        CVPictureDevice device(m_image, {m_picture.width(), m_picture.height()});
        draw(device);
    }
    m_isDrawing = false;
    QWidget::update();
}

void CVFrame::setOverlay(std::vector<CVRect> bars) {
    std::swap(m_overlay, bars);
    // Now holds the old bars and the new ones: the old places must be repainted to lose their
    // bars. The image itself never contains them.
    bars.insert(bars.end(), m_overlay.begin(), m_overlay.end());
    for (const CVRect& bar : bars)
        QWidget::update(cvToQt(bar).translated(m_picture.topLeft()));
}

void CVFrame::showUntilClosed(bool staysThen) {
    if (m_loop)
        return;
    m_staysWhenClosed = staysThen;
    QEventLoop loop;
    m_loop = &loop;
    show();
    raise();
    activateWindow();
    // The frame may be deleted while the loop runs. If it lives on, m_loop must not keep pointing
    // to a local that is about to end.
    const QPointer<CVFrame> self(this);
    {
        const CVHostCallback waiting;
        loop.exec();
    }
    if (self)
        m_loop = nullptr;
}

void CVFrame::paintEvent(QPaintEvent*) {
    refresh();
    QPainter painter(this);
    if (!contentsMargins().isNull()) {
        const CVDesktopColors colors;
        // The whole area gets the border's colour and the inside is filled over it, which leaves a
        // rim of one pixel.
        painter.fillRect(rect(), cvToQt(GetSysColor(CVSystemColor::buttonShadow)));
        painter.fillRect(contentsRect(), palette().window());
    }
    painter.drawImage(m_picture.topLeft(), m_image);
    QColor color = palette().highlight().color();
    color.setAlpha(kOverlayOpacity);
    for (const CVRect& bar : m_overlay)
        painter.fillRect(cvToQt(bar).translated(m_picture.topLeft()) & m_picture, color);
}

void CVFrame::resizeEvent(QResizeEvent*) {
    arrange();
    if (std::exchange(m_knownSize, size()) != size())
        tell([](CVWindowOwner& owner) { owner.resized(); });
}

void CVFrame::moveEvent(QMoveEvent*) {
    if (std::exchange(m_knownCorner, pos()) != pos())
        tell([](CVWindowOwner& owner) { owner.moved(); });
}

void CVFrame::closeEvent(QCloseEvent* event) {
    // Only a close that comes from the window system asks the owner; one from the program is
    // accepted at once.
    event->setAccepted(!event->spontaneous() || !m_owner || m_owner->mayClose());
    if (!m_loop || !event->isAccepted())
        return;
    m_loop->quit();
    // With m_staysWhenClosed, the user's close ends the loop in showUntilClosed() but is then
    // refused, so the window remains on the screen.
    event->setAccepted(!event->spontaneous() || !m_staysWhenClosed);
}
