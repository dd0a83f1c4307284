/*
 * Moves fields between objects and numbered records, in the direction that the reader or writer of
 * the record decides. A record is a light value: at and of return changed copies that share the
 * same entry. Texts, expressions and further records have entries of their own, and the field
 * holds just their number. A failed check clears the isSound flag of the reader or writer but
 * throws nothing, so callers must look at the result or at that flag before they rely on what was
 * loaded.
 */
#include "rf/storage/image/record.h"

#include <algorithm>
#include <cstring>

RFImageRecord::RFImageRecord(RFImageReader& reader, uint32_t entry, RFImageReader::Use use)
    : reader(&reader), entry(entry), m_bytes(reader.open(entry, use)) {}

bool RFImageRecord::require(bool isSo) const {
    // The &= makes a failure stick, and the result is the state of the whole load or save: after
    // one failure even require(true) gives false.
    return (reader ? reader->isSound : writer->isSound) &= isSo;
}

RFImageRecord RFImageRecord::at(size_t offset) const {
    RFImageRecord block = *this;
    block.m_base += offset;
    return block;
}

RFImageRecord RFImageRecord::of(RFObject& object, std::u16string_view prefix) const {
    RFImageRecord record = *this;
    record.m_object = &object;
    record.m_prefix = prefix;
    return record;
}

void RFImageRecord::readInto(void* value, size_t offset, size_t size) const {
    // In a record of 10 bytes, a 4-byte field at 12 is missing and keeps its value, but one at 8
    // is cut in two and fails the load.
    if (isMissing(offset) || !require(m_base + offset + size <= m_bytes.size()))
        return;
    std::memcpy(value, m_bytes.data() + m_base + offset, size);
    if (reader->isSwapped)
        std::reverse(static_cast<char*>(value), static_cast<char*>(value) + size);
}

void RFImageRecord::text(size_t offset, std::u16string& value) const {
    if (isMissing(offset))
        return;
    if (reader)
        value = reader->text(read<uint32_t>(offset));
    else if (!value.empty())
        derived(offset, writer->addText(value));
}

void RFImageRecord::text(size_t offset, std::optional<std::u16string>& value) const {
    if (reader && reader->has(read<uint32_t>(offset)))
        text(offset, value.emplace());
    else if (writer && value)
        derived(offset, writer->addText(*value));
}

void RFImageRecord::expression(size_t offset, RFProperty& property, RFExprKind kind, RFAxis axis) const {
    if (isMissing(offset))
        return;
    if (reader)
        property = reader->expression(read<uint32_t>(offset), kind, axis);
    else
        derived(offset, writer->addExpression(property.get()));
}

void RFImageRecord::expression(size_t offset, std::u16string_view attribute) const {
    // No reference leaves the property as it was. The lookup is passed over as well, so an unknown
    // attribute fails the load only when something is stored for it.
    if (reader && read<uint32_t>(offset) == 0)
        return;
    const RFAttributeTable& table = m_object->attributes();
    const auto [row, member] = m_prefix.empty() ? table.memberOf(*m_object, attribute)
                                                : table.memberOf(*m_object, std::u16string(m_prefix).append(attribute));
    if (require(member && row->codec->forEachProperty))
        row->codec->forEachProperty(*row, member, [&](RFProperty& property, const RFAttribute& found) {
            expression(offset, property, found.kind, found.axis);
        });
}

void RFImageRecord::expressions(size_t offset, Names attributes) const {
    for (std::u16string_view attribute : attributes)
        expression((offset += 4) - 4, attribute);
}

void RFImageRecord::partAs(RFImageReader::Use use, size_t offset, size_t size, const Places& places) const {
    if (reader ? !reader->has(read<uint32_t>(offset)) : size == 0)
        return;
    RFImageRecord part =
        reader ? RFImageRecord(*reader, read<uint32_t>(offset), use) : RFImageRecord(*writer, writer->add(size));
    derived(offset, part.entry);
    part.m_object = m_object;
    part.m_prefix = m_prefix;
    places(part);
}

void RFImageRecord::part(size_t offset, size_t size, const Places& places) const {
    partAs(RFImageReader::Use::record, offset, size, places);
}

void RFImageRecord::sharedPart(size_t offset, size_t size, const Places& places) const {
    partAs(RFImageReader::Use::shared, offset, size, places);
}

uint32_t RFImageRecord::chain(size_t offset, const Chain& chain,
                              const std::function<void(RFImageRecord, size_t)>& places) const {
    RFImageRecord holder = *this;
    uint32_t last = 0;
    for (size_t index = 0; reader ? reader->has(holder.read<uint32_t>(offset)) : index < chain.count; ++index) {
        // The part runs on a copy, because its callback replaces holder by the new link, whose
        // next field the following round reads. With the entries 5, 9 and 12, the previous ones
        // are 0, 5 and 9, and the result is 12.
        RFImageRecord(holder).part(offset, reader ? 0 : chain.size(index), [&](RFImageRecord link) {
            link.derived(chain.previous, std::exchange(last, link.entry));
            places(link, index);
            holder = link;
        });
        offset = chain.next;
    }
    return last;
}
