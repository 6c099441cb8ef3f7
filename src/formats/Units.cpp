#include "formats/Units.h"

#include "formats/MIDIFileParser.h"
#include "formats/Rex.h"
#include "formats/SmpLoader_MP3.h"
#include "formats/SmpLoader_Ogg.h"
#include "formats/SmpSaver_MP3.h"
#include "formats/WavPackDLL.h"

TUnitTable FormatUnits() {
    // The libraries are loaded when they are first needed.
    static constexpr TUnit units[] = {
        {RegisterMidiClipboardFormat, nullptr}, {nullptr, UnloadPellwickLibrary}, {nullptr, UnloadLAMELibrary},
        {nullptr, UnloadWavPackLibrary},        {nullptr, REXUnloadLibrary},      {nullptr, CloseMP3Codec},
    };
    return units;
}
