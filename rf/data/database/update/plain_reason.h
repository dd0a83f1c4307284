// Why the database has refused a row, for people, who know fields and no constraints.
#pragma once

#include <string>

struct RFInstance;
struct RFUpdateError;

std::u16string rfPlainReason(const RFInstance&, const RFUpdateError&);
