/*
 * Loads the name of a code from a run of messages, finds a code by trying the names in turn, and
 * places the legend by such a name.
 */
#include "rf/graph/model/graph_names.h"

#include "rf/graph/model/graph.h"

std::u16string BGREnumeration::nameOf(int code) const {
    // With first 1, code 3 loads names + 2.
    return check(code) == kUnknownCode ? u"" : rfLoadMessage(names + (code - first));
}

int BGREnumeration::codeOf(std::u16string_view name) const {
    for (int code = first; code <= last; code++)
        if (nameOf(code) == name)
            return code;
    return kUnknownCode;
}

int BGRGRAPH::SetLegendByName(std::u16string_view name) {
    const int place = kLegendPlaceNames.codeOf(name);
    if (place == kUnknownCode)
        return zivRefuse(u"Legends have no such place.");
    legend.position = BGRLegendPlace(place);
    markChanged();
    return kGraphDone;
}
