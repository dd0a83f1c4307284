#include "rf/output/import/named/documents/offers.h"

#include "rf/output/import/named/name_mapping.h"

#include <algorithm>

namespace {

constexpr uint32_t kNone = RFFilePath::kNone;
constexpr int kNoColumn = RFNamedRows::kNoColumn;

} // namespace

RFOffers::RFOffers(const RFFilePaths& paths, const RFNamedRows::Columns& columns)
    : names(paths, columns), m_paths(paths.all), m_columns(columns), m_isField(m_paths.size()), m_isThing(m_isField),
      m_filled(m_paths.size()), m_inner(m_paths.size()) {
    for (uint32_t path = 1; path < m_paths.size(); ++path) {
        m_isField[path] = !isMark(path) && holdsValue(path);
        m_filled[m_paths[path].above].insert(names.column(path));
    }
    for (uint32_t path = 1; path < m_paths.size(); ++path)
        m_isThing[path] = findThing(path);
    for (uint32_t path = uint32_t(m_paths.size()) - 1; path > 0; --path)
        if (!m_paths[path].repeats)
            for (const auto& [column, offer] : offersOf(path, Taker::around))
                take(m_inner[m_paths[path].above], column,
                     {offer.fields, offer.distance + 1, offer.isCalled, offer.isOpen});
    for (uint32_t path = 0; path < m_paths.size(); ++path)
        m_inwards.push_back(offersOf(path, Taker::inside));
}

void RFOffers::take(ByColumn& offers, int column, const RFOffer& offer) const {
    const auto [found, isNew] = offers.try_emplace(column, offer);
    RFOffer& known = found->second;
    if (isNew || offer.distance > known.distance)
        return;
    if (offer.distance < known.distance)
        known = offer;
    else if (m_columns.isAmount(column) || areInTurn(offer.fields[0], known.fields[0]))
        known.fields.insert(known.fields.end(), offer.fields.begin(), offer.fields.end());
    else
        known.isOpen = true;
}

// Whether a row has only one of the two fields: a bank names who pays or who is paid, and seldom both.
bool RFOffers::areInTurn(uint32_t field, uint32_t other) const {
    const uint32_t group = m_paths[field].above, otherGroup = m_paths[other].above, around = m_paths[group].above;
    return group == otherGroup || (around == m_paths[otherGroup].above &&
                                   m_paths[group].count + m_paths[otherGroup].count <= m_paths[around].count);
}

RFOffers::ByColumn RFOffers::offersOf(uint32_t path, Taker taker) const {
    const bool isForeign = taker == Taker::around && m_isThing[path];
    ByColumn offers;
    for (const auto& [column, offer] : m_inner[path])
        if (offer.isCalled || !isForeign)
            take(offers, column, offer);
    const auto takeField = [&](uint32_t field) {
        if (!m_isField[field])
            return;
        const int own = names.column(field), called = names.calledColumn(field);
        const bool isHidden = isForeign || (taker == Taker::inside && isIdentity(field) && !holdsOwnGroups(path));
        if (called != kNoColumn && (own == kNoColumn || taker != Taker::itself))
            take(offers, called, {{field}, 0, true});
        else if (own != kNoColumn && !isHidden)
            take(offers, own, {{field}, 0, false});
    };
    if (taker == Taker::itself)
        takeField(path);
    std::ranges::for_each(m_paths[path].below, takeField);
    return offers;
}

// Adds what the elements around the row offer. A single thing such as the customer of an order takes only what names
// its group: the "no" of the order is not the customer's.
RFOffers::ByColumn RFOffers::to(uint32_t row, Around around) const {
    ByColumn offers = of(row);
    bool isOneOfRows = true;
    constexpr int kFarther = 1 << 10; // than all that is inside
    int distance = kFarther;
    for (uint32_t inner = row; inner != 0; ++distance) {
        if (around == Around::ofItAlone && m_paths[inner].repeats)
            break;
        isOneOfRows &= names.isOfList(inner) || !m_isThing[inner];
        inner = m_paths[inner].above;
        for (const auto& [column, offer] : m_inwards[inner])
            if (offer.isCalled || (isOneOfRows && inner != 0))
                take(offers, column, {offer.fields, distance, offer.isCalled, offer.isOpen});
    }
    return offers;
}

// <remark lang="de"/> is a remark without a text, unlike <price value="5"/>. A text may have marks in it:
// <name>Chair<br/>red</name>.
bool RFOffers::holdsValue(uint32_t path) const {
    const RFFilePath& element = m_paths[path];
    const int column = names.column(path);
    if (element.isJson && column > 0 && m_columns.holdsJson(column))
        return true;
    const bool isKnown =
        column != kNoColumn && (element.hasText || std::ranges::none_of(element.below, [&](uint32_t inner) {
                                    return names.calledColumn(inner) == column;
                                }));
    return element.hasElements ? element.hasText && isKnown
                               : element.hasText || !element.hasAttributes || (isKnown && !element.repeats);
}

bool RFOffers::isIdentity(uint32_t field) const {
    const std::u16string name = rfPlainName(m_paths[field].name);
    return name == u"id" || name == u"name" || (names.column(field) > 0 && m_columns.isKey(names.column(field)));
}

bool RFOffers::holdsOwnGroups(uint32_t path) const {
    return std::ranges::any_of(m_paths[path].below, [this](uint32_t below) { return m_paths[below].isOwnGroup; });
}

// Services that keep records of any kind put what is in them beside their ids: {"id": 7, "attributes": {...}}.
bool RFOffers::holdsRecord(uint32_t group) const {
    const std::u16string& name = m_paths[group].name;
    return name == u"attributes" || name == u"properties" || name == u"_source";
}

bool RFOffers::findThing(uint32_t path) const {
    return names.isOfList(path) || std::ranges::any_of(m_paths[path].below, [&](uint32_t field) {
               return (isIdentity(field) && !holdsRecord(path)) || isSaidAround(field, path);
           });
}

// Whether an element around the group has the same field: <group><price>5</price><article><price>7</price>... Then the
// article is a thing of its own.
bool RFOffers::isSaidAround(uint32_t field, uint32_t group) const {
    const int column = names.column(field);
    for (uint32_t around = group; column != kNoColumn && around != 0 && !m_isThing[around];) {
        around = m_paths[around].above;
        if (m_filled[around].contains(column))
            return true;
    }
    return false;
}

bool RFOffers::isInside(uint32_t path, uint32_t other) const {
    while (path != kNone && path != other)
        path = m_paths[path].above;
    return path == other;
}
