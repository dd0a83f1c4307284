// A person at random: goes to items in any usual way, types, pastes, chooses, adds and deletes, and takes back. What a
// screen reader says of the cursor, and what is seen there, tell which value is meant. In the end the database must
// have exactly that.
//
// ROWFRAME_HISTORIES says how many people come, or which: 5000, or 17-17 for the one of a failure.
#include "platform/desktop/clipboard.h"
#include "rf/api/assembly.h"
#include "rf/control/accessible/element.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/gen/pages/select_page.h"
#include "tests/rf/editing/form.h"
#include "tests/support/test_database.h"

#include <QApplication>
#include <QScrollBar>
#include <QWidget>

#include <random>

namespace {

// One row as it ought to be. items runs parallel to Layout::fields, so the key is not among them,
// and a null and an empty text are both "".
struct Record {
    std::vector<std::string> items; // as the database tells them
    // Added during the run. save() expects such a record in the database only if something was
    // written in it.
    bool isNew = false;

    bool isEmpty() const {
        return std::ranges::all_of(items, [](const std::string& item) { return item.empty(); });
    }
    bool operator==(const Record&) const = default;
};
using Records = std::vector<Record>;

// Decides in valueFor() what can be typed and what is stored from it, and in typeSomething() by
// which keys it gets in.
enum class Kind { word, typedList, price, day, count, list, box, radio, note, phone, clock };
struct Field {
    const char16_t* name;
    Kind kind;
};

// Where the cursor is, as a screen reader and the eyes have it.
struct Seen {
    int row = -1;   // from 0
    int field = -1; // none of ours: a button, or nothing
    bool isInView = false;

    // isInView is left out on purpose: scrolling changes it while the cursor stays where it is,
    // and that must not count as coming to another item.
    bool operator==(const Seen& other) const { return row == other.row && field == other.field; }
};

// Both as they were before it.
struct Change {
    Records records;
    Seen item; // none: a record came or went
};

// With an empty definition the page is made by Person::pageOfSelect() and lacks the buttons below,
// so add(), drop() and the offered row are left out for it. pasteLines() goes by the name, so a
// renamed layout may change what is expected there.
struct Layout {
    const char* name;
    std::u16string definition; // empty: as --select shows the table
    std::vector<Field> fields; // behind the key
    int records;
    const char16_t* style = u"grid"; // of --select
};

std::string numbered(int row) {
    return std::to_string(row + 1);
}

// drop() clicks at x 280 to hit the second button, so whoever moves that one has to change the
// point there too.
const std::u16string kButtons = ShrFromUtf8(button("new", 11, "header", 200) + button("drop", 10, "header", 260) +
                                            button("save", 13, "header", 320));

// Puts the attributes in front of the first ") column(band", that is, still inside the bracket
// that closes there. If the definition has no such place, find() gives npos and insert() throws.
// The rows come in the order of the key, which is also the order of Person::m_records.
std::u16string withSelect(std::u16string definition, std::u16string_view columns) {
    return definition.insert(definition.find(u") column(band"),
                             uR"(retrieve="select no, )" + std::u16string(columns) +
                                 uR"( from t order by no" update="t" updatewhere=0)");
}

const FormColumn kKey{"no", "long", "tabsequence=0", "key=yes identity=yes"};

std::vector<Layout> layouts() {
    // The names a to k are those of the table that the test creates at the end; withSelect() and
    // Layout::fields refer to them by these letters.
    const FormColumn word{"a", "char(30)"}, price{"b", "decimal(2)", R"(editmask.mask="##,##0.00")"},
        day{"c", "date", R"(editmask.mask="yyyy-mm-dd")"}, count{"d", "long"},
        list{"e", "char(9)", "ddlb.allowedit=no", R"(values="Lamp~tL/Desk~tD/Chair~tC/")"},
        typedList{"f", "char(9)", "ddlb.allowedit=yes ddlb.autocompletemode=suggestappend",
                  R"(values="Ayr~tA/Bath~tB/Cork~tC/Derby~tD/")"},
        box{"g", "char(1)", R"(checkbox.text="Paid" checkbox.on="Y" checkbox.off="N")"},
        radio{"h", "char(1)", "radiobuttons.columns=2", R"(values="S~ts/L~tl/")"},
        note{"i", "char(400)", "height.autosize=yes edit.autovscroll=yes"},
        phone{"j", "char(20)", R"(editmask.mask="(####) #######")"}, clock{"k", "time", R"(editmask.mask="hh:mm")"};
    const std::string buttons = ShrToUtf8(kButtons);
    const auto growing = [](std::u16string text) {
        return text.replace(text.find(u"detail("), 7, u"detail(height.autosize=yes ");
    };
    // Makes a card from the usual row of fields: the text of formOf() is taken, and the places and
    // heights in it are replaced afterwards. The places searched for must be exactly those that
    // formOf() writes, else replace() throws.
    const auto card = [&] {
        const std::vector<FormColumn> columns = {{"no", "long", "tabsequence=0 width=\"40\"", "key=yes identity=yes"},
                                                 word,
                                                 price,
                                                 {"i", "char(400)", R"(height="50")"},
                                                 list,
                                                 radio};
        int id = 0, y = 4;
        std::u16string text = formOf(columns, buttons, "", 160);
        for (const char* at : {"84", "166", "248", "330", "412"}) { // one below the other
            const std::u16string before = u"x=\"" + ShrFromUtf8(at) + u"\" y=\"1\"";
            text.replace(text.find(before), before.size(), u"x=\"60\" y=\"" + ShrIntegerText(y) + u"\"");
            // The third field is the note with a height of 50, so it needs 54 to the next one and
            // the others 22. The fields thus come to y 4, 26, 48, 102 and 124, all within the
            // height of 160.
            y += ++id == 3 ? 54 : 22;
        }
        // The last attribute of a name counts.
        for (size_t high = text.find(u"height=\"158\""); high != text.npos; high = text.find(u"height=\"158\""))
            text.replace(high, 12, u"height=\"18\"");
        return text;
    };
    // The test chooses by seed modulo the number of layouts: with these eight, history 17 runs on
    // "choices" (17 % 8 = 1). Another layout, or another order, therefore gives a known seed a
    // different history.
    return {
        {"list",
         withSelect(formOf({kKey, word, price, day, count}, buttons), u"a, b, c, d"),
         {{u"a", Kind::word}, {u"b", Kind::price}, {u"c", Kind::day}, {u"d", Kind::count}},
         14},
        {"choices",
         withSelect(formOf({kKey, list, typedList, box, radio}, buttons), u"e, f, g, h"),
         {{u"e", Kind::list}, {u"f", Kind::typedList}, {u"g", Kind::box}, {u"h", Kind::radio}},
         14},
        {"card",
         withSelect(card(), u"a, b, i, e, h"),
         {{u"a", Kind::word}, {u"b", Kind::price}, {u"i", Kind::note}, {u"e", Kind::list}, {u"h", Kind::radio}},
         5},
        {"notes",
         withSelect(growing(formOf({kKey, {"a", "char(30)", "height.autosize=yes"}, note, price}, buttons)),
                    u"a, i, b"),
         {{u"a", Kind::word}, {u"i", Kind::note}, {u"b", Kind::price}},
         14},
        {"masks",
         withSelect(formOf({kKey, phone, day, clock, price}, buttons), u"j, c, k, b"),
         {{u"j", Kind::phone}, {u"c", Kind::day}, {u"k", Kind::clock}, {u"b", Kind::price}},
         14},
        {"table", u"", {{u"a", Kind::word}, {u"b", Kind::price}, {u"c", Kind::day}, {u"d", Kind::count}}, 14},
        {"wide table",
         u"",
         {{u"a", Kind::word}, {u"b", Kind::price}, {u"i", Kind::word}, {u"d", Kind::count}, {u"f", Kind::word}},
         30},
        {"form of a select",
         u"",
         {{u"a", Kind::word}, {u"b", Kind::price}, {u"c", Kind::day}, {u"d", Kind::count}},
         6,
         u"form"},
    };
}

// Keeps its own account beside the real form: m_records is what the rows should be, m_past what
// can be taken back, m_arrival what Escape returns to. An action drives the form and then enters
// in the account what should have come of it; expectItems() compares the two after a step, save()
// at the end with the database.
class Person {
public:
    Person(TestDatabase& database, const Layout& layout, unsigned seed)
        : m_database(database), m_layout(layout), m_random(seed) {
        // The order matters: the rows must be there before anything is retrieved, and
        // pageOfSelect() needs both them and the transaction.
        fillTable();
        m_transaction = database.connect();
        m_form = std::make_unique<Form>(layout.definition.empty() ? pageOfSelect() : layout.definition,
                                        RF_HORIZONTAL_BAR, RF_EX_FORM_HABITS);
        instance().report->table->connection.login = database.login();
        EXPECT_EQ(m_form->instance->report->Retrieve(), layout.records);
        m_form->press("Shift");
        // Sets m_arrival to the state at the start, so that giveUp() has something to return to
        // even before the cursor has moved.
        noteArrival(true);
    }

    // What went wrong; empty when nothing did.
    std::string live() {
        constexpr int kSteps = 9;
        for (int step = 0; step < kSteps && m_wrong.empty(); ++step)
            act();
        if (m_wrong.empty())
            save();
        return m_wrong.empty() ? "" : m_told + "\n  " + m_wrong;
    }

private:
    using Act = void (Person::*)();

    // From 0 to count - 1; count must be above 0. A plain remainder of std::mt19937 is the same
    // with any standard library, which std::uniform_int_distribution does not promise. One more
    // call anywhere shifts all later choices of a seed.
    int pick(int count) { return int(m_random() % unsigned(count)); }
    void tell(const std::string& what) { m_told += (m_told.empty() ? "" : "; ") + what; }
    void press(const char* keys) {
        tell(keys);
        m_form->press(keys);
    }
    // Keeps the first failure, as those after it are mostly its consequences.
    void fail(const std::string& what) {
        if (m_wrong.empty())
            m_wrong = what;
    }

    std::string columnNames() const {
        std::string names;
        for (const Field& field : m_layout.fields)
            names += (names.empty() ? "" : ", ") + ShrToUtf8(field.name);
        return names;
    }

    // Replaces the rows left by the person before, who used the same database, and enters the same
    // values in m_records. Row 0 gets the key 1.
    void fillTable() {
        std::string rows;
        for (int row = 0; row < m_layout.records; ++row) {
            Record& record = m_records.emplace_back();
            // All rows go into one insert whose outer brackets are added below, so two rows become
            // "1, 'ab', null), (2, null, '12.5'".
            rows += (row ? "), (" : "") + numbered(row);
            for (const Field& field : m_layout.fields) {
                // One item in three is left null. The values contain no apostrophe, so they can
                // stand between two of them as they are.
                const std::string value = pick(3) ? valueFor(field.kind).second : "";
                record.items.push_back(value);
                rows += value.empty() ? ", null" : ", '" + value + "'";
            }
        }
        m_database.run(u"delete from t; insert into t (no, " + ShrFromUtf8(columnNames()) + u") values (" +
                       ShrFromUtf8(rows) + u")");
    }

    // Opens the plain select as a report of its own, retrieves with it, and has the definition of
    // a page made from that, in the style of the layout.
    std::u16string pageOfSelect() {
        const auto select = rfOpenSelect(rfExtensions(), u"select no, " + ShrFromUtf8(columnNames()) + u" from t", {},
                                         {m_layout.style, u"", u"", u""});
        select->report->SetTransaction(m_transaction.get());
        select->report->InitRuntime();
        select->report->Retrieve(false, nullptr);
        return rfSelectPage(*select);
    }

    // What is typed, and what the database then tells.
    std::pair<std::string, std::string> valueFor(Kind kind) {
        const auto anyOf = [&](std::initializer_list<std::pair<const char*, const char*>> all) {
            return std::pair<std::string, std::string>(*(all.begin() + pick(int(all.size()))));
        };
        switch (kind) {
        case Kind::word: {
            std::string word;
            for (int letters = 2 + pick(9); letters > 0; --letters)
                word += char('a' + pick(26));
            return {word, word};
        }
        case Kind::price: {
            // From 1.00 to 1000.98. The cents are typed with two digits or not at all: 1205 gives
            // "12.05", 1250 gives "12.50", and 1200 gives "12".
            const int cents = 100 + pick(99999);
            std::string text = std::to_string(cents / 100);
            if (cents % 100)
                text += (cents % 100 < 10 ? ".0" : ".") + std::to_string(cents % 100);
            std::string stored = text;
            // The database tells no zeros at the end of a fraction: "12.50" comes back as "12.5".
            // The search for the point keeps whole amounts such as "100" from losing theirs.
            while (stored.find('.') != stored.npos && stored.ends_with('0'))
                stored.pop_back();
            return {text, stored};
        }
        case Kind::day: {
            // Years 2021 to 2028, months 01 to 08, days 10 to 27, so there is no day that its
            // month lacks, and each part has its full digits for the mask.
            const std::string day =
                "202" + numbered(pick(8)) + "-0" + numbered(pick(8)) + "-" + std::to_string(10 + pick(18));
            return {day, day};
        }
        case Kind::count: {
            const std::string count = std::to_string(1 + pick(900));
            return {count, count};
        }
        case Kind::phone: {
            // The area has all four digits of its mask, so the number of five to seven digits
            // follows with or without a slash. The slash is not stored: "0123/45678" becomes
            // "012345678".
            const std::string area = "0" + std::to_string(100 + pick(900)),
                              number = std::to_string(10000 + pick(9990000));
            return {area + (pick(2) ? "/" : "") + number, area + number};
        }
        case Kind::clock: {
            // Both parts have two digits, so the colon may be left out: "1430" and "14:30" are
            // both stored as "14:30:00".
            const std::string hour = std::to_string(10 + pick(14)), minute = std::to_string(10 + pick(50));
            return {hour + (pick(2) ? ":" : "") + minute, hour + ":" + minute + ":00"};
        }
        case Kind::list:
            return anyOf({{"l", "L"}, {"d", "D"}, {"c", "C"}});
        case Kind::typedList:
            // Capitals do not matter, and a beginning is enough: "De" is to be completed to Derby,
            // which is stored as D.
            return anyOf({{"Ayr", "A"}, {"Bath", "B"}, {"cork", "C"}, {"De", "D"}});
        case Kind::box:
            // For a box and for radio buttons the first text is not used: typeSomething() presses
            // a key and takes over what is then shown.
            return anyOf({{" ", "Y"}, {" ", "N"}});
        case Kind::radio:
            return anyOf({{" ", "s"}, {" ", "l"}});
        case Kind::note:
            return anyOf({{"one", "one"}, {"two\nlines", "two\nlines"}, {"a longer note", "a longer note"}});
        }
        return {};
    }

    RFInstance& instance() const { return *m_form->instance; }

    // Asks the accessible element for the place and the layout of the page for the view. If a
    // whole line is current, there is neither row nor field; on a column that is not in the layout
    // the row is known but the field stays -1.
    Seen look() const {
        RFRowframeCtrl& control = m_form->control();
        const std::optional<RFElement> element = rfFocusedElement(control);
        if (!element || rfIsWholeLineCurrent(control))
            return {};
        Seen seen{.row = element->row};
        if (const RFColumnGob* column = element->column())
            for (size_t i = 0; i < m_layout.fields.size(); ++i)
                if (instance().columns->columns[size_t(column->column)].name == m_layout.fields[i].name)
                    seen.field = int(i);
        if (seen.field >= 0) {
            constexpr int kLine = 12, kWord = 30; // that can be read
            // roomOf() has already cut off what lies outside the pane or under another band, so an
            // item of which a strip of 11 still shows counts as out of view.
            const CVRect shown = roomOf(seen.row, size_t(seen.field));
            seen.isInView = shown.height() >= kLine && shown.width() >= kWord;
        }
        return seen;
    }

    // ---- Going to an item ----

    RFColumnGob* objectOf(size_t field) const {
        RFColumnTable& table = *instance().columns;
        for (int column = 1; column < table.count(); ++column)
            if (table.columns[size_t(column)].name == m_layout.fields[field].name)
                return table.columns[size_t(column)].object;
        return nullptr;
    }

    // The room of an item, whatever of it has a text: in a grid the whole cell.
    CVRect roomOf(int row, size_t field) const {
        RFInstance& instance = this->instance();
        const RFRowPass pass(*instance.columns);
        const RFColumnGob& object = *objectOf(field);
        // A row without a place on the page has no rectangle; the empty room then makes anySpot()
        // try elsewhere and look() say "not in view".
        const std::optional<CVRect> line = rfInstanceGetRowRect(instance, row);
        if (!line)
            return {};
        CVRect room = rfInstancePlaceOfObject(instance, row, object).value_or(CVRect());
        if (rfIsGrid(instance.presentation)) {
            room.top = line->top;
            room.bottom = line->bottom;
        }
        // Both cuts are needed: the first takes away what lies outside the band of the rows, the
        // second what is beyond the pane when the page is scrolled.
        return room.intersected(rfBandPlaces(instance).rows).intersected(rfPaneRect(instance, false));
    }

    struct Spot {
        int row;
        size_t field;
        CVPoint point;
    };
    // Tries up to twenty random items among the visible rows. It may find none, for example when
    // little room is left; the callers then do nothing in this step.
    std::optional<Spot> anySpot() {
        const RFView& view = instance().view;
        for (int tries = 0; tries < 20; ++tries) {
            const int row = view.firstRow + pick(view.lastRow - view.firstRow + 1);
            const size_t field = size_t(pick(int(m_layout.fields.size())));
            constexpr int kRim = 4; // where people do not aim
            const CVRect room = roomOf(row, field).grown(-kRim, -kRim);
            // A row that is not in m_records has no expected values. An empty room must be sorted
            // out before the next line, where pick() would divide by zero.
            if (row >= int(m_records.size()) || room.isEmpty())
                continue;
            const CVPoint point{room.left + pick(room.width()), room.top + pick(room.height())};
            const bool isCurrent = look() == Seen{row, int(field)};
            // A text that is being typed may need room from the rows below.
            const bool isCovered = m_form->control().editor().field().isShown() &&
                                   QApplication::focusWidget()->geometry().contains(point.x, point.y);
            if (isCurrent || !isCovered)
                return Spot{row, field, point};
        }
        return {};
    }

    void click() {
        const std::optional<Spot> spot = anySpot();
        if (!spot)
            return;
        // Taken by value of the field before the click, as afterwards the cursor may be elsewhere.
        const bool isChoice = isChosenByClick(spot->field);
        tell("click on " + nameOf({spot->row, int(spot->field)}));
        const Seen before = look();
        m_form->click(spot->point);
        const Seen seen = look();
        // Must come before change(): m_arrival then holds the state before the tick, and Escape
        // can take it back.
        noteArrival(seen != before);
        m_hasCome &= m_form->control().editor().field().look().kind != CVEditorLook::Kind::lines; // but gone into it
        if (seen.row != spot->row || seen.field != int(spot->field))
            return fail("the cursor is in " + nameOf(seen));
        if (isChoice) // a box is ticked by that
            change(seen, shown(seen));
        // A click may open the list of an item. It is closed again, else the next keys would go
        // into it.
        if (m_form->isListOpen())
            m_form->press("F4");
    }
    bool isChosenByClick(size_t field) const {
        return m_layout.fields[field].kind == Kind::box || m_layout.fields[field].kind == Kind::radio;
    }

    // Whoever comes to an item finds its text marked.
    void noteArrival(bool hasCome) {
        m_hasCome = hasCome;
        if (hasCome)
            m_chosenAt = {};
        if (hasCome || !instance().columns->typed) // a value is done with also where no key leads any further
            m_arrival = {m_records, m_past};
    }

    void doubleClick() {
        const std::optional<Spot> spot = anySpot();
        // Boxes, radio buttons and plain lists are left out because a click may choose there. Here
        // no change is entered, so the values must be the same afterwards.
        if (!spot || isChosenByClick(spot->field) || m_layout.fields[spot->field].kind == Kind::list)
            return;
        tell("double click on " + nameOf({spot->row, int(spot->field)}));
        const Seen before = look();
        m_form->doubleClick(Form::kWindow, spot->point);
        const Seen seen = look();
        noteArrival(seen != before);
        m_hasCome &= m_form->control().editor().field().look().kind != CVEditorLook::Kind::lines; // but gone into it
        if (seen.row != spot->row || seen.field != int(spot->field))
            fail("the cursor is in " + nameOf(seen));
    }

    // The key can be read, and no more: what is typed there goes nowhere else.
    void clickOnKey() {
        const std::optional<Spot> spot = anySpot();
        const std::optional<CVRect> line = spot ? rfInstanceGetRowRect(instance(), spot->row) : std::nullopt;
        // The click goes to x 10, where the key stands only if nothing is scrolled across and the
        // page is not in the form style.
        if (!line || instance().view.scrollX > 0 || m_layout.style == std::u16string_view(u"form"))
            return;
        tell("click on the key of " + numbered(spot->row) + ", nds7");
        // The last row may be cut off by the end of its band, so the point is kept 2 above that.
        m_form->click({10, std::min(line->top + 9, rfBandPlaces(instance()).rows.bottom - 2)});
        m_form->type(u"nds7"); // also the letters of buttons
        noteArrival(false);
        // Nothing was entered in m_records, so a letter that got into some item, or a button that
        // answered to one, shows here.
        expectItems();
    }

    void walk() {
        // A key that stands here twice is chosen twice as often.
        constexpr const char* kKeys[] = {"Tab", "Tab",  "Shift+Tab", "Return", "Return",    "Shift+Return", "Down",
                                         "Up",  "Down", "PgDown",    "PgUp",   "Ctrl+Home", "End",          "Ctrl+End"};
        std::string_view key = kKeys[pick(int(std::size(kKeys)))];
        const Seen before = look();
        const CVEditor& field = m_form->control().editor().field();
        const bool isInLines = before.field >= 0 && field.look().kind == CVEditorLook::Kind::lines;
        // In a field of several lines, Return leads on only while the whole text is marked.
        // isMarked() is also true of an empty text, hence the second question.
        if (isInLines && key.ends_with("Return") && (!isMarked() || field.plainText().empty()))
            key = "Tab"; // the other one begins a line
        press(key.data());
        noteArrival(look() != before);
    }

    // Behind the last record the keys lead to a new one, which stays only if somebody writes in it.
    void noticeOfferedRow() {
        const int rows = rfRowCount(m_form->window, RF_PRIMARY), known = int(m_records.size());
        const bool isUntouched = instance().columns->primary.row(rows - 1).status() == RFRowStatus::isNew;
        if (rows == known - 1 && m_isRowOffered && m_records.back().isEmpty())
            m_records.pop_back();
        else if (rows == known + 1 && isUntouched && look().row == known && !m_layout.definition.empty())
            m_records.push_back({std::vector<std::string>(m_layout.fields.size()), true});
        else
            return;
        // known is still the number from before: more rows than that means one was offered, fewer
        // that it is gone.
        m_isRowOffered = rows > known;
        // m_past gets nothing, as an offered row is no step to be taken back. Escape must keep the
        // row, though, so the arrival is noted anew with it.
        m_arrival = {m_records, m_past};
    }

    // Keys go on working where the cursor is.
    void scroll() {
        const Seen there = look();
        const QList<QScrollBar*> bars = m_form->widget(Form::kWindow)->findChildren<QScrollBar*>();
        // One time in three a scroll bar is used, if there is one, else the wheel.
        QScrollBar* const bar = pick(3) || bars.empty() ? nullptr : bars[pick(int(bars.size()))];
        if (bar && bar->isVisible()) {
            // The six actions of Qt from SliderSingleStepAdd to SliderToMaximum; SliderMove, which
            // follows them, is left out.
            const int action = QAbstractSlider::SliderSingleStepAdd + pick(6); // steps, pages and the ends
            tell((bar->orientation() == Qt::Vertical ? "bar down " : "bar across ") + std::to_string(action));
            bar->triggerAction(QAbstractSlider::SliderAction(action));
            m_form->wait();
        } else {
            const int notches = (pick(2) ? 1 : -1) * (1 + pick(6));
            tell("wheel " + std::to_string(notches));
            m_form->turnWheel(notches);
        }
        noteArrival(look() != there);
        const Seen now = look();
        // The key below is tried one time in three, when the cursor is in an item out of view and
        // the page has the buttons.
        if (now.isInView || now.field < 0 || m_layout.definition.empty() || pick(3))
            return;
        // m_records stays as it is: the key is to bring the item back into view and leave the
        // cursor in it.
        press("Alt+D"); // nobody deletes what is out of view: it is shown
        if (!look().isInView || look() != now)
            fail("the cursor is in " + nameOf(look()));
    }

    // ---- Changing it ----

    std::string shown(const Seen& seen) const {
        const RFColumnGob& column = *objectOf(size_t(seen.field));
        const RFValueView item = instance().columns->primary.item(seen.row, column.column);
        return item.isNull() ? "" : ShrToUtf8(item.asText());
    }

    std::string nameOf(const Seen& seen) const {
        if (seen.row < 0 || seen.field < 0)
            return "no item";
        return ShrToUtf8(m_layout.fields[size_t(seen.field)].name) + numbered(seen.row);
    }

    // Also true when there is no text at all, since start, end and length are then all 0.
    bool isMarked() const {
        const CVEditor& field = m_form->control().editor().field();
        return field.selection().start() == 0 && field.selection().end() == field.plainText().size();
    }

    // Enters a new expected value, and a step for takeBack() unless this visit to the item has one
    // already. If m_past had two entries on arrival, the first text makes three; a second text in
    // the same visit finds 3 > 2 and adds none, so both are taken back together.
    void change(const Seen& seen, const std::string& value) {
        if (size_t(seen.row) >= m_records.size())
            return fail("there is a record that nobody made");
        std::string& item = m_records[size_t(seen.row)].items[size_t(seen.field)];
        const Kind kind = m_layout.fields[size_t(seen.field)].kind;
        if (kind == Kind::radio && item == value) // behind the last button there is none
            return;
        // Who goes through a list or radio buttons has chosen once, where they stop.
        const bool isChosen = kind == Kind::list || kind == Kind::typedList || kind == Kind::radio;
        // The second part is needed for choices: confirming one renews m_arrival, and the lengths
        // are equal again although the cursor is still in the same item.
        const bool goesOn = m_past.size() > m_arrival.second.size() || (isChosen && m_chosenAt == seen);
        // Each tick of a box is a step of its own. The copy must be made before the item gets its
        // new value.
        if (kind == Kind::box || !goesOn)
            m_past.push_back({m_records, seen});
        item = value;
        if (isChosen)
            m_chosenAt = seen;
    }

    // Whatever way was taken, the item must be in view afterwards, as a person would otherwise not
    // see what is typed.
    void type() {
        typeSomething();
        if (m_wrong.empty() && look().field >= 0 && !look().isInView)
            fail(nameOf(look()) + " was typed out of view");
    }

    void typeSomething() {
        const Seen seen = look();
        // Without an item of ours, or in a row that has not been entered in m_records, there is
        // nothing to compare, so nothing is typed.
        if (seen.field < 0 || size_t(seen.row) >= m_records.size())
            return;
        const Kind kind = m_layout.fields[size_t(seen.field)].kind;
        const auto [typed, value] = valueFor(kind);
        if (kind == Kind::box) {
            m_form->type(u"nd"); // as if there were a text
            press("Space");
            // One time in four the choice is given up by Escape; otherwise the value now shown is
            // the expected one.
            return pick(4) ? change(seen, shown(seen)) : giveUp();
        }
        if (kind == Kind::radio) {
            press("Right");
            return pick(4) ? change(seen, shown(seen)) : giveUp();
        }
        tell(nameOf(seen) + " = " + typed);
        // On arrival the old text must be marked, so that typing replaces it. Later in the same
        // visit it need not be, and is marked here by hand.
        if (kind != Kind::list && !isMarked()) {
            if (m_hasCome)
                return fail("the text that was there is not marked");
            m_form->press("Ctrl+A");
        }
        if (kind == Kind::list)
            m_form->press("Home"); // else two letters would make a word
        const std::string before = m_records[size_t(seen.row)].items[size_t(seen.field)];
        // These keys take the mark away, and with a text there the typing would add to it instead
        // of replacing it. With an empty item the result is the same either way.
        if (before.empty() && kind != Kind::list && kind != Kind::note)
            for (const char* key : {"F2", "End", "Home"}) // there is nothing that it could be added to
                if (!pick(6))
                    press(key);
        // From here on the text has been gone into, and an unmarked one is no longer a failure.
        m_hasCome = false;
        const int way = pick(6);
        const bool isPasted = way == 1 && kind != Kind::list && kind != Kind::typedList;
        if (way == 0 && kind == Kind::word) { // corrected at its end
            m_form->press("F2");
            m_form->type(ShrFromUtf8(typed));
            // F2 goes to the end of the old text, so the new one follows it: "ab" and then "cde"
            // must give "abcde".
            return change(seen, m_records[size_t(seen.row)].items[size_t(seen.field)] + value);
        }
        if (isPasted) {
            cvSetClipboardText(ShrFromUtf8(typed));
            tell("pasted");
            m_form->press("Ctrl+V");
        } else {
            m_form->type(ShrFromUtf8(typed));
        }
        // Returns before change(), so the typed value never gets into m_records.
        if (way == 2)
            return giveUp();
        const bool isConfirmed = m_form->isListOpen();
        if (isConfirmed)
            m_form->press("Return");
        change(seen, value);
        // A confirmed choice is done with, and a later Escape no longer takes it back. m_chosenAt
        // still keeps a further choice here in the same step.
        if (isConfirmed)
            m_arrival = {m_records, m_past};
    }

    void giveUp() {
        press("Escape");
        // The past goes back together with the records; a step left in it would make the next
        // Ctrl+Z expect a change that is no longer there.
        std::tie(m_records, m_past) = m_arrival; // also what was typed or chosen before, without leaving
        m_chosenAt = {};
    }

    // Lines of an address belong into a field that takes them, or that stands on a card; else into the cells of a list.
    void pasteLines() {
        const Seen seen = look();
        const std::string_view layout = m_layout.name;
        const bool isCard = layout == "card" || layout == "form of a select" || layout == "notes";
        // Outside a card the second line goes into the row below, so there must be one, and no
        // text may be in the middle of being typed.
        if (seen.field < 0 || m_layout.fields[size_t(seen.field)].kind != Kind::word || !seen.isInView ||
            (!isCard && (size_t(seen.row) + 1 >= m_records.size() || instance().columns->typed)))
            return;
        cvSetClipboardText(u"Mill Lane 5\r\nAyr");
        tell("two lines pasted into " + nameOf(seen));
        if (!isMarked())
            m_form->press("Ctrl+A");
        m_form->press("Ctrl+V");
        m_hasCome = false;
        if (!isCard) {
            // Two items change but it is one step: a single Ctrl+Z gives both back.
            m_past.push_back({m_records, seen});
            m_records[size_t(seen.row)].items[size_t(seen.field)] = "Mill Lane 5";
            m_records[size_t(seen.row) + 1].items[size_t(seen.field)] = "Ayr";
            return noteArrival(false);
        }
        // An editor of several lines keeps the break, as a plain line feed; one of a single line
        // puts a blank in its place.
        const bool hasLines = m_form->control().editor().field().look().kind == CVEditorLook::Kind::lines;
        change(seen, hasLines ? "Mill Lane 5\nAyr" : "Mill Lane 5 Ayr");
    }

    void add() {
        if (m_layout.definition.empty())
            return;
        // The empty row at the end is taken out of the account first. With 14 records and an
        // offered one, the count goes from 15 to 14, and the 15 rows after Alt+N are again one
        // more than known.
        if (m_isRowOffered && m_records.back().isEmpty()) // which is as good as another one
            m_records.pop_back();
        m_isRowOffered = false;
        press("Alt+N");
        // If the row has not come, nothing is entered, and act() reports the message or the wrong
        // number of rows.
        if (m_form->messages.empty() && rfRowCount(m_form->window, RF_PRIMARY) == int(m_records.size()) + 1) {
            m_past.push_back({m_records, {}});
            m_records.push_back({std::vector<std::string>(m_layout.fields.size()), true});
            noteArrival(true);
        }
    }

    void drop() {
        const Seen seen = look();
        // At least two records remain, and the row must be in view, since the key otherwise just
        // shows it, as scroll() expects.
        if (m_layout.definition.empty() || seen.row < 0 || !seen.isInView || m_records.size() < 3)
            return;
        tell("drops " + numbered(seen.row));
        pick(2) ? m_form->press("Alt+D") : m_form->click({280, 10});
        // Dropping the offered row while it is empty is no step to be taken back. The question has
        // to come before the record is erased.
        if (!m_isRowOffered || seen.row + 1 < int(m_records.size()) || !m_records.back().isEmpty())
            m_past.push_back({m_records, {}});
        m_isRowOffered = false;
        m_records.erase(m_records.begin() + seen.row);
        noteArrival(true);
    }

    // Behind an item, where nothing is typed.
    void takeBack() {
        press("Tab, Ctrl+Z");
        if (!m_past.empty()) {
            m_records = m_past.back().records;
            m_past.pop_back();
        }
        noteArrival(true);
    }

    // One step: first going somewhere, then doing something there, then comparing. Whatever is
    // typed is a valid value, so a message counts as a failure.
    void act() {
        struct Habit {
            int weight;
            Act act;
        };
        constexpr Habit kGoing[] = {{5, &Person::click},
                                    {1, &Person::doubleClick},
                                    {1, &Person::clickOnKey},
                                    {6, &Person::walk},
                                    {2, &Person::scroll}};
        constexpr Habit kDoing[] = {{9, &Person::type},
                                    {1, &Person::pasteLines},
                                    {1, &Person::add},
                                    {1, &Person::drop},
                                    {1, &Person::takeBack}};
        // Takes a number below the sum of the weights and subtracts them in turn until it falls
        // below 0. Of the 15 for going, 7 becomes 2, 1, 0 and then -6, which is walk().
        const auto choose = [&](std::span<const Habit> habits) {
            int all = 0;
            for (const Habit& habit : habits)
                all += habit.weight;
            int left = pick(all);
            for (const Habit& habit : habits)
                if ((left -= habit.weight) < 0)
                    return (this->*habit.act)();
        };
        choose(kGoing);
        // Needed between the two: a walk may have led into a new row, and typeSomething() does
        // nothing in one that m_records does not have.
        noticeOfferedRow();
        if (m_wrong.empty())
            choose(kDoing);
        if (!m_form->messages.empty())
            fail("a message: " + m_form->messages.back());
        expectItems();
    }

    // All but what is being typed.
    void expectItems() {
        noticeOfferedRow();
        const int rows = rfRowCount(m_form->window, RF_PRIMARY);
        if (rows != int(m_records.size()))
            return fail("there are " + std::to_string(rows) + " rows, not " + std::to_string(m_records.size()));
        const Seen current = look();
        for (int row = 0; row < rows; ++row)
            for (int field = 0; field < int(m_layout.fields.size()); ++field)
                if (const Seen item{row, field}; item != current || !instance().columns->typed)
                    expect(item, shown(item), "seen");
    }

    void expect(const Seen& item, const std::string& is, const std::string& where) {
        const std::string& wanted = m_records[size_t(item.row)].items[size_t(item.field)];
        if (is != wanted)
            fail(nameOf(item) + " is " + where + " as '" + is + "', not '" + wanted + "'");
    }

    void save() {
        // Brings the text still in the editor into the rows, else the last value typed would be
        // missing from what is saved.
        m_form->send(RFM_ACCEPTTEXT);
        if (!m_form->messages.empty())
            return fail("a message: " + m_form->messages.back());
        if (rfUpdate(m_form->window) < 0)
            return fail("nothing is saved: " + m_form->message());
        // Rows that were added and never written in are not to be stored, so they are not expected
        // either.
        std::erase_if(m_records, [](const Record& record) { return record.isNew && record.isEmpty(); });
        const Records stored = storedRecords();
        // The items are compared place by place, which makes sense only with equal numbers. New
        // records are at the end of m_records, and by their keys also at the end of what is read.
        if (stored.size() != m_records.size())
            return fail("the database has " + std::to_string(stored.size()) + " rows, not " +
                        std::to_string(m_records.size()));
        for (int row = 0; row < int(stored.size()); ++row)
            for (int field = 0; field < int(m_layout.fields.size()); ++field)
                expect({row, field}, stored[size_t(row)].items[size_t(field)], "stored");
    }

    // Reads past the form, straight from the table. A line of the answer looks like "ab~|12.5~|"
    // and a line's end. A note may itself contain line ends, so the "~", which no value has, tells
    // where an item stops.
    Records storedRecords() {
        constexpr std::string_view kMark = "~";
        std::string columns;
        for (const Field& field : m_layout.fields)
            columns += "ifnull(" + ShrToUtf8(field.name) + ", '') || '~', ";
        const std::string all = m_database.query(u"select " + ShrFromUtf8(columns) + u"'' from t order by no");
        Records records;
        for (std::string_view rest = all; !rest.empty();
             rest.remove_prefix(2)) { // behind the last mark: "|", and the line's end
            Record& record = records.emplace_back();
            for (size_t field = 0; field < m_layout.fields.size(); ++field) {
                const size_t end = rest.find(kMark);
                record.items.emplace_back(rest.substr(0, end));
                // Between two items "~|" is skipped, after the last one just "~"; the loop then
                // takes the "|" and the line's end.
                rest.remove_prefix(end + (field + 1 < m_layout.fields.size() ? 2 : 1));
            }
        }
        return records;
    }

    TestDatabase& m_database;
    // Refers to an entry of the list in the test, which must outlive the person.
    const Layout& m_layout;
    std::mt19937 m_random;
    std::unique_ptr<CVTransaction> m_transaction;
    // Declared after the transaction, so it is destroyed before it.
    std::unique_ptr<Form> m_form;
    // Index for index the rows of the form.
    Records m_records;
    // The last one is the next to be taken back.
    std::vector<Change> m_past;
    Seen m_chosenAt; // since the cursor is there
    bool m_isRowOffered = false;
    bool m_hasCome = true;                             // to an item, and not yet gone into its text
    std::pair<Records, std::vector<Change>> m_arrival; // both as they were then
    std::string m_told, m_wrong;
};

TEST(Person, FindsInTheDatabaseWhatItSawItselfType) {
    const char* const wanted = std::getenv("ROWFRAME_HISTORIES");
    int first = 0, last = 59;
    // A single number is a count: "5000" is read into first, and exchange() makes of it 0 to 4999.
    // "17-17" fills both and runs just that one. A text without a number changes nothing, and 0 to
    // 59 remain.
    if (wanted && std::sscanf(wanted, "%d-%d", &first, &last) == 1)
        last = std::exchange(first, 0) - 1;
    TestDatabase database(TestDatabaseKind::sqlite);
    // The column types have to suit the values of valueFor() and the columns in layouts(). One
    // table serves all persons, as fillTable() empties it for the next.
    database.run(u"create table t (no integer primary key, a varchar(30), b decimal(9,2), c date, d integer, "
                 u"e varchar(9), f varchar(30), g char(1), h char(1), i varchar(400), j varchar(20), k time)");
    const std::vector<Layout> all = layouts();
    for (int seed = first; seed <= last; ++seed) {
        const Layout& layout = all[size_t(seed) % all.size()];
        const std::string wrong = Person(database, layout, unsigned(seed)).live();
        EXPECT_TRUE(wrong.empty()) << "history " << seed << ", " << layout.name << ": " << wrong;
    }
}

} // namespace
