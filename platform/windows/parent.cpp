/*
 * Wraps either a widget or the number of an X11 window as a place for others to stand in. Size,
 * placing and the walk through parents work for widgets, while X11 windows are merely compared by
 * number.
 */
#include "platform/windows/parent.h"

#include "platform/windows/x11.h"

#include <QApplication>
#include <QPointer>
#include <QWidget>

// Copies of a parent share this, and the pointer turns null when the widget is deleted.
struct CVParent::Watched {
    QPointer<QWidget> widget;
};

CVParent CVParent::ofWidget(QWidget* widget) {
    CVParent parent;
    parent.m_widget = std::make_shared<Watched>(Watched{widget});
    return parent;
}

CVParent CVParent::ofX11Window(std::uintptr_t id) {
    CVParent parent;
    parent.m_x11Window = cvX11IsWindow(id) ? id : 0;
    return parent;
}

QWidget* CVParent::widget() const {
    return m_widget ? m_widget->widget.data() : nullptr;
}

CVParent CVParent::withFocus() {
    return ofWidget(QApplication::focusWidget());
}

int CVParent::depthOf(const CVParent& inner) const {
    if (m_x11Window != 0)
        return m_x11Window == inner.m_x11Window ? 0 : -1;
    int depth = 0;
    // Climbs from the inner widget: its grandparent gives 2. An empty inner parent ends the loop
    // at once, with -1.
    for (const QWidget* at = inner.widget(); at; at = at->parentWidget(), ++depth)
        if (at == widget())
            return depth;
    return -1;
}

CVSize CVParent::size() const {
    return widget() ? CVSize{widget()->width(), widget()->height()} : CVSize();
}

void CVParent::place(const CVRect& rect) const {
    if (widget())
        widget()->setGeometry(rect.left, rect.top, rect.width(), rect.height());
}
