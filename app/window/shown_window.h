// The program's window, from its opening until the user has done with it.
#pragma once

#include "app/report.h"

// What becomes of changes when the window closes: the database takes them, -o does, or the user is asked.
enum class AtClosing { save, keep, ask };

// Until the user has closed the window, and no change gets lost unasked. Throws when some could not be saved.
void showWindow(Report& report, AtClosing aim);
// Who starts the program by an icon sees nothing of what it prints. A message box tells why it ends, unless they know.
void tellWithoutTerminal(const std::string& failure);
