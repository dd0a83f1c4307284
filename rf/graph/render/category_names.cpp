/*
 * Finds a look in which the names of categories fit along their axis. A Writer tries one
 * arrangement after another, from mild to drastic, and each in shrinking fonts until one of the
 * fit methods agrees. A fit method that wraps does so on a copy and replaces the caller's names
 * only on success, so a failed try leaves nothing behind. The resulting look then tells how far
 * slanted names pass the edge of the chart.
 */
#include "rf/graph/render/category_names.h"

#include "rf/graph/render/scene/lettering.h"

#include <algorithm>
#include <cmath>

namespace {

using Names = std::vector<BGRShownText>;

constexpr int kMostLines = 4;
constexpr int kNarrowest = 3; // of a name that is wrapped, in lines: the words of shorter ones belong together
constexpr int kLevel = 0, kSlanted = 450, kUpright = 900;

// Escapement counts tenths of a degree, so 450 is 45 degrees, or about 0.785 here.
double angleOf(const BGRLettering& lettering) {
    return lettering.escapement() * 3.141592 / 1800;
}

class Writer {
public:
    // The places must ask for at least every first name: loops advance by this number and fitBelow
    // divides by it.
    Writer(const QMCPPDISPLAYDEF& usual, Names& names, const BGRNamePlaces& places)
        : m_usual(usual), m_names(names), m_places(places), m_every(size_t(places.every)),
          m_spacing(places.spacing * places.every) {}

    QMCPPDISPLAYDEF write() {
        constexpr int kFewestNames = 6, kFewestDates = 4;
        const int own = m_usual.font.escapement;
        if (m_names.empty() || m_spacing <= 0)
            return m_usual;
        // A chart that sets its own turn keeps it; only the size is adapted, and neighbours may
        // come too close for all to be shown.
        if (own != kLevel)
            return inFittingSize(own, false);
        if (!m_places.areNames && shownWhenLevel() >= kFewestDates)
            return m_usual;
        // Turned letters are read more easily than tiny ones.
        for (const int smallest : {std::max(m_usual.font.height * 3 / 4, m_places.smallest), m_places.smallest}) {
            // The first round stops at three quarters of the usual height, say 9 of 12, and tries
            // all turns there. Only then does the second go down to the smallest legible size.
            m_smallest = smallest;
            for (const int turn : {kLevel, kSlanted, kUpright})
                if ((m_places.isHorizontal && m_places.mayTurn) || turn == kLevel)
                    if (QMCPPDISPLAYDEF look = inFittingSize(turn, true); m_fits)
                        return look;
        }
        // From here on words may be broken anywhere. A vertical axis has no further choice and
        // takes this look even if it does not fit.
        m_breaksWords = true;
        if (QMCPPDISPLAYDEF look = inFittingSize(own, true); m_fits || !m_places.isHorizontal)
            return look;
        // Only some of them are shown then, or the beginning of each.
        if (shownWhenLevel() >= kFewestNames)
            return m_usual;
        // The last resort no longer asks that lines keep clear of their neighbours. Upright names
        // are returned whether they fit or not.
        QMCPPDISPLAYDEF slanted = inFittingSize(kSlanted, false);
        return m_fits ? slanted : inFittingSize(kUpright, false);
    }

    // A slanted name 60 wide whose place is 40 from the edge reaches 20 beyond it. Without slanted
    // lettering the result is 0.
    int beyondEdge(const QMCPPDISPLAYDEF& look) const {
        const BGRLettering lettering(look);
        double most = 0;
        for (size_t i = 0; lettering.isSlanted() && i < m_names.size(); i += m_every)
            most = std::max(most, lettering.RotatedTextExtent(m_names[i].text).width - placeOf(i));
        return int(std::ceil(most));
    }

private:
    // In the smallest one when they fit in none.
    QMCPPDISPLAYDEF inFittingSize(int turn, bool showsAll) {
        // Each try starts from the usual look again, so that shrinking for one turn does not carry
        // over to the next.
        QMCPPDISPLAYDEF look = m_usual;
        look.font.escapement = turn;
        // The look is captured by reference, so each call measures it as it stands then. The last
        // answer stays in m_fits, which write() reads after the call.
        auto fits = [&] {
            const BGRLettering lettering(look);
            return m_fits = !m_places.isHorizontal ? fitBeside(lettering)
                            : turn == kLevel       ? fitBelow(lettering)
                                                   : fitTurned(lettering, showsAll);
        };
        zivShrinkUntil(look, fits, m_smallest);
        return look;
    }

    std::u16string wrapped(const BGRLettering& lettering, std::u16string_view name, int width) const {
        return m_breaksWords ? lettering.wrappedAnywhere(name, width) : lettering.wrapped(name, width);
    }

    // Each within its share of the axis; the edges of the chart push the outer ones inwards.
    bool fitBelow(const BGRLettering& lettering) {
        const int air = lettering.lineHeight() / 3;
        // Rounded up, since the first name is always among the wanted: 10 names, every third, are
        // 4.
        const size_t count = (m_names.size() + m_every - 1) / m_every;
        const int width = int(std::min(m_spacing, m_places.length / double(count))) - air;
        if (width <= 0)
            return false;
        Names names = m_names;
        // Lets the first name start right at 0, as no neighbour needs air before it.
        double end = -air;
        for (size_t i = 0; i < names.size(); i += m_every) {
            if (width >= kNarrowest * lettering.lineHeight())
                names[i].text = wrapped(lettering, names[i].text, width);
            const CVSize size = lettering.MeasureTextBlock(names[i].text);
            // A name 60 wide at place 20 would start at -10 and is moved to 0. The inner max keeps
            // the upper bound from falling below the lower one, which std::clamp does not allow,
            // when a name is wider than the chart.
            const double start =
                std::clamp(placeOf(i) - size.width / 2., 0., std::max(0., double(m_places.length - size.width)));
            if (start < end + air || size.height > std::min(m_places.room, kMostLines * lettering.lineHeight()))
                return false;
            end = start + size.width;
        }
        m_names = std::move(names);
        return true;
    }

    bool fitBeside(const BGRLettering& lettering) {
        Names names = m_names;
        // Every name is measured here, even those that will be left out, though the spacing is
        // that of the wanted ones.
        for (BGRShownText& name : names) {
            if (lettering.escapement() == kLevel)
                name.text = wrapped(lettering, name.text, m_places.room);
            const CVSize size = lettering.RotatedTextExtent(name.text);
            // Slanted ones lie over each other like tiles.
            const double share =
                lettering.isSlanted() ? lettering.lineHeight() / std::abs(std::cos(angleOf(lettering))) : size.height;
            if (size.width > m_places.room || share > m_spacing)
                return false;
        }
        m_names = std::move(names);
        return true;
    }

    // Turned names end at their places and reach to the left.
    bool fitTurned(const BGRLettering& lettering, bool showsAll) const {
        // Between parallel slanted lines there is less room than between their places: a spacing
        // of 20 leaves about 14 at 45 degrees, but all 20 when upright.
        if (showsAll && lettering.lineHeight() > m_spacing * std::abs(std::sin(angleOf(lettering))))
            return false;
        for (size_t i = 0; i < m_names.size(); i += m_every) {
            const CVSize size = lettering.RotatedTextExtent(m_names[i].text);
            // The first name has the least room to its left: at place 30 with 20 to spare, it may
            // be 50 wide.
            if (size.height > m_places.room || size.width > placeOf(i) + m_places.spare)
                return false;
        }
        return true;
    }

    int shownWhenLevel() const {
        const BGRLettering lettering(m_usual);
        const double axis = m_places.spacing * double(m_names.size());
        if (!m_places.isHorizontal)
            return int(axis / lettering.lineHeight());
        int widest = 1;
        for (const BGRShownText& name : m_names)
            widest = std::max(widest, lettering.MeasureTextBlock(name.text).width);
        return int(axis / (widest + lettering.lineHeight() / 4.));
    }

    double placeOf(size_t name) const { return m_places.first + m_places.spacing * double(name); }

    const QMCPPDISPLAYDEF& m_usual;
    Names& m_names;
    const BGRNamePlaces& m_places;
    const size_t m_every;
    const double m_spacing; // of those that are wanted
    bool m_fits = false;    // as they were written last
    bool m_breaksWords = false;
    int m_smallest = m_places.smallest; // height of their font
};

} // namespace

BGRWrittenNames zivWriteNames(const QMCPPDISPLAYDEF& usual, std::vector<BGRShownText>& names,
                              const BGRNamePlaces& places) {
    // The writer refers to the caller's names, so beyondEdge has to come after write(), when they
    // have their final line breaks.
    Writer writer(usual, names, places);
    const QMCPPDISPLAYDEF look = writer.write();
    return {look, std::min(writer.beyondEdge(look), places.spare)};
}
