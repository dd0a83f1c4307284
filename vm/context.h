// What the engine asks of the machine that runs the host's scripts. A host derives from VmContext and gives it to the
// reports it makes; a report without one works, its script functions are null and its events go to the host's callback.
#pragma once

#include "runtime/live.h"
#include "vm/value.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A function of the host's scripts, chosen for the types of its arguments. Calling it may run any host code.
class VmFunction {
public:
    virtual ~VmFunction() = default;
    virtual VmValue call(std::span<const VmValue> arguments) = 0;
};

struct VmResolvedFunction {
    enum class Status { found, unknownName, wrongArguments };

    Status status = Status::unknownName;
    VmType returnType = VmType::none;
    std::shared_ptr<VmFunction> function;
    std::u16string group; // of the host's application, which defines it
};

class VmContext : public std::enable_shared_from_this<VmContext> {
public:
    virtual ~VmContext() = default;

    // Names come in lower case. A date argument may come as date or datetime: take either.
    virtual VmResolvedFunction VmResolveUserFunction(std::u16string_view name, std::span<const VmType> arguments) = 0;

    // The file behind a name that a definition gives, for a host that keeps such files in places of its own: pictures
    // that are printed, and settings that expressions read. Nothing: the name is the file.
    virtual std::optional<std::u16string> VmResolveResourceName(std::u16string_view /*name*/) { return std::nullopt; }

    // For the message boxes of the reports that are made with this context.
    std::u16string title; // unless a report has its own
    bool isQuiet = false; // there are none

private:
    ShrLive<VmContext> m_live{this};
};

// A host that offers plain C++ functions.
class VmFunctionTable : public VmContext {
public:
    using Function = std::function<VmValue(std::span<const VmValue>)>;

    // Functions may share a name when their arguments differ. VmType::any takes every value.
    void add(std::u16string_view name, VmType returnType, std::vector<VmType> arguments, Function function,
             std::u16string_view group = {});

    VmResolvedFunction VmResolveUserFunction(std::u16string_view name, std::span<const VmType> arguments) override;

private:
    struct Entry {
        std::u16string name;
        VmType returnType;
        std::vector<VmType> arguments;
        std::shared_ptr<VmFunction> function;
        std::u16string group;
    };
    std::vector<Entry> m_entries;
};
