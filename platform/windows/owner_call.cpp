/*
 * Counts the nested owner calls of each thread, and puts off deleting the objects retired during
 * them until the outermost call ends.
 */
#include "platform/windows/owner_call.h"

#include <QPointer>
#include <QThread>

#include <utility>
#include <vector>

namespace {
thread_local int depth = 0;
// Weak pointers: a retired object may be deleted by its parent before its turn comes.
thread_local std::vector<QPointer<QObject>> retired;
} // namespace

CVOwnerCall::CVOwnerCall() {
    ++depth;
}

CVOwnerCall::~CVOwnerCall() {
    m_call.letGo(); // its widgets are retired like the others
    if (--depth > 0)
        return;
    for (const QPointer<QObject>& object : std::exchange(retired, {}))
        if (object)
            object->deleteLater();
}

void cvRetire(QObject* object) {
    // An object of another thread is left to that thread's event loop.
    if (QThread::currentThread() != object->thread())
        object->deleteLater();
    else if (depth > 0)
        retired.emplace_back(object);
    else
        delete object;
}
