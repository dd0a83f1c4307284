// The arguments of a --select: the words behind its colons. The values of --arg tell their types.
#pragma once

#include <rowframe/arguments.h>

#include <string>
#include <vector>

class SelectArguments {
public:
    SelectArguments(const std::string& select, const std::vector<std::string>& values);

    // None when the select has none.
    const RFArgumentInfo* get() const;

private:
    std::vector<char> m_record;
};
