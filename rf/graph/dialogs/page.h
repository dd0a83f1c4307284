// One page of a chart's property sheet. All pages edit the same copy of the chart; each writes its own part of it back
// when the sheet is applied.
#pragma once

#include "platform/desktop/timer.h"
#include "rf/graph/dialogs/choices.h"
#include "rf/graph/model/graph.h"

#include <map>
#include <set>

inline constexpr int kGraphPage = 0, kFirstAxisPage = 1, kTextPage = 4, kGraphPageCount = 5;

// Whatever shows a page: our sheet, or one of the host.
struct BGRPageHolder {
    std::function<void()> changed = {};
    std::function<void(BGRAxisKind, bool isUsable)> axisMatters = {};
    // The expression as the user left it; nothing when they gave up.
    std::function<std::optional<std::u16string>(BGRAnchor&, std::u16string_view expression)> editExpression = {};
    // For the modules that bring help and display formats. `lendList` gives what was added to the window of a list.
    void* hostContext = nullptr;
    uint32_t window = 0;
    std::function<std::vector<std::u16string>(const std::function<void(uint32_t list)>& fill)> lendList = {};
};

class BGRPage : public CVDialogOwner {
public:
    BGRPage(const CVDialogTemplate&, int helpContext, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder);

    virtual void refresh() = 0; // shows the copy, which other pages may have changed
    // Takes all entries into the copy. False when one is wrong: the user is told when the present work is done.
    bool takeEntries();
    virtual void writeBack(BGRGRAPH& target) = 0;
    void showHelp();
    void enableAll(bool isEnabled); // but the labels

    CVDialog dialog;

protected:
    virtual void heard(int id, CVNotice) = 0;
    virtual bool takeEntry(int id) = 0; // of an edit that was changed and left; false when it is wrong
    virtual int check() = 0;            // gives the first wrong control, or 0
    void complainOf(int id);

    void offer(int list, BGRChoices, int32_t code);
    bool choose(int list, int32_t code); // false when the list does not have it
    template <typename Code = int32_t>
    std::optional<Code> chosen(int list) const {
        const auto found = m_codes.find(list);
        const auto index = size_t(dialog.value(list));
        return found != m_codes.end() && index < found->second.size() ? std::optional(Code(found->second[index]))
                                                                      : std::nullopt;
    }
    std::optional<int> wholeNumber(int edit) const; // without a sign
    void showNumber(int edit, int number);

    const std::shared_ptr<BGRGRAPH> m_graph;
    const BGRPageHolder m_holder;

private:
    void noticed(int id, CVNotice) final;
    void complain();

    const std::span<const CVControl> m_controls;
    const int m_helpContext;
    std::map<int, std::vector<int32_t>> m_codes; // by list
    std::set<int> m_modified;
    int m_wrongControl = 0; // while its message waits or shows
    CVTimer m_complaint;
};

std::u16string zivPageTitle(int page);
// The text is the one that the page of texts begins with.
std::unique_ptr<BGRPage> zivMakePage(int page, BGRText, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder);
std::unique_ptr<BGRPage> zivMakeGraphPage(std::shared_ptr<BGRGRAPH> copy, BGRPageHolder);
std::unique_ptr<BGRPage> zivMakeAxisPage(BGRAxisKind, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder);
std::unique_ptr<BGRPage> zivMakeTextPage(BGRText, std::shared_ptr<BGRGRAPH> copy, BGRPageHolder);

void zivApplyAxisSettings(BGRGRAPH& target, const BGRGRAPH& edited, BGRAxisKind);
