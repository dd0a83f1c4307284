// What screen readers are told about a window. Its owner describes it as a tree of elements, each made only when
// somebody asks for it; the platform puts that tree on the desktop's accessibility bus.
#pragma once

#include "platform/flags.h"
#include "platform/windows/editor.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

// The numbers that desktops agree on. Others up to `last` are known to them, too.
enum class CVRole : std::int32_t {
    window = 9,
    client = 10,
    grouping = 20,
    table = 24,
    listItem = 34,
    outlineItem = 36,
    graphic = 40,
    staticText = 41,
    text = 42,
    pushButton = 43,
    checkButton = 44,
    radioButton = 45,
    comboBox = 46,
    dropList = 47,
    last = 62,
};

enum class CVState : std::uint32_t {
    invisible = 1 << 0,
    offscreen = 1 << 1,
    disabled = 1 << 2,
    sizeable = 1 << 3,
    readOnly = 1 << 4,
    password = 1 << 5,
    editable = 1 << 6,
    focusable = 1 << 7,
    focused = 1 << 8,
    checkable = 1 << 9,
    checked = 1 << 10,
    mixed = 1 << 11,
    expandable = 1 << 12,
    expanded = 1 << 13,
    selectable = 1 << 14,
    selected = 1 << 15,
    multiLine = 1 << 16,
};

struct CVAccessibleFacts {
    CVRole role = CVRole::client;
    std::u16string name, description, shortcut;
    std::u16string action;              // the word for what it does; empty when it does nothing
    std::optional<std::u16string> text; // its value, if it is of a kind that has one
    CVSelection selection;              // in that text
    std::optional<double> number;       // that a spin field has come to; 1 for an open branch, 0 for a closed one
    RFFlags<CVState> states;
    CVRect rect; // on the screen
};

enum class CVNews { focused, added, removed, childrenChanged, scrolled };

// Must be held by a shared_ptr. An exception in any of its answers counts as no answer.
class CVAccessible : public std::enable_shared_from_this<CVAccessible> {
public:
    static bool isAnybodyListening();

    CVAccessible() = default;
    CVAccessible(const CVAccessible&) = delete;
    virtual ~CVAccessible();

    virtual bool isAlive() = 0;
    virtual CVAccessibleFacts facts() = 0;
    virtual CVAccessible* parent() = 0; // none for the root
    virtual int indexInParent() { return -1; }
    virtual int childCount() = 0;
    virtual CVAccessible* child(int index) = 0;
    virtual CVAccessible* childAt(CVPoint /*onScreen*/) { return nullptr; }
    virtual CVAccessible* focusedChild() { return nullptr; }
    virtual void nameWasRead() {} // by a client

    // These come after the client has had its answer, so they may ask the user.
    virtual void act() {}
    virtual void takeFocus() {}
    virtual void select(CVSelection) {}
    virtual void replace(CVSelection, std::u16string_view /*text*/) {} // it may reach beyond the text's end
    virtual void setNumber(double) {}

    // Makes this the root of a tree, as a window's only child.
    void describe(CVWindow& window);
    void* native(); // the QAccessibleInterface that stands for it
    void tell(CVNews news);
    void tellChanges(const CVAccessibleFacts& before, const CVAccessibleFacts& now);

private:
    CVWindow* m_window = nullptr;
    unsigned m_id = 0; // among Qt's interfaces
    bool m_isLeaving = false;
    friend class CVElementInterface;
};
