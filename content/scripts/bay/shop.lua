-- The stalls on the quay: things for coins. They stand in content/ui/shop.txt with all that they sell.
--     shop.open "fishSign"              one of them; without a name all that is sold
local ui, words, windows, rows, bag = require "bay.ui", require "bay.words", require "bay.windows", require "bay.rows", require "bay.bag"
local deeds, things, signs, sight = require "bay.deeds", require "bay.things", require "bay.signs", require "bay.sight"

local shop = {}
local stalls, goods, all, list, window = {}, {}, {}, nil, nil

local function fill(row, number)
    local good, language = goods[number], words.number()
    local isCheap = good.price <= bag.count "Coin"
    row.picture.sprite, row.picture.colour = good.thing.picture, good.thing.colour
    row.name.text, row.text.text = good.thing.names[language], good.thing.texts[language]
    row.says.text = words.price:format(good.price)
    row.button.interactable, row.button.targetGraphic.colour, row.says.colour = isCheap, isCheap and ui.accent or "#3A4563", isCheap and ui.night or ui.paper
end

local function buy(number)
    local good = goods[number]
    if good.price > bag.count "Coin" then return end
    bag.add("Coin", -good.price)
    bag.add(good.thing.key)
end

-- Its sign leads there, and opens it once she stands before it.
local function open(sign, picture, x, y, z)
    local stall = { place = { x = x, y = y, z = z }, height = 1.2, reach = 1.9, says = function() return "buy" end, use = function() shop.open(sign) end }
    stalls[sign] = {}
    things.add(stall)
    signs.at(x, y + 1.55, z, sign, picture, function()
        if stall:isInReach() then stall:use() else sight.go(Vector3(x, y, z)) end
    end, picture == "tea-1" and "Tea" or nil)
    return stalls[sign]
end

local function read()
    for _, row in ipairs(Asset.rows "ui/shop") do
        local stall = open(row.sign, row.picture, row.x, row.y, row.z)
        for _, good in ipairs(row.below or {}) do
            stall[#stall + 1] = { thing = bag.thing(good.thing), price = good.price }
            all[#all + 1] = stall[#stall]
        end
    end
end

function shop.open(sign)
    goods = stalls[sign] or all
    if window.isOpen then list.show(#goods) end
    window.open()
end

function shop.toggle() if window.isOpen then window.close() else shop.open() end end

function shop.init()
    read()
    window = windows.new("shop", 560, 640, function(inside)
        list = rows.new(inside, fill, buy)
        words.follow(list.list, function() if window.isOpen then list.refresh() end end)
    end, 0.78, 0.48)
    window.onOpen, window.onResize = function() list.show(#goods) end, function() list.refresh() end
    deeds.follow(function() if window.isOpen then list.refresh() end end)
end

return shop
