// The heights of rows on paper whose texts grow. Measuring a row is slow, and most rows need no measuring: when each
// text takes one line, two rows have the same height if the same texts are empty in both. So one such row is measured,
// and the others get its height.
#pragma once

#include "platform/draw/text/font.h"
#include "rf/engine/objects/columns/column_text.h"

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

class RFColumnGob;
class RFGob;
struct RFInstance;

class RFAlikeRows {
public:
    // Valid until the definition changes.
    explicit RFAlikeRows(RFInstance&);

    // Nothing when the row has to be measured.
    std::optional<int32_t> heightOf(int row);
    // Takes the measured height of the row that heightOf was asked for last. That row must not go on over a page end.
    void noteHeight(int32_t height);

private:
    struct Text {
        const RFColumnGob* column;
        RFShownItems items;
        CVFont font;
        int32_t width;
        bool isOfDigits; // numbers and dates without letters, which are never wrapped
    };
    enum class Extent : char { none, oneLine, unknown };

    bool addIfItGrows(const RFGob&);
    Extent extentOf(const Text&, int row) const;

    RFInstance& m_instance;
    std::vector<Text> m_texts;
    const bool m_areTextsAll; // nothing but these texts changes the height of a row
    std::string m_extents;    // one for each text in the row that was asked for last; empty when one is unknown
    std::unordered_map<std::string, int32_t> m_heights; // by extents
};
