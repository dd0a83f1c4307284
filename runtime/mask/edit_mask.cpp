/*
 * Carries keys, pastes, erasing, spinning and picked dates into the line of a mask, whose kind
 * decides how a value is shown, read and typed. These edits run through change, which puts the old
 * line back when one is refused and keeps one step for undo. A key passes from type through insert
 * to enter, which tries its place in the mask before reading all keys so far as a whole. What is
 * no value yet stands unread, as typed, and is edited by entering it again. setValue has to come
 * first, as create does it.
 */
#include "runtime/mask/edit_mask.h"

#include "runtime/mask/kinds.h"
#include "runtime/text/characters.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"

#include <algorithm>

// Numbers and dates stop collecting keys at this length; text masks are exempt.
static constexpr size_t kLongestNumber = 80; // and date

std::unique_ptr<ShrEditMask> ShrEditMask::create(const ShrMaskSettings& settings, const ShrRegion& region) {
    // Choices win over the type, so a number with choices gets the mask for choices.
    const auto make = !settings.choices.empty()     ? shrMakeChoiceMask
                      : rfIsNumeric(settings.type)  ? shrMakeNumberMask
                      : rfIsDateTime(settings.type) ? shrMakeDateTimeMask
                                                    : shrMakeTextMask;
    std::unique_ptr<ShrEditMask> mask = make(settings, region);
    // Done here and not in the constructor, where the virtual show would not yet reach the derived
    // mask.
    if (mask)
        mask->setValue(RFValueView(settings.type));
    return mask;
}

// A new value starts afresh: the step for undo is dropped with the flags.
void ShrEditMask::setValue(const RFValueView& value) {
    m_original = value;
    m_now = show(value);
    m_isModified = m_canUndo = m_isFilled = false;
}

// An unmodified mask gives back the original itself, so nothing is lost that the mask does not
// show. No value at all means that the text cannot be read, which is different from a null value.
std::optional<RFValue> ShrEditMask::value() const {
    if (m_now.isUnread)
        return readShort(m_now.text);
    return m_isModified ? ShrParseValue(read(), m_settings.type, m_region) : m_original;
}

// Unread text that means no value gets a "_" behind it, so it differs from the same text taken as
// complete.
std::u16string ShrEditMask::valueText() const {
    if (m_now.isUnread) {
        const std::optional<RFValue> meant = readShort(m_now.text);
        return meant ? plainText(*meant) : m_now.text + u'_';
    }
    return m_isModified ? read() : plainText(m_original);
}

std::u16string ShrEditMask::plainText(const RFValueView& value) const {
    std::u16string text = value.isNull() ? u"" : value.asText();
    if (rfIsNumeric(value.type))
        std::ranges::replace(text, u'.', m_region.decimalPoint);
    return text;
}

// Positions beyond the text are cut to its end. Moving the caret ends the run of typed keys, while
// a call with the present position keeps it. A caret without a selection is drawn back before the
// trailing empty places.
void ShrEditMask::select(size_t anchor, size_t caret) {
    anchor = std::min(anchor, m_now.text.size());
    caret = std::min(caret, m_now.text.size());
    if (!m_now.isUnread && (anchor != m_now.anchor || caret != m_now.caret)) {
        forgetTyped();
        if (anchor == caret)
            anchor = caret = std::min(caret, textEnd());
    }
    m_now.anchor = anchor;
    m_now.caret = caret;
}

// The edit works directly on m_now and may stop halfway, since the copy is restored if it returns
// false. Only a changed text makes a step for undo; moving the caret alone does not replace the
// one that is there.
template <typename Change>
bool ShrEditMask::change(Change apply) {
    Line before = m_now;
    m_isFilled = false;
    if (!apply()) {
        m_now = std::move(before);
        return false;
    }
    if (m_now.text != before.text) {
        m_before = std::move(before);
        m_wasModified = std::exchange(m_isModified, true);
        m_canUndo = true;
    }
    return true;
}

bool ShrEditMask::type(std::u16string_view typed) {
    return insert(typed, false);
}

// With isWhole, as in pasting, one digit or letter that finds no place refuses the whole text, and
// so does a result that stays unread. Otherwise keys that do not fit are passed over, and one that
// is taken is enough.
bool ShrEditMask::insert(std::u16string_view typed, bool isWhole) {
    const bool isText = rfIsText(m_settings.type);
    return !m_settings.isReadOnly && change([&] {
        // At the end of an unread text enter can simply append. Inside it, or over a selection,
        // the text is changed first and then entered from the beginning.
        if (m_now.isUnread && (m_now.anchor != m_now.caret || m_now.caret < m_now.text.size())) {
            std::u16string text = m_now.text;
            text.replace(m_now.start(), m_now.end() - m_now.start(), shrWithPlainSigns(typed));
            return enterAgain(text, m_now.start() + typed.size());
        }
        if (m_now.anchor != m_now.caret)
            clearPlaces(m_now.start(), m_now.end());
        bool isTaken = false;
        for (const char16_t typedOne : typed) {
            const char16_t character = isText ? typedOne : shrPlainSign(typedOne);
            const bool fits = enter(character);
            if (isWhole && !fits && mustTake(character))
                return false;
            isTaken |= fits;
        }
        m_isFilled = isTaken && !m_now.isUnread && isAtEnd();
        return isTaken && !(isWhole && m_now.isUnread);
    });
}

// Tests by really pasting, so the value that the mask held before is gone afterwards.
bool ShrEditMask::takes(std::u16string_view text) {
    setValue(RFValueView(m_settings.type));
    return text.empty() || paste(text);
}

// Other signs, such as spaces and brackets, may be dropped from a pasted text. In a text mask a
// plus has to find its place unless the mask writes one itself.
bool ShrEditMask::mustTake(char16_t character) const {
    const bool isPlus = character == u'+' && m_settings.mask.find(character) == std::u16string::npos;
    return ShrIsDigit(character) || ShrIsLetter(character) || (rfIsText(m_settings.type) && isPlus);
}

// A key has its place in the mask. Where it has none, or would mean something else there than with the keys before it,
// all of them are read as in other fields; until they are a value, they stand as they were typed.
bool ShrEditMask::enter(char16_t character) {
    const Line before = m_now;
    // Has to be asked before put, which changes the text that typedSoFar looks at.
    std::optional<std::u16string> typed = before.typed ? before.typed : typedSoFar();
    const bool fits = !before.isReadWhole && put(character);
    if (!fits)
        m_now = before;
    if (std::optional<Line> whole = fits || before.isReadWhole ? std::nullopt : withUnplaced(character)) {
        m_now = std::move(*whole);
        return true;
    }
    // When the earlier keys are not known, or this one does not belong to them, the place in the
    // mask alone decides.
    if (!typed || (!rfIsText(m_settings.type) && typed->size() >= kLongestNumber) || !counts(*typed, character))
        return fits;
    *typed += character;
    if (before.isReadWhole || !isAsTyped(*typed, fits))
        readTyped(std::move(*typed));
    else
        m_now.typed = std::move(typed);
    return true;
}

// enterWhole may replace the whole line, so the typed keys and the mark are set only after it.
void ShrEditMask::readTyped(std::u16string typed) {
    if (!enterWhole(typed)) {
        m_now = unread(std::move(typed));
        return;
    }
    m_now.isReadWhole = true;
    m_now.typed = std::move(typed);
}

// The line also counts as read whole, so the next key skips put and is added to the typed text.
ShrEditMask::Line ShrEditMask::unread(std::u16string text) {
    Line line{text};
    line.isUnread = line.isReadWhole = true;
    line.moveTo(text.size());
    line.typed = std::move(text);
    return line;
}

// An unread text is edited like any other.
bool ShrEditMask::enterAgain(std::u16string_view text, size_t caret) {
    if (rfIsText(m_settings.type))
        return enterTextAgain(std::u16string(text), caret), true;
    if (text.size() > kLongestNumber)
        return false;
    m_now = show(RFValueView(m_settings.type));
    m_now.behind = m_original;
    size_t entered = 0;
    while (entered < text.size() && !m_now.isReadWhole)
        enter(text[entered++]);
    if (entered < text.size())
        readTyped(std::u16string(text));
    if (m_now.isUnread)
        select(caret, caret);
    return true;
}

// The part before the caret is read first, only to learn where the caret belongs in the mask. The
// full text follows.
void ShrEditMask::enterTextAgain(const std::u16string& text, size_t caret) {
    readTyped(text.substr(0, caret));
    const size_t place = m_now.caret;
    const bool isWithin = caret < text.size();
    if (isWithin && show(m_original).isUnread) // a digit that is corrected goes before the next one comes
        m_now = unread(text);
    else
        readTyped(text);
    // Without this the next key would be added to the end of the typed text instead of going in at
    // the caret.
    if (isWithin && !m_now.isUnread)
        forgetTyped();
    m_now.moveTo(m_now.isUnread ? caret : place);
}

void ShrEditMask::clearPlaces(size_t start, size_t end) {
    clear(start, end);
    forgetTyped();
}

// From here on keys go to their places again, even if the line had been read as a whole.
void ShrEditMask::forgetTyped() {
    m_now.typed.reset();
    m_now.inPart.clear();
    m_now.isReadWhole = false;
}

// Tries the text as a complete value first, then key by key, and last as a number freed of what
// stands around it. A date that the region can read but the mask cannot is refused before any key
// is entered.
bool ShrEditMask::paste(std::u16string_view copied) {
    const std::u16string text = rfIsText(m_settings.type) ? std::u16string(copied) : shrWithPlainSigns(copied);
    const std::optional<RFValue> whole = m_settings.isReadOnly ? std::nullopt : readWhole(text);
    // A date to the region alone could be two days.
    const bool isDoubtful = !whole && rfIsDateTime(m_settings.type) && ShrParseValue(text, m_settings.type, m_region);
    if (!whole && (isDoubtful || insert(text, true)))
        return !isDoubtful;
    if (!whole) { // "R$ 1.234,50" begins with no sign of the mask
        std::optional<std::u16string> number =
            rfIsNumeric(m_settings.type) && !text.ends_with(u'%') ? ShrNumberTextStrip(text, m_region) : std::nullopt;
        // The stripped number has a plain point, while the mask expects the region's own sign.
        if (number)
            std::ranges::replace(*number, u'.', m_region.decimalPoint);
        return number && insert(*number, true);
    }
    return change([&] {
        m_now = show(*whole);
        m_now.moveTo(m_now.text.size());
        return true;
    });
}

bool ShrEditMask::eraseBack() {
    return erase(false);
}

bool ShrEditMask::eraseForward() {
    return erase(true);
}

bool ShrEditMask::erase(bool isForward) {
    return !m_settings.isReadOnly && change([&] {
        if (m_now.isUnread) {
            const bool hasSelection = m_now.anchor != m_now.caret;
            // Without a selection one character goes, before or behind the caret. At the end of
            // the text the range reaches one too far, which string::erase cuts off.
            const size_t start = m_now.start() - (!hasSelection && !isForward && m_now.caret > 0);
            const size_t end = m_now.end() + (!hasSelection && isForward);
            return enterAgain(std::u16string(m_now.text).erase(start, end - start), start);
        }
        if (m_now.anchor != m_now.caret)
            return clearPlaces(m_now.start(), m_now.end()), true;
        // Going back from 0 wraps around, and ends the search as well.
        for (size_t at = m_now.caret - !isForward; at < m_now.text.size(); isForward ? ++at : --at)
            if (isPlace(at))
                return clearPlaces(at, at + 1), true;
        return false;
    });
}

bool ShrEditMask::spin(int steps) {
    return !m_now.isUnread && change([&] { return step(steps); });
}

bool ShrEditMask::pickDate(const RFDateTime& day) {
    const bool hasDay = m_settings.type == RFValueType::date || m_settings.type == RFValueType::datetime;
    return hasDay && !m_settings.isReadOnly && change([&] {
               // The time of the present value is kept with the new day, or that of the original
               // if the text cannot be read.
               const RFValue now = value().value_or(m_original);
               const RFDateTime picked = now.isNull() ? day.dateOnly() : day.withTimeOf(now.view().dateTime);
               m_now = show(RFValueView::ofDateTime(picked.withMidnight(), m_settings.type));
               return true;
           });
}

bool ShrEditMask::undo() {
    if (!m_canUndo)
        return false;
    // Swapping instead of copying back makes a second undo bring the change back.
    std::swap(m_now, m_before);
    std::swap(m_isModified, m_wasModified);
    m_isFilled = false;
    return true;
}

// The range is written as lowest~highest; without the tilde there is none. Each limit is read in
// plain form first, then in the region's. One that cannot be read becomes null and leaves its side
// open.
RFValue ShrEditMask::withinSpinRange(RFValue value) const {
    const std::u16string_view range = m_settings.spinRange;
    const size_t tilde = range.find(u'~');
    if (tilde == range.npos)
        return value;
    auto limit = [&](std::u16string_view text) {
        const auto plain = RFValue::parse(ShrTrim(text), value.type());
        return plain ? *plain : ShrParseValue(ShrTrim(text), value.type(), m_region).value_or(RFValue());
    };
    const RFValue lowest = limit(range.substr(0, tilde)), highest = limit(range.substr(range.rfind(u'~') + 1));
    if (!lowest.isNull() && rfCompareValues(value, lowest) < 0)
        return lowest;
    return !highest.isNull() && rfCompareValues(value, highest) > 0 ? highest : value;
}
