-- The evening. Twelve people miss one thing each; for each that is brought back a lantern burns, and when all of them do, the feast begins.
-- Who misses what, and where it lies, stands in "people/town.txt"; what has happened already, in "bay.deeds".
--     evening.greet "angler"            what he says now; he takes what he misses as soon as she greets him with it, also before he has ever asked
--     evening.lantern "angler"          where his lantern is, if he stands near it, and whether it is to be lit now
--     evening.hasNews "angler"          whether he has never asked yet, she has what he misses, or he hasn't told of the feast: nothing smaller comes before
--     evening.wants()                   who has asked for what and still waits: whom she has chosen, then those to whom she can bring it
--     evening.moods.angler              what shows over his head
--     evening.places.angler             where he is, if he is in sight
--     evening.eager.angler              whether he has something to ask, or she has what he misses: he comes before others who stand about
--     evening.next()                    who still misses something and hasn't been met, once nobody waits for her; not at the start, when all are
--     evening.goal()                    what she looks for and where, how many lanterns burn, and of how many; no text once the feast has been
--     evening.isEve                     whether all lanterns burn and she hasn't been at the feast yet
--     evening.isHere                    whether she has come near to what she looks for
--     evening.rest()                    what is said where there is nothing left to do
--     evening.travel "cove"             as the boats go: to the feast only when it has begun; evening.called "feast" says so in a list
--     evening.ferry                     what takes her to the feast, among the things
--     evening.reach(at, go)             on foot, or first by boat or cart to the place nearest to it; go() sets out on foot, and says whether she does
--     evening.pursue(folk.of.angler)    leads her to where she can see his thing if she looks round, or with it to him
--     evening.guests.angler             where he stands at the feast
local words, deeds, folk, bag, finds = require "bay.words", require "bay.deeds", require "bay.folk", require "bay.bag", require "bay.finds"
local things, sight, map, coast = require "bay.things", require "bay.sight", require "bay.map", require "bay.coast"
local hero, account, ways, eye, day = require "bay.hero", require "bay.account", require "bay.ways", require "bay.eye", require "bay.day"
local windows, ground, moments = require "bay.windows", require "bay.ground", require "bay.moments"

local evening = { moods = {}, places = {}, eager = {}, guests = {} }
local wishes = {}
local hears <const>, rests <const>, mole <const> = 45, 3.5, 14           -- metres; seconds between two sounds; metres from where the boat lands
local shows <const>, large <const> = 2.6, 1.6           -- seconds that she holds up what she has found; so many times as large it lies there,
local own <const> = { Cup = 1 }                         -- but for what would seem to be something else
local walked <const> = 150                              -- metres that she goes on foot rather than by boat or cart
local here <const>, level <const> = 10, 2               -- metres from what somebody misses, and up or down, where it must be somewhere
local sought                                            -- whose thing she looks for, if nobody else's comes first
local fallen <const> = { Flower = { -62, 205, 8 }, Brush = { -75, 172, 0 } }      -- how what lies there is turned, where others stand
local untilHeard = 0
local latest                                            -- who got the last lantern, until she has seen all of them
local unseen                                            -- whose lantern is to be lit as soon as she can look there
local beside <const> = 6                                -- metres from its owner, where both are in one picture

local function asked(one) return deeds.get("asked " .. one.who) end
local function hasAsked(one) return asked(one) > 0 end
local function isLit(one) return deeds.get("lit " .. one.who) > 0 end
local function has(one) return bag.count(one.wants) > 0 end

-- What she has heard of last stands before all else that she looks for.
local function putFirst(one)
    local last = 0
    for _, other in ipairs(wishes) do last = math.max(last, asked(other)) end
    deeds.set("asked " .. one.who, last + 1)
end

-- Whom the player picks out of the quests or on a map comes before all others, until his lantern burns.
local function choose(one)
    putFirst(one)
    deeds.set("chosen", asked(one))
end

local function isChosen(one) return asked(one) == deeds.get "chosen" end

-- ---- what stands and lies in the world ----

local function hold(key, state)
    hero.wave(moments.meet(shows), shows, state)
    finds.hold(key, shows + 0.4)                        -- until her arm is down
end

-- What she has for herself; nobody eats what somebody else misses.
function bag.onTaste(key) hold(key, "Taste") end
function bag.isMissed(key)
    for _, one in ipairs(wishes) do if one.wants == key then return true end end
    return false
end

local function pickUp(one)
    bag.take(one.wants)
    hold(one.wants)
    AudioManager.PostEvent("Play_Found", hero.transform)
end

local function lay(one)
    local at = one.lies
    local object = Asset.load("people/wanted", ObjectTemplate):instantiate()
    object.name, object.transform.position = "Wanted by " .. one.who, { at.x, at.y, at.z }
    one.thing = {
        place = at, height = 0.6, reach = 3.2, weight = 0.01, object = object, says = function() return "take" end, use = function() pickUp(one) end
    }
    local solid = finds.build(one.wants, object.transform).transform
    local kind = one.wants:match "^%a+"
    local size = own[kind] or large
    solid.localScale, solid.localEulerAngles = { size, size, size }, fallen[kind] or { 0, 205, 8 }
    if one.heard then
        one.thing.solid = solid
        one.thing.rings = Asset.load("people/heard", ObjectTemplate):instantiate(object.transform):get(ParticleEmitter)
    end
    things.add(one.thing)
    sight.addThing(one.thing, object, { 0, 0.3, 0 }, { 0.8, 0.8, 0.8 })
end

local function clear(one)
    local thing = one.thing
    one.thing = nil
    things.remove(thing)
    sight.removeThing(thing)
    thing.object:destroy()
end

-- The one that has just been lit is heard, and sends up sparks.
local function burn(one, isBurning, isNew)
    if one.burns == isBurning then return end
    one.burns = isBurning
    if not one.light then
        one.light = Asset.load("people/wish-lantern", ObjectTemplate):instantiate().transform
        one.light.position, one.light.eulerAngles = { one.lantern.x, one.lantern.y, one.lantern.z }, { 0, one.lantern.turn, 0 }
    end
    one.light:find "Dark".sceneObject.active, one.light:find "Lit".sceneObject.active = not isBurning, isBurning
    one.light:find "Sparks".sceneObject.active = isNew == true
    if isNew then AudioManager.PostEvent("Play_Lantern", one.light) end
end

-- In the middle of its paper.
local function paper(one) return one.light:toWorld { 0.9, 2.35, 0 } end

-- Whether his thanks are still to be followed by the light: nobody says anything else before that.
function evening.owesLight() return unseen ~= nil end

-- Where somebody is now, or was seen last.
local function place(one) return evening.places[one.who] or one.home end

-- Decided once, from where both are now: whoever is near by, or nearer than any place one can ride to, is walked to.
function evening.reach(at, go)
    local stop, rest = coast.nearest(at)
    local far = math.sqrt((at.x - hero.x) ^ 2 + (at.z - hero.z) ^ 2)
    if far <= rest or far < walked and (coast.nearest(hero) == stop or ways.reaches(at.x, at.y, at.z)) then return go() end
    return evening.travel(stop, go)
end

local function speaks(one)
    local body = place(one).body
    return body and body.plate.speech > 0
end

function evening.lantern(who)
    local one = folk.of[who]
    if not one or not one.light then return end
    local at, from = paper(one), place(one)
    local isBeside = (at.x - from.x) ^ 2 + (at.z - from.z) ^ 2 < beside ^ 2 and math.abs(one.lantern.y - from.y) < 1
    return isBeside and at or nil, one == unseen
end

-- Leads her to somebody, wherever he walks. Among the guests of the feast she looks for him there.
function evening.visit(one)
    local guest = coast.nearest(hero) == "feast" and evening.guests[one.who]
    local function where() return guest or place(one) end
    return evening.reach(where(), function() return sight.visit(where) end)
end

local function isNear(one)
    local at = one.lies
    return (at.x - hero.x) ^ 2 + (at.z - hero.z) ^ 2 < here ^ 2 and math.abs(at.y - hero.y) < level
end

local function search(one)
    eye.search(one.lies)
    return true
end

-- To where what he misses can be seen, some steps away from it; once she has it, or where his words tell nothing, to him.
function evening.pursue(one)
    choose(one)
    local at, lies = one.seek, one.lies
    if has(one) or not at then return evening.visit(one) end
    if isNear(one) and not ground.hides(Vector3(hero.x, hero.y + 1.4, hero.z), Vector3(lies.x, lies.y + 0.4, lies.z)) then return search(one) end
    return evening.reach(at, function() return ways.follow(function() return at end, 0.5, function() search(one) end) end)
end

-- Who has asked and still waits stands out on both maps.
local function mark(one, isMarked)
    if isMarked == (one.mark ~= nil) then return end
    if isMarked then
        local function name() return folk.short(one) end
        local function go()
            choose(one)
            return evening.visit(one)
        end
        one.mark = map.add(name, one.home.x, one.home.z, "map_lantern_dark.png", go) or false
    else
        map.remove(one.mark)
        one.mark = nil
    end
end

local pier <const> = { x = 2.6, y = 1.33, z = -22.6 }     -- where the boat to the feast waits
local toFeast                                           -- its mark on the maps

-- To the boat, and off with it; from far away she rides there at once.
function evening.goToPier()
    if coast.nearest(hero) ~= "town" then return evening.travel "feast" end
    return evening.reach(pier, function() return ways.follow(function() return pier end, 1.5, function() evening.travel "feast" end) end)
end

-- Once all burn, both maps show the boat, its own lantern is lit, and it comes before whoever stands beside it.
local function markFeast()
    local isDue = evening.isFeast() and not evening.isOver()
    evening.isEve = isDue
    if evening.ferry then evening.ferry.weight, evening.ferry.lamp.active = isDue and 0.02 or nil, isDue end
    if isDue == (toFeast ~= nil) then return end
    if isDue then toFeast = map.add("toBoat", pier.x, pier.z, "map_lantern.png", evening.goToPier) or false
    else
        map.remove(toFeast)
        toFeast = nil
    end
end

local function look()
    markFeast()
    for _, one in ipairs(wishes) do
        local lies = not isLit(one) and not has(one)
        if lies and not one.thing then lay(one) elseif not lies and one.thing then clear(one) end
        if one ~= unseen then burn(one, isLit(one)) end
        mark(one, hasAsked(one) and not isLit(one))
        evening.eager[one.who] = not evening.isOver() and evening.hasNews(one.who)
        evening.moods[one.who] = not isLit(one) and (hasAsked(one) and "ask" or "surprise") or nil
    end
    sought = evening.wants()[1]
end

-- How somebody looks on the maps, and from how near he is meant there: a dark lantern for those who have asked, and one that burns.
function evening.dot(who)
    if evening.isLit(who) then return "map_lantern.png", 12 end
    return folk.of[who] and hasAsked(folk.of[who]) and "map_lantern_dark.png" or "map_img_player_team.png", 22
end

function evening.isLit(who) return folk.of[who] ~= nil and isLit(folk.of[who]) end

-- ---- what is said ----

local function count()
    local lit = 0
    for _, one in ipairs(wishes) do if isLit(one) then lit = lit + 1 end end
    return lit
end

local function take(one)
    bag.add(one.wants, -1)
    account.say(words.given:format(bag.thing(one.wants).names[words.number()]), 0.8)       -- the thanks come first
    if unseen then burn(unseen, true, true) end
    unseen = one
    deeds.set("lit " .. one.who, 1)
    latest = evening.isFeast() and one or nil
    local thanks = one.thanks[words.number()]
    return hasAsked(one) and thanks or words["unasked" .. count() % 4 + 1] .. " " .. thanks
end

local function ask(one)
    putFirst(one)
    return one.asks[words.number()]
end

-- What he has still to tell of the feast, there or elsewhere: "feast" or "later".
local function tale(one)
    local which = coast.nearest(hero) == "feast" and "feast" or "later"
    return evening.isOver() and one[which] and deeds.get(which .. " " .. one.who) == 0 and which
end

function evening.hasNews(who)
    local one = folk.of[who]
    return one ~= nil and (tale(one) or one.wants ~= nil and not isLit(one) and (has(one) or not hasAsked(one)))
end

function evening.greet(who)
    local one = folk.of[who]
    if not one then return end
    if one.wants and not isLit(one) and has(one) then return take(one) end
    if one.wants and not isLit(one) and not hasAsked(one) then return ask(one) end
    local which = tale(one)
    if which then
        deeds.set(which .. " " .. who, 1)
        return one[which][words.number()]
    end
    local says = one.wants and (isLit(one) and one.after or one.waits) or one.says
    return says and says[words.number()]
end

function evening.wants()
    local all = {}
    for _, one in ipairs(wishes) do if hasAsked(one) and not isLit(one) then all[#all + 1] = one end end
    table.sort(all, function(a, b)
        if isChosen(a) ~= isChosen(b) then return isChosen(a) end
        if has(a) ~= has(b) then return has(a) end
        return asked(a) > asked(b)
    end)
    return all
end

function evening.isFeast() return #wishes > 0 and count() == #wishes end

function evening.isOver() return deeds.get "feast" > 0 end

function evening.next()
    if count() == 0 or #evening.wants() > 0 then return end
    for _, one in ipairs(wishes) do if not isLit(one) then return one end end
end

function evening.rest() return coast.nearest(hero) == "feast" and words.nobodyElse or words.allHome end

-- What she has chosen comes first, then what she has with her, then what she heard of last.
function evening.goal()
    local lit, best = count(), evening.wants()[1]
    if evening.isOver() or #wishes == 0 then return nil, lit, #wishes end
    if lit == #wishes then return words.toFeast, lit, #wishes end
    local one = evening.next()
    if one then
        local where = coast.nearest(one.home)
        return words.whoElse .. "\n" .. folk.both(one) .. (where == coast.nearest(hero) and "" or ": " .. words[where]), lit, #wishes
    end
    if not best then return words.whoMisses, lit, #wishes end
    local name, where = bag.thing(best.wants).names[words.number()], evening.isHere and words.isHere or best.goes and best.goes[words.number()]
    return has(best) and words.bring:format(name) or words.find:format(name) .. (where and "\n" .. where or ""), lit, #wishes
end

-- ---- its end ----

-- Whom she knows is at the feast when she is, and goes home when she does.
function evening.travel(place, afterwards)
    if place == "feast" and not evening.isFeast() then account.say(words.feastWaits:format(#wishes - count())); return end
    local isGoing, wasThere = place == "feast", coast.nearest(hero) == "feast"
    coast.travel(place, isGoing and not evening.isOver() and function() day.clear(true) end, afterwards, wasThere and not isGoing and "homeward" or nil)
    return true
end

-- How a place stands in the list of journeys: the feast says what it waits for.
function evening.called(place)
    return place == "feast" and not evening.isFeast() and words.feastLater:format(words.feast, #wishes - count()) or words[place]
end

-- Everything as on the first evening, but for what she has learned: all of it once the picture is dark, or nothing if she leaves before.
function evening.anew()
    coast.travel("town", function()
        latest, unseen = nil, nil
        evening.onAnew()
        for _, one in ipairs(wishes) do
            deeds.set("asked " .. one.who, 0)
            deeds.set("lit " .. one.who, 0)
            deeds.set("feast " .. one.who, 0)
            deeds.set("later " .. one.who, 0)
        end
        deeds.set("feast", 0)
        deeds.set("chosen", 0)
        bag.pack()
    end)
end

-- ---- each frame ----

local function sound(delta)
    untilHeard = untilHeard - delta
    if untilHeard > 0 then return end
    untilHeard = rests
    for _, one in ipairs(wishes) do
        local at = one.heard and one.thing and one.lies
        if at and (at.x - hero.x) ^ 2 + (at.z - hero.z) ^ 2 < hears ^ 2 then
            AudioManager.PostEvent(one.heard, one.thing.object.transform)
            one.thing.rings:play()
            one.thing.since = 0
        end
    end
end

-- What is heard is also seen to move.
local function swing(thing, delta)
    thing.since = thing.since + delta
    thing.solid.localEulerAngles = { 0, 205, 8 + 34 * math.sin(thing.since * 11) * math.exp(-1.4 * thing.since) }
end

-- Marks go with those who walk about.
local function follow(delta)
    for number = 1, #wishes do
        local one = wishes[number]
        local at = one.mark and place(one)
        if at then map.move(one.mark, at.x, at.z) end
        if one.thing and one.thing.since then swing(one.thing, delta) end
    end
end

function evening.update(delta, leads)
    sound(delta)
    follow(delta)
    evening.isHere = sought ~= nil and sought.thing ~= nil and isNear(sought)
    local stop = coast.stops.feast
    if leads and not evening.isOver() and (hero.x - stop[1]) ^ 2 + (hero.z - stop[2]) ^ 2 < mole ^ 2 and evening.isFeast() then
        latest = nil
        deeds.set("feast", 1)
        evening.onFeast()
    elseif unseen and moments.awaitsLight() then
        burn(unseen, true, true)
        unseen = nil
    elseif unseen and leads and not eye.isListening then         -- wherever it stands, and however she has left whoever thanked her
        if not windows.isOpen then moments.show(paper(unseen), unseen.lantern.turn) end        -- it would shine behind them
    elseif latest and leads and not eye.isListening and not speaks(latest) then
        latest = nil
        evening.onLast()
    end
end

-- Somebody has to say what happens when the last lantern burns, at the feast, and when an evening begins anew: evening.onLast, evening.onFeast, evening.onAnew.
function evening.init()
    for _, one in ipairs(folk.all) do
        if one.wants and not bag.thing(one.wants) then Log.error(("people/town.txt:%d: \"%s\" doesn't stand in ui/things.txt"):format(one.line, one.wants))
        elseif one.wants and not coast.stops[one.where] then Log.error(("people/town.txt:%d: nobody travels to \"%s\""):format(one.line, one.where))
        elseif one.wants then wishes[#wishes + 1] = one end
    end
    look()
    deeds.follow(look)
end

return evening
