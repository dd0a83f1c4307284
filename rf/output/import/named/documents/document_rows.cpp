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

    void begin(uint32_t number, Kind kind, std::span<const Attribute> attributes) override {
        RFFilePath& path = m_paths.all[number];
        ++path.count;
        path.isJson |= kind == Kind::json;
        path.hasAttributes |= !attributes.empty();
        if (!m_open.empty()) {
            m_paths.all[m_open.back().path].hasElements = true;
            path.repeats |= std::exchange(path.lastAround, m_open.back().number) == m_open.back().number;
        }
        m_open.push_back({number, ++m_count});
    }

    void end() override { m_open.pop_back(); }

    // Texts are read until one is neither "debit" nor "credit": then it is clear what the path holds.
    bool takesText() const override {
        const RFFilePath& path = m_paths.all[m_open.back().path];
        return !path.hasText || path.isSide;
    }

    void addText(std::u16string_view text) override {
        RFFilePath& path = m_paths.all[m_open.back().path];
        if (const std::u16string_view word = ShrTrim(text); !word.empty()) {
            path.hasText = true;
            path.isSide = rfMayGoOut(word).has_value();
        }
    }

    RFFilePaths& m_paths;
    std::vector<Element> m_open;
    uint32_t m_count = 0;
};

// Collects the wanted fields of the outermost record. Its rows are given out at its end, as fields may follow them.
class Records final : public RFElementListener {
public:
    struct Field {
        uint32_t path;
        Kind kind;
        std::u16string text = {};
    };
    // The fields of a row or group itself.
    struct Record {
        uint32_t around; // its group
        int depth;
        std::vector<Field> fields = {};
        size_t rowCount = 0; // of a bank's entry
    };
    using Taker = std::function<bool(uint32_t row)>;

    Records(const RFFilePaths& paths, const RFRowPaths& wanted, Taker take)
        : m_paths(paths), m_wanted(wanted), m_take(std::move(take)) {}

    // What the taker has thrown cannot pass through the parser, and is thrown here.
    void finish() const {
        if (m_error)
            std::rethrow_exception(m_error);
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
        if (m_wanted.isRecord[path]) {
            all.push_back({m_open, m_depth});
            m_open = uint32_t(all.size() - 1);
            if (path == m_wanted.entry)
                m_entry = m_open;
            if (path == m_wanted.row)
                addRow(m_open);
        }
        for (const auto& [attribute, text] : attributes)
            if (beginField(attribute, Kind::text))
                append(ShrFromUtf8(text));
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
        if (m_wanted.fields[path] == kNone)
            return false;
        std::vector<Field>& fields = all[m_open].fields;
        // <Ustrd>Invoice 7</Ustrd><Ustrd>of January</Ustrd>: banks give each line of a text an element.
        const std::u16string& name = m_paths.all[path].name;
        if ((name == u"Ustrd" || name == u"AdrLine") && !fields.empty() && fields.back().path == path)
            append(u"\n");
        else
            fields.push_back({path, kind});
        return true;
    }

    void append(std::u16string_view piece) { all[m_open].fields.back().text += piece; }

    void giveRows() {
        try {
            for (const uint32_t row : m_rows)
                m_goesOn = m_goesOn && m_take(row);
        } catch (...) {
            m_error = std::current_exception();
            m_goesOn = false;
        }
        all.clear();
        m_rows.clear();
    }

    const RFFilePaths& m_paths;
    const RFRowPaths& m_wanted;
    const Taker m_take;
    std::vector<uint32_t> m_rows; // their records
    int m_depth = 0, m_textDepth = 0;
    uint32_t m_open = kNone, m_entry = kNone; // records that are open
    bool m_goesOn = true;
    std::exception_ptr m_error;
};

} // namespace

void RFDocumentRows::findPaths() {
    Outline outline(paths);
    tell(outline);
}

void RFDocumentRows::findNames(const Columns& columns) {
    wanted = rfFindRows(paths, columns);
    RFFieldNames::operator=(wanted);
    if (wanted.row == kNone || names.empty())
        remark = u"the file has no rows for these columns";
}

void RFDocumentRows::read(const Taker& take) {
    if (wanted.row == kNone || names.empty())
        return;
    std::vector<uint32_t> sources(names.size()); // of the values
    const auto add = [&](const Records::Record& record, const Records::Field& field) {
        const uint32_t name = wanted.fields[field.path];
        if (wanted.isOfEntry[field.path] && values[name].kind != Kind::missing)
            return;
        if (wanted.isOfEntry[field.path] && record.rowCount > 1) // several payments share this amount
            throw RFUnreadableFile(RF_IMPORT_REJECTED, place() + u" has no " + names[name] +
                                                           u" of its own, only one that it shares with others");
        if (field.kind == kRFUnsoundText)
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, place() + u" has a text with a zero or half a character");
        const std::u16string_view text = field.text;
        const bool isUnclear = field.kind == Kind::text && !paths.tellsNulls;
        const RFNamedValue value = {isUnclear && text.empty()      ? Kind::empty
                                    : isUnclear && text == u"NULL" ? Kind::nullOrWord
                                                                   : field.kind,
                                    text};
        // Two fields may give the same value under one name. Different values, or one field twice, fit no item.
        RFNamedValue& known = values[name];
        if (known.kind == Kind::missing)
            known = value;
        else if (known.text != value.text || sources[name] == field.path)
            known = {Kind::several};
        sources[name] = field.path;
    };
    Records records(paths, wanted, [&](uint32_t number) {
        ++m_row;
        values.assign(names.size(), {});
        for (; number != kNone; number = records.all[number].around)
            for (const Records::Field& field : records.all[number].fields)
                add(records.all[number], field);
        return take();
    });
    tell(records);
    records.finish();
}
