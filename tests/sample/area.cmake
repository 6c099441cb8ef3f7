# Samples that are left in their files come from there.
target_link_libraries(test_sample PRIVATE formats)
