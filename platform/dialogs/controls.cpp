/*
 * A table of controls becomes the widgets of a dialog. For each entry Maker creates the widget and
 * connects its signals to the listener, and cvMakeControls() puts it into a grid or into the row
 * at the foot. A group or panel must stand in the table before what lies inside it, and a label
 * directly before the control it names. Once the places have their windows, cvSettlePlaces() fits
 * these in and sets the tab order, which follows the table.
 */
#include "platform/dialogs/controls.h"

#include "platform/dialogs/modal.h"
#include "platform/dialogs/spoken_fields.h"
#include "platform/draw/painter_device.h"

#include <QAccessible>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QSpinBox>
#include <QToolButton>

namespace {

// Each paint event draws the whole anew through the listener's function. The device learns the
// pixel ratio of the screen, while the function gets its size in the widget's own units. The
// ground is filled first, so whatever the function leaves out looks like the dialog.
class Picture : public QWidget {
public:
    explicit Picture(std::function<void(CVDevice&, CVSize)> paint) : m_paint(std::move(paint)) {}

private:
    void paintEvent(QPaintEvent*) override {
        const QColor ground = palette().window().color();
        CVPictureDevice device = CVPictureDevice::dense({width(), height()}, devicePixelRatio());
        device.fillRect(CVRect::at(0, 0, width(), height()), cvRgb(ground.red(), ground.green(), ground.blue()));
        m_paint(device, {width(), height()});
        QPainter(this).drawImage(rect(), device.picture().qt());
    }

    std::function<void(CVDevice&, CVSize)> m_paint;
};

// Asks isHidden() and not isVisible(): a child that was shown inside a dialog not yet open is
// neither visible nor hidden, and must be found.
QWidget* windowIn(const QWidget& place) {
    for (QWidget* child : place.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (!child->isWindow() && !child->isHidden())
            return child;
    return nullptr;
}

// Keeps the window inside as large as itself. One that is put in after the last resize gets its
// size from cvSettlePlaces().
class Place : public QWidget {
    void resizeEvent(QResizeEvent*) override {
        if (QWidget* window = windowIn(*this))
            window->setGeometry(rect());
    }
};

// A widget that asks for no more than its least size: the rows of the dialog's table may ask for more.
template <typename Widget>
class Modest : public Widget {
    QSize sizeHint() const override { return this->minimumSizeHint(); }
};

// Holds references only, for use while the table is read. Whatever runs later, such as the
// connections and the paint function, has its own copy of the id and the listener's function.
class Maker {
public:
    Maker(const CVControl& control, const CVControlListener& listener) : m_control(control), m_listener(listener) {}

    QWidget* make() const {
        using enum CVControlKind;
        const QString text = cvQtText(m_control.text);
        switch (m_control.kind) {
        case label:
        case field:
            return makeLabel(text);
        case group:
            return new QGroupBox(text);
        case panel:
            return new QWidget;
        case button:
            return makeButton(text);
        case checkBox:
            return tells(new QCheckBox(text), &QCheckBox::clicked, CVNotice::clicked);
        case edit:
            return makeLine();
        case lines:
            return makeLines();
        case spin:
            // Unlike clicked() or textEdited(), valueChanged() is also sent when the program sets
            // the value, so the listener hears of that too.
            return tells(new QSpinBox, &QSpinBox::valueChanged, CVNotice::changed);
        case arrows:
            return makeArrows();
        case list:
        case gallery:
            return makeList();
        case dropList:
        case editableList:
            return makeDropList();
        case barAcross:
        case barDown:
            return makeBar();
        case picture:
            return new Picture(std::bind_front(m_listener.paint, m_control.id));
        case place:
            break;
        }
        return new Place;
    }

private:
    // The values that a signal carries are dropped: the listener learns only id and notice, and
    // has to look at the widget for the rest. The connection ends with the widget.
    template <typename Widget, typename Signal>
    Widget* tells(Widget* widget, Signal signal, CVNotice notice) const {
        QObject::connect(widget, signal, widget,
                         [tell = m_listener.noticed, id = m_control.id, notice] { tell(id, notice); });
        return widget;
    }

    QWidget* makeLabel(const QString& text) const {
        auto* label = new QLabel(text);
        label->setTextFormat(Qt::PlainText);
        if (m_control.kind == CVControlKind::field) {
            label->setFrameStyle(int(QFrame::StyledPanel) | QFrame::Sunken);
            label->setMargin(2);
        }
        return label;
    }

    QWidget* makeButton(const QString& text) const {
        auto* button = new QPushButton(text);
        button->setDefault(m_control.id == kOkButton);
        // Two characters at most, in a cell, make a narrow button three M wide. An "OK" at the
        // foot has a negative row and keeps its usual width.
        if (text.size() <= 2 && m_control.cell.row >= 0) // a sign
            button->setFixedWidth(button->fontMetrics().horizontalAdvance(QStringLiteral("MMM")));
        return tells(button, &QPushButton::clicked, CVNotice::clicked);
    }

    QWidget* makeLine() const {
        auto* line = new QLineEdit;
        cvSpeakWholeText(*line);
        return tells(line, &QLineEdit::textEdited, CVNotice::changed);
    }

    QWidget* makeLines() const {
        auto* lines = new Modest<QPlainTextEdit>;
        // Otherwise Tab would write a tab character, and the keyboard could not leave the field
        // with it.
        lines->setTabChangesFocus(true);
        return tells(lines, &QPlainTextEdit::textChanged, CVNotice::changed);
    }

    QWidget* makeBar() const {
        auto* bar = new QScrollBar(m_control.kind == CVControlKind::barDown ? Qt::Vertical : Qt::Horizontal);
        // A scroll bar takes no focus by itself, and cvSettlePlaces() would leave it out of the
        // tab order.
        bar->setFocusPolicy(Qt::StrongFocus);
        bar->setInvertedControls(m_control.kind == CVControlKind::barDown); // the arrow keys move it their own way
        return tells(bar, &QScrollBar::valueChanged, CVNotice::changed);
    }

    QWidget* makeArrows() const {
        auto* arrows = new QWidget;
        auto* column = new QVBoxLayout(arrows);
        column->setContentsMargins({});
        column->setSpacing(0);
        // Both buttons report the same id and notice; the property "value" of the widget around
        // them tells the direction, 1 for up and -1 for down.
        for (const int step : {1, -1}) {
            auto* button = new QToolButton;
            button->setArrowType(step > 0 ? Qt::UpArrow : Qt::DownArrow);
            button->setAccessibleName(step > 0 ? QStringLiteral("Up") : QStringLiteral("Down"));
            button->setAutoRepeat(true);
            button->setFocusPolicy(Qt::NoFocus);
            button->setFixedSize(arrows->fontMetrics().height(), arrows->fontMetrics().height() * 3 / 4);
            // Must be connected before tells(): Qt calls slots in the order of their connection,
            // so the step is already set when the listener hears of the click.
            QObject::connect(button, &QToolButton::clicked, arrows,
                             [arrows, step] { arrows->setProperty("value", step); });
            column->addWidget(tells(button, &QToolButton::clicked, CVNotice::clicked));
        }
        return arrows;
    }

    QWidget* makeList() const {
        auto* list = new Modest<QListWidget>;
        if (m_control.kind == CVControlKind::gallery) {
            list->setViewMode(QListView::IconMode);
            list->setMovement(QListView::Static);
            list->setResizeMode(QListView::Adjust);
            list->setWordWrap(true);
            const QFontMetrics text = list->fontMetrics();
            // With characters 7 wide and a text height of 15, a cell is 70 by 85.
            list->setGridSize({10 * text.averageCharWidth(), 3 * text.height() + 40}); // an icon and three lines
        }
        // A click on another row sends both notices, one on the current row only picked, and
        // moving by keys only selected.
        tells(list, &QListWidget::itemClicked, CVNotice::picked);
        return tells(list, &QListWidget::currentRowChanged, CVNotice::selected);
    }

    QWidget* makeDropList() const {
        auto* list = new QComboBox;
        list->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        if (m_control.kind == CVControlKind::editableList) {
            list->setEditable(true);
            // What is typed stays out of the list when Enter is pressed. The line edit below
            // exists only once the list is editable.
            list->setInsertPolicy(QComboBox::NoInsert);
            tells(list->lineEdit(), &QLineEdit::textEdited, CVNotice::changed);
        }
        cvSpeakChoice(*list);
        return tells(list, &QComboBox::activated, CVNotice::selected);
    }

    const CVControl& m_control;
    const CVControlListener& m_listener;
};

// Asks the accessibility interface, so a name that Qt derives from a label or a text counts as
// well as one that was set.
QString spokenName(QWidget& widget) {
    return QAccessible::queryAccessibleInterface(&widget)->text(QAccessible::Name);
}

void putIntoCell(QGridLayout& grid, QWidget& widget, const CVControl& control) {
    const CVCell& cell = control.cell;
    grid.addWidget(&widget, cell.row, cell.column, cell.rows, cell.columns);
    const QFontMetrics font = widget.fontMetrics();
    // A least size of the widget itself would take the place of what its text or its own controls need.
    if (control.width > 0 && cell.columns == 1) {
        // Width is counted in characters: 20 of them, 7 pixels each, ask for 140 pixels, and the
        // stretch shares spare room among the columns in the same proportion. The last control
        // with a width sets both for its column.
        grid.setColumnMinimumWidth(cell.column, control.width * font.averageCharWidth());
        grid.setColumnStretch(cell.column, control.width);
    } else if (control.width > 0) {
        // Across several columns no single one can take the width, so the widget does. A minimum
        // that is set replaces Qt's hint, hence the larger of the two.
        widget.setMinimumWidth(std::max(control.width * font.averageCharWidth(), widget.minimumSizeHint().width()));
    }
    if (control.height > 0) {
        // Height is counted in lines, and each row but the last is taken as one of them. A control
        // of 8 lines over 3 rows leaves 8 - 3 + 1 = 6 for the last, which also takes the spare
        // room.
        const int last = cell.row + cell.rows - 1;
        grid.setRowMinimumHeight(last, (control.height - cell.rows + 1) * font.lineSpacing());
        grid.setRowStretch(last, control.height);
    }
}

} // namespace

std::map<int, QWidget*> cvMakeControls(QWidget& frame, std::span<const CVControl> table,
                                       const CVControlListener& listener) {
    auto* whole = new QVBoxLayout(&frame);
    auto* foot = new QHBoxLayout;
    // Grids by the id of what they lie in, 0 being the frame itself. at() below throws when a
    // control names a group or panel that hasn't come yet.
    std::map<int, QGridLayout*> grids{{0, new QGridLayout}};
    whole->addLayout(grids[0], 1);
    whole->addLayout(foot);
    foot->addStretch();

    std::map<int, QWidget*> widgets;
    QLabel* lastLabel = nullptr;
    for (const CVControl& control : table) {
        QWidget* widget = Maker(control, listener).make();
        widget->setObjectName(QString::number(control.id));
        // Here and below the order of the enumerators in CVControlKind decides, so a new kind has
        // to be put in at the right place.
        if (control.kind > CVControlKind::checkBox) // without a text of its own
            widget->setAccessibleName(cvQtText(control.text));
        if (control.cell.row < 0)
            foot->addWidget(widget);
        else
            putIntoCell(*grids.at(control.inside), *widget, control);
        if (control.kind == CVControlKind::group || control.kind == CVControlKind::panel)
            grids[control.id] = new QGridLayout(widget);
        if (control.kind == CVControlKind::panel)
            grids[control.id]->setContentsMargins({});
        if (lastLabel && control.kind > CVControlKind::panel) {
            lastLabel->setBuddy(widget);
            // The sign that marks the shortcut letter would be read out: "&Name" becomes "Name".
            // text() gives a copy, so the label keeps its own.
            if (spokenName(*widget).isEmpty()) // Qt forgets the label of a list
                widget->setAccessibleName(lastLabel->text().remove(u'&'));
        }
        // A label serves only the very next entry; any other kind between them breaks the tie.
        lastLabel = control.kind == CVControlKind::label ? static_cast<QLabel*>(widget) : nullptr;
        if (control.id != kNoId)
            widgets[control.id] = widget;
    }
    return widgets;
}

// To be called when the windows are in their places, with the map that cvMakeControls() made from
// the same table: at() throws on an id it lacks.
void cvSettlePlaces(std::span<const CVControl> table, const std::map<int, QWidget*>& widgets) {
    QWidget* last = nullptr;
    for (const CVControl& control : table) {
        QWidget* widget = control.id == kNoId ? nullptr : widgets.at(control.id);
        if (widget && control.kind == CVControlKind::place) {
            // From here on widget is the window inside, or null for an empty place, which is then
            // skipped. The window takes over the spoken name, since the focus goes to it and not
            // to the place.
            QWidget* place = std::exchange(widget, windowIn(*widget));
            if (widget) {
                widget->setGeometry(place->rect());
                widget->setAccessibleName(spokenName(*place));
            }
        }
        // Whatever Tab can't reach, such as a label, is passed over without breaking the chain:
        // last stays at the control before it.
        if (!widget || !(widget->focusPolicy() & Qt::TabFocus))
            continue;
        if (last)
            QWidget::setTabOrder(last, widget);
        last = widget;
    }
}
