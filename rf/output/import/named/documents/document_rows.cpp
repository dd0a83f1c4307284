/*
 * Turns the elements of a document into rows in two readings. In the first, an outline notes how
 * often each path comes, whether it repeats and what its texts look like; from that and the
 * columns the paths of the rows and their fields are chosen. In the second, a collector keeps the
 * wanted fields by record until the outermost record ends, and then its rows are joined with the
 * records around them. So findPaths() must come before findNames(), and read() needs wanted to be
 * filled.
 */
#include "rf/output/import/named/documents/document_rows.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/book_sides.h"

#include <algorithm>
#include <exception>
#include <functional>
#include <utility>

namespace {

using Kind = RFNamedValue::Kind;
constexpr uint32_t kNone = RFFilePath::kNone;

// Finds out what each path holds.
class Outline final : public RFElementListener {
public:
    explicit Outline(RFFilePaths& paths) : m_paths(paths) {}

private:
    struct Element {
        uint32_t path, number;
    };

    void begin(uint32_t path, Kind kind, std::span<const Attribute> attributes) override {
        RFFilePath& element = m_paths.all[path];
        ++element.count;
        element.isJson |= kind == Kind::json;
        element.hasAttributes |= !attributes.empty();
        for (const auto& [attribute, text] : attributes) {
            ++m_paths.all[attribute].count;
            if (isUnclear(attribute))
                note(attribute, ShrFromUtf8(text));
        }
        if (!m_open.empty()) {
            const auto& [around, number] = m_open.back();
            m_paths.all[around].hasElements = true;
            // The first "item" in element number 5 leaves 5 in lastAround, and a second one finds
            // it there, so both lie in the same element. Numbers start at 1, so the initial 0
            // matches none.
            element.hasSeveral |= std::exchange(element.lastAround, number) == number;
            element.repeats |= element.hasSeveral;
        }
        m_open.push_back({path, ++m_count});
    }

    void end() override { m_open.pop_back(); }

    // This is about the element begun last, so it has to be asked after begin().
    bool takesText() const override { return isUnclear(m_open.back().path); }
    void addText(std::u16string_view text) override { note(m_open.back().path, text); }

    // Texts are read until one is neither "debit" nor "credit", and no day.
    bool isUnclear(uint32_t path) const {
        const RFFilePath& known = m_paths.all[path];
        // isSide and isDay start as true and mean nothing until there is a text. After that, one
        // of them still being true is enough to read on.
        return !known.hasText || known.isSide || known.isDay;
    }
    void note(uint32_t number, std::u16string_view text) {
        const std::u16string_view word = ShrTrim(text);
        // A blank text proves nothing: it neither sets hasText nor rules out a day.
        if (word.empty())
            return;
        RFFilePath& path = m_paths.all[number];
        path.hasText = true;
        path.isSide = path.isSide && rfMayGoOut(word);
        // A flag once false stays false, so a single word that is no day settles it for the path.
        const std::optional<ShrDateReadings> day = path.isDay ? rfDayInNumbers(word, m_orders) : std::nullopt;
        path.isDay = day.has_value();
        if (day)
            path.ways.see(*day);
    }

    RFFilePaths& m_paths;
    const ShrDateOrders m_orders{ShrRegion(), false};
    std::vector<Element> m_open;
    uint32_t m_count = 0;
};

// Collects the wanted fields of the outermost record. Its rows are given out at its end, as fields may follow them.
class Records final : public RFElementListener {
public:
    // The text is kept as an offset, since a view into m_texts would dangle when that grows.
    struct Field {
        uint32_t path;
        Kind kind;
        size_t at, size; // in the texts
    };
    // The fields of a row or group itself.
    struct Record {
        uint32_t around; // its group
        // By this end() knows which closing element ends the record.
        int depth;
        std::vector<Field> fields = {};
        size_t rowCount = 0; // of a bank's entry
    };
    using Taker = std::function<bool(uint32_t row)>;

    Records(const RFFilePaths& paths, const RFRowPaths& wanted, Taker take)
        : m_paths(paths), m_wanted(wanted), m_take(std::move(take)), m_isRecord(paths.all.size()) {
        m_isRecord[wanted.row] = true;
        for (uint32_t path = 0; path < paths.all.size(); ++path)
            if (uint32_t around = path; wanted.fields[path] != kNone) {
                // With rows at order/item, the field order/customer/name climbs from name to
                // customer to order, the first that is also around the row. So order becomes a
                // record, and customer does not.
                while (!paths.isAround(around, wanted.row))
                    around = paths.all[around].above;
                m_isRecord[around] = true; // the row, or what the field and the row have around them
            }
    }

    // What the taker has thrown cannot pass through the parser, and is thrown here.
    void finish() const {
        if (m_error)
            std::rethrow_exception(m_error);
    }
    // The view holds until giveRows() clears the texts, so it is for use within the taker.
    std::u16string_view textOf(const Field& field) const {
        return std::u16string_view(m_texts).substr(field.at, field.size);
    }

    std::vector<Record> all;

private:
    void begin(uint32_t path, Kind kind, std::span<const Attribute> attributes) override {
        ++m_depth;
        if (m_textDepth > 0) { // an element inside a text
            if (m_paths.all[path].name == u"br")
                append(u"\n");
            return;
        }
        // The record is opened before its attributes and text are looked at, or they would land in
        // the one around it.
        if (m_isRecord[path]) {
            all.push_back({m_open, m_depth});
            m_open = uint32_t(all.size() - 1);
            if (path == m_wanted.entry)
                m_entry = m_open;
            if (path == m_wanted.row)
                addRow(m_open);
        }
        // append() extends the last field, so the texts of the attributes must be complete before
        // the element's own field begins.
        for (const auto& [attribute, text] : attributes)
            if (beginField(attribute, Kind::text))
                append(ShrFromUtf8(text));
        // Until this element ends, all that is inside it gives only text, and no records or
        // fields.
        if (beginField(path, kind))
            m_textDepth = m_depth;
    }

    bool takesText() const override { return m_textDepth > 0; }
    void addText(std::u16string_view piece) override { append(piece); }
    bool goesOn() const override { return m_goesOn; }

    void end() override {
        if (m_textDepth == m_depth)
            m_textDepth = 0;
        if (m_open != kNone && all[m_open].depth == m_depth) {
            // An entry with three payments has counted three rows by now and adds none. One
            // without any is a row itself, and its count becomes 1.
            if (m_open == m_entry && all[m_entry].rowCount == 0)
                addRow(m_entry);
            m_open = all[m_open].around;
            if (m_open == kNone)
                giveRows();
        }
        --m_depth;
    }

    void addRow(uint32_t record) {
        m_rows.push_back(record);
        if (m_entry != kNone)
            ++all[m_entry].rowCount;
    }

    bool beginField(uint32_t path, Kind kind) {
        if (m_wanted.fields[path] == kNone || m_open == kNone)
            return false;
        std::vector<Field>& fields = all[m_open].fields;
        // In the example both lines become one field with a line break between them. As two fields
        // of one path they would make read() call the value several.
        if (isLine(path) && !fields.empty() && fields.back().path == path)
            append(u"\n");
        else
            fields.push_back({path, kind, m_texts.size(), 0});
        return true;
    }

    // <Ustrd>Invoice 7</Ustrd><Ustrd>of January</Ustrd>: banks give each line of a text an element.
    bool isLine(uint32_t path) const {
        return m_paths.all[path].name == u"Ustrd" || m_paths.all[path].name == u"AdrLine";
    }

    void append(std::u16string_view piece) {
        m_texts += piece;
        all[m_open].fields.back().size += piece.size();
    }

    void giveRows() {
        try {
            // Once the taker returns false the remaining rows are skipped, and goesOn() tells the
            // reader to stop.
            for (const uint32_t row : m_rows)
                m_goesOn = m_goesOn && m_take(row);
        } catch (...) {
            m_error = std::current_exception();
            m_goesOn = false;
        }
        // Records are numbered by their place in this list, so the rows that refer to them must go
        // with it.
        all.clear();
        m_rows.clear();
        m_texts.clear();
    }

    const RFFilePaths& m_paths;
    const RFRowPaths& m_wanted;
    const Taker m_take;
    std::vector<bool> m_isRecord; // by path
    std::vector<uint32_t> m_rows; // their records
    std::u16string m_texts;
    int m_depth = 0, m_textDepth = 0;
    uint32_t m_open = kNone, m_entry = kNone; // records that are open
    bool m_goesOn = true;
    std::exception_ptr m_error;
};

} // namespace

void RFDocumentRows::findPaths() {
    Outline outline(paths);
    tell(outline);
    paths.dropPrefixes();
    // A path without any text still has isDay from its start, so hasText is asked as well.
    for (const RFFilePath& path : paths.all)
        if (path.hasText && path.isDay)
            ways.add(path.ways);
}

void RFDocumentRows::findNames(const Columns& columns) {
    wanted = rfFindRows(paths, columns);
    // The names go into this object too, as read() takes its own from there.
    RFFieldNames::operator=(wanted);
}

void RFDocumentRows::read(const Taker& take) {
    if (wanted.row == kNone || names.empty())
        return;
    const bool isTable = paths.all[wanted.row].isTable;
    std::vector<uint32_t> sources(names.size()); // of the values
    const auto add = [&](const Records& records, const Records::Record& record, const Records::Field& field) {
        const uint32_t name = wanted.fields[field.path];
        // The fields of the row are added before those of the records around it, so its own amount
        // stands and that of the entry is left out.
        if (wanted.isOfEntry[field.path] && values[name].kind != Kind::missing)
            return;
        if (wanted.isOfEntry[field.path] && record.rowCount > 1) // several payments share this amount
            throw RFUnreadableFile(RF_IMPORT_REJECTED, place() + u" has no " + names[name] +
                                                           u" of its own, only one that it shares with others");
        // This must come before the value is stored: the kind equals missing, so the field would
        // look as if it had never been filled.
        if (field.kind == kRFUnsoundText)
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, place() + u" has a text with a zero or half a character");
        const std::u16string_view text = records.textOf(field);
        const bool isUnclear = field.kind == Kind::text && !paths.tellsNulls;
        const RFNamedValue value = {isUnclear && text.empty()                 ? Kind::empty
                                    : isUnclear && isTable && text == u"NULL" ? Kind::nullOrWord
                                                                              : field.kind,
                                    text};
        // Two fields may give the same value under one name. Different values, or one field twice, fit no item.
        RFNamedValue& known = values[name];
        // "Oslo" from two paths stays "Oslo"; "Oslo" and "Rome" become several, and so does "Oslo"
        // twice from one path. Several never equals a later value here, so it stays.
        if (known.kind == Kind::missing)
            known = value;
        else if (known.kind != value.kind || known.text != value.text || sources[name] == field.path)
            known = {Kind::several};
        sources[name] = field.path;
    };
    Records records(paths, wanted, [&](uint32_t number) {
        // Counted first, so that at() gives this row when one of its fields is refused.
        ++m_row;
        values.assign(names.size(), {});
        for (; number != kNone; number = records.all[number].around)
            for (const Records::Field& field : records.all[number].fields)
                add(records, records.all[number], field);
        return take();
    });
    tell(records);
    // Without this, an error from a row would end the reading quietly, since giveRows() only keeps
    // it.
    records.finish();
}
