// Our work beside its yardstick: the bare library doing the same job. Both run in turn, so that whatever else the
// machine does slows both; the best time of each counts.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <limits>

template <typename Work>
double secondsOf(Work& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

template <typename Ours, typename Yardstick>
void compareWithYardstick(benchmark::State& state, Ours ours, Yardstick yardstick) {
    double best = std::numeric_limits<double>::max(), bestYardstick = best;
    for (auto _ : state) {
        best = std::min(best, secondsOf(ours));
        bestYardstick = std::min(bestYardstick, secondsOf(yardstick));
    }
    state.counters["ours_us"] = best * 1e6;
    state.counters["yardstick_us"] = bestYardstick * 1e6;
    state.counters["ratio"] = best / bestYardstick;
}
