// Exported functions with which scripts use the editor of the current item. They send it edit messages.
#include "include/rowframe/edit_functions.h"

#include "include/rowframe/editing.h"
#include "include/rowframe/rich_text.h"
#include "rf/api/entry.h"
#include "vm/call.h"

#include <bit>

namespace {

struct Editor {
    struct Selection {
        uint32_t start = 0, end = 0;
        int64_t length() const { return int64_t(end) - start; }
    };

    int64_t send(uint32_t message, int64_t first = 0, int64_t second = 0) const {
        return rfSendMessage(window, message, first, second);
    }

    Selection selection() const {
        Selection found;
        send(RF_EM_GETSEL, std::bit_cast<int64_t>(&found.start), std::bit_cast<int64_t>(&found.end));
        return found;
    }

    void select(int64_t start, int64_t end) const {
        send(RF_EM_SETSEL, start, end);
        send(RF_EM_SCROLLCARET);
    }

    std::u16string text(int64_t start, int64_t length) const {
        std::u16string all(size_t(std::max<int64_t>(send(RF_RT_GETPLAINLENGTH), 0)), u'\0');
        send(RF_RT_GETPLAINTEXT, int64_t(all.size() + 1), std::bit_cast<int64_t>(all.data()));
        return all.substr(std::min(size_t(start), all.size()), size_t(length));
    }

    RFWindow window;
    std::u16string_view givenText;
    int64_t first = 0, second = 0; // the numbers among the arguments
};

VmValue valueOf(bool value) {
    return VmValue::ofBoolean(value);
}
VmValue valueOf(int64_t value) {
    return {VmType::integer, RFValueView::ofLong(rfHostResult<int16_t>(value))};
}
VmValue valueOf(const std::u16string& value) {
    return {VmType::text, RFValueView::ofText(value)};
}

enum class Takes { nothing, text, number, twoNumbers };

template <typename Work>
int16_t run(RFCall* record, Work work, Takes takes = Takes::nothing) {
    using Result = std::invoke_result_t<Work, const Editor&>;
    return rfCaught<int>([&] {
        if (!record)
            return rfRefuse(0, u"There is no call.");
        VmCall call(*record);
        const RFRowframe* report = VmGetRowframeControl(call);
        Editor editor{RFWindow(report ? rfSendMessage(rfControlOf(report->instance), RFM_GETEDITORWINDOW, 0, 0) : 0)};
        if (takes == Takes::text)
            editor.givenText = call.VmPopStringArg().value_or(u"");
        if (takes >= Takes::number)
            editor.first = call.VmPopLongArg().value_or(0);
        if (takes == Takes::twoNumbers)
            editor.second = call.VmPopLongArg().value_or(0);
        Result result{};
        if constexpr (std::is_same_v<Result, int64_t>)
            result = -1;
        if (!report)
            rfNoteNoReport();
        else if (!editor.window || call.hadNull())
            ShrFail(editor.window ? u"An argument is null." : u"Nothing is being edited.");
        call.VmSetReturnValue(valueOf(editor.window && !call.hadNull() ? work(editor) : result));
        return 1;
    });
}

template <uint32_t Message>
int64_t withSelection(const Editor& editor) {
    const int64_t length = editor.selection().length();
    editor.send(Message);
    return length;
}

} // namespace

int16_t RF_CanUndo(RFCall* call) {
    return run(call, [](const Editor& editor) { return editor.send(RF_EM_CANUNDO) != 0; });
}

int16_t RF_Undo(RFCall* call) {
    return run(call, [](const Editor& editor) -> int64_t {
        return editor.send(RF_EM_CANUNDO) ? editor.send(RF_EM_UNDO), 1 : -1;
    });
}

int16_t RF_Clear(RFCall* call) {
    return run(call, withSelection<RF_WM_CLEAR>);
}

int16_t RF_Copy(RFCall* call) {
    return run(call, withSelection<RF_WM_COPY>);
}

int16_t RF_Cut(RFCall* call) {
    return run(call, withSelection<RF_WM_CUT>);
}

int16_t RF_Paste(RFCall* call) {
    return run(call, [](const Editor& editor) {
        const int64_t before = editor.selection().start;
        editor.send(RF_WM_PASTE);
        return std::max<int64_t>(editor.selection().end - before, 0);
    });
}

int16_t RF_ReplaceText(RFCall* call) {
    const auto work = [](const Editor& editor) {
        const std::u16string text(editor.givenText);
        editor.send(RF_EM_REPLACESEL, 0, std::bit_cast<int64_t>(text.c_str()));
        editor.send(RF_EM_SETMODIFY, 1);
        return int64_t(text.size());
    };
    return run(call, work, Takes::text);
}

int16_t RF_SelectText(RFCall* call) {
    const auto work = [](const Editor& editor) {
        editor.select(editor.first - 1, editor.first + editor.second - 1);
        return editor.selection().length();
    };
    return run(call, work, Takes::twoNumbers);
}

int16_t RF_SelectedLength(RFCall* call) {
    return run(call, [](const Editor& editor) { return editor.selection().length(); });
}

int16_t RF_Position(RFCall* call) {
    return run(call, [](const Editor& editor) { return int64_t(editor.selection().start) + 1; });
}

int16_t RF_SelectedStart(RFCall* call) {
    return RF_Position(call);
}

int16_t RF_SelectedLine(RFCall* call) {
    return run(call, [](const Editor& editor) { return editor.send(RF_EM_LINEFROMCHAR, -1) + 1; });
}

int16_t RF_LineCount(RFCall* call) {
    return run(call, [](const Editor& editor) {
        return editor.send(RF_RT_GETPLAINLENGTH) ? editor.send(RF_EM_GETLINECOUNT) : 0;
    });
}

int16_t RF_Scroll(RFCall* call) {
    const auto work = [](const Editor& editor) -> int64_t {
        if (!editor.send(RF_EM_ISMULTILINE))
            return -1;
        editor.send(RF_EM_LINESCROLL, 0, editor.first);
        return editor.send(RF_EM_GETFIRSTVISIBLELINE) + 1;
    };
    return run(call, work, Takes::number);
}

int16_t RF_SelectedText(RFCall* call) {
    return run(call, [](const Editor& editor) {
        const Editor::Selection selection = editor.selection();
        return editor.text(selection.start, selection.length());
    });
}

int16_t RF_TextLine(RFCall* call) {
    return run(call, [](const Editor& editor) {
        const int64_t caret = editor.selection().start;
        editor.select(caret, caret);
        return editor.text(editor.send(RF_EM_LINEINDEX, -1), editor.send(RF_EM_LINELENGTH, -1));
    });
}
