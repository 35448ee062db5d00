-- The camera: behind her, as the player turns it, unless a moment of "bay.moments" leads it; and drifting before the town while the title is shown.
-- Whoever leads it says in each frame what is looked at, from which side and from how far; here it is put there. "bay.dodge" finds room for it, and what is
-- still in its way fades: "bay.fades".
local hero, view, figure, dodge, fades = require "bay.hero", require "bay.view", require "bay.figure", require "bay.dodge", require "bay.fades"
local bearing = require "bay.bearing"
local placeOf <const>, head <const>, enough <const> = view.placeOf, view.head, view.enough

-- All others only read these; what they want they say: "eye.turnTo", "eye.hold", "eye.lookPast", "eye.centre".
-- What the player wants: aside, metres that it looks past her shoulder; free, where the middle of that part of the picture is, from left to right, that no
-- window covers; untouched, seconds since the view was turned, and way, to which side, below 0 to the left. IsListening: she is looked at for a moment, or
-- something else is; light: the lantern that is lit meanwhile. Shown: what is looked at in this frame, and from where.
local eye = {
    yaw = -6, pitch = 4, away = 5.2, aside = 0, free = 0.5, untouched = 0, way = 0, isListening = false,
    shown = { away = 5.2, aside = 0, free = 0.5 },
}
local shown <const> = eye.shown
local follow <const>, title <const> = 1, 3              -- the cameras by their numbers, as "town.scene" has them
local cameras
local leader                                            -- the moment that leads it, if there is one
local begun, nextView                                   -- the frame in which somebody else has begun to lead it, and how it comes round to that in the next one
local back = 0                                          -- seconds until the view is hers again, after such a moment
local flight                                            -- from where it comes round to whom it looks at next
local hasBegun
local arrives = false                                   -- she has just got out somewhere, and hasn't walked yet
local looksUp, usual <const>, rises <const> = false, eye.pitch, 10       -- it does since then; degrees down, and a second, once she walks

function eye.init()
    cameras = Camera.main.sceneObject:get(CA_MainCamera).m_VirtualCameraNode
    cameras:SetLuaVirtualCameraFollow(hero.transform)
    figure.keepSeen(hero)
end

-- ---- the player's hand ----

local wayAhead                                          -- where she goes alone: "eye.trail"
local rested = 0                                        -- seconds that she has walked alone, and nobody has turned the view
local cameRound, heldRight, heldAhead = 0, 0, 0         -- degrees, while the player has held the same way

function eye.turn(right, up, wheel)
    if up ~= 0 then looksUp = false end
    if right ~= 0 or up ~= 0 then
        rested, eye.untouched = 0, 0
        hero.watch(nil)
    end
    eye.way = eye.way * 0.9 + right                     -- a hand that comes to rest trembles
    eye.yaw = eye.yaw + right
    eye.pitch = math.max(-15, math.min(70, eye.pitch - up))
    eye.away = math.max(2.4, math.min(11, eye.away * 0.88 ^ wheel))
end

-- By a finger, which has moved so many pixels: a thumb has only half of the picture, and turns right round in two strokes.
function eye.drag(by) eye.turn(by.x / Screen.width * (LC_OnHookHelper.IsMobile() and 320 or 200), by.y / Screen.width * 200, 0) end

-- While she finds her way alone the view comes round behind her, calmly, and not against a player who turns it.
-- Ahead: tells where she will be after so many metres; nothing while the player leads her.
function eye.trail(delta, ahead)
    rested, wayAhead = ahead and rested + delta or 0, ahead
    if rested == 0 or dodge.isTracing() then return end
    local most = 70 * math.max(0, math.min(1, rested - 0.5))
    eye.yaw = eye.yaw + math.max(-most, math.min(most, bearing(eye.yaw, hero.face) * 1.5)) * delta
end

-- From where the way counts that the player holds: it stays the same when the view comes round by itself.
function eye.leads(right, ahead)
    if math.abs(right - heldRight) + math.abs(ahead - heldAhead) > 0.3 then heldRight, heldAhead, cameRound = right, ahead, 0 end
    return eye.yaw - cameRound
end

-- She has come to where something is to be looked for.
function eye.search(at) dodge.search(eye, at) end

-- She begins, or gets out somewhere, or has spoken with a partner: nobody else is taken for her.
function eye.greet(partner) eye.yaw = dodge.people(eye, arrives, partner) end

-- IsView: what is there is seen past her shoulder until she walks.
function eye.arrive(pitch, isView)
    eye.yaw, eye.pitch, eye.aside, arrives, looksUp = hero.face, pitch, isView and 0.9 or 0, true, pitch < usual
    eye.greet()
end

-- ---- what others want ----

-- As if the player had turned it there. What isn't given stays.
function eye.turnTo(yaw, pitch, away) eye.yaw, eye.pitch, eye.away = yaw or eye.yaw, pitch or eye.pitch, away or eye.away end

-- Past her shoulder, so many metres beside it; 0: from behind her.
function eye.lookPast(metres) eye.aside = metres end

-- Windows cover a part of the picture: she is seen in the middle of the rest, which is there from left to right.
function eye.centre(free) eye.free = free end

-- She listens to somebody, or only looks on: signs and hints give way, and so does whoever covers her.
function eye.listen(isListening) eye.isListening = isListening end

-- Another view than the player's, at once and until it is let go. She only looks on meanwhile.
--     eye.hold { yaw = 200, pitch = 5, away = 3.5, aside = -0.3 }
local former                                            -- what the player had before
function eye.hold(wanted)
    former = { eye.yaw, eye.pitch, eye.away }
    eye.turnTo(wanted.yaw, wanted.pitch, wanted.away)
    eye.lookPast(wanted.aside or 0)
    eye.cut()
    eye.listen(true)
end

function eye.letGo()
    eye.turnTo(table.unpack(former))
    eye.lookPast(0)
    eye.listen(false)
end

-- ---- from one to the next ----

local lens <const>, walls <const> = Probe.sphere(0.5), UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT
local post <const> = 0.2                                -- metres: half as wide as what hides nobody
local widest <const> = 130                              -- degrees
local both <const> = 0.8                                -- of the distance from which two who talk are seen: from nearer one of them isn't

local function lookAtHer()
    cameras:SetLuaVirtualCameraOffset(0, head, 0)
    cameras:SetLuaVirtualCameraFollow(hero.transform)
end

local function lookAt(x, y, z)
    cameras:SetLuaVirtualCameraOffset(0, 0, 0)
    cameras:SetLuaVirtualCameraFollowDefine(Vector3(x, y, z))
end

local function partWay(from, part, x, y, z, yaw, pitch)
    return from.x + (x - from.x) * part, from.y + (y - from.y) * part, from.z + (z - from.z) * part,
        from.yaw + bearing(from.yaw, yaw) * part, from.pitch + (pitch - from.pitch) * part
end

-- Whether more than a post stands between the camera and somebody's chest, or anything right before the lens.
local function isCovered(from, yaw, pitch, away)
    local camera, body, round = placeOf(from, yaw, pitch, away), from - Vector3(0, 0.5, 0), math.rad(yaw)
    if #Physics.overlap(lens, camera, walls, false, 1) > 0 then return true end
    local way, side = camera - body, Vector3(math.cos(round) * post, 0, -math.sin(round) * post)
    return Physics.hit(Ray(body + side, way), way:length(), walls) ~= nil and Physics.hit(Ray(body - side, way), way:length(), walls) ~= nil
end

-- The camera comes round whoever is seen, who stays in the picture: on a straight line it would fly through her.
-- Without room for that, or past what would hide all for a moment, it is there at once: so it is in a talk wherever it would have to come so near to her that
-- he who speaks is out of the picture.
local function comeRound(seconds, x, y, z, yaw, pitch, away)
    flight = nil
    local hasRoom = seconds > 0 and math.abs(bearing(shown.yaw, yaw)) < widest
    for part = 1 / 32, 31 / 32, 1 / 32 do               -- in such steps it misses no board
        if not hasRoom then break end
        local atX, atY, atZ, turn, down = partWay(shown, part, x, y, z, yaw, pitch)
        local from, far = Vector3(atX, atY, atZ), shown.away + (away - shown.away) * part
        local least = leader and leader.partner and math.max(enough, far * both) or enough
        hasRoom = view.roomBehind(from, turn, down, least) > least - 0.1 and not isCovered(from, turn, down, far)
    end
    if hasRoom then
        flight = { x = shown.x, y = shown.y, z = shown.z, yaw = shown.yaw, pitch = shown.pitch, since = 0, seconds = seconds }
        return
    end
    cameras:TransitionLuaVirtualCamera(0)
    fades.cut()
    if not leader then return lookAtHer() end
    shown.away = away
    lookAt(x, y, z)
end

local function goRound(delta, isHers, x, y, z, yaw, pitch)
    flight.since = flight.since + delta
    local part = math.min(1, flight.since / flight.seconds)
    x, y, z, yaw, pitch = partWay(flight, part * part * (3 - 2 * part), x, y, z, yaw, pitch)
    if part == 1 then flight = nil end
    if flight or not isHers then lookAt(x, y, z)
    else
        lookAtHer()
        figure.allGiveWay(Camera.main.transform.position)       -- who stood before the camera is back when it is
    end
    return x, y, z, yaw, pitch
end

-- ---- who leads ----

-- Whether the picture is that of the camera behind her: then a moment may lead it.
function eye.isFollowing() return not eye.isGazing() and cameras:GetWhichIsLive() == CA_VirtualCameraNode.enumVirtualCamera.VC_LUA end

-- A moment leads the camera from now on. Its "lead" gives in each frame the place, the direction and the distance, and nothing while it leaves them to her.
-- The camera itself goes there in the next frame: names and hints of this one are still about what was seen before. It comes round in so many seconds to
-- a place that is seen from this direction and distance, or stays behind her while the picture is another one's.
function eye.lead(moment, ...)
    fades.restore()
    leader, eye.isListening = moment, moment ~= nil
    begun, nextView = Time.frame, ... and { ... } or nil
    eye.light = moment and moment.light
    hero.talkWith(moment and moment.partner)
    if not nextView then lookAtHer() end
end

-- The player leads it again: it comes back to her in so many seconds.
function eye.comeBack(seconds)
    figure.keepSeen(hero)
    if hero.partner and hero.speed <= 0.5 then eye.greet(hero.partner) end
    back = seconds
    eye.lead(nil, seconds, hero.x, hero.y + head, hero.z, eye.yaw, eye.pitch, eye.away)
end

-- Whether the camera is behind her, and neither in such a moment nor on its way back from it.
function eye.isHers() return not leader and back <= 0 end

-- Whether she only looks, and nobody leads her.
function eye.isHeld() return leader ~= nil and leader:isHeld() end

-- Whether it looks at something of which she is no part; and whether at the whole town.
function eye.isElsewhere() return leader ~= nil and leader.isFar end
function eye.isGazing() return leader ~= nil and leader.isTown end

-- Ends such a moment, if there is anything to end: at once, or as soon as a light has been seen.
function eye.goOn() return leader ~= nil and leader:goOn() end

-- ---- each frame ----

-- Another camera, by its number, from a place of its own.
function eye.showFrom(number, position, angles)
    local camera = cameras:GetVirtualCameraGo(number).transform
    camera.position, camera.eulerAngles = position, angles
    cameras:LiveVirtualCamera(number)
end

local lag, lastX, lastZ                                 -- how much the camera trails her, and where she was in the frame before

-- Who comes from one place to another all at once has the camera there, too: it doesn't fly after her through the hills.
local function followLeap()
    local isFar = lastX and math.max(math.abs(hero.x - lastX), math.abs(hero.z - lastZ)) > 5 or false
    lastX, lastZ = hero.x, hero.z
    if isFar and leader then leader:leave() elseif isFar and flight then eye.comeBack(0) end
    if isFar == (lag ~= nil) then return end
    local body = cameras:GetLuaVirtualCameraBody()
    if isFar then lag, body.damping = body.damping, Vector3(0, 0, 0) else lag, body.damping = nil, lag end
end

-- It is where the player wants it at once, and fades nothing on the way there.
function eye.cut()
    lastX, shown.away, shown.aside = math.huge, eye.away, eye.aside
    dodge.cut()
    fades.cut()
end

-- Behind her: how the player wants it, and as there is room.
local function followHer(delta, follows)
    if follows then
        eye.untouched = eye.untouched + delta
        local turn, isCut = dodge.swing(delta, eye, rested == 0 and hero.speed > 0.5, wayAhead)
        if isCut then eye.cut() end
        eye.yaw = eye.yaw + turn
        if hero.speed > 0.5 then cameRound = cameRound + turn end
    end
    local pitch, away = dodge.crowd(delta, eye)
    away = dodge.closeUp(delta, away)
    if follows then pitch, away = dodge.settle(delta, eye, pitch, away, not flight) end
    return hero.x, hero.y + head, hero.z, eye.yaw, pitch, away
end

local function approach(value, wanted, part)
    value = value + (wanted - value) * part
    return math.abs(wanted - value) < 0.001 and wanted or value
end

-- Shows a point from this direction, from as far as there is room. In at once, or it would be in a wall for a moment; out slowly, and past a post at once.
local function placeCamera(delta, isHers, x, y, z, yaw, pitch, away)
    if flight then x, y, z, yaw, pitch = goRound(delta, isHers, x, y, z, yaw, pitch) end
    shown.x, shown.y, shown.z, shown.yaw, shown.pitch = x, y, z, yaw, pitch
    local aside
    yaw, aside = dodge.shun(delta, Vector3(x, y, z), yaw, pitch, away, isHers and eye.aside or nil)
    shown.aside = approach(shown.aside, aside, math.min(1, delta * 8))
    shown.free = approach(shown.free, isHers and eye.free or 0.5, math.min(1, delta * 8))
    local side = math.rad(yaw)
    local from = Vector3(x + shown.aside * math.cos(side), y, z - shown.aside * math.sin(side))
    local lift, free = dodge.rise(delta, from, yaw, pitch, away, isHers)
    shown.away = free < shown.away and free or approach(shown.away, free, math.min(1, delta * 4))
    if isHers and shown.away < free and fades.hide(placeOf(from, yaw, pitch + lift, shown.away)) then shown.away = free end

    -- From above it looks past her: she stands lower in a wider picture, which has more of what is ahead. Her feet stay in it.
    local past, down = math.max(0, math.min(1, lift / 40)), math.rad(pitch + lift)
    local half = math.rad((view.wide + 10 * past) / 2)
    local feet = math.atan(head * math.cos(down), shown.away + head * math.sin(down))
    local lean = math.max(0, math.min(math.rad(13 * past), half - feet - math.rad(5)))
    local beside, pov = view.turnPast(half, shown.free), cameras:GetLuaVirtualCameraPOV()
    pov.yaw, pov.pitch = yaw + beside, pitch + lift - math.deg(lean)
    cameras:SetLuaVirtualCameraFov(math.deg(half) * 2)
    cameras:SetLuaVCFramingTransposerScreenOffset(shown.free, 0.5 - math.tan(lean) / math.tan(half) / 2)
    cameras:SetLuaVirtualCameraDistance(shown.away * math.cos(lean) * math.cos(math.rad(beside)))
    cameras:SetLuaVirtualCameraPosOffset(shown.aside, 0, 0)
end

local settled                                           -- the frame in which the camera has its place already

-- The camera is where it will be in this picture, for signs that follow the world: else it would move after them, and they lag behind.
function eye.settle()
    if settled == Time.frame then return end
    settled = Time.frame
    Camera.main.sceneObject:get(CameraBrain):step()
end

-- The first picture is from behind her. Where she has just got out the view stays until she walks, and from then on it no longer looks up.
local function settleView(delta)
    if not hasBegun then
        hasBegun = true
        if hero.hasLeft(10) then eye.yaw = hero.face end
    end
    if arrives and hero.speed > 0.5 then arrives, eye.aside = false, 0 end
    if looksUp and not arrives then                     -- from so far down it would soon be in the grass
        eye.pitch = math.min(usual, eye.pitch + delta * rises)
        looksUp = eye.pitch < usual
    end
end

-- From the title the camera flies to whom it shows there, unless she is elsewhere.
local function showHer()
    cameras:ResetDefaultBlend(hero.titled and BlendStyle.cut or BlendStyle.easeInOut)
    hero.leaveTitle()
    cameras:LiveVirtualCamera(follow)
end

-- The pier leads to the town, no post hides who stands there, and its lantern burns before the sky.
local function showTitle()
    local drift = math.sin(Time.game * 0.1)
    eye.showFrom(title, { -6.5 + drift * 0.2, 3.4 + 0.15 * math.sin(Time.game * 0.17), -18.5 }, { 0, 20.6 + drift * 0.6, 0 })
end

-- Until she is followed, the title shows the town from the water, wherever she is.
function eye.move(delta, follows)
    followLeap()
    back = back - delta
    if nextView and begun ~= Time.frame then
        comeRound(table.unpack(nextView))
        nextView = nil
    end
    local x, y, z, yaw, pitch, away
    if leader then x, y, z, yaw, pitch, away = leader:lead(delta) end
    if begun == Time.frame then return end
    follows = follows and not eye.isGazing()
    settleView(delta)
    local isHers = not x
    if isHers then x, y, z, yaw, pitch, away = followHer(delta, follows) end
    placeCamera(delta, isHers, x, y, z, yaw, pitch, away)
    if follows then showHer() else showTitle() end
    fades.update(delta, follows and isHers and not flight and not hero.isAway and shown.away * 0.75 or nil, hero.isAway or eye.isElsewhere())
    hero.show(follows and math.max(0, math.min(1, (shown.away - 0.8) / 0.8)) or 1)       -- what is left too near looks through her, not into her head
end

return eye
