#pragma once
// What all editors of the process share: the folders that file dialogs remember, the recent files, and a copied curve.
// It exists between start and stop of the folder's units (Units.h).
#include <vector>

#include "vcl/Classes.h"

// The product's data folder. The folders of the edit modes lie below it until a dialog remembers others.
void SetEditorDataFolder(const String& folder);

constexpr int DataFolder = 3;         // the data folder itself, with its final "\"; -1 to 2 are those of the edit modes
String& EditorFolder(int index);      // nothing before SetEditorDataFolder
const String& ReverbImpulseFolder();  // with its final "\"

std::vector<String>& RecentFiles();  // ten places, the latest file first; none before the first editor's settings
void AddRecentFile(const String& fileName);

TMemoryStream& StateClipboard();  // the stream of the curve that was copied last

void StartEditorFolders();
void StopEditorFolders();
