#include "platform/windows/window.h"

#include "platform/application.h"
#include "platform/draw/painter_device.h"
#include "platform/draw/qt_shapes.h"
#include "platform/windows/scroll_bars.h"

#include <QApplication>
#include <QCloseEvent>
#include <QCursor>
#include <QEventLoop>
#include <QImage>
#include <QKeyEvent>
#include <QPainter>
#include <QPointer>
#include <QThread>
#include <QTimer>
#include <QWheelEvent>
#include <QWidget>

#include <algorithm>
#include <optional>
#include <utility>

namespace {

constexpr std::chrono::milliseconds kAskAgain{50};

constexpr std::pair<int, CVKey> kKeys[] = {
    {Qt::Key_Backspace, CVKey::back}, {Qt::Key_Tab, CVKey::tab},           {Qt::Key_Return, CVKey::enter},
    {Qt::Key_Enter, CVKey::enter},    {Qt::Key_Escape, CVKey::escape},     {Qt::Key_Space, CVKey::space},
    {Qt::Key_PageUp, CVKey::pageUp},  {Qt::Key_PageDown, CVKey::pageDown}, {Qt::Key_End, CVKey::end},
    {Qt::Key_Home, CVKey::home},      {Qt::Key_Left, CVKey::left},         {Qt::Key_Up, CVKey::up},
    {Qt::Key_Right, CVKey::right},    {Qt::Key_Down, CVKey::down},         {Qt::Key_Insert, CVKey::insert},
    {Qt::Key_Delete, CVKey::erase},
};

std::optional<CVKey> keyOf(int key) {
    if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z))
        return CVKey(key);
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24)
        return CVKey(int(CVKey::f1) + key - Qt::Key_F1);
    const auto found = std::ranges::find(kKeys, key, &std::pair<int, CVKey>::first);
    return found == std::end(kKeys) ? std::nullopt : std::optional(found->second);
}

CVHeldKeys heldKeysOf(Qt::KeyboardModifiers modifiers) {
    return {modifiers.testFlag(Qt::ShiftModifier), modifiers.testFlag(Qt::ControlModifier)};
}

} // namespace

class CVWindow::Frame : public QWidget {
public:
    Frame(CVWindowOwner& owner, CVSize size)
        : m_owner(&owner),
          m_bars(
              *this,
              [this](CVBar bar, CVScrollStep step, int position) {
                  tell([&](CVWindowOwner& owner) { owner.scrolled(bar, step, position); });
              },
              [this](CVBar bar, bool isHeld) { tell([&](CVWindowOwner& owner) { owner.thumbHeld(bar, isHeld); }); },
              [this](int x) { tell([&](CVWindowOwner& owner) { owner.splitDragged(x); }); }) {
        setFocusPolicy(Qt::StrongFocus);
        connect(&m_timer, &QTimer::timeout, this, [this] { tell([](CVWindowOwner& owner) { owner.timerElapsed(); }); });
        setSize(size);
    }

    // The owner is gone. During one of its own calls the frame outlives it until that has returned.
    void leave() {
        m_owner = nullptr;
        m_timer.stop();
        hide();
        if (m_loop)
            m_loop->quit();
        if (m_depth > 0 || QThread::currentThread() != thread())
            deleteLater();
        else
            delete this;
    }

    CVScrollBars& bars() { return m_bars; }
    CVSize pictureSize() const { return {m_image.width(), m_image.height()}; }
    QTimer& timer() { return m_timer; }

    void setSize(CVSize size) {
        m_knownSize = {size.width, size.height};
        QWidget::resize(m_knownSize);
        arrange(); // hidden windows hear of their size only when they are shown
    }

    void setCorner(CVPoint corner) {
        m_knownCorner = {corner.x, corner.y};
        QWidget::move(m_knownCorner);
    }

    QPoint pointerPosition() const { return mapFromGlobal(QCursor::pos()) - m_pictureCorner; }

    void invalidate(const QRegion& area) {
        m_invalid += area;
        QWidget::update(area.translated(m_pictureCorner));
    }

    // Brings the picture up to date.
    void refresh() {
        if (m_invalid.isEmpty() || m_isPainting || !m_owner)
            return;
        bool isReady = false;
        m_isPainting = true;
        tell([&](CVWindowOwner& owner) { isReady = owner.prepareToPaint(); });
        const QRegion area = m_invalid & m_image.rect();
        if (isReady && m_owner) {
            m_invalid = {};
            CVPictureDevice device = canvas();
            m_isDrawing = true;
            tell([&](CVWindowOwner& owner) { owner.paint(device, CVRegion(area)); });
            m_isDrawing = false;
        } else if (m_owner) {
            QTimer::singleShot(kAskAgain, this, [this] { QWidget::update(); });
        }
        m_isPainting = false;
        if (std::exchange(m_isArrangeDue, false))
            arrange();
    }

    void draw(const std::function<void(CVDevice&)>& draw) {
        refresh();
        if (m_isDrawing)
            return;
        m_isDrawing = true;
        {
            CVPictureDevice device = canvas();
            ++m_depth;
            draw(device);
            --m_depth;
        }
        m_isDrawing = false;
        QWidget::update();
    }

    void showUntilClosed() {
        if (m_loop)
            return;
        QEventLoop loop;
        m_loop = &loop;
        show();
        raise();
        activateWindow();
        const QPointer<Frame> self(this);
        loop.exec();
        if (self)
            m_loop = nullptr;
    }

    // Gives the picture the room that the scroll bars leave.
    void arrange() {
        if (m_isDrawing) {
            m_isArrangeDue = true;
            return;
        }
        const QRect place = m_bars.arrange();
        if (std::exchange(m_pictureCorner, place.topLeft()) != place.topLeft())
            QWidget::update();
        const QSize room = place.size().expandedTo({1, 1});
        if (room == m_image.size())
            return;
        m_image = QImage(room, QImage::Format_RGB32);
        m_image.fill(Qt::white);
        invalidate(m_image.rect());
    }

protected:
    void paintEvent(QPaintEvent*) override {
        refresh();
        QPainter(this).drawImage(m_pictureCorner, m_image);
    }
    void resizeEvent(QResizeEvent*) override {
        arrange();
        if (std::exchange(m_knownSize, size()) != size())
            tell([](CVWindowOwner& owner) { owner.resized(); });
    }
    void moveEvent(QMoveEvent*) override {
        if (std::exchange(m_knownCorner, pos()) != pos())
            tell([](CVWindowOwner& owner) { owner.moved(); });
    }
    void focusInEvent(QFocusEvent*) override {
        tell([](CVWindowOwner& owner) { owner.focusChanged(true); });
    }
    void focusOutEvent(QFocusEvent*) override {
        tell([](CVWindowOwner& owner) { owner.focusChanged(false); });
    }
    void closeEvent(QCloseEvent* event) override {
        event->setAccepted(!event->spontaneous() || !m_owner || m_owner->mayClose());
        if (m_loop && event->isAccepted())
            m_loop->quit();
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (const std::optional<CVKey> key = keyOf(event->key()))
            tell([&](CVWindowOwner& owner) { owner.keyPressed(*key, heldKeysOf(event->modifiers())); });
        else
            QWidget::keyPressEvent(event);
    }
    void wheelEvent(QWheelEvent* event) override {
        event->accept();
        const CVHeldKeys held = heldKeysOf(event->modifiers());
        const QPoint turned = held.shift ? event->angleDelta().transposed() : event->angleDelta();
        const CVBar across = m_bars.barBelow(mapFromGlobal(event->globalPosition().toPoint()));
        forEachNotch(m_turned.rx(), turned.x(), [&](CVWindowOwner& owner, int angle) {
            owner.scrolled(across, angle > 0 ? CVScrollStep::lineBack : CVScrollStep::lineForward, 0);
        });
        forEachNotch(m_turned.ry(), turned.y(),
                     [&](CVWindowOwner& owner, int angle) { owner.wheelTurned(angle, held); });
    }
    // The wheel does the same over a scroll bar as beside it.
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::Wheel)
            return false;
        wheelEvent(static_cast<QWheelEvent*>(event));
        return true;
    }

private:
    template <typename Call>
    void tell(Call call) {
        if (!m_owner)
            return;
        ++m_depth;
        call(*m_owner);
        --m_depth;
    }

    // Fine wheels and touch pads turn by small parts of a notch: these add up.
    template <typename Call>
    void forEachNotch(int& sum, int angle, Call call) {
        for (sum += angle; std::abs(sum) >= kWheelNotch;) {
            const int notch = sum > 0 ? kWheelNotch : -kWheelNotch;
            sum -= notch;
            tell([&](CVWindowOwner& owner) { call(owner, notch); });
        }
    }

    CVPictureDevice canvas() {
        return {reinterpret_cast<std::uint32_t*>(m_image.bits()), pictureSize(), int(m_image.bytesPerLine())};
    }

    CVWindowOwner* m_owner;
    CVScrollBars m_bars;
    QPoint m_turned;
    QSize m_knownSize; // to the owner, like the next one
    QPoint m_knownCorner;
    QPoint m_pictureCorner;
    QImage m_image;
    QRegion m_invalid;
    QTimer m_timer;
    QEventLoop* m_loop = nullptr;
    int m_depth = 0; // of calls to the owner and others who may end the window
    bool m_isPainting = false;
    bool m_isDrawing = false; // a painter holds the picture
    bool m_isArrangeDue = false;
};

void CVWindow::FrameDeleter::operator()(Frame* frame) const {
    frame->leave();
}

bool CVWindow::isPossible() {
    cvEnsureApplication(true);
    const auto* application = qobject_cast<QApplication*>(QCoreApplication::instance());
    return application && application->thread() == QThread::currentThread();
}

CVHeldKeys CVWindow::heldKeys() {
    return heldKeysOf(QApplication::keyboardModifiers());
}

int CVWindow::linesPerWheelNotch() {
    return QApplication::wheelScrollLines();
}

CVWindow::CVWindow(CVWindowOwner& owner, CVSize size) : m_frame(new Frame(owner, size)) {}
CVWindow::~CVWindow() = default;

void CVWindow::setTitle(std::u16string_view title) {
    m_frame->setWindowTitle(QString::fromUtf16(title.data(), qsizetype(title.size())));
}

void CVWindow::resize(CVSize size) {
    m_frame->setSize(size);
}

void CVWindow::move(CVPoint corner) {
    m_frame->setCorner(corner);
}

CVPoint CVWindow::pointerPosition() const {
    const QPoint position = m_frame->pointerPosition();
    return {position.x(), position.y()};
}

CVSize CVWindow::size() const {
    return {m_frame->width(), m_frame->height()};
}

CVSize CVWindow::pictureSize() const {
    return m_frame->pictureSize();
}

void CVWindow::setBarStyle(const CVBarStyle& style) {
    m_frame->bars().setStyle(style);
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

void CVWindow::invalidate(const CVRect& area) {
    m_frame->invalidate(cvToQt(area));
}

void CVWindow::invalidateAll() {
    const CVSize size = pictureSize();
    m_frame->invalidate(QRect(0, 0, size.width, size.height));
}

void CVWindow::invalidateLater(const CVRect& area, std::chrono::milliseconds delay) {
    QTimer::singleShot(delay, m_frame.get(), [frame = m_frame.get(), area] { frame->invalidate(cvToQt(area)); });
}

void CVWindow::update() {
    Frame& frame = *m_frame; // outlives this window when the owner ends it meanwhile
    if (!frame.isVisible())
        return;
    frame.refresh(); // also when the desktop has not put the window on the screen yet
    frame.repaint();
}

void CVWindow::draw(const std::function<void(CVDevice&)>& draw) {
    m_frame->draw(draw);
}

void CVWindow::setTimer(std::chrono::milliseconds interval) {
    QTimer& timer = m_frame->timer();
    if (interval.count() <= 0)
        timer.stop();
    else if (!timer.isActive() || timer.intervalAsDuration() != interval)
        timer.start(interval);
}

void CVWindow::show() {
    m_frame->show();
}

void CVWindow::close() {
    m_frame->close();
}

void CVWindow::showUntilClosed() {
    m_frame->showUntilClosed();
}

CVPicture CVWindow::picture() {
    m_frame->refresh();
    return CVPicture(m_frame->grab().toImage());
}
