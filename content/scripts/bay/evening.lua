-- The evening. Twelve people miss one thing each; for each that is brought back a lantern burns, and when all of them do, the feast begins.
-- Who misses what, and where it lies, stands in "people/town.txt"; what has happened already, in "bay.deeds".
--     evening.greet "angler"            what he says now; he takes what he misses as soon as she greets him with it, also before he has ever asked
--     evening.lantern "angler"          where his lantern is, if he stands near it, and whether it is to be lit now
--     evening.hasNews "angler"          whether he has never asked yet, she has what he misses, or he hasn't told of the feast: nothing smaller comes before
--     evening.wants()                   who has asked for what and still waits: whom she has chosen, then those to whom she can bring it, then
--                                       those whose thing lies where she is
--     evening.moods.angler              what shows over his head
--     evening.places.angler             where he is, if he is in sight; "evening.keepPlace" says so
--     evening.eager.angler              whether he has something to ask, or she has what he misses: he comes before others who stand about
--     evening.next()                    who still misses something and hasn't been met, once nobody waits for her; nobody before the first lantern burns
--     evening.goal()                    what she looks for and where, how many lanterns burn, and of how many; no text once the feast has been
--     evening.isEve                     whether all lanterns burn and she hasn't been at the feast yet
--     evening.isHere                    whether she has come near to what she looks for
--     evening.areAllHome()              whether nobody is on the mole any more
--     evening.rest()                    what is said where there is nothing left to do
--     evening.travel "cove"             a ride there; to the feast only when it has begun, and evening.called "feast" says so in a list
--     evening.setFerry(thing, lamp)     the boat to the feast, as "bay.things" has it, and the lamp that burns there when it is time
--     evening.reach(at, go)             on foot, or first by boat or cart to the place nearest to it; go() sets out on foot, and says whether she does
--     evening.pursue(folk.of.angler)    leads her to where his thing can be seen if one looks round, or with it to him
--     evening.guests.angler             where he stands at the feast; "evening.expect" says so
local words, deeds, folk, bag, finds = require "bay.words", require "bay.deeds", require "bay.folk", require "bay.bag", require "bay.finds"
local things, sight, map, coast = require "bay.things", require "bay.sight", require "bay.map", require "bay.coast"
local hero, account, ways, eye, day = require "bay.hero", require "bay.account", require "bay.ways", require "bay.eye", require "bay.day"
local windows, ground, moments = require "bay.windows", require "bay.ground", require "bay.moments"
local distance = require "bay.distance"

local evening = { moods = {}, places = {}, eager = {}, guests = {}, isEve = false }
local wishes = {}                                       -- all who miss something, as "bay.folk" has them
local sought                                            -- whose thing she looks for, if nobody else's comes first
local placeOfSought                                     -- the name of the place at which she was when that was found out
local unlit                                             -- who has got his thing, and whose lantern is to be lit as soon as she can look there
local lastThanked                                       -- who got the last lantern, until she has seen all of them
local ferry, ferryLamp                                  -- the boat to the feast, and its lamp

function evening.keepPlace(who, place) evening.places[who] = place end
function evening.expect(who, place) evening.guests[who] = place end
function evening.setFerry(thing, lamp) ferry, ferryLamp = thing, lamp end

-- A number that is higher for whoever has asked her later; 0 for who hasn't.
local function askNumber(friend) return deeds.get("asked " .. friend.who) end
local function hasAsked(friend) return askNumber(friend) > 0 end
local function isLit(friend) return deeds.get("lit " .. friend.who) > 0 end
local function hasHisThing(friend) return bag.count(friend.wants) > 0 end

-- Whether he still waits for what he misses.
local function misses(friend) return friend.wants ~= nil and not isLit(friend) end

-- He counts as the one who has asked last: what he misses comes before all else that she looks for.
local function putFirst(friend)
    local last = 0
    for _, other in ipairs(wishes) do last = math.max(last, askNumber(other)) end
    deeds.set("asked " .. friend.who, last + 1)
end

-- Whom the player picks out of the quests or on a map comes before all others, until his lantern burns.
local function choose(friend)
    putFirst(friend)
    deeds.set("chosen", askNumber(friend))
end

local function isChosen(friend) return askNumber(friend) == deeds.get "chosen" end

-- ---- what stands and lies in the world ----

local secondsShown <const> = 2.6                        -- in which she holds up what she has found

-- The camera comes round to her, and she holds up a thing, or does something else with it: the name of an animation.
local function hold(key, act)
    local besideCamera = moments.showFind(secondsShown)
    hero.wave(besideCamera, secondsShown, act)
    finds.hold(key, secondsShown + 0.4)                 -- until her arm is down
end

-- "bay.bag" calls these two: when she tastes something, and to know whether somebody misses it. Nobody eats such a thing.
function bag.onTaste(key) hold(key, "Taste") end
function bag.isMissed(key)
    for _, friend in ipairs(wishes) do
        if friend.wants == key then return true end
    end
    return false
end

local function pickUp(friend)
    if not bag.take(friend.wants) then return end
    hold(friend.wants)
    AudioManager.PostEvent("Play_Found", hero.transform)
end

local usualSize <const> = 1.6                           -- what lies there is so many times as large as in her hand
local sizes <const> = { Cup = 1 }                       -- what would seem to be something else if it were larger
local usualTurn <const> = { 0, 205, 8 }                 -- degrees: most things stand, and lean a bit
local turns <const> = { Flower = { -62, 205, 8 }, Brush = { -75, 172, 0 } }                -- degrees: what has fallen

-- Puts what somebody misses where it lies.
local function lay(friend)
    local at = friend.lies
    local object = Asset.load("people/wanted", ObjectTemplate):instantiate()
    object.name = "Wanted by " .. friend.who
    object.transform.position = { at.x, at.y, at.z }
    friend.thing = {
        place = at, height = 0.6, reach = 3.2, comesFirst = true, object = object,
        says = function() return "take" end,
        use = function() pickUp(friend) end,
    }
    local solid = finds.build(friend.wants, object.transform).transform
    local kind = friend.wants:match "^%a+"
    local size = sizes[kind] or usualSize
    solid.localScale = { size, size, size }
    solid.localEulerAngles = turns[kind] or usualTurn
    if friend.heard then
        friend.thing.solid = solid
        friend.thing.rings = Asset.load("people/heard", ObjectTemplate):instantiate(object.transform):get(ParticleEmitter)
    end
    things.add(friend.thing)
    sight.addThing(friend.thing, object, { 0, 0.3, 0 }, { 0.8, 0.8, 0.8 })
end

local function takeAway(friend)
    local thing = friend.thing
    friend.thing = nil
    things.remove(thing)
    sight.removeThing(thing)
    thing.object:destroy()
end

-- Shows his lantern lit or dark. One that has just been lit ("isNew") is heard, and sends up sparks.
local function showLantern(friend, isBurning, isNew)
    if friend.burns == isBurning then return end
    friend.burns = isBurning
    if not friend.light then
        friend.light = Asset.load("people/wish-lantern", ObjectTemplate):instantiate().transform
        friend.light.position = { friend.lantern.x, friend.lantern.y, friend.lantern.z }
        friend.light.eulerAngles = { 0, friend.lantern.turn, 0 }
    end
    friend.light:find "Lit".sceneObject.active = isBurning
    friend.light:find "Dark".sceneObject.active = not isBurning
    friend.light:find "Sparks".sceneObject.active = isNew == true
    if isNew then AudioManager.PostEvent("Play_Lantern", friend.light) end
end

local function middleOfLantern(friend) return friend.light:toWorld { 0.9, 2.35, 0 } end

-- Whether somebody has thanked her whose lantern is still to be lit: nobody says anything else before that.
function evening.owesLight() return unlit ~= nil end

-- Where somebody is now, or was seen last. Of two who go by one name it is the first.
local function whereIs(friend) return evening.places[friend.who] or friend.lastSeen[1] end

local walksWithin <const> = 150                         -- metres that she goes on foot rather than by boat or cart

-- Decided once, from where both are now. She walks if no boat or cart would bring her nearer, or if it isn't far and there is a way on foot.
function evening.reach(at, go)
    local stop, metresFromStop = coast.nearest(at)
    local metresFromHer = distance.between(at, hero)
    if metresFromHer <= metresFromStop then return go() end
    if metresFromHer < walksWithin and (coast.nearest(hero) == stop or ways.reaches(at.x, at.y, at.z)) then return go() end
    return evening.travel(stop, go)
end

local besideWithin <const> = 6                          -- metres from its owner, where both are in one picture

function evening.lantern(who)
    local friend = folk.of[who]
    if not friend or not friend.light then return end
    local at, owner = middleOfLantern(friend), whereIs(friend)
    local isBeside = distance.isWithin(at, owner, besideWithin) and math.abs(friend.lantern.y - owner.y) < 1
    return isBeside and at or nil, friend == unlit
end

-- Leads her to somebody, wherever he walks. Among the guests of the feast she looks for him there.
function evening.visit(friend)
    local guest = coast.nearest(hero) == "feast" and evening.guests[friend.who]
    local function where() return guest or whereIs(friend) end
    return evening.reach(where(), function() return sight.visit(where) end)
end

-- She is told that what somebody misses must be somewhere here once she is so near to it, in metres:
local hereWithin <const> = 10
local sameLevel <const> = 2                             -- above it or below

local function isNearHisThing(friend) return distance.isWithin(friend.lies, hero, hereWithin) and math.abs(friend.lies.y - hero.y) < sameLevel end

local function canSee(place)
    return not ground.hides(Vector3(hero.x, hero.y + 1.4, hero.z), Vector3(place.x, place.y + 0.4, place.z))
end

-- Leads her to where what he misses can be seen, some steps away from it; to him once she has it, or if nobody knows such a place. She looks at it there,
-- but the player has to find it. Whoever asks once more is shown it.
function evening.pursue(friend)
    choose(friend)
    local at = friend.seek
    if hasHisThing(friend) or not at then return evening.visit(friend) end
    if isNearHisThing(friend) and canSee(friend.lies) then
        eye.search(friend.lies)
        return true                                     -- as "evening.reach" does when she goes
    end
    return evening.reach(at, function()
        return ways.follow(function() return at end, 0.5, function() hero.watch(friend.lies) end)
    end)
end

-- Who has asked and still waits stands out on both maps.
local function mark(friend, isMarked)
    if isMarked == friend.isMarked then return end
    friend.isMarked = isMarked
    if isMarked then
        local function name() return folk.short(friend) end
        local function go()
            choose(friend)
            return evening.visit(friend)
        end
        friend.mark = map.add(name, friend.lastSeen[1].x, friend.lastSeen[1].z, "map_lantern_dark.png", go)
    else
        map.remove(friend.mark)
        friend.mark = nil
    end
end

local pier <const> = { x = 2.6, y = 1.33, z = -22.6 }   -- where the boat to the feast waits
local feastMark                                         -- the mark of the boat on the maps

-- To the boat, and off with it.
function evening.goToPier()
    return evening.reach(pier, function()
        return ways.follow(function() return pier end, 1.5, function() evening.travel "feast" end)
    end)
end

-- Once all burn, both maps show the boat, its own lantern is lit, and it comes before whoever stands beside it.
local function markFeast()
    local isEve = evening.isFeast() and not evening.isOver()
    if ferry then ferry.comesFirst, ferryLamp.active = isEve, isEve end
    if isEve == evening.isEve then return end
    evening.isEve = isEve
    if isEve then
        feastMark = map.add("toBoat", pier.x, pier.z, "map_lantern.png", evening.goToPier)
    else
        map.remove(feastMark)
        feastMark = nil
    end
end

local function refreshWishes()
    markFeast()
    for _, friend in ipairs(wishes) do
        local isToFind = not isLit(friend) and not hasHisThing(friend)
        if isToFind and not friend.thing then lay(friend)
        elseif not isToFind and friend.thing then takeAway(friend) end
        if friend ~= unlit then showLantern(friend, isLit(friend)) end
        mark(friend, hasAsked(friend) and not isLit(friend))
        evening.eager[friend.who] = not evening.isOver() and evening.hasNews(friend.who)
        local mood = hasAsked(friend) and "ask" or "surprise"
        evening.moods[friend.who] = not isLit(friend) and mood or nil
    end
    sought = evening.wants()[1]
end

-- The picture that stands for somebody on the maps, and how many units beside its middle a click still means him: see "map.draw".
function evening.dot(who)
    if evening.isLit(who) then return "map_lantern.png", 12 end
    local friend = folk.of[who]
    if friend and hasAsked(friend) then return "map_lantern_dark.png", 22 end
    return "map_img_player_team.png", 22
end

-- Whether his lantern burns.
function evening.isLit(who) return folk.of[who] ~= nil and isLit(folk.of[who]) end

-- ---- what is said ----

local function countLit()
    local lit = 0
    for _, friend in ipairs(wishes) do
        if isLit(friend) then lit = lit + 1 end
    end
    return lit
end

-- He takes what he misses from her. Returns his thanks.
local function take(friend)
    bag.add(friend.wants, -1)
    account.say(words.given:format(bag.thing(friend.wants).names[words.number()]), 0.8)    -- the thanks come first
    if unlit then showLantern(unlit, true, true) end    -- only one can wait until she looks there
    unlit = friend
    deeds.set("lit " .. friend.who, 1)
    lastThanked = evening.isFeast() and friend or nil
    local thanks = friend.thanks[words.number()]
    if hasAsked(friend) then return thanks end
    local surprise = friend.unasked and friend.unasked[words.number()] or words["unasked" .. (countLit() % 4 + 1)]      -- his own, or one of four
    return surprise .. " " .. thanks
end

local function ask(friend)
    putFirst(friend)
    return friend.asks[words.number()]
end

-- What he has still to tell of the feast, there or elsewhere: "feast" or "later".
local function findTale(friend)
    if not evening.isOver() then return nil end
    local which = coast.nearest(hero) == "feast" and "feast" or "later"
    local isUntold = friend[which] and deeds.get(which .. " " .. friend.who) == 0
    return isUntold and which or nil
end

function evening.hasNews(who)
    local friend = folk.of[who]
    if not friend then return false end
    if findTale(friend) then return true end
    return misses(friend) and (hasHisThing(friend) or not hasAsked(friend))
end

-- The next line of somebody who misses nothing. Of several who go by one name each has lines of his own: two who sit side by side never say the same.
local function chat(friend, which)
    friend.said = friend.said or {}                     -- by their numbers: the line that each has said last
    local line = (friend.said[which] or which - #friend.looks) + #friend.looks
    if line > #friend.says then line = (which - 1) % #friend.says + 1 end
    friend.said[which] = line
    return friend.says[line][words.number()]
end

-- Which: his number among those who go by one name.
function evening.greet(who, which)
    local friend = folk.of[who]
    if not friend then return end
    if misses(friend) and hasHisThing(friend) then return take(friend) end
    if misses(friend) and not hasAsked(friend) then return ask(friend) end
    local tale = findTale(friend)
    if tale then
        deeds.set(tale .. " " .. who, 1)
        return friend[tale][words.number()]
    end
    if friend.wants then return (isLit(friend) and friend.after or friend.waits)[words.number()] end
    if #friend.says == 0 then return end
    return chat(friend, which or 1)
end

function evening.wants()
    local here, all = coast.nearest(hero), {}
    local liesHere = {}                                 -- by friends: whether she is out of town, where his thing lies
    for _, friend in ipairs(wishes) do
        if hasAsked(friend) and not isLit(friend) then
            all[#all + 1] = friend
            liesHere[friend] = here ~= "town" and friend.thing ~= nil and coast.nearest(friend.thing.place) == here
        end
    end
    table.sort(all, function(a, b)
        if isChosen(a) ~= isChosen(b) then return isChosen(a) end
        if hasHisThing(a) ~= hasHisThing(b) then return hasHisThing(a) end
        if liesHere[a] ~= liesHere[b] then return liesHere[a] end
        return askNumber(a) > askNumber(b)
    end)
    return all
end

-- Whether all lanterns burn, so that the feast can begin.
function evening.isFeast() return #wishes > 0 and countLit() == #wishes end

-- Whether she has been at the feast.
function evening.isOver() return deeds.get "feast" > 0 end

function evening.next()
    if countLit() == 0 or #evening.wants() > 0 then return end
    for _, friend in ipairs(wishes) do
        if not isLit(friend) then return friend end
    end
end

local feastWithin <const> = 110                         -- metres from where the boat lands: all of the mole

-- The feast goes on as long as she is there, and whenever she comes back.
function evening.areAllHome()
    local place, metres = coast.nearest(hero)
    return evening.isOver() and not (place == "feast" and metres < feastWithin)
end

function evening.rest() return evening.areAllHome() and words.allHome or words.nobodyElse end

-- Whom she hasn't met yet, and where he lives, if that is elsewhere.
local function tellWho(friend)
    local place = coast.nearest(friend.lastSeen[1])
    local where = place == coast.nearest(hero) and "" or ": " .. words[place]
    return words.whoElse .. "\n" .. folk.both(friend) .. where
end

local function tellWish(friend)
    local name = bag.thing(friend.wants).names[words.number()]
    if hasHisThing(friend) then return words.bring:format(name) end
    local where = friend.goes and friend.goes[words.number()]
    if evening.isHere then where = words.isHere end
    return words.find:format(name) .. (where and "\n" .. where or "")
end

-- What she has chosen comes first, then what she has with her, then what lies where she is, then what she heard of last.
local function tellGoal()
    if evening.isOver() or #wishes == 0 then return nil end
    if evening.isFeast() then return words.toFeast end
    local friend = evening.next()
    if friend then return tellWho(friend) end
    local best = evening.wants()[1]
    return best and tellWish(best) or words.whoMisses
end

function evening.goal()
    local text = tellGoal()
    return text, countLit(), #wishes
end

-- ---- its end ----

function evening.travel(place, afterwards)
    local isToFeast = place == "feast"
    if isToFeast and not evening.isFeast() then
        account.say(words.feastWaits:format(#wishes - countLit()))
        return
    end
    local whenDark
    if isToFeast and not evening.isOver() then whenDark = function() day.clear(true) end end
    local isHomeward = not isToFeast and coast.nearest(hero) == "feast"         -- the dark picture says then that all go home when she does
    coast.travel(place, whenDark, afterwards, isHomeward and "homeward" or nil)
    return true
end

-- How a place stands in the list of journeys: the feast says what it waits for.
function evening.called(place)
    if place == "feast" and not evening.isFeast() then return words.feastLater:format(words.feast, #wishes - countLit()) end
    return words[place]
end

-- Everything as on the first evening, but for what she has learned: all of it once the picture is dark, or nothing if the player ends the game before.
function evening.anew()
    coast.travel("town", function()
        lastThanked, unlit = nil, nil
        evening.onAnew()
        for _, friend in ipairs(folk.all) do            -- those who miss nothing may have told of the feast, too
            deeds.set("asked " .. friend.who, 0)
            deeds.set("lit " .. friend.who, 0)
            deeds.set("feast " .. friend.who, 0)
            deeds.set("later " .. friend.who, 0)
        end
        deeds.set("feast", 0)
        deeds.set("chosen", 0)
        bag.pack()
    end, evening.onArrival)
end

-- ---- each frame ----

local heardWithin <const> = 45                          -- metres
local secondsBetweenSounds <const> = 3.5
local untilHeard = 0                                    -- seconds

-- Some things make themselves heard where they lie.
local function makeSounds(delta)
    untilHeard = untilHeard - delta
    if untilHeard > 0 then return end
    untilHeard = secondsBetweenSounds
    for _, friend in ipairs(wishes) do
        if friend.heard and friend.thing and distance.isWithin(friend.lies, hero, heardWithin) then
            AudioManager.PostEvent(friend.heard, friend.thing.object.transform)
            friend.thing.rings:play()
            friend.thing.since = 0
        end
    end
end

-- What is heard is also seen to move: it swings to and fro, and comes to rest. Since: seconds after the sound began.
local function swing(thing, delta)
    thing.since = thing.since + delta
    local degrees = 34 * math.sin(thing.since * 11) * math.exp(-1.4 * thing.since)
    thing.solid.localEulerAngles = { usualTurn[1], usualTurn[2], usualTurn[3] + degrees }
end

-- Marks go with those who walk about, and what has been heard swings.
local function moveAll(delta)
    for number = 1, #wishes do
        local friend = wishes[number]
        local at = friend.mark and whereIs(friend)
        if at then map.move(friend.mark, at.x, at.z) end
        if friend.thing and friend.thing.since then swing(friend.thing, delta) end
    end
end

local moleWithin <const> = 14                           -- metres from where the boat lands

local function isAtFeast() return distance.isWithin(hero, coast.stops.feast, moleWithin) end

-- Whether what he has said is still to be read.
local function speaks(friend)
    local body = whereIs(friend).body                   -- none while he is out of sight
    return body and body.plate.speech > 0
end

-- Leads: whether the player leads her now.
function evening.update(delta, leads)
    if not windows.hidesSigns() then makeSounds(delta) end -- on the title the rings round a sound would hang over the roofs
    moveAll(delta)
    local place = coast.nearest(hero)
    if place ~= placeOfSought then placeOfSought, sought = place, evening.wants()[1] end
    evening.isHere = sought ~= nil and sought.thing ~= nil and isNearHisThing(sought)
    if leads and not evening.isOver() and isAtFeast() and evening.isFeast() then
        lastThanked = nil
        deeds.set("feast", 1)
        evening.onFeast()
    elseif unlit and moments.awaitsLight() then
        showLantern(unlit, true, true)
        unlit = nil
    elseif unlit and leads and not eye.looksOn then -- the talk is over: the camera goes to his lantern, however far she is from it
        if not windows.isOpen then moments.show(middleOfLantern(unlit), unlit.lantern.turn) end         -- behind a window nobody would see it
    elseif lastThanked and leads and not eye.looksOn and not speaks(lastThanked) then
        lastThanked = nil
        evening.onLast()
    end
end

-- Somebody has to say what happens when the last lantern burns, at the feast, and when an evening begins anew, first in the dark and then as she stands on
-- the pier: "evening.onLast", "evening.onFeast", "evening.onAnew" and "evening.onArrival".
function evening.init()
    for _, friend in ipairs(folk.all) do
        if friend.wants and coast.stops[friend.where] then
            wishes[#wishes + 1] = friend
        elseif friend.wants then
            Log.error(("people/town.txt:%d: nobody travels to \"%s\""):format(friend.line, friend.where))
        end
    end
    refreshWishes()
    deeds.follow(refreshWishes)
end

return evening
