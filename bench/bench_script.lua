-- The loops of bench_script.cpp. The text goes first: behind the large array its collector would have to work more.
local function report(name, count, start)
    local seconds = os.clock() - start
    print(string.format("%-20s %6.3f s  %6.1f million loops/s", name, seconds, count / seconds / 1e6))
end
local start = os.clock()
local s = ""
for i = 1, 1000000 do
    s = s .. i
    if #s > 1000 then s = "" end
end
report("text, Lua", 1e6, start)
local a = {}
for i = 1, 10000000 do a[i] = 1.0 end
start = os.clock()
for i = 1, 10000000 do a[i] = a[i] * 0.5 end
report("array, Lua", 1e7, start)
