// The five pages of a chart in a modal sheet of our own.
#pragma once

#include "rf/graph/dialogs/page.h"

// True after OK; false at once when there is no user. The sheet sets the holder's `changed` itself.
bool zivShowGraphPropertySheet(BGRGRAPH&, int firstPage, BGRText firstText, BGRPageHolder, const CVParent& owner);
