-- The festival of lights: two thousand paper lanterns rise from a boat and wind up into the evening.
local Panel = require "showcase.panel"

local count <const>, seconds <const> = 2000, 50
local move, turn = SetTransformPositionNOGC, SetTransformEulerAnglesNOGC
local sin, cos, pi, random = math.sin, math.cos, math.pi, math.random

-- One lantern lies hidden in the scene; the others are copies of it.
local lanterns, first = {}, Scene.findObject("Lantern", true)
for i = 1, count do
    local lantern = first:copy()
    local size = 0.22 + random() * 0.3
    lantern.transform.localScale = { size, size, size }
    lantern.active = true
    lanterns[i] = { transform = lantern.transform, delay = i / count * seconds, side = random() * 2 - 1, far = random() * 2 - 1, turn = random(360) }
end

-- The boat is an object of the scene that has a class of ours.
local boat = Scene.find(LA_LuaComponent):InitLua(true)

-- Its place comes in a table that the program writes into, so asking for it makes no garbage.
local place, access = { 0, 0, 0 }, LuaArrAccessAPI.CreateLuaShareAccess()
lua_safe_pin_bind(place, access)
SetTRSCShareValue(access)

local panel = Panel("Festival of lights", "lanterns", "script", "memory")
panel:link("Start the scripts anew (R)", Restart)
panel:link("Make a mistake", function() return nobody.home end)

-- What takes the memory: the program looks between two frames and gives names and sizes.
local heap
panel:link("Heap report", function()
    HeapReport(function(names, sizes)
        if heap then heap:close() end
        heap = Panel("Heap report", table.unpack(names))
        heap:move(372, 32)
        heap:show(table.unpack(sizes))
    end)
end)

local time, cost = 0, 0

function Update(dt)
    local begin = os.clock()
    time = time + dt
    boat:update(time)
    GetTransformPositionNOGC(boat.transform)
    local x, z = place[1], place[3]

    for i = 1, count do
        local l = lanterns[i]
        local up = (time + l.delay) / seconds % 1           -- 0 at the boat, 1 where it goes out
        local angle, wide = up * 3.4 * pi + l.side * (0.5 + up), up * (17 + l.far * 9) + l.far * 0.5
        move(l.transform, x + cos(angle) * wide, 1 + up ^ 0.8 * (17 + l.side * 5), z + sin(angle) * wide + up * 14)
        turn(l.transform, 6 * sin(time + i), l.turn, 6 * cos(time * 0.8 + i))
    end
    cost = cost + (os.clock() - begin - cost) * 0.05
    panel:show(count, ("%.2f ms"):format(cost * 1000), ("%.1f MB"):format(collectgarbage("count") / 1024))
end
