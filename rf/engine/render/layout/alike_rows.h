// Heights of rows on paper that grow with their texts. Nearly all texts stay on one line, and rows that lack the same
// texts are equally high then: the first of them is measured, and of the others only the texts are looked at.
#pragma once

#include "platform/draw/text/font.h"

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
    // For as long as nobody changes the definition.
    explicit RFAlikeRows(RFInstance&);

    // Nothing for a row that must be measured.
    std::optional<int32_t> heightOf(int row);
    // Of the row that was asked for last, measured where it ends on its page.
    void noteHeight(int32_t height);

private:
    struct Text {
        const RFColumnGob* column;
        CVFont font;
        int32_t width;
        bool isOfDigits; // which stay on their line, however long it is
    };
    enum class Extent : char { none, oneLine, unknown };

    bool addIfItGrows(const RFGob&);
    Extent extentOf(const Text&, int row) const;

    RFInstance& m_instance;
    std::vector<Text> m_texts;
    const bool m_areTextsAll; // that the height of a row depends on
    std::string m_extents;    // of the texts in the row that was asked for last; empty when one is unknown
    std::unordered_map<std::string, int32_t> m_heights;
};
