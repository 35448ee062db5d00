-- What stands too far off to be seen from the quay comes when she is near: from the disk, or from the content server of a game that came
-- without it. She never waits for it. What burns all night on the coast is seen from everywhere, though nothing round it has come.
local hero, turns = require "bay.hero", require "bay.turns"
local loader = UT_ResourceLoadManager.Instance

local far = {}
local near <const>, grows <const>, patience <const> = 34, 0.4, 10        -- metres, seconds, seconds until a silent server is asked again
local stores <const> = {                                -- of the lighthouse, on the grass before it
    { name = "anchor", 33.2, 34.4, 10 }, { name = "buoy", 29.4, 38.4, 20 }, { name = "buoy", 30.7, 37.7, -8, size = 0.8 },
    { name = "creel", 29.2, 36.6, 0 }, { name = "creel", 30.1, 36.3, 40 }, { name = "creel", 29.6, 36.4, 15, up = 0.62 },
    { name = "bush", 33.4, 39.2, 40 }, { name = "bush", 35.2, 38.4, 150 },
}
local lights <const> = { { -423.8, 3.8, -12 }, { -320.8, 100.2, 509.5 }, { 622, 55.4, -176 }, { 756.9, 4.5, 210.3 } }           -- cove, tower, shrine, bridge
local sinks <const> = 0.25                              -- metres into the slope, or its lower edge would be over the grass
local shades <const> = { anchor = 2.4, buoy = 2.3, creel = 2.1, bush = 2.8 }          -- metres across, and soft towards the edge
local wait, isOpen = 0, false                           -- one goes ahead, the others follow when it has come

-- Without it things would float where the sun casts no shadow: at the simplest grades, and in snow.
local function shade(store, normal)
    local spot, wide = Asset.load("effects/contact", ObjectTemplate):instantiate(store.transform).transform, shades[store.name]
    spot.localPosition, spot.localScale = { 0, (sinks + 0.03) / (store.size or 1), 0 }, { wide, wide, 1 }
    spot.forward = normal
end

local function stand(store, object)
    local x, z, turn = store[1], store[2], store[3]
    local hit = Physics.hit(Ray(Vector3(x, 12, z), Vector3(0, -1, 0)), 20, UT_Layer.MASK_GROUND)          -- not on what has come before it
    store.transform, store.age = object.transform, 0
    store.transform.position = { x, (hit and hit.point.y or 4.8) - sinks + (store.up or 0), z }
    store.transform.eulerAngles = { 0, turn, 0 }
    if hit and not store.up then shade(store, hit.normal) end
    store.transform.localScale = { 0.01, 0.01, 0.01 }
end

-- Why something didn't come is in the log. What failed is given back, or it would never be tried anew.
local function ask(store)
    local id
    store.isAsked, wait = true, isOpen and 0 or patience
    id = loader:LoadUObjectAsync(store.name .. ".prefab", function(object)
        isOpen, wait = object ~= nil, object and 0 or patience
        if object then return stand(store, object) end
        loader:UnLoadUObjectByID(id)
        store.isAsked = false
    end)
end

local all <const> = turns.new(8)
for _, store in ipairs(stores) do all:add(store) end

local function bring(store, delta)
    local dx, dz = store[1] - hero.x, store[2] - hero.z
    if not store.isAsked and wait <= 0 and dx * dx + dz * dz < near * near then ask(store) end
    if not store.age or store.age == grows then return false end
    store.age = math.min(grows, store.age + delta)
    local size = (store.size or 1) * (1 - (1 - store.age / grows) ^ 3)
    store.transform.localScale = { size, size, size }
    return true
end

function far.init()
    for _, at in ipairs(lights) do Asset.load("people/far-light", ObjectTemplate):instantiate().transform.position = at end
end

function far.update(delta)
    wait = wait - delta
    all:each(delta, bring)
end

return far
