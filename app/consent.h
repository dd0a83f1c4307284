// What a report reaches beside its database, web services and settings files: only with consent, whoever wrote it.
#pragma once

#include "app/options.h"

#include <rowframe.h>

#include <string>

void agreeAsTold(const Options& options);

// By its host, "shop.example:8080". In a window the user is asked, once for each.
bool mayCallService(RFWindow window, const std::string& host);
bool mayReadSettings(RFWindow window, const std::string& file);
// The addresses that the user has agreed to, each behind a blank.
std::string agreedAddresses();
// Once something has failed for want of consent to a call: how to agree.
void adviseOnServices();
