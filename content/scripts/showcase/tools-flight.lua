-- The town stands in the middle of all places, and has the sun, the sky and the camera for them. A small map shows how long frames took at each place.
local Panel = require "showcase.panel"

Scene.load("town", SceneMode.add)

local flight, target = Scene.findObject("Flight", true), Scene.findObject("Target", true).transform
local side <const>, across <const>, size <const> = 20, 11, 23        -- metres of a square, squares of the map, units of one
local half <const> = across // 2
local enough <const> = 8                                -- frames, before a place counts: the first ones load it
local panel = Panel("Where it was slow")
panel:key("as quick as most", Colour(0.25, 0.7, 0.66))
panel:key("twice as slow, or more", Colour(1, 0.4, 0.26))
panel:move(32, 104)                                     -- below the field for names
local squares, places, time, last, marked, told = {}, {}, 0, os.clock(), false, 0

for number = 0, across * across - 1 do
    local square = SceneObject("Square", panel.ground.transform):add(Image)
    square.rect:setAnchors({ 0, 1 }, { 0, 1 })
    square.rect.pivot, square.rect.size = { 0, 1 }, { size - 2, size - 2 }
    square.rect.anchoredPosition = { 27 + number % across * size, -panel.height - 8 - number // across * size }
    squares[number] = square
end
panel.ground.rect.size = { 308, panel.height + across * size + 28 }

-- What a frame costs at most places. Others are compared with it: seconds would say more of the machine.
local function usual()
    local all = {}
    for _, place in pairs(places) do if place.frames >= enough then all[#all + 1] = place.least end end
    table.sort(all)
    return all[(#all + 1) // 2]
end

-- Far is above, and the target is in the middle.
local function draw(x, z, middle)
    for number, square in pairs(squares) do
        local place = places[(x + number % across - half) .. " " .. (z + half - number // across)]
        local part = place and place.frames >= enough and math.max(0, math.min(1, place.least / middle - 1))
        square.colour = part and Colour(0.25 + 0.75 * part, 0.7 - 0.3 * part, 0.66 - 0.4 * part) or "#2A3349"
    end
end

function Update()
    if not flight.active then last = os.clock(); return end
    time = time + Time.delta
    local mark = not marked and target:find "Target"
    if mark then mark.sceneObject.active, marked = false, true end      -- the map says where it is
    if time < 5 then                                    -- before the first flight it looks round
        local angle = time * 1.25
        target.position = { 46 * math.sin(angle), 0, 10 + 34 * math.sin(angle * 2) }
    end
    if time < 0.3 then last = os.clock(); return end    -- the town has just come
    local x, z = target.position.x // side, target.position.z // side
    local name = x .. " " .. z
    local place = places[name] or { frames = 0, least = math.huge }
    local now = os.clock()                              -- of all processors: what a frame costs, whatever else runs
    places[name], place.frames, place.least, last = place, place.frames + 1, math.min(place.least, now - last), now     -- the least: others also load
    if time < told then return end                      -- nobody reads faster
    told = time + 0.25
    local middle = usual()
    if middle then draw(x, z, middle) end
end
