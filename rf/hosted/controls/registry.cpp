/*
 * Maps lower-case class names to function tables behind a mutex, and converts between a stored
 * object's bytes and its name and contents. Lookups hand out shared pointers, so controls already
 * open keep their table when a class is replaced or removed. The built-in viewer is considered
 * only when the map has no match, and so returns once a host's class of its name is removed.
 */
#include "rf/hosted/controls/registry.h"

#include "rf/engine/report/host/host_text.h"
#include "rf/hosted/controls/xps_viewer.h"
#include "runtime/storage/bytes.h"
#include "runtime/text/text.h"

#include <map>
#include <mutex>

namespace {

constexpr std::string_view kMark = "RFOB";

struct Classes {
    std::mutex mutex;
    std::map<std::u16string, std::shared_ptr<const RFControlClass>> byName;
};

Classes& classes() {
    static Classes& all = *new Classes; // reports may outlive the end of the program
    return all;
}

std::shared_ptr<const RFControlClass> copyOf(const RFHostedControl& table) {
    return std::make_shared<RFControlClass>(
        RFControlClass{table, table.class_name, std::u16string(rfHostText(table.user_type))});
}

} // namespace

void rfAddControlClass(const RFHostedControl& table) {
    const std::lock_guard lock(classes().mutex);
    classes().byName[ShrLower(table.class_name)] = copyOf(table);
}

bool rfRemoveControlClass(std::u16string_view name) {
    const std::lock_guard lock(classes().mutex);
    return classes().byName.erase(ShrLower(name)) > 0;
}

std::shared_ptr<const RFControlClass> rfFindControlClass(std::u16string_view name) {
    const std::lock_guard lock(classes().mutex);
    if (const auto found = classes().byName.find(ShrLower(name)); found != classes().byName.end())
        return found->second;
    if (name != kXpsClass)
        return nullptr;
    static const auto viewer = copyOf(rfXpsViewer());
    return viewer;
}

RFStoredObject RFStoredObject::of(std::string_view stored) {
    ShrByteReader reader(stored);
    const bool isOurs = reader.take(kMark.size()) == kMark;
    // For XpsViewer the length is 9, so 18 bytes of name follow and the contents begin at byte 24.
    std::u16string name = ShrTextOf(reader.take(reader.read<uint16_t>() * sizeof(char16_t)));
    if (!isOurs || !reader.isSound() || name.empty())
        return {{}, stored};
    // The contents are a view into stored, which must outlive the result.
    return {std::move(name), reader.take(reader.left())};
}

std::string RFStoredObject::stored() const {
    // Cut so that the count fits its 16 bits.
    const std::u16string_view name = std::u16string_view(className).substr(0, UINT16_MAX);
    std::string whole;
    ShrAppendAll(whole, kMark, uint16_t(name.size()), ShrBytesOf(name), bytes);
    return whole;
}
