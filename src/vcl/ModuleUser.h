#pragma once
// Keeps this library loaded while its code is still on the UI thread's stack, though the host has unloaded it.
class TModuleUser {
public:
    TModuleUser();
    TModuleUser(const TModuleUser&) = delete;
    TModuleUser& operator=(const TModuleUser&) = delete;
    ~TModuleUser();  // the library goes when the host handles messages again

private:
    void* Module = nullptr;
};
