// Whoever prints into a file may write over an earlier print, and over nothing else. So prints can be told from other
// documents that were made here: by the two identifiers at the end of each.
#pragma once

#include <string>
#include <string_view>

namespace cvpdf {

// "[<...> <...>]". A print names what it is one of; any text will do.
std::string identifiers(std::u16string_view printOf = {});

enum class Document { missing, print, otherPrint, ofEarlierRelease, other };
Document documentAt(std::u16string_view file, std::u16string_view printOf);

} // namespace cvpdf
