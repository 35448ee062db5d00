-- The evening market on the quay: people who sell, talk, work, sit and stroll, each dressed otherwise. They come and go while nobody looks;
-- once all lanterns burn they are there at any hour.
local figure, hero, day, quality, turns = require "bay.figure", require "bay.hero", require "bay.day", require "bay.quality", require "bay.turns"
local bearing, evening, arrival, coast = require "bay.bearing", require "bay.evening", require "bay.arrival", require "bay.coast"
local plates, looks, sightline = require "bay.plates", require "bay.looks", require "bay.sightline"

local market = {}
-- Hours of the day.
local opens <const> = 15.5
local ends <const> = 19.8
-- Heights of the ground, in metres.
local quay <const> = 1.25
local square <const> = 4.87
-- Those who stroll do it along the quay, which lies from west to east. They walk out to the east on one way, and back on another.
local pace <const> = 1.1                                -- metres a second
local west <const> = -21.5                              -- x of its ends
local east <const> = 16.5
local outZ <const> = 1.62                               -- z of the way out …
local backZ <const> = 2.36                              -- … and of the way back
local brinkZ <const> = 0.8                              -- who passes others goes no farther to the south: there the quay ends …
local standersZ <const> = 3.15                          -- … and no farther to the north: there people stand about
local legsPace <const> = 1.3                            -- metres a second for which walking legs are made
local roomToPass <const> = 0.75                         -- metres that somebody needs beside others
local roomForHer <const> = 1.1                          -- metres that somebody needs beside her, or she would seem to have two heads
local namedWithin <const> = 10                          -- metres from her within which there are names, which leave faces free
local secondsToSettle <const> = 4                       -- until all are busy, out of step
local secondsToWave <const> = 2.2

-- ---- who is there, and in what clothes ----

local hairs <const> = { "fringe", "knot", "tail", "long" }
local dyes <const> = { "brown", "black", "red", "grey", "blond" }
local tops <const> = { "shirt", "vest", "coat", "sailor-jacket" }
local cloths <const> = { "teal", "rust", "navy", "green", "cream", "plum", "mustard", "slate" }
local legs <const> = {
    "trousers_brown", "skirt_rust", "trousers_slate", "skirt_blue", "trousers_sand",
    "skirt_green", "trousers_cream", "skirt_sand", "trousers_plum",
}
local hats <const> = { "cap_navy", false, "straw-hat_red", false, "scarf_white", "cap_grey", false, "straw-hat_blue", "scarf_rose", false, "cap_red" }
local overs <const> = { false, "neckerchief_red", "apron_white", false, "neckerchief_blue", "apron_brown", "neckerchief_yellow" }
local skins <const> = { "fair", "tan", "rosy", "brown", "dark" }
local backs <const> = { false, "satchel_brown", false, "back-basket_straw", false, "satchel_green" }
local tools <const> = { ["Standby Sweeping"] = "broom_wood", ["Standby Fishing"] = "rod_wood", ["Standby Hammering"] = "hammer_iron" }

local people = {}                                       -- all who can be there, by their numbers; they have a "figure" while they are there
-- Whoever is busy is asked in each frame. The others take turns: each is asked once in some frames, and walks straight on in between.
local busy = {}                                         -- true, by the numbers of those who are
local time = 0
local frame = 0
local framesBetweenTurns <const> = 8

-- Sizes, builds and paces, against those of an ordinary figure: "count" of them from the least on, each larger by a "step". The next person has the
-- one that lies "skip" farther on.
local sizes <const> = { least = 0.94, count = 13, step = 0.01, skip = 7 }
local childSizes <const> = { least = 0.62, count = 4, step = 0.03, skip = 1 }
local builds <const> = { least = 0.94, count = 9, step = 0.025, skip = 5 }
local paces <const> = { least = 0.88, count = 17, step = 0.015, skip = 11 }

local function measure(range, number) return range.least + (number * range.skip % range.count) * range.step end

-- Everybody's look follows from his number. It goes through each list in another way, so that no two people are alike.
local function inventLook(number, act, holds)
    local function take(list, skip) return list[(number * skip) % #list + 1] end    -- the next person's lies "skip" farther on
    local function takeShared(list, count) return list[(number // count) % #list + 1] end   -- so many people in a row have the same
    local skin, hair, dye = take(skins, 2), take(hairs, 1), takeShared(dyes, #hairs)
    local hasBroadHead, hasBeard = number % 3 == 0, number % 2 == 0     -- every third one; every other man
    local isChild = act == "Walking" and number % 5 == 2                -- every fifth number, if he strolls
    local look = {
        skin = skin, head = (hasBroadHead and "head-broad_" or "head_") .. skin,
        hair = "hair-" .. hair .. "_" .. dye,
        top = takeShared(tops, 3) .. "_" .. take(cloths, 3),
        legs = take(legs, 2),
        hat = take(hats, 4) or nil,
        over = take(overs, 3) or nil,
        back = act ~= "Sitting" and take(backs, 5) or nil,
        seat = act == "Sitting" and "stool_wood" or nil,
        right = tools[act], left = holds,
        size = measure(isChild and childSizes or sizes, number), build = measure(builds, number),
    }
    local isMan = hair == "fringe" and look.legs:find "trousers" and not isChild
    if isMan and hasBeard then look.face = "beard_" .. dye end
    return look
end

-- Adds somebody who can be there, at x and z; on the quay if no y is given. Face: his yaw; act: the animation that he plays; holds: what he has in his left
-- hand.
local function add(who)
    local number = #people + 1
    people[number] = {
        x = who.x, y = who.y or quay, z = who.z, face = who.face, act = who.act,
        look = inventLook(number, who.act, who.holds),
        pace = measure(paces, number), asideX = 0, asideZ = 0,
    }
    return people[number]
end

-- Two who talk with each other, on both sides of x and z. Face: the yaw of the first one; holds: what the second one has in his hand.
local function talk(pair)
    local toSecondX, toSecondZ = math.sin(math.rad(pair.face)) * 0.48, math.cos(math.rad(pair.face)) * 0.48
    add { x = pair.x - toSecondX, z = pair.z - toSecondZ, y = pair.y, face = pair.face, act = "Standby Talking" }
    local bothTalk = #people % 4 == 1                   -- in every other pair
    add {
        x = pair.x + toSecondX, z = pair.z + toSecondZ, y = pair.y, face = pair.face + 180,
        act = bothTalk and "Standby Talking" or "Idle", holds = pair.holds,
    }
end

-- Somebody on a stool with something to sell, and somebody who looks at it.
local function sell(x, z, goods)
    add { x = x, z = z, face = 180, act = "Sitting", holds = goods }
    add { x = x + 0.25, z = z - 1, face = -10, act = "Idle" }           -- who talks reaches out, into the face of whoever sits there
end

-- The z of the way on which somebody strolls. Both ways lead round the fire, and what is stacked beside the bell.
local function laneOf(person)
    local lane = person.way > 0 and outZ or backZ
    local isBesideFire = person.x > -7.6 and person.x < 0.8
    return isBesideFire and lane - 0.42 or lane
end

-- Somebody who strolls. He has a "way": 1 while he walks out, to the east, and -1 while he walks back.
local function addStroller(x, way, holds)
    local person = add { x = x, z = 0, face = 0, act = "Walking", holds = holds }
    person.way = way
    person.z, person.face = laneOf(person), way * 90
end

-- Their looks follow from the order in which they are added.
local function arrange()
    for number, x in ipairs { -20.6, -18.4, -14.2, 14.2, 16.4 } do sell(x, 4.2, number % 2 == 0 and "basket_fish" or "basket_bread") end
    talk { x = -16.3, z = 3.45, face = 70 }
    talk { x = -12.2, z = 3.5, face = 75, holds = "basket_bread" }
    talk { x = -10, z = 3.5, face = 100 }
    talk { x = -4.5, z = 3.5, face = 150, holds = "basket_fish" }
    talk { x = 4.1, z = 3.5, face = 60 }
    talk { x = 9.3, z = 3.4, face = 95, holds = "basket_bread" }
    talk { x = 12.2, z = 3.5, face = 70 }
    talk { x = -9.5, z = 13.1, y = square, face = 80 }
    talk { x = 7.6, z = 13.2, y = square, face = 120, holds = "basket_bread" }
    -- Two by the fire.
    add { x = -7.4, z = 3.7, face = 130, act = "Idle", holds = "hand-lantern_brass" }
    add { x = -5.5, z = 3.85, face = 225, act = "Idle" }
    -- They fish from the brink, nearly to the south, each in a direction of his own.
    for _, x in ipairs { -17.8, -10.4, 12.6 } do add { x = x, z = 0.95, face = 180 + x, act = "Standby Fishing" } end
    add { x = -8, z = 4.25, face = 200, act = "Standby Sweeping" }
    add { x = 10.8, z = 4.1, face = 160, act = "Standby Sweeping" }
    add { x = -19.4, z = 0.9, y = 1.36, face = 183, act = "Standby Hammering" }
    -- Six walk out and six back, evenly far apart.
    local apart = (east - west) / 6
    for number = 1, 12 do
        local isOnWayOut = number <= 6
        local x = west + (isOnWayOut and number - 0.5 or number - 6.5) * apart
        local holds
        if number % 3 == 0 then holds = "basket_fish" elseif number % 4 == 1 then holds = "hand-lantern_brass" end
        addStroller(x, isOnWayOut and 1 or -1, holds)
    end
end

-- ---- they come and go ----

-- Whether the camera can see him: he is near enough, and less than about 70 degrees beside where it looks, or close to it.
local function isSeen(person)
    local eye = Camera.main.transform
    local from, ahead = eye.position, eye.forward
    local dx, dz = person.x - from.x, person.z - from.z
    local far = math.sqrt(dx * dx + dz * dz)
    local metresAhead = dx * ahead.x + dz * ahead.z
    return far < 90 and metresAhead > far * 0.3 - 1
end

local function come(person)
    person.figure = figure.make(person.look)
    person.begins = time + math.random() * secondsToSettle              -- when he begins to do what he does there
    person.arrives = person.begins                      -- when the figure of somebody who strolls is at his x and z: he stands there until he begins
    person.figure.transform.position, person.figure.transform.eulerAngles = { person.x, person.y, person.z }, { 0, person.face, 0 }
    person.plate = plates.face(person.figure.object, looks.height(person.look))      -- an empty one: it keeps the names of others off his face
    person.mover = person.way and person.figure.object:add(AutoSmoothPosition)
end

local function go(person)
    person.plate:close()
    person.figure:close()
    person.figure = nil
end

-- ---- they walk, and make room ----

local turned <const> = { 0, 0, 0 }                      -- one for all: the host copies what it gets

-- Whoever strolls has his place so far ahead of his figure, which glides there: it isn't there yet when he is asked again, and neither stops nor hurries.
local secondsAhead <const> = turns.longest

-- Moves his place to where his figure will be in "secondsAhead". At the end of the quay he turns, and goes back on the other way.
local function stroll(person, delta)
    local arrives = time + secondsAhead
    local seconds = arrives - person.arrives            -- for which his place moves on now
    person.arrives = arrives
    person.x = person.x + person.way * pace * seconds
    if person.x > east then person.way = -1
    elseif person.x < west then person.way = 1 end
    -- Metres a second towards the middle of his way.
    local drift = math.max(-0.5, math.min(0.5, (laneOf(person) - person.z) * 3))
    person.z = person.z + drift * seconds
    local wantedFace = math.deg(math.atan(person.way * pace, drift))
    local off = bearing(person.face, wantedFace)        -- degrees that he still has to turn
    person.isTurning = math.abs(off) > 0.5
    if not person.isTurning then return end
    person.face = person.face + off * math.min(1, delta * 5)
    turned[2] = person.face
    person.figure.transform.eulerAngles = turned
end

-- Who may come by: the player and all others. The quay is cut by x into strips, as wide as the room that she needs, and each has a list of who is there.
-- Lists are used again: the first "count" in one are there now if its "frame" is "noted", else nobody is.
local strips <const> = {}
local crowded <const> = {}                              -- by strip: the frame in which somebody was last noted there or right beside
local framesBetweenNotes <const> = 4                    -- while she stands; while she walks they are noted in each frame
local noted = 0                                         -- the frame in which they were noted

local firstStrip <const> = west // roomForHer - 1
local lastStrip <const> = east // roomForHer + 1

local function note(other)
    local strip = other.x // roomForHer
    if strip < firstStrip or strip > lastStrip then return end
    local list = strips[strip]
    if not list then
        list = {}
        strips[strip] = list
    end
    list.count = list.frame == noted and list.count + 1 or 1
    list.frame = noted
    list[list.count] = other
    for beside = strip - 1, strip + 1 do crowded[beside] = noted end
end

local function noteOthers()
    if frame - noted < framesBetweenNotes and hero.speed < 0.1 then return end
    noted = frame
    note(hero)
    for _, other in ipairs(hero.others) do note(other) end
end

-- How many metres somebody who strolls goes aside to pass another one: round him in a circle, on the side where there is room.
-- dx, dz: from the other one to him.
local function passBeside(person, dx, dz, room)
    local otherZ = person.z - dz
    local side = dz < 0 and -1 or 1                     -- 1: to the north of the other one
    local widestZ = otherZ + side * room                -- his z when he is right beside the other one
    if widestZ < brinkZ or widestZ > standersZ then side = -side end
    local wantedDz = side * math.sqrt(room * room - dx * dx)            -- there he is on the circle
    return wantedDz - dz
end

-- How far he wants to go aside for one who comes by, in metres.
local function makeRoom(person, other)
    local room = other == hero and roomForHer or roomToPass
    local dx, dz = person.x - other.x, person.z - other.z
    if dz >= room or dz <= -room then return 0, 0 end
    local far = math.sqrt(dx * dx + dz * dz)
    local isOnSameGround = math.abs(person.y - other.y) < 1.5
    if far >= room or not isOnSameGround then return 0, 0 end
    if person.way then return 0, passBeside(person, dx, dz, room) end
    if far <= 0.01 then return 0, 0 end                 -- in the very same place no side is better
    local push = room / far - 1
    return dx * push, dz * push                         -- straight away from the other one
end

-- How far he wants to go aside for all who come by, in metres.
local function makeRoomForAll(person, strip)
    local wantX, wantZ = 0, 0
    for beside = strip - 1, strip + 1 do
        local list = strips[beside]
        if list and list.frame == noted then
            for number = 1, list.count do
                local x, z = makeRoom(person, list[number])
                wantX, wantZ = wantX + x, wantZ + z
            end
        end
    end
    return wantX, wantZ
end

-- He makes room for whoever comes by, and goes back afterwards. Gives whether he stands aside.
local function stepAside(person, delta)
    local strip = person.x // roomForHer
    local wasAside = person.asideX ~= 0 or person.asideZ ~= 0
    if crowded[strip] ~= noted and not wasAside then return false end
    local wantX, wantZ = makeRoomForAll(person, strip)
    if wantX == 0 and wantZ == 0 and not wasAside then return false end
    local share = math.min(1, delta * 7)
    person.asideX, person.asideZ = person.asideX + (wantX - person.asideX) * share, person.asideZ + (wantZ - person.asideZ) * share
    local isAside = math.abs(person.asideX) + math.abs(person.asideZ) > 0.005
    if not isAside then person.asideX, person.asideZ = 0, 0 end
    return isAside
end

-- ---- each frame ----

local function isBusy(person, delta)
    local isTurnLate = delta * framesBetweenTurns > turns.longest   -- frames are slow
    if isTurnLate then return true end
    return person.begins or person.isTurning or person.asideX ~= 0 or person.asideZ ~= 0 or person.figure.alpha ~= 1
end

-- He begins to do what he does there.
local function begin(person)
    person.begins = nil
    local paceOfAct = person.pace
    if person.way then paceOfAct = pace / legsPace / person.look.size end       -- his feet don't slide: large people take longer steps
    person.figure:play(person.act, paceOfAct)
end

local spot <const> = {}                                 -- one for all: the host copies what it gets

-- What somebody does in a frame in which he is asked. Lens: where the camera is; nobody farther from it than "inWayWithinSquared" gives way to it.
local function live(number, person, delta, lens, inWayWithinSquared)
    person.frameLived = frame
    if person.begins and time > person.begins then begin(person) end
    if person.way and not person.begins then stroll(person, delta) end
    local dx, dz = person.x - lens.x, person.z - lens.z
    local mayBeInWay = dx * dx + dz * dz < inWayWithinSquared
    local isFaded = person.figure.alpha ~= 1
    local hasGivenWay = person.figure.place ~= nil      -- each does it once in any case: from then on he also gives way at cuts
    if mayBeInWay or isFaded or not hasGivenWay then sightline.giveWay(person.figure, delta, person, lens, true) end
    person.plate:hide(not person.figure:isVisible() or math.abs(person.x - hero.x) > namedWithin)
    local isAside = stepAside(person, delta)
    if person.way then
        person.mover:Set(person.x + person.asideX, person.y, person.z + person.asideZ, secondsAhead)
    elseif isAside then
        spot[1], spot[2], spot[3] = person.x + person.asideX, person.y, person.z + person.asideZ
        person.figure.transform.position = spot
    end
    busy[number] = isBusy(person, delta) or nil
end

local function isOpen()
    if day.weather == "storm" then return false end
    if evening.isEve then return true end
    return day.hour > opens and day.hour < ends
end

-- A weak machine has half of them.
local function isWanted(number) return number % 2 == 1 or quality.number() > 1 end

-- Whether all who belong there can be seen.
function market.isWhole()
    if not isOpen() then return true end
    for number, person in ipairs(people) do
        if isWanted(number) and not (person.figure and person.figure.isReady) then return false end
    end
    return true
end

-- Whoever stands about waves.
function market.cheer()
    for number, person in ipairs(people) do
        if person.figure and (person.act == "Idle" or person.act == "Standby Talking") then
            person.figure:play("Wave", 1, true)
            person.begins = time + secondsToWave        -- he goes on with what he did before
            busy[number] = true
        end
    end
end

function market.update(delta)
    time = time + delta
    frame = frame + 1
    local turn = (frame - 1) % framesBetweenTurns + 1   -- number of the first one who is asked in this frame, whether he is busy or not
    noteOthers()
    local isTime = isOpen()
    local isHidden = time < secondsToSettle or arrival.veil == 1 or coast.veil == 1          -- nobody is seen coming then
    local changesLeft = isHidden and 4 or 1             -- so many come or go in a frame
    local lens = Camera.main.transform.position
    local inWayWithinSquared = sightline.inWayWithinSquared(lens)
    for number in next, busy do live(number, people[number], delta, lens, inWayWithinSquared) end
    local first, step = turn, framesBetweenTurns        -- those whose turn it is …
    if isHidden then first, step = 1, 1 end             -- … or all, while nobody sees who comes and goes
    for number = first, #people, step do
        local person = people[number]
        local belongs = isTime and isWanted(number)
        local isThere = person.figure ~= nil
        local isHisTurn = (number - turn) % framesBetweenTurns == 0
        if belongs ~= isThere and changesLeft > 0 and (isHidden or not isSeen(person)) then
            changesLeft = changesLeft - 1
            if belongs then come(person) else go(person) end
            busy[number] = belongs or nil
        elseif isThere and isHisTurn and person.frameLived ~= frame then
            live(number, person, delta, lens, inWayWithinSquared)
        end
    end
end

function market.init()
    people, busy = {}, {}
    arrange()
end

function market.close()
    for _, person in ipairs(people) do
        if person.figure then go(person) end
    end
    people, busy = {}, {}
end

return market
