#include "platform/windows/window.h"

#include "platform/application.h"
#include "platform/draw/painter_device.h"
#include "platform/draw/qt_shapes.h"

#include <QApplication>
#include <QCloseEvent>
#include <QEventLoop>
#include <QImage>
#include <QKeyEvent>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>
#include <QThread>
#include <QTimer>
#include <QWheelEvent>

#include <array>
#include <utility>

namespace {

constexpr int kScreenDpi = 96;
constexpr std::chrono::milliseconds kAskAgain{50};

// Draws into the window's picture, for as long as it lives.
class CanvasDevice final : public CVPainterDevice {
public:
    explicit CanvasDevice(QImage& image)
        : CVPainterDevice({CVDeviceKind::picture, kScreenDpi, kScreenDpi, CVSize{image.width(), image.height()},
                           CVSize{image.width(), image.height()}}) {
        begin(image);
    }
    ~CanvasDevice() override { end(); }
};

struct KeyStep {
    int key;
    CVAxis axis;
    CVScrollStep step;
};
constexpr KeyStep kKeySteps[] = {
    {Qt::Key_Up, CVAxis::vertical, CVScrollStep::lineBack},
    {Qt::Key_Down, CVAxis::vertical, CVScrollStep::lineForward},
    {Qt::Key_PageUp, CVAxis::vertical, CVScrollStep::pageBack},
    {Qt::Key_PageDown, CVAxis::vertical, CVScrollStep::pageForward},
    {Qt::Key_Home, CVAxis::vertical, CVScrollStep::start},
    {Qt::Key_End, CVAxis::vertical, CVScrollStep::end},
    {Qt::Key_Left, CVAxis::horizontal, CVScrollStep::lineBack},
    {Qt::Key_Right, CVAxis::horizontal, CVScrollStep::lineForward},
};

CVScrollStep stepOf(int sliderAction) {
    switch (sliderAction) {
    case QAbstractSlider::SliderSingleStepAdd:
        return CVScrollStep::lineForward;
    case QAbstractSlider::SliderSingleStepSub:
        return CVScrollStep::lineBack;
    case QAbstractSlider::SliderPageStepAdd:
        return CVScrollStep::pageForward;
    case QAbstractSlider::SliderPageStepSub:
        return CVScrollStep::pageBack;
    case QAbstractSlider::SliderToMinimum:
        return CVScrollStep::start;
    case QAbstractSlider::SliderToMaximum:
        return CVScrollStep::end;
    default:
        return CVScrollStep::position;
    }
}

} // namespace

class CVWindow::Frame : public QWidget {
public:
    Frame(CVWindowOwner& owner, CVSize size)
        : m_owner(&owner), m_bars{new QScrollBar(Qt::Horizontal, this), new QScrollBar(Qt::Vertical, this)} {
        setFocusPolicy(Qt::StrongFocus);
        for (const CVAxis axis : {CVAxis::horizontal, CVAxis::vertical}) {
            QScrollBar& bar = this->bar(axis);
            bar.hide();
            bar.installEventFilter(this);
            connect(&bar, &QScrollBar::actionTriggered, this, [this, axis, &bar](int action) {
                const int position = bar.sliderPosition();
                // The owner decides where the thumb goes.
                bar.setSliderPosition(bar.value());
                tell([&](CVWindowOwner& owner) { owner.scrolled(axis, stepOf(action), position); });
            });
        }
        connect(&m_timer, &QTimer::timeout, this, [this] { tell([](CVWindowOwner& owner) { owner.timerElapsed(); }); });
        QWidget::resize(size.width, size.height);
        arrange();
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

    QScrollBar& bar(CVAxis axis) const { return *m_bars[size_t(axis)]; }
    CVSize pictureSize() const { return {m_image.width(), m_image.height()}; }
    QTimer& timer() { return m_timer; }

    void setScrollRange(CVAxis axis, const CVScrollRange& range) {
        QScrollBar& bar = this->bar(axis);
        bar.setRange(0, range.maximum);
        bar.setPageStep(range.page);
        bar.setValue(range.position);
        if (bar.isHidden() != (range.maximum <= 0)) {
            bar.setVisible(range.maximum > 0);
            arrange();
        }
    }

    void invalidate(const QRegion& area) {
        m_invalid += area;
        QWidget::update(area);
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
            CanvasDevice device(m_image);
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
            CanvasDevice device(m_image);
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
        QScrollBar& across = bar(CVAxis::horizontal);
        QScrollBar& down = bar(CVAxis::vertical);
        const int right = width() - (down.isHidden() ? 0 : down.sizeHint().width());
        const int bottom = height() - (across.isHidden() ? 0 : across.sizeHint().height());
        across.setGeometry(0, bottom, right, height() - bottom);
        down.setGeometry(right, 0, width() - right, bottom);
        const QSize room = QSize(right, bottom).expandedTo({1, 1});
        if (room == m_image.size())
            return;
        m_image = QImage(room, QImage::Format_RGB32);
        m_image.fill(Qt::white);
        invalidate(m_image.rect());
    }

protected:
    void paintEvent(QPaintEvent*) override {
        refresh();
        QPainter(this).drawImage(0, 0, m_image);
    }
    void resizeEvent(QResizeEvent*) override {
        arrange();
        tell([](CVWindowOwner& owner) { owner.resized(); });
    }
    void closeEvent(QCloseEvent* event) override {
        event->accept();
        if (m_loop)
            m_loop->quit();
    }
    void keyPressEvent(QKeyEvent* event) override {
        for (const KeyStep& key : kKeySteps) {
            if (key.key == event->key())
                return tell([&](CVWindowOwner& owner) { owner.scrolled(key.axis, key.step, 0); });
        }
        QWidget::keyPressEvent(event);
    }
    void wheelEvent(QWheelEvent* event) override {
        event->accept();
        QPoint turned = event->angleDelta();
        if (event->modifiers().testFlag(Qt::ShiftModifier))
            turned = turned.transposed();
        turn(CVAxis::horizontal, turned.x());
        turn(CVAxis::vertical, turned.y());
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

    // Fine wheels and touch pads turn by small parts of a line: these add up.
    void turn(CVAxis axis, int angle) {
        int& sum = m_turned[size_t(axis)];
        sum += angle * QApplication::wheelScrollLines();
        for (; std::abs(sum) >= QWheelEvent::DefaultDeltasPerStep && m_owner;
             sum -= sum > 0 ? QWheelEvent::DefaultDeltasPerStep : -QWheelEvent::DefaultDeltasPerStep) {
            const CVScrollStep step = sum > 0 ? CVScrollStep::lineBack : CVScrollStep::lineForward;
            tell([&](CVWindowOwner& owner) { owner.scrolled(axis, step, 0); });
        }
    }

    CVWindowOwner* m_owner;
    std::array<QScrollBar*, 2> m_bars;
    std::array<int, 2> m_turned = {};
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

CVWindow::CVWindow(CVWindowOwner& owner, CVSize size) : m_frame(new Frame(owner, size)) {}
CVWindow::~CVWindow() = default;

void CVWindow::setTitle(std::u16string_view title) {
    m_frame->setWindowTitle(QString::fromUtf16(title.data(), qsizetype(title.size())));
}

void CVWindow::resize(CVSize size) {
    m_frame->resize(size.width, size.height);
    m_frame->arrange(); // hidden windows hear of their size only when they are shown
}

void CVWindow::move(CVPoint corner) {
    m_frame->move(corner.x, corner.y);
}

CVSize CVWindow::size() const {
    return {m_frame->width(), m_frame->height()};
}

CVSize CVWindow::pictureSize() const {
    return m_frame->pictureSize();
}

void CVWindow::setScrollRange(CVAxis axis, const CVScrollRange& range) {
    m_frame->setScrollRange(axis, range);
}

CVScrollRange CVWindow::scrollRange(CVAxis axis) const {
    const QScrollBar& bar = m_frame->bar(axis);
    return {bar.value(), bar.maximum(), bar.pageStep()};
}

void CVWindow::setLiveScrolling(bool isLive) {
    m_frame->bar(CVAxis::horizontal).setTracking(isLive);
    m_frame->bar(CVAxis::vertical).setTracking(isLive);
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
    if (m_frame->isVisible())
        m_frame->repaint();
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
