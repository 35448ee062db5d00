-- The figure that the player leads: turns at once, is fast within a fifth of a second, has weight when it lands.
local ground, sounds, figure, looks = require "bay.ground", require "bay.sounds", require "bay.figure", require "bay.looks"
local alive, bearing, distance = require "bay.alive", require "bay.bearing", require "bay.distance"

local start <const> = { x = 2, y = 1.35, z = -9 }       -- where a new player begins, and the boats land

-- Other files only read these fields. What they want of her they say by functions, such as "hero.turnTo", "hero.watch" or "hero.pose".
local hero = {
    start = start,
    x = start.x, y = start.y, z = start.z,
    face = 0,                                           -- degrees
    speed = 0,                                          -- metres a second; up to 0.5 she counts as standing
    figure = nil,                                       -- her body, of "bay.figure",
    transform = nil,                                    -- and its transform: "hero.init" makes both
    others = {},                                        -- the places of those whom she walks round,
    openDoors = {},                                     -- of open doors,
    crowd = {},                                         -- and of people in a crowd beside her
    slowed = 0,                                         -- how much a crowd slows her, up to 1
    dares = 0,                                          -- for how many seconds she has wanted to go on where the sea begins
    veil = 0,                                           -- how much hides the picture while the sea brings her back, up to 1
    act = nil,                                          -- what she does while she stands, such as "Aim"
    partner = nil,                                      -- the place of whoever talks with her
    watched = nil,                                      -- the place at which she looks until she does anything else
    isAway = nil,                                       -- whether another figure plays her part
    titlePlace = nil,                                   -- the place where the title shows her, if she is elsewhere
    onPlunge = nil,                                     -- called when she falls into the sea: "launch.lua" sets it
}
local walkSpeed <const> = 1.5                           -- metres a second
local runSpeed <const> = 4
local sprintSpeed <const> = 6.4
local jumpSpeed <const> = 4.6                           -- upwards
local gravity <const> = 13                              -- metres a second, in each second
local fromOthers <const> = 0.62                         -- metres that she keeps from others,
local fromPartner <const> = 1.2                         -- and from whoever talks with her
local fromWall <const> = 0.3                            -- and from the wall below an edge
local heightOfEdge <const> = 0.6                        -- metres by which the ground falls at an edge: less is only a slope or a step
-- Heights over the calm sea, in metres:
local deepestWading <const> = -0.5                      -- of the lowest ground to which she wades,
local fetchedBelow <const> = -0.6                       -- of her feet, when the sea takes her,
local lowestDry <const> = 0.3                           -- and of the lowest ground where somebody is put: lower down the waves are too near
local coast <const> = "PooledColliderObject"            -- the name of all ground of the coast, which comes and goes
local secondsOfStep <const> = 1 / 30                    -- a long frame is walked in steps that are no longer
local longestFrame <const> = 1                          -- seconds: no more of it counts
local secondsBetweenLooks <const> = 0.2                 -- at the ground, while she stands still

-- What she does, and the animation for it.
local states <const> = { Idle = "Idle", Walk = "Walking", Run = "Running0", Jump = "Jump", Land = "Land", Aim = "Aim", Throw = "Throw" }
local state                                             -- the name of one of them
local secondsOfLanding                                  -- that are left in which her knees are bent; nil if they aren't
local secondsBent <const> = 0.22                        -- after a landing
local vx, vy, vz = 0, 0, 0                              -- metres a second; vy is 0 as long as she stands on something
local hasJumped = false                                 -- and not come down yet
local floorBelow = 0                                    -- the height of the ground below her,
local nameOfFloor                                       -- the name of what lies there,
local isOnCoast = false                                 -- and whether that is the ground of the coast
local untilLook = 0                                     -- seconds until she looks at the ground again
local lastDry                                           -- the last place where she had dry feet and from which a way leads on
local untilNote = 0                                     -- seconds until such a place is noted again
local secondsInSea                                      -- since the sea has begun to take her; below 0 while she is still seen to fall; nil if it doesn't
local secondsOfFall <const> = 0.7                       -- for which she is seen to fall
local isCutOff = false                                  -- whether no way leads on from the ground on which she walks, as at the foot of a cliff
local secondsCaught = 0                                 -- that she has tried in vain to get on there, or in the water
local caughtX, caughtZ = 0, 0                           -- where that began
local offPostX, offPostZ                                -- the way off a post on which she has landed, a metre long; nil if she is on none

-- The place, angles and shadow that her figure has already: it is told only what is new.
local toldPlace <const> = {}
local toldAngles <const> = { 0, nil, 0 }
local toldShadow <const> = { 0, 0, 0 }
local shadowedBody                                      -- whose shadow lies there

local secondsOfOneWave <const> = 1.8
local secondsOfWave = 0                                 -- that are left of it
local wavedAt                                           -- the place to which she turns meanwhile
local greeted                                           -- the place of somebody who came by while she ran: she waves to him if she soon stands
local untilTooLate = 0                                  -- seconds in which she may still do that
local secondsToGreet <const> = 1

local function playState(name)
    if state == name then return end
    state = name
    if secondsOfWave <= 0 then hero.figure:play(states[name]) end
end

function hero.init()
    hero.figure = figure.make(looks.mine(), true)
    hero.transform = hero.figure.transform
    if WorldServer.Address then                         -- others arrive there, too
        hero.x, hero.z = hero.x + math.random() * 1.2 - 0.6, hero.z + math.random() * 6 - 3
    end
    hero.figure:whenReady(function(visual) visual:SetDefaultRenderLayer(UT_Layer.ID_PLAYER) end)      -- marks of the player are drawn on her alone
    LC_WorldManager.Instance:SetPlayer(hero.transform)
    RD_RenderEffectController.Instance:SetPlayer(hero.transform)       -- areas of the map look their own way
    SceneStaticModelManager.Instance:OnLocalPlayerCreate()
    lastDry = { x = hero.x, y = hero.y, z = hero.z }
    untilNote = 0
    secondsInSea = nil
    playState("Idle")
    sounds.listen(hero.transform)
    hero.move(0, 0, 0, false, false)
end

-- Her figure is where she is, or where the title shows it, and her shadow on the ground below her.
local function placeFigure()
    local at = hero.titlePlace or hero
    if toldPlace[1] ~= at.x or toldPlace[2] ~= at.y or toldPlace[3] ~= at.z or toldAngles[2] ~= at.face then
        toldPlace[1], toldPlace[2], toldPlace[3], toldAngles[2] = at.x, at.y, at.z, at.face
        hero.transform.position, hero.transform.eulerAngles = toldPlace, toldAngles
    end
    local lift = floorBelow - hero.y + 0.06             -- metres from her feet to her shadow, which lies just over the ground
    local visual = hero.figure.isReady and hero.figure.visual
    if visual and (toldShadow[2] ~= lift or shadowedBody ~= visual) then
        toldShadow[2], shadowedBody = lift, visual
        visual.Shadow.localPosition = toldShadow
    end
end

-- Puts her somewhere; false when one can't stand there.
function hero.stand(x, y, z, face)
    local floor = ground.below(x, y + ground.step, z, 3)
    if not floor or floor < lowestDry then return false end
    hero.x, hero.y, hero.z, hero.face = x, floor, z, face
    hero.watched = nil
    secondsOfWave = 0
    lastDry = { x = x, y = floor, z = z }
    untilNote = 0
    offPostX = nil
    return true
end

-- Puts her somewhere, whether or not one can stand there, as while she travels. Without a face she looks where she did.
function hero.put(x, y, z, face)
    hero.x, hero.y, hero.z, hero.face = x, y, z, face or hero.face
    placeFigure()
end

-- The title goes on to show her where she is now, though she is put elsewhere meanwhile: until "hero.leaveTitle".
function hero.stayInTitle() hero.titlePlace = { x = hero.x, y = hero.y, z = hero.z, face = hero.face } end
function hero.leaveTitle()
    if not hero.titlePlace then return end
    hero.titlePlace = nil
    placeFigure()
end

-- Whether that is what she stands on, or jumps over: the name of an object.
function hero.isOn(name) return nameOfFloor == name end

-- Whether she is farther than so many metres from "hero.start", wherever she began.
function hero.hasLeft(metres) return not distance.isWithin(hero, start, metres) end

-- ---- what others want of her ----

function hero.turnTo(face) hero.face = face end

-- She looks at a place until she does anything else; without a place she stops looking.
function hero.watch(place) hero.watched = place end

-- What she does while she stands, instead of resting: "Aim", "Throw", or nothing.
function hero.pose(act) hero.act = act end

-- She talks with whoever is at that place, and keeps farther from him than from others.
function hero.talkWith(place) hero.partner = place end

-- Another figure plays her part, as in a cutscene.
function hero.setAway(isAway) hero.isAway = isAway end

-- What she walks round: all who are in sight, open doors, and those in a crowd beside her.
function hero.passPeople(places) hero.others = places end
function hero.passDoors(places) hero.openDoors = places end

-- Before: how many of the crowd are in her way. Three slow her as much as thirty.
function hero.passCrowd(places, before, delta)
    local wanted = math.min(1, before / 3)
    hero.crowd = places
    hero.slowed = hero.slowed + (wanted - hero.slowed) * math.min(1, delta * 4)
end

-- ---- what she does ----

-- She looks at a place and waves; if she is running, once she stands.
-- With a number of seconds she stops at once, and for so long holds up what she has in her hand. "act" names another animation for that, such as "Taste".
function hero.wave(place, secondsHeld, act)
    if secondsHeld then vx, vz, hero.speed = 0, 0, 0 end
    greeted = hero.speed > 0.5 and place or nil
    untilTooLate = secondsToGreet
    if greeted then return end                          -- who runs has no hand free
    secondsOfWave = secondsHeld or secondsOfOneWave
    wavedAt = place
    hero.watched = nil
    local usual = secondsHeld and "Show" or "Wave"
    hero.figure:play(act or usual, 1, not secondsHeld)  -- a wave is played once, anything else until the seconds are over
end

-- How much of her is seen, from 0 to 1: a camera that is close behind her sees through her. While she is away, another figure plays her part.
function hero.show(alpha)
    hero.figure:see(alpha > 0 and not hero.isAway)
    hero.figure:fade(alpha)
end

-- Seconds from when the sea begins to take her until
local darkAfter <const> = 0.35                          -- the picture is quite hidden,
local ashoreAfter <const> = 0.5                         -- she is put ashore,
local overAfter <const> = 1.1                           -- and all is seen again
local secondsToClear <const> = 0.4                      -- the last ones of these, in which the picture comes back

-- The sea takes her: she sinks while it gets dark, and then stands on the last dry ground.
local function swim(delta)
    local before = secondsInSea
    secondsInSea = secondsInSea + delta
    if secondsInSea < ashoreAfter then                  -- it gets dark
        hero.y = math.max(fetchedBelow - 0.4, hero.y - delta)            -- her hat stays dry
        hero.veil = math.max(0, math.min(1, secondsInSea / darkAfter))
        return
    end
    if before < ashoreAfter then                        -- now nobody sees her
        hero.x, hero.y, hero.z = lastDry.x, lastDry.y, lastDry.z
        vx, vy, vz = 0, 0, 0
    end
    hero.veil = math.max(0, math.min(1, (overAfter - secondsInSea) / secondsToClear))
    if secondsInSea > overAfter then secondsInSea = nil end
end

-- The height at which she really stands. To the eye she goes up and down steps softly: there "hero.y" follows a moment later.
local function trueHeight()
    local isOnFloor = vy == 0 and math.abs(floorBelow - hero.y) < ground.step
    return isOnFloor and floorBelow or hero.y
end

-- Moves x and z a little away from somebody, as long as there are less than "least" metres between them; never off a pier or into a wall.
local function squeeze(x, z, other, least)
    local dx, dz = x - other.x, z - other.z
    local far = math.sqrt(dx * dx + dz * dz)
    if far < 0.01 then                                  -- she stands right in him: any direction will do
        dx, dz = math.random() - 0.5, math.random() - 0.5
        far = 1
    end
    local metres = math.min(least - far, 0.03)          -- of this step
    local part = math.max(metres / far, 0.01)           -- the same as a part of their distance
    dx, dz = ground.slide(x, hero.y, z, dx * part, dz * part)
    if ground.below(x + dx, hero.y + ground.step, z + dz, 1) then return x + dx, z + dz end
    return x, z
end

-- Moves x and z, where a step leads, away from somebody who stands firm: until "least" metres are between them, and as far round him as the step led
-- towards him.
local function goRound(x, z, other, least)
    local dx, dz = x - other.x, z - other.z
    local far = math.sqrt(dx * dx + dz * dz)
    local stepX, stepZ = x - hero.x, z - hero.z
    local outX, outZ = dx / far, dz / far               -- away from him, a metre long
    local sideX, sideZ = -outZ, outX                    -- round him, a metre long
    local round = math.max(0, -stepX * outX - stepZ * outZ)             -- metres
    if stepX * sideX + stepZ * sideZ < 0 then round = -round end        -- to the side to which she is going anyway
    return other.x + outX * least + sideX * round, other.z + outZ * least + sideZ * round
end

-- Keeps x and z, where a step leads, away from others. She goes round those who stand firm; those who give way only push her off little by little.
-- A place in "others" may say how many metres of "room" it needs, as for a rider, and whether whoever is there "givesWay" or, as "isPartner", talks with her.
local function passRound(others, x, z)
    for number = 1, #others do
        local other = others[number]
        local isPartner = other.isPartner or other == hero.partner
        local least = other.room or fromOthers
        if isPartner then least = least + (fromPartner - fromOthers) end
        local dx, dz = x - other.x, z - other.z
        local mayBeClose = dx < least and dx > -least
        local far = mayBeClose and math.sqrt(dx * dx + dz * dz) or least
        local isTooClose = far < least and math.abs(hero.y - other.y) < 1.7     -- and neither a floor above her nor below
        if isTooClose and (other.givesWay or isPartner) then x, z = squeeze(x, z, other, least)
        elseif isTooClose and far > 0.01 then x, z = goRound(x, z, other, least) end
    end
    return x, z
end

local function keepApart(x, z)
    x, z = passRound(hero.others, x, z)
    x, z = passRound(hero.openDoors, x, z)
    return passRound(hero.crowd, x, z)
end

-- Brings her back from where no way leads on, as the sea does.
function hero.fetch() secondsInSea = secondsInSea or 0 end

-- Whether a step would end in the sea, as only a jump may: from a shore she wades no deeper than "deepestWading", and nobody walks off a pier or a quay.
-- Floor: the height of the ground there. Where the coast has none, it may still be loading: she waits for it.
local function isTooDeep(floor)
    if floorBelow < deepestWading then return false end -- she is in deeper water already
    if not floor then return isOnCoast end
    if floor >= 0 or hasJumped then return false end
    local isOffEdge = floorBelow - floor > heightOfEdge
    return floor < deepestWading or isOffEdge
end

-- Four places round her, in metres: where one of them is over the sea, a boot hangs over it.
local corners <const> = { { 0.25, 0.25 }, { 0.25, -0.25 }, { -0.25, 0.25 }, { -0.25, -0.25 } }
local stepsBack = false                                 -- she has landed on a post, or where a boot hangs over the sea, and has to step off
local isKeptBack = false                                -- the sea, or having to step off, keeps her from going on as she would like to
local brinkX, brinkZ = 0, 0                             -- where she was when she last went on freely

-- Which way she has to step back, as x and z, if a boot hangs over the sea at a place, and whether one does. On what is narrower than she is the ways
-- back from both sides cancel each other: there no boot counts.
local function inland(x, z)
    local y = trueHeight() + ground.step
    local backX, backZ = 0, 0
    for _, corner in ipairs(corners) do
        local floor = ground.below(x + corner[1], y, z + corner[2], 60, true)           -- true: without boats
        if floor and floor < 0 and floorBelow - floor > heightOfEdge then backX, backZ = backX - corner[1], backZ - corner[2] end
    end
    return backX, backZ, backX ~= 0 or backZ ~= 0
end

local function hangsOverSea(x, z)
    local _, _, doesHang = inland(x, z)
    return doesHang
end

-- Whether she would step up to where there is no room for her, as behind a house that nearly touches a terrace.
local function isTooNarrow(x, floor, z)
    local from = trueHeight()
    return floor and floor > from + 0.1 and not ground.hasRoom(x, floor, z) and ground.hasRoom(hero.x, from, hero.z)
end

-- Whether a step goes up as steeply as a rock face, which only a jump gets onto.
local function isTooSteep(x, floor, z)
    local from = trueHeight()
    local goesUp = vy == 0 and floor ~= nil and floor > from + 0.001
    if not goesUp then return false end
    local dx, dz = x - hero.x, z - hero.z
    local long = math.sqrt(dx * dx + dz * dz)
    return long > 0 and not ground.hasHold(x, from, z, dx / long, dz / long)
end

-- Where she begins to fall who steps off an edge at a place: clear of the wall below the edge. Nothing without room for that: then she stays.
local function overEdge(x, z)
    local y = trueHeight()
    local outX, outZ = 0, 0                             -- away from all ground that is near
    for number = 0, 7 do                                -- eight directions round that place
        local dx, dz = math.sin(number * math.pi / 4), math.cos(number * math.pi / 4)
        local floor = ground.below(x + dx * fromWall, y + ground.step, z + dz * fromWall, 1)
        if floor then outX, outZ = outX - dx, outZ - dz end
    end
    local long = math.sqrt(outX * outX + outZ * outZ)
    if long < 0.1 then return x, z end
    x, z = x + outX / long * fromWall, z + outZ / long * fromWall
    if ground.hides(Vector3(hero.x, y + 0.6, hero.z), Vector3(x, y + 0.6, z)) or not ground.hasRoom(x, y, z) then return end
    return x, z
end

-- Where a step leads, along one axis, for somebody who has to go back: not farther out, and always a third of the way back.
local function partBack(at, want, back)
    local leadsOut = (want - at) * back < 0
    return (leadsOut and at or want) + back / 3
end

-- Where a step leads that is bent by an angle, and the height of the ground there; nothing where it leads over an edge and there is no room to fall.
local function bend(stepX, stepZ, angle)
    local cos, sin = math.cos(angle), math.sin(angle)
    local bentX, bentZ = stepX * cos + stepZ * sin, stepZ * cos - stepX * sin
    local y = trueHeight()
    local dx, dz = ground.slide(hero.x, y, hero.z, bentX * cos, bentZ * cos)            -- the farther aside, the shorter
    local x, z = hero.x + dx, hero.z + dz
    local floor, _, isWall = ground.below(x, y + ground.step, z, 60)
    local isOffEdge = floor and (isWall or floor < y - ground.step)
    if isOffEdge and vy == 0 then
        x, z = overEdge(x, z)
        floor = x and ground.below(x, y + ground.step, z, 60)
    end
    return x, z, floor
end

local bends <const> = { 0, 0.6, -0.6, 1.2, -1.2 }       -- radians: straight on first, then more and more aside

-- Which way she has to step back from where she stands, as x and z, and whether she has to: off a post, or inland where a boot hangs over the sea.
local function wayBack()
    if vy ~= 0 or secondsInSea then return 0, 0, false end              -- she is in the air, or the sea takes her
    if offPostX then return offPostX / 4, offPostZ / 4, true end        -- a quarter of a metre, as from one of the corners
    return inland(hero.x, hero.z)
end

-- Takes her towards a place, round whoever stands there and along walls; and where she can't go on, along the edge.
-- Who has landed on the very edge comes off it first.
local function stepTo(x, z)
    local backX, backZ
    backX, backZ, stepsBack = wayBack()
    if stepsBack then x, z = partBack(hero.x, x, backX), partBack(hero.z, z, backZ) end
    isKeptBack = stepsBack
    x, z = keepApart(x, z)
    local stepX, stepZ = x - hero.x, z - hero.z
    local mindsBoots = not stepsBack and vy == 0        -- who is on her way back from the edge may still have a boot over the sea
    for _, angle in ipairs(bends) do                    -- the first one that leads anywhere is taken
        local toX, toZ, floor = bend(stepX, stepZ, angle)
        if toX then
            local leadsToSea = isTooDeep(floor) or mindsBoots and hangsOverSea(toX, toZ)
            if not leadsToSea and not isTooNarrow(toX, floor, toZ) and not isTooSteep(toX, floor, toZ) then
                hero.x, hero.z = toX, toZ
                return
            end
            isKeptBack = isKeptBack or leadsToSea
        end
    end
end

-- Whether she only stands: nobody leads her, nothing moves her, and nobody is too close. Then the ground needn't be looked at in every frame.
local function rests(top, wantsJump)
    if top > 0 or wantsJump or secondsInSea or stepsBack or offPostX then return false end
    if vy ~= 0 or math.abs(vx) + math.abs(vz) > 0.001 or math.abs(hero.y - floorBelow) > 0.001 then return false end
    local x, z = keepApart(hero.x, hero.z)
    return x == hero.x and z == hero.z
end

local stride <const> = 0.4                              -- metres from her middle to her foremost foot
local heightOfStair <const> = 0.4                       -- metres, at the most

-- The height of her feet on a floor. Whoever climbs stairs has a foot on the next step already: she is as high as that, or it would be in the stone.
local function rise(floor)
    if hero.speed < 0.5 then return floor end
    local seconds = stride / math.max(0.1, math.sqrt(vx * vx + vz * vz))        -- until she is a stride farther
    local stair, _, isWall = ground.below(hero.x + vx * seconds, floor + heightOfStair, hero.z + vz * seconds, heightOfStair)
    return stair and not isWall and stair or floor
end

-- Notes where she stands as the last dry place, if a way leads on from there; or else the way off what is too narrow for that.
local function noteGround(floor)
    untilNote = 0.3
    local place = Vector3(hero.x, floor, hero.z)
    isCutOff = ground.isCutOff(place)
    if TqSpace.IsWalkable(place) and ground.leadsOn(place) and ground.isWide(hero.x, floor, hero.z) then
        lastDry = { x = hero.x, y = floor, z = hero.z }
        offPostX, offPostZ = nil, nil
    else offPostX, offPostZ = ground.wayOff(hero.x, floor, hero.z) end
end

-- She stands or walks on a floor, or has just come down on it.
local function stepOn(delta, floor, wantsJump)
    if vy < -2 then secondsOfLanding = secondsBent end
    if vy < 0 then untilNote = 0 end
    vy = 0
    hero.y = hero.y + (rise(floor) - hero.y) * math.min(1, delta * 18)               -- soft over steps
    untilNote = untilNote - delta
    if untilNote < 0 and floor > lowestDry then noteGround(floor) end
    hasJumped = wantsJump
    if wantsJump then vy = jumpSpeed end
end

-- She is in the air, over a floor.
local function fall(delta, floor)
    offPostX = nil
    vy = vy - gravity * delta
    if vy > 0 and ground.isUnder(hero.x, hero.y + vy * delta, hero.z) then vy = -0.01 end        -- her head goes into no stone
    hero.y = math.max(floor, fetchedBelow - 0.01, hero.y + vy * delta)             -- the sea takes whoever falls into it, however long a frame is
    if hero.y == floor and vy < 0 then
        secondsOfLanding = vy < -3 and secondsBent or nil
        vy = 0
    end
end

-- Takes her one short way. Top: metres a second that she may reach.
local function walkShortWay(delta, top, wantsJump)
    local grip = math.min(1, delta * (vy == 0 and 14 or 3))             -- how much of her speed changes: in the air less
    local aheadX, aheadZ = math.sin(math.rad(hero.face)), math.cos(math.rad(hero.face))
    vx, vz = vx + (aheadX * top - vx) * grip, vz + (aheadZ * top - vz) * grip

    stepTo(hero.x + vx * delta, hero.z + vz * delta)
    local floor, name = ground.below(hero.x, trueHeight() + ground.step, hero.z, 60)
    floor = floor or -20                                -- far below the sea, where there is none
    floorBelow = floor
    nameOfFloor = name
    isOnCoast = name == coast
    if secondsInSea then return end
    local reach = vy == 0 and 0.45 or 0.02              -- metres: who walks steps down so far, who falls has to touch the ground
    local isDown = vy <= 0 and hero.y - floor < reach
    if isDown then stepOn(delta, floor, wantsJump)
    else fall(delta, floor) end
end

-- Whether she can wade out of the water: on one of sixteen straight ways dry ground lies within 8 metres, and no more than a step up at a time.
local function canLeave()
    for number = 0, 15 do
        local dx, dz = math.sin(number * math.pi / 8) / 4, math.cos(number * math.pi / 8) / 4
        local height = hero.y
        for far = 1, 32 do                              -- quarters of a metre
            height = ground.below(hero.x + dx * far, height + ground.step, hero.z + dz * far, 3)
            if not height then break end
            if height > 0.2 then return true end
        end
    end
    return false
end

-- Brings her back once she has tried in vain to get up from the foot of a cliff, or out of the water, as below a quay or between steep banks.
local function fetchIfCaught(delta, wantX, wantZ)
    local isAshore = hero.y > 0 and not isCutOff
    local hasGoneOn = (hero.x - caughtX) ^ 2 + (hero.z - caughtZ) ^ 2 > 0.25        -- by half a metre
    if isAshore or secondsInSea or hasGoneOn then
        secondsCaught = 0
        caughtX, caughtZ = hero.x, hero.z
    elseif wantX ~= 0 or wantZ ~= 0 then
        secondsCaught = secondsCaught + delta
        if secondsCaught > 1 then
            secondsCaught = -2                          -- it takes three seconds until a way out is looked for again
            if isCutOff or not canLeave() then hero.fetch() end
        end
    end
end

-- Turns her towards a direction, by a part of the angle that is left.
local function turn(x, z, part)
    hero.face = hero.face + bearing(hero.face, math.deg(math.atan(x, z))) * math.min(1, part)
end

-- Turns her to where she goes, or else to whom she waves, or to what she watches.
local function turnToWay(delta, wantX, wantZ, isLed)
    if isLed then
        hero.watched = nil
        turn(wantX, wantZ, delta * 14)
    elseif secondsOfWave > 0 and wavedAt then turn(wavedAt.x - hero.x, wavedAt.z - hero.z, delta * 8)
    elseif hero.watched then turn(hero.watched.x - hero.x, hero.watched.z - hero.z, delta * 8) end
end

-- A long frame is walked in short ways: a step that lifts her has to come before the wall behind it.
local function walkOn(delta, top, wantsJump)
    untilLook = rests(top, wantsJump) and untilLook - delta or 0
    if untilLook > 0 then return end
    untilLook = secondsBetweenLooks
    local seconds = math.min(delta, longestFrame)
    local count = math.max(1, math.ceil(seconds / secondsOfStep - 0.01))
    for number = 1, count do walkShortWay(seconds / count, top, wantsJump and number == 1) end
end

-- She falls into the sea.
local function plunge()
    secondsInSea = -secondsOfFall
    vy = 0
    sounds.splash(hero.transform)
    alive.once("plunge.prefab", hero.x, 0, hero.z)
    hero.onPlunge()
end

-- Counts for how long she has wanted to go on where the sea keeps her from it.
local function dare(delta, want, wantsJump)
    local hasGoneOn = (hero.x - brinkX) ^ 2 + (hero.z - brinkZ) ^ 2 > 0.1
    if wantsJump or want < 0.5 or hasGoneOn then
        hero.dares = 0
        brinkX, brinkZ = hero.x, hero.z
    elseif isKeptBack then hero.dares = hero.dares + delta end
end

local function moveLegs(delta)
    if secondsOfLanding then secondsOfLanding = secondsOfLanding > delta and secondsOfLanding - delta or nil end
    local isSinking = secondsInSea and hero.y < 0
    if vy ~= 0 or isSinking then playState("Jump")      -- who sinks throws up her arms, too
    elseif secondsOfLanding and hero.speed < 0.5 then playState("Land")
    elseif hero.speed > 2.2 then playState("Run")
    elseif hero.speed > 0.15 then playState("Walk")
    else playState(hero.act or "Idle") end
    -- How fast the animation is: running legs are made for 4 metres a second, walking ones for 1.3.
    local pace = 1
    if state == "Run" then pace = hero.speed / 4
    elseif state == "Walk" then pace = hero.speed / 1.3 end
    if secondsOfWave <= 0 then hero.figure:play(states[state], pace) end
    hero.figure:tread(sounds.ground(nameOfFloor, hero.y))
end

-- Goes on with a wave, or begins one that had to wait until she stands.
local function waveOn(delta)
    untilTooLate = untilTooLate - delta
    if greeted and untilTooLate < 0 then greeted = nil
    elseif greeted and hero.speed <= 0.5 then hero.wave(greeted) end
    if secondsOfWave > 0 then
        secondsOfWave = hero.speed > 0.5 and 0 or secondsOfWave - delta
        if secondsOfWave <= 0 then hero.figure:play(states[state]) end
    end
end

-- Moves her, in each frame. WantX and wantZ: which way she is led, in the world, and how fast, from 0 to 1 long.
function hero.move(delta, wantX, wantZ, isSlow, wantsJump, isFast)
    if secondsInSea then
        swim(delta)
        wantX, wantZ, wantsJump = 0, 0, false
    end
    local want = math.min(1, math.sqrt(wantX * wantX + wantZ * wantZ))
    local top = walkSpeed                               -- metres a second that she may reach
    if not isSlow then top = (isFast and sprintSpeed or runSpeed) * (1 - 0.5 * hero.slowed) end
    top = top * want
    turnToWay(delta, wantX, wantZ, want > 0.01)
    local fromX, fromZ = hero.x, hero.z
    walkOn(delta, top, wantsJump)
    if hero.y < fetchedBelow and not secondsInSea then plunge() end

    if delta > 0 then                                   -- how far she came, not how far she would like to: legs stand still before a wall
        local metres = math.sqrt((hero.x - fromX) ^ 2 + (hero.z - fromZ) ^ 2)
        hero.speed = math.min(math.sqrt(vx * vx + vz * vz), metres / math.min(delta, longestFrame))
    end
    fetchIfCaught(delta, wantX, wantZ)
    dare(delta, want, wantsJump)
    moveLegs(delta)
    waveOn(delta)
    placeFigure()
end

return hero
