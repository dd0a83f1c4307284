/*
 * Qt keeps override cursors on a stack, so each object takes off the one it put on.
 */
#include "platform/desktop/wait_cursor.h"

#include "platform/desktop/application.h"

#include <QCursor>
#include <QGuiApplication>

CVWaitCursor::CVWaitCursor() {
    cvEnsureApplication();
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
}

CVWaitCursor::~CVWaitCursor() {
    QGuiApplication::restoreOverrideCursor();
}
