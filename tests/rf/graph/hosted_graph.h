// A chart as a host holds it.
#pragma once

#include "include/rowframe/graph.h"
#include "tests/rf/graph/charted_report.h"

class HostedGraph {
public:
    explicit HostedGraph(RFGraph graph = ZIV_CreateGraph(nullptr, nullptr, 0, 400, 300)) : m_graph(graph) {}
    HostedGraph(const HostedGraph&) = delete;
    ~HostedGraph() { ZIV_DestroyGraph(m_graph); }

    operator RFGraph() const { return m_graph; }
    BGRGRAPH& chart() const { return *zivFindGraph(std::bit_cast<BGRHandle>(m_graph)); }
    std::string table() const { return tableOf(chart()); }

private:
    RFGraph m_graph;
};

// What a getter writes; its answer instead when that is not 0.
template <typename Answer, typename Getter, typename... Arguments>
int64_t got(Getter getter, Arguments... arguments) {
    Answer answer = {};
    const int32_t result = getter(arguments..., &answer);
    return result == 0 ? int64_t(answer) : result;
}
