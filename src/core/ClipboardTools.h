#pragma once
// Data of any format and single numbers on the clipboard. UI thread only.
#include "vcl/Classes.h"

// These two raise when another program holds the clipboard.
void ClipboardToStream(unsigned format, TStream& stream);  // writes nothing when there is no such data
bool StreamToClipboard(unsigned format, TStream& stream);  // the whole stream; False when it doesn't fit

void CopyNumberToClipboard(double x);
bool PasteNumber(double& value);     // as ParseValueText with percentMode
bool PasteUnitValue(double& value);  // the same, limited to 0..1

// Reads "0.5", "50%" and "1/2". With percentMode a plain number above 1 is a percentage too.
bool ParseValueText(std::wstring_view text, double& value, bool percentMode);
