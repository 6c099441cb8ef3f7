// Part of every DLL that we build: the memory that the compiler's runtime library keeps for exceptions goes with it.
// Otherwise each time that a host loads and unloads one would cost 70 KB.
namespace __gnu_cxx {
[[gnu::weak]] void __freeres();  // in those that know exceptions
}

[[gnu::destructor]] static void FreeRuntimeMemory() {
    if (__gnu_cxx::__freeres) __gnu_cxx::__freeres();
}
