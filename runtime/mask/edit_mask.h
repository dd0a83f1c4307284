// An edit mask guides the typing of one value: only what can become such a value gets into the text. It has no window.
// An editor hands it keys and the selection, and shows its text and selection afterwards. docs/masks.md has the keys.
#pragma once

#include "runtime/region.h"
#include "runtime/value/value.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

struct ShrMaskChoice {
    std::u16string shown, value; // the value "null!" is null
    bool operator==(const ShrMaskChoice&) const = default;
};

struct ShrMaskSettings {
    std::u16string mask;
    RFValueType type = RFValueType::string;
    bool isReadOnly = false; // nothing can be typed; spinning still works
    int spinIncrement = 1;
    std::u16string spinRange = {};           // "lowest~highest"; either may be missing
    std::vector<ShrMaskChoice> choices = {}; // a code table: these are picked instead
    bool operator==(const ShrMaskSettings&) const = default;
};

class ShrEditMask {
public:
    // Null when the mask is none for values of the type, or there is nothing to guide: a plain editor serves then.
    static std::unique_ptr<ShrEditMask> create(const ShrMaskSettings& settings, const ShrRegion& region);
    virtual ~ShrEditMask() = default;

    // A new item begins: nothing is modified or selected, and the caret stands where typing starts.
    void setValue(const RFValueView& value);
    // What the mask does not show of a value stays as it was. Nothing for a day that does not exist.
    std::optional<RFValue> value() const;
    // As ShrParseValue reads it, or refuses it; empty for null. Behind a text that the mask refuses stands "_".
    std::u16string valueText() const;
    bool isModified() const { return m_isModified; }

    const std::u16string& text() const { return m_now.text; }
    size_t anchor() const { return m_now.anchor; }
    size_t caret() const { return m_now.caret; }
    void select(size_t anchor, size_t caret);

    // As a user would. False when nothing came of it.
    bool type(std::u16string_view typed); // what does not fit is left out
    // A whole date or time in whatever order it stands; anything else as typed, if all its letters and digits fit.
    bool paste(std::u16string_view copied);
    bool takes(std::u16string_view text);    // whole, as a new value
    bool mustTake(char16_t character) const; // or the text would be another one: "+49 171" without its plus
    void endWord() { forgetTyped(); }        // the next letter has nothing to do with those before
    bool eraseBack();
    bool eraseForward(); // the selection, if there is one
    bool spin(int steps);
    bool pickDate(const RFDateTime& day); // from a calendar; the time stays
    bool undo();
    bool canUndo() const { return m_canUndo; }
    void forgetUndo() { m_canUndo = false; }
    // The last place has just been typed: time to skip to the next item.
    bool isFilled() const { return m_isFilled; }

protected:
    struct Line {
        std::u16string text;
        size_t anchor = 0, caret = 0;
        std::optional<std::u16string> typed = {}; // since the mask was empty, while the caret stays behind it
        bool isReadWhole = false;                 // that is read as a whole, not key by key
        bool isUnread = false;                    // the mask cannot show it: the text stands as it was typed
        std::u16string inPart = {};               // typed behind other digits of a part of a date
        RFValue behind = {}; // parts of this value that the mask does not show belong to the text's value, too

        size_t start() const { return std::min(anchor, caret); }
        size_t end() const { return std::max(anchor, caret); }
        void moveTo(size_t position) { anchor = caret = position; }
    };

    ShrEditMask(const ShrMaskSettings& settings, const ShrRegion& region) : m_settings(settings), m_region(region) {}

    virtual Line show(const RFValueView& value) const = 0;
    virtual std::u16string read() const = 0;
    virtual bool put(char16_t character) = 0; // at the caret; nothing is selected
    // What was typed, if the text holds nothing else that counts.
    virtual std::optional<std::u16string> typedSoFar() const { return std::nullopt; }
    // Whether the character behind what was typed can change what it means.
    virtual bool counts(std::u16string_view, char16_t) const { return false; }
    // Whether the text means what was typed, of which the last character had a place or not.
    virtual bool isAsTyped(std::u16string_view, bool) const { return true; }
    // The text without the mask, when a character at the caret has no place in it but cannot be left out.
    virtual std::optional<Line> withUnplaced(char16_t) const { return std::nullopt; }
    // Makes the text from all that was typed. False while that is no value of the mask.
    virtual bool enterWhole(std::u16string_view) { return false; }
    virtual void clear(size_t start, size_t end) = 0;
    virtual bool isPlace(size_t position) const = 0; // and no fixed part of the mask
    virtual bool step(int) { return false; }
    virtual bool isAtEnd() const = 0;
    virtual size_t textEnd() const { return m_now.text.size(); } // where people go on, however far behind it they click
    virtual std::optional<RFValue> readWhole(std::u16string_view) const { return std::nullopt; }
    // What an unread text means when nothing more is typed.
    virtual std::optional<RFValue> readShort(std::u16string_view) const { return std::nullopt; }

    static Line unread(std::u16string text);
    std::u16string plainText(const RFValueView& value) const;
    RFValue withinSpinRange(RFValue value) const;
    int spinIncrement() const { return m_settings.spinIncrement == 0 ? 1 : m_settings.spinIncrement; }

    const ShrMaskSettings m_settings;
    const ShrRegion m_region;
    RFValue m_original;
    Line m_now;

private:
    template <typename Change>
    bool change(Change);
    bool insert(std::u16string_view typed, bool isWhole); // whole: with every letter and digit, or not at all
    bool enter(char16_t character);
    void readTyped(std::u16string typed);
    bool enterAgain(std::u16string_view text, size_t caret);
    void enterTextAgain(const std::u16string& text, size_t caret);
    void clearPlaces(size_t start, size_t end);
    void forgetTyped();
    bool erase(bool isForward);

    Line m_before;
    bool m_isModified = false, m_wasModified = false, m_canUndo = false, m_isFilled = false;
};
