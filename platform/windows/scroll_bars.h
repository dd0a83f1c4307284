// The bars around a window's picture: one beside it, one below each pane, and the box that splits the panes. For the
// platform itself.
#pragma once

#include "platform/windows/scrolling.h"

#include <QRect>

#include <array>
#include <functional>

class QScrollBar;
class QWidget;

class CVScrollBars {
public:
    using Scrolled = std::function<void(CVBar, CVScrollStep, int position)>;
    using ThumbHeld = std::function<void(CVBar, bool isHeld)>;

    // The frame owns the widgets, and filters their events.
    CVScrollBars(QWidget& frame, const Scrolled& scrolled, const ThumbHeld& thumbHeld);

    void setStyle(const CVBarStyle& style);
    // These two give true when the bars have to be arranged anew.
    bool setRange(CVBar which, const CVScrollRange& range);
    bool setSplit(int x, int width);
    CVScrollRange range(CVBar which) const;
    CVBar barBelow(QPoint point) const; // of the pane at a point of the frame
    QRect splitBox() const;             // from the corner of the picture; empty while it is hidden

    // Places what is needed, hides the rest, and gives the room that is left for the picture.
    QRect arrange();

private:
    QScrollBar& bar(CVBar which) const { return *m_bars[size_t(which)]; }

    QWidget& m_frame;
    std::array<QScrollBar*, 3> m_bars;
    QWidget* m_splitBox;
    CVBarStyle m_style;
    int m_splitX = 0, m_splitWidth = 0;
    QRect m_room;
};
