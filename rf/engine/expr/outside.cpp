/*
 * Decides from the names and host functions a compiled expression refers to whether it reaches
 * beyond the rows; a property without a tree never does.
 */
#include "rf/engine/expr/outside.h"

#include "rf/engine/expr/node.h"

#include <algorithm>

bool rfExprReachesOutside(const RFProperty& property) {
    if (!property || !property->tree)
        return false;
    const RFExprReferences used = rfExprCollectReferences(*property->tree);
    return !used.userFunctions.empty() || std::ranges::any_of(used.functions, [](std::u16string_view name) {
        return name == u"DESCRIBE" || name == u"BITMAP" || name == u"RICHTEXTFILE" || name.starts_with(u"PROFILE");
    });
}
