// A line on the terminal that says how far long work has come. Short work shows none, and neither does anything that is
// not a terminal.
#pragma once

#include <string>
#include <thread>

class Progress {
public:
    explicit Progress(std::string work);

    // "page 3 of 120". These speak to the line that is shown, if there is one.
    static void tell(std::string state);
    // A message of its own line, which stays.
    static void say(const std::string& message);
    // Success, for whoever looks on. Nightly jobs send somebody everything that they print.
    static void sayDone(const std::string& message);

private:
    void showUntil(const std::stop_token& stop) const;

    const std::string m_work;
    std::jthread m_shower;
};
