-- How the camera behind her dodges what stands round her. Each of these functions has a state of its own:
--     dodge.rise       something is in the camera's way, or before her: the camera rises and looks down over her, and comes nearer only if it has to
--     dodge.swing      her back is to a wall: the camera comes round; in a passage it comes after her, from as near as "dodge.closeUp" says
--     dodge.shun       a wall runs beside her: the camera keeps away from the wall
--     dodge.crowd      many people are round her: the camera is nearer
--     dodge.settle     she rests: the camera moves until nothing fills the picture
--     dodge.search     she has come to where something is to be looked for: the camera comes round until that is seen beside her
--     dodge.freeSide   people would be taken for her, or hide each other: the camera looks from another side
-- "Eye" is "bay.eye", from which these functions only read what the player wants, and what is shown. A lens is the place of the camera.
-- Directions are a yaw and a pitch in degrees; "away" is how many metres the camera is from her.
local hero, view, figure, fades = require "bay.hero", require "bay.view", require "bay.figure", require "bay.fades"
local bearing, distance = require "bay.bearing", require "bay.distance"
local roomBehind <const> = view.roomBehind
local lensAt <const> = view.lensAt
local headHeight <const> = view.headHeight
local enoughRoom <const> = view.enoughRoom

local dodge = {}
local secondsBetweenLooks <const> = 0.1                 -- for room, while nothing moves
local secondsUntouched <const> = 0.3                    -- after which the player counts as leaving the view alone
local houses <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND        -- and terraces, piers and hills
local solid <const> = houses | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT
local keptFree <const> = 0.75                           -- on this part of the way to her nothing may fill the picture

local function headOfHer() return Vector3(hero.x, hero.y + headHeight, hero.z) end

-- ---- from higher up ----

-- What has to be seen of her, her face and her hips: metres over the ground, and what "howHidden" gives when it isn't seen.
local partsSeen <const> = { { height = 1.45, hidden = 2 }, { height = 0.8, hidden = 1 } }
local slim <const> = Probe.sphere(0.2)
local steepest <const> = 50                             -- degrees that the camera looks down at the most, if the player doesn't want more
local flattest <const> = 10                             -- degrees, below a bridge
local degreesBetweenTries <const> = 8
local heightOfEaves <const> = 3.2                       -- metres over her feet: from higher up one looks at roofs, not past them
local radiusOfTrunk <const> = 0.9                       -- metres, at the most
local rising = {
    degrees = 0,                                        -- that the camera has risen by now, above the pitch that the player wants
    wanted = nil,                                       -- degrees that the camera is to rise
    hasRoom = nil,                                      -- whether there is any height from which her face is seen
    room = nil,                                         -- metres behind her, at the height of now; nil: to be measured
    isCut = false,                                      -- the camera is at the new height at once
    untilLook = 0,                                      -- seconds; x, y, z, yaw, pitch and away are those for which room was looked for last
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
    local lens = lensAt(from, yaw, pitch, away)
    for _, part in ipairs(partsSeen) do
        local way = Vector3(hero.x - lens.x, hero.y + part.height - lens.y, hero.z - lens.z)
        local metres = math.max(0.1, way:length() - 0.5)
        local isBehindGround = #Physics.sweepAll(slim, Ray(lens, way), metres, UT_Layer.MASK_GROUND) > 0
        if isBehindGround or isBehindHay(lens, way, metres) then return part.hidden end
    end
    return 0
end

-- Metres behind a place for a camera that has risen by so many degrees: it comes nearer rather than rise above the roofs round her.
local function roomAbove(from, yaw, pitch, more, away)
    local climb = math.sin(math.rad(pitch + more))      -- metres up for each metre away
    local highest = math.max(heightOfEaves - headHeight, away * math.sin(math.rad(pitch)))
    if more > 0 and climb * away > highest then away = math.max(enoughRoom, highest / climb) end
    return roomBehind(from, yaw, pitch + more, away)
end

-- Gives by how many degrees the camera has to rise until there is room enough and she is seen, or else for the most room; below a bridge they are below 0.
-- Gives also whether there is room at any height, with her face in sight. IsHers: she is what is looked at.
local function findHeight(from, yaw, pitch, away, isHers)
    local best, most, hasRoom = 0, 0, false
    -- How many heights are tried above that of the player, and after them below it.
    local higher = math.max(0, steepest - pitch) // degreesBetweenTries
    local lower = math.max(0, pitch - flattest) // degreesBetweenTries
    for number = 0, higher + lower do
        local step = number > higher and higher - number or number
        local more = step * degreesBetweenTries
        local room = roomAbove(from, yaw, pitch, more, away)
        local isEnough = room >= math.min(enoughRoom, away)
        local hidden = isHers and howHidden(from, yaw, pitch + more, room) or 0
        if isEnough and hidden < 2 then hasRoom = true end
        if hidden > 0 then                              -- counts as less room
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

-- Gives how many degrees the camera has risen, and how many metres of room there are behind "from". Room is looked for seldom while nothing moves.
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
local secondsAhead <const> = 0.8                        -- before she comes to where there is no room behind her: the camera begins to follow her way
local secondsAfter <const> = 0.5                        -- after there was no room: the camera no longer follows her way
local awayInPassage <const> = 2.6                       -- metres
local metresAhead <const> = 0.5                         -- from her to the point of her way at which the camera looks
local fastestFollowing <const> = 240                    -- degrees a second
local eagerness <const> = 14                            -- the higher, the sooner the camera has come round
local trace = {
    places = {},                                        -- where she was last, the oldest place first
    left = 0,                                           -- seconds for which the camera still follows these places
    part = 0,                                           -- how far the camera has come from its usual distance to "awayInPassage", from 0 to 1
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
-- Gives by how many degrees it comes round in this frame, or nil. WayAhead: a function that tells where she will be after so many metres.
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

-- Gives how many metres the camera is away, which is less in a passage.
function dodge.closeUp(delta, away)
    local wanted = trace.left > 0 and 1 or 0
    trace.part = trace.part + (wanted - trace.part) * math.min(1, delta * 4)
    if math.abs(wanted - trace.part) < 0.01 then trace.part = wanted end
    return away + math.min(0, awayInPassage - away) * trace.part
end

-- ---- round her ----

local fastestSwing <const> = 150                        -- degrees a second
local secondsUnseen <const> = 0.15                      -- after which the camera is elsewhere at once
local hidesHerWithin <const> = 1.2                      -- metres: from so near she isn't seen
local secondsBeforeWall <const> = 0.4                   -- so long before a wall would push the camera into her, it comes round
local mostTries <const> = 4                             -- from one place: else the camera would swing to and fro where no side helps
local swinging = {
    to = nil,                                           -- the yaw to which the camera comes round
    isSearch = false,                                   -- the camera comes round even while the player leads her
    unseen = 0,                                         -- for how many seconds she hasn't been seen
    tries = 0,                                          -- how often another side was looked for since she was at x and z
    x = 0, z = 0,
    turned = 0,                                         -- how the player has turned the view there, below 0 to the left
    untilLook = 0,
}

-- The place where she is about to be, if there is no room for the camera behind it; else nil.
local function findCutOff(eye)
    local way = view.towards(hero.face, 0)
    local metres = hero.speed * secondsBeforeWall
    local hit = Physics.hit(Ray(headOfHer(), way), metres + 0.3, houses)
    local next = headOfHer() + way * math.max(0, hit and hit.distance - 0.3 or metres)
    if hasRoomAtAll(next, eye.yaw, eye.pitch, eye.away, false) then return nil end
    return next
end

-- The nearest yaw with room. Turned: if the player has turned the view, only that way round is tried, below 0 to the left, but all round.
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
    local isUnseen = isHidden or eye.shown.away < hidesHerWithin
    swinging.unseen = isUnseen and swinging.unseen + delta or 0
    return swinging.unseen > secondsUnseen
end

-- Once she has gone on, or the player has turned the view, the tries count from 0 again.
local function countAnew(eye, isTurned)
    if not isTurned and distance.isWithin(hero, swinging, 0.3) then return end
    swinging.tries = 0
    swinging.x, swinging.z = hero.x, hero.z
    swinging.turned = isTurned and eye.turned or 0
end

-- Chooses the yaw to come round to, if the camera has to; gives whether there is one. CutOff: what "findCutOff" gave.
local function chooseSide(eye, cutOff, isUnseen)
    local isPlayersChoice = swinging.turned ~= 0 and not isUnseen
    local lacksRoom = rising.hasRoom == false and not isPlayersChoice
    local isNeeded = cutOff ~= nil or lacksRoom
    if not isNeeded or swinging.tries >= mostTries then return false end
    swinging.tries = swinging.tries + 1
    swinging.to = findSide(eye, cutOff or headOfHer(), swinging.turned, cutOff == nil)
    if not swinging.to then swinging.unseen = 0 end
    return swinging.to ~= nil
end

-- With her back to a wall no height helps: the camera comes round to where there is room, unless the player leads her and sees her. A view that the player
-- has chosen stays as long as she is seen. Gives by how many degrees the camera comes round in this frame, and whether that is a cut, past walls.
-- IsLed: the player makes her walk. WayAhead: for "followTrace", while she goes alone.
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
    if swinging.to == nil then swinging.isSearch = false end
    if isUnseen then swinging.isSearch = true end
    local isTurned = eye.untouched < secondsUntouched
    countAnew(eye, isTurned)

    swinging.untilLook = isLed and swinging.untilLook - delta or 0
    local cutOff
    if isLed and not isTurned and not swinging.to and swinging.untilLook <= 0 then
        swinging.untilLook = secondsBetweenLooks
        cutOff = findCutOff(eye)
        if cutOff then swinging.isSearch = true end
    end

    local doesPlayerTurn = isTurned and not isUnseen
    local doesPlayerWalk = isLed and not swinging.isSearch
    if doesPlayerTurn or doesPlayerWalk then            -- the player needs no help
        swinging.to = nil
        return 0
    end
    if not swinging.to and not chooseSide(eye, cutOff, isUnseen) then return 0 end
    local most = isUnseen and math.huge or fastestSwing * delta          -- degrees in this frame
    local left = swinging.to - eye.yaw
    if math.abs(left) <= most then swinging.to = nil end                 -- if she still isn't seen, the next frame looks for another side
    return math.max(-most, math.min(most, left)), isUnseen
end

-- ---- beside her ----

local besideHer <const> = 2.4                           -- metres within which a wall counts
local farthestAside <const> = 2.2                       -- metres that the camera steps aside from a wall,
local mostOfRoom <const> = 0.3                          -- and no more than this part of the way to her, or she would be at the edge of the picture
local mostTurned <const> = 8                            -- degrees that the camera looks away from a wall
local shunning = {
    walls = 0,                                          -- what "wallsBeside" gave last: from -1, near on the left, to 1, near on the right
    part = 0,                                           -- follows "walls" slowly
    metres = farthestAside,                             -- how far aside the camera may step
    aside = 0,                                          -- metres to the right of her where the camera would be
    isNarrow = false,                                   -- there is less room behind that place: the camera doesn't step aside
    untilLook = 0,
}

-- How near walls stand on the right, less how near on the left, all along the way to the camera: from -1 to 1.
local function wallsBeside(from, yaw, away)
    local angle = math.rad(yaw)
    local sum = 0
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
    local angle = math.rad(yaw)
    local side = metres < 0 and -1 or 1
    local way = Vector3(math.cos(angle) * side, 0, -math.sin(angle) * side)        -- to that side, a metre long
    if Physics.hit(Ray(from, way), metres * side + 0.3, houses) then return true end
    return roomBehind(from + way * (metres * side), yaw, pitch, away) < roomBehind(from, yaw, pitch, away) - 0.5
end

-- A wall that runs along the view would cover half of it: the camera steps aside, and looks more to what is open. Gives the yaw,
-- and metres to the right. Aside: the metres that "eye.lookPast" wants, with which no wall counts unless they are 0; nil while she isn't followed.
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
    x = 0, z = 0,                                       -- where she rested last
    freeMiddle = 0.5,                                   -- "eye.freeMiddle" as it was then
    wanted = nil,                                       -- one of "changes", after which less stands before the camera
    nearer = 0,                                         -- metres that the camera has come nearer by now, on the way to "wanted",
    higher = 0,                                         -- and degrees that it has risen
    tries = 0,
    untilLook = 0,
}

-- How the view may change while she rests: metres nearer, degrees higher and degrees round. The smallest changes first.
local changes <const> = {}
for _, metres in ipairs { 0, 1, 2, 2.8 } do
    for _, higher in ipairs { 0, 10, 20, 30 } do
        for _, turn in ipairs { 0, 15, -15, 30, -30 } do changes[#changes + 1] = { nearer = metres, higher = higher, turn = turn } end
    end
end
local function cost(change) return change.nearer + change.higher / 12 + math.abs(change.turn) / 10 + (change.turn < 0 and 0.01 or 0) end
table.sort(changes, function(a, b) return cost(a) < cost(b) end)

-- Where the camera would be after one of "changes": gives the lens, its yaw and pitch, and metres away; nothing if there is no room.
-- Walls: as "wallsBeside" gives them. Aside: metres to her right at which the camera looks.
local function lensAfter(change, eye, pitch, away, walls, aside)
    local yaw = eye.yaw + change.turn - walls * mostTurned
    local side = math.rad(eye.yaw + change.turn)
    local from = Vector3(hero.x + aside * math.cos(side), hero.y + headHeight, hero.z - aside * math.sin(side))
    pitch, away = pitch + change.higher, away - change.nearer
    local more, hasRoom = findHeight(from, yaw, pitch, away, true)
    if not hasRoom then return end
    away = roomAbove(from, yaw, pitch, more, away)
    local lens = lensAt(from, yaw, pitch + more, away)
    return lens, yaw + view.turnPast(math.rad(view.fieldOfView / 2), eye.freeMiddle), pitch + more, away
end

-- How much of the picture would be filled after a change, from 0 to 1; 1 more if she were hidden.
local function filledAfter(change, eye, pitch, away)
    local lens, yaw, down, metres = lensAfter(change, eye, pitch, away, shunning.part, eye.shown.aside)
    if not lens then return 1 end
    local part = view.filled(lens, yaw, down, metres * keptFree)
    return fades.isHiddenFrom(lens) and part + 1 or part
end

-- Whether there is room after a turn even if the camera can't step aside there.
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
                resting.wanted = change
                least = part
                if part <= fullEnough then break end
            end
        end
    end
    if resting.wanted and resting.wanted.turn ~= 0 then swinging.to = eye.yaw + resting.wanted.turn end
end

-- While she rests, and the player leaves the view alone, no wall or stair beside the camera fills the picture, and no post of a house hides her: the camera
-- comes nearer, rises or comes round a little. Gives its pitch and how many metres it is away. IsStill: it isn't on its way from another picture.
function dodge.settle(delta, eye, pitch, away, isStill)
    if eye.freeMiddle ~= resting.freeMiddle then        -- windows cover another part of the picture now
        resting.freeMiddle = eye.freeMiddle
        resting.tries = 0
        if hero.watched then dodge.search(eye, hero.watched) end
    end
    if not distance.isWithin(hero, resting, 0.3) then
        resting.x, resting.z = hero.x, hero.z
        resting.wanted = nil
        resting.tries = 0
    elseif eye.untouched < secondsUntouched then resting.tries = 0 end

    local rests = isStill and hero.speed < 0.1 and eye.untouched > secondsUntouched and not swinging.to and eye.aside == 0
    resting.untilLook = rests and resting.untilLook - delta or 0.3
    if resting.untilLook <= 0 and resting.tries < 3 then
        resting.untilLook = 1
        resting.tries = resting.tries + 1
        if fades.filled > tooFull or fades.isHidden then chooseChange(eye, pitch, away) end
    end

    local part = fades.isHidden and 1 or math.min(1, delta * 3)
    local nearer, higher = 0, 0
    if resting.wanted then nearer, higher = resting.wanted.nearer, resting.wanted.higher end
    resting.nearer = resting.nearer + (nearer - resting.nearer) * part
    resting.higher = resting.higher + (higher - resting.higher) * part
    if math.abs(nearer - resting.nearer) + math.abs(higher - resting.higher) < 0.01 then resting.nearer, resting.higher = nearer, higher end
    return pitch + resting.higher, math.max(math.min(away, enoughRoom), away - resting.nearer)
end

-- ---- what she looks for ----

local searchesWithin <const> = 10                       -- metres
local pitchOfSearch <const> = 14                        -- degrees: from so high no grass covers what she looks for

-- Whether anything stands on the way from a lens to what she looks for, or close beside that way. Ground counts only on the way itself.
local function isObstructed(lens, way)
    local metres = way:length() - 0.5
    return Physics.hit(Ray(lens, way), metres, solid) ~= nil
        or #Physics.sweepAll(slim, Ray(lens, way), metres, solid & ~UT_Layer.MASK_GROUND) > 0
end

-- She has come to where something is to be looked for, and turns to it: the view comes round until the place is seen right beside her.
function dodge.search(eye, place)
    local dx, dz = place.x - hero.x, place.z - hero.z
    local metres = math.sqrt(dx * dx + dz * dz)
    if metres > searchesWithin or math.abs(place.y - hero.y) > 3 then return end
    local from = headOfHer()
    local towardsPlace = math.deg(math.atan(dx, dz))
    local pitch = math.max(pitchOfSearch, eye.pitch)
    local least = math.huge
    hero.watch(place)
    resting.x, resting.z = hero.x, hero.z
    resting.wanted = { nearer = 0, higher = pitch - eye.pitch, turn = 0 }
    for _, aside in ipairs { 1.4, -1.4, 2, -2 } do      -- metres from the place to the line on which the camera looks past her
        local off = math.deg(math.asin(math.max(-0.9, math.min(0.9, aside / metres))))
        local turn = bearing(eye.yaw, towardsPlace + off)
        local room = roomBehind(from, eye.yaw + turn, pitch, eye.away)
        local lens = lensAt(from, eye.yaw + turn, pitch, room)
        local way = Vector3(place.x - lens.x, place.y + 0.3 - lens.y, place.z - lens.z)
        local yaw = eye.yaw + turn + view.turnPast(math.rad(view.fieldOfView / 2), eye.freeMiddle)
        local sum = eye.away - room + math.abs(turn) / 90 + (isObstructed(lens, way) and 3 or 0)
            + view.filled(lens, yaw, pitch, room * keptFree) * 10
        for _, other in ipairs(hero.others) do
            if figure.isBetween(other, lens, place) then sum = sum + 2 end
        end
        if sum < least then
            least = sum
            swinging.to = eye.yaw + turn
            swinging.isSearch = true
        end
    end
end

-- ---- people ----

local pitchInCrowd <const> = 10                         -- degrees
local awayInCrowd <const> = 3.6                         -- metres
local companyWithin <const> = 5                         -- metres: to those to whom she has come
local widthOfBack <const> = 0.6                         -- metres, from its middle to where somebody is seen beside it
local crowded = 0                                       -- how much of a crowd is round her, from 0 to 1

-- In a crowd the camera comes nearer to her, and looks down a little unless the player looks up. Gives its pitch and how many metres it is away.
function dodge.crowd(delta, eye)
    local wanted = math.min(1, #hero.crowd / 3)
    crowded = crowded + (wanted - crowded) * math.min(1, delta * 1.5)
    if math.abs(wanted - crowded) < 0.01 then crowded = wanted end
    local share = crowded * math.max(0, math.min(1, (eye.pitch + 4) / 6))          -- none of it when the player looks up by 4 degrees
    return eye.pitch + math.max(0, pitchInCrowd - eye.pitch) * share, eye.away + math.min(0, awayInCrowd - eye.away) * crowded
end

-- Whether her back hides somebody to whom she has come, from a lens at x and z: he is beyond her, and the line from the lens to him passes close to her.
local function isBehindHer(other, x, z)
    if not distance.isWithin(other, hero, companyWithin) or math.abs(other.y - hero.y) > 1.5 then return false end
    local toHerX, toHerZ = hero.x - x, hero.z - z
    local toHimX, toHimZ = other.x - x, other.z - z
    local isBeyond = toHerX * toHimX + toHerZ * toHimZ > toHerX ^ 2 + toHerZ ^ 2
    return isBeyond and (toHerX * toHimZ - toHerZ * toHimX) ^ 2 < widthOfBack ^ 2 * (toHimX ^ 2 + toHimZ ^ 2)
end

-- Whether somebody is clearly nearer to a lens than she is: there he would fill the picture, or fade.
local function isNearer(other, lens)
    return (other.x - lens.x) ^ 2 + (other.z - lens.z) ^ 2 < 0.7 * ((hero.x - lens.x) ^ 2 + (hero.z - lens.z) ^ 2)
end

-- Whether somebody could be taken for her: he stands between her and the camera, or behind her where she gets out. After a talk only her partner counts.
local function isTaken(eye, yaw, arrives, partner)
    local lens = lensAt(headOfHer(), yaw, eye.pitch, eye.away)
    local angle = math.rad(yaw)
    local x, z = lens.x + eye.aside * math.cos(angle), lens.z - eye.aside * math.sin(angle)
    for _, other in ipairs(partner and { partner } or hero.others) do
        if figure.isBefore(other, lens) then return true end
        if (arrives or partner) and isBehindHer(other, x, z) then return true end
        if partner and isNearer(other, lens) then return true end
    end
    return false
end

-- How much each of these counts against a direction after a talk.
local counts <const> = {
    her = 4, him = 2,                                   -- one of them is hidden
    taken = 2,                                          -- he stands before her, or she before him
    outside = 1,                                        -- he isn't in the picture
    filled = 3,                                         -- all of it is filled
    metre = 0.5,                                        -- each metre that the camera is too near
    turn = 1,                                           -- half a turn
}
local edgeOfPicture <const> = 32                        -- degrees from its middle

-- The sum of "counts" for a view that has come round by so many degrees.
local function faults(eye, turn, partner)
    local walls = wallsBeside(headOfHer(), eye.yaw + turn, eye.away)
    local change = { nearer = 0, higher = 0, turn = turn }
    local lens, yaw, pitch, away = lensAfter(change, eye, eye.pitch, eye.away, walls, eye.aside - walls * farthestAside)
    if not lens then return math.huge end
    local sum = math.abs(turn) / 180 * counts.turn
    if fades.isCovered(lens, hero) then sum = sum + counts.her end
    if fades.isCovered(lens, partner) then sum = sum + counts.him end
    if isTaken(eye, eye.yaw + turn, false, partner) then sum = sum + counts.taken end
    local off = bearing(yaw, math.deg(math.atan(partner.x - lens.x, partner.z - lens.z)))
    if math.abs(off) > edgeOfPicture then sum = sum + counts.outside end
    local filled = view.filled(lens, yaw, pitch, away * keptFree)
    return sum + math.max(0, filled - fullEnough) * counts.filled + math.max(0, math.min(eye.away, awayInCrowd) - away) * counts.metre
end

-- After a talk both are still seen, from as near to the player's direction as can be, and rather from that side from which both were.
local function sideAfterTalk(eye, partner)
    local best, least = 0, math.huge                    -- degrees to turn, and their faults
    local first = bearing(eye.yaw, eye.shown.yaw) > 0 and 1 or -1        -- the side that is tried first: 1 is right
    for off = 0, 180, 20 do
        if least <= off / 180 * counts.turn then break end          -- nothing farther round is better
        for side = first, -first, -2 * first do
            local sum = faults(eye, off * side, partner)
            if sum < least then best, least = off * side, sum end
        end
    end
    return eye.yaw + best
end

-- Gives the yaw from which nobody is taken for her or hidden by her, and there is room enough: the nearest one to that of the player.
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
