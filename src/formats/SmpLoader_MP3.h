#pragma once
// MP3 files, through the platform's codec.
#include "sample/WAV.h"

enum TMP3Result { mrOk = 0, mrNoMPEG = 1, mrNotDecoded = 3 };

int LoadMP3File(const String& fileName, TWAVSample& sample);

void CloseMP3Codec();
