-- What the sea leaves on pier, quay and beach each evening: whoever walks over it picks it up.
local hero, ground, sounds = require "bay.hero", require "bay.ground", require "bay.sounds"
local bag = require "bay.bag"

local finds = {}
local lying = {}
local reach <const>, size <const> = 0.7, 0.34
local tide <const> = {
    { 1.1, -16.9, "Shell" }, { 3, -12.4, "Star" }, { 1.3, -5.2, "Shell" }, { -3.4, 1.6, "Pearl" }, { -11.5, 1.7, "Shell" }, { -18.2, 4.6, "Coin" },
    { 6.2, 2.2, "Star" }, { 13.6, 2.4, "Shell" }, { 2.2, 13.6, "Coin" }, { -7.5, 14, "Shell" }
}

function finds.init()
    RD_Utils.Init()
    local kinds = Asset.load("people/finds", ObjectTemplate):instantiate().transform
    for _, find in ipairs(tide) do
        local y = ground.below(find[1], 9, find[2], 12)
        if y and y > 0.2 then
            local thing = SceneObject(find[3]):add(DropObjRender)
            thing.transform.position = { find[1], y, find[2] }
            thing:Build(kinds:find(find[3]).sceneObject:get(DropObjRender).m_kSprite, Colour(1, 1, 1), Vector3(size, size, size))
            RD_Utils.RegisterExtraRender(thing)
            lying[#lying + 1] = { name = find[3], thing = thing, x = find[1], y = y, z = find[2] }
        end
    end
end

function finds.update()
    for i = #lying, 1, -1 do
        local find = lying[i]
        local dx, dz = find.x - hero.x, find.z - hero.z
        if dx * dx + dz * dz < reach * reach and math.abs(find.y - hero.y) < 1 then
            RD_Utils.UnRegisterExtraRender(find.thing)
            find.thing.sceneObject:destroy()
            table.remove(lying, i)
            sounds.click()
            bag.add(find.name)
        end
    end
end

return finds
