// Saved entries of a library are offered to the module for source control.
#include "include/rowframe/storage.h"
#include "platform/process/module.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

TEST(SourceControl, TakesTheEntriesThatItHasNotYet) {
    // The process id keeps test runs that happen at the same time from sharing a file.
    const auto library =
        (std::filesystem::temp_directory_path() / ("rowframe-sc-" + std::to_string(getpid()) + ".cvl")).u16string();
    char16_t error[256] = {};
    RFInstance* const instance =
        rfCompile(u"release 25; table(column=(type=long name=id dbname=\"id\"))", error, nullptr);
    ASSERT_TRUE(instance);
    // A reference into the module, so each check below reads the current count and not a copy.
    const int32_t& exported = *CVModule("cvsc").entry<int32_t>("exportedObjects");
    EXPECT_EQ(rfSaveLibrary(instance, library.c_str(), u"new"), 0); // there is no library yet
    // This creates the library that the saves below need, and it must not count as an export.
    EXPECT_EQ(rfSaveRfoFile(instance, library.c_str(), u"first", 1), 1);
    EXPECT_EQ(exported, 0);
    for (const char16_t* entry : {u"new", u"kept", u"other"})
        EXPECT_EQ(rfSaveLibrary(instance, library.c_str(), entry), 1);
    // Three saves succeed but only two are exported, so one of the entries was not taken.
    EXPECT_EQ(exported, 2);
    rfFree(instance);
    std::filesystem::remove(library);
}
