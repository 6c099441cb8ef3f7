/*
 * Turns the grid file beside a sample into regions, beats and tempo. LoadSliceFile looks for the
 * file and swallows exceptions, ApplySliceFile changes the sample, and ReadZGRFile decodes the
 * bytes, with message boxes if the caller wants them.
 */
#include "formats/BeatSlicer_Tools.h"

#include <algorithm>
#include <bit>

#include "core/FileTools.h"
#include "core/WinTools.h"
#include "formats/ByteReader.h"

bool ReadZGRFile(std::span<const uint8_t> file, TZGRHeader& header, TzxPositions& positions, bool showErrors) {
    constexpr size_t HeaderSize = 51;
    constexpr unsigned ErrorIcon = 16;
    const auto refuse = [showErrors](const wchar_t* message) {
        if (showErrors) HintMessageBox(message, ErrorIcon);
        return false;
    };
    TByteReader reader(file);
    TByteReader head(reader.Take(std::min<size_t>(reader.Little<uint32_t>(), HeaderSize)));
    if (head.Text(11) != "Vodo-R Grid") return refuse(L"Error|Grid file is not correctly formatted.");
    head.Seek(27);
    header.Tempo = std::bit_cast<double>(head.Little<uint64_t>());
    head.Seek(39);
    // Three numbers of four bytes from 39 on end exactly at HeaderSize. Tempo and Bars are already
    // set if the format is refused below, so the header counts only when the result is true.
    header.Bars = head.Little<int32_t>();
    const auto scramble = head.Little<uint32_t>();
    if (scramble == 0 || head.Little<uint32_t>() != 0)
        return refuse(
            L"Error|The format of this grid file is obsolete and not supported anymore.\r\rPlease use the latest "
            L"version of your slicing tool to convert this file to the new format.");

    reader.Skip(9);
    // The count is capped by the bytes left, four for each position, so a wrong one can't demand
    // huge memory.
    positions.assign(std::min<size_t>(reader.Little<uint32_t>(), reader.Left() / 4), {});
    // Positions are stored last to first, each XORed with the square of scramble modulo 2^32: with
    // scramble 3, a stored 13 gives 13 ^ 9 = 4.
    for (auto position = positions.rbegin(); position != positions.rend(); ++position)
        position->Position = int32_t(reader.Little<uint32_t>() ^ (scramble * scramble));
    reader.Skip(5);
    const size_t names = std::min<size_t>(reader.Little<uint32_t>(), positions.size());
    for (size_t i = 0; i < names; ++i) {
        const AnsiString name = reader.Text(reader.Little<uint32_t>());
        // Without a zero character, find returns npos and the whole name is kept.
        positions[i].Name = name.substr(0, name.find('\0'));
    }
    return true;
}

void ApplySliceFile(TWAVSample& sample, std::span<const uint8_t> file, double scale) {
    TZGRHeader header;
    TzxPositions positions;
    if (!ReadZGRFile(file, header, positions, false) || positions.size() < 2) return;
    // Set even when the regions themselves are not wanted.
    sample.Flags |= wfFileRegions;
    if (!sample.ImportRegions) return;

    positions.pop_back();  // where the last slice ends
    int number = 0;
    for (const TzxPosition& position : positions) {
        TWAVRegion region;
        region.SampleStart = Round(position.Position * scale);
        region.Name = position.Name;
        region.Info = "ZGR slice #" + std::to_string(++number);
        sample.Regions.push_back(std::move(region));
    }
    sample.UpdateRegions();
    sample.SetNumBeats(header.Bars * 4.0);
    // A tempo out of range, or NaN, leaves the sample's own.
    if (header.Tempo >= MinTempo && header.Tempo <= MaxTempo) sample.Tempo = header.Tempo;
    sample.IsLoop = ImportLoopFlag;
    sample.ResolveTempo();
}

void LoadSliceFile(TWAVSample& sample, const String& fileName, bool onlyWithoutRegions) {
    if (onlyWithoutRegions && !sample.Regions.empty()) return;
    const String grid = ChangeFileExt(fileName, L".ZGR");
    if (!FileExistsQuiet(grid)) return;
    try {
        // The file is decoded completely before the sample is touched, so an exception while
        // reading leaves it unchanged.
        ApplySliceFile(sample, ReadFileBytes(grid), sample.SampleRate / sample.StoredRate);
    } catch (const std::exception&) {
        // The sample is complete without its grid.
    }
}
