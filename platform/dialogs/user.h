// Whether anybody is there to be asked, and the box that tells them something.
#pragma once

#include "platform/windows/parent.h"

#include <string_view>

// False without a display, and on any thread but that of the windows. Dialogs count as cancelled then.
bool cvIsUserPresent();
// For a user who needs no display: a script.
void cvSetUserPresent(bool isPresent);

// Waits for OK, modal over the window around the owner, or over the active one. False when nobody is there.
bool cvShowMessageBox(std::u16string_view title, std::u16string_view text, const CVParent& owner = {});
// The same with a button beside OK. True for that one.
bool cvShowMessageBoxWith(std::u16string_view button, std::u16string_view title, std::u16string_view text,
                          const CVParent& owner = {});
// The same with several, each in a line, for somebody who may be typing on: the first letter closes the box, and goes
// on with all behind it to where it was meant. Gives the number of the pushed button, from 1; 0 for OK, and for
// letters.
int cvOfferButtons(std::u16string_view buttons, std::u16string_view title, std::u16string_view text,
                   const CVParent& owner = {});
// A question about what the buttons would do, each in a line. Gives the number of the pushed one, from 1; 0 for Go
// Back, which Esc means, and Enter, unless there are several others: then it pushes the first one.
int cvAskBefore(std::u16string_view buttons, std::u16string_view title, std::u16string_view question,
                const CVParent& owner = {});
// False for No, too, and when nobody is there.
bool cvAskYesOrNo(std::u16string_view title, std::u16string_view question, const CVParent& owner = {});
// Closes the message box as OK would. False when no box is open.
bool cvCloseMessageBox();
// Puts the window around this one, or without one the open modal dialog, over the middle of its owner or its screen.
void cvCenterDialog(const CVParent& dialog);
void cvBeep();
