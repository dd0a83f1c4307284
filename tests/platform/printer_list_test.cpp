/*
 * Asks for the default printer again and again, first with a PATH that holds no commands and then
 * with a script as lpstat, and checks that no descriptor stays open and that one run of the script
 * serves twenty questions.
 */
#include "platform/printing/printers.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

auto openFiles() {
    return std::distance(fs::directory_iterator("/proc/self/fd"), fs::directory_iterator());
}

// A server lays out report after report, with or without a spooler.
TEST(PrinterList, CostsNeitherDescriptorsNorProcesses) {
    std::string name = fs::temp_directory_path() / "rowframe-spooler-XXXXXX";
    const fs::path folder = mkdtemp(name.data());
    const std::string path = getenv("PATH");

    setenv("PATH", (folder / "nothing").c_str(), 1);
    const auto before = openFiles();
    for (int i = 0; i < 20; ++i)
        EXPECT_TRUE(cvDefaultPrinterName().empty());
    EXPECT_EQ(openFiles(), before);

    std::ofstream(folder / "lpstat") << "#!/bin/sh\necho >> " << folder / "calls"
                                     << "\necho 'destination: ink'\n";
    fs::permissions(folder / "lpstat", fs::perms::owner_all);
    setenv("PATH", folder.c_str(), 1);
    for (int i = 0; i < 20; ++i)
        EXPECT_TRUE(cvDefaultPrinterName() == u"ink");
    setenv("PATH", path.c_str(), 1);
    // Each run adds a single line break, so the size in bytes is the number of runs.
    EXPECT_EQ(fs::file_size(folder / "calls"), 1u);
    fs::remove_all(folder);
}

} // namespace
