/*
 * Turns font descriptions into shared faces and answers questions about text through the glyphs of
 * the calling thread. findFace makes one face for each distinct description, so a CVFont is just a
 * pointer, and comparing two of them compares addresses.
 */
#include "platform/draw/text/font.h"

#include "platform/draw/text/glyphs.h"

#include <cmath>
#include <mutex>

namespace {
// Descriptions that differ only in exactSize get the same hash; the full comparison in findFace
// tells them apart.
std::size_t hashOf(const CVFontSpec& spec) {
    std::size_t hash = std::hash<std::u16string>()(spec.face);
    for (int part :
         {spec.height, spec.width, spec.weight, int(spec.isItalic), int(spec.isUnderlined), int(spec.isStruckOut),
          spec.escapement, spec.charset, int(spec.family), int(spec.pitch), spec.characterExtra})
        hash = hash * 31 + std::size_t(part);
    return hash;
}

const CVFont::Face* findFace(const CVFontSpec& spec) {
    static std::mutex mutex;
    // Never taken down: text may be drawn until the very end of the process.
    static auto& faces = *new std::unordered_multimap<std::size_t, const CVFont::Face*>;
    // Held while a new face is measured too, so that two threads cannot both add the same one.
    std::lock_guard lock(mutex);
    const std::size_t hash = hashOf(spec);
    auto [at, end] = faces.equal_range(hash);
    for (; at != end; ++at) {
        if (at->second->spec == spec)
            return at->second;
    }
    auto* face = new CVFont::Face{spec, CVGlyphs(spec).metrics()};
    faces.emplace(hash, face);
    return face;
}
} // namespace

CVFont::CVFont() {
    static const Face* usual = findFace({});
    m_face = usual;
}

CVFont::CVFont(const CVFontSpec& spec) : m_face(findFace(spec)) {}

const CVFontSpec& CVFont::spec() const {
    return m_face->spec;
}
const CVTextMetrics& CVFont::metrics() const {
    return m_face->metrics;
}

CVSize CVFont::textExtent(std::u16string_view text) const {
    return {cvWholePixels(CVGlyphs::of(*this).width(text)), m_face->metrics.height};
}

std::optional<char32_t> CVFont::missingCharacter(std::u16string_view text) const {
    // A plain width exists only if the font has a glyph for each character, which spares the
    // slower search.
    if (CVGlyphs::of(*this).plainWidth(text))
        return std::nullopt;
    for (std::size_t start = 0, end = 0; start < text.size(); start = end + 1) {
        // Tabs and line ends are skipped, not looked up: "a\tb" is asked as "a", then "b".
        end = std::min(text.find_first_of(u"\t\r\n", start), text.size());
        if (const std::optional<char32_t> missing = CVGlyphs::of(*this).missing(text.substr(start, end - start)))
            return missing;
    }
    return std::nullopt;
}

std::u16string cvCharacterName(char32_t character) {
    return QString::asprintf("U+%04X", unsigned(character)).toStdU16String();
}

int cvFontHeightFromPoints(int points, int pixelsPerInch) {
    // 12 points at 96 pixels per inch give -16, and 10 points give -13, rounded from 13.33.
    return -int(std::lround(points * pixelsPerInch / 72.0));
}
