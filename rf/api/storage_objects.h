// Storages and streams as hosts see them, and the way between a host's storage, whoever made it, and our trees.
#pragma once

#include "include/rowframe/storage.h"
#include "runtime/storage/storage.h"

#include <functional>

// The tree itself when the storage is one of ours, otherwise a copy. Null when that cannot be had.
std::shared_ptr<const ShrStorage> rfReadHostStorage(RFStorage&);

// Lets the work write into the storage. It finds there at least the streams of rows that an earlier save left.
bool rfWriteHostStorage(RFStorage&, const std::function<bool(ShrStorage&)>& work);
