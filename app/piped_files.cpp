/*
 * Lets imports and one output named - go through files in a temporary folder. The constructor
 * reads standard input to its end and puts the new paths into options, so it has to run before
 * imports or outputs are used. Once the output is written, pass() copies it to standard output,
 * and the destructor removes the folder.
 */
#include "app/piped_files.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>
#include <stdexcept>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

bool isPiped(const std::string& file) {
    return fs::path(file).stem() == "-";
}

// With a terminal at the other end, reading would wait for somebody to type, and a PDF would fill
// the screen.
void requirePipe(int stream, const std::string& advice) {
    if (isatty(stream))
        throw std::runtime_error(advice);
}

// What is cut off would look like the whole.
void keepInput(const std::string& file) {
    std::ofstream kept(file, std::ios::binary);
    // An empty input becomes an empty file: inserting nothing would set the failbit of kept and
    // look like a failed write.
    if (std::cin.peek() != std::ifstream::traits_type::eof())
        kept << std::cin.rdbuf();
    // Closing writes out what is still buffered, so a full disk shows in the state that is tested
    // next.
    kept.close();
    if (!kept || std::cin.bad())
        throw std::runtime_error("could not keep what --import reads in " + file + ": " + std::strerror(errno));
}

} // namespace

PipedFiles::PipedFiles(Options& options) : PipedFiles() {
    for (std::string& file : options.imports) {
        if (!isPiped(file))
            continue;
        requirePipe(STDIN_FILENO,
                    "--import " + file + " reads what a program prints: write its name and | before the command");
        file = placeFor(file);
        keepInput(file);
    }
    for (Output& output : options.outputs) {
        if (!isPiped(output.file))
            continue;
        requirePipe(STDOUT_FILENO,
                    "-o " + output.file + " is for a program that reads it: write | and its name behind the command");
        if (!m_output.empty())
            throw std::runtime_error("only one file can be passed on: -o needs a name for the others");
        m_output = output.file = placeFor(output.file);
    }
}

PipedFiles::~PipedFiles() {
    std::error_code ignored;
    if (!m_folder.empty())
        fs::remove_all(m_folder, ignored);
}

std::string PipedFiles::placeFor(const std::string& name) {
    // The folder is made for the first name only, and not at all when nothing is piped.
    if (m_folder.empty()) {
        std::string folder = fs::temp_directory_path() / "rowframe-XXXXXX";
        if (!mkdtemp(folder.data()))
            throw std::runtime_error("could not write " + folder + ": " + std::strerror(errno));
        m_folder = folder;
    }
    return m_folder / ("pipe" + fs::path(name).extension().string());
}

void PipedFiles::pass() const {
    if (m_output.empty())
        return;
    std::ifstream file(m_output, std::ios::binary);
    if (!file) // "pipe-1.png"
        throw std::runtime_error("these are several files, and only one can be passed on: -o needs a name");
    if (file.peek() != std::ifstream::traits_type::eof())
        std::cout << file.rdbuf();
}
