// Questions to the services of a desktop, which need not be there.
#pragma once

#include <QtCore/QVariant>
#include <QtDBus/QDBusConnection>

// Where an object of a service is, and the interface that is meant.
struct CVBusObject {
    const char *service, *path, *interface;
};

// The bus of the user's session, or one that is not connected; never starts a bus.
QDBusConnection cvSessionBus();
// Nothing from a service that does not run, refuses, or takes longer than a user would.
QVariant cvAskService(const QDBusConnection& bus, const CVBusObject& object, const char* method,
                      const QVariantList& arguments = {});
// A value out of the variants that services put around it.
QVariant cvUnpacked(QVariant value);
