// "--import -.csv" reads what another program prints, and "-o -.pdf" writes for one that reads what this one prints.
// The library wants files: these lie in a folder of their own, so that they are whole before anybody reads them.
#pragma once

#include "app/options.h"

#include <filesystem>

class PipedFiles {
public:
    explicit PipedFiles(Options& options); // names their places in them
    ~PipedFiles();
    PipedFiles(const PipedFiles&) = delete;
    void pass() const;

private:
    PipedFiles() = default; // once this is done, the folder goes also when something fails
    std::string placeFor(const std::string& name);

    std::filesystem::path m_folder, m_output; // empty without one
};
