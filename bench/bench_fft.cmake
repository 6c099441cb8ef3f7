# The yardstick, when cmake/deps.sh fftw3 has built it: only ever linked into this program.
if(EXISTS ${DEPS}/install/lib/libfftw3f.a)
    target_compile_definitions(bench_fft PRIVATE HAVE_FFTW)
    target_include_directories(bench_fft SYSTEM PRIVATE ${DEPS}/install/include)
    target_link_libraries(bench_fft PRIVATE ${DEPS}/install/lib/libfftw3f.a)
endif()
