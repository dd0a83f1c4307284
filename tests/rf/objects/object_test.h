// A report with one object, for tests that ask it, change it and write it.
#pragma once

#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

#include <string>

// With single blanks, and none before a closing parenthesis.
inline std::string onOneLine(std::string_view text) {
    std::string line;
    for (char c : text) {
        bool isBlank = c == ' ' || c == '\n' || c == '\r';
        if (c == ')' && line.ends_with(' '))
            line.pop_back();
        if (!isBlank || !line.ends_with(' '))
            line += isBlank ? ' ' : c;
    }
    return line.ends_with(' ') ? line.substr(0, line.size() - 1) : line;
}

struct ObjectTest {
    // "style" goes into the report's settings, such as "processing=1".
    explicit ObjectTest(std::u16string_view statement, std::u16string_view style = {}) {
        std::u16string text = u"release 25;\nrowframe(" + std::u16string(style) + uR"()
table(column=(type=char(10) name=name dbname="t.name") column=(type=long name=amount dbname="t.amount")
      column=(type=datetime name=day dbname="t.day"))
)" + std::u16string(statement);
        instance = rfCompile(text, error);
    }

    explicit operator bool() const { return instance != nullptr; }

    // The first one, whatever band it stands in.
    RFGob& object() const {
        RFGob* found = nullptr;
        instance->report->forEachBand([&](RFBand& band) {
            if (!found && !band.objects.empty())
                found = band.objects.front().get();
        });
        return *found;
    }

    // On one line; a tab reads "~t", as it may be given.
    std::string written() const {
        RFSyntaxWriter writer(*instance);
        object().WriteSyntax(writer);
        std::string text = ShrToUtf8(writer.result);
        for (size_t tab; (tab = text.find('\t')) != text.npos;)
            text.replace(tab, 1, "~t");
        return onOneLine(text);
    }
    std::string describe(std::u16string_view request) const {
        return ShrToUtf8(rfInstanceDescribe(*instance, request));
    }
    // Empty when it was done.
    std::string modify(std::u16string_view request) const {
        return ShrToUtf8(rfInstanceModify(*instance, request).value_or(u""));
    }

    std::u16string error;
    std::unique_ptr<RFInstance> instance;
};
