# The program that runs plug-ins outside the host. It uses the same sources as the side that starts it.
file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/*.cpp)
add_executable(cvbridge WIN32 ${sources})
target_link_libraries(cvbridge PRIVATE hosting)
set_target_properties(cvbridge PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin/64bit)
add_dependencies(companions cvbridge)
install(TARGETS cvbridge RUNTIME DESTINATION Shared/64bit)
shared_file(64bit/cvbridge.exe)
