-- How the camera behind her dodges what stands round her, each with a state of its own:
--     dodge.rise       something is in its way, or before her: it rises and looks down over her, and comes nearer only where that isn't enough
--     dodge.swing      her back is to a wall: it comes round; in a passage it comes after her, from as near as "dodge.closeUp" says
--     dodge.shun       a wall runs beside her: it keeps away from that
--     dodge.crowd      many people are round her: it is nearer
--     dodge.settle     she rests: nothing fills the picture
--     dodge.search     she has come to where something is to be looked for, which is then seen beside her
--     dodge.freeSide   people would be taken for her, or hide each other: it looks from another side
-- "eye" is "bay.eye", of which they only read what the player wants, and what is shown. A lens is the place of the camera.
-- Directions are a yaw and a pitch in degrees; "away" is how many metres the camera is from her.
local hero, view, figure, fades = require "bay.hero", require "bay.view", require "bay.figure", require "bay.fades"
local bearing, distance = require "bay.bearing", require "bay.distance"
local roomBehind <const> = view.roomBehind
local placeOf <const> = view.placeOf
local headHeight <const> = view.headHeight
local enoughRoom <const> = view.enoughRoom

local dodge = {}
local secondsBetweenLooks <const> = 0.1                 -- for room, while nothing moves
local secondsUntouched <const> = 0.3                    -- after them the player leaves the view alone
local houses <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND        -- and terraces, piers and hills
local solid <const> = houses | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT
local keptFree <const> = 0.75                           -- on this part of the way to her nothing may fill the picture

local function headOfHer() return Vector3(hero.x, hero.y + headHeight, hero.z) end

-- ---- from higher up ----

local heightsSeen <const> = { 1.45, 0.8 }               -- metres up to her face and to her hips
local slim <const> = Probe.sphere(0.2)                  -- what has to be seen round them
local steepest <const> = 50                             -- degrees that it looks down at the most, if the player doesn't want more
local flattest <const> = 10                             -- degrees, below a bridge
local degreesBetweenTries <const> = 8
local heightOfEaves <const> = 3.2                       -- metres over her feet: from higher up one looks at roofs, not past them
local radiusOfTrunk <const> = 0.9                       -- metres, at the most
local rising = {
    degrees = 0,                                        -- how much higher than the player wants it looks by now
    wanted = nil,                                       -- degrees that it should have risen
    hasRoom = nil,                                      -- whether there is any height from which her face is seen
    room = nil,                                         -- metres behind her, from as high as it is now
    isCut = false,                                      -- it doesn't rise there, but is there at once
    untilLook = 0,                                      -- and x, y, z, yaw, pitch, away: for what it has looked last
}

-- Whether a haystack or a rock stands on a way. Trunks hide nobody.
local function isBehindHay(from, way, metres)
    for _, hit in ipairs(Physics.sweepAll(slim, Ray(from, way), metres, UT_Layer.MASK_DEFAULT)) do
        local half = hit.collider.bounds.extents
        if math.max(half.x, half.z) > radiusOfTrunk then return true end
    end
    return false
end

-- How much of her is hidden by what never fades, such as a pier, the edge of a terrace, the top of a stair or hay: 2 her face, 1 what is below, 0 nothing.
local function howHidden(from, yaw, pitch, away)
    local lens = placeOf(from, yaw, pitch, away)
    for number, height in ipairs(heightsSeen) do
        local way = Vector3(hero.x - lens.x, hero.y + height - lens.y, hero.z - lens.z)
        local metres = math.max(0.1, way:length() - 0.5)
        local isBehindGround = #Physics.sweepAll(slim, Ray(lens, way), metres, UT_Layer.MASK_GROUND) > 0
        if isBehindGround or isBehindHay(lens, way, metres) then return 3 - number end
    end
    return 0
end

-- Metres behind a place for a camera that has risen by so many degrees: above the roofs round her it comes nearer.
local function roomAbove(from, yaw, pitch, more, away)
    local climb = math.sin(math.rad(pitch + more))      -- metres up for each that it is away
    local highest = math.max(heightOfEaves - headHeight, away * math.sin(math.rad(pitch)))
    if more > 0 and climb * away > highest then away = math.max(enoughRoom, highest / climb) end
    return roomBehind(from, yaw, pitch + more, away)
end

-- How many degrees higher there is room enough and she is seen, or else the most room; below a bridge it is lower.
-- Then whether there is room anywhere, with her face in sight. IsHers: she is what is looked at.
local function findHeight(from, yaw, pitch, away, isHers)
    local best, most, hasRoom = 0, 0, false
    local higher = math.max(0, steepest - pitch) // degreesBetweenTries
    local lower = math.max(0, pitch - flattest) // degreesBetweenTries
    for number = 0, higher + lower do
        local more = (number > higher and higher - number or number) * degreesBetweenTries
        local room = roomAbove(from, yaw, pitch, more, away)
        local isEnough = room >= math.min(enoughRoom, away)
        local hidden = isHers and howHidden(from, yaw, pitch + more, room) or 0
        if isEnough and hidden < 2 then hasRoom = true end
        if hidden > 0 then
            room = math.min(room, enoughRoom) / (1 + hidden)
            isEnough = room >= math.min(enoughRoom, away)
        end
        if room > most + 0.1 then best, most = more, room end
        if isEnough then break end
    end
    return best, hasRoom
end

local function hasRoomAtAll(from, yaw, pitch, away, isHers)
    local _, hasRoom = findHeight(from, yaw, pitch, away, isHers)
    return hasRoom
end

function dodge.cut() rising.isCut = true end

-- Gives how many degrees higher it is now, and how many metres of room there are. While neither she nor the view moves both are as they were a moment ago.
function dodge.rise(delta, from, yaw, pitch, away, isHers)
    rising.untilLook = rising.untilLook - delta
    local isSamePlace = rising.x == from.x and rising.y == from.y and rising.z == from.z
    local isSameView = rising.yaw == yaw and rising.pitch == pitch and rising.away == away
    if not isSamePlace or not isSameView or rising.untilLook <= 0 then
        rising.x, rising.y, rising.z = from.x, from.y, from.z
        rising.yaw, rising.pitch, rising.away = yaw, pitch, away
        rising.untilLook = secondsBetweenLooks
        rising.wanted, rising.hasRoom = findHeight(from, yaw, pitch, away, isHers)
        rising.room = nil
    end
    local part = rising.isCut and 1 or math.min(1, delta * 5)
    rising.isCut = false
    rising.degrees = rising.degrees + (rising.wanted - rising.degrees) * part
    if math.abs(rising.wanted - rising.degrees) < 0.01 then rising.degrees = rising.wanted else rising.room = nil end
    rising.room = rising.room or roomAbove(from, yaw, pitch, rising.degrees, away)
    return rising.degrees, rising.room
end

-- ---- along the way that she has come ----

local metresBetweenPlaces <const> = 0.25
local placesKept <const> = 8
local secondsAhead <const> = 0.8                        -- so long before she comes to where there is no room behind her it begins to follow her way
local secondsAfter <const> = 0.5                        -- and so long after it it no longer does
local awayInPassage <const> = 2.6                       -- metres
local metresAhead <const> = 0.5                         -- from her to where it looks along her way
local fastestFollowing <const> = 240                    -- degrees a second
local eagerness <const> = 14                            -- the higher, the sooner it has come round
local trace = {
    places = {},                                        -- her last ones, the oldest first
    left = 0,                                           -- seconds that it still follows them
    part = 0,                                           -- how near it has come for that, from 0 to 1
    untilLook = 0,
}

local function keepPlace()
    local places = trace.places
    local last = places[#places]
    local metres = last and distance.between(hero, last) or math.huge
    if metres < metresBetweenPlaces then return end
    if metres > 2 then places = {} end                  -- she was elsewhere
    places[#places + 1] = { x = hero.x, z = hero.z }
    if #places > placesKept then table.remove(places, 1) end
    trace.places = places
end

function dodge.isTracing() return trace.left > 0 end

-- In a passage, and round its corners, there is room only where she was a moment ago: on a way that she finds alone the camera comes after her there.
-- Gives by how many degrees it comes round in this frame, and nothing elsewhere. WayAhead: a function that tells where she will be after so many metres.
local function followTrace(delta, eye, wayAhead)
    trace.left = math.max(0, trace.left - delta)
    trace.untilLook = trace.untilLook - delta
    local to = wayAhead and hero.speed > 0.5 and eye.untouched > secondsUntouched and wayAhead(metresAhead)
    if not to then
        trace.left = 0
        return
    end
    if trace.untilLook <= 0 then
        trace.untilLook = secondsBetweenLooks
        local next = wayAhead(hero.speed * secondsAhead) + Vector3(0, headHeight, 0)
        if rising.hasRoom == false or not hasRoomAtAll(next, eye.yaw, eye.pitch, eye.away, false) then trace.left = secondsAfter end
    end
    local from = trace.places[1]
    if trace.left <= 0 or distance.isWithin(hero, from, 1) then return end
    local turn = bearing(eye.yaw, math.deg(math.atan(to.x - from.x, to.z - from.z))) * math.min(1, delta * eagerness)
    local most = fastestFollowing * delta
    return math.max(-most, math.min(most, turn))
end

-- Gives from how far away it looks there.
function dodge.closeUp(delta, away)
    local wanted = trace.left > 0 and 1 or 0
    trace.part = trace.part + (wanted - trace.part) * math.min(1, delta * 4)
    if math.abs(wanted - trace.part) < 0.01 then trace.part = wanted end
    return away + math.min(0, awayInPassage - away) * trace.part
end

-- ---- round her ----

local fastestSwing <const> = 150                        -- degrees a second
local secondsUnseen <const> = 0.15                      -- after them it is elsewhere at once
local hidesHerWithin <const> = 1.2                      -- metres: from so near she isn't seen
local secondsBeforeWall <const> = 0.4                   -- it comes round so long before she walks to where a wall would push it into her
local mostTries <const> = 4                             -- from one place: else it would swing to and fro where none of them helps
local swinging = {
    to = nil,                                           -- the yaw to which it comes round
    isSearch = false,                                   -- it does so also while the player leads her
    unseen = 0,                                         -- for how many seconds she hasn't been seen
    tries = 0,                                          -- how often it has looked for another side
    x = 0, z = 0,                                       -- since she was there, and the player has turned the view
    turned = 0,                                         -- how the player has turned the view there, below 0 to the left
    untilLook = 0,
}

-- Where she is about to be, if there is no room for the camera behind that.
local function findCutOff(eye)
    local way = view.towards(hero.face, 0)
    local metres = hero.speed * secondsBeforeWall
    local hit = Physics.hit(Ray(headOfHer(), way), metres + 0.3, houses)
    local next = headOfHer() + way * math.max(0, hit and hit.distance - 0.3 or metres)
    if hasRoomAtAll(next, eye.yaw, eye.pitch, eye.away, false) then return nil end
    return next
end

-- The nearest direction with room. If the player has turned the view it goes on that way, all round if need be.
local function findSide(eye, from, turned, isHers)
    for off = 20, turned == 0 and 160 or 340, 20 do
        for side = -1, 1, 2 do
            local yaw = eye.yaw + off * side
            if side * turned >= 0 and hasRoomAtAll(from, yaw, eye.pitch, eye.away, isHers) then return yaw end
        end
    end
end

-- Whether she hasn't been seen for too long: no height helps, or the camera is right at her.
local function isLost(delta, eye, isLed)
    local isHidden = not isLed and rising.hasRoom == false
        and howHidden(headOfHer(), eye.yaw, eye.pitch + rising.degrees, eye.shown.away) == 2
    swinging.unseen = (isHidden or eye.shown.away < hidesHerWithin) and swinging.unseen + delta or 0
    return swinging.unseen > secondsUnseen
end

-- Where she has gone on, or the player has turned the view, it may look for another side anew.
local function countAnew(eye, isTurned)
    if not isTurned and distance.isWithin(hero, swinging, 0.3) then return end
    swinging.tries, swinging.x, swinging.z = 0, hero.x, hero.z
    swinging.turned = isTurned and eye.turned or 0
end

-- Chooses where to come round to, if that is needed; gives whether it was found.
local function chooseSide(eye, cutOff, isUnseen)
    local isNeeded = cutOff ~= nil or rising.hasRoom == false and (swinging.turned == 0 or isUnseen)
    if not isNeeded or swinging.tries >= mostTries then return false end
    swinging.tries = swinging.tries + 1
    swinging.to = findSide(eye, cutOff or headOfHer(), swinging.turned, cutOff == nil)
    if not swinging.to then swinging.unseen = 0 end
    return swinging.to ~= nil
end

-- With her back to a wall no height helps: it comes round to where there is room, unless the player leads her and sees her. What the player has chosen
-- stays as long as she is seen. Gives by how many degrees in this frame, and whether that is a cut: past walls it is there at once.
-- WayAhead: for "followTrace", while she goes alone.
function dodge.swing(delta, eye, isLed, wayAhead)
    local isUnseen = isLost(delta, eye, isLed)
    keepPlace()
    if isUnseen then trace.left = 0
    else
        local turn = followTrace(delta, eye, wayAhead)
        if turn then
            swinging.to = nil
            return turn
        end
    end
    swinging.isSearch = isUnseen or swinging.isSearch and swinging.to ~= nil
    local isTurned = eye.untouched < secondsUntouched
    countAnew(eye, isTurned)

    swinging.untilLook = isLed and swinging.untilLook - delta or 0
    local cutOff
    if isLed and not isTurned and not swinging.to and swinging.untilLook <= 0 then
        swinging.untilLook = secondsBetweenLooks
        cutOff = findCutOff(eye)
        if cutOff then swinging.isSearch = true end
    end

    if isTurned and not isUnseen or isLed and not swinging.isSearch then
        swinging.to = nil
        return 0
    end
    if not swinging.to and not chooseSide(eye, cutOff, isUnseen) then return 0 end
    local most, left = isUnseen and math.huge or fastestSwing * delta, swinging.to - eye.yaw
    if math.abs(left) <= most then swinging.to = nil end         -- if that isn't enough, it goes on
    return math.max(-most, math.min(most, left)), isUnseen
end

-- ---- beside her ----

local besideHer <const> = 2.4                           -- metres within which a wall counts
local farthestAside <const> = 2.2                       -- metres that the camera keeps away from it,
local mostOfRoom <const> = 0.3                          -- and no more than this part of the way to her, or she would be at the edge of the picture
local mostTurned <const> = 8                            -- degrees that it looks away from it
local shunning = {
    walls = 0,                                          -- on which side they stand, from -1 to 1
    part = 0,                                           -- how much it keeps away from them by now, from -1 to 1
    metres = farthestAside,                             -- how far aside that is at the most
    aside = 0,                                          -- metres to the right of her from where it would look
    isNarrow = false,                                   -- another wall stands behind that place
    untilLook = 0,
}

-- How near walls stand on the right, less how near on the left, all along the way to the camera: from -1 to 1.
local function wallsBeside(from, yaw, away)
    local angle, sum = math.rad(yaw), 0
    local right = Vector3(math.cos(angle), 0, -math.sin(angle))
    for back = 0, away, away / 2 do
        local place = Vector3(from.x - math.sin(angle) * back, from.y, from.z - math.cos(angle) * back)
        for side = -1, 1, 2 do
            local hit = Physics.hit(Ray(place, right * side), besideHer, houses)
            if hit then sum = sum + side * (1 - hit.distance / besideHer) end
        end
    end
    return math.max(-1, math.min(1, sum / 2))
end

-- Whether there is less room behind a place so many metres to the right.
local function isNarrower(from, yaw, pitch, away, metres)
    local angle, side = math.rad(yaw), metres < 0 and -1 or 1
    local right = Vector3(math.cos(angle) * side, 0, -math.sin(angle) * side)
    if Physics.hit(Ray(from, right), metres * side + 0.3, houses) then return true end
    return roomBehind(from + right * (metres * side), yaw, pitch, away) < roomBehind(from, yaw, pitch, away) - 0.5
end

-- A wall that runs along the view would cover half of it: the camera steps aside, and looks more to what is open. Not while somebody aims, or looks past
-- her shoulder. Gives the direction, and metres to the right. Aside: those that are wanted, or none while she isn't followed.
function dodge.shun(delta, from, yaw, pitch, away, aside)
    shunning.untilLook = shunning.untilLook - delta
    if shunning.untilLook <= 0 then
        shunning.untilLook = secondsBetweenLooks
        shunning.walls = wallsBeside(from, yaw, away)
        shunning.metres = math.min(farthestAside, roomBehind(from, yaw, pitch, away) * mostOfRoom)
        shunning.isNarrow = shunning.aside ~= 0 and isNarrower(from, yaw, pitch, away, shunning.aside)
    end
    local wanted = aside == 0 and shunning.walls or 0
    shunning.part = shunning.part + (wanted - shunning.part) * math.min(1, delta * (aside and 2.5 or 8))
    if math.abs(wanted - shunning.part) < 0.001 then shunning.part = wanted end
    shunning.aside = aside and aside - shunning.part * shunning.metres or 0
    return yaw - shunning.part * mostTurned, shunning.isNarrow and 0 or shunning.aside
end

-- ---- once she rests ----

local tooFull <const> = 0.18                            -- part of the picture that is filled
local fullEnough <const> = 0.08
local resting = {
    x = 0, z = 0,                                       -- where she was then,
    freeMiddle = 0.5,                                   -- and which part of the picture no window covered
    wanted = nil,                                       -- one of "changes", after which less stands before the camera
    nearer = 0,                                         -- how many metres of that it has come nearer by now,
    higher = 0,                                         -- and how many degrees it has risen
    tries = 0,
    untilLook = 0,
}

-- How the view may change then: metres, and degrees up and round. The least ones first.
local changes <const> = {}
for _, metres in ipairs { 0, 1, 2, 2.8 } do
    for _, higher in ipairs { 0, 10, 20, 30 } do
        for _, turn in ipairs { 0, 15, -15, 30, -30 } do changes[#changes + 1] = { nearer = metres, higher = higher, turn = turn } end
    end
end
local function cost(change) return change.nearer + change.higher / 12 + math.abs(change.turn) / 10 + (change.turn < 0 and 0.01 or 0) end
table.sort(changes, function(a, b) return cost(a) < cost(b) end)

-- From where it would look after such a change: the lens, its yaw and pitch, and metres away; nothing without room there.
-- Walls: how near they stand beside her then, from -1 to 1; aside: metres to her right.
local function lensAfter(change, eye, pitch, away, walls, aside)
    local yaw, side = eye.yaw + change.turn - walls * mostTurned, math.rad(eye.yaw + change.turn)
    local from = Vector3(hero.x + aside * math.cos(side), hero.y + headHeight, hero.z - aside * math.sin(side))
    pitch, away = pitch + change.higher, away - change.nearer
    local more, hasRoom = findHeight(from, yaw, pitch, away, true)
    if not hasRoom then return end
    away = roomAbove(from, yaw, pitch, more, away)
    return placeOf(from, yaw, pitch + more, away), yaw + view.turnPast(math.rad(view.fieldOfView / 2), eye.freeMiddle), pitch + more, away
end

-- How much of the picture would be filled then; more than all of it if she were hidden.
local function filledAfter(change, eye, pitch, away)
    local lens, yaw, down, metres = lensAfter(change, eye, pitch, away, shunning.part, eye.shown.aside)
    if not lens then return 1 end
    local part = view.filled(lens, yaw, down, metres * keptFree)
    return fades.hide(lens) and part + 1 or part
end

-- Whether there is room also without the step aside, which another wall may forbid there.
local function hasRoomBehindHer(eye, pitch, away, turn)
    return turn == 0 or hasRoomAtAll(headOfHer(), eye.yaw + turn, pitch, away, true)
end

-- The first change after which little enough is filled, or else the best one.
local function chooseChange(eye, pitch, away)
    local least = math.huge
    for _, change in ipairs(changes) do
        local isAllowed = fades.isHidden or change.turn * swinging.turned >= 0         -- not against the player's hand, as long as she is seen
        if isAllowed and away - change.nearer >= enoughRoom then
            local part = filledAfter(change, eye, pitch, away)
            if part < least - 0.03 and hasRoomBehindHer(eye, pitch, away, change.turn) then
                resting.wanted, least = change, part
                if part <= fullEnough then break end
            end
        end
    end
    if resting.wanted and resting.wanted.turn ~= 0 then swinging.to = eye.yaw + resting.wanted.turn end
end

-- Once the player leaves the view alone, too, no wall or stair beside the camera fills the picture, and no post of a house hides her: it comes nearer, rises
-- or comes round a little. Gives from how high and how far away it looks.
function dodge.settle(delta, eye, pitch, away, isStill)
    if eye.freeMiddle ~= resting.freeMiddle then        -- windows cover another part of it now
        resting.freeMiddle, resting.tries = eye.freeMiddle, 0
        if hero.watched then dodge.search(eye, hero.watched) end
    end
    if not distance.isWithin(hero, resting, 0.3) then
        resting.x, resting.z = hero.x, hero.z
        resting.wanted, resting.tries = nil, 0
    elseif eye.untouched < secondsUntouched then resting.tries = 0 end

    local rests = isStill and hero.speed < 0.1 and eye.untouched > secondsUntouched and not swinging.to and eye.aside == 0
    resting.untilLook = rests and resting.untilLook - delta or 0.3
    if resting.untilLook <= 0 and resting.tries < 3 then
        resting.untilLook, resting.tries = 1, resting.tries + 1
        if fades.filled > tooFull or fades.isHidden then chooseChange(eye, pitch, away) end
    end

    local part = fades.isHidden and 1 or math.min(1, delta * 3)
    local nearer, higher = resting.wanted and resting.wanted.nearer or 0, resting.wanted and resting.wanted.higher or 0
    resting.nearer = resting.nearer + (nearer - resting.nearer) * part
    resting.higher = resting.higher + (higher - resting.higher) * part
    if math.abs(nearer - resting.nearer) + math.abs(higher - resting.higher) < 0.01 then resting.nearer, resting.higher = nearer, higher end
    return pitch + resting.higher, math.max(math.min(away, enoughRoom), away - resting.nearer)
end

-- ---- what she looks for ----

local searchesWithin <const> = 10                       -- metres
local pitchOfSearch <const> = 14                        -- degrees: from so high no grass covers it

-- Whether anything stands before it, or right beside that; the ground is always beside it.
local function isHidden(lens, way)
    local metres = way:length() - 0.5
    return Physics.hit(Ray(lens, way), metres, solid) ~= nil
        or #Physics.sweepAll(slim, Ray(lens, way), metres, solid & ~UT_Layer.MASK_GROUND) > 0
end

-- She has come to where something is to be looked for, and turns to it: the view comes round until it is seen right beside her, if anything lets it be.
function dodge.search(eye, place)
    local dx, dz = place.x - hero.x, place.z - hero.z
    local metres = math.sqrt(dx * dx + dz * dz)
    if metres > searchesWithin or math.abs(place.y - hero.y) > 3 then return end
    local from, ahead = headOfHer(), math.deg(math.atan(dx, dz))
    local pitch, least = math.max(pitchOfSearch, eye.pitch), math.huge
    hero.watch(place)
    resting.x, resting.z = hero.x, hero.z
    resting.wanted = { nearer = 0, higher = pitch - eye.pitch, turn = 0 }
    for _, aside in ipairs { 1.4, -1.4, 2, -2 } do      -- metres to the side of her back
        local turn = bearing(eye.yaw, ahead + math.deg(math.asin(math.max(-0.9, math.min(0.9, aside / metres)))))
        local room = roomBehind(from, eye.yaw + turn, pitch, eye.away)
        local lens = placeOf(from, eye.yaw + turn, pitch, room)
        local way = Vector3(place.x - lens.x, place.y + 0.3 - lens.y, place.z - lens.z)
        local yaw = eye.yaw + turn + view.turnPast(math.rad(view.fieldOfView / 2), eye.freeMiddle)
        local sum = eye.away - room + math.abs(turn) / 90 + (isHidden(lens, way) and 3 or 0)
            + view.filled(lens, yaw, pitch, room * keptFree) * 10
        for _, other in ipairs(hero.others) do
            if figure.isBetween(other, lens, place) then sum = sum + 2 end
        end
        if sum < least then swinging.to, swinging.isSearch, least = eye.yaw + turn, true, sum end
    end
end

-- ---- people ----

local pitchInCrowd <const> = 10                         -- degrees
local awayInCrowd <const> = 3.6                         -- metres
local companyWithin <const> = 5                         -- metres: to those to whom she has come
local widthOfBack <const> = 0.6                         -- metres, from its middle to where somebody is seen beside it
local crowded = 0                                       -- how much of a crowd is round her, from 0 to 1

-- In a crowd it comes nearer to her, and looks down a little, unless the player looks up: from farther up lanterns hang before her.
function dodge.crowd(delta, eye)
    local wanted = math.min(1, #hero.crowd / 3)
    crowded = crowded + (wanted - crowded) * math.min(1, delta * 1.5)
    if math.abs(wanted - crowded) < 0.01 then crowded = wanted end
    local share = crowded * math.max(0, math.min(1, (eye.pitch + 4) / 6))
    return eye.pitch + math.max(0, pitchInCrowd - eye.pitch) * share, eye.away + math.min(0, awayInCrowd - eye.away) * crowded
end

-- Whether her back hides somebody to whom she has come, from a lens at x and z.
local function isBehindHer(other, x, z)
    if not distance.isWithin(other, hero, companyWithin) or math.abs(other.y - hero.y) > 1.5 then return false end
    local toHerX, toHerZ, toX, toZ = hero.x - x, hero.z - z, other.x - x, other.z - z
    local isBeyond = toHerX * toX + toHerZ * toZ > toHerX ^ 2 + toHerZ ^ 2
    return isBeyond and (toHerX * toZ - toHerZ * toX) ^ 2 < widthOfBack ^ 2 * (toX ^ 2 + toZ ^ 2)
end

-- Whoever has spoken with her isn't seen from behind, before the camera: there he would fill the picture, or fade.
local function isNearer(other, lens)
    return (other.x - lens.x) ^ 2 + (other.z - lens.z) ^ 2 < 0.7 * ((hero.x - lens.x) ^ 2 + (hero.z - lens.z) ^ 2)
end

-- Whether somebody stands between her and the camera, or behind her where she gets out. After a talk only he who has talked with her counts.
local function isTaken(eye, yaw, arrives, partner)
    local lens, angle = placeOf(headOfHer(), yaw, eye.pitch, eye.away), math.rad(yaw)
    local x, z = lens.x + eye.aside * math.cos(angle), lens.z - eye.aside * math.sin(angle)
    for _, other in ipairs(partner and { partner } or hero.others) do
        if figure.isBefore(other, lens) then return true end
        if (arrives or partner) and isBehindHer(other, x, z) then return true end
        if partner and isNearer(other, lens) then return true end
    end
    return false
end

-- What counts how much against a direction after a talk.
local counts <const> = {
    her = 4, him = 2,                                   -- one of them is hidden
    taken = 2,                                          -- he stands before her, or she before him
    outside = 1,                                        -- he isn't in the picture
    filled = 3,                                         -- all of it is filled
    metre = 0.5,                                        -- that it stands too near
    turn = 1,                                           -- half a turn
}
local edgeOfPicture <const> = 32                        -- degrees from its middle

local function faults(eye, turn, partner)
    local walls = wallsBeside(headOfHer(), eye.yaw + turn, eye.away)
    local change = { nearer = 0, higher = 0, turn = turn }
    local lens, yaw, pitch, away = lensAfter(change, eye, eye.pitch, eye.away, walls, eye.aside - walls * farthestAside)
    if not lens then return math.huge end
    local sum = math.abs(turn) / 180 * counts.turn
    if fades.cover(lens, hero) then sum = sum + counts.her end
    if fades.cover(lens, partner) then sum = sum + counts.him end
    if isTaken(eye, eye.yaw + turn, false, partner) then sum = sum + counts.taken end
    local off = bearing(yaw, math.deg(math.atan(partner.x - lens.x, partner.z - lens.z)))
    if math.abs(off) > edgeOfPicture then sum = sum + counts.outside end
    local filled = view.filled(lens, yaw, pitch, away * keptFree)
    return sum + math.max(0, filled - fullEnough) * counts.filled + math.max(0, math.min(eye.away, awayInCrowd) - away) * counts.metre
end

-- After a talk both are still seen, from as near to the player's direction as can be, and rather from that side from which both were.
local function sideAfterTalk(eye, partner)
    local best, least, first = 0, math.huge, bearing(eye.yaw, eye.shown.yaw) > 0 and 1 or -1
    for off = 0, 180, 20 do
        if least <= off / 180 * counts.turn then break end          -- nothing farther round is better
        for side = first, -first, -2 * first do
            local sum = faults(eye, off * side, partner)
            if sum < least then best, least = off * side, sum end
        end
    end
    return eye.yaw + best
end

-- If somebody would be taken for her, or isn't seen, she is seen from the nearest side where nobody is, and room enough. Gives the direction.
function dodge.freeSide(eye, arrives, partner)
    if partner then return sideAfterTalk(eye, partner) end
    if not isTaken(eye, eye.yaw, arrives) then return eye.yaw end
    local from = headOfHer()
    for off = 20, 180, 20 do
        for side = -1, 1, 2 do
            local yaw = eye.yaw + off * side
            local isFree = not isTaken(eye, yaw, arrives) and roomBehind(from, yaw, eye.pitch, eye.away) > enoughRoom
            if isFree and howHidden(from, yaw, eye.pitch, enoughRoom) == 0 then return yaw end
        end
    end
    return eye.yaw
end

return dodge
