#pragma once

// Whether the program that loaded this library was itself built with Qt's windows. It makes an application object
// sooner or later, and there can be only one.
bool cvIsHostOfQt();
