#include "core/ClipboardTools.h"

#include <windows.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "vcl/Clipbrd.h"

void ClipboardToStream(unsigned format, TStream& stream) {
    const TOpenClipboard open;
    const HANDLE data = GetClipboardData(format);
    const void* block = data ? GlobalLock(data) : nullptr;
    if (!block) return;
    const std::unique_ptr<void, decltype(&GlobalUnlock)> unlocker(data, GlobalUnlock);
    stream.WriteBuffer(block, GlobalSize(data));
    stream.SetPosition(0);
}

bool StreamToClipboard(unsigned format, TStream& stream) {
    const TOpenClipboard open;
    const size_t size = size_t(stream.GetSize());
    std::unique_ptr<void, decltype(&GlobalFree)> data(GlobalAlloc(GMEM_MOVEABLE, size), GlobalFree);
    void* block = data ? GlobalLock(data.get()) : nullptr;
    if (!block) return false;
    {
        const std::unique_ptr<void, decltype(&GlobalUnlock)> unlocker(data.get(), GlobalUnlock);
        stream.SetPosition(0);
        stream.ReadBuffer(block, size);
    }
    Clipboard().Adding();
    if (!SetClipboardData(format, data.get())) return false;
    data.release();  // the clipboard's now
    return true;
}

void CopyNumberToClipboard(double x) {
    try {
        Clipboard().SetAsText(FloatToStr(x));
    } catch (const Exception&) {
        // Another program holds the clipboard: the user can try again.
    }
}

bool PasteNumber(double& value) {
    try {
        return Clipboard().HasFormat(CF_TEXT) && ParseValueText(Clipboard().GetAsText(), value, true);
    } catch (const Exception&) {
        return false;
    }
}

bool PasteUnitValue(double& value) {
    if (!PasteNumber(value)) return false;
    value = std::clamp(value, 0.0, 1.0);
    return true;
}

bool ParseValueText(std::wstring_view input, double& value, bool percentMode) {
    constexpr double noNumber = -2147483647;
    const String text = Trim(input);  // a table's cell is copied with a line break
    if (text.empty() || text.size() > 63) return false;
    const size_t slash = text.find(L'/');
    if (slash == text.npos) {
        const bool percent = text.ends_with(L'%');
        value = StrToFloatDef(text.substr(0, text.size() - percent), noNumber);
        if (value != noNumber && (percent || (percentMode && value > 1))) value /= 100;
    } else {
        value = StrToFloatDef(text.substr(0, slash), noNumber);
        const double divisor = StrToFloatDef(text.substr(slash + 1), 0);
        if (value != noNumber && divisor != 0) value /= divisor;
    }
    return value != noNumber && std::isfinite(value);
}
