/*
 * Logs a warning the first time an object's text has a character that no font shows, or its
 * picture cannot be shown; the two sets of objects already reported lie with the instance, so each
 * problem is counted by itself.
 */
#include "rf/engine/render/paint/warnings.h"

#include "platform/draw/text/font.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/objects/gob.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <set>

namespace {
struct Warned {
    std::set<const RFGob*> ofCharacters, ofPictures;
};

void warn(const RFGob& object, const std::u16string& text) {
    ShrLog(ShrLogSeverity::warning, object.name.empty() ? text : object.name + u": " + text);
}
} // namespace

void rfWarnOfMissingCharacters(RFInstance& instance, const RFGob& object, const CVFont& font,
                               std::u16string_view text) {
    std::set<const RFGob*>& warned = instance.states.of<Warned>().ofCharacters;
    // Comes before the search through the text, so an object once reported costs only a lookup at
    // later paints.
    if (warned.contains(&object))
        return;
    if (const std::optional<char32_t> missing = font.missingCharacter(text)) {
        warned.insert(&object);
        warn(object, u"No installed font can show the character " + cvCharacterName(*missing) + u"; it is a box.");
    }
}

void rfWarnOfMissingPicture(RFInstance& instance, const RFGob& object, std::u16string_view file) {
    if (instance.states.of<Warned>().ofPictures.insert(&object).second)
        warn(object, u"The picture " + std::u16string(file) + u" is missing or cannot be read.");
}
