-- The town stands in the middle of all places, and has the sun, the sky and the camera for them. Squares over each place tell how long frames took there.
local Panel = require "showcase.panel"

Scene.load("town", SceneMode.add)

local flight, target = Scene.findObject("Flight", true), Scene.findObject("Target", true).transform
local side <const>, height <const> = 8, 3               -- metres of a square, and how high it lies
local enough <const> = 6                                -- frames, before a place counts
local panel = Panel("Where it was slow")
panel:key("as quick as most", Colour(0.25, 0.7, 0.66))
panel:key("twice as slow, or more", Colour(1, 0.4, 0.26))
panel:move(32, 104)                                     -- below the field for names
local places, time, last, marked, told = {}, 0, os.clock(), false, 0
local patch, heat = Asset.load("showcase/patch", Mesh), Asset.load("showcase/heat", Material)
local squares = SceneObject("Squares").transform

-- What a frame costs at most places. Others are compared with it: seconds would say more of the machine.
local function usual()
    local all = {}
    for _, place in pairs(places) do if place.frames >= enough then all[#all + 1] = place.cost / place.frames end end
    table.sort(all)
    return all[(#all + 1) // 2]
end

-- Only what can be in the picture is kept.
local function forget(x, z)
    for name, place in pairs(places) do
        if math.abs(place.x - x) > 10 or math.abs(place.z - z) > 10 then
            if place.square then place.square.sceneObject:destroy() end
            places[name] = nil
        end
    end
end

local function draw(middle)
    for _, place in pairs(places) do
        if place.frames >= enough then
            if not place.square then
                place.square = SceneObject("Square", squares):add(MeshRenderer)
                place.square.mesh, place.square.materials = patch, { heat }
                place.square.transform.position = { (place.x + 0.5) * side, height, (place.z + 0.5) * side }
                place.square.transform.localScale = { side - 0.4, 1, side - 0.4 }
            end
            local part = math.max(0, math.min(1, place.cost / place.frames / middle - 1))
            place.square.values:setColour("_Color", Colour(0.25 + 0.75 * part, 0.7 - 0.3 * part, 0.66 - 0.4 * part, 0.18 + 0.4 * part))
        end
    end
end

function Update()
    if not flight.active then last = os.clock(); return end
    time = time + Time.delta
    local mark = not marked and target:find "Target"
    if mark then mark.sceneObject.active, marked = false, true end      -- the squares say where it is
    if time < 5 then                                    -- before the first flight it looks round
        local angle = time * 1.25
        target.position = { 26 * math.sin(angle), 0, 16 + 12 * math.sin(angle * 2) }
    end
    if time < 0.3 then last = os.clock(); return end    -- the town has just come
    local x, z = target.position.x // side, target.position.z // side
    local now = os.clock()                              -- of all processors: what a frame costs, whatever else runs
    for px = x - 1, x + 1 do for pz = z - 1, z + 1 do   -- all that is near was in the picture
        local name = px .. " " .. pz
        local place = places[name] or { x = px, z = pz, frames = 0, cost = 0 }
        places[name], place.frames, place.cost = place, place.frames + 1, place.cost + now - last
    end end
    last = now
    if time < told then return end                      -- nobody reads faster
    told = time + 0.25
    forget(x, z)
    local middle = usual()
    if middle then draw(middle) end
end
