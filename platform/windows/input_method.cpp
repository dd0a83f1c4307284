/*
 * Asks the input method daemon over D-Bus which method is active, and tells it to switch. The
 * environment decides whom to ask: Fcitx is tried first and answers on the session bus, IBus comes
 * second and is reached over a connection of its own. Reading and setting make the same tests in
 * the same order, so a name that was read goes back to the daemon it came from. With neither,
 * reading gives an empty string and setting does nothing.
 */
#include "platform/windows/input_method.h"

#include "platform/desktop/desktop_bus.h"

#include <QtCore/QFile>
#include <QtCore/QStandardPaths>
#include <QtDBus/QDBusArgument>

namespace {

constexpr CVBusObject kFcitx = {"org.fcitx.Fcitx5", "/controller", "org.fcitx.Fcitx.Controller1"};
constexpr CVBusObject kIBus = {"org.freedesktop.IBus", "/org/freedesktop/IBus", "org.freedesktop.IBus"};
// The global engine is read as a property, so the same object is asked through the standard
// interface for properties.
constexpr CVBusObject kIBusProperties = {kIBus.service, kIBus.path, "org.freedesktop.DBus.Properties"};

bool isUsed(const char* name) {
    // A part of the value is enough, since XMODIFIERS holds forms such as @im=fcitx.
    return qgetenv("QT_IM_MODULE").contains(name) || qgetenv("XMODIFIERS").contains(name);
}

// IBus has a bus of its own, and leaves its address in a file for each display.
QString addressOfIBus() {
    if (qEnvironmentVariableIsSet("IBUS_ADDRESS"))
        return qEnvironmentVariable("IBUS_ADDRESS");
    const QString wayland = qEnvironmentVariable("WAYLAND_DISPLAY"), x11 = qEnvironmentVariable("DISPLAY");
    // ":1.0" gives no host and display "1"; "box:0.0" gives host "box" and display "0".
    const QString host = x11.section(u':', 0, 0), display = x11.section(u':', 1).section(u'.', 0, 0);
    // With DISPLAY ":0" the name ends in "-unix-0". A Wayland display goes before it: "wayland-0"
    // gives "-unix-wayland-0".
    const QString name = QString::fromLatin1(QDBusConnection::localMachineId()) + u'-' +
                         (wayland.isEmpty() && !host.isEmpty() ? host : QStringLiteral("unix")) + u'-' +
                         (wayland.isEmpty() ? display : wayland);
    QFile file(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + QStringLiteral("/ibus/bus/") +
               name);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return {};
    constexpr char kKey[] = "IBUS_ADDRESS=";
    // sizeof counts the closing null too, hence the 1 taken off: 14 - 1 = 13 characters are cut
    // from the line.
    for (const QByteArray& line : file.readAll().split('\n'))
        if (line.startsWith(kKey))
            return QString::fromUtf8(line.mid(sizeof kKey - 1));
    return {};
}

QDBusConnection busOfIBus() {
    const QString name = QStringLiteral("rowframe input method");
    // Looks up an earlier connection by its name and opens none. If there is none, the result is
    // simply not connected.
    const QDBusConnection known(name);
    if (known.isConnected())
        return known;
    QDBusConnection::disconnectFromBus(name); // the daemon may have started anew, at another address
    const QString address = addressOfIBus();
    return address.isEmpty() ? known : QDBusConnection::connectToBus(address, name);
}

// An engine is described by its kind, its attachments, its name and more.
QString nameOfEngine(const QVariant& answer) {
    const QVariant engine = cvUnpacked(answer);
    if (!engine.canConvert<QDBusArgument>())
        return {};
    const QDBusArgument fields = engine.value<QDBusArgument>();
    if (fields.currentType() != QDBusArgument::StructureType)
        return {};
    QString kind, name;
    QVariantMap attachments;
    fields.beginStructure();
    // The fields can only be read in their order, so the first two are taken out to reach the
    // name.
    fields >> kind >> attachments >> name;
    fields.endStructure();
    return name;
}

} // namespace

std::u16string cvInputMethod() {
    if (isUsed("fcitx"))
        return cvAskService(cvSessionBus(), kFcitx, "CurrentInputMethod").toString().toStdU16String();
    if (!isUsed("ibus"))
        return {};
    const QVariantList engine{QLatin1String(kIBus.interface), QStringLiteral("GlobalEngine")};
    return nameOfEngine(cvAskService(busOfIBus(), kIBusProperties, "Get", engine)).toStdU16String();
}

void cvActivateInputMethod(std::u16string_view name) {
    const QVariantList wanted{QString::fromUtf16(name.data(), qsizetype(name.size()))};
    if (isUsed("fcitx"))
        cvAskService(cvSessionBus(), kFcitx, "SetCurrentIM", wanted);
    else if (isUsed("ibus"))
        cvAskService(busOfIBus(), kIBus, "SetGlobalEngine", wanted);
}
