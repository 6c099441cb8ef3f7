#!/bin/sh
# wide_code.sh OBJDUMP OBJECT...: fails when an object has code that the linker may use for other files, too. It keeps
# one copy of an inline function or a template for all of them: an older processor could get the one with AVX2.
objdump=$1
shift
for object; do
    headers=$("$objdump" -h "$object") || exit 1
    if echo "$headers" | grep "CODE, LINK_ONCE"; then
        echo "in $object"
        exit 1
    fi
done
