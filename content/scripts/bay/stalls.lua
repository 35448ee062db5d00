-- Where the windows are found out in the town: the stalls of "ui/shop.txt", the almanac on its crate, and the drawers at the lighthouse.
local things, signs, ways, finds = require "bay.things", require "bay.signs", require "bay.ways", require "bay.finds"
local sight, shop, almanac, bag = require "bay.sight", require "bay.shop", require "bay.almanac", require "bay.bag"

local stalls = {}

-- The sign leads there, and opens it.
local function stand(x, y, z, says, open, sign, picture)
    local thing = { place = { x = x, y = y, z = z }, height = 1.2, reach = sign and 1.9 or 2.5, says = function() return says end, use = open }
    things.add(thing)
    if not sign then return thing end
    thing.sign = signs.at(x, y, z, sign, picture, function()
        if thing:isInReach() then open() else ways.tell(ways.follow(function() return thing.place end, thing.reach, open)) end
    end, picture == "tea-1" and "Tea" or nil)
    return thing
end

function stalls.init()
    for _, row in ipairs(Asset.rows "ui/shop") do
        stand(row.x, row.y, row.z, "buy", function() shop.open(row.sign) end, row.sign, row.picture)
    end
    local box, drawers = Scene.findObject "Crate", Scene.findObject "Drawers"
    local crate, at = box.transform.position, drawers.transform.position
    sight.addThing(stand(crate.x, crate.y, crate.z, "leaf", almanac.open, "almanac", "star"), box, { 0, 0.6, 0 }, { 1, 1.2, 1 })
    local book = finds.build("Book#B49AD8", box.transform).transform
    book.localPosition, book.localEulerAngles, book.localScale = { 0.08, 0.99, -0.24 }, { -90, 160, 0 }, { 2, 2, 2 }      -- on its back
    local thing = stand(at.x, at.y, at.z, "drawer", bag.takeShells)
    thing.reach = 3.2                                   -- also from the end of the bridge
    sight.addThing(thing, drawers, { 0, 0.5, -0.1 }, { 1, 1, 0.9 })
    -- Whoever clicks on the door beside them means them, too: it has nothing else to do.
    sight.addThing(setmetatable({}, { __index = thing }), Scene.findObject "Lighthouse", { 0, 2.25, -2.2 }, { 1.2, 2.1, 0.5 })
end

return stalls
