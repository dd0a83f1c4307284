// Why a file could not be written, for whoever tells the user.
#pragma once

#include <string>

// What went wrong with files in this thread since the last of these was made. Whoever will tell of it makes one first,
// or would tell of somebody else's file.
class CVFileErrors {
public:
    CVFileErrors();
    // The system's words for the first failure of a file of platform/files.h or of cvMayWrite; empty without one. They
    // name the folder of temporary files when that is to blame.
    const std::string& first() const;
};

// For whoever makes temporary files otherwise: remembers the reason, which is in errno, unless all is well.
bool cvNoteTemporary(bool isDone);
