companion(sorrelby Sorrelby_x64)
# Plain loops over arrays, also sums: these turn them into vector code.
target_compile_options(sorrelby PRIVATE -O3 -fno-math-errno -fno-trapping-math -fno-signed-zeros -fassociative-math)
# The FFT is the signal library's, linked in: loading this library needs no other.
file(GLOB fft CONFIGURE_DEPENDS kelvara/fft*.cpp kelvara/processor.cpp)
target_sources(sorrelby PRIVATE ${fft} stretching/RealFFT.cpp)
