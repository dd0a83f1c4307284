/*
 * Chooses the SQL dialect of a database from its product or driver name, and finds column types in
 * the lists of a dialect. Each search runs from the front and takes the first match, so the order
 * of the entries decides where two would fit. The results refer to the constant tables themselves
 * and are not copies.
 */
#include "runtime/database/dialects/databases/mariadb.h"
#include "runtime/database/dialects/databases/others.h"
#include "runtime/database/dialects/databases/postgres.h"
#include "runtime/database/dialects/databases/sqlite.h"

#include "runtime/text/text.h"

#include <algorithm>

namespace {

using namespace ShrDatabases;

// The first one that fits counts, and the last one fits all.
constexpr ShrSqlDialect kDialects[] = {kSqlite, kPostgres, kMySql, kMariaDb, kSqlServer, kOracle, kUnknown};
static_assert(std::ranges::none_of(kDialects, [](const ShrSqlDialect& dialect) { return dialect.types.empty(); }),
              "A database lists the types of its columns.");

} // namespace

const ShrSqlDialect& ShrSqlDialectOf(std::u16string_view product) {
    return *std::ranges::find_if(kDialects,
                                 [&](const ShrSqlDialect& dialect) { return product.starts_with(dialect.product); });
}

const ShrSqlDialect& ShrSqlDialectOfDriver(std::u16string_view driver) {
    // The names are looked for in lower case, so driverNames has to be written that way. A driver
    // that matches none gets kUnknown.
    const std::u16string name = ShrLower(driver);
    const auto isMeant = [&](const ShrSqlDialect& dialect) {
        return std::ranges::any_of(dialect.driverNames,
                                   [&](std::u16string_view word) { return name.find(word) != name.npos; });
    };
    const auto found = std::ranges::find_if(kDialects, isMeant);
    return found == std::end(kDialects) ? kUnknown : *found;
}

const ShrDbColumnType* ShrDbFindColumnType(std::u16string_view product, std::u16string_view name) {
    const std::span<const ShrDbColumnType> types = ShrSqlDialectOf(product).types;
    const auto found = std::ranges::find(types, name, &ShrDbColumnType::name);
    return found == types.end() ? nullptr : &*found;
}

// The first entry whose name occurs anywhere in the declaration wins. The search result is used
// without a test, so kSqliteTypes needs an entry that matches all words.
const ShrDbColumnType& ShrSqliteColumnType(std::u16string_view declaration) {
    const std::u16string words = ShrUpper(declaration);
    return words.empty() ? kSqliteUndeclared : *std::ranges::find_if(kSqliteTypes, [&](const ShrDbColumnType& type) {
        return words.find(type.name) != words.npos;
    });
}
