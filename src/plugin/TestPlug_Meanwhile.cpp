// What the host opens and saves, which may be below one of our calls that tell it how far an edit is: what it opens
// waits for the end, and what it saves is whole.
#include <mutex>
#include <optional>
#include <utility>

#include "core/AllTools.h"
#include "core/WinTools.h"
#include "plugin/TestPlug.h"
#include "vcl/Components.h"
#include "vcl/HostReport.h"

// ---- Saving

// What has been opened counts from then on.
TPlugState TTestPlug::StateForHost() {
    if (Waiting && Waiting->Impulse.Sample) return Waiting->State;
    if (!BeforeEdit) return CollectState();
    TWAVSample impulse(BeforeEdit->Sound ? *BeforeEdit->Sound : Impulse, true);
    impulse.Assign(BeforeEdit->Impulse, spAllButData);
    return WithImpulse(BeforeEdit->Settings, impulse, BeforeEdit->Origin);
}

// A project that waits without an impulse will leave the one that is there.
TPlugState TTestPlug::WithImpulse(TPlugState state, TWAVSample& impulse, TSampleOrigin origin) {
    if (Waiting) {
        state = Waiting->State;
        origin = OriginAfter(*Waiting, impulse, origin);
    }
    PutImpulse(state, impulse, origin);
    return state;
}

String TTestPlug::ReferencedFile() {
    if (Waiting) return Waiting->State.ByReference && Waiting->Impulse.Sample ? Waiting->Impulse.Sample->FileName : L"";
    const TSampleOrigin& origin = OriginForHost();
    if (origin.StandsIn() || !IsReferred(Flags, Impulse, origin)) return {};
    return BeforeEdit ? BeforeEdit->Impulse.FileName : Impulse.FileName;
}

// ---- Opening

void TTestPlug::OpenProject(TStream& stream) {
    std::optional<TNoProgress> silence;
    if (IsReporting()) silence.emplace();
    const uint32_t turn = ++OpenTurn;
    auto project = std::make_shared<TOpened>(ReadState(stream));
    if (IsReporting() && !project->Failure.empty()) ShowError(std::exchange(project->Failure, {}));
    if (turn > LatestOpened || !Waiting || !Waiting->IsFile) return SetWaiting(std::move(project), turn);
    // A file that has come meanwhile takes the place of the project's impulse, not of all that it holds.
    const String file = Waiting->Impulse.Sample->FileName;
    const uint32_t again = ++OpenTurn;
    SetWaiting(std::move(project), again);
    if (LatestOpened == again) OpenFile(file);
}

void TTestPlug::OpenFile(const String& fileName) {
    if (!IsReporting()) {
        const TLoadedSample loaded = Window->ReadFile(fileName);
        if (!loaded.Sample) return;
        const TWaitCursor wait;
        Window->ReplaceSample(loaded);
        return FinishImpulse();
    }
    const TNoProgress silence;
    const uint32_t turn = ++OpenTurn;
    TLoadedSample loaded = Window->ReadFile(fileName);
    if (!loaded.Sample) return;
    auto file = std::make_shared<TOpened>(TOpened{StateForHost(), std::move(loaded), !Waiting || Waiting->IsFile});
    TEditVol curves;
    curves.CreateMaps(1);
    for (int i = 0; i < 3; ++i) file->State.Curves[size_t(i)] = CurveRecord(curves.Map(i));
    file->State.View = {};
    if (const auto& former = OriginForHost().Replaced; former && !Waiting) PutSettings(file->State, *former);
    PutImpulse(file->State, *file->Impulse.Sample, {.File = file->Impulse.File});
    SetWaiting(std::move(file), turn);
}

// Applied when our last call has returned, since the host may then render at once and handle no messages for long. The
// loop of a dialog, in which the work may have been done, is such a call, too.
void TTestPlug::SetWaiting(std::shared_ptr<TOpened> opened, uint32_t turn) {
    if (turn > LatestOpened) {  // or the host has opened something else while this was read
        LatestOpened = turn;
        const std::lock_guard lock(HandoverLock);
        std::swap(Waiting, opened);
    }
    if (!IsReporting()) return ApplyWaiting();
    Window->Post(TPlugNews::Opened);
    AfterCalls([this] { ApplyWaiting(); });
}

void TTestPlug::ApplyWaiting() {
    const TCallScope scope;
    while (Waiting && !IsReporting() && !Releasing) {
        const std::shared_ptr<const TOpened> opened = Waiting;  // another one may come meanwhile
        try {
            if (opened->IsFile)
                Window->ReplaceSample(opened->Impulse);
            else
                ApplyState(*opened);
            FinishImpulse();
        } catch (const Exception& error) {
            ShowError(error.Message());
        }
        const std::lock_guard lock(HandoverLock);
        if (Waiting == opened) Waiting.reset();
    }
}

bool TTestPlug::HandleWaitingParam(int32_t index, int32_t& value, int32_t flags) {
    const std::lock_guard lock(HandoverLock);
    if (!Waiting) return false;
    int32_t& param = Waiting->State.Params[size_t(index)];
    if (flags & pfSet) param = value;
    if (flags & pfGet) value = param;
    return !Waiting->IsFile;
}
