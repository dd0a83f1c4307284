// The text of one XSL-FO document: a flow of pages, and the header and footer that the formatter repeats on each. Every
// object is a container at its own place on the page, so the pages are those that the renderer cuts.
#pragma once

#include "rf/output/xslfo/markup.h"
#include "rf/output/xslfo/spliced_text.h"

#include <optional>
#include <unordered_set>

// Marks that pass through texts: the first for the formatter, the second until the pages are counted.
inline constexpr std::u16string_view kXslfoPageNumber = u"<fo:page-number/>", kXslfoPageCount = u"<fo:page-count/>";

class RFXSLFO {
public:
    enum class Target { body, header, footer };
    // The tags that an object had the last time; most look the same in every row.
    struct Memory {
        std::optional<RFXSLFOStyle> style;
        const std::u16string *beforeTop, *behindTop;
    };

    explicit RFXSLFO(uint32_t reportColor) : m_reportColor(reportColor) {}

    Target target = Target::body;

    void writeTextBox(const RFXSLFOStyle&, int64_t top, std::u16string_view text, Memory&);
    void WriteLabel(const RFXSLFOStyle&, int64_t top, std::u16string_view text, bool endsLine);
    void writeDrawing(const RFXSLFOStyle&, int64_t top, std::u16string drawing);
    void WriteButton(const RFXSLFOStyle&, int64_t top, std::u16string_view text);
    void WritePicture(const RFXSLFOStyle&, int64_t top, std::u16string_view source, bool isButton);
    void writeBandColor(uint32_t color, int64_t top, int32_t height); // without it, light lettering would be lost
    void WriteRaw(std::u16string_view markup) { current().text << markup; }
    void WritePageBreak();

    void EndDocument(int64_t contentWidth, int32_t footerExtent, const RFTextSink&);

private:
    struct Flow {
        RFSplicedText text;
        bool hasBlock = false; // a formatter takes none without
    };

    Flow& current() { return m_flows[size_t(target)]; }
    const std::u16string& shared(std::u16string piece) { return *m_pieces.insert(std::move(piece)).first; }
    RFSplicedText& beginBox(const std::u16string& beforeTop, int64_t top, const std::u16string& behindTop);
    RFSplicedText& beginBox(RFXSLFOBoxTag, int64_t top);
    RFSplicedText& escape(std::u16string_view text);
    std::u16string staticContent(Target, std::u16string_view region);

    const uint32_t m_reportColor;
    Flow m_flows[3];
    std::unordered_set<std::u16string> m_pieces;
    int64_t m_top = 0; // of the last box: its neighbours have the same
    std::u16string m_topText;
    int m_pageCount = 1;
    std::u16string m_pageCountText, m_sequenceStart; // known at the end
};
