companion(kelvara Kelvara_x64)
# Plain loops over arrays: -O3 turns them into vector code, when no branch for errno or a trap is in the way. Neither
# changes a result.
target_compile_options(kelvara PRIVATE -O3 -fno-math-errno -fno-trapping-math)
