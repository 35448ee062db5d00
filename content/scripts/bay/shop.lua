-- The shop on the quay: things for coins. Its goods stand in content/ui/shop.txt.
local ui, words, windows, rows, bag = require "bay.ui", require "bay.words", require "bay.windows", require "bay.rows", require "bay.bag"

local shop = {}
local goods, list, window = {}, nil, nil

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

function shop.refresh() if window.isOpen then list.refresh() end end

function shop.init()
    for key, price in Asset.load("ui/shop", TextAsset).text:gmatch "(%a+#?%x*) (%d+)[\r\n]" do
        if bag.thing(key) then goods[#goods + 1] = { thing = bag.thing(key), price = tonumber(price) } end
    end
    window = windows.new("shop", 560, 640, function(inside)
        list = rows.new(inside, fill, buy)
        words.follow(list.list, function() if window.isOpen then list.refresh() end end)
    end, 0.78, 0.48)
    window.onOpen, window.onResize = function() list.show(#goods) end, function() list.refresh() end
    shop.toggle, shop.open = window.toggle, window.open
end

return shop
