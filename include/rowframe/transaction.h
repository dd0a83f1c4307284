/* A connection to a database that the host owns. Reports that are given it with rfSetTrans share it, and leave it to
 * the host to commit what they wrote.
 *
 * Threads may share it, too. One at a time works with it, for a whole retrieve or update, and the others wait;
 * rfDBCancel ends their waiting as well. Who would wait for a thread that is in an event of its host is refused after a
 * second. A commit or rollback means what all of them wrote, so reports that save want transactions of their own. Free
 * it when no thread works with its reports any more. */
#ifndef ROWFRAME_TRANSACTION_H
#define ROWFRAME_TRANSACTION_H

#include "../rowframe.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct RFTransaction RFTransaction;

/* The texts of rfSetDBvendor and its kin. Null is an empty text. */
typedef struct RFLogin {
    const char16_t* vendor;
    const char16_t* database;
    const char16_t* server;
    const char16_t* log_id;
    const char16_t* log_password;
    const char16_t* user_id;
    const char16_t* database_password;
    const char16_t* parameters;
} RFLogin;

/* One that is not connected yet; the host's until rfFreeTransaction. Null without a login. */
RF_API RFTransaction* rfCreateTransaction(const RFLogin* login);
/* Rolls back what was not committed. Reports that used it log in by themselves again. 1, or 0 when there is none. */
RF_API int32_t rfFreeTransaction(RFTransaction* transaction);

/* These give 0, RF_FAILED when the database refuses, or RF_UNKNOWN. Work begins with the first change. A commit answers
 * 0 only when all work since the last one is in the database; what it refuses is gone. After a failure that has cost
 * more than its own call, all others fail with RF_FAILURE_LOST until you have rolled back; rows that kept their status
 * (RFM_UPDATE) can be saved again after that.
 *
 * Connect does nothing while there is a connection, and makes a new one when the old one is dead. What was not
 * committed is lost then. */
RF_API int32_t rfTransactionConnect(RFTransaction* transaction);
RF_API int32_t rfTransactionExecute(RFTransaction* transaction, const char16_t* statement);
RF_API int32_t rfTransactionCommit(RFTransaction* transaction);
RF_API int32_t rfTransactionRollback(RFTransaction* transaction);
/* From another thread: ends whatever runs there, those four as well as the work of reports that use the transaction,
 * which rfDBCancel ends for one of them. 1, or -3 when nothing runs; a commit or rollback that has begun is not ended.
 * A statement that was done by then is taken back with all that was not committed. */
RF_API int32_t rfTransactionCancel(RFTransaction* transaction);
/* Why the database refused last. The text stays the transaction's, until its next use by any thread: where several
 * share it, ask rfGetFailure. */
RF_API const char16_t* rfTransactionError(RFTransaction* transaction);

/* 1 when the report reaches its database through the driver module (docs/connecting.md), else 0. */
RF_API int32_t rfIsNewDriver(RFInstance* instance);

#ifdef __cplusplus
}
#endif
#endif
