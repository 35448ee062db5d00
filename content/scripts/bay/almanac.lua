-- The almanac: a page for each month, the ticket of the day to scratch, and the sky.
-- Its parts stand in content/ui/almanac.object.json, its pages in content/ui/almanac.txt.
local ui, words, sounds, keys = require "bay.ui", require "bay.words", require "bay.sounds", require "bay.keys"
local windows, pages, choice = require "bay.windows", require "bay.pages", require "bay.choice"
local stars, guide, bag = require "bay.stars", require "bay.guide", require "bay.bag"


local almanac = {}
local window, parts, tabs, months, pager, rest, prize
local wasRead, reads <const> = 0, 7                     -- seconds that she has had the first page before her, and that it takes
local days, sheets = {}, {}
local prizes <const> = { "Snail", "Glass", "Feather", "Candle", "Cup", "Bell#C8C8D8", "Pearl", "Star" }

-- ---- the pages ----

local function read()
    for _, row in ipairs(Asset.rows "ui/almanac") do
        local thing = bag.thing(row.picture)
        if thing then days[#days + 1] = { picture = thing.picture, colour = thing.colour, names = row.name, texts = row.text } end
    end
end

local function write(number)
    local sheet, day, language = sheets[number], days[number + 1], words.number()
    if not sheet then return end
    sheet.name.text = day.names[language]
    sheet.text.sceneObject:get(TypewriterController):Play(day.texts[language], 60, nil)
end

local function makeSheet(number)
    local wide, high = pager.transform.size.x, pager.transform.size.y
    local plate = ui.plate(nil, 0, 0, wide, high, "#00000000")
    local picture = ui.pin(SceneObject("Picture", plate.transform):add(Image), 48, 0, 176, 176, { 0, 0.5 })
    picture.sprite, picture.colour, picture.pointerTarget = days[number + 1].picture, days[number + 1].colour, false
    local name, text = ui.label(plate.transform, 40, 264, 56, wide - 304, "#C8563C"), ui.label(plate.transform, 24, 264, 128, wide - 304, "#1C2333")
    name.font, text.transform.size = Asset.load("fonts/title", Font), { wide - 304, high - 152 }
    text.sceneObject:add(TypewriterController)
    sheets[number] = { object = plate.sceneObject, name = name, text = text }
    pager:AddChild(plate.sceneObject, number + 1)
    write(number)
end

local function buildDays()
    pager = parts:GetUIScrollSnap(0)
    pager.renderFunc = function(number)
        if not sheets[number] then makeSheet(number); pager:Refresh(number) end
        return number
    end
    pager.recoverFunc = function(number) sheets[number].object:destroy(); sheets[number] = nil end
    local function nameOf(number) return days[number] and days[number].names[words.number()] or "" end
    months = choice.new(parts:GetRectTransform(4), nameOf, function(number) pager:GoToScreen(number - 1) end)
    pager:SetChangeEndEvent(function(number) months.show(#days, number + 1); write(number) end)
    pager:SetItemNum(#days)
    parts:GetButton(0).clicked:add(function() sounds.click(); pager:PreviousScreen() end)
    parts:GetButton(1).clicked:add(function() sounds.click(); pager:NextScreen() end)
    words.follow(months.transform, function()
        months.show(#days, months.number)
        for number in pairs(sheets) do write(number) end
    end)
end

-- ---- the ticket ----

local function drawTicket()
    prize = { thing = bag.thing(prizes[math.random(#prizes)]) }
    parts:GetImage(0).sprite = prize.thing.picture
    parts:GetTmpText(0).text = prize.thing.names[words.number()]
    parts:GetEraseHandler(0):ResetAll()
end

local function buildTicket()
    local eraser, new = parts:GetEraseHandler(0), parts:GetButton(2)
    eraser.onEraseEnd = function()
        if prize.isTaken then return end
        prize.isTaken = true
        sounds.click()
        bag.take(prize.thing.key)
    end
    rest = { button = new.sceneObject:get(UIButtonTool), ring = parts:GetImage(1).sceneObject:get(CP_UIFillSoftController) }
    words.follow(parts:GetTmpText(1), "newTicket")
    new.clicked:add(function() sounds.click(); drawTicket() end)
    words.follow(parts:GetImage(0), function() if prize then parts:GetTmpText(0).text = prize.thing.names[words.number()] end end)
    drawTicket()
end

-- ---- the whole ----

local function build(inside)
    read()
    parts = Asset.load("ui/almanac", ObjectTemplate):instantiate(inside):get(UIContainer)
    tabs = pages.new(parts:GetRectTransform(0), { "days", "ticket", "sky" }, function(number)
        for i = 1, 3 do parts:GetRectTransform(i).sceneObject.active = i == number end
    end)
    buildDays()
    buildTicket()
    stars.init(parts:GetRectTransform(6), parts:GetTmpText(2), parts:GetRectTransform(5))
    tabs.choose(1)
end

local function readKeys()
    if keys.went "NextPage" then tabs.turn(1) elseif keys.went "PageBefore" then tabs.turn(-1) end
    local way = keys.went "Right" and 1 or keys.went "Left" and -1
    if tabs.number == 1 and way then
        if way > 0 then pager:NextScreen() else pager:PreviousScreen() end
    elseif tabs.number == 2 and keys.went "Choose" then
        if not prize.isTaken then parts:GetEraseHandler(0):FinishAll() elseif parts:GetButton(2).canInteract then parts:GetButton(2).clicked:raise() end
    elseif tabs.number == 3 and (way or keys.went "Up" or keys.went "Down") then
        stars.zoom((way or keys.went "Up" and 1 or -1) * 0.12)
    end
end

-- Who has read the first page of her first almanac is shown the ticket, unless she has found it by herself.
local function showTicket(delta)
    if Settings.getInt("almanac.seen", 0) == 1 or tabs.number == 3 then return end
    wasRead = wasRead + delta
    if tabs.number == 1 and wasRead < reads then return end
    Settings.setInt("almanac.seen", 1)
    if tabs.number == 1 then guide.open(tabs.rect(2), "guideTicket") end
end

function almanac.update(delta)
    guide.update()                                      -- also when the window was closed under it
    if not window.isOpen then return end
    showTicket(delta)
    stars.update(delta)
    rest.ring:SetProgress(rest.button.RestShare)
end

function almanac.init()
    window = windows.new("almanac", 880, 648, build, 0.718, 0.411, { 880, 560 })
    window.readKeys = readKeys
    almanac.toggle, almanac.open, almanac.choose = window.toggle, window.open, function(number) tabs.choose(number) end
end

return almanac
