-- The game begins here: the program calls Launch.Init once everything else runs, and again after every restart.
local hero, eye, keys, ui, words = require "bay.hero", require "bay.eye", require "bay.keys", require "bay.ui", require "bay.words"
local ways, sight, things, stones, plates = require "bay.ways", require "bay.sight", require "bay.things", require "bay.stones", require "bay.plates"
local signs, coast, feast, films = require "bay.signs", require "bay.coast", require "bay.feast", require "bay.films"
local chat, people, windows, menu, arrival = require "bay.chat", require "bay.people", require "bay.windows", require "bay.menu", require "bay.arrival"
local roles, tools, figure, evening = require "bay.roles", require "bay.tools", require "bay.figure", require "bay.evening"
local day, lessons, deeds, tasks, line = require "bay.day", require "bay.lessons", require "bay.deeds", require "bay.tasks", require "bay.line"
local folk, guests, moments, market, safely = require "bay.folk", require "bay.guests", require "bay.moments", require "bay.market", require "safely"
local touch = LC_OnHookHelper.IsMobile() and require "bay.touch" or {}

Launch = {}

local isReady = false                                   -- the town is there
local isPlaying = false
local nextFrame                                         -- called before anything else of the next frame

-- ---- what joins several parts ----

-- Where one gets into a boat: on the quay for the ferry, else at the nearest point of the pier.
local function boardingPlace(at, stop)
    if stop == "town" then return { x = at.x, y = 1.3, z = at.z } end
    return { x = math.max(1, math.min(3.1, at.x)), y = 1.3, z = math.max(-23.4, at.z) }
end

local function board(stop)
    if stop == "feast" and evening.isFeast() then evening.travel(stop) else menu.travel() end
end

local function hangLamp(hull)
    local lamp = Asset.load("people/wish-lantern", ObjectTemplate):instantiate(hull)
    lamp.transform.localPosition, lamp.transform.localScale = { 0, 0.2, -1.1 }, { 0.8, 0.8, 0.8 }
    lamp.transform:find "Dark".sceneObject.active, lamp.transform:find "Lit".sceneObject.active = false, true
    return lamp
end

-- Boats that take her along: a sign over each, and where one gets in.
local function hangSigns()
    for boat, stop in pairs { ["Boat 1"] = "cove", ["Boat 2"] = "shrine", ["Boat 3"] = "feast", Ferry = "town" } do
        local hull = Scene.findObject(boat).transform
        local above, at = SceneObject("Sign", hull).transform, hull.position
        above.localPosition = { 0, 1.25, 0 }
        local thing = {
            place = boardingPlace(at, stop), height = 1.2, reach = stop == "town" and 5 or 2.2,            -- metres; where she begins is further off
            says = function() return stop == "feast" and evening.isFeast() and "toMole" or "board" end,
            use = function() board(stop) end,
        }
        thing.sign = signs.add(above, stop, "boat", function() sight.meet(thing) end)          -- she goes there first, and may still think better of it
        if stop == "feast" then evening.setFerry(thing, hangLamp(hull)) end
        things.add(thing)
        sight.addPlace(thing, { x = at.x, y = at.y, z = at.z }, 0.8, 2)
    end
end

local longestStep <const> = 0.05                        -- seconds that she goes on a way before she looks again where it leads
local brink <const> = 0.6                               -- seconds that she hesitates where the sea begins, before she jumps in

-- Leads her as the player wants: by keys, or on the way that she was told to go.
local function lead(delta)
    local right, ahead = keys.way()
    local isAiming = stones.lead(delta, right ~= 0 or ahead ~= 0)
    if isAiming then right, ahead = 0, 0 end
    local yaw = math.rad(eye.yawOfWay(right, ahead))
    local sin, cos = math.sin(yaw), math.cos(yaw)
    local keyX, keyZ = right * cos + ahead * sin, ahead * cos - right * sin     -- where the keys lead her in the world
    local x, z = ways.lead(math.min(delta, longestStep), right, ahead)
    eye.trail(delta, x and ways.ahead)
    while x and delta > longestStep do                  -- however slow the machine is, she sees the next corner in time
        hero.move(longestStep, x, z, keys.isDown "Stroll", false, keys.isDown "Hurry")
        delta = delta - longestStep
        x, z = ways.lead(math.min(delta, longestStep), 0, 0)
    end
    local wantsIntoSea = not x and hero.dares > brink
    local jumps = not isAiming and (keys.went "Jump" or wantsIntoSea)
    hero.move(delta, x or keyX, z or keyZ, keys.isDown "Stroll", jumps, keys.isDown "Hurry")
    if not isAiming and keys.went "Use" and not things.isMute then things.use() end
end

-- Where nobody leads her she comes to rest; beside open windows only at the end of her way.
local function steer(delta, leads)
    local top = windows.top()
    if leads then
        ways.allow(true)
        return lead(delta)
    end
    local isBesideWindow = top ~= nil and top.frame ~= nil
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

-- Invites the friends whose lanterns burn; some of them are a pair.
local function invite()
    for _, friend in ipairs(folk.all) do
        for which, look in ipairs(friend.wants and friend.looks or {}) do
            local guest = feast.invite(look, friend.who, which)
            if which == 1 then evening.expect(friend.who, guest) end
        end
    end
end

local function celebrate(delta)
    feast.gather(not evening.areAllHome())
    if feast.friends == 0 and hero.z < feast.z + 30 and evening.isFeast() then invite() end
    local from = Camera.main.transform.position
    feast.update(delta, from.x, from.z, hero)
    if not arrival.isOpen then feast.glow(evening.isOver() and not evening.areAllHome() and day.isNight()) end
end

-- She plays her part in a cutscene, and is led again when it is over.
function arrival.onBegin() hero.setAway(true) end

local function playScene(done, name, others)
    films.rest()
    arrival.play(function()
        hero.setAway(false)
        films.goOn()
        done()
    end, name, others)
end

-- Before anything else of a frame: else small map and hints would be seen over it.
function evening.onFeast()
    tasks.rest()
    nextFrame = function()
        day.darken()
        playScene(function()
            arrival.cut()                               -- it ends far out, and two thousand people stand on the way back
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
function hero.onPlunge() require "bay.account".say(words.wet, 1.8) end

-- How a click on the map leads her there.
require "bay.map".reach = evening.reach

local lights <const> = { isWhole = true, leave = eye.goOn }             -- for "bay.windows"

-- Wherever she stands, she sees all the lights of the town from the water, and nothing over them. The bell rings, and whoever is in sight waves.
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
    moments.gaze(math.huge, comeBack)                       -- she looks there, and it is dark until they have come
    arrival.cut(function()
        moments.gaze(7, comeBack)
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
    if hero.titled then arrival.cut(eye.greet) else eye.greet() end        -- she is elsewhere, and those round her come first
    if arrival.isDue() then playScene(lessons.begin) else lessons.begin() end
end

-- ---- what hides the picture ----

local veil                                              -- lies over all of the picture
local goal                                              -- names the place to which she travels
local dark = 0                                          -- how much the veil hides: 0 nothing, 1 all
local secondsToWait <const> = 2                         -- the longest that it stays dark until all are there whom she will see
local secondsToOpen <const> = 0.35                      -- from dark to clear, at the soonest
local secondsWaited = 0                                 -- since nothing but those who are still to come keeps it dark

local function makeVeil()
    veil = ui.veil()
    goal = ui.label(veil.transform, 40, 0, 0, 1000, ui.paper, TextAlign.centre, { 0.5, 0.5 })
end

function sight.isDark() return dark > 0.5 end

local function drawVeil(delta)
    if coast.goal then goal.text = words[coast.goal] end
    goal.alpha = coast.veil
    local wanted = math.max(hero.veil, coast.veil, arrival.veil)
    secondsWaited = wanted == 1 and 0 or secondsWaited + delta
    if dark == 1 and secondsWaited < secondsToWait and not areAllThere() then wanted = 1 end
    dark = math.max(wanted, dark - delta / secondsToOpen)
    local isShown = dark > 0
    if veil.sceneObject.active ~= isShown then veil.sceneObject.active = isShown end           -- it would cost as much as all the panels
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

-- For the list of showcases: whoever has had a look at one plays on.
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
    if not Camera.main then return end                  -- somebody has closed the world's eye: it rests until that opens again
    local leads = not windows.top() and not coast.isAway() and not tools.isFlying and not eye.isHeld()
    for number = 1, #parts do safely(parts[number].update, delta, leads) end              -- whatever one of them lacks, the others still have this frame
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
        safely(parts[number].close)                     -- whatever one of them lacks, the others still give back what they hold
    end
end
