-- What can be used out in the town and on the coast: the stalls of "ui/shop.txt", the almanac on its crate, the drawers at the lighthouse, and doors to knock at.
local things, signs, ways, finds = require "bay.things", require "bay.signs", require "bay.ways", require "bay.finds"
local sight, shop, almanac, bag = require "bay.sight", require "bay.shop", require "bay.almanac", require "bay.bag"
local account, words, sounds = require "bay.account", require "bay.words", require "bay.sounds"

local stalls = {}

-- Whoever stands at this place can open a window by the key for using things. Says: what the hint names it, a key of "bay.words".
local function addThing(place, says, open)
    local thing = { place = place, height = 1.2, reach = 1.9, says = function() return says end, use = open }
    things.add(thing)
    return thing
end

-- Hangs a sign over such a thing. A click on the sign leads her there, and opens the window.
local function hangSign(thing, key, picture, plays)
    local place = thing.place
    local function visit()
        if thing:isInReach() then return thing.use() end
        ways.tell(ways.follow(function() return place end, thing.reach, thing.use))
    end
    thing.sign = signs.at(place.x, place.y, place.z, key, picture, visit, plays)
end

local function addStall(row)
    local thing = addThing({ x = row.x, y = row.y, z = row.z }, "buy", function() shop.open(row.sign) end)
    local steam = row.picture == "tea-1" and "Tea" or nil               -- the only picture that moves
    hangSign(thing, row.sign, row.picture, steam)
end

-- A book on a crate.
local function addAlmanac()
    local crate = Scene.findObject "Crate"
    local at = crate.transform.position
    local thing = addThing({ x = at.x, y = at.y, z = at.z }, "leaf", almanac.open)
    hangSign(thing, "almanac", "star")
    sight.addThing(thing, crate, { 0, 0.6, 0 }, { 1, 1.2, 1 })
    local book = finds.build("Book#B49AD8", crate.transform).transform
    book.localPosition, book.localEulerAngles, book.localScale = { 0.08, 0.99, -0.24 }, { -90, 160, 0 }, { 2, 2, 2 }      -- on its back
end

-- The drawers at the lighthouse, with its shells.
local function addDrawers()
    local chest = Scene.findObject "Drawers"
    local at = chest.transform.position
    local drawers = addThing({ x = at.x, y = at.y, z = at.z }, "drawer", bag.takeShells)
    drawers.reach = 3.2                                 -- also from the end of the bridge
    sight.addThing(drawers, chest, { 0, 0.5, -0.1 }, { 1, 1, 0.9 })
    -- A click on the door beside them leads up to it, and tells that it is locked.
    local tower = Scene.findObject "Lighthouse"
    local door = setmetatable({ place = tower.transform:toWorld { 0, 1.2, -2.8 }, reach = 1.2 }, { __index = drawers })
    function door.says() return "open" end
    function door.use() account.say(words.lighthouseLocked) end
    sight.addThing(door, tower, { 0, 2.25, -2.2 }, { 1.2, 2.1, 0.5 })
end

-- The doors of the houses out on the coast: x and z of where one knocks. Nobody opens tonight, and each house has its own reason: "porch1" and so on.
local porches <const> = {
    { -441.4, 23.2 }, { -431.0, 29.7 }, { -413.8, 27.9 }, { -451.6, 12.8 }, { 77.6, 325.5 },
}

local function addPorches()
    for number, porch in ipairs(porches) do
        local x, z = porch[1], porch[2]
        local function knock()
            sounds.knock()
            account.say(words["porch" .. number], 0.8)
        end
        local thing = addThing({ x = x, y = TqSpace.GetHighestWalkHeight(x, z), z = z }, "knock", knock)
        sight.addPlace(thing, thing.place, 2.2, 1)      -- as high and as wide as the door, for the pointer
    end
end

function stalls.init()
    for _, row in ipairs(Asset.rows "ui/shop") do addStall(row) end
    addAlmanac()
    addDrawers()
    addPorches()
end

return stalls
