-- The coast round the town. It comes as she walks, soonest where she is about to be, and goes again behind her. Far places are a ride away.
local hero, ground, ways, eye, distance = require "bay.hero", require "bay.ground", require "bay.ways", require "bay.eye", require "bay.distance"

local coast = {
    places = { "town", "feast", "cove", "mill", "tower", "shrine" },
    veil = 0,                                           -- how dark the picture is while she is on her way, up to 1
    goal = nil,                                         -- what is written on the dark picture: a name in "words"
    carrier = nil,                                      -- what is seen below that on a ride: a thing out of "ui/things.txt"
}
-- The middle of each place, and the yaw in which she looks there ("face"). A "view" is where she arrives instead, for a first picture that says what the
-- place is. Pitch: degrees that the camera looks down at her then. Heart: what maps show of it beside her, if its middle is at its edge.
local stops <const> = {
    town = { x = hero.start.x, z = hero.start.z, face = 0, pitch = 4, heart = { x = -2, z = 20 } },
    feast = { x = -32, z = -87.2, face = 200 },
    cove = { x = -418, z = 18, face = 270, view = { x = -425.3, z = -22, face = -4, pitch = 5 } },
    mill = { x = 91, z = 311, face = 0, view = { x = 111, z = 303, face = 309.5, pitch = -10 } },
    tower = { x = -312, z = 500, face = 320, view = { x = -309, z = 492.5, face = 330, pitch = -10 } },
    shrine = { x = 618, z = -166, face = 160, view = { x = 608.9, z = -146.5, face = 155, pitch = -5 } },
}
coast.stops = stops
-- "launch.lua" replaces these two.
function coast.onThere() end                            -- called when all of the coast has come, before the splash screen goes
function coast.areAllThere() return true end            -- whether those who are at a place have come, too
local byCart <const> = { mill = true, tower = true }    -- no boat goes up there
local metresAhead <const> = 36                          -- while she walks, the ground there comes first
local secondsOfFade <const> = 0.35
local longestWait <const> = 10                          -- seconds for ground that she can stand on
local waitForPeople <const> = 5                         -- seconds for those who stand there
local secondsToRead <const> = 3.5                       -- a line on the dark picture
local usualPitch <const> = 12                           -- of the camera where she arrives, in degrees
local streams <const> = WS_WorldStreamProxy
local hereNow = Vector3(0, 0, 0)                        -- the middle of the coast that is there
local hereSoon = Vector3(0, 0, 0)                       -- the ground round this comes first
-- A ride: the picture gets dark, she is put there, the ground comes, and she arrives.
local stop                                              -- where she is going: one of "stops", a view, or where she was last time
local isView = false                                    -- whether that is a view
local isGroundAsked = false                             -- whether the ground there has been asked for: once the picture is dark
local isGroundThere = false
local secondsThere                                      -- since the ground has come
local secondsDark = 0                                   -- that the picture stays dark at least, after the ground has come
local placeBefore                                       -- where she was, in case that she can't stand there
local unseen = {}                                       -- functions for what else shall happen while the picture is dark
local whenThere                                         -- a function for what she does as soon as she has arrived

local isOpen                                            -- whether the coast is there, or is known not to come
local afterDark                                         -- from coast.darken: called in each frame from then on that the picture is dark
-- From towers and hills all of the ground is seen, up to the horizon.
local looksFarAbove <const> = 40                        -- metres over the sea
local looksNearBelow <const> = 30                       -- lower, so that it doesn't change to and fro
local looksFar = false

function coast.init()
    local function open()
        isOpen = true
        coast.goal = nil
        coast.onThere()
        GlobalEventManager.DispatchEvent(GlobalEventType.InitFinish)        -- the splash screen goes
    end
    if not Scene.findObject "SplashScreen" then         -- after a restart nothing else hides a town without land
        coast.veil, coast.goal = 1, "inSight"
    end
    coast.update(0)                                     -- notes where she is, for what comes first
    streams.InitDelegate()
    streams.CustomTracePosition = function() return hereNow end
    streams.m_kOnSceneLoadingMarkComplete = open
    streams.Init()
    local soonView = streams.CreateView(false, function() return hereSoon end)
    streams.SetViewRange(soonView, 60, 120, 240, 0, 0)  -- metres, for small things first, for the largest last
    local load = Scene.load("coast", SceneMode.add)
    if not load then return open() end                  -- why is in the log; the town can be played alone
    load.completed:add(function() if load.error then open() end end)
end

-- Where the stop of that name is, as the map of ways has it.
local function placeOf(name)
    local x, z = stops[name].x, stops[name].z
    return Vector3(x, TqSpace.GetHighestWalkHeight(x, z), z)
end

-- Whether she has room there for some metres all round, as on a hill to which no path leads: from there she gets down again.
local function canWalkAbout(place)
    for _, way in ipairs { Vector3(12, 0, 0), Vector3(-12, 0, 0), Vector3(0, 0, 12), Vector3(0, 0, -12) } do
        if not TqSpace.FindReachable(place, place + way, 6) then return false end
    end
    return true
end

function ground.leadsOn(place)
    local isKnown = TqSpace.IsWalkable(place)           -- else, as on steep rock, what lies beside it counts
    for _, name in ipairs(coast.places) do
        local there = placeOf(name)
        if TqSpace.FindReachable(isKnown and place or there, isKnown and there or place, isKnown and 3 or 6) then return true end
    end
    return isKnown and canWalkAbout(place)
end

-- The name of the place that is the nearest to somebody or something, and how many metres lie between them.
function coast.nearest(at)
    local nearest, least = nil, math.huge
    for _, name in ipairs(coast.places) do
        local far = distance.between(stops[name], at)
        if far < least then nearest, least = name, far end
    end
    return nearest, least
end

-- A ride to one of the places. Meanwhile: a function for what takes its time, called while the picture is dark. Afterwards: one for what she does there,
-- unless she changes her mind on the way. Says: the name of a line for the dark picture, in place of where she goes.
function coast.travel(name, meanwhile, afterwards, says)
    ways.stop()
    unseen[#unseen + 1] = meanwhile                     -- those of rides which she has just given up are still called, too
    whenThere = afterwards
    isView = stops[name].view ~= nil
    stop = stops[name].view or stops[name]
    isGroundAsked, isGroundThere = false, false
    coast.goal = says or name
    local from = coast.nearest(hero)
    if from == name then coast.carrier = nil            -- such as after the feast, or on a new evening
    elseif byCart[name] or byCart[from] then coast.carrier = "Lantern#FFB45A"
    else coast.carrier = "Boat#E07860" end
    secondsDark = says and secondsToRead or 0
end

-- Whether the ground is drawn up to the horizon depends on how high she is.
local function lookFar()
    local limit = looksFar and looksNearBelow or looksFarAbove
    local isHigh = hero.y > limit
    if isHigh == looksFar then return end
    looksFar = isHigh
    if looksFar then streams.SetupHorizonViewTerrainParams() else streams.SetupQuarterViewTerrainParams() end
end

-- She is there before the ground is: maps and the town's server know no other place.
local function putThere()
    placeBefore = placeBefore or { x = hero.x, y = hero.y, z = hero.z }        -- she may have changed her mind on the way
    hero.put(stop.x, stop.y or TqSpace.GetHighestWalkHeight(stop.x, stop.z), stop.z, stop.face)
    hereNow = Vector3(hero.x, hero.y, hero.z)           -- small things are there only close by, also in height
    hereSoon = hereNow
    lookFar()                                           -- now, while nobody sees the ground change
end

-- To her spawn point, where she was last time. Out on the coast there is no ground yet when the game begins, on a slow machine for a long time.
function coast.comeBack(x, y, z, face)
    local place = Vector3(x, y, z)
    if TqSpace.IsWalkable(place) and ground.isCutOff(place) then     -- she would be caught there: she begins above the cliff
        local isThere, toX, toY, toZ = TqSpace.FindReachable(placeOf "town", place, 150)
        if isThere then x, y, z = toX, toY, toZ end
    end
    if hero.stand(x, y, z, face) then return end
    stop = { x = x, y = y, z = z, face = face }
    isView = false
    whenThere = nil
    isGroundAsked, isGroundThere = false, false
    coast.veil = 1
    putThere()
end

local function arrive()
    eye.arrive(stop.pitch or usualPitch, isView)
    stop, placeBefore, coast.goal, coast.carrier = nil, nil, nil, nil
end

-- For what takes a while, such as a restart: the picture gets dark and says what comes, by a name in "words", and then it begins.
function coast.darken(name, call)
    coast.goal = name
    afterDark = call
end

-- The picture is dark already, and needn't get so.
function coast.stayDark() coast.veil = 1 end

function coast.isAway() return stop ~= nil or afterDark ~= nil end

-- The splash screen has gone, and the title is there.
function coast.isOpen() return isOpen end

-- The picture gets dark; then she is put there, and the ground begins to load.
local function leave(delta)
    if coast.veil < 1 then
        coast.veil = math.min(1, coast.veil + delta / secondsOfFade)
        return                                          -- goes on one frame later, when the dark has been seen: what follows can take a while
    end
    if not isOpen then return end
    isGroundAsked, isGroundThere = true, false
    local place = stop
    local calls = unseen
    unseen = {}
    for _, call in ipairs(calls) do call() end
    local isThere = hero.x == place.x and hero.z == place.z              -- after "comeBack" she is
    if not isThere then putThere() end
    streams.WaitForPlace(function()
        if stop ~= place then return end                -- she has changed her mind
        isGroundThere = true
        secondsThere = 0
    end)
end

-- The height of the ground where she arrives: near the height where she was last time, or whatever lies there between the highest hill and the sea.
local function findFloor()
    local floor = stop.y and ground.below(stop.x, stop.y + 1, stop.z, 4)
    return floor or ground.below(stop.x, 400, stop.z, 450)
end

-- The ground can be touched a moment after it is seen: this is tried in each frame until then.
local function tryToStand(delta)
    secondsThere = secondsThere + math.min(delta, 0.1)  -- a machine that is slow has fewer chances in a second
    if secondsThere < secondsDark then return end
    if not coast.areAllThere() and secondsThere < waitForPeople then return end
    local floor = findFloor()
    if floor and hero.stand(stop.x, floor, stop.z, stop.face) then
        arrive()
        local call = whenThere
        whenThere = nil
        if call then call() end
    elseif secondsThere > longestWait then
        local back = placeBefore or hero                -- a ride to where she stood already
        hero.put(back.x, back.y, back.z)
        arrive()
    end
end

function coast.update(delta)
    if afterDark then
        if coast.veil == 1 then return afterDark() end  -- one frame later, when it has been seen
        coast.veil = math.min(1, coast.veil + delta / secondsOfFade)
        return
    end
    if stop then
        if not isGroundAsked then leave(delta)
        elseif isGroundThere then tryToStand(delta) end
        return
    end
    if isOpen then coast.veil = math.max(0, coast.veil - delta / secondsOfFade) end
    lookFar()
    local ahead = hero.speed > 1 and metresAhead or 0
    local face = math.rad(hero.face)
    local part = math.min(1, delta)                     -- slowly: whoever only looks round doesn't call for all the ground there
    hereNow = Vector3(hero.x, hero.y, hero.z)
    local toX, toZ = hero.x + math.sin(face) * ahead, hero.z + math.cos(face) * ahead
    hereSoon = Vector3(hereSoon.x + (toX - hereSoon.x) * part, hero.y, hereSoon.z + (toZ - hereSoon.z) * part)
end

function coast.close()
    streams.m_kOnSceneLoadingMarkComplete, streams.CustomTracePosition = nil, nil
    if looksFar then streams.SetupQuarterViewTerrainParams() end
    looksFar = false
    streams.RemoveView(1)                               -- that round "hereSoon"
    streams.RemoveView(0)                               -- that round "hereNow", which "streams.Init" has made
    SceneStaticModelManager.Instance:OnLocalPlayerRemove()
    LC_WorldManager.Instance:ClearPlayer()
end

return coast
