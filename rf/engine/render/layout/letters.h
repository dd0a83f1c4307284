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

// The bands size themselves from now on; texts that are missing come from richtext.initialfile.
void rfPrepareLetters(RFRowframe&);
// For callers that need the texts before rfPrepareLetters: whether the initial file must still be read, and reading it.
// False when it cannot be read.
bool rfLacksLetterText(const RFRowframe&);
bool rfReadInitialFile(RFRowframe&);

// The text of a band with the values of a row; on paper a detail is broken over its pages.
struct RFLetter {
    std::unique_ptr<CVRichLayout> text;
    CVPoint corner = {};                                  // in the band
    std::unique_ptr<CVRichLayout> headerOfFirstPage = {}; // in a detail on paper, above whose corner it ends
};
RFLetter rfLayOutLetter(RFInstance&, const RFBand&, int row);
int32_t rfLetterBandHeight(RFInstance&, const RFBand&, int row);

// True for a header or footer whose first page has a text of its own. It is what a window shows, unless somebody writes
// in that of the others.
bool rfShowsFirstPageText(RFInstance&, const RFBand&);

// As the letter of a row is seen in a window. The words are given in small letters.
bool rfLetterHasWords(RFInstance&, int row, std::u16string_view folded);

// With its rims, where neither a window nor paper says how wide it is.
int32_t rfUsualLetterWidth(RFInstance&);

// Where a field first stands in the text of its band. Nothing when it stands nowhere.
struct RFFieldPlace {
    CVRect rect;
    CVFont font;
};
std::optional<RFFieldPlace> rfInputFieldPlace(RFInstance&, const RFGob& field, int row);
