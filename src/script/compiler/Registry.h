#pragma once
// Enters what scripts find besides their own names: the routines and constants of the host and of the languages'
// libraries. A later name replaces an equal one.
#include <string>

#include "script/machine/Host.h"

namespace script {

struct Program;

class Registry {
public:
    explicit Registry(Program& program) : program(program) {}

    // "overload;" at the end: beside others of this name. As: the name in lower case, with "basic:" or the like in
    // front for one that only this language has.
    Function* RegisterRoutine(const std::string& header, const NativeRoutine& routine, const char* as = nullptr);
    void RegisterAlias(const std::string& name, const std::string& of);
    void RegisterConstant(const std::string& name, int64_t value);
    void RegisterNumber(const std::string& name, double value);
    void RegisterText(const std::string& name, const std::string& value);
    void RegisterSetType(const std::string& name);
    void RegisterGlobal(const std::string& name, size_t index);  // a variable that the library fills

    // Raises when the declaration doesn't fit the routine. Owner: the class that it is a method of.
    Function* Declare(const std::string& header, const NativeRoutine& routine, const HostClass* owner = nullptr);

private:
    Program& program;
};

}  // namespace script
