// The keyboard layouts that the user switches between, numbered from 0: the groups of the X server. Other desktops show
// one layout.
#pragma once

int cvKeyboardLayoutCount();
int cvKeyboardLayout();
void cvActivateKeyboardLayout(int layout);
bool cvKeyboardLayoutIsRightToLeft(int layout); // its letters are Arabic or Hebrew
