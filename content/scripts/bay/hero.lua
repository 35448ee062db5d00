-- The figure that the player leads: turns at once, is fast within a fifth of a second, has weight when it lands.
local ground, sounds, figure, looks = require "bay.ground", require "bay.sounds", require "bay.figure", require "bay.looks"
local alive, bearing = require "bay.alive", require "bay.bearing"

-- All others only read these; what they want of her they say, as in "hero.turnTo", "hero.watch" or "hero.pose".
-- Veil: how much hides the picture while the sea brings her back. Others, leaves, crowd: the places of those whom she walks round, of open doors, and of
-- those in a crowd; held: how much that slows her, up to 1.
-- Dares: for how many seconds she has wanted to go on where the sea begins.
-- Act: what she does while she stands, such as "Aim". Partner: the place of whoever talks with her. Watched: what she looks at until she does anything else.
-- IsAway: another figure plays her part. Titled: where the title shows her, if she is elsewhere.
-- Start: where a new player begins, and the boats land.
local start <const> = { x = 2, y = 1.35, z = -9 }
local hero = {
    start = start, x = start.x, y = start.y, z = start.z, face = 0, speed = 0, veil = 0, others = {}, leaves = {}, crowd = {}, held = 0, dares = 0,
}
local walk <const>, run <const>, sprint <const>, jump <const>, gravity <const> = 1.5, 4, 6.4, 4.6, 13
local away <const>, arm <const> = 0.62, 1.2             -- metres that she keeps from others, and from whoever talks with her
local wades <const>, deep <const>, ledge <const> = -0.5, -0.6, 0.6      -- how deep she wades and where she is fetched; what is higher is an edge
local clear <const> = 0.3                               -- metres that she keeps from the wall below an edge
local short <const>, longest <const> = 1 / 30, 1        -- seconds of a way, and the most that a frame counts
local state, landed
local states <const> = { Idle = "Idle", Walk = "Walking", Run = "Running0", Jump = "Jump", Land = "Land", Aim = "Aim", Throw = "Throw" }
local vx, vy, vz = 0, 0, 0
local leaps = false                                     -- she has jumped, and not come down yet
local under, isOut = 0, false                           -- the height of the ground below her, and whether it is that of the coast
local dry, untilDry, wet                                -- where she last had dry feet and a way leads on; wet: seconds since the sea has begun to take her
local splashes <const> = 0.7                            -- seconds before that in which she is seen to fall into it
local offX, offZ                                        -- the way off a post on which she has landed
local caught = 0                                        -- seconds that she has tried in vain to get on in the water
local again <const> = 0.2                               -- seconds between two looks at the ground while she stands still
local untilLook, on = 0, nil                            -- on: the name of what is below her
local spot <const>, turned <const>, foot <const> = {}, { 0, nil, 0 }, { 0, 0, 0 }          -- as the host has them: it is told only what is new
local shaded                                            -- the body whose shadow lies there

local waving, waved = 0, nil                            -- seconds left, and at whom
local soon <const>, greets, untilLate = 1, nil, 0       -- whom she has greeted while she ran: she waves if she stands within so many seconds

local function playState(name)
    if state == name then return end
    state = name
    if waving <= 0 then hero.figure:play(states[name]) end
end

function hero.init()
    hero.figure = figure.make(looks.mine(), true)
    hero.transform = hero.figure.transform
    if WorldServer.Address then hero.x, hero.z = hero.x + math.random() * 1.2 - 0.6, hero.z + math.random() * 6 - 3 end       -- others arrive there, too
    hero.figure:whenReady(function(visual) visual:SetDefaultRenderLayer(UT_Layer.ID_PLAYER) end)      -- marks of the player are drawn on her alone
    LC_WorldManager.Instance:SetPlayer(hero.transform)
    RD_RenderEffectController.Instance:SetPlayer(hero.transform)       -- areas of the map look their own way
    SceneStaticModelManager.Instance:OnLocalPlayerCreate()
    dry, untilDry, wet = { x = hero.x, y = hero.y, z = hero.z }, 0, nil
    playState("Idle")
    sounds.listen(hero.transform)
    hero.move(0, 0, 0, false, false)
end

-- Her figure is where she is, or where the title shows it, and her shadow on the ground below her.
local function placeFigure()
    local at = hero.titled or hero
    if spot[1] ~= at.x or spot[2] ~= at.y or spot[3] ~= at.z or turned[2] ~= at.face then
        spot[1], spot[2], spot[3], turned[2] = at.x, at.y, at.z, at.face
        hero.transform.position, hero.transform.eulerAngles = spot, turned
    end
    local lift, visual = under - hero.y + 0.06, hero.figure.isReady and hero.figure.visual
    if visual and (foot[2] ~= lift or shaded ~= visual) then
        foot[2], shaded = lift, visual
        visual.Shadow.localPosition = foot
    end
end

-- Puts her somewhere; false when one can't stand there.
function hero.stand(x, y, z, face)
    local floor = ground.below(x, y + ground.step, z, 3)
    if not floor or floor < 0.3 then return false end
    hero.x, hero.y, hero.z, hero.face, hero.watched, waving = x, floor, z, face, nil, 0
    dry, untilDry, offX = { x = x, y = floor, z = z }, 0, nil
    return true
end

-- On her way to another place she is there already, whether or not one can stand there. Without a face she looks where she did.
function hero.put(x, y, z, face)
    hero.x, hero.y, hero.z, hero.face = x, y, z, face or hero.face
    placeFigure()
end

-- Whoever comes back stays in the picture of the title as if she were new, wherever she goes ashore from there.
function hero.stayInTitle() hero.titled = { x = hero.x, y = hero.y, z = hero.z, face = hero.face } end
function hero.leaveTitle()
    if not hero.titled then return end
    hero.titled = nil
    placeFigure()
end

-- Whether she is farther than so many metres from where she began.
function hero.hasLeft(metres) return (hero.x - start.x) ^ 2 + (hero.z - start.z) ^ 2 > metres ^ 2 end

-- ---- what others want of her ----

function hero.turnTo(face) hero.face = face end

-- Until she does anything else, or for nothing any more.
function hero.watch(place) hero.watched = place end

-- While she stands, instead of resting: "Aim", "Throw", or nothing.
function hero.pose(act) hero.act = act end

-- With whoever is at that place: she may come nearer to him than to others.
function hero.talkWith(place) hero.partner = place end

-- Another figure plays her part, as in a cutscene.
function hero.setAway(isAway) hero.isAway = isAway end

-- What she walks round: all who are in sight, open doors, and those in a crowd beside her, who slow her the more of them are before her.
function hero.passPeople(places) hero.others = places end
function hero.passDoors(places) hero.leaves = places end
function hero.passCrowd(places, before, delta)
    hero.crowd, hero.held = places, hero.held + (math.min(1, before / 3) - hero.held) * math.min(1, delta * 4)
end

-- ---- what she does ----

-- She looks there. Or she stops, and holds up for so many seconds what she has in her hand; or does something else with it, by the name of that state.
function hero.wave(place, holds, act)
    if holds then vx, vz, hero.speed = 0, 0, 0 end
    greets, untilLate = hero.speed > 0.5 and place or nil, soon
    if greets then return end                           -- both hands are busy
    waving, waved, hero.watched = holds or 1.8, place, nil
    hero.figure:play(act or holds and "Show" or "Wave", 1, not holds)
end

-- A camera that is close behind her sees past her. While she is away, another plays her part.
function hero.show(alpha)
    hero.figure:see(alpha > 0 and not hero.isAway)
    hero.figure:fade(alpha)
end

-- Who falls into the sea stands where she stood last, as soon as nobody looks.
local function swim(delta)
    local before = wet
    wet = wet + delta
    if before < 0.5 and wet >= 0.5 then hero.x, hero.y, hero.z, vx, vy, vz = dry.x, dry.y, dry.z, 0, 0, 0 end
    if wet < 0.5 then hero.y = math.max(deep - 0.4, hero.y - delta) end         -- her hat stays dry
    hero.veil = math.max(0, math.min(1, wet < 0.5 and wet / 0.35 or (1.1 - wet) / 0.4))
    if wet > 1.1 then wet = nil end
end

-- Where her feet really are: to the eye she rises softly over steps, and what a foot gets onto doesn't wait for that.
local function sole() return vy == 0 and math.abs(under - hero.y) < ground.step and under or hero.y end

-- Out of somebody who gives way, or an arm's length from him, little by little, and never off a pier or into a wall.
local function squeeze(x, z, other, least)
    local dx, dz = x - other.x, z - other.z
    local far = math.sqrt(dx * dx + dz * dz)
    if far < 0.01 then dx, dz, far = math.random() - 0.5, math.random() - 0.5, 1 end
    local part = math.max(math.min(least - far, 0.03) / far, 0.01)
    dx, dz = ground.slide(x, hero.y, z, dx * part, dz * part)
    if ground.below(x + dx, hero.y + ground.step, z + dz, 1) then return x + dx, z + dz end
    return x, z
end

-- People stand firm: whoever walks into them goes round them, and farther round who rides.
local function passRound(others, x, z)
    for number = 1, #others do
        local other = others[number]
        local isPartner = other == hero.partner
        local dx, dz, least = x - other.x, z - other.z, (other.room or away) + (isPartner and arm - away or 0)
        local far = dx < least and dx > -least and math.sqrt(dx * dx + dz * dz) or least
        if far < least and (other.givesWay or isPartner) then
            if math.abs(hero.y - other.y) < 1.7 then x, z = squeeze(x, z, other, least) end
        elseif far < least and far > 0.01 and math.abs(hero.y - other.y) < 1.7 then
            local nx, nz, stepX, stepZ = dx / far, dz / far, x - hero.x, z - hero.z
            local into = math.max(0, -stepX * nx - stepZ * nz)
            local side = (stepZ * nx - stepX * nz < 0 and -1 or 1) * into
            x, z = other.x + nx * least - nz * side, other.z + nz * least + nx * side
        end
    end
    return x, z
end

local function keepApart(x, z) return passRound(hero.crowd, passRound(hero.leaves, passRound(hero.others, x, z))) end

-- From where no way leads on she is brought back in the same way.
function hero.fetch() wet = wet or 0 end

-- Only a jump ends in the sea: from a shore she wades no deeper than this, and nobody walks off a pier or a quay. Out on the coast ground may be on its
-- way: she waits for it.
local function isTooDeep(floor)
    if under < wades then return false end
    if not floor then return isOut end
    return floor < 0 and not leaps and (floor < wades or under - floor > ledge)
end

-- Which way she has to step back, since a boot hangs over the sea; nowhere on what is narrower than she is.
local corners <const> = { { 0.25, 0.25 }, { 0.25, -0.25 }, { -0.25, 0.25 }, { -0.25, -0.25 } }       -- metres beside her where ground has to be, or close by
local hangs = false                                     -- she has landed there
local isByWater, brinkX, brinkZ = false, 0, 0           -- whether the sea keeps her from going on as she would like to, and where
local function inland(x, z)
    local y, backX, backZ = sole() + ground.step, 0, 0
    for _, corner in ipairs(corners) do
        local floor = ground.below(x + corner[1], y, z + corner[2], 60, true)
        if floor and floor < 0 and under - floor > ledge then backX, backZ = backX - corner[1], backZ - corner[2] end
    end
    return backX, backZ, backX ~= 0 or backZ ~= 0
end

-- Whether she would step up to where there is no room for her, as behind a house that nearly touches a terrace.
local function isTooNarrow(x, floor, z)
    local from = sole()
    return floor and floor > from + 0.1 and not ground.hasRoom(x, floor, z) and ground.hasRoom(hero.x, from, hero.z)
end

-- Whether it goes up there as steeply as a rock face, which only a jump gets onto.
local function isTooSteep(x, floor, z)
    local dx, dz, from = x - hero.x, z - hero.z, sole()
    local long = math.sqrt(dx * dx + dz * dz)
    return vy == 0 and floor ~= nil and floor > from + 0.001 and long > 0 and not ground.hasHold(x, from, z, dx / long, dz / long)
end

-- Who steps off an edge comes clear of the wall below it before she falls; without room for that she stays.
local function overEdge(x, z)
    local outX, outZ, y = 0, 0, sole()
    for number = 0, 7 do
        local s, c = math.sin(number * math.pi / 4), math.cos(number * math.pi / 4)
        local floor = ground.below(x + s * clear, y + ground.step, z + c * clear, 1)
        if floor then outX, outZ = outX - s, outZ - c end
    end
    local long = math.sqrt(outX * outX + outZ * outZ)
    if long < 0.1 then return x, z end
    x, z = x + outX / long * clear, z + outZ / long * clear
    if ground.hides(Vector3(hero.x, y + 0.6, hero.z), Vector3(x, y + 0.6, z)) or not ground.hasRoom(x, y, z) then return end
    return x, z
end

-- A way that she wants, but for what leads farther out, and a part of the way back.
local function partBack(at, want, way) return ((want - at) * way < 0 and at or want) + way / 3 end

-- Round whoever stands there and along walls; and where she can't go on, along the edge. Who has landed on the very edge comes off it first.
local edges <const> = { 0, 0.6, -0.6, 1.2, -1.2 }       -- how far her way is bent, as an angle
local function stepTo(x, z)
    local backX, backZ
    hangs = false
    if vy == 0 and not wet then
        if offX then backX, backZ, hangs = offX / 4, offZ / 4, true else backX, backZ, hangs = inland(hero.x, hero.z) end
    end
    isByWater = hangs
    if hangs then x, z = partBack(hero.x, x, backX), partBack(hero.z, z, backZ) end
    x, z = keepApart(x, z)
    local wantX, wantZ = x - hero.x, z - hero.z
    for _, angle in ipairs(edges) do
        local c, s = math.cos(angle), math.sin(angle)
        local dx, dz = ground.slide(hero.x, sole(), hero.z, (wantX * c + wantZ * s) * c, (wantZ * c - wantX * s) * c)
        x, z = hero.x + dx, hero.z + dz
        local floor, _, isFace = ground.below(x, sole() + ground.step, z, 60)
        if floor and vy == 0 and (isFace or floor < sole() - ground.step) then
            x, z = overEdge(x, z)
            floor = x and ground.below(x, sole() + ground.step, z, 60)
        end
        local isOver = x and (isTooDeep(floor) or not hangs and vy == 0 and select(3, inland(x, z)))
        if x and not isOver and not isTooNarrow(x, floor, z) and not isTooSteep(x, floor, z) then
            hero.x, hero.z = x, z
            return
        end
        isByWater = isByWater or isOver
    end
end

-- Nobody leads her, nothing moves her, and nobody stands too close: the ground is as it was a moment ago.
local function rests(top, wantsJump)
    if top > 0 or wantsJump or wet or hangs or offX or vy ~= 0 or math.abs(vx) + math.abs(vz) > 0.001 or math.abs(hero.y - under) > 0.001 then return false end
    local x, z = keepApart(hero.x, hero.z)
    return x == hero.x and z == hero.z
end

-- Whoever climbs stairs has a foot on the next step already: she is as high as that, or it would be in the stone.
local stride <const>, tread <const> = 0.4, 0.4          -- metres ahead, and up
local function rise(floor)
    if hero.speed < 0.5 then return floor end
    local far = stride / math.max(0.1, math.sqrt(vx * vx + vz * vz))
    local next, _, isFace = ground.below(hero.x + vx * far, floor + tread, hero.z + vz * far, tread)
    return next and not isFace and next or floor
end

-- Dry ground from which a way leads on, or else the way off what is too narrow for that.
local function noteGround(floor)
    untilDry = 0.3
    if TqSpace.IsWalkable(Vector3(hero.x, floor, hero.z)) and ground.isWide(hero.x, floor, hero.z) then
        dry = { x = hero.x, y = floor, z = hero.z }
        offX, offZ = nil, nil
    else offX, offZ = ground.wayOff(hero.x, floor, hero.z) end
end

local function stepOn(delta, floor, wantsJump)
    if vy < -2 then landed = 0.22 end
    if vy < 0 then untilDry = 0 end
    vy = 0
    hero.y = hero.y + (rise(floor) - hero.y) * math.min(1, delta * 18)               -- soft over steps
    untilDry = untilDry - delta
    if untilDry < 0 and floor > 0.3 then noteGround(floor) end
    leaps = wantsJump
    if wantsJump then vy = jump end
end

local function fall(delta, floor)
    offX = nil
    vy = vy - gravity * delta
    if vy > 0 and ground.isUnder(hero.x, hero.y + vy * delta, hero.z) then vy = -0.01 end        -- her head goes into no stone
    hero.y = math.max(floor, deep - 0.01, hero.y + vy * delta)             -- the sea takes whoever falls into it, however long a frame is
    if hero.y == floor and vy < 0 then landed, vy = vy < -3 and 0.22 or nil, 0 end
end

-- One short way.
local function walkShortWay(delta, top, wantsJump)
    local grip = math.min(1, delta * (vy == 0 and 14 or 3))
    local s, c = math.sin(math.rad(hero.face)), math.cos(math.rad(hero.face))
    vx, vz = vx + (s * top - vx) * grip, vz + (c * top - vz) * grip

    stepTo(hero.x + vx * delta, hero.z + vz * delta)
    local floor, name = ground.below(hero.x, sole() + ground.step, hero.z, 60)
    floor = floor or -20
    under, on, isOut = floor, name, name == "PooledColliderObject"
    if wet then return end
    local isDown = vy <= 0 and hero.y - floor < (vy == 0 and 0.45 or 0.02)
    if isDown then stepOn(delta, floor, wantsJump) else fall(delta, floor) end
end

-- Whether dry ground lies on one of the straight ways from here, and no more than a step at a time.
local function canLeave()
    for number = 0, 15 do
        local dx, dz, height = math.sin(number * math.pi / 8) / 4, math.cos(number * math.pi / 8) / 4, hero.y
        for far = 1, 32 do
            height = ground.below(hero.x + dx * far, height + ground.step, hero.z + dz * far, 3)
            if not height then break end
            if height > 0.2 then return true end
        end
    end
    return false
end

-- Below a quay or between steep banks there is no way out of the water: who tries in vain is fetched.
local function isCaught(delta, wantX, wantZ)
    if hero.y > 0 or wet or hero.speed > 0.5 then caught = 0
    elseif wantX ~= 0 or wantZ ~= 0 then
        caught = caught + delta
        if caught > 1 then
            caught = -2                                 -- until it is asked again
            return not canLeave()
        end
    end
    return false
end

local function turn(x, z, share)
    hero.face = hero.face + bearing(hero.face, math.deg(math.atan(x, z))) * math.min(1, share)
end

-- Where she goes, or else to whom she waves, or what she watches.
local function turnToWay(delta, wantX, wantZ, isLed)
    if isLed then
        hero.watched = nil
        turn(wantX, wantZ, delta * 14)
    elseif waving > 0 and waved then turn(waved.x - hero.x, waved.z - hero.z, delta * 8)
    elseif hero.watched then turn(hero.watched.x - hero.x, hero.watched.z - hero.z, delta * 8) end
end

-- A long frame is walked in short ways: a step that lifts her has to come before the wall behind it.
local function walkOn(delta, top, wantsJump)
    untilLook = rests(top, wantsJump) and untilLook - delta or 0
    if untilLook > 0 then return end
    untilLook = again
    local ways = math.max(1, math.ceil(math.min(delta, longest) / short - 0.01))
    for number = 1, ways do walkShortWay(math.min(delta, longest) / ways, top, wantsJump and number == 1) end
end

local function plunge()
    wet, vy = -splashes, 0
    sounds.splash(hero.transform)
    alive.once("plunge.prefab", hero.x, 0, hero.z)
    hero.onPlunge()
end

-- For how long she has wanted to go on where the sea keeps her from it.
local function dare(delta, want, wantsJump)
    if wantsJump or want < 0.5 or (hero.x - brinkX) ^ 2 + (hero.z - brinkZ) ^ 2 > 0.1 then hero.dares, brinkX, brinkZ = 0, hero.x, hero.z
    elseif isByWater then hero.dares = hero.dares + delta end
end

local function moveLegs(delta)
    landed = landed and landed > delta and landed - delta or nil
    if vy ~= 0 or wet and hero.y < 0 then playState("Jump")     -- who sinks throws up her arms, too
    elseif landed and hero.speed < 0.5 then playState("Land")
    elseif hero.speed > 2.2 then playState("Run")
    elseif hero.speed > 0.15 then playState("Walk")
    else playState(hero.act or "Idle") end
    local pace = state == "Run" and hero.speed / 4 or state == "Walk" and hero.speed / 1.3 or 1
    if waving <= 0 then hero.figure:play(states[state], pace) end
    hero.figure:tread(sounds.ground(on, hero.y))
end

local function waveOn(delta)
    untilLate = untilLate - delta
    if greets and untilLate < 0 then greets = nil elseif greets and hero.speed <= 0.5 then hero.wave(greets) end
    if waving > 0 then
        waving = hero.speed > 0.5 and 0 or waving - delta
        if waving <= 0 then hero.figure:play(states[state]) end
    end
end

-- Where to go, in the world, up to 1 long.
function hero.move(delta, wantX, wantZ, isSlow, wantsJump, isFast)
    if wet then
        swim(delta)
        wantX, wantZ, wantsJump = 0, 0, false
    end
    local want = math.min(1, math.sqrt(wantX * wantX + wantZ * wantZ))
    local top = (isSlow and walk or (isFast and sprint or run) * (1 - 0.5 * hero.held)) * want
    turnToWay(delta, wantX, wantZ, want > 0.01)
    local fromX, fromZ = hero.x, hero.z
    walkOn(delta, top, wantsJump)
    if hero.y < deep and not wet then plunge() end

    -- How far she came, not how far she would like to: legs stand still before a wall.
    if delta > 0 then hero.speed = math.min(math.sqrt(vx * vx + vz * vz), math.sqrt((hero.x - fromX) ^ 2 + (hero.z - fromZ) ^ 2) / math.min(delta, longest)) end
    if isCaught(delta, wantX, wantZ) then wet = 0 end
    dare(delta, want, wantsJump)
    moveLegs(delta)
    waveOn(delta)
    placeFigure()
end

return hero
