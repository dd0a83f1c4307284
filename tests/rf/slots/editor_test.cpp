// What needs a window that people see: scripts in the editor, and a restored report in the place of another.
#include "include/rowframe/edit_functions.h"
#include "include/rowframe/interfaces.h"
#include "tests/rf/editing/form.h"

#include <variant>

namespace {

using Argument = std::variant<int32_t, const char16_t*>;

// A form whose editor is driven by the script functions. Without a definition it has one row of
// three columns: a single-line name, a note of six lines and a display-only text. The tests
// address them as columns 1 to 3.
struct ScriptedForm : Form {
    explicit ScriptedForm(std::u16string_view definition) : Form(definition) {}
    ScriptedForm()
        : Form(formOf({{"name", "char(20)", "height=\"18\""},
                       {"note", "char(200)", "edit.vscrollbar=yes edit.autovscroll=yes edit.autohscroll=yes"},
                       {"fixed", "char(20)", "edit.displayonly=yes"}},
                      R"(data("Zürich Nord", "one~r~ntwo~r~nthree~r~nfour~r~nfive~r~nsix", "stays"))", {}, 40)) {}

    // The result as a text, with "null " before it when it is marked so.
    std::string run(int16_t (*function)(RFCall*), std::initializer_list<Argument> given = {}) const {
        // The window goes first, before the arguments given, because each edit function finds its
        // editor by it.
        std::vector<RFHostValue> values = {
            {.unsigned_long = window, .form = RF_FORM_LONG, .type = RF_TYPE_UNSIGNED_LONG}};
        // A null text still travels as a text: it keeps its type and gets RF_FORM_NULL beside
        // RF_FORM_POINTER, so a function can tell it from an empty one.
        for (const Argument& argument : given) {
            if (const auto* text = std::get_if<const char16_t*>(&argument))
                values.push_back({.text = *text,
                                  .form = uint16_t(RF_FORM_POINTER | (*text ? 0 : RF_FORM_NULL)),
                                  .type = RF_TYPE_TEXT});
            else
                values.push_back(
                    {.long_integer = std::get<int32_t>(argument), .form = RF_FORM_LONG, .type = RF_TYPE_LONG});
        }
        RFCall call = {.arguments = values.data(), .count = int32_t(values.size())};
        EXPECT_EQ(function(&call), 1);
        const RFHostValue& result = call.result;
        // The answer is copied into a string of its own before rfEndCall, because the result's
        // text may not be read once the call has ended.
        const std::string answer =
            std::string(result.form & RF_FORM_NULL ? "null " : "") +
            (result.type == RF_TYPE_TEXT ? ShrToUtf8(result.text ? result.text : u"") : std::to_string(result.integer));
        rfEndCall(&call);
        return answer;
    }

    // Accepts first and reads afterwards; the comma keeps that order. Reading the item alone would
    // give the value from before the edit.
    std::string accepted(int16_t column) const { return send(RFM_ACCEPTTEXT), item(1, column); }
};

TEST(EditFunctions, SeeTheLettersOfRichTextAndNotItsMarkup) {
    ScriptedForm form(
        formOf({{"note", "char(900)", "richedit.autoselect=no"}}, R"(data("{\rtf1 one\par {\b two} 3}"))", {}, 60));
    // Positions start at 1 and count letters: "one" takes 1 to 3, the paragraph end takes only 4,
    // so "two" starts at 5.
    EXPECT_EQ(form.run(RF_SelectText, {5, 3}), "3");
    EXPECT_EQ(form.run(RF_SelectedText), "two");
    EXPECT_EQ(form.run(RF_ReplaceText, {u"{2}"}), "3");
    EXPECT_EQ(form.run(RF_TextLine), "{2} 3");
    // Two answers joined as texts: "2" lines, then "1" as the line reached by scrolling.
    EXPECT_EQ(form.run(RF_LineCount) + form.run(RF_Scroll, {-1}), "21");
    form.toEditor(3023);
    EXPECT_EQ(form.run(RF_SelectedText), "one\n{2} 3");
    // The new letters keep the bold of those they replaced, and their braces are escaped so that
    // they stay text in the stored markup.
    EXPECT_THAT(form.accepted(1), testing::HasSubstr(R"(\b \{2\})"));
}

TEST(EditFunctions, SelectCutPasteAndUndo) {
    ScriptedForm form;
    EXPECT_EQ(form.run(RF_CanUndo), "0");
    EXPECT_EQ(form.run(RF_Undo), "-1");
    EXPECT_EQ(form.run(RF_SelectText, {3, 4}), "4");
    EXPECT_EQ(form.run(RF_SelectedText), "rich");
    // Start 3, position 3 and length 4, joined as texts. While something is selected, the position
    // is that of its first letter.
    EXPECT_EQ(form.run(RF_SelectedStart) + form.run(RF_Position) + form.run(RF_SelectedLength), "334");
    EXPECT_EQ(form.run(RF_Cut), "4");
    EXPECT_EQ(form.run(RF_Clear), "0");
    EXPECT_EQ(form.run(RF_SelectedText), "");
    // After the cut the text is "Zü Nord", 7 letters long. From position 6 only "rd" is left, so
    // 99 is cut down to 2, and pasting "rich" over it gives "Zü Norich".
    EXPECT_EQ(form.run(RF_SelectText, {6, 99}), "2");
    EXPECT_EQ(form.run(RF_Paste), "4");
    EXPECT_EQ(form.edited(), "Zü Norich");
    EXPECT_EQ(form.run(RF_CanUndo), "1");
    EXPECT_EQ(form.run(RF_Undo), "1");
    EXPECT_EQ(form.edited(), "Zü Nord");

    EXPECT_EQ(form.run(RF_SelectText, {1, 2}), "2");
    EXPECT_EQ(form.run(RF_Copy), "2");
    // A null text is answered with a null result and leaves the selection as it was: the next call
    // still replaces "Zü" with "Bern".
    EXPECT_EQ(form.run(RF_ReplaceText, {nullptr}), "null -1");
    EXPECT_EQ(form.run(RF_ReplaceText, {u"Bern"}), "4");
    EXPECT_EQ(form.run(RF_Paste), "2");
    EXPECT_EQ(form.run(RF_Scroll, {1}), "-1");
    // The buffer keeps the old value while the editor already holds the new one; only accepting
    // moves it over.
    EXPECT_EQ(form.item(1, 1), "Zürich Nord");
    EXPECT_EQ(form.accepted(1), "BernZü Nord");
}

TEST(EditFunctions, KnowLines) {
    ScriptedForm form;
    rfSetCurrentRowCol(form.window, 1, 2);
    EXPECT_EQ(form.run(RF_LineCount), "6");
    // "one" and its line end take positions 1 to 5, so 7 is the "w" of "two". Seven characters
    // from there are "wo", the line end and "thr".
    EXPECT_EQ(form.run(RF_SelectText, {7, 7}), "7"); // a line ends with two characters
    EXPECT_EQ(form.run(RF_SelectedText), "wo\r\nthr");
    EXPECT_EQ(form.run(RF_SelectedLine), "2");
    EXPECT_EQ(form.run(RF_TextLine), "two");
    // Length 0 and position 7: the selection made above has collapsed by now, and the caret stands
    // where it began.
    EXPECT_EQ(form.run(RF_SelectedLength) + form.run(RF_Position), "07");
    EXPECT_EQ(form.run(RF_Scroll, {-9}), "1");
    EXPECT_EQ(form.run(RF_Scroll, {2}), "3");
    form.run(RF_SelectText, {1, 999});
    // The 22 letters and five line ends of two characters make 32, so a length of 999 is again cut
    // down to what there is.
    EXPECT_EQ(form.run(RF_Clear), "32");
    EXPECT_EQ(form.run(RF_LineCount), "0");
}

TEST(EditFunctions, ChangeNothingThatPeopleCannot) {
    ScriptedForm form;
    rfSetCurrentRowCol(form.window, 1, 3);
    form.run(RF_SelectText, {1, 2});
    for (const auto function : {RF_Copy, RF_Cut, RF_Clear, RF_Paste})
        form.run(function);
    EXPECT_EQ(form.accepted(3), "stays");
    // Without its only row the report has no editor left, and the position is -1.
    form.send(RFM_DELETEROW, 0, 1);
    EXPECT_EQ(form.run(RF_Position), "-1");
}

TEST(EditFunctions, OutliveTheReport) {
    for (const auto function : {RF_Cut, RF_Clear, RF_Paste, RF_ReplaceText}) {
        ScriptedForm form;
        // Copying first gives RF_Paste something to insert, and the second selection gives the
        // others something to remove. The hook is set only after these steps, or the window would
        // be gone before the function under test runs.
        form.run(RF_SelectText, {1, 2});
        form.run(RF_Copy);
        form.run(RF_SelectText, {3, 1});
        form.during = [&](int, const int64_t*) { rfDestroyWindow(form.window); };
        form.run(function, {u"x"});
        EXPECT_EQ(form.run(RF_Position), "-1");
    }
}

TEST(RestoredReport, TakesThePlaceOfTheOldOne) {
    const Form parent(formOf({{"a"}}, ""));
    RFInstance* old = rfCompile(formOf({{"a"}}, R"(data("x"))").c_str(), nullptr, nullptr);
    // The number of the control, 7, travels in the place of the menu handle. The restored report
    // has to take it over along with parent, corner, size and visibility.
    const RFWindow oldWindow = rfCreateWindow(nullptr, nullptr, RF_VISIBLE | RF_BORDER, 20, 30, 200, 100, parent.window,
                                              std::bit_cast<void*>(uintptr_t(7)), nullptr, old);
    ICV_RF_SemanticFunctions* methods = CreateSemanticFunctions();
    void *block = nullptr, *storage = nullptr;
    int32_t length = 0, result = 0;
    RFInstance* made = nullptr;
    RFWindow window = 0;
    methods->slots->GetFullState(methods, old, &block, &length, &result);
    methods->slots->RestoreFullStateInWindow(methods, nullptr, oldWindow, block, length, 0, nullptr, nullptr, nullptr,
                                             &storage, &made, &window, &result);
    // The block belongs to the caller and may be freed only after the restore has read it.
    rfStgFree(0, static_cast<char16_t*>(block));
    const RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
    ASSERT_NE(control, nullptr);
    EXPECT_EQ(control->parent(), parent.window);
    EXPECT_EQ(made->events.controlNumber, 7);
    EXPECT_EQ(control->window()->corner(), (CVPoint{20, 30}));
    // The restore leaves the old window in being, so its size can still be asked for.
    EXPECT_EQ(control->window()->size(), rfWindowGetRowframeCtrl(oldWindow)->window()->size());
    EXPECT_TRUE(control->window()->isShown());
}

TEST(PopUp, HasTheNumberOfAllPopUps) {
    const Form parent(formOf({{"a"}}, ""));
    // Both windows are given the number 7. One without the pop-up style keeps it, while a pop-up
    // gets 10 whatever it was given.
    for (const auto& [style, number] : {std::pair(0u, 7), std::pair(RF_POP_UP, 10)}) {
        RFInstance* instance = rfCompile(formOf({{"a"}}, "").c_str(), nullptr, nullptr);
        rfCreateWindow(nullptr, nullptr, style, 20, 30, 200, 100, parent.window, std::bit_cast<void*>(uintptr_t(7)),
                       nullptr, instance);
        EXPECT_EQ(instance->events.controlNumber, number);
        rfFree(instance);
    }
}

} // namespace
