/*
 * Sends an output named - to a file in a temporary folder and copies that to standard output at
 * the end. The constructor changes the entry in options.outputs, so it has to run before the
 * outputs are written, and pass() after that; the destructor removes the folder.
 */
#include "app/piped_file.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>
#include <stdexcept>
#include <unistd.h>

namespace fs = std::filesystem;

PipedFile::PipedFile(Options& options) {
    const auto piped = std::ranges::find(options.outputs, "-",
                                         [](const Output& output) { return fs::path(output.file).stem().string(); });
    if (piped == options.outputs.end())
        return;
    if (isatty(STDOUT_FILENO))
        throw std::runtime_error("-o " + piped->file +
                                 " is for a program that reads it: write | and its name behind the command");
    std::string folder = fs::temp_directory_path() / "rowframe-XXXXXX";
    // mkdtemp() puts the real name in the place of the six X, within folder itself.
    if (!mkdtemp(folder.data()))
        throw std::runtime_error("could not write " + folder + ": " + std::strerror(errno));
    m_file = fs::path(folder) / ("report" + fs::path(piped->file).extension().string());
    piped->file = m_file.string();
}

PipedFile::~PipedFile() {
    std::error_code ignored;
    if (!m_file.empty())
        fs::remove_all(m_file.parent_path(), ignored);
}

void PipedFile::pass() const {
    if (m_file.empty())
        return;
    std::ifstream file(m_file, std::ios::binary);
    if (!file) // "report-1.png"
        throw std::runtime_error("these are several files, and only one can be passed on: -o needs a name");
    // Inserting an empty buffer would set the failbit of std::cout.
    if (file.peek() != std::ifstream::traits_type::eof())
        std::cout << file.rdbuf();
}
