// A text that makes its band taller than a page goes on over the next ones. The line that the end of a page would cut
// begins the next page, and the text grows by the room that stays empty.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

class CVRichLayout;
class RFGob;
class RFBand;
struct RFInstance;

// Whether the text of an object may continue on further pages. Only if the object and its band can grow and the band
// belongs to the rows.
bool rfMayGoOverPages(const RFGob&);
// Whether a band that begins so far down the strip is better off on the next page: the end of this one would cut
// another object than such a text, or leave a heading without the first lines of its text.
bool rfPageEndDisturbs(RFInstance&, const RFBand&, int row, int32_t top);

class RFTextOverPages {
public:
    // Nothing for an object that ends on the page where it begins in the row, as nearly all do.
    static std::optional<RFTextOverPages> of(RFInstance&, const RFGob&, int row);

    // All lengths are pixels, counted from the top of the object.
    int32_t height() const;
    struct Part {
        int32_t top, bottom; // of the lines on this page
        int32_t shift;       // how much lower they stand than in one piece
    };
    Part partOnPageAt(int32_t stripY) const;

private:
    RFTextOverPages(int32_t top, int32_t textHeight, int32_t lineHeight, int32_t pageHeight);
    Part part(int32_t pagesBefore) const;

    int32_t m_top; // on the strip
    int32_t m_textHeight, m_pageHeight;
    int32_t m_roomOnFirst;           // from the top of the object to the end of its first page
    int32_t m_onFirst, m_onAnyOther; // the height of the whole lines that fit on a page
};

// The same for rich text, whose lines are not all as high.
std::shared_ptr<CVRichLayout> rfRichTextOverPages(RFInstance&, const RFGob&, int row);
int32_t rfRichTextHeightOverPages(RFInstance&, const RFGob&, int row);
