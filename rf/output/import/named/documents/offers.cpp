#include "rf/output/import/named/documents/offers.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/name_mapping.h"

#include <algorithm>
#include <ranges>

namespace {

constexpr int kNoColumn = RFNamedRows::kNoColumn;

} // namespace

RFOffers::RFOffers(const RFFilePaths& paths, const RFNamedRows::Columns& columns)
    : names(paths, columns), hasTables(std::ranges::any_of(paths.all, &RFFilePath::isTable)), m_all(paths),
      m_columns(columns), m_isField(m_paths.size()), m_isMark(m_isField), m_isThing(m_isField) {
    for (uint32_t path = 1; path < m_paths.size(); ++path) {
        const uint32_t above = m_paths[path].above;
        m_isMark[path] = !m_paths[path].isAttribute && (m_isMark[above] || m_isField[above]);
        m_isField[path] = !m_isMark[path] && holdsValue(path);
        if (m_isField[path] && names.column(path) != kNoColumn)
            m_filled.insert({above, names.column(path)});
        if (m_isField[path] && (names.column(path) != kNoColumn || names.calledColumn(path) != kNoColumn))
            m_fitting.push_back(path);
    }
    constexpr size_t kMostFitting = 2000;
    if (m_fitting.size() > kMostFitting)
        throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, u"it has no list: its records are all called otherwise, such as " +
                                                        m_paths[m_paths[m_fitting.back()].above].name);
    for (uint32_t path = 1; path < m_paths.size(); ++path) {
        const RFFilePath& above = m_paths[m_paths[path].above];
        const bool isWholeRecord = above.below.size() == 1 && isOfList(m_paths[path].above); // <line><item>...
        m_isThing[path] =
            isOfList(path) ||
            (!m_isMark[path] && !isWholeRecord && std::ranges::any_of(m_paths[path].below, [&](uint32_t field) {
                return (isIdentity(field) && !holdsRecord(path)) || isSaidAround(field, path);
            }));
    }
}

RFOffers::ByColumn RFOffers::to(uint32_t record) const {
    ByColumn offers;
    for (const uint32_t field : m_fitting | std::views::reverse) {
        const int own = names.column(field), called = names.calledColumn(field);
        const bool isOwn = field == record || m_paths[field].above == record,
                   isCalled = called != kNoColumn && (own == kNoColumn || !isOwn || m_columns.isNamed(called));
        const int column = isCalled ? called : own;
        if (const std::optional<RFOffer> found = offer(field, column, isCalled, record))
            take(offers, column, *found);
    }
    return offers;
}

std::optional<RFOffer> RFOffers::offer(uint32_t field, int column, bool isCalled, uint32_t record) const {
    if (record == 0 && m_paths[field].above == 0 && m_paths[field].repeats) // they are rows themselves
        return std::nullopt;
    const bool isNamed = m_columns.isNamed(column);
    uint32_t group = field == record ? record : m_paths[field].above;
    RFOffer offer = {{field}, group != record, isCalled};
    for (; !m_all.isAround(group, record); group = m_paths[group].above) {
        if (isNamed ? m_paths[group].hasSeveral : m_paths[group].repeats || (m_isThing[group] && !isCalled))
            return std::nullopt;
        offer.distance += names.holdsOne(group) ? 1 : 2; // the name in <Names> is nearer than that of a contact
    }
    if (isNamed && !isCalled) // the select does not tell which of several parts it means
        offer.distance = std::min(offer.distance, 1);
    if (group == record)
        return offer;
    const bool isFree = isCalled || (isNamed && m_paths[field].above == 0);
    if (!isFree && !goesDown(field, column, group))
        return std::nullopt;
    for (uint32_t inner = record; inner != group; inner = m_paths[inner].above) {
        offer.distance += RFOffer::kAround;
        offer.isShared |= m_paths[inner].repeats;
        if (!isFree && m_isThing[inner] && !isOfList(inner)) // the day of an order is not its customer's
            return std::nullopt;
    }
    return offer;
}

// To the records in a group. Of the whole document only an attribute does: <rates day="2026-01-31"><rate>...
bool RFOffers::goesDown(uint32_t field, int column, uint32_t group) const {
    const bool isOfOne = isIdentity(field) || m_columns.isKey(column);
    if (group == 0)
        return m_paths[field].isAttribute && m_paths[field].above == 0 && !isOfOne;
    // The payments in a bank's entry have its amount.
    return (!isOfOne || holdsOwnGroups(group)) && (!m_columns.isAmount(column) || holdsSide(m_paths[field].above));
}

void RFOffers::take(ByColumn& offers, int column, const RFOffer& offer) const {
    const auto [found, isNew] = offers.try_emplace(column, offer);
    RFOffer& known = found->second;
    if (isNew || offer.distance > known.distance)
        return;
    if (offer.distance < known.distance)
        known = offer;
    else if (isOneOf(known.fields[0], offer.fields[0], column))
        known.fields.push_back(offer.fields[0]);
    else
        known.isOpen = true;
}

// Whether a record has only one of two fields: a bank names who pays or who is paid, and seldom both. An amount may
// stand there in two currencies, which are mostly one.
bool RFOffers::isOneOf(uint32_t field, uint32_t other, int column) const {
    const std::u16string& name = m_paths[field].name;
    while (!m_all.isAround(m_paths[field].above, other))
        field = m_paths[field].above;
    while (m_paths[other].above != m_paths[field].above)
        other = m_paths[other].above;
    const RFFilePath& around = m_paths[m_paths[field].above];
    return m_paths[field].count + m_paths[other].count <= around.count ||
           (m_columns.isAmount(column) &&
            std::ranges::all_of(around.below, [&](uint32_t way) { return m_all.has(way, name); }));
}

// <remark lang="de"/> has no text, and neither has <price value="5"/>. A text may have marks in it: <b>H<i>2</i>O</b>.
bool RFOffers::holdsValue(uint32_t path) const {
    const RFFilePath& element = m_paths[path];
    const int column = names.column(path);
    if (element.isTable || isOwnGroup(path))
        return false;
    if (element.hasElements)
        return column > 0 && (element.hasText || (element.isJson && m_columns.holdsJson(column)));
    return element.hasText || !element.hasAttributes;
}

bool RFOffers::isIdentity(uint32_t field) const {
    const std::u16string name = rfPlainName(m_paths[field].name);
    return name == u"id" || name == u"name";
}

// Whether an element around the group has the same field: <group><price>5</price><article><price>7</price>... Then the
// article is a thing of its own.
bool RFOffers::isSaidAround(uint32_t field, uint32_t group) const {
    const int column = m_isField[field] ? names.column(field) : kNoColumn;
    for (uint32_t around = group; column != kNoColumn && around != 0 && (around == group || !m_isThing[around]);) {
        around = m_paths[around].above;
        if (m_filled.contains({around, column}))
            return true;
    }
    return false;
}

bool RFOffers::holdsOwnGroups(uint32_t path) const {
    return std::ranges::any_of(m_paths[path].below, [this](uint32_t below) { return isOwnGroup(below); });
}

// Services that keep records of any kind put what is in them beside their ids: {"id": 7, "attributes": {...}}.
bool RFOffers::holdsRecord(uint32_t group) const {
    constexpr std::u16string_view kNames[] = {u"attributes", u"properties", u"fields", u"_source"};
    return std::ranges::count(kNames, m_paths[group].name) > 0;
}

bool RFOffers::holdsSide(uint32_t group) const {
    return std::ranges::any_of(m_paths[group].below, [this](uint32_t field) {
        return m_isField[field] && m_paths[field].hasText && m_paths[field].isSide;
    });
}
