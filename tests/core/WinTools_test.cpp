#include "core/WinTools.h"

#include <gtest/gtest.h>
#include <windows.h>

#include <shlwapi.h>

#include <cstring>

#include "core/ClipboardTools.h"
#include "core/SysTools.h"
#include "core/VistaUtil.h"
#include "vcl/Clipbrd.h"

TEST(Messages, HaveACaptionAndABody) {
    String shown;
    ShowMessage = [&](const String& body, const String& caption, unsigned flags) {
        shown = caption + L"/" + body + L"/" + IntToStr(flags);
        return int(IDOK);
    };
    EXPECT_EQ(HintMessageBox(L"a|b|c", 16), IDOK);
    EXPECT_EQ(shown, L"a/b|c/16");
    HintMessageBox(L"Failed saving.", 0);
    EXPECT_EQ(shown, L"Failed saving./Failed saving./0");
    DebugMessage(L"x", false);
    EXPECT_EQ(shown, L"Failed saving./Failed saving./0");
    ShowMessage = ShowMessageWindow;
}

// A host that is closed during a script would never end.
TEST(Messages, ThoseForTheHostsLoopStayThere) {
    const auto end = [](int code) {
        MSG message{};
        EXPECT_TRUE(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE));
        return message.message == WM_QUIT && int(message.wParam) == code;
    };
    PostQuitMessage(7);
    EXPECT_FALSE(TakeEscape());
    EXPECT_TRUE(end(7));
    PostQuitMessage(8);
    DropPendingMouseMove(nullptr);
    EXPECT_TRUE(end(8));
}

TEST(Drags, StartBeyondTheirThreshold) {
    EXPECT_FALSE(IsBeyondDragThreshold(-2147483647, 0, 0));  // no button went down yet
    SetDragStartPoint(10, 10);
    EXPECT_FALSE(IsBeyondDragThreshold(18, 2, -1));
    EXPECT_TRUE(IsBeyondDragThreshold(19, 10, -1));
    EXPECT_TRUE(IsBeyondDragThreshold(10, 11, 0));
    SetDragStartPoint(NoDragStart, 0);
}

TEST(WinTools, AbbreviationsKeepTheirCapitals) {
    EXPECT_EQ(LowerFirstLetter(L"Region"), L"region");
    EXPECT_EQ(LowerFirstLetter(L"WAV"), L"WAV");
    EXPECT_EQ(LowerFirstLetter(L"R"), L"R");
}

TEST(WinTools, WorksWithoutComposition) {
    const TWinApiEntries entries = WinApiEntries;
    EXPECT_NE(entries.UpdateLayeredWindow, nullptr);
    WinApiEntries = {};
    DWM_TIMING_INFO info;
    POINT point = {3, 4};
    EXPECT_FALSE(IsDwmAvailable() || IsCompositionEnabled() || EnableBlurBehind(nullptr, true));
    EXPECT_EQ(GetCompositionTimingInfo(nullptr, info), E_NOTIMPL);
    LogicalToPhysicalPointSafe(nullptr, point);
    EXPECT_EQ(point.x, 3);
    WinApiEntries = entries;
}

TEST(ComStreams, RaiseWhenTheHostGivesTooLittle) {
    IStream* memory = SHCreateMemStream(reinterpret_cast<const BYTE*>("abcdef"), 6);
    TIStreamToStream stream(memory);
    EXPECT_EQ(stream.GetSize(), 6);
    stream.SetPosition(4);
    EXPECT_EQ(stream.ReadValue<char>(), 'e');
    EXPECT_THROW(stream.ReadValue<int>(), EStreamError);
    EXPECT_EQ(memory->Release(), 1u);

    // A host whose calls fail and leave the count as it was.
    struct TFailing : IStream {
        HRESULT STDMETHODCALLTYPE QueryInterface(REFIID, void**) override { return E_NOINTERFACE; }
        ULONG STDMETHODCALLTYPE AddRef() override { return 1; }
        ULONG STDMETHODCALLTYPE Release() override { return 1; }
        HRESULT STDMETHODCALLTYPE Read(void*, ULONG, ULONG*) override { return E_FAIL; }
        HRESULT STDMETHODCALLTYPE Write(const void*, ULONG, ULONG*) override { return STG_E_MEDIUMFULL; }
        HRESULT STDMETHODCALLTYPE Seek(LARGE_INTEGER, DWORD, ULARGE_INTEGER*) override { return E_FAIL; }
        HRESULT STDMETHODCALLTYPE SetSize(ULARGE_INTEGER) override { return E_FAIL; }
        HRESULT STDMETHODCALLTYPE CopyTo(IStream*, ULARGE_INTEGER, ULARGE_INTEGER*, ULARGE_INTEGER*) override {
            return E_FAIL;
        }
        HRESULT STDMETHODCALLTYPE Commit(DWORD) override { return E_FAIL; }
        HRESULT STDMETHODCALLTYPE Revert() override { return E_FAIL; }
        HRESULT STDMETHODCALLTYPE LockRegion(ULARGE_INTEGER, ULARGE_INTEGER, DWORD) override { return E_FAIL; }
        HRESULT STDMETHODCALLTYPE UnlockRegion(ULARGE_INTEGER, ULARGE_INTEGER, DWORD) override { return E_FAIL; }
        HRESULT STDMETHODCALLTYPE Stat(STATSTG*, DWORD) override { return E_FAIL; }
        HRESULT STDMETHODCALLTYPE Clone(IStream**) override { return E_FAIL; }
    } failing;
    TIStreamToStream broken(&failing);
    EXPECT_THROW(broken.ReadValue<int>(), EStreamError);
    try {
        broken.WriteValue(1);
        ADD_FAILURE();
    } catch (const EStreamError& e) {
        EXPECT_EQ(e.Message(), EOSError(ERROR_DISK_FULL).Message());
    }
}

TEST(Clipboard, NumbersAreReadAsTyped) {
    const struct {
        const wchar_t* Text;
        bool PercentMode;
        double Value;
    } cases[] = {{L"50", true, 0.5},   {L"50%\r\n", true, 0.5}, {L"1", true, 1},      {L"0.25", true, 0.25},
                 {L"150", true, 1.5},  {L"50", false, 50},      {L"50%", false, 0.5}, {L"1/4", false, 0.25},
                 {L"200/4", true, 50}, {L"3/0", false, 3},      {L"3/x", false, 3}};
    double value;
    for (const auto& c : cases) {
        EXPECT_TRUE(ParseValueText(c.Text, value, c.PercentMode));
        EXPECT_EQ(value, c.Value) << StringToUtf8(c.Text);
    }
    for (const wchar_t* text : {L"", L"abc%", L"x/4", L"inf", L"nan", L"1e300/1e-300", L"-2147483647"})
        EXPECT_FALSE(ParseValueText(text, value, false)) << StringToUtf8(text);
    EXPECT_FALSE(ParseValueText(String(64, L'1'), value, false));
}

TEST(Clipboard, TakesDataAndNumbers) {
    const unsigned format = RegisterClipboardFormatW(L"Halvorin test");
    TMemoryStream data, back;
    data.WriteBuffer("12345678", 8);
    {
        const TOpenClipboard open;  // both formats go on together
        EXPECT_TRUE(StreamToClipboard(format, data));
        CopyNumberToClipboard(150.5);
    }
    ClipboardToStream(format, back);
    ASSERT_GE(back.GetSize(), 8);
    EXPECT_EQ(std::memcmp(back.Memory(), "12345678", 8), 0);
    EXPECT_EQ(back.GetPosition(), 0);
    double value;
    EXPECT_TRUE(PasteUnitValue(value));
    EXPECT_EQ(value, 1);
    EXPECT_EQ(Clipboard().GetAsText(), L"150.5");
    TMemoryStream empty;
    EXPECT_FALSE(StreamToClipboard(format, empty));
    Clipboard().Clear();
    EXPECT_FALSE(PasteNumber(value));
}

static int StoreAsInteger(double x) {  // the x87 unit's own conversion
    int result;
    __asm__ volatile("fldl %1\n\tfistpl %0" : "=m"(result) : "m"(x));
    return result;
}

TEST(ProcessorState, RoundsAsSet) {
    SetFPURoundDown();
    EXPECT_EQ(StoreAsInteger(2.5), 2);
    EXPECT_EQ(StoreAsInteger(-2.5), -3);
    ResetFPUState();
    EXPECT_EQ(StoreAsInteger(2.5), 2);
    EXPECT_EQ(StoreAsInteger(-2.5), -2);
    EXPECT_EQ(DefaultMXCSR, 0x9FC0u);
    EXPECT_EQ(CeilInt(2.0f), 2);
    EXPECT_EQ(CeilInt(2.1f), 3);
    EXPECT_EQ(CeilInt(-2.1f), -2);
    EXPECT_GT(GetCounterSeconds(), 0);
}
