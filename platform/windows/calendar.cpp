#include "platform/windows/calendar.h"

#include "platform/draw/qt_shapes.h"
#include "platform/windows/frame.h"

#include <QAction>
#include <QCalendarWidget>
#include <QTextCharFormat>

CVCalendar::CVCalendar(CVWindow& window, const CVCalendarColors& colors, std::function<void(CVDay)> picked)
    : m_sheet(new QCalendarWidget(&window.frame())) {
    // Unlike lists it needs the keys, so it is a true pop-up, which also closes by itself.
    m_sheet->setWindowFlags(Qt::Popup);
    m_sheet->setAttribute(Qt::WA_NoMouseReplay);
    m_sheet->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    m_sheet->setContentsMargins(1, 1, 1, 1);
    QPalette palette = m_sheet->palette();
    palette.setColor(QPalette::Window, cvToQt(GetSysColor(CVSystemColor::buttonShadow)));
    palette.setColor(QPalette::Text, cvToQt(colors.text));
    palette.setColor(QPalette::Base, cvToQt(colors.ground));
    palette.setColor(QPalette::AlternateBase, cvToQt(colors.ground)); // behind the names of the days
    palette.setColor(QPalette::Highlight, cvToQt(colors.titleGround));
    palette.setColor(QPalette::HighlightedText, cvToQt(colors.titleText));
    palette.setColor(QPalette::Disabled, QPalette::Text, cvToQt(colors.otherMonths));
    m_sheet->setPalette(palette);
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        m_sheet->setWeekdayTextFormat(day, {});

    const auto pick = [sheet = m_sheet, picked = std::move(picked)](QDate date) {
        const CVOwnerCall calling;
        if (!sheet->isVisible()) // a click may count as both
            return;
        sheet->close();
        picked({date.year(), date.month(), date.day()});
    };
    QObject::connect(m_sheet, &QCalendarWidget::clicked, pick);
    QObject::connect(m_sheet, &QCalendarWidget::activated, pick);

    auto* close = new QAction(m_sheet); // by the keys that open it
    close->setShortcuts({Qt::Key_F4, Qt::ALT | Qt::Key_Up, Qt::ALT | Qt::Key_Down});
    m_sheet->addAction(close);
    QObject::connect(close, &QAction::triggered, m_sheet, &QWidget::close);
}

CVCalendar::~CVCalendar() {
    m_sheet->hide();
    cvRetire(m_sheet);
}

CVSize CVCalendar::size() const {
    return {m_sheet->sizeHint().width(), m_sheet->sizeHint().height()};
}

void CVCalendar::open(CVPoint onScreen, std::optional<CVDay> shown) {
    m_sheet->setSelectedDate(shown ? QDate(shown->year, shown->month, shown->day) : QDate::currentDate());
    m_sheet->move(onScreen.x, onScreen.y);
    m_sheet->show();
    m_sheet->setFocus(Qt::PopupFocusReason);
}
