// A row of the parent may have got another key since the rows of its nested report were retrieved. With ON UPDATE
// CASCADE the database has changed them, too, and that is nobody else's change.
#pragma once

#include "rf/data/database/update/update_work.h"

// Such rows count as retrieved with the new key.
void rfFollowCascade(RFUpdateWork&);
