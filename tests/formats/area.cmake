target_link_libraries(test_formats PRIVATE hosting)  # for hooks into system functions

# Files exchanged with other programs, by a script that runs a part of the test program in its middle.
foreach(script exchange codec_exchange)
    add_test(NAME formats_${script} COMMAND ${CMAKE_CURRENT_SOURCE_DIR}/formats/${script}.sh ${CMAKE_SOURCE_DIR}/cmake/wine
                                           $<TARGET_FILE:test_formats>)
    set_tests_properties(formats_${script} PROPERTIES TIMEOUT 300)
endforeach()
