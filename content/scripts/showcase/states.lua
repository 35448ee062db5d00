-- A page that knows four looks: wide or for a phone, by day or by night. Each change is one call; whoever has the look stores what it means.
local ui, sounds = require "bay.ui", require "bay.sounds"

local says <const> = {
    "Good morning 早晨", "Good night 夜晚",
    "The nets are out and the bread is in the oven. 船出海了，面包在炉子里。", "Two lanterns at the pier, one in the tower. 码头两盏灯，塔上一盏灯。"
}
Language = { CodeTrans = function(key) return says[key] end }
LanguageMain.Decode()

local above = Scene.findObject("Page").transform
local board = Asset.load("ui/states-board", ObjectTemplate):instantiate(above):get(UIContainer)
ui.place(board, 0, 20, 1280, 720, { 0.5, 0.5 })

-- What one can do, and when: by day, by night, or always.
local entries <const> = { { "Fish", "Go fishing\n捕鱼", 1 }, { "Bread", "Bake\n烤面包" }, { "Candle", "Light up\n点灯", 2 } }
local pictures, day, phone = {}, 1, false
for _, bundle in ipairs(Bundle.all) do for _, picture in ipairs(bundle:loadAll(Sprite, "ui/things")) do pictures[picture.name] = picture end end
for _, entry in ipairs(entries) do
    entry.parts = Asset.load("ui/states-button", ObjectTemplate):instantiate(board:GetRectTransform(0)):get(UIContainer)
    entry.parts:GetImage(0).sprite, entry.parts:GetTmpText(0).text = pictures[entry[1]], entry[2]
    entry.parts:GetButton(0).clicked:add(sounds.click)
end

local function turnDay()
    day = 3 - day
    board:GetGraphicSwitchGroup(0):GraphicSwitch(day - 1)
    for _, entry in ipairs(entries) do
        entry.parts:GetGraphicSwitchGroup(0):GraphicSwitch((entry[3] or day) == day and day - 1 or 2)
        entry.parts.sceneObject:getBelow(UI_Comm_ImageSwitchComponent).Key = day == 1 and "day" or "night"
    end
end

local function turnPhone()
    phone = not phone
    UIModeSwitchManager.SetMode(phone and GameOperatingMode.MobileMode or GameOperatingMode.PCMode)
end

for number, link in ipairs { { "Day, night 昼夜", turnDay }, { "Wide, phone 宽屏与手机", turnPhone } } do
    local label = ui.label(above, 24, 0, 0, 360, ui.accent, TextAlign.centre)
    ui.place(label, number == 1 and -200 or 200, 24, 360, 40, { 0.5, 1 })
    label.text, label.pointerTarget = "<link=it><u>" .. link[1] .. "</u></link>", true
    label.linkClicked:add(function() sounds.click(); link[2]() end)
end

UIModeSwitchManager.SetMode(GameOperatingMode.PCMode)
day = 2
turnDay()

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
