target_include_directories(bench_fft SYSTEM PRIVATE ${DEPS}/install/include)
target_link_libraries(bench_fft PRIVATE ${DEPS}/install/lib/libfftw3f.a)
