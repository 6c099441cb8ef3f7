# Mapped samples come from files.
target_link_libraries(test_sample PRIVATE formats)
