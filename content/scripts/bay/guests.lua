-- Whoever is at the feast can be greeted. Those whom she knows and those who play say something; all others wave.
--     feast.init(guests.meet)           somebody has a body now; what it gives is closed when he loses it
local hero, things, sight, plates = require "bay.hero", require "bay.things", require "bay.sight", require "bay.plates"
local sounds, words, tasks, looks = require "bay.sounds", require "bay.words", require "bay.tasks", require "bay.looks"
local people, moments, distance, partings = require "bay.people", require "bay.moments", require "bay.distance", require "bay.partings"

local guests = {}
local guest = {}
guest.__index = guest

function guest:says() return "greet" end

function guest:askToWait() end                          -- he stands there anyway

function guest:isInReach() return distance.isWithin(self.place, hero, self.reach) end

function guest:use()
    if partings.leave(self) then return end
    hero.wave(self.place)
    sounds.greet(self.figure.object, self.figure.id % 11 / 10)
    if self.plate then
        local says = tasks.greet(self.place.who, true) or words.bandSays
        local seconds = plates.timeFor(says)
        partings.listen(self.plate)
        moments.listen(self.place, seconds + 0.2)
        self.plate:say(says, seconds)
    elseif self.place.act == "idle" then
        self.place.act = "wave"                         -- and goes on with it, as so many do
        self.figure:play("Wave", self.place.pace)
    end
end

function guest:close()
    sight.removeThing(self)
    if not self.plate then return end
    self.place.body = nil
    people.attend(self.place.who, self.place.which, nil)
    things.remove(self)
    if self.plate:alive() then self.plate:close() end
end

-- Person: where he is, with his figure; and who it is, if she hears his name.
function guests.meet(person)
    local look = person.figure.look
    local size = look.size or 1
    local tall = looks.height(look)
    local self = setmetatable({ place = person, figure = person.figure, height = tall, reach = 3.2 }, guest)
    if person.who then
        self.plate = plates.add(person.figure.object, tall, person.who, person.which)
        person.figure.plate, person.body = self.plate, self
        people.attend(person.who, person.which, person)
        things.add(self)
        sight.addThing(self, person.figure.object, { 0, tall / 2, 0 }, { 0.55 * size, tall * 0.93, 0.55 * size })
    else
        sight.addPlace(self, person, tall * 0.93, 0.5 * size)
    end
    return self
end

return guests
