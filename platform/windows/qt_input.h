// The toolkit's keys, clicks and pointers in our terms. For the platform itself.
#pragma once

#include "platform/windows/input.h"

#include <QKeyEvent>
#include <QMouseEvent>

#include <optional>

CVHeldKeys cvHeldKeys(Qt::KeyboardModifiers);
std::optional<CVKeyStroke> cvKeyStroke(const QKeyEvent&); // nothing for Shift and its like
// Gives the key to the owner, which may be gone afterwards. True when it has taken it.
bool cvPressKey(CVInputOwner&, const QKeyEvent&);
int cvToQt(CVKey); // 0 for one that does not steer
Qt::KeyboardModifiers cvToQt(CVHeldKeys);
// The origin is the corner of the picture, seen from the widget that got the event. Nothing for other events.
std::optional<CVMouseEvent> cvMouseEvent(const QEvent&, QPoint origin);
Qt::CursorShape cvToQt(CVPointerShape);

// Sends the key on when its receiver has just handed the focus to another widget. False when it has not.
bool cvFollowFocus(const QWidget& receiver, const QWidget* focusBefore, QEvent& key);
