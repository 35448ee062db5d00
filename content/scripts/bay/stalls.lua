-- Where the windows are found out in the town: the stalls of "ui/shop.txt", the almanac on its crate, and the drawers at the lighthouse.
local things, signs, ways, finds = require "bay.things", require "bay.signs", require "bay.ways", require "bay.finds"
local sight, shop, almanac, bag = require "bay.sight", require "bay.shop", require "bay.almanac", require "bay.bag"

local stalls = {}

-- Whoever stands at this place can open a window. Says: what the hint there says, a key of "bay.words". Sign: another key, which hangs over the place with
-- its picture; a click on the sign leads her there, and opens the window.
local function stand(x, y, z, says, open, sign, picture)
    local thing = { place = { x = x, y = y, z = z }, height = 1.2, reach = sign and 1.9 or 2.5, says = function() return says end, use = open }
    things.add(thing)
    if not sign then return thing end
    local function visit()
        if thing:isInReach() then return open() end
        ways.tell(ways.follow(function() return thing.place end, thing.reach, open))
    end
    thing.sign = signs.at(x, y, z, sign, picture, visit, picture == "tea-1" and "Tea" or nil)
    return thing
end

function stalls.init()
    for _, row in ipairs(Asset.rows "ui/shop") do
        stand(row.x, row.y, row.z, "buy", function() shop.open(row.sign) end, row.sign, row.picture)
    end

    local crate = Scene.findObject "Crate"
    local at = crate.transform.position
    sight.addThing(stand(at.x, at.y, at.z, "leaf", almanac.open, "almanac", "star"), crate, { 0, 0.6, 0 }, { 1, 1.2, 1 })
    local book = finds.build("Book#B49AD8", crate.transform).transform
    book.localPosition, book.localEulerAngles, book.localScale = { 0.08, 0.99, -0.24 }, { -90, 160, 0 }, { 2, 2, 2 }      -- on its back

    local chest = Scene.findObject "Drawers"
    at = chest.transform.position
    local drawers = stand(at.x, at.y, at.z, "drawer", bag.takeShells)
    drawers.reach = 3.2                                 -- also from the end of the bridge
    sight.addThing(drawers, chest, { 0, 0.5, -0.1 }, { 1, 1, 0.9 })
    -- Whoever clicks on the door beside the drawers means them, too: the door has nothing else to do.
    sight.addThing(setmetatable({}, { __index = drawers }), Scene.findObject "Lighthouse", { 0, 2.25, -2.2 }, { 1.2, 2.1, 0.5 })
end

return stalls
