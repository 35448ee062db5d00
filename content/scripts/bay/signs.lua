-- Signs over places and things, also those that move: a picture, words, and a button to tap. Hundreds cost no more than one.
--     signs.add(boat.transform, "cove", "boat", function() … end)
-- The second is a key of "bay.words", the third a picture in content/game/hud/panels. They are there as soon as all is loaded.
local words, eye, sight, windows = require "bay.words", require "bay.eye", require "bay.sight", require "bay.windows"
local things, hero, distance = require "bay.things", require "bay.hero", require "bay.distance"

local panels <const> = HUDUberMeshUIUtils
local kind <const> = 1                                  -- of panel that a sign is; it has these two slots
local pictureSlot <const> = 3
local textSlot <const> = 4
local spriteType <const> = 2                            -- what kind of asset a picture is, for whoever loads it
local secondsToFade <const> = 0.3
local farthest <const> = 12                             -- metres: from farther away no sign is seen, and the town stands free
-- How large signs are right before the camera, and at the farthest; on phones a bit larger.
local nearSize <const> = 0.8
local farSize <const> = 0.5

local signs = {}
local sign = {}
sign.__index = sign
local waiting = {}                                      -- signs that don't hang yet
local byId = {}                                         -- signs that hang, by the number of their panel
-- How many metres a sign hangs over a thing that lies somewhere:
local low <const> = 1.2                                 -- while she is near
local high <const> = 2.05                               -- from afar
local lowWithin <const> = 4.5                           -- metres from her
local sinkSpeed <const> = 1.5                           -- metres a second

function sign:alive() return not self.isClosed end

function sign:write()
    if self.id then panels.SetText(self.id, textSlot, words[self.key]) end
end

-- Shows the sign, unless it is closed or its place has gone. False while there is no room for another one: then it has to wait.
function sign:hang()
    if not self.place:alive() then self:close() end
    if self.isClosed then return true end
    local id = panels.AddMeshUI(self.place, kind)
    if id < 0 then return false end
    self.id, self.isSeen = id, true
    byId[id] = self
    self:write()
    UT_ResourceUtils.LoadUObjectToID("sign-" .. self.picture .. ".sprite", spriteType, function(loaded)
        if self.id ~= id then return end                -- it has been closed meanwhile
        panels.SetImage(id, pictureSlot, loaded)
        if self.plays then panels.PlayAnim(id, pictureSlot, self.plays) end
    end)
    return true
end

function signs.init()
    panels.InitMeshuiMgr(function(id)
        local hung = byId[id]
        if not hung or not hung.isSeen then return end  -- nobody means what she doesn't see
        sight.take()                                    -- the tap is for the sign alone: she doesn't walk to what lies behind it
        hung.tapped()
    end)
    panels.SetScene3DMode(true)
    local larger = LC_OnHookHelper.IsMobile() and 1.3 or 1
    panels.SetHud3DDistConfig(farSize * larger, nearSize * larger, farthest)
end

-- Tapped: a function, called when she taps the sign. Plays: the animation of the picture, if it has one.
function signs.add(place, key, picture, tapped, plays)
    local new = setmetatable({ place = place, key = key, picture = picture, tapped = tapped, plays = plays }, sign)
    waiting[#waiting + 1] = new
    return words.follow(new, sign.write)
end

-- A sign over a thing that lies at this place: while she is far away it hangs over the heads of those who stand there, and when she comes near it sinks
-- to the thing, so that it is about nothing else. The rest is as for "signs.add", from the key on.
function signs.at(x, y, z, ...)
    local new = signs.add(SceneObject "Sign".transform, ...)
    new.lies = { x = x, y = y, z = z }
    new.up = high                                       -- how many metres over the thing it hangs now
    new.place.position = { x, y + high, z }
    return new
end

function sign:close()
    words.unfollow(self)
    if self.id then
        panels.RemoveMeshUI(self.id)
        byId[self.id] = nil
    end
    self.id, self.isClosed = nil, true
    if self.lies and self.place:alive() then self.place.sceneObject:destroy() end           -- "signs.at" has made it
end

-- Comes nearer to the height at which it is to hang.
function sign:hover(delta)
    local at = self.lies
    local up = math.min(high, self.up + delta * sinkSpeed)
    if distance.isWithin(at, hero, lowWithin) then up = math.max(low, self.up - delta * sinkSpeed) end
    if up == self.up then return end
    self.up = up
    self.place.position = { at.x, at.y + up, at.z }
end

-- No sign is there while somebody speaks to her, nor half behind a window; and none says what a hint says already.
local function giveWay()
    local areHidden = eye.looksOn or windows.isOpen
    local hinted = things.sign()
    for id, hung in pairs(byId) do
        local isSeen = not areHidden and hung ~= hinted
        if isSeen ~= hung.isSeen then
            hung.isSeen = isSeen
            panels.Fade(id, isSeen and 0 or 1, isSeen and 1 or 0, secondsToFade)
        end
    end
end

function signs.update(delta)
    giveWay()
    for _, hung in pairs(byId) do
        if hung.lies then hung:hover(delta) end
    end
    while #waiting > 0 and panels.IsReady() do
        local isDone = waiting[#waiting]:hang()
        if not isDone then return end
        waiting[#waiting] = nil
    end
end

function signs.close()
    waiting, byId = {}, {}
    panels.UnInitMeshuiMgr()
end

return signs
