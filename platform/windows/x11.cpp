/*
 * Talks to the X server past Qt about windows, the focus, keys and keyboard layouts. Each function
 * first looks for the connection of Qt's own application; without one it does nothing or gives a
 * neutral answer, such as false, 0 or one layout. Windows go through xcb, whose replies and errors
 * have to be freed here, and the keyboard goes through Xlib's Xkb calls.
 */
#include "platform/windows/x11.h"

#include "platform/windows/keyboard.h"

#include <QGuiApplication>

#include <cstdlib>

// Last: their macros have everyday names.
#include <X11/XKBlib.h>
#include <xcb/xcb.h>

namespace {

QNativeInterface::QX11Application* server() {
    auto* application = qobject_cast<QGuiApplication*>(QCoreApplication::instance());
    return application && application->platformName() == QLatin1String("xcb")
               ? application->nativeInterface<QNativeInterface::QX11Application>()
               : nullptr;
}

Display* display() {
    return server() ? server()->display() : nullptr;
}

} // namespace

// Both ask in the way that gives an error back, where the other one would end the program.
bool cvX11IsWindow(std::uintptr_t window) {
    // Window numbers of X have 32 bits. A larger one would be cut by the cast below: 0x100000005
    // would ask about window 5.
    if (!server() || window == 0 || window > UINT32_MAX)
        return false;
    xcb_connection_t* connection = server()->connection();
    xcb_generic_error_t* error = nullptr;
    auto* reply =
        xcb_get_window_attributes_reply(connection, xcb_get_window_attributes(connection, uint32_t(window)), &error);
    const bool exists = reply != nullptr;
    std::free(reply);
    std::free(error);
    return exists;
}

void cvX11GiveFocus(std::uintptr_t window) {
    if (!server())
        return;
    xcb_connection_t* connection = server()->connection();
    std::free(xcb_request_check(connection, xcb_set_input_focus_checked(connection, XCB_INPUT_FOCUS_PARENT,
                                                                        uint32_t(window), XCB_CURRENT_TIME)));
}

std::uintptr_t cvX11Focus() {
    if (!server())
        return 0;
    xcb_connection_t* connection = server()->connection();
    auto* reply = xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr);
    const std::uintptr_t window = reply ? reply->focus : 0;
    std::free(reply);
    return window;
}

void cvX11AskForKeys(std::uintptr_t window, bool isAsking) {
    if (!server())
        return;
    xcb_connection_t* connection = server()->connection();
    auto* reply =
        xcb_get_window_attributes_reply(connection, xcb_get_window_attributes(connection, uint32_t(window)), nullptr);
    if (!reply)
        return;
    // The server replaces the whole mask, so this client's present one is read first and only the
    // two key bits change: 0x8003 becomes 0x8000 when no keys are wanted.
    constexpr uint32_t kKeys = XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE;
    const uint32_t events = isAsking ? reply->your_event_mask | kKeys : reply->your_event_mask & ~kKeys;
    std::free(reply);
    std::free(xcb_request_check(
        connection, xcb_change_window_attributes_checked(connection, uint32_t(window), XCB_CW_EVENT_MASK, &events)));
}

// Tries each layout without and then with Shift. Keysyms up to 0x7F are ASCII, so a Cyrillic
// letter such as 0x6C1 is passed over and the next layout is asked. The count is 1 even without a
// display, hence the second condition of the loop.
char16_t cvX11LatinLetter(std::uint32_t keycode) {
    for (int layout = 0, count = cvKeyboardLayoutCount(); layout < count && display(); ++layout)
        for (const int shift : {0, 1})
            if (const KeySym key = XkbKeycodeToKeysym(display(), KeyCode(keycode), layout, shift);
                key <= 0x7F && isalpha(int(key)))
                return char16_t(toupper(int(key)));
    return 0;
}

int cvKeyboardLayoutCount() {
    XkbDescPtr keyboard = display() ? XkbAllocKeyboard() : nullptr;
    if (!keyboard)
        return 1;
    const bool isKnown = XkbGetControls(display(), XkbAllControlsMask, keyboard) == Success;
    const int count = isKnown ? keyboard->ctrls->num_groups : 1;
    XkbFreeKeyboard(keyboard, 0, True);
    return count;
}

int cvKeyboardLayout() {
    XkbStateRec state{};
    if (display())
        XkbGetState(display(), XkbUseCoreKbd, &state);
    return state.group;
}

void cvActivateKeyboardLayout(int layout) {
    if (!display())
        return;
    // This alone may wait in Xlib's buffer; XSync sends it and returns once the server has handled
    // it.
    XkbLockGroup(display(), XkbUseCoreKbd, unsigned(layout));
    XSync(display(), False);
}

bool cvKeyboardLayoutIsRightToLeft(int layout) {
    constexpr KeyCode kFirstOfHomeRow = 38;
    constexpr KeySym kArabic = 0x5, kHebrew = 0xC, kUnicodeHebrew = 0x10005, kUnicodeArabic = 0x10006;
    // What is above the low byte tells the script: Hebrew shin gives 0xC as 0xCF9, the old keysym,
    // and 0x10005 as 0x10005E9, the Unicode one. Latin a, 0x61, gives 0.
    const KeySym script = display() ? XkbKeycodeToKeysym(display(), kFirstOfHomeRow, layout, 0) >> 8 : 0;
    return script == kArabic || script == kHebrew || script == kUnicodeHebrew || script == kUnicodeArabic;
}
