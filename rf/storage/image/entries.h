// The numbered entries of a compiled image, while it is written or read. Entries count from 1; 0 stands for none.
#pragma once

#include "rf/engine/definition/attributes/contexts.h"

#include <deque>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

struct RFAggregate;

inline constexpr int kImageVersion = 2500; // report files with older images are compiled from their source
inline constexpr size_t kImageHeaderSize = 12;

// The version number in the header of an image; 0 for other data.
int rfImageVersion(std::string_view image);
// Whether the image has as many entries as its header says.
bool rfImageIsWhole(std::string_view image);
// The header alone, for a version from 2000 to 2999.
std::string rfImageHeader(int version, uint32_t entryCount);

class RFImageWriter {
public:
    explicit RFImageWriter(RFInstance& instance) : instance(instance) {}

    uint32_t add(size_t size); // of zeros
    uint32_t addBytes(std::string_view bytes);
    uint32_t addText(std::u16string_view text);
    void put(uint32_t entry, size_t offset, std::string_view bytes);
    template <typename Number>
    void putNumber(uint32_t entry, size_t offset, Number number) {
        put(entry, offset, {reinterpret_cast<const char*>(&number), sizeof(number)});
    }
    // Adds the expression with its whole tree (expressions.cpp). Equal constants share one entry.
    uint32_t addExpression(const RFPropertyExpr*);
    uint32_t addRoot(const RFPropertyExpr&); // always adds a new entry
    uint32_t addNode(const RFExprNode*);
    uint32_t addTotal(const RFAggregate&); // expressions refer to it by its range and slot

    std::optional<std::string> container(int version) const; // nothing when the definition does not fit into an image

    RFInstance& instance;
    bool isSound = true;
    std::unordered_map<const RFGob*, uint32_t> objects;

private:
    std::deque<std::string> m_entries;
    std::unordered_map<const RFPropertyExpr*, uint32_t> m_expressions;
    std::map<std::tuple<std::u16string, RFExprKind, RFAxis>, uint32_t> m_constants;
};

// Reads an image that may be damaged or forged. After the first error `isSound` is false, and everything read is zero
// or empty.
class RFImageReader {
public:
    // How an entry is used. It cannot be used in two ways, and only shared records can be opened twice.
    enum class Use : uint8_t { none, record, shared, text, expression };

    RFImageReader(RFInstance&, std::string_view image);

    bool has(uint32_t entry) const { return isSound && entry >= 1 && entry <= m_entries.size(); }
    std::string_view open(uint32_t entry, Use);
    std::u16string text(uint32_t entry);
    // Only the source text of a stored expression is trusted: it is compiled again.
    std::u16string source(uint32_t entry);
    RFProperty expression(uint32_t entry, RFExprKind, RFAxis);

    RFCompileContext context;
    bool isSound = true;
    bool isSwapped = false;
    std::unordered_map<uint32_t, RFGob*> objects;

private:
    struct Entry {
        std::string_view bytes;
        Use use = Use::none;
        RFProperty compiled;
    };

    std::vector<Entry> m_entries;
    size_t m_room; // bytes that may still be opened: one long text named over and over must not fill the memory
};
