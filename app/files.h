// The text files that the program reads and writes itself. All of it throws a std::runtime_error that says what went
// wrong.
#pragma once

#include <string>
#include <string_view>

std::string readFile(const std::string& name);

// Written piece by piece, and seen when it is complete: before that it has no name, where the disk knows such files,
// and nothing is left when the program is ended. A link stays a link, devices and pipes are written as they are, and an
// old file keeps its owner.
class OutputFile {
public:
    explicit OutputFile(std::string name);
    ~OutputFile();
    OutputFile(const OutputFile&) = delete;

    void write(std::string_view text);
    void commit();

private:
    [[noreturn]] void fail() const;
    std::string openFile() const;
    bool takeName();
    bool takePlace();
    bool overwriteTarget() const;

    const std::string m_name;
    std::string m_target, m_beside; // empty: what is written has no name yet
    int m_file = -1;
    bool m_isNameless = false;
};

void writeFile(const std::string& name, std::string_view text);
void requirePrinted(); // throws when the standard output has not taken all
// Throws with the reason when no such file can be made.
void requireWritable(const std::string& name);
void turnXmlIntoUtf8(const std::string& name); // which the library writes in UTF-16
