// A month's sheet that drops down from a field, to pick a day from by mouse or keys.
#pragma once

#include "platform/draw/color.h"
#include "platform/draw/geometry.h"

#include <functional>
#include <memory>
#include <optional>

class CVAccessible;
class CVWindow;
class QCalendarWidget;

struct CVDay {
    int year, month, day; // all from 1
};

struct CVCalendarColors {
    CVColor text, ground, titleText, titleGround, otherMonths;
};

class CVCalendar {
public:
    // The calendar must go before its window. `picked` is called once the sheet has closed, and may destroy the
    // calendar.
    CVCalendar(CVWindow& window, const CVCalendarColors& colors, std::function<void(CVDay)> picked);
    ~CVCalendar();
    CVCalendar(const CVCalendar&) = delete;

    CVSize size() const;
    // Without a day, at today. A click on the opener, whose place on the screen this is, only closes it again.
    void open(CVPoint onScreen, std::optional<CVDay> shown, const CVRect& opener);

private:
    void tellDay(); // to screen readers: the day that the arrow keys have reached

    CVWindow& m_window;
    QCalendarWidget* m_sheet;
    std::shared_ptr<CVAccessible> m_readDay;
};
