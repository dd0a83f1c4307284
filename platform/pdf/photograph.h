// A JPEG file as a PDF takes it over.
#pragma once

#include <string>
#include <string_view>

namespace cvpdf {

// What decoders need of it, without comments, places, previews and whatever else it brings: nobody sees those in a
// picture, and they would stand in the PDF as they are. Empty when it is not built as it should be.
std::string pictureAlone(std::string_view photograph);

} // namespace cvpdf
