-- What can be used in the town: doors that swing, the harbour bell, and whatever is added. A hint names what the key would do now.
-- How a talk ends, and whether the key says goodbye, stands in "bay.partings".
local hero, ui, words, keys, quality = require "bay.hero", require "bay.ui", require "bay.words", require "bay.keys", require "bay.quality"
local sight, sounds, turns, eye = require "bay.sight", require "bay.sounds", require "bay.turns", require "bay.eye"
local ground, day, account = require "bay.ground", require "bay.day", require "bay.account"
local view, ways, bearing = require "bay.view", require "bay.ways", require "bay.bearing"
local distance, partings = require "bay.distance", require "bay.partings"

-- things.onDoor(number, isOpen) is set by "bay.people": it tells the town that she has opened or closed a door.
local things = { isMute = false }                       -- whether the key means something else now, so that no hint names it: "things.mute"
local all = {}
local bells <const> = {}
local hint                                              -- the sign that names what the key does
local nearest                                           -- what the key is for at this moment: the hint is about it
local usedLast                                          -- what the key was for last
local former                                            -- what the hint was about before
local formerEnded = 0                                   -- the time at which it was no longer about that

local framesBetweenLooks <const> = 4                    -- in so many frames it is found out once what is nearest
local frame = 0
local lively = turns.new(framesBetweenLooks)            -- those with an "update": it is called in each frame while it returns true, else once in so many

function things.mute(isMute) things.isMute = isMute end

-- How far she is from a thing, in metres squared; infinitely far from another storey.
local function squaredDistance(thing)
    local dx, dz = thing.place.x - hero.x, thing.place.z - hero.z
    return math.abs(thing.place.y - hero.y) < 3 and dx * dx + dz * dz or math.huge
end

local function isInReach(thing) return squaredDistance(thing) < thing.reach ^ 2 end

-- ---- what stays in the picture ----

local overhead <const> = 1.9                            -- metres from her feet: what lies higher hangs over her
local belongsWithin <const> = 1.4                       -- metres from something that can be used: what lies there belongs to it, as wares to a stall
local beforeLens <const> = 1.6                          -- metres from the camera: what stands there would fill the picture, as the bell did

-- "bay.view" asks whether what stands at a place has to stay in the picture: whatever belongs to something that can be used, and all that is nearer to her
-- than to the camera. Of what hangs over her, such as a lantern, only that stays which belongs to something up there. Nothing stays right before the lens.
function view.isOfUse(at)
    local hangs = at.y > hero.y + overhead
    local fromLens = distance.between(at, Camera.main.transform.position)
    if not hangs and distance.between(at, hero) < fromLens then return true end
    if fromLens < beforeLens then return false end
    for _, thing in ipairs(all) do
        if not thing.figure and distance.isWithin(thing.place, at, belongsWithin) then
            local isFarAbove = at.y > thing.place.y + belongsWithin
            if not (hangs and isFarAbove) then return true end
        end
    end
    return false
end

-- ---- doors and bells ----

local degreesOpen <const> = 155                         -- of a door
local isExplained = false                               -- she has said why one can't go in

-- A place round which people walk. Room: how many metres they keep from it. It pushes them aside softly, and never holds them against a wall.
local function obstacle(x, y, z, room) return { x = x, y = y, z = z, room = room, givesWay = true } end

-- Tells "bay.hero" what she has to walk round: bells, and doors that are open.
local function passObstacles()
    local places = {}
    for _, thing in ipairs(all) do
        local isShut = thing.wants == 0                 -- a bell wants nothing, and is never shut
        if thing.obstacles and not isShut then table.move(thing.obstacles, 1, #thing.obstacles, #places + 1, places) end
    end
    hero.passDoors(places)
end

local function makeDoor(object, number)
    local degreesShut = object.transform.localEulerAngles.y
    local door = {
        number = number,                                -- by which the town knows it
        transform = object.transform,                   -- its hinge
        x = 0.5, z = -0.3,                              -- where one uses it, in metres from the hinge
        height = 2.1, reach = 2.1, isInReach = isInReach,
        wants = 0,                                      -- 1 if it is to be open, 0 if it is to be shut
        open = 0,                                       -- how far it is open by now, from 0 to 1
        obstacles = {},                                 -- along its leaf, where that is when the door is open
    }
    function door:says() return self.wants == 0 and "open" or "close" end
    function door:use()
        self.wants = 1 - self.wants
        things.onDoor(self.number, self.wants == 1)
        if not isExplained then account.say(words.nobodyIn, 0.8) end
        isExplained = true
        passObstacles()
        lively:wake(self)
    end
    function door:update(delta)
        if math.abs(self.wants - self.open) < 0.001 then return false end
        self.open = self.open + (self.wants - self.open) * math.min(1, delta * 5)
        self.transform.localEulerAngles = { 0, degreesShut + degreesOpen * self.open, 0 }
        return true
    end
    local hinge, angle = object.transform.position, math.rad(object.transform.eulerAngles.y + degreesOpen)
    for _, metres in ipairs { 0.25, 0.55, 0.9 } do      -- from the hinge
        local x, z = hinge.x + metres * math.cos(angle), hinge.z - metres * math.sin(angle)
        door.obstacles[#door.obstacles + 1] = obstacle(x, hinge.y, z, 0.4)
    end
    return door
end

local swingOfBell <const> = 32                          -- degrees to each side, when it is rung
local swingLeft <const> = 0.35                          -- how much of its swing a bell still has a second later

local function makeBell(object)
    local at = object.transform.position
    local bell = {
        transform = object.transform,
        x = 0, z = 0,                                   -- one uses it from right below
        height = 0.4, reach = 2.4, isInReach = isInReach,
        swing = 0,                                      -- degrees to each side
        time = 0,                                       -- seconds since it was rung
        hour = day.hour // 1,                           -- the hour at its last "update": when another begins, it rings by itself
        obstacles = { obstacle(at.x, at.y - 1.5, at.z, 0.6) },          -- nobody's hat gets into it
    }
    function bell:says() return "ring" end
    function bell:use()
        self.swing, self.time = swingOfBell, 0
        sounds.bell(self.transform)
        lively:wake(self)
    end
    function bell:update(delta)
        local hour = day.hour // 1
        if hour ~= self.hour then
            self.hour = hour
            if day.hour % 1 < 0.05 then self:use() end  -- the hour has just begun; else the time was set
        end
        if self.swing < 0.05 then return false end
        self.swing, self.time = self.swing * swingLeft ^ delta, self.time + delta
        self.transform.localEulerAngles = { self.swing * math.sin(self.time * 5.5), 0, 0 }
        return true
    end
    return bell
end

-- The town's server has a list of doors, and lets nobody use one from elsewhere. Says so in the log if this door isn't where the list has it.
local function checkDoor(door)
    local rows = Asset.rows "people/doors"
    if #rows == 0 then return end                       -- without a list all doors can be used
    for _, row in ipairs(rows) do
        if row.number == door.number and distance.isWithin(row, door.place, 1) then return end
    end
    local at = door.place
    Log.error(("people/doors.txt lacks this door: %d %.1f %.1f %.1f"):format(door.number, at.x, at.y, at.z))
end

-- Doors are as somebody has left them, here or in another game: isOpen(number) tells it.
function things.recall(isOpen)
    for _, thing in ipairs(all) do
        if thing.number then
            thing.wants = isOpen(thing.number) and 1 or 0
            lively:wake(thing)
        end
    end
    passObstacles()
end

-- All bells, for a moment that everybody hears.
function things.ring()
    for _, bell in ipairs(bells) do bell:use() end
end

-- ---- all that can be used ----

function things.init()
    -- A click hits a door or a bell in a box: its middle, measured from the object, and its size, in metres.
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
    passObstacles()
    local canvas = ui.canvas("Hints", 10)
    local fontSize = LC_OnHookHelper.IsMobile() and 32 or 22
    hint = ui.sign(canvas.transform, fontSize, 480)
    hint.press(things.use)
    HUD_Helper.HUDKeepFree(hint.rect)
end

-- Adds something that can be used. It has
--     use, says       functions: what the key does, and how the hint names that, by a key of "bay.words"
--     place, reach    from where it can be used: within so many metres of that place
--     height          metres
-- and may have
--     comesFirst      whether the key is for it before all else there, as for somebody who has news
--     update          a function of the seconds that have passed; it returns whether it is to be called in the next frame, too, or some frames later
--     transform       what is seen of it
--     sign            of "bay.signs", over it
--     number          if it is a door
-- People are things, too: they have a "figure", and a "plate" if they can speak.
function things.add(thing)
    thing.isInReach = thing.isInReach or isInReach
    if thing.number then checkDoor(thing) end
    all[#all + 1] = thing
    if thing.update then lively:add(thing) end
end

function things.remove(thing)
    lively:remove(thing)
    if nearest == thing then nearest = nil end
    if former == thing then former = nil end
    for number, other in ipairs(all) do
        if other == thing then
            table.remove(all, number)
            return
        end
    end
end

-- ---- the key ----

-- For so many seconds the key still means what the hint was about before:
local secondsMeant <const> = 0.6                        -- if there is no hint now
local secondsMeantBesideOther <const> = 0.45            -- if the hint is about something else by now
local metresPassed <const> = 3                          -- beyond its reach: so far she may have run on meanwhile

-- What the hint is about, or was a moment ago.
local function findMeant()
    local patience = nearest and math.max(secondsMeantBesideOther, 2 * Time.delta) or secondsMeant         -- at least two frames, however long they are
    if former and Time.game - formerEnded < patience then return former end
    return nearest
end

-- In a talk the key ends it; a press that comes just too late for that does nothing. Where nothing is to be used she goes to what the pointer is over.
function things.use()
    if eye.looksOn then return partings.press() end
    local thing = findMeant()
    if partings.isLate(thing) then return partings.forget() end
    if not thing or squaredDistance(thing) >= (thing.reach + metresPassed) ^ 2 then return sight.meetPointed() end
    if thing.plate then ways.stop() end                 -- she stays to listen, wherever she was bound
    usedLast = thing
    thing:use()
end

function things.canUse() return nearest ~= nil or eye.looksOn end

-- The sign over what the hint is about, if it has one.
function things.sign() return nearest and hint.text ~= "" and nearest.sign or nil end

-- ---- what is nearest ----

local heightOfFace <const> = 1.3                        -- metres over the ground
-- Part of the picture at its edge: what comes in counts as seen only once it is past that. So the hint doesn't come and go there.
local marginOfPicture <const> = 0.06
local secondsHidden <const> = 0.5                       -- so long something may be hidden, as by a post that she passes, and still count as seen

-- Nobody is greeted through a wall.
local function isBehindWall(thing)
    local at = thing.place
    return thing.figure and ground.hides(Vector3(hero.x, hero.y + heightOfFace, hero.z), Vector3(at.x, at.y + heightOfFace, at.z))
end

-- Notes whether the player sees a thing: "isInView". Returns that, and where its foot is drawn: a boat lies beside the place where one gets in.
local function findInPicture(thing)
    local at, tall, isHidden = sight.find(thing)
    if not isHidden and (not thing.figure or thing.figure:isVisible()) then thing.seen = Time.game end
    local point = Camera.main:worldToScreen { at.x, at.y + tall * 0.6, at.z }           -- a little above its middle
    local x, y = point.x / Screen.width, point.y / Screen.height
    local margin = thing.isInView and 0 or marginOfPicture
    local isInside = point.z > 0 and x > margin and x < 1 - margin and y > margin and y < 1 - margin
    thing.isInView = isInside and Time.game - (thing.seen or 0) < secondsHidden
    return thing.isInView, at
end

local atFeetWithin <const> = 0.8                        -- metres: what lies there she can use wherever she looks
local atHandWithin <const> = 1.6                        -- metres: what lies there she can use if she faces it
local degreesAhead <const> = 60                         -- to each side: so far she faces it

-- Whether she stands at a thing: only then she can use one that isn't in the picture. Squared: how far it is, in metres squared.
local function isAtHand(thing, squared)
    if squared < atFeetWithin ^ 2 then return true end
    if squared >= atHandWithin ^ 2 then return false end
    local way = math.deg(math.atan(thing.place.x - hero.x, thing.place.z - hero.z))
    return math.abs(bearing(hero.face, way)) < degreesAhead
end

-- The key is for what seems nearest. So much of the square of its distance counts:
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

-- Whether the hint stays with what it is about, though somebody may walk by: until she has used or greeted that, she goes on or the player looks round.
local function staysHinted()
    local isDone = nearest and (nearest == usedLast or partings.hasSpoken(nearest))
    return not isDone and hero.speed < 0.5 and eye.untouched > 0.5
end

-- Whoever is in the way of the camera isn't greeted, unless he has news. In a talk he is: she can greet him next.
local function isPassedOver(thing) return thing.figure and thing.figure.isInWay and not thing.comesFirst and not eye.looksOn end

-- How far away a thing seems to be; infinitely far if she can't use it now. Stays: whether the hint stays with what it is about.
local function weigh(thing, stays)
    local speaks = partings.isSpeaking(thing)           -- while she stays with somebody who speaks, the key means him
    local squared = squaredDistance(thing)
    if squared >= thing.reach ^ 2 or (isPassedOver(thing) and not speaks) then return math.huge end
    local isSeen = findInPicture(thing)
    if not isSeen and not thing.figure and not isAtHand(thing, squared) then return math.huge end
    if speaks then return asSpeaker end
    if thing == nearest and isSeen and stays then return asHinted end
    local counts = squared * shareOf(thing)
    if thing == nearest then counts = counts * shareOfHinted end
    if not isSeen and not thing.comesFirst then counts = counts * shareOfUnseen end
    return counts
end

-- Finds what she could use now, or whom she could greet.
local function findNearest()
    local x, z, stays = hero.x, hero.z, staysHinted()
    local found, least = nil, math.huge
    for _, thing in ipairs(all) do
        local place, reach = thing.place, thing.reach
        local dx, dz = place.x - x, place.z - z
        if dx * dx + dz * dz < reach * reach then       -- few are: only these are looked at closely
            local counts = weigh(thing, stays)
            if counts < least and not isBehindWall(thing) then found, least = thing, counts end
        end
    end
    nearest = found
end

-- ---- each frame ----

local function update(thing, delta) return thing:update(delta) end

local leastSeen <const> = 0.4                           -- part of a thing that stays while a hint is about it

-- When a thing fades since it stands before her, at least so much of it stays, from 0 to 1: no hint hangs in the air.
local function keepVisible(thing, least)
    local model = thing and thing.transform and thing.transform:alive() and HideOcclusionModel.GetBindingFromTransform(thing.transform)
    if model then model.m_bCustomFade, model.m_fFadeIntansity = least > 0, least end
end

-- The hint is about something else now, or about nothing any more.
local function leave(before)
    keepVisible(before, 0)
    if before.plate then before.plate:choose(false) end
    if hint.text ~= "" then former, formerEnded = before, Time.game end
end

-- From what she could use until now to what she can use now.
local function handOver(before)
    if before then before.isNear = nil end
    if before ~= nearest then
        if before then leave(before) end
        keepVisible(nearest, leastSeen)
    end
    if not nearest then return end
    nearest.isNear = true                               -- "bay.person" asks for this
    if nearest.update then lively:wake(nearest) end
    if nearest.plate then nearest.plate:choose(not eye.looksOn) end
end

-- What the hint is about, if it is to be seen now.
local function findShown(isPlaying)
    if not isPlaying or not nearest or eye.looksOn or partings.isLate(nearest) then return nil end
    if nearest.figure and not (nearest.isInView and nearest.figure:isVisible()) then return nil end
    return nearest
end

-- The text of the hint.
local function hintText(shown)
    if things.isMute and not ui.phone then return "" end        -- on a phone the hint names no key, and is tapped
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
    partings.offer(isPlaying, shown)                    -- finds out whether the key says goodbye instead
    sight.hint(shown)
    -- Whoever would answer now glows; less by night, when as much light would make a ghost of him.
    local glow = 0.3 / (1 + 3 * math.max(0, day.lamps - 0.8))
    quality.light(shown and shown.figure and shown.figure.visual.transform or nil, glow)
    hint.set(hintText(shown))
end

local lowestHint <const> = ui.phone and 0.2 or 0.13     -- of the picture's height: no hint is lower

-- How low the hint can be at x, in pixels: words at the foot of the picture stay free.
local function lowestAt(x) return math.max(Screen.height * lowestHint, account.top(x, hint.rect)) end

local function putLowInMiddle()
    local middle = Screen.width / 2
    hint.at(middle, lowestAt(middle))
end

-- Puts the hint in its place, after the camera has moved: under its thing, or low in the middle if that isn't in the picture. For a person who isn't seen
-- there is no hint: in the middle it would seem to mean her.
function things.follow()
    if hint.text == "" then return end
    if partings.canLeave() and eye.looksOn then return putLowInMiddle() end
    if not nearest then return end
    eye.settle()                                        -- the camera goes to its place of this frame now: else the hint would lag behind
    local isSeen, at = findInPicture(nearest)
    if isSeen then
        local x = Camera.main:worldToScreen({ at.x, at.y, at.z }).x
        hint.under(Vector3(at.x, at.y, at.z), nearest.height, Vector3(hero.x, hero.y, hero.z), lowestAt(x))
    elseif nearest.figure then hint.set ""
    else putLowInMiddle() end
end

return things
