/*
 * Services on the bus are asked with short blocking calls, and only when they are already
 * registered there. An invalid QVariant stands for every kind of failure, and cvUnpacked() passes
 * it through unchanged.
 */
#include "platform/desktop_bus.h"

#include <QtDBus/QDBusConnectionInterface>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusVariant>

QDBusConnection cvSessionBus() {
    return qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS") ? QDBusConnection::sessionBus()
                                                                 : QDBusConnection(QString());
}

QVariant cvAskService(const QDBusConnection& bus, const CVBusObject& object, const char* method,
                      const QVariantList& arguments) {
    constexpr int kPatience = 200; // milliseconds
    const QString service = QLatin1String(object.service);
    // The order counts: interface() is null on a bus that is not connected.
    if (!bus.isConnected() || !bus.interface()->isServiceRegistered(service))
        return {};
    QDBusMessage question = QDBusMessage::createMethodCall(service, QLatin1String(object.path),
                                                           QLatin1String(object.interface), QLatin1String(method));
    question.setArguments(arguments);
    const QDBusMessage answer = bus.call(question, QDBus::Block, kPatience);
    // Only the first value of a reply is handed on. An error, a timeout among them, and a reply
    // without values both give an invalid variant.
    return answer.type() == QDBusMessage::ReplyMessage ? answer.arguments().value(0) : QVariant();
}

QVariant cvUnpacked(QVariant value) {
    // Variants may lie several deep, so this goes on until something else comes out.
    while (value.metaType() == QMetaType::fromType<QDBusVariant>())
        value = value.value<QDBusVariant>().variant();
    return value;
}
