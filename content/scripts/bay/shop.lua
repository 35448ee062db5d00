-- The stalls on the quay: things for coins. They stand in content/ui/shop.txt with all that they sell.
--     shop.open "fishSign"              what the stall with this sign sells; without a sign all that is sold
local ui, words, windows, rows, bag = require "bay.ui", require "bay.words", require "bay.windows", require "bay.rows", require "bay.bag"
local deeds = require "bay.deeds"

local shop = {}
local stalls = {}                                       -- what each sells, by its sign
local all = {}                                          -- what is sold anywhere
local goods = {}                                        -- what the window shows: one stall, or all
local list                                              -- of "bay.rows"
local window
local coin                                              -- as a thing of the bag, with its picture

-- Shows one of the goods. The button of its row has the price on it, beside a coin.
local function fillRow(row, number)
    local good, language = goods[number], words.number()
    local canPay = good.price <= bag.count "Coin"
    local has = bag.count(good.thing.key)
    row.picture.sprite, row.picture.colour = good.thing.picture, good.thing.colour
    row.name.text = good.thing.names[language]
    row.text.text = good.thing.texts[language] .. (has > 0 and "\n" .. words.owned:format(has) or "")
    row.says.text = words.price:format(good.price)
    row.button.interactable = canPay
    ui.mark(row.button, row.says, canPay, "#3A4563")
    row.coin.sprite, row.coin.colour = coin.picture, coin.colour
    row.coin.sceneObject.active = true
    row.says.transform.anchoredPosition = { -16, 0 }    -- beside the coin
end

local function buy(number)
    local good = goods[number]
    if good.price > bag.count "Coin" then return end
    if bag.take(good.thing.key) then bag.add("Coin", -good.price) end   -- "take" also tells her what it is
end

local function read()
    for _, row in ipairs(Asset.rows "ui/shop") do
        local stall = {}
        for _, below in ipairs(row.below) do
            local good = { thing = bag.thing(below.thing), price = below.price }
            stall[#stall + 1], all[#all + 1] = good, good
        end
        stalls[row.sign] = stall
    end
end

function shop.open(sign)
    goods = stalls[sign] or all
    if window.isOpen then list.open(#goods) end         -- else "onOpen" does it
    window.open()
end

function shop.toggle() if window.isOpen then window.close() else shop.open() end end

local function refresh() if window.isOpen then list.refresh() end end

local function build(inside)
    list = rows.new(inside, fillRow, buy)
    words.follow(list.list, refresh)                    -- for as long as the list is there
end

function shop.init()
    read()
    coin = bag.thing "Coin"
    window = windows.new("shop", { width = 560, height = 648, middleX = 0.801, middleY = 0.411 }, build)
    window.onOpen, window.onResize = function() list.open(#goods) end, refresh
    deeds.follow(refresh)                               -- her coins are among them
end

return shop
