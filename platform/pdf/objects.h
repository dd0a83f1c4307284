// The body of a PDF file: numbered objects one after the other, and at the end the table that says where each lies.
#pragma once

#include "platform/files.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct libdeflate_compressor;

namespace cvpdf {

void appendNumber(std::string& text, double number); // three places behind the point, no more than needed
// The same, into memory that has room for the longest one. Returns its end.
inline constexpr std::size_t kLongestNumber = 24;
char* writeThousandths(char* to, long long thousandths);
void appendOperation(std::string& content, std::initializer_list<double> numbers, std::string_view operation);
// Archives may hold no array that is longer (8191 entries).
inline constexpr std::size_t kLongestList = 8000;

std::string reference(int object);
std::string textString(std::u16string_view text);
std::string hexadecimal(std::string_view bytes);
std::string hexadecimal(std::u16string_view text);

// How a document begins that was made here: so it can be told from others, before it is written over.
inline constexpr std::string_view kUsualVersion = "1.7";
std::string startOfDocument(std::string_view version = kUsualVersion);

class Objects {
public:
    // Into a file that appears when all is written, or into memory without one.
    Objects(std::u16string_view file, bool isInMemory, std::string_view version);

    bool isSound() const { return m_isSound; } // nothing has failed so far
    // A number for an object that is written later, or that others refer to before.
    int reserve();
    void write(int object, std::string_view body);
    int add(std::string_view body);
    // `entries` of the dictionary, without the length.
    void writeStream(int object, std::string_view entries, std::string_view content, bool compresses = true);
    int addStream(std::string_view entries, std::string_view content, bool compresses = true);

    // Writes the table. False when something did not reach the disk. `info` may be 0: none.
    bool finish(int catalog, int info, std::u16string_view printOf);
    const std::string& bytes() const { return m_memory; }

private:
    void put(std::string_view text);
    void writeOut();
    std::string_view compressed(std::string_view content); // good until the next call

    std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> m_compressor;
    std::string m_packed;
    std::unique_ptr<CVOutputFile> m_file;
    std::string m_memory; // the document, or what the file still has to get
    std::size_t m_position = 0;
    std::vector<std::size_t> m_places; // by number, from 1 on
    bool m_isSound = true;
};

} // namespace cvpdf
