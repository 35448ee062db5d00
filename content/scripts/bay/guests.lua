-- Whoever is at the feast can be greeted. Those whom she knows and the musicians say something; all others wave.
--     feast.init(guests.meet)           calls guests.meet(person) for each who gets a body, and closes the guest that it returns when he loses the body
-- A person is what "bay.crowd" has of somebody; a guest is a thing of "bay.things", which can be used.
local hero, things, sight, plates = require "bay.hero", require "bay.things", require "bay.sight", require "bay.plates"
local sounds, words, tasks, looks = require "bay.sounds", require "bay.words", require "bay.tasks", require "bay.looks"
local people, moments, distance, partings = require "bay.people", require "bay.moments", require "bay.distance", require "bay.partings"
local diary, deeds = require "bay.diary", require "bay.deeds"

local guests = {}
local guest = {}
guest.__index = guest

-- What the key would do, as the hint says it: a name in "bay.words".
function guest:says() return "greet" end

function guest:askToWait() end                          -- called when she sets out for him: he stands there anyway

function guest:isInReach() return distance.isWithin(self.place, hero, self.reach) end

-- She says goodbye to him if he speaks, else hello.
function guest:use()
    if not partings.leave(self) then self:greet() end
end

-- Also called when she has come to him to greet him, even if he still speaks.
function guest:greet()
    hero.wave(self.person)
    sounds.greet(self.figure.object, self.figure.id % 11 / 10)          -- with any voice, from 0 to 1, that stays the same
    if self.plate then
        local text = tasks.greet(self.person.who, true, self.person.which) or words.bandSays            -- true: he is a guest of the feast
        local seconds = plates.timeFor(text)
        partings.listen(self)
        moments.listen(self.person, seconds + 0.2)
        self.plate:say(text, seconds)
        diary.talked(self.person.who)
        deeds.add("greeted", 1)
    elseif self.person.act == "idle" then
        self.person.act = "wave"                        -- from now on, as so many there do
        self.figure:play("Wave", self.person.pace)
    end
end

function guest:close()
    sight.removeThing(self)
    if not self.plate then return end
    self.person.body = nil
    people.attend(self.person.who, self.person.which, nil)
    things.remove(self)
    if self.plate:alive() then self.plate:close() end
end

-- The box round somebody in which a click hits him:
local partOfHeight <const> = 0.93                       -- how tall it is, as a part of the height at which words hover over his head
local widthOfStranger <const> = 0.5                     -- metres, of somebody of size 1
local widthOfFriend <const> = 0.55                      -- metres as well: whom she knows is a little easier to hit

-- Only those whom she knows and the musicians have a name: "person.who".
function guests.meet(person)
    local look = person.figure.look
    local size, height = look.size or 1, looks.height(look)
    local self = setmetatable({
        person = person,
        place = person,                                 -- where he is, for "bay.things" and "bay.sight": a person has x, y and z
        figure = person.figure, height = height, reach = 3.2,
    }, guest)
    if person.who then
        self.plate = plates.add(person.figure.object, height, person.who, person.which)
        person.figure.plate = self.plate
        person.body = self
        people.attend(person.who, person.which, person)
        things.add(self)
        local width = widthOfFriend * size
        sight.addThing(self, person.figure.object, { 0, height / 2, 0 }, { width, height * partOfHeight, width })
    else
        sight.addPlace(self, person, height * partOfHeight, widthOfStranger * size)
    end
    return self
end

return guests
