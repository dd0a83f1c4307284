// What a key does in a text, without a window: the table of docs/editing.md, and the cases between its lines.
#include "rf/control/actions.h"
#include "rf/control/edit/text_visit.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

#include <array>
#include <fstream>
#include <map>
#include <sstream>

namespace {

using Room = RFTextAtHand::Room;

// A field as every desktop has them, as far as these tests press keys.
class Field {
public:
    // The whole text is selected, as for someone who has just arrived, so the first letters
    // replace it. The size is read from the member, which works because m_text is declared before
    // m_selected.
    Field(Room room, std::u16string text) : m_room(room), m_text(std::move(text)), m_selected{0, m_text.size()} {}

    // What the last of them means: "Enter", "Ctrl+End", and letters between apostrophes.
    RFKeyMeaning press(std::string_view keys) {
        // Blanks part the keys, so letters between apostrophes cannot contain one. The state stays
        // between calls: a test can press some keys first and ask about another later.
        RFKeyMeaning meaning = {};
        std::istringstream all{std::string(keys)};
        for (std::string key; all >> key;)
            meaning = pressOne(key);
        return meaning;
    }

private:
    // Describes the field as it is before the next key. A text with a line break counts as showing
    // lines even where the room is not meant for them.
    RFTextAtHand atHand() const {
        return {.room = m_room,
                .text = m_text,
                .selected = m_selected,
                .showsLines = m_room == Room::lines || m_text.find(u'\n') != m_text.npos,
                .isPending = m_isPending,
                .isMeantOnArrival = true};
    }

    RFKeyMeaning pressOne(std::string_view name) {
        // F2 and "nowhere" are told to the visit directly and have no key stroke here. F2 also
        // puts the caret behind the text, so the next letters are added: "Ann" and 'a' give
        // "Anna".
        if (name == "F2") {
            m_visit.goIn();
            select(m_text.size());
            return RFKeyMeaning::ofText;
        }
        // Stands for a key that was to lead on and found no item.
        if (name == "nowhere") {
            m_visit.findNothing();
            return RFKeyMeaning::leadsOn;
        }
        const CVKeyStroke stroke = strokeOf(name);
        const RFKeyMeaning meaning = m_visit.meaningOf(stroke, atHand());
        // The visit has to be told, because later keys depend on it: in "nowhere '6' Enter" the
        // Enter is left out along with the 6.
        if (meaning == RFKeyMeaning::leftOut)
            m_visit.leaveOut();
        if (meaning != RFKeyMeaning::ofText)
            return meaning;
        // Heard before the change, so the visit sees the text and the selection that the key met.
        // Keys with another meaning have returned by now and leave the field as it was.
        m_visit.hear(stroke, atHand());
        change(stroke);
        return meaning;
    }

    static CVKeyStroke strokeOf(std::string_view name) {
        static const std::map<std::string_view, CVKey> kKeys = {
            {"Enter", CVKey::enter},  {"Up", CVKey::up},       {"Down", CVKey::down},  {"PageUp", CVKey::pageUp},
            {"Left", CVKey::left},    {"Right", CVKey::right}, {"Home", CVKey::home},  {"PageDown", CVKey::pageDown},
            {"End", CVKey::end},      {"Tab", CVKey::tab},     {"Esc", CVKey::escape}, {"Backspace", CVKey::back},
            {"Delete", CVKey::erase}, {"V", CVKey('V')}};
        // Letters become text without a key: 'Bob' has five characters, of which the middle three
        // are taken.
        if (name.starts_with('\''))
            return {.text = ShrFromUtf8(name.substr(1, name.size() - 2))};
        CVKeyStroke stroke;
        // The prefixes are taken off in the order Shift, Ctrl, Alt, and must be written that way.
        // "Ctrl+Shift+End" would leave "Shift+End" as the name.
        for (const auto& [held, isHeld] :
             {std::pair{"Shift+", &stroke.held.shift}, {"Ctrl+", &stroke.held.control}, {"Alt+", &stroke.held.alt}})
            if (name.starts_with(held)) {
                *isHeld = true;
                name.remove_prefix(std::string_view(held).size());
            }
        // An unknown name throws here, so a slip in a test or in the manual's table does not pass
        // as some other key.
        stroke.key = kKeys.at(name);
        return stroke;
    }

    void select(size_t caret) { m_selected = {caret, caret}; }
    // Puts the new text in place of the selection, or at the caret if nothing is selected, and
    // leaves the caret behind it. Deleting counts as a change too, as it comes here with an empty
    // text.
    void replace(std::u16string_view with) {
        const size_t start = m_selected.start();
        m_text.replace(start, m_selected.end() - start, with);
        select(start + with.size());
        m_isPending = true;
    }
    void change(const CVKeyStroke& stroke) {
        const size_t caret = m_selected.caret;
        if (!stroke.text.empty())
            replace(stroke.text);
        else if (stroke.key == CVKey::enter)
            replace(u"\n");
        else if (stroke.key == CVKey::back || stroke.key == CVKey::erase) {
            // Without a selection one character is selected first, before the caret or behind it,
            // and then removed like any other selection. At the start or the end of the text that
            // character is missing and nothing goes.
            if (m_selected.start() == m_selected.end())
                m_selected.anchor =
                    stroke.key == CVKey::back ? caret - (caret > 0) : std::min(caret + 1, m_text.size());
            replace({});
        } else if (stroke.key == CVKey::home || stroke.key == CVKey::end) {
            // Home and End go to the ends of the whole text, not of a line.
            select(stroke.key == CVKey::end ? m_text.size() : 0);
        } else if (stroke.key == CVKey::left) {
            // A selection is only given up, with the caret at its start; otherwise the caret goes
            // back by one and stops at 0. From "Ann" as it is on arrival, Left thus leads before
            // the A.
            select(m_selected.start() - (m_selected.start() == m_selected.end() && caret > 0));
        }
    }

    Room m_room;
    std::u16string m_text;
    CVSelection m_selected;
    bool m_isPending = false;
    RFTextVisit m_visit;
};

// Needs a line that begins with a bar, which is cut off so that no empty cell comes first. "| End
// | never |" gives "End" and "never"; nothing follows the last bar, so there is no third cell.
std::vector<std::string> cellsOf(const std::string& line) {
    std::vector<std::string> cells;
    std::istringstream all(line.substr(1));
    for (std::string cell; std::getline(all, cell, '|');)
        cells.emplace_back(ShrToUtf8(ShrTrim(ShrFromUtf8(cell))));
    return cells;
}

TEST(Keys, DoWhatTheManualSays) {
    // People who have come to a text, have typed another one in its place, and have gone into one.
    const std::pair<Field, const char*> kUsers[] = {{{Room::line, u"Ann"}, ""},
                                                    {{Room::line, u"Ann"}, "'Bob'"},
                                                    {{Room::line, u"Ann"}, "F2 'a'"},
                                                    {{Room::lines, u"one\ntwo"}, "F2"}};
    // The four values belong to the four users above, in that order. The phrases must match the
    // second column of the manual's table word for word.
    const std::map<std::string, std::array<bool, 4>> kLeadOn = {
        {"always", {true, true, true, true}},
        {"always, except when you have gone into a text of several lines", {true, true, true, false}},
        {"until you have gone into the text", {true, true, false, false}},
        {"when you have replaced the old text", {false, true, false, false}},
        {"never: they go into the text", {false, false, false, false}}};
    const std::string kAbove = "| key | leads on to another item, row or page |";
    // ROWFRAME_SOURCES must be set, as a string cannot be made from the null that getenv gives
    // otherwise.
    std::ifstream manual(std::string(std::getenv("ROWFRAME_SOURCES")) + "/docs/editing.md");
    std::string line;
    while (std::getline(manual, line) && !line.starts_with(kAbove)) {
    }
    // Skips the line that parts the head of the table from its rows.
    std::getline(manual, line);
    int lines = 0;
    for (; std::getline(manual, line) && line.starts_with("|"); ++lines) {
        const std::vector<std::string> cells = cellsOf(line);
        ASSERT_EQ(cells.size(), 2u) << line;
        // Stops at a phrase the map does not know, before at() would throw for it.
        ASSERT_TRUE(kLeadOn.contains(cells[1])) << line;
        std::istringstream keys(cells[0]);
        for (std::string key; std::getline(keys >> std::ws, key, ',');) {
            // press would take "Ctrl + End" for three keys, so the blanks go first.
            std::erase(key, ' ');
            for (size_t user = 0; user < std::size(kUsers); ++user) {
                // A fresh copy for this key: what the one before did to the text or the visit must
                // not count.
                Field field = kUsers[user].first;
                field.press(kUsers[user].second);
                const RFKeyMeaning meaning = field.press(key);
                // Going to the next item is leading on for the manual; the other meanings count as
                // staying.
                const bool leadsOn = meaning == RFKeyMeaning::leadsOn || meaning == RFKeyMeaning::nextItem;
                EXPECT_EQ(leadsOn, kLeadOn.at(cells[1])[user]) << key << " after " << kUsers[user].second;
            }
        }
    }
    // Without this the test would pass with nothing checked if the head of the table were not
    // found.
    EXPECT_GT(lines, 4);
}

TEST(Keys, ThatActStandInTheManual) {
    std::ifstream file(std::string(std::getenv("ROWFRAME_SOURCES")) + "/docs/editing.md");
    const std::string manual(std::istreambuf_iterator<char>(file), {});
    int keys = 0;
    const auto check = [&](CVKey key, CVHeldKeys held, const std::string& name) {
        // Only keys that have an action need a place in the manual.
        if (!rfActionOfKey(key, held))
            return;
        EXPECT_NE(manual.find(name), manual.npos) << "docs/editing.md tells nobody of " << name;
        ++keys;
    };
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        check(CVKey(letter), {.control = true}, std::string("Ctrl+") + letter);
    for (int number = 1; number <= 4; ++number)
        check(CVKey(int(CVKey::f1) + number - 1), {}, "F" + std::to_string(number));
    // Guards against a test without effect: at least ten of the tried keys must have an action.
    EXPECT_GT(keys, 9);
}

TEST(Keys, FollowFromTheFieldAndWhatWasDoneInIt) {
    using enum RFKeyMeaning;
    // Only the meaning of the last key is compared; those before it set the scene. Where the caret
    // stands can decide: in a growing "Ann", End puts it at 3 and Enter begins a line, while Left
    // puts it at 0 and Enter leads on. What was done before counts as well: after 'Bob' the same
    // End no longer keeps Enter in the text.
    struct {
        Room room;
        const char16_t* text;
        const char* keys;
        RFKeyMeaning last;
    } const cases[] = {
        {Room::lines, u"one", "Enter", leadsOn},
        {Room::lines, u"one", "'x' Enter", ofText},
        {Room::lines, u"one", "Alt+Enter", lineBehind},
        {Room::lines, u"one", "F2 Down", ofText}, // it has room for more than one
        {Room::lines, u"", "F2 Enter", ofText},
        {Room::lines, u"", "Enter", leadsOn},
        {Room::lines, u"one", "Delete Enter", leadsOn},
        {Room::growing, u"Ann", "'Bob' Enter", leadsOn},
        {Room::growing, u"Ann", "F2 Enter", ofText},
        {Room::growing, u"Ann", "End Enter", ofText},
        {Room::growing, u"Ann", "Left Enter", leadsOn}, // before a name no line begins
        {Room::growing, u"Ann", "F2 'a' Enter", leadsOn},
        {Room::growing, u"Ann", "'Bob' End Enter", leadsOn},
        {Room::growing, u"Ann", "Ctrl+Enter", lineBehind},
        {Room::growing, u"one\ntwo", "F2 'a' Enter", ofText},
        {Room::growing, u"one\ntwo", "Enter", leadsOn},
        {Room::growing, u"one\ntwo", "End", endOfText},
        {Room::line, u"Ann", "Alt+Enter", leadsOn},
        {Room::line, u"Ann", "'Bob' Left Right", ofText},
        {Room::none, u"Lamp", "Ctrl+End", leadsOn},
        // A key that was to lead on has found nothing.
        {Room::line, u"5", "nowhere '6'", leftOut},
        {Room::line, u"5", "nowhere Ctrl+V", leftOut},
        {Room::line, u"5", "nowhere Enter", leadsOn},
        {Room::line, u"5", "nowhere '6' Enter", leftOut}, // it belongs to the letters
        {Room::line, u"5", "nowhere Backspace '6'", ofText},
        {Room::line, u"5", "nowhere F2 '6'", ofText},
        {Room::growing, u"one", "'two' nowhere F2 Enter", ofText},
    };
    for (const auto& [room, text, keys, last] : cases)
        EXPECT_EQ(Field(room, text).press(keys), last) << int(room) << " " << ShrToUtf8(text) << ": " << keys;
}

} // namespace
