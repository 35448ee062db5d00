-- How the camera behind her dodges what stands round her. In its way, or before her: it rises and looks down over her, and comes nearer only where that isn't
-- enough; with her back to a wall it comes round, and through a passage it comes after her. Beside her: it keeps away from walls, and in a crowd it is nearer.
-- Once she rests, nothing fills the picture.
-- Each of these has a state of its own. "eye" is "bay.eye", of which they only read what the player wants, and what is shown.
local hero, view, figure, fades, bearing = require "bay.hero", require "bay.view", require "bay.figure", require "bay.fades", require "bay.bearing"
local roomBehind <const>, placeOf <const>, head <const>, enough <const> = view.roomBehind, view.placeOf, view.head, view.enough

local dodge = {}
local again <const> = 0.1                               -- seconds between two looks for room while nothing moves
local sides <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND
local walls <const> = sides | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT
local settles <const> = 0.3                             -- seconds after the player has turned the view
local near <const> = 0.75                               -- on which part of the way to her nothing may fill the picture

local function her() return Vector3(hero.x, hero.y + head, hero.z) end

-- ---- from higher up ----

local seen <const>, slim <const> = { 1.45, 0.8 }, Probe.sphere(0.2)          -- metres up to her face and her hips, and what has to be seen round them
local steepest <const>, lowest <const>, eaves <const> = 50, 10, 3.2         -- degrees; metres over her feet: from higher up one looks at roofs, not past them
-- Degrees that it has risen by now, and what was asked last: "more", how many it should; "hasRoom", whether there is a height from which her face is seen;
-- "free", the room at this one.
local up = { degrees = 0, untilLook = 0 }

local trunk <const> = 0.9                               -- metres from its middle to its sides, at the most

-- Whether a haystack or a rock stands on a way. Trunks hide nobody.
local function isBehindHay(from, way, far)
    for _, hit in ipairs(Physics.sweepAll(slim, Ray(from, way), far, UT_Layer.MASK_DEFAULT)) do
        local half = hit.collider.bounds.extents
        if math.max(half.x, half.z) > trunk then return true end
    end
    return false
end

-- How much of her is hidden by what never fades, such as a pier, the edge of a terrace, the top of a stair or hay: 2 her face, 1 what is below, 0 nothing.
local function sunk(from, yaw, pitch, away)
    local eye = placeOf(from, yaw, pitch, away)
    for number, height in ipairs(seen) do
        local way = Vector3(hero.x - eye.x, hero.y + height - eye.y, hero.z - eye.z)
        local far = math.max(0.1, way:length() - 0.5)
        if #Physics.sweepAll(slim, Ray(eye, way), far, UT_Layer.MASK_GROUND) > 0 or isBehindHay(eye, way, far) then return 3 - number end
    end
    return 0
end

-- The room for a camera that has risen by so many degrees: above the roofs round her it comes nearer.
local function roomAbove(from, yaw, pitch, more, away)
    local rises, most = math.sin(math.rad(pitch + more)), math.max(eaves - head, away * math.sin(math.rad(pitch)))
    if more > 0 and rises * away > most then away = math.max(enough, most / rises) end
    return roomBehind(from, yaw, pitch + more, away)
end

-- How many degrees higher there is room enough and she is seen, or the most room; below a bridge it is lower. And whether her face is seen from anywhere there.
local function findHeight(from, yaw, pitch, away, isHers)
    local best, most, hasRoom, higher = 0, 0, false, math.max(0, steepest - pitch) // 8
    for number = 0, higher + math.max(0, pitch - lowest) // 8 do
        local more = (number > higher and higher - number or number) * 8
        local free = roomAbove(from, yaw, pitch, more, away)
        local hides = isHers and sunk(from, yaw, pitch + more, free) or 0
        hasRoom = hasRoom or free >= math.min(enough, away) and hides < 2
        if hides > 0 then free = math.min(free, enough) / (1 + hides) end
        if free > most + 0.1 then best, most = more, free end
        if free >= math.min(enough, away) then break end
    end
    return best, hasRoom
end

-- It doesn't rise there, but is there at once.
function dodge.cut() up.isCut = true end

-- Gives how many degrees higher it is now, and how much room there is. While neither she nor the view moves both are as they were a moment ago.
function dodge.rise(delta, from, yaw, pitch, away, isHers)
    up.untilLook = up.untilLook - delta
    local isSame = up.x == from.x and up.y == from.y and up.z == from.z and up.yaw == yaw and up.pitch == pitch and up.away == away
    if not isSame or up.untilLook <= 0 then
        up.x, up.y, up.z, up.yaw, up.pitch, up.away, up.untilLook = from.x, from.y, from.z, yaw, pitch, away, again
        up.more, up.hasRoom = findHeight(from, yaw, pitch, away, isHers)
        up.free = nil
    end
    up.degrees = up.isCut and up.more or up.degrees + (up.more - up.degrees) * math.min(1, delta * 5)
    up.isCut = false
    if math.abs(up.more - up.degrees) < 0.01 then up.degrees = up.more else up.free = nil end
    up.free = up.free or roomAbove(from, yaw, pitch, up.degrees, away)
    return up.degrees, up.free
end

-- ---- along the way that she has come ----

local crumb <const>, crumbs <const> = 0.25, 8           -- metres from one of her last places to the next, and how many are kept
local early <const>, holds <const> = 0.8, 0.5           -- seconds before she comes to where there is no room behind her, and after it
local tight <const>, leads <const> = 2.6, 0.5           -- metres that it is away from her then, and from her to where it looks along her way
local follows <const>, eager <const> = 240, 14          -- degrees a second at the most, and how soon it has come round
-- Her last places, the oldest first. Left: seconds that it still follows them; part: how near it has come for that, from 0 to 1.
local trace = { places = {}, left = 0, part = 0, untilLook = 0 }

local function keepPlace()
    local places = trace.places
    local last = places[#places]
    local far = last and math.sqrt((hero.x - last.x) ^ 2 + (hero.z - last.z) ^ 2) or math.huge
    if far < crumb then return end
    if far > 2 then places = {} end                     -- she was elsewhere
    places[#places + 1] = { x = hero.x, z = hero.z }
    if #places > crumbs then table.remove(places, 1) end
    trace.places = places
end

function dodge.isTracing() return trace.left > 0 end

-- In a passage, and round its corners, there is room only where she was a moment ago: on a way that she finds alone the camera comes after her there.
-- Gives by how many degrees it comes round in this frame, and nothing elsewhere. Ahead: tells where she will be after so many metres.
local function follow(delta, eye, ahead)
    trace.left, trace.untilLook = math.max(0, trace.left - delta), trace.untilLook - delta
    local to = ahead and hero.speed > 0.5 and eye.untouched > settles and ahead(leads)
    if not to then trace.left = 0 return end
    if trace.untilLook <= 0 then
        trace.untilLook = again
        local next = ahead(hero.speed * early) + Vector3(0, head, 0)
        if up.hasRoom == false or not select(2, findHeight(next, eye.yaw, eye.pitch, eye.away, false)) then trace.left = holds end
    end
    local from = trace.places[1]
    if trace.left <= 0 or (hero.x - from.x) ^ 2 + (hero.z - from.z) ^ 2 < 1 then return end
    local turn, most = bearing(eye.yaw, math.deg(math.atan(to.x - from.x, to.z - from.z))), follows * delta
    return math.max(-most, math.min(most, turn * math.min(1, delta * eager)))
end

-- Gives from how far away it looks there.
function dodge.closeUp(delta, away)
    local wanted = trace.left > 0 and 1 or 0
    trace.part = trace.part + (wanted - trace.part) * math.min(1, delta * 4)
    if math.abs(wanted - trace.part) < 0.01 then trace.part = wanted end
    return away + math.min(0, tight - away) * trace.part
end

-- ---- round her ----

local swings <const> = 150                              -- degrees a second
local late <const>, close <const> = 0.15, 1.2           -- it is elsewhere after so many seconds that it has been so near that she isn't seen
local soon <const> = 0.4                                -- it comes round so many seconds before she walks to where a wall would push it into her
local attempts <const> = 4                              -- from one place: else it would swing to and fro where none of them helps
-- To: where it comes round to. IsSearch: it does so also while she is led. Unseen: for how many seconds she hasn't been seen. Tries: how often it has
-- looked for room since she was at x and z, and since the player has turned the view. Way: how it was turned there, below 0 to the left.
local round = { to = nil, isSearch = false, unseen = 0, tries = 0, x = 0, z = 0, untilLook = 0, way = 0 }

-- Where she is about to be, if there is no room for the camera behind that.
local function cutOff(eye)
    local way = view.towards(hero.face, 0)
    local hit = Physics.hit(Ray(her(), way), hero.speed * soon + 0.3, sides)
    local at = her() + way * math.max(0, hit and hit.distance - 0.3 or hero.speed * soon)
    return not select(2, findHeight(at, eye.yaw, eye.pitch, eye.away, false)) and at or nil
end

-- The nearest direction with room. If the player has turned the view it goes on that way, all round if need be.
local function findSide(eye, from, way, isHers)
    for off = 20, way == 0 and 160 or 340, 20 do
        for side = -1, 1, 2 do
            if side * way >= 0 then
                local yaw = eye.yaw + off * side
                if select(2, findHeight(from, yaw, eye.pitch, eye.away, isHers)) then return yaw end
            end
        end
    end
end

-- With her back to a wall no height helps: it comes round to where there is room, unless the player leads her and sees her. What the player has chosen
-- stays as long as she is seen. Gives by how many degrees in this frame, and whether that is a cut: past walls it is there at once.
-- Ahead: for "follow", while she goes alone.
function dodge.swing(delta, eye, isLed, ahead)
    local isHidden = not isLed and up.hasRoom == false and sunk(her(), eye.yaw, eye.pitch + up.degrees, eye.shown.away) == 2
    round.unseen = (isHidden or eye.shown.away < close) and round.unseen + delta or 0
    keepPlace()
    local isUnseen, turn = round.unseen > late, nil
    if isUnseen then trace.left = 0 else turn = follow(delta, eye, ahead) end
    if turn then round.to = nil return turn end
    round.isSearch = round.isSearch and round.to ~= nil or isUnseen
    local isTurned = eye.untouched < settles
    if isTurned or (hero.x - round.x) ^ 2 + (hero.z - round.z) ^ 2 > 0.3 ^ 2 then
        round.tries, round.x, round.z, round.way = 0, hero.x, hero.z, isTurned and eye.way or 0
    end
    round.untilLook = isLed and round.untilLook - delta or 0
    local cut
    if isLed and not isTurned and not round.to and round.untilLook <= 0 then
        round.untilLook, cut = again, cutOff(eye)
        round.isSearch = round.isSearch or cut ~= nil
    end
    if isTurned and not isUnseen or isLed and not round.isSearch then round.to = nil return 0 end
    if not round.to then
        if not cut and (up.hasRoom ~= false or round.way ~= 0 and not isUnseen) or round.tries >= attempts then return 0 end
        round.tries, round.to = round.tries + 1, findSide(eye, cut or her(), round.way, cut == nil)
        if not round.to then round.unseen = 0 return 0 end
    end
    local most, left = isUnseen and math.huge or swings * delta, round.to - eye.yaw
    if math.abs(left) <= most then round.to = nil end   -- if that isn't enough, it goes on
    return math.max(-most, math.min(most, left)), isUnseen
end

-- ---- beside her ----

local arms <const> = 2.4                                -- metres within which a wall counts as beside her
local steps <const>, turns <const> = 2.2, 8             -- metres and degrees that it keeps away, at the most,
local outer <const> = 0.3                               -- and no more of the way to her, or she would be at the edge of the picture
-- Walls: on which side they stand, from -1 to 1, and "shunned", how much it keeps away from them by now; "steps", metres aside then.
-- Aside: metres beside her that it would look from; "isNarrow", whether another wall stands behind that place.
local beside = { walls = 0, shunned = 0, steps = steps, untilLook = 0, aside = 0, isNarrow = false }

-- How near walls stand on the right, less how near on the left, all along the way to the camera: from -1 to 1.
local function wallsBeside(from, yaw, away)
    local angle, sum = math.rad(yaw), 0
    local right = Vector3(math.cos(angle), 0, -math.sin(angle))
    for back = 0, away, away / 2 do
        local at = Vector3(from.x - math.sin(angle) * back, from.y, from.z - math.cos(angle) * back)
        for side = -1, 1, 2 do
            local hit = Physics.hit(Ray(at, right * side), arms, sides)
            if hit then sum = sum + side * (1 - hit.distance / arms) end
        end
    end
    return math.max(-1, math.min(1, sum / 2))
end

-- Whether there is less room behind a place so many metres to the right.
local function isNarrower(from, yaw, pitch, away, metres)
    local angle, side = math.rad(yaw), metres < 0 and -1 or 1
    local right = Vector3(math.cos(angle) * side, 0, -math.sin(angle) * side)
    if Physics.hit(Ray(from, right), metres * side + 0.3, sides) then return true end
    return roomBehind(from + right * (metres * side), yaw, pitch, away) < roomBehind(from, yaw, pitch, away) - 0.5
end

-- A wall that runs along the view would cover half of it: the camera steps aside, and looks more to what is open. Not while somebody aims, or looks past
-- her shoulder. Gives the direction, and metres to the right. Aside: those that are wanted, or none while she isn't followed.
function dodge.shun(delta, from, yaw, pitch, away, aside)
    beside.untilLook = beside.untilLook - delta
    if beside.untilLook <= 0 then
        beside.untilLook, beside.walls = again, wallsBeside(from, yaw, away)
        beside.steps = math.min(steps, roomBehind(from, yaw, pitch, away) * outer)
        beside.isNarrow = beside.aside ~= 0 and isNarrower(from, yaw, pitch, away, beside.aside)
    end
    local wanted = aside == 0 and beside.walls or 0
    beside.shunned = beside.shunned + (wanted - beside.shunned) * math.min(1, delta * (aside and 2.5 or 8))
    if math.abs(wanted - beside.shunned) < 0.001 then beside.shunned = wanted end
    beside.aside = aside and aside - beside.shunned * beside.steps or 0
    return yaw - beside.shunned * turns, beside.isNarrow and 0 or beside.aside
end

-- ---- once she rests ----

local many <const>, most <const> = 0.18, 0.08           -- how much of the picture is too much, and is fine
-- Where she was then, and for which free part of the picture there was looked for room. Wanted: metres nearer and degrees higher from where less stands
-- before the camera, and "nearer" and "higher", how much of that it is by now.
local rest = { x = 0, z = 0, free = 0.5, wanted = nil, nearer = 0, higher = 0, tries = 0, untilLook = 0 }

-- The least changes first.
local places <const> = {}
for _, metres in ipairs { 0, 1, 2, 2.8 } do
    for _, higher in ipairs { 0, 10, 20, 30 } do
        for _, turn in ipairs { 0, 15, -15, 30, -30 } do places[#places + 1] = { nearer = metres, higher = higher, turn = turn } end
    end
end
local function cost(place) return place.nearer + place.higher / 12 + math.abs(place.turn) / 10 + (place.turn < 0 and 0.01 or 0) end
table.sort(places, function(a, b) return cost(a) < cost(b) end)

-- From where it would look if it stood so much nearer, higher and farther round, with walls so near beside it; nothing without room there.
local function lensFrom(eye, pitch, away, place, wallSide, aside)
    local yaw, side = eye.yaw + place.turn - wallSide * turns, math.rad(eye.yaw + place.turn)
    local from = Vector3(hero.x + aside * math.cos(side), hero.y + head, hero.z - aside * math.sin(side))
    pitch, away = pitch + place.higher, away - place.nearer
    local more, hasRoom = findHeight(from, yaw, pitch, away, true)
    if not hasRoom then return end
    away = roomAbove(from, yaw, pitch, more, away)
    return placeOf(from, yaw, pitch + more, away), yaw + view.turnPast(math.rad(view.wide / 2), eye.free), pitch + more, away
end

-- How much would be filled then.
local function filledFrom(eye, pitch, away, place)
    local lens, yaw, down, far = lensFrom(eye, pitch, away, place, beside.shunned, eye.shown.aside)
    if not lens then return 1 end
    local part = view.filled(lens, yaw, down, far * near)
    return fades.hide(lens) and part + 1 or part
end

-- Whether there is room also without the step aside, which another wall may forbid there.
local function hasRoomAt(eye, pitch, away, turn) return turn == 0 or select(2, findHeight(her(), eye.yaw + turn, pitch, away, true)) end

-- Once the player leaves the view alone, too, no wall or stair beside the camera fills the picture, and no post of a house hides her: it comes nearer, rises
-- or comes round a little. Gives from how high and how far away it looks.
function dodge.settle(delta, eye, pitch, away, isStill)
    if eye.free ~= rest.free then                       -- windows cover another part of it now
        rest.free, rest.tries = eye.free, 0
        if hero.watched then dodge.search(eye, hero.watched) end
    end
    if (hero.x - rest.x) ^ 2 + (hero.z - rest.z) ^ 2 > 0.3 ^ 2 then rest.wanted, rest.tries, rest.x, rest.z = nil, 0, hero.x, hero.z
    elseif eye.untouched < settles then rest.tries = 0 end
    local rests = isStill and hero.speed < 0.1 and eye.untouched > settles and not round.to and eye.aside == 0
    rest.untilLook = rests and rest.untilLook - delta or 0.3
    if rest.untilLook <= 0 and rest.tries < 3 then
        rest.untilLook, rest.tries = 1, rest.tries + 1
        if fades.filled > many or fades.isHidden then
            local least = math.huge
            for _, place in ipairs(places) do
                if away - place.nearer >= enough and (fades.isHidden or place.turn * round.way >= 0) then
                    local part = filledFrom(eye, pitch, away, place)
                    if part < least - 0.03 and hasRoomAt(eye, pitch, away, place.turn) then
                        rest.wanted, least = place, part
                        if part <= most then break end
                    end
                end
            end
            if rest.wanted and rest.wanted.turn ~= 0 then round.to = eye.yaw + rest.wanted.turn end
        end
    end
    local part = fades.isHidden and 1 or math.min(1, delta * 3)
    local nearer, higher = rest.wanted and rest.wanted.nearer or 0, rest.wanted and rest.wanted.higher or 0
    rest.nearer, rest.higher = rest.nearer + (nearer - rest.nearer) * part, rest.higher + (higher - rest.higher) * part
    if math.abs(nearer - rest.nearer) + math.abs(higher - rest.higher) < 0.01 then rest.nearer, rest.higher = nearer, higher end
    return pitch + rest.higher, math.max(math.min(away, enough), away - rest.nearer)
end

-- ---- what she looks for ----

local searches <const>, slant <const> = 10, 14          -- metres to it, and from how high it is seen, in degrees

-- Whether anything stands before it, or right beside that; the ground is always beside it.
local function isHidden(lens, way)
    return Physics.hit(Ray(lens, way), way:length() - 0.5, walls) ~= nil
        or #Physics.sweepAll(slim, Ray(lens, way), way:length() - 0.5, walls & ~UT_Layer.MASK_GROUND) > 0
end

-- She has come to where something is to be looked for, and turns to it: the view comes round until it is seen right beside her, if anything lets it be,
-- and from a little higher up, where no grass covers it.
function dodge.search(eye, at)
    local dx, dz, from = at.x - hero.x, at.z - hero.z, her()
    local far = math.sqrt(dx * dx + dz * dz)
    if far > searches or math.abs(at.y - hero.y) > 3 then return end
    local ahead, least, pitch = math.deg(math.atan(dx, dz)), math.huge, math.max(slant, eye.pitch)
    hero.watch(at)
    rest.x, rest.z, rest.wanted = hero.x, hero.z, { nearer = 0, higher = pitch - eye.pitch, turn = 0 }
    for _, aside in ipairs { 1.4, -1.4, 2, -2 } do      -- metres to the side of her back
        local turn = bearing(eye.yaw, ahead + math.deg(math.asin(math.max(-0.9, math.min(0.9, aside / far)))))
        local free = roomBehind(from, eye.yaw + turn, pitch, eye.away)
        local lens = placeOf(from, eye.yaw + turn, pitch, free)
        local way, yaw = Vector3(at.x - lens.x, at.y + 0.3 - lens.y, at.z - lens.z), eye.yaw + turn + view.turnPast(math.rad(view.wide / 2), eye.free)
        local sum = eye.away - free + math.abs(turn) / 90 + (isHidden(lens, way) and 3 or 0)
            + view.filled(lens, yaw, pitch, free * near) * 10
        for _, other in ipairs(hero.others) do if figure.isBetween(other, lens, at) then sum = sum + 2 end end
        if sum < least then round.to, round.isSearch, least = eye.yaw + turn, true, sum end
    end
end

-- ---- people ----

local heads <const>, shoulder <const> = 10, 3.6         -- from how high, in degrees, and from how near she is seen in a crowd
local company <const>, broad <const> = 5, 0.6           -- metres to those to whom she has come, and beside a line of sight that her back ends
local thick = 0                                         -- how much of a crowd is round her

-- In a crowd it comes nearer to her, and looks down a little, unless the player looks up: from farther up lanterns hang before her.
function dodge.crowd(delta, eye)
    local wanted = math.min(1, #hero.crowd / 3)
    thick = thick + (wanted - thick) * math.min(1, delta * 1.5)
    if math.abs(wanted - thick) < 0.01 then thick = wanted end
    local share = thick * math.max(0, math.min(1, (eye.pitch + 4) / 6))
    return eye.pitch + math.max(0, heads - eye.pitch) * share, eye.away + math.min(0, shoulder - eye.away) * thick
end

-- Whether her back hides somebody to whom she has come.
local function hides(other, x, z)
    local toHerX, toHerZ, toX, toZ = hero.x - x, hero.z - z, other.x - x, other.z - z
    if (other.x - hero.x) ^ 2 + (other.z - hero.z) ^ 2 > company ^ 2 or math.abs(other.y - hero.y) > 1.5 then return false end
    return toHerX * toX + toHerZ * toZ > toHerX ^ 2 + toHerZ ^ 2 and (toHerX * toZ - toHerZ * toX) ^ 2 < broad ^ 2 * (toX ^ 2 + toZ ^ 2)
end

-- Whoever has spoken with her isn't seen from behind, before the camera: there he would fill the picture, or fade.
local function isNearer(other, from)
    return (other.x - from.x) ^ 2 + (other.z - from.z) ^ 2 < 0.7 * ((hero.x - from.x) ^ 2 + (hero.z - from.z) ^ 2)
end

-- Whether somebody stands between her and the camera, or behind her where she gets out. After a talk only he who has talked with her counts.
local function isTaken(eye, yaw, arrives, partner)
    local from, angle = placeOf(her(), yaw, eye.pitch, eye.away), math.rad(yaw)
    local x, z = from.x + eye.aside * math.cos(angle), from.z - eye.aside * math.sin(angle)
    for _, other in ipairs(partner and { partner } or hero.others) do
        if figure.isBefore(other, from) or (arrives or partner) and hides(other, x, z) or partner and isNearer(other, from) then return true end
    end
    return false
end

-- What counts how much against a direction after a talk: one of them is hidden, or isn't in the picture; for each part of it that is filled, each metre that
-- it stands too near, and for half a turn.
local counts <const> = { her = 4, him = 2, taken = 2, outside = 1, filled = 3, metre = 0.5, turn = 1 }
local edge <const> = 32                                 -- degrees from the middle of the picture

local function faults(eye, turn, partner)
    local sum, wallSide = math.abs(turn) / 180 * counts.turn, wallsBeside(her(), eye.yaw + turn, eye.away)
    local lens, yaw, pitch, away = lensFrom(eye, eye.pitch, eye.away, { nearer = 0, higher = 0, turn = turn }, wallSide, eye.aside - wallSide * steps)
    if not lens then return math.huge end
    local way = bearing(yaw, math.deg(math.atan(partner.x - lens.x, partner.z - lens.z)))
    return sum + (fades.cover(lens, hero) and counts.her or 0) + (fades.cover(lens, partner) and counts.him or 0)
        + (isTaken(eye, eye.yaw + turn, false, partner) and counts.taken or 0) + (math.abs(way) > edge and counts.outside or 0)
        + math.max(0, view.filled(lens, yaw, pitch, away * near) - most) * counts.filled + math.max(0, math.min(eye.away, shoulder) - away) * counts.metre
end

-- After a talk both are still seen, from as near to the player's direction as can be, and rather from that side from which both were.
local function afterTalk(eye, partner)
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
function dodge.people(eye, arrives, partner)
    if partner then return afterTalk(eye, partner) end
    if not isTaken(eye, eye.yaw, arrives) then return eye.yaw end
    local from = her()
    for off = 20, 180, 20 do
        for side = -1, 1, 2 do
            local yaw = eye.yaw + off * side
            if not isTaken(eye, yaw, arrives) and roomBehind(from, yaw, eye.pitch, eye.away) > enough and sunk(from, yaw, eye.pitch, enough) == 0 then
                return yaw
            end
        end
    end
    return eye.yaw
end

return dodge
