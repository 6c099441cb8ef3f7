// Files dragged to another program, which is this one, started again.
#include "ui/DropSourceEx.h"

#include <gtest/gtest.h>

#include "graphics/FontLibrary.h"
#include "graphics/QuickCursors.h"
#include "support/User.h"
#include "vcl/Forms.h"

#include <ole2.h>
#include <shellapi.h>

namespace {

constexpr wchar_t TargetTitle[] = L"Drop a file here";

String TemporaryFile(const wchar_t* name) {
    wchar_t folder[MAX_PATH];
    GetTempPathW(MAX_PATH, folder);
    return String(folder) + name;
}

// ---- The other program: copies the file that it gets at the moment of the drop, then ends.
class TTarget : public IDropTarget {
public:
    bool IsDone = false;

    STDMETHODIMP DragEnter(IDataObject*, DWORD, POINTL, DWORD* effect) override { return *effect = 1, S_OK; }
    STDMETHODIMP DragOver(DWORD, POINTL, DWORD* effect) override { return *effect = 1, S_OK; }
    STDMETHODIMP DragLeave() override { return S_OK; }
    STDMETHODIMP Drop(IDataObject* data, DWORD, POINTL, DWORD* effect) override {
        FORMATETC format = {CF_HDROP, nullptr, DVASPECT_CONTENT, -1, TYMED_HGLOBAL};
        STGMEDIUM medium{};
        wchar_t name[MAX_PATH] = {};
        if (SUCCEEDED(data->GetData(&format, &medium))) {
            DragQueryFileW(static_cast<HDROP>(medium.hGlobal), 0, name, MAX_PATH);
            ReleaseStgMedium(&medium);
        }
        CopyFileW(name, TemporaryFile(L"dropped.wav").c_str(), FALSE);
        IsDone = true;
        return *effect = 1, S_OK;
    }
    STDMETHODIMP QueryInterface(REFIID id, void** object) override {
        *object = id == IID_IUnknown || id == IID_IDropTarget ? this : nullptr;
        return *object ? S_OK : E_NOINTERFACE;
    }
    STDMETHODIMP_(ULONG) AddRef() override { return 1; }
    STDMETHODIMP_(ULONG) Release() override { return 1; }
};

class TOtherProgram {
public:
    TOtherProgram() {
        MoveMouse(150, 150);  // a window that opens below the mouse may bring it back there a moment later
        wchar_t program[MAX_PATH];
        GetModuleFileNameW(nullptr, program, MAX_PATH);
        String command =
            L"\"" + String(program) + L"\" --gtest_also_run_disabled_tests --gtest_filter=DropTarget.DISABLED_Program";
        STARTUPINFOW startup{};
        startup.cb = sizeof startup;
        CreateProcessW(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &Process);
        EXPECT_TRUE(PumpUntil([] { return IsWindowVisible(FindWindowW(nullptr, TargetTitle)); }));
    }
    TOtherProgram(const TOtherProgram&) = delete;
    TOtherProgram& operator=(const TOtherProgram&) = delete;
    ~TOtherProgram() {
        if (WaitForSingleObject(Process.hProcess, 3000) != WAIT_OBJECT_0) TerminateProcess(Process.hProcess, 1);
        CloseHandle(Process.hThread);
        CloseHandle(Process.hProcess);
    }

private:
    PROCESS_INFORMATION Process{};
};

std::vector<uint8_t> ReadAll(const String& file) {
    std::vector<uint8_t> bytes;
    try {
        TFileStream stream(file, fmOpenRead);
        bytes.resize(size_t(stream.GetSize()));
        stream.ReadBuffer(bytes.data(), bytes.size());
    } catch (const Exception&) {
    }
    return bytes;
}

class DropSource : public testing::Test {
public:
    void SetUp() override {
        InitQuickFont();
        RegisterGlyphCursors();
        DeleteFileW(TemporaryFile(L"dragged.wav").c_str());
        DeleteFileW(TemporaryFile(L"dropped.wav").c_str());
        Form->SetBorderStyle(TFormBorderStyle::None);
        Form->SetBounds(100, 100, 100, 100);
        Form->Show();
        Source->Files = {TemporaryFile(L"dragged.wav")};
        Source->DragTypes = {dtCopy, dtMove};
        Source->OnDrop = Bind<&DropSource::WriteFile>(this);
        Source->OnAfterDrop = Bind<&DropSource::AfterDrop>(this);
        Source->ShowImage = true;
        Source->DragBitmap = &Picture;
        Picture.FillRect(Picture.GetBoundsRect(), OpaquePixelOf(clLime), 256);
    }
    void TearDown() override {
        Pump(600);  // until the picture has gone
        UnregisterGlyphCursors();
        DoneQuickFont();
    }
    void WriteFile(TObject*, TDragType, bool&) {
        ++Drops;
        if (Fails) throw Exception(L"The disk is full");
        constexpr int rate = 44100, frames = 4410;
        TFileStream file(Source->Files[0], fmCreate);
        const auto text = [&](const char* tag) { file.WriteBuffer(tag, 4); };
        text("RIFF"), file.WriteValue(uint32_t(36 + 2 * frames)), text("WAVE"), text("fmt ");
        file.WriteValue(uint32_t(16)), file.WriteValue(uint16_t(1)), file.WriteValue(uint16_t(1));
        file.WriteValue(uint32_t(rate)), file.WriteValue(uint32_t(2 * rate)), file.WriteValue(uint16_t(2));
        file.WriteValue(uint16_t(16)), text("data"), file.WriteValue(uint32_t(2 * frames));
        for (int i = 0; i < frames; ++i) file.WriteValue(int16_t(i * 300));
    }
    void AfterDrop(TObject*, TDragResult) { ++Ends; }
    bool ShowedPointer(int index) const { return Screen->HasOwnCursor(index) && Pointer == Screen->Cursors(index); }

    TDragResult DragTo(int x, int y, bool escapes = false) {
        MoveMouse(150, 150);
        PressMouse();
        struct TEnd {
            ~TEnd() {
                ReleaseMouse();
                Pump(100);
            }
        } const end;
        const TUser hand(
            InFront(Form->Handle(), {[=] { MoveMouse((150 + x) / 2, (150 + y) / 2); }, [=] { MoveMouse(x, y); },
                                     [=, this] {
                                         Pointer = GetCursor();
                                         escapes ? TypeKey(VK_ESCAPE) : ReleaseMouse();
                                     }}));
        return Source->Execute();
    }

    const TOwned<TForm> Form{Create<TForm>(nullptr)};
    const TOwned<TDropFileSource> Source{Create<TDropFileSource>(nullptr)};
    TDIB Picture{69, 33, 32};
    HCURSOR Pointer = nullptr;  // at the end of the drag
    int Drops = 0, Ends = 0;
    bool Fails = false;
};

}  // namespace

TEST(DropTarget, DISABLED_Program) {
    OleInitialize(nullptr);
    const TOwned<TForm> form(Create<TForm>(nullptr));
    form->SetCaption(TargetTitle);
    form->SetBorderStyle(TFormBorderStyle::None);
    form->SetBounds(400, 100, 200, 200);
    TTarget target;
    RegisterDragDrop(form->Handle(), &target);
    form->Show();
    for (int i = 0; i < 1000 && !target.IsDone; ++i) Pump(50);
    Pump(100);
    RevokeDragDrop(form->Handle());
    OleUninitialize();
}

TEST_F(DropSource, TheFileIsThereWhenTheOtherProgramReadsIt) {
    const TOtherProgram other;
    EXPECT_EQ(DragTo(500, 200), drDropCopy);
    EXPECT_TRUE(ShowedPointer(50)) << "a copy";
    EXPECT_EQ(Drops, 1);
    EXPECT_EQ(Ends, 1);
    const auto dropped = ReadAll(TemporaryFile(L"dropped.wav"));
    EXPECT_EQ(dropped.size(), 44u + 8820);
    EXPECT_EQ(dropped, ReadAll(Source->Files[0]));
    EXPECT_EQ(Source->DragBitmap, nullptr);
}

TEST_F(DropSource, NothingIsWrittenWhenNobodyWantsIt) {
    EXPECT_EQ(DragTo(160, 180), drCancel);
    EXPECT_TRUE(ShowedPointer(53)) << "no drop";
    EXPECT_EQ(GetCursor(), Screen->Cursors(crDefault)) << "afterwards";
    EXPECT_EQ(DragTo(160, 180, true), drCancel);
    EXPECT_EQ(Drops, 0);
    EXPECT_TRUE(ReadAll(Source->Files[0]).empty());
}

TEST_F(DropSource, WhatFailsWhileWritingReachesTheCallerAndTheNextDragWorks) {
    const TOtherProgram other;
    Fails = true;
    EXPECT_THROW(DragTo(500, 200), Exception);
    Fails = false;
    Source->Files = {TemporaryFile(L"dragged.wav")};
    EXPECT_EQ(DragTo(500, 200), drDropCopy);
    EXPECT_EQ(Drops, 2);
}
