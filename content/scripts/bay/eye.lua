-- The camera: drifts before the town while the title is shown, then follows the figure, and looks at her and whoever speaks to her, or at what she has found.
-- What is between them fades or is in its way: then it rises and looks down over her, and comes nearer only where that isn't enough.
-- From a wall beside her it keeps away.
-- Whose figure stands too far off to be in the picture of the title is seen from behind from the beginning.
local hero, view, figure, quality = require "bay.hero", require "bay.view", require "bay.figure", require "bay.quality"
local day = require "bay.day"
local roomBehind <const>, placeOf <const> = view.roomBehind, view.placeOf

-- Aside: metres that it looks past her shoulder. Free: where the middle of that part of the picture is, from left to right, that no window covers.
local eye = { yaw = -6, pitch = 4, away = 5.2, aside = 0, free = 0.5, isListening = false }
local follow <const>, title <const> = 1, 3              -- the cameras by their numbers, as "town.scene" has them
local head <const>, grown <const> = 1.45, 1.95         -- metres up to where it looks, and to the name of somebody as tall as she is
local enough <const> = 2.2                              -- metres that show her and what is ahead of her
local steepest <const>, eaves <const> = 50, 3.2         -- degrees; metres over her feet: from higher up one looks at roofs, not past them
local cameras, shownAway, shownAside, shownFree, lift = nil, 5.2, 0, 0.5, 0
local scene, hasBegun, isTitle                          -- what she is seen with for a moment: from where, and how long still
local gaze                                              -- while she sees the whole town: for how long still, and what comes then
local drifts <const> = 1.5                              -- degrees in a second, so that such a picture lives
local back = 0                                          -- seconds until the view is hers again, after such a moment
local arrives = false                                   -- she has just got out somewhere, and what is there is seen past her shoulder until she walks
local lag, lastX, lastZ                                 -- how much the camera trails her, and where she was in the frame before
local wantedAside, isNarrow = 0, false                  -- metres beside her that it would look from, and whether another wall stands behind that place
local untouched = 0                                     -- seconds since the player has turned the view
local rested = 0                                        -- seconds that she has walked alone, and nobody has turned the view
local again <const> = 0.1                               -- seconds between two looks for room while nothing moves
local aim, isSearch                                     -- where it comes round to, by itself; and whether it does so also while she is led
local unseen, late <const>, close <const> = 0, 0.15, 1.2 -- seconds that it has been so near that she isn't seen, and after how many it comes round
local cameRound, heldRight, heldAhead = 0, 0, 0         -- degrees, while the player has held the same way
local settled                                           -- the frame in which the camera has its place already
local last, untilLook = {}, 0                           -- what was asked for room last, and what there was
local arms <const> = 2.4                                -- metres within which a wall counts as beside her
local seen <const>, slim <const> = { 1.45, 0.8 }, Probe.sphere(0.2)          -- metres up to her face and her hips, and what has to be seen round them
local settles <const>, swings <const> = 0.3, 150        -- seconds after the player has turned the view, and degrees a second
local sides <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND
local walls <const>, lens <const> = sides | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT, Probe.sphere(0.5)
local post <const> = 0.2                                -- metres: half as wide as what hides nobody
local untilHidden = 0                                   -- seconds until it is found out again whether she is seen
local besides, shunned, untilShun = 0, 0, 0             -- on which side walls stand, and how much the camera keeps away from them:
local steps <const>, turns <const> = 2.2, 8             -- at the most so many metres and degrees,
local outer <const>, stepsAside = 0.3, 2.2              -- and so much of the way to her, or she would be at the edge of the picture; so many metres now
local shown, flight = {}, nil                           -- what is looked at, and from which side; and from where the camera comes round to that
local restX, restZ = 0, 0                               -- where she was then
local nearer, higher, wanted, tries, untilClear = 0, 0, nil, 0, 0       -- metres and degrees, once she rests, from where less stands before the camera
local cleared = eye.free                                -- for which free part of the picture there was looked for room last
local many <const>, most <const>, near <const> = 0.18, 0.08, 0.75       -- how much of the picture is too much, and is fine; and on which part of the way to her
local vanished, filled = {}, 0                          -- small things that stand close before the camera; and how much others fill
local few <const>, thin <const> = 3, Probe.sphere(0.45) -- in so many places of the picture something small is in the way
local widest <const> = 130                              -- degrees
local searches <const>, slant <const> = 8, 14           -- metres to what she looks for, and from how high it is seen, in degrees
local sudden, blink <const>, usual = 0, 0.25, nil       -- seconds after a cut in which what is in the way goes at once; how fast it fades otherwise
local coarse <const> = 0.4                              -- a step of a fade that is no fade any more
local thick, heads <const>, beside <const> = 0, 10, 3.6 -- how much of a crowd is round her; from how high, in degrees, and from how near she is seen there
local company <const>, broad <const> = 5, 0.6           -- metres to those to whom she has come, and beside a line of sight that her back ends

function eye.init()
    cameras = Camera.main.sceneObject:get(CA_MainCamera).m_VirtualCameraNode
    cameras:SetLuaVirtualCameraFollow(hero.transform)
    figure.keepSeen(hero)
end

function eye.turn(right, up, wheel)
    if right ~= 0 or up ~= 0 then rested, untouched, hero.watched = 0, 0, nil end
    eye.yaw = eye.yaw + right
    eye.pitch = math.max(-15, math.min(70, eye.pitch - up))
    eye.away = math.max(2.4, math.min(11, eye.away * 0.88 ^ wheel))
end

-- By a finger, which has moved so many pixels: a thumb has only half of the picture, and turns right round in two strokes.
function eye.drag(by) eye.turn(by.x / Screen.width * (LC_OnHookHelper.IsMobile() and 320 or 200), by.y / Screen.width * 200, 0) end

-- While she finds her way alone the view comes round behind her, calmly, and not against a player who turns it.
function eye.trail(delta, isAlone)
    rested = isAlone and rested + delta or 0
    if rested == 0 then return end
    local off, most = (hero.face - eye.yaw + 540) % 360 - 180, 70 * math.max(0, math.min(1, rested - 0.5))
    eye.yaw = eye.yaw + math.max(-most, math.min(most, off * 1.5)) * delta
end

-- How much of her a pier, the edge of a terrace or the top of a stair hides, which never fade: 2 her face, 1 what is below, 0 nothing.
local function sunk(from, yaw, pitch, away)
    local eye = placeOf(from, yaw, pitch, away)
    for number, up in ipairs(seen) do
        local way = Vector3(hero.x - eye.x, hero.y + up - eye.y, hero.z - eye.z)
        if #Physics.sweepAll(slim, Ray(eye, way), math.max(0.1, way:length() - 0.5), UT_Layer.MASK_GROUND) > 0 then return 3 - number end
    end
    return 0
end

-- The room for a camera that has risen by so many degrees: above the roofs round her it comes nearer.
local function roomAbove(from, yaw, pitch, more, away)
    local up, most = math.sin(math.rad(pitch + more)), math.max(eaves - head, away * math.sin(math.rad(pitch)))
    if more > 0 and up * away > most then away = math.max(enough, most / up) end
    return roomBehind(from, yaw, pitch + more, away)
end

-- How many degrees higher there is room enough and she is seen, or the most room.
-- And whether there is a height from which her face is seen.
local function rise(from, yaw, pitch, away)
    local best, most, hasRoom = 0, 0, false
    for more = 0, math.max(0, steepest - pitch), 8 do
        local free = roomAbove(from, yaw, pitch, more, away)
        local hides = scene and 0 or sunk(from, yaw, pitch + more, free)
        hasRoom = hasRoom or free >= math.min(enough, away) and hides < 2
        if hides > 0 then free = math.min(free, enough) / (1 + hides) end
        if free > most + 0.1 then best, most = more, free end
        if free >= math.min(enough, away) then break end
    end
    return best, hasRoom
end

-- From where the way counts that the player holds: it stays the same when the view comes round by itself.
function eye.leads(right, ahead)
    if math.abs(right - heldRight) + math.abs(ahead - heldAhead) > 0.3 then heldRight, heldAhead, cameRound = right, ahead, 0 end
    return eye.yaw - cameRound
end

-- With her back to a wall, no height helps: the view comes round to where there is room, unless the player turns it, or leads her and sees her.
local function swing(delta, from)
    untouched = untouched + delta
    unseen = shownAway < close and unseen + delta or 0
    isSearch = isSearch and aim ~= nil or unseen > late
    local isLed = rested == 0 and hero.speed > 0.5 and not isSearch
    if scene or untouched < settles or isLed or last.hasRoom ~= false and not aim then aim = nil return end
    for off = 20, 160, 20 do
        for side = -1, 1, 2 do
            if aim then break end
            local _, hasRoom = rise(from, eye.yaw + off * side, eye.pitch, eye.away)
            if hasRoom then aim = eye.yaw + off * side end
        end
    end
    if not aim then return end
    local most = swings * delta * (unseen > late and 3 or 1)
    local turn = math.max(-most, math.min(most, aim - eye.yaw))
    eye.yaw = eye.yaw + turn
    if hero.speed > 0.5 then cameRound = cameRound + turn end
    if eye.yaw == aim then aim = nil end                -- if that isn't enough, it goes on
end

-- How many degrees higher, and how much room there is. While neither she nor the view moves both are as they were a moment ago.
local function look(delta, from, yaw, pitch, away)
    untilLook = untilLook - delta
    local isSame = last.x == from.x and last.y == from.y and last.z == from.z and last.yaw == yaw and last.pitch == pitch and last.away == away
    if not isSame or untilLook <= 0 then
        last.x, last.y, last.z, last.yaw, last.pitch, last.away, untilLook = from.x, from.y, from.z, yaw, pitch, away, again
        last.more, last.hasRoom = rise(from, yaw, pitch, away)
        last.free = nil
    end
    lift = lift + (last.more - lift) * math.min(1, delta * 5)
    if math.abs(last.more - lift) < 0.01 then lift = last.more else last.free = nil end
    last.free = last.free or roomAbove(from, yaw, pitch, lift, away)
    return last.free
end

-- How near walls stand on the right, less how near on the left, all along the way to the camera: from -1 to 1.
local function wallsBeside(x, y, z, yaw, away)
    local round, sum = math.rad(yaw), 0
    local right = Vector3(math.cos(round), 0, -math.sin(round))
    for back = 0, away, away / 2 do
        local at = Vector3(x - math.sin(round) * back, y, z - math.cos(round) * back)
        for side = -1, 1, 2 do
            local hit = Physics.hit(Ray(at, right * side), arms, sides)
            if hit then sum = sum + side * (1 - hit.distance / arms) end
        end
    end
    return math.max(-1, math.min(1, sum / 2))
end

-- Whether there is less room behind a place so many metres to the right.
local function isNarrower(from, yaw, pitch, away, metres)
    local round, side = math.rad(yaw), metres < 0 and -1 or 1
    local right = Vector3(math.cos(round) * side, 0, -math.sin(round) * side)
    if Physics.hit(Ray(from, right), metres * side + 0.3, sides) then return true end
    return roomBehind(from + right * (metres * side), yaw, pitch, away) < roomBehind(from, yaw, pitch, away) - 0.5
end

-- A wall that runs along the view would cover half of it: the camera steps aside, and looks more to what is open.
-- Not while somebody aims, or looks past her shoulder.
local function shun(delta, x, y, z, yaw, pitch, away)
    untilShun = untilShun - delta
    if untilShun <= 0 then
        untilShun, besides = again, wallsBeside(x, y, z, yaw, away)
        stepsAside = math.min(steps, roomBehind(Vector3(x, y, z), yaw, pitch, away) * outer)
        isNarrow = wantedAside ~= 0 and isNarrower(Vector3(x, y, z), yaw, pitch, away, wantedAside)
    end
    local wanted = (scene or eye.aside ~= 0) and 0 or besides
    shunned = shunned + (wanted - shunned) * math.min(1, delta * (scene and 8 or 2.5))
    if math.abs(wanted - shunned) < 0.001 then shunned = wanted end
end

-- Beside open windows she is seen in what they leave free: the camera stays where it is, and turns so many degrees. Half: of how much it sees.
local function turnPast(half, free) return math.deg(math.atan((1 - 2 * free) * math.tan(half) * Screen.width / Screen.height)) end

-- Small things that stand close before the camera and are of no use go out of sight, wholly; those before its middle even if they are thin.
local function vanish(follows)
    local before = vanished
    for _, node in pairs(before) do if node:alive() then HideOcclusionModel.Instance:RemoveFadeTrans(node) end end
    vanished = {}
    if not follows or scene or gaze or flight then return end
    local at, far = Camera.main.transform, shownAway * near
    local angles = at.eulerAngles
    local part, things = view.filled(at.position, angles.y, (angles.x + 180) % 360 - 180, far)
    for _, hit in ipairs(Physics.sweepAll(thin, Ray(at.position, at.forward), far, UT_Layer.MASK_SCENEOBJECT)) do
        if things[hit.collider] then things[hit.collider] = few end
    end
    filled = part
    for collider, count in pairs(things) do
        if count >= (before[collider] and 1 or few) then         -- a lantern that sways doesn't come and go
            vanished[collider] = collider.transform
            HideOcclusionModel.Instance:AddFadeTrans(collider.transform)
        end
    end
end

-- How much would be filled if the camera stood so much nearer, higher and farther round.
local function filledFrom(pitch, away, place)
    local yaw, side = eye.yaw + place.turn - shunned * turns, math.rad(eye.yaw + place.turn)
    local from = Vector3(hero.x + shownAside * math.cos(side), hero.y + head, hero.z - shownAside * math.sin(side))
    pitch, away = pitch + place.higher, away - place.nearer
    local more, hasRoom = rise(from, yaw, pitch, away)
    if not hasRoom then return 1 end
    away = roomAbove(from, yaw, pitch, more, away)
    return view.filled(placeOf(from, yaw, pitch + more, away), yaw + turnPast(math.rad(view.wide / 2), eye.free), pitch + more, away * near)
end

-- The least changes first.
local places <const> = {}
for _, metres in ipairs { 0, 1, 2, 2.8 } do
    for _, up in ipairs { 0, 10, 20, 30 } do
        for _, turn in ipairs { 0, 15, -15, 30, -30 } do places[#places + 1] = { nearer = metres, higher = up, turn = turn } end
    end
end
local function cost(place) return place.nearer + place.higher / 12 + math.abs(place.turn) / 10 + (place.turn < 0 and 0.01 or 0) end
table.sort(places, function(a, b) return cost(a) < cost(b) end)

-- Once she rests, and the player leaves the view alone, no wall or stair beside the camera fills the picture: it comes nearer, rises or comes round a little.
local function settle(delta, pitch, away)
    local rests = hero.speed < 0.1 and untouched > settles and not aim and not flight and eye.aside == 0
    if (hero.x - restX) ^ 2 + (hero.z - restZ) ^ 2 > 0.3 ^ 2 then wanted, tries, restX, restZ = nil, 0, hero.x, hero.z
    elseif untouched < settles then tries = 0 end
    untilClear = rests and untilClear - delta or 0.3
    if untilClear <= 0 and tries < 3 then
        untilClear, tries = 1, tries + 1
        if filled > many then
            local least = math.huge
            for _, place in ipairs(places) do
                if away - place.nearer >= enough then
                    local part = filledFrom(pitch, away, place)
                    if part < least - 0.03 then wanted, least = place, part end
                    if part <= most then break end
                end
            end
            if wanted and wanted.turn ~= 0 then aim = eye.yaw + wanted.turn end
        end
    end
    local part = math.min(1, delta * 3)
    nearer, higher = nearer + ((wanted and wanted.nearer or 0) - nearer) * part, higher + ((wanted and wanted.higher or 0) - higher) * part
    if math.abs((wanted and wanted.nearer or 0) - nearer) + math.abs((wanted and wanted.higher or 0) - higher) < 0.01 then
        nearer, higher = wanted and wanted.nearer or 0, wanted and wanted.higher or 0
    end
    return pitch + higher, math.max(math.min(away, enough), away - nearer)
end

local function lookAtHer()
    cameras:SetLuaVirtualCameraOffset(0, head, 0)
    cameras:SetLuaVirtualCameraFollow(hero.transform)
end

local function lookAt(x, y, z)
    cameras:SetLuaVirtualCameraOffset(0, 0, 0)
    cameras:SetLuaVirtualCameraFollowDefine(Vector3(x, y, z))
end

local function between(part, x, y, z, yaw, pitch)
    local from = flight or shown
    return from.x + (x - from.x) * part, from.y + (y - from.y) * part, from.z + (z - from.z) * part,
        from.yaw + ((yaw - from.yaw + 540) % 360 - 180) * part, from.pitch + (pitch - from.pitch) * part
end

-- Whether more than a post stands between the camera and somebody's chest, or anything right before the lens.
local function isCovered(from, yaw, pitch, away)
    local eye, body, round = placeOf(from, yaw, pitch, away), from - Vector3(0, 0.5, 0), math.rad(yaw)
    if #Physics.overlap(lens, eye, walls, false, 1) > 0 then return true end
    local way, side = eye - body, Vector3(math.cos(round) * post, 0, -math.sin(round) * post)
    return Physics.hit(Ray(body + side, way), way:length(), walls) ~= nil and Physics.hit(Ray(body - side, way), way:length(), walls) ~= nil
end

-- The camera comes round whoever is seen, who stays in the picture: on a straight line it would fly through her.
-- Without room for that, or past what would hide all for a moment, it is there at once.
local function comeRound(seconds, x, y, z, yaw, pitch, away)
    flight = nil
    local hasRoom = seconds > 0 and math.abs((yaw - shown.yaw + 540) % 360 - 180) < widest
    for part = 1 / 32, 31 / 32, 1 / 32 do               -- in such steps it misses no board
        if not hasRoom then break end
        local atX, atY, atZ, turn, down = between(part, x, y, z, yaw, pitch)
        local from = Vector3(atX, atY, atZ)
        hasRoom = roomBehind(from, turn, down, enough) > enough - 0.1 and not isCovered(from, turn, down, shownAway + (away - shownAway) * part)
    end
    if hasRoom then flight = { x = shown.x, y = shown.y, z = shown.z, yaw = shown.yaw, pitch = shown.pitch, since = 0, seconds = seconds }
    else
        cameras:TransitionLuaVirtualCamera(0)
        sudden = blink
    end
end

-- Nobody sees ghosts of crates and people after a cut, nor where there are so few pictures in a second that each would show some.
local function hurry(delta)
    local look = RD_RenderEffectController.Instance
    usual, sudden = usual or look.occludeFadeSpeed, math.max(0, sudden - delta)
    look.occludeFadeSpeed = (sudden > 0 or delta * usual > coarse) and 1000 or usual
    if sudden <= 0 then return end
    HideOcclusionModel.Instance:UpdateOccludeObj()
    figure.allGiveWay(Camera.main.transform.position)
end

local function goRound(delta, x, y, z, yaw, pitch)
    flight.since = flight.since + delta
    local part = math.min(1, flight.since / flight.seconds)
    x, y, z, yaw, pitch = between(part * part * (3 - 2 * part), x, y, z, yaw, pitch)
    if part == 1 then flight = nil end
    if flight or scene then lookAt(x, y, z)
    else
        lookAtHer()
        figure.allGiveWay(Camera.main.transform.position)       -- who stood before the camera is back when it is
    end
    return x, y, z, yaw, pitch
end

-- Shows a point from this direction, from as far as there is room. In at once, or it would be in a wall for a moment; out slowly.
local function stand(delta, x, y, z, yaw, pitch, away)
    if flight then x, y, z, yaw, pitch = goRound(delta, x, y, z, yaw, pitch) end
    shown.x, shown.y, shown.z, shown.yaw, shown.pitch = x, y, z, yaw, pitch
    shun(delta, x, y, z, yaw, pitch, away)
    yaw = yaw - shunned * turns
    wantedAside = scene and 0 or eye.aside - shunned * stepsAside
    local pov, side, aside = cameras:GetLuaVirtualCameraPOV(), math.rad(yaw), isNarrow and 0 or wantedAside
    shownAside = shownAside + (aside - shownAside) * math.min(1, delta * 8)
    if math.abs(aside - shownAside) < 0.001 then shownAside = aside end
    local middle = scene and 0.5 or eye.free
    shownFree = math.abs(middle - shownFree) < 0.001 and middle or shownFree + (middle - shownFree) * math.min(1, delta * 8)
    local free = look(delta, Vector3(x + shownAside * math.cos(side), y, z - shownAside * math.sin(side)), yaw, pitch, away)
    shownAway = free < shownAway and free or shownAway + (free - shownAway) * math.min(1, delta * 4)

    -- From above it looks past her: she stands lower in a wider picture, which has more of what is ahead. Her feet stay in it.
    local past, down = math.min(1, lift / 40), math.rad(pitch + lift)
    local half = math.rad((view.wide + 10 * past) / 2)
    local feet = math.atan(head * math.cos(down), shownAway + head * math.sin(down))
    local lean = math.max(0, math.min(math.rad(13 * past), half - feet - math.rad(5)))
    local beside = turnPast(half, shownFree)
    pov.yaw, pov.pitch = yaw + beside, pitch + lift - math.deg(lean)
    cameras:SetLuaVirtualCameraFov(math.deg(half) * 2)
    cameras:SetLuaVCFramingTransposerScreenOffset(shownFree, 0.5 - math.tan(lean) / math.tan(half) / 2)
    cameras:SetLuaVirtualCameraDistance(shownAway * math.cos(lean) * math.cos(math.rad(beside)))
    cameras:SetLuaVirtualCameraPosOffset(shownAside, 0, 0)
end

-- ---- a moment that is looked at ----

local tall <const>, chest <const> = 1.5, 1.3            -- metres up to a face and to a chest
-- Seconds until it is there, and that nothing ends it while the town is seen to be lit, or while she shows what she has found.
local comes <const>, lights <const>, finds <const> = 0.9, 2.4, 1.2
-- Seconds that thanks are heard before a lantern out of the picture is looked at; until that is lit; for which one sees it; and that nothing ends that.
local thanks <const>, kindles <const>, glows <const>, dazzles <const> = 2.5, 0.3, 2, 0.7

-- To the side where nothing comes between: what fades in the middle of a talk is seen more than he who speaks.
local function drift(middle, away, yaw, pitch, seconds, places)
    local function hides(turn)
        local count, eye = 0, placeOf(middle, yaw + turn, pitch, away)
        for _, place in ipairs(places) do count = count + #view.between(eye, place) end
        return count
    end
    local least = hides(0)
    for _, speed in ipairs { drifts, -drifts } do
        if hides(speed * seconds / 2) <= least and hides(speed * seconds) <= least then return speed end
    end
    return 0
end

-- From where it looks by now.
local function turned() return scene.yaw + math.min(scene.since, scene.drifts) * scene.drift end

-- What still stands before them fades until the moment is over.
local function clear()
    local eye = placeOf(scene.middle, turned(), scene.pitch, scene.away)
    for _, place in ipairs(scene.places) do
        for _, hit in ipairs(view.between(eye, place)) do
            local node = hit.collider.transform
            scene.faded[#scene.faded + 1] = node
            HideOcclusionModel.Instance:AddFadeTrans(node)
        end
    end
end

local function unclear()
    for _, node in ipairs(scene.faded) do if node:alive() then HideOcclusionModel.Instance:RemoveFadeTrans(node) end end
end

-- Whoever speaks next is looked at next. Of what is far off she is no part: the camera doesn't fly there.
local function begin(middle, away, seconds, turns, places, isFar, light, isNew)
    if cameras:GetWhichIsLive() ~= CA_VirtualCameraNode.enumVirtualCamera.VC_LUA then return end
    if scene then unclear() end
    local yaw, pitch, hasLight = view.choose(middle, away, turns, places, light, isNew)
    away = roomBehind(middle, yaw, pitch, away)
    middle = Vector3(middle.x, middle.y - 0.2, middle.z)
    hasLight = isFar or hasLight
    if isNew and not hasLight then seconds = thanks end         -- then the lantern is shown on its own
    local kindled = isFar and kindles or comes
    scene = {
        middle = middle, away = away, yaw = yaw, pitch = pitch, since = 0, seconds = seconds, places = places, faded = {}, isFar = isFar,
        kindled = kindled, lights = isNew and hasLight and kindled + dazzles or 0, drift = drift(middle, away, yaw, pitch, seconds, places), drifts = seconds,
    }
    eye.isListening, eye.light, hero.partner = true, hasLight and light or nil, places[1] == hero and places[2] or nil
    figure.keepSeen(places[1], places[2], placeOf(middle, yaw, pitch, away), places.beside)
    clear()
    comeRound(isFar and 0 or comes, middle.x, middle.y, middle.z, yaw, pitch, away)
    if not flight then
        shownAway = away
        lookAt(middle.x, middle.y, middle.z)
    end
end

-- To somebody who speaks for so long: over the shoulder that is nearer to where it was, if both are seen from there.
-- Light: his lantern, if it is near by. When it is lit meanwhile it belongs in the picture, as does whoever sits beside him: place.beside.
function eye.listen(place, seconds, light, isNew)
    if scene and scene.places[2] == place and not isNew then scene.seconds = scene.since + seconds; return end        -- he goes on
    local dx, dz = place.x - hero.x, place.z - hero.z
    local ahead = math.deg(math.atan(dx, dz))
    local side = (eye.yaw - ahead + 540) % 360 - 180 < 0 and -1 or 1
    local turns, middle = {}, Vector3((hero.x + place.x) / 2, (hero.y + place.y) / 2, (hero.z + place.z) / 2)
    local over = math.max(0, place.y + place.body.height - hero.y - grown)         -- one who rides or stands on a terrace, with room for his words
    for number, turn in ipairs { 66, -66, 88, -88, 45, -45, 112, -112 } do turns[number] = ahead + side * turn end
    local from, away = middle + Vector3(0, head + 0.2 + over * 0.3, 0), 3.1 + math.sqrt(dx * dx + dz * dz) / 2 + over
    if light and isNew then
        local off = Vector3(light.x - middle.x, 0.8, light.z - middle.z)
        from, away = from + off * 0.35, away + off:length() * 0.55
    end
    begin(from, away, seconds, turns, { hero, place, middle, beside = place.beside }, false, light, isNew)
end

-- So much past the camera she looks with what she holds up, also while it comes round her: else her arm would be before her face.
local aslant <const> = 25
local function face(place)
    local round = math.rad(shown.yaw + aslant)
    place.x, place.z = hero.x - math.sin(round), hero.z - math.cos(round)
    return place
end

-- At her, who turns to it with what she holds up: with the light, so that shadows fall behind her, but not from beyond her. It gives where she has to look.
function eye.meet(seconds)
    local turns, most = {}, 100
    local round = math.max(-most, math.min(most, (day.light - eye.yaw + 540) % 360 - 180))
    for number, turn in ipairs { 0, 25, -25, 50, -50, 75, -75, 100, -100, 125, -125, 150, -150, 180 } do turns[number] = eye.yaw + round + turn end
    local hand = { x = hero.x, y = hero.y + 0.45, z = hero.z }                   -- so much higher than a chest
    begin(Vector3(hero.x, hero.y + 1.35, hero.z), 3.1, seconds, turns, { hero, hand })    -- from her boots to what she holds up
    local ahead = face {}
    if scene then scene.ahead, scene.lights = ahead, finds end          -- who runs comes to rest
    return ahead
end

-- A lantern out of the picture that is lit now. Across: the view in which its arm reaches to the side; along the arm it would stick to its post.
function eye.show(at, across)
    local turns, ahead = {}, math.deg(math.atan(at.x - hero.x, at.z - hero.z))
    if math.cos(math.rad(across - ahead)) < 0 then across = across + 180 end
    for number, turn in ipairs { 0, 25, -25, 45, -45, 180, 155, -155, 135, -135 } do turns[number] = across + turn end
    begin(at, 5.2, kindles + glows, turns, { { x = at.x, y = at.y - chest, z = at.z } }, true, at, true)
end

local function turnAway(seconds)
    seconds = seconds or scene.isFar and 0 or 0.8
    if scene then unclear() end
    local partner = hero.partner
    scene, eye.isListening, eye.light, hero.partner, back = nil, false, nil, nil, seconds
    figure.keepSeen(hero)
    if partner and hero.speed <= 0.5 then eye.greet(partner) end
    comeRound(seconds, hero.x, hero.y + head, hero.z, eye.yaw, eye.pitch, eye.away)
    if not flight then lookAtHer() end
end

-- Whether it has come to where a light is seen that is to be lit.
function eye.awaitsLight() return eye.light ~= nil and scene.since > scene.kindled end

-- Whether the camera is behind her, and neither in such a moment nor on its way back from it; and ends that, if there is anything to end: at once, or as
-- soon as a light has been seen.
function eye.isHers() return not scene and not gaze and back <= 0 end
function eye.goOn()
    if scene then
        if eye.isHeld() and not scene.ahead then scene.seconds = scene.lights else turnAway() end
        return true
    end
    if not gaze or gaze.seconds <= 0 then return false end
    if gaze.seconds < gaze.leaves then gaze.seconds = 0 end
    return true
end

local function lookOn(delta)
    scene.since = scene.since + delta
    if scene.since > scene.seconds or scene.since > 0.4 and hero.speed > 0.5 and not eye.isHeld() then return turnAway() end       -- she may have come running
    stand(delta, scene.middle.x, scene.middle.y, scene.middle.z, turned(), scene.pitch, scene.away)
    if scene.ahead then face(scene.ahead) end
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
local function isTaken(yaw, partner)
    local from, round = placeOf(Vector3(hero.x, hero.y + head, hero.z), yaw, eye.pitch, eye.away), math.rad(yaw)
    local x, z = from.x + eye.aside * math.cos(round), from.z - eye.aside * math.sin(round)
    for _, other in ipairs(partner and { partner } or hero.others) do
        if figure.isBefore(other, from) or (arrives or partner) and hides(other, x, z) or partner and isNearer(other, from) then return true end
    end
    return false
end

-- She begins, or gets out somewhere: if somebody would be taken for her, or isn't seen, she is seen from the nearest side where nobody is, and room enough.
-- After a talk from that side from which both were seen.
function eye.greet(partner)
    if not isTaken(eye.yaw, partner) then return end
    local from, first = Vector3(hero.x, hero.y + head, hero.z), partner and (shown.yaw - eye.yaw + 540) % 360 > 180 and 1 or -1
    for off = 20, 180, 20 do
        for side = first, -first, -2 * first do
            local yaw = eye.yaw + off * side
            if not isTaken(yaw, partner) and roomBehind(from, yaw, eye.pitch, eye.away) > enough and sunk(from, yaw, eye.pitch, enough) == 0 then
                eye.yaw = yaw
                return
            end
        end
    end
end

-- She gets out somewhere.
function eye.arrive(pitch)
    eye.yaw, eye.pitch, eye.aside, arrives = hero.face, pitch, 0.9, true
    eye.greet()
end

-- The camera is where it will be in this picture, for signs that follow the world: else it would move after them, and they lag behind.
function eye.settle()
    if settled == Time.frame then return end
    settled = Time.frame
    Camera.main.sceneObject:get(CameraBrain):step()
end

-- She has come to where something is to be looked for, and turns to it: the view comes round until it is seen right beside her, if anything lets it be,
-- and from a little higher up, where no grass covers it.
function eye.search(at)
    local dx, dz, from = at.x - hero.x, at.z - hero.z, Vector3(hero.x, hero.y + head, hero.z)
    local far = math.sqrt(dx * dx + dz * dz)
    if far > searches or math.abs(at.y - hero.y) > 3 then return end
    local ahead, least, pitch = math.deg(math.atan(dx, dz)), math.huge, math.max(slant, eye.pitch)
    hero.watched, restX, restZ, wanted = at, hero.x, hero.z, { nearer = 0, higher = pitch - eye.pitch, turn = 0 }
    for _, aside in ipairs { 1, -1, 1.5, -1.5 } do      -- metres to the side of her back
        local turn = (ahead + math.deg(math.asin(math.max(-0.9, math.min(0.9, aside / far)))) - eye.yaw + 540) % 360 - 180
        local free = roomBehind(from, eye.yaw + turn, pitch, eye.away)
        local lens = placeOf(from, eye.yaw + turn, pitch, free)
        local way, yaw = Vector3(at.x - lens.x, at.y + 0.1 - lens.y, at.z - lens.z), eye.yaw + turn + turnPast(math.rad(view.wide / 2), eye.free)
        local sum = eye.away - free + math.abs(turn) / 90 + (Physics.hit(Ray(lens, way), way:length() - 0.5, walls) and 3 or 0)
            + view.filled(lens, yaw, pitch, free * near) * 10
        for _, other in ipairs(hero.others) do if figure.isBetween(other, lens, at) then sum = sum + 2 end end
        if sum < least then aim, isSearch, least = eye.yaw + turn, true, sum end
    end
end

-- Whether neither her face nor her belt is seen. Who only has a post before her feet needs no outline.
local function isHidden()
    local from = Camera.main.transform.position
    for _, up in ipairs { 0.95, tall } do
        local way = Vector3(hero.x - from.x, hero.y + up - from.y, hero.z - from.z)
        if not Physics.hit(Ray(from, way), way:length() - 0.4, walls) then return false end
    end
    return true
end

-- ---- each frame ----

-- Another camera, by its number, from a place of its own.
function eye.look(number, position, angles)
    local camera = cameras:GetVirtualCameraGo(number).transform
    camera.position, camera.eulerAngles = position, angles
    cameras:LiveVirtualCamera(number)
end

-- Who comes from one place to another all at once has the camera there, too: it doesn't fly after her through the hills.
local function jump()
    local isFar = lastX and math.max(math.abs(hero.x - lastX), math.abs(hero.z - lastZ)) > 5 or false
    lastX, lastZ = hero.x, hero.z
    if isFar and (scene or flight) then turnAway(0) elseif isFar and gaze then gaze.seconds = 0 end
    if isFar == (lag ~= nil) then return end
    local body = cameras:GetLuaVirtualCameraBody()
    if isFar then lag, body.damping = body.damping, Vector3(0, 0, 0) else lag, body.damping = nil, lag end
end

-- The whole town, seen from the water, for so many seconds or until a click, while nobody leads her. Calls at its end.
-- Before it has been seen, as in the dark before it, a click isn't meant for it.
function eye.gaze(seconds, done)
    if scene then turnAway(0) end
    gaze, eye.isListening = { seconds = seconds, leaves = seconds - lights, done = done }, true
end

function eye.isGazing() return gaze ~= nil end

-- Whether it looks at something of which she is no part.
function eye.isElsewhere() return gaze ~= nil or scene ~= nil and scene.isFar end

-- Whether she only looks, and nobody leads her.
function eye.isHeld() return gaze ~= nil or scene ~= nil and scene.since < scene.lights end

local function gazeOn(delta)
    gaze.seconds = gaze.seconds - delta
    if gaze.seconds > 0 then return end
    local done = gaze.done
    gaze, eye.isListening = nil, false
    done()
end

-- In a crowd it comes nearer to her, and looks down a little, unless the player looks up: from farther up lanterns hang before her.
local function keepSight(delta)
    local wanted = math.min(1, #hero.crowd / 3)
    thick = thick + (wanted - thick) * math.min(1, delta * 1.5)
    if math.abs(wanted - thick) < 0.01 then thick = wanted end
    return eye.pitch + math.max(0, heads - eye.pitch) * thick * math.max(0, math.min(1, (eye.pitch + 4) / 6)), eye.away + math.min(0, beside - eye.away) * thick
end

function eye.move(delta, follows)
    jump()
    if gaze then gazeOn(delta) end
    follows = not gaze and (follows or (hero.x - 2) ^ 2 + (hero.z + 9) ^ 2 > 10 ^ 2)
    if not hasBegun then
        hasBegun = true
        if follows then eye.yaw = hero.face end
    end
    if arrives and hero.speed > 0.5 then arrives, eye.aside = false, 0 end
    if eye.free ~= cleared then                         -- windows cover another part of it now
        cleared, tries = eye.free, 0
        if hero.watched then eye.search(hero.watched) end
    end
    back = back - delta
    if scene then lookOn(delta) end
    if follows and not scene then swing(delta, Vector3(hero.x, hero.y + head, hero.z)) end
    local pitch, away = keepSight(delta)
    if follows and not scene then pitch, away = settle(delta, pitch, away) end
    if not scene then stand(delta, hero.x, hero.y + head, hero.z, eye.yaw, pitch, away) end
    hurry(delta)
    untilHidden = untilHidden - delta
    if untilHidden <= 0 then
        untilHidden = again
        if scene then clear() end
        vanish(follows and not hero.isAway)
        local isElsewhere = hero.isAway or eye.isElsewhere()
        quality.hide(not isElsewhere and isHidden())
        RD_RenderEffectController.Instance.enableModelFade = not isElsewhere           -- no house fades for her while something else is looked at
    end
    hero.show(follows and math.max(0, math.min(1, (shownAway - 0.8) / 0.8)) or 1)       -- what is left too near looks through her, not into her head
    if follows then
        -- From the title to her the camera flies through the town, but not along the whole coast.
        cameras:ResetDefaultBlend(isTitle and (hero.x - 2) ^ 2 + (hero.z + 9) ^ 2 > 60 ^ 2 and BlendStyle.cut or BlendStyle.easeInOut)
        isTitle = false
        return cameras:LiveVirtualCamera(follow)
    end
    isTitle = true
    local drift = math.sin(Time.game * 0.1)
    -- The pier leads to the town, no post hides who stands there, and its lantern burns before the sky.
    eye.look(title, { -6.5 + drift * 0.2, 3.4 + 0.15 * math.sin(Time.game * 0.17), -18.5 }, { 0, 20.6 + drift * 0.6, 0 })
end

return eye
