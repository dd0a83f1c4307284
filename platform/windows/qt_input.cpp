/*
 * Translates Qt's key and mouse events into the platform's own types, and some of those types back
 * again. A key event becomes a stroke, made of a key, the held modifiers and perhaps a text, which
 * cvPressKey offers to the owner. The tables at the top serve the translation, and the one for
 * keys is searched in both directions. Nothing is kept between events.
 */
#include "platform/windows/qt_input.h"

#include "platform/rows_by.h"
#include "platform/trace.h"
#include "platform/windows/x11.h"

#include <QApplication>
#include <QWidget>

#include <algorithm>

namespace {

// The order matters for the way back: cvToQt takes the first match, so Tab must stand before
// Backtab and Return before Enter.
constexpr std::pair<int, CVKey> kKeys[] = {
    {Qt::Key_Backspace, CVKey::back}, {Qt::Key_Tab, CVKey::tab},       {Qt::Key_Backtab, CVKey::tab},
    {Qt::Key_Return, CVKey::enter},   {Qt::Key_Enter, CVKey::enter},   {Qt::Key_Escape, CVKey::escape},
    {Qt::Key_Space, CVKey::space},    {Qt::Key_PageUp, CVKey::pageUp}, {Qt::Key_PageDown, CVKey::pageDown},
    {Qt::Key_End, CVKey::end},        {Qt::Key_Home, CVKey::home},     {Qt::Key_Left, CVKey::left},
    {Qt::Key_Up, CVKey::up},          {Qt::Key_Right, CVKey::right},   {Qt::Key_Down, CVKey::down},
    {Qt::Key_Insert, CVKey::insert},  {Qt::Key_Delete, CVKey::erase},
};

constexpr std::pair<QEvent::Type, CVMouseAction> kMouseActions[] = {
    {QEvent::MouseMove, CVMouseAction::moved},
    {QEvent::MouseButtonPress, CVMouseAction::pressed},
    {QEvent::MouseButtonRelease, CVMouseAction::released},
    {QEvent::MouseButtonDblClick, CVMouseAction::doubleClicked},
};

constexpr std::pair<Qt::MouseButton, CVButton> kButtons[] = {
    {Qt::LeftButton, CVButton::left}, {Qt::RightButton, CVButton::right}, {Qt::MiddleButton, CVButton::middle}};

template <typename From, typename To, size_t Count>
std::optional<To> lookUp(const std::pair<From, To> (&table)[Count], From from) {
    const auto found = std::ranges::find(table, from, &std::pair<From, To>::first);
    return found == std::end(table) ? std::nullopt : std::optional(found->second);
}

// A key keeps its number while it types the letters of another script.
CVKey letterKeyOf(const QKeyEvent& event) {
    // The upper limit keeps out Qt's numbers for keys without a sign, such as the arrows, which
    // lie above 16 bits. A Cyrillic letter passes, and its scan code then leads to the Latin
    // letter of the same key.
    const bool isLetter = event.key() > 0x7F && event.key() <= UINT16_MAX && QChar(event.key()).isLetter();
    return isLetter ? CVKey(cvX11LatinLetter(event.nativeScanCode())) : CVKey::none;
}

CVKey keyOf(const QKeyEvent& event) {
    const int key = event.key();
    // Depending on the layout, the decimal key of the number pad gives a period or a comma. Both
    // count as one key.
    if (event.modifiers().testFlag(Qt::KeypadModifier) && (key == Qt::Key_Period || key == Qt::Key_Comma))
        return CVKey::decimal;
    // The equals sign counts as plus, so that Ctrl zooms or adds alike with or without Shift where
    // both signs share a key.
    if (event.modifiers().testFlag(Qt::ControlModifier) &&
        (key == Qt::Key_Plus || key == Qt::Key_Equal || key == Qt::Key_Minus))
        return key == Qt::Key_Minus ? CVKey::subtract : CVKey::add;
    // Qt numbers these keys by their ASCII signs, so A is 0x41, and the number is passed on
    // unchanged.
    if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z))
        return CVKey(key);
    // Counted from F1: F3 gives f1 + 2.
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24)
        return CVKey(int(CVKey::f1) + key - Qt::Key_F1);
    return lookUp(kKeys, key).value_or(letterKeyOf(event));
}

} // namespace

CVHeldKeys cvHeldKeys(Qt::KeyboardModifiers modifiers) {
    return {modifiers.testFlag(Qt::ShiftModifier), modifiers.testFlag(Qt::ControlModifier),
            modifiers.testFlag(Qt::AltModifier)};
}

std::optional<CVKeyStroke> cvKeyStroke(const QKeyEvent& event) {
    CVKeyStroke stroke{keyOf(event), cvHeldKeys(event.modifiers())};
    // Qt reports Shift+Tab as Backtab, which the table turns into a plain tab. The shift flag is
    // what still tells the two directions apart.
    stroke.held.shift |= event.key() == Qt::Key_Backtab;
    const QString text = event.text();
    // Return and Escape may bring a control character as their text, which is not something typed.
    // With Ctrl held no text is passed on at all, here or in the branch for Alt.
    if (!text.isEmpty() && text[0].category() != QChar::Other_Control && !stroke.held.control)
        stroke.text = text.toStdU16String();
    else if (stroke.held.alt && !stroke.held.control && event.key() > Qt::Key_Space && event.key() <= UINT16_MAX)
        stroke.text = char16_t(event.key()); // not every desktop gives a text with Alt
    return stroke.key == CVKey::none && stroke.text.empty() ? std::nullopt : std::optional(stroke);
}

bool cvPressKey(CVInputOwner& owner, const QKeyEvent& event) {
    // The stroke is a copy, and the owner is not touched after keyPressed, because that call may
    // have ended it.
    const std::optional<CVKeyStroke> stroke = cvKeyStroke(event);
    const bool isTaken = stroke && owner.keyPressed(*stroke);
    cvTrace(CVTraced::keys, [&] {
        const bool isTyped = stroke && !stroke->text.empty(); // perhaps into a password
        return ((isTyped ? QStringLiteral("a sign") : QKeySequence(event.keyCombination()).toString()) +
                (isTaken ? QStringLiteral(", taken by the report") : QStringLiteral(", left to the field")))
            .toStdU16String();
    });
    return isTaken;
}

int cvToQt(CVKey key) {
    const auto found = std::ranges::find(kKeys, key, &std::pair<int, CVKey>::second);
    return found == std::end(kKeys) ? 0 : found->first;
}

Qt::KeyboardModifiers cvToQt(CVHeldKeys held) {
    return Qt::KeyboardModifiers()
        .setFlag(Qt::ShiftModifier, held.shift)
        .setFlag(Qt::ControlModifier, held.control)
        .setFlag(Qt::AltModifier, held.alt);
}

std::optional<CVMouseEvent> cvMouseEvent(const QEvent& event, QPoint origin) {
    const std::optional<CVMouseAction> action = lookUp(kMouseActions, event.type());
    if (!action)
        return std::nullopt;
    // The cast holds only because the table above lets through just the four types that Qt sends
    // as QMouseEvent. Keep the lookup before it, and add no other kinds of event to the table.
    const auto& mouse = static_cast<const QMouseEvent&>(event);
    // With the picture's corner at (15, 0), a click at (40, 10) in the widget becomes (25, 10).
    const QPoint point = mouse.position().toPoint() - origin;
    return CVMouseEvent{*action,
                        lookUp(kButtons, mouse.button()).value_or(CVButton::none),
                        {point.x(), point.y()},
                        cvHeldKeys(mouse.modifiers()),
                        mouse.buttons().testFlag(Qt::LeftButton)};
}

Qt::CursorShape cvToQt(CVPointerShape shape) {
    constexpr CVRowsBy<CVPointerShape, Qt::CursorShape> kShapes({
        Qt::ArrowCursor,
        Qt::CrossCursor,
        Qt::IBeamCursor,
        Qt::SizeBDiagCursor,
        Qt::SizeVerCursor,
        Qt::SizeFDiagCursor,
        Qt::SizeHorCursor,
        Qt::UpArrowCursor,
        Qt::WaitCursor,
        Qt::ForbiddenCursor,
        Qt::BusyCursor,
        Qt::WhatsThisCursor,
        Qt::SizeAllCursor,
        Qt::PointingHandCursor,
        Qt::SplitHCursor,
        Qt::SplitVCursor,
    });
    return kShapes[shape];
}

bool cvFollowFocus(const QWidget& receiver, const QWidget* focusBefore, QEvent& key) {
    QWidget* focus = QApplication::focusWidget();
    // focusBefore has to be noted before the key is handled, or the change cannot be seen.
    if (!focus || focus == focusBefore || focus == &receiver)
        return false;
    QApplication::sendEvent(focus, &key);
    // The new widget may have ignored the key. Left like that, Qt would offer it to the receiver's
    // parents as well.
    key.accept();
    return true;
}
