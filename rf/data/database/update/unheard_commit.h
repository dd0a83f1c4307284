// A connection may break in the middle of a commit. What was saved then would be saved twice by the next try, or never:
// the database is asked.
#pragma once

#include "rf/data/database/update/update_work.h"

#include <functional>
#include <optional>

// Waits for the server as long as `goesOn` says. Nothing when it does not come back, or nobody can tell.
std::optional<bool> rfHasCommitted(const RFUpdateWork&, const RFWrittenRows::Target&,
                                   const std::function<bool()>& goesOn);
