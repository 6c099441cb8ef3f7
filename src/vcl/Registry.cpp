/*
 * Reads and writes single values of one open key, and on top of that settings addressed by section
 * and name. TRegistry holds the key's handle from OpenKey to CloseKey or its destructor.
 * TRegIniFile holds only a path: each read or write opens its key with a local TRegistry, which
 * closes it on leaving. Integers and truth values go through its string methods, so a REG_DWORD
 * written by TRegistry gives the fallback there.
 */
#include "vcl/Registry.h"

#include <windows.h>

// ---- TRegistry

TRegistry::TRegistry() : TRegistry(HKEY_CURRENT_USER, KEY_READ | KEY_WRITE) {}
TRegistry::TRegistry(HKEY root, uint32_t access) : Root(root), Access(access) {}
TRegistry::~TRegistry() {
    CloseKey();
}

bool TRegistry::OpenKey(const String& path, bool canCreate) {
    HKEY key;
    const LSTATUS status = canCreate ? RegCreateKeyExW(Root, path.c_str(), 0, nullptr, REG_OPTION_NON_VOLATILE, Access,
                                                       nullptr, &key, nullptr)
                                     : RegOpenKeyExW(Root, path.c_str(), 0, Access, &key);
    if (status != ERROR_SUCCESS) return false;
    // The old key is closed only now, so a failed attempt leaves it open. Paths start at Root, not
    // at the key that was open.
    CloseKey();
    Key = key;
    return true;
}

void TRegistry::CloseKey() {
    if (Key) RegCloseKey(Key);
    Key = nullptr;
}

std::optional<String> TRegistry::ReadString(const String& name) const {
    // Someone may change the value between asking for its size and reading it: then ask again.
    for (DWORD size = 0, type;;) {
        if (RegQueryValueExW(Key, name.c_str(), nullptr, &type, nullptr, &size) != ERROR_SUCCESS) return {};
        if (type != REG_SZ && type != REG_EXPAND_SZ) return {};
        // Sizes are in bytes. "ab" stored with its zero has 6, so the buffer gets 4 characters; 3
        // are left after reading and 2 once the zero is cut.
        String text(size / sizeof(wchar_t) + 1, L'\0');
        size = DWORD(text.size() * sizeof(wchar_t));
        const LSTATUS status =
            RegQueryValueExW(Key, name.c_str(), nullptr, &type, reinterpret_cast<BYTE*>(text.data()), &size);
        if (status == ERROR_MORE_DATA) continue;
        if (status != ERROR_SUCCESS || (type != REG_SZ && type != REG_EXPAND_SZ)) return {};
        text.resize(size / sizeof(wchar_t));
        text.resize(text.find_last_not_of(L'\0') + 1);  // most values are stored with their final zero
        return text;
    }
}

void TRegistry::WriteString(const String& name, const String& value) {
    const auto* bytes = reinterpret_cast<const BYTE*>(value.c_str());
    // The size counts the final zero, too: "ab" takes 6 bytes.
    if (RegSetValueExW(Key, name.c_str(), 0, REG_SZ, bytes, DWORD((value.size() + 1) * sizeof(wchar_t))) !=
        ERROR_SUCCESS)
        throw ERegistryException(L"Failed to set data for '" + name + L"'");
}

std::optional<int> TRegistry::ReadInteger(const String& name) const {
    int value = 0;
    DWORD size = sizeof value;
    // The flag makes a value of another type fail instead of filling the number with foreign
    // bytes.
    const LSTATUS status = RegGetValueW(Key, nullptr, name.c_str(), RRF_RT_REG_DWORD, nullptr, &value, &size);
    return status == ERROR_SUCCESS ? std::optional(value) : std::nullopt;
}

void TRegistry::WriteInteger(const String& name, int value) {
    const auto* bytes = reinterpret_cast<const BYTE*>(&value);
    if (RegSetValueExW(Key, name.c_str(), 0, REG_DWORD, bytes, sizeof value) != ERROR_SUCCESS)
        throw ERegistryException(L"Failed to set data for '" + name + L"'");
}

int TRegistry::ValueCount() const {
    DWORD count = 0;
    RegQueryInfoKeyW(Key, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &count, nullptr, nullptr, nullptr,
                     nullptr);
    return int(count);
}

// ---- TRegIniFile

TRegIniFile::TRegIniFile(String fileName) : FFileName(std::move(fileName)) {
    // Opened only to create the key; the temporary closes it at once.
    if (!FFileName.empty()) TRegistry().OpenKey(FFileName, true);
}

String TRegIniFile::PathOf(const String& section) const {
    // The separator stands only between two parts: "A" and "B" give "A\B", "A" and an empty
    // section just "A".
    if (FFileName.empty() || section.empty()) return FFileName + section;
    return FFileName + L"\\" + section;
}

String TRegIniFile::ReadString(const String& section, const String& name, const String& fallback) const {
    // Asking for reading alone also works on keys that may not be written.
    TRegistry registry(HKEY_CURRENT_USER, KEY_READ);
    if (!registry.OpenKey(PathOf(section), false)) return fallback;
    return registry.ReadString(name).value_or(fallback);
}

int TRegIniFile::ReadInteger(const String& section, const String& name, int fallback) const {
    // A missing value arrives as empty text, which is no number, so it ends in the fallback like
    // other unusable text.
    return StrToIntDef(ReadString(section, name, {}), fallback);
}

bool TRegIniFile::ReadBool(const String& section, const String& name, bool fallback) const {
    return ReadInteger(section, name, fallback) != 0;
}

void TRegIniFile::WriteString(const String& section, const String& name, const String& value) {
    TRegistry registry;
    if (!registry.OpenKey(PathOf(section), true)) throw ERegistryException(L"Failed to create key " + PathOf(section));
    registry.WriteString(name, value);
}

void TRegIniFile::WriteInteger(const String& section, const String& name, int value) {
    WriteString(section, name, IntToStr(value));
}

void TRegIniFile::WriteBool(const String& section, const String& name, bool value) {
    WriteString(section, name, value ? L"1" : L"0");
}
