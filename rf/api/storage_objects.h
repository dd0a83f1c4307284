// Storages and streams as hosts see them, and the way between a host's storage, whoever made it, and our trees.
#pragma once

#include "include/rowframe/storage.h"
#include "runtime/storage/storage.h"

#include <functional>

// The content of a host's storage: the tree itself if the storage was made here, otherwise a copy. Null when it cannot
// be read.
std::shared_ptr<const ShrStorage> rfReadHostStorage(RFStorage&);

// Calls `work` with a storage and writes its changes into the host's. `work` finds the streams of rows of an earlier
// save there, but perhaps nothing else, and they may be empty.
bool rfWriteHostStorage(RFStorage&, const std::function<bool(ShrStorage&)>& work);
