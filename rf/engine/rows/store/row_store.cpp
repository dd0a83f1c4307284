/*
 * Makes, changes and destroys the rows of a report, each a header with its items right behind it
 * in one piece of memory. Numbers and dates lie in the item itself, while texts lie in the row
 * memory or in a temporary file and are only pointed at. A destroyed row is reported to the
 * ledger, the written rows and the layouts before its memory goes. Texts released during a pass
 * stay readable until the outermost pass ends.
 */
#include "rf/engine/rows/store/row_store.h"

#include "platform/draw/text/text.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/store/blob_cell.h"
#include "rf/engine/rows/store/shown_rows.h"

#include <atomic>

// Copies a text into the memory, so the value's own text may go afterwards. An empty text takes no
// memory, which is why releasing skips items of size 0. A type without a case here gives a null
// item.
RFItem rfMakeItem(RFRowMemory& memory, const RFValueView& value) {
    RFItem item;
    if (value.isNull())
        return item;
    item.size = 0;
    switch (value.type) {
    case RFValueType::number:
        std::memcpy(item.data, &value.number, sizeof(value.number));
        break;
    case RFValueType::datetime:
    case RFValueType::date:
    case RFValueType::time:
        std::memcpy(item.data, &value.dateTime, sizeof(value.dateTime));
        break;
    case RFValueType::decimal:
        return value.decimal.isNull() ? item = RFItem() : std::bit_cast<RFItem>(value.decimal);
    case RFValueType::real:
        std::memcpy(item.data, &value.real, sizeof(value.real));
        break;
    case RFValueType::longInteger:
    case RFValueType::unsignedLong:
        std::memcpy(item.data, &value.longInteger, sizeof(value.longInteger));
        break;
    case RFValueType::string:
    case RFValueType::timestamp: {
        if (value.text.empty())
            return RFItem::ofText({});
        size_t size = value.text.size() * sizeof(char16_t);
        std::byte* text = memory.allocate(size);
        std::memcpy(text, value.text.data(), size);
        return RFItem::ofText({static_cast<const char16_t*>(static_cast<void*>(text)), value.text.size()});
    }
    default:
        return RFItem();
    }
    return item;
}

// m_ledger is declared before the other members, so it exists when the reference is bound. For the
// same reason the ledger's constructor gets a store whose other members are not made yet.
RFRowStore::RFRowStore() : m_ledger(std::make_unique<RFRowLedger>(*this)), ledger(*m_ledger) {}

RFRowStore::~RFRowStore() {
    reset();
}

// Counts from 1, so 0 is the life of no store. The counter is atomic, so stores made on different
// threads get different numbers too.
uint64_t RFRowStore::nextLife() {
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

RFRow* RFRowStore::makeRow() {
    std::byte* memory = m_memory.allocate(rowSize());
    RFRow* row = new (memory) RFRow;
    std::uninitialized_fill_n(&row->item(1), m_columns.size() - 1, RFItem());
    row->id = ++m_lastId;
    row->changes = ledger.firstVersion();
    // Places of destroyed rows are used again, so the place count grows only when no place is
    // free. Ids just count up until a reset.
    if (m_freePlaces.empty()) {
        row->place = m_placeCount++;
    } else {
        row->place = m_freePlaces.back();
        m_freePlaces.pop_back();
    }
    return row;
}

// Does not touch the buffers: the caller has to take the row out of its list. The others are told
// first, while the row still has its id, place and items.
void RFRowStore::destroyRow(RFRow* row) {
    ledger.rowLeaves(*row);
    written.forget(row->id);
    dropOriginals(*row);
    for (RFShownRows* shown : m_shown)
        shown->forget(*row);
    m_freePlaces.push_back(row->place);
    for (int column = 1; column < int(m_columns.size()); column++)
        releaseItem(row->item(column), m_columns[column]);
    m_memory.release(static_cast<std::byte*>(static_cast<void*>(row)), rowSize());
}

void RFRowStore::reset() {
    ledger.allRowsLeave();
    written.forgetAll();
    imported.forgetAll();
    // Blob cells are not freed with the row memory, so they go one by one while the buffers still
    // list the rows. Without a blob column no row is visited.
    for (int column = 1; column < int(m_columns.size()); column++) {
        if (!rfIsBlob(m_columns[size_t(column)]))
            continue;
        for (const Rows& rows : m_rows) {
            for (RFRow* row : rows) {
                rfFreeBlobCell(row->item(column));
                if (row->originals)
                    rfFreeBlobCell(row->originals[column - 1]);
            }
        }
    }
    for (RFShownRows* shown : m_shown)
        shown->forgetAll();
    for (Rows& rows : m_rows)
        rows.clear(); // rows are not destroyed one by one: their memory is freed as a whole
    // Rows that use less memory than one long text have none. That is so in most nested reports.
    if (m_file || m_memory.bytesUsed() >= kCVLongText * sizeof(char16_t))
        cvKeptTextGoes();
    m_memory.reset();
    if (m_file)
        m_file->truncate();
    m_lastId = m_placeCount = 0;
    // Ids start at 1 again, so the store needs a new life: an id noted before the reset may now
    // name a different row.
    m_life = nextLife();
    m_freePlaces.clear();
    wholeOrder.clear();
    flaws = {};
    m_isOfDefinition = false;
}

// A text that the file does not take goes to memory, so a store on disk can have texts in both
// places.
RFItem RFRowStore::makeItem(const RFValueView& value) {
    if (m_file && rfIsText(value.type) && !value.isNull()) {
        std::u16string_view stored = m_file->append(value.text);
        if (stored.data())
            return RFItem::ofText(stored);
    }
    return rfMakeItem(m_memory, value);
}

void RFRowStore::releaseItem(RFItem& item, RFValueType type) {
    if (rfIsBlob(type))
        return rfFreeBlobCell(item);
    if (rfIsText(type) && !item.isNull() && item.isKept() && item.size > 0) {
        std::u16string_view text = item.view(type).text;
        // A pass may still hold a view of the text, so its memory must not be handed out again
        // yet.
        if (m_passes > 0)
            m_releasedInPass.push_back(text);
        else
            releaseText(text);
    }
    item = RFItem();
}

// Space in the file is not given back text by text; a reset truncates the file. In memory the size
// must be the one allocated: 10 characters are 20 bytes, which both allocating and releasing round
// to 24.
void RFRowStore::releaseText(std::u16string_view text) {
    if (m_file && m_file->contains(text.data()))
        return;
    if (text.size() >= kCVLongText)
        cvKeptTextGoes();
    auto* memory = const_cast<char16_t*>(text.data());
    m_memory.release(static_cast<std::byte*>(static_cast<void*>(memory)), text.size() * sizeof(char16_t));
}

// Passes may nest, and only the end of the outermost one releases the texts that were put off.
void RFRowStore::endPass() {
    if (--m_passes > 0)
        return;
    for (std::u16string_view text : std::exchange(m_releasedInPass, {}))
        releaseText(text);
}

// Visits the texts of rows in all three buffers, originals included. Null, empty and not kept
// items have no text to move. The mover gets a view of the old text and has to release it itself
// where that is needed.
template <typename Mover>
void RFRowStore::moveTexts(Mover move) {
    for (size_t column = 1; column < m_columns.size(); column++) {
        RFValueType type = m_columns[column];
        if (!rfIsText(type))
            continue;
        auto moveItem = [&](RFItem& item) {
            if (!item.isNull() && item.isKept() && item.size > 0)
                move(item, item.view(type));
        };
        for (Rows& rows : m_rows) {
            for (RFRow* row : rows) {
                moveItem(row->item(int(column)));
                if (row->originals)
                    moveItem(row->originals[column - 1]);
            }
        }
    }
}

// Does nothing during a pass, whose views would otherwise point at texts that have moved.
void RFRowStore::setOnDisk(bool onDisk) {
    if (onDisk == isOnDisk() || isInPass())
        return;
    if (onDisk) {
        m_file = RFItemFile::open();
        if (!m_file)
            return;
        moveTexts([&](RFItem& item, const RFValueView& value) {
            // The text is copied before its memory is released. If the file does not take it, the
            // item stays as it was.
            std::u16string_view stored = m_file->append(value.text);
            if (stored.data()) {
                releaseText(value.text);
                item = RFItem::ofText(stored);
            }
        });
        return;
    }
    moveTexts([&](RFItem& item, const RFValueView& value) {
        if (m_file->contains(value.text.data()))
            item = rfMakeItem(m_memory, value);
    });
    cvKeptTextGoes();
    // The file goes last, since the texts were read from it until here.
    m_file = nullptr;
}

// Each column starts as not kept, which is different from an original that is null. Entry 0
// belongs to column 1, as the row header has no item.
void RFRowStore::makeOriginals(RFRow& row) {
    if (row.originals)
        return;
    size_t count = m_columns.size() - 1;
    std::byte* memory = m_memory.allocate(count * sizeof(RFItem));
    row.originals = static_cast<RFItem*>(static_cast<void*>(memory));
    std::uninitialized_fill_n(row.originals, count, RFItem::notKept());
}

void RFRowStore::dropOriginals(RFRow& row) {
    if (!row.originals)
        return;
    size_t count = m_columns.size() - 1;
    for (size_t i = 0; i < count; i++)
        releaseItem(row.originals[i], m_columns[i + 1]);
    m_memory.release(static_cast<std::byte*>(static_cast<void*>(row.originals)), count * sizeof(RFItem));
    row.originals = nullptr;
}

// The old original is released before the value is copied, so the value must not be a view of it.
void RFRowStore::setOriginal(RFRow& row, int column, const RFValueView& value) {
    makeOriginals(row);
    releaseItem(row.originals[column - 1], m_columns[size_t(column)]);
    row.originals[column - 1] = makeItem(value);
}

// The written rows and the ledger are told while the row still has its old values, which is why
// this has to come before the change.
void RFRowStore::beginChange(RFRow& row) {
    written.rowChanges(row, *this);
    ledger.rowChanges(row);
    row.flags.set(RFRowFlag::written, false);
}

// An excluded row gives an empty version, as if it did not exist. Otherwise values has an entry
// for the row header too, so even a row without columns exists. Blobs go into a map by column
// number and leave their entry in values unset.
RFRowVersion RFRowStore::versionOf(const RFRow& row) const {
    RFRowVersion version;
    if (row.flags.has(RFRowFlag::excluded))
        return version;
    version.values.resize(m_columns.size());
    for (int column = 1; column < int(m_columns.size()); column++) {
        if (!rfIsBlob(m_columns[size_t(column)]))
            version.values[size_t(column)] = row.item(column).view(m_columns[size_t(column)]);
        else if (const RFBlobCell* cell = rfBlobCell(row.item(column)))
            version.blobs[column] = cell->content;
    }
    return version;
}

// Rows in the buffers are rebuilt in new memory, so pointers to them and to their originals do not
// outlast a change of columns. The ledger and the written rows are told while the old columns
// still hold.
void RFRowStore::setColumns(std::vector<RFValueType> types) {
    if (types == m_columns)
        return;
    ledger.columnsChange();
    written.forgetAll();
    std::vector<RFValueType> oldTypes = std::exchange(m_columns, std::move(types));
    size_t oldCount = oldTypes.size() - 1, newCount = m_columns.size() - 1;
    // rowSize() already counts the new columns, so the old size is worked out here. Releasing
    // needs it to find the right free list.
    size_t oldRowSize = sizeof(RFRow) + oldCount * sizeof(RFItem);

    // Items keep their places as far as both have the column in the same type; texts move by their pointers.
    auto carryOver = [&](RFItem* from, RFItem* to, RFItem empty) {
        // Columns are matched by number and type. When number, string becomes number, date,
        // string, column 1 stays, the text of column 2 is released for an empty date, and column 3
        // starts empty.
        for (size_t i = 0; i < std::max(oldCount, newCount); i++) {
            bool stays = i < oldCount && i < newCount && oldTypes[i + 1] == m_columns[i + 1];
            if (i < oldCount && !stays)
                releaseItem(from[i], oldTypes[i + 1]);
            if (i < newCount)
                new (&to[i]) RFItem(stays ? from[i] : empty);
        }
    };
    for (Rows& rows : m_rows) {
        for (RFRow*& row : rows) {
            RFRow* old = row;
            row = new (m_memory.allocate(rowSize())) RFRow(std::move(*old));
            carryOver(&old->item(1), &row->item(1), RFItem());
            if (old->originals) {
                row->originals = static_cast<RFItem*>(static_cast<void*>(m_memory.allocate(newCount * sizeof(RFItem))));
                carryOver(old->originals, row->originals, RFItem::notKept());
                m_memory.release(static_cast<std::byte*>(static_cast<void*>(old->originals)),
                                 oldCount * sizeof(RFItem));
            }
            m_memory.release(static_cast<std::byte*>(static_cast<void*>(old)), oldRowSize);
        }
    }
}
