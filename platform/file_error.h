// Why a file could not be written, for whoever tells the user.
#pragma once

#include <string>

// The system's words for the first failure of a CVOutputFile or of cvMayWrite in this thread since the last call; empty
// without one.
std::string cvTakeFileError();
