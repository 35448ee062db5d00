-- The coast round the town. It comes as she walks, soonest where she is about to be, and goes again behind her. Far places are a ride away.
local hero, ground, ways, eye = require "bay.hero", require "bay.ground", require "bay.ways", require "bay.eye"

-- Veil: how much hides the picture while she is on her way.
local coast = { veil = 0, places = { "town", "feast", "cove", "mill", "tower", "shrine" } }
-- The middle of each place: x, z, where one looks, perhaps the height. A view is where she arrives instead, for a first picture that says what the place is.
local stops <const> = {
    town = { hero.start.x, hero.start.z, 0, pitch = 4 }, feast = { -32, -87.2, 200 },
    cove = { -418, 18, 270, view = { -425.3, -22, -4, pitch = 5 } }, mill = { 91, 311, 0, view = { 111, 303, 309.5, pitch = -10 } },
    tower = { -312, 500, 320, view = { -309, 492.5, 330, pitch = -10 } }, shrine = { 618, -166, 160, view = { 608.9, -146.5, 155, pitch = -5 } },
}
coast.stops = stops
function coast.onThere() end                            -- all of it has come, and the splash screen goes next
function coast.areAllThere() return true end            -- whether those who are at a place have come, too
local ahead <const>, fade <const> = 36, 0.35            -- metres, seconds
local longest <const>, polite <const>, reads <const> = 10, 5, 3.5        -- seconds: the longest wait for a ground, and for those who stand on it; for a line
local streams <const> = WS_WorldStreamProxy
local here, soon = Vector3(0, 0, 0), Vector3(0, 0, 0)
local stop, isThere, waited                             -- where she is going, whether all of it has come, and how long ago
local isView = false                                    -- whether she arrives there to see what the place is
local least = 0                                         -- seconds that it is dark from then on
local from, isOpen                                      -- where she was; whether the coast is there at all
local unseen                                            -- what else shall happen while the picture is dark
local whenThere                                         -- what she does as soon as she has got out
local afterDark                                         -- what ends this picture
local above <const>, below <const> = 40, 30             -- metres over the sea from which she looks far, and from which she no longer does
local looksFar = false

function coast.init()
    local function open()
        isOpen, coast.goal = true, nil
        coast.onThere()
        GlobalEventManager.DispatchEvent(GlobalEventType.InitFinish)        -- the splash screen goes
    end
    if not Scene.findObject "SplashScreen" then coast.veil, coast.goal = 1, "inSight" end       -- after a restart nothing else hides a town without land
    coast.update(0)
    streams.InitDelegate()
    streams.CustomTracePosition = function() return here end
    streams.m_kOnSceneLoadingMarkComplete = open
    streams.Init()
    streams.SetViewRange(streams.CreateView(false, function() return soon end), 60, 120, 240, 0, 0)
    local load = Scene.load("coast", SceneMode.add)
    if not load then return open() end                  -- why is in the log; the town can be played alone
    load.completed:add(function() if load.error then open() end end)
end

-- The place that is the nearest to somebody or something, and how many metres lie between them.
function coast.nearest(at)
    local best, nearest = nil, math.huge
    for _, name in ipairs(coast.places) do
        local far = math.sqrt((stops[name][1] - at.x) ^ 2 + (stops[name][2] - at.z) ^ 2)
        if far < nearest then best, nearest = name, far end
    end
    return best, nearest
end

-- A ride to one of the places: the picture comes back when everything round it is there. What takes its time can be done meanwhile,
-- and something else afterwards, unless she changes her mind on the way. Says: a line for the dark picture, by its name, in place of where she goes.
function coast.travel(name, meanwhile, afterwards, says)
    ways.stop()
    unseen, whenThere = meanwhile or unseen, afterwards
    stop, isView, isThere, coast.goal, least = stops[name].view or stops[name], stops[name].view ~= nil, nil, says or name, says and reads or 0
end

-- On towers and hills the ground is there in one piece up to the horizon: calm far away, and as fine as ever near by.
local function lookFar()
    local isHigh = hero.y > (looksFar and below or above)
    if isHigh == looksFar then return end
    looksFar = isHigh
    if looksFar then streams.SetupHorizonViewTerrainParams() else streams.SetupQuarterViewTerrainParams() end
end

-- On her way she counts as being there: maps and the town's server know no other place.
local function setOut()
    from = from or { hero.x, hero.y, hero.z }           -- she may have changed her mind on the way
    hero.put(stop[1], stop[4] or TqSpace.GetHighestWalkHeight(stop[1], stop[2]), stop[2], stop[3])
    here = Vector3(hero.x, hero.y, hero.z)              -- small things are there only close by, also in height
    soon = here
    lookFar()                                           -- while nobody sees it
end

-- To her spawn point, where she was last time. Out on the coast there is no ground yet when the game begins, on a slow machine for a long time.
function coast.comeBack(x, y, z, face)
    if hero.stand(x, y, z, face) then return end
    stop, isView, isThere, coast.veil, whenThere = { x, z, face, y }, false, nil, 1, nil
    setOut()
end

local function getOut()
    eye.arrive(stop.pitch or 12, isView)
    stop, from, coast.goal = nil, nil, nil
end

-- For what takes a while: the picture says what comes, and is dark before it begins.
function coast.darken(name, call) coast.goal, afterDark = name, call end

function coast.isAway() return stop ~= nil or afterDark ~= nil end

-- The splash screen has gone, and the title is there.
function coast.isOpen() return isOpen end

local function ride(delta)
    if isThere == nil then
        coast.veil = math.min(1, coast.veil + delta / fade)
        if coast.veil < 1 or not isOpen then return end
        isThere = false
        local work, place = unseen, stop
        unseen = nil
        if work then work() end
        if hero.x ~= place[1] or hero.z ~= place[2] then setOut() end
        streams.WaitForPlace(function() if stop == place then isThere, waited = true, 0 end end)       -- she may have changed her mind
    elseif isThere then                                 -- the ground can be touched a moment after it is seen
        local floor = stop[4] and ground.below(stop[1], stop[4] + 1, stop[2], 4) or ground.below(stop[1], 400, stop[2], 450)
        waited = waited + math.min(delta, 0.1)          -- a machine that is slow has fewer chances in a second
        if waited < least or not coast.areAllThere() and waited < polite then return end
        if floor and hero.stand(stop[1], floor, stop[2], stop[3]) then
            getOut()
            local call = whenThere
            whenThere = nil
            if call then call() end
        elseif waited > longest then
            hero.put(from[1], from[2], from[3])
            getOut()
        end
    end
end

function coast.update(delta)
    if afterDark then
        if coast.veil == 1 then return afterDark() end  -- one frame later, when it has been seen
        coast.veil = math.min(1, coast.veil + delta / fade)
        return
    end
    if stop then return ride(delta) end
    if isOpen then coast.veil = math.max(0, coast.veil - delta / fade) end
    lookFar()
    local far, face = hero.speed > 1 and ahead or 0, math.rad(hero.face)
    local near = math.min(1, delta)                     -- whoever only looks round doesn't call for all that is there
    here = Vector3(hero.x, hero.y, hero.z)
    soon = Vector3(soon.x + (hero.x + math.sin(face) * far - soon.x) * near, hero.y, soon.z + (hero.z + math.cos(face) * far - soon.z) * near)
end

function coast.close()
    streams.m_kOnSceneLoadingMarkComplete, streams.CustomTracePosition = nil, nil
    if looksFar then streams.SetupQuarterViewTerrainParams() end
    looksFar = false
    streams.RemoveView(1)
    streams.RemoveView(0)
    SceneStaticModelManager.Instance:OnLocalPlayerRemove()
    LC_WorldManager.Instance:ClearPlayer()
end

return coast
