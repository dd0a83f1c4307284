// Writes glyphs into the content of a page in as few bytes as may be: all text up to the next drawing stands in one
// text object, and each string says only how far it lies from the one before.
#pragma once

#include "platform/pdf/fonts.h"

#include <QPointF>

#include <string_view>

namespace cvpdf {

class TextObject {
public:
    // The font that the reader of the page goes by. It is saved and restored with colours and clips.
    struct Selected {
        const Font* font = nullptr;
        int part = 0;
        double size = 0;
        bool operator==(const Selected&) const = default;
    };
    struct Look {
        Font* font = nullptr;
        double size = 0;               // of the em, in pixels
        double stretch = 1, slant = 0; // of the letters
    };

    explicit TextObject(std::string& content) : m_content(content) {}

    void show(const Look& look, Selected& selected, quint32 glyph, std::u16string_view meaning, QPointF at);
    // A whole line of codes, as they are written.
    void showLine(const Look& look, Selected& selected, std::string_view codes, QPointF at);
    void endString(); // before another look, colours and marks
    void end();       // before everything else

private:
    void beginString(const Look& look, Selected& selected, int part, QPointF at);
    void addPlace(long long x, long long y, std::string_view operation); // in thousandths

    std::string& m_content;
    bool m_isOpen = false, m_isInString = false;
    bool m_isUpright = false;   // moves count in pixels of the page
    long long m_x = 0, m_y = 0; // where the last string began, in thousandths of a pixel
    QPointF m_next;             // where the reader puts the glyph that follows
};

} // namespace cvpdf
