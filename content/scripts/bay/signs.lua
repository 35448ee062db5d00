-- Signs over places and things, also those that move: a picture, words, and a button to tap. Hundreds cost no more than one.
--     signs.add(boat.transform, "cove", "boat", function() … end)
-- The second is a key of "bay.words", the third a picture in content/game/hud/panels. They are there as soon as all is loaded.
local words, eye, sight, windows = require "bay.words", require "bay.eye", require "bay.sight", require "bay.windows"
local things, hero = require "bay.things", require "bay.hero"
local panels <const>, kind <const>, pictureSlot <const>, textSlot <const> = HUDUberMeshUIUtils, 1, 3, 4

local signs = {}
local sign = {}
sign.__index = sign
local waiting, byId = {}, {}
local low <const>, high <const>, near <const>, sinks <const> = 1.2, 2.05, 4.5, 1.5       -- metres: over what lies there, from her, and in a second

function sign:alive() return not self.isClosed end

function sign:write()
    if self.id then panels.SetText(self.id, textSlot, words[self.key]) end
end

-- False while there is no room for another one.
local function hang(one)
    if one.isClosed then return true end
    local id = panels.AddMeshUI(one.place, kind)
    if id < 0 then return false end
    one.id, one.isSeen, byId[id] = id, true, one
    one:write()
    UT_ResourceUtils.LoadUObjectToID("sign-" .. one.picture .. ".sprite", 2, function(loaded)
        if one.id == id then panels.SetImage(id, pictureSlot, loaded) end
        if one.id == id and one.plays then panels.PlayAnim(id, pictureSlot, one.plays) end
    end)
    return true
end

function signs.init()
    panels.InitMeshuiMgr(function(id)
        if not byId[id] or not byId[id].isSeen then return end           -- nobody means what she doesn't see
        sight.take()
        byId[id].tapped()
    end)
    panels.SetScene3DMode(true)
    local size = LC_OnHookHelper.IsMobile() and 1.3 or 1
    panels.SetHud3DDistConfig(0.5 * size, 0.8 * size, 12)           -- farther off the town stands free
end

function signs.add(place, key, picture, tapped, plays)
    local one = setmetatable({ place = place, key = key, picture = picture, tapped = tapped, plays = plays }, sign)
    waiting[#waiting + 1] = one
    return words.follow(one, sign.write)
end

-- Over what lies somewhere: from afar over the heads of those who stand there, and near by just over it, so that it is about nothing else.
function signs.at(x, y, z, ...)
    local one = signs.add(SceneObject "Sign".transform, ...)
    one.lies, one.up = { x = x, y = y, z = z }, high
    one.place.position = { x, y + high, z }
    return one
end

function sign:close()
    words.unfollow(self)
    if self.id then panels.RemoveMeshUI(self.id); byId[self.id] = nil end
    self.id, self.isClosed = nil, true
end

local function hover(one, delta)
    local at = one.lies
    local isNear = (at.x - hero.x) ^ 2 + (at.z - hero.z) ^ 2 < near * near
    local up = isNear and math.max(low, one.up - delta * sinks) or math.min(high, one.up + delta * sinks)
    if up == one.up then return end
    one.up = up
    one.place.position = { at.x, at.y + up, at.z }
end

-- None is there while somebody speaks to her, nor half behind a window; and none says what a hint says already.
local function giveWay()
    local isTime, told = eye.isListening or windows.isOpen, things.sign()
    for id, one in pairs(byId) do
        local isSeen = not isTime and one ~= told
        if isSeen ~= one.isSeen then
            one.isSeen = isSeen
            panels.Fade(id, isSeen and 0 or 1, isSeen and 1 or 0, 0.3)
        end
    end
end

function signs.update(delta)
    giveWay()
    for _, one in pairs(byId) do if one.lies then hover(one, delta) end end
    while #waiting > 0 and panels.IsReady() and hang(waiting[#waiting]) do waiting[#waiting] = nil end
end

function signs.close()
    waiting, byId = {}, {}
    panels.UnInitMeshuiMgr()
end

return signs
