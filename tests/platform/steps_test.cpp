/*
 * Runs steps through CVSteps and checks their order, and that finish reports a step that fails and
 * passes on an exception.
 */
#include "platform/process/steps.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

// With two steps they are done at once, with more in another thread.
TEST(Steps, GoOneAfterTheOtherUntilOneFailsOrThrows) {
    // With the step given to finish these are 1, 2 and 41 steps, so both ways of running them are
    // tried.
    for (const int before : {0, 1, 40}) {
        std::string done;
        const auto add = [&](CVSteps& steps) {
            for (int i = 0; i < before; i++)
                EXPECT_TRUE(steps.add([&] { return done += 'a', true; }));
        };
        CVSteps sound, failing, throwing;
        add(sound);
        EXPECT_TRUE(sound.finish([&] { return done += 'z', true; }));
        EXPECT_EQ(done, std::string(size_t(before), 'a') + 'z');
        add(failing);
        EXPECT_FALSE(failing.finish([] { return false; }));
        add(throwing);
        EXPECT_THROW(throwing.finish([]() -> bool { throw std::runtime_error("no memory"); }), std::runtime_error);
        // After a throw, later steps are refused and never run.
        EXPECT_FALSE(throwing.add([&] { return done += 'x', true; }));
        EXPECT_FALSE(throwing.finish([&] { return done += 'x', true; }));
        EXPECT_EQ(done.find('x'), done.npos);
    }
}
