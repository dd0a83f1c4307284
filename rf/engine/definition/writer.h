// A live report as text: the whole definition, or lists of what it holds.
#pragma once

#include <memory>
#include <string>

class RFRowframe;
struct RFInstance;

// Compiles again to the same report. The rows stand in a statement of their own.
std::u16string rfSyntaxOf(const RFRowframe&);
// The same, but numbers that are not set are written as the value they count as. Two reports that look the same give
// the same text.
std::u16string rfSyntaxThatCountsOf(const RFRowframe&);
std::u16string rfSyntaxDataOf(const RFRowframe&);

// A new report of the same definition, without rows and without anything that was added while this one ran. It lacks
// settings that the text leaves out. Null when the definition does not compile.
std::unique_ptr<RFInstance> rfCopyDefinition(const RFInstance&);

// Names separated by tabs. Objects and columns without a name get one, and keep it.
std::u16string rfDescribeObjectNames(const RFRowframe&,
                                     bool isVisualOnly); // columns that no object shows, then the objects
std::u16string rfDescribeBandNames(const RFRowframe&);

// The rows as people read them: items separated by tabs, a row a line.
std::u16string rfDescribeDataText(const RFRowframe&);
