// The JSON parser: RapidJSON reads, without recursion, and every value becomes a node that points into the text.
#include "platform/process/large_pages.h"
#include "runtime/json_parser.h"

#include <deque>
#include <rapidjson/error/en.h>
#include <rapidjson/reader.h>
#include <vector>

namespace {

// RapidJSON's own asserts on the escape of half a surrogate pair. Whoever uses the text shall judge that.
struct CodeUnits : rapidjson::UTF16<char16_t> {
    template <typename Stream>
    static void Encode(Stream& stream, unsigned character) {
        // Half a surrogate pair, such as D800, lies in this range and passes as one unit. Only
        // characters above it reach RapidJSON's encoder, which writes them as two.
        if (character <= 0xFFFF)
            stream.Put(char16_t(character));
        else
            UTF16::Encode(stream, character);
    }
};

// Reading "in situ", RapidJSON writes each string back over the text. That is the host's, so this stream only counts
// what would stay as it is, and begins a copy at the first escape.
class Source {
public:
    using Ch = char16_t;

    Source(const char16_t* text, std::deque<std::u16string>& copies) : m_text(text), m_next(text), m_copies(copies) {}

    // Nothing here checks for an end, so the text must close with a zero unit, at which RapidJSON
    // stops.
    Ch Peek() const { return *m_next; }
    Ch Take() { return *m_next++; }
    size_t Tell() const { return size_t(m_next - m_text); }

    // RapidJSON hands the null on to the handler as the text, so NodeWriter ignores that pointer
    // and asks string() or number().
    Ch* PutBegin() {
        m_start = m_written = m_next;
        m_copy = nullptr;
        return nullptr;
    }
    // A plain unit was just taken, so the write position is one behind the read position. In a\nb
    // the escape takes two units: 1 + 1 is not 3, and a copy begins with "a". The write position
    // then stands still, so the rest of the string goes to the copy too.
    void Put(Ch unit) {
        if (m_written + 1 == m_next) [[likely]]
            ++m_written;
        else
            copy(unit);
    }
    // Includes the zero that RapidJSON puts after each string and subtracts again. Without a copy
    // it is counted in the place of the closing quote, and the text stays unchanged.
    size_t PutEnd(Ch*) const { return m_copy ? m_copy->size() : size_t(m_written - m_start); }

    // The string or number that was read last.
    const char16_t* string() const { return m_copy ? m_copy->data() : m_start; }
    // Numbers are not put, only taken: when one is reported, the read position is just behind its
    // last digit.
    const char16_t* number(size_t length) const { return m_next - length; }

private:
    [[gnu::noinline]] void copy(Ch unit) {
        // Nodes keep pointers into these strings. A deque leaves its elements in place as it
        // grows; a vector would move them, and short strings with their characters.
        if (!m_copy)
            m_copy = &m_copies.emplace_back(m_start, m_written);
        m_copy->push_back(unit);
    }

    const char16_t *m_text, *m_next, *m_start = nullptr, *m_written = nullptr;
    std::deque<std::u16string>& m_copies;
    std::u16string* m_copy = nullptr;
};

// Turns RapidJSON's events into one flat list in document order: a container comes first, and all
// that it holds follows directly.
class NodeWriter : public rapidjson::BaseReaderHandler<CodeUnits, NodeWriter> {
public:
    using Size = rapidjson::SizeType;

    NodeWriter(const Source& source, std::vector<JsonNode>& nodes) : m_source(source), m_nodes(nodes) {}

    bool Null() { return add(JsonKind::null); }
    bool Bool(bool value) { return add(JsonKind::boolean, value); }
    bool RawNumber(const Ch*, Size length, bool) { return add(JsonKind::number, length, m_source.number(length)); }
    bool String(const Ch*, Size length, bool) { return add(JsonKind::string, length, m_source.string()); }
    // The name waits in m_name for the next add(), which uses it up, so array elements have none.
    // Answering false for a name that is too long ends the parse with an error.
    bool Key(const Ch*, Size length, bool) {
        m_name = {m_source.string(), length};
        return length <= JsonNode::kLongestName;
    }
    bool StartObject() { return open(JsonKind::object); }
    bool StartArray() { return open(JsonKind::array); }
    bool EndObject(Size count) { return close(count); }
    bool EndArray(Size count) { return close(count); }

private:
    bool add(JsonKind kind, Size length = 0, const char16_t* text = nullptr) {
        // Growing here keeps push_back from ever enlarging the vector by its own rule.
        if (m_nodes.size() == m_nodes.capacity()) [[unlikely]]
            grow();
        m_nodes.push_back({m_name.data(), {text}, length, uint32_t(m_name.size() & JsonNode::kLongestName), kind});
        m_name = {};
        return true;
    }
    // In long strides: room that stays unused costs nothing. To measure the text beforehand would cost more.
    [[gnu::noinline]] void grow() {
        constexpr size_t kFirstRoom = 64, kStride = 4;
        std::vector<JsonNode> larger;
        // Room goes from 64 to 320 to 1344 nodes. The advice on pages comes before assign() first
        // writes to them.
        larger.reserve(kFirstRoom + m_nodes.size() * kStride);
        cvPreferLargePages(larger.data(), larger.capacity() * sizeof(JsonNode));
        larger.assign(m_nodes.begin(), m_nodes.end());
        m_nodes.swap(larger);
    }
    bool open(JsonKind kind) {
        // An index, because grow() moves the nodes and would leave a pointer dangling.
        m_open.push_back(m_nodes.size());
        return add(kind);
    }
    // For {"a":[1,2]} the nodes are object, array, 1, 2. The array closes with length 2 and 4 - 1
    // - 1 = 2 descendants, the object with length 1 and 3. Skipping the descendants leads to the
    // next sibling.
    bool close(Size count) {
        JsonNode& container = m_nodes[m_open.back()];
        container.length = count;
        container.descendants = m_nodes.size() - m_open.back() - 1;
        m_open.pop_back();
        return true;
    }

    const Source& m_source;
    std::vector<JsonNode>& m_nodes;
    std::vector<size_t> m_open;
    std::u16string_view m_name;
};

class Parser final : public JsonParser {
public:
    // The text must outlive the nodes, which point into it. Another call drops the nodes and
    // copies of the one before.
    bool Parse(const char16_t* text) override {
        constexpr unsigned kFlags =
            rapidjson::kParseIterativeFlag | rapidjson::kParseInsituFlag | rapidjson::kParseNumbersAsStringsFlag;
        // The reader starts behind a byte order mark, so error positions do not count it.
        text += *text == u'\ufeff';
        m_nodes.clear();
        m_copies.clear();
        Source source(text, m_copies);
        NodeWriter writer(source, m_nodes);
        const rapidjson::ParseResult result =
            rapidjson::GenericReader<CodeUnits, CodeUnits>().Parse<kFlags>(source, writer);
        if (result.IsError())
            describe(result);
        return !result.IsError();
    }
    std::u16string_view GetErrorText() const override { return m_error; }
    // Only to be called after Parse has answered true: before that the list is empty, and a
    // failure can leave it empty or with unclosed containers.
    const JsonNode& GetRoot() const override { return m_nodes.front(); }
    void Release() override { delete this; }

private:
    void describe(const rapidjson::ParseResult& failure) {
        std::string text = rapidjson::GetParseError_En(failure.Code());
        if (text.ends_with('.'))
            text.pop_back();
        // RapidJSON counts from 0, the message from 1: offset 4 reads "(character 5)".
        text += " (character " + std::to_string(failure.Offset() + 1) + ")";
        m_error.assign(text.begin(), text.end());
    }

    std::vector<JsonNode> m_nodes;
    std::deque<std::u16string> m_copies; // of strings with escapes
    std::u16string m_error;
};

} // namespace

extern "C" __attribute__((visibility("default"))) JsonParser* CreateJsonParser() {
    // Null when there is no memory for it. Release() frees the parser, and its nodes with it.
    return new (std::nothrow) Parser;
}
