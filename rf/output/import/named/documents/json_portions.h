// A file of JSON, however long: of an array come some elements at a time, as an array of their own, and of objects that
// stand in lines, without brackets around them all, each by itself.
#pragma once

#include "platform/input_file.h"
#include "rf/json/import.h"

class RFJsonPortions {
public:
    // All of this throws an RFUnreadableFile.
    explicit RFJsonPortions(const std::u16string& file);

    const JsonNode& root() const { return m_parser->GetRoot(); } // until the next portion
    bool isLast();
    bool next(); // false behind the last one
    void rewind();

private:
    bool readOn();
    size_t findEnd();
    void parse(const std::string& bytes);

    const std::shared_ptr<const CVInputFile> m_file;
    const RFJsonParser m_parser;
    std::u16string m_text;
    std::string m_bytes; // of the file, up to where it was read
    size_t m_at = 0;     // where the next portion begins in them
    uint64_t m_read = 0;
    int m_portion = 0; // counted from 1
};
