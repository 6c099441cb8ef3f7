#pragma once
// Keeps the library that this code is in loaded while one of its own message loops is on the stack: a menu, a dialog, a
// drag. Whatever such a loop hands on may make the host release the plug-in and unload it.
//
// When the plug-in has ended by then, the library goes once the thread is back in the host's own loop. UI thread only.
class TModuleUser {
public:
    TModuleUser();
    TModuleUser(const TModuleUser&) = delete;
    TModuleUser& operator=(const TModuleUser&) = delete;
    ~TModuleUser();

private:
    void* Module = nullptr;
};
