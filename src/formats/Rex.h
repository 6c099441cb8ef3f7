#pragma once
// The library that reads sliced loops, "REX Shared Library_x64.dll".
#include "rex/REXLibrary.h"

// Besides the library's own codes, of which REXOk is success.
enum TREXLoadResult {
    rlNoMemory = 100,
    rlNotLoaded = 101,  // or a function is missing
    rlTooOld = 102,
    rlNotFound = 103,
    rlTooNew = 104,
};

int REXLoadLibrary();  // once loaded it stays
void REXUnloadLibrary();

struct TREXFunctions {
    decltype(REXCreate)* Create;
    decltype(REXDelete)* Delete;
    decltype(REXGetInfo)* GetInfo;
    decltype(REXGetCreatorInfo)* GetCreatorInfo;
    decltype(REXGetSliceInfo)* GetSliceInfo;
    decltype(REXRenderSlice)* RenderSlice;
};
const TREXFunctions& REX();  // only after a successful load
