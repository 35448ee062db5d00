-- What can be used in the town: doors that swing, the harbour bell, and whoever is added.
local hero, ui, words, keys, quality = require "bay.hero", require "bay.ui", require "bay.words", require "bay.keys", require "bay.quality"
local sight, sounds, turns, eye, figure = require "bay.sight", require "bay.sounds", require "bay.turns", require "bay.eye", require "bay.figure"
local ground, day, account = require "bay.ground", require "bay.day", require "bay.account"
local view, ways, bearing = require "bay.view", require "bay.ways", require "bay.bearing"

local things = { isMute = false }                       -- the key means something else, and no hint names it
local wide <const> = 155                                -- degrees of an open door
local isExplained = false                               -- why one can't go in
local all, near, used = {}, nil, nil                    -- the last: what the key was for last
local keeps <const> = 0.6                               -- whatever has the hint counts as so much nearer: it doesn't change under the player's hand
local last = { since = 0 }                              -- what the last hint was about: "thing"
local unseen <const> = 10                               -- what the player doesn't see counts as so much farther
local edge <const>, passing <const> = 0.06, 0.5         -- of the picture, until somebody who comes in is seen; seconds that something may hide him
local low <const> = ui.phone and 0.2 or 0.13            -- of the picture's height: no hint is lower, and there it stands for what isn't seen
-- Seconds in which the key still means that where nothing else is, and where something else is; and metres that she may run on.
local remembers <const>, reflex <const>, passes <const> = 0.6, 0.3, 3
local face <const> = 1.3                                -- metres over the ground
local over <const> = 1.9                                -- metres from her feet to what hangs over her head
local wares <const> = 1.4                               -- metres from where one uses something to the middle of what belongs to it
local framesBetweenLooks <const>, frame = 4, 0          -- in so many frames it is found out once what is near
local lively = turns.new(framesBetweenLooks)            -- those with an "update": it tells whether they need the next frame, too
local hears <const> = 7                                 -- metres: whoever goes on hears no more of a talk
-- So much of their distance counts: of people, and of people and things that come first, also before the door that she stands at.
local person <const>, eager <const>, found <const> = 0.5, 0.02, 0.01
local hint
local bells <const> = {}
local speaker, canLeave                                 -- the plate of whoever has spoken to her last; whether the key says goodbye now
-- How a talk has left her, until she does anything else: where she stood, how far the view was turned since, and whether he fell silent first. Then the key
-- may still be meant for the talk, and offers nothing.
local parting
local stirs <const>, looksRound <const> = 0.5, 20       -- metres that she goes, or degrees that the player looks round, to do anything else
local arm <const>, ahead <const> = 1.6, 60              -- metres and degrees: what lies so before her she can use without seeing it in the picture
local foot <const> = 0.8                                -- metres: and what lies at her feet

-- How far she is from it, squared; far too far from another storey.
local function away(thing)
    local dx, dz = thing.place.x - hero.x, thing.place.z - hero.z
    return math.abs(thing.place.y - hero.y) < 3 and dx * dx + dz * dz or math.huge
end

-- It never goes out of sight before the camera. Nor does what stands nearer to her than to the camera, unless it hides her. Lanterns over her head do.
function view.isOfUse(at)
    local camera, hangs = Camera.main.transform.position, at.y > hero.y + over
    if not hangs and (at.x - camera.x) ^ 2 + (at.z - camera.z) ^ 2 > (at.x - hero.x) ^ 2 + (at.z - hero.z) ^ 2 then return true end
    for _, thing in ipairs(all) do
        local isAt = not thing.figure and (thing.place.x - at.x) ^ 2 + (thing.place.z - at.z) ^ 2 < wares ^ 2
        if isAt and not (hangs and at.y > thing.place.y + wares) then return true end
    end
    return false
end

local function isInReach(thing) return away(thing) < thing.reach ^ 2 end

-- Whoever walks goes round the leaves of open doors, and round bells.
local function bar()
    local leaves = {}
    for _, thing in ipairs(all) do if thing.wants == 1 then table.move(thing.leaf or {}, 1, 3, #leaves + 1, leaves) end end
    hero.passDoors(leaves)
end

local function makeDoor(object, number)
    local door = {
        number = number, transform = object.transform, from = object.transform.localEulerAngles.y, open = 0, wants = 0,
        x = 0.5, z = -0.3, height = 2.1, reach = 2.1, isInReach = isInReach, leaf = {},
    }
    function door:says() return self.wants == 0 and "open" or "close" end
    function door:use()
        self.wants = 1 - self.wants
        things.onDoor(self.number, self.wants == 1)
        if not isExplained then account.say(words.nobodyIn, 0.8) end
        isExplained = true
        bar()
        lively:wake(self)
    end
    function door:update(delta)
        if math.abs(self.wants - self.open) < 0.001 then return false end
        self.open = self.open + (self.wants - self.open) * math.min(1, delta * 5)
        self.transform.localEulerAngles = { 0, self.from + wide * self.open, 0 }
        return true
    end
    -- The open leaf pushes her aside softly, and holds nobody between it and the wall.
    local round, at = math.rad(object.transform.eulerAngles.y + wide), object.transform.position
    for part, along in ipairs { 0.25, 0.55, 0.9 } do
        door.leaf[part] = { x = at.x + along * math.cos(round), y = at.y, z = at.z - along * math.sin(round), room = 0.4, givesWay = true }
    end
    return door
end

local function makeBell(object)
    local bell = { transform = object.transform, x = 0, z = 0, height = 0.4, reach = 2.4, isInReach = isInReach, swing = 0, time = 0, hour = day.hour // 1 }
    local at = bell.transform.position
    bell.wants, bell.leaf = 1, { { x = at.x, y = at.y - 1.5, z = at.z, room = 0.6, givesWay = true } }         -- nobody's hat gets into it
    function bell:says() return "ring" end
    function bell:use()
        self.swing, self.time = 32, 0
        sounds.bell(self.transform)
        lively:wake(self)
    end
    function bell:update(delta)
        local hour = day.hour // 1
        if hour ~= self.hour then
            self.hour = hour
            if day.hour % 1 < 0.05 then self:use() end          -- not when the time was set
        end
        if self.swing < 0.05 then return false end
        self.swing, self.time = self.swing * 0.35 ^ delta, self.time + delta
        self.transform.localEulerAngles = { self.swing * math.sin(self.time * 5.5), 0, 0 }
        return true
    end
    return bell
end

-- The town's server knows where doors are, and hears nobody elsewhere; unless it knows of none.
local function check(thing)
    local rows = Asset.rows "people/doors"
    if #rows == 0 then return end
    for _, row in ipairs(rows) do
        if row.number == thing.number and (row.x - thing.place.x) ^ 2 + (row.z - thing.place.z) ^ 2 < 1 then return end
    end
    local at = thing.place
    Log.error(("people/doors.txt lacks this door: %d %.1f %.1f %.1f"):format(thing.number, at.x, at.y, at.z))
end

function things.init()
    for number, object in ipairs(Scene.findTagged("Door")) do
        all[#all + 1] = makeDoor(object, number)
        sight.addThing(all[#all], object, { 0.5, 1.05, 0 }, { 1.1, 2.1, 0.3 })
    end
    for _, object in ipairs(Scene.findTagged("Bell")) do
        bells[#bells + 1] = makeBell(object)
        all[#all + 1] = bells[#bells]
        sight.addThing(all[#all], object, { 0, -0.3, 0 }, { 0.8, 0.9, 0.8 })
    end
    for _, thing in ipairs(all) do
        thing.place = thing.transform:toWorld { thing.x, 0, thing.z }
        if thing.number then check(thing) end
        lively:add(thing)
    end
    bar()
    local canvas = ui.canvas("Hints", 10)
    hint = ui.sign(canvas.transform, LC_OnHookHelper.IsMobile() and 32 or 22, 480)
    hint.press(things.use)
    HUD_Helper.HUDKeepFree(hint.rect)
end

-- Says: a key of "bay.words". Sign: one that hangs over it. Place and reach say from where it can be used. ComesFirst: before all else there, as news do.
function things.add(thing)
    thing.isInReach = thing.isInReach or isInReach
    if thing.number then check(thing) end
    all[#all + 1] = thing
    if thing.update then lively:add(thing) end
end

function things.remove(thing)
    lively:remove(thing)
    if near == thing then near = nil end
    if last.thing == thing then last.thing = nil end
    for number, one in ipairs(all) do
        if one == thing then table.remove(all, number); return end
    end
end

-- Doors are as somebody has left them, here or in another game.
function things.recall(isOpen)
    for _, thing in ipairs(all) do
        if thing.number then
            thing.wants = isOpen(thing.number) and 1 or 0
            lively:wake(thing)
        end
    end
    bar()
end

local function isSpeaking() return speaker ~= nil and speaker:alive() and speaker.speech > 0 end

-- Somebody speaks to her now. She listens to one at a time.
function things.listen(plate)
    if speaker ~= plate and isSpeaking() then speaker:hush() end
    speaker, parting = plate, nil
end

local function endTalkFarAway()
    if not isSpeaking() then return end
    local at = speaker.head.position
    if (at.x - hero.x) ^ 2 + (at.z - hero.z) ^ 2 > hears ^ 2 then speaker:hush() end
end

-- With news, such as what he misses, she comes again at once.
local function isPartner(thing) return thing.plate ~= nil and thing.plate == speaker and not thing.comesFirst end

local function part(isHis)
    canLeave, parting = false, { x = hero.x, z = hero.z, yaw = eye.yaw, turned = 0, isHis = isHis }
end

local function leave()
    local speaks = isSpeaking()
    if speaks then speaker:hush() end
    if speaks or parting then part(false) end
    return eye.goOn()
end

-- Takes leave of somebody; false if there was no talk to end. It is one until the camera is back from it.
function things.leave(thing)
    if not isPartner(thing) or not isSpeaking() and eye.isHers() then return false end
    leave()
    return true
end

-- Whether the key may still be meant for a talk that has ended, and not for this.
local function isLate(thing) return parting ~= nil and (parting.isHis or isPartner(thing)) end

local function goOn()
    if eye.untouched == 0 then parting.turned = parting.turned + math.abs(eye.yaw - parting.yaw) end
    parting.yaw = eye.yaw
    if parting.turned > looksRound or (hero.x - parting.x) ^ 2 + (hero.z - parting.z) ^ 2 > stirs ^ 2 then parting = nil end
end

-- What the hint says, or has said a moment ago. What only the pointer is over she goes to. While somebody speaks it ends the talk, as a click does.
function things.use()
    if eye.isListening then return leave() end
    local thing = Time.game - last.since < (near and math.max(reflex, 2 * Time.delta) or remembers) and last.thing or near
    if parting and (parting.isHis or thing and isLate(thing)) then parting = nil; return end        -- from now on it is for what the hint says next
    if not thing or away(thing) >= (thing.reach + passes) ^ 2 then return sight.meetPointed() end
    if thing.plate then ways.stop() end                 -- she stays to listen, wherever she was bound
    used = thing
    thing:use()
end

-- All bells, for a moment that everybody hears.
function things.ring() for _, bell in ipairs(bells) do bell:use() end end

function things.canUse() return near ~= nil or eye.isListening end

-- The sign over what the hint is about, if it has one.
function things.sign() return near and hint.text ~= "" and near.sign or nil end

-- Nobody is greeted through a wall.
local function isBehindWall(thing)
    local at = thing.place
    return thing.figure and ground.hides(Vector3(hero.x, hero.y + face, hero.z), Vector3(at.x, at.y + face, at.z))
end

-- Whether the player sees it, and its foot as it is drawn: a boat lies beside the place where one gets in. At the edge of the picture nothing changes
-- to and fro, nor behind a post that she passes.
local function findInPicture(thing)
    local at, tall, isHidden = sight.find(thing)
    local point, room = Camera.main:worldToScreen { at.x, at.y + tall * 0.6, at.z }, thing.isInView and 0 or edge
    local x, y = point.x / Screen.width, point.y / Screen.height
    if not isHidden and (not thing.figure or thing.figure:isVisible()) then thing.seen = Time.game end
    thing.isInView = point.z > 0 and x > room and x < 1 - room and y > room and y < 1 - room and Time.game - (thing.seen or 0) < passing
    return thing.isInView, at
end

-- What isn't in the picture she can use only where she stands at it.
local function isAtHand(thing, far)
    if far < foot ^ 2 then return true end
    return far < arm ^ 2 and math.abs(bearing(hero.face, math.deg(math.atan(thing.place.x - hero.x, thing.place.z - hero.z)))) < ahead
end

-- Whoever stands beside somebody before a door means him.
local function shareOf(thing)
    if thing.comesFirst then return thing.plate and eager or found end
    return thing.plate and person or 1
end

-- What she could use now, or whom she could greet: he is seen then, unless he stands before her or in the camera. What the player sees comes first.
-- Who has news can be greeted wherever he stands. In a talk others give way, and can be greeted next; while she stays with somebody who speaks,
-- the key means him.
local function findNearest()
    local before, best, x, z = near, math.huge, hero.x, hero.z
    local partner = isSpeaking() and speaker
    -- Whoever walks by doesn't take the key from what it is for, until that has been done, she goes on or the player looks round.
    local isDone = before and (before == used or before.plate and before.plate == speaker)
    local stays = not isDone and hero.speed < 0.5 and eye.untouched > 0.5
    near = nil
    for _, thing in ipairs(all) do
        local place, reach = thing.place, thing.reach
        local dx, dz = place.x - x, place.z - z
        local isOut = thing.figure and thing.figure.isInWay and not thing.comesFirst and not eye.isListening and thing.plate ~= partner
        if dx * dx + dz * dz < reach * reach and not isOut then         -- few are: only these are looked at closely
            local far = away(thing)
            local counts = far * shareOf(thing)
            if thing == before then counts = counts * keeps end
            local isSeen = findInPicture(thing)
            if not isSeen and not thing.comesFirst then counts = counts * unseen end
            if thing == before and isSeen and stays then counts = -1 end
            if thing.plate == partner then counts = -2 end
            local isThere = isSeen or thing.figure or isAtHand(thing, far)
            if isThere and far < reach * reach and counts < best and not isBehindWall(thing) then near, best = thing, counts end
        end
    end
end

local function update(thing, delta) return thing:update(delta) end

-- Where what it is made of stands before her, at least so much of that stays: no hint hangs in the air.
local function keep(thing, least)
    local model = thing and thing.transform and thing.transform:alive() and HideOcclusionModel.GetBindingFromTransform(thing.transform)
    if model then model.m_bCustomFade, model.m_fFadeIntansity = least > 0, least end
end

-- From what she could use until now to what she can use now.
local function handOver(before)
    if before then before.isNear = nil end
    if before ~= near then
        keep(before, 0)
        keep(near, figure.thin)
    end
    if before and before ~= near then
        if before.plate then before.plate:choose(false) end
        if hint.text ~= "" then last.thing, last.since = before, Time.game end
    end
    if not near then return end
    near.isNear = true
    if near.update then lively:wake(near) end
    if near.plate then near.plate:choose(not eye.isListening) end
end

function things.update(delta, isPlaying)
    endTalkFarAway()
    lively:each(delta, update)
    frame = frame + 1
    local before = near
    if frame % framesBetweenLooks == 0 then findNearest() end
    handOver(before)
    local isSeen = near and (not near.figure or near.isInView and near.figure:isVisible())
    local speaks = isSpeaking()
    if canLeave and not speaks then part(true) elseif parting then goOn() end
    local isShown = isPlaying and near and not eye.isListening and isSeen and not isLate(near)
    -- Whoever would answer now; by night as much light would make a ghost of him.
    quality.light(isShown and near.figure and near.figure.visual.transform or nil, 0.3 / (1 + 3 * math.max(0, day.lamps - 0.8)))
    local says = near and (near.plate and words.greetWhom:format(near.plate:name())
        or words[near:says()])
    sight.next = isShown and near or nil
    canLeave = isPlaying and speaks and not eye.isElsewhere() and (eye.isListening or isShown and isPartner(near))
    sight.isInTalk = canLeave
    hint.set(things.isMute and not ui.phone and "" or canLeave and keys.sign "Use" .. words.goodbye or isShown and keys.sign "Use" .. says or "")
end

-- After the camera has moved. It stands under its thing; what lies outside of the picture is told at a place of its own. Who isn't seen has none there:
-- it would seem to mean her.
function things.follow()
    if hint.text == "" then return end
    if canLeave and eye.isListening then return hint.at(Screen.width / 2, math.max(Screen.height * low, account.top(Screen.width / 2, hint.rect))) end
    if not near then return end
    eye.settle()
    local isSeen, at = findInPicture(near)
    if near.figure and not isSeen then return hint.set "" end
    local x = isSeen and Camera.main:worldToScreen({ at.x, at.y, at.z }).x or Screen.width / 2
    local lowest = math.max(Screen.height * low, account.top(x, hint.rect))
    if isSeen then hint.under(Vector3(at.x, at.y, at.z), near.height, Vector3(hero.x, hero.y, hero.z), lowest) else hint.at(x, lowest) end
end

return things
