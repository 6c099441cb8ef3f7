#pragma once
// Reads ".vstpreset" files, the form in which VST 3 plug-ins exchange their settings: a list of chunks, of which the
// state of the component and that of the controller matter here.
#include <array>
#include <optional>

#include "hosting/vst3/api/Component.h"
#include "hosting/vst3/api/Controller.h"
#include "vcl/Classes.h"

enum class TVSTPresetChunk { Header, Component, Controller, Program, Info, List };

class TVSTPresetFile {
public:
    explicit TVSTPresetFile(TStream& stream) : Stream(stream) {}

    bool ReadChunkList();  // False when the file is none of these
    const vst3::FUID& ClassID() const { return Id; }
    bool HasChunk(TVSTPresetChunk id) const { return FindChunk(id).has_value(); }

    // Hand a chunk to the plug-in. False when it isn't there, doesn't lie inside the file or is refused.
    bool RestoreComponentState(vst3::IComponent& component);
    bool RestoreControllerComponentState(vst3::IEditController& controller);  // the component's, for the controller
    bool RestoreControllerState(vst3::IEditController& controller);

private:
    struct TEntry {
        std::array<char, 4> Id;
        int64_t Offset, Size;
    };
    std::optional<TEntry> FindChunk(TVSTPresetChunk id) const;
    template <class TRestore>
    bool Restore(TVSTPresetChunk id, TRestore&& restore);

    TStream& Stream;
    vst3::FUID Id;
    std::vector<TEntry> Entries;
};

// Loads all that the file has for the plug-in. Nothing changes when it was made for another class.
bool LoadVSTPreset(TStream& stream, const GUID& classId, vst3::IComponent& component,
                   vst3::IEditController* controller);
