companion(stretching Stretching_x64)
# Plain loops over arrays: this level turns them into vector code.
target_compile_options(stretching PRIVATE -O3)
# The FFT is the signal library's, linked in: loading this library needs no other.
file(GLOB fft CONFIGURE_DEPENDS kelvara/fft*.cpp kelvara/processor.cpp)
target_sources(stretching PRIVATE ${fft})
