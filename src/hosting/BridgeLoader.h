#pragma once
// Starts the program that runs plug-ins outside this process: "64bit\cvbridge.exe" in the folder that the maker's
// products share, or beside the module that this code is in.
#include "hosting/Handles.h"
#include "hosting/PluginTypes.h"

String GetBridgeProgram(TBridgeMode mode);  // with its folder; nothing when it isn't there
// A plug-in that the maker's products share, found from the bridge program as from its host. Nothing when it isn't
// there.
String FindSharedPlugin(const String& name, const String& bridgeProgram);
String MakeBridgeCommandLine(const String& bridgeName, bool dpiAware);
THandle StartBridgeProgram(const String& program, const String& arguments);  // null when it doesn't start
