// Whole programs as users start them, and what each of them takes.
#pragma once

#include "platform/process/module.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <fcntl.h>
#include <spawn.h>
#include <stdexcept>
#include <string>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

struct Used {
    double seconds = 1e9; // of the processor
    double clock = 1e9;   // until it was done
    double megabytes = 0; // at most
};

inline double processorSeconds(const rusage& used) {
    const auto secondsOf = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    return secondsOf(used.ru_utime) + secondsOf(used.ru_stime);
}

inline Used usedBy(std::vector<std::string> words, const std::string& output = "/dev/null") {
    std::vector<char*> pointers;
    for (std::string& word : words)
        pointers.push_back(word.data());
    pointers.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, 1, output.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    const auto start = std::chrono::steady_clock::now();
    pid_t process = 0;
    int status = 0;
    rusage used = {};
    const bool isStarted = posix_spawnp(&process, words[0].c_str(), &files, nullptr, pointers.data(), environ) == 0;
    posix_spawn_file_actions_destroy(&files);
    if (!isStarted || wait4(process, &status, 0, &used) != process || status != 0)
        throw std::runtime_error(words[0] + " failed");
    return {processorSeconds(used), std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(),
            double(used.ru_maxrss) / 1024};
}

// The best of each, by one of these measures. They run in turn, so that whatever else the machine does slows both.
template <typename Ours, typename Theirs>
std::pair<Used, Used> bestOf(benchmark::State& state, double Used::*measure, Ours ours, Theirs theirs) {
    Used best, bestOfOther;
    const auto takeBetter = [&](Used& best, const Used& used) { best = used.*measure < best.*measure ? used : best; };
    for (auto _ : state) {
        takeBetter(best, ours());
        takeBetter(bestOfOther, theirs());
    }
    return {best, bestOfOther};
}

// Our own, with these arguments.
inline std::vector<std::string> program(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), cvFileBesideLibrary("rowframe"));
    return arguments;
}
