/*
 * Finds the prepared format for a text and a group of types: first in a ring of recent entries,
 * then in that group's map, where a new text is prepared and stored. The ring points into the
 * maps, so whatever empties a map must empty the ring too. A new region empties them all, because
 * formats are prepared for one region.
 */
#include "rf/engine/report/display_formats.h"

namespace {

// Formats that an expression makes anew for every row must not fill the memory.
constexpr size_t kMostFormats = 1000;

constexpr std::u16string_view kForEditing = u"\n";

std::u16string_view standardFormat(RFValueType type) {
    switch (type) {
    case RFValueType::datetime:
        return u"[shortdate] [time]";
    case RFValueType::date:
        return u"[shortdate]";
    case RFValueType::time:
        return u"[time]";
    default:
        return u"[general]";
    }
}

// All kinds of numbers share their formats, and so do both kinds of text. What has no format shows nothing.
RFValueType groupOf(RFValueType type) {
    if (rfIsNumeric(type))
        return RFValueType::number;
    return rfIsDateTime(type) ? type : RFValueType::string;
}

} // namespace

const ShrDisplayFormat& RFDisplayFormats::find(std::u16string_view text, RFValueType type) {
    type = groupOf(type);
    for (const Recent& recent : m_recent)
        if (recent.type == type && recent.prepared->first == text)
            return recent.prepared->second;
    const Prepared::value_type& prepared = prepare(text, type);
    // Slots are filled in turn: after slot 7 comes 8 % 8 = 0 again. The pointer outlasts later
    // insertions, since an unordered_map does not move its elements when it grows.
    m_recent[m_nextRecent++ % m_recent.size()] = {type, &prepared};
    return prepared.second;
}

const RFDisplayFormats::Prepared::value_type& RFDisplayFormats::prepare(std::u16string_view text, RFValueType type) {
    Prepared& prepared = m_prepared[size_t(type)];
    if (auto found = prepared.find(text); found != prepared.end())
        return *found;
    if (prepared.size() >= kMostFormats) {
        prepared.clear();
        m_recent = {};
    }
    auto format = ShrDisplayFormat::prepare(text, type, *m_region);
    // The substitute is stored under the text that failed, so that text is not tried again for
    // every row.
    if (!format)
        format = ShrDisplayFormat::prepare(standardFormat(type), type, *m_region);
    return *prepared.emplace(text, std::move(*format)).first;
}

const ShrDisplayFormat& RFDisplayFormats::forEditing(RFValueType type) {
    type = groupOf(type);
    Prepared& prepared = m_prepared[size_t(type)];
    if (auto found = prepared.find(kForEditing); found != prepared.end())
        return found->second;
    // This may empty the very map that prepared refers to, so the form is added only afterwards.
    ShrDisplayFormat form = find({}, type).editForm();
    return prepared.emplace(kForEditing, std::move(form)).first->second;
}

void RFDisplayFormats::setRegion(std::shared_ptr<const ShrRegion> region) {
    m_region = std::move(region);
    m_prepared = {};
    m_recent = {};
}
