/*
 * Sends mouse and keyboard events through SendInput, one at a time, and lets the program handle
 * each before the next is sent. The mouse functions end in SendMouse and the keyboard ones in
 * SendKey, and both of these finish with Pump, which runs HandleMessages for a while. While
 * PumpAfterInput is false, Pump returns at once, so the events just queue up for the modal loop
 * that is running. The rest reads the screen through GDI, as one pixel or as a picture that
 * TPngWriter puts into a PNG file.
 */
#include "support/RealInput.h"

#include <array>
#include <cstdio>
#include <vector>

#include "vcl/Application.h"

bool IsFinger = false, PumpAfterInput = true;
void (*HandleMessages)() = [] { Application->ProcessMessages(); };

// Both limits have to be met: Pump(30) makes at least four turns (0 to 3) and lasts at least 30
// ms, so a machine that needs 30 ms for one turn still gets the other three. The signed difference
// of the ticks stays right when GetTickCount wraps round to 0.
void Pump(int milliseconds) {
    if (!PumpAfterInput) return;
    const DWORD start = GetTickCount();
    for (int turns = 0; turns <= milliseconds / 10 || int(GetTickCount() - start) < milliseconds; ++turns) {
        HandleMessages();
        MsgWaitForMultipleObjects(0, nullptr, FALSE, 5, QS_ALLINPUT);
    }
    // The last wait may have ended because a message came, and no turn has handled that one yet.
    HandleMessages();
}

static void SendMouse(DWORD flags, int x = 0, int y = 0, int data = 0) {
    INPUT input{};
    input.type = INPUT_MOUSE;
    input.mi = {x, y, DWORD(data), flags, 0, IsFinger ? 0xFF515780 : ULONG_PTR()};
    SendInput(1, &input, sizeof input);
    Pump();
}

void MoveMouse(int x, int y) {
    // In 65536ths of the screen, from the middle of a pixel
    const int width = GetSystemMetrics(SM_CXSCREEN), height = GetSystemMetrics(SM_CYSCREEN);
    // For x = 100 on a screen 1920 wide this gives 3430, which leads back to pixel 100 (3430 *
    // 1920 / 65536 = 100.5). Without the half pixel it would be 3413 and lead to 99.
    SendMouse(MOUSEEVENTF_MOVE | MOUSEEVENTF_ABSOLUTE, (x * 65536 + 32768) / width, (y * 65536 + 32768) / height);
}

void PressMouse(TButton button) {
    constexpr DWORD flags[] = {MOUSEEVENTF_LEFTDOWN, MOUSEEVENTF_RIGHTDOWN, MOUSEEVENTF_MIDDLEDOWN};
    SendMouse(flags[int(button)]);
}

void ReleaseMouse(TButton button) {
    constexpr DWORD flags[] = {MOUSEEVENTF_LEFTUP, MOUSEEVENTF_RIGHTUP, MOUSEEVENTF_MIDDLEUP};
    SendMouse(flags[int(button)]);
}

void ClickAt(int x, int y, TButton button) {
    MoveMouse(x, y);
    PressMouse(button);
    ReleaseMouse(button);
}

void DoubleClickAt(int x, int y) {
    ClickAt(x, y);
    PressMouse();
    ReleaseMouse();
}

void DragMouse(TPoint from, TPoint to, int steps) {
    MoveMouse(from.X, from.Y);
    PressMouse();
    // Multiplying before dividing keeps rounding errors from adding up: from 0 to 100 in 8 steps
    // goes 12, 25, 37 and ends exactly on 100.
    for (int i = 1; i <= steps; ++i)
        MoveMouse(from.X + (to.X - from.X) * i / steps, from.Y + (to.Y - from.Y) * i / steps);
    ReleaseMouse();
}

void RollWheel(int delta) {
    SendMouse(MOUSEEVENTF_WHEEL, 0, 0, delta);
}

void TurnWheel(int notches, bool horizontal) {
    SendMouse(horizontal ? MOUSEEVENTF_HWHEEL : MOUSEEVENTF_WHEEL, 0, 0, notches * WHEEL_DELTA);
}

static void SendKey(int virtualKey, DWORD flags, wchar_t character = 0) {
    INPUT input{};
    input.type = INPUT_KEYBOARD;
    input.ki.wVk = WORD(virtualKey);
    // With KEYEVENTF_UNICODE the virtual key is 0 and this field carries the UTF-16 unit itself; a
    // real key gets the scan code that the keyboard layout has for it.
    input.ki.wScan = character ? character : WORD(MapVirtualKeyW(UINT(virtualKey), MAPVK_VK_TO_VSC));
    input.ki.dwFlags = flags;
    SendInput(1, &input, sizeof input);
    Pump(10);
}

void PressKey(int virtualKey) {
    SendKey(virtualKey, 0);
}

void ReleaseKey(int virtualKey) {
    SendKey(virtualKey, KEYEVENTF_KEYUP);
}

void TypeKey(int virtualKey, int modifier) {
    if (modifier) PressKey(modifier);
    PressKey(virtualKey);
    ReleaseKey(virtualKey);
    if (modifier) ReleaseKey(modifier);
}

void TypeText(const std::wstring& text) {
    for (const wchar_t character : text) {
        SendKey(0, KEYEVENTF_UNICODE, character);
        SendKey(0, KEYEVENTF_UNICODE | KEYEVENTF_KEYUP, character);
    }
}

// ---- Pictures
TColor ScreenPixel(int x, int y) {
    const HDC screen = GetDC(nullptr);
    const TColor color = GetPixel(screen, x, y);
    ReleaseDC(nullptr, screen);
    return color;
}

namespace {
// A PNG without compression: enough to look at.
class TPngWriter {
public:
    TPngWriter(std::FILE* file, int width, int height) : File(file) {
        std::fwrite("\x89PNG\r\n\x1A\n", 1, 8, File);
        std::vector<uint8_t> header;
        Put32(header, uint32_t(width));
        Put32(header, uint32_t(height));
        header.insert(header.end(), {8, 2, 0, 0, 0});
        Chunk("IHDR", header);
    }
    void Pixels(const std::vector<uint8_t>& rows) {
        std::vector<uint8_t> data{0x78, 1};
        uint32_t a = 1, b = 0;
        for (const uint8_t byte : rows) a = (a + byte) % 65521, b = (b + a) % 65521;
        for (size_t at = 0; at < rows.size();) {
            // A stored block holds at most 65535 bytes: 150000 are split into 65535, 65535 and
            // 18930, and only the last block is marked with a 1 in its first byte.
            const size_t count = std::min<size_t>(rows.size() - at, 65535);
            const auto n = uint16_t(count), inverse = uint16_t(~n);
            data.insert(data.end(), {uint8_t(at + count == rows.size()), uint8_t(n), uint8_t(n >> 8), uint8_t(inverse),
                                     uint8_t(inverse >> 8)});
            data.insert(data.end(), rows.begin() + ptrdiff_t(at), rows.begin() + ptrdiff_t(at + count));
            at += count;
        }
        Put32(data, b << 16 | a);
        Chunk("IDAT", data);
        Chunk("IEND", {});
    }

private:
    static void Put32(std::vector<uint8_t>& bytes, uint32_t value) {
        for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(uint8_t(value >> shift));
    }
    // The checksum covers the type and the data but not the length, so the length is kept apart
    // and written first.
    void Chunk(const char* type, const std::vector<uint8_t>& data) {
        std::vector<uint8_t> bytes(type, type + 4);
        bytes.insert(bytes.end(), data.begin(), data.end());
        uint32_t crc = ~0u;
        for (const uint8_t byte : bytes) {
            crc ^= byte;
            for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
        }
        std::vector<uint8_t> length;
        Put32(length, uint32_t(data.size()));
        Put32(bytes, ~crc);
        std::fwrite(length.data(), 1, 4, File);
        std::fwrite(bytes.data(), 1, bytes.size(), File);
    }
    std::FILE* File;
};
}  // namespace

void SaveScreenshot(const std::wstring& file, TRect area) {
    if (area == TRect{}) area = {0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    const int width = area.Width(), height = area.Height();
    BITMAPINFO info{};
    // The negative height puts the top row first, as PNG wants it, and 32 bits for a pixel leave
    // no padding between the rows.
    info.bmiHeader = {sizeof info.bmiHeader, width, -height, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
    void* bits = nullptr;
    const HDC screen = GetDC(nullptr), memory = CreateCompatibleDC(screen);
    const HBITMAP bitmap = CreateDIBSection(screen, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    const HGDIOBJ before = SelectObject(memory, bitmap);
    BitBlt(memory, 0, 0, width, height, screen, area.Left, area.Top, SRCCOPY);
    // GDI may still hold the copy back in its batch, and the bits are read directly below.
    GdiFlush();
    std::vector<uint8_t> rows;
    rows.reserve(size_t(width * 3 + 1) * size_t(height));
    for (int y = 0; y < height; ++y) {
        rows.push_back(0);
        const uint8_t* pixel = static_cast<const uint8_t*>(bits) + size_t(y) * size_t(width) * 4;
        for (int x = 0; x < width; ++x, pixel += 4) rows.insert(rows.end(), {pixel[2], pixel[1], pixel[0]});
    }
    SelectObject(memory, before);
    DeleteObject(bitmap);
    DeleteDC(memory);
    ReleaseDC(nullptr, screen);
    if (std::FILE* out = _wfopen(file.c_str(), L"wb")) {
        TPngWriter(out, width, height).Pixels(rows);
        std::fclose(out);
    }
}
