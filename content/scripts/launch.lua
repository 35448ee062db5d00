-- The game begins here: the program calls Launch.Init once everything else runs, and again after every restart.
local hero, eye, keys, ui, words = require "bay.hero", require "bay.eye", require "bay.keys", require "bay.ui", require "bay.words"
local ways, sight, things, stones, plates = require "bay.ways", require "bay.sight", require "bay.things", require "bay.stones", require "bay.plates"
local signs, coast, feast, films = require "bay.signs", require "bay.coast", require "bay.feast", require "bay.films"
local chat, people, windows, menu, arrival = require "bay.chat", require "bay.people", require "bay.windows", require "bay.menu", require "bay.arrival"
local roles, tools, figure, evening = require "bay.roles", require "bay.tools", require "bay.figure", require "bay.evening"
local day, lessons, deeds, tasks, line = require "bay.day", require "bay.lessons", require "bay.deeds", require "bay.tasks", require "bay.line"
local folk, guests, moments, market, safely = require "bay.folk", require "bay.guests", require "bay.moments", require "bay.market", require "safely"
local bag = require "bay.bag"
local touch = LC_OnHookHelper.IsMobile() and require "bay.touch" or {}

Launch = {}

local isReady = false                                   -- the town is there
local isPlaying = false
local nextFrame                                         -- called before anything else of the next frame

-- ---- what joins several parts ----

-- Where one gets into a boat: on the quay for the ferry, else at the nearest point of the pier, which lies from x 1 to 3.1 and ends at z -23.4.
local function boardingPlace(at, stop)
    if stop == "town" then return { x = at.x, y = 1.3, z = at.z } end
    return { x = math.max(1, math.min(3.1, at.x)), y = 1.3, z = math.max(-23.4, at.z) }
end

-- The boat takes her where its sign says; the ferry, and the boat to a feast that hasn't begun, ask her where to.
local function board(stop)
    local asks = stop == "town" or (stop == "feast" and not evening.isFeast())
    if asks then menu.travel() else evening.travel(stop) end
end

-- The lamp in the boat to the feast.
local function hangLamp(hull)
    local lamp = Asset.load("people/wish-lantern", ObjectTemplate):instantiate(hull)
    lamp.transform.localPosition, lamp.transform.localScale = { 0, 0.2, -1.1 }, { 0.8, 0.8, 0.8 }
    lamp.transform:find "Dark".sceneObject.active, lamp.transform:find "Lit".sceneObject.active = false, true
    return lamp
end

-- What the hint says at a boat that always goes to one place: names in "bay.words".
local rides <const> = { cove = "toCove", shrine = "toShrine" }

-- Boats that take her along: a sign over each, and where one gets in.
local function hangSigns()
    for boat, stop in pairs { ["Boat 1"] = "cove", ["Boat 2"] = "shrine", ["Boat 3"] = "feast", Ferry = "town" } do
        local hull = Scene.findObject(boat).transform
        local above, at = SceneObject("Sign", hull).transform, hull.position
        above.localPosition = { 0, 1.25, 0 }
        local ashore = boardingPlace(at, stop)
        local thing = {
            place = ashore, height = 1.2, reach = stop == "town" and 5 or 2.2,            -- metres: she sees no hint yet where she begins
            says = function() return rides[stop] or (stop == "feast" and evening.isFeast() and "toMole") or "board" end,
            use = function() board(stop) end,
            update = function(self) self.place = hero.isOn(boat) and hero or ashore end,           -- it also takes along who stands in it
        }
        thing.sign = signs.add(above, stop, "boat", function() sight.meet(thing) end)          -- she goes there first, and may still think better of it
        if stop == "feast" then evening.setFerry(thing, hangLamp(hull)) end
        things.add(thing)
        sight.addPlace(thing, { x = at.x, y = at.y, z = at.z }, 0.8, 2)                         -- metres tall and broad
    end
end

local longestStep <const> = 0.05                        -- seconds that she goes on a way before she looks again where it leads
local brink <const> = 0.6                               -- seconds that she hesitates where the sea begins, before she jumps in

-- Leads her as the player wants: by keys, or on the way that she was told to go.
local function lead(delta)
    local right, ahead = keys.way()
    local isAiming = stones.lead(delta, right ~= 0 or ahead ~= 0)       -- a stone: meanwhile she stands
    if isAiming then right, ahead = 0, 0 end
    -- The key comes before her step, which in a long frame would lead her past whoever is greeted.
    if not isAiming and keys.went "Use" and not things.isMute then things.use() end
    if eye.isHeld() then return hero.move(delta, 0, 0, false, false) end        -- she has just found something, and comes to rest
    local yaw = math.rad(eye.yawOfWay(right, ahead))
    local sin, cos = math.sin(yaw), math.cos(yaw)
    local keyX, keyZ = right * cos + ahead * sin, ahead * cos - right * sin     -- where the keys lead her in the world
    local x, z = ways.lead(math.min(delta, longestStep), right, ahead)          -- where her way leads her; nothing without one
    eye.trail(delta, x and ways.ahead)
    while x and delta > longestStep do                  -- however slow the machine is, she sees the next corner in time
        hero.move(longestStep, x, z, keys.isDown "Stroll", false, keys.isDown "Hurry")
        delta = delta - longestStep
        x, z = ways.lead(math.min(delta, longestStep), 0, 0)
    end
    local wantsIntoSea = not x and hero.dares > brink
    local jumps = not isAiming and (keys.went "Jump" or wantsIntoSea)
    hero.move(delta, x or keyX, z or keyZ, keys.isDown "Stroll", jumps, keys.isDown "Hurry")
end

-- Moves her in each frame. While the player can't lead her she comes to rest; beside open windows she first goes to the end of her way.
local function steer(delta, leads)
    local top = windows.top()
    if leads then
        ways.allow(true)
        return lead(delta)
    end
    local isBesideWindow = top ~= nil and top.frame ~= nil      -- nothing else that covers the game has a frame
    ways.allow(isBesideWindow and not coast.isAway() and not tools.isFlying and not eye.isHeld())
    stones.drop()
    while delta > 0 and not coast.isAway() do
        local now = math.min(delta, longestStep)        -- seconds of this step
        local x, z
        if ways.goesOn then
            x, z = ways.lead(now, 0, 0)
            eye.trail(now, x and ways.ahead)
        end
        if not x then now = delta end
        hero.move(now, x or 0, z or 0, false, false)
        delta = delta - now
    end
end

-- Invites the friends whose lanterns burn. Some of them are a pair, with a look for each of both.
local function invite()
    for _, friend in ipairs(folk.all) do
        for number, look in ipairs(friend.wants and friend.looks or {}) do
            local guest = feast.invite(look, friend.who, number)
            if number == 1 then evening.expect(friend.who, guest) end
        end
    end
end

-- The feast in each frame: who is there, and whether lanterns rise.
local function celebrate(delta)
    feast.gather(not evening.areAllHome())
    local isNearMole = hero.z < feast.z + 30            -- metres from its middle towards the town
    if isNearMole and feast.friends == 0 and evening.isFeast() then invite() end
    local from = Camera.main.transform.position
    feast.update(delta, from.x, from.z, hero)
    if not arrival.isOpen then feast.glow(evening.isOver() and not evening.areAllHome() and day.isNight()) end
end

-- In a cutscene another figure plays her part.
function arrival.onBegin() hero.setAway(true) end

-- Plays a cutscene, and calls done() when it is over. Without a name it is her arrival. Others: objects that play a part in it, by the names of the parts.
local function playScene(done, name, others)
    films.rest()
    arrival.play(function()
        hero.setAway(false)
        films.goOn()
        done()
    end, name, others)
end

-- The cutscene of the feast. It begins before anything else of a frame: else small map and hints would be seen over it for a moment.
function evening.onFeast()
    tasks.rest()
    nextFrame = function()
        day.darken()
        playScene(function()
            arrival.cut()                               -- the cutscene ends far out: the camera would fly back through two thousand people
            feast.release()
            day.goOn()
            coast.travel("feast", nil, nil, "theEnd")   -- she gets out there once more, after the last words
            coast.stayDark()
        end, "Feast", { Rising = feast.lanterns() })
    end
end

local function areAllThere() return feast.isWhole() and people.isWhole() and market.isWhole() end
coast.onThere = sight.rehearse
coast.areAllThere = areAllThere
arrival.areAllThere = areAllThere
windows.isAway = coast.isAway

-- She has something to say as soon as she is out of the sea.
local secondsInSea <const> = 1.8
function hero.onPlunge() require "bay.account".say(words.wet, secondsInSea) end

-- A click on the map leads her there, on foot or by boat.
require "bay.map".reach = evening.reach

-- What covers the game, for "bay.windows", while she looks at the lights of the town. Escape ends that.
local lights <const> = { hidesSigns = true, leave = eye.goOn }
local secondsOfLights <const> = 7

-- Once the last lantern burns she sees all the lights of the town from the water, wherever she stands. The bell rings, and whoever is in sight waves.
function evening.onLast()
    day.darken()
    local function comeBack()
        windows.uncover(lights)
        arrival.tell(nil)
        day.goOn()
        day.clear()
        arrival.cut()
    end
    windows.cover(lights)
    moments.gaze(math.huge, comeBack)                   -- the camera is there already while it is dark …
    arrival.cut(function()
        moments.gaze(secondsOfLights, comeBack)         -- … and only now the seconds count
        arrival.tell(words.toFeast)
        things.ring()
        people.cheer()
        market.cheer()
    end)
end

function evening.onAnew()
    tasks.anew()
    feast.douse()
    require "bay.finds".anew()
    day.goOn(true)
end

-- Each evening begins with her arrival, where somebody watches.
function evening.onArrival() if App.hasWindow then playScene(function() end, "Arrival") end end

-- ---- the parts ----

-- Begun in this order, updated in it in each frame, and closed the other way round; each has those of "init", "update" and "close" that it needs.
-- An update gets the seconds, and whether the player leads her. What covers the game is known to "bay.windows" and needs nothing more here.
local parts <const> = {
    require "bay.quality", { init = function() feast.init(guests.meet) end, update = celebrate, close = feast.close },
    day,                                                -- knows the lamps that are there by now
    hero, { update = steer }, plates, eye, touch, keys, things, sight, ways, signs, { init = hangSigns }, require "bay.gate", require "bay.map",
    people, market, require "bay.diary", require "bay.mirror", films,
    require "bay.gulls", require "bay.alive", require "bay.far", require "bay.firefly", stones,
    windows, require "bay.bag", tasks, require "bay.shop", require "bay.almanac",
    require "bay.finds", require "bay.stalls", evening, require "bay.arrange", require "bay.hud",
    menu, roles, line, { init = function() chat.init(people.signature, people.name) end, update = chat.update, close = chat.close },
    require "bay.sounds", tools, arrival, lessons, coast, deeds,
}

function menu.onStart()
    isPlaying = true
    menu.leaveTitle()
    if hero.titlePlace then arrival.cut(eye.turnFree) else eye.turnFree() end        -- not where the title shows her: dark until all there can be seen
    if arrival.isDue() then playScene(lessons.begin) else lessons.begin() end
end

-- ---- what hides the picture ----

local veil                                              -- lies over all of the picture
local goal                                              -- names the place to which she travels, until the picture is clear again
local carrier                                           -- a picture below that: the boat, or the lantern of the cart
local shown                                             -- which of them that is: the last "coast.carrier"
local secondsOnWay = 0                                  -- since the picture was clear
local dark = 0                                          -- how much the veil hides: 0 nothing, 1 all
local secondsToWait <const> = 2                         -- the longest that it stays dark until all are there whom she will see
local secondsToOpen <const> = 0.35                      -- from dark to clear, at the soonest
local secondsWaited = 0                                 -- since anything else than missing people kept it dark

local function makeVeil()
    veil = ui.veil()
    goal = ui.label(veil.transform, 40, 0, 0, 1000, ui.paper, TextAlign.centre, { 0.5, 0.5 })
    carrier = ui.pin(SceneObject("Carrier", veil.transform):add(Image), 0, 0, 112, 112, { 0.5, 0.5 })
    carrier.pointerTarget, carrier.sceneObject.active = false, false
end

function sight.isDark() return dark > 0.5 end

-- Where she travels, and how: both stay until the picture is clear again.
local function tellRide(delta)
    if coast.goal then
        goal.text = words[coast.goal]
        carrier.sceneObject.active = coast.carrier ~= nil
        if coast.carrier and coast.carrier ~= shown then
            shown = coast.carrier
            local thing = bag.thing(shown)
            carrier.sprite, carrier.colour = thing.picture, thing.colour
        end
    elseif dark == 0 then
        if secondsOnWay == 0 then return end
        goal.text, secondsOnWay = "", 0
        carrier.sceneObject.active = false
        return
    end
    secondsOnWay = secondsOnWay + math.min(delta, 0.1)  -- it doesn't leap after a slow frame
    carrier.transform.anchoredPosition = { 80 * secondsOnWay - 120, 5 * math.sin(2.6 * secondsOnWay) - 110 }
    carrier.transform.localEulerAngles = { 0, 0, 6 * math.sin(1.9 * secondsOnWay) }
end

local function drawVeil(delta)
    local wanted = math.max(hero.veil, coast.veil, arrival.veil)
    secondsWaited = wanted == 1 and 0 or secondsWaited + delta
    local mayWait = dark == 1 and secondsWaited < secondsToWait
    if mayWait and not areAllThere() then wanted = 1 end
    dark = math.max(wanted, dark - delta / secondsToOpen)
    tellRide(delta)
    goal.alpha, carrier.alpha = dark, dark
    local isShown = dark > 0
    if veil.sceneObject.active ~= isShown then veil.sceneObject.active = isShown end           -- unseen it would cost as much as all the panels
    if isShown then
        veil.colour = Colour(0.08, 0.1, 0.16, dark)
        veil.pointerTarget = coast.isAway()             -- no click gets through to what it hides
    end
end

-- ---- what the program calls ----

function Launch.Init()
    local splash = Scene.findObject "SplashScreen"
    if splash then splash:getBelow(Label).text = words.title end
    ways.prepare()
    Scene.load("town").completed:add(function()
        DOTS_DotsAnimationProxy.Init()
        figure.byJobs = true
        for _, part in ipairs(parts) do
            if part.init then part.init() end
        end
        makeVeil()
        isReady = true
    end)
end

-- The list of showcases calls these two: whoever has had a look at a showcase plays on.
function Launch.IsPlayed() return isPlaying end
function Launch.GoOn() require "bay.account".play(menu.onStart) end

function Update(delta)
    if not isReady then return end
    local first = nextFrame
    nextFrame = nil
    safely(first)
    local top = windows.top()
    local leaves = keys.went "Menu"
    if not leaves and top and top.hasField then leaves = Input.wentDown(Key.escape) end     -- who writes has no other keys
    if leaves and not windows.leave() and not eye.goOn() then menu.open() end           -- a talk ends first
    if not Camera.main then return end                  -- somebody has switched the camera off: the game rests until it is on again
    local leads = not windows.top() and not coast.isAway() and not tools.isFlying and not eye.isHeld()
    for number = 1, #parts do safely(parts[number].update, delta, leads) end              -- an error in one of them stops none of the others
end

function LateUpdate()
    if not isReady or not Camera.main then return end
    if roles.isOpen then
        safely(roles.watch, Time.delta)
    elseif not tools.isFlying then
        safely(eye.move, Time.delta, isPlaying and not arrival.isAwaited)
    end
    safely(plates.follow)
    safely(things.follow)
    safely(sight.follow)
    drawVeil(Time.delta)
end

-- Before a restart, and before the program ends.
function GameMain.OnDestroy()
    AudioManager.StopAll()
    for number = #parts, 1, -1 do
        safely(parts[number].close)                     -- here, too
    end
end
