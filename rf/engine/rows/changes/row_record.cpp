/*
 * Turns a row record, and the notes kept about a row, into bytes of a blob stream and reads them
 * back. Each writer has a reader that takes the same fields in the same order; items of a record
 * carry no column number, so both sides must work with the same column types and the same choice
 * of blobs. A mark byte before a value tells whether it is null, is an original value or is
 * missing altogether. The readers do not stop at unsound input: they call fail() on the stream and
 * return what they have, so a caller has to look at the stream before it uses the result.
 */
#include "rf/engine/rows/changes/row_record.h"

#include "rf/engine/objects/blob_source.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/text.h"
#include "runtime/value/clocks.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace {

// What stands before a value, before an original value, and in place of the items of a row that was saved.
enum class Mark : uint8_t { value = 0, null = 1, original = 2, nullOriginal = 3, noOriginal = 4, savedRow = 5 };

void writeMark(RF_MI_DATA_BLOB& stream, Mark mark) {
    stream.writeByte(uint8_t(mark));
}

// The value must not be null, as nothing here tells null from a value; callers write a mark first.
// What falls to the default is taken for a date or time, so they also leave out types that do not
// travel.
void writeValue(RF_MI_DATA_BLOB& stream, const RFValueView& value) {
    switch (value.type) {
    case RFValueType::string:
        return stream.WriteText(value.text);
    case RFValueType::number:
        return stream.WriteDouble(value.number);
    case RFValueType::decimal:
        return stream.writeDecimal(value.decimal);
    case RFValueType::real:
        return stream.writeReal(value.real);
    case RFValueType::longInteger:
        return stream.WriteInt32(value.longInteger);
    case RFValueType::unsignedLong:
        // The 32 bits stay as they are: 4294967295 travels as -1, and readValue casts it back.
        return stream.WriteInt32(int32_t(value.unsignedLong));
    default:
        return stream.writeDateTime(value.dateTime);
    }
}

// No original and an original that is null are different states, so each has its own mark. Neither
// has a value after it.
void writeOriginal(RF_MI_DATA_BLOB& stream, const std::optional<RFValue>& original) {
    if (!original)
        return writeMark(stream, Mark::noOriginal);
    writeMark(stream, original->isNull() ? Mark::nullOriginal : Mark::original);
    if (!original->isNull())
        writeValue(stream, *original);
}

// The length stands there twice: first counting the second one as well, then with its lowest byte first. A blob has no
// original value.
void writeBlob(RF_MI_DATA_BLOB& stream, const std::optional<std::string>& bytes) {
    writeMark(stream, bytes ? Mark::value : Mark::null);
    if (!bytes)
        return;
    // Three bytes of content give 7, then 3 0 0 0, the three bytes and a closing zero that neither
    // length counts.
    stream.WriteInt32(int32_t(bytes->size() + 4));
    for (int shift = 0; shift < 32; shift += 8)
        stream.writeByte(uint8_t(bytes->size() >> shift));
    for (const char byte : *bytes)
        stream.writeByte(uint8_t(byte));
    stream.writeByte(0);
}

// Reads what writeBlob wrote. After a null mark nothing more belongs to the blob, so the stream is
// left right behind it.
std::optional<std::string> readBlob(RF_MI_DATA_BLOB_ITER& stream) {
    const Mark mark = Mark(stream.ReadByte());
    if (mark == Mark::null)
        return std::nullopt;
    const int64_t outerLength = stream.ReadInt32();
    int64_t length = 0;
    // The length is put together in 64 bits, so a set top bit makes it large instead of negative,
    // and adding 4 cannot overflow.
    for (int shift = 0; shift < 32; shift += 8)
        length |= int64_t(stream.ReadByte()) << shift;
    if (mark != Mark::value || length + 4 != outerLength)
        stream.fail();
    // The bytes are added one at a time and no room is taken ahead, so a false length ends with
    // the stream instead of asking for that much memory.
    std::string bytes;
    while (stream.isGood() && std::ssize(bytes) < length)
        bytes += char(stream.ReadByte());
    stream.ReadByte();
    return bytes;
}

// False for a date or time that no calendar and no clock knows.
bool isSound(const RFDateTime& value) {
    // The month is kept from 0 but checked from 1, hence the added one. A part that the value does
    // not have counts as sound.
    bool dateIsSound =
        !value.hasDate() || RFDateTime::checkedDate(value.year(), value.month + 1, value.day).has_value();
    bool timeIsSound = !value.hasTime() ||
                       RFDateTime::checkedTime(value.hour, value.minute, value.second, value.microseconds).has_value();
    return dateIsSound && timeIsSound;
}

RFValue readValue(RF_MI_DATA_BLOB_ITER& stream, RFValueType type) {
    switch (type) {
    case RFValueType::string:
        // Null was already told by the mark, so a missing text here becomes an empty one.
        return RFValueView::ofText(stream.ReadText().value_or(u""));
    case RFValueType::number:
        return RFValueView::ofNumber(stream.ReadDouble());
    case RFValueType::decimal: {
        RFDecimal value = stream.ReadDecimal();
        if (!value.isWellFormed())
            stream.fail();
        return RFValueView::ofDecimal(value);
    }
    case RFValueType::real:
        return RFValueView::ofReal(stream.readReal());
    case RFValueType::longInteger:
        return RFValueView::ofLong(stream.ReadInt32());
    case RFValueType::unsignedLong:
        return RFValueView::ofUnsignedLong(uint32_t(stream.ReadInt32()));
    default: {
        RFDateTime value = stream.ReadDateTime();
        // An unsound value must not reach the clock conversion below; an empty one takes its
        // place. The type is passed along because all date and time types share this branch.
        if (!isSound(value))
            stream.fail();
        return RFValueView::ofDateTime(stream.isGood() ? shrByOwnClocks(value) : RFDateTime(), type);
    }
    }
}

// The present value comes first with its own mark, then the mark of the original. A mark that fits
// neither place fails the stream.
RFItemRecord readItem(RF_MI_DATA_BLOB_ITER& stream, RFValueType type) {
    RFItemRecord item{rfReadItem(stream, type), std::nullopt};
    switch (Mark(stream.ReadByte())) {
    case Mark::original:
        item.original = readValue(stream, type);
        break;
    case Mark::nullOriginal:
        item.original = RFValueView(type);
        break;
    case Mark::noOriginal:
        break;
    default:
        stream.fail();
    }
    return item;
}

// A number of a row or version. It is limited, because others are counted on from it.
int32_t readCount(RF_MI_DATA_BLOB_ITER& stream) {
    return std::clamp(stream.ReadInt32(), RFRow::kNever, RFRowStore::kHighestRestoredId);
}

// The bits of the first byte of the notes. They stand in saved data, so a value cannot be given
// another meaning. Two of them, origin and saved, also decide whether a part follows further on.
enum class Note : uint8_t {
    origin = 1,
    edited = 2,
    sent = 4,
    saved = 8,
    refused = 16,
    inState = 32,
    tellsSent = 64, // unlike older releases, whose rows may have been sent without a word of it
    // 128 stands in some files, and means nothing any more.
};

// The column of an item that travels; a stream that names another one is not sound.
int readColumn(RF_MI_DATA_BLOB_ITER& stream, const std::vector<RFValueType>& types, bool (*travels)(RFValueType)) {
    // Columns count from 1, so 0 can stand for a refused one. With five entries in types, 1 to 4
    // are accepted if their type passes the given test.
    const int column = stream.ReadInt16();
    if (column < 1 || column >= int(types.size()) || !travels(types[size_t(column)])) {
        stream.fail();
        return 0;
    }
    return column;
}

// Reads "12 7" as copy 12, number 7. The copy is written as a signed number, so it may begin with
// a minus and is cast back. The check for the end comes before the step over the separator, which
// would otherwise leave the text.
std::optional<RFRowName> nameIn(std::string_view text) {
    int64_t copy = 0;
    RFRowName name;
    const char* const end = text.data() + text.size();
    const auto [behindCopy, error] = std::from_chars(text.data(), end, copy);
    if (error != std::errc() || behindCopy == end || std::from_chars(behindCopy + 1, end, name.number).ptr != end)
        return std::nullopt;
    name.copy = uint64_t(copy);
    return name;
}

// "-1234567890 7 3 4;": the copy, its version, and the columns that it has set.
std::u16string textOf(const RFItemAuthors& authors) {
    // Turned round from column to author into author to columns, so that a copy and version are
    // written once however many columns they set.
    std::map<std::pair<uint64_t, int32_t>, std::u16string> columns;
    for (const auto& [column, author] : authors)
        columns[{author.copy, author.version}] += u' ' + ShrIntegerText(column);
    std::u16string text;
    for (const auto& [author, theirs] : columns)
        text += ShrIntegerText(int64_t(author.first)) + u' ' + ShrIntegerText(author.second) + theirs + u';';
    return text;
}

// The same form as for authors but without columns, so that readAuthors can read both.
std::u16string textOf(const RFSeenVersions& seen) {
    std::u16string text;
    for (const auto& [copy, version] : seen.byCopies())
        text += ShrIntegerText(int64_t(copy)) + u' ' + ShrIntegerText(version) + u';';
    return text;
}

// Numbers gather until a semicolon closes the entry: "5 7 3 4;" calls take with copy 5, version 7
// and columns 3 and 4. Reading ends quietly at the first thing that is no number, and an entry
// without its semicolon is dropped. The span points into a vector that is cleared afterwards, so
// take must not keep it.
void readAuthors(std::string_view text, const std::function<void(RFItemAuthor, std::span<const int64_t>)>& take) {
    std::vector<int64_t> numbers;
    const char* const end = text.data() + text.size();
    for (const char* next = text.data(); next < end; next++) {
        const auto [behind, error] = std::from_chars(next, end, numbers.emplace_back());
        if (error != std::errc() || behind == end)
            return;
        next = behind;
        if (*next != ';')
            continue;
        if (numbers.size() >= 2)
            take({uint64_t(numbers[0]), int32_t(numbers[1])}, std::span(numbers).subspan(2));
        numbers.clear();
    }
}

RFItemAuthors authorsIn(std::string_view text) {
    RFItemAuthors authors;
    readAuthors(text, [&](const RFItemAuthor& author, std::span<const int64_t> columns) {
        for (const int64_t column : columns)
            authors[int(column)] = author;
    });
    return authors;
}

RFSeenVersions seenIn(std::string_view text) {
    RFSeenVersions seen;
    readAuthors(text, [&](const RFItemAuthor& last, std::span<const int64_t>) { seen.add(last); });
    return seen;
}

} // namespace

// Writers and readers both ask this to know which columns are in the stream. A change here shifts
// the layout of records and of saved items, and data written before would no longer fit.
bool rfTravels(RFValueType type) {
    return type == RFValueType::string || rfIsNumeric(type) || rfIsDateTime(type);
}

// Indexed by column, with entry 0 left false. A blob counts when the report has an object for it;
// the others are left out of a record, so writer and reader need the same answer.
std::vector<bool> rfShownBlobs(const RFColumnTable& table) {
    std::vector<bool> isShown(table.rows().columns().size());
    for (size_t column = 1; column < isShown.size(); column++)
        isShown[column] =
            rfIsBlob(table.rows().columns()[column]) && rfBlobObjectOf(*table.instance.report, int(column));
    return isShown;
}

void rfWriteItem(RF_MI_DATA_BLOB& stream, const RFValueView& value) {
    writeMark(stream, value.isNull() ? Mark::null : Mark::value);
    if (!value.isNull())
        writeValue(stream, value);
}

// The counterpart of rfWriteItem. Marks for originals are not allowed here: they fail the stream,
// and the result is a null of the given type.
RFValue rfReadItem(RF_MI_DATA_BLOB_ITER& stream, RFValueType type) {
    const Mark mark = Mark(stream.ReadByte());
    if (mark == Mark::value)
        return readValue(stream, type);
    if (mark != Mark::null)
        stream.fail();
    return RFValueView(type);
}

// Flags, the id twice, the changes, a zero, then the items. The vector of blobs must reach as far
// as the items of the record.
void rfWriteRecord(RF_MI_DATA_BLOB& stream, const RFRowRecord& record, const std::vector<bool>& blobs) {
    stream.WriteInt16(int16_t(record.flags.word()));
    stream.WriteInt32(record.id);
    stream.WriteInt32(record.id); // by which the reader finds it
    stream.WriteInt32(record.changes);
    stream.WriteInt32(0);
    // The flag and the mark go together: the reader looks for savedRow exactly when this flag is
    // set.
    if (record.flags.has(RFRowFlag::written))
        return writeMark(stream, Mark::savedRow);
    for (size_t column = 1; column < record.items.size(); column++) {
        const RFItemRecord& item = record.items[column];
        if (blobs[column]) {
            writeBlob(stream, item.blob);
        } else if (rfTravels(item.value.type())) {
            rfWriteItem(stream, item.value);
            writeOriginal(stream, item.original);
        }
    }
}

RFRowRecord rfReadRecord(RF_MI_DATA_BLOB_ITER& stream, const std::vector<RFValueType>& types,
                         const std::vector<bool>& blobs) {
    RFRowRecord record;
    record.flags = RFFlags<RFRowFlag>::fromWord(uint16_t(stream.ReadInt16()));
    stream.ReadInt32(); // the same as the next
    record.id = stream.ReadInt32();
    record.changes = readCount(stream);
    stream.ReadInt32();
    // Such a row comes back with no items at all, so callers must test the flag before they index
    // them.
    if (record.flags.has(RFRowFlag::written)) {
        if (Mark(stream.ReadByte()) != Mark::savedRow)
            stream.fail();
        return record;
    }
    record.items.resize(types.size());
    // A column that neither travels nor is a chosen blob takes no bytes and keeps its empty item,
    // so indexes still match the columns.
    for (size_t column = 1; column < types.size() && stream.isGood(); column++) {
        if (rfTravels(types[column]))
            record.items[column] = readItem(stream, types[column]);
        else if (blobs[column])
            record.items[column].blob = readBlob(stream);
    }
    return record;
}

// The first byte tells which optional parts follow, lists have their count ahead, and the
// remaining facts go into one text at the end.
void rfWriteNotes(RF_MI_DATA_BLOB& stream, const RFRowNotes& notes) {
    RFFlags<Note> told;
    told.set(Note::origin, notes.origin.has_value());
    told.set(Note::edited, notes.isEdited);
    told.set(Note::sent, notes.wasSent);
    told.set(Note::saved, !notes.saved.empty());
    told.set(Note::refused, notes.isRefused);
    told.set(Note::inState, notes.wasInState);
    told.set(Note::tellsSent);
    stream.writeByte(uint8_t(told.word()));
    stream.WriteInt32(notes.number);
    stream.WriteInt32(notes.version);
    if (notes.origin) {
        stream.writeInt64(notes.origin->copy);
        stream.WriteInt32(notes.origin->number);
        stream.WriteInt32(notes.origin->version);
    }
    stream.WriteInt32(int32_t(notes.deletions.size()));
    for (const int32_t version : notes.deletions)
        stream.WriteInt32(version);
    stream.WriteInt32(int32_t(notes.earlier.values.size()));
    // Just some columns have an earlier value, so here, unlike in a record, the column number is
    // written with each.
    for (const auto& [column, value] : notes.earlier.values) {
        stream.WriteInt16(int16_t(column));
        rfWriteItem(stream, value);
    }
    stream.WriteInt16(int16_t(notes.changedBlobs.size()));
    for (const auto& [column, isChanged] : notes.changedBlobs) {
        // Earlier digests travel along with their column in changedBlobs; a column without any
        // writes a count of 0.
        const auto earlier = notes.earlier.blobs.find(column);
        const size_t count = earlier == notes.earlier.blobs.end() ? 0 : earlier->second.size();
        stream.WriteInt16(int16_t(column));
        stream.writeByte(isChanged);
        stream.WriteInt16(int16_t(count));
        for (size_t index = 0; index < count; index++)
            stream.WriteText(ShrFromUtf8(earlier->second[index]));
    }
    // No count and no column numbers: the reader goes through its types from column 1. Item 0 must
    // therefore be of a type that does not travel, or everything after it would be read out of
    // step.
    for (const RFItemRecord& item : notes.saved)
        if (rfTravels(item.value.type()))
            rfWriteItem(stream, item.value);
    std::u16string text = ShrFromUtf8(notes.key.empty() ? notes.newestNumber : notes.key); // no new row has both
    // The parts are found again by their position, so their order is fixed and a further one can
    // only go at the end. The semicolon added to seen keeps an empty set apart from none: the
    // first gives ";", the second nothing.
    const std::u16string parts[] = {
        notes.name ? ShrIntegerText(int64_t(notes.name->copy)) + u' ' + ShrIntegerText(notes.name->number) : u"",
        notes.place,
        textOf(notes.authors),
        notes.answered == RFRow::kNever ? u"" : ShrIntegerText(notes.answered),
        textOf(notes.savedAuthors),
        notes.seen ? textOf(*notes.seen) + u';' : u"",
        notes.toldAt == 0 ? u"" : ShrIntegerText(notes.toldAt)};
    for (const std::u16string& part : parts)
        text += u'\0' + part;
    // Empty parts at the end are cut, and the reader takes them as empty again. If all are empty,
    // the search finds nothing, npos + 1 is 0, and the text becomes empty.
    text.resize(text.find_last_not_of(u'\0') + 1);
    stream.WriteText(text);
}

RFRowNotes rfReadNotes(RF_MI_DATA_BLOB_ITER& stream, const std::vector<RFValueType>& types) {
    const auto told = RFFlags<Note>::fromWord(stream.ReadByte());
    RFRowNotes notes;
    notes.isEdited = told.has(Note::edited);
    // Without tellsSent the bit for sent proves nothing, so the row counts as sent to be on the
    // careful side.
    notes.wasSent = told.has(Note::sent) || !told.has(Note::tellsSent);
    notes.isRefused = told.has(Note::refused);
    notes.wasInState = told.has(Note::inState);
    notes.number = readCount(stream);
    notes.version = readCount(stream);
    if (told.has(Note::origin)) {
        notes.origin.emplace().copy = stream.readInt64();
        notes.origin->number = readCount(stream);
        notes.origin->version = readCount(stream);
    }
    for (int count = stream.ReadInt32(); count > 0 && stream.isGood(); count--)
        notes.deletions.push_back(readCount(stream));
    // A refused column comes back as 0 and is not stored; the stream has failed by then, which
    // also ends the loop.
    for (int count = stream.ReadInt32(); count > 0 && stream.isGood(); count--)
        if (const int column = readColumn(stream, types, rfTravels))
            notes.earlier.values.emplace_back(column, rfReadItem(stream, types[size_t(column)]));
    for (int count = stream.ReadInt16(); count > 0 && stream.isGood(); count--) {
        const int column = readColumn(stream, types, rfIsBlob);
        notes.changedBlobs[column] = stream.ReadByte() != 0;
        for (int digests = stream.ReadInt16(); digests > 0 && stream.isGood(); digests--)
            notes.earlier.blobs[column].push_back(ShrToUtf8(stream.ReadText().value_or(u"")));
    }
    if (told.has(Note::saved)) {
        notes.saved.resize(types.size());
        for (size_t column = 1; column < types.size() && stream.isGood(); column++)
            if (rfTravels(types[column]))
                notes.saved[column].value = rfReadItem(stream, types[column]);
    }
    const std::string text = ShrToUtf8(stream.readWholeText());
    std::string_view rest = text;
    // Cuts off the next part with its zero. The last part has no zero behind it, so min keeps the
    // cut within the text, and every later call gives an empty part. The calls below must keep the
    // order in which rfWriteNotes lists the parts.
    const auto nextPart = [&] {
        const std::string_view part = rest.substr(0, rest.find('\0'));
        rest.remove_prefix(std::min(part.size() + 1, rest.size()));
        return part;
    };
    notes.key = nextPart();
    notes.name = nameIn(nextPart());
    notes.place = ShrFromUtf8(nextPart());
    notes.authors = authorsIn(nextPart());
    // An empty part leaves the value that a new RFRowNotes starts with, since kNever is written as
    // nothing.
    if (const std::string_view answered = nextPart(); !answered.empty())
        std::from_chars(answered.data(), answered.data() + answered.size(), notes.answered);
    notes.savedAuthors = authorsIn(nextPart());
    // The text is not empty even for a set that has seen nothing, so this test tells whether there
    // was a set. The extra semicolon ends the reading in readAuthors without adding an entry.
    if (const std::string_view seen = nextPart(); !seen.empty())
        notes.seen = seenIn(seen);
    const std::string_view toldAt = nextPart();
    std::from_chars(toldAt.data(), toldAt.data() + toldAt.size(), notes.toldAt);
    constexpr size_t kMostDigits = 30; // a digest has more
    const auto isDigit = [](char each) { return each >= '0' && each <= '9'; };
    // The first part holds either a key or the newest number, and its look decides: "1042" moves
    // to newestNumber and leaves the key empty, while anything longer than 30 characters or with
    // another character in it stays a key. A key made of few digits alone could not be told apart.
    if (notes.key.size() <= kMostDigits && std::ranges::all_of(notes.key, isDigit))
        notes.newestNumber = std::exchange(notes.key, {});
    return notes;
}
