-- The windows of the game, and the bar that opens them. An unseen hand uses them until somebody takes the mouse.
local windows, bag, tasks, shop = require "bay.windows", require "bay.bag", require "bay.tasks", require "bay.shop"
local hud, arrange, almanac, deeds = require "bay.hud", require "bay.arrange", require "bay.almanac", require "bay.deeds"

bag.init()
for thing in Asset.load("ui/things", TextAsset).text:gmatch "\n(%u%a+#?%x*) %d" do bag.add(thing, 1 + #thing % 5) end
for _, row in ipairs(Asset.rows "ui/tasks") do deeds.set("asked " .. row.name[1], 1) end      -- quests are what she was asked for
tasks.init()
shop.init()
almanac.init()
hud.init()
tasks.open()
shop.open()

local function arrangeScreen() arrange.open(function() end) end

local wait, turn, isTaken = 3, 0, false
local acts <const> = { bag.open, tasks.open, shop.open, windows.leave, windows.leave, windows.leave, arrangeScreen, windows.leave, tasks.open, shop.open }

function Update(delta)
    deeds.update()
    windows.update(delta)
    almanac.update(delta)
    bag.update()
    arrange.update()
    hud.update()
    if Input.wentDown(Key.escape) then windows.leave() end
    if Input.wentDown(Key.a) and not arrange.isOpen then arrangeScreen() end
    isTaken = isTaken or Input.mouseMovement.x ~= 0 or Input.wentDown(Key.anyKey)
    wait = wait - delta
    if isTaken or wait > 0 then return end
    wait, turn = 1.5, turn % #acts + 1
    acts[turn]()
end
