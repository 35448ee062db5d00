-- The game begins here: the program calls Launch.Init once everything else runs, and again after every restart.
local menu, hero, eye, things, ui = require "bay.menu", require "bay.hero", require "bay.eye", require "bay.things", require "bay.ui"
local people, gulls, sounds, hands = require "bay.people", require "bay.gulls", require "bay.sounds", LC_OnHookHelper.IsMobile() and require "bay.touch" or require "bay.keys"

Launch = {}

local time, hint, hintTime = 0, nil, 0
local isReady, isPlaying = false, false

local function start()
    isPlaying = true
    menu.close()
    hint = hint or ui.text(ui.canvas("First steps", 5).transform, hands.hint, 24, 0, -64, 1600, ui.paper, TextAlign.centre, { 0.5, 0 })
    hintTime = 12
end

function Launch.Init()
    Scene.load("town").completed:add(function()
        hero.init()
        eye.init()
        things.init(hands.useKey)
        people.init()
        gulls.init()
        menu.init(start)
        sounds.init()
        hands.init(menu.open)
        menu.onSound, things.onBell = sounds.setVolume, sounds.bell
        isReady = true
        GlobalEventManager.DispatchEvent(GlobalEventType.InitFinish)        -- the splash screen goes
    end)
end

local function steer(delta)
    local right, ahead, isSlow, jumps, uses = hands.read(delta)
    local yaw = math.rad(eye.yaw)
    local s, c = math.sin(yaw), math.cos(yaw)
    hero.update(delta, right * c + ahead * s, ahead * c - right * s, isSlow, jumps)
    if uses then things.use() end
end

function Update(delta)
    if not isReady then return end
    time = time + delta
    if isPlaying and (Input.wentDown(Key.escape) or Input.wentDown(Key.padStart)) then
        if menu.isOpen then menu.close() else menu.open() end
    end
    local leads = isPlaying and not menu.isOpen
    if leads then steer(delta) else hero.update(delta, 0, 0, false, false) end
    things.update(delta, leads)
    gulls.update(delta, time)
    sounds.update(delta)
    hands.update(leads, things.canUse())
    menu:update(delta)
    if hint and hintTime > 0 then
        hintTime = hintTime - delta
        hint.colour = Colour(0.957, 0.937, 0.902, math.max(0, math.min(1, hintTime)))
    end
end

function LateUpdate()
    if isReady then eye.update(Time.delta, time, isPlaying) end
end

-- Before a restart, and before the program ends.
function GameMain.OnDestroy()
    Sound.stopAll()
    hands.close()
end
