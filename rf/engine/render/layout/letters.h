// The rich-text style: header, detail and footer are texts that place their own input fields, and each row is a letter
// that begins a page. Everything else is as in any report. Rows count from 0.
#pragma once

#include "platform/richtext/layout.h"
#include "rf/engine/definition/bands/band.h"
#include "rf/engine/report/instance.h"

inline bool rfIsLetterBand(const RFBand& band) {
    return band.instance.presentation == RFPresentation::richText &&
           (band.kind == RFBandKind::header || band.kind == RFBandKind::detail || band.kind == RFBandKind::footer);
}
inline bool rfIsInputField(const RFGob& object) {
    return object.band && rfIsLetterBand(*object.band) && object.isField();
}

// Bands are set to size themselves. Missing texts are read from "richtext.initialfile".
void rfPrepareLetters(RFRowframe&);
// For callers that need the texts before rfPrepareLetters: whether the initial file must still be read, and reading it.
// False when it cannot be read.
bool rfLacksLetterText(const RFRowframe&);
bool rfReadInitialFile(RFRowframe&);

// What the letters will not say although their texts have it, like a field that does not exist here. Each is told once:
// to whoever looks or prints, who must not find it on the paper.
bool rfHasLetterDoubts(RFInstance&);
std::u16string rfTakeLetterDoubts(RFInstance&);

// The text of a band with the values of a row; on paper a detail is broken over its pages.
struct RFLetter {
    std::shared_ptr<CVRichLayout> text;
    CVPoint corner = {};                                  // in the band
    std::shared_ptr<CVRichLayout> headerOfFirstPage = {}; // only for a detail on paper; ends above `corner`
};
RFLetter rfLayOutLetter(RFInstance&, const RFBand&, int row);
int32_t rfLetterBandHeight(RFInstance&, const RFBand&, int row);

// Whether the window shows the first page's own text of a header or footer. It does if there is one, unless the user
// edits the text of the other pages.
bool rfShowsFirstPageText(RFInstance&, const RFBand&);

// Searches the letter of a row as a window shows it. `folded` must be in lower case.
bool rfLetterHasWords(RFInstance&, int row, std::u16string_view folded);

// The width of a letter with its rims, if it is not given by a window or paper.
int32_t rfUsualLetterWidth(RFInstance&);

// The first place of a field in the text of its band, or nothing.
struct RFFieldPlace {
    CVRect rect;
    CVFont font;
};
std::optional<RFFieldPlace> rfInputFieldPlace(RFInstance&, const RFGob& field, int row);
