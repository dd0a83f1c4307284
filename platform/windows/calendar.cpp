/*
 * Drops a QCalendarWidget down as a pop-up and hands the day that is picked to the owner. open()
 * notes the opener's place and the day it starts with, then shows the sheet; a click, the enter
 * key or a tab to another day ends in `pick`, which closes the sheet before it calls back.
 * ClosingFilter looks at presses first and sends those outside the sheet, and typed characters, to
 * where they belong. While screen readers listen, each newly selected day becomes a fresh ReadDay
 * that is told as focused.
 */
#include "platform/windows/calendar.h"

#include "platform/draw/qt_shapes.h"
#include "platform/windows/accessible.h"
#include "platform/windows/frame.h"

#include <QAction>
#include <QApplication>
#include <QCalendarWidget>
#include <QKeyEvent>
#include <QTextCharFormat>
#include <QWindow>

namespace {

constexpr const char* kOpenedWith = "openedWith"; // the day that is chosen when nobody has chosen one
constexpr const char* kOpener = "opener";         // the button that has opened it, on the screen

// To be called once the sheet has closed, since the focus is looked up at once and would otherwise
// still be in the sheet. The event is posted, so Qt deletes it, and it is handled after the
// present key press.
void pressInField(Qt::Key key, Qt::KeyboardModifiers held, const QString& text = {}) {
    if (QWidget* field = QApplication::focusWidget())
        QCoreApplication::postEvent(field, new QKeyEvent(QEvent::KeyPress, key, held, text));
}

// What is done elsewhere closes the sheet and is done there. What is typed belongs to the field.
class ClosingFilter final : public QObject {
public:
    // As a child of the sheet the filter goes with it, so nobody needs to keep a pointer to it.
    explicit ClosingFilter(QCalendarWidget& sheet) : QObject(&sheet), m_sheet(sheet) {
        sheet.installEventFilter(this);
        // The sheet passes its focus to the table inside it, so keys arrive there; presses outside
        // the pop-up arrive at the sheet itself.
        sheet.focusProxy()->installEventFilter(this);
    }

private:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::MouseButtonPress && watched == &m_sheet)
            return passOn(*static_cast<QMouseEvent*>(event));
        return event->type() == QEvent::KeyPress && passOn(*static_cast<QKeyEvent*>(event));
    }

    bool passOn(const QMouseEvent& press) {
        const QPoint point = press.globalPosition().toPoint();
        if (m_sheet.rect().contains(m_sheet.mapFromGlobal(point)))
            return false;
        m_sheet.close();
        // A press on the opener goes no further than closing the sheet; passed on, it would open
        // the sheet again.
        QWidget* under = m_sheet.property(kOpener).toRect().contains(point) ? nullptr : QApplication::widgetAt(point);
        // Most widgets have no window of their own, so the nearest one above that has takes the
        // press, and Qt finds the widget in it.
        if (under && !under->windowHandle())
            under = under->nativeParentWidget();
        if (QWindow* window = under ? under->windowHandle() : nullptr) {
            const QPointF place = window->mapFromGlobal(press.globalPosition());
            QMouseEvent again(press.type(), place, place, press.globalPosition(), press.button(), press.buttons(),
                              press.modifiers());
            QCoreApplication::sendEvent(window, &again);
        }
        return true;
    }

    bool passOn(const QKeyEvent& press) {
        // A "5" closes the sheet and goes to the field. Arrows have no text and the enter key's is
        // not printable, so both stay with the sheet, as does the space bar by exception.
        const bool isTyped = !press.text().isEmpty() && press.text().front().isPrint() && press.key() != Qt::Key_Space;
        if (!isTyped)
            return false;
        m_sheet.close();
        pressInField(Qt::Key(press.key()), press.modifiers(), press.text());
        return true;
    }

    QCalendarWidget& m_sheet;
};

// A reader follows the focus into each day, as into the entries of a list. It would read the table that they stand in
// by weeks, without the month.
class ReadDay final : public CVAccessible {
public:
    // The name is fixed here, as the date in the sheet's locale. Another day gets another element,
    // not a new name for this one.
    ReadDay(const std::weak_ptr<CVAccessible>& root, const QCalendarWidget& sheet)
        : m_root(root), m_name(sheet.locale().toString(sheet.selectedDate()).toStdU16String()) {}

    bool isAlive() override { return !m_root.expired(); }
    CVAccessibleFacts facts() override {
        CVAccessibleFacts facts{.role = CVRole::staticText, .name = m_name};
        facts.states.set(CVState::focusable);
        facts.states.set(CVState::focused);
        return facts;
    }
    CVAccessible* parent() override { return m_root.lock().get(); }
    int childCount() override { return 0; }
    CVAccessible* child(int) override { return nullptr; }

private:
    const std::weak_ptr<CVAccessible> m_root;
    const std::u16string m_name;
};

} // namespace

CVCalendar::CVCalendar(CVWindow& window, const CVCalendarColors& colors, std::function<void(CVDay)> picked)
    : m_window(window), m_sheet(new QCalendarWidget(&window.frame())) {
    // Unlike lists it needs the keys, so it is a true pop-up, which also closes by itself.
    m_sheet->setWindowFlags(Qt::Popup);
    // Qt would otherwise replay the press that closes a pop-up to the widget below, which would
    // get it twice, as ClosingFilter sends it already.
    m_sheet->setAttribute(Qt::WA_NoMouseReplay);
    // Typed digits would open the sheet's own date editor, but here they belong to the field.
    m_sheet->setDateEditEnabled(false);
    new ClosingFilter(*m_sheet);
    m_sheet->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    // Leaves one pixel all round, where the window colour set below shows as a border.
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
    // An empty format takes away the red that Qt gives to weekends.
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        m_sheet->setWeekdayTextFormat(day, {});

    QObject::connect(m_sheet, &QCalendarWidget::selectionChanged, [this] { tellDay(); });

    // Captures copies and not `this`, because `picked` may destroy the calendar.
    const auto pick = [sheet = m_sheet, picked = std::move(picked)](QDate date) {
        const CVOwnerCall calling;
        if (!sheet->isVisible()) // a click may count as both
            return;
        sheet->close();
        picked({date.year(), date.month(), date.day()});
    };
    QObject::connect(m_sheet, &QCalendarWidget::clicked, pick);
    QObject::connect(m_sheet, &QCalendarWidget::activated, pick);

    // The tab key takes the day that the arrows have gone to, and goes on from the field.
    for (const Qt::KeyboardModifier held : {Qt::NoModifier, Qt::ShiftModifier}) {
        // With shift held, Qt reports the tab key as Key_Backtab, so that is the key to listen for
        // and to pass on.
        const Qt::Key key = held == Qt::NoModifier ? Qt::Key_Tab : Qt::Key_Backtab;
        auto* leave = new QAction(m_sheet);
        leave->setShortcut(held | key);
        m_sheet->addAction(leave);
        QObject::connect(leave, &QAction::triggered, m_sheet, [sheet = m_sheet, pick, key, held] {
            const QDate day = sheet->selectedDate();
            // Opened at the 3rd and left there, the sheet just closes and nothing is picked; moved
            // to the 5th, it picks the 5th.
            day == sheet->property(kOpenedWith).toDate() ? void(sheet->close()) : pick(day);
            pressInField(key, held);
        });
    }

    auto* close = new QAction(m_sheet); // by the keys that open it
    close->setShortcuts({Qt::Key_F4, Qt::ALT | Qt::Key_Up, Qt::ALT | Qt::Key_Down});
    m_sheet->addAction(close);
    QObject::connect(close, &QAction::triggered, m_sheet, &QWidget::close);
}

CVCalendar::~CVCalendar() {
    // This may run within `picked`, and so within a signal of the sheet; therefore the sheet is
    // hidden and given to cvRetire, not deleted on the spot.
    m_sheet->hide();
    cvRetire(m_sheet);
}

CVSize CVCalendar::size() const {
    return {m_sheet->sizeHint().width(), m_sheet->sizeHint().height()};
}

void CVCalendar::open(CVPoint onScreen, std::optional<CVDay> shown, const CVRect& opener) {
    m_sheet->setProperty(kOpener, QRect(opener.left, opener.top, opener.width(), opener.height()));
    m_sheet->setSelectedDate(shown ? QDate(shown->year, shown->month, shown->day) : QDate::currentDate());
    // Read back from the sheet, which ignores an invalid date and moves one outside its range, so
    // that the tab key compares with what was really selected.
    m_sheet->setProperty(kOpenedWith, m_sheet->selectedDate());
    m_sheet->move(onScreen.x, onScreen.y);
    m_sheet->show();
    m_sheet->setFocus(Qt::PopupFocusReason);
    // The selection was set while the sheet was hidden, when tellDay() does nothing, so the first
    // day is told here.
    tellDay();
}

void CVCalendar::tellDay() {
    if (!m_sheet->isVisible() || !CVAccessible::isAnybodyListening())
        return;
    // Must be kept in the member: nothing else here owns the element, and clients' interfaces hold
    // it only weakly.
    m_readDay = std::make_shared<ReadDay>(m_window.frame().accessibleRoot, *m_sheet);
    m_readDay->tell(CVNews::focused);
}
