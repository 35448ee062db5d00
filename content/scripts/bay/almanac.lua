-- The almanac: a page for each month, the ticket of the day to scratch, and the sky.
-- Its parts stand in content/ui/almanac.object.json, its pages in content/ui/almanac.txt.
local ui, words, sounds, keys = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.keys"
local windows, pages, choice = require "bay.windows", require "bay.pages", require "bay.choice"
local stars, guide, bag = require "bay.stars", require "bay.guide", require "bay.bag"

local almanac = {}
local window
local parts                                             -- numbered by their kinds, as "ui/almanac.object.json" lists them
local tabs
local monthsTab <const> = 1                             -- numbers of the tabs
local ticketTab <const> = 2
local skyTab <const> = 3

local months = {}                                       -- what "ui/almanac.txt" says of each
local pager                                             -- shows one page after the other
local sheets = {}                                       -- the pages that exist, by the pager's numbers, which begin at 0
local monthList                                         -- the drop-down above the pages

local prizes <const> = { "Snail", "Glass", "Feather", "Candle", "Cup", "Bell#C8C8D8", "Pearl", "Star" }
local prize                                             -- the thing on the ticket
local isTaken = false                                   -- whether she has got the prize
local eraser                                            -- what has to be scratched away
local newButton                                         -- brings another ticket, after a pause
local newPause                                          -- lets time pass until the button can be pressed again
local newRing                                           -- shows how long that pause still is

local secondsToRead <const> = 7                         -- the first page, before she is shown the ticket
local readSeconds = 0

-- ---- the pages of the months ----

local function read()
    for _, row in ipairs(Asset.rows "ui/almanac") do
        local thing = bag.thing(row.picture)
        months[#months + 1] = { picture = thing.picture, colour = thing.colour, names = row.name, texts = row.text }
    end
end

-- Sheets are counted from 0 like the pager's pages, months from 1.
local function writeSheet(number)
    local sheet, month, language = sheets[number], months[number + 1], words.number()
    if not sheet then return end
    sheet.name.text = month.names[language]
    sheet.text.sceneObject:get(TypewriterController):Play(month.texts[language], 60, nil)
end

local function makeSheet(number)
    local month, size = months[number + 1], pager.transform.size
    local plate = ui.plate(nil, 0, 0, size.x, size.y, "#00000000")
    local picture = ui.pin(SceneObject("Picture", plate.transform):add(Image), 48, 0, 176, 176, { 0, 0.5 })
    picture.sprite, picture.colour, picture.pointerTarget = month.picture, month.colour, false
    local textWidth = size.x - 304
    local name = ui.label(plate.transform, 40, 264, 56, textWidth, "#C8563C")
    name.font = Asset.load("fonts/title", Font)
    local text = ui.label(plate.transform, 24, 264, 128, textWidth, "#1C2333")
    text.transform.size = { textWidth, size.y - 152 }
    text.sceneObject:add(TypewriterController)
    sheets[number] = { object = plate.sceneObject, name = name, text = text }
    pager:AddChild(plate.sceneObject, number + 1)
    writeSheet(number)
end

local function dropSheet(number)
    sheets[number].object:destroy()
    sheets[number] = nil
end

local function buildMonths()
    pager = parts:GetUIScrollSnap(0)
    pager.renderFunc = function(number)
        if not sheets[number] then
            makeSheet(number)
            pager:Refresh(number)
        end
        return number
    end
    pager.recoverFunc = dropSheet
    local function nameOf(number) return months[number] and months[number].names[words.number()] or "" end
    monthList = choice.new(parts:GetRectTransform(4), nameOf, function(number) pager:GoToScreen(number - 1) end)
    pager:SetChangeEndEvent(function(number)
        monthList.show(#months, number + 1)
        writeSheet(number)
    end)
    pager:SetItemNum(#months)
    parts:GetButton(0).clicked:add(function()
        sounds.click()
        pager:PreviousScreen()
    end)
    parts:GetButton(1).clicked:add(function()
        sounds.click()
        pager:NextScreen()
    end)
    words.follow(monthList.transform, function()
        monthList.show(#months, monthList.number)
        for number in pairs(sheets) do writeSheet(number) end
    end)
end

-- ---- the ticket ----

local function writePrize() parts:GetTmpText(0).text = prize.names[words.number()] end

local function drawTicket()
    prize, isTaken = bag.thing(prizes[math.random(#prizes)]), false
    parts:GetImage(0).sprite = prize.picture
    writePrize()
    eraser:ResetAll()
end

local function takePrize()
    if isTaken then return end
    isTaken = true
    sounds.click()
    bag.take(prize.key)
end

local function buildTicket()
    eraser, newButton = parts:GetEraseHandler(0), parts:GetButton(2)
    newPause, newRing = newButton.sceneObject:get(UIButtonTool), parts:GetImage(1).sceneObject:get(CP_UIFillSoftController)
    eraser.onEraseEnd = takePrize
    words.follow(parts:GetTmpText(1), "newTicket")
    newButton.clicked:add(function()
        sounds.click()
        drawTicket()
    end)
    drawTicket()
    words.follow(parts:GetImage(0), writePrize)
end

-- ---- the whole ----

local function build(inside)
    read()
    parts = Asset.load("ui/almanac", ObjectTemplate):instantiate(inside):get(UIContainer)
    tabs = pages.new(parts:GetRectTransform(0), { "days", "ticket", "sky" }, function(number)
        for i = 1, 3 do parts:GetRectTransform(i).sceneObject.active = i == number end
    end)
    buildMonths()
    buildTicket()
    stars.init(parts:GetRectTransform(6), parts:GetTmpText(2), parts:GetRectTransform(5))
    tabs.choose(monthsTab)
end

-- The first time this scratches all of the ticket, the next time it brings another one.
local function useTicket()
    if not isTaken then eraser:FinishAll() elseif newButton.canInteract then newButton.clicked:raise() end
end

local function readKeys()
    if keys.went "NextPage" then tabs.turn(1) elseif keys.went "PageBefore" then tabs.turn(-1) end
    local isRight, isLeft = keys.went "Right", keys.went "Left"
    if tabs.number == monthsTab then
        if isRight then pager:NextScreen() elseif isLeft then pager:PreviousScreen() end
    elseif tabs.number == ticketTab then
        if keys.went "Choose" then useTicket() end
    elseif isRight or keys.went "Up" then
        stars.zoom(0.12)
    elseif isLeft or keys.went "Down" then
        stars.zoom(-0.12)
    end
end

-- Who has read the first page of her first almanac is shown the ticket, unless she has found it by herself.
local function showTicket(delta)
    if Settings.getInt("almanac.seen", 0) == 1 or tabs.number == skyTab then return end
    readSeconds = readSeconds + delta
    if tabs.number == monthsTab and readSeconds < secondsToRead then return end
    Settings.setInt("almanac.seen", 1)
    if tabs.number == monthsTab then guide.open(tabs.rect(ticketTab), "guideTicket") end
end

function almanac.update(delta)
    guide.update()                                      -- also when the window was closed under it
    if not window.isOpen then return end
    showTicket(delta)
    stars.update(delta)
    newRing:SetProgress(newPause.RestShare)
end

function almanac.init()
    window = windows.new("almanac", { width = 880, height = 648, middleX = 0.718, middleY = 0.411, leastWidth = 880, leastHeight = 560 }, build)
    window.readKeys = readKeys
    almanac.toggle, almanac.open = window.toggle, window.open
end

-- Opens one of the almanac's tabs, by its number.
function almanac.choose(number) tabs.choose(number) end

return almanac
