/*
 * Work is run later from Qt's event loop, each time with a CVOwnerCall alive around it. A CVTimer
 * makes its QTimer at the first start and uses it again for later ones.
 */
#include "platform/desktop/timer.h"

#include "platform/windows/owner_call.h"

#include <QCoreApplication>
#include <QTimer>

void cvPost(std::function<void()> work) {
    // Without an application the work is dropped.
    if (QCoreApplication* application = QCoreApplication::instance())
        QMetaObject::invokeMethod(
            application,
            [work = std::move(work)] {
                const CVOwnerCall call;
                work();
            },
            Qt::QueuedConnection);
}

CVTimer::~CVTimer() {
    if (!m_timer)
        return;
    // Disconnected first, so that no timeout can call the work any more. The work itself may be
    // what destroys this object, while the QTimer is still sending its signal.
    m_timer->disconnect();
    cvRetire(m_timer);
}

void CVTimer::start(std::chrono::milliseconds interval, bool isOnce) {
    if (!m_timer) {
        m_timer = new QTimer;
        // The connection has its own copy, since m_work goes when the work destroys its CVTimer.
        QObject::connect(m_timer, &QTimer::timeout, [work = m_work] {
            const CVOwnerCall call;
            work();
        });
    }
    m_timer->setSingleShot(isOnce);
    m_timer->start(interval);
}

void CVTimer::stop() {
    if (m_timer)
        m_timer->stop();
}

bool CVTimer::isRunning() const {
    return m_timer && m_timer->isActive();
}
