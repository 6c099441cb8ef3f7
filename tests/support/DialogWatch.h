#pragma once
// Ends the test program when a test hangs, and writes what its windows say: above all a message that nobody is there to
// answer. Tests close what they open within seconds, so one that has dialogs open for a minute didn't expect them. The
// windows of processes that the program has started count as its own.
//
// What we paint ourselves can't be read from outside: a picture of the screen shows it.
#include <thread>

class TDialogWatch {
public:
    TDialogWatch();
    TDialogWatch(const TDialogWatch&) = delete;
    TDialogWatch& operator=(const TDialogWatch&) = delete;
    ~TDialogWatch();

private:
    void Run() const;
    void* const Processes;  // a job: whatever our process starts belongs to it as well
    void* const Ending;
    std::thread Thread;
};
