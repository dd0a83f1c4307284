// The driver module, cvDBDriver.so: it makes every connection of its road, and says which rules hold on it.
#pragma once

#include "runtime/database/transaction.h"
#include "runtime/database/waiting.h"

namespace DBDriver {

class IDBDriver {
public:
    virtual ~IDBDriver() = default;

    // First of all: its statements end when the library's threads have given up.
    virtual void waitLike(ShrDbWaiting::Place library) { ShrDbWaiting::place = library; }
    virtual ShrDbRules rules() const = 0;
    // Nothing when the database cannot be opened; the transaction's status and error text say why.
    virtual std::shared_ptr<ShrDbConnection> Connect(CVTransaction&) = 0;
    // The primary key, or else the columns of all unique indexes.
    virtual std::vector<std::u16string> keyColumns(ShrDbConnection&, std::u16string_view owner,
                                                   std::u16string_view table) = 0;
};

} // namespace DBDriver

// The module's one export. Null for a DBMS that it does not know.
extern "C" __attribute__((visibility("default"))) DBDriver::IDBDriver* CreateDBDriver(const char16_t* dbms,
                                                                                      const char16_t* dbParm);
