-- While she rests the camera looks for a better view, if the player leaves it alone.
--     pitch, away = rest.settle(delta, eye, pitch, away, isStill)
--                                       in each frame. No wall or stair beside the camera fills the picture, and no post of a house hides her: the camera comes
--                                       nearer, rises or comes round a little. Gives its pitch and how many metres it is away. IsStill: it isn't on its way
--                                       from another picture
--     rest.search(eye, place)           she has come to where something is to be looked for, and turns to it: the camera comes round until that is seen
--                                       right beside her
-- Eye: "bay.eye". A lens is the place of the camera.
local hero, view, sightline, fades = require "bay.hero", require "bay.view", require "bay.sightline", require "bay.fades"
local height, dodge, walls = require "bay.height", require "bay.dodge", require "bay.walls"
local bearing, distance = require "bay.bearing", require "bay.distance"
local headOf <const> = view.headOf
local enoughRoom <const> = view.enoughRoom

local rest = {}

-- How the view may change: metres nearer, degrees higher and degrees round. The smallest changes first.
local changes <const> = {}
for _, nearer in ipairs { 0, 1, 2, 2.8 } do
    for _, higher in ipairs { 0, 10, 20, 30 } do
        for _, turn in ipairs { 0, 15, -15, 30, -30 } do changes[#changes + 1] = { nearer = nearer, higher = higher, turn = turn } end
    end
end
local function size(change)
    local sum = change.nearer + change.higher / 12 + math.abs(change.turn) / 10
    if change.turn < 0 then sum = sum + 0.01 end        -- rather to the right than as far to the left
    return sum
end
table.sort(changes, function(a, b) return size(a) < size(b) end)

local noChange <const> = { nearer = 0, higher = 0, turn = 0 }
local wanted = noChange                                 -- how the view is to change here,
local nearer, higher = 0, 0                             -- and how much of that it has by now: metres and degrees
local here <const> = { x = 0, z = 0 }                   -- where she rests
local seenAt = 0.5                                  -- "eye.seenAt" of the last frame
local tries = 0                                         -- how often a better view was looked for here
local untilLook = 0
local mostTries <const> = 3
local secondsBetweenTries <const> = 1
local secondsBeforeFirst <const> = 0.3                  -- for which she has rested before the first try
local tooFull <const> = 0.18                            -- part of the picture: when more of it is filled by what is near, a better view is looked for

-- ---- a better view ----

-- How much of the picture would be filled after a change, from 0 to 1; 1 more if she were hidden.
local function filledAfter(change, eye, pitch, away)
    local yaw = eye.yaw + change.turn
    local lens, seenYaw, seenPitch, metres = walls.foresee(eye, yaw, pitch + change.higher, away - change.nearer, walls.givenWay, eye.shown.aside)
    if not lens then return 1 end                       -- there is no room for the camera
    local part = view.filled(lens, seenYaw, seenPitch, metres * view.keptFree)
    return fades.isHiddenFrom(lens) and part + 1 or part
end

-- Whether there is room after a turn even if the camera can't step aside there.
local function hasRoomBehindHer(eye, pitch, away, turn)
    return turn == 0 or height.hasRoom(headOf(hero), eye.yaw + turn, pitch, away, true)
end

-- Chooses the first change after which little enough is filled, or else the best one.
local function chooseChange(eye, pitch, away)
    local least = math.huge
    for _, change in ipairs(changes) do
        local isAgainstHand = change.turn * dodge.turned < 0    -- the player has turned the view the other way
        local isAllowed = fades.isHidden or not isAgainstHand
        if isAllowed and away - change.nearer >= enoughRoom then
            local part = filledAfter(change, eye, pitch, away)
            if part < least - 0.03 and hasRoomBehindHer(eye, pitch, away, change.turn) then
                wanted = change
                least = part
                if part <= view.hardlyFilled then break end
            end
        end
    end
    if wanted.turn ~= 0 then dodge.comeRound(eye.yaw + wanted.turn) end
end

-- Looks for a better view once she has rested for a while, and again if that hasn't helped.
local function look(delta, eye, pitch, away, isStill)
    local rests = isStill and hero.speed < 0.1 and not eye.isTurned() and not dodge.to and eye.aside == 0
    untilLook = rests and untilLook - delta or secondsBeforeFirst
    if untilLook > 0 or tries >= mostTries then return end
    untilLook = secondsBetweenTries
    tries = tries + 1
    if fades.filled > tooFull or fades.isHidden then chooseChange(eye, pitch, away) end
end

function rest.settle(delta, eye, pitch, away, isStill)
    if eye.seenAt ~= seenAt then                -- windows cover another part of the picture now
        seenAt = eye.seenAt
        tries = 0
        if hero.watched then rest.search(eye, hero.watched) end         -- what she looks for: it is to be seen in that part, too
    end
    if not distance.isWithin(hero, here, 0.3) then
        here.x, here.z = hero.x, hero.z
        wanted = noChange
        tries = 0
    elseif eye.isTurned() then tries = 0 end
    look(delta, eye, pitch, away, isStill)

    local part = fades.isHidden and 1 or math.min(1, delta * 3)
    nearer = nearer + (wanted.nearer - nearer) * part
    higher = higher + (wanted.higher - higher) * part
    local isThere = math.abs(wanted.nearer - nearer) + math.abs(wanted.higher - higher) < 0.01
    if isThere then nearer, higher = wanted.nearer, wanted.higher end
    local nearest = math.min(away, enoughRoom)          -- metres: a camera that is nearer already stays there
    return pitch + higher, math.max(nearest, away - nearer)
end

-- ---- what she looks for ----

local searchesWithin <const> = 10                       -- metres
local pitchOfSearch <const> = 14                        -- degrees: from so high no grass covers what she looks for
local solid <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT
local slim <const> = Probe.sphere(0.2)

-- Whether anything stands on a way from a lens, or close beside it. Ground counts only on the way itself.
local function isObstructed(lens, way)
    local metres = way:length() - 0.5
    return Physics.hit(Ray(lens, way), metres, solid) ~= nil
        or #Physics.sweepAll(slim, Ray(lens, way), metres, solid & ~UT_Layer.MASK_GROUND) > 0
end

-- How badly a place would be seen if the view came round by so many degrees: a sum of faults.
local function faults(eye, place, turn, pitch)
    local yaw = eye.yaw + turn
    local target = headOf(hero)
    local room = view.roomBehind(target, yaw, pitch, eye.away)
    local lens = view.lensAt(target, yaw, pitch, room)
    local toPlace = Vector3(place.x - lens.x, place.y + 0.3 - lens.y, place.z - lens.z)
    local sum = eye.away - room + math.abs(turn) / 90   -- one for each metre that the camera is too near, and for each quarter of a turn
    if isObstructed(lens, toPlace) then sum = sum + 3 end
    local pastWindows = view.turnPast(view.halfPicture, eye.seenAt)         -- degrees
    sum = sum + view.filled(lens, yaw + pastWindows, pitch, room * view.keptFree) * 10
    for _, other in ipairs(hero.others) do
        if sightline.isBetween(other, lens, place) then sum = sum + 2 end
    end
    return sum
end

function rest.search(eye, place)
    local dx, dz = place.x - hero.x, place.z - hero.z
    local metres = math.sqrt(dx * dx + dz * dz)
    if metres > searchesWithin or math.abs(place.y - hero.y) > 3 then return end
    local pitch = math.max(pitchOfSearch, eye.pitch)
    hero.watch(place)
    here.x, here.z = hero.x, hero.z
    wanted = { nearer = 0, higher = pitch - eye.pitch, turn = 0 }
    local towardsPlace = math.deg(math.atan(dx, dz))
    local best, least = nil, math.huge                  -- degrees to turn, and their faults
    for _, aside in ipairs { 1.4, -1.4, 2, -2 } do      -- metres at which the camera looks past the place: so it is seen beside her, and not behind her
        local off = math.deg(math.asin(math.max(-0.9, math.min(0.9, aside / metres))))  -- the angle for that, as seen from her
        local turn = bearing(eye.yaw, towardsPlace + off)
        local sum = faults(eye, place, turn, pitch)
        if sum < least then best, least = turn, sum end
    end
    if best then dodge.comeRound(eye.yaw + best, true) end
end

return rest
