// A compiled definition that tests put questions to.
#pragma once

#include "rf/api/assembly.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

inline constexpr const char* kTwoColumns = "table(column=(type=char(20) name=name dbname=\"name\") "
                                           "column=(type=long name=city dbname=\"city\")) ";

class CompiledReport {
public:
    // The statements before and behind a table of the columns "name" and "city".
    explicit CompiledReport(const std::string& before, const std::string& behind = {}) {
        std::u16string message;
        instance = rfCompile(ShrFromUtf8("release 25; " + before + " " + kTwoColumns + behind), message);
        error = ShrToUtf8(message);
    }

    explicit operator bool() const { return instance != nullptr; }
    RFRowframe& report() { return *instance->report; }

    // "?!" stands for a request that is not answered.
    std::string describe(const std::string& path) {
        // Tokens behind the path's first word are left for the report, as in "header[2].height".
        std::u16string request = ShrFromUtf8(path);
        RFDescribeContext context(*instance, request);
        std::u16string word(context.scanner.next(ShrTokenClass::word).value_or(u""));
        bool isDone = report().Describe(context, word) == RFOutcome::done;
        return isDone ? ShrToUtf8(context.answer) : "?!";
    }

    // "path = value". The effects of the last one stay in `effects`.
    bool modify(const std::string& statement) {
        std::u16string request = ShrFromUtf8(statement);
        RFModifyContext context(*instance, request);
        std::u16string word(context.scanner.next(ShrTokenClass::word).value_or(u""));
        bool isDone = report().Modify(context, word) == RFOutcome::done;
        effects = context.effects;
        rest = ShrToUtf8(context.scanner.rest());
        return isDone;
    }

    struct Change {
        const char* request;
        bool succeeds;
        const char* path; // what is asked then
        const char* answer;
    };
    void expectAnswers(std::initializer_list<Change> changes) {
        for (const Change& change : changes) {
            EXPECT_EQ(modify(change.request), change.succeeds) << change.request;
            EXPECT_EQ(describe(change.path), change.answer) << change.request;
        }
    }

    std::string written(const RFObject& object) {
        RFSyntaxWriter writer(*instance);
        object.WriteSyntax(writer);
        return ShrToUtf8(writer.result);
    }
    std::string writtenStatement() {
        RFSyntaxWriter writer(*instance);
        rfSyntaxWriteRowframe(writer, report());
        return ShrToUtf8(writer.result);
    }

    std::unique_ptr<RFInstance> instance;
    std::string error;
    RFFlags<RFModifyEffect> effects;
    std::string rest; // of the last request
};
