#include "editor/EditorFolders.h"

#include <algorithm>
#include <array>
#include <memory>

#include "core/AllTools.h"

namespace {

struct TShared {
    std::array<String, 5> Folders;
    String Reverb;
    std::vector<String> Recent;
    TMemoryStream State;
};
constinit std::unique_ptr<TShared> shared;

}  // namespace

void StartEditorFolders() {
    shared = std::make_unique<TShared>();
}
void StopEditorFolders() {
    shared.reset();
}

void SetEditorDataFolder(const String& folder) {
    String base = folder;
    AddTrailingBackslash(base);
    shared->Folders = {base + L"Samples", base + L"Envelopes", base + L"LFO", base + L"Maps", base};
    shared->Reverb = base + L"Reverb\\";
}

String& EditorFolder(int index) {
    return shared->Folders.at(size_t(index + 1));
}
const String& ReverbImpulseFolder() {
    return shared->Reverb;
}

std::vector<String>& RecentFiles() {
    return shared->Recent;
}

TMemoryStream& StateClipboard() {
    return shared->State;
}

void AddRecentFile(const String& fileName) {
    std::vector<String>& files = shared->Recent;
    if (files.empty()) return;
    const auto old = std::ranges::find_if(files, [&](const String& name) { return SameText(name, fileName); });
    const auto last = old == files.end() ? files.end() - 1 : old;
    std::rotate(files.begin(), last, last + 1);
    files.front() = fileName;
}
