// A file of JSON, however long: of an array come some elements at a time, as an array of their own, and so do objects
// that stand in lines, without brackets around them all. Anything else comes whole.
#pragma once

#include "platform/input_file.h"
#include "rf/json/import.h"

class RFJsonPortions {
public:
    // All of this throws an RFUnreadableFile.
    explicit RFJsonPortions(const std::u16string& file);

    const JsonNode& root() const { return m_parser->GetRoot(); } // until the next portion
    bool next();                                                 // false behind the last one
    void rewind();                                               // to the first one

private:
    bool readOn(std::string& bytes);
    bool endsElement(std::string& bytes, size_t at);
    void parse(std::string_view bytes);

    const std::shared_ptr<const CVInputFile> m_file;
    const RFJsonParser m_parser;
    std::u16string m_text;
    std::string m_rest; // that was read and belongs to the next portion
    uint64_t m_read = 0;
    int m_portion = 0; // counted from 1
    bool m_isLast = false;

    // Where the reading is
    int m_depth = 0;
    bool m_isInArray = false, m_isInString = false, m_isEscaped = false;
    bool m_hasObject = false, m_isInLines = false; // at the outermost level
};
