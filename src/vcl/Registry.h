#pragma once
// The Windows registry: single values, and settings kept by section and name.
#include <optional>

#include "vcl/Classes.h"

struct HKEY__;  // Windows' own name behind HKEY

class ERegistryException : public Exception {
public:
    using Exception::Exception;
};

// One key at a time. Reading never raises: a value that is missing or of another type gives nothing. Writing raises
// when it fails.
class TRegistry : public TObject {
public:
    TRegistry();                               // for reading and writing, below HKEY_CURRENT_USER
    TRegistry(HKEY__* root, uint32_t access);  // access: a combination of the KEY_ flags
    ~TRegistry() override;

    bool OpenKey(const String& path, bool canCreate);  // False when it isn't there or may not be opened
    void CloseKey();

    std::optional<String> ReadString(const String& name) const;
    void WriteString(const String& name, const String& value);
    std::optional<int> ReadInteger(const String& name) const;  // stored as a number, not as text
    void WriteInteger(const String& name, int value);
    int ValueCount() const;

private:
    HKEY__* const Root;
    const uint32_t Access;
    HKEY__* Key = nullptr;
};

// Settings by section and name. A section is a key path below FileName, which itself lies below HKEY_CURRENT_USER;
// without a FileName it is a path from there. Numbers and truth values are stored as text.
class TRegIniFile : public TObject {
public:
    explicit TRegIniFile(String fileName = {});  // creates the key when it is missing
    const String& FileName() const { return FFileName; }

    String ReadString(const String& section, const String& name, const String& fallback) const;
    int ReadInteger(const String& section, const String& name, int fallback) const;
    bool ReadBool(const String& section, const String& name, bool fallback) const;
    void WriteString(const String& section, const String& name, const String& value);
    void WriteInteger(const String& section, const String& name, int value);
    void WriteBool(const String& section, const String& name, bool value);

private:
    String PathOf(const String& section) const;
    const String FFileName;
};
