-- What is never still in the town: smoke over the roofs, fires on the quay and by the watchtower, spray at the quay wall, fireflies by the stream, a boat
-- in the bay. All but the boat are effects, which have names; when there are too many for the machine, those that matter least go first.
-- And what mirrors the world: the floor before the tea house, and the quay when it is wet.
local day, quality, distance = require "bay.day", require "bay.quality", require "bay.distance"

local alive = {}
-- How detailed effects are, as the engine counts it:
local simple <const> = 1
local full <const> = 3
local richQuality <const> = 3                           -- "quality.number()" from which on effects are full, and there are mist and mirrors
-- Houses, and where their chimneys end.
local hearths <const> = {
    { house = "House 1", top = { 1.8, 8.1, 0.7 } },
    { house = "House 3", top = { -1.2, 6.4, 1.4 } },
    { house = "House 5", top = { 1.8, 8.1, 0.7 } },
    { house = "House 7", top = { 1.8, 8.1, 0.7 } },
    { house = "House 8", top = { -1.2, 6.4, 1.4 } },
}
-- Where waves hit the wall of the quay:
local splashedPlaces <const> = { { -11, 0.1, 0.7 }, { -4.5, 0.1, 0.7 }, { 6.5, 0.1, 0.7 }, { 12, 0.1, 0.7 }, { 19, 0.2, -2 } }
local boat
local isOpen = false                                    -- from "alive.init" to "alive.close"
local lasting = {}                                      -- the handles of the effects that stay until the end
local teaFloor                                          -- the object that mirrors on the floor before the tea house,
local wetQuay                                           -- and the one on the quay
local middleOfTeaFloor <const> = { x = 9.4, y = 2.1, z = 6.4 }
-- Effects that come and go with the hour: mist lies on the quay in the morning, and in misty weather; fireflies glow when lamps do.
-- While an effect is there, it also has "handles".
local passing <const> = {
    { effect = "ground-mist.prefab", places = { { 2, 0.05, 3.5 } }, isDue = function()
        local isMorning = day.hour > 4.5 and day.hour < 7.5 and day.weather == "clear"
        return quality.number() >= richQuality and (isMorning or day.weather == "mist")
    end },
    { effect = "fireflies.prefab", places = { { 17.5, 6.2, 21 }, { 21, 6.6, 29 } }, isDue = function() return day.lamps > 0.7 end },
}

local function detail() return quality.number() < richQuality and simple or full end

-- Turn: where it faces, in degrees.
local function place(gfx, x, y, z, turn)
    gfx.transform.position = { x, y, z }
    gfx.transform.eulerAngles = { 0, turn or 0, 0 }
end

-- Begins an effect at a place. Returns its handle, by which it is ended.
local function begin(name, x, y, z)
    return RD_Utils.AllocGfx(name, function(gfx)
        if gfx then place(gfx, x, y, z) end
    end, detail())
end

local function beginLasting(name, x, y, z) lasting[#lasting + 1] = begin(name, x, y, z) end

function alive.init()
    isOpen = true
    RD_GfxLodManager.Instance:Start()
    for _, hearth in ipairs(hearths) do
        local house = Scene.findObject(hearth.house)
        if house then
            local top = house.transform:toWorld(hearth.top)
            beginLasting("chimney.prefab", top.x, top.y, top.z)
        end
    end
    local fire = Scene.findObject("Brazier").transform.position
    beginLasting("cookfire.prefab", fire.x, fire.y + 0.42, fire.z)
    beginLasting("cookfire.prefab", -324.1, 87.4, 497.5)                -- by the watchtower
    local kettle = Scene.findObject("Tea house").transform:toWorld { 2.6, 1.55, -1.6 }
    beginLasting("steam.prefab", kettle.x, kettle.y, kettle.z)
    teaFloor = Scene.findObject("Terrace").transform:find("Floor mirror").sceneObject
    wetQuay = Scene.findObject("Town mirrors").transform:find("Quay").sceneObject
    boat = Scene.findObject("Out for the evening").transform
    lasting[#lasting + 1] = RD_Utils.AllocGfx("wake.prefab", function(gfx)
        if not gfx then return end
        gfx:SetParent(boat, false)
        gfx:ResetTransform()
    end, detail())
end

-- An effect that ends by itself.
function alive.once(name, x, y, z, turn)
    RD_Utils.AllocGfx(name, function(gfx)
        if not gfx then return end
        place(gfx, x, y, z, turn)
        RD_GfxManager.Instance:RegisterGfx(gfx, true, 0, 1)             -- it ends after its own length, at its own speed
    end, detail())
end

-- A mirror draws the world once more: only while the camera is near it, and for machines that are fast enough.
local function updateMirrors()
    local lens = Camera.main.transform.position
    local isRich = quality.number() >= richQuality
    local isOnQuay = math.abs(lens.x) < 30 and lens.z > -22 and lens.z < 14
    teaFloor.active = isRich and lens.y > middleOfTeaFloor.y and distance.isWithin(lens, middleOfTeaFloor, 15)
    wetQuay.active = isRich and isOnQuay and (day.wet or 0) > 0.15
end

local function endPassing(passer)
    if not passer.handles then return end
    for _, handle in ipairs(passer.handles) do RD_Utils.DeallocGfxHandle(handle) end
    passer.handles = nil
end

local function beginPassing(passer)
    if passer.handles then return end
    passer.handles = {}
    for number, spot in ipairs(passer.places) do passer.handles[number] = begin(passer.effect, spot[1], spot[2], spot[3]) end
end

local function updatePassing()
    for _, passer in ipairs(passing) do
        if passer.isDue() then beginPassing(passer) else endPassing(passer) end
    end
end

-- The boat goes round the bay on an ellipse, well away from the pier, and between the town and the raft of "bay.roles". In metres:
local middleX <const> = 4
local middleZ <const> = -45
local halfLength <const> = 34                           -- along x
local halfWidth <const> = 13                            -- along z

local function moveBoat()
    local time = Time.game
    local angle = time * 0.045                          -- how far round it is, in radians
    boat.position = { middleX + halfLength * math.sin(angle), 0, middleZ + halfWidth * math.cos(angle) }
    local ahead = math.deg(math.atan(halfLength * math.cos(angle), -halfWidth * math.sin(angle)))
    boat.eulerAngles = { 0, ahead, 3 * math.sin(time * 0.9) }           -- it rolls by 3 degrees
end

local framesBetweenUpdates <const> = 8                  -- of mirrors and of effects that come and go
local frame = 0
local untilSpray = 0                                    -- seconds

function alive.update(delta)
    if not isOpen then return end
    moveBoat()
    frame = frame + 1
    if frame % framesBetweenUpdates == 1 then
        updateMirrors()
        updatePassing()
    end
    untilSpray = untilSpray - delta
    if untilSpray > 0 then return end
    untilSpray = 0.6 + 1.6 * math.random()
    local spot = splashedPlaces[math.random(#splashedPlaces)]
    alive.once("spray.prefab", spot[1] + 3 * math.random() - 1.5, spot[2], spot[3], 180)                -- up to 1.5 metres beside it
end

function alive.close()
    isOpen = false
    for _, handle in ipairs(lasting) do RD_Utils.DeallocGfxHandle(handle) end
    for _, passer in ipairs(passing) do endPassing(passer) end
    lasting = {}
end

return alive
