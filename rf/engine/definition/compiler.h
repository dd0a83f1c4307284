// Turns the text of a definition into a report.
#pragma once

#include "rf/engine/definition/attributes/contexts.h"
#include "rf/engine/report/instance.h"

#include <memory>
#include <string>
#include <string_view>

// Null when the text does not compile; the error says why. An empty text gives neither.
std::unique_ptr<RFInstance> rfCompile(const RFExtensions&, std::u16string_view text, std::u16string& error,
                                      VmContext* host = nullptr);
// The same for a text that the engine has written itself: its author has heard of the doubts.
std::unique_ptr<RFInstance> rfCompileOwn(const RFExtensions&, std::u16string_view text, std::u16string& error,
                                         VmContext* host = nullptr);

// A report without any statement yet.
std::unique_ptr<RFInstance> rfNewInstance(const RFExtensions&, VmContext* host);

// Reads the statements up to the end of the context's text, or to the first that is wrong.
void rfCompileStatements(RFCompileContext&);
// What follows once all statements have been read: names that were not known yet are looked up again, and everything
// that depends on other parts of the definition is tied to them.
void rfCompileFinish(RFCompileContext&);

// Part of that: calculated columns of the table become computed fields.
void rfConvertCalculatedColumns(RFInstance&);
