-- What stands too far off to be seen from the quay comes when she is near: from the disk, or from the content server of a game that came
-- without it. She never waits for it.
local hero, ground = require "bay.hero", require "bay.ground"

local far = {}
local near <const>, grows <const> = 34, 0.4             -- metres, seconds
local stores <const> = {                                -- of the lighthouse, on the grass before it
    { name = "crate", 29.4, 38.4, 20 }, { name = "crate", 30.4, 37.6, -8 }, { name = "barrel", 29.2, 37.1, 0 }, { name = "barrel", 30.9, 38.9, 0 },
    { name = "bush", 27.6, 36.8, 40 }, { name = "bush", 32.2, 36.6, 150 }, { name = "rock", 28.8, 34.4, 70, size = 0.4 },
}

local function stand(store, object)
    if not object then return end                       -- why it didn't come is in the log
    local x, z, turn = store[1], store[2], store[3]
    store.transform, store.age = object.transform, 0
    store.transform.position = { x, ground.below(x, 12, z, 20) or 4.8, z }
    store.transform.eulerAngles = { 0, turn, 0 }
    store.transform.localScale = { 0.01, 0.01, 0.01 }
end

function far.update(delta)
    for _, store in ipairs(stores) do
        local dx, dz = store[1] - hero.x, store[2] - hero.z
        if not store.isAsked and dx * dx + dz * dz < near * near then
            store.isAsked = true
            UT_ResourceLoadManager.Instance:LoadUObjectAsync(store.name .. ".prefab", function(object) stand(store, object) end)
        end
        if store.age and store.age < grows then
            store.age = math.min(grows, store.age + delta)
            local size = (store.size or 1) * (1 - (1 - store.age / grows) ^ 3)
            store.transform.localScale = { size, size, size }
        end
    end
end

return far
