// The dialog that asks for the values of a retrieve's arguments, four at a time.
#include "include/rowframe.h"
#include "platform/dialogs/remembered.h"
#include "platform/process/module.h"
#include "resources/dialogs/tables.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/control/dialogs/report_dialog.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using namespace argumentsDialog;

constexpr int kCancelledAll = -1;
constexpr std::u16string_view kUntitled = u"Preview - (untitled)";

std::u16string typeName(RFValueType type, bool isArray) {
    if (type == RFValueType::decimal)
        return rfLoadMessage(isArray ? RFMessage::decimalArrayTypeName : RFMessage::decimalTypeName);
    return rfLoadMessage((isArray ? RFMessage::arrayTypeNames : RFMessage::argumentTypeNames) + (int(type) - 1));
}

// Values are remembered only in a design tool, where a report is run again and again.
bool isBeingDeveloped() {
    const auto targetName = cvLoadedFunction<const char16_t*()>("CV_UtilGetCVTargetName");
    return targetName && targetName();
}

// Who know neither places nor types.
bool isForPeople(const RFInstance& instance) {
    return rfFormHabits(instance).dialogsShowHeadings();
}

// What was chosen the last time, as its user types it.
std::optional<std::u16string> lastChoice(RFInstance& instance, const RFRetrievalArgument& argument) {
    std::u16string text;
    for (const RFValue& value : argument.values) {
        const RFValueView last = value.view();
        text.append(text.empty()          ? u""
                    : rfIsText(last.type) ? u", "
                                          : u" ")
            .append(rfIsDateTime(last.type) ? rfInstanceDateTimeText(instance, last, true)
                                            : rfInstanceValueDataText(instance, last));
    }
    const auto areSame = [](const RFValue& a, const RFValue& b) { return rfCompareValues(a.view(), b.view()) == 0; };
    std::vector<RFValue> again;
    if (argument.isArray)
        again = rfParseArrayArgument(text, argument.type, RFArgumentTexts::typed).value_or(again);
    else if (const std::optional<RFValue> value = rfReadTypedArgument(text, argument.type))
        again = {*value};
    const bool isReadAlike = !text.empty() && std::ranges::equal(again, argument.values, areSame);
    return isReadAlike ? std::optional(text) : std::nullopt;
}

class ArgumentsDialog final : public RFReportDialog {
public:
    explicit ArgumentsDialog(RFInstance& instance)
        : RFReportDialog(instance, isForPeople(instance) ? kPlainTable : kTable, help,
                         &RFHelpSettings::retrieveArgument),
          m_arguments(instance.columns->arguments), m_texts(m_arguments.size()) {
        if (!instance.isNestedChild && !instance.messageTitle.empty() && isBeingDeveloped())
            m_key = u"RetrieveArg\\" + instance.messageTitle;
        m_dialog.setShown(remember, !m_key.empty());
        m_dialog.setEnabled(remember, instance.messageTitle != kUntitled);
        if (const auto remembered = m_key.empty() ? std::nullopt : cvRemembered(m_key)) {
            std::copy_n(remembered->begin(), std::min(remembered->size(), m_texts.size()), m_texts.begin());
            m_dialog.setValue(remember, true);
        }
        for (const int title : {positionTitle, typeTitle})
            m_dialog.setShown(title, !m_isForPeople);
        for (int row = 0; row < rows && m_isForPeople; ++row)
            m_dialog.setText(isNull + row * step, u"No value");
        for (size_t index = 0; index < m_arguments.size() && m_isForPeople; ++index)
            m_texts[index] = lastChoice(instance, m_arguments[index]);
        m_dialog.setShown(bar, count() > rows);
        m_dialog.setRange(bar, 0, lastFirst(), 1, rows);
        fill();
        m_dialog.focus(value);
    }

    const std::vector<std::optional<std::u16string>>& texts() const { return m_texts; }

private:
    int count() const { return int(m_arguments.size()); }
    int lastFirst() const { return std::max(count() - rows, 0); }
    // Of a control of this kind; -1 for any other.
    static int rowOf(int id, int kind) {
        return id >= kind && id < kind + rows * step && (id - kind) % step == 0 ? (id - kind) / step : -1;
    }

    void fill() {
        m_dialog.setValue(bar, m_first);
        for (int row = 0; row < rows; ++row) {
            const size_t index = size_t(m_first + row);
            const int offset = row * step;
            for (const int id : {position, name, type, value, isNull})
                m_dialog.setShown(id + offset,
                                  index < m_arguments.size() && !(m_isForPeople && (id == position || id == type)));
            if (index >= m_arguments.size())
                continue;
            m_dialog.setText(position + offset, ShrIntegerText(int(index) + 1));
            m_dialog.setText(name + offset, m_arguments[index].name);
            const std::u16string &itsName = m_arguments[index].name,
                                 itsType = typeName(m_arguments[index].type, m_arguments[index].isArray);
            m_dialog.setText(type + offset, itsType);
            m_dialog.setSpokenName(value + offset, itsName + u", " + itsType);
            m_dialog.setSpokenName(isNull + offset, itsName + u", " + m_dialog.text(isNull + offset));
            m_dialog.setText(value + offset, m_texts[index].value_or(u""));
            m_dialog.setValue(isNull + offset, !m_texts[index]);
        }
    }

    void scrollTo(int first) {
        if (first = std::clamp(first, 0, lastFirst()); first != std::exchange(m_first, first))
            fill();
    }

    void goTo(int argument, int kind = value) {
        argument = std::clamp(argument, 0, count() - 1);
        scrollTo(std::clamp(m_first, argument - rows + 1, argument));
        m_dialog.focus(kind + (argument - m_first) * step);
    }

    // From value to value.
    void pressTab(int argument, bool isBack) {
        const int next = argument + (isBack ? -1 : 1);
        if (next < 0 || next == count())
            m_dialog.focus(isBack ? kCancelButton : kOkButton);
        else
            goTo(next);
    }

    void setNull(int row, bool isNone) {
        m_texts[size_t(m_first + row)] = isNone ? std::nullopt : std::optional(m_dialog.text(value + row * step));
        m_dialog.setValue(isNull + row * step, isNone);
        if (isNone)
            m_dialog.setText(value + row * step, u"");
    }

    void heard(int id, CVNotice notice) override {
        const int row = std::max(rowOf(id, value), rowOf(id, isNull));
        if (rowOf(id, value) >= 0 && notice == CVNotice::focusGot) {
            m_dialog.repaint(marker + std::exchange(m_marked, row) * step);
            m_dialog.repaint(marker + row * step);
        } else if (row >= 0 && (notice == CVNotice::changed || notice == CVNotice::clicked)) {
            setNull(row, notice == CVNotice::clicked && m_dialog.value(id));
        } else if (id == bar && notice == CVNotice::changed) {
            scrollTo(m_dialog.value(bar));
        } else if (id == cancelAll && notice == CVNotice::clicked) {
            end(kCancelledAll);
        } else if (id == kOkButton && notice == CVNotice::clicked) {
            accept();
        }
    }

    bool keyPressed(int id, const CVKeyStroke& stroke) override {
        const int kind = rowOf(id, isNull) < 0 ? value : isNull;
        if (rowOf(id, kind) < 0)
            return false;
        const int argument = m_first + rowOf(id, kind);
        if (stroke.key == CVKey::tab)
            pressTab(argument, stroke.held.shift);
        // Alt+N ticks the "null" box, which the tab key leaves out.
        else if (stroke.held.alt && (stroke.text == u"n" || stroke.text == u"N"))
            setNull(argument - m_first, m_texts[size_t(argument)].has_value());
        else if (stroke.key == CVKey::up || stroke.key == CVKey::down)
            goTo(argument + (stroke.key == CVKey::up ? -1 : 1), kind);
        else if (stroke.key == CVKey::pageUp || stroke.key == CVKey::pageDown)
            scrollTo(m_first + (stroke.key == CVKey::pageUp ? -rows : rows)), goTo(m_first);
        else if (stroke.held.control && (stroke.key == CVKey::home || stroke.key == CVKey::end))
            goTo(stroke.key == CVKey::home ? 0 : count());
        else
            return false;
        return true;
    }

    bool scrolled(int request, int thumb) override {
        const int firsts[] = {m_first - 1, m_first + 1, m_first - rows, m_first + rows, thumb, m_first, 0, count()};
        const int before = m_first;
        scrollTo(size_t(request) < std::size(firsts) ? firsts[request] : m_first);
        if (m_first != before && request > RF_SCROLL_LINE_FORWARD)
            goTo(request == RF_SCROLL_BOTTOM ? count() : m_first);
        return true;
    }

    void wheelTurned(int angle) override { scrollTo(m_first + (angle > 0 ? -1 : 1)); }

    void paint(int id, CVDevice& device, CVSize size) override {
        const int half = std::min(size.width, size.height) / 3, middle = size.height / 2;
        for (int x = 0; rowOf(id, marker) == m_marked && x < half; ++x)
            device.fillRect({size.width / 3 + x, middle - half + x, size.width / 3 + x + 1, middle + half - x},
                            GetSysColor(CVSystemColor::windowText));
    }

    // The message for a value that is not valid; empty when it is valid.
    std::u16string complaintAbout(size_t index) const {
        const RFRetrievalArgument& argument = m_arguments[index];
        if (!m_texts[index])
            return argument.isArray ? rfLoadMessage(RFMessage::argumentRequired, argument.name) : u"";
        const auto elements = argument.isArray
                                  ? rfSplitArrayArgument(*m_texts[index], argument.type, RFArgumentTexts::typed)
                                  : std::vector{m_texts[index]};
        for (const std::optional<std::u16string>& element : elements)
            if (element && !rfReadTypedArgument(*element, argument.type))
                return rfFormatMessage(u"Argument '%s' needs a %s, which '%s' is not.",
                                       {argument.name, ShrLower(typeName(argument.type, false)), *element});
        return {};
    }

    void accept() {
        for (size_t index = 0; index < m_arguments.size(); ++index) {
            if (const std::u16string complaint = complaintAbout(index); !complaint.empty()) {
                warn(complaint);
                return goTo(int(index));
            }
        }
        if (!m_key.empty())
            m_dialog.value(remember) ? cvRemember(m_key, m_texts) : cvForget(m_key);
        end(1);
    }

    const bool m_isForPeople = isForPeople(m_instance);
    const std::vector<RFRetrievalArgument> m_arguments;
    std::vector<std::optional<std::u16string>> m_texts; // nothing: null
    std::u16string m_key;                               // under which they are remembered; empty: they are not
    int m_first = 0, m_marked = 0;
};

} // namespace

std::optional<RFRetrieveArgList> rfRetrievalArgumentsDialog(RFInstance& instance) {
    if (!RFReportDialog::mayOpen(instance) || instance.columns->arguments.empty() || RFArgumentPrompts::areCancelled())
        return {};
    ArgumentsDialog dialog(instance);
    const int result = dialog.run();
    if (result == kCancelledAll)
        RFArgumentPrompts::cancel();
    return result == 1 ? rfInstanceArgumentsFromTexts(instance, RFArgumentTexts::typed, dialog.texts()) : std::nullopt;
}
