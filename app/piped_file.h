// "-o -.pdf" writes for the program that reads what this one prints. The library writes files: this one lies in a
// folder of its own until it is whole.
#pragma once

#include "app/options.h"

#include <filesystem>

class PipedFile {
public:
    explicit PipedFile(Options& options); // names its place in them
    ~PipedFile();
    PipedFile(const PipedFile&) = delete;
    void pass() const;

private:
    std::filesystem::path m_file; // empty without one
};
