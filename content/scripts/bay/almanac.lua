-- The almanac: a page for each month, the ticket of the day to scratch, and the sky.
-- Its parts stand in content/ui/almanac.object.json, its pages in content/ui/almanac.txt.
local ui, words, sounds, keys = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.keys"
local windows, pages, choice = require "bay.windows", require "bay.pages", require "bay.choice"
local stars, guide, bag = require "bay.stars", require "bay.guide", require "bay.bag"

local almanac = {}
local window
local tabs
local monthsTab <const> = 1                             -- numbers of the tabs
local ticketTab <const> = 2
local skyTab <const> = 3

local months = {}                                       -- what "ui/almanac.txt" says of each
local pager                                             -- shows one page after the other
local sheets = {}                                       -- what is on the pages that exist, by the pager's numbers, which begin at 0
local monthList                                         -- the drop-down above the pages
local lettersInSecond <const> = 60                      -- by which texts appear

local prizes <const> = { "Snail", "Glass", "Feather", "Candle", "Cup", "Bell#C8C8D8", "Pearl", "Star" }
local prize                                             -- the thing on the ticket
local prizePicture
local prizeName
local isTaken = false                                   -- whether she has got the prize
local eraser                                            -- what has to be scratched away
local newButton                                         -- brings another ticket, after a pause
local newPause                                          -- lets time pass until the button can be pressed again
local newRing                                           -- shows how long that pause still is

local zoomOfKey <const> = 0.12                          -- how much a key moves the slider of the sky, which is 1 long

local secondsToRead <const> = 7                         -- the first page, before she is shown the ticket
local readSeconds = 0

-- ---- the pages of the months ----

local function read()
    for _, row in ipairs(Asset.rows "ui/almanac") do
        local thing = bag.thing(row.picture)
        months[#months + 1] = { picture = thing.picture, colour = thing.colour, names = row.name, texts = row.text }
    end
end

-- Writes on a sheet what its month is called, and says. Sheets are counted from 0 like the pager's pages, months from 1.
local function writeSheet(number)
    local sheet, month, language = sheets[number], months[number + 1], words.number()
    if not sheet then return end
    sheet.name.text = month.names[language]
    sheet.text.sceneObject:get(TypewriterController):Play(month.texts[language], lettersInSecond, nil)
end

local function makeSheet(number)
    local month, size = months[number + 1], pager.transform.size
    local textLeft <const> = 264                        -- units: beside the picture
    local textWidth = size.x - textLeft - 40
    local plate = ui.plate(nil, 0, 0, size.x, size.y, "#00000000")
    local picture = ui.pin(SceneObject("Picture", plate.transform):add(Image), 48, 0, 176, 176, { 0, 0.5 })
    picture.sprite, picture.colour, picture.pointerTarget = month.picture, month.colour, false
    local name = ui.label(plate.transform, 40, textLeft, 56, textWidth, "#C8563C")
    name.font = Asset.load("fonts/title", Font)
    local text = ui.label(plate.transform, 24, textLeft, 128, textWidth, "#1C2333")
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

local function buildMonths(itsPager, listRect, backButton, nextButton)
    pager = itsPager
    -- A page is needed: it gets its sheet, if it has none yet.
    pager.renderFunc = function(number)
        if not sheets[number] then
            makeSheet(number)
            pager:Refresh(number)
        end
        return number
    end
    pager.recoverFunc = dropSheet
    local function nameOf(number) return months[number] and months[number].names[words.number()] or "" end
    monthList = choice.new(listRect, nameOf, function(number) pager:GoToScreen(number - 1) end)
    pager:SetChangeEndEvent(function(number)
        monthList.show(#months, number + 1)
        writeSheet(number)
    end)
    pager:SetItemNum(#months)
    backButton.clicked:add(function()
        sounds.click()
        pager:PreviousScreen()
    end)
    nextButton.clicked:add(function()
        sounds.click()
        pager:NextScreen()
    end)
    words.follow(monthList.transform, function()
        monthList.show(#months, monthList.number)
        for number in pairs(sheets) do writeSheet(number) end
    end)
end

-- ---- the ticket ----

local function writePrize() prizeName.text = prize.names[words.number()] end

local function drawTicket()
    prize = bag.thing(prizes[math.random(#prizes)])
    isTaken = false
    prizePicture.sprite = prize.picture
    writePrize()
    eraser:ResetAll()
end

local function takePrize()
    if isTaken then return end
    sounds.click()
    isTaken = bag.take(prize.key)
end

local function buildTicket(newLabel)
    eraser.onEraseEnd = takePrize
    words.follow(newLabel, "newTicket")
    newButton.clicked:add(function()
        sounds.click()
        drawTicket()
    end)
    drawTicket()
    words.follow(prizePicture, writePrize)              -- for as long as the picture is there
end

-- ---- the whole ----

-- The parts are numbered by their kinds, as "ui/almanac.object.json" lists them.
local function build(inside)
    read()
    local parts = Asset.load("ui/almanac", ObjectTemplate):instantiate(inside):get(UIContainer)
    local tabsRect, monthListRect = parts:GetRectTransform(0), parts:GetRectTransform(4)
    local tabPages = { parts:GetRectTransform(1), parts:GetRectTransform(2), parts:GetRectTransform(3) }
    tabs = pages.new(tabsRect, { "days", "ticket", "sky" }, function(number)
        for i, page in ipairs(tabPages) do page.sceneObject.active = i == number end
    end)

    local backButton, nextButton = parts:GetButton(0), parts:GetButton(1)
    buildMonths(parts:GetUIScrollSnap(0), monthListRect, backButton, nextButton)

    prizePicture, prizeName = parts:GetImage(0), parts:GetTmpText(0)
    eraser = parts:GetEraseHandler(0)
    newButton = parts:GetButton(2)
    newPause = newButton.sceneObject:get(UIButtonTool)
    newRing = parts:GetImage(1).sceneObject:get(CP_UIFillSoftController)
    local newLabel = parts:GetTmpText(1)
    buildTicket(newLabel)

    local nearRect, heaven, starLabel = parts:GetRectTransform(5), parts:GetRectTransform(6), parts:GetTmpText(2)
    stars.init(heaven, starLabel, nearRect)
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
        stars.zoom(zoomOfKey)
    elseif isLeft or keys.went "Down" then
        stars.zoom(-zoomOfKey)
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
