// A window in which others can stand: a widget of the host, of a dialog or of a report, or a window of an X11 host.
#pragma once

#include "platform/draw/geometry.h"

#include <cstdint>
#include <memory>

class QWidget;

class CVParent {
public:
    CVParent() = default; // none
    static CVParent ofWidget(QWidget*);
    // None unless the application runs on X11 and that window exists.
    static CVParent ofX11Window(std::uintptr_t id);

    static CVParent withFocus(); // of the widgets

    // False too once the widget is gone.
    explicit operator bool() const { return widget() || m_x11Window != 0; }

    // How many windows lie between this one and another inside it: 0 for itself, -1 for one that is elsewhere.
    int depthOf(const CVParent& inner) const;
    // Of a widget; others have no size and stay where they are.
    CVSize size() const;
    void place(const CVRect& rect) const;

    // For the platform itself
    QWidget* widget() const;
    std::uintptr_t x11Window() const { return m_x11Window; }

private:
    struct Watched;
    std::shared_ptr<const Watched> m_widget;
    std::uintptr_t m_x11Window = 0;
};
