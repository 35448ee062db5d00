-- The camera: behind her, as the player turns it, unless a moment of "bay.moments" leads it; and drifting before the town while the title is shown.
-- Whoever leads the camera says in each frame what is looked at, from which side and from how far; this file puts it there, as what stands round her allows:
--     bay.height       something hides her: the camera rises
--     bay.dodge        her back is to a wall: the camera comes round
--     bay.passage      she finds her way through a passage: the camera follows
--     bay.walls        a wall runs beside her: the camera steps aside
--     bay.rest         she rests: the camera looks for a better view
--     bay.company      people are round her: the camera comes nearer, and doesn't mix them up
-- "bay.fades" fades what is still in the way, and "bay.sightline" people.
local hero, view, sightline, fades = require "bay.hero", require "bay.view", require "bay.sightline", require "bay.fades"
local height, dodge, passage = require "bay.height", require "bay.dodge", require "bay.passage"
local walls, rest, company = require "bay.walls", require "bay.rest", require "bay.company"
local bearing = require "bay.bearing"
local lensAt <const> = view.lensAt
local headHeight <const> = view.headHeight
local enoughRoom <const> = view.enoughRoom

-- Other files only read these fields. To change them they call "eye.turnTo", "eye.hold", "eye.lookPast" or "eye.showAt".
local eye = {
    yaw = -6, pitch = 4,                                -- degrees, as the player wants it
    away = 5.2,                                         -- metres from her
    aside = 0,                                          -- metres to the right of her that the camera looks past her
    seenAt = 0.5,                                       -- where she is seen beside open windows, from 0 on the left of the picture to 1
    untouched = 0,                                      -- seconds since the player has turned the view
    turned = 0,                                         -- degrees of the last turns by the player, below 0 to the left
    turnedInAll = 0,                                    -- degrees of all turns by the player, to either side
    looksOn = false,                                    -- a moment leads the camera, or "eye.hold" does: she only looks on
    light = nil,                                        -- the place of a lantern that belongs in the picture of this moment
    shown = { away = 5.2, aside = 0, seenAt = 0.5 },        -- what is looked at in this frame, and from where: x, y, z, yaw and pitch, too
}
local shown <const> = eye.shown
local followingCamera <const> = 1                       -- the cameras by their numbers, as "town.scene" has them
local titleCamera <const> = 3
local cameras
local leader                                            -- the moment that leads the camera, if there is one
local frameOfLead                                       -- the frame in which "leader" was set last
local nextPicture, secondsToIt                          -- the picture to which the camera goes in the frame after "frameOfLead", and in how many seconds
local secondsUntilHers = 0                              -- until the camera is behind her again, after a moment
local flight                                            -- the picture from which the camera is on its way to another; nil when it is there
local titlePlace                                        -- "hero.titlePlace" of the last frame
local arrives = false                                   -- she has just got out somewhere, and hasn't walked yet
local looksUp = false                                   -- the camera looks up since she got out there
local usualPitch <const> = eye.pitch
local degreesDownASecond <const> = 10                   -- at which the camera stops looking up, once she walks

function eye.init()
    cameras = Camera.main.sceneObject:get(CA_MainCamera).m_VirtualCameraNode
    cameras:SetLuaVirtualCameraFollow(hero.transform)
    sightline.keepSeen(hero)
end

-- ---- the player's hand ----

local wayAhead                                          -- a function that tells where she goes without the player: see "eye.trail"
local secondsAlone = 0                                  -- for which she has walked without the player, and nobody has turned the view
local heldRight, heldAhead = 0, 0                       -- the direction that the player holds on keys or stick, from -1 to 1
local turnedMeanwhile = 0                               -- degrees that the view has come round by itself since the player holds that direction

-- By the player: right and up in degrees, wheel in notches that bring the camera nearer.
function eye.turn(right, up, wheel)
    if up ~= 0 then looksUp = false end
    if right ~= 0 or up ~= 0 then
        secondsAlone, eye.untouched = 0, 0
        hero.watch(nil)
    end
    eye.turned = eye.turned * 0.9 + right               -- the last few together: a hand that comes to rest trembles
    eye.turnedInAll = eye.turnedInAll + math.abs(right)
    eye.yaw = eye.yaw + right
    eye.pitch = math.max(-15, math.min(70, eye.pitch - up))
    eye.away = math.max(2.4, math.min(11, eye.away * 0.88 ^ wheel))
end

-- Whether the player is turning the view, or has just done so.
function eye.isTurned() return eye.untouched < 0.3 end

-- By a finger, which has moved so many pixels: a thumb has only half of the picture, and turns right round in two strokes.
function eye.drag(by) eye.turn(by.x / Screen.width * (LC_OnHookHelper.IsMobile() and 320 or 200), by.y / Screen.width * 200, 0) end

-- While she finds her way alone the view comes round behind her, calmly, and not against a player who turns it.
-- Ahead: a function that tells where she will be after so many metres; nothing while the player leads her.
function eye.trail(delta, ahead)
    secondsAlone = ahead and secondsAlone + delta or 0
    wayAhead = ahead
    if secondsAlone == 0 or passage.isFollowing() then return end
    local most = 70 * math.max(0, math.min(1, secondsAlone - 0.5))       -- degrees a second: none at first
    eye.yaw = eye.yaw + math.max(-most, math.min(most, bearing(eye.yaw, hero.face) * 1.5)) * delta
end

-- The yaw that counts as straight ahead for keys and stick. While the player holds one direction it stays the same, though the view comes round by itself.
function eye.yawOfWay(right, ahead)
    local isOther = math.abs(right - heldRight) + math.abs(ahead - heldAhead) > 0.3
    if isOther then
        heldRight, heldAhead = right, ahead
        turnedMeanwhile = 0
    end
    return eye.yaw - turnedMeanwhile
end

-- She has come to where something is to be looked for: the camera comes round until that place is seen beside her.
function eye.search(place) rest.search(eye, place) end

-- Turns the view when she begins, gets out somewhere or has spoken with a partner, so that nobody else is taken for her.
function eye.turnFree(partner) eye.yaw = company.freeSide(eye, arrives, partner) end

-- She gets out somewhere. IsView: until she walks, the camera looks past her shoulder at what is there.
function eye.arrive(pitch, isView)
    eye.yaw, eye.pitch = hero.face, pitch
    eye.aside = isView and 0.9 or 0
    arrives = true
    looksUp = pitch < usualPitch
    eye.turnFree()
end

-- ---- what others want ----

-- As if the player had turned the view there. What isn't given stays.
function eye.turnTo(yaw, pitch, away) eye.yaw, eye.pitch, eye.away = yaw or eye.yaw, pitch or eye.pitch, away or eye.away end

-- Past her shoulder, so many metres beside it; 0: from behind her.
function eye.lookPast(metres) eye.aside = metres end

-- While windows cover a part of the picture, she is seen beside them: at a place from 0 on the left to 1.
function eye.showAt(place) eye.seenAt = place end

-- She listens to somebody, or only looks on: signs and hints give way, and so does whoever covers her.
function eye.lookOn(looksOn) eye.looksOn = looksOn end

-- Another view than the player's, at once and until it is let go. She only looks on meanwhile.
--     eye.hold { yaw = 200, pitch = 5, away = 3.5, aside = -0.3 }
local playersView
function eye.hold(wanted)
    playersView = { yaw = eye.yaw, pitch = eye.pitch, away = eye.away }
    eye.turnTo(wanted.yaw, wanted.pitch, wanted.away)
    eye.lookPast(wanted.aside or 0)
    eye.cut()
    eye.lookOn(true)
end

function eye.letGo()
    eye.turnTo(playersView.yaw, playersView.pitch, playersView.away)
    eye.lookPast(0)
    eye.cut()
    eye.lookOn(false)
end

-- ---- from one picture to the next ----

-- A picture is what is looked at, and from where: its x, y, z, yaw, pitch and away.
local roundLens <const> = Probe.sphere(0.5)
local solid <const> = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND | UT_Layer.MASK_DEFAULT | UT_Layer.MASK_OBSTRUCT
local radiusOfPost <const> = 0.2                        -- metres: what is no wider hides nobody
local widestTurn <const> = 130                          -- degrees
local nearestToTwo <const> = 0.8                        -- part of the distance from which two who talk are seen: from nearer one of them isn't

-- What the camera looks at from now on: her, wherever she goes, or a point that stays.
local function lookAtHer()
    cameras:SetLuaVirtualCameraOffset(0, headHeight, 0)
    cameras:SetLuaVirtualCameraFollow(hero.transform)
end

local function lookAt(x, y, z)
    cameras:SetLuaVirtualCameraOffset(0, 0, 0)
    cameras:SetLuaVirtualCameraFollowDefine(Vector3(x, y, z))
end

-- A part of the way from one picture to another: x, y, z, yaw and pitch.
local function partWay(from, part, x, y, z, yaw, pitch)
    return from.x + (x - from.x) * part, from.y + (y - from.y) * part, from.z + (z - from.z) * part,
        from.yaw + bearing(from.yaw, yaw) * part, from.pitch + (pitch - from.pitch) * part
end

-- Whether anything is round the lens, or more than a post stands between it and somebody's chest. Target: his head.
local function isBlocked(target, yaw, pitch, away)
    local lens = lensAt(target, yaw, pitch, away)
    if #Physics.overlap(roundLens, lens, solid, false, 1) > 0 then return true end
    local chest = target - Vector3(0, 0.5, 0)
    local way = lens - chest
    local side = view.right(yaw) * radiusOfPost
    return Physics.hit(Ray(chest + side, way), way:length(), solid) ~= nil and Physics.hit(Ray(chest - side, way), way:length(), solid) ~= nil
end

-- Whether the camera can come round to a picture: with room all the way, and not past what would hide all for a moment.
local function canComeRound(picture)
    if math.abs(bearing(shown.yaw, picture.yaw)) >= widestTurn then return false end
    for part = 1 / 32, 31 / 32, 1 / 32 do               -- in such steps it misses no board
        local x, y, z, yaw, pitch = partWay(shown, part, picture.x, picture.y, picture.z, picture.yaw, picture.pitch)
        local target, away = Vector3(x, y, z), shown.away + (picture.away - shown.away) * part
        local least = enoughRoom                        -- metres that the camera has to be away
        if leader and leader.partner then least = math.max(enoughRoom, away * nearestToTwo) end
        if view.roomBehind(target, yaw, pitch, least) <= least - 0.1 or isBlocked(target, yaw, pitch, away) then return false end
    end
    return true
end

-- Begins the way to another picture. The camera comes round whoever is seen: on a straight line it would fly through her.
-- Where it can't come round, it is there at once.
local function goTo(seconds, picture)
    flight = nil
    if seconds > 0 and canComeRound(picture) then
        flight = { x = shown.x, y = shown.y, z = shown.z, yaw = shown.yaw, pitch = shown.pitch, since = 0, seconds = seconds }
        return
    end
    cameras:TransitionLuaVirtualCamera(0)
    fades.cut()
    shown.away = picture.away
    if not leader then return lookAtHer() end
    lookAt(picture.x, picture.y, picture.z)
end

-- Goes on with "flight" to a picture, and gives the x, y, z, yaw and pitch of this frame.
local function fly(delta, isHers, x, y, z, yaw, pitch)
    flight.since = flight.since + delta
    local part = math.min(1, flight.since / flight.seconds)
    local smoothPart = part * part * (3 - 2 * part)     -- slow at both ends
    x, y, z, yaw, pitch = partWay(flight, smoothPart, x, y, z, yaw, pitch)
    if part == 1 then flight = nil end
    if flight or not isHers then lookAt(x, y, z) else lookAtHer() end
    return x, y, z, yaw, pitch
end

-- ---- who leads ----

-- Whether the picture is that of the camera which follows her, also while a talk leads that: then a moment may begin.
function eye.isFollowing() return not eye.isGazing() and cameras:GetWhichIsLive() == CA_VirtualCameraNode.enumVirtualCamera.VC_LUA end

-- A moment leads the camera from now on; with nil, nobody but the player does. In each frame moment:lead(delta) gives x, y, z, yaw, pitch and away, or
-- nothing while the camera stays behind her. Picture: the first one, to which the camera comes round in so many seconds; without one, it stays behind her.
-- The point x, y, z stays that of the first picture.
-- The camera leaves only in the next frame: names and hints of this frame are still about what was seen before.
function eye.lead(moment, seconds, picture)
    fades.restore()
    leader = moment
    eye.looksOn = moment ~= nil
    frameOfLead = Time.frame
    nextPicture, secondsToIt = picture, seconds
    eye.light = moment and moment.light
    hero.talkWith(moment and moment.partner)
    if not picture then lookAtHer() end
end

-- The player leads the camera again: it comes back to her in so many seconds.
function eye.comeBack(seconds)
    sightline.keepSeen(hero)
    if hero.partner and hero.speed <= 0.5 then eye.turnFree(hero.partner) end
    secondsUntilHers = seconds
    eye.lead(nil, seconds, { x = hero.x, y = hero.y + headHeight, z = hero.z, yaw = eye.yaw, pitch = eye.pitch, away = eye.away })
end

-- Whether the camera is behind her, and neither led by a moment nor on its way back from one.
function eye.isHers() return not leader and secondsUntilHers <= 0 end

-- Whether a moment keeps the player from making her walk.
function eye.isHeld() return leader ~= nil and leader:isHeld() end

-- Whether the camera looks at something of which she is no part; and whether at the whole town.
function eye.isElsewhere() return leader ~= nil and leader.isFar end
function eye.isGazing() return leader ~= nil and leader.isTown end

-- The player wants a moment to end: it does at once, or as soon as a light has been seen. Gives whether there was one to end.
function eye.goOn() return leader ~= nil and leader:goOn() end

-- ---- each frame ----

-- Shows the picture of another camera, by its number, from a place.
function eye.showFrom(number, position, angles)
    local camera = cameras:GetVirtualCameraGo(number).transform
    camera.position, camera.eulerAngles = position, angles
    cameras:LiveVirtualCamera(number)
end

local lastX, lastZ                                      -- where she was in the frame before
local usualDamping                                      -- the camera's own damping, kept here while it follows a leap without any

-- When she is all at once elsewhere, the camera is there, too: it doesn't fly after her through the hills.
local function followLeap()
    local isLeap = lastX ~= nil and math.max(math.abs(hero.x - lastX), math.abs(hero.z - lastZ)) > 5
    lastX, lastZ = hero.x, hero.z
    if isLeap and leader then leader:leave()
    elseif isLeap and flight then eye.comeBack(0) end
    local body = cameras:GetLuaVirtualCameraBody()
    if isLeap and not usualDamping then
        usualDamping = body.damping
        body.damping = Vector3(0, 0, 0)
    elseif usualDamping and not isLeap then
        body.damping = usualDamping
        usualDamping = nil
    end
end

-- The camera is at once where the player wants it, without a way there. If it is still on its way back from a moment, that way ends.
function eye.cut()
    lastX = math.huge                                   -- "followLeap" takes this for a leap: no damping, and a moment ends
    if not leader then
        flight, nextPicture, secondsUntilHers = nil, nil, 0
        lookAtHer()
    end
    shown.away, shown.aside = eye.away, eye.aside
    height.cut()
    fades.cut()
end

-- Gives x, y, z, yaw, pitch and away for a camera behind her: as the player wants it, and as there is room. Follows: the game is played, not the title.
local function followHer(delta, follows)
    if follows then
        local isLed = secondsAlone == 0 and hero.speed > 0.5             -- the player makes her walk, or turns the view while she finds her way alone
        local turn, isCut = dodge.swing(delta, eye, isLed, wayAhead)
        if isCut then eye.cut() end
        eye.yaw = eye.yaw + turn
        if hero.speed > 0.5 then turnedMeanwhile = turnedMeanwhile + turn end
    end
    local pitch, away = company.closeUp(delta, eye)
    away = passage.closeUp(delta, away)
    if follows then pitch, away = rest.settle(delta, eye, pitch, away, not flight) end
    return hero.x, hero.y + headHeight, hero.z, eye.yaw, pitch, away
end

local function approach(value, wanted, part)
    value = value + (wanted - value) * part
    return math.abs(wanted - value) < 0.001 and wanted or value
end

local nextPlace = eye.seenAt                            -- glides to where she is to be seen beside windows; the picture glides after it

-- Brings her beside the windows, so that the picture begins to move as softly as it comes to rest. However long a frame is, only a part of the way counts
-- in it: else the picture would leap.
local function makeRoom(delta, wanted)
    local part = math.min(0.3, delta * 6)
    nextPlace = approach(nextPlace, wanted, part)
    shown.seenAt = approach(shown.seenAt, nextPlace, part)
end

local risenFully <const> = 40                           -- degrees from which on the camera looks past her as far as it may
local degreesWider <const> = 10                         -- by which the picture is wider then
local mostDegreesPast <const> = 13                      -- from her head up to the middle of the picture

-- From above the camera looks past her: she stands lower in a wider picture, which has more of what is ahead. Her feet stay in it.
-- Risen: degrees, as "height.rise" gives them.
local function setCamera(yaw, pitch, risen)
    local part = math.max(0, math.min(1, risen / risenFully))         -- how much the camera looks past her, from 0 to 1
    local down = math.rad(pitch + risen)
    local halfPicture = math.rad((view.fieldOfView + degreesWider * part) / 2)     -- radians from the middle of the picture to its upper edge
    local toFeet = math.atan(headHeight * math.cos(down), shown.away + headHeight * math.sin(down))      -- radians from her head to her feet
    local mostPast = halfPicture - toFeet - math.rad(5) -- with her head so far below the middle, her feet are 5 degrees inside the picture
    local past = math.max(0, math.min(math.rad(mostDegreesPast * part), mostPast))          -- radians from her head up to the middle of the picture
    local headInPicture = 0.5 - math.tan(past) / math.tan(halfPicture) / 2      -- from 0 at its lower edge to 1 at the upper one
    local beside = view.turnPast(halfPicture, shown.seenAt)          -- degrees that the camera looks beside her, for the sake of windows
    local pov = cameras:GetLuaVirtualCameraPOV()
    pov.yaw, pov.pitch = yaw + beside, pitch + risen - math.deg(past)
    cameras:SetLuaVirtualCameraFov(math.deg(halfPicture) * 2)
    cameras:SetLuaVCFramingTransposerScreenOffset(shown.seenAt, headInPicture)
    cameras:SetLuaVirtualCameraDistance(shown.away * math.cos(past) * math.cos(math.rad(beside)))       -- counted straight ahead
    cameras:SetLuaVirtualCameraPosOffset(shown.aside, 0, 0)
end

-- Shows a point from a direction, from as far away as there is room. The camera comes nearer at once, or it would be in a wall for a moment. It goes
-- farther away slowly; but at once where something would hide her on the way.
local function placeCamera(delta, isHers, x, y, z, yaw, pitch, away)
    if flight then x, y, z, yaw, pitch = fly(delta, isHers, x, y, z, yaw, pitch) end
    shown.x, shown.y, shown.z, shown.yaw, shown.pitch = x, y, z, yaw, pitch
    local aside
    yaw, aside = walls.shun(delta, Vector3(x, y, z), yaw, pitch, away, isHers and eye.aside or nil)      -- nil: in a moment no wall counts
    shown.aside = approach(shown.aside, aside, math.min(1, delta * 8))
    makeRoom(delta, isHers and eye.seenAt or 0.5)
    local angle = math.rad(yaw)
    local target = Vector3(x + shown.aside * math.cos(angle), y, z - shown.aside * math.sin(angle))
    local risen, room = height.rise(delta, target, yaw, pitch, away, isHers)
    if room < shown.away then shown.away = room
    else
        shown.away = approach(shown.away, room, math.min(1, delta * 4))
        local isOnWay = isHers and shown.away < room
        if isOnWay and fades.isHiddenFrom(lensAt(target, yaw, pitch + risen, shown.away)) then shown.away = room end
    end
    setCamera(yaw, pitch, risen)
end

local settledFrame                                      -- the last frame in which "eye.settle" was called

-- Moves the camera to its place of this frame before signs that follow the world are placed: else they would lag behind.
function eye.settle()
    if settledFrame == Time.frame then return end
    settledFrame = Time.frame
    Camera.main.sceneObject:get(CameraBrain):step()
end

-- The town puts her where she was last time, perhaps long after the title is shown. The first picture there is from behind her, but near "hero.start" it
-- shows the town, whichever way she looks.
-- Where she has just got out the view stays until she walks, and from then on it no longer looks up.
local function settleView(delta)
    if hero.titlePlace ~= titlePlace then
        titlePlace = hero.titlePlace
        if titlePlace and hero.hasLeft(10) then eye.yaw = hero.face end
    end
    if arrives and hero.speed > 0.5 then
        arrives = false
        eye.aside = 0
    end
    if looksUp and not arrives then                     -- a camera that goes on looking up would soon be in the grass
        eye.pitch = math.min(usualPitch, eye.pitch + delta * degreesDownASecond)
        looksUp = eye.pitch < usualPitch
    end
end

-- From the title the camera flies to the figure that is seen there, or cuts to her when she really is elsewhere: "hero.titlePlace".
local function showHer()
    if hero.titlePlace then fades.cut() end
    cameras:ResetDefaultBlend(hero.titlePlace and BlendStyle.cut or BlendStyle.easeInOut)
    hero.leaveTitle()
    cameras:LiveVirtualCamera(followingCamera)
end

-- The pier leads to the town, no post hides who stands there, and its lantern burns before the sky.
local function showTitle()
    local drift = math.sin(Time.game * 0.1)
    eye.showFrom(titleCamera, { -6.5 + drift * 0.2, 3.4 + 0.15 * math.sin(Time.game * 0.17), -18.5 }, { 0, 20.6 + drift * 0.6, 0 })
end

-- Each frame. Follows: the camera is behind her or led by a moment; else the title shows the town from the water, wherever she is.
function eye.move(delta, follows)
    followLeap()
    eye.untouched = eye.untouched + delta
    secondsUntilHers = secondsUntilHers - delta
    if nextPicture and frameOfLead ~= Time.frame then
        goTo(secondsToIt, nextPicture)
        nextPicture = nil
    end
    local x, y, z, yaw, pitch, away
    if leader then x, y, z, yaw, pitch, away = leader:lead(delta) end
    if frameOfLead == Time.frame then return end        -- a moment has just begun or ended: the camera leaves in the next frame
    follows = follows and not eye.isGazing()
    settleView(delta)
    local isHers = not x
    if isHers then x, y, z, yaw, pitch, away = followHer(delta, follows) end
    placeCamera(delta, isHers, x, y, z, yaw, pitch, away)
    if follows then showHer() else showTitle() end
    local isBehindHer = follows and isHers and not flight and not hero.isAway
    local keptFree = isBehindHer and shown.away * view.keptFree or nil   -- metres before the camera
    fades.update(delta, keptFree, hero.isAway or eye.isElsewhere())
    -- A camera nearer than 1.6 metres looks through her, not into her head: from 0.8 metres she isn't seen at all.
    hero.show(follows and math.max(0, math.min(1, (shown.away - 0.8) / 0.8)) or 1)
end

return eye
