// The places of a stored record. One list of places serves both ways: it fills the record while an image is saved and
// the object while one is loaded. The order of its lines numbers the entries.
//
//     void linePlaces(RFImageRecord record, RFLineGob& line) {
//         record.expressions(108, {u"x1", u"y1", u"x2", u"y2"});   // attributes by name: their rows know their kinds
//         record.int16(124, line.tabSequence);
//     }
#pragma once

#include "rf/engine/definition/object.h"
#include "rf/storage/image/entries.h"

#include <functional>
#include <initializer_list>

class RFImageRecord {
public:
    using Names = std::initializer_list<std::u16string_view>;
    using Places = std::function<void(RFImageRecord)>;

    RFImageRecord(RFImageWriter& writer, uint32_t entry) : writer(&writer), entry(entry) {}
    RFImageRecord(RFImageReader&, uint32_t entry, RFImageReader::Use);

    bool isLoading() const { return reader != nullptr; }
    RFInstance& instance() const { return reader ? reader->context.instance : writer->instance; }
    size_t loadedSize() const { return m_bytes.size(); }
    // The load or save fails when `isSo` is false.
    bool require(bool isSo) const;
    // Whether a field lies behind the end of a loaded record, because a later release than the file's added it. Its
    // value is not changed then.
    bool isMissing(size_t offset) const { return reader && m_base + offset >= m_bytes.size(); }

    // The same record, with offsets that count from a block inside it, or with the attributes of an object.
    RFImageRecord at(size_t offset) const;
    RFImageRecord of(RFObject& object, std::u16string_view prefix = {}) const;

    // Numbers, enums, bools and RFFlags.
    void int8(size_t offset, auto& value) const { number<uint8_t>(offset, value); }
    void int16(size_t offset, auto& value) const { number<int16_t>(offset, value); }
    void int32(size_t offset, auto& value) const { number<int32_t>(offset, value); }
    void int16s(size_t offset, auto&... values) const { (int16((offset += 2) - 2, values), ...); }
    void int32s(size_t offset, auto&... values) const { (int32((offset += 4) - 4, values), ...); }
    using Bits = std::initializer_list<std::pair<uint32_t, bool*>>;
    void bits16(size_t offset, Bits bits) const { flagWord<uint16_t>(offset, bits); }
    void bits32(size_t offset, Bits bits) const { flagWord<uint32_t>(offset, bits); }
    // A value that follows from others. It is written, but ignored when loading.
    template <typename Stored>
    void derived(size_t offset, Stored value) const {
        if (writer)
            writer->putNumber(entry, m_base + offset, value);
    }
    template <typename Stored>
    Stored read(size_t offset) const {
        Stored value = 0;
        readInto(&value, offset, sizeof(value));
        return value;
    }

    // References to entries of their own. An empty text has none.
    void text(size_t offset, std::u16string&) const;
    void text(size_t offset, std::optional<std::u16string>&) const;
    void texts(size_t offset, auto&... values) const { (text((offset += 4) - 4, values), ...); }
    void expression(size_t offset, RFProperty&, RFExprKind = RFExprKind::longInteger, RFAxis = RFAxis::none) const;
    void expression(size_t offset, std::u16string_view attribute) const;
    void expressions(size_t offset, Names attributes) const;

    // A record that this one refers to. Several records may refer to a shared one. With size 0 nothing is saved.
    void part(size_t offset, size_t size, const Places&) const;
    void sharedPart(size_t offset, size_t size, const Places&) const;

    // A part that holds a count and, from offset 4 on, so many items. An empty list has none.
    template <typename Item>
    void list(size_t offset, std::vector<Item>& items, size_t itemSize, auto places) const {
        part(offset, items.empty() ? 0 : 4 + items.size() * itemSize, [&](RFImageRecord list) {
            list.count(0, items, 4, itemSize);
            for (size_t index = 0; index < items.size(); ++index)
                places(list.at(4 + index * itemSize), items[index]);
        });
    }
    // The 16-bit count of items that lie in this record.
    template <typename Item>
    void count(size_t offset, std::vector<Item>& items, size_t firstItem, size_t itemSize) const {
        size_t size = items.size();
        int16(offset, size);
        if (isLoading() && require(size <= INT16_MAX && firstItem + size * itemSize <= loadedSize()))
            items.resize(size);
    }

    // Records that name the next and the previous one. Loading goes on as long as there is a next one, so the places
    // make the item when its index is new. Gives the last entry.
    struct Chain {
        size_t count;
        std::function<size_t(size_t index)> size;
        size_t next = 0, previous = 4;
    };
    uint32_t chain(size_t offset, const Chain&, const std::function<void(RFImageRecord, size_t index)>& places) const;

    RFImageWriter* writer = nullptr;
    RFImageReader* reader = nullptr;
    uint32_t entry;

private:
    template <typename Stored, typename Value>
    void number(size_t offset, Value& value) const {
        if (isMissing(offset))
            return;
        if constexpr (requires { value.word(); }) {
            auto word = value.word();
            number<Stored>(offset, word);
            value = Value::fromWord(word);
        } else if (reader) {
            value = Value(read<Stored>(offset));
        } else if (require(Value(Stored(value)) == value)) {
            derived(offset, Stored(value));
        }
    }
    template <typename Word>
    void flagWord(size_t offset, Bits bits) const {
        if (isMissing(offset))
            return;
        Word word = 0;
        for (const auto& [bit, isOn] : bits)
            word |= *isOn ? Word(bit) : 0;
        number<Word>(offset, word);
        for (const auto& [bit, isOn] : bits)
            *isOn = (word & bit) != 0;
    }
    void readInto(void* value, size_t offset, size_t size) const;
    void partAs(RFImageReader::Use, size_t offset, size_t size, const Places&) const;

    std::string_view m_bytes; // while loading
    size_t m_base = 0;
    RFObject* m_object = nullptr;
    std::u16string_view m_prefix;
};
