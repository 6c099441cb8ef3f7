target_include_directories(bench_resample SYSTEM PRIVATE ${DEPS}/install/include)
target_link_libraries(bench_resample PRIVATE ${DEPS}/install/lib/libsoxr.a)
