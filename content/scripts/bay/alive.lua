-- What is never still in the town: smoke over the roofs, fires on the quay and by the watchtower, spray at its wall, fireflies by the stream, a boat in the bay.
-- All are effects by name; when there are too many for the machine, those that matter least go first.
-- And what mirrors: the floor before the tea house, and the quay when it is wet.
local day, quality, distance = require "bay.day", require "bay.quality", require "bay.distance"

local alive = {}
-- Which effects machines get: simpler ones, and all.
local low <const> = 1
local high <const> = 3
-- Houses, and where their chimneys end.
local hearths <const> = {
    { house = "House 1", top = { 1.8, 8.1, 0.7 } },
    { house = "House 3", top = { -1.2, 6.4, 1.4 } },
    { house = "House 5", top = { 1.8, 8.1, 0.7 } },
    { house = "House 7", top = { 1.8, 8.1, 0.7 } },
    { house = "House 8", top = { -1.2, 6.4, 1.4 } },
}
local quay <const> = { { -11, 0.1, 0.7 }, { -4.5, 0.1, 0.7 }, { 6.5, 0.1, 0.7 }, { 12, 0.1, 0.7 }, { 19, 0.2, -2 } }           -- where waves reach it
local boat
local isOpen = false
local lasting = {}                                      -- numbers of the effects that stay until the end
local teaFloor, wetQuay                                 -- what mirrors
local mirrorsFrom <const> = { x = 9.4, z = 6.4 }        -- near which the first one does
-- What comes and goes with the hour: mist lies on the quay in the morning, and whenever the air is thick; fireflies glow when lamps do.
local passing <const> = {
    { effect = "ground-mist.prefab", places = { { 2, 0.05, 3.5 } }, isDue = function()
        local isMorning = day.hour > 4.5 and day.hour < 7.5 and day.weather == "clear"
        return quality.number() >= 3 and (isMorning or day.weather == "mist")
    end },
    { effect = "fireflies.prefab", places = { { 17.5, 6.2, 21 }, { 21, 6.6, 29 } }, isDue = function() return day.lamps > 0.7 end },
}

-- Weak machines get simpler ones.
local function level() return quality.number() <= 2 and low or high end

local function put(gfx, x, y, z, turn)
    gfx.transform.position = { x, y, z }
    gfx.transform.eulerAngles = { 0, turn or 0, 0 }
end

local function bring(name, x, y, z)
    return RD_Utils.AllocGfx(name, function(gfx)
        if gfx then put(gfx, x, y, z) end
    end, level())
end

local function stay(...) lasting[#lasting + 1] = bring(...) end

function alive.init()
    isOpen = true
    RD_GfxLodManager.Instance:Start()
    for _, hearth in ipairs(hearths) do
        local house = Scene.findObject(hearth.house)
        if house then
            local top = house.transform:toWorld(hearth.top)
            stay("chimney.prefab", top.x, top.y, top.z)
        end
    end
    local fire = Scene.findObject("Brazier").transform.position
    stay("cookfire.prefab", fire.x, fire.y + 0.42, fire.z)
    stay("cookfire.prefab", -324.1, 87.4, 497.5)        -- by the watchtower
    local kettle = Scene.findObject("Tea house").transform:toWorld { 2.6, 1.55, -1.6 }
    stay("steam.prefab", kettle.x, kettle.y, kettle.z)
    teaFloor = Scene.findObject("Terrace").transform:find("Floor mirror").sceneObject
    wetQuay = Scene.findObject("Town mirrors").transform:find("Quay").sceneObject
    boat = Scene.findObject("Out for the evening").transform
    lasting[#lasting + 1] = RD_Utils.AllocGfx("wake.prefab", function(gfx)
        if not gfx then return end
        gfx:SetParent(boat, false)
        gfx:ResetTransform()
    end, level())
end

-- One that ends by itself.
function alive.once(name, x, y, z, turn)
    RD_Utils.AllocGfx(name, function(gfx)
        if not gfx then return end
        put(gfx, x, y, z, turn)
        RD_GfxManager.Instance:RegisterGfx(gfx, true, 0, 1)
    end, level())
end

-- A mirror draws the world once more: only near it, and for machines that can.
local function reflect()
    local eye = Camera.main.transform.position
    local isRich = quality.number() >= 3
    local isOnQuay = math.abs(eye.x) < 30 and eye.z > -22 and eye.z < 14
    teaFloor.active = isRich and eye.y > 2.1 and distance.isWithin(eye, mirrorsFrom, 15)
    wetQuay.active = isRich and isOnQuay and (day.wet or 0) > 0.15
end

local function leave(passer)
    for _, handle in ipairs(passer.handles or {}) do RD_Utils.DeallocGfxHandle(handle) end
    passer.handles = nil
end

local function comeAndGo()
    for _, passer in ipairs(passing) do
        local isDue = passer.isDue()
        if passer.handles and not isDue then
            leave(passer)
        elseif isDue and not passer.handles then
            passer.handles = {}
            for number, at in ipairs(passer.places) do passer.handles[number] = bring(passer.effect, at[1], at[2], at[3]) end
        end
    end
end

local framesBetweenLooks <const> = 8                    -- in so many it is found out once what mirrors, and what comes and goes
local frame = 0
local untilSpray = 0                                    -- seconds

-- The boat goes round the bay, well away from the pier, and between the town and the raft of "bay.roles".
function alive.update(delta)
    if not isOpen then return end
    local time = Time.game
    local angle = time * 0.045
    boat.position = { 4 + 34 * math.sin(angle), 0, -45 + 13 * math.cos(angle) }
    boat.eulerAngles = { 0, math.deg(math.atan(34 * math.cos(angle), -13 * math.sin(angle))), 3 * math.sin(time * 0.9) }
    frame = frame + 1
    if frame % framesBetweenLooks == 1 then
        reflect()
        comeAndGo()
    end
    untilSpray = untilSpray - delta
    if untilSpray > 0 then return end
    untilSpray = 0.6 + 1.6 * math.random()
    local place = quay[math.random(#quay)]
    alive.once("spray.prefab", place[1] + 3 * math.random() - 1.5, place[2], place[3], 180)
end

function alive.close()
    isOpen = false
    for _, handle in ipairs(lasting) do RD_Utils.DeallocGfxHandle(handle) end
    for _, passer in ipairs(passing) do leave(passer) end
    lasting = {}
end

return alive
