#include "script/ScriptManager.h"

#include <algorithm>

#include "core/SysTools.h"
#include "core/WinTools.h"
#include "core/x32x64.h"
#include "vcl/Components.h"
#include "vcl/Windows.h"

namespace {

constexpr char MainModule[] = "1";  // the script itself; no unit can be called so

const std::vector<String>& ScriptExtensions() {
    static const std::vector<String>* const list = new std::vector<String>{L".pas", L".js", L".bas"};
    return *list;
}

// Takes the next word, or what stands in double quotes.
String NextHeaderToken(String& text) {
    text = Trim(text);
    const bool quoted = text.starts_with(L'"');
    size_t end = quoted ? text.find(L'"', 1) : text.find_first_of(L" \t\r\n");
    if (end == String::npos) end = text.size();
    const String token = Trim(std::wstring_view(text).substr(quoted, end - quoted));
    text.erase(0, end + 1);
    return token;
}

String ObjectKey(const TObject* object) {
    return IntToStr(int64_t(reinterpret_cast<intptr_t>(object)));
}

bool SearchFolder(const String& folder, const String& base, const std::vector<String>& extensions, String& found,
                  int depth) {
    WIN32_FIND_DATAW entry;
    const HANDLE search = FindFirstFileW((folder + L"*.*").c_str(), &entry);
    if (search == INVALID_HANDLE_VALUE) return false;
    bool hit = false;
    do {
        const String name = entry.cFileName;
        if (name == L"." || name == L"..") continue;
        if (entry.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) {
            // A link may lead back to where it lies.
            if (!(entry.dwFileAttributes & FILE_ATTRIBUTE_REPARSE_POINT) && depth < 50)
                hit = SearchFolder(folder + name + L"\\", base, extensions, found, depth + 1);
            continue;
        }
        const String extension = ExtractFileExt(name);
        if (!SameText(ChangeFileExt(name, L""), base)) continue;
        hit = std::any_of(extensions.begin(), extensions.end(),
                          [&](const String& one) { return SameText(one, extension); });
        if (hit) found = folder + name;
    } while (!hit && FindNextFileW(search, &entry));
    FindClose(search);
    return hit;
}

}  // namespace

bool SearchFileRecursive(const String& folder, const String& fileName, const std::vector<String>& extensions,
                         String& found) {
    const String extension = ExtractFileExt(fileName);
    const String path = folder.empty() || folder.ends_with(L'\\') ? folder : folder + L"\\";
    return SearchFolder(path, ChangeFileExt(fileName, L""),
                        extensions.empty() ? std::vector<String>{extension} : extensions, found, 0);
}

TScriptManager::TScriptManager() {
    Compiler.OnUsedUnit = [this](const std::string& name, std::string& source, script::Language& language) {
        return UsedUnit(name, source, language);
    };
    Program.OnPoll = [] {
        if (TakeEscape()) throw Exception(L"The script was stopped");
    };
    Program.OnLoadProc = [this](const std::string& proc, const std::string& dll) { return LoadProc(proc, dll); };
    Program.OnUnhandledException = [this](const std::string& message, const std::string& module, int line) {
        const String name = module == MainModule ? ExtractFileName(CurrentScript) : Utf8ToString(module);
        LastError = L"Unhandled exception \"" + Utf8ToString(message) + L"\" at line " + IntToStr(line) +
                    L" in module \"" + name + L"\"";
    };
}

TScriptManager::~TScriptManager() {
    ReleaseScriptObjects();
}

void TScriptManager::Prepare() {
    AddName("ScriptResult", Compiler.RegisterVariable(0, "ScriptResult", stBoolean));
}

void TScriptManager::AddName(const AnsiString& name, int id) {
    if (!FindName(name)) NameList.AddValueSorted(Utf8ToString(name), id);
}

int TScriptManager::FindName(const AnsiString& name) const {
    const int index = NameList.FindSorted(Utf8ToString(name));
    return index < 0 ? 0 : NameList.GetValue(index);
}

void TScriptManager::ParseHeader(String& source, TScriptHeader& header) {
    header = {};
    const size_t start = source.find_first_not_of(L" \t\r\n");
    // A whole word: "scriptCount := 1;" is a statement, and so is "script = 1".
    if (start == String::npos || !SameText(source.substr(start, 6), L"script")) return;
    const size_t next = source.find_first_not_of(L" \t\r\n", start + 6);
    if (next == String::npos || (next == start + 6 && source[next] != L'"') ||
        String(L":=.(+-[;").find(source[next]) != String::npos)
        return;
    // It ends with a ";", or where that is missing with the line behind which no other part of it follows.
    size_t end = source.find(L';'), line = start;
    while ((line = source.find(L'\n', line)) < end) {
        line++;
        String following = source.substr(line, end - line);
        const String word = LowerCase(NextHeaderToken(following));
        if (!word.empty() && word != L"language" && word != L"script" && word != L"pascal" && word != L"javascript" &&
            word != L"basic" && word[0] != L'"')
            end = line - 1;
    }
    const bool closed = end != String::npos && source[end] == L';';
    if (end == String::npos) end = source.size();
    String text = Trim(std::wstring_view(source).substr(0, end));
    source = String(size_t(std::count(source.begin(), source.begin() + ptrdiff_t(end), L'\n')), L'\n') +
             source.substr(end + closed);
    while (!text.empty()) {
        const String keyword = LowerCase(NextHeaderToken(text)), value = NextHeaderToken(text);
        if (keyword == L"script") header.Name = value.substr(0, 255);
        if (keyword != L"language") continue;
        static constexpr const wchar_t* languages[] = {L"pascal", L"javascript", L"basic"};
        for (int i = 0; i < 3; i++)
            if (SameText(value, languages[i])) header.Language = i;
    }
}

bool TScriptManager::Compile(const String& source) {
    String text = source;
    TScriptHeader header;
    ParseHeader(text, header);
    Compiler.AddModule(MainModule, script::Language(header.Language));
    Compiler.AddCode(MainModule, StringToUtf8(text));
    ScriptResult = false;
    return Compiler.Compile(Program);
}

bool TScriptManager::UsedUnit(const std::string& unitName, std::string& source, script::Language& language) {
    const String name = Utf8ToString(unitName);
    const std::vector<String>& known = ScriptExtensions();
    const String own = ExtractFileExt(name);
    for (const String& folder : UnitPaths) {
        String found;
        if (!SearchFileRecursive(folder, name, own.empty() ? known : std::vector<String>{own}, found)) continue;
        TStringList lines;
        lines.LoadFromFile(found);
        source = StringToUtf8(lines.GetText());
        for (size_t i = 0; i < known.size(); i++)
            if (SameText(known[i], ExtractFileExt(found))) language = script::Language(i);
        return true;
    }
    return false;
}

void* TScriptManager::LoadProc(const std::string& procName, const std::string& dllName) {
    const String name = Utf8ToString(dllName);
    for (const TDll& dll : DllList)
        if (SameText(dll.Name, name))
            return reinterpret_cast<void*>(GetProcAddress(HMODULE(dll.Module), procName.c_str()));
    String found;
    for (const String& folder : DllPaths) {
        // The 64-bit twin of a DLL that exists for both.
        const String file = IsImage64Bit(name) ? ExtractFileName(name) : ChangeFileExt(name, L"") + L"_x64.dll";
        if (SearchFileRecursive(folder, file, {L".dll"}, found)) break;
        if (SearchFileRecursive(folder, name, {L".dll"}, found) && IsImage64Bit(found)) break;
        found.clear();
    }
    if (found.empty()) return nullptr;
    constexpr UINT noErrorBox = 0x8000;
    const UINT mode = SetErrorMode(noErrorBox);
    const HMODULE module = LoadLibraryW(found.c_str());
    SetErrorMode(mode);
    if (!module) return nullptr;
    DllList.push_back({name, module});
    return reinterpret_cast<void*>(GetProcAddress(module, procName.c_str()));
}

bool TScriptManager::Run(const String& fileName) {
    const TOutsideCall state;
    CurrentScript = fileName;
    LastError.clear();
    Program.SetAddress(FindName("ScriptResult"), &ScriptResult);
    ScriptResult = true;
    try {
        Program.Run();
    } catch (const Exception& error) {
        LastError = error.Message();
    } catch (const std::exception& error) {
        LastError = Utf8ToString(error.what());
    }
    CurrentScript.clear();
    return LastError.empty();
}

void TScriptManager::TrackObject(TObject* object) {
    ObjectList.AddObjectSorted(ObjectKey(object), object);
}

void TScriptManager::UntrackObject(TObject* object) {
    Program.Forget(object);
    if (Cleaning) return;
    const int index = ObjectList.FindSorted(ObjectKey(object));
    if (index >= 0) ObjectList.Delete(index);
}

bool TScriptManager::ReleaseScriptObjects() {
    const bool left = ObjectList.Count() > 0;
    Cleaning = true;
    for (int i = 0; i < ObjectList.Count(); i++) {
        try {
            if (auto* const component = dynamic_cast<TComponent*>(ObjectList.GetObject(i)))
                component->Free();
            else
                delete ObjectList.GetObject(i);
        } catch (...) {  // the others go all the same
        }
    }
    ObjectList.Clear();
    for (const TDll& dll : DllList) FreeLibrary(HMODULE(dll.Module));
    DllList.clear();
    Cleaning = false;
    return left;
}
