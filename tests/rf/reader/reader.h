// A form with an assistive tool beside its user, which knows nothing but Qt's accessibility interfaces.
#pragma once

#include "include/rowframe/accessibility.h"
#include "tests/rf/editing/form.h"

#include <QAccessible>
#include <private/qguiapplication_p.h>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>

using Element = QAccessibleInterface;

// A missing element reads as "none", so a test can compare the result without checking for null
// first.
inline std::string nameOf(const Element* element) {
    return element ? element->text(QAccessible::Name).toStdString() : "none";
}
inline std::string valueOf(const Element* element) {
    return element ? element->text(QAccessible::Value).toStdString() : "none";
}

// The Form base is built first, so its window exists when the provider is made for it. The list of
// news is static and shared by the ReadForms of a process, hence the constructor clears it once
// its own events have come. The id of the last focus is not reset.
struct ReadForm : Form {
    explicit ReadForm(std::u16string_view definition, uint32_t style = 0, uint32_t extendedStyle = 0)
        : Form(definition, style, extendedStyle), root(static_cast<Element*>(CreateRowframeProvider(window))) {
        listen(true);
        root->childCount();
        control().editorChanged();
        wait();
        told().clear();
    }
    // This body runs before Form is destroyed, so hear() gets no events from the end of the
    // window.
    ~ReadForm() { listen(false); }

    Element* operator[](int index) const { return root->child(index); }
    // "name=value" of each, or just the name.
    std::string all() const {
        std::string text;
        for (int i = 0; i < root->childCount(); ++i) {
            Element* child = root->child(i);
            // Each walk also checks that indexOfChild() is the inverse of child().
            EXPECT_EQ(root->indexOfChild(child), i);
            // Only an element with a text interface shows a value: a field gives "a=1", a radio
            // button just its name.
            text += (i > 0 ? " " : "") + nameOf(child) + (child->textInterface() ? "=" + valueOf(child) : "");
        }
        return text;
    }
    void act(Element* element) {
        element->actionInterface()->doAction(element->actionInterface()->actionNames().value(0));
        wait();
    }
    void set(Element* element, const char* text) {
        element->setText(QAccessible::Value, QString::fromUtf8(text));
        wait();
    }
    // childAt() and rect() use screen coordinates, while the tests give points within the window.
    QPoint onScreen(CVPoint point) const {
        const CVPoint there = control().window()->toScreen(point);
        return {there.x, there.y};
    }
    Element* under(CVPoint point) const { return root->childAt(onScreen(point).x(), onScreen(point).y()); }
    // The id is looked up on each call, so an element deleted since gives null and not a dangling
    // pointer.
    Element* lastFocus() const { return QAccessible::accessibleInterface(focused()); }
    // Waiting first lets events that are still queued arrive. The list is then handed over and
    // left empty, so a call returns only what came since the last one.
    std::vector<std::string> news() { return wait(), std::exchange(told(), {}); }

    Element* const root;

private:
    // Without a desktop nothing else makes Qt pass on its news.
    static void listen(bool isOn) {
        QGuiApplicationPrivate::platformIntegration()->accessibility()->setActive(isOn);
        QAccessible::installUpdateHandler(isOn ? hear : nullptr);
    }

    // hear() is installed as a plain function pointer and has no form to write to, so what it
    // gathers must be static.
    static std::vector<std::string>& told() {
        static std::vector<std::string> all;
        return all;
    }

    static QAccessible::Id& focused() {
        static QAccessible::Id last = 0;
        return last;
    }

    // As the bridge to the bus does, it passes over what has no valid interface.
    static void hear(QAccessibleEvent* event) {
        const Element* about = event->accessibleInterface();
        if (!about || !about->isValid())
            return;
        switch (event->type()) {
        case QAccessible::Focus:
            // The id is noted before the choice below, so lastFocus() also knows elements whose
            // focus is not put in the list: those that have a QObject and are not editable text.
            focused() = QAccessible::uniqueId(event->accessibleInterface());
            return about->object() && about->role() != QAccessible::EditableText
                       ? void()
                       : told().push_back("focus " + nameOf(about) + "=" + valueOf(about));
        case QAccessible::StateChanged:
            // The event says only that a flag changed. Whether it is now on or off is read from
            // the element.
            if (static_cast<QAccessibleStateChangeEvent*>(event)->changedStates().checked)
                told().push_back((about->state().checked ? "checked " : "unchecked ") + nameOf(about));
            return;
        case QAccessible::TextInserted:
            return told().push_back("+" +
                                    static_cast<QAccessibleTextInsertEvent*>(event)->textInserted().toStdString());
        case QAccessible::TextRemoved:
            return told().push_back("-" + static_cast<QAccessibleTextRemoveEvent*>(event)->textRemoved().toStdString());
        case QAccessible::TextCaretMoved:
            return told().push_back("caret " +
                                    std::to_string(static_cast<QAccessibleTextCursorEvent*>(event)->cursorPosition()));
        case QAccessible::ObjectCreated:
            return told().push_back("added");
        case QAccessible::ObjectDestroyed:
            return told().push_back("removed");
        case QAccessible::ObjectShow:
        case QAccessible::ObjectHide:
            // Only elements without a QObject are told of here, by their value and not their name.
            return about->object()
                       ? void()
                       : told().push_back((event->type() == QAccessible::ObjectShow ? "shown " : "hidden ") +
                                          valueOf(about));
        case QAccessible::DescriptionChanged:
            return told().push_back(nameOf(about) + ": " + about->text(QAccessible::Description).toStdString());
        case QAccessible::ValueChanged:
            return told().push_back(nameOf(about) + " is " + valueOf(about));
        case QAccessible::VisibleDataChanged:
            return told().push_back("scrolled");
        default:
            return;
        }
    }
};

using testing::Contains;
using testing::IsEmpty;
