// Databases whose drivers list the types of the standard, and the one that nobody has described.
#pragma once

#include "runtime/database/dialects/databases/types.h"

namespace ShrDatabases {

// Fields are named in the order in which ShrSqlDialect declares them, as C++ demands of such a
// list; what is left out keeps its default there. No RETURNING is claimed, so the new key comes
// from @@identity. That belongs to the session and not to one table: a trigger that inserts
// elsewhere changes it.
constexpr Dialect kSqlServer = {.product = u"Microsoft SQL Server",
                                .types = kStandardTypes,
                                .quotes = u"[]",
                                .backslash = Dialect::Backslash::plain,
                                .bytes = Dialect::Bytes::prefix0x,
                                .marksUnicode = true,
                                .calls = Dialect::Calls::execute,
                                .identityQuery = u"select @@identity"};

// releasesSavepoints has to be switched off by hand, as its default is true and Oracle knows no
// RELEASE SAVEPOINT. Names keep the standard double quotes, and procedures the escape syntax.
constexpr Dialect kOracle = {.product = u"Oracle",
                             .types = kStandardTypes,
                             .lock = u"FOR UPDATE",
                             .backslash = Dialect::Backslash::plain,
                             .bytes = Dialect::Bytes::hexToRaw,
                             .hasSavepoints = true,
                             .releasesSavepoints = false};

// Relies on the cautious defaults: backslash stays unknown, so no literal that holds one can be
// written, and neither savepoints nor RETURNING are expected.
constexpr Dialect kUnknown = {.product = u"", .types = kStandardTypes};

} // namespace ShrDatabases
