// The entry points of the module that reads and writes compound files.
#pragma once

#include "runtime/storage/storage.h"

extern "C" {
// Null when it is none, or damaged.
__attribute__((visibility("default"))) void ReadCompoundFile(std::string_view image, std::shared_ptr<ShrStorage>& root);
// False when an element has a name that such a file cannot hold.
__attribute__((visibility("default"))) bool WriteCompoundFile(const ShrStorage& root, std::string& image);
}
