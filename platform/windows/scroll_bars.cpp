/*
 * Keeps three scroll bars and a split box as children of a frame, and lays them out around the
 * room for the picture. The owner's ranges and split are stored first; when a setter returns true,
 * arrange() has to follow, and the room it computes is then used by barBelow() and splitBox().
 * User actions go the other way, through the two callbacks. The bars do not move by themselves
 * then, but wait for the owner to call setRange().
 */
#include "platform/windows/scroll_bars.h"

#include <QPainter>
#include <QScrollBar>

#include <utility>

namespace {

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
    // Chiefly a dragged thumb, for which the position passed along counts.
    default:
        return CVScrollStep::position;
    }
}

// Only a picture: the mouse goes through it to the window's owner.
class SplitBox : public QWidget {
public:
    explicit SplitBox(QWidget& frame) : QWidget(&frame) { setAttribute(Qt::WA_TransparentForMouseEvents); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), palette().mid());
        // Two upright lines as a grip: in a box 6 wide they stand at x = 1 and x = 4.
        for (const int x : {width() / 2 - 2, width() / 2 + 1})
            painter.fillRect(x, 3, 1, height() - 6, palette().light());
    }
};

void place(QWidget& widget, bool isNeeded, const QRect& area) {
    widget.setGeometry(area);
    widget.setVisible(isNeeded);
}

} // namespace

// The bars are created in the order of CVBar, because bar() uses its values as indexes. They are
// children of the frame, which deletes them, so nothing is freed here.
CVScrollBars::CVScrollBars(QWidget& frame, const Scrolled& scrolled, const ThumbHeld& thumbHeld)
    : m_frame(frame), m_bars{new QScrollBar(Qt::Horizontal, &frame), new QScrollBar(Qt::Horizontal, &frame),
                             new QScrollBar(Qt::Vertical, &frame)},
      m_splitBox(new SplitBox(frame)) {
    for (const CVBar which : {CVBar::horizontal, CVBar::secondHorizontal, CVBar::vertical}) {
        QScrollBar& bar = this->bar(which);
        bar.setRange(0, 0);
        // Without a cursor of its own a child shows that of its parent, here whatever the picture
        // has set.
        bar.setCursor(Qt::ArrowCursor);
        bar.installEventFilter(&frame);
        // Qt sends this after moving the slider position but before taking it over as the value.
        // From value 10, a step of 1 arrives with position 11: that is noted, the slider goes back
        // to 10, and the owner hears lineForward and 11. The callbacks are captured as copies,
        // since the constructor's references end with it.
        QObject::connect(&bar, &QScrollBar::actionTriggered, &frame, [scrolled, which, &bar](int action) {
            const int position = bar.sliderPosition();
            // The owner decides where the thumb goes.
            bar.setSliderPosition(bar.value());
            scrolled(which, stepOf(action), position);
        });
        QObject::connect(&bar, &QScrollBar::sliderPressed, &frame, [thumbHeld, which] { thumbHeld(which, true); });
        QObject::connect(&bar, &QScrollBar::sliderReleased, &frame, [thumbHeld, which] { thumbHeld(which, false); });
    }
}

void CVScrollBars::setStyle(const CVBarStyle& style) {
    m_style = style;
    for (QScrollBar* bar : m_bars)
        bar->setTracking(style.isLive);
}

bool CVScrollBars::setRange(CVBar which, const CVScrollRange& range) {
    QScrollBar& bar = this->bar(which);
    const bool wasNeeded = bar.maximum() > 0;
    // The range comes before the value, which Qt would otherwise clamp to the old one.
    bar.setRange(0, range.maximum);
    bar.setPageStep(range.page);
    bar.setValue(range.position);
    // True only when the bar appears or disappears: going from maximum 0 to 80 needs a new layout,
    // from 80 to 50 does not.
    return wasNeeded != (range.maximum > 0);
}

bool CVScrollBars::setSplit(int x, int width) {
    const bool isChanged = x != m_splitX || width != m_splitWidth;
    m_splitX = x;
    m_splitWidth = width;
    return isChanged;
}

CVScrollRange CVScrollBars::range(CVBar which) const {
    return {bar(which).value(), bar(which).maximum(), bar(which).pageStep()};
}

CVBar CVScrollBars::barBelow(QPoint point) const {
    // Uses the room of the last arrange(). With the room starting at 15 and the split at 200, x =
    // 220 lies at 205 and belongs to the second pane.
    return m_splitX > 0 && point.x() - m_room.left() > m_splitX ? CVBar::secondHorizontal : CVBar::horizontal;
}

QRect CVScrollBars::splitBox() const {
    return m_splitBox->isHidden() ? QRect() : m_splitBox->geometry().translated(-m_room.topLeft());
}

QRect CVScrollBars::arrange() {
    const bool isSplit = m_splitX > 0;
    const bool goesDown = bar(CVBar::vertical).maximum() > 0;
    // A split shows both lower bars, even if neither has anything to scroll.
    const bool goesAcross = isSplit || bar(CVBar::horizontal).maximum() > 0;
    const int beside = goesDown ? bar(CVBar::vertical).sizeHint().width() : 0;
    const int below = goesAcross ? bar(CVBar::horizontal).sizeHint().height() : 0;
    const QRect whole = m_frame.contentsRect();
    // With 400 by 300 inside and bars 15 thick, the picture gets 385 by 285. A bar that is not
    // needed takes nothing away.
    m_room = whole.adjusted(m_style.isAtLeft ? beside : 0, 0, m_style.isAtLeft ? 0 : -beside, -below);
    place(bar(CVBar::vertical), goesDown,
          {whole.left() + (m_style.isAtLeft ? 0 : m_room.width()), whole.top(), beside, m_room.height()});

    const auto stretch = [&](int from, int to) {
        return QRect(m_room.left() + from, m_room.top() + m_room.height(), to - from, below);
    };
    // Split at 200 with a box of 6, in a room 385 wide: the first bar covers 0 to 200, the box 200
    // to 206, the second bar 206 to 385. Unsplit, the box stands at the left edge and the single
    // bar runs from 6 to 385.
    const int boxEnd = m_splitX + (m_style.canSplit ? m_splitWidth : 0);
    place(*m_splitBox, goesAcross && m_style.canSplit, stretch(m_splitX, boxEnd));
    place(bar(CVBar::horizontal), goesAcross, isSplit ? stretch(0, m_splitX) : stretch(boxEnd, m_room.width()));
    place(bar(CVBar::secondHorizontal), isSplit, stretch(boxEnd, m_room.width()));
    return m_room;
}
