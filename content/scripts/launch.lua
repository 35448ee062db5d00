-- The game begins here: the program calls Launch.Init once everything else runs, and again after every restart.
local menu = require "bay.menu"
local hero = require "bay.hero"
local eye = require "bay.eye"
local things = require "bay.things"
local ui = require "bay.ui"
local quality = require "bay.quality"
local finds = require "bay.finds"
local signs = require "bay.signs"
local alive = require "bay.alive"
local mirror = require "bay.mirror"
local roles = require "bay.roles"
local coast = require "bay.coast"
local firefly = require "bay.firefly"
local stones = require "bay.stones"
local sight = require "bay.sight"
local ways = require "bay.ways"
local diary = require "bay.diary"
local line = require "bay.line"
local figure = require "bay.figure"
local people = require "bay.people"
local market = require "bay.market"
local far = require "bay.far"
local gulls = require "bay.gulls"
local sounds = require "bay.sounds"
local keys = require "bay.keys"
local touch = LC_OnHookHelper.IsMobile() and require "bay.touch"
local day = require "bay.day"
local bag = require "bay.bag"
local plates = require "bay.plates"
local films = require "bay.films"
local cinema = require "bay.cinema"
local chat = require "bay.chat"
local feast = require "bay.feast"
local words = require "bay.words"
local gate = require "bay.gate"
local arrival = require "bay.arrival"
local windows = require "bay.windows"
local tasks = require "bay.tasks"
local shop = require "bay.shop"
local hud = require "bay.hud"
local arrange = require "bay.arrange"
local almanac = require "bay.almanac"
local guide = require "bay.guide"
local map = require "bay.map"
local tools = require "bay.tools"

Launch = {}

local time, hint, hintTime, veil = 0, nil, 0, nil
local isReady, isPlaying = false, false

local function teach()
    if not hint then
        local canvas = ui.canvas("First steps", 5)
        local plate = ui.plate(canvas.transform, 0, -48, 1480, 56, ui.ink, { 0.5, 0 })
        keys.follow(ui.label(plate.transform, 22, 0, 0, 1480, ui.paper, TextAlign.centre, { 0.5, 0.5 }),
            function(label) label.text = keys.tell(words[touch and "touchHint" or Input.usesPad and "padHint" or keys.isPointing and "hint" or "turnHint"]) end)
        hint = canvas.sceneObject:get(UIGroup)
        hint.blocksPointer = false
    end
    hintTime = 12
end

local function start()
    isPlaying = true
    menu.close()
    if not arrival.isDue() then return teach() end
    hero.isAway = true
    films.rest()
    arrival.play(function()
        hero.isAway = false
        films.goOn()
        teach()
    end)
end

function Launch.Init()
    Scene.load("town").completed:add(function()
        quality.init()
        DOTS_DotsAnimationProxy.Init()
        figure.byJobs = true
        feast.init()
        day.init()                                          -- knows the lamps that are there by now
        hero.init()
        plates.init()
        plates.add(hero.figure.object, 1.95, "hero", true)
        eye.init()
        keys.init(touch and touch.init())
        things.init()
        sight.init()
        ways.init()
        signs.init()
        signs.at(9.3, 5.4, 5.6, "teaSign", "tea-1", function() sight.go(Vector3(8.2, 2.03, 5)) end, "Tea")
        signs.at(8.15, 2.6, 0.9, "fishSign", "fish", function() sight.go(Vector3(6.4, 1.36, 2)) end)
        for boat, place in pairs { ["Boat 1"] = "cove", ["Boat 2"] = "shrine", ["Boat 3"] = "feast", Ferry = "town" } do
            local above = SceneObject("Sign", Scene.findObject(boat).transform).transform
            above.localPosition = { 0, 1.95, 0 }
            signs.add(above, place, "boat", function() coast.travel(place) end)
        end
        gate.init()
        map.init(coast.stops)
        people.init(coast.comeBack)
        market.init()
        mirror.init(eye)
        films.init()
        gulls.init()
        alive.init()
        firefly.init()
        stones.init()
        bag.init()
        tasks.init()
        shop.init()
        almanac.init()
        hud.init()
        finds.init()
        menu.places = coast.places
        menu.init(start)
        line.init()
        chat.init(people.signature)
        veil = ui.veil()
        sounds.init(hero.transform)
        menu.onTravel, things.onBell, things.onUsed = coast.travel, sounds.bell, people.note
        isReady = true
        coast.init(function() GlobalEventManager.DispatchEvent(GlobalEventType.InitFinish) end)     -- the splash screen goes
    end)
end

local function steer(delta)
    local right, ahead = keys.way()
    local isAiming = stones.lead(delta, right ~= 0 or ahead ~= 0)
    if isAiming then right, ahead = 0, 0 end
    local yaw = math.rad(eye.yaw)
    local s, c = math.sin(yaw), math.cos(yaw)
    local x, z = ways.lead(delta, right, ahead)
    eye.trail(delta, x ~= nil)
    hero.update(delta, x or right * c + ahead * s, z or ahead * c - right * s, keys.isDown "Stroll", not isAiming and keys.went "Jump", keys.isDown "Hurry")
    if not isAiming and keys.went "Use" then things.use() end
end

function Update(delta)
    if not isReady then return end
    time = time + delta
    if isPlaying and (keys.went "Menu" or (chat.isOpen or arrange.isOpen) and Input.wentDown(Key.escape)) then     -- who writes has no other keys
        if arrival.isPlaying then arrival.skip() elseif arrange.isOpen then arrange.cancel() elseif chat.isOpen then chat.close() elseif map.isOpen then map.close() elseif guide.isOpen then guide.close() elseif windows.isOpen then windows.closeTop()
        elseif cinema.isOpen then cinema.close() elseif mirror.isOpen then mirror.close() elseif menu.isOpen then menu.goBack() else menu.open() end
    end
    local leads = isPlaying and not menu.isOpen and not mirror.isOpen and not cinema.isOpen and not arrange.isOpen and not arrival.isPlaying
    bag.update(leads and not chat.isOpen and not map.isOpen)
    map.update(delta, leads and not chat.isOpen and not windows.isOpen)
    map.show(leads and not map.isOpen)
    windows.update(delta)
    almanac.update(delta)
    arrange.update()
    hud.update(isPlaying and not menu.isOpen and not map.isOpen and not mirror.isOpen and not cinema.isOpen and not arrival.isPlaying, arrange.isOpen)
    mirror.update()
    plates.show(leads and not map.isOpen)
    chat.update(delta, leads and not windows.isOpen and not map.isOpen)
    leads = leads and not windows.isOpen and not chat.isOpen and not map.isOpen
    coast.update(delta)
    leads = leads and not coast.isAway() and not tools.isFlying
    if leads then steer(delta) else
        if not coast.isAway() then hero.update(delta, 0, 0, false, false) end
        stones.drop()
    end
    day.update(delta)
    people.update(delta)
    market.update(delta)
    diary.update(delta, leads)
    line.update(delta)
    sight.update(delta, leads)
    things.update(delta, leads)
    plates.update(delta)
    signs.update()
    far.update(delta)
    local view = Camera.main.transform
    local seen = view.position + view.forward * 4       -- whoever stands behind the camera needs no body
    feast.update(delta, seen.x, seen.z, hero)
    gulls.update(delta, time)
    alive.update(delta, time)
    firefly.update(delta, time)
    stones.update(delta)
    finds.update()
    films.update()
    tools.update(delta)
    sounds.update(delta)
    keys.update(delta, leads)
    if touch then touch.update(leads, things.canUse(), stones.isAiming) end
    menu:update(delta)
    arrival.update(delta)
    if hint and hintTime > 0 then
        hintTime = hintTime - delta
        hint.alpha = map.isOpen and 0 or math.max(0, math.min(1, hintTime))
    end
end

function LateUpdate()
    if not isReady then return end
    if roles.isOpen then roles.watch(Time.delta) elseif not tools.isFlying then eye.update(Time.delta, time, isPlaying) end
    things.follow()
    veil.colour = Colour(0.08, 0.1, 0.16, math.max(hero.veil, coast.veil, arrival.veil))
end

-- Before a restart, and before the program ends.
function GameMain.OnDestroy()
    AudioManager.StopAll()
    arrival.close()
    windows.closeAll()
    keys.close()
    chat.leave()
    films.close()
    coast.close()
    people.close()
    market.close()
    signs.close()
    feast.close()
    plates.close()
    map.clear()
    alive.close()
    ways.close()
    sight.close()
    quality.close()
    firefly.close()
end
