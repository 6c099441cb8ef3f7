// Programs: those that the plug-in brings along, followed by the preset files that the user has for it.
#include <array>

#include "core/FileTools.h"
#include "hosting/vst3/VST3Plugin.h"
#include "hosting/vst3/VSTPresetFile.h"

using namespace vst3;

// Programs and Presets share one row of indices: with 10 programs, index 12 is Presets[2]. Without
// UnitInfo there are no programs, and the row has preset files alone. The limit keeps an absurd
// count from the plug-in from filling the memory.
void TVST3Plugin::ReadPrograms() {
    constexpr int mostPrograms = 1 << 16;
    Programs.clear();
    const int lists = UnitInfo ? AskPlugin(0, [&] { return UnitInfo->getProgramListCount(); }) : 0;
    const int units = UnitInfo ? AskPlugin(0, [&] { return UnitInfo->getUnitCount(); }) : 0;
    // The unit that uses the list. Some plug-ins don't say so; then the two are in the same order.
    const auto unitOf = [&](int list, int listId) {
        vst3::UnitInfo unit{};
        // The first unit that names this list wins. If none does, the unit at the list's own place
        // is taken, and failing that unit 0.
        for (int i = 0; i < std::min(units, mostPrograms); ++i)
            if (PluginAgrees([&] { return UnitInfo->getUnitInfo(i, &unit); }) && unit.ProgramListId == listId)
                return unit.Id;
        return PluginAgrees([&] { return UnitInfo->getUnitInfo(list, &unit); }) ? unit.Id : 0;
    };
    for (int i = 0; i < std::min(lists, mostPrograms) && Programs.size() < mostPrograms; ++i) {
        ProgramListInfo list{};
        if (!PluginAgrees([&] { return UnitInfo->getProgramListInfo(i, &list); })) continue;
        const int unitId = unitOf(i, list.Id);
        for (int p = 0; p < list.ProgramCount && Programs.size() < mostPrograms; ++p)
            Programs.push_back({unitId, list.Id, p});
    }
    ReadPresetList();
    ProgramCount = int(Programs.size() + Presets.size());
    // If 4 programs are left and the current one was 7, it becomes 3. With none left it becomes 0,
    // so users of the index still have to compare it with ProgramCount.
    CurrentProgram = std::max(std::min(CurrentProgram, ProgramCount - 1), 0);
}

// A name as a folder has it.
static String FolderNameOf(String name) {
    // Windows doesn't allow these characters in names of files and folders: "A/B: C" becomes "A_B_
    // C".
    for (wchar_t& c : name)
        if (String(L"\"*/:<>?\\|").find(c) != String::npos) c = L'_';
    return name;
}

void TVST3Plugin::ReadPresetList() {
    Presets.clear();
    if (Vendor.empty() || Name.empty()) return;  // else the presets of others would be its own
    const String subFolder = L"VST3 Presets\\" + FolderNameOf(Vendor) + L"\\" + FolderNameOf(Name) + L"\\";
    const std::pair<String, const wchar_t*> locations[] = {{GetMyDocumentsFolder(), L"VST - User\\"},
                                                           {GetAppDataFolder(), L"VST - User factory\\"},
                                                           {GetCommonAppDataFolder(), L"VST - Shared\\"}};
    const String extension[] = {L".VSTPRESET"};
    for (const auto& [place, prefix] : locations) {
        // Nothing is put between the two, so the place has to end with a backslash.
        const String folder = place + subFolder;
        if (!DirectoryExists(folder)) continue;
        TStringList files;
        FindFiles(folder, extension, files, ffRelativeNames | ffWithoutExtension | ffSubFolders | ffHiddenFiles);
        // The prefix shows where a preset comes from: Pads\Warm in the user's documents is listed
        // as "VST - User\Pads\Warm". The path gets back the extension that the search left out.
        for (int i = 0; i < files.Count(); ++i)
            Presets.push_back({prefix + files[i], folder + files[i] + L".vstpreset"});
    }
}

String TVST3Plugin::GetProgramName(int index) {
    if (index < 0 || index >= ProgramCount) return {};
    if (size_t(index) >= Programs.size()) return Presets[size_t(index) - Programs.size()].Name;
    const TProgram& program = Programs[size_t(index)];
    String128 name{};
    const bool isGiven = PluginAgrees([&] { return UnitInfo->getProgramName(program.ListId, program.Index, name); });
    return isGiven ? GetFixedText(name) : String();
}

void TVST3Plugin::SetProgram(int index) {
    if (index < 0 || index >= ProgramCount) return;
    if (size_t(index) >= Programs.size()) {
        const String fileName = Presets[size_t(index) - Programs.size()].FileName;
        // The list may be older than the folder, and a file that has gone since is passed over
        // quietly.
        if (!FileExistsQuiet(fileName)) return;
        TFileStream file(fileName, fmOpenRead | fmShareDenyWrite);
        return LoadPreset(file);
    }
    // A copy, because the calls below enter the plug-in. It may answer with RestartComponent, and
    // ReadPrograms then empties the list that a reference would point into.
    const TProgram program = Programs[size_t(index)];
    ParamID id;
    int param;
    if (FindProgramChangeParam(program.UnitId, id, param)) {
        const double value =
            AskPlugin(-1.0, [&] { return Controller->plainParamToNormalized(id, double(program.Index)); });
        // The -1 stands for a failed conversion, as normalized values run from 0 to 1.
        if (value < 0) return;
        QueueParameterChange(id, param, 0, value, true);
    } else if (!SendProgramData(program.ListId, program.Index)) {
        return;
    }
    CurrentProgram = index;
}

// Finds the parameter that switches programs in this unit. If there is none, id stays as it was
// and index ends at Parameters.Count(), so both count only after true.
bool TVST3Plugin::FindProgramChangeParam(int unitId, ParamID& id, int& index) const {
    for (index = 0; index < Parameters.Count(); ++index) {
        const ParameterInfo& info = *Parameters.Find(index);
        if (!(info.Flags & ParamIsProgramChange) || info.UnitId != unitId) continue;
        id = info.Id;
        return true;
    }
    return false;
}

bool TVST3Plugin::SendProgramData(int listId, int program) {
    if (!ProgramListData || !PluginAgrees([&] { return ProgramListData->programDataSupported(listId); })) return false;
    const auto data = NewHostObject<TVST3BStream>();
    if (!PluginAgrees([&] { return ProgramListData->getProgramData(listId, program, data.get()); })) return false;
    // The plug-in has just written the data and the position is behind it. Without this,
    // setUnitProgramData would start reading at the end.
    data->Rewind();
    CallPlugin([&] { UnitInfo->setUnitProgramData(listId, program, data.get()); });
    return true;
}

void TVST3Plugin::LoadPreset(TStream& stream) {
    // Changes that still wait would otherwise reach the processor after the preset and overwrite
    // parts of it.
    if (Component) DeliverChanges();
    if (!Component || !LoadVSTPreset(stream, Info.ClassID, *Component.Get(), Controller.Get()))
        Host().ShowMessage(L"Error|The preset doesn't fit the VST3 plugin \"" + Name + L"\".", MB_ICONWARNING);
}
