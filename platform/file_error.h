// Why a file could not be written, for whoever tells the user.
#pragma once

#include <string>

// The system's words for the first failure of a file of platform/files.h or of cvMayWrite in this thread since the last
// call; empty without one. They name the folder of temporary files when that is to blame.
std::string cvTakeFileError();

// For whoever makes temporary files otherwise: remembers the reason, which is in errno, unless all is well.
bool cvNoteTemporary(bool isDone);
