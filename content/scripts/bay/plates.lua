-- What hovers over people and things: name, guild and title, what somebody says, and a small picture for a mood.
--     local plate = plates.add(object, 1.95, "fisher", 2)             the second of them, by name
--     plate:say("Mind the third plank.", 4)       seconds
--     plate:feel "heart"
--     plate:close()
--     plate.wish = "ask"                stays over the head whenever nothing else does
--     plates.face(object, 1.95)         for somebody without a name: no other one lies on his face
-- Who is called what stands in "people/town.txt", in all languages.
local words, windows, hero, folk, turns = require "bay.words", require "bay.windows", require "bay.hero", require "bay.folk", require "bay.turns"
local eye, looks = require "bay.eye", require "bay.looks"

local plates = {}
local plate = {}
plate.__index = plate
local readable <const> = 9                              -- metres from her: whoever is farther off has no name yet, and the town stands free
local marks <const> = 14                                -- metres from where one sees what somebody wishes; the map has the others
local all = {}
local telling = turns.new(4)
local isQuiet, kept                                     -- kept: the light that no words cover
local paper <const> = 0.55                              -- metres from the middle of a lantern to what hangs on it

-- One of several names that stand with "/" between them.
local function own(names, which)
    local list = {}
    for name in names:gmatch "[^/]+" do list[#list + 1] = name end
    return list[(which - 1) % #list + 1] or ""
end

function plates.nameOf(who, which) return own(folk.called(who), which) end

function plate:name() return self.called or plates.nameOf(self.who, self.which) end

local function write(one)
    local _, title, guild = folk.called(one.who)
    HUD_Helper.HUDSetName(one.id, one:name())
    HUD_Helper.HUDSetTitle(one.id, not one.called and title or "")
    HUD_Helper.HUDSetGuildName(one.id, guild or "")
end

local function showName(one, isShown)
    HUD_Helper.HUDShowNameLine(one.id, isShown)
    HUD_Helper.HUDShowTitleLine(one.id, isShown)
end

local function hang(object, height, role)
    local head = SceneObject("Head", object.transform).transform
    head.localPosition = { 0, height, 0 }
    local one = setmetatable({ head = head, speech = 0, mood = 0 }, plate)
    one.id = HUD_Helper.ShowRoleHUD(head, 1, 1, 0, "", 0, role, false, false, ECampRelation.FriendActive)
    HUD_Helper.HUDSetHeadHudTransform(one.id, head)
    all[one] = true
    telling:add(one)
    return one
end

function plates.init()
    LC_HUDDisplayMgrProxy.Instance:Init()
    HUD_Helper.HUDShowOnlyWhole(true)
    UT_ResourceUtils.LoadUObjectToID("hudconfig.asset", function(id)
        local sizes = UT_ResourceUtils.GetIDObject(id)
        sizes.NpcDialogHeightOffset, sizes.NpcDialogTextHeightOffset = 14, 0            -- words stand where the name was
        if LC_OnHookHelper.IsMobile() then sizes.HUDGlobalScale = 24 end                -- a small screen has larger names
    end)
    plates.add(hero.figure.object, looks.grown, "hero", 1, true)
end

function plates.add(object, height, who, which, isPlayer)
    local one = hang(object, height, isPlayer and ERoleType.Player or ERoleType.Other)
    one.who, one.which, one.isStruck = who, which, not isPlayer
    if isPlayer then showName(one, false) end           -- she knows her name, and would like to see who stands before her
    return words.follow(one, write)
end

function plates.face(object, height)
    local one = hang(object, height, ERoleType.Other)
    showName(one, false)
    return one
end

-- Another player has a name of her own, and needs no title. What she has put into it is no markup.
function plate:call(name)
    self.called = name:gsub("[<\r\n]", "")
    write(self)
end

-- Seconds in which somebody says that, for whoever reads slowly: all others go on by themselves. By bytes: a Chinese character says more than a letter; a slow
-- picture shows them late.
function plates.timeFor(text) return 4 + #text * 0.08 end

-- His name stands before it for as long: nobody else is taken for him, and his face is free.
function plate:say(text, seconds)
    self:calm()
    self.speech = seconds or 4
    telling:wake(self)
    showName(self, false)
    HUD_Helper.HUDSetBubbleText(self.id, self:name() .. ": " .. text, 0)
end

-- Has said enough.
function plate:hush()
    if self.speech <= 0 then return end
    self.speech = 0
    HUD_Helper.HUDClearBubbleTexts(self.id)
    showName(self, self.isStruck)
end

function plate:feel(mood, seconds)
    if self.speech > 0 then return end
    self.feels, self.mood = mood, seconds or 2.5
    telling:wake(self)
end

function plate:calm() self.mood = 0 end

-- One small picture at a time, and none beside what somebody says.
function plate:show(mood)
    if mood == self.shown then return end
    if not mood then HUD_Helper.StopEmoji(self.emoji)
    elseif self.shown then HUD_Helper.ChangeEmoji(self.emoji, mood)
    else self.emoji = HUD_Helper.ShowEmoji(self.head, mood, 0) end
    self.shown = mood
end

-- Nobody likes to be hit.
function plate:bother() self:say(words.ouch, 2.5) end

-- Goes with somebody who isn't seen.
function plate:hide(isHidden)
    if self.isHidden == isHidden then return end
    self.isHidden, self.head.sceneObject.active = isHidden, not isHidden
end

-- Whoever is chosen is not hidden by others.
function plate:choose(isChosen)
    if self.isChosen == isChosen then return end
    self.isChosen = isChosen
    HUD_Helper.HUDSetIsSelected(self.id, isChosen, 0, 0, 0)
end

function plate:alive() return all[self] end

function plate:close()
    self:show(nil)
    words.unfollow(self)
    HUD_Helper.ReleaseHUDComponent(self.id)
    all[self] = nil
    telling:remove(self)
end

-- Whom something flies into.
function plates.at(x, y, z)
    for one in pairs(all) do
        local head = one.isStruck and one.head.position
        if head and (head.x - x) ^ 2 + (head.z - z) ^ 2 < 0.16 and y < head.y and y > head.y - 1.9 then return one end
    end
end

-- What somebody wishes is seen by whoever is near, and lies over nobody's words.
local function wish(one)
    if not one.wish or isQuiet then return end
    local at = one.head.position
    return (at.x - hero.x) ^ 2 + (at.z - hero.z) ^ 2 < marks ^ 2 and one.wish or nil
end

local function tell(one, delta)
    if one.speech > 0 then
        if one.speech > delta then one.speech = one.speech - delta else one:hush() end
    end
    one.mood = math.max(0, one.mood - delta)
    one:show(one.speech <= 0 and (one.mood > 0 and one.feels or wish(one)) or nil)
    return one.speech > 0 or one.mood > 0
end

function plates.update(delta)
    if isQuiet ~= (eye.isListening or windows.isOpen) then
        isQuiet = eye.isListening or windows.isOpen
        HUD_Helper.HUDSetNameDistance(isQuiet and 0.01 or readable)         -- in a talk and beside a window nobody else is named
    end
    if kept ~= eye.light then
        kept = eye.light
        HUD_Helper.HUDKeepSeen(kept or Vector3(0, 0, 0), kept and paper or 0)
    end
    telling:each(delta, tell)
end

-- None lie over a menu or the map, not even in the picture in which it opens, nor over a lantern that is shown on its own. The signs over places go, too.
function plates.follow() LC_WorldManager.Instance.m_kUIHUDNode.sceneObject.active = not windows.isWhole() and not eye.isElsewhere() end

function plates.close()
    for one in pairs(all) do one:close() end
    isQuiet, kept = nil, nil
    HUD_Helper.HUDSetNameDistance(0)
    HUD_Helper.HUDShowOnlyWhole(false)
    HUD_Helper.HUDKeepSeen(Vector3(0, 0, 0), 0)
    LC_HUDDisplayMgrProxy.Instance:Uninit()
end

return plates
