#pragma once
// Writing MP3 files, through the encoder library LAMEEnc_x64.dll: TWAVSample::SaveMP3File and SaveMP3FileVBR.
//
// Bitrates are in kbit/s, up to 320; a higher MaxBitrate makes the bitrate variable. Without a tag the sample's own
// texts and tempo are written. The file appears under its name when it is complete; a full disk raises.

enum TSaveMP3Result { smOk = 0, smTooManyChannels = 3, smNoEncoder = 5 };  // the last also when it refuses or fails

bool BindLAMELibrary();
void UnloadLAMELibrary();
