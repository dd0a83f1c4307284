// What a table definition says about its database: where rows come from, which values the retrieve needs, and how
// changes go back. The table statement fills it; retrieving and updating work from it.
#pragma once

#include "rf/data/classic/web_service_clause.h"
#include "rf/engine/expr/property.h"
#include "runtime/database/transaction.h"

#include <optional>
#include <string>
#include <vector>

enum class RFTableKind : uint8_t { noSource = 1, select = 2, procedure = 3, unbound = 4, webService = 5 };

// An argument that the retrieve text refers to as ":name".
struct RFRetrieveArgument {
    std::u16string name;
    std::u16string extraText; // kept and written back
    RFValueType type = RFValueType::string;
    bool isArray = false;
};

struct RFArgumentRef {
    std::u16string name; // ":name", as written
    int argument = 0;    // index of the argument
};

enum class RFUpdateMethodKind : int16_t { statement = 0, procedure = 1, webService = 3 };

struct RFMethodArgument {
    enum class Kind : uint8_t { none = 0, column = 1, compute = 2, expression = 3, unused = 6 };
    enum class Direction : uint8_t { in = 1, out = 2, inOut = 3 };

    Kind kind = Kind::none;
    Direction direction = Direction::in;
    bool isOriginal = false; // the value as retrieved, not the present one
    int column = 0;          // 0: none of that name
    std::u16string source;   // name of the column or computed field
    std::u16string name;     // of the method's parameter
    RFProperty expression;
};

// What takes the place of a generated DELETE, INSERT or UPDATE.
struct RFUpdateMethod {
    RFUpdateMethodKind kind = RFUpdateMethodKind::statement;
    std::u16string procedure;
    RFWebServiceDef webService;
    std::vector<RFMethodArgument> arguments;
};

enum class RFUpdateWhere : int16_t { key = 0, keyAndUpdatable = 1, keyAndModified = 2 };

struct RFDataSource {
    // Stands in the retrieve text where an argument was referred to.
    static constexpr char16_t kArgumentMarker = u'\x01';

    RFTableKind kind = RFTableKind::noSource;
    std::u16string retrieveText;             // a select, a painted select or a procedure call
    std::vector<RFArgumentRef> argumentRefs; // one for each marker, in order
    std::vector<RFRetrieveArgument> arguments;
    RFWebServiceDef webService;
    bool retrieveAsNeeded = false;

    // Updates
    std::u16string updateTable; // empty: the table is not updatable, unless there are methods
    RFUpdateWhere updateWhere = RFUpdateWhere::key;
    bool updateKeyInPlace = false;
    std::vector<int> keyColumns;
    std::optional<RFUpdateMethod> deleteMethod, insertMethod, updateMethod;

    // Connection: the host's transaction, or texts to open one with.
    CVTransaction* transaction = nullptr;
    ShrDbLogin login;
    int32_t errorCode = 0; // of the last database error
    std::u16string errorText;
};
