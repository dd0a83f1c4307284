// Imports a JSON document: checks it, finds its kind, adds the rows and notifies everything that shows them.
#pragma once

#include "rf/json/row_loader.h"

#include <memory>

struct RFJsonParserRelease {
    void operator()(JsonParser* parser) const { parser->Release(); }
};
using RFJsonParser = std::unique_ptr<JsonParser, RFJsonParserRelease>;
// Each import has its own: an event may start another one. Null without the module.
RFJsonParser rfLoadJsonParser();

struct RFJsonImportRequest {
    enum class Way {
        byPosition, // or by meta index, when the document says so
        byName,
        oneRow // a flat object, by name; the result is its row
    };
    Way way;
    const char16_t* text;
    int buffer = -1; // not given
    RFJsonRowRange rows = {};
    RFJsonColumnRange columns = {};
    int before = 0; // where the one row is inserted; 0: at the end
};

// Returns the number of rows added, or one of the codes of include/rowframe/engine.h. Throws when the host destroyed
// the report in an event.
int rfJsonImport(RFRowframe&, const RFJsonImportRequest&, RFJsonErrorList&);
