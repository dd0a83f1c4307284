/*
 * Shows the wait cursor while an object lives; Qt stacks these cursors, so objects may be nested.
 */
#include "platform/wait_cursor.h"

#include "platform/application.h"

#include <QCursor>
#include <QGuiApplication>

CVWaitCursor::CVWaitCursor() {
    // The cursor needs an application object.
    cvEnsureApplication();
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
}

CVWaitCursor::~CVWaitCursor() {
    QGuiApplication::restoreOverrideCursor();
}
