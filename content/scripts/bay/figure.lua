-- People out of the game's pools, in clothes that are chosen piece by piece.
--     local mira = figure.make({ skin = "fair", head = "head_fair", hair = "hair-fringe_brown", top = "shirt_teal", legs = "trousers_brown" })
--     mira.transform.position = { 2, 0, 5 }
--     mira:play("Walking", 1.2)
--     mira:wear("hat", "cap_red")                      -- mira:wear("hat") takes it off
--     mira.plate = plates.add(…)                       -- the name over the head, which is only seen with the figure
--     mira:close()
local quality, distance, safely = require "bay.quality", require "bay.distance", require "safely"

local figure = {
    byJobs = false,                                     -- whether worker threads move the bones of new figures, all at the same time: "launch" sets it
}
figure.__index = figure

-- What can be worn, and where the pool puts it.
local slots <const> = {
    head = RoleModelPartType.Head, hair = RoleModelPartType.Hair, hat = RoleModelPartType.HeadAccs,
    face = RoleModelPartType.FaceAccs, back = RoleModelPartType.BackAccs,
    left = RoleModelPartType.WeaponL, right = RoleModelPartType.WeaponR, mount = RoleModelPartType.Mount,
    top = RoleModelPartType.Special1, legs = RoleModelPartType.Special2, over = RoleModelPartType.Special3, seat = RoleModelPartType.Special4,
}
local decent <const> = { top = "shirt_cream", legs = "trousers_cream" } -- for a look without them: below these, bodies have no skin
local levelOfDetail <const> = 1
local pace <const> = Animator.idOf("Pace")              -- the value by which animations know how fast they are
local models <const> = PrefabType.PT_MODEL
local groundSwitch <const> = Sound.idOf("Ground")
local lastNumber = 0                                    -- that "figure.number" has given

-- Makes a body taller or smaller, and broader or slighter; 1 is usual for both. Only the chest gets broader, without the head; a body without bones does
-- as a whole.
local function shape(visual, size, build)
    visual:SetSelfScale(size)
    local chest = visual.transform:find("Hips/Spine")
    if not chest then
        visual.transform.localScale = { size * build, size, size * build }
        return
    end
    chest.localScale = { build, 1, build }
    chest:find("Chest/Head").localScale = { 1 / build, 1, 1 / build }
end

-- A new number for a unit of the world.
function figure.number()
    lastNumber = lastNumber + 1
    return lastNumber
end

-- HasBones: whether scripts have to reach its bones. They always can with the player and with riders; all others may be moved by jobs, which keep the
-- bones to themselves.
function figure.make(look, isPlayer, hasBones)
    local person = setmetatable({
        id = figure.number(),
        look = {},                                      -- what it wears, by slot; also "size", "build" and others that are no slots
        state = "Idle", loops = true, speed = 1,        -- its animation, whether that goes on, and how fast it is
        alpha = 1,
        isSeen = true,                                  -- false while "figure:see" hides it
        byJobs = figure.byJobs and not isPlayer and not hasBones and not look.mount,
        followers = {},                                 -- the functions that "figure:whenReady" has got
        -- "figure:embody" adds "visual", its body, once the pool has brought it, and how far that is:
        --     isComing      nobody has seen this body yet
        --     isWhole       all that it wears has been loaded
        --     isDressed     all that it wears is seen
        --     isReady       it is seen, perhaps still without what it has put on last
    }, figure)
    for _, worn in ipairs { decent, look } do
        for slot, name in pairs(worn) do person.look[slot] = name end
    end
    person.object = SceneObject(isPlayer and "Hero" or "Figure")
    person.transform = person.object.transform
    RD_Utils.UpdateUnitInfo(person.id, person.transform, isPlayer or false, false)
    person:embody()
    return person
end

local function giveBack(visual, handle)
    if visual then visual:Release() end
    if handle then UT_PrefabPoolManager.Instance:DeallocByID(models, handle, false) end
end

-- Gives it a body in the colour of its skin. The former body stays until the new one is seen.
function figure:embody()
    if self.isComing then
        giveBack(self.visual, self.handle)
    else
        self.isComing = true
        self.formerVisual, self.formerHandle = self.visual, self.handle
    end
    self.isWhole, self.isReady, self.isDressed = false, false, false
    self.visual, self.treads = nil, nil
    self.bodyNumber = (self.bodyNumber or 0) + 1        -- answers for a body with another number come too late
    local number = self.bodyNumber
    local body = "human_" .. (self.look.skin or "fair") .. (self.byJobs and "_dots.prefab" or ".prefab")          -- moved by worker threads
    self.handle = UT_PrefabPoolManager.Instance:AllocAsyncToID(models, body, function(id)
        if number == self.bodyNumber then self:arrive(id) end
    end, self.transform, false)
end

-- The pool has brought its body. Id: the number of the body; 0 if there is none.
function figure:arrive(id)
    local visual = id > 0 and UT_ResourceUtils.GetIDRDVisibleUniversal(id)
    if not visual then return end
    self.visual = visual
    visual:SetUuid(self.id)
    visual.m_bSupportInstShadow = not self.isInPanel    -- in the town the shadows of all are drawn together
    visual:LoadController()
    visual:LoadPart(RoleModelPartType.Body, "", levelOfDetail, 0)
    for slot, name in pairs(self.look) do self:ask(slot, name) end
    shape(visual, self.look.size or 1, self.look.build or 1)
    visual:Init()
    if not self.isSeen then visual:Hide() end
    self:expect()
end

-- Calls call(visual) as soon as its body is seen, and again for each new body.
function figure:whenReady(call)
    self.followers[#self.followers + 1] = call
    if self.isReady then safely(call, self.visual) end
end

-- Asks for something to wear. "figure:expect" tells when it is there.
function figure:ask(slot, name)
    if slot == "hair" and self.look.hat then name = name:gsub("fringe", "short"):gsub("knot", "short") end         -- short hair fits below a hat
    if slots[slot] then self.visual:LoadPart(slots[slot], name .. ".prefab", levelOfDetail, 0) end
end

-- Gives back the body that it had before this one.
function figure:dropFormer()
    giveBack(self.formerVisual, self.formerHandle)
    self.formerVisual, self.formerHandle = nil, nil
end

-- Called when all that it wears is seen.
function figure:appear()
    self.isReady, self.isDressed = true, true
    self:tint()
    if not self.isComing then return end
    self.isComing = false
    self:dropFormer()
    for _, call in ipairs(self.followers) do safely(call, self.visual) end
end

-- All new clothes are put on together, once the last of them has been loaded. They are seen some frames later, and the former ones until then.
function figure:expect()
    self.isWhole, self.isDressed = false, false
    local number = self.bodyNumber
    self.visual:RegisterAllAssetsLoadedCallback(function()
        if number ~= self.bodyNumber then return end
        self.isWhole = true
        self.visual:SetParameter_Float(pace, self.speed)                -- neither a new body nor a new mount knows it yet
        self:animate()
    end)
    self.visual:RegisterAllSeenCallback(function() if number == self.bodyNumber then self:appear() end end)
end

-- Puts something on; without a name it takes off what it has there.
function figure:wear(slot, name)
    name = name or decent[slot]
    if self.look[slot] == name then return end
    self.look[slot] = name
    if slot == "skin" then
        self.look.head = self.look.head:gsub("_.*", "_" .. name)        -- the same head in this colour
        return self:embody()
    end
    if not self.visual then return end
    if slot == "hat" and self.look.hair then self:ask("hair", self.look.hair) end
    if name then
        self:ask(slot, name)
    else
        self.visual:_unloadLoadingPart(slots[slot])     -- if it has been loaded and isn't on yet
        self.visual:UnloadPart(slots[slot])
    end
    self:expect()
end

-- Puts on all of another look. Skin comes first: another skin is another body, which gets all the rest as well.
function figure:dress(look)
    self:wear("skin", look.skin)
    for slot in pairs(slots) do
        if slot ~= "head" then self:wear(slot, look[slot]) end          -- the head has changed with the skin
    end
end

function figure:animate()
    if self.visual and self.isWhole then self.visual:PlayAnimationNew(self.state, false, self.loops) end
end

-- Plays an animation until another one is asked for; or a single time, if "once" is true.
function figure:play(state, speed, once)
    if speed and speed ~= self.speed then
        self.speed = speed
        if self.visual then self.visual:SetParameter_Float(pace, speed) end
    end
    if state == self.state and not once then return end
    self.state, self.loops = state, not once
    self:animate()
end

-- Its footsteps sound from now on like those on this ground, which "sounds.ground" gives. When one is heard stands in "people/human.states.json".
function figure:tread(kind)
    if kind == self.treads or not self.visual then return end
    self.treads = kind
    AudioManager.SetSwitch(groundSwitch, kind, self.visual.sceneObject)
end

-- Somebody through whom one sees is made of dots. In a drawn world each dot would get a line round it, so he is seen there as a whole or not at all.
function figure:tint()
    local alpha = self.alpha
    if quality.isDrawn() then alpha = alpha > 0.5 and 1 or 0 end
    self.visual:SetRenderColor(1, 1, 1, alpha)
end

function figure:fade(alpha)
    if alpha == self.alpha then return end
    self.alpha = alpha
    if self.isReady then self:tint() end
end

-- ---- who gives way to the camera ----

-- A lens is the place of the camera.

local faceHeight <const> = 1.5                          -- metres from the ground, of somebody of size 1
local headTop <const> = 1.75                            -- metres as well
local halfWidthOfBody <const> = 0.3                     -- metres
-- Whoever is too near to the camera fills the picture, and vanishes:
local fillsWithin <const> = 2                           -- metres from the camera
local fillsBefore <const> = 0.5                         -- also farther off, within this part of the way from the camera to her
local longestWayToHer <const> = 5.2                     -- metres of that way that count: when the camera is farther off, no more people vanish
-- But somebody who is hardly nearer to the camera than she stays:
local asNearAsShe <const> = 0.3                         -- metres by which he may be nearer
local alwaysFillsWithin <const> = 1.3                   -- metres from the camera within which he vanishes all the same
-- Whoever hides her vanishes, too:
local besideSight <const> = 0.4                         -- metres to each side of the line of sight within which he hides her
local besideMount <const> = 0.8                         -- metres as well, for somebody who rides: his mount reaches farther
local longestSight <const> = 12                         -- metres from the camera to her: from farther off nobody vanishes
-- Whoever was in the way of the camera is seen again only so much later, and so much farther beside it: else he would flicker.
local secondsUntilBack <const> = 0.2
local metresUntilBack <const> = 0.08
local alphaASecond <const> = 15                         -- how fast he fades and comes back
local coarseStep <const> = 0.4                          -- of alpha in a frame: whoever would fade by more comes or goes at once
local yielding = {}                                     -- the keys are all figures for which "giveWay" has been called, until they are closed

-- Whom the player is to see: the places of her own figure, and perhaps of whoever speaks with her. Neither gives way. Her place says "isAway" while another
-- figure plays her part: then nobody can hide her.
-- In a moment, such as a talk, the camera looks from a place that was chosen for it. Then there are also
--     viewpoint    that place: nobody else is seen who is nearer to it than those two, or stands between them
--     beside       the place of somebody who belongs to the second one, and doesn't give way either
--     alone        metres behind the nearer of the two within which nobody else is seen either; nil if others may be
local shown = {}
function figure.keepSeen(first, second, viewpoint, beside, alone)
    shown = { first, second, viewpoint = viewpoint, beside = beside, alone = alone }
end

-- To be called in each frame. Place: of whoever speaks with her, or nil. He is to be seen, too, when the camera is behind her again and he still speaks.
function figure.keepSpeakerSeen(place)
    if not shown.viewpoint then shown[2] = place end    -- a moment has chosen already who is to be seen
end

-- Whether somebody stands on the line from one place to another. Margin: metres by which the line is broader than usual, to each side.
function figure.isBetween(somebody, from, to, margin)
    local wayX, wayZ = to.x - from.x, to.z - from.z
    local x, z = somebody.x - from.x, somebody.z - from.z
    local lengthSquared = wayX * wayX + wayZ * wayZ
    local along = x * wayX + z * wayZ                   -- how far on the way he stands: from 0 at its start to lengthSquared at its end
    local aside = x * wayZ - z * wayX                   -- metres beside the line, times its length
    local halfWidth = (somebody.rides and besideMount or besideSight) + (margin or 0)
    return along > 0 and along < lengthSquared and aside * aside < halfWidth * halfWidth * lengthSquared
end

-- Whether somebody stands right between two who talk, or in the triangle between them and the camera: their words would seem to be his.
local function isAmong(somebody, lens, first, second)
    if figure.isBetween(somebody, first, second) then return true end
    -- Whoever is in the triangle is on the same side of all its edges.
    local function isLeftOf(from, to) return (to.x - from.x) * (somebody.z - from.z) - (to.z - from.z) * (somebody.x - from.x) > 0 end
    local isLeft = isLeftOf(lens, first)
    return isLeftOf(first, second) == isLeft and isLeftOf(second, lens) == isLeft
end

-- Whether somebody hides one of those whom the player is to see from the camera, and isn't one of them. Margin: as in figure.isBetween.
function figure.hidesShown(somebody, lens, margin)
    if somebody == shown[1] or somebody == shown[2] then return false end
    lens = shown.viewpoint or lens
    for _, other in ipairs(shown) do
        local isOnLevel = math.abs(somebody.y - other.y) < 1.5          -- not on another storey
        if isOnLevel and not other.isAway and figure.isBetween(somebody, lens, other, margin)
            and distance.isWithin(other, lens, longestSight) then return true end
    end
    return false
end

-- Whether somebody stands between the camera and a point that is so many metres over a place: words there would lie on him.
-- HalfWidth: of the words, in metres.
function figure.covers(somebody, place, lens, metresUp, halfWidth)
    local wayX, wayZ = place.x - lens.x, place.z - lens.z
    local x, z = somebody.x - lens.x, somebody.z - lens.z
    local lengthSquared, along = wayX * wayX + wayZ * wayZ, x * wayX + z * wayZ          -- as in figure.isBetween
    if along <= 0 or along >= lengthSquared then return false end
    local aside = x * wayZ - z * wayX                   -- as there, too
    if aside ^ 2 > (halfWidth or halfWidthOfBody) ^ 2 * lengthSquared then return false end
    local sightHeight = lens.y + (place.y + metresUp - lens.y) * along / lengthSquared  -- of the line of sight, where he stands
    return sightHeight > somebody.y and sightHeight < somebody.y + headTop * (somebody.size or 1)
end

-- Whether her own figure stands between the camera and such a point, as in figure.covers. In a moment that doesn't count.
function figure.isBehindHer(place, lens, metresUp, halfWidth)
    local her = shown[1]
    return her ~= nil and her ~= place and not shown.viewpoint and figure.covers(her, place, lens, metresUp, halfWidth)
end

-- Which way the camera looks over the ground, as x and z of a metre; and how many metres the picture shows to each side at the end of that metre.
function figure.view()
    local forward = Camera.main.transform.forward
    local halfWidth = math.tan(math.rad(Camera.main.fieldOfView / 2)) * Screen.width / Screen.height       -- of the picture, a metre before the camera
    local overGround = math.max(0.01, math.sqrt(forward.x ^ 2 + forward.z ^ 2))          -- its length seen from above, at most 1
    return forward.x / overGround, forward.z / overGround, halfWidth / overGround
end

-- Within how many metres of the camera somebody can be in its way, squared. Whoever is farther, and not faded, needn't be asked to give way.
function figure.inWayWithinSquared(lens)
    local mostSquared = fillsWithin * fillsWithin
    for _, other in ipairs(shown) do
        local awaySquared = (other.x - lens.x) ^ 2 + (other.z - lens.z) ^ 2
        local sightSquared = math.min(awaySquared, longestSight * longestSight)
        mostSquared = math.max(mostSquared, sightSquared + besideSight * besideSight)  -- of a place beside the far end of the line of sight
    end
    if not shown.viewpoint then return mostSquared end
    return (math.sqrt(mostSquared) + (shown.alone or 0) + distance.between(shown.viewpoint, lens)) ^ 2
end

-- Metres that the player keeps from the middle of this figure: whoever rides or sits turns to her, with all that reaches out before him.
-- Nil for those who stand: from them she keeps as far as usual.
function figure:room() return (self.look.mount or self.look.seat) and 0.95 or nil end

-- Metres up to its face.
function figure:faceHeight() return faceHeight * (self.look.size or 1) end

-- Whether somebody disturbs a moment that is seen from a viewpoint: he is nearer to it than those who are looked at, or stands among them. Second: nil if
-- only one is looked at. Margin: metres by which he has to be farther off.
function figure.disturbs(somebody, viewpoint, first, second, margin)
    if math.abs(first.y - somebody.y) >= 1.6 then return false end      -- he is on another storey
    local away = distance.between(first, viewpoint)
    if second then away = math.min(away, distance.between(second, viewpoint)) end
    return distance.isWithin(somebody, viewpoint, away + margin) or (second ~= nil and isAmong(somebody, viewpoint, first, second))
end

-- Metres from the camera within which somebody fills the picture.
local function nearestAllowed(lens)
    local first = shown[1]
    if not first or first.isAway then return fillsWithin end
    local away = distance.between(first, lens)
    local nearest = math.max(fillsWithin, math.min(longestWayToHer, away) * fillsBefore)
    local justBeforeHer = math.max(alwaysFillsWithin, away - asNearAsShe)
    return math.min(nearest, justBeforeHer)
end

-- Whether somebody fills the picture, or stands among those who are looked at in a moment. Margin: metres by which he has to be farther off.
local function isTooClose(place, lens, margin)
    local viewpoint = shown.viewpoint
    local nearest = (viewpoint and fillsWithin or nearestAllowed(lens)) + margin
    local isOnLevel = math.abs(lens.y - 1 - place.y) < 1.6              -- with feet about a metre below the camera
    if isOnLevel and distance.isWithin(place, lens, nearest) then return true end
    return viewpoint ~= nil and figure.disturbs(place, viewpoint, shown[1], shown[2], margin + (shown.alone or 0))
end

-- A name isn't seen without its figure, or where it would lie on somebody else: on her, or on others in a crowd, which "bay.crowd" notes as "isCovered".
-- Words that are spoken may lie there.
local function updatePlate(self, place, lens)
    local plate = self.plate
    if not plate then return end
    local isHidden = not self:isVisible()
    if not isHidden and plate.speech <= 0 then isHidden = place.isCovered or figure.isBehindHer(place, lens, self:faceHeight()) end
    plate:hide(isHidden)
end

-- Notes whether it is in the way of the camera. "isInWay": it fills the picture, or hides somebody whom the player is to see.
-- "secondsFree": since it was in the way last; nil if it wasn't yet.
local function noteInWay(self, delta, place, lens, fadesForHer)
    local isLookedAt = place == shown[1] or place == shown[2] or place == shown.beside
    if shown.viewpoint and isLookedAt then              -- the camera may pass right by him on its way to the viewpoint
        self.isInWay = false
        self.secondsFree = nil
        return
    end
    local wasInWay = self.secondsFree and self.secondsFree < secondsUntilBack            -- in the last frame, or shortly before
    local margin = wasInWay and metresUntilBack or 0
    self.isInWay = isTooClose(place, lens, margin) or (fadesForHer and figure.hidesShown(place, lens, margin))
    self.secondsFree = self.isInWay and 0 or (self.secondsFree or secondsUntilBack) + delta
end

-- Which alpha it is to have. Nobody stays half seen: he would be a ghost of dots, and still cover whoever is behind him.
local function findAlpha(self) return self.secondsFree and self.secondsFree < secondsUntilBack and 0 or 1 end

-- To be called in each frame in which it may be in the way of the camera. It vanishes when it fills the picture, or hides somebody whom the player is to
-- see. Place: where it stands. FadesForHer: false if it vanishes only when it fills the picture.
function figure:giveWay(delta, place, lens, fadesForHer)
    yielding[self] = true
    self.place, self.fadesForHer = place, fadesForHer
    noteInWay(self, delta, place, lens, fadesForHer)
    local wanted = findAlpha(self)
    if self.alpha ~= wanted then
        local step = delta * alphaASecond
        if step > coarseStep then step = 1 end
        self:fade(math.max(self.alpha - step, math.min(self.alpha + step, wanted)))
    end
    updatePlate(self, place, lens)
end

-- To be called when the camera is suddenly elsewhere: all who are in its way there vanish at once, and don't fade before it.
function figure.allGiveWay(lens)
    for person in pairs(yielding) do
        if person.isReady then person:giveWay(1, person.place, lens, person.fadesForHer or shown.viewpoint ~= nil) end
    end
end

-- Whether the player sees it: outlines, plates, hints and the pointer mean nobody else.
function figure:isVisible() return self.isReady and self.isSeen and self.alpha > 0.5 end

-- Tilts its mount by so many degrees, as on a way down. The legs of the mount stay upright, and the rider leans half as much.
-- False while there is no rider on a mount yet.
function figure:lean(degrees)
    local seat = self.isReady and self.visual.transform.parent
    local trunk = seat and seat.parent                  -- of the mount
    if not trunk then return false end
    trunk.localEulerAngles, seat.localEulerAngles = { degrees, 0, 0 }, { -degrees / 2, 0, 0 }
    trunk:find "Front".localEulerAngles, trunk:find "Back".localEulerAngles = { -degrees, 0, 0 }, { -degrees, 0, 0 }
    return true
end

-- The transform of its right hand; nil until its body is seen.
function figure:grip() return self.isReady and self.visual.transform:find "Hips/Spine/Chest/Arm R/Forearm R/Hand R/DGripR" or nil end

-- Shows it from now on, or hides it.
function figure:see(isSeen)
    if isSeen == self.isSeen then return end
    self.isSeen = isSeen
    if self.visual then
        if isSeen then self.visual:Show() else self.visual:Hide() end
    end
end

-- Gives its body back. What is left can't be seen, and waits to be closed.
function figure:disembody()
    giveBack(self.visual, self.handle)
    self:dropFormer()
    self.visual, self.handle = nil, nil
    self.isComing, self.isWhole, self.isReady = false, false, false
    self.bodyNumber = 0
end

function figure:close()
    yielding[self] = nil
    self:disembody()
    RD_Utils.RemoveUnitInfo(self.id)
    self.object:destroy()
end

return figure
