#include "rf/output/import/named/documents/offers.h"

#include "rf/output/import/named/name_mapping.h"

#include <algorithm>

namespace {

constexpr uint32_t kNone = RFFilePath::kNone;
constexpr int kNoColumn = RFNamedRows::kNoColumn;

} // namespace

RFOffers::RFOffers(const RFFilePaths& paths, const RFNamedRows::Columns& columns)
    : names(paths, columns), hasTables(std::ranges::any_of(paths.all, &RFFilePath::isTable)), m_all(paths),
      m_columns(columns), m_groupMark(m_paths[0].name + u"_group"), m_isField(m_paths.size()), m_isMark(m_isField),
      m_isThing(m_isField), m_filled(m_paths.size()), m_inner(m_paths.size()) {
    for (uint32_t path = 1; path < m_paths.size(); ++path) {
        const uint32_t above = m_paths[path].above;
        m_isMark[path] = !m_paths[path].isAttribute && (m_isMark[above] || m_isField[above]);
        m_isField[path] = !m_isMark[path] && holdsValue(path);
        if (m_isField[path] && names.column(path) != kNoColumn)
            m_filled[above].insert(names.column(path));
    }
    for (uint32_t path = 1; path < m_paths.size(); ++path)
        m_isThing[path] = !m_isMark[path] && findThing(path);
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
    else if (areInTurn(offer.fields[0], known.fields[0]) ||
             (m_columns.isAmount(column) && sayTheSame(offer.fields[0], known.fields[0])))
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

// Whether two fields are one amount, told in two currencies that are mostly the same:
// <AmtDtls><InstdAmt><Amt>5</Amt></InstdAmt><TxAmt><Amt>5</Amt></TxAmt></AmtDtls>.
bool RFOffers::sayTheSame(uint32_t field, uint32_t other) const {
    constexpr size_t kMostWays = 4;
    const uint32_t around = m_paths[m_paths[field].above].above;
    return around == m_paths[m_paths[other].above].above && m_paths[around].below.size() <= kMostWays &&
           std::ranges::all_of(m_paths[around].below,
                               [&](uint32_t group) { return m_all.has(group, m_paths[field].name); });
}

RFOffers::ByColumn RFOffers::offersOf(uint32_t path, Taker taker) const {
    const bool isForeign = taker == Taker::around && m_isThing[path];
    ByColumn offers;
    for (const auto& [column, offer] : m_inner[path])
        if (offer.isCalled || !isForeign)
            take(offers, column, offer);
    const auto takeField = [&](uint32_t field) {
        const int own = names.column(field), called = names.calledColumn(field);
        const bool isHidden = isForeign || (taker == Taker::inside && isIdentity(field) && !holdsOwnGroups(path));
        if (m_isField[field] && called != kNoColumn && (own == kNoColumn || taker != Taker::itself))
            take(offers, called, {{field}, 0, true});
        else if (m_isField[field] && own != kNoColumn && !isHidden)
            take(offers, own, {{field}, 0, false});
    };
    if (taker == Taker::itself)
        takeField(path);
    for (const uint32_t field : m_paths[path].below)
        if (!m_paths[field].repeats || (taker != Taker::inside && path != 0))
            takeField(field);
    return offers;
}

// Adds what the elements around the row offer. A single thing such as the customer of an order takes only what names
// its group: the "no" of the order is not the customer's.
RFOffers::ByColumn RFOffers::to(uint32_t row, Around around) const {
    ByColumn offers = of(row);
    bool isOneOfRows = true;
    for (uint32_t inner = row, distance = RFOffer::kAround; inner != 0 && !hasTables; ++distance) {
        if (around == Around::ofItAlone && m_paths[inner].repeats)
            break;
        isOneOfRows &= isOfList(inner) || !m_isThing[inner];
        inner = m_paths[inner].above;
        for (const auto& [column, offer] : m_inwards[inner])
            if (offer.isCalled || (isOneOfRows && (inner != 0 || isAboutAll(offer)) && !isSumOfRows(column, offer)))
                take(offers, column, {offer.fields, int(distance), offer.isCalled, offer.isOpen});
    }
    return offers;
}

// <rates day="2026-01-31"><rate>...: an attribute of the whole document, and not its name.
bool RFOffers::isAboutAll(const RFOffer& offer) const {
    const uint32_t field = offer.fields[0];
    return m_paths[field].isAttribute && m_paths[field].above == 0 && !isIdentity(field);
}

// The total of an order is not that of each item. But payments have the amount of a bank's entry, beside its side.
bool RFOffers::isSumOfRows(int column, const RFOffer& offer) const {
    const std::vector<uint32_t>& beside = m_paths[m_paths[offer.fields[0]].above].below;
    return m_columns.isAmount(column) && std::ranges::none_of(beside, [this](uint32_t field) {
               return m_paths[field].hasText && m_paths[field].isSide;
           });
}

// <remark lang="de"/> is a remark without a text, unlike <price value="5"/>. A text may have marks in it:
// <name>Chair<br/>red</name>.
bool RFOffers::holdsValue(uint32_t path) const {
    const RFFilePath& element = m_paths[path];
    const int column = names.column(path);
    if (element.isJson && element.hasElements && column > 0 && m_columns.holdsJson(column))
        return true;
    if (element.isTable || isOwnGroup(path))
        return false;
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
    return std::ranges::any_of(m_paths[path].below, [this](uint32_t below) { return isOwnGroup(below); });
}

// Services that keep records of any kind put what is in them beside their ids: {"id": 7, "attributes": {...}}.
bool RFOffers::holdsRecord(uint32_t group) const {
    const std::u16string& name = m_paths[group].name;
    return name == u"attributes" || name == u"properties" || name == u"_source";
}

bool RFOffers::findThing(uint32_t path) const {
    if (hasTables || isOfList(path))
        return !hasTables || m_paths[path].isTable;
    return std::ranges::any_of(m_paths[path].below, [&](uint32_t field) {
        return (isIdentity(field) && !holdsRecord(path)) || isSaidAround(field, path);
    });
}

// Whether an element around the group has the same field: <group><price>5</price><article><price>7</price>... Then the
// article is a thing of its own.
bool RFOffers::isSaidAround(uint32_t field, uint32_t group) const {
    const int column = m_isField[field] ? names.column(field) : kNoColumn;
    for (uint32_t around = group; column != kNoColumn && around != 0 && (around == group || !m_isThing[around]);) {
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
