#include "platform/process/guarded_program.h"

#include <cstdlib>
#include <gtest/gtest.h>

// It opens documents that may well be made to take it over.
TEST(GuardedProgram, LearnsNoSecretsOfItsHost) {
    constexpr char kEnv[] = "../../../../../../../../../../usr/bin/env"; // as seen from the library
    setenv("ROWFRAME_PASSWORD", "secret", 1);
    const CVGuardedAnswer answer = cvRunGuarded(kEnv, {}, {}, 100'000);
    unsetenv("ROWFRAME_PASSWORD");
    EXPECT_NE(answer.bytes.find("PATH="), answer.bytes.npos);
    EXPECT_EQ(answer.bytes.find("secret"), answer.bytes.npos);
}
