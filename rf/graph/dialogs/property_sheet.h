// The five pages of a chart in a modal sheet of our own.
#pragma once

#include "rf/graph/dialogs/page.h"

// True after OK; false at once when nobody is there. The holder's `changed` is the sheet's own business.
bool zivShowGraphPropertySheet(BGRGRAPH&, int firstPage, BGRText firstText, BGRPageHolder, const CVParent& owner);
