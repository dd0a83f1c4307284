/*
 * Builds the slots of both interfaces once, on the first call, and lends out that same vector; the
 * nested function gives each included list its own `self`.
 */
#include "tests/rf/slots/slots.h"

const std::vector<Slot>& adapterSlots() {
    static const std::vector<Slot> all = [] {
        std::vector<Slot> slots = [self = CreateSemanticFunctions()]() -> std::vector<Slot> {
            return {
#include "include/rowframe/slots/ICV_RF_SemanticFunctions.inc"
            };
        }();
        ICV_RF_ExternalFunctions* self = CreateExternalFunctions();
        slots.insert(slots.end(), {
#include "include/rowframe/slots/ICV_RF_ExternalFunctions.inc"
                                  });
        return slots;
    }();
    return all;
}
