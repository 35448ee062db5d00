-- What can be used in the town: doors that swing, the harbour bell, and whatever is added. A hint names what the key would do now.
-- How a talk ends, and whether the key says goodbye, stands in "bay.partings".
local hero, ui, words, keys, quality = require "bay.hero", require "bay.ui", require "bay.words", require "bay.keys", require "bay.quality"
local sight, sounds, turns, eye, figure = require "bay.sight", require "bay.sounds", require "bay.turns", require "bay.eye", require "bay.figure"
local ground, day, account = require "bay.ground", require "bay.day", require "bay.account"
local view, ways, bearing = require "bay.view", require "bay.ways", require "bay.bearing"
local distance, partings = require "bay.distance", require "bay.partings"

-- things.onDoor(number, isOpen) is set by "bay.people": it tells the town that she has opened or closed a door.
local things = { isMute = false }                       -- the key means something else, and no hint names it: "things.mute"
local all = {}
local bells <const> = {}
local hint                                              -- the sign that names what the key does
local nearest                                           -- what the key is for at this moment: the hint is about it
local usedLast                                          -- what the key was for last
local formerly = { since = 0 }                          -- "thing": what the hint was about before, until "since"

local framesBetweenLooks <const> = 4                    -- in so many frames it is found out once what is nearest
local frame = 0
local lively = turns.new(framesBetweenLooks)            -- those with an "update": it tells whether they need the next frame, too

function things.mute(isMute) things.isMute = isMute end

-- How far she is from a thing, in metres squared; infinitely far from another storey.
local function squaredDistance(thing)
    local dx, dz = thing.place.x - hero.x, thing.place.z - hero.z
    return math.abs(thing.place.y - hero.y) < 3 and dx * dx + dz * dz or math.huge
end

local function isInReach(thing) return squaredDistance(thing) < thing.reach ^ 2 end

-- ---- what stays in the picture ----

local overhead <const> = 1.9                            -- metres from her feet: what lies higher hangs over her
local waresWithin <const> = 1.4                         -- metres from where one uses something: what lies there belongs to it

-- "bay.view" asks this about what stands at a place. It never fades if it is nearer to her than to the camera, or belongs to something that can be used.
-- What hangs over her does fade, such as a lantern, unless it belongs to something up there.
function view.isOfUse(at)
    local hangs = at.y > hero.y + overhead
    if not hangs and distance.between(at, Camera.main.transform.position) > distance.between(at, hero) then return true end
    for _, thing in ipairs(all) do
        local belongs = not thing.figure and distance.isWithin(thing.place, at, waresWithin)
        if belongs and not (hangs and at.y > thing.place.y + waresWithin) then return true end
    end
    return false
end

-- ---- doors and bells ----

local degreesOpen <const> = 155                         -- of a door
local isExplained = false                               -- she has said why one can't go in

-- Whoever walks goes round the leaves of open doors, and round bells: a "leaf" is a list of up to three places.
-- "Room" says how many metres she keeps from each.
local function passLeaves()
    local leaves = {}
    for _, thing in ipairs(all) do
        if thing.wants == 1 then table.move(thing.leaf or {}, 1, 3, #leaves + 1, leaves) end
    end
    hero.passDoors(leaves)
end

-- "Open" is how far a door is open, from 0 to 1, and "wants" how far it is to be. "From" is its direction when shut,
-- in degrees; "x" and "z" say where it is used, in metres from its hinge.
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
        passLeaves()
        lively:wake(self)
    end
    function door:update(delta)
        if math.abs(self.wants - self.open) < 0.001 then return false end
        self.open = self.open + (self.wants - self.open) * math.min(1, delta * 5)
        self.transform.localEulerAngles = { 0, self.from + degreesOpen * self.open, 0 }
        return true
    end
    -- The open leaf pushes her aside softly, and holds nobody between it and the wall.
    local turn, hinge = math.rad(object.transform.eulerAngles.y + degreesOpen), object.transform.position
    for part, along in ipairs { 0.25, 0.55, 0.9 } do
        door.leaf[part] = { x = hinge.x + along * math.cos(turn), y = hinge.y, z = hinge.z - along * math.sin(turn), room = 0.4, givesWay = true }
    end
    return door
end

-- "Swing" is how far a bell swings, in degrees, and "time" for how many seconds it has. "Wants" is 1 so that passLeaves() counts its "leaf".
local function makeBell(object)
    local at = object.transform.position
    local bell = {
        transform = object.transform, x = 0, z = 0, height = 0.4, reach = 2.4, isInReach = isInReach, swing = 0, time = 0, hour = day.hour // 1,
        wants = 1, leaf = { { x = at.x, y = at.y - 1.5, z = at.z, room = 0.6, givesWay = true } },         -- nobody's hat gets into it
    }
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
local function checkDoor(door)
    local rows = Asset.rows "people/doors"
    if #rows == 0 then return end
    for _, row in ipairs(rows) do
        if row.number == door.number and distance.isWithin(row, door.place, 1) then return end
    end
    local at = door.place
    Log.error(("people/doors.txt lacks this door: %d %.1f %.1f %.1f"):format(door.number, at.x, at.y, at.z))
end

-- Doors are as somebody has left them, here or in another game.
function things.recall(isOpen)
    for _, thing in ipairs(all) do
        if thing.number then
            thing.wants = isOpen(thing.number) and 1 or 0
            lively:wake(thing)
        end
    end
    passLeaves()
end

-- All bells, for a moment that everybody hears.
function things.ring()
    for _, bell in ipairs(bells) do bell:use() end
end

-- ---- all that can be used ----

function things.init()
    for number, object in ipairs(Scene.findTagged("Door")) do
        local door = makeDoor(object, number)
        all[#all + 1] = door
        sight.addThing(door, object, { 0.5, 1.05, 0 }, { 1.1, 2.1, 0.3 })
    end
    for _, object in ipairs(Scene.findTagged("Bell")) do
        local bell = makeBell(object)
        bells[#bells + 1] = bell
        all[#all + 1] = bell
        sight.addThing(bell, object, { 0, -0.3, 0 }, { 0.8, 0.9, 0.8 })
    end
    for _, thing in ipairs(all) do
        thing.place = thing.transform:toWorld { thing.x, 0, thing.z }
        if thing.number then checkDoor(thing) end
        lively:add(thing)
    end
    passLeaves()
    local canvas = ui.canvas("Hints", 10)
    hint = ui.sign(canvas.transform, LC_OnHookHelper.IsMobile() and 32 or 22, 480)
    hint.press(things.use)
    HUD_Helper.HUDKeepFree(hint.rect)
end

-- Says: a key of "bay.words". Sign: one that hangs over it. Place and reach say from where it can be used. ComesFirst: before all else there, as news do.
-- People are things, too: they have a "figure", and a "plate" if they can speak. Number: that of a door.
function things.add(thing)
    thing.isInReach = thing.isInReach or isInReach
    if thing.number then checkDoor(thing) end
    all[#all + 1] = thing
    if thing.update then lively:add(thing) end
end

function things.remove(thing)
    lively:remove(thing)
    if nearest == thing then nearest = nil end
    if formerly.thing == thing then formerly.thing = nil end
    for number, other in ipairs(all) do
        if other == thing then
            table.remove(all, number)
            return
        end
    end
end

-- ---- the key ----

-- Seconds in which the key still means what the hint has said before: where nothing else is, and where it names something else by now.
local secondsMeant <const> = 0.6
local secondsMeantBesideOther <const> = 0.3
local metresPassed <const> = 3                          -- beyond its reach: so far she may have run on meanwhile

-- What the hint says, or has said a moment ago.
local function findMeant()
    local patience = nearest and math.max(secondsMeantBesideOther, 2 * Time.delta) or secondsMeant
    if formerly.thing and Time.game - formerly.since < patience then return formerly.thing end
    return nearest
end

-- In a talk the key ends it. Where nothing is to be used she goes to what the pointer is over.
function things.use()
    if eye.isListening then return partings.endTalk() end
    local thing = findMeant()
    if partings.isLate(thing) then return partings.forget() end
    if not thing or squaredDistance(thing) >= (thing.reach + metresPassed) ^ 2 then return sight.meetPointed() end
    if thing.plate then ways.stop() end                 -- she stays to listen, wherever she was bound
    usedLast = thing
    thing:use()
end

function things.canUse() return nearest ~= nil or eye.isListening end

-- The sign over what the hint is about, if it has one.
function things.sign() return nearest and hint.text ~= "" and nearest.sign or nil end

-- ---- what is nearest ----

local heightOfFace <const> = 1.3                        -- metres over the ground
-- Of the picture: whoever comes in is seen when he is so far from its edge. Then nothing changes to and fro there.
local marginOfPicture <const> = 0.06
local secondsHidden <const> = 0.5                       -- in which something may hide him, such as a post that she passes

-- Nobody is greeted through a wall.
local function isBehindWall(thing)
    local at = thing.place
    return thing.figure and ground.hides(Vector3(hero.x, hero.y + heightOfFace, hero.z), Vector3(at.x, at.y + heightOfFace, at.z))
end

-- Whether the player sees it, and its foot as it is drawn: a boat lies beside the place where one gets in.
local function findInPicture(thing)
    local at, tall, isHidden = sight.find(thing)
    if not isHidden and (not thing.figure or thing.figure:isVisible()) then thing.seen = Time.game end
    local point = Camera.main:worldToScreen { at.x, at.y + tall * 0.6, at.z }
    local x, y = point.x / Screen.width, point.y / Screen.height
    local margin = thing.isInView and 0 or marginOfPicture
    local isInside = point.z > 0 and x > margin and x < 1 - margin and y > margin and y < 1 - margin
    thing.isInView = isInside and Time.game - (thing.seen or 0) < secondsHidden
    return thing.isInView, at
end

local atFeetWithin <const> = 0.8                        -- metres: what lies there she can use wherever she looks
local atHandWithin <const> = 1.6                        -- metres: what lies there she can use if she faces it
local degreesAhead <const> = 60                         -- to each side: so far she faces it

-- What isn't in the picture she can use only where she stands at it.
local function isAtHand(thing, squared)
    if squared < atFeetWithin ^ 2 then return true end
    if squared >= atHandWithin ^ 2 then return false end
    local way = math.deg(math.atan(thing.place.x - hero.x, thing.place.z - hero.z))
    return math.abs(bearing(hero.face, way)) < degreesAhead
end

-- The nearest of all counts. Of how far something is, squared, so much does:
local shareOfPerson <const> = 0.5                       -- whoever stands beside somebody before a door means him
local shareOfNews <const> = 0.02                        -- somebody who comes first, also before the door that she stands at
local shareOfFind <const> = 0.01                        -- something that comes first
local shareOfHinted <const> = 0.6                       -- what has the hint already: it doesn't change under the player's hand
local shareOfUnseen <const> = 10                        -- what the player doesn't see
-- These come before all of that:
local asHinted <const> = -1
local asSpeaker <const> = -2

local function shareOf(thing)
    if thing.comesFirst then return thing.plate and shareOfNews or shareOfFind end
    return thing.plate and shareOfPerson or 1
end

-- What she could use now, or whom she could greet: he is seen then, unless he stands before her or in the camera. What the player sees comes first.
-- Who has news can be greeted wherever he stands. In a talk others give way, and can be greeted next; while she stays with somebody who speaks,
-- the key means him.
local function findNearest()
    local before, x, z = nearest, hero.x, hero.z
    -- Whoever walks by doesn't take the key from what it is for, until that has been done, she goes on or the player looks round.
    local isDone = before and (before == usedLast or partings.hasSpoken(before))
    local stays = not isDone and hero.speed < 0.5 and eye.untouched > 0.5
    local least = math.huge
    nearest = nil
    for _, thing in ipairs(all) do
        local place, reach = thing.place, thing.reach
        local dx, dz = place.x - x, place.z - z
        if dx * dx + dz * dz < reach * reach then       -- few are: only these are looked at closely
            local speaks = partings.isSpeaking(thing)
            local givesWay = thing.figure and thing.figure.isInWay and not thing.comesFirst and not eye.isListening and not speaks
            local squared = squaredDistance(thing)
            if not givesWay and squared < reach * reach then
                local isSeen = findInPicture(thing)
                local counts = squared * shareOf(thing)
                if thing == before then counts = counts * shareOfHinted end
                if not isSeen and not thing.comesFirst then counts = counts * shareOfUnseen end
                if thing == before and isSeen and stays then counts = asHinted end
                if speaks then counts = asSpeaker end
                local isThere = isSeen or thing.figure or isAtHand(thing, squared)
                if isThere and counts < least and not isBehindWall(thing) then nearest, least = thing, counts end
            end
        end
    end
end

-- ---- each frame ----

local function update(thing, delta) return thing:update(delta) end

-- When a thing fades since it stands before her, at least so much of it stays: no hint hangs in the air.
local function keepVisible(thing, least)
    local model = thing and thing.transform and thing.transform:alive() and HideOcclusionModel.GetBindingFromTransform(thing.transform)
    if model then model.m_bCustomFade, model.m_fFadeIntansity = least > 0, least end
end

-- From what she could use until now to what she can use now.
local function handOver(before)
    if before then before.isNear = nil end
    if before ~= nearest then
        keepVisible(before, 0)
        keepVisible(nearest, figure.thin)
    end
    if before and before ~= nearest then
        if before.plate then before.plate:choose(false) end
        if hint.text ~= "" then formerly.thing, formerly.since = before, Time.game end
    end
    if not nearest then return end
    nearest.isNear = true                               -- "bay.person" asks for this
    if nearest.update then lively:wake(nearest) end
    if nearest.plate then nearest.plate:choose(not eye.isListening) end
end

-- What the hint is about, if it is to be seen now.
local function findShown(isPlaying)
    if not isPlaying or not nearest or eye.isListening or partings.isLate(nearest) then return nil end
    if nearest.figure and not (nearest.isInView and nearest.figure:isVisible()) then return nil end
    return nearest
end

-- The text of the hint.
local function hintText(shown)
    if things.isMute and not ui.phone then return "" end
    if partings.canLeave() then return keys.sign "Use" .. words.goodbye end
    if not shown then return "" end
    return keys.sign "Use" .. (shown.plate and words.greetWhom:format(shown.plate:name()) or words[shown:says()])
end

function things.update(delta, isPlaying)
    partings.update()
    lively:each(delta, update)
    frame = frame + 1
    local before = nearest
    if frame % framesBetweenLooks == 0 then findNearest() end
    handOver(before)
    local shown = findShown(isPlaying)
    partings.offer(isPlaying, shown)
    sight.hint(shown)
    -- Whoever would answer now is lit; by night as much light would make a ghost of him.
    quality.light(shown and shown.figure and shown.figure.visual.transform or nil, 0.3 / (1 + 3 * math.max(0, day.lamps - 0.8)))
    hint.set(hintText(shown))
end

-- Of the picture's height: no hint is lower, and there it stands for what isn't seen.
local lowestHint <const> = ui.phone and 0.2 or 0.13

local function lowestAt(x) return math.max(Screen.height * lowestHint, account.top(x, hint.rect)) end

-- After the camera has moved. The hint stands under its thing; for a thing outside of the picture it stands low in the middle. For a person who isn't seen
-- there is no hint: in the middle it would seem to mean her.
function things.follow()
    if hint.text == "" then return end
    local middle = Screen.width / 2
    if partings.canLeave() and eye.isListening then return hint.at(middle, lowestAt(middle)) end
    if not nearest then return end
    eye.settle()
    local isSeen, at = findInPicture(nearest)
    if not isSeen then
        if nearest.figure then hint.set "" else hint.at(middle, lowestAt(middle)) end
        return
    end
    local x = Camera.main:worldToScreen({ at.x, at.y, at.z }).x
    hint.under(Vector3(at.x, at.y, at.z), nearest.height, Vector3(hero.x, hero.y, hero.z), lowestAt(x))
end

return things
