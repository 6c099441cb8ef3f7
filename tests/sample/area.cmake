add_test(NAME sample_interop COMMAND ${CMAKE_CURRENT_SOURCE_DIR}/sample/interop.sh ${CMAKE_SOURCE_DIR}/cmake/wine
                                     $<TARGET_FILE:test_sample>)
set_tests_properties(sample_interop PROPERTIES TIMEOUT 300)
