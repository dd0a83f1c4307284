// What values an attribute takes, and the one that it has without any: the engine is asked.
#pragma once

#include "rf/engine/definition/statements.h"
#include "rf/engine/report/instance.h"

#include <memory>
#include <string>
#include <string_view>

struct RFAttribute;
class RFAttributeTable;

// A statement, or a part of one.
struct RFSubject {
    std::u16string path; // as the lines of resources/meanings/ name it
    const RFStatement* statement;
    std::u16string opening = {}; // leads from the statement to the part
};

std::string rfCode(std::u16string_view text); // as a page shows it
void rfAddToList(std::string& list, const std::string& item, const char* between = ", ");

const RFAttributeTable* rfTableOf(const RFSubject&); // null for a statement with a form of its own
bool rfIsRequired(const RFSubject&, std::u16string_view name, const RFAttribute&);
std::string rfFormOf(const RFSubject&, std::u16string_view name, const RFAttribute&);

// The value that Describe answers when the statement gives none. Empty: nothing, or nobody can tell.
class RFDefaults {
public:
    RFDefaults(const RFSubject&, const RFAttributeTable&);
    ~RFDefaults();
    std::string of(std::u16string_view name, const RFAttribute&) const;

private:
    const RFSubject& m_subject;
    std::u16string m_text; // of a report with the least statement that there can be
    std::unique_ptr<RFInstance> m_instance;
    std::u16string m_path; // leads to the attributes
};
