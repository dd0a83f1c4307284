/*
 * Services on the bus are asked with calls that block, but only briefly. One that stays silent is
 * then left alone for a while, remembered by name in a static map. Each failure comes back as an
 * invalid QVariant, so callers can go straight on to a default.
 */
#include "platform/desktop/desktop_bus.h"

#include <QtCore/QDeadlineTimer>
#include <QtDBus/QDBusError>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusVariant>

#include <map>

QDBusConnection cvSessionBus() {
    // A connection without a name is never connected, and cvAskService() gives up on it at once.
    return qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS") ? QDBusConnection::sessionBus()
                                                                 : QDBusConnection(QString());
}

QVariant cvAskService(const QDBusConnection& bus, const CVBusObject& object, const char* method,
                      const QVariantList& arguments) {
    constexpr int kPatience = 200; // milliseconds
    constexpr std::chrono::seconds kRest(10);
    static std::map<QString, QDeadlineTimer> hangingServices;
    const QString service = QLatin1String(object.service);
    // A new entry of 0 ms has already expired, so a service is asked at once the first time. The
    // reference stays good, as a std::map doesn't move its entries.
    QDeadlineTimer& rest = hangingServices.try_emplace(service, 0).first->second;
    if (!rest.hasExpired() || !bus.isConnected())
        return {};
    QDBusMessage question = QDBusMessage::createMethodCall(service, QLatin1String(object.path),
                                                           QLatin1String(object.interface), QLatin1String(method));
    question.setArguments(arguments);
    question.setAutoStartService(false);
    const QDBusMessage answer = bus.call(question, QDBus::Block, kPatience);
    // Only silence starts the rest. A refusal comes quickly, so that service is asked again next
    // time; a silent one costs 200 ms once, and calls in the following 10 seconds return at once.
    if (const QDBusError error(answer); error.type() == QDBusError::NoReply || error.type() == QDBusError::Timeout)
        rest = QDeadlineTimer(kRest); // else every key that leaves an item would wait for it
    return answer.type() == QDBusMessage::ReplyMessage ? answer.arguments().value(0) : QVariant();
}

QVariant cvUnpacked(QVariant value) {
    while (value.metaType() == QMetaType::fromType<QDBusVariant>())
        value = value.value<QDBusVariant>().variant();
    return value;
}
