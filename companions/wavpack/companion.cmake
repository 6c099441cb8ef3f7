companion(wavpack WavpackDLL_x64)
target_include_directories(wavpack SYSTEM PUBLIC ${DEPS}/install/include)
target_link_libraries(wavpack PRIVATE -Wl,--whole-archive ${DEPS}/install/lib/libwavpack.a -Wl,--no-whole-archive)
install(FILES ${DEPS}/wavpack/COPYING DESTINATION Shared/Licences RENAME libwavpack.txt)
