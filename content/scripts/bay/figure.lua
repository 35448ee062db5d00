-- People out of the game's pools, in clothes that are chosen piece by piece.
--     local mira = figure.make({ skin = "fair", head = "head_fair", hair = "hair-fringe_brown", top = "shirt_teal", legs = "trousers_brown" })
--     mira.transform.position = { 2, 0, 5 }
--     mira:play("Walking", 1.2)
--     mira:wear("hat", "cap_red")                      -- or nil
--     mira.plate = plates.add(…)                       -- his name, which is only seen with him
--     mira:close()
local quality, distance, safely = require "bay.quality", require "bay.distance", require "safely"

local figure = {
    thin = 0.4,                                         -- alpha of whoever only hides her: nobody vanishes where the player looks
    byJobs = false,                                     -- whether new figures are moved by jobs, all at the same time; the game says so
}
figure.__index = figure

-- What can be worn, and where the pool puts it.
local slots <const> = {
    head = RoleModelPartType.Head, hair = RoleModelPartType.Hair, hat = RoleModelPartType.HeadAccs,
    face = RoleModelPartType.FaceAccs, back = RoleModelPartType.BackAccs,
    left = RoleModelPartType.WeaponL, right = RoleModelPartType.WeaponR, mount = RoleModelPartType.Mount,
    top = RoleModelPartType.Special1, legs = RoleModelPartType.Special2, over = RoleModelPartType.Special3, seat = RoleModelPartType.Special4,
}
local decent <const> = { top = "shirt_cream", legs = "trousers_cream" }              -- for who has no others: below them bodies have no skin
local levelOfDetail <const> = 1
local pace <const> = Animator.idOf("Pace")
local models <const> = PrefabType.PT_MODEL
local groundSwitch <const> = Sound.idOf("Ground")
local faceHeight <const> = 1.5                          -- metres, of whoever is as tall as she
local headTop <const> = 1.75
local widthOfBody <const> = 0.3                         -- metres from its middle
-- Whoever is too near to the camera fills the picture:
local fillsWithin <const> = 2                           -- metres from it
local fillsBefore <const> = 0.5                         -- part of the way from it to her,
local longestWayToHer <const> = 5.2                     -- metres of it that count, as many as it has at first: from farther off no more people fade
local asNearAsShe <const> = 0.3                         -- metres: who is hardly nearer than she may stay,
local alwaysFillsWithin <const> = 1.3                   -- metres from the camera: but whoever is nearer than that never stays
local besideSight <const> = 0.4                         -- metres beside a line of sight within which somebody hides her
local longestSight <const> = 12                         -- metres
-- Whoever was in the way is seen again only some time after it, and some way beside it: else he would flicker.
local secondsUntilBack <const> = 0.2
local metresUntilBack <const> = 0.08
local alphaASecond <const> = 15                         -- how fast he fades and comes back
local coarseStep <const> = 0.4                          -- of alpha in a frame: with more there is no fade, he comes or goes at once
local thin <const> = figure.thin
local lastNumber = 0
local asked = {}                                        -- who has ever been asked to give way, until he is closed

-- Some are broader, some slighter. Only the chest gets so, without the head; a figure without bones does as a whole.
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

-- HasBones: scripts can reach its bones, as those of the player and of riders. Jobs move only figures without.
function figure.make(look, isPlayer, hasBones)
    local person = setmetatable({
        look = {}, id = figure.number(), state = "Idle", loops = true, speed = 1, alpha = 1,
        isSeen = true, byJobs = figure.byJobs and not isPlayer and not hasBones and not look.mount, followers = {},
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

-- Gives back the body that it had before this one.
function figure:dropFormer()
    giveBack(self.formerVisual, self.formerHandle)
    self.isComing, self.formerVisual, self.formerHandle = false, nil, nil
end

-- Another skin is another body. The one before stays until that is whole.
function figure:embody()
    if self.isComing then giveBack(self.visual, self.handle)         -- nobody has seen it yet
    else self.isComing, self.formerVisual, self.formerHandle = true, self.visual, self.handle end
    self.isWhole, self.isReady, self.isDressed, self.visual, self.treads = false, false, false, nil, nil
    self.bodyNumber = (self.bodyNumber or 0) + 1
    local number = self.bodyNumber
    local body = "human_" .. (self.look.skin or "fair") .. (self.byJobs and "_dots.prefab" or ".prefab")          -- "dots": for jobs
    self.handle = UT_PrefabPoolManager.Instance:AllocAsyncToID(models, body, function(id)
        if number == self.bodyNumber then self:arrive(id) end
    end, self.transform, false)
end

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

-- Calls with the visual of its body as soon as that is seen, and again with each new body.
function figure:whenReady(call)
    self.followers[#self.followers + 1] = call
    if self.isReady then safely(call, self.visual) end
end

function figure:ask(slot, name)
    if slot == "hair" and self.look.hat then name = name:gsub("fringe", "short"):gsub("knot", "short") end         -- fits below it
    if slots[slot] then self.visual:LoadPart(slots[slot], name .. ".prefab", levelOfDetail, 0) end
end

-- All that it wears is seen now.
function figure:appear()
    self.isReady, self.isDressed = true, true
    self:tint()
    if not self.isComing then return end
    self:dropFormer()
    for _, call in ipairs(self.followers) do safely(call, self.visual) end
end

-- Everything new is put on together, once all of it is there. Some frames later it is seen, and until then what was there before.
function figure:expect()
    local number = self.bodyNumber
    self.visual:RegisterAllAssetsLoadedCallback(function()
        if number ~= self.bodyNumber then return end    -- an answer for a body that has gone
        self.isWhole = true
        self:show()
    end)
    self.visual:RegisterAllSeenCallback(function() if number == self.bodyNumber then self:appear() end end)
    self.isWhole, self.isDressed = false, false
end

function figure:wear(slot, name)
    name = name or decent[slot]
    if self.look[slot] == name then return end
    self.look[slot] = name
    if slot == "skin" then
        self.look.head = self.look.head:gsub("_.*", "_" .. name)
        return self:embody()
    end
    if not self.visual then return end
    if slot == "hat" and self.look.hair then self:ask("hair", self.look.hair) end
    if name then
        self:ask(slot, name)
        self:expect()
    else
        self.visual:_unloadLoadingPart(slots[slot])     -- it may have arrived and not be on yet
        self.visual:UnloadPart(slots[slot])
        self:expect()
    end
end

-- All of another look. Skin comes first: it is another body, which takes the rest along.
function figure:dress(look)
    self:wear("skin", look.skin)
    for slot in pairs(slots) do
        if slot ~= "head" then self:wear(slot, look[slot]) end
    end
end

function figure:show()
    if self.visual and self.isWhole then self.visual:PlayAnimationNew(self.state, false, self.loops) end
end

-- A state that goes on, unless it is played once.
function figure:play(state, speed, once)
    if speed and speed ~= self.speed then
        self.speed = speed
        if self.visual then self.visual:SetParameter_Float(pace, speed) end
    end
    if state == self.state and not once then return end
    self.state, self.loops = state, not once
    self:show()
end

-- On what its footsteps are heard from now on: one of "bay.sounds". They themselves belong to the states in "people/human.states.json".
function figure:tread(kind)
    if kind == self.treads or not self.visual then return end
    self.treads = kind
    AudioManager.SetSwitch(groundSwitch, kind, self.visual.sceneObject)
end

-- Who is half there is made of dots, and ink would draw a line round each.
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

-- Whom the player is to see: her own figure, and perhaps whoever speaks with her. Neither gives way.
-- For a moment that is looked at from a place of its own there are also
--     from      that place: nobody stands right before it, or hides them from there
--     beside    somebody who belongs to the second one, and doesn't give way either
--     alone     metres round her in which nobody else is seen
local shown = {}
function figure.keepSeen(first, second, from, beside, alone) shown = { first, second, from = from, beside = beside, alone = alone } end

-- Whether somebody stands on the line from one place to another. Room: metres that he has to stand farther beside it than others.
function figure.isBetween(somebody, from, to, room)
    local wayX, wayZ = to.x - from.x, to.z - from.z
    local x, z = somebody.x - from.x, somebody.z - from.z
    local lengthSquared = wayX * wayX + wayZ * wayZ
    local along = x * wayX + z * wayZ                   -- from 0 to lengthSquared on the way between them
    local aside = x * wayZ - z * wayX                   -- metres beside the line, times its length
    local beside = besideSight + (room or 0)
    return along > 0 and along < lengthSquared and aside * aside < beside * beside * lengthSquared
end

-- Whether somebody stands between two who talk, or is seen between them and nearer: their words would seem to be his.
local function isAmong(somebody, lens, first, second)
    if figure.isBetween(somebody, first, second) then return true end
    -- He is in the triangle of the three places if he is on the same side of all its edges.
    local function isLeftOf(from, to) return (to.x - from.x) * (somebody.z - from.z) - (to.z - from.z) * (somebody.x - from.x) > 0 end
    local isLeft = isLeftOf(lens, first)
    return isLeftOf(first, second) == isLeft and isLeftOf(second, lens) == isLeft
end

-- Whether somebody hides one of those whom the player is to see from the camera. Room: as in figure.isBetween.
function figure.isBefore(somebody, lens, room)
    lens = shown.from or lens
    for _, other in ipairs(shown) do
        if other == somebody then return false end
        local isAsHigh = math.abs(somebody.y - other.y) < 1.5
        if isAsHigh and not other.isAway and figure.isBetween(somebody, lens, other, room)
            and distance.isWithin(other, lens, longestSight) then return true end
    end
    return false
end

-- Whether somebody stands before a point that is "up" metres over a place: words there would lie on him. Wide: half the width of the words, in
-- metres.
function figure.covers(somebody, place, lens, up, wide)
    local wayX, wayZ = place.x - lens.x, place.z - lens.z
    local x, z = somebody.x - lens.x, somebody.z - lens.z
    local lengthSquared, along = wayX * wayX + wayZ * wayZ, x * wayX + z * wayZ          -- as in figure.isBetween
    if along <= 0 or along >= lengthSquared or (x * wayZ - z * wayX) ^ 2 > (wide or widthOfBody) ^ 2 * lengthSquared then return false end
    local height = lens.y + (place.y + up - lens.y) * along / lengthSquared             -- of the line of sight, where he stands
    return height > somebody.y and height < somebody.y + headTop * (somebody.size or 1)
end

-- Whether she stands before such a point.
function figure.isBehindHer(place, lens, up, wide)
    local her = shown[1]
    return her ~= nil and her ~= place and not shown.from and figure.covers(her, place, lens, up, wide)
end

-- Which way the camera looks over the ground, as x and z of a metre; and how many metres the picture shows to each side, a metre ahead.
function figure.view()
    local ahead, wide = Camera.main.transform.forward, math.tan(math.rad(Camera.main.fieldOfView / 2)) * Screen.width / Screen.height
    local far = math.max(0.01, math.sqrt(ahead.x ^ 2 + ahead.z ^ 2))
    return ahead.x / far, ahead.z / far, wide / far
end

-- Within how many metres of the camera somebody can be in its way, squared. Whoever is farther, and not faded, needn't be asked to give way.
function figure.inWayWithinSquared(lens)
    local most = fillsWithin * fillsWithin
    for _, other in ipairs(shown) do
        local far = (other.x - lens.x) ^ 2 + (other.z - lens.z) ^ 2
        most = math.max(most, math.min(far, longestSight * longestSight) + besideSight * besideSight)
    end
    if not shown.from then return most end
    return (math.sqrt(most) + distance.between(shown.from, lens)) ^ 2
end

-- Metres that she keeps from its middle: whoever rides or sits turns to her, with all that reaches out before him. Nil for those who stand.
function figure:room() return (self.look.mount or self.look.seat) and 0.95 or nil end

-- Metres up to its face.
function figure:faceHeight() return faceHeight * (self.look.size or 1) end

-- Metres from the camera within which somebody fills the picture; in a moment, from where that is looked at.
local function nearestAllowed(lens)
    local first, second, from = shown[1], shown[2], shown.from
    if from then
        local away = distance.between(first, from)
        if second then away = math.min(away, distance.between(second, from)) end
        if shown.alone then return away + shown.alone end
        return math.min(away - asNearAsShe, math.max(fillsWithin, away * fillsBefore))
    end
    if not first or first.isAway then return fillsWithin end
    local away = distance.between(first, lens)
    local nearest = math.max(fillsWithin, math.min(longestWayToHer, away) * fillsBefore)
    local justBeforeHer = math.max(alwaysFillsWithin, away - asNearAsShe)
    return math.min(nearest, justBeforeHer)
end

-- Whether somebody fills the picture, or stands among those who are looked at for a moment. Room: metres that he has to be farther off.
local function isTooClose(place, lens, room)
    local first, second, from = shown[1], shown[2], shown.from
    if not from then
        local isAsHigh = math.abs(lens.y - 1 - place.y) < 1.6
        return isAsHigh and distance.isWithin(place, lens, nearestAllowed(lens) + room)
    end
    if math.abs(first.y - place.y) >= 1.6 then return false end
    if distance.isWithin(place, from, nearestAllowed(lens) + room) or distance.isWithin(place, lens, fillsWithin) then return true end
    return second ~= nil and isAmong(place, from, first, second)
end

-- A name isn't seen without its figure, or where it would lie on somebody else. What he says is.
local function showPlate(self, place, lens)
    local plate = self.plate
    if not plate then return end
    local isHidden = not self:isVisible()
    if not isHidden and plate.speech <= 0 then isHidden = place.isCovered or figure.isBehindHer(place, lens, self:faceHeight()) end
    plate:hide(isHidden)
end

-- Notes whether it is in the way of the camera: "isClose", right before it, or else before somebody whom the player is to see; "isInWay", either.
local function noteInWay(self, place, lens, fadesForHer)
    local isLookedAt = place == shown[1] or place == shown[2] or place == shown.beside
    if shown.from and isLookedAt then                   -- in a moment the camera only passes him
        self.isClose, self.isInWay, self.secondsFree = false, false, nil
        return
    end
    local wasInWay = self.secondsFree and self.secondsFree < secondsUntilBack            -- now or a moment ago
    local room = wasInWay and metresUntilBack or 0
    self.isClose = isTooClose(place, lens, room)
    self.isInWay = self.isClose or fadesForHer and figure.isBefore(place, lens, room)
end

-- How much of it is to be seen, from 0 to 1. "secondsFree" counts since it was in the way last, "leastAlpha" is what was left of it there.
local function findAlpha(self, delta)
    if self.isInWay then
        self.secondsFree = 0
        self.leastAlpha = (self.isClose or shown.from) and 0 or thin
    else self.secondsFree = (self.secondsFree or secondsUntilBack) + delta end
    return self.secondsFree < secondsUntilBack and self.leastAlpha or 1
end

-- Fades, so that the camera sees past it: it is gone right before the camera, and thin before somebody whom the player is to see.
-- Place: where it stands. FadesForHer: whether it does the second, too.
function figure:giveWay(delta, place, lens, fadesForHer)
    asked[self], self.place, self.fadesForHer = true, place, fadesForHer
    noteInWay(self, place, lens, fadesForHer)
    local wanted = findAlpha(self, delta)
    if self.alpha ~= wanted then
        local step = delta * alphaASecond
        if step > coarseStep then step = 1 end
        self:fade(math.max(self.alpha - step, math.min(self.alpha + step, wanted)))
    end
    showPlate(self, place, lens)
end

-- After a cut all give way at once: else they would fade right before the camera.
function figure.allGiveWay(lens)
    for one in pairs(asked) do
        if one.isReady then one:giveWay(1, one.place, lens, one.fadesForHer or shown.from ~= nil) end
    end
end

-- Whether the player sees it: outlines, plates, hints and the pointer mean nobody else.
function figure:isVisible() return self.isReady and self.isSeen and self.alpha > 0.5 end

-- Its mount goes down a slope of so many degrees, on upright legs; who rides leans half as much. False until he sits there.
function figure:lean(degrees)
    local seat = self.isReady and self.visual.transform.parent
    local trunk = seat and seat.parent
    if not trunk then return false end
    trunk.localEulerAngles, seat.localEulerAngles = { degrees, 0, 0 }, { -degrees / 2, 0, 0 }
    trunk:find "Front".localEulerAngles, trunk:find "Back".localEulerAngles = { -degrees, 0, 0 }, { -degrees, 0, 0 }
    return true
end

-- Her right hand, as soon as there is one.
function figure:grip() return self.isReady and self.visual.transform:find "Hips/Spine/Chest/Arm R/Forearm R/Hand R/DGripR" or nil end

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
    self.visual, self.handle, self.isWhole, self.isReady, self.bodyNumber = nil, nil, false, false, 0
end

function figure:close()
    asked[self] = nil
    self:disembody()
    RD_Utils.RemoveUnitInfo(self.id)
    self.object:destroy()
end

return figure
