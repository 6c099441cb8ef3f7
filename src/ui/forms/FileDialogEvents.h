#pragma once
// What the system's file dialog tells while it is open: it keeps the menu of favourites up to date, and asks before a
// file is saved over.
#include <shobjidl.h>

#include <utility>

#include "ui/forms/FavOpenDialog.h"

// A reference to a COM object
template <class T>
class TComRef {
public:
    TComRef() = default;
    TComRef(const TComRef&) = delete;
    TComRef& operator=(const TComRef&) = delete;
    TComRef(TComRef&& other) noexcept : Object(std::exchange(other.Object, nullptr)) {}
    ~TComRef() { Take(nullptr); }
    void Take(T* object) {  // with the reference that the caller has
        if (Object) Object->Release();
        Object = object;
    }
    T* Get() const { return Object; }
    T* operator->() const { return Object; }
    explicit operator bool() const { return Object; }
    T** PutTyped() { return &Object; }  // for calls that return an object; only while empty
    void** Put() { return reinterpret_cast<void**>(&Object); }

private:
    T* Object = nullptr;
};

// The thread may not use COM yet.
class TComUser {
public:
    TComUser() : IsStarted(SUCCEEDED(CoInitializeEx(nullptr, COINIT_APARTMENTTHREADED))) {}
    TComUser(const TComUser&) = delete;
    TComUser& operator=(const TComUser&) = delete;
    ~TComUser() {
        if (IsStarted) CoUninitialize();
    }

private:
    const bool IsStarted;
};

TComRef<IShellItem> FolderItem(const String& folder);  // empty when there is no such folder
String PathOf(IShellItem* item);                       // empty when it isn't a file or folder
std::vector<String> ResultsOf(IFileDialog& dialog);

class TFileDialogEvents final : public IFileDialogEvents, public IFileDialogControlEvents {
public:
    TFileDialogEvents(TFavOpenDialog& owner, IFileDialog& dialog);
    String SettledName;  // the file that the user agreed to save to

    HRESULT WINAPI QueryInterface(REFIID id, void** object) override;
    ULONG WINAPI AddRef() override { return ++References; }
    ULONG WINAPI Release() override;

    HRESULT WINAPI OnFileOk(IFileDialog* dialog) override;
    HRESULT WINAPI OnFolderChanging(IFileDialog*, IShellItem*) override { return E_NOTIMPL; }
    HRESULT WINAPI OnFolderChange(IFileDialog* dialog) override;
    HRESULT WINAPI OnSelectionChange(IFileDialog* dialog) override;
    HRESULT WINAPI OnShareViolation(IFileDialog*, IShellItem*, FDE_SHAREVIOLATION_RESPONSE*) override {
        return E_NOTIMPL;
    }
    HRESULT WINAPI OnTypeChange(IFileDialog* dialog) override;
    HRESULT WINAPI OnOverwrite(IFileDialog*, IShellItem*, FDE_OVERWRITE_RESPONSE*) override { return E_NOTIMPL; }

    HRESULT WINAPI OnItemSelected(IFileDialogCustomize* customize, DWORD control, DWORD item) override;
    HRESULT WINAPI OnButtonClicked(IFileDialogCustomize*, DWORD) override { return E_NOTIMPL; }
    HRESULT WINAPI OnCheckButtonToggled(IFileDialogCustomize*, DWORD, BOOL) override { return E_NOTIMPL; }
    HRESULT WINAPI OnControlActivating(IFileDialogCustomize*, DWORD) override { return E_NOTIMPL; }

private:
    void BuildMenu();
    void SelectMenuItem(DWORD item);
    // Runs what the dialog calls: nothing thrown may reach the system, and the owner may be gone.
    template <class Work>
    HRESULT Run(Work work);

    const TWeakRef<TFavOpenDialog> Owner;
    IFileDialog& Dialog;   // outlives the time in which it calls
    String CurrentFolder;  // that the dialog shows
    ULONG References = 1;
    DWORD MenuEnd = 0;  // the items' numbers go from FirstItem to before this one; the last adds or removes the folder
};
