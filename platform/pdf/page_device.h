// One page of a PDF document while it is drawn on: everything becomes a line of its content.
#pragma once

#include "platform/draw/path_device.h"
#include "platform/draw/place.h"
#include "platform/draw/text/glyphs.h"
#include "platform/pdf/fonts.h"
#include "platform/pdf/ground.h"
#include "platform/pdf/pictures.h"
#include "platform/pdf/plain_letters.h"
#include "platform/pdf/structure.h"
#include "platform/pdf/text_object.h"

namespace cvpdf {

// What the pages of a document share.
struct Resources {
    Fonts fonts;
    Pictures pictures;
    bool isOpaque;                        // an old archive form, which knows no transparency
    bool isColor;                         // otherwise everything is grey
    bool isRead;                          // all that is drawn is marked as an element or as decoration
    QRectF reached = {};                  // of a page, by its printer; empty: all
    bool losesText = false;               // beyond that
    std::optional<char32_t> missing = {}; // the first character that is shown as a box
    bool lacksFonts = false;              // even for letters that every font has

    std::unordered_map<const CVFont::Face*, PlainLetters> letters = {};
    std::pair<const CVFont::Face*, PlainLetters*> lastLetters = {};

    PlainLetters& lettersOf(const CVFont& font);
    void noteBox(const CVPlacedGlyphs& glyphs, std::size_t glyph, const QRawFont& own); // if it is one
    std::string write(Objects& objects, bool listsGlyphs);
};

class PageDevice final : public CVPathDevice {
public:
    // The texts of these numbers come last.
    PageDevice(const CVDeviceMetrics& metrics, QSizeF sizeInPoints, Resources& resources, std::set<int> lastTexts = {});
    std::string takeContent();
    // Without transparency these would be hidden under something see-through, unless they come last.
    const std::set<int>& veiledTexts() const { return m_ground.veiledTexts(); }

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    void save() override;
    void restore() override;
    void translate(double dx, double dy) override;
    void scale(double x, double y) override;
    void rotate(double degrees, CVPoint about) override;
    void clip(const CVRegion& region) override;
    CVRect clipBounds() const override { return m_places.clipBounds(); }
    void fillRect(const CVRect& rect, CVColor color, int transparency = 0) override;
    void fillGradient(const CVShape& shape, const CVGradient& gradient) override;
    void invertRect(const CVRect& rect) override;
    using CVDevice::drawPicture;
    void drawPicture(const CVPicture& picture, const CVRect& target, const CVRect& source,
                     int transparency = 0) override;
    void drawTextLine(std::u16string_view text, double x, double baseline, const CVFont& font,
                      const CVLineStyle& style) override;
    void setElement(int number, bool isPicture) override;
    // The elements that were drawn, by the numbers of their marks in the content.
    const std::vector<int>& markedElements() const { return m_marked; }

protected:
    void clipPath(const QPainterPath& path) override;
    void fillPath(const QPainterPath& path, CVColor color, int transparency) override;
    void strokePath(const QPainterPath& path, const QPen& pen) override;

private:
    // What the reader of the page goes by at present; said again only when it changes.
    struct State {
        CVColor fill = kBlack, stroke = kBlack;
        int transparency = 0;
        TextObject::Selected font;
        bool isEmboldened = false;
        bool owesClip = false; // not said yet: what lies within it needs none
    };

    // A text that is written when all else is drawn.
    struct LastText {
        std::u16string text;
        double x, baseline;
        CVFont font;
        CVLineStyle style;
        QTransform transform;
        QRectF clip; // on the page
        int element;
    };

    void add(std::initializer_list<double> numbers, std::string_view operation);
    void addPath(const QPainterPath& path);
    void transform(const QTransform& transform);
    QSizeF inches(QSizeF size) const;         // of what is drawn in this size now
    QRectF onPage(const QRectF& place) const; // what is seen of it there
    QRectF seen() const;                      // the clip, in the present coordinates
    void sayClip();
    void setFill(CVColor color, int transparency = 0);
    void setStroke(CVColor color, int transparency = 0);
    void setColor(CVColor color, CVColor& present, std::string_view grayOperation, std::string_view operation);
    void setTransparency(int transparency);
    void placePicture(const std::string& name, const QRectF& target);

    // page_ground.cpp
    Ground::Area areaOf(const QPainterPath& path, CVColor color) const;
    void clipTo(const Ground::Area& area);
    void showThrough(const QPainterPath& path, CVColor color, int transparency);
    void showOnGround(const QPainterPath& path, CVColor color, int transparency);
    CVPicture seenOnPicture(const Ground::Area& ground, const CVPicture& picture, const QRectF& whole,
                            int transparency) const;
    void drawOpaquely(const CVPicture& picture, const QRectF& whole, int transparency);

    std::string& graphics(); // the content, ready for anything but text
    void beginMark(bool isText);
    void markElement(int element, std::string_view more = {});
    void endMark();

    // page_text.cpp
    struct Line;
    void writeLine(std::u16string_view text, const Line& line);
    void writePaleLine(std::u16string_view text, const Line& line);
    void writeLastTexts();
    enum class Sight { hidden, sliver, whole };
    bool showPlainLetters(std::u16string_view text, const Line& line);
    bool isInsideClip(const QRectF& room) const;
    Sight sightOf(const QRectF& letter) const;
    QRectF smallLetters(std::u16string_view text, const Line& line) const;
    void noteReach(std::u16string_view text, const Line& line);
    void showGlyphs(const CVPlacedGlyphs& glyphs, const Line& line);
    void writeGlyphs(const CVPlacedGlyphs& glyphs, const Fonts::Use& use, const Line& line);
    std::u16string_view splitFromRight(quint32 glyph, std::u16string_view meaning, TextObject::Look look, QPointF at);
    bool beginWords(std::u16string_view words);
    void endWords();
    void drawGlyph(const CVPlacedGlyphs& glyphs, std::size_t glyph, const Line& line);
    void keepApart(std::u16string_view text, const Line& line);
    void standIn(std::u16string_view meaning, QPointF at, QSizeF letter, const Line& line);
    void setEmboldened(bool isEmboldened, double size, CVColor color);

    CVDeviceMetrics m_metrics;
    Resources& m_resources;
    CVPlaces m_places;
    std::vector<State> m_states{1}; // the innermost last
    std::string m_content;
    TextObject m_text{m_content};
    bool m_inverts = false;

    Ground m_ground; // without transparency
    int m_textCount = 0;
    const std::set<int> m_lastTexts;
    std::vector<LastText> m_waitingTexts;

    static constexpr int kNoMark = -1;
    int m_element = Structure::kWholePage; // that is drawn; 0: decoration
    bool m_isPicture = false;              // the element
    int m_textElement = 0;                 // of the last text
    QPointF m_textEnd;                     // where it ended
    int m_marking = kNoMark;               // the element that the content is marked with at present
    std::vector<int> m_marked;             // empty without a structure
};

} // namespace cvpdf
