# Pictures exchanged with another program, by a script that runs a part of the test program in its middle.
add_test(NAME graphics_exchange COMMAND ${CMAKE_CURRENT_SOURCE_DIR}/graphics/picture_exchange.sh
                                        ${CMAKE_SOURCE_DIR}/cmake/wine $<TARGET_FILE:test_graphics>)
set_tests_properties(graphics_exchange PROPERTIES TIMEOUT 300)

