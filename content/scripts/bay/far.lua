-- What stands too far off to be seen from the quay comes when she is near: from the disk, or from the content server of a game that came
-- without it. She never waits for it. Lights that burn all night on the coast are there from the start.
local hero, turns, distance = require "bay.hero", require "bay.turns", require "bay.distance"
local loader = UT_ResourceLoadManager.Instance

local far = {}
local comesWithin <const> = 34                          -- metres
local secondsToGrow <const> = 0.4
local secondsToAskAgain <const> = 10                    -- until the next store is asked for, while the server is silent
-- Stores of the lighthouse, on the grass before it. "Turn" in degrees; "up": metres, on top of others.
local stores <const> = {
    { name = "anchor", x = 33.2, z = 34.4, turn = 10 },
    { name = "buoy", x = 29.4, z = 38.4, turn = 20 },
    { name = "buoy", x = 30.7, z = 37.7, turn = -8, size = 0.8 },
    { name = "creel", x = 29.2, z = 36.6, turn = 0 },
    { name = "creel", x = 30.1, z = 36.3, turn = 40 },
    { name = "creel", x = 29.2, z = 36.6, turn = 15, up = 0.62 },
    { name = "bush", x = 33.4, z = 39.2, turn = 40 },
    { name = "bush", x = 35.2, z = 38.4, turn = 150 },
}
local lights <const> = {                                -- their places
    { -423.8, 3.8, -12 },                               -- at the cove
    { -320.8, 100.2, 509.5 },                           -- at the tower
    { 622, 55.4, -176 },                                -- at the shrine
    { 756.9, 4.5, 210.3 },                              -- at the bridge
}
local metresSunk <const> = 0.25                         -- into the slope, or the lower edge would be over the grass
local shades <const> = { anchor = 2.4, buoy = 2.3, creel = 2.1, bush = 2.8 }          -- metres across, and soft towards the edge
local untilAsked = 0                                    -- seconds until the next store may be asked for
local doesAnswer = false                                -- whether the last answer brought a store: then the others are asked for without a pause

-- Without a shade things would float where the sun casts no shadow: at the simplest grades, and in snow.
local function shade(store, normal)
    local spot = Asset.load("effects/contact", ObjectTemplate):instantiate(store.transform).transform
    local wide = shades[store.name]
    local overGround = 0.03                             -- metres
    spot.localPosition = { 0, (metresSunk + overGround) / (store.size or 1), 0 }
    spot.localScale = { wide, wide, 1 }
    spot.forward = normal
end

local function stand(store, object)
    local hit = Physics.hit(Ray(Vector3(store.x, 12, store.z), Vector3(0, -1, 0)), 20, UT_Layer.MASK_GROUND)          -- not on other stores
    local groundHeight = hit and hit.point.y or 4.8     -- about as high as the grass before the lighthouse
    store.transform = object.transform
    store.age = 0                                       -- seconds since it came
    store.transform.position = { store.x, groundHeight - metresSunk + (store.up or 0), store.z }
    store.transform.eulerAngles = { 0, store.turn, 0 }
    if hit and not store.up then shade(store, hit.normal) end
    store.transform.localScale = { 0.01, 0.01, 0.01 }
end

-- Why a store didn't come is in the log. A request that failed is given back, or the loader would never try it anew.
local function ask(store)
    local id
    store.isAsked = true
    untilAsked = doesAnswer and 0 or secondsToAskAgain
    id = loader:LoadUObjectAsync(store.name .. ".prefab", function(object)
        doesAnswer = object ~= nil
        untilAsked = doesAnswer and 0 or secondsToAskAgain
        if object then return stand(store, object) end
        loader:UnLoadUObjectByID(id)
        store.isAsked = false
    end)
end

local all <const> = turns.new(8)                        -- they take turns, over eight frames
for _, store in ipairs(stores) do all:add(store) end

-- Asks for a store when she is near, and lets it grow when it has come. Gives whether it still grows.
local function bring(store, delta)
    if not store.isAsked and untilAsked <= 0 and distance.isWithin(store, hero, comesWithin) then ask(store) end
    if not store.age or store.age == secondsToGrow then return false end
    store.age = math.min(secondsToGrow, store.age + delta)
    local grown = 1 - (1 - store.age / secondsToGrow) ^ 3               -- from 0 to 1, fast at first
    local size = (store.size or 1) * grown
    store.transform.localScale = { size, size, size }
    return true
end

function far.init()
    for _, at in ipairs(lights) do Asset.load("people/far-light", ObjectTemplate):instantiate().transform.position = at end
end

function far.update(delta)
    untilAsked = untilAsked - delta
    all:each(delta, bring)
end

return far
