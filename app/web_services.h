// Which web services the program's report may call. Its definition names one, and whoever asks for its rows agrees to
// that. Reports that it brings along, and report files, call none that the user has not named.
#pragma once

#include "app/options.h"

#include <rowframe.h>

#include <string>

void agreeToServices(const Options&);
// Asks the user where there is a window.
bool mayCallService(RFWindow, const std::string& host, bool isOfReport);
// How to agree to the last one that was not called, if there is one.
void adviseOnServices();
