companion(glintory Glintory_x64)
# Opening a plug-in module runs its code.
target_sources(glintory PRIVATE ${CMAKE_SOURCE_DIR}/src/core/GuardedCall.cpp)
target_include_directories(glintory SYSTEM PRIVATE ${DEPS}/install/include/freetype2)
target_link_libraries(glintory PRIVATE ${DEPS}/install/lib/libfreetype.a)
install(FILES ${DEPS}/freetype/docs/FTL.TXT DESTINATION Shared/Licences RENAME FreeType.txt)

# The font files lie in "Artwork\Fonts" beside the library, in the build folder as when installed.
set(truetype /usr/share/fonts/truetype)
set(fonts ${truetype}/open-sans/OpenSans-Regular.ttf ${truetype}/open-sans/OpenSans-CondLight.ttf
    ${truetype}/dejavu/DejaVuSansMono.ttf)
file(COPY ${fonts} DESTINATION ${CMAKE_BINARY_DIR}/bin/Artwork/Fonts)
install(FILES ${fonts} DESTINATION Shared/Artwork/Fonts)
list(TRANSFORM fonts REPLACE ".*/" Artwork/Fonts/)
shared_file(${fonts})
install(FILES /usr/share/doc/fonts-open-sans/copyright DESTINATION Shared/Licences RENAME "Open Sans.txt")
install(FILES /usr/share/common-licenses/Apache-2.0 DESTINATION Shared/Licences RENAME "Apache License 2.0.txt")
install(FILES /usr/share/doc/fonts-dejavu-core/copyright DESTINATION Shared/Licences RENAME "DejaVu fonts.txt")
