/*
 * A reference-counted COM object that takes over a list of names and renders it on request;
 * writing into it, filling a caller's medium and change notices are refused.
 */
#pragma once
// A list of file names as the system's drag and drop hands it to other programs.
#include <vector>

#include "vcl/SysUtils.h"
#include "vcl/Windows.h"

#include <ole2.h>

class TFileDataObject final : public IDataObject {
public:
    // The object starts with one reference, which belongs to the caller: he must call Release when
    // done, even if others still hold it.
    static TFileDataObject* Make(std::vector<String> files) { return new TFileDataObject(std::move(files)); }

    STDMETHODIMP QueryInterface(REFIID id, void** object) override;
    STDMETHODIMP_(ULONG) AddRef() override;
    STDMETHODIMP_(ULONG) Release() override;
    STDMETHODIMP GetData(FORMATETC* format, STGMEDIUM* medium) override;
    STDMETHODIMP QueryGetData(FORMATETC* format) override;
    STDMETHODIMP EnumFormatEtc(DWORD direction, IEnumFORMATETC** formats) override;
    STDMETHODIMP GetDataHere(FORMATETC*, STGMEDIUM*) override { return E_NOTIMPL; }
    STDMETHODIMP GetCanonicalFormatEtc(FORMATETC*, FORMATETC* format) override;
    STDMETHODIMP SetData(FORMATETC*, STGMEDIUM*, BOOL) override { return E_NOTIMPL; }
    STDMETHODIMP DAdvise(FORMATETC*, DWORD, IAdviseSink*, DWORD*) override { return OLE_E_ADVISENOTSUPPORTED; }
    STDMETHODIMP DUnadvise(DWORD) override { return OLE_E_ADVISENOTSUPPORTED; }
    STDMETHODIMP EnumDAdvise(IEnumSTATDATA**) override { return OLE_E_ADVISENOTSUPPORTED; }

private:
    explicit TFileDataObject(std::vector<String> files) : Files(std::move(files)) {}
    // Private, so the object can't stand on the stack or be deleted from outside; Release does it
    // at the last reference.
    ~TFileDataObject() = default;
    // Constant, so every GetData gives the same names however late a receiver asks.
    const std::vector<String> Files;
    LONG References = 1;
};
