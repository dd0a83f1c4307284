// Tests ask reports for files, also by names without a folder: each program works in a folder of its own.
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <gtest/gtest.h>
#include <iostream>
#include <sstream>
#include <sys/stat.h>
#include <unistd.h>

// ctest gives tests their environment. One that is started alone, perhaps in a debugger, starts again with it.
static void giveEnvironment(char** words) {
    if (std::getenv("ROWFRAME_SOURCES"))
        return;
    std::istringstream environment(ROWFRAME_TEST_ENVIRONMENT);
    for (std::string setting; std::getline(environment, setting, '|');)
        putenv(strdup(setting.c_str()));
    execv("/proc/self/exe", words);
}

int main(int count, char** words) {
    giveEnvironment(words);
    testing::InitGoogleTest(&count, words);
    umask(022); // servers run as users of their own, and read what tests write
    std::string folder = std::filesystem::temp_directory_path() / "rowframe-tests-XXXXXX";
    if (!mkdtemp(folder.data())) {
        std::cerr << "There is no place for " << folder << '\n';
        return EXIT_FAILURE;
    }
    std::filesystem::current_path(folder);
    setenv("TEST_TMPDIR", (folder + "/").c_str(), 1); // for testing::TempDir(): other users' files stay out of the way
    const int result = RUN_ALL_TESTS();
    std::filesystem::remove_all(folder);
    return result;
}
