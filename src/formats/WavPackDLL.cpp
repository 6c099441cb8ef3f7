/*
 * Loads the WavPack DLL at run time and wraps its C functions in a decoder and an encoder. One
 * macro list produces both the table of function pointers and the code that fills it, so a
 * function added there is declared and bound together. The table is shared by every instance, and
 * BindWavPackLibrary has to run before either class is constructed. Calls that go through WAVPACK
 * throw when the library or the entry is absent. The library reaches streams only through
 * callbacks, which turn exceptions into return values.
 */
#include "formats/WavPackDLL.h"

#include "core/SharedLibrary.h"

// clang-format off
#define WAVPACK_FUNCTIONS(X) \
    X(OpenFileInputEx) X(GetErrorMessage) X(GetMode) X(GetNumChannels) X(GetReducedChannels) X(GetSampleRate) \
    X(GetBytesPerSample) X(GetNumSamples) X(UnpackSamples) X(SeekTrailingWrapper) X(GetWrapperBytes) X(GetWrapperData) X(FreeWrapper) \
    X(CloseFile) X(OpenFileOutput) X(SetConfiguration) X(PackInit) X(PackSamples) X(FlushSamples) X(AddWrapper)
// clang-format on

static TSharedLibrary library;
// The operand of decltype is not evaluated, so the header's prototypes give the pointer types
// without an import library.
static struct {
#define DECLARE(name) decltype(::Wavpack##name)* name;
    WAVPACK_FUNCTIONS(DECLARE)
#undef DECLARE
} functions;

bool BindWavPackLibrary() {
    return library.Load(L"WavpackDLL_x64.dll", [](HMODULE dll) {
#define BIND(name) BindFunction(dll, functions.name, "Wavpack" #name);
        WAVPACK_FUNCTIONS(BIND)
#undef BIND
        return true;  // each function is checked when it is called
    });
}

void UnloadWavPackLibrary() {
    library.Free();
    // The destructors test functions.CloseFile, and a pointer left here would lead them into
    // unloaded code.
    functions = {};
}

template <class Function>
static Function* CheckWavPackFunction(Function* entry, const wchar_t* name) {
    // The library is tested first, so that the message tells an absent DLL from one that lacks
    // this function.
    if (!library) throw EWavpackException(L"WavPack library \"WavpackDLL_x64.dll\" not loaded!");
    if (!entry) throw EWavpackException(String(L"Function \"") + name + L"\" not found in WavPack library!");
    return entry;
}
#define WAVPACK(name) CheckWavPackFunction(functions.name, L"Wavpack" #name)

// ---- Streams as the library sees them: errors become return values

template <class Action, class Result>
static Result Guarded(Action&& action, Result failure) {
    // An exception must not unwind through the library's C frames. The type of the failure value
    // also fixes the callback's return type.
    try {
        return Result(action());
    } catch (const std::exception&) {
        return failure;
    }
}
static TStream& Stream(void* id) {
    return *static_cast<TStream*>(id);
}

// The entries are positional and must keep the order of the library's struct. In the seek
// callbacks the comma expression yields 0 for success. Pushing a byte back only moves the stream
// one byte back, which is enough because the byte is still there.
static WavpackStreamReader streamReader = {
    [](void* id, void* data, int32_t count) {
        return Guarded([&] { return Stream(id).Read(data, size_t(count)); }, int32_t(-1));
    },
    [](void* id) { return Guarded([&] { return Stream(id).GetPosition(); }, uint32_t(0)); },
    [](void* id, uint32_t position) { return Guarded([&] { return Stream(id).SetPosition(position), 0; }, -1); },
    [](void* id, int32_t delta, int mode) {
        // The cast relies on TSeekOrigin numbering its members like SEEK_SET, SEEK_CUR and
        // SEEK_END.
        return Guarded([&] { return Stream(id).Seek(delta, TSeekOrigin(mode)), 0; }, -1);
    },
    [](void* id, int byte) { return Guarded([&] { return Stream(id).Seek(-1, TSeekOrigin::Current), byte; }, -1); },
    [](void* id) { return Guarded([&] { return Stream(id).GetSize(); }, uint32_t(0)); },
    [](void*) { return 1; },
    [](void* id, void* data, int32_t count) {
        return Guarded([&] { return Stream(id).Write(data, size_t(count)); }, int32_t(-1));
    }};

// ---- TWavpackDecoder

TWavpackDecoder::TWavpackDecoder(TStream& stream, int flags, int normOffset) {
    char error[256] = {};
    // The context keeps the stream's address, so the stream must outlive the decoder. The null is
    // the place of a correction file.
    Context = WAVPACK(OpenFileInputEx)(&streamReader, &stream, nullptr, error, flags, normOffset);
    if (!Context) throw EWavpackException(L"Unable to open WavPack-stream! Error: \"" + AnsiToString(error) + L"\"");
}

TWavpackDecoder::~TWavpackDecoder() {
    // No WAVPACK here: its exception would leave a destructor and end the program.
    if (functions.CloseFile) functions.CloseFile(Context);
}

int TWavpackDecoder::GetMode() const {
    return WAVPACK(GetMode)(Context);
}
int TWavpackDecoder::GetNumChannels() const {
    return WAVPACK(GetNumChannels)(Context);
}
int TWavpackDecoder::GetReducedChannels() const {
    return WAVPACK(GetReducedChannels)(Context);
}
int TWavpackDecoder::GetSampleRate() const {
    return int(WAVPACK(GetSampleRate)(Context));
}
int TWavpackDecoder::GetBytesPerSample() const {
    return WAVPACK(GetBytesPerSample)(Context);
}
uint32_t TWavpackDecoder::GetNumSamples() const {
    return WAVPACK(GetNumSamples)(Context);
}
int TWavpackDecoder::UnpackSamples(int32_t* buffer, int frames) {
    // Frames count samples per channel: 1024 frames of stereo fill 2048 values.
    return int(WAVPACK(UnpackSamples)(Context, buffer, uint32_t(frames)));
}

std::span<const uint8_t> TWavpackDecoder::GetWrapper(bool seekTrailing) {
    // The seek must come before size and data are read, as it brings in the trailing chunks. The
    // span points into the library's memory and is invalid after FreeWrapper.
    if (seekTrailing) WAVPACK(SeekTrailingWrapper)(Context);
    const size_t size = WAVPACK(GetWrapperBytes)(Context);
    return {WAVPACK(GetWrapperData)(Context), size};
}

void TWavpackDecoder::FreeWrapper() {
    WAVPACK(FreeWrapper)(Context);
}

// ---- TWavpackEncoder

int TWavpackEncoder::WriteBlock(void* encoder, void* data, int32_t count) {
    auto& self = *static_cast<TWavpackEncoder*>(encoder);
    try {
        self.Output.WriteBuffer(data, size_t(count));
        return 1;
    } catch (...) {
        // Kept for Check, which rethrows it once the library has returned; the 0 below tells the
        // library that writing failed.
        self.WriteError = std::current_exception();
        return 0;
    }
}

TWavpackEncoder::TWavpackEncoder(TStream& stream) : Output(stream) {
    // The library hands this pointer back to WriteBlock, so the object must stay at its address.
    Context = WAVPACK(OpenFileOutput)(WriteBlock, this, nullptr);
    if (!Context) throw EWavpackException(L"Unable to allocate enought memory for WavPack context!");
}

TWavpackEncoder::~TWavpackEncoder() {
    if (functions.CloseFile) functions.CloseFile(Context);
}

void TWavpackEncoder::Check(int succeeded) const {
    // Tested before the result, so the stream's own exception wins over the library's text. It is
    // never cleared: after one failed write, each later checked call throws it again.
    if (WriteError) std::rethrow_exception(WriteError);
    if (!succeeded) throw EWavpackException(AnsiToString(WAVPACK(GetErrorMessage)(Context)));
}

void TWavpackEncoder::Init(uint32_t totalFrames) {
    // PackInit works from the configuration, so this has to succeed first.
    Check(WAVPACK(SetConfiguration)(Context, &Config, totalFrames));
    Check(WAVPACK(PackInit)(Context));
}

void TWavpackEncoder::AddWrapper(std::span<const uint8_t> data) {
    Check(WAVPACK(AddWrapper)(Context, const_cast<uint8_t*>(data.data()), uint32_t(data.size())));
}

void TWavpackEncoder::PackSamples(const int32_t* buffer, int frames) {
    Check(WAVPACK(PackSamples)(Context, const_cast<int32_t*>(buffer), uint32_t(frames)));
}

void TWavpackEncoder::FlushSamples() {
    // Writes out the samples still held back, so a stream error can surface here. The destructor
    // only closes and does not flush.
    Check(WAVPACK(FlushSamples)(Context));
}
