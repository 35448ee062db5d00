-- What hovers over people and things: name, guild and title, what somebody says, and a small picture for a mood.
--     local plate = plates.add(object, 1.95, "fisher", 2)             over somebody 1.95 metres tall, who has the second name of the fishers
--     plate:say("Mind the third plank.", 4)       seconds
--     plate:feel "heart"
--     plate:close()
--     plate.wish = "ask"                stays over the head whenever nothing else does
--     plates.face(object, 1.95)         for somebody without a name: an empty one, which keeps the names of others off his face
-- Who is called what stands in "people/town.txt", in all languages.
local words, windows, hero, folk, turns = require "bay.words", require "bay.windows", require "bay.hero", require "bay.folk", require "bay.turns"
local eye, looks, distance = require "bay.eye", require "bay.looks", require "bay.distance"

local plates = {}
local plate = {}
plate.__index = plate
local namedWithin <const> = 9                           -- metres from her: whoever is farther off has no name yet, and the town stands free
local wishesWithin <const> = 14                         -- metres from her: there one sees what somebody wishes; the map has the others
local metresOfPaper <const> = 0.55                      -- from the middle of a lantern to what hangs on it
local all = {}
local telling = turns.new(4)                            -- plates on which nothing happens take turns, over four frames
local isQuiet                                           -- whether a talk or an open window keeps names and wishes away
local keptLight                                         -- the lantern that no words cover

-- One of several names that stand with "/" between them, by its number; after the last one they begin anew.
local function nameAt(names, which)
    local list = {}
    for name in names:gmatch "[^/]+" do list[#list + 1] = name end
    return list[(which - 1) % #list + 1] or ""
end

function plates.nameOf(who, which) return nameAt(folk.called(who), which) end

function plate:name() return self.called or plates.nameOf(self.who, self.which) end

function plate:write()
    local _, title, guild = folk.called(self.who)
    HUD_Helper.HUDSetName(self.id, self:name())
    HUD_Helper.HUDSetTitle(self.id, not self.called and title or "")
    HUD_Helper.HUDSetGuildName(self.id, guild or "")
end

function plate:showName(isShown)
    HUD_Helper.HUDShowNameLine(self.id, isShown)
    HUD_Helper.HUDShowTitleLine(self.id, isShown)
end

-- Makes a plate. Its "speech" and "moodFor" are seconds: until he has said what he says, and until what he feels is seen no longer.
local function hang(object, height, role)
    local head = SceneObject("Head", object.transform).transform
    head.localPosition = { 0, height, 0 }
    local new = setmetatable({ head = head, speech = 0, moodFor = 0 }, plate)
    -- The numbers are for bars, which nobody has here. Names come later.
    new.id = HUD_Helper.ShowRoleHUD(head, 1, 1, 0, "", 0, role, false, false, ECampRelation.FriendActive)
    HUD_Helper.HUDSetHeadHudTransform(new.id, head)
    all[new] = true
    telling:add(new)
    return new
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

-- IsHers: it hovers over the player's own figure; that of another player is like all others.
function plates.add(object, height, who, which, isHers)
    local new = hang(object, height, isHers and ERoleType.Player or ERoleType.Other)
    new.who, new.which = who, which
    new.showsName = not isHers                          -- she knows her name, and would like to see who stands before her
    new.canBeHit = not isHers                           -- by what flies through the place where he stands
    if isHers then new:showName(false) end
    return words.follow(new, plate.write)
end

function plates.face(object, height)
    local new = hang(object, height, ERoleType.Other)
    new:showName(false)
    return new
end

-- Another player has a name of her own, and needs no title. What she has put into it is no markup.
function plate:call(name)
    self.called = name:gsub("[<\r\n]", "")
    self:write()
end

-- Seconds in which somebody says that, enough for whoever reads slowly: all others click to go on. The length is in bytes: a Chinese character has
-- more of them than a letter, and says more. With slow frames the words are seen late.
function plates.timeFor(text) return 4 + #text * 0.08 end

-- While he speaks his name isn't over his head but before his words: so one sees who speaks, and his face is free.
function plate:say(text, seconds)
    self:calm()
    self:show(nil)                                      -- at once: it would shine through the words
    self.speech = seconds or 4
    telling:wake(self)
    self:showName(false)
    HUD_Helper.HUDSetBubbleText(self.id, self:name() .. ": " .. text, 0)
end

-- Ends what he says.
function plate:hush()
    if self.speech <= 0 then return end
    self.speech = 0
    HUD_Helper.HUDClearBubbleTexts(self.id)
    self:showName(self.showsName)
end

function plate:feel(mood, seconds)
    if self.speech > 0 then return end
    self.feels, self.moodFor = mood, seconds or 2.5
    telling:wake(self)
end

-- Ends what he feels.
function plate:calm() self.moodFor = 0 end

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

-- While somebody isn't seen, his plate isn't, either.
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

-- What can be hit of somebody, in metres:
local besideMiddle <const> = 0.4
local belowPlate <const> = 1.9

-- The plate of whoever is hit by something that flies through this place, or nil.
function plates.at(x, y, z)
    for other in pairs(all) do
        local head = other.canBeHit and other.head.position
        local isThere = head and (head.x - x) ^ 2 + (head.z - z) ^ 2 < besideMiddle ^ 2
        if isThere and y < head.y and y > head.y - belowPlate then return other end
    end
end

-- The picture of what somebody wishes, or nil: it is seen only from near, and never during a talk or beside a window.
local function findWish(owner)
    if not owner.wish or isQuiet then return nil end
    return distance.isWithin(owner.head.position, hero, wishesWithin) and owner.wish or nil
end

-- Lets time pass for a plate, and shows the picture that is due.
local function tell(owner, delta)
    if owner.speech > delta then owner.speech = owner.speech - delta
    elseif owner.speech > 0 then owner:hush() end
    owner.moodFor = math.max(0, owner.moodFor - delta)
    if owner.speech > 0 then owner:show(nil)
    elseif owner.moodFor > 0 then owner:show(owner.feels)
    else owner:show(findWish(owner)) end
    return owner.speech > 0 or owner.moodFor > 0        -- then its turn comes in every frame
end

-- During a talk and beside an open window nobody else has a name or a wish.
local function setQuiet(isNowQuiet)
    isQuiet = isNowQuiet
    HUD_Helper.HUDSetNameDistance(isQuiet and 0.01 or namedWithin)              -- metres; 0 would show all names
    for owner in pairs(all) do                          -- all at once: until their turns come, wishes would lie over the words
        if owner.speech <= 0 and owner.moodFor <= 0 then owner:show(findWish(owner)) end
    end
end

function plates.update(delta)
    local isNowQuiet = eye.looksOn or windows.isOpen
    if isNowQuiet ~= isQuiet then setQuiet(isNowQuiet) end
    if keptLight ~= eye.light then
        keptLight = eye.light
        HUD_Helper.HUDKeepSeen(keptLight or Vector3(0, 0, 0), keptLight and metresOfPaper or 0)
    end
    telling:each(delta, tell)
end

-- No plates lie over a menu or the map, not even in the picture in which it opens, nor over a lantern that is shown on its own. The signs over places
-- go with them.
function plates.follow() LC_WorldManager.Instance.m_kUIHUDNode.sceneObject.active = not windows.hidesSigns() and not eye.isElsewhere() end

function plates.close()
    for open in pairs(all) do open:close() end
    isQuiet, keptLight = nil, nil
    HUD_Helper.HUDSetNameDistance(0)
    HUD_Helper.HUDShowOnlyWhole(false)
    HUD_Helper.HUDKeepSeen(Vector3(0, 0, 0), 0)
    LC_HUDDisplayMgrProxy.Instance:Uninit()
end

return plates
