// Runs a fuzz target without a fuzzer: over its seed files, and over copies of them with a few bytes changed. The
// changes are the same in every run. A file that crashed the target is run alone with:  fuzz_NAME FILE
#include <algorithm>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

namespace {

using Bytes = std::vector<uint8_t>;

Bytes contentOf(const std::filesystem::path& file) {
    std::ifstream stream(file, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(stream), {});
}

const Bytes* currentInput = nullptr;
std::string crashFile;

void saveInput(int signal) {
    if (std::FILE* file = std::fopen(crashFile.c_str(), "wb")) {
        std::fwrite(currentInput->data(), 1, currentInput->size(), file);
        std::fclose(file);
    }
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void run(const Bytes& input) {
    currentInput = &input;
    LLVMFuzzerTestOneInput(input.data(), input.size());
}

// Overwrites, takes out, doubles and mixes in pieces of the other seeds.
Bytes changed(Bytes input, const std::vector<Bytes>& seeds, std::mt19937& random) {
    auto below = [&](size_t limit) { return limit == 0 ? 0 : size_t(random() % limit); };
    for (size_t steps = 1 + below(4); steps > 0; --steps) {
        size_t at = below(input.size()), length = std::min(1 + below(16), input.size() - at);
        const Bytes& other = seeds[below(seeds.size())];
        switch (below(5)) {
        case 0:
            if (at < input.size())
                input[at] = uint8_t(random());
            break;
        case 1:
            input.erase(input.begin() + long(at), input.begin() + long(at + length));
            break;
        case 2: {
            Bytes piece(input.begin() + long(at), input.begin() + long(at + length));
            input.insert(input.begin() + long(at), piece.begin(), piece.end());
            break;
        }
        case 3: {
            size_t from = below(other.size());
            input.insert(input.begin() + long(at), other.begin() + long(from),
                         other.begin() + long(std::min(from + 1 + below(64), other.size())));
            break;
        }
        default:
            input.resize(at);
            break;
        }
    }
    return input;
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2)
        return std::fprintf(stderr, "usage: %s SEED-FOLDER or FILE\n", arguments[0]), 2;
    std::filesystem::path given = arguments[1];
    if (!std::filesystem::is_directory(given))
        return run(contentOf(given)), 0;

    std::vector<std::filesystem::path> files;
    for (auto& entry : std::filesystem::directory_iterator(given))
        files.push_back(entry.path());
    std::ranges::sort(files);
    std::vector<Bytes> seeds;
    for (auto& file : files)
        run(seeds.emplace_back(contentOf(file)));
    if (seeds.empty())
        return std::fprintf(stderr, "no seeds in %s\n", arguments[1]), 1;

    crashFile = std::filesystem::path(arguments[0]).filename().string() + ".input";
    constexpr int kCrashes[] = {SIGABRT, SIGSEGV, SIGFPE, SIGILL, SIGBUS};
    for (int signal : kCrashes)
        std::signal(signal, saveInput);

    std::mt19937 random(20240131);
    const char* wanted = std::getenv("FUZZ_RUNS");
    for (long runs = wanted ? std::atol(wanted) : 2000; runs > 0; --runs)
        run(changed(seeds[random() % seeds.size()], seeds, random));
    // What is found as the program ends, a leak for instance, belongs to no input.
    for (int signal : kCrashes)
        std::signal(signal, SIG_DFL);
}
