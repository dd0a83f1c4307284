/*
 * Maps handle numbers to shared charts behind one mutex. Registering counts up and stores the
 * chart under the new number. Finding hands out a shared pointer, which keeps the chart alive even
 * if its entry is erased meanwhile.
 */
#include "rf/graph/model/graph_handles.h"

#include "rf/graph/model/graph.h"

#include <mutex>
#include <unordered_map>

namespace {

struct Graphs {
    std::mutex mutex;
    std::unordered_map<BGRHandle, std::shared_ptr<BGRGRAPH>> byHandle;
    uintptr_t last = 0;
};

Graphs& graphs() {
    // Never destroyed: charts that nobody freed cannot go once the program has ended.
    static Graphs& theGraphs = *new Graphs;
    return theGraphs;
}

} // namespace

BGRHandle zivRegisterGraph(std::shared_ptr<BGRGRAPH> graph) {
    std::lock_guard lock(graphs().mutex);
    // Counting begins at 1, so no chart gets the handle none.
    const auto handle = BGRHandle(++graphs().last);
    graphs().byHandle[handle] = std::move(graph);
    return handle;
}

std::shared_ptr<BGRGRAPH> zivFindGraph(BGRHandle handle) {
    std::lock_guard lock(graphs().mutex);
    const auto found = graphs().byHandle.find(handle);
    return found == graphs().byHandle.end() ? nullptr : found->second;
}

bool zivDestroyGraph(BGRHandle handle) {
    const std::shared_ptr<BGRGRAPH> graph = zivFindGraph(handle); // destroyed after the lock is released
    if (graph)
        graph->home.instance = nullptr;
    std::lock_guard lock(graphs().mutex);
    // Of two calls with the same handle, only one erases the entry and gives true.
    return graphs().byHandle.erase(handle) > 0;
}

BGRHandle zivLastGraph() {
    std::lock_guard lock(graphs().mutex);
    return BGRHandle(graphs().last);
}
