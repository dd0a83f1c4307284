// What the charts of a document show has one colour in all of them, whatever group or nested report they stand in: a
// series, or the slice of a pie. What the same expression names takes turns in one palette.
#pragma once

#include "rf/graph/model/graph_colors.h"

#include <map>
#include <string>
#include <unordered_map>

class BGRGRAPH;

// Among the states of the outermost report.
class RFDocumentColors {
public:
    bool areCalm = false; // see BGRPalette

    bool knows(const std::u16string& expression) const { return m_known.contains(expression); }
    void forget() { m_known.clear(); }

    // What is new takes the next colours, in the order of the chart.
    void give(BGRGRAPH&, const std::u16string& expression);

    // Keeps the colours that a host gave a chart when it heard of it. Charts that follow in its place get them, too, as
    // the host does not hear of those.
    void learn(const BGRGRAPH&, const std::u16string& expression, const std::vector<uint32_t>& shownBefore);
    void giveThoseOfHost(BGRGRAPH&, const std::u16string& expression);
    static std::vector<uint32_t> shownBy(const BGRGRAPH&);

private:
    struct Thing {
        int turn = 0; // in the palette
        std::optional<QMCPPDRAWCONTEXT> ofHost;
    };
    using Things = std::unordered_map<std::u16string, Thing>; // by name
    std::map<std::u16string, Things> m_known;                 // by expression
};
