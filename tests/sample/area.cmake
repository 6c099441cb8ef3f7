# Files exchanged with other programs, by a script that runs a part of the test program in its middle.
foreach(script exchange codec_exchange)
    add_test(NAME sample_${script} COMMAND ${CMAKE_CURRENT_SOURCE_DIR}/sample/${script}.sh ${CMAKE_SOURCE_DIR}/cmake/wine
                                           $<TARGET_FILE:test_sample>)
    set_tests_properties(sample_${script} PROPERTIES TIMEOUT 300)
endforeach()
