// What the program does to a generated report, by Modify, so that it reads well on paper.
#pragma once

#include "report.h"

constexpr int kGeneratedPoints = 9; // the size of letters that it starts from

// Long texts wrap; what is too wide is turned sideways, then made smaller; a title that is not empty heads each page.
void finishGenerated(Report& report, const std::string& title);
