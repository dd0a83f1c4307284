// The registered classes of hosted controls, which show documents in blob columns and other content that the engine
// cannot show itself. There is one table for the whole process.
#pragma once

#include "include/rowframe/hosted.h"

#include <memory>
#include <string>

struct RFControlClass {
    RFHostedControl table;
    std::u16string name, userType;
};

inline constexpr std::u16string_view kXpsClass = u"XpsViewer";

void rfAddControlClass(const RFHostedControl&);
bool rfRemoveControlClass(std::u16string_view name);
// Null when there is none. A host's class replaces the built-in XPS viewer if it has the same name.
std::shared_ptr<const RFControlClass> rfFindControlClass(std::u16string_view name);

// A stored object: "RFOB", the 16-bit length of its class name, the name in UTF-16, its own bytes.
struct RFStoredObject {
    std::u16string className; // empty for bytes of any other form
    std::string_view bytes;

    static RFStoredObject of(std::string_view stored);
    std::string stored() const;
};
