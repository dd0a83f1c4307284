// Texts over many pages. They are shown where they lie in the rows: a copy for each page would cost more than the page.
#pragma once

#include "rf/engine/objects/gob.h"

class RFColumnGob;

// The item is long, and the column shows it just as it is.
bool rfShowsLongTextAsItIs(const RFColumnGob&, std::u16string_view format, const RFValueView& item);
// The long text that an object shows in a row counted from 0 is the item itself, which stays until it changes.
bool rfLiesInItem(const RFInstance&, const RFGob&, int row, std::u16string_view text);
