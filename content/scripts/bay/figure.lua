-- People out of the game's pools, in clothes that are chosen piece by piece.
--     local mira = figure.make({ skin = "fair", head = "head_fair", hair = "hair-fringe_brown", top = "shirt_teal", legs = "trousers_brown" })
--     mira.transform.position = { 2, 0, 5 }
--     mira:play("Walking", 1.2)
--     mira:wear("hat", "cap_red")                      -- mira:wear("hat") takes it off
--     mira.plate = plates.add(…)                       -- the name over the head, which is only seen with the figure
--     mira:close()
local quality, safely = require "bay.quality", require "safely"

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
local faceHeight <const> = 1.5                          -- metres from the ground, of somebody of size 1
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

-- Metres that the player keeps from the middle of this figure: whoever rides or sits turns to her, with all that reaches out before him.
-- Nil for those who stand: from them she keeps as far as usual.
function figure:room() return (self.look.mount or self.look.seat) and 0.95 or nil end

-- Metres up to its face.
function figure:faceHeight() return faceHeight * (self.look.size or 1) end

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
    self:disembody()
    RD_Utils.RemoveUnitInfo(self.id)
    self.object:destroy()
end

return figure
