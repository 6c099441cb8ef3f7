#pragma once
// Writing MP3 files, through the encoder library LAMEEnc_x64.dll.
//
// Bitrates are in kbit/s, up to 320; a higher MaxBitrate makes the bitrate variable. Without a tag the sample's own
// texts and tempo are written. The file appears under its name when it is complete; a full disk raises.
#include "sample/WAV.h"

class TID3v2;

enum TSaveMP3Result { smOk = 0, smTooManyChannels = 3, smNoEncoder = 5 };  // the last also when it refuses or fails

int SaveMP3File(const TWAVSample& sample, const String& fileName, int bitrate, TID3v2* tag);
int SaveMP3FileVBR(const TWAVSample& sample, const String& fileName, int minBitrate, int maxBitrate, TID3v2* tag);

bool BindLAMELibrary();
void UnloadLAMELibrary();
