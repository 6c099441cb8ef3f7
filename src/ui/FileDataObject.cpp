/*
 * Serves a fixed list of file names in one format, CF_HDROP in global memory. GetData lets
 * QueryGetData check the request and then builds a new block for each caller, so receivers share
 * nothing. The same format is what EnumFormatEtc lists.
 */
#include "ui/FileDataObject.h"

#include <algorithm>

#include <shlobj.h>

static constexpr FORMATETC fileNames = {CF_HDROP, nullptr, DVASPECT_CONTENT, -1, TYMED_HGLOBAL};

STDMETHODIMP TFileDataObject::QueryInterface(REFIID id, void** object) {
    const bool known = id == IID_IUnknown || id == IID_IDataObject;
    *object = known ? this : nullptr;
    if (known) AddRef();
    return known ? S_OK : E_NOINTERFACE;
}

STDMETHODIMP_(ULONG) TFileDataObject::AddRef() {
    return ULONG(InterlockedIncrement(&References));
}

STDMETHODIMP_(ULONG) TFileDataObject::Release() {
    const LONG left = InterlockedDecrement(&References);
    if (left == 0) delete this;
    return ULONG(left);
}

STDMETHODIMP TFileDataObject::QueryGetData(FORMATETC* format) {
    if (format->cfFormat != CF_HDROP) return DV_E_FORMATETC;
    // The media are a set of bits: a request that names several is fine as long as global memory
    // is among them.
    if (!(format->tymed & TYMED_HGLOBAL)) return DV_E_TYMED;
    return format->dwAspect == DVASPECT_CONTENT ? S_OK : DV_E_DVASPECT;
}

STDMETHODIMP TFileDataObject::GetData(FORMATETC* format, STGMEDIUM* medium) {
    if (const HRESULT result = QueryGetData(format); FAILED(result)) return result;
    // The names C:\a and C:\bc need 1 + 5 + 6 = 12 characters after the header.
    size_t length = 1;  // the names one after another, each with a zero, and one more
    for (const String& file : Files) length += file.size() + 1;
    // GHND clears the block, so the zeros after the names and at the end are already there; the
    // copying below just steps over them.
    const HGLOBAL memory = GlobalAlloc(GHND, sizeof(DROPFILES) + length * sizeof(wchar_t));
    if (!memory) return E_OUTOFMEMORY;
    auto* const header = static_cast<DROPFILES*>(GlobalLock(memory));
    header->pFiles = sizeof(DROPFILES);
    header->fWide = TRUE;
    auto* name = reinterpret_cast<wchar_t*>(header + 1);
    for (const String& file : Files) name = std::ranges::copy(file, name).out + 1;
    GlobalUnlock(memory);
    *medium = {};
    medium->tymed = TYMED_HGLOBAL;
    // The cleared medium has no pUnkForRelease, so the block now belongs to the receiver, whose
    // ReleaseStgMedium frees it.
    medium->hGlobal = memory;
    return S_OK;
}

STDMETHODIMP TFileDataObject::EnumFormatEtc(DWORD direction, IEnumFORMATETC** formats) {
    *formats = nullptr;
    return direction == DATADIR_GET ? SHCreateStdEnumFmtEtc(1, &fileNames, formats) : E_NOTIMPL;
}

STDMETHODIMP TFileDataObject::GetCanonicalFormatEtc(FORMATETC*, FORMATETC* format) {
    format->ptd = nullptr;
    return DATA_S_SAMEFORMATETC;
}
