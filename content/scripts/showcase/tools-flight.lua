-- The town stands in the middle of all places, and has the sun, the sky and the camera for them. Where the gull has been a column stands on each place:
-- the longer frames took there, the higher it is.
local Panel, ui = require "showcase.panel", require "bay.ui"

Scene.load("town", SceneMode.add)

local flight, target = Scene.findObject("Flight", true), Scene.findObject("Target", true).transform
local side <const>, highest <const> = 8, 14             -- metres between places, and of a column
local quick <const>, slow <const> = Colour(0.25, 0.75, 0.7), Colour(0.6, 0.16, 0.52)
local enough <const> = 6                                -- frames, before a place counts
local panel = Panel("Where it was slow")
panel:key("as quick as most", quick)
panel:key("slowest", slow)
panel:move(32, 104)                                     -- below the field for names
local places, time, last, marked, told = {}, 0, os.clock(), false, 0
local column, paint = Asset.load("showcase/column", Mesh), Asset.load("materials/painted", Material)
local columns, gull = SceneObject("Columns").transform, Asset.load("town/gull", ObjectTemplate):instantiate().transform
local sign = ui.sign(ui.canvas("Signs", 1).transform, 34, 600)
gull.localScale = { 7, 7, 7 }
local before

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
            if place.column then place.column.sceneObject:destroy() end
            places[name] = nil
        end
    end
end

-- On whatever stands there.
local function make(place)
    local x, z = (place.x + 0.5) * side, (place.z + 0.5) * side
    local hit = Physics.hit(Ray(Vector3(x, 300, z), Vector3(0, -1, 0)), 400)
    local made = SceneObject("Column", columns):add(MeshRenderer)
    made.mesh, made.materials, made.transform.position = column, { paint }, { x, math.max(hit and hit.point.y or 0, 0), z }
    return made
end

local function draw(middle)
    local worst, most = nil, 1.5
    for _, place in pairs(places) do
        place.times = place.frames >= enough and place.cost / place.frames / middle
        if place.times and place.times > most then worst, most = place, place.times end
    end
    for _, place in pairs(places) do
        if place.times then
            place.column = place.column or make(place)
            local part = math.max(0, (place.times - 1) / (most - 1))
            place.column.transform.localScale = { 1, 0.6 + highest * part, 1 }
            place.column.values:setColour("_Color", Colour.lerp(quick, slow, part))
        end
    end
    sign.set(worst and ("%.1f times as slow"):format(most) or "")
    sign.column = worst and worst.column.transform
end

function Update()
    if not flight.active then last = os.clock(); return end
    time = time + Time.delta
    local mark = not marked and target:find "Target"
    if mark then mark.sceneObject.active, marked = false, true end      -- the gull says where it is
    target.localEulerAngles = { 42, 14, 0 }             -- from the side one sees how high they are
    if time < 5 then                                    -- before the first flight it looks round
        local angle = time * 1.25
        target.position = { 26 * math.sin(angle), 0, 16 + 12 * math.sin(angle * 2) }
    end
    if time < 0.3 then last = os.clock(); return end    -- the town has just come
    local at = target.position
    if before and (at - before):length() > 0.01 then gull.forward = at - before end
    gull.position, before = { at.x, 17, at.z }, at
    if sign.column then sign.stand(sign.column.position.x, sign.column.position.y + sign.column.localScale.y + 1.5, sign.column.position.z) end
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
    sign.column = nil
    local middle = usual()
    if middle then draw(middle) end
end
