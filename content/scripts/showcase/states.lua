-- A page that knows four looks: wide or for a phone, by day or by night. Each change is one call; whoever has the look stores what it means.
local ui, sounds = require "bay.ui", require "bay.sounds"

local says <const> = {
    "Good morning", "Good night",
    "The nets are out and the bread is in the oven.", "Two lanterns at the pier, one in the tower."
}
Language = { CodeTrans = function(key) return says[key] end }
LanguageMain.Decode()

local above = Scene.findObject("Page").transform

-- What one can do, and when: by day, by night, or always.
local entries <const> = { { "Fish", "Go fishing", 1 }, { "Bread", "Bake" }, { "Candle", "Light up", 2 } }
local pictures, pages, phone = {}, {}, true
for _, bundle in ipairs(Bundle.all) do for _, picture in ipairs(bundle:loadAll(Sprite, "ui/things")) do pictures[picture.name] = picture end end

-- The same page in all four looks: by day and by night, first as the game is, then for the other kind of screen.
for number = 1, 4 do
    local day = 2 - number % 2
    local board = Asset.load("ui/states-board", ObjectTemplate):instantiate(above):get(UIContainer)
    local page = { board = board, day = day, entries = {} }
    for place, entry in ipairs(entries) do
        local parts = Asset.load("ui/states-button", ObjectTemplate):instantiate(board:GetRectTransform(0)):get(UIContainer)
        parts:GetImage(0).sprite, parts:GetTmpText(0).text = pictures[entry[1]], entry[2]
        parts:GetButton(0).clicked:add(sounds.click)
        page.entries[place] = parts
    end
    pages[number] = page
end

local function turnDay()
    for _, page in ipairs(pages) do
        local day = 3 - page.day
        page.day = day
        page.board:GetGraphicSwitchGroup(0):GraphicSwitch(day - 1)
        for number, parts in ipairs(page.entries) do
            parts:GetGraphicSwitchGroup(0):GraphicSwitch((entries[number][3] or day) == day and day - 1 or 2)
            parts.sceneObject:getBelow(UI_Comm_ImageSwitchComponent).Key = day == 1 and "day" or "night"
        end
    end
end

local function put(object, x, y) object.transform.anchoredPosition = { x, -y } end

-- Two go by the mode of the game, two by the other one. Wide ones stand on the left, one above the other.
local function turnPhone()
    phone = not phone
    UIModeSwitchManager.SetMode(phone and GameOperatingMode.MobileMode or GameOperatingMode.PCMode)
    for number, page in ipairs(pages) do
        local isOther, isFirst = number > 2, number % 2 == 1
        if isOther then
            for _, group in ipairs(page.board.sceneObject:getAllBelow(UIModeSwitchGroup)) do group.Group:GraphicSwitch(phone and 0 or 1) end
        end
        local isWide = isOther == phone
        local scale = isWide and 0.6 or 0.74
        page.board.transform.localScale = { scale, scale, 1 }
        if isWide then put(page.board, -372, isFirst and -224 or 232) else put(page.board, isFirst and 222 or 586, -107) end
    end
end

for number, link in ipairs { { "Day, night", turnDay }, { "Wide, phone", turnPhone } } do
    local button = Asset.load("UI/Button", ObjectTemplate):instantiate(above):get(Button)
    ui.pin(button, number == 1 and -150 or 150, 18, 280, 44, { 0.5, 1 })
    local label = button.sceneObject:getBelow(Label)
    label.text, label.fontSize = link[1], 20
    button.clicked:add(function() sounds.click(); link[2]() end)
end

turnDay()
turnPhone()

-- By itself until somebody takes over.
local wait, turn, isTaken = 2, 0, false

function Update(delta)
    if Input.wentDown(Key.n) then turnDay() end
    if Input.wentDown(Key.p) then turnPhone() end
    isTaken = isTaken or Input.mouseMovement.x ~= 0 or Input.wentDown(Key.anyKey)
    wait = wait - delta
    if isTaken or wait > 0 then return end
    wait, turn = 2, turn + 1
    if turn % 2 == 1 then turnDay() else turnPhone() end
end
